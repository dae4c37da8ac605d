// Statements, line by line. Branches and loops become jumps, whose ends are filled in when they are reached.
#include "compiler.h"
#include "textops/textops.h"

namespace {

// An IF or ELSE whose jump has no target yet; close_branch fills it in.
struct open_branch {
  int jump;  // over what is being compiled
  bool has_else = false;
};

// Breaks and continues hold the places in code of jumps that wait for end_loop, as their targets
// are unknown before the loop's end is compiled.
struct open_loop {
  bool counts;
  int first, line;  // its test
  std::vector<int> breaks, continues;
};

struct statements {
  compiler& c;
  std::vector<instruction>& code = c.program.code;
  std::vector<open_branch> branches;  // of this line
  std::vector<open_loop> loops;
  // Places in code of jumps to sections. Until read_program ends, the `to` of each is a section's
  // number and not yet a place in code.
  std::vector<int> label_jumps;
  // Cleared by the first RETURN or END that stands outside an IF.
  bool in_main = true;
  int line = 0;

  int here() const { return static_cast<int>(code.size()); }
  int add(op what, const node* value = nullptr) {
    code.push_back({.what = what, .line = line, .value = value});
    return here() - 1;
  }
  bool at_label() const {
    return c.ahead().kind == token::name && !is_keyword(c.ahead().word) && c.ahead(1).is(":") &&
           c.ahead(2).ends_line();
  }

