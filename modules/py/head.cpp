// The employee and the head of the check, and the series of its numbers.
#include <map>
#include <tuple>
#include <utility>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "get/common.h"
#include "get/get.h"
#include "get/named_accounts.h"
#include "keyin/keyin.h"
#include "modules/document/centres.h"
#include "modules/document/journal.h"
#include "py.h"
#include "rightskit/rightskit.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/emp.h"
#include "tables/name.h"

// The employee ----------------------------------------------------------------------------------------------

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
void put_cash_account(py_block& b, paycheck& check) {
  const int way = pay_series(b);
  const composite_account shown = b.at.cash.account();
  const journal_entry posted{centres_in(b.at.centre)};
  const bool is_typed = shown.account && posted.completed(shown) != posted.completed(b.cash_on_offer);
  if (way == paid_by::check && is_typed) return;
  check.cash = usual_cash(b, way);
  b.at.cash.put_account(check.cash);
  b.cash_on_offer = check.cash;
}

void list_wage_codes(const py_block& b, const record_buffer* employee) {
  const std::vector<wage_code> codes = wage_codes(b.database, employee);
  droplist_add(drop_list::first_title, "Wage Code - Desc", b.at.wage_code);
  for (const wage_code& code : codes) droplist_add(drop_list::entry, row_of(code).c_str(), b.at.wage_code);
}

std::uint32_t kind_of(const wage_line& line) { return line.kind & pay_kind::any; }

// What was typed beside the usual lines of the wrong one, but for hours at his own rates: a salary, for
// instance, pays for work and for sick days.
std::vector<wage_line> further_lines(std::vector<wage_line> typed, const std::vector<wage_line>& wrong,
                                     const std::vector<wage_line>& usual) {
  const auto work = [](const wage_line& line) { return kind_of(line) & ~pay_kind::salary; };
  const auto take_away = [&](const wage_line& own) {
    if (const auto at = std::ranges::find(typed, work(own), work); at != typed.end()) typed.erase(at);
  };
  std::ranges::for_each(wrong, take_away);
  for (const wage_line& line : usual)  // now pays what was typed for want of it
    if (line.pay() && !std::ranges::count(wrong, work(line), work)) take_away(line);
  std::erase_if(typed, [&](const wage_line& line) {
    return line.rate && std::ranges::count(wrong, line.rate, &wage_line::rate);
  });
  return typed;
}

// Somebody who is paid by the hour has no place for a salary that was typed. It waits for one who gets one.
void note_typed_rates(typed_rates& noted, const std::vector<wage_line>& typed,
                      const std::vector<wage_line>& usual) {
  for (const wage_line& own : usual)
    if (const auto line = std::ranges::find(typed, kind_of(own), kind_of);
        line != typed.end() && line->wage_code.empty())
      noted.note(kind_of(own), line->rate == own.rate ? 0 : line->rate);
}

void take_typed_rates(const typed_rates& noted, std::vector<wage_line>& usual) {
  for (wage_line& line : usual)
    if (const amount rate = noted.of(kind_of(line))) line.rate = rate;
}

