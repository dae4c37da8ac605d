// Seed invoices that ship what was ordered, on a sample company.
#include "seed_counter.h"

namespace {

// Otto's order goes to Linden, where the tax is 7 %: 28.50 of clover. The day that he pays on was agreed.
TEST_F(seed_counter, taxes_an_order_where_it_is_shipped) {
  const std::string shipped = "click Shipping\ngo KO:1\nenter 26001\nexpect ST = LINDEN\nexpect TM = 2.00\n";
  EXPECT_EQ(play("pass Prebuy\npass ORGANIC\nopen TAXES\ngo TAX:3\nenter LIN | NE | Linden | | | 7.0 | 2100\n"
                 "press F10\nexpect menu\nopen KO\nenter OTTO\ngo ST\nenter LINDEN\ngo OQ:1\n"
                 "enter 10 | CLV12.C3\npress F10\nexpect NA empty\npress F9\nopen NV\n" +
                 shipped + "press F6\nenter OTTO\nclick Details\ngo DU\nenter 03152027\nmessage Consider\n" +
                 "answer\n" + shipped + "expect DU = 03152027\n"),
            "");
}

// 1,000 pounds of an order for 3.79 are 5,053.33 in a currency worth 0.75, and 3,790.00 without it.
TEST_F(seed_counter, charges_for_an_order_to_the_cent_in_either_currency) {
  EXPECT_EQ(
      play("pass Prebuy\npass ORGANIC\nopen KO\nenter PINE\ngo OQ:1\nenter 1000 | ALF301.A26\npress F10\n"
           "expect NA empty\npress F9\nopen NV\nenter PINE\ngo FX\nenter CAD\nclick Shipping\n"
           "go KO:1\nenter 26001\nexpect GT = 5,053.33\ngo FX\npress Delete Enter\n"
           "expect GT = 3,790.00\n"),
      "");
}

// 10 pounds at 3.4875, less 10 %, are 31.39, and the mix 38.99. Rounded one by one, the parts of each would
// miss a cent.
TEST_F(seed_counter, charges_for_all_parts_of_an_order_what_was_ordered) {
  const std::string take = "enter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n";
  EXPECT_EQ(
      play("pass Prebuy\nopen KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 10 | ALF301.A26\n"
           "go UP:1\nenter 3.4875\ngo IN:2\nenter PASTMIX\ngo OQ:3\n"
           "enter 8.5 | ALF301.A26 | 3.3 | CLV12.C3\nclick Fees\ngo DI:1\nenter 10.00\nclick Order\n"
           "expect GT = 70.38\npress F10\nexpect NA empty\npress F9\n"
           "open NV\n" +
           take + "go QO:1\nenter 3\ngo QO:2\nenter 6\nexpect GT = 29.23\npress F10\nexpect NA empty\n" +
           take +
           "expect AM:2 = 19.17\nexpect GT = 41.15\npress F10\nexpect NA empty\n"
           "go NV\nenter 1002\nexpect GT = 41.15\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 3 pounds at 3.335 are 10.01, and one is 3.34. The order is filed again while two are open. These are on
// invoices that are open at once, and each of them begins with the same cents.
TEST_F(seed_counter, charges_for_an_order_what_is_due_whoever_ships_the_last_of_it) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    take = "enter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n",
                    one = take + "go QO:1\nenter 1\n";
  for (const std::string currency : {"", "go FX\nenter CAD\n"}) {
    SCOPED_TRACE(currency);
    sample_company own{"seed"};
    EXPECT_EQ(
        own.play("pass Calculate a discount | N\npass Prebuy\npass has been "
                 "used\nopen KO\nenter LINDEN\n" +
                 currency + "go FL\nenter 3\ngo OQ:1\nenter 3 | ALF301.A26\ngo UP:1\nenter 3.335\n" +
                 "expect GT = 10.01\n" + filed + "press F9\nopen NV\n" + one + "expect GT = 3.34\n" + filed +
                 "press F9\nopen KO\ngo ON\nenter 26001\ngo CP\nenter X1\n" + filed + "press F9\nopen NV\n" +
                 one + "expect GT = 3.33\nopen NV\n" + one + "expect GT = 3.33\n" + filed + "press F9\n" +
                 filed + "go NV\nenter 1003\nexpect GT = 3.34\n"),
        "");
    EXPECT_EQ(own.check(), "");
  }
}

// A pound was ordered for 14.50. Of the first lot 79.2 % is pure live seed, of the right one 56 %.
TEST_F(seed_counter, charges_what_was_ordered_for_the_pure_live_seed_of_another_lot) {
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo OQ:1\nenter 40 | BIGBLUE\npress F10\nexpect NA empty\npress F9\n"
                 "open NV\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\ngo IN:1\nenter BIGBLUE.N2\n"
                 "click Seed\ngo PL:1\nclick Sale\nexpect UP:1 = 18.3081\ngo IN:1\n"
                 "press End Shift+Home\nenter BIGBLUE.N1\nexpect UP:1 = 25.8929\n"),
            "");
}

// Soybeans were ordered on the account of forage, and the invoice was filed with corn.
TEST_F(seed_counter, goes_back_to_the_account_of_its_order_when_a_filed_variety_was_wrong) {
  EXPECT_EQ(play("pass greater than\nopen KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 40 | SOY24\n"
                 "go LG:1\nenter 4020\npress F10\nexpect NA empty\npress F9\nopen NV\nclick Shipping\n"
                 "go KO:1\nenter 26001\nclick Sale\ngo IN:1\nenter CRN4210.4210-F\npress F10\n"
                 "expect NA empty\ngo NV\nenter 1001\ngo IN:1\npress End Shift+Home\n"
                 "enter SOY24.24-01\nexpect LG:1 = 4020\n"),
            "");
}

// Clover was ordered with 5 % of value added tax, and soybeans without sales tax.
TEST_F(seed_counter, taxes_what_was_ordered_as_the_order_says_when_its_lot_is_named) {
  EXPECT_EQ(play("open KO\nenter OTTO\ngo FL\nenter 3\ngo OQ:1\nenter 40 | CLV12 | 50 | SOY24\ngo TX:2\n"
                 "enter N\nclick Figures\ngo VX:1\nenter Y\ngo VR:1\nenter 5\npress F10\nexpect NA empty\n"
                 "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\ngo IN:1\n"
                 "press End Shift+Home\nenter CLV12.C3\ngo IN:2\npress End Shift+Home\nenter SOY24.24-01\n"
                 "expect TA:2 = N\nclick Fees\nexpect VX:1 = Y\nexpect VR:1 = 5.0000\n"),
            "");
}

// The fee for corn is 35.00 under the agreement that the order names, and 38.50 under the usual one.
TEST_F(seed_counter, keeps_the_agreement_of_its_order_when_its_lot_is_named) {
  EXPECT_EQ(play("open KO\nenter OTTO\ngo OQ:1\nenter 40 | CRN4210\nclick Fees\ngo ZO:1\nenter VALLEY\n"
                 "press F10\nexpect NA empty\npress F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\n"
                 "click Sale\ngo IN:1\npress End Shift+Home\nenter CRN4210.4210-F\nclick Fees\n"
                 "expect ZO:1 = VALLEY\nexpect TFP:1 = 35.0000\n"
                 // A wrong fee that is emptied, or a wrong place
                 "go TFP:1\nenter 9.99\ngo TFP:1\npress Ctrl+A Backspace Enter\nexpect TFP:1 = 35.0000\n"
                 "click Seed\ngo GE:1\nenter 50\ngo GE:1\npress Ctrl+A Backspace Enter\nexpect GE:1 = 96.00\n"
                 "click Shipping\ngo LOC:1\nenter WH9\ngo LOC:1\npress Ctrl+A Backspace Enter\n"
                 "expect LOC:1 = WH1\n"),
            "");
}

// Of 1,000 pounds of pure live seed 300 are 367.7 in bulk, as the lot tells that is shipped. 400 are 400 also
// out of another lot than was ordered, with less of it.
TEST_F(seed_counter, leaves_an_order_for_pure_live_seed_the_rest_of_that) {
  const std::string order = "open KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 1000 | ",
                    invoice = "open NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 2600",
                    filed = "press F10\nexpect NA empty\n";
  EXPECT_EQ(
      play(order + "BRM40\nclick Seed\ngo PL:1\nexpect OQ:1 = 1000\n" + filed + "press F9\n" + invoice +
           "1\nclick Sale\ngo IN:1\nenter BRM40.B7\ngo QS:1\nenter 300\n" + filed + "press F9\n" + invoice +
           "1\nexpect QS:1 = 700\npress F9\nmessage Abandon\nanswer Y\nopen KO\ngo ON\nenter 26001\n"
           "expect @ = Select:\ngo OQ:1\nenter 1200\nexpect QO:1 = 900\ngo IN:1\nenter BRM40.B7\n" +
           filed +
           "press F9\nopen NV\ngo NV\nenter 1001\nexpect @ = Select:\npress F8\nmessage or delete\n"
           "answer V\nexpect @ = Add:\npress F9\n" +
           invoice +
           "1\nexpect QS:1 = 1200\npress F9\n"
           "message Abandon\nanswer Y\n" +
           order + "ALF301.A26\nclick Seed\ngo PL:1\ngo OQ:1\nenter 1000\n" + filed + "press F9\n" + invoice +
           "2\nclick Sale\ngo IN:1\nenter ALF301.A27\ngo QS:1\nenter 400\n" + filed + "press F9\n" + invoice +
           "2\nexpect QS:1 = 600\n"),
      "");
}

// 7 pounds were typed already when the right order was named. The wrong one's number at the customer, and
// where it went, are forgotten.
TEST_F(seed_counter, ships_the_right_order_in_place_of_a_wrong_one) {
  EXPECT_EQ(
      play("pass Prebuy\nopen KO\nenter RUSK\ngo OQ:1\nenter 10 | ALF301.A26\ngo CP\nenter PO-1\ngo ST\n"
           "enter PINE\npress F10\nexpect NA empty\n"
           "enter RUSK\ngo OQ:1\nenter 30 | CRN4210.4210-F | 20 | SOY24.24-01\npress F10\nexpect NA empty\n"
           "press F9\nopen NV\nenter RUSK\nclick Shipping\ngo KO:1\nenter 26001\ngo QS:1\nenter 7\n"
           "expect PR = PO-1\nexpect ST = PINE\n"
           "go KO:1\nenter 2602\nmessage Order not found\nanswer\ngo KO:1\nenter 26002\nexpect IN:1 = "
           "CRN4210.4210-F\nexpect QS:1 = 30\nexpect QS:2 = 20\nexpect PR empty\nexpect ST empty\n"
           "expect KO:2 = 26002\nexpect IN:3 empty\nclick Costs\nexpect HI:1 = 1200\n"),
      "");
}

// The wrong order has clover, too. Inoculant is booked as supplies.
TEST_F(seed_counter, books_what_the_right_order_costs_though_some_of_it_was_on_the_wrong_one) {
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo OQ:1\nenter 10 | CLV12.C3\npress F10\nexpect NA empty\n"
                 "enter LINDEN\ngo OQ:1\nenter 60 | INOC4.2026 | 10 | CLV12.C3\npress F10\n"
                 "expect NA empty\npress F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\n"
                 "go KO:1\nenter 26002\nclick Costs\nexpect IN:1 = INOC4.2026\nexpect HC:1 = 5030\n"
                 "expect HI:1 = 1220\nexpect HI:2 = 1210\n"),
            "");
}

