// What happens in the fields.
#include <utility>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "get/common.h"
#include "get/get.h"
#include "inp_vals.h"
#include "keyin/keyin.h"
#include "prompt_entry.h"
#include "py.h"
#include "rightskit/rightskit.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/emp.h"
#include "tables/name.h"
#include "tables/timeticket.h"

namespace {

// Reacts to what the user enters on the payroll check screen: an accepted employee starts a new
// check, and later edits to its lines, taxes and head complete the line and bring the figures up
// to date. The fields themselves hold the check: handlers write into them, then call compute_check
// for the whole computation or total_check where typed amounts have to stand. Handlers share one
// state, got from py_screen(), which carries the employee and the marks of a refused name or stale
// figures from one event to the next. Deleting a line takes two calls: line_deleted notes what is
// stale while the line is still there, and follow_lines computes once it has gone.
int current_line() { return std::max<int>(current_pws()->curline, 1); }

// The employee ----------------------------------------------------------------------------------------------

bool has_left(const record_buffer* employee) {
  const auto left = fixed_int(employee, emp::fixed::terminated);
  // With 200 as the day he left, a rehired day of 0 or 150 means he is gone; 200 or 250 means he
  // is back.
  return left && fixed_int(employee, emp::fixed::rehired) < left;
}

// Why he gets no check; "" when he does.
std::string refused_employee(const py_block& b, const record_buffer* employee) {
  const bool own_only = get::global.option_flags & option_bit::own_employees_only;
  if (!employee) return "Can't read employee record";
  // Stands after the null test because head_of() needs a record.
  if (own_only && !user_may_access(head_of(employee)->address)) return "You may not see this employee.";
  const bool admits_them = current_pws()->has(flag::special_right);
  // A stored check (doc_address set) still accepts an employee who has left since; only a new one
  // needs the special right.
  if (!b.doc_address && has_left(employee) && !admits_them) return "Employee is terminated";
  return "";
}

void put_cash_account(py_block& b, paycheck& check) {
  char text[100] = "";
  const int kind = pay_series(b);
  // Without such a setting check.cash stays as it came in, and that is what the field shows.
  if (get_module_setting(b.database, "py", "na", kind, get::global.station_code, text))
    defaccount(text, &check.cash);
  b.at.cash.put_account(check.cash);
}

void list_wage_codes(const py_block& b, const record_buffer* employee) {
  const std::vector<wage_code> codes = wage_codes(b.database, employee);
  droplist_add(drop_list::first_title, "Wage Code - Desc", b.at.wage_code);
  for (const wage_code& code : codes) {
    const std::string row = code.code + "; - " + code.description;
    droplist_add(drop_list::entry, row.c_str(), b.at.wage_code);
  }
}

// His usual check, with his time ticket.
void begin_check(py_block& b) {
  // The check date picks the employee record here and becomes the day of the check below, so both
  // go by the same day.
  const std::uint16_t day = b.at.check_date.day();
  const record_ptr employee = employee_for_check(b.database, b.employee, day);
  // Only a warning: the check is begun all the same.
  if (fixed_int(employee.get(), emp::fixed::last_check) == day && !current_pws()->has(flag::no_warnings))
    show_alert(alert::plain, "Employee already paid this period");
  paycheck check{.employee = b.employee, .check_day = day};
  begin_paycheck(check, b.rules, employee.get());
  const pay_fields& at = b.at;
  at.state.put(check.state);
  at.period.put(std::string(1, check.period));
  at.department.put(check.department);
  at.job.put(check.job);
  at.is_final.put(check.is_final ? "Y" : "N");
  // The link goes in without a text, since what the ticket pays is known only after compute_check;
  // the last line of this function then adds the amount.
  at.ticket.put_linked("", check.ticket);
  // Comes before put_check, as it may change check.cash.
  put_cash_account(b, check);
  put_check(b, check);
  b.number_refresh_time = 0;  // direct deposits and cash have numbers of their own
  refresh_number(b);
  compute_check(b);
  if (check.ticket) at.ticket.put_linked(std::to_string(check_on_screen(b).ticket_pay), check.ticket);
}

// Clearing b.employee also means that the same name, once accepted, no longer counts as unchanged
// in take_employee and begins a new check.
void refuse_employee(py_block& b, const std::string& why) {
  b.name_refused = true;
  b.employee = 0;
  show_alert(alert::plain, why.c_str());
  b.at.name.go();
  stop_funcs();
}

void take_employee(py_block& b, mlDMA name_address) {
  const record_ptr name = read_of(b.database, T_NAME, name_address);
  const mlDMA address = occ_value(name.get(), name::value::employee, 1);
  // Has to be compared before b.employee is overwritten below.
  const bool same = address == b.employee;
  b.name_refused = false;
  const record_ptr employee = read_of(b.database, T_EMPLOYEE, address);
  // Address 0 means that the name has no employee record; it is tested first, so that the user
  // isn't told of an unreadable record instead.
  const std::string why = address ? refused_employee(b, employee.get()) : "Must be an employee";
  if (!why.empty()) return refuse_employee(b, why);
  b.employee = address;
  b.at.address.put(address_line(name.get()));
  list_wage_codes(b, employee.get());
  // A stored check keeps its lines, and naming the same employee again keeps what was already
  // entered on a new one.
  if (!b.doc_address && !same) begin_check(b);
}

// Wage lines ------------------------------------------------------------------------------------------------

constexpr struct {
  // A bit of the line's kind. The order of the rows is the order of the names in a description.
  std::uint32_t kind;
  const char* name;
} kind_names[] = {{pay_kind::salary, "Salary"},
                  {pay_kind::overtime, "Overtime"},
                  {pay_kind::sick, "Sick"},
                  {pay_kind::vacation, "Vacation"},
                  {pay_kind::holiday, "Holiday"},
                  {pay_kind::bonus, "Bonus"},
                  {pay_kind::reimbursement, "Reimbursement"},
                  {pay_kind::other, "Other"},
                  {pay_kind::piecework, "Piece-work"},
                  {pay_kind::prepaid, "Pre-paid"}};

// Joins the names of the bits that are set: overtime with holiday gives "Overtime, Holiday".
// Without a bit from the table the line is "Regular".
std::string name_of_kind(std::uint32_t kind) {
  std::string all;
  for (const auto& each : kind_names)
    if (kind & each.kind) all += (all.empty() ? "" : ", ") + std::string(each.name);
  return all.empty() ? "Regular" : all;
}

// The kind names the line, unless the user has called it something else.
void name_line(const py_block& b, int line) {
  const std::uint32_t kind = flags_from_text(b.at.kind.text(line).c_str());
  const std::string named = b.at.description.text(line);
  // A text of the user's own survives only on a line flagged as other; on the rest the name of the
  // kind replaces it.
  const bool by_kind = named.empty() || !(kind & pay_kind::other);
  // A line without a rate gets no name.
  if (by_kind && !b.at.rate.empty(line)) b.at.description.put(name_of_kind(kind), line);
}

void complete_line(const py_block& b, int line) {
  const record_ptr employee = read_of(b.database, T_EMPLOYEE, b.employee);
  if (b.at.line_code.empty(line))
    b.at.line_code.put(text_in(employee.get(), emp::text::default_line_code), line);
  // The employee's exemptions are moved up to where the kind keeps its exemption bits, then joined
  // with the typed ones, so none that was typed gets lost.
  const std::uint32_t exempt = usual_exemptions(employee.get()) << pay_kind::exemptions;
  const std::uint32_t kind = flags_from_text(b.at.kind.text(line).c_str()) | exempt;
  b.at.kind.put(letters(kind), line);
}

// What a formula has made, and the user changes, is his from now on.
void take_over(const py_block& b, int line) {
  // made_by is zero on lines that no formula made; those need no mark.
  if (b.at.made_by.number(line)) b.at.taken_over.put("X", line);
}

// Whoever changes a field of a stored check locks it first. False: nothing is to be done.
bool is_changed(py_block& b) { return !is_abandoned() && may_change(b) && was_edited(); }

}

