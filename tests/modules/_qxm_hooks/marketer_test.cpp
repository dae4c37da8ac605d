// What the marketer's own screens gain: freight by the trucker's rates, and orders for nurseries.
#include "marketer.h"
#include "exchange/exchange.h"
#include "rightskit/rightskit.h"
#include "scriptcomp/scriptcomp.h"
#include "tables/bq.h"
#include "tables/inventory.h"
#include "tables/name.h"
#include "tests/fixtures/reports.h"

namespace {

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
  // The steps compare only the fields that they name, so the books are checked as a whole after
  // the bills for goods and for freight have been filed.
  EXPECT_EQ(company.check(), "");
}

// 4.444 cubic feet at 1.85 are 8.21 a box: for two and a half 20.53, and 6 % of it.
TEST_F(marketer_screens, freight_is_asked_for_half_a_box_too_and_never_forgotten) {
  // 40X16 lacks a side and so has no volume: F7 complains, and #5 stays empty instead of showing a
  // part of the freight. With the third side, 20.53 x 1.06 = 21.7618 becomes 21.76.
  EXPECT_EQ(company.play("open BQ\ngo NM\nenter 01\ngo SV\nenter FASTLANE\ngo #2:1\nenter 2.5\ngo IN:1\n"
                         "enter ROSE-RED\ngo #6:1\nenter 40X16\npress F7\n"
                         "message Box dimensions missing on line 1\nanswer\nexpect #5 empty\n"
                         "go #6:1\nenter 40X16X12\npress F7\nexpect #5 = 21.76"),
            "");
}

// A box is 8.21 and 6 % of it. Five were three, by another trucker, and one more line was a mistake.
TEST_F(marketer_screens, freight_that_was_worked_out_follows_boxes_and_trucker_also_onto_his_bill) {
  // For Fastlane five boxes and a bucket are 41.05 + 3.25 = 44.30, with 6 % 46.96; Coolhaul's own
  // rates make 46.30 of the same load. An amount that was worked out changes with the trucker, but
  // the typed 40.00 stays when he changes, and so does the typed 30 when three boxes become four.
  // With the bucket line deleted and three boxes left, 24.63 x 1.06 = 26.11, and that is what the
  // freight bill 6002 must carry after the order was put right.
  EXPECT_EQ(company.play(R"(open BQ
go NM
enter 01
go SV
enter COOLHAUL
go #2:1
enter 5
go IN:1
enter ROSE-RED
go #6:1
enter 40X16X12
go #2:2
enter 1
go IN:2
enter CARN-WHT
go #6:2
enter BUCKET
press F7 F11
expect @ = Select:
close
open VB
enter 01 | V77
go BQ
enter 3001
press F11
expect @ = Select:
close
open VB
press F2
click Details
go SV
press Home Shift+End
enter FASTLANE
expect #5 = 46.96
go SV
press Home Shift+End
enter COOLHAUL
expect #5 = 46.30
go #5
press Home Shift+End
enter 40.00
go SV
press Home Shift+End
enter FASTLANE
expect #5 = 40.00
press F9
message Abandon
answer Y
open BQ
press F2
go SV
enter FASTLANE
go IN:2
press Ctrl+Delete
go #2:1
enter 3
expect #5 = 26.11
press F11
expect @ = Select:
close
open VB
press F2 F12
message Create a freight
answer Y
expect #5 empty
go VB
enter 6002
expect VI = F6001
expect WG = 26.11
close
open BQ
press F2
go #5
enter 30
go #2:1
enter 4
expect #5 = 30.00)"),
            "");
}

// An item's unit may be its box. What was named for a wrong item, order or vendor gives way, and what the
// clerk has typed himself holds.
TEST_F(marketer_screens, freight_and_boxes_follow_what_is_put_right) {
  // The items get their units before the steps run, because the screen takes the box from there as
  // soon as an item is entered.
  const int db = company.open();
  // Two different units are needed: with the same one for both items, the step from ROSE-RED to
  // BABYS couldn't show that the box follows the item.
  for (const auto& [code, box] : {std::pair("ROSE-RED", "BUCKET"), {"BABYS", "BOX"}}) {
    record_ptr item(rcredl(db, get::find_exact(T_ITEM, inventory::index::number, code)));
    occ_put_text(item.get(), inventory::text::unit, 0, box);
    // A unit that wasn't written would make the steps below fail at #6, far from the cause, so the
    // test ends here instead.
    ASSERT_TRUE(rcwrtd(db, item));
  }
  // Two buckets cost 6.00 and two boxes 9.50, so a box is 4.75 and three are 14.25. Without
  // contents a box counts as one, so 3 boxes make QO 3, but emptying #2 brings the typed 40 back.
  // Maria, BUCKET and 7.00 were typed by the clerk and outlast a new vendor or item. On the bill
  // 14.25 gives way to the 7.00 of order 3002, while the typed 8.00 holds until it is emptied;
  // then the order's 14.25 returns.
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
expect #5 = 14.25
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
expect #5 = 14.25
)"),
            "");
}

