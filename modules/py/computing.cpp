// When the check on the screen is computed, and what is asked before.
#include <utility>

#include "alerts/alerts.h"
#include "modules/document/typed.h"
#include "py.h"

bool amounts_follow(py_block& b) {
  if (!b.doc_address) return true;
  if (!b.was_asked)
    b.follows = ask_yes_no(message::about_record | message::caution, "Recompute paycheck dollar amounts");
  b.was_asked = true;
  return b.follows;
}

// A new W-4 or another 401(k) holds for the checks behind it; one that was entered wrongly is to be put right
// on the stored one, too. Only the user knows.
static wrong_entries ask_what_was_wrong(const py_block& b) {
  const record_ptr employee = read_of(b.database, T_EMPLOYEE, b.employee);
  const auto was_right = [](const char* question) { return ask_yes_no(message::about_record, question); };
  return {
      .withholding = is_withheld_otherwise(employee.get(), b.working_record) &&
                     !was_right("The employee's withholding has been changed since this paycheck was filed.\r"
                                "Reckon its taxes by the former one"),
      .deductions = has_other_deductions(employee.get(), b.working_record) &&
                    !was_right("The employee's deductions have been changed since this paycheck was filed.\r"
                               "Take them as they were then")};
}

// Likewise how often he is paid, by which the tables tell his taxes, unless that was typed on the check.
static void ask_for_former_period(py_block& b, paycheck& check) {
  const char usual = pay_period_of(b.rules, read_of(b.database, T_EMPLOYEE, b.employee).get());
  if (check.period == usual || is_typed(b.at.period) || b.at.period.is_current()) return;
  if (ask_yes_no(message::about_record,
                 "The employee was paid at other times when this paycheck was filed.\r"
                 "Reckon its taxes by those"))
    return;
  check.period = usual;
  b.at.period.put(std::string(1, usual));
}

// He may owe a tax since, or no longer: a stored check goes by his record of then, unless that was wrong.
std::uint32_t spared_taxes(const pay_block& on_screen) {
  const py_block& b = py_of(on_screen);
  const bool is_his = b.doc_address && occ_value(b.working_record, py::value::employee, 1) == b.employee;
  return exemptions_for(is_his && !b.put_right.withholding ? b.working_record : nullptr,
                        read_of(b.database, T_EMPLOYEE, b.employee).get());
}

tax_account_set tax_accounts_now(const py_block& b, const record_buffer* employee, int tax) {
  const auto named = [&](account_places places) { return payroll_account(b.rules, employee, places); };
  const payroll_tax_data& data = payroll_tax_table[tax];
  return {named(data.withheld), named(data.owed), named(data.cost)};
}

static void put_accounts(paycheck_tax& tax, const tax_account_set& to) {
  tax.account = to.withheld;
  tax.owed = to.owed;
  tax.cost = to.cost;
}

static void put_accounts_of_today(const py_block& b, const record_buffer* employee, paycheck& check) {
  for (int n = 0; n < payroll_taxes; ++n) put_accounts(check.taxes[n], tax_accounts_now(b, employee, n));
}

// Since the original was filed, the employee may have come to owe another tax, or a wrong account of his may
// have been put right.
void tax_as_of_today(py_block& b) {
  const record_ptr employee = read_of(b.database, T_EMPLOYEE, b.employee);
  if (!employee) return;
  paycheck check = check_on_screen(b);
  put_exemptions_right(check, employee.get(), b.exempt_then);
  put_accounts_of_today(b, employee.get(), check);
  const composite_account wages_now = wage_account(b.rules, employee.get());
  charge_elsewhere(b, check, std::exchange(b.wages_then, wages_now), wages_now);
  for (wage_line& line : check.wages)
    if (!line.wage_code.empty()) line.account = {};
  put_check(b, check);
  // He may have moved, or the original may have been for work in another state.
  const std::string own = taxing_state(b.rules, text_in(employee.get(), emp::text::state));
  if (check.state != own)
    show_alert(alert::plain, ("The copy is taxed for " + check.state + ", as its original was.\r" +
                              "The employee's record says " + own + ".")
                                 .c_str());
  if (check.period != pay_period_of(b.rules, employee.get()))
    show_alert(alert::plain,
               "The employee is paid at other times by now than when the original was filed.\r"
               "The copy is taxed as the original was: see \"Paid\" on the page Details.");
}

