// Entering an invoice where a company, a customer or an order has something of its own.
#include "tables/cr.h"
#include "tables/gl.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "tests/fixtures/invoice_entry.h"

namespace {

using aux = inventoryaux::text;

// The count of sharpenings is kept as a negative quantity on the tool, and the screen shows one
// more than is stored, for the sharpening now being sold. Stored -2 shows as 3; filing makes it
// -3, which shows as 4.
TEST_F(invoice_entry, a_service_shop_offers_the_customers_own_tools_and_counts_their_sharpenings) {
  set("SHARPENING");
  const mlDMA saw =
      add(T_ITEM, {{it::number, "BLADE"}, {it::description, "Saw blade"}}, {},
          {{inventory::fixed::flags, inventory::flags::no_stock | inventory::flags::mark_required}});
  // The price of a sharpening is in pallet_quantity, in cents: 950 comes out as 9.50 in AM.
  const auto tool = [&](const char* number, const char* owner) {
    return add(T_AUX, {{aux::number, number}, {aux::pallet_quantity, "950"}},
               {{inventoryaux::value::items, {saw}}, {inventoryaux::value::customer, {named(owner)}}},
               {{inventoryaux::fixed::flags, inventoryaux::flags::serial},
                {inventoryaux::fixed::quantity, -2 * quantity_one}});
  };
  // The tool of the other customer is added first, so taking simply the first one of BLADE would
  // show B1.
  tool("B1", "OAKS");
  const mlDMA his = tool("B2", "BAKER");
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 1 | BLADE |
    expect IN = BLADE.B2
    expect DS = Saw blade, B2, Times Sharpened = 3
    expect AM = 9.50
    press F10
    expect NV = 1002
    enter BAKER | | 1 | BLADE.B2
    expect DS = Saw blade, B2, Times Sharpened = 4
    expect AM = 9.50)"),
            "");
  // The second invoice was only typed, so the one that was filed accounts for the whole step from
  // -2 to -3.
  EXPECT_EQ(fixed_int(get::read(T_AUX, his).get(), inventoryaux::fixed::quantity), -3 * quantity_one);
}

TEST_F(invoice_entry, a_standing_order_brings_all_its_lines_and_stays_open) {
  using ot = ko::text;
  set("FIRM CODE", "ZEMLOT");
  // The three lines differ in what decides whether they are brought. The shovel has 2 open; the
  // hose has nothing open but no ordered quantity either, and comes along; the rake has 4 ordered
  // and 0 open, and stays away.
  const mlDMA order = add(T_ORDER,
                          {{ot::number, "7"},
                           {ot::standing, "M"},
                           {ot::ordered, "2;;4"},
                           {ot::open, "2;0;0"},
                           {ot::column_2, "Bay 3"}},
                          {{ko::value::customer, {named("BAKER")}},
                           {ko::value::item, {item("SHOVEL"), item("HOSE"), item("RAKE")}}});
  // SU is 50.00 for two shovels, as the hose has no quantity to charge. The gloves make it 55.00.
  EXPECT_EQ(on_invoice(R"(
    go KO
    enter 7
    expect #2 = Bay 3
    expect IN:2 = HOSE
    expect IN:3 empty
    expect SU = 50.00
    go QO:3
    enter 1 | GLOVES              # the firm has no handler of its own installed
    expect SU = 55.00
    press F10
    expect NV = 1002)"),
            "");
  // An ordinary order would have 0 open after this delivery.
  EXPECT_EQ(text_in(get::read(T_ORDER, order).get(), ot::open), "2");
}

