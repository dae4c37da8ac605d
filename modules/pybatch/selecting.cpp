// F4: a paycheck for each employee who is due one, or one for each of his open time tickets.
#include <utility>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "keyin/keyin.h"
#include "pybatch.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"

namespace {

// Salaried employees without a time ticket, at a firm that pays by tickets.
enum class without_ticket : std::uint8_t { asks, all, none };

// The two states differ on purpose: pay_once counts each new check into the record, so that a
// second one is reckoned on top of the first, while seen stays as the record was read, for
// follow_records to compare with later.
struct due_employee {
  mlDMA address;
  record_ptr record;  // with what the batch pays him already
  pay_state seen;
};

// One run of F4. The block comes first because the members after it are initialised from it, in
// order. A failed write ends the run through failed; the lists of names are told when it is over.
struct selection {
  pybatch_block& b;
  const std::uint16_t day = b.at.check_date.day();
  const std::string department = b.only.department.text(), period = b.only.period.text().substr(0, 1),
                    state = b.only.state.text(), deposits = b.only.deposits.text();
  const bool with_zero_pay = setting_is_on("PYBATCH_INCLUDE_ZERO_GROSS");
  without_ticket salaried = without_ticket::asks;
  std::vector<unpaid_employee> left_out = {};
  std::vector<std::string> negative = {}, making_up = {}, paid_both_ways = {};
  bool failed = false, some_are_paid = false;