// Of the one lot 56 % are pure live seed, of the right one 79 %. A pound of either costs 14.50.
class order_or_invoice_first : public seed_counter, public testing::WithParamInterface<bool> {};
INSTANTIATE_TEST_SUITE_P(, order_or_invoice_first, testing::Bool());
TEST_P(order_or_invoice_first, charges_pure_live_seed_as_ordered_when_a_wrong_lot_is_put_right_on_both) {
  const std::string order = "open KO\npress F2\ngo IN:1\nenter BIGBLUE.N2\npress F10\nexpect NA empty\n",
                    invoice = "open NV\npress F2\ngo IN:1\nenter BIGBLUE.N2\npress F10\nexpect NA empty\n";
  const std::string ship =
      "pass Prebuy\npass Calculate a discount | N\npass are taken | Y\npass greater than order\n"
      "open KO\nenter LINDEN\ngo FL\nenter 3\ngo IN:1\nenter BIGBLUE.N1\nclick Seed\ngo PL:1\n"
      "click Order\ngo OQ:1\nenter 100\nexpect UP:1 = 25.8929\npress F10\nexpect NA empty\n"
      "open NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\ngo QS:1\nenter 40\n"
      "press F10\nexpect NA empty\n";
  const std::string right =
      "open KO\npress F2\nclick Shipping\nexpect QO:1 = 60\n"
      "open NV\npress F2\nclick Sale\nexpect UP:1 = 18.3081\n";
  EXPECT_EQ(play(ship + (GetParam() ? order + invoice : invoice + order) + right), "");
}

// It was 9.117 pounds as they are. Of the bromegrass 81.58 % are pure live seed: of 10 pounds for 7.00 that
// was ordered so, 8.158. Nine that were ordered as pure live seed stay nine.
TEST_P(order_or_invoice_first, ships_pure_live_seed_as_ordered_when_a_wrong_variety_is_put_right_on_both) {
  const std::string filed = "press F10\nexpect NA empty\npress F9\n",
                    right = "go IN:1\nenter BRM40.B7\n" + filed,
                    order = "open KO\ngo ON\nenter 26001\n" + right,
                    invoice = "open NV\ngo NV\nenter 1001\nexpect @ = Select:\n" + right;
  constexpr std::pair<const char*, const char*> ordered[] = {
      {"", "expect QS:1 = 8.158\nexpect GT = 70.00\n"},
      {"click Order\ngo OQ:1\npress Ctrl+A\nenter 9\n", "expect QS:1 = 9\nexpect GT = 77.22\n"}};
  for (const auto& [quantity, shipped] : ordered) {
    sample_company firm{"seed"};
    EXPECT_EQ(firm.play("pass Prebuy\npass Calculate | N\npass greater than order\nopen KO\nenter LINDEN\ngo "
                        "OQ:1\nenter 10 | CLV12.C3\n"
                        "go UP:1\nenter 7\nclick Seed\ngo PL:1\nenter Y\n" +
                        std::string(quantity) + filed + "open NV\nclick Shipping\ngo KO:1\nenter 26001\n" +
                        "click Sale\n" + filed + (GetParam() ? order + invoice : invoice + order) +
                        "open KO\ngo ON\nenter 26001\nexpect FL = 1,2\nexpect QO:1 = 0\n" +
                        "press F9\nopen NV\ngo NV\nenter 1001\n" + shipped),
              "");
  }
}

