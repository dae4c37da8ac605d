// What seed costs that comes out of cleaning, or is moved.
#include "grkit/lot_moves.h"
#include "rightskit/rightskit.h"
#include "seed_plant.h"
#include "tables/lot.h"

namespace {

// What the growers owe for cleaning is parted by the shares of their contract, and adds up; also when the
// sheet was voided meanwhile.
TEST_F(seed_plant, ends_a_day_with_the_costs_worked_out_beforehand) {
  std::ifstream in(source_folder() / "tests/scripts/seed_company/processing_day.script");
  ASSERT_EQ(company.play(std::string(std::istreambuf_iterator(in), {})), "");
  ASSERT_EQ(company.play("open PROCESS\ngo PN\nenter P505\nexpect @ = Select:\n" + undone("V") +
                         "go PN\nenter P505\nexpect @ = Select:\n" + undone("U") +
                         "go PN\nenter P505\nclick Charges\nexpect DR = 1100\nexpect CR = 4050\n"),
            "");
  EXPECT_EQ(company.check(), "");

  EXPECT_EQ(owed_for("P505"), (std::vector<std::string>{"111894", "67136", "44757"}));
}

// A cost that was typed goes along with a copy of its line, but not with other seed.
TEST_F(seed_plant, copies_a_typed_cost_in_both_lists) {
  const std::string copied = "press Ctrl+G\nexpect AF:2 = 3.3300\ngo IF:2\nenter BRM40.B7\n";
  EXPECT_EQ(company.play("open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A26 | 100\ngo AF:1\nenter 3.33\n"
                         "go IF:1\n" +
                         copied + "expect AF:2 = 2.4800\n"),
            "");
}

static std::string bought(const char* number, int pounds, const char* price) {
  return "enter BASIN | " + std::string(number) + " | " + std::to_string(pounds) +
         " | ALF301.K1\ngo UP:1\nenter " + price + "\npress F10\nexpect NM empty\n";
}

// Nobody has bought any bags without a lot: the others cost 0.62 each, too.
TEST_F(seed_plant, counts_more_bags_than_it_seemed_at_what_they_should_cost) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen COMPOSE\ngo IT:1\nenter PLOT1.KIT | 30\ngo IF:1\nenter "
                         "ALF301.A26\ngo IF:2\n"
                         "enter BAG50\nexpect AF:2 = 0.6200\n" +
                         filed +
                         "go PN\nenter P501\nexpect @ = Select:\ngo QT:1\nenter 50\n"
                         "expect QF:2 = 50\nexpect AF:2 = 0.6200\n"),
            "");
}

// Bags of 40,000 seeds were told while soybeans stood there by mistake. Of the right corn such a bag costs
// half.
TEST_F(seed_plant, costs_other_packages_of_the_right_lot_by_their_size) {
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo IF:1\nenter SOY24.24-01 | 30\ngo TH:1\nenter 40M BAG\n"
                         "go IF:1\nenter CRN4210.4210-R\nexpect TH:1 = 40M BAG\nexpect TLO:1 = WH2\n"
                         "expect AT:1 = 56.0000\n"),
            "");
}

