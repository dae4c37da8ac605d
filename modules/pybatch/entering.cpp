// What happens in the fields and in the list.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "get/get.h"
#include "key_codes.h"
#include "keyin/keyin.h"
#include "keyin/keyin_block.h"
#include "modules/document/typed.h"
#include "pybatch.h"
#include "rightskit/rightskit.h"
#include "screen/mouse.h"
#include "tables/gl.h"
#include "tables/name.h"

// The check below the list ----------------------------------------------------------------------------------

// With whatever its employee's record and the lines above it say now.
void compute_again(pybatch_block& b, int line, const typed_deductions& stay) {
  // Works on the list alone: the image is read, computed and written back, and the fields on the
  // screen stay as they are. A blank line, or one whose employee can't be read, is left alone.
  paycheck_image image;
  if (!b.list->read(line, image)) return;
  const record_ptr employee = employee_for_line(b, image.employee, line);
  if (!employee) return;
  paycheck check = check_in_image(image, (*b.list)[line].marks, b.rules, employee.get());
  stay.keep_in(check);
  const std::string fault = compute_line(b, check, employee.get());
  // What was seen of the employee is handed on unchanged, so that filing still notices if his
  // record has changed since he was selected. The empty set drops the typed taxes.
  write_line(b, line, check, fault, (*b.list)[line].seen, {}, stay);
}

// Limits of an employee's later checks go by his earlier ones. A deduction typed there stays as it is.
static void compute_later_checks(pybatch_block& b, mlDMA employee, int from) {
  bool had_typed_taxes = false;
  // Blank lines have employee 0, so without the test a 0 would match them all.
  for (int line = std::max(from, 1); employee && line <= b.list->count(); ++line) {
    if ((*b.list)[line].employee != employee) continue;
    // Noted before the computation, which drops them.
    had_typed_taxes |= (*b.list)[line].typed_taxes.any();
    // A copy, since compute_again takes it by reference and writes the very line in which the
    // original lies.
    compute_again(b, line, typed_deductions((*b.list)[line].typed_over));
    show_row(b, line);
  }
  if (had_typed_taxes)
    tell_names("Taxes that were typed have been computed anew:",
               std::vector{name_of_employee(b.database, employee) + ", on his further check"});
}

// The order matters: the check is taken from the screen, computed, shown and kept in the list, and
// then the employee's later lines are computed, which must find the new amounts above them.
void compute_check(pay_block&, typed stays) {
  pybatch_block& b = batch_screen();
  if (!b.employee) return;
  paycheck check = check_on_screen(b);
  const record_ptr employee = employee_for_line(b, b.employee, b.current);
  if (!employee) return;
  b.typed_over.keep_in(check);
  // compute_line changes the check in place, and tell_typed_taxes needs both states.
  const paycheck before = check;
  const std::string fault = compute_line(b, check, employee.get(), stays);
  // Compared before b.fault is overwritten: the same fault isn't told again at each amount that is
  // typed.
  const bool is_new = fault != b.fault;
  text_copy_max(b.fault, fault.c_str(), sizeof b.fault - 1);
  put_check(b, check);
  tell_typed_taxes(b, before, check);
  keep_line(b, check);
  compute_later_checks(b, b.employee, b.current + 1);
  if (is_new && !fault.empty()) show_alert(alert::refusal, fault.c_str());
}

// What was computed stays, unless another station has corrected his time ticket since.
static void keep_amounts(pybatch_block& b, const paycheck& check) {
  if (b.list->has(b.current) && look_of_ticket(check) != (*b.list)[b.current].marks.ticket_look)
    compute_check(b, typed::nothing);
  else
    keep_line(b, check);
}

std::uint32_t spared_taxes(const pay_block& b) {
  return usual_exemptions(read_of(b.database, T_EMPLOYEE, b.employee).get());
}

void total_check(pay_block&) {
  pybatch_block& b = batch_screen();
  if (!b.employee) return;
  const paycheck check = check_on_screen(b);
  put_totals(b, check);
  keep_amounts(b, check);
  // These deductions can count toward limits, so later checks of the same employee may change.
  // keep_amounts has run before, because they go by what the list holds.
  if (is_in_lines(b.at.after_tax) || is_in_lines(b.at.employer))
    compute_later_checks(b, b.employee, b.current + 1);
}

int line_wages() {
  const int line = std::max<int>(current_pws()->curline, 1);
  if (was_edited()) mark_typed({current_pws()->curprompt}, line);
  return wages_field();
}

