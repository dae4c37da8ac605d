// Stock, lots, serial numbers, scans and pallets on the lines of an invoice.
#include "tests/fixtures/invoice_entry.h"

namespace {

// The quantity ordered is kept and only the quantity shipped is cut down to what is there.
TEST_F(invoice_entry, no_more_is_shipped_than_there_is_where_the_company_says_so) {
  set("STOP NEGATIVE INVENTORY");
  // Quantities have four decimals here, so this is a stock of 5.
  change(item("MULCH"), {{it::stock, "50000"}});
  // The first line takes all five, at 6.00 each. The second line of the same item then gets
  // nothing, although the invoice hasn't been filed: lines of one invoice share the stock.
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 12 | MULCH
    message Quantity Shipped will be adjusted
    answer
    expect QO = 12
    expect QS = 5
    expect AM = 30.00             # at the price of five
    enter 1 | MULCH
    message Quantity Shipped will be adjusted
    answer
    expect QS:2 = 0)"),
            "");
}

// However the goods have come onto the invoice: from an order, by their own quantity, or while others have
// sold them.
TEST_F(invoice_entry, nothing_gets_past_that) {
  set("STOP NEGATIVE INVENTORY");
  change(item("MULCH"), {{it::stock, "50000"}});
  // The message is expected wherever this is put in, and its absence would fail the play as well.
  const std::string cut = "message Quantity Shipped will be adjusted\nanswer\n",
                    filed = "press F10\nexpect NM empty\n";
  // Eight for 40.00 make 5.00 each, so the five that can be shipped come to 25.00. Typing 7
  // afterwards is cut down to 5 again.
  const std::string from_order =
      "open KO\nenter BAKER | | 8 | MULCH\ngo XP:1\nenter 40.00\n" + filed + "open NV\ngo KO\nenter 2001\n" +
      cut + "expect QO = 8\nexpect QS = 5\nexpect SU = 25.00\ngo QS\nenter 7\n" + cut + "expect QS = 5\n";
  // A second screen sells 3 of the 5 while the first stands open. Filing the first must look at
  // the stock again: 2 are left, worth 10.00, and the cursor goes to the quantity so that the
  // clerk sees the change before filing once more.
  const std::string sold_meanwhile = "open NV\nenter BAKER | | 3 | MULCH\n" + filed +
                                     "press F9\npress F10\n" + cut +
                                     "expect QS = 2\nexpect AM = 10.00\nexpect at QS\n" + filed;
  // The invoice from the order is 1002, since the one on the second screen was filed before it.
  // Its correction touches only the description. The two it has taken itself must count as
  // available, or the quantity would be cut to nothing.
  const std::string corrected = "go NV\nenter 1002\ngo DS\nenter Mulch\n" + filed;
  EXPECT_EQ(company.play("pass has been used\npass contains backordered\n" + from_order + sold_meanwhile +
                         corrected + "go NV\nenter 1002\nexpect QS = 2\n"),
            "");
}

// The item has enough, but not the lot that was named.
TEST_F(invoice_entry, nor_from_a_lot) {
  set("STOP NEGATIVE INVENTORY");
  // The lot L101 has 30, so this first quantity just fits and brings no message.
  const std::string sells = "open NV\nenter BAKER | | 30 | CORN.L101\n",
                    cut = "message Quantity Shipped will be adjusted\nanswer\n";
  // 900 is cut to the 30 of the lot. What the line held before doesn't reduce that.
  EXPECT_EQ(company.play("pass exceeds credit limit | Y\n" + sells + "go QS:1\nenter 900\n" + cut +
                         "expect QS:1 = 30\n"),
            "");
}

// Elsewhere the clerk is told, also when he types the right quantity last.
TEST_F(invoice_entry, a_lot_that_has_less_than_is_sold_in_the_end_is_told) {
  // 25 fits into the 30 of the lot, 40 doesn't and is told. Lowered to 30 it fits exactly, and the
  // invoice is filed without another message.
  EXPECT_EQ(on_invoice("enter MILLER | | 25 | CORN.L101\ngo QO:1\nenter 40\n"
                       "message Insufficient quantity of Lot/Location\nanswer\ngo QO:1\nenter 30\npress F10\n"
                       "expect NM empty\n"),
            "");
}

