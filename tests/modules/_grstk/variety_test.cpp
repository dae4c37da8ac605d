// The screen on which a seed company keeps its varieties.
#include "tables/variety.h"
#include <gtest/gtest.h>
#include <thread>
#include "masters/masters.h"
#include "rightskit/rightskit.h"
#include "seedstock/carried_forward.h"
#include "seedstock/figures.h"
#include "seedstock/line_fees.h"
#include "seedstock/moved_after.h"
#include "seedstock/picking.h"
#include "seriesdefs/seriesdefs.h"
#include "tests/fixtures/seed_orders.h"
#include "tests/fixtures/session.h"

namespace {

// Tests how varieties, their lots, prices, discounts and plans behave when clerks work on them.
// Each test gets its own sample company, opened once in db. Most of the work is a script given to
// company.play, which drives the screens and returns an empty string when every expectation held,
// otherwise a text that says what went wrong. Tests also go past the screens: they read a card,
// change a copy and hand both to file_card, or call file_order to put an order in. What one step
// files stays in that company, so later scripts and reads in the same test build on it, and
// company.check must find nothing at the end where it is called.
struct varieties : testing::Test {
  sample_company company{"seed"};
  const int db = company.open();

  // The screen's name must be one that master_kind_named knows, as its result is dereferenced at
  // once. A lot is found by variety and lot together, such as SOY24.24-C.
  card of_kind(const char* screen, const std::string& number) const {
    const master_kind& kind = *master_kind_named(screen);
    // The card is read from the books at each call. A card taken before a change therefore keeps
    // the former values and can serve as the "before" of file_card, while a new call shows what
    // has been filed since.
    return read_card(db, kind, find_master(db, kind, number));
  }
  card of(const std::string& number) const { return of_kind("INVENTORY", number); }
  // BALANCE is a card line, thus text, and is turned into a whole number so that accounts can be
  // added up. The account must exist and have a balance line, or at(0) throws.
  amount balance(const char* account) const { return std::stoll(of_kind("GL", account)["BALANCE"].at(0)); }

  // Signs a customer up for an agreement on the BEANS3 trait, the one that SOY31 is given in the
  // script of a_day_in_the_office. Both fields are set together on a copy of the customer's card,
  // and a nonzero address in the result tells that it was filed.
  void agree(mlDMA customer, const char* agreement) const {
    const card before = read_card(db, *master_kind_named("AR"), customer);
    card now = before;
    now["TRAIT"] = {"BEANS3"};
    now["AGREEMENT"] = {agreement};
    EXPECT_TRUE(file_card(db, before, now).address);
  }
};

// While it stands on one station's screen, another files an order for it and changes its category.
TEST_F(varieties, nothing_is_lost_when_two_stations_work_on_one) {
  // The screenshot is a signal between the two stations. The script takes it after 33 was typed
  // and before F10, so once the file exists the variety stands changed but unfiled on the other
  // screen.
  const std::filesystem::path typed = company.folder / "typed.png";
  std::string said = "never ran";
  std::thread desk([&] {
    said = company.play(R"(open INVENTORY
enter SOY24
click Details
go STDCOST
enter 33
screenshot typed.png
wait 1500
press F10
expect @ = Filed. Add:
enter SOY24
expect STDCOST = 33.0000
expect CATEGORY = BEANS)");
  });
  while (!std::filesystem::exists(typed) && said == "never ran")
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  // This card is read while the other station still has its own copy on the screen. The order and
  // the new category are filed during the script's wait, so the F10 that follows meets a record
  // that is newer than the one it was typed on.
  const card before = of("SOY24");
  // A line of an order has the variety, the lot, the quantity and the unit. The 0 for the lot
  // means that the order names none.
  const mlDMA order = file_order(0, "S1", {{before.address, 0, "40", "U"}});
  card now = before;
  now["CATEGORY"] = {"BEANS"};
  EXPECT_TRUE(file_card(db, before, now).address);
  // The thread has to end before said is read for good, and before an ASSERT may leave the test: a
  // thread that is destroyed without being joined ends the whole program.
  desk.join();
  ASSERT_EQ(said, "");

  // Card lines hold figures without a decimal point, to four places: the 33 that was typed is
  // 330000.
  EXPECT_EQ(of("SOY24")["STDCOST"], card_lines{"330000"});
  const record_ptr r(rcred(db, before.address));
  EXPECT_EQ(occ_value(r.get(), variety::value::orders, 1), order);
  // The last field of the former card stands for ONHAND here, so this relies on ONHAND being the
  // last one of the kind's fields. The order for 40 must not change it, as nothing was shipped.
  EXPECT_EQ(of("SOY24")["ONHAND"], before.fields.back());
  EXPECT_EQ(company.check(), "");
}

// Worked out by hand: 400 and 600 bags at 30.00, a price of 60.00 raised by 5 %.
TEST_F(varieties, a_day_in_the_office) {
  // A second company with a variety of its own, from which the long script below imports. It has
  // to live until then, since its folder is typed into IMPORTVARIETY. OATS9 gets a cost, two
  // prices and a planned entry, so that the checks can tell what an import takes along and what it
  // leaves.
  const sample_company other{"seed"};
  ASSERT_EQ(other.play(R"(open INVENTORY
enter OATS9 | Oats 9 | OATS | GRAIN | 50LB BAG | B
click Details
go BUSHEL
enter 32LB
go STDCOST
enter 7
click Prices
go PRICE
enter 12
go PRICE:2
enter 11
go PRICEOFF:2
enter 10
press F10
expect @ = Filed. Add:
press F9
open PLANNED
enter 2027
expect NUMBER:12 = OATS9
go PLAN1:12
enter 900
go AMOUNT
enter 900 | Rusk
press F10)"),
            "");

  // Formulas work on the prices as they were before any formula: after P1*10.5 was accepted,
  // P1*1.05 still makes 63.00 out of 60.00, not 661.50. P2 was set to P1*2 in between and follows
  // to 126.00. The fee 1,250.00 is refused because its comma ends the entry for PLAINS and leaves
  // 250.00 without an agreement, while the empty entry in the corrected text does no harm. The
  // filter on places hides lot 31-B but leaves the total of 400 and 600 bags alone.
  ASSERT_EQ(company.play(R"(open INVENTORY
enter SOY31 | Soybean 31, maturity 3.1 | SOYBEAN | ROW CROP | 140m bag | U
click Details
go SEEDS
enter 2,700
go STDCOST
enter 30
click Prices
go PRICE
enter 60 |  | 140M
go DISCOUNT
enter Early pay | 5 | | 4010
click Fees
go TRAIT
enter BEANS3 | PLAINS=1,250.00, VALLEY=9.50
press F10
message Each agreement needs its fee
answer
expect at AGREEMENT
press Home Shift+End
enter PLAINS=11.25,, VALLEY=9.50, OWN=0.00
go TRAITACCT
enter 2150
click Photos
go PHOTO
enter clover.png
go PHOTO
enter alfalfa.png
expect PHOTO = alfalfa.png
click Stock
click X1
expect at PHOTO
press F10
expect @ = Filed. Add:
enter SOY31-B | River soybean 31 | SOYBEAN | ROW CROP | 140M BAG | U
click Details
go MASTER
enter SOY31
press F10
expect @ = Filed. Add:
open LOT
enter 31-A | SOY31
press F10
expect @ = Filed. Add:
enter SOY31.31-A
click Stock
go COUNTPKG
enter 140M BAG | WH1 | 400
press F11
expect @ = Found 400 U more
click New
enter 31-B | SOY31
press F10
expect @ = Filed. Add:
enter SOY31.31-B
click Stock
go COUNTPKG
enter 140M BAG | WH2 | 600
press F11
expect @ = Found 600 U more
open INVENTORY
enter SOY31-B
expect TO = 1,000.0000
expect LO:2 = 31-B
go LF
enter WH1,#WH2
expect LO:2 empty
expect TO = 1,000.0000
go LF
enter
open PRICES
enter SOYBEAN AND !24
press F3
expect NUMBER:2 = SOY31-B
go F1
enter P1*1.50
message Recalc this column
answer N
go F1
enter P1*10.5
message Recalc this column
answer Y
go F2
enter P1*2
message Recalc this column
answer Y
go F1
enter P1*1.05
message Recalc this column
answer Y
expect P1 = 63.0000
expect P2 = 126.0000
go F2
enter P1*
message Recalc this column
answer Y
message This formula
answer
go F2
press Delete Enter
expect P2 empty
press F10
message Save all prices
answer Y
expect NUMBER empty
open INVENTORY
enter SOY24
click Prices
go DISCOUNT
enter Spring | 3 | | 4010 | Volume | 2 | | 4010
press F10
open DISCOUNTS
enter SOY24
go DISCRATE
enter 7
go FROM
enter SOY31
message Replace what was typed
answer Y
go FROM
press Ctrl+Down Esc
expect FROM = SOY31
go DESCR
enter 24
press F3
press F10
message Save all discounts
answer Y
message further discounts
answer N
expect DESCR empty
open PLANNED
enter 2027
go PLAN1:16
enter 1200
go AMOUNT
enter 800 | Rusk | early
enter 400 | Others
go YEAR
enter 2028
message Screen changed - quit anyway
answer N
expect YEAR = 2027
press F10
open IMPORTVARIETY
enter )" + other.folder.string() +
                         R"(
press F10
message 1 variety was imported.
answer)"),
            "");