// A new lot was made of A26 by mistake, and 50 pounds were put with it since, which cost what it did: 2.05.
TEST_F(seed_plant, costs_what_the_right_lot_does_though_more_has_come_into_the_new_one) {
  EXPECT_EQ(
      company.play("pass add it now | Y\npass used at its former cost\nopen PROCESS\nenter I\ngo IF:1\n"
                   "enter ALF301.A26 | 100\ngo IT:1\nenter ALF301.N1\n" +
                   filed + "enter 8\ngo IF:1\nenter ALF301.A27 | 50\ngo IT:1\nenter ALF301.N1\n" + filed +
                   "go PN\nenter P501\nexpect @ = Select:\ngo IF:1\nenter ALF301.A25\n"
                   "expect AT:1 = 1.6000\n" +
                   filed +
                   "press F9\nopen LOTCOST\nenter ALF301.N1\npress F7\nmessage Sheet P502\nanswer Y\n"
                   "expect ALL = 240.00\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Whoever deletes a cost that he has typed by mistake doesn't mean that the seed has cost nothing. That of a
// new lot is 1.60 again, whatever has come into it since.
TEST_F(seed_plant, finds_costs_again_that_are_deleted) {
  EXPECT_EQ(
      company.play("pass add it now | Y\npass used at its former cost\nopen PROCESS\nenter 1\ngo IF:1\n"
                   "enter ALF301.A25 | 500\ngo AF:1\nenter 3.00\ngo AF:1\npress Delete Enter\n"
                   "expect AF:1 = 1.6000\ngo IT:1\nenter ALF301.N1 | 450\ngo AT:1\nenter 4.00\n" +
                   filed + "enter 8\ngo IF:1\nenter ALF301.A27 | 50\ngo IT:1\nenter ALF301.N1\n" + filed +
                   "go PN\nenter P501\nexpect @ = Select:\ngo AT:1\npress Delete Enter\n"
                   "expect AT:1 = 1.6000\n" +
                   filed),
      "");
}

// 50 pounds of alfalfa at 2.05 came to clover at 1.79, which was meant for another lot.
TEST_F(seed_plant, has_seed_that_is_left_alone_in_its_lot_cost_what_went_in) {
  EXPECT_EQ(company.play("pass add it now | Y\npass at its former cost\nopen PROCESS\ngo IF:1\n"
                         "enter CLV12.C3 | 100\ngo IT:1\nenter ALF301.N1 | 100\n" +
                         filed +
                         "go IF:1\nenter ALF301.A26 | 50\ngo IT:1\nenter ALF301.N1 | 50\n"
                         "expect AT:1 = 1.7900\n" +
                         filed + "go PN\nenter P501\nexpect @ = Select:\ngo IT:1\nenter ALF301.N2\n" + filed +
                         "press F9\nopen LOTCOST\nenter ALF301.N1\n"
                         "expect ALL = 89.50\npress F7\nmessage Sheet P502\nanswer Y\nexpect ALL = 102.50\n"
                         "press F7\nmessage has cost what it should\nanswer\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// It seemed to be bagged: what comes out of that costs what its lot does.
TEST_F(seed_plant, asks_for_the_cost_of_a_lot_that_turns_out_to_be_moved) {
  EXPECT_EQ(company.play("open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A26 | 100\ngo AF:1\nenter 2.22\n"
                         "expect AT:1 = 2.0500\ngo PR\npress End Shift+Home\nenter 7\n"
                         "message Adjust cost of TO\nanswer Y\nexpect AT:1 = 2.2200\n"),
            "");
}

// 0.13 an ounce is 2.08 a pound. Tasks last as long as they are told, also where nobody notes the time of
// day.
TEST_F(seed_plant, moves_a_lot_at_its_new_cost_whatever_the_units) {
  EXPECT_EQ(company.play("open PROCESS\nenter 7\ngo IF:1\nenter ALF301.A26 | 100\ngo U1:1\nenter O\n"
                         "expect QF:1 = 1600\ngo AF:1\nenter 0.13\nmessage Adjust cost of TO\nanswer Y\n"
                         "expect AT:1 = 2.0800\nclick Work\ngo TL:1\nenter Sweep | 130\nexpect TMH = 1.50\n"),
            "");
}

// A pound of it costs 0.1420, of which 56 would be 7.9520.
TEST_F(seed_plant, finds_the_cost_of_a_bushel_again) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter H\ngo IF:1\nenter RYE7.R9 | 100\n"
                         "expect AF:1 = 7.9500\ngo U1:1\nenter L\nexpect AF:1 = 0.1420\ngo U1:1\nenter B\n"
                         "expect QF:1 = 100\nexpect AF:1 = 7.9500\ngo IT:1\nenter ALF301.N1\n"
                         "expect AT:1 = 0.1420\ngo U2:1\nenter B\nexpect AT:1 = 8.5179\n"
                         "go AF:1\nenter 5.60\ngo U1:1\nenter L\nexpect AF:1 = 0.1000\n"),
            "");
}

// Old templates have services on the account of the stock.
TEST_F(seed_plant, books_the_services_of_a_template_as_costs) {
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo TN\nenter TREATED\ngo FL\nenter 3,5\ngo IF:1\n"
                         "enter ALF301.A25 | 1000 | TREAT | 1000\nclick Accounts\ngo G2:2\nenter 1210\n" +
                         filed + "go TN\nenter TREATED\nexpect G2:1 = 1210\nexpect G2:2 = 5040\n"),
            "");
}

// What was deleted adds nothing to what comes out, nor does a refused item hold the sheet. Lots don't list
// voided sheets.
TEST_F(seed_plant, costs_follow_deleted_lines) {
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.A25 | 1000\ngo IT:1\nenter ALF301.A31\n"
                   "message add it now\nanswer Y\nenter 900\ngo IF:2\nenter ALF301.A26 | 500\n"
                   "expect AT:1 = 2.9167\ngo IF:2\npress Ctrl+Delete\nexpect AT:1 = 1.7778\n"
                   "go IT:2\nenter NOSUCH\nmessage Item not found\nanswer\npress Ctrl+Delete\n" +
                   filed + "press F9\n" + lot_is("ALF301.A31", "900.0000", "1.7778") +
                   "open PROCESS\ngo PN\nenter P501\nexpect @ = Select:\n" + undone("V") +
                   "press F9\nopen LOTCOST\nenter ALF301.A31\nexpect DOC:1 empty\n" +
                   // The third of two lots is made of both, until one turns out to have gone in by mistake.
                   "pass add it now | Y\nopen PROCESS\nenter H\ngo IF:1\nenter ALF301.A25 | 40\n"
                   "enter ALF301.A27 | 440\ngo IT:1\nenter ALF301.N1 | 70 | ALF301.N2 | 90\n"
                   "enter ALF301.N3 | 110\nexpect AT:3 = 1.7100\ngo IF:1\npress Ctrl+Delete\n"
                   "expect AT:3 = 1.7200\n"
                   // A third lot of two varieties costs what its own does.
                   "press F6\nenter H\ngo IF:1\nenter ALF301.A25 | 100 | CLV12.C3 | 50\ngo IT:1\n"
                   "enter ALF301.N1 | 60 | CLV12.N1 | 50 | ALF301.N2 | 30\nexpect AT:3 = 1.6000\n"
                   // The right lot goes in where the wrong one was deleted
                   "press F6\nenter H\ngo IF:1\nenter ALF301.A25 | 100\ngo IT:1\nenter ALF301.N1 | 90\n"
                   "expect AT:1 = 1.6000\ngo IF:1\npress Ctrl+Delete\nexpect AT:1 empty\ngo IF:1\n"
                   "enter ALF301.A26 | 100\nexpect AT:1 = 2.0500\n"
                   // What somebody has told stays
                   "go AT:1\nenter 2.50\ngo IF:1\npress Ctrl+Delete\nexpect AT:1 = 2.5000\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

const std::string without_standard =
    "pass add it now | Y\nopen INVENTORY\nenter ALF301\nclick Details\ngo STDCOST\n"
    "press Delete Enter F10\npress F9\n";

// 500 pounds at 2.00 were cleaned before others came at 3.00. Their quantity was mistyped, or their lot.
TEST_F(seed_plant, takes_the_right_seed_at_what_it_cost_when_the_sheet_was_filed) {
  for (const char* mistyped : {"ALF301.K1 | 50", "ALF301.A26 | 500"}) {
    SCOPED_TRACE(mistyped);
    sample_company corrected("seed");
    EXPECT_EQ(corrected.play(without_standard + "open VB\n" + bought("K-1", 1000, "2.00") +
                             "press F9\nopen PROCESS\nenter 1\ngo IF:1\nenter " + mistyped +
                             "\ngo IT:1\nenter ALF301.K2 | 450\n" + filed + "press F9\nopen VB\n" +
                             bought("K-2", 1000, "3.00") +
                             "press F9\nopen PROCESS\ngo PN\nenter P501\nexpect @ = Select:\ngo IF:1\n"
                             "enter ALF301.K1 | 500\nexpect AF:1 = 2.0000\n" +
                             filed + "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL = 4000.00\n" +
                             "go LOT\nenter ALF301.K2\nexpect ALL = 900.00\n"),
              "");
    EXPECT_EQ(corrected.check(), "");
  }
}

// 1000 pounds at 2.00 were cleaned, and then the last 100 of the lot, at 3.00, too.
TEST_F(seed_plant, leaves_no_worth_in_a_lot_when_the_sheet_takes_the_rest) {
  EXPECT_EQ(
      company.play(without_standard + "open VB\n" + bought("K-1", 1000, "2.00") +
                   "press F9\nopen PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.K1 | 1000\ngo IT:1\n"
                   "enter ALF301.K2 | 900\n" +
                   filed + "press F9\nopen VB\n" + bought("K-2", 100, "3.00") +
                   "press F9\nopen PROCESS\ngo PN\nenter P501\nexpect @ = Select:\ngo QF:1\nenter 1100\n"
                   "expect AF:1 = 2.0909\n" +
                   filed +
                   "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL empty\ngo LOT\nenter ALF301.K2\n"
                   "expect ALL = 2300.00\n"),
      "");
  // What somebody has told that it costs goes on costing that.
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 1\ngo IF:1\nenter CLV12.C3 | 40\ngo AF:1\n"
                         "enter 2.71\ngo IT:1\nenter CLV12.K5 | 40\npress F10\n"
                         "message CLV12.C3 was taken at another cost than it has\nanswer\nexpect DE empty\n"
                         "go PN\nenter P502\nexpect @ = Select:\ngo QF:1\nenter 53\nexpect AF:1 = 2.7100\n"
                         "press F8\nmessage or delete\nanswer D\nexpect @ = Add:\n"),
            "");
  // The rest that was taken at 160.00, 300 pounds, is that also when the sheet is un-voided after more came.
  const std::string sheet = "enter 1,K\ngo IF:1\nenter ", find = "go PN\nenter P503\nexpect @ = Select:\n";
  EXPECT_EQ(
      company.play("pass add it now | Y\npass used at its former cost\nopen PROCESS\n" + sheet +
                   "ALF301.A25 | 100\ngo IT:1\nenter ALF301.K3 | 300\n" + filed + sheet +
                   "ALF301.K3 | 300\ngo IT:1\nenter ALF301.K4 | 300\n" + filed + sheet +
                   "ALF301.A25 | 100\ngo IT:1\nenter ALF301.K3 | 100\n" + filed + find + undone("V") + find +
                   undone("U") + "press F9\nopen LOTCOST\nenter ALF301.K3\nexpect ALL = 160.00\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// While the sheet is typed, somebody mends the price of what lies in the lot that it fills: from 3.00
// to 4.00, and then to 5.00.
TEST_F(seed_plant, fills_a_lot_at_the_cost_that_it_has_when_the_sheet_is_filed) {
  const auto bought = [](const char* line, const char* price) {
    return "enter BASIN | " + std::string(line) + "\ngo UP:1\nenter " + price +
           "\npress F10\nexpect NM empty\n";
  };
  const auto mended = [](const char* price) {
    return "open VB\ngo VB\nenter 6002\nexpect @ = Select:\ngo UP:1\nenter " + std::string(price) +
           "\npress F10\nexpect NM empty\npress F9\nexpect screen PROCESS\n";
  };
  const std::string cleaned =
      "go PR\nenter 1\ngo IF:1\nenter ALF301.K1 | 20\ngo IT:1\nenter ALF301.K2 | 20\n";
  EXPECT_EQ(company.play("pass add it now | Y\npass used at its former cost\nopen INVENTORY\nenter ALF301\n"
                         "click Details\ngo STDCOST\npress Delete Enter F10\npress F9\nopen VB\n" +
                         bought("K-1 | 100 | ALF301.K1", "2.00") + bought("K-2 | 40 | ALF301.K2", "3.00") +
                         "press F9\nopen PROCESS\n" + cleaned + "expect AT:1 = 3.0000\n" + mended("4.00") +
                         filed + "go PN\nenter P501\nexpect AT:1 = 4.0000\npress F6\n" +
                         // What somebody has told stays
                         cleaned + "go AT:1\nenter 2.50\n" + mended("5.00") + filed +
                         "press F9\nopen LOTCOST\nenter ALF301.K2\nexpect ALL = 330.00\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// A cost that has changed since doesn't change what a sheet took, and what it took doesn't change the lot
// again.
TEST_F(seed_plant, files_a_sheet_again_without_moving_a_cent) {
  const std::string bought_dearer =
                        "open VB\nenter BASIN | Z-1\ngo QO:1\nenter 5000 | ALF301.A25\ngo UP:1\nenter 3.00\n"
                        "press F10\nexpect NM empty\npress F9\n",
                    costs = lot_is("ALF301.A25", "13400.0000", "1.8052") +  // 8400 at 1.60 and 5000 at 2.15
                            lot_is("ALF301.A26", "37700.0000", "1.9741");   // 28500 at 2.05 and 15999.72 more
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.A25 | 10000\ngo IT:1\nenter ALF301.A26\n"
                   "go QT:1\nenter 9200\n" +
                   filed + "press F9\n" + bought_dearer + costs +
                   "open PROCESS\ngo PN\nenter P501\ngo DE\nenter Cleaned in March\n" + filed + "press F9\n" +
                   costs),
      "");
  EXPECT_EQ(company.check(), "");
}

// A new lot costs what went into it, also where nobody has asked to spread that, and where its cost is told
// last. Of a copied sheet costs are spread anew.
TEST_F(seed_plant, gives_what_comes_out_the_cost_of_what_went_in) {
  EXPECT_EQ(
      company.play(
          "pass add it now | Y\nopen PROCESS\nenter 1\ngo IF:1\nenter ALF301.A25 | 1000\ngo IT:1\n"
          "enter ALF301.A31 | 850\nenter ALF301.SCR | 50\nexpect XT:1 = 1360.00\nexpect XT:2 = 80.00\n" +
          filed +
          "enter 8\ngo IF:1\nenter WHT88.W3 | 100\ngo AF:1\nenter 0.15\nexpect AT:1 = 0.1500\n"
          "press F6\n"
          "enter 1,K\ngo IF:1\nenter ALF301.A25 | 1000\ngo IT:1\nenter ALF301.A26 | 920\n"
          "expect AT:1 = 1.7391\npress Alt+F10\nmessage Copy this record\nanswer Y\nexpect @ = Add:\n"
          "expect AT:1 = 1.7391\n"),
      "");
}

// It costs nothing yet, as nobody knows its price. What comes out has cost what the other lot did.
TEST_F(seed_plant, gives_what_comes_out_the_cost_of_all_lots_also_when_the_first_has_none) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter 1\ngo IF:1\nenter ALF301.A25 | 100\ngo AF:1\n"
                   "enter 0\ngo IF:2\nenter ALF301.A26 | 900\ngo AF:2\nenter 2\ngo IT:1\n"
                   "enter ALF301.N1\ngo QT:1\nenter 900\nexpect AT:1 = 1.8000\n"),
      "");
}

// 84 bushels of rye came out of 149 pounds of clover by mistake. The next ones cost what rye does; and so do
// those that are put back where all was sold.
TEST_F(seed_plant, forgets_what_seed_has_cost_that_never_came_into_a_lot) {
  const std::string mistake = "enter D\ngo IF:1\nenter CLV12.C3 | 149\ngo IT:1\nenter ",
                    corrected = " | 84\n" + filed + "go PN\nenter P50";
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\n" + mistake + "RYE7.N1" + corrected +
                         "1\nexpect @ = Select:\ngo IT:1\nenter CLV12.N1\n" + filed +
                         "enter 1\ngo IF:1\nenter RYE7.R9 | 100\ngo IT:1\nenter RYE7.N1 | 95\n"
                         "expect AT:1 = 7.9500\npress F6\nenter 5\ngo IF:1\nenter RYE7.R8 | 240\n" +
                         filed + mistake + "RYE7.R8" + corrected + "3\nexpect @ = Select:\n" + undone("V") +
                         "press F9\nopen LOT\nenter RYE7.R8\nexpect ONHAND empty\nexpect COST = 7.5000\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Ten bushels of a lot that was said to cost 6.25 were sold before any came. What was then bought was another
// lot's, and tells nothing of the next ten.
TEST_F(seed_plant, keeps_what_a_lot_was_said_to_cost_when_a_purchase_was_not_for_it) {
  const std::string invoiced =
                        "open NV\nenter LINDEN\ngo QO:1\nenter 10 | RYE7.N1\npress F10\nexpect NA empty\n",
                    purchased = "press F10\nexpect NM empty\n";
  EXPECT_EQ(
      company.play("pass are taken | Y\npass add it now | Y\npass Quantity on Hand\npass its former cost\n"
                   "open PROCESS\nenter D\n"
                   "go IT:1\nenter RYE7.N1\npress F6\npress F9\nopen LOT\nenter RYE7.N1\ngo COST\n"
                   "enter 6.25\npress F10\npress F9\n" +
                   invoiced + "press F9\nopen VB\nenter HOLM | X1\ngo QO:1\nenter 100 | RYE7.N1\n" +
                   "go UP:1\nenter 9.00\n" + purchased +
                   "go VB\nenter 6001\nexpect @ = Select:\ngo IN:1\nenter RYE7.R9\npress F10\n"
                   "message Others have taken 10 Bushels more of RYE7.N1 than has come\nanswer\n"
                   "expect NM empty\npress F9\n" +
                   invoiced + "press F9\n" + lot_is("RYE7.N1", "-20.0000", "6.2500")),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_plant, gives_what_came_out_the_cost_of_the_lot_that_really_went_in) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 1\ngo IF:1\nenter BRM40.B7 | 50\ngo IT:1\n"
                         "enter CLV12.W2 | 43\nexpect AT:1 = 2.4800\n" +
                         filed +
                         "go PN\nenter P501\nexpect @ = Select:\ngo IF:1\nenter BIGBLUE.N2\n"
                         "expect AT:1 = 8.6000\ngo AF:1\nenter 9.00\nexpect AT:1 = 9.0000\n" +
                         filed),
            "");
  EXPECT_EQ(company.check(), "");
}