// What was typed under a wrong name was meant for the right one: hours and further lines, at his own rates.
// Who is paid in another way, by salary instead of hours for instance, begins with his usual lines, for the
// hours at work that were typed, and the further ones follow.
void keep_typed_wages(py_block& b, const record_buffer* employee, const record_buffer* wrong_one,
                      paycheck& check) {
  paycheck wrong{.employee = b.filled_for, .ticket = b.at.ticket.link(), .check_day = check.check_day};
  begin_paycheck(wrong, b.rules, wrong_one);
  const std::vector<wage_line>& before = wrong.wages;
  std::vector<wage_line> usual = check.wages;
  const auto code_of = [](const record_buffer* who) { return text_in(who, emp::text::default_line_code); };
  const auto exempt_as = [](const record_buffer* who) {
    return usual_exemptions(who) << pay_kind::exemptions;
  };
  const auto rate_by_code = [&](const record_buffer* who, const wage_line& line) -> amount {
    wage_code code;
    const bool has_rate = find_wage_code(b.database, who, line.wage_code, code) && code.has_rate;
    return has_rate ? rate_as_shown(b.rules, rate_of_code(b, code, line.kind)) : 0;
  };
  const auto hand_over = [&](wage_line& line) {
    if (const amount own = rate_by_code(employee, line); own && line.rate == rate_by_code(wrong_one, line))
      line.rate = own;
    if (line.line_code == code_of(wrong_one)) line.line_code = code_of(employee);
    line.kind = (line.kind & ~exempt_as(wrong_one)) | exempt_as(employee);
  };
  check.wages = check_on_screen(b).wages;
  std::erase_if(check.wages, &wage_line::deduction);
  if (!std::ranges::equal(before, usual, {}, kind_of, kind_of)) {
    const auto is_work = [](const wage_line& line) { return !(kind_of(line) & ~pay_kind::salary); };
    const auto own = std::ranges::find_if(before, is_work);
    const auto typed = std::ranges::find_if(check.wages, is_work), his = std::ranges::find_if(usual, is_work);
    const bool has_all = typed != check.wages.end() && own != before.end() && his != usual.end();
    if (has_all && typed->hours != own->hours) his->hours = typed->hours;
    note_typed_rates(b.rates_on_hold, check.wages, before);
    take_typed_rates(b.rates_on_hold, usual);
    std::vector<wage_line> further = further_lines(check.wages, before, usual);
    std::ranges::for_each(further, hand_over);
    check.wages = usual;
    std::ranges::move(further, std::back_inserter(check.wages));
    return;
  }
  for (wage_line& line : check.wages) {
    const auto same_kind = std::ranges::find(before, kind_of(line), kind_of) - before.begin(),
               same_rate = std::ranges::find(before, line.rate, &wage_line::rate) - before.begin();
    if (same_kind < std::ssize(before) && line.hours == before[same_kind].hours)
      line.hours = usual[same_kind].hours;
    if (same_rate < std::ssize(before)) line.rate = usual[same_rate].rate;
    hand_over(line);
  }
}

// So were deductions, and the accounts that bear the wages, unless they come from the wrong one's record.
void keep_typed_lines(const py_block& b, const record_buffer* employee, const record_buffer* wrong_one,
                      paycheck& check) {
  const paycheck typed = check_on_screen(b);
  for (const auto lines : {&paycheck::before_tax, &paycheck::after_tax, &paycheck::employer})
    std::ranges::copy_if(typed.*lines, std::back_inserter(check.*lines),
                         [](const deduction_line& line) { return line.value && !line.deduction; });
  const bool is_shared = std::ranges::any_of(typed.distribution, &distribution_line::by_hand);
  if (!is_shared && b.rules.detail != 'N') return;  // each wage line has its own
  check.distribution = typed.distribution;
  const journal_entry posted{centres_in(b.at.centre)};  // a stored check shows its centres in each account
  const composite_account wrong = posted.completed(wage_account(b.rules, wrong_one));
  for (distribution_line& line : check.distribution)
    if (!line.by_hand && posted.completed(line.account) == wrong)
      line.account = wage_account(b.rules, employee);
}

// A stored check has come back to its employee, with the deductions that it took: those which his record
// makes otherwise by now are no longer computed.
void take_filed_deductions(const py_block& b, paycheck& check) {
  const paycheck filed = read_paycheck(b.database, b.working_record, b.stored_tj);
  for (const auto lines : {&paycheck::before_tax, &paycheck::after_tax, &paycheck::employer})
    std::ranges::copy_if(filed.*lines, std::back_inserter(check.*lines),
                         [](const deduction_line& line) { return line.deduction != 0; });
}