// Clover was ordered, and brome written down. All of it is invoiced when that is put right.
TEST_F(seed_counter, has_a_mix_on_order_cost_what_is_in_it_once_it_was_shipped) {
  EXPECT_EQ(play("pass Prebuy\nopen KO\nenter LINDEN\ngo FL\nenter 3\ngo IN:1\nenter PASTMIX\ngo OQ:2\n"
                 "enter 60 | ALF301.A27 | 40 | BRM40.B7\nexpect UP:1 = 3.3280\npress F10\nexpect NA empty\n"
                 "open NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\npress F10\nexpect NA empty\n"
                 "open KO\npress F2\ngo IN:3\nenter CLV12.C3\nexpect UP:1 = 3.0360\n"),
            "");
}

// All lines that the wrong one has brought give way, but for one that somebody has changed. Whoever wanted
// the corn alone gets no more.
TEST_F(seed_counter, ships_all_of_the_right_order_in_place_of_a_wrong_one) {
  const std::string order = "enter LINDEN\ngo OQ:1\nenter ", filed = "press F10\nexpect NA empty\n",
                    wrong = "click Shipping\ngo KO:1\nenter 26001\n", right = "enter 26002\n",
                    blank = "press F6\npass Abandon | Y\nenter LINDEN\n";
  EXPECT_EQ(play("open KO\n" + order + "30 | CRN4210.4210-F | 4 | SOY24.24-01\n" + filed + order +
                 "10 | CRN4210.4210-F | 20 | SOY24.24-01 | 100 | ALF301.A26\n" + filed +
                 "press F9\nopen NV\nenter LINDEN\n" + wrong + "go KO:1\n" + right +
                 "expect QS:1 = 10\nexpect QS:2 = 20\nexpect QS:3 = 100\nexpect QS:4 empty\n" + blank +
                 wrong + "go QS:2\nenter 3\ngo KO:1\n" + right +
                 "message The other lines of 26001 stay as they are\nanswer\nexpect QS:1 = 10\nexpect QS:2 = "
                 "3\nexpect KO:2 = 26001\nexpect QS:3 empty\n" +
                 blank + "go IN:1\nenter CRN4210.4210-F\n" + wrong + "go KO:1\n" + right +
                 "expect QS:1 = 10\nexpect QS:2 empty\n"),
            "");
}

// What a filed invoice has shipped of a wrong order goes with that, as before it was filed.
TEST_F(seed_counter, ships_the_first_order_after_all_when_a_filed_one_was_right) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    correct = "go NV\nenter 1001\nexpect @ = Select:\n",
                    first =
                        "expect QS:1 = 30\nexpect QS:2 = 4\nexpect IN:3 = CLV12.C3\nexpect QS:3 = 10\n"
                        "expect IN:4 empty\nexpect PR = PO-1\n",
                    second =
                        "expect QS:1 = 10\nexpect QS:2 = 20\nexpect IN:3 = ALF301.A26\n"
                        "expect QS:3 = 100\nexpect IN:4 empty\nexpect PR = PO-2\n";
  EXPECT_EQ(
      play("open KO\nenter LINDEN\ngo CP\nenter PO-1\ngo OQ:1\n"
           "enter 30 | CRN4210.4210-F | 4 | SOY24.24-01 | 10 | CLV12.C3\n" +
           filed +
           "enter LINDEN\ngo CP\nenter PO-2\ngo OQ:1\n"
           "enter 10 | CRN4210.4210-F | 20 | SOY24.24-01 | 100 | ALF301.A26\n" +
           filed + "press F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\n" + filed +
           correct + "go KO:2\nenter 26002\n" + second + "go KO:2\nenter 26001\n" + first + filed + correct +
           "go KO:1\npress Ctrl+Delete x3\nexpect IN:1 empty\ngo KO:1\nenter 26002\n" + second),
      "");
  EXPECT_EQ(company.check(), "");
}

// Which lots go was told when the wrong order stood there. The clerk has asked for the alfalfa of the last
// one alone, at a price of its own.
TEST_F(seed_counter, ships_the_right_order_when_lots_were_chosen_for_a_filed_wrong_one) {
  const std::string filed = "press F10\nexpect NA empty\n", ordered = "enter LINDEN\ngo OQ:1\nenter ",
                    correct = "press F10\nexpect NA empty\ngo NV\nenter 1001\nexpect @ = Select:\ngo KO:1\n";
  EXPECT_EQ(play("open KO\n" + ordered + "50 | ALF301 | 20 | SOY24\n" + filed + ordered +
                 "10 | CLV12.C3 | 20 | BRM40.B7\n" + filed + ordered + "7 | SOY24 | 70 | ALF301\n" + filed +
                 "press F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\n"
                 "go IN:1\npress End Shift+Home\nenter ALF301.A27\ngo IN:2\npress End Shift+Home\nenter "
                 "SOY24.24-C\n" +
                 correct +
                 "enter 26003\nexpect IN:1 = SOY24.24-C\nexpect QS:1 = 7\nexpect IN:2 = ALF301.A27\n"
                 "expect QS:2 = 70\nexpect IN:3 empty\n" +
                 correct +
                 "enter 26002\nexpect IN:1 = CLV12.C3\nexpect IN:2 = BRM40.B7\nexpect IN:3 empty\n" + filed +
                 "enter LINDEN\ngo IN:1\nenter ALF301.A27\nclick Shipping\ngo KO:1\nenter 26001\n"
                 "click Sale\ngo UP:1\npress End Shift+Home\nenter 10\nclick Shipping\n" +
                 filed +
                 "go NV\nenter 1002\nexpect @ = Select:\ngo KO:1\nenter 26003\nexpect QS:1 = 70\n"
                 "expect UP:1 = 10.0000\nexpect IN:2 empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Thirty pounds were typed. The wrong contract has just as much left for them, as the rest has gone out
// since.
TEST_F(seed_counter, ships_what_was_typed_from_whichever_contract) {
  const std::string filed = "press F10\nexpect @ = Add:\n",
                    contract = "enter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter ",
                    ship = "enter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\n";
  EXPECT_EQ(
      play("open KO\n" + contract + "100 | ALF301.A27\n" + filed + contract + "200 | ALF301.A27\n" + filed +
           "press F9\nopen NV\n" + ship + "go QS:1\nenter 30\n" + filed + ship + "expect QS:1 = 70\n" +
           filed + "go NV\nenter 1001\nexpect @ = Select:\ngo KO:1\nenter 26002\nexpect QS:1 = 30\n"),
      "");
}

// An order has drawn 10 of its 100 pounds.
TEST_F(seed_counter, ships_from_a_contract_beside_the_orders_that_draw_from_it) {
  const std::string filed = "press F10\nexpect @ = Add:\n";
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 100 | CLV12.C3\n" + filed +
                 "enter LINDEN\nclick Shipping\ngo CS:1\nenter 26001\nclick Order\ngo OQ:1\nenter 10\n" +
                 filed + "press F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\n" +
                 "expect QO:1 = 90\n" + filed),
            "");
}

// Order and invoice were typed for Otto, but Linden has other accounts and his own trait agreement.
TEST_F(seed_counter, follows_its_order_to_the_right_customer) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    to_linden = "\nexpect @ = Select:\ngo NA\nenter LINDEN\n";
  EXPECT_EQ(play("open KO\nenter OTTO\ngo OQ:1\nenter 10 | CRN4210.4210-F\n" + filed +
                 "press F9\nopen NV\nenter OTTO\nclick Shipping\ngo KO:1\nenter 26001\n" + filed +
                 "press F9\nopen KO\ngo ON\nenter 26001" + to_linden + filed +
                 "press F9\nopen NV\ngo NV\nenter 1001" + to_linden +
                 "expect ZO:1 = VALLEY\nexpect TFP:1 = 35.0000\nexpect LG:1 = 4010\n"
                 // The order is still Linden's.
                 "pass Prebuy\ngo NA\nenter RUSK\nexpect ZO:1 = PLAINS\nexpect TFP:1 = 38.5000\n"),
            "");
}