// Two lots become one: 1000 pounds at 1.60 and 500 at 2.05 or, corrected, 1000 at 2.50.
TEST_F(seed_plant, gives_a_lot_that_several_were_put_into_the_cost_of_all_of_them) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter ALF301.A25 | 1000\n"
                   "enter ALF301.A26 | 500\ngo IT:2\npress Ctrl+Delete\ngo IT:1\nenter ALF301.N1 | 1500\n"
                   "expect AT:1 = 1.7500\ngo IT:2\nenter ALF301.N2 | 100\nexpect AT:1 = 1.6000\n"
                   "go IT:2\npress Ctrl+Delete\nexpect AT:1 = 1.7500\n" +
                   filed +
                   "go PN\nenter P501\nexpect @ = Select:\ngo QF:2\nenter 1000\nexpect AT:1 = 1.8250\n"
                   "go AF:2\nenter 2.50\nexpect AT:1 = 2.0500\n" +
                   filed),
      "");
  EXPECT_EQ(company.check(), "");
}

// K by mistake, on a new sheet and on a filed one. A cost that was typed stays.
TEST_F(seed_plant, takes_back_what_it_has_spread_over_all_lines) {
  const std::string spread = "go PR\nenter 3,K\nexpect AT:1 = 2.2588\nexpect AT:2 = 2.2588\n",
                    undone = "go PR\nenter 3\n", own = "expect AT:1 = 2.0500\nexpect AT:2 = 1.7900\n",
                    again = filed + "go PN\nenter P501\nexpect @ = Select:\n";
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter 3\ngo IF:1\nenter ALF301.A26 | 100\ngo IF:2\n"
                   "enter CLV12.C3 | 100\ngo IT:1\nenter ALF301.N1 | 90\ngo IT:2\nenter CLV12.N2 | 80\n" +
                   own + spread + undone + own + spread + again + undone + own + spread +
                   "go AT:1\nenter 2.00\nexpect AT:2 = 2.5500\n" + undone +
                   "expect AT:1 = 2.0000\nexpect AT:2 = 1.7900\nclick Accounts\ngo CT:2\nenter Z,K\n"
                   "expect AT:2 = 4.8000\ngo CT:2\nenter Z\nexpect AT:2 = 1.7900\nclick Seed\n" +
                   again),
      "");
  EXPECT_EQ(company.check(), "");
}

