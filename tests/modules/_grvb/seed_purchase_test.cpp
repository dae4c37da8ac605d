// Seed that is received and paid, on a sample company.
#include "tables/seed_purchase.h"
#include "seed_buyer.h"
#include "seedstock/line_matching.h"
#include "tables/seed_purchase_order.h"
#include "tests/fixtures/at_stations.h"
#include "tests/fixtures/clerks/seed.h"
#include "tests/fixtures/scale.h"

namespace {

// 12600.00 and 8800.00 of alfalfa, 23600.00 of corn, 250.00 of freight; less 535.00 of commission tax. The
// alfalfa was 300.00 cheaper than it should be, and then 200.00 dearer. Fungicide for 180.00 was no stock.
TEST_F(seed_buyer, ends_a_day_with_the_costs_worked_out_beforehand) {
  std::ifstream in(source_folder() / "tests/scripts/seed_company/buyers_day.script");
  ASSERT_EQ(company.play(std::string(std::istreambuf_iterator(in), {}), "IRIS"), "");
  EXPECT_EQ(company.check(), "");
  const std::string paid = "go VB\nenter 6001\nexpect @ = Select:\nexpect PD = 36135.00\n";
  EXPECT_EQ(company.play("open VB\n" + paid +
                             "go DS:1\nenter Certified\nmessage This invoice has been paid\nanswer\n" +
                             filed + paid,
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 640 bags lie there at 116.50. Bags are counted, thousands of seeds bought: 8000 M are 100 bags.
TEST_F(seed_buyer, takes_back_what_a_purchase_has_moved_whatever_the_lot_says_by_then) {
  const std::string bought =
      "open VB\nenter BASIN | X-1 | 8000 | CRN4210.4210-F\ngo UM:1\nenter M\ngo UP:1\nenter 1.60\n"
      "expect AM:1 = 12800.00\nexpect SCT:1 = 1000.00\n" +
      filed + "press F9\n";
  EXPECT_EQ(company.play(bought + lot_costs("CRN4210.4210-F", "116.7027") +  // (74560.00 + 11800.00) / 740
                             "open LOT\nenter CRN4210.4210-F\ngo SEEDS\nenter 2000\npress F10\npress F9\n"
                             "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n" +
                             undone("D") + "press F9\n" + lot_costs("CRN4210.4210-F", "116.5000"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 200 lb of alfalfa that had come are no corn.
TEST_F(seed_buyer, gives_nothing_back_to_a_line_that_came_later) {
  EXPECT_EQ(company.play("open BQ\nenter BASIN | 1000 | CLV12 | 500 | ALF301\n" + filed +
                             "press F9\nopen VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\n"
                             "go IN:1\nenter CLV12.C3\ngo IN:2\nenter ALF301.A26\ngo QR:2\nenter 200\n" +
                             filed + "press F9\nopen BQ\ngo BQ\nenter 3001\ngo QO:2\npress Ctrl+Delete\n" +
                             "go QO:2\nenter 300 | CRN4210\n" + filed +
                             "press F9\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\n" + undone("V") +
                             "press F9\n" + order_awaits("1", "1000") + order_awaits("2", "300"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, tells_the_class_of_the_lot_that_really_came) {
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | X-1 | 100 | ALF301.A26\nclick Receiving\nexpect QU:1 = Certified\n"
                   "go IN:1\npress Ctrl+A Delete Enter\nexpect QU:1 empty\ngo IN:1\nenter ALF301.A26\n"
                   "expect QU:1 = Certified\n"
                   "go IN:1\nenter SWG5.S1\nexpect QU:1 empty\ngo QU:1\nenter Registered\ngo IN:1\n"
                   "enter ALF301.A26\nexpect QU:1 = Registered\n",
                   "IRIS"),
      "");
}

// Holm is owed on an account of his own, whatever the terms become, and what he sells goes to another one.
// None of that is Basin's.
TEST_F(seed_buyer, keeps_to_the_vendors_own_accounts) {
  EXPECT_EQ(company.play(
                "open GL\nenter 2015 | Owed to growers\nclick PAYABLE\npress F10\nclose\n"
                "open AP\ngo CODE\nenter HOLM\nclick Account\ngo ACCOUNT\nenter 2015\ngo PURCHASES\n"
                "enter 5010\npress F10\npress F9\nopen BQ\nenter HOLM | 1000 | ALF301\n" +
                    filed +
                    "press F9\nopen VB\nenter HOLM | H-1\ngo DD\nenter 03152027\n"
                    "message Consider adjusting\nanswer\nclick Receiving\ngo BQ:1\nenter 3001\n"
                    "expect TN = 2015\nexpect DD = 03152027\ngo TR\nenter CASH\nexpect TN = 1020\ngo TR\n"
                    "enter NET 10\nexpect TN = 2015\ngo IN:1\nenter ALF301.A26\nclick Invoice\ngo DS:2\n"
                    "enter Sacks | 10.00\nexpect AC:2 = 5010\n" +
                    filed + "go VB\nenter 6001\nexpect @ = Select:\ngo TR\nenter NET 20\nexpect TN = 2015\n" +
                    filed +
                    "enter HOLM\ngo NM\nenter BASIN\nexpect TN = 2010\ngo DS:1\n"
                    "enter Sacks | 10.00\nexpect AC:1 = 5100\n",
                "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, keeps_the_payable_account_that_was_typed_when_the_vendor_is_put_right) {
  const std::string right = "go NM\nenter BASIN\nexpect TN = 2010.10\n";
  EXPECT_EQ(company.play("open VB\nenter HOLM | H-1\ngo TN\nenter 2010.10\n" + right +
                             "go TN\npress Home Shift+End Delete Enter\nexpect TN = 2010\n"
                             "go TN\nenter 2010.10\ngo NM\nenter HOLM\ngo QO:1\nenter 5 | CRN4210.4210-F\n" +
                             filed + "press F9\nopen VB\ngo VB\nenter 6001\n" + right,
                         "IRIS"),
            "");
}

// 100.00 of freight for three lots of the same weight. The rate of a tax changes no cost, and a bill without
// tax stays so when its quantity is corrected.
TEST_F(seed_buyer, comes_to_what_the_vendor_has_billed) {
  set({{"VAT", "Y"}, {"SEEDTAXRATE", "6"}});
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | T-1 | 7 | CLV12.C3 | 7 | ALF301.A26 | 7 | BRM40.B7 | 1 | FRT\n"
                   "go UP:1\nenter 0.1250\nexpect AM:1 = 0.88\nclick Costs\ngo RA:1\nenter 5\n"
                   "click Invoice\nexpect UP:1 = 0.1250\ngo UP:4\nenter 100.00\nmessage Apportion\n"
                   "answer Y\nexpect AM:2 = 33.33\nexpect AM:4 = 33.34\nexpect AM:6 = 33.33\n"
                   "click Costs\ngo TX:1\nenter 0\ngo TX:2\nenter 0\ngo QO:1\nenter 8\nexpect TX:1 empty\n"
                   "expect TX:2 = 0.00\n",
                   "IRIS"),
      "");
}

// The due date follows the day from which the terms count: 60 days.
TEST_F(seed_buyer, tells_when_it_is_due_and_for_whom_it_was_bought) {
  EXPECT_EQ(company.play(R"(pass Customer has Prebuy
open NV
enter RUSK
go QO:1
enter 10 | CLV12.C3
press F10
expect NA empty
press F9
open VB
enter BASIN | T-1 | 100 | CLV12.C3
go DT
enter 01152027
expect DD = 03162027
go DD
enter 03312027
message Consider adjusting
answer
click Receiving
go NV:1
enter 1010
message Invoice not found
answer
enter 1001
expect NV:1 = 1001, Rusk Farms
click Details
go BD
enter 02012027
expect DD = 04022027
click Invoice
go UP:1
enter 0
expect at AM:1
enter 200.00
expect UP:1 = 2.0000
go FA
enter 15.00
expect at FC
press Alt+F10
message Copy this record
answer Y
expect NV:1 empty
expect VI empty
press F10
expect NM empty
press Shift+F3
press Enter
expect VB = 6001
expect WG = 215.00
click Receiving
expect NV:1 = 1001, Rusk Farms
go NM
enter HOLM
expect DD = 03032027
go NM
enter BASIN
expect DD = 04022027
press F9
message Abandon
answer Y
open LOT
enter CLV12.C3
press F7
expect screen LOTCOST
expect WORTH:3 = 185.00)",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, pays_an_amount_that_was_typed_first_once) {
  EXPECT_EQ(
      company.play("pass Abandon | Y\nopen BQ\nenter BASIN\ngo XC:1\nenter 110.00\ngo QO:1\nenter 40\n"
                   "expect UC:1 = 2.7500\nexpect GT = 110.00\npress F6\npress F9\nopen VB\nenter BASIN\n"
                   "go AM:1\nenter 110.00\ngo QO:1\nenter 40\ngo IN:1\nenter ALF301.A26\n"
                   "expect UP:1 = 2.7500\nexpect WG = 110.00\ngo QO:1\nenter 80\nexpect WG = 220.00\n",
                   "IRIS"),
      "");
}

// Nobody else tells what the seed costs.
TEST_F(seed_buyer, pays_the_typed_cost_again_when_an_amount_that_was_mistyped_is_emptied) {
  const auto bill = [](const char* screen, const std::string& price) {
    const std::string emptied = "press Ctrl+A Delete Tab\n", as_typed = emptied + "expect AM:1 = 620.00\n";
    return std::string("open ") + screen + "\ngo QO:1\nenter 200 | ALF301.A26\ngo " + price +
           ":1\nenter 3.10\ngo AM:1\n" + as_typed + "go AM:1\nenter 444.00\ngo AM:1\n" + as_typed +
           "go AM:2\n" + "enter 31.00\ngo " + price + ":2\nenter 5.00\ngo " + price + ":2\n" + emptied +
           "expect AM:2 = 31.00\n";
  };
  EXPECT_EQ(company.play("pass below cost\n" + bill("VB\nenter BASIN | B-1", "UP") +
                             bill("NV\nenter LINDEN", "UP") +
                             "open BQ\nenter BASIN | 200 | ALF301\ngo UC:1\nenter 3.10\ngo XC:1\n"
                             "press Ctrl+A Delete Tab\nexpect XC:1 = 620.00\n",
                         "IRIS"),
            "");
}

// 100 pounds have 92.53 of pure live seed.
TEST_F(seed_buyer, gets_as_much_pure_live_seed_after_an_inoculant_was_named_by_mistake) {
  EXPECT_EQ(company.play("open VB\nenter BASIN | B-1\ngo QO:1\nenter 100 | ALF301.A26\nclick Receiving\n"
                         "go PL:1\nclick Invoice\ngo UP:1\nenter 2.50\ngo IN:1\nenter INOC4.2026\n"
                         "expect QR:1 = 100\ngo IN:1\nenter ALF301.A26\nexpect QR:1 = 92.53\n",
                         "IRIS"),
            "");
}

// 444.00 for 300 pounds had told a price, of which 200 have made 296.00. They should cost 2.15.
TEST_F(seed_buyer, owes_the_usual_price_again_when_an_amount_that_was_filed_by_mistake_is_emptied) {
  const auto mistyped = [](const char* begun, const std::string& amount) {
    return "open " + std::string(begun) + "\ngo " + amount + ":1\nenter 444.00\ngo QO:1\nenter 200\nexpect " +
           amount + ":1 = 296.00\npress F10\nexpect @ = Add:\npress F2\nexpect @ = Select:\ngo " + amount +
           ":1\npress Ctrl+A Delete Tab\nexpect " + amount + ":1 = 430.00\npress F6 F9\n";
  };
  EXPECT_EQ(company.play("pass Abandon | Y\n" + mistyped("VB\nenter BASIN | B-1 | 300 | ALF301.A26", "AM") +
                             mistyped("BQ\nenter BASIN | 300 | ALF301", "XC"),
                         "IRIS"),
            "");
}

// 4,250.00 for all that he has brought, and a price that was mistyped beside them.
TEST_F(seed_buyer, owes_the_typed_amount_for_seed_again_when_a_price_is_emptied) {
  const auto owes = [](const std::string& begun, const std::string& price, const std::string& amount) {
    return "open " + begun + "\ngo QO:1\nenter 500 | WHT88.W2\ngo " + amount + ":1\nenter 4250.00\ngo " +
           price + ":1\nenter 9.99\ngo " + price + ":1\npress Ctrl+A Delete Tab\nexpect " + amount +
           ":1 = 4250.00\npress F6 F9\n";
  };
  EXPECT_EQ(company.play("pass Abandon | Y\n" + owes("VB\nenter HOLM | H-1", "UP", "AM") +
                             owes("BQ\nenter HOLM", "UC", "XC"),
                         "IRIS"),
            "");
}

// A quantity that was filed beside it by mistake and is emptied was none of its thousandths.
TEST_F(seed_buyer, pays_the_amount_of_a_service_when_the_quantity_of_a_filed_bill_is_emptied) {
  EXPECT_EQ(company.play("open VB\nenter BASIN | X-1\ngo DS:1\nenter Lab test\ngo AM:1\nenter 45.00\n"
                         "go QO:1\nenter 1000\n" +
                             filed +
                             "go VB\nenter 6001\nexpect @ = Select:\ngo QO:1\n"
                             "press Ctrl+A Delete Tab\nexpect AM:1 = 45.00\nexpect WG = 45.00\n",
                         "IRIS"),
            "");
}

// A copied line has its commission tax, too.
TEST_F(seed_buyer, changes_no_other_line_with_one_that_is_copied_emptied_or_deleted) {
  const std::string rate = "open COMMISSION\nenter ALFALFA | 2.5[2160]\npress F10\nexpect menu\n",
                    retyped =
                        "go QO:1\npress Delete x9\npress Return\nexpect ND:1 = -600\ngo QO:1\nenter 1200\n";
  EXPECT_EQ(
      company.play(
          rate + "open BQ\nenter BASIN | 1000 | ALF301\n" + filed + "press F9\n" +
              "open VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\ngo IN:1\nenter ALF301.A26\n"
              "go QR:1\nenter 600\nclick Invoice\nexpect AM:2 = -32.25\ngo QO:3\nenter 10 | CRN4210.4210-F\n"
              "go UM:3\npress Delete x2\npress Return\nexpect UM:3 = U\nexpect AM:3 = 1180.00\n"
              "go QO:4\nenter 100 | ALF301.A26\ngo IN:4\nenter CLV12.C3\nexpect DS:5 empty\n"
              "go IN:4\nenter ALF301.A26\ngo QO:4\npress Ctrl+Delete\nexpect DS:4 empty\ngo UM:1\n"
              "press Ctrl+R\nexpect UM:5 = U\ngo QO:1\npress Ctrl+Delete\nexpect AM:2 = -32.25\n"
              "go QO:1\npress Ctrl+G\ngo QR:3\nenter 100\nexpect AM:2 = -32.25\nexpect AM:4 = -5.38\n"
              "go QO:3\npress Ctrl+Delete\n"
              "expect AM:2 = -32.25\n"
              "expect UM:3 = U\n" +
              filed + "press F9\n" + "open BQ\ngo BQ\nenter 3001\nclick Receiving\nexpect ND:1 = 400\n" +
              retyped + "expect ND:1 = 600\ngo QO:1\npress Ctrl+G\nexpect ND:2 = 1200\n" + filed +
              "press F9\n" + order_awaits("1", "600") + order_awaits("2", "1200"),
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, keeps_commission_tax_with_its_seed_when_a_line_is_put_in_between) {
  EXPECT_EQ(company.play("open COMMISSION\nenter ALFALFA | 2.5[2160]\npress F10\nexpect menu\n"
                         "open VB\nenter BASIN | X-1 | 1000 | ALF301.A26\ngo QO:2\npress Ctrl+B\ngo QO:2\n"
                         "enter 100 | CLV12.C3\nexpect AM:2 = -53.75\nexpect IN:3 = CLV12.C3\n"
                         "expect WG = 2281.25\n" +
                             filed,
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// A mistyped one leaves it alone.
TEST_F(seed_buyer, keeps_commission_tax_when_the_next_variety_is_typed_over_it) {
  EXPECT_EQ(company.play("open COMMISSION\nenter ALFALFA | 2.5[2160]\npress F10\nexpect menu\n"
                         "open VB\nenter BASIN | X-1 | 1000 | ALF301.A26\ngo QO:2\nenter 100 | CLV77\n"
                         "message add it now\nanswer N\nexpect AM:2 = -53.75\nenter CLV12.C3\n"
                         "expect AM:2 = -53.75\nexpect IN:3 = CLV12.C3\nexpect QO:3 = 100\n"
                         "expect WG = 2281.25\n" +
                             filed,
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// The first line has none. Ctrl+G in the head copies nothing.
TEST_F(seed_buyer, gives_no_line_the_commission_tax_of_the_next) {
  EXPECT_EQ(
      company.play("open COMMISSION\nenter ALFALFA | 2.5[2160] | ALFALFA | 3.0\npress F10\nexpect menu\n"
                   "open VB\nenter BASIN | X-1 | 1000 | ALF301.A26\nmessage Calculate\nanswer N\ngo QO:2\n"
                   "enter 500 | ALF301.A25\nmessage Calculate\nanswer 1\ngo NM\npress Ctrl+G\ngo QR:2\n"
                   "enter 600\nexpect IN:2 = ALF301.A25\nexpect WG = 3407.75\ngo IN:2\nenter ALF301.A27\n"
                   "expect IN:2 = ALF301.A27\n",
                   "IRIS"),
      "");
}

// 1000 pounds of a bulk line of 4000 come in a lot: that part gets a line of its own. Tax of 6 % is owed too,
// and a bill of class 7 adds to the lot's cost alone.
TEST_F(seed_buyer, follows_the_settings_of_the_company) {
  set({{"SPLITBQLINE", "Y"}, {"VAT", "Y"}, {"SEEDTAXRATE", "6"}});
  EXPECT_EQ(
      company.play(
          "open BQ\nenter BASIN | 4000 | CLV12\n" + filed + "press F9\n" +
              "open VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\ngo QR:1\nenter 1000\n"
              "go IN:1\nenter CLV12.C3\nexpect TO = 111.00\nexpect WG = 1961.00\n" +
              filed + "press F2\nexpect TO = 111.00\nexpect WG = 1961.00\npress F9\n" +
              order_awaits("1", "3000") + order_awaits("2", "0") +
              // 7650 pounds at 1.79, 1000 at 1.85, and then 100.00 for nothing that comes
              lot_costs("CLV12.C3", "1.7969") +
              "open VB\nenter BASIN | X-2 | 1 | CLV12.C3\nclick Costs\ngo LC:1\nenter 7,B\nclick Invoice\n"
              "go AM:1\nenter 100.00\n" +
              filed + "press F9\n" + lot_costs("CLV12.C3", "1.8085") +
              "open VB\ngo VB\nenter 6001\nexpect @ = Select:\n" + undone("V") + "press F9\n" +
              order_awaits("1", "4000"),
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 2.5 % of the amount are kept back, and 6 % come on top: of the seed alone, also when the vendor tells
// another commission.
TEST_F(seed_buyer, owes_the_taxes_of_a_corrected_price) {
  set({{"VAT", "Y"}, {"SEEDTAXRATE", "6"}});
  EXPECT_EQ(company.play("open COMMISSION\nenter ALFALFA | 2.5[2160]\npress F10\nexpect menu\n"
                         "pass add it now | Y\nopen VB\nenter BASIN | X-1 | 1000 | ALF301.K1\n"
                         "expect WG = 2225.25\ngo AM:2\nenter -60.00\nexpect WG = 2219.00\ngo AM:2\nenter "
                         "-53.75\nexpect TO = 129.00\n" +
                             filed +
                             "press F9\nopen LOTCOST\nenter ALF301.K1\ngo DOC:1\npress F5\n"
                             "message What does it cost\nanswer 2.00\nmessage Change\nanswer Y\npress F9\n"
                             "open VB\ngo VB\nenter 6001\nexpect AM:2 = -50.00\nexpect TO = 120.00\n"
                             "expect WG = 2070.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 6 % of 1721.61 Canadian dollars are 103.30. At home that is 77.48, which would be 103.31 there.
TEST_F(seed_buyer, shows_the_tax_in_the_growers_currency_as_he_has_billed_it) {
  set({{"VAT", "Y"}, {"SEEDTAXRATE", "6"}});
  EXPECT_EQ(
      company.play("open VB\ngo FX\nenter CAD\ngo NM\nenter BASIN | X-1 | 517 | CLV12.C3\ngo UP:1\n"
                   "enter 3.33\nexpect TO = 103.30\nclick Costs\ngo TX:1\nenter 9.99\nexpect TO = 9.99\n"
                   "go TX:1\npress Ctrl+A Backspace Enter\nexpect TO = 103.30\n" +
                       filed + "go VB\nenter 6001\nexpect TO = 103.30\nexpect WG = 1824.91\n",
                   "IRIS"),
      "");
}

// 33.33 of freight are shared out by 1000 and 500 pounds, with the tax on them that the vendor has charged.
TEST_F(seed_buyer, keeps_each_lines_tax_as_it_was_charged) {
  set({{"VAT", "Y"}, {"SEEDTAXRATE", "6"}, {"NONSEEDTAXRATE", "10"}});
  const std::string shown =
      "go VB\nenter 6001\nexpect @ = Select:\nclick Costs\nexpect TX:1 = 7000.07\nexpect TX:2 = "
      "2.22\nexpect TO = 7058.90\nexpect WG = 131892.23\n";
  EXPECT_EQ(
      company.play(
          "open VB\nenter BASIN | T-1 | 1000 | ALF301.A26 | 500 | CLV12.C3 | 1 | FRT\ngo AM:1\nenter "
          "123875.00\nclick Costs\ngo TX:1\nenter 7000.07\nclick Invoice\ngo UP:3\nenter 33.33\nmessage "
          "Apportion\nanswer Y\n" +
              filed + shown + "click Details\ngo OB\nenter Hank\n" + filed + shown,
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// The freight of 6000 pounds came to 93.01, and then to 0.02 a pound. Paid in cash, the purchase stays paid.
TEST_F(seed_buyer, corrects_what_freight_has_added_to_a_lot) {
  EXPECT_EQ(company.play(
                "open VB\nenter BASIN | X-1 | 6000 | ALF301.A26 | 200 | CRN4210.4210-F | 1 | FRT\ngo UP:3\n"
                "enter 250.00\nmessage Apportion\nanswer Y\ngo TR\nenter CASH\npress F10\nmessage CASH\n"
                "answer Y\nexpect NM empty\npress F9\nopen LOTCOST\nenter ALF301.A26\ngo DOC:4\n"
                "expect DOC:4 = Purchase 6001, value alone\nexpect WORTH:4 = 93.01\npress F5\nmessage What "
                "does it cost\nanswer 0.02\n"
                "message Change purchase cost to 0.02\nanswer Y\nexpect WORTH:4 = 120.00\npress F9\n"
                "open VB\ngo VB\nenter 6001\nexpect WG = 36776.99\nexpect PD = 36776.99\n",
                "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 10 bags of 25 pounds, told before their variety and without a lot, were 10 pounds. After a slip they were
// bags of 50. A bag of soybeans for 31.50 is a pound for 0.6075, and costs no more than before when that was
// wrong.
TEST_F(seed_buyer, buys_the_packages_that_were_typed_before_their_variety) {
  EXPECT_EQ(company.play(
                "open BQ\ngo NM\nenter BASIN\ngo QO:1\nenter 10\ngo UM:1\nenter U\ngo HP:1\nenter 25LB BAG\n"
                "go IN:1\nenter ALF301\nexpect UM:1 = U\nexpect HP:1 = 25LB BAG\nexpect UC:1 = 53.7500\n"
                "expect XC:1 = 537.50\ngo IN:1\nenter SOY24\ngo IN:1\nenter ALF301\nexpect UM:1 = U\n"
                "expect XC:1 = 537.50\ngo QO:2\nenter 5 | SOY24\ngo IN:2\nenter ALF301\nexpect UM:2 = L\n"
                "go QO:3\nenter 5 | SOY24\ngo UM:3\nenter L\nexpect UC:3 = 0.6075\ngo UM:3\nenter U\n"
                "expect UC:3 = 31.5000\n",
                "IRIS"),
            "");
}

// 33.5 bags for 100.00 became 1,055.25 when another variety stood there for a moment. A price that is typed
// meanwhile is meant for the right one.
TEST_F(seed_buyer, pays_what_the_vendor_has_told_when_a_slip_is_put_right) {
  const std::string slip = "go IN:1\nenter ALF301.A27\ngo IN:1\nenter SOY24.24-01\n";
  EXPECT_EQ(company.play("open VB\nenter BASIN | X-1 | 33.5 | SOY24.24-01\ngo AM:1\nenter 100.00\n" + slip +
                             "expect AM:1 = 100.00\ngo QO:1\nenter 67\n" + slip + "expect AM:1 = 200.00\n" +
                             filed + "go VB\nenter 6001\nexpect @ = Select:\n" + slip +
                             "expect AM:1 = 200.00\n"
                             "go IN:1\nenter ALF301.A27\ngo UP:1\nenter 20.00\ngo IN:1\nenter CLV12.C3\n"
                             "go IN:1\nenter ALF301.A27\ngo UP:1\nenter 30.00\ngo IN:1\nenter SOY24.24-01\n"
                             "expect UP:1 = 30.0000\n",
                         "IRIS"),
            "");
}

// Two bags of 25 pounds at 27.55, and 7,000 pounds for 9,333.00, which are 1.3333 each. What came with the
// wrong variety goes with it: 1.85 a pound.
TEST_F(seed_buyer, pays_what_was_typed_before_the_right_variety_and_package_were_told) {
  EXPECT_EQ(
      company.play(
          "open VB\nenter BASIN | X-1 | 2 | CLV12.C3 | 10 | CLV12.C3 | 7000 | CLV12.C3\ngo UM:1\n"
          "enter U\nclick Receiving\ngo HP:1\nenter 25LB BAG:BIN7\nclick Invoice\ngo UP:1\n"
          "enter 27.55\ngo AM:3\nenter 9333.00\ngo DS:1\npress End Shift+Home\nenter As agreed\nclick Costs\n"
          "go AC:1\nenter 1200\nclick Invoice\ngo IN:1\nenter ALF301.A26\ngo IN:2\n"
          "enter ALF301.A26\nexpect DS:1 = As agreed\nexpect UP:1 = 27.5500\n"
          "expect UP:2 = 2.1500\nclick Costs\nexpect AC:1 = 1200\nclick Receiving\n"
          "expect HP:1 = 25LB BAG\nexpect LOC:1 = BIN7\nexpect LOC:2 = WH1\ngo HP:3\n"
          "enter 25LB BAG\nexpect WG = 9409.60\n" +
              filed,
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Rye is counted by the bushel, alfalfa isn't. Bags that are told for a mistyped lot aren't the unit of the
// right one.
TEST_F(seed_buyer, makes_a_lot_in_the_unit_of_its_own_variety_when_the_wrong_one_stood_there) {
  EXPECT_EQ(
      company.play("pass add it now | Y\nopen VB\nenter BASIN | U-1 | 6 | RYE7.R9\nexpect UM:1 = B\ngo IN:1\n"
                   "enter ALF301.U1\nexpect UM:1 = L\nexpect UP:1 = 2.1500\ngo UM:1\nenter U\ngo IN:1\n"
                   "enter ALF301.U2\nexpect UM:1 = U\npress F10\nexpect NM empty\npress F9\nopen LOT\n"
                   "enter ALF301.U2\nexpect UNIT = L\n",
                   "IRIS"),
      "");
}

// Wheat is bought by the bushel, and a load of it was weighed. Whether a line for another lot was meant in
// pounds only the clerk can say, unless he has typed its unit.
TEST_F(seed_buyer, asks_whether_the_unit_of_a_mistyped_lot_goes_with_it) {
  const std::string right = "go IN:1\nenter WHT88.W4\n", asked = "message Is this line in\nanswer ";
  EXPECT_EQ(
      company.play("pass add it now | Y\npass has come with receiver | Y\nopen RECEIVER\ngo IT:1\n"
                   "enter WHT88.W4\nenter 10000 | 4000\npress F10\nexpect GW:1 empty\npress F9\nopen VB\n"
                   "enter HOLM | X-1 | 100 | WHT88.W5 | 100 | WHT88.W5\ngo UP:1\nenter 9.00\n" +
                       right + asked +
                       "N\nexpect UM:1 = B\nexpect AM:1 = 900.00\ngo UM:2\nenter B\n"
                       "go IN:2\nenter WHT88.W4\nexpect UM:2 = B\ngo QO:3\nenter 6000 | WHT88.W5\n"
                       "go IN:3\nenter WHT88.W4\n" +
                       asked +
                       "Y\nexpect UM:3 = L\npress F6\n"
                       "enter HOLM | X-1 | 6000 | WHT88.W5\ngo UP:1\nenter 0.15\n" +
                       filed + "go VB\nenter 6001\nexpect @ = Select:\n" + right + asked +
                       "Y\nexpect UM:1 = L\nexpect AM:1 = 900.00\n" + filed + "press F9\n" +
                       lot_costs("WHT88.W4", "0.1517") +
                       // At the usual price, which nobody has typed
                       "open VB\nenter HOLM | X-2 | 6000 | WHT88.W6\nexpect UP:1 = 9.1000\n" + filed +
                       "go VB\nenter 6002\nexpect @ = Select:\n" + right + asked +
                       "Y\nexpect UP:1 = 0.1517\nexpect AM:1 = 910.20\n",
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 150 pounds cost 8.00 each on the day of the return, of which 50 have a later date.
TEST_F(seed_buyer, returns_seed_at_what_it_costs_also_when_another_lot_or_quantity_was_typed) {
  const std::string again = "go VB\nenter 6002\nexpect @ = Select:\n";
  EXPECT_EQ(
      company.play("today 06152027\nopen VB\nenter BASIN | X-1 | 50 | BIGBLUE.N1\n" + filed +
                       "enter HOLM | X-2 | -20 | SOY24.24-01\ngo DT\nenter 06112027\n" + filed + again +
                       "go IN:1\nenter BIGBLUE.N1\n" + filed + "press F9\n" +
                       lot_costs("BIGBLUE.N1", "8.0000") + "open VB\n" + again + "go QO:1\nenter -35\n" +
                       filed + "press F9\n" + lot_costs("BIGBLUE.N1", "8.0000"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 100 pounds had cost 2.00 when 20 of them went back. By now 1000 dearer ones lie there, too.
TEST_F(seed_buyer, returns_seed_at_what_it_cost_then_when_a_wrong_lot_is_put_right) {
  EXPECT_EQ(company.play(without_standard_cost + "pass at its former cost\n" + bought("K-1", 100, 2.00) +
                             "open VB\nenter BASIN | R-1 | -20 | ALF301.A26\n" + filed + "press F9\n" +
                             bought("K-2", 1000, 3.00) +
                             "open VB\ngo VB\nenter 6002\nexpect @ = Select:\ngo IN:1\nenter ALF301.K1\n" +
                             filed + "press F9\nopen LOTCOST\nenter ALF301.K1\nexpect ALL = 3160.00\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, scans_the_code_of_a_lot_in_any_column) {
  EXPECT_EQ(company.play("open VB\nenter BASIN | S-1 | ~A26^\nexpect IN:1 = ALF301.A26\nexpect QR:1 = 1\n"
                         "expect UM:1 = U\nexpect AM:1 = 107.50\n"),
            "");
}

TEST_F(seed_buyer, pays_for_pure_live_seed_and_sees_what_was_typed) {
  const std::string as_typed = "press F2\nexpect @ = Select:\nexpect QR:1 = 1000\nexpect UP:1 = 2.5000\n";
  EXPECT_EQ(
      company.play(
          "open VB\nenter BASIN | P-1 | 1000 | ALF301.A26\nclick Receiving\ngo PL:1\ngo QR:1\nenter "
          "1000\nclick Invoice\ngo UP:1\nenter 2.50\nexpect AM:1 = 2500.00\n" +
              filed + as_typed + "go DS:1\nenter Certified\n" + filed + as_typed + "press F9\n" +
              // Another price that is the same in bulk
              "open VB\ngo VB\nenter 6001\ngo UP:1\nenter 2.5001\n" + filed +
              "go VB\nenter 6001\nexpect UP:1 = 2.5001\npress F9\n" +
              // Ordered without a lot, whose fraction nobody knows yet
              "open BQ\nenter BASIN | 500 | CLV12\nclick Receiving\ngo PL:1\n" + filed + "press F9\n" +
              "open VB\nenter BASIN | P-2\nclick Receiving\ngo BQ:1\nenter 3001\ngo IN:1\nenter CLV12.C3\n" +
              filed + "press F9\n" + order_awaits("1", "0") +
              // The vendor counts bulk, of which 81.58 % live
              "open BQ\nenter BASIN | 1000 | BRM40\nclick Receiving\ngo PL:1\n" + filed +
              "press F9\nopen VB\nenter BASIN | P-3\nclick Receiving\ngo BQ:1\nenter 3002\ngo IN:1\n"
              "enter BRM40.B7\ngo PL:1\ngo QR:1\nenter 100\n" +
              filed + "press F9\nopen BQ\ngo BQ\nenter 3002\nclick Receiving\nexpect ND:1 = 918.42\n",
          "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 700 pounds were weighed, of which 60.54 % are alive in A27 and 92.53 % in A26. A price that was told before
// the tick is for a pound that was weighed, a later one for pure live seed.
TEST_F(seed_buyer, buys_as_much_pure_live_seed_by_weight_when_the_lot_is_put_right) {
  const std::string tick = "click Receiving\ngo PL:1\ntype Y\nclick Invoice\n",
                    price = "go UP:1\nenter 2.50\n",
                    put_right = "go IN:1\nenter ALF301.A26\nexpect QR:1 = 647.71\nexpect AM:1 = ";
  std::string steps = "open VB\n";
  int filed_before = 0;
  for (const auto& [told, worth] :
       {std::pair(tick + price, "1619.28"), {price + tick, "1750.00"}, {tick, "1505.00"}}) {
    const std::string number = std::to_string(6001 + filed_before++),
                      typed = "enter BASIN | P-" + number + " | 700 | ALF301.A27\n" + told;
    steps += typed + put_right + worth + "\npress F6\n" + typed + filed + "go VB\nenter " + number +
             "\nexpect @ = Select:\n" + put_right + worth + "\n" + filed;
  }
  EXPECT_EQ(company.play(steps, "IRIS"), "");
  EXPECT_EQ(company.check(), "");
}

// 200 pounds of pure live seed at 8.1685 are 255.26 pounds at 6.40, as they should cost. A freight bill is
// shared by what the truck has carried. Of a better lot 222.22 pounds are enough: they should cost 211.48
// less.
TEST_F(seed_buyer, weighs_pure_live_seed_with_its_chaff) {
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | P-1 | 100 | SWG5.S1 | 200 | ALF301.A26 | 1 | FRT\n"
                   "click Receiving\ngo PL:1\ngo QO:1\nenter 200\nclick Invoice\ngo UP:3\nenter 100.00\n"
                   "message Apportion\nanswer Y\nexpect AM:1 = 1633.70\nexpect AM:2 = 56.07\n"
                   "expect AM:4 = 43.93\nclick Receiving\ngo PS:1\nenter 90\nclick Costs\n"
                   "expect SCT:1 = 211.48\ngo VG:1\nenter 5100\n"
                   "go QO:1\nenter 190\nexpect SCT:1 = 200.91\nexpect VG:1 = 5100\n"
                   "click Invoice\nexpect AM:2 = 51.35\n" +
                       filed,
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// A27 costs 1.72, and other clover 1.85: as long as nobody has told another price.
TEST_F(seed_buyer, keeps_the_vendors_price_when_the_variety_or_lot_is_corrected) {
  EXPECT_EQ(company.play(
                "open INVENTORY\nenter ALF301\nclick Details\ngo STDCOST\nenter 0\npress F10\nexpect @ = "
                "Filed. Add:\npress F9\n"
                "open VB\nenter BASIN | X-1 | 7 | ALF301.A26\nexpect UP:1 = 2.0500\ngo IN:1\n"
                "enter CLV12.C3\nexpect UP:1 = 1.8500\ngo IN:1\nenter ALF301.A27\nexpect UP:1 = 1.7200\n"
                "go UP:1\nenter 1.98\ngo DS:1\npress End\nenter , new\ngo IN:1\nenter ALF301.A26\n"
                "expect DS:1 = FORAGE ALFALFA, 301, winter hardy, new\n"
                "expect UP:1 = 1.9800\ngo AM:1\nenter 14.01\ngo IN:1\nenter ALF301.A27\nexpect AM:1 = 14.01\n"
                "go IN:1\nenter CLV12.C3\nexpect AM:1 = 14.01\n"
                // Bags were meant to be seed: pounds of it
                "go IN:2\nenter BAG50\nexpect UM:2 = E\ngo IN:2\nenter ALF301.A27\nexpect UM:2 = L\n",
                "IRIS"),
            "");
}

// A lot that only this bill has filled costs just what its vendor wants. That isn't A26's 2.05. Neither is it
// on the order that was filed at that price before.
TEST_F(seed_buyer, keeps_filed_prices_when_a_lot_is_corrected) {
  EXPECT_EQ(company.play(without_standard_cost + bought("K-1", 1000, 1.60) +
                             "open BQ\nenter BASIN | 1000 | ALF301.K1\nexpect UC:1 = 1.6000\n" + filed +
                             "go BQ\nenter 3001\nexpect @ = Select:\ngo IN:1\nenter ALF301.A26\n"
                             "expect UC:1 = 1.6000\n" +
                             filed + "press F9\n" +
                             "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo IN:1\nenter ALF301.A26\n"
                             "expect UP:1 = 1.6000\nexpect AM:1 = 1600.00\n" +
                             filed,
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// The wrong lot lies there, too.
TEST_F(seed_buyer, puts_the_right_lot_where_the_clerk_has_told) {
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | X-1 | 700 | ALF301.A27\nclick Receiving\nexpect LOC:1 = WH2\n"
                   "go LOC:1\nenter WH2\npress F10\nexpect NM empty\npress F2\ngo IN:1\nenter ALF301.A26\n"
                   "expect LOC:1 = WH2\n",
                   "IRIS"),
      "");
}

// A line of code V brings no value of its own, and its lot costs what it did: 2.05 a pound. Whatever else was
// paid is a variance. Codes may be typed without commas.
TEST_F(seed_buyer, leaves_the_cost_of_a_lot_alone_by_code_v) {
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | X-1 | 100 | ALF301.A26\nclick Costs\ngo LC:1\nenter BV\n" + filed +
                       "press F9\n" + lot_costs("ALF301.A26", "2.0500") + cost_variance("10.00") +
                       "open LOTCOST\nenter ALF301.A26\ngo DOC:3\nexpect WORTH:3 = 205.00\npress F5\n"
                       "message What does it cost\nanswer 2.50\nmessage Change\nanswer Y\npress F9\n" +
                       lot_costs("ALF301.A26", "2.0500") + cost_variance("45.00") +
                       // For nothing, on another account; then for what it costs, which is corrected
                       "open VB\nenter BASIN | X-2 | 100 | ALF301.A26\ngo UP:1\nenter 0\nclick Costs\n"
                       "go LC:1\nenter V\ngo AC:1\nenter 5100\nmessage must be INVENTORY\nanswer\n" +
                       filed + "press F9\n" + lot_costs("ALF301.A26", "2.0500") + cost_variance("-160.00") +
                       "open VB\nenter BASIN | X-3 | 100 | ALF301.A26\ngo UP:1\nenter 2.05\nclick Costs\n"
                       "go LC:1\nenter V\n" +
                       filed +
                       "press F9\nopen LOTCOST\nenter ALF301.A26\ngo DOC:3\nexpect WORTH:3 = 205.00\n"
                       "press F5\nmessage What does it cost\nanswer 2.50\nmessage Change\nanswer Y\n"
                       "press F9\n" +
                       lot_costs("ALF301.A26", "2.0500") + cost_variance("-115.00") +
                       "open VB\nenter BASIN | X-4 | 100 | ALF301.A26\ngo UP:1\nenter 2.05\nclick Costs\ngo "
                       "LC:1\nenter V\n" +
                       filed,
                   "IRIS"),
      "");
  // Older ones have no variance where there was none
  const int db = company.open();
  record_ptr bill(
      rcred(db, index_cursor(db, seed_purchase::table, seed_purchase::index::number).is("6004").first()));
  for (const int field : {seed_purchase::text::variance_posting, seed_purchase::text::variance_posting_2})
    occ_put_text(bill.get(), field, 0, "");
  ASSERT_TRUE(rcwrtd(db, bill));
  company.close();
  EXPECT_EQ(company.play("open LOTCOST\nenter ALF301.A26\ngo DOC:3\nexpect WORTH:3 = 205.00\npress F5\n"
                         "message What does it cost\nanswer 2.50\nmessage Change\nanswer Y\npress F9\n" +
                             lot_costs("ALF301.A26", "2.0500") + cost_variance("-70.00"),
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Into a new lot free seed of code V comes at what the seed beside it costs, also when that is corrected; and
// for nothing when that was typed by mistake.
TEST_F(seed_buyer, takes_free_seed_of_a_new_lot_at_the_cost_of_the_rest) {
  const std::string again = "go VB\nenter 6001\nexpect @ = Select:\nclick Invoice\n";
  EXPECT_EQ(
      company.play(without_standard_cost +
                       "open VB\nenter BASIN | X-1 | 100 | ALF301.K1 | 1.50 | 10 | ALF301.K1\n"
                       "click Costs\ngo LC:2\nenter V\n" +
                       filed + again + "go UP:1\nenter 2.50\ngo QO:2\nenter 12\n" + filed + "press F9\n" +
                       lot_costs("ALF301.K1", "2.5000") + cost_variance("-30.00") + "open VB\n" + again +
                       "go QO:1\npress Ctrl+Delete\n" + filed + "press F9\n" + cost_variance(""),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 100 pounds of clover for nothing are cheaper by the 185.00 that they should cost. 100.00 more for all
// that lies there are another part of its cost, and no variance.
TEST_F(seed_buyer, takes_free_seed_at_what_it_should_cost) {
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | X-1 | 100 | CLV12.C3\ngo UP:1\nenter 0\nexpect AM:1 empty\n" +
                       filed + "press F9\n" + lot_costs("CLV12.C3", "1.7908") +  // 13878.50 / 7750
                       "open VB\nenter BASIN | X-2 | 1 | CLV12.C3\nclick Costs\ngo LC:1\nenter 7B\n"
                       "click Invoice\ngo AM:1\nenter 100.00\n" +
                       filed + "press F9\n" + lot_costs("CLV12.C3", "1.8037"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

// What is still to come of each line is what was ordered, less what the order's purchases have taken.
void expect_receipts_add_up(int db, const char* number) {
  using text = seed_purchase_order::text;
  using bought = seed_purchase;
  const mlDMA address = get::find_exact(T_BQ, seed_purchase_order::index::number, number);
  const record_ptr order(rcred(db, address));
  std::map<int, double> came;
  for (int n = occ_count_values(order.get(), seed_purchase_order::value::purchases); n; --n) {
    const record_ptr purchase(rcred(db, occ_value(order.get(), seed_purchase_order::value::purchases, n)));
    for (int line = occ_count_values(purchase.get(), bought::value::order); line; --line)
      if (occ_value(purchase.get(), bought::value::order, line) == address)
        for (const serving& part : served_in(text_in(purchase.get(), bought::text::taken, line)).by)
          came[part.number] += part.quantity;
  }
  for (int line = occ_count(order.get(), text::ordered); line; --line) {
    const auto quantity = [&](int field) { return num_text_to_double(occ_text(order.get(), field, line)); };
    EXPECT_NEAR(quantity(text::open),
                quantity(text::ordered) - came[std::atoi(occ_text(order.get(), text::line_number, line))],
                0.00005)
        << number << " line " << line;
  }
}

// Each station works on purchases of its own, by chance, but all buy into the same two lots and from one
// order.
TEST_F(seed_buyer, leaves_sound_books_when_three_stations_work_at_once) {
  ASSERT_EQ(company.play("open BQ\nenter BASIN | 9000 | CLV12 | 90 | SOY24\n" + filed, "IRIS"), "");
  const auto work = [&](int station) {
    seed_clerk buyer(seed_purchases, station);
    std::string steps = buyer.begin();
    for (int n = 0; n < 14; ++n) steps += buyer.deed();
    return company.play(steps, "IRIS");
  };
  EXPECT_EQ(at_stations(3, work), std::vector<std::string>(3));
  EXPECT_EQ(company.check(), "");
  expect_receipts_add_up(company.open(), "3001");
}

// The seed should cost 2.15. At 0.75 its price is 1.4175, at 0.80 1.5120.
TEST_F(seed_buyer, goes_by_the_exchange_rate_of_the_corrected_day) {
  EXPECT_EQ(company.play("pass was counted on\nopen RATES\ngo CODE:1\npress Ctrl+Delete\n"
                         "enter CAD | 01012020 | 0.75 | CAD | 12122026 | 0.80\npress F10\n"
                         "open VB\ngo FX\nenter CAD\ngo DT\nenter 12102026\ngo NM\n"
                         "enter BASIN | X-1 | 100 | ALF301.A26\ngo UP:1\nenter 1.89\n" +
                             filed + "go VB\nenter 6001\ngo DT\nenter 12142026\n" + filed +
                             "go VB\nenter 6001\nclick Costs\nexpect SC:1 = -0.6380\n",
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

// A dollar there is worth 0.75. 10000 pounds at 2.80 cost 21000.00, less 0.01 a pound that the state gets.
TEST_F(seed_buyer, buys_in_the_growers_currency) {
  EXPECT_EQ(
      company.play("open COMMISSION\nenter ALFALFA | 0.01/L[2160]\npress F10\nexpect menu\n"
                   "open VB\ngo FX\nenter CAD\ngo NM\nenter BASIN | X-1 | 10000 | ALF301.A26\ngo UP:1\n"
                   "enter 2.80\nexpect AM:2 = -133.33\nexpect WG = 27866.67\n" +
                       filed +
                       "expect FX empty\ngo VB\nenter 6001\nexpect FX = CAD\nexpect UP:1 = 2.8000\n"
                       "expect AM:2 = -133.33\nexpect WG = 27866.67\ngo QO:1\nenter 5000\n"
                       "expect AM:2 = -66.67\n" +
                       filed + "go VB\nenter 6001\nexpect WG = 13933.33\ngo UP:1\nenter 2.40\n" + filed +
                       "press F9\nopen LOTCOST\nenter ALF301.A26\ngo DOC:3\npress F5\n"
                       "message What does it cost\nanswer 2.00\nmessage Change purchase cost\nanswer Y\n"
                       "press F9\nopen VB\ngo VB\nenter 6001\nexpect FX empty\nexpect UP:1 = 2.0000\n"
                       "expect WG = 9950.00\n" +
                       undone("V"),
                   "IRIS"),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, names_the_growers_currency_when_his_prices_are_typed) {
  EXPECT_EQ(company.play("open VB\nenter BASIN | X-1 | 10000 | ALF301.A26\ngo UP:1\nenter 2.80\ngo QO:2\n"
                         "enter 0.5 | ALF301.A27\ngo FX\nenter CAD\nexpect UP:1 = 2.8000\n"
                         "expect UP:2 = 2.8667\nexpect AM:2 = 1.43\nexpect WG = 28001.43\n" +
                             filed,
                         "IRIS"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_buyer, files_no_more_lines_than_an_invoice_can_have) {
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | X-1 | 1 | ALF301.A26\ngo QO:1\npress Ctrl+G x1000\npress F10\n"
                   "message Invoice can't have more than 1,000 lines\nanswer\nexpect at IN:1001\n"
                   "press Ctrl+Delete\n" +
                       filed + "go VB\nenter 6001\nexpect WG = 2150.00",
                   "IRIS"),
      "");
}

// Of 1000 pounds of bromegrass 815.8 are pure live seed. This corn has 1580 seeds a pound, and a bag 80000.
TEST_F(seed_buyer, weighs_what_comes) {
  const steady_scale scale("ST,GS,+  1000.0 lb\r\n");
  company.set_station("SCALE PORT=" + scale.port);
  EXPECT_EQ(
      company.play("open VB\nenter BASIN | X-1\ngo IN:1\nenter BRM40.B7\ngo QO:1\npress F12\n"
                   "expect QR:1 = 1000\nclick Receiving\ngo PL:1\nexpect QR:1 = 815.8\ngo QR:1\nenter 1\n"
                   "go QR:1\npress F12\nexpect QR:1 = 815.8\ngo IN:2\nenter CRN4210.4210-F\ngo QR:2\n"
                   "press F12\nexpect QR:2 = 19.75",
                   "IRIS"),
      "");
}

TEST_F(seed_buyer, is_told_what_keeps_a_purchase_from_being_filed) {
  EXPECT_EQ(company.play(
                "open VB\nenter BASIN | X-1 | 100 | ALF301\npress Esc\nexpect UP:1 = 2.1500\npress F10\n"
                "message Lot number required\nanswer\nexpect at IN:1\nenter ALF301.A26\n"
                "click Costs\ngo AC:1\nenter 5100\nmessage must be INVENTORY\nanswer\ngo AC:1\nenter 1210\n"
                // What keeps no stock would be worth something there, and in no lot
                "click Invoice\ngo IN:2\nenter TREAT\ngo AM:2\nenter 40\nclick Costs\ngo AC:2\nenter "
                "1210\nmessage can't be INVENTORY\n"
                "answer\npress F10\nmessage can't be INVENTORY\nanswer\nexpect at AC:2\nenter 5040\n" +
                    filed +
                    "press F2\nexpect @ = Select:\nclick Details\ngo FL\nenter 0\nmessage You must use "
                    "F8\nanswer\npress F9\nmessage Abandon\nanswer Y\n"
                    // It stays as it was booked
                    "open GL\nenter 5040\nclick STOCK\npress F10\nexpect @ = Filed. Add:\npress F9\n"
                    "open VB\ngo VB\nenter 6001\nexpect @ = Select:\ngo DS:2\nenter Treated\n" +
                    filed,
                "IRIS"),
            "");
}

TEST_F(seed_buyer, has_the_usual_again_where_a_wrong_entry_was_emptied) {
  const auto mistyped = [](const std::string& field, const std::string& wrong, const std::string& usual) {
    return "go " + field + "\nenter " + wrong + "\ngo " + field + "\npress Ctrl+A Backspace Enter\nexpect " +
           field + " = " + usual + "\n";
  };
  EXPECT_EQ(
      company.play("pass must be INVENTORY\nopen VB\nenter BASIN | X-1 | 100 | ALF301.A26\ngo UP:1\n"
                   "enter 2.00\nclick Receiving\n" +
                       mistyped("LOC:1", "WH3", "WH1") + mistyped("HP:1", "25LB BAG", "50LB BAG") +
                       mistyped("PS:1", "80", "92.53") + "click Costs\n" + mistyped("AC:1", "5200", "1210") +
                       "go TR\nenter CASH\n" + mistyped("TN", "1030", "1020") + "go TR\nenter NET 30\n" +
                       // Freight was named by mistake: its codes would keep the seed off the stock
                       "click Invoice\ngo IN:1\nenter FRT\ngo IN:1\nenter ALF301.A26\n"
                       "expect UP:1 = 2.0000\nclick Costs\nexpect LC:1 empty\n" +
                       filed + "press F9\nopen LOT\nenter ALF301.A26\nexpect ONHAND = 28600.0000\n",
                   "IRIS"),
      "");
}

// An order whose line has nothing to come, not even 0, would wait for ever.
TEST_F(seed_buyer, waits_for_all_that_has_not_come_where_that_was_emptied) {
  const std::string slip =
      "click Receiving\ngo ND:1\nenter 7\ngo ND:1\npress Ctrl+A Backspace Enter\nexpect ND:1 = ";
  EXPECT_EQ(
      company.play("open BQ\nenter BASIN | 5000 | ALF301\n" + slip + "5000\n" + filed +
                       "press F9\nopen VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\n"
                       "go QR:1\nenter 1000\ngo IN:1\nenter ALF301.A26\n" +
                       filed + "press F9\nopen BQ\ngo BQ\nenter 3001\nexpect @ = Select:\n" + slip + "4000\n",
                   "IRIS"),
      "");
}

}
