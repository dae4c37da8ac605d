// The taxes of a paycheck, one kind after the other, and what the formulas of their tables ask of it.
#include "bookkit/bookkit.h"
#include "global_record.h"
#include "inside.h"

namespace {

// What the calling thread is computing.
thread_local paycheck* computed = nullptr;
thread_local const record_buffer* paid_employee = nullptr;
thread_local const pay_rules* rules_of_pay = nullptr;

// Formula callbacks such as give_formula_values take no arguments and find their check through
// these pointers. They are set for the life of one object and go back to null on every way out of
// compute_taxes. Computations must not nest on a thread: the inner one would leave the outer
// without its check.
struct computing {
  computing(paycheck& check, const pay_rules& rules, const record_buffer* employee) {
    computed = &check;
    paid_employee = employee;
    rules_of_pay = &rules;
  }
  ~computing() {
    computed = nullptr;
    paid_employee = nullptr;
    rules_of_pay = nullptr;
  }
  // A copy would clear the pointers when it dies, while the first object still needs them.
  computing(const computing&) = delete;
};

amount total_of(const record_buffer* employee, fixed_place place) {
  // A place without width stands for a total that isn't kept for this tax.
  return place.width ? fixed_int(employee, place) : 0;
}

// In what the screen and the batch differ: EI, OT1 and OT2.
amount taxable(const paycheck& check, const pay_rules& rules, int n) {
  const pay_sums& sums = check.sums;
  // With a taxable gross of 100000, untaxed pay of 5000 and 10000 exempt from FI, EI goes by 95000
  // on the screen and by 85000 in a batch.
  if (n == EI) return sums.taxable_gross - sums.untaxed - (rules.batch ? sums.exempt[FI] : 0);
  if (rules.batch && (n == OT1 || n == OT2)) return sums.taxable_gross;
  return sums.taxable_gross - free_of(sums, n);
}

bool is_due(int n, std::uint32_t status) {
  constexpr std::uint32_t gets_ei = emp::tax_status::gets_ei | emp::tax_status::gets_ei_too;
  // The bits work in opposite ways: EI needs one to be paid at all, while the others are due until
  // their bit spares the employee.
  return n == EI ? status & gets_ei : !(status & payroll_tax_table[n].spares);
}

// "+500" and "-500" add cents, "*110" and "/110" take a percentage, "900" stands in its place.
amount adjusted(amount tax, const std::string& by) {
  if (by.empty()) return tax;
  // The factor is in units where 1000000 is 100 percent. A tax of 20000 becomes 22000 by "*110"
  // and 16000 by "/125"; a divisor of 0 leaves it as it was.
  const auto percent = [&] {
    char text[40];
    text_copy_max(text, by.c_str() + 1, sizeof text - 1);
    return text_to_int64(num_text_scale_up(text, 4, sizeof text - 1));
  };
  switch (by[0]) {
    case '+': return std::max<amount>(tax + text_to_int64(by.c_str() + 1), 0);
    case '-': return std::max<amount>(tax - text_to_int64(by.c_str() + 1), 0);
    case '*': return std::max<amount>(scaled_product(tax, percent(), 1000000), 0);
    case '/': return percent() ? std::max<amount>(scaled_product(tax, 1000000, percent()), 0) : tax;
    default: return text_to_int64(by.c_str());
  }
}

// What is left of the pay bounds a tax that is taken from it; then none of those behind it is due. A check
// that takes wages back gives no tax back by itself.
bool takes_the_rest(paycheck_tax& tax, int n, amount& left) {
  // FC3 is the employer's alone, so it takes nothing from the pay. OT1 is passed over likewise: it
  // neither lowers `left` nor ends the loop of compute_taxes.
  if (n == FC3 || n == OT1) return false;
  left += n == EI ? tax.withheld : -tax.withheld;
  if (left > 0) return false;
  // `left` is 0 or negative here, so adding it cuts the tax to what there was. With 3000 left and
  // a tax of 5000, `left` becomes -2000 and 3000 is withheld. For FC and ME the employer's share
  // goes down by the same sum.
  tax.withheld = std::max<amount>(tax.withheld + left, 0);
  if (n == FC || n == ME) tax.employer = std::max<amount>(tax.employer + left, 0);
  return true;
}

}

amount gross_of_year(const record_buffer* employee) {
  using total = emp::fixed;
  // This is the year's counterpart of a check's taxable_gross: prepaid wages count, reimbursements
  // don't.
  return fixed_int(employee, total::gross) + fixed_int(employee, total::prepaid) -
         fixed_int(employee, total::reimbursements);
}

std::string taxing_state(const pay_rules& rules, const std::string& told) {
  return told.empty() ? text_in(rules.company, defaults::text::settings, defaults::settings::state) : told;
}