// A lot was said to cost 2.15 before any seed came there.
TEST_F(seed_plant, fills_a_lot_at_the_cost_that_it_was_said_to_have_when_nothing_is_spread_any_more) {
  EXPECT_EQ(
      company.play("open LOT\nenter K1 | ALF301\ngo COST\nenter 2.15\npress F10\nexpect @ = Filed. Add:\n"
                   "press F9\nopen PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.A25 | 500\ngo IT:1\n"
                   "enter ALF301.K1 | 400\nexpect AT:1 = 2.0000\n" +
                   filed + "go PN\nenter P501\nexpect @ = Select:\ngo PR\nenter 1\nexpect AT:1 = 2.1500\n" +
                   filed + "press F9\n" + lot_is("ALF301.K1", "400.0000", "2.1500")),
      "");
}

// 5 pounds have 6 cents of the 12.40 for bags in them, and 900 pounds 11.16.
TEST_F(seed_plant, makes_up_the_cost_of_many_pounds_that_were_few_as_the_lots) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.A25 | 1000\n"
                         "enter BAG50.24 | 20\ngo IT:1\nenter ALF301.A31 | 1000\n" +
                         filed + "enter 8\ngo IF:1\nenter ALF301.A31 | 5\n" + filed +
                         "go PN\nenter P502\nexpect @ = Select:\ngo QF:1\nenter 900\ngo IT:1\n"
                         "enter ALF301.A26\nexpect QT:1 = 900\n" +
                         filed),
            "");
  const int db = company.open();
  const seed_goods bagged(index_cursor(db, lot::table, lot::index::number).is("A31").first(), db);
  EXPECT_EQ(worth_of_stock(bagged)[cost_category::packaging], 124);
}