  bool is_wanted(const record_buffer* employee);
  bool pay_all();
  void pay(mlDMA employee);
  bool pay_once(const due_employee&, mlDMA ticket, bool is_first);
  bool by_salary(const std::string& name);
};

bool same_text(const std::string& a, const std::string& b) {
  return !text_compare_nocase(a.c_str(), b.c_str());
}

// Whether he is paid already is asked last, so some_are_paid speaks only of employees whom the
// filters let through.
bool selection::is_wanted(const record_buffer* employee) {
  using text = emp::text;
  const bool own_only = get::global.option_flags & option_bit::own_employees_only;
  if (own_only && !user_may_access(head_of(employee)->address)) return false;
  if (has_left(employee, day)) return false;
  if (!state.empty() && !same_text(taxing_state(b.rules, text_in(employee, text::state)), state))
    return false;
  if (!period.empty() && !same_text(std::string(1, pay_period_of(b.rules, employee)), period)) return false;
  if (!department.empty() && !same_text(text_in(employee, text::department), department)) return false;
  const bool deposited = way_of_payment(employee) == paid_by::direct_deposit;
  // With "N" those paid by deposit drop out, with "Y" all others; a blank field, or any other
  // text, keeps both.
  if (deposited ? deposits == "N" : deposits == "Y") return false;
  // At a firm that pays by tickets the date keeps nobody out here, since a new ticket may be due
  // on the same day. For a check without a ticket, pay_once looks at the date itself.
  const bool is_paid = !b.rules.only_tickets && is_paid_on(day, employee);
  some_are_paid |= is_paid;
  return !is_paid;
}

// Yes or No counts for this employee alone. The third answer, 3, leads to a second question, whose
// answer counts for him and for all who follow in this run.
bool selection::by_salary(const std::string& name) {
  if (salaried != without_ticket::asks) return salaried == without_ticket::all;
  const int answer = ask_yes_no2(message::plain | message::third_answer,
                                 (name + " has salary but no timeticket. Pay by salary").c_str());
  if (answer != 3) return answer;
  const bool all = ask_yes_no(message::plain,
                              "Salaried without timeticket - Select Yes to include all or No to skip all.");
  salaried = all ? without_ticket::all : without_ticket::none;
  return all;
}

// Who is paid by tickets gets his usual hours for a salary alone.
void give_usual_hours(paycheck& check, const pay_rules& rules, const record_buffer* employee) {
  // The change is made in a copy, so the batch's own rules still say that tickets are what counts.
  pay_rules usual = rules;
  usual.only_tickets = false;
  begin_paycheck(check, usual, employee);
  // Hours of the plain hourly lines are taken away, so those don't pay, and go to salary lines
  // that have none. An hourly line of 40.00 and a salary line of 0 become 0 and 40.00. A salary
  // line with hours of its own keeps them.
  amount hours = 0;
  for (wage_line& line : check.wages)
    if (!(line.kind & pay_kind::any)) hours += std::exchange(line.hours, 0);
  for (wage_line& line : check.wages)
    if (line.kind & pay_kind::salary && !line.hours) line.hours = hours;
}

// What he gets every time, a second check on the same day doesn't pay once more.
void drop_usual_pay(paycheck& check) {
  std::erase_if(check.wages, [](const wage_line& line) { return line.kind & pay_kind::salary; });
  // The other lines stay with their rates; just their hours go.
  for (wage_line& line : check.wages) line.hours = 0;
}

// Of whoever has an hourly rate for overtime alone, the record names no usual hours.
bool has_salary_and_hours(const paycheck& check) {
  // The masked kind has to be equal, so pays(0) finds plain hourly lines and not those of a
  // special kind. A line that comes to 0 doesn't count for either.
  const auto pays = [&](std::uint32_t kind) {
    return std::ranges::any_of(check.wages, [&](const wage_line& line) {
      return (line.kind & pay_kind::any) == kind && line.pay();
    });
  };
  return pays(pay_kind::salary) && pays(0);
}

// What he gets unless somebody types otherwise.
paycheck usual_check(const pybatch_block& b, mlDMA address, const record_buffer* employee, mlDMA ticket,
                     bool is_first) {
  // The first begin_paycheck goes by the batch's rules. For a check without a ticket at a firm
  // that pays by tickets, give_usual_hours begins it once more by the changed copy.
  paycheck check{.employee = address, .ticket = ticket, .check_day = b.at.check_date.day()};
  begin_paycheck(check, b.rules, employee);
  if (!is_first) drop_usual_pay(check);
  if (b.rules.only_tickets && !ticket) give_usual_hours(check, b.rules, employee);
  return check;
}

// Gives whether he gets a check.
bool selection::pay_once(const due_employee& due, mlDMA ticket, bool is_first) {
  record_buffer* employee = due.record.get();
  // Reads two records, so it is called only where the name is needed.
  const auto name = [&] { return name_of_employee(b.database, due.address); };
  if (b.rules.only_tickets && !ticket) {
    const bool is_paid = fixed_int(employee, emp::fixed::last_check) == day;
    // The question comes last: nobody is asked about an employee who is paid already or has no
    // salary.
    if (is_paid || !fixed_int(employee, emp::fixed::salary) || !by_salary(name())) return false;
  }
  paycheck check = usual_check(b, due.address, employee, ticket, is_first);
  if (is_first) tell_both_sources(b, check);

  const std::string fault = compute_line(b, check, employee);
  // A check that can't be told never reaches the list; his name and the reason are kept for the
  // message at the end.
  if (!fault.empty()) {
    left_out.push_back({name(), fault});
    return false;
  }
  // Checks without any pay are dropped without a word, unless the setting wants them.
  if (!with_zero_pay && !check.wages_paid && !check.ticket_pay) return false;
  paycheck_image image;
  image_marks marks;
  // A trial run into an image that is thrown away. write_line would keep a check that is too big,
  // with a fault; here it has to stay off the list.
  if (const std::string too_much = put_into_image(check, b.rules, image, marks); !too_much.empty()) {
    left_out.push_back({name(), "his check has " + too_much});
    return false;
  }
  if (const tax_set taxes = taxes_settled_by(check, b.rules); taxes.any())
    making_up.push_back(name() + ": " + tax_names(taxes));
  if (has_salary_and_hours(check)) paid_both_ways.push_back(name());
  // A negative net does go on the list, as it can be corrected there before filing.
  if (check.net < 0) negative.push_back(name() + " has a Net Amount less than 0");
  // One behind the last line is where the list grows. The check is counted in only afterwards, so
  // it is not reckoned upon itself.
  failed = !write_line(b, b.list->count() + 1, check, "", due.seen);
  count_in(employee, check);
  return !failed;
}

void selection::pay(mlDMA address) {
  const due_employee due{address, employee_for_check(b.database, address, day),
                         pay_state_of(read_of(b.database, T_EMPLOYEE, address).get())};
  const mlDMA name = occ_value(due.record.get(), emp::value::name, 1);
  // Tickets are found by the name record, and so is what the check is made out to; without one he
  // is passed over.
  if (!read_of(b.database, T_NAME, name)) return;
  mlDMA ticket = open_ticket(b.database, name);
  bool is_first = true;
  // Runs once even without a ticket, for pay that needs none. With two tickets the first check is
  // made with is_first true and the second with false; the loop also ends when a write fails or
  // the list is full.
  do {
    // Only a check that was really made uses up the usual pay. If the first ticket is left out for
    // a fault, the second one still brings the salary.
    if (pay_once(due, ticket, is_first)) is_first = false;
    if (ticket) ticket = open_ticket(b.database, name, ticket);
  } while (ticket && !failed && b.list->count() < most_batch_lines);
}

// False: the user has stopped it.
bool selection::pay_all() {
  // The index that is walked sets the order of the list, by department or by employee code.
  const bool by_department = setting_is_on("PYBATCH BY DEPARTMENT");
  index_cursor employees(b.database, emp::table, by_department ? emp::index::department : emp::index::code);
  progress so_far;
  // A key pressed before the run must not stop it at its first employee.
  reset_ctrlc();
  for (mlDMA at = employees.all().first(); at && !failed; at = employees.next()) {
    if (ctrlc()) return false;
    if (b.list->count() >= most_batch_lines) break;
    if (const record_ptr employee = read_of(b.database, T_EMPLOYEE, at);
        employee && is_wanted(employee.get()))
      pay(at);
    so_far.tell(std::to_string(b.list->count()) + (b.list->count() == 1 ? " paycheck" : " paychecks"));
  }
  return true;
}
}

