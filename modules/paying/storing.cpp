// What both screens do when a check is filed.
#include "alerts/alerts.h"
#include "get/common.h"
#include "get/get.h"
#include "modules/document/journal.h"
#include "paying.h"
#include "seriesdefs/seriesdefs.h"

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