// The name was mistyped, and will perhaps be put right.
void leave_typed_lines(py_block& b) {
  const bool has_wages = std::ranges::any_of(check_on_screen(b).wages, &wage_line::taken_over);
  if (!b.filled_for || (!b.typed_over.any() && !has_wages)) return;
  auto gone = std::ranges::find(b.left, b.filled_for, &left_check::employee);
  if (gone == b.left.end()) --gone;
  const record_ptr no_longer_needed(gone->screen);
  *gone = {b.filled_for, b.typed_over, rctmp()};
  rccpy(0, gone->screen);
  std::rotate(b.left.begin(), gone, gone + 1);
}

// Then his lines are again what they were. Those of a formula are computed anew unless they were typed over.
void take_typed_lines_again(const py_block& b, const left_check& before, paycheck& check) {
  const paycheck left = check_on_screen(b, before.screen);
  for (const auto lines : {&paycheck::before_tax, &paycheck::after_tax, &paycheck::employer})
    for (const deduction_line& line : left.*lines) {
      if (!line.deduction || !before.typed_over.has(line.deduction)) continue;
      std::erase_if(check.*lines, [&](const deduction_line& l) { return l.deduction == line.deduction; });
      (check.*lines).push_back(line);
    }
  std::ranges::copy_if(left.wages, std::back_inserter(check.wages), &wage_line::taken_over);
}

// The line of his record that is the same deduction as one of the other employee's; 0: he has none.
int same_deduction(const record_buffer* employee, const record_buffer* other, int line) {
  const auto tells = [](const record_buffer* who, int n) {
    return std::tuple(text_in(who, emp::text::deduction_type, n), text_in(who, emp::text::deduction_name, n),
                      occ_value(who, emp::value::deduction_account, 2 * n - 1));
  };
  int n = occ_count(employee, emp::text::deduction_formula);
  while (n && tells(employee, n) != tells(other, line)) --n;
  return n;
}

// Amounts that were typed over the wrong one's deductions, by the lines of the right one's record.
std::map<int, amount> amounts_meant_for(const py_block& b, const record_buffer* employee,
                                        const record_buffer* wrong_one) {
  std::map<int, amount> all;
  const paycheck typed = check_on_screen(b);
  for (const auto lines : {&typed.before_tax, &typed.after_tax, &typed.employer})
    for (const deduction_line& line : *lines) {
      const bool is_typed = b.typed_over.has(line.deduction) && b.typed_over.amounts[line.deduction];
      if (const int own = is_typed ? same_deduction(employee, wrong_one, line.deduction) : 0)
        all[own] = line.value;
    }
  return all;
}

void put_amounts(py_block& b, const std::map<int, amount>& typed) {
  const pay_fields& at = b.at;
  for (const auto& [value, numbers] : {std::pair{at.before_tax, at.before_line},
                                       {at.after_tax, at.after_line},
                                       {at.employer, at.employer_line}})
    for (int line = 1; line <= numbers.lines(); ++line)
      if (const auto own = typed.find(static_cast<int>(numbers.number(line))); own != typed.end()) {
        value.put_number(own->second, line);
        b.typed_over.amounts.set(own->first);
      }
  if (!typed.empty()) compute_check(b);
}