// Gives whether the check has come to anything else. What somebody has typed there stays: then filing passes
// over whom his record pays otherwise by now.
static bool follow_records(pybatch_block& b, int line) {
  // A copy, since writing the line below replaces the entry in the list.
  const batch_line before = (*b.list)[line];
  const record_ptr record = read_of(b.database, T_EMPLOYEE, before.employee);
  // Blank lines end here too, as do employees whose record is gone; both stay as they are.
  if (!record) return false;
  const pay_state now = pay_state_of(record.get());
  if (now.last_check != before.seen.last_check || now.gross != before.seen.gross) return false;  // he is paid
  paycheck_image image, renewed;
  b.list->read(line, image);
  // Asks whether the ticket still belongs to his name. If not, the check is made again without it.
  const bool keeps_ticket =
      is_ticket_of(b.database, occ_value(record.get(), emp::value::name, 1), image.ticket);
  const auto look_now = [&] {
    return look_of_ticket(check_in_image(image, before.marks, b.rules, record.get()));
  };
  // Evaluated from left to right: the ticket is looked at only if the check has one and it is
  // still his. One that is gone counts as changed.
  const bool has_other_ticket = image.ticket && (!keeps_ticket || look_now() != before.marks.ticket_look);
  if (now == before.seen && !has_other_ticket) return false;
  // On an edited line a changed record alone does nothing. Only a ticket that is still his and
  // looks different is reckoned again, around the deductions that were typed over.
  if (before.edited) {
    if (has_other_ticket && keeps_ticket) compute_again(b, line, before.typed_over);
  } else {
    int first = 1;
    while ((*b.list)[first].employee != before.employee) ++first;
    const record_ptr employee = employee_for_line(b, before.employee, line);
    paycheck check =
        usual_check(b, before.employee, employee.get(), keeps_ticket ? image.ticket : 0, first == line);
    const std::string fault = compute_line(b, check, employee.get());
    // A fault stays with the line, unlike in a selection, where it keeps him off the list. The new
    // state is written along, so the next call finds nothing changed.
    write_line(b, line, check, fault, now);
  }
  b.list->read(line, renewed);
  // A line may have been written again and still come to the same; then nobody is told.
  return !same_sums(image, renewed);
}

// Goes from the top down, because a line is reckoned on what the lines above it pay the same
// employee, and those have to be renewed first.
bool list_is_current(pybatch_block& b) {
  std::vector<std::string> others;
  for (int line = 1; line <= b.list->count(); ++line)
    if (follow_records(b, line)) others.push_back(name_of_employee(b.database, (*b.list)[line].employee));
  if (others.empty()) return true;
  show_rows(b);
  show_line(b, b.current);
  redisplay();
  tell_names("Records or time tickets have been changed. These checks have new amounts:", others);
  return false;
}

// His record names his last check, which may be a later one.
bool is_paid_on(std::uint16_t day, const record_buffer* employee) {
  const auto last = fixed_int(employee, emp::fixed::last_check);
  // A last check before this day means he isn't paid on it. If it is later, the record is taken as
  // it was on the day: last paid on the 20th and asked for the 13th, he counts as paid if that
  // older state names the 13th.
  if (last <= day) return last == day;
  const record_ptr then = employee_for_check(employee->database, head_of(employee)->address, day);
  return fixed_int(then.get(), emp::fixed::last_check) == day;
}

int select_employees() {
  pybatch_block& b = batch_screen();
  current_pws()->raise(flag::jump);
  if (b.list->count()) {
    show_alert(alert::plain, "File these paychecks first, or quit to begin anew.");
    return 0;
  }
  if (!b.at.check_date.day()) {
    show_alert(alert::plain, "Date error");
    b.at.check_date.go();
    return 0;
  }
  if (!index_cursor(b.database, emp::table, emp::index::code).all().first()) {
    show_alert(alert::plain, "No employees found");
    return 0;
  }
  // Must come while the list is empty, or nothing is read, and before the selection, which works
  // by these rules.
  follow_settings(b);
  b.list->clear();
  selection chosen{b};
  const bool stopped = !chosen.pay_all();
  b.top = b.current = 0;
  show_line(b, 1);
  show_rows(b);
  if (b.list->count()) b.rows.name.go();
  redisplay();  // the messages speak of what is on the list
  if (stopped) show_alert(alert::plain, "You have stopped this: not everybody is on the list.");
  tell_names("Left out:", chosen.left_out);
  tell_names("These checks also settle taxes of earlier ones, by the year's limits:", chosen.making_up);
  tell_names("These employees have BOTH a salary AND usual hours. This may cause overpayment:",
             chosen.paid_both_ways);
  tell_names("Correct these checks before you file:", chosen.negative);
  // Said only where nothing else explains the empty list: nobody left out, and the run not
  // stopped.
  if (!b.list->count() && chosen.left_out.empty() && !stopped)
    show_alert(alert::plain, chosen.some_are_paid
                                 ? "Nobody is due a paycheck: those of this date have been filed."
                                 : "Nobody is due a paycheck.");
  return 0;
}
