// Seed that is cleaned, moved and written down.
#include "grkit/lot_moves.h"
#include "rightskit/rightskit.h"
#include "seed_plant.h"
#include "tables/lot.h"
#include "tests/fixtures/clerks/seed.h"
#include "tests/fixtures/dying_station.h"

namespace {

TEST_F(seed_plant, files_no_sheet_without_the_customer_who_was_mistyped) {
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo IF:1\nenter ALF301.A25 | 1200\ngo QT:1\nenter 900\n"
                         "go NA\ntype ZQXW\npress F10\nmessage add it now\nanswer N\nmessage Name error\n"
                         "answer\nexpect NA = ZQXW\ngo NA\npress Ctrl+A\nenter RUSK\n" +
                         filed),
            "");
}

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

// Loads lie where their contract says, also in a lot that is made for them; and what was packed in it comes
// out in the same packages when it is moved into another new one.
TEST_F(seed_plant, keeps_packages_and_place_when_a_new_lot_is_named) {
  const auto contract = [](const char* place) {
    return std::string("enter HOLM\ngo QO:1\nenter 9000 | ALF301\ngo HP:1\nenter BULK:") + place +
           "\npress F10\nexpect NM empty\n";
  };
  EXPECT_EQ(company.play(
                "pass add it now | Y\nopen GROWERCONTRACT\n" + contract("BIN8") + contract("BIN7") +
                "press F9\nopen RECEIVER\nenter 3001\nexpect TLO:1 = BIN8\ngo GC\nenter 3002\ngo IT:1\nenter "
                "ALF301.K7 | 5000 | 3000 | 6000 | 3000\n"
                "expect TLO:1 = BIN7\nexpect TLO:2 = BIN7\nclick Accounts\nexpect TH:2 = BULK\n"
                "press F10\nexpect GC empty\npress F9\n"
                "open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A26 | 4000\ngo IT:1\nenter ALF301.K8 | 2\n"
                "go U2:1\nenter U\ngo QT:1\nenter 2\ngo TH:1\nenter 2000LB TOTE\ngo IT:1\nenter ALF301.K9\n"
                "expect TH:1 = 2000LB TOTE\n" +
                filed +
                // It is bagged, and came in bags only as long as the wrong lot stood there.
                "enter 8\ngo IF:1\nenter ALF301.A26 | 1000\ngo TH:1\nenter 50LB BAG\ngo IF:1\n"
                "enter ALF301.A25\nexpect FH:1 = BULK\nexpect TH:1 = 50LB BAG\npress F6\n" +
                "press F9\n" + lot_is("ALF301.K9", "2.0000", "4100.0000")),
            "");
  EXPECT_EQ(company.check(), "");
}

