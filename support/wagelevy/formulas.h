// Arithmetic as users write it: 5%, HOURS/30, IF(GROSS>500, MIN(GROSS*6%, 100), 0). README.md of
// library/taxes is its manual.
#pragma once
#include <span>

struct formula_name {
  const char* name;
  double value;
};

struct formula_scope {
  std::span<const formula_name> names;
  double whole = 0;                  // what a mere percentage is taken of
  std::function<double(int)> slots;  // SLOT(n); none: there is no such function
};

struct formula_answer {
  double value = 0;
  bool vacation = false;  // VACATION was used
  std::string why;        // not empty: it can't be read
};
formula_answer evaluate(std::string_view formula, const formula_scope&);
