// Journal entries, changes of stock and stock for jobs: what they do to accounts and items, and what they
// refuse.
#include "bookkit/bookkit.h"
#include "tables/jn.h"
#include "tables/job.h"
#include "tables/tj.h"
#include "tests/fixtures/invoices.h"

namespace {

using namespace std::string_literals;

const std::string bill = "open JN\nenter 6100 | 82.15 | Electricity | 2010\npress Enter x2\n";
const std::string newest = "press F2\nexpect @ = Select:\n";

struct journal_entry : invoice {
  void SetUp() override {
    invoice::SetUp();
    count_from_now();
  }
  amount worth(const char* item) const { return stock_value(read(T_ITEM, item).get()); }
  int journal_records() const { return static_cast<int>(all(T_TJ).size()); }
};

}

TEST_F(journal_entry, is_filed_changed_voided_and_taken_back_by_a_reversing_date) {
  const int before = journal_records();
  char next_week[12];
  date_day_to_mmddyyyy(today() + 7, next_week);
  ASSERT_EQ(company.play(bill + "go RE\nenter " + next_week + "\n" + filed), "");
  EXPECT_EQ(accounts(), figures{});  // the bill, and its reversal
  EXPECT_EQ(journal_records(), before + 2);
  ASSERT_EQ(company.play("open JN\n" + newest + "expect DS:2 = Electricity\nexpect CR:2 = 82.15\ngo RE\n"
                                                "press Delete x10\ngo DR:1\nenter 90.00\n"
                                                "expect CR:2 = 90.00\n" +
                         filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"6100", 90'00}, {"2010", -90'00}}));
  ASSERT_EQ(company.play("open JN\n" + newest + undone("V") + "expect @ = Add:"), "");
  EXPECT_EQ(accounts(), figures{});
  ASSERT_EQ(company.play("open JN\n" + newest + undone("U") + "expect @ = Add:"), "");
  EXPECT_EQ(accounts(), (figures{{"6100", 90'00}, {"2010", -90'00}}));
  ASSERT_EQ(company.play("open JN\n" + newest + undone("D") + "expect @ = Add:"), "");
  EXPECT_EQ(accounts(), figures{});
  EXPECT_EQ(journal_records(), before);
}

TEST_F(journal_entry, refuses_what_is_wrong) {
  const std::pair<const char*, const char*> mistakes[] = {
      {"open JN\nenter 6100 | 10.00 | Paper\npress F10\n", "G/L account must be specified"},
      {"open JN\ngo DR:1\nenter 10.00\npress F10\n", "Account error"},
      {"open JN\ngo FL\nenter 0\n", "You must use F8"},
      {"open IC\nenter 2 | RAKE | | 5300\ngo CR:1\npress Delete x9\ngo DR:1\nenter 24.00\npress F10\n",
       "What comes in is a debit"},
      {"open INVJOB\nenter 2 | RAKE\npress F10\n", "Job must be specified"},
      {"open INVJOB\nenter -2\n", "Quantity can't be negative"},
  };
  for (const auto& [steps, why] : mistakes)
    EXPECT_EQ(company.play(steps + told(why) + "pass Abandon | Y\npress F9\nexpect menu"), "") << why;
  EXPECT_EQ(accounts(), figures{});
}

TEST_F(journal_entry, moves_stock_that_is_worth_what_it_posts) {
  const amount first = worth("HOSE");  // 10 at 22.00, 40 at 24.00
  ASSERT_EQ(company.play("open IC\nenter 12 | HOSE\nexpect CR:1 = 267.99\nenter | | 5300\n" + filed), "");
  EXPECT_EQ(accounts(), (figures{{"1230", -267'99}, {"5300", 267'99}}));
  EXPECT_EQ(stock(), (figures{{"HOSE", -12 * quantity_one}}));
  EXPECT_EQ(worth("HOSE"), first - 267'99);
  ASSERT_EQ(company.play("open IC\n" + newest + "go CM\nenter Torn\npress F10\nexpect @ = Add:\n" + newest +
                         "expect QO:1 = 12\nexpect UP:1 = 22.3325\ngo CR:1\npress Delete x9\nenter 200.00\n"
                         "expect DR:2 = 200.00\n" +
                         filed),
            "");
  EXPECT_EQ(worth("HOSE"), first - 200'00);
  ASSERT_EQ(company.play("open IC\n" + newest + undone("V") + "expect @ = Add:"), "");
  EXPECT_EQ(worth("HOSE"), first);
  EXPECT_EQ(stock(), figures{});
  EXPECT_EQ(accounts(), figures{});
}
