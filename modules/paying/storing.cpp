// What both screens do when a check is filed.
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

composite_account own_cash_account(int db, int paid_by) {
  char text[100] = "";
  composite_account own;
  if (get_module_setting(db, "py", "na", paid_by, get::global.station_code, text) ||
      get_module_setting(db, "cd", "cc", paid_by, get::global.station_code, text))
    defaccount(text, &own);
  return own;
}

bool terminate_employee(int db, mlDMA address, std::uint16_t day) {
  record_ptr employee = lock_of(db, T_EMPLOYEE, address);
  if (!employee) return false;
  put_fixed_int(employee.get(), emp::fixed::terminated, day);
  put_fixed_int(employee.get(), emp::fixed::rehired, 0);
  return rcwrtd(db, employee);
}

bool take_termination_back(int db, const record_buffer* check) {
  const auto flags = fixed_int(check, py::fixed::flags);
  if (!(flags & py::flags::final) || flags & py::flags::voided) return true;
  record_ptr employee = lock_of(db, T_EMPLOYEE, occ_value(check, py::value::employee, 1));
  const bool left_with_it = employee && fixed_int(employee.get(), emp::fixed::terminated) ==
                                            fixed_int(check, py::fixed::check_date);
  if (!left_with_it) return true;
  put_fixed_int(employee.get(), emp::fixed::terminated, 0);
  return rcwrtd(db, employee);
}