// Who pays it would send the money to the customer's warehouse.
TEST_F(marketer_screens, a_bill_is_paid_to_the_vendor_wherever_his_goods_have_gone) {
  // The order names GROVE-DC as the place for the goods. The bill takes the 100 over from it, but
  // its own ST has to stay empty.
  EXPECT_EQ(
      company.play("open BQ\nenter PACKCO\ngo ST\nenter GROVE-DC\ngo QO:1\nenter 100 | SLEEVE\npress F10\n"
                   "expect NM empty\nopen VB\nenter PACKCO | PK-1\ngo BQ\nenter 3001\n"
                   "expect QR:1 = 100\nexpect ST empty\n"),
      "");
}

// Fastlane tells what it takes for a bucket, and nothing else.
TEST_F(marketer_screens, boxes_that_a_trucker_has_no_rate_for_are_told) {
  // The rates stand in the trucker's notes. Writing them anew leaves a bucket rate alone, so a box
  // given by its measures finds none.
  const int db = company.open();
  record_ptr trucker(rcredl(db, get::find_exact(T_NAME, name::index::code, "FASTLANE")));
  occ_put_text(trucker.get(), name::text::notes, 0, "BUCKET=3.25");
  ASSERT_TRUE(rcwrtd(db, trucker));
  // The measures are complete here, so the message is about the rate and not about missing
  // dimensions. No freight is put in, not even a zero.
  EXPECT_EQ(company.play("open BQ\ngo NM\nenter 01\ngo SV\nenter FASTLANE\ngo #2:1\nenter 3\ngo IN:1\n"
                         "enter ROSE-RED\ngo #6:1\nenter 40X16X12\npress F7\nmessage No freight rate for\n"
                         "answer\nexpect #5 empty"),
            "");
}

TEST_F(marketer_screens, leave_it_to_nurseries_to_confirm_shipments) {
  // The default user is stopped because of the kind of company, and is back at the menu after the
  // answer.
  EXPECT_EQ(company.play("open SHIPCON\nmessage Only nurseries confirm\nanswer\nexpect menu"), "");
  // The next step signs in as this user, so it makes no sense without him and the test stops if he
  // can't be filed.
  ASSERT_EQ(company.play("open USERS\nenter Packer | | secret | secret\npress F10\nexpect @ = Packer is "
                         "filed, without any right."),
            "");
  // It is the same company, yet the packer hears about his right and not about nurseries: the
  // right is looked at first.
  EXPECT_EQ(company.play("open SHIPCON\nmessage You don't have the right\nanswer\nexpect menu", "PACKER"),
            "");
}

