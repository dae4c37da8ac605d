// Mixes on seed invoices, on a sample company.
#include "rightskit/rightskit.h"
#include "seed_counter.h"

namespace {

// Whatever a clerk does to the lines of a mix, each pound is charged once: 100 pounds of alfalfa are 348.00,
// 50 of clover 142.50, 10 of switchgrass 97.50.
TEST_F(seed_counter, charges_the_components_of_a_mix_once) {
  EXPECT_EQ(play(R"(open NV
enter OTTO
go IN:1
enter PASTMIX
go QO:2
enter 100 | ALF301.A26 | 50 | CLV12.C3 | 10 | SWG5.S1
expect AM:1 = 588.00
go QO:3
press Ctrl+G
go PR
expect AM:1 = 730.50
expect SU = 730.50
go QO:3
press Ctrl+B
go DE:3
enter Sown in two passes
expect AM:1 = 348.00
expect SU = 730.50
go QO:3
press Ctrl+Del
go PR
expect AM:1 = 730.50
expect AM:4 empty
go QO:1
press Ctrl+Del
go PR
expect AM:1 = 348.00
expect SU = 730.50
press F10
expect NA empty)"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 6,001 pounds of alfalfa and 4,003 of brome cost what they do together, to the cent, also when the currency
// is chosen last or the mix is typed once more.
TEST_F(seed_counter, charges_for_a_mix_what_its_components_cost_in_another_currency) {
  const std::string mix = "go IN:1\nenter PASTMIX\ngo QO:2\nenter 6001 | ALF301.A26 | 4003 | BRM40.B7\n",
                    figures = "expect UP:1 = 4.6934\nexpect UC:1 = 2.9627\n";
  EXPECT_EQ(play("open NV\nenter OTTO\ngo FX\nenter CAD\n" + mix + figures +
                 "press F6\npass Abandon | Y\nenter OTTO\n" + mix +
                 "go IN:1\nenter PASTMIX\ngo FX\nenter CAD\n" + "go PR\n" + figures),
            "");
}

// The rye above the mix gets another price and is deleted while a component is wrong, and another line
// inserted while the mix is. Then the mix has the alfalfa twice for a while.
TEST_F(seed_counter, charges_for_a_mix_what_was_agreed_though_lines_move) {
  for (const std::string screen : {"NV", "KO"}) {
    const std::string quantity = screen == "NV" ? "go QO:" : "go OQ:";
    EXPECT_EQ(
        play("pass ORGANIC\npass Prebuy\npass below cost\nopen " + screen + "\nenter LINDEN\n" + quantity +
             "1\nenter 3 | RYE7.R9\ngo IN:3\nenter PASTMIX\n" + quantity +
             "4\nenter 300 | ALF301.A26 | 200 | CLV12.C3\ngo UP:3\nenter 9\ngo IN:5\nenter BRM40.B7\n" +
             "go UP:1\nenter 5\n" + quantity +
             "1\npress Ctrl+Delete\ngo IN:4\nenter CLV12.C3\nexpect GT = 4,500.00\n" +
             "go IN:2\nenter RYE7.R9\n" + quantity +
             "1\npress Ctrl+B\ngo IN:3\nenter PASTMIX\nexpect GT = 4,500.00\ngo IN:5\nenter BRM40.B7\n" +
             quantity + "4\npress Ctrl+G\ngo IN:6\nenter CLV12.C3\n" + quantity +
             "5\npress Ctrl+Delete\nexpect GT = 4,500.00\n"),
        "");
  }
}

// 250 pounds at 9.00 are five bags: 250 bags were charged for them.
TEST_F(seed_counter, charges_for_a_mix_as_much_in_bags_as_in_pounds) {
  for (const auto& [screen, quantity] : {std::pair{"NV", "QO"}, {"KO", "OQ"}})
    EXPECT_EQ(play(std::string("pass ORGANIC\npass Prebuy\nopen ") + screen +
                   "\nenter LINDEN\ngo IN:1\nenter PASTMIX\ngo " + quantity +
                   ":2\nenter 50 | ALF301.A26 | 200 | CLV12.C3\ngo UP:1\nenter 9\ngo UM:1\nenter U\nexpect " +
                   quantity + ":1 = 5\nexpect GT = 2,250.00\n"),
              "");
}

// A component and then the head are copied by mistake. Without these copies the mix has its 250 pounds again.
TEST_F(seed_counter, charges_for_a_mix_without_lines_that_were_copied_by_mistake) {
  EXPECT_EQ(play("pass ORGANIC\npass Prebuy\nopen NV\nenter LINDEN\ngo IN:1\nenter PASTMIX\ngo QO:2\n"
                 "enter 50 | ALF301.A26 | 200 | CLV12.C3\ngo UP:1\nenter 9\ngo QO:2\npress Ctrl+G\ngo QO:1\n"
                 "press Ctrl+G\ngo QO:4\npress Ctrl+Delete\ngo QO:2\npress Ctrl+Delete\n"
                 "expect QO:1 = 250\nexpect GT = 2,250.00\n"),
            "");
}

// 9.00 a pound was ordered. The lots are chosen when it is shipped, and the alfalfa comes out of two.
TEST_F(seed_counter, charges_for_a_mix_what_was_ordered_whatever_lots_it_comes_from) {
  EXPECT_EQ(play("pass ORGANIC\npass Prebuy\nopen KO\nenter LINDEN\ngo IN:1\nenter PASTMIX\ngo OQ:2\n"
                 "enter 300 | ALF301 | 200 | CLV12\ngo UP:1\nenter 9\npress F10\nexpect NA empty\npress F9\n"
                 "open NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\ngo IN:2\n"
                 "enter ALF301.A26\ngo IN:3\nenter CLV12.C3\nexpect GT = 4,500.00\ngo QO:2\nenter 100\n"
                 "go QO:4\nenter 200 | ALF301.A27\nexpect GT = 4,500.00\n"),
            "");
}

// 9.00 a pound was agreed. Its quantity is typed wrong and put right, and then corrected while a component is
// wrong.
TEST_F(seed_counter, charges_for_a_mix_what_was_agreed_when_its_quantity_is_corrected) {
  for (const std::string screen : {"NV", "KO"}) {
    const std::string quantity = screen == "NV" ? "go QO:" : "go OQ:";
    EXPECT_EQ(play("pass ORGANIC\npass Prebuy\nopen " + screen + "\nenter LINDEN\ngo IN:1\nenter PASTMIX\n" +
                   quantity + "2\nenter 300 | ALF301.A26 | 200 | CLV12.C3\ngo UP:1\nenter 9\n" + quantity +
                   "1\nenter 1000\n" + quantity + "1\nenter 500\nexpect GT = 4,500.00\ngo IN:3\n" +
                   "enter BRM40.B7\n" + quantity + "1\nenter 1000\ngo IN:3\nenter CLV12.C3\n" +
                   "expect GT = 9,000.00\n"),
              "");
  }
}

// 200 pounds of alfalfa and 120 of clover, which stood there as rye, in bushels, while the mix was corrected.
TEST_F(seed_counter, makes_as_much_of_a_mix_as_was_typed_while_a_component_was_wrong) {
  for (const auto& [screen, quantity] : {std::pair{"NV", "QO"}, {"KO", "OQ"}}) {
    const std::string of_mix = std::string("go ") + quantity + ":1\nenter ",
                      shows = std::string("expect ") + quantity;
    EXPECT_EQ(play(std::string("pass ORGANIC\npass Prebuy\nopen ") + screen +
                   "\nenter LINDEN\ngo IN:1\nenter PASTMIX\ngo " + quantity +
                   ":2\nenter 200 | ALF301.A26 | 120 | CLV12.C3\ngo IN:3\nenter RYE7.R9\n" + of_mix + "32\n" +
                   of_mix + "320\ngo IN:3\nenter CLV12.C3\n" + shows + ":1 = 320\n" + shows + ":2 = 200\n" +
                   shows + ":3 = 120\n"),
              "");
  }
}

// It is sown on 20 acres, not 10, and for another customer: both were noticed while a component was wrong.
TEST_F(seed_counter, charges_for_a_mix_what_was_agreed_when_acres_and_customer_are_corrected) {
  for (const auto& [screen, quantity, lines] : {std::array{"NV", "QO", "Sale"}, {"KO", "OQ", "Order"}})
    EXPECT_EQ(play(std::string("pass ORGANIC\npass Prebuy\npass Redo as CASH\npass Multiply | Y\nopen ") +
                   screen + "\nenter OTTO\ngo IN:1\nenter PASTMIX\ngo " + quantity +
                   ":2\nenter 300 | ALF301.A26 | 200 | CLV12.C3\ngo UP:1\nenter 9\nclick Details\ngo AC\n" +
                   "enter 10\nclick " + lines +
                   "\ngo IN:3\nenter BRM40.B7\nclick Details\ngo AC\nenter 20\n" + "click " + lines +
                   "\ngo NA\nenter LINDEN\ngo IN:3\nenter CLV12.C3\n" + "expect GT = 90,000.00\n"),
              "");
}

// Its discount of 5 % and its tax of 7.5 % were typed while a component was wrong.
TEST_F(seed_counter, keeps_what_was_typed_for_a_mix_before_its_component_is_put_right) {
  EXPECT_EQ(
      play("open NV\nenter LINDEN\ngo IN:1\nenter PASTMIX\ngo QO:2\nenter 300 | ALF301.A26 | 200 | CLV12.C3\n"
           "go UP:1\nenter 9\ngo IN:3\nenter BRM40.B7\nclick Fees\ngo DS:1\nenter 5\ngo VR:1\nenter 7.5\n"
           "click Sale\ngo IN:3\nenter CLV12.C3\nexpect AM:1 = 4,500.00\nexpect GT = 4,595.63"),
      "");
}

// Here clerks type what is shipped of an order. Until then a mix costs nothing, and half of it 807.00.
TEST_F(seed_counter, ships_a_mix_when_its_quantity_is_typed) {
  ASSERT_TRUE(put_setting(company.open(), "ZEROSHIPPEDFROMKO", "Y"));
  company.close();
  EXPECT_EQ(
      play("open KO\nenter LINDEN\ngo IN:1\nenter PASTMIX\ngo OQ:2\nenter 300 | ALF301.A26 | 200 | CLV12.C3\n"
           "press F10\nexpect NA empty\npress F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\n"
           "enter 26001\nexpect QO:1 = 500\nexpect QS:1 empty\nexpect GT = 0.00\ngo QS:1\nenter 250\n"
           "expect QS:2 = 150\nexpect GT = 807.00\n"),
      "");
}

// 200 pounds of alfalfa at 3.79 and 100 of bromegrass at 3.84, which cost 2.05 and 2.48. Half of them is
// shipped.
TEST_F(seed_counter, and_the_order_desk_take_the_components_of_a_mix_along) {
  EXPECT_EQ(
      play(
          "pass ORGANIC\nopen KO\nenter PINE\ngo IN:1\nenter PASTMIX\ngo OQ:2\nenter 100 | ALF301.A26 | 50 | "
          "BRM40.B7\nexpect GT = 571.00\ngo OQ:1\nenter 7\n"
          "go OQ:1\npress Delete Enter\nexpect OQ:2 = 0\nexpect GT = 0.00\n"
          "go OQ:1\nenter 300\nexpect OQ:2 = 200\nexpect GT = 1,142.00\n"
          "press F10\nexpect NA empty\npress F9\nopen NV\nenter PINE\nclick Shipping\ngo KO:1\n"
          "enter 26001\nclick Sale\nexpect UC:1 = 2.1933\ngo QS:1\nenter 150\nexpect QO:2 = 200\nexpect QS:2 "
          "= 100\n"
          "expect QS:3 = 50\nexpect GT = 571.00\ngo QS:1\nenter 0\nexpect QS:2 = 0\ngo QS:1\nenter "
          "150\nexpect GT = 571.00\ngo QO:1\nenter 30\nexpect QS:2 = 20\nexpect GT = 114.20\n"
          "go QO:1\nenter 0\ngo QS:1\nenter 30\npress F10\nexpect NA empty\ngo NV\nenter 1001\n"
          "go QO:1\nenter 60\nexpect QS:2 = 40\nexpect GT = 228.40\n"
          "go QO:1\nenter 0\npress F10\nexpect NA empty\ngo NV\nenter 1001\ngo QO:1\nenter 30\n"
          "expect QS:2 = 20\nexpect GT = 114.20\n"
          "press F9\nmessage Abandon\nanswer Y\nopen POS\ngo IN:1\nenter PASTMIX\ngo IN:2\n"
          "enter ALF301.A26\ngo QS:2\nenter 20\ngo IN:3\nenter BRM40.B7\ngo QS:3\nenter 10\n"
          "go QS:1\nenter 0\nexpect QS:3 = 0\ngo QS:1\nenter 60\nexpect QS:1 = 60\nexpect QS:3 = 20\n"),
      "");
}

// 0.6 pounds of alfalfa at 3.79 and 0.3 of bromegrass at 3.84 an acre, for 200 acres. A tenth is shipped, and
// then he wants 10 pounds of alfalfa more.
TEST_F(seed_counter, ships_a_mix_for_some_of_the_acres_that_it_was_ordered_for) {
  const std::string shipped = "open NV\nenter PINE\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n";
  EXPECT_EQ(play("pass ORGANIC\npass Abandon | Y\nopen KO\nenter PINE\ngo FL\nenter 7\ngo IN:1\n"
                 "enter PASTMIX\ngo OQ:2\nenter 0.6 | ALF301.A26 | 0.3 | BRM40.B7\nclick Details\n"
                 "go AC\nenter 200\nmessage Multiply\nanswer Y\nexpect GT = 685.20\npress F10\n"
                 "expect NA empty\npress F9\n" +
                 shipped +
                 "go QO:1\nenter 18\nexpect DE:1 = PASTURE MIX, Dryland (20 acres)\nexpect GT = 68.52\n"
                 "click Details\nexpect AC = 20.00\ngo AC\nenter 40\nexpect GT = 137.04\n"
                 "go AC\nenter 20\npress F10\nexpect NA empty\npress F9\n" +
                 shipped +
                 "expect DE:1 = PASTURE MIX, Dryland (180 acres)\nexpect GT = 616.68\n"
                 "expect AC = 180.00\npress F9\n"
                 "open KO\ngo ON\nenter 26001\ngo OQ:2\nenter 130\nexpect OQ:1 = 190\nexpect QO:1 = 172\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 120 pounds of alfalfa at 3.79 and 60 of bromegrass at 3.84, which were ordered for 3.00 as a mix. They are
// sold without the order after all, for half of the acres.
TEST_F(seed_counter, charges_a_mix_for_its_components_when_it_leaves_its_order) {
  EXPECT_EQ(play("pass ORGANIC\npass Abandon | Y\nopen KO\nenter PINE\ngo IN:1\nenter PASTMIX\ngo OQ:2\n"
                 "enter 6 | ALF301.A26 | 3 | BRM40.B7\nclick Details\ngo AC\nenter 20\nmessage Multiply\n"
                 "answer Y\nclick Order\ngo UP:1\nenter 3\npress F10\nexpect NA empty\npress F9\nopen NV\n"
                 "enter PINE\nclick Shipping\ngo KO:1\nenter 26001\nexpect GT = 540.00\ngo KO:1\n"
                 "press Home Shift+End Delete Enter\nexpect KO:2 empty\nexpect GT = 685.20\n"
                 "click Details\ngo AC\nenter 10\nexpect GT = 342.60\npress F6\n"
                 // He notices it only when the invoice is filed.
                 "enter PINE\nclick Shipping\ngo KO:1\nenter 26001\npress F10\nexpect NA empty\ngo NV\n"
                 "enter 1001\ngo KO:1\npress Home Shift+End Delete Enter\nexpect KO:2 empty\npress F10\n"
                 "expect NA empty\npress F9\nopen KO\ngo ON\nenter 26001\nclick Shipping\nexpect QO:1 = 180\n"
                 "expect QO:2 = 120\n"),
            "");
}

// 3,000 pounds of alfalfa cost 3.62 each, also those in a mix: 100 of them, with 50 of bromegrass at 3.84.
TEST_F(seed_counter, prices_a_mix_by_what_its_components_cost_now) {
  EXPECT_EQ(
      play("pass ORGANIC\nopen NV\nenter PINE\ngo QO:1\nenter 10 | ALF301.A26\ngo IN:2\nenter PASTMIX\n"
           "go QO:3\nenter 100 | ALF301.A26 | 50 | BRM40.B7\nexpect AM:2 = 571.00\ngo QO:1\nenter 3000\n"
           "expect AM:2 = 554.00\nexpect GT = 11,414.00\n"),
      "");
}

// 10 pounds of alfalfa for 37.90 and 5 of bromegrass for 19.20, less 10 %, whether the mix or its components
// are typed first, or the customer is named last.
TEST_F(seed_counter, gives_a_discount_on_a_mix_once) {
  const std::string parts = "10 | ALF301.A26 | 5 | BRM40.B7\n", again = "press F9\nopen ";
  EXPECT_EQ(play("pass prohibited\npass ORGANIC\npass Abandon | Y\nopen AR\nenter PINE\nclick Account\ngo "
                 "DISCOUNT\nenter 10\n"
                 "press F10\nexpect CODE empty\n" +
                 again + "NV\nenter PINE\ngo QO:1\nenter 15 | PASTMIX\ngo QO:2\nenter " + parts +
                 "expect GT = 51.39\n" + again + "NV\ngo IN:1\nenter PASTMIX\ngo QO:2\nenter " + parts +
                 "go NA\nenter PINE\nexpect GT = 51.39\ngo QO:2\nenter 11\ngo QO:2\nenter 10\n"
                 "expect GT = 51.39\n" +
                 again + "KO\ngo IN:1\nenter PASTMIX\ngo OQ:2\nenter " + parts +
                 "go NA\nenter PINE\nexpect GT = 51.39\n"),
            "");
}

// 4.079 pounds of pure live seed are 9.2705 of a lot with 44 % of it.
TEST_F(seed_counter, weighs_a_mix_by_what_its_components_contain) {
  EXPECT_EQ(play("pass ORGANIC\npass below cost\nopen KO\nenter PINE\ngo IN:1\nenter PASTMIX\ngo OQ:2\n"
                 "enter 10 | ALF301.A26 | 5 | BRM40.B7\nclick Seed\ngo PL:3\nexpect OQ:1 = 15\ngo PU:3\n"
                 "enter 50\nexpect OQ:1 = 19.2705\n"),
            "");
}

// A mix that was agreed at 9.00, though its components cost 3.23; and one that costs what they do.
TEST_F(seed_counter, prices_a_mix_again_that_was_mistyped) {
  const std::string
      mix = "enter LINDEN\ngo IN:1\nenter PASTMIX\ngo OQ:2\nenter 300 | ALF301.A26 | 200 | CLV12.C3\n",
      mistyped = "go IN:1\nenter CLV12.C3\ngo IN:1\nenter PASTMIX\n";
  EXPECT_EQ(play("pass ORGANIC\npass Prebuy\nopen KO\n" + mix + mistyped +
                 "expect GT = 1,614.00\ngo UP:1\nenter 9.00\npress F10\nexpect NA empty\npress F9\nopen NV\n"
                 "enter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\n" +
                 mistyped + "expect GT = 4,500.00\n"),
            "");
}

// It was typed, and holds when a component is put right, until it is emptied, or one gets a price of its own:
// 12 pounds for 4.00 and 48 for 2.85.
TEST_F(seed_counter, keeps_the_price_that_was_typed_for_a_mix) {
  for (const std::string screen : {"NV", "KO"}) {
    const std::string quantity = screen == "NV" ? "QO" : "OQ", number = screen == "NV" ? "NV" : "ON",
                      first = screen == "NV" ? "1001" : "26001";
    EXPECT_EQ(play("open " + screen + "\nenter LINDEN\ngo IN:1\nenter PASTMIX\ngo " + quantity +
                   ":2\nenter 11 | ALF301.A26 | 48 | BRM40.B7\nexpect GT = 210.12\ngo UP:1\nenter 9\n"
                   "go UP:1\npress Ctrl+A Del Enter\nexpect GT = 210.12\ngo UP:1\nenter 8.50\n"
                   "expect GT = 501.50\ngo " +
                   quantity + ":2\npress F10\nexpect NA empty\ngo " + number + "\nenter " + first +
                   "\nexpect @ = Select:\nexpect GT = 501.50\ngo " + quantity +
                   ":2\nenter 12\nexpect GT = 510.00\ngo IN:3\nenter CLV12.C3\nexpect GT = 510.00\n"
                   "go UP:2\nenter 4\nexpect GT = 184.80\n"),
              "");
  }
}

TEST_F(seed_counter, names_the_acres_of_a_mix_with_a_component_that_was_mistyped) {
  EXPECT_EQ(play("pass ORGANIC\nopen NV\nenter PINE\ngo IN:1\nenter PASTMIX\ngo QO:2\n"
                 "enter 10 | CLV12.C3 | 5 | BRM40.B7\nclick Details\ngo AC\nenter 20\nclick Sale\n"
                 "go IN:2\nenter ALF301.A26\nexpect DE:2 = FORAGE ALFALFA, 301, winter hardy (20 acres)\n"),
            "");
}

}