TEST_F(invoice_entry, tells_that_an_order_wants_more_than_its_lot_has) {
  // The order takes 40 from a lot of 30 without a word. The message comes when the invoice brings
  // in order 2001, and the quantity stays at 40 because here the company doesn't stop negative
  // stock.
  EXPECT_EQ(
      company.play("open KO\nenter MILLER\ngo QO:1\nenter 25 | CORN.L101\ngo QO:1\nenter 40\npress F10 F9\n"
                   "open NV\nenter MILLER\ngo KO\nenter 2001\n"
                   "message Insufficient quantity of Lot/Location\nanswer\nexpect QS:1 = 40\n"),
      "");
}

TEST_F(invoice_entry, goods_on_the_copy_of_an_invoice_cost_what_they_do_by_now) {
  const std::string filed = "press F10\nexpect NM empty\nclose\n";
  // A bill at 14.00 is filed after the sale. The filed invoice still shows the cost of 12.0000 it
  // was sold at, and only the copy takes the cost that holds now.
  EXPECT_EQ(company.play("pass exceeds credit limit | Y\nopen NV\nenter BAKER | | 100 | RAKE\n" + filed +
                         "open VB\nenter IRONWOOD | IW-1 | 10 | RAKE\ngo UP:1\nenter 14.00\n" + filed +
                         "open NV\npress F2 F7\nexpect UC:1 = 12.0000\npress Alt+F10\n"
                         "message Copy this\nanswer Y\nexpect UC:1 = 14.0000\n"),
            "");
}

TEST_F(invoice_entry, a_voided_invoice_comes_back_only_with_goods_that_are_there) {
  set("STOP NEGATIVE INVENTORY");
  // Five are in stock, enough for one invoice of three but not for two.
  change(item("MULCH"), {{it::stock, "50000"}});
  // The text for the first invoice stops before the answer, so that V to void or U to restore can
  // be added to it.
  const std::string sold = "open NV\nenter BAKER | | 3 | MULCH\npress F10\nexpect NM empty\n",
                    first = "go NV\nenter 1001\npress F8\nmessage or delete\nanswer ",
                    second = "go NV\nenter 1002\npress F8\nmessage or delete\nanswer V\n";
  // Voiding 1001 brings the stock back to 5, and the second sale leaves 2. Restoring 1001 needs 3
  // and is refused. Once 1002 is voided there are 5 again, and the same step succeeds.
  EXPECT_EQ(company.play(sold + first + "V\nexpect NM empty\n" + sold + first +
                         "U\nmessage Can't sell negative quantity\nanswer\nexpect NV = 1001\n" + second +
                         "expect NM empty\n" + first + "U\nexpect NM empty\n"),
            "");
}

// A credit memo puts goods into stock, so taking it back, wholly or in part, removes them again.
TEST_F(invoice_entry, what_came_back_and_was_sold_since_keeps_its_credit_memo) {
  set("STOP NEGATIVE INVENTORY");
  // The stock is 1 before the memo.
  change(item("MULCH"), {{it::stock, "10000"}});
  const std::string filed = "press F10\nexpect NM empty\n", memo = "open ARMEMO\ngo NV\nenter 1001\n",
                    told = "message What came back has been sold since\nanswer\n";
  // The letter chooses between voiding and deleting. Both must be refused for the same reason.
  const auto pressed = [](const char* letter) {
    return std::string("press F8\nmessage or delete\nanswer ") + letter + "\n";
  };
  // The memo brings 3 back, which makes 4, and the sale leaves 2. Voiding it, deleting it or
  // lowering it to 0 would each take 3 away and is refused. Lowered to 1 it takes away only 2,
  // which leaves a stock of nothing and is accepted.
  EXPECT_EQ(
      company.play("pass Document is paid | Y\nopen ARMEMO\nenter BAKER | | 3 | MULCH\n" + filed +
                   "open NV\nenter BAKER | | 2 | MULCH\n" + filed + memo + pressed("V") + told +
                   pressed("D") + told + "go QO\nenter 0\npress F10\n" + told + "go QO\nenter 1\n" + filed),
      "");
}

