// Look-ups, their lists and boxes, and drill-down, as a clerk meets them on the sample company.
#include <gtest/gtest.h>
#include "tests/fixtures/session.h"

namespace {

// Each case goes through the field twice. For BAKER's SALESMAN, F1 on the emptied field opens NAME
// without a record; ELI is entered there, and F10 brings it back into the field. F1 on the filled
// field then shows ELI, and F9 returns to BAKER.
TEST(drill_down, leads_from_every_kind_of_field_to_its_screen_and_back) {
  const struct {
    const char *screen, *record, *page, *field, *opens, *number;
  } cases[] = {{"AR", "BAKER", "Account", "SALESMAN", "NAME", "ELI"},
               {"AR", "BAKER", "Account", "SHIPTO", "NAME", "HOME"},
               {"AR", "BAKER", "Account", "TAX", "GL", "2110"},
               {"AR", "BAKER", "Account", "LOCATION", "INVENTORYAUX", "L101"},
               {"AR", "BAKER", "Prices", "ITEM", "INVENTORY", "RAKE"},
               {"AP", "MIDLAND", "Account", "REMITTO", "NAME", "HOME"},
               {"EMP", "DANA", "Pay", "WAGES", "GL", "6020"},
               {"GL", "4010", nullptr, "CENTERS", "GL", ".10"},
               {"INVENTORY", "RAKE", "Kit", "PART", "INVENTORY", "GLOVES"},
               {"INVENTORYAUX", "L101", nullptr, "CUSTOMER", "NAME", "BAKER"}};
  // All cases run as one script on one company. Each ends by abandoning its changes, so that the
  // next one finds the records as they were, and the menu to start from.
  const sample_company company;
  std::ostringstream steps;
  for (const auto& c : cases) {
    steps << "open " << c.screen << "\nenter " << c.record << "\n";
    // Without a page, the field is reached on the screen as it opens.
    if (c.page) steps << "click " << c.page << "\n";
    // The empty field takes the record that is filed there; the filled one shows it.
    steps << "go " << c.field << "\npress Home Shift+End Delete F1\nexpect CODE empty\nexpect screen "
          << c.opens << "\nenter " << c.number << "\npress F10\nexpect " << c.field << " = " << c.number
          << "\ngo " << c.field << "\npress F1\nexpect CODE = " << c.number << "\nexpect screen " << c.opens
          << "\npress F9\nexpect CODE = " << c.record
          << "\npress F9\nmessage Abandon your changes\nanswer Y\nexpect menu\n";
  }
  EXPECT_EQ(company.play(steps.str()), "");
}

// The field's content decides where F1 leads: CORN.L102 names a lot, so the lot's screen opens and
// not the item's. The amount is asked for last, to show that the line has survived the visits.
TEST(drill_down, from_an_invoice_to_customer_item_lot_and_account) {
  EXPECT_EQ(sample_company().play(R"(open NV
go NM
press F1
expect screen AR
enter MILLER
press F10
expect screen NV
expect NM = MILLER
expect ST = MILLER-S
go IN:1
enter CORN.L102
go IN:1
press F1
expect screen INVENTORYAUX
expect CODE = L102
press F9
go AC:1
press F1
expect screen GL
expect CODE = 4010
press F9
expect screen NV
expect AM:1 = 260.00)"),
            "");
}

// Files the documents 900, 901 and B-1 first, as the look-ups need them. An emptied NM after F10
// tells that a document has been filed. In FROM the number is typed and not entered, so that the
// cursor is still in the field when F1 is pressed.
TEST(drill_down, to_a_document_from_where_it_is_printed_and_from_the_stock_that_it_brought) {
  EXPECT_EQ(sample_company().play(R"(open NV
go NV
enter 900
go NM
enter BAKER | | 1 | SHOVEL
press F10
expect NM empty
press F9
open QUOTE
go QN
enter 901
go NM
enter BAKER
go QO:1
enter 1 | SHOVEL
press F10
expect NM empty
press F9
open VB
enter OLDMILL | B-1
go QO:1
enter 5 | VS103
press F10
expect NM empty
press F9
open PRT115
go FROM
type 900
press F1
expect screen NV
expect NM = BAKER
press F9
press F9
open PRT185
go FROM
type 901
press F1
expect screen QUOTE
expect NM = BAKER
press F9
press F9
open INVENTORY
enter VS103
click Stock
go SOURCE:2
press F1
expect screen VB
expect NM = OLDMILL)"),
            "");
}

// An empty field takes the order that is filed there.
TEST(drill_down, between_orders_quotations_and_purchases) {
  // Each number is followed both ways. The 2 hoses entered on BQ come back to VB as QR:1, and F1
  // on the filled field opens 3001 again. KO takes Q301 from QUOTE, and the page Orders of that
  // quotation leads back to 2001.
  EXPECT_EQ(sample_company().play(R"(open VB
enter IRONWOOD | IW-1
go BQ
press F1
expect screen BQ
enter IRONWOOD | 2 | HOSE
press F10
expect screen VB
expect BQ = 3001
expect QR:1 = 2
go BQ
press F1
expect screen BQ
expect BQ = 3001
press F9
press F10
expect NM empty
press F9
open QUOTE
enter BAKER | 1 | HOSE
press F10
expect NM empty
press F9
open KO
go QT
press F1
expect screen QUOTE
press F2 F10
expect screen KO
expect QT = Q301
press F10
expect NM empty
press F2
go QT
press F1
expect screen QUOTE
click Orders
go KO:1
press F1
expect screen KO
expect KO = 2001)"),
            "");
}

// Only A25 is entered, but the field gets ALF301.A25, with the item before the lot. The second F1
// must still find the lot by this longer form.
TEST(drill_down, from_a_lot_to_the_one_that_it_was_taken_from) {
  EXPECT_EQ(sample_company("seed").play(R"(open LOT
enter C3
go PARENT
press F1
expect CODE empty
expect screen LOT
enter A25
press F10
expect CODE = C3
expect PARENT = ALF301.A25
go PARENT
press F1
expect CODE = A25)"),
            "");
}

// A place is new, and gets its first hoses.
TEST(look_ups, list_serial_numbers_lots_and_places_wherever_goods_are_entered) {
  std::string steps =
      "open INVENTORYAUX\nenter YARD | Behind the shop\ngo KIND\nenter Place\ngo ITEM:1\nenter HOSE\n"
      "press F10\npress F9\nexpect menu\n";
  // What each screen needs before its first line can be entered; IC needs nothing.
  const std::pair<const char*, const char*> screens[] = {{"VB", "enter IRONWOOD\ngo QO:1\n"},
                                                         {"BQ", "enter IRONWOOD\n"},
                                                         {"KO", "enter BAKER\ngo QO:1\n"},
                                                         {"IC", ""}};
  // The same four lines on each screen. Down leaves the choice on which a list opens, so MOWER and
  // CORN test a later one, while HOSE takes the first. The fourth line opens the list by key,
  // without a pattern, and finds CLOVER by its first letters. Abandoning keeps the stock the same
  // for the next screen.
  for (const auto& [screen, head] : screens)
    steps += std::string("open ") + screen + "\n" + head +
             "enter 1\ntype MOWER.*\npress Down Enter\nexpect IN:1 = MOWER.M1002\n"
             "enter 2\ntype CORN.*\npress Down Enter\nexpect IN:2 = CORN.L102\n"
             "enter 3\ntype HOSE.*\npress Enter\nexpect IN:3 = HOSE.YARD\n"
             "enter 4\npress Ctrl+Down\ntype CLO\npress Enter\nexpect IN:4 = CLOVER\n"
             "press F9\nmessage Abandon your changes\nanswer Y\nexpect menu\n";
  EXPECT_EQ(sample_company().play(steps), "");
}

// A posting to a center alone would be missing from the trial balance.
TEST(look_ups, take_no_account_for_a_center_nor_a_center_for_an_account) {
  // What is missing may be added on the way, but must be of the kind that the field asks for: 6160
  // doesn't serve as the center of 5010.77, nor .88 as the account 7777. The refused .88 has been
  // filed all the same, so 5010.88 is taken afterwards without a question. JCS:1 refuses .20 in
  // the same way.
  EXPECT_EQ(sample_company().play(R"(open JN
go AC:1
enter 5010.77
press Esc
message Account not found - add it now
answer Y
go CODE
enter 6160 | Truck shop
press F10
message GL can't be used as a profit center
answer
expect at AC:1
enter 7777
message Account not found - add it now
answer Y
go CODE
enter .88 | Truck shop
press F10
message Profit center may not be used alone
answer
expect at AC:1
enter 5010.88
expect AC:1 = 5010.88
open INVJOB
go IN:1
enter SHOVEL
click Billing
go JCS:1
enter .20
message Profit center may not be used alone
answer
expect at JCS:1)"),
            "");
}

TEST(look_ups, find_centers_with_or_without_their_dot) {
  constexpr struct {
    const char *screen, *page, *field;
  } cases[] = {
      {"JN", nullptr, "PC"}, {"JOB", nullptr, "GP"}, {"NV", "Details", "GP"}, {"VB", "Details", "PC"}};
  std::string steps;
  for (const auto& [screen, page, field] : cases) {
    steps += std::string("open ") + screen + "\n" + (page ? std::string("click ") + page + "\n" : "");
    // Three ways to each center: its number without the dot, a choice from the whole list, and its
    // name. Whichever is used, the field must show the number with its dot.
    for (const auto& [typed, found] :
         {std::pair{"enter 10", ".10"}, {"type *\ntype .20\npress Enter", ".20"}, {"enter repair", ".30"}})
      steps += std::string("go ") + field + "\n" + typed + "\nexpect " + field + " = " + found + "\n";
    // The field has been changed, so leaving the screen asks first; the next `open` needs this one
    // gone.
    steps += "press F9\nmessage Abandon your changes\nanswer Y\n";
  }
  EXPECT_EQ(sample_company().play(steps), "");
}

// What is typed goes along to the screen that adds it, so CODE already holds XYLANDER there, and
// the new record fills the field on return. A list that is closed by Esc or by a click beside it
// must leave both the text and the cursor: the typed ! lands behind DANA, and Backspace takes it
// off again. Typing on in an open list moves the choice, from 40* to 4040.
TEST(look_ups, list_tell_and_add_what_is_missing) {
  EXPECT_EQ(sample_company().play(R"(open NV
go NM
enter XYLANDER
message Name not found - add it now
answer Y
expect screen AR
expect CODE = XYLANDER
enter Xylander Farms
press F10
expect screen NV
expect NM = XYLANDER
go SM
type WH*
right-click 500,300
type DANA
press Enter
message Dana Whitcomb
expect SM = DANA
go SM
press Ctrl+Down Esc             # only looks around
expect at SM
expect SM = DANA
press Ctrl+Down
click 5,5                       # the same with the mouse
press End
type !
expect SM = DANA!
press Backspace
go IN:1
enter MX1
press Esc
message Item not found - add it now
answer Y
expect screen INVENTORY
go NAME
enter Zinnia, giant
press F10
expect screen NV
expect IN:1 = MX1
go IN:2
type MUL*
press Enter
message MULCH - Bark mulch
expect AM:2 = 6.00
go AC:2
type 40*
type 4040
press Enter
message 4040 - Sales - hardware
expect AC:2 = 4040)"),
            "");
}

// The proof is in what doesn't come: F9 leads straight to the menu, without the question about
// abandoning changes. A list that wrote even the same value back as a change would bring that
// question up and fail the script. The invoice is filed and fetched again first, so that it starts
// out unchanged.
TEST(look_ups, change_nothing_when_a_list_is_closed_without_a_choice) {
  EXPECT_EQ(sample_company().play(R"(open NV
enter BAKER | | 2 | SHOVEL
press F10
press F2
go AC:1
type *
press Esc
go IN:1
type *
press Esc
go KO
type *
message Customer has no open orders
answer
expect @ = Select:
press F9
expect menu
open JOB
enter J100-1
go MJ
type *
press Esc
expect MJ = J100
press F9
expect menu
open DEFAULTS
go AC:1
type *
press Esc
expect AC:1 = 1100
press F9
expect menu)"),
            "");
}
}
