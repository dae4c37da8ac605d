// Seed invoices by whom they are for and who writes them: customers without a record, those who are allotted
// seed, clerks who see one salesman's work, and what one firm has of its own.
#include <gtest/gtest.h>
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "rightskit/rightskit.h"
#include "scriptcomp/bindings.h"
#include "scriptcomp/scriptcomp.h"
#include "tables/name.h"
#include "tests/fixtures/session.h"

namespace {

// Each "pass" names part of a prompt that may come up without stopping the script, and what
// follows the bar is the answer to it. As the discount is declined, the totals below come from
// plain prices: 100 pounds at 3.48 are 348.00, and 5.5 % tax makes that 367.14.
const std::string asked =
    "pass Customer has Prebuy\npass Calculate a discount | N\npass below cost\n";
// An empty NA shows that F10 has filed the document and that the screen waits for the next
// customer. Scripts that expect a question on filing write the F10 themselves, because the form
// still holds the document until that is answered.
const std::string filed = "press F10\nexpect NA empty\n";

// GoogleTest makes a new fixture for each test, so every test has a company of its own, and
// numbers begin anew: 1001 for invoices, 26001 for orders, Q401 for quotations. Scripts rely on
// that when they name a document, so one more document filed early in a script shifts the numbers
// after it.
struct seed_clerks : testing::Test {
  sample_company company{"seed"};

  // The result is empty when every step went as written, which is why the tests compare it with
  // "". The common prompts go first, so a script adds only those that are peculiar to it.
  std::string play(const std::string& steps, const char* clerk = "IRIS") {
    return company.play(asked + steps, clerk);
  }
  // Brings a filed invoice up by its number. "Select:" must appear, or the steps that follow would
  // be typed into a new invoice instead of the stored one. It needs the NV screen to be open
  // already.
  static std::string found(const char* number) {
    return std::string("go NV\nenter ") + number + "\nexpect @ = Select:\n";
  }
  // How many bags Rusk has taken of the corn of which he may have 45.
  static std::string taken(const char* bags) {
    // The argument carries the comparison too, as in "= 10.0000" or "empty". F9 leaves the invoice
    // screen before the look at Rusk's record and NV is opened again after it, so this belongs
    // only where no unfiled invoice is on the screen.
    return std::string("press F9\nopen AR\nenter RUSK\nclick Varieties\nexpect USED:1 ") + bags +
           "\npress F9\nopen NV\n";
  }
  // As the administrator, who is made with the first password.
  int administer() {
    // The company must be open before an administrator can be made in it, and he must exist before
    // he signs on. The handle is returned for tests that change settings or records directly.
    const int db = company.open();
    create_administrator("IRIS", "secret");
    sign_on("IRIS", "secret");
    return db;
  }
};

TEST_F(seed_clerks, charge_nobody_without_a_record) {
  // Invoice 1002 starts as Otto's with 367.14 owed in WG. Once his code is deleted and a name is
  // typed in OO, it has to become a cash sale at the price John Doe paid, with the 399.85 in CA
  // and nothing left in WG, also after it is read back.
  EXPECT_EQ(play("open NV\ngo OO\nenter John Doe\ngo QO:1\nenter 100 | ALF301.A26\nexpect TE = CASH\n"
                 "expect CA = 399.85\n" +
                 filed + "enter OTTO\ngo QO:1\nenter 100 | ALF301.A26\nexpect WG = 367.14\n" + filed +
                 found("1002") + "go NA\npress Delete Tab\ngo OO\nenter Jane Roe\nexpect TE = CASH\n" +
                 filed + found("1002") + "expect NA empty\nexpect WG empty\nexpect CA = 399.85\n"),
            "");
  // The screens show only the documents that were called up. This looks at the company's data as a
  // whole after the script, and an empty answer means that it has nothing to report.
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_clerks, put_cash_into_the_drawer_after_card_terms_gave_way) {
  // The terms CC move the account in field CC to 1050. NET 30 has to bring the usual 1010 back, or
  // the 20 that are then paid in cash would be booked with the card receipts.
  EXPECT_EQ(play("open NV\nenter OTTO\ngo QO:1\nenter 100 | ALF301.A26\ngo TE\nenter CC\nexpect CC = 1050\n"
                 "go TE\nenter NET 30\nexpect CC = 1010\ngo CA\nenter 20\n" +
                 filed),
            "");
}

TEST_F(seed_clerks, charge_a_service_as_ordered_when_another_price_or_amount_is_emptied) {
  std::string mistakes;
  // One service at 31.00 is ordered. Either column is set to 40, which makes the amount 40.00, and
  // then emptied, which must bring back the 31.00 of the order. Both run on the same line one
  // after the other, so the second round also shows that the first left nothing behind.
  for (const std::string column : {"AM", "UP"})
    mistakes += "go " + column + ":1\npress Ctrl+A\nenter 40\nexpect AM:1 = 40.00\ngo " + column +
                ":1\npress Ctrl+A Delete Tab\nexpect AM:1 = 31.00\n";
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo DE:1\nenter Cleaning\ngo UP:1\nenter 31\n" + filed +
                 "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n" + mistakes),
            "");
}

// The inoculant goes to Kansas, where the tax is 6.5 %, whoever has ordered it there.
TEST_F(seed_clerks, ship_to_the_place_that_was_ordered_when_the_customer_is_put_right) {
  // The invoice is corrected from Linden to Otto, but the goods still go where the order said, so
  // neither customer's own place may replace SANDHILL-K. The tax shows which place was used: 6.5 %
  // of 75.00 is 4.875, rounded to 4.88.
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo ST\nenter SANDHILL-K\ngo OQ:1\nenter 10 | INOC4.2026\n" + filed +
                 "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\n" + filed + found("1001") +
                 "go NA\nenter OTTO\nexpect ST = SANDHILL-K\nexpect TM = 4.88\n"),
            "");
}

// It was ordered for a ranch in Kansas, which gets 5 % off: 134.00. Otto in Nebraska pays 241.00 a bag, and
// tax.
TEST_F(seed_clerks, correct_the_customer_of_an_invoice_before_that_of_its_order) {
  // Ten bags at 268.00 are 2,680.00, less 134.00 makes 2,546.00. For Otto ten at 241.00 are
  // 2,410.00, and 5.5 % tax makes 2,542.55. Typing SANDHILL again must restore the place, the
  // terms and the discount from the order, so the change to Otto may not have overwritten them for
  // good.
  EXPECT_EQ(play("pass belongs to | Y\npass Sales order doesn't\npass Delivery Ticket\npass Purchase Order\n"
                 "open AR\nenter SANDHILL\nclick Account\ngo DISCOUNT\nenter 5.00\npress F10\n"
                 "expect @ = Filed. Add:\npress F9\nopen KO\nenter SANDHILL\ngo CP\nenter X1\ngo OQ:1\n"
                 "enter 10 | CRN4210.4210-F\n" +
                 filed + "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n" +
                 "expect ST = SANDHILL-K\nexpect WG = 2,546.00\n" + filed + found("1001") +
                 "go NA\nenter OTTO\nexpect ST empty\nexpect TE = NET 15\nexpect WG = 2,542.55\n"
                 "go NA\nenter SANDHILL\nexpect ST = SANDHILL-K\nexpect TE = NET 30\nexpect WG = 2,546.00\n"),
            "");
}

