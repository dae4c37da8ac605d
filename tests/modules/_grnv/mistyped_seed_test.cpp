// What stays of a seed line when its variety, lot or customer is put right, on a sample company.
#include "seed_counter.h"

namespace {

// Clover is 2.85, and alfalfa 3.48.
TEST_F(seed_counter, charges_the_usual_price_when_one_was_typed_for_mistyped_seed_and_emptied) {
  EXPECT_EQ(play("pass below cost\nopen NV\nenter LINDEN\ngo QO:1\nenter 2 | CLV12.C3\ngo IN:1\n"
                 "enter ALF301.A26\ngo UP:1\nenter 3\ngo UP:1\npress Delete Tab\nexpect GT = 6.96\n"
                 "go IN:1\nenter CLV12.C3\nexpect GT = 5.70\n"),
            "");
}

// One lot of wheat is kept in pounds, the others in bushels. Ten bushels for 151.00 were 10 pounds for 2.52,
// before the invoice was filed and after.
TEST_F(seed_counter, asks_whether_the_unit_of_a_mistyped_lot_goes_with_it) {
  const std::string asked = "message Is this line in ", by_bushel = "expect UM:1 = B\nexpect AM:1 = 151.00\n",
                    right = "go IN:1\nenter WHT88.W2\n" + asked + "Bushels\nanswer Y\n" + by_bushel,
                    wrong = "go IN:1\nenter WHT88.W4\n" + asked + "Lbs\nanswer ";
  EXPECT_EQ(play("open LOT\nenter W4 | WHT88\ngo UNIT\nenter L\npress F10\n"
                 "expect @ = Filed. Add:\npress F9\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | WHT88.W4\n" +
                 right + wrong + "Y\nexpect AM:1 = 2.52\npress F10\nexpect NA empty\n" +
                 "go NV\nenter 1001\nexpect @ = Select:\n" + right + wrong + "N\n" + by_bushel),
            "");
}

// 20 bags at 105.00 stood there as pounds, and then cost 5,250.00 each. What was agreed for a bag is 2.10 a
// pound.
TEST_F(seed_counter, leaves_a_price_alone_that_was_told_before_its_unit_was_put_right) {
  struct document {
    const char *begun, *unit, *price;
  };
  for (const auto& [begun, unit, price] :
       {document{"NV\nenter LINDEN\ngo QO:1\nenter 20 | ALF301.A26\n", "UM:1", "UP:1"},
        document{"VB\nenter BASIN | X-1 | 20 | ALF301.A26\n", "UM:1", "UP:1"},
        document{"BQ\nenter BASIN | 20 | ALF301.A26\n", "UM:1", "UC:1"},
        document{"BLEND\ngo IF:1\nenter ALF301.A26 | 20\n", "U1:1", "UF:1"},
        document{"PROCESS\nenter 6\ngo IT:1\nenter ALF301.A26 | 20\n", "U2:1", "AT:1"}}) {
    const auto go = [](const char* cell) { return "go " + std::string(cell) + "\nenter "; };
    const std::string costs = "expect " + std::string(price) + " = ";
    EXPECT_EQ(play("pass below cost\nopen " + (begun + go(price)) + "105\n" + go(unit) + "U\n" + costs +
                   "105.0000\n" + go(unit) + "L\n" + costs + "2.1000\n"),
              "");
  }
}

// Rusk may have 45 bags. It was only told where the variety came last. What Otto was billed by mistake is
// none of his.
TEST_F(seed_counter, tells_of_an_allocation_when_a_quantity_is_corrected) {
  EXPECT_EQ(
      play("pass Prebuy\npass a discount | N\nopen NV\nenter RUSK\ngo QO:1\nenter 5 | CRN5518.5518-F\n"
           "go QO:1\nenter 46\nmessage Quantity shipped will exceed allocation\nanswer\n"
           "go QO:1\nenter 45\nexpect QO:1 = 45\n"
           "go NA\nenter OTTO\npress F11\nexpect @ = Select:\ngo NA\nenter RUSK\ngo QO:1\nenter 46\n"
           "message Quantity shipped will exceed allocation\nanswer\ngo QO:1\nenter 45\nexpect QO:1 = 45"),
      "");
}

TEST_F(seed_counter, has_the_same_quantity_again_when_pure_live_seed_was_a_mistake) {
  const std::string bags = "enter LINDEN\ngo QO:1\nenter 29 | CRN4210.4210-F\n",
                    mark = "click Seed\ngo PL:1\n", filed = "press F10\nexpect NA empty\n",
                    found = "go NV\nenter 1001\nexpect @ = Select:\n";
  EXPECT_EQ(play("open NV\n" + bags + filed + found + mark + filed + found + mark +
                 "expect PL:1 empty\nclick Sale\nexpect QO:1 = 29\nexpect QS:1 = 29\n"),
            "");
}

// A lot's new test came by telephone: half of it is alive. So 100 pounds of that are 200 at 8.60.
TEST_F(seed_counter, takes_live_seed_out_of_its_lot_at_the_cost_of_what_it_weighs) {
  EXPECT_EQ(
      play("open NV\nenter LINDEN\ngo IN:1\nenter BIGBLUE.N2\nclick Seed\ngo PL:1\nclick Sale\ngo QO:1\n"
           "enter 100\nclick Seed\ngo PS:1\nenter 50\nclick Costs\nexpect UC:1 = 17.2000\npress F10\n"
           "expect NA empty\npress F9\nopen LOT\nenter BIGBLUE.N2\nexpect COST = 8.6000\nexpect ONHAND = "
           "700.0000\n"
           "open ARMEMO\nenter LINDEN\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo IN:1\n"
           "enter BIGBLUE.N2\nclick Seed\ngo PL:1\nclick Sale\ngo QO:1\nenter -100\npress F10\n"
           "expect NA empty\npress F9\nopen LOT\nenter BIGBLUE.N2\nexpect ONHAND = 900.0000\n"),
      "");
}

TEST_F(seed_counter, weighs_pure_live_seed_anew_when_its_share_is_corrected) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 90 | ALF301.A26\nclick Seed\ngo PL:1\ngo PS:1\n"
                 "enter 90\nexpect QO:1 = 83.277\nexpect TP = 92.53\ngo PS:1\nenter 900\npress F10\n"
                 "message No more than 100 % can be alive\nanswer\nexpect at PS:1\n"),
            "");
}