tax_tables tables_for(const paycheck& check, const pay_rules& rules, int db) {
  return load_tax_tables(db, taxing_state(rules, check.state).c_str());
}

static bool year_is_over(const paycheck& check, const pay_rules& rules) {
  const std::string reposted =
      text_in(rules.company, defaults::text::settings, defaults::settings::totals_reposted);
  // The setting is a date as MMDDYYYY. With "01152024" a check of 2023 belongs to a year that is
  // over, one of 2024 doesn't. Without a full date no year counts as over.
  return reposted.size() == 8 && year_of(check.check_day) < num_text_to_long(reposted.c_str() + 4);
}

// No later check settles what the limits leave: the year is over, or he works in another state by now.
static bool has_no_next(const paycheck& check, const pay_rules& rules, const record_buffer* employee, int n) {
  const std::string works_in = text_in(employee, emp::text::state);
  // Both sides go through taxing_state, so an empty state and the company's own state, written
  // out, are no move.
  const bool has_moved = taxing_state(rules, works_in) != taxing_state(rules, check.state);
  return year_is_over(check, rules) || (has_moved && !is_federal(n));
}

static tax_request request_for(const paycheck& check, const pay_rules& rules, const record_buffer* employee,
                               int n) {
  const payroll_tax_data& kind = payroll_tax_table[n];
  tax_request request{.kind = kind.kind, .taxable = taxable(check, rules, n), .period = check.period};
  request.ytd_wages = wages_of_year(employee, n);
  // Both sums are kept in the employee's record under the name of the limit; the prefix tells the
  // wages within it from those beyond.
  request.ytd_beyond = beyond_limit(employee, limit_of(check, n));
  request.ytd_within = beyond_limit(employee, within_limit + limit_of(check, n));
  tell_other_states(request, employee, check.state, n);
  // FC3 has no withheld part, so its employer total serves as ytd_amount and ytd_employer keeps
  // its default. The others give ytd_employer just where the table names a total for it.
  const fixed_place own_total = n == FC3 ? kind.employer_total : kind.withheld_total;
  if (own_total.width) request.ytd_amount = total_of(employee, own_total);
  if (n != FC3 && kind.employer_total.width) request.ytd_employer = total_of(employee, kind.employer_total);
  request.check_day = check.check_day;
  request.has_no_next = has_no_next(check, rules, employee, n);
  request.employee = employee;
  request.batch = rules.batch;
  return request;
}

// Needs check.sums from add_up. Goes through the taxes in the order of the enum and returns "" or
// the reason why one can't be computed; in that case the check is left with the taxes done so far.
std::string compute_taxes(paycheck& check, const pay_rules& rules, const record_buffer* employee,
                          const tax_tables& tables) {
  const computing now(check, rules, employee);
  const std::uint32_t status = tax_status(employee);
  // Taxes behind an early end of the loop stay at these zeros.
  for (paycheck_tax& tax : check.taxes) tax.withheld = tax.employer = tax.beyond = 0;

  const auto adjust = [&](payroll_tax n, int by) {
    check.taxes[n].withheld = adjusted(check.taxes[n].withheld, text_in(employee, by));
  };
  // Starts from the same base as the taxes, so before-tax deductions aren't taken off here.
  amount left = check.sums.taxable_gross;
  for (int n = 0; n < payroll_taxes; ++n) {
    paycheck_tax& tax = check.taxes[n];
    tax_request request = request_for(check, rules, employee, n);
    // Without taxable pay the tax stays 0, but the adjustments below still apply: a local
    // adjustment of "900" sets a tax even then.
    if (is_due(n, status) && request.taxable) {
      const std::string why = compute_tax(tables, request);
      // A failure stops the work only where there is pay to tax; for negative pay the request's
      // amounts are used as they are.
      if (!why.empty() && request.taxable > 0) return why;
      tax.beyond = request.beyond;
      (n == FC3 ? tax.employer : tax.withheld) = request.amount;
      if (n != FC3) tax.employer = request.employer;
      // Accounts that the tables don't name leave those of the check in place.
      if (request.accounts[0].account) tax.account = request.accounts[0];
      if (request.accounts[1].account) tax.owed = request.accounts[1];
      if (request.accounts[2].account) tax.cost = request.accounts[2];
    }
    // The local adjustment comes before the bound, so that it can't take more than is left. Those
    // for FI and NV come after their taxes have been counted and don't change `left`.
    if (n == LI) adjust(LI, emp::text::local_adjustment);
    if (!rules.batch && takes_the_rest(tax, n, left)) break;
    if (n == FC3) adjust(FI, emp::text::federal_adjustment);
    if (n == OT2) adjust(NV, emp::text::state_adjustment);
  }
  return "";
}