  void find_labels();
  void begin_if();
  void begin_else();
  void close_branch();
  void begin_while();
  void begin_for();
  void end_loop(bool counts);
  void leave_loop(std::vector<int> open_loop::*jumps, const char* word);
  void jump_to_label(op what);
  void leave(op what);
  void print();
  void assignment_or_call();
  void statement();
  void read_line();
  void read_program();
};

// Goes through all tokens before anything is compiled, so that GOTO and CALL can name sections
// further down. Sections are numbered from 0 in the order they appear, and reading then starts
// again at the first token.
void statements::find_labels() {
  for (bool line_begins = true; c.ahead().kind != token::end; line_begins = c.tokens[c.at++].ends_line())
    if (line_begins && at_label() && !c.label_numbers.emplace(c.ahead().word, c.label_numbers.size()).second)
      c.fail("there are two sections " + c.ahead().word);
  c.program.labels.resize(c.label_numbers.size());
  c.at = 0;
}

// Branches -------------------------------------------------------------------------------------------------

void statements::begin_if() {
  // The jump is taken when the condition fails. THEN may be left out, but something must follow on
  // the same line, since read_line closes the branch at its end.
  branches.push_back({add(op::jump_unless, c.expression())});
  c.take("THEN");
  if (c.ahead().ends_line()) c.expected("a statement");
}

// The jump leads to whatever instruction is added next, so this has to run before that is added.
void statements::close_branch() {
  code[branches.back().jump].to = here();
  branches.pop_back();
}

// An ELSE belongs to the nearest IF that has none. In IF a IF b x ELSE y ELSE z, the second ELSE
// first closes the branch of y and so finds the IF of a.
void statements::begin_else() {
  while (!branches.empty() && branches.back().has_else) close_branch();
  if (branches.empty()) c.fail("else without if");
  // This jump ends the part before ELSE and must be added before close_branch: a failing condition
  // then lands behind it, at the first statement of ELSE.
  const int over = add(op::jump);
  close_branch();
  branches.push_back({over, true});
}

// Loops ----------------------------------------------------------------------------------------------------

void statements::begin_while() { loops.push_back({false, add(op::jump_unless, c.expression()), line}); }

void statements::begin_for() {
  instruction first{.what = op::for_first, .line = line, .target = c.operand()};
  if (!c.is_assignable(first.target) || is_text_type(first.target->type))
    c.fail("for counts with a variable for numbers");
  c.expect("=");
  first.value = c.expression();
  c.expect("TO");
  first.limit = c.expression();
  if (c.take("STEP")) first.step = c.expression();
  // The number of this loop's own entry in the program's loops; end_loop copies it to the
  // for_next, so both work on the same entry.
  first.loop = static_cast<int>(c.program.loops.size());
  c.program.loops.emplace_back();
  // Taken before the push, here() is the place of the for_first itself.
  loops.push_back({true, here(), line});
  code.push_back(first);
}

void statements::end_loop(bool counts) {
  if (loops.empty() || loops.back().counts != counts)
    c.fail(counts ? "next without for" : "endwhile without while");
  // Both the loop and its first instruction are copied, because pop_back ends the one and the
  // push_back below may move the other.
  const open_loop loop = loops.back();
  loops.pop_back();
  const instruction first = code[loop.first];
  // NEXT may repeat the variable's name. Another name is left standing, and statement() then fails
  // on it. Only a FOR has a target to compare with, so counts is asked first.
  if (counts && c.ahead().is(first.target->constant.text)) ++c.at;
  // CONTINUE goes to the instruction added next, which counts on or returns to the test.
  for (const int jump : loop.continues) code[jump].to = here();
  // A WHILE jumps back to its test, a FOR to the instruction behind its for_first, which must run
  // only once. With for_first at 5 and for_next at 9, for_next leads to 6, while for_first and
  // each BREAK lead to 10.
  code.push_back({.what = counts ? op::for_next : op::jump,
                  .line = line,
                  .target = first.target,
                  .to = loop.first + counts,
                  .loop = first.loop});
  code[loop.first].to = here();
  for (const int jump : loop.breaks) code[jump].to = here();
}

// The jump goes into the list that `jumps` picks, in the innermost open loop.
void statements::leave_loop(std::vector<int> open_loop::*jumps, const char* word) {
  if (loops.empty()) c.fail(std::string(word) + " outside of a loop");
  (loops.back().*jumps).push_back(add(op::jump));
}

// Sections -------------------------------------------------------------------------------------------------

void statements::jump_to_label(op what) {
  const auto label = c.label_numbers.find(c.take_name("a section"));
  if (label == c.label_numbers.end()) c.fail("there is no section " + c.tokens[c.at - 1].word);
  // The section may not have been reached yet, so its number is put in `to` for now.
  label_jumps.push_back(add(what));
  code.back().to = label->second;
}

// Inside an IF the program may also go on past this statement, so the main part ends only when no
// branch is open.
void statements::leave(op what) {
  add(what);
  if (branches.empty()) in_main = false;
}

// Others ---------------------------------------------------------------------------------------------------

// ??[row,column]"mask",values;
void statements::print() {
  // Row and column come first and stay null when not given. A single number is the column: [5]
  // gives no row and column 5, [3,5] gives both, and [3,] only the row.
  std::vector<const node*> parts(2);
  if (c.take("[")) {
    parts[1] = c.expression();
    if (c.take(",")) parts = {parts[1], c.ahead().is("]") ? nullptr : c.expression()};
    c.expect("]");
  }
  // Without a text an empty one is put in, so that the values always begin at the fourth part.
  const bool has_text =
      !c.ahead().ends_line() && !c.ahead().is(":") && !c.ahead().is(";") && !c.ahead().is("ELSE");
  parts.push_back(has_text ? c.expression() : c.constant_of("", zex_type::text));
  while (c.take(",")) parts.push_back(c.expression());
  node& n = c.make(print_text, zex_type::none, parts);
  n.number = c.take(";");
  add(op::evaluate, &n);
}

// The first screen that the main part opens by name is the launch screen, and is there before the program.
void statements::assignment_or_call() {
  // Whether this is an assignment or a call shows only after the operand has been read, by the
  // \"=\" that follows or not.
  if (c.ahead().kind != token::name) c.expected("a statement");
  const node* n = c.operand();
  if (c.take("=")) {
    if (!c.is_assignable(n)) c.fail("only a variable can be given a value");
    add(op::assign, c.expression());
    code.back().target = n;
    return;
  }
  // What isn't assigned must be a call: it has to end in a bracket and must not merely read an
  // item of a variable.
  if (!c.tokens[c.at - 1].is(")") || n->evaluate == read_variable) c.expected("\"=\"");
  // The name has to be a constant, as it's needed before the program runs.
  const bool opens_screen =
      n->constant.text == "SCREEN" && n->parts.size() == 4 && n->parts[3]->evaluate == constant;
  if (!opens_screen || !in_main || !c.program.screen_name.empty()) {
    add(op::evaluate, n);
    return;
  }
  c.program.screen_name = n->parts[3]->constant.as_text();
  add(op::launch);
}

void statements::statement() {
  // add() gives this line to each instruction of the statement. IF and ELSE return early because
  // another statement may follow them without a colon.
  line = c.ahead().line;
  if (c.take("IF")) return begin_if();
  if (c.take("ELSE")) return begin_else();
  if (c.at_declaration())
    c.declaration(false);
  else if (c.take("WHILE"))
    begin_while();
  else if (c.take("ENDWHILE"))
    end_loop(false);
  else if (c.take("FOR"))
    begin_for();
  else if (c.take("NEXT"))
    end_loop(true);
  else if (c.take("BREAK"))
    leave_loop(&open_loop::breaks, "break");
  else if (c.take("CONTINUE"))
    leave_loop(&open_loop::continues, "continue");
  else if (c.take("GOTO"))
    jump_to_label(op::jump);
  else if (c.take("CALL"))
    jump_to_label(op::call);
  else if (c.take("RETURN"))
    leave(op::go_back);
  else if (c.take("END"))
    leave(op::end);
  else if (c.take("??"))
    print();
  else
    assignment_or_call();
  if (!c.ahead().ends_line() && !c.ahead().is(":") && !c.ahead().is("ELSE"))
    c.expected("the end of the statement");
}

void statements::read_line() {
  if (at_label()) {
    // The section begins at the next instruction to be added, whichever line that comes from.
    c.program.labels[c.label_numbers[c.ahead().word]] = here();
    c.at += 2;
  }
  while (!c.ahead().ends_line())
    if (!c.take(":")) statement();
  while (!branches.empty()) close_branch();
  // The last token is never passed, as read_program stops on it.
  if (c.ahead().kind == token::line_end) ++c.at;
}

void statements::read_program() {
  find_labels();
  while (c.ahead().kind != token::end) read_line();
  // Loops may span lines, unlike branches, so one left open shows only here. The error names the
  // line where the innermost began.
  if (!loops.empty())
    throw compile_error{loops.back().line,
                        loops.back().counts ? "for without next" : "while without endwhile"};
  // All sections have their places by now, so numbers can be exchanged for them.
  for (const int jump : label_jumps) code[jump].to = c.program.labels[code[jump].to];
}

}