int name_field() {
  py_block& b = py_screen();
  if (!look_up_name(b, name_kind::employee)) return 0;
  if (const mlDMA name = b.at.name.link()) {
    take_employee(b, name);
    return 0;
  }
  // No linked name, so no employee: a later name is then taken as a new one.
  b.employee = 0;
  // An empty field isn't a refusal; a text that led to no name is.
  b.name_refused = !b.at.name.empty();
  if (get::status_has(lookup_bit::other_kind)) refuse_employee(b, "Must be an employee");
  return 0;
}

int wages_field() {
  py_block& b = py_screen();
  const int line = current_line();
  if (!is_changed(b)) return 0;
  if (b.at.kind.is_current()) name_line(b, line);
  if (b.at.hours.is_current() || b.at.rate.is_current()) complete_line(b, line);
  // Marked before the computation, which thus already finds the line as the user's.
  take_over(b, line);
  compute_check(b);
  return 0;
}

int wage_code_field() {
  py_block& b = py_screen();
  const pay_fields& at = b.at;
  const int line = current_line();
  if (!is_changed(b)) return 0;
  const record_ptr employee = read_of(b.database, T_EMPLOYEE, b.employee);
  wage_code code;
  // Only what the wage code defines replaces what is on the line; a code without a rate leaves the
  // rate alone. An unknown code changes none of these fields, but the line is still taken over and
  // computed.
  if (find_wage_code(b.database, employee.get(), at.wage_code.text(line), code)) {
    if (code.has_rate) at.rate.put_number(shown_rate(b.rules, code.rate), line);
    if (!code.line_code.empty()) at.line_code.put(code.line_code, line);
    if (!code.description.empty()) at.description.put(code.description, line);
    if (!code.letters.empty()) at.kind.put(code.letters, line);
  }
  take_over(b, line);
  compute_check(b);
  return 0;
}