// The accounts don't hear of it, so the seed takes the 1600.00 along that it was worth: then, from a line
// that is posted, nothing.
TEST_F(seed_plant, keeps_lots_worth_what_the_books_say_when_a_move_isnt_posted) {
  const std::string moved =
                        "go IF:1\nenter ALF301.A25 | 1000\ngo IT:1\nenter ALF301.A26\ngo QT:1\nenter 900\n",
                    worth = "press F9\nopen LOTCOST\nenter ALF301.A26\nexpect ALL = 60025.00\npress F9\n";
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1,T\n" + moved + filed + "go PN\nenter P501\ngo DE\nenter Again\n" +
                   filed + worth + "open PROCESS\nenter 1\n" + moved + "click Accounts\ngo CT:1\nenter T\n" +
                   filed + worth),
      "");
  // It was to be posted after all: 900 pounds at 2.05.
  const std::string was_counted_today = "pass used at its former cost\n";
  EXPECT_EQ(company.play(was_counted_today +
                         "open PROCESS\ngo PN\nenter P501\nexpect @ = Select:\ngo PR\nenter 1\n" + filed +
                         "press F9\nopen LOTCOST\nenter ALF301.A26\nexpect ALL = 60270.00\npress F9\n"),
            "");
  // Or not, at whatever cost that was.
  const std::string find = "open PROCESS\ngo PN\nenter P501\nexpect @ = Select:\n";
  EXPECT_EQ(company.play(was_counted_today + find + "go AF:1\nenter 4\n" + filed + "press F9\n" + find +
                         "go PR\nenter 1,T\n" + filed + worth),
            "");
  EXPECT_EQ(company.check(), "");
}

