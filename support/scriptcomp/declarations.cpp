// Tokens one by one, and the declarations among them.
#include "compiler.h"

// Steps through the tokens and turns declarations into the variables and cells of a program.
// `take`, `expect` and `take_name` move the shared position `at` only when the token fits.
// `declare_all` goes over the whole text, fills `names` and sets the position back to the start;
// `make_cells` then lays out what is known. It has to come second, because it copies each variable
// into the program, and a later declaration wouldn't reach that copy.
bool compiler::take(std::string_view word) {
  if (!ahead().is(word)) return false;
  ++at;
  return true;
}

void compiler::expected(const std::string& what) const {
  const token& t = ahead();
  const std::string found = t.ends_line()           ? "the end of the line"
                            : t.kind == token::text ? "a text"
                                                    : "\"" + t.word.substr(0, 40) + "\"";
  fail(what + " is expected, not " + found);
}

void compiler::expect(std::string_view word) {
  if (!take(word)) expected("\"" + std::string(word) + "\"");
}

std::string compiler::take_name(const char* what) {
  if (ahead().kind != token::name) expected(what);
  return tokens[at++].word;
}

// An empty result means no type at all, while VOID gives `none`; callers must keep the two apart.
// Links have no word here, so a program can't declare one.
std::optional<zex_type> type_named(std::string_view word) {
  constexpr std::pair<std::string_view, zex_type> types[] = {
      {"VOID", zex_type::none},     {"BYTE", zex_type::byte},      {"WORD", zex_type::word},
      {"UNSIGNED", zex_type::day},  {"LWORD", zex_type::lword},    {"DOUBLEINT", zex_type::doubleint},
      {"FLOAT", zex_type::float32}, {"DOUBLE", zex_type::float64}, {"STRING", zex_type::text},
      {"BUFFER", zex_type::buffer}};
  for (const auto& [name, type] : types)
    if (word == name) return type;
  return {};
}

bool is_keyword(std::string_view word) {
  constexpr std::string_view keywords[] = {"IF",   "THEN", "ELSE", "WHILE",  "ENDWHILE", "FOR",
                                           "TO",   "STEP", "NEXT", "BREAK",  "CONTINUE", "GOTO",
                                           "CALL", "END",  "AND",  "RETURN", "OR",       "OF"};
  return std::count(std::begin(keywords), std::end(keywords), word) || type_named(word);
}

// Two names in a row make a declaration. WORD(A) is a conversion, because a bracket follows the
// type.
bool compiler::at_declaration() const {
  return ahead().kind == token::name && type_named(ahead().word) && ahead(1).kind == token::name &&
         !ahead(1).is("OF");
}

// Serves counts and text sizes alike. The range is checked on 64 bits, before the number is
// narrowed to an int.
static int take_size(compiler& c, std::string_view closing, int least) {
  if (c.ahead().kind != token::number) c.expected("a number");
  const std::int64_t size = zex_value(c.tokens[c.at++].word).as_whole();
  if (size < least || size > static_cast<std::int64_t>(longest_text))
    c.fail("sizes go from " + std::to_string(least) + " to " + std::to_string(longest_text));
  c.expect(closing);
  return static_cast<int>(size);
}

static void enter_variable(compiler& c, const std::string& name, const variable& v) {
  const auto [place, is_new] = c.names.variables.emplace(name, v);
  variable& known = place->second;
  if (is_new || c.names.replaces) {
    known = v;
    return;
  }
  // Two declarations can be merged only if both are texts or both are numbers, and both are arrays
  // or both are single. WORD A(10) and LWORD A(5) become an LWORD with 10 elements.
  if (is_text_type(known.type) != is_text_type(v.type) || !known.count != !v.count)
    c.fail(name + " is declared as something else already");
  known = {std::max(known.type, v.type), std::max(known.count, v.count),
           std::max(known.capacity, v.capacity)};
}

void compiler::declaration(bool enter) {
  const zex_type type = *type_named(tokens[at++].word);
  do {
    const std::string name = take_name("a name");
    if (is_keyword(name)) fail(name + " can't be declared: it's a word of the language");
    variable v{type};
    const bool is_function = ahead().is("(") && ahead(1).is(")");
    if (is_function)
      at += 2;
    else if (take("("))
      v.count = take_size(*this, ")", 1);
    if (take("[")) v.capacity = take_size(*this, "]", 0);
    if (!is_function && type == zex_type::none) fail("only functions can be void");
    last_type = type;
    last_size = is_text_type(type) ? v.capacity : size_of(type);
    // Without `enter` the line is only checked and typed. `continue` goes to the loop's condition,
    // so the names behind a comma are still read.
    if (!enter) continue;
    if (is_function)
      names.functions[name] = type;
    else
      enter_variable(*this, name, v);
  } while (take(","));
}

// What stands between two "$" is the name of data, whatever it looks like.
void compiler::declare_all() {
  bool in_reference = false;
  for (at = 0; ahead().kind != token::end;) {
    if (!in_reference && at_declaration()) {
      declaration(true);
      continue;
    }
    if (ahead().is("$")) in_reference = !in_reference;
    // A "$" that is never closed hides declarations only up to the end of its line.
    if (ahead().ends_line()) in_reference = false;
    ++at;
  }
  at = 0;
}

void compiler::make_cells() {
  constexpr int most_room = 200000, room_of_text = 20;  // no program can fill the station's memory
  // `emplace` keeps a declaration of the program's own, if there is one.
  for (const char* name : {"MULTI", "MULT1"}) names.variables.emplace(name, variable{zex_type::word});
  int room = 0;
  // The loop works on copies: `first` is set in the program's variable, not in `names`. A single
  // variable has the count 0 and still needs one cell.
  for (auto [name, v] : names.variables) {
    const int cells = std::max(v.count, 1);
    // Texts weigh more than numbers: an array of 100 texts counts as 2000, one of 100 words as
    // 100. The limit is checked before the cells are made.
    room += cells * (is_text_type(v.type) ? room_of_text : 1);
    if (room > most_room) fail("the variables take too much room");
    v.first = static_cast<int>(program.cells.size());
    program.cells.insert(program.cells.end(), cells, converted("", v.type));
    variable_numbers[name] = static_cast<int>(program.variables.size());
    program.variables.push_back(v);
  }
}