// Rusk pays 3.45 for any alfalfa. Otto pays what he has ordered, not the 3.16 of the lot that he got, whether
// the order or the invoice is put right first.
TEST_F(seed_clerks, charge_what_was_ordered_once_the_order_has_the_right_customer) {
  // Sixteen pounds at the ordered 3.48 are 55.68; at 3.16 they would be 50.56. The same steps run
  // before and after the order is corrected, so both must lead to the same price.
  const std::string right = found("1001") + "go NA\nenter OTTO\nexpect UP:1 = 3.4800\nexpect AM:1 = 55.68\n";
  // The first correction of the invoice is not filed: the answer Y to "Abandon" drops it on F9. So
  // the second one starts from Rusk's stored invoice again, this time with an order that is
  // already Otto's.
  EXPECT_EQ(play("pass Prebuy\npass Abandon | Y\nopen KO\nenter RUSK\ngo FL\nenter 3\ngo OQ:1\n"
                 "enter 40 | ALF301\n" +
                 filed +
                 "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\ngo IN:1\n"
                 "enter ALF301.A27\ngo QS:1\nenter 16\nexpect UP:1 = 3.4500\n" +
                 filed + right + "press F9\nopen KO\ngo ON\nenter 26001\ngo NA\nenter OTTO\n" + filed +
                 "press F9\nopen NV\n" + right),
            "");
}

// 300 bags of corn were contracted, so each of the 10 is 255.00 for Rusk, not 268.00.
TEST_F(seed_clerks, charge_by_the_contract_though_that_has_the_wrong_customer_still) {
  // Three documents hang together: contract 26001 for 300 bags, order 26002 for 48 of them, and
  // the invoice for 10 of those. All are Linden's at first, at 241.00, and the quantity that sets
  // the price has to be looked up through the order to the contract.
  const std::string ordered =
                        "pass Prebuy\npass Sales order doesn't\npass exceed | Y\npass Calculate | N\n"
                        "open KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 300 | CRN4210\n" +
                        filed + "enter LINDEN\nclick Shipping\ngo CS:1\nenter 26001\nclick Order\n" +
                        "go OQ:1\nenter 48\n" + filed,
                    invoiced =
                        "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26002\nclick Sale\n"
                        "go IN:1\nenter CRN4210.4210-F\ngo QS:1\nenter 10\nexpect UP:1 = 241.0000\n" +
                        filed;
  // The invoice is corrected first and the order after it, while the contract stays Linden's
  // throughout. Both must still find the price for 300 bags, now in Rusk's class: ten at 255.00
  // are 2,550.00.
  EXPECT_EQ(play(ordered + invoiced + found("1001") + "go NA\nenter RUSK\nexpect UP:1 = 255.0000\n" +
                 "expect AM:1 = 2,550.00\n" + filed +
                 "press F9\nopen KO\ngo ON\nenter 26002\ngo NA\nenter RUSK\nexpect UP:1 = 255.0000\n"),
            "");
}

// 28 pounds of the mix are open still. It costs what its parts do, also where the cents of so few of them
// come to a little more than those of all 88 did.
TEST_F(seed_clerks, charge_another_customer_for_a_mix_that_was_shipped_in_part) {
  const std::string ordered =
                        "pass prohibited\nopen KO\nenter OTTO\ngo FX\nenter CAD\ngo FL\nenter 3\n"
                        "go IN:1\nenter PASTMIX\ngo OQ:2\nenter 44 | ALF301\ngo OQ:3\nenter 44 | BRM40\n"
                        "expect UP:1 = 4.7067\n" +
                        filed,
                    invoiced =
                        "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n"
                        "go IN:2\nenter ALF301.A26\ngo IN:3\nenter BRM40.B7\ngo QS:1\nenter 60\n" +
                        filed;
  // Cobb's price is worked out anew from the parts, per pound and to four places. The cents are
  // rounded on the amount of the open 28 pounds, not on that of 88, so a change in where rounding
  // happens shows in the last digits here.
  EXPECT_EQ(play(ordered + invoiced +
                 "press F9\nopen KO\ngo ON\nenter 26001\ngo NA\nenter COBB\nexpect UP:1 = 5.0867\n"),
            "");
}

// Sixty bags are 255.00 each for Rusk and 241.00 for Linden, though only some of them go now.
TEST_F(seed_clerks, charge_another_customer_by_all_that_was_ordered) {
  // These steps run on an invoice not yet filed, on the stored one, and at last on an order. Each
  // time 60 bags must decide the price, though only 5 go out or remain open.
  const std::string corrected = "go NA\nenter LINDEN\nexpect UP:1 = 241.0000\n";
  // Five bags at Linden's 241.00 are 1,205.00. Going back to Rusk must give 255.00, so the
  // quantity ordered may not be replaced by the one shipped. The order of 60 has 55 shipped before
  // its customer is changed, so only 5 are open then.
  EXPECT_EQ(
      play("pass Prebuy\npass exceeds credit\npass invoices\npass Calculate | N\nopen NV\nenter RUSK\ngo "
           "QO:1\n"
           "enter 60 | CRN4210.4210-F\ngo QS:1\nenter 5\n" +
           corrected + "expect AM:1 = 1,205.00\ngo NA\nenter RUSK\nexpect UP:1 = 255.0000\n" + filed +
           found("1001") + corrected + "expect AM:1 = 1,205.00\n" + filed +
           "press F9\nopen KO\nenter RUSK\ngo FL\nenter 3\ngo OQ:1\nenter 60 | CRN4210.4210-F\n" + filed +
           "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\ngo QS:1\nenter 55\n" +
           filed + "press F9\nopen KO\ngo ON\nenter 26001\n" + corrected),
      "");
}

// Walt sells to Otto, where the seed goes to.
TEST_F(seed_clerks, name_the_salesman_whatever_the_place_says) {
  // Nora was typed, so neither the place, nor another place on the stored invoice, nor another
  // customer may change her. A salesman who wasn't typed does follow the place, as
  // leave_the_salesman_with_the_place_where_he_sells shows; both rules have to hold together.
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo SA\nenter NORA\ngo ST\nenter OTTO\nexpect SA = NORA\n"
                 "go QO:1\nenter 50 | ALF301.A27\n" +
                 filed + found("1001") +
                 "go ST\nenter HOLM\nexpect SA = NORA\ngo NA\nenter RUSK\n"
                 "expect SA = NORA\n"),
            "");
}

