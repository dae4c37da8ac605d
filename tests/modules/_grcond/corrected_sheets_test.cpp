// Mistakes on the sheets of a seed plant that are put right.
#include "grkit/lot_moves.h"
#include "rightskit/rightskit.h"
#include "seed_plant.h"

namespace {

TEST_F(seed_plant, files_no_sheet_without_the_customer_who_was_mistyped) {
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo IF:1\nenter ALF301.A25 | 1200\ngo QT:1\nenter 900\n"
                         "go NA\ntype ZQXW\npress F10\nmessage add it now\nanswer N\nmessage Name error\n"
                         "answer\nexpect NA = ZQXW\ngo NA\npress Ctrl+A\nenter RUSK\n" +
                         filed),
            "");
}

// Ten pounds of alfalfa became eleven of clover, and lie where the right lot lay.
TEST_F(seed_plant, keeps_what_was_told_of_other_seed_when_what_goes_in_is_corrected) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter ALF301.A26 | 70\n"
                         "go IT:1\nenter CLV12.N4\nexpect QT:1 = 70\ngo QF:1\nenter 80\n"
                         "expect QT:1 = 80\ngo QT:1\nenter 11\ngo QF:1\nenter 10\nexpect QT:1 = 11\n"
                         "expect TLO:1 = WH1\ngo IF:1\nenter ALF301.A27\nexpect TLO:1 = WH2\n"
                         "go IF:1\nenter ALF301.A26\nexpect TLO:1 = WH1\ngo TLO:1\nenter WH2\n"
                         "go IF:1\nenter ALF301.A27\ngo IF:1\nenter ALF301.A26\nexpect TLO:1 = WH2\n"),
            "");
  // The right lot lies nowhere in particular.
  EXPECT_EQ(company.play("pass add it now | Y\nopen VB\nenter HOLM | X-1 | 100 | ALF301.A30\ngo UP:1\n"
                         "enter 2.00\npress F10\nexpect NM empty\npress F9\n"
                         "open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A27 | 70\ngo IT:1\nenter CLV12.N5\n"
                         "expect TLO:1 = WH2\ngo IF:1\nenter ALF301.A30\nexpect TLO:1 empty\n"
                         "go IF:1\nenter ALF301.A26\nexpect TLO:1 = WH1\n"),
            "");
  // 84 bushels of rye were 84 pounds of brome. A bushel of rye has 56 pounds, one of alfalfa 60. Bags of
  // 80,000 seeds stay as many, whatever these weigh.
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter RYE7.R9 | 84\n"
                         "go IT:1\nenter BRM40.N4\nexpect QT:1 = 4704\nexpect U2:1 = L\n"
                         "go IT:1\nenter RYE7.N4\nexpect QT:1 = 84\nexpect U2:1 = B\n"
                         "go IF:2\nenter ALF301.A26 | 28\ngo IT:2\nenter RYE7.N4\nexpect QT:2 = 0.5\n"
                         "go QF:2\nenter 56\nexpect QT:2 = 1\n"
                         "go IF:3\nenter CRN4210.4210-F | 20\ngo IT:3\nenter CRN5518.N1\n"
                         "expect QT:3 = 20\nexpect AT:3 = 116.5000\n"),
            "");
}

