// Prices and discounts of seed invoices, on a sample company.
#include "get/common.h"
#include "seed_counter.h"
#include "tables/seed_invoice.h"

namespace {

// 5 % and 2 % of the price are that of another price, too, and for as many bags as the line has. Half a bag
// is half.
TEST_F(seed_counter, keeps_discounts_in_step_with_their_line) {
  // The second discount is taken from what the first one leaves: 5 % of 241.00 is 12.05, and 2 %
  // of the remaining 228.95 is 4.579. At 200.00 for 20 bags they are 200.00 and, of 3,800.00,
  // 76.00. The package then halves the typed price and the typed cost as well as the discounts, so
  // that SU is 2,000.00 less 100.00 less 38.00.
  EXPECT_EQ(company.play(R"(open NV
enter OTTO
go QO:1
enter 10 | CRN4210.4210-F
message Calculate a discount
answer Y
press Enter
press Enter
expect UP:3 = -4.5790
go UP:1
enter 200
go QO:1
enter 20
expect AM:2 = -200.00
expect AM:3 = -76.00
click Costs
go UC:1
enter 100
click Shipping
go QO:1
go PK:1
enter 40M BAG
click Sale
expect UP:2 = -5.0000
expect SU = 1,862.00
click Costs
expect UC:1 = 50.0000)"),
            "");
}

// 0.75 off a bag of 140,000 soybeans are 28.39 off 2,000 pounds, which are 37.86 bags.
TEST_F(seed_counter, takes_a_sum_off_each_bag_also_when_it_sells_by_the_pound) {
  // Down, Enter and Escape take the second discount of the list and no other. In the order the
  // package is typed before the item, so it must still count once the item is known: 70M is half
  // of 140M, and half of 0.75 is 0.3750.
  EXPECT_EQ(company.play(R"(open NV
enter OTTO
go QO:1
enter 2000
go UM:1
enter L
go IN:1
enter SOY24.24-01
message Calculate a discount
answer Y
press Down
press Enter
press Escape
expect DE:2 = Own pickup
expect AM:2 = -28.39
press F9
message Abandon
answer Y
open KO
enter OTTO
go OQ:1
enter 20
go UM:1
enter U
go PA:1
enter 70M BAG
go IN:1
enter SOY24
message Calculate a discount
answer Y
press Down
press Enter
press Escape
expect UP:2 = -0.3750)"),
            "");
}

// 0.0226 for a thousand is rounded; a bag of 50 pounds costs 158.00.
TEST_F(seed_counter, tells_what_a_pound_costs_when_it_sells_by_the_thousand) {
  // The 0.0226 stands for anything from 0.02255 to 0.02265. A pound worked back from it could miss
  // 3.1600 by up to 0.007, so PP:1 has to come from the unrounded price: 158.00 / 50.
  EXPECT_EQ(company.play(R"(open NV
enter OTTO
go QO:1
enter 200
go UM:1
enter M
go IN:1
enter ALF301.A27
expect UP:1 = 0.0226
click Costs
expect PP:1 = 3.1600)"),
            "");
}

// 280.00 was agreed for a bag of 80,000 seeds.
TEST_F(seed_counter, charges_half_of_what_was_agreed_for_half_a_bag) {
  // The agreed price has to be filed with the customer before the invoice is opened, as it is
  // looked up when the item is typed. The amount is checked besides the price, so that the ten
  // half bags are not counted as five: 10 x 140.00.
  EXPECT_EQ(company.play(R"(pass Calculate a discount | N
pass Prebuy
open AR
enter RUSK
click Varieties
go RULEPRICE:1
enter 280
press F10
press F9
open NV
enter RUSK
go QO:1
enter 10 | CRN5518.5518-F
expect UP:1 = 280.0000
click Shipping
go PK:1
enter 40M BAG
click Sale
expect UP:1 = 140.0000
expect AM:1 = 1,400.00)"),
            "");
}

// 294.00 is the price of the variety's own bag, which has 80,000 seeds.
TEST_F(seed_counter, charges_half_of_a_price_without_a_package_for_lots_in_half_bags) {
  // The price loses its package first, and the lot gets one of half the size. Both are filed
  // before the sale, which then has to compare the lot's 40M with the variety's own 80M: 294.00 /
  // 2.
  EXPECT_EQ(company.play(R"(pass Calculate a discount | N
pass ORGANIC
open INVENTORY
enter CRN5518
click Prices
go PRICEPKG:1
press Home Shift+End Delete Enter
press F10
press F9
open LOT
enter CRN5518.H1
go PACKAGE
enter 40M BAG
press F10
press F9
open NV
enter PINE
go QO:1
enter 10 | CRN5518.H1
expect UP:1 = 147.0000)"),
            "");
}

// Discounts go with their item, and a copy of it has its own. An item that nobody knows is told wherever its
// line has gone.
TEST_F(seed_counter, charges_what_is_left_when_a_clerk_changes_his_mind) {
  // Both discounts are taken here, and the order's first line is then deleted. AM:1 would show a
  // discount that moved up if one were left behind. The order is abandoned at the end, so that
  // nothing of it reaches the invoice.
  constexpr char orders[] = R"(open KO
enter OTTO
go OQ:1
enter 10 | CRN4210.4210-F
message Calculate a discount
answer Y
press Enter
press Enter
go OQ:1
press Ctrl+Del
expect AM:1 empty
expect GT = 0.00
press F9
message Abandon
answer Y
)";
  constexpr char invoices[] = R"(open NV
enter OTTO
go QO:1
enter 10 | CRN4210.4210-F
message Calculate a discount
answer Y
press Enter
press Escape
go QO:1
press Ctrl+G
go QO:3
enter 5
expect SU = 3,434.25
go QO:3
press Ctrl+Del
go PR
expect SU = 2,289.50
go UP:1
press Ctrl+A Del Enter
expect SU = 2,289.50
go AM:1
press Ctrl+A Del Enter
expect SU = 2,289.50
go AM:1
enter 0
message below cost
answer
expect SU = 0.00
go UP:1
press Ctrl+A Del Enter
expect SU = 2,289.50
go UP:1
enter 0
expect SU = 0.00
go UP:1
enter 200
expect SU = 1,900.00
go IN:1
enter SWG5.S1
go PR
expect SU = 2,000.00
go QO:2
enter 5 | NOSUCH
message Item not found
answer
press Ctrl+B
message Item not found
answer
enter SWG5.S1
press F10
message Inventory error
answer
expect at IN:3)";
  // The order's steps end with a line break, so the invoice's can follow directly. One of the two
  // arrays has to become a string, since C++ can't add two arrays.
  EXPECT_EQ(company.play(std::string(orders) + invoices), "");
}

