// What the marketer's own screens gain: freight by the trucker's rates, and who gets what of a receipt.
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "exchange/exchange.h"
#include "get/common.h"
#include "modules/document/records.h"
#include "rightskit/rightskit.h"
#include "scriptcomp/scriptcomp.h"
#include "shares/shares.h"
#include "tables/bq.h"
#include "tables/cd.h"
#include "tables/defaults.h"
#include "tables/inventory.h"
#include "tables/name.h"
#include "tables/share.h"
#include "tables/tj.h"
#include "tables/vb.h"
#include "tests/fixtures/invoices.h"
#include "tests/fixtures/reports.h"

namespace {

struct marketer_screens : testing::Test {
  sample_company company{"marketer"};

  // Memo and amount of each, from the first.
  std::string checks() {
    const int db = company.open();
    std::string all;
    for (int number = 7001;; ++number) {
      const record_ptr check =
          get::read(T_CD, get::find_exact(T_CD, cd::index::number, std::to_string(number)));
      if (!check) return all;
      const record_ptr journal(rcred(db, occ_value(check.get(), cd::value::journal, 1)));
      const int posting = static_cast<int>(number_in(check.get(), cd::text::payment_posting));
      all += text_in(check.get(), cd::text::memo) + ' ' +
             std::to_string(number_in(journal.get(), tj::text::amount, posting)) + '\n';
    }
  }

  marketer_screens() {
    std::filesystem::create_directories(company.folder / "quorvald");
    std::ofstream(company.folder / "quorvald/station.ini") << "STATION ID=QX-1\n";
  }
};

// 40 x 16 x 12 inches are 4.44 cubic feet, at 1.85: 8.21 a box. A bucket costs 3.25. On all of it come 6 %.
TEST_F(marketer_screens, boxes_make_quantities_and_freight_which_the_trucker_bills) {
  EXPECT_EQ(company.play(R"(
pass contains backordered items
open AP
enter FASTLANE
click Account
go PURCHASES
press Home Shift+End
enter 5210
press F10
expect @ = Filed. Add:
close
open BQ
go NM
enter 01
go SV
enter FASTLANE
go #2:1
enter 3
go #3:1
enter 12
go IN:1
enter ROSE-RED
expect QO:1 = 36
expect ND:1 = 36
go #2:1
enter 999999
message too large
answer
expect #2:1 = 3
go #2:1
type 4
press F9
message Abandon
answer N
press Enter
expect ND:1 = 48
go #2:1
type 5
press F4 Enter
expect ND:1 = 60
go #2:1
enter 3
go #4:1
enter 5
expect QO:1 = 36
expect OB = ANNA
go #6:1
enter 40X16X12
go #2:2
enter 2
go #3:2
enter 10
go IN:2
enter BABYS
press F7
message Box dimensions missing on line 2
answer
go #6:2
enter BUCKET
press F7
expect #5 = 33.00
press F10
close
open VB
go BQ
enter 3001
expect #5 = 33.00
go #2:1
enter 3
expect QO:1 = 36
go QR:2
press Home Shift+End
enter 15
go VI
enter A-17
press F12
message File the invoice first
answer
press F11
press F12
message Create a freight purchase invoice for Fastlane
answer Y
expect #5 empty
go #5
enter 12.00
click Details
go SV
press Home Shift+End
enter Pickup
expect SV = PICKUP
press F12
message Create a purchase invoice for freight
answer coolhaul
expect #5 empty
press F6
go VB
enter 6001
expect #5 = 33.00
press F12
message Create a freight purchase invoice for Fastlane
answer Y
message Its freight stands in invoice 6002 already
answer
close
open VB
go BQ
enter 3001
expect QR:2 = 5
expect #5 empty
expect #2:2 empty
go #2:2
enter 1
expect QO:2 = 10
press F9
message Abandon
answer Y
open VB
press F2
expect NM = COOLHAUL
expect WG = 12.00
press F2
expect NM = FASTLANE
expect WG = 33.00
expect AC:1 = 5210
expect DS:1 = Freight for VB# 6001, Vendor: 01 - Carvosta
expect DS:3 = Freight - Baby's breath, 10 stems
)"),
            "");
  EXPECT_EQ(company.check(), "");
}

// 4.444 cubic feet at 1.85 are 8.21 a box: for two and a half 20.53, and 6 % of it.
TEST_F(marketer_screens, freight_is_asked_for_half_a_box_too_and_never_forgotten) {
  EXPECT_EQ(company.play("open BQ\ngo NM\nenter 01\ngo SV\nenter FASTLANE\ngo #2:1\nenter 2.5\ngo IN:1\n"
                         "enter ROSE-RED\ngo #6:1\nenter 40X16\npress F7\n"
                         "message Box dimensions missing on line 1\nanswer\nexpect #5 empty\n"
                         "go #6:1\nenter 40X16X12\npress F7\nexpect #5 = 21.76"),
            "");
}

// An item's unit may be its box. What was named for a wrong item, order or vendor gives way, and what the
// clerk has typed himself holds.
TEST_F(marketer_screens, freight_and_boxes_follow_what_is_put_right) {
  const int db = company.open();
  for (const auto& [code, box] : {std::pair("ROSE-RED", "BUCKET"), {"BABYS", "BOX"}}) {
    record_ptr item(rcredl(db, get::find_exact(T_ITEM, inventory::index::number, code)));
    occ_put_text(item.get(), inventory::text::unit, 0, box);
    ASSERT_TRUE(rcwrtd(db, item));
  }
  EXPECT_EQ(company.play(R"(
open BQ
go NM
enter 02
click Details
go OB
press Home Shift+End
enter Maria
click Order
go NM
press Home Shift+End
enter 01
go SV
enter COOL HAUL
go #2:1
enter 2
go IN:1
enter ROSE-RED
press F7
expect #6:1 = BUCKET
expect #5 = 6.00
go IN:1
press Home Shift+End
enter BABYS
press F7
expect #6:1 = BOX
expect #5 = 9.50
go QO:1
enter 40
go #2:1
press Home Shift+End Delete Enter
expect QO:1 = 40
go #2:1
enter 3
expect QO:1 = 3
go #2:1
press Home Shift+End Delete Enter
expect QO:1 = 40
go #2:2
enter 3
go #2:2
press Home Shift+End Delete Enter
expect QO:2 empty
click Details
expect OB = Maria
press F10
expect NM empty
go NM
enter 01
go QO:1
enter 4 | ROSE-RED
go #6:1
enter BUCKET
go IN:1
press Home Shift+End
enter BABYS
expect #6:1 = BUCKET
go #5
enter 7.00
press F10
expect NM empty
close
open VB
go BQ
enter 3001
expect #5 = 9.50
go BQ
press Home Shift+End
enter 3002
expect #5 = 7.00
go #5
press Home Shift+End
enter 8.00
go BQ
press Home Shift+End
enter 3001
expect #5 = 8.00
go #5
press Home Shift+End Delete Enter
expect #5 = 9.50
)"),
            "");
}

// Who pays it would send the money to the customer's warehouse.
TEST_F(marketer_screens, a_bill_is_paid_to_the_vendor_wherever_his_goods_have_gone) {
  EXPECT_EQ(
      company.play("open BQ\nenter PACKCO\ngo ST\nenter GROVE-DC\ngo QO:1\nenter 100 | SLEEVE\npress F10\n"
                   "expect NM empty\nopen VB\nenter PACKCO | PK-1\ngo BQ\nenter 3001\n"
                   "expect QR:1 = 100\nexpect ST empty\n"),
      "");
}

// Fastlane tells what it takes for a bucket, and nothing else.
TEST_F(marketer_screens, boxes_that_a_trucker_has_no_rate_for_are_told) {
  const int db = company.open();
  record_ptr trucker(rcredl(db, get::find_exact(T_NAME, name::index::code, "FASTLANE")));
  occ_put_text(trucker.get(), name::text::notes, 0, "BUCKET=3.25");
  ASSERT_TRUE(rcwrtd(db, trucker));
  EXPECT_EQ(company.play("open BQ\ngo NM\nenter 01\ngo SV\nenter FASTLANE\ngo #2:1\nenter 3\ngo IN:1\n"
                         "enter ROSE-RED\ngo #6:1\nenter 40X16X12\npress F7\nmessage No freight rate for\n"
                         "answer\nexpect #5 empty"),
            "");
}

TEST_F(marketer_screens, who_may_not_open_orders_confirms_none) {
  ASSERT_EQ(company.play("open USERS\nenter Packer | | secret | secret\npress F10\nexpect @ = Packer is "
                         "filed, without any right."),
            "");
  EXPECT_EQ(company.play("open SHIPCON\nmessage You don't have the right\nanswer\nexpect menu", "PACKER"),
            "");
}

struct marketer_books : invoices {
  marketer_books() : invoices("marketer") {}
  void TestBody() override {}

  figures paid() const {  // by check, to each
    figures all;
    for (const mlDMA at : this->all(T_CD)) {
      const record_ptr check = read_of(db, T_CD, at),
                       journal = read_of(db, T_TJ, occ_value(check.get(), cd::value::journal, 1));
      if (fixed_int(check.get(), cd::fixed::flags) & cd::flags::voided) continue;
      all[name_of(T_NAME, occ_value(journal.get(), tj::value::name, 1))] -=
          number_in(journal.get(), tj::text::amount,
                    static_cast<int>(number_in(check.get(), cd::text::payment_posting)));
    }
    return all;
  }

