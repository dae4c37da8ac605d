// What cleaning costs its customers and growers.
#include "bookkit/bookkit.h"
#include "modules/document/records.h"
#include "rightskit/rightskit.h"
#include "seed_plant.h"
#include "tables/seed_invoice.h"

namespace {

// A charge that was billed is free again while its invoice is voided, wherever it stands by then. Another
// screen that has ticked it too doesn't bill it a second time.
TEST_F(seed_plant, bills_each_cleaning_charge_once) {
  const std::string bill = "click Invoice\nexpect screen NV\n",
                    find = "open PROCESS\ngo PN\nenter P501\nexpect @ = Select:\nclick Charges\n";
  const auto find_invoice = [](const char* number) {
    return std::string("open NV\ngo NV\nenter ") + number + "\nexpect NA = RUSK\n";
  };
  ASSERT_EQ(company.play("open PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.A25 | 10107\ngo IT:1\n"
                         "enter ALF301.A26\ngo QT:1\nenter 9200\ngo NA\nenter RUSK\nclick Charges\n"
                         "go CC:1\nenter 100.00\ngo CC:2\nenter 20.00\n" +
                         filed),
            "");
  const std::string ticked = find + "go BIL:1\ntype X\n";
  EXPECT_EQ(
      company.play(ticked + ticked + bill +
                   // Its price has four decimals: 10107 times 0.0099 are 100.06.
                   "click Details\ngo CO\nenter Thanks\npress F11\nexpect @ = Select:\nexpect GT = 100.00\n"
                   "press F9\npress F9\nexpect screen PROCESS\nclick Invoice\n"
                   "message Another user has changed this process\nanswer\n"
                   "message Nothing was changed\nanswer\nexpect BIL:1 = B\n"),
      "");
  EXPECT_EQ(company.play(find + "go CD:1\npress Ctrl+B\n" + filed + "press F9\n" + find_invoice("1001") +
                         undone("V") + "press F9\n" + find + "expect BIL:2 empty\ngo BIL:2\ntype X\n" + bill +
                         "expect GT = 100.00\npress F9\npress F9\n" + find_invoice("1001") +
                         "press F8\nmessage or delete\nanswer U\nmessage Process is billed already\nanswer\n"
                         "message Nothing was changed\nanswer\npress F9\n" +
                         find_invoice("1002") + undone("D") + "press F9\n" + find_invoice("1001") +
                         undone("U") + "press F9\n" + find +
                         "expect BIL:2 = B\nexpect BIL:3 empty\n"
                         "go CD:2\npress Ctrl+G\nexpect CC:3 = 100.00\nexpect BIL:3 empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 4.50 for 100 pounds were billed by mistake, and the seed is Otto's. The invoice is put right when it
// is filed again.
TEST_F(seed_plant, tells_what_a_billed_charge_comes_to_at_the_right_rate) {
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 3000\ngo IT:1\n"
                   "enter ALF301.A28 | 2600\nclick Charges\ngo RA:1\nenter 4.5\nexpect CC:1 = 135.00\n" +
                   filed +
                   "go PN\nenter P501\nexpect @ = Select:\nclick Charges\ngo BIL:1\ntype X\nclick Invoice\n"
                   "expect screen NV\nexpect GT = 135.00\npress F9\nexpect screen PROCESS\ngo RA:1\n"
                   "enter 3.5\nexpect CC:1 = 105.00\npress F11\n"
                   "message Invoice 1001 charges 135.00 for CLEAN/CLEANING, by now 105.00.\nanswer\n"
                   "expect @ = Select:\ngo NA\nenter OTTO\npress F10\n"
                   "message Invoice 1001 is for Rusk Farms.\nanswer\nexpect DE empty\npress F9\nopen NV\n"
                   "go NV\nenter 1001\nexpect @ = Select:\npress F10\nmessage 105.00 for CLEAN/CLEANING\n"
                   "answer Y\nexpect @ = Add:\ngo NV\nenter 1001\nexpect UP:2 = 0.0350\n"
                   "expect GT = 105.00\npress F10\nexpect @ = Add:\n"),
      "");
}

// A customer's own seed is cleaned without ever being on stock.
TEST_F(seed_plant, bills_work_on_seed_that_isnt_on_the_sheet) {
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo NA\nenter RUSK\nclick Charges\ngo CD:1\nenter Custom\n"
                         "go CC:1\nenter 175.00\n" +
                         filed +
                         "go PN\nenter P501\nexpect @ = Select:\nclick Charges\nclick SA\nclick Invoice\n"
                         "expect screen NV\nexpect GT = 175.00\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// So does what else is charged for all that came in, here 1.000 for 100 pounds.
TEST_F(seed_plant, asks_for_each_charge_whose_weight_was_corrected_while_it_was_billed) {
  const std::string find = "press F9\nopen PROCESS\ngo PN\nenter P501\nexpect @ = Select:\n",
                    bill = "click Charges\ngo BIL:1\ntype X\ngo BIL:3\ntype X\nclick Invoice\n";
  EXPECT_EQ(company.play("pass Put that right there\nopen PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\n"
                         "enter ALF301.A25 | 1200\ngo QT:1\nenter 900\nclick Charges\ngo CD:3\nenter "
                         "Treating\ngo CW:3\nenter 1200\n"
                         "go RA:3\nenter 1.000\ngo RU:3\nenter 100L\n" +
                         filed + find + bill + "expect screen NV\nexpect GT = 54.00\npress F9\n" + find +
                         "go QF:1\nenter 1000\n" + filed + "press F9\nopen NV\ngo NV\nenter 1001\n" +
                         undone("V") + find + bill +
                         "message CLEANING is charged for 1200, but the sheet has 1000\nanswer Y\n"
                         "message Treating is charged for 1200, but the sheet has 1000\nanswer N\n" +
                         find +
                         "go QF:1\nenter 1100\nclick Charges\nexpect CW:1 = 1100\nexpect CW:3 = 1100\n"
                         "expect TC = 49.50\n" +
                         filed),
            "");
  EXPECT_EQ(company.check(), "");
}

// Cobb pays cash, and has a receivable account of her own.
TEST_F(seed_plant, bills_who_buys_for_cash_what_is_owed_until_a_receipt_settles_it) {
  EXPECT_EQ(
      company.play("pass prohibited\nopen GL\nenter 1110 | Walk-ins\ngo RECEIVE\npress F10\n"
                   "expect CODE empty\nopen AR\nenter COBB\nclick Account\ngo ACCOUNT\nenter 1110\n"
                   "press F10\nexpect CODE empty\nopen PROCESS\nenter 1\ngo NA\nenter COBB\ngo IF:1\n"
                   "enter ALF301.A25 | 1000\ngo QT:1\nenter 900\npress F11\nexpect @ = Select:\n"
                   "click Charges\ngo BIL:1\ntype X\nclick Invoice\nexpect screen NV\nexpect CA empty\n"
                   "click Details\ngo CO\nenter Thanks\npress F11\nexpect @ = Select:\nexpect CA empty\n"
                   "expect TN = 1110\nopen CR\nenter COBB | 1001\nexpect AM:1 = 35.00\n"),
      "");
  EXPECT_EQ(company.check(), "");

  // Stored bills may have her own terms.
  const int db = company.open();
  index_cursor invoices(db, seed_invoice::table, seed_invoice::index::number);
  record_ptr bill = lock_of(db, T_SEED_INVOICE, invoices.is("1001").first());
  occ_put_text(bill.get(), seed_invoice::text::terms, 0, "CASH");
  rcwrtd(db, bill);
  company.close();
  EXPECT_EQ(company.play("open NV\ngo NV\nenter 1001\nexpect @ = Select:\nexpect CA empty\nclick Details\n"
                         "go CO\nenter Thanks again\npress F11\nexpect @ = Select:\nexpect CA empty\n"
                         "open CR\nenter COBB | 1001\nexpect AM:1 = 35.00\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Of 1000 pounds 60 were screenings. They are charged where the customer lives, if at all, also when an order
// tells who that is.
TEST_F(seed_plant, charges_screenings_by_the_state_of_the_customer) {
  EXPECT_EQ(company.play(
                "pass add it now | Y\npass requires Purchase\npass special instructions\nopen KO\ngo NA\n"
                "enter SANDHILL\ngo CP\nenter X7\ngo OQ:1\nenter 10\ngo IN:1\nenter BRM40\npress F10\n"
                "expect NA empty\npress F9\nopen PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\n"
                "enter ALF301.A25 | 1000\nexpect DI empty\ngo IT:1\nenter ALF301.A31 | 900\nclick Charges\n"
                "go SC\n"
                "enter 60\nexpect TI = 1000\nexpect DI = 40\nexpect TC = 35.45\ngo NA\nenter SANDHILL\n"
                "expect CW:2 empty\nexpect TC = 35.00\ngo NA\nenter LINDEN\nexpect TC = 35.45\n"
                "go NA\npress Delete Enter\nexpect TC = 35.45\nclick Work\ngo KO\nenter 26001\n"
                "expect NA = SANDHILL\nexpect TC = 35.00\n"),
            "");
}

// Clover is cleaned at 5.00 for 100 pounds. The fee for a sample is no matter of weight. Screenings have a
// line of their own, and were none after all.
TEST_F(seed_plant, charges_what_the_corrected_seed_costs_to_clean) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen SEEDLISTS\ngo SPECIE:1\nenter ALFALFA\ngo SPECIE:3\n"
                   "enter CLOVER | CLEAN\ngo RATE:3\nenter 5 | 100L\npress F10\nopen PROCESS\nenter 1\n"
                   "go NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 1000\ngo IT:1\nenter ALF301.A31 | 850\n"
                   "enter ALF301.SCR | 60\nclick Charges\nexpect TC = 35.00\ngo CD:3\nenter Sample\n"
                   "go CC:3\nenter 12.00\nclick Seed\ngo IF:1\nenter CLV12.C3 | 1000\nexpect RA:1 = 5.000\n"
                   "expect TC = 62.00\nclick Charges\ngo SC\nenter 60\nexpect CL = 850\nexpect DI = 90\n"
                   "expect TC = 62.45\ngo SC\nenter 200\nexpect TI = 1000\nexpect CL = 710\ngo SC\nenter 60\n"
                   "expect TC = 62.45\nclick Seed\ngo QT:1\nenter 840\nexpect CL = 840\nexpect DI = "
                   "100\nclick Charges\ngo SC\npress Delete Enter\nexpect TC = 62.00\n"),
      "");
}

// 30.00 were agreed to, and 12.00 for screenings that nobody has weighed. The rate counts again when it is
// typed.
TEST_F(seed_plant, charges_what_was_agreed_to_also_when_weights_are_corrected) {
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 1000\n"
                         "go QT:1\nenter 900\nclick Charges\nexpect CC:1 = 35.00\ngo CC:1\nenter 30.00\n"
                         "go CC:2\nenter 12.00\nclick Seed\ngo QF:1\nenter 1200\nexpect TC = 42.00\n"
                         "click Charges\nexpect CW:1 = 1200\ngo RA:1\nenter 3\nexpect CC:1 = 36.00\n"
                         "click Seed\ngo QF:1\nenter 1000\nexpect TC = 42.00\n"),
            "");
}

// Of 4000 pounds 1000 were own seed, that of Rusk is charged. What is typed as weight is for all again.
TEST_F(seed_plant, charges_only_for_the_customers_part_of_the_seed) {
  EXPECT_EQ(company.play(
                "pass add it now | Y\nopen PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\n"
                "enter ALF301.A25 | 3000 | CLV12.C3 | 1000\ngo QT:1\nenter 2700\ngo QT:2\nenter 900\n"
                "click Charges\nexpect CW:1 = 4000\ngo CW:1\nenter 3000\ngo SC\nenter 300\n"
                "expect TC = 107.25\n" +
                filed +
                "go PN\nenter P501\nexpect @ = Select:\ngo QT:2\nenter 850\nexpect TC = 107.25\n"
                "go QF:2\nenter 990\nexpect TC = 107.25\nclick Charges\ngo TI\nenter 3500\n"
                "expect CC:1 = 122.50\npress F9\nmessage Abandon\nanswer Y\n"
                // By the ton: one of two is his, also when the seed is corrected. Half a ton more makes
                // pounds of what is for all.
                "open PROCESS\nenter 1\ngo NA\n"
                "enter RUSK\ngo IF:1\nenter ALF301.A25 | 4000\ngo QT:1\nenter 3600\nclick Charges\n"
                "go CM:1\nenter T\nexpect CC:1 = 140.00\n"
                "go CW:1\nenter 1\nexpect CC:1 = 70.00\nclick Seed\ngo QF:1\n"
                "enter 5000\nexpect TC = 70.00\ngo IF:1\nenter ALF301.A26 | 4500\nexpect TC = 70.00\n"
                "click Charges\ngo CW:1\ntype +\nexpect CC:1 = 157.50\nclick Seed\ngo QF:1\n"
                "enter 4600\nexpect TC = 161.00\npress F9\nmessage Abandon\nanswer Y\n"
                // Only 550 pounds that came out are his, and 20 of dirt: also when the lot was the wrong one.
                "open PROCESS\nenter D\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A26 | 5000\ngo QT:1\n"
                "enter 550\nclick Charges\ngo DI\nenter 20\nexpect TI = 570\n" +
                filed +
                "go PN\nenter P502\nexpect @ = Select:\ngo IF:1\nenter ALF301.A25\nexpect TC = 19.95\n"
                "go QT:1\nenter 600\nexpect TC = 21.70\ngo QF:1\nenter 4000\nexpect TC = 21.70\n"
                // What he pays for stays, also where nobody pays for the screenings.
                "click Charges\ngo CW:1\nenter 300\ngo SC\nenter 40\nexpect CW:1 = 300\ngo CW:1\ntype +\n"
                "go SC\npress Ctrl+A Delete Enter\n"
                // Or he tells first what came of his.
                "click Charges\ngo TI\nenter 500\ngo DI\nenter 15\nexpect CL = 485\n"
                "expect TC = 17.50\nclick Seed\ngo QT:1\nenter 650\nexpect TC = 17.50\n"),
            "");
}

// All of it is treated, too, at 1.00 for 100 pounds, and 2 bags are sold. Fetching it has a line above these.
TEST_F(seed_plant, charges_for_all_that_came_in_on_every_line_that_does) {
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 1000\n"
                         "go QT:1\nenter 900\nclick Charges\ngo CD:3\nenter Treating\ngo RA:3\nenter 1\n"
                         "go RU:3\nenter 100L\ngo CW:3\ntype +\nexpect CC:3 = 10.00\ngo CD:4\nenter Bags\n"
                         "go RA:4\nenter 5\ngo CW:4\nenter 2\nexpect TC = 55.00\ngo CD:1\npress Ctrl+B\n"
                         "enter Freight\ngo CC:1\nenter 20.00\nclick Seed\ngo QF:1\nenter 2000\n"
                         "click Charges\nexpect CW:1 empty\nexpect CW:2 = 2000\nexpect CW:4 = 2000\n"
                         "expect CW:5 = 2\nexpect TC = 120.00\n"
                         // Only treated, after all
                         "go CD:1\npress Ctrl+Delete Ctrl+Delete Ctrl+Delete\nexpect CD:1 = Treating\n"
                         "click Seed\ngo QF:1\nenter 1500\nexpect TC = 25.00\n"),
            "");
}