// Rusk has a comment for the office and one for all invoices, and his order one for its own.
TEST_F(seed_clerks, see_the_comments_of_an_order_beside_the_customers) {
  // The comment with ";" must not reach the invoice, and those with "^" lose that mark there. The
  // customer's comes first and the order's after it. When the order is taken off, only its own
  // comment goes, and "Ring first" stays at the top.
  EXPECT_EQ(
      play("pass Prebuy\nopen AR\nenter RUSK\nclick Account\ngo COMMENTS:1\nenter ;Pays late\ngo COMMENTS:2\n"
           "enter ^Ring first\npress F10\nexpect @ = Filed. Add:\npress F9\nopen KO\nenter RUSK\ngo OQ:1\n"
           "enter 10 | CRN4210.4210-F\nclick Details\ngo CO:2\nenter ^Back gate\n" +
           filed + "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\nclick Details\n" +
           "expect CO:1 = Ring first\nexpect CO:2 = Back gate\nexpect CO:3 empty\n"
           "click Shipping\ngo KO:1\npress Delete\npress Enter\nclick Details\n"
           "expect CO:1 = Ring first\nexpect CO:2 empty\n"),
      "");
}

// Both go to the ranch in Kansas, which isn't taxed, in 45 days: 2,680.00 for corn.
TEST_F(seed_clerks, take_one_of_two_orders_off_again) {
  // Two orders alike are filed by running these steps twice. Place, terms and salesman are all
  // typed, so if removing the second order fell back on the customer's defaults instead of the
  // first order, as_ordered would notice.
  const std::string for_ranch =
                        "enter SANDHILL\ngo ST\nenter SANDHILL-K\ngo TE\nenter NET 45\ngo SA\nenter "
                        "NORA\ngo CP\nenter X1\ngo OQ:1\nenter 10 | CRN4210.4210-F\n" +
                        filed,
                    as_ordered = "expect ST = SANDHILL-K\nexpect TE = NET 45\nexpect SA = NORA\n",
                    without_second = "press Ctrl+Delete\n" + as_ordered;
  // The same removal is tried on an order that draws on both orders and then on an invoice. The
  // cursor must be on the second line before Ctrl+Delete. Ten bags at 268.00 are left, 2,680.00
  // without tax; twenty would be left if the goods had not gone with their order.
  EXPECT_EQ(
      play("pass Delivery Ticket\npass Purchase Order\npass Abandon | Y\nopen KO\n" + for_ranch + for_ranch +
           "click Shipping\ngo CS:1\nenter 26001\ngo CS:2\nenter 26002\ngo CS:2\n" + without_second +
           "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\ngo KO:2\nenter 26002\n"
           "go KO:2\n" +
           without_second + "expect WG = 2,680.00\n"),
      "");
}

TEST_F(seed_clerks, name_the_wrong_order_beside_a_right_one) {
  // The script files three orders for corn with this. Only the second, 26002, has P2 in CP.
  const std::string corn = "go OQ:1\nenter 10 | CRN4210.4210-F\n" + filed;
  // PR takes P2 from the second order. When 26003, which has none, replaces that, PR must become
  // empty: neither the first order nor the third can account for a P2 that is still there.
  EXPECT_EQ(play("pass Prebuy\nopen KO\nenter RUSK\n" + corn + "enter RUSK\ngo CP\nenter P2\n" + corn +
                 "enter RUSK\n" + corn +
                 "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\ngo KO:2\nenter 26002\n"
                 "expect PR = P2\ngo KO:2\nenter 26003\nexpect PR empty\n"),
            "");
}

TEST_F(seed_clerks, begin_an_allocation_with_what_the_customer_has_taken) {
  const std::string soybeans = "press F9\nopen AR\nenter RUSK\nclick Varieties\n";
  EXPECT_EQ(play("open NV\nenter RUSK\ngo QO:1\nenter 10 | SOY24.24-01\n" + filed + soybeans +
                 "go ITEM:4\nenter SOY24\ngo RULEUNIT:4\nenter U\ngo ALLOWED:4\nenter 100\npress F10\n"
                 "expect @ = Filed. Add:\n" +
                 soybeans + "expect USED:4 = 10.0000\npress F9\nopen NV\n" + found("1001") +
                 "press F8\nmessage or delete\nanswer V\nexpect NA empty\n" + soybeans +
                 "expect USED:4 = 0\n"),
            "");
}

TEST_F(seed_clerks, use_an_allocation_up_by_halves_with_half_bags) {
  // Ten bags packed as 40M BAG use only 5.0000 of the share, since that is counted in the
  // variety's usual bags, which hold twice as much.
  EXPECT_EQ(play("pass this season\nopen NV\nenter RUSK\ngo QO:1\nenter 10 | CRN5518.5518-F\nclick Shipping\n"
                 "go PK:1\nenter 40M BAG\n" +
                 filed + "press F9\nopen AR\nenter RUSK\nclick Varieties\nexpect USED:1 = 5.0000\n"),
            "");
}

// Rusk has 5 % off within 30 days usually, but not on this order.
TEST_F(seed_clerks, type_the_customer_of_an_order_once_more) {
  // NET 60 is expected when the order is taken over and once more after RUSK is typed again.
  // Typing the same customer looks like a change of customer, which would otherwise fetch his
  // usual terms.
  const std::string as_ordered = "expect TE = NET 60\n", again = "go NA\nenter RUSK\n" + as_ordered;
  // The steps run in an order that takes over 26001, which is then abandoned, and in an invoice
  // for it. Both screens must treat the repeated customer alike.
  EXPECT_EQ(play("open KO\nenter RUSK\ngo TE\nenter NET 60\ngo OQ:1\nenter 10 | CRN4210.4210-F\n" + filed +
                 "click Shipping\ngo CS:1\nenter 26001\n" + as_ordered + again +
                 "press F9\nmessage Abandon\nanswer Y\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\n" +
                 as_ordered + again),
            "");
}

// The second order was to be paid later, and is Walt's. Where the invoice is owed, a clerk has typed.
TEST_F(seed_clerks, take_an_order_off_a_filed_invoice) {
  const std::string corn = "go OQ:1\nenter 10 | CRN4210.4210-F\n" + filed;
  // Account 1105 is made first, and marked with RECEIVE, so that it can be typed in TN. With both
  // orders on the invoice the second one's NET 60 counts. After its removal the terms and salesman
  // are the first order's, NET 30 and NORA, but 1105 came from the clerk and so stays.
  EXPECT_EQ(play("open GL\nenter 1105 | Owed by dealers\nclick RECEIVE\npress F10\nclose\n"
                 "open KO\nenter RUSK\ngo TE\nenter NET 30\n" +
                 corn + "enter RUSK\ngo TE\nenter NET 60\ngo SA\nenter WALT\n" + corn +
                 "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\ngo KO:2\nenter 26002\n" +
                 "go TN\nenter 1105\n" + filed + found("1001") +
                 "expect TE = NET 60\ngo KO:2\npress Ctrl+Delete\nexpect TE = NET 30\n" +
                 "expect SA = NORA\nexpect TN = 1105\n"),
            "");
}