  EXPECT_EQ(of("SOY31")["PRICE"], card_lines{"630000"});
  // Only SOY31-B was told its MASTER. The link back from SOY31 is made by filing that, and so is
  // the class in the next line, which nobody typed.
  EXPECT_EQ(of("SOY31")["SUBST"], card_lines{"SOY31-B"});
  EXPECT_EQ(of("SOY31-B")["CLASSES"], card_lines{"ALI"});
  // The first discount is replaced by the one copied from SOY31. Volume stays as a second one
  // because the question about further discounts was answered with N;
  // get_rid_of_discounts_that_others_lack answers Y and loses it.
  EXPECT_EQ(of("SOY24")["DISCOUNT"], (card_lines{"Early pay", "Volume"}));
  EXPECT_EQ(of("SOY24")["DISCRATE"], (card_lines{"50000", "20000"}));
  EXPECT_EQ(of("SOY24")["DISCACCT"], (card_lines{"4010", "4010"}));
  // Prices and costs are the other company's own affair: the 12.00, the second price and the cost
  // of 7.00 typed there must not arrive, while the stock account does. Since both labels share one
  // check, the label is printed to show which of them failed.
  for (const char* price : {"PRICE", "PRICEHAD"}) EXPECT_EQ(of("OATS9")[price], card_lines{}) << price;
  EXPECT_EQ(of("OATS9")["STDCOST"], card_lines{});
  EXPECT_EQ(of("OATS9")["STOCKACCT"], card_lines{"1210"});
  // Quantities in a record are whole numbers in units of quantity_one, so 900 is compared as 900
  // times that. The temporary record lives until the end of this statement, long enough for
  // occ_value to read it.
  EXPECT_EQ(occ_value(record_ptr(rcred(db, of("OATS9").address)).get(), variety::value::entry_amount, 1),
            900u * quantity_one);
  // SOY31 was planned for one year, and a switch to the next was answered with N, so the figures
  // must be under the first. The plan itself is text and is compared as typed, whereas the entries
  // are scaled: the second of 800 and 400 is read here. The record also serves the fees below,
  // which change only customers.
  const record_ptr r(rcred(db, of("SOY31").address));
  EXPECT_EQ(text_in(r.get(), variety::text::plan_year), "2027");
  EXPECT_EQ(text_in(r.get(), variety::text::plan_1), "1200");
  EXPECT_EQ(occ_value(r.get(), variety::value::entry_amount, 2), 400u * quantity_one);
  EXPECT_EQ(company.check(), "");

  // Who has signed for the plains pays their fee; the one who pays for the order isn't asked any more.
  const mlDMA grower = of_kind("AR", "LINDEN").address, customer = of_kind("AR", "RUSK").address;
  // SOY31 charges 11.25 under PLAINS, 9.50 under VALLEY and nothing under OWN. The grower's VALLEY
  // therefore gives 95000 although the customer has PLAINS; without a grower the customer's own
  // agreement gives 112500. With nobody named there is no fee, and an agreement named in the call,
  // OWN, goes before the one the customer has signed.
  agree(grower, "VALLEY");
  agree(customer, "PLAINS");
  EXPECT_EQ(GetTrait(r.get(), {grower, 0, customer}).for_trait.charged, 95000);
  EXPECT_EQ(GetTrait(r.get(), {0, 0, customer}).for_trait.charged, 112500);
  EXPECT_EQ(GetTrait(r.get(), {0, 0, customer}).agreement, "PLAINS");
  EXPECT_EQ(GetTrait(r.get(), {}).for_trait.charged, 0);
  EXPECT_EQ(GetTrait(r.get(), {customer}, "", "", "OWN").for_trait.charged, 0);
}

// Ten bushels of oats are 320 pounds: whoever sells them so would charge 3,840.00 for 120.00. The weight is
// put right when a lot has come.
TEST_F(varieties, tell_what_a_bushel_of_them_weighs) {
  // A variety sold in bushels isn't filed without a weight, while SPRAY, sold by the acre, is
  // filed without one. At 32 pounds the 320 pounds are 10 bushels, which make 120.00 at 12.00. At
  // the mistyped 23 pounds they would be 13.91 bushels and cost 166.96.
  EXPECT_EQ(company.play(R"(pass Customer has Prebuy
pass Insufficient
pass exceed | Y
pass add it now | Y
open INVENTORY
enter OATS | Jerry | OATS
go UNIT
enter Bushels
click Prices
enter 12.00
press F10
message How much does a bushel of it weigh
answer
expect at BUSHEL
enter 23LB
press F10
expect CODE empty
enter SPRAY | Spraying
go UNIT
enter Acres
click Details
go CLASSES
enter NSD
press F10
expect CODE empty
close
open VB
enter BASIN
go QO:1
enter 100 | OATS.J1
press F10
expect NM empty
close
open INVENTORY
enter OATS
click Details
go BUSHEL
enter 32LB
press F10
expect CODE empty
close
open NV
enter RUSK
go QO:1
enter 320 | OATS.J1
go UM:1
enter L
expect AM:1 = 120.00
press F6)"),
            "");
}

// 24-01 came in bags of 140M, and its value is on 1200. A later lot was bought at the mistyped standard cost.
TEST_F(varieties, tell_what_stays_as_it_was_when_they_are_put_right) {
  // SOY24 has two things that a correction leaves behind, and both are told: the value on the
  // former account, which asks for a yes, and the bags of 24-01, which is only a notice. For BRM40
  // the list begins with B9, the lot bought while the cost stood at 26.00; the price on its bill,
  // 2.55, doesn't keep it off the list.
  EXPECT_EQ(company.play(R"(open INVENTORY
enter SOY24
go PACKAGE
enter 150M BAG
click Details
go STOCKACCT
enter 1210
press F10
message stays on the former account
answer Y
message Still in 140M BAG: 24-01
answer
expect CODE empty
enter BRM40
click Details
go STDCOST
enter 26.00
press F10
expect CODE empty
close
open VB
enter BASIN
go QO:1
enter 100 | BRM40.B9
message Lot not found - add it now
answer Y
go UP:1
enter 2.55
press F10
expect NM empty
close
open INVENTORY
enter BRM40
click Details
go STDCOST
enter 2.60
press F10
message Still at the former standard cost: B9
answer
expect CODE empty)"),
            "");
}

