// The employee and the head of the check, and the series of its numbers.
#include <map>
#include <utility>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "get/common.h"
#include "get/get.h"
#include "get/named_accounts.h"
#include "keyin/keyin.h"
#include "modules/document/centres.h"
#include "modules/document/typed.h"
#include "py.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/emp.h"
#include "tables/name.h"

// The employee ----------------------------------------------------------------------------------------------

void list_wage_codes(const py_block& b, const record_buffer* employee) {
  const std::vector<wage_code> codes = wage_codes(b.database, employee);
  droplist_add(drop_list::first_title, "Wage Code - Desc", b.at.wage_code);
  for (const wage_code& code : codes) droplist_add(drop_list::entry, row_of(code).c_str(), b.at.wage_code);
}

namespace {

constexpr char was_terminated[] = "Employee is terminated";

bool is_terminated(const py_block& b, const record_buffer* employee) {
  return !b.doc_address && has_left(employee, b.at.check_date.day());
}

// Why he gets no check; "" when he does.
std::string refused_employee(const py_block& b, const record_buffer* employee) {
  const bool own_only = get::global.option_flags & option_bit::own_employees_only;
  if (!employee) return "Can't read employee record";
  if (own_only && !user_may_access(head_of(employee)->address)) return "You may not see this employee.";
  const bool admits_them = current_pws()->has(flag::special_right);
  if (is_terminated(b, employee) && !admits_them) return was_terminated;
  return "";
}

// Deposits and cash have accounts of their own. A check is paid from the one that was typed, if any.
void put_cash_account(const py_block& b) {
  const int way = pay_series(b);
  if (way != paid_by::check || !is_typed(b.at.cash)) b.at.cash.put_account(usual_cash(b, way));
}

// A stored check has come back to its employee, with the deductions that it took: those which his record
// makes otherwise by now are no longer computed.
void take_filed_deductions(const py_block& b, paycheck& check) {
  const paycheck filed = read_paycheck(b.database, b.working_record, b.stored_tj);
  for (const auto lines : {&paycheck::before_tax, &paycheck::after_tax, &paycheck::employer})
    std::ranges::copy_if(filed.*lines, std::back_inserter(check.*lines),
                         [](const deduction_line& line) { return line.deduction != 0; });
}

void tell_about(const py_block& b, const record_buffer* employee) {
  const bool is_paid = fixed_int(employee, emp::fixed::last_check) == b.at.check_date.day();
  if (is_paid && !current_pws()->has(flag::no_warnings))
    show_alert(alert::plain, "Employee already paid this period");
  if (is_terminated(b, employee)) show_alert(alert::plain, was_terminated);
}

record_ptr copy_of(const py_block& b, const record_buffer* employee) {
  record_ptr copy(rctmp());
  rccpy(employee, copy.get());
  copy->database = b.database;
  return copy;
}

// Whose pay the lines were so far: another employee, or the same one before his record was changed.
record_ptr paid_before(const py_block& b) {
  if (b.begun_by && b.employee == b.filled_for) return copy_of(b, b.begun_by);
  const std::uint16_t day = b.at.check_date.day();
  record_ptr wrong_one = employee_for_check(b.database, b.filled_for, day, b.working_record);
  if (wrong_one && occ_value(b.working_record, py::value::employee, 1) == b.filled_for)
    put_usual_pay(wrong_one.get(), b.working_record);
  return wrong_one;
}

// His usual check, with his time ticket. A stored one that comes back to its employee pays its own again.
void begin_check(py_block& b) {
  const std::uint16_t day = b.at.check_date.day();
  const record_ptr employee = employee_for_check(b.database, b.employee, day, b.working_record);
  const bool comes_back = occ_value(b.working_record, py::value::employee, 1) == b.employee;
  const record_ptr wrong_one = paid_before(b);
  const bool is_another = b.employee != b.filled_for;
  if (is_another) tell_about(b, employee.get());
  paycheck check{.employee = b.employee,
                 .ticket = comes_back ? occ_value(b.working_record, py::value::time_ticket, 1) : 0,
                 .check_day = day};
  begin_paycheck(check, b.rules, employee.get());
  b.exempt_then = usual_exemptions(employee.get());
  b.wages_then = wage_account(b.rules, employee.get());
  if (comes_back) take_filed_deductions(b, check);
  const std::map<int, amount> meant_for_him = take_what_was_typed(b, employee.get(), wrong_one.get(), check);
  const pay_fields& at = b.at;
  const typed_cells his({at.state, at.period, at.department, at.job, at.is_final});
  put_details(at, check);
  his.put();
  at.ticket.put_linked("", check.ticket);
  put_cash_account(b);
  put_check(b, check);
  record_ptr(std::exchange(b.begun_by, nullptr));
  if (!b.doc_address) b.begun_by = copy_of(b, read_of(b.database, T_EMPLOYEE, b.employee).get()).release();
  // Direct deposits and cash have numbers of their own, whatever was typed before they were known to be such.
  if (!b.doc_address && is_another && pay_series(b) != paid_by::check) b.number_typed = false;
  b.number_refresh_time = 0;
  refresh_number(b);
  compute_check(b);
  put_amounts(b, meant_for_him);
  if (check.ticket) at.ticket.put_linked(std::to_string(check_on_screen(b).ticket_pay), check.ticket);
  tell_both_sources(b, check);
}

// Until another one is named, the lines go on being computed for the employee whose they are: the check
// would pay what they came to before.
void refuse_employee(py_block& b, const std::string& why) {
  b.name_refused = true;
  show_alert(alert::plain, why.c_str());
  b.at.name.go();
  stop_funcs();
}

// The lines of a stored check name the deductions and the time ticket of its employee: they can't be paid to
// somebody else as they are.
bool may_begin_anew(py_block& b) {
  if (!b.doc_address) return true;
  b.was_asked = false;
  if (amounts_follow(b)) return true;
  b.employee = b.filled_for;
  put_name(b.at.name, occ_value(read_of(b.database, T_EMPLOYEE, b.employee).get(), emp::value::name, 1));
  return false;
}

bool has_new_record(const py_block& b, const record_buffer* employee) {
  return b.begun_by && (look_of_record(b.begun_by) != look_of_record(employee) ||
                        counted_toward_limits(b.begun_by) != counted_toward_limits(employee));
}

// A stored check that paid hours of a time ticket: that stays the wrong one's, and would be paid to him
// again.
void tell_whose_ticket(const py_block& b) {
  const record_ptr ticket =
      read_of(b.database, T_TICKET, occ_value(b.working_record, py::value::time_ticket, 1));
  if (!ticket || b.at.ticket.link()) return;
  const record_ptr name =
      read_of(b.database, T_NAME, occ_value(ticket.get(), timeticket::value::employee, 1));
  redisplay();
  show_alert(alert::plain, ("The hours are on a time ticket of " + text_in(name.get(), name::text::name) +
                            ".\rWas that name wrong, too? Then void this check, put the ticket right,\r"
                            "and pay it anew.")
                               .c_str());
}

void take_employee(py_block& b, mlDMA name_address) {
  const record_ptr name = read_of(b.database, T_NAME, name_address);
  const mlDMA address = occ_value(name.get(), name::value::employee, 1);
  b.name_refused = false;
  const record_ptr employee = read_of(b.database, T_EMPLOYEE, address);
  const std::string why = address ? refused_employee(b, employee.get()) : "Must be an employee";
  if (!why.empty()) return refuse_employee(b, why);
  const bool begins = address != b.filled_for || has_new_record(b, employee.get());
  if (begins && !may_begin_anew(b)) return;
  b.employee = address;
  b.at.address.put(address_line(name.get()));
  list_wage_codes(b, employee.get());
  if (!begins) return;
  begin_check(b);
  tell_whose_ticket(b);
}

}