// A bag of corn for 116.50 weighs 50.6 pounds.
TEST_F(seed_plant, values_seed_that_comes_out_of_another_species_by_the_pound) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 1\ngo IF:1\nenter CRN4210.4210-F | 10\n"
                         "go IT:1\nenter ALF301.N1\ngo QT:1\nenter 500\nexpect AT:1 = 2.3009\n"),
            "");
}

// 900 and 40 pounds at 2.1809 would be 2050.05.
TEST_F(seed_plant, shows_what_comes_out_to_the_cent_as_it_is_posted) {
  const std::string all = "expect XF:1 = 2050.00\nexpect XT:1 = 1962.76\nexpect XT:2 = 87.24\n";
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.A26 | 1000\n"
                         "go IT:1\nenter ALF301.K1 | 900 | ALF301.SCR | 40\n" +
                         all + filed + "go PN\nenter P501\nexpect @ = Select:\n" + all),
            "");
}

// What comes back into its lot isn't made of the other lot that was meant on the next line.
TEST_F(seed_plant, lets_seed_that_comes_back_cost_the_same_when_another_line_is_put_right) {
  EXPECT_EQ(
      company.play("pass at another cost\nopen PROCESS\nenter D\ngo IF:1\nenter ALF301.A25 | 300\ngo IF:2\n"
                   "enter CLV12.C3 | 20\ngo QT:1\nenter 50\nexpect AT:1 = 1.6000\n" +
                   filed +
                   "go PN\nenter P501\nexpect @ = Select:\ngo IF:2\nenter ALF301.A27\n"
                   "expect IT:2 = ALF301.A27\nexpect AT:1 = 1.6000\n"),
      "");
}