// Rusk has ordered what is for Otto, who pays within 15 days.
TEST_F(seed_clerks, take_an_order_off_after_the_customer_was_corrected) {
  const std::string order = "enter RUSK\ngo TE\nenter NET 60\ngo OQ:1\nenter 10 | CRN4210.4210-F\n" + filed,
                    ottos = "expect TE = NET 15\nexpect SA = WALT\n";
  // The field that names an order is CS on the order screen and KO on the invoice, so it is passed
  // in. Otto's NET 15 and WALT are expected before and after the second order is removed: the
  // order that remains is Rusk's at NET 60, and its terms may not come back.
  const auto corrected = [&](const std::string& f) {
    return "click Shipping\ngo " + f + ":1\nenter 26001\ngo " + f + ":2\nenter 26002\ngo NA\nenter OTTO\n" +
           ottos + "go " + f + ":2\npress Ctrl+Delete\n" + ottos;
  };
  EXPECT_EQ(play("pass belongs to | Y\npass Sales order doesn't\npass Abandon | Y\nopen KO\n" + order +
                 order + corrected("CS") + "press F9\nopen NV\n" + corrected("KO")),
            "");
}

// Of two orders the later line's counts: the first was the wrong one, at once or after filing.
TEST_F(seed_clerks, correct_the_first_of_two_orders) {
  const std::string corn = "go OQ:1\nenter 10 | CRN4210.4210-F\n" + filed,
                    right = "go KO:1\nenter 26003\nexpect TE = NET 45\nexpect SA = WALT\n";
  // Rusk's orders differ only in their terms, 30, 45 and 60 days, and the second has WALT as well.
  // The terms on the invoice thus tell which order they were taken from.
  const auto order = [&](const std::string& days) {
    return "enter RUSK\ngo FL\nenter 3\ngo TE\nenter NET " + days + "\n";
  };
  EXPECT_EQ(play("open KO\n" + order("30") + corn + order("45") + "go SA\nenter WALT\n" + corn + order("60") +
                 corn + "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\ngo KO:2\nenter 26002\n" +
                 right + "go KO:1\nenter 26001\n" + filed + found("1001") + "click Shipping\n" + right),
            "");
}

// The first order goes to Linden, who has an agreement for the corn's trait: 35.00 a bag, not 38.50.
TEST_F(seed_clerks, owe_the_trait_of_whoever_gets_the_seed_in_the_end) {
  const std::string orders =
      "go KO:1\nenter 26001\ngo KO:2\nenter 26002\nclick Fees\nexpect ZO:2 empty\nexpect TFP:2 = 38.5000\n";
  // Both orders are Pine's and differ in where they go. The one for Linden has to be named first
  // on the invoice, or his place would be the last one and the test would show nothing of a fee
  // left behind.
  EXPECT_EQ(play("pass ORGANIC\nopen KO\nenter PINE\ngo ST\nenter LINDEN\ngo OQ:1\nenter 10 | BRM40.B7\n" +
                 filed + "enter PINE\ngo ST\nenter PINE\ngo OQ:1\nenter 10 | CRN4210.4210-F\n" + filed +
                 "press F9\nopen NV\nclick Shipping\n" + orders),
            "");
}

// Rusk's quotations and orders say 5 % off within 30 days, but for the second one. He agreed to NET 60 on the
// order, and to NET 45 on the invoice.
TEST_F(seed_clerks, correct_the_order_that_a_filed_document_names) {
  const std::string corn = "go OQ:1\nenter 10 | CRN4210.4210-F\n" + filed, rusk = "enter RUSK\n";
  // Order 26001 is made from Q401 and then given Q402: the salesman follows the new quotation, but
  // the typed NET 60 stays. The invoice first names 26002 and then 26001: again WALT comes along,
  // while its own NET 45 outweighs the NET 60 of the order.
  EXPECT_EQ(
      play("open QUOTE\n" + rusk + corn + rusk + "go SA\nenter WALT\n" + corn + "press F9\nopen KO\n" + rusk +
           "click Shipping\ngo CS:1\nenter Q401\ngo TE\nenter NET 60\n" + filed +
           "go ON\nenter 26001\nexpect @ = Select:\ngo CS:1\nenter Q402\nexpect SA = WALT\n" +
           "expect TE = NET 60\n" + filed + rusk + corn +
           "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26002\ngo TE\nenter NET 45\n" + filed +
           found("1001") + "click Shipping\ngo KO:1\nenter 26001\nexpect SA = WALT\nexpect TE = NET 45\n"),
      "");
}

// Corn costs Otto 241.00 a bag and Pine 268.00, and his sales go to an account of their own. Oats are listed
// for Otto's class alone, and the account of an order's line was typed.
TEST_F(seed_clerks, correct_the_customer_before_and_after_the_sale_is_filed) {
  EXPECT_EQ(
      play("pass ORGANIC\npass Prebuy\nopen INVENTORY\nenter OATS9 | Oats 9 | OATS | GRAIN | 50LB BAG | B\n"
           "click Details\ngo BUSHEL\nenter 32LB\n"
           "click Prices\ngo PRICE\nenter 12 | | 50LB | D\npress F10\nexpect @ = Filed. Add:\npress F9\n"
           "open NV\nenter OTTO\ngo QO:1\nenter 10 | CRN4210.4210-F | 5 | OATS9\ngo UM:2\nenter U\n"
           "expect UP:2 = 12.0000\ngo NA\nenter PINE\n"
           "message No price is listed for this customer. Please check line 2\nanswer\n"
           "expect UP:1 = 268.0000\nexpect UP:2 = 12.0000\ngo QO:2\npress Ctrl+Delete\n" +
           filed + found("1001") + "go NA\nenter OTTO\nexpect UP:1 = 241.0000\nexpect LG:1 = 4030\n" +
           "expect SA = WALT\nexpect TE = NET 15\n" + filed +
           "press F9\nopen KO\nenter LINDEN\ngo OQ:1\nenter 10 | CRN4210.4210-F\ngo LG:1\n" +
           "enter 4020\ngo NA\nenter OTTO\nexpect LG:1 = 4020\n"),
      "");
}

TEST_F(seed_clerks, leave_the_department_with_whom_it_came) {
  // Linden's sales account is 4010.10, and its end gives the department .10. That came with the
  // customer and wasn't typed, so Pine, who has none, must leave DP empty.
  EXPECT_EQ(
      play("pass ORGANIC\nopen AR\ngo CODE\nenter LINDEN\nclick Account\ngo SALES\nenter 4010.10\npress F10\n"
           "expect CODE empty\npress F9\nopen NV\nenter LINDEN\nexpect DP = .10\ngo NA\nenter PINE\n"
           "expect DP empty\n"),
      "");
}