// Somebody has billed roses at 0.50 that cost 5.20, and puts that right when a nursery's have been ordered
// meanwhile. The next order isn't concerned.
TEST_F(marketer_screens, roses_that_were_bought_at_a_mistaken_cost_are_told_before_they_are_paid) {
  // The strings build on each other: buys files an order and sends it to its one nursery, and
  // orders contains buys, so that must be declared before it.
  const std::string buys =
                        "press F10\nexpect screen QXF_POPUP_1\npress F7\nmessage processed locally\nanswer\n"
                        "expect NM empty\n",
                    orders = "open KO\nenter GROVE\ngo QO:1\nenter 10 | ROSE-PNK\n" + buys + "close\n",
                    files = "press F10\nexpect NM empty\nclose\n";
  // Bill 6001 is put right from 0.50 to 5.20 between the two orders, so QX100 was bought at the
  // mistaken cost and QX101 at 5.2000. Paying for QX100 therefore names QX100-01, and the answer N
  // holds the checks back. Sending QX100 again takes the right cost over: bill 6002 becomes 10 x
  // 5.20 = 52.00, and the same payment then writes its checks without a question.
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
// agreed for others is taken off them again. More of them are ordered at the new cost, and the first ones
// become pink, then one of them goes: what is left costs what it did.
TEST_F(marketer_screens, flowers_cost_what_they_did_when_their_order_is_put_right) {
  // This starts at the popup and not with F10, since an order that is sent again asks a question
  // between the two.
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
          buys +
          "open BQ\npress F2\nexpect IN:1 = ROSE-YEL\nexpect UC:1 = 4.9000\nexpect UC:2 = 4.9000\n"
          "expect QO:3 empty\nclose\n"
          "open KO\ngo KO\nenter QX100\ngo QO:3\nenter 2 | ROSE-YEL\ngo DS:4\nenter For June\npress F10\n"
          "message Send it again\nanswer Y\n" +
          buys +
          "open KO\ngo KO\nenter QX100\ngo IN:1\npress Home Shift+End\nenter ROSE-PNK\npress F10\n"
          "message Send it again\nanswer Y\n" +
          buys +
          "open BQ\npress F2\nexpect UC:2 = 4.9000\nexpect UC:3 = 6.1000\nclose\n"
          "open KO\ngo KO\nenter QX100\ngo IN:2\npress Ctrl+Delete\npress F10\n"
          "message Send it again\nanswer Y\n" +
          buys +
          "open BQ\npress F2\nexpect QO:2 = 2\nexpect UC:2 = 6.1000\nexpect DS:3 = For June\n"
          "expect DS:4 empty\n"),
      "");
  // Each sending rewrites a purchase order that was filed before, so the books are checked once
  // all of them are through.
  EXPECT_EQ(company.check(), "");
}

// Ice, which nobody sells to the customer, white carnations, and more pink roses, copied from the line above.
// The customer orders more flowers then, and takes some off again.
TEST_F(marketer_screens, what_a_clerk_adds_to_a_purchase_order_stays_when_that_is_sent_again) {
  // Here again holds the whole way from F10 to the closed screen, and recalls only opens the
  // order, so the steps that change it fit in between.
  const std::string buys =
                        "expect screen QXF_POPUP_1\npress F7\nmessage processed locally\nanswer\n"
                        "expect NM empty\nclose\n",
                    again = "press F10\nmessage Send it again\nanswer Y\n" + buys,
                    recalls = "open KO\ngo KO\nenter QX100\n";
  EXPECT_EQ(
      company.play("pass backorder\nopen KO\nenter GROVE\ngo QO:1\nenter 10 | ROSE-PNK\npress F10\n" + buys +
                   "open BQ\npress F2\ngo IN:1\npress Ctrl+G\ngo DS:3\nenter Ice\ngo UC:3\nenter 12.00\n"
                   "go QO:4\nenter 5 | CARN-WHT\npress F10\nexpect NM empty\nclose\n" +
                   recalls + "go QO:2\nenter 4 | ROSE-RED | 6 | ROSE-YEL\n" + again +
                   "open VB\npress F2\nexpect IN:3 = ROSE-YEL\nexpect IN:4 = ROSE-PNK\nexpect DS:5 = Ice\n"
                   "expect IN:6 = CARN-WHT\nexpect WG = 177.20\nclose\n" +
                   recalls + "go IN:1\npress Ctrl+Delete x2\n" + again +
                   "open VB\npress F2\nexpect IN:1 = ROSE-YEL\nexpect IN:2 = ROSE-PNK\nexpect DS:3 = Ice\n"
                   "expect IN:4 = CARN-WHT\nexpect WG = 106.40\n"),
      "");
  EXPECT_EQ(company.check(), "");
}

