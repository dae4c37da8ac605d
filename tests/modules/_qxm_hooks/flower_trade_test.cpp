// A working day between a marketer and his nursery: two stations, each with a company and an FTP server of
// its own, and a handheld terminal in the packing area.
#include <pty.h>
#include <thread>
#include "bookkit/bookkit.h"
#include "exchange/exchange.h"
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/name.h"
#include "tables/nv.h"
#include "tables/printer_definitions.h"
#include "tests/fixtures/reports.h"
#include "trade.h"

namespace {

// The nursery's script runs in a thread of its own while the marketer's runs here, because each
// needs something that the other sends: the order goes one way, the answer and the news of the
// shipment come back. What has reached folders and records is checked after both have ended.
TEST_F(trade, an_order_comes_to_its_nursery_and_its_answer_and_the_shipment_come_back) {
  std::ofstream(firms.marketer.folder / "sunrise.png") << "a photo";
  const int db = firms.nursery.open();
  record_ptr known(rcredl(db, get::find_exact(T_NAME, name::index::code, "DESMOTEK")));
  occ_put_text(known.get(), name::text::search_names, 0, "Desmotek Marketing");
  ASSERT_TRUE(rcwrtd(db, known));
  firms.nursery.close();
  firms.set_station(firms.nursery, "DESK");  // takes no orders before its screen is open
  std::thread nursery([&] {                  // nobody is asked in the middle of his work
    // While IC is open the script expects no more than the request to go back to the main menu.
    // The order itself is taken in accepts_it, after the screen has closed. In SHIPCON the first
    // row is then ticked, and the "On time" typed there is the text that the marketer's order must
    // show in the end.
    EXPECT_EQ(
        firms.nursery.play("open IC\nstation NUR-1\nmessage Please exit to the Quorvald Main Menu\nclose\n" +
                           std::string(accepts_it) + R"(
press F9
open SHIPCON
expect KO:1 = QX100-01
go X:1
enter X
go T1:1
enter 12/28 | 2 | On time
press F10
expect menu
)"),
        "");
  });
  // This has to be an EXPECT: a failing ASSERT would leave the function before join(), and a
  // std::thread that is destroyed while it can still be joined ends the whole program.
  EXPECT_EQ(firms.marketer.play(sends_an_order), "");
  nursery.join();
  EXPECT_EQ(contents(firms.to_nursery / "photos/sunrise.png"), "a photo");
  // The news of the shipment is taken in while the marketer's station runs, so it gets another
  // turn before its records are read.
  ASSERT_EQ(firms.marketer.play("wait 2000"), "");
  EXPECT_TRUE(is_accepted());
  EXPECT_EQ(of<std::string>(firms.marketer, T_ORDER, "QX100",
                            [](const record_buffer* r) { return text_in(r, ko::text::column_3); }),
            "On time");
}

TEST_F(trade, an_order_of_a_marketer_on_hold_is_taken_when_the_clerk_may) {
  // In the nursery's books the marketer is the customer DESMOTEK. The hold has to be there before
  // the order is sent, so that the clerk meets it when he takes that order.
  ASSERT_EQ(
      firms.nursery.play("open AR\nenter DESMOTEK\nclick Account\ngo HOLD\npress F10\nexpect CODE empty"),
      "");
  ASSERT_EQ(firms.marketer.play(sends_an_order), "");
  // A takes the order, and Y to the hold goes on with it: the pop-up that comes next shows that
  // the hold asks and doesn't refuse.
  EXPECT_EQ(firms.nursery.play("message An order is pending\nanswer A\nmessage has a hold on all activity\n"
                               "answer Y\nexpect screen QXF_POPUP_2"),
            "");
}

// The nursery has accepted the first version, and says so after the second one has gone to it.
TEST_F(trade, a_late_answer_accepts_nothing_that_has_changed_since) {
  ASSERT_EQ(firms.marketer.play(sends_an_order), "");
  // The answer is made by hand, so that it can arrive at a chosen moment. The nursery plays no
  // script here, so that the order's file stays in its folder, where the version can be read.
  exchange_file answer{exchange_kind::answer, {}, "QX100-01", 'A'};
  // Copies the version out of the order file that lies at the nursery at this moment. Called
  // before the second sending it gives the old version, called after it the new one.
  const auto answers_what_it_has = [&] {
    answer.version = read_exchange(contents(firms.to_nursery / "updates/B100P.KEL"))->version;
  };
  const auto answer_arrives = [&] {
    std::ofstream(firms.to_marketer / "updates/100-01.KEL") << exchange_bytes(answer);
    EXPECT_EQ(firms.marketer.play("wait 2000"), "");
  };
  answers_what_it_has();
  ASSERT_EQ(firms.marketer.play("open KO\ngo KO\nenter QX100\ngo QO:1\nenter 3\npress F10\n"
                                "message Send it again\nanswer Y\nexpect screen QXF_POPUP_1\npress F10\n"
                                "message have been sent to Carvosta\nanswer\n"),
            "");
  // This answer still has the version that was read before the quantity became 3. It names the
  // right order and says yes, but to a version that no longer holds, so the order must stay
  // unaccepted.
  answer_arrives();
  EXPECT_FALSE(is_accepted());
  // Only the version differs from the answer before. That this one is accepted shows that the
  // first was turned down for its version and for nothing else.
  answers_what_it_has();
  answer_arrives();
  EXPECT_TRUE(is_accepted());
}

// Its line is down on the day on which it gets another code.
TEST_F(trade, an_order_that_waits_follows_its_nursery) {
  // Without its server the nursery can't be reached, so that the order has to wait at the
  // marketer's.
  firms.at_nursery.reset();
  std::string steps = sends_an_order;
  // The count npos replaces all from "message Update" to the end, so that the steps up to the
  // sending stay the same and only the outcome differs.
  steps.replace(steps.find("message Update"), std::string::npos,
                "message It is kept, and sent again later\nanswer\n");
  // Waiting files have the nursery's code in their names, as in 01+B100P.KEL, so a new code must
  // reach them too or they would wait for a nursery that is gone. The new code has an apostrophe
  // in it, which must do no harm on the way.
  ASSERT_EQ(
      firms.marketer.play(steps + "expect NM empty\nclose\nopen AP\nenter 01\ngo CODE\npress Home Shift+End\n"
                                  "enter A'1\nmessage Change 01 to A'1\nanswer Y\npress F10\n"
                                  "expect @ = Filed. Add:") +
          firms.marketer.play("wait 1000"),
      "");
  // The new server has the same folder as the old one but an address of its own, so the marketer
  // is told of it, under the new code.
  firms.at_nursery = std::make_unique<ftp_server>(firms.to_nursery);
  firms.introduce(firms.marketer, "A'1", firms.at_nursery->address);
  const std::filesystem::path order = firms.to_nursery / "updates/B100P.KEL";
  // The order is sent while the marketer's station runs, and when that happens isn't fixed. Up to
  // 20 turns are given, and the loop ends as soon as the file is there.
  for (int tries = 0; tries < 20 && !std::filesystem::exists(order); ++tries)
    ASSERT_EQ(firms.marketer.play("wait 1000"), "");
  EXPECT_TRUE(std::filesystem::exists(order));
}

TEST_F(trade, an_order_that_a_clerk_has_open_notes_later_that_it_was_sent) {
  // Reads the note from the books each time it is called. It is first asked after the record held
  // below has been let go.
  const auto is_noted = [&] {
    return of<bool>(firms.marketer, T_BQ, "QX100-01",
                    [](const record_buffer* r) { return fixed_int(r, bq::fixed::sent) != 0; });
  };
  const std::filesystem::path order = firms.to_nursery / "updates/B100P.KEL";
  std::string steps = sends_an_order;
  steps.replace(steps.find("message Update"), std::string::npos,
                "message It is kept, and sent again later\nanswer\n");
  // The server is away at first, so that the order is kept. That leaves time to take hold of its
  // record before anything is sent.
  firms.at_nursery.reset();
  ASSERT_EQ(firms.marketer.play(steps), "");
  firms.at_nursery = std::make_unique<ftp_server>(firms.to_nursery);
  firms.introduce(firms.marketer, "01", firms.at_nursery->address);
  const int db = firms.marketer.open();
  // Holds the record as a clerk's screen would, until open.reset(). The sending goes on meanwhile,
  // but the note that it was sent can't be written.
  record_ptr open(rcredl(db, get::find_exact(T_BQ, bq::index::number, "QX100-01")));
  for (int tries = 0; tries < 20 && !std::filesystem::exists(order); ++tries)
    ASSERT_EQ(firms.marketer.play("wait 1000"), "");
  // The record is given back before the company is closed. No station plays between this and the
  // next check, so nothing can make the note in between.
  open.reset();
  firms.marketer.close();
  EXPECT_TRUE(std::filesystem::exists(order));
  // The file has arrived and the note is still missing: the order didn't wait for the record. The
  // turns that follow must make up for the note without anybody's help.
  EXPECT_FALSE(is_noted());
  for (int tries = 0; tries < 20 && !is_noted(); ++tries) ASSERT_EQ(firms.marketer.play("wait 1000"), "");
  EXPECT_TRUE(is_noted());
}

// Another station has changed it meanwhile.
TEST_F(trade, what_changes_while_it_is_being_sent_is_sent_again) {
  const std::filesystem::path outbox = firms.marketer.folder / "outbox";
  // The server stands still before the order is sent, so that the sending is sure to be under way
  // when the file is changed.
  firms.at_nursery->pause();
  std::thread clerk([&] { EXPECT_EQ(firms.marketer.play(sends_an_order), ""); });
  // Waits up to 300 times 100 milliseconds, that is 30 seconds, for the order's file to appear in
  // the outbox. The clerk's thread writes it, so there is no fixed moment to wait for.
  for (int tries = 0; tries < 300 && !std::filesystem::exists(outbox / "01+B100P.KEL"); ++tries)
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
  // Time for the station to go from filling the outbox to sending from it. Changed earlier, the
  // file would simply go out in its new form, and nothing would be shown.
  std::this_thread::sleep_for(std::chrono::seconds(3));
  // Takes the place of a file that belongs to the same sending. At the nursery it has the same
  // name without the "01+" in front.
  write_whole(outbox / "01+A100C.KEL", "newer");
  firms.at_nursery->go_on();
  clerk.join();
  // The first sending may have carried the old contents. If the station then took the file for
  // done, "newer" would be lost, so it gets another turn to send it.
  EXPECT_EQ(firms.marketer.play("wait 1500"), "");
  EXPECT_EQ(contents(firms.to_nursery / "updates/A100C.KEL"), "newer");
}

TEST_F(trade, nobody_waits_for_an_order_that_a_clerk_has_open) {
  ASSERT_EQ(firms.marketer.play(sends_an_order), "");
  // News of a shipment, made by hand. put() takes the field, the line and the text: here field 4
  // is the order's number and field 13 the remark that must end up in the marketer's order.
  exchange_file shipped{exchange_kind::shipped};
  shipped.record.put(4, 1, "QX100-01");
  shipped.record.put(13, 1, "On time");
  std::ofstream(firms.to_marketer / "updates/C1-01.KEL") << exchange_bytes(shipped);
  const int db = firms.marketer.open();
  // As long as this record is held, the news can't be written into the order.
  record_ptr open(rcredl(db, get::find_exact(T_ORDER, ko::index::number, "QX100")));
  ASSERT_TRUE(open);
  // The script would not get to NV and back to the menu if the station stood waiting for the
  // order.
  EXPECT_EQ(firms.marketer.play("wait 2000\nopen NV\npress F9\nexpect menu"), "");
  EXPECT_EQ(text_in(open.get(), ko::text::column_3), "");
  // Now the order is free. The remark must arrive in the next turn, which shows that the news was
  // kept and not dropped when the order couldn't be had.
  open.reset();
  firms.marketer.close();
  ASSERT_EQ(firms.marketer.play("wait 2000"), "");
  EXPECT_EQ(of<std::string>(firms.marketer, T_ORDER, "QX100",
                            [](const record_buffer* r) { return text_in(r, ko::text::column_3); }),
            "On time");
}

// The nursery sells for what the marketer buys for, and all that the customer pays is shared out.
TEST_F(trade, a_working_day_ends_with_all_of_them_paid) {
  // Two pop-ups come because the lines go to two nurseries. The first part is sent to Carvosta,
  // the second is left with F7 and handled locally.
  ASSERT_EQ(firms.marketer.play(R"(
open KO
go NM
enter PANTRY | PV-12 | 2 | CASE-SUN | 10 | CARN-RED
press F10
message Fax and/or email this order now?
answer Y
expect screen QXF_POPUP_1
press F10
message Update and order have been sent to Carvosta
answer
expect screen QXF_POPUP_1
press F7
message processed locally
answer
)"),
            "");
  // Two colons and eleven digits make the 13 characters that are compared, so what follows the
  // number in the fax may change freely.
  EXPECT_EQ(contents(firms.marketer.folder / "FAX/QX100-1.TXT").substr(0, 13), "::18055550139");

  // W puts the order off. The next script begins with accepts_it, so the same order must be
  // offered again.
  ASSERT_EQ(firms.nursery.play("message An order is pending\nanswer W\nwait 2500"), "");
  // The nursery bills 2 CASE-SUN at 51.30, which makes 102.60; the 10 CARN-RED are not in its
  // bill. An order of its own for FARMSTND stands beside the marketer's in SHIPCON, and only the
  // first row is ticked. F9 then asks before it gives up the tick, and N keeps it for F10.
  ASSERT_EQ(firms.nursery.play(std::string(accepts_it) + R"(
press F10
message has become invoice 1001
open NV
go NV
enter 1001
expect GT = 102.60
close
open KO
enter FARMSTND | | 2 | TULIP
press F10
expect NM empty
close
open SHIPCON
expect KO:1 = QX100-01
expect NM:2 = Foothill farm stand
enter X
press F9
message Abandon your changes
answer N
press F10
expect menu
)"),
            "");

  // The wait comes first, so that the news from the nursery is in before the order is billed.
  // BOX-H adds 4.00 to 244.00, and CR must find the same 248.00 to be paid. The second F12 writes
  // 0 checks: what the first has paid is not paid again.
  ASSERT_EQ(firms.marketer.play(R"(
wait 2000
open NV
go NM
enter PANTRY
go KO
enter QX100
expect GT = 244.00
go IN:1
enter BOX-H
expect GT = 248.00
press F10
close
open POS
enter MEADOW | ROSE-RED
press F7
expect NV = 1003
go NV
enter 1002
press Shift+F8
expect NV = 1003
close
open CR
go NM
enter PANTRY
go NV:1
enter 1001
expect GT = 248.00
press F10
press F12
message 3 checks written
answer
press F12
message 0 checks written
answer
)"),
            "");
  // Each check gives a text that is empty when the books agree. Joined, they must both be empty,
  // and a failure shows the complaints of both.
  EXPECT_EQ(firms.marketer.check() + firms.nursery.check(), "");
}

// The customer wants less, after the nursery has packed and billed all of it.
TEST_F(trade, an_order_that_changes_under_way_is_billed_as_it_is_in_the_end) {
  constexpr char sent[] =
      "expect screen QXF_POPUP_1\npress F10\nmessage have been sent to Carvosta\nanswer\n";
  // Played for both versions of the order. It expects invoice 1001 each time, so the second round
  // has to put the first invoice right and may not add another.
  const std::string packed = std::string(accepts_it) +
                             "go STEP10\nenter X\ngo STEP10\nenter |\ngo STEP1\nenter X\ngo STEP4\nenter X\n"
                             "press F10\nmessage has become invoice 1001\n";
  ASSERT_EQ(firms.marketer.play("open KO\nenter GROVE | PO-77 | 2 | CASE-SUN | 1 | CASE-ROM\npress F10\n" +
                                std::string(sent)),
            "");
  ASSERT_EQ(firms.nursery.play(packed), "");
  // Takes the 2 CASE-SUN out of an order that has already been billed in full at the nursery.
  ASSERT_EQ(firms.marketer.play("open KO\ngo KO\nenter QX100\ngo IN:1\npress Ctrl+Delete\npress F10\n"
                                "message Send it again\nanswer Y\n" +
                                std::string(sent)),
            "");
  // The first bill was 2 times 51.30 and 54.60, together 157.20. With the CASE-SUN gone, 54.60 for
  // the one CASE-ROM is left, and the order has a single line.
  ASSERT_EQ(firms.nursery.play(packed + R"(
open NV
go NV
enter 1001
expect GT = 54.60
close
open KO
go KO
enter QX100-01
expect IN = CASE-ROM
expect AC:2 empty
)"),
            "");
  // What was packed for the cancelled line must not linger in stock or be missing from it: both
  // cases end at 0, and SUNRISE at the same figure as in the test of kits below. The separator in
  // 48'0000 only sets off four digits; the number is 480000.
  for (const char* item : {"SUNRISE", "CASE-SUN", "CASE-ROM"})
    EXPECT_EQ(of<amount>(firms.nursery, T_ITEM, item, on_hand), std::string("SUNRISE") == item ? 48'0000 : 0)
        << item;
  EXPECT_EQ(firms.marketer.check() + firms.nursery.check(), "");
}

// The marketer knows nothing of its components. They are what is built, sold and taken from stock.
TEST_F(trade, what_the_nursery_sells_as_a_kit_arrives_with_its_components) {
  const int db = firms.nursery.open();
  record_ptr item(rcredl(db, get::find_exact(T_ITEM, inventory::index::number, "CASE-SUN")));
  // Set in the nursery's books alone, and before the first order comes. The marketer goes on
  // ordering CASE-SUN as one plain line.
  put_flags(item.get(), inventory::fixed::flags, inventory::flags::open_kit | inventory::flags::no_stock,
            true);
  rcwrtd(db, item);
  firms.nursery.close();
  // The question whether to send it again comes for a changed order but not for a new one. "pass"
  // answers it if it comes, so that the same steps do for both.
  const std::string sent =
      "press F10\npass Send it again | Y\nexpect screen QXF_POPUP_1\npress F10\nmessage have been sent to "
      "Carvosta\nanswer\n";
  const std::string accepts = std::string(accepts_it) + "press F9\nopen KO\ngo KO\nenter QX100-01\n";
  ASSERT_EQ(firms.marketer.play(
                "open KO\nenter GROVE | PO-77 | 1 | CASE-SUN | 12 | SUNRISE | 1 | CASE-ROM\n" + sent),
            "");
  ASSERT_EQ(firms.nursery.play(accepts + "expect QO:2 = 12\nexpect IN:2 = SUNRISE\nexpect QO:4 = 12\n"
                                         "expect IN:4 = SUNRISE\nexpect IN:5 = CASE-ROM\n"),
            "");
  ASSERT_EQ(firms.marketer.play("pass Send it again | Y\nopen KO\ngo KO\nenter QX100\ngo QO:1\nenter 2\ngo "
                                "IN:2\npress Ctrl+Delete\n" +
                                sent),
            "");
  ASSERT_EQ(
      firms.nursery.play(std::string(accepts_it) +
                         "go STEP10\nenter X\ngo STEP10\nenter |\ngo STEP1\nenter X\ngo STEP4\nenter X\n"
                         "press F10\nmessage has become invoice 1001\nopen NV\ngo NV\nenter 1001\n"
                         "expect QO:2 = 24\nexpect IN:4 = CASE-ROM\nexpect IN:5 empty\nexpect GT = 157.20\n"),
      "");
  for (const char* number : {"SUNRISE", "CASE-SUN", "CASE-ROM"})
    EXPECT_EQ(of<amount>(firms.nursery, T_ITEM, number, on_hand),
              std::string("SUNRISE") == number ? 48'0000 : 0)
        << number;
  // Sends the order once more without a change, to see that the nursery isn't asked about it
  // again.
  ASSERT_EQ(firms.marketer.play("pass Send it again | Y\nopen KO\ngo KO\nenter QX100\n" + sent), "");
  ASSERT_EQ(firms.nursery.play("wait 2000"), "");  // nothing is new
  EXPECT_EQ(firms.nursery.check(), "");
}

// Neither the items nor their quantities differ at first, and then one of them is only a text.
TEST_F(trade, whatever_changes_in_an_order_reaches_its_nursery) {
  // The sending is cut in two, so that notes can be typed into the pop-up between asks and goes.
  // Their braces and the apostrophe are there because such characters could be taken for more than
  // text.
  constexpr char with_notes[] = "go NOTES:1\nenter Call {Kim} first | She's at 9 Hill St.\n",
                 asks[] = "press F10\nexpect screen QXF_POPUP_1\n",
                 goes[] = "press F10\nmessage have been sent to Carvosta\nanswer\n";
  const std::string sent = std::string(asks) + goes;
  // Each round below is a pair: the marketer changes one thing and sends, and the nursery must be
  // asked anew and find it. A difference that were overlooked would leave accepts_it without its
  // message.
  const std::string changes = "pass Send it again | Y\nopen KO\ngo KO\nenter QX100\n",
                    accepts = std::string(accepts_it) + "press F9\nopen KO\ngo KO\nenter QX100-01\n";
  ASSERT_EQ(firms.marketer.play("open KO\nenter GROVE | PO-77 | 2 | CASE-SUN | 5 | ROSE-RED\n" +
                                std::string(asks) + with_notes + goes),
            "");
  ASSERT_EQ(firms.nursery.play(accepts + "expect UP:1 = 51.30\n"), "");
  // Only the price changes, from 51.30 to 55.00. Item and quantity stay as they were.
  ASSERT_EQ(firms.marketer.play(changes + "click Nurseries\ngo #5:1\nenter 55.00\nclick Order\n" + sent), "");
  ASSERT_EQ(firms.nursery.play(accepts + "expect UP:1 = 55.00\n"), "");
  // Emptying the item leaves the line in the order as a mere text without a quantity. The total
  // falls to 2 times 55.00, that is 110.00.
  ASSERT_EQ(firms.marketer.play(changes + "go IN:2\npress Home Shift+End Delete Enter\n" + sent), "");
  ASSERT_EQ(firms.nursery.play(accepts + "expect QO:2 empty\nexpect GT = 110.00\n"), "");
  // Now the text goes as well. Nothing that counts or costs has changed, but the nursery must
  // still hear of it.
  ASSERT_EQ(firms.marketer.play(changes + "go IN:2\npress Ctrl+Delete\n" + sent), "");
  ASSERT_EQ(firms.nursery.play(accepts + "expect DS:2 empty\n"), "");
  ASSERT_EQ(
      firms.marketer.play(changes + "click Details\ngo SV\npress Home Shift+End\nenter Cool Haul\n" + sent),
      "");
  ASSERT_EQ(firms.nursery.play(accepts + "expect ST = GROVE-01\nclick Details\nexpect SV = COOL HAUL\n"), "");
  ASSERT_EQ(
      firms.marketer.play(changes + "click Details\ngo FO\npress Home Shift+End\nenter Dock 7\n" + sent), "");
  ASSERT_EQ(firms.nursery.play(accepts + "click Details\nexpect FO = Dock 7\n"), "");
  ASSERT_EQ(firms.marketer.play(changes + "click Nurseries\ngo TK:1\nenter FASTLANE\nclick Order\n" + sent),
            "");
  ASSERT_EQ(firms.nursery.play(accepts + "click Nurseries\nexpect TK:1 = FASTLANE\n"), "");
  const std::string emptied = "\npress Home Shift+End Delete Enter\n";
  // A field that has been emptied must arrive as empty. If only filled fields were carried over,
  // the old values would stay at the nursery.
  ASSERT_EQ(firms.marketer.play(changes + "click Nurseries\ngo TK:1" + emptied + "click Details\ngo FO" +
                                emptied + "go SV" + emptied + "click Order\n" + sent),
            "");
  // The nursery now puts its own text into FO, which the marketer has left empty.
  ASSERT_EQ(
      firms.nursery.play(accepts + "click Nurseries\nexpect TK:1 empty\nclick Details\nexpect SV = Fastlane\n"
                                   "expect FO empty\ngo FO\nenter Gate 2\npress F10\nexpect NM empty\n"),
      "");
  ASSERT_EQ(firms.marketer.play(changes + "go ST" + emptied + sent), "");
  // The marketer's FO was empty before and still is, so the nursery's own "Gate 2" must outlast a
  // version in which something else has changed.
  ASSERT_EQ(firms.nursery.play(accepts + "expect ST empty\nclick Details\nexpect FO = Gate 2\n"), "");
  ASSERT_EQ(firms.marketer.play(changes + sent + "close\nopen VB\npress F2\nexpect WG = 110.00"), "");
  ASSERT_EQ(firms.nursery.play("wait 2000"), "");  // nothing is new
  EXPECT_EQ(firms.marketer.check() + firms.nursery.check(), "");
}

// Ice, and more roses, copied from the line above, which the marketer's order doesn't name.
TEST_F(trade, what_the_nursery_has_added_to_an_order_stays_when_that_is_sent_again) {
  constexpr char sent[] =
      "press F10\nexpect screen QXF_POPUP_1\npress F10\nmessage have been sent to Carvosta\nanswer\n";
  const std::string changes = "pass Send it again | Y\nopen KO\ngo KO\nenter QX100\n",
                    accepts = std::string(accepts_it) + "press F9\nopen KO\ngo KO\nenter QX100-01\n";
  ASSERT_EQ(
      firms.marketer.play("open KO\nenter GROVE | PO-77 | 5 | ROSE-RED | 2 | CASE-SUN\n" + std::string(sent)),
      "");
  ASSERT_EQ(
      firms.nursery.play(accepts +
                         "go QO:1\npress Ctrl+G\ngo DS:4\nenter Ice\ngo QO:4\nenter 1\ngo UP:4\nenter 12.00\n"
                         "press F10\nexpect NM empty\n"),
      "");
  ASSERT_EQ(firms.marketer.play(changes + "go QO:1\nenter 6\ngo QO:3\nenter 1 | SUNRISE\n" + sent), "");
  ASSERT_EQ(firms.nursery.play(accepts +
                               "expect QO:1 = 6\nexpect QO:2 = 5\nexpect IN:3 = CASE-SUN\nexpect DS:4 = Ice\n"
                               "expect UP:4 = 12.00\nexpect IN:5 = SUNRISE\n"),
            "");
  ASSERT_EQ(firms.marketer.play(changes + "go IN:1\npress Ctrl+Delete x2\n" + sent), "");
  ASSERT_EQ(firms.nursery.play(accepts + "expect IN:1 = SUNRISE\nexpect QO:2 = 5\nexpect DS:3 = Ice\n"), "");
  ASSERT_EQ(firms.nursery.play("wait 2000"), "");  // nothing is new
}

// The Grove Markets send flowers to a friend, once.
TEST_F(trade, an_order_may_go_to_somebody_whom_its_nursery_does_not_know) {
  std::string steps = sends_an_order;
  // A replacement of no characters is an insertion: the other address goes in just before the
  // first F10, and the rest of the steps is unchanged.
  ASSERT_EQ(firms.marketer.play(steps.replace(steps.find("press F10"), 0, "go ST\nenter POSY\n")), "");
  // The order keeps POSY, but the list of addresses under GROVE must not grow by it.
  EXPECT_EQ(firms.nursery.play(std::string(accepts_it) +
                               "press F9\nopen KO\ngo KO\nenter QX100-01\nexpect ST = POSY\nclose\n"
                               "open AR\nenter GROVE\nexpect SHIPTO:1 = GROVE-01\nexpect SHIPTO:4 empty\n"),
            "");
  // Or to a trucker's yard, whose rates here aren't the marketer's.
  const auto notes_of_trucker = [this] {
    return of<std::string>(firms.nursery, T_NAME, "FASTLANE", [](const record_buffer* r) {
      return std::string(occ_text(r, name::text::notes, 0));
    });
  };
  // Read before the marketer changes his own record of FASTLANE and sends an order there, to be
  // compared when that order has been taken.
  const std::string before = notes_of_trucker();
  ASSERT_EQ(firms.marketer.play(
                "open AP\nenter FASTLANE\ngo NOTES:1\npress Home Shift+End\n"
                "enter CUBE=9.99\npress F10\nexpect @ = Filed. Add:\nclose\nopen KO\n"
                "enter GROVE | PO-78 | 2 | CASE-SUN\ngo ST\nenter FASTLANE\npress F10\n"
                "expect screen QXF_POPUP_1\npress F10\nmessage have been sent to Carvosta\nanswer\n"),
            "");
  ASSERT_EQ(firms.nursery.play(accepts_it), "");
  EXPECT_EQ(notes_of_trucker(), before);
}

// Only a quantity is put right then, and the driver's hour is the nursery's own.
TEST_F(trade, what_was_told_of_an_order_holds_when_that_is_sent_again) {
  // Every version after the first changes the quantity to 6, so that there is something to send.
  // "sent" begins with a line break because it is put behind a text that has just been typed.
  const std::string again = "pass Send it again | Y\nopen KO\ngo KO\nenter QX100\ngo QO:1\nenter 6\n",
                    accepts = std::string(accepts_it) + "press F9\nopen KO\ngo KO\nenter QX100-01\n",
                    sent = "\npress F10\nmessage have been sent to Carvosta\nanswer\n",
                    sends = "press F10\nexpect screen QXF_POPUP_1\n";
  ASSERT_EQ(firms.marketer.play(
                "open KO\nenter GROVE | PO-77 | 5 | ROSE-RED\n" + sends +
                "go NOTES:1\nenter Use ice\ngo TEXT\nenter Spring\nclick BOX\nexpect BOX = N" + sent),
            "");
  ASSERT_EQ(firms.nursery.play(accepts + "click Details\nexpect CO:1 = Use ice\nexpect TN = Spring\ngo CO:2\n"
                                         "enter Driver at six\npress F10\nexpect NM empty\n"),
            "");
  // The pop-up must come up with what was answered the first time, TEXT and BOX included. Only a
  // second note is added.
  ASSERT_EQ(firms.marketer.play(again + sends +
                                "expect TEXT = Spring\nexpect UPC = Y\nexpect BOX = N\n"
                                "go NOTES:2\nenter Call Kim" +
                                sent),
            "");
  ASSERT_EQ(firms.nursery.play(accepts + "expect QO:1 = 6\nclick Details\nexpect CO:1 = Use ice\n"
                                         "expect CO:2 = Driver at six\nexpect CO:3 = Call Kim\n"
                                         "expect TN = Spring\n"),
            "");
}

// It has only three bunches of the second line. Then the customer cancels the first, also of red roses.
TEST_F(trade, what_the_nursery_can_ship_of_a_line_stays_with_that) {
  const std::string sends =
      "press F10\nexpect screen QXF_POPUP_1\npress F10\nmessage have been sent to Carvosta\nanswer\n";
  ASSERT_EQ(firms.marketer.play("open KO\nenter GROVE\ngo QO:1\nenter 4 | ROSE-RED | 5 | ROSE-RED\n" + sends),
            "");
  // The 3 belongs to the line of 5. The line of 4 has the same item and nothing noted.
  ASSERT_EQ(firms.nursery.play(std::string(accepts_it) +
                               "press F9\nopen KO\ngo KO\nenter QX100-01\ngo ND:2\nenter 3\npress F10\n"
                               "expect NM empty\n"),
            "");
  ASSERT_EQ(firms.marketer.play("pass Send it again | Y\nopen KO\ngo KO\nenter QX100\ngo IN:1\n"
                                "press Ctrl+Delete\n" +
                                sends),
            "");
  EXPECT_EQ(firms.nursery.play(std::string(accepts_it) +
                               "press F9\nopen KO\ngo KO\nenter QX100-01\nexpect IN:1 = ROSE-RED\n"
                               "expect QO:1 = 5\nexpect ND:1 = 3\nexpect IN:2 empty\n"),
            "");
}

// Sleeves cost less than a cent more than 8, and the nursery prices its goods with 4 decimals.
TEST_F(trade, prices_arrive_to_their_last_decimal) {
  // The setting belongs to the company that is open, so the nursery's books are opened for it and
  // closed again before any station plays.
  firms.nursery.open();
  ASSERT_TRUE(put_setting(company_slot, "UNIT PRICE DECIMALS", "4"));
  firms.nursery.close();
  ASSERT_EQ(firms.marketer.play(R"(
open INVENTORY
enter SLEEVE
go COST
enter 0.0833
expect COST = 0.0833
press F10
close
open KO
go NM
enter GROVE | PO-77 | 1000 | SLEEVE | 2 | CASE-SUN
click Nurseries
go NU:1
enter 01
press F10
expect screen QXF_POPUP_1
press F10
message Update and order have been sent to Carvosta
answer
)"),
            "");
  const std::string accepts = std::string(accepts_it) + "press F9\n";
  // 1000 sleeves at 0.0833 are 83.30, and 2 CASE-SUN at 51.30 are 102.60, together 185.90. Rounded
  // to 0.08 on the way, the sleeves would come to 80.00 and the total to 182.60.
  ASSERT_EQ(
      firms.nursery.play(accepts +
                         "open KO\npress F2\nexpect KO = QX100-01\nexpect UP:1 = 0.0833\nexpect GT = 185.90"),
      "");
}

// The worker's terminal, at the other end of a line.
struct terminal {
  int ours = -1, theirs = -1;
  // openpty() writes the name of the station's end here. The station is given it as its port.
  char name[100] = "";
  terminal() { EXPECT_EQ(openpty(&ours, &theirs, name, nullptr, nullptr), 0); }
  // The station's end is kept open here too. On Linux a read from our end would fail as soon as
  // nobody had the other one open.
  ~terminal() {
    close(ours);
    close(theirs);
  }
  // Sends one entry, ended by a carriage return, and gives back what the station shows then. An
  // answer that breaks off is returned as far as it came, and the caller's search in it fails.
  std::string ask(const std::string& typed) {
    const std::string message = "1" + typed + "\r";
    EXPECT_EQ(write(ours, message.data(), message.size()), static_cast<ssize_t>(message.size()));
    std::string answer;
    // An answer may come in several pieces, so it is read until the character 4 is in it. Each
    // wait for a further piece has its own limit of 10 seconds.
    for (pollfd ready{ours, POLLIN, 0}; answer.find('\x04') == answer.npos && poll(&ready, 1, 10'000) > 0;) {
      char some[300];
      const ssize_t bytes = read(ours, some, sizeof some);
      if (bytes <= 0) break;
      answer.append(some, bytes);
    }
    return answer;
  }
};

TEST_F(trade, the_order_becomes_an_invoice_with_papers_and_its_boxes_are_scanned_by_their_labels) {
  // Made first, since its port goes into the settings, and so destroyed last, after the station
  // that talks to it has been joined.
  terminal handheld;
  flower_trade::set_station(firms.nursery, "NUR RL");
  firms.nursery.open();
  const std::string papers = firms.nursery.folder / "papers";
  std::filesystem::create_directory(papers);
  ASSERT_TRUE(put_setting(company_slot, "RADIO LINK PORT", handheld.name) &&
              put_setting(company_slot, "PDF FOLDER", papers.c_str()));
  firms.nursery.close();
  ASSERT_EQ(firms.nursery.play("wait 2000"), "");  // the labels' formats arrive
  ASSERT_EQ(firms.marketer.play(sends_an_order), "");
  ASSERT_EQ(firms.nursery.play(std::string(accepts_it) + "press F10\nmessage has become invoice 1001"), "");

  // The boxes' labels are the last that was printed.
  std::string codes;
  const std::vector<std::string> files = files_in(papers);
  // back() of an empty list is undefined, so the test has to stop here if nothing was printed.
  ASSERT_FALSE(files.empty());
  const std::string pages = papers + "/page";
  // Turns each page into a picture, named page-1.png, page-2.png and so on. A resolution of 200
  // gives the bars enough pixels to be read.
  ASSERT_EQ(std::system(("pdftoppm -r 200 -png " + papers + "/" + files.back() + " " + pages).c_str()), 0);
  for (const char* page : {"-1.png", "-2.png"}) codes += scanned(pages + page) + ' ';
  EXPECT_EQ(codes, "*I-1001:1 *I-1001:2 ");
  EXPECT_EQ(firms.nursery.check(), "");

  // The terminal is answered only while a station runs. All the steps below, and the last question
  // about the voided invoice, have to fit into this wait.
  std::thread station([&] { EXPECT_EQ(firms.nursery.play("wait 7000"), ""); });
  // The order counts, as each entry is understood by the screen that the one before has left. Box
  // 2 is scanned twice on purpose: first it asks for the packer, then it must be known as scanned.
  // An empty entry or Escape leads back to the selection.
  const std::pair<const char*, const char*> steps[] = {
      {"", "Enter Login"},     {"KIM", "SELECTION"},  {"1", "SCAN BOXES"},
      {"*I-1001:2", "Packer"}, {"P11", "SCAN BOXES"}, {"*I-1001:2", "already scanned"},
      {"", "SELECTION"},       {"2", "SCAN PALLET"},  {"*I-1001:1", "SCAN PALLET"},
      {"\x1B", "SELECTION"},   {"3", "CHECK LABEL"},  {"*I-1001:1", "Ship:2"}};
  for (const auto& [typed, seen] : steps)
    EXPECT_NE(handheld.ask(typed).find(seen), std::string::npos) << typed;

  // The invoice is voided behind the running station's back. The label that was good a moment ago
  // must now be refused, so the terminal has to look the invoice up each time.
  const int db = firms.nursery.open();
  record_ptr invoice(rcredl(db, get::find_exact(T_INVOICE, nv::index::number, "1001")));
  put_fixed_int(invoice.get(), nv::fixed::flags, nv::flags::voided);
  ASSERT_TRUE(rcwrtd(db, invoice));
  firms.nursery.close();
  EXPECT_NE(handheld.ask("*I-1001:1").find("Not order/invoice"), std::string::npos);
  station.join();
}

TEST(shipments, are_confirmed_though_one_of_the_orders_has_been_deleted_meanwhile) {
  const nursery_books firm;
  // Both orders are ticked before 2001 is deleted from a screen opened on top of SHIPCON. F10 then
  // meets a row whose order is gone. The empty list afterwards shows that the other order was
  // confirmed all the same.
  EXPECT_EQ(firm.company.play("open KO\ngo NM\nenter FARMSTND | PO-5 | 2 | CASE-SUN\npress F10\n"
                              "expect NM empty\ngo NM\nenter FARMSTND | PO-6 | 2 | CASE-SUN\npress F10\n"
                              "expect NM empty\nclose\nopen SHIPCON\ngo X:1\nenter X\ngo X:2\nenter X\n"
                              "open KO\ngo KO\nenter 2001\npress F8\nmessage Delete\nanswer D\n"
                              "expect NM empty\nclose\npress F10\nexpect menu\n"
                              "open SHIPCON\nexpect KO:1 empty"),
            "");
}

// What is told of an order that isn't ticked would be lost.
TEST(shipments, are_told_of_no_order_that_stays_open) {
  const nursery_books firm;
  // A date without a tick is refused, and the cursor goes to the tick that is missing. Space sets
  // it, and the same F10 then goes through with what had been typed.
  EXPECT_EQ(
      firm.company.play("open KO\ngo NM\nenter FARMSTND | PO-5 | 2 | CASE-SUN\npress F10\n"
                        "expect NM empty\nclose\nopen SHIPCON\ngo T1:1\nenter 12/28 | 2\npress F10\n"
                        "message Order 2001 isn't ticked\nanswer\nexpect at X:1\npress Space\npress F10\n"
                        "expect menu\nopen SHIPCON\nexpect KO:1 empty"),
      "");
}

// The bill of lading has a printer of its own: a real one, behind a print service.
struct named_printer : print_service {
  sample_company nursery{"nursery"};
};

TEST_F(named_printer, gets_the_paper_that_is_meant_for_it_also_when_it_could_not_be_reached_before) {
  const int db = nursery.open();
  const std::string papers = nursery.folder / "papers";
  std::filesystem::create_directory(papers);
  ASSERT_TRUE(put_setting(company_slot, "PDF FOLDER", papers.c_str()));
  record_ptr printers(rconel(db, printer_definitions::record));
  // Makes sure that entry 2 is the bill of lading before it gets a printer. If the list were in
  // another order, some other paper would be sent there.
  ASSERT_EQ(text_in(printers.get(), printer_definitions::text::description, 2), "BILL OF LADING");
  occ_put_text2(printers.get(), printer_definitions::text::system_name, 2, "office");
  ASSERT_TRUE(rcwrtd(db, printers));
  nursery.close();
  flower_trade::set_station(nursery, "NUR-1");
  ASSERT_EQ(nursery.play("wait 2000"), "");  // the labels' formats arrive
  // The print service is stopped but not ended: it is still there and gives no answer. The invoice
  // must be made nonetheless, with at most a message about the printing.
  ASSERT_EQ(kill(service, SIGSTOP), 0);
  ASSERT_EQ(nursery.play(R"(
open KO
go NM
enter DESMOTEK | PO-5 | 2 | CASE-SUN
press F11
press F12
expect screen QXF_POPUP_2
go STEP2
type -
press F10
pass Nothing was printed
message has become invoice 1001
)"),
            "");
  // The service runs again. The order is called up anew, and STEP3 must still be ticked, because
  // its paper hasn't come out. The invoice keeps its number 1001.
  kill(service, SIGCONT);
  ASSERT_EQ(nursery.play("open KO\ngo KO\nenter 2001\npress F12\nexpect screen QXF_POPUP_2\nexpect STEP3 = "
                         "X\npress F10\nmessage has become invoice 1001"),
            "");
  const std::string paper = printed_text();
  EXPECT_TRUE(paper.find("Bill of Lading") != paper.npos && paper.find("CASE-SUN") != paper.npos) << paper;
}

// Each waits until it has been read. The invoice has a second copy, since its prices aren't those of the
// list.
TEST_F(trade, papers_are_shown_where_the_company_wants_that) {
  firms.nursery.open();
  // These settings are made before the station starts, and && stops at the first that can't be
  // stored.
  ASSERT_TRUE(put_setting(company_slot, "PRINT TO SCREEN", "Y") &&
              put_setting(company_slot, "QUORVALD CLIENT", "QXF") &&
              put_setting(company_slot, "INI KO NV POPUP", "236"));
  firms.nursery.close();
  // Four previews come one after the other. The message about the invoice is expected after the
  // last F9, so a paper too few or too many would make the script fail.
  EXPECT_EQ(firms.nursery.play(R"(
open KO
go NM
enter DESMOTEK | PO-5 | 2 | CASE-SUN
press F11
press F12
expect screen QXF_POPUP_2
press F10
expect screen PREVIEW
press F9
expect screen PREVIEW
press F9
expect screen PREVIEW
press F9
expect screen PREVIEW
press F9
message has become invoice 1001
)"),
            "");
}

}