// 1000 pounds of alfalfa went in, no bushels of rye; they lay in WH2. Package, place, cost and account were
// told for what comes out, whatever it is.
TEST_F(seed_plant, keeps_what_was_told_of_a_line_when_its_seed_is_corrected) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter RYE7.R9 | 1000\n"
                         "go IT:1\nenter CLV12.N2\ngo TH:1\nenter 25LB BAG:BIN4\ngo AT:1\nenter 2.40\n"
                         "click Accounts\ngo G4:1\nenter 5200\ngo IT:1\nenter ALF301.N1\n"
                         "expect G4:1 = 5200\nclick Seed\ngo IF:1\nenter ALF301.A26\nexpect QF:1 = 1000\n"
                         "expect QT:1 = 1000\nexpect TH:1 = 25LB BAG\nexpect TLO:1 = BIN4\n"
                         "expect AT:1 = 2.4000\n" +
                         filed +
                         "enter 7\ngo IF:1\nenter CLV12.C3\ngo FLO:1\nenter WH2\ngo IF:1\n"
                         "enter ALF301.A26\nexpect FLO:1 = WH2\nexpect QT:1 = 6000\n"
                         "click Accounts\ngo IT:1\nenter CRN4210.N3\nexpect G3:1 = 1200\n"),
            "");
  // So does a cost, by the pound or the bushel, and when the sheet has been filed with the wrong lot.
  EXPECT_EQ(
      company.play("pass add it now | Y\npass at another cost\nopen PROCESS\nenter 8\n"
                   "go IF:1\nenter ALF301.A27 | 1000\n"
                   "go AF:1\nenter 2.25\ngo U1:1\nenter B\nexpect AF:1 = 135.0000\n"
                   "go IF:1\nenter ALF301.A25\nexpect AF:1 = 135.0000\ngo IT:1\nenter ALF301.N6\n" +
                   filed + "press F2\ngo IF:1\nenter ALF301.A26\nexpect AF:1 = 135.0000\n" + "press F10\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 4500 pounds of alfalfa came out of the 5000, and no rye.
TEST_F(seed_plant, lets_the_right_seed_out_of_cleaning) {
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1\ngo IF:1\nenter RYE7.R9 | 5000\ngo QT:1\nenter 4500\n"
                   "go IF:1\nenter ALF301.A25\nexpect IT:1 = ALF301.A25\nexpect QT:1 = 4500\n"
                   "expect U2:1 = L\nexpect XT:1 = 7200.00\n" +
                   filed + "press F2\ngo IF:1\nenter CLV12.C3\nexpect IT:1 = CLV12.C3\nexpect QT:1 = 4500\n"),
      "");
}

// Less comes out of cleaning, all that is bagged, also in a new lot.
TEST_F(seed_plant, lets_as_much_out_into_a_new_lot_as_the_right_process_does) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter ALF301.A27 | 70\n"
                         "go IT:1\nenter ALF301.N4\nexpect QT:1 = 70\ngo PR\npress Ctrl+A\nenter 1\n"
                         "expect QT:1 empty\ngo PR\npress Ctrl+A\nenter 8\nexpect QT:1 = 70\n"),
            "");
  // Also as other seed, by its weight.
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter RYE7.R9 | 84\n"
                         "go IT:1\nenter BRM40.N4\nexpect QT:1 = 4704\ngo PR\npress Ctrl+A\nenter 1\n"
                         "expect QT:1 empty\ngo PR\npress Ctrl+A\nenter 8\nexpect QT:1 = 4704\n"),
            "");
}

// Clover lay in WH1, and so does the new lot that is made of it.
TEST_F(seed_plant, places_a_new_lot_that_is_inserted_into_a_filed_sheet) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter ALF301.A27 | 70\n"
                         "press F10\nexpect @ = Add:\npress F2\nexpect @ = Select:\ngo IF:1\npress Ctrl+B\n"
                         "enter CLV12.C3 | 30\ngo IT:1\nenter CLV12.N4\n"
                         "expect TLO:1 = WH1\nexpect TLO:2 = WH2\n"),
            "");
}

// Of what was moved, the alfalfa was wrong, and the brome was forgotten. Then the wrong lot was cleaned.
TEST_F(seed_plant, lets_out_what_goes_into_a_filed_sheet_later) {
  EXPECT_EQ(company.play("open PROCESS\nenter 7\ngo IF:1\nenter ALF301.A26 | 1000\npress F11\n"
                         "expect @ = Select:\ngo IF:1\npress Ctrl+A Delete Enter\ngo IF:1\nenter CLV12.C3\n"
                         "expect IT:1 = CLV12.C3\nexpect QT:1 = 1000\ngo IF:2\nenter BRM40.B7 | 70\n"
                         "expect IT:2 = BRM40.B7\nexpect QT:2 = 70\npress F10\nexpect @ = Add:\n"
                         "enter 1\ngo IF:1\nenter ALF301.A25 | 1000\ngo QT:1\nenter 900\npress F11\n"
                         "expect @ = Select:\ngo IF:1\npress Ctrl+A Delete Enter\ngo IF:1\n"
                         "enter ALF301.A26\nexpect IT:1 = ALF301.A26\n"),
            "");
}