// 12 pounds were sold at 1.80 before 60 came for 179.00: they have cost 14.20 more, as long as they are sold.
TEST_F(seed_plant, leaves_all_that_was_cleaned_in_its_lot_when_an_earlier_sale_is_voided) {
  const std::string sale = "open NV\ngo NV\nenter 1001\nexpect @ = Select:\n",
                    costs = "press F9\nopen LOTCOST\nenter ALF301.A20\n";
  EXPECT_EQ(
      company.play("pass Quantity\npass Prebuy\npass former cost\ntoday TODAY+1\n"
                   "open NV\nenter RUSK\ngo QO:1\nenter 12 | ALF301.A20\npress F10\nexpect NA empty\n"
                   "press F9\nopen PROCESS\ngo PR\nenter 1,K\ngo IF:1\nenter CLV12.C3 | 100\ngo IT:1\n"
                   "enter ALF301.A20 | 60\n" +
                       filed + costs + "expect ALL = 143.20\npress F9\n" + sale + undone("V") + costs +
                       "expect ALL = 179.00\npress F7\nmessage has cost what it should\nanswer\npress F9\n" +
                       sale + undone("U") + costs +
                       "press F7\nmessage Invoice 1001\nanswer Y\nexpect ALL = 143.20\npress F9\n"
                       "open GL\nenter 5300\nexpect BALANCE empty\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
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

// A cost that was typed goes along with a copy of its line, but not with other seed.
TEST_F(seed_plant, copies_a_typed_cost_in_both_lists) {
  const std::string copied = "press Ctrl+G\nexpect AF:2 = 3.3300\ngo IF:2\nenter BRM40.B7\n";
  EXPECT_EQ(company.play("open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A26 | 100\ngo AF:1\nenter 3.33\n"
                         "go IF:1\n" +
                         copied + "expect AF:2 = 2.4800\n"),
            "");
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

// Freight and tests stay apart in what such seed costs.
TEST_F(seed_plant, makes_seed_of_what_goes_in_also_when_that_is_named_last) {
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo IT:1\nenter ALF301.A28 | 450\ngo IF:1\n"
                         "enter ALF301.A25 | 500\nclick Accounts\nexpect CT:1 = Z\n"),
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

// Bags of 40,000 seeds were told while soybeans stood there by mistake. Of the right corn such a bag costs
// half.
TEST_F(seed_plant, costs_other_packages_of_the_right_lot_by_their_size) {
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo IF:1\nenter SOY24.24-01 | 30\ngo TH:1\nenter 40M BAG\n"
                         "go IF:1\nenter CRN4210.4210-R\nexpect TH:1 = 40M BAG\nexpect TLO:1 = WH2\n"
                         "expect AT:1 = 56.0000\n"),
            "");
}

// Nothing is proposed for seed that is conditioned. The bags that go in lie elsewhere.
TEST_F(seed_plant, places_a_new_lot_also_where_the_process_proposes_none) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter H\ngo IF:1\nenter ALF301.A25 | 500 | "
                   "BAG50.24 | 10\ngo FLO:2\nenter WH2\ngo IT:1\nenter ALF301.N5\nexpect TLO:1 = WH1\n"),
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

// The alfalfa was copied by mistake. Another lot of it is put in above.
TEST_F(seed_plant, leaves_what_comes_out_beside_what_goes_in) {
  EXPECT_EQ(company.play("open PROCESS\nenter 7\ngo IF:1\nenter ALF301.A26 | 1000\ngo IF:2\n"
                         "enter CRN4210.4210-F | 40\ngo IF:1\npress Ctrl+G\ngo IF:1\npress Ctrl+Delete\n"
                         "expect IF:2 = CRN4210.4210-F\nexpect IT:1 = ALF301.A26\nexpect QT:2 = 40\n"
                         "go IF:1\npress Ctrl+B\nenter ALF301.A27 | 500\nexpect QT:1 = 500\n"
                         "expect IT:1 = ALF301.A27\nexpect IT:2 = ALF301.A26\nexpect QT:3 = 40\n"),
            "");
}

// Nothing comes out of the bags between two lots. A third lot is taken off again, and one is put right later.
TEST_F(seed_plant, leaves_what_comes_out_beside_its_seed_also_behind_bags) {
  EXPECT_EQ(
      company.play("open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A27 | 500\ngo IF:2\n"
                   "enter ALF301.A26 | 1000\ngo IF:3\nenter BAG50.24 | 20\ngo IF:4\nenter CLV12.C3 | 100\n"
                   "go IF:1\npress Ctrl+Delete\ngo IF:2\npress Ctrl+G\ngo QF:4\nenter 80\n"
                   "expect IT:4 = CLV12.C3\nexpect QT:4 = 80\npress F11\nexpect @ = Select:\n"
                   "go QF:4\nenter 70\nexpect QT:4 = 70\ngo IF:1\npress Ctrl+Delete\n"
                   "expect IT:1 empty\nexpect QT:3 = 70\n"),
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

// So does clover that was cleaned out of it. N8 was made of what lay in BIN4. They follow when the alfalfa or
// its place is corrected, but not where somebody has told another place.
TEST_F(seed_plant, places_all_new_lots_that_are_made_of_one_where_it_lay) {
  const std::string alfalfa = "go IF:1\nenter ALF301.";
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter 8\n" + alfalfa +
                   "A27 | 70\ngo IT:1\nenter ALF301.N4 | 30\ngo IT:2\nenter ALF301.N5 | 20\n"
                   "go IT:3\nenter ALF301.N6 | 20\nexpect TLO:1 = WH2\nexpect TLO:2 = WH2\n"
                   "expect TLO:3 = WH2\ngo TLO:3\nenter BIN4\n" +
                   "go IT:4\nenter CLV12.N7 | 5\nexpect TLO:4 = WH2\n" + alfalfa +
                   "A26\nexpect TLO:1 = WH1\nexpect TLO:2 = WH1\nexpect TLO:3 = BIN4\n"
                   "go FLO:1\nenter WH3\nexpect TLO:2 = WH3\nexpect TLO:3 = BIN4\nexpect TLO:4 = WH3\n"),
      "");
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 8\n" + alfalfa +
                         "A27 | 70\ngo FLO:1\nenter BIN4\ngo IT:1\nenter ALF301.N8\nexpect TLO:1 = BIN4\n"
                         "go TLO:1\nenter WH1\ngo IT:1\nenter ALF301.N9\nexpect TLO:1 = WH1\n" +
                         filed + "press F2\ngo IT:1\nenter ALF301.N10\nexpect TLO:1 = WH1\n"),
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

// Where a company has nothing proposed, what somebody has told to go in comes out all the same when it is
// only bagged.
TEST_F(seed_plant, lets_out_what_was_told_to_go_in_where_nothing_is_proposed) {
  ASSERT_TRUE(put_setting(company.open(), "PROCESSNOTOQTY", "Y"));
  company.close();
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo IF:1\nenter ALF301.A26 | 500 | CLV12.C3 | 35\ngo QT:1\n"
                         "enter 480\ngo PR\npress Ctrl+A\nenter 8\nexpect QT:1 = 480\nexpect QT:2 = 35\n"
                         "go PR\npress Ctrl+A\nenter 1\nexpect QT:1 = 480\nexpect QT:2 empty\n"),
            "");
}