// A field that changes no amount: a memo, a description, whether it is his last check.
int line_edited() {
  pybatch_block& b = batch_screen();
  deduction_field();
  if (!check_changed(b)) return 0;
  renew_emptied_description(b);
  if (b.employee) keep_amounts(b, check_on_screen(b));
  return 0;
}

int line_account() {
  pybatch_block& b = batch_screen();
  account_field();
  // A refused account isn't kept. The refusal stays in b.refused, where may_leave_line and the
  // filing find it.
  if (b.employee && !b.refused.where) keep_amounts(b, check_on_screen(b));
  return 0;
}

// The employee ----------------------------------------------------------------------------------------------

static std::string refused_employee(const pybatch_block& b, mlDMA address, const record_buffer* employee) {
  // Gives the first reason that applies, or an empty text if he may be paid. The address and the
  // record are tested first because the later tests need them.
  const bool own_only = get::global.option_flags & option_bit::own_employees_only;
  if (!address) return "Not an employee";
  if (!employee) return "Can't read employee record";
  if (own_only && !user_may_access(address)) return "You may not see this employee.";
  // The list is asked as well as the record, as a check that isn't filed yet may stand in any
  // line, also below the current one.
  if (fixed_int(employee, emp::fixed::last_check) == b.at.check_date.day() || b.list->holds(address))
    return "Employee already paid for this period";
  if (has_left(employee, b.at.check_date.day())) return "Employee terminated";
  for (int n = 1; n <= occ_count(employee, emp::text::deduction_type); ++n)
    if (text_in(employee, emp::text::deduction_type, n) == "E")
      return name_of_employee(b.database, address) +
             " has employer-only\rdeductions - use Add/Change Paycheck";
  return "";
}

// His check takes the place of the one that the line holds, with what was typed there.
static void put_employee(pybatch_block& b, mlDMA address, const record_buffer* employee) {
  // Whom the line held until now. His checks further down are computed anew below, since this one
  // no longer comes before them.
  const mlDMA before = b.employee;
  const paycheck typed = check_on_screen(b);
  const record_ptr wrong_one = employee_for_line(b, before, b.current);
  paycheck check{.employee = address, .check_day = b.at.check_date.day(), .memo = b.at.memo.text()};
  begin_paycheck(check, b.rules, employee);
  const std::map<int, amount> meant_for_him = take_what_was_typed(b, employee, wrong_one.get(), check);
  b.typed_over.keep_in(check);
  const std::string fault = compute_line(b, check, employee);
  tell_typed_taxes(b, typed, check);
  // Read from the books and not taken from `employee`, which also reflects the lines above. Filing
  // compares this state with the record itself.
  const pay_state seen = pay_state_of(read_of(b.database, T_EMPLOYEE, address).get());
  write_line(b, b.current, check, fault, seen, {}, b.typed_over);
  compute_later_checks(b, before, b.current + 1);
  show_line(b, b.current);
  // After show_line, which fills the fields from the line.
  put_amounts(b, meant_for_him);
  if (!fault.empty()) show_alert(alert::refusal, fault.c_str());
  tell_both_sources(b, check);
}

int employee_field() {
  pybatch_block& b = batch_screen();
  if (!look_up_name(b, name_kind::employee)) return 0;
  const record_ptr name = read_of(b.database, T_NAME, b.at.name.link());
  const mlDMA address = occ_value(name.get(), name::value::employee, 1);
  // The same employee again: what was typed for him stays. An address of 0 goes on, to be refused
  // or, if the name was emptied, to bring back the old one.
  if (address && address == b.employee) return 0;
  if (!b.current) b.current = b.top = 1;
  const record_ptr employee = employee_for_line(b, address, b.current);
  const bool emptied = b.at.name.empty();
  const std::string why = emptied ? "" : refused_employee(b, address, employee.get());
  if (!emptied && why.empty()) {
    follow_settings(b);
    put_employee(b, address, employee.get());
    return 0;
  }
  show_line(b, b.current);  // as it was
  if (why.empty()) return 0;
  show_alert(alert::plain, why.c_str());
  unhelp();  // his address
  b.at.name.go();
  stop_funcs();
  return 0;
}

// The head --------------------------------------------------------------------------------------------------

