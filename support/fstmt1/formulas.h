// Formulas of statements: "$2+$3", "D$/(-D2)*100", "@ABS(C1..C9)".
//
//   formula f;
//   if (const formula_fault fault = read_formula("A1+", 5, f); fault) ...      column 4: "Something is
//   missing here" const double result = f.value([&](const cell_name& c) { ... });
//
// An operand is a cell, a column's letter and a form line's number (C4), where '$' stands for the column or
// the line that the formula is worked out for; a register Z0 to Z1000; a number. @MULT(n) is parameter n of
// the print screen, @UNITS(n) unit value n. C1..D9 adds up cells. In their order of strength: .. and
// functions, then * and /, then + and -, then MIN and MAX. MIN gives the larger of both and MAX the smaller:
// "C$ MIN 0" is at least 0. A '!' begins a remark. Dividing by 0 gives 0.
#pragma once
#include <functional>
#include <string>
#include <vector>

constexpr int registers = 1001, here = -1;

struct cell_name {
  enum kinds : std::uint8_t { cell, in_register, parameter, unit } kind = cell;
  int column = here;  // from 1; of a cell
  int row = here;     // form line, or the number of a register, parameter or unit
};

struct formula_fault {
  int column = 0;  // in the text, from 1; 0: there is none
  std::string why;
  explicit operator bool() const { return column != 0; }
};

class formula {
 public:
  // `range_total` adds up the cells, or registers, from the first to the second.
  struct sources {
    std::function<double(const cell_name&)> value;
    std::function<double(const cell_name&, const cell_name&)> range_total;
  };
  bool empty() const { return steps.empty(); }  // a remark alone, or what only concerns the page
  double value(const sources&) const;
  const std::vector<cell_name>& cells() const { return names; }

 private:
  friend struct formula_reader;
  struct step {  // in the order in which they are carried out
    char what;   // 'n' number, 'c' cell, ':' range, else an operator
    int cell;
    double number;
  };
  std::vector<step> steps;
  std::vector<cell_name> names;
};

// Binary fractions leave a rest where cents cancel out: 0.1 + 0.2 - 0.3. Formulas divide by such sums and ask
// whether they are 0, so that they must be. `size`: of all that was added up, without signs.
double without_rest(double sum, double size);

// `columns`: as many as the form has; 0: they aren't known.
formula_fault read_formula(const std::string& text, int columns, formula& out);
