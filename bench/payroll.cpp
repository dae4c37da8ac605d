// What computing pay costs: one check, as each changed line of the screen does it, and the employees of the
// sample company one after the other.

#include "bookkit/company.h"
#include "figures.h"
#include "payroll/paycheck.h"
#include "slotio/items.h"
#include "tests/fixtures/session.h"

namespace {

constexpr int rounds = 201;

void tell(const char* what, std::vector<double>& times, double goal) {
  std::ranges::sort(times);
  at_most(what, times[times.size() / 2], "ms", goal);
}

}

int main() {
  sample_company company;
  const int db = company.open();
  const record_ptr settings(rcone(db, defaults::record));
  const pay_rules rules = read_pay_rules(db, settings.get());
  const std::uint16_t day = date_text_to_day("06152026");
  std::vector<mlDMA> employees;
  for_each_record(db, emp::table, [&](const record_buffer* r) { employees.push_back(head_of(r)->address); });

  const auto pay = [&](mlDMA address) {
    const record_ptr employee = employee_for_check(db, address, day);
    paycheck check{.employee = address, .check_day = day};
    begin_paycheck(check, rules, employee.get());
    const std::string why = compute_paycheck(check, rules, employee.get());
    if (!why.empty()) throw std::runtime_error(why);
  };
  std::vector<double> times;
  for (int n = 0; n < rounds; ++n) {
    const double begun = now_ms();
    for (const mlDMA address : employees) pay(address);
    times.push_back((now_ms() - begun) / static_cast<double>(employees.size()));
  }
  tell("a paycheck recomputed", times, 2);
  print_worst();
}