int check_number() {
  pybatch_block& b = batch_screen();
  if (is_abandoned() || !was_edited()) return 0;
  // Set even if the number is used: the user is told here, and is_sound refuses the number when he
  // files.
  b.number_typed = true;
  if (number_is_used(b.database, b.at.number.text().c_str()))
    show_alert(alert::plain, "Check number has been used");
  return 0;
}

static std::string month_of(std::uint16_t day) {
  char date[12] = "";
  date_day_to_mmddyyyy(day, date);
  // The month and the year: "03152021" gives "032021", so that March of another year is another
  // month.
  return std::string(date, 2) + (date + 4);
}

// Tax tables, limits and the month follow the date of the checks. Within a month a check stays as it is, with
// all that was typed, unless its employee has been paid around that day. Typed deductions stay anyway.
static void compute_all(pybatch_block& b, std::uint16_t before) {
  // The earlier of both days. If the date moves from the 10th to the 15th, an employee last paid
  // on the 12th is computed again, for that check lay behind the old date and lies before the new
  // one. One last paid on the 8th is skipped.
  const std::uint16_t day = b.at.check_date.day(), first = std::min(before, day);
  const bool same_month = month_of(before) == month_of(day);
  progress so_far;
  std::vector<std::string> typed;
  for (int line = 1; line <= b.list->count(); ++line) {
    const batch_line& check = (*b.list)[line];
    if (same_month && check.fault.empty() && check.seen.last_check < first) continue;
    // The name is noted before compute_again drops the typed taxes.
    if (check.typed_taxes.any()) typed.push_back(name_of_employee(b.database, check.employee));
    compute_again(b, line, typed_deductions(check.typed_over));
    so_far.tell("Computing... " + std::to_string(line) + " of " + std::to_string(b.list->count()));
  }
  show_rows(b);
  // The fields still show the old amounts, because compute_again changes just the list.
  show_line(b, b.current);
  tell_names("Taxes that were typed have been computed anew:", typed);
}

int check_date() {
  pybatch_block& b = batch_screen();
  if (is_abandoned() || !was_edited()) return 0;
  date_entered(b);
  const field ends = b.at.period_end;
  const std::uint16_t day = b.at.check_date.day();
  // Serves both dates of the head; this tells which one was edited.
  const bool is_check_date = b.at.check_date.is_current();
  // Emptying the end of the period makes it follow the check date again.
  if (!is_check_date) b.end_typed = ends.day() != 0;
  // Until it is typed, the period ends today, or with the day of earlier checks.
  if (day && !b.end_typed) ends.put_day(std::min(day, today()));
  // Told but not refused here; is_sound refuses such dates.
  if (ends.day() > day) show_alert(alert::plain, "Pay end date can't be beyond current date");
  // The end of the period changes no amount, so the checks are computed again just for a new check
  // date. The text from before the edit gives the old day.
  if (is_check_date) compute_all(b, date_text_to_day(current_pws()->before_text));
  return 0;
}

// Deposits and cash then come from accounts of their own.
void propose_cash_account(pybatch_block& b) {
  // A refused account elsewhere in the check stays refused.
  if (b.refused.where == b.at.cash) b.refused = {};
  forget_typed(b.at.cash);
  b.at.cash.put_account(usual_cash(b, paid_by::check));
}

int cash_account() {
  pybatch_block& b = batch_screen();
  if (!check_changed(b)) return 0;
  if (b.at.cash.empty()) {
    propose_cash_account(b);
    return 0;
  }
  account_field();
  // From now on cash_for takes this account for deposits and cash too.
  mark_typed(b.at.cash);
  const record_ptr account = read_of(b.database, T_GL, b.at.cash.link());
  // An account that account_field has refused isn't tested a second time.
  if (b.refused.where || (account && fixed_int(account.get(), gl::fixed::flags) & gl::flags::cash)) return 0;
  show_alert(alert::plain, "Account type must be CASH");
  refuse(b.refused, b.at.cash);
  return 0;
}

int remind_to_select() {
  pybatch_block& b = batch_screen();
  if (b.told_to_select || b.list->count() || is_abandoned()) return 0;
  b.told_to_select = true;
  show_alert(alert::plain, "You must press [F4] to select employees to pay");
  return 0;
}

// The list --------------------------------------------------------------------------------------------------

void go_to_line(pybatch_block& b, int line) {
  show_line(b, line);
  b.rows.name.go(b.current - b.top + 1);
}

static int page(const pybatch_block& b) { return current_pws()->entry(b.rows.name)->lines_shown; }

