// The totals of all employees: made anew, and held against the year's paychecks.
#include <map>
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "inside.h"

// The addresses are gathered before anything is written, so repost_payroll rewrites records after
// the walk over the table has ended, not during it.
static std::vector<mlDMA> all_employees(int db) {
  std::vector<mlDMA> all;
  for_each_record(db, emp::table, [&](const record_buffer* r) { all.push_back(head_of(r)->address); });
  return all;
}

// Where the employee's record told no state, his paychecks told none either until January 2027. They were
// taxed by the company's, whose limits and reports are to count them.
static std::vector<mlDMA> checks_without_state(int db) {
  std::vector<mlDMA> all;
  // Without a company state in the defaults the list stays empty, so give_state isn't called with
  // an empty state and check_payroll tells of no such checks.
  if (!default_text(db, defaults::settings::state).empty())
    for_each_record(db, py::table, [&](const record_buffer* r) {
      if (text_in(r, py::text::state).empty()) all.push_back(head_of(r)->address);
    });
  return all;
}

static bool give_state(int db, mlDMA address, const std::string& state) {
  record_ptr check(rcredl(db, address));
  if (!check) return false;
  added_amounts added = read_added(check.get());
  // What has counted for a limit: "8" and "W8" become "8IA" and "W8IA".
  for (added_line& line : added.lines) {
    if (line.to != 'L') continue;
    std::string number = line.key;
    // The mark is cut from the copy alone: "W8" is read as 8 and asked of is_federal as 7, while
    // line.key keeps its "W" and gets the state behind it.
    if (number.starts_with(within_limit)) number.erase(0, 1);
    if (!is_federal(std::atoi(number.c_str()) - 1)) line.key += state;
  }
  put_added(check.get(), added);
  // Once the state is in the check, checks_without_state passes it over. Otherwise a second run
  // would make "8IA" into "8IAIA".
  occ_put_text2(check.get(), py::text::state, 1, state.c_str());
  return rcwrtd(db, check);
}

// States go into the checks first, so that add_year works from limit keys that already carry them.
// A record that can't be read or written ends the work with false.
bool repost_payroll(int db, int year) {
  return all_or_nothing(db, [&] {
    const std::string state = default_text(db, defaults::settings::state);
    for (const mlDMA address : checks_without_state(db))
      if (!give_state(db, address, state)) return false;
    for (const mlDMA address : all_employees(db)) {
      record_ptr employee(rcredl(db, address));
      if (!employee) return false;
      // fault_of makes the same two calls in the same order on its copy. Change them in both
      // places, or records just reposted will be told as faults.
      add_year(db, employee.get(), address, year, 0);
      put_last_check(db, employee.get(), address, any_day, 0);
      if (!rcwrtd(db, employee)) return false;
    }
    char now[12] = "";
    // A repost of the running year is dated today; one of 2026 made during 2027 is dated the first
    // day of 2026.
    const std::uint16_t day = year == year_of(today()) ? today() : first_day(year);
    return put_default_text(db, defaults::settings::totals_reposted, date_day_to_mmddyyyy(day, now));
  });
}

// Gives one line for each employee with taxes open for good, ended by "\r", and an empty text when
// there are none.
std::string taxes_open_after(int db, int year) {
  const record_ptr company(rcone(db, defaults::record));
  const pay_rules rules = read_pay_rules(company.get());
  const auto last_day = static_cast<std::uint16_t>(first_day(year + 1) - 1);
  std::string all;
  for (const mlDMA address : all_employees(db)) {
    const record_ptr employee(rcred(db, address)), last = check_before(db, address, last_day, 0);
    // The last check up to the year's end may be from an earlier year; then the employee had none
    // in this one and is left out.
    if (!last || fixed_int(last.get(), py::fixed::check_date) < first_day(year)) continue;
    const record_ptr journal(rcred(db, occ_value(last.get(), py::value::journal, 1)));
    const open_taxes open = taxes_left_open(db, rules, last.get(), journal.get(), true);
    if (open.for_good.none()) continue;
    // A null `other` means the last check settles the taxes itself, and its own number is named
    // below.
    const record_ptr other(settles(last.get(), open) ? nullptr
                                                     : rcred(db, check_that_settles(db, last.get(), open)));
    all += text_in(employee.get(), emp::text::code) + ": " + tax_names(open.for_good) + ", paycheck " +
           text_in(other ? other.get() : last.get(), py::text::number) + "\r";
  }
  return all;
}