// It has told a price, of which the right quantity has made another amount. Filed, that still isn't a price
// of the clerk's own.
TEST_F(seed_counter, costs_what_the_list_says_when_a_mistyped_amount_is_emptied_after_filing) {
  const auto charged = [](const char* screen, const std::string& quantity, const char* seed) {
    return std::string("open ") + screen + "\nenter LINDEN\ngo " + quantity +
           ":1\nenter 300\ngo IN:1\nenter " + seed + "\ngo AM:1\nenter 444.00\ngo " + quantity +
           ":1\nenter 200\nexpect AM:1 = 296.00\npress F10\nexpect @ = Add:\npress F2\nexpect @ = Select:\n" +
           "go AM:1\npress Ctrl+A Delete Tab\nexpect AM:1 = 696.00\npress F6\npress F9\n";
  };
  EXPECT_EQ(play("pass Abandon | Y\npass below cost\n" + charged("NV", "QO", "ALF301.A26") +
                 charged("KO", "OQ", "ALF301")),
            "");
}

// The order calls its soybeans otherwise.
TEST_F(seed_counter, calls_no_alfalfa_soybeans_when_the_variety_is_put_right) {
  const std::string filed = "press F10\nexpect NA empty\n", soybeans = "SOY24.24-01\n";
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo OQ:1\nenter 10 | " + soybeans + "go DE:1\nenter As agreed\n" +
                 filed + "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\ngo IN:1\n" +
                 "press End Shift+Home\nenter " + soybeans + filed +
                 "go NV\nenter 1001\ngo IN:1\nenter ALF301.A27\n" +
                 "expect DE:1 = FORAGE ALFALFA, 301, winter hardy\n"),
            "");
}

// Mistyped and put right, the rye costs again what was agreed, and so does the mix, whose head and then a
// component were mistyped, with the value added tax that was typed. On the filed invoice, too.
TEST_F(seed_counter, charges_what_was_agreed_when_a_variety_is_put_right) {
  const std::string corrected =
      "go IN:1\nenter CLV12.C3\ngo IN:1\nenter RYE7.R9\ngo IN:3\nenter CLV12.C3\ngo IN:3\nenter PASTMIX\n"
      "go IN:5\nenter BRM40.B7\ngo IN:5\nenter CLV12.C3\n"
      "expect AM:1 = 500.00\nexpect AM:3 = 4,500.00\nexpect TM = 450.10\nexpect GT = 5,450.10\n";
  EXPECT_EQ(
      play("pass below cost\nopen NV\nenter LINDEN\ngo QO:1\nenter 100 | RYE7.R9\ngo UP:1\nenter 5\ngo "
           "IN:3\nenter PASTMIX\n"
           "go QO:4\nenter 300 | ALF301.A26 | 200 | CLV12.C3\ngo UP:3\nenter 9\nclick Fees\ngo VT:3\n"
           "enter 450.10\nclick Sale\n" +
           corrected + "press F10\nexpect NA empty\ngo NV\nenter 1001\nexpect @ = Select:\n" + corrected),
      "");
}