// Roses are dearer each day. No bill was a mistake, though the item lists only the last of them.
TEST_F(marketer_screens, roses_that_cost_more_every_day_are_paid_as_they_were_ordered) {
  std::string bills;
  // From 10 on the day has two digits, so the prices climb by a cent from 5.10 to 5.26 over 17
  // bills. A day 9 would make 5.9, which is dearer than all of these.
  for (int day = 10; day < 27; ++day)
    bills += "enter PACKCO | B" + std::to_string(day) + "\ngo QO:1\nenter 10 | ROSE-PNK\ngo UP:1\nenter 5." +
             std::to_string(day) + "\npress F10\nexpect NM empty\n";
  // The order is sent before the first of the bills, so its cost differs from each of them. Unlike
  // with a corrected bill, F12 must write the checks without naming a purchase order.
  EXPECT_EQ(company.play("pass backorder\nopen KO\nenter GROVE\ngo QO:1\nenter 10 | ROSE-PNK\npress F10\n"
                         "expect screen QXF_POPUP_1\npress F7\nmessage processed locally\nanswer\n"
                         "expect NM empty\nclose\nopen VB\n" +
                         bills +
                         "close\nopen NV\nenter GROVE\ngo KO\nenter QX100\npress F10\nexpect NM empty\n"
                         "close\nopen CR\nenter GROVE\ngo NV:1\nenter 1001\npress F10\nexpect NM empty\n"
                         "press F12\nmessage 2 checks written\n"),
            "");
}

TEST_F(marketer_screens, a_commission_is_never_taken_for_a_hundredth_of_what_was_meant) {
  // A bare 5 would count as 0.05 %, so it is refused and the screen waits for another value. With
  // the percent sign it is clear what 7.5 means, and the settings can be filed.
  EXPECT_EQ(company.play("open SETTINGS\ngo KEYWORD:9\npress Ctrl+End\n"
                         "enter GROVECOMMISSION | 5\npress F10\nmessage counts hundredths of a percent\n"
                         "answer\nenter 7.5 %\npress F10\nexpect menu"),
            "");
}

TEST_F(marketer_screens, an_order_is_not_faxed_to_who_wants_mails) {
  // The wish is read from the customer's notes, so it has to be there before the order is typed.
  const int db = company.open();
  record_ptr customer(rcredl(db, get::find_exact(T_NAME, name::index::code, "PANTRY")));
  occ_put_text(customer.get(), name::text::notes, 0, "EMAIL ORDER");
  ASSERT_TRUE(rcwrtd(db, customer));
  // The change is made directly in the database, which is closed again before the screens open it.
  company.close();
  // The clerk agrees to fax or email, but is told to mail it himself. The order goes on to its
  // nursery popup all the same.
  EXPECT_EQ(company.play("open KO\ngo NM\nenter PANTRY | PV-12 | 2 | CASE-SUN\npress F10\n"
                         "message Fax and/or email this order now?\nanswer Y\n"
                         "message please e-mail it yourself\nanswer\nexpect screen QXF_POPUP_1"),
            "");
  // Even an empty folder would show that a fax had been begun.
  EXPECT_FALSE(std::filesystem::exists(company.folder / "FAX"));
}

