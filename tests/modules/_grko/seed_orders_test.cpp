// Seed orders as clerks enter them, on a sample company.
#include "bookkit/bookkit.h"
#include "seed_desk.h"
#include "seriesdefs/seriesdefs.h"

namespace {

TEST_F(seed_desk, has_a_morning_whose_figures_are_known) {
  ASSERT_EQ(company.play(script("order_desk.script")), "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_desk, sees_a_variety_through_its_season) {
  ASSERT_EQ(company.play(script("season.script")), "");
  EXPECT_EQ(company.check(), "");
}

// ALF301-B is ALF301 under a store's own name.
TEST_F(seed_desk, commits_the_seed_that_is_sold_under_another_name) {
  EXPECT_EQ(company.play("pass Prebuy\nopen KO\nenter RUSK\ngo OQ:1\nenter 100 | ALF301-B\n"
                         "press F10\nexpect NA empty\npress F9\n"
                         "open INVENTORY\ngo CODE\nenter ALF301\nexpect CM = 100.0000\n"),
            "");
}

// The next lines go by the new code, or the customer's. Those that stand do so when the former was a mistake.
TEST_F(seed_desk, prices_lines_by_the_code_on_the_order) {
  EXPECT_EQ(
      company.play("pass Calculate a discount | N\npass Prebuy\npass this season\nopen KO\nenter RUSK\n"
                   "click Details\ngo PC\nenter D\nclick Order\ngo OQ:1\nenter 5 | CRN4210\n"
                   "expect UP:1 = 241.0000\nclick Details\ngo PC\npress Backspace Enter\n"
                   "message price of line 1 goes by the former code\nanswer N\nclick Order\n"
                   "go OQ:2\nenter 5 | CRN4210.4210-R\nexpect UP:2 = 268.0000\nexpect UP:1 = 241.0000\n"
                   "click Details\ngo PC\nenter D\nmessage line 2 goes by the former\nanswer Y\nclick Order\n"
                   "expect UP:2 = 241.0000\nexpect GT = 2,410.00"),
      "");
}

// What is left of its lines is no seed: 20 pounds of a mix were charged for nothing, or stood there as
// delivered.
TEST_F(seed_desk, sells_nothing_of_a_mix_whose_last_component_has_gone) {
  const std::string
      mix =
          "pass below cost\nopen KO\nenter LINDEN | | 1 | PASTMIX\ngo OQ:2\nenter 20 | BRM40.B7\n"
          "go UP:2\nenter 1.00\nexpect GT = 20.00\n",
      is_empty = "expect OQ:1 = 0\nexpect AM:1 empty\n";
  EXPECT_EQ(company.play(mix + "go IN:2\nenter INOC4.2026\n" + is_empty + "expect GT = 20.00"), "");
  EXPECT_EQ(company.play(mix + "go OQ:2\npress Ctrl+Delete\n" + is_empty + "expect GT = 0.00"), "");
}

// 81.58 % of the lot are pure live seed: his 4.00 for a pound of that were 3.9998 on the order.
TEST_F(seed_desk, charges_what_was_agreed_for_pure_live_seed) {
  EXPECT_EQ(
      company.play("pass below cost\nopen AR\nenter OTTO\nclick Varieties\ngo ITEM\nenter BRM40\n"
                   "go RULEPRICE\nenter 4.00\ngo RULEPLS\nenter Y\npress F10\nexpect CODE empty\npress F9\n"
                   "open KO\nenter OTTO | | 1000 | BRM40.B7\nclick Seed\ngo PL:1\nclick Order\n"
                   "expect UP:1 = 4.0000\ngo OQ:1\nenter 1000\nexpect AM:1 = 4,000.00"),
      "");
}

// As bags of 50 they would be twice as much.
TEST_F(seed_desk, sells_the_package_that_was_typed_before_the_variety) {
  EXPECT_EQ(company.play("open KO\nenter OTTO\ngo OQ:1\nenter 10\ngo UM:1\nenter U\ngo PA:1\nenter 25LB BAG\n"
                         "go IN:1\nenter BRM40.B7\nexpect PA:1 = 25LB BAG\nexpect AM:1 = 895.00\n"
                         "go IN:1\nenter CLV12.C3\nexpect PA:1 = 25LB BAG"),
            "");
}

// The coated one costs 3.16 a pound, and the dealer's price for the variety is 3.48.
TEST_F(seed_desk, prices_a_new_order_by_the_lot_that_was_meant) {
  EXPECT_EQ(company.play("open KO\nenter LINDEN | | 100 | ALF301.A27\nexpect AM:1 = 316.00\ngo IN:1\n"
                         "enter ALF301.A26\nexpect AM:1 = 348.00\ngo UP:1\nenter 3.30\ngo IN:1\n"
                         "enter ALF301.A27\nexpect AM:1 = 330.00"),
            "");
}

// 3200 thousand seeds are 40 bags. From 50 bags on each costs 255.00 instead of 268.00.
TEST_F(seed_desk, prices_a_new_line_by_the_quantity_and_unit_that_were_meant) {
  EXPECT_EQ(company.play(
                "pass Prebuy\npass this season\npass Calculate a discount | N\npass credit limit\nopen KO\n"
                "enter RUSK | | 3200 | CRN4210.4210-F\ngo UM:1\nenter M\nexpect AM:1 = 10,720.00\n"
                "go OQ:1\nenter 8000\nexpect AM:1 = 25,500.00\ngo OQ:1\nenter 3200\nexpect AM:1 = 10,720.00\n"
                // Also one that is added to a filed order
                "pass exceed allocation\ngo ON\nenter K501\npress F10\nexpect @ = Add:\ngo ON\nenter "
                "K501\nexpect @ = Select:\n"
                "go OQ:2\nenter 3200 | CRN5518.5518-F\ngo UM:2\nenter M\nexpect AM:2 = 11,760.00\n"),
            "");
}

// The customer's own took their place: NET 30, Walt, and on an invoice CASH.
TEST_F(seed_desk, keeps_the_terms_that_were_typed_before_the_customer) {
  for (const std::string screen : {"KO", "NV"})
    EXPECT_EQ(company.play("pass Abandon | Y\npass prohibited\nopen " + screen +
                           "\ngo TE\nenter NET 45\ngo SA\nenter NORA\ngo NA\nenter LINDEN\n"
                           "expect TE = NET 45\nexpect SA = NORA\ngo NA\nenter COBB\nexpect TE = CASH\n"),
              "");
}

// Eight bags were filed as delivered. Nothing was, and nine are wanted.
TEST_F(seed_desk, leaves_open_what_was_typed_when_the_order_is_corrected) {
  const std::string filed = "press F10\nexpect NA empty\n", open = "click Shipping\ngo QO:1\nenter ";
  EXPECT_EQ(
      company.play("pass Calculate | N\nopen KO\nenter LINDEN\ngo OQ:1\n"
                   "enter 8 | CRN4210.4210-F\n" +
                   open + "4\ngo QO:1\npress Ctrl+A Del Enter\nexpect QO:1 = 8\n" + open + "0\n" + filed +
                   "go ON\nenter 26001\n" + open + "8\nclick Order\ngo OQ:1\nenter 9\nexpect QO:1 = 9\n"),
      "");
}

// Ten bags were ordered, and all are on an invoice. Three were meant, and then 11. Of a copied line none are.
TEST_F(seed_desk, leaves_open_what_was_not_delivered_however_often_the_order_is_changed) {
  EXPECT_EQ(
      company.play(
          "pass Calculate a discount | N\nopen KO\nenter LINDEN | | 10 | CRN5518.5518-F\n"
          "press F10\nexpect NA empty\npress F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\n"
          "enter 26001\npress F10\nexpect NA empty\npress F9\nopen KO\ngo ON\nenter 26001\n"
          "expect NV:1 = 1001\nexpect GT = 0.00\ngo OQ:1\nenter 12\nexpect AM:1 = 530.00\ngo OQ:1\nenter 3\n"
          "expect AM:1 empty\npress F10\nexpect NA empty\ngo ON\nenter 26001\nexpect QO:1 = 0\n"
          "go OQ:1\nenter 11\nexpect GT = 265.00\n"
          "go OQ:1\npress Ctrl+G\nexpect QO:1 = 1\nexpect QO:2 = 11\nexpect FL = 1,2\n"
          "press F10\nexpect NA empty\ngo ON\nenter 26001\nexpect FL = 2\npress F9\n"
          "open NV\ngo NV\nenter 1001\ngo QO:1\nenter 9\npress F10\nexpect NA empty\npress F9\n"
          "open KO\ngo ON\nenter 26001\nexpect FL = 2\nexpect QO:1 = 2"),
      "");
}

// Four bags of ten were delivered; the rest is ordered by the pound, and goes back into the contract.
TEST_F(seed_desk, gives_back_what_an_order_took_by_another_unit) {
  EXPECT_EQ(company.play(
                "pass Calculate a discount | N\nopen KO\nenter LINDEN\ngo FL\nenter 3\n"
                "go OQ:1\nenter 100 | CRN4210.4210-F\npress F10\nexpect NA empty\nenter LINDEN | P1\ngo FL\n"
                "enter 3\nclick Shipping\ngo CS:1\nenter 26001\nclick Order\ngo OQ:1\nenter 10\npress F10\n"
                "expect NA empty\npress F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26002\n"
                "click Sale\ngo QS:1\nenter 4\npress F10\nexpect NA empty\npress F9\nopen KO\ngo ON\n"
                "enter 26002\ngo UM:1\nenter L\ngo OQ:1\nenter 500\nexpect QO:1 = 297.4684\npress F10\n"
                "expect NA empty\ngo ON\nenter 26002\npress F8\nmessage or delete\nanswer V\n"
                "expect @ = Add:\ngo ON\nenter 26001\nexpect QO:1 = 96\n"),
            "");
}

// 20 bags of soybeans that somebody had ordered from the contract are no bromegrass.
TEST_F(seed_desk, gives_nothing_back_to_a_line_that_came_later) {
  EXPECT_EQ(
      company.play("pass Calculate a discount | N\nopen KO\nenter LINDEN\ngo FL\nenter 3\n"
                   "go OQ:1\nenter 100 | CRN4210.4210-F | 50 | SOY24.24-01\npress F10\nexpect NA empty\n"
                   "enter LINDEN\nclick Shipping\ngo CS:1\nenter 26001\ngo OQ:2\nenter 20\npress F10\n"
                   "expect NA empty\ngo ON\nenter 26001\nclick Order\ngo OQ:2\npress Ctrl+Delete\ngo OQ:2\n"
                   "enter 1000 | BRM40.B7\npress F10\nexpect NA empty\ngo ON\nenter 26002\npress F8\n"
                   "message or delete\nanswer V\nexpect @ = Add:\ngo ON\nenter 26001\nexpect QO:1 = 100\n"
                   "expect QO:2 = 1000"),
      "");
}

// Five bags of corn were drawn from a contract, and invoiced, that was for soybeans, whose bags are heavier.
TEST_F(seed_desk, gives_back_as_many_bags_when_another_seed_was_typed_over_theirs) {
  const std::string
      retyped = "open KO\ngo ON\nenter 26001\ngo IN:1\nenter SOY24.24-01\npress F10\nexpect NA empty\n",
      voided = "press F8\nmessage or delete\nanswer V\nexpect @ = Add:\n",
      open = "go ON\nenter 26001\nexpect QO:1 = 50\n";
  EXPECT_EQ(
      company.play(
          "pass Calculate a discount | N\nopen KO\nenter LINDEN\ngo FL\nenter 3\n"
          "go OQ:1\nenter 50 | CRN4210.4210-F\npress F10\nexpect NA empty\nenter LINDEN\n"
          "click Shipping\ngo CS:1\nenter 26001\ngo OQ:1\nenter 5\npress F10\nexpect NA empty\npress F9\n" +
          retyped + "go ON\nenter 26002\n" + voided + open),
      "");
  EXPECT_EQ(company.play(
                "pass Calculate a discount | N\nopen NV\nenter LINDEN\nclick Shipping\n"
                "go KO:1\nenter 26001\nclick Sale\ngo QS:1\nenter 5\npress F10\nexpect NA empty\npress F9\n"
                "open KO\ngo ON\nenter 26001\ngo IN:1\nenter CRN4210\nexpect QO:1 = 45\npress F10\n"
                "expect NA empty\npress F9\nopen NV\ngo NV\nenter 1001\n" +
                voided + "press F9\nopen KO\n" + open),
            "");
}

// The brome was forgotten there, and added to the invoice first. He wants five more pounds.
TEST_F(seed_desk, waits_for_nothing_that_was_forgotten_there_and_has_come_with_an_invoice) {
  const std::string filed = "press F10\nexpect NA empty\n", order = "press F9\nopen KO\ngo ON\nenter 26001\n";
  EXPECT_EQ(
      company.play("open KO\nenter LINDEN\ngo OQ:1\nenter 10 | CLV12.C3\n" + filed +
                   "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\ngo QO:2\n"
                   "enter 20 | BRM40.B7\n" +
                   filed + order + "go OQ:2\nenter 20 | BRM40\nmessage has brought 20 BRM40\nanswer\n" +
                   "expect QO:2 = 0\n" + filed + "go ON\nenter 26001\ngo OQ:2\nenter 25\nexpect QO:2 = 5\n" +
                   filed + "press F9\nopen NV\ngo NV\nenter 1001\npress F8\nmessage or delete\nanswer V\n" +
                   "expect @ = Add:\n" + order + "expect QO:1 = 10\nexpect QO:2 = 25\n"),
      "");
}

// Clover was typed for bromegrass on a line of the order, and the invoice was put right first. It took the 10
// pounds from the other line for bromegrass, which had shipped all of its own.
TEST_F(seed_desk, waits_for_nothing_that_an_invoice_took_from_another_line_before_its_own_was_put_right) {
  const std::string filed = "press F10\nexpect NA empty\n", order = "press F9\nopen KO\ngo ON\nenter 26001\n",
                    right = "go IN:1\npress End Shift+Home\nenter BRM40.B7\n",
                    none_open = "expect QO:1 = 0\nexpect QO:2 = 0\n";
  EXPECT_EQ(company.play("pass greater than order\nopen KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\n"
                         "enter 10 | CLV12.C3\ngo OQ:2\nenter 20 | BRM40.B7\n" +
                         filed + "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n" +
                         filed + "go NV\nenter 1001\nexpect @ = Select:\n" + right + filed + order + right +
                         none_open + "go IN:1\npress End Shift+Home\nenter CLV12.C3\nexpect QO:1 = 10\n" +
                         right + none_open + filed + "go ON\nenter 26001\n" + none_open +
                         "press F9\nopen NV\ngo NV\nenter 1001\npress F8\nmessage or delete\nanswer V\n"
                         "expect @ = Add:\n" +
                         order + "expect QO:1 = 10\nexpect QO:2 = 20\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 47 pounds of bluestem were ordered as inoculant, and 10 had been shipped before somebody saw it.
TEST_F(seed_desk, has_less_open_when_the_right_seed_was_shipped_before_its_line_was_put_right) {
  EXPECT_EQ(
      company.play(
          "pass Customer has Prebuy\npass greater than\nopen KO\nenter LINDEN\n"
          "go FL\nenter 3\ngo OQ:1\nenter 47 | INOC4\npress F10\nexpect NA empty\npress F9\n"
          "open NV\nclick Shipping\ngo KO:1\nenter 26001\ngo IN:1\npress End Shift+Home\n"
          "enter BIGBLUE.N1\ngo QS:1\nenter 10\npress F10\nexpect NA empty\npress F9\nopen KO\n"
          "go ON\nenter 26001\ngo IN:1\npress End Shift+Home\nenter BIGBLUE\nexpect QO:1 = 37\npress F10\n"
          "expect NA empty\ngo ON\nenter 26001\nexpect QO:1 = 37\npress F9\nopen NV\ngo NV\n"
          "enter 1001\npress F8\nmessage or delete\nanswer V\nexpect @ = Add:\npress F9\nopen KO\n"
          "go ON\nenter 26001\nexpect QO:1 = 47\n"),
      "");
}

// 40 bags for 268.00, less 5 % and 2 % of the rest. By pure live seed, 95.81 %, both are shares of that
// price.
TEST_F(seed_desk, takes_discounts_off_whatever_is_changed_about_a_line) {
  EXPECT_EQ(
      company.play("pass Prebuy\nopen KO\nenter RUSK | | 40 | CRN4210.4210-F\n"
                   "message Calculate a discount\nanswer Y\npress Enter\npress Enter\nexpect GT = 9,980.32\n"
                   "click Shipping\ngo QO:1\nenter 30\nexpect QO:3 = 30\nexpect GT = 7,485.24\n"
                   "click Labels\ngo PRO:1\nenter 5\nexpect QO:3 = 45\nexpect GT = 11,227.86\n"
                   "click Seed\ngo PL:1\nclick Order\nexpect UP:2 = -13.9860\nexpect GT = 11,227.86"),
      "");
}

// 40 bags for 241.00, less 12.05 and 4.5790: then they are 20, and then none.
TEST_F(seed_desk, keeps_discounts_with_their_seed_when_words_stand_between_them) {
  EXPECT_EQ(
      company.play("open KO\nenter LINDEN | | 40 | CRN4210.4210-F\n"
                   "message Calculate a discount\nanswer Y\npress Enter\npress Enter\ngo OQ:2\npress Ctrl+B\n"
                   "go DE:2\nenter Ship by rail\ngo OQ:1\nenter 20\nexpect GT = 4,487.42\n"
                   "go OQ:1\npress Ctrl+Delete\nexpect GT = 0.00\nexpect DE:1 = Ship by rail"),
      "");
}

// 400 thousand seeds were ordered, and 80 delivered, one bag. The order was for 400 bags.
TEST_F(seed_desk, takes_discounts_off_what_is_open_in_another_unit) {
  EXPECT_EQ(
      company.play("pass Prebuy\npass exceeds credit\nopen KO\nenter RUSK\ngo FL\n"
                   "enter 3\ngo OQ:1\nenter 400\ngo UM:1\nenter M | CRN4210.4210-F\n"
                   "message Calculate a discount\nanswer Y\npress Enter\npress Enter\nexpect UP:3 = -0.0637\n"
                   "press F10\nexpect NA empty\npress F9\nopen NV\nenter RUSK\nclick Shipping\ngo KO:1\n"
                   "enter 26001\ngo QS:1\nenter 80\npress F10\nexpect NA empty\npress F9\nopen KO\ngo ON\n"
                   "enter 26001\ngo UM:1\nenter U\nclick Shipping\nexpect QO:1 = 399\nexpect QO:3 = 399\n"),
      "");
}

// 50 of 200 pounds were delivered when the customer sows 40 acres instead of 20, and then takes just 300.
TEST_F(seed_desk, leaves_delivered_what_was_sown_on_fewer_acres) {
  EXPECT_EQ(
      company.play("pass ORGANIC\nopen KO\nenter PINE\ngo FL\nenter 3\ngo IN:1\nenter PASTMIX\ngo OQ:2\n"
                   "enter 10 | ALF301.A26\nclick Details\ngo AC\nenter 20\nmessage Multiply\nanswer Y\n"
                   "press F10\nexpect NA empty\npress F9\nopen NV\nenter PINE\nclick Shipping\ngo KO:1\n"
                   "enter 26001\ngo QS:2\nenter 50\npress F10\nexpect NA empty\npress F9\nopen KO\ngo ON\n"
                   "enter 26001\nclick Details\ngo AC\nenter 40\nmessage Multiply\nanswer Y\nclick Shipping\n"
                   "expect QO:1 = 350\nexpect QO:2 = 350\nclick Order\ngo OQ:1\nenter 300\n"
                   "click Shipping\nexpect QO:1 = 250\nexpect QO:2 = 250\n"),
      "");
}

// Half of what is still to come isn't wanted, and then some more alfalfa.
TEST_F(seed_desk, leaves_open_of_a_mix_what_is_open_of_its_components) {
  EXPECT_EQ(
      company.play("pass ORGANIC\nopen KO\nenter PINE\ngo FL\nenter 3\ngo IN:1\nenter PASTMIX\ngo OQ:2\n"
                   "enter 90 | ALF301.A26 | 100 | CLV12.C3\nclick Shipping\ngo QO:1\nenter 95\n"
                   "expect QO:2 = 45\nexpect QO:3 = 50\ngo QO:2\nenter 55\nexpect QO:1 = 105\n"
                   "click Order\nexpect OQ:1 = 190\nexpect GT = 350.95\n"),
      "");
}

// The order has corn. On a stored line the clover stays.
TEST_F(seed_desk, tells_that_an_order_has_another_variety) {
  EXPECT_EQ(company.play("pass Calculate | N\nopen KO\nenter LINDEN\ngo OQ:1\n"
                         "enter 10 | CRN4210\npress F10\nexpect NA empty\nenter LINDEN\ngo OQ:1\n"
                         "enter 10 | CLV12\npress F10\nexpect NA empty\ngo ON\nenter 26002\n"
                         "click Shipping\ngo CS:1\nenter 26001\nmessage No CLV12 is open on this order\n"
                         "answer\nexpect CS:1 empty\n"),
            "");
}

TEST_F(seed_desk, leaves_the_currency_of_an_order_that_has_nothing_to_give) {
  EXPECT_EQ(
      company.play(
          "pass Calculate | N\nopen KO\ngo FX\nenter CAD\ngo NA\nenter LINDEN\n"
          "go FL\nenter 3\ngo OQ:1\nenter 10 | CRN4210.4210-F\npress F10\nexpect NA empty\n"
          "enter LINDEN\nclick Shipping\ngo CS:1\nenter 26001\nexpect FX = CAD\npress F10\nexpect NA empty\n"
          "enter LINDEN\nclick Shipping\ngo CS:1\nenter 26001\nmessage Nothing is open\nanswer\n"
          "expect FX empty\n"),
      "");
}

// In bulk, 8 pounds of pure live seed and 1 on top come to 0.0001 less than 9.
TEST_F(seed_desk, has_all_open_when_another_seed_was_meant_than_pure_live_seed) {
  EXPECT_EQ(company.play(
                "pass Calculate | N\nopen KO\nenter LINDEN\ngo IN:1\nenter "
                "ALF301.A26\nclick Seed\ngo PL:1\n"
                "click Order\ngo OQ:1\nenter 8\nclick Labels\ngo PRO:1\nenter 1\npress F10\nexpect NA empty\n"
                "go ON\nenter 26001\nclick Order\ngo IN:1\nenter SOY24.24-01\nclick Shipping\n"
                "expect QO:1 = 9\n"),
            "");
}

// The less of it lives, the more it weighs.
TEST_F(seed_desk, weighs_pure_live_seed_anew_when_its_share_is_corrected) {
  EXPECT_EQ(company.play("open KO\nenter LINDEN\ngo OQ:1\nenter 90 | ALF301.A26\nclick Seed\ngo PL:1\n"
                         "expect TP = 90\ngo PS:1\nenter 90\nexpect OQ:1 = 83.277\nexpect TP = 92.53\n"),
            "");
}

// 15 pounds an acre. Whoever empties the field means others, and so does another order that gets the mix.
// What he calls it changes nothing.
TEST_F(seed_desk, sows_a_mix_anew_that_is_for_other_acres_already) {
  const std::string sown = "\nmessage Multiply\nanswer Y\nclick Order\nexpect OQ:1 = ";
  EXPECT_EQ(
      company.play("pass ORGANIC\nopen KO\nenter PINE\ngo IN:1\nenter PASTMIX\ngo OQ:2\n"
                   "enter 10 | ALF301.A26 | 5 | BRM40.B7\nclick Details\ngo AC\nenter 200" +
                   sown + "3000\nclick Details\ngo AC\npress Home Shift+End Delete Enter\ngo AC\nenter 20" +
                   sown + "300\npress F10\nexpect NA empty\nenter PINE\nclick Shipping\ngo CS:1\n" +
                   "enter 26001\nclick Order\ngo DE:1\nenter Food plot (5 acres)\nclick Details\n" +
                   "expect AC = 20.00\ngo AC\nenter 40" + sown +
                   "600\nexpect OQ:2 = 400\npress F6\n"
                   "go ON\nenter 26001\nclick Details\ngo AC\npress Home Shift+End Delete Enter F10\n"
                   "expect NA empty\ngo ON\nenter 26001\nclick Details\ngo AC\nenter 40" +
                   sown + "600"),
      "");
}

// 25 pounds of clover and a mix of 15. Sorted by their names the clover would come below the mix, and belong
// to it.
TEST_F(seed_desk, leaves_a_mix_as_it_is_when_lines_are_sorted) {
  EXPECT_EQ(
      company.play("pass ORGANIC\nopen KO\nenter PINE | | 25 | CLV12.C3\ngo IN:2\nenter PASTMIX\ngo OQ:3\n"
                   "enter 10 | ALF301.A26 | 5 | BRM40.B7\ngo OQ:2\nenter 30\n"
                   "click 40,70\nexpect at NA\n"  // the customer's label heads no column
                   "press Shift+F12\nmessage Resort\n"
                   "answer Y\npress F11\nexpect @ = Select:\nexpect OQ:2 = 30\nexpect IN:2 = PASTMIX\n"
                   "press F10\nexpect @ = Add:\n"),
      "");
}

TEST_F(seed_desk, sells_no_more_of_a_mix_than_goes_into_it) {
  EXPECT_EQ(company.play("open NV\nenter LINDEN\ngo QO:1\nenter 100 | PASTMIX\ngo QO:2\nenter 10 | BRM40.B7\n"
                         "expect GT = 35.80\ngo QO:2\nenter 0\nexpect QO:1 = 0\npress F10\nexpect NA empty"),
            "");
}

// Ten pounds for 35.80, and 50.00 that are for nothing in particular.
TEST_F(seed_desk, bills_all_that_an_order_comes_to) {
  EXPECT_EQ(
      company.play("open KO\nenter LINDEN | | 10 | BRM40.B7\ngo AM:2\nenter 50.00\n"
                   "expect GT = 85.80\npress F10\nexpect NA empty\npress F9\nopen NV\nenter LINDEN\n"
                   "click Shipping\ngo KO:1\nenter 26001\nclick Sale\nexpect GT = 85.80\n"
                   "press F10\nexpect NA empty\ngo NV\nenter 1001\nexpect @ = Select:\npress F8\n"
                   "message or delete\nanswer V\nexpect @ = Add:\npress F9\nopen KO\ngo ON\nenter 26001\n"
                   "expect GT = 85.80\ngo OQ:2\nenter 2\nclick Shipping\nexpect QO:2 = 2\n"),
      "");
}

// An empty line ends the mix of 100 pounds for 4.00 each.
TEST_F(seed_desk, bills_no_seed_as_a_part_of_the_mix_above_it) {
  const std::string takes = "26001\nexpect GT = 434.80\nexpect IN:5 = ALF301.A26\n";
  EXPECT_EQ(company.play("open KO\nenter LINDEN\ngo OQ:1\nenter 100 | PASTMIX\ngo OQ:2\nenter 60 | CLV12.C3\n"
                         "go OQ:3\nenter 40 | BRM40.B7\ngo UP:1\nenter 4.00\ngo OQ:5\nenter 10 | ALF301.A26\n"
                         "expect GT = 434.80\npress F10\nexpect NA empty\npress F9\npass Abandon | Y\n"
                         "open NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter " +
                         takes + "press F9\nopen KO\nenter LINDEN\nclick Shipping\ngo CS:1\nenter " + takes),
            "");
}

// 8 bags were delivered before the rest was closed. They were 9 of the other lot.
TEST_F(seed_desk, has_given_what_was_delivered_before_its_line_was_closed) {
  EXPECT_EQ(company.play(
                "pass Calculate a discount | N\nopen KO\nenter LINDEN\ngo FL\nenter 7\n"
                "go OQ:1\nenter 40 | CRN4210\npress F10\nexpect NA empty\npress F9\nopen NV\nenter LINDEN\n"
                "click Shipping\ngo KO:1\nenter 26001\nclick Sale\ngo IN:1\nenter CRN4210.4210-F\ngo QO:1\n"
                "enter 8\npress F10\nexpect NA empty\npress F9\nopen KO\ngo ON\nenter 26001\n"
                "click Shipping\ngo LC:1\nenter C\npress F10\nexpect NA empty\npress F9\nopen NV\ngo NV\n"
                "enter 1001\nexpect @ = Select:\ngo QO:1\nenter 9\ngo IN:1\nenter CRN4210.4210-R\n"
                "press F10\nexpect NA empty\npress F9\nopen KO\ngo ON\nenter 26001\nexpect QO:1 = 31\n"
                "press F9\nopen NV\ngo NV\nenter 1001\npress F8\nmessage Void\nanswer V\nexpect @ = Add:\n"
                "go NV\nenter 1001\npress F8\nmessage Un-void\nanswer U\nexpect @ = Add:\npress F9\n"
                "open KO\ngo ON\nenter 26001\nexpect QO:1 = 31\n"),
            "");
}

// Linden's contract is on his order and invoice when they turn out to be Rusk's.
TEST_F(seed_desk, asks_whether_a_corrected_customer_gets_what_another_has_ordered) {
  const std::string asked =
      "go NA\nenter RUSK\npress F10\nmessage Order belongs to Linden Valley Co-op. Process anyway\nanswer ";
  EXPECT_EQ(
      company.play("pass Prebuy\npass Calculate a discount | N\nopen KO\nenter LINDEN\n"
                   "go FL\nenter 3\ngo OQ:1\nenter 100 | CRN4210\npress F10\nexpect NA empty\nenter LINDEN\n"
                   "click Shipping\ngo CS:1\nenter 26001\nclick Order\n" +
                   asked +
                   "N\nexpect at NA\ngo NA\nenter LINDEN\npress F10\nexpect NA empty\ngo ON\nenter 26002\n" +
                   "go ON\ntype 26002\npress Enter\nexpect @ = Select:\n" + asked + "Y\nexpect NA empty\n"),
      "");
}

// Early pay is the only one for this corn, and the order has it.
TEST_F(seed_desk, asks_for_no_discount_that_stands_already) {
  const std::string filed = "press F10\nexpect NA empty\n";
  EXPECT_EQ(
      company.play("pass Prebuy\nopen KO\nenter RUSK\ngo OQ:1\nenter 10 | CRN5518\n"
                   "message Calculate a discount\nanswer Y\n" +
                   filed +
                   "press F9\nopen NV\nenter RUSK\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n"
                   "go IN:1\npress End\nenter .5518-F\nexpect DE:2 = Early pay\nexpect GT = 2,793.00\n" +
                   filed),
      "");
}

// The bromegrass holds a weed that Kansas prohibits, where Sand Hollow Ranch lies.
TEST_F(seed_desk, tells_of_weeds_when_seed_goes_to_another_state_after_all) {
  for (const std::string document : {"KO", "NV"})
    EXPECT_EQ(
        company.play("pass Purchase Order\npass Delivery Ticket\nopen " + document +
                     "\nenter LINDEN\ngo IN:1\nenter BRM40.B7\ngo NA\nenter OTTO\ngo NA\nenter SANDHILL\n"
                     "message prohibited in\nanswer\ngo ST\nenter RUSK-E\ngo ST\nenter SANDHILL-K\n"
                     "message prohibited in\nanswer"),
        "");
}

// Linden's agreement is another one.
TEST_F(seed_desk, charges_for_a_trait_what_was_agreed_with_whoever_sows_all_lines) {
  EXPECT_EQ(company.play("pass Calculate a discount | N\nopen KO\nenter LINDEN | | 10 | "
                         "CRN4210 | 5 | CRN4210\n"
                         "click Shipping\ngo EU:1\nenter RUSK\ngo EU:2\nexpect EU:2 = RUSK\nclick Fees\n"
                         "expect ZO:1 = PLAINS\nexpect ZO:2 = PLAINS\n"
                         "click Shipping\ngo EU:1\nenter LINDEN\nexpect EU:2 = LINDEN\nclick Fees\n"
                         "expect ZO:1 = VALLEY\nexpect ZO:2 = VALLEY\n"),
            "");
}

// The second line is needless, and so is what it has told the third: that is for Rusk, like the first.
TEST_F(seed_desk, forgets_who_sows_the_seed_with_the_line_that_named_him) {
  for (const std::string document : {"KO\nenter LINDEN\ngo OQ:1", "NV\nenter LINDEN\ngo QO:1"})
    EXPECT_EQ(company.play("pass Prebuy\npass Calculate a discount | N\nopen " + document +
                           "\nenter 10 | CRN4210.4210-F | 5 | CRN4210.4210-F | 7 | CRN4210.4210-F\n"
                           "click Shipping\ngo EU:1\nenter RUSK\ngo EU:2\nenter LINDEN\ngo EU:3\n"
                           "expect EU:3 = LINDEN\nclick Fees\nexpect ZO:3 = VALLEY\ngo IN:2\n"
                           "press Ctrl+Delete\nexpect ZO:2 = PLAINS\nclick Shipping\nexpect EU:2 = RUSK"),
              "");
}

TEST_F(seed_desk, asks_nothing_after_a_look_into_the_open_orders) {
  const std::string looked = "\ntype *\npress Esc F9\nexpect menu\n", filed = "press F10\nexpect NA empty\n";
  EXPECT_EQ(company.play("pass Calculate a discount | N\n"
                         "open KO\nenter LINDEN | | 10 | SOY24\n" +
                         filed + "enter LINDEN | | 5 | SOY24\n" + filed +
                         "go ON\nenter 26002\nexpect OQ:1 = 5\nclick Shipping\ngo CS:1" + looked +
                         "open NV\nenter LINDEN\ngo QO:1\nenter 3 | SOY24.24-01\n" + filed +
                         "go NV\nenter 1001\nexpect QO:1 = 3\nclick Shipping\ngo KO:1" + looked),
            "");
}

// From the list comes a whole order, or what was marked of it.
TEST_F(seed_desk, takes_the_lines_that_were_marked_in_the_list_or_all) {
  const std::string listed = "click Shipping\ngo KO:1\ntype *\n";
  EXPECT_EQ(
      company.play("open KO\nenter LINDEN | | 10 | BRM40.B7 | 20 | CLV12.C3\npress F10\n"
                   "expect NA empty\npress F9\nopen NV\nenter LINDEN\n" +
                   listed + "press Enter\nexpect IN:2 = CLV12.C3\npress F6\nenter LINDEN\n" + listed +
                   "press Down Space Enter\nexpect IN:1 = CLV12.C3\nexpect IN:2 empty\n"),
      "");
}

// 28.50 of clover for Otto, whose town takes 6 % from 2027 on. Cobb's takes 7 %, and Rusk is exempt.
TEST_F(seed_desk, taxes_an_order_by_its_day_and_its_customer) {
  EXPECT_EQ(company.play(
                "pass Prebuy\npass ORGANIC\npass prohibited from charging\nopen TAXES\ngo TAX:3\n"
                "enter FB | NE | Fremont Bay | | 01012027 | 6.0 | 2100\n"
                "enter PG | NE | Plum Grove | | | 7.0 | 2100\n"
                "press F10\nexpect menu\ntoday 12272026\nopen KO\nenter OTTO\ngo OQ:1\n"
                "enter 10 | CLV12.C3\nexpect WG = 1.57\ngo OD\nenter 01052027\nexpect WG = 1.71\n"
                "go OD\nenter 12272026\nexpect WG = 1.57\npress F10\nexpect NA empty\ngo ON\nenter 26001\n"
                "expect WG = 1.57\ngo NA\nenter COBB\nexpect WG = 2.00\ngo NA\nenter RUSK\n"
                "expect TX:1 = N\nexpect WG = 0.00\ngo NA\nenter OTTO\nexpect TX:1 = Y\nexpect WG = 1.57\n"),
            "");
}

// Rusk's shop is no place for what Pine has ordered.
TEST_F(seed_desk, ships_to_the_place_that_was_typed_whoever_the_customer_is) {
  EXPECT_EQ(company.play(
                "pass Prebuy\npass ORGANIC\nopen KO\ngo ST\nenter HOLM\ngo NA\nenter OTTO\nexpect ST = HOLM\n"
                "go NA\nenter LINDEN\nexpect ST = HOLM\ngo NA\nenter HOLM\n"
                "message Name must be a customer\nanswer\nenter RUSK\nexpect ST = HOLM\n"
                "go ST\nenter RUSK-E\ngo NA\nenter PINE\nexpect ST empty"),
            "");
}

// The salesman of a wrong ship-to got the commission, and its warehouse packed the seed.
TEST_F(seed_desk, keeps_nothing_of_a_place_that_was_the_wrong_one) {
  EXPECT_EQ(
      company.play("pass Purchase Order\npass special\nopen AR\nenter OTTO\nclick Account\ngo WAREHOUSE\n"
                   "enter SOUTH\npress F10\nexpect CODE empty\nenter LINDEN\nclick Account\ngo SALESMAN\n"
                   "press Delete Tab\npress F10\nexpect CODE empty\npress F9\n"
                   "open KO\nenter LINDEN\ngo ST\nenter OTTO\nexpect SA = WALT\nclick Details\n"
                   "expect WA = SOUTH\ngo FT\nenter {C}\nexpect FT = Otto & Sons Turf\n"
                   "go ST\nenter RUSK-E\nexpect SA empty\nexpect WA empty\n"
                   "expect FT = Rusk Farms, east shop\ngo ST\nenter OTTO\nexpect WA = SOUTH\n"
                   "go NA\nenter SANDHILL\nexpect WA = SOUTH\nexpect FT = Otto & Sons Turf\n"
                   "go NA\nenter LINDEN\ngo SA\nenter WALT\ngo ST\nenter OTTO\ngo ST\nenter RUSK-E\n"
                   "expect SA = WALT"),
      "");
}

// Costs were sorted as texts, 116.50 before 2.05. Without its "C" a closed line commits seed.
TEST_F(seed_desk, sorts_figures_by_size_and_refuses_no_more_than_the_wrong_code) {
  EXPECT_EQ(
      company.play("pass Calculate | N\npass Re-sort | Y\nopen KO\nenter LINDEN | | 1 | "
                   "CRN4210.4210-F\ngo OQ:2\nenter 1 | CLV12.C3\nclick Figures\nclick Cost\n"
                   "expect IN:1 = CLV12.C3\nclick Shipping\ngo LC:1\nenter C,+\nmessage combine symbol\n"
                   "answer\nexpect LC:1 = C"),
      "");
}

// Rusk usually has 5 % off within 30 days.
TEST_F(seed_desk, keeps_the_terms_that_were_typed_when_the_customer_is_put_right) {
  EXPECT_EQ(company.play("pass Prebuy\npass Abandon | Y\nopen KO\nenter LINDEN\ngo TE\nenter NET 15\ngo NA\n"
                         "enter COBB\nmessage prohibited from charging\nanswer\nexpect TE = CASH\ngo NA\n"
                         "enter RUSK\nexpect TE = NET 15\npress F9\nopen NV\nenter LINDEN\ngo TE\n"
                         "enter NET 15\ngo NA\nenter RUSK\nexpect TE = NET 15\n"),
            "");
}

// Otto and Linden buy from Walt, and are taxed at 5.5 %.
TEST_F(seed_desk, keeps_what_was_typed_beside_a_wrong_customer) {
  EXPECT_EQ(company.play("pass ORGANIC\nopen KO\nenter PINE\nclick Details\ngo STX\nenter 4.25\ngo NA\n"
                         "enter OTTO\nexpect STX = 4.2500\nclick Order\ngo SA\nenter NORA\ngo AG\n"
                         "enter 1100.10\ngo OQ:1\nenter 10 | BRM40.B7\npress F10\nexpect NA empty\npress F9\n"
                         "open KO\ngo ON\nenter 26001\nexpect @ = Select:\ngo NA\nenter LINDEN\n"
                         "expect SA = NORA\nexpect AG = 1100.10\nexpect STX = 4.2500\n"),
            "");
}

// Lot A26 lies in both warehouses, and mostly in the first. Clover is only there.
TEST_F(seed_desk, ships_from_where_was_typed_when_another_variety_was_meant) {
  EXPECT_EQ(company.play("open KO\nenter LINDEN | | 10 | CLV12.C3\nclick Shipping\ngo LOC:1\nenter WH2\n"
                         "go IN:1\nenter ALF301.A26\nexpect LOC:1 = WH2\n"),
            "");
}

TEST_F(seed_desk, keeps_agreed_terms_for_the_customer_that_it_was_filed_for) {
  EXPECT_EQ(company.play(
                "pass Prebuy\npass Calculate a discount | N\nopen KO\nenter RUSK\ngo TE\n"
                "enter NET 10\ngo OQ:1\nenter 10 | CRN4210.4210-F\npress F10\nexpect NA empty\ngo ON\n"
                "enter 26001\nexpect @ = Select:\ngo NA\nenter RUSK\nexpect TE = NET 10\nexpect SA = NORA\n"
                "go NA\nenter OTTO\nexpect TE = NET 10\nexpect SA = WALT\n"
                "go NA\nenter RUSK\nexpect TE = NET 10\nexpect SA = NORA\n"),
            "");
}

// 300 pounds of alfalfa at 3.48 and 100 of clover at 2.85 are 3.3225 a pound. The last 100 are all alfalfa.
TEST_F(seed_desk, charges_the_rest_of_a_mix_by_what_is_left_of_its_parts) {
  const std::string mix = "go IN:1\nenter PASTMIX\ngo OQ:2\nenter 300 | ALF301.A26 | 100 | CLV12.C3\n",
                    filed = "press F10\nexpect NA empty\n";
  EXPECT_EQ(company.play("pass still has\nopen KO\nenter LINDEN\ngo FL\nenter 3\n" + mix + filed +
                         "enter LINDEN\nclick Shipping\ngo CS:1\nenter 26001\ngo OQ:2\nenter 200\n" + filed +
                         "enter LINDEN\nclick Shipping\ngo CS:1\nenter 26001\nexpect GT = 348.00\npress F6\n"
                         "enter LINDEN\ngo FL\nenter 7\n" +
                         mix + filed +
                         "press F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26003\nclick Sale\n"
                         "go QO:2\nenter 200\nexpect GT = 981.00\n" +
                         filed + "enter LINDEN\nclick Shipping\ngo KO:1\nenter 26003\nexpect GT = 348.00\n"),
            "");
}

// Otto gets 5 % off, but not off what a contract says: 30 bags for 55.50 and 5.5 % tax.
TEST_F(seed_desk, takes_no_further_discount_off_what_was_agreed) {
  EXPECT_EQ(company.play(
                "pass Calculate a discount | N\nopen AR\nenter OTTO\nclick Account\n"
                "go DISCOUNT\nenter 5.00\npress F10\nexpect @ = Filed. Add:\npress F9\nopen KO\nenter OTTO\n"
                "go FL\nenter 3\ngo OQ:1\nenter 100 | SOY24\nclick Fees\ngo DI:1\n"
                "press Ctrl+A\nenter 0\npress F10\nexpect NA empty\nenter OTTO\nclick Shipping\n"
                "go CS:1\nenter 26001\ngo OQ:1\nenter 30\nexpect GT = 1,756.58"),
            "");
}

// 20 bags at 55.50 were invoiced: 1,000.00 had been agreed on.
TEST_F(seed_desk, takes_an_amount_for_what_was_ordered_once_all_of_it_is_shipped) {
  EXPECT_EQ(company.play("pass Calculate a discount | N\nopen KO\nenter OTTO\ngo OQ:1\n"
                         "enter 20 | SOY24.24-01\npress F10\nexpect NA empty\n"
                         "press F9\nopen NV\nenter OTTO\nclick Shipping\ngo KO:1\nenter 26001\npress F10\n"
                         "expect NA empty\npress F9\nopen KO\npress F2\ngo AM:1\nenter 1000.00\n"
                         "expect UP:1 = 50.0000\n"),
            "");
}

// Otto may not buy rye. 5 pounds of brome are 17.90, and 5.5 % tax.
TEST_F(seed_desk, bills_nothing_for_a_variety_that_was_refused) {
  EXPECT_EQ(company.play("open KO\nenter OTTO | | 10 | BRM40 | 5 | BRM40\ngo IN:1\nenter RYE7\n"
                         "message NOT AUTHORIZED\nanswer\nexpect GT = 18.88\npress F10\n"
                         "message Inventory error\nanswer\npress Ctrl+Delete\npress F10\nexpect NA empty"),
            "");
}

TEST_F(seed_desk, knows_a_price_again_when_the_unit_was_a_wrong_one) {
  EXPECT_EQ(company.play("open KO\nenter LINDEN | | 1000 | ALF301.A26\ngo UM:1\nenter M\n"
                         "expect UP:1 = 0.0166\ngo UM:1\nenter K\nexpect UP:1 = 7.6721\ngo UM:1\nenter L\n"
                         "expect UP:1 = 3.4800\n"),
            "");
  EXPECT_EQ(
      company.play("pass Calculate a discount | N\nopen KO\nenter LINDEN | | 10 | SOY24\n"
                   "go UM:1\nenter L\nexpect UP:1 = 1.0704\ngo CP\ngo UM:1\n"
                   "press Home Shift+End Delete Enter\nexpect UM:1 = U\nexpect UP:1 = 55.5000\n"),
      "");
}

TEST_F(seed_desk, tells_nobody_what_another_customer_wants) {
  EXPECT_EQ(
      company.play(
          "pass Prebuy\npass Purchase Order\npass Delivery Ticket\nopen KO\nenter SANDHILL\n"
          "expect SA = WALT\nclick Details\nexpect CO:1 = Gate code at the Kansas place: ask the office.\n"
          "go CO:2\nenter Call first\ngo NA\nenter RUSK\nexpect SA = NORA\n"
          "expect CO:1 = Call first\nexpect CO:2 empty"),
      "");
}

// An "&" alone parts his comments.
TEST_F(seed_desk, has_each_line_of_a_customers_comments_once) {
  EXPECT_EQ(company.play("pass Prebuy\nopen AR\nenter RUSK\nclick Account\ngo COMMENTS:1\n"
                         "enter & | Ring first | &\npress F10\nexpect @ = Filed. Add:\npress F9\nopen KO\n"
                         "enter RUSK\nclick Details\nexpect CO:2 = Ring first\nexpect CO:3 = &\n"
                         "go NA\nenter RUSK\nexpect CO:4 empty\ngo NA\nenter OTTO\nexpect CO:1 empty"),
            "");
}

// A Canadian dollar is 0.75. 30 bags are ordered, of soybeans that cost 62.00 less 0.75; with 30 more of corn
// on his invoice he pays 255.00 for all of them.
TEST_F(seed_desk, sells_for_the_same_worth_in_another_currency) {
  EXPECT_EQ(
      company.play(
          "pass Prebuy\nopen KO\nenter RUSK | | 30 | SOY24.24-01\n"
          "message Calculate a discount\nanswer N\npress F10\nexpect NA empty\nenter RUSK\ngo FX\n"
          "enter CAD\nclick Shipping\ngo CS:1\nenter 26001\nexpect GT = 2,480.00\nclick Order\ngo IN:1\n"
          "enter SOY24\nmessage Calculate a discount\nanswer Y\npress Down Enter Escape\n"
          "expect UP:2 = -1.0000\npress F9\nmessage Abandon\nanswer Y\n"
          "open NV\nenter RUSK\nclick Payment\ngo FX\nenter CAD\nclick Sale\ngo QO:1\n"
          "enter 30 | CRN4210.4210-F\nmessage Calculate a discount\nanswer N\nexpect UP:1 = 357.3333\n"
          "enter 30 | CRN4210.4210-R\nmessage Calculate a discount\nanswer N\nexpect UP:1 = 340.0000\n"
          "expect GT = 20,400.00\n"),
      "");
}

// 1,000 pounds for 5.0122 Canadian dollars, and 244.74 of pure live seed for 5.5533: in the company's own
// these prices have other last decimals. The next order is in that again.
TEST_F(seed_desk, keeps_the_prices_that_were_agreed_in_a_currency) {
  const std::string agreed = "expect FX = CAD\nexpect UP:1 = 5.0122\nexpect UP:2 = 5.5533\nexpect GT = ";
  EXPECT_EQ(
      company.play(
          "open KO\ngo FX\nenter CAD\ngo NA\nenter LINDEN\ngo OQ:1\n"
          "enter 1000 | ALF301.A26 | 300 | BRM40.B7\nclick Seed\ngo PL:2\nclick Order\ngo UP:1\n"
          "enter 5.0122\ngo UP:2\nenter 5.5533\npress F10\nexpect NA empty\nexpect FX empty\ngo ON\n"
          "enter 26001\n" +
          agreed + "6,371.31\ngo OQ:1\nenter 2000\npress F10\nexpect NA empty\ngo ON\nenter 26001\n" +
          agreed + "11,383.51\npress F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\n" +
          agreed + "11,383.51\npress F10\nexpect NA empty\nexpect FX empty\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 100 pounds on top of 1,000, in bulk. By pure live seed, 81.58 %, all of it is less.
TEST_F(seed_desk, measures_what_a_customer_gets_on_top_as_the_rest_of_the_line) {
  EXPECT_EQ(company.play(
                "pass ORGANIC\nopen KO\nenter PINE | | 1000 | BRM40.B7\nclick Labels\ngo PRO:1\nenter 100\n"
                "click Seed\ngo PL:1\nexpect PRO:1 = 81.58\npress F11\nexpect @ = Select:\nclick Order\n"
                "go OQ:1\nenter 900\nexpect QO:1 = 981.58\nclick Seed\ngo PL:1\nexpect PRO:1 = 100\n"),
            "");
}

// 700 pounds and 50 on top at 3.16 are 2,370.00 of whichever lot, and at 2.50 they are 1,875.00.
TEST_F(seed_desk, sells_as_much_pure_live_seed_by_weight_when_the_lot_is_put_right) {
  const std::string ordered = "enter LINDEN | | 700 | ALF301.A27\nclick Labels\ngo PRO:1\nenter 50\n",
                    mark = "click Seed\ngo PL:1\nclick Order\n",
                    put_right = "go IN:1\nenter ALF301.A26\nexpect QO:1 = 693.975\nexpect AM:1 = ";
  EXPECT_EQ(company.play("pass Prebuy\npass below cost\npass Abandon | Y\nopen KO\n" + ordered + mark +
                         "press F10\nexpect NA empty\ngo ON\nenter 26001\nexpect @ = Select:\n" + put_right +
                         "2,370.00\npress F6\n" + ordered + "click Order\ngo UP:1\nenter 2.50\n" + mark +
                         put_right + "1,875.00\n"),
            "");
}

// Rusk pays 3.45 a pound, others 3.79. The seed was mistyped when the customer was put right.
TEST_F(seed_desk, sells_at_the_right_customers_price_where_seed_and_customer_were_mistyped) {
  EXPECT_EQ(company.play("pass Prebuy\npass ORGANIC\nopen KO\nenter RUSK\ngo OQ:1\nenter 7 | ALF301.A26\n"
                         "expect UP:1 = 3.4500\ngo IN:1\nenter CLV12.C3\ngo NA\nenter PINE\ngo IN:1\n"
                         "enter ALF301.A26\nexpect UP:1 = 3.7900\n"),
            "");
}

// The quotation was for RUSK, whose sales go to 4020.
TEST_F(seed_desk, posts_an_order_to_the_account_of_the_customer_who_is_corrected) {
  EXPECT_EQ(company.play("pass Prebuy\npass Calculate a discount | N\nopen QUOTE\n"
                         "enter RUSK | | 5 | ALF301.A26\npress F10\nexpect NA empty\npress F9\nopen KO\n"
                         "click Shipping\ngo CS:1\nenter Q401\nclick Order\nexpect LG:1 = 4020\n"
                         "go NA\nenter OTTO\nexpect LG:1 = 4030\ngo NA\nenter RUSK\nexpect LG:1 = 4020\n"),
            "");
}

// What is typed on a line goes on below it, but for what is no seed.
TEST_F(seed_desk, puts_the_account_right_on_the_lines_that_have_followed_a_wrong_one) {
  const std::string right =
                        "go LG:1\npress End Shift+Home\nenter 4020\nexpect LG:2 = 4020\nexpect LG:3 = 4030\n",
                    filed = "press F10\nexpect NA empty\n";
  EXPECT_EQ(company.play("pass Calculate | N\nopen KO\nenter LINDEN\ngo OQ:1\n"
                         "enter 10 | CRN4210\ngo LG:1\nenter 4040\ngo OQ:2\nenter 10 | BRM40 | 10 | INOC4\n"
                         "expect LG:2 = 4040\n" +
                         filed + "go ON\nenter 26001\n" + right + filed +
                         "go ON\nenter 26001\ngo LG:1\npress End Shift+Home\nenter 4040\nexpect LG:2 = 4040\n"
                         "go OQ:1\npress Ctrl+Delete\nexpect LG:1 = 4020\n"),
            "");
}

TEST_F(seed_desk, takes_no_account_typed_on_a_line_below_when_a_variety_is_put_right) {
  EXPECT_EQ(company.play("pass Calculate | N\nopen KO\nenter LINDEN\ngo OQ:1\n"
                         "enter 10 | BRM40 | 10 | CRN4210\ngo LG:2\nenter 4040\ngo IN:1\n"
                         "press End Shift+Home\nenter CLV12.C3\nexpect LG:1 = 4020\ngo OQ:3\n"
                         "enter 10 | BRM40\nexpect LG:3 = 4040\n"),
            "");
}

TEST_F(seed_desk, finds_orders_by_the_tests_of_their_seed_and_its_packages) {
  const std::string filed = "press F10\nexpect NA empty\n", next = "press F4 F3\nexpect ON = 26002\n";
  EXPECT_EQ(
      company.play(
          "pass Calculate | N\nopen KO\nenter LINDEN\ngo OQ:1\nenter 10 | CLV12.C3\n" +
          filed + "enter LINDEN\ngo OQ:1\nenter 10 | SOY24.24-01\n" + filed +
          "click Seed\ngo SC:1\ntype 2650\n" + next + "press F6\nclick Seed\ngo TD:1\ntype 11142025\n" +
          next + "press F6\nclick Order\ngo PA:1\ntype 140M BAG\n" + next),
      "");
}

TEST_F(seed_desk, finds_orders_by_their_crop_year_however_that_is_typed) {
  const auto find = [](const std::string& year) {
    return "click Details\ngo YE\ntype " + year + "\npress F4 F3\n";
  };
  EXPECT_EQ(company.play("pass Calculate | N\nopen KO\nenter LINDEN\ngo OQ:1\n"
                         "enter 10 | CRN4210\nclick Details\ngo YE\nenter 27\npress F10\nexpect NA empty\n" +
                         find("2027") + "expect ON = 26001\npress F6\n" + find("27") +
                         "expect ON = 26001\npress F6\n" + find("2026") + "message end of file\nanswer\n"),
            "");
}

TEST_F(seed_desk, bills_an_order_with_its_broker_and_its_day_of_delivery) {
  EXPECT_EQ(company.play("open KO\nenter LINDEN | | 10 | BRM40.B7\nclick Details\ngo FO\n"
                         "enter Holdrege\ngo DD\nenter 02152027\ngo BR\nenter OTTO\npress F10\n"
                         "expect NA empty\npress F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\n"
                         "enter 26001\nclick Details\nexpect FO = Holdrege\nexpect DD = 02152027\n"
                         "expect BR = OTTO\n"),
            "");
}

// An invoice has the same check.
TEST_F(seed_desk, files_no_order_for_a_day_that_there_is_none) {
  for (const char* screen : {"open KO\nenter LINDEN\ngo SD\n", "open NV\nenter LINDEN\ngo DT\n"})
    EXPECT_EQ(company.play(std::string(screen) +
                           "enter 13452027\nmessage Date error\nanswer\npress F10\nmessage Date error\n"
                           "answer\nexpect NA = LINDEN"),
              "");
}

// Last year's soybeans were called off.
TEST_F(seed_desk, wants_all_of_an_order_or_line_that_is_copied) {
  EXPECT_EQ(company.play("pass Calculate a discount | N\nopen KO\nenter LINDEN\ngo OQ:1\n"
                         "enter 10 | CRN4210 | 20 | SOY24\nclick Shipping\ngo LC:2\nenter C\npress F10\n"
                         "expect NA empty\ngo ON\nenter 26001\nexpect @ = Select:\ngo OQ:2\npress Ctrl+G\n"
                         "expect LC:2 = C\nexpect LC:3 empty\npress F6\ngo ON\nenter 26001\n"
                         "expect @ = Select:\npress Alt+F10\nmessage Copy\nanswer Y\nexpect LC:2 empty\n"),
            "");
}

// 15 % and 9.9 % were meant.
TEST_F(seed_desk, files_no_order_with_a_slip_in_its_discount_or_tax) {
  EXPECT_EQ(company.play("pass Calculate a discount | N\nopen KO\nenter LINDEN\ngo OQ:1\n"
                         "enter 10 | CRN4210\nclick Fees\ngo DI:1\nenter 150\npress F10\n"
                         "message more than 100 %\nanswer\nexpect at DI:1\nenter 15\nclick Details\ngo STX\n"
                         "enter 99\npress F10\nmessage Tax rate error\nanswer\nexpect at STX"),
            "");
}

// Numbers made from the day, and prices from the table that bears the customer's name: 236.00 for a bag.
TEST_F(seed_desk, follows_the_settings_of_its_company) {
  const int db = company.open();
  for (const char* keyword : {"USEPRICETABLE", "KONUMBERISDATE"}) ASSERT_TRUE(put_setting(db, keyword, "Y"));
  company.close();
  char day[12];
  date_day_to_mmddyyyy(today(), day);
  const std::string number = std::string(day + 4) + std::string(day, 4) + "000";
  ASSERT_EQ(company.play("pass Calculate a discount | N\nopen KO\nexpect ON = " + number +
                         "1\nenter LINDEN | | 10 | CRN4210\nexpect AM:1 = 2,360.00\npress F10\nexpect ON = " +
                         number + "2"),
            "");
}

// A pallet takes 18 bags. What is left of two lines goes onto one.
TEST_F(seed_desk, makes_pallet_tags_for_one_firm) {
  serves("KESTOVARN");
  ASSERT_EQ(
      company.play("open KO\nenter LINDEN | | 40\ngo UM:1\nenter U | ALF301\ngo PA:1\nenter 50LB BAG;EP18\n"
                   "go OQ:2\nenter 10\ngo UM:2\nenter U | BRM40\ngo PA:2\nenter 50LB BAG;EP18\n"
                   "click Details\ngo PT\npress F10\nexpect @ = Add:"),
      "");
  EXPECT_EQ(stored("26001", seed_order::text::pallet_tags),
            (std::vector<std::string>{"2610016,1,18", "2610023,1,18", "2610030,1,4,2,10"}));
  EXPECT_EQ(stored("26001", seed_order::text::label_number), std::vector<std::string>{"00841720000260011"});
}

// A station with a series of its own goes on in that.
TEST_F(seed_desk, numbers_the_pallets_of_each_station_on) {
  serves("KESTOVARN");
  const int db = company.open();
  EXPECT_TRUE(put_module_entry(db, {"ko", "pt", 1, "YARD", "3610015"}));
  company.close();
  const std::string order =
      "enter LINDEN | | 18\ngo UM:1\nenter U | ALF301\ngo PA:1\nenter 50LB BAG;EP18\n"
      "click Details\ngo PT\npress F10\nexpect @ = Add:\nexpect NA empty\n";
  ASSERT_EQ(company.play("station YARD\nopen KO\n" + order + order), "");
  EXPECT_EQ(stored("26001", seed_order::text::pallet_tags), std::vector<std::string>{"3610015,1,18"});
  EXPECT_EQ(stored("26002", seed_order::text::pallet_tags), std::vector<std::string>{"3610022,1,18"});
}

// The first row of their list is for none of them.
TEST_F(seed_desk, offers_the_places_of_a_customer) {
  EXPECT_EQ(company.play("pass Prebuy\nopen KO\nenter RUSK\ngo ST\npress Ctrl+Down Down Enter\n"
                         "expect ST = RUSK-E\ngo ST\npress Ctrl+Down Up Enter\nexpect ST empty\n"),
            "");
}

// Also of a line below the first.
TEST_F(seed_desk, finds_the_orders_that_somebody_sows) {
  EXPECT_EQ(company.play("pass Prebuy\npass Calculate a discount | N\nopen KO\n"
                         "enter RUSK | | 10 | CRN4210 | 20 | SOY24\nclick Shipping\ngo EU:2\nenter LINDEN\n"
                         "press F10\nexpect NA empty\ngo EU:1\ntype LINDEN\npress F4 F2\nexpect ON = 26001"),
            "");
}

// 8,000 thousand seeds are 25 boxes of four bags.
TEST_F(seed_desk, bills_a_deposit_for_hard_boxes_of_another) {
  serves("SORVEN");
  ASSERT_EQ(
      company.play("pass Calculate a discount | N\npass hard box\n"
                   "open KO\nenter LINDEN | | 8000\ngo UM:1\nenter M | CRN4210\ngo PA:1\nenter 4/80M BOX\n"
                   "expect IN:2 = CORNHARDBOX\nexpect OQ:2 = 25\nexpect AM:2 = 625.00\n"
                   "go OQ:1\nenter 8100\nexpect OQ:2 = 26\ngo PA:1\nenter 80M BAG\nexpect IN:2 empty\n"
                   "press F10\nexpect @ = Add:"),
      "");
  // They stand below what is taken off the seed, and go with it.
  ASSERT_EQ(company.play(
                "pass hard box\nopen KO\nenter LINDEN | | 40 | CRN4210\n"
                "message Calculate a discount\nanswer Y\npress Enter\npress Enter\ngo PA:1\nenter 4/80M BOX\n"
                "expect OQ:3 = 40\nexpect IN:4 = CORNHARDBOX\nexpect OQ:4 = 40\ngo OQ:1\nenter 80\n"
                "expect OQ:3 = 80\nexpect OQ:4 = 80\ngo OQ:4\npress Ctrl+B\ngo DE:4\nenter Two pallets\n"
                "go OQ:1\nenter 90\nexpect OQ:5 = 90\nexpect IN:6 empty\n"
                "go OQ:1\npress Ctrl+Delete\nexpect GT = 0.00\nexpect IN:1 empty"),
            "");
}

}
