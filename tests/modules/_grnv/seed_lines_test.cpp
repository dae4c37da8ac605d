// Lines of seed invoices, on a sample company: what they cost, and where they come from.
#include <gtest/gtest.h>
#include "get/common.h"
#include "modules/document/records.h"
#include "rightskit/rightskit.h"
#include "tables/lot.h"
#include "tables/seed_invoice.h"
#include "tests/fixtures/session.h"

namespace {

struct seed_counter : testing::Test {
  sample_company company{"seed"};

  std::string play(const std::string& steps) {
    return company.play("pass this season\npass Calculate a discount | N\n" + steps);
  }
};

// Seed that a grower ships is received with its sale.
struct growers_shipping : seed_counter {
  const std::string new_lot =
      "open LOT\nenter DROP1\ngo VARIETY\nenter CRN4210\ngo UNIT\nenter U\ngo WAREHOUSE\nenter WH1\n"
      "press F10\nexpect CODE empty\npress F9\n";

  growers_shipping() {
    put_setting(company.open(), "AUTORECEIVE", "Y");
    company.close();
  }
};

TEST_F(seed_counter, has_a_day_whose_figures_are_known) {
  std::ifstream in(source_folder() / "tests/scripts/seed_company/sales_day.script");
  EXPECT_EQ(company.play({std::istreambuf_iterator<char>(in), {}}), "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_counter, names_one_class_of_seed_and_takes_no_variety_for_its_unit) {
  EXPECT_EQ(play(R"(pass Customer has Prebuy
open LOT
enter ALF301.A26
go REGISTER
type X
press F10
expect CODE empty
press F9
open NV
enter RUSK
go QO:1
enter 100 | ALF301.A26
expect QU:1 = Certified
go UM:1
enter ALF301
message No definition for that unit
answer
expect at UM
expect UM:1 = L
enter BAG                 # its first letter is that of bushels
message No definition for that unit
answer
expect AM:1 = 345.00
enter LBS
expect AM:1 = 345.00
# The plot is sown by the acre, but its lot is counted in pounds. Wheat is sold by the bushel.
go QO:2
enter 20 | PLOT1.P1
expect UM:2 = L
go IN:2
enter WHT88.W2
expect UM:2 = B)"),
            "");
}

// Rusk may have 45 bags. It was only told where the variety came last. What Otto was billed by mistake is
// none of his.
TEST_F(seed_counter, tells_of_an_allocation_when_a_quantity_is_corrected) {
  EXPECT_EQ(
      play("pass Prebuy\npass a discount | N\nopen NV\nenter RUSK\ngo QO:1\nenter 5 | CRN5518.5518-F\n"
           "go QO:1\nenter 46\nmessage Quantity shipped will exceed allocation\nanswer\n"
           "go QO:1\nenter 45\nexpect QO:1 = 45\n"
           "go NA\nenter OTTO\npress F11\nexpect @ = Select:\ngo NA\nenter RUSK\ngo QO:1\nenter 46\n"
           "message Quantity shipped will exceed allocation\nanswer\ngo QO:1\nenter 45\nexpect QO:1 = 45"),
      "");
}

// 50 bags of a lot of which nothing has come yet go straight from Basin to Linden, and then it were 80. The
// order for 200 has 120 open then, 140 when it were only 60, and all again when the invoice is voided. The
// seed comes on the day of the invoice.
TEST_F(growers_shipping, receives_what_a_grower_ships_to_the_customer) {
  const auto open = [](const char* quantity) {
    return std::string("open BQ\ngo BQ\nenter 3001\nexpect ND:1 = ") + quantity + "\npress F9\n";
  };
  EXPECT_EQ(
      play(
          "open BQ\nenter BASIN\ngo QO:1\nenter 200 | CRN4210\npress F10\nexpect NM empty\npress F9\n" +
          new_lot +
          "open NV\nenter LINDEN\ngo QO:1\nenter 50 | CRN4210.DROP1\npress F10\n"
          "message Do you want to receive enough\nanswer Y\n"
          "message Apply receipt to purchase contract #3001\nanswer Y\nexpect NA empty\n"
          "go NV\nenter 1001\ngo QO:1\nenter 80\npress F10\nmessage Do you want to receive enough\nanswer Y\n"
          "message Apply receipt to purchase contract #3001\nanswer Y\nexpect NA empty\npress F9\n" +
          open("120") +
          "open NV\ngo NV\nenter 1001\ngo QO:1\nenter 60\npress F10\nexpect NA empty\npress F9\n" +
          open("140") +
          "open NV\ngo NV\nenter 1001\ngo DT\nenter 12102026\npress F10\nexpect NA empty\npress F9\n"
          "open BQ\ngo BQ\nenter 3001\nexpect ND:1 = 140\nexpect LI = 12102026\npress F9\n"
          "open NV\ngo NV\nenter 1001\nexpect @ = Select:\npress F8\nmessage or delete\nanswer V\n"
          "expect @ = Add:\npress F9\n" +
          open("200")),
      "");
  EXPECT_EQ(company.check(), "");
}

// Basin and Holm have corn on order, and Linden's order names Holm's.
TEST_F(growers_shipping, receives_first_on_the_purchase_order_that_an_order_names) {
  const std::string corn = "\ngo QO:1\nenter 100 | CRN4210\npress F10\nexpect NM empty\n";
  EXPECT_EQ(play("open BQ\nenter BASIN" + corn + "enter HOLM" + corn + "press F9\n" + new_lot +
                 "open KO\nenter LINDEN | | 50 | CRN4210\nclick Details\ngo BQ\nenter 3002\npress F10\n"
                 "expect NA empty\npress F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\n"
                 "go IN:1\nenter CRN4210.DROP1\npress F10\nmessage Do you want to receive enough\nanswer Y\n"
                 "message Apply receipt to purchase contract #3002\nanswer Y\nexpect NA empty\n"),
            "");
}

// What it costs comes with the grower's bill. Until then the lot is worth nothing, whatever is put right.
TEST_F(growers_shipping, leaves_nothing_in_the_lot_when_its_corrected_invoice_is_voided) {
  const std::string find = "open NV\ngo NV\nenter 1001\nexpect @ = Select:\n",
                    costs = "open LOTCOST\nenter CRN4210.DROP1\n";
  EXPECT_EQ(play("pass receive enough | Y\npass Apply receipt | Y\nopen BQ\nenter BASIN\ngo QO:1\nenter 200 "
                 "| CRN4210\n"
                 "press F10\nexpect NM empty\npress F9\n" +
                 new_lot +
                 "open NV\nenter LINDEN\ngo QO:1\nenter 50 | CRN4210.DROP1\npress F10\nexpect NA empty\n"
                 "press F9\n" +
                 find + "go QO:1\nenter 40\npress F10\nexpect NA empty\npress F9\n" + costs +
                 "expect WORTH:2 = -4720.00\nexpect ALL empty\npress F9\n" + find +
                 "go QO:1\nenter 60\npress F10\nexpect NA empty\npress F9\n" + find +
                 "press F8\nmessage or delete\nanswer V\nexpect @ = Add:\npress F9\n" + costs +
                 "expect ALL empty\nexpect DOC:1 empty\npress F9\n" + find +
                 "press F8\nmessage or delete\nanswer U\nexpect @ = Add:\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Nothing lies in WH3, where the clerk looked for 100 pounds first. They came from WH1, not from a grower.
TEST_F(growers_shipping, receives_nothing_for_a_place_that_was_wrong) {
  EXPECT_EQ(
      play("open LOTCOST\nenter ALF301.A26\nexpect STOCK = 28,500.0000 Lb\npress F9\n"
           "open NV\nenter LINDEN\ngo QO:1\nenter 100 | ALF301.A26\nclick Shipping\ngo LOC:1\nenter WH3\n"
           "press F10\nmessage Do you want to receive enough\nanswer Y\nexpect NA empty\n"
           "go NV\nenter 1001\ngo LOC:1\nenter WH1\npress F10\nexpect NA empty\npress F9\n"
           "open LOTCOST\nenter ALF301.A26\nexpect STOCK = 28,400.0000 Lb\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// The grower's seed went from WH4, not from WH3. Nothing lies at either place.
TEST_F(growers_shipping, receives_seed_where_the_corrected_invoice_ships_it_from) {
  const int db = company.open();
  const std::string from = "click Shipping\ngo LOC:1\nenter ";
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 100 | ALF301.A26 | 50 | ALF301.A26\n" + from +
                 "WH3\ngo LOC:2\nenter WH1\npress F10\nmessage Do you want to receive enough\nanswer Y\n" +
                 "expect NA empty\ngo NV\nenter 1001\n" + from + "WH4\npress F10\nexpect NA empty\n"),
            "");
  const mlDMA address = get::find_exact(T_LOT, lot::index::number, "A26");
  const record_ptr lot = read_of(db, T_LOT, address);
  for (int n = occ_count(lot.get(), lot::text::place); n; --n)
    EXPECT_GE(number_in(lot.get(), lot::text::place_stock, n), 0) << text_in(lot.get(), lot::text::place, n);
  EXPECT_EQ(
      play("open NV\ngo NV\nenter 1001\nexpect @ = Select:\npress F8\nmessage or delete\nanswer V\n"
           "expect @ = Add:\npress F9\nopen LOTCOST\nenter ALF301.A26\nexpect STOCK = 28,500.0000 Lb\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// The grower has billed 10,000.00 for the 50 bags. They stay in the lot with that, or the bill goes, too.
TEST_F(growers_shipping, keeps_billed_seed_that_a_customer_did_not_take) {
  const std::string
      invoice = "open NV\ngo NV\nenter 1001\nexpect @ = Select:\npress F8\nmessage or delete\nanswer ",
      question = "message has been billed\nanswer ", done = "expect @ = Add:\npress F9\n";
  EXPECT_EQ(
      play("pass at its former cost\n" + new_lot +
           "open NV\nenter LINDEN\ngo QO:1\nenter 50 | CRN4210.DROP1\npress F10\n"
           "message Do you want to receive enough\nanswer Y\nexpect NA empty\npress F9\n"
           "open VB\nenter BASIN | B-1\ngo QO:1\nenter 1 | CRN4210.DROP1\nclick Costs\ngo LC:1\nenter 7\n"
           "click Invoice\ngo AM:1\nenter 10000.00\npress F10\nexpect NM empty\npress F9\n" +
           invoice + "V\n" + question + "Y\n" + done +
           "open LOTCOST\nenter CRN4210.DROP1\nexpect STOCK = 50.0000 U\nexpect ALL = 10,000.00\npress F9\n" +
           invoice + "U\n" + done + invoice + "V\n" + question + "N\n" + done),
      "");
  EXPECT_EQ(company.check(), "");
}

// 30 bags have gone to Linden and 20 to Otto before the grower's bill of 10,000.00 comes, on the same day.
TEST_F(growers_shipping, shares_a_growers_bill_between_those_who_got_the_seed) {
  const std::string received =
      " | CRN4210.DROP1\npress F10\nmessage Do you want to receive enough\nanswer Y\n"
      "expect NA empty\n";
  EXPECT_EQ(play("pass at its former cost\n" + new_lot + "open NV\nenter LINDEN\ngo QO:1\nenter 30" +
                 received + "enter OTTO\ngo QO:1\nenter 20" + received +
                 "press F9\nopen VB\nenter BASIN | B-1\ngo QO:1\nenter 1 | CRN4210.DROP1\nclick Costs\n"
                 "go LC:1\nenter 7\nclick Invoice\ngo AM:1\nenter 10000.00\npress F10\nexpect NM empty\n"
                 "press F9\nopen LOTCOST\nenter CRN4210.DROP1\npress F7\nmessage Invoice 1001\nanswer Y\n"
                 "press F9\nopen NV\ngo NV\nenter 1001\nexpect UC:1 = 200.0000\ngo NV\nenter 1002\n"
                 "expect UC:1 = 200.0000\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// The grower has billed 10,000.00 for 50 bags. 20 of them, and then the others, come from another lot after
// all. What was left in stock once isn't asked about again.
TEST_F(growers_shipping, keeps_billed_seed_that_was_replaced_by_another_lot) {
  const std::string correct = "go NV\nenter 1001\nexpect @ = Select:\n", filed = "expect NA empty\n",
                    question = "press F10\nmessage has been billed\nanswer Y\n" + filed;
  EXPECT_EQ(
      play("pass at its former cost\n" + new_lot +
           "open NV\nenter LINDEN\ngo QO:1\nenter 50 | CRN4210.DROP1\npress F10\n"
           "message Do you want to receive enough\nanswer Y\nexpect NA empty\npress F9\n"
           "open VB\nenter BASIN | B-1\ngo QO:1\nenter 1 | CRN4210.DROP1\nclick Costs\ngo LC:1\nenter 7\n"
           "click Invoice\ngo AM:1\nenter 10000.00\npress F10\nexpect NM empty\npress F9\nopen NV\n" +
           correct + "go QO:1\nenter 30\ngo QO:2\nenter 20 | CRN4210.4210-F\n" + question + correct +
           "go PR\nenter PO-1\npress F10\n" + filed + correct + "go IN:1\nenter CRN4210.4210-F\n" + question +
           "press F9\nopen LOTCOST\nenter CRN4210.DROP1\nexpect STOCK = 50.0000 U\n"
           "expect ALL = 10,000.00\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Whatever a clerk does to the lines of a mix, each pound is charged once: 100 pounds of alfalfa are 348.00,
// 50 of clover 142.50, 10 of switchgrass 97.50.
TEST_F(seed_counter, charges_the_components_of_a_mix_once) {
  EXPECT_EQ(play(R"(open NV
enter OTTO
go IN:1
enter PASTMIX
go QO:2
enter 100 | ALF301.A26 | 50 | CLV12.C3 | 10 | SWG5.S1
expect AM:1 = 588.00
go QO:3
press Ctrl+G
go PR
expect AM:1 = 730.50
expect SU = 730.50
go QO:3
press Ctrl+B
go DE:3
enter Sown in two passes
expect AM:1 = 348.00
expect SU = 730.50
go QO:3
press Ctrl+Del
go PR
expect AM:1 = 730.50
expect AM:4 empty
go QO:1
press Ctrl+Del
go PR
expect AM:1 = 348.00
expect SU = 730.50
press F10
expect NA empty)"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 6,001 pounds of alfalfa and 4,003 of brome cost what they do together, to the cent, also when the currency
// is chosen last or the mix is typed once more.
TEST_F(seed_counter, charges_for_a_mix_what_its_components_cost_in_another_currency) {
  const std::string mix = "go IN:1\nenter PASTMIX\ngo QO:2\nenter 6001 | ALF301.A26 | 4003 | BRM40.B7\n",
                    figures = "expect UP:1 = 4.6934\nexpect UC:1 = 2.9627\n";
  EXPECT_EQ(play("open NV\nenter OTTO\ngo FX\nenter CAD\n" + mix + figures +
                 "press F6\npass Abandon | Y\nenter OTTO\n" + mix +
                 "go IN:1\nenter PASTMIX\ngo FX\nenter CAD\n" + "go PR\n" + figures),
            "");
}

// A typed tax is what he pays until something else is taxed. Rusk is exempt, and Otto isn't.
TEST_F(seed_counter, taxes_the_lines_as_the_customer_is_taxed) {
  EXPECT_EQ(play(R"(pass Prebuy
pass ORGANIC
open NV
enter OTTO
go QO:1
enter 10 | CRN4210.4210-F
expect TM = 132.55
go TM
enter 1.32
go TM
press Ctrl+A Del Enter
expect TM = 132.55
go TM
enter 132.57
go WG
enter 33
go WG
press Ctrl+A Del Enter
expect CA empty
go WG
enter 2000
press F10
expect NA empty
go NV
enter 1001
go DE:1
enter Corn
expect TM = 132.57
go NA
enter RUSK
expect TA:1 = N
expect TM = 0.00
press F10
expect NA empty
go NV
enter 1001
go QO:2
enter 1 | CLV12.C3
expect TA:2 = N
go NA
enter OTTO
expect TA:1 = Y
expect TM = 132.71
# Untaxed by the clerk, the clover stays that.
go TA:2
enter N
go NA
enter RUSK
go NA
enter OTTO
expect TA:1 = Y
expect TA:2 = N
expect TM = 132.55)"),
            "");
}

// 158.00 of seed, on which 20.00 were paid ahead: the tax is 5.5 % of all of it.
TEST_F(seed_counter, taxes_the_seed_and_not_the_deposit_that_is_taken_off) {
  const std::string deposit = " | ALF301.A27\ngo DE:2\nenter Less deposit\ngo UP:2\nenter -20.00\n";
  EXPECT_EQ(play("pass Prebuy\nopen NV\nenter OTTO\ngo QO:1\nenter 50" + deposit +
                 "expect TM = 7.59\ngo LG:2\nenter 2300\nexpect TA:2 = N\nexpect TM = 8.69\n"
                 "go LG:2\nenter 4010\nexpect TA:2 = Y\ngo TA:2\nenter N\ngo LG:2\nenter 4020\n"
                 "expect TA:2 = N\npress F6\npass Abandon | Y\npress F9\n"
                 "open KO\nenter OTTO\ngo OQ:1\nenter 50" +
                 deposit + "expect TX:2 = Y\ngo LG:2\nenter 2300\nexpect TX:2 = N\n"),
            "");
}

// In Otto's town it is 6 % from 2027 on, also for a copy. What the clerk has typed stays.
TEST_F(seed_counter, taxes_a_sale_by_its_day) {
  EXPECT_EQ(
      play(
          "pass Prebuy\npass ORGANIC\nopen TAXES\ngo TAX:3\nenter FB | NE | Fremont Bay | | 01012027 | 6.0 | "
          "2100\npress F10\nexpect menu\ntoday 12272026\nopen NV\ngo DT\nenter 12272026\ngo NA\nenter "
          "OTTO\ngo QO:1\n"
          "enter 10 | CLV12.C3\nexpect TM = 1.57\ngo DT\nenter 01052027\nexpect TM = 1.71\ngo XR\n"
          "enter 2.0\ngo DT\nenter 12272026\nexpect TM = 0.57\npress F6\n"
          "enter OTTO\ngo QO:1\nenter 10 | CLV12.C3\npress F10\nexpect NA empty\npress F9\n"
          "today 01052027\nopen NV\npress F2\nexpect TM = 1.57\ngo DE:1\nenter Clover\n"
          "press Alt+F10\nmessage Copy\nanswer Y\nexpect TM = 1.71\n"),
      "");
}

// Clover for 28.50 goes to Kansas, where the tax is 6.5 %, and in Otto's town it is 6 % from 2027 on.
TEST_F(seed_counter, taxes_a_filed_sale_by_its_right_date_and_credits_it_where_it_was_posted) {
  const std::string clover = "10 | CLV12.C3\n", filed_it = "press F10\nexpect NA empty\n";
  EXPECT_EQ(play("pass Prebuy\npass ORGANIC\npass Abandon | Y\nopen TAXES\ngo AC:2\nenter 2200\ngo TAX:3\n"
                 "enter FB | NE | Fremont Bay | | 01012027 | 6.0 | 2100\npress F10\nexpect menu\n"
                 "today 01022027\nopen NV\nenter OTTO\ngo QO:1\nenter " +
                 clover + filed_it +
                 "go NV\nenter 1001\nexpect TM = 1.71\ngo DT\nenter 12302026\n"
                 "expect TM = 1.57\ngo DT\nenter 01032027\nexpect TM = 1.71\npress F6\nenter OTTO\ngo ST\n"
                 "enter SANDHILL-K\ngo SA\nenter NORA\ngo TN\nenter 1100.10\ngo QO:1\nenter " +
                 clover + filed_it +
                 "press F9\nopen ARMEMO\nenter OTTO\nexpect SA = WALT\nclick Details\n"
                 "go TO\nenter 1002\nclick Sale\nexpect SA = NORA\nexpect TN = 1100.10\ngo QO:1\nenter -" +
                 clover + "expect TM = -1.85\nexpect TG = 2200\n"),
            "");
}

// Otto's order goes to Linden, where the tax is 7 %: 28.50 of clover. The day that he pays on was agreed.
TEST_F(seed_counter, taxes_an_order_where_it_is_shipped) {
  const std::string shipped = "click Shipping\ngo KO:1\nenter 26001\nexpect ST = LINDEN\nexpect TM = 2.00\n";
  EXPECT_EQ(play("pass Prebuy\npass ORGANIC\nopen TAXES\ngo TAX:3\nenter LIN | NE | Linden | | | 7.0 | 2100\n"
                 "press F10\nexpect menu\nopen KO\nenter OTTO\ngo ST\nenter LINDEN\ngo OQ:1\n"
                 "enter 10 | CLV12.C3\npress F10\nexpect NA empty\npress F9\nopen NV\n" +
                 shipped + "press F6\nenter OTTO\nclick Details\ngo DU\nenter 03152027\nmessage Consider\n" +
                 "answer\n" + shipped + "expect DU = 03152027\n"),
            "");
}

TEST_F(seed_counter, names_the_purchases_that_a_sale_was_for) {
  EXPECT_EQ(
      play("pass Prebuy\nopen VB\nenter BASIN\ngo QO:1\nenter 10 | SOY24.24-01\npress F10\nexpect NM empty\n"
           "press F9\nopen NV\nenter RUSK\ngo QO:1\nenter 10 | SOY24.24-01\nclick Links\ngo VB:1\n"
           "enter 6001 | 9999\nmessage There is no number 9999\nanswer\npress F10\nexpect NA empty\ngo NV\n"
           "enter 1001\nexpect VB:1 = 6001 - Basin Hybrid Genetics\nexpect VB:2 empty\n"),
      "");
}

// The growers were charged for the cleaning while its invoice was voided.
TEST_F(seed_counter, asks_before_cleaning_is_charged_twice) {
  const std::string found = "expect @ = Select:\n", sheet = "go PN\nenter P501\n" + found + "click Charges\n",
                    filed = "press F10\nexpect DE empty\n",
                    undo = found + "press F8\nmessage or delete\nanswer ";
  EXPECT_EQ(play("open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 1000\ngo QT:1\n"
                 "enter 900\n" +
                 filed + sheet + "go BIL:1\ntype X\nclick Invoice\nexpect screen NV\n" + undo +
                 "V\nexpect @ = Add:\npress F9 F9\nopen PROCESS\n" + sheet + "go TG\ntype Y\n" + filed +
                 "press F9\nopen NV\ngo NV\nenter 1001\n" + undo +
                 "U\nmessage growers have been charged\nanswer N\n" + undo +
                 "U\nmessage growers have been charged\nanswer Y\nexpect @ = Add:\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Two lots were cleaned for Otto, on different days. The first is the wrong one. When he buys wheat after
// all, the second is billed later. Prices are typed for a pound there, but the sheet's is for a bushel.
TEST_F(seed_counter, bills_the_right_sheet) {
  ASSERT_TRUE(put_setting(company.open(), "UPRICE_IS_PER_LB", "Y"));
  company.close();
  const std::string sheet =
      "enter 1,K\ngo IF:1\nenter ALF301.A25 | 500\ngo IT:1\nenter ALF301.SCR | 50 | "
      "ALF301.A31 | 430\ngo U2:2\nenter B\ngo NA\nenter OTTO\npress F10\nexpect DE empty\npress F9\n";
  EXPECT_EQ(
      play("pass add it now | Y\ntoday 12012026\nopen PROCESS\n" + sheet + "today 12152026\nopen PROCESS\n" +
           sheet +
           "open NV\nenter OTTO\nclick Details\ngo PRO\nenter P501\nexpect OD = 12012026\nclick Sale\n"
           "go QO:1\npress Ctrl+Delete\nclick Details\ngo PRO\nenter P502\nexpect OD = 12152026\nclick Sale\n"
           "go UP:1\nenter 9.99\ngo UP:1\npress Ctrl+A Backspace Enter\nexpect UP:1 = 99.9996\n"
           "go AM:1\nenter 990\ngo AM:1\npress Ctrl+A Backspace Enter\nexpect UP:1 = 99.9996\n"
           "go IN:1\nenter WHT88.W2\npress F10\nmessage No line is from process P502\nanswer N\n"
           "expect NA empty\nenter OTTO\nclick Details\ngo PRO\nenter P502\npress F10\nexpect NA empty\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Nothing has gone into A32 yet: neither a pound of it nor the treatment is charged.
TEST_F(seed_counter, bills_nothing_for_a_sheets_line_without_a_quantity) {
  EXPECT_EQ(play("pass add it now | Y\npass below cost\nopen PROCESS\nenter 1,K\ngo IF:1\n"
                 "enter ALF301.A25 | 500\ngo IT:1\nenter ALF301.SCR | 50 | ALF301.A31 | 430\n"
                 "enter ALF301.A32\ngo IT:4\nenter TREAT\ngo NA\nenter OTTO\npress F10\nexpect DE empty\n"
                 "press F9\nopen NV\nenter OTTO\nclick Details\ngo PRO\nenter P501\nclick Sale\n"
                 "expect IN:2 = ALF301.A32\nexpect QS:2 = 0\nexpect AM:2 empty\nexpect IN:3 = TREAT\n"
                 "expect AM:3 empty\npress F10\nexpect NA empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_counter, tells_that_a_sheets_only_line_is_not_billed) {
  EXPECT_EQ(play("pass add it now | Y\npass below cost\nopen PROCESS\nenter 1,K\ngo IF:1\n"
                 "enter ALF301.A25 | 500\ngo IT:1\nenter ALF301.A31 | 480\ngo NA\nenter OTTO\npress F10\n"
                 "expect DE empty\npress F9\nopen NV\nenter OTTO\nclick Details\ngo PRO\nenter P501\n"
                 "message Process has no lines to bill\nanswer\nexpect PRO = P501\n"),
            "");
}

// Linden is a licensed grower, and so is Rusk.
TEST_F(seed_counter, sells_no_licensed_variety_to_a_customer_who_came_later) {
  const std::string refused =
                        "press F10\nmessage Customer is NOT AUTHORIZED\nanswer\nexpect IN:1 = RYE7.R9\n",
                    filed = "press F10\nexpect NA empty\n";
  EXPECT_EQ(play("pass Prebuy\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | RYE7.R9\ngo NA\nenter OTTO\n" +
                 refused + "go NA\nenter RUSK\n" + filed + "go NV\nenter 1001\ngo NA\nenter OTTO\n" +
                 refused + "click Shipping\ngo EU:1\nenter RUSK\n" + filed +
                 // What was sold stays so when his licence has run out.
                 "press F9\nopen AR\nenter RUSK\nclick Varieties\nexpect ITEM:3 = RYE7\ngo MAYBUY:3\ntype N\n"
                 "press F10\nexpect CODE empty\npress F9\nopen NV\ngo NV\nenter 1001\ngo PR\nenter X\n" +
                 filed),
            "");
}

TEST_F(seed_counter, finds_invoices_by_their_terms) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 100 | CLV12.C3\npress F10\nexpect NA empty\ngo TE\n"
                 "press Home Shift+End\ntype NET 30\npress F4 F3\nexpect NV = 1001"),
            "");
}

// 925.3 pounds of pure live seed are 1,000 pounds in bags.
TEST_F(seed_counter, gives_each_bag_of_pure_live_seed_a_pallet_tag) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 1000 | ALF301.A26\nclick Seed\ngo PL:1\n"
                 "expect QS:1 = 925.3\nclick Shipping\ndouble-click PT:1\nexpect P1:20 = 2600208\nexpect "
                 "P1:21 empty"),
            "");
}

// A line's value added tax is part of the tax that is charged, and stays when another line changes.
TEST_F(seed_counter, charges_value_added_tax_by_the_line) {
  EXPECT_EQ(play(R"(pass Prebuy
open NV
enter RUSK
go QO:1
enter 10 | SOY24.24-01
go QO:2
enter 100 | ALF301.A27
click Fees
go VR:1
enter 10
expect VT:1 = 62.00
expect GT = 1027.00
press F10
expect NA empty
go NV
enter 1001
expect TM = 62.00
click Sale
go QO:2
enter 200
expect GT = 1372.00
press F10
expect NA empty
go NV
enter 1001
expect VT:1 = 62.00
expect TM = 62.00)"),
            "");
  // An order's line is taxed so, too, when it is shipped.
  EXPECT_EQ(
      play("open KO\nenter LINDEN\ngo OQ:1\nenter 100 | ALF301.A26\nclick Figures\ngo VX:1\nenter Y\n"
           "go VR:1\nenter 10\nexpect VT:1 = 34.80\npress F10\nexpect NA empty\npress F9\nopen NV\n"
           "enter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nexpect TM = 34.80\nexpect GT = 382.80\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 5 % and 2 % of the price are that of another price, too, and for as many bags as the line has. Half a bag
// is half.
TEST_F(seed_counter, keeps_discounts_in_step_with_their_line) {
  EXPECT_EQ(company.play(R"(pass this season
open NV
enter OTTO
go QO:1
enter 10 | CRN4210.4210-F
message Calculate a discount
answer Y
press Enter
press Enter
expect UP:3 = -4.5790
go UP:1
enter 200
go QO:1
enter 20
expect AM:2 = -200.00
expect AM:3 = -76.00
click Costs
go UC:1
enter 100
click Shipping
go QO:1
go PK:1
enter 40M BAG
click Sale
expect UP:2 = -5.0000
expect SU = 1,862.00
click Costs
expect UC:1 = 50.0000)"),
            "");
}

// Discounts go with their item, and a copy of it has its own. An item that nobody knows is told wherever its
// line has gone.
TEST_F(seed_counter, charges_what_is_left_when_a_clerk_changes_his_mind) {
  constexpr char orders[] = R"(pass this season
open KO
enter OTTO
go OQ:1
enter 10 | CRN4210.4210-F
message Calculate a discount
answer Y
press Enter
press Enter
go OQ:1
press Ctrl+Del
expect AM:1 empty
expect GT = 0.00
press F9
message Abandon
answer Y
)";
  constexpr char invoices[] = R"(open NV
enter OTTO
go QO:1
enter 10 | CRN4210.4210-F
message Calculate a discount
answer Y
press Enter
press Escape
go QO:1
press Ctrl+G
go QO:3
enter 5
expect SU = 3,434.25
go QO:3
press Ctrl+Del
go PR
expect SU = 2,289.50
go UP:1
press Ctrl+A Del Enter
expect SU = 2,289.50
go AM:1
press Ctrl+A Del Enter
expect SU = 2,289.50
go AM:1
enter 0
message below cost
answer
expect SU = 0.00
go UP:1
press Ctrl+A Del Enter
expect SU = 2,289.50
go UP:1
enter 0
expect SU = 0.00
go UP:1
enter 200
expect SU = 1,900.00
go IN:1
enter SWG5.S1
go PR
expect SU = 2,000.00
go QO:2
enter 5 | NOSUCH
message Item not found
answer
press Ctrl+B
message Item not found
answer
enter SWG5.S1
press F10
message Inventory error
answer
expect at IN:3)";
  EXPECT_EQ(company.play(std::string(orders) + invoices), "");
}

TEST_F(seed_counter, gives_a_customer_his_own_discount_again_when_another_one_is_emptied) {
  const auto sold = [](const char* begun, const std::string& discount) {
    return std::string("open ") + begun + "\nclick Fees\ngo " + discount + ":1\npress Ctrl+A\nenter 20\n" +
           "expect GT = 278.40\ngo " + discount + ":1\npress Ctrl+A Delete Tab\nexpect GT = 313.20\n";
  };
  EXPECT_EQ(
      play("open AR\nenter LINDEN\nclick Account\ngo DISCOUNT\nenter 10\npress F10\nexpect CODE empty\n" +
           sold("KO\nenter LINDEN\ngo OQ:1\nenter 100 | ALF301", "DI") +
           sold("NV\nenter LINDEN\ngo QO:1\nenter 100 | ALF301.A26", "DS")),
      "");
}

// Linden has 5 %, Otto has none. What was typed for a line stays.
TEST_F(seed_counter, gives_a_customer_his_own_discount_whenever_he_is_named) {
  EXPECT_EQ(play(R"(open AR
enter LINDEN
click Account
go DISCOUNT
enter 5
press F10
expect CODE empty
press F9
open NV
go QO:1
enter 10 | CRN4210.4210-F | 10 | CRN4210.4210-F
click Fees
go DS:2
enter 2
go NA
enter LINDEN
expect SU = 4,651.30
go NA
enter OTTO
expect SU = 4,771.80
press F9
message Abandon
answer Y
open KO
go OQ:1
enter 10 | CRN4210.4210-F
go NA
enter LINDEN
expect GT = 2,289.50
press F9
message Abandon
answer Y
open POS
type ~A26^
go NA
enter LINDEN
expect GT = 165.30
type ~A26^
expect GT = 330.60)"),
            "");
}

// 640 bags of flats lie there. What the invoice has taken already is there for its next version.
TEST_F(seed_counter, warns_when_a_lot_has_too_little) {
  const int db = company.open();
  ASSERT_TRUE(put_setting(db, "NEG", "Y"));
  company.close();
  EXPECT_EQ(
      play(
          "open NV\nenter LINDEN\ngo QO:1\nenter 700 | CRN4210.4210-F\nmessage Lot has insufficient\nanswer\n"
          "go QO:1\nenter 600\ngo QO:2\nenter 50 | CRN4210.4210-F\nmessage Lot has insufficient\nanswer\n"
          "go QO:2\npress Ctrl+Del\npress F10\nexpect NA empty\ngo NV\nenter 1001\ngo QO:1\nenter 640\n"
          "expect AM:1 = 154,240.00\npress F7 Escape\npress "
          "F10\nexpect NA empty"),
      "");
}

// What a double-click opens, the desktop's program gets as one argument.
TEST_F(seed_counter, opens_the_paper_of_a_line) {
  const std::filesystem::path desktop = company.folder / "xdg-open", opened = company.folder / "opened",
                              paper = company.folder / "prüfung o'hara; b7.pdf";
  std::ofstream(desktop) << "#!/bin/sh\necho \"$#: $1\" >>'" << opened.string() << "'\n";
  std::filesystem::permissions(desktop, std::filesystem::perms::owner_all);
  std::ofstream(paper) << "%PDF";
  const std::string before = std::getenv("PATH");
  setenv("PATH", (company.folder.string() + ":" + before).c_str(), 1);
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | BRM40.B7\nclick Costs\ngo PDF:1\n"
                 "enter prüfung o'hara; b7\ngo QO:1\ndouble-click PDF:1\nwait 500\ngo PDF:1\nenter none\n"
                 "go PDF:1\npress F1\nmessage PDF file not found\nanswer"),
            "");
  setenv("PATH", before.c_str(), 1);
  std::string told;
  std::getline(std::ifstream(opened), told);
  EXPECT_EQ(told, "1: " + paper.string());
}

// 3,000 pounds are 50 bushels, each for 8.00: not 399.90, as 0.1333 a pound would be. An order tells its
// invoice.
TEST_F(seed_counter, charges_by_the_pound_what_was_typed_for_a_bushel) {
  EXPECT_EQ(play("pass below cost\nopen KO\nenter LINDEN\ngo OQ:1\nenter 3000 | WHT88.W2\ngo UP:1\nenter "
                 "8\ngo UM:1\nenter L\n"
                 "expect UP:1 = 0.1333\nexpect AM:1 = 400.00\npress F10\nexpect NA empty\npress F9\nopen NV\n"
                 "enter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nexpect AM:1 = 400.00\npress F10\n"
                 "expect NA empty\ngo NV\nenter 1001\ngo QS:1\nenter 1500\nexpect AM:1 = 200.00\n"),
            "");
}

TEST_F(seed_counter, has_the_same_quantity_again_when_pure_live_seed_was_a_mistake) {
  const std::string bags = "enter LINDEN\ngo QO:1\nenter 29 | CRN4210.4210-F\n",
                    mark = "click Seed\ngo PL:1\n", filed = "press F10\nexpect NA empty\n",
                    found = "go NV\nenter 1001\nexpect @ = Select:\n";
  EXPECT_EQ(play("open NV\n" + bags + filed + found + mark + filed + found + mark +
                 "expect PL:1 empty\nclick Sale\nexpect QO:1 = 29\nexpect QS:1 = 29\n"),
            "");
}

TEST_F(seed_counter, weighs_pure_live_seed_anew_when_its_share_is_corrected) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 90 | ALF301.A26\nclick Seed\ngo PL:1\ngo PS:1\n"
                 "enter 90\nexpect QO:1 = 83.277\nexpect TP = 92.53\ngo PS:1\nenter 900\npress F10\n"
                 "message No more than 100 % can be alive\nanswer\nexpect at PS:1\n"),
            "");
}

// 4.3890 would be the same price in bulk.
TEST_F(seed_counter, keeps_the_price_that_was_agreed_for_pure_live_seed) {
  EXPECT_EQ(
      play("open NV\nenter LINDEN\ngo QO:1\nenter 1000 | BRM40.B7\nclick Seed\ngo PL:1\nclick Sale\n"
           "go UP:1\nenter 4.3889\npress F10\nexpect NA empty\ngo NV\nenter 1001\nexpect UP:1 = 4.3889"),
      "");
}

TEST_F(seed_counter, puts_no_pallet_tag_on_two_pallets) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 2 | CRN4210.4210-F\nclick Shipping\ngo PT:1\n"
                 "enter 4711,4729\ngo PT:1\npress Ctrl+G\nexpect PT:1 = 4711,4729\nexpect PT:2 empty\n"
                 "press F10\nexpect NA empty\ngo NV\nenter 1001\nexpect @ = Select:\npress Alt+F10\n"
                 "message Copy\nanswer Y\nexpect PT:1 empty\n"),
            "");
}

// "CAN" is none, and the sale isn't for so many US dollars either.
TEST_F(seed_counter, files_nothing_in_a_currency_without_a_rate) {
  const std::string told = "message No exchange rate for this date\nanswer\n";
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\ngo FX\nenter CAN\n" + told +
                 "press F10\n" + told + "expect at FX\nenter CAD\npress F10\nexpect NA empty\n"),
            "");
}

// 10 bags of 241.00 are 3,213.33 in a currency worth 0.75. The books have what the company counts in.
TEST_F(seed_counter, sells_in_the_customers_currency) {
  // A price, a cost and a tax that were typed are in that currency, too, whenever it is chosen.
  EXPECT_EQ(
      play("open NV\nenter OTTO\ngo QO:1\nenter 10 | CRN5518.5518-F | 10 | CRN4210.4210-F\ngo UP:1\n"
           "enter 200\nclick Costs\ngo UC:1\nenter 90\nclick Payment\ngo TM\nenter 20\ngo FX\nenter CAD\n"
           "expect UP:1 = 200.0000\nexpect AM:1 = 2,000.00\nexpect UC:1 = 90.0000\n"
           "expect UP:2 = 321.3333\nexpect GT = 5,233.33\nclick Sale\ngo IN:1\nenter CRN4210.4210-F\n"
           "expect UP:1 = 200.0000\ngo FX\npress Delete Enter\nexpect UP:1 = 200.0000\n"
           "expect GT = 4,430.00\npress F6\n"),
      "");
  EXPECT_EQ(play("open NV\ngo FX\nenter CAD\ngo NA\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\n"
                 "press F10\nexpect NA empty\ngo NV\nenter 1001\nexpect FX = "
                 "CAD\nexpect UP:1 = 321.3333\n"
                 "expect GT = 3,213.33\ngo PR\nenter PO-1\npress F10\nexpect NA empty\ngo NV\nenter "
                 "1001\nexpect GT = 3,213.33"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 40.00 of them are 30.00 more than the 38,420.00 that Linden owes.
TEST_F(seed_counter, charges_work_in_the_customers_currency) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo FX\nenter CAD\ngo DE:1\nenter Work\ngo AM:1\nenter 40\n"
                 "press F10\nexpect NA empty\npress F9\nopen AR\nenter LINDEN\nexpect BALANCE = 38,450.00\n"),
            "");
}

// 5,364.92 are 4,023.69 at home, and what was posted line by line comes to 4,023.70.
TEST_F(seed_counter, has_a_foreign_cash_sale_paid_when_it_is_filed_again) {
  EXPECT_EQ(
      play("pass below cost\npass has been paid\nopen NV\ngo NA\nenter OTTO\ngo FX\nenter CAD\ngo QO:1\n"
           "enter 0.75 | ALF301.A27 | 250 | WHT88.W2\ngo IN:3\nenter PASTMIX\ngo QO:4\n"
           "enter 10 | CLV12.C3 | 2.25 | BRM40.B7\ngo TE\nenter CASH\npress F10\nexpect NA empty\n"
           "go NV\nenter 1001\nexpect GT = 5,364.92\ngo PR\nenter PO-1\npress F10\nexpect NA empty\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_counter, owes_the_same_tax_when_a_voided_sale_in_another_currency_comes_back) {
  const std::string owed = "open GL\nenter 2100\nexpect BALANCE = -59.32\npress F9\n",
                    undo = "go NV\nenter 1001\nexpect @ = Select:\npress F8\nmessage or delete\nanswer ";
  EXPECT_EQ(play("pass below cost\nopen NV\ngo NA\nenter OTTO\ngo FX\nenter CAD\ngo QO:1\n"
                 "enter 12.5 | INOC4.2026\ngo AM:1\nenter 77.77\ngo IN:2\nenter PASTMIX\ngo QO:3\n"
                 "enter 10 | ALF301.A26 | 2.25 | BRM40.B7\ngo DE:5\nenter Mixed by hand\ngo QO:6\n"
                 "enter 100 | TREAT\ngo UP:6\nenter 2.37\ngo QO:7\nenter 3 | CRN4210.4210-F\ngo UM:7\n"
                 "enter B\nexpect TM = 79.09\npress F10\nexpect NA empty\npress F9\n" +
                 owed + "open NV\n" + undo + "V\nexpect @ = Add:\n" + undo +
                 "U\nexpect @ = Add:\npress F9\n" + owed),
            "");
}

// 10 bags have cost 1,165.00, and the list has them for 241.00. On a day with another rate that is another
// price, until the invoice is filed: then it is worth more at home, but the bags are not.
TEST_F(seed_counter, follows_the_rate_of_the_day) {
  EXPECT_EQ(
      play("today 03012027\nopen RATES\ngo CODE:2\nenter CAD | 03152027 | 0.80\npress F10\nopen NV\ngo FX\n"
           "enter CAD\ngo NA\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\ngo DT\nenter 03202027\n"
           "expect UP:1 = 301.2500\ngo DT\nenter 03012027\nexpect GT = 3,213.33\npress F11\n"
           "expect @ = Select:\ngo DT\nenter 03202027\nexpect GT = 3,213.33\nclick Costs\nexpect UC:1 = "
           "145.6250\npress F10\n"
           "expect NA empty\npress F9\nopen GL\nenter 5010\nexpect BALANCE = 1,165.00\n"),
      "");
}

// 50 bushels of wheat for 15.10 are 943.75 at 0.80, also by the pound.
TEST_F(seed_counter, charges_by_the_pound_to_the_cent_at_another_rate) {
  EXPECT_EQ(
      play("today 03012027\nopen RATES\ngo CODE:2\nenter CAD | 03152027 | 0.80\npress F10\nopen NV\ngo FX\n"
           "enter CAD\ngo NA\nenter LINDEN\ngo QO:1\nenter 3000 | WHT88.W2\ngo UM:1\nenter L\n"
           "expect AM:1 = 1,006.67\ngo DT\nenter 03202027\nexpect AM:1 = 943.75\n"),
      "");
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 3000 | WHT88.W2\ngo UM:1\nenter L\ngo FX\nenter CAD\n"
                 "expect AM:1 = 1,006.67\ngo QO:1\nenter 6000\nexpect AM:1 = 2,013.33\n"
                 "go QO:2\nenter 30 | BRM40.B7\ngo FX\npress Delete Enter\ngo UP:2\nenter 3.50\ngo FX\n"
                 "enter CAD\ngo QO:2\nenter 3000\nexpect AM:2 = 10,500.00\n"),
            "");
  // Typed by the bushel, and filed straight from the field for the currency.
  EXPECT_EQ(
      play("today 03202027\nopen RATES\ngo CODE:2\nenter CAD | 03152027 | 0.50\npress F10\nopen KO\n"
           "enter LINDEN\ngo OQ:1\nenter 50 | WHT88.W2\ngo UP:1\nenter 16\ngo OQ:1\nenter 3000\ngo "
           "UM:1\nenter L\n"
           "go FX\ntype CAD\npress F11\nexpect @ = Select:\nexpect UP:1 = 0.2667\nexpect AM:1 = 800.00\n"),
      "");
}

// The invoice itself has taken the last of the bluegrass from its place.
TEST_F(seed_counter, ships_from_the_place_that_the_filed_invoice_has_emptied) {
  EXPECT_EQ(play("open NV\nenter OTTO\ngo QO:1\nenter 250 | ALF301.A27 | 100 | BIGBLUE.N1\npress F10\n"
                 "expect NA empty\ngo NV\nenter 1001\ngo IN:1\nenter BIGBLUE.N1\nclick Shipping\n"
                 "expect PK:1 = 50LB BAG\nexpect LOC:1 = WH2\n"),
            "");
}

// 1,000 pounds of an order for 3.79 are 5,053.33 in a currency worth 0.75, and 3,790.00 without it.
TEST_F(seed_counter, charges_for_an_order_to_the_cent_in_either_currency) {
  EXPECT_EQ(
      play("pass Prebuy\npass ORGANIC\nopen KO\nenter PINE\ngo OQ:1\nenter 1000 | ALF301.A26\npress F10\n"
           "expect NA empty\npress F9\nopen NV\nenter PINE\ngo FX\nenter CAD\nclick Shipping\n"
           "go KO:1\nenter 26001\nexpect GT = 5,053.33\ngo FX\npress Delete Enter\n"
           "expect GT = 3,790.00\n"),
      "");
}

// 10 pounds at 3.4875, less 10 %, are 31.39, and the mix 38.99. Rounded one by one, the parts of each would
// miss a cent.
TEST_F(seed_counter, charges_for_all_parts_of_an_order_what_was_ordered) {
  const std::string take = "enter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n";
  EXPECT_EQ(
      play("pass Prebuy\nopen KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 10 | ALF301.A26\n"
           "go UP:1\nenter 3.4875\ngo IN:2\nenter PASTMIX\ngo OQ:3\n"
           "enter 8.5 | ALF301.A26 | 3.3 | CLV12.C3\nclick Fees\ngo DI:1\nenter 10.00\nclick Order\n"
           "expect GT = 70.38\npress F10\nexpect NA empty\npress F9\n"
           "open NV\n" +
           take + "go QO:1\nenter 3\ngo QO:2\nenter 6\nexpect GT = 29.23\npress F10\nexpect NA empty\n" +
           take +
           "expect AM:2 = 19.17\nexpect GT = 41.15\npress F10\nexpect NA empty\n"
           "go NV\nenter 1002\nexpect GT = 41.15\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 3 pounds at 3.335 are 10.01, and one is 3.34. The last two are on invoices that are open at once, and each
// of them begins with the same cents.
TEST_F(seed_counter, charges_for_an_order_what_is_due_whoever_ships_the_last_of_it) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    take = "enter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n",
                    one = take + "go QO:1\nenter 1\n";
  for (const std::string currency : {"", "go FX\nenter CAD\n"}) {
    SCOPED_TRACE(currency);
    sample_company own{"seed"};
    EXPECT_EQ(own.play("pass this season\npass Calculate a discount | N\npass Prebuy\npass has been "
                       "used\nopen KO\nenter LINDEN\n" +
                       currency + "go FL\nenter 3\ngo OQ:1\nenter 3 | ALF301.A26\ngo UP:1\nenter 3.335\n" +
                       "expect GT = 10.01\n" + filed + "press F9\nopen NV\n" + one + "expect GT = 3.34\n" +
                       filed + one + "expect GT = 3.33\nopen NV\n" + one + "expect GT = 3.33\n" + filed +
                       "press F9\n" + filed + "go NV\nenter 1003\nexpect GT = 3.34\n"),
              "");
    EXPECT_EQ(own.check(), "");
  }
}

// 21 pounds at 3.33 are 69.93, also out of two lots and in two halves. 20 pounds, less 10 %, are 59.94: a
// half of each lot is 14.985.
TEST_F(seed_counter, charges_for_parts_of_two_lots_what_one_line_would_cost) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    take = "enter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n";
  const struct {
    std::string of_each, discount, all, half, first, rest;
  } orders[] = {{"10.5", "", "69.93", "5.25", "34.97", "34.96"},
                {"10", "click Fees\ngo DI:1\nenter 10\ngo DI:2\nenter 10\n", "59.94", "5", "29.97", "29.97"}};
  for (const auto& o : orders) {
    SCOPED_TRACE(o.all);
    sample_company own{"seed"};
    EXPECT_EQ(
        own.play("pass this season\npass Calculate a discount | N\npass Prebuy\nopen KO\nenter LINDEN\n"
                 "go FL\nenter 3\ngo OQ:1\nenter " +
                 o.of_each + " | ALF301.A26\ngo UP:1\nenter 3.33\ngo OQ:2\nenter " + o.of_each +
                 " | ALF301.A27\ngo UP:2\nenter 3.33\nclick Shipping\ngo LC:2\nenter +\n" + o.discount +
                 "expect GT = " + o.all + "\n" + filed + "press F9\nopen NV\n" + take + "go QO:1\nenter " +
                 o.half + "\ngo QO:2\nenter " + o.half + "\nexpect GT = " + o.first + "\n" + filed + take +
                 "expect GT = " + o.rest + "\n" + filed + "go NV\nenter 1002\nexpect GT = " + o.rest + "\n"),
        "");
  }
}

// Of 2.9 pounds 1.7 have cost a cent more than their share.
TEST_F(seed_counter, charges_nothing_for_a_lot_that_stays_out_of_a_part) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    take = "enter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n";
  EXPECT_EQ(play("pass Prebuy\nopen KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 1.2 | ALF301.A26\n"
                 "go UP:1\nenter 3.4331\ngo OQ:2\nenter 2.9 | ALF301.A27\ngo UP:2\nenter 3.4331\n"
                 "click Shipping\ngo LC:2\nenter +\n" +
                 filed + "press F9\nopen NV\n" + take + "go QO:1\nenter 0.5\ngo QO:2\nenter 1.7\n" + filed +
                 take + "go QO:1\nenter 0.2\ngo QO:2\nenter 0\nexpect AM:2 empty\n" + filed),
            "");
}

// The lot's next seed was dearer than what was sold before.
TEST_F(seed_counter, credits_bring_seed_back_for_what_it_has_cost) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    named = "click Details\ngo TO\nenter 1001\nclick Sale\n";
  EXPECT_EQ(
      play("pass Prebuy\npass has been paid | Y\npass credit limit | Y\nopen NV\nenter RUSK\ngo QO:1\n"
           "enter 25.2 | ALF301.A26\n" +
           filed + "press F9\nopen VB\nenter BASIN | B-1 | 10000 | ALF301.A26\npress F10\nexpect NM empty\n" +
           "press F9\nopen ARMEMO\nenter RUSK\n" + named + "go QO:1\nenter -10 | ALF301.A26\n" + filed +
           "enter RUSK\n" + named + "go QO:1\nenter -0.7 | ALF301.A26\n" + filed + "enter RUSK\n" + named +
           "go QO:1\nenter -14.5 | ALF301.A26\n" + filed +
           "press F9\nopen GL\nenter 5020\nexpect BALANCE empty\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 10 pounds were sold before dearer seed came, and 10 afterwards. A filed memo named the later invoice first.
TEST_F(seed_counter, credits_bring_seed_back_for_what_it_has_cost_on_the_right_invoice) {
  const std::string filed = "press F10\nexpect NA empty\n", sold =
                                                                "open NV\nenter RUSK\ngo QO:1\n"
                                                                "enter 10 | ALF301.A26\n" +
                                                                filed + "press F9\n";
  EXPECT_EQ(play("pass Prebuy\npass has been paid | Y\npass credit limit | Y\n" + sold +
                 "open VB\nenter BASIN | B-1 | 10000 | ALF301.A26\ngo UP:1\nenter 9.00\npress F10\n"
                 "expect NM empty\npress F9\n" +
                 sold +
                 "open ARMEMO\nenter RUSK\nclick Details\ngo TO\nenter 1002\nclick Sale\ngo QO:1\n"
                 "enter -10 | ALF301.A26\npress F11\nexpect @ = Select:\nclick Details\ngo TO\n"
                 "press End Shift+Home\nenter 1001\npress F11\nexpect @ = Select:\nclick Costs\n"
                 "expect UC:1 = 2.0500\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// A pound was ordered for 14.50. Of the first lot 79.2 % is pure live seed, of the right one 56 %.
TEST_F(seed_counter, charges_what_was_ordered_for_the_pure_live_seed_of_another_lot) {
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo OQ:1\nenter 40 | BIGBLUE\npress F10\nexpect NA empty\npress F9\n"
                 "open NV\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\ngo IN:1\nenter BIGBLUE.N2\n"
                 "click Seed\ngo PL:1\nclick Sale\nexpect UP:1 = 18.3081\ngo IN:1\n"
                 "press End Shift+Home\nenter BIGBLUE.N1\nexpect UP:1 = 25.8929\n"),
            "");
}

// Soybeans were ordered on the account of forage, and the invoice was filed with corn.
TEST_F(seed_counter, goes_back_to_the_account_of_its_order_when_a_filed_variety_was_wrong) {
  EXPECT_EQ(play("pass greater than\nopen KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 40 | SOY24\n"
                 "go LG:1\nenter 4020\npress F10\nexpect NA empty\npress F9\nopen NV\nclick Shipping\n"
                 "go KO:1\nenter 26001\nclick Sale\ngo IN:1\nenter CRN4210.4210-F\npress F10\n"
                 "expect NA empty\ngo NV\nenter 1001\ngo IN:1\npress End Shift+Home\n"
                 "enter SOY24.24-01\nexpect LG:1 = 4020\n"),
            "");
}

// Clover was ordered with 5 % of value added tax, and soybeans without sales tax.
TEST_F(seed_counter, taxes_what_was_ordered_as_the_order_says_when_its_lot_is_named) {
  EXPECT_EQ(play("open KO\nenter OTTO\ngo FL\nenter 3\ngo OQ:1\nenter 40 | CLV12 | 50 | SOY24\ngo TX:2\n"
                 "enter N\nclick Figures\ngo VX:1\nenter Y\ngo VR:1\nenter 5\npress F10\nexpect NA empty\n"
                 "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\ngo IN:1\n"
                 "press End Shift+Home\nenter CLV12.C3\ngo IN:2\npress End Shift+Home\nenter SOY24.24-01\n"
                 "expect TA:2 = N\nclick Fees\nexpect VX:1 = Y\nexpect VR:1 = 5.0000\n"),
            "");
}

// The fee for corn is 35.00 under the agreement that the order names, and 38.50 under the usual one.
TEST_F(seed_counter, keeps_the_agreement_of_its_order_when_its_lot_is_named) {
  EXPECT_EQ(play("open KO\nenter OTTO\ngo OQ:1\nenter 40 | CRN4210\nclick Fees\ngo ZO:1\nenter VALLEY\n"
                 "press F10\nexpect NA empty\npress F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\n"
                 "click Sale\ngo IN:1\npress End Shift+Home\nenter CRN4210.4210-F\nclick Fees\n"
                 "expect ZO:1 = VALLEY\nexpect TFP:1 = 35.0000\n"
                 // A wrong fee that is emptied, or a wrong place
                 "go TFP:1\nenter 9.99\ngo TFP:1\npress Ctrl+A Backspace Enter\nexpect TFP:1 = 35.0000\n"
                 "click Seed\ngo GE:1\nenter 50\ngo GE:1\npress Ctrl+A Backspace Enter\nexpect GE:1 = 96.00\n"
                 "click Shipping\ngo LOC:1\nenter WH9\ngo LOC:1\npress Ctrl+A Backspace Enter\n"
                 "expect LOC:1 = WH1\n"),
            "");
}

TEST_F(seed_counter, keeps_the_value_added_tax_that_was_typed_while_a_wrong_variety_stood_there) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | CLV12.C3\ngo IN:1\npress End Shift+Home\n"
                 "enter BRM40.B7\nclick Fees\ngo VR:1\npress End Shift+Home\nenter 5\nclick Sale\n"
                 "go IN:1\npress End Shift+Home\nenter CLV12.C3\nclick Fees\nexpect VX:1 = Y\n"
                 "expect VR:1 = 5.0000\n"),
            "");
}

// All 100 pounds have gone from WH2.
TEST_F(seed_counter, brings_seed_back_to_where_it_was_sold_from) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 100 | BIGBLUE.N1\npress F10\nexpect NA empty\n"
                 "press F9\nopen ARMEMO\nenter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\n"
                 "go QO:1\nenter -50 | BIGBLUE.N1\npress F10\nexpect NA empty\npress F9\nopen LOT\n"
                 "enter BIGBLUE.N1\nclick Stock\nexpect STOCKAT:1 = 50LB BAG:WH2\n"),
            "");
}

// The marked test of the lot isn't the newest.
TEST_F(seed_counter, tells_the_day_of_the_test_that_counts) {
  EXPECT_EQ(
      play("open LOT\nenter CLV12.C3\nclick Tests\ngo GDATE:2\nenter 03012025 | 80\ngo GUSED:2\ntype X\n"
           "press F10\nexpect CODE empty\npress F9\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | CLV12.C3\n"
           "expect GE:1 = 80.00\nexpect TD:1 = 03012025\n"),
      "");
}

TEST_F(seed_counter, ships_from_where_the_lot_lies_when_it_is_typed_once_more) {
  EXPECT_EQ(
      play("pass Prebuy\npass Calculate a discount | N\nopen NV\nenter RUSK\ngo QO:1\n"
           "enter 25 | CRN4210.4210-F\ngo IN:1\nenter CRN4210.4210-F\nclick Shipping\nexpect LOC:1 = WH1\n"),
      "");
}

// 110.00 for 40 pounds. Another quantity costs as much for each.
TEST_F(seed_counter, charges_an_amount_that_was_typed_first_once) {
  const auto charged = [](const char* screen, const std::string& quantity, const char* seed) {
    return std::string("open ") + screen + "\nenter LINDEN\ngo AM:1\nenter 110.00\ngo " + quantity +
           ":1\nenter 40\ngo IN:1\nenter " + seed + "\nexpect AM:1 = 110.00\nexpect UP:1 = 2.7500\ngo " +
           quantity + ":1\nenter 80\nexpect AM:1 = 220.00\ngo AM:2\nenter 31.00\ngo " + quantity +
           ":2\nenter 2\ngo " + quantity + ":2\npress Ctrl+A Delete Tab\nexpect AM:2 = 31.00\ngo " +
           quantity + ":2\nenter 2\ngo UP:2\nenter 5.00\ngo UP:2\n" + "press Ctrl+A Delete Tab\ngo " +
           quantity + ":2\npress Ctrl+A Delete Tab\nexpect AM:2 = 31.00\npress F6\npress F9\n";
  };
  EXPECT_EQ(play("pass Abandon | Y\n" + charged("NV", "QO", "ALF301.A26") + charged("KO", "OQ", "ALF301") +
                 "open NV\nenter LINDEN\ngo AM:1\nenter 31.00\ngo QO:1\nenter 2\ngo QS:1\nenter 2\ngo QO:1\n"
                 "press Ctrl+A Delete Tab\nexpect QS:1 empty\nexpect AM:1 = 31.00\n"),
            "");
}

// It has told a price, of which the right quantity has made another amount. Filed, that still isn't a price
// of the clerk's own.
TEST_F(seed_counter, costs_what_the_list_says_when_a_mistyped_amount_is_emptied_after_filing) {
  const auto charged = [](const char* screen, const std::string& quantity, const char* seed) {
    return std::string("open ") + screen + "\nenter LINDEN\ngo " + quantity +
           ":1\nenter 300\ngo IN:1\nenter " + seed + "\ngo AM:1\nenter 444.00\ngo " + quantity +
           ":1\nenter 200\nexpect AM:1 = 296.00\npress F10\nexpect @ = Add:\npress F2\nexpect @ = Select:\n" +
           "go AM:1\npress Ctrl+A Delete Tab\nexpect AM:1 = 696.00\npress F6\npress F9\n";
  };
  EXPECT_EQ(play("pass Abandon | Y\npass below cost\n" + charged("NV", "QO", "ALF301.A26") +
                 charged("KO", "OQ", "ALF301")),
            "");
}

// The fee for a bag is the same whatever its lot is counted in.
TEST_F(seed_counter, owes_a_trait_fee_for_each_bag_also_of_corn_that_is_kept_in_pounds) {
  EXPECT_EQ(
      play("pass Prebuy\npass add it now | Y\nopen VB\nenter BASIN | K-1\ngo UM:1\nenter L\ngo QO:1\nenter "
           "1000\n"
           "go IN:1\nenter CRN4210.K1\ngo UP:1\nenter 2.00\npress F10\nexpect NM empty\npress F9\nopen NV\n"
           "enter RUSK\ngo UM:1\nenter U\ngo QO:1\nenter 10\ngo IN:1\nenter CRN4210.K1\nclick Fees\n"
           "expect TFP:1 = 38.5000\n"),
      "");
}

// The fee is for the trait's owner, by the agreement of whoever sows the seed: 38.50 a bag for Rusk, 35.00
// for Linden. By the bushel it has more decimals than the cents of one invoice tell.
TEST_F(seed_counter, owes_for_a_trait_what_the_grower_has_agreed_on) {
  EXPECT_EQ(play("pass Customer has Prebuy\nopen NV\nenter RUSK\ngo QO:1\nenter 3.3 | CRN4210.4210-F\n"
                 "expect TFP:1 = 38.5000\ngo NA\nenter LINDEN\nexpect ZO:1 = VALLEY\nexpect TFP:1 = 35.0000\n"
                 "click Shipping\ngo EU:1\nenter RUSK\nexpect ZO:1 = PLAINS\nexpect TFP:1 = 38.5000\n"
                 "click Sale\ngo UM:1\nenter B\nexpect TFP:1 = 42.5810\npress F10\nexpect NA empty\n"
                 "go NV\nenter 1001\nexpect @ = Select:\nexpect TFP:1 = 42.5810\n"
                 "go QS:1\nenter 0\npress F10\nexpect NA empty\n"  // shipped later
                 "go NV\nenter 1001\nexpect @ = Select:\nexpect TFP:1 = 42.5810\n"),
            "");
}

// Both lines are for Rusk. In truth they are for Linden.
TEST_F(seed_counter, owes_for_traits_what_whoever_sows_all_lines_has_agreed_on) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F | 5 | CRN4210.4210-R\n"
                 "click Shipping\ngo EU:1\nenter RUSK\ngo EU:2\nexpect EU:2 = RUSK\n"
                 "expect ZO:2 = PLAINS\nexpect TFP:2 = 38.5000\npress F10\nexpect NA empty\n"
                 "pass add it now | N\ngo NV\nenter 1001\nclick Shipping\ngo EU:1\nenter XQZY\n"
                 "go EU:1\nenter LINDEN\nexpect EU:2 = LINDEN\n"
                 "expect ZO:2 = VALLEY\nexpect TFP:2 = 35.0000\n"),
            "");
}

// Mistyped and put right, the rye costs again what was agreed, and so does the mix, whose head and then a
// component were mistyped, with the value added tax that was typed. On the filed invoice, too.
TEST_F(seed_counter, charges_what_was_agreed_when_a_variety_is_put_right) {
  const std::string corrected =
      "go IN:1\nenter CLV12.C3\ngo IN:1\nenter RYE7.R9\ngo IN:3\nenter CLV12.C3\ngo IN:3\nenter PASTMIX\n"
      "go IN:5\nenter BRM40.B7\ngo IN:5\nenter CLV12.C3\n"
      "expect AM:1 = 500.00\nexpect AM:3 = 4,500.00\nexpect TM = 450.10\nexpect GT = 5,450.10\n";
  EXPECT_EQ(
      play("pass below cost\nopen NV\nenter LINDEN\ngo QO:1\nenter 100 | RYE7.R9\ngo UP:1\nenter 5\ngo "
           "IN:3\nenter PASTMIX\n"
           "go QO:4\nenter 300 | ALF301.A26 | 200 | CLV12.C3\ngo UP:3\nenter 9\nclick Fees\ngo VT:3\n"
           "enter 450.10\nclick Sale\n" +
           corrected + "press F10\nexpect NA empty\ngo NV\nenter 1001\nexpect @ = Select:\n" + corrected),
      "");
}

// 42 pounds of corn at 12.07 stood there as alfalfa, also on the filed document. They cost 199.91 by the
// list.
TEST_F(seed_counter, charges_what_was_typed_when_another_variety_was_meant) {
  for (const auto& [screen, quantity, number] :
       {std::array{"NV", "go QO:1\n", "go NV\nenter 1001\n"}, {"KO", "go OQ:1\n", "go ON\nenter 26001\n"}}) {
    const std::string typed = std::string("enter LINDEN\n") + quantity +
                              "enter 42 | ALF301.A26\ngo UM:1\nenter L\ngo UP:1\nenter 12.07\n",
                      put_right = "go IN:1\nenter CRN4210.4210-F\nexpect GT = 506.94\n",
                      filed = "press F10\nexpect NA empty\n";
    EXPECT_EQ(play(std::string("pass Prebuy\nopen ") + screen + "\n" + typed + filed + number +
                   "expect @ = Select:\n" + put_right + filed + typed + put_right),
              "");
  }
}

// Both lines were mistyped, and so was the customer, who is put right first. The order, too.
TEST_F(seed_counter, charges_what_was_agreed_when_several_mistakes_are_put_right) {
  const std::string corrected =
      "go IN:1\nenter CLV12.C3\ngo IN:2\nenter RYE7.R9\ngo NA\nenter LINDEN\n"
      "go IN:1\nenter RYE7.R9\ngo IN:2\nenter CLV12.C3\nexpect AM:1 = 500.00\nexpect AM:2 = 280.00\n";
  for (const std::string start : {"open NV\nenter RUSK\ngo QO:1\n", "open KO\nenter RUSK\ngo OQ:1\n"})
    EXPECT_EQ(
        play("pass below cost\npass Prebuy\n" + start +
             "enter 100 | RYE7.R9 | 40 | CLV12.C3\ngo UP:1\nenter 5\n" + "go UP:2\nenter 7\n" + corrected),
        "");
}

// Lines are copied, inserted and deleted before the corn is put right, and so is a copy of it.
TEST_F(seed_counter, charges_what_was_agreed_though_lines_move_before_the_variety_is_put_right) {
  for (const std::string screen : {"NV", "KO"}) {
    const std::string quantity = screen == "NV" ? "go QO:" : "go OQ:";
    EXPECT_EQ(play("pass below cost\npass Prebuy\npass this season\npass Calculate a discount | N\nopen " +
                   screen + "\nenter LINDEN\n" + quantity +
                   "1\nenter 3 | RYE7.R9 | 2 | CRN4210.4210-F\ngo UP:2\nenter 213.33\ngo IN:2\n"
                   "enter CLV12.C3\n" +
                   quantity + "2\npress Ctrl+G\n" + quantity + "2\npress Ctrl+B\n" + quantity +
                   "1\npress Ctrl+Delete\n" + quantity +
                   "1\npress Ctrl+Delete\ngo IN:1\nenter CRN4210.4210-F\ngo IN:2\nenter CRN4210.4210-F\n"
                   "expect UP:1 = 213.3300\nexpect UP:2 = 213.3300\nexpect GT = 853.32\n"),
              "");
  }
}

// The rye above the mix gets another price and is deleted while a component is wrong, and another line
// inserted while the mix is. Then the mix has the alfalfa twice for a while.
TEST_F(seed_counter, charges_for_a_mix_what_was_agreed_though_lines_move) {
  for (const std::string screen : {"NV", "KO"}) {
    const std::string quantity = screen == "NV" ? "go QO:" : "go OQ:";
    EXPECT_EQ(
        play("pass ORGANIC\npass Prebuy\npass below cost\nopen " + screen + "\nenter LINDEN\n" + quantity +
             "1\nenter 3 | RYE7.R9\ngo IN:3\nenter PASTMIX\n" + quantity +
             "4\nenter 300 | ALF301.A26 | 200 | CLV12.C3\ngo UP:3\nenter 9\ngo IN:5\nenter BRM40.B7\n" +
             "go UP:1\nenter 5\n" + quantity +
             "1\npress Ctrl+Delete\ngo IN:4\nenter CLV12.C3\nexpect GT = 4,500.00\n" +
             "go IN:2\nenter RYE7.R9\n" + quantity +
             "1\npress Ctrl+B\ngo IN:3\nenter PASTMIX\nexpect GT = 4,500.00\ngo IN:5\nenter BRM40.B7\n" +
             quantity + "4\npress Ctrl+G\ngo IN:6\nenter CLV12.C3\n" + quantity +
             "5\npress Ctrl+Delete\nexpect GT = 4,500.00\n"),
        "");
  }
}

// 250 pounds at 9.00 are five bags: 250 bags were charged for them.
TEST_F(seed_counter, charges_for_a_mix_as_much_in_bags_as_in_pounds) {
  for (const auto& [screen, quantity] : {std::pair{"NV", "QO"}, {"KO", "OQ"}})
    EXPECT_EQ(play(std::string("pass ORGANIC\npass Prebuy\nopen ") + screen +
                   "\nenter LINDEN\ngo IN:1\nenter PASTMIX\ngo " + quantity +
                   ":2\nenter 50 | ALF301.A26 | 200 | CLV12.C3\ngo UP:1\nenter 9\ngo UM:1\nenter U\nexpect " +
                   quantity + ":1 = 5\nexpect GT = 2,250.00\n"),
              "");
}

// A component and then the head are copied by mistake. Without these copies the mix has its 250 pounds again.
TEST_F(seed_counter, charges_for_a_mix_without_lines_that_were_copied_by_mistake) {
  EXPECT_EQ(play("pass ORGANIC\npass Prebuy\nopen NV\nenter LINDEN\ngo IN:1\nenter PASTMIX\ngo QO:2\n"
                 "enter 50 | ALF301.A26 | 200 | CLV12.C3\ngo UP:1\nenter 9\ngo QO:2\npress Ctrl+G\ngo QO:1\n"
                 "press Ctrl+G\ngo QO:4\npress Ctrl+Delete\ngo QO:2\npress Ctrl+Delete\n"
                 "expect QO:1 = 250\nexpect GT = 2,250.00\n"),
            "");
}

// 9.00 was typed for the alfalfa.
TEST_F(seed_counter, sells_another_variety_on_a_copied_line_at_its_own_price) {
  EXPECT_EQ(play("open NV\nenter LINDEN | | 100 | ALF301.A27\ngo UP:1\nenter 9\ngo QO:1\npress Ctrl+G\n"
                 "go QO:2\nenter 50\nexpect AM:2 = 450.00\ngo IN:2\nenter CLV12.C3\nexpect UP:2 = 2.8500\n"
                 "go IN:1\nenter CLV12.C3\nexpect UP:1 = 9.0000\n"),
            "");
}

// 9.00 a pound was ordered. The lots are chosen when it is shipped, and the alfalfa comes out of two.
TEST_F(seed_counter, charges_for_a_mix_what_was_ordered_whatever_lots_it_comes_from) {
  EXPECT_EQ(play("pass ORGANIC\npass Prebuy\nopen KO\nenter LINDEN\ngo IN:1\nenter PASTMIX\ngo OQ:2\n"
                 "enter 300 | ALF301 | 200 | CLV12\ngo UP:1\nenter 9\npress F10\nexpect NA empty\npress F9\n"
                 "open NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\ngo IN:2\n"
                 "enter ALF301.A26\ngo IN:3\nenter CLV12.C3\nexpect GT = 4,500.00\ngo QO:2\nenter 100\n"
                 "go QO:4\nenter 200 | ALF301.A27\nexpect GT = 4,500.00\n"),
            "");
}

// 9.00 a pound was agreed. Its quantity is typed wrong and put right, and then corrected while a component is
// wrong.
TEST_F(seed_counter, charges_for_a_mix_what_was_agreed_when_its_quantity_is_corrected) {
  for (const std::string screen : {"NV", "KO"}) {
    const std::string quantity = screen == "NV" ? "go QO:" : "go OQ:";
    EXPECT_EQ(play("pass ORGANIC\npass Prebuy\nopen " + screen + "\nenter LINDEN\ngo IN:1\nenter PASTMIX\n" +
                   quantity + "2\nenter 300 | ALF301.A26 | 200 | CLV12.C3\ngo UP:1\nenter 9\n" + quantity +
                   "1\nenter 1000\n" + quantity + "1\nenter 500\nexpect GT = 4,500.00\ngo IN:3\n" +
                   "enter BRM40.B7\n" + quantity + "1\nenter 1000\ngo IN:3\nenter CLV12.C3\n" +
                   "expect GT = 9,000.00\n"),
              "");
  }
}

// 200 pounds of alfalfa and 120 of clover, which stood there as rye, in bushels, while the mix was corrected.
TEST_F(seed_counter, makes_as_much_of_a_mix_as_was_typed_while_a_component_was_wrong) {
  for (const auto& [screen, quantity] : {std::pair{"NV", "QO"}, {"KO", "OQ"}}) {
    const std::string of_mix = std::string("go ") + quantity + ":1\nenter ",
                      shows = std::string("expect ") + quantity;
    EXPECT_EQ(play(std::string("pass ORGANIC\npass Prebuy\nopen ") + screen +
                   "\nenter LINDEN\ngo IN:1\nenter PASTMIX\ngo " + quantity +
                   ":2\nenter 200 | ALF301.A26 | 120 | CLV12.C3\ngo IN:3\nenter RYE7.R9\n" + of_mix + "32\n" +
                   of_mix + "320\ngo IN:3\nenter CLV12.C3\n" + shows + ":1 = 320\n" + shows + ":2 = 200\n" +
                   shows + ":3 = 120\n"),
              "");
  }
}

// 38.50 was agreed with Linden, who usually pays 35.00. Rusk, typed by mistake, always pays 38.50.
TEST_F(seed_counter, charges_the_agreed_trait_fee_when_the_customer_is_put_right) {
  EXPECT_EQ(play("pass Prebuy\npass this season\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\n"
                 "click Fees\ngo TFP:1\nenter 38.50\nclick Sale\ngo NA\nenter RUSK\ngo NA\nenter LINDEN\n"
                 "expect TFP:1 = 38.5000\ngo NA\nenter RUSK\ngo IN:1\nenter ALF301.A26\ngo NA\nenter LINDEN\n"
                 "go IN:1\nenter CRN4210.4210-F\nexpect TFP:1 = 38.5000\n"),
            "");
}

// It is sown on 20 acres, not 10, and for another customer: both were noticed while a component was wrong.
TEST_F(seed_counter, charges_for_a_mix_what_was_agreed_when_acres_and_customer_are_corrected) {
  for (const auto& [screen, quantity, lines] : {std::array{"NV", "QO", "Sale"}, {"KO", "OQ", "Order"}})
    EXPECT_EQ(play(std::string("pass ORGANIC\npass Prebuy\npass Redo as CASH\npass Multiply | Y\nopen ") +
                   screen + "\nenter OTTO\ngo IN:1\nenter PASTMIX\ngo " + quantity +
                   ":2\nenter 300 | ALF301.A26 | 200 | CLV12.C3\ngo UP:1\nenter 9\nclick Details\ngo AC\n" +
                   "enter 10\nclick " + lines +
                   "\ngo IN:3\nenter BRM40.B7\nclick Details\ngo AC\nenter 20\n" + "click " + lines +
                   "\ngo NA\nenter LINDEN\ngo IN:3\nenter CLV12.C3\n" + "expect GT = 90,000.00\n"),
              "");
}

// What was typed last holds, though it was typed while the corn and the alfalfa were wrong: two bags at 40.72
// without the discount, and 150 pounds of the mix at 35.69.
TEST_F(seed_counter, charges_what_was_typed_before_a_variety_is_put_right) {
  for (const auto& [screen, quantity, discount, lines] :
       {std::array{"NV", "QO", "DS", "Sale"}, {"KO", "OQ", "DI", "Order"}})
    EXPECT_EQ(play(std::string("pass ORGANIC\npass Prebuy\npass below cost\npass this season\n") +
                   "pass Calculate a discount | N\nopen " + screen + "\nenter LINDEN\ngo " + quantity +
                   ":1\nenter 2 | CRN4210.4210-F\ngo UP:1\nenter 16.89\nclick Fees\ngo " + discount +
                   ":1\nenter 7.5\nclick " + lines + "\ngo IN:1\nenter CLV12.C3\ngo UP:1\nenter 40.72\n" +
                   "click Fees\ngo " + discount + ":1\npress Home Shift+End Delete Enter\nclick " + lines +
                   "\ngo IN:1\nenter CRN4210.4210-F\nexpect AM:1 = 81.44\ngo IN:2\nenter PASTMIX\ngo " +
                   quantity + ":3\nenter 100 | CLV12.C3 | 50 | ALF301.A26\ngo UP:2\nenter 9.99\ngo IN:4\n" +
                   "enter BRM40.B7\ngo UP:2\nenter 35.69\ngo IN:4\nenter ALF301.A26\n" +
                   "expect AM:2 = 5,353.50\nexpect GT = 5,434.94\n"),
              "");
}

// Its discount of 5 % and its tax of 7.5 % were typed while a component was wrong.
TEST_F(seed_counter, keeps_what_was_typed_for_a_mix_before_its_component_is_put_right) {
  EXPECT_EQ(
      play("open NV\nenter LINDEN\ngo IN:1\nenter PASTMIX\ngo QO:2\nenter 300 | ALF301.A26 | 200 | CLV12.C3\n"
           "go UP:1\nenter 9\ngo IN:3\nenter BRM40.B7\nclick Fees\ngo DS:1\nenter 5\ngo VR:1\nenter 7.5\n"
           "click Sale\ngo IN:3\nenter CLV12.C3\nexpect AM:1 = 4,500.00\nexpect GT = 4,595.63"),
      "");
}

// Here clerks type what is shipped of an order. Until then a mix costs nothing, and half of it 807.00.
TEST_F(seed_counter, ships_a_mix_when_its_quantity_is_typed) {
  ASSERT_TRUE(put_setting(company.open(), "ZEROSHIPPEDFROMKO", "Y"));
  company.close();
  EXPECT_EQ(
      play("open KO\nenter LINDEN\ngo IN:1\nenter PASTMIX\ngo OQ:2\nenter 300 | ALF301.A26 | 200 | CLV12.C3\n"
           "press F10\nexpect NA empty\npress F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\n"
           "enter 26001\nexpect QO:1 = 500\nexpect QS:1 empty\nexpect GT = 0.00\ngo QS:1\nenter 250\n"
           "expect QS:2 = 150\nexpect GT = 807.00\n"),
      "");
}

// 30.00 a bag was agreed for this sale. A bag has 80,000 seeds.
TEST_F(seed_counter, owes_the_fee_for_a_trait_that_was_typed) {
  EXPECT_EQ(
      play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\nclick Fees\ngo TFP:1\nenter 30\n"
           "click Seed\ngo TR:1\nenter FS\ngo UM:1\nenter M\nclick Fees\nexpect TFP:1 = 0.3750\n"
           "go UM:1\nenter U\ngo IN:1\nenter CRN4210.4210-F\nexpect TFP:1 = 30.0000\n"
           "go TRA:1\nenter BEANS3\nexpect ZO:1 = PLAINS\nexpect TRA:1 = BEANS3\nexpect TFP:1 = 38.5000\n"),
      "");
}

// Linden owes 38,420.00 before and after.
TEST_F(seed_counter, copies_an_invoice_outside_the_books_as_one) {
  const std::string owes = "press F9\nopen AR\nenter LINDEN\nclick Account\nexpect BALANCE = 38,420.00\n";
  EXPECT_EQ(
      play("pass Copy this record | Y\nopen NV\nenter LINDEN\ngo QO:1\nenter 100 | SWG5.S1\nclick Details\n"
           "go FL\nenter 7\npress Alt+F10\nexpect NV = 1002\nexpect FL = 7\npress F10\nexpect NA empty\n" +
           owes),
      "");
  EXPECT_EQ(company.check(), "");
}

// Pine has agreed on nothing: then each trait costs what its first agreement says. Bags that replace lost
// ones are his for nothing, but their traits are owed.
TEST_F(seed_counter, owes_for_all_traits_also_without_an_agreement) {
  EXPECT_EQ(
      play("open INVENTORY\nenter CRN4210\nclick Fees\ngo TRAIT:2\nenter DRY1 | PLAINS=4.00\n"
           "press F10\nexpect @ = Filed. Add:\npress F9\npass ORGANIC\nopen NV\nenter PINE\ngo QO:1\n"
           "enter 10 | CRN4210.4210-F\nexpect TFP:1 = 42.5000\ngo NA\nenter LINDEN\n"
           "expect TFP:1 = 39.0000\nclick Fees\ngo DS:1\nenter 150\npress F10\nmessage more than 100 %\n"
           "answer\nexpect at DS\nenter 100\nexpect GT = 0.00\npress F10\n"
           "expect NA empty\npress F9\nopen GL\nenter 5400\nexpect BALANCE = 390.00\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 10 bags were for Rusk, who owes 38.50 for each, and 20 for Linden, who owes 35.00. They come back on one
// line.
TEST_F(seed_counter, owes_nothing_for_traits_when_seed_of_several_lines_has_come_back) {
  EXPECT_EQ(
      play("pass Prebuy\nopen NV\nenter RUSK\ngo QO:1\nenter 10 | CRN4210.4210-F | 20 | CRN4210.4210-F\n"
           "go UP:1\nenter 200\nclick Shipping\ngo EU:2\nenter LINDEN\npress F10\nexpect NA empty\n"
           "press F9\nopen ARMEMO\nenter RUSK\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n"
           "enter -30 | CRN4210.4210-F\nexpect TFP:1 = 36.1667\npress F10\nexpect NA empty\npress F9\n"
           "open GL\nenter 5400\nexpect BALANCE empty\n"),
      "");
}

// 7,650 pounds at 1.79: 200.6 of them cost 359.07, whatever was typed first, and all together 13,693.50.
TEST_F(seed_counter, costs_to_the_cent_what_the_lot_was_worth) {
  EXPECT_EQ(
      play("open NV\nenter LINDEN\ngo QO:1\nenter 100.3 | CLV12.C3\npress F10\nexpect NA empty\ngo NV\n"
           "enter 1001\nexpect @ = Select:\ngo QO:1\nenter 200.6\npress F10\nexpect NA empty\npress F9\n"
           "open GL\nenter 5020\nexpect BALANCE = 359.07\npress F9\nopen NV\nenter LINDEN\ngo QO:1\n"
           "enter 3724.7 | CLV12.C3 | 3724.7 | CLV12.C3\npress F10\nexpect NA empty\npress F9\nopen GL\n"
           "enter 5020\nexpect BALANCE = 13,693.50\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Of 1,000 pounds of pure live seed 300 are 367.7 in bulk, as the lot tells that is shipped. 400 are 400 also
// out of another lot than was ordered, with less of it.
TEST_F(seed_counter, leaves_an_order_for_pure_live_seed_the_rest_of_that) {
  const std::string order = "open KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 1000 | ",
                    invoice = "open NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 2600",
                    filed = "press F10\nexpect NA empty\n";
  EXPECT_EQ(
      play(order + "BRM40\nclick Seed\ngo PL:1\nexpect OQ:1 = 1000\n" + filed + "press F9\n" + invoice +
           "1\nclick Sale\ngo IN:1\nenter BRM40.B7\ngo QS:1\nenter 300\n" + filed + "press F9\n" + invoice +
           "1\nexpect QS:1 = 700\npress F9\nmessage Abandon\nanswer Y\nopen KO\ngo ON\nenter 26001\n"
           "expect @ = Select:\ngo OQ:1\nenter 1200\nexpect QO:1 = 900\ngo IN:1\nenter BRM40.B7\n" +
           filed +
           "press F9\nopen NV\ngo NV\nenter 1001\nexpect @ = Select:\npress F8\nmessage or delete\n"
           "answer V\nexpect @ = Add:\npress F9\n" +
           invoice +
           "1\nexpect QS:1 = 1200\npress F9\n"
           "message Abandon\nanswer Y\n" +
           order + "ALF301.A26\nclick Seed\ngo PL:1\ngo OQ:1\nenter 1000\n" + filed + "press F9\n" + invoice +
           "2\nclick Sale\ngo IN:1\nenter ALF301.A27\ngo QS:1\nenter 400\n" + filed + "press F9\n" + invoice +
           "2\nexpect QS:1 = 600\n"),
      "");
}

// 7 pounds were typed already when the right order was named. The wrong one's number at the customer, and
// where it went, are forgotten.
TEST_F(seed_counter, ships_the_right_order_in_place_of_a_wrong_one) {
  EXPECT_EQ(
      play("pass Prebuy\nopen KO\nenter RUSK\ngo OQ:1\nenter 10 | ALF301.A26\ngo CP\nenter PO-1\ngo ST\n"
           "enter PINE\npress F10\nexpect NA empty\n"
           "enter RUSK\ngo OQ:1\nenter 30 | CRN4210.4210-F | 20 | SOY24.24-01\npress F10\nexpect NA empty\n"
           "press F9\nopen NV\nenter RUSK\nclick Shipping\ngo KO:1\nenter 26001\ngo QS:1\nenter 7\n"
           "expect PR = PO-1\nexpect ST = PINE\n"
           "go KO:1\nenter 2602\nmessage Order not found\nanswer\ngo KO:1\nenter 26002\nexpect IN:1 = "
           "CRN4210.4210-F\nexpect QS:1 = 30\nexpect QS:2 = 20\nexpect PR empty\nexpect ST empty\n"
           "expect KO:2 = 26002\nexpect IN:3 empty\nclick Costs\nexpect HI:1 = 1200\n"),
      "");
}

// All lines that the wrong one has brought give way, but for one that somebody has changed. Whoever wanted
// the corn alone gets no more.
TEST_F(seed_counter, ships_all_of_the_right_order_in_place_of_a_wrong_one) {
  const std::string order = "enter LINDEN\ngo OQ:1\nenter ", filed = "press F10\nexpect NA empty\n",
                    wrong = "click Shipping\ngo KO:1\nenter 26001\n", right = "enter 26002\n",
                    blank = "press F6\npass Abandon | Y\nenter LINDEN\n";
  EXPECT_EQ(play("open KO\n" + order + "30 | CRN4210.4210-F | 4 | SOY24.24-01\n" + filed + order +
                 "10 | CRN4210.4210-F | 20 | SOY24.24-01 | 100 | ALF301.A26\n" + filed +
                 "press F9\nopen NV\nenter LINDEN\n" + wrong + "go KO:1\n" + right +
                 "expect QS:1 = 10\nexpect QS:2 = 20\nexpect QS:3 = 100\nexpect QS:4 empty\n" + blank +
                 wrong + "go QS:2\nenter 3\ngo KO:1\n" + right +
                 "message The other lines of 26001 stay as they are\nanswer\nexpect QS:1 = 10\nexpect QS:2 = "
                 "3\nexpect KO:2 = 26001\nexpect QS:3 empty\n" +
                 blank + "go IN:1\nenter CRN4210.4210-F\n" + wrong + "go KO:1\n" + right +
                 "expect QS:1 = 10\nexpect QS:2 empty\n"),
            "");
}

// What a filed invoice has shipped of a wrong order goes with that, as before it was filed.
TEST_F(seed_counter, ships_the_first_order_after_all_when_a_filed_one_was_right) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    correct = "go NV\nenter 1001\nexpect @ = Select:\n",
                    first =
                        "expect QS:1 = 30\nexpect QS:2 = 4\nexpect IN:3 = CLV12.C3\nexpect QS:3 = 10\n"
                        "expect IN:4 empty\nexpect PR = PO-1\n",
                    second =
                        "expect QS:1 = 10\nexpect QS:2 = 20\nexpect IN:3 = ALF301.A26\n"
                        "expect QS:3 = 100\nexpect IN:4 empty\nexpect PR = PO-2\n";
  EXPECT_EQ(
      play("open KO\nenter LINDEN\ngo CP\nenter PO-1\ngo OQ:1\n"
           "enter 30 | CRN4210.4210-F | 4 | SOY24.24-01 | 10 | CLV12.C3\n" +
           filed +
           "enter LINDEN\ngo CP\nenter PO-2\ngo OQ:1\n"
           "enter 10 | CRN4210.4210-F | 20 | SOY24.24-01 | 100 | ALF301.A26\n" +
           filed + "press F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\n" + filed +
           correct + "go KO:2\nenter 26002\n" + second + "go KO:2\nenter 26001\n" + first + filed + correct +
           "go KO:1\npress Ctrl+Delete x3\nexpect IN:1 empty\ngo KO:1\nenter 26002\n" + second),
      "");
  EXPECT_EQ(company.check(), "");
}

// Which lots go was told when the wrong order stood there. The clerk has asked for the alfalfa of the last
// one alone, at a price of its own.
TEST_F(seed_counter, ships_the_right_order_when_lots_were_chosen_for_a_filed_wrong_one) {
  const std::string filed = "press F10\nexpect NA empty\n", ordered = "enter LINDEN\ngo OQ:1\nenter ",
                    correct = "press F10\nexpect NA empty\ngo NV\nenter 1001\nexpect @ = Select:\ngo KO:1\n";
  EXPECT_EQ(play("open KO\n" + ordered + "50 | ALF301 | 20 | SOY24\n" + filed + ordered +
                 "10 | CLV12.C3 | 20 | BRM40.B7\n" + filed + ordered + "7 | SOY24 | 70 | ALF301\n" + filed +
                 "press F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\n"
                 "go IN:1\npress End Shift+Home\nenter ALF301.A27\ngo IN:2\npress End Shift+Home\nenter "
                 "SOY24.24-C\n" +
                 correct +
                 "enter 26003\nexpect IN:1 = SOY24.24-C\nexpect QS:1 = 7\nexpect IN:2 = ALF301.A27\n"
                 "expect QS:2 = 70\nexpect IN:3 empty\n" +
                 correct +
                 "enter 26002\nexpect IN:1 = CLV12.C3\nexpect IN:2 = BRM40.B7\nexpect IN:3 empty\n" + filed +
                 "enter LINDEN\ngo IN:1\nenter ALF301.A27\nclick Shipping\ngo KO:1\nenter 26001\n"
                 "click Sale\ngo UP:1\npress End Shift+Home\nenter 10\nclick Shipping\n" +
                 filed +
                 "go NV\nenter 1002\nexpect @ = Select:\ngo KO:1\nenter 26003\nexpect QS:1 = 70\n"
                 "expect UP:1 = 10.0000\nexpect IN:2 empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Thirty pounds were typed. The wrong contract has just as much left for them, as the rest has gone out
// since.
TEST_F(seed_counter, ships_what_was_typed_from_whichever_contract) {
  const std::string filed = "press F10\nexpect @ = Add:\n",
                    contract = "enter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter ",
                    ship = "enter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\n";
  EXPECT_EQ(
      play("open KO\n" + contract + "100 | ALF301.A27\n" + filed + contract + "200 | ALF301.A27\n" + filed +
           "press F9\nopen NV\n" + ship + "go QS:1\nenter 30\n" + filed + ship + "expect QS:1 = 70\n" +
           filed + "go NV\nenter 1001\nexpect @ = Select:\ngo KO:1\nenter 26002\nexpect QS:1 = 30\n"),
      "");
}

// An order has drawn 10 of its 100 pounds.
TEST_F(seed_counter, ships_from_a_contract_beside_the_orders_that_draw_from_it) {
  const std::string filed = "press F10\nexpect @ = Add:\n";
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 100 | CLV12.C3\n" + filed +
                 "enter LINDEN\nclick Shipping\ngo CS:1\nenter 26001\nclick Order\ngo OQ:1\nenter 10\n" +
                 filed + "press F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\n" +
                 "expect QO:1 = 90\n" + filed),
            "");
}

// 50 pounds were sold at 3.79 and 50 at 2.00. Ten of the first have come back for 2.00, and were taken for
// clover before. What comes next was on the line that is still whole.
TEST_F(seed_counter, knows_what_has_come_back_when_its_variety_is_put_right) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    credit = "enter PINE\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter ";
  EXPECT_EQ(play("pass Prebuy\npass ORGANIC\npass below cost\nopen NV\nenter PINE\ngo QO:1\n"
                 "enter 50 | ALF301.A26\ngo QO:2\nenter 50 | ALF301.A26\ngo UP:2\nenter 2.00\ngo QO:3\n"
                 "enter 50 | CLV12.C3\n" +
                 filed + credit + "-10 | CLV12.C3\ngo UP:1\nenter 2.00\ngo IN:1\nenter ALF301.A26\n" + filed +
                 credit + "-50 | ALF301.A26\nexpect AM:1 = -100.00\n"),
            "");
}

// 38.50 for a bag of 80,000 seeds are 0.48125 for a thousand. The owner of the trait gets 385.00 for 10 bags,
// also when the invoice is put right after his fee has changed, and nothing when they have come back.
TEST_F(seed_counter, owes_as_much_for_a_trait_by_the_thousand_seeds_as_by_the_bag) {
  const std::string filed = "press F10\nexpect NA empty\npress F9\n",
                    owes = "open GL\nenter 5400\nexpect BALANCE ";
  EXPECT_EQ(play("open NV\nenter OTTO\ngo QO:1\nenter 10 | CRN4210.4210-F\ngo UM:1\nenter M\n"
                 "go QO:1\nenter 800\nexpect TFP:1 = 0.4813\n" +
                 filed + owes +
                 "= 385.00\npress F9\nopen INVENTORY\nenter CRN4210\nclick Fees\ngo TRAIT:1\n"
                 "press Enter\npress Home Shift+End\nenter PLAINS=42.00\npress F10\nexpect @ = Filed. Add:\n"
                 "press F9\nopen NV\ngo NV\nenter 1001\nexpect @ = Select:\ngo PR\nenter 4711\n" +
                 filed + owes +
                 "= 385.00\npress F9\nopen ARMEMO\nenter OTTO\nclick Details\ngo TO\n"
                 "enter 1001\nclick Sale\ngo QO:1\nenter -10 | CRN4210.4210-F\ngo UM:1\nenter M\n"
                 "go QO:1\nenter -800\n" +
                 filed + owes + "empty\n"),
            "");
}

// Bromegrass has no trait, so its fee isn't posted: 3.00 a bag for whoever has typed that.
TEST_F(seed_counter, keeps_a_fee_that_was_typed_when_filed_seed_is_put_right) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    correct = "go NV\nenter 1001\nexpect @ = Select:\n";
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 50 | BRM40.B7 | 0 | BRM40.B7\nclick Fees\n"
                 "go TFP:1\nenter 3.00\ngo TFP:2\nenter 3.00\n" +
                 filed + correct + "expect TFP:2 = 3.0000\ngo IN:1\nenter CRN4210.4210-R\n" + filed +
                 correct + "expect TFP:1 = 3.0000\n"),
            "");
}

// Order and invoice were typed for Otto, but Linden has other accounts and his own trait agreement.
TEST_F(seed_counter, follows_its_order_to_the_right_customer) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    to_linden = "\nexpect @ = Select:\ngo NA\nenter LINDEN\n";
  EXPECT_EQ(play("open KO\nenter OTTO\ngo OQ:1\nenter 10 | CRN4210.4210-F\n" + filed +
                 "press F9\nopen NV\nenter OTTO\nclick Shipping\ngo KO:1\nenter 26001\n" + filed +
                 "press F9\nopen KO\ngo ON\nenter 26001" + to_linden + filed +
                 "press F9\nopen NV\ngo NV\nenter 1001" + to_linden +
                 "expect ZO:1 = VALLEY\nexpect TFP:1 = 35.0000\nexpect LG:1 = 4010\n"
                 // The order is still Linden's.
                 "pass Prebuy\ngo NA\nenter RUSK\nexpect ZO:1 = PLAINS\nexpect TFP:1 = 38.5000\n"),
            "");
}

// Otto pays tax, Linden doesn't. What Otto gets is booked as supplies.
TEST_F(seed_counter, taxes_and_books_an_order_as_whoever_gets_the_seed) {
  const std::string filed = "press F10\nexpect NA empty\n", corn = "\ngo OQ:1\nenter 10 | CRN4210.4210-F\n",
                    ship = "\nclick Shipping\ngo KO:1\nenter 2600";
  EXPECT_EQ(play("open KO\nenter OTTO" + corn + filed + "enter LINDEN" + corn + filed +
                 "press F9\npass belongs to | Y\npass doesn't belong\nopen NV\nenter LINDEN" + ship +
                 "1\nexpect GT = 2,410.00\n" + filed + "enter OTTO" + ship +
                 "2\nexpect GT = 2,542.55\nexpect LG:1 = 4030\n"),
            "");
}

// The wrong order was in Canadian dollars. Lines that stood there before any order keep theirs, and what the
// clerk has typed stays.
TEST_F(seed_counter, takes_the_currency_of_the_right_order) {
  const std::string filed = "press F10\nexpect NA empty\n", corn = "go OQ:1\nenter 10 | CRN4210.4210-F\n";
  EXPECT_EQ(
      play("open KO\nenter LINDEN\ngo FX\nenter CAD\n" + corn + filed + "enter LINDEN\n" + corn + filed +
           "press F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nexpect FX = CAD\n"
           "expect UP:1 = 321.3333\ngo KO:1\nenter 26002\nexpect FX empty\nexpect UP:1 = 241.0000\n"
           "go KO:1\nenter 26001\nexpect FX = CAD\nexpect UP:1 = 321.3333\n"
           "press F6\npass Abandon | Y\nenter LINDEN\ngo QO:1\nenter 4 | SOY24.24-01\nclick Shipping\n"
           "go KO:2\nenter 26002\ngo KO:2\nenter 26001\nexpect UP:2 = 241.0000\nexpect FX empty\n"
           "press F6\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\ngo FX\npress Delete Enter\n"
           "go FX\nenter CAD\ngo KO:1\nenter 26002\nexpect FX = CAD\n"),
      "");
}

// 10 bags for 321.33 Canadian dollars each were agreed when one was worth 0.75. By now it is worth 0.80.
TEST_F(seed_counter, costs_what_was_agreed_when_the_right_order_comes_line_by_line) {
  const std::string order = "go OQ:1\nenter 10 | CRN4210.4210-F | 10 | SOY24\npress F10\nexpect NA empty\n";
  EXPECT_EQ(play("today 03012027\nopen RATES\ngo CODE:2\nenter CAD | 03152027 | 0.80\npress F10\npress F9\n"
                 "open KO\nenter LINDEN\n" +
                 order + "enter LINDEN\ngo FX\nenter CAD\n" + order +
                 "press F9\ntoday 03202027\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\n"
                 "go KO:1\nenter 26002\ngo KO:2\nenter 26002\nexpect FX = CAD\nexpect UP:1 = 321.3333\n"
                 "expect GT = 3,953.33\n"),
            "");
}

// Otto has 45 days for this order, and 15 for others.
TEST_F(seed_counter, keeps_the_terms_of_its_order_for_the_right_customer) {
  EXPECT_EQ(
      play("pass belongs to | Y\npass doesn't belong\nopen KO\nenter OTTO\ngo TE\nenter NET 45\ngo OQ:1\n"
           "enter 50 | SOY24.24-01\npress F10\nexpect NA empty\npress F9\nopen NV\nenter LINDEN\n"
           "click Shipping\ngo KO:1\nenter 26001\ngo NA\nenter OTTO\nexpect TE = NET 45\npress F10\n"
           "expect NA empty\ngo NV\nenter 1001\nexpect @ = Select:\ngo NA\nenter LINDEN\n"
           "expect TE = NET 45\n"),
      "");
}

// The wrong order is Otto's, who has 45 days for it, 20.00 less to pay for a bag, and an order number of his
// own. Whether it is emptied or its line goes, what is sold then is sold as if nobody had named it.
TEST_F(seed_counter, leaves_nothing_of_an_order_that_it_is_not_from) {
  const std::string wrong =
                        "open NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nexpect FX = CAD\n"
                        "expect TE = NET 45\n",
                    left = "expect FX empty\nexpect TE = NET 30\nexpect PR empty\n",
                    corn = "expect UP:1 = 241.0000\nexpect GT = 2,410.00\n";
  EXPECT_EQ(
      play("pass belongs to | Y\nopen KO\nenter OTTO\ngo FX\nenter CAD\ngo TE\nenter NET 45\ngo CP\n"
           "enter PO-7\ngo OQ:1\nenter 10 | CRN4210.4210-F\ngo UP:1\nenter 300\npress F10\n"
           "expect NA empty\npress F9\n" +
           wrong + "go KO:1\npress Delete Enter\n" + left + corn + "press F6\npass Abandon | Y\npress F9\n" +
           wrong + "click Sale\ngo QO:1\npress Ctrl+Delete\n" + left +
           "go QO:1\nenter 10 | CRN4210.4210-F\n" + corn),
      "");
}

// That was 15.10 a bushel, or 0.2517 a pound.
TEST_F(seed_counter, charges_the_price_that_was_typed_before_a_wrong_order) {
  const std::string wheat = "go OQ:1\nenter 100 | WHT88\n", filed = "press F10\nexpect NA empty\n",
                    typed = "enter LINDEN\ngo QO:1\nenter 10 | WHT88.W2\ngo UP:1\nenter 20\nclick Shipping\n";
  EXPECT_EQ(play("pass Abandon | Y\nopen KO\nenter LINDEN\n" + wheat + filed + "enter LINDEN\n" + wheat +
                 "go UM:1\nenter L\n" + filed + "press F9\nopen NV\n" + typed +
                 "go KO:1\nenter 26001\nexpect GT = 151.00\ngo KO:1\npress Delete Enter\n"
                 "expect GT = 200.00\npress F6\n" +
                 typed + "go KO:1\nenter 26002\ngo KO:1\npress Delete Enter\nexpect GT = 200.00\n"),
            "");
}

// The wrong order says the same, or comes before what he types.
TEST_F(seed_counter, leaves_what_the_clerk_typed_whatever_order_was_the_wrong_one) {
  const std::string corn = "go OQ:1\nenter 10 | CRN4210.4210-F\npress F10\nexpect NA empty\n",
                    wrong = "click Shipping\ngo KO:1\nenter 26001\n",
                    typed = "go TE\nenter NET 45\ngo SA\nenter RUSK\n",
                    stays = "expect TE = NET 45\nexpect SA = RUSK\n";
  EXPECT_EQ(play("pass Abandon | Y\nopen KO\nenter LINDEN\n" + typed + corn + "enter LINDEN\n" + corn +
                 "press F9\nopen NV\nenter LINDEN\n" + typed + wrong + "go KO:1\npress Delete Enter\n" +
                 stays + "press F6\nenter LINDEN\n" + wrong + "click Sale\n" + typed +
                 "click Shipping\ngo KO:1\nenter 26002\n" + stays),
            "");
}

// 200 pounds of alfalfa at 3.79 and 100 of bromegrass at 3.84, which cost 2.05 and 2.48. Half of them is
// shipped.
TEST_F(seed_counter, and_the_order_desk_take_the_components_of_a_mix_along) {
  EXPECT_EQ(
      play(
          "pass ORGANIC\nopen KO\nenter PINE\ngo IN:1\nenter PASTMIX\ngo OQ:2\nenter 100 | ALF301.A26 | 50 | "
          "BRM40.B7\nexpect GT = 571.00\ngo OQ:1\nenter 7\n"
          "go OQ:1\npress Delete Enter\nexpect OQ:2 = 0\nexpect GT = 0.00\n"
          "go OQ:1\nenter 300\nexpect OQ:2 = 200\nexpect GT = 1,142.00\n"
          "press F10\nexpect NA empty\npress F9\nopen NV\nenter PINE\nclick Shipping\ngo KO:1\n"
          "enter 26001\nclick Sale\nexpect UC:1 = 2.1933\ngo QS:1\nenter 150\nexpect QO:2 = 200\nexpect QS:2 "
          "= 100\n"
          "expect QS:3 = 50\nexpect GT = 571.00\ngo QS:1\nenter 0\nexpect QS:2 = 0\ngo QS:1\nenter "
          "150\nexpect GT = 571.00\ngo QO:1\nenter 30\nexpect QS:2 = 20\nexpect GT = 114.20\n"
          "go QO:1\nenter 0\ngo QS:1\nenter 30\npress F10\nexpect NA empty\ngo NV\nenter 1001\n"
          "go QO:1\nenter 60\nexpect QS:2 = 40\nexpect GT = 228.40\n"
          "go QO:1\nenter 0\npress F10\nexpect NA empty\ngo NV\nenter 1001\ngo QO:1\nenter 30\n"
          "message has been paid\nanswer\nexpect QS:2 = 20\nexpect GT = 114.20\n"
          "press F9\nmessage Abandon\nanswer Y\nopen POS\ngo IN:1\nenter PASTMIX\ngo IN:2\n"
          "enter ALF301.A26\ngo QS:2\nenter 20\ngo IN:3\nenter BRM40.B7\ngo QS:3\nenter 10\n"
          "go QS:1\nenter 0\nexpect QS:3 = 0\ngo QS:1\nenter 60\nexpect QS:1 = 60\nexpect QS:3 = 20\n"),
      "");
}

// 0.6 pounds of alfalfa at 3.79 and 0.3 of bromegrass at 3.84 an acre, for 200 acres. A tenth is shipped, and
// then he wants 10 pounds of alfalfa more.
TEST_F(seed_counter, ships_a_mix_for_some_of_the_acres_that_it_was_ordered_for) {
  const std::string shipped = "open NV\nenter PINE\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n";
  EXPECT_EQ(play("pass ORGANIC\npass Abandon | Y\nopen KO\nenter PINE\ngo FL\nenter 7\ngo IN:1\n"
                 "enter PASTMIX\ngo OQ:2\nenter 0.6 | ALF301.A26 | 0.3 | BRM40.B7\nclick Details\n"
                 "go AC\nenter 200\nmessage Multiply\nanswer Y\nexpect GT = 685.20\npress F10\n"
                 "expect NA empty\npress F9\n" +
                 shipped +
                 "go QO:1\nenter 18\nexpect DE:1 = PASTURE MIX, Dryland (20 acres)\nexpect GT = 68.52\n"
                 "click Details\nexpect AC = 20.00\ngo AC\nenter 40\nexpect GT = 137.04\n"
                 "go AC\nenter 20\npress F10\nexpect NA empty\npress F9\n" +
                 shipped +
                 "expect DE:1 = PASTURE MIX, Dryland (180 acres)\nexpect GT = 616.68\n"
                 "expect AC = 180.00\npress F9\n"
                 "open KO\ngo ON\nenter 26001\ngo OQ:2\nenter 130\nexpect OQ:1 = 190\nexpect QO:1 = 172\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 120 pounds of alfalfa at 3.79 and 60 of bromegrass at 3.84, which were ordered for 3.00 as a mix. They are
// sold without the order after all, for half of the acres.
TEST_F(seed_counter, charges_a_mix_for_its_components_when_it_leaves_its_order) {
  EXPECT_EQ(play("pass ORGANIC\npass Abandon | Y\nopen KO\nenter PINE\ngo IN:1\nenter PASTMIX\ngo OQ:2\n"
                 "enter 6 | ALF301.A26 | 3 | BRM40.B7\nclick Details\ngo AC\nenter 20\nmessage Multiply\n"
                 "answer Y\nclick Order\ngo UP:1\nenter 3\npress F10\nexpect NA empty\npress F9\nopen NV\n"
                 "enter PINE\nclick Shipping\ngo KO:1\nenter 26001\nexpect GT = 540.00\ngo KO:1\n"
                 "press Home Shift+End Delete Enter\nexpect KO:2 empty\nexpect GT = 685.20\n"
                 "click Details\ngo AC\nenter 10\nexpect GT = 342.60\npress F6\n"
                 // He notices it only when the invoice is filed.
                 "enter PINE\nclick Shipping\ngo KO:1\nenter 26001\npress F10\nexpect NA empty\ngo NV\n"
                 "enter 1001\ngo KO:1\npress Home Shift+End Delete Enter\nexpect KO:2 empty\npress F10\n"
                 "expect NA empty\npress F9\nopen KO\ngo ON\nenter 26001\nclick Shipping\nexpect QO:1 = 180\n"
                 "expect QO:2 = 120\n"),
            "");
}

// A contract has the same corn twice, at two prices, and says nothing of lots.
TEST_F(seed_counter, ships_from_the_line_of_the_contract_that_it_names) {
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 100 | CRN4210 | 50 | CRN4210\n"
                 "go UP:2\nenter 230\npress F10\nexpect NA empty\npress F9\nopen NV\nenter LINDEN\n"
                 "click Shipping\ngo KO:1\nenter 26001\nclick Sale\ngo QO:1\npress Ctrl+Delete\n"
                 "enter 20 | CRN4210.4210-F\nexpect GT = 4,600.00\npress F10\nexpect NA empty\npress F9\n"
                 "open KO\ngo ON\nenter 26001\nexpect QO:1 = 100\nexpect QO:2 = 30\n"),
            "");
}

// The second order has 45 days, the first the customer's 30.
TEST_F(seed_counter, and_the_order_desk_keep_terms_that_were_typed_between_two_orders) {
  const std::string corn = "go OQ:1\nenter 10 | CRN4210.4210-F\npress F10\nexpect NA empty\n";
  const auto take_second_off = [](const std::string& from) {
    return "enter LINDEN\nclick Shipping\ngo " + from + ":1\nenter 26001\ngo TE\nenter NET 60\ngo " + from +
           ":2\nenter 26002\nexpect TE = NET 45\ngo " + from + ":2\npress Ctrl+Delete\nexpect TE = NET 60\n";
  };
  EXPECT_EQ(play("pass Abandon | Y\nopen KO\nenter LINDEN\n" + corn + "enter LINDEN\ngo TE\nenter NET 45\n" +
                 corn + take_second_off("CS") + "press F9\nopen NV\n" + take_second_off("KO")),
            "");
}

// Else the invoice would be taxed as if it stayed at the customer's place.
TEST_F(seed_counter, files_no_invoice_for_a_place_that_nobody_knows) {
  const std::string refused = "press F10\nmessage Name error\nanswer\n";
  EXPECT_EQ(play("pass add it now | N\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | CLV12.C3\ngo ST\n"
                 "enter XQZY\n" +
                 refused + "expect at ST\nenter RUSK\nclick Shipping\ngo EU:1\nenter XQZY\n" + refused +
                 "expect at EU\npress Delete Enter\npress F10\nexpect NA empty\n"),
            "");
}

// He tells first where the seed goes. Rusk's shop is no place for what Pine buys.
TEST_F(seed_counter, keeps_the_place_that_was_typed_whoever_the_customer_is) {
  EXPECT_EQ(play("pass Prebuy\npass ORGANIC\nopen NV\nclick Details\ngo ST\nenter HOLM\ngo NA\nenter OTTO\n"
                 "expect ST = HOLM\ngo NA\nenter RUSK\nexpect ST = HOLM\n"
                 "go ST\nenter RUSK-E\ngo NA\nenter PINE\nexpect ST empty\n"),
            "");
}

// 7 bags were shipped, whatever the right order has open. Without any order the day of the wrong one goes,
// too.
TEST_F(seed_counter, keeps_what_was_shipped_when_its_order_is_corrected) {
  const std::string order = "enter LINDEN\ngo OQ:1\nenter 30 | CRN4210.4210-F\n",
                    filed = "press F10\nexpect NA empty\n", named = "go KO:1\nenter ",
                    correct = "go NV\nenter 1001\nexpect @ = Select:\n";
  EXPECT_EQ(play("open KO\n" + order + filed + order + filed + "press F9\nopen NV\nenter LINDEN\n" +
                 "click Shipping\n" + named + "26001\ngo QO:1\nenter 7\n" + filed + correct + named +
                 "26002\nexpect QO:1 = 7\nexpect QS:1 = 7\n" + filed + correct + "go KO:1\npress Delete\n" +
                 "press Enter\n" + filed + correct + "expect KO:1 empty\nexpect OD empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_counter, ships_the_lot_of_the_right_order_when_a_filed_one_was_wrong) {
  const std::string order = "enter LINDEN\ngo OQ:1\nenter 12 | ALF301.",
                    filed = "press F10\nexpect NA empty\n", ship = "click Shipping\ngo KO:1\nenter ";
  EXPECT_EQ(
      play("open KO\n" + order + "A26\n" + filed + order + "A27\n" + filed +
           "press F9\nopen NV\nenter LINDEN\n" + ship + "26001\n" + filed +
           "go NV\nenter 1001\nexpect @ = Select:\n" + ship + "26002\nexpect IN:1 = ALF301.A27\n" + filed),
      "");
  EXPECT_EQ(company.check(), "");
}

// The wrong one, of soybeans, waits again.
TEST_F(seed_counter, ships_the_seed_of_the_right_order_when_a_filed_one_was_wrong) {
  const std::string filed = "press F10\nexpect NA empty\n", ship = "click Shipping\ngo KO:1\nenter ";
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo OQ:1\nenter 24 | SOY24.24-01\n" + filed +
                 "enter LINDEN\ngo OQ:1\nenter 12 | CRN4210.4210-F\n" + filed +
                 "press F9\nopen NV\nenter LINDEN\n" + ship + "26001\n" + filed +
                 "go NV\nenter 1001\nexpect @ = Select:\n" + ship + "26002\nexpect IN:1 = CRN4210.4210-F\n" +
                 "expect QS:1 = 12\nexpect IN:2 empty\n" + filed +
                 "press F9\nopen KO\ngo ON\nenter 26001\nexpect QO:1 = 24\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 100 pounds were ordered and filed on one line, but 40 of them have come from another lot.
TEST_F(seed_counter, names_its_order_on_a_line_that_is_added_to_a_filed_invoice) {
  const std::string filed = "press F10\nexpect NA empty\n";
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 100 | ALF301\n" + filed +
                 "press F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n"
                 "go IN:1\nenter ALF301.A26\n" +
                 filed +
                 "go NV\nenter 1001\nexpect @ = Select:\ngo QO:1\nenter 60\ngo QO:2\n"
                 "enter 40 | ALF301.A27\nclick Shipping\ngo KO:2\nenter 26001\nexpect KO:2 = 26001\n"
                 "expect QS:2 = 40\n" +
                 filed + "press F9\nopen KO\ngo ON\nenter 26001\nexpect QO:1 = 0\n"),
            "");
}

// An invoice stood on the wrong order. The day on which it went is its own, also when that order has got it
// from here.
TEST_F(seed_counter, keeps_its_order_until_another_has_something_and_its_ship_date_then) {
  const std::string order = "enter LINDEN\ngo OQ:1\nenter 30 | CRN4210.4210-F\n",
                    filed = "press F10\nexpect NA empty\n", named = "go KO:1\nenter 2600",
                    ship = "enter LINDEN\nclick Shipping\n" + named;
  EXPECT_EQ(play("open KO\n" + order + filed + order + filed + order + filed + "press F9\nopen NV\n" + ship +
                 "2\n" + filed + ship + "1\ngo SD\nenter 12302026\n" + filed +
                 "go NV\nenter 1002\nexpect @ = Select:\n" + named + "1\nexpect QS:1 = 30\n" + named +
                 "2\nmessage Nothing is open on this order\nanswer\nexpect KO:1 = 26001\n" + named +
                 "3\nexpect KO:1 = 26003\nexpect SD = 12302026\n"),
            "");
}

// 40 bags for 241.00 less 12.05 and 4.58, and 20 without discounts. 10 of a lot were typed before the order.
TEST_F(seed_counter, ships_what_was_typed_with_the_discounts_of_its_order) {
  const std::string order = "enter LINDEN\ngo OQ:1\nenter ", filed = "press F10\nexpect NA empty\n",
                    take = "go KO:1\nenter 2600", with_discounts = take + "1\nexpect GT = 2,243.71\n",
                    without = take + "2\nexpect GT = 2,410.00\n";
  EXPECT_EQ(
      company.play("pass this season\nopen KO\n" + order +
                   "40 | CRN4210\nmessage Calculate a discount\nanswer Y\npress Enter Enter\n"
                   "expect GT = 8,974.84\n" +
                   filed + order + "20 | CRN4210\nmessage Calculate a discount\nanswer N\n" + filed +
                   "press F9\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\n"
                   "message Calculate a discount\nanswer N\nclick Shipping\n" +
                   with_discounts + without + with_discounts + "expect IN:1 = CRN4210.4210-F\n" + filed),
      "");
  EXPECT_EQ(company.check(), "");
}

// 40 flats and 30 rounds were ordered. Whoever types 10 rounds wants no flats.
TEST_F(seed_counter, takes_no_more_from_an_order_than_was_typed) {
  EXPECT_EQ(play("pass this season\npass Calculate a discount | N\nopen KO\nenter LINDEN\ngo OQ:1\n"
                 "enter 40 | CRN4210.4210-F | 30 | CRN4210.4210-R\npress F10\nexpect NA empty\npress F9\n"
                 "open NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-R\nclick Shipping\ngo KO:1\n"
                 "enter 26001\nexpect IN:1 = CRN4210.4210-R\nexpect QS:1 = 10\nexpect IN:2 empty\n"),
            "");
}

// Of 100 pounds 120 were shipped. That comes back without a word, unless another invoice has shipped them
// meanwhile.
TEST_F(seed_counter, asks_before_an_order_is_shipped_twice) {
  const std::string ship = "enter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\n",
                    filed = "press F10\nexpect NA empty\n",
                    undo = "go NV\nenter 1001\nexpect @ = Select:\npress F8\nmessage or delete\nanswer ";
  EXPECT_EQ(
      play("pass greater than order\nopen KO\nenter LINDEN\ngo OQ:1\nenter 100 | ALF301.A26\n" + filed +
           "press F9\nopen NV\n" + ship + "go QO:1\nenter 120\n" + filed + undo + "V\nexpect @ = Add:\n" +
           undo + "U\nexpect @ = Add:\n" + undo + "V\nexpect @ = Add:\n" + ship + filed + undo +
           "U\nmessage Order 26001 waits for less than this invoice brings\nanswer N\n"
           "expect @ = Select:\npress F9\nopen KO\ngo ON\nenter 26001\nexpect QO:1 = 0\n"),
      "");
}

// 10 bags of corn were ordered and 12 shipped, but 3 of 10 of soybeans at 55.50. Then he wants 15 of corn.
TEST_F(seed_counter, credits_nothing_when_more_was_shipped_than_ordered) {
  const std::string order = "open KO\ngo ON\nenter 26001\nexpect @ = Select:\n";
  EXPECT_EQ(
      play("open KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 10 | CRN4210 | 10 | SOY24\npress F10\n"
           "expect NA empty\npress F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nclick "
           "Sale\n"
           "go IN:1\nenter CRN4210.4210-F\ngo QS:1\nenter 12\ngo IN:2\nenter SOY24.24-01\ngo QS:2\nenter 3\n"
           "press F10\nmessage greater than order\nanswer\nexpect NA empty\nenter LINDEN\nclick Shipping\n"
           "go KO:1\nenter 26001\nexpect QS:1 = 7\nexpect GT = 388.50\npress F6\npress F9\n" +
           order + "expect GT = 388.50\ngo OQ:1\nenter 5\npress F10\nexpect NA empty\npress F9\n" + order +
           "go OQ:1\nenter 15\nexpect QO:1 = 3\n"),
      "");
}

TEST_F(seed_counter, tells_of_all_lines_at_once) {
  EXPECT_EQ(
      play("open KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 10 | CRN4210 | 10 | SOY24\npress F10\n"
           "expect NA empty\npress F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\n"
           "click Sale\ngo IN:1\nenter CRN4210.4210-F\ngo QS:1\nenter 12\ngo IN:2\n"
           "enter SOY24.24-01\ngo QS:2\nenter 12\npress F10\nmessage SOY24.24-01 on invoice greater "
           "than order\nanswer\nexpect NA empty\n"),
      "");
}

// Rye is for licensed growers.
TEST_F(seed_counter, keeps_nothing_of_a_variety_that_is_refused) {
  EXPECT_EQ(
      play("open NV\nenter OTTO\ngo QO:1\nenter 10 | CLV12.C3\ngo QO:2\nenter 10 | RYE7.R9\n"
           "message NOT AUTHORIZED\nanswer\nexpect IN:2 empty\npress F10\nmessage Line 2 has a quantity\n"
           "answer N\nexpect QO:2 = 10\npress F10\nmessage Line 2 has a quantity\nanswer Y\n"
           "expect NA empty\ngo NV\nenter 1001\nexpect QO:1 = 10\nexpect QO:2 empty\npress F6\n"
           "enter OTTO\ngo QO:1\nenter 10 | BRM40.B7 | 5 | BRM40.B7\ngo IN:1\nenter RYE7.R9\n"
           "message NOT AUTHORIZED\nanswer\nexpect SU = 17.90\n"),
      "");
}

// The owner of the trait gets 42.00 a bag by now, but 38.50 is what he was to have for those that come back.
TEST_F(seed_counter, owes_less_for_a_trait_by_what_was_owed_for_the_seed_that_comes_back) {
  EXPECT_EQ(
      play("pass Customer has Prebuy\nopen NV\nenter RUSK\ngo QO:1\nenter 10 | CRN4210.4210-F\n"
           "press F10\nexpect NA empty\npress F9\nopen INVENTORY\nenter CRN4210\nclick Fees\n"
           "go TRAIT:1\npress Enter\npress Home Shift+End\nenter PLAINS=42.00\npress F10\nexpect @ = Filed. "
           "Add:\npress F9\nopen "
           "NV\n"
           "enter RUSK\ngo QO:1\nenter -2 | CRN4210.4210-F\nexpect TFP:1 = 42.0000\nclick Details\ngo TO\n"
           "enter 1001\nexpect TFP:1 = 38.5000\nclick Sale\ngo IN:2\nenter CRN4210.4210-F\ngo QO:2\n"
           "enter -1\nexpect TFP:2 = 38.5000\ngo UM:2\nenter L\nexpect TFP:2 = 0.7604\n"),
      "");
}

// 21 pounds at 3.33 are 69.93, less 10 %: also when they come out of two lots, by the order and by the
// invoice.
TEST_F(seed_counter, charges_for_two_lots_what_one_would_cost) {
  const std::string lines = "10.5 | ALF301.A26\ngo UP:1\nenter 3.33\nexpect AM:1 = 34.97\n",
                    total = "expect GT = 62.94\n";
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo OQ:1\nenter " + lines + "go OQ:2\nenter 10.5 | ALF301.A27\n" +
                 "go UP:2\nenter 3.33\nclick Shipping\ngo LC:2\nenter +\nclick Fees\ngo DI:1\nenter 10\n"
                 "go DI:2\nenter 10\n" +
                 total +
                 "press F10\nexpect NA empty\npress F9\n"
                 "open NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n"
                 "expect AM:2 = 34.96\n" +
                 total +
                 "press F10\nexpect NA empty\ngo NV\nenter 1001\n"
                 "expect @ = Select:\n" +
                 total +
                 // For another customer a pound is 3.45, and 21 of them are 72.45.
                 "press F10\npass Prebuy\nenter LINDEN\ngo QO:1\nenter 10.5 | ALF301.A26\ngo QO:2\n"
                 "enter 10.5 | ALF301.A26\nclick Shipping\ngo +-:2\nenter +\ngo NA\nenter RUSK\n"
                 "expect SU = 72.45\npress F10\nexpect NA empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 30.3 pounds at 33.33, less 5 %, are 959.40. Line by line they would be 959.41.
TEST_F(seed_counter, gives_back_for_three_lots_what_one_would_have_cost) {
  const auto sell_and_credit = [](const std::string& currency, const std::string& number) {
    const std::string filed = "press F10\nexpect NA empty\npress F9\n";
    return "open NV\n" + currency +
           "go NA\nenter LINDEN\ngo QO:1\nenter 10.1 | ALF301.A26 | 10.1 | ALF301.A27 | 10.1 | ALF301.A27\n"
           "go UP:1\nenter 33.33\ngo UP:2\nenter 33.33\ngo UP:3\nenter 33.33\nclick Fees\n"
           "go DS:1\nenter 5\ngo DS:2\nenter 5\ngo DS:3\nenter 5\n"
           "click Shipping\ngo +-:2\nenter +\ngo +-:3\nenter +\nexpect GT = 959.40\n" +
           filed + "open ARMEMO\n" + currency + "go NA\nenter LINDEN\nclick Details\ngo TO\nenter " + number +
           "\nclick Sale\ngo QO:1\nenter -10.1 | ALF301.A26 | -10.1 | ALF301.A27 | -10.1 | ALF301.A27\n"
           "expect GT = -959.40\n" +
           filed + "open GL\nenter 4900\nexpect BALANCE empty\npress F9\n";
  };
  EXPECT_EQ(play(sell_and_credit("", "1001") + sell_and_credit("go FX\nenter CAD\n", "1003")), "");
}

// Twice 34.97 less 3.50 was 62.94, though one line would be a cent dearer. What was filed so stays.
TEST_F(seed_counter, keeps_what_an_old_invoice_took_off_its_lines) {
  const std::string line = "10.5 | ALF301.A26\ngo UP:", priced = "\nenter 3.33\n";
  ASSERT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter " + line + "1" + priced + "go QO:2\nenter " + line +
                 "2" + priced + "click Fees\ngo DS:1\nenter 10\ngo DS:2\nenter 10\nexpect GT = 62.94\n" +
                 "press F10\nexpect NA empty\n"),
            "");
  const int db = company.open();
  record_ptr invoice(rcredl(db, get::find_exact(T_SEED_INVOICE, seed_invoice::index::number, "1001")));
  occ_put_text(invoice.get(), seed_invoice::text::mix_mark, 2, "+");
  rcwrtd(db, invoice);
  company.close();
  EXPECT_EQ(play("open NV\ngo NV\nenter 1001\nexpect @ = Select:\nexpect GT = 62.94\ngo PR\nenter PO-1\n"
                 "press F10\nexpect NA empty\ngo NV\nenter 1001\nexpect @ = Select:\nexpect GT = 62.94\n"),
            "");
}

// Nobody knew what it cost when it was sold.
TEST_F(seed_counter, has_a_cost_that_is_told_afterwards) {
  EXPECT_EQ(play(R"(open INVENTORY
go CODE
enter BLU9
go NAME
enter 9
go SPECIE
enter BLUESTEM
press F10
expect CODE empty
press F9
open LOT
enter N9
go NAME
enter New
go VARIETY
enter BLU9
go WAREHOUSE
enter WH1
press F10
expect CODE empty
press F9
open NV
enter LINDEN
go QO:1
enter 10 | BLU9.N9
go UP:1
enter 9.00
press F10
expect NA empty
press F9
open LOTCOST
enter BLU9.N9
go DOC:1
press F5
message What does it cost
answer 7.50
message Change sales cost to 7.50
answer Y
expect WORTH:1 = -75.00
press F9
open NV
go NV
enter 1001
expect @ = Select:
expect UC:1 = 7.5000
expect HC:1 = 5020
expect GT = 90.00)"),
            "");
  EXPECT_EQ(company.check(), "");
}
// 50 bags and more cost 255.00 each instead of 268.00, also when the quantity is typed last, or was a wrong
// one. Of what was ordered 10 are shipped for now.
TEST_F(seed_counter, follows_the_price_list_when_a_quantity_is_mended) {
  EXPECT_EQ(
      play("pass ORGANIC\nopen NV\nenter PINE\ngo IN:1\nenter CRN4210.4210-F\ngo QO:1\nenter 60\n"
           "expect UP:1 = 255.0000\ngo QS:1\nenter 10\nexpect UP:1 = 255.0000\ngo QO:1\nenter 30\ngo QO:2\n"
           "enter 30 | CRN4210.4210-R\nexpect GT = 15,300.00\ngo QO:2\nenter 19\nexpect AM:1 = 8,040.00\n"
           "expect GT = 13,132.00\npress F10\nexpect NA empty\npress F9\nopen KO\nenter PINE\ngo IN:1\nenter "
           "CRN4210\n"
           "go OQ:1\nenter 60\nexpect UP:1 = 255.0000\ngo OQ:1\nenter 40\nexpect UP:1 = 255.0000\npress F10\n"
           "expect NA empty\npress F9\nopen POS\ngo IN:1\nenter CRN4210.4210-F\nexpect UP:1 = 268.0000\n"
           "go QS:1\nenter 60\nexpect UP:1 = 255.0000\nexpect QO:1 = 60\n"),
      "");
}

// The coated lot has a price of its own. One that was typed stays.
TEST_F(seed_counter, charges_for_the_right_lot) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 7 | ALF301.A26\nexpect UP:1 = 3.4800\ngo IN:1\n"
                 "enter ALF301.A27\nexpect AM:1 = 22.12\ngo UP:1\nenter 3.30\ngo IN:1\nenter ALF301.A26\n"
                 "expect AM:1 = 23.10\n"),
            "");
}

// Where another lot is taken than was ordered, say since that is sold out, the price stays.
TEST_F(seed_counter, charges_what_was_agreed_also_for_another_lot) {
  const std::string filed = "press F10\nexpect @ = Add:\n",
                    replaced =
                        "expect @ = Select:\ngo IN:1\nenter ALF301.A26\nexpect UP:1 = 3.1600\n" + filed;
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 7 | ALF301.A27\nexpect UP:1 = 3.1600\n" + filed +
                 "go NV\nenter 1001\n" + replaced +
                 "press F9\nopen KO\nenter LINDEN\ngo OQ:1\nenter 7 | ALF301.A27\n" + filed +
                 "go ON\nenter 26001\n" + replaced),
            "");
}