// Other alfalfa went in than the sheet was filed with. Once N5 holds more than that, it stays where it lies.
TEST_F(seed_plant, places_a_lot_that_a_filed_sheet_has_made_where_the_right_seed_lay) {
  const auto corrected = [](const std::string& wrong, const std::string& right) {
    return "pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter ALF301." + wrong +
           " | 70\ngo IT:1\nenter ALF301.N5\n" + filed + "press F2\ngo IF:1\nenter ALF301." + right + "\n";
  };
  EXPECT_EQ(company.play(corrected("A27", "A26") + "expect TLO:1 = WH1\n" + filed), "");
  EXPECT_EQ(company.play(corrected("A26", "A27") + "expect FLO:1 = WH2\nexpect TLO:1 = WH1\n"), "");
  // Unless it was told to lie there
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter ALF301.A27 | 70\n"
                         "go IT:1\nenter ALF301.N6\ngo TLO:1\nenter WH2\n" +
                         filed + "press F2\ngo IF:1\nenter ALF301.A26\nexpect TLO:1 = WH2\n"),
            "");
  // Nor does a lot go there that has other seed, in other packages
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1\ngo IF:1\nenter BRM40.B7 | 70\ngo IT:1\nenter ALF301.A28 | 60\n"
                   "go TH:1\nenter TOTE 2000LB\n" +
                   filed + "press F2\ngo IF:1\nenter WHT88.W2\nexpect FLO:1 = WH2\nexpect TLO:1 = WH1\n"),
      "");
}

// 20 bags, 1000 pounds: they were 20 pounds for 41.00 then.
TEST_F(seed_plant, takes_as_many_bags_of_the_right_variety) {
  const std::string
      variety = "go IF:1\nenter CLV12.C3\ngo IF:1\nenter ALF301.A26\nexpect U1:1 = U\nexpect QF:1 = 20\n",
      bags = "go IF:1\nenter ALF301.A26\ngo U1:1\npress Ctrl+A\nenter U\ngo QF:1\npress Ctrl+A\nenter 20\n";
  EXPECT_EQ(company.play("open PROCESS\nenter 7\n" + bags + variety +
                         "expect XF:1 = 2050.00\nexpect XT:1 = 2050.00\n"),
            "");
  EXPECT_EQ(
      company.play("open BLEND\n" + bags + variety + "expect UF:1 = 102.5000\nexpect UT:1 = 102.5000\n"), "");
}

// 70 pounds of rye became 70 bushels, as clover is counted by the pound.
TEST_F(seed_plant, counts_seed_as_before_when_a_slip_is_put_right) {
  const std::string rye = "go IF:1\nenter RYE7.R9\n",
                    shown = "expect U1:1 = L\nexpect QF:1 = 70\nexpect XF:1 = 9.94\n";
  EXPECT_EQ(company.play("pass Nothing comes out | Y\nopen PROCESS\nenter H\n" + rye +
                         "go U1:1\nenter L\ngo QF:1\nenter 70\n" + shown +
                         "press F11\nexpect @ = Select:\ngo IF:1\nenter CLV12.C3\n" + rye + shown +
                         "press F6\npress F9\nopen BLEND\n" + rye +
                         "go U1:1\nenter L\ngo QF:1\nenter 70\n"
                         "go IF:1\nenter CLV12.C3\n" +
                         rye + "expect U1:1 = L\nexpect QF:1 = 70\n"),
            "");
}

// 400 bags at 105.00 became 480, 200 pounds of screenings as many bushels, and 8.60 a bushel 8.598.
TEST_F(seed_plant, keeps_figures_that_were_told_for_another_unit_than_stood_there) {
  EXPECT_EQ(company.play("pass add it now | Y\npass Abandon | Y\nopen PROCESS\nenter 6\ngo IT:1\n"
                         "enter ALF301.A26\ngo QT:1\nenter 400\ngo AT:1\nenter 105\ngo U2:1\nenter B\n"
                         "go U2:1\nenter U\nexpect QT:1 = 400\nexpect AT:1 = 105.0000\npress F6\n"
                         "enter 6\ngo IT:1\nenter WHT88.W2\ngo AT:1\nenter 8.60\ngo U2:1\nenter L\n"
                         "go QT:1\nenter 400\ngo U2:1\nenter B\nexpect QT:1 = 400\nexpect AT:1 = 8.6000\n"
                         "press F6\nenter 1\ngo IF:1\nenter ALF301.A25 | 5000\ngo IT:1\n"
                         "enter ALF301.N1 | 4600\ngo U2:1\nenter B\ngo IT:2\nenter ALF301.N2 | 200\n"
                         "expect U2:2 = B\ngo U2:1\nenter L\nexpect U2:2 = L\nexpect XT:2 = 320.00\n" +
                         filed + "press F9\n" + lot_is("ALF301.N2", "200.0000", "1.6000")),
            "");
}