// Taxes and deductions --------------------------------------------------------------------------------------

// A typed amount counts as it is, until the check is computed again.
int tax_field() {
  py_block& b = py_screen();
  if (is_changed(b)) total_check(b);
  return 0;
}

// The employer's part of Social Security and Medicare follows the employee's.
int match_fica() {
  py_block& b = py_screen();
  const field at{current_pws()->curprompt};
  if (!is_changed(b)) return 0;
  // Works one way only: a change in the employer's line leaves the employee's as it is.
  if (current_line() == tax_line::employee) {
    // Whatever isn't the FC field is treated as ME, so this handler fits those two fields only.
    const payroll_tax tax = at == b.at.taxes[FC] ? FC : ME;
    const tax_rates rates = rates_of(load_tax_tables(b.database, b.at.state.text().c_str()),
                                     payroll_tax_table[tax].kind, b.at.check_date.day());
    const amount typed = at.number(tax_line::employee);
    // Scales by the ratio of the rates: 42.00 typed, with 4.2% for the employee and 6.2% for the
    // employer, gives 62.00. An employee rate of zero can't be divided by, so the typed amount is
    // then used unchanged.
    const amount matched = rates.employee ? rounded_product(typed, rates.employer, rates.employee) : typed;
    at.put_amount(matched, tax_line::employer);
  }
  // A full computation would replace the amount just typed.
  total_check(b);
  return 0;
}

// Before-tax lines: the amount, and what it is free of. A plan implies that.
int plan_field() {
  py_block& b = py_screen();
  if (!is_changed(b)) return 0;
  // The flags are read from their own field even when the amount is the one being edited.
  const field at = b.at.before_flags;
  const int line = current_line();
  const std::uint32_t typed = flags_from_text(at.text(line).c_str());
  // Implied exemptions are only added; those typed stay.
  const std::uint32_t flags = typed | exemptions_of(typed);
  at.put(letters(flags), line);
  // True only in the flags field itself, so that a change of the amount doesn't bring the hint up
  // again.
  const bool plan_typed = at.is_current() && typed & before_tax_flag::plans;
  if (plan_typed && !(flags & payroll_tax_table[LI].exempt)) {
    const bool retirement = typed & before_tax_flag::retirement;
    const std::string what = retirement ? "401K\rdeductions" : "cafeteria plan\rdeductions";
    show_alert(alert::plain, ("If your locality exempts local income tax from " + what +
                              ", set status flag #7 (exempt from LIT)")
                                 .c_str());
  }
  compute_check(b, typed::before_tax);
  return 0;
}