// Otto pays tax, Linden doesn't. What Otto gets is booked as supplies.
TEST_F(seed_counter, taxes_and_books_an_order_as_whoever_gets_the_seed) {
  const std::string filed = "press F10\nexpect NA empty\n", corn = "\ngo OQ:1\nenter 10 | CRN4210.4210-F\n",
                    ship = "\nclick Shipping\ngo KO:1\nenter 2600";
  EXPECT_EQ(play("open KO\nenter OTTO" + corn + filed + "enter LINDEN" + corn + filed +
                 "press F9\npass belongs to | Y\npass doesn't belong\nopen NV\nenter LINDEN" + ship +
                 "1\nexpect GT = 2,410.00\n" + filed + "enter OTTO" + ship +
                 "2\nexpect GT = 2,542.55\nexpect LG:1 = 4030\n"),
            "");
}

// Nobody has typed Otto: he came with the wrong order. Whoever was typed stays, and is asked about.
TEST_F(seed_counter, goes_to_the_customer_of_the_right_order) {
  const std::string corn = "\ngo OQ:1\nenter 10 | CRN4210\npress F10\nexpect NA empty\n",
                    both_orders =
                        "click Shipping\ngo KO:1\nenter 26001\nexpect IN:1 = CRN4210\ngo KO:1\n"
                        "enter 26002\n";
  EXPECT_EQ(play("open KO\nenter OTTO" + corn + "enter LINDEN" + corn + "press F9\nopen NV\n" + both_orders +
                 "expect NA = LINDEN\nexpect TE = NET 30\nexpect GT = 2,410.00\npress F6\n"
                 "enter OTTO\n" +
                 both_orders +
                 "message belongs to Linden\nanswer N\nexpect NA = OTTO\npress F6\nclick Shipping\ngo KO:1\n"
                 "enter 26001\nexpect IN:1 = CRN4210\ngo KO:1\npress Ctrl+A Backspace Enter\n"
                 "go KO:1\nenter 26002\nexpect NA = LINDEN\nexpect GT = 2,410.00\n"),
            "");
}

// The wrong sheet was Otto's. Lines that the clerk has changed stay.
TEST_F(seed_counter, bills_the_right_sheet_to_its_customer) {
  const auto cleaned = [](const std::string& lot, const std::string& owner) {
    return "enter 1,K\ngo IF:1\nenter ALF301.A25 | 1000\ngo IT:1\nenter ALF301.SCR | 50 | ALF301." + lot +
           " | 900\ngo NA\nenter " + owner + "\npress F10\nexpect DE empty\n";
  };
  EXPECT_EQ(play("pass add it now | Y\nopen PROCESS\n" + cleaned("K1", "LINDEN") + cleaned("K2", "OTTO") +
                 "press F9\nopen NV\nclick Details\ngo PRO\nenter P502\nexpect NA = OTTO\ngo PRO\n"
                 "enter P501\nexpect NA = LINDEN\nclick Sale\nexpect IN:1 = ALF301.K1\nexpect IN:2 empty\n"
                 "go QO:1\nenter 100\nclick Details\ngo PRO\nenter P502\n"
                 "message already has item lines\nanswer\nexpect PRO = P501\n"),
            "");
}

TEST_F(seed_counter, takes_back_from_the_customer_of_the_right_invoice) {
  const std::string sold = "\ngo QO:1\nenter 10 | CLV12.C3\npress F10\nexpect NA empty\n";
  EXPECT_EQ(play("open NV\nenter LINDEN" + sold + "enter OTTO" + sold +
                 "press F9\nopen ARMEMO\nclick Details\ngo TO\nenter 1002\nexpect NA = OTTO\ngo TO\n"
                 "enter 1001\nexpect NA = LINDEN\nexpect TO = 1001\n"),
            "");
}

// The wrong order was in Canadian dollars. Lines that stood there before any order keep theirs, and what the
// clerk has typed stays.
TEST_F(seed_counter, takes_the_currency_of_the_right_order) {
  const std::string filed = "press F10\nexpect NA empty\n", corn = "go OQ:1\nenter 10 | CRN4210.4210-F\n";
  EXPECT_EQ(
      play("open KO\nenter LINDEN\ngo FX\nenter CAD\n" + corn + filed + "enter LINDEN\n" + corn + filed +
           "press F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nexpect FX = CAD\n"
           "expect UP:1 = 321.3333\ngo KO:1\nenter 26002\nexpect FX empty\nexpect UP:1 = 241.0000\n"
           "go KO:1\nenter 26001\nexpect FX = CAD\nexpect UP:1 = 321.3333\n"
           "press F6\npass Abandon | Y\nenter LINDEN\ngo QO:1\nenter 4 | SOY24.24-01\nclick Shipping\n"
           "go KO:2\nenter 26002\ngo KO:2\nenter 26001\nexpect UP:2 = 241.0000\nexpect FX empty\n"
           "press F6\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\ngo FX\npress Delete Enter\n"
           "go FX\nenter CAD\ngo KO:1\nenter 26002\nexpect FX = CAD\n"),
      "");
}

// Who had forgotten the currency on the order, too, has put it right there. 3 of the bags come back.
TEST_F(seed_counter, costs_what_the_order_says_when_the_currency_of_both_is_put_right) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    currency = "go FX\nenter CAD\nexpect UP:1 = 230.0000\n";
  EXPECT_EQ(
      play("pass has been paid\nopen KO\nenter LINDEN\ngo OQ:1\nenter 10 | CRN4210.4210-F\ngo UP:1\nenter "
           "230\n" +
           filed + "open NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\n" + filed +
           "enter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n"
           "enter -3 | CRN4210.4210-F\n" +
           filed + "open KO\ngo ON\nenter 26001\n" + currency + filed + "open NV\ngo NV\nenter 1001\n" +
           currency + "expect GT = 2,300.00\npress F10\nmessage came back\nanswer Y\nexpect NA empty\n" +
           "go NV\nenter 1002\n" + currency + "expect AM:1 = -690.00\n"),
      "");
}