// 5000 pounds in bags of 50 are 100 of them. Wheat that was put into pounds by mistake came out at 8.802.
TEST_F(seed_plant, counts_what_comes_out_as_was_told_before_its_seed_was_named) {
  EXPECT_EQ(company.play("pass add it now | Y\npass Abandon | Y\nopen PROCESS\nenter 8\ngo U2:1\nenter U\n"
                         "go IF:1\nenter ALF301.A25 | 5000\ngo TH:1\nenter 50LB BAG\nexpect U2:1 = U\n"
                         "expect QT:1 = 100\nexpect XT:1 = 8000.00\npress F6\nenter D\ngo IF:1\n"
                         "enter WHT88.W2 | 400\ngo U1:1\nenter L\ngo IT:1\nenter WHT88.N1\n"
                         "expect AT:1 = 8.8020\ngo U1:1\nenter B\nexpect AT:1 = 8.8000\n"),
            "");
}

// 1200 pounds were billed by mistake, at 3.500 for 100. + in the weight is all that came.
TEST_F(seed_plant, asks_before_it_bills_a_weight_that_was_corrected_meanwhile) {
  const std::string find = "press F9\nopen PROCESS\ngo PN\nenter P501\nexpect @ = Select:\n",
                    bill = "click Charges\ngo BIL:1\ntype X\nclick Invoice\n";
  EXPECT_EQ(
      company.play("pass Put that right there\nopen PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\n"
                   "enter ALF301.A25 | 1200\ngo QT:1\nenter 900\n" +
                   filed + find + bill + "expect screen NV\npress F9\n" + find + "go QF:1\nenter 1000\n" +
                   filed + "press F9\nopen NV\ngo NV\nenter 1001\n" + undone("V") + find + bill +
                   "message CLEANING is charged for 1200, but the sheet has 1000\nanswer N\ngo CW:1\n"
                   "type +\nexpect @ = Change:\nexpect CC:1 = 35.00\n" +
                   filed + find + bill + "expect screen NV\nexpect GT = 35.00\n"),
      "");
  // Whoever voids the sheet hears that its customer still owes that. Once no invoice has it, it follows the
  // next correction.
  EXPECT_EQ(company.play("pass Put that right there\n" + find +
                         "press F8\nmessage or delete\nanswer V\n"
                         "message An invoice has charges of this process\nanswer N\n"
                         "go QF:1\nenter 1100\n" +
                         filed + "press F9\nopen NV\ngo NV\nenter 1002\n" + undone("V") + find +
                         "go QF:1\nenter 1060\nexpect TC = 37.10\n" + filed +
                         "press F9\nopen NV\ngo NV\nenter 1002\n" + undone("U") + find +
                         "click Charges\nexpect CW:1 = 1000\nexpect TC = 35.00\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// What goes in is the template's until somebody names other seed. What he has told besides stays.
TEST_F(seed_plant, begins_anew_with_another_template_in_place_of_the_wrong_one) {
  const auto is_template = [](const std::string& name, const std::string& lot) {
    return "enter 1\ngo TN\nenter " + name + "\ngo FL\nenter 5\ngo IF:1\nenter " + lot +
           " | 100\ngo IT:1\nenter " + lot + " | 90\n" + filed;
  };
  EXPECT_EQ(
      company.play("open PROCESS\n" + is_template("ONE", "ALF301.A25") + is_template("TWO", "CLV12.C3") +
                   "go TN\nenter ONE\nexpect IF:1 = ALF301.A25\ngo TN\nenter TWO\n"
                   "expect IF:1 = CLV12.C3\nexpect IF:2 empty\nexpect IT:1 = CLV12.C3\n"
                   "expect DE = Clean, from blend template P502\ngo QF:1\nenter 70\ngo IT:1\n"
                   "enter CLV12.C1\ngo QT:1\nenter 60\ngo TN\nenter ONE\nexpect IF:1 = ALF301.A25\n"
                   "expect QF:1 = 70\nexpect IT:1 = CLV12.C1\nexpect QT:1 = 60\ngo IF:1\n"
                   "enter ALF301.A26\ngo TN\nenter TWO\nmessage TWO brings none\nanswer\n"
                   "expect IF:1 = ALF301.A26\npress F6\ngo QF:1\nenter 300\ngo TN\nenter ONE\n"
                   "expect QF:1 = 300\nexpect IF:2 empty\npress F6\ngo TN\nenter ONE\n"
                   "go QF:1\nenter 600\ngo U1:1\nenter B\nexpect QF:1 = 10\ngo QF:1\n"
                   "press Ctrl+A Delete Enter\nexpect QF:1 = 1.6667\n"),
      "");
}

// One lot of wheat is kept in pounds, the others in bushels: 60 bushels went in as 60 pounds.
TEST_F(seed_plant, asks_whether_the_unit_of_a_mistyped_lot_goes_with_it) {
  const std::string typed =
      "go IF:1\nenter WHT88.W4 | 60\ngo IF:1\nenter WHT88.W2\n"
      "message Is this line in Bushels, too\nanswer Y\nexpect U1:1 = B\nexpect QF:1 = 60\n";
  EXPECT_EQ(
      company.play("pass are taken | Y\nopen LOT\nenter W4 | WHT88\ngo UNIT\nenter L\npress F10\n"
                   "expect @ = Filed. Add:\npress F9\nopen BLEND\n" +
                   typed + "expect QT:1 = 3600\npress F6 F9\nopen PROCESS\nenter 8\n" + typed +
                   "go IT:1\nenter WHT88.W1-R\n" + filed +
                   "go PN\nenter P501\nexpect @ = Select:\ngo IF:1\nenter WHT88.W4\n"
                   "message Is this line in Lbs, too\nanswer N\nexpect U1:1 = B\n" +
                   filed +
                   // Nobody has told a quantity yet
                   "enter 1\ngo IF:1\nenter WHT88.W2\ngo IF:1\nenter WHT88.W4\nexpect U1:1 = L\n"
                   "expect U2:1 = L\npress F6\n"
                   // What comes out was counted alike
                   "enter 1\ngo IF:1\nenter WHT88.W2 | 60\ngo IT:1\nenter WHT88.W1-R | 54\n"
                   "expect U2:1 = B\ngo IF:1\nenter WHT88.W4\nmessage Is this line in Lbs, too\nanswer Y\n"
                   "expect U2:1 = L\n" +
                   filed),
      "");
  EXPECT_EQ(company.check(), "");
}

// They were cleaned out of the right lot while they still stood in another one, and cost nothing there.
TEST_F(seed_plant, tells_that_seed_was_used_before_it_was_put_into_the_right_lot) {
  EXPECT_EQ(company.play("pass are taken | Y\npass add it now | Y\npass exceed | Y\nopen PROCESS\nenter 8\n"
                         "go IF:1\nenter ALF301.A26 | 500\ngo IT:1\nenter ALF301.K2\n" +
                         filed + "enter 1\ngo IF:1\nenter ALF301.K1 | 500\ngo IT:1\nenter ALF301.K3 | 450\n" +
                         filed +
                         "go PN\nenter P501\nexpect @ = Select:\ngo IT:1\nenter ALF301.K1\npress F10\n"
                         "message Seed of ALF301.K1 was used at its former cost\nanswer\nexpect DE empty\n"
                         "press F9\nopen LOTCOST\nenter ALF301.K1\npress F7\nmessage Sheet P502\nanswer Y\n"
                         "go LOT\nenter ALF301.K3\nexpect ALL = 922.50\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Moved, dumped, repacked, cleaned: of what is dumped nothing comes out, of what is cleaned less than all.
TEST_F(seed_plant, lets_come_out_what_the_corrected_process_leaves) {
  EXPECT_EQ(company.play("open PROCESS\nenter 7\ngo IF:1\nenter ALF301.A26 | 1000 | CLV12.C3 | 500\n"
                         "go PR\nenter 5\nexpect IT:1 empty\nexpect QT:2 empty\n"
                         "go PR\nenter 8\nexpect IT:1 = ALF301.A26\nexpect QT:2 = 500\n"
                         "go PR\nenter 1\nexpect IT:2 = CLV12.C3\nexpect QT:2 empty\ngo IT:1\n"
                         "enter ALF301.A27 | 990\ngo PR\nenter 5\nexpect QT:1 = 990\nexpect IT:2 empty\n"),
            "");
  // Bags are moved, but repacking takes them.
  EXPECT_EQ(company.play("open PROCESS\nenter 7\ngo IF:1\nenter ALF301.A25 | 1000 | BAG50.24 | 20\n"
                         "expect QT:2 = 20\ngo PR\nenter 8\nexpect QT:1 = 1000\nexpect IT:2 empty\n"
                         "go PR\nenter 7\nexpect IT:2 = BAG50.24\nexpect QT:2 = 20\n"
                         "go PR\nenter E\nexpect IT:1 empty\nexpect IT:2 empty\n"),
            "");
  // Also on a filed sheet
  EXPECT_EQ(company.play("pass Abandon | Y\nopen PROCESS\nenter 8\ngo IF:1\n"
                         "enter BAG50.24 | 20 | ALF301.A25 | 1000\nexpect QT:2 = 1000\n" +
                         filed +
                         "go PN\nenter P501\nexpect @ = Select:\nexpect QT:2 = 1000\ngo PR\nenter 7\n"
                         "expect QT:1 = 20\nexpect QT:2 = 1000\ngo PR\nenter 5\nexpect IT:1 empty\n"
                         "expect IT:2 empty\n"),
            "");
  // It was filed as repacked, or the code was emptied before the right one was typed.
  EXPECT_EQ(
      company.play("pass Abandon | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter ALF301.A25 | 1000\n" + filed +
                   "go PN\nenter P502\nexpect @ = Select:\ngo PR\nenter 1\nexpect QT:1 empty\npress F6\n"
                   "enter 7\ngo IF:1\nenter ALF301.A25 | 100\ngo PR\npress Delete Enter\ngo PR\nenter 1\n"
                   "expect IT:1 = ALF301.A25\nexpect QT:1 empty\n"),
      "");
  // Cleaned without any loss: that stays told when only the costs are to be spread.
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo IF:1\nenter ALF301.A25 | 1000\ngo QT:1\nenter 1000\n"
                         "go PR\nenter 1,K\nexpect QT:1 = 1000\n"),
            "");
}

// A lot that was picked by mistake is corrected on both sides, with what there is of it, and goes from both.
TEST_F(seed_plant, takes_back_what_a_wrong_lot_has_proposed) {
  EXPECT_EQ(
      company.play("open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A25\nexpect QT:1 = 18400\ngo IF:1\n"
                   "enter ALF301.A28\nexpect QF:1 = 4000\nexpect IT:1 = ALF301.A28\nexpect XT:1 = 8400.00\n"
                   "go IF:2\nenter CLV12.C3\nexpect IT:2 = CLV12.C3\ngo IF:1\npress Ctrl+Delete\n"
                   "expect IT:1 = CLV12.C3\nexpect IT:2 empty\n"
                   // Also when it was to come out as another lot. The last one may be typed anew.
                   "pass add it now | Y\npress F6\nenter 7\ngo IF:1\nenter ALF301.A25 | 100\n"
                   "enter ALF301.A28 | 50\ngo IT:1\nenter ALF301.N1\ngo IF:1\npress Ctrl+Delete\n"
                   "expect IT:1 = ALF301.A28\nexpect IT:2 empty\ngo IT:1\nenter ALF301.N1\ngo IF:1\n"
                   "press Ctrl+Delete\nexpect IT:1 = ALF301.N1\n"),
      "");
}

// Twenty bags of 25 pounds were meant, whatever the lots are packed in.
TEST_F(seed_plant, takes_as_many_pounds_out_of_the_right_lot_as_were_told_for_a_wrong_one) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter ALF301.A25 | 20\ngo U1:1\n"
                   "enter U\nclick Seed\ngo FH:1\nenter 25LB BAG\ngo QF:1\nenter 20\ngo IF:1\n"
                   "enter ALF301.A26\nexpect FH:1 = 25LB BAG\nexpect QF:1 = 20\n"
                   "expect AF:1 = 51.2500\n"),
      "");
}

// The label of 300 pounds of clover was in question, not that of the brome.
TEST_F(seed_plant, writes_all_of_the_right_lot_down) {
  EXPECT_EQ(company.play("open PROCESS\nenter F\ngo IT:1\nenter BRM40.B7\nexpect QT:1 = 14200\ngo AT:1\n"
                         "enter -0.50\ngo IT:1\nenter CLV12.C1\nexpect QT:1 = 300\nexpect XT:1 = -150.00\n"),
            "");
  // Also when it was called cleaning first.
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1\ngo IT:1\nenter CLV12.C1\ngo AT:1\nenter -0.50\ngo PR\n"
                   "press Ctrl+A\nenter F\nexpect QT:1 = 300\nexpect XT:1 = -150.00\n"
                   "go PR\npress Ctrl+A\nenter F\nexpect PR = F,MCA,S\n"  // else 300 pounds would come in
                   "go PR\npress Ctrl+A\nenter F,MCA\nexpect PR = F,MCA\n"),
      "");
  // Also when its price was told first.
  EXPECT_EQ(company.play("open PROCESS\nenter F\ngo AT:1\nenter -0.50\ngo IT:1\nenter CLV12.C1\n"
                         "expect QT:1 = 300\nexpect XT:1 = -150.00\n"),
            "");
}