static void compile_program(compiler& c) {
  c.declare_all();
  c.make_cells();
  statements{c}.read_program();
}

// Compiles a single statement and leaves the type and size of its value in the compiler. For an
// IF, that is the value of the last assignment in it, or none if it assigns nothing.
void compile_statement(compiler& c) {
  if (c.at_declaration()) {
    c.declaration(true);
    if (!c.ahead().ends_line()) c.expected("the end of the statement");
    return;
  }
  c.make_cells();
  const node* value = nullptr;
  if (c.ahead().is("IF")) {
    statements{c}.read_program();
    for (const instruction& i : c.program.code)
      if (i.what == op::assign) value = i.value;
  } else {
    value = c.operand();
    // \"a = 5\" goes on behind the sign and yields the type of 5. For \"a + 1\" no sign is found,
    // so reading starts again and takes the whole as one expression.
    if (!c.is_assignable(value) || !c.take("=")) c.at = 0;
    value = c.expression();
    if (!c.ahead().ends_line()) c.expected("the end of the statement");
  }
  c.last_type = value ? value->type : zex_type::none;
  c.last_size = is_text_type(c.last_type) ? value->size : size_of(c.last_type);
}

// The caller owns the program that is returned. On a compile_error the result is null and `error`
// holds the line and cause, cut to error_max.
zex_program* zex_compile(const char* text, char* error, int error_max) {
  auto program = std::make_unique<zex_program>();
  try {
    if (std::strlen(text) > longest_program) throw compile_error{1, "the program is too long"};
    scope names;
    compiler c{*program, names, read_tokens(text)};
    compile_program(c);
  } catch (const compile_error& e) {
    text_copy_max(error, ("line " + std::to_string(e.line) + ": " + e.cause).c_str(), error_max);
    return nullptr;
  }
  // Tokens are read from the same split, so line n of an instruction is lines[n - 1].
  program->lines = lines_of(text);
  return program.release();
}
