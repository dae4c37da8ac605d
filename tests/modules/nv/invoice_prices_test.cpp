// Prices on the lines of an invoice.
#include "tests/fixtures/invoice_entry.h"

namespace {

// Plays a clerk's keystrokes on sales screens such as NV, KO and POS and checks the unit prices,
// amounts, costs and totals that come out. A test adds or changes items and customers where it
// needs its own, then joins go, enter and press steps with expect and message steps into one
// script. It hands the script to on_invoice or company.play and wants the empty string back. Steps
// in a script build on the state the earlier ones left, so their order matters, and this constant
// clears the invoice between cases. The first test covers how a price is found, many of the others
// what becomes of one that was typed.
constexpr char anew[] = "press F6\nexpect NM empty\n";

TEST_F(invoice_entry, prices) {
  // Numbers have four implied decimals here: a price of "100000" is 10.00, a quantity of "20000"
  // is 2 and a markup of "2500" is 0.25. The texts come by value because the lambda appends to
  // them.
  const auto priced = [&](const char* number, texts t, const numbers& n = {}) {
    t.push_back({it::number, number});
    t.push_back({it::description, number});
    add(T_ITEM, t, {}, n);
  };
  using at = inventory::fixed;
  using kind = inventory::kind;
  // By the markup method the cost is multiplied: 3.339 times 1.25 is 4.17375, hence 4.17 below.
  priced("MARKUP", {{it::markup, "12500"}}, {{at::standard_cost, 33390}, {at::kind, kind::markup_method}});
  // Without a kind the markup is a share of the price, not of the cost: 6.00 / (1 - 0.25) is 8.00.
  // The standard cost of 1.00 would give 1.33, so this also shows that the other cost goes first.
  priced("MARGIN", {{it::markup, "2500"}}, {{at::standard_cost, 10000}, {at::cost, 60000}});
  // The set has no cost of its own, so it is priced from its components: the 32.00 below is 24.00
  // / 0.75, or 12.00 for each of the two rakes.
  priced("SET", {{it::markup, "2500"}, {it::component_quantity, "20000"}},
         {{at::flags, inventory::flags::no_stock}});  // two rakes, which nobody has sold yet
  // The component is a reference to another item, which priced has no parameter for, so it is
  // added afterwards. It pairs with the quantity of 2 given above.
  change(item("SET"), {}, {{inventory::value::components, {item("RAKE")}}});
  // A cost of -1 does not count, and the standard cost steps in: 8.00 / (1 - 0.2) is 10.00. That
  // price wins over the 99.00 on the card, and OAKS gets no 10 percent off it.
  priced("ALWAYS", {{it::price, "990000"}, {it::markup, "2000"}},
         {{at::standard_cost, 80000}, {at::cost, -1}});
  // The factor is applied to the base price: 20.00 times 0.9 is 18.00.
  priced("BASE", {{it::markup, "9000"}}, {{at::base_price, 200000}, {at::kind, kind::base_times_markup}});
  // Sold to OAKS below, whose 10 percent would make it 9.00 if the kind did not forbid discounts.
  priced("FIRM", {{it::price, "100000"}}, {{at::kind, kind::no_discounts}});
  // Its own price is 1.00, so the 20.00 expected below can't come from this card and must come by
  // way of the category.
  priced("LIKE", {{it::price, "10000"}, {it::category, "rake"}}, {{at::kind, kind::priced_by_category}});
  priced("HALF", {{it::price, "11500"}});  // less 10 percent 1.035, which no binary fraction holds
  // Both items differ just in the last day of the promotion. Dates are month, day, year. PROMO at
  // 7.00 for OAKS shows that the promotion price is not discounted further, and OVER is back at
  // 10.00.
  const auto promoted = [&](const char* number, const char* until) {
    priced(number, {{it::price, "100000"},
                    {it::promotion_price, "70000"},
                    {it::promotion_from, "01012000"},
                    {it::promotion_to, until}});
  };
  promoted("PROMO", "12312060");
  promoted("OVER", "12312000");
  // The semicolons part the rules, and an empty place leaves that rule without the value. The
  // first rule sells RAKE at 1.00 until the end of 2000; the second, of kind P, matches everything
  // and gives price code C. With the first run out, the rake costs 17.50.
  change(customer("LAKESIDE"),
         {{ar::text::rule_kind, ";P"},
          {ar::text::rule_pattern, ";*"},
          {ar::text::rule_price, "10000"},
          {ar::text::rule_to, "12312000"},
          {ar::text::rule_price_code, ";C"}},
         {{ar::value::rule_item, {item("RAKE")}}});
  const struct {
    std::string customer, quantity, item, price, amount;
    // Stays false in rows that don't name it, so just the customers with a price of their own
    // expect the message.
    bool special = false;
  } cases[] = {{"BAKER", "9", "MULCH", "6.00", "54.00"},
               {"BAKER", "10", "MULCH", "5.00", "50.00"},
               {"BAKER", "50", "MULCH", "4.50", "225.00"},
               {"MILLER", "39", "FEED", "15.00", "585.00"},
               {"MILLER", "40", "FEED", "14.00", "560.00"},
               {"BAKER", "40", "FEED", "14.00", "560.00"},  // his code has no break of its own
               {"GREEN", "1", "MULCH", "4.25", "4.25", true},
               {"VALLEY", "2", "FEED", "14.25", "28.50", true},
               {"LAKESIDE", "1", "RAKE", "17.50", "17.50", true},  // the first rule has run out
               {"BAKER", "1", "MARKUP", "4.17", "4.17"},
               {"BAKER", "1", "MARGIN", "8.00", "8.00"},
               {"BAKER", "1", "SET", "32.00", "32.00"},
               {"OAKS", "1", "ALWAYS", "10.00", "10.00"},
               {"BAKER", "1", "BASE", "18.00", "18.00"},
               {"OAKS", "1", "FIRM", "10.00", "10.00"},
               {"BAKER", "1", "LIKE", "20.00", "20.00"},
               {"OAKS", "1", "PROMO", "7.00", "7.00"},
               {"BAKER", "1", "OVER", "10.00", "10.00"},
               {"OAKS", "1", "HALF", "1.04", "1.04"},
               {"BAKER", "2.3", "HALF", "1.15", "2.65"}};  // 2.645
  std::string steps;
  // The message step has to follow the entry at once, before the expect steps. A case ends with a
  // cleared invoice, so that neither customer nor lines reach the next one.
  for (const auto& c : cases)
    steps += "enter " + c.customer + " | | " + c.quantity + " | " + c.item + "\n" +
             (c.special ? "message Using Special Price for this customer\n" : "") + "expect UP = " + c.price +
             "\nexpect AM = " + c.amount + "\n" + anew;
  EXPECT_EQ(on_invoice(steps), "");
}

// A hose is 40.00 in the list.
TEST_F(invoice_entry, what_was_agreed_comes_back_with_an_item_that_was_mistyped) {
  // 93.33 / 7 is 13.333, shown as 13.33, but 7 times 13.33 is just 93.31. The amount therefore has
  // to be remembered as it was typed and can't be worked out again from the price shown.
  const std::string agreed = "expect UP:1 = 13.33\nexpect AM:1 = 93.33\n",
                    put_right = "go IN:1\nenter RAKE\ngo IN:1\nenter HOSE\n";
  // Here the amount is typed and the unit price follows from it. The cost of 9.00 is typed as
  // well, to see that it returns with the item.
  const std::string typed =
      "enter MAPLE | | 7 | HOSE\ngo AM:1\nenter 93.33\nclick Costs\ngo UC:1\nenter 9.00\nclick Sale\n";
  // The hose is put right on a new invoice, after an item that was not found, on an invoice in CAD
  // that was filed and recalled, and on POS with a discount: 4 times 21.00 is 84.00, less 10
  // percent 75.60.
  EXPECT_EQ(on_invoice(typed + put_right + agreed + "click Costs\nexpect UC:1 = 9.0000\nclick Sale\n" +
                       "go IN:1\nenter ZZQ\npress Esc\nmessage Item not found\nanswer N\nenter HOSE\n" +
                       agreed + anew + "go FX\nenter CAD\ngo NM\n" + typed +
                       "press F10 F2\nexpect FX = CAD\n" + put_right + agreed +
                       "press F10 F9\nopen POS\npress Shift+Tab\nenter 4 | HOSE\ngo UP:1\nenter 21.00\ngo "
                       "DP:1\nenter 10\n" +
                       put_right + "expect UP:1 = 21.00\nexpect AM:1 = 75.60\n"),
            "");
  // The same item is typed again, on the new invoice and twice on the stored one.
  const std::string same = "go IN:1\nenter HOSE\n" + agreed;
  EXPECT_EQ(on_invoice(typed + same + "press F10 F2\n" + same + same), "");
  // What was agreed belongs to the line, not to its place. Once the first line is deleted, the
  // second moves up into its place, and a hose typed there costs the 40.00 of the list.
  EXPECT_EQ(
      on_invoice("enter BAKER | | 1 | HOSE | 1 | RAKE\ngo UP:1\nenter 13.33\ngo IN:1\nenter RAKE\ngo QO:1\n"
                 "press Ctrl+Delete\ngo IN:1\nenter HOSE\nexpect UP:1 = 40.00\n"),
      "");
  // Lines move before the item is put right, and a copy of the mistyped one is put right, too.
  const std::string moved =
      "2 | GLOVES\ngo QO:2\nenter 1 | HOSE\ngo UP:2\nenter 13.33\ngo IN:2\nenter RAKE\ngo QO:1\n"
      "press Ctrl+G\ngo QO:1\npress Ctrl+B\ngo QO:1\npress Ctrl+Delete\ngo QO:1\npress Ctrl+Delete\n"
      "go QO:1\npress Ctrl+Delete\ngo QO:1\npress Ctrl+G\ngo IN:1\nenter HOSE\ngo IN:2\nenter HOSE\n"
      "expect UP:1 = 13.33";
  // The mistyped line starts as the second. Ctrl+G copies the gloves above it and Ctrl+B adds one
  // more line, so three deletions bring it to the top. There it is copied, and both lines must
  // find 13.33 again.
  for (const std::string screen : {"NV", "KO", "QUOTE"}) {
    // QUOTE shows four decimals, 13.3300. The steps in moved stop right after 13.33, without a
    // line break, so that this ending can complete them.
    const std::string decimals = screen == "QUOTE" ? "00\n" : "\n";
    EXPECT_EQ(company.play("pass Abandon | Y\nopen " + screen + "\ngo NM\nenter BAKER\ngo QO:1\nenter " +
                           moved + decimals + "expect UP:2 = 13.33" + decimals + "close\n"),
              "");
  }
  // So it does with a price code.
  EXPECT_EQ(on_invoice(typed +
                       "go TX:1\nenter N\npress F10 F2\ngo PC:1\nenter B\nexpect UP:1 = 37.00\ngo PC:1\n"
                       "enter A\ngo PC:1\nenter C\nexpect TX:1 = N\n" +
                       agreed),
            "");
  // It is meant for its line alone.
  EXPECT_EQ(on_invoice("enter BAKER | | 1 | HOSE\ngo PC:1\nenter B\npress F10 F2\ngo QO:2\n"
                       "enter 1 | RAKE\nexpect PC:2 = A\nexpect UP:2 = 20.00\n"),
            "");
  // The quantity was corrected first.
  EXPECT_EQ(
      on_invoice("enter BAKER | | 3 | HOSE\ngo UP:1\nenter 13.33\ngo IN:1\nenter RAKE\ngo QS:1\nenter 2\n"
                 "go IN:1\nenter HOSE\nexpect UP:1 = 13.33\nexpect AM:1 = 26.66\n"),
      "");
  // A price from the list is not held like a typed one: the mulch comes back at 5.00, the price
  // from ten on, and not at the 6.00 it had when one was sold.
  EXPECT_EQ(on_invoice("enter BAKER | | 1 | MULCH\npress F10 F2\ngo IN:1\nenter HOSE\ngo QO:1\nenter 10\n"
                       "go IN:1\nenter MULCH\nexpect UP:1 = 5.00\nexpect AM:1 = 50.00\n"),
            "");
  // Another price was typed while a wrong item stood there, and another amount on the filed invoice.
  EXPECT_EQ(on_invoice("enter BAKER | | 3 | HOSE\ngo UP:1\nenter 13.33\ngo IN:1\nenter RAKE\ngo UP:1\n"
                       "enter 15.00\ngo IN:1\nenter GLOVES\ngo IN:1\nenter HOSE\nexpect AM:1 = 45.00\n"
                       "press F10 F2\ngo IN:1\nenter RAKE\ngo AM:1\nenter 50.00\ngo IN:1\nenter HOSE\n"
                       "expect UP:1 = 16.67\nexpect AM:1 = 50.00\n"),
            "");
  // Something else was typed while the wrong item stood there.
  const std::string hoses = "3 | HOSE\ngo AM:1\nenter 100.00\ngo IN:1\nenter RAKE\n",
                    back = "go IN:1\nenter HOSE\nexpect UP:1 = 33.33\n";
  // A changed quantity, tax or customer must not lose the agreement. Back at 3 the amount is
  // 100.00 as typed, where 3 times 33.33 would make 99.99.
  for (const std::string meanwhile : {"go QO:1\nenter 5\n", "go TX:1\nenter N\n", "go NM\nenter OAKS\n"})
    EXPECT_EQ(on_invoice("enter BAKER | | " + hoses + meanwhile + back +
                         "go QO:1\nenter 3\nexpect AM:1 = 100.00\nexpect SU = 100.00\n"),
              "");
  // The price behind the amount is not rounded: 30.00 / 13 times 5 is 11.54, while 5 times the
  // rounded 2.31 would be 11.55.
  EXPECT_EQ(on_invoice("press F9\nopen POS\npress Shift+Tab\nenter 13 | RAKE\ngo AM:1\nenter 30.00\ngo IN:1\n"
                       "enter HOSE\ngo QS:1\nenter 5\ngo IN:1\nenter RAKE\nexpect AM:1 = 11.54\n"),
            "");
  // Several are put right one after the other.
  EXPECT_EQ(
      on_invoice("enter BAKER | | 1 | HOSE | 1 | RAKE\ngo UP:1\nenter 13.33\ngo UP:2\nenter 14.44\ngo IN:1\n"
                 "enter GLOVES\ngo IN:2\nenter GLOVES\ngo IN:1\nenter HOSE\ngo IN:2\nenter RAKE\n"
                 "expect UP:1 = 13.33\nexpect UP:2 = 14.44\n"),
      "");
  // The order has a price for the wrong item, too.
  EXPECT_EQ(company.play("open KO\ngo NM\nenter BAKER\ngo QO:1\nenter 2 | SHOVEL\ngo QO:2\nenter 1 | RAKE\n"
                         "press F10\nexpect @ = Add:\nclose\nopen NV\ngo NM\nenter BAKER\ngo KO\n"
                         "enter 2001\ngo UP:2\nenter 3.47\ngo IN:1\nenter HOSE\ngo IN:2\nenter SHOVEL\n"
                         "go IN:2\nenter RAKE\nexpect UP:2 = 3.47\n"),
            "");
}

TEST_F(invoice_entry, a_price_is_that_of_the_day_which_is_typed_in_the_end) {
  // The promotion runs from January 10 to January 20, 2027, and its last day still counts.
  add(T_ITEM, {{it::number, "TULIP"},
               {it::description, "Tulip bulbs"},
               {it::price_code, "A"},
               {it::price, "100000"},
               {it::promotion_price, "70000"},
               {it::promotion_from, "01102027"},
               {it::promotion_to, "01202027"}});
  // The quantity field has another name on POS, so it is passed in. On the 20th the sum is 2 times
  // 7.00 and 3 times 9.00, 41.00; a day later it is 20.00 and 27.00, 47.00. The 9.00 was typed and
  // does not follow the date.
  const auto typed_late = [](const std::string& screen, const std::string& quantity) {
    return "open " + screen + "\ngo NM\nenter BAKER\ngo " + quantity + ":1\nenter 2 | TULIP\ngo " + quantity +
           ":2\nenter 3 | TULIP\ngo UP:2\nenter 9\ngo DT\nenter 01202027\nexpect UP:1 = 7.00\n" +
           "expect UP:2 = 9.00\nexpect SU = 41.00\ngo DT\nenter 01212027\nexpect UP:1 = 10.00\n" +
           "expect SU = 47.00\nclose\n";
  };
  // Today is the day after the promotion, so the 7.00 can come from the typed date alone.
  EXPECT_EQ(company.play("pass Abandon | Y\ntoday 01212027\n" + typed_late("NV", "QO") +
                         typed_late("KO", "QO") + typed_late("POS", "QS")),
            "");
}

// Wherever the clerk goes next: an invoice of 1,234,567,890.50 was one of 123,456,789.05.
TEST_F(invoice_entry, a_price_without_room_is_refused) {
  // Here type puts the text in the field without leaving it. The step that leaves comes after it
  // and differs each time: Enter, a jump to NM, and F10. After each the cursor must be back at the
  // price.
  const std::string typed = "go UP:1\ntype 1234567890.5\n", told = "\nmessage doesn't fit\nexpect at UP:1\n";
  EXPECT_EQ(on_invoice("enter BAKER\ngo QO:1\nenter 1 | RAKE\n" + typed + "press Enter" + told + typed +
                       "go NM" + told + typed + "press F10" + told + "enter 20\nexpect AM:1 = 20.00"),
            "");
}

// What it costs in the list took its place, or an amount was taken for that of one.
TEST_F(invoice_entry, a_price_or_amount_that_was_typed_first_stays) {
  // The first line has its price before its item, the second its amount before quantity and item,
  // the third a price before a kit. The sums follow: 4 times 9.99 is 39.96, with 10.00 it is
  // 49.96, with 55.00 it is 104.96.
  EXPECT_EQ(on_invoice(R"(
    enter BAKER
    go QO:1
    enter 3
    go UP:1
    enter 9.99
    go IN:1
    enter RAKE
    expect UP:1 = 9.99
    go QO:1
    enter 4
    expect SU = 39.96
    go AM:2
    enter 10
    go QO:2
    enter 3
    go IN:2
    enter RAKE
    expect AM:2 = 10.00
    expect SU = 49.96
    expect TA = 3.50
    go UP:3
    enter 55
    go IN:3
    enter BEDKIT
    expect SU = 104.96)"),
            "");
}

TEST_F(invoice_entry, prices_with_four_decimals) {
  set("UNIT PRICE DECIMALS", "4");
  // The quantity is left empty and counts as one, so 12.3456 makes an amount of 12.35: the extra
  // decimals are for prices, and amounts keep two. The other way round, 100 / 4 shows as 25.0000.
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | | MISC
    expect at UP
    enter 12.3456
    expect AM = 12.35
    go QS
    enter 4
    go AM
    enter 100
    expect UP = 25.0000)"),
            "");
}