TEST_F(seed_plant, books_and_describes_a_sheet_by_its_corrected_codes) {
  ASSERT_TRUE(put_setting(company.open(), "RELOCATEGL", "5020"));
  company.close();
  EXPECT_EQ(
      company.play("open PROCESS\nenter 7\ngo IF:1\nenter ALF301.A25 | 100\nclick Accounts\n"
                   "expect G1:1 = 5020\nexpect G4:1 = 5020\ngo PR\nenter 8\nexpect DE = Repack\n"
                   "expect G1:1 = 5300\nexpect G4:1 = 5300\ngo G1:1\nenter 5020\ngo PR\nenter 1\n"
                   "expect G1:1 = 5020\ngo PR\nenter I\ngo CT:1\nexpect CT:1 = L\nenter L\ngo PR\nenter 8\n"
                   "expect CT:1 = L\n"),
      "");
  // Also when code 6 was added to it
  EXPECT_EQ(company.play("open GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 50000 | WHT88\npress F10\n"
                         "expect NM empty\npress F9\nopen PROCESS\nenter D\ngo IF:1\nenter WHT88.W1-R | 200\n"
                         "go IT:1\nenter WHT88.W1-S | 155\nclick Accounts\ngo GC:1\nenter 3001\npress F10\n"
                         "message Are you receiving\nanswer Y\nexpect DE empty\npress F2\nexpect PR = D,6\n"
                         "go PR\nenter 1\nexpect DE = Clean\npress F6\n"
                         // The contract was a mistake.
                         "go PN\nenter P501\nexpect @ = Select:\nclick Accounts\ngo GC:1\n"
                         "press Ctrl+A Delete Enter\nexpect PR = D\n"),
            "");
}