// An account that was entered wrongly stands on the stored check, too. `check` was computed with those of
// today; what a tax table names is none of the employee's.
static void ask_for_former_accounts(py_block& b, const record_buffer* employee, paycheck& check) {
  const auto names_other = [](const composite_account& now, const composite_account& posted) {
    bool is_other = false;
    for (int part = 0; part < now.parts; ++part) is_other |= now[part] && now[part] != posted[part];
    return is_other;
  };
  paycheck charged_as_now = check;
  const composite_account wages_now = wage_account(b.rules, employee);
  bool has_changed = b.wages_then.account && wages_now.account &&
                     charge_elsewhere(b, charged_as_now, b.wages_then, wages_now) != 0;
  std::vector<int> by_records;
  for (int n = 0; n < payroll_taxes; ++n) {
    const tax_account_set now = tax_accounts_now(b, employee, n), &then = b.accounts[n];
    const paycheck_tax& tax = check.taxes[n];
    if (tax.account != now.withheld || tax.owed != now.owed || tax.cost != now.cost) continue;
    by_records.push_back(n);
    const bool is_due = tax.withheld || tax.employer;  // else nothing is posted
    has_changed |= is_due && (names_other(now.withheld, then.withheld) || names_other(now.owed, then.owed) ||
                              names_other(now.cost, then.cost));
  }
  if (has_changed &&
      !ask_yes_no(message::about_record,
                  "Accounts for the employee's wages or taxes have been changed since this paycheck was\r"
                  "filed. Post them to the former ones")) {
    check.distribution = charged_as_now.distribution;
    b.wages_then = wages_now;
    return;
  }
  for (const int n : by_records) put_accounts(check.taxes[n], b.accounts[n]);
}

std::size_t look_of_other_checks(const py_block& b, std::uint16_t check_day) {
  return look_of_totals(employee_for_check(b.database, b.employee, check_day, b.working_record).get());
}

pay_block& pay_screen() { return py_screen(); }

// An employee who asks why he pays more than usual gets an answer.
static void tell_made_up(py_block& b, const paycheck& check) {
  const tax_set taxes = taxes_settled_by(check, b.rules);
  if (taxes.none() || std::exchange(b.told_made_up, true)) return;
  show_alert(
      alert::plain,
      ("This check also settles taxes of earlier ones, by the year's limits:\r" + tax_names(taxes)).c_str());
}

// Wage codes whose hours it charged to the same account as all others. They may name one by now.
static std::vector<std::string> codes_without_account(const py_block& b) {
  const paycheck filed = read_paycheck(b.database, b.working_record, b.stored_tj);
  std::vector<std::string> codes;
  if (filed.distribution.size() > 1) return codes;
  for (const wage_line& line : filed.wages)
    if (!line.account.account) codes.push_back(line.wage_code);
  return codes;
}

void compute_check(pay_block& on_screen, typed stays) {
  py_block& b = py_of(on_screen);
  if (!b.employee) return;
  const bool begins = !b.was_asked;
  if (!amounts_follow(b)) return total_check(b);  // a deduction may have been typed over
  paycheck check = check_on_screen(b);
  b.totals_look = look_of_other_checks(b, check.check_day);
  const bool corrects = b.doc_address && occ_value(b.working_record, py::value::employee, 1) == b.employee;
  if (corrects && begins) {
    b.put_right = ask_what_was_wrong(b);
    ask_for_former_period(b, check);
  }
  const record_ptr employee =
      corrects
          ? employee_for_correction(b.database, check, b.rules, b.working_record, b.stored_tj, b.put_right)
          : employee_for_check(b.database, b.employee, check.check_day, b.working_record);
  if (!employee) return;
  if (corrects && begins) {
    take_salary_back(check, b.rules, employee.get(), b.working_record, b.stored_tj);
    put_accounts_of_today(b, employee.get(), check);
  }
  if (corrects && b.put_right.withholding) put_exemptions_right(check, employee.get(), b.exempt_then);
  if (corrects) check.plain_codes = codes_without_account(b);
  b.typed_over.keep_in(check);
  b.ticket_look = look_of_ticket(check);
  pay_rules rules = b.rules;
  rules.detail = b.detail;
  const paycheck before = check;
  const std::string fault = compute_paycheck(check, rules, employee.get(), stays);
  if (corrects && begins) ask_for_former_accounts(b, employee.get(), check);
  const bool is_new = fault != b.fault;
  text_copy_max(b.fault, fault.c_str(), sizeof b.fault - 1);
  put_check(b, check);
  if (is_new && !fault.empty()) show_alert(alert::refusal, fault.c_str());
  tell_typed_taxes(b, before, check);
  tell_made_up(b, check);
}

void total_check(pay_block& on_screen) {
  py_block& b = py_of(on_screen);
  put_totals(b, check_on_screen(b));
}

// Direct deposits and cash have numbers and accounts of their own.
int pay_series(const document_block& base) {
  const py_block& b = py_of(base);
  return way_of_payment(b.employee ? read_of(b.database, T_EMPLOYEE, b.employee).get() : nullptr);
}