// Rates are in the same units: 62000 is 6.2 percent. A difference of one cent passes as rounding.
constexpr amount hundred_percent = 1000000, by_rounding = 1;

// Medicare costs the employee more on what lies above a sum of the year. Where pay that is entered late has
// brought his earlier checks above that, the next one makes up for what nobody has withheld.
static void count_typed_above(paycheck_tax& tax, const tax_request& year, const tax_rates& rates) {
  // Whatever was withheld this year over the plain rate counts as paid for the higher one. Say the
  // rates are 10000 and 5000, the year's wages 1100000, of them 100000 beyond, and 11200 was
  // withheld: 200 is paid above and 500 due. 200 pays for 40000, so `beyond` drops from 100000 to
  // 40000 and the rest stays open for the next check.
  const amount wages = year.ytd_wages + year.taxable,
               paid_above =
                   year.ytd_amount + tax.withheld - rounded_product(wages, rates.employee, hundred_percent),
               due = rounded_product(year.ytd_beyond + tax.beyond, rates.above, hundred_percent);
  if (paid_above >= due - by_rounding) return;
  const amount paid_for = rounded_product(paid_above, hundred_percent, rates.above);
  tax.beyond = std::max<amount>(paid_for - year.ytd_beyond, 0);
}

// Taxes that were typed tell for which wages they were paid. Of each quarter before the firm's first checks
// here, for instance, no matter in which order it enters them. Where later checks have used up a yearly limit
// already, the next one settles what is too much now.
void count_typed_taxes(paycheck& check, const pay_rules& rules, const record_buffer* employee) {
  if (check.typed_taxes.none()) return;
  const bool is_late = fixed_int(employee, emp::fixed::last_check) > check.check_day;
  const tax_tables tables = tables_for(check, rules, employee->database);
  for (const payroll_tax n : limited_taxes) {
    paycheck_tax& tax = check.taxes[n];
    const tax_rates rates = rates_of(tables, payroll_tax_table[n].kind, check.check_day);
    const amount rate = rates.employee + rates.employer, wages = taxable(check, rules, n);
    // FC3 has no typed mark of its own and follows that of FC.
    if (!check.typed_taxes[n == FC3 ? FC : n] || !rate || wages <= 0) continue;
    if (rates.above) count_typed_above(tax, request_for(check, rules, employee, n), rates);
    if (!rates.are_limited) continue;
    // Both shares are measured together. At a joint rate of 100000, wages of 200000 owe 20000; if
    // 15000 was typed, that pays for 150000 and left_out becomes 50000.
    const amount paid = tax.withheld + tax.employer,
                 due = rounded_product(wages - tax.beyond, rate, hundred_percent),
                 taxed = std::min(rounded_product(paid, hundred_percent, rate), wages);
    if (paid < due - by_rounding) tax.left_out = wages - tax.beyond - taxed;
    // In a late check the typed tax may cover wages that were taken to be beyond the limit. They
    // count as taxed then, so `beyond` shrinks to what the tax doesn't cover.
    if (is_late && paid > due + by_rounding) tax.beyond = wages - taxed;
  }
}

tax_set taxes_where(const std::function<bool(int tax)>& is_so) {
  tax_set taxes;
  for (int n = 0; n < payroll_taxes; ++n) taxes[n] = is_so(n);
  return taxes;
}

std::string tax_names(const tax_set& taxes) {
  std::string names;
  for (int n = 0; n < payroll_taxes; ++n)
    if (taxes[n]) names += (names.empty() ? "" : ", ") + std::string(payroll_tax_table[n].name);
  return names;
}

static bool settles_earlier(amount beyond, amount wages) {
  // A check is taxed on its wages less `beyond`. With wages of 100000, a `beyond` of 30000
  // concerns its own pay; -20000 taxes 20000 of earlier pay as well, and 120000 gives tax back on
  // 20000.
  return wages > 0 && (beyond < 0 || beyond > wages);
}

tax_set taxes_settled_by(const paycheck& check, const pay_rules& rules) {
  return taxes_where([&](int n) {
    return check.sums.taxable_gross > 0 && settles_earlier(check.taxes[n].beyond, taxable(check, rules, n));
  });
}