// 6000 pounds of wheat made 100 bushels of 60 pounds. They are 120 of 50, once the bill has come anew. The
// standard cost was mistyped, too: by the pound it is 0.3033, so the lot costs 18.198 a bushel.
TEST_F(varieties, tell_which_lots_keep_the_bushels_and_the_cost_of_a_mistake) {
  // Voiding a bill empties the screen, so find fetches bill 6001 once more before it can be taken
  // up again. The string file ends with F9, so the next step starts from a screen opened anew.
  const std::string variety = "open INVENTORY\nenter WHT88\nclick Details\n", find = "go VB\nenter 6001\n",
                    file = "press F10\nexpect CODE empty\npress F9\n";
  // 18.20 a bushel is 0.3033 a pound when rounded to four places, and that times 60 is 18.198. K1
  // must be named all the same, so lots are compared with the former cost in a way that allows for
  // rounding. A new weight leaves the 100 bushels as they are; voiding the bill and taking it up
  // again counts the 6,000 pounds as 120. The last step gives the lot itself 60 pounds and is told
  // that its stock is still counted at 50.
  EXPECT_EQ(
      company.play(variety + "go STDCOST\nenter 18.20\n" + file +
                   "pass add it now | Y\npass Take the bill up again | Y\nopen VB\n"
                   "enter BASIN | K-1 | 6000 | WHT88.K1\ngo UM:1\nenter L\ngo UP:1\nenter 0.15\n"
                   "press F10\nexpect NM empty\npress F9\n" +
                   variety +
                   "go STDCOST\nenter 9.10\npress F10\n"
                   "message Still at the former standard cost: K1\nanswer\nexpect CODE empty\npress F9\n" +
                   variety +
                   "go BUSHEL\nenter 50LB\npress F10\nmessage Still counted in bushels of 60LB\nanswer\n"
                   "expect CODE empty\npress F9\nopen VB\n" +
                   find + "press F8\nmessage or delete\nanswer V\nexpect @ = Add:\n" + find +
                   "press F8\nmessage or delete\nanswer U\nexpect @ = Add:\npress F9\n"
                   "open LOT\nenter WHT88.K1\nexpect ONHAND = 120.0000\ngo BUSHEL\nenter 60LB\npress F10\n"
                   "message Still counted in bushels of 50LB: K1\nanswer\nexpect @ = Filed. Add:\n"),
      "");
}

// Its bags hold 80,000 seeds and not 50,000. The bill gets another price before its package is put right.
TEST_F(varieties, keep_as_many_bags_when_their_size_is_put_right) {
  // Bags are what was bought and sold, so refiling must not turn seeds into bags: 100 bags of
  // 50,000 would become 62.5 of 80,000. Variety and lot get the new size first, then the bill and
  // the invoice are filed again, and 100 less 10 leaves 90. The 7 that are ordered don't count, as
  // they are still there. The invoice keeps its 150.00 a bag when its package is put right.
  EXPECT_EQ(company.play(R"(pass used at its former cost
pass below cost
open INVENTORY
enter MAIZE | Maize | CORN
go PACKAGE
enter 50M BAG | U
click Details
go SEEDS
enter 1600
click Prices
go PRICE:1
enter 150.00
press F10
open VB
enter BASIN | X-1 | 100 | MAIZE.N1
message add it now
answer Y
go UP:1
enter 80.00
press F10
expect NM empty
open NV
enter LINDEN
go QO:1
enter 10 | MAIZE.N1
press F10
expect NA empty
open KO
enter LINDEN
go OQ:1
enter 7 | MAIZE
press F10
expect NA empty
close
open INVENTORY
enter MAIZE
go PACKAGE
enter 80M BAG
press F10
message Still in 50M BAG: N1
answer
message Still ordered in 50M BAG: 26001
answer
open LOT
enter MAIZE.N1
go PACKAGE
enter 80M BAG
press F10
open VB
press F2
go UP:1
enter 85.00
press F10
expect NM empty
open NV
press F2
go SA
enter WALT
press F10
expect NA empty
press F2
click Shipping
go PK:1
enter 80M BAG
click Sale
expect UP:1 = 150.0000
press F10
expect NA empty
open INVENTORY
enter MAIZE
expect TO = 90.0000)"),
            "");
}

// 100 bushels were sold as 2,300 pounds. They were 3,200, and these have cost 320.00.
TEST_F(varieties, leave_as_much_as_they_weigh_when_an_invoice_is_filed_again) {
  // The new weight alone doesn't touch what was sold. Only when the invoice is filed again are its
  // 100 bushels taken as 3,200 pounds: 10,000 less 3,200 leaves 6,800, and at 0.10 a pound these
  // are worth 680.00. With the former 2,300 pounds there would be 7,700.
  EXPECT_EQ(company.play(R"(pass used at its former cost
open INVENTORY
enter OATS9 | Oats 9 | OATS
go PACKAGE
enter 50LB BAG | L
click Details
go BUSHEL
enter 23LB
press F10
open VB
enter BASIN | X-1 | 10000 | OATS9.J1
message add it now
answer Y
go UP:1
enter 0.10
press F10
expect NM empty
open NV
enter LINDEN
go QO:1
enter 100 | OATS9.J1
go UM:1
enter B
go UP:1
enter 8.00
press F10
expect NA empty
open INVENTORY
enter OATS9
click Details
go BUSHEL
enter 32LB
press F10
open NV
press F2
go PR
enter 4711
press F10
expect NA empty
open LOT
enter OATS9.J1
expect ONHAND = 6800.0000
click Stock
expect VALUE = 680.00)"),
            "");
}

// 100 bags were bought and 10 sold while its lot was kept in pounds.
TEST_F(varieties, come_back_in_the_right_unit_with_their_documents) {
  // Both strings are made from undone, which has to stand first in this declaration. V voids the
  // document and U takes it up again.
  const std::string undone = "press F2 F8\nmessage or delete\nanswer ", voided = undone + "V\n",
                    unvoided = undone + "U\n";
  // The sale is voided before the purchase, and the purchase comes back before the sale, so the
  // lot has its 100 bags when 10 are taken out. The unit can be changed in between because both
  // documents are voided then. Had they come back in the pounds of the former unit, 90 bags
  // wouldn't be left.
  EXPECT_EQ(company.play(
                "pass below cost\nopen LOT\ngo CODE\nenter K1\ngo VARIETY\nenter CRN5518\ngo UNIT\n"
                "enter L\npress F10\nopen VB\nenter BASIN | X-1 | 100 | CRN5518.K1\ngo UM:1\nenter U\n"
                "go UP:1\nenter 80.00\npress F10\nexpect NM empty\nopen NV\nenter LINDEN\ngo QO:1\n"
                "enter 10 | CRN5518.K1\nmessage Calculate a discount\nanswer N\ngo UM:1\nenter U\npress F10\n"
                "expect NA empty\n" +
                voided + "open VB\n" + voided +
                "open LOT\nenter CRN5518.K1\ngo UNIT\nenter U\npress F10\nexpect @ = Filed. Add:\n"
                "open VB\n" +
                unvoided + "open NV\n" + unvoided +
                "expect NA empty\nopen LOT\nenter CRN5518.K1\nexpect ONHAND = 90.0000"),
            "");
}

// Whoever doesn't want that, or leaves its screen, is still on the line.
TEST_F(varieties, can_be_added_from_a_document) {
  // The three rounds are: no; yes, but the new screen is left with F9; and yes with the variety
  // filed. After the first two the cursor is on the same line again, with what was typed still
  // there to be asked about. The new variety gets OATS, the part before the decimal, and the part
  // after it then leads to the question about the lot.
  EXPECT_EQ(company.play(R"(open VB
enter BASIN
go QO:1
enter 100 | OATS.J1
message Item not found - add it now
answer N
expect at IN:1
press Enter
message Item not found - add it now
answer Y
expect screen INVENTORY
press F9
expect at IN:1
press Enter
message Item not found - add it now
answer Y
expect CODE = OATS
enter Jerry
press F10
message Lot not found - add it now
answer Y
expect IN:1 = OATS.J1)"),
            "");
}

TEST_F(varieties, are_numbered_by_their_series_also_as_copies) {
  // The setting goes in before the screen is opened, because the first blank record shows the
  // number at once. A copy takes the next number and not that of its original, and filing it moves
  // the series on to V102.
  put_module_setting(db, "inventory", "nm", 0, "", "V100");
  EXPECT_EQ(company.play("open INVENTORY\nexpect CODE = V100\ngo NAME\nenter Clover\npress Alt+F10\n"
                         "message Copy this record\nanswer Y\nexpect CODE = V101\npress F10\n"
                         "expect @ = Filed. Add:\nexpect CODE = V102\n"),
            "");
}

// Also by what no field of the record holds.
TEST_F(varieties, are_found_by_what_there_is_of_them) {
  // Conditions add up: of the clovers, CLV12 alone has more than 5,000 in stock, so the second F3
  // finds no more. F6 clears them, which is why F3 then finds ALF301 without any condition. The
  // total, the lots and a single class out of several have no plain field to compare, so each is
  // searched in its own way.
  EXPECT_EQ(company.play(R"(open INVENTORY
click TO
press F4
message Search for
answer >5000
go SPECIE
type CLOVER
press F4 F3
expect CODE = CLV12
press F3
expect @ = No more
press F6 F3
expect CODE = ALF301
press F6
click LO
press F4
message Search for
answer 24-C
press F3
expect CODE = SOY24
press F6
click Details
go CLASSES
type PAK
press F4 F3
expect CODE = BAG50)"),
            "");
}

