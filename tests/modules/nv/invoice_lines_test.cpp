// Entering an invoice: prices, kits, scans, marks, pallets, line codes, freight.
#include "tests/fixtures/invoice_entry.h"

namespace {

constexpr char anew[] = "press F6\nexpect NM empty\n";

// Prices ----------------------------------------------------------------------------------------------------

TEST_F(invoice_entry, prices) {
  const auto priced = [&](const char* number, texts t, const numbers& n = {}) {
    t.push_back({it::number, number});
    t.push_back({it::description, number});
    add(T_ITEM, t, {}, n);
  };
  using at = inventory::fixed;
  using kind = inventory::kind;
  priced("MARKUP", {{it::markup, "12500"}}, {{at::standard_cost, 33390}, {at::kind, kind::markup_method}});
  priced("MARGIN", {{it::markup, "2500"}}, {{at::standard_cost, 10000}, {at::cost, 60000}});
  priced("ALWAYS", {{it::price, "990000"}, {it::markup, "2000"}},
         {{at::standard_cost, 80000}, {at::cost, -1}});
  priced("BASE", {{it::markup, "9000"}}, {{at::base_price, 200000}, {at::kind, kind::base_times_markup}});
  priced("FIRM", {{it::price, "100000"}}, {{at::kind, kind::no_discounts}});
  priced("LIKE", {{it::price, "10000"}, {it::category, "rake"}}, {{at::kind, kind::priced_by_category}});
  priced("HALF", {{it::price, "11500"}});  // less 10 percent 1.035, which no binary fraction holds
  const auto promoted = [&](const char* number, const char* until) {
    priced(number, {{it::price, "100000"},
                    {it::promotion_price, "70000"},
                    {it::promotion_from, "01012000"},
                    {it::promotion_to, until}});
  };
  promoted("PROMO", "12312060");
  promoted("OVER", "12312000");
  change(customer("LAKESIDE"),
         {{ar::text::rule_kind, ";P"},
          {ar::text::rule_pattern, ";*"},
          {ar::text::rule_price, "10000"},
          {ar::text::rule_to, "12312000"},
          {ar::text::rule_price_code, ";C"}},
         {{ar::value::rule_item, {item("RAKE")}}});
  const struct {
    std::string customer, quantity, item, price, amount;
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
               {"OAKS", "1", "ALWAYS", "10.00", "10.00"},
               {"BAKER", "1", "BASE", "18.00", "18.00"},
               {"OAKS", "1", "FIRM", "10.00", "10.00"},
               {"BAKER", "1", "LIKE", "20.00", "20.00"},
               {"OAKS", "1", "PROMO", "7.00", "7.00"},
               {"BAKER", "1", "OVER", "10.00", "10.00"},
               {"OAKS", "1", "HALF", "1.04", "1.04"},
               {"BAKER", "2.3", "HALF", "1.15", "2.65"}};  // 2.645
  std::string steps;
  for (const auto& c : cases)
    steps += "enter " + c.customer + " | | " + c.quantity + " | " + c.item + "\n" +
             (c.special ? "message Using Special Price for this customer\nanswer\n" : "") +
             "expect UP = " + c.price + "\nexpect AM = " + c.amount + "\n" + anew;
  EXPECT_EQ(on_invoice(steps), "");
}

// A hose is 40.00 in the list.
TEST_F(invoice_entry, what_was_agreed_comes_back_with_an_item_that_was_mistyped) {
  const std::string agreed = "expect UP:1 = 13.33\nexpect AM:1 = 93.33\n",
                    put_right = "go IN:1\nenter RAKE\ngo IN:1\nenter HOSE\n";
  const std::string typed =
      "enter MAPLE | | 7 | HOSE\ngo AM:1\nenter 93.33\nclick Costs\ngo UC:1\nenter 9.00\nclick Sale\n";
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
  for (const std::string screen : {"NV", "KO", "QUOTE"}) {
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
  for (const std::string meanwhile : {"go QO:1\nenter 5\n", "go TX:1\nenter N\n", "go NM\nenter OAKS\n"})
    EXPECT_EQ(on_invoice("enter BAKER | | " + hoses + meanwhile + back +
                         "go QO:1\nenter 3\nexpect AM:1 = 100.00\nexpect SU = 100.00\n"),
              "");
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
  add(T_ITEM, {{it::number, "TULIP"},
               {it::description, "Tulip bulbs"},
               {it::price_code, "A"},
               {it::price, "100000"},
               {it::promotion_price, "70000"},
               {it::promotion_from, "01102027"},
               {it::promotion_to, "01202027"}});
  const auto typed_late = [](const std::string& screen, const std::string& quantity) {
    return "open " + screen + "\ngo NM\nenter BAKER\ngo " + quantity + ":1\nenter 2 | TULIP\ngo " + quantity +
           ":2\nenter 3 | TULIP\ngo UP:2\nenter 9\ngo DT\nenter 01202027\nexpect UP:1 = 7.00\n" +
           "expect UP:2 = 9.00\nexpect SU = 41.00\ngo DT\nenter 01212027\nexpect UP:1 = 10.00\n" +
           "expect SU = 47.00\nclose\n";
  };
  EXPECT_EQ(company.play("pass Abandon | Y\ntoday 01212027\n" + typed_late("NV", "QO") +
                         typed_late("KO", "QO") + typed_late("POS", "QS")),
            "");
}

TEST_F(invoice_entry, a_line_follows_what_is_typed_into_it) {
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 5 | MULCH
    expect at QO:2
    expect UC = 3.0000
    go AM
    expect CU = A300
    press F7
    expect at HC
    expect HC = 5030
    go QO
    press F7 Tab x4
    expect at PC
    go QO
    enter 10
    expect QS = 10
    expect UP = 5.00              # the break
    go UP
    enter 7
    go UP
    press Ctrl+A Delete Enter
    expect UP = 5.00              # emptied, it is the list's again
    go UP
    enter 1.99
    go QO
    enter 50
    expect UP = 1.99              # a typed price stays
    go QS
    enter .5
    expect AM = 1.00
    go DS
    enter , damp
    expect UP = 1.99              # and doesn't follow its own rounded amount
    go QS
    enter 4
    go AM
    enter 100
    expect UP = 25.00
    expect TA = 7.00
    go TA
    enter 6.5
    expect at TC
    go CA
    enter 20
    expect GT = 106.50            # a typed tax outlasts that
    expect WG = 86.50
    expect PD = 20.00
    go PC
    enter C
    expect AM = 18.00
    expect TA = 1.26
    go QO:2
    enter 2 | | Call-out | 10
    expect AM:2 = 20.00
    expect AC:2 = 4040
    expect SU = 38.00
    go DS
    press Ctrl+Delete
    expect DS = Call-out
    expect SU = 20.00
    expect CT = 0)"),
            "");
}