// Accounts and the distribution -----------------------------------------------------------------------------

// The centres and the job that accounts get which are typed without any.
static int centre_field() {
  // Shows the parts as one text: centres 10 and 20 with job 305 become "10.20+305". Empty centres
  // are left out together with their dot.
  py_block& b = py_screen();
  composite_account a;
  if (!look_up_account(b, b.refused, look_up::empty_ok | account_look_up::centre_alone, a)) return 0;
  std::string text;
  for (const mlDMA centre : a.centres)
    if (centre) text += (text.empty() ? "" : ".") + get::number_of(T_GL, centre);
  if (a.job) text += "+" + get::number_of(T_JOB, a.job);
  b.at.centre.put(text);
  // Part n is linked behind the field at n - 1; part 0 has no place there.
  for (int n = 1; n < a.parts; ++n) b.at.centre.behind(n - 1).put_link(a[n]);
  return 0;
}

int account_field() {
  py_block& b = py_screen();
  if (b.at.centre.is_current()) return centre_field();
  const field at{current_pws()->curprompt};
  const int line = current_line();
  composite_account a;
  if (!look_up_account(b, b.refused, look_up::empty_ok, a)) return 0;
  at.put_account(a, line);
  if (at == b.at.account && a.account && line > 1) b.at.by_hand.put("1", line);
  // A new account starts with a share of zero, leaving the sum of the distribution as it was.
  if (at == b.at.account && a.account && b.at.share.empty(line)) b.at.share.put_number(0, line);
  return 0;
}

// What one line of the wages gets, the first other line loses that wasn't typed by hand.
int share_field() {
  py_block& b = py_screen();
  const int line = current_line();
  if (!is_changed(b)) return 0;
  const field share = b.at.share, by_hand = b.at.by_hand;
  by_hand.put("1", line);
  const amount gross = check_on_screen(b).sums.gross;
  amount left = gross;
  for (int n = 1; n <= share.lines(); ++n) left -= share.number(n);
  // The search may end one past the last line, which then means a new line.
  int other = 1;
  while (other == line || (other <= share.lines() && !by_hand.empty(other))) ++other;
  if (left) {
    if (other > share.lines()) b.at.account.put_account(b.at.account.account(1), other);
    share.put_number(share.number(other) + left, other);
  }
  total_check(b);
  return 0;
}

// Lines that go ---------------------------------------------------------------------------------------------

// One that the employee's record makes stays, with nothing in it, or the next computation would bring it
// back.
int line_deleted() {
  py_block& b = py_screen();
  PWS* task = current_pws();
  const pay_fields& at = b.at;
  const int line = current_line();
  if (!document_edited(b)) {
    // Taking back the requested event keeps the line from being deleted when the check can't be
    // edited.
    task->reqevent = field_event::none;
    return 0;
  }
  // Fields of one table share a group head, which tells in which table the line is being deleted.
  const int group = task->entry(task->curprompt)->group_head;
  // A field that is not set belongs to no group, and must be tested before entry() is asked for
  // it.
  const auto is_in = [&](field f) { return f && task->entry(f)->group_head == group; };
  const auto keep_empty = [&](field value) {
    value.put("0", line);
    task->reqevent = field_event::none;
  };
  // Tax lines stay whatever made them; the zero goes into the very field the cursor is in.
  if (is_in(at.tax_lines)) {
    keep_empty({task->curprompt});
  } else if (is_in(at.hours) && at.made_by.number(line)) {
    at.hours.put("", line);
    // Marks the emptied line as the user's, as take_over does for an edited one.
    at.taken_over.put("X", line);
    keep_empty(at.rate);
  } else if (is_in(at.before_tax) && at.before_line.number(line)) {
    keep_empty(at.before_tax);
  } else if (is_in(at.after_tax) && at.after_line.number(line)) {
    keep_empty(at.after_tax);
  } else if (is_in(at.employer) && at.employer_line.number(line)) {
    keep_empty(at.employer);
  }
  // 1 asks for the whole computation, since wages and before-tax amounts bear on the taxes; 2 asks
  // for new totals only. It is merely noted here, because the line is still on the screen.
  b.is_stale = is_in(at.hours) || is_in(at.before_tax) ? 1 : 2;
  return 0;
}