// Nothing was agreed for one, and 12.00 for screenings, whoever turns out to own the seed. A bushel of rye
// weighs less than one of clover: that is no agreement.
TEST_F(seed_plant, knows_an_agreed_charge_from_one_for_other_seed) {
  const std::string sheet =
      "enter 1\ngo NA\nenter RUSK\ngo IF:1\nenter CLV12.C3 | 1000\ngo QT:1\nenter 900\n"
      "click Charges\n";
  EXPECT_EQ(company.play("open PROCESS\n" + sheet +
                         "go CC:1\nenter 0\ngo CC:2\nenter 12.00\ngo NA\nenter SANDHILL\ngo NA\nenter RUSK\n"
                         "click Seed\ngo QF:1\nenter 1200\nexpect TC = 12.00\npress F6\npress F9\n"
                         "open SEEDLISTS\ngo PER:1\nenter B\npress F10\npress F9\nopen PROCESS\n" +
                         sheet +
                         "expect TC = 58.33\nclick Seed\ngo IF:1\nenter RYE7.R9 | 100\n"
                         "expect TC = 350.00\n"),
            "");
}

// It stands above the others, and what comes out costs what it did.
TEST_F(seed_plant, keeps_agreed_charges_when_a_forgotten_lot_is_put_in) {
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter "
                         "CLV12.C3 | 719\ngo IT:1\n"
                         "enter ALF301.N2 | 221\nexpect AT:1 = 1.7900\n"
                         "click Charges\ngo CC:1\nenter 27.35\ngo CC:2\nenter 95.72\nclick Seed\ngo IF:1\n"
                         "press Ctrl+B\ngo IF:1\nenter BRM40.B7 | 195\nexpect AT:1 = 2.4800\n"
                         "expect TC = 123.07\n"),
            "");
}