// Wherever the clerk goes next: an invoice of 1,234,567,890.50 was one of 123,456,789.05.
TEST_F(invoice_entry, a_price_without_room_is_refused) {
  const std::string typed = "go UP:1\ntype 1234567890.5\n", told = "\nmessage doesn't fit\nexpect at UP:1\n";
  EXPECT_EQ(on_invoice("enter BAKER\ngo QO:1\nenter 1 | RAKE\n" + typed + "press Enter" + told + typed +
                       "go NM" + told + typed + "press F10" + told + "enter 20\nexpect AM:1 = 20.00"),
            "");
}

// What it costs in the list took its place, or an amount was taken for that of one.
TEST_F(invoice_entry, a_price_or_amount_that_was_typed_first_stays) {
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

TEST_F(invoice_entry, goes_on_below_its_lines_when_the_customer_is_corrected) {
  EXPECT_EQ(on_invoice("enter BAKER | | 1 | HOSE\ngo NM\nenter OAKS | | 2 | RAKE\nexpect IN:1 = HOSE\n"
                       "expect IN:2 = RAKE"),
            "");
}

TEST_F(invoice_entry, prices_with_four_decimals) {
  set("UNIT PRICE DECIMALS", "4");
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

TEST_F(invoice_entry, no_more_is_shipped_than_there_is_where_the_company_says_so) {
  set("STOP NEGATIVE INVENTORY");
  change(item("MULCH"), {{it::stock, "50000"}});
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
  const std::string cut = "message Quantity Shipped will be adjusted\nanswer\n",
                    filed = "press F10\nexpect NM empty\n";
  const std::string from_order =
      "open KO\nenter BAKER | | 8 | MULCH\ngo XP:1\nenter 40.00\n" + filed + "open NV\ngo KO\nenter 2001\n" +
      cut + "expect QO = 8\nexpect QS = 5\nexpect SU = 25.00\ngo QS\nenter 7\n" + cut + "expect QS = 5\n";
  const std::string sold_meanwhile = "open NV\nenter BAKER | | 3 | MULCH\n" + filed +
                                     "press F9\npress F10\n" + cut +
                                     "expect QS = 2\nexpect AM = 10.00\nexpect at QS\n" + filed;
  const std::string corrected = "go NV\nenter 1002\ngo DS\nenter Mulch\n" + filed;
  EXPECT_EQ(company.play("pass has been used\npass contains backordered\n" + from_order + sold_meanwhile +
                         corrected + "go NV\nenter 1002\nexpect QS = 2\n"),
            "");
}

// The item has enough, but not the lot that was named.
TEST_F(invoice_entry, nor_from_a_lot) {
  set("STOP NEGATIVE INVENTORY");
  const std::string sells = "open NV\nenter BAKER | | 30 | CORN.L101\n",
                    cut = "message Quantity Shipped will be adjusted\nanswer\n";
  EXPECT_EQ(company.play("pass exceeds credit limit | Y\n" + sells + "go QS:1\nenter 900\n" + cut +
                         "expect QS:1 = 30\n"),
            "");
}

// Elsewhere the clerk is told, also when he types the right quantity last.
TEST_F(invoice_entry, a_lot_that_has_less_than_is_sold_in_the_end_is_told) {
  EXPECT_EQ(on_invoice("enter MILLER | | 25 | CORN.L101\ngo QO:1\nenter 40\n"
                       "message Insufficient quantity of Lot/Location\nanswer\ngo QO:1\nenter 30\npress F10\n"
                       "expect NM empty\n"),
            "");
}

TEST_F(invoice_entry, tells_that_an_order_wants_more_than_its_lot_has) {
  EXPECT_EQ(
      company.play("open KO\nenter MILLER\ngo QO:1\nenter 25 | CORN.L101\ngo QO:1\nenter 40\npress F10 F9\n"
                   "open NV\nenter MILLER\ngo KO\nenter 2001\n"
                   "message Insufficient quantity of Lot/Location\nanswer\nexpect QS:1 = 40\n"),
      "");
}

TEST_F(invoice_entry, a_voided_invoice_comes_back_only_with_goods_that_are_there) {
  set("STOP NEGATIVE INVENTORY");
  change(item("MULCH"), {{it::stock, "50000"}});
  const std::string sold = "open NV\nenter BAKER | | 3 | MULCH\npress F10\nexpect NM empty\n",
                    first = "go NV\nenter 1001\npress F8\nmessage or delete\nanswer ",
                    second = "go NV\nenter 1002\npress F8\nmessage or delete\nanswer V\n";
  EXPECT_EQ(company.play(sold + first + "V\nexpect NM empty\n" + sold + first +
                         "U\nmessage Can't sell negative quantity\nanswer\nexpect NV = 1001\n" + second +
                         "expect NM empty\n" + first + "U\nexpect NM empty\n"),
            "");
}

TEST_F(invoice_entry, what_came_back_and_was_sold_since_keeps_its_credit_memo) {
  set("STOP NEGATIVE INVENTORY");
  change(item("MULCH"), {{it::stock, "10000"}});
  const std::string filed = "press F10\nexpect NM empty\n", memo = "open ARMEMO\ngo NV\nenter 1001\n",
                    told = "message What came back has been sold since\nanswer\n";
  const auto pressed = [](const char* letter) {
    return std::string("press F8\nmessage or delete\nanswer ") + letter + "\n";
  };
  EXPECT_EQ(
      company.play("pass Document is paid | Y\nopen ARMEMO\nenter BAKER | | 3 | MULCH\n" + filed +
                   "open NV\nenter BAKER | | 2 | MULCH\n" + filed + memo + pressed("V") + told +
                   pressed("D") + told + "go QO\nenter 0\npress F10\n" + told + "go QO\nenter 1\n" + filed),
      "");
}

TEST_F(invoice_entry, a_voided_invoice_wants_its_own_lot_back) {
  set("STOP NEGATIVE INVENTORY");
  const std::string sold = "open NV\nenter BAKER | | 30 | CORN.L101\npress F10\nexpect NM empty\n",
                    first = "go NV\nenter 1001\npress F8\nmessage or delete\nanswer ";
  EXPECT_EQ(company.play("pass exceeds credit limit | Y\npass Document is paid | Y\n" + sold + first +
                         "V\nexpect NM empty\n" + sold + first +
                         "U\nmessage Insufficient quantity on hand\nanswer\nexpect NV = 1001\n"),
            "");
  change(item("CORN"), {}, {}, {{inventory::fixed::kind, inventory::kind::no_stock_test}});
  EXPECT_EQ(company.play("pass exceeds credit limit | Y\nopen NV\n" + first + "U\nexpect NM empty\n"), "");
}

// Of 30 in the lot the invoice has sold 20.
TEST_F(invoice_entry, what_an_invoice_has_sold_of_a_lot_is_there_for_its_correction) {
  EXPECT_EQ(company.play("pass exceeds credit limit | Y\nopen NV\nenter BAKER | | 20 | CORN.L101\n"
                         "press F10\nexpect NM empty\ngo NV\nenter 1001\ngo IN:1\nenter SHOVEL\n"
                         "go IN:1\nenter CORN.L101\nexpect QS:1 = 20\nexpect IN:1 = CORN.L101\n"),
            "");
}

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

TEST_F(invoice_entry, a_gift_certificate_is_sold_and_gives_no_more_than_it_has) {
  EXPECT_EQ(company.play(R"(open INVENTORYAUX
    enter G1 | Certificate 1 | L
    go ITEM
    enter GIFT
    press F10
    press F9
    open NV
    enter BAKER | | 3 | GIFT.G1 | 25
    expect QS = 1
    press F10
    enter BAKER | | 1 | SHOVEL | 1 | GIFT.G1 | -30
    message Gift Certificate has only $25 remaining
    answer
    expect AM:2 = -25.00
    go UP:2
    enter -20
    expect GT = 6.75
    go QO:2
    press Ctrl+G
    press F10
    message Gift Certificate has only $5 remaining
    answer
    expect at AM:3
    press Ctrl+Delete F10
    expect NM empty
    press F2
    go UP:2
    enter -19                     # of the 25 that it has taken itself, too
    expect AM:2 = -19.00
    press F10
    go NV
    enter 1001                    # its sale
    press F8
    message Void or delete
    answer V
    message only $6 remaining
    answer N
    expect NV = 1001
    go UP:1
    enter 18                      # 7 less than it was sold for
    press F10
    message only $6 remaining
    answer N
    go UP:1
    enter 19
    press F10
    expect NM empty
    enter BAKER | | 1 | GIFT.G1 | 5
    press F10 F2 F8
    message Void or delete
    answer V
    expect NM empty
    press F2 F8
    message delete
    answer D                      # it has given that back already
    expect NM empty)"),
            "");
  EXPECT_EQ(fixed_int(get::read(T_AUX, find(T_AUX, "G1")).get(), inventoryaux::fixed::quantity), 0);
}

TEST_F(invoice_entry, a_sale_costs_what_the_card_of_its_item_says) {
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

// Each mistyped item is put right once on the new invoice and once on the stored one.
TEST_F(invoice_entry, a_kit_a_component_an_account_and_own_words_come_back_with_a_mistyped_item) {
  add(T_ITEM, {{it::number, "SUMKIT"}, {it::description, "Set"}, {it::component_quantity, "20000;10000"}},
      {{inventory::value::components, {item("GLOVES"), item("RAKE")}}},
      {{inventory::fixed::flags, inventory::flags::open_kit | inventory::flags::no_stock}});
  const std::string put_right = R"(
    go IN:6
    enter HOSE
    go IN:6
    enter GLOVES
    expect UP:5 = 28.00           # with gloves at 4.00
    go IN:2
    enter SHOVEL
    go IN:2
    enter BEDKIT
    expect UP:2 = 57.50
    go IN:1
    enter RAKE
    go IN:1
    enter CLOVER
    expect DS:1 = For Jim
    expect AC:1 = 4070
    expect SU = 89.00
)";
  EXPECT_EQ(on_invoice("enter BAKER | | 1 | CLOVER\ngo DS:1\npress Home Shift+End\nenter For Jim\ngo AC:1\n"
                       "enter 4070\ngo QO:2\nenter 1 | BEDKIT\ngo UP:2\nenter 57.50\ngo QO:5\n"
                       "enter 1 | SUMKIT\ngo UP:6\nenter 4\n" +
                       put_right + "press F10 F2\n" + put_right),
            "");
}

// Kits, scans, marks ----------------------------------------------------------------------------------------

TEST_F(invoice_entry, kits_open_in_three_ways) {
  for (const auto& [number, price] : {std::pair{"SUMKIT", ""}, {"ZEROKIT", "0"}})
    add(T_ITEM,
        {{it::number, number},
         {it::description, "Set"},
         {it::price, price},
         {it::component_quantity, "20000;10000"}},
        {{inventory::value::components, {item("GLOVES"), item("RAKE")}}},
        {{inventory::fixed::flags, inventory::flags::open_kit | inventory::flags::no_stock}});
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 2 | BEDKIT
    expect at QO:4
    expect QS:2 = 20
    expect KT:3 = 2
    expect UP:2 empty
    expect AC:2 empty
    expect SU = 124.00
    go UP
    press Enter                   # no component is typed over
    expect at QO:4
    enter 1 | HOSE
    go IN
    enter SUMKIT                  # takes the place of the first with its components
    expect IN:2 = GLOVES
    expect IN:4 = HOSE
    expect KT:2 = 4
    expect UP = 30.00
    go QO
    enter 3
    expect QS:2 = 6
    expect QS:3 = 3
    expect AM = 90.00
    go UP:3
    enter 21
    expect UP = 31.00
    go UP
    press Delete Enter            # without a price the kit falls apart
    expect KT:2 empty
    expect AM:2 = 30.00
    expect SU = 130.00
    go QO:5
    enter 1 | ZEROKIT
    expect KT:6 = 3
    expect AM:7 = 20.00
    expect SU = 160.00)"),
            "");
}