// 16.25 for 60 pounds: a bushel of one lot has 58 of them, of the other 62. Rusk's own price is for any
// bushel.
TEST_F(seed_counter, charges_what_was_agreed_for_a_bushel_by_its_weight) {
  const auto weighs = [](const char* lot, const char* pounds) {
    return std::string("open LOT\nenter ") + lot + "\ngo BUSHEL\nenter " + pounds +
           "\npress F10\nexpect CODE empty\npress F9\n";
  };
  const auto sold = [](const char* amount, const char* number, const char* amount_of_other) {
    return std::string("open NV\nenter RUSK\ngo QO:1\nenter 100 | WHT88.W2\nexpect AM:1 = ") + amount +
           "\npress F10\nexpect @ = Add:\ngo NV\nenter " + number +
           "\nexpect @ = Select:\ngo IN:1\nenter WHT88.W1-R\nexpect AM:1 = " + amount_of_other +
           "\npress F10\nexpect NA empty\npress F9\n";
  };
  EXPECT_EQ(play("pass Prebuy\n" + weighs("WHT88.W2", "58LB") + weighs("WHT88.W1-R", "62LB") +
                 sold("1,570.83", "1001", "1,679.17") +
                 "open AR\nenter RUSK\nclick Varieties\ngo ITEM:4\nenter WHT88\ngo RULEUNIT:4\nenter B\n"
                 "go RULEPRICE:4\nenter 15.00\npress F10\nexpect @ = Filed. Add:\npress F9\n" +
                 sold("1,500.00", "1002", "1,500.00")),
            "");
}