TEST_F(seed_counter, gives_a_customer_his_own_discount_again_when_another_one_is_emptied) {
  // Works for both screens, whose discount fields have different names. 100 pounds are 348.00:
  // less the typed 20 % they are 278.40, and less the customer's own 10 % 313.20. If emptying the
  // field meant no discount, 348.00 would be left.
  const auto sold = [](const char* begun, const std::string& discount) {
    return std::string("open ") + begun + "\nclick Fees\ngo " + discount + ":1\npress Ctrl+A\nenter 20\n" +
           "expect GT = 278.40\ngo " + discount + ":1\npress Ctrl+A Delete Tab\nexpect GT = 313.20\n";
  };
  // The customer's 10 % is filed first, and CODE being empty shows that it was. Order and invoice
  // both depend on it, so all three run in one script.
  EXPECT_EQ(
      play("open AR\nenter LINDEN\nclick Account\ngo DISCOUNT\nenter 10\npress F10\nexpect CODE empty\n" +
           sold("KO\nenter LINDEN\ngo OQ:1\nenter 100 | ALF301", "DI") +
           sold("NV\nenter LINDEN\ngo QO:1\nenter 100 | ALF301.A26", "DS")),
      "");
}

// An amount holds in place of any discount, until it is emptied.
TEST_F(seed_counter, takes_off_what_was_typed_or_ordered_when_an_amount_was_a_mistake) {
  // 6 bags at 55.50 are 333.00, less 5 % 316.35. The typed 300.00 must not be reduced to 285.00,
  // and emptying it has to bring back the discount along with the price.
  const std::string mistaken =
      "click Sale\ngo AM:1\nenter 300\nexpect GT = 300.00\ngo AM:1\npress Ctrl+A Delete Enter\n"
      "expect GT = 316.35\n";
  // The same mistake is made twice: where the 5 % was typed on the invoice itself, and where it
  // comes from an order. The order gets its number K501 by hand, so that the invoice can name it.
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 6 | SOY24.24-01\nclick Fees\ngo DS:1\nenter 5\n" +
                 mistaken +
                 "press F6\npress F9\nopen KO\nenter LINDEN\ngo ON\nenter K501\ngo OQ:1\n"
                 "enter 6 | SOY24.24-01\nclick Fees\ngo DI:1\nenter 5\npress F10\nexpect NA empty\npress F9\n"
                 "open NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter K501\n" +
                 mistaken),
            "");
}