TEST_F(invoice_entry, lines_are_inserted_into_a_kit_copied_and_deleted) {
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 1 | BEDKIT | 3 | HOSE
    go QO:3
    press Ctrl+B
    enter 2 | SHOVEL
    message The kit (above) has a price. Price the components too
    answer N
    expect KT:3 = 2
    expect UP:3 empty
    expect UC:4 = 3.0000
    expect SU = 182.00
    go QO:5
    press Ctrl+G
    expect IN:6 = HOSE
    expect GT = 323.14
    go QO
    press Ctrl+Delete             # the components stay, each at its price
    expect AM = 50.00
    expect KT empty
    expect SU = 345.00)"),
            "");
}

// Beside it, an amount was mistyped on a copy of the line, and a price level on the line itself.
TEST_F(invoice_entry, a_typed_price_is_back_when_what_has_changed_it_is_emptied) {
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

TEST_F(invoice_entry, fewer_kits_take_fewer_pieces_and_none_is_broken) {
  add(T_ITEM, {{it::number, "MOWKIT"}, {it::description, "Set"}, {it::component_quantity, "10000;20000"}},
      {{inventory::value::components, {item("MOWER"), item("GLOVES")}}},
      {{inventory::fixed::flags, inventory::flags::open_kit | inventory::flags::no_stock}});
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 3 | MOWKIT
    press Space Down Space Down Space Enter
    expect IN:4 = MOWER.M1003
    go QO
    enter 2
    expect QS:3 = 1
    expect IN:4 = GLOVES
    expect QS:4 = 4
    expect SU = 820.00
    go QS
    enter 1
    expect QS:2 = 1
    expect QS:3 = 0
    expect SU = 410.00
    go QS:2
    enter 0.5
    message M1001 is only one piece
    answer)"),
            "");
}

