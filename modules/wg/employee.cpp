// Whose hours they are, and what becomes of the lines when that was a wrong one.
#include <utility>

#include "alerts/alerts.h"
#include "get/common.h"
#include "get/get.h"
#include "modules/document/typed.h"
#include "tables/name.h"
#include "wg.h"

namespace {

// He has one open ticket: its next line is today's. When its period is over, the day is refused, and the
// clerk knows to prolong it.
bool go_on_with_open_ticket(wg_block& b, mlDMA name) {
  const mlDMA open = open_ticket(b.database, name);
  if (!open || open == b.doc_address) return false;
  if (!show_found(b, open)) return false;
  b.went_on_with = open;
  const int line = last_line(b) + 1;
  document_edited(b);
  if (!b.stored_loaded) return true;
  if (is_paid(b)) {
    show_alert(alert::plain, "His time ticket has just been paid. Pick him again for a new one.");
    clear_document(b);
    return true;
  }
  char date[12] = "";
  b.at.date.put(date_day_to_mmddyyyy(today(), date), line);
  b.at.date.go(line);
  return true;
}

void refuse_employee(wg_block& b, const char* why) {
  b.name_refused = true;
  refuse_field(b.at.employee, 1, why);
}

// What the right one does, and the account that bears it, unless something else was typed.
void hand_over_work(const wg_block& b, const worker& now, int line) {
  const ticket_fields& at = b.at;
  if (has_own_account(at, line)) renew_own_account(b, now, line);
  const typed_cells his({at.description, at.work_code, at.cost_account, at.sales_account}, line);
  if (!is_typed(at.category, line)) drop_category(b, line);
  at.description.put("", line);
  put_usual_work(b, now, line);
  his.put(line);
}

// What the right one earns with it.
void hand_over_pay(const wg_block& b, const worker& now, int line) {
  const ticket_fields& at = b.at;
  const bool are_unpriced_pieces = kind_of(at, line) & pay_kind::piecework && at.rate.empty(line);
  wage_code code;
  find_wage_code(b.database, now.employee.get(), at.wage_code.text(line), code);
  if (code.has_rate)
    put_rate_of_code(b, code, line);
  else if (!are_unpriced_pieces)
    renew_rate(b, now, line);
}

// The lines were begun under a wrong name. What the other one earns and does becomes what he does; a rate, an
// account, a category, a cost or a charge that was typed stays. But a salary is only for whoever gets one.
void hand_over_line(wg_block& b, const worker& before, const worker& now, int line) {
  const ticket_fields& at = b.at;
  const std::uint32_t kind = kind_of(at, line);
  const bool was_salary = before.salary && kind & pay_kind::salary,
             keeps_rate = is_typed(at.rate, line) && (now.salary || !was_salary);
  drop_charge(b, before, line);
  hand_over_work(b, now, line);
  const std::uint32_t own_kind = was_salary && !keeps_rate ? kind & ~pay_kind::salary : kind;
  at.kind.put(letters(own_kind & ~before.exempt), line);
  if (!keeps_rate) hand_over_pay(b, now, line);
  at.kind.put(letters(kind_of(at, line) | now.exempt), line);
  if (!before.counts(kind) && now.counts(kind_of(at, line)) && at.split_off.empty(line))
    at.split_off.put("?", line);
  at.burden.put("", line);
  cost_line(b, now, line);
}

void hand_over_lines(wg_block& b, mlDMA name) {
  const mlDMA wrong_one = std::exchange(b.paid_as, name);
  if (!wrong_one || wrong_one == name) return;
  const worker before(b, wrong_one), now(b, name);
  for (int line = 1, last = last_line(b); line <= last; ++line)
    if (!b.at.rate.empty(line) || !b.at.hours.empty(line))
      hand_over_line(b, before, now, line);
    else if (!b.at.date.empty(line))
      hand_over_work(b, now, line);
  recount_ticket(b, now);
  put_totals(b);
}

// Whoever picks a wrong name gets that one's open ticket, whose hours aren't the right one's.
void leave_open_ticket(wg_block& b, mlDMA right_one) {
  if (!b.doc_address || b.went_on_with != b.doc_address) return;
  b.went_on_with = 0;
  const mlDMA wrong_one = occ_value(b.working_record, timeticket::value::employee, 1);
  const std::string whose = text_in(read_of(b.database, T_NAME, wrong_one).get(), name::text::name);
  const std::string question = "These are the hours of " + whose + ". Were they filed under a wrong name";
  if (ask_yes_no(message::caution, question.c_str())) return;
  const std::string typed = b.at.employee.text();
  clear_document(b);
  b.at.employee.put_linked(typed, right_one);
}

void take_employee(wg_block& b, mlDMA name_address) {
  const bool own_only = get::global.option_flags & option_bit::own_employees_only;
  const record_ptr name = read_of(b.database, T_NAME, name_address);
  const mlDMA employee = occ_value(name.get(), name::value::employee, 1);
  if (!read_of(b.database, T_EMPLOYEE, employee)) return refuse_employee(b, "Must be an employee");
  if (own_only && !user_may_access(employee)) return refuse_employee(b, "You may not see this employee.");
  const bool is_same = name_address == occ_value(b.working_record, timeticket::value::employee, 1);
  if (is_paid(b) && !is_same)
    return refuse_employee(b, "This time ticket is paid. Void its paycheck before you change the name.");
  if (!is_same && go_on_with_open_ticket(b, name_address)) return;
  if (!is_same) leave_open_ticket(b, name_address);
  b.at.address.put(address_line(name.get()));
  hand_over_lines(b, name_address);
  if (moves_on()) b.at.first_day.go();
}

}

int name_field() {
  wg_block& b = ticket_screen();
  if (!look_up_name(b, name_kind::employee)) return 0;
  const mlDMA name = b.at.employee.link();
  b.name_refused = !name && !b.at.employee.empty();
  if (name)
    take_employee(b, name);
  else if (get::status_has(lookup_bit::other_kind))
    refuse_employee(b, "Must be an employee");
  return 0;
}