TEST_F(seed_plant, has_the_usual_again_where_a_wrong_entry_was_emptied) {
  EXPECT_EQ(
      company.play(
          "open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 1000\ngo IT:1\n"
          "enter ALF301.A26 | 900\nclick Charges\ngo SC\nenter 50\nclick Seed\n" +
          mistyped("FLO:1", "WH3", "WH1") + mistyped("FH:1", "25LB BAG", "BULK") +
          mistyped("TLO:1", "WH3", "WH1") + mistyped("U2:1", "B", "L") +
          "expect QT:1 = 900\ngo U2:1\nenter B\ngo QT:1\nenter 900\ngo U2:1\npress Ctrl+A Backspace Enter\n"
          "expect QT:1 = 900\nclick Accounts\n" +
          mistyped("G1:1", "5200", "5300") + mistyped("G3:1", "1200", "1210") + mistyped("CT:1", "S", "Z") +
          "click Charges\n" + mistyped("RA:1", "9.900", "3.500") + mistyped("RU:1", "1L", "100L") +
          mistyped("CW:1", "700", "1000") + mistyped("CC:1", "9.99", "35.00") +
          mistyped("GL:1", "4030", "4050") + mistyped("TI", "700", "1000") + mistyped("CL", "70", "900") +
          "go CD:3\nenter Extra work\ngo CW:3\nenter 1000\ngo RA:3\nenter 2.5\nexpect RU:3 = L\nexpect "
          "CC:3 = 2500.00\n"
          "go CC:3\nenter 0\nexpect DI = 50\ngo PR\nenter 8\ngo PR\nenter 1\nexpect SC = 50\nexpect CC:1 = "
          "35.00\n"
          "expect TC = 35.38\n" +
          filed +
          // What is moved comes out whole, where somebody has said, also after a slip of the process
          "enter 7\ngo IF:1\nenter ALF301.A26 | 1000\ngo TLO:1\nenter WH3\n" +
          mistyped("QT:1", "70", "1000") + mistyped("IT:1", "BRM40.B7", "ALF301.A26") +
          "go PR\nenter 5\nexpect IT:1 empty\ngo PR\nenter 7\nexpect TLO:1 = WH3\n" + filed +
          "enter 8\ngo IF:1\nenter ALF301.A26 | 1000\n" + mistyped("IT:1", "BRM40.B7", "ALF301.A26") +
          "expect at QT:1\n" + filed +
          "press F9\nopen RECEIVER\ngo IT:1\nenter WHT88.W2 | 52000 | 18000\ngo LD:1\nenter 12152026\n"
          "go GW:2\nenter 48600 | 17600\ngo IT:3\nenter WHT88.W1-R\ngo GW:3\nenter 40000 | 17600\n"
          "expect LD:3 = 12152026\ngo LD:1\nenter 12162026\nexpect LD:2 = 12162026\n"
          "expect LD:3 = 12162026\ngo IT:3\npress Ctrl+Delete\n" +
          mistyped("QT:2", "333", "31000") + mistyped("U2:2", "B", "L") + "expect QT:2 = 31000\n" +
          mistyped("NW:2", "20000", "31000") + "expect TW:2 = 17600\n" +
          mistyped("IT:2", "BRM40.B7", "WHT88.W2") + "press F10\nexpect IT:1 empty\n"),
      "");
}

