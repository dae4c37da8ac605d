// Seed that was sold before it came, or in a month that is closed by now.
#include <cstring>
#include "bookkit/bookkit.h"
#include "grkit/lot_moves.h"
#include "seed_buyer.h"

namespace {

// Of 100 pounds 40 were sold, and 60 cleaned, before the price was mended from 2.00 to 4.00.
struct buyer_of_used_up_seed : seed_buyer {
  const std::string used_up =
      without_standard_cost + "pass Quantity on Hand\npass below cost\n" + bought("K-1", 100, 2.00) +
      "open PROCESS\ngo PR\nenter 1\ngo IF:1\nenter ALF301.K1 | 60\ngo IT:1\nenter ALF301.K2 | 60\n"
      "press F10\nexpect DE empty\npress F9\nopen NV\nenter RUSK\ngo QO:1\nenter 40 | ALF301.K1\n"
      "press F10\nexpect NA empty\npress F9\n";
  const std::string mended = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 4.00\n";
};

// What comes into the lot afterwards costs its own price.
TEST_F(buyer_of_used_up_seed, leaves_nothing_in_its_lot_for_seed_that_comes_afterwards) {
  EXPECT_EQ(
      company.play(used_up + mended + filed + "press F9\n" + cost_variance("") +
                       "open LOTCOST\nenter K2\nexpect ALL = 240.00\ngo LOT\nenter ALF301.K1\n"
                       "expect ALL empty\nexpect WORTH:2 = -160.00\npress F9\n" +
                       bought("K-2", 100, 2.00) + "open LOTCOST\nenter ALF301.K1\nexpect ALL = 200.00\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// What the sale has cost too little is no stock any more.
TEST_F(buyer_of_used_up_seed, has_its_lot_keep_only_what_a_sheet_that_is_being_edited_will_take_along) {
  EXPECT_EQ(
      company.play(used_up + "open PROCESS\ngo PN\nenter P501\nexpect @ = Select:\ngo DE\nenter Mine\n" +
                       mended +
                       "press F10\nmessage ALF301.K1 was used at its former cost\nanswer\n"
                       "expect NM empty\npress F9\npress F10\nexpect DE empty\npress F9\n" +
                       cost_variance("80.00") +
                       "open LOTCOST\nenter ALF301.K1\nexpect ALL = 120.00\npress F7\n"
                       "message Sheet P501\nanswer Y\nexpect ALL empty\npress F9\n" +
                       cost_variance(""),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Lot K2 has 40 pounds fewer than it needs, and 50 or 70 come; or a sheet has filled it, and all is sold. A
// pound costs 2.00, and after a correction 2.50.
TEST_F(seed_buyer, has_seed_that_was_sold_before_it_came_cost_what_it_should_whatever_is_put_right) {
  const auto sold = [](const char* pounds, const char* cost) {
    return std::string("open NV\nenter RUSK\ngo QO:1\nenter ") + pounds + " | ALF301.K2\n" +
           (*cost ? std::string("click Costs\ngo UC:1\nenter ") + cost + "\n" : "") +
           "press F10\nexpect NA empty\npress F9\n";
  };
  const std::string
      made =
          "open PROCESS\ngo PR\nenter 1\ngo IF:1\nenter ALF301.K1 | 50\ngo IT:1\nenter ALF301.K2 | 50\n"
          "press F10\nexpect DE empty\npress F9\n",
      bill = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n",
      repriced = bill + "go UP:1\nenter 2.50\n" + filed +
                 "press F9\nopen LOTCOST\nenter ALF301.K1\npress F7\nmessage Sheet P501\nanswer Y\n"
                 "expect ALL = 125.00\npress F9\n";
  const struct {
    std::string steps;
    const char* worth;
  } cases[] = {{sold("40", "2.10") + "open VB\nenter BASIN | K-1 | 50 | ALF301.K2\ngo UP:1\nenter 2.00\n" +
                    filed + "press F9\n" + bill + "go QO:1\nenter 70\n" + filed + "press F9\n",
                "= 60.00"},
               {sold("100", "") +
                    "open VB\nenter BASIN | K-1 | 10 | ALF301.K2\ngo UP:1\nenter 2.00\ngo QO:2\n"
                    "enter 10 | ALF301.K2\ngo UP:2\nenter 3.00\n" +
                    filed + "press F9\n" + bill + "go QO:1\nenter 150\n" + filed + "press F9\n",
                "= 130.00"},
               {bought("K-1", 100, 2.00) + sold("40", "") + made + repriced, "= 25.00"},
               {bought("K-1", 100, 2.00) + made + sold("50", "2.10") + repriced, "empty"}};
  for (const auto& c : cases) {
    sample_company own{"seed"};
    own.before_sign_on = company.before_sign_on;
    EXPECT_EQ(
        own.play("pass Quantity on Hand\npass at its former cost\npass below cost\n" + without_standard_cost +
                     "open LOT\nenter K2 | ALF301\npress F10\n" + "expect @ = Filed. Add:\npress F9\n" +
                     c.steps + "open LOTCOST\nenter ALF301.K2\nexpect ALL " + c.worth + "\n",
                 "IRIS"),
        "");
    EXPECT_EQ(own.check(), "");
  }
}

// 100 pounds at 2.15 were sold, and 1060 that hadn't come yet: those cost 2.15, too. That is also the cost
// that the lot is told for the next ones.
TEST_F(seed_buyer, sells_seed_that_is_costed_by_the_thousand_at_its_cost_also_when_it_is_oversold) {
  const auto sold = [](const char* pounds) {
    return std::string("open NV\nenter RUSK\ngo QO:1\nenter ") + pounds +
           " | ALF301.K1\npress F10\nexpect NA empty\npress F9\n";
  };
  const std::string costs = "open LOTCOST\nenter ALF301.K1\n";
  EXPECT_EQ(company.play("pass Quantity on Hand\npass at its former cost\n" + without_standard_cost +
                             "open LOT\nenter K1 | ALF301\ngo COSTUNIT\nenter M\npress F10\n"
                             "expect @ = Filed. Add:\npress F9\n" +
                             bought("K-1", 100, 2.15) + sold("160") + sold("1000") + costs +
                             "expect ALL = -2279.00\npress F9\n" + bought("K-2", 2060, 1.00) + costs +
                             "press F6\nmessage What does it cost\nanswer 2.15\nexpect ALL = 2150.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Oversold, the lot goes on costing what was sold of it.
TEST_F(seed_buyer, costs_what_it_did_when_the_only_purchase_of_an_oversold_lot_is_voided_and_comes_back) {
  EXPECT_EQ(company.play(without_standard_cost + "pass Quantity on Hand\npass its former cost\n" +
                             bought("K-1", 100, 2.00) +
                             "open NV\nenter RUSK\ngo QO:1\nenter 110 | ALF301.K1\npress F10\n"
                             "expect NA empty\npress F9\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\n" +
                             undone("V") + "go VB\nenter 6001\nexpect @ = Select:\n" + undone("U") +
                             "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect NOW = 2.0000\n",
                         "IRIS"),
            "");
}

// 150 pounds go back for 3.00 each, out of 100 that have cost 2.00. What the vendor pays tells nothing of
// that, nor does what he sends afterwards: the lot is still oversold.
TEST_F(seed_buyer, leaves_an_oversold_lot_its_cost_when_a_voided_purchase_comes_back) {
  const std::string find = "open VB\ngo VB\nenter 6003\nexpect @ = Select:\n",
                    costs = "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect NOW = 2.0000\npress F9\n";
  EXPECT_EQ(company.play(without_standard_cost + "pass Quantity on Hand\npass its former cost\n" +
                             bought("K-1", 100, 2.00) + bought("K-2", -150, 3.00) + bought("K-3", 20, 3.00) +
                             costs + find + undone("V") + costs + find + undone("U") + costs,
                         "IRIS"),
            "");
}

// Its cost is told for what is still there.
TEST_F(seed_buyer, leaves_alone_what_was_sold_before_the_lot_was_corrected) {
  const std::string
      sale = "open NV\nenter RUSK\ngo QO:1\nenter 100 | CLV12.C3\npress F10\nexpect NA empty\npress F9\n",
      costs = "open LOTCOST\nenter CLV12.C3\n";
  EXPECT_EQ(
      company.play("pass Prebuy\n" + sale + costs +
                       "press F6\nmessage What does it cost\nanswer 2.50\nexpect NOW = 2.5000\npress F9\n" +
                       sale + costs + "press F7\nmessage All that was taken\nanswer\nexpect NOW = 2.5000\n",
                   "IRIS"),
      "");
}

// 100 pounds at 2.00, 50 sold, 100 at 3.00 and 50 sold on one day, but filed months apart. The second sale
// costs what both purchases did, also when that was 2.40.
TEST_F(seed_buyer, knows_which_sale_of_a_day_came_before_a_dearer_purchase) {
  const std::string
      sale = "open NV\nenter RUSK\ngo QO:1\nenter 50 | ALF301.K1\npress F10\nexpect NA empty\npress F9\n",
      costs = "open LOTCOST\nenter ALF301.K1\npress F7\n",
      all_right = costs + "message All that was taken\nanswer\n";
  EXPECT_EQ(company.play(without_standard_cost + bought("K-1", 100, 2.00) + sale, "IRIS"), "");
  const int db = company.open();
  std::vector<mlDMA> of_others;
  while (of_others.size() < 21000) {
    record_ptr journal(rcalc(db, dadfil(db, tj::table)));
    put_fixed_int(journal.get(), tj::fixed::flags, tj::flags::voided);
    of_others.push_back(rcwrtd(db, journal));
  }
  company.close();
  EXPECT_EQ(
      company.play("pass Prebuy\n" + bought("K-2", 100, 3.00) + sale + all_right +
                       "expect ALL = 266.67\npress F9\n" +
                       "open VB\ngo VB\nenter 6002\nexpect @ = Select:\ngo UP:1\nenter 2.40\npress F10\n"
                       "message ALF301.K1 was used at its former cost\nanswer\nexpect NM empty\npress F9\n" +
                       costs + "message Invoice 1002\nanswer Y\nexpect ALL = 226.67\npress F9\n" + all_right,
                   "IRIS"),
      "");
  company.open();
  for (const mlDMA at : of_others) {
    record_ptr journal(rcredl(db, at));
    rcdel(db, journal);
  }
  company.close();
  EXPECT_EQ(company.check(), "");
}

// 200 pounds at 1.80 were sold first. Then come 700 at that, and 600 for 2050.00 on the same day.
TEST_F(seed_buyer, has_seed_that_came_first_cost_what_it_did_also_when_its_lot_was_oversold) {
  const auto made = [](const char* how) {
    return std::string("open PROCESS\ngo PR\nenter ") + how + "\n" + "press F10\nexpect DE empty\npress F9\n";
  };
  EXPECT_EQ(company.play("pass Quantity on Hand\npass below cost\n" + without_standard_cost +
                             "open NV\nenter RUSK\ngo QO:1\nenter 200 | ALF301.A20\ngo UM:1\nenter L\n"
                             "press F10\nexpect NA empty\npress F9\n" +
                             made("1\ngo IF:1\nenter ALF301.A25 | 800\ngo IT:1\nenter ALF301.A20 | 700") +
                             made("1,K\ngo IF:1\nenter ALF301.A26 | 1000\ngo IT:1\nenter ALF301.A20 | 600") +
                             "open LOTCOST\nenter ALF301.A20\nexpect ALL = 2950.00\npress F7\n"
                             "message Invoice\nanswer Y\nexpect ALL = 2800.77\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 100 of 1000 pounds were sold at a cost of 0.50, which made the others dearer. They were another lot's.
TEST_F(seed_buyer, tells_that_a_sale_follows_one_at_a_typed_cost_before) {
  EXPECT_EQ(
      company.play(without_standard_cost + bought("K-1", 1000, 2.00) +
                       "open NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.K1\nclick Costs\ngo UC:1\n"
                       "enter 0.50\npress F10\nexpect NA empty\nenter OTTO\ngo QO:1\n"
                       "enter 90 | ALF301.K1\npress F10\nexpect NA empty\ngo NV\nenter 1001\n"
                       "expect @ = Select:\ngo IN:1\nenter ALF301.A26\npress F10\n"
                       "message ALF301.K1 was used at its former cost\nanswer\nexpect NA empty\npress F9\n"
                       "open LOTCOST\nenter ALF301.K1\nexpect ALL = 1805.00\npress F7\n"
                       "message Invoice 1002\nanswer Y\nexpect ALL = 1820.00\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 100 pounds were sold out of another lot. Nothing had come into their own then, so they leave that for
// nothing until they follow.
TEST_F(seed_buyer, tells_that_a_sale_follows_its_right_lot_that_was_filled_later) {
  EXPECT_EQ(company.play(without_standard_cost +
                             "open NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.A26\n"
                             "press F10\nexpect NA empty\npress F9\n" +
                             bought("K-1", 1000, 2.00) +
                             "open NV\ngo NV\nenter 1001\nexpect @ = Select:\ngo IN:1\nenter ALF301.K1\n"
                             "press F10\nmessage ALF301.K1 was used at its former cost\nanswer\n"
                             "expect NA empty\npress F9\nopen LOTCOST\nenter ALF301.K1\npress F7\n"
                             "message Invoice 1001\nanswer Y\nexpect ALL = 1800.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 300 pounds were sold before dearer seed came, and 100 after that. It turns out that they were 600, and then
// that nobody has bought them.
TEST_F(seed_buyer, tells_that_a_sale_follows_one_that_was_mistyped_before_dearer_seed_came) {
  const auto sold = [](const char* pounds) {
    return std::string("open NV\nenter RUSK\ngo QO:1\nenter ") + pounds +
           " | ALF301.K1\npress F10\nexpect NA empty\npress F9\n";
  };
  const std::string told = "message ALF301.K1 was used at its former cost\nanswer\n",
                    first = "open NV\ngo NV\nenter 1001\nexpect @ = Select:\n";
  EXPECT_EQ(company.play(without_standard_cost + bought("K-1", 1000, 2.00) + sold("300") +
                             bought("K-2", 1000, 3.00) + sold("100") + first +
                             "go QO:1\nenter 600\npress F10\n" + told +
                             "expect NA empty\npress F9\nopen LOTCOST\nenter ALF301.K1\npress F7\n"
                             "message Invoice 1002\nanswer Y\nexpect ALL = 3528.57\npress F9\n" +
                             first + "press F8\nmessage or delete\nanswer V\n" + told + "expect @ = Add:\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// So it is when they were cleaned.
TEST_F(seed_buyer, tells_that_a_sale_follows_a_sheet_that_was_mistyped_before_dearer_seed_came) {
  EXPECT_EQ(company.play(without_standard_cost + bought("K-1", 1000, 2.00) +
                             "open PROCESS\ngo PR\nenter 1\ngo IF:1\nenter ALF301.K1 | 300\ngo IT:1\n"
                             "enter ALF301.K2 | 250\npress F10\nexpect DE empty\npress F9\n" +
                             bought("K-2", 1000, 3.00) +
                             "open NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.K1\npress F10\n"
                             "expect NA empty\npress F9\nopen PROCESS\ngo PN\nenter P501\n"
                             "expect @ = Select:\ngo QF:1\nenter 600\npress F10\n"
                             "message ALF301.K1 was used at its former cost\nanswer\nexpect DE empty\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// It was sold before anybody knew what it costs. What Otto buys costs 5030.
TEST_F(seed_buyer, charges_a_late_cost_to_the_department_that_has_sold_the_seed) {
  ASSERT_TRUE(put_setting(company.open(), "DEFAULT CENTRE", ".10"));
  EXPECT_EQ(company.play(
                without_standard_cost + "pass at its former cost\n" + bought("K-1", 100, 0) +
                    "open NV\nenter OTTO\ngo QO:1\nenter 10 | ALF301.K1\npress F10\nexpect NA empty\n"
                    "enter RUSK\ngo QO:1\nenter 20 | ALF301.K1\nclick Details\ngo DP\nenter .20\n"
                    "press F10\nexpect NA empty\npress F9\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\n"
                    "go UP:1\nenter 2.00\n" +
                    filed +
                    "press F9\nopen LOTCOST\nenter ALF301.K1\npress F7\nmessage Correct them\nanswer Y\n"
                    "press F9\nopen GL\nenter 5030\nexpect BALANCE = 20.00\npress F9\n",
                "IRIS"),
            "");
  EXPECT_EQ(centres_of("5020"), std::set<std::string>{".20"});
  EXPECT_EQ(company.check(), "");
}

// 50 were sold, not 1000: nothing of what came for 2.00 was sold before, and no sale has to follow.
TEST_F(seed_buyer, has_no_late_cost_where_the_sale_was_a_slip) {
  const std::string sale = "open NV\n", sold = "press F10\nexpect NA empty\npress F9\n",
                    worth = "open LOTCOST\nenter ALF301.K1\nexpect ALL = ";
  EXPECT_EQ(
      company.play(without_standard_cost + "pass is below cost\npass negative\npass at its former cost\n" +
                       bought("K-1", 100, 1.60) + sale + "enter RUSK\ngo QO:1\nenter 1000 | ALF301.K1\n" +
                       sold + bought("K-2", 500, 2.00) + worth + "-640.00\npress F9\n" + sale +
                       "go NV\nenter 1001\nexpect @ = Select:\ngo QO:1\nenter 50\n" + sold + worth +
                       "1080.00\npress F9\n" + "open GL\nenter 5300\nexpect BALANCE empty\npress F9\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

struct buyer_of_a_closed_month : seed_buyer {
  static std::string day(int ago) {
    char text[12];
    return std::string("go DT\nenter ") +
           date_day_to_mmddyyyy(static_cast<std::uint16_t>(today() - ago), text) + "\n";
  }
  static std::string sold(int pounds, int ago) {
    return "open NV\nenter RUSK\n" + day(ago) + "go QO:1\nenter " + std::to_string(pounds) +
           " | ALF301.K1\npress F10\nexpect NA empty\npress F9\n";
  }
  static std::string first_bought(int pounds, const char* price) {
    return "open VB\nenter BASIN | K-1 | " + std::to_string(pounds) + " | ALF301.K1\ngo UP:1\nenter " +
           price + "\n" + day(60) + filed + "press F9\n";
  }
  void close_month(const char* refuses_others = "Y") {
    ASSERT_TRUE(set_period(company.open(), static_cast<std::uint16_t>(today() - 30), 0));
    ASSERT_TRUE(sign_on("IRIS", "secret") && put_setting(current_database(), "LOCK PERIOD", refuses_others));
    sign_off();
    company.close();
  }
};

// Of two sales the first lies in a closed month. What it has cost too little is a variance, so the second one
// costs what was paid: also where the month's documents may still be changed, but what follows isn't asked.
TEST_F(buyer_of_a_closed_month, tells_what_keeps_its_cost) {
  EXPECT_EQ(company.play(without_standard_cost + first_bought(1000, "2.00") + sold(100, 50) + sold(100, 0) +
                             "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 2.20\n"
                             "press F10\nmessage ALF301.K1 was used at its former cost\nanswer\n"
                             "expect NM empty\n",
                         "IRIS"),
            "");
  close_month("N");
  const std::string kept = "message Outside current period, these keep their cost:\n";
  EXPECT_EQ(
      company.play("open LOTCOST\nenter ALF301.K1\npress F7\n" + kept +
                       "answer Y\nexpect WORTH:2 = -200.00\nexpect WORTH:3 = -220.00\npress F7\n" + kept +
                       "answer\ngo DOC:1\npress F5\nmessage What does it cost\nanswer 2.30\n"
                       "message outside current period - change its cost anyway\nanswer N\n"
                       "expect WORTH:1 = 2200.00\npress F9\n" +
                       cost_variance("20.00"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 70 of 1000 pounds were missing then, after somebody had counted 50 too many. They have cost 14.00 more by
// now, and the others 2.20, until the next count finds them.
TEST_F(buyer_of_a_closed_month, makes_nothing_dearer_by_seed_that_was_missing_then) {
  const auto counted = [](const char* pounds, const std::string& on = "") {
    return std::string("open LOT\nenter ALF301.K1\nclick Stock\ngo COUNTED\nenter ") + pounds + "\n" + on +
           "press F11\npress F9\n";
  };
  const auto followed = [](const char* worth) {
    return std::string("open LOTCOST\nenter ALF301.K1\npress F7\nmessage keep their cost\nanswer\n") +
           "expect ALL = " + worth + "\npress F9\n";
  };
  const auto then = [](int ago) { return "go COUNTDAY\n" + day(ago).substr(std::strlen("go DT\n")); };
  EXPECT_EQ(
      company.play(without_standard_cost + "pass at its former cost\npass counted on\n" +
                       first_bought(1000, "2.00") + counted("1050", then(45)) + counted("930", then(40)) +
                       "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 2.20\n" + filed,
                   "IRIS"),
      "");
  close_month();
  EXPECT_EQ(company.play(followed("2046.00") + followed("2046.00") + cost_variance("14.00") +
                             counted("1000") + cost_variance("") + followed("2200.00") + cost_variance(""),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// What came back in the closed month, or for nothing, keeps its 2.00, too. The rest costs what it should, and
// leaves nothing: 20.00 less a variance of 108.00.
TEST_F(buyer_of_a_closed_month, leaves_an_empty_lot_worth_nothing_when_seed_had_come_back_then) {
  EXPECT_EQ(
      company.play(without_standard_cost + "pass at its former cost\npass below cost\n" +
                       first_bought(1000, "2.00") + sold(100, 50) + "open ARMEMO\nenter RUSK\n" + day(45) +
                       "go QO:1\nenter -40 | ALF301.K1\npress F10\nexpect NA empty\npress F9\n" +
                       "open VB\nenter BASIN | K-2 | 500 | ALF301.K1\ngo UP:1\nenter 1.00\n" + day(44) +
                       "click Costs\ngo LC:1\nenter V\n" + filed + "press F9\nopen VB\ngo VB\nenter 6001\n" +
                       "expect @ = Select:\ngo UP:1\nenter 2.20\n" + filed,
                   "IRIS"),
      "");
  close_month();
  const std::string follow = "open LOTCOST\nenter ALF301.K1\npress F7\nmessage keep their cost\nanswer";
  EXPECT_EQ(company.play("pass Prebuy\npass below cost\n" + follow + " Y\nexpect ALL = 3168.00\npress F9\n" +
                             sold(1440, 0) + follow + "\nexpect ALL empty\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 20 of the pounds that were sold then came later, and dearer. No other sale can make up for that.
TEST_F(buyer_of_a_closed_month, keeps_the_late_cost_of_what_was_sold_then) {
  EXPECT_EQ(company.play(without_standard_cost + "pass at its former cost\npass below cost\n" +
                             first_bought(10, "3.00") + sold(30, 50) + bought("K-2", 100, 4.00) +
                             cost_variance("20.00") + sold(40, 0) +
                             "open VB\ngo VB\nenter 6002\nexpect @ = Select:\ngo UP:1\nenter 3.50\n" + filed +
                             "press F9\n" + cost_variance("10.00"),
                         "IRIS"),
            "");
  close_month();
  // 30.00 and 350.00 were paid. 110 pounds came for that.
  EXPECT_EQ(company.play("open LOTCOST\nenter ALF301.K1\npress F7\nmessage keep their cost\nanswer Y\n"
                         "expect ALL = 138.18\npress F7\nmessage keep their cost\nanswer\npress F9\n" +
                             cost_variance("13.64"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// What is sold of a lot before it came costs what the last pound did. When it comes, the rest of the lot
// costs what was paid, and the sale what it has cost more or less: as a variance, until the sale is corrected
// itself.
TEST_F(seed_buyer, pays_for_seed_that_was_sold_before_it_came) {
  const std::string purchase = "open VB\ngo VB\nenter 6002\nexpect @ = Select:\n",
                    costs = "open LOTCOST\nenter ALF301.K1\n";
  EXPECT_EQ(
      company.play(
          without_standard_cost + bought("K-1", 10, 1.00) +
              "open NV\nenter RUSK\ngo QO:1\nenter 110 | ALF301.K1\npress F10\nexpect NA empty\npress F9\n" +
              "open VB\nenter BASIN | K-2 | 110 | ALF301.K1\ngo UP:1\nenter 0.95\npress F10\n"
              "message at its former cost\nanswer\nexpect NM empty\npress F9\npass at its former cost\n"
              "pass than has come\n" +
              costs + "expect ALL = 9.50\npress F9\n" + cost_variance("-5.00") + purchase +
              "go UP:1\nenter 1.05\npress F10\nexpect NM empty\npress F9\n" + cost_variance("5.00") +
              purchase + undone("V") + "press F9\n" + costs + "expect ALL = -100.00\npress F9\n" + purchase +
              undone("U") + "press F9\n" + costs +
              "expect ALL = 10.50\nexpect COST:1 = 1.0500\ngo DOC:1\npress F5\nmessage What does it cost\n"
              "answer 1.10\nmessage Change\nanswer Y\nexpect ALL = 11.00\ngo DOC:3\npress F5\n"
              "message What does it cost\nanswer 1.10\nmessage Change\nanswer Y\nexpect ALL = 10.00\npress "
              "F9\n" +
              cost_variance(""),
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 20 pounds were 1.00 too cheap when they were sold, until the first price was corrected: all has cost
// 250.00, a fifth of it lies there.
TEST_F(seed_buyer, leaves_no_late_cost_when_sales_follow_a_lower_price) {
  EXPECT_EQ(
      company.play(
          without_standard_cost + "pass at its former cost\n" + bought("K-1", 100, 2.00) +
              "open NV\nenter RUSK\ngo QO:1\nenter 120 | ALF301.K1\npress F10\nexpect NA empty\npress F9\n" +
              bought("K-2", 50, 3.00) + cost_variance("20.00") +
              "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 1.00\n" + filed +
              "press F9\nopen LOTCOST\nenter ALF301.K1\npress F7\nmessage Correct them\nanswer Y\n"
              "expect ALL = 50.00\npress F9\n" +
              cost_variance(""),
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

}
