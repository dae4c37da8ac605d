// Look-ups, their lists and boxes, and drill-down, as a clerk meets them on the sample company.
#include <gtest/gtest.h>
#include "tests/fixtures/session.h"

namespace {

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
  const sample_company company;
  std::ostringstream steps;
  for (const auto& c : cases) {
    steps << "open " << c.screen << "\nenter " << c.record << "\n";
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

TEST(look_ups, list_tell_and_add_what_is_missing) {
  EXPECT_EQ(sample_company().play(R"(open NV
go NM
enter XYLANDER
message Name not found - add it now
answer Y
expect screen AR
expect CODE = XYLANDER
go NAME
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

}