// 50 bags are 255.00 each, fewer 268.00. Those with a price of their own don't count.
TEST_F(seed_counter, follows_the_price_list_when_another_line_has_its_own_price) {
  EXPECT_EQ(play("pass Prebuy\npass Calculate a discount | N\npass this season\nopen NV\nenter RUSK\n"
                 "go QO:1\nenter 40 | CRN4210.4210-F\ngo QO:2\nenter 40 | CRN4210.4210-R\n"
                 "expect UP:1 = 255.0000\ngo UP:2\nenter 250\nexpect UP:1 = 268.0000\n"
                 "expect GT = 20,720.00\ngo UP:2\nenter 255\nexpect GT = 20,400.00\ngo AM:2\n"
                 "enter 10000\nexpect GT = 20,720.00\n"),
            "");
}

// 50 bags are 255.00 each, fewer 268.00.
TEST_F(seed_counter, follows_the_price_list_when_a_line_goes) {
  const std::string two =
                        "go QO:1\nenter 40 | CRN4210.4210-F\ngo QO:2\nenter 46 | CRN4210.4210-R\n"
                        "expect UP:2 = 255.0000\n",
                    one = "expect UP:1 = 268.0000\nexpect GT = 12,328.00\n";
  EXPECT_EQ(play("pass Prebuy\npass Calculate a discount | N\npass this season\nopen NV\nenter RUSK\n" + two +
                 "go QO:1\npress Ctrl+Delete\n" + one + "press F6\npass Abandon | Y\nenter RUSK\n" + two +
                 "go IN:1\nenter INOC4.2026\nexpect UP:2 = 268.0000\n"
                 // Beside 2600 pounds, those in a mix cost 3.62 instead of 3.79.
                 "pass ORGANIC\npress F6\nenter PINE\ngo QO:1\nenter 100 | PASTMIX\ngo QO:2\n"
                 "enter 30 | ALF301.A26 | 70 | BRM40.B7\ngo QO:5\nenter 2600 | ALF301.A26\n"
                 "expect AM:1 = 377.40\ngo QO:5\npress Ctrl+Delete\nexpect GT = 382.50\n"
                 // The 60 of an order count, too.
                 "press F9\nopen KO\nenter RUSK\ngo OQ:1\nenter 60 | CRN4210.4210-F\npress F10\n"
                 "expect NA empty\npress F9\nopen NV\nenter RUSK\nclick Shipping\ngo KO:1\nenter 26001\n"
                 "click Sale\ngo QO:2\nenter 40 | CRN4210.4210-R | 5 | CRN4210.4210-R\ngo QO:3\n"
                 "press Ctrl+Delete\nexpect QO:3 empty\nexpect UP:2 = 255.0000\ngo QO:2\nenter 41\n"
                 "expect GT = 25,755.00\n"
                 // Of 60 together, some are shipped for now.
                 "press F6\nenter RUSK\ngo QO:1\nenter 30 | CRN4210.4210-F | 30 | CRN4210.4210-R\ngo QS:1\n"
                 "enter 10\ngo QS:2\nenter 8\nexpect AM:1 = 2,550.00\ngo IN:2\nenter INOC4.2026\n"
                 "expect AM:1 = 2,680.00\n"),
            "");
}

