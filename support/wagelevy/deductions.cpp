/*
 * Turns a deduction's formula into an amount. The terms, kept in hundredths, become named values;
 * the text before a '!' is looked up among the tables' formulas and, if not found there, is itself
 * the formula. The result is in millionths of a cent, or an error that quotes the text as given.
 */
#include <cmath>
#include "named_formulas.h"
#include "slotio/items.h"
#include "tables/emp.h"
#include "wagelevy.h"

deduction_result eval_deduction(const tax_tables& tables, const record_buffer* employee,
                                const deduction_terms& t, const char* formula) {
  const double hundredth = 100;
  const formula_name names[] = {
      {"REGULAR", t.regular / hundredth},
      {"OVERTIME", t.overtime / hundredth},
      {"SALARY", t.salary / hundredth},
      {"GROSS", t.gross / hundredth},
      {"BEFORETAX", t.before_tax / hundredth},
      {"HOURS", t.hours / hundredth},
      {"YTD", t.ytd / hundredth},
      {"NET", t.net / hundredth},
      {"REGHOURS", t.regular_hours / hundredth},
      {"OTHOURS", t.overtime_hours / hundredth},
      {"OTHERHOURS", t.other_hours / hundredth},
      {"STDHOURS", employee ? fixed_int(employee, emp::fixed::standard_hours) / hundredth : 0},
      {"VACBAL", employee ? number_in(employee, emp::text::vacation_balance) / hundredth : 0},
      {"SICKBAL", employee ? number_in(employee, emp::text::sick_balance) / hundredth : 0},
  };
  std::string text(formula, text_length(formula));
  text = trimmed(text.substr(0, text.find('!')));
  // Without a formula there is neither an amount nor an error.
  if (text.empty()) return {};
  const std::string* named = tables.formulas ? tables.formulas->find(text) : nullptr;
  // A mere percentage is taken of gross: "5%" at 800 dollars is 40. Without a slots function, SLOT
  // is refused.
  const formula_answer answer = evaluate(named ? *named : text, {names, t.gross / hundredth, nullptr});

  constexpr double most = 1e10;  // dollars; a millionth of a cent more would pass 64 bits
  if (!answer.why.empty() || std::abs(answer.value) > most)
    return {.why = "Error in deduction formula " + text + (answer.why.empty() ? "" : ": " + answer.why)};
  constexpr double millionths = 1'000'000;
  // 12.5 dollars become 1,250,000,000.
  return {std::llround(answer.value * hundredth * millionths), answer.vacation};
}