// An account that was refused is put right first.
static bool may_leave_line(pybatch_block& b) {
  // The cash account belongs to the head and not to a line, so its refusal doesn't hold the cursor
  // here. It still stops the filing.
  if (!b.refused.where || b.refused.where == b.at.cash) return true;
  b.refused.where.go(b.refused.line);
  show_alert(alert::plain, "Incorrect G/L account number");
  return false;
}

int move_in_list() {
  pybatch_block& b = batch_screen();
  PWS* task = current_pws();
  int to = b.current;
  switch (task->reqevent) {
    case field_event::down: ++to; break;
    case field_event::up: --to; break;
    case field_event::page_down: to += page(b); break;
    case field_event::page_up: to -= page(b); break;
    case field_event::top: to = 1; break;
    case field_event::bottom: to = b.list->count(); break;
    default: return 0;
  }
  // An event that was carried out here is used up; others were left as they came.
  task->reqevent = field_event::none;
  go_to_line(b, to);
  return 0;
}

static int go_to_row(int row) {
  pybatch_block& b = batch_screen();
  const int line = std::max(b.top, 1) + row - 1;
  if (may_leave_line(b)) go_to_line(b, line);
  return 0;
}

// A click on a name takes the cursor there, one on an amount doesn't by itself. Whoever turns to a page that
// he has left from the list comes back to the row of that time: the check of the current line stays.
int line_entered() {
  const pybatch_block& b = batch_screen();
  const PWS* task = current_pws();
  const int row = task->curline, current_row = b.current - b.top + 1;
  const bool is_clicked = task->keyin_block->by_mouse && task->hot_prompt == b.rows.name;
  if (row == current_row) return 0;
  if (is_clicked) return go_to_row(row);
  b.rows.name.go(current_row);
  return 0;
}

int line_clicked() { return go_to_row(current_pws()->hot_line); }

int scroll_list_by_bar() {
  pybatch_block& b = batch_screen();
  const PWS* task = current_pws();
  int to = b.current;
  switch (task->reqevent) {
    // Dragging names a line itself; the other events count from the current one.
    case bar_event::dragged: to = task->goto_line; break;
    case bar_event::down: ++to; break;
    case bar_event::up: --to; break;
    case bar_event::page_down: to += page(b); break;
    case bar_event::page_up: to -= page(b); break;
    default: return 0;
  }
  if (may_leave_line(b)) go_to_line(b, to);
  return 0;
}

// Between the list and the check of its current line.
int change_focus() {
  pybatch_block& b = batch_screen();
  PWS* task = current_pws();
  task->reqevent = field_event::none;
  // From a blank line it goes to the name, as there are no hours before there is an employee.
  if (b.rows.name.is_current())
    (b.employee ? b.at.hours : b.at.name).go();
  else if (b.current && may_leave_line(b))
    b.rows.name.go(b.current - b.top + 1);
  return 0;
}

int add_line() {
  pybatch_block& b = batch_screen();
  if (!may_leave_line(b)) return 0;
  if (b.list->count() >= most_batch_lines) {
    show_alert(alert::plain, "Screen is full");
    return 0;
  }
  b.list->insert_blank(std::max(b.current, 1));
  show_line(b, b.current);
  show_rows(b);
  b.at.name.go();
  return 0;
}

int remove_line() {
  pybatch_block& b = batch_screen();
  if (!b.list->has(b.current)) return 0;
  // Noted first, since it goes with the line.
  const mlDMA employee = (*b.list)[b.current].employee;
  b.list->remove(b.current);
  // From the current number on and not behind it: the next line has moved up into this place.
  compute_later_checks(b, employee, b.current);
  show_line(b, b.current);
  show_rows(b);
  if (b.list->count())
    b.rows.name.go(b.current - b.top + 1);
  else
    b.at.name.go();
  return 0;
}

int swap_lines() {
  pybatch_block& b = batch_screen();
  if (!b.list->has(b.current) || !b.list->has(b.current + 1) || !may_leave_line(b)) return 0;
  b.list->swap_with_next(b.current);
  // The order matters just between two checks of one employee, where the upper one uses up limits
  // first. Both are computed again, the upper one before the other.
  if ((*b.list)[b.current].employee == (*b.list)[b.current + 1].employee)
    compute_later_checks(b, (*b.list)[b.current].employee, b.current);
  show_line(b, b.current);
  show_rows(b);
  current_pws()->raise(flag::jump);
  return 0;
}