// The second text has taken the wrong account from the first.
TEST_F(seed_counter, books_texts_to_the_account_that_is_put_right_on_an_orders_invoice) {
  const std::string filed = "press F10\nexpect @ = Add:\n",
                    second = "go QO:2\nenter 1\ngo DS:2\nenter Painting\ngo UC:2\nenter 40\n";
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo OQ:1\nenter 1\ngo DE:1\nenter Mending\ngo UP:1\nenter 100\n"
                 "go LG:1\nenter 4040\ngo OQ:2\nenter 1\ngo DE:2\nenter Painting\ngo UP:2\nenter 40\n"
                 "expect LG:2 = 4040\n" +
                 filed + "open NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n" +
                 "go LG:1\nenter 4050\nexpect LG:2 = 4050\n" + filed),
            "");
  EXPECT_EQ(play("pass INVENTORY\nopen BQ\nenter BASIN\ngo QO:1\nenter 1\ngo DS:1\nenter Mending\ngo UC:1\n"
                 "enter 100\nclick Receiving\ngo AC:1\nenter 5030\nclick Order\n" +
                 second + filed + "open VB\nenter BASIN | 77\nclick Receiving\ngo BQ:1\nenter 3001\n" +
                 "click Costs\nexpect AC:2 = 5030\ngo AC:1\nenter 5040\nexpect AC:2 = 5040\n"),
            "");
}

// 230.00 are 306.67 Canadian dollars, and 287.50 on the day from which one is worth 80 cents.
TEST_F(seed_counter, costs_the_same_on_the_right_day_in_another_currency_than_its_order) {
  const std::string filed = "press F10\nexpect NA empty\n", right_day = "go DT\nenter 03202027\n",
                    right = "expect UP:1 = 287.5000\nexpect AM:1 = 2,875.00\nexpect GT = 2,875.00\n";
  EXPECT_EQ(play("today 03012027\nopen RATES\ngo CODE:2\nenter CAD | 03152027 | 0.80\npress F10\npress F9\n"
                 "open KO\nenter LINDEN\ngo OQ:1\nenter 10 | CRN4210.4210-F\ngo UP:1\nenter 230\n" +
                 filed + "press F9\nopen NV\nenter LINDEN\ngo FX\nenter CAD\nclick Shipping\ngo KO:1\n" +
                 "enter 26001\nclick Sale\n" + right_day + right + "go DT\nenter 03012027\n" +
                 "expect UP:1 = 306.6667\n" + filed + "go NV\nenter 1001\n" + right_day + right + filed),
            "");
}

// A pound was typed at 40.00, and billed at 53.33.
TEST_F(seed_counter, costs_what_was_typed_when_the_currency_and_the_seed_of_both_are_put_right) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    right = "go FX\nenter CAD\ngo IN:1\nenter BRM40.B7\nexpect UP:1 = 40.0000\n";
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo OQ:1\nenter 5 | INDIAN.G1\ngo UP:1\nenter 40\n" + filed +
                 "open NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n" + filed +
                 "open KO\ngo ON\nenter 26001\n" + right + filed + "open NV\ngo NV\nenter 1001\n" + right +
                 "expect GT = 200.00\n" + filed),
            "");
}

// 10 bags for 321.33 Canadian dollars each were agreed when one was worth 0.75. By now it is worth 0.80.
TEST_F(seed_counter, costs_what_was_agreed_when_the_right_order_comes_line_by_line) {
  const std::string order = "go OQ:1\nenter 10 | CRN4210.4210-F | 10 | SOY24\npress F10\nexpect NA empty\n";
  EXPECT_EQ(play("today 03012027\nopen RATES\ngo CODE:2\nenter CAD | 03152027 | 0.80\npress F10\npress F9\n"
                 "open KO\nenter LINDEN\n" +
                 order + "enter LINDEN\ngo FX\nenter CAD\n" + order +
                 "press F9\ntoday 03202027\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\n"
                 "go KO:1\nenter 26002\ngo KO:2\nenter 26002\nexpect FX = CAD\nexpect UP:1 = 321.3333\n"
                 "expect GT = 3,953.33\n"),
            "");
}

// Otto has 45 days for this order, and 15 for others.
TEST_F(seed_counter, keeps_the_terms_of_its_order_for_the_right_customer) {
  EXPECT_EQ(
      play("pass belongs to | Y\npass doesn't belong\nopen KO\nenter OTTO\ngo TE\nenter NET 45\ngo OQ:1\n"
           "enter 50 | SOY24.24-01\npress F10\nexpect NA empty\npress F9\nopen NV\nenter LINDEN\n"
           "click Shipping\ngo KO:1\nenter 26001\ngo NA\nenter OTTO\nexpect TE = NET 45\npress F10\n"
           "expect NA empty\ngo NV\nenter 1001\nexpect @ = Select:\ngo NA\nenter LINDEN\n"
           "expect TE = NET 45\n"),
      "");
}

// The wrong order is Otto's, who has 45 days for it, 20.00 less to pay for a bag, and an order number of his
// own. Whether it is emptied or its line goes, what is sold then is sold as if nobody had named it.
TEST_F(seed_counter, leaves_nothing_of_an_order_that_it_is_not_from) {
  const std::string wrong =
                        "open NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nexpect FX = CAD\n"
                        "expect TE = NET 45\n",
                    left = "expect FX empty\nexpect TE = NET 30\nexpect PR empty\n",
                    corn = "expect UP:1 = 241.0000\nexpect GT = 2,410.00\n";
  EXPECT_EQ(
      play("pass belongs to | Y\nopen KO\nenter OTTO\ngo FX\nenter CAD\ngo TE\nenter NET 45\ngo CP\n"
           "enter PO-7\ngo OQ:1\nenter 10 | CRN4210.4210-F\ngo UP:1\nenter 300\npress F10\n"
           "expect NA empty\npress F9\n" +
           wrong + "go KO:1\npress Delete Enter\n" + left + corn + "press F6\npass Abandon | Y\npress F9\n" +
           wrong + "click Sale\ngo QO:1\npress Ctrl+Delete\n" + left +
           "go QO:1\nenter 10 | CRN4210.4210-F\n" + corn),
      "");
}

// That was 15.10 a bushel, or 0.2517 a pound.
TEST_F(seed_counter, charges_the_price_that_was_typed_before_a_wrong_order) {
  const std::string wheat = "go OQ:1\nenter 100 | WHT88\n", filed = "press F10\nexpect NA empty\n",
                    typed = "enter LINDEN\ngo QO:1\nenter 10 | WHT88.W2\ngo UP:1\nenter 20\nclick Shipping\n";
  EXPECT_EQ(play("pass Abandon | Y\nopen KO\nenter LINDEN\n" + wheat + filed + "enter LINDEN\n" + wheat +
                 "go UM:1\nenter L\n" + filed + "press F9\nopen NV\n" + typed +
                 "go KO:1\nenter 26001\nexpect GT = 151.00\ngo KO:1\npress Delete Enter\n"
                 "expect GT = 200.00\npress F6\n" +
                 typed + "go KO:1\nenter 26002\ngo KO:1\npress Delete Enter\nexpect GT = 200.00\n"),
            "");
}