// 42 pounds of corn at 12.07 stood there as alfalfa, also on the filed document. They cost 199.91 by the
// list.
TEST_F(seed_counter, charges_what_was_typed_when_another_variety_was_meant) {
  for (const auto& [screen, quantity, number] :
       {std::array{"NV", "go QO:1\n", "go NV\nenter 1001\n"}, {"KO", "go OQ:1\n", "go ON\nenter 26001\n"}}) {
    const std::string typed = std::string("enter LINDEN\n") + quantity +
                              "enter 42 | ALF301.A26\ngo UM:1\nenter L\ngo UP:1\nenter 12.07\n",
                      put_right = "go IN:1\nenter CRN4210.4210-F\nexpect GT = 506.94\n",
                      filed = "press F10\nexpect NA empty\n";
    EXPECT_EQ(play(std::string("pass Prebuy\nopen ") + screen + "\n" + typed + filed + number +
                   "expect @ = Select:\n" + put_right + filed + typed + put_right),
              "");
  }
}

// Both lines were mistyped, and so was the customer, who is put right first. The order, too.
TEST_F(seed_counter, charges_what_was_agreed_when_several_mistakes_are_put_right) {
  const std::string corrected =
      "go IN:1\nenter CLV12.C3\ngo IN:2\nenter RYE7.R9\ngo NA\nenter LINDEN\n"
      "go IN:1\nenter RYE7.R9\ngo IN:2\nenter CLV12.C3\nexpect AM:1 = 500.00\nexpect AM:2 = 280.00\n";
  for (const std::string start : {"open NV\nenter RUSK\ngo QO:1\n", "open KO\nenter RUSK\ngo OQ:1\n"})
    EXPECT_EQ(
        play("pass below cost\npass Prebuy\n" + start +
             "enter 100 | RYE7.R9 | 40 | CLV12.C3\ngo UP:1\nenter 5\n" + "go UP:2\nenter 7\n" + corrected),
        "");
}

// Lines are copied, inserted and deleted before the corn is put right, and so is a copy of it.
TEST_F(seed_counter, charges_what_was_agreed_though_lines_move_before_the_variety_is_put_right) {
  for (const std::string screen : {"NV", "KO"}) {
    const std::string quantity = screen == "NV" ? "go QO:" : "go OQ:";
    EXPECT_EQ(play("pass below cost\npass Prebuy\npass Calculate a discount | N\nopen " +
                   screen + "\nenter LINDEN\n" + quantity +
                   "1\nenter 3 | RYE7.R9 | 2 | CRN4210.4210-F\ngo UP:2\nenter 213.33\ngo IN:2\n"
                   "enter CLV12.C3\n" +
                   quantity + "2\npress Ctrl+G\n" + quantity + "2\npress Ctrl+B\n" + quantity +
                   "1\npress Ctrl+Delete\n" + quantity +
                   "1\npress Ctrl+Delete\ngo IN:1\nenter CRN4210.4210-F\ngo IN:2\nenter CRN4210.4210-F\n"
                   "expect UP:1 = 213.3300\nexpect UP:2 = 213.3300\nexpect GT = 853.32\n"),
              "");
  }
}

// 38.50 was agreed with Linden, who usually pays 35.00. Rusk, typed by mistake, always pays 38.50.
TEST_F(seed_counter, charges_the_agreed_trait_fee_when_the_customer_is_put_right) {
  EXPECT_EQ(play("pass Prebuy\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\n"
                 "click Fees\ngo TFP:1\nenter 38.50\nclick Sale\ngo NA\nenter RUSK\ngo NA\nenter LINDEN\n"
                 "expect TFP:1 = 38.5000\ngo NA\nenter RUSK\ngo IN:1\nenter ALF301.A26\ngo NA\nenter LINDEN\n"
                 "go IN:1\nenter CRN4210.4210-F\nexpect TFP:1 = 38.5000\n"),
            "");
}