TEST_F(invoice_entry, a_sale_costs_what_the_card_of_its_item_says) {
  // The 75 percent are taken of the price really asked, not of the list's: 40.00 gives 30.00, a
  // typed 50.00 gives 37.50, and the 36.00 for OAKS gives 27.00. The cost has to follow when the
  // price or customer changes, and to be the same after filing and recalling.
  EXPECT_EQ(company.play(R"(open INVENTORY
    enter HOSE
    click Prices
    go COSTPCT
    enter 75
    press F10
    enter SHOVEL
    click Prices
    go COSTUP
    enter *10
    press F10
    enter GLOVES
    click Prices
    go COSTUP
    enter 1.50
    press F10
    press F9
    open NV
    enter BAKER | | 1 | HOSE | 2 | SHOVEL | 1 | GLOVES
    expect UC:1 = 30.0000
    expect UC:2 = 16.5000
    expect UC:3 = 4.5000
    go UP:1
    enter 50
    expect UC:1 = 37.5000
    press F10
    press F2
    expect UC:1 = 37.5000
    expect UC:2 = 16.5000
    press F6
    enter BAKER | | 1 | HOSE
    go NM
    enter OAKS                    # he has 10 percent off
    expect UP:1 = 36.00
    expect UC:1 = 27.0000)"),
            "");
}

