#include <cmath>
#include "corekit/corekit.h"
#include "get/get.h"
#include "global_record.h"
#include "slotio/items.h"
#include "tables.h"
#include "tables/emp.h"

namespace {

// Amounts on the way: millionths of a cent, so that percentages with four decimals stay whole. They are
// rounded once, when the tax is handed over.
using fine = __int128;
constexpr fine one_cent = 1'000'000;

struct filing_code {
  std::string letters;
  std::int64_t allowances = 0;
};

// What an employee has stated for the taxes of one authority.
struct statement {
  filing_code filing;
  std::int64_t credits = 0, other_income = 0, deductions = 0;  // a year
};

bool is_federal(std::uint16_t kind) {
  constexpr std::uint16_t federal =
      tax_kind::federal | tax_kind::credit | tax_kind::fc | tax_kind::me | tax_kind::fc3;
  return kind & federal;
}

const tax_table* table_for(const tax_tables& tables, std::uint16_t kind) {
  return is_federal(kind) ? tables.federal.get() : tables.state.get();
}

const tax_set* set_for(const tax_table& table, std::uint16_t day) {
  for (const tax_set& set : table.sets)
    if (set.from <= day && day <= set.to) return &set;
  return nullptr;
}

const tax_rule* rule_for(const tax_set& set, std::uint16_t kind) {
  for (const tax_rule& rule : set.rules)
    if (rule.kind == kind) return &rule;
  return nullptr;
}

// The rule of a kind on that day. None and no `why`: the tax isn't levied.
const tax_rule* find_rule(const tax_tables& tables, std::uint16_t kind, std::uint16_t day, std::string& why) {
  const tax_table* table = table_for(tables, kind);
  const std::string code = is_federal(kind) ? federal_code : tables.state_code;
  if (tables.are_closed) {
    why = "You may not read this company's payroll tax tables.\nWhoever looks after its folder can let you.";
    return nullptr;
  }
  if (!table) {
    why = code.empty() ? "The employee and the company have no state for payroll taxes"
                       : "No payroll tax table for " + code;
    return nullptr;
  }
  if (table->fault.line) {
    why = "Error in payroll tax table " + code + ", line " + std::to_string(table->fault.line);
    return nullptr;
  }
  const tax_set* set = set_for(*table, day);
  if (!set) why = "Payroll tax table " + code + " has no rates for the check date";
  return set ? rule_for(*set, kind) : nullptr;
}

// Filing codes --------------------------------------------------------------------------------------------

// "OM2": the letters OM and 2 allowances. Nothing at all is S without any.
bool read_filing_code(const std::string& text, filing_code& code) {
  const std::size_t letters = std::min(text.find_first_of("0123456789"), text.size());
  const std::string number = text.substr(letters);
  code.letters = text.empty() ? "S" : text.substr(0, letters);
  code.allowances = number.empty() ? 0 : std::stoi(number.substr(0, 3));
  return !code.letters.empty() && number.size() <= 2 && number.find_first_not_of("0123456789") == number.npos;
}

// A code that the tables don't know would go untaxed, or be taxed like somebody else.
bool knows_code(const tax_rule& rule, const std::string& letters) {
  if (!rule.brackets.empty()) return entry_for(rule.brackets, letters);
  const bool any = !rule.reductions.empty() || !rule.allowances.empty() || !rule.credits.empty();
  return !any || entry_for(rule.reductions, letters) || entry_for(rule.allowances, letters) ||
         entry_for(rule.credits, letters);
}

std::string unknown_code(const std::string& code, const std::string& table) {
  return "Payroll tax table " + table + " has no filing code \"" + code + "\"";
}

// Federal, state and local stand one below the other in the employee's fields.
int authority(std::uint16_t kind) { return is_federal(kind) ? 1 : kind == tax_kind::local ? 3 : 2; }

statement stated_by(const record_buffer* employee, std::uint16_t kind) {
  statement stated{{"S"}};
  const bool counts = employee && (kind == tax_kind::federal || kind == tax_kind::state);
  if (!counts) return stated;
  const int line = authority(kind);
  stated.credits = number_in(employee, emp::text::tax_credits, line);
  stated.other_income = number_in(employee, emp::text::other_income, line);
  stated.deductions = number_in(employee, emp::text::tax_deductions, line);
  return stated;
}

// Formulas ------------------------------------------------------------------------------------------------

// Tables talk to the paycheck that is being computed through the exports of its module. False: there is none.
bool ask_paycheck(bool batch, const char* of_screen, const char* of_batch, std::uint64_t slot) {
  global_record& global = *get_global_record();
  global.ttf_slot() = slot;
  const bool answered = !call_export(batch ? "pybatch" : "py", batch ? of_batch : of_screen, "");
  global.ttf_slot() = 0;
  return answered;
}

// SLOT(n) is an amount that the paycheck hands out: dollars, by the number of the slot.
struct paycheck_slots {
  bool batch;
  bool asked = false, answered = true;
  float slots[128] = {};