// 700 bushels at 8.80 are 42000 pounds at 0.1467, or 6161.40.
TEST_F(seed_plant, spreads_costs_to_the_cent_also_when_a_filed_sheet_is_told_to) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter WHT88.W2 | 700\ngo IT:1\n"
                   "enter ALF301.M9\ngo TH:1\nenter 25LB BAG\n" +
                   filed + "go PN\nenter P501\nexpect @ = Select:\ngo PR\nenter 8,K\n" + filed +
                   "press F9\nopen LOTCOST\nenter ALF301.M9\nexpect ALL = 6160.00\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Screenings are worth what they bring; the clean seed bears the rest of the 1600.00.
TEST_F(seed_plant, spreads_only_what_a_told_cost_leaves) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.A25 | 1000\n"
                   "go IT:1\nenter ALF301.A26\ngo QT:1\nenter 800\ngo IT:2\nenter ALF301.SCR\ngo QT:2\n"
                   "enter 200\nexpect AT:1 = 1.6000\ngo AT:2\nenter 0.10\nexpect AT:1 = 1.9750\ngo QT:1\n"
                   "enter 790\nexpect AT:1 = 2.0000\nexpect AT:2 = 0.1000\npress F11\nexpect @ = Select:\n"
                   "go QF:1\nenter 1100\nexpect AT:1 = 2.2025\nexpect AT:2 = 0.1000\ngo AT:2\n"
                   "press Delete\npress Enter\nexpect AT:1 = 1.7778\nexpect AT:2 = 1.7778\ngo AT:1\nenter 2\n"
                   "expect AT:2 = 0.9000\ngo AT:2\nenter 1\nexpect AT:1 = 1.9747\n"
                   // Nobody shares the rest of a single line.
                   "press F6\ngo PR\nenter 1,K\ngo IF:1\nenter ALF301.A25 | 1000\ngo IT:1\n"
                   "enter ALF301.A26\ngo QT:1\nenter 800\ngo AT:1\nenter 0.80\ngo QF:1\nenter 1100\n"
                   "expect AT:1 = 0.8000\n"
                   // K was forgotten until the screenings had their cost.
                   "press F6\ngo PR\nenter 1\ngo IF:1\nenter ALF301.A25 | 1000\ngo IT:1\nenter ALF301.A26\n"
                   "go QT:1\nenter 800\ngo IT:2\nenter ALF301.SCR\ngo QT:2\nenter 200\ngo AT:2\nenter 0.10\n"
                   "go PR\nenter 1,K\nexpect AT:1 = 1.9750\nexpect AT:2 = 0.1000\n"),
      "");
}