TEST_F(invoice_entry, a_second_scan_counts_on_the_line_of_the_first) {
  change(named("CASH"), {{name::text::code, "CASHMAN"}});  // the shared name is made anew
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

TEST_F(invoice_entry, serial_numbers_and_lots_are_picked_onto_lines_of_their_own) {
  set("SERIAL IN DESCRIPTION", "N");
  change(find(T_AUX, "M1003"), {}, {}, {{inventoryaux::fixed::sold_until, date_text_to_day("01012001")}});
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
  const std::string two_lots = "press Space Down Space Enter\n";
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
  change(item("CORN"), {{it::pallet_tags, "PALLET2026001;PALLET2026002"}, {it::pallet_quantity, "6;5"}});
  change(find(T_AUX, "L101"), {{aux::pallet_tags, "PALLET2026001"}, {aux::pallet_quantity, "6"}});
  change(find(T_AUX, "L102"), {{aux::pallet_tags, "PALLET2026002"}, {aux::pallet_quantity, "5"}});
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
  add(T_AUX, {{aux::number, "F1"}, {aux::pallet_tags, "PAL200"}, {aux::pallet_quantity, "3"}},
      {{inventoryaux::value::items, {item("FEED")}}},
      {{inventoryaux::fixed::flags, inventoryaux::flags::lot}});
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

// Line codes, weight, currency ------------------------------------------------------------------------------

TEST_F(invoice_entry, forgets_what_was_emptied_while_a_wrong_price_code_stood_beside_it) {
  const std::string emptied = "press Ctrl+A Delete Tab\n";
  EXPECT_EQ(on_invoice("enter BAKER | | 1 | RAKE\ngo UP:1\nenter 77.77\ngo TX:1\nenter N\ngo PC:1\nenter C\n"
                       "go UP:1\n" +
                       emptied + "go TX:1\n" + emptied + "go PC:1\n" + emptied +
                       "expect UP:1 = 20.00\nexpect TX:1 = Y\n"),
            "");
}

TEST_F(invoice_entry, folding_keeps_the_total) {
  set("ALLOW ORDER SUMMARY");
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 4 | GLOVES | 2 | RAKE
    click +-:2
    expect +-:2 = +
    click +-
    expect +- = -
    expect +-:2 empty
    click Code
    message Hide invoice detail
    answer Y
    message How many items does the 1st group represent
    answer 2
    expect +-:2 = H,-
    expect DS:3 = 2 pr GLOVES, 1 ea RAKE
    expect UP:3 = 30.00
    expect AM:4 = -60.00
    expect +-:4 = R,-
    expect GT = 64.20
    go QO:1
    enter 6                       # a hidden line counts in the sum
    expect DS:3 = 3 pr GLOVES, 1 ea RAKE
    expect AM:3 = 70.00
    expect AM:4 = -70.00
    expect GT = 74.90
    go NM
    enter GREEN                   # to whom all of it costs less
    expect AM:3 = 61.40
    expect AM:4 = -61.40
    go NM
    enter BAKER
    click Code
    message Show invoice detail
    answer Y
    expect +-:2 empty
    expect AM:3 empty
    expect DS:3 empty)"),
            "");
}

