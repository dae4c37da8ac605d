// Seed that growers ship to customers, on a sample company.
#include "get/common.h"
#include "modules/document/records.h"
#include "rightskit/rightskit.h"
#include "seed_counter.h"
#include "tables/lot.h"

namespace {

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
      play("open LOTCOST\nenter ALF301.A26\nexpect STOCK = 28,500 Lb\npress F9\n"
           "open NV\nenter LINDEN\ngo QO:1\nenter 100 | ALF301.A26\nclick Shipping\ngo LOC:1\nenter WH3\n"
           "press F10\nmessage Do you want to receive enough\nanswer Y\nexpect NA empty\n"
           "go NV\nenter 1001\ngo LOC:1\nenter WH1\npress F10\nexpect NA empty\npress F9\n"
           "open LOTCOST\nenter ALF301.A26\nexpect STOCK = 28,400 Lb\n"),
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
  EXPECT_EQ(play("open NV\ngo NV\nenter 1001\nexpect @ = Select:\npress F8\nmessage or delete\nanswer V\n"
                 "expect @ = Add:\npress F9\nopen LOTCOST\nenter ALF301.A26\nexpect STOCK = 28,500 Lb\n"),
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
           "open LOTCOST\nenter CRN4210.DROP1\nexpect STOCK = 50 U\nexpect ALL = 10,000.00\npress F9\n" +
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
           "press F9\nopen LOTCOST\nenter CRN4210.DROP1\nexpect STOCK = 50 U\n"
           "expect ALL = 10,000.00\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

}