// "4210, 108 days" and "5518, 112 days"
TEST_F(varieties, are_found_by_the_beginning_of_their_names) {
  // The two halves take different ways to one search: a name that is entered and confirmed with
  // Enter, and one that is only typed and then made a condition with F4.
  EXPECT_EQ(company.play("open INVENTORY\ngo NAME\nenter 42*\npress Enter\nexpect CODE = CRN4210\npress F6\n"
                         "go NAME\ntype 55*\npress F4 F3\nexpect CODE = CRN5518"),
            "");
}

// What is sold for a later crop year is still free, also in the variety's own figures.
TEST_F(varieties, stay_free_in_this_season_when_they_are_sold_for_a_later_one) {
  // Files one order for a lot of clover in the given crop year and leaves an empty screen, so that
  // calls can be strung together in one script.
  const auto order_for = [](const std::string& year) {
    return "enter RUSK\ngo YE\nenter " + year +
           "\ngo OQ:1\nenter 40 | CLV12.C3\npress F10\nexpect NA empty\n";
  };
  // A year typed with two digits must count as a later season just like the one with four. Both
  // orders are listed, the newer one first, but neither is in the committed figure of the variety
  // or of its lot.
  EXPECT_EQ(company.play("pass Prebuy\nopen KO\n" + order_for("2099") + order_for("99") +
                         "press F9\nopen INVENTORY\nenter CLV12\nexpect CM empty\nexpect CI:1 empty\n"
                         "click Orders\nexpect BS:1 = 26002\nexpect BS:2 = 26001"),
            "");
}

TEST_F(varieties, keep_what_was_typed_when_something_is_searched_for) {
  // A word typed for a search goes into the search and not into the record: SPECIE shows TREFOIL
  // again after F4. The price of 77.00 is still unfiled, so F2 has to ask before it drops it, and
  // N keeps it.
  EXPECT_EQ(company.play("open INVENTORY\nenter CLV12\nclick Prices\ngo PRICE\nenter 77\ngo SPECIE\n"
                         "enter TREFOIL\ngo SPECIE\ntype ALFALFA\npress F4\nexpect SPECIE = TREFOIL\nexpect "
                         "PRICE = 77.0000\n"
                         "press F2\nmessage Abandon your changes\nanswer N\nexpect PRICE = 77.0000"),
            "");
}

// Linden has 120 of 1,570 bags to sell. 150 are ordered of them, so 30 will come out of the own stock.
TEST_F(varieties, miss_seed_once_that_is_consigned_and_ordered_there) {
  // The last column of a variety's row in the list. The record is read anew at each call, as the
  // order filed between the two checks changes the figure.
  const auto available_in_list = [&] {
    return variety_row(record_ptr(rcred(db, of("SOY24").address)).get()).back();
  };
  // 1,570 less the 120 that are consigned. The order for 150 from that same lot uses up these 120
  // and takes only 30 more, which leaves 1,420. Taking off both in full would leave 1,300.
  EXPECT_EQ(available_in_list(), "1,450 U");
  file_order(0, "", {{of("SOY24").address, of_kind("LOT", "SOY24.24-C").address, "150", "U"}});
  EXPECT_EQ(company.play("open INVENTORY\nenter SOY24\nexpect CM = 150.0000\nexpect CN = 120.0000\n"
                         "expect OH = 1,420.0000"),
            "");
  EXPECT_EQ(available_in_list(), "1,420 U");
}

// Rejected lots aren't listed: their stock isn't taken off a second time.
TEST_F(varieties, show_what_is_free_without_the_lots_that_arent_listed) {
  // The setting must be in place before the screen is opened. Once rejected lots are left out,
  // they count neither in the total nor under RJ, so what is free equals the total of 14,200;
  // taking them off again would show less.
  ASSERT_TRUE(put_setting(db, "EXCLUDE FROM LOT LIST", "RJT"));
  EXPECT_EQ(company.play("open INVENTORY\nenter ALF301\nexpect LF1:2 empty\nexpect LF1:3 = X\npress F6\n"
                         "enter BRM40\nexpect LO:1 = B7\nexpect RJ empty\n"
                         "expect TO = 14,200.0000\nexpect OH = 14,200.0000"),
            "");
}

TEST_F(varieties, show_the_lots_of_some_places) {
  // A # before a place leaves it out, and * stands for any ending. A name without # narrows the
  // list to that place, but exclusions alone show the lots everywhere else: #WH2 begins with A23,
  // which the other two filters leave out. The order of the parts makes no difference, as #WH1
  // stands before W* here.
  EXPECT_EQ(company.play(R"(
      open INVENTORY
      enter ALF301
      go LF
      enter WH2,#ROW
      expect LO:1 = A26
      expect LC:1 = WH2
      expect LO:2 = A27
      expect LO:3 empty
      go LF
      enter #WH1,W*
      expect LO:1 = A26
      expect LO:3 empty
      go LF
      enter #WH2
      expect LO:1 = A23
      expect LO:5 empty)"),
            "");
}

// ALF301-B is ALF301 under a store's own name, and costs more.
TEST_F(varieties, show_lots_at_the_price_for_which_they_sell_them) {
  // One lot, A23, has two prices, since the price comes from the variety on the screen and not
  // from the lot: 205.00 under the store's name and 189.50 under its own. Clover's first price is
  // then limited to class D, and the list must still show that price rather than nothing.
  EXPECT_EQ(company.play("open INVENTORY\nenter ALF301-B\nexpect LO:1 = A23\nexpect UP:1 = 205.00\npress F6\n"
                         "enter ALF301\nexpect UP:1 = 189.50\npress F6\n"
                         "enter CLV12\nclick Prices\ngo CLASS:1\nenter D\npress F11\nclick Stock\n"
                         "expect UP:1 = 142.50"),
            "")
      << "clover has a price for dealers only";
}

TEST_F(varieties, list_a_lot_once_that_is_still_to_come) {
  // Naming N1 on the sheet adds it as a lot, so it could be listed both as a lot without stock and
  // as something the sheet will make. Both have to end up in one row, with the expected 2 U in it.
  EXPECT_EQ(company.play("pass add it now | Y\nopen PROCESS\ngo FL\nenter 3\ngo IT:1\nenter CONEFL.N1 | 50\n"
                         "press F10\nexpect IT:1 empty\npress F9\nopen INVENTORY\nenter CONEFL\n"
                         "expect LO:1 = N1\nexpect EX:1 = 2 U\nexpect LO:2 empty\n"),
            "");
}

// An order that names its lot isn't among the bookings then, and takes nothing off what is available.
TEST_F(varieties, commit_only_what_is_listed) {
  // The order for 40 names lot C3 and the one for 5 names none, so 5 is the whole committed
  // figure. Clover has 7,650 pounds, which makes 7,645 free; with both orders taken off it would
  // be 7,605. Searching for 7645 shows that the search reckons as the screen does.
  for (const char* keyword : {"NOLOTSONBOOKINGLIST", "SHOWEXPECTED"}) ASSERT_TRUE(put_setting(db, keyword, "Y"));
  const card clover = of("CLV12");
  file_order(0, "", {{clover.address, of_kind("LOT", "CLV12.C3").address, "40"}});
  file_order(0, "", {{clover.address, 0, "5"}});
  EXPECT_EQ(
      company.play("open INVENTORY\nenter CLV12\nexpect CM = 5.0000\n"
                   "expect OH = 7,645.0000\npress F6\nclick OH\npress F4\nmessage Search for\nanswer 7645\n"
                   "press F3\nexpect CODE = CLV12"),
      "");
}

