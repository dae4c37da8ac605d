// Kits, and lines that are folded into groups, on quotations and sales orders.
#include "orders.h"

using namespace std::string_literals;

namespace {

// 4 packages have gone with 45 bags of mulch, when 12 are wanted instead of 10.
TEST_F(orders, of_a_kit_wait_for_what_is_left_of_its_components) {
  // A package holds 10 bags of mulch and one of the third line's item. With 12 ordered, 12 - 4 = 8
  // packages and 120 - 45 = 75 bags are still to come, so the 5 extra bags count. Ctrl+G copies
  // the kit, and the copy must start with nothing shipped: 12 and 120. The total is 24 packages at
  // 62.00, or 1,488.00, and 7% tax.
  ASSERT_EQ(company.play("open KO\nenter BAKER | PO-7 | 10 | BEDKIT\n" + filed +
                         "open NV\ngo KO\nenter 2001\ngo QS:1\nenter 4\ngo QS:2\nenter 45\npress F10\n" +
                         told("contains backordered") +
                         "open KO\ngo KO\nenter 2001\ngo QO:1\nenter 12\nexpect ND:1 = 8\nexpect ND:2 = 75\n"
                         "expect ND:3 = 8\ngo QO:1\npress Ctrl+G\nexpect ND:2 = 75\nexpect ND:4 = 12\n"
                         "expect ND:5 = 120\nexpect GT = 1592.16\n" +
                         filed),
            "");
  // This goes on with the order above, which is why both steps are asserted. Voiding the invoice
  // gives back its 4 packages and 45 bags to the first kit alone; the copy, from which nothing had
  // gone, stays at 12 and 120.
  ASSERT_EQ(company.play("open NV\ngo NV\nenter 1001\n" + undone("V") +
                         "open KO\ngo KO\nenter 2001\nexpect ND:1 = 12\nexpect ND:2 = 120\nexpect ND:4 = 12\n"
                         "expect ND:5 = 120\n"),
            "");
}

// 3 bags of mulch have gone ahead of 11 packages, which have 10 each.
TEST_F(orders, of_a_kit_ship_whole_kits_after_some_of_a_component) {
  // Each use starts one more invoice on the same order, so what it proposes depends on all that
  // were filed before.
  const std::string invoice = "open NV\nenter BAKER\ngo KO\nenter 2001\n";
  EXPECT_EQ(company.play("pass backordered\nopen KO\nenter BAKER | | 11 | BEDKIT\n" + filed + invoice +
                         "go QS:1\nenter 0\ngo QS:2\nenter 3\n" + filed + invoice +
                         "expect QS:2 = 107\ngo QS:1\nenter 2\nexpect QS:2 = 20\nexpect QS:3 = 2\n"
                         "go QS:1\nenter 11\nexpect QS:2 = 107\ngo QO:1\nenter 3\nexpect QS:2 = 30\n"
                         "go QO:1\nenter 11\nexpect QS:2 = 107\ngo QS:1\nenter 2\n" +
                         filed + "press F2\ngo QS:1\nenter 4\nexpect QS:2 = 40\n" + filed + invoice +
                         "expect QS:1 = 7\nexpect QS:2 = 67\n" + filed + recall("1002") +
                         "go QS:1\nenter 5\nexpect QS:2 = 50\npress F6\n"
                         "open KO\nenter BAKER | | 3 | BEDKIT | 2 | BEDKIT\n" +
                         filed +
                         "open NV\nenter BAKER\ngo KO\nenter 2002\ngo QS:1\nenter 0\ngo QS:4\nenter 0\n"
                         "go QS:5\nenter 3\n" +
                         filed +
                         "enter BAKER\ngo KO\nenter 2002\nexpect QS:5 = 17\n"
                         "go QS:4\nenter 1\nexpect QS:5 = 10\n"),
            "");
}

// Rakes were typed for packages, and the mulch in those has come, too.
TEST_F(orders, of_a_kit_have_had_its_components_when_a_wrong_item_is_put_right_there_and_on_the_invoice) {
  // F2 brings back the document that was filed last on the screen, and its first line then gets
  // the right item. The screen is closed again so that the next call can open either one.
  const auto again = [](const std::string& screen) {
    return "open " + screen + "\npress F2\ngo IN:1\nenter BEDKIT\n" + filed + "close\n";
  };
  // The order and the invoice are put right in both sequences, as the outcome mustn't depend on
  // which comes first. Both rounds run in one company, hence the second number. With 3 packages
  // gone in full, raising the order to 4 leaves one package and 40 - 30 = 10 bags.
  for (const auto& [order, put_right] :
       {std::pair{"2001"s, again("NV") + again("KO")}, {"2002"s, again("KO") + again("NV")}})
    EXPECT_EQ(company.play("pass backordered\nopen KO\nenter BAKER | | 3 | RAKE\n" + filed +
                           "close\nopen NV\nenter BAKER\ngo KO\nenter " + order + "\n" + filed + "close\n" +
                           put_right +
                           "open KO\npress F2\nexpect ND:1 = 0\nexpect ND:2 = 0\nexpect ND:3 = 0\n"
                           "go QO:1\nenter 4\nexpect ND:1 = 1\nexpect ND:2 = 10\n"),
              "");
}

// What a package brings isn't for who waits for loose mulch: the order said that all had come.
TEST_F(orders, of_loose_goods_beside_a_kit_wait_for_them_when_too_many_kits_have_gone) {
  const std::string invoice = "open NV\nenter BAKER\ngo KO\nenter ", order = "open KO\ngo KO\nenter ";
  EXPECT_EQ(
      company.play("pass backordered\nopen KO\nenter BAKER | | 10 | MULCH | 3 | BEDKIT\n" + filed + invoice +
                   "2001\ngo QS:1\nenter 0\ngo QS:2\nenter 1\n" + filed + "press F2\ngo QS:2\nenter 5\n" +
                   filed + order + "2001\nexpect ND:1 = 10\nexpect ND:2 = 0\nexpect ND:3 = 0\nclose\n" +
                   "open KO\nenter BAKER | | 10 | MULCH\n" + filed + invoice +
                   "2002\ngo QS:1\nenter 4\ngo QO:2\nenter 1 | BEDKIT\n" + filed + order +
                   "2002\nexpect ND:1 = 6\n"),
      "");
}

TEST_F(orders, of_a_kit_have_had_its_components_that_are_priced_by_themselves_on_the_invoice) {
  EXPECT_EQ(company.play("pass backordered\nopen KO\nenter BAKER | | 10 | MULCH | 3 | BEDKIT\n" + filed +
                         "open NV\nenter BAKER\ngo KO\nenter 2001\ngo IN:3\nenter MULCH\n" +
                         told("Price the components too", "Y") + filed +
                         "open KO\ngo KO\nenter 2001\nexpect ND:1 = 0\nexpect ND:3 = 0\n"),
            "");
}

// The clerk takes hoses for the kit, and thinks better of it.
TEST_F(orders, of_a_kit_that_is_put_back_wait_for_what_they_did) {
  // The package that has gone doesn't count for the hoses, so all 4 of those wait, and the
  // component lines vanish with the kit. Putting the kit back must also bring back what was
  // shipped of it: 4 - 1 = 3 packages and 40 - 10 = 30 bags. Voiding the invoice afterwards shows
  // that it still finds its lines, as everything is due again.
  ASSERT_EQ(company.play("pass contains backordered\nopen KO\nenter BAKER | PO-7 | 4 | BEDKIT\n" + filed +
                         "open NV\ngo KO\nenter 2001\ngo QS:1\nenter 1\n" + filed +
                         "open KO\ngo KO\nenter 2001\ngo IN:1\nenter HOSE\nexpect ND:1 = 4\n"
                         "expect IN:2 empty\ngo IN:1\nenter BEDKIT\nexpect ND:1 = 3\nexpect ND:2 = 30\n"
                         "expect ND:3 = 3\n" +
                         filed + "open NV\ngo NV\nenter 1001\n" + undone("V") +
                         "expect @ = Add:\nopen KO\ngo KO\nenter 2001\nexpect ND:1 = 4\nexpect ND:2 = 40\n"
                         "expect ND:3 = 4\n"),
            "");
}

// However many are ordered in the end, until another price is agreed on.
TEST_F(orders, of_a_quoted_kit_cost_what_was_offered) {
  // The four decimals of the price must survive: 14 x 73.2819 is 1,025.9466, and 13 x 73.2819 is
  // 952.6647. A price cut to 73.28 would give 1,025.92 and 952.64.
  const std::string corrected =
      "go QO:1\nenter 13\nexpect XP:1 = 952.66\ngo QO:1\nenter 14\nexpect XP:1 = 1,025.95\n";
  // The same changes of quantity are made on the new order and again after it has been filed and
  // recalled, since the quoted price has to hold in both. Once 73.28 is typed, that price takes
  // over, and 13 packages cost 952.64.
  EXPECT_EQ(company.play("open QUOTE\nenter BAKER\ngo QO:1\nenter 14 | BEDKIT\ngo UP:1\nenter 73.2819\n" +
                         filed + "open KO\ngo QT\nenter Q301\nexpect XP:1 = 1,025.95\n" + corrected + filed +
                         "go KO\nenter 2001\n" + corrected + "go UP:1\nenter 73.28\n" + filed +
                         "go KO\nenter 2001\ngo QO:1\nenter 13\nexpect XP:1 = 952.64\n"),
            "");
}

// They would else cost nothing on the order, and 110.00 on its invoice.
TEST_F(orders, charge_all_components_that_are_to_be_priced_too) {
  // Ctrl+B opens a line inside the kit, so the hoses become one of its components. The answer
  // prices the mulch and the gloves as well: 2 x 62.00 + 3 x 40.00 + 20 x 5.00 + 2 x 5.00 =
  // 354.00. The invoice must reach the same sum from the filed order.
  EXPECT_EQ(company.play(
                "open KO\nenter BAKER\ngo QO:1\nenter 2 | BEDKIT\ngo QO:2\npress Ctrl+B\nenter 3 | HOSE\n" +
                told("Price the components too", "Y") +
                "expect XP:2 = 120.00\nexpect XP:3 = 100.00\nexpect XP:4 = 10.00\nexpect SU = 354.00\n" +
                filed + "open NV\ngo KO\nenter 2001\nexpect SU = 354.00\n"),
            "");
}

// A component that was free is charged as if it had been sold by itself.
TEST_F(orders, book_a_price_typed_for_a_component_as_its_item_says) {
  // The gloves are marked as untaxed and written back before the order is typed, so that the two
  // components differ: a price on the mulch turns tax on, and one on the gloves doesn't.
  record_ptr gloves = lock_of(db, T_ITEM, address_of(T_ITEM, "GLOVES"));
  put_flags(gloves.get(), inventory::fixed::flags, inventory::flags::never_taxed, true);
  rcwrtd(db, gloves);
  EXPECT_EQ(company.play("open KO\nenter BAKER\ngo QO:1\nenter 2 | BEDKIT\ngo UP:2\nenter 5.00\n"
                         "expect AC:2 = 4030\nexpect TX:2 = Y\ngo UP:3\nenter 4.00\nexpect TX:3 = N\n"),
            "");
}

// A package costs 62.00 in the list.
TEST_F(orders, of_a_kit_cost_what_was_agreed_when_it_was_mistyped_on_the_invoice) {
  // The agreed price has to come from the order when the kit replaces the gloves on the recalled
  // invoice: 3 x 61.00 = 183.00, where the list would give 186.00.
  EXPECT_EQ(company.play("pass backordered\nopen KO\nenter BAKER | | 3 | BEDKIT\ngo UP:1\nenter 61.00\n" +
                         filed + "open NV\nenter BAKER\ngo KO\nenter 2001\ngo IN:1\nenter GLOVES\n" + filed +
                         "press F2\ngo IN:1\nenter BEDKIT\nexpect SU = 183.00\n" + filed),
            "");
}

TEST_F(orders, are_folded_by_groups_that_blank_lines_part) {
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  ASSERT_TRUE(put_setting(db, "ALLOW ORDER SUMMARY", "Y"));
  EXPECT_EQ(company.play(R"(
    open KO
    enter BAKER
    go QO:2
    enter 6 | HOSE
    go QO:5
    enter 2 | RAKE
    expect GT = 299.60
    click Code
    message Hide order detail
    answer Y
    message does the 1st group
    answer 2
    message does the 2nd group
    answer 1
    expect QO:3 = 2
    expect DS:3 = 3 ea HOSE
    expect UP:3 = 120.00
    expect DS:7 = 2 ea RAKE
    expect GT = 299.60
    go QO:2
    enter 8                       # a hidden line counts in the sum
    expect DS:3 = 4 ea HOSE
    expect XP:3 = 320.00
    expect XP:4 = -320.00
    expect GT = 385.20
    enter RAKE
    expect DS:3 = 4 ea RAKE
    expect XP:4 = -160.00
    go IN:2
    enter VS101
    go IN:2
    enter VS102                   # costs the same
    expect DS:3 = 4 pkt VS102
    go DS:3
    press End Shift+Home
    enter Seed for the school
    go IN:2
    enter HOSE
    expect DS:3 = Seed for the school
    go QO:2
    enter 6
    expect GT = 299.60
    go XP:2
    enter 200.05                  # 33.34 each, and a cent
    expect XP:3 = 200.05
    go UP:2
    enter 40.00
    click Code
    message Show order detail
    answer Y
    expect IN:2 = HOSE
    expect IN:5 = RAKE
    expect GT = 299.60)"),
            "");
}

TEST_F(orders, that_are_folded_hide_what_is_put_among_their_lines) {
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  ASSERT_TRUE(put_setting(db, "ALLOW ORDER SUMMARY", "Y"));
  // Orders and invoices run the same steps and differ in the name of the amount column and in how
  // the first line is reached.
  for (const auto& [screen, amounts, onto_lines] :
       {std::tuple{"KO", "XP:", "\ngo QO:1\nenter "}, {"NV", "AM:", " | | "}})
    EXPECT_EQ(
        company.play("open "s + screen + "\nenter BAKER" + onto_lines +
                     "6 | HOSE | 4 | GLOVES\nclick Code\nmessage Hide\nanswer Y\nmessage represent\n"
                     "answer 2\ngo QO:1\npress Ctrl+G\nexpect " +
                     amounts +
                     "4 = 500.00\ngo QO:2\n"
                     "press Ctrl+B\ngo QO:2\nenter 1 | RAKE\nexpect " +
                     amounts +
                     "5 = 520.00\n"
                     "expect +-:2 = H,-\ngo QO:2\npress Ctrl+B Ctrl+B\ngo QO:3\nenter 1 | RAKE\nexpect " +
                     amounts + "7 = 540.00\ngo QO:7\npress Ctrl+Delete\nexpect +-:1 empty\n"),
        "")
        << screen;
}

// Four of the six hoses come first. The summary of the rest tells two of them.
TEST_F(orders, that_are_folded_charge_each_part_once) {
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  ASSERT_TRUE(put_setting(db, "ALLOW ORDER SUMMARY", "Y"));
  const std::string from_order = "pass contains backordered\nopen NV\ngo KO\nenter 2001\n",
                    shown = "press F9\nopen KO\ngo KO\nenter 2001\n";
  // The first invoice charges 4 hoses and 4 pairs of gloves, (160.00 + 20.00) x 1.07 = 192.60. The
  // order's own summary still tells the whole 260.00, and follows the gloves to 270.00 and back.
  // The second invoice has 2 hoses left, shown as 1 each for a quantity of 2, and charges 80.00 x
  // 1.07 = 85.60.
  EXPECT_EQ(company.play("open KO\nenter BAKER\ngo QO:1\nenter 6 | HOSE | 4 | GLOVES\nclick Code\n"
                         "message Hide order detail\nanswer Y\nmessage represent\nanswer 2\n" +
                         filed + "press F9\n" + from_order + "go QS:1\nenter 4\nexpect GT = 192.60\n" +
                         filed + shown + "expect ND:3 = 2\nexpect XP:3 = 260.00\ngo QO:2\nenter 6\n" +
                         "expect XP:3 = 270.00\ngo QO:2\nenter 4\npress F10\npress F9\n" + from_order +
                         "expect DS:2 = 1 ea HOSE\nexpect GT = 85.60\n" + filed + shown +
                         "expect ND:3 = 0\nexpect FL = 1,2\n"),
            "");
  // The two invoices together, 192.60 + 85.60, are what the customer owes; a summary that was
  // charged beside its lines would raise this.
  EXPECT_EQ(customers(), (figures{{"BAKER", 278'20}}));
}

TEST_F(orders, and_quotations_charge_a_margin_on_a_component_with_its_kit) {
  record_ptr kit = lock_of(db, T_ITEM, address_of(T_ITEM, "BEDKIT"));
  // Without a price of its own, a kit costs the sum of its parts: 10 x 5.00 + 5.00 = 55.00. A
  // margin on the mulch therefore goes into the kit's price, and the component's price stays
  // empty.
  occ_put_text(kit.get(), inventory::text::price, 0, "");
  rcwrtd(db, kit);
  EXPECT_EQ(company.play("open QUOTE\nenter BAKER\ngo QO:1\nenter 2 | BEDKIT\nexpect UP:1 = 55.0000\n"
                         "go PP:2\nenter 50\nexpect UP:2 empty\nexpect UP:1 = 65.0000\nexpect SU = 130.00\n"),
            "");  // ten mulch at 6.00 instead of 5.00
}

// The first package has its own price, and the gloves are charged besides. The second costs what its parts
// do: twenty bags of mulch at 5.00 and gloves for 23.00.
TEST_F(orders, charge_the_amount_that_is_typed_for_a_component) {
  // The typed amount comes on top of the kit's price: 2 x 62.00 + 22.95 = 146.95.
  EXPECT_EQ(company.play("open KO\nenter BAKER | | 2 | BEDKIT\ngo XP:3\nenter 22.95\nexpect XP:3 = 22.95\n"
                         "expect SU = 146.95\n"),
            "");
  record_ptr kit = lock_of(db, T_ITEM, address_of(T_ITEM, "BEDKIT"));
  // From here on the kit is priced by its parts, so the typed amount replaces the 10.00 for gloves
  // within the kit and the component's own amount stays empty. Charging it there as well would
  // count it twice.
  occ_put_text(kit.get(), inventory::text::price, 0, "");
  rcwrtd(db, kit);
  EXPECT_EQ(company.play("open KO\nenter BAKER | | 2 | BEDKIT\nexpect SU = 110.00\ngo XP:3\nenter 23.00\n"
                         "expect XP:3 empty\nexpect SU = 123.00\n"),
            "");
}

}