// Beans are often treated before their purchase is filed.
TEST_F(seed_plant, lets_treated_seed_out_of_a_lot_that_is_still_empty) {
  EXPECT_EQ(
      company.play("open PROCESS\nenter I\ngo IF:1\nenter ALF301.A20\nexpect QF:1 empty\ngo QF:1\nenter 500\n"
                   "expect QT:1 = 500\ngo QT:1\nenter 490\ngo QF:1\nenter 510\nexpect QT:1 = 490\n"),
      "");
}

// 1200 pounds were billed by mistake, at 3.500 for 100. + in the weight is all that came.
TEST_F(seed_plant, asks_before_it_bills_a_weight_that_was_corrected_meanwhile) {
  const std::string find = "press F9\nopen PROCESS\ngo PN\nenter P501\nexpect @ = Select:\n",
                    bill = "click Charges\ngo BIL:1\ntype X\nclick Invoice\n";
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 1200\n"
                   "go QT:1\nenter 900\n" +
                   filed + find + bill + "expect screen NV\npress F9\n" + find + "go QF:1\nenter 1000\n" +
                   filed + "press F9\nopen NV\ngo NV\nenter 1001\n" + undone("V") + find + bill +
                   "message CLEANING is charged for 1200, but the sheet has 1000\nanswer N\ngo CW:1\n"
                   "type +\nexpect @ = Change:\nexpect CC:1 = 35.00\n" +
                   filed + find + bill + "expect screen NV\nexpect GT = 35.00\n"),
      "");
  // Whoever voids the sheet hears that its customer still owes that. Once no invoice has it, it follows the
  // next correction.
  EXPECT_EQ(company.play(find +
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

// With the button of its field. Nothing is picked from the list.
TEST_F(seed_plant, keeps_the_seed_of_a_line_when_somebody_only_looks_at_the_list) {
  const std::string looked = "press Ctrl+Down Esc\nexpect ";
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo IF:1\nenter ALF301.A25 | 10\ngo IF:1\n" + looked +
                         "IF:1 = ALF301.A25\npress F6 F9\nopen BLEND\ngo IF:1\nenter ALF301.A25\n" +
                         "go IF:1\n" + looked + "IF:1 = ALF301.A25\npress F6 F9\nopen NV\nenter OTTO\n" +
                         "go QO:1\nenter 5 | ALF301.A25\ngo IN:1\n" + looked +
                         "IN:1 = ALF301.A25\npress F10\nexpect NA empty\n"),
            "");
}