  double operator()(int n) {
    const auto block = reinterpret_cast<std::uint64_t>(slots);
    if (!asked) answered = ask_paycheck(batch, "get_ttf_values", "get_ttf_values_hs", block);
    asked = true;
    return n >= 0 && n < std::ssize(slots) ? std::round(slots[n] * 100.) / 100 : 0;  // a float isn't exact
  }
};

// The paycheck's codes for single amounts. Those of FC and ME would set both, and aren't used.
constexpr struct {
  std::uint16_t kind;
  std::uint8_t employee, employer;
} result_codes[] = {
    {tax_kind::credit, 3, 0}, {tax_kind::federal, 8, 0}, {tax_kind::fc3, 9, 0},
    {tax_kind::local, 13, 0}, {tax_kind::sd, 32, 33},    {tax_kind::state, 38, 0},
    {tax_kind::su, 41, 42},   {tax_kind::ot1, 92, 93},   {tax_kind::ot2, 98, 99},
};

void hand_over(const tax_request& request, bool employers) {
  const std::int64_t cents = employers ? request.employer : request.amount;
  for (const auto& code : result_codes) {
    const int number = employers ? code.employer : code.employee;
    if (code.kind != request.kind || !number || cents < 0 || cents > UINT32_MAX) continue;
    get_global_record()->ttf_result() = static_cast<std::uint32_t>(cents);
    ask_paycheck(request.batch, "put_ttf_result", "put_ttf_result_hs", number);
  }
}

// Reckoning -----------------------------------------------------------------------------------------------

constexpr struct {
  char letter;
  int a_year;
} periods[] = {{'A', 1}, {'Q', 4}, {'M', 12}, {'S', 24}, {'B', 26}, {'D', 260}};
constexpr int weeks = 52;

int periods_a_year(char letter) {
  for (const auto& period : periods)
    if (period.letter == letter) return period.a_year;
  return weeks;
}

std::int64_t rounded(fine value, fine unit) {  // halves go away from zero
  const fine half = value < 0 ? -unit / 2 : unit / 2;
  return static_cast<std::int64_t>((value + half) / unit);
}

fine tax_by_bracket(const tax_rule& rule, const std::string& letters, std::int64_t wages) {
  const tax_bracket* own = entry_for(rule.brackets, letters);
  const tax_bracket* reached = nullptr;
  for (const tax_bracket& b : rule.brackets)
    if (b.codes == own->codes && b.over < wages && (!reached || b.over >= reached->over)) reached = &b;
  if (!reached) return 0;
  return reached->tax_so_far * one_cent + static_cast<fine>(wages - reached->over) * reached->percent;
}

template <class Entry>
std::int64_t amount_for(const std::vector<Entry>& entries, const std::string& letters) {
  const Entry* entry = entry_for(entries, letters);
  return entry ? entry->amount : 0;
}

struct both {
  fine employee = 0, employer = 0;
};

// The rule of yearly limits: of all wages of the year, those above the limit lie beyond it, in whichever
// checks they were paid. So a check that replaces a voided one of January is taxed in its place, though the
// later ones have come to the limit since. Where nothing replaces it, the next check makes up for the wages
// that these have left to it: all at once where only the employer pays, else for as much again as its own.
// Where no other check follows, as in a year that is over, it does so for four times as much, which still
// leaves him some pay. When the voided one stands again after that, the next check gives back what was taxed
// beyond the limit.
//
// Wages of another state use the limit up, too, but only for what is paid here after them.
struct wages_here {
  std::int64_t within = 0, beyond = 0;
};

wages_here by_limit(std::int64_t limit, const tax_request& request, std::int64_t taxable) {
  wages_here all;
  std::int64_t paid = 0;
  const auto add = [&](const tax_request::paid_wages& more) {
    const std::int64_t within = std::min(paid + more.wages, limit) - std::min(paid, limit);
    paid += more.wages;
    if (!more.is_here) return;
    all.within += within;
    all.beyond += more.wages - within;
  };
  if (request.earlier.empty() && request.later.empty()) add({request.ytd_wages});
  std::ranges::for_each(request.earlier, add);
  add({taxable});
  std::ranges::for_each(request.later, add);
  return all;
}

std::int64_t wages_beyond(std::int64_t limit, const tax_request& request, bool employee_pays) {
  constexpr std::int64_t any = 99'999'999'999;
  const std::int64_t of_year = by_limit(limit, request, request.taxable).beyond;
  const std::int64_t times = request.has_no_next && request.taxable > 0 ? 4 : 1;
  const std::int64_t most_made_up =
      employee_pays || request.taxable <= 0 ? times * std::abs(request.taxable) : any;
  const std::int64_t too_much =
      std::max<std::int64_t>(request.ytd_within - by_limit(limit, request, 0).within, 0);
  return std::clamp(of_year - request.ytd_beyond, -most_made_up,
                    request.taxable > 0 ? request.taxable + too_much : 0);
}

// That of a kind has one such limit at most: what lies above a second one goes by the order of the checks.
std::int64_t wages_beyond(const tax_rule& rule, const tax_request& request) {
  if (rule.limit) return wages_beyond(*rule.limit, request, rule.rates.employee);
  return rule.above.empty() ? 0 : wages_beyond(rule.above[0].wages, request, true);
}

// In the order in which the lines of a kind are explained.
both reckon(const tax_rule& rule, const tax_request& request, const statement& stated) {
  const std::string& letters = stated.filing.letters;
  const std::int64_t before = std::max<std::int64_t>(request.ytd_wages, 0);
  const std::int64_t wages = request.taxable - (rule.limit ? request.beyond : 0);
  if (wages < 0) {  // a tax that goes back
    const fine returned = wages;
    return {returned * rule.rates.employee, returned * rule.rates.employer};
  }

  // What somebody states for a year counts whole where the tax is reckoned by the year, else by his periods.
  const int in_year = periods_a_year(request.period), times = rule.yearly ? in_year : 1;
  const int parts = rule.yearly ? 1 : in_year;
  const std::int64_t all_wages = wages * times;
  std::int64_t taxed = all_wages + (stated.other_income - stated.deductions) / parts;
  taxed -= amount_for(rule.reductions, letters);
  taxed -= amount_for(rule.allowances, letters) * stated.filing.allowances;
  taxed = std::max<std::int64_t>(taxed, 0);

  both tax;
  if (!rule.brackets.empty()) tax.employee = tax_by_bracket(rule, letters, taxed);
  tax.employee += static_cast<fine>(taxed) * rule.rates.employee;
  tax.employer = static_cast<fine>(all_wages) * rule.rates.employer;
  fine given_back = 0;  // of what earlier checks have paid above the sum of the year
  for (const tax_above& extra : rule.above) {
    const bool is_limit = !rule.limit && &extra == rule.above.data();
    const std::int64_t above =
        is_limit ? request.beyond : before + request.taxable - std::max(extra.wages, before);
    const fine more = above > 0 || is_limit ? static_cast<fine>(above) * times * extra.percent : 0;
    tax.employee += more;
    given_back += std::min<fine>(more, 0);
  }
  const std::int64_t credits = amount_for(rule.credits, letters) * stated.filing.allowances;
  tax.employee -= (credits + stated.credits / parts) * one_cent;
  tax.employee = std::max(tax.employee, given_back);
  return {tax.employee / times, tax.employer / times};
}

// Each check's tax is rounded by itself. The one that comes to the yearly limit settles these cents, so that
// nobody pays more than the limit allows.
void settle_cents(const tax_rule& rule, tax_request& request, bool is_shared) {
  constexpr std::int64_t most = 50;  // more has other reasons
  const std::int64_t wages = request.taxable - request.beyond;
  const bool by_rate = rule.brackets.empty() && rule.reductions.empty() && rule.allowances.empty() &&
                       rule.credits.empty() && rule.formula.empty() && rule.employer_formula.empty();
  if (!rule.limit || !by_rate || rule.multiple != 1 || !wages || request.ytd_within + wages != *rule.limit)
    return;
  const auto missing = [&](std::int64_t percent, std::int64_t before, std::int64_t now) {
    const std::int64_t cents = rounded(static_cast<fine>(*rule.limit) * percent, one_cent) - before - now;
    return before < 0 || std::abs(cents) > most ? 0 : cents;
  };
  const std::int64_t percent = rule.rates.employee + (is_shared ? 0 : rule.rates.employer);
  const std::int64_t cents = missing(percent, request.ytd_amount, request.amount);
  const bool pay_alike = request.ytd_employer < 0 && request.employer == request.amount;
  request.employer +=
      pay_alike ? cents : missing(rule.rates.employer, request.ytd_employer, request.employer);
  request.amount += cents;
}

bool apply_formula(const std::string& formula, const tax_request& request, const statement& stated,
                   paycheck_slots& slots, fine& result) {
  if (formula.empty()) return true;
  tax_formula_names names;
  const double values[] = {request.taxable / 100., request.ytd_wages / 100.,
                           static_cast<double>(periods_a_year(request.period)),
                           static_cast<double>(stated.filing.allowances)};
  for (std::size_t n = 0; n < std::size(values); ++n) names.names[n].value = values[n];
  const formula_answer answer = evaluate(formula, {names.all(), values[0], std::ref(slots)});
  constexpr double most = 1e10;  // dollars; their fine amount still fits 64 bits
  if (!answer.why.empty() || !slots.answered || std::abs(answer.value) > most) return false;
  result = std::llround(answer.value * 100 * static_cast<double>(one_cent));
  return true;
}

}