TEST_F(seed_plant, asks_about_no_contract_that_was_named_by_mistake) {
  EXPECT_EQ(
      company.play("open GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 1000 | WHT88\npress F10\n"
                   "expect NM empty\npress F9\nopen PROCESS\nenter 1\ngo IF:1\n"
                   "enter WHT88.W2 | 1000\ngo QT:1\nenter 950\nclick Accounts\ngo GC:1\nenter 3001\ngo GC:1\n"
                   "press Ctrl+A Backspace Enter\n" +
                   filed),
      "");
}

// A load went into the wrong bin, and had its net weight typed in the field of the next one. A sheet was
// filed with an inoculant in place of the corn that was treated.
TEST_F(seed_plant, puts_right_what_was_filed_by_mistake) {
  const std::string emptied = "press Ctrl+A Backspace Enter\n", opened = "\nexpect @ = Select:\n";
  EXPECT_EQ(company.play("pass Nothing comes out | Y\nopen RECEIVER\ngo IT:1\nenter WHT88.W2 | 900000 | "
                         "18000\ngo TLO:1\nenter BIN 9\n"
                         "go NW:2\nenter 20000\nexpect GW:2 = 20000\ngo NW:2\n" +
                         emptied + "expect GW:2 empty\ngo IT:2\n" + emptied + filed + "go PN\nenter R701" +
                         opened + "expect TLO:1 = BIN 9\ngo TLO:1\n" + emptied + "expect TLO:1 = WH2\n" +
                         filed + "press F9\nopen PROCESS\nenter I\ngo IF:1\nenter INOC4.2026 | 20\n" +
                         "enter TREAT | 20\ngo IT:1\nenter CRN4210.4210-R\n" + filed + "go PN\nenter P501" +
                         opened + "go IF:1\nenter CRN4210.4210-F\nexpect QT:1 = 20\n"),
            "");
}

