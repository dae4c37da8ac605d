// Mistakes and second thoughts while an invoice is entered: what is shown in the end is what the books get.
#include "corrections.h"
#include "forex/forex.h"

namespace {

// The order matters: the misspelt item is refused first, then a shipped quantity is emptied and
// later typed again, and then the rake's line is repeated. Stock, amounts and accounts are read at
// the end, so a line that was changed in one of them alone would show.
TEST_F(corrections, typing_mistakes_never_part_the_amounts_from_the_goods) {
  ASSERT_EQ(on_invoice(R"(
    enter BAKER | | 5 | SHOVL
    press Esc
    message add it now
    answer N
    expect at IN
    expect IN = SHOVL
    enter SHOVEL | 1 | RAKE
    expect QS:2 = 1
    go QS
    press Delete Enter            # none is shipped, and none charged
    expect SU = 20.00
    press F11
    expect @ = Select:
    go QS
    enter 2                       # the line had no amount, and so no account in the journal
    go QS:2
    press Ctrl+R
    expect IN:3 = RAKE
    expect GT = 96.30
    press F10
    expect @ = Add:)"),
            "");
  // Stock is counted as change, in units of one, so goods sold are negative. The second rake comes
  // from the line that Ctrl+R repeated.
  EXPECT_EQ(stock(), (figures{{"RAKE", -2 * one}, {"SHOVEL", -2 * one}}));
  // Figures are in cents and add up to 0. Two shovels at 25.00 and two rakes at 20.00 make 90.00,
  // with 6.30 tax 96.30. The goods cost 54.00, which leaves 1230 and arrives in 5040.
  EXPECT_EQ(accounts(),
            (figures{{"1100", 9630}, {"1230", -5400}, {"2100", -630}, {"4040", -9000}, {"5040", 5400}}));
}

TEST_F(corrections, a_discount_of_the_till_outlasts_another_quantity) {
  // The till sells the rake for 18.00 instead of 20.00. Recomputing from the list price would give
  // 40.00 and 60.00 here, where 2 x 18.00 and 3 x 18.00 are expected.
  ASSERT_EQ(company.play(
                "open POS\nenter RAKE\ngo NM\nenter OAKS\nexpect AM:1 = 18.00\npress F10\nclose\nopen NV\n" +
                std::string("go NV\nenter 1001\ngo QO:1\nenter 2\nexpect AM:1 = 36.00\ngo QS:1\nenter 3\n"
                            "expect AM:1 = 54.00")),
            "");
}

TEST_F(corrections, an_unknown_item_is_named_wherever_its_line_has_gone) {
  // The unknown item was typed on the first line, and SHOVEL is entered there later. The error at
  // F10 has to lead to the second line, so a remembered line number wouldn't do.
  EXPECT_EQ(on_invoice("enter BAKER | | 3 | SHOVL\npress Esc\n" + told("add it now", "N") +
                       "press Ctrl+B Esc\n" + told("add it now", "N") +
                       "go QO\nenter 1 | SHOVEL\npress F10\n" + told("Inventory error") + "expect at IN:2"),
            "");
}

// Ten hoses were bought at 22.00 and forty at 24.00. What was taken at one cost isn't posted at another.
TEST_F(corrections, an_item_that_is_typed_again_keeps_its_cost) {
  // BAKER's two and GREEN's eight use up the ten hoses at 22.00. Were the retyped HOSE costed
  // afresh, its two would come from those at 24.00.
  ASSERT_EQ(on_invoice("enter BAKER | | 2 | HOSE\n" + filed + "enter GREEN | | 8 | HOSE\n" + filed +
                       recall("1001") + "go IN:1\nenter RAKE\ngo IN:1\nenter HOSE\n" + filed),
            "");
  // 10 x 22.00 = 220.00, whereas two hoses at 24.00 would make it 224.00.
  EXPECT_EQ(accounts().at("1230"), -220'00);
  EXPECT_EQ(accounts().at("5040"), 220'00);
}

TEST_F(corrections, a_return_that_was_meant_as_a_sale_costs_what_it_takes) {
  ASSERT_EQ(on_invoice("enter BAKER | | -2 | HOSE\n" + filed + recall("1001") + "go QO:1\nenter 2\n" + filed),
            "");
  // 2 x 22.00. The corrected invoice replaces what the return had posted, so nothing of the return
  // is left in the sum.
  EXPECT_EQ(accounts().at("5040"), 44'00);
}

// Its line has moved up to where a return stood. The voided sale has left it the cheaper hoses.
TEST_F(corrections, a_line_keeps_its_cost_when_a_return_above_it_is_deleted) {
  ASSERT_EQ(on_invoice("enter GREEN | | 10 | HOSE\n" + filed + "enter BAKER | | -1 | RAKE | 4 | HOSE\n" +
                       filed + recall("1001") + "press F8\nmessage or delete\nanswer V\nexpect @ = Add:\n" +
                       recall("1002") + "go QO:1\npress Ctrl+Delete\n" + filed),
            "");
  // 4 x 22.00 = 88.00, and at 24.00 it would be 96.00. The rake's return was deleted and adds
  // nothing.
  EXPECT_EQ(accounts().at("5040"), 88'00);
}

TEST_F(corrections, a_typed_cost_goes_with_its_item) {
  // Another price changes what is charged and leaves the typed 30.00 alone, but another item drops
  // it.
  ASSERT_EQ(
      on_invoice("enter GREEN | | 2 | RAKE\nclick Costs\ngo UC:1\nenter 30\nclick Sale\ngo PC:1\n"
                 "press Home Shift+End\nenter B\nexpect UP:1 = 18.50\nclick Costs\nexpect UC:1 = 30.0000\n"
                 "go NV\ngo IN:1\nenter HOSE\ngo NV\ngo QO:1\nenter 20\n" +
                 filed),
      "");
  // Twenty hoses cost 10 x 22.00 + 10 x 24.00 = 460.00. The cost typed for the rake would have
  // made 600.00.
  EXPECT_EQ(accounts().at("5040"), 460'00);
}

TEST_F(corrections, a_stored_quotation_costs_what_its_quantity_does) {
  // The unit cost is an average over the layers the quantity reaches: four hoses fit in the first,
  // sixteen cost (10 x 22.00 + 6 x 24.00) / 16 = 22.75.
  EXPECT_EQ(company.play("open QUOTE\nenter LAKESIDE\ngo QO:1\nenter 4 | HOSE\n" + filed +
                         "press F2\nexpect UC:1 = 22.0000\ngo QO:1\nenter 16\nexpect UC:1 = 22.7500\n"),
            "");
}

TEST_F(corrections, an_invoice_that_names_another_by_mistake_is_one_again) {
  // CRMEMO is added to the terms when another invoice is named, survives a change of terms, and
  // goes when the name is emptied.
  EXPECT_EQ(on_invoice("enter BAKER | | 2 | RAKE\n" + filed +
                       "enter BAKER | | 1 | RAKE\nclick Details\ngo TO\nenter 1001\n"
                       "expect TR = NET 30,CRMEMO\ngo TR\nenter NET 10\nexpect TR = NET 10,CRMEMO\n"
                       "go TO\npress Delete Tab\nexpect TR = NET 10\n"
                       "expect FL empty\n" +
                       filed),
            "");
  // Both count as charges: 42.80 + 21.40 = 64.20.
  EXPECT_EQ(customers(), (figures{{"BAKER", 6420}}));
}

TEST_F(corrections, goods_are_not_sold_for_less_than_0_unasked) {
  EXPECT_EQ(on_invoice("enter BAKER | | 5 | RAKE\ngo UP:1\nenter -20.00\npress F10\n" +
                       told("goods for less than 0", "N") + "expect at QO\nenter -5\ngo UP:1\nenter 20.00\n" +
                       filed),
            "");
  // After the refusal the sign moves from the price to the quantity, so five rakes come back into
  // stock.
  EXPECT_EQ(stock(), (figures{{"RAKE", 5 * one}}));
}

// Another currency, typed by mistake, would have charged 10.33 for 12.39.
TEST_F(corrections, of_a_mistyped_currency_leave_the_rate_at_which_the_invoice_was_booked) {
  ASSERT_EQ(on_invoice("go FX\nenter CAD\ngo NM\nenter MAPLE | | 3 | CLOVER\n" + filed), "");
  // Rates are in millionths, so CAD is now 0.90. The invoice was booked at 0.75.
  ASSERT_TRUE(put_exchange_rates(db, {{"CAD", 0, 900000}, {"EUR", 0, 1100000}}));
  ASSERT_EQ(company.play("open NV\npress F2\nexpect @ = Select:\ngo FX\nenter EUR\ngo FX\nenter CAD\n"
                         "expect GT = 12.39\n" +
                         filed),
            "");
  // 12.39 x 0.75 = 9.2925, rounded to 9.29.
  EXPECT_EQ(customers(), (figures{{"MAPLE", 9'29}}));
  EXPECT_EQ(company.check(), "");
}

// Beyond the stock the cost on the screen counts: 12.00, which was 20.00 there on the wrong day.
TEST_F(corrections, of_a_date_leave_the_cost_of_goods_that_are_sold_in_another_currency) {
  // 12.00 is 20.00 at 0.60 and 16.00 at 0.75, the rate from the new date on.
  ASSERT_TRUE(put_exchange_rates(db, {{"CAD", 0, 600000}, {"CAD", date_text_to_day("01012027"), 750000}}));
  EXPECT_EQ(on_invoice("go DT\nenter 12312026\ngo FX\nenter CAD\ngo NM\nenter BAKER | | 1 | RAKE\ngo DT\n"
                       "enter 01012027\nclick Costs\nexpect UC:1 = 16.0000\n"),
            "");
}

TEST_F(corrections, what_the_till_has_given_away_stays_free) {
  // Neither another description nor another quantity brings a price back. A typed one does: 2 x
  // 5.00 = 10.00.
  ASSERT_EQ(company.play("open POS\npass supervisor password\nenter RAKE\ngo DP:1\nenter 100\npress F10\n"
                         "expect NV = 1002\nclose\nopen NV\ngo NV\nenter 1001\ngo DS:1\nenter Garden rake\n"
                         "expect AM:1 empty\ngo QO:1\nenter 2\nexpect AM:1 empty\ngo UP:1\nenter 5.00\n"
                         "expect AM:1 = 10.00"),
            "");
}

// 100.00 for three: no price makes that.
TEST_F(corrections, a_typed_amount_stays_to_the_cent) {
  // With its own price emptied the kit follows its components, which the last step on it needs.
  record_ptr kit = lock_of(db, T_ITEM, address_of(T_ITEM, "BEDKIT"));  // 55.00 by its components
  occ_put_text(kit.get(), inventory::text::price, 0, "");
  rcwrtd(db, kit);
  // 100.00 / 3 gives 33.33, and three of those only 99.99, so entering the shipped quantity again
  // must not multiply. A component's quantity leaves the typed amount too, but a component's price
  // ends it: 12 x 4.00 and 5.00 for the rest make 53.00.
  EXPECT_EQ(on_invoice("enter BAKER\n"
                       "go QO:1\nenter 3 | HOSE\ngo AM:1\nenter 100.00\ngo QS:1\nenter 3\n"
                       "expect AM:1 = 100.00\n"
                       "go QO:2\nenter 3 | BEDKIT\ngo AM:2\nenter 100.00\ngo QS:2\nenter 3\n"
                       "expect AM:2 = 100.00\ngo QO:3\nenter 36\nexpect AM:2 = 100.00\ngo UP:3\n"
                       "enter 4.00\nexpect UP:2 = 53.00\n"),
            "");
  // Eighteen for two kits is nine each. At 5.00 they make 45.00, with the rest 50.00 a kit, hence
  // 100.00 below.
  const std::string fewer = "go QO:2\nenter 18\nexpect AM:1 = 80.00\n";  // of what a kit for 40.00 has
  EXPECT_EQ(company.play("open NV\nenter BAKER | | 2 | BEDKIT\ngo UP:1\nenter 40.00\n" + filed +
                         "go NV\nenter 1001\n" + fewer + "go UP:2\nenter 5.00\nexpect AM:1 = 100.00\n"),
            "");
  // The order's 1,000.00 is split over three lines of one mower. The second carries the odd cent,
  // and 666.66 is left for the other two.
  EXPECT_EQ(company.play("open KO\nenter BAKER | | 3 | MOWER\ngo XP:1\nenter 1000.00\n" + filed +
                         "open NV\ngo KO\nenter 2001\npress Space Down Space Down Space Enter\n"
                         "expect QS:3 = 1\nexpect SU = 1,000.00\nexpect AM:2 = 333.34\n"),
            "");
}

// Half a hose for 16.37 is taxed with 1.15 there. At home those are 18.01 and 1.27, not 18.00 and 1.26.
TEST_F(corrections, sums_are_those_of_the_currency_that_was_chosen_last) {
  // CAD is chosen before the goods and EUR after them, so everything computed for the first
  // currency has to be computed again.
  ASSERT_EQ(
      company.play("open NV\nenter OAKS\ngo FX\nenter CAD\ngo QO:1\nenter 0.5 | HOSE\ngo FX\nenter EUR\n" +
                   filed),
      "");
  EXPECT_EQ(accounts()["2100"], -1'27);
  // 18.01 + 1.27. Goods and tax are rounded apart, since 17.52 converted in one sum would give
  // 19.27 and the entry would not balance.
  EXPECT_EQ(accounts()["1100"], 19'28);
}

// 20.00 by a receipt, and 26.75 for goods that came back.
TEST_F(corrections, an_invoice_knows_again_what_is_paid_when_a_mistyped_amount_is_emptied) {
  // A typed 30.00 outlasts filing and recall although 46.75 is computed. Emptying the field
  // returns to the computed sum.
  EXPECT_EQ(
      on_invoice("enter BAKER | | 2 | SHOVEL\n" + filed +
                 "press F9\nopen CR\nenter BAKER | 1001\ngo AM:1\nenter 20.00\n" + filed +
                 "press F9\nopen ARMEMO\nenter BAKER | | 1 | SHOVEL\nclick Details\ngo TO\n"
                 "enter 1001\n" +
                 filed + "press F9\nopen NV\n" + recall("1001") + "expect PD = 46.75\ngo PD\nenter 30.00\n" +
                 told("Computed Paid Amount is $46.75.") + "expect PD = 30.00\n" + filed + recall("1001") +
                 "expect PD = 30.00\ngo PD\npress Ctrl+A Delete Enter\nexpect PD = 46.75\n" + filed),
      "");
}

}