// Of 640 bags in WH1 5 are sold, and 7 for a later year; 275 in WH2 aren't for sale. 20 will be bought, and
// 30 grown.
TEST_F(varieties, are_counted_as_the_settings_say) {
  // Settings are put in before the orders are typed. Committed is 5 and 7, as the later year
  // counts too here. Received will be 20, without the 30 that are grown. What is free is 640 and
  // 275, less the 275 not for sale, less 12, plus 20, which is 648. The lot itself shows 640 less
  // 12, which is 628.
  for (const char* keyword :
       {"SHOWEXPECTED", "SHOWCOMMITTED", "SHOWVARIETYUOM", "INCLUDEALLCOMMITTED", "NOPRODINEXPECTED"})
    ASSERT_TRUE(put_setting(db, keyword, "Y"));
  ASSERT_TRUE(put_setting(db, "STOPSALELOCATION", "WH2"));
  EXPECT_EQ(
      company.play("pass Prebuy\npass Calculate a discount | N\nopen KO\nenter LINDEN\n"
                   "go OQ:1\nenter 5 | CRN4210.4210-F\npress F10\nexpect NA empty\nenter LINDEN\ngo YE\n"
                   "enter 2099\ngo OQ:1\nenter 7 | CRN4210.4210-F\npress F10\nexpect NA empty\npress F9\n"
                   "open BQ\nenter BASIN\ngo QO:1\nenter 20 | CRN4210\npress F10\nexpect NM empty\n"
                   "enter HOLM\ngo FL\nenter D\ngo QO:1\nenter 30 | CRN4210\npress F10\nexpect NM empty\n"
                   "press F9\nopen INVENTORY\nenter CRN4210\nexpect CM = 12.0000\nexpect RE = 20.0000\n"
                   "expect NS = 275.0000\nexpect OH = 648.0000\nexpect UN:1 = 628 U\npress F6\n"
                   "enter ALF301\nexpect UN:1 = 850 Lb"),
      "");
}

// 200 bushels have been weighed on a sheet that isn't finished, and a third of a blend is being made.
TEST_F(varieties, expect_once_what_is_on_its_way) {
  // The sheet has 30,000 less 18,000 pounds, which are 200 bushels of 60. They are part of the
  // 5,000 under contract and add nothing. With 360,000 typed instead it is 342,000 pounds or 5,700
  // bushels, more than was contracted, and then the sheet's figure holds.
  EXPECT_EQ(company.play(
                "open GROWERCONTRACT\nenter HOLM\ngo QO:1\nenter 5000 | WHT88\npress F10\nexpect NM empty\n"
                "press F9\nopen RECEIVER\nenter 3001 | WHT88.W2 | 30000 | 18000\ngo FL\nenter 3\npress F10\n"
                "expect GC empty\npress F9\nopen INVENTORY\nenter WHT88\nexpect RE = 5,000.0000\n"
                "click Orders\nexpect RP:2 = 3001\n"
                "press F9\nopen RECEIVER\nenter 3001\npress Enter\nexpect IT:1 = WHT88.W2\n"
                "go GW:1\nenter 360000\npress F10\nexpect GC empty\npress F9\nopen INVENTORY\n"
                "enter WHT88\nexpect RE = 5,700.0000\n"),
            "");
  // The blend is filed for 3,000 and then 1,000 of it is started. That part must not be added to
  // the whole a second time, so PLOT1 expects one figure for both.
  EXPECT_EQ(
      company.play(
          "open BLEND\ngo FL\nenter B\nmessage Blend Name\nanswer\ngo IF:1\nenter ALF301 | 3000\ngo IT:1\n"
          "enter PLOT1\npress F10\nexpect DE empty\ngo BM\nenter B801\nexpect IF:1 = ALF301\ngo QT:1\n"
          "enter 1000\ngo FL\nenter 3\npress F10\nexpect DE empty\npress F9\nopen INVENTORY\nenter PLOT1\n"
          "expect RE = 120.0000\nclick Orders\nexpect RP:2 = Bln-B801\n"),
      "");
}

TEST_F(varieties, keep_what_two_people_plan_of_them_at_once) {
  // Opening the list a second time puts another screen over the first, which plays the part of the
  // other person. That one files PLAN2 and closes; the first still has its 100 typed and is filed
  // later. It must write only what was changed on it, or the 200 would be gone.
  const std::string list = "open PLANNED\nenter 2027\nexpect at PLAN1\n";
  EXPECT_EQ(company.play(list + "go PLAN1:1\nenter 100\n" + list + "go PLAN2:1\nenter 200\npress F10\n" +
                         "expect PLAN1:1 = 100\npress F10\nexpect menu\n" + list +
                         "expect PLAN1:1 = 100\nexpect PLAN2:1 = 200\npress F9\nopen INVENTORY\n"
                         "enter ALF301\nexpect PLAN1:1 = 100\nexpect PLAN2:1 = 200\n"),
            "");
}

// The entries were typed for the second variety, which then left the list, and for others after it was
// sorted.
TEST_F(varieties, keep_planned_entries_when_the_list_changes) {
  // Entries belong to the variety and not to its row. The 60 for ALF301-B vanish with its row when
  // it is taken off the list. BAG50 moves up into row 2 and gets 40, and sorting brings CLV12 into
  // row 1, where it gets 70. Opened again, the list has the former rows, and each amount must be
  // found with its own variety.
  const std::string list = "open PLANNED\nenter 2027\nexpect at PLAN1\n", by_name = "click 420,108\n";
  EXPECT_EQ(
      company.play(list +
                   "go PLAN1:2\nenter 100\ngo AMOUNT\nenter 60 | Rusk\ngo PLAN1:2\npress Ctrl+Delete\n"
                   "expect ENTRIESOF = BAG50\nexpect AMOUNT empty\ngo AMOUNT\nenter 40 | Linden\n"
                   "go PLAN1:1\n" +
                   by_name + "expect ENTRIESOF = CLV12\ngo AMOUNT\nenter 70 | Otto\npress F10\n" + list +
                   "go PLAN1:2\nexpect ENTRIESOF = ALF301-B\nexpect AMOUNT empty\ngo PLAN1:3\n"
                   "expect AMOUNT = 40.0000\ngo PLAN1:6\nexpect ENTRIESOF = CLV12\n"
                   "expect AMOUNT = 70.0000"),
      "");
}

TEST_F(varieties, get_the_price_that_is_typed_after_sorting) {
  // A click on this heading sorts by name, and the next one turns the order round. The prices are
  // only typed, without Enter, so the click itself has to take them in. The 300 go to CRN4210,
  // which is in row 2 after two clicks. The cursor stays in row 1, now CRN5518, and its 299 move
  // to row 2 with the third click.
  const std::string by_name = "click 380,171\n";
  EXPECT_EQ(company.play("open PRICES\nenter CORN\npress F3\ngo P1:1\ntype 300\n" + by_name + by_name +
                         "expect NUMBER:1 = CRN5518\nexpect P1:2 = 300.0000\ntype 299\n" + by_name +
                         "expect P1:2 = 299.0000"),
            "");
}

// Older books name more than the year of an entry.
TEST_F(varieties, keep_planned_entries_beside_their_amounts) {
  const mlDMA at = of("ALF301").address;
  record_ptr r(rcredl(db, at));
  // Occurrence 0 is the whole field, with \xFF between its entries. In these literals the text
  // after \xFF must not begin with a digit or a letter from A to F, as the compiler would read it
  // as part of the number.
  occ_put_text(r.get(), variety::text::entry_year, 0, "2027 fall\xFFlater");
  occ_put_text(r.get(), variety::text::entry_text_1, 0, "Rusk\xFFOtto");
  // These two amounts are put in raw, without quantity_one, which makes them easy to tell from an
  // amount that was typed.
  for (const int n : {1, 2}) occ_put_value(r.get(), variety::value::entry_amount, n, n * 100);
  rcwrtd(db, r);
  EXPECT_EQ(company.play("open PLANNED\nenter 2027\nexpect NUMBER:1 = ALF301\ngo PLAN1:1\nenter 300\n"
                         "go AMOUNT\nenter 300 | Linden\npress F10\n"),
            "");
  // The copy in memory is from before the script and must be read again. The new entry comes
  // third, behind the two whose years aren't the plain one that was opened, and the raw 200 stays
  // beside its own text.
  r.reset(rcred(db, at));
  EXPECT_STREQ(occ_text(r.get(), variety::text::entry_text_1, 0), "Rusk\xFFOtto\xFFLinden");
  EXPECT_EQ(occ_value(r.get(), variety::value::entry_amount, 2), 200u);
  EXPECT_EQ(occ_value(r.get(), variety::value::entry_amount, 3), 300u * quantity_one);
}