// 100 were ordered, and nobody had typed how many are sold.
TEST_F(seed_counter, leaves_the_quantity_of_a_wrong_order) {
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo OQ:1\nenter 100 | WHT88\npress F10\nexpect NA empty\npress F9\n"
                 "open NV\nenter LINDEN\ngo IN:1\nenter WHT88.W2\nclick Shipping\ngo KO:1\nenter 26001\n"
                 "expect GT = 1,510.00\ngo KO:1\npress Delete Enter\nexpect GT = 15.10\n"),
            "");
}

// The wheat above is from that order, and the alfalfa isn't.
TEST_F(seed_counter, leaves_a_line_as_typed_when_the_order_of_another_one_is_named_there_by_mistake) {
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo OQ:1\nenter 100 | WHT88 | 200 | ALF301\npress F10\n"
                 "expect NA empty\npress F9\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | WHT88.W2\n"
                 "click Shipping\ngo KO:1\nenter 26001\npress F10\nexpect NA empty\npress F2\n"
                 "expect @ = Select:\nclick Sale\ngo QO:2\nenter 50 | ALF301.A26\ngo UP:2\nenter 5\n"
                 "click Shipping\ngo KO:2\nenter 26001\ngo KO:2\npress Delete Enter\nexpect GT = 401.00\n"),
            "");
}

// 10 bushels at 20.00 and 5 at the list's 15.10, which is 18.00 by now. On the copy nobody has typed them.
TEST_F(seed_counter, leaves_a_copy_and_a_filed_invoice_as_agreed_when_an_order_is_named_there_by_mistake) {
  const std::string named_by_mistake =
      "click Shipping\ngo KO:1\nenter 26001\ngo KO:1\npress Delete Enter\ngo KO:2\nenter 26001\ngo KO:2\n"
      "press Delete Enter\nexpect GT = 275.50\n";
  EXPECT_EQ(play("pass Abandon | Y\nopen KO\nenter LINDEN\ngo OQ:1\nenter 100 | WHT88\npress F10\n"
                 "expect NA empty\npress F9\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | WHT88.W2\n"
                 "go UP:1\nenter 20\ngo QO:2\nenter 5 | WHT88.W2\npress F10\nexpect NA empty\npress F9\n"
                 "open INVENTORY\nenter WHT88\nclick Prices\ngo PRICE:2\nenter 18\npress F10\n"
                 "expect CODE empty\npress F9\nopen NV\nenter LINDEN\npress F2\nexpect @ = Select:\n" +
                 named_by_mistake + "press F6\npress F2\nexpect @ = Select:\npress Alt+F10\n" +
                 "message Copy\nanswer Y\n" + named_by_mistake),
            "");
}

// It costs 151.00 as ordered.
TEST_F(seed_counter, charges_what_the_order_says_when_an_amount_beside_it_was_a_mistake) {
  EXPECT_EQ(play("pass Abandon | Y\nopen KO\nenter LINDEN\ngo OQ:1\nenter 100 | WHT88\npress F10\n"
                 "expect NA empty\npress F9\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | WHT88.W2\n"
                 "go UP:1\nenter 20\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\ngo AM:1\n"
                 "enter 99\ngo AM:1\npress Delete Tab\nexpect GT = 151.00\n"),
            "");
}

TEST_F(seed_counter, leaves_a_filed_invoice_as_it_was_when_an_order_is_named_there_by_mistake) {
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo OQ:1\nenter 100 | WHT88\ngo TE\nenter NET 15\npress F10\n"
                 "expect NA empty\npress F9\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | WHT88.W2\n"
                 "go UP:1\nenter 20\npress F10\nexpect @ = Add:\npress F2\nexpect @ = Select:\n"
                 "click Shipping\ngo KO:1\nenter 26001\nexpect TE = NET 15\ngo KO:1\n"
                 "press Delete Enter\nexpect GT = 200.00\nexpect TE = NET 30\n"),
            "");
}

// A contract has the same corn twice, at two prices, and says nothing of lots.
TEST_F(seed_counter, ships_from_the_line_of_the_contract_that_it_names) {
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 100 | CRN4210 | 50 | CRN4210\n"
                 "go UP:2\nenter 230\npress F10\nexpect NA empty\npress F9\nopen NV\nenter LINDEN\n"
                 "click Shipping\ngo KO:1\nenter 26001\nclick Sale\ngo QO:1\npress Ctrl+Delete\n"
                 "enter 20 | CRN4210.4210-F\nexpect GT = 4,600.00\npress F10\nexpect NA empty\npress F9\n"
                 "open KO\ngo ON\nenter 26001\nexpect QO:1 = 100\nexpect QO:2 = 30\n"),
            "");
}

// The second order has 45 days, the first the customer's 30.
TEST_F(seed_counter, and_the_order_desk_keep_terms_that_were_typed_between_two_orders) {
  const std::string corn = "go OQ:1\nenter 10 | CRN4210.4210-F\npress F10\nexpect NA empty\n";
  const auto take_second_off = [](const std::string& from) {
    return "enter LINDEN\nclick Shipping\ngo " + from + ":1\nenter 26001\ngo TE\nenter NET 60\ngo " + from +
           ":2\nenter 26002\nexpect TE = NET 45\ngo " + from + ":2\npress Ctrl+Delete\nexpect TE = NET 60\n";
  };
  EXPECT_EQ(play("pass Abandon | Y\nopen KO\nenter LINDEN\n" + corn + "enter LINDEN\ngo TE\nenter NET 45\n" +
                 corn + take_second_off("CS") + "press F9\nopen NV\n" + take_second_off("KO")),
            "");
}