TEST_F(invoice_entry, a_voided_invoice_wants_its_own_lot_back) {
  set("STOP NEGATIVE INVENTORY");
  // The invoice takes the whole lot of 30, so a second one like it leaves nothing for restoring
  // the first.
  const std::string sold = "open NV\nenter BAKER | | 30 | CORN.L101\npress F10\nexpect NM empty\n",
                    first = "go NV\nenter 1001\npress F8\nmessage or delete\nanswer ";
  // The item still has goods in its other lot, L102, but those don't help: the line was sold from
  // L101 and wants that lot.
  EXPECT_EQ(company.play("pass exceeds credit limit | Y\npass Document is paid | Y\n" + sold + first +
                         "V\nexpect NM empty\n" + sold + first +
                         "U\nmessage Insufficient quantity on hand\nanswer\nexpect NV = 1001\n"),
            "");
  // With this kind the item isn't tested for stock, and the restoring that was just refused goes
  // through with nothing else changed.
  change(item("CORN"), {}, {}, {{inventory::fixed::kind, inventory::kind::no_stock_test}});
  EXPECT_EQ(company.play("pass exceeds credit limit | Y\nopen NV\n" + first + "U\nexpect NM empty\n"), "");
}

// Of 30 in the lot the invoice has sold 20.
TEST_F(invoice_entry, what_an_invoice_has_sold_of_a_lot_is_there_for_its_correction) {
  // Only 10 are left on file. Changing the line to another item and back asks for 20 again, which
  // fits because the 20 of the filed invoice are added to those 10. Without that a mere correction
  // would bring a message.
  EXPECT_EQ(company.play("pass exceeds credit limit | Y\nopen NV\nenter BAKER | | 20 | CORN.L101\n"
                         "press F10\nexpect NM empty\ngo NV\nenter 1001\ngo IN:1\nenter SHOVEL\n"
                         "go IN:1\nenter CORN.L101\nexpect QS:1 = 20\nexpect IN:1 = CORN.L101\n"),
            "");
}

// What is taken off the line isn't lost but goes onto a new line of the same item: 6 and 4 make
// the 10 again, and the sum stays at 200.00.
TEST_F(invoice_entry, a_lowered_quantity_splits_its_line_where_the_company_says_so) {
  set("SPLIT LINES");
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 10 | RAKE
    expect at UP
    go QO
    enter 6
    expect AM = 120.00
    expect IN:2 = RAKE
    expect QS:2 = 4
    expect SU = 200.00)"),
            "");
}

TEST_F(invoice_entry, a_second_scan_counts_on_the_line_of_the_first) {
  change(named("CASH"), {{name::text::code, "CASHMAN"}});  // the shared name is made anew
  // The first code is typed where the name belongs and makes it a cash sale. Its repetition raises
  // the first line to 2 without a new line, also with another item in between. A quantity typed
  // before the code is added as a whole, so 2 and 3 make 5. Codes must match exactly: the
  // beginning of a serial number finds nothing.
  EXPECT_EQ(on_invoice(R"(
    enter ^420000000747 | ^420000000372 | ^420000000747
    expect NM = CASH
    expect QS = 2
    expect IN:2 = SHOVEL
    expect at IN:3
    expect IN:3 empty
    expect CA = 68.90
    go QO:3
    enter 3 | ^420000000747       # three more of them
    expect QS = 5
    go IN:3
    enter ^CARET                  # nothing is picked from what comes close
    message No item has the code
    answer
    expect IN:3 empty
    enter ^MOWER.M1
    message No item has the code
    answer
    enter ^.M1003                 # a serial number tells its item
    expect IN:3 = MOWER.M1003)"),
            "");
}