// Beside it, an amount was mistyped on a copy of the line, and a price level on the line itself.
TEST_F(invoice_entry, a_typed_price_is_back_when_what_has_changed_it_is_emptied) {
  // Two rakes at the typed 5.00 are 10.00. Emptying the 44.00 on the copy brings that back, and so
  // does emptying price code C, which had made it 35.00, even after the record was filed and
  // recalled. The amount field is passed in because KO calls it XP.
  const auto sold = [](const char* screen, const std::string& amount) {
    const std::string emptied = "press Ctrl+A Delete Tab\n";
    return std::string("open ") + screen + "\nenter MILLER\ngo QO:1\nenter 2 | RAKE\ngo UP:1\nenter 5.00\n" +
           "go QO:1\npress Ctrl+G\ngo " + amount + ":2\nenter 44.00\ngo " + amount + ":2\n" + emptied +
           "expect " + amount + ":2 = 10.00\ngo PC:1\nenter C\nexpect " + amount + ":1 = 35.00\npress F10\n" +
           "expect @ = Add:\npress F2\nexpect @ = Select:\ngo PC:1\n" + emptied + "expect " + amount +
           ":1 = 10.00\npress F6 F9\n";
  };
  EXPECT_EQ(company.play("pass Abandon | Y\n" + sold("NV", "AM") + sold("KO", "XP")), "");
}