// 600 pounds more than ordered have come on an order that waits for alfalfa.
TEST_F(varieties, expect_no_less_when_more_than_ordered_has_come) {
  const std::string filed = "press F10\nexpect NM empty\n";
  // Order 3001 wants 1,000 pounds of clover and gets 1,600, and the alfalfa keeps it open. Its
  // clover is then expected no more, which is 0 and not 600 less than nothing: the other order
  // still brings its 1,000, where a plain sum would say 400.
  EXPECT_EQ(company.play("pass greater than on order\nopen BQ\nenter BASIN | 1000 | CLV12 | 500 | ALF301\n" +
                         filed + "enter BASIN | 1000 | CLV12\n" + filed +
                         "press F9\nopen VB\nenter BASIN | X-1\nclick Receiving\ngo BQ:1\nenter 3001\n"
                         "go IN:1\nenter CLV12.C3\ngo QR:1\nenter 1600\ngo QR:2\nenter 0\n" +
                         filed + "press F9\nopen INVENTORY\nenter CLV12\nexpect RE = 1,000.0000\n"),
            "");
}

TEST_F(varieties, keep_a_price_so_much_below_the_first_one) {
  // The first price was 268.00, so 10 % off is 241.20, and at 300 the second and third follow to
  // 270 and 255. Typing 265 makes the second a price of its own, which no longer follows.
  // Inserting and deleting a line leaves a percentage with its price. When the first price itself
  // is deleted, 265 moves up, and the percentage that was reckoned from the deleted one goes.
  EXPECT_EQ(
      company.play(
          "open INVENTORY\nenter CRN4210\nclick Prices\ngo PRICEOFF:2\nenter 10\nexpect PRICE:2 = 241.2000\n"
          "go PRICE:1\nenter 300\nexpect PRICE:2 = 270.0000\nexpect PRICE:3 = 255.0000\ngo PRICE:2\n"
          "enter 265\ngo PRICE:1\nenter 310\nexpect PRICE:2 = 265.0000\n"
          "go PRICEOFF:3\nenter 20\ngo PRICE:1\npress Ctrl+B\ngo PRICE:1\npress Ctrl+Delete\n"
          "expect PRICEOFF:3 = 20.00\n"
          "go PRICE:1\npress Ctrl+Delete\nexpect PRICE:1 = 265.0000\nexpect PRICEOFF:2 empty"),
      "");
  // The percentage also has to work when the first price is changed on the PRICES screen, where
  // the second one isn't touched by hand.
  EXPECT_EQ(company.play("open INVENTORY\nenter CRN4210\nclick Prices\ngo PRICEOFF:2\nenter 10\npress F10\n"
                         "expect @ = Filed. Add:\npress F9\nopen PRICES\nenter 4210\npress F3\ngo P1\nenter 300\n"
                         "press F10\nmessage Save all\nanswer Y\nexpect NUMBER empty\npress F9\nopen INVENTORY\n"
                         "enter CRN4210\nclick Prices\nexpect PRICE:2 = 270.0000"),
            "");
}

// 174.00 was typed, and then a percentage by mistake.
TEST_F(varieties, have_the_price_again_that_a_percentage_has_replaced) {
  const std::string shown = "enter CRN4210\nclick Prices\n";
  // What comes back is the last price that was typed, not the last one shown: 174.00 and not the
  // 241.20 that 10 % had made before 5 % gave 254.60. It outlasts filing, as the variety is opened
  // again in between. In the second part 200 is typed over a percentage and is the newer price, so
  // emptying the percentage leaves it alone.
  EXPECT_EQ(company.play("open INVENTORY\n" + shown +
                         "go PRICE:2\nenter 174\ngo PRICEOFF:2\nenter 10\ngo PRICEOFF:2\n"
                         "enter 5\nexpect PRICE:2 = 254.6000\npress F10\nexpect @ = Filed. Add:\n" +
                         shown +
                         "go PRICEOFF:2\npress Delete Enter\nexpect PRICE:2 = 174.0000\n"
                         // What was typed since stays.
                         "go PRICEOFF:2\nenter 10\ngo PRICE:2\nenter 200\ngo PRICEOFF:2\npress Delete Enter\n"
                         "expect PRICE:2 = 200.0000\n"),
            "");
}

TEST_F(varieties, get_no_prices_nor_plans_without_what_the_company_requires) {
  // A field marked as required on FIELDS holds for screens opened afterwards, so both are filed
  // before PRICES and PLANNED are opened. Filing then stops at the empty field, and the price
  // typed before is still on the screen.
  EXPECT_EQ(
      company.play("open FIELDS\nenter PRICES\nclick REQUIRED:3\npress F10\nexpect @ = PRICES is filed. It "
                   "opens like this from now on.\n"
                   "enter PLANNED\nclick REQUIRED:6\npress F10\nexpect @ = PLANNED is filed. It opens like "
                   "this from now on.\npress F9\n"
                   "open PRICES\nenter 4210\npress F3\ngo P1\nenter 300\npress F10\nmessage require data\n"
                   "expect at PKG\nexpect P1:1 = 300.0000\npress F9\nmessage\nanswer YES\n"
                   "open PLANNED\nenter 2027\ngo PLAN1:1\nenter 300\npress F10\nmessage require data\n"
                   "expect at PLAN2"),
      "");
}

TEST_F(varieties, have_the_figure_that_was_typed_last) {
  EXPECT_EQ(company.play(
                "open INVENTORY\nenter ALF301\nclick Details\ngo SEEDS\nenter 220000\nexpect SEEDS = 220000\n"
                "go ALLOWED\nenter 500\ngo ALLOWED\nenter 600\nexpect ALLOWED = 600"),
            "");
}

// Pounds at 2.15, told by the bag; and the bags are those of the variety. So it is when the last has been
// sold.
TEST_F(varieties, have_their_lots_cost_less_for_a_smaller_bag) {
  // The 2.00 on the bill doesn't set this cost: 2.15 a pound is 53.75 for a bag of 25 and 107.50
  // for one of 50. The second change of the variety's bag comes when the lot is empty and must
  // reach it all the same. At the end the lot gets a bag of its own, which goes before the
  // variety's, and it is back at 53.75.
  EXPECT_EQ(
      company.play("pass Still in 50LB BAG\n"
                   "open LOT\nenter K1\ngo VARIETY\nenter ALF301\ngo COSTUNIT\nenter U\npress F10\n"
                   "expect @ = Filed. Add:\npress F9\npass add it now | Y\nopen VB\n"
                   "enter BASIN | K-1 | 1000 | ALF301.K1\ngo UP:1\nenter 2.00\npress F10\n"
                   "expect NM empty\npress F9\nopen INVENTORY\nenter ALF301\nclick Details\n"
                   "go PACKAGE\nenter 25LB BAG\npress F10\nexpect @ = Filed. Add:\npress F9\n"
                   "open LOT\nenter ALF301.K1\nexpect COST = 53.7500\npress F9\n"
                   "pass Quantity on Hand\npass Prebuy\nopen NV\nenter RUSK\ngo QO:1\n"
                   "enter 1000 | ALF301.K1\npress F10\nexpect NA empty\npress F9\nopen INVENTORY\n"
                   "enter ALF301\nclick Details\ngo PACKAGE\nenter 50LB BAG\npress F10\n"
                   "expect @ = Filed. Add:\npress F9\nopen LOT\nenter ALF301.K1\nexpect COST = 107.5000\n"
                   "go PACKAGE\nenter 25LB BAG\npress F10\nexpect @ = Filed. Add:\n"
                   "enter ALF301.K1\nexpect COST = 53.7500\n"),
      "");
}

// Nobody has told what it cost.
TEST_F(varieties, have_lots_that_cost_what_their_parent_does) {
  // The lot is filed first and its COST emptied afterwards, so that an empty cost is what is on
  // file. Both the variety's list of lots and a new order then have to show 1.60, the cost of its
  // parent A25.
  EXPECT_EQ(company.play("open LOT\nenter K1\ngo VARIETY\nenter ALF301\ngo PARENT\nenter ALF301.A25\n"
                         "press F10\nexpect @ = Filed. Add:\nenter ALF301.K1\ngo COST\n"
                         "press Home Shift+End Delete Enter\npress F10\nexpect @ = Filed. Add:\npress F9\n"
                         "open INVENTORY\nenter ALF301\nclick Tests\nexpect LO:7 = K1\nexpect UC:7 = 1.6000\n"
                         "press F9\nopen KO\nenter LINDEN | | 10 | ALF301.K1\n"
                         "click Figures\nexpect UC:1 = 1.6000"),
            "");
}