// With this setting a serial number isn't added to the description, while a lot still is.
TEST_F(invoice_entry, serial_numbers_and_lots_are_picked_onto_lines_of_their_own) {
  set("SERIAL IN DESCRIPTION", "N");
  // Only M1003 is given a last day of sale that has passed, so that it drops out of the list to
  // pick from.
  change(find(T_AUX, "M1003"), {}, {}, {{inventoryaux::fixed::sold_until, date_text_to_day("01012001")}});
  // Space marks several lots and Enter takes them: 40 are spread as 30 and 10, each line with the
  // cost of its own lot. Enter alone takes the one under the cursor and tells what is lacking.
  // Returns and credit memos aren't held to the 30, because goods come in.
  EXPECT_EQ(on_invoice(R"(
    enter MILLER | | 40 | CORN
    press Space Down Space Enter
    expect IN = CORN.L101
    expect QS = 30
    expect DS = Hybrid seed corn, 80,000 kernels, Lot: L101
    expect UC = 185.0000
    expect IN:2 = CORN.L102
    expect AM:2 = 2,600.00
    expect UC:2 = 190.0000
    expect at QO:3
    enter 1 | MOWER.M1001
    expect DS:3 = Walk-behind mower, 21 in
    enter 1 | MOWER
    press Down Enter              # M1001 is taken, M1003 too old
    expect IN:4 = MOWER.M1004
    go IN:4
    press F5 Enter
    expect IN:4 = MOWER.M1002
    go DS:4
    press Home Shift+End
    enter Mower for Jim
    go IN:4
    press F5 Down Enter
    expect IN:4 = MOWER.M1004
    expect DS:4 = Mower for Jim   # the clerk's words stay
    go QO:5
    enter 1 | TILLER
    press Esc
    message Auxiliary record required
    answer
    expect at IN:5
    go IN:4
    press Esc
    message Auxiliary record required
    answer
    expect at IN:5
    press F6
    enter MILLER | | 40 | CORN
    press Enter                   # that lot alone has 30
    message 10 more were wanted
    answer
    expect QS = 30
    press F6
    enter MILLER | | -2 | CORN
    press Enter                   # two bags come back, of that lot
    expect IN = CORN.L101
    expect AM = -520.00
    press F6 F9
    open ARMEMO
    enter MILLER | | 40 | CORN
    press Enter                   # they come back, whatever is there
    expect QS = 40)"),
            "");
}

// Two bags of one lot and three of another were sold.
TEST_F(invoice_entry, lots_come_back_as_they_were_sold) {
  // Marks the first two lots in the list and takes both.
  const std::string two_lots = "press Space Down Space Enter\n";
  // The first memo names invoice 1001, so the 5 can be divided as they were sold, 2 and 3. The
  // second names none. Nothing says how to divide them, and all 5 go to the first lot with a
  // message.
  EXPECT_EQ(
      on_invoice("enter MILLER | | 2 | CORN.L101 | 3 | CORN.L102\npress F10\nopen ARMEMO\nenter MILLER\n"
                 "click Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\nenter 5 | CORN\n" +
                 two_lots +
                 "expect QS:1 = 2\nexpect IN:2 = CORN.L102\nexpect QS:2 = 3\npress F10\n"
                 "enter MILLER | | 5 | CORN\n" +
                 two_lots + "message has gone to the first lot\nanswer\nexpect QS:1 = 5\n"),
      "");
}

// There are four mowers.
TEST_F(invoice_entry, goods_that_come_back_are_picked_from_what_was_sold) {
  // The first in the list is M1002, the mower that was sold, although M1001 would come before it
  // among all four. When the memo names the invoice, the list for the corn likewise begins with
  // the lot sold on it.
  EXPECT_EQ(
      on_invoice("enter MILLER | | 1 | MOWER.M1002 | 30 | CORN.L101\npress F10\nopen ARMEMO\nenter MILLER\n"
                 "go QO:1\nenter 1 | MOWER\npress Enter\nexpect IN:1 = MOWER.M1002\n"
                 "click Details\ngo TO\nenter 1001\nclick Sale\ngo QO:2\nenter 5 | CORN\npress Enter\n"
                 "expect IN:2 = CORN.L101\n"),
      "");
}