// 100 of 110 pounds were sold at 2.15 before the sheet that made them was filed. They have cost 1.60.
TEST_F(seed_plant, makes_what_was_sold_before) {
  const std::string sheet = "open PROCESS\ngo PN\nenter P501\nexpect @ = Select:\n",
                    lot = "open LOTCOST\nenter ALF301.K1\n",
                    variance = "press F9\nopen GL\nenter 5300\nexpect BALANCE ";
  EXPECT_EQ(company.play("pass Prebuy\npass this season\npass add it now | Y\npass exceed | Y\n"
                         "open VB\nenter BASIN | K-1 | 10 | ALF301.K1\npress F10\nexpect NM empty\npress F9\n"
                         "open NV\nenter RUSK\ngo QO:1\nenter 110 | ALF301.K1\npress F10\nexpect NA empty\n"
                         "press F9\nopen PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.A25 | 110\ngo IT:1\n"
                         "enter ALF301.K1 | 110\npress F10\nexpect IF:1 empty\npress F9\n" +
                             lot + "expect ALL = 16.00\n" + variance + "= -55.00\npress F9\n" + sheet +
                             undone("V") + "press F9\n" + lot + "expect ALL = -215.00\n" + variance +
                             "empty\npress F9\n" + sheet + undone("U") + "press F9\n" + lot +
                             "expect ALL = 16.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 0.13 an ounce is 2.08 a pound. Tasks last as long as they are told, also where nobody notes the time of
// day.
TEST_F(seed_plant, moves_a_lot_at_its_new_cost_whatever_the_units) {
  EXPECT_EQ(company.play("open PROCESS\nenter 7\ngo IF:1\nenter ALF301.A26 | 100\ngo U1:1\nenter O\n"
                         "expect QF:1 = 1600\ngo AF:1\nenter 0.13\nmessage Adjust cost of TO\nanswer Y\n"
                         "expect AT:1 = 2.0800\nclick Work\ngo TL:1\nenter Sweep | 130\nexpect TMH = 1.50\n"),
            "");
}

// A copy is cleaned, and charged, on days of its own. What it is stays: a template that was worked by too,
// and loads of which cleaning takes 5 %. Loads whose lot was repeated from the first are corrected with it.
TEST_F(seed_plant, copies_what_a_sheet_is_and_not_when_it_was) {
  EXPECT_EQ(
      company.play(
          "pass add it now | Y\npass Copy this record | Y\nopen RECEIVER\ngo IT:1\nenter WHT88.W3\n"
          "enter 10000 | 4000 | 12000 | 4000\ngo FL\nenter F\ngo CP\nenter 5\ngo IT:1\nenter WHT88.W4\n"
          "expect IT:2 = WHT88.W4\npress Alt+F10\nexpect PN = R702\nexpect FL = F\npress F10\n"
          "expect GW:1 empty\npress F9\n" +
          lot_is("WHT88.W4", "26600.0000", "") +
          "open PROCESS\nenter 1,K\ngo FL\nenter 5\ngo SD\nenter 12012020\ngo IF:1\n"
          "enter ALF301.A25 | 1000\ngo IT:1\nenter ALF301.A31 | 900\nclick Charges\ngo DT\nenter 12012020\n"
          "press Alt+F10\nexpect PN = P502\nexpect FL = 5\nexpect SD empty\n"
          "press F9\nmessage Abandon\nanswer Y\n" +
          lot_is("ALF301.A31", "900.0000", "1.7778")),
      "");
  EXPECT_EQ(company.check(), "");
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

TEST_F(seed_plant, keeps_the_lots_of_a_template_apart) {
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo TN\nenter TWO\ngo FL\nenter 5\ngo IF:1\n"
                         "enter ALF301.A25 | 100 | ALF301.A27 | 50\ngo IT:1\n"
                         "enter ALF301.A26 | 90 | ALF301.A28 | 40\n" +
                         filed +
                         "go TN\nenter TWO\nexpect QF:1 = 100\nexpect IF:2 = ALF301.A27\n"
                         "expect XF:2 = 86.00\nexpect QT:1 empty\nexpect IT:2 = ALF301.A28\n"
                         "go QF:1\nenter 70\ngo QF:1\npress Ctrl+A Backspace Enter\nexpect QF:1 = 100\n"),
            "");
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
                   "expect QF:1 = 300\nexpect IF:2 empty\n"),
      "");
}