TEST_F(seed_clerks, book_a_stored_invoice_in_the_department_to_which_it_is_given) {
  const std::string details = "click Details\ngo DP\nenter ";
  // The department goes into both accounts of a line, sales and cost: 4020 and 5020 with .20 after
  // them. Because .10 was filed before, the old ending has to be replaced on lines that are
  // already stored, and the result is read back from a second filing.
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | ALF301.A26\n" + details + ".10\n" + filed +
                 found("1001") + details + ".20\n" + filed + found("1001") +
                 "expect LG:1 = 4020.20\nexpect HC:1 = 5020.20\n"),
            "");
}

TEST_F(seed_clerks, have_the_usual_account_again_where_they_have_emptied_one) {
  // Emptying a field and leaving it with Enter asks for the usual value, not for none. The invoice
  // gets 1100, 2100 and 1010 back this way, and the order its 1100 in AG.
  const std::string empty = "press Ctrl+A Delete Enter\n";
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo TN\n" + empty + "expect TN = 1100\ngo TG\n" + empty +
                 "expect TG = 2100\ngo CC\n" + empty +
                 "expect CC = 1010\npass Abandon | Y\npress F9\nopen KO\n"
                 "enter LINDEN\ngo AG\n" +
                 empty + "expect AG = 1100\n"),
            "");
}

// The rate of 3 % and NET 90 were filed.
TEST_F(seed_clerks, see_no_wrong_terms_or_tax_rate_again_that_they_have_emptied) {
  const std::string empty = "press Ctrl+A Delete Enter\n";
  // Emptying alone would not show whether the filed 3 % and NET 90 are still remembered. The
  // change to Otto and back to Linden fetches the values again, and these must be Linden's own,
  // 5.5 % and 30 days.
  EXPECT_EQ(play("pass brings\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | ALF301.A26\ngo XR\nenter 3\ngo TE\n"
                 "enter NET 90\n" +
                 filed + found("1001") + "go XR\n" + empty + "go TE\n" + empty +
                 "go NA\nenter OTTO\ngo NA\nenter LINDEN\nexpect XR = 5.5000\nexpect TE = NET 30\n"),
            "");
}

// The alfalfa is always sold in .20.
TEST_F(seed_clerks, leave_seed_in_its_own_department_when_that_of_the_invoice_is_put_right) {
  const std::string details = "click Details\ngo DP\nenter ";
  // While the invoice is in .20 both lines end alike, though the alfalfa has that from its own
  // record and the brome only from the invoice. With .10 typed, only the second line may follow.
  // So the ending of the account is not enough to tell where it came from.
  EXPECT_EQ(play("open INVENTORY\nenter ALF301\nclick Details\ngo SALES\nenter 4020.20\npress F10\n"
                 "expect CODE empty\npress F9\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | ALF301.A26\n"
                 "go QO:2\nenter 10 | BRM40.B7\n" +
                 details + ".20\n" + filed + found("1001") + details +
                 ".10\nexpect LG:1 = 4020.20\nexpect LG:2 = 4020.10\n"),
            "");
}

TEST_F(seed_clerks, book_another_variety_on_a_stored_invoice_to_its_own_account) {
  // The corn must get its own 4010. Keeping 4020.20 would book it with the alfalfa, and the stored
  // line may not pass for one whose account was typed.
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | ALF301.A26\nclick Details\ngo DP\nenter .20\n" +
                 filed + found("1001") +
                 "expect LG:1 = 4020.20\nclick Sale\ngo IN:1\nenter CRN4210.4210-F\nexpect LG:1 = 4010\n"),
            "");
}

TEST_F(seed_clerks, keep_what_they_typed_beside_a_wrong_customer_or_date) {
  // Place, tax rate, due date, salesman, account and terms stay as typed when the customer or the
  // date is changed. The department is the exception: with Linden the lines go to 4020 and 5020
  // without the .20 given for Otto. F6 clears the first invoice without filing, so the second one
  // is 1001.
  EXPECT_EQ(
      play("pass Consider adjusting\nopen NV\nenter LINDEN\ngo ST\nenter RUSK-E\ngo XR\nenter 4.25\n"
           "click Details\ngo DU\nenter 02152027\ngo NA\nenter RUSK\nexpect ST = RUSK-E\n"
           "expect XR = 4.2500\nexpect DU = 02152027\ngo DT\nenter 01122027\nexpect DU = 02152027\npress F6\n"
           "enter OTTO\ngo QO:1\nenter 10 | BRM40.B7\ngo SA\nenter NORA\ngo TN\nenter 1100.10\n"
           "click Details\ngo DP\nenter .20\n" +
           filed + found("1001") +
           "go TE\npress Ctrl+A\nenter NET 45\ngo NA\nenter LINDEN\nexpect SA = NORA\n"
           "expect TN = 1100.10\nexpect LG:1 = 4020\nexpect HC:1 = 5020\ngo NA\nenter OTTO\n"
           "expect TE = NET 45\n"),
      "");
}

TEST_F(seed_clerks, repeat_the_last_customer_of_any_invoice) {
  // The last customer is remembered across screens: Linden is typed on an invoice and recalled on
  // a credit memo. The "+" works as soon as it is typed, without Enter.
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | ALF301.A26\n" + filed +
                 "press F9\nopen ARMEMO\ngo NA\ntype +\nexpect NA = LINDEN\n"),
            "");
}

TEST_F(seed_clerks, leave_the_salesman_with_the_place_where_he_sells) {
  // Nobody has typed a salesman here, so he follows the place: WALT for Linden, NORA for Rusk, and
  // WALT again for RUSK-E, which has another one than Rusk's main place.
  EXPECT_EQ(
      play("open NV\nenter LINDEN\nexpect SA = WALT\nclick Shipping\ngo ST\nenter RUSK\nexpect SA = NORA\n"
           "go ST\nenter RUSK-E\nexpect SA = WALT\n"),
      "");
}

TEST_F(seed_clerks, find_an_invoice_by_how_its_seed_was_packed_and_when_it_was_tested) {
  // The soybeans on 1001 are there as the invoice that must not be found. The value is typed
  // without Enter into an empty form and F4 F3 searches by that field, first the test date and
  // then, after F6, the package. Both have to lead to 1002.
  EXPECT_EQ(
      play("pass Calculate a discount | N\nopen NV\nenter LINDEN\ngo QO:1\nenter 1 | SOY24.24-01\npress F10\n"
           "expect NA empty\nenter LINDEN\ngo QO:1\nenter 1 | CLV12.C3\nclick Seed\ngo TD:1\n"
           "enter 07012025\npress F10\nexpect NA empty\nclick Seed\ngo TD:1\ntype 07012025\npress F4 F3\n"
           "expect NV = 1002\nexpect @ = Select:\npress F6\nclick Shipping\ngo PK:1\ntype 50LB BAG\n"
           "press F4 F3\nexpect NV = 1002\n"),
      "");
}