// Nothing was proposed before: the clerk has told that the seed comes back into its lot.
TEST_F(seed_plant, keeps_what_comes_out_when_the_process_is_told_last) {
  EXPECT_EQ(company.play("open PROCESS\ngo IF:1\nenter CLV12.C3\ngo IT:1\nenter CLV12.C3\ngo PR\nenter E\n"
                         "go QF:1\nenter 500\ngo QT:1\nenter 450\n" +
                         filed + "go PN\nenter P501\nexpect IT:1 = CLV12.C3\n"),
            "");
}

// Clover is counted in pounds, and wheat in bushels. 2.50 was told for what comes out.
TEST_F(seed_plant, keeps_a_told_cost_when_the_right_seed_has_another_unit) {
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1\ngo IF:1\nenter WHT88.W2 | 500\ngo IT:1\nenter CLV12.C3 | 450\n"
                   "go AT:1\nenter 2.50\ngo IT:1\nenter WHT88.W2\nexpect XT:1 = 1125.00\n"
                   "expect AT:1 = 2.5000\nexpect U2:1 = B\n"),
      "");
}

// Ordered, and planned for a blend, when it lay in WH2. Then all of it was brought to WH1.
TEST_F(seed_plant, takes_seed_from_where_it_was_brought_since_it_was_ordered) {
  EXPECT_EQ(
      company.play("pass add it now | Y\npass Prebuy\nopen KO\nenter RUSK\ngo OQ:1\nenter 300 | ALF301.A27\n"
                   "press F10\nexpect NA empty\npress F9\nopen BLEND\ngo FL\nenter 3\ngo IF:1\n"
                   "enter ALF301.A27 | 100\nexpect FLO:1 = WH2\ngo IT:1\nenter PLOT1.F1\n" +
                   filed +
                   "press F9\nopen PROCESS\nenter 7\ngo IF:1\nenter ALF301.A27 | 9500\ngo TLO:1\n"
                   "enter WH1\n" +
                   filed +
                   "press F9\nopen NV\nenter RUSK\nclick Shipping\ngo KO:1\nenter 26001\n"
                   "expect IN:1 = ALF301.A27\nexpect LOC:1 = WH1\npress F10\nexpect NA empty\npress F9\n"
                   "open BLEND\ngo PN\nenter B801\nexpect @ = Select:\ngo FL\npress Ctrl+A Delete Enter\n"
                   "expect FLO:1 = WH1\npress F10\nexpect @ = Add:\n"),
      "");
  EXPECT_EQ(company.check(), "");
}
}