// Linden has 5 %, Otto has none. What was typed for a line stays.
TEST_F(seed_counter, gives_a_customer_his_own_discount_whenever_he_is_named) {
  // Here the lines are there before the customer, so naming him has to price them again. Each line
  // is 2,410.00: with 5 % off the first and the typed 2 % off the second they are 2,289.50 and
  // 2,361.80. For Otto the first goes back to 2,410.00 and the second keeps its 2 %. At the POS
  // screen the discount also has to reach what is added after the customer was named: 174.00 less
  // 5 % is 165.30, and twice that 330.60.
  EXPECT_EQ(play(R"(open AR
enter LINDEN
click Account
go DISCOUNT
enter 5
press F10
expect CODE empty
press F9
open NV
go QO:1
enter 10 | CRN4210.4210-F | 10 | CRN4210.4210-F
click Fees
go DS:2
enter 2
go NA
enter LINDEN
expect SU = 4,651.30
go NA
enter OTTO
expect SU = 4,771.80
press F9
message Abandon
answer Y
open KO
go OQ:1
enter 10 | CRN4210.4210-F
go NA
enter LINDEN
expect GT = 2,289.50
press F9
message Abandon
answer Y
open POS
type ~A26^
go NA
enter LINDEN
expect GT = 165.30
type ~A26^
expect GT = 330.60)"),
            "");
}

// 3,000 pounds are 50 bushels, each for 8.00: not 399.90, as 0.1333 a pound would be. An order tells its
// invoice.
TEST_F(seed_counter, charges_by_the_pound_what_was_typed_for_a_bushel) {
  // The quantity stays 3000 when the unit becomes pounds, and only the price is converted. The
  // amount must come from the 8.00 and not from the 0.1333 on the screen, also after the order has
  // become an invoice and that was filed and read again. Half of it is then 200.00, where the
  // rounded price would give 199.95.
  EXPECT_EQ(play("pass below cost\nopen KO\nenter LINDEN\ngo OQ:1\nenter 3000 | WHT88.W2\ngo UP:1\nenter "
                 "8\ngo UM:1\nenter L\n"
                 "expect UP:1 = 0.1333\nexpect AM:1 = 400.00\npress F10\nexpect NA empty\npress F9\nopen NV\n"
                 "enter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nexpect AM:1 = 400.00\npress F10\n"
                 "expect NA empty\ngo NV\nenter 1001\ngo QS:1\nenter 1500\nexpect AM:1 = 200.00\n"),
            "");
}

// 4.3890 would be the same price in bulk.
TEST_F(seed_counter, keeps_the_price_that_was_agreed_for_pure_live_seed) {
  // PL:1 is set before the price is typed, so 4.3889 is meant for pure live seed. Since two such
  // prices share one bulk price, working it back from bulk after filing could give the wrong one.
  // The invoice is therefore filed and read again before the price is compared.
  EXPECT_EQ(
      play("open NV\nenter LINDEN\ngo QO:1\nenter 1000 | BRM40.B7\nclick Seed\ngo PL:1\nclick Sale\n"
           "go UP:1\nenter 4.3889\npress F10\nexpect NA empty\ngo NV\nenter 1001\nexpect UP:1 = 4.3889"),
      "");
}

// 21 pounds at 3.33 are 69.93, also out of two lots and in two halves. 20 pounds, less 10 %, are 59.94: a
// half of each lot is 14.985.
TEST_F(seed_counter, charges_for_parts_of_two_lots_what_one_line_would_cost) {
  // Both invoices draw on the same order with the same steps: the second time, the order offers
  // what the first has left.
  const std::string filed = "press F10\nexpect NA empty\n",
                    take = "enter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n";
  // In the first row 5.25 pounds of each lot are 17.4825. Rounded by the line they would make
  // 34.96 on both invoices, a cent short of 69.93; the sum of 34.965 gives 34.97 and leaves 34.96.
  // In the second row 14.985 rounded twice would make 29.98, but half of 59.94 is 29.97.
  const struct {
    std::string of_each, discount, all, half, first, rest;
  } orders[] = {{"10.5", "", "69.93", "5.25", "34.97", "34.96"},
                {"10", "click Fees\ngo DI:1\nenter 10\ngo DI:2\nenter 10\n", "59.94", "5", "29.97", "29.97"}};
  for (const auto& o : orders) {
    SCOPED_TRACE(o.all);
    // Each row needs a company of its own, because the steps count on the order being 26001 and
    // the second invoice 1002.
    sample_company own{"seed"};
    // The + in LC:2 joins the second lot to the first line, and without it each line would be
    // rounded for itself. The rest is checked before filing and again after reading invoice 1002,
    // so that what is stored agrees with what was shown.
    EXPECT_EQ(
        own.play("pass Calculate a discount | N\npass Prebuy\nopen KO\nenter LINDEN\n"
                 "go FL\nenter 3\ngo OQ:1\nenter " +
                 o.of_each + " | ALF301.A26\ngo UP:1\nenter 3.33\ngo OQ:2\nenter " + o.of_each +
                 " | ALF301.A27\ngo UP:2\nenter 3.33\nclick Shipping\ngo LC:2\nenter +\n" + o.discount +
                 "expect GT = " + o.all + "\n" + filed + "press F9\nopen NV\n" + take + "go QO:1\nenter " +
                 o.half + "\ngo QO:2\nenter " + o.half + "\nexpect GT = " + o.first + "\n" + filed + take +
                 "expect GT = " + o.rest + "\n" + filed + "go NV\nenter 1002\nexpect GT = " + o.rest + "\n"),
        "");
  }
}

