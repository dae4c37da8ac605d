// What seed costs that goes back to its vendor.
#include <cstring>
#include "seed_buyer.h"

namespace {

// 100 pounds came at 1.60. By now they should cost 2.15, and 40 of them go back; then the rest, for 1.50.
// Both follow when the first price was wrong: nothing is left of that in the empty lot.
TEST_F(seed_buyer, gives_seed_back_at_what_its_lot_has_cost) {
  EXPECT_EQ(
      company.play(without_standard_cost + bought("K-1", 100, 1.60) +
                       "open INVENTORY\nenter ALF301\nclick Details\ngo STDCOST\nenter 2.15\npress F10\n"
                       "expect @ = Filed. Add:\npress F9\n" +
                       "open VB\nenter BASIN | R-1 | -40 | ALF301.K1\ngo UP:1\nenter 1.60\n" + filed +
                       "press F9\n" + lot_costs("ALF301.K1", "1.6000") + cost_variance("") +
                       "open VB\nenter BASIN | R-2 | -60 | ALF301.K1\ngo UP:1\nenter 1.50\n" + filed +
                       "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL empty\npress F9\n" +
                       cost_variance("6.00") +
                       "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 1.50\npress F10\n"
                       "message at its former cost\nanswer\nexpect NM empty\npress F9\n"
                       "open LOTCOST\nenter ALF301.K1\npress F7\nmessage Correct them\nanswer Y\n"
                       "expect ALL empty\npress F7\nmessage has cost what it should\nanswer\npress F9\n" +
                       cost_variance("-4.00"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// What came or left after some has gone back says nothing of how that left: neither when its invoice is filed
// again, nor when only what the vendor pays was wrong.
TEST_F(seed_buyer, leaves_returned_seed_as_it_was_when_its_invoice_is_filed_again) {
  const auto again = [](const char* number, const std::string& steps) {
    return std::string("open VB\ngo VB\nenter ") + number + "\nexpect @ = Select:\n" + steps + "\n" + filed +
           "press F9\n";
  };
  const std::string remark = "click Invoice\ngo DS:1\nenter Certified", costs = "open LOTCOST\nenter ALF301.";
  EXPECT_EQ(
      company.play(without_standard_cost + "pass at its former cost\n" +
                       // All of a lot, at what that has cost
                       bought("K-1", 100, 1.50) + bought("K-2", -100, 1.60) + bought("K-3", 50, 2.00) +
                       again("6002", remark) + again("6002", "go UP:1\nenter 1.70") +
                       again("6001", "go UP:1\nenter 1.40") + costs +
                       "K1\npress F7\nmessage Correct them\nanswer Y\nexpect ALL = 100.00\npress F9\n" +
                       // Some, at what the vendor pays; the rest was sold
                       bought("K-4", -20, 1.00) +
                       "open NV\nenter RUSK\ngo QO:1\nenter 30 | ALF301.K1\npress F10\nexpect NA empty\n"
                       "press F9\n" +
                       again("6004", remark) + costs + "K1\npress F7\nmessage has cost what it should\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 60 pounds went back before anybody knew what the seed costs, for 1.60; then it was all of them.
TEST_F(seed_buyer, leaves_nothing_in_a_lot_that_turns_out_to_have_gone_back_whole) {
  const std::string correct = "open VB\ngo VB\nenter 600";
  EXPECT_EQ(
      company.play(without_standard_cost + "pass at its former cost\n" + bought("K-1", 100, 0.00) +
                       bought("R-1", -60, 1.60) + correct + "1\nexpect @ = Select:\ngo UP:1\nenter 1.50\n" +
                       filed + "press F9\n" + correct + "2\nexpect @ = Select:\ngo QO:1\nenter -100\n" +
                       filed + "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL empty\npress F9\n" +
                       cost_variance("-10.00"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, takes_a_corrected_price_of_seed_that_goes_back_before_any_has_come) {
  EXPECT_EQ(company.play(without_standard_cost + "pass at its former cost\n" + bought("R-1", -60, 16.00) +
                             "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 1.60\n" + filed +
                             "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL = -96.00\npress F9\n" +
                             cost_variance("") + bought("K-1", 100, 1.50) +
                             "open LOTCOST\nenter ALF301.K1\nexpect ALL = 60.00\npress F9\n" +
                             cost_variance("-6.00"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 60 pounds went back for 1.60 (16.00 was a slip), before anybody knew what they cost. Then their receipt was
// typed anew, dearer: they have gone before that.
TEST_F(seed_buyer, has_returned_seed_follow_a_price_that_comes_later) {
  const auto found = [](const char* number) {
    return std::string("open VB\ngo VB\nenter ") + number + "\nexpect @ = Select:\n";
  };
  const auto follows = [](const char* worth) {
    return std::string("open LOTCOST\nenter ALF301.K1\npress F7\nmessage Correct them\nanswer Y\n") +
           "expect ALL = " + worth + "\npress F7\nmessage has cost what it should\nanswer\npress F9\n";
  };
  EXPECT_EQ(
      company.play(without_standard_cost + "pass at its former cost\n" + bought("K-1", 100, 0.00) +
                       bought("R-1", -60, 16.00) + found("6002") + "go UP:1\nenter 1.60\n" + filed +
                       "press F9\n" + cost_variance("") + found("6001") + "go UP:1\nenter 1.50\n" + filed +
                       "press F9\n" + found("6002") + "go UP:1\nenter 1.70\n" + filed + "press F9\n" +
                       follows("60.00") + cost_variance("-12.00") + found("6001") + undone("V") +
                       "press F9\n" + bought("K-2", 100, 2.00) + follows("80.00") + cost_variance("18.00"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, leaves_nothing_in_a_lot_that_goes_back_on_two_lines) {
  const std::string costs = "open LOTCOST\nenter ALF301.K1\nexpect ALL empty\n",
                    again = "open VB\ngo VB\nenter 6002\nexpect @ = Select:\n";
  EXPECT_EQ(company.play(
                without_standard_cost + bought("K-1", 100, 1.50) +
                    "open VB\nenter BASIN | R-1 | -50 | ALF301.K1 | -50 | ALF301.K1\ngo UP:1\nenter 1.60\n"
                    "go UP:2\nenter 1.60\n" +
                    filed + "press F9\n" + costs + "press F7\nmessage has cost what it should\nanswer\n" +
                    "press F9\n" + again + "go DS:1\nenter Certified\n" + filed + "press F9\n" + costs +
                    "press F9\n" + cost_variance("-10.00") + again + "go UP:1\nenter 1.70\n" + filed +
                    "press F9\n" + costs + "press F9\n" + cost_variance("-15.00") +
                    // 10 pounds didn't go back: they are worth what they have cost.
                    again + "go QO:1\nenter -40\n" + filed + "press F9\n" +
                    "open LOTCOST\nenter ALF301.K1\nexpect ALL = 15.00\npress F9\n" + cost_variance("-13.00"),
                "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 640 units at 116.50 and 7 at 118.00: 20 of them cost 2330.32, on each line, though the second one was typed
// as a receipt first.
TEST_F(seed_buyer, gives_each_line_of_seed_back_at_the_same_cost_when_one_was_a_slip) {
  EXPECT_EQ(company.play("pass Prebuy\npass at its former cost\nopen VB\n"
                         "enter BASIN | K-1 | 7 | CRN4210.4210-F\n" +
                             filed + "enter BASIN | R-1 | -20 | CRN4210.4210-F | 7 | CRN4210.4210-F\n" +
                             filed + "go VB\nenter 6002\nexpect @ = Select:\ngo QO:2\nenter -20\n" + filed +
                             "press F9\nopen LOTCOST\nenter CRN4210.4210-F\nexpect WORTH:3 = -2330.32\n"
                             "expect WORTH:4 = -2330.32\nexpect ALL = 70725.36\n",
                         "IRIS"),
            "");
}

// Of 10 pounds at 1.50, 50 were sold. Then 100 come at 2.00, and 30 of them go back on the same bill: each
// has cost 2.00, and the 40 that were short 0.50 more than they were sold at. Their order is no matter.
TEST_F(seed_buyer, gives_seed_back_at_what_has_come_with_the_same_bill) {
  for (const char* const lines :
       {" | 100 | ALF301.K1 | -30 | ALF301.K1\ngo UP:1\nenter 2.00\ngo UP:2\nenter 1.80\n",
        " | -30 | ALF301.K1 | 100 | ALF301.K1\ngo UP:1\nenter 1.80\ngo UP:2\nenter 2.00\n"}) {
    sample_company own{"seed"};
    EXPECT_EQ(
        own.play(without_standard_cost + "pass is below cost\npass are taken | Y\n" +
                     bought("K-1", 10, 1.50) +
                     "open NV\nenter RUSK\ngo QO:1\nenter 50 | ALF301.K1\npress F10\nexpect NA empty\n"
                     "press F9\nopen VB\nenter BASIN | K-2" +
                     lines + "press F10\nmessage at its former cost\nanswer\nexpect NM empty\npress F9\n" +
                     "open LOTCOST\nenter ALF301.K1\nexpect ALL = 60.00\npress F9\n" + cost_variance("26.00"),
                 "IRIS"),
        "");
    EXPECT_EQ(own.check(), "");
  }
}

// 16.00 was a slip: 200 of 1000 pounds went back on the same bill. Others have come since for 300.00.
TEST_F(seed_buyer, has_returned_seed_follow_the_price_of_its_own_bill) {
  EXPECT_EQ(company.play(without_standard_cost +
                             "pass at its former cost\nopen VB\nenter BASIN | K-1 | 1000 | "
                             "ALF301.K1\ngo UP:1\nenter 16.00\ngo QO:2\nenter -200 | ALF301.K1\ngo UP:2\n"
                             "enter 1.50\n" +
                             filed + "press F9\n" + bought("K-2", 100, 3.00) +
                             "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 1.60\n" + filed +
                             "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL = 1580.00\npress F9\n" +
                             cost_variance("20.00"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 300 pounds went back, not 200: on the bill that brought them, and on one of their own. Others have come
// since.
TEST_F(seed_buyer, gives_more_seed_back_at_what_it_cost_before_others_came) {
  const auto corrected = [](const char* number, const char* line, const char* worth) {
    return std::string("open VB\ngo VB\nenter ") + number + "\nexpect @ = Select:\ngo QO:" + line +
           "\nenter -300\n" + filed + "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL = " + worth +
           "\npress F9\n";
  };
  EXPECT_EQ(
      company.play(without_standard_cost +
                       "open VB\nenter BASIN | K-1 | 1000 | ALF301.K1\ngo UP:1\nenter 1.60\n"
                       "go QO:2\nenter -200 | ALF301.K1\ngo UP:2\nenter 1.50\n" +
                       filed + "press F9\n" + bought("K-2", 100, 3.00) + corrected("6001", "2", "1420.00") +
                       cost_variance("30.00") + bought("R-1", -200, 1.50) + bought("K-3", 100, 3.00) +
                       corrected("6003", "1", "1187.50") + cost_variance("112.50"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 30 pounds went back, not 20, and the last 80 were sold: they have cost other money, too.
TEST_F(seed_buyer, tells_that_a_sale_follows_seed_that_went_back_before) {
  EXPECT_EQ(company.play(without_standard_cost + "pass is below cost\n" +
                             "open VB\nenter BASIN | K-1 | 100 | ALF301.K1\ngo UP:1\n"
                             "enter 1.60\ngo QO:2\nenter -20 | ALF301.K1\ngo UP:2\nenter 1.60\n" +
                             filed + "press F9\n" + bought("K-2", 10, 3.00) +
                             "open NV\nenter RUSK\ngo QO:1\nenter 80 | ALF301.K1\npress F10\n"
                             "expect NA empty\npress F9\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\n"
                             "go QO:2\nenter -30\npress F10\nmessage at its former cost\nanswer\n"
                             "expect NM empty\npress F9\nopen LOTCOST\nenter ALF301.K1\npress F7\n"
                             "message Correct them\nanswer Y\nexpect ALL empty\npress F9\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

}