// Whatever was typed first, 50 bags and more are 255.00 each, and fewer 268.00.
TEST_F(seed_counter, charges_the_same_in_whatever_order_lines_are_typed) {
  constexpr std::pair<const char*, const char*> typed[] = {
      {"go QO:1\nenter 30 | CRN4210.4210-F | 30 | CRN4210.4210-R\ngo QS:1\nenter 10\ngo QO:2\nenter 2\n",
       "3,216.00"},
      {"go QO:1\nenter 30 | CRN4210.4210-F\ngo QS:1\nenter 10\ngo QO:2\nenter 30 | CRN4210.4210-R\n",
       "10,200.00"},
      {"go QO:1\nenter 20 | CRN4210.4210-F | 5 | CRN4210.4210-R | 30 | CRN4210.4210-R\ngo UP:1\nenter 268\n",
       "14,740.00"},
      {"go QO:1\nenter 30 | CRN4210.4210-F\ngo QO:1\npress Ctrl+G\n", "15,300.00"},
      {"go QO:1\nenter 20 | CRN4210.4210-R\nclick Shipping\ngo KO:2\nenter 26001\nclick Sale\n",
       "15,300.00"}};
  std::string steps =
      "pass Prebuy\npass Calculate a discount | N\npass this season\npass Abandon | Y\nopen KO\nenter RUSK\n"
      "go OQ:1\nenter 40 | CRN4210.4210-F\npress F10\nexpect NA empty\npress F9\nopen NV\n";
  for (const auto& [lines, total] : typed)
    steps += std::string("press F6\nenter RUSK\n") + lines + "expect GT = " + total + '\n';
  EXPECT_EQ(play(steps), "");
}

