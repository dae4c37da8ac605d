// A floral marketer sells by the box: a day of his, how a category is shared out over its flowers, and work
// by chance whose books must agree with the invoices that stand.
#include "bookkit/bookkit.h"
#include "tables/defaults.h"
#include "tables/inventoryaux.h"
#include "tests/fixtures/any_order.h"
#include "tests/fixtures/printed_papers.h"

namespace {

// Plays scripts of what a clerk types, clicks and expects to see on the screens of a florist's
// company, and then often reads stock, accounts or stored records to see what has been filed.
// Quantities have four decimal places and money two, so -1'0000 is one piece and 397'54 is 397.54.
// Papers are numbered in turn, and the scripts rely on it: QX100 is the first order of a test and
// 1001 its first invoice. Some tests change records between two scripts, and the last one leaves
// the steps to work_by_chance.
constexpr char enters_orders[] = "pass sends no orders\n";  // which others send to the nurseries

struct florist : invoice {
  florist() : invoice("marketer") { company.before_sign_on = enters_orders; }

  void put_stock(const char* item, const char* quantity) const {
    record_ptr r(rcredl(db, address_of(T_ITEM, item)));
    occ_put_text(r.get(), inventory::text::stock, 0, quantity);
    rcwrtd(db, r);
  }
};

TEST_F(florist, has_a_day_whose_figures_were_worked_out_beforehand) {
  std::ifstream in(source_folder() / "tests/scripts/floral_company/marketers_day.script");
  ASSERT_EQ(company.play({std::istreambuf_iterator<char>(in), {}}), "");
  EXPECT_EQ(customers(), (figures{{"POSY", 397'54}}));
  EXPECT_EQ(stock(), (figures{{"BOX-Q", -1'0000},
                              {"BOX-H", -1'0000},
                              {"ROSE-PNK", -12'0000},
                              {"SUNRISE", -6'0000},
                              {"CARN-WHT", -15'0000},
                              {"CARN-RED", -20'0000},
                              {"TULIP", -4'0000}}));
  // The 35 carnations sold came off the white and the red ones, 15 and 20. The category's own
  // record keeps its 350, which is why CARNS isn't among the figures above.
  EXPECT_EQ(text_in(read(T_ITEM, "CARNS").get(), inventory::text::stock), "3500000");  // there were of all
  // The three accounts below share out what the customer owes: 7.00 + 47.94 + 342.60 = 397.54.
  const figures posted = accounts();
  EXPECT_EQ(posted.at("4030"), -7'00);    // the boxes
  EXPECT_EQ(posted.at("4020"), -47'94);   // bouquets
  EXPECT_EQ(posted.at("4010"), -342'60);  // flowers
  EXPECT_FALSE(posted.contains("1050"));  // the card has got its money back
}

TEST_F(florist, keeps_who_ships_each_line) {
  EXPECT_EQ(company.play("open NV\nenter GROVE\ngo IN:1\nenter SUNRISE\ngo IN:2\nenter MUM-WHT\n"
                         "click Nurseries\ngo XD:1\nenter 03\ngo XD:2\nenter 02\npress F10\n"
                         "expect @ = Add:\ngo PC:1\n"  // the next one begins on its first page
                         "press F2\nexpect XD:1 = 03\nexpect XD:2 = 02\n"),
            "");
}

// The memo names no nursery itself. It refers to invoice 1001, whose line had 02, and the filed
// memo must show the same.
TEST_F(florist, takes_what_comes_back_off_the_nursery_that_has_grown_it) {
  EXPECT_EQ(company.play("open NV\nenter GROVE\ngo IN:1\nenter ROSE-RED | 5 |\nclick Nurseries\ngo #0:1\n"
                         "enter 02\nclick Sale\n" +
                         filed + "close\nopen ARMEMO\nenter GROVE\ngo IN:1\nenter ROSE-RED | 2 |\n" +
                         "click Details\ngo TO\nenter 1001\n" + filed +
                         "press F2\nclick Nurseries\nexpect #0:1 = 02\n"),
            "");
}

// Invoice 1001 sells five roses of 01 and eight of 02, and 1002 those of 03. Five come back that turn out to
// be seven, which 01 hasn't sold, and then five of 02, as the clerk says. For the next five he names the
// wrong invoice first. The rest is of 02.
TEST_F(florist, takes_what_comes_back_off_the_nursery_whose_line_has_sold_it) {
  const std::string sells = "open NV\nenter GROVE\ngo IN:1\nenter ROSE-RED | 5 |\n",
                    growers = "click Nurseries\ngo #0:1\nenter ", shown = "press F2\nclick Nurseries\n";
  const auto memo = [](const char* quantity, const char* sale) {
    return std::string("open ARMEMO\nenter GROVE\ngo IN:1\nenter ROSE-RED | ") + quantity +
           " |\nclick Details\ngo TO\nenter " + sale + "\n";
  };
  const auto corrected = [](const char* quantity) {
    return std::string("click Sale\ngo QO:1\npress Ctrl+A\nenter ") + quantity + "\n";
  };
  // Invoice 1001 can take back thirteen roses. The first memo takes the five of 01; raised to
  // seven it no longer fits there and goes to 02, and at five again it stays with 02, as the clerk
  // has entered it. That leaves 01 its five for the second memo, once that refers to 1001, and 8 -
  // 5 = 3 of 02 for the last.
  EXPECT_EQ(
      company.play(sells + "go IN:2\nenter ROSE-RED | 8 |\n" + growers + "01\ngo #0:2\nenter 02\n" + filed +
                   "close\n" + sells + growers + "03\n" + filed + "close\n" + memo("5", "1001") + filed +
                   shown + "expect #0:1 = 01\n" + corrected("7") + filed + shown + "expect #0:1 = 02\n" +
                   corrected("5") + growers + "02\n" + filed + shown + "expect #0:1 = 02\nclose\n" +
                   memo("5", "1002") + filed + shown +
                   "expect #0:1 = 03\nclick Details\ngo TO\npress Ctrl+A\nenter 1001\n" + filed + shown +
                   "expect #0:1 = 01\nclose\n" + memo("3", "1001") + filed + shown + "expect #0:1 = 02\n"),
      "");
}

// 4.8 roses at 4.90, 4.8 carnations at 3.00, 7.2 ruscus at 2.00, sleeves at 0.08 and food at 0.03.
TEST_F(florist, builds_bouquets_of_what_is_in_stock) {
  EXPECT_EQ(
      company.play("open BUILDINV\nenter ROSE-RED | 5\npress F10\nmessage isn't made of others\nanswer\n"
                   "go ITEM\npress Ctrl+A\nenter SUNRISE\ngo COUNT\npress Ctrl+A\nenter 24000\npress F10\n"
                   "message SLEEVE: 24000, of which\nanswer N\ngo COUNT\npress Ctrl+A\nenter -18\npress F10\n"
                   "message under Inventory changes\nanswer\npress F9\nopen BUILDINV\nenter SUNRISE | "
                   "24\npress F10\n"
                   "expect COUNT empty\n"),
      "");
  EXPECT_EQ(stock(), (figures{{"SUNRISE", 24'0000},
                              {"ROSE-YEL", -4'8000},
                              {"CARN-WHT", -4'8000},
                              {"RUSCUS", -7'2000},
                              {"SLEEVE", -24'0000},
                              {"FOOD", -24'0000}}));
  // Flowers cost 23.52 + 14.40 + 14.40 = 52.32, sleeves and food 1.92 + 0.72 = 2.64. The bouquets
  // take up both, 54.96, or 2.29 each.
  EXPECT_EQ(accounts(), (figures{{"1200", -52'32}, {"1210", 54'96}, {"1220", -2'64}}));
}

// Of goods of 4.10 and these, made at 2.29, the newest go first. Only 20 roses had been thrown away, not 40.
TEST_F(florist, keeps_what_sold_bouquets_have_cost_when_their_flowers_are_put_right) {
  record_ptr settings(rconel(db, defaults::record));
  occ_put_text(settings.get(), defaults::text::settings, defaults::settings::costing, "2");
  ASSERT_TRUE(rcwrtd(db, settings));
  ASSERT_EQ(
      company.play("open IC\ngo QO:1\nenter 40 | ROSE-YEL\ngo AC:2\nenter 5300\npress F10\n"
                   "expect @ = Add:\nclose\nopen BUILDINV\nenter SUNRISE | 100\npress F10\n"
                   "expect COUNT empty\npress F9\nopen NV\nenter POSY\ngo IN:1\nenter SUNRISE | 60 |\n" +
                   filed +
                   "close\nopen IC\ngo NO\nenter 8501\ngo QO:1\nenter 20\npress F10\n"
                   "expect @ = Add:"),
      "");
  // These are 60 bouquets at 2.29. At the 4.10 of the older goods it would be 246.00, and putting
  // the roses right after the sale may not move it.
  EXPECT_EQ(accounts().at("5020"), 137'40);
}

TEST_F(florist, takes_no_cost_out_of_the_stock_for_what_is_no_item) {
  ASSERT_EQ(company.play(
                "open QUOTE\nenter POSY\ngo DS:1\nenter Vase\ngo UP:1\nenter 30.00\ngo UC:1\nenter 12.00\n" +
                filed + "open NV\nenter POSY\ngo KO\nenter Q101/Q\n" + filed),
            "");
  EXPECT_EQ(accounts(), (figures{{"1100", 30'00}, {"4010", -30'00}}));
}

// 120 pink and 80 yellow ones are there of the 400 that were ordered at 9.50.
TEST_F(florist, charges_no_more_of_a_category_than_there_is_where_the_company_says_so) {
  ASSERT_TRUE(put_setting(db, "STOP NEGATIVE INVENTORY", "Y"));
  // Without red roses the 400 fall to the pink and yellow ones alone, and the bill stops at what
  // is there: 120 + 80 = 200 at 9.50 are 1,900.00.
  put_stock("ROSE-RED", "0");
  EXPECT_EQ(
      company.play("pass exceeds credit | Y\npass will be adjusted\nopen KO\nenter POSY | | 400 | ROSES\n"
                   "go UP:1\nenter 9.50\npress F10\nexpect NM empty\nopen NV\nenter POSY\ngo KO\n"
                   "enter QX100\nexpect QS:1 = 120\nexpect UP:1 = 9.50\nexpect SU = 1,900.00\n"),
      "");
}

// Red ones were added to the invoice, before the order got its roses.
TEST_F(florist, orders_no_roses_again_that_an_invoice_has_brought) {
  EXPECT_EQ(
      company.play(std::string(enters_orders) +
                   "open KO\nenter POSY | | 5 | CARN-WHT\npress F10\nexpect NM empty\nopen NV\ngo KO\n"
                   "enter QX100\ngo IN:2\nenter ROSE-RED | 5\npress F10\nexpect NM empty\nopen KO\ngo KO\n"
                   "enter QX100\ngo QO:2\nenter 8 | ROSES\nmessage has brought 5 ROSES\nanswer\n"
                   "expect ND:2 = 3\n"),
      "");
}

TEST_F(florist, numbers_lines_by_the_box_above_them) {
  EXPECT_EQ(company.play(R"(open NV
enter GROVE
go IN:1
enter BOX-F | ROSE-RED | 20 | | BOX-H | BABYS | 2 | 4.00 | BOX-H | MEADOW | 3 | 6.00
expect UP:2 = 9.00                   # from 20 on
expect BX:2 = 1
expect BX:3 = 2
expect BX:6 = 3
go IN:3
enter BOX-Q                          # another box: nothing moves
expect DS:3 = {{c=_ired}}----------BOX 2----------{{c=}} 40X10X8
expect AM:3 = 3.00
expect IN:4 = BABYS
go IN:3
enter SLEEVE                         # no box any more: its goods travel in the one above
expect BX:4 = 1
expect BX:6 = 2
expect DS:5 = {{c=_ired}}----------BOX 2----------{{c=}} 40X16X12
go IN:2
press Ctrl+Delete
expect BX:3 = 1
expect QT:2 = 6
go QO:6
expect at IN:6                       # an empty line begins with its item
press F11
expect @ = Select:
expect BX:5 = 2
go IN:4
press Ctrl+A Delete Enter            # nor is an empty line
expect BX:5 = 1
expect AM:4 empty)"),
            "");
}

// What tells about the box would lie over the line to which the cursor goes, and take the click.
TEST_F(florist, goes_on_anywhere_once_goods_are_put_into_a_box) {
  EXPECT_EQ(
      company.play("open NV\nenter PANTRY\ngo IN:1\nenter BOX-Q | RUSCUS | 12 | | CARN-WHT | 5 | | BABYS | 5 "
                   "| | BOX-F | RUSCUS | 5 | | CARN-WHT | 2 | | BABYS | 5 | |\ngo IN:3\nenter BOX-F\n"
                   "expect at IN:10\ngo QO:9\nexpect at QO:9\n"),
      "");
}

TEST_F(florist, sells_as_many_boxes_as_were_typed_and_at_that_price) {
  // The typed quantity and price survive the change from BOX-F to BOX-H: 3 at 4.50 are 13.50. The
  // price of BOX-H, seen at the till as 8.00 for two, would give 12.00.
  EXPECT_EQ(company.play(R"(open POS
go QS:1
enter 2 | BOX-H                      # at the till the quantity comes first
expect GT = 8.00
open NV
enter GROVE
go IN:1
enter BOX-F
go QO:1
enter 3
go UP:1
enter 4.50
go IN:1
enter BOX-H                          # that was another one
expect QS:1 = 3
expect AM:1 = 13.50)"),
            "");
}

TEST_F(florist, ships_on_the_day_of_the_order_that_was_meant_or_that_was_typed) {
  const auto order = [](const std::string& day) {
    return "enter POSY | | 5 | ROSE-RED\nclick Details\ngo SD\nenter " + day +
           "\npress F11\nexpect @ = Select:\npress F6\n";
  };
  // The date follows the order while nobody has typed one: QX101 replaces the date that came from
  // QX100. After 01092027 was typed, going back to QX100 leaves it alone.
  EXPECT_EQ(company.play("open KO\n" + order("01042027") + order("01052027") +
                         "close\nopen NV\nenter POSY\nclick Details\ngo KO\nenter QX100\n"
                         "expect SD = 01042027\ngo KO\nenter QX101\nexpect SD = 01052027\n"
                         "go SD\nenter 01092027\ngo KO\nenter QX100\nexpect SD = 01092027\n"),
            "");
}

// His order stands until the 4th; he has thirty days to pay.
TEST_F(florist, asks_for_his_money_when_the_terms_say) {
  const printed_papers printed{company};
  ASSERT_TRUE(printed.begin(db));
  ASSERT_EQ(company.play("today 07012031\nopen KO\nenter POSY | | 5 | ROSE-RED\nclick Details\ngo CD\n"
                         "enter 07042031\npress F10\nexpect NM empty\nclose\nopen NV\nenter POSY\ngo KO\n"
                         "enter QX100\npress F10\nexpect NM empty\nclose\nopen PRT115\nenter 1001\n"
                         "press F3 F9\nexpect menu"),
            "");
  expect_in(printed.text(), {"pay by 07/31/2031"});
}

TEST_F(florist, packs_what_was_ordered_into_the_boxes_of_the_order) {
  EXPECT_EQ(
      company.play("open KO\nenter GROVE\ngo QO:1\nenter 2 | BOX-Q | 5 | CARN-WHT | 1 | BOX-H | 7 | BABYS\n" +
                   filed + R"(open NV
enter GROVE
go KO
enter QX100
expect BX:2 = 1
expect BX:4 = 2
expect QO:1 = 2
expect QT:2 = 12
expect QT:3 = 3
expect GT = 68.30
)"),
      "");
}

// On the invoice each box has a number in its description.
TEST_F(florist, waits_for_the_boxes_of_the_line_that_was_shipped_in_part) {
  // Two of nine go from the first line and both of the second. The next invoice must bring the 7
  // that are left at 3.00, which is 21.00, and nothing of the second line.
  EXPECT_EQ(
      company.play("pass backordered\nopen KO\nenter GROVE\ngo QO:1\nenter 9 | BOX-H\ngo UP:1\nenter 3\n"
                   "go QO:2\nenter 2 | BOX-H\n" +
                   filed + "open NV\nenter GROVE\ngo KO\nenter QX100\ngo QS:1\nenter 2\n" + filed +
                   "enter GROVE\ngo KO\nenter QX100\nexpect GT = 21.00\n"),
      "");
}

TEST_F(florist, goes_on_below_the_flowers_of_a_kit) {
  record_ptr meadow = lock_of(db, T_ITEM, address_of(T_ITEM, "MEADOW"));
  put_flags(meadow.get(), inventory::fixed::flags, inventory::flags::open_kit | inventory::flags::no_stock,
            true);
  ASSERT_TRUE(rcwrtd(db, meadow));
  EXPECT_EQ(company.play(R"(open NV
enter GROVE
go IN:1
enter MEADOW | 2 | 6.50
expect IN:6 = FOOD
expect at IN:7
enter CARN-RED
expect IN:7 = CARN-RED)"),
            "");
}

TEST_F(florist, picks_lots_for_what_is_shipped_of_an_order) {
  // Of 70 ordered and 50 shipped, the first lot can give 40. The second line gets the rest, 70 -
  // 40 = 30 ordered and 50 - 40 = 10 shipped, so the total stays at 295.00. Picked again after
  // filing, the lot still offers 40, as the quantity that this invoice holds counts as there.
  EXPECT_EQ(company.play(R"(open NV
enter GROVE
go IN:1
enter TULIP
press Enter
enter 70
go QS:1
enter 50
expect GT = 295.00
go IN:1
press F5 Space Down Space Enter
expect QS:1 = 40
expect QO:2 = 30
expect QS:2 = 10
expect GT = 295.00
press F11
expect @ = Select:
go IN:1                              # the invoice has all of that lot itself
press F5 Enter
expect IN:1 = TULIP.T0601
expect QS:1 = 40
expect GT = 295.00)"),
            "");
}

TEST_F(florist, hears_that_a_flower_has_no_lot_left) {
  const auto tulips = [](const std::string& line) { return "go IN:" + line + "\nenter TULIP\n"; };
  EXPECT_EQ(company.play("open NV\nenter GROVE\n" + tulips("1") + "press Enter\n" +
                         "go DS:1\npress Home Shift+End\nenter For Mary\ngo IN:1\npress F5 Enter\n" +
                         "expect DS:1 = For Mary, Cut on June 1, Lot:T0601\n" + tulips("2") +
                         "press Enter\n" + "expect IN:2 = TULIP.T0604\n" + tulips("3") +
                         told("No serial/lot/location numbers found") + told("Auxiliary record required")),
            "");
}

// Whole bunches in proportion, the rest with the last: together they are what was typed.
TEST_F(florist, shares_a_category_out_over_what_is_there) {
  for (const auto& [item, quantity] : {std::pair{"ROSE-RED", "300000"},
                                       {"ROSE-PNK", "100000"},
                                       {"ROSE-YEL", "0"},
                                       {"CARN-RED", "0"},
                                       {"CARN-WHT", "0"}})
    put_stock(item, quantity);
  // The first ten are 10 x 10 / 40 = 2.5 pink, cut to 2, and 8 red. The next share ten by 8 and
  // 22: 2.67 pink, cut to 2. Of 2.5 by 6 and 14 the pink part is 0.75, cut to nothing, so there is
  // one line, all red. Lines of the invoice itself thus count as gone already. QT:2 adds up what
  // was typed: 10 + 10 + 2.5 + 4 + 5 = 31.5. At the till 5 pink and 6.5 red are left, and four
  // become 1 and 3.
  EXPECT_EQ(company.play(R"(open NV
enter GROVE
go IN:1
enter ROSES | 10 | 9.00              # 2.5 and 7.5 of them
expect IN:1 = ROSE-PNK
expect QS:1 = 2
expect IN:2 = ROSE-RED
expect QS:2 = 8
expect AM:2 = 72.00
expect at IN:3                       # typing on replaces none of them
enter ROSES | 10 | 8.00              # of the 8 and 22 that those leave
expect QS:3 = 2
expect QS:4 = 8
go IN:5
enter ROSES | 2.5 | 8.00             # of 6 and 14
expect IN:5 = ROSE-RED
expect QS:5 = 2.5
expect IN:6 empty
go IN:2                              # the lines below move down
press Ctrl+B
go IN:2
enter ROSES | 4 | 8.00               # of 6 and 11.5
expect QS:2 = 1
expect QS:3 = 3
expect AM:4 = 72.00
go IN:8
enter CARNS | 5 | 4.00               # there are none
expect IN:8 = CARNS
expect QS:8 = 5
expect QT:2 = 31.5
press F11
expect @ = Select:
press F6
enter GROVE
go IN:1
enter ROSES | 2
press F10                            # from the price
go NV
enter 1002
expect IN:1 = ROSE-RED
press F10                            # nothing to file: on to the next
expect NM empty
open POS
go QS:1
enter 4 | ROSES                      # at the till the price is known
expect IN:1 = ROSE-PNK
expect QS:2 = 3
expect GT = 38.00
expect at IN:3)"),
            "");
}

// A category without a price of its own is sold at those of its flowers, also when F10 comes at once.
TEST_F(florist, shares_a_category_out_that_is_filed_before_its_price_was_seen) {
  record_ptr carnations = lock_of(db, T_ITEM, address_of(T_ITEM, "CARNS"));
  occ_put_text(carnations.get(), inventory::text::price, 0, "");
  ASSERT_TRUE(rcwrtd(db, carnations));
  // Typed without Enter, the 35 must still be shared out when F10 files. Only this invoice counts
  // below: the second is cleared with F6, and the sale at the till isn't filed. 35 at the flowers'
  // price of 6.00 make the 210.00.
  EXPECT_EQ(company.play("open NV\nenter POSY\ngo IN:1\nenter CARNS\ntype 35\npress F10\nexpect NM empty\n"
                         "open NV\nenter POSY\ngo IN:1\nenter CARNS | 35 |\nexpect UP:2 = 6.00\npress F6\n"
                         "open POS\ngo QS:1\nenter 4 | CARNS\nexpect GT = 24.00\nexpect at IN:3\n"),
            "");
  EXPECT_EQ(stock(), (figures{{"CARN-RED", -20'0000}, {"CARN-WHT", -15'0000}}));
  EXPECT_EQ(occ_count(read(T_INVOICE, "1001").get(), nv::text::fp), 2);  // a landed price for each
  EXPECT_EQ(accounts().at("1100"), 210'00);
}

// He sees the 10 when the cursor stands on the price already.
TEST_F(florist, shares_a_category_out_as_it_was_put_right) {
  EXPECT_EQ(company.play("open NV\nenter POSY\ngo IN:1\nenter CARNS | 10\ngo QO:1\nenter 9 | 6.50\n"
                         "expect GT = 58.50\nexpect IN:3 empty\n"),
            "");
}

// Each costs what the roses do, not a red one: also once another customer has turned out to be meant.
TEST_F(florist, charges_for_assorted_flowers_what_their_customer_pays_for_the_category) {
  EXPECT_EQ(
      company.play("open NV\nenter PANTRY\ngo IN:1\nenter ROSES | 21 |\nexpect IN:2 = ROSE-RED\n"
                   "expect UP:2 = 9.50\ngo NM\nenter GROVE\nexpect UP:2 = 8.75\nexpect GT = 183.75\n"
                   "go UP:1\nenter 7.77\ngo NM\nenter PANTRY\nexpect UP:1 = 7.77\nexpect UP:2 = 9.50\n"
                   "go IN:2\nenter ROSE-RED\nexpect UP:2 = 10.00\npress F6\n"
                   "enter GROVE\ngo IN:1\nenter ROSES | 30 |\n" +
                   filed + recall("1001") + "go NM\nenter POSY\nexpect UP:2 = 9.50\nexpect GT = 285.00"),
      "");
  EXPECT_EQ(company.play("open AR\ngo CODE\nenter PANTRY\nclick Prices\ngo ITEM:1\nenter ROSES\n"
                         "go RULECODE:1\nenter B\npress F10\nclose\n"
                         "open NV\nenter PANTRY\ngo IN:1\nenter ROSES | 21 |\nexpect UP:2 = 8.75\n" +
                         filed + recall("1002") +
                         "go IN:3\nenter MUM-WHT\nexpect UP:3 = 4.50\n"
                         "go NM\nenter POSY\nexpect UP:2 = 9.50"),
            "");
}

// The clerk goes from the item to what is shipped, and files. What is still to come stands on the last line.
TEST_F(florist, ships_as_much_of_a_category_as_was_typed_when_it_is_filed_at_once) {
  EXPECT_EQ(company.play("pass backordered\nopen NV\nenter POSY\ngo IN:1\nenter CARNS\ngo QS:1\ntype 7\n"
                         "press F10\nexpect NM empty\nenter POSY\ngo IN:1\nenter CARNS\ntype 12\n"
                         "go QS:1\ntype 7\npress F11\nexpect QO:2 = 8\nexpect QS:2 = 3\n"),
            "");
  EXPECT_EQ(stock(), (figures{{"CARN-RED", -8'0000}, {"CARN-WHT", -6'0000}}));
  EXPECT_EQ(accounts().at("1100"), 84'00);
}

// None were there when it was sold, but are when it comes back.
TEST_F(florist, takes_a_category_back_as_it_was_sold) {
  // Invoice 1001 takes 350 of the carnations, so the ten of 1002 stay under CARNS. Voiding 1001
  // brings the flowers back, yet the memo for 1002 must return CARNS and not share the ten out, or
  // red and white would show a surplus.
  EXPECT_EQ(
      company.play("pass exceeds credit | Y\nopen NV\nenter POSY\ngo IN:1\nenter CARNS | 350 |\n" + filed +
                   "enter POSY\ngo IN:1\nenter CARNS | 10 |\n" + filed + recall("1001") + undone("V") +
                   "press F6\nopen ARMEMO\nenter POSY\nclick Details\ngo TO\n" +
                   "enter 1002\nclick Sale\ngo IN:1\nenter CARNS | 10 |\nexpect IN:1 = CARNS\n" + filed),
      "");
  const figures left = stock();
  EXPECT_FALSE(left.contains("CARN-RED") || left.contains("CARN-WHT"));
  EXPECT_FALSE(accounts().contains("1100"));
}

// The wrong order was for 30 roses, of which there were three kinds. The box above them and the ruscus are
// the clerk's own.
TEST_F(florist, takes_the_flowers_of_a_category_off_a_filed_invoice_with_their_wrong_order) {
  EXPECT_EQ(
      company.play("open KO\nenter POSY | | 5 | ROSE-RED | 30 | ROSES\npress F10\nexpect NM empty\n"
                   "enter POSY | | 4 | BABYS\npress F10\nexpect NM empty\n"
                   "open NV\nenter POSY\ngo KO\nenter QX100\nexpect IN:4 = ROSE-YEL\ngo IN:1\n"
                   "enter BOX-Q\ngo IN:6\nenter RUSCUS\ngo QO:6\nenter 2\n" +
                   filed + recall("1001") +
                   "go KO\nenter QX101\nexpect IN:1 = BOX-Q\nexpect IN:2 = BABYS\nexpect IN:3 = RUSCUS\n"
                   "expect IN:4 empty\nexpect GT = 30.70\n"),
      "");
}

// 9 assorted roses bring 5 red ones, too.
TEST_F(florist, still_owes_the_red_roses_that_were_ordered_beside_assorted_ones) {
  const std::string invoice = "enter POSY\ngo KO\nenter QX100\n";
  // Two of the six red ones ship, so four are still owed: 4 x 6.25 = 25.00. Counting the five red
  // of the assorted line for them would make 7 and leave nothing to come.
  EXPECT_EQ(
      company.play(
          "pass backordered\nopen KO\nenter POSY | | 6 | ROSE-RED | 9 | ROSES\ngo UP:1\nenter 6.25\n" +
          filed + "open NV\n" + invoice + "go QS:1\nenter 2\n" + filed + invoice + "expect GT = 25.00\n"),
      "");
}

// The assorted ones bring 3 pink ones at the same price.
TEST_F(florist, still_owes_the_pink_roses_that_were_ordered_below_assorted_ones) {
  const std::string invoice = "enter POSY\ngo KO\nenter QX100\n";
  EXPECT_EQ(company.play("pass backordered\nopen KO\nenter POSY | | 9 | ROSES | 6 | ROSE-PNK\n" + filed +
                         "open NV\n" + invoice +
                         "go QS:1\nenter 3\ngo QS:2\nenter 3\ngo QS:3\nenter 3\ngo QS:4\nenter 2\n" + filed +
                         invoice + "expect QO:1 = 4\nexpect IN:1 = ROSE-PNK\n"),
            "");
}

// The invoice was right before its order. Then red roses alone have gone, and any were meant.
TEST_F(florist, owes_no_flowers_that_went_before_their_category_was_put_right_on_the_order) {
  const std::string order = "open KO\ngo KO\n", invoice = "open NV\nenter POSY\ngo KO\n";
  // First the invoice changes from roses to 12 CARNS and its order follows; then an order changes
  // from 9 ROSE-RED to ROSES after the red ones went. Both times ND:1 must come to 0, as what was
  // delivered still belongs to the line under its new item.
  EXPECT_EQ(
      company.play("pass backordered\nopen KO\nenter POSY | | 12 | ROSES\n" + filed + invoice +
                   "enter QX100\n" + filed + recall("1001") +
                   "go IN:3\npress Ctrl+Delete\ngo IN:2\npress Ctrl+Delete\ngo QO:1\nenter 12\n"
                   "go IN:1\nenter CARNS\n" +
                   filed + order + "enter QX100\ngo IN:1\nenter CARNS\n" + filed +
                   "go KO\nenter QX100\nexpect ND:1 = 0\npress F6\nenter POSY | | 9 | ROSE-RED\n" + filed +
                   invoice + "enter QX101\n" + filed + order + "enter QX101\ngo IN:1\nenter ROSES\n" + filed +
                   "go KO\nenter QX101\nexpect ND:1 = 0\n"),
      "");
}

// The order has one of the category's flowers besides. What has been delivered stays so when the item that
// stood for the category gets another number.
TEST_F(florist, delivers_an_order_for_a_category_with_the_goods_in_it) {
  // Reads the order anew at each call and gives what is open on its two lines, then whether it is
  // completed: "30 5" while nothing counts as delivered, "0 0 completed" once all of it does.
  const auto open_quantities = [this] {
    const record_ptr order = read(T_ORDER, "QX100");
    const bool completed = fixed_int(order.get(), ko::fixed::flags) & ko::flags::completed;
    return text_in(order.get(), ko::text::open, 1) + ' ' + text_in(order.get(), ko::text::open, 2) +
           (completed ? " completed" : "");
  };
  ASSERT_EQ(
      company.play(
          "open KO\nenter POSY | | 30 | ROSES | 5 | ROSE-RED\ngo XP:1\nenter 100.00\ngo AC:1\nenter 4030\n"
          "click Nurseries\ngo XD:1\nenter GROVE-DC\npress F11\nexpect KO = QX100\n"
          "press F6\nenter POSY | | 30 | ROSES | 30 | ROSES\npress F11\nexpect KO = QX101"),
      "");
  {
    record_ptr other = lock_of(db, T_ORDER, address_of(T_ORDER, "QX101"));
    occ_put_value(other.get(), ko::value::nursery, 1, address_of(T_NAME, "01"));  // who sends his own
    rcwrtd(db, other);
  }
  // Changing to QX100 must replace the lines of QX101, also the one whose quantity was edited. The
  // 100.00 typed for the roses and 5 red at 10.00 make 150.00. Account 4030, typed for the
  // category, passes to the flowers shared out of it but not to the red ones ordered on their own.
  ASSERT_EQ(
      company.play("open NV\nenter POSY\ngo KO\nenter QX101\nexpect IN:1 = ROSES\nexpect IN:4 = ROSE-YEL\n"
                   "go QS:4\nenter 1\ngo KO\nenter QX100\nexpect IN:3 = ROSE-YEL\nexpect AC:3 = 4030\n"
                   "expect XD:3 = GROVE-DC\nexpect IN:4 = ROSE-RED\nexpect AC:4 = 4010\nexpect IN:5 empty\n"
                   "expect SU = 150.00\n" +
                   filed),
      "");
  EXPECT_EQ(open_quantities(), "0 0 completed");
  {
    // Filing 1001 again under the new number must neither deliver twice nor reopen the order, so
    // the text of the item number alone can't be what ties an invoice line to its order line.
    record_ptr roses = lock_of(db, T_ITEM, address_of(T_ITEM, "ROSES"));
    occ_put_text(roses.get(), inventory::text::number, 1, "ROSES-MIX");
    rcwrtd(db, roses);
  }
  ASSERT_EQ(company.play("open NV\n" + recall("1001") + "go BQ\nenter P-78\n" + filed), "");
  EXPECT_EQ(open_quantities(), "0 0 completed");
  ASSERT_EQ(company.play("open NV\n" + recall("1001") + undone("V")), "");
  EXPECT_EQ(open_quantities(), "30 5");
}

// The scanners and the nurseries write what no field of the invoice shows, or only some screens do.
TEST_F(florist, keeps_what_stands_beside_the_lines_when_it_is_filed_again) {
  using value = nv::value;
  ASSERT_EQ(company.play("open KO\nenter POSY | | 4 | MEADOW | 6 | ROSE-RED\npress F11\nexpect KO = QX100"),
            "");
  const auto name = [this](const char* code) { return address_of(T_NAME, code); };
  {
    record_ptr order = lock_of(db, T_ORDER, address_of(T_ORDER, "QX100"));
    for (const auto& [link, code] : {std::pair{ko::value::second_nursery, "02"},
                                     {ko::value::line_name_1, "FASTLANE"},
                                     {ko::value::nursery, "01"},
                                     {ko::value::line_name_2, "GROVE-DC"}})
      occ_put_value(order.get(), link, 2, name(code));
    put_fixed_int(order.get(), ko::fixed::ship_date, date_text_to_day("06182026"));
    rcwrtd(db, order);
  }
  ASSERT_EQ(company.play(R"(open NV
enter POSY
go KO
enter QX100
expect SD = 06182026
expect SF:2 = 02
expect XD:2 = GROVE-DC
expect #0:2 = 01
go IN:1
enter BOX-H
expect S2:3 = FASTLANE
)" + filed),
            "");
  {
    record_ptr stored = lock_of(db, T_INVOICE, address_of(T_INVOICE, "1001"));
    for (const int scans : {nv::text::boxes, nv::text::packed, nv::text::on_pallet, nv::text::packer})
      occ_put_text2(stored.get(), scans, 2, std::to_string(scans).c_str());
    rcwrtd(db, stored);
  }
  ASSERT_EQ(company.play("open NV\n" + recall("1001") + "go QO:2\nenter 3 |\npress F10\n" +
                         told("contains backordered items") + "expect NM empty"),
            "");
  const record_ptr stored = read(T_INVOICE, "1001");
  EXPECT_EQ(text_in(stored.get(), nv::text::shipped, 2), "3");
  for (const int scans : {nv::text::boxes, nv::text::packed, nv::text::on_pallet, nv::text::packer})
    EXPECT_EQ(text_in(stored.get(), scans, 2), std::to_string(scans));
  for (const auto& [link, code] : {std::pair{value::line_name_1, "02"},
                                   {value::line_name_2, "FASTLANE"},
                                   {value::line_name_3, "GROVE-DC"}})
    EXPECT_EQ(occ_value(stored.get(), link, 3), name(code)) << code;
}

// Each key that files asks, and a clerk without the right gets no further.
TEST_F(florist, minds_the_period_whatever_key_files_it) {
  add_clerk(may::file | may::edit | may::refile | may::void_document);
  set_period(db, today(), 0);
  put_setting(db, "LOCK PERIOD", "Y");
  const std::string long_ago = "go DT\nenter 01152020\n",
                    refused = told("Document date is outside current period"),
                    sale = "open NV\nenter GROVE\ngo IN:1\nenter ROSE-RED | 2 | 9.25\n";
  // DANA is refused by F10 and F11 on a new invoice and by F10 on a filed one, and the expected @
  // shows that the screen stays in the state it was in. The sale filed in between, before the old
  // date is typed, becomes invoice 1001.
  EXPECT_EQ(company.play(sale + long_ago + "press F10\n" + refused + "expect @ = Add:\npress F11\n" +
                             refused + "expect @ = Add:\nexpect NM = GROVE\npress F6\nclose\n" + sale +
                             "press F11\nexpect @ = Select:\n" + long_ago + "press F10\n" + refused +
                             "expect @ = Change:\npress F6",
                         "DANA"),
            "");
  ASSERT_EQ(company.play(sale + long_ago + "press F10\n" + told("outside current period - file anyway", "Y") +
                         "expect NM empty"),
            "");
  EXPECT_EQ(company.play("open NV\n" + recall("1002") + undone("V") + told("Date is outside current period") +
                             "expect @ = Select:",
                         "DANA"),
            "");
  // Both invoices stand, at 2 x 9.25 = 18.50 each, so neither the refused filings nor the refused
  // void have changed what GROVE owes.
  EXPECT_EQ(customers(), (figures{{"GROVE", 37'00}}));
}

// Items come before quantities, as the invoice screen takes them in the scripts above; the last
// line is written in the same order and leaves the price empty. TULIP.T0601 names a lot, in the
// form that picking one leaves in the item field.
const trade flowers{.family = "marketer",
                    .item_first = true,
                    .customers = {"GROVE", "GROVE", "PANTRY", "POSY"},
                    .goods = {"BOX-F", "BOX-H", "ROSE-RED", "ROSE-RED", "CARN-WHT", "SUNRISE", "TULIP.T0601"},
                    .ordered = {"ROSE-RED", "MEADOW"},
                    .at_many_costs = "ROSE-RED",
                    .last_line = "ROSES | 7 | "};

struct flower_market : any_order {
  flower_market() : any_order(flowers) { company.before_sign_on = enters_orders; }
};

TEST_F(flower_market, has_right_books_after_any_order_of_deeds) { work_by_chance(); }

}