TEST_F(seed_clerks, charge_no_customer_who_must_pay_at_once) {
  // NET 30 is turned back into CASH for Cobb. Terms of CC are accepted, as a card pays at once
  // too, and WG must be empty since nothing is owed.
  EXPECT_EQ(play("pass prohibited from charging\nopen NV\nenter COBB\ngo TE\nenter NET 30\nexpect TE = CASH\n"
                 "go TE\nenter CC\ngo QO:1\nenter 100 | ALF301.A26\nexpect WG empty\n" +
                 filed),
            "");
}

// What was typed for one invoice isn't where the next customer owes.
TEST_F(seed_clerks, charge_only_whom_they_may) {
  // The setting has to be in place before the script runs, as the refusal of Cobb depends on it.
  ASSERT_TRUE(put_setting(administer(), "ALLOWCASHSALES", "N"));
  // After Linden's invoice is filed, TN must show 1100 again and not the 1105 typed for it. Cobb
  // is refused with two messages and the cursor returns to NA, from where Otto, who has terms, is
  // accepted.
  EXPECT_EQ(play("open GL\nenter 1105 | Owed by dealers\nclick RECEIVE\npress F10\nclose\nopen NV\n"
                 "enter LINDEN\ngo QO:1\nenter 100 | ALF301.A26\ngo TN\nenter 1105\n" +
                 filed +
                 "expect TN = 1100\nenter COBB\nmessage prohibited from charging\nanswer\n"
                 "message Sales to CASH customers not allowed\nanswer\nexpect at NA\n"
                 "enter OTTO\nexpect TE = NET 15\n"),
            "");
}

// Otto may owe 15,000.00. What he was only quoted isn't among his open orders.
TEST_F(seed_clerks, ask_before_a_quotation_goes_beyond_the_limit) {
  // A hundred bags at 241.00 with 5.5 % tax are 25,425.50, beyond the limit. The answer Y files
  // the quotation all the same, while N must keep the invoice on the screen with its amount, so
  // that the clerk can change it.
  EXPECT_EQ(
      play("open QUOTE\nenter OTTO\ngo OQ:1\nenter 100 | CRN4210.4210-F\npress F10\n"
           "message credit limit - file anyway\nanswer Y\nexpect NA empty\npress F9\nopen NV\nenter OTTO\n"
           "click Shipping\ngo KO:1\nenter Q401\nexpect WG = 25,425.50\npress F10\n"
           "message credit limit - file anyway\nanswer N\nexpect WG = 25,425.50\n"),
      "");
}

// Both have taken the same 10 bags over.
TEST_F(seed_clerks, ask_before_an_order_is_shipped_twice) {
  // Used twice in a row, this opens a second invoice above the first, and both take the 10 bags
  // while they are still open.
  const std::string invoice = "open NV\nenter OTTO\nclick Shipping\ngo KO:1\nenter 26001\nexpect QO:1 = 10\n";
  // The upper invoice is filed first and F9 returns to the lower. Its 10 bags were taken over
  // before that, so the order has to be looked at again on filing. After N the invoice is still
  // there, unfiled.
  EXPECT_EQ(play("pass has been used\nopen KO\nenter OTTO\ngo OQ:1\nenter 10 | CRN4210.4210-F\n" + filed +
                 "press F9\n" + invoice + invoice + filed +
                 "press F9\npress F10\nmessage Order 26001 has been changed, or used\nanswer N\n"
                 "expect QO:1 = 10\n"),
            "");
}

TEST_F(seed_clerks, ask_when_an_order_got_another_price_place_or_seed_while_it_was_invoiced) {
  // Three rounds change the order behind an open invoice: the price, then the place, then the
  // seed. Each time F10 must ask, and typing 26001 again takes the order over afresh. The new seed
  // is given the same price of 200.00, so only the seed differs, and the empty IN:2 shows that the
  // line was replaced, not added.
  EXPECT_EQ(play("open KO\nenter OTTO\ngo OQ:1\nenter 10 | CRN4210.4210-F\n" + filed + "press F9\n" +
                 "open NV\nenter OTTO\nclick Shipping\ngo KO:1\nenter 26001\nopen KO\ngo ON\nenter 26001\n" +
                 "go UP:1\nenter 200.00\n" + filed + "press F9\npress F10\n" +
                 "message Order 26001 has been changed\nanswer N\n" +
                 "go KO:1\nenter 26001\nclick Sale\nexpect UP:1 = 200.0000\n" +
                 "open KO\ngo ON\nenter 26001\ngo ST\nenter COBB\n" + filed + "press F9\npress F10\n" +
                 "message Order 26001 has been changed\nanswer N\nclick Shipping\ngo KO:1\nenter 26001\n" +
                 "expect ST = COBB\nopen KO\ngo ON\nenter 26001\n" +
                 "go IN:1\nenter CRN5518\ngo UP:1\nenter 200.00\n" + filed + "press F9\npress F10\n" +
                 "message Order 26001 has been changed\nanswer N\nclick Shipping\ngo KO:1\nenter 26001\n" +
                 "click Sale\nexpect IN:1 = CRN5518\nexpect QO:1 = 10\nexpect IN:2 empty\n"),
            "");
}

// Several may ship from a contract for 100 bags, but only while it has enough: 30 are left for the second 60.
TEST_F(seed_clerks, ask_before_a_contract_gives_more_than_it_has) {
  // Each call opens one more invoice on top of the others. All are opened before any is filed, so
  // each is offered the full 100 bags.
  const auto invoice = [](const char* quantity) {
    return std::string(
               "open NV\nenter OTTO\nclick Shipping\ngo KO:1\nenter 26001\nexpect QO:1 = 100\n"
               "click Sale\ngo QO:1\nenter ") +
           quantity + "\n";
  };
  const std::string asked_again = "message Order 26001 has been changed, or used\nanswer N\n";
  EXPECT_EQ(play("pass credit limit | Y\npass has been used.\nopen KO\nenter OTTO\ngo FL\nenter 3\ngo OQ:1\n"
                 "enter 100 | CRN4210.4210-F\n" +
                 filed + "press F9\n" + invoice("60") + invoice("30") + invoice("40") + filed + "press F9\n" +
                 filed + "press F9\npress F10\n" + asked_again +
                 "expect QO:1 = 60\nclick Shipping\ngo KO:2\nenter 26001\nexpect QO:2 = 30\npress F10\n" +
                 asked_again),
            "");
}