// What was typed last holds, though it was typed while the corn and the alfalfa were wrong: two bags at 40.72
// without the discount, and 150 pounds of the mix at 35.69.
TEST_F(seed_counter, charges_what_was_typed_before_a_variety_is_put_right) {
  for (const auto& [screen, quantity, discount, lines] :
       {std::array{"NV", "QO", "DS", "Sale"}, {"KO", "OQ", "DI", "Order"}})
    EXPECT_EQ(play(std::string("pass ORGANIC\npass Prebuy\npass below cost\n") +
                   "pass Calculate a discount | N\nopen " + screen + "\nenter LINDEN\ngo " + quantity +
                   ":1\nenter 2 | CRN4210.4210-F\ngo UP:1\nenter 16.89\nclick Fees\ngo " + discount +
                   ":1\nenter 7.5\nclick " + lines + "\ngo IN:1\nenter CLV12.C3\ngo UP:1\nenter 40.72\n" +
                   "click Fees\ngo " + discount + ":1\npress Home Shift+End Delete Enter\nclick " + lines +
                   "\ngo IN:1\nenter CRN4210.4210-F\nexpect AM:1 = 81.44\ngo IN:2\nenter PASTMIX\ngo " +
                   quantity + ":3\nenter 100 | CLV12.C3 | 50 | ALF301.A26\ngo UP:2\nenter 9.99\ngo IN:4\n" +
                   "enter BRM40.B7\ngo UP:2\nenter 35.69\ngo IN:4\nenter ALF301.A26\n" +
                   "expect AM:2 = 5,353.50\nexpect GT = 5,434.94\n"),
              "");
}

// Bromegrass has no trait, so its fee isn't posted: 3.00 a bag for whoever has typed that.
TEST_F(seed_counter, keeps_a_fee_that_was_typed_when_filed_seed_is_put_right) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    correct = "go NV\nenter 1001\nexpect @ = Select:\n";
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 50 | BRM40.B7 | 0 | BRM40.B7\nclick Fees\n"
                 "go TFP:1\nenter 3.00\ngo TFP:2\nenter 3.00\n" +
                 filed + correct + "expect TFP:2 = 3.0000\ngo IN:1\nenter CRN4210.4210-R\n" + filed +
                 correct + "expect TFP:1 = 3.0000\n"),
            "");
}

// The wrong order says the same, or comes before what he types.
TEST_F(seed_counter, leaves_what_the_clerk_typed_whatever_order_was_the_wrong_one) {
  const std::string corn = "go OQ:1\nenter 10 | CRN4210.4210-F\npress F10\nexpect NA empty\n",
                    wrong = "click Shipping\ngo KO:1\nenter 26001\n",
                    typed = "go TE\nenter NET 45\ngo SA\nenter RUSK\n",
                    stays = "expect TE = NET 45\nexpect SA = RUSK\n";
  EXPECT_EQ(play("pass Abandon | Y\nopen KO\nenter LINDEN\n" + typed + corn + "enter LINDEN\n" + corn +
                 "press F9\nopen NV\nenter LINDEN\n" + typed + wrong + "go KO:1\npress Delete Enter\n" +
                 stays + "press F6\nenter LINDEN\n" + wrong + "click Sale\n" + typed +
                 "click Shipping\ngo KO:1\nenter 26002\n" + stays),
            "");
}

// The coated lot has a price of its own. One that was typed stays.
TEST_F(seed_counter, charges_for_the_right_lot) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 7 | ALF301.A26\nexpect UP:1 = 3.4800\ngo IN:1\n"
                 "enter ALF301.A27\nexpect AM:1 = 22.12\ngo UP:1\nenter 3.30\ngo IN:1\nenter ALF301.A26\n"
                 "expect AM:1 = 23.10\n"),
            "");
}

// Corn is sold in bags, too: those that were typed were 10 pounds of alfalfa for 34.50.
TEST_F(seed_counter, sells_bags_when_their_variety_was_mistyped) {
  EXPECT_EQ(
      play("pass Prebuy\npass Calculate a discount | N\nopen KO\nenter RUSK\ngo "
           "OQ:1\nenter 10\n"
           "go UM:1\nenter U\ngo IN:1\nenter CRN4210.4210-F\ngo IN:1\nenter ALF301.A26\nexpect UM:1 = U\n"
           "expect GT = 1,725.00\ngo OQ:2\nenter 5 | CRN4210.4210-F\ngo IN:2\nenter ALF301.A26\n"
           "expect UM:2 = L\n"),
      "");
}