// It was no write-down: 900 pounds came out of 1000 at 1.60. Filed, its costs are those of seed.
TEST_F(seed_plant, costs_what_went_in_when_a_write_down_turns_out_to_be_cleaning) {
  const std::string find = "go PN\nenter P501\nexpect @ = Select:\n";
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\ngo IT:1\nenter ALF301.A31\npress F6\nenter "
                         "F\ngo IF:1\nenter ALF301.A25 | 1000\n"
                         "go IT:1\nenter ALF301.A31\ngo QT:1\nenter 900\nexpect AT:1 empty\n" +
                         filed + find + "go PR\nenter 1\nexpect AT:1 = 1.6000\n" + filed + "press F9\n" +
                         lot_is("ALF301.A31", "900.0000", "1.6000") + "open PROCESS\n" + find +
                         "go PR\nenter F\nexpect AT:1 empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
  const int db = company.open();
  index_cursor lots(db, lot::table, lot::index::number);
  const record_ptr lot(rcred(db, lots.is("A25").first()));
  EXPECT_EQ(text_in(lot.get(), lot::text::cost_market), "");
}

// 300 pounds of it had cost 480.00. Its sheet is voided: they cost what this alfalfa usually does, not
// nothing.
TEST_F(seed_plant, sells_at_the_usual_cost_what_no_sheet_has_brought_by_now) {
  EXPECT_EQ(company.play(
                "pass add it now | Y\npass Prebuy\npass Others have taken\nopen PROCESS\nenter 1\ngo IF:1\n"
                "enter ALF301.A25 | 5000\ngo IT:1\nenter ALF301.N9 | 4500\n" +
                filed +
                "press F9\nopen NV\nenter RUSK\ngo QO:1\nenter 300 | ALF301.N9\npress F10\n"
                "expect NA empty\npress F9\nopen PROCESS\ngo PN\nenter P501\nexpect @ = Select:\n" +
                undone("V") +
                "press F9\nopen LOTCOST\nenter N9\npress F7\nmessage Correct them\nanswer Y\npress F9\n"
                "open GL\nenter 5020\nexpect BALANCE = 645.00\n"),
            "");
  EXPECT_EQ(company.check(), "");
}
}