// It watches the same folder as the marketer's station, and leaves his files there.
TEST_F(marketer_screens, a_fax_station_prints_the_orders_that_others_name) {
  const std::filesystem::path papers = company.folder / "papers", updates = company.folder / "ftp/updates";
  std::filesystem::create_directories(papers);
  company.open();
  // With a folder for PDFs set, what is printed ends up as files that the test can count and read.
  ASSERT_TRUE(put_setting(company_slot, "PDF FOLDER", papers.c_str()));
  company.close();
  // The screen offers 3002 next, which proves that the order filed just now is 3001, the number
  // that the job below names.
  ASSERT_EQ(company.play("open BQ\ngo NM\nenter 02\ngo QO:1\nenter 5 | RUSCUS\npress F10\nexpect BQ = 3002"),
            "");
  // The job is a record of fixed width: the program's name from 0, the order's number from 20, 60
  // bytes in all. resize fills the gaps with zero bytes, not blanks.
  std::string job = "PRT173";
  job.resize(20);
  job += "3001";
  job.resize(60);
  // The stream is a temporary, so the file is written and closed at the end of this statement,
  // before a station looks for it.
  std::ofstream(updates / "F1.KEL") << job;
  std::ofstream(updates / "3001.KEL")
      << exchange_bytes({.kind = exchange_kind::answer, .order = "3001", .answer = 'A'});
  // There is no station.ini yet, so this is the marketer's own station. It may not print the job,
  // however long it sees it.
  ASSERT_EQ(company.play("wait 1500"), "");
  EXPECT_TRUE(files_in(papers).empty());
  // The answer is written once more, so that one surely lies there when the fax station starts,
  // which has to leave it alone.
  std::ofstream(updates / "3001.KEL")
      << exchange_bytes({.kind = exchange_kind::answer, .order = "3001", .answer = 'A'});
  // From here on the same company is played as a fax station, since the file is read from its
  // folder.
  std::ofstream(company.folder / "quorvald/station.ini") << "STATION ID=FAX-1\n";
  ASSERT_EQ(company.play("wait 3000"), "");
  // This has to stop the test when it fails, because the next line takes the first file.
  ASSERT_EQ(files_in(papers).size(), 1u);
  const std::string text = text_of_pdf(papers / files_in(papers)[0]);
  EXPECT_TRUE(text.find("3001") != text.npos && text.find("RUSCUS") != text.npos) << text;
  // F1.KEL has gone from the folder, while the answer, which is the marketer's to read, still lies
  // beside the subfolder for jobs that were taken.
  EXPECT_EQ(files_in(updates), (std::vector<std::string>{"3001.KEL", "taken"}));

  ASSERT_TRUE(store_program(company.open(), "prt173", "", "\nendwhile"));  // can't run: the job isn't lost
  company.close();
  // The same job gets another name, so that it can't be confused with the one that was printed.
  std::ofstream(updates / "F2.KEL") << job;
  ASSERT_EQ(company.play("message endwhile without while\nanswer\nwait 500"), "");
  EXPECT_TRUE(std::filesystem::exists(updates / "taken/F2.KEL"));
}

// Whether its invoice has closed it or not.
TEST_F(marketer_screens, an_order_that_no_nursery_has_answered_is_told_once) {
  // Both orders are typed alike, and the second is then closed by a bill. The number 3003 shows
  // that 3001 and 3002 are filed.
  constexpr char order[] = "go NM\nenter 02\ngo QO:1\nenter 5 | RUSCUS\npress F10\n";
  ASSERT_EQ(
      company.play(std::string("open BQ\n") + order + order + "expect BQ = 3003\nclose\nopen VB\ngo BQ\n" +
                   "enter 3002\ngo VI\nenter A-1\npress F10\nexpect NM empty"),
      "");
  const int db = company.open();
  for (const char* number : {"3001", "3002"}) {
    record_ptr sent(rcredl(db, get::find_exact(T_BQ, bq::index::number, number)));
    ASSERT_TRUE(sent);
    // The time of sending is put back by 2000 seconds, a good half hour, instead of letting the
    // test wait for the answer to be overdue.
    put_fixed_int(sent.get(), bq::fixed::sent, std::time(nullptr) - 2000);
    rcwrtd(db, sent);
  }
  company.close();
  // Order 3001 is open and 3002 is billed, and both have to be told, in this order.
  EXPECT_EQ(company.play("message BQ #3001 to Oskern\nanswer\nmessage BQ #3002 to Oskern\nanswer"), "");
  // A second start with the same orders must stay quiet: a message that the steps don't expect
  // would show here.
  EXPECT_EQ(company.play("wait 1500"), "");
}

}
