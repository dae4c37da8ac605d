// Turns tokens into a program. Whatever is wrong ends it with a compile_error.
#pragma once
#include "program.h"
#include "tokens.h"

// What declarations have made known.
struct scope {
  std::map<std::string, variable> variables;
  std::map<std::string, zex_type> functions;
  bool replaces = false;  // a second declaration; else the two make one that is large enough for both
};

struct compiler {
  zex_program& program;
  scope& names;
  std::vector<token> tokens;
  int database = 0;  // where tables are looked for first

  std::size_t at = 0;
  int nesting = 0;
  std::map<std::string, int> variable_numbers, label_numbers, kept_numbers;
  zex_type last_type = zex_type::none;  // of the last name declared, or the last value
  int last_size = 0;

  // Tokens
  const token& ahead(std::size_t n = 0) const { return tokens[std::min(at + n, tokens.size() - 1)]; }
  bool take(std::string_view word);
  void expect(std::string_view word);
  std::string take_name(const char* what);
  [[noreturn]] void fail(const std::string& cause) const { throw compile_error{ahead().line, cause}; }
  [[noreturn]] void expected(const std::string& what) const;

  // declarations.cpp
  bool at_declaration() const;
  void declaration(bool enter);
  void declare_all();  // they hold from the first line on, wherever they stand
  void make_cells();

  // expressions.cpp
  node& make(evaluator, zex_type, std::vector<const node*> parts = {});
  const node* constant_of(zex_value, zex_type);
  const node* expression(int level = 0);
  const node* operand();
  const node* primary();
  const node* named_value();
  const node* combined(const token& sign, int level, const node* left, const node* right);
  const node* compared(int when, const node* left, const node* right);
  bool is_assignable(const node*) const;

  // calls.cpp
  const node* call(const std::string& name);
  std::vector<const node*> arguments();
  const node* kept_call(const std::string& name);
  const node* selection_call();
  const node* restart_call();
  const node* bound_call(const std::string& name, std::shared_ptr<const zex_function>);

  // paths.cpp
  bool at_bare_reference() const;
  const node* reference();
  std::string words_until(std::initializer_list<std::string_view> stops);
  const node* reference_piece(std::vector<reference_step>& path, bool framed);
  int use_table(const std::string& name);
};

const node* without_conversion(const node*);  // the text that a conversion is given, else the node itself

std::optional<zex_type> type_named(std::string_view word);
bool is_keyword(std::string_view word);
void compile_statement(compiler&);  // for the designer: only checked and typed