// His usual check, with his time ticket. A stored one that comes back to its employee pays its own again.
void begin_check(py_block& b) {
  const std::uint16_t day = b.at.check_date.day();
  const record_ptr employee = employee_for_check(b.database, b.employee, day, b.working_record);
  const bool comes_back = occ_value(b.working_record, py::value::employee, 1) == b.employee;
  const record_ptr wrong_one = employee_for_check(b.database, b.filled_for, day, b.working_record);
  if (wrong_one && occ_value(b.working_record, py::value::employee, 1) == b.filled_for)
    put_usual_pay(wrong_one.get(), b.working_record);
  if (fixed_int(employee.get(), emp::fixed::last_check) == day && !current_pws()->has(flag::no_warnings))
    show_alert(alert::plain, "Employee already paid this period");
  if (is_terminated(b, employee.get())) show_alert(alert::plain, was_terminated);
  paycheck check{.employee = b.employee,
                 .ticket = comes_back ? occ_value(b.working_record, py::value::time_ticket, 1) : 0,
                 .check_day = day};
  begin_paycheck(check, b.rules, employee.get());
  if (comes_back) take_filed_deductions(b, check);
  if (wrong_one) {
    keep_typed_wages(b, employee.get(), wrong_one.get(), check);
    keep_typed_lines(b, employee.get(), wrong_one.get(), check);
  }
  const std::map<int, amount> meant_for_him =
      wrong_one ? amounts_meant_for(b, employee.get(), wrong_one.get()) : std::map<int, amount>{};
  const auto before = std::ranges::find(b.left, b.employee, &left_check::employee);
  const typed_deductions typed_over = before == b.left.end() ? typed_deductions{} : before->typed_over;
  if (before != b.left.end()) take_typed_lines_again(b, *before, check);
  leave_typed_lines(b);
  b.filled_for = b.employee;
  b.typed_over = typed_over;
  const pay_fields& at = b.at;
  at.state.put(check.state);
  at.period.put(std::string(1, check.period));
  at.department.put(check.department);
  at.job.put(check.job);
  at.is_final.put(check.is_final ? "Y" : "N");
  at.ticket.put_linked("", check.ticket);
  put_cash_account(b, check);
  put_check(b, check);
  if (!b.doc_address && pay_series(b) != paid_by::check) b.number_typed = false;
  b.number_refresh_time = 0;  // direct deposits and cash have numbers of their own, whatever was typed
  refresh_number(b);
  compute_check(b);
  put_amounts(b, meant_for_him);
  if (check.ticket) at.ticket.put_linked(std::to_string(check_on_screen(b).ticket_pay), check.ticket);
  tell_both_sources(b, check);
}

void refuse_employee(py_block& b, const std::string& why) {
  b.name_refused = true;
  b.employee = 0;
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

void take_employee(py_block& b, mlDMA name_address) {
  const record_ptr name = read_of(b.database, T_NAME, name_address);
  const mlDMA address = occ_value(name.get(), name::value::employee, 1);
  b.name_refused = false;
  const record_ptr employee = read_of(b.database, T_EMPLOYEE, address);
  const std::string why = address ? refused_employee(b, employee.get()) : "Must be an employee";
  if (!why.empty()) return refuse_employee(b, why);
  const bool begins = address != b.filled_for;
  if (begins && !may_begin_anew(b)) return;
  b.employee = address;
  b.at.address.put(address_line(name.get()));
  list_wage_codes(b, employee.get());
  if (begins) begin_check(b);
}

}

void forget_left_checks(py_block& b) {
  b.rates_on_hold = {};
  for (left_check& left : b.left) record_ptr(std::exchange(left, {}).screen);
}

int name_field() {
  py_block& b = py_screen();
  if (!look_up_name(b, name_kind::employee)) return 0;
  if (const mlDMA name = b.at.name.link()) {
    take_employee(b, name);
    return 0;
  }
  b.employee = 0;
  b.name_refused = !b.at.name.empty();
  if (get::status_has(lookup_bit::other_kind)) refuse_employee(b, "Must be an employee");
  return 0;
}

// The head --------------------------------------------------------------------------------------------------

// Its date decides the tax tables, the year and the month; the state and the period the taxes too.
int date_field() {
  py_block& b = py_screen();
  if (!check_changed(b)) return 0;
  if (b.at.check_date.is_current()) date_entered(b);
  if (!b.at.period_end.is_current()) compute_check(b);
  return 0;
}

int flag_field() {
  py_block& b = py_screen();
  if (!check_changed(b)) return 0;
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
