// What customers pay a flower marketer is shared out between nurseries, truckers and him.
#include "bookkit/bookkit.h"
#include "exchange/exchange.h"
#include "marketer.h"
#include "rightskit/rightskit.h"

namespace {

// The nursery's 205.20 less 5 %, freight 6.00, the broker's 3.00, and what is left for the marketer. Nobody
// gets more when the customer's check is returned, and he pays anew.
TEST_F(marketer_screens, a_receipt_is_shared_out_once) {
  ASSERT_TRUE(put_setting(company.open(), "BROKER ID", "broker"));
  ASSERT_EQ(company.play(std::string(sells_and_is_paid) + R"(
press F12
message 4 checks written
answer
open AP
enter FASTLANE
go CODE
press Home Shift+End
enter FASTER
message Change FASTLANE to FASTER
answer Y
press F10
expect @ = Filed. Add:
close
go NO
enter 5001
press F12
message 0 checks written
answer
press F8
message Void or delete
answer V
go NO
enter 5001
press F12
message This receipt is void
answer
press F6
go NM
enter GROVE
go NV:1
enter 1001
expect GT = 336.00
press F12
message File the receipt first
answer
press F10
expect NM empty
press F12
message 0 checks written
answer
)"),
            "");
  EXPECT_EQ(company.check(), "");
  EXPECT_EQ(checks(),
            "Receipt 5001 - 01 -19494\nReceipt 5001 - FASTLANE -600\nReceipt 5001 - BROKER -300\n"
            "Receipt 5001 - DESMOTEK, BQ: QX100 -13206\n");
  const station_turn other(company.folder.string() + "/", "paying nurseries", 0);
  EXPECT_EQ(company.play("open CR\nenter GROVE\ngo AM:1\nenter 5.00\npress F10\nexpect NM empty\npress F12\n"
                         "message Another station is paying nurseries"),
            "");
}

// Its terms give 2 % to whoever pays in ten days. The customer's money is shared out whole.
TEST(receipts, take_no_discount_off_a_nursery) {
  marketer_books firm;
  EXPECT_EQ(firm.company.play("station QX-1\nopen AP\nenter 01\nclick Account\ngo TERMS\npress Ctrl+A\n"
                              "enter 2%10,NET 30\npress F10\nclose\n" +
                              std::string(sells_and_is_paid) +
                              "expect NM empty\npress F12\nmessage 4 checks written\nanswer\n"),
            "");
  EXPECT_EQ(firm.paid(),
            (figures{{"01", 194'94}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", 132'06}}));
}

// The clerk may take receipts, and file no checks.
TEST_F(marketer_screens, a_check_that_cant_be_filed_is_told) {
  ASSERT_EQ(company.play(std::string(sells_and_is_paid) + "expect NM empty"), "");
  company.open();
  ASSERT_TRUE(sign_on("ANNA", "secret"));
  ASSERT_TRUE(
      put_user({"KIM", "", {area::sales}, {{area::sales, right_to::receipts, may::open | may::edit}}, true},
               "secret"));
  EXPECT_EQ(company.play("pass There is a commission\npass Create disbursement | Y\n"
                         "open CR\ngo NO\nenter 5001\npress F12\nmessage You don't have the right\nanswer\n"
                         "message The check to 01 has not been filed\n"
                         "answer\nmessage 0 checks written\nanswer\n",
                         "KIM"),
            "");
}

// He pays 168.00 and later the rest, by two checks. Whether the costs of the order are paid at once, though
// they exceed the first receipt, or with the second: nobody gets his share twice.
TEST(receipts, of_an_order_that_is_paid_in_two_parts_are_shared_out_like_one) {
  constexpr char rest[] =
      "expect NM empty\ngo NM\nenter GROVE\ngo NV:1\nenter 1001 | 100.00\ngo NV:2\nenter 1001\n"
      "expect GT = 168.00\npress F10\nexpect NM empty\npress F12\n";
  std::string steps = sells_and_is_paid;
  steps.replace(steps.find("expect GT = 336.00"), std::string::npos,
                "enter 168.00\npress F10\nexpect NM empty\npress F12\n"
                "message differs\nanswer\nmessage Create disbursement checks anyway\n");
  const std::pair<const char*, const char*> ways[] = {
      {"answer Y\nmessage 4 checks written\nanswer\n", "message 1 check written\nanswer\n"},
      {"answer N\n", "message 4 checks written\nanswer\npress F12\nmessage 0 checks written\nanswer\n"}};
  for (const auto& [first, second] : ways) {
    marketer_books firm;
    ASSERT_EQ(firm.company.play("station QX-1\n" + steps + first + rest + second), "");
    EXPECT_EQ(firm.paid(),
              (figures{{"01", 194'94}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", 132'06}}));
    EXPECT_EQ(firm.company.check(), "");
  }
}

// Half of the cases come first, and are billed and paid; then the others. Where the nursery has its own
// price, it bears 4.4 % for freight and broker.
TEST(receipts, of_an_order_that_comes_in_two_parts_are_shared_out_like_one) {
  const std::string half = "press Home Shift+End\nenter 2\npress F10\nexpect NM empty\nclose\n",
                    pays =
                        "expect GT = 168.00\npress F10\nexpect NM empty\npress F12\n"
                        "message checks written\nanswer\nclose\n",
                    sells = "open NV\ngo NM\nenter GROVE\ngo KO\nenter QX100\n",
                    order = std::string(sells_and_is_paid)
                                .substr(0, std::string(sells_and_is_paid).find("open NV"));
  const std::tuple<const char*, amount, amount> prices[] = {
      {"", 194'94, 132'06}, {"click Nurseries\ngo #5:1\nenter 51.30\n", 185'92, 141'08}};
  for (const auto& [own_price, nursery, marketer] : prices) {
    std::string orders = order;
    orders.insert(orders.find("click Shipping"), own_price);
    marketer_books firm;
    ASSERT_EQ(firm.company.play("station QX-1\npass contains backordered items\n" + orders +
                                "open VB\ngo VB\nenter 6001\ngo QR:1\n" + half + sells + "go QS:1\n" + half +
                                "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1001\n" + pays +
                                "open VB\ngo BQ\nenter QX100-01\npress F10\nexpect NM empty\nclose\n" +
                                sells + "press F10\nexpect NM empty\nclose\n" +
                                "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1002\n" + pays),
              "");
    EXPECT_EQ(firm.paid(),
              (figures{{"01", nursery}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", marketer}}));
  }
}

// 2 % of 336.00 are 3.3 % of the nursery's 205.20, also when the order turns out to be another customer's.
TEST(receipts, let_the_nursery_bear_the_discounts_on_all_invoices_of_its_order) {
  const char* const corrections[] = {
      "",
      "open KO\ngo KO\nenter QX100\ngo NM\npress Home Shift+End\nenter POSY\npress F10\n"
      "message need the new customer\nanswer Y\nmessage Send it again\nanswer N\nexpect NM empty\nclose\n"};
  for (const std::string correction : corrections) {
    marketer_books firm;
    ASSERT_EQ(firm.buy("enter GROVE | PO-900 | 4 | CASE-SUN\nclick Nurseries\ngo #5:1\nenter 51.30"), "");
    ASSERT_EQ(
        firm.company.play("station QX-1\npass contains backordered items\n"
                          "open NV\ngo NM\nenter GROVE\ngo KO\nenter QX100\ngo QS:1\nenter 2\n"
                          "press F10\nexpect NM empty\n"
                          "go NM\nenter GROVE\ngo KO\nenter QX100\npress F10\nexpect NM empty\nclose\n" +
                          correction +
                          "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1001\ngo DI:1\nenter 2\n"
                          "go NV:2\nenter 1002\ngo DI:2\nenter 2\nexpect GT = 329.28\n"
                          "press F10\nexpect NM empty\npress F12\nmessage 2 checks written\nanswer\n"),
        "");
    EXPECT_EQ(firm.paid(), (figures{{"01", 188'17}, {"DESMOTEK", 141'11}}));
  }
}

// The roses cost 50.00 at the order's own price, the cases 205.20 as ever. No costs come off: it gets 95 % of
// both.
TEST(receipts, pay_a_nursery_in_full_when_the_order_names_a_price_for_some_of_its_flowers) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-900 | 4 | CASE-SUN | 10 | ROSE-PNK\nclick Nurseries\ngo #5:2\n"
                     "enter 5.00"),
            "");
  ASSERT_EQ(firm.company.play("open NV\ngo NM\nenter GROVE\ngo KO\nenter QX100\npress F10\n"
                              "expect NM empty\nclose\nopen CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1001\n"
                              "press F10\nexpect NM empty\npress F12\nmessage 2 checks written\nanswer\n"),
            "");
  EXPECT_EQ(firm.paid()["01"], 242'44);
}

// The first receipt pays the nursery for all four cases, which costs the marketer more than the second
// brings.
TEST(receipts, of_an_order_that_comes_in_four_parts_leave_the_marketer_all_the_rest) {
  const std::string filed = "press F10\nexpect NM empty\n";
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-900 | 4 | CASE-SUN"), "");
  std::string steps =
      "station QX-1\npass contains backordered items\npass The total of cash\npass Create disbursement | Y\n";
  for (const char* invoice : {"1001", "1002", "1003", "1004"})
    steps += "open NV\ngo NM\nenter GROVE\ngo KO\nenter QX100\ngo QS:1\npress Home Shift+End\nenter 1\n" +
             filed + "close\nopen CR\ngo NM\nenter GROVE\ngo NV:1\nenter " + invoice + "\n" + filed +
             "press F12\nmessage written\nanswer\nclose\n";
  ASSERT_EQ(firm.company.play(steps), "");
  EXPECT_EQ(firm.paid(), (figures{{"01", 194'94}, {"DESMOTEK", 141'06}}));
  EXPECT_EQ(firm.company.check(), "");
}

// The first receipt pays the nursery for all flowers, before the customer takes the second invoice's
// discount. The next check takes that off, though it is for another order.
TEST(receipts, take_a_discount_off_a_nursery_that_was_paid_before_it) {
  const std::string filed = "press F10\nexpect NM empty\n", written = "\nmessage written\nanswer\n",
                    sells =
                        "open NV\ngo NM\nenter GROVE\ngo KO\nenter QX100\ngo QS:1\n"
                        "press Home Shift+End\nenter 2\n" +
                        filed + "close\n",
                    receipt = "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter ",
                    less = "\ngo DI:1\nenter 2\n" + filed + "press F12";
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-900 | 4 | CASE-SUN\nclick Nurseries\ngo #5:1\nenter 51.30"), "");
  ASSERT_EQ(
      firm.company.play("station QX-1\npass contains backordered items\npass The total of cash\n"
                        "pass Create disbursement | Y\n" +
                        sells + sells + receipt + "1001" + less + written + "close\n" + receipt + "1002" +
                        less + "\nmessage 01 has got $3.49 more than it is owed now\nanswer" + written +
                        "close\n" + another_sale(sells_and_is_paid) + receipt + "1003\n" + filed +
                        "press F12\nmessage 01 has got $3.49 too much for other orders\nanswer Y" + written +
                        "press F12\nmessage 0 checks written\nanswer\n"
                        "go NO\nenter 5002\npress F12\nmessage 0 checks written\nanswer\n"
                        "go NO\nenter 5001\npress F12\nmessage 0 checks written\nanswer\n"),
      "");
  EXPECT_EQ(firm.paid()["01"], 188'17 + 194'94);
  EXPECT_EQ(firm.company.check(), "");
}

// Each of the order's two invoices has 3.00 of freight on its line, and the customer takes 2 % off: the
// nursery bears both, whether one receipt pays them or each comes with its own half of the flowers.
TEST(receipts, let_the_nursery_bear_freight_and_discount_of_each_invoice_once) {
  const std::string filed = "press F10\nexpect NM empty\n", half = "press Home Shift+End\nenter 2\n",
                    sells = "open NV\ngo NM\nenter GROVE\ngo KO\nenter QX100\ngo QS:1\n" + half +
                            "click Nurseries\ngo #4:1\npress Home Shift+End\nenter 3.00\n" + filed +
                            "close\n",
                    receipt = "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter ", less = "\ngo DI:1\nenter 2\n",
                    shares = filed + "press F12\nmessage written\nanswer\nclose\n";
  const std::string ways[] = {
      sells + sells + receipt + "1001" + less + "go NV:2\nenter 1002\ngo DI:2\nenter 2\n" + shares,
      "open VB\ngo VB\nenter 6001\ngo QR:1\n" + half + filed + "close\n" + sells + receipt + "1001" + less +
          shares + "open VB\ngo BQ\nenter QX100-01\n" + filed + "close\n" + sells + receipt + "1002" + less +
          shares + "open CR\ngo NO\nenter 5001\npress F12\nmessage 0 checks written\nanswer\n"};
  for (const std::string& way : ways) {
    marketer_books firm;
    ASSERT_EQ(firm.buy("enter GROVE | PO-900 | 4 | CASE-SUN\nclick Nurseries\ngo #5:1\nenter 51.30\n"
                       "click Shipping\ngo #4:1\nenter 1.50"),
              "");
    ASSERT_EQ(firm.company.play("station QX-1\npass contains backordered items\n" + way), "");
    EXPECT_EQ(firm.paid(), (figures{{"01", 182'47}, {"FASTLANE", 6'00}, {"DESMOTEK", 140'81}}));
  }
}

// He has paid in two parts, and the nursery has got all of its share when the freight turns out to be higher:
// it owes that, by no credit memo.
TEST(receipts, tell_what_a_nursery_owes_for_costs_whichever_of_them_is_looked_at) {
  const std::string receipt = "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1001\n",
                    shares = "press F10\nexpect NM empty\npress F12\nmessage written\nanswer\nclose\n";
  std::string sale = std::string(sells_and_is_paid).substr(0, std::string(sells_and_is_paid).find("open CR"));
  sale.insert(sale.find("click Shipping"), "click Nurseries\ngo #5:1\nenter 51.30\n");
  marketer_books firm;
  EXPECT_EQ(firm.company.play("station QX-1\npass Send it again | N\npass Void his check | Y\npass differs\n"
                              "pass Create disbursement | Y\n" +
                              sale + receipt + "go AM:1\nenter 168.00\n" + shares + receipt + shares +
                              "open KO\ngo KO\nenter QX100\nclick Shipping\ngo #4:1\n"
                              "press Home Shift+End\nenter 3.00\npress F10\nexpect NM empty\nclose\n"
                              "open CR\ngo NO\nenter 5002\npress F12\nmessage 01 has got $\nanswer\n"
                              "message written\nanswer\n"),
            "");
}

// The costs eat the 34.80 by which its bill has risen since. The marketer's 5 % of that come off the
// nursery's next check, with 0.09 that were rounded.
TEST(receipts, take_the_commission_on_a_bill_that_rises_when_it_is_paid) {
  std::string first = sells_and_is_paid;
  first.insert(first.find("click Shipping"), "click Nurseries\ngo #5:1\nenter 51.30\n");
  const std::string shares = "expect NM empty\npress F12\n", written = "message written\nanswer\nclose\n";
  marketer_books firm;
  EXPECT_EQ(firm.company.play("station QX-1\n" + first + shares + written +
                              "open VB\ngo VB\nenter 6001\ngo UP:1\npress Home Shift+End\nenter 60.00\n"
                              "press F10\nexpect NM empty\nclose\n" +
                              another_sale(first) +
                              "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1002\npress F10\n" + shares +
                              "message 01 has got $1.83 too much for other orders\nanswer Y\n" + written),
            "");
  amount paid = 0;
  for (const auto& [payee, cents] : firm.paid()) paid += cents;
  EXPECT_EQ(paid, 672'00);
}

// What he pays in advance is his until an invoice takes it.
TEST(receipts, of_an_order_that_was_paid_in_advance_are_shared_out_with_its_invoice) {
  std::string steps = sells_and_is_paid;
  steps.replace(
      steps.find("go NV:1\nenter 1001"), std::string::npos,
      "go AM:1\nenter 336.00\npress F10\nexpect NM empty\npress F12\nmessage 0 checks written\nanswer\n"
      "go NM\nenter GROVE\ngo NV:1\nenter 1001\ngo AM:2\nenter -336.00\nexpect GT empty\n"
      "press F10\nexpect NM empty\npress F12\nmessage 4 checks written\nanswer\n");
  marketer_books firm;
  ASSERT_EQ(firm.company.play("station QX-1\n" + steps), "");
  EXPECT_EQ(firm.paid(),
            (figures{{"01", 194'94}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", 132'06}}));
}

// His bank has kept 15.00 of it: the marketer bears that, and his account is even.
TEST(receipts, leave_the_marketer_what_has_really_come) {
  std::string steps = sells_and_is_paid;
  steps.replace(
      steps.find("expect GT = 336.00"), std::string::npos,
      "go DS:2\nenter Bank charges | -15.00\ngo AC:2\npress Home Shift+End\nenter 6500\n"
      "expect GT = 321.00\npress F10\nexpect NM empty\npress F12\nmessage 4 checks written\nanswer\n");
  marketer_books firm;
  ASSERT_EQ(firm.company.play("station QX-1\n" + steps), "");
  EXPECT_EQ(firm.paid(),
            (figures{{"01", 194'94}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", 117'06}}));
}

// 20.00 for flowers that were bad, less the commission on them: the nursery gets so much less, whether the
// memo stands on the receipt or was taken off the invoice before.
TEST(receipts, are_shared_out_less_what_a_credit_memo_takes_off_its_grower) {
  const std::pair<const char*, const char*> ways[] = {{"", "go NV:2\nenter 1002\n"},
                                                      {"click Details\ngo TO\nenter 1001\n", ""}};
  for (const auto& [credits, pays] : ways) {
    std::string steps = sells_and_is_paid;
    steps.insert(
        steps.find("open CR"),
        std::string("open ARMEMO\ngo NM\nenter GROVE | | CASE-SUN | 1 | 20.00\nclick Nurseries\ngo #0:1\n"
                    "enter 01\n") +
            credits + "press F10\nexpect NM empty\nclose\n");
    steps.replace(steps.find("expect GT = 336.00"), std::string::npos,
                  std::string(pays) +
                      "expect GT = 316.00\npress F10\nexpect NM empty\npress F12\n"
                      "message 4 checks written\nanswer\n");
    marketer_books firm;
    ASSERT_EQ(firm.company.play("station QX-1\n" + steps), "");
    EXPECT_EQ(firm.paid(),
              (figures{{"01", 175'94}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", 131'06}}));
  }
}

// 100.00 went to the nursery before: it gets the other 105.20, less 5 %. Nothing stays on the account that
// takes the receipts: where the marketer has paid the 100.00 from his own, he gets them back.
TEST(receipts, pay_the_rest_to_a_nursery_that_a_clerk_has_paid_in_part) {
  const std::pair<const char*, amount> accounts[] = {{"1010", 127'06}, {"1020", 227'06}};
  for (const auto& [account, marketer] : accounts) {
    std::string steps = sells_and_is_paid;
    steps.insert(steps.find("open CR"), std::string("open CD\nenter OAK-1 | 6001 | 100.00\ngo BK\n"
                                                    "press Home Shift+End\nenter ") +
                                            account + "\npress F10\nexpect NM empty\nclose\n");
    steps.insert(steps.find("click Shipping"), "click Nurseries\ngo NU:1\nenter OAK-1\n");
    steps.insert(0,
                 "open AP\nenter 01\ngo CODE\npress Home Shift+End\nenter OAK-1\n"
                 "message Change 01 to OAK-1\nanswer Y\npress F10\nexpect @ = Filed. Add:\nclose\n");
    marketer_books firm;
    ASSERT_EQ(firm.company.play("station QX-1\n" + steps +
                                "expect NM empty\npress F12\nmessage 4 checks written\nanswer\n"
                                "press F12\nmessage 0 checks written\nanswer\n"),
              "");
    EXPECT_EQ(firm.paid(),
              (figures{{"OAK-1", 199'94}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", marketer}}));
    EXPECT_EQ(firm.accounts()["1010"], 0);
  }
}

// At the nurseries' own prices, 240.00, 40.00 and 15.00, the broker's 3.00 come out of them: 1 %. The first
// one also bears 2.00 of freight, and 84.00 for a case that was bad, under whichever code.
TEST_F(marketer_screens, nurseries_bear_the_costs_of_a_sale_at_their_prices_and_what_was_bad) {
  ASSERT_EQ(company.play(R"(
open KO
go NM
enter GROVE | PO-900 | 4 | CASE-SUN | 10 | CARN-RED | 5 | MUM-WHT
click Nurseries
go #5:1
enter 60.00
go #5:2
enter 4.00
go #5:3
enter 3.00
click Shipping
go #4:1
enter 1.50
go #6:1
enter 0.75
press F10
expect screen QXF_POPUP_1
press F7
message processed locally
answer
expect screen QXF_POPUP_1
press F7
message processed locally
answer
expect screen QXF_POPUP_1
press F7
message processed locally
answer
close
open NV
go NM
enter GROVE
go KO
enter QX100
click Nurseries
expect #0:3 = 03
go #4:1
enter 2.00
press F10
go NM
enter GROVE
click Details
go TO
enter 1001
click Sale
go QO:1
enter 1 | CASE-SUN
click Nurseries
go #0:1
enter 01
press F10
close
open AP
enter 01
go CODE
press Home Shift+End
enter 10
message Change 01 to 10
answer Y
press F10
expect @ = Filed. Add:
close
open CR
go NM
enter GROVE
go NV:1
enter 1001
expect GT = 327.50
press F10
press F12
message 6 checks written
answer
press F12
message 0 checks written
answer
)"),
            "");
  EXPECT_EQ(company.check(), "");
  EXPECT_EQ(checks(),
            "Receipt 5001 - 10 -14390\nReceipt 5001 - 02 -3760\nReceipt 5001 - 03 -1410\n"
            "Receipt 5001 - FASTLANE -600\nReceipt 5001 - BROKER -300\nReceipt 5001 - DESMOTEK, BQ: QX100 "
            "-12290\n");
}

}
