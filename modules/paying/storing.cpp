// What both screens do when a check is filed.
#include "alerts/alerts.h"
#include "get/common.h"
#include "get/get.h"
#include "modules/document/journal.h"
#include "paying.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/emp.h"

void complete_accounts(paycheck& check, const composite_account& usual) {
  const journal_entry entry{usual};
  check.usual_parts = usual;
  const auto complete = [&](composite_account& a) {
    if (a.account) a = entry.completed(a);
  };
  complete(check.cash);
  for (distribution_line& line : check.distribution) complete(line.account);
  // Work on a job has taken its wages off the very account that the ticket names.
  for (wage_line& line : check.ticket_lines)
    if (!line.account.job) complete(line.account);
  for (paycheck_tax& tax : check.taxes)
    for (composite_account* a : {&tax.account, &tax.owed, &tax.cost}) complete(*a);
  for (auto* lines : {&check.before_tax, &check.after_tax, &check.employer})
    for (deduction_line& line : *lines)
      for (composite_account* a : {&line.owed, &line.cost}) complete(*a);
}

// A bonus whose kind of pay was forgotten, or overtime without a rate. Or sick hours, for instance, beside
// fewer at work than usual: whoever gets all his usual ones, or a salary, has them told for his leave alone.
std::string what_pays_nothing(const paycheck& check, const record_buffer* employee) {
  if (std::ranges::any_of(check.wages,
                          [](const wage_line& l) { return l.rate_typed && !l.has_hours && !l.pay(); }))
    return "A rate was typed without hours, and pays nothing";
  amount paid = 0, unpaid = 0, unpaid_work = 0;
  for (const auto* lines : {&check.wages, &check.ticket_lines})
    for (const wage_line& line : *lines) {
      if (line.hours <= 0 || line.deduction) continue;
      (line.rate ? paid : unpaid) += line.hours;
      const bool is_work = !(line.kind & pay_kind::any & ~pay_kind::overtime);
      if (is_work && !line.rate) unpaid_work += line.hours;
    }
  const amount usual = fixed_int(employee, emp::fixed::standard_hours);
  const bool is_by_hour =
      fixed_int(employee, emp::fixed::hourly_rate) && !fixed_int(employee, emp::fixed::salary);
  if (!is_by_hour) return "";
  if (usual && paid >= usual) unpaid = unpaid_work;
  if (!unpaid) return "";
  return get::trimmed(get::pictured("###,###^##", unpaid)) + " hours have no rate and pay nothing";
}

void tell_unposted_shares(const std::string& taxes) {
  if (!taxes.empty())
    show_alert(alert::plain,
               ("The employer's share isn't posted, since no account is set for " + taxes).c_str());
}

composite_account usual_cash(const pay_block& b, int paid_by) {
  char text[100] = "";
  composite_account own;
  if (get_module_setting(b.database, "py", "na", paid_by, get::global.station_code, text) ||
      get_module_setting(b.database, "cd", "cc", paid_by, get::global.station_code, text))
    defaccount(text, &own);
  return own.account ? own : company_account(b, defaults::accounts::payroll_cash);
}