// 19 pounds of corn were filed as alfalfa: as corn they became bags, for 4,579.00.
TEST_F(seed_counter, sells_pounds_when_a_filed_variety_was_mistyped) {
  EXPECT_EQ(
      play("pass Prebuy\npass altered this record | Y\npass Calculate a discount | N\nopen NV\nenter LINDEN\n"
           "go QO:1\nenter 19 | ALF301.A26\ngo UM:1\nenter L\npress F10\nexpect NA empty\ngo NV\nenter "
           "1001\ngo IN:1\nenter CRN4210.4210-F\nexpect UM:1 = L\nexpect GT = 90.44\n"),
      "");
}

// Of 100 pounds of bluestem 56 are pure live seed, of indiangrass 74.8. 50 that were typed as such stay 50.
TEST_F(seed_counter, keeps_what_was_typed_as_pure_live_seed_when_the_variety_is_put_right) {
  const std::string wrong = "press F6\nenter LINDEN\ngo QO:1\nenter 100 | BIGBLUE.N1\nclick Seed\ngo PL:1\n",
                    right = "go IN:1\nenter INDIAN.G1\n";
  EXPECT_EQ(play("pass Abandon | Y\nopen NV\n" + wrong + "expect QO:1 = 56\n" + right +
                 "expect QO:1 = 74.8\nexpect GT = 1,225.00\n" + wrong + "go QO:1\nenter 50\n" + right +
                 "expect QO:1 = 50\nexpect GT = 818.85\n" +
                 // The right one stood there first: 100 pounds for 1,225.00
                 "press F6\nenter LINDEN\ngo QO:1\nenter 100 | INDIAN.G1\ngo IN:1\nenter BIGBLUE.N1\n"
                 "click Seed\ngo PL:1\n" +
                 right + "expect QO:1 = 74.8\nexpect GT = 1,225.00\n"),
            "");
}

// They were for a pound as it is, of which 0.748 are pure live seed.
TEST_F(seed_counter, keeps_a_price_and_cost_that_were_typed_before_wrong_seed_was_marked_as_pure) {
  for (const auto& [screen, quantity] : {std::pair{"NV", "QO"}, {"KO", "OQ"}})
    EXPECT_EQ(play(std::string("open ") + screen + "\nenter LINDEN\ngo " + quantity +
                   ":1\nenter 10 | BIGBLUE.N1\ngo UP:1\nenter 20\nclick Seed\ngo PL:1\ngo IN:1\n"
                   "enter INDIAN.G1\nexpect UP:1 = 26.7380\nexpect GT = 200.00\n"),
              "");
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | BIGBLUE.N1\nclick Costs\ngo UC:1\nenter 9\n"
                 "click Seed\ngo PL:1\ngo IN:1\nenter INDIAN.G1\nclick Costs\nexpect UC:1 = 12.0321\n"),
            "");
}

// A25 lies there loose, A26 in bags. Two of those are two bags, also out of A25.
TEST_F(seed_counter, takes_the_right_lot_out_of_its_own_packages) {
  EXPECT_EQ(play("pass begin with a size\nopen NV\nenter LINDEN\ngo QO:1\nenter 50 | ALF301.A25\ngo IN:1\n"
                 "enter ALF301.A26\nexpect PK:1 = 50LB BAG\ngo QO:2\nenter 2 | ALF301.A25\ngo UM:2\nenter U\n"
                 "go IN:2\nenter ALF301.A26\nexpect AM:2 = 348.00\ngo IN:2\nenter ALF301.A25\nexpect AM:2 = "
                 "348.00\n"),
            "");
}

// 92 % of its seed grows.
TEST_F(seed_counter, states_what_was_tested_of_the_right_lot) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 100 | ALF301.A26\nclick Seed\ngo GE:1\nenter 91\n"
                 "go IN:1\nenter ALF301.A27\nexpect GE:1 = 92.00\n"),
            "");
}

TEST_F(seed_counter, keeps_the_cost_account_of_a_copied_invoice_when_its_customer_is_put_right) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\nclick Costs\ngo HC:1\n"
                 "enter 5400\npress Alt+F10\nmessage Copy\nanswer Y\ngo NA\nenter OTTO\n"
                 "expect HC:1 = 5400\n"),
            "");
}

const std::string filed = "press F10\nexpect NA empty\ngo NV\nenter 1001\nexpect @ = Select:\n";

