// Two clerks enter time tickets and pay, correct, void and delete paychecks by chance and at once. The
// employees' totals are those of the checks that stand, each ticket is paid once and as it is, the ledger is
// balanced, and no number is used twice. TEST_ROUNDS and TEST_SEED
// choose another run.
#include <gtest/gtest.h>

#include <future>
#include <random>
#include <set>

#include "bookkit/company.h"
#include "payroll/paycheck.h"
#include "slotio/items.h"
#include "tests/fixtures/session.h"

namespace {

int from_environment(const char* name, int usual) { return getenv(name) ? std::atoi(getenv(name)) : usual; }

struct payday {
  sample_company company;
  std::mt19937 dice{static_cast<unsigned>(from_environment("TEST_SEED", 5))};

  int roll(int sides) { return static_cast<int>(dice() % static_cast<unsigned>(sides)); }
  std::string one_of(const std::vector<std::string>& texts) {
    return texts[static_cast<std::size_t>(roll(static_cast<int>(texts.size())))];
  }

  // What the other clerk has just locked, changed or paid is refused; F6 gives that up.
  static inline const std::string as_asked = "expect @ = Add:\n", or_not = "press F6\n" + as_asked;

  // Who is paid by tickets is one clerk's: a ticket that the other one has paid since would be altered behind
  // its paycheck, and that must then be filed again.
  static inline const std::string by_ticket[] = {"WADE", "GUS"};

  std::string work(std::size_t station) {
    return "open TIMETICKET\nenter " + by_ticket[station] +
           "\ngo ED\ngo SD\nenter 06012026\ngo DT:1\nenter 06022026\ngo UN:1\npress Delete x9\nenter " +
           one_of({"3", "7.5", "8"}) + "\npress F10\n" + or_not;
  }
  std::string pay(std::size_t station) {
    const std::string& own = by_ticket[station];
    const std::string who = one_of({"DANA", "JUNE", "MARCO", "PETRA", own, own});
    std::string steps = "open PY\nenter " + who + "\n";
    if (!roll(3)) steps += "go UN:3\nenter | " + std::to_string(50 + roll(200)) + ".00 | 7\n";
    if (!roll(3))
      steps +=
          "go UN:4\nenter " + one_of({"8", "-4", "2.5"}) + " | 20.00 | " + one_of({"4", "5", "1"}) + "\n";
    if (!roll(4)) steps += "go GA:2\nenter 6020 | 100.00\n";
    return steps + "press F10\n" + (who == own ? or_not : as_asked);
  }
  std::string change_of(const record_buffer* check) {
    const std::string shown =
        "open PY\ngo NO\nenter " + text_in(check, py::text::number) + "\nexpect @ = Select:\n";
    const bool is_void = fixed_int(check, py::fixed::flags) & py::flags::voided;
    const std::string& end = occ_value(check, py::value::time_ticket, 1) ? or_not : as_asked;
    if (!roll(5)) return shown + "press F8\nmessage or delete\nanswer D\n" + end;
    if (is_void) return shown + "press F8\nmessage or delete\nanswer U\n" + end;
    if (!roll(3)) return shown + "press F8\nmessage or delete\nanswer V\n" + end;
    return shown + "go UN:1\npress Delete x9\nenter " + one_of({"12", "60.5", "80"}) + "\npress F10\n" + end;
  }
  std::vector<mlDMA> checks() {
    std::vector<mlDMA> all;
    for_each_record(company.open(), py::table,
                    [&](const record_buffer* r) { all.push_back(head_of(r)->address); });
    company.close();
    return all;
  }
  static std::size_t clerk_of(const record_buffer* check, std::size_t n) {
    const record_ptr employee(rcred(0, occ_value(check, py::value::employee, 1))),
        name(rcred(0, occ_value(employee.get(), emp::value::name, 1)));
    const std::string code = text_in(name.get(), 1);
    return code == by_ticket[0] ? 0 : code == by_ticket[1] ? 1 : n % 2;
  }
  std::string deeds(std::size_t station, const std::vector<mlDMA>& checks) {
    std::string steps =
        "today 06152026\npass Recompute | Y\npass already paid\npass has been used\npass less than or equal "
        "| Y\n"
        "pass Abandon | Y\npass no wages or salary | Y\npass Reopen the timeticket | " +
        one_of({"Y", "N"}) +
        "\npass Try editing later\npass has just been paid\npass has been paid by another\n"
        "pass has been changed\npass has not been filed\npass Nothing was changed\n";
    for (int n = 0; n < 4; ++n) steps += (roll(2) ? work(station) : "") + pay(station);
    const int db = company.open();
    for (std::size_t n = 0; n < checks.size(); ++n) {
      const record_ptr check(rcred(db, checks[n]));
      if (clerk_of(check.get(), n) == station && !roll(3)) steps += change_of(check.get());
    }
    company.close();
    return steps;
  }

  void expect_all_is_right() {
    EXPECT_EQ(company.check(), "");
    std::set<std::string> numbers;
    const int db = company.open();
    for_each_record(db, py::table, [&](const record_buffer* r) {
      EXPECT_TRUE(numbers.insert(text_in(r, py::text::number)).second) << text_in(r, py::text::number);
      const record_ptr journal(rcred(db, occ_value(r, py::value::journal, 1)));
      const paycheck check = read_paycheck(db, r, journal.get());
      EXPECT_EQ(check.wages_paid, check.sums.gross) << check.number;
    });
    company.close();
  }
};

TEST(paychecks, employees_totals_are_those_of_the_checks_that_stand) {
  payday day;
  EXPECT_EQ(day.company.play(""), "") << "the first to sign on becomes the administrator";
  for (int round = from_environment("TEST_ROUNDS", 3); round; --round) {
    const std::vector<mlDMA> checks = day.checks();
    const std::string first = day.deeds(0, checks), second = day.deeds(1, checks);
    auto other = std::async(std::launch::async, [&] { return day.company.play(second); });
    EXPECT_EQ(day.company.play(first), "") << first;
    EXPECT_EQ(other.get(), "") << second;
    day.expect_all_is_right();
  }
}

}