// Somebody has looked at the check, and put his record right in another window, or the System Defaults.
bool is_paid_otherwise(py_block& b) {
  const record_ptr employee = read_of(b.database, T_EMPLOYEE, b.employee);
  const bool has_new_defaults = !b.doc_address && b.has_new_settings;
  if (!employee || !(has_new_defaults || has_new_record(b, employee.get()))) return false;
  const paycheck before = check_on_screen(b);
  begin_check(b);
  const paycheck now = check_on_screen(b);
  const auto is_as_before = [](const paycheck_tax& was, const paycheck_tax& is) {
    return was.withheld == is.withheld && was.employer == is.employer;
  };
  return now.net != before.net || !std::ranges::equal(now.taxes, before.taxes, is_as_before);
}

int name_field() {
  py_block& b = py_screen();
  if (!look_up_name(b, name_kind::employee)) return 0;
  if (const mlDMA name = b.at.name.link()) {
    take_employee(b, name);
    return 0;
  }
  b.name_refused = !b.at.name.empty();
  if (get::status_has(lookup_bit::other_kind)) refuse_employee(b, "Must be an employee");
  return 0;
}

// The head --------------------------------------------------------------------------------------------------

// Until it is typed, and when it is emptied, the period ends today, or with the day of earlier checks.
static void move_period_end(const py_block& b) {
  const auto usual = [&](std::uint16_t check_day) { return std::min(check_day, b.today_day); };
  const field ends = b.at.period_end;
  if (ends.is_current()) {
    if (ends.day()) return;
    forget_typed(ends);
  } else if (ends.day() != usual(date_text_to_day(current_pws()->before_text)) || is_typed(ends)) {
    return;
  }
  ends.put_day(usual(b.at.check_date.day()));
}