// It had orders of its own before it was sold out of another one's lots, and then again.
TEST_F(varieties, take_their_orders_along_when_they_become_substitutes) {
  // Changes one field of a variety's card and files it. The books are checked after each change
  // and not only at the end, so a total that goes wrong is seen at the step that caused it.
  const auto change = [&](const char* label, const char* text, const char* number = "SOY31") {
    const card before = of(number);
    card now = before;
    now[label] = {text};
    EXPECT_EQ(file_card(db, before, now).why, "");
    EXPECT_EQ(company.check(), "");
  };
  // Reads the figure from the books at each call, so it can be compared before and after a change.
  const auto committed = [&](const char* number) { return get_inv_consignedf(of(number).address).committed; };
  ASSERT_EQ(company.play("open INVENTORY\nenter SOY31 | Soybean 31\npress F10\nexpect @ = Filed. Add:"), "");
  file_order(0, "", {{of("SOY31").address, 0, "40"}});
  // The order itself isn't touched, yet its 40 have to move to CLV12 with the new master and leave
  // it again with the old one, down to 0 and without a remainder.
  change("MASTER", "CLV12");
  EXPECT_EQ(committed("CLV12"), 40);
  change("MASTER", "");
  EXPECT_EQ(committed("CLV12"), 0);
  // The account has to go first: a class with NDP isn't accepted with an inventory account, as
  // tell_at_once_what_their_class_forbids shows. The order must have lasted through the time in
  // that class, so SOY31 has its 40 again.
  change("STOCKACCT", "5020");
  change("CLASSES", "NDP");
  change("CLASSES", "");
  EXPECT_EQ(committed("SOY31"), 40);
}

// All of it was sold. Whoever voids that has it in stock again.
TEST_F(varieties, stay_in_stock_while_documents_have_moved_them) {
  ASSERT_EQ(
      company.play("open INVENTORY\nenter SOY31 | Soybean 31\npress F10\nexpect @ = Filed. Add:\npress F9\n"
                   "pass add it now | Y\nopen VB\nenter BASIN | S-1 | 10 | SOY31.S1\ngo UP:1\nenter 20.00\n"
                   "press F10\nexpect NM empty\npress F9\nopen NV\nenter LINDEN\ngo QO:1\n"
                   "enter 10 | SOY31.S1\ngo UP:1\nenter 30.00\npress F10\nexpect NA empty"),
      "");
  const card before = of("SOY31");
  card now = before;
  // Account and class are changed together, so that the account can't be the reason for the
  // refusal. Ten came and ten went, so the stock is 0, and what is left to refuse it are the
  // documents.
  now["STOCKACCT"] = {"5020"};
  now["CLASSES"] = {"NDP"};
  EXPECT_EQ(file_card(db, before, now).why,
            "Documents have moved it. Once they are voided it may have this class.");
}

TEST_F(varieties, get_rid_of_discounts_that_others_lack) {
  // The counterpart to the discounts in a_day_in_the_office: here the question is answered with Y,
  // so Early takes the place of Spring, and Volume, which has no counterpart on the list, is
  // removed as well.
  ASSERT_EQ(company.play(
                "open INVENTORY\nenter SOY24\nclick Prices\ngo DISCOUNT\nenter Spring | 3 | | 4010 | Volume "
                "| 2 | | 4010\npress F10\nexpect @ = Filed. Add:\npress F9\nopen DISCOUNTS\ngo DISCOUNT\n"
                "enter Early | 5 | | 4010\ngo DESCR\nenter 24\npress F3 F10\nmessage Save all\nanswer Y\n"
                "message further discounts\nanswer Y\nexpect DESCR empty"),
            "");
  EXPECT_EQ(of("SOY24")["DISCOUNT"], card_lines{"Early"});
  EXPECT_EQ(of("SOY24")["DISCRATE"], card_lines{"50000"});
}

TEST_F(varieties, tell_at_once_what_their_class_forbids) {
  // The rule is held from three sides: choosing the class sends the clerk to the account, an
  // inventory account is refused while the class stands, and an account that becomes one later, as
  // 5020 does on the GL screen, is reported when the variety is opened. In that last case it still
  // opens for changes.
  EXPECT_EQ(company.play(
                "open INVENTORY\nenter SOY31 | Soybean 31\nclick Details\ngo ALLOWED\nenter 500\n"
                "expect CLASSES = ALC\ngo CLASSES\nenter NSD,NDP\nmessage select different account\nanswer\n"
                "expect at STOCKACCT\nenter 5020\ngo STOCKACCT\nenter 1210\n"
                "message must not post to inventory GL\nanswer\nexpect at STOCKACCT\nenter 5020\n"
                "press F10\nexpect @ = Filed. Add:\npress F9\nopen GL\nenter 5020\nclick STOCK\npress F10\n"
                "expect @ = Filed. Add:\npress F9\nopen INVENTORY\nenter SOY31\n"
                "message is non-depleting but posts to inventory GL\nanswer\nexpect @ = Change:"),
            "");
}

TEST_F(varieties, are_no_lots) {
  // A decimal divides the variety from the lot, so a variety's own number can't have one. The
  // refused text is taken back and the former number shown.
  EXPECT_EQ(
      company.play("open INVENTORY\nenter ALF301\ngo CODE\nenter ALF301.A26\nmessage Decimal is not allowed\n"
                   "answer\nexpect at CODE\nexpect CODE = ALF301"),
      "");
}

// Nothing would move any more what lies there.
TEST_F(varieties, keep_stock_as_long_as_they_have_some) {
  // INOC4 still has stock. The account is changed along with the class, so that the refusal is
  // about the class, which the label names.
  const card before = of("INOC4");
  card now = before;
  now["STOCKACCT"] = {"5030"};
  now["CLASSES"] = {"NSD,NDP"};
  EXPECT_STREQ(file_card(db, before, now).label, "CLASSES");
}

// Sold, or still to come from a vendor.
TEST_F(varieties, keep_a_lot_that_is_on_order) {
  ASSERT_EQ(company.play("open LOT\nenter C8 | CLV12\npress F10\nexpect @ = Filed. Add:\nenter C9 | CLV12\n"
                         "press F10\nexpect @ = Filed. Add:\npress F9\nopen BQ\nenter BASIN | 40 | CLV12.C8\n"
                         "press F10\nexpect NM empty"),
            "");
  // C8 is on a purchase order and C9 on a sales order, and neither has any stock. Both directions
  // have to hold a lot to its variety, and the lot is printed to tell which of them failed.
  file_order(0, "S1", {{of("CLV12").address, of_kind("LOT", "CLV12.C9").address, "40"}});
  for (const char* lot : {"CLV12.C8", "CLV12.C9"}) {
    const card before = of_kind("LOT", lot);
    card now = before;
    now["VARIETY"] = {"BRM40"};
    EXPECT_EQ(file_card(db, before, now).why, "It stays with its variety while it is on order.") << lot;
  }
}

// All of it is gone, but the purchase may still be voided.
TEST_F(varieties, keep_a_lot_that_was_moved_and_its_unit) {
  ASSERT_EQ(
      company.play(
          "pass add it now | Y\nopen VB\nenter BASIN | X-1 | 100 | CLV12.C8\npress F10\nexpect NM empty\n"
          "press F9\nopen LOT\nenter CLV12.C8\nclick Stock\ngo COUNTED\nenter 0\npress F11\n"
          "expect @ = Found 100 L less"),
      "");
  const card before = of_kind("LOT", "CLV12.C8");
  // Each try starts from the same card as it was read, so the refused unit isn't part of the
  // second try. The stock is 0 in both, and what counts is that a document has moved the lot. The
  // reason differs from the one for a lot that is only on order.
  const auto change = [&](const char* label, const char* text) {
    card now = before;
    now[label] = {text};
    return file_card(db, before, now).why;
  };
  EXPECT_NE(change("UNIT", "K"), "");
  EXPECT_EQ(change("VARIETY", "BRM40"), "It stays with its variety: there are documents that have moved it.");
}

