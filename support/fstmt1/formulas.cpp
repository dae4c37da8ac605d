/*
 * Turns the text of a formula into a list of steps and works that list out. The reader goes down
 * from the weakest operators to the strongest and adds an operator after its operands, so 2+3*4
 * becomes 2, 3, 4, *, +. formula::value runs these steps on a stack and asks its caller for the
 * values of cells and ranges, so nothing here knows about statements. The two halves depend on
 * each other: value trusts that the reader has put enough operands before each operator.
 */
#include "formulas.h"
#include <cmath>
#include <cstring>

namespace {
// Brings a fault up from the depth of the reader to read_formula, which hands it back as a plain
// result.
struct fault_here {
  formula_fault fault;
};
}

// One function for each strength of the operators, from the weakest to the strongest.
struct formula_reader {
  const std::string& text;
  // 0: unknown, so column letters aren't checked.
  int columns;
  formula& out;
  std::size_t at = 0;
  int depth = 0;

  [[noreturn]] void fail(const std::string& why, std::size_t where) const {
    // Places are told from 1, though at counts from 0.
    throw fault_here{{static_cast<int>(where) + 1, why}};
  }
  [[noreturn]] void fail(const std::string& why) const { fail(why, at); }

  // Only looks, past any blanks: the caller has to move on. A ! ends the formula as the end of the
  // text does, and both give 0.
  char next() {
    while (at < text.size() && text[at] == ' ') ++at;
    return at < text.size() && text[at] != '!' ? text[at] : 0;
  }
  // Moves past the word only if it stands there; blanks before it are passed over in either case.
  bool take(const char* word) {
    next();
    if (text.compare(at, std::strlen(word), word)) return false;
    at += std::strlen(word);
    return true;
  }
  void add(char what, int cell = 0, double number = 0) { out.steps.push_back({what, cell, number}); }

  int whole_number(const char* what, int most) {
    const std::size_t from = at;
    std::int64_t n = 0;
    // Held at INT32_MAX, so a long row of digits can't overflow and still fails the test against
    // most.
    for (; at < text.size() && std::isdigit(static_cast<unsigned char>(text[at])); ++at)
      n = std::min<std::int64_t>(n * 10 + text[at] - '0', INT32_MAX);
    if (at == from) fail(std::string("The number of ") + what + " is missing");
    if (n > most) fail(std::string("There is no such ") + what, from);
    return static_cast<int>(n);
  }
  int row_number() {
    if (at < text.size() && text[at] == '$') {
      ++at;
      return here;
    }
    const std::size_t from = at;
    const int row = whole_number("line", 32767);
    if (!row) fail("There is no line 0", from);
    return row;
  }

  // Operands ------------------------------------------------------------------------------------------------

  cell_name cell() {
    const std::size_t from = at;
    const char letter = text[at++];
    if (letter == '$') return {cell_name::cell, here, row_number()};
    if (letter != 'Z') {
      if (columns && letter - 'A' >= columns) fail(std::string("There is no column ") + letter, from);
      return {cell_name::cell, letter - 'A' + 1, row_number()};
    }
    if (at < text.size() && text[at] == '$') fail("Can't use {$} for row in Z-register");
    return {cell_name::in_register, 0, whole_number("register", registers - 1)};
  }

  bool at_cell() {
    const char c = next();
    return c == '$' || (c >= 'A' && c <= 'Z');
  }

  void add_cell(const cell_name& name) {
    out.names.push_back(name);
    add('c', static_cast<int>(out.names.size()) - 1);
  }

  void operand() {
    if (!at_cell()) return number();
    const cell_name first = cell();
    if (!take("..")) return add_cell(first);
    if (!at_cell()) fail("The other end is missing");
    const std::size_t from = at;
    const cell_name last = cell();
    if (first.kind != last.kind) fail("Cells and registers can't be added up together", from);
    // The two ends stand next to each other in names. The step holds the place of the first, and
    // value takes the second from the place behind it.
    out.names.push_back(first);
    out.names.push_back(last);
    add(':', static_cast<int>(out.names.size()) - 2);
  }

  void number() {
    const std::size_t from = at;
    while (at < text.size() && (std::isdigit(static_cast<unsigned char>(text[at])) || text[at] == '.')) ++at;
    const std::string digits = text.substr(from, at - from);
    if (digits.empty()) fail(next() ? "This has no meaning here" : "Something is missing here");
    if (std::count(digits.begin(), digits.end(), '.') > 1 || digits == ".") fail("This is no number", from);
    // Signs aren't read here but in product.
    add('n', 0, std::strtod(digits.c_str(), nullptr));
  }

  // Functions -----------------------------------------------------------------------------------------------