// Its date decides the tax tables, the year and the month; the state and the period the taxes too.
int date_field() {
  py_block& b = py_screen();
  if (!check_changed(b)) return 0;
  put_usual(b, [&](const paycheck& usual) {
    if (b.at.state.is_current()) b.at.state.put(usual.state);
    if (b.at.period.is_current()) b.at.period.put(std::string(1, usual.period));
  });
  if (b.at.check_date.is_current()) date_entered(b);
  if (b.at.check_date.is_current() || b.at.period_end.is_current()) move_period_end(b);
  if (!b.at.period_end.is_current()) compute_check(b);
  return 0;
}

int flag_field() {
  py_block& b = py_screen();
  if (is_abandoned() || !check_changed(b)) return 0;
  const std::uint32_t flags = flags_from_text(b.at.flags.text().c_str());
  const bool is_void = fixed_int(b.working_record, py::fixed::flags) & py::flags::voided;
  if (!(flags & py::flags::voided) || is_void) return 0;
  show_alert(alert::plain, "You must use F8 to void a document");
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
  constexpr int first_account = 4;
  const int chosen = static_cast<int>(current_pws()->call_argument);
  if (chosen < 1 || chosen > static_cast<int>(std::size(all))) return 0;
  const auto& wanted = all[chosen - 1];
  const int db = py_screen().database;
  char answer[100] = "";
  if (!get_module_setting(db, "py", wanted.key, wanted.kind, nullptr, answer))
    get_module_setting(db, "cd", wanted.shared_key, wanted.kind, nullptr, answer);
  const bool shared = wanted.kind == 1 && setting_is_on("SAM");
  if (!ask_text(message::proposal_selected, wanted.question, 0, 0, answer, nullptr, 16)) return 0;
  // Without one, checks are paid from the company's.
  composite_account account;
  const std::string why = chosen >= first_account && *answer ? get::why_not_postable(answer, &account) : "";
  if (!why.empty()) return show_alert(alert::refusal, why.c_str());
  // One of payroll's own would count before the shared one.
  if (shared) put_module_setting(db, "cd", wanted.shared_key, wanted.kind, nullptr, answer);
  put_module_setting(db, "py", wanted.key, wanted.kind, nullptr, shared ? "" : answer);
  py_screen().number_refresh_time = 0;
  refresh_number(py_screen());
  return 0;
}