TEST_F(seed_clerks, ask_before_they_ship_from_a_contract_that_was_repriced_or_deleted_meanwhile) {
  // "back" leaves the contract for the invoice beneath it and tries to file that.
  const std::string contract = "open KO\ngo ON\nenter 26001\n", back = "press F9\npress F10\n";
  // Only 10 of 10 bags are drawn, so the quantity gives no reason to ask; the price of 200 must be
  // enough. Once the contract is deleted, the message has to say so instead, and after N the
  // invoice keeps its 10 bags.
  EXPECT_EQ(
      play("pass has been used.\nopen KO\nenter OTTO\ngo FL\nenter 3\ngo OQ:1\nenter 10 | CRN4210.4210-F\n" +
           filed + "press F9\nopen NV\nenter OTTO\nclick Shipping\ngo KO:1\nenter 26001\n" + contract +
           "click Order\ngo UP:1\nenter 200\n" + filed + back +
           "message Order 26001 has been changed\nanswer N\n" + contract +
           "press F8\nmessage delete\nanswer D\nexpect NA empty\n" + back +
           "message 26001 has been deleted\nanswer N\nexpect QO:1 = 10\n"),
      "");
}

TEST_F(seed_clerks, credit_only_the_customer_who_was_charged) {
  // Bags sold must be negative on a credit, whether it names an invoice or not, and the invoice
  // must be the customer's. Fifty pounds at 3.45 are the 172.50 in PD. That memo is voided and one
  // for all 100 is filed, so reviving the first would credit 150 of 100 pounds, and the clerk is
  // asked.
  EXPECT_EQ(
      play(
          "pass Document is paid | Y\nopen NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.A26\n" + filed +
          "press F9\nopen ARMEMO\nenter RUSK\ngo QO:1\nenter 50 | ALF301.A26\npress F10\nmessage debit memo\n"
          "answer N\nmessage below 0\nanswer\nexpect at QO\nclick Details\ngo TO\nenter 1001\npress F10\n"
          "message below 0\nanswer\nexpect at QO\nenter -50\ngo NA\n"
          "enter LINDEN\npress F10\nmessage belong to customer\nanswer\nexpect at TO\ngo NA\n"
          "enter RUSK\n" +
          filed + "press F9\nopen NV\n" + found("1001") + "expect PD = 172.50\n" +
          "go NV\nenter 1002\nexpect screen ARMEMO\nexpect TO = 1001\npress F8\nmessage or delete\nanswer V\n"
          "enter RUSK\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter -100 | ALF301.A26\n" +
          filed + "go NV\nenter 1002\npress F8\nmessage delete\nanswer U\n" +
          "message Credit is more than the invoice has charged\nanswer N\nexpect NV = 1002\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_clerks, count_what_a_customer_has_taken_of_his_share) {
  // The count follows the invoice through filing, correction and voiding: 10, 12, then 0. With the
  // new year it begins again, so the 10 bags sold just before no longer count, and 3 sold
  // afterwards make 3, not 13.
  EXPECT_EQ(
      play("open NV\nenter RUSK\ngo QO:1\nenter 10 | CRN5518.5518-F\n" + filed + taken("= 10.0000") +
           found("1001") + "go QS:1\nenter 12\n" + filed + taken("= 12.0000") + found("1001") +
           "press F8\nmessage or delete\nanswer V\nexpect @ = Add:\n" + taken("= 0.0000") +
           "enter RUSK\ngo QO:1\nenter 10 | CRN5518.5518-F\n" + filed + "press F9\ntoday BNY\nopen NV\n" +
           taken("empty") + "enter RUSK\ngo QO:1\nenter 3 | CRN5518.5518-F\n" + filed + taken("= 3.0000")),
      "");
  EXPECT_EQ(company.check(), "");
}

// Of 6 and 5 bags that are sold ahead, 5 are voided when the new year has come.
TEST_F(seed_clerks, count_what_is_dated_in_the_next_year_when_that_begins) {
  char now[12];
  // The date is written as mmddyyyy, so the year begins at the fifth character: from "03142027"
  // the 2027 is read and 2028 results. It is worked out from today, so that the test holds in any
  // year.
  const int next_year = std::atoi(date_day_to_mmddyyyy(today(), now) + 4) + 1;
  const std::string sold_ahead =
      "enter RUSK\ngo DT\nenter 0101" + std::to_string(next_year) + "\ngo QO:1\nenter ";
  // Invoices 1002 and 1003 are dated January 1 and stay out of this year's count, which is 10.
  // When the year begins, their 6 and 5 bags make 11, without the 10 of the old year. Voiding 1003
  // leaves 6.
  EXPECT_EQ(play("open NV\nenter RUSK\ngo QO:1\nenter 10 | CRN5518.5518-F\n" + filed + sold_ahead +
                 "6 | CRN5518.5518-F\n" + filed + sold_ahead + "5 | CRN5518.5518-F\n" + filed +
                 taken("= 10.0000") + "press F9\ntoday BNY\nopen NV\n" + taken("= 11.0000") + found("1003") +
                 "press F8\nmessage or delete\nanswer V\nexpect @ = Add:\n" + taken("= 6.0000")),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_clerks, see_and_sell_what_they_may) {
  const int db = administer();
  // The record of the salesman is needed twice: to name her users in it, and to link the user made
  // below with it.
  const mlDMA nora = get::find_exact(T_NAME, name::index::code, "NORA");
  record_ptr salesman(rcredl(db, nora));  // it names the users who work for her
  occ_put_text(salesman.get(), name::text::search_names, 2, "NORA");
  rcwrtd(db, salesman);
  // The limit to WH2 and WH3 holds for where the seed lies, apart from the limit to one salesman's
  // customers; the script meets both.
  ASSERT_TRUE(put_setting(db, "LSV", "Y") && put_setting(db, "LIMITLOCATION", "WH2;WH3"));
  // Nora may open, file, edit and refile invoices, but own_salesman_only narrows all that to her
  // customers' documents. The link to her record at the end says whose those are.
  ASSERT_TRUE(put_user({"NORA",
                        "",
                        {area::sales | area::inventory, area::seed},
                        {{area::sales, right_to::sales_invoices,
                          may::open | may::file | may::edit | may::refile | may::own_salesman_only}},
                        true,
                        nora},
                       "secret"));
  company.close();
  // Iris files an invoice for Linden, whose salesman is WALT. It becomes 1001, which Nora is to be
  // refused, so this must have succeeded before her script has any meaning.
  ASSERT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | ALF301.A26\n" + filed), "");
  // Rusk is Nora's own customer, so she may file and correct 1002. The bromegrass lot of her last
  // invoice is refused for its location, though its customer is hers.
  EXPECT_EQ(play("open NV\ngo NV\nenter 1001\nmessage belongs to another\nanswer\nexpect NA empty\n"
                 "enter RUSK\ngo QO:1\nenter 10 | ALF301.A27\n" +
                     filed + found("1002") + "go QS:1\nenter 5\n" + filed +
                     "enter RUSK\ngo QO:1\nenter 10 | BRM40.B7\npress F10\nmessage limited to location\n",
                 "NORA"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_clerks, of_one_firm_mark_pallets_that_leave_by_truck) {
  ASSERT_TRUE(put_setting(administer(), "FIRM CODE", "KESTOVARN"));
  company.close();
  // The bracketed text in SV is what tells that the load leaves by truck, so it has to be typed
  // before the double-click on PT:1 fills P1:1.
  EXPECT_EQ(
      play("open NV\nenter OTTO\ngo QO:1\nenter 50 | ALF301.A26\nclick Details\ngo SV\nenter [TRUCK 4]\n"
           "click Shipping\ndouble-click PT:1\nexpect P1:1 = 2610016\n"),
      "");
}

// Its list is no default: the next invoice begins without a treatment.
TEST_F(seed_clerks, choose_a_treatment_that_suits_the_variety) {
  // CORN lists FS and FSI, and both are then entered under their codes. Ctrl+Down opens the choice
  // on the line for corn, and Home Enter takes the first. After filing TR:1 must be empty, while
  // the stored invoice still has FS.
  EXPECT_EQ(play("open TREATMENTS\nenter CORN | | | | | FS,FSI\ngo CODE\nenter FS | Red fungicide\n"
                 "enter FSI | FSI; - and insecticide\npress F10\nexpect menu\n"
                 "open NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\nclick Seed\ngo TR:1\n"
                 "press Ctrl+Down\npress Home Enter\nexpect TR:1 = FS\nclick Sale\n" +
                 filed + "expect TR:1 empty\n" + found("1001") + "expect TR:1 = FS\n"),
            "");
}

TEST_F(seed_clerks, of_one_firm_book_costs_where_the_sale_is_booked) {
  ASSERT_TRUE(put_setting(administer(), "FIRM CODE", "KESTOVARN"));
  company.close();
  // Only the sales account is typed. Its .10 must reach the cost account too, at once and after
  // the invoice is read back.
  const std::string shown = "expect LG:1 = 4020.10\nexpect HC:1 = 5020.10\n";
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | ALF301.A26\ngo LG:1\nenter 4020.10\n" + shown +
                 filed + found("1001") + shown),
            "");
  EXPECT_EQ(company.check(), "");
}

// 10 bags of 25 pounds at 3.00 a pound.
TEST_F(seed_clerks, type_a_digit_for_a_package_and_the_price_of_a_pound) {
  const int db = administer();
  ASSERT_TRUE(put_setting(db, "UPRICE_IS_PER_LB", "Y") && put_setting(db, "UOM3", "25LB BAG"));
  company.close();
  // Digit 3 stands for the package set as UOM3, while 4 has none and is refused. The price is
  // shown for a bag, 87.00 or 25 times 3.48, but what the clerk types is for a pound: 3.00 times
  // 25 times 10 is 750.00.
  EXPECT_EQ(
      play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | ALF301.A26\ngo UM:1\nenter 4\nmessage No definition\n"
           "answer\nenter 3\nexpect UM:1 = E\nexpect UP:1 = 87.0000\ngo UP:1\nenter 3\n"
           "expect AM:1 = 750.00\n"),
      "");
}

// 40.00 are for a pound, also of the corn that was named by mistake.
TEST_F(seed_clerks, charge_the_price_of_the_right_seed_whatever_the_company_lets_stand) {
  const int db = administer();
  ASSERT_TRUE(put_setting(db, "UPRICE_IS_PER_LB", "Y") && put_setting(db, "CHANGE NV PRICE", "N"));
  company.close();
  // It begins with a line break because it is put behind "open NV" and "press F6", which have
  // none.
  const std::string wrong = "\nenter RUSK\ngo QO:1\nenter 100 | CRN4210.4210-F\n",
                    right = "go IN:1\nenter ALF301.A27\n";
  // A price that was fetched for the corn gives way to the alfalfa's, and 100 pounds at 3.45 are
  // 345.00, although the company doesn't let clerks change prices. A typed 40 stays with the line
  // when the seed is replaced, but goes when the seed is deleted.
  EXPECT_EQ(play("open NV" + wrong + right + "expect AM:1 = 345.00\npress F6" + wrong +
                 "go UP:1\nenter 40\n" + right +
                 "expect UP:1 = 40.0000\ngo IN:1\npress Delete Enter\n"
                 "expect UP:1 empty\n"),
            "");
}

TEST_F(seed_clerks, write_a_monthly_invoice_from_a_memorized_one) {
  const std::string used = "open MEMORIZED\nexpect US:1 = ";
  // The first invoice is 1001, so the one written from "Monthly" is 1002, with the same 345.00.
  // Its use is counted when it is filed, which US:1 shows on return to the list, and taken back
  // when it is voided.
  EXPECT_EQ(play("open NV\nenter RUSK\ngo QO:1\nenter 100 | ALF301.A26\npress Ctrl+F10\n"
                 "expect screen MEMDOCSAVE\nenter Monthly\ntype 2\npress F10\nexpect screen NV\n"
                 "open MEMORIZED\npress F10\nexpect screen NV\nexpect NV = 1002\nexpect GT = 345.00\n" +
                 filed + "press F9\n" + "expect screen MEMORIZED\nexpect US:1 = 1\npress F9\n" +
                 found("1002") + "press F8\nmessage or delete\nanswer V\nexpect @ = Add:\n" + used + "0\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// For programs that print freight papers: 20 pounds, 2 bags of 50 and a service.
TEST_F(seed_clerks, have_invoices_weighed_by_programs) {
  ASSERT_EQ(
      play("open NV\nenter OTTO\ngo QO:1\nenter 20 | ALF301.A26 | 2 | BRM40.B7\ngo UM:2\nenter U\n" + filed),
      "");
  company.open();
  // It is static so that the function bound below can reach it without a capture. A lambda that
  // captured anything could not be turned into a plain function pointer by the "+".
  static double weighed;
  zex_bind(
      "tell", +[](double pounds) { weighed = pounds; });
  // The program gets the invoice by the address of its record, which is written into its text as a
  // number.
  const mlDMA invoice = get::find_exact(T_SEED_INVOICE, 1, "1001");
  char cause[300] = "";
  // The buffer starts out filled with zeros and one byte less is offered than it has, so the cause
  // ends properly even if it fills all that was offered.
  zex_program* const p =
      zex_compile(("tell(TotalNVPounds(" + std::to_string(invoice) + "))").c_str(), cause, sizeof cause - 1);
  // This has to stop the test, since the program is run and freed below.
  ASSERT_TRUE(p) << cause;
  zex_run_main(p);
  zex_free(p);
  // Twenty pounds and two units of 50 make 120, a whole number that a double holds exactly, so
  // comparing without a tolerance is fine.
  EXPECT_EQ(weighed, 120);
}

}