// The other one of the two goes with it, and its group is shown again.
TEST_F(invoice_entry, a_summary_or_its_reversal_that_is_deleted_leaves_the_total) {
  set("ALLOW ORDER SUMMARY");
  for (const char* line : {"3", "4"})
    EXPECT_EQ(on_invoice("pass Abandon | Y\npress F6\nenter BAKER | | 4 | GLOVES | 2 | RAKE\nclick Code\n"
                         "message Hide invoice detail\nanswer Y\nmessage How many items\nanswer 2\ngo QO:" +
                         std::string(line) + "\npress Ctrl+Delete\nexpect GT = 64.20\nexpect +-:2 empty\n" +
                         "expect AM:3 empty\nexpect AM:4 empty"),
              "");
}

TEST_F(invoice_entry, what_is_kept_back_until_the_work_is_done_takes_no_tax_off) {
  EXPECT_EQ(company.play("open NV\nenter BAKER | | 5 | RAKE\ngo DS:2\nenter Less 10% retained\ngo AM:2\n"
                         "enter -10.00\nexpect TA = 6.30\ngo AC:2\nenter 1100\nexpect TA = 7.00"),
            "");
}

TEST_F(invoice_entry, the_weight_screen_adds_freight_without_tax) {
  change(item("RAKE"), {{it::weight, "20000"}, {it::weight_part, "80000"}, {it::weight_divisor, "160000"}});
  EXPECT_EQ(on_invoice(R"(
    enter BAKER | | 3 | RAKE
    press F12
    expect screen INVOICEWEIGHT
    expect TW = 7.5
    enter 12
    expect screen NV
    expect DS:2 = Freight
    expect GT = 76.20
    press F12
    expect FR = 12.00
    enter 0
    expect GT = 64.20)"),
            "");
}

TEST_F(invoice_entry, prices_are_shown_in_the_currency_of_the_invoice) {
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
  const std::string lines =
      "enter MAPLE\ngo QO:1\nenter 3 | HOSE\ngo UP:1\nenter 33.33\ngo QO:2\nenter 2 | MULCH\ngo QO:3\n"
      "enter 3 | RAKE\n";
  const std::string filed = "press F10\nexpect @ = Add:\nexpect NM empty\n";
  const std::string in_cad = "go FX\nenter CAD\nexpect UP:1 = 33.33\nexpect UP:2 = 7.00\n";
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
