// Two clerks enter time tickets and pay, correct, void and delete paychecks by chance and at once. The
// employees' totals are those of the checks that stand, each ticket is paid once and as it is, the ledger is
// balanced, and no number is used twice. TEST_ROUNDS and TEST_SEED
// choose another run.
#include <future>
#include <set>

#include "payroll/paycheck.h"
#include "tests/fixtures/clerks/payroll.h"

namespace {

struct payday : invoice {
  void expect_all_is_right() const {
    EXPECT_EQ(company.check(), "");
    std::set<std::string> numbers;
    for (const mlDMA at : all(T_PY)) {
      const record_ptr r = read_of(db, T_PY, at), journal = read_of(db, T_TJ, occ_value(r.get(), 1, 1));
      EXPECT_TRUE(numbers.insert(text_in(r.get(), py::text::number)).second);
      const paycheck check = read_paycheck(db, r.get(), journal.get());
      EXPECT_EQ(check.wages_paid, check.sums.gross) << check.number;
    }
  }
};

TEST_F(payday, adds_the_checks_that_stand_to_the_totals_of_the_employees) {
  paymaster clerks[] = {{*this, 5, 0, 2}, {*this, 5, 1, 2}};
  for (int round = from_environment("TEST_ROUNDS", 3); round; --round) {
    std::string steps[2];
    for (paymaster& clerk : clerks) {
      std::string& own = steps[clerk.place] = "today 06152026\n" + clerk.may_hear();
      clerk.begin_sitting();
      for (int n = 0; n < 8; ++n) own += clerk.deed() + "press F6\nexpect @ = Add:\n";
    }
    auto other = std::async(std::launch::async, [&] { return company.play(steps[1]); });
    EXPECT_EQ(company.play(steps[0]), "") << steps[0];
    EXPECT_EQ(other.get(), "") << steps[1];
    expect_all_is_right();
  }
}

}
