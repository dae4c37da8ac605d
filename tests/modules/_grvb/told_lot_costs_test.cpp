// Lots whose cost or stock somebody has told or counted, when documents from before that are put right.
#include <cstring>
#include "seed_buyer.h"

namespace {

// 1000 pounds at 3.50 were told to cost 4.00, and 300 sold. There were 900 of them, and what came later costs
// what it did.
TEST_F(seed_buyer, keeps_the_cost_that_a_lot_was_told_when_less_had_come) {
  const std::string purchase = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n";
  const auto lot = [](const char* worth) {
    return std::string("press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL = ") + worth + "\npress F9\n";
  };
  EXPECT_EQ(
      company.play(
          without_standard_cost + "pass is below cost\npass used at its former cost\n" +
              bought("K-1", 1000, 3.50) +
              "open LOTCOST\nenter ALF301.K1\npress F6\nmessage What does it cost\nanswer 4.00\n"
              "expect ALL = 4000.00\npress F9\n"
              "open NV\nenter RUSK\ngo QO:1\nenter 300 | ALF301.K1\npress F10\nexpect NA empty\npress F9\n" +
              purchase + "go QO:1\nenter 900\n" + filed + lot("2400.00") + cost_variance("-450.00") +
              purchase + undone("V") + lot("-1200.00") + cost_variance("") + purchase + undone("U") +
              lot("2400.00") + bought("K-2", 100, 5.00) +
              "open VB\ngo VB\nenter 6002\nexpect @ = Select:\ngo QO:1\nenter 50\n" + filed + lot("2650.00") +
              cost_variance("-450.00"),
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Two purchases were told to cost 4.00. Of both less had come, and it was cheaper: 170 pounds still cost
// that. So they do when a later purchase turns out to be cheaper.
TEST_F(seed_buyer, keeps_the_cost_that_a_lot_was_told_when_its_purchases_were_cheaper) {
  const auto corrected = [](const char* number, const char* pounds, const char* price) {
    return std::string("open VB\ngo VB\nenter ") + number + "\nexpect @ = Select:\ngo QO:1\nenter " + pounds +
           "\ngo UP:1\nenter " + price + "\n" + filed + "press F9\n";
  };
  EXPECT_EQ(
      company.play(without_standard_cost + bought("K-1", 300, 1.50) + bought("K-2", 270, 2.50) +
                       "open LOTCOST\nenter ALF301.K1\npress F6\nmessage What does it cost\nanswer 4.00\n"
                       "press F9\n" +
                       corrected("6001", "100", "0.95") + corrected("6002", "70", "1.37") +
                       "open LOTCOST\nenter ALF301.K1\nexpect ALL = 680.00\npress F9\n" +
                       bought("K-3", 100, 3.00) + corrected("6003", "90", "2.00") +
                       corrected("6001", "200", "1.00") +
                       "open LOTCOST\nenter ALF301.K1\nexpect ALL = 1260.00\npress F7\n"
                       "message All that was taken\nanswer\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 500 of 1000 pounds are sold between, and 100 come at 1.00.
TEST_F(seed_buyer, leaves_a_lot_alone_that_was_told_its_cost_twice_on_a_day) {
  const std::string told =
      "open LOTCOST\nenter ALF301.K1\npress F6\nmessage What does it cost\nanswer 1.80\npress F9\n";
  EXPECT_EQ(
      company.play(without_standard_cost + bought("K-1", 1000, 2.00) + told +
                       "open NV\nenter RUSK\ngo QO:1\nenter 500 | ALF301.K1\npress F10\nexpect NA empty\n"
                       "press F9\n" +
                       bought("K-2", 100, 1.00) + told +
                       "open LOTCOST\nenter ALF301.K1\npress F7\nmessage All that was taken\nanswer\n"
                       "expect ALL = 1080.00\n",
                   "IRIS"),
      "");
}

// 300 of 1000 pounds were sold at 3.50 before the lot was told to cost 4.00, and 100 afterwards. The bill
// says 3.80: so the first have cost that, and the others what they did.
TEST_F(seed_buyer, keeps_the_cost_that_a_lot_was_told_when_what_followed_is_corrected) {
  const auto sold = [](const char* pounds) {
    return std::string("open NV\nenter RUSK\ngo QO:1\nenter ") + pounds +
           " | ALF301.K1\npress F10\nexpect NA empty\npress F9\n";
  };
  const std::string costs = "open LOTCOST\nenter ALF301.K1\n";
  EXPECT_EQ(
      company.play(without_standard_cost + "pass is below cost\n" + bought("K-1", 1000, 3.50) + sold("300") +
                       costs + "press F6\nmessage What does it cost\nanswer 4.00\npress F9\n" + sold("100") +
                       "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 3.80\npress F10\n"
                       "message ALF301.K1 was used at its former cost\nanswer\nexpect NM empty\npress F9\n" +
                       costs +
                       "press F7\nmessage Invoice 1001\nanswer Y\nexpect ALL = 2400.00\npress F7\n"
                       "message All that was taken\nanswer\npress F9\n" +
                       cost_variance("-140.00"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 900 pounds were told to cost 2.00. The sale before that was for 50 pounds, and not for 100.
TEST_F(seed_buyer, keeps_the_cost_that_a_lot_was_told_when_a_sale_comes_back_or_was_smaller) {
  const std::string sale = "open NV\ngo NV\nenter 1001\nexpect @ = Select:\n",
                    costs = "open LOTCOST\nenter ALF301.K1\n";
  EXPECT_EQ(company.play(without_standard_cost + "pass is below cost\n" + bought("K-1", 1000, 1.00) +
                             "open NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.K1\npress F10\n"
                             "expect NA empty\npress F9\n" +
                             costs + "press F6\nmessage What does it cost\nanswer 2.00\npress F9\n" + sale +
                             undone("V") + "press F9\n" + sale + undone("U") + "press F9\n" + costs +
                             "expect ALL = 1800.00\npress F9\n" + sale +
                             "go QO:1\nenter 50\npress F10\nexpect NA empty\npress F9\n" + costs +
                             "expect ALL = 1900.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 1000 pounds at 2.00 were sold before the lot was told to cost 4.00: what their purchase costs by now is
// that sale's, to the cent. Nor does a second telling hide what was sold at the first one.
TEST_F(seed_buyer, keeps_the_cost_that_a_lot_was_told_whatever_seed_has_cost_that_was_sold_before) {
  const auto sold = [](const char* pounds) {
    return std::string("open NV\nenter RUSK\ngo QO:1\nenter ") + pounds +
           " | ALF301.K1\npress F10\nexpect NA empty\npress F9\n";
  };
  const auto told = [](const char* cost) {
    return std::string("open LOTCOST\nenter ALF301.K1\npress F6\nmessage What does it cost\nanswer ") + cost +
           "\npress F9\n";
  };
  const auto corrected = [](const char* price) {
    return std::string("open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter ") + price +
           "\npress F10\nexpect NM empty\npress F9\n";
  };
  const std::string followed = "open LOTCOST\nenter ALF301.K1\npress F7\nexpect ALL = ";
  EXPECT_EQ(company.play(without_standard_cost + "pass is below cost\npass at its former cost\n" +
                             "pass Correct them | Y\n" + bought("K-1", 1000, 2.00) + sold("1000") +
                             bought("K-2", 100, 3.00) + told("4.00") + corrected("5.00") + followed +
                             "400.00\npress F9\n" + sold("40") + told("1.00") + corrected("1.00") + followed +
                             "60.00\npress F9\n" + cost_variance("80.00"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 1000 pounds at 1.60 lay there before 500 were bought on the same day, whose price is put right. They keep
// their cost, and so do the 10 of them that are missing afterwards.
TEST_F(seed_buyer, leaves_the_first_stock_at_its_cost_that_was_counted_before_a_purchase_of_that_day) {
  const auto counted = [](const char* quantity, const char* found) {
    return std::string("click Stock\ngo COUNTED\nenter ") + quantity + "\npress F11\nexpect @ = " + found +
           "\npress F9\n";
  };
  const auto is_worth = [](const char* cents) {
    return std::string("open LOTCOST\nenter ALF301.FIRST\nexpect ALL = ") + cents +
           "\npress F7\nmessage has cost what it should\nanswer\npress F9\n";
  };
  EXPECT_EQ(company.play(without_standard_cost +
                             "open LOT\ngo CODE\nenter FIRST\ngo VARIETY\nenter ALF301\ngo COST\nenter 1.60\n"
                             "press F10\nexpect @ = Filed. Add:\nenter ALF301.FIRST\n" +
                             counted("1000", "Found 1000 L more") +
                             "open VB\nenter BASIN | K-1 | 500 | ALF301.FIRST\ngo UP:1\nenter 2.00\n" +
                             filed + "go VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 2.50\n" + filed +
                             "press F9\n" + is_worth("2850.00") + "open LOT\nenter ALF301.FIRST\n" +
                             counted("1490", "Found 10 L less") + is_worth("2834.00"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// The count of the 12th has found what came on the 10th, and its bill is typed afterwards.
TEST_F(seed_buyer, has_seed_only_once_that_was_counted_before_its_bill) {
  const auto bill = [](const char* number, const char* day, const char* line, const char* price) {
    return std::string("open VB\nenter BASIN | ") + number + "\ngo DT\nenter " + day + "\ngo QO:1\nenter " +
           line + " | ALF301.K1\ngo UP:1\nenter " + price + "\npress F10\n";
  };
  const auto counted = [](const char* quantity, const char* found) {
    return std::string("open LOT\nenter ALF301.K1\nclick Stock\ngo COUNTED\nenter ") + quantity +
           "\ngo COUNTDAY\nenter 12122026\npress F11\nexpect @ = " + found + "\npress F9\n";
  };
  const auto worth = [](const char* cents) {
    return std::string("open LOTCOST\nenter ALF301.K1\nexpect ALL = ") + cents + "\npress F9\n";
  };
  const std::string done = "expect NM empty\npress F9\n", told = "message counted on 12/12/26\nanswer\n",
                    found_bill = "open VB\ngo VB\nenter 6002\nexpect @ = Select:\n";
  EXPECT_EQ(
      company.play(without_standard_cost + "today 12152026\n" + bill("K-1", "12052026", "100", "1.60") +
                       done + counted("1100", "Found 1000 L more") + bill("K-2", "12102026", "1000", "2.00") +
                       told + done + counted("1100", "Found 1000 L less") + worth("2160.00") +
                       // Smaller it leaves less than there was, and voided 100.
                       found_bill + "go QO:1\nenter 600\npress F10\n" + told + "expect NM empty\n" +
                       found_bill + "pass at its former cost\ngo QO:1\nenter 1000\npress F10\n" +
                       "expect NM empty\n" + found_bill + "press F8\nmessage or delete\nanswer V\n" + told +
                       "expect @ = Add:\ngo VB\nenter 6002\nexpect @ = Select:\n" + undone("U") +
                       "press F9\n" + worth("2160.00") + bill("K-3", "12112026", "50", "2.00") + done +
                       counted("1100", "Found 50 L less") + counted("1110", "Found 10 L more") +
                       counted("1105", "Found 5 L less") +
                       // Once that day is closed, today is the one to count it.
                       "open PERIOD\nenter 12142026 | 12312026\npress F10\nopen VB\nenter BASIN | K-4\n"
                       "go RD\nenter 12112026\ngo QO:1\nenter -5 | ALF301.K1\npress F10\n"
                       "message count again today\nanswer\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, hears_nothing_of_a_count_when_a_slip_of_its_own_is_put_right) {
  const auto corrected = [](const char* quantity) {
    return std::string("open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo QO:1\nenter ") + quantity +
           "\npress F10\n";
  };
  EXPECT_EQ(company.play(without_standard_cost + "today 12052026\n" + bought("K-1", 100, 1.60) +
                             "today 12152026\nopen LOT\nenter ALF301.K1\nclick Stock\ngo COUNTED\nenter 95\n"
                             "press F11\nexpect @ = Found 5 L less\npress F9\n" +
                             corrected("1000") + "message counted on 12/15/26\nanswer\nexpect NM empty\n" +
                             corrected("100") + "expect NM empty\n",
                         "IRIS"),
            "");
}

// It is counted again five days later. What the bill has brought late goes at what the first count had made
// it cost, and on the day of that, or the year's end would have it twice. What is really gone is missed on
// the day on which that was found, at what the lot costs.
TEST_F(seed_buyer, has_seed_only_once_that_is_counted_again_on_another_day) {
  const auto counted = [](const char* day, const char* quantity, const char* found) {
    return std::string("today ") + day + "\nopen LOT\nenter ALF301.K1\nclick Stock\ngo COUNTED\nenter " +
           quantity + "\npress F11\nexpect @ = " + found + "\npress F9\n";
  };
  const auto worth = [](const char* cents) {
    return std::string("open LOTCOST\nenter ALF301.K1\nexpect ALL = ") + cents + "\npress F9\n";
  };
  EXPECT_EQ(company.play(without_standard_cost + "pass counted on\ntoday 12052026\n" +
                             bought("K-1", 100, 1.60) + counted("12122026", "1100", "Found 1000 L more") +
                             "open VB\nenter BASIN | K-2\ngo DT\nenter 12102026\ngo QO:1\nenter 1000 | "
                             "ALF301.K1\ngo UP:1\nenter 2.00\npress F10\nexpect NM empty\npress F9\n" +
                             counted("12172026", "1100", "Found 1000 L less") + worth("2160.00") +
                             counted("12182026", "1089", "Found 11 L less") + worth("2138.40") +
                             "open LOTCOST\nenter ALF301.K1\nexpect DAY:4 = 12122026\nexpect QU:4 = -1000\n"
                             "expect DAY:5 = 12182026\nexpect QU:5 = -11\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// A sale and a bill of 30 pounds each are typed late. One count misses what the other finds, and in the end
// nothing was: the account for balance offsets is what it had been.
TEST_F(seed_buyer, forgets_what_two_counts_have_missed_and_found_before_their_documents_came) {
  const auto counted = [](const char* day, const char* quantity) {
    return std::string("today ") + day + "\nopen LOT\nenter ALF301.K1\nclick Stock\ngo COUNTED\nenter " +
           quantity + "\npress F11\nexpect ONHAND = " + quantity + ".0000\npress F9\n";
  };
  const std::string offset = "open GL\nenter 3020\nexpect BALANCE = -1,052,432.00\npress F9\n";
  EXPECT_EQ(company.play(without_standard_cost + offset + "pass counted on\ntoday 12092026\n" +
                             bought("K-1", 1000, 2.00) + counted("12102026", "970") + "today 12122026\n" +
                             bought("K-2", 100, 9.00) + counted("12142026", "1100") +
                             "open NV\nenter OTTO\ngo DT\nenter 12092026\ngo QO:1\nenter 30 | ALF301.K1\n"
                             "press F10\nexpect NA empty\npress F9\nopen VB\nenter BASIN | K-3\ngo DT\n"
                             "enter 12132026\ngo QO:1\nenter 30 | ALF301.K1\ngo UP:1\nenter 2.00\n" +
                             filed + "press F9\n" + counted("12172026", "1100") + offset,
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Seed comes on the afternoon after a count. It doesn't explain what is missing weeks later, however much
// that is.
TEST_F(seed_buyer, keeps_a_count_as_it_was_when_seed_that_came_afterwards_gets_lost) {
  const auto counted = [](const char* day, const char* quantity) {
    return std::string("today ") + day + "\nopen LOT\nenter ALF301.K1\nclick Stock\ngo COUNTED\nenter " +
           quantity + "\npress F11\nexpect ONHAND = " + quantity + ".0000\npress F9\n";
  };
  EXPECT_EQ(
      company.play(without_standard_cost + "pass counted on\ntoday 12012026\n" + bought("K-1", 100, 2.00) +
                       counted("12022026", "1100") + bought("K-2", 50, 2.00) + counted("12202026", "1110") +
                       counted("12212026", "1060") +
                       "open LOTCOST\nenter ALF301.K1\nexpect QU:3 = 1000\nexpect DAY:4 = 12202026\n"
                       "expect QU:4 = -40\nexpect QU:5 = -50\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// A bill for freight explains so much of what the lot was said to cost, and no more when it is voided and
// taken up again.
TEST_F(seed_buyer, knows_a_cost_that_was_told_before_its_bill) {
  const std::string bill = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n",
                    lot = "open LOTCOST\nenter CLV12.C3\n",
                    as_told = lot + "expect ALL = 15300.00\npress F9\n" + cost_variance("-606.50");
  EXPECT_EQ(company.play(
                lot + "press F6\nmessage What does it cost\nanswer 2.00\nexpect ALL = 15300.00\npress F9\n" +
                    "open VB\nenter BASIN | X-2 | 1 | CLV12.C3\nclick Costs\ngo LC:1\nenter 7,B\n"
                    "click Invoice\ngo AM:1\nenter 1000.00\n" +
                    filed + "press F9\n" + as_told + bill + undone("V") + "press F9\n" + bill + undone("U") +
                    "press F9\n" + as_told,
                "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

}