// What was agreed on for a kit holds, whichever of its components the customer does without.
TEST_F(invoice_entry, a_kit_keeps_its_agreed_price_without_a_component) {
  // The kit has no price of its own: two gloves and a rake add up to 30.00. Without the gloves
  // 20.00 are left.
  add(T_ITEM, {{it::number, "SUMKIT"}, {it::description, "Set"}, {it::component_quantity, "20000;10000"}},
      {{inventory::value::components, {item("GLOVES"), item("RAKE")}}},
      {{inventory::fixed::flags, inventory::flags::open_kit | inventory::flags::no_stock}});
  EXPECT_EQ(company.play(R"(
    open KO
    enter BAKER | | 1 | SUMKIT
    expect UP = 30.00
    go UP
    enter 40
    press F10
    expect NM empty
    open NV
    go KO
    enter 2001
    expect UP = 40.00
    go QO:2
    press Ctrl+Delete
    expect UP = 40.00
    expect SU = 40.00
    go QO:3
    enter 1 | SUMKIT
    go QO:4
    press Ctrl+Delete             # of the list's price nothing was agreed on
    expect UP:3 = 20.00)"),
            "");
}

TEST_F(invoice_entry, forgets_what_was_emptied_while_a_wrong_price_code_stood_beside_it) {
  const std::string emptied = "press Ctrl+A Delete Tab\n";
  // Price and tax are emptied while code C is still there. Emptying the code last must then give
  // the list's 20.00 and Y, not the 77.77 and N that were typed before it.
  EXPECT_EQ(on_invoice("enter BAKER | | 1 | RAKE\ngo UP:1\nenter 77.77\ngo TX:1\nenter N\ngo PC:1\nenter C\n"
                       "go UP:1\n" +
                       emptied + "go TX:1\n" + emptied + "go PC:1\n" + emptied +
                       "expect UP:1 = 20.00\nexpect TX:1 = Y\n"),
            "");
}