// Seed that counts as another variety from now on gets a lot there, with its number. Voided, that is empty.
TEST_F(seed_plant, makes_a_lot_like_the_one_that_went_in) {
  EXPECT_EQ(company.play("open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A26 | 100\ngo IT:1\nenter BRM40\n"
                         "press Esc\npress F10\nmessage Move to lot #A26\nanswer Y\nexpect DE empty\n"
                         "press F9\n" +
                         lot_is("BRM40.A26", "100.0000", "2.6000") +
                         "open PROCESS\ngo PN\nenter P501\nexpect @ = Select:\n" + undone("V") +
                         "press F9\n" + lot_is("ALF301.A26", "28500.0000", "2.0500") +
                         "open LOT\nenter BRM40.A26\nexpect ONHAND empty\n"),
            "");
  // Of each line it is asked: the second was only left without its lot.
  EXPECT_EQ(
      company.play(
          "press F9\nopen PROCESS\nenter 1\ngo IF:1\nenter ALF301.A26 | 100\ngo IT:1\nenter CLV12\ngo QT:1\n"
          "enter 60\ngo IT:2\nenter RYE7\ngo QT:2\nenter 1\npress F10\nmessage Move to lot #A26\nanswer Y\n"
          "message Move to lot #A26\nanswer N\nmessage Lot number required\nanswer\n"
          "expect at IT:2\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// In January a load came, and its growers are charged, in last December.
TEST_F(seed_plant, takes_the_nearest_of_days_without_a_year) {
  EXPECT_EQ(company.play("today 01052027\npass add it now | Y\npass Abandon | Y\nopen PROCESS\ngo SD\n"
                         "enter 1230\nexpect SD = 12302026\nclick Charges\ngo DT\nenter 1231\n"
                         "expect DT = 12312026\npress F9\nopen RECEIVER\ngo IT:1\nenter WHT88.W3\n"
                         "go LD:1\nenter 1230\nexpect LD:1 = 12302026\n"),
            "");
}

// 17 for 1,7
TEST_F(seed_plant, hears_of_a_process_that_there_isnt) {
  EXPECT_EQ(
      company.play("open PROCESS\nenter 17\nmessage There is no process 17\nanswer\ngo PR\nenter 1,7,K,PKG\n"
                   "expect DE = Clean,Relocate"),
      "");
}

// What the books can't hold isn't filed.
TEST_F(seed_plant, refuses_figures_that_no_plant_has) {
  const auto refused = [](const std::string& why) {
    return "press F10\nmessage " + why +
           "\nanswer\nmessage Nothing was changed\nanswer\nexpect IF:1 = ALF301.A25\n";
  };
  EXPECT_EQ(
      company.play("open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A25 | 99999999999999\n" +
                   refused("This quantity is too large") +
                   "go QF:1\nenter 900000000\ngo AF:1\nenter 99999\n" + refused("An amount is too large") +
                   "press F6 F9\n" + lot_is("ALF301.A25", "18400.0000", "1.6000")),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_plant, finds_sheets_by_one_of_their_codes_by_packages_and_quantities) {
  std::string steps =
      "open PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.A25 | 1000.5\npress F10\n"
      "message Nothing comes out\nanswer N\nexpect at QT:1\nenter 900\n" +
      filed + "enter 8\ngo IF:1\nenter ALF301.A26 | 1000\n" + filed;
  for (const auto& [field, sought, found] :
       std::initializer_list<std::array<const char*, 3>>{{"PR", "1", "P501"},
                                                         {"FH:1", "50LB BAG", "P502"},
                                                         {"FH:1", "BULK", "P501"},
                                                         {"QF:1", "1000.5", "P501"},
                                                         {"QF:1", "1000", "P502"}})
    steps += std::string("go ") + field + "\ntype " + sought + "\npress F4 F3\nexpect PN = " + found +
             "\npress F6\n";
  // Behind a number that none has
  steps +=
      "go PN\nenter P5015\npress F3\nmessage Abandon\nanswer Y\nexpect PN = P502\n"
      "press F10\nexpect @ = Add:\npress F9\n";
  // 9.5 percent are less than 14.2
  const std::string
      load = "go IT:1\nenter WHT88.W2\ngo GW:1\nenter 30000\ngo TW:1\nenter 10000\ngo MO:1\nenter ",
      received = "\npress F10\nexpect GC empty\n";
  steps += "open RECEIVER\n" + load + "9.5" + received + load + "14.2" + received +
           "go MO:1\npress F4\nmessage Search for\nanswer >9.6\npress F3\nexpect PN = R702\n";
  EXPECT_EQ(company.play(steps), "");
}

// 16000 pounds less 4000 are 200 bushels; cleaning 100 bushels is charged for 6000 pounds. Dry seed loses
// nothing: 1000 pounds are 16.6667 bushels, and not more than came.
TEST_F(seed_plant, weighs_in_pounds_what_is_kept_in_bushels) {
  EXPECT_EQ(company.play(
                "pass add it now | Y\nopen RECEIVER\ngo IT:1\nenter WHT88.W3\nenter 10000 | 4000\ngo U2:1\n"
                "enter B\nexpect QT:1 = 100\ngo GW:1\nenter 16000\nexpect QT:1 = 200\nexpect TC = 12000\n"
                "go DK:1\nenter 10\nexpect QT:1 = 180\nexpect TC = 10800\npress F10\nexpect GW:1 empty\n"
                "go IT:1\nenter WHT88.W3\nenter 5000 | 4000\ngo U2:1\nenter B\ngo MO:1\nenter 10\n"
                "expect QT:1 = 16.6667\npress F10\nexpect GW:1 empty\n"
                "press F9\nopen PROCESS\nenter 1\ngo IF:1\nenter WHT88.W2 | 100\ngo QT:1\nenter 90\n"
                "click Charges\nexpect TI = 6000\nexpect CL = 5400\nexpect CC:1 = 210.00\n"),
            "");
}

// Wheat is kept in bushels, but this lot was weighed: so are its screenings.
TEST_F(seed_plant, keeps_a_further_lot_in_the_unit_of_the_first) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen RECEIVER\ngo IT:1\nenter WHT88.W3 | 10000 | 4000\npress F10\n"
                   "expect GW:1 empty\npress F9\nopen PROCESS\nenter 1,K\ngo IF:1\nenter WHT88.W3\ngo IT:1\n"
                   "enter WHT88.W4 | 5500 | WHT88.SCR\nexpect U2:2 = L\n"),
      "");
}

TEST_F(seed_plant, repeats_the_lot_above_for_another_package) {
  EXPECT_EQ(company.play("open PROCESS\ngo IT:1\nenter ALF301.A26 | 100\nexpect at IT:2\ntype +\n"
                         "expect IT:2 = ALF301.A26"),
            "");
}

TEST_F(seed_plant, offers_the_companys_own_kinds_of_sheets) {
  EXPECT_EQ(
      company.play("open SEEDLISTS\ngo KIND:4\nenter RW; - rewashed\npress F10\nexpect menu\n"
                   "open PROCESS\nclick Work\ngo TY\npress Ctrl+Down\ntype RW\npress Enter\nexpect TY = RW"),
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

// They were cleaned out of the right lot while they still stood in another one, and cost nothing there.
TEST_F(seed_plant, tells_that_seed_was_used_before_it_was_put_into_the_right_lot) {
  EXPECT_EQ(company.play("pass add it now | Y\npass exceed | Y\nopen PROCESS\nenter 8\ngo IF:1\n"
                         "enter ALF301.A26 | 500\ngo IT:1\nenter ALF301.K2\n" +
                         filed + "enter 1\ngo IF:1\nenter ALF301.K1 | 500\ngo IT:1\nenter ALF301.K3 | 450\n" +
                         filed +
                         "go PN\nenter P501\nexpect @ = Select:\ngo IT:1\nenter ALF301.K1\npress F10\n"
                         "message Seed of ALF301.K1 was used at its former cost\nanswer\nexpect DE empty\n"
                         "press F9\nopen LOTCOST\nenter ALF301.K1\npress F7\nmessage Sheet P502\nanswer Y\n"
                         "go LOT\nenter ALF301.K3\nexpect ALL = 922.50\n"),
            "");
  EXPECT_EQ(company.check(), "");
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

TEST_F(seed_plant, keeps_what_was_told_to_come_out_when_another_quantity_went_in) {
  EXPECT_EQ(company.play("open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A26 | 500\ngo QT:1\nenter 50\n"
                         "go QF:1\nenter 70\nexpect QT:1 = 50\n"),
            "");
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
  EXPECT_EQ(company.play(
                "pass add it now | Y\npass Quantity on Hand\npass its former cost\nopen PROCESS\nenter D\n"
                "go IT:1\nenter RYE7.N1\npress F6\npress F9\nopen LOT\nenter RYE7.N1\ngo COST\nenter 6.25\n"
                "press F10\npress F9\n" +
                invoiced + "press F9\nopen VB\nenter HOLM | X1\ngo QO:1\nenter 100 | RYE7.N1\n" +
                "go UP:1\nenter 9.00\n" + purchased +
                "go VB\nenter 6001\nexpect @ = Select:\ngo IN:1\nenter RYE7.R9\n" + purchased + "press F9\n" +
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

// Of the 18400 pounds that are proposed 1000 are treated: 1000 come out, or 20 bags of 50 pounds, in whatever
// order that is told.
TEST_F(seed_plant, lets_as_much_come_out_as_went_in) {
  EXPECT_EQ(company.play("open PROCESS\nenter I\ngo IF:1\nenter ALF301.A25 | 1000\nexpect QT:1 = 1000\n"
                         "go U2:1\nenter U | 50LB BAG:WH2\nexpect QT:1 = 20\nexpect AT:1 = 80.0000\n"
                         "go QF:1\nenter 500\nexpect QT:1 = 10\ngo QT:1\nenter 9\ngo QF:1\nenter 510\n"
                         "expect QT:1 = 9\ngo IF:2\nenter ALF301.A26 | 1.2.5\nexpect QF:2 = 1.25\n"),
            "");
  // All that lies in one place is offered, and then what lies in the right one.
  EXPECT_EQ(company.play("open PROCESS\nenter 7\ngo IF:1\nenter ALF301.A26\nexpect QF:1 = 22500\ngo FLO:1\n"
                         "enter WH9\ngo FLO:1\nenter WH2\nexpect QF:1 = 6000\nexpect QT:1 = 6000\ngo "
                         "QF:1\nenter 400\ngo FLO:1\nenter WH1\n"
                         "expect QF:1 = 400\n"),
            "");
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A26\n"
                         "expect TC = 787.50\ngo FLO:1\nenter WH2\nexpect TC = 210.00\ngo U1:1\nenter U\n"
                         "expect QF:1 = 120\ngo FH:1\nenter 25LB BAG\nexpect TC = 105.00\n"),
            "");
  // Other packages hold as much as came out of the first ones, unless somebody has counted them.
  EXPECT_EQ(
      company.play("open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A26 | 500\ngo U2:1\nenter U | 25LB BAG\n"
                   "expect QT:1 = 20\ngo QT:1\nenter 19\ngo TH:1\nenter 50LB BAG\nexpect QT:1 = 19\n"
                   "press F6\nenter 7\ngo IF:1\nenter ALF301.A26 | 500\ngo U1:1\nenter U\ngo FH:1\n"
                   "enter 25LB BAG\nexpect QF:1 = 10\nexpect QT:1 = 250\n"),
      "");
  // It was moved, and not cleaned.
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo IF:1\nenter ALF301.A25 | 100\nexpect QT:1 empty\ngo PR\n"
                         "enter 7\nexpect QT:1 = 100\nexpect XT:1 = 160.00\n"),
            "");
  // Also when a sheet is corrected that was filed: 21 bushels were moved, not 12.
  EXPECT_EQ(
      company.play(
          "pass add it now | Y\nopen PROCESS\nenter 7\ngo IF:1\nenter RYE7.R9 | 12\nexpect QT:1 = 12\n" +
          filed +
          "go PN\nenter P501\nexpect @ = Select:\ngo QF:1\nenter 21\nexpect QT:1 = 21\n"
          "go IF:1\nenter WHT88.W2\nexpect IT:1 = WHT88.W2\nexpect QT:1 = 21\n" +
          filed),
      "");
  // Seed that was cleaned once more without any loss is as much of another lot.
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter D\ngo IF:1\nenter ALF301.A25 | 300\ngo QT:1\n"
                   "enter 300\n" +
                   filed +
                   "go PN\nenter P502\nexpect @ = Select:\ngo IF:1\nenter ALF301.A26\n"
                   "expect IT:1 = ALF301.A26\nexpect QT:1 = 300\n" +
                   filed +
                   "enter H\ngo IT:1\nenter ALF301.H1\nexpect U2:1 = L\ngo IT:1\nenter RYE7.H1\n"
                   "expect U2:1 = B\n"),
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

// It was begun in December: its goods move when it is finished, unless another day is told.
TEST_F(seed_plant, moves_the_goods_of_a_sheet_on_the_day_when_it_is_finished) {
  const std::string begun = "go IF:1\nenter ALF301.A26 | 100\ngo FL\nenter 3\n" + filed,
                    finish = "expect DA = 12282026\ngo FL\npress Backspace Enter\n";
  EXPECT_EQ(
      company.play("pass add it now | Y\ntoday 12282026\nopen PROCESS\nenter 7\n" + begun + "enter 7\n" +
                   begun + "enter 7\n" + begun + "close\ntoday 01042027\nopen PROCESS\ngo PN\nenter P501\n" +
                   finish + "expect DA = 01042027\n" + filed + "go PN\nenter P502\ngo FD\nenter 01022027\n" +
                   finish + "expect DA = 01022027\n" + filed +
                   "go PN\nenter P503\ngo DA\nenter 12312026\ngo FL\npress Backspace Enter\n"
                   "expect DA = 12312026\n" +
                   filed +
                   "close\n"
                   "today 12282026\nopen BLEND\ngo IT:1\nenter PLOT1.F1\n" +
                   begun + "close\ntoday 01042027\nopen BLEND\ngo PN\nenter B801\n" + finish +
                   "expect DA = 01042027\n"),
      "");
}

// Its labels are printed before the seed is cleaned.
TEST_F(seed_plant, names_the_lot_that_a_planned_sheet_will_make) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 1\ngo FL\nenter 3\ngo IF:1\n"
                         "enter ALF301.A25 | 100\ngo IT:1\nenter ALF301.N1 | 90\n" +
                         filed + "press F2\nexpect IT:1 = ALF301.N1\n"),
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

// The lot that was to come out was typed on both sides. Only what goes in is corrected, or deleted.
TEST_F(seed_plant, keeps_the_lot_that_was_named_to_come_out_when_another_goes_in) {
  const std::string typed = "enter 1\ngo IT:1\nenter ALF301.A27 | 430\ngo IF:1\nenter ALF301.A27 | 500\n";
  EXPECT_EQ(company.play("open PROCESS\n" + typed +
                         "go IF:1\nenter ALF301.A25\nexpect IT:1 = ALF301.A27\nexpect QT:1 = 430\n" +
                         "press F10\nexpect IF:1 empty\ngo PR\n" + typed +
                         "go IF:1\npress Ctrl+Delete\nexpect IF:1 empty\nexpect IT:1 = ALF301.A27\n"),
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

// ALF301-B is ALF301 under a store's own name: by that the next line is repeated, too.
TEST_F(seed_plant, calls_a_substitute_by_its_own_name) {
  EXPECT_EQ(company.play("open PROCESS\nenter 7\ngo IF:1\nenter ALF301-B.A26 | 100\n"
                         "expect IF:1 = ALF301-B.A26\nexpect IT:1 = ALF301-B.A26\ngo IT:2\ntype +\n"
                         "expect IT:2 = ALF301-B.A26\n"),
            "");
}

// Ten totes of 2000 pounds would go in as ten pounds.
TEST_F(seed_plant, tells_who_counts_packages_without_a_size) {
  const std::string in = "go IF:1\nenter ALF301.A26 | 10\ngo U1:1\nenter U\ngo ",
                    told = ":1\nenter TOTE 2000LB\nmessage each unit counts as 1 Lb\nanswer\n";
  EXPECT_EQ(company.play("open PROCESS\nenter 7\n" + in + "FH" + told + "open BLEND\n" + in + "FP" + told),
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

TEST_F(seed_plant, keeps_a_price_that_was_typed_before_its_seed) {
  EXPECT_EQ(company.play("open RECEIVER\nclick Accounts\ngo AT:1\nenter 0.50\nclick Loads\ngo IT:1\n"
                         "enter ALF301\nclick Accounts\nexpect AT:1 = 0.5000\n"),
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
}

// 7650 pounds at 1.79 are taken in two lines of half a cent each, and 650 pounds as 294.835 kilograms, which
// are a ten-thousandth less: empty lots are worth nothing. Nothing comes out.
TEST_F(seed_plant, dumps_all_of_a_lot_in_two_lines_or_another_unit) {
  EXPECT_EQ(
      company.play("open PROCESS\nenter 5\npress F10\nmessage Sheet has no lines\nanswer\ngo IF:1\n"
                   "enter CLV12.C3 | 4000.5\nenter CLV12.C3 | 3649.5\nenter INDIAN.G1\ngo U1:3\nenter K\n" +
                   filed),
      "");
  const int db = company.open();
  for (const char* number : {"C3", "G1"}) {
    const seed_goods emptied(index_cursor(db, lot::table, lot::index::number).is(number).first(), db);
    EXPECT_EQ(stock_of(emptied), 0) << number;
    EXPECT_EQ(total(worth_of_stock(emptied)), 0) << number;
  }
}

// Each station cleans, changes, voids and deletes by chance, all out of one lot into another. Without these
// sheets the lots are what they were, to the cent.
TEST_F(seed_plant, leaves_lots_as_they_were_when_three_stations_have_taken_all_back) {
  ASSERT_EQ(company.play(""), "");  // makes the administrator
  work_and_take_all_back(company, seed_cleaning);
  EXPECT_EQ(company.play(lot_is("ALF301.A25", "18400.0000", "1.6000") +
                         lot_is("ALF301.A26", "28500.0000", "2.0500")),
            "");
  EXPECT_EQ(company.check(), "");
}

// Killed while it holds the lot, in the midst of a filing.
TEST_F(seed_plant, of_a_station_that_dies_while_filing_leaves_whole_sheets_only) {
  std::string steps = "sign on ANNA secret\npass Filing broke off\nopen PROCESS\n";
  for (int n = 0; n < 200; ++n)
    steps += "enter 8\ngo IF:1\nenter ALF301.A26 | 10\ngo TH:1\nenter 25LB BAG:WH1\n" + filed;
  ASSERT_EQ(company.play("open PROCESS\npress F9\n"), "");
  const int db = company.open();
  const mlDMA lot = index_cursor(db, lot::table, lot::index::number).is("A26").first();
  for (int round = 0; round < 3; ++round) {
    ASSERT_TRUE(dies_filing(company, steps, lot, round * 300)) << "it was never seen filing";
    EXPECT_EQ(company.check(), "");
  }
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
          "enter 8\ngo IF:1\nenter ALF301.A26 | 1000\n" + mistyped("IT:1", "BRM40.B7", "ALF301.A26") + filed +
          "press F9\nopen RECEIVER\ngo IT:1\nenter WHT88.W2 | 52000 | 18000\ngo LD:1\nenter 12152026\n"
          "go GW:2\nenter 48600 | 17600\nexpect LD:2 = 12152026\ngo LD:1\nenter 12162026\n"
          "expect LD:2 = 12162026\n" +
          mistyped("QT:2", "333", "31000") + mistyped("U2:2", "B", "L") + "expect QT:2 = 31000\n" +
          mistyped("NW:2", "20000", "31000") + "expect TW:2 = 17600\n" +
          mistyped("IT:2", "BRM40.B7", "WHT88.W2") + "press F10\nexpect IT:1 empty\n"),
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

// Until then it has posted nothing.
TEST_F(seed_plant, books_a_sheet_to_the_usual_department_once_it_is_finished) {
  ASSERT_TRUE(put_setting(company.open(), "DEFAULT CENTRE", ".10"));
  company.close();
  ASSERT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter 1\ngo IF:1\nenter ALF301.A25 | 500\ngo IT:1\n"
                   "enter ALF301.A31 | 430\ngo FL\nenter 3\n" +
                   filed + "press F2\ngo FL\npress Ctrl+A Backspace Enter\n" + filed),
      "");
  const int db = company.open();
  const record_ptr sheet(
      rcred(db, index_cursor(db, process::table, process::index::number).is("P501").first())),
      entry(rcred(db, occ_value(sheet.get(), process::value::entry, 1))),
      journal(rcred(db, occ_value(entry.get(), seed_entry::value::journal, 1)));
  EXPECT_NE(occ_value(journal.get(), tj::value::centre_1, 1), 0U);
}

// NOAVG is the one word among the letters: what comes out costs itself, whatever lies in its lot.
TEST_F(seed_plant, takes_its_own_word_for_flags_and_no_other) {
  EXPECT_EQ(company.play("open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A25 | 100\ngo IT:1\nenter ALF301.A26\n"
                         "go FL\nenter CLOSED\npress F10\nmessage CLOSED means nothing here\nanswer\ngo FL\n"
                         "press Ctrl+A\nenter NOAVG\n" +
                         filed),
            "");
}

}
