// Whose hours they are, and what becomes of the lines when that was a wrong one.
#include <utility>

#include "alerts/alerts.h"
#include "get/common.h"
#include "get/get.h"
#include "tables/name.h"
#include "wg.h"

own_pay own_pay_of(const wg_block& b, const worker& who, int line) {
  const std::uint32_t kind = kind_of(b.at, line);
  const amount rate = b.at.rate.number(line);
  return {.salary = kind & pay_kind::salary && rate == shown_rate(b.rules, who.salary),
          .share_of_salary = has_share_of_salary(b, who, line, kind),
          .hourly = rate == rate_for(b.rules, kind, own_rate(b, who, line))};
}

namespace {

// He has one open ticket: its next line is today's. When its period is over, the day is refused, and the
// clerk knows to prolong it.
bool go_on_with_open_ticket(wg_block& b, mlDMA name) {
  const mlDMA open = open_ticket(b.database, name);
  if (!open || open == b.doc_address) return false;
  if (!show_found(b, open)) return false;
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
void hand_over_work(const wg_block& b, const worker& before, const worker& now, int line) {
  const ticket_fields& at = b.at;
  const composite_account account = at.account.account(line);
  if (account == before.account_with(account.job))
    at.account.put_account(now.account_with(account.job), line);
  if (const mlDMA was = usual_category(before), is = usual_category(now);
      was != is && was == at.category.link(line)) {
    drop_category(b, was, line);
    put_category(b, is, line);
  }
}

// The lines were begun under a wrong name. What the other one earns and does becomes what he does; a rate, an
// account, a category, a cost or a charge that was typed stays.
void hand_over_line(const wg_block& b, const worker& before, const worker& now, int line) {
  const ticket_fields& at = b.at;
  const amount cost = typed_cost(b, line);
  drop_charge(b, before, line);
  const std::uint32_t kind = kind_of(at, line);
  const own_pay had = own_pay_of(b, before, line);
  hand_over_work(b, before, now, line);
  const bool is_by_hour = before.salary && !now.salary;  // so is the rate that was typed over a salary
  const std::uint32_t own_kind = kind & ~before.exempt & ~(had.salary || is_by_hour ? pay_kind::salary : 0);
  at.kind.put(letters(own_kind), line);
  wage_code code;
  if (find_wage_code(b.database, now.employee.get(), at.wage_code.text(line), code)) {
    put_rate_of_code(b, code, line);
  } else if (kind & pay_kind::piecework) {
    if ((had.hourly || had.share_of_salary) && !at.rate.empty(line)) {  // nobody has typed a piece's
      at.rate.put("", line);
      put_rate(b, line, base_rate(b, now, line, 0));
    }
  } else if (had.any()) {
    at.rate.put("", line);
    put_usual_rate(b, now, line);
    // His salary pays no overtime, for instance, nor what was typed as free of a tax.
    if (at.rate.empty(line) && own_kind && !is_paid_by_salary(now, own_kind))
      put_rate(b, line, base_rate(b, now, line, 0));
  }
  at.kind.put(letters(kind_of(at, line) | now.exempt), line);
  if (!before.counts(kind) && now.counts(kind_of(at, line)) && at.split_off.empty(line))
    at.split_off.put("?", line);
  cost_line(b, now, line);
  if (cost) at.cost.put_amount(cost, line);
}

// What he earns, and what he did when the stored ticket was filed: he may have got a raise since.
std::vector<worker> earned_by(const wg_block& b, mlDMA name) {
  using text = timeticket::text;
  std::vector<worker> all;
  all.emplace_back(b, name);
  const record_buffer* ticket = b.working_record;
  if (occ_value(ticket, timeticket::value::employee, 1) != name) return all;
  for (int n = occ_count(ticket, text::hourly_rate); n; --n) {
    worker& then = all.emplace_back(b, name);
    then.hourly = number_in(ticket, text::hourly_rate, n);
    then.salary = number_in(ticket, text::salary, n);
  }
  return all;
}

void hand_over_lines(wg_block& b, mlDMA name) {
  const mlDMA before = std::exchange(b.paid_as, name);
  if (!before || before == name) return;
  b.typed_rate = 0;
  const std::vector<worker> was = earned_by(b, before);
  const worker now(b, name);
  for (int line = 1, last = last_line(b); line <= last; ++line) {
    if (b.at.rate.empty(line) && b.at.hours.empty(line)) {
      if (!b.at.date.empty(line)) hand_over_work(b, was.front(), now, line);
      continue;
    }
    const auto then =
        std::ranges::find_if(was, [&](const worker& w) { return own_pay_of(b, w, line).any(); });
    hand_over_line(b, then == was.end() ? was.front() : *then, now, line);
  }
  recount_ticket(b, now);
  put_totals(b);
}

void take_employee(wg_block& b, mlDMA name_address) {
  const bool own_only = get::global.option_flags & option_bit::own_employees_only;
  const record_ptr name = read_of(b.database, T_NAME, name_address);
  const mlDMA employee = occ_value(name.get(), name::value::employee, 1);
  if (!read_of(b.database, T_EMPLOYEE, employee)) return refuse_employee(b, "Must be an employee");
  if (own_only && !user_may_access(employee)) return refuse_employee(b, "You may not see this employee.");
  const bool is_same = name_address == occ_value(b.working_record, timeticket::value::employee, 1);
  if (is_paid(b) && !is_same)
    return refuse_employee(b, "This time ticket is paid: it stays that of its employee.");
  if (!is_same && go_on_with_open_ticket(b, name_address)) return;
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