  // Two letters tell them apart.
  void function() {
    const std::size_t from = at++;
    while (at < text.size() && std::isalpha(static_cast<unsigned char>(text[at]))) ++at;
    const std::string name = text.substr(from + 1, at - from - 1), two = name.substr(0, 2);
    if (two == "MU" || two == "UN") {
      if (!take("(")) fail("A ( is missing");
      next();
      const int n = two == "MU" ? whole_number("parameter", 32767) : whole_number("unit column", 20);
      if (!take(")")) fail("A ) is missing");
      return add_cell({two == "MU" ? cell_name::parameter : cell_name::unit, 0, n});
    }
    if (two != "AB" && two != "NE" && two != "SU")
      fail("No such function - @" + text.substr(from + 1, 4), from);
    // The bracket is left for strongest, which reads it together with what is inside.
    if (next() != '(') fail("A ( is missing");
    strongest();
    // The sum needs no step of its own, since a range already comes as its total.
    if (two != "SU") add(two == "AB" ? 'A' : 'N');
  }

  // What concerns the page and not the value.
  bool pass_over_page_function() {
    for (const char* name : {"@FORMFEED(", "@LINEFEED(", "@TAB(", "@ROW(", "@COL("})
      if (take(name)) {
        const std::size_t end = text.find(')', at);
        if (end == text.npos) fail("A ) is missing", text.size());
        at = end + 1;
        return true;
      }
    return false;
  }

  void strongest() {
    while (pass_over_page_function()) {
    }
    if (next() == '@') return function();
    if (!take("(")) return operand();
    group();
    if (!take(")")) fail("A ) is missing");
  }

  // Operators -----------------------------------------------------------------------------------------------

  void product(bool first) {
    // A sign may stand only at the start of the formula or of a bracket: -2*3 is read, 2*-3 is
    // refused. It belongs to the first operand, before anything is multiplied.
    const bool negated = first && take("-");
    if (first && !negated) take("+");
    strongest();
    if (negated) add('N');
    // Works from left to right, so 8/4/2 gives 1.
    for (char c; (c = next()) == '*' || c == '/';) {
      ++at;
      strongest();
      add(c);
    }
  }
  void sum(bool first) {
    product(first);
    for (char c; (c = next()) == '+' || c == '-';) {
      ++at;
      product(false);
      add(c);
    }
  }
  void group() {
    constexpr int deepest = 40;
    // Each bracket takes several nested calls, so the depth is limited. The formula itself counts
    // as the first level.
    if (++depth > deepest) fail("There are too many brackets");
    sum(true);
    for (;;) {
      const char what = take("MIN") ? 'm' : take("MAX") ? 'M' : 0;
      if (!what) break;
      sum(false);
      add(what);
    }
    --depth;
  }

  void whole() {
    while (pass_over_page_function()) {
    }
    // Blanks, a remark or page functions alone leave no steps, and that is no fault.
    if (!next()) return;
    group();
    while (pass_over_page_function()) {
    }
    if (next()) fail(next() == ')' ? "There is a ) too many" : "An operator is missing");
  }
};

formula_fault read_formula(const std::string& text, int columns, formula& out) {
  out = {};
  try {
    formula_reader{text, columns, out}.whole();
    return {};
  } catch (const fault_here& found) {
    // Drops the steps read before the fault, so that half a formula is never worked out.
    out = {};
    return found.fault;
  }
}

double without_rest(double sum, double size) {
  constexpr double most = 1e-6, most_of_size = 1e-8;
  // Up to a size of 100 the limit grows with the size, from there it stays at 1e-6. 0.3 - 0.3
  // after rounding may leave some 1e-17 at a size of 0.6; the limit is 6e-9, so it becomes 0.
  return std::fabs(sum) < std::min(size * most_of_size, most) ? 0 : sum;
}

double formula::value(const sources& from) const {
  std::vector<double> open;
  const auto pop = [&] {
    const double v = open.back();
    open.pop_back();
    return v;
  };
  for (const step& s : steps) {
    double result = 0;
    if (s.what == 'n') {
      result = s.number;
    } else if (s.what == 'c') {
      result = from.value(names[s.cell]);
    } else if (s.what == ':') {
      result = from.range_total(names[s.cell], names[s.cell + 1]);
    } else if (s.what == 'A') {
      result = std::fabs(pop());
    } else if (s.what == 'N') {
      result = -pop();
    } else {
      // The right operand was added last and so comes off first; for - and / the order matters.
      const double right = pop(), left = pop();
      switch (s.what) {
        case '*': result = left * right; break;
        // Dividing by 0 gives 0, so a ratio to an empty cell stays 0.
        case '/': result = right == 0 ? 0 : left / right; break;
        case '+': result = without_rest(left + right, std::fabs(left) + std::fabs(right)); break;
        case '-': result = without_rest(left - right, std::fabs(left) + std::fabs(right)); break;
        case 'm': result = std::max(left, right); break;
        case 'M': result = std::min(left, right); break;
      }
    }
    // What overflows becomes 0 before a later step can use it.
    open.push_back(std::isfinite(result) ? result : 0);
  }
  return open.empty() ? 0 : open.back();
}
