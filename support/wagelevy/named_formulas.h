// Formulas that go by a name, from the lines NAME = FORMULA of formulas.txt.
#pragma once
#include "formulas.h"

struct named_formulas {
  std::vector<std::pair<std::string, std::string>> all;  // names in capitals

  const std::string* find(const std::string& name) const;  // in any letter case
};
named_formulas read_named_formulas(const std::string& text);