// All of it is sold, but the sale may still be voided: ten pounds would come back as ten tons.
TEST_F(varieties, keep_the_unit_in_which_they_were_moved_without_a_lot) {
  ASSERT_EQ(company.play("pass Quantity on Hand\npass Prebuy\n"
                         "open INVENTORY\nenter TWINE | Twine\ngo UNIT\nenter L\n"
                         "click Details\ngo CLASSES\nenter NSD\npress F10\nexpect @ = Filed. Add:\npress "
                         "F9\nopen VB\nenter BASIN | X-1 | 10 | TWINE\n"
                         "press F10\nexpect NM empty\npress F9\nopen NV\nenter RUSK\ngo QO:1\n"
                         "enter 10 | TWINE\npress F10\nexpect NA empty"),
            "");
  const card before = of("TWINE");
  card now = before;
  // Nothing on hand is an empty field on the card and not a 0. This makes sure that the refusal
  // below isn't due to stock that is left.
  EXPECT_EQ(now["ONHAND"], card_lines());
  now["UNIT"] = {"T"};
  EXPECT_STREQ(file_card(db, before, now).label, "UNIT");
}

// Of twelve empty lots one has been sold already, and one will come next season.
TEST_F(varieties, keep_empty_lots_that_are_on_order) {
  const master_kind& kind = *master_kind_named("LOT");
  // Address 0 gives the card of a record that doesn't exist yet. It is the "before" of each new
  // lot, which tells file_card to add one.
  const card nothing = read_card(db, kind, 0);
  for (int n = 1; n <= 13; ++n) {
    card lot = nothing;
    // The blank card needs a place for each field of the kind before labels are set on it.
    lot.fields.resize(kind.fields.size());
    lot["CODE"] = {"E" + std::to_string(n)};
    lot["VARIETY"] = {"CLV12"};
    ASSERT_EQ(file_card(db, nothing, lot).why, "");
  }
  file_order(0, "", {{of("CLV12").address, of_kind("LOT", "CLV12.E3").address, "40"}});
  // The loop makes 13 lots. E3 is sold and E5 is to come, which leaves 11 empty ones, just above
  // the 10 from which the screen asks to remove them; with 12 there would be no question. Rows 1
  // and 2 have clover's own lots, so the two that stay follow in rows 3 and 4.
  EXPECT_EQ(company.play("open BQ\nenter BASIN\nclick Details\ngo YE\nenter 2099\nclick Order\ngo "
                         "QO:1\nenter 40 | CLV12.E5\npress F10\n"
                         "expect NM empty\npress F9\nopen INVENTORY\nenter CLV12 | 12, late\npress F10\n"
                         "message more than 10 empty lots\nanswer Y\nexpect @ = Filed. Add:\nenter CLV12\n"
                         "expect LO:3 = E3\nexpect LO:4 = E5\nexpect LO:5 empty"),
            "");
}

TEST_F(varieties, keep_as_much_seed_when_a_lot_is_told_another_bag) {
  // Stock is a number of bags, so another size would change how much seed there is: 915 bags of
  // 80,000 would become half as much at 40,000. Typing the size it already has is accepted.
  // Emptying PACKAGE2 counts as a change too, since the lot would fall back on its PACKAGE of 80M
  // and ten half bags would become ten whole ones.
  EXPECT_EQ(
      company.play("open LOT\nenter CRN4210.4210-F\ngo PACKAGE2\nenter 40M BAG\npress F10\n"
                   "message Its stock is counted in 80M BAG\nanswer\ngo PACKAGE2\nenter 80M BAG\npress F10\n"
                   "expect @ = Filed. Add:\npress F9\nopen INVENTORY\nenter CRN4210\nexpect LO:1 = 4210-F\n"
                   "expect TO = 915.0000\npress F9\n"
                   // Ten half bags don't become whole ones, either.
                   "open LOT\ngo CODE\nenter HALF\ngo VARIETY\nenter CRN4210\ngo PACKAGE\nenter 80M BAG\n"
                   "go PACKAGE2\nenter 40M BAG\npress F10\nexpect @ = Filed. Add:\nenter CRN4210.HALF\n"
                   "click Stock\ngo COUNTED\nenter 10\npress F11\nexpect @ = Found 10 U more\nclick Details\n"
                   "go PACKAGE2\npress Ctrl+A Delete Enter\npress F10\n"
                   "message Its stock is counted in 40M BAG\nanswer\n"),
      "");
}

TEST_F(varieties, have_lots_of_millions_of_pounds) {
  // The lot had 7,650 pounds, so 12,338,028.75 more are found. To four places the new stock is
  // 123,456,787,500 ten-thousandths, more than 32 bits can hold, and the quarters must survive as
  // well.
  EXPECT_EQ(company.play("open LOT\nenter CLV12.C3\nclick Stock\ngo COUNTED\nenter 12345678.75\npress F11\n"
                         "expect @ = Found 12338028.75 L more\nexpect ONHAND = 12,345,678.7500"),
            "");
}

// A new company may not have told the account yet that has the other half of the entry.
TEST_F(varieties, are_counted_and_put_away_once_the_other_account_is_told) {
  // Counting and putting away must both stop with this message, so it is shared by the two halves
  // of the script.
  constexpr const char* lacks = "message no account for the offset of balance adjustments\nanswer\n";
  EXPECT_EQ(
      company.play(
          std::string("open DEFAULTS\ngo AC:17\npress Delete Enter F10\nexpect menu\nopen LOT\n"
                      "enter CLV12.C3\nclick Stock\ngo COUNTED\nenter 5\npress F11\n") +
          lacks + "pass Abandon | Y\npress Ctrl+A Delete\npress F9\nopen PURGE\nenter 12312026\npress F10\n" +
          lacks),
      "");
  // Neither try may leave half an entry behind, so the books have to agree although both were
  // refused.
  EXPECT_EQ(company.check(), "");
}

// Nobody knows how many bags of 80,000 seeds there are as long as no seeds were counted.
TEST_F(varieties, show_lots_without_a_seed_count_in_their_own_unit) {
  // The variety is filed with a package told by seeds but without SEEDS, so the list has no way
  // from pounds to bags and shows the 1,000 pounds as they are.
  EXPECT_EQ(company.play(
                "pass add it now | Y\nopen INVENTORY\nenter RYE | Rye | RYE\ngo PACKAGE\nenter 80M BAG | L\n"
                "press F10 F9\nopen VB\nenter BASIN | X-1 | 1000 | RYE.R1\npress F10\nexpect NM empty\n"
                "press F9\nopen INVENTORY\nenter RYE\nexpect UN:1 = 1,000 Lb"),
            "");
}

TEST_F(varieties, show_when_the_newest_of_a_lot_came) {
  // The two pieces go around the day, which is all that differs between the bills besides their
  // numbers. The first bill adds C8 and the second brings more of it, and the list must show the
  // later day.
  const std::string of_lot = " | 100 | CLV12.C8\ngo RD\nenter ", filed = "\npress F10\nexpect NM empty\n";
  EXPECT_EQ(company.play("pass add it now | Y\nopen VB\nenter BASIN | X-1" + of_lot + "01052026" + filed +
                         "enter BASIN | X-2" + of_lot + "02062026" + filed +
                         "press F9\nopen INVENTORY\nenter CLV12\nexpect LO:3 = C8\nexpect RCD:3 = 02062026"),
            "");
}

TEST_F(varieties, stock_is_carried_forward_once) {
  const std::uint16_t day = today();
  amount worth = 0;
  // Adds up what every movement up to today was worth. This has to equal the three stock accounts
  // before anything is carried, or the checks below would compare wrong figures.
  for (const moved_stock& m : stock_moved(0, day)) worth += m.worth;
  const amount books = balance("1200") + balance("1210") + balance("1220");
  EXPECT_EQ(worth, books);
  const carried_result done = carry_stock_forward(db, {.day = day});
  EXPECT_EQ(done.why, "");
  EXPECT_EQ(done.entries, 1);
  // A second run for the same day is refused and must change nothing.
  EXPECT_EQ(carry_stock_forward(db, {.day = day}).why, "Stock was carried forward to this day already.");
  // Carrying forward puts one entry in the place of the earlier ones. If it were added to them,
  // the stock would be worth twice as much here, while the accounts, compared next, would show
  // whether it had been posted again.
  amount again = 0;
  for (const moved_stock& m : stock_moved(0, day)) again += m.worth;
  EXPECT_EQ(again, worth);
  EXPECT_EQ(balance("1200") + balance("1210") + balance("1220"), books);
  EXPECT_EQ(company.check(), "");
}

}