// Pine Ridge has got 40 bags for the 255.00 that 50 cost. Then the list falls to that for fewer, and to
// 240.00.
TEST_F(seed_counter, keeps_what_was_agreed_though_the_list_has_it_for_another_quantity) {
  const std::string filed = "press F10\nexpect NA empty\n";
  EXPECT_EQ(
      play("pass ORGANIC\npass Calculate a discount | N\npass Abandon | Y\nopen NV\nenter PINE\ngo QO:1\n"
           "enter 40 | CRN4210.4210-F\ngo UP:1\nenter 255\n" +
           filed +
           "go NV\nenter 1001\nexpect @ = Select:\npress Alt+F10\nmessage Copy\nanswer Y\ngo QO:1\nenter "
           "45\nexpect GT = 11,475.00\npress F6\n"
           "enter PINE\ngo QO:1\nenter 60 | CRN4210.4210-F\n" +
           filed +
           "press F9\nopen INVENTORY\nenter CRN4210\nclick Prices\ngo PRICE:1\nenter 255\ngo PRICE:3\n"
           "enter 240\npress F10\nexpect @ = Filed. Add:\npress F9\nopen NV\ngo NV\nenter 1002\n"
           "expect @ = Select:\ngo QO:1\nenter 58\nexpect GT = 14,790.00\n"
           "go UM:1\nenter L\ngo QO:1\nenter 3000\nexpect GT = 15,108.75\n"),
      "");
}