std::string compute_tax(const tax_tables& tables, tax_request& request) {
  request.amount = request.employer = request.beyond = 0;
  std::fill(std::begin(request.accounts), std::end(request.accounts), composite_account());
  std::string why;
  const tax_rule* rule = find_rule(tables, request.kind, request.check_day, why);
  if (!rule) return why;
  const std::string table = table_for(tables, request.kind)->code;
  request.beyond = wages_beyond(*rule, request);
  if (request.taxable <= 0) return "";

  statement stated = stated_by(request.employee, request.kind);
  const std::string code =
      request.employee ? text_in(request.employee, emp::text::allowances, authority(request.kind)) : "";
  if (!read_filing_code(code, stated.filing) || !knows_code(*rule, stated.filing.letters))
    return unknown_code(code, table);

  both tax = reckon(*rule, request, stated);
  paycheck_slots slots{request.batch};
  if (!apply_formula(rule->formula, request, stated, slots, tax.employee) ||
      !apply_formula(rule->employer_formula, request, stated, slots, tax.employer))
    return "Error in a formula of payroll tax table " + table;
  constexpr std::uint16_t shared =
      tax_kind::fc | tax_kind::me | tax_kind::sd | tax_kind::su | tax_kind::ot1 | tax_kind::ot2;
  const bool is_shared = request.kind & shared;
  if (!is_shared) tax = {tax.employee + tax.employer};
  const fine unit = one_cent * rule->multiple;
  request.amount = rounded(tax.employee, unit) * rule->multiple;
  request.employer = rounded(tax.employer, unit) * rule->multiple;
  settle_cents(*rule, request, is_shared);

  for (int n = 0; n < 3; ++n)
    if (!rule->accounts[n].empty() && !defaccount(rule->accounts[n].c_str(), &request.accounts[n]))
      return "Payroll tax table " + table + " names the account " + rule->accounts[n] + ", which isn't there";
  if (!rule->formula.empty()) hand_over(request, false);
  if (!rule->employer_formula.empty()) hand_over(request, true);
  return "";
}