// Keys hold 10 characters of a tag, and 20 of an order's number.
TEST_F(invoice_entry, long_numbers_are_told_apart) {
  using aux = inventoryaux::text;
  // Both tags begin with the same ten characters, PALLET2026, so a key can't tell them apart. The
  // quantities belong to the tags by position: 6 to the first and 5 to the second.
  change(item("CORN"), {{it::pallet_tags, "PALLET2026001;PALLET2026002"}, {it::pallet_quantity, "6;5"}});
  change(find(T_AUX, "L101"), {{aux::pallet_tags, "PALLET2026001"}, {aux::pallet_quantity, "6"}});
  change(find(T_AUX, "L102"), {{aux::pallet_tags, "PALLET2026002"}, {aux::pallet_quantity, "5"}});
  // The second tag must lead to the 5 of L102 and not to the first record with the same key. The
  // two customer numbers agree in their first 20 characters as well, so the one ending in 2 must
  // pass in silence, and only the repeated one may be called used.
  EXPECT_EQ(on_invoice(R"(
    enter MILLER | PO-2026-LINCOLN-SCHOOLS-1
    click Costs
    click #0
    enter PALLET2026002
    expect QO:1 = 5
    expect IN:1 = CORN.L102
    press F10
    enter MILLER | PO-2026-LINCOLN-SCHOOLS-2 | 1 | SHOVEL
    expect IN:1 = SHOVEL
    go BQ
    enter PO-2026-LINCOLN-SCHOOLS-1
    message Customer BQ number has been used
    answer N
  )"),
            "");
}

TEST_F(invoice_entry, a_pallet_fills_a_line_for_each_lot) {
  using aux = inventoryaux::text;
  // The sum over the lots must match the item: PAL100 has 10 from 6 and 4, PAL101 has 5. PAL102 is
  // set to 7 here but to 6 in its lot, which gives the tag that is refused.
  change(item("CORN"), {{it::pallet_tags, "PAL100;PAL101;PAL102"}, {it::pallet_quantity, "10;5;7"}});
  change(find(T_AUX, "L101"), {{aux::pallet_tags, "PAL100;PAL102"}, {aux::pallet_quantity, "6;6"}});
  change(find(T_AUX, "L102"), {{aux::pallet_tags, "PAL101;PAL100"}, {aux::pallet_quantity, "5;4"}});
  EXPECT_EQ(on_invoice(R"(
    enter MILLER | | 12
    click Costs
    click #0
    enter NONE
    message Pallet is empty
    answer
    click #0
    enter PAL102
    message don't equal its item quantity
    answer
    click #0
    enter PAL100
    expect IN = CORN.L101
    expect QS = 6
    expect IN:2 = CORN.L102
    expect QS:2 = 4
    expect IN:3 = CORN
    expect at #0:3
    type +
    expect #0:3 = PAL101
    expect IN:3 = CORN.L102
    expect QS:3 = 2
    expect SU = 3,120.00
    go QO:4
    enter 8 | CORN.L101
    click #0:4
    enter 0                       # PAL100, from the tag above
    expect #0:4 = PAL100
    expect QS:4 = 6
    expect IN:5 = CORN.L101
    expect QS:5 = 2
    go QO:6                       # of 15 ordered, 5 stay on backorder
    enter 15 | CORN.L101
    go QS:6
    enter 10
    click Sale
    go AM:6
    enter 1,000.05                # as agreed, whatever its price is rounded to
    click Costs
    click #0:6
    enter PAL100
    expect QO:6 = 6
    expect QS:7 = 4
    expect QO:7 = 9
    expect AM:6 = 600.06
    expect AM:7 = 399.99)"),
            "");
  // A wrong tag takes along what it has filled in, also its item.
  change(item("FEED"), {{it::pallet_tags, "PAL200"}, {it::pallet_quantity, "3"}});
  // The tag belongs to another item, so correcting it has to change the item and not only the lot.
  add(T_AUX, {{aux::number, "F1"}, {aux::pallet_tags, "PAL200"}, {aux::pallet_quantity, "3"}},
      {{inventoryaux::value::items, {item("FEED")}}},
      {{inventoryaux::fixed::flags, inventoryaux::flags::lot}});
  // Each new tag starts again from the 8 that were asked for: 3 and 5, then 5 and 3, then 6 and 2.
  // No line of the tag before stays behind, and the sum is 8 times 260.00.
  EXPECT_EQ(on_invoice(R"(
    enter MILLER | | 8
    click Costs
    click #0
    enter PAL200
    expect IN = FEED.F1
    expect QS = 3
    click #0
    enter PAL101
    expect IN = CORN.L102
    expect QS = 5
    expect UP = 260.00
    expect QS:2 = 3
    click #0
    enter PAL100
    expect IN = CORN.L101
    expect QS = 6
    expect QS:2 = 2
    expect IN:3 empty
    expect SU = 2,080.00)"),
            "");
}

}