open_taxes taxes_left_open(int db, const pay_rules& rules, const record_buffer* stored,
                           const record_buffer* journal, bool stands) {
  paycheck check = read_paycheck(db, stored, journal);
  // Comes without the stored check; where that stands, count_in adds it again as it was read.
  const record_ptr employee = employee_for_check(db, check.employee, check.check_day, stored);
  if (!employee) return {};
  if (stands) count_in(employee.get(), check);
  std::set<std::string> states = states_of_year(employee.get());
  states.insert(check.state);
  open_taxes open;
  for (const std::string& state : states) {
    // Only this local check changes its state, so that tables and limits follow the state that is
    // being tried.
    check.state = state;
    const tax_tables tables = tables_for(check, rules, db);
    for (int n = 0; n < payroll_taxes; ++n) {
      tax_request next = request_for(check, rules, employee.get(), n);
      // A next check of one cent is tried: if its `beyond` falls outside 0 to 1, there is
      // something from earlier checks to settle.
      next.taxable = 1;
      const bool is_open = is_due(n, tax_status(employee.get())) && compute_tax(tables, next).empty() &&
                           settles_earlier(next.beyond, next.taxable);
      if (!is_open) continue;
      open.all.set(n);
      if (!next.has_no_next) continue;
      open.for_good.set(n);
      if (!is_federal(n)) open.settled_in.insert(state);
    }
  }
  return open;
}

// What formulas ask for: SLOT(n), in dollars and hours ------------------------------------------------------

int give_formula_values() {
  // ttf_slot holds the address of the array of slots here, whereas take_formula_result reads a
  // code from the same field. The array must reach slot 91.
  auto* slots = reinterpret_cast<float*>(get_global_record()->ttf_slot());
  if (!slots || !computed) return 0;
  const pay_sums& s = computed->sums;
  const auto total = [](fixed_place place) { return fixed_int(paid_employee, place); };
  using of_year = emp::fixed;
  const struct {
    int slot;
    amount value;
  } values[] = {
      {0, s.plans[0]},
      {1, s.after_tax},
      {18, computed->net},
      {19, s.untaxed},
      {20, s.exempt[FC]},
      {21, s.exempt[FI]},
      {22, s.exempt[FC3]},
      {23, s.exempt[LI]},
      {24, s.exempt[ME]},
      {25, s.exempt[NV]},
      {26, s.exempt[SD]},
      {27, s.overtime_hours},
      {28, s.other_hours},
      {29, rate_as_shown(*rules_of_pay, total(of_year::hourly_rate)) / 100},
      {30, s.hours - s.overtime_hours},
      {31, s.salary},
      {47, s.prepaid},
      {48, total(of_year::before_tax_1)},
      {49, total(of_year::other_deductions)},
      {52, total(of_year::federal_tax)},
      {53, gross_of_year(paid_employee)},
      {54, total(of_year::local_tax)},
      {55, total(of_year::net)},
      {56, total(of_year::exempt_fc)},
      {57, total(of_year::exempt_federal)},
      {58, total(of_year::exempt_fc3)},
      {59, total(of_year::exempt_local)},
      {60, total(of_year::exempt_me)},
      {61, total(of_year::exempt_sd)},
      {62, total(of_year::exempt_state)},
      {63, total(of_year::exempt_su)},
      {64, total(of_year::state_tax)},
      {66, s.before_tax},
      {68, total(of_year::su_tax)},
      {69, total(of_year::prepaid)},
      {89, s.regular_wages},
      {90, s.overtime_wages},
      {91, s.other_wages},
  };
  // Amounts in cents and hours in hundredths come out as dollars and hours. The hourly rate has
  // two more decimals and was divided once before: 250000 becomes 2500, then 25.00.
  for (const auto& each : values)
    slots[each.slot] = static_cast<float>(static_cast<double>(each.value) / 100);
  return 0;
}

int take_formula_result() {
  struct result_code {
    int code;
    payroll_tax tax;
    bool withheld, employer;
  };
  // A code that marks both shares, as 5 does for FC, gives the same result to employee and
  // employer.
  constexpr result_code codes[] = {{3, EI, true, false},   {5, FC, true, true},    {8, FI, true, false},
                                   {9, FC3, false, true},  {13, LI, true, false},  {15, ME, true, true},
                                   {32, SD, true, false},  {33, SD, false, true},  {38, NV, true, false},
                                   {41, SU, true, false},  {42, SU, false, true},  {92, OT1, true, false},
                                   {93, OT1, false, true}, {98, OT2, true, false}, {99, OT2, false, true}};
  global_record& global = *get_global_record();
  const auto* code =
      std::ranges::find(codes, static_cast<int>(global.ttf_slot() & 0xFFFF), &result_code::code);
  // Unknown codes, and calls outside compute_taxes, change nothing.
  if (!computed || code == std::end(codes)) return 0;
  paycheck_tax& tax = computed->taxes[code->tax];
  if (code->withheld) tax.withheld = global.ttf_result();
  if (code->employer) tax.employer = global.ttf_result();
  return 0;
}