// All that the year's checks make of a record, by name.
static std::map<std::string, amount> summed_up(const record_buffer* employee) {
  using text = emp::text;
  // The letter before each key keeps the kinds apart: deduction 3 is "D3" and can't fall together
  // with total "T3".
  std::map<std::string, amount> sums;
  for (const fixed_place place : year_totals())
    sums["T" + std::to_string(place.field)] = fixed_int(employee, place);
  for (int n = 1; n <= occ_count(employee, text::deduction_taken); ++n)
    sums["D" + std::to_string(n)] = number_in(employee, text::deduction_taken, n);
  // Limits go by the tax's text, not by position, so the same limits in another order still
  // compare as equal.
  for (int n = 1; n <= occ_count(employee, text::beyond_limit); ++n)
    sums["L" + text_in(employee, text::limited_tax, n)] = number_in(employee, text::beyond_limit, n);
  for (int n = 1; n <= occ_count(employee, text::year_end_code); ++n)
    sums["C" + text_in(employee, text::year_end_code, n)] = number_in(employee, text::year_end_amount, n);
  for (int n = 1; n <= occ_count_values(employee, emp::value::other_account); ++n)
    sums["A" + std::to_string(occ_value(employee, emp::value::other_account, n))] =
        number_in(employee, text::other_taken, n);
  sums["last"] = fixed_int(employee, emp::fixed::last_check);
  sums["month"] = fixed_int(employee, emp::fixed::checks_this_month);
  // An amount of zero counts as none at all: a record with D1 = 0 and D2 = 500 equals one that
  // holds just D2 = 500.
  std::erase_if(sums, [](const auto& sum) { return !sum.second; });
  return sums;
}

// The totals are made anew on a copy that isn't written back, so checking leaves the stored record
// as it was. An empty text means that both agree.
static std::string fault_of(int db, mlDMA address) {
  const record_ptr employee(rcred(db, address));
  record_ptr anew(rctmp());
  rccpy(employee.get(), anew.get());
  add_year(db, anew.get(), address, payroll_year(db), 0);
  put_last_check(db, anew.get(), address, any_day, 0);
  if (summed_up(employee.get()) == summed_up(anew.get())) return "";
  return "The totals of employee " + text_in(employee.get(), emp::text::code) +
         " aren't those of the year's paychecks.";
}

// What nothing but a person can put right: two checks under a number, or two for the same work.
static int checks_paid_twice(int db, const std::function<void(const char* fault)>& tell) {
  std::map<std::string, int> numbers;
  std::map<mlDMA, std::string> tickets;
  int faults = 0;
  const auto found = [&](const std::string& fault) {
    tell(fault.c_str());
    ++faults;
  };
  for_each_record(db, py::table, [&](const record_buffer* check) {
    const std::string number = text_in(check, py::text::number);
    // The count is compared before it is raised, so the second use is told and a third isn't told
    // again. Voided checks count here too, as they are sorted out further down.
    if (numbers[number]++ == 1) found("Check number " + number + " is used twice.");
    const bool stands = !(fixed_int(check, py::fixed::flags) & py::flags::voided);
    const mlDMA ticket = occ_value(check, py::value::time_ticket, 1);
    if (!stands || !ticket) return;
    // emplace keeps the first check of a ticket: 101, 102 and 103 on one ticket are told as 101
    // with 102 and 101 with 103.
    const auto [at, is_first] = tickets.emplace(ticket, number);
    if (!is_first) found("Paychecks " + at->second + " and " + number + " pay the same time ticket.");
  });
  return faults;
}

// Returns how many faults were told. All checks without a state make one fault together, and
// without the tables or a payroll year there is nothing to check.
int check_payroll(int db, const std::function<void(const char* fault)>& tell) {
  if (!has_table(db, py::table) || !has_table(db, emp::table) || !payroll_year(db)) return 0;
  int faults = checks_paid_twice(db, tell);
  if (!checks_without_state(db).empty()) {
    tell("Some paychecks don't tell by which state they were taxed.");
    ++faults;
  }
  for (const mlDMA address : all_employees(db)) {
    const std::string fault = fault_of(db, address);
    if (fault.empty()) continue;
    tell(fault.c_str());
    ++faults;
  }
  return faults;
}

// Returns the faults that remain after the repost. Those it can't mend, such as a number used
// twice, are told in both rounds; a failed repost is told but not counted itself.
int mend_payroll(int db, const std::function<void(const char* fault)>& tell) {
  if (!check_payroll(db, tell)) return 0;
  const int year = payroll_year(db);
  if (!repost_payroll(db, year)) tell("Employees' totals couldn't be made anew.");
  return check_payroll(db, tell);
}
