// Entering an invoice: kits, line codes, freight.
#include "tests/fixtures/invoice_entry.h"

namespace {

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

TEST_F(invoice_entry, goes_on_below_its_lines_when_the_customer_is_corrected) {
  // After the correction the entry runs on through the head to the lines. It must arrive at the
  // first free one, or the rake would replace the hose.
  EXPECT_EQ(on_invoice("enter BAKER | | 1 | HOSE\ngo NM\nenter OAKS | | 2 | RAKE\nexpect IN:1 = HOSE\n"
                       "expect IN:2 = RAKE"),
            "");
}

TEST_F(invoice_entry, a_gift_certificate_is_sold_and_gives_no_more_than_it_has) {
  // The certificate is sold for 25, and as one piece though 3 was typed. 20 of it are used, so a
  // copied line finds 5 left. When that invoice is changed, its own 20 count as available again
  // and 19 are allowed, which leaves 6. The sale can then be lowered by 6 to 19, but not by 7 and
  // not voided. At the end a sale of 5 is voided and then deleted, which may take the 5 off just
  // once.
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
  // 25 - 19 leaves 6, the lowered sale takes those 6, and the last 5 came and went. Anything other
  // than 0 would mean that a change was booked twice or not at all.
  EXPECT_EQ(fixed_int(get::read(T_AUX, find(T_AUX, "G1")).get(), inventoryaux::fixed::quantity), 0);
}

// Each mistyped item is put right once on the new invoice and once on the stored one.
TEST_F(invoice_entry, a_kit_a_component_an_account_and_own_words_come_back_with_a_mistyped_item) {
  // The kit has 2 pairs of gloves and 1 rake, quantities having four decimals, and no price of its
  // own, so its price follows from its components.
  add(T_ITEM, {{it::number, "SUMKIT"}, {it::description, "Set"}, {it::component_quantity, "20000;10000"}},
      {{inventory::value::components, {item("GLOVES"), item("RAKE")}}},
      {{inventory::fixed::flags, inventory::flags::open_kit | inventory::flags::no_stock}});
  // A wrong item is entered and then the right one, for a component, for a kit and for a single
  // item. What was typed has to return with it: gloves at 4.00 make the kit 2 x 4.00 + 20.00 =
  // 28.00, the other kit is 57.50 again, and the first line has its words and account. With 3.50
  // for the clover the sum is 89.00.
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

TEST_F(invoice_entry, kits_open_in_three_ways) {
  // The two kits differ in their price alone: one has none, the other has a 0, and the two must
  // not be treated alike.
  for (const auto& [number, price] : {std::pair{"SUMKIT", ""}, {"ZEROKIT", "0"}})
    add(T_ITEM,
        {{it::number, number},
         {it::description, "Set"},
         {it::price, price},
         {it::component_quantity, "20000;10000"}},
        {{inventory::value::components, {item("GLOVES"), item("RAKE")}}},
        {{inventory::fixed::flags, inventory::flags::open_kit | inventory::flags::no_stock}});
  // KT tells the way. With 2 the kit has the price and its parts have none. With 4 it has the sum
  // of its parts: 2 x 5.00 + 20.00 = 30.00, or 31.00 with the rake at 21. With 3 the parts are
  // charged themselves, 10.00 and 20.00. When the summed price is emptied, the parts go back to
  // their list prices, so 30.00 + 60.00 and the hose at 40.00 make 130.00.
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
  // Answer N makes the shovels a part of the kit without a price, so the sum stays 62.00 + 3 x
  // 40.00 = 182.00. The copied hose brings 302.00, and with tax 323.14. When the kit's own line is
  // deleted, its parts must not become free: mulch 50.00, shovels 50.00, gloves 5.00 and the hoses
  // 240.00 are 345.00.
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

TEST_F(invoice_entry, folding_keeps_the_total) {
  set("ALLOW ORDER SUMMARY");
  // Folding adds two lines that cancel each other: the summary of 2 x 30.00, and its reversal of
  // -60.00. The total of 64.20 doesn't move. Both have to follow the hidden lines: with 6 pairs of
  // gloves they are 70.00 and -70.00, and the total is 74.90. Green's prices change them again to
  // 61.40. Showing the detail removes the two lines.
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
  // Entered as a sale, the -10.00 lowers the taxed sum to 90.00 and the tax to 6.30. Account 1100,
  // receivables, makes it money still owed, and the full 100.00 is taxed again. The account
  // decides here, not the wording of the line.
  EXPECT_EQ(company.play("open NV\nenter BAKER | | 5 | RAKE\ngo DS:2\nenter Less 10% retained\ngo AM:2\n"
                         "enter -10.00\nexpect TA = 6.30\ngo AC:2\nenter 1100\nexpect TA = 7.00"),
            "");
}

TEST_F(invoice_entry, the_weight_screen_adds_freight_without_tax) {
  // The weight is a whole number and a fraction, with four decimals: 2 + 8/16 = 2.5 for one rake,
  // so 7.5 for the three below.
  change(item("RAKE"), {{it::weight, "20000"}, {it::weight_part, "80000"}, {it::weight_divisor, "160000"}});
  // Freight becomes a line of its own and is added after tax: 60.00 x 1.07 + 12.00 = 76.20. If it
  // were taxed, the total would be 77.04. Opened again, the screen shows the 12.00 of that line
  // instead of adding a second one, and 0 takes it off.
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

TEST_F(invoice_entry, pasted_items_go_again_with_the_parts_of_their_kits) {
  // The two names are typed as descriptions merely to get them onto the clipboard as two rows, and
  // F6 clears that form. They are pasted below a line that must survive. The parameter so holds
  // what is expected after pasting. One Ctrl+Z must then remove both items with their parts and
  // leave 5 x 6.00 = 30.00.
  const auto paste = [this](const std::string& first, const std::string& second, const std::string& so) {
    return on_invoice("enter BAKER\ngo DS:1\nenter " + first + "\ngo DS:2\nenter " + second +
                      "\ngo DS:1\npress Home Shift+Down Shift+End Ctrl+C F6\n"
                      "enter BAKER | | 5 | MULCH\nexpect at QO:2\ngo IN:2\npress Ctrl+V\n" +
                      so +
                      "press Ctrl+Z\nexpect at IN:2\nexpect IN:2 empty\nexpect QO:4 empty\n"
                      "expect SU = 30.00");
  };
  EXPECT_EQ(paste("RAKE", "BEDKIT", "expect IN:5 = GLOVES\nexpect at IN:2\n"), "");
  EXPECT_EQ(paste("BEDKIT", "RAKE", "message From here on\nexpect at IN:3\n"), "");  // a part stands there
}
}
