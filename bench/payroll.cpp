// What computing pay costs: one check, as each changed line of the screen does it, for the employees of the
// sample company one after the other; and what the bookkeeper waits for who pays a thousand at once.

#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "figures.h"
#include "payroll/paycheck.h"
#include "slotio/items.h"
#include "tests/fixtures/large_company.h"
#include "tests/fixtures/staff.h"

namespace {

// time_checks computes pay straight from the records, without a screen; time_batch drives the
// PYBATCH screen by keys. The checks come first, while the company has only its own staff, as
// time_batch then hires 1,000 and 49,000 more. Work that wasn't done throws, so that no figure
// stands for it.
constexpr int rounds = 201;

// Sorts the caller's times in place and gives the middle one, index 100 of 201.
void tell(const char* what, std::vector<double>& times, double goal) {
  std::ranges::sort(times);
  at_most(what, times[times.size() / 2], "ms", goal);
}

void select_all(large_company& clerk, int staff) {
  clerk.press("F4");
  // An empty count reads as 0 and so fails too.
  if (std::atoi(clerk.text_of("CN").c_str()) < staff) throw std::runtime_error("not all were selected");
}

void time_moves(large_company& clerk) {
  std::vector<double> times;
  for (int n = 0; n < rounds; ++n) {
    const std::string before = clerk.text_of("NM");
    const double begun = now_ms();
    // Pages and single lines take turns, beginning with a page; the name must change at each.
    clerk.press(n % 2 ? "Down" : "PgDown");
    times.push_back(now_ms() - begun);
    if (clerk.text_of("NM") == before) throw std::runtime_error("the list didn't move");
  }
  tell("a move among 49,000 of them", times, 16);
}

void time_batch(large_company& clerk) {
  constexpr int staff = 1000, more_staff = 49'000;
  hire(0, staff);
  clerk.open("PYBATCH");
  double begun = now_ms();
  select_all(clerk, staff);
  at_most("1,000 employees selected", now_ms() - begun, "ms", 500);
  // Has to be ready before F10, which asks.
  answer_next("YES");
  begun = now_ms();
  clerk.press("F10");
  at_most("and filed", now_ms() - begun, "ms", 2000);
  clerk.press("Return");
  if (!clerk.text_of("CN").empty()) throw std::runtime_error("they weren't filed");
  hire(0, more_staff, staff);
  select_all(clerk, more_staff);
  time_moves(clerk);
}

void time_checks(int db) {
  const record_ptr settings(rcone(db, defaults::record));
  const pay_rules rules = read_pay_rules(settings.get());
  const std::uint16_t day = date_text_to_day("06152026");
  std::vector<mlDMA> employees;
  // Only the addresses are kept; each check fetches its employee anew, and that counts in its
  // time.
  for_each_record(db, emp::table, [&](const record_buffer* r) { employees.push_back(head_of(r)->address); });

  const auto pay = [&](mlDMA address) {
    const record_ptr employee = employee_for_check(db, address, day);
    // The check is a local that is dropped afterwards, so each round begins from an empty one.
    paycheck check{.employee = address, .check_day = day};
    begin_paycheck(check, rules, employee.get());
    const std::string why = compute_paycheck(check, rules, employee.get());
    if (!why.empty()) throw std::runtime_error(why);
  };
  std::vector<double> times;
  for (int n = 0; n < rounds; ++n) {
    const double begun = now_ms();
    for (const mlDMA address : employees) pay(address);
    // A round gives the average of its employees, and tell the median of those averages.
    times.push_back((now_ms() - begun) / static_cast<double>(employees.size()));
  }
  tell("a paycheck recomputed", times, 2);
}

}

int main() {
  large_company clerk;
  time_checks(0);
  time_batch(clerk);
  print_worst();
}