TEST_F(invoice_entry, prices_are_shown_in_the_currency_of_the_invoice) {
  // The price is converted and rounded first, then multiplied: 22.00 / 0.75 is 29.33, and 4 of
  // them are 117.32, not the 117.33 that 88.00 would give. The price at home is not rounded before
  // that: 17.78 would end as 23.71 instead of 23.70.
  EXPECT_EQ(on_invoice(R"(
    enter MAPLE
    go FX
    enter CAD
    go QO
    enter 3 | SHOVEL
    expect UP = 29.33             # 22.00 at home
    expect WG = 87.99
    go QO
    enter 4
    expect AM = 117.32
    go NM
    enter OAKS
    go QO:2
    enter 1 | FD108
    expect UP:2 = 23.70           # 17.775 at home
    press F6
    enter BAKER | | 3 | SHOVEL
    go FX
    enter CAD
    expect UP = 33.33
    expect AM = 99.99             # not 100.00, which 75.00 are)"),
            "");
}

// The currency stands below the lines, and is named when those are typed. Only the mulch has its price from
// the list: 5.25 at home.
TEST_F(invoice_entry, prices_that_were_typed_hold_in_whatever_currency_it_turns_out_to_be) {
  // The hose has a typed price, the mulch the list's, and the rake gets a typed amount later, in a
  // field whose name depends on the screen.
  const std::string lines =
      "enter MAPLE\ngo QO:1\nenter 3 | HOSE\ngo UP:1\nenter 33.33\ngo QO:2\nenter 2 | MULCH\ngo QO:3\n"
      "enter 3 | RAKE\n";
  const std::string filed = "press F10\nexpect @ = Add:\nexpect NM empty\n";
  // A change of currency converts the list's price alone: 5.25 / 0.75 is 7.00, while the typed
  // 33.33 stays as it is.
  const std::string in_cad = "go FX\nenter CAD\nexpect UP:1 = 33.33\nexpect UP:2 = 7.00\n";
  // The total is 99.99 + 14.00 + 15.55 = 129.54. Going to EUR and back to CAD on the filed invoice
  // must not wear the typed figures down.
  EXPECT_EQ(company.play("open NV\n" + lines + "go AM:3\nenter 15.55\ngo CA\nenter 10.02\n" + in_cad +
                         "expect AM:1 = 99.99\nexpect AM:3 = 15.55\nexpect CA = 10.02\nexpect GT = 129.54\n"
                         "go IN:1\nenter RAKE\ngo IN:1\nenter HOSE\nexpect UP:1 = 33.33\n" +
                         filed + "press F2\nexpect GT = 129.54\ngo FX\nenter EUR\nexpect UP:1 = 33.33\n" +
                         in_cad + "expect AM:3 = 15.55\n" + filed + "press F9\nopen KO\n" + lines +
                         "go XP:3\nenter 15.55\n" + in_cad + "expect XP:3 = 15.55\n"),
            "");
}

TEST_F(invoice_entry, a_new_item_without_a_price_is_not_given_away_unasked) {
  const std::string filed = "press F10\nexpect @ = Add:\nexpect NM empty\n";
  // The question comes when no price was given. A zero that was typed, on the invoice or on the
  // order it is made from, is an answer already, as is a copy of such an invoice. Goods coming
  // back, by a quantity of -1 or on ARMEMO, bring another question. Answering N puts the cursor on
  // the price of the line in question, and nothing is filed until F10 is pressed again.
  EXPECT_EQ(company.play(
                "open INVENTORY\nenter TROWEL | Trowel\npress F10\nexpect CODE empty\npress F9\nopen NV\n"
                "enter MAPLE\ngo QO:1\nenter 1 | RAKE | 2 | TROWEL\npress F10\n"
                "message TROWEL has no price yet\nanswer N\nexpect at UP:2\nenter 4\nexpect AM:2 = 8.00\n" +
                filed + "enter MAPLE\ngo QO:1\nenter 1 | TROWEL | 0\n" + filed +
                "pass Copy this record | Y\npress F2\npress Alt+F10\n" + filed +  // both told it already
                "open KO\nenter MAPLE\ngo QO:1\nenter 1 | TROWEL\ngo UP:1\nenter 0\npress F11\nclose\n"
                "go KO\nenter 2001\n" +
                filed +
                "enter MAPLE\ngo QO:1\nenter -1 | TROWEL\npress F10\nmessage Take it back for nothing\n"
                "answer N\nexpect at UP:1\nenter 4\n" +
                filed +
                "open ARMEMO\nenter MAPLE\ngo QO:1\nenter 1 | TROWEL\npress F10\n"
                "message Take it back for nothing\nanswer N\nexpect at UP:1\nenter 4\n" +
                filed),
            "");
}

}