// Nobody pays for it twice without a word.
TEST_F(seed_plant, asks_before_growers_are_charged_for_what_an_invoice_has) {
  const std::string find = "go PN\nenter P501\nexpect @ = Select:\nclick Charges\n",
                    charge = "go TG\ntype Y\npress F10\nmessage An invoice has charges\nanswer ";
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 1000\ngo QT:1\n"
                   "enter 900\n" +
                   filed + find + "go BIL:1\ntype X\nclick Invoice\nexpect screen NV\npress F9\n" + charge +
                   "N\nexpect at TG\npress F10\nmessage An invoice has charges\nanswer Y\n"
                   "expect DE empty\n" +
                   find +
                   "click Invoice\nmessage The growers have been charged\n"
                   "answer N\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// What cleaning costs depends on where the seed was grown; his contract says that.
TEST_F(seed_plant, charges_cleaning_by_the_zone_of_the_grower) {
  ASSERT_TRUE(put_setting(company.open(), "RESERVEFORGROWERPAYABLES", "2100"));
  company.close();
  EXPECT_EQ(company.play("pass add it now | Y\nopen SEEDLISTS\ngo CHARGE:3\nenter ZONE\ngo RATE:3\nenter 1\n"
                         "press F10\nopen GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 50000 | ALF301\n"
                         "click Receiving\ngo ZN:1\nenter B\npress F10\nexpect NM empty\npress F9\n"
                         "open RECEIVER\nenter 3001 | ALF301.N5\nenter 10000 | 4000\npress F10\n"
                         "expect GC empty\npress F9\nopen PROCESS\nenter 1\ngo IF:1\nenter ALF301.N5\n"
                         "click Charges\nexpect CD:3 = ZONE B\ngo PR\nenter 8\nexpect CD:1 empty\n"),
            "");
}

// The first of two loads was docked for 10 % of dirt. Without it 6000 pounds are 100 bushels of the contract.
TEST_F(seed_plant, docks_the_other_loads_for_nothing_when_one_is_deleted) {
  EXPECT_EQ(company.play("pass Abandon | Y\npass add it now | Y\nopen GROWERCONTRACT\nenter HOLM\ngo "
                         "QO:1\nenter 1000 | WHT88\n"
                         "press F10\nexpect NM empty\npress F9\nopen RECEIVER\nenter 3001 | WHT88.W3\n"
                         "enter 10000 | 4000 | 10000 | 4000\ngo DK:1\nenter 10\nexpect TC = 11400\n"
                         "press F11\nexpect @ = Select:\ngo IT:1\npress Ctrl+Delete\npress F10\n"
                         "expect GC empty\npress F9\nopen GROWERCONTRACT\ngo BQ\nenter 3001\n"
                         "click Receiving\nexpect ND:1 = 900\n"),
            "");
}

TEST_F(seed_plant, charges_for_cleaning_as_before_when_a_sheet_is_taken_up_again) {
  const std::string find = "go PN\nenter P501\nexpect @ = Select:\n";
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 1000\ngo QT:1\n"
                   "enter 900\nclick Charges\ngo TG\ntype Y\ngo DT\nenter 12012026\ngo CR\nenter 4040.20\n" +
                   filed + find + undone("V") + find + undone("U") + find +
                   "click Charges\nexpect DT = 12012026\nexpect CR = 4040.20\nexpect DR = 1100\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_plant, asks_before_growers_are_charged_in_a_closed_month) {
  ASSERT_TRUE(set_period(company.open(), date_text_to_day("06012026"), 0));
  company.close();
  EXPECT_EQ(company.play("open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 1000\ngo "
                         "QT:1\nenter 900\nclick Charges\n"
                         "go TG\ntype Y\ngo DT\nenter 01152020\npress F10\nmessage outside current period\n"
                         "answer N\nexpect at DT\npress F10\nmessage outside current period\nanswer Y\n"
                         "expect DE empty\n"),
            "");
}

// What is owed for cleaning is owed by somebody.
TEST_F(seed_plant, charges_and_hours_follow_deleted_lines) {
  EXPECT_EQ(
      company.play("open PROCESS\nenter 1\ngo IF:1\nenter ALF301.A25 | 1000\ngo QT:1\nenter 900\nclick "
                   "Charges\nexpect TC = 35.00\n"
                   "go TG\ntype Y\npress F10\nmessage Customer is required\nanswer\nexpect at NA\n"
                   "go PR\ntype 8\npress F11\nexpect @ = Select:\nexpect TC empty\ngo PR\nenter 1\n"
                   "press F6\nenter 1\ngo IF:1\nenter ALF301.A25 | 1000\nclick Charges\n"
                   "go CD:1\npress Ctrl+Delete\nexpect TC empty\nclick Work\ngo LH:1\nenter 130\ngo LH:2\n"
                   "enter 100\nexpect TMH = 2.50\ngo LH:1\npress Ctrl+Delete\nexpect TMH = 1.00\n"),
      "");
}

}