// 40 bags were ordered for 268.00. With 20 more they cost 255.00, and without them what was agreed; the 60 of
// the other order never cost more than its 255.00.
TEST_F(seed_counter, goes_back_to_the_price_of_the_order) {
  const std::string
      order = "pass Prebuy\npass Calculate a discount | N\npass this season\nopen KO\nenter RUSK\ngo OQ:1\n",
      filed = "press F10\nexpect NA empty\n",
      invoice = "press F6\npass Abandon | Y\nenter RUSK\nclick Shipping\ngo KO:1\n";
  EXPECT_EQ(
      play(order + "enter 40 | CRN4210.4210-F\n" + filed +
           "enter RUSK\ngo OQ:1\nenter 60 | CRN4210.4210-F\n" + filed + "press F9\nopen NV\n" + invoice +
           "enter 26001\nclick Sale\ngo QO:2\n"
           "enter 20 | CRN4210.4210-R\nexpect UP:1 = 255.0000\ngo QO:2\nenter 2\nexpect UP:1 = 268.0000\n"
           "go QO:2\nenter 20\nexpect GT = 15,300.00\npress Ctrl+Delete\nexpect GT = 10,720.00\n" +
           invoice +
           "enter 26002\nclick Sale\ngo QS:1\nenter 10\ngo QO:2\nenter 50 | CRN4210.4210-R\n"
           "expect UP:2 = 255.0000\ngo QO:2\npress Ctrl+Delete\nexpect GT = 2,550.00\n"),
      "");
}

// 60 bags were sold for 255.00 each less 10 %, and 20 of them come back. Alone they would cost 268.00.
TEST_F(seed_counter, credits_what_the_invoice_has_charged) {
  EXPECT_EQ(
      play(
          "pass Prebuy\npass Calculate a discount | N\npass this season\nopen NV\nenter RUSK\ngo QO:1\n"
          "enter 60 | CRN4210.4210-F\nclick Fees\ngo DS:1\nenter 10\npress F10\nexpect NA empty\nenter RUSK\n"
          "click Details\ngo TO\nenter 1001\nclick Sale\ngo IN:1\nenter CRN4210.4210-F\ngo QO:1\nenter -20\n"
          "expect GT = -4,590.00\n"
          "click Details\ngo TO\npress Delete Enter\nexpect TO empty\nclick Sale\ngo QO:2\nenter -5 | "
          "CRN4210.4210-R\n"
          "expect UP:2 = 268.0000\nclick Details\ngo TO\nenter 1001\nexpect UP:2 = 255.0000\n"
          "pass Abandon | Y\nopen ARMEMO\nclick Details\ngo TO\nenter 1001\nexpect NA = RUSK\n"),
      "");
}

