// Prices, discounts and amounts that are typed at the till.
#include "shop.h"

namespace {

// Four shovels at 25.00 lose 10 percent, then a typed 80.00 makes that 20 percent while the price
// stays. Scanning a fifth one keeps the percentage: 125.00 less 20 percent are 100.00. An override
// without the password leaves price and amount untouched.
TEST(till, keeps_price_discount_and_amount_in_step_and_overrides_for_the_supervisor) {
  shop s;
  // DI 50 takes the place of the line's 20 percent, so the shovels are 62.50, and a rake at price
  // B, 18.50, is 9.25. With 7 percent tax 71.75 become 76.77. Later two kits bring 20 bags of
  // mulch and 2 pairs of gloves; once the kit's own line is deleted, these are charged by
  // themselves: 100.00 and 10.00, and 4.00 for the sharpening, make 114.00.
  EXPECT_EQ(s.play(R"(open POS
press Shift+Tab
enter 4 | SHOVEL
go UP:1
enter 1.00
message supervisor password
answer
expect UP:1 = 25.00
expect AM:1 = 100.00
go DP:1
enter 10
message supervisor password
answer boss
expect UD:1 = 10.00
expect AM:1 = 90.00
go AM:1
enter 80
message supervisor password
answer boss
expect DP:1 = 20.00
expect UP:1 = 25.00
enter ^420000000372
expect QS:1 = 5
expect AM:1 = 100.00
enter ^420000001119
go UP:2
enter 4.00
message supervisor password
answer boss
enter ^420000001119
expect AM:2 = 8.00
press Up
press Ctrl+Del
go DI
enter 50
message supervisor password
answer boss
go IN:2
enter RAKE
go PC:2
enter B
expect AM:1 = 62.50
expect AM:2 = 9.25
expect GT = 76.77
press F10 F2
expect NV = 1001
expect DP:1 = 50.00
expect UD:2 = 9.25
expect TEN:1 = 76.77
expect DN:6 = Terms: CASH
press F11
enter ^999999
message No item has the code
answer
expect IN:1 empty
enter 420000001111
message No item has the code
answer
expect IN:1 empty
enter BEDKIT
go QS:1
enter 2
expect QS:2 = 20
go IN:4
enter | Sharpening | 4
message supervisor password
answer boss
expect at IN:5
go IN:1
press Ctrl+Del
expect UP:1 = 5.00
expect SU = 114.00
press F11
message Abandon your changes
answer Y)"),
            "");
}

// The rake was scanned before he was known.
TEST(till, gives_a_customer_his_discount_once) {
  // The box for the supervisor opens as soon as a discount is typed, so its answer has to follow
  // before the next step.
  const std::string by_supervisor = "message supervisor password\nanswer boss\n",
                    anew = "press F11\nmessage Abandon\nanswer Y\n",
                    twenty = "go DI\nenter 20\n" + by_supervisor;
  // Oaks has 10 percent off. A typed 20 percent replaces that and isn't added to it: the rake is
  // 16.00, not 14.40. In the second sale the 20 percent are typed before the rake and before Oaks,
  // and naming him must not change the 16.00.
  EXPECT_EQ(
      shop().play(
          "open POS\nenter RAKE\ngo NM\nenter OAKS\nexpect AM:1 = 18.00\ngo IN:2\nenter SHOVEL\n"
          "expect AM:2 = 22.50\n" +
          twenty + "expect AM:1 = 16.00\nexpect AM:2 = 20.00\ngo DI\nenter 10\n" + by_supervisor +
          "expect AM:1 = 18.00\nexpect AM:2 = 22.50\n" + anew + twenty +
          "go IN:1\nenter RAKE\nexpect AM:1 = 16.00\ngo NM\nenter OAKS\nexpect AM:1 = 16.00"),  // of all
      "");
}

// The typed 20 percent must survive filing and a visit to the office, so that a shovel added later
// is 20.00. The second sale has just Oaks's own 10 percent, which go when Baker takes his place:
// the shovel then costs the full 25.00.
TEST(till, takes_the_discount_of_a_stored_sale_off_what_is_added_to_it) {
  const std::string filed = "press F10\nexpect NM empty\n";
  EXPECT_EQ(shop().play("pass Cash Amount | N\nopen POS\ngo NM\nenter OAKS\ngo DI\nenter 20\n"
                        "message supervisor password\nanswer boss\ngo IN:1\nenter RAKE\n" +
                        filed + "open NV\ngo NV\nenter 1001\ngo BQ\nenter P-78\n" + filed +
                        "open POS\npress F2\ngo IN:2\nenter SHOVEL\nexpect AM:2 = 20.00\n" + filed +
                        "go NM\nenter OAKS\ngo IN:1\nenter RAKE\n" + filed +
                        "press F2\ngo NM\nenter BAKER\ngo IN:2\nenter SHOVEL\nexpect AM:2 = 25.00"),
            "");
}

// The screen of invoices has his 10 percent in the price.
TEST(till, takes_a_discount_once_off_what_was_sold_on_an_invoice) {
  const std::string by_supervisor = "message supervisor password\nanswer boss\n";
  // The office shows the hose at 36.00, and the till at 40.00 with the discount apart; taking 10
  // percent off the 36.00 again would give 64.80 for two instead of 72.00. Twelve bags of mulch
  // get the price for ten and more, 5.00, so they are 60.00 less 10 percent. DI 15 counts from the
  // full 80.00.
  EXPECT_EQ(shop().play("pass Cash Amount | N\nopen NV\nenter OAKS\ngo QO:1\nenter 2 | HOSE | 3 | MULCH\n"
                        "expect UP:1 = 36.00\npress F10\nexpect NM empty\nopen POS\npress F2\n"
                        "expect UP:1 = 40.00\nexpect AM:1 = 72.00\ngo QS:2\nenter 12\nexpect AM:2 = 54.00\n"
                        "go DI\nenter 15\n" +
                        by_supervisor + "expect AM:1 = 68.00\ngo DI\nenter 10\n" + by_supervisor +
                        "expect AM:1 = 72.00"),
            "");
}

TEST(till, charges_whoever_is_named_after_the_goods_his_own_prices) {
  shop s;
  // Baker would owe 26.75 for the shovel. After Green is named the line has to be priced and taxed
  // anew, as the 23.32 in WG show. In the second sale the supervisor's 3.49 stays the price of the
  // gloves, and only the percentage of Oaks comes off: 28.269 is rounded to 28.27.
  ASSERT_EQ(s.play("open POS\npass Cash Amount | N\ngo NM\nenter BAKER\ngo IN:1\nenter SHOVEL\ngo NM\n"
                   "enter GREEN\npress F12\nexpect WG = 23.32\npress F10\nexpect NV = 1002\n"
                   // 31.41 less 10 percent, also on a stored sale
                   "press Shift+Tab\nenter 9 | GLOVES\ngo UP:1\nenter 3.49\nmessage supervisor password\n"
                   "answer boss\npress F10 F2\ngo NM\nenter OAKS\nexpect AM:1 = 28.27"),
            "");
  // Only the first sale was charged with F12, so its amount stands alone on this account.
  EXPECT_EQ(s.posted()["1100"], 23'32);
}

TEST(till, takes_the_discount_off_a_stored_sale_that_was_not_his) {
  // Gloves cost 5.00. The discount of Oaks has to go and come back with his name on a sale that
  // was filed in between, which needs the full price and not just the 4.50 to be known.
  EXPECT_EQ(
      shop().play("open POS\npass Cash Amount | N\nenter GLOVES\ngo NM\nenter OAKS\nexpect AM:1 = 4.50\n"
                  "press F10 F2\ngo NM\nenter BAKER\nexpect AM:1 = 5.00\ngo NM\nenter OAKS\n"
                  "expect AM:1 = 4.50"),
      "");
}

// The box about the item keeps off the line that it tells of.
TEST(till, takes_a_discount_beside_a_special_price) {
  shop s;
  // The script gives the box no answer and still reaches UD:1, so the box must not hold the clerk
  // up.
  EXPECT_EQ(s.play("open POS\ngo NM\nenter VALLEY\ngo IN:1\nenter FEED\nmessage Special Price\n"
                   "go UD:1\nexpect at UD"),
            "");
}

TEST(till, keeps_a_typed_amount_when_the_customer_is_corrected) {
  const std::string by_supervisor = "message supervisor password\nanswer boss\n";
  // An amount set by the supervisor holds for the line whoever buys, even with a discount on the
  // whole sale before it.
  EXPECT_EQ(shop().play("open POS\nenter SHOVEL\ngo DI\nenter 5\n" + by_supervisor +
                        "go AM:1\nenter 13.70\n" + by_supervisor + "go NM\nenter GREEN\nexpect AM:1 = 13.70"),
            "");
  // 30.00 is more than the shovel's 25.00 and holds too. The rake had no typed amount and gets the
  // 10 percent of Oaks.
  EXPECT_EQ(shop().play("open POS\nenter SHOVEL | RAKE\ngo AM:1\nenter 30\n" + by_supervisor +
                        "go NM\nenter OAKS\nexpect AM:1 = 30.00\nexpect AM:2 = 18.00"),
            "");
  // Draper pays 15.00 for feed instead of 16.00. Since the amount holds, the discount has to be
  // worked out again: 15.00 less 5.63 are 9.37.
  EXPECT_EQ(shop().play("open POS\nenter FEED\ngo AM:1\nenter 5.63\n" + by_supervisor +
                        "go NM\nenter DRAPER\nexpect UP:1 = 15.00\nexpect UD:1 = 9.37\nexpect AM:1 = 5.63"),
            "");
}

// The hose costs 40.00, and Oaks has a discount of 10 percent.
TEST(till, takes_nothing_off_an_item_for_what_was_typed_for_another) {
  const std::string by_supervisor = "message supervisor password\nanswer boss\n";
  // The 13.70 were agreed for the rake, so the hose starts at its full 40.00, also without the
  // discount of Oaks, who isn't named here. A price typed after an amount replaces it: 35.00, with
  // nothing left of the 30.00.
  EXPECT_EQ(shop().play("open POS\nenter RAKE\ngo AM:1\nenter 13.70\n" + by_supervisor +
                        "go IN:1\nenter HOSE\nexpect AM:1 = 40.00\ngo AM:1\nenter 30\n" + by_supervisor +
                        "go UP:1\nenter 35\n" + by_supervisor + "expect AM:1 = 35.00"),
            "");
  // The same on a stored sale: what was filed with the rake must not pass to the hose.
  EXPECT_EQ(shop().play("pass Cash Amount | N\nopen POS\nenter RAKE\ngo AM:1\nenter 13.70\n" + by_supervisor +
                        "press F10\nexpect IN:1 empty\npress F2\nexpect AM:1 = 13.70\n" +
                        "go IN:1\nenter HOSE\nexpect AM:1 = 40.00"),
            "");
}

TEST(till, takes_two_dollars_off_whatever_the_item_and_its_price_turn_out_to_be) {
  const std::string by_supervisor = "message supervisor password\nanswer boss\n";
  // Unlike a typed amount, a typed discount goes along to the next item: 229.00 less 2.00. It was
  // given for one, so three lose 6.00 and are 681.00. It also comes off a price that is typed
  // afterwards.
  EXPECT_EQ(shop().play("open POS\nenter HOSE\ngo UD:1\nenter 2.00\n" + by_supervisor +
                        "go IN:1\nenter FD101\nexpect AM:1 = 227.00\ngo QS:1\nenter 3\n"
                        "expect AM:1 = 681.00\ngo QS:1\nenter 1\ngo UP:1\nenter 20.00\n" +
                        by_supervisor + "expect AM:1 = 18.00"),
            "");
}

// 13 rakes were typed for 5, and a hose for the rakes.
TEST(till, charges_the_typed_amount_again_when_quantity_and_item_are_put_right) {
  // The hose is charged in full while it stands on the line, five at 40.00, and what was agreed
  // for the rakes has to be kept aside until they return.
  const std::string by_supervisor = "message supervisor password\nanswer boss\n",
                    put_right = "go IN:1\nenter HOSE\nexpect AM:1 = 200.00\ngo IN:1\nenter RAKE\n";
  // 30.00 for 13 rakes are 11.54 for five, which is 88.46 less than their 100.00. That must come
  // back after the hose, after filing, and with the tax switched off. TEN:1 shows the last: with 7
  // percent tax it would be 12.35.
  EXPECT_EQ(shop().play("open POS\ngo QS:1\nenter 13 | RAKE\ngo AM:1\nenter 30\n" + by_supervisor +
                        "go QS:1\nenter 5\nexpect AM:1 = 11.54\n" + put_right +
                        "expect AM:1 = 11.54\nexpect UD:1 = 88.46\npress F10 F2\n" + put_right +
                        "expect AM:1 = 11.54\ngo TX:1\nenter N\nexpect TEN:1 = 11.54\n" + put_right +
                        "expect TX:1 = N\nexpect TEN:1 = 11.54"),
            "");
  // An N typed in TX:1 belongs to the line, so a change of item must not set it back to the item's
  // own. The office screen has to keep it as well; with tax the total would be 107.00.
  EXPECT_EQ(shop().play("open POS\ngo QS:1\nenter 5 | RAKE\ngo TX:1\nenter N\n" + put_right +
                        "expect TX:1 = N\nexpect TEN:1 = 100.00\nopen NV\nenter BAKER | | 5 | RAKE\ngo TX:1\n"
                        "enter N\n" +
                        put_right + "expect TX:1 = N\nexpect GT = 100.00"),
            "");
  // While the hose stood there, 10 percent were taken off all lines, or those of Oaks no longer.
  const std::string agreed = "open POS\ngo QS:1\nenter 5 | RAKE\ngo UP:1\nenter 9.00\n" + by_supervisor;
  // The agreed 9.00 returns as the price of the rake, and the 10 percent given meanwhile come off
  // it: 45.00 less 4.50.
  EXPECT_EQ(shop().play(agreed + "go IN:1\nenter HOSE\ngo DI\nenter 10\n" + by_supervisor +
                        "go IN:1\nenter RAKE\nexpect UP:1 = 9.00\nexpect AM:1 = 40.50"),
            "");
  // The opposite case: the discount of Oaks was on the line when the hose came, but the sale is no
  // longer his when the rake returns. The discount must therefore not be kept with the price.
  EXPECT_EQ(shop().play(agreed + "go NM\nenter OAKS\nexpect AM:1 = 40.50\ngo IN:1\nenter HOSE\n"
                                 "go NM\nenter CASH\ngo IN:1\nenter RAKE\nexpect AM:1 = 45.00"),
            "");
  // The price was typed while the hose stood there.
  EXPECT_EQ(shop().play("open POS\ngo NM\nenter BAKER\ngo QS:1\nenter 5 | RAKE\ngo IN:1\nenter HOSE\n"
                        "go NM\nenter CASH\ngo UP:1\nenter 9.00\n" +
                        by_supervisor + "go NM\nenter BAKER\ngo IN:1\nenter RAKE\nexpect AM:1 = 45.00"),
            "");
}

// Five rakes for 251.37: no price makes that.
TEST(till, charges_the_typed_amount_again_when_the_quantity_of_a_stored_sale_is_put_right) {
  // The sale is filed between the corrections, so the typed amount has to be stored with it and
  // not just held by the screen.
  const std::string file = "press F10\nexpect IN:1 empty\npress F2\n";
  // A fifth of 251.37 is 50.274, so the price is 50.27 and three rakes are 150.81. Five times that
  // price would be 251.35; the two missing cents come back only if the typed amount and its
  // quantity are remembered.
  EXPECT_EQ(shop().play("pass Cash Amount | N\nopen POS\ngo QS:1\nenter 5 | RAKE\ngo AM:1\nenter 251.37\n"
                        "message supervisor password\nanswer boss\n" +
                        file + "go QS:1\nenter 3\nexpect AM:1 = 150.81\n" + file +
                        "go QS:1\nenter 5\nexpect AM:1 = 251.37"),
            "");
}

// Oaks pays 16.20 for three bags, which 44.00 don't make a price for to the cent.
TEST(till, charges_the_list_price_when_an_amount_that_was_filed_too_high_is_emptied) {
  // Three bags at 6.00 less 10 percent are 16.20. A third of 44.00 is no whole number of cents, so
  // the stored line carries a raised price and a remainder. Emptying the amount must drop both and
  // price the line afresh.
  EXPECT_EQ(
      shop().play("pass Cash Amount | N\nopen POS\ngo NM\nenter OAKS\ngo QS:1\nenter 3 | MULCH\ngo AM:1\n"
                  "enter 44.00\nmessage supervisor password\nanswer boss\npress F12 F10\n"
                  "expect IN:1 empty\npress F2\ngo AM:1\npress Ctrl+A Delete Tab\n"
                  "message supervisor password\nanswer boss\nexpect AM:1 = 16.20"),
      "");
}

// Oaks has 10 percent off.
TEST(till, gives_the_customers_own_discount_again_when_another_one_is_emptied) {
  const std::string by_supervisor = "message supervisor password\nanswer boss\n";
  // The 20 percent count from 20.00 and replace the 10 percent of Oaks. Emptying DP:1 means that
  // nothing is typed any more, not that the discount is zero, so his own applies again and the
  // rake is 18.00.
  EXPECT_EQ(shop().play("open POS\ngo NM\nenter OAKS\ngo IN:1\nenter RAKE\ngo DP:1\nenter 20\n" +
                        by_supervisor + "expect AM:1 = 16.00\ngo DP:1\npress Ctrl+A Delete Tab\n" +
                        by_supervisor + "expect AM:1 = 18.00"),
            "");
}

// 11 bags of feed are 176.00.
TEST(till, takes_the_typed_cents_off_a_stored_sale_again_when_customer_and_item_are_put_right) {
  // 3.01 can't be shared evenly among 11 bags, so the cents have to be kept as typed. They come
  // back after the sale was filed, the item was changed to a hose and back, and the customer was
  // replaced.
  EXPECT_EQ(shop().play("pass Cash Amount | N\nopen POS\ngo NM\nenter BAKER\ngo QS:1\nenter 11 | FEED\n"
                        "go UD:1\nenter 3.01\nmessage supervisor password\nanswer boss\n"
                        "press F10\nexpect IN:1 empty\npress F2\ngo IN:1\nenter HOSE\ngo NM\nenter CASH\n"
                        "go IN:1\nenter FEED\nexpect AM:1 = 172.99"),
            "");
}

// 251.37 are more than five rakes cost, 41.37 less. Oaks has a discount of 10 percent.
TEST(till, charges_the_typed_amount_again_when_customer_and_item_are_put_right) {
  // The customer changes while the wrong item is on the line, and is put right before the item is.
  // The amount must come back although no single step restores the line as it was.
  const std::string by_supervisor = "message supervisor password\nanswer boss\n",
                    agreed = "open POS\ngo NM\nenter OAKS\ngo QS:1\nenter 5 | RAKE\ngo AM:1\nenter ",
                    mistyped = "go IN:1\nenter HOSE\ngo NM\nenter CASH\n",
                    put_right = "go NM\nenter OAKS\ngo IN:1\nenter RAKE\n";
  // The two amounts take different ways: one above the usual 90.00 raises the price, and one below
  // it counts as a discount. Both have to return to the cent.
  EXPECT_EQ(shop().play("pass Cash Amount | N\n" + agreed + "251.37\n" + by_supervisor + mistyped +
                        put_right + "expect AM:1 = 251.37\npress F10\nexpect IN:1 empty\n" + agreed +
                        "41.37\n" + by_supervisor + mistyped + put_right + "expect AM:1 = 41.37"),
            "");
  // Customer, quantity and item are changed in turn and put right in another order. Seven rakes at
  // 35.91 make 251.37 exactly, so a wrong result here would come from what was remembered and not
  // from rounding.
  EXPECT_EQ(shop().play("open POS\ngo NM\nenter BAKER\ngo QS:1\nenter 7 | RAKE\ngo AM:1\nenter 251.37\n" +
                        by_supervisor + "go NM\nenter OAKS\ngo QS:1\nenter 3\ngo IN:1\nenter HOSE\n" +
                        "go QS:1\nenter 7\ngo IN:1\nenter RAKE\ngo NM\nenter BAKER\nexpect AM:1 = 251.37"),
            "");
  // Without a customer, and with the quantity corrected after filing: three at the rounded 50.27.
  EXPECT_EQ(shop().play("open POS\ngo QS:1\nenter 5 | RAKE\ngo AM:1\nenter 251.37\n" + by_supervisor +
                        "press F10\nexpect IN:1 empty\npress F2\ngo QS:1\nenter 3\nexpect AM:1 = 150.81"),
            "");
}

// Two rakes are 37.00 for Miller. A typed amount is another way to take something off.
TEST(till, puts_the_discount_of_the_sale_in_the_place_of_the_lines_own) {
  // A pass answers its box whenever it comes up, so the steps below can leave the supervisor out.
  // The empty DI of none_off takes the discount of the sale back, which is not the same as typing
  // 0.
  const std::string begun =
                        "pass supervisor password | boss\npass Cash Amount | N\nopen POS\ngo NM\n"
                        "enter MILLER\ngo QS:1\nenter 2 | RAKE\n",
                    ten_off = "go DI\nenter 10\n", emptied = "press Ctrl+A Delete Tab\n",
                    none_off = "go DI\n" + emptied, filed = "press F10\nexpect NM empty\npress F2\n";
  // DI 10 counts from Miller's 37.00, not from the typed 30.00, and gives 33.30; four rakes are
  // 66.60. When DI is emptied, the 30.00 for two apply again and make 60.00 for four. A discount
  // of 100 percent leaves the amount empty, and must not destroy the price that the next DI needs.
  EXPECT_EQ(shop().play(begun + "go AM:1\nenter 30.00\n" + ten_off + "expect AM:1 = 33.30\n" + filed +
                        "go QS:1\nenter 4\nexpect AM:1 = 66.60\n" + none_off + "expect AM:1 = 60.00\n" +
                        "go DI\nenter 100\nexpect AM:1 empty\n" + ten_off + "go UP:1\n" + emptied +
                        "expect AM:1 = 66.60"),
            "");
  // Emptied, it gives the line's own back. What is typed on the line later holds.
  EXPECT_EQ(
      shop().play(begun + "go DP:1\nenter 25\n" + ten_off + "expect AM:1 = 33.30\n" + none_off +
                  "expect AM:1 = 27.75\ngo UP:1\nenter 15.00\n" + ten_off + "expect AM:1 = 27.00\n" +
                  "go UD:1\nenter 4.00\nexpect AM:1 = 26.00\ngo UD:1\n" + emptied + "expect AM:1 = 27.00"),
      "");
  // The office corrects the quantity.
  EXPECT_EQ(shop().play(begun + "go AM:1\nenter 30.00\n" + ten_off +
                        "press F10\nexpect NM empty\npress F9\nopen NV\ngo NV\nenter 1001\ngo QO:1\n"
                        "enter 4\nexpect AM:1 = 66.60"),
            "");
  // The customer's own discount comes back.
  EXPECT_EQ(shop().play(begun + "go NM\nenter OAKS\ngo DI\nenter 20\nexpect AM:1 = 32.00\n" + none_off +
                        "expect DI = 10.00\nexpect AM:1 = 36.00"),
            "");
}

// The amount is given back when that discount is emptied, and its price goes when the amount was a mistake.
TEST(till, takes_an_amount_up_again_that_has_given_way_to_the_discount_of_the_sale) {
  const std::string begun = "pass supervisor password | boss\nopen POS\ngo NM\nenter BAKER\n",
                    ten_off = "go DI\nenter 10\n", emptied = "press Ctrl+A Delete Tab\n";
  // 17.00 is below the price of 20.00, so it counts as a discount and gives way to the 10 percent:
  // 18.00. It has to be kept through the change of item, since emptying DI brings it back.
  // Emptying DP:1 afterwards removes it for good.
  EXPECT_EQ(shop().play(begun + "enter RAKE\ngo AM:1\nenter 17.00\n" + ten_off +
                        "go IN:1\nenter HOSE\ngo IN:1\nenter RAKE\nexpect AM:1 = 18.00\ngo DI\n" + emptied +
                        "expect AM:1 = 17.00\ngo DP:1\n" + emptied + "expect AM:1 = 20.00"),
            "");
  // 22.00 is above the price, so it becomes the price and DI comes off it: 19.80. Emptying the
  // amount takes that price away but not the discount of the sale, which leaves 20.00 less 10
  // percent.
  EXPECT_EQ(shop().play(begun + "enter RAKE\ngo AM:1\nenter 22.00\n" + ten_off +
                        "expect AM:1 = 19.80\ngo AM:1\n" + emptied + "expect AM:1 = 18.00"),
            "");
  // Both the 25 percent and the 31.00 were given for the hose and had given way to DI before
  // filing. Neither may come up again when a rake takes its place.
  EXPECT_EQ(shop().play(begun + "enter HOSE\ngo DP:1\nenter 25\ngo AM:1\nenter 31.00\n" + ten_off +
                        "press F10\nexpect NM empty\npress F2\ngo IN:1\nenter RAKE\nexpect AM:1 = 18.00"),
            "");
}

// A rake costs Oaks 20.00, and Miller 18.50.
TEST(till, charges_the_right_customers_price_when_an_amount_is_emptied) {
  // One amount is below the rake's price and one above it, so both the discount and the raised
  // price are tried.
  for (const char* amount : {"15.00", "25.00"})
    EXPECT_EQ(shop().play("pass supervisor password | boss\nopen POS\ngo NM\nenter MILLER\nenter RAKE\n"
                          "press F12 F10\nexpect NM empty\npress F2\ngo NM\nenter OAKS\ngo AM:1\nenter " +
                          std::string(amount) + "\ngo NM\nenter MILLER\nexpect AM:1 = " + amount +
                          "\ngo AM:1\npress Ctrl+A Delete Tab\nexpect AM:1 = 18.50"),
              "");
}

// Three rakes were sold for nothing.
TEST(till, charges_what_is_usual_when_a_price_or_an_amount_is_emptied) {
  const std::string allowed = "message supervisor password\nanswer boss\n",
                    emptied = "press Ctrl+A Delete Enter\n" + allowed;
  // Emptying a price or an amount needs the supervisor too, as it is a change of what is charged.
  // The line then costs three times 20.00 and not nothing, and UD:1 must lose its 10.00 together
  // with the amount.
  EXPECT_EQ(shop().play("open POS\ngo QS:1\nenter 3 | RAKE\ngo UP:1\n" + emptied + "expect AM:1 = 60.00\n" +
                        "go AM:1\nenter 50\n" + allowed + "expect UD:1 = 10.00\ngo AM:1\n" + emptied +
                        "expect AM:1 = 60.00\nexpect UD:1 empty\n"),
            "");
}

// The supervisor saw no item when he allowed the 0.50, so that must not become the price of
// whatever is entered next. Naming the rake sets the line to its own 20.00.
TEST(till, sells_nothing_at_a_price_that_was_allowed_before_the_item_was_named) {
  EXPECT_EQ(shop().play("open POS\ngo UP:1\nenter 0.50\nmessage supervisor password\nanswer boss\ngo IN:1\n"
                        "enter RAKE\nexpect AM:1 = 20.00"),
            "");
}

// A shovel for 38.53, mistyped as 40.97.
TEST(till, prices_a_line_by_the_right_amount_alone) {
  const std::string by_supervisor = "message supervisor password\nanswer boss\n";
  // The second amount has to replace the first one completely: 38.53 less 10 percent are 34.677,
  // rounded to 34.68. If the mistyped 40.97 were still the price below it, the result would be
  // 36.87.
  EXPECT_EQ(shop().play("open POS\nenter SHOVEL\ngo AM:1\nenter 40.97\n" + by_supervisor +
                        "go AM:1\nenter 38.53\n" + by_supervisor + "go DI\nenter 10\n" + by_supervisor +
                        "expect AM:1 = 34.68"),
            "");
}

// Each of the gloves costs 17.39 then. Valley is exempt.
TEST(till, charges_the_typed_cents_and_tax_again_when_quantity_and_customer_are_put_right) {
  // Valley pays no tax of his own accord, so the Y has to be the one that was typed; it must
  // outlast Baker.
  const std::string by_supervisor = "message supervisor password\nanswer boss\n",
                    other_customer = "go NM\nenter BAKER\ngo NM\nenter VALLEY\nexpect TX:1 = Y\n";
  // The till counts in QS:1 and the office in QO:1, so the field is handed in.
  const auto put_right = [](const std::string& quantity) {
    // A quarter of 69.54 is 17.385, so nine are charged at 17.39: 156.51. Four at that price would
    // be 69.56, which is why the way back has to use the typed amount.
    return "go " + quantity + "\nenter 9\nexpect AM:1 = 156.51\ngo " + quantity +
           "\nenter 4\nexpect AM:1 = 69.54\n";
  };
  // The same corrections are made at the till, on a new invoice in the office, and on that invoice
  // once more after it was filed.
  EXPECT_EQ(shop().play("pass Abandon | Y\nopen POS\ngo NM\nenter VALLEY\ngo QS:1\nenter 4 | GLOVES\ngo "
                        "AM:1\nenter 69.54\n" +
                        by_supervisor + put_right("QS:1") + "go TX:1\nenter Y\n" + other_customer +
                        "close\nopen NV\nenter VALLEY | | 4 | GLOVES\ngo AM:1\nenter 69.54\n" +
                        "go TX:1\nenter Y\n" + put_right("QO:1") + other_customer + "press F10 F2\n" +
                        put_right("QO:1") + other_customer),
            "");
}

// Four rakes are 80.00, for Green 70.00.
TEST(till, takes_the_same_cents_off_for_another_customer_when_they_were_typed) {
  // The 2.00 come off the price of whoever is named: 70.00 for Green and 80.00 for Oaks. Because a
  // discount was typed, the 10 percent of Oaks are not given as well. Going back to Green must
  // start from 70.00 again.
  EXPECT_EQ(shop().play("open POS\ngo NM\nenter GREEN\ngo QS:1\nenter 4 | RAKE\ngo UD:1\nenter 2.00\n"
                        "message supervisor password\nanswer boss\nexpect AM:1 = 68.00\n"
                        "go NM\nenter OAKS\nexpect AM:1 = 78.00\ngo NM\nenter GREEN\nexpect AM:1 = 68.00"),
            "");
}

// Oaks would have 10 percent in any case, the same as was typed. The till still has to know which
// of the two is on the sale, since the typed one stays when the customer changes and his own goes.
TEST(till, keeps_a_discount_on_all_that_the_customer_would_have_had_himself) {
  const std::string filed = "press F10\nexpect IN:1 empty\n";
  // In the second sale the 10 percent are typed for the rake alone. With Oaks both lines have the
  // same discount, and with Baker only the rake keeps it: 18.00 and 25.00.
  EXPECT_EQ(shop().play("pass Cash Amount | N\nopen POS\nenter RAKE\ngo DI\nenter 10\n"
                        "message supervisor password\nanswer boss\ngo NM\nenter OAKS\n" +
                        filed + "press F2\ngo NM\nenter BAKER\nexpect AM:1 = 18.00\n" + filed +
                        "enter RAKE | SHOVEL\ngo DP:1\nenter 10\nmessage supervisor password\nanswer boss\n"
                        "go NM\nenter OAKS\ngo NM\nenter BAKER\nexpect AM:1 = 18.00\nexpect AM:2 = 25.00"),
            "");
}

// 10 percent of 31.08 are 3.11, which would be 10.01.
TEST(till, takes_the_same_percentage_off_a_stored_line_whose_price_is_corrected) {
  const std::string by_supervisor = "message supervisor password\nanswer boss\n";
  // If the percentage were worked out from the cents, 13.32 for six bags would lose 10.01 percent
  // of 79.92, or 8.00. With the 10 percent that are meant, it is 7.99, and 71.93 remain. A typed 0
  // is a discount too: the rake must stay free of the 10 percent of Oaks when its price is
  // corrected after filing.
  EXPECT_EQ(shop().play("pass Cash Amount | N\nopen POS\ngo NM\nenter OAKS\ngo QS:1\nenter 6 | MULCH\ngo "
                        "UP:1\nenter 5.18\n" +
                        by_supervisor + "go QS:2\nenter 1 | RAKE\ngo DP:2\nenter 0\n" + by_supervisor +
                        "go UP:2\nenter 21\n" + by_supervisor + "expect AM:2 = 21.00\n" +
                        "press F10\nexpect IN:1 empty\npress F2\ngo UP:1\nenter 13.32\n" + by_supervisor +
                        "expect AM:1 = 71.93\ngo UP:2\nenter 22\n" + by_supervisor + "expect AM:2 = 22.00"),
            "");
}

// The gloves cost 5.35.
TEST(till, pays_out_what_is_left_on_a_certificate_only_when_the_cashier_agrees) {
  shop s;
  // The certificate is sold for 25.00 in the office. Used as a payment and as a line of -25.00, it
  // exceeds the gloves by 19.65 either way. Each No must file nothing and put the clerk at the
  // field that holds the amount, TEN:1 or AM:2, so that he can lower it.
  ASSERT_EQ(s.play(R"(open INVENTORYAUX
enter G1 | Certificate 1 | L
go ITEM
enter GIFT
press F10 F9
open NV
enter CASH | | 1 | GIFT.G1 | 25
press F10 F9
open POS
enter GLOVES
press F5
go BY:1
enter 4
go TEN:1
enter 25
press F10
message The gift card is worth $19.65 more
answer N
expect at TEN:1
press F11
message Abandon
answer Y
enter GLOVES | GIFT.G1
go UP:2
enter -25
message supervisor password
answer boss
press F10
message The gift certificate is worth $19.65 more
answer N
expect at AM:2
press F10
message The drawer pays that out
answer Y
expect NV = 1003)"),
            "");
  // The 25.00 for the certificate came in and 19.65 went out. What remains is the 5.35 for the
  // gloves.
  EXPECT_EQ(s.posted()[drawer], 25'00 - 19'65);
}

// Oaks has a discount of 10 percent, which no certificate is worth less by.
TEST(till, gives_for_a_certificate_what_that_loses) {
  // The lot of the certificate is created with this at the start and looked up with it at the end.
  const std::string by_supervisor = "message supervisor password\nanswer boss\n",
                    lot = "open INVENTORYAUX\nenter G1";
  // The certificate costs 50.00 without tax or discount. Against a hose of 36.00, with tax 38.52,
  // first 30.00 and then 20.00 of it are used, which leaves 18.52 to pay. The lot's ONHAND is its
  // remaining value: 50.00 less 20.00, so the corrected 30.00 must not have been taken off too.
  EXPECT_EQ(
      shop().play(lot +
                  " | Certificate 1 | L\ngo ITEM\nenter GIFT\npress F10 F9\nopen POS\ngo NM\n"
                  "enter OAKS\nenter GIFT.G1\nenter 50\n" +
                  by_supervisor +
                  "expect GT = 50.00\npress F10\nexpect NM empty\ngo NM\nenter OAKS\nenter HOSE | GIFT.G1\n"
                  "enter -30\n" +
                  by_supervisor + "expect AM:2 = -30.00\ngo AM:2\nenter -20\n" + by_supervisor +
                  "expect GT = 18.52\npress F10\nexpect NM empty\npress F9\n" + lot +
                  "\nexpect ONHAND = 30.0000"),
      "");
}

// Ten bags of mulch for 5.00 and a pair of gloves, without a price of its own. Oaks has 10 percent off.
TEST(till, adds_up_what_the_components_of_a_kit_cost) {
  // The kit is 50.00 and 5.00 less 10 percent, 49.50. Three pairs of gloves make it 58.50, and at
  // 6.00 each 61.20. An amount typed on a component doesn't change the kit, so GT is 61.20 and
  // tax, 65.48. Without the mulch 18.00 less 10 percent remain, and three pairs at their usual
  // 5.00 are 13.50.
  EXPECT_EQ(shop().play(R"(open INVENTORY
enter BEDKIT
click Prices
go PRICE:1
press Delete Enter F10 F9
pass supervisor password | boss
open POS
go NM
enter OAKS
enter BEDKIT
expect AM:1 = 49.50
go QS:3
enter 3
expect AM:1 = 58.50
go UP:3
enter 6.00
expect AM:1 = 61.20
go AM:3
enter 7.00
expect GT = 65.48
go QS:2
press Ctrl+Delete
expect AM:1 = 16.20
go UP:1
press Delete Enter
expect AM:2 = 13.50)"),
            "");
}

// A rake costs 20.00 and a shovel 25.00; Miller pays 18.50 for the rake, and Oaks has 10 percent off, which
// what the clerk has told replaces.
TEST(till, keeps_a_discount_when_the_line_is_put_right_also_in_the_office) {
  // Each row tells who buys a rake, what the clerk types on the sale, how it is corrected after
  // filing, and what the goods must cost then without tax. For example, 25 percent off Miller's
  // 18.50 are 4.63 when rounded, so 13.87 are charged.
  struct {
    const char *customer, *told, *right, *charged;
  } const sales[] = {
      {"BAKER", "go DP:1\nenter 25", "go IN:1\nenter SHOVEL", "18.75"},
      {"OAKS", "go DP:1\nenter 25", "go IN:1\nenter SHOVEL", "18.75"},
      {"BAKER", "go UD:1\nenter 5", "go IN:1\nenter SHOVEL", "20.00"},
      {"BAKER", "go DI\nenter 20", "go IN:1\nenter SHOVEL", "20.00"},
      {"BAKER", "go DI\nenter 20", "go IN:2\nenter SHOVEL", "36.00"},
      {"BAKER", "go IN:1\nenter DELIVERY\ngo DI\nenter 20", "go IN:1\nenter SHOVEL", "20.00"},
      {"BAKER", "go DP:1\nenter 25", "go NM\nenter MILLER", "13.87"},
      {"OAKS", "go DP:1\nenter 25", "go NM\nenter MILLER", "13.87"},
      {"OAKS", "go QS:1\nenter 2", "go NM\nenter MILLER", "37.00"},
      {"BAKER", "go DP:1\nenter 25", "go QS:1\nenter 2\ngo IN:1\nenter SHOVEL", "37.50"},
      {"BAKER", "go DP:1\nenter 25", "go AM:1\nenter 17.00", "17.00"},
      {"BAKER", "go QS:1\nenter 2\ngo DP:1\nenter 50", "go QS:1\nenter 1", "10.00"},
  };
  for (const auto& s : sales) {
    // All rows run the same steps, so a failure has to name the row that it belongs to.
    SCOPED_TRACE(std::string(s.customer) + '\n' + s.told + '\n' + s.right);
    // Each row has a shop of its own, so its sale is invoice 1001.
    const std::string corrected =
        "go NV\nenter 1001\n" + std::string(s.right) + "\nexpect SU = " + s.charged + '\n';
    // The correction is first made at the till and abandoned, then made again in the office from
    // the same stored sale, and both must come to the same sum. The office files it, still as 1001
    // since NV goes on with 1002, and the till reads it once more to show that the sum was stored.
    EXPECT_EQ(shop().play("pass supervisor password | boss\npass Cash Amount | N\nopen POS\n"
                          "go NM\nenter " +
                          std::string(s.customer) + "\ngo IN:1\nenter RAKE\n" + s.told +
                          "\npress F12 F10\nexpect NM empty\n" + corrected +
                          "press F11\nmessage Abandon\nanswer Y\nopen NV\n" + corrected +
                          "press F10\nexpect NV = 1002\npress F9\nopen POS\ngo NV\nenter 1001\nexpect SU = " +
                          s.charged),
              "");
  }
}

// Baker pays 15.00 and 7 percent tax.
TEST(till, keeps_a_discount_when_the_office_empties_a_figure) {
  // Tab leaves the emptied field, and only then is the total worked out again.
  const std::string emptied = "press Ctrl+A Delete Tab\nexpect GT = 16.05\n";
  // The tax, the amount and the price are each overwritten and then emptied. Every time the line
  // must return to 20.00 less the clerk's 25 percent and not to the bare 20.00, which would give
  // 21.40 with tax. The 33.00 and the 18.00 show that the typed figures were really in force
  // before.
  EXPECT_EQ(
      shop().play("pass supervisor password | boss\nopen POS\ngo NM\nenter BAKER\ngo IN:1\nenter RAKE\n"
                  "go DP:1\nenter 25\npress F12 F10\nexpect NM empty\npress F9\nopen NV\ngo NV\n"
                  "enter 1001\ngo TA\nenter 5.00\ngo TA\n" +
                  emptied + "go AM:1\n" + emptied + "go AM:1\nenter 33.00\nexpect SU = 33.00\ngo AM:1\n" +
                  emptied + "go UP:1\nenter 18.00\nexpect SU = 18.00\ngo UP:1\n" + emptied),
      "");
}

// Oaks has 10 percent off, Baker none.
TEST(till, leaves_what_was_paid_when_the_office_puts_the_customer_right) {
  // Unlike on an unpaid sale, the rake stays at the 18.00 that Oaks has paid when Baker is named.
  // A second rake on that line is charged the same, so the sum doubles to 36.00.
  EXPECT_EQ(shop().play("pass Cash Amount | N\nopen POS\ngo NM\nenter OAKS\ngo IN:1\nenter RAKE\npress F5 "
                        "F10\nexpect NM empty\n"
                        "press F9\nopen NV\ngo NV\nenter 1001\ngo NM\nenter BAKER\nexpect SU = 18.00\n"
                        "go QO:1\nenter 2\nexpect SU = 36.00"),
            "");
}

// A rake cost Baker 10.00 until the first of January.
TEST(till, keeps_a_discount_when_the_office_puts_the_day_right) {
  // On 01/02 the special price is over and the rake is 20.00 less 25 percent, 15.00. Dated back to
  // 01/01, the last day of the special price, it has to be priced anew with the percentage kept:
  // 10.00 less 2.50.
  EXPECT_EQ(shop().play("pass supervisor password | boss\npass Using Special\nopen AR\ngo CODE\nenter BAKER\n"
                        "click Prices\ngo ITEM:1\nenter RAKE\ngo RULEPRICE:1\nenter 10\ngo TO:1\n"
                        "enter 01012027\npress F10\nclose\ntoday 01022027\nopen POS\ngo NM\nenter BAKER\n"
                        "go IN:1\nenter RAKE\ngo DP:1\nenter 25\nexpect SU = 15.00\npress F12 F10\n"
                        "expect NM empty\npress F9\nopen NV\ngo NV\nenter 1001\ngo DT\nenter 01012027\n"
                        "expect SU = 7.50"),
            "");
}

// 20 percent off all. The office sees no discount on its copy.
TEST(till, takes_its_discount_off_nothing_that_is_added_to_a_copy_in_the_office) {
  // The copied rake keeps its 16.00, but the shovel is added at its full 25.00. A discount that
  // went on unseen would make the sum 36.00 instead of 41.00.
  EXPECT_EQ(shop().play("pass supervisor password | boss\npass Copy this | Y\nopen POS\ngo NM\nenter BAKER\n"
                        "go IN:1\nenter RAKE\ngo DI\nenter 20\npress F12 F10\nexpect NM empty\npress F9\n"
                        "open NV\ngo NV\nenter 1001\nexpect SU = 16.00\npress Alt+F10\nexpect @ = Add:\n"
                        "go QO:2\nenter 1 | SHOVEL\nexpect SU = 41.00"),
            "");
}

// Oaks has 10 percent off everything.
TEST(till, takes_the_customers_discount_off_what_is_added_to_a_copy_in_the_office) {
  // A customer's own discount is different from a typed one: it is his on any sale, so the added
  // hose is 36.00, and with the rake's 18.00 the sum is 54.00.
  EXPECT_EQ(
      shop().play("pass Copy this | Y\nopen POS\ngo NM\nenter OAKS\ngo IN:1\nenter RAKE\npress F12 F10\n"
                  "expect NM empty\npress F9\nopen NV\ngo NV\nenter 1001\npress Alt+F10\n"
                  "expect @ = Add:\ngo QO:2\nenter 1 | HOSE\nexpect SU = 54.00"),
      "");
}

// Oaks has 10 percent off. One of two rakes was put right at the till.
TEST(till, leaves_a_discount_when_the_office_types_the_item_once_more) {
  // Files the sale and fetches it again, as the corrections below have to start from what was
  // stored.
  const std::string sale = "press F10\nexpect NM empty\ngo NV\nenter 1001\n";
  // Lowering the quantity at the till must not turn the 10 percent into something that was agreed
  // for this rake alone. The shovel gets them as well, 22.50, and the rake typed once more is
  // 18.00 again, neither 20.00 nor discounted twice.
  EXPECT_EQ(
      shop().play("pass Cash Amount | N\nopen POS\ngo NM\nenter OAKS\ngo QS:1\nenter 2 | RAKE\n" + sale +
                  "go QS:1\nenter 1\npress F10\nexpect NM empty\npress F9\nopen NV\ngo NV\nenter 1001\n"
                  "go IN:1\nenter SHOVEL\nexpect AM:1 = 22.50\ngo IN:1\nenter RAKE\nexpect AM:1 = 18.00"),
      "");
}

// A rake for 15.00, less 10 percent: the office puts its quantity right, and then the item.
TEST(till, leaves_a_discount_on_a_typed_price_when_the_office_corrects_the_line) {
  // Two at 15.00 less 10 percent are 27.00. The change to a shovel keeps the typed price and the
  // percentage, where the shovel's own 25.00 would have made it 45.00.
  EXPECT_EQ(
      shop().play("pass supervisor password | boss\npass Cash Amount | N\nopen POS\ngo NM\nenter MILLER\n"
                  "go IN:1\nenter RAKE\ngo UP:1\nenter 15.00\ngo DP:1\nenter 10\nexpect AM:1 = 13.50\n"
                  "press F10\nexpect NM empty\npress F9\nopen NV\ngo NV\nenter 1001\ngo QO:1\nenter 2\n"
                  "expect AM:1 = 27.00\ngo IN:1\nenter SHOVEL\nexpect AM:1 = 27.00"),
      "");
}
}