tax_rates rates_of(const tax_tables& tables, std::uint16_t kind, std::uint16_t check_day) {
  std::string why;
  const tax_rule* rule = find_rule(tables, kind, check_day, why);
  if (!rule) return {};
  const bool are_limited = rule->limit.has_value();
  return {rule->rates.employee, rule->rates.employer, are_limited,
          are_limited || rule->above.empty() ? 0 : rule->above[0].percent};
}

// "M2" of somebody whose W-4 is from before allowances were given up would be taxed like "M".
static std::string unused_allowances(const tax_rule& rule, const filing_code& filing,
                                     const std::string& table) {
  const bool are_used = entry_for(rule.allowances, filing.letters) ||
                        entry_for(rule.credits, filing.letters) || !rule.formula.empty();
  if (!filing.allowances || are_used) return "";
  std::string others;
  for (const std::vector<by_code>* entries : {&rule.allowances, &rule.credits})
    for (const by_code& entry : *entries) others += (others.empty() ? "" : ",") + entry.codes;
  return "Payroll tax table " + table + " counts no allowances for filing code \"" + filing.letters + "\"" +
         (others.empty() ? "" : ", only for " + others);
}

std::string filing_code_fault(const tax_tables& tables, std::uint16_t kind, std::uint16_t day,
                              const std::string& code) {
  std::string why;
  const tax_rule* rule = find_rule(tables, kind, day, why);
  const std::string table = is_federal(kind) ? federal_code : tables.state_code;
  filing_code filing;
  if (!read_filing_code(code, filing) || (rule && !knows_code(*rule, filing.letters)))
    return unknown_code(code, table);
  return rule ? unused_allowances(*rule, filing, table) : "";
}