// Three bags for 1,000.00 and 55.00 tax come back one by one: for 333.33 and 18.33, and the last for what is
// left.
TEST_F(seed_counter, credits_for_parts_of_a_line_give_back_all_of_it) {
  const std::string filed = "press F10\nexpect NA empty\n", bag = "go QO:1\nenter -1 | CRN4210.4210-F\n",
                    otto = "enter OTTO\nclick Details\ngo TO\nenter 1001\nclick Sale\n" + bag,
                    rusk = "enter RUSK\nclick Details\ngo TO\nenter 1006\nclick Sale\n" + bag + filed,
                    last = "expect GT = -351.68\n" + filed,
                    recalled = "go NV\nenter 1004\nexpect @ = Select:\n",
                    sold = "\ngo QO:1\nenter 3 | CRN4210.4210-F\ngo AM:1\nenter 1000.00\n";
  EXPECT_EQ(
      play("pass Prebuy\npass has been paid\npass Document is paid | Y\nopen NV\nenter OTTO" + sold +
           "expect GT = 1,055.00\n" + filed + "press F9\nopen ARMEMO\n" + otto + "expect GT = -351.66\n" +
           filed + otto + filed + otto + last + recalled + "go QO:1\nenter -2\ngo QO:1\nenter -1\n" + last +
           recalled + "press F8\nmessage or delete\nanswer V\nexpect @ = Add:\n" + otto + last +
           "press F9\nopen NV\ngo NV\nenter 1001\nexpect PD = 1,055.00\npress F6\n"
           // Less 10 %, each comes back for 300.00.
           "enter RUSK" +
           sold + "click Fees\ngo DS:1\nenter 10\nexpect GT = 900.00\n" + filed + "press F9\nopen ARMEMO\n" +
           rusk + rusk + rusk +
           "press F9\nopen NV\ngo NV\nenter 1006\nexpect PD = 900.00\n"
           "press F9\nopen GL\nenter 4900\nexpect BALANCE empty\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 3 pounds of a mix for 100.00, and 3 bags for 333.33 each less 5 %, which is a line of its own: 50.00.
TEST_F(seed_counter, credits_for_parts_of_a_mix_and_of_a_discount_give_back_all_of_it) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    mix =
                        "enter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo IN:1\nenter PASTMIX\n"
                        "go QO:2\nenter -.5 | ALF301.A26 | -.5 | BRM40.B7\n" +
                        filed,
                    bag =
                        "enter RUSK\nclick Details\ngo TO\nenter 1002\nclick Sale\ngo QO:1\n"
                        "enter -1 | CRN4210.4210-F\n";
  EXPECT_EQ(
      company.play("pass this season\npass Prebuy\nopen NV\nenter LINDEN\ngo IN:1\nenter PASTMIX\ngo QO:2\n"
                   "enter 1.5 | ALF301.A26 | 1.5 | BRM40.B7\ngo AM:1\nenter 100.00\n" +
                   filed +
                   "enter RUSK\ngo QO:1\nenter 3 | CRN4210.4210-F\nmessage Calculate a discount\nanswer Y\n"
                   "press Enter\npress Escape\ngo UP:1\nenter 333.33\nexpect AM:2 = -50.00\n" +
                   filed + "press F9\nopen ARMEMO\n" + mix + mix + mix + bag + "expect AM:2 = 16.67\n" +
                   filed + bag + filed + bag + "expect AM:2 = 16.66\n" + filed +
                   "press F9\nopen NV\ngo NV\nenter 1001\n"
                   "expect PD = 100.00\ngo NV\nenter 1002\nexpect GT = 949.99\nexpect PD = 949.99\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 72 pounds for 414.00 less 13.79. The halves come back for 207.00 less 6.89, and less 6.90.
TEST_F(seed_counter, credits_for_parts_of_a_mix_give_back_the_whole_of_its_discount) {
  const std::string half =
      "enter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo IN:1\nenter PASTMIX\n"
      "go QO:2\nenter -6 | SWG5.S1 | -30 | BRM40.B7\nexpect GT = -200.1";
  EXPECT_EQ(
      play("open NV\nenter LINDEN\ngo IN:1\nenter PASTMIX\ngo QO:2\nenter 12 | SWG5.S1 | 60 | BRM40.B7\n"
           "go UP:1\nenter 5.75\nclick Fees\ngo DS:1\nenter 3.33\nexpect GT = 400.21\npress F10\n"
           "expect NA empty\npress F9\nopen ARMEMO\n" +
           half + "1\npress F10\nexpect NA empty\n" + half +
           "0\npress F10\nexpect NA empty\npress F9\nopen GL\nenter 4900\nexpect BALANCE empty\n"),
      "");
}

// 1,055.00 there are 791.25 in the books; converted one by one, the three credits would be 791.27.
TEST_F(seed_counter, credits_in_another_currency_leave_nothing_in_the_books) {
  const std::string filed = "press F10\nexpect NA empty\n", otto = "go FX\nenter CAD\ngo NA\nenter OTTO\n",
                    bag =
                        "click Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter -1 | CRN4210.4210-F\n" +
                        filed;
  EXPECT_EQ(play("pass Prebuy\npass has been paid\nopen NV\n" + otto +
                 "go QO:1\nenter 3 | CRN4210.4210-F\ngo AM:1\nenter 1000.00\nexpect GT = 1,055.00\n" + filed +
                 "press F9\nopen ARMEMO\n" + otto + bag + otto + bag + otto + bag +
                 "press F9\nopen NV\ngo NV\nenter 1001\nexpect PD = 1,055.00\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Otto paid no tax on the clover and the freight, 7 % VAT on the beans, and no tax at all on the second
// invoice.
TEST_F(seed_counter, gives_back_the_tax_that_was_charged) {
  const std::string filed = "press F10\nexpect NA empty\n", soy = "go QO:1\nenter 18 | SOY24.24-01\n",
                    back = "go QO:1\nenter -18 | SOY24.24-01\n", named = "click Details\ngo TO\nenter ",
                    freight = "go DE:3\nenter Freight\ngo UP:3\nenter 20\n";
  EXPECT_EQ(
      play("pass Calculate a discount | N\nopen NV\nenter OTTO\n" + soy +
           "go QO:2\nenter 10 | CLV12.C3\ngo TA:2\nenter N\n" + freight +
           "go TA:3\nenter N\nclick Fees\ngo VR:1\nenter 7\n" + filed + "enter OTTO\n" + soy +
           "go TM\nenter 0\n" + filed + "press F9\nopen ARMEMO\nenter OTTO\n" + named + "1001\nclick Sale\n" +
           "go IN:1\nenter SOY24.24-01\ngo QO:1\nenter -18\ngo QO:2\nenter -10 | CLV12.C3\nexpect TA:2 = "
           "N\ngo QO:3\nenter -1\n" +
           freight + "expect TA:3 = N\nclick Fees\nexpect VX:1 = Y\nexpect VR:1 = 7.0000\n" + filed +
           "enter OTTO\n" + back + named + "1002\n" + filed + "press F9\nopen GL\nenter 2100\n" +
           "expect BALANCE empty\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Rusk isn't taxed, and Otto is.
TEST_F(seed_counter, charges_no_tax_again_that_was_filed_and_emptied_when_the_customer_is_put_right) {
  EXPECT_EQ(
      play("pass has been paid\npass Prebuy\nopen NV\nenter RUSK\ngo QO:1\nenter 50 | ALF301.A27\ngo TA:1\n"
           "enter Y\npress F10\nexpect @ = Add:\npress F2\nexpect TA:1 = Y\ngo TA:1\n"
           "press Ctrl+A Delete Enter\ngo NA\nenter OTTO\nexpect TA:1 = Y\ngo NA\nenter RUSK\n"
           "expect TA:1 = N"),
      "");
}

// 15.80 of what was sold come back, with 5.5 % tax or without.
TEST_F(seed_counter, gives_tax_back_as_the_line_is_marked_when_a_filed_memo_is_put_right) {
  const std::string filed = "press F10\nexpect @ = Add:\n", again = "go NV\nenter 1002\nexpect @ = Select:\n";
  EXPECT_EQ(
      play("pass has been paid\nopen NV\nenter LINDEN\ngo QO:1\nenter 50 | ALF301.A27\n" + filed +
           "press F9\nopen ARMEMO\nenter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n"
           "enter -5 | ALF301.A27\ngo TA:1\nenter N\n" +
           filed + again + "go TA:1\nenter Y\nexpect TM = -0.87\n" + filed + again +
           "go TA:1\nenter N\nexpect TM = 0.00\n"),
      "");
}

// 300.00 of seed: the tax may be above the highest rate, or below the value added tax of 21.00. Linden is
// exempt.
TEST_F(seed_counter, gives_back_a_typed_tax_part_by_part) {
  const std::string filed = "press F10\nexpect NA empty\n", seed = " | ALF301.A26\n";
  const auto sell_and_return = [&](const std::string& number, const std::string& customer,
                                   const std::string& vat, const std::string& tax, const std::string& part) {
    const std::string memo =
        "enter " + customer + "\nclick Details\ngo TO\nenter " + number + "\nclick Sale\ngo QO:1\nenter ";
    return "open NV\nenter " + customer + "\ngo QO:1\nenter 10" + seed + "go UP:1\nenter 30\n" + vat +
           "go TM\nenter " + tax + "\nexpect at TG\n" + filed + "press F9\nopen ARMEMO\n" + memo + "-3" +
           seed + "expect TM = -" + part + "\n" + filed + memo + "-7" + seed + filed +
           "press F9\nopen GL\nenter 2100\nexpect BALANCE empty\npress F9\n";
  };
  EXPECT_EQ(play(sell_and_return("1001", "OTTO", "", "12", "3.60") +
                 sell_and_return("1004", "OTTO", "", "240", "72.00") +
                 sell_and_return("1007", "LINDEN", "", "12", "3.60") +
                 sell_and_return("1010", "OTTO", "click Fees\ngo VR:1\nenter 7\nclick Sale\n", "10", "3.00")),
            "");
  EXPECT_EQ(company.check(), "");
}

// The customer was told 10.00, not the 21.00 of the rate.
TEST_F(seed_counter, gives_back_a_typed_tax_in_a_foreign_currency) {
  const std::string filed = "press F10\nexpect NA empty\npress F9\n",
                    head = "go FX\nenter CAD\ngo NA\nenter OTTO\n",
                    memo = "open ARMEMO\n" + head +
                           "click Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter ";
  EXPECT_EQ(
      play("open NV\n" + head +
           "go QO:1\nenter 10 | ALF301.A26\ngo UP:1\nenter 30\nclick Fees\ngo VR:1\n"
           "enter 7\nclick Sale\ngo TM\nenter 10\n" +
           filed + memo + "-3 | ALF301.A26\nexpect TM = -3.00\n" + filed + memo +
           "-7 | ALF301.A26\nexpect TM = -7.00\n" + filed + "open GL\nenter 2100\nexpect BALANCE empty\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// By its rate, 24.36 have 1.71 of VAT. 10.15 and 14.21, which come back, have 1.70.
TEST_F(seed_counter, gives_back_the_last_cent_of_the_vat) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    memo = "enter OTTO\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter ";
  EXPECT_EQ(play("pass Calculate a discount | N\nopen NV\nenter OTTO\ngo QO:1\nenter 12 | CLV12.C3\n"
                 "go UP:1\nenter 2.03\nclick Fees\ngo VR:1\nenter 7\n" +
                 filed + "press F9\nopen ARMEMO\n" + memo + "-5 | CLV12.C3\n" + filed + memo +
                 "-7 | CLV12.C3\n" + filed + "press F9\nopen GL\nenter 2100\nexpect BALANCE empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// There the customer is told both taxes together, and the books have them apart.
TEST_F(seed_counter, gives_back_the_last_cent_of_both_taxes_in_another_currency) {
  const std::string filed = "press F10\nexpect NA empty\n", otto = "go FX\nenter CAD\ngo NA\nenter OTTO\n",
                    memo = otto + "click Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter ";
  EXPECT_EQ(
      play("pass Calculate a discount | N\npass below cost\nopen NV\n" + otto +
           "go QO:1\nenter 12 | CLV12.C3\ngo UP:1\nenter 2.03\ngo QO:2\nenter 12 | SOY24.24-01\n"
           "go UP:2\nenter 3.07\nclick Fees\ngo VR:1\nenter 7\n" +
           filed + "press F9\nopen ARMEMO\n" + memo + "-5 | CLV12.C3\ngo QO:2\nenter -5 | SOY24.24-01\n" +
           filed + memo + "-7 | CLV12.C3\ngo QO:2\nenter -7 | SOY24.24-01\n" + filed +
           "press F9\nopen GL\nenter 2100\nexpect BALANCE empty\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Otto paid tax on five bags of the corn, and not on the other eight.
TEST_F(seed_counter, gives_back_the_tax_of_those_lines_that_had_what_comes_back) {
  const std::string memo = "press F9\nopen ARMEMO\n";
  EXPECT_EQ(play("pass Calculate a discount | N\npass has been paid\nopen NV\nenter OTTO\ngo QO:1\n"
                 "enter 5 | CRN4210.4210-F\ngo QO:2\nenter 8 | CRN4210.4210-F\ngo TA:2\nenter N\npress F10\n"
                 "expect NA empty\n" +
                 memo +
                 "enter OTTO\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo IN:1\nenter CRN4210.4210-F\n"
                 "go QO:1\nenter -8\nexpect TA:1 = N\ngo QO:1\nenter -13\npress F10\n"
                 "message Of the 13 on line 1, 8 had another tax\nanswer N\ngo QO:1\nenter -5\n"
                 "expect TA:1 = Y\npress F10\nexpect NA empty\n" +
                 memo +
                 "go NV\nenter 1002\ngo QO:1\nenter -8\nexpect TA:1 = N\ngo QO:2\nenter -5 | CRN4210.4210-F\n"
                 "expect TA:2 = Y\npress F10\nexpect @ = Add:\npress F9\nopen GL\nenter 2100\n"
                 "expect BALANCE empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Five bags of the corn had 7 % VAT, the other eight 4 %.
TEST_F(seed_counter, gives_back_the_vat_of_those_lines_that_had_what_comes_back) {
  EXPECT_EQ(play("pass Calculate a discount | N\nopen NV\nenter OTTO\ngo QO:1\nenter 5 | CRN4210.4210-F\n"
                 "go QO:2\nenter 8 | CRN4210.4210-F\nclick Fees\ngo VR:1\nenter 7\ngo VR:2\nenter 4\n"
                 "press F10\nexpect NA empty\npress F9\nopen ARMEMO\nenter OTTO\nclick Details\ngo TO\n"
                 "enter 1001\nclick Sale\ngo QO:1\nenter -8 | CRN4210.4210-F\ngo QO:1\nenter -5\n"
                 "click Fees\nexpect VR:1 = 7.0000\nclick Sale\ngo QO:1\nenter -13\npress F10\n"
                 "message Of the 13 on line 1, 8 had another tax\nanswer N\ngo QO:1\nenter -8\n"
                 "click Fees\nexpect VR:1 = 4.0000\ngo VR:1\nenter 3\nclick Sale\ngo QO:1\nenter -5\n"
                 "click Fees\nexpect VR:1 = 3.0000\n"),
            "");
}

// 32 pounds were sold for 5.00, and 52 in a mix for 3.58.
TEST_F(seed_counter, gives_back_for_seed_of_a_mix_what_it_was_charged_there) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 32 | BRM40.B7\ngo UP:1\nenter 5\ngo IN:2\n"
                 "enter PASTMIX\ngo QO:3\nenter 41 | ALF301.A27 | 52 | BRM40.B7\npress F10\n"
                 "expect NA empty\npress F9\nopen ARMEMO\nenter LINDEN\nclick Details\ngo TO\nenter 1001\n"
                 "click Sale\ngo IN:1\nenter PASTMIX\ngo QO:2\nenter -1 | ALF301.A27 | -10 | BRM40.B7\n"
                 "expect UP:3 = 3.5800\ngo QO:4\npress Enter\ngo DE:4\nenter Brome alone\ngo QO:5\n"
                 "enter -32 | BRM40.B7\nexpect UP:5 = 5.0000\n"),
            "");
}

// 3 for 30.00 and 2 for 20.00. One is back, and then 3, of both lines: when the first memo was to say 2, one
// of each is left.
TEST_F(seed_counter, gives_back_what_is_left_of_several_lines_when_an_earlier_memo_is_corrected) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    memo = "enter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter ";
  EXPECT_EQ(play("pass has been paid\nopen NV\nenter LINDEN\ngo QO:1\nenter 3 | WHT88.W2 | 2 | WHT88.W2\ngo "
                 "UP:1\nenter 30\ngo UP:2\n"
                 "enter 20\n" +
                 filed + "press F9\nopen ARMEMO\n" + memo + "-1 | WHT88.W2\n" + filed + memo +
                 "-3 | WHT88.W2\nexpect AM:1 = -80.00\n" + filed +
                 "go NV\nenter 1002\ngo QO:1\nenter -2\nexpect AM:1 = -50.00\n"),
            "");
}

// The invoice that was named first has sold the brome alone, for 29.97 less a discount.
TEST_F(seed_counter, credits_a_mix_for_what_the_right_invoice_charged) {
  const std::string filed = "press F10\nexpect NA empty\n", named = "click Details\ngo TO\nenter ";
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 36 | BRM40.B7\ngo UP:1\nenter 29.97\nclick Fees\n"
                 "go DS:1\nenter 12.35\n" +
                 filed + "enter LINDEN\ngo IN:1\nenter PASTMIX\ngo QO:2\n" +
                 "enter 25 | ALF301.A27 | 15 | BRM40.B7\n" + filed + "press F9\nopen ARMEMO\nenter LINDEN\n" +
                 named + "1001\nclick Sale\ngo IN:1\n" +
                 "enter PASTMIX\ngo QO:2\nenter -25 | ALF301.A27 | -15 | BRM40.B7\n" + named +
                 "1002\nclick Sale\nexpect AM:1 = -132.70\n"),
            "");
}

// 750.02 less 92.63 there. One by one, the three credits would be 750.03 less 92.64.
TEST_F(seed_counter, credits_in_another_currency_leave_no_cent_between_sales_and_discounts) {
  const std::string otto = "go FX\nenter CAD\ngo NA\nenter OTTO\n",
                    bag = otto +
                          "click Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n"
                          "enter -1 | CRN4210.4210-F\npress F10\nexpect NA empty\n";
  EXPECT_EQ(
      play("pass Prebuy\npass has been paid\nopen NV\n" + otto +
           "go QO:1\nenter 3 | CRN4210.4210-F\ngo AM:1\nenter 1000.03\nclick Fees\ngo DS:1\n"
           "enter 12.35\npress F10\nexpect NA empty\npress F9\nopen ARMEMO\n" +
           bag + bag + bag + "go NV\nenter 1004\ngo PR\nenter X\npress F10\nexpect NA empty\npress F9\n" +
           "open GL\nenter 4900\nexpect BALANCE empty\npress F6\nenter 4030\nexpect BALANCE empty\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// The last 2 of 9 pounds bring the cent that is left of their discount, and keep it when the first memo is
// voided and comes back.
TEST_F(seed_counter, credits_in_another_currency_keep_the_discount_that_they_gave_back) {
  const std::string rusk = "go FX\nenter CAD\ngo NA\nenter RUSK\n",
                    memo = rusk + "click Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter ",
                    filed = "press F10\nexpect NA empty\n",
                    undo = "go NV\nenter 1002\nexpect @ = Select:\npress F8\nmessage or delete\nanswer ";
  EXPECT_EQ(play("pass Prebuy\npass has been paid\npass Document is paid | Y\nopen NV\n" + rusk +
                 "go QO:1\nenter 9 | ALF301.A27\ngo UP:1\nenter 156.64\nclick Fees\ngo DS:1\nenter 5\n" +
                 filed + "press F9\nopen ARMEMO\n" + memo + "-7 | ALF301.A27\n" + filed + memo +
                 "-1 | ALF301.A27 | -1 | ALF301.A27\n" + filed + undo + "V\nexpect @ = Add:\n" + undo +
                 "U\nexpect @ = Add:\npress F9\nopen GL\nenter 4900\nexpect BALANCE empty\n"),
            "");
}

// Bags of one invoice were 200.00, of the other 220.00 less 5 %. Without any invoice they are 241.00.
TEST_F(seed_counter, credits_what_the_right_invoice_has_charged_when_another_was_named_first) {
  const std::string sold = "enter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\ngo UP:1\n",
                    filed = "press F10\nexpect NA empty\n", named = "click Details\ngo TO\nenter ";
  EXPECT_EQ(
      play("pass has been paid\nopen NV\n" + sold + "enter 200\n" + filed + sold +
           "enter 220\nclick Fees\ngo DS:1\nenter 5\n" + filed + "press F9\nopen ARMEMO\nenter LINDEN\n" +
           named + "1001\nclick Sale\ngo QO:1\nenter -2 | CRN4210.4210-F\nexpect GT = -400.00\n" + named +
           "1002\nexpect GT = -418.00\ngo TO\npress Delete Enter\nexpect GT = -482.00\n" + named +
           "1001\nexpect GT = -400.00\n"),
      "");
}

// 10 bags were sold with 5 % off, and 20 with 10 %. What was typed on the memo stays.
TEST_F(seed_counter, credits_the_discount_of_the_line_that_comes_back) {
  EXPECT_EQ(
      play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F | 20 | CRN4210.4210-F\n"
           "click Fees\ngo DS:1\nenter 5\ngo DS:2\nenter 10\npress F10\nexpect NA empty\nopen ARMEMO\n"
           "enter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n"
           "enter -10 | CRN4210.4210-F\nexpect GT = -2,289.50\ngo QO:1\nenter -20\nexpect GT = -4,338.00\n"
           "click Fees\ngo DS:1\nenter 20\nclick Sale\ngo QO:1\nenter -10\nexpect GT = -1,928.00\n"),
      "");
}

// 30 bags of one lot were sold on two lines: 10 for 268.00 less 5 %, and 20 for 200.00. Each comes back for
// its own price, and more than one of them has for what both have charged.
TEST_F(seed_counter, credits_each_line_of_a_lot_with_its_own_price) {
  const std::string memo = "enter RUSK\nclick Details\ngo TO\nenter 1001\nclick Sale\n";
  EXPECT_EQ(company.play("pass this season\npass Prebuy\nopen NV\nenter RUSK\ngo QO:1\n"
                         "enter 10 | CRN4210.4210-F\nmessage Calculate a discount\nanswer Y\npress Enter\n"
                         "press Escape\ngo QO:3\nenter 20 | CRN4210.4210-F\nmessage Calculate a discount\n"
                         "answer N\ngo UP:3\nenter 200\ngo UP:1\nenter 268\nexpect GT = 6,546.00\npress F10\n"
                         "expect NA empty\n" +
                         memo +
                         "go QO:1\nenter -20 | CRN4210.4210-F\nexpect GT = -4,000.00\ngo IN:2\n"
                         "enter CRN4210.4210-F\ngo QO:2\nenter -10\nexpect AM:3 = 134.00\n"
                         "expect GT = -6,546.00\npress F6\n" +
                         memo +
                         "go QO:1\nenter -30 | CRN4210.4210-F\nexpect GT = -6,546.00\ngo QO:1\nenter -10\n"
                         "expect GT = -2,546.00\ngo QO:1\nenter -20\nexpect GT = -4,000.00\n"),
            "");
}

// 35 pounds were sold with 10 % off, and 21 for the full price. Once 28 come back on the first line, 8 more
// can only be of the second.
TEST_F(seed_counter, credits_follow_what_is_left_when_a_line_above_is_mended) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 35 | SWG5.S1 | 21 | SWG5.S1\nclick Fees\ngo DS:1\n"
                 "enter 10\npress F10\nexpect NA empty\npress F9\nopen ARMEMO\nenter LINDEN\nclick Details\n"
                 "go TO\nenter 1001\nclick Sale\ngo QO:1\nenter -1 | SWG5.S1 | -8 | SWG5.S1\n"
                 "expect GT = -78.97\ngo QO:1\nenter -28\nexpect GT = -323.70\n"),
            "");
}

// 10 bags were sold with 5 % off, and 20 with 10 %. Whoever brings 25 of them back on one line, and then the
// last 5, leaves nothing in the account of discounts.
TEST_F(seed_counter, credits_for_several_lines_give_back_the_discounts_of_each) {
  const std::string memo = "enter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter -";
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F | 20 | CRN4210.4210-F\n"
                 "click Fees\ngo DS:1\nenter 5\ngo DS:2\nenter 10\npress F10\nexpect NA empty\npress F9\n"
                 "open ARMEMO\n" +
                 memo + "25 | CRN4210.4210-F\nexpect GT = -5,543.00\npress F10\nexpect NA empty\n" + memo +
                 "5 | CRN4210.4210-F\nexpect GT = -1,084.50\npress F10\nexpect NA empty\npress F9\n"
                 "open GL\nenter 4900\nexpect BALANCE empty\npress F6\nenter 4030\nexpect BALANCE empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// The last 7 had none, but the conversion of the others has left a cent among the discounts.
TEST_F(seed_counter, credits_in_another_currency_leave_no_cent_among_the_discounts) {
  const std::string linden = "enter LINDEN\ngo FX\nenter CAD\n", filed = "press F10\nexpect NA empty\n",
                    memo = linden + "click Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter -",
                    corn = " | CRN4210.4210-F\n";
  EXPECT_EQ(play("pass has been paid\npass below cost\nopen NV\n" + linden + "go QO:1\nenter 10" + corn +
                 "go UP:1\nenter 73.11\ngo QO:2\nenter 3" + corn + "go QO:3\nenter 7" + corn +
                 "go UP:3\nenter 142.11\nclick Fees\ngo DS:1\nenter 10\ngo DS:2\nenter 33.33\n" + filed +
                 "press F9\nopen ARMEMO\n" + memo + "13" + corn + filed + memo + "7" + corn + filed +
                 "press F9\nopen GL\nenter 4900\nexpect BALANCE empty\npress F6\nenter 4010\n"
                 "expect BALANCE empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Likewise where the first 10 had a line for early payment below them: 3 of these come back with the others.
TEST_F(seed_counter, credits_for_several_lines_give_back_the_discount_lines_of_each) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    memo = "enter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter -",
                    corn = " | CRN4210.4210-F\n", question = "message Calculate a discount\nanswer ";
  EXPECT_EQ(company.play("pass this season\npass has been paid\nopen NV\nenter LINDEN\ngo QO:1\nenter 10" +
                         corn + question + "Y\npress Enter\npress Escape\ngo QO:3\nenter 20" + corn +
                         question + "N\nclick Fees\ngo DS:3\nenter 7.5\nexpect GT = 6,748.00\n" + filed +
                         "press F9\npass Calculate a discount | N\nopen ARMEMO\n" + memo + "7" + corn +
                         "expect GT = -1,602.65\n" + filed + memo + "23" + corn +
                         "expect AM:2 = 36.15\nexpect GT = -5,145.35\n" + filed +
                         "press F9\nopen GL\nenter 4900\nexpect BALANCE empty\npress F6\nenter 4010\n"
                         "expect BALANCE empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Neither in another currency, also when the first memo is corrected, or voided for a while.
TEST_F(seed_counter, credits_for_several_lines_in_another_currency_give_back_the_discounts_of_each) {
  const std::string linden = "enter LINDEN\ngo FX\nenter CAD\n", filed = "press F10\nexpect NA empty\n",
                    memo = linden + "click Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter -",
                    first = "go NV\nenter 1002\nexpect @ = Select:\n",
                    undo = first + "press F8\nmessage or delete\nanswer ";
  EXPECT_EQ(play("pass has been paid\npass Document is paid | Y\nopen NV\n" + linden +
                 "go QO:1\nenter 10 | CRN4210.4210-F | 20 | CRN4210.4210-F\n"
                 "click Fees\ngo DS:1\nenter 5\ngo DS:2\nenter 33.33\n" +
                 filed + "press F9\nopen ARMEMO\n" + memo + "25 | CRN4210.4210-F\n" + filed + memo +
                 "5 | CRN4210.4210-F\n" + filed + first + "go PR\nenter PO-1\n" + filed + undo +
                 "V\nexpect @ = Add:\n" + undo +
                 "U\nexpect @ = Add:\npress F9\nopen GL\nenter 4900\nexpect BALANCE empty\npress F6\n"
                 "enter 4010\nexpect BALANCE empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 10 pounds for 5.00 and 20 for 3.00. When 2 of the first and 9 of the others have come back, 8 are the rest
// of the first.
TEST_F(seed_counter, credits_know_on_which_line_others_have_been_sold) {
  const auto memo = [](const char* pounds, const char* credit) {
    return "enter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter -" +
           std::string(pounds) + " | CLV12.C3\nexpect GT = -" + credit + "\npress F10\nexpect NA empty\n";
  };
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | CLV12.C3 | 20 | CLV12.C3\ngo UP:1\nenter 5\n"
                 "go UP:2\nenter 3\nexpect GT = 110.00\npress F10\nexpect NA empty\npress F9\nopen ARMEMO\n" +
                 memo("2", "10.00") + memo("9", "27.00") + memo("8", "40.00")),
            "");
}

// 59 pounds of the mix were sold for 8.50 each less 10 %; its components would cost 210.12.
TEST_F(seed_counter, credits_a_mix_with_the_price_that_was_typed_for_it) {
  const std::string mix = "go QO:2\nenter -11 | ALF301.A26 | -48 | BRM40.B7\n",
                    named = "click Details\ngo TO\nenter 1001\n";
  EXPECT_EQ(play("pass Abandon | Y\nopen NV\nenter LINDEN\ngo IN:1\nenter PASTMIX\ngo QO:2\n"
                 "enter 11 | ALF301.A26 | 48 | BRM40.B7\ngo UP:1\nenter 8.50\nclick Fees\ngo DS:1\nenter "
                 "10\npress F10\nexpect NA empty\n"
                 "enter LINDEN\n" +
                 named + "click Sale\ngo IN:1\nenter PASTMIX\n" + mix +
                 "expect GT = -451.35\npress F6\nenter LINDEN\ngo IN:1\nenter PASTMIX\n" + mix +
                 "expect GT = -210.12\n" + named + "expect GT = -451.35\n"),
            "");
}

// 60 bags that come back are worth 255.00 each, also where only some have come yet; 10 are worth 268.00,
// whatever was typed there first.
TEST_F(seed_counter, takes_seed_back_for_what_it_is_sold_for) {
  EXPECT_EQ(play("pass ORGANIC\nopen NV\nenter PINE\ngo QO:1\nenter 60 | CRN4210.4210-F\n"
                 "expect UP:1 = 255.0000\ngo QO:1\nenter -10\nexpect GT = -2,680.00\ngo QO:2\nenter -60 | "
                 "CRN4210.4210-R\ngo QS:2\nenter -5\nexpect GT = -3,825.00\n"),
            "");
}

// The rate is that of the place, not what the rounded tax would tell, also when the cursor stands on the tax.
TEST_F(seed_counter, keeps_the_tax_rate_when_an_invoice_is_filed_again) {
  EXPECT_EQ(
      play("open NV\nenter OTTO\ngo QO:1\nenter 1 | CLV12.C3\nexpect TM = 0.16\npress F10\nexpect NA empty\n"
           "go NV\nenter 1001\nexpect @ = Select:\ngo DE:1\nenter Clover\ngo TM\npress F10\nexpect NA empty\n"
           "go NV\nenter 1001\nexpect @ = Select:\nexpect XR = 5.5000\n"),
      "");
}

// 3,000 pounds of alfalfa cost 3.62 each, also those in a mix: 100 of them, with 50 of bromegrass at 3.84.
TEST_F(seed_counter, prices_a_mix_by_what_its_components_cost_now) {
  EXPECT_EQ(
      play("pass ORGANIC\nopen NV\nenter PINE\ngo QO:1\nenter 10 | ALF301.A26\ngo IN:2\nenter PASTMIX\n"
           "go QO:3\nenter 100 | ALF301.A26 | 50 | BRM40.B7\nexpect AM:2 = 571.00\ngo QO:1\nenter 3000\n"
           "expect AM:2 = 554.00\nexpect GT = 11,414.00\n"),
      "");
}

// Linden has 10 % and his own trait agreement, Rusk pays no tax. Neither is left to whoever comes after one
// who was refused: Otto pays 2,410.00 for 10 bags, and 5.5 % tax.
TEST_F(seed_counter, leaves_nothing_of_a_former_customer_on_the_lines) {
  const std::string refused = "go NA\nenter BRIGHT\nexpect NA empty\n", otto = "go NA\nenter OTTO\nexpect ";
  EXPECT_EQ(
      play("pass hold on all | N\npass Abandon | Y\npass Prebuy\nopen AR\nenter LINDEN\nclick Account\n"
           "go DISCOUNT\nenter 10\npress F10\nexpect CODE empty\npress F9\nopen NV\nenter LINDEN\n"
           "go QO:1\nenter 10 | CRN4210.4210-F\nexpect SU = 2,169.00\n" +
           refused + otto + "SU = 2,410.00\nexpect ZO:1 empty\npress F9\nopen KO\nenter LINDEN\ngo OQ:1\n" +
           "enter 10 | CRN4210.4210-F\nexpect GT = 2,169.00\n" + refused + otto +
           "GT = 2,542.55\npress F9\nopen KO\nenter RUSK\ngo OQ:1\nenter 10 | CRN4210.4210-F\n" + refused +
           otto + "WG = 132.55\n"),
      "");
}

// 10 pounds of alfalfa for 37.90 and 5 of bromegrass for 19.20, less 10 %, whether the mix or its components
// are typed first, or the customer is named last.
TEST_F(seed_counter, gives_a_discount_on_a_mix_once) {
  const std::string parts = "10 | ALF301.A26 | 5 | BRM40.B7\n", again = "press F9\nopen ";
  EXPECT_EQ(play("pass prohibited\npass ORGANIC\npass Abandon | Y\nopen AR\nenter PINE\nclick Account\ngo "
                 "DISCOUNT\nenter 10\n"
                 "press F10\nexpect CODE empty\n" +
                 again + "NV\nenter PINE\ngo QO:1\nenter 15 | PASTMIX\ngo QO:2\nenter " + parts +
                 "expect GT = 51.39\n" + again + "NV\ngo IN:1\nenter PASTMIX\ngo QO:2\nenter " + parts +
                 "go NA\nenter PINE\nexpect GT = 51.39\ngo QO:2\nenter 11\ngo QO:2\nenter 10\n"
                 "expect GT = 51.39\n" +
                 again + "KO\ngo IN:1\nenter PASTMIX\ngo OQ:2\nenter " + parts +
                 "go NA\nenter PINE\nexpect GT = 51.39\n"),
            "");
}

// 4.079 pounds of pure live seed are 9.2705 of a lot with 44 % of it.
TEST_F(seed_counter, weighs_a_mix_by_what_its_components_contain) {
  EXPECT_EQ(play("pass ORGANIC\nopen KO\nenter PINE\ngo IN:1\nenter PASTMIX\ngo OQ:2\n"
                 "enter 10 | ALF301.A26 | 5 | BRM40.B7\nclick Seed\ngo PL:3\nexpect OQ:1 = 15\ngo PU:3\n"
                 "enter 50\nexpect OQ:1 = 19.2705\n"),
            "");
}

// Corn is sold in bags, too: those that were typed were 10 pounds of alfalfa for 34.50.
TEST_F(seed_counter, sells_bags_when_their_variety_was_mistyped) {
  EXPECT_EQ(
      play("pass Prebuy\npass this season\npass Calculate a discount | N\nopen KO\nenter RUSK\ngo "
           "OQ:1\nenter 10\n"
           "go UM:1\nenter U\ngo IN:1\nenter CRN4210.4210-F\ngo IN:1\nenter ALF301.A26\nexpect UM:1 = U\n"
           "expect GT = 1,725.00\ngo OQ:2\nenter 5 | CRN4210.4210-F\ngo IN:2\nenter ALF301.A26\n"
           "expect UM:2 = L\n"),
      "");
}

// 19 pounds of corn were filed as alfalfa: as corn they became bags, for 4,579.00.
TEST_F(seed_counter, sells_pounds_when_a_filed_variety_was_mistyped) {
  EXPECT_EQ(
      play("pass Prebuy\npass altered this record | Y\npass Calculate a discount | N\nopen NV\nenter LINDEN\n"
           "go QO:1\nenter 19 | ALF301.A26\ngo UM:1\nenter L\npress F10\nexpect NA empty\ngo NV\nenter "
           "1001\ngo IN:1\nenter CRN4210.4210-F\nexpect UM:1 = L\nexpect GT = 90.44\n"),
      "");
}

// The wrong order has other corn, and both count bags.
TEST_F(seed_counter, ships_what_was_typed_when_its_order_was_mistyped) {
  const std::string filed = "press F10\nexpect NA empty\n";
  EXPECT_EQ(
      play("pass Prebuy\npass this season\npass Calculate a discount | N\nopen KO\nenter LINDEN\ngo OQ:1\n"
           "enter 40 | CRN4210.4210-F\ngo OQ:2\nenter 40 | CRN4210.4210-R\n" +
           filed + "enter LINDEN\ngo OQ:1\nenter 40 | CRN4210.4210-F\n" + filed +
           "press F9\nopen NV\nenter LINDEN\ngo QO:1\nenter 8 | CRN4210.4210-R\nclick Shipping\ngo KO:1\n"
           "enter 26001\ngo UM:1\nenter L\ngo KO:1\nenter 26002\ngo KO:1\nenter 26001\n"
           "expect IN:1 = CRN4210.4210-R\nexpect UM:1 = L\nexpect QO:1 = 8\n"),
      "");
}

// 10 bags of 25 pounds at 100.00, agreed though the list has 86.25. Another variety brought its own bags, and
// its price.
TEST_F(seed_counter, charges_what_was_ordered_though_the_variety_was_mistyped) {
  EXPECT_EQ(
      play(
          "pass Prebuy\npass this season\npass Calculate a discount | N\nopen KO\nenter RUSK\ngo OQ:1\nenter "
          "10 | ALF301\ngo UM:1\nenter U\ngo PA:1\nenter 25LB BAG\n"
          "go UP:1\nenter 100.00\npress F10\nexpect NA empty\npress F9\nopen NV\nenter RUSK\nclick Shipping\n"
          "go KO:1\nenter 26001\nexpect GT = 1,000.00\ngo IN:1\nenter CLV12.C3\ngo IN:1\n"
          "enter ALF301.A26\nexpect UM:1 = U\nexpect PK:1 = 25LB BAG\nexpect GT = 1,000.00\n"
          "go QS:1\nenter 4\ngo IN:1\nenter CLV12.C3\ngo IN:1\nenter ALF301.A26\nexpect GT = 400.00\n"),
      "");
}

// A mix that was agreed at 9.00, though its components cost 3.23; and one that costs what they do.
TEST_F(seed_counter, prices_a_mix_again_that_was_mistyped) {
  const std::string
      mix = "enter LINDEN\ngo IN:1\nenter PASTMIX\ngo OQ:2\nenter 300 | ALF301.A26 | 200 | CLV12.C3\n",
      mistyped = "go IN:1\nenter CLV12.C3\ngo IN:1\nenter PASTMIX\n";
  EXPECT_EQ(play("pass ORGANIC\npass Prebuy\npass this season\nopen KO\n" + mix + mistyped +
                 "expect GT = 1,614.00\ngo UP:1\nenter 9.00\npress F10\nexpect NA empty\npress F9\nopen NV\n"
                 "enter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\n" +
                 mistyped + "expect GT = 4,500.00\n"),
            "");
}

// Of the large line, 3,000.00 and 3,000.01 are the same share with the decimals that a rate has.
TEST_F(seed_counter, keeps_the_value_added_tax_that_was_typed) {
  EXPECT_EQ(
      play("pass Prebuy\npass Calculate a discount | N\nopen NV\nenter RUSK\ngo QO:1\n"
           "enter 10 | SOY24.24-01\ngo QO:2\nenter 10000 | ALF301.A27\nclick Fees\ngo VT:1\nenter 62.50\n"
           "go VT:2\nenter 3000.01\nexpect TM = 3,062.51\nclick Sale\ngo QO:1\nenter 20\n"
           "expect TM = 3,125.01\npress F10\nexpect NA empty\ngo NV\nenter 1001\ngo DE:1\nenter BEANS\n"
           "expect TM = 3,125.01\nclick Fees\ngo VT:1\nenter 0\nexpect TM = 3,000.01\n"),
      "");
}

TEST_F(seed_counter, gives_the_value_added_tax_of_a_mix_back) {
  const std::string mix = "go IN:1\nenter PASTMIX\ngo QO:2\nenter ";
  EXPECT_EQ(
      play("pass ORGANIC\npass Prebuy\nopen NV\nenter LINDEN\n" + mix +
           "300 | ALF301.A26 | 200 | CLV12.C3\nclick Fees\ngo VT:1\nenter 161.45\nexpect GT = 1,775.45\n"
           "press F10\nexpect NA empty\nenter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\n" +
           mix + "-300 | ALF301.A26 | -200 | CLV12.C3\nexpect GT = -1,775.45\n"),
      "");
}

// Ten totes of 2000 pounds cost as much as ten pounds.
TEST_F(seed_counter, tells_who_counts_packages_without_a_size) {
  EXPECT_EQ(play("pass Prebuy\nopen NV\nenter RUSK\ngo QO:1\nenter 10 | ALF301.A25\ngo UM:1\nenter U\n"
                 "message each unit counts as 1 Lb\nanswer\nclick Shipping\ngo PK:1\nenter TOTE 2000LB\n"
                 "message each unit counts as 1 Lb\nanswer\ngo PK:1\nenter 2000LB TOTE\nclick Costs\n"
                 "expect LB:1 = 20,000\n"),
            "");
}

TEST_F(seed_counter, asks_before_an_order_leaves_out_what_has_no_variety) {
  EXPECT_EQ(
      play("pass Prebuy\nopen KO\nenter RUSK\ngo OQ:1\nenter 10 | ALF301.A26\ngo OQ:2\nenter 20\npress F10\n"
           "message File the order without it\nanswer N\nexpect OQ:2 = 20\npress F10\n"
           "message File the order without it\nanswer Y\nexpect NA empty\ngo ON\nenter 26001\n"
           "expect OQ:2 empty\n"),
      "");
}

// It was typed, and holds when a component is put right, until it is emptied, or one gets a price of its own:
// 12 pounds for 4.00 and 48 for 2.85.
TEST_F(seed_counter, keeps_the_price_that_was_typed_for_a_mix) {
  for (const std::string screen : {"NV", "KO"}) {
    const std::string quantity = screen == "NV" ? "QO" : "OQ", number = screen == "NV" ? "NV" : "ON",
                      first = screen == "NV" ? "1001" : "26001";
    EXPECT_EQ(play("open " + screen + "\nenter LINDEN\ngo IN:1\nenter PASTMIX\ngo " + quantity +
                   ":2\nenter 11 | ALF301.A26 | 48 | BRM40.B7\nexpect GT = 210.12\ngo UP:1\nenter 9\n"
                   "go UP:1\npress Ctrl+A Del Enter\nexpect GT = 210.12\ngo UP:1\nenter 8.50\n"
                   "expect GT = 501.50\ngo " +
                   quantity + ":2\npress F10\nexpect NA empty\ngo " + number + "\nenter " + first +
                   "\nexpect @ = Select:\nexpect GT = 501.50\ngo " + quantity +
                   ":2\nenter 12\nexpect GT = 510.00\ngo IN:3\nenter CLV12.C3\nexpect GT = 510.00\n"
                   "go UP:2\nenter 4\nexpect GT = 184.80\n"),
              "");
  }
}

// Of 100 pounds of bluestem 56 are pure live seed, of indiangrass 74.8. 50 that were typed as such stay 50.
TEST_F(seed_counter, keeps_what_was_typed_as_pure_live_seed_when_the_variety_is_put_right) {
  const std::string wrong = "press F6\nenter LINDEN\ngo QO:1\nenter 100 | BIGBLUE.N1\nclick Seed\ngo PL:1\n",
                    right = "go IN:1\nenter INDIAN.G1\n";
  EXPECT_EQ(play("pass Abandon | Y\nopen NV\n" + wrong + "expect QO:1 = 56\n" + right +
                 "expect QO:1 = 74.8\nexpect GT = 1,225.00\n" + wrong + "go QO:1\nenter 50\n" + right +
                 "expect QO:1 = 50\nexpect GT = 818.85\n" +
                 // The right one stood there first: 100 pounds for 1,225.00
                 "press F6\nenter LINDEN\ngo QO:1\nenter 100 | INDIAN.G1\ngo IN:1\nenter BIGBLUE.N1\n"
                 "click Seed\ngo PL:1\n" +
                 right + "expect QO:1 = 74.8\nexpect GT = 1,225.00\n"),
            "");
}

// They were for a pound as it is, of which 0.748 are pure live seed.
TEST_F(seed_counter, keeps_a_price_and_cost_that_were_typed_before_wrong_seed_was_marked_as_pure) {
  for (const auto& [screen, quantity] : {std::pair{"NV", "QO"}, {"KO", "OQ"}})
    EXPECT_EQ(play(std::string("open ") + screen + "\nenter LINDEN\ngo " + quantity +
                   ":1\nenter 10 | BIGBLUE.N1\ngo UP:1\nenter 20\nclick Seed\ngo PL:1\ngo IN:1\n"
                   "enter INDIAN.G1\nexpect UP:1 = 26.7380\nexpect GT = 200.00\n"),
              "");
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | BIGBLUE.N1\nclick Costs\ngo UC:1\nenter 9\n"
                 "click Seed\ngo PL:1\ngo IN:1\nenter INDIAN.G1\nclick Costs\nexpect UC:1 = 12.0321\n"),
            "");
}

// A25 lies there loose, A26 in bags. Two of those are two bags, also out of A25.
TEST_F(seed_counter, takes_the_right_lot_out_of_its_own_packages) {
  EXPECT_EQ(play("pass begin with a size\nopen NV\nenter LINDEN\ngo QO:1\nenter 50 | ALF301.A25\ngo IN:1\n"
                 "enter ALF301.A26\nexpect PK:1 = 50LB BAG\ngo QO:2\nenter 2 | ALF301.A25\ngo UM:2\nenter U\n"
                 "go IN:2\nenter ALF301.A26\nexpect AM:2 = 348.00\ngo IN:2\nenter ALF301.A25\nexpect AM:2 = "
                 "348.00\n"),
            "");
}

// 92 % of its seed grows.
TEST_F(seed_counter, states_what_was_tested_of_the_right_lot) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 100 | ALF301.A26\nclick Seed\ngo GE:1\nenter 91\n"
                 "go IN:1\nenter ALF301.A27\nexpect GE:1 = 92.00\n"),
            "");
}

TEST_F(seed_counter, keeps_the_cost_account_of_a_copied_invoice_when_its_customer_is_put_right) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\nclick Costs\ngo HC:1\n"
                 "enter 5400\npress Alt+F10\nmessage Copy\nanswer Y\ngo NA\nenter OTTO\n"
                 "expect HC:1 = 5400\n"),
            "");
}

// A bag of 140,000 soybeans, for 55.50, weighs 52.8302 pounds: one of 50 costs 52.5268.
TEST_F(seed_counter, keeps_the_package_tax_and_account_that_were_typed_for_the_wrong_variety) {
  EXPECT_EQ(play("open NV\nenter OTTO\ngo QO:1\nenter 10 | CRN4210.4210-F\ngo TA:1\nenter N\ngo LG:1\n"
                 "enter 4020\ngo DE:1\npress End Shift+Home\nenter As agreed\nclick Fees\ngo VR:1\nenter "
                 "7\nclick Shipping\ngo "
                 "PK:1\nenter 50LB BAG\n"
                 "go IN:1\nenter SOY24.24-01\nexpect PK:1 = 50LB BAG\nexpect SU = 525.27\n"
                 "expect TM = 36.77\nexpect TA:1 = N\nexpect LG:1 = 4020\n"
                 "click Sale\nexpect DE:1 = As agreed\n"),
            "");
}

TEST_F(seed_counter, names_the_acres_of_a_mix_with_a_component_that_was_mistyped) {
  EXPECT_EQ(play("pass ORGANIC\nopen NV\nenter PINE\ngo IN:1\nenter PASTMIX\ngo QO:2\n"
                 "enter 10 | CLV12.C3 | 5 | BRM40.B7\nclick Details\ngo AC\nenter 20\nclick Sale\n"
                 "go IN:2\nenter ALF301.A26\nexpect DE:2 = FORAGE ALFALFA, 301, winter hardy (20 acres)\n"),
            "");
}

const std::string filed = "press F10\nexpect NA empty\ngo NV\nenter 1001\nexpect @ = Select:\n";

// The other corn has a fee of 42.00, and a pound of alfalfa costs 3.48.
TEST_F(seed_counter, keeps_all_that_was_typed_when_a_filed_variety_was_wrong) {
  const std::string invoice = "pass Abandon | Y\npress F6\nenter LINDEN\ngo QO:1\nenter 10 | ",
                    put_right = "go IN:1\nenter CRN4210.4210-F\n";
  EXPECT_EQ(
      play("open NV\n" + invoice + "ALF301.A26\ngo UP:1\nenter 200\n" + put_right + "expect GT = 2,000.00\n" +
           invoice + "SOY24.24-01\nclick Fees\ngo VT:1\nenter 62.50\nclick Sale\n" + put_right +
           "expect TM = 62.50\n" + invoice +
           "CRN5518.5518-F\nclick Fees\ngo TFP:1\nenter 30\ngo VR:1\nenter 7\nclick Costs\ngo UC:1\n"
           "enter 100\nclick Shipping\ngo LOC:1\nenter WH2\nclick Sale\n" +
           filed + put_right +
           "expect TFP:1 = 30.0000\nexpect UC:1 = 100.0000\nexpect LOC:1 = WH2\n"
           "expect GT = 2,578.70\n"),
      "");
}

// The corn that Linden buys is under VALLEY.
TEST_F(seed_counter, keeps_the_agreement_that_was_typed_for_the_wrong_variety) {
  for (const auto& [screen, quantity, lines] : {std::array{"NV", "QO", "Sale"}, {"KO", "OQ", "Order"}})
    EXPECT_EQ(play(std::string("open ") + screen + "\nenter LINDEN\ngo " + quantity +
                   ":1\nenter 10 | CRN5518.5518-F\nclick Fees\ngo ZO:1\nenter PLAINS\nclick " + lines +
                   "\ngo IN:1\nenter CRN4210.4210-F\nexpect ZO:1 = PLAINS\n"),
              "");
}

// 241.00 is what Linden pays anyway. Rusk pays 268.00, and Otto the tax of his town.
TEST_F(seed_counter, keeps_all_that_was_typed_when_the_customer_was_wrong) {
  EXPECT_EQ(play("pass Prebuy\npass Consider\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\n"
                 "go UP:1\nenter 241\ngo NA\nenter RUSK\nexpect GT = 2,410.00\ngo NA\nenter LINDEN\n"
                 "go XR\nenter 4.25\ngo SA\nenter NORA\nclick Details\ngo DU\nenter 03152027\n" +
                 filed + "go NA\nenter OTTO\nexpect DU = 03152027\nexpect SA = NORA\nexpect TM = 102.43\n"),
            "");
}

// 10 bags of corn weigh as much as 9.581 that are nothing but live seed.
TEST_F(seed_counter, sells_pure_live_seed_that_was_mistyped_as_freight) {
  for (const auto& [screen, quantity] : {std::pair{"NV", "QO"}, {"KO", "OQ"}})
    EXPECT_EQ(play(std::string("open ") + screen + "\nenter LINDEN\ngo " + quantity +
                   ":1\nenter 10 | FRT\nclick Seed\ngo PL:1\ngo IN:1\nenter CRN4210.4210-F\nexpect " +
                   quantity + ":1 = 9.581\nexpect GT = 2,410.00\n"),
              "");
}

TEST_F(seed_counter, tells_of_an_allocation_when_the_customer_is_corrected) {
  for (const auto& [screen, quantity, message] :
       {std::array{"NV", "QO", "Quantity shipped"}, {"KO", "OQ", "Quantity ordered"}})
    EXPECT_EQ(play(std::string("pass Prebuy\nopen ") + screen + "\nenter OTTO\ngo " + quantity +
                   ":1\nenter 46 | CRN5518.5518-F\ngo NA\nenter RUSK\nmessage " + message +
                   " will exceed allocation\nanswer\n"),
              "");
}

// The bags and the package were those of the corn that stood there first.
TEST_F(seed_counter, leaves_nothing_of_wrong_seed_when_another_mistake_follows) {
  const std::string wrong =
      "press F6\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\ngo IN:1\nenter XYZZY\n"
      "go IN:1\nenter ";
  EXPECT_EQ(play("pass Abandon | Y\npass not found\nopen NV\n" + wrong + "SOY24.24-01\nexpect GT = 555.00\n" +
                 wrong + "ALF301.A26\nexpect GT = 34.80\n"),
            "");
}

TEST_F(seed_counter, has_the_cost_that_was_typed_in_a_foreign_currency) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo FX\nenter CAD\ngo QO:1\nenter 10 | CRN4210.4210-F\nclick Costs\n"
                 "go UC:1\nenter 200.00\npress F11\nexpect @ = Select:\nexpect UC:1 = 200.0000\n"),
            "");
}
}
