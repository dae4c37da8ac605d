// What the text of a tax table says, line by line; the manual is library/taxes/README.md.
#pragma once
#include <optional>
#include "fixed_amount.h"
#include "formulas.h"
#include "wagelevy.h"

constexpr const char* federal_code = "FED";
constexpr int percent_decimals = 4;

struct by_code {      // an amount for some filing codes
  std::string codes;  // "S,OS", or "*" for all others
  std::int64_t amount = 0;
};
struct tax_bracket {
  std::string codes;
  std::int64_t over = 0, tax_so_far = 0, percent = 0;
};
struct tax_above {
  std::int64_t wages = 0, percent = 0;
};

// How one kind is reckoned, as long as its set is in force.
struct tax_rule {
  std::uint16_t kind = 0;
  std::optional<std::int64_t> limit;
  bool yearly = false;
  std::vector<by_code> reductions, allowances, credits;
  std::vector<tax_bracket> brackets;
  tax_rates rates;
  std::vector<tax_above> above;
  std::string formula, employer_formula;
  std::int64_t multiple = 1;  // cents to which results are rounded
  std::string accounts[3];
};

struct tax_set {
  std::uint16_t from = 0, to = 0;
  int line = 0;
  std::vector<tax_rule> rules;
};

struct tax_table {
  std::string code;
  std::vector<tax_set> sets;
  tax_text_fault fault;  // nothing of a text with a fault is used
};

tax_table read_tax_table(const std::string& code, const std::string& text);

std::vector<std::string> lines_in(const std::string& text);

// What a table's formulas may name, in dollars. A mere percentage is one of TAXABLE.
struct tax_formula_names {
  formula_name names[4] = {{"TAXABLE"}, {"YTD"}, {"PERIODS"}, {"ALLOWANCES"}};
  std::span<const formula_name> all() const { return names; }
};

// The entry for a filing code, else that for "*", else null.
template <class Entry>
const Entry* entry_for(const std::vector<Entry>& entries, const std::string& code) {
  const Entry* others = nullptr;
  for (const Entry& e : entries) {
    if (("," + e.codes + ",").find("," + code + ",") != std::string::npos) return &e;
    if (e.codes == "*") others = &e;
  }
  return others;
}