// 7 bags were shipped, whatever the right order has open. Without any order the day of the wrong one goes,
// too.
TEST_F(seed_counter, keeps_what_was_shipped_when_its_order_is_corrected) {
  const std::string order = "enter LINDEN\ngo OQ:1\nenter 30 | CRN4210.4210-F\n",
                    filed = "press F10\nexpect NA empty\n", named = "go KO:1\nenter ",
                    correct = "go NV\nenter 1001\nexpect @ = Select:\n";
  EXPECT_EQ(play("open KO\n" + order + filed + order + filed + "press F9\nopen NV\nenter LINDEN\n" +
                 "click Shipping\n" + named + "26001\ngo QO:1\nenter 7\n" + filed + correct + named +
                 "26002\nexpect QO:1 = 7\nexpect QS:1 = 7\n" + filed + correct + "go KO:1\npress Delete\n" +
                 "press Enter\n" + filed + correct + "expect KO:1 empty\nexpect OD empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_counter, ships_the_lot_of_the_right_order_when_a_filed_one_was_wrong) {
  const std::string order = "enter LINDEN\ngo OQ:1\nenter 12 | ALF301.",
                    filed = "press F10\nexpect NA empty\n", ship = "click Shipping\ngo KO:1\nenter ";
  EXPECT_EQ(
      play("open KO\n" + order + "A26\n" + filed + order + "A27\n" + filed +
           "press F9\nopen NV\nenter LINDEN\n" + ship + "26001\n" + filed +
           "go NV\nenter 1001\nexpect @ = Select:\n" + ship + "26002\nexpect IN:1 = ALF301.A27\n" + filed),
      "");
  EXPECT_EQ(company.check(), "");
}

// The wrong one, of soybeans, waits again.
TEST_F(seed_counter, ships_the_seed_of_the_right_order_when_a_filed_one_was_wrong) {
  const std::string filed = "press F10\nexpect NA empty\n", ship = "click Shipping\ngo KO:1\nenter ";
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo OQ:1\nenter 24 | SOY24.24-01\n" + filed +
                 "enter LINDEN\ngo OQ:1\nenter 12 | CRN4210.4210-F\n" + filed +
                 "press F9\nopen NV\nenter LINDEN\n" + ship + "26001\n" + filed +
                 "go NV\nenter 1001\nexpect @ = Select:\n" + ship + "26002\nexpect IN:1 = CRN4210.4210-F\n" +
                 "expect QS:1 = 12\nexpect IN:2 empty\n" + filed +
                 "press F9\nopen KO\ngo ON\nenter 26001\nexpect QO:1 = 24\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 100 pounds were ordered and filed on one line, but 40 of them have come from another lot.
TEST_F(seed_counter, names_its_order_on_a_line_that_is_added_to_a_filed_invoice) {
  const std::string filed = "press F10\nexpect NA empty\n";
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 100 | ALF301\n" + filed +
                 "press F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n"
                 "go IN:1\nenter ALF301.A26\n" +
                 filed +
                 "go NV\nenter 1001\nexpect @ = Select:\ngo QO:1\nenter 60\ngo QO:2\n"
                 "enter 40 | ALF301.A27\nclick Shipping\ngo KO:2\nenter 26001\nexpect KO:2 = 26001\n"
                 "expect QS:2 = 40\n" +
                 filed + "press F9\nopen KO\ngo ON\nenter 26001\nexpect QO:1 = 0\n"),
            "");
}

// An invoice stood on the wrong order. The day on which it went is its own, also when that order has got it
// from here.
TEST_F(seed_counter, keeps_its_order_until_another_has_something_and_its_ship_date_then) {
  const std::string order = "enter LINDEN\ngo OQ:1\nenter 30 | CRN4210.4210-F\n",
                    filed = "press F10\nexpect NA empty\n", named = "go KO:1\nenter 2600",
                    ship = "enter LINDEN\nclick Shipping\n" + named;
  EXPECT_EQ(play("open KO\n" + order + filed + order + filed + order + filed + "press F9\nopen NV\n" + ship +
                 "2\n" + filed + ship + "1\ngo SD\nenter 12302026\n" + filed +
                 "go NV\nenter 1002\nexpect @ = Select:\n" + named + "1\nexpect QS:1 = 30\n" + named +
                 "2\nmessage Nothing is open on this order\nanswer\nexpect KO:1 = 26001\n" + named +
                 "3\nexpect KO:1 = 26003\nexpect SD = 12302026\n"),
            "");
}

// 40 bags for 241.00 less 12.05 and 4.58, and 20 without discounts. 10 of a lot were typed before the order.
TEST_F(seed_counter, ships_what_was_typed_with_the_discounts_of_its_order) {
  const std::string order = "enter LINDEN\ngo OQ:1\nenter ", filed = "press F10\nexpect NA empty\n",
                    take = "go KO:1\nenter 2600", with_discounts = take + "1\nexpect GT = 2,243.71\n",
                    without = take + "2\nexpect GT = 2,410.00\n";
  EXPECT_EQ(
      company.play("open KO\n" + order +
                   "40 | CRN4210\nmessage Calculate a discount\nanswer Y\npress Enter Enter\n"
                   "expect GT = 8,974.84\n" +
                   filed + order + "20 | CRN4210\nmessage Calculate a discount\nanswer N\n" + filed +
                   "press F9\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\n"
                   "message Calculate a discount\nanswer N\nclick Shipping\n" +
                   with_discounts + without + with_discounts + "expect IN:1 = CRN4210.4210-F\n" + filed),
      "");
  EXPECT_EQ(company.check(), "");
}

// 40 flats and 30 rounds were ordered. Whoever types 10 rounds wants no flats.
TEST_F(seed_counter, takes_no_more_from_an_order_than_was_typed) {
  EXPECT_EQ(play("pass Calculate a discount | N\nopen KO\nenter LINDEN\ngo OQ:1\n"
                 "enter 40 | CRN4210.4210-F | 30 | CRN4210.4210-R\npress F10\nexpect NA empty\npress F9\n"
                 "open NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-R\nclick Shipping\ngo KO:1\n"
                 "enter 26001\nexpect IN:1 = CRN4210.4210-R\nexpect QS:1 = 10\nexpect IN:2 empty\n"),
            "");
}

// Of 100 pounds 120 were shipped. That comes back without a word, unless another invoice has shipped them
// meanwhile.
TEST_F(seed_counter, asks_before_an_order_is_shipped_twice) {
  const std::string ship = "enter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\n",
                    filed = "press F10\nexpect NA empty\n",
                    undo = "go NV\nenter 1001\nexpect @ = Select:\npress F8\nmessage or delete\nanswer ";
  EXPECT_EQ(
      play("pass greater than order\nopen KO\nenter LINDEN\ngo OQ:1\nenter 100 | ALF301.A26\n" + filed +
           "press F9\nopen NV\n" + ship + "go QO:1\nenter 120\n" + filed + undo + "V\nexpect @ = Add:\n" +
           undo + "U\nexpect @ = Add:\n" + undo + "V\nexpect @ = Add:\n" + ship + filed + undo +
           "U\nmessage Order 26001 waits for less than this invoice brings\nanswer N\n"
           "expect @ = Select:\npress F9\nopen KO\ngo ON\nenter 26001\nexpect QO:1 = 0\n"),
      "");
}

// 10 bags of corn were ordered and 12 shipped, but 3 of 10 of soybeans at 55.50. Then he wants 15 of corn.
TEST_F(seed_counter, credits_nothing_when_more_was_shipped_than_ordered) {
  const std::string order = "open KO\ngo ON\nenter 26001\nexpect @ = Select:\n";
  EXPECT_EQ(
      play("open KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 10 | CRN4210 | 10 | SOY24\npress F10\n"
           "expect NA empty\npress F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nclick "
           "Sale\n"
           "go IN:1\nenter CRN4210.4210-F\ngo QS:1\nenter 12\ngo IN:2\nenter SOY24.24-01\ngo QS:2\nenter 3\n"
           "press F10\nmessage greater than order\nanswer\nexpect NA empty\nenter LINDEN\nclick Shipping\n"
           "go KO:1\nenter 26001\nexpect QS:1 = 7\nexpect GT = 388.50\npress F6\npress F9\n" +
           order + "expect GT = 388.50\ngo OQ:1\nenter 5\npress F10\nexpect NA empty\npress F9\n" + order +
           "go OQ:1\nenter 15\nexpect QO:1 = 3\n"),
      "");
}

// 40 bags were ordered for 268.00. With 20 more they cost 255.00, and without them what was agreed; the 60 of
// the other order never cost more than its 255.00.
TEST_F(seed_counter, goes_back_to_the_price_of_the_order) {
  const std::string
      order = "pass Prebuy\npass Calculate a discount | N\nopen KO\nenter RUSK\ngo OQ:1\n",
      filed = "press F10\nexpect NA empty\n",
      invoice = "press F6\npass Abandon | Y\nenter RUSK\nclick Shipping\ngo KO:1\n";
  EXPECT_EQ(
      play(order + "enter 40 | CRN4210.4210-F\n" + filed +
           "enter RUSK\ngo OQ:1\nenter 60 | CRN4210.4210-F\n" + filed + "press F9\nopen NV\n" + invoice +
           "enter 26001\nclick Sale\ngo QO:2\n"
           "enter 20 | CRN4210.4210-R\nexpect UP:1 = 255.0000\ngo QO:2\nenter 2\nexpect UP:1 = 268.0000\n"
           "go QO:2\nenter 20\nexpect GT = 15,300.00\npress Ctrl+Delete\nexpect GT = 10,720.00\n" +
           invoice +
           "enter 26002\nclick Sale\ngo QS:1\nenter 10\ngo QO:2\nenter 50 | CRN4210.4210-R\n"
           "expect UP:2 = 255.0000\ngo QO:2\npress Ctrl+Delete\nexpect GT = 2,550.00\n"),
      "");
}

// The wrong order has other corn, and both count bags.
TEST_F(seed_counter, ships_what_was_typed_when_its_order_was_mistyped) {
  const std::string filed = "press F10\nexpect NA empty\n";
  EXPECT_EQ(
      play("pass Prebuy\npass Calculate a discount | N\nopen KO\nenter LINDEN\ngo OQ:1\n"
           "enter 40 | CRN4210.4210-F\ngo OQ:2\nenter 40 | CRN4210.4210-R\n" +
           filed + "enter LINDEN\ngo OQ:1\nenter 40 | CRN4210.4210-F\n" + filed +
           "press F9\nopen NV\nenter LINDEN\ngo QO:1\nenter 8 | CRN4210.4210-R\nclick Shipping\ngo KO:1\n"
           "enter 26001\ngo UM:1\nenter L\ngo KO:1\nenter 26002\ngo KO:1\nenter 26001\n"
           "expect IN:1 = CRN4210.4210-R\nexpect UM:1 = L\nexpect QO:1 = 8\n"),
      "");
}

// 10 bags of 25 pounds at 100.00, agreed though the list has 86.25. Another variety brought its own bags, and
// its price.
TEST_F(seed_counter, charges_what_was_ordered_though_the_variety_was_mistyped) {
  EXPECT_EQ(
      play(
          "pass Prebuy\npass Calculate a discount | N\nopen KO\nenter RUSK\ngo OQ:1\nenter "
          "10 | ALF301\ngo UM:1\nenter U\ngo PA:1\nenter 25LB BAG\n"
          "go UP:1\nenter 100.00\npress F10\nexpect NA empty\npress F9\nopen NV\nenter RUSK\nclick Shipping\n"
          "go KO:1\nenter 26001\nexpect GT = 1,000.00\ngo IN:1\nenter CLV12.C3\ngo IN:1\n"
          "enter ALF301.A26\nexpect UM:1 = U\nexpect PK:1 = 25LB BAG\nexpect GT = 1,000.00\n"
          "go QS:1\nenter 4\ngo IN:1\nenter CLV12.C3\ngo IN:1\nenter ALF301.A26\nexpect GT = 400.00\n"),
      "");
}

// Linden isn't taxed, Otto is: but for the alfalfa, as was typed on the order.
TEST_F(seed_counter, taxes_what_was_ordered_as_was_typed_for_a_wrong_customer) {
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo OQ:1\nenter 10 | ALF301.A26 | 10 | CLV12.C3\ngo TX:1\nenter N\n"
                 "press F10\nexpect NA empty\npress F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\n"
                 "enter 26001\nclick Sale\npress F10\nexpect NA empty\npress F2\ngo NA\nenter OTTO\n"
                 "expect TA:1 = N\nexpect TA:2 = Y\n"),
            "");
}