// The line has gone meanwhile.
int follow_lines() {
  py_block& b = py_screen();
  // Read and cleared in one step, so that a further call without another deletion computes
  // nothing.
  const int stale = std::exchange(b.is_stale, 0);
  if (stale == 1) compute_check(b, typed::before_tax);
  if (stale == 2) total_check(b);
  return 0;
}

// The head --------------------------------------------------------------------------------------------------

// Its date decides the tax tables, the year and the month; the state and the period the taxes too.
int date_field() {
  py_block& b = py_screen();
  if (!is_changed(b)) return 0;
  // Has to come before compute_check, which needs what follows from the new date.
  if (b.at.check_date.is_current()) date_entered(b);
  compute_check(b);
  return 0;
}

int flag_field() {
  py_block& b = py_screen();
  if (!is_changed(b)) return 0;
  const std::uint32_t flags = flags_from_text(b.at.flags.text().c_str());
  // Taken from the stored record, not the field: a check that is already void may keep its flag.
  const bool is_void = fixed_int(b.working_record, py::fixed::flags) & py::flags::voided;
  if (!(flags & py::flags::voided) || is_void) return 0;
  show_alert(alert::plain, "You must use F8 to void a document");
  // Takes out the void flag alone; the other flags typed with it stay.
  b.at.flags.put(letters(flags & ~py::flags::voided));
  return 0;
}

// Numbers and accounts of checks, direct deposits and cash --------------------------------------------------

int series_number() {
  constexpr struct {
    const char *question, *key, *shared_key;
    int kind;
  } all[] = {{"Enter Check No.: ~                ", "no", "no", 1},
             {"Enter Direct Deposit Check No.: ~                ", "no", "no", 2},
             {"Enter Cash Pay Check No.: ~                ", "no", "no", 3},
             {"Enter Checking G/L No.: ~                ", "na", "cc", 1},
             {"Enter Direct Deposit G/L No.: ~                ", "na", "cc", 2},
             {"Enter Cash Pay G/L No.: ~                ", "na", "cc", 3}};
  // Counts from 1 in the order of the rows above: 1 to 3 ask for numbers, 4 to 6 for accounts.
  // Moving a row changes what a caller gets.
  const int chosen = static_cast<int>(current_pws()->call_argument);
  if (chosen < 1 || chosen > static_cast<int>(std::size(all))) return 0;
  const auto& wanted = all[chosen - 1];
  const int db = py_screen().database;
  char answer[100] = "";
  // Payroll's own setting is proposed first, the shared one only if there is none.
  if (!get_module_setting(db, "py", wanted.key, wanted.kind, nullptr, answer))
    get_module_setting(db, "cd", wanted.shared_key, wanted.kind, nullptr, answer);
  // Only ordinary checks (kind 1) can share a series; direct deposits and cash are stored under
  // "py" in any case.
  const bool shared = wanted.kind == 1 && setting_is_on("SAM");
  // Leaving the question unanswered stores nothing.
  if (!ask_text(message::proposal_selected, wanted.question, 0, 0, answer, nullptr, 16)) return 0;
  put_module_setting(db, shared ? "cd" : "py", shared ? wanted.shared_key : wanted.key, wanted.kind, nullptr,
                     answer);
  py_screen().number_refresh_time = 0;
  refresh_number(py_screen());
  return 0;
}