// Of 2.9 pounds 1.7 have cost a cent more than their share.
TEST_F(seed_counter, charges_nothing_for_a_lot_that_stays_out_of_a_part) {
  const std::string filed = "press F10\nexpect NA empty\n",
                    take = "enter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n";
  // The first invoice has 2.2 pounds for 7.55, though its lots rounded singly would be 1.72 and
  // 5.84. The cent that rounding moves between them must not turn up on the next invoice as an
  // amount for the second lot, whose quantity is 0 there. AM:2 has to be empty, and the invoice
  // must still be filed.
  EXPECT_EQ(play("pass Prebuy\nopen KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 1.2 | ALF301.A26\n"
                 "go UP:1\nenter 3.4331\ngo OQ:2\nenter 2.9 | ALF301.A27\ngo UP:2\nenter 3.4331\n"
                 "click Shipping\ngo LC:2\nenter +\n" +
                 filed + "press F9\nopen NV\n" + take + "go QO:1\nenter 0.5\ngo QO:2\nenter 1.7\n" + filed +
                 take + "go QO:1\nenter 0.2\ngo QO:2\nenter 0\nexpect AM:2 empty\n" + filed),
            "");
}

// Whatever else is put right on their line, and when some come back.
TEST_F(seed_counter, gives_samples_away) {
  // A new variety, unit and currency each make the price be worked out again, so the zero is
  // checked after every one of them. The strings are initialized in the order they are written:
  // right is built from free and filed and has to stay behind them.
  const std::string free = "expect UP:1 = 0.0000\nexpect GT = 0.00\n", filed = "press F10\nexpect NA empty\n",
                    right = "go IN:1\nenter BRM40.B7\n" + free + "go UM:1\nenter U\n" + free +
                            "go FX\nenter CAD\n" + free + filed;
  // The 0 is typed and not left out, as an empty price would mean the list price.
  const auto typed = [](const std::string& quantity) {
    return "enter LINDEN\ngo " + quantity + ":1\nenter 10 | ALF301.A26\ngo UP:1\nenter 0\n";
  };
  // The zero has to last on an order, on an invoice drawn from it, on a filed invoice that is
  // changed, and on a credit for that invoice. The one drawn from the order isn't filed, so 1001
  // is the invoice typed after it.
  EXPECT_EQ(play("pass below cost\npass has been paid\nopen KO\n" + typed("OQ") + right +
                 "press F9\nopen NV\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n" + free +
                 "press F6\n" + typed("QO") + filed + "go NV\nenter 1001\n" + right +
                 "press F9\nopen ARMEMO\nclick Details\ngo TO\nenter 1001\nclick Sale\ngo QO:1\n"
                 "enter -3 | BRM40.B7\n" +
                 free),
            "");
}

// 110.00 for 40 pounds. Another quantity costs as much for each.
TEST_F(seed_counter, charges_an_amount_that_was_typed_first_once) {
  // On the first line the amount sets the price, 110.00 / 40 = 2.75, so 80 pounds are 220.00. On
  // the second, emptying the quantity must leave the 31.00 as it was typed and not multiply or
  // clear it. The same holds after a price of 5.00 was typed over it and emptied again.
  const auto charged = [](const char* screen, const std::string& quantity, const char* seed) {
    return std::string("open ") + screen + "\nenter LINDEN\ngo AM:1\nenter 110.00\ngo " + quantity +
           ":1\nenter 40\ngo IN:1\nenter " + seed + "\nexpect AM:1 = 110.00\nexpect UP:1 = 2.7500\ngo " +
           quantity + ":1\nenter 80\nexpect AM:1 = 220.00\ngo AM:2\nenter 31.00\ngo " + quantity +
           ":2\nenter 2\ngo " + quantity + ":2\npress Ctrl+A Delete Tab\nexpect AM:2 = 31.00\ngo " +
           quantity + ":2\nenter 2\ngo UP:2\nenter 5.00\ngo UP:2\n" + "press Ctrl+A Delete Tab\ngo " +
           quantity + ":2\npress Ctrl+A Delete Tab\nexpect AM:2 = 31.00\npress F6\npress F9\n";
  };
  // The last invoice also has a shipped quantity. It has to go with the ordered one, or the 31.00
  // would still be spread over 2 pounds.
  EXPECT_EQ(play("pass Abandon | Y\n" + charged("NV", "QO", "ALF301.A26") + charged("KO", "OQ", "ALF301") +
                 "open NV\nenter LINDEN\ngo AM:1\nenter 31.00\ngo QO:1\nenter 2\ngo QS:1\nenter 2\ngo QO:1\n"
                 "press Ctrl+A Delete Tab\nexpect QS:1 empty\nexpect AM:1 = 31.00\n"),
            "");
}