// The other corn has a fee of 42.00, and a pound of alfalfa costs 3.48.
TEST_F(seed_counter, keeps_all_that_was_typed_when_a_filed_variety_was_wrong) {
  const std::string invoice = "pass Abandon | Y\npress F6\nenter LINDEN\ngo QO:1\nenter 10 | ",
                    put_right = "go IN:1\nenter CRN4210.4210-F\n";
  EXPECT_EQ(
      play("open NV\n" + invoice + "ALF301.A26\ngo UP:1\nenter 200\n" + put_right + "expect GT = 2,000.00\n" +
           invoice + "SOY24.24-01\nclick Fees\ngo VT:1\nenter 62.50\nclick Sale\n" + put_right +
           "expect TM = 62.50\n" + invoice +
           "CRN5518.5518-F\nclick Fees\ngo TFP:1\nenter 30\ngo VR:1\nenter 7\nclick Costs\ngo UC:1\n"
           "enter 100\nclick Shipping\ngo LOC:1\nenter WH2\nclick Sale\n" +
           filed + put_right +
           "expect TFP:1 = 30.0000\nexpect UC:1 = 100.0000\nexpect LOC:1 = WH2\n"
           "expect GT = 2,578.70\n"),
      "");
}

// The corn that Linden buys is under VALLEY.
TEST_F(seed_counter, keeps_the_agreement_that_was_typed_for_the_wrong_variety) {
  for (const auto& [screen, quantity, lines] : {std::array{"NV", "QO", "Sale"}, {"KO", "OQ", "Order"}})
    EXPECT_EQ(play(std::string("open ") + screen + "\nenter LINDEN\ngo " + quantity +
                   ":1\nenter 10 | CRN5518.5518-F\nclick Fees\ngo ZO:1\nenter PLAINS\nclick " + lines +
                   "\ngo IN:1\nenter CRN4210.4210-F\nexpect ZO:1 = PLAINS\n"),
              "");
}

// 241.00 is what Linden pays anyway. Rusk pays 268.00, and Otto the tax of his town.
TEST_F(seed_counter, keeps_all_that_was_typed_when_the_customer_was_wrong) {
  EXPECT_EQ(play("pass Prebuy\npass Consider\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\n"
                 "go UP:1\nenter 241\ngo NA\nenter RUSK\nexpect GT = 2,410.00\ngo NA\nenter LINDEN\n"
                 "go XR\nenter 4.25\ngo SA\nenter NORA\nclick Details\ngo DU\nenter 03152027\n" +
                 filed + "go NA\nenter OTTO\nexpect DU = 03152027\nexpect SA = NORA\nexpect TM = 102.43\n"),
            "");
}

// 10 bags of corn weigh as much as 9.581 that are nothing but live seed.
TEST_F(seed_counter, sells_pure_live_seed_that_was_mistyped_as_freight) {
  for (const auto& [screen, quantity] : {std::pair{"NV", "QO"}, {"KO", "OQ"}})
    EXPECT_EQ(play(std::string("open ") + screen + "\nenter LINDEN\ngo " + quantity +
                   ":1\nenter 10 | FRT\nclick Seed\ngo PL:1\ngo IN:1\nenter CRN4210.4210-F\nexpect " +
                   quantity + ":1 = 9.581\nexpect GT = 2,410.00\n"),
              "");
}

TEST_F(seed_counter, tells_of_an_allocation_when_the_customer_is_corrected) {
  for (const auto& [screen, quantity, message] :
       {std::array{"NV", "QO", "Quantity shipped"}, {"KO", "OQ", "Quantity ordered"}})
    EXPECT_EQ(play(std::string("pass Prebuy\nopen ") + screen + "\nenter OTTO\ngo " + quantity +
                   ":1\nenter 46 | CRN5518.5518-F\ngo NA\nenter RUSK\nmessage " + message +
                   " will exceed allocation\nanswer\n"),
              "");
}

// The bags and the package were those of the corn that stood there first.
TEST_F(seed_counter, leaves_nothing_of_wrong_seed_when_another_mistake_follows) {
  const std::string wrong =
      "press F6\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\ngo IN:1\nenter XYZZY\n"
      "go IN:1\nenter ";
  EXPECT_EQ(play("pass Abandon | Y\npass not found\nopen NV\n" + wrong + "SOY24.24-01\nexpect GT = 555.00\n" +
                 wrong + "ALF301.A26\nexpect GT = 34.80\n"),
            "");
}

}
