// Seed that is cleaned, moved and written down.
#include "grkit/lot_moves.h"
#include "rightskit/rightskit.h"
#include "seed_plant.h"
#include "tables/lot.h"
#include "tests/fixtures/clerks/seed.h"
#include "tests/fixtures/dying_station.h"

namespace {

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
      company.play("pass Quantity\npass Prebuy\npass former cost\npass are taken | Y\ntoday TODAY+1\n"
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

// Of 18,400 pounds a sample has found 17,000 clean. What somebody has weighed stays.
TEST_F(seed_plant, proposes_the_clean_share_of_what_is_cleaned) {
  EXPECT_EQ(company.play("open LOT\nenter ALF301.A25\nclick Tests\ngo G88:1\nenter 17000\npress F10\n"
                         "press F9\nopen PROCESS\nenter 1\ngo IF:1\nenter ALF301.A25\nexpect QT:1 = 17000\n"
                         "enter 1000\nexpect QT:1 = 924\ngo IF:1\nenter ALF301.A26\nexpect QT:1 empty\n"
                         "go IF:1\nenter ALF301.A25\nexpect QT:1 = 924\ngo PR\nenter 7\nexpect QT:1 = 1000\n"
                         "go PR\nenter 1\nexpect QT:1 = 924\ngo QT:1\nenter 900\ngo QF:1\nenter 4000\n"
                         "expect QT:1 = 900\ngo QT:1\npress Delete Enter\nexpect QT:1 = 3696\n" +
                         filed +
                         // The sample still tells of all that had come.
                         "enter 1\ngo IF:1\nenter ALF301.A25\nexpect QF:1 = 18096\n"),
            "");
}

// All of the wrong lot was to be moved, and nothing lies in the right one.
TEST_F(seed_plant, moves_nothing_out_of_an_empty_lot) {
  EXPECT_EQ(
      company.play("open PROCESS\nenter 5\ngo IF:1\nenter ALF301.A23\n" + filed +
                   "enter 7\ngo IF:1\nenter ALF301.A26\ngo IT:1\nenter ALF301.A28\nexpect QT:1 = 22500\n"
                   "go IF:1\nenter ALF301.A23\nexpect QT:1 empty\ngo QF:1\nenter 10\n"
                   "expect QT:1 = 10\n"),
      "");
}

// Freight and tests stay apart in what such seed costs.
TEST_F(seed_plant, makes_seed_of_what_goes_in_also_when_that_is_named_last) {
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo IT:1\nenter ALF301.A28 | 450\ngo IF:1\n"
                         "enter ALF301.A25 | 500\nclick Accounts\nexpect CT:1 = Z\n"),
            "");
}

// Nothing is proposed for seed that is conditioned. The bags that go in lie elsewhere.
TEST_F(seed_plant, places_a_new_lot_also_where_the_process_proposes_none) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen PROCESS\nenter H\ngo IF:1\nenter ALF301.A25 | 500 | "
                   "BAG50.24 | 10\ngo FLO:2\nenter WH2\ngo IT:1\nenter ALF301.N5\nexpect TLO:1 = WH1\n"),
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
  EXPECT_EQ(company.play(
                "pass Prebuy\npass add it now | Y\npass exceed | Y\npass are taken | Y\n"
                "pass than has come\n"
                "open VB\nenter BASIN | K-1 | 10 | ALF301.K1\npress F10\nexpect NM empty\npress F9\n"
                "open NV\nenter RUSK\ngo QO:1\nenter 110 | ALF301.K1\npress F10\nexpect NA empty\n"
                "press F9\nopen PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.A25 | 110\ngo IT:1\n"
                "enter ALF301.K1 | 110\npress F10\nexpect IF:1 empty\npress F9\n" +
                    lot + "expect ALL = 16.00\n" + variance + "= -55.00\npress F9\n" + sheet + undone("V") +
                    "press F9\n" + lot + "expect ALL = -215.00\n" + variance + "empty\npress F9\n" + sheet +
                    undone("U") + "press F9\n" + lot + "expect ALL = 16.00\n",
                "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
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
      company.play("pass are taken | Y\nopen PROCESS\nenter 8\ngo IF:1\nenter ALF301.A25 | 99999999999999\n" +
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

TEST_F(seed_plant, goes_on_with_what_comes_out_when_nothing_else_goes_in) {
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1\ngo IF:1\nenter ALF301.A25 | 100\nexpect at IF:2\npress Enter\n"
                   "expect at IT:1\npress Enter\nexpect at QT:1\n"),
      "");
}

TEST_F(seed_plant, takes_the_right_lot_from_the_place_that_was_told) {
  EXPECT_EQ(company.play("open PROCESS\nenter 7\ngo IF:1\nenter ALF301.A25\ngo FLO:1\nenter WH2\ngo IF:1\n"
                         "enter ALF301.A26\nexpect FH:1 = 50LB BAG\nexpect FLO:1 = WH2\n"
                         "go FLO:2\nenter WH2\ngo IF:2\nenter ALF301.A26\nexpect FLO:2 = WH2\n"),
            "");
}

TEST_F(seed_plant, tells_the_second_lot_of_one_firm_how_its_seed_was_sized) {
  ASSERT_TRUE(put_setting(company.open(), "FIRM CODE", "MIRVAL"));
  company.close();
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\ngo IF:1\nenter ALF301.A25 | 100\ngo IT:1\n"
                         "enter ALF301.N1 | 60 | ALF301.N2 | 40\nclick Work\ngo SZ\nenter 8-10\n" +
                         filed + "press F9\nopen LOT\nenter ALF301.N2\nexpect SIZE = 8-10\n"),
            "");
}

TEST_F(seed_plant, keeps_what_was_told_to_come_out_when_another_quantity_went_in) {
  EXPECT_EQ(company.play("open PROCESS\nenter 8\ngo IF:1\nenter ALF301.A26 | 500\ngo QT:1\nenter 50\n"
                         "go QF:1\nenter 70\nexpect QT:1 = 50\n"),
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

// The lot that was to come out was typed on both sides. Only what goes in is corrected, or deleted.
TEST_F(seed_plant, keeps_the_lot_that_was_named_to_come_out_when_another_goes_in) {
  const std::string typed = "enter 1\ngo IT:1\nenter ALF301.A27 | 430\ngo IF:1\nenter ALF301.A27 | 500\n";
  EXPECT_EQ(company.play("open PROCESS\n" + typed +
                         "go IF:1\nenter ALF301.A25\nexpect IT:1 = ALF301.A27\nexpect QT:1 = 430\n" +
                         "press F10\nexpect IF:1 empty\ngo PR\n" + typed +
                         "go IF:1\npress Ctrl+Delete\nexpect IF:1 empty\nexpect IT:1 = ALF301.A27\n"),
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

TEST_F(seed_plant, keeps_a_price_that_was_typed_before_its_seed) {
  EXPECT_EQ(company.play("open RECEIVER\nclick Accounts\ngo AT:1\nenter 0.50\nclick Loads\ngo IT:1\n"
                         "enter ALF301\nclick Accounts\nexpect AT:1 = 0.5000\n"),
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
