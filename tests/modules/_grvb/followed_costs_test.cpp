// What seed has cost, and who follows when that turns out to have been something else.
#include "bookkit/bookkit.h"
#include "grkit/lot_moves.h"
#include "seed_buyer.h"
#include "tables/lot.h"

namespace {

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
          "pass Prebuy\npass add it now | Y\npass Quantity on Hand\n"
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
              "enter 50\npress F11\nexpect @ = Found 100 L less\npress F9\n"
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
          "pass Prebuy\npass add it now | Y\npass Quantity on Hand\n"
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
      company.play("pass Prebuy\npass add it now | Y\npass Quantity on Hand\n"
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
          "pass Prebuy\npass add it now | Y\nopen INVENTORY\nenter WHT88\n"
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

}