// Bromegrass stands on the order, too, at 20.50 and untaxed: clover was meant. Some of it has come back.
TEST_F(seed_counter, charges_what_was_ordered_when_the_order_has_the_wrong_variety) {
  const std::string clover =
      "press F2\ngo IN:1\nenter CLV12.C3\nexpect UP:1 = 20.5000\nexpect TA:1 = N\nexpect PK:1 = 25LB BAG\n"
      "expect DE:1 = As agreed\n";
  EXPECT_EQ(play("open KO\nenter OTTO\ngo OQ:1\nenter 10 | BRM40.B7\ngo UP:1\nenter 20.50\ngo TX:1\nenter "
                 "N\ngo PA:1\nenter 25LB BAG\n"
                 "go DE:1\npress Home Shift+End\nenter As agreed\npress F10\nexpect NA empty\npress F9\n"
                 "open NV\nenter OTTO\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\npress F10\n"
                 "expect NA empty\n" +
                 clover +
                 "press F9\nmessage Abandon\nanswer Y\nopen ARMEMO\nenter OTTO\nclick Details\n"
                 "go TO\nenter 1001\nclick Sale\ngo QO:1\nenter -1 | BRM40.B7\npress F10\nexpect NA empty\n"
                 "press F9\nopen NV\n" +
                 clover),
            "");
}

// Nora has sold it, to two places of which Walt has one. Only the first line is for somebody else, and both
// go to the account that was typed on that.
TEST_F(seed_counter, keeps_what_was_agreed_when_ship_to_lot_and_quantity_are_put_right) {
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo SA\nenter NORA\ngo ST\nenter HOLM\ngo OQ:1\n"
                 "enter 10 | CRN4210.4210-R\ngo LG:1\nenter 4020\ngo OQ:2\nenter 5 | CRN4210.4210-R\n"
                 "click Shipping\ngo LOC:1\nenter WH2\ngo EU:1\nenter OTTO\npress F10\nexpect NA empty\n"
                 "press F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n"
                 "press F10\nexpect NA empty\npress F2\n"
                 "go ST\nenter OTTO\nexpect SA = NORA\ngo QO:2\nenter 6\ngo IN:1\nenter CRN4210.4210-F\n"
                 "go IN:2\nenter SOY24.24-01\nexpect LG:1 = 4020\nexpect LG:2 = 4020\nclick Shipping\n"
                 "expect LOC:1 = WH2\nexpect EU:2 empty\n"),
            "");
}

// Linden isn't taxed, but wanted these soybeans to be. The order was put right before it was shipped.
TEST_F(seed_counter, taxes_what_was_quoted_as_was_typed_on_the_quotation) {
  EXPECT_EQ(play("open QUOTE\nenter LINDEN\ngo OQ:1\nenter 10 | SOY24.24-01\ngo TX:1\nenter Y\npress F10\n"
                 "expect NA empty\npress F9\nopen KO\nclick Shipping\ngo CS:1\nenter Q401\nclick Order\n"
                 "press F10\nexpect NA empty\npress F2\ngo OQ:1\nenter 12\npress F10\n"
                 "message greater than contract\nanswer\nexpect NA empty\n"
                 "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\nexpect TA:1 = Y\n"),
            "");
}

TEST_F(seed_counter, asks_before_an_order_leaves_out_what_has_no_variety) {
  EXPECT_EQ(
      play("pass Prebuy\nopen KO\nenter RUSK\ngo OQ:1\nenter 10 | ALF301.A26\ngo OQ:2\nenter 20\npress F10\n"
           "message File the order without it\nanswer N\nexpect OQ:2 = 20\npress F10\n"
           "message File the order without it\nanswer Y\nexpect NA empty\ngo ON\nenter 26001\n"
           "expect OQ:2 empty\n"),
      "");
}

}
