// What seed has cost, and who follows when that turns out to have been something else.
#include <cstring>
#include "bookkit/bookkit.h"
#include "grkit/lot_moves.h"
#include "seed_buyer.h"
#include "tables/lot.h"
#include "tables/seed_invoice.h"

namespace {

// Of 1000 pounds 100 are sold before the vendor mends his price. Purchase, sale and lot are corrected in any
// order, and the lot is worth what the accounts say; also when all is voided.
TEST_F(seed_buyer, keeps_a_lot_at_the_worth_that_its_corrected_lines_have_posted) {
  const std::string told = "press F5\nmessage What does it cost\nanswer 2.50\nmessage Change\nanswer Y\n",
                    purchase = "go DOC:1\n" + told, sale = "go DOC:2\n" + told,
                    lot = "press F6\nmessage What does it cost\nanswer 2.50\nexpect NOW = 2.5000\n";
  int made = 0;
  for (const std::string& order : {purchase + sale + lot, lot + purchase + sale, sale + lot + purchase}) {
    const std::string number = std::to_string(++made);
    EXPECT_EQ(company.play("pass Prebuy\npass this season\npass add it now | Y\nopen VB\nenter BASIN | K-" +
                               number + " | 1000 | ALF301.K" + number + "\ngo UP:1\nenter 2.00\n" + filed +
                               "press F9\nopen NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.K" + number +
                               "\npress F10\nexpect NA empty\npress F9\nopen LOTCOST\nenter ALF301.K" +
                               number + "\n" + order + "expect ALL = 2250.00\n",
                           "IRIS"),
              "");
    EXPECT_EQ(company.check(), "");
  }
  EXPECT_EQ(company.play("open VB\ngo VB\nenter 6001\nexpect @ = Select:\n" + undone("V") +
                             "press F9\nopen NV\ngo NV\nenter 1001\nexpect @ = Select:\n" + undone("V") +
                             "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL empty\npress F9\n" +
                             cost_variance(""),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 1000 pounds are cleaned into 900, of which 300 are sold, 450 blended and 100 missing, before the vendor
// mends his price from 2.00 to 2.20. All but the last 50 pounds, 122.22, has gone on, to the cent. Seed that
// is sold as it came out of a lot that was only bagged follows by its own weight.
TEST_F(seed_buyer, has_all_that_was_made_or_sold_follow_a_corrected_price) {
  const auto worth = [](const char* lot, const char* sum) {
    return std::string("go LOT\nenter ") + lot + "\nexpect ALL " + sum + "\n";
  };
  const std::string all_follow = worth("ALF301.K2", "= 122.22") + worth("PLOT1.T1", "= 1905.50") +
                                 worth("ALF301.K1", "empty") + worth("ALF301.K4", "= 176.00") +
                                 worth("ALF301.K3", "empty") + "press F9\n";
  EXPECT_EQ(
      company.play(
          "pass Prebuy\npass this season\npass add it now | Y\npass Quantity on Hand\n"
          "open INVENTORY\nenter ALF301\nclick Details\ngo STDCOST\npress Delete Enter F10\npress F9\n"
          "open VB\nenter BASIN | K-1 | 1000 | ALF301.K1\ngo QO:2\nenter 100 | ALF301.K3\ngo UP:1\nenter "
          "2.00\n"
          "go UP:2\nenter 2.00\n" +
              filed +
              "press F9\nopen PROCESS\ngo PR\nenter 1,K\ngo IF:1\nenter ALF301.K1 | 1000\ngo IT:1\n"
              "enter ALF301.K2 | 900\npress F10\nexpect DE empty\ngo PR\nenter 1\ngo IF:1\n"
              "enter ALF301.K3 | 100\ngo IT:1\nenter ALF301.K4 | 80\npress F10\nexpect DE empty\npress F9\n"
              "open BLEND\ngo IF:1\nenter ALF301.K2 | 450 | CLV12.C3 | 450\ngo IT:1\nenter PLOT1.T1\n"
              "press F10\nexpect DE empty\npress F9\nopen NV\nenter RUSK\ngo QO:1\nenter 300 | ALF301.K2\n"
              "press F10\nexpect NA empty\npress F9\nopen LOT\nenter ALF301.K2\nclick Stock\ngo COUNTED\n"
              "enter 50\npress F11\nexpect @ = Found less:\npress F9\n"
              "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 2.20\ngo UP:2\nenter 2.20\n" +
              filed + "press F9\nopen LOTCOST\n" + all_follow,
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
  EXPECT_EQ(company.play("open PROCESS\ngo PN\nenter P501\nexpect XT:1 = 2200.00\ngo DE\nenter Cleaned\n"
                         "press F10\nexpect DE empty\npress F9\nopen LOTCOST\n" +
                             all_follow,
                         "IRIS"),
            "");
}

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

// 0.0102 for a thousand seeds would be 2.1420 a pound.
TEST_F(seed_buyer, sells_all_of_a_lot_at_what_it_has_cost) {
  EXPECT_EQ(
      company.play(without_standard_cost +
                       "pass Quantity on Hand\nopen LOT\nenter K1 | ALF301\n"
                       "go COSTUNIT\nenter M\npress F10\nexpect @ = Filed. Add:\n"
                       "press F9\n" +
                       bought("K-1", 100, 2.15) +
                       "open NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.K1\npress F10\nexpect NA empty\n"
                       "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL empty\n",
                   "IRIS"),
      "");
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

// The lot was used up, and said to cost 3.00. What then came by mistake was another lot's.
TEST_F(seed_buyer, keeps_the_cost_that_was_typed_for_an_emptied_lot_when_seed_came_by_mistake) {
  EXPECT_EQ(
      company.play(without_standard_cost + "pass Quantity on Hand\n" + bought("K-1", 100, 2.00) +
                       "open NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.K1\npress F10\nexpect NA empty\n"
                       "press F9\nopen LOT\nenter ALF301.K1\ngo COST\nenter 3.00\npress F10\npress F9\n" +
                       bought("K-2", 50, 9.00) + bought("K-3", 50, 8.00) +
                       "open VB\ngo VB\nenter 6002\nexpect @ = Select:\n" + undone("V") +
                       "go VB\nenter 6003\nexpect @ = Select:\n" + undone("D") + "press F9\n" +
                       lot_costs("ALF301.K1", "3.0000"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 50 pounds were sold out of 100 at 2.00 and 100 at 9.00. The dear ones turn out to be another lot's, then
// never to have come, and then to be there after all. Oversold, the lot goes on costing what was sold of it.
TEST_F(seed_buyer, tells_of_sales_when_seed_that_lay_there_was_never_in_the_lot) {
  const std::string find = "open VB\ngo VB\nenter 6002\nexpect @ = Select:\n",
                    told = "message ALF301.K1 was used at its former cost\nanswer\n", done = "press F9\n";
  const auto undone_and_told = [&](const char* letter) {
    return "press F8\nmessage or delete\nanswer " + std::string(letter) + "\n" + told + "expect @ = Add:\n";
  };
  const auto followed = [](const char* worth) {
    return std::string(
               "open LOTCOST\nenter ALF301.K1\npress F7\nmessage Invoice 1001\nanswer Y\nexpect ALL = ") +
           worth + "\npress F9\n";
  };
  const auto sold = [](const char* pounds) {
    return std::string("open NV\nenter RUSK\ngo QO:1\nenter ") + pounds +
           " | ALF301.K1\npress F10\nexpect NA empty\npress F9\n";
  };
  EXPECT_EQ(
      company.play(without_standard_cost + "pass Quantity on Hand\npass is below cost\n" +
                       bought("K-1", 100, 2.00) + bought("K-2", 100, 9.00) + sold("50") + find +
                       "go IN:1\nenter ALF301.A27\ngo UP:1\nenter 9.00\npress F10\n" + told +
                       "expect NM empty\n" + done + followed("100.00") + find +
                       "go IN:1\nenter ALF301.K1\ngo UP:1\nenter 9.00\npress F10\n" + told +
                       "expect NM empty\n" + done + followed("825.00") + find + undone_and_told("V") + done +
                       followed("100.00") + find + undone_and_told("U") + done + followed("825.00"),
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

// The first of two sheets that fill a lot is corrected when the other's seed lies there, too.
TEST_F(seed_buyer, has_a_corrected_sheet_follow_its_own_seed) {
  const auto cleaned = [](const char* from, int pounds, int clean) {
    return "open PROCESS\ngo PR\nenter 1\ngo IF:1\nenter ALF301." + std::string(from) + " | " +
           std::to_string(pounds) + "\ngo IT:1\nenter ALF301.K2 | " + std::to_string(clean) +
           "\npress F10\nexpect DE empty\n";
  };
  EXPECT_EQ(company.play(without_standard_cost + "pass Quantity on Hand\npass at its former cost\n" +
                             bought("K-1", 100, 2.00) + cleaned("K1", 100, 90) + cleaned("A26", 50, 50) +
                             "go PN\nenter P501\nexpect @ = Select:\ngo QT:1\nenter 80\npress F10\n"
                             "expect DE empty\npress F9\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\n"
                             "go UP:1\nenter 2.20\n" +
                             filed + "press F9\nopen LOTCOST\nenter ALF301.K2\nexpect ALL = 286.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Other seed has come into the lot while the sheet was voided, at the same cost. It lies there behind that of
// the sheet, and costs what the lot does.
TEST_F(seed_buyer, has_an_unvoided_sheet_follow_its_own_seed) {
  const auto cleaned = [](const char* from) {
    return std::string("open PROCESS\ngo PR\nenter 1\ngo IF:1\nenter ALF301.") + from +
           " | 100\ngo IT:1\nenter ALF301.K2 | 80\npress F10\nexpect DE empty\n";
  };
  const std::string undo = "go PN\nenter P501\nexpect @ = Select:\npress F8\nmessage oid or delete\nanswer ";
  EXPECT_EQ(company.play(without_standard_cost +
                             "today 12152026\npass Quantity on Hand\npass at its former cost\npass has cost "
                             "what it should\n" +
                             bought("K-1", 100, 2.00) +
                             "open VB\nenter BASIN | K-3 | 100 | ALF301.K3\ngo UP:1\nenter 2.00\n" + filed +
                             cleaned("K1") + undo + "V\nexpect DE empty\n" + cleaned("K3") + undo +
                             "U\nexpect DE empty\npress F9\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\n"
                             "go UP:1\nenter 2.20\npass Sheet P50 | Y\n" +
                             filed +
                             "press F9\nopen LOTCOST\nenter ALF301.K1\npress F7 F7\ngo LOT\nenter ALF301.K2\n"
                             "press F7 F7\nexpect ALL = 352.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// The first of two sheets had another lot. The seed of the second came behind its seed, and costs what the
// lot did then.
TEST_F(seed_buyer, has_a_sheet_that_comes_into_its_right_lot_tell_what_that_costs) {
  const auto cleaned = [](const char* from, const char* into) {
    return std::string("open PROCESS\ngo PR\nenter 1\ngo IF:1\nenter ALF301.") + from +
           " | 800\ngo IT:1\nenter ALF301." + into + " | 700\npress F10\nexpect DE empty\n";
  };
  EXPECT_EQ(company.play(without_standard_cost + "pass Quantity on Hand\npass at its former cost\n" +
                             cleaned("A26", "K2") + cleaned("A25", "K1") +
                             "go PN\nenter P501\nexpect @ = Select:\ngo IT:1\nenter ALF301.K1\npress F10\n"
                             "expect DE empty\npress F9\npass Correct them | Y\nopen LOTCOST\n"
                             "enter ALF301.K1\npress F7\nexpect ALL = 2870.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 700 pounds for 1120.00 were the first in their lot: 700 others, for 2050.00, have come while they stood in
// another one. Nothing has to follow.
TEST_F(seed_buyer, puts_cleaned_seed_into_its_right_lot_at_what_it_has_cost) {
  const auto cleaned = [](const char* types, const char* from, const char* into) {
    return std::string("open PROCESS\ngo PR\nenter ") + types + "\ngo IF:1\nenter ALF301." + from +
           " | 1000\ngo IT:1\nenter ALF301." + into + " | 700\npress F10\nexpect DE empty\n";
  };
  EXPECT_EQ(
      company.play(without_standard_cost + cleaned("1", "A25", "K2") + cleaned("1,K", "A26", "K1") +
                       "go PN\nenter P501\nexpect @ = Select:\ngo IT:1\nenter ALF301.K1\n"
                       "expect XT:1 = 1120.00\npress F10\nexpect DE empty\npress F9\nopen LOTCOST\n"
                       "enter ALF301.K1\nexpect ALL = 3170.00\npress F7\nmessage has cost what it should\n"
                       "answer\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Two lots are cleaned on one sheet. The price of the first is mended, and that of the second comes last.
TEST_F(seed_buyer, has_each_cleaned_lot_cost_what_its_own_seed_did) {
  const auto follows = [](const char* made, const char* worth) {
    return std::string("open LOTCOST\nenter ") + made + "\nexpect ALL = " + worth + "\npress F9\n";
  };
  const std::string bill = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n";
  EXPECT_EQ(company.play(without_standard_cost + "pass Quantity on Hand\npass at its former cost\n" +
                             "open VB\nenter BASIN | K-1 | 1000 | ALF301.K1\ngo UP:1\nenter 2.00\n"
                             "go QO:2\nenter 100 | ALF301.K2\ngo UP:2\nenter 0\n" +
                             filed +
                             "press F9\nopen PROCESS\nenter 1\ngo IF:1\nenter ALF301.K1 | 1000 | ALF301.K2 | "
                             "100\ngo IT:1\nenter ALF301.K3\ngo QT:1\nenter 1000\ngo IT:2\nenter ALF301.K4\n"
                             "go QT:2\nenter 90\npress F10\nexpect DE empty\npress F9\n" +
                             bill + "go UP:1\nenter 2.20\n" + filed + "press F9\n" +
                             follows("ALF301.K3", "2200.00") + bill + "go UP:2\nenter 3.00\n" + filed +
                             "press F9\n" + follows("ALF301.K4", "270.00") +
                             "open LOTCOST\nenter ALF301.K3\nexpect ALL = 2200.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 50 pounds of 200.00 are put with others, which have cost 2.00, not 1.00: they bear half of it, not a third.
TEST_F(seed_buyer, has_moved_seed_share_its_cost_by_the_corrected_price_of_its_lot) {
  EXPECT_EQ(
      company.play(without_standard_cost + "pass at its former cost\n" + bought("K-1", 100, 2.00) +
                       "open VB\nenter BASIN | K-2 | 100 | ALF301.K2\ngo UP:1\nenter 1.00\n" + filed +
                       "press F9\nopen PROCESS\ngo PR\nenter 1,T\ngo IF:1\nenter ALF301.K1 | 100\n"
                       "go IT:1\nenter ALF301.K3 | 50 | ALF301.K2 | 50\npress F10\nexpect DE empty\n"
                       "press F9\nopen VB\ngo VB\nenter 6002\nexpect @ = Select:\ngo UP:1\nenter 2.00\n" +
                       filed +
                       "press F9\nopen LOTCOST\nenter ALF301.K2\npress F7\nmessage Sheet P501\nanswer Y\n"
                       "expect ALL = 300.00\ngo LOT\nenter ALF301.K3\nexpect ALL = 100.00\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// The last 6 pounds of the lot bear what the 330 before them have rounded.
TEST_F(seed_buyer, has_seed_of_one_lot_on_two_lines_of_a_sheet_pass_on_one_cost) {
  EXPECT_EQ(company.play(without_standard_cost + "pass at its former cost\n" + bought("K-1", 335, 2.78) +
                             "open VB\nenter BASIN | K-2 | 1 | ALF301.K1\ngo UP:1\nenter 1.48\n" + filed +
                             "press F9\nopen PROCESS\ngo PR\nenter 1\ngo IF:1\nenter ALF301.K1 | 330 | "
                             "ALF301.K1 | 6\ngo IT:1\nenter ALF301.K2 | 98 | ALF301.K3 | 197\npress F10\n"
                             "expect DE empty\npress F9\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\n"
                             "go UP:1\nenter 2.38\n" +
                             filed + "press F9\nopen LOTCOST\nenter ALF301.K3\nexpect ALL = 468.33\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, offers_the_lots_of_a_variety_and_goes_on_showing_a_lots_costs_when_the_list_is_closed) {
  EXPECT_EQ(company.play("open LOTCOST\nenter ALF301\npress Down Enter\n"
                         "expect LOT = ALF301.A26\ngo LOT\ntype *\npress Esc\nexpect LOT = ALF301.A26\n"
                         "type *\npress Enter Esc\nexpect LOT = ALF301.A26\n"
                         "press F7\nmessage has cost what it should\nanswer\n",
                         "IRIS"),
            "");
}

// It was put with other seed, whose purchase was typed anew while the sheet was void.
TEST_F(seed_buyer, has_unvoided_seed_follow_the_lot_into_which_it_went) {
  const std::string sheet =
      "open PROCESS\ngo PN\nenter P501\nexpect @ = Select:\npress F8\n"
      "message or delete\nanswer ";
  EXPECT_EQ(company.play(without_standard_cost + bought("K-1", 100, 2.00) +
                             "open PROCESS\ngo PR\nenter 1\ngo IF:1\nenter ALF301.A27\ngo QF:1\nenter 50\n"
                             "go IT:1\nenter ALF301.K1\ngo QT:1\nenter 50\npress F10\nexpect DE empty\n"
                             "press F9\n" +
                             sheet +
                             "V\nexpect @ = Add:\npress F9\nopen VB\ngo VB\nenter 6001\n"
                             "expect @ = Select:\ngo UP:1\nenter 3.00\n" +
                             filed + "press F9\n" + sheet +
                             "U\nexpect @ = Add:\npress F9\nopen LOTCOST\nenter ALF301.K1\npress F7\n"
                             "message Sheet P501\nanswer Y\nexpect ALL = 450.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 1000 pounds of a new lot were filed as handling by mistake.
TEST_F(seed_buyer, has_seed_cost_seed_again_when_a_wrong_class_is_emptied) {
  const std::string find = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\nclick Costs\ngo LC:1\n";
  const auto worth = [&](int category) {
    const int db = company.open();
    const record_ptr lot(rcred(db, get::find_exact(T_LOT, lot::index::number, "K1")));
    const amount cents = number_in(lot.get(), lot::text::worth, 1 + category);
    company.close();
    return cents;
  };
  EXPECT_EQ(
      company.play(without_standard_cost + bought("K-1", 1000, 2.00) + find + "enter H\n" + filed, "IRIS"),
      "");
  EXPECT_EQ(worth(cost_category::handling), 200000);
  EXPECT_EQ(company.play(find + "press Delete Enter\n" + filed, "IRIS"), "");
  EXPECT_EQ(worth(cost_category::seed), 200000);
  EXPECT_EQ(worth(cost_category::handling), 0);
  EXPECT_EQ(company.check(), "");
}

// Codes of a line tell which part of a lot's cost it is. Corrected after a sale, that is made up so, too.
TEST_F(seed_buyer, moves_sold_seed_to_another_part_of_the_cost) {
  EXPECT_EQ(company.play(without_standard_cost + bought("K-1", 100, 2.00) +
                             "open NV\nenter RUSK\ngo QO:1\nenter 40 | ALF301.K1\npress F10\n"
                             "expect NA empty\npress F9\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\n"
                             "click Costs\ngo LC:1\nenter A\n" +
                             filed +
                             "press F9\nopen LOTCOST\nenter ALF301.K1\npress F7\nmessage Invoice 1001\n"
                             "answer Y\nexpect ALL = 120.00\npress F7\nmessage has cost what it should\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
  const int db = company.open();
  const record_ptr lot(rcred(db, get::find_exact(T_LOT, lot::index::number, "K1")));
  EXPECT_EQ(number_in(lot.get(), lot::text::worth, 1 + cost_category::seed), 0);
  EXPECT_EQ(number_in(lot.get(), lot::text::worth, 1 + cost_category::m), 12000);
}

// The price comes after the seed was moved without postings, cleaned into 300 and 100 pounds, and sold; 40 of
// 100 pounds have come back.
TEST_F(seed_buyer, has_all_that_cost_nothing_follow_the_first_price) {
  EXPECT_EQ(
      company.play(
          "pass Prebuy\npass this season\npass add it now | Y\npass Quantity on Hand\n"
          "open INVENTORY\nenter ALF301\nclick Details\ngo STDCOST\npress Delete Enter F10\npress F9\n"
          "open VB\nenter BASIN | K-1 | 1000 | ALF301.K1\ngo UP:1\nenter 0\n" +
              filed +
              "press F9\nopen PROCESS\ngo PR\nenter 1,T\ngo IF:1\nenter ALF301.K1 | 1000\ngo IT:1\n"
              "enter ALF301.K2 | 1000\npress F10\nexpect DE empty\ngo PR\nenter 1,K\ngo IF:1\n"
              "enter ALF301.K2 | 500\ngo IT:1\nenter ALF301.K3 | 300 | ALF301.K4 | 100\npress F10\n"
              "expect DE empty\npress F9\nopen NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.K2\npress F10\n"
              "expect NA empty\nenter RUSK\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo IN:1\n"
              "enter ALF301.K2\ngo QO:1\nenter -40\npress F10\nexpect NA empty\npress F9\n"
              "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 2.00\n" +
              filed +
              "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL empty\n"
              "go LOT\nenter ALF301.K2\nexpect ALL = 880.00\ngo LOT\nenter ALF301.K3\nexpect ALL = 750.00\n"
              "go LOT\nenter ALF301.K4\nexpect ALL = 250.00\n",
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Seed that goes back into its lot, and into that of the next sheet: at last all of it is sold, and no cent
// stays.
TEST_F(seed_buyer, has_seed_that_goes_round_follow_to_the_cent) {
  const std::string all_right = "press F7\nmessage All that was taken\nanswer\n";
  EXPECT_EQ(
      company.play("pass Prebuy\npass this season\npass add it now | Y\npass Quantity on Hand\n"
                   "open INVENTORY\nenter ALF301\nclick Details\ngo STDCOST\npress Delete Enter "
                   "F10\npress F9\nopen VB\nenter BASIN | K-1 | 1000 | ALF301.K1\ngo UP:1\nenter 2.00\n" +
                       filed +
                       "press F9\nopen PROCESS\ngo PR\nenter 1,K\ngo IF:1\nenter ALF301.K1 | 1000\n"
                       "go IT:1\nenter ALF301.K2 | 600 | ALF301.K1 | 300\npress F10\nexpect DE empty\n"
                       "go PR\nenter 1,K\ngo IF:1\nenter ALF301.K1 | 300 | ALF301.K2 | 600\ngo IT:1\n"
                       "enter ALF301.K2 | 850\npress F10\nexpect DE empty\npress F9\nopen NV\n"
                       "enter RUSK\ngo QO:1\nenter 850 | ALF301.K2\npress F10\nexpect NA empty\n"
                       "press F9\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 2.20\n"
                       "press F10\n"
                       "expect NM empty\npress F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL empty\n" +
                       all_right + "go LOT\nenter ALF301.K2\nexpect ALL empty\n" + all_right,
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Its cost is told for what is still there.
TEST_F(seed_buyer, leaves_alone_what_was_sold_before_the_lot_was_corrected) {
  const std::string
      sale = "open NV\nenter RUSK\ngo QO:1\nenter 100 | CLV12.C3\npress F10\nexpect NA empty\npress F9\n",
      costs = "open LOTCOST\nenter CLV12.C3\n";
  EXPECT_EQ(
      company.play("pass Prebuy\npass this season\n" + sale + costs +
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
      company.play("pass Prebuy\npass this season\n" + bought("K-2", 100, 3.00) + sale + all_right +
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

// 16 pounds at 1.40 and 651 at 1.87 are sold while an earlier purchase of the lot has been corrected, and its
// sale hasn't.
TEST_F(seed_buyer, leaves_no_cent_of_seed_that_was_sold_in_a_lot_that_is_filled_again) {
  const auto sold = [](const char* pounds) {
    return std::string("open NV\nenter RUSK\ngo QO:1\nenter ") + pounds +
           " | ALF301.K1\npress F10\nexpect NA empty\npress F9\n";
  };
  EXPECT_EQ(company.play(without_standard_cost + "pass at its former cost\npass Correct them | Y\n" +
                             bought("K-1", 1000, 3.00) + sold("1000") + bought("K-2", 16, 1.40) +
                             bought("K-3", 651, 1.87) +
                             "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 1.00\n" + filed +
                             "press F9\n" + sold("667") + bought("K-4", 100, 1.00) +
                             "open LOTCOST\nenter ALF301.K1\npress F7\nexpect ALL = 100.00\n",
                         "IRIS"),
            "");
}

// Wheat should cost 9.10 a bushel, whatever its grower gets for all that he has brought.
TEST_F(seed_buyer, adds_all_of_a_growers_bill_to_his_lot) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen RECEIVER\ngo IT:1\nenter WHT88.W3\nenter 10000 | 4000\n"
                         "press F10\nexpect GW:1 empty\npress F9\nopen VB\nenter HOLM | H-1\ngo QO:1\n"
                         "enter 1 | WHT88.W3\nclick Costs\ngo LC:1\nenter 7\nclick Invoice\ngo AM:1\n"
                         "enter 500.00\n" +
                             filed + "press F9\nopen LOTCOST\nenter WHT88.W3\nexpect ALL = 500.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// The office files his bill before the plant tells of the load. A voided load leaves it to the next one.
TEST_F(seed_buyer, gives_a_load_what_its_grower_has_billed_before) {
  const std::string loaded =
                        "open RECEIVER\ngo IT:1\nenter WHT88.W3\nenter 10000 | 4000\npress F10\n"
                        "expect GW:1 empty\n",
                    is_worth_it = "open LOTCOST\nenter WHT88.W3\nexpect ALL = 500.00\npress F9\n";
  EXPECT_EQ(company.play("pass add it now | Y\nopen VB\nenter HOLM | H-1\ngo QO:1\nenter 1 | WHT88.W3\n"
                         "click Costs\ngo LC:1\nenter 7\nclick Invoice\ngo AM:1\nenter 500.00\n" +
                             filed + "press F9\n" + loaded + "press F9\n" + is_worth_it + loaded +
                             "go PN\nenter R701\nexpect @ = Select:\n" + undone("V") + "press F9\n" +
                             is_worth_it + cost_variance(""),
                         "IRIS"),
            "");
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

// An old lot, of which only its card tells that a pound has cost 1.80, is filled, oversold and filled again.
TEST_F(seed_buyer, keeps_the_cost_on_the_card_of_a_lot_that_was_filled_twice) {
  const auto moved = [](const char* pounds) {
    return std::string("open PROCESS\ngo PR\nenter 1\ngo IF:1\nenter ALF301.A25 | 800\ngo IT:1\n") +
           "enter ALF301.A20 | " + pounds + "\npress F10\nexpect DE empty\npress F9\n";
  };
  EXPECT_EQ(company.play("pass Quantity on Hand\npass below cost\n" + without_standard_cost + moved("700") +
                             "open NV\nenter RUSK\ngo QO:1\nenter 1000 | ALF301.A20\ngo UM:1\nenter L\n"
                             "press F10\nexpect NA empty\npress F9\n" +
                             moved("600") +
                             "open LOTCOST\nenter ALF301.A20\nexpect ALL = 540.00\npress F7\n"
                             "message has cost what it should\nanswer\nexpect ALL = 540.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Corn at 100.00 a bag is repacked, and 19 of 20 bags are left; 18 bags are filled with corn that was weighed
// at 1.00; and of 100 bushels of wheat at 8.00 come 95. What seeds or a bushel weigh in the lot is told
// before, or when the new lot was tested. Then all turns out to have been dearer by a tenth.
TEST_F(seed_buyer, has_bags_and_bushels_follow_whatever_they_weigh) {
  const auto weighed = [](const char* lot, const char* what) {
    return std::string("open LOT\nenter ") + lot + "\ngo " + what + "\npress F10\npress F9\n";
  };
  const auto bought_at = [](const char* price, const char* seed) {
    return std::string("open VB\nenter BASIN | K-1 | ") + seed + "\ngo UP:1\nenter " + price + "\n" + filed +
           "press F9\n";
  };
  const auto made = [](const std::string& lines) {
    return "open PROCESS\nenter 8\ngo IF:1\n" + lines + "\npress F10\nexpect DE empty\npress F9\n";
  };
  const struct {
    std::string variety, steps, price, worth;
  } cases[] = {
      {"CRN4210",
       bought_at("100.00", "100 | CRN4210.K1") + weighed("K1 | CRN4210", "SEEDS\nenter 1490") +
           made("enter CRN4210.K1 | 20\ngo IT:1\nenter CRN4210.M1 | 19"),
       "110.00", "2090.00"},
      {"CRN4210",
       bought_at("1.00", "2000 | CRN4210.K1\ngo UM:1\nenter L") +
           made(
               "enter CRN4210.K1\ngo U1:1\nenter L\ngo QF:1\nenter 1000\ngo IT:1\nenter CRN4210.M1\ngo U2:1\n"
               "enter U\ngo TH:1\nenter 80M BAG\ngo QT:1\nenter 18") +
           weighed("M1 | CRN4210", "SEEDS\nenter 1490"),
       "1.10", "990.00"},
      {"WHT88",
       bought_at("8.00", "1000 | WHT88.K1") + weighed("K1 | WHT88", "BUSHEL\nenter 58LB") +
           made("enter WHT88.K1 | 100\ngo IT:1\nenter WHT88.M1 | 95") +
           weighed("M1 | WHT88", "BUSHEL\nenter 61LB"),
       "8.80", "836.00"}};
  const std::string before = company.folder / "before.dat";
  std::filesystem::copy_file(company.file, before);
  for (const auto& c : cases) {
    std::filesystem::copy_file(before, company.file, std::filesystem::copy_options::overwrite_existing);
    EXPECT_EQ(company.play(
                  "pass add it now | Y\npass at its former cost\nopen INVENTORY\nenter " + c.variety +
                      "\nclick Details\ngo STDCOST\nenter 0\npress F10\nexpect @ = Filed. Add:\npress F9\n" +
                      c.steps + "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter " + c.price +
                      "\n" + filed + "press F9\nopen LOTCOST\nenter " + c.variety +
                      ".K1\npress F7\nmessage Sheet P501\nanswer Y\ngo LOT\nenter " + c.variety +
                      ".M1\nexpect ALL = " + c.worth + "\n",
                  "IRIS"),
              "");
    EXPECT_EQ(company.check(), "");
  }
}

// The seed should cost 2.15.
TEST_F(seed_buyer, costs_what_is_paid_where_the_company_has_no_account_for_variances) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen DEFAULTS\ngo AC:11\npress Delete Enter\nexpect AC:11 empty\n"
                   "press F10\npress F9\n" +
                       bought("K-1", 100, 1.50) +
                       "open LOTCOST\nenter ALF301.K1\nexpect ALL = 150.00\npress F9\n" +
                       // What the vendor pays more for them is no worth of an empty lot.
                       bought("R-1", -100, 1.60) +
                       "open LOTCOST\nenter ALF301.K1\nexpect ALL empty\npress F9\n"
                       "open GL\nenter 5020\nexpect BALANCE = -10.00\n",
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

// 20 pounds were sold before they came, 0.50 dearer: the company's own account has that until the sale
// follows.
TEST_F(seed_buyer, has_all_differences_of_cost_on_the_account_that_its_setting_names) {
  const int db = company.open();
  for (const auto& [keyword, value] : {std::pair{"INVENTORYCOSTVARIANCE", "5200"}, {"DEFAULT CENTRE", ".10"}})
    ASSERT_TRUE(put_setting(db, keyword, value));
  const auto other = [](const char* balance) {
    return std::string("open GL\nenter 5200\nexpect BALANCE ") + balance + "\npress F9\n";
  };
  EXPECT_EQ(
      company.play(without_standard_cost + "pass is below cost\npass at its former cost\n" +
                       bought("K-1", 100, 1.50) +
                       "open NV\nenter RUSK\ngo QO:1\nenter 120 | ALF301.K1\npress F10\nexpect NA empty\n"
                       "press F9\n" +
                       bought("K-2", 50, 2.00) + other("= 10.00") +
                       "open LOTCOST\nenter ALF301.K1\npress F7\nmessage Correct them\nanswer Y\npress F9\n" +
                       other("empty") + cost_variance(""),
                   "IRIS"),
      "");
  EXPECT_EQ(centres_of("5200"), std::set<std::string>{".10"});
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

// Each lot was billed 0.10 a pound on top, in a line of its own.
TEST_F(seed_buyer, leaves_costs_that_were_typed_for_each_lot_when_a_quantity_is_corrected) {
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | K-1 | 600 | ALF301.A26 | 600 | ALF301.A26 | 400 | ALF301.A27\n"
                   "enter 400 | ALF301.A27\ngo UP:2\nenter 0.10\ngo UP:4\nenter 0.10\nclick Costs\n"
                   "go LC:2\nenter 7,B\ngo LC:4\nenter 7,B\nclick Invoice\ngo DS:2\nenter Tests\ngo DS:4\n"
                   "enter Tests\ngo QO:1\nenter 900\n"
                   "expect AM:1 = 1935.00\nexpect AM:2 = 60.00\nexpect AM:4 = 40.00\n",
                   "IRIS"),
      "");
}

// He pays back 0.20 for each of the 100 pounds, which stay. So he does where they should cost 1.20.
TEST_F(seed_buyer, leaves_a_lot_its_worth_when_the_vendor_pays_back_a_part_of_the_price) {
  EXPECT_EQ(
      company.play(without_standard_cost + bought("K-1", 100, 1.50) +
                       "open VB\nenter BASIN | C-1 | -100 | ALF301.K1\ngo UP:1\nenter 0.20\nclick Costs\n"
                       "go LC:1\nenter 7\n" +
                       filed + "press F9\n" + lot_costs("ALF301.K1", "1.3000") + cost_variance("") +
                       "open INVENTORY\nenter ALF301\nclick Details\ngo STDCOST\nenter 1.20\npress F10\n"
                       "expect @ = Filed. Add:\npress F9\nopen VB\nenter BASIN | C-2 | -100 | ALF301.K1\n"
                       "go UP:1\nenter 0.20\nclick Costs\ngo LC:1\nenter 7\n" +
                       filed + "press F9\n" + lot_costs("ALF301.K1", "1.1000") + cost_variance(""),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// The vendor has given it away. Esc leaves the question alone.
TEST_F(seed_buyer, corrects_the_cost_of_a_line_to_nothing) {
  const std::string asked = "message What does it cost\n";
  EXPECT_EQ(company.play("open LOTCOST\nenter CLV12.C3\ngo DOC:1\npress F6\n" + asked +
                             "press Escape\nexpect screen LOTCOST\npress F6\n" + asked +
                             "answer 0\nmessage can't be told to cost nothing\nanswer\npress F5\n" + asked +
                             "answer 0\nmessage Change\nanswer Y\nexpect WORTH:1 empty\nexpect ALL empty\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Nobody else could file an entry while it waited for the clerk who has the invoice open.
TEST_F(seed_buyer, corrects_nothing_while_somebody_edits_one_of_the_documents) {
  EXPECT_EQ(company.play("pass Prebuy\npass this season\nopen NV\nenter RUSK\ngo QO:1\nenter 100 | CLV12.C3\n"
                         "press F10\nexpect NA empty\npress F9\nopen LOTCOST\nenter CLV12.C3\ngo DOC:1\n"
                         "press F5\nmessage What does it cost\nanswer 2.00\nmessage Change\nanswer Y\n",
                         "IRIS"),
            "");
  const int db = company.open();
  const record_ptr edited(rcredl(db, get::find_exact(T_SEED_INVOICE, seed_invoice::index::number, "1001")));
  ASSERT_TRUE(edited);
  const std::string costs = "open LOTCOST\nenter CLV12.C3\n";
  EXPECT_EQ(company.play(
                costs + "press F7\nmessage Invoice 1001\nanswer Y\nmessage has this record locked\nanswer\n",
                "IRIS"),
            "");
}

// Nothing has followed: his 100 bushels lie with 5400 others, and have cost nothing until he is paid.
TEST_F(seed_buyer, gives_a_growers_load_no_cost_before_its_bill) {
  EXPECT_EQ(company.play("open RECEIVER\ngo IT:1\nenter WHT88.W2\nenter 10000 | 4000\npress F10\n"
                         "expect GW:1 empty\npress F9\nopen LOTCOST\nenter WHT88.W2\n"
                         "expect ALL = 47520.00\npress F7\nmessage has cost what it should\nanswer\n"
                         "expect ALL = 47520.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// A grower's 6000 pounds are settled in two parts, weeks after 1000 of them were sold.
TEST_F(seed_buyer, has_sales_follow_the_later_bills_of_a_grower) {
  const auto day = [](const char* field, int ago) {
    char text[12];
    return std::string("go ") + field + "\nenter " +
           date_day_to_mmddyyyy(static_cast<std::uint16_t>(today() - ago), text) + "\n";
  };
  const auto bill = [&](const char* number, int ago, const char* sum) {
    return std::string("enter HOLM | ") + number + "\n" + day("DT", ago) +
           "go QO:1\nenter 1 | WHT88.W3\nclick Costs\ngo LC:1\nenter 7\nclick Invoice\ngo AM:1\nenter " +
           sum + "\npress F10\nmessage WHT88.W3 was used at its former cost\nanswer\nexpect NM empty\n";
  };
  EXPECT_EQ(
      company.play(
          "pass Prebuy\npass this season\npass add it now | Y\nopen INVENTORY\nenter WHT88\n"
          "click Details\ngo STDCOST\npress Delete Enter F10\npress F9\nopen RECEIVER\ngo PN\nenter Z1\n" +
              day("DA", 40) +
              "go IT:1\nenter WHT88.W3\nenter 10000 | 4000\npress F10\nexpect GW:1 empty\npress F9\n"
              "open NV\nenter RUSK\n" +
              day("DT", 30) +
              "go QO:1\nenter 1000 | WHT88.W3\ngo UM:1\nenter L\npress F10\nexpect NA empty\n"
              "press F9\nopen VB\n" +
              bill("H-1", 20, "500.00") + bill("H-2", 10, "400.00") +
              "press F9\nopen LOTCOST\nenter WHT88.W3\nexpect ALL = 900.00\npress F7\n"
              "message Invoice 1001\nanswer Y\nexpect ALL = 750.00\npress F9\n"
              // He had brought 3000 pounds: 300.00 were sold.
              "open RECEIVER\ngo PN\nenter Z1\nexpect @ = Select:\ngo GW:1\nenter 7000\n"
              "press F10\nmessage WHT88.W3 was used at its former cost\nanswer\nexpect GW:1 empty\n"
              "press F9\nopen LOTCOST\nenter WHT88.W3\npress F7\nmessage Invoice 1001\nanswer Y\n"
              "expect ALL = 600.00\n",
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
  void close_month() {
    ASSERT_TRUE(set_period(company.open(), static_cast<std::uint16_t>(today() - 30), 0));
    ASSERT_TRUE(sign_on("IRIS", "secret") && put_setting(current_database(), "LOCK PERIOD", "Y"));
    sign_off();
    company.close();
  }
};

// Of two sales the first lies in a closed month. What it has cost too little is a variance, so the second one
// costs what was paid.
TEST_F(buyer_of_a_closed_month, tells_what_keeps_its_cost) {
  EXPECT_EQ(company.play(without_standard_cost + first_bought(1000, "2.00") + sold(100, 50) + sold(100, 0) +
                             "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 2.20\n"
                             "press F10\nmessage ALF301.K1 was used at its former cost\nanswer\n"
                             "expect NM empty\n",
                         "IRIS"),
            "");
  close_month();
  const std::string kept = "message Outside current period, these keep their cost:\n";
  EXPECT_EQ(company.play("open LOTCOST\nenter ALF301.K1\npress F7\n" + kept +
                             "answer Y\nexpect WORTH:2 = -200.00\nexpect WORTH:3 = -220.00\npress F7\n" +
                             kept + "answer\npress F9\n" + cost_variance("20.00"),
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

// Also what was sold under another name. And the lot had its new cost before it was kept that the purchase
// hadn't.
TEST_F(seed_buyer, corrects_a_lot_by_all_that_its_documents_have_posted) {
  const std::string costs = "press F9\nopen LOTCOST\nenter ALF301.K1\n";
  EXPECT_EQ(company.play(
                "pass Prebuy\npass this season\npass add it now | Y\nopen INVENTORY\nenter ALF301-B | River "
                "alfalfa | ALFALFA | ROW CROP | | L\nclick Details\ngo MASTER\nenter ALF301\npress F10\n"
                "expect @ = Filed. Add:\npress F9\nopen VB\nenter BASIN | K-1 | 1000 | ALF301.K1\ngo "
                "UP:1\nenter 2.00\n" +
                    filed +
                    "press F9\nopen NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301-B.K1\npress F10\n"
                    "expect NA empty\n" +
                    costs + "expect WORTH:2 = -215.00\n",
                "IRIS"),
            "");
  const int db = company.open();
  record_ptr lot(rcredl(db, get::find_exact(T_LOT, lot::index::number, "K1")));
  put_number_in(lot.get(), lot::text::worth, 1, 225000);
  ASSERT_TRUE(rcwrtd(db, lot));
  const std::string told = "press F5\nmessage What does it cost\nanswer 2.50\nmessage Change\nanswer Y\n";
  EXPECT_EQ(
      company.play(costs.substr(9) + "go DOC:1\n" + told + "go DOC:2\n" + told + "expect ALL = 2250.00\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Older corrections are posted with the next one.
TEST_F(seed_buyer, posts_what_a_lots_corrected_cost_changes) {
  const std::string costs = "open LOTCOST\nenter CLV12.C3\n",
                    corrected = "press F6\nmessage What does it cost\nanswer ";
  EXPECT_EQ(
      company.play(costs + corrected +
                       "2.00\nexpect ALL = 15300.00\ngo DOC:2\nexpect WORTH:2 = 1606.50\n"
                       // On its own line, too
                       "press F5\nmessage What does it cost\nanswer 1.89\nexpect ALL = 14458.50\npress F9\n" +
                       cost_variance("-765.00"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
  const int db = company.open();
  record_ptr lot(rcredl(db, get::find_exact(T_LOT, lot::index::number, "C3")));
  put_number_in(lot.get(), lot::text::worth, 1, 1530000);
  put_number_in(lot.get(), lot::text::corrected, 1, 84150);
  ASSERT_TRUE(rcwrtd(db, lot));
  company.close();
  EXPECT_NE(company.check().find("correct it once more on LOTCOST"), std::string::npos);
  EXPECT_EQ(company.play(costs + corrected + "2.00\npress F9\n" + cost_variance("-1606.50"), "IRIS"), "");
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
              "message at its former cost\nanswer\nexpect NM empty\npress F9\npass at its former cost\n" +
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

// The lot is worth 3.00 a pound before its bill says so. What is left of that when the purchase is voided is
// no stock.
TEST_F(seed_buyer, takes_back_a_lots_correction_when_its_purchase_tells_the_same) {
  const std::string purchase = "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n",
                    lot = "open LOTCOST\nenter ALF301.K1\n",
                    corrected = lot + "press F6\nmessage What does it cost\nanswer ";
  EXPECT_EQ(
      company.play(
          without_standard_cost + bought("K-1", 100, 2.00) + corrected +
              "3.00\nexpect ALL = 300.00\npress F9\n" + purchase + "go UP:1\nenter 2.50\n" + filed +
              "press F9\n" + lot + "expect ALL = 300.00\npress F9\n" + cost_variance("-50.00") + purchase +
              undone("V") + "press F9\n" + lot + "expect ALL empty\npress F9\n" + cost_variance("") +
              // All of it was sold when the purchase is voided, and then the sale is, too
              purchase + undone("U") + "press F9\n" + corrected +
              "3.00\npress F9\nopen NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.K1\npress F10\n"
              "expect NA empty\npress F9\n" +
              purchase + undone("V") + "press F9\nopen NV\ngo NV\nenter 1001\n" + "expect @ = Select:\n" +
              undone("V") + "press F9\n" + lot + "expect ALL empty\npress F9\n" + cost_variance(""),
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Sales at a typed cost, and what comes back of them, leave a lot what its documents come to, whatever was
// put right on the way.
TEST_F(seed_buyer, leaves_a_lot_what_its_documents_come_to) {
  const auto sell = [](const std::string& pounds, const char* cost) {
    return "open NV\nenter RUSK\ngo QO:1\nenter " + pounds + "\n" +
           (*cost ? std::string("click Costs\ngo UC:1\nenter ") + cost + "\n" : "") +
           "press F10\nexpect NA empty\npress F9\n";
  };
  const std::string sale = "open NV\ngo NV\nenter 1001\nexpect @ = Select:\n";
  const auto comes_back = [](const char* lot) {
    return std::string(
               "open ARMEMO\nenter RUSK\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n"
               "enter -10 | ALF301.") +
           lot + "\npress F10\nexpect NA empty\npress F9\n";
  };
  const auto bill = [](const char* lot) {  // 500.00, and no seed
    return std::string("open VB\nenter BASIN | K-2 | 1 | ALF301.") + lot +
           "\nclick Costs\ngo LC:1\nenter 7\nclick Invoice\ngo AM:1\nenter 500.00\n" + filed + "press F9\n";
  };
  const auto cleaned = [](const std::string& pounds) {
    return "open PROCESS\ngo PR\nenter 1\ngo IF:1\nenter ALF301.A26 | " + pounds +
           "\ngo IT:1\nenter ALF301.K2 | " + pounds + "\npress F10\nexpect DE empty\npress F9\n";
  };
  const std::string found_bill = "open VB\ngo VB\nenter 6002\nexpect @ = Select:\n",
                    other_bill = "open VB\nenter BASIN | K-2 | 100 | ALF301.K2\ngo UP:1\nenter 3.00\n" +
                                 filed + "go VB\nenter 6002\nexpect @ = Select:\n";
  const auto repacked = [](const std::string& from, const std::string& into) {
    return "open PROCESS\ngo PR\nenter 8\ngo IF:1\nenter ALF301." + from + "\ngo IT:1\nenter ALF301." + into +
           "\npress F10\nexpect DE empty\npress F9\n";
  };
  const struct {
    const char* mistake;
    std::string steps;
    const char *lot, *worth, *variance;
  } cases[] = {
      {"none", sell("200 | ALF301.K1", "3.10") + comes_back("K1"), "K1", "= 1411.00", ""},
      {"none, and nothing has come into its lot",
       sell("150 | ALF301.K2", "3.10") + "today TODAY+1\n" + comes_back("K2"), "K2", "empty", "-434.00"},
      {"a bill for a lot into which nothing has come yet", bill("K2"), "K2", "empty", "500.00"},
      {"another price, told after a sheet has brought more and a bill has come for both",
       "open PROCESS\ngo PR\nenter 1\ngo IF:1\nenter ALF301.A25 | 100\ngo IT:1\nenter ALF301.K1 | 100\n"
       "press F10\nexpect DE empty\npress F9\ntoday TODAY+1\n" +
           bill("K1") + "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo UP:1\nenter 2.50\n" + filed +
           "press F9\n",
       "K1", "= 3250.00", "-90.00"},
      {"another cost of the sale",
       sell("200 | ALF301.K1", "3.10") + comes_back("K1") + sale +
           "click Costs\ngo UC:1\nenter 1.80\npress F10\nexpect NA empty\npress F9\n",
       "K1", "= 1658.00", ""},
      {"the purchase came into another lot",
       sell("150 | ALF301.K2", "3.10") + comes_back("K2") +
           "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo IN:1\nenter ALF301.K2\ngo UP:1\nenter 2.00\n" +
           filed + "press F9\n",
       "K2", "= 1566.00", ""},
      {"none, but a bill was void between two sales, and the second has a typed cost",
       "today TODAY+1\n" + other_bill + undone("V") + "press F9\n" + sell("180 | ALF301.K1", "") +
           found_bill + undone("U") + "press F9\n" + sell("80 | ALF301.K1", "2.30"),
       "K1", "= 1456.00", ""},
      {"none, but a bill came between a sale and a dearer purchase",
       sell("500 | ALF301.K1", "") + bill("K1") + "open VB\nenter BASIN | K-3 | 1000 | ALF301.K1\ngo UP:1\n" +
           "enter 3.00\n" + filed + "press F9\n",
       "K1", "= 4250.00", ""},
      {"none, but the lot was told to cost 2.40 before its bill, and a dearer purchase",
       "open LOTCOST\nenter ALF301.K1\npress F6\nmessage What does it cost\nanswer 2.40\npress F9\n" +
           bill("K1") + "open VB\nenter BASIN | K-3 | 1000 | ALF301.K1\ngo UP:1\nenter 3.00\n" + filed +
           "press F9\n",
       "K1", "= 5500.00", ""},
      {"a dearer purchase that lay with the sheet's seed was another lot's",
       other_bill + "press F9\n" + cleaned("10") + found_bill + "go IN:1\nenter ALF301.K1\n" + filed +
           "press F9\n" + sell("30 | ALF301.K2", "") + cleaned("20"),
       "K2", "empty", ""},
      {"the sale was void when a sheet filled the lot",
       sell("110 | ALF301.K2", "2.50") + sale + undone("V") +
           "press F9\nopen PROCESS\ngo PR\nenter 1\ngo IF:1\nenter ALF301.K1 | 140\ngo IT:1\n"
           "enter ALF301.K2 | 140\npress F10\nexpect DE empty\npress F9\n" +
           sale + undone("U") + "press F9\n",
       "K2", "= 60.00", "-55.00"},
      {"what was repacked within the lot, before that was filled, came into another one",
       repacked("K2 | 500", "K1 | 420") + repacked("K1 | 700", "K2 | 700") +
           "open PROCESS\ngo PN\nenter P501\nexpect @ = Select:\ngo IT:1\nenter ALF301.K2\npress F10\n"
           "expect DE empty\npress F9\n",
       "K2", "= 1240.00", "160.00"},
  };
  for (const auto& [mistake, steps, lot, worth, variance] : cases) {
    SCOPED_TRACE(mistake);
    sample_company company("seed");
    EXPECT_EQ(company.play(without_standard_cost +
                               "pass Quantity on Hand\npass former cost\npass is below cost\n"
                               "pass Correct them | Y\npass has cost what it should\n" +
                               "open LOT\nenter K2 | ALF301\npress F10\nexpect @ = Filed. Add:\npress F9\n" +
                               bought("K-1", 1000, 2.00) + steps + "open LOTCOST\nenter ALF301." + lot +
                               "\npress F7\nexpect ALL " + worth + "\npress F9\n" + cost_variance(variance),
                           "IRIS"),
              "");
    EXPECT_EQ(company.check(), "");
  }
}

// Another station has put a line above it while the list of costs stood there.
TEST_F(seed_buyer, corrects_no_line_that_is_of_another_lot_by_now) {
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | X-1 | 100 | ALF301.A26\n" + filed +
                       "press F9\nopen LOTCOST\nenter ALF301.A26\nexpect DOC:3 = Purchase 6001\nopen VB\n"
                       "go VB\nenter 6001\ngo QO:1\npress Ctrl+B\ngo QO:1\nenter 10 | CLV12.C3\n" +
                       filed +
                       "press F9\nexpect screen LOTCOST\ngo DOC:3\npress F5\nmessage What does it cost\n"
                       "answer 9.50\nmessage changed meanwhile\nanswer\npress F9\n" +
                       lot_costs("CLV12.C3", "1.7901"),
                   "IRIS"),
      "");
}

// On request of the company's own program: what a lot costs, by its address.
TEST_F(seed_buyer, corrects_a_cost_that_a_program_asks_for) {
  std::ofstream(company.folder / "RECOST.R$G") << R"(word lots
doubleint lot
string asked
lots = open_select(LOT by NUMBER)
restart(lots >= "C3")
lot = select(lots)
asked = "RECOST" + chr(255) + str(lot) + chr(255) + "6" + chr(255) + "0" + chr(255) + "25000"
call_export("_grvb", "FixSeedCost", asked)
end
)";
  EXPECT_EQ(
      company.play("open LOTCOST\nenter CLV12.C3\nexpect NOW = 1.7900\npress Shift+F1\nenter run recost\n"
                   "press F9\n" +
                       lot_costs("CLV12.C3", "2.5000") + cost_variance("-5431.50"),
                   "IRIS"),
      "");
}

}