// 9.00 was typed for the alfalfa.
TEST_F(seed_counter, sells_another_variety_on_a_copied_line_at_its_own_price) {
  EXPECT_EQ(play("open NV\nenter LINDEN | | 100 | ALF301.A27\ngo UP:1\nenter 9\ngo QO:1\npress Ctrl+G\n"
                 "go QO:2\nenter 50\nexpect AM:2 = 450.00\ngo IN:2\nenter CLV12.C3\nexpect UP:2 = 2.8500\n"
                 "go IN:1\nenter CLV12.C3\nexpect UP:1 = 9.0000\n"),
            "");
}

// 7,650 pounds at 1.79: 200.6 of them cost 359.07, whatever was typed first, and all together 13,693.50.
TEST_F(seed_counter, costs_to_the_cent_what_the_lot_was_worth) {
  // 100.3 pounds are 179.54 when rounded, and doubling that would give 359.08; changing the filed
  // invoice has to give 359.07. The two lines of 3,724.7 are 6,667.21 each if rounded singly,
  // which would leave the total at 13,693.49. The sale that empties the lot therefore has to take
  // what is left of its worth.
  EXPECT_EQ(
      play("open NV\nenter LINDEN\ngo QO:1\nenter 100.3 | CLV12.C3\npress F10\nexpect NA empty\ngo NV\n"
           "enter 1001\nexpect @ = Select:\ngo QO:1\nenter 200.6\npress F10\nexpect NA empty\npress F9\n"
           "open GL\nenter 5020\nexpect BALANCE = 359.07\npress F9\nopen NV\nenter LINDEN\ngo QO:1\n"
           "enter 3724.7 | CLV12.C3 | 3724.7 | CLV12.C3\npress F10\nexpect NA empty\npress F9\nopen GL\n"
           "enter 5020\nexpect BALANCE = 13,693.50\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 21 pounds at 3.33 are 69.93, less 10 %: also when they come out of two lots, by the order and by the
// invoice.
TEST_F(seed_counter, charges_for_two_lots_what_one_would_cost) {
  // 10.5 pounds are 34.965, shown as 34.97. Two of these would be 69.94, and less 10 % 62.95, a
  // cent more than one line of 21 pounds.
  const std::string lines = "10.5 | ALF301.A26\ngo UP:1\nenter 3.33\nexpect AM:1 = 34.97\n",
                    total = "expect GT = 62.94\n";
  // On the order LC:2 joins the lots, and on an invoice typed by hand +-:2 does. That has to last
  // when the customer changes: for Rusk, two lines of 36.225 rounded singly would be 72.46.
  EXPECT_EQ(play("open KO\nenter LINDEN\ngo OQ:1\nenter " + lines + "go OQ:2\nenter 10.5 | ALF301.A27\n" +
                 "go UP:2\nenter 3.33\nclick Shipping\ngo LC:2\nenter +\nclick Fees\ngo DI:1\nenter 10\n"
                 "go DI:2\nenter 10\n" +
                 total +
                 "press F10\nexpect NA empty\npress F9\n"
                 "open NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n"
                 "expect AM:2 = 34.96\n" +
                 total +
                 "press F10\nexpect NA empty\ngo NV\nenter 1001\n"
                 "expect @ = Select:\n" +
                 total +
                 // For another customer a pound is 3.45, and 21 of them are 72.45.
                 "press F10\npass Prebuy\nenter LINDEN\ngo QO:1\nenter 10.5 | ALF301.A26\ngo QO:2\n"
                 "enter 10.5 | ALF301.A26\nclick Shipping\ngo +-:2\nenter +\ngo NA\nenter RUSK\n"
                 "expect SU = 72.45\npress F10\nexpect NA empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Twice 34.97 less 3.50 was 62.94, though one line would be a cent dearer. What was filed so stays.
TEST_F(seed_counter, keeps_what_an_old_invoice_took_off_its_lines) {
  // The line's number is put between these two, so that both lines are typed alike.
  const std::string line = "10.5 | ALF301.A26\ngo UP:", priced = "\nenter 3.33\n";
  // ASSERT and not EXPECT, as the steps below read invoice 1001 and can't go on without it. The
  // lines aren't joined yet, so each is 34.97 less 3.50, or 31.47.
  ASSERT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter " + line + "1" + priced + "go QO:2\nenter " + line +
                 "2" + priced + "click Fees\ngo DS:1\nenter 10\ngo DS:2\nenter 10\nexpect GT = 62.94\n" +
                 "press F10\nexpect NA empty\n"),
            "");
  const int db = company.open();
  record_ptr invoice(rcredl(db, get::find_exact(T_SEED_INVOICE, seed_invoice::index::number, "1001")));
  // The mark is written straight into the record, because joining the lines on the screen would
  // work their discounts out anew. This way the invoice has joined lines with discounts that were
  // rounded singly.
  occ_put_text(invoice.get(), seed_invoice::text::mix_mark, 2, "+");
  rcwrtd(db, invoice);
  // The file is closed before the next script opens the invoice on the screen.
  company.close();
  // The purchase order number has nothing to do with prices, so filing it must not make the
  // discounts be worked out again. The total is checked on reading and once more after filing.
  EXPECT_EQ(play("open NV\ngo NV\nenter 1001\nexpect @ = Select:\nexpect GT = 62.94\ngo PR\nenter PO-1\n"
                 "press F10\nexpect NA empty\ngo NV\nenter 1001\nexpect @ = Select:\nexpect GT = 62.94\n"),
            "");
}

// Nobody knew what it cost when it was sold.
TEST_F(seed_counter, has_a_cost_that_is_told_afterwards) {
  // The variety and the lot are new and were given no cost, so the sale is filed without one. The
  // 7.50 told later makes 75.00 for 10 pounds and has to reach the filed invoice, with its
  // account, while the customer's 90.00 stays.
  EXPECT_EQ(play(R"(open INVENTORY
go CODE
enter BLU9
go NAME
enter 9
go SPECIE
enter BLUESTEM
press F10
expect CODE empty
press F9
open LOT
enter N9
go NAME
enter New
go VARIETY
enter BLU9
go WAREHOUSE
enter WH1
press F10
expect CODE empty
press F9
open NV
enter LINDEN
go QO:1
enter 10 | BLU9.N9
go UP:1
enter 9.00
press F10
expect NA empty
press F9
open LOTCOST
enter BLU9.N9
go DOC:1
press F5
message What does it cost
answer 7.50
message Change sales cost to 7.50
answer Y
expect WORTH:1 = -75.00
press F9
open NV
go NV
enter 1001
expect @ = Select:
expect UC:1 = 7.5000
expect HC:1 = 5020
expect GT = 90.00)"),
            "");
  // The cost was added to a sale that was already filed, so the whole company is checked and not
  // only the fields on the screen.
  EXPECT_EQ(company.check(), "");
}

// 50 bags and more cost 255.00 each instead of 268.00, also when the quantity is typed last, or was a wrong
// one. Of what was ordered 10 are shipped for now.
TEST_F(seed_counter, follows_the_price_list_when_a_quantity_is_mended) {
  // Both lines count together for the 50 bags, and it is the ordered quantity that counts:
  // shipping 10 of 60 keeps 255.00. With 30 and 19 there are only 49, so the first line, too, goes
  // back to 268.00, and 49 of them are 13,132.00. At the POS screen the quantity is typed in QS
  // and has to reach QO.
  EXPECT_EQ(
      play("pass ORGANIC\nopen NV\nenter PINE\ngo IN:1\nenter CRN4210.4210-F\ngo QO:1\nenter 60\n"
           "expect UP:1 = 255.0000\ngo QS:1\nenter 10\nexpect UP:1 = 255.0000\ngo QO:1\nenter 30\ngo QO:2\n"
           "enter 30 | CRN4210.4210-R\nexpect GT = 15,300.00\ngo QO:2\nenter 19\nexpect AM:1 = 8,040.00\n"
           "expect GT = 13,132.00\npress F10\nexpect NA empty\npress F9\nopen KO\nenter PINE\ngo IN:1\nenter "
           "CRN4210\n"
           "go OQ:1\nenter 60\nexpect UP:1 = 255.0000\ngo OQ:1\nenter 40\nexpect UP:1 = 268.0000\npress F10\n"
           "expect NA empty\npress F9\nopen POS\ngo IN:1\nenter CRN4210.4210-F\nexpect UP:1 = 268.0000\n"
           "go QS:1\nenter 60\nexpect UP:1 = 255.0000\nexpect QO:1 = 60\n"),
      "");
}

// Where another lot is taken than was ordered, say since that is sold out, the price stays.
TEST_F(seed_counter, charges_what_was_agreed_also_for_another_lot) {
  // By itself ALF301.A26 costs Linden 3.48, so 3.1600 shows that the price of the first lot was
  // kept.
  const std::string filed = "press F10\nexpect @ = Add:\n",
                    replaced =
                        "expect @ = Select:\ngo IN:1\nenter ALF301.A26\nexpect UP:1 = 3.1600\n" + filed;
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 7 | ALF301.A27\nexpect UP:1 = 3.1600\n" + filed +
                 "go NV\nenter 1001\n" + replaced +
                 "press F9\nopen KO\nenter LINDEN\ngo OQ:1\nenter 7 | ALF301.A27\n" + filed +
                 "go ON\nenter 26001\n" + replaced),
            "");
}

// 16.25 for 60 pounds: a bushel of one lot has 58 of them, of the other 62. Rusk's own price is for any
// bushel.
TEST_F(seed_counter, charges_what_was_agreed_for_a_bushel_by_its_weight) {
  // Sets what a bushel of the lot weighs, which has to be filed before the sale.
  const auto weighs = [](const char* lot, const char* pounds) {
    return std::string("open LOT\nenter ") + lot + "\ngo BUSHEL\nenter " + pounds +
           "\npress F10\nexpect CODE empty\npress F9\n";
  };
  // Files 100 bushels of one lot and then puts the other lot on the filed invoice. The price by
  // weight has to follow: 16.25 x 58 / 60 x 100 is 1,570.83, and with 62 pounds it is 1,679.17.
  const auto sold = [](const char* amount, const char* number, const char* amount_of_other) {
    return std::string("open NV\nenter RUSK\ngo QO:1\nenter 100 | WHT88.W2\nexpect AM:1 = ") + amount +
           "\npress F10\nexpect @ = Add:\ngo NV\nenter " + number +
           "\nexpect @ = Select:\ngo IN:1\nenter WHT88.W1-R\nexpect AM:1 = " + amount_of_other +
           "\npress F10\nexpect NA empty\npress F9\n";
  };
  // The customer's own price is filed between the two sales, so that the first still follows the
  // weight. The second gets number 1002, and both its lots cost 15.00 a bushel.
  EXPECT_EQ(play("pass Prebuy\n" + weighs("WHT88.W2", "58LB") + weighs("WHT88.W1-R", "62LB") +
                 sold("1,570.83", "1001", "1,679.17") +
                 "open AR\nenter RUSK\nclick Varieties\ngo ITEM:4\nenter WHT88\ngo RULEUNIT:4\nenter B\n"
                 "go RULEPRICE:4\nenter 15.00\npress F10\nexpect @ = Filed. Add:\npress F9\n" +
                 sold("1,500.00", "1002", "1,500.00")),
            "");
}

// 50 bags are 255.00 each, fewer 268.00. Those with a price of their own don't count.
TEST_F(seed_counter, follows_the_price_list_when_another_line_has_its_own_price) {
  // 40 and 40 are 80 bags at 255.00. Once the second line costs 250.00 the first has only its own
  // 40 and goes back to 268.00: 10,720.00 and 10,000.00. A typed 255.00 is what the list says for
  // 80, so the line counts again. A typed amount takes it out like a typed price.
  EXPECT_EQ(play("pass Prebuy\npass Calculate a discount | N\nopen NV\nenter RUSK\n"
                 "go QO:1\nenter 40 | CRN4210.4210-F\ngo QO:2\nenter 40 | CRN4210.4210-R\n"
                 "expect UP:1 = 255.0000\ngo UP:2\nenter 250\nexpect UP:1 = 268.0000\n"
                 "expect GT = 20,720.00\ngo UP:2\nenter 255\nexpect GT = 20,400.00\ngo AM:2\n"
                 "enter 10000\nexpect GT = 20,720.00\n"),
            "");
}

// 50 bags are 255.00 each, fewer 268.00.
TEST_F(seed_counter, follows_the_price_list_when_a_line_goes) {
  // 40 and 46 are enough for 255.00, but 46 alone are not: 46 x 268.00 is 12,328.00.
  const std::string two =
                        "go QO:1\nenter 40 | CRN4210.4210-F\ngo QO:2\nenter 46 | CRN4210.4210-R\n"
                        "expect UP:2 = 255.0000\n",
                    one = "expect UP:1 = 268.0000\nexpect GT = 12,328.00\n";
  // A line can go by being deleted or by getting another item, and the others have to be priced
  // again either way. In the mix the 30 pounds of alfalfa rise by 0.17 each, which is 5.10. The 60
  // from the order and 41 more are 101 bags at 255.00. In the last case 30 bags were ordered on
  // each line, so the 10 shipped cost 255.00 until the other 30 go.
  EXPECT_EQ(play("pass Prebuy\npass Calculate a discount | N\nopen NV\nenter RUSK\n" + two +
                 "go QO:1\npress Ctrl+Delete\n" + one + "press F6\npass Abandon | Y\nenter RUSK\n" + two +
                 "go IN:1\nenter INOC4.2026\nexpect UP:2 = 268.0000\n"
                 // Beside 2600 pounds, those in a mix cost 3.62 instead of 3.79.
                 "pass ORGANIC\npress F6\nenter PINE\ngo QO:1\nenter 100 | PASTMIX\ngo QO:2\n"
                 "enter 30 | ALF301.A26 | 70 | BRM40.B7\ngo QO:5\nenter 2600 | ALF301.A26\n"
                 "expect AM:1 = 377.40\ngo QO:5\npress Ctrl+Delete\nexpect GT = 382.50\n"
                 // The 60 of an order count, too.
                 "press F9\nopen KO\nenter RUSK\ngo OQ:1\nenter 60 | CRN4210.4210-F\npress F10\n"
                 "expect NA empty\npress F9\nopen NV\nenter RUSK\nclick Shipping\ngo KO:1\nenter 26001\n"
                 "click Sale\ngo QO:2\nenter 40 | CRN4210.4210-R | 5 | CRN4210.4210-R\ngo QO:3\n"
                 "press Ctrl+Delete\nexpect QO:3 empty\nexpect UP:2 = 255.0000\ngo QO:2\nenter 41\n"
                 "expect GT = 25,755.00\n"
                 // Of 60 together, some are shipped for now.
                 "press F6\nenter RUSK\ngo QO:1\nenter 30 | CRN4210.4210-F | 30 | CRN4210.4210-R\ngo QS:1\n"
                 "enter 10\ngo QS:2\nenter 8\nexpect AM:1 = 2,550.00\ngo IN:2\nenter INOC4.2026\n"
                 "expect AM:1 = 2,680.00\n"),
            "");
}

// Whatever was typed first, 50 bags and more are 255.00 each, and fewer 268.00.
TEST_F(seed_counter, charges_the_same_in_whatever_order_lines_are_typed) {
  // The total is for what is shipped, but the price depends on what is ordered. In the first row
  // 30 and 2 are too few, so 12 bags are charged at 268.00; in the second 60 are ordered and 40
  // charged at 255.00. In the third the typed 268.00 takes 20 of the 55 bags out, and the other 35
  // are too few. A copied line and one drawn from an order count like typed ones, each making 60.
  constexpr std::pair<const char*, const char*> typed[] = {
      {"go QO:1\nenter 30 | CRN4210.4210-F | 30 | CRN4210.4210-R\ngo QS:1\nenter 10\ngo QO:2\nenter 2\n",
       "3,216.00"},
      {"go QO:1\nenter 30 | CRN4210.4210-F\ngo QS:1\nenter 10\ngo QO:2\nenter 30 | CRN4210.4210-R\n",
       "10,200.00"},
      {"go QO:1\nenter 20 | CRN4210.4210-F | 5 | CRN4210.4210-R | 30 | CRN4210.4210-R\ngo UP:1\nenter 268\n",
       "14,740.00"},
      {"go QO:1\nenter 30 | CRN4210.4210-F\ngo QO:1\npress Ctrl+G\n", "15,300.00"},
      {"go QO:1\nenter 20 | CRN4210.4210-R\nclick Shipping\ngo KO:2\nenter 26001\nclick Sale\n",
       "15,300.00"}};
  // The order for 40 bags is filed before all rows, because the last one draws it as 26001.
  // Abandon is answered in advance, since every row drops the invoice of the one before.
  std::string steps =
      "pass Prebuy\npass Calculate a discount | N\npass Abandon | Y\nopen KO\nenter RUSK\n"
      "go OQ:1\nenter 40 | CRN4210.4210-F\npress F10\nexpect NA empty\npress F9\nopen NV\n";
  // The rows share one script, and F6 with the customer's name starts each on an empty invoice, so
  // that no bags of an earlier row count.
  for (const auto& [lines, total] : typed)
    steps += std::string("press F6\nenter RUSK\n") + lines + "expect GT = " + total + '\n';
  EXPECT_EQ(play(steps), "");
}

}