TEST_F(invoice_entry, a_customer_brings_his_prepayments_and_location_and_the_head_its_centres) {
  set("REPORT PREPAY");
  const mlDMA deposits =
      add(T_GL, {{gl::text::number, "2399"}}, {}, {{gl::fixed::flags, gl::flags::prepayment}});
  const mlDMA receipt = add(T_CR, {{cr::text::number, "R1"}, {cr::text::line_posting, "1"}});
  // Only this posting joins the receipt, the customer and the prepayment account. The receipt
  // itself names no customer, so the message about R1 has to come from here.
  add(T_TJ, {{tj::text::amount, "-5000"}},
      {{tj::value::document, {receipt}},
       {tj::value::name, {named("BAKER")}},
       {tj::value::account, {deposits}}},
      {{tj::fixed::kind, tj::kind::receipt}});
  const mlDMA yard =
      add(T_AUX, {{aux::number, "YARD"}}, {}, {{inventoryaux::fixed::flags, inventoryaux::flags::location}});
  // This link alone turns the RAKE that is typed into RAKE.YARD.
  change(customer("BAKER"), {}, {{ar::value::stock_mark, {yard}}});
  // The profit center is given after the line was entered, so AC and TN show that it reaches
  // accounts which were already filled in.
  ASSERT_EQ(on_invoice(R"(
    enter BAKER
    message Customer has prepayments on receipt(s) R1
    answer
    enter | 2 | RAKE
    expect IN = RAKE.YARD
    expect DS = Steel garden rake, YARD
    click Details
    go GP
    enter .20
    press F11
    expect @ = Select:
    expect AC = 4040.20
    expect TN = 1100.20)"),
            "");
  // None lay there: two without a place serve.
  EXPECT_EQ(fixed_int(get::read(T_AUX, yard).get(), inventoryaux::fixed::quantity), 0);
}

TEST_F(invoice_entry, a_kit_may_leave_a_component_to_be_chosen) {
  // The question mark stands where TL101 has its last character, so this component is a pattern to
  // choose from.
  const mlDMA any = add(T_ITEM, {{it::number, "TL10?"}, {it::description, "A tool"}});
  change(item("BEDKIT"), {}, {{inventory::value::components, {any, item("GLOVES")}}});
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 1 | BEDKIT
    expect at IN:2
    press Enter Enter
    message Price the components too
    answer N
    expect IN:2 = TL101
    expect SU = 62.00)"),
            "");
}

TEST_F(invoice_entry, who_may_not_use_the_inventory_sells_by_description) {
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  // The rights cover sales and nothing of the inventory, which is what both messages below depend
  // on.
  ASSERT_TRUE(
      put_user({"PETRA", "", {area::sales}, {{area::sales, right_to::sales_invoices, may::open | may::edit}}},
               "secret"));
  // An invoice that holds an item has to exist before PETRA signs on, for she can't enter one
  // herself.
  ASSERT_EQ(company.play("open NV\nenter BAKER | | 1 | GLOVES\npress F10\nexpect NM empty", "ANNA"), "");
  // On the stored invoice the item stays as it was; on a new one it is refused and the cursor goes
  // on to the description. Two at the typed 20.00 are 40.00, and 2.80 tax makes 42.80.
  EXPECT_EQ(company.play(R"(open NV
    press F2
    go IN:1
    enter RAKE
    message This line keeps GLOVES
    answer
    press F6
    enter BAKER | | 2 | RAKE
    message This line is sold by its description
    answer
    expect IN empty
    expect at DS
    enter Rake | 20
    expect GT = 42.80)",
                         "PETRA"),
            "");
}

TEST_F(invoice_entry, the_calculations_can_be_called_by_name) {
  // Two rakes are 40.00. With the argument 1 the typed tax of 1.00 stands, for 41.00; without it
  // the tax is worked out anew as 2.80, for 42.80.
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 2 | RAKE
    go TA
    enter 1
    go QO:2
    press Shift+F1
    enter nv,calc_line_nv
    press Shift+F1
    enter nv,calc_screen_nv/1
    expect GT = 41.00
    press Shift+F1
    enter nv,calc_screen_nv
    expect GT = 42.80)"),
            "");
}

// Who corrects invoices types the Yes and the next name in one go. Who has typed over a stored one by mistake
// doesn't know that he is asked.
TEST_F(invoice_entry, a_name_that_is_typed_on_refiles_no_invoice_of_another_customer) {
  set("CONFIRM REFILE");
  // Both halves type the same keys behind F10. In the first, y answers the question and oaks lands
  // in the name of the next invoice. In the second, the stored invoice has got another customer's
  // name, so the question must outlast the typing and still be there after the wait, to be
  // answered with N.
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 2 | RAKE
    press F10
    go NV
    enter 1001
    go QO:1
    enter 3
    pace 100
    press F10
    type yoaks
    press Enter
    pace
    expect NM = OAKS
    expect NV = 1002
    go NV
    enter 1001
    message Abandon your changes
    answer Y
    go NM
    enter MILLER
    pace 100
    press F10
    type yoaks
    press Enter
    wait 1000
    pace
    message refile anyway
    answer N
    expect NM = MILLER)"),
            "");
}
}
