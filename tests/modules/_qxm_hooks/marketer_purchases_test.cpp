// Purchases that the orders of a flower marketer make.
#include "marketer.h"
#include "bookkit/bookkit.h"
#include "rightskit/rightskit.h"
#include "tables/inventory.h"
#include "tables/vb.h"

namespace {

// What the nursery is owed, and what has come from it, follow the order line by line.
TEST(purchases, of_a_changed_order_are_those_of_one_that_was_always_so) {
  // Two firms reach the same order, one by way of a change and one at once, and their accounts
  // must not differ.
  marketer_books changed, always;
  ASSERT_EQ(changed.buy("enter GROVE | PO-1 | 10 | CARN-RED | 5 | CARN-WHT | 3 | CARN-RED"), "");
  // Gives purchase invoice 6001 the nursery's own number, which nothing in the order knows. It is
  // there to see whether sending the order again keeps it.
  ASSERT_EQ(
      changed.company.play("open VB\ngo VB\nenter 6001\ngo VI\npress Home Shift+End\nenter N-17\npress F10\n"
                           "expect NM empty"),
      "");
  ASSERT_EQ(changed.buy("go KO\nenter QX100\ngo QO:1\nenter 20\ngo IN:2\npress Ctrl+Delete"), "");
  ASSERT_EQ(always.buy("enter GROVE | PO-1 | 20 | CARN-RED | 3 | CARN-RED"), "");
  // Quantities have four decimals: 20 + 3 red carnations are 23'0000, and of the 5 white ones no
  // entry may be left, not even a zero.
  EXPECT_EQ(changed.stock(), (figures{{"CARN-RED", 23'0000}}));
  EXPECT_EQ(changed.accounts(), always.accounts());
  const record_ptr invoice = read_of(changed.db, T_VB, changed.all(T_VB).back());
  EXPECT_EQ(
      text_in(invoice.get(), vb::text::received, 1) + ' ' + text_in(invoice.get(), vb::text::received, 2),
      "20 3");
  EXPECT_EQ(text_in(invoice.get(), vb::text::vendors_number), "N-17");
  EXPECT_EQ(text_in(invoice.get(), vb::text::number), "6001");
  // Now both lines become other flowers. The purchase order that went to Oskern is not taken back
  // silently: the station has to say that it stands.
  EXPECT_EQ(changed.buy("go KO\nenter QX100\nclick Nurseries\ngo #5:1\nenter 9.00\nclick Order\ngo IN:1\n"
                        "enter MUM-WHT\ngo IN:2\nenter BABYS",
                        "message QX100-02 to Oskern stands\nanswer\n"),
            "");
  EXPECT_EQ(changed.company.check() + always.company.check(), "");
}

// A price that was named for one line must neither pass to its neighbour when lines move up, nor
// linger after it has been cleared.
TEST(purchases, cost_what_is_usual_when_the_order_names_no_price_any_more) {
  marketer_books changed, always;
  ASSERT_EQ(changed.buy("enter GROVE | PO-1 | 10 | CARN-RED | 5 | CARN-RED | 3 | CARN-RED\nclick Nurseries\n"
                        "go #5:1\nenter 9.00\ngo #5:3\nenter 8.00"),
            "");
  ASSERT_EQ(changed.buy("go KO\nenter QX100\ngo IN:1\npress Ctrl+Delete\nclick Nurseries\ngo #5:2\n"
                        "press Home Shift+End Delete Enter"),
            "");
  ASSERT_EQ(always.buy("enter GROVE | PO-1 | 5 | CARN-RED | 3 | CARN-RED"), "");
  EXPECT_EQ(changed.accounts(), always.accounts());
  EXPECT_EQ(changed.company.check(), "");
}

// The components of what is sold as a kit stand on lines of their own, and come in the nursery's case. One
// that the marketer packs himself is bought in parts.
TEST(purchases, of_a_kit_are_the_kit_or_its_components) {
  // What to write into the item, and the first three lines of the purchase invoice that should
  // follow. An empty line reads as a lone space before its bar.
  const std::pair<const char*, const char*> firms[] = {{"NURSERY", "2 CASE-SUN|12 SUNRISE| |"},
                                                       {"PACKER", "24 SUNRISE|12 SUNRISE| |"}};
  for (const auto& [role, bought] : firms) {
    marketer_books firm;
    // The item is changed under a lock and written back before the order is entered, since the
    // order is to find it as a kit already.
    record_ptr item = lock_of(firm.db, T_ITEM, firm.address_of(T_ITEM, "CASE-SUN"));
    put_flags(item.get(), inventory::fixed::flags, inventory::flags::open_kit | inventory::flags::no_stock,
              true);
    occ_put_text2(item.get(), inventory::text::part_numbers, 3, role);
    ASSERT_TRUE(rcwrtd(firm.db, item));
    ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 2 | CASE-SUN\ngo QO:4\nenter 12 | SUNRISE"), "");
    const record_ptr invoice = read_of(firm.db, T_VB, firm.all(T_VB).back());
    std::string lines;
    for (int line = 1; line <= 3; ++line)
      lines += text_in(invoice.get(), vb::text::received, line) + ' ' +
               firm.name_of(T_ITEM, occ_value(invoice.get(), vb::value::item, line)) + '|';
    EXPECT_EQ(lines, bought);
    EXPECT_EQ(firm.company.check(), "");
  }
}

// Nobody knows the day of their cut when they are ordered.
TEST(purchases, of_flowers_that_come_in_lots_need_no_lot) {
  marketer_books firm;
  // The form has to be empty right after the purchase. A question about a lot would come in
  // between and fail the script.
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 6 | TULIP", "expect NM empty\n"), "");
  EXPECT_EQ(firm.stock(), (figures{{"TULIP", 6'0000}}));
  EXPECT_EQ(firm.company.check(), "");
}

// Roses of 5.20 came first, so they are sold before those of 9.10, two more of them by now. What was paid for
// them counts.
TEST(purchases, of_an_order_that_is_sent_again_stand_where_they_did) {
  marketer_books changed, always;
  // Everything that happens between the two sendings: a dearer purchase from another vendor, a
  // check for 52.00, which is 10 x 5.20, and a sale that draws on both purchases.
  const std::string paid_and_sold = R"(
pass backorder
pass credit limit | Y
open VB
enter PACKCO | B1 | 10 | ROSE-RED
go UP:1
enter 9.10
press F10
expect NM empty
open CD
enter 01
go NV:1
enter 6001
go AM:1
enter 52.00
press F10
expect NM empty
open NV
enter GROVE
go IN:1
enter ROSE-RED | 315
press F10
expect NM empty
)";
  ASSERT_EQ(changed.buy("enter GROVE | PO-1 | 10 | ROSE-RED"), "");
  ASSERT_EQ(changed.company.play(paid_and_sold), "");
  // This firm buys 10, pays and sells, and only then raises the order to 12. The other one buys 12
  // first and plays the same script afterwards. The accounts agree only if the two added roses
  // count as if they had come with the first ten, ahead of those at 9.10.
  ASSERT_EQ(changed.buy("go KO\nenter QX100\ngo QO:1\nenter 12\ngo BQ\nenter PO-2"), "");
  ASSERT_EQ(always.buy("enter GROVE | PO-2 | 12 | ROSE-RED"), "");
  ASSERT_EQ(always.company.play(paid_and_sold), "");
  EXPECT_EQ(changed.accounts(), always.accounts());
  // The invoice grows to 12 x 5.20 = 62.40 while the 52.00 already paid stay on it, and the
  // customer's new order number reaches it too.
  EXPECT_EQ(changed.company.play("open VB\ngo VB\nenter 6001\nexpect WG = 62.40\nexpect PD = 52.00\n"
                                 "expect OO = PO-2\n"),
            "");
  EXPECT_EQ(changed.company.check(), "");
}

// Whatever a clerk has done to what was bought: it is owed once.
TEST(purchases, of_an_order_that_is_sent_again_take_the_place_of_what_stood) {
  // In turn: the invoice is voided and the purchase order is billed anew by hand; the invoice is
  // voided and nothing follows; the purchase order is deleted while its invoice stays.
  constexpr const char* ways[] = {
      "open VB\ngo VB\nenter 6001\npress F8\nmessage Void or delete\nanswer V\nexpect NM empty\ngo BQ\n"
      "enter QX100-02\npress F10\nexpect NM empty",
      "open VB\ngo VB\nenter 6001\npress F8\nmessage Void or delete\nanswer V\nexpect NM empty",
      "open BQ\ngo BQ\nenter QX100-02\npress F8\nmessage Delete\nanswer D\nexpect NM empty"};
  // One firm serves as the measure for all three ways, as it is only read after this purchase.
  marketer_books always;
  ASSERT_EQ(always.buy("enter GROVE | PO-1 | 20 | CARN-RED"), "");
  for (const char* way : ways) {
    marketer_books firm;
    ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | CARN-RED"), "");
    ASSERT_EQ(firm.company.play(way), "");
    // Sending 20 after any of these must leave exactly one purchase of 20. Were the old one
    // missed, 10 + 20 would be in stock.
    ASSERT_EQ(firm.buy("go KO\nenter QX100\ngo QO:1\nenter 20"), "");
    EXPECT_EQ(firm.accounts(), always.accounts()) << way;
    EXPECT_EQ(firm.stock(), always.stock()) << way;
    EXPECT_EQ(firm.company.check(), "");
  }
}

// The roses have become dearer since, by a new price list or another order, and then the customer wants one
// more of those that he has ordered before: these cost what was agreed, and the next ones the new price.
TEST(purchases, cost_what_they_do_by_now_though_an_older_order_is_sent_again) {
  const std::string new_price = "click Nurseries\ngo #5:1\nenter 6.00";
  // The new price comes once from the item's own cost and once from an order that names it, and
  // both have to become the usual one.
  for (const bool is_listed : {true, false}) {
    marketer_books firm;
    ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 5 | ROSE-RED"), "");
    if (is_listed) {
      ASSERT_EQ(firm.company.play("open INVENTORY\ngo CODE\nenter ROSE-RED\ngo COST\nenter 6.00\npress F10\n"
                                  "expect @ = Filed. Add:"),
                "");
    } else {
      ASSERT_EQ(firm.buy("enter GROVE | PO-2 | 4 | ROSE-RED\n" + new_price), "");
    }
    // The sixth rose goes on the old order. Its older price must not become the usual one again
    // just because it was sent last.
    ASSERT_EQ(firm.buy("go KO\nenter QX100\ngo QO:1\nenter 6"), "");
    // Starts the count afresh, so that the account below shows the last order alone.
    firm.count_from_now();
    ASSERT_EQ(firm.buy("enter GROVE | PO-3 | 7 | ROSE-RED"), "");
    // 7 roses at the new 6.00 are 42.00. At the 5.20 of before they would be 36.40.
    EXPECT_EQ(firm.accounts().at("1200"), 42'00);
  }
}

// Carvosta's price was the usual one when Oskern's roses were bought, a moment later.
TEST(purchases, from_one_nursery_stay_as_they_are_when_the_price_of_another_was_named) {
  marketer_books firm;
  // The two lines go to two nurseries, and each has a popup of its own. The helper for buying
  // answers only one, so the script is written out here.
  ASSERT_EQ(firm.company.play(
                "station QX-1\npass processed locally\nopen KO\nenter GROVE | PO-1 | 3 | ROSE-YEL | 12 "
                "| ROSE-YEL\nclick Nurseries\ngo #5:1\nenter 9.50\ngo NU:2\nenter 02\npress F10\n"
                "expect screen QXF_POPUP_1\npress F7\nexpect screen QXF_POPUP_1\npress F7\nexpect NM empty"),
            "");
  const figures before = firm.accounts();
  ASSERT_EQ(
      firm.company.play("station QX-1\npass processed locally\npass Send it again | Y\nopen KO\ngo KO\n"
                        "enter QX100\ngo BQ\nenter PO-2\npress F10\nexpect screen QXF_POPUP_1\npress F7\n"
                        "expect screen QXF_POPUP_1\npress F7\nexpect NM empty"),
      "");
  EXPECT_EQ(firm.accounts(), before);
}

// Carnations were meant to be Carvosta's roses, whose freight would be taken off Oskern's check.
TEST(purchases, are_told_on_the_invoice_by_who_grows_the_right_flowers) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 4 | CARN-RED"), "");
  // The order's nursery was never named by a clerk, so it gives way when the item becomes a rose:
  // 02 turns into 01. The 03 typed afterwards is a clerk's choice and outlasts the next change of
  // item.
  EXPECT_EQ(
      firm.company.play("open NV\nenter GROVE\ngo KO\nenter QX100\npress F11\nexpect @ = Select:\ngo IN:1\n"
                        "enter ROSE-YEL\nclick Nurseries\nexpect #0:1 = 01\ngo #0:1\nenter 03\ngo IN:1\n"
                        "enter CARN-WHT\nexpect #0:1 = 03\n"),
      "");
  // The same flowers, but here the order names 02 outright, even though it is the usual nursery
  // for them. The invoice then keeps it for a rose that would otherwise come from 01.
  ASSERT_EQ(firm.buy("enter GROVE | PO-2 | 4 | CARN-RED\nclick Nurseries\ngo NU:1\nenter 02"), "");
  EXPECT_EQ(firm.company.play("open NV\nenter GROVE\ngo KO\nenter QX101\ngo IN:1\nenter ROSE-YEL\n"
                              "click Nurseries\nexpect #0:1 = 02\n"),  // as the order says
            "");
}

// Oskern's own invoice had another price, ice and freight, and white carnations in place of three pink ones.
// A day later the customer wants more of the red ones.
TEST(purchases, of_an_order_that_is_sent_again_cost_what_the_nurserys_invoice_says) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | CARN-RED | 5 | CARN-WHT | 3 | CARN-RED"), "");
  ASSERT_EQ(firm.company.play("pass backorder\nopen VB\ngo VB\nenter 6001\ngo UP:1\nenter 3.33\ngo QR:2\nenter 4\ngo IN:3\n"
                              "enter CARN-WHT\ngo DS:4\nenter Ice\ngo UP:4\nenter 12.00\ngo FA\nenter 15.00\n"
                              "press F10\nexpect NM empty"),
            "");
  // The station's day is moved on by one, so that a purchase dated anew could be told from one
  // that kept its day.
  ASSERT_EQ(firm.buy("today TODAY+1\ngo KO\nenter QX100\ngo QO:1\nenter 20"), "");
  EXPECT_EQ(firm.company.play(
                "open VB\ngo VB\nenter 6001\nexpect QR:1 = 20\nexpect UP:1 = 3.3300\nexpect QR:2 = 4\n"
                "expect IN:3 = CARN-WHT\nexpect QR:3 = 3\nexpect DS:4 = Ice\nexpect IN:5 empty\n"
                "expect WG = 114.60\n"),
            "");
  const record_ptr bill = read_of(firm.db, T_VB, firm.all(T_VB).back());
  // The journal keeps the day of the first purchase although the order was sent again on the next.
  EXPECT_EQ(day_in(firm.journal_of(bill.get()).get(), tj::fixed::date), today());
  // As many new ones above them, at a price of their own
  ASSERT_EQ(
      firm.buy("go KO\nenter QX100\ngo QO:1\npress Ctrl+B\ngo QO:1\nenter 20 | CARN-RED\ngo QO:2\nenter 8\n"
               "click Nurseries\ngo #5:1\nenter 3.10"),
      "");
  EXPECT_EQ(firm.company.play("open VB\ngo VB\nenter 6001\nexpect QR:1 = 20\nexpect UP:1 = 3.1000\n"
                              "expect QR:2 = 8\nexpect UP:2 = 3.3300\n"),
            "");
  EXPECT_EQ(firm.company.check(), "");
}

// Oskern had no white carnations, and billed none. Then the customer wants more of the red ones, and at last
// of the white ones, too: those are ordered anew. Others that a clerk orders meanwhile have nothing to do
// with it.
TEST(purchases, of_an_order_that_is_sent_again_bring_nothing_that_the_nursery_has_not_billed) {
  marketer_books firm;
  // Both texts are beginnings of scripts: one shows the purchase invoice, the other the order, and
  // each use adds its own steps.
  const std::string bill = "pass backorder\nopen VB\ngo VB\nenter 6001\nexpect @ = Select:\n",
                    order = "go KO\nenter QX100\n";
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | CARN-RED | 5 | CARN-WHT | 2 | CARN-RED"), "");
  ASSERT_EQ(firm.company.play(bill + "go IN:2\npress Ctrl+Delete\npress F10\nexpect NM empty\n"), "");
  // Twice, because the white carnations must stay away not only at the first sending but also at
  // one that builds on an invoice already sent again.
  for (const char* red : {"20", "30"}) {
    ASSERT_EQ(firm.buy(order + "go QO:1\nenter " + red), "");
    EXPECT_EQ(firm.company.play(bill + "expect QR:1 = " + red + "\nexpect QR:2 = 2\nexpect IN:3 empty\n"),
              "");
  }
  // 30 on the first line and 2 on the last are 32 red carnations, and white ones do not appear at
  // all.
  EXPECT_EQ(firm.stock(), (figures{{"CARN-RED", 32 * quantity_one}}));
  // What is owed stands as a negative figure: 32 x 3.10 = 99.20.
  EXPECT_EQ(firm.accounts()["2010"], -32 * 3'10);
  // A clerk adds 7 white carnations to the purchase order itself. They are the same item as the 5
  // that were never billed, and must not be taken for them.
  ASSERT_EQ(firm.company.play("open BQ\ngo BQ\nenter QX100-02\ngo QO:4\nenter 7 | CARN-WHT\npress F10\n"
                              "expect NM empty\n"),
            "");
  ASSERT_EQ(firm.buy(order + "go QO:1\nenter 40"), "");
  EXPECT_EQ(firm.company.play(bill + "expect QR:2 = 2\nexpect QR:3 = 7\nexpect IN:4 empty\n"), "");
  ASSERT_EQ(firm.buy(order + "go QO:2\nenter 6"), "");
  EXPECT_EQ(firm.company.play(bill + "expect IN:2 = CARN-WHT\nexpect QR:2 = 6\nexpect QR:3 = 2\n"), "");
  EXPECT_EQ(firm.company.check(), "");
}

// Dana may not change purchase orders. What was bought before stands as a clerk has corrected it.
TEST(purchases, stay_as_they_are_when_the_changed_order_is_refused) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | CARN-RED"), "");
  ASSERT_EQ(
      firm.company.play("open VB\ngo VB\nenter 6001\ngo UP:1\npress Home Shift+End\nenter 3.33\npress F10\n"
                        "expect NM empty"),
      "");
  // This bit restricts its user where the others permit something, so full rights are all bits but
  // this one.
  constexpr std::uint32_t all = ~may::own_salesman_only;
  // Anna has to be signed on before the user is filed, and && keeps that order and stops if she is
  // refused. Dana may change invoices, but purchase orders she may only open and file, so the
  // refusal comes from the purchase order.
  ASSERT_TRUE(sign_on("ANNA", "secret") &&
              put_user({"DANA",
                        "",
                        {area::sales | area::orders | area::purchases | area::purchase_orders},
                        {{area::sales, right_to::sales_orders, all},
                         {area::purchases, right_to::purchase_invoices, all},
                         {area::purchases, right_to::purchase_orders, may::open | may::file}}},
                       "secret"));
  // Taken after the correction to 3.33, so that a refusal which fell back to the first purchase
  // would show as well.
  const figures accounts = firm.accounts(), stock = firm.stock();
  EXPECT_EQ(firm.company.play(
                "station QX-1\npass Send it again | Y\nopen KO\ngo KO\nenter QX100\ngo QO:1\nenter 20\n"
                "press F10\nexpect screen QXF_POPUP_1\npress F7\nmessage has not been filed\nanswer",
                "DANA"),
            "");
  EXPECT_EQ(firm.accounts(), accounts);
  EXPECT_EQ(firm.stock(), stock);
  EXPECT_EQ(firm.company.check(), "");
}

// A locked invoice must stop the whole change. If the purchase order went to 20 while the invoice
// stayed at 10, the two would no longer agree.
TEST(purchases, stay_as_they_are_while_somebody_edits_their_invoice) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | CARN-RED"), "");
  // The test itself holds the lock, in place of a colleague at another station, for as long as
  // this record lives.
  record_ptr edited = lock_of(firm.db, T_VB, firm.all(T_VB).back());
  ASSERT_EQ(firm.company.play(
                "station QX-1\npass Send it again | Y\nopen KO\ngo KO\nenter QX100\ngo QO:1\nenter 20\n"
                "press F10\nexpect screen QXF_POPUP_1\npress F7\nmessage has this record locked\nanswer\n"
                "message QX100-02 stays as it was\nanswer\nclose\nopen BQ\npress F2\nexpect QO:1 = 10\n"),
            "");
  // The lock has to go before the order is sent again, or the purchase would be refused once more.
  edited.reset();
  // Nothing is typed this time: the order was filed with 20 before its purchase was refused, so
  // sending it is enough to catch up.
  ASSERT_EQ(firm.buy("go KO\nenter QX100"), "");
  EXPECT_EQ(firm.stock(), (figures{{"CARN-RED", 20'0000}}));
}

// Another screen or station changes the order, and would buy for it, too.
TEST(purchases, are_made_of_an_order_as_it_stands_when_they_are_agreed_to) {
  const marketer_books firm;
  // The first screen waits in its popup with 10 while the second files 20 and is told that the
  // order is being sent. Agreeing in the first must then buy 20, which it can only do by reading
  // the order once more.
  EXPECT_EQ(
      firm.company.play("station QX-1\nopen KO\ngo NM\nenter GROVE | PO-1 | 10 | CARN-RED\npress F10\n"
                        "expect screen QXF_POPUP_1\n"
                        "open KO\ngo KO\nenter QX100\ngo QO:1\nenter 20\npress F10\n"
                        "message Another station is sending order QX100\nanswer\npress F9\n"
                        "expect screen QXF_POPUP_1\npress F7\nmessage processed locally\nanswer\nclose\n"
                        "open BQ\ngo BQ\nenter QX100-02\nexpect QO:1 = 20"),
      "");
  // One invoice, since the second screen was kept from buying as well.
  EXPECT_EQ(firm.all(T_VB).size(), 1u);
}

// Goes through the keys that file in other ways than F10: Ctrl+F10 memorizes the order too,
// Alt+F10 goes on to a copy, and F11 leaves it on the screen. Each has to open the popup.
TEST(purchases, are_made_whichever_key_files_the_order) {
  const marketer_books firm;
  const std::string bought = "expect screen QXF_POPUP_1\npress F7\nmessage processed locally\nanswer\n";
  EXPECT_EQ(firm.company.play("station QX-1\nopen KO\nenter GROVE | PO-1 | 10 | CARN-RED\npress Ctrl+F10\n"
                              "expect screen MEMDOCSAVE\nenter Red ones\npress F10\n" +
                              bought +
                              "expect NM empty\nenter GROVE | PO-2 | 5 | CARN-RED\npress Alt+F10\n"
                              "message Copy this record\nanswer Y\n" +
                              bought + "expect KO = QX102\ngo SD\nenter 12312026\npress F11\n" + bought +
                              "expect @ = Select:\nexpect +-:1 = 1"),
            "");
  // QX100 is bought by Ctrl+F10, QX101 by Alt+F10 before it is copied, and the copy QX102 by F11,
  // which makes three.
  EXPECT_EQ(firm.all(T_VB).size(), 3u);
  EXPECT_EQ(firm.company.check(), "");
}

// An assortment has no nursery of its own. Its line is left out and told of, while the other
// flowers are bought without waiting for it.
TEST(purchases, of_assorted_flowers_wait_until_a_nursery_is_named) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | CARN-RED | 5 | ROSES",
                     "message Bought from no nursery: ROSES\nanswer\n"),
            "");
  EXPECT_EQ(firm.stock(), (figures{{"CARN-RED", 10'0000}}));
  ASSERT_EQ(firm.buy("go KO\nenter QX100\nclick Nurseries\ngo NU:2\nenter 02", "expect NM empty\n"), "");
  // Once a nursery is named, the 5 join the same purchase invoice as its second line.
  EXPECT_EQ(text_in(read_of(firm.db, T_VB, firm.all(T_VB).back()).get(), vb::text::received, 2), "5");
}

// The purchase has to be found again by the vendor and not by the code he had. Otherwise the order
// would be bought a second time under 20, and the accounts would grow.
TEST(purchases, stay_with_a_nursery_that_has_got_another_code) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | CARN-RED"), "");
  const figures accounts = firm.accounts();
  ASSERT_EQ(firm.company.play(
                "open AP\nenter 02\ngo CODE\npress Home Shift+End\nenter 20\nmessage Change 02 to 20\n"
                "answer Y\npress F10\nexpect @ = Filed. Add:"),
            "");
  ASSERT_EQ(firm.buy("go KO\nenter QX100"), "");
  EXPECT_EQ(firm.accounts(), accounts);
}

// The order can be deleted although it has been bought from a nursery, but the clerk is told by
// number what remains for him to delete.
TEST(purchases, are_told_of_when_their_order_is_deleted) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | CARN-RED"), "");
  EXPECT_EQ(firm.company.play(
                "station QX-1\nopen KO\ngo KO\nenter QX100\npress F8\nmessage Delete\nanswer D\n"
                "message delete it and purchase invoice 6001\nanswer\nexpect @ = Add:\nexpect NM empty"),
            "");
}

// The purchase order QX100-02 carries the number of its order. Under QX500 it would not be
// recognized, and the flowers could be bought again, so the old number is put back.
TEST(purchases, are_made_once_though_their_order_gets_another_number) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | CARN-RED"), "");
  EXPECT_EQ(firm.company.play("station QX-1\nopen KO\ngo KO\nenter QX100\ngo KO\npress Home Shift+End\n"
                              "enter QX500\npress F10\nmessage QX100 has been bought from nurseries\nanswer\n"
                              "expect KO = QX100"),
            "");
}

// The office, which sends nothing, mistypes what was bought, and puts that right. Then it copies the line.
TEST(purchases, are_told_of_the_flowers_that_were_bought_alone) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | CARN-RED"), "");
  // The mark in column +- tells that a line has been bought. It goes when the item is another and
  // returns with the right one, but a copied line stays without it, as only one of the two was
  // bought.
  EXPECT_EQ(
      firm.company.play("pass sends no orders\nopen KO\ngo KO\nenter QX100\nexpect +-:1 = 1\ngo IN:1\n"
                        "enter CARN-WHT\npress F11\nexpect @ = Select:\nexpect +-:1 empty\ngo IN:1\n"
                        "enter CARN-RED\npress F11\nexpect @ = Select:\nexpect +-:1 = 1\ngo IN:1\n"
                        "press Ctrl+G F11\nexpect @ = Select:\nexpect +-:1 = 1\nexpect IN:2 = CARN-RED\n"
                        "expect +-:2 empty\n"),
      "");
}

// The copy is a new order with flowers still to be bought, so the mark of the first must not come
// along, or nobody would see that they are missing.
TEST(purchases, are_not_copied_with_an_order) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | CARN-RED"), "");
  EXPECT_EQ(firm.company.play("open KO\ngo KO\nenter QX100\nexpect +-:1 = 1\npress Alt+F10\n"
                              "message Copy this record\nanswer Y\ngo SD\nenter 12312030\npress F11\n"
                              "message sends no orders to nurseries\nanswer\n"
                              "expect KO = QX101\nexpect @ = Select:\nexpect +-:1 empty"),
            "");
}

// A colleague invoices the order while it is shown. Then its roses turn out to be carnations, which Oskern
// grows.
TEST(purchases, come_from_the_right_nursery_though_the_order_was_delivered_meanwhile) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | ROSE-RED"), "");
  // The order's screen still shows what it read before the invoice was filed. The roses' nursery
  // must not stick to the carnations: an empty NU means that the usual one for the new item holds.
  EXPECT_EQ(firm.company.play(
                "open KO\ngo KO\nenter QX100\nexpect @ = Select:\n"
                "open NV\nenter GROVE\ngo KO\nenter QX100\npress F10\nexpect NM empty\nclose\n"
                "expect KO = QX100\ngo IN:1\nenter CARN-WHT\nclick Nurseries\nexpect IN:1 = CARN-WHT\n"
                "expect NU:1 empty\n"),
            "");
}

TEST(purchases, that_move_to_another_nursery_while_their_flowers_are_invoiced_are_told) {
  const marketer_books firm;
  EXPECT_EQ(firm.company.play("pass sends no orders\nopen KO\nenter GROVE | PO-1 | 10 | ROSE-RED\n" + filed +
                              "open NV\nenter GROVE\ngo KO\nenter QX100\nopen KO\ngo KO\nenter QX100\n"
                              "click Nurseries\ngo NU:1\nenter 02\n" +
                              filed + "press F9\npress F10\n" + told("Order QX100 has been changed", "N") +
                              "go KO\nenter QX100\nclick Nurseries\nexpect #0:1 = 02\n" + filed),
            "");
}

// To send the order itself again would only put right what was bought for the last delivery.
TEST(purchases, of_a_standing_order_are_made_for_each_copy_of_it) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | CARN-RED\nclick Details\ngo CY\nenter WEEKLY"), "");
  // The copy QX101 is bought like any other order. Sending QX100 again only brings the advice to
  // copy it, and N leaves its purchase alone.
  EXPECT_EQ(firm.company.play("station QX-1\nopen KO\ngo KO\nenter QX100\npress Alt+F10\n"
                              "message Copy this record\nanswer Y\nexpect KO = QX101\ngo SD\nenter 12312030\n"
                              "press F10\nexpect screen QXF_POPUP_1\npress F7\nmessage processed locally\n"
                              "answer\nexpect NM empty\ngo KO\nenter QX100\npress F10\n"
                              "message For another delivery, copy it\nanswer N\n"),
            "");
  // One invoice for the order itself and one for its copy; the refused sending adds none.
  EXPECT_EQ(firm.all(T_VB).size(), 2u);
}

// Carvosta grows red roses, but these come from Oskern at a price of their own.
TEST(purchases, come_from_whom_the_clerk_has_named_though_the_item_was_mistyped) {
  const marketer_books firm;
  // The first order is filed with the wrong item in between, so the named 02 and 9.00 have to
  // survive in the record and not just on the screen. In the second, 02 is what white carnations
  // would get anyway, yet having been typed it counts as named and stays for MEADOW.
  EXPECT_EQ(firm.company.play(R"(
pass sends no orders
open KO
enter GROVE | PO-1 | 10 | ROSE-RED
click Nurseries
go NU:1
enter 02
go #5:1
enter 9.00
click Order
go IN:1
press Home Shift+End
enter ROSE-PNK
press F10
expect NM empty
go KO
enter QX100
go IN:1
press Home Shift+End
enter ROSE-RED
click Nurseries
expect NU:1 = 02
expect #5:1 = 9.00
press F6
enter GROVE | PO-2 | 10 | CARN-WHT
click Nurseries
go NU:1
enter 02
click Order
go IN:1
press Home Shift+End
enter MEADOW
click Nurseries
expect NU:1 = 02
)"),
            "");
}

// Nobody sees the screen that would ask. The customer's money is shared out as ever, but the nursery's part
// has to wait.
TEST(purchases, from_a_vendor_on_hold_wait_to_be_authorized) {
  const marketer_books firm;
  // The setting has to be there before the station starts to write checks, as it decides that a
  // purchase on hold needs somebody to authorize it.
  ASSERT_TRUE(put_setting(company_slot, "AUTHORIZEPAYMENT", "ANNA"));
  ASSERT_EQ(firm.company.play("station QX-1\nopen AP\nenter 01\nclick Account\ngo HOLD\npress F10\n"
                              "expect CODE empty\nclose\n" +
                              std::string(sells_and_is_paid) +
                              "expect NM empty\npress F12\nmessage Invoice 6001 is on hold\nanswer\n"
                              "message 3 checks written\nanswer\n"),
            "");
  figures paid = firm.paid();
  // The truck's 6.00 is 4 x 1.50 and the broker's 3.00 is 4 x 0.75, as typed under Shipping. The
  // nursery is absent from the list while its invoice is on hold.
  EXPECT_EQ(paid, (figures{{"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", 132'06}}));
  EXPECT_EQ(
      firm.company.play("station QX-1\nopen VB\ngo VB\nenter 6001\ngo AP\npress F10\nexpect NM empty\n"
                        "close\nopen CR\ngo NO\nenter 5001\npress F12\nmessage 1 check written\nanswer\n"
                        "press F12\nmessage 0 checks written\nanswer\n"),
      "");
  // The customer's 336.00 less 6.00, 3.00 and 132.06 leaves 194.94 for the nursery. It is paid
  // once the invoice is authorized, and pressing F12 again writes no further check.
  paid["01"] = 194'94;
  EXPECT_EQ(firm.paid(), paid);
}
}
