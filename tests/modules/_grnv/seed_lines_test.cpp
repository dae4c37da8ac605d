// Lines of seed invoices, on a sample company: what they cost, and where they come from.
#include "rightskit/rightskit.h"
#include "seed_counter.h"

namespace {

TEST_F(seed_counter, has_a_day_whose_figures_are_known) {
  // istreambuf_iterator skips no whitespace, so the line breaks between the steps reach play as
  // they stand in the file.
  std::ifstream in(source_folder() / "tests/scripts/seed_company/sales_day.script");
  // play gives back a text, and only an empty one lets the test pass. A result that isn't empty is
  // printed by EXPECT_EQ, and the test still goes on to the check.
  EXPECT_EQ(company.play({std::istreambuf_iterator<char>(in), {}}), "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_counter, names_one_class_of_seed_and_takes_no_variety_for_its_unit) {
  EXPECT_EQ(play(R"(pass Customer has Prebuy
open LOT
enter ALF301.A26
go REGISTER
type X
press F10
expect CODE empty
press F9
open NV
enter RUSK
go QO:1
enter 100 | ALF301.A26
expect QU:1 = Certified
go UM:1
enter ALF301
message No definition for that unit
answer
expect at UM
expect UM:1 = L
enter BAG                 # its first letter is that of bushels
message No definition for that unit
answer
expect AM:1 = 345.00
enter LBS
expect AM:1 = 345.00
# The plot is sown by the acre, but its lot is counted in pounds. Wheat is sold by the bushel.
go QO:2
enter 20 | PLOT1.P1
expect UM:2 = L
go IN:2
enter WHT88.W2
expect UM:2 = B)"),
            "");
}

TEST_F(seed_counter, names_the_purchases_that_a_sale_was_for) {
  // The purchase gets number 6001 and the invoice 1001. Of the two numbers typed under Links, 9999
  // is refused by a message, and the invoice can be filed all the same. Loaded again, it shows
  // 6001 with the supplier's name and nothing in the second place, so the refused number wasn't
  // kept.
  EXPECT_EQ(
      play("pass Prebuy\nopen VB\nenter BASIN\ngo QO:1\nenter 10 | SOY24.24-01\npress F10\nexpect NM empty\n"
           "press F9\nopen NV\nenter RUSK\ngo QO:1\nenter 10 | SOY24.24-01\nclick Links\ngo VB:1\n"
           "enter 6001 | 9999\nmessage There is no number 9999\nanswer\npress F10\nexpect NA empty\ngo NV\n"
           "enter 1001\nexpect VB:1 = 6001 - Basin Hybrid Genetics\nexpect VB:2 empty\n"),
      "");
}

// The growers were charged for the cleaning while its invoice was voided.
TEST_F(seed_counter, asks_before_cleaning_is_charged_twice) {
  // These strings are built from each other and are initialized from left to right, so found has
  // to come first. undo ends in the middle of a step: whoever appends it adds the letter of the
  // answer, V to void or U to take the voiding back.
  const std::string found = "expect @ = Select:\n", sheet = "go PN\nenter P501\n" + found + "click Charges\n",
                    filed = "press F10\nexpect DE empty\n",
                    undo = found + "press F8\nmessage or delete\nanswer ";
  // Voiding invoice 1001 frees the sheet, which is then charged to the growers by TG. Taking the
  // voiding back would charge the same cleaning a second time, hence the question. After N the
  // record is still loaded and still voided, which is why undo can follow at once. After Y the
  // invoice is back in force.
  EXPECT_EQ(play("open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 1000\ngo QT:1\n"
                 "enter 900\n" +
                 filed + sheet + "go BIL:1\ntype X\nclick Invoice\nexpect screen NV\n" + undo +
                 "V\nexpect @ = Add:\npress F9 F9\nopen PROCESS\n" + sheet + "go TG\ntype Y\n" + filed +
                 "press F9\nopen NV\ngo NV\nenter 1001\n" + undo +
                 "U\nmessage growers have been charged\nanswer N\n" + undo +
                 "U\nmessage growers have been charged\nanswer Y\nexpect @ = Add:\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 2000 pounds were to be 2500. Then the line is deleted: its charge may be billed again.
TEST_F(seed_counter, shows_on_the_work_sheet_what_cleaning_is_charged_by_now) {
  // invoice and sheet each leave the current screen by F9 and load their record anew, so what is
  // expected after them comes from what was filed and not from what was still on the screen.
  const std::string found = "expect @ = Select:\n", refiled = "press F10\nexpect @ = Add:\n",
                    invoice = "press F9\nopen NV\ngo NV\nenter 1001\n" + found,
                    sheet = "press F9\nopen PROCESS\ngo PN\nenter P501\n" + found + "click Charges\n";
  EXPECT_EQ(play("open PROCESS\nenter 1\ngo NA\nenter RUSK\ngo IF:1\nenter ALF301.A25 | 2000\ngo QT:1\n"
                 "enter 1700\npress F11\n" +
                 found +
                 "click Charges\ngo BIL:1\ntype X\nclick Invoice\nexpect screen NV\npress F9\n"
                 "click Seed\ngo QF:1\nenter 2500\npress F10\nmessage Invoice 1001 charges 2000 L\nanswer\n"
                 "expect @ = Add:\n" +
                 invoice + "expect AM:2 = 70.00\ngo QO:2\nenter 2500\n" + refiled + sheet +
                 "expect CW:1 = 2500\nexpect CC:1 = 87.50\n" + invoice +
                 "go DE:2\npress Ctrl+Delete\ngo QO:2\nenter 100 | CLV12.C3\n" + refiled + sheet +
                 "expect BIL:1 empty\nexpect CC:1 = 87.50\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Two lots were cleaned for Otto, on different days. The first is the wrong one. When he buys wheat after
// all, the second is billed later. Prices are typed for a pound there, but the sheet's is for a bushel.
TEST_F(seed_counter, bills_the_right_sheet) {
  // The prices expected below hold only with this setting, so ASSERT ends the test here if it
  // can't be stored. It must be in place before play starts.
  ASSERT_TRUE(put_setting(company.open(), "UPRICE_IS_PER_LB", "Y"));
  company.close();
  // These steps begin in the first field of an empty PROCESS screen and leave it again by F9, so
  // each use needs its own open before it. The B in U2:2 makes the second output line, the one
  // that is billed, count in bushels.
  const std::string sheet =
      "enter 1,K\ngo IF:1\nenter ALF301.A25 | 500\ngo IT:1\nenter ALF301.SCR | 50 | "
      "ALF301.A31 | 430\ngo U2:2\nenter B\ngo NA\nenter OTTO\npress F10\nexpect DE empty\npress F9\n";
  // Each sheet brings its own day into OD, which tells P501 from P502. Emptying a typed price or a
  // typed amount brings back the sheet's price, 99.9996, instead of leaving the line without one.
  // Once wheat stands on the line, nothing on the invoice comes from P502. Answered N, it is filed
  // without billing the sheet: P501 and P502 can both still be entered on the next invoice, and
  // P502 gives its day 12152026 again.
  EXPECT_EQ(
      play("pass add it now | Y\ntoday 12012026\nopen PROCESS\n" + sheet + "today 12152026\nopen PROCESS\n" +
           sheet +
           "open NV\nenter OTTO\nclick Details\ngo PRO\nenter P501\nexpect OD = 12012026\nclick Sale\n"
           "go QO:1\npress Ctrl+Delete\nclick Details\ngo PRO\nenter P502\nexpect OD = 12152026\nclick Sale\n"
           "go UP:1\nenter 9.99\ngo UP:1\npress Ctrl+A Backspace Enter\nexpect UP:1 = 99.9996\n"
           "go AM:1\nenter 990\ngo AM:1\npress Ctrl+A Backspace Enter\nexpect UP:1 = 99.9996\n"
           "go IN:1\nenter WHT88.W2\npress F10\nmessage No line is from process P502\nanswer N\n"
           "expect NA empty\nclick Details\ngo PRO\nenter P501\nexpect NA = OTTO\ngo PRO\n"
           "press Ctrl+A Backspace Enter\ngo PRO\nenter P502\nexpect OD = 12152026\npress F10\n"
           "expect NA empty\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Otto's sheet was billed by mistake, and the invoice filed. It is free for another one then.
TEST_F(seed_counter, bills_the_right_sheet_on_a_filed_invoice) {
  // PRO already holds a number when right is used. End and Shift+Home select it, so that P502
  // replaces it and isn't typed behind it.
  const std::string found = "expect @ = Select:\n", refiled = "press F10\nexpect @ = Add:\n",
                    right = "click Details\ngo PRO\npress End Shift+Home\nenter P502\n";
  // The first literal is made a std::string because two char pointers can't be joined by +. A
  // filed sheet leaves an empty screen, so one call can follow another without opening PROCESS
  // again.
  const auto cleaned = [](const char* pounds, const char* lot, const char* customer) {
    return std::string(
               "enter 1,K\ngo IF:1\nenter ALF301.A25 | 1000\ngo IT:1\nenter ALF301.SCR | 50 | "
               "ALF301.") +
           lot + " | " + pounds + "\ngo NA\nenter " + customer + "\npress F10\nexpect DE empty\n";
  };
  // P501 is Otto's with 900 pounds in K1, P502 is Linden's with 800 in K2. When PRO of invoice
  // 1001 goes from P501 to P502, Sale has to show K2 and 800, and filing must release P501 so that
  // invoice 1002 can bill it. P502 is taken from then on: typing it on 1002 is refused, and both
  // PRO and the line go back to what they were, P501 and K1.
  EXPECT_EQ(play("pass add it now | Y\npass below cost\nopen PROCESS\n" + cleaned("900", "K1", "OTTO") +
                 cleaned("800", "K2", "LINDEN") +
                 "press F9\nopen NV\nclick Details\ngo PRO\nenter P501\npress F10\nexpect NA empty\ngo NV\n"
                 "enter 1001\n" +
                 found + right +
                 "message Process belongs to Linden\nanswer Y\nclick Sale\nexpect IN:1 = ALF301.K2\n"
                 "expect QS:1 = 800\ngo NA\nenter LINDEN\n" +
                 refiled +
                 "click Details\ngo PRO\nenter P501\nexpect NA = OTTO\npress F10\nexpect NA empty\ngo NV\n"
                 "enter 1002\n" +
                 found + right +
                 "message Process is billed already\nanswer\nexpect PRO = P501\nexpect IN:1 = ALF301.K1\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 290 pounds were typed on the sheet and billed at 4.7059, but 920 came out. The second invoice has a price
// of its own.
TEST_F(seed_counter, charges_what_a_billed_sheet_says_by_now) {
  const std::string found = "expect @ = Select:\n", refiled = "press F10\nexpect @ = Add:\n";
  const auto cleaned = [](const std::string& lot) {
    return "enter 1,K\ngo IF:1\nenter ALF301.A25 | 1000\ngo IT:1\nenter ALF301.SCR | 50 | ALF301." + lot +
           " | 290\ngo NA\nenter OTTO\npress F10\nexpect DE empty\n";
  };
  // typed goes in after the sheet's price has been checked and before the invoice is filed. An
  // empty text leaves the price of 4.7059 as the sheet gave it, other steps can put a price of
  // their own over it.
  const auto billed = [](const std::string& sheet, const std::string& typed) {
    return "enter OTTO\nclick Details\ngo PRO\nenter " + sheet + "\nclick Sale\nexpect UP:1 = 4.7059\n" +
           typed + "press F10\nexpect NA empty\n";
  };
  // The lambda captures by reference because it uses found. The sheet is filed in spite of the
  // message, so from here on sheet and invoice tell different quantities until the invoice is
  // filed again.
  const auto put_right = [&](const std::string& sheet) {
    return "go PN\nenter " + sheet + "\n" + found + "go QT:2\nenter 920\npress F10\n" +
           "message has charged for this seed\nanswer\nexpect @ = Add:\n";
  };
  // For 1001 the question names 920 pounds and the price that goes with them, 1.6495. N files the
  // invoice unchanged, so 4.7059 is still there. Typing 920 by hand brings the same price: 920
  // times 1.6495 is 1,517.54. On 1002 the price of 5.00 was typed, so Y changes the quantity to
  // 920 and leaves 5.0000 alone. Voiding P502 at the end must ask first, as 1002 has charged for
  // its seed.
  EXPECT_EQ(
      play("pass add it now | Y\npass below cost\npass used at its former cost\nopen PROCESS\n" +
           cleaned("K1") + cleaned("K2") + "press F9\nopen NV\n" + billed("P501", "") +
           billed("P502", "go UP:1\nenter 5.00\n") + "press F9\nopen PROCESS\n" + put_right("P501") +
           put_right("P502") + "press F9\nopen NV\ngo NV\nenter 1001\n" + found +
           "press F10\nmessage 920 L ALF301.K1 at 1.6495\nanswer N\nexpect @ = Add:\ngo NV\nenter 1001\n" +
           found +
           "expect UP:1 = 4.7059\ngo QO:1\nenter 920\nexpect UP:1 = 1.6495\nexpect AM:1 = 1,517.54\n" +
           refiled + "go NV\nenter 1002\n" + found +
           "press F10\nmessage 920 L ALF301.K2\nanswer Y\nexpect @ = Add:\ngo NV\nenter 1002\n" + found +
           "expect QS:1 = 920\nexpect UP:1 = 5.0000\npress F9\nopen PROCESS\ngo PN\nenter P502\n" + found +
           "press F8\nmessage or delete\nanswer V\nmessage Invoice 1002 has charged for this seed\nanswer "
           "N\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 400 pounds are 8 bags. Whoever put only the unit right charged 400 of them.
TEST_F(seed_counter, asks_what_a_sheets_pounds_are_in_bags) {
  // Changing only UM:1 leaves the 400 in the quantity as it is, now read as 400 bags. The steps
  // given by the caller decide whether that is noticed at filing or put right by hand.
  const auto billed = [](const char* steps) {
    return std::string(
               "enter OTTO\nclick Details\ngo PRO\nenter P501\nclick Sale\nexpect QS:1 = 400\n"
               "go UM:1\nenter U\n") +
           steps;
  };
  // 400 pounds in bags of 50 are 8. Y puts 8 on the line and keeps the amount: 8 times 88.89 and
  // 400 times 1.7778 are both 711.12. Going back to L asks again and gives 400 with the same
  // amount. The invoice is then deleted, not just left, because the second round has to bill P501
  // once more.
  EXPECT_EQ(play("pass add it now | Y\npass below cost\npass Abandon | Y\nopen PROCESS\nenter 1,K\ngo IF:1\n"
                 "enter ALF301.A25 | 500\ngo IT:1\nenter ALF301.SCR | 50 | ALF301.K1 | 400\ngo TH:2\n"
                 "enter 50LB BAG\ngo NA\nenter OTTO\npress F10\nexpect DE empty\npress F9\nopen NV\n" +
                 billed("press F10\nmessage Process P501 says\nanswer Y\nexpect NA empty\ngo NV\nenter 1001\n"
                        "expect @ = Select:\nexpect QS:1 = 8\nexpect AM:1 = 711.12\n"
                        "go UM:1\nenter L\npress F10\nmessage Process P501 says\nanswer Y\n"
                        "expect @ = Add:\ngo NV\nenter 1001\nexpect @ = Select:\nexpect QS:1 = 400\n"
                        "expect AM:1 = 711.12\npress F8\nmessage or delete\nanswer D\nexpect @ = Add:\n") +
                 // Who has typed the quantity, too, isn't asked.
                 billed("go QO:1\nenter 8\npress F10\nexpect NA empty\n")),
            "");
  EXPECT_EQ(company.check(), "");
}

// 430 pounds for Otto went into K1, in bags of 25 pounds, and not into K2, of which they were sold.
TEST_F(seed_counter, sells_the_lot_that_is_right_on_a_billed_sheet) {
  const std::string found = "expect @ = Select:\n";
  EXPECT_EQ(
      play("pass add it now | Y\npass below cost\npass has charged for this seed\npass Others have taken\n"
           "open PROCESS\nenter 1,K\ngo IF:1\nenter ALF301.A25 | 500\ngo IT:1\n"
           "enter ALF301.SCR | 50 | ALF301.K2 | 430\ngo NA\nenter OTTO\npress F10\nexpect DE empty\n"
           "press F9\nopen NV\nenter OTTO\nclick Details\ngo PRO\nenter P501\nclick Sale\npress F10\n"
           "expect NA empty\npress F9\nopen PROCESS\ngo PN\nenter P501\n" +
           found +
           "go IT:2\nenter ALF301.K1\ngo TH:2\nenter 25LB BAG\npress F10\nexpect @ = Add:\npress F9\n"
           "open NV\ngo NV\nenter 1001\n" +
           found + "press F10\nmessage 430 L ALF301.K1 at\nanswer Y\nexpect @ = Add:\ngo NV\nenter 1001\n" +
           found +
           "expect IN:1 = ALF301.K1\nexpect IN:2 empty\nexpect QS:1 = 430\nclick Shipping\n"
           "expect PK:1 = 25LB BAG\npress F10\nexpect @ = Add:\npress F9\nopen LOT\nenter ALF301.K2\n"
           "expect ONHAND empty\npress F9\nopen PROCESS\ngo PN\nenter P501\n" +
           found +
           "go NA\nenter RUSK\npress F10\nmessage Invoice 1001 has charged Otto & Sons Turf for\nanswer\n"
           "expect @ = Add:\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Nothing has gone into A32 yet: neither a pound of it nor the treatment is charged.
TEST_F(seed_counter, bills_nothing_for_a_sheets_line_without_a_quantity) {
  EXPECT_EQ(play("pass add it now | Y\npass below cost\nopen PROCESS\nenter 1,K\ngo IF:1\n"
                 "enter ALF301.A25 | 500\ngo IT:1\nenter ALF301.SCR | 50 | ALF301.A31 | 430\n"
                 "enter ALF301.A32\ngo IT:4\nenter TREAT\ngo NA\nenter OTTO\npress F10\nexpect DE empty\n"
                 "press F9\nopen NV\nenter OTTO\nclick Details\ngo PRO\nenter P501\nclick Sale\n"
                 "expect IN:2 = ALF301.A32\nexpect QS:2 = 0\nexpect AM:2 empty\nexpect IN:3 = TREAT\n"
                 "expect AM:3 empty\npress F10\nexpect NA empty\n"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(seed_counter, tells_that_a_sheets_only_line_is_not_billed) {
  // A31 stands at IT:1 here, where the sheets billed above have ALF301.SCR, and no invoice line is
  // made from that place. The number stays in PRO after the message, so that whoever typed it sees
  // which sheet was meant.
  EXPECT_EQ(play("pass add it now | Y\npass below cost\nopen PROCESS\nenter 1,K\ngo IF:1\n"
                 "enter ALF301.A25 | 500\ngo IT:1\nenter ALF301.A31 | 480\ngo NA\nenter OTTO\npress F10\n"
                 "expect DE empty\npress F9\nopen NV\nenter OTTO\nclick Details\ngo PRO\nenter P501\n"
                 "message Process has no lines to bill\nanswer\nexpect PRO = P501\n"),
            "");
}

// Linden is a licensed grower, and so is Rusk.
TEST_F(seed_counter, sells_no_licensed_variety_to_a_customer_who_came_later) {
  // The refusal comes at filing and leaves the rye on its line, so the same invoice can be tried
  // with another customer without typing it again.
  const std::string refused =
                        "press F10\nmessage Customer is NOT AUTHORIZED\nanswer\nexpect IN:1 = RYE7.R9\n",
                    filed = "press F10\nexpect NA empty\n";
  // Otto is refused on a new invoice and also when he is put on one that was filed for Rusk. With
  // Rusk as the one who sows, in EU:1, Otto may buy: the licence of the grower is what counts. At
  // the end only PR is changed, after Rusk's leave for RYE7 was set to N, and the filing must not
  // test the licence anew.
  EXPECT_EQ(play("pass Prebuy\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | RYE7.R9\ngo NA\nenter OTTO\n" +
                 refused + "go NA\nenter RUSK\n" + filed + "go NV\nenter 1001\ngo NA\nenter OTTO\n" +
                 refused + "click Shipping\ngo EU:1\nenter RUSK\n" + filed +
                 // What was sold stays so when his licence has run out.
                 "press F9\nopen AR\nenter RUSK\nclick Varieties\nexpect ITEM:3 = RYE7\ngo MAYBUY:3\ntype N\n"
                 "press F10\nexpect CODE empty\npress F9\nopen NV\ngo NV\nenter 1001\ngo PR\nenter X\n" +
                 filed),
            "");
}

TEST_F(seed_counter, finds_invoices_by_their_terms) {
  // No terms are typed on the invoice, so the NET 30 it is found by was filled in by the program.
  // Home and Shift+End select whatever TE shows already, so that the typed text replaces it.
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 100 | CLV12.C3\npress F10\nexpect NA empty\ngo TE\n"
                 "press Home Shift+End\ntype NET 30\npress F4 F3\nexpect NV = 1001"),
            "");
}

// 925.3 pounds of pure live seed are 1,000 pounds in bags.
TEST_F(seed_counter, gives_each_bag_of_pure_live_seed_a_pallet_tag) {
  // The 1,000 pounds in bags give 20 tags, 50 pounds for each. Reckoned from the 925.3 that are
  // sold they would be 18.5 bags and end at the 19th tag, so the entry in P1:20 and the empty
  // P1:21 show which weight is used.
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 1000 | ALF301.A26\nclick Seed\ngo PL:1\n"
                 "expect QS:1 = 925.3\nclick Shipping\ndouble-click PT:1\nexpect P1:20 = 2600208\nexpect "
                 "P1:21 empty"),
            "");
}

// 640 bags of flats lie there. What the invoice has taken already is there for its next version.
TEST_F(seed_counter, warns_when_a_lot_has_too_little) {
  const int db = company.open();
  // With this setting the message comes as soon as a quantity is typed. The test below that leaves
  // it alone gets its question at filing.
  ASSERT_TRUE(put_setting(db, "NEG", "Y"));
  company.close();
  // 700 is over the 640 at once. 600 and 50 each fit, but they are 650 together, so the lines of
  // one lot have to be added up. After 600 are filed only 40 are left in the lot, and yet 640 must
  // be accepted on the same invoice: its own 600 are given back before the comparison.
  EXPECT_EQ(
      play(
          "open NV\nenter LINDEN\ngo QO:1\nenter 700 | CRN4210.4210-F\nmessage Lot has insufficient\nanswer\n"
          "go QO:1\nenter 600\ngo QO:2\nenter 50 | CRN4210.4210-F\nmessage Lot has insufficient\nanswer\n"
          "go QO:2\npress Ctrl+Del\npress F10\nexpect NA empty\ngo NV\nenter 1001\ngo QO:1\nenter 640\n"
          "expect AM:1 = 154,240.00\npress F7 Escape\npress "
          "F10\nexpect NA empty"),
      "");
}

// Other companies are told when they file: most often the lot is a wrong one.
TEST_F(seed_counter, asks_before_more_is_sold_than_a_lot_has) {
  // change ends with the cursor in QO:1, so the next step can be a bare enter with the new
  // quantity.
  const std::string change = "go NV\nenter 1001\nexpect @ = Select:\ngo QO:1\n",
                    filed = "press F10\nexpect NA empty\n";
  // All lines of the lot count: 600 and 50 are refused, 600 and 40 fit exactly. 645 is asked
  // about, but going down from there to 643 isn't, though it is still over 640. Restoring the
  // voided invoice asks again, as 100 bags were sold meanwhile and 540 are left. Negative
  // purchases, cleaning and blending take from lots too and ask likewise. Blend M7 fits with 800
  // of 850 pounds, but once it is voided and 100 have gone back to the supplier, restoring it
  // meets only 750.
  EXPECT_EQ(
      play("pass Quantity on Hand\npass Split this line | N\nopen NV\nenter LINDEN\ngo QO:1\nenter 600 | "
           "CRN4210.4210-F | 50 | "
           "CRN4210.4210-F\npress F10\n"
           "message CRN4210.4210-F has 640 Units, and 650 are taken\nanswer N\nexpect at IN:1\n"
           "go QO:2\nenter 40\n" +
           filed + change +
           "enter 605\npress F10\nmessage has 640 Units, and 645\n"
           "answer Y\nexpect NA empty\n" +
           change + "enter 603\n" + filed + change +
           "press F8\nmessage or delete\nanswer V\nexpect @ = Add:\nenter LINDEN\ngo QO:1\n"
           "enter 100 | CRN4210.4210-F\n" +
           filed + change +
           "press F8\nmessage or delete\nanswer U\nmessage has 540 Units, and 643 are taken\nanswer N\npress "
           "F9\n"
           "open VB\nenter BASIN | X-1 | -50 | ALF301.A20\npress F10\n"
           "message ALF301.A20 has 0 Lbs, and 50 are taken\nanswer N\nexpect at IN:1\npress F6 F9\n"
           "open PROCESS\nenter 8\n"
           "go IF:1\nenter ALF301.A20 | 100\ngo IT:1\nenter ALF301.A26\npress F10\n"
           "message ALF301.A20 has 0 Lbs, and 100 are taken\nanswer N\nexpect at IF:1\npress F6\npress F9\n"
           "open BLEND\ngo IF:1\nenter ALF301.A23 | 900\ngo IT:1\nenter PLOT1.P1\npress F10\n"
           "message ALF301.A23 has 850 Lbs, and 900 are taken\nanswer N\nexpect at IF:1\n"
           "go PN\nenter M7\ngo QF:1\nenter 800\npress F10\nexpect IF:1 empty\n"
           "go PN\nenter M7\npress F8\nmessage or delete\nanswer V\nexpect @ = Add:\npress F9\n"
           "open VB\nenter BASIN | X-2 | -100 | ALF301.A23\npress F10\nexpect NM empty\npress F9\n"
           "open BLEND\ngo PN\nenter M7\npress F8\nmessage or delete\nanswer U\n"
           "message ALF301.A23 has 750 Lbs, and 800 are taken\nanswer N\nexpect @ = Select:\n"),
      "");
}

// Its bill comes later. Nor is everybody asked who sells what somebody else has oversold.
TEST_F(seed_counter, sells_seed_that_is_still_to_come) {
  const std::string filed = "press F10\nexpect NA empty\n";
  // Nothing has come in for SOY24.K1 yet, and selling 10 of it asks nothing. The corn lot has 640,
  // so the first sale that passes it is asked about. The last invoice sells 5 more from both lots,
  // which are below zero by then, and is filed without a question.
  EXPECT_EQ(play("open LOT\nenter K1 | SOY24\npress F10\npress F9\nopen NV\nenter LINDEN\ngo QO:1\n"
                 "enter 10 | SOY24.K1\n" +
                 filed + "enter LINDEN\ngo QO:1\nenter 650 | CRN4210.4210-F\npress F10\n" +
                 "message has 640 Units, and 650 are taken\nanswer Y\nexpect NA empty\n" +
                 "enter LINDEN\ngo QO:1\nenter 5 | CRN4210.4210-F | 5 | SOY24.K1\n" + filed),
            "");
}

// What a double-click opens, the desktop's program gets as one argument.
TEST_F(seed_counter, opens_the_paper_of_a_line) {
  // The blank, the umlaut, the apostrophe and the semicolon are the point of this name: a shell
  // that got it without proper quoting would split it or run its end as another command.
  const std::filesystem::path desktop = company.folder / "xdg-open", opened = company.folder / "opened",
                              paper = company.folder / "prüfung o'hara; b7.pdf";
  // This stands in for the desktop's opener and writes down how many arguments it got, then the
  // first one. The stream is a temporary, so the file is written and closed at the end of the
  // statement, before anything tries to run it.
  std::ofstream(desktop) << "#!/bin/sh\necho \"$#: $1\" >>'" << opened.string() << "'\n";
  // A new file has no right to be executed, and the search through PATH passes over one that lacks
  // it.
  std::filesystem::permissions(desktop, std::filesystem::perms::owner_all);
  std::ofstream(paper) << "%PDF";
  // Copied into a string, because the pointer from getenv may no longer be valid once setenv has
  // changed the variable.
  const std::string before = std::getenv("PATH");
  // The folder goes in front so that this xdg-open is found before one that is installed. The rest
  // of PATH stays, as other programs may be needed.
  setenv("PATH", (company.folder.string() + ":" + before).c_str(), 1);
  // The name is typed without its ending, and the file that is opened has .pdf. The wait gives the
  // started script time to write its line, since it runs as a process of its own. A name without a
  // file must bring the message.
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | BRM40.B7\nclick Costs\ngo PDF:1\n"
                 "enter prüfung o'hara; b7\ngo QO:1\ndouble-click PDF:1\nwait 500\ngo PDF:1\nenter none\n"
                 "go PDF:1\npress F1\nmessage PDF file not found\nanswer"),
            "");
  // The environment belongs to the whole process, so later tests would find the changed PATH.
  // EXPECT_EQ above doesn't leave the test when it fails, so this line is reached then too.
  setenv("PATH", before.c_str(), 1);
  std::string told;
  std::getline(std::ifstream(opened), told);
  // The count of 1 shows that the blanks didn't split the path, and the rest that not one
  // character of it was lost or escaped twice.
  EXPECT_EQ(told, "1: " + paper.string());
}

TEST_F(seed_counter, puts_no_pallet_tag_on_two_pallets) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 2 | CRN4210.4210-F\nclick Shipping\ngo PT:1\n"
                 "enter 4711,4729\ngo PT:1\npress Ctrl+G\nexpect PT:1 = 4711,4729\nexpect PT:2 empty\n"
                 "press F10\nexpect NA empty\ngo NV\nenter 1001\nexpect @ = Select:\npress Alt+F10\n"
                 "message Copy\nanswer Y\nexpect PT:1 empty\n"),
            "");
}

// 5,364.92 are 4,023.69 at home, and what was posted line by line comes to 4,023.70.
TEST_F(seed_counter, has_a_foreign_cash_sale_paid_when_it_is_filed_again) {
  // 5,364.92 times 0.75 is 4,023.69 exactly, while rounding each line first gives a cent more. The
  // second filing changes only PR, so a cent left open would come from this rounding alone. The
  // check of the company after it has to find nothing.
  EXPECT_EQ(
      play("pass below cost\npass has been paid\nopen NV\ngo NA\nenter OTTO\ngo FX\nenter CAD\ngo QO:1\n"
           "enter 0.75 | ALF301.A27 | 250 | WHT88.W2\ngo IN:3\nenter PASTMIX\ngo QO:4\n"
           "enter 10 | CLV12.C3 | 2.25 | BRM40.B7\ngo TE\nenter CASH\npress F10\nexpect NA empty\n"
           "go NV\nenter 1001\nexpect GT = 5,364.92\ngo PR\nenter PO-1\npress F10\nexpect NA empty\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// The invoice itself has taken the last of the bluegrass from its place.
TEST_F(seed_counter, ships_from_the_place_that_the_filed_invoice_has_emptied) {
  EXPECT_EQ(play("open NV\nenter OTTO\ngo QO:1\nenter 250 | ALF301.A27 | 100 | BIGBLUE.N1\npress F10\n"
                 "expect NA empty\ngo NV\nenter 1001\ngo IN:1\nenter BIGBLUE.N1\nclick Shipping\n"
                 "expect PK:1 = 50LB BAG\nexpect LOC:1 = WH2\n"),
            "");
}

// The marked test of the lot isn't the newest.
TEST_F(seed_counter, tells_the_day_of_the_test_that_counts) {
  // The second test is added with its own day and 80 percent, and the X in GUSED:2 marks it. GE:1
  // and TD:1 on the invoice must both come from that one row. Otherwise the line would show the
  // percentage of one test with the day of another.
  EXPECT_EQ(
      play("open LOT\nenter CLV12.C3\nclick Tests\ngo GDATE:2\nenter 03012025 | 80\ngo GUSED:2\ntype X\n"
           "press F10\nexpect CODE empty\npress F9\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | CLV12.C3\n"
           "expect GE:1 = 80.00\nexpect TD:1 = 03012025\n"),
      "");
}

TEST_F(seed_counter, ships_from_where_the_lot_lies_when_it_is_typed_once_more) {
  // Entering the same lot again sets the line up anew, and the place has to be filled in again as
  // on the first time.
  EXPECT_EQ(
      play("pass Prebuy\npass Calculate a discount | N\nopen NV\nenter RUSK\ngo QO:1\n"
           "enter 25 | CRN4210.4210-F\ngo IN:1\nenter CRN4210.4210-F\nclick Shipping\nexpect LOC:1 = WH1\n"),
      "");
}

// The fee for a bag is the same whatever its lot is counted in.
TEST_F(seed_counter, owes_a_trait_fee_for_each_bag_also_of_corn_that_is_kept_in_pounds) {
  // The lot comes in by a purchase of 1000 pounds, so L is its own unit, and the sale is by the
  // bag, U. Rusk's 38.5000 is the same fee that he owes for a bag of CRN4210.4210-F, a lot that is
  // counted in bags.
  EXPECT_EQ(
      play("pass Prebuy\npass add it now | Y\nopen VB\nenter BASIN | K-1\ngo UM:1\nenter L\ngo QO:1\nenter "
           "1000\n"
           "go IN:1\nenter CRN4210.K1\ngo UP:1\nenter 2.00\npress F10\nexpect NM empty\npress F9\nopen NV\n"
           "enter RUSK\ngo UM:1\nenter U\ngo QO:1\nenter 10\ngo IN:1\nenter CRN4210.K1\nclick Fees\n"
           "expect TFP:1 = 38.5000\n"),
      "");
}

// The fee is for the trait's owner, by the agreement of whoever sows the seed: 38.50 a bag for Rusk, 35.00
// for Linden. By the bushel it has more decimals than the cents of one invoice tell.
TEST_F(seed_counter, owes_for_a_trait_what_the_grower_has_agreed_on) {
  // 3.3 bushels at 42.5810 are 140.5173, posted as 140.52. Divided by 3.3 again that would be
  // 42.5818, so the fee has to be kept with its decimals and not worked out from the posted
  // amount. With nothing shipped there is no amount at all to work it out from, and the fee must
  // still be there.
  EXPECT_EQ(play("pass Customer has Prebuy\nopen NV\nenter RUSK\ngo QO:1\nenter 3.3 | CRN4210.4210-F\n"
                 "expect TFP:1 = 38.5000\ngo NA\nenter LINDEN\nexpect ZO:1 = VALLEY\nexpect TFP:1 = 35.0000\n"
                 "click Shipping\ngo EU:1\nenter RUSK\nexpect ZO:1 = PLAINS\nexpect TFP:1 = 38.5000\n"
                 "click Sale\ngo UM:1\nenter B\nexpect TFP:1 = 42.5810\npress F10\nexpect NA empty\n"
                 "go NV\nenter 1001\nexpect @ = Select:\nexpect TFP:1 = 42.5810\n"
                 "go QS:1\nenter 0\npress F10\nexpect NA empty\n"  // shipped later
                 "go NV\nenter 1001\nexpect @ = Select:\nexpect TFP:1 = 42.5810\n"),
            "");
}

// Both lines are for Rusk. In truth they are for Linden.
TEST_F(seed_counter, owes_for_traits_what_whoever_sows_all_lines_has_agreed_on) {
  EXPECT_EQ(play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F | 5 | CRN4210.4210-R\n"
                 "click Shipping\ngo EU:1\nenter RUSK\ngo EU:2\nexpect EU:2 = RUSK\n"
                 "expect ZO:2 = PLAINS\nexpect TFP:2 = 38.5000\npress F10\nexpect NA empty\n"
                 "pass add it now | N\ngo NV\nenter 1001\nclick Shipping\ngo EU:1\nenter XQZY\n"
                 "go EU:1\nenter LINDEN\nexpect EU:2 = LINDEN\n"
                 "expect ZO:2 = VALLEY\nexpect TFP:2 = 35.0000\n"),
            "");
}

// 30.00 a bag was agreed for this sale. A bag has 80,000 seeds.
TEST_F(seed_counter, owes_the_fee_for_a_trait_that_was_typed) {
  // By the thousand seeds 30.00 becomes 30 divided by 80, or 0.3750, and by the bag it is 30.0000
  // again, also after the same lot is typed once more. A different trait or owner ends the
  // agreement for this sale: the fee then comes from the owner's list, 38.50 for PLAINS and 35.00
  // for VALLEY.
  EXPECT_EQ(
      play("open NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\nclick Fees\ngo TFP:1\nenter 30\n"
           "click Seed\ngo TR:1\nenter FS\ngo UM:1\nenter M\nclick Fees\nexpect TFP:1 = 0.3750\n"
           "go UM:1\nenter U\ngo IN:1\nenter CRN4210.4210-F\nexpect TFP:1 = 30.0000\n"
           "go TRA:1\nenter BEANS3\nexpect ZO:1 = PLAINS\nexpect TRA:1 = BEANS3\nexpect TFP:1 = 38.5000\n"
           "go ZO:1\nenter VALLEY\ngo TRA:1\nenter HERB2\nexpect ZO:1 = VALLEY\nexpect TFP:1 = 35.0000\n"),
      "");
}

// Both are those of a bag, and were typed while pounds stood there by mistake.
TEST_F(seed_counter, keeps_a_typed_fee_and_cost_when_the_unit_is_put_right) {
  // In the test above a fee typed for a bag is converted when the unit becomes M. Here the unit
  // goes from L to U after fee and cost were typed, and both figures must stand as typed: 30 and
  // 110.00.
  EXPECT_EQ(play("pass below cost\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | CRN4210.4210-F\ngo UM:1\nenter "
                 "L\nclick Fees\n"
                 "go TFP:1\nenter 30\nclick Costs\ngo UC:1\nenter 110.00\ngo UM:1\nenter U\n"
                 "expect UC:1 = 110.0000\nclick Fees\nexpect TFP:1 = 30.0000\n"),
            "");
}

// Linden owes 38,420.00 before and after.
TEST_F(seed_counter, copies_an_invoice_outside_the_books_as_one) {
  const std::string owes = "press F9\nopen AR\nenter LINDEN\nclick Account\nexpect BALANCE = 38,420.00\n";
  // The copy gets a number of its own, 1002, and must take over the 7 in FL. Without it the copy
  // would be filed as an ordinary invoice and raise what Linden owes.
  EXPECT_EQ(
      play("pass Copy this record | Y\nopen NV\nenter LINDEN\ngo QO:1\nenter 100 | SWG5.S1\nclick Details\n"
           "go FL\nenter 7\npress Alt+F10\nexpect NV = 1002\nexpect FL = 7\npress F10\nexpect NA empty\n" +
           owes),
      "");
  EXPECT_EQ(company.check(), "");
}

// Pine has agreed on nothing: then each trait costs what its first agreement says. Bags that replace lost
// ones are his for nothing, but their traits are owed.
TEST_F(seed_counter, owes_for_all_traits_also_without_an_agreement) {
  // The fees of both traits are added: 38.50 and 4.00 make 42.50 for Pine, 35.00 and 4.00 make
  // 39.00 for Linden. A discount of 150 percent is refused and the cursor goes back to DS. With
  // 100 percent the total is 0.00, but the 10 bags still put 390.00 into account 5400.
  EXPECT_EQ(
      play("open INVENTORY\nenter CRN4210\nclick Fees\ngo TRAIT:2\nenter DRY1 | PLAINS=4.00\n"
           "press F10\nexpect @ = Filed. Add:\npress F9\npass ORGANIC\nopen NV\nenter PINE\ngo QO:1\n"
           "enter 10 | CRN4210.4210-F\nexpect TFP:1 = 42.5000\ngo NA\nenter LINDEN\n"
           "expect TFP:1 = 39.0000\nclick Fees\ngo DS:1\nenter 150\npress F10\nmessage more than 100 %\n"
           "answer\nexpect at DS\nenter 100\nexpect GT = 0.00\npress F10\n"
           "expect NA empty\npress F9\nopen GL\nenter 5400\nexpect BALANCE = 390.00\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// 38.50 for a bag of 80,000 seeds are 0.48125 for a thousand. The owner of the trait gets 385.00 for 10 bags,
// also when the invoice is put right after his fee has changed, and nothing when they have come back.
TEST_F(seed_counter, owes_as_much_for_a_trait_by_the_thousand_seeds_as_by_the_bag) {
  const std::string filed = "press F10\nexpect NA empty\npress F9\n",
                    owes = "open GL\nenter 5400\nexpect BALANCE ";
  // 800 thousand seeds are 10 bags of 80,000. The screen shows 0.4813, and 800 times that would be
  // 385.04, so the 385.00 in account 5400 proves that the rounded figure isn't what is posted.
  // After the fee rises to 42.00 only PR is changed on the invoice, and the account mustn't go to
  // 420.00. The return of 800 thousand on a memo for invoice 1001 takes out exactly what was put
  // in and leaves the account empty.
  EXPECT_EQ(play("open NV\nenter OTTO\ngo QO:1\nenter 10 | CRN4210.4210-F\ngo UM:1\nenter M\n"
                 "go QO:1\nenter 800\nexpect TFP:1 = 0.4813\n" +
                 filed + owes +
                 "= 385.00\npress F9\nopen INVENTORY\nenter CRN4210\nclick Fees\ngo TRAIT:1\n"
                 "press Enter\npress Home Shift+End\nenter PLAINS=42.00\npress F10\nexpect @ = Filed. Add:\n"
                 "press F9\nopen NV\ngo NV\nenter 1001\nexpect @ = Select:\ngo PR\nenter 4711\n" +
                 filed + owes +
                 "= 385.00\npress F9\nopen ARMEMO\nenter OTTO\nclick Details\ngo TO\n"
                 "enter 1001\nclick Sale\ngo QO:1\nenter -10 | CRN4210.4210-F\ngo UM:1\nenter M\n"
                 "go QO:1\nenter -800\n" +
                 filed + owes + "empty\n"),
            "");
}

// Else the invoice would be taxed as if it stayed at the customer's place.
TEST_F(seed_counter, files_no_invoice_for_a_place_that_nobody_knows) {
  const std::string refused = "press F10\nmessage Name error\nanswer\n";
  // An unknown name is caught in ST and in EU alike, and the cursor goes to the field at fault. An
  // empty EU is allowed: once the name is deleted, the invoice is filed.
  EXPECT_EQ(play("pass add it now | N\nopen NV\nenter LINDEN\ngo QO:1\nenter 10 | CLV12.C3\ngo ST\n"
                 "enter XQZY\n" +
                 refused + "expect at ST\nenter RUSK\nclick Shipping\ngo EU:1\nenter XQZY\n" + refused +
                 "expect at EU\npress Delete Enter\npress F10\nexpect NA empty\n"),
            "");
}

// He tells first where the seed goes. Rusk's shop is no place for what Pine buys.
TEST_F(seed_counter, keeps_the_place_that_was_typed_whoever_the_customer_is) {
  // HOLM stays through two changes of customer. RUSK-E was typed as well, but it belongs to Rusk,
  // so it is cleared when Pine takes his place.
  EXPECT_EQ(play("pass Prebuy\npass ORGANIC\nopen NV\nclick Details\ngo ST\nenter HOLM\ngo NA\nenter OTTO\n"
                 "expect ST = HOLM\ngo NA\nenter RUSK\nexpect ST = HOLM\n"
                 "go ST\nenter RUSK-E\ngo NA\nenter PINE\nexpect ST empty\n"),
            "");
}

TEST_F(seed_counter, tells_of_all_lines_at_once) {
  // Both lines ship 12 where 10 were ordered. One message and one answer have to do for the two of
  // them, and the invoice is filed right after.
  EXPECT_EQ(
      play("open KO\nenter LINDEN\ngo FL\nenter 3\ngo OQ:1\nenter 10 | CRN4210 | 10 | SOY24\npress F10\n"
           "expect NA empty\npress F9\nopen NV\nenter LINDEN\nclick Shipping\ngo KO:1\nenter 26001\n"
           "click Sale\ngo IN:1\nenter CRN4210.4210-F\ngo QS:1\nenter 12\ngo IN:2\n"
           "enter SOY24.24-01\ngo QS:2\nenter 12\npress F10\nmessage SOY24.24-01 on invoice greater "
           "than order\nanswer\nexpect NA empty\n"),
      "");
}

// Rye is for licensed growers.
TEST_F(seed_counter, keeps_nothing_of_a_variety_that_is_refused) {
  EXPECT_EQ(
      play("open NV\nenter OTTO\ngo QO:1\nenter 10 | CLV12.C3\ngo QO:2\nenter 10 | RYE7.R9\n"
           "message NOT AUTHORIZED\nanswer\nexpect IN:2 empty\npress F10\nmessage Line 2 has a quantity\n"
           "answer N\nexpect QO:2 = 10\npress F10\nmessage Line 2 has a quantity\nanswer Y\n"
           "expect NA empty\ngo NV\nenter 1001\nexpect QO:1 = 10\nexpect QO:2 empty\npress F6\n"
           "enter OTTO\ngo QO:1\nenter 10 | BRM40.B7 | 5 | BRM40.B7\ngo IN:1\nenter RYE7.R9\n"
           "message NOT AUTHORIZED\nanswer\nexpect SU = 17.90\n"),
      "");
}

// Pine Ridge has got 40 bags for the 255.00 that 50 cost. Then the list falls to that for fewer, and to
// 240.00.
TEST_F(seed_counter, keeps_what_was_agreed_though_the_list_has_it_for_another_quantity) {
  const std::string filed = "press F10\nexpect NA empty\n";
  // The copy with 45 bags keeps the typed 255.00: 45 times 255 is 11,475.00. Invoice 1002 was
  // filed with 60 bags at the list's 255.00, and the list price changes afterwards. 58 bags still
  // cost 14,790.00, or 255.00 each. Changing to pounds converts the agreed price and doesn't look
  // up a new one: 3000 at 5.03625 are 15,108.75, and that is 255.00 for a bag of about 50.63
  // pounds.
  EXPECT_EQ(
      play("pass ORGANIC\npass Calculate a discount | N\npass Abandon | Y\nopen NV\nenter PINE\ngo QO:1\n"
           "enter 40 | CRN4210.4210-F\ngo UP:1\nenter 255\n" +
           filed +
           "go NV\nenter 1001\nexpect @ = Select:\npress Alt+F10\nmessage Copy\nanswer Y\ngo QO:1\nenter "
           "45\nexpect GT = 11,475.00\npress F6\n"
           "enter PINE\ngo QO:1\nenter 60 | CRN4210.4210-F\n" +
           filed +
           "press F9\nopen INVENTORY\nenter CRN4210\nclick Prices\ngo PRICE:1\nenter 255\ngo PRICE:3\n"
           "enter 240\npress F10\nexpect @ = Filed. Add:\npress F9\nopen NV\ngo NV\nenter 1002\n"
           "expect @ = Select:\ngo QO:1\nenter 58\nexpect GT = 14,790.00\n"
           "go UM:1\nenter L\ngo QO:1\nenter 3000\nexpect GT = 15,108.75\n"),
      "");
}

// Linden has 10 % and his own trait agreement, Rusk pays no tax. Neither is left to whoever comes after one
// who was refused: Otto pays 2,410.00 for 10 bags, and 5.5 % tax.
TEST_F(seed_counter, leaves_nothing_of_a_former_customer_on_the_lines) {
  // refused leaves the customer empty for a moment, and what the former one brought along must be
  // gone by the time Otto comes. otto ends in the middle of an expect, so that each use can name
  // its own field.
  const std::string refused = "go NA\nenter BRIGHT\nexpect NA empty\n", otto = "go NA\nenter OTTO\nexpect ";
  // Linden's 10 percent turn 2,410.00 into 2,169.00. For Otto the full 2,410.00 must come back,
  // and the owner of the trait is cleared. On the order 5.5 percent of 2,410.00 are 132.55, which
  // makes 2,542.55. The last part begins with Rusk, so that his freedom from tax is what could be
  // left behind.
  EXPECT_EQ(
      play("pass hold on all | N\npass Abandon | Y\npass Prebuy\nopen AR\nenter LINDEN\nclick Account\n"
           "go DISCOUNT\nenter 10\npress F10\nexpect CODE empty\npress F9\nopen NV\nenter LINDEN\n"
           "go QO:1\nenter 10 | CRN4210.4210-F\nexpect SU = 2,169.00\n" +
           refused + otto + "SU = 2,410.00\nexpect ZO:1 empty\npress F9\nopen KO\nenter LINDEN\ngo OQ:1\n" +
           "enter 10 | CRN4210.4210-F\nexpect GT = 2,169.00\n" + refused + otto +
           "GT = 2,542.55\npress F9\nopen KO\nenter RUSK\ngo OQ:1\nenter 10 | CRN4210.4210-F\n" + refused +
           otto + "WG = 132.55\n"),
      "");
}

// Ten totes of 2000 pounds cost as much as ten pounds.
TEST_F(seed_counter, tells_who_counts_packages_without_a_size) {
  // Without a package that tells its size, a unit counts as one pound. The size is read only where
  // it comes first: TOTE 2000LB brings the message once more, while 2000LB TOTE is understood and
  // makes 10 times 2000, or 20,000 pounds.
  EXPECT_EQ(play("pass Prebuy\nopen NV\nenter RUSK\ngo QO:1\nenter 10 | ALF301.A25\ngo UM:1\nenter U\n"
                 "message each unit counts as 1 Lb\nanswer\nclick Shipping\ngo PK:1\nenter TOTE 2000LB\n"
                 "message each unit counts as 1 Lb\nanswer\ngo PK:1\nenter 2000LB TOTE\nclick Costs\n"
                 "expect LB:1 = 20,000\n"),
            "");
}

}