  std::string buy(const std::string& order, const std::string& told_then = "") const {
    return company.play(
        "station QX-1\npass Send it again | Y\nopen KO\n" + order +
        "\npress F10\nexpect screen QXF_POPUP_1\npress F7\nmessage processed locally\nanswer\n" + told_then);
  }
};

// What the nursery is owed, and what has come from it, follow the order line by line.
TEST(purchases, of_a_changed_order_are_those_of_one_that_was_always_so) {
  marketer_books changed, always;
  ASSERT_EQ(changed.buy("enter GROVE | PO-1 | 10 | CARN-RED | 5 | CARN-WHT | 3 | CARN-RED"), "");
  ASSERT_EQ(
      changed.company.play("open VB\ngo VB\nenter 6001\ngo VI\npress Home Shift+End\nenter N-17\npress F10\n"
                           "expect NM empty"),
      "");
  ASSERT_EQ(changed.buy("go KO\nenter QX100\ngo QO:1\nenter 20\ngo IN:2\npress Ctrl+Delete"), "");
  ASSERT_EQ(always.buy("enter GROVE | PO-1 | 20 | CARN-RED | 3 | CARN-RED"), "");
  EXPECT_EQ(changed.stock(), (figures{{"CARN-RED", 23'0000}}));
  EXPECT_EQ(changed.accounts(), always.accounts());
  const record_ptr invoice = read_of(changed.db, T_VB, changed.all(T_VB).back());
  EXPECT_EQ(
      text_in(invoice.get(), vb::text::received, 1) + ' ' + text_in(invoice.get(), vb::text::received, 2),
      "20 3");
  EXPECT_EQ(text_in(invoice.get(), vb::text::vendors_number), "N-17");
  EXPECT_EQ(text_in(invoice.get(), vb::text::number), "6001");
  EXPECT_EQ(changed.buy("go KO\nenter QX100\nclick Nurseries\ngo #5:1\nenter 9.00\nclick Order\ngo IN:1\n"
                        "enter MUM-WHT\ngo IN:2\nenter BABYS",
                        "message QX100-02 to Oskern stands\nanswer\n"),
            "");
  EXPECT_EQ(changed.company.check() + always.company.check(), "");
}

TEST(purchases, cost_what_is_usual_when_the_order_names_no_price_any_more) {
  marketer_books changed, always;
  ASSERT_EQ(changed.buy("enter GROVE | PO-1 | 10 | CARN-RED | 5 | CARN-RED | 3 | CARN-RED\nclick Nurseries\n"
                        "go #5:1\nenter 9.00\ngo #5:3\nenter 8.00"),
            "");
  ASSERT_EQ(changed.buy("go KO\nenter QX100\ngo IN:1\npress Ctrl+Delete\nclick Nurseries\ngo #5:2\n"
                        "press Home Shift+End Delete Enter"),
            "");
  ASSERT_EQ(always.buy("enter GROVE | PO-1 | 5 | CARN-RED | 3 | CARN-RED"), "");
  EXPECT_EQ(changed.accounts(), always.accounts());
  EXPECT_EQ(changed.company.check(), "");
}

// The components of what is sold as a kit stand on lines of their own, and come in the nursery's case. One
// that the marketer packs himself is bought in parts.
TEST(purchases, of_a_kit_are_the_kit_or_its_components) {
  const std::pair<const char*, const char*> firms[] = {{"NURSERY", "2 CASE-SUN|12 SUNRISE| |"},
                                                       {"PACKER", "24 SUNRISE|12 SUNRISE| |"}};
  for (const auto& [role, bought] : firms) {
    marketer_books firm;
    record_ptr item = lock_of(firm.db, T_ITEM, firm.address_of(T_ITEM, "CASE-SUN"));
    put_flags(item.get(), inventory::fixed::flags, inventory::flags::open_kit | inventory::flags::no_stock,
              true);
    occ_put_text2(item.get(), inventory::text::part_numbers, 3, role);
    ASSERT_TRUE(rcwrtd(firm.db, item));
    ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 2 | CASE-SUN\ngo QO:4\nenter 12 | SUNRISE"), "");
    const record_ptr invoice = read_of(firm.db, T_VB, firm.all(T_VB).back());
    std::string lines;
    for (int line = 1; line <= 3; ++line)
      lines += text_in(invoice.get(), vb::text::received, line) + ' ' +
               firm.name_of(T_ITEM, occ_value(invoice.get(), vb::value::item, line)) + '|';
    EXPECT_EQ(lines, bought);
    EXPECT_EQ(firm.company.check(), "");
  }
}

// Nobody knows the day of their cut when they are ordered.
TEST(purchases, of_flowers_that_come_in_lots_need_no_lot) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 6 | TULIP", "expect NM empty\n"), "");
  EXPECT_EQ(firm.stock(), (figures{{"TULIP", 6'0000}}));
  EXPECT_EQ(firm.company.check(), "");
}

// Whatever a clerk has done to what was bought: it is owed once.
TEST(purchases, of_an_order_that_is_sent_again_take_the_place_of_what_stood) {
  constexpr const char* ways[] = {
      "open VB\ngo VB\nenter 6001\npress F8\nmessage Void or delete\nanswer V\nexpect NM empty\ngo BQ\n"
      "enter QX100-02\npress F10\nexpect NM empty",
      "open VB\ngo VB\nenter 6001\npress F8\nmessage Void or delete\nanswer V\nexpect NM empty",
      "open BQ\ngo BQ\nenter QX100-02\npress F8\nmessage Delete\nanswer D\nexpect NM empty"};
  marketer_books always;
  ASSERT_EQ(always.buy("enter GROVE | PO-1 | 20 | CARN-RED"), "");
  for (const char* way : ways) {
    marketer_books firm;
    ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | CARN-RED"), "");
    ASSERT_EQ(firm.company.play(way), "");
    ASSERT_EQ(firm.buy("go KO\nenter QX100\ngo QO:1\nenter 20"), "");
    EXPECT_EQ(firm.accounts(), always.accounts()) << way;
    EXPECT_EQ(firm.stock(), always.stock()) << way;
    EXPECT_EQ(firm.company.check(), "");
  }
}

// Dana may not change purchase orders. What was bought before stands as a clerk has corrected it.
TEST(purchases, stay_as_they_are_when_the_changed_order_is_refused) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | CARN-RED"), "");
  ASSERT_EQ(
      firm.company.play("open VB\ngo VB\nenter 6001\ngo UP:1\npress Home Shift+End\nenter 3.33\npress F10\n"
                        "expect NM empty"),
      "");
  constexpr std::uint32_t all = ~may::own_salesman_only;
  ASSERT_TRUE(sign_on("ANNA", "secret") &&
              put_user({"DANA",
                        "",
                        {area::sales | area::orders | area::purchases | area::purchase_orders},
                        {{area::sales, right_to::sales_orders, all},
                         {area::purchases, right_to::purchase_invoices, all},
                         {area::purchases, right_to::purchase_orders, may::open | may::file}}},
                       "secret"));
  const figures accounts = firm.accounts(), stock = firm.stock();
  EXPECT_EQ(firm.company.play(
                "station QX-1\npass Send it again | Y\nopen KO\ngo KO\nenter QX100\ngo QO:1\nenter 20\n"
                "press F10\nexpect screen QXF_POPUP_1\npress F7\nmessage has not been filed\nanswer",
                "DANA"),
            "");
  EXPECT_EQ(firm.accounts(), accounts);
  EXPECT_EQ(firm.stock(), stock);
  EXPECT_EQ(firm.company.check(), "");
}

// Another screen or station changes the order, and would buy for it, too.
TEST(purchases, are_made_of_an_order_as_it_stands_when_they_are_agreed_to) {
  const marketer_books firm;
  EXPECT_EQ(
      firm.company.play("station QX-1\nopen KO\ngo NM\nenter GROVE | PO-1 | 10 | CARN-RED\npress F10\n"
                        "expect screen QXF_POPUP_1\n"
                        "open KO\ngo KO\nenter QX100\ngo QO:1\nenter 20\npress F10\n"
                        "message Another station is sending order QX100\nanswer\npress F9\n"
                        "expect screen QXF_POPUP_1\npress F7\nmessage processed locally\nanswer\nclose\n"
                        "open BQ\ngo BQ\nenter QX100-02\nexpect QO:1 = 20"),
      "");
  EXPECT_EQ(firm.all(T_VB).size(), 1u);
}

TEST(purchases, are_made_whichever_key_files_the_order) {
  const marketer_books firm;
  const std::string bought = "expect screen QXF_POPUP_1\npress F7\nmessage processed locally\nanswer\n";
  EXPECT_EQ(firm.company.play("station QX-1\nopen KO\nenter GROVE | PO-1 | 10 | CARN-RED\npress Ctrl+F10\n"
                              "expect screen MEMDOCSAVE\nenter Red ones\npress F10\n" +
                              bought +
                              "expect NM empty\nenter GROVE | PO-2 | 5 | CARN-RED\npress Alt+F10\n"
                              "message Copy this record\nanswer Y\n" +
                              bought + "expect KO = QX102\ngo SD\nenter 12312026\npress F11\n" + bought +
                              "expect @ = Select:\nexpect +-:1 = 1"),
            "");
  EXPECT_EQ(firm.all(T_VB).size(), 3u);
  EXPECT_EQ(firm.company.check(), "");
}

TEST(purchases, of_assorted_flowers_wait_until_a_nursery_is_named) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | CARN-RED | 5 | ROSES",
                     "message Bought from no nursery: ROSES\nanswer\n"),
            "");
  EXPECT_EQ(firm.stock(), (figures{{"CARN-RED", 10'0000}}));
  ASSERT_EQ(firm.buy("go KO\nenter QX100\nclick Nurseries\ngo NU:2\nenter 02", "expect NM empty\n"), "");
  EXPECT_EQ(text_in(read_of(firm.db, T_VB, firm.all(T_VB).back()).get(), vb::text::received, 2), "5");
}

TEST(purchases, stay_with_a_nursery_that_has_got_another_code) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | CARN-RED"), "");
  const figures accounts = firm.accounts();
  ASSERT_EQ(firm.company.play(
                "open AP\nenter 02\ngo CODE\npress Home Shift+End\nenter 20\nmessage Change 02 to 20\n"
                "answer Y\npress F10\nexpect @ = Filed. Add:"),
            "");
  ASSERT_EQ(firm.buy("go KO\nenter QX100"), "");
  EXPECT_EQ(firm.accounts(), accounts);
}

TEST(purchases, are_told_of_when_their_order_is_deleted) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | CARN-RED"), "");
  EXPECT_EQ(
      firm.company.play("station QX-1\nopen KO\ngo KO\nenter QX100\npress F8\nmessage Delete\nanswer D\n"
                        "message QX100-02 to Oskern stands\nanswer\nexpect @ = Add:\nexpect NM empty"),
      "");
}

TEST(purchases, are_made_once_though_their_order_gets_another_number) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | CARN-RED"), "");
  EXPECT_EQ(firm.company.play("station QX-1\nopen KO\ngo KO\nenter QX100\ngo KO\npress Home Shift+End\n"
                              "enter QX500\npress F10\nmessage QX100 has been bought from nurseries\nanswer\n"
                              "expect KO = QX100"),
            "");
}

TEST(purchases, are_not_copied_with_an_order) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | CARN-RED"), "");
  EXPECT_EQ(firm.company.play("open KO\ngo KO\nenter QX100\nexpect +-:1 = 1\npress Alt+F10\n"
                              "message Copy this record\nanswer Y\ngo SD\nenter 12312030\npress F11\n"
                              "expect KO = QX101\nexpect @ = Select:\nexpect +-:1 empty"),
            "");
}

// To send the order itself again would only put right what was bought for the last delivery.
TEST(purchases, of_a_standing_order_are_made_for_each_copy_of_it) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-1 | 10 | CARN-RED\nclick Details\ngo CY\nenter WEEKLY"), "");
  EXPECT_EQ(firm.company.play("station QX-1\nopen KO\ngo KO\nenter QX100\npress Alt+F10\n"
                              "message Copy this record\nanswer Y\nexpect KO = QX101\ngo SD\nenter 12312030\n"
                              "press F10\nexpect screen QXF_POPUP_1\npress F7\nmessage processed locally\n"
                              "answer\nexpect NM empty\ngo KO\nenter QX100\npress F10\n"
                              "message For another delivery, copy it\nanswer N\n"),
            "");
  EXPECT_EQ(firm.all(T_VB).size(), 2u);
}

// Carvosta grows red roses, but these come from Oskern at a price of their own.
TEST(purchases, come_from_whom_the_clerk_has_named_though_the_item_was_mistyped) {
  const marketer_books firm;
  EXPECT_EQ(firm.company.play(R"(
open KO
enter GROVE | PO-1 | 10 | ROSE-RED
click Nurseries
go NU:1
enter 02
go #5:1
enter 9.00
click Order
go IN:1
press Home Shift+End
enter ROSE-PNK
press F10
expect NM empty
go KO
enter QX100
go IN:1
press Home Shift+End
enter ROSE-RED
click Nurseries
expect NU:1 = 02
expect #5:1 = 9.00
press F6
enter GROVE | PO-2 | 10 | CARN-WHT
click Nurseries
go NU:1
enter 02
click Order
go IN:1
press Home Shift+End
enter MEADOW
click Nurseries
expect NU:1 = 02
)"),
            "");
}

constexpr char sells_and_is_paid[] = R"(
open KO
go NM
enter GROVE | PO-900 | 4 | CASE-SUN
click Shipping
go #4:1
enter 1.50
go #6:1
enter 0.75
press F10
expect screen QXF_POPUP_1
press F7
message processed locally
answer
close
open NV
go NM
enter GROVE
go KO
enter QX100
press Ctrl+F12
message Only nurseries
answer
press F10
close
open CR
go NM
enter GROVE
go NV:1
enter 1001
expect GT = 336.00
press F10
)";

// Somebody has billed roses at 0.50 that cost 5.20, and puts that right when a nursery's have been ordered
// meanwhile. The next order isn't concerned.
TEST_F(marketer_screens, roses_that_were_bought_at_a_mistaken_cost_are_told_before_they_are_paid) {
  const std::string buys =
                        "press F10\nexpect screen QXF_POPUP_1\npress F7\nmessage processed locally\nanswer\n"
                        "expect NM empty\n",
                    orders = "open KO\nenter GROVE\ngo QO:1\nenter 10 | ROSE-PNK\n" + buys + "close\n",
                    files = "press F10\nexpect NM empty\nclose\n";
  EXPECT_EQ(
      company.play("pass backorder\nopen VB\nenter PACKCO | B1\ngo QO:1\nenter 10 | ROSE-PNK\n"
                   "go UP:1\nenter 0.50\n" +
                   files + orders + "open VB\ngo VB\nenter 6001\ngo UP:1\nenter 5.20\n" + files + orders +
                   "open BQ\npress F2\nexpect BQ = QX101-01\nexpect UC:1 = 5.2000\nclose\n" +
                   "open NV\nenter GROVE\ngo KO\nenter QX100\n" + files +
                   "open CR\nenter GROVE\ngo NV:1\nenter 1001\npress F10\nexpect NM empty\npress F12\n"
                   "message Purchase order QX100-01: ROSE-PNK\nanswer\nmessage anyway\nanswer N\nclose\n"
                   "open KO\ngo KO\nenter QX100\nexpect @ = Select:\npress F10\n"
                   "message Send it again\nanswer Y\nexpect screen QXF_POPUP_1\npress F7\n"
                   "message processed locally\nanswer\nclose\n"
                   "open VB\ngo VB\nenter 6002\nexpect WG = 52.00\nclose\n"
                   "open CR\ngo NO\nenter 5001\npress F12\nmessage 2 checks written\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Yellow roses are dearer when the customer cancels the pink ones above them, and when a price that was
// agreed for others is taken off them again.
TEST_F(marketer_screens, flowers_cost_what_they_did_when_their_order_is_put_right) {
  const std::string buys =
      "expect screen QXF_POPUP_1\npress F7\nmessage processed locally\nanswer\n"
      "expect NM empty\nclose\n";
  EXPECT_EQ(
      company.play(
          "pass backorder\nopen KO\nenter GROVE\ngo QO:1\nenter 10 | ROSE-PNK | 5 | ROSE-YEL | 3 | ROSE-YEL\n"
          "click Nurseries\ngo #5:3\nenter 9.00\npress F10\n" +
          buys +
          "open VB\nenter PACKCO | B1\ngo QO:1\nenter 10 | ROSE-YEL\ngo UP:1\nenter 6.10\n"
          "press F10\nexpect NM empty\nclose\n"
          "open KO\ngo KO\nenter QX100\ngo IN:1\npress Ctrl+Delete\n"
          "click Nurseries\ngo #5:2\npress Home Shift+End Delete Enter\npress F10\n"
          "message Send it again\nanswer Y\n" +
          buys + "open BQ\npress F2\nexpect IN:1 = ROSE-YEL\nexpect UC:1 = 4.9000\nexpect UC:2 = 4.9000\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Roses are dearer each day. No bill was a mistake, though the item lists only the last of them.
TEST_F(marketer_screens, roses_that_cost_more_every_day_are_paid_as_they_were_ordered) {
  std::string bills;
  for (int day = 10; day < 27; ++day)
    bills += "enter PACKCO | B" + std::to_string(day) + "\ngo QO:1\nenter 10 | ROSE-PNK\ngo UP:1\nenter 5." +
             std::to_string(day) + "\npress F10\nexpect NM empty\n";
  EXPECT_EQ(company.play("pass backorder\nopen KO\nenter GROVE\ngo QO:1\nenter 10 | ROSE-PNK\npress F10\n"
                         "expect screen QXF_POPUP_1\npress F7\nmessage processed locally\nanswer\n"
                         "expect NM empty\nclose\nopen VB\n" +
                         bills +
                         "close\nopen NV\nenter GROVE\ngo KO\nenter QX100\npress F10\nexpect NM empty\n"
                         "close\nopen CR\nenter GROVE\ngo NV:1\nenter 1001\npress F10\nexpect NM empty\n"
                         "press F12\nmessage 2 checks written\n"),
            "");
}

// The nursery's 205.20 less 5 %, freight 6.00, the broker's 3.00, and what is left for the marketer. Nobody
// gets more when the customer's check is returned, and he pays anew.
TEST_F(marketer_screens, a_receipt_is_shared_out_once) {
  ASSERT_TRUE(put_setting(company.open(), "BROKER ID", "broker"));
  ASSERT_EQ(company.play(std::string(sells_and_is_paid) + R"(
press F12
message 4 checks written
answer
open AP
enter FASTLANE
go CODE
press Home Shift+End
enter FASTER
message Change FASTLANE to FASTER
answer Y
press F10
expect @ = Filed. Add:
close
go NO
enter 5001
press F12
message 0 checks written
answer
press F8
message Void or delete
answer V
go NO
enter 5001
press F12
message This receipt is void
answer
press F6
go NM
enter GROVE
go NV:1
enter 1001
expect GT = 336.00
press F12
message File the receipt first
answer
press F10
expect NM empty
press F12
message 0 checks written
answer
)"),
            "");
  EXPECT_EQ(company.check(), "");
  EXPECT_EQ(checks(),
            "Receipt 5001 - 01 -19494\nReceipt 5001 - FASTLANE -600\nReceipt 5001 - BROKER -300\n"
            "Receipt 5001 - DESMOTEK, BQ: QX100 -13206\n");
  const station_turn other(company.folder.string() + "/", "paying nurseries", 0);
  EXPECT_EQ(company.play("open CR\nenter GROVE\ngo AM:1\nenter 5.00\npress F10\nexpect NM empty\npress F12\n"
                         "message Another station is paying nurseries"),
            "");
}

// Its terms give 2 % to whoever pays in ten days. The customer's money is shared out whole.
TEST(receipts, take_no_discount_off_a_nursery) {
  marketer_books firm;
  EXPECT_EQ(firm.company.play("station QX-1\nopen AP\nenter 01\nclick Account\ngo TERMS\npress Ctrl+A\n"
                              "enter 2%10,NET 30\npress F10\nclose\n" +
                              std::string(sells_and_is_paid) +
                              "expect NM empty\npress F12\nmessage 4 checks written\nanswer\n"),
            "");
  EXPECT_EQ(firm.paid(),
            (figures{{"01", 194'94}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", 132'06}}));
}

// The clerk may take receipts, and file no checks.
TEST_F(marketer_screens, a_check_that_cant_be_filed_is_told) {
  ASSERT_EQ(company.play(std::string(sells_and_is_paid) + "expect NM empty"), "");
  company.open();
  ASSERT_TRUE(sign_on("ANNA", "secret"));
  ASSERT_TRUE(
      put_user({"KIM", "", {area::sales}, {{area::sales, right_to::receipts, may::open | may::edit}}, true},
               "secret"));
  EXPECT_EQ(company.play("pass There is a commission\npass Create disbursement | Y\n"
                         "open CR\ngo NO\nenter 5001\npress F12\nmessage You don't have the right\nanswer\n"
                         "message The check to 01 has not been filed\n"
                         "answer\nmessage 0 checks written\nanswer\n",
                         "KIM"),
            "");
}

// The nursery's invoice is voided and typed again, then the receipt. What a void invoice has brought is the
// customer's.
TEST(receipts, that_are_typed_again_pay_nobody_twice) {
  marketer_books firm;
  std::string steps = sells_and_is_paid;
  steps.insert(steps.find("open NV"),
               "open VB\ngo VB\nenter 6001\npress F8\nmessage Void or delete\nanswer V\nexpect NM empty\n"
               "go BQ\nenter QX100-01\npress F10\nexpect NM empty\nclose\n");
  ASSERT_EQ(firm.company.play("station QX-1\n" + steps +
                              "expect NM empty\npress F12\nmessage 4 checks written\nanswer\n"
                              "go NO\nenter 5001\npress F8\nmessage Void or delete\nanswer D\n"
                              "expect NM empty\ngo NM\nenter GROVE\ngo NV:1\nenter 1001\npress F10\n"
                              "expect NM empty\npress F12\nmessage 0 checks written\nanswer\n"),
            "");
  EXPECT_EQ(firm.paid(),
            (figures{{"01", 194'94}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", 132'06}}));
  marketer_books voided;
  EXPECT_EQ(voided.company.play("station QX-1\n" + std::string(sells_and_is_paid) +
                                "expect NM empty\nclose\nopen NV\ngo NV\nenter 1001\npress F8\n"
                                "message Document is paid\nanswer Y\nmessage Void or delete\nanswer V\n"
                                "expect NM empty\nclose\nopen CR\ngo NO\nenter 5001\npress F12\n"
                                "message 0 checks written\nanswer\n"),
            "");
}

// The rest of the first order came with what pays the second one. A clerk types two receipts instead of that:
// all have got their shares, though he has shortened the memo that told what the marketer's is for.
TEST(receipts, that_are_voided_and_divided_pay_nobody_twice) {
  const std::string filed = "press F10\nexpect NM empty\n", shares = filed + "press F12\n",
                    bought =
                        "press F10\nexpect screen QXF_POPUP_1\npress F7\nmessage processed locally\nanswer\n"
                        "expect NM empty\n",
                    receipt = "go NM\nenter GROVE\ngo NV:1\nenter ";
  for (const std::string how : {"V", "D"}) {
    marketer_books firm;
    EXPECT_EQ(
        firm.company.play(
            "station QX-1\npass contains backordered items\nopen KO\nenter GROVE | PO-1 | 4 | "
            "CASE-SUN\n" +
            bought + "enter GROVE | PO-2 | 4 | CASE-SUN\n" + bought +
            "close\nopen NV\nenter GROVE\ngo KO\nenter QX100\ngo QS:1\npress Home Shift+End\n"
            "enter 3\n" +
            filed + "enter GROVE\ngo KO\nenter QX100\n" + filed + "enter GROVE\ngo KO\nenter QX101\n" +
            filed + "close\nopen CR\n" + receipt + "1001\n" + shares + "message 2 checks written\nanswer\n" +
            receipt + "1003\ngo NV:2\nenter 1002\nexpect GT = 420.00\n" + shares +
            "message 2 checks written\nanswer\nclose\nopen CD\ngo NO\nenter 7004\ngo ME\n"
            "press Home Shift+End\nenter Receipt 5002 - DESMOTEK\n" +
            filed +
            "close\nopen CR\ngo NO\nenter 5002\npress F8\n"
            "message Void or delete\nanswer " +
            how + "\nexpect NM empty\n" + receipt + "1002\n" + filed + receipt + "1003\n" + shares +
            "message 0 checks written\nanswer\ngo NO\nenter 5003\npress F12\n"
            "message 0 checks written\nanswer\n"),
        "");
    EXPECT_EQ(firm.paid(), (figures{{"01", 2 * 194'94}, {"DESMOTEK", 672'00 - 2 * 194'94}}));
  }
}

// A company that has paid its nurseries for years, without the table that tells where their checks are.
TEST(receipts, pay_nobody_twice_when_their_checks_must_be_found_anew) {
  marketer_books firm;
  ASSERT_EQ(firm.company.play("station QX-1\n" + std::string(sells_and_is_paid) +
                              "expect NM empty\npress F12\nmessage 4 checks written\nanswer\n"),
            "");
  std::vector<mlDMA> entries;
  for_each_record(firm.db, share::table,
                  [&](const record_buffer* r) { entries.push_back(head_of(r)->address); });
  const auto forget = [&](bool all) {
    for (const mlDMA at : entries)
      if (record_ptr r(rcredl(firm.db, at)); r && (all || text_in(r.get(), share::text::subject) != "*"))
        rcdel(firm.db, r);
  };
  forget(false);
  int faults = 0;
  EXPECT_EQ(check_shares(firm.db, [&](const char*) { ++faults; }), 5);  // four checks and the invoice
  EXPECT_EQ(faults, 5);
  EXPECT_EQ(mend_shares(firm.db, [](const char*) {}), 0);
  const char again[] = "open CR\ngo NO\nenter 5001\npress F12\nmessage 0 checks written\nanswer\n";
  EXPECT_EQ(firm.company.play(again), "");
  for_each_record(firm.db, share::table,
                  [&](const record_buffer* r) { entries.push_back(head_of(r)->address); });
  forget(true);
  EXPECT_EQ(firm.company.play(again), "");
  EXPECT_EQ(firm.company.check(), "");
}

// He pays 168.00 and later the rest, by two checks. Whether the costs of the order are paid at once, though
// they exceed the first receipt, or with the second: nobody gets his share twice.
TEST(receipts, of_an_order_that_is_paid_in_two_parts_are_shared_out_like_one) {
  constexpr char rest[] =
      "expect NM empty\ngo NM\nenter GROVE\ngo NV:1\nenter 1001 | 100.00\ngo NV:2\nenter 1001\n"
      "expect GT = 168.00\npress F10\nexpect NM empty\npress F12\n";
  std::string steps = sells_and_is_paid;
  steps.replace(steps.find("expect GT = 336.00"), std::string::npos,
                "enter 168.00\npress F10\nexpect NM empty\npress F12\n"
                "message differs\nanswer\nmessage Create disbursement checks anyway\n");
  const std::pair<const char*, const char*> ways[] = {
      {"answer Y\nmessage 4 checks written\nanswer\n", "message 1 check written\nanswer\n"},
      {"answer N\n", "message 4 checks written\nanswer\npress F12\nmessage 0 checks written\nanswer\n"}};
  for (const auto& [first, second] : ways) {
    marketer_books firm;
    ASSERT_EQ(firm.company.play("station QX-1\n" + steps + first + rest + second), "");
    EXPECT_EQ(firm.paid(),
              (figures{{"01", 194'94}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", 132'06}}));
    EXPECT_EQ(firm.company.check(), "");
  }
}

// The next order, its invoice and its purchase invoice.
static std::string another_sale(const std::string& first) {
  std::string second = first.substr(0, first.find("open CR"));
  return second.replace(second.find("enter QX100"), 11, "enter QX101")
      .replace(second.find("PO-900"), 6, "PO-901");
}

// The clerk has forgotten the second invoice.
TEST(receipts, that_pay_more_when_they_are_corrected_pay_its_nurseries_too) {
  const std::string sale =
      std::string(sells_and_is_paid).substr(0, std::string(sells_and_is_paid).find("open CR"));
  const std::string second = another_sale(sells_and_is_paid);
  marketer_books firm;
  ASSERT_EQ(firm.company.play("station QX-1\n" + sale + second +
                              "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1001\npress F10\nexpect NM empty\n"
                              "press F12\nmessage 4 checks written\nanswer\ngo NO\nenter 5001\ngo NV:2\n"
                              "enter 1002\nexpect GT = 672.00\npress F10\nexpect NM empty\n"
                              "press F12\nmessage 4 checks written\nanswer\n"
                              "press F12\nmessage 0 checks written\nanswer\n"),
            "");
  EXPECT_EQ(firm.paid(),
            (figures{{"01", 389'88}, {"FASTLANE", 12'00}, {"BROKER", 6'00}, {"DESMOTEK", 264'12}}));
}

// He has drawn 132.06 before a clerk corrects what the nursery or the trucker is owed.
TEST(receipts, leave_the_marketer_less_when_others_turn_out_to_be_owed_more) {
  const struct {
    const char *corrects, *tells, *checks;
    figures paid;
  } ways[] = {
      {"open VB\ngo VB\nenter 6001\ngo UP:1\npress Home Shift+End\nenter 56.30\npress F10\nexpect NM empty\n",
       "message match purchase order\nanswer\nmessage drawn $19.00 more than this receipt leaves him\nanswer "
       "Y\n"
       "message Create disbursement checks anyway\nanswer Y\n",
       "2",
       {{"01", 213'94}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", 113'06}}},
      {"pass Send it again | N\nopen KO\ngo KO\nenter QX100\nclick Shipping\ngo #4:1\npress Home Shift+End\n"
       "enter 2.00\npress F10\nexpect NM empty\n",
       "message Void his check 7004 and write another\nanswer Y\n",
       "2",
       {{"01", 194'94}, {"FASTLANE", 8'00}, {"BROKER", 3'00}, {"DESMOTEK", 130'06}}}};
  for (const auto& [corrects, tells, checks, paid] : ways) {
    marketer_books firm;
    EXPECT_EQ(firm.company.play("station QX-1\n" + std::string(sells_and_is_paid) +
                                "expect NM empty\npress F12\nmessage 4 checks written\nanswer\nclose\n" +
                                corrects + "close\nopen CR\ngo NO\nenter 5001\npress F12\n" + tells +
                                "message " + checks + " checks written\nanswer\n"),
              "");
    EXPECT_EQ(firm.paid(), paid);
    EXPECT_EQ(firm.company.check(), "");
  }
}

// The order was paid in two parts: he has drawn his share with the second one, and the clerk goes back to the
// first.
TEST(receipts, leave_the_marketer_less_of_whichever_has_paid_him) {
  const std::string filed = "press F10\nexpect NM empty\n",
                    sells = "open NV\ngo NM\nenter GROVE\ngo KO\nenter QX100\n",
                    receipt = "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter ",
                    shares = filed + "press F12\nmessage written\nanswer\nclose\n";
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-900 | 4 | CASE-SUN"), "");
  EXPECT_EQ(
      firm.company.play("station QX-1\npass contains backordered items\npass match purchase order\n"
                        "pass The total of cash\npass Create disbursement | Y\n" +
                        sells + "go QS:1\nenter 2\n" + filed + "close\n" + receipt + "1001\n" + shares +
                        sells + filed + "close\n" + receipt + "1002\n" + shares +
                        "open VB\ngo VB\nenter 6001\ngo UP:1\npress Ctrl+A\nenter 56.30\n" + filed +
                        "close\nopen CR\ngo NO\nenter 5001\npress F12\n"
                        "message Void his check 7003 and write another\nanswer Y\n"
                        "message 2 checks written\nanswer\npress F12\nmessage 0 checks written\nanswer\n"),
      "");
  EXPECT_EQ(firm.paid(), (figures{{"01", 213'94}, {"DESMOTEK", 336'00 - 213'94}}));
}

// The company's defaults have lost the account of his commission: he keeps the check that he has.
TEST(receipts, leave_the_marketer_his_check_until_another_one_is_filed) {
  marketer_books firm;
  ASSERT_EQ(firm.company.play("station QX-1\n" + std::string(sells_and_is_paid) +
                              "expect NM empty\npress F12\nmessage 4 checks written\nanswer\n"),
            "");
  const figures paid = firm.paid();
  record_ptr settings(rconel(firm.db, defaults::record));
  occ_put_value(settings.get(), defaults::value::accounts, defaults::accounts::purchase_cash, 0);
  ASSERT_TRUE(rcwrtd(firm.db, settings));
  EXPECT_EQ(firm.company.play("station QX-1\npass Send it again | N\nopen KO\ngo KO\nenter QX100\n"
                              "click Shipping\ngo #4:1\npress Home Shift+End\nenter 2.00\npress F10\n"
                              "expect NM empty\nclose\nopen CR\ngo NO\nenter 5001\npress F12\n"
                              "message Void his check 7004 and write another\nanswer Y\n"
                              "message The check to DESMOTEK has not been filed\nanswer\n"
                              "message 1 check written\nanswer\n"),
            "");
  EXPECT_EQ(firm.paid().at("DESMOTEK"), paid.at("DESMOTEK"));
}

// The flowers were 5.00 a case cheaper than the nursery has got for them. When the receipt turns out to pay
// its next order, too, which costs as much, it gets so much less.
TEST(receipts, take_back_what_a_nursery_was_paid_too_much) {
  const std::string second = another_sale(sells_and_is_paid);
  marketer_books firm;
  ASSERT_EQ(firm.company.play("station QX-1\npass match purchase order\npass Create disbursement | Y\n" +
                              std::string(sells_and_is_paid) +
                              "expect NM empty\npress F12\nmessage 4 checks written\nanswer\nclose\n"
                              "open VB\ngo VB\nenter 6001\ngo UP:1\npress Home Shift+End\nenter 46.30\n"
                              "press F10\nexpect NM empty\nclose\nopen CR\ngo NO\nenter 5001\npress F12\n"
                              "message 01 has got $19.00 more than it is owed now\nanswer\n"
                              "message 0 checks written\nanswer\nclose\n" +
                              second +
                              "open CR\ngo NO\nenter 5001\ngo NV:2\nenter 1002\npress F10\nexpect NM empty\n"
                              "press F12\nmessage 4 checks written\nanswer\n"
                              "press F12\nmessage 0 checks written\nanswer\n"),
            "");
  EXPECT_EQ(firm.paid(),
            (figures{{"01", 351'88}, {"FASTLANE", 12'00}, {"BROKER", 6'00}, {"DESMOTEK", 302'12}}));
  EXPECT_EQ(firm.company.check(), "");
}

// The freight was 4.00 less than the trucker has got for it, or somebody else has carried the flowers. When
// the receipt turns out to pay the next order, too, he gets so much less for that.
TEST(receipts, take_back_what_a_trucker_was_paid_too_much) {
  const std::string second = another_sale(sells_and_is_paid), order = "open KO\ngo KO\nenter QX100\n",
                    filed = "press Home Shift+End\nenter ";
  const struct {
    std::string corrects;
    const char *excess, *checks;
    figures paid;
  } ways[] = {{"click Shipping\ngo #4:1\n" + filed + "0.50",
               "4.00",
               "4",
               {{"01", 389'88}, {"FASTLANE", 8'00}, {"BROKER", 6'00}, {"DESMOTEK", 268'12}}},
              {"click Shipping\ngo #6:1\n" + filed + "0",
               "3.00",
               "3",
               {{"01", 389'88}, {"FASTLANE", 12'00}, {"BROKER", 3'00}, {"DESMOTEK", 267'12}}}};
  for (const auto& [corrects, excess, checks, paid] : ways) {
    marketer_books firm;
    ASSERT_EQ(
        firm.company.play("station QX-1\n" + std::string(sells_and_is_paid) +
                          "expect NM empty\npress F12\nmessage 4 checks written\nanswer\nclose\n"
                          "pass Send it again | N\n" +
                          order + corrects +
                          "\npress F10\nexpect NM empty\nclose\nopen CR\ngo NO\nenter 5001\n"
                          "press F12\nmessage has got $" +
                          excess +
                          " more than it is owed now\nanswer\nmessage 0 checks written\nanswer\n"
                          "close\n" +
                          second +
                          "open CR\ngo NO\nenter 5001\ngo NV:2\nenter 1002\npress F10\n"
                          "expect NM empty\npress F12\nmessage " +
                          checks + " checks written\nanswer\npress F12\nmessage 0 checks written\nanswer\n"),
        "");
    EXPECT_EQ(firm.paid(), paid);
    EXPECT_EQ(firm.company.check(), "");
  }
}

// The next order is paid by another receipt. Its freight of 6.00 is more than he has got too much, or as
// much. A nursery that carries its flowers itself gives it back once.
TEST(receipts, take_back_what_a_trucker_was_paid_too_much_for_an_order_of_another_one) {
  const std::string is_usual = sells_and_is_paid;
  const std::string by_nursery = std::string(is_usual).insert(
      is_usual.find("click Shipping"), "click Details\ngo SV\npress Home Shift+End\nenter CARVOSTA\n");
  const std::tuple<std::string, std::string, std::string, figures> ways[] = {
      {is_usual, "0.50", "FASTLANE has got $4.00", {{"01", 389'88}, {"FASTLANE", 8'00}}},
      {is_usual, "0", "FASTLANE has got $6.00", {{"01", 389'88}, {"FASTLANE", 6'00}}},
      {by_nursery, "0.50", "01 has got $4.00", {{"01", 397'88}}}};
  for (const auto& [sale, freight, excess, carried] : ways) {
    marketer_books firm;
    ASSERT_EQ(firm.company.play(
                  "station QX-1\npass Send it again | N\n" + sale +
                  "expect NM empty\npress F12\nmessage 4 checks written\nanswer\nclose\n"
                  "open KO\ngo KO\nenter QX100\nclick Shipping\ngo #4:1\npress Home Shift+End\nenter " +
                  freight + "\npress F10\nexpect NM empty\nclose\n" + another_sale(sale) +
                  "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1002\npress F10\nexpect NM empty\n"
                  "press F12\nmessage " +
                  excess +
                  " too much for other orders\nanswer Y\nmessage 4 checks written\nanswer\n"
                  "press F12\nmessage 0 checks written\nanswer\n"
                  "go NO\nenter 5001\npress F12\nmessage 0 checks written\nanswer\n"),
              "");
    figures paid = carried;
    paid["BROKER"] = 6'00;
    paid["DESMOTEK"] = 672'00 - 6'00;
    for (const auto& [who, cents] : carried) paid["DESMOTEK"] -= cents;
    EXPECT_EQ(firm.paid(), paid);
    EXPECT_EQ(firm.company.check(), "");
  }
}

// The same, when the next order, which costs as much as the first does now, is paid by another receipt.
TEST(receipts, take_back_what_a_nursery_was_paid_too_much_for_an_order_of_another_one) {
  marketer_books firm;
  ASSERT_EQ(firm.company.play("station QX-1\n" + std::string(sells_and_is_paid) +
                              "expect NM empty\npress F12\nmessage 4 checks written\nanswer\nclose\n"
                              "pass match purchase order\npass Create disbursement | Y\n"
                              "open VB\ngo VB\nenter 6001\ngo UP:1\npress Home Shift+End\nenter 46.30\n"
                              "press F10\nexpect NM empty\nclose\n" +
                              another_sale(sells_and_is_paid) +
                              "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1002\npress F10\n"
                              "expect NM empty\npress F12\n"
                              "message 01 has got $19.00 too much for other orders\nanswer Y\n"
                              "message 4 checks written\nanswer\n"
                              "press F12\nmessage 0 checks written\nanswer\n"
                              "go NO\nenter 5001\npress F12\nmessage 0 checks written\nanswer\n"),
            "");
  EXPECT_EQ(firm.paid(),
            (figures{{"01", 351'88}, {"FASTLANE", 12'00}, {"BROKER", 6'00}, {"DESMOTEK", 302'12}}));
  EXPECT_EQ(firm.company.check(), "");
}

// 100.00 of the nursery's 205.20 go out first, and a clerk leaves the commission as it was. The marketer's
// check is from a month that has been closed since.
TEST(receipts, pay_the_rest_when_their_checks_were_lowered_or_are_from_another_period) {
  marketer_books firm;
  ASSERT_EQ(firm.company.play("station QX-1\n" + std::string(sells_and_is_paid) +
                              "expect NM empty\npress F12\nmessage 4 checks written\nanswer\nclose\n"
                              "open CD\ngo NO\nenter 7001\ngo AM:1\npress Home Shift+End\nenter 100.00\n"
                              "press F10\nexpect NM empty\nclose\nopen CR\ngo NO\nenter 5001\npress F12\n"
                              "message 1 check written\nanswer\n"),
            "");
  ASSERT_TRUE(set_period(firm.db, static_cast<std::uint16_t>(today() + 1), 0));
  EXPECT_EQ(firm.company.play(
                "station QX-1\npass Send it again | N\nopen KO\ngo KO\nenter QX100\nclick Shipping\n"
                "go #4:1\npress Home Shift+End\nenter 2.00\npress F10\nexpect NM empty\nclose\n"
                "today TODAY+1\nopen CR\ngo NO\nenter 5001\npress F12\n"
                "message Void his check 7004 and write another\nanswer Y\n"
                "message outside current period - void anyway\nanswer Y\nmessage 2 checks written\nanswer\n"),
            "");
  EXPECT_EQ(firm.paid(),
            (figures{{"01", 194'94}, {"FASTLANE", 8'00}, {"BROKER", 3'00}, {"DESMOTEK", 130'06}}));
}

// Dana may change nothing in a closed period, in which the marketer's check was written.
TEST(receipts, take_back_what_the_marketer_has_drawn_in_a_closed_period) {
  marketer_books firm;
  ASSERT_EQ(firm.company.play("station QX-1\n" + std::string(sells_and_is_paid) +
                              "expect NM empty\npress F12\nmessage 4 checks written\nanswer\nclose\n"),
            "");
  constexpr std::uint32_t all = ~(may::own_salesman_only | may::special);
  ASSERT_TRUE(sign_on("ANNA", "secret") && put_setting(firm.db, "LOCK PERIOD", "Y") &&
              set_period(firm.db, static_cast<std::uint16_t>(today() + 1), 0) &&
              put_user({"DANA",
                        "",
                        {area::sales | area::orders | area::purchases},
                        {{area::sales, right_to::sales_orders, all},
                         {area::sales, right_to::receipts, all},
                         {area::purchases, right_to::checks, all}}},
                       "secret"));
  EXPECT_EQ(
      firm.company.play(
          "station QX-1\npass Send it again | N\nopen KO\ngo KO\nenter QX100\nclick Shipping\n"
          "go #4:1\npress Home Shift+End\nenter 3.00\npress F10\nexpect NM empty\n"
          "today TODAY+1\nopen CR\ngo NO\nenter 5001\npress F12\n"
          "message His check 7004 is from a closed period\nanswer Y\nmessage for less than 0\nanswer Y\n"
          "message 2 checks written\nanswer\npress F12\nmessage 0 checks written\nanswer\n",
          "DANA"),
      "");
  EXPECT_EQ(firm.paid(),
            (figures{{"01", 194'94}, {"FASTLANE", 12'00}, {"BROKER", 3'00}, {"DESMOTEK", 126'06}}));
  EXPECT_EQ(firm.company.check(), "");
}

// What it has got by the old one stands on its account, also when the customer's number for the order was
// wrong.
TEST(receipts, pay_no_nursery_twice_whose_invoice_is_typed_again) {
  for (const char* way : {"V", "D"}) {
    marketer_books firm;
    ASSERT_EQ(firm.company.play("station QX-1\n" + std::string(sells_and_is_paid) +
                                "expect NM empty\npress F12\nmessage 4 checks written\nanswer\nclose\n"
                                "open VB\ngo VB\nenter 6001\npress F8\nmessage Document is paid\nanswer Y\n"
                                "message Void or delete\nanswer " +
                                way +
                                "\nexpect NM empty\ngo BQ\nenter QX100-01\npress F10\nexpect NM empty\n"
                                "close\npass Send it again | N\nopen KO\ngo KO\nenter QX100\ngo BQ\n"
                                "press Home Shift+End\nenter PO-999\npress F10\nexpect NM empty\nclose\n"
                                "open CR\ngo NO\nenter 5001\npress F12\n"
                                "message 0 checks written\nanswer\n"),
              "");
    EXPECT_EQ(firm.paid(),
              (figures{{"01", 194'94}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", 132'06}}));
  }
}

// Half of the cases come first, and are billed and paid; then the others. Where the nursery has its own
// price, it bears 4.4 % for freight and broker.
TEST(receipts, of_an_order_that_comes_in_two_parts_are_shared_out_like_one) {
  const std::string half = "press Home Shift+End\nenter 2\npress F10\nexpect NM empty\nclose\n",
                    pays =
                        "expect GT = 168.00\npress F10\nexpect NM empty\npress F12\n"
                        "message checks written\nanswer\nclose\n",
                    sells = "open NV\ngo NM\nenter GROVE\ngo KO\nenter QX100\n",
                    order = std::string(sells_and_is_paid)
                                .substr(0, std::string(sells_and_is_paid).find("open NV"));
  const std::tuple<const char*, amount, amount> prices[] = {
      {"", 194'94, 132'06}, {"click Nurseries\ngo #5:1\nenter 51.30\n", 185'92, 141'08}};
  for (const auto& [own_price, nursery, marketer] : prices) {
    std::string orders = order;
    orders.insert(orders.find("click Shipping"), own_price);
    marketer_books firm;
    ASSERT_EQ(firm.company.play("station QX-1\npass contains backordered items\n" + orders +
                                "open VB\ngo VB\nenter 6001\ngo QR:1\n" + half + sells + "go QS:1\n" + half +
                                "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1001\n" + pays +
                                "open VB\ngo BQ\nenter QX100-01\npress F10\nexpect NM empty\nclose\n" +
                                sells + "press F10\nexpect NM empty\nclose\n" +
                                "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1002\n" + pays),
              "");
    EXPECT_EQ(firm.paid(),
              (figures{{"01", nursery}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", marketer}}));
  }
}

// 2 % of 336.00 are 3.3 % of the nursery's 205.20, also when the order turns out to be another customer's.
TEST(receipts, let_the_nursery_bear_the_discounts_on_all_invoices_of_its_order) {
  const char* const corrections[] = {
      "",
      "open KO\ngo KO\nenter QX100\ngo NM\npress Home Shift+End\nenter POSY\npress F10\n"
      "message need the new customer\nanswer Y\nmessage Send it again\nanswer N\nexpect NM empty\nclose\n"};
  for (const std::string correction : corrections) {
    marketer_books firm;
    ASSERT_EQ(firm.buy("enter GROVE | PO-900 | 4 | CASE-SUN\nclick Nurseries\ngo #5:1\nenter 51.30"), "");
    ASSERT_EQ(
        firm.company.play("station QX-1\npass contains backordered items\n"
                          "open NV\ngo NM\nenter GROVE\ngo KO\nenter QX100\ngo QS:1\nenter 2\n"
                          "press F10\nexpect NM empty\n"
                          "go NM\nenter GROVE\ngo KO\nenter QX100\npress F10\nexpect NM empty\nclose\n" +
                          correction +
                          "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1001\ngo DI:1\nenter 2\n"
                          "go NV:2\nenter 1002\ngo DI:2\nenter 2\nexpect GT = 329.28\n"
                          "press F10\nexpect NM empty\npress F12\nmessage 2 checks written\nanswer\n"),
        "");
    EXPECT_EQ(firm.paid(), (figures{{"01", 188'17}, {"DESMOTEK", 141'11}}));
  }
}

// The roses cost 50.00 at the order's own price, the cases 205.20 as ever. No costs come off: it gets 95 % of
// both.
TEST(receipts, pay_a_nursery_in_full_when_the_order_names_a_price_for_some_of_its_flowers) {
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-900 | 4 | CASE-SUN | 10 | ROSE-PNK\nclick Nurseries\ngo #5:2\n"
                     "enter 5.00"),
            "");
  ASSERT_EQ(firm.company.play("open NV\ngo NM\nenter GROVE\ngo KO\nenter QX100\npress F10\n"
                              "expect NM empty\nclose\nopen CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1001\n"
                              "press F10\nexpect NM empty\npress F12\nmessage 2 checks written\nanswer\n"),
            "");
  EXPECT_EQ(firm.paid()["01"], 242'44);
}

// Half is billed and paid, and with it all that the nursery has billed for 4 cases, when the customer wants
// 6, or 3. The clerk agrees that the nursery's invoice is made anew. What it has got for the fourth case
// comes off its check for another order, once.
TEST(receipts, of_an_order_that_changes_between_them_pay_the_nursery_for_what_it_is_now) {
  const std::string filed = "press F10\nexpect NM empty\n",
                    sells = "open NV\ngo NM\nenter GROVE\ngo KO\nenter QX100\n",
                    receipt = "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter ";
  const std::tuple<const char*, const char*, const char*, amount> changes[] = {
      {"6", "", "", 292'41},
      {"3", "message 01 has got $48.74 more than it is owed now\nanswer\n",
       "message 01 has got $48.74 too much for other orders\nanswer Y\n", 146'21}};
  for (const auto& [quantity, told, asked, paid] : changes) {
    marketer_books firm;
    ASSERT_EQ(firm.buy("enter GROVE | PO-900 | 4 | CASE-SUN"), "");
    ASSERT_EQ(
        firm.company.play("station QX-1\npass contains backordered items\npass The total of cash\n"
                          "pass Create disbursement | Y\n" +
                          sells + "go QS:1\npress Home Shift+End\nenter 2\n" + filed + "close\n" + receipt +
                          "1001\n" + filed + "press F12\nmessage written\nanswer\nclose\n" +
                          "open KO\ngo KO\nenter QX100\ngo QO:1\npress Home Shift+End\nenter " + quantity +
                          "\npress F10\nmessage Send it again\nanswer Y\nexpect screen QXF_POPUP_1\n"
                          "press F7\nmessage Document is paid\nanswer Y\nmessage processed locally\n"
                          "answer\nexpect NM empty\nclose\n" +
                          sells + filed + "close\n" + receipt + "1002\n" + filed + "press F12\n" + told +
                          "message written\nanswer\nclose\n" + another_sale(sells_and_is_paid) + receipt +
                          "1003\n" + filed + "press F12\n" + asked + "message written\nanswer\n" +
                          "press F12\nmessage 0 checks written\nanswer\n"
                          "go NO\nenter 5002\npress F12\nmessage 0 checks written\nanswer\n"
                          "go NO\nenter 5001\npress F12\nmessage 0 checks written\nanswer\n"),
        "");
    EXPECT_EQ(firm.paid()["01"], paid + 194'94);
    EXPECT_EQ(firm.company.check(), "");
  }
}

// It was paid when all flowers turned out to come from another one, and the clerk voids its purchase invoice.
// What it has got, less the freight that it bore, comes off its check for the next order.
TEST(receipts, take_back_what_a_nursery_was_paid_for_an_order_that_another_one_fills) {
  const std::string shares = "press F12\nmessage written\nanswer\n", sale = sells_and_is_paid,
                    filed = "expect NM empty\n";
  for (const char* bears : {"", "click Nurseries\ngo #5:1\nenter 51.30\n"}) {
    marketer_books firm;
    ASSERT_EQ(
        firm.company.play("station QX-1\npass Create disbursement | Y\npass more than it is owed now\n"
                          "pass The total of cash\npass and write another | Y\n" +
                          std::string(sale).insert(sale.find("click Shipping"), bears) + filed + shares +
                          "close\nopen KO\ngo KO\nenter QX100\nclick Nurseries\ngo NU:1\n"
                          "press Home Shift+End\nenter 02\nclick Order\npress F10\n"
                          "expect screen QXF_POPUP_1\npress F7\nmessage processed locally\nanswer\n"
                          "message QX100-01\nanswer\n" +
                          filed +
                          "close\nopen VB\ngo VB\nenter 6001\npress F8\nmessage Document is paid\n"
                          "answer Y\nmessage Void or delete\nanswer V\n" +
                          filed + "close\n" + another_sale(sells_and_is_paid) +
                          "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1002\npress F10\n" + filed +
                          "press F12\nmessage too much for other orders\nanswer Y\nmessage written\nanswer\n"
                          "go NO\nenter 5001\n" +
                          shares + "press F12\nmessage 0 checks written\nanswer\n"),
        "");
    EXPECT_EQ(firm.paid()["01"], 194'94) << bears;
    EXPECT_EQ(firm.company.check(), "");
  }
}

// An order comes and is paid in three parts, and one payment bounces. Only the marketer has checks of the
// later ones, and of a deleted receipt nothing else is left.
TEST(receipts, of_a_part_that_are_typed_again_pay_the_marketer_once) {
  const std::string filed = "press F10\nexpect NM empty\n", pays = "go NM\nenter GROVE\ngo NV:1\nenter ",
                    shares = filed + "press F12\nmessage written\nanswer\n";
  for (const auto& [bounces, after, way] : {std::tuple('1', '2', 'V'), {'2', '2', 'D'}, {'3', '3', 'D'}}) {
    marketer_books firm;
    ASSERT_EQ(firm.buy("enter GROVE | PO-900 | 6 | CASE-SUN"), "");
    std::string steps =
        "station QX-1\npass contains backordered items\npass The total of cash\n"
        "pass Create disbursement | Y\n";
    for (const char part : {'1', '2', '3'}) {
      steps += "open NV\ngo NM\nenter GROVE\ngo KO\nenter QX100\ngo QS:1\npress Home Shift+End\nenter 2\n" +
               filed + "close\nopen CR\n" + pays + "100" + part + "\n" + shares;
      if (part == after)
        steps += std::string("go NO\nenter 500") + bounces + "\npress F8\nmessage Void or delete\nanswer " +
                 way + "\nexpect NM empty\n" + pays + "100" + bounces + "\n" + shares;
      steps += "close\n";
    }
    ASSERT_EQ(firm.company.play(steps), "");
    EXPECT_EQ(firm.paid(), (figures{{"01", 292'41}, {"DESMOTEK", 211'59}})) << bounces << way;
  }
}

// The first receipt pays the nursery for all four cases, which costs the marketer more than the second
// brings.
TEST(receipts, of_an_order_that_comes_in_four_parts_leave_the_marketer_all_the_rest) {
  const std::string filed = "press F10\nexpect NM empty\n";
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-900 | 4 | CASE-SUN"), "");
  std::string steps =
      "station QX-1\npass contains backordered items\npass The total of cash\npass Create disbursement | Y\n";
  for (const char* invoice : {"1001", "1002", "1003", "1004"})
    steps += "open NV\ngo NM\nenter GROVE\ngo KO\nenter QX100\ngo QS:1\npress Home Shift+End\nenter 1\n" +
             filed + "close\nopen CR\ngo NM\nenter GROVE\ngo NV:1\nenter " + invoice + "\n" + filed +
             "press F12\nmessage written\nanswer\nclose\n";
  ASSERT_EQ(firm.company.play(steps), "");
  EXPECT_EQ(firm.paid(), (figures{{"01", 194'94}, {"DESMOTEK", 141'06}}));
  EXPECT_EQ(firm.company.check(), "");
}

// The first receipt pays the nursery for all flowers, before the customer takes the second invoice's
// discount. The next check takes that off, though it is for another order.
TEST(receipts, take_a_discount_off_a_nursery_that_was_paid_before_it) {
  const std::string filed = "press F10\nexpect NM empty\n", written = "\nmessage written\nanswer\n",
                    sells =
                        "open NV\ngo NM\nenter GROVE\ngo KO\nenter QX100\ngo QS:1\n"
                        "press Home Shift+End\nenter 2\n" +
                        filed + "close\n",
                    receipt = "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter ",
                    less = "\ngo DI:1\nenter 2\n" + filed + "press F12";
  marketer_books firm;
  ASSERT_EQ(firm.buy("enter GROVE | PO-900 | 4 | CASE-SUN\nclick Nurseries\ngo #5:1\nenter 51.30"), "");
  ASSERT_EQ(
      firm.company.play("station QX-1\npass contains backordered items\npass The total of cash\n"
                        "pass Create disbursement | Y\n" +
                        sells + sells + receipt + "1001" + less + written + "close\n" + receipt + "1002" +
                        less + "\nmessage 01 has got $3.49 more than it is owed now\nanswer" + written +
                        "close\n" + another_sale(sells_and_is_paid) + receipt + "1003\n" + filed +
                        "press F12\nmessage 01 has got $3.49 too much for other orders\nanswer Y" + written +
                        "press F12\nmessage 0 checks written\nanswer\n"
                        "go NO\nenter 5002\npress F12\nmessage 0 checks written\nanswer\n"
                        "go NO\nenter 5001\npress F12\nmessage 0 checks written\nanswer\n"),
      "");
  EXPECT_EQ(firm.paid()["01"], 188'17 + 194'94);
  EXPECT_EQ(firm.company.check(), "");
}

// Each of the order's two invoices has 3.00 of freight on its line, and the customer takes 2 % off: the
// nursery bears both, whether one receipt pays them or each comes with its own half of the flowers.
TEST(receipts, let_the_nursery_bear_freight_and_discount_of_each_invoice_once) {
  const std::string filed = "press F10\nexpect NM empty\n", half = "press Home Shift+End\nenter 2\n",
                    sells = "open NV\ngo NM\nenter GROVE\ngo KO\nenter QX100\ngo QS:1\n" + half +
                            "click Nurseries\ngo #4:1\npress Home Shift+End\nenter 3.00\n" + filed +
                            "close\n",
                    receipt = "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter ", less = "\ngo DI:1\nenter 2\n",
                    shares = filed + "press F12\nmessage written\nanswer\nclose\n";
  const std::string ways[] = {
      sells + sells + receipt + "1001" + less + "go NV:2\nenter 1002\ngo DI:2\nenter 2\n" + shares,
      "open VB\ngo VB\nenter 6001\ngo QR:1\n" + half + filed + "close\n" + sells + receipt + "1001" + less +
          shares + "open VB\ngo BQ\nenter QX100-01\n" + filed + "close\n" + sells + receipt + "1002" + less +
          shares + "open CR\ngo NO\nenter 5001\npress F12\nmessage 0 checks written\nanswer\n"};
  for (const std::string& way : ways) {
    marketer_books firm;
    ASSERT_EQ(firm.buy("enter GROVE | PO-900 | 4 | CASE-SUN\nclick Nurseries\ngo #5:1\nenter 51.30\n"
                       "click Shipping\ngo #4:1\nenter 1.50"),
              "");
    ASSERT_EQ(firm.company.play("station QX-1\npass contains backordered items\n" + way), "");
    EXPECT_EQ(firm.paid(), (figures{{"01", 182'47}, {"FASTLANE", 6'00}, {"DESMOTEK", 140'81}}));
  }
}

// Freight of the nursery's own flowers, and the broker's share, turn out to be others after half of them was
// paid: the other half bears what is missing, or gets back what was too much, and the nursery gets as much as
// if it had been typed so at once. What trucker and broker have got too much is told.
TEST(receipts, of_an_order_whose_costs_are_corrected_between_two_parts_are_shared_out_like_one) {
  const std::string half = "press Home Shift+End\nenter 2\npress F10\nexpect NM empty\nclose\n",
                    pays = "press F10\nexpect NM empty\npress F12\nmessage checks written\nanswer\nclose\n",
                    sells = "open NV\ngo NM\nenter GROVE\ngo KO\nenter QX100\n",
                    receipt = "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter ";
  std::string order =
      std::string(sells_and_is_paid).substr(0, std::string(sells_and_is_paid).find("open NV"));
  order.insert(order.find("click Shipping"), "click Nurseries\ngo #5:1\nenter 51.30\n");
  for (const auto& [freight, share] : {std::pair("3.00", "0.75"), {"0", "0.75"}, {"0", "0"}}) {
    const std::string corrects = std::string("open KO\ngo KO\nenter QX100\nclick Shipping\n") +
                                 "go #4:1\npress Home Shift+End\nenter " + freight +
                                 "\ngo #6:1\npress Home Shift+End\nenter " + share +
                                 "\npress F10\nexpect NM empty\nclose\n";
    figures paid[2];
    for (const bool at_once : {false, true}) {
      marketer_books firm;
      ASSERT_EQ(firm.company.play(
                    "station QX-1\npass contains backordered items\npass Send it again | N\n"
                    "pass has got $\n" +
                    order + (at_once ? corrects : "") + "open VB\ngo VB\nenter 6001\ngo QR:1\n" + half +
                    sells + "go QS:1\n" + half + receipt + "1001\n" + pays + (at_once ? "" : corrects) +
                    "open VB\ngo BQ\nenter QX100-01\npress F10\nexpect NM empty\nclose\n" + sells +
                    "press F10\nexpect NM empty\nclose\n" + receipt + "1002\n" + pays +
                    "open CR\ngo NO\nenter 5002\npress F12\nmessage 0 checks written\nanswer\n"),
                "");
      paid[at_once] = firm.paid();
      EXPECT_EQ(firm.company.check(), "");
    }
    EXPECT_EQ(paid[0]["01"], paid[1]["01"]) << freight << ' ' << share;
    if (paid[1].contains("FASTLANE")) {
      EXPECT_EQ(paid[0], paid[1]);
    }
  }
}

// All is paid when the freight turns out to be none, or twice as much. The first check is lost, and written
// again.
TEST(receipts, settle_costs_that_are_corrected_after_the_nursery_was_paid) {
  std::string sale = sells_and_is_paid;
  sale.insert(sale.find("click Shipping"), "click Nurseries\ngo #5:1\nenter 51.30\n");
  const std::string shares_out =
      "open CR\ngo NO\nenter 5001\nexpect @ = Select:\npress F12\nmessage written\nanswer\nclose\n";
  const auto corrects = [](const std::string& freight) {
    return "open KO\ngo KO\nenter QX100\nclick Shipping\ngo #4:1\npress Home Shift+End\nenter " + freight +
           "\npress F10\nexpect NM empty\nclose\n";
  };
  const std::string begins =
      "station QX-1\npass Send it again | N\npass Void his check | Y\npass FASTLANE has got\n" + sale +
      "expect NM empty\nclose\n";
  marketer_books later, always;
  ASSERT_EQ(later.company.play(begins + shares_out + corrects("0") + shares_out +
                               "open CD\ngo NO\nenter 7001\npress F8\nmessage Void or delete\nanswer V\n"
                               "expect NM empty\nclose\n" +
                               shares_out + shares_out),
            "");
  ASSERT_EQ(always.company.play(begins + corrects("0") + shares_out), "");
  EXPECT_EQ(later.paid()["01"], always.paid()["01"]);
  EXPECT_EQ(
      later.company.play("station QX-1\npass Send it again | N\n" + corrects("3.00") +
                         "open CR\ngo NO\nenter 5001\npress F12\nmessage 01 has got $11.90 more\nanswer\n"
                         "message Void his check\nanswer Y\nmessage written\nanswer\n"),
      "");
}

// He has paid in two parts, and the nursery has got all of its share when the freight turns out to be higher:
// it owes that, by no credit memo.
TEST(receipts, tell_what_a_nursery_owes_for_costs_whichever_of_them_is_looked_at) {
  const std::string receipt = "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1001\n",
                    shares = "press F10\nexpect NM empty\npress F12\nmessage written\nanswer\nclose\n";
  std::string sale = std::string(sells_and_is_paid).substr(0, std::string(sells_and_is_paid).find("open CR"));
  sale.insert(sale.find("click Shipping"), "click Nurseries\ngo #5:1\nenter 51.30\n");
  marketer_books firm;
  EXPECT_EQ(firm.company.play("station QX-1\npass Send it again | N\npass Void his check | Y\npass differs\n"
                              "pass Create disbursement | Y\n" +
                              sale + receipt + "go AM:1\nenter 168.00\n" + shares + receipt + shares +
                              "open KO\ngo KO\nenter QX100\nclick Shipping\ngo #4:1\n"
                              "press Home Shift+End\nenter 3.00\npress F10\nexpect NM empty\nclose\n"
                              "open CR\ngo NO\nenter 5002\npress F12\nmessage 01 has got $\nanswer\n"
                              "message written\nanswer\n"),
            "");
}

// Twice the freight is taken off what the nursery gets for its next order. Then its price rises: as long as
// the order doesn't tell so, the costs take all of that.
TEST(receipts, pay_a_nursery_that_has_borne_corrected_costs_what_it_is_owed_since) {
  std::string first = sells_and_is_paid;
  first.insert(first.find("click Shipping"), "click Nurseries\ngo #5:1\nenter 51.30\n");
  const std::string second = another_sale(first);
  const std::string begins =
                        "station QX-1\npass Send it again | N\npass Void his check | Y\n"
                        "pass Create disbursement | Y\npass match purchase order\n" +
                        first + "expect NM empty\nclose\n",
                    order = "open KO\ngo KO\nenter QX100\n", filed = "\npress F10\nexpect NM empty\nclose\n",
                    freight = order + "click Shipping\ngo #4:1\npress Home Shift+End\nenter 3.00" + filed,
                    both = second + "open CR\ngo NO\nenter 5001\ngo NV:2\nenter 1002" + filed,
                    price = "open VB\ngo VB\nenter 6001\ngo UP:1\npress Home Shift+End\nenter 56.30" + filed,
                    own_price = order + "click Nurseries\ngo #5:1\npress Home Shift+End\nenter 56.30" + filed,
                    receipt = "open CR\ngo NO\nenter 5001\nexpect @ = Select:\npress F12\n",
                    shares_out = receipt + "message written\nanswer\nclose\n";
  marketer_books later, always;
  EXPECT_EQ(later.company.play(begins + shares_out + freight + both + shares_out + price + receipt +
                               "message 01 has got $0.93 more\nanswer\nmessage written\nanswer\nclose\n" +
                               own_price + shares_out),
            "");
  EXPECT_EQ(always.company.play(begins + freight + both + price + own_price + shares_out), "");
  EXPECT_EQ(later.paid(), always.paid());
}

// The costs eat the 34.80 by which its bill has risen since. The marketer's 5 % of that come off the
// nursery's next check, with 0.09 that were rounded.
TEST(receipts, take_the_commission_on_a_bill_that_rises_when_it_is_paid) {
  std::string first = sells_and_is_paid;
  first.insert(first.find("click Shipping"), "click Nurseries\ngo #5:1\nenter 51.30\n");
  const std::string shares = "expect NM empty\npress F12\n", written = "message written\nanswer\nclose\n";
  marketer_books firm;
  EXPECT_EQ(firm.company.play("station QX-1\n" + first + shares + written +
                              "open VB\ngo VB\nenter 6001\ngo UP:1\npress Home Shift+End\nenter 60.00\n"
                              "press F10\nexpect NM empty\nclose\n" +
                              another_sale(first) +
                              "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1002\npress F10\n" + shares +
                              "message 01 has got $1.83 too much for other orders\nanswer Y\n" + written),
            "");
  amount paid = 0;
  for (const auto& [payee, cents] : firm.paid()) paid += cents;
  EXPECT_EQ(paid, 672'00);
}

// What he pays in advance is his until an invoice takes it.
TEST(receipts, of_an_order_that_was_paid_in_advance_are_shared_out_with_its_invoice) {
  std::string steps = sells_and_is_paid;
  steps.replace(
      steps.find("go NV:1\nenter 1001"), std::string::npos,
      "go AM:1\nenter 336.00\npress F10\nexpect NM empty\npress F12\nmessage 0 checks written\nanswer\n"
      "go NM\nenter GROVE\ngo NV:1\nenter 1001\ngo AM:2\nenter -336.00\nexpect GT empty\n"
      "press F10\nexpect NM empty\npress F12\nmessage 4 checks written\nanswer\n");
  marketer_books firm;
  ASSERT_EQ(firm.company.play("station QX-1\n" + steps), "");
  EXPECT_EQ(firm.paid(),
            (figures{{"01", 194'94}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", 132'06}}));
}

// His bank has kept 15.00 of it: the marketer bears that, and his account is even.
TEST(receipts, leave_the_marketer_what_has_really_come) {
  std::string steps = sells_and_is_paid;
  steps.replace(
      steps.find("expect GT = 336.00"), std::string::npos,
      "go DS:2\nenter Bank charges | -15.00\ngo AC:2\npress Home Shift+End\nenter 6500\n"
      "expect GT = 321.00\npress F10\nexpect NM empty\npress F12\nmessage 4 checks written\nanswer\n");
  marketer_books firm;
  ASSERT_EQ(firm.company.play("station QX-1\n" + steps), "");
  EXPECT_EQ(firm.paid(),
            (figures{{"01", 194'94}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", 117'06}}));
}

// 20.00 for flowers that were bad, less the commission on them: the nursery gets so much less, whether the
// memo stands on the receipt or was taken off the invoice before.
TEST(receipts, are_shared_out_less_what_a_credit_memo_takes_off_its_grower) {
  const std::pair<const char*, const char*> ways[] = {{"", "go NV:2\nenter 1002\n"},
                                                      {"click Details\ngo TO\nenter 1001\n", ""}};
  for (const auto& [credits, pays] : ways) {
    std::string steps = sells_and_is_paid;
    steps.insert(
        steps.find("open CR"),
        std::string("open ARMEMO\ngo NM\nenter GROVE | | CASE-SUN | 1 | 20.00\nclick Nurseries\ngo #0:1\n"
                    "enter 01\n") +
            credits + "press F10\nexpect NM empty\nclose\n");
    steps.replace(steps.find("expect GT = 336.00"), std::string::npos,
                  std::string(pays) +
                      "expect GT = 316.00\npress F10\nexpect NM empty\npress F12\n"
                      "message 4 checks written\nanswer\n");
    marketer_books firm;
    ASSERT_EQ(firm.company.play("station QX-1\n" + steps), "");
    EXPECT_EQ(firm.paid(),
              (figures{{"01", 175'94}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", 131'06}}));
  }
}

// The first order's flowers were so bad that the customer takes 250.00 off with his next payment. That pays
// its nursery less than it owes now, or only another one: the rest comes off its check for the third order.
TEST(receipts, take_a_credit_memo_off_the_next_checks_of_its_grower) {
  const std::string filed = "press F10\nexpect NM empty\n", shares = filed + "press F12\n",
                    written = "message written\nanswer\nclose\n",
                    receipt = "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter ";
  const auto sells = [&](const std::string& order, const std::string& line) {
    return "open KO\nenter GROVE | PO-" + order + " | " + line +
           "\npress F10\nexpect screen QXF_POPUP_1\npress F7\nmessage processed locally\nanswer\n"
           "expect NM empty\nclose\nopen NV\ngo NM\nenter GROVE\ngo KO\nenter " +
           order + "\n" + filed + "close\n";
  };
  const std::tuple<const char*, const char*, figures> ways[] = {
      {"4 | CASE-SUN", "42.56", {{"01", 347'32}, {"DESMOTEK", 410'68}}},
      {"30 | CARN-WHT", "237.50", {{"01", 194'94}, {"02", 85'50}, {"DESMOTEK", 481'56}}}};
  for (const auto& [second, left, paid] : ways) {
    marketer_books firm;
    EXPECT_EQ(firm.company.play(
                  "station QX-1\n" + sells("QX100", "4 | CASE-SUN") + receipt + "1001\n" + shares + written +
                  "open ARMEMO\ngo NM\nenter GROVE | | CASE-SUN | 1 | 250.00\nclick Nurseries\ngo #0:1\n"
                  "enter 01\n" +
                  filed + "close\n" + sells("QX101", second) + receipt + "1003\ngo NV:2\nenter 1002\n" +
                  "pass The total of cash\npass Create disbursement | Y\n" + shares + "message 01 has got $" +
                  left + " more than it is owed now\nanswer\n" + written + sells("QX102", "4 | CASE-SUN") +
                  receipt + "1004\npass more than it is owed now\n" + shares + "message 01 has got $" + left +
                  " too much for other orders\nanswer Y\n" + written),
              "");
    EXPECT_EQ(firm.paid(), paid) << second;
  }
}

// The customer cancels after all have been paid: he gets his money back, and the order goes with its
// invoices. Whoever has got something of it, the marketer too, gets so much less of the next receipt. Where
// the order was deleted only to tidy up, all keep their shares.
TEST(receipts, take_back_what_was_paid_for_an_order_that_is_gone) {
  const std::string second = another_sale(sells_and_is_paid),
                    voids = "press F8\nmessage Void or delete\nanswer V\nexpect NM empty\nclose\n",
                    cancels = "open CR\ngo NO\nenter 5001\n" + voids + "open NV\ngo NV\nenter 1001\n" +
                              voids + "open VB\ngo VB\nenter 6001\n" + voids;
  for (const bool is_cancelled : {true, false}) {
    marketer_books firm;
    EXPECT_EQ(
        firm.company.play(
            "station QX-1\npass Document is paid | Y\n" + std::string(sells_and_is_paid) +
            "expect NM empty\npress F12\nmessage written\nanswer\nclose\nopen KO\ngo KO\nenter QX100\n"
            "press F8\nmessage Delete\nanswer D\nmessage QX100-01\nanswer\nexpect NM empty\nclose\n" +
            (is_cancelled ? cancels : "") + second +
            "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter 1002\npress F10\nexpect NM empty\npress F12\n" +
            (is_cancelled ? "message 01 has got $194.94 too much for other orders\nanswer Y\n"
                            "message FASTLANE has got $6.00 too much for other orders\nanswer Y\n"
                            "message BROKER has got $3.00 too much for other orders\nanswer Y\n"
                          : "") +
            "message written\nanswer\npress F12\nmessage 0 checks written\nanswer\n"),
        "");
    const int sales = is_cancelled ? 1 : 2;
    EXPECT_EQ(firm.paid(), (figures{{"01", sales * 194'94},
                                    {"FASTLANE", sales * 6'00},
                                    {"BROKER", sales * 3'00},
                                    {"DESMOTEK", sales * 132'06}}));
  }
}

// The memo was a mistake. The customer pays what it had taken off his invoice.
TEST(receipts, give_a_grower_back_what_a_voided_credit_memo_has_cost_it) {
  std::string steps = sells_and_is_paid;
  const std::string pays =
      steps.substr(steps.find("open CR"), steps.find("expect GT") - steps.find("open CR")) +
      "press F10\nexpect NM empty\npress F12\nmessage written\nanswer\nclose\n";
  steps.resize(steps.find("open CR"));
  marketer_books firm;
  ASSERT_EQ(firm.company.play("station QX-1\n" + steps +
                              "open ARMEMO\ngo NM\nenter GROVE | | CASE-SUN | 1 | 20.00\nclick Nurseries\n"
                              "go #0:1\nenter 01\nclick Details\ngo TO\nenter 1001\npress F10\n"
                              "expect NM empty\n" +
                              pays +
                              "go NV\nenter 1002\npress F8\nmessage Document is paid\nanswer Y\n"
                              "message Void or delete\nanswer V\n"
                              "expect NM empty\nclose\n" +
                              pays),
            "");
  EXPECT_EQ(firm.paid(),
            (figures{{"01", 194'94}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", 132'06}}));
}

// Of the two growers a memo for carnations names the wrong one, until both have been paid.
TEST(receipts, give_a_grower_back_what_a_memo_for_another_has_cost_it) {
  const std::string
      second_grower = "expect screen QXF_POPUP_1\npress F7\nmessage processed locally\nanswer\n",
      filed = "press F10\nexpect NM empty\n",
      memo = "open ARMEMO\ngo NM\nenter GROVE | | CARN-WHT | 10 | 2.00\nclick Nurseries\ngo #0:1\n",
      credits = "click Details\ngo TO\nenter 1001\n" + filed + "close\n",
      puts_right = "open ARMEMO\ngo NV\nenter 1002\nclick Nurseries\ngo #0:1\npress Ctrl+A\nenter 02\n" +
                   filed + "close\nopen CR\ngo NO\nenter 5001\npress F12\nmessage written\nanswer\nclose\n";
  const auto sells = [&](const std::string& order) {
    return "open NV\ngo NM\nenter GROVE\ngo KO\nenter " + order + "\n" + filed + "close\n";
  };
  const auto is_paid = [&](const std::string& invoice) {
    return "open CR\ngo NM\nenter GROVE\ngo NV:1\nenter " + invoice + "\n" + filed +
           "press F12\nmessage written\nanswer\nclose\n";
  };
  figures paid[2];
  for (const bool is_mistyped : {false, true}) {
    marketer_books firm;
    for (const char* order : {"PO-1", "PO-2"})
      ASSERT_EQ(
          firm.buy(std::string("enter GROVE | ") + order + " | 4 | CASE-SUN | 30 | CARN-WHT", second_grower),
          "");
    EXPECT_EQ(firm.company.play(
                  "station QX-1\npass more than it is owed now\npass too much for other orders | Y\n"
                  "pass and write another | Y\n" +
                  sells("QX100") + memo + (is_mistyped ? "enter 01\n" : "enter 02\n") + credits +
                  is_paid("1001") + (is_mistyped ? puts_right : "") + sells("QX101") + is_paid("1003")),
              "");
    paid[is_mistyped] = firm.paid();
  }
  EXPECT_EQ(paid[true], paid[false]);
}

// 100.00 went to the nursery before: it gets the other 105.20, less 5 %. All checks come to what was
// received.
TEST(receipts, pay_the_rest_to_a_nursery_that_a_clerk_has_paid_in_part) {
  std::string steps = sells_and_is_paid;
  steps.insert(steps.find("open CR"),
               "open CD\nenter OAK-1 | 6001 | 100.00\npress F10\nexpect NM empty\nclose\n");
  steps.insert(steps.find("click Shipping"), "click Nurseries\ngo NU:1\nenter OAK-1\n");
  steps.insert(0,
               "open AP\nenter 01\ngo CODE\npress Home Shift+End\nenter OAK-1\n"
               "message Change 01 to OAK-1\nanswer Y\npress F10\nexpect @ = Filed. Add:\nclose\n");
  marketer_books firm;
  ASSERT_EQ(firm.company.play("station QX-1\n" + steps +
                              "expect NM empty\npress F12\nmessage 4 checks written\nanswer\n"
                              "press F12\nmessage 0 checks written\nanswer\n"),
            "");
  EXPECT_EQ(firm.paid(),
            (figures{{"OAK-1", 199'94}, {"FASTLANE", 6'00}, {"BROKER", 3'00}, {"DESMOTEK", 127'06}}));
}

// At the nurseries' own prices, 240.00, 40.00 and 15.00, the broker's 3.00 come out of them: 1 %. The first
// one also bears 2.00 of freight, and 84.00 for a case that was bad, under whichever code.
TEST_F(marketer_screens, nurseries_bear_the_costs_of_a_sale_at_their_prices_and_what_was_bad) {
  ASSERT_EQ(company.play(R"(
open KO
go NM
enter GROVE | PO-900 | 4 | CASE-SUN | 10 | CARN-RED | 5 | MUM-WHT
click Nurseries
go #5:1
enter 60.00
go #5:2
enter 4.00
go #5:3
enter 3.00
click Shipping
go #4:1
enter 1.50
go #6:1
enter 0.75
press F10
expect screen QXF_POPUP_1
press F7
message processed locally
answer
expect screen QXF_POPUP_1
press F7
message processed locally
answer
expect screen QXF_POPUP_1
press F7
message processed locally
answer
close
open NV
go NM
enter GROVE
go KO
enter QX100
click Nurseries
expect #0:3 = 03
go #4:1
enter 2.00
press F10
go NM
enter GROVE
click Details
go TO
enter 1001
click Sale
go QO:1
enter 1 | CASE-SUN
click Nurseries
go #0:1
enter 01
press F10
close
open AP
enter 01
go CODE
press Home Shift+End
enter 10
message Change 01 to 10
answer Y
press F10
expect @ = Filed. Add:
close
open CR
go NM
enter GROVE
go NV:1
enter 1001
expect GT = 327.50
press F10
press F12
message 6 checks written
answer
press F12
message 0 checks written
answer
)"),
            "");
  EXPECT_EQ(company.check(), "");
  EXPECT_EQ(checks(),
            "Receipt 5001 - 10 -14390\nReceipt 5001 - 02 -3760\nReceipt 5001 - 03 -1410\n"
            "Receipt 5001 - FASTLANE -600\nReceipt 5001 - BROKER -300\nReceipt 5001 - DESMOTEK, BQ: QX100 "
            "-12290\n");
}

TEST_F(marketer_screens, a_commission_is_never_taken_for_a_hundredth_of_what_was_meant) {
  EXPECT_EQ(company.play("open SETTINGS\ngo KEYWORD:9\npress Ctrl+End\n"
                         "enter GROVECOMMISSION | 5\npress F10\nmessage counts hundredths of a percent\n"
                         "answer\nenter 7.5 %\npress F10\nexpect menu"),
            "");
}

TEST_F(marketer_screens, an_order_is_not_faxed_to_who_wants_mails) {
  const int db = company.open();
  record_ptr customer(rcredl(db, get::find_exact(T_NAME, name::index::code, "PANTRY")));
  occ_put_text(customer.get(), name::text::notes, 0, "EMAIL ORDER");
  ASSERT_TRUE(rcwrtd(db, customer));
  company.close();
  EXPECT_EQ(company.play("open KO\ngo NM\nenter PANTRY | PV-12 | 2 | CASE-SUN\npress F10\n"
                         "message Fax and/or email this order now?\nanswer Y\n"
                         "message please e-mail it yourself\nanswer\nexpect screen QXF_POPUP_1"),
            "");
  EXPECT_FALSE(std::filesystem::exists(company.folder / "FAX"));
}

// It watches the same folder as the marketer's station, and leaves his files there.
TEST_F(marketer_screens, a_fax_station_prints_the_orders_that_others_name) {
  const std::filesystem::path papers = company.folder / "papers", updates = company.folder / "ftp/updates";
  std::filesystem::create_directories(papers);
  company.open();
  ASSERT_TRUE(put_setting(company_slot, "PDF FOLDER", papers.c_str()));
  company.close();
  ASSERT_EQ(company.play("open BQ\ngo NM\nenter 02\ngo QO:1\nenter 5 | RUSCUS\npress F10\nexpect BQ = 3002"),
            "");
  std::string job = "PRT173";
  job.resize(20);
  job += "3001";
  job.resize(60);
  std::ofstream(updates / "F1.KEL") << job;
  std::ofstream(updates / "3001.KEL")
      << exchange_bytes({.kind = exchange_kind::answer, .order = "3001", .answer = 'A'});
  ASSERT_EQ(company.play("wait 1500"), "");
  EXPECT_TRUE(files_in(papers).empty());
  std::ofstream(updates / "3001.KEL")
      << exchange_bytes({.kind = exchange_kind::answer, .order = "3001", .answer = 'A'});
  std::ofstream(company.folder / "quorvald/station.ini") << "STATION ID=FAX-1\n";
  ASSERT_EQ(company.play("wait 3000"), "");
  ASSERT_EQ(files_in(papers).size(), 1u);
  const std::string text = text_of_pdf(papers / files_in(papers)[0]);
  EXPECT_TRUE(text.find("3001") != text.npos && text.find("RUSCUS") != text.npos) << text;
  EXPECT_EQ(files_in(updates), (std::vector<std::string>{"3001.KEL", "taken"}));

  ASSERT_TRUE(store_program(company.open(), "prt173", "", "\nendwhile"));  // can't run: the job isn't lost
  company.close();
  std::ofstream(updates / "F2.KEL") << job;
  ASSERT_EQ(company.play("message endwhile without while\nanswer\nwait 500"), "");
  EXPECT_TRUE(std::filesystem::exists(updates / "taken/F2.KEL"));
}

// Whether its invoice has closed it or not.
TEST_F(marketer_screens, an_order_that_no_nursery_has_answered_is_told_once) {
  constexpr char order[] = "go NM\nenter 02\ngo QO:1\nenter 5 | RUSCUS\npress F10\n";
  ASSERT_EQ(
      company.play(std::string("open BQ\n") + order + order + "expect BQ = 3003\nclose\nopen VB\ngo BQ\n" +
                   "enter 3002\ngo VI\nenter A-1\npress F10\nexpect NM empty"),
      "");
  const int db = company.open();
  for (const char* number : {"3001", "3002"}) {
    record_ptr sent(rcredl(db, get::find_exact(T_BQ, bq::index::number, number)));
    ASSERT_TRUE(sent);
    put_fixed_int(sent.get(), bq::fixed::sent, std::time(nullptr) - 2000);
    rcwrtd(db, sent);
  }
  company.close();
  EXPECT_EQ(company.play("message BQ #3001 to Oskern\nanswer\nmessage BQ #3002 to Oskern\nanswer"), "");
  EXPECT_EQ(company.play("wait 1500"), "");
}

}
