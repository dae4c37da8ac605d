// A working day between a marketer and his nursery: two stations, each with a company and an FTP server of
// its own, and a handheld terminal in the packing area.
#include "tests/fixtures/flower_trade.h"
#include "bookkit/bookkit.h"

#include <pty.h>

#include <thread>

#include "exchange/exchange.h"
#include "modules/document/records.h"
#include "tables/bq.h"
#include "tables/cd.h"
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/name.h"
#include "tables/nv.h"
#include "tables/printer_definitions.h"
#include "tables/vb.h"
#include "tests/fixtures/invoices.h"
#include "tests/fixtures/reports.h"

namespace {

struct trade : testing::Test {
  flower_trade firms;

  // What a document is, read while no station has the company open.
  template <class T>
  static T of(sample_company& at, table_slot table, const char* number, T (*read)(const record_buffer*)) {
    at.open();
    T value = read(get::read(table, get::find_exact(table, 1, number)).get());
    at.close();
    return value;
  }
  bool is_accepted() {
    return of<bool>(firms.marketer, T_BQ, "QX100-01", [](const record_buffer* r) {
      return (fixed_int(r, bq::fixed::flags) & bq::flags::accepted) != 0;
    });
  }
};

TEST_F(trade, an_order_comes_to_its_nursery_and_its_answer_and_the_shipment_come_back) {
  std::ofstream(firms.marketer.folder / "sunrise.png") << "a photo";
  const int db = firms.nursery.open();
  record_ptr known(rcredl(db, get::find_exact(T_NAME, name::index::code, "DESMOTEK")));
  occ_put_text(known.get(), name::text::search_names, 0, "Desmotek Marketing");
  ASSERT_TRUE(rcwrtd(db, known));
  firms.nursery.close();
  firms.set_station(firms.nursery, "DESK");  // takes no orders before its screen is open
  std::thread nursery([&] {                  // nobody is asked in the middle of his work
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
  EXPECT_EQ(firms.marketer.play(sends_an_order), "");
  nursery.join();
  EXPECT_EQ(contents(firms.to_nursery / "photos/sunrise.png"), "a photo");
  ASSERT_EQ(firms.marketer.play("wait 2000"), "");
  EXPECT_TRUE(is_accepted());
  EXPECT_EQ(of<std::string>(firms.marketer, T_ORDER, "QX100",
                            [](const record_buffer* r) { return text_in(r, ko::text::column_3); }),
            "On time");
}

// The nursery has accepted the first version, and says so after the second one has gone to it.
TEST_F(trade, a_late_answer_accepts_nothing_that_has_changed_since) {
  ASSERT_EQ(firms.marketer.play(sends_an_order), "");
  exchange_file answer{exchange_kind::answer, {}, "QX100-01", 'A'};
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
  answer_arrives();
  EXPECT_FALSE(is_accepted());
  answers_what_it_has();
  answer_arrives();
  EXPECT_TRUE(is_accepted());
}

// Its line is down on the day on which it gets another code.
TEST_F(trade, an_order_that_waits_follows_its_nursery) {
  firms.at_nursery.reset();
  std::string steps = sends_an_order;
  steps.replace(steps.find("message Update"), std::string::npos,
                "message It is kept, and sent again later\nanswer\n");
  ASSERT_EQ(
      firms.marketer.play(steps + "expect NM empty\nclose\nopen AP\nenter 01\ngo CODE\npress Home Shift+End\n"
                                  "enter A'1\nmessage Change 01 to A'1\nanswer Y\npress F10\n"
                                  "expect @ = Filed. Add:") +
          firms.marketer.play("wait 1000"),
      "");
  firms.at_nursery = std::make_unique<ftp_server>(firms.to_nursery);
  firms.introduce(firms.marketer, "A'1", firms.at_nursery->address);
  const std::filesystem::path order = firms.to_nursery / "updates/B100P.KEL";
  for (int tries = 0; tries < 20 && !std::filesystem::exists(order); ++tries)
    ASSERT_EQ(firms.marketer.play("wait 1000"), "");
  EXPECT_TRUE(std::filesystem::exists(order));
}

TEST_F(trade, an_order_that_a_clerk_has_open_notes_later_that_it_was_sent) {
  const auto is_noted = [&] {
    return of<bool>(firms.marketer, T_BQ, "QX100-01",
                    [](const record_buffer* r) { return fixed_int(r, bq::fixed::sent) != 0; });
  };
  const std::filesystem::path order = firms.to_nursery / "updates/B100P.KEL";
  std::string steps = sends_an_order;
  steps.replace(steps.find("message Update"), std::string::npos,
                "message It is kept, and sent again later\nanswer\n");
  firms.at_nursery.reset();
  ASSERT_EQ(firms.marketer.play(steps), "");
  firms.at_nursery = std::make_unique<ftp_server>(firms.to_nursery);
  firms.introduce(firms.marketer, "01", firms.at_nursery->address);
  const int db = firms.marketer.open();
  record_ptr open(rcredl(db, get::find_exact(T_BQ, bq::index::number, "QX100-01")));
  for (int tries = 0; tries < 20 && !std::filesystem::exists(order); ++tries)
    ASSERT_EQ(firms.marketer.play("wait 1000"), "");
  open.reset();
  firms.marketer.close();
  EXPECT_TRUE(std::filesystem::exists(order));
  EXPECT_FALSE(is_noted());
  for (int tries = 0; tries < 20 && !is_noted(); ++tries) ASSERT_EQ(firms.marketer.play("wait 1000"), "");
  EXPECT_TRUE(is_noted());
}

// Another station has changed it meanwhile.
TEST_F(trade, what_changes_while_it_is_being_sent_is_sent_again) {
  const std::filesystem::path outbox = firms.marketer.folder / "outbox";
  firms.at_nursery->pause();
  std::thread clerk([&] { EXPECT_EQ(firms.marketer.play(sends_an_order), ""); });
  for (int tries = 0; tries < 300 && !std::filesystem::exists(outbox / "01+B100P.KEL"); ++tries)
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
  std::this_thread::sleep_for(std::chrono::seconds(3));
  write_whole(outbox / "01+A100C.KEL", "newer");
  firms.at_nursery->go_on();
  clerk.join();
  EXPECT_EQ(firms.marketer.play("wait 1500"), "");
  EXPECT_EQ(contents(firms.to_nursery / "updates/A100C.KEL"), "newer");
}

TEST_F(trade, nobody_waits_for_an_order_that_a_clerk_has_open) {
  ASSERT_EQ(firms.marketer.play(sends_an_order), "");
  exchange_file shipped{exchange_kind::shipped};
  shipped.record.put(4, 1, "QX100-01");
  shipped.record.put(13, 1, "On time");
  std::ofstream(firms.to_marketer / "updates/C1-01.KEL") << exchange_bytes(shipped);
  const int db = firms.marketer.open();
  record_ptr open(rcredl(db, get::find_exact(T_ORDER, ko::index::number, "QX100")));
  ASSERT_TRUE(open);
  EXPECT_EQ(firms.marketer.play("wait 2000\nopen NV\npress F9\nexpect menu"), "");
  EXPECT_EQ(text_in(open.get(), ko::text::column_3), "");
  open.reset();
  firms.marketer.close();
  ASSERT_EQ(firms.marketer.play("wait 2000"), "");
  EXPECT_EQ(of<std::string>(firms.marketer, T_ORDER, "QX100",
                            [](const record_buffer* r) { return text_in(r, ko::text::column_3); }),
            "On time");
}

// The nursery sells for what the marketer buys for, and all that the customer pays is shared out.
TEST_F(trade, a_working_day_ends_with_all_of_them_paid) {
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
  EXPECT_EQ(contents(firms.marketer.folder / "FAX/QX100-1.TXT").substr(0, 13), "::18055550139");

  ASSERT_EQ(firms.nursery.play("message An order is pending\nanswer W\nwait 2500"), "");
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
  EXPECT_EQ(firms.marketer.check() + firms.nursery.check(), "");
}

// The customer wants less, after the nursery has packed and billed all of it.
TEST_F(trade, an_order_that_changes_under_way_is_billed_as_it_is_in_the_end) {
  constexpr char sent[] =
      "expect screen QXF_POPUP_1\npress F10\nmessage have been sent to Carvosta\nanswer\n";
  const std::string packed = std::string(accepts_it) +
                             "go STEP10\nenter X\ngo STEP10\nenter |\ngo STEP1\nenter X\ngo STEP4\nenter X\n"
                             "press F10\nmessage has become invoice 1001\n";
  ASSERT_EQ(firms.marketer.play("open KO\nenter GROVE | PO-77 | 2 | CASE-SUN | 1 | CASE-ROM\npress F10\n" +
                                std::string(sent)),
            "");
  ASSERT_EQ(firms.nursery.play(packed), "");
  ASSERT_EQ(firms.marketer.play("open KO\ngo KO\nenter QX100\ngo IN:1\npress Ctrl+Delete\npress F10\n"
                                "message Send it again\nanswer Y\n" +
                                std::string(sent)),
            "");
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
  for (const char* item : {"SUNRISE", "CASE-SUN", "CASE-ROM"})
    EXPECT_EQ(of<amount>(firms.nursery, T_ITEM, item, on_hand), std::string("SUNRISE") == item ? 48'0000 : 0)
        << item;
  EXPECT_EQ(firms.marketer.check() + firms.nursery.check(), "");
}

// The marketer knows nothing of its components. They are what is built, sold and taken from stock.
TEST_F(trade, what_the_nursery_sells_as_a_kit_arrives_with_its_components) {
  const int db = firms.nursery.open();
  record_ptr item(rcredl(db, get::find_exact(T_ITEM, inventory::index::number, "CASE-SUN")));
  put_flags(item.get(), inventory::fixed::flags, inventory::flags::open_kit | inventory::flags::no_stock,
            true);
  rcwrtd(db, item);
  firms.nursery.close();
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
  ASSERT_EQ(firms.marketer.play("pass Send it again | Y\nopen KO\ngo KO\nenter QX100\n" + sent), "");
  ASSERT_EQ(firms.nursery.play("wait 2000"), "");  // nothing is new
  EXPECT_EQ(firms.nursery.check(), "");
}

// Neither the items nor their quantities differ at first, and then one of them is only a text.
TEST_F(trade, whatever_changes_in_an_order_reaches_its_nursery) {
  constexpr char sent[] =
      "press F10\nexpect screen QXF_POPUP_1\ngo NOTES:1\nenter Call {Kim} first | She's at 9 Hill St.\n"
      "press F10\nmessage have been sent to Carvosta\nanswer\n";
  const std::string changes = "pass Send it again | Y\nopen KO\ngo KO\nenter QX100\n",
                    accepts = std::string(accepts_it) + "press F9\nopen KO\ngo KO\nenter QX100-01\n";
  ASSERT_EQ(
      firms.marketer.play("open KO\nenter GROVE | PO-77 | 2 | CASE-SUN | 5 | ROSE-RED\n" + std::string(sent)),
      "");
  ASSERT_EQ(firms.nursery.play(accepts + "expect UP:1 = 51.30\n"), "");
  ASSERT_EQ(firms.marketer.play(changes + "click Nurseries\ngo #5:1\nenter 55.00\nclick Order\n" + sent), "");
  ASSERT_EQ(firms.nursery.play(accepts + "expect UP:1 = 55.00\n"), "");
  ASSERT_EQ(firms.marketer.play(changes + "go IN:2\npress Home Shift+End Delete Enter\n" + sent), "");
  ASSERT_EQ(firms.nursery.play(accepts + "expect QO:2 empty\nexpect GT = 110.00\n"), "");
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
  ASSERT_EQ(firms.marketer.play(changes + "click Nurseries\ngo TK:1" + emptied + "click Details\ngo FO" +
                                emptied + "go SV" + emptied + "click Order\n" + sent),
            "");
  ASSERT_EQ(
      firms.nursery.play(accepts + "click Nurseries\nexpect TK:1 empty\nclick Details\nexpect SV = Fastlane\n"
                                   "expect FO empty\ngo FO\nenter Gate 2\npress F10\nexpect NM empty\n"),
      "");
  ASSERT_EQ(firms.marketer.play(changes + "go ST" + emptied + sent), "");
  ASSERT_EQ(firms.nursery.play(accepts + "expect ST empty\nclick Details\nexpect FO = Gate 2\n"), "");
  ASSERT_EQ(firms.marketer.play(changes + sent + "close\nopen VB\npress F2\nexpect WG = 110.00"), "");
  ASSERT_EQ(firms.nursery.play("wait 2000"), "");  // nothing is new
  EXPECT_EQ(firms.marketer.check() + firms.nursery.check(), "");
}

// Sleeves cost less than a cent more than 8, and the nursery prices its goods with 4 decimals.
TEST_F(trade, prices_arrive_to_their_last_decimal) {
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
  ASSERT_EQ(
      firms.nursery.play(accepts +
                         "open KO\npress F2\nexpect KO = QX100-01\nexpect UP:1 = 0.0833\nexpect GT = 185.90"),
      "");
}

// What a reader that isn't ours sees in a picture of a label.
std::string scanned(const std::string& picture) {
  std::string text;
  FILE* out = popen(("LC_ALL=C ZXingReader -1 '" + picture + "'").c_str(), "r");
  for (int c; (c = std::fgetc(out)) != EOF;) text += static_cast<char>(c);
  pclose(out);
  const std::size_t from = text.find('"') + 1;
  return from ? text.substr(from, text.find('"', from) - from) : text;
}

// The worker's terminal, at the other end of a line.
struct terminal {
  int ours = -1, theirs = -1;
  char name[100] = "";
  terminal() { EXPECT_EQ(openpty(&ours, &theirs, name, nullptr, nullptr), 0); }
  ~terminal() {
    close(ours);
    close(theirs);
  }
  std::string ask(const std::string& typed) {
    const std::string message = "1" + typed + "\r";
    EXPECT_EQ(write(ours, message.data(), message.size()), static_cast<ssize_t>(message.size()));
    std::string answer;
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
  ASSERT_FALSE(files.empty());
  const std::string pages = papers + "/page";
  ASSERT_EQ(std::system(("pdftoppm -r 200 -png " + papers + "/" + files.back() + " " + pages).c_str()), 0);
  for (const char* page : {"-1.png", "-2.png"}) codes += scanned(pages + page) + ' ';
  EXPECT_EQ(codes, "*I-1001:1 *I-1001:2 ");
  EXPECT_EQ(firms.nursery.check(), "");

  std::thread station([&] { EXPECT_EQ(firms.nursery.play("wait 7000"), ""); });
  const std::pair<const char*, const char*> steps[] = {
      {"", "Enter Login"},     {"KIM", "SELECTION"},  {"1", "SCAN BOXES"},
      {"*I-1001:2", "Packer"}, {"P11", "SCAN BOXES"}, {"*I-1001:2", "already scanned"},
      {"", "SELECTION"},       {"2", "SCAN PALLET"},  {"*I-1001:1", "SCAN PALLET"},
      {"\x1B", "SELECTION"},   {"3", "CHECK LABEL"},  {"*I-1001:1", "Ship:2"}};
  for (const auto& [typed, seen] : steps)
    EXPECT_NE(handheld.ask(typed).find(seen), std::string::npos) << typed;

  const int db = firms.nursery.open();
  record_ptr invoice(rcredl(db, get::find_exact(T_INVOICE, nv::index::number, "1001")));
  put_fixed_int(invoice.get(), nv::fixed::flags, nv::flags::voided);
  ASSERT_TRUE(rcwrtd(db, invoice));
  firms.nursery.close();
  EXPECT_NE(handheld.ask("*I-1001:1").find("Not order/invoice"), std::string::npos);
  station.join();
}

TEST_F(trade, the_marketers_labels_are_printed_at_the_nursery) {
  firms.nursery.open();
  const std::string papers = firms.nursery.folder / "papers";
  std::filesystem::create_directory(papers);
  ASSERT_TRUE(put_setting(company_slot, "PDF FOLDER", papers.c_str()));
  firms.nursery.close();
  ASSERT_EQ(firms.marketer.play(R"(
open PRT202
go FROM
enter ROSE-RED
go THEIRS
enter B-17
go TEXT:1
enter For Mother's Day: [NAME] [THEIRS]
press F7
message Select nursery
answer 1
press F9
)"),
            "");
  ASSERT_EQ(firms.nursery.play("wait 3000"), "");
  const std::vector<std::string> files = files_in(papers);
  ASSERT_EQ(files.size(), 1u);
  EXPECT_EQ(squeezed(text_of_pdf(papers + "/" + files[0])), "For Mother's Day: Rose, red, 25 stems B-17|#");
}

TEST(nursery, prints_labels_from_any_station) {
  const sample_company nursery("nursery");
  for (const std::string chosen : {"enter BOX", "type *\npress Enter"})
    EXPECT_EQ(nursery.play("open PRT202\ngo LABEL\n" + chosen + "\nexpect SIZE:5 = code128"), "");
}

TEST(nursery, prints_each_code_of_a_label_clear_of_the_next_line) {
  sample_company nursery("nursery");
  nursery.open();
  const std::string papers = nursery.folder / "papers";
  std::filesystem::create_directory(papers);
  ASSERT_TRUE(put_setting(company_slot, "PDF FOLDER", papers.c_str()));
  ASSERT_TRUE(put_setting(company_slot, "CODEPDF417", "BARCODE PDF417,18"));
  nursery.close();
  ASSERT_EQ(nursery.play(R"(
open INVENTORY
enter ROSE-RED
go NAME
press Ctrl+A
enter Rose {red}
press F10
press F9
open PRT202
go FROM
enter ROSE-RED
go SIZE:1
enter codepdf417 | [ITEM] [NAME]: keep cool, at 36 F, and away from fruit; cut the stems before they go into water
go SIZE:2
enter | [NAME] [BOX]
press F3
)"),
            "");
  const std::vector<std::string> files = files_in(papers);
  ASSERT_EQ(files.size(), 1u);
  const std::string file = papers + "/" + files[0], page = papers + "/page";
  EXPECT_NE(text_of_pdf(file).find("Rose {red}"), std::string::npos);
  ASSERT_EQ(std::system(("pdftoppm -singlefile -r 200 -png " + file + " " + page).c_str()), 0);
  EXPECT_EQ(scanned(page + ".png"),
            "ROSE-RED Rose {red}: keep cool, at 36 F, and away from fruit; cut the stems before they go into "
            "water");
}

// The customer has a label of his own for one of the bouquets, and a code for each case.
TEST_F(trade, only_the_labels_that_were_chosen_are_printed_in_the_customers_way) {
  std::ofstream(firms.to_nursery / "updates/theirs.lbl")
      << "THEIRS" << std::string(23, '\n') << "Code [THEIRS] for [ITEM]\n";
  const int db = firms.nursery.open();
  const std::string papers = firms.nursery.folder / "papers";
  std::filesystem::create_directory(papers);
  ASSERT_TRUE(put_setting(company_slot, "PDF FOLDER", papers.c_str()));
  record_ptr bouquet(rcredl(db, get::find_exact(T_ITEM, inventory::index::number, "SUNRISE")));
  occ_put_text(bouquet.get(), inventory::text::part_numbers, 5, "THEIRS");
  occ_put_text(bouquet.get(), inventory::text::label_marks, 0, "|UPCL|||UPCL");
  occ_put_value(bouquet.get(), inventory::value::role_names, 5,
                get::find_exact(T_NAME, name::index::code, "DESMOTEK"));
  ASSERT_TRUE(rcwrtd(db, bouquet));
  firms.nursery.close();
  ASSERT_EQ(firms.nursery.play("wait 2000"), "");  // the labels' formats arrive
  ASSERT_EQ(firms.nursery.play(R"(
open KO
go NM
enter DESMOTEK | PO-5 | 2 | CASE-SUN | 1 | CASE-ROM | 1 | CASE-SUN | 5 | CASE-ROM
click Nurseries
go NU:4
enter FASTLANE # these boxes are packed there
click Order
go DS:1
enter Case [CD 4711]
go DS:3
enter Case [CD 815]
press F11
press F12
expect screen QXF_POPUP_2
go STEP9
enter X
go STEP10
enter X
press F10
expect screen QXF_POPUP_3
expect WHAT:1 = SUNRISE (24) 4711
enter 1 | 2 | 1
press F10
expect screen QXF_POPUP_4
go HOW:3
enter 1
press F10
message has become invoice 1001
press F12
go STEP10
enter X
press F10
expect screen QXF_POPUP_4
go HOW:3
enter 1
press F10
message has become invoice 1001
)"),
            "");
  ASSERT_EQ(firms.nursery.play("open PRT202\ngo LABEL\nenter BOX\ngo KIND\ntype O\ngo NUMBER\nenter 2001\n"
                               "go FROM\nenter 3 | 3\npress F3\nwait 500\npress F9\n"),
            "");
  std::string printed;
  for (const std::string& file : files_in(papers))
    printed += squeezed(text_of_pdf(papers + "/" + file)) + '\n';
  EXPECT_EQ(printed,
            "Code 4711 for SUNRISE|#\n"
            "Romance bouquet|4 20000 10002 7|ROMANCE PO-5|#Romance bouquet|4 20000 10002 7|ROMANCE PO-5|#\n"
            "Code 815 for SUNRISE|#\n"
            "Desmotek|Order PO-5|CASE-ROM Case of 10 romance bouquets|Box 3 of 4|*O-2001:3|#\n"
            "Desmotek|Order PO-5|CASE-ROM Case of 10 romance bouquets|Box 3 of 4|*I-1001:3|#\n"
            "Desmotek|Order PO-5|CASE-ROM Case of 10 romance bouquets|Box 3 of 4|*O-2001:3|#\n");
}

TEST(nursery, labels_the_boxes_of_an_invoice_and_not_the_flowers_in_them) {
  sample_company nursery("nursery");
  nursery.open();
  const std::string papers = nursery.folder / "papers";
  std::filesystem::create_directory(papers);
  ASSERT_TRUE(put_setting(company_slot, "PDF FOLDER", papers.c_str()));
  nursery.close();
  ASSERT_EQ(nursery.play("open NV\nenter FARMSTND\ngo IN:1\nenter BOX-Q | CARN-WHT | 5 |\ngo IN:3\n"
                         "enter BOX-H | MEADOW | 7 |\npress F10\nexpect NM empty\nclose\nopen PRT202\n"
                         "go LABEL\nenter BOX\ngo KIND\ntype I\ngo NUMBER\nenter 1001\npress F3\nwait 500\n"
                         "press F9\n"),
            "");
  ASSERT_EQ(files_in(papers).size(), 1u);
  EXPECT_EQ(squeezed(text_of_pdf(papers + "/" + files_in(papers)[0])),
            "Foothill farm stand|Order|BOX-Q 40X10X8|Box 1 of 2|*I-1001:1|#"
            "Foothill farm stand|Order|BOX-H 40X16X12|Box 2 of 2|*I-1001:2|#");
}

// Bouquets for a holiday: each gets its label, each case is counted, and each card says for whom it is.
TEST(nursery, prints_all_for_a_large_order) {
  sample_company nursery("nursery");
  nursery.open();
  const std::string papers = nursery.folder / "papers";
  std::filesystem::create_directory(papers);
  ASSERT_TRUE(put_setting(company_slot, "PDF FOLDER", papers.c_str()));
  nursery.close();
  ASSERT_EQ(nursery.play(R"(
pass Build anyway | Y
open KO
enter DESMOTEK | PO-5 | 1200 | CASE-SUN | 1 | CASE-ROM
press F10
expect NM empty
open PRT202
go LABEL
enter BOX
go KIND
type O
go NUMBER
enter 2001
go FROM
enter 1201 | 1201
press F3
wait 500
go LABEL
enter UPC
go COUNT
press Home Shift+End
enter 1204
go KIND
type P
go FROM
enter SUNRISE | SUNRISE
press F3
wait 500
close
open RECIPE
enter 2001
go FORM
type R
press F3
wait 500
)"),
            "");
  const std::vector<std::string> files = files_in(papers);
  ASSERT_EQ(files.size(), 3u);
  EXPECT_NE(text_of_pdf(papers + "/" + files[0]).find("Box 1201 of 1201"), std::string::npos);
  EXPECT_EQ(std::ranges::count(text_of_pdf(papers + "/" + files[1]), '\f'), 1204);
  const std::string cards = text_of_pdf(papers + "/" + files[2]);
  EXPECT_NE(cards.find("Recipes for order 2001", cards.find('\f')), std::string::npos);
}

struct nursery_books : invoices {
  nursery_books() : invoices("nursery") {}
  void TestBody() override {}

  static inline const std::string no_steps =
                                      "expect screen QXF_POPUP_2\ngo STEP9\nenter X\ngo STEP9\nenter |\n",
                                  builds = "go STEP4\nenter X\npress F10\nmessage ",
                                  makes_invoice = no_steps + "go STEP1\nenter X\n" + builds;
  std::string convert(const std::string& order, const std::string& ends = "has become invoice 1001") const {
    return company.play("open KO\n" + order + "\npress F11\nexpect @ = Select:\npress F12\n" + makes_invoice +
                        ends);
  }
  figures posted_by(const std::string& invoice) const {
    figures all;
    const record_ptr journal = journal_of(read(T_INVOICE, invoice).get());
    for (int line = occ_count(journal.get(), tj::text::amount); line; --line)
      add(all, name_of(T_GL, occ_value(journal.get(), tj::value::account, line)),
          number_in(journal.get(), tj::text::amount, line));
    return all;
  }
};

// One line is deleted, one emptied, one gets another item: what was built for them goes.
TEST(conversion, of_a_changed_order_leaves_the_books_of_one_that_was_always_so) {
  nursery_books changed, always;
  ASSERT_EQ(changed.convert("go NM\nenter DESMOTEK | | 2 | CASE-SUN | 1 | CASE-ROM | 6 | MEADOW | 2 | "
                            "CASE-SUN | 1 | CASE-ROM"),
            "");
  ASSERT_EQ(changed.convert("go KO\nenter 2001\ngo QO:4\nenter 0 |\ngo IN:3\nenter SUNRISE\n"
                            "go IN:1\npress Ctrl+Delete"),
            "");
  ASSERT_EQ(always.convert("go NM\nenter DESMOTEK | | 1 | CASE-ROM | 6 | SUNRISE | 1 | CASE-ROM"), "");
  EXPECT_EQ(changed.stock(), always.stock());
  EXPECT_EQ(changed.worth_of_stock(), always.worth_of_stock());
  EXPECT_EQ(changed.accounts(), always.accounts());
  EXPECT_EQ(changed.company.check() + always.company.check(), "");
}

// A week later another 2 cases go out, built the day before, which turn out to be 3. And 3 more on that day,
// which are 4.
TEST(conversion, of_a_standing_order_makes_an_invoice_for_each_delivery) {
  const std::string next_week = "today TODAY+7\nopen KO\n",
                    converts = "\npress F11\nexpect @ = Select:\npress F12\n" + nursery_books::makes_invoice,
                    is_1002 = "has become invoice 1002\n", is_1003 = "has become invoice 1003\n",
                    another = "Is this another delivery\nanswer A\nmessage ",
                    put_right = "Is this another delivery\nanswer P\nmessage ";
  nursery_books standing, two;
  ASSERT_EQ(
      standing.convert("go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN\nclick Details\ngo CY\nenter WEEKLY"),
      "");
  ASSERT_EQ(
      standing.company.play("today TODAY+6\nopen KO\ngo KO\nenter 2001\nexpect @ = Select:\npress F12\n" +
                            nursery_books::no_steps + nursery_books::builds + "is prepared"),
      "");
  ASSERT_EQ(standing.company.play(next_week + "go KO\nenter 2001" + converts + another + is_1002 +
                                  "go QO:1\nenter 3" + converts + put_right + is_1002 + "press F12\n" +
                                  nursery_books::makes_invoice + another + is_1003 + "go QO:1\nenter 4" +
                                  converts + put_right + is_1003),
            "");
  ASSERT_EQ(two.convert("go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN"), "");
  ASSERT_EQ(two.company.play(next_week + "go NM\nenter DESMOTEK | PO-6 | 3 | CASE-SUN" + converts + is_1002 +
                             "press F6\ngo NM\nenter DESMOTEK | PO-7 | 4 | CASE-SUN" + converts + is_1003),
            "");
  EXPECT_EQ(standing.accounts(), two.accounts());
  EXPECT_EQ(standing.stock(), two.stock());
  EXPECT_EQ(standing.company.check(), "");
}

// Two deliveries on one day. Whichever of them a clerk voids by hand, its cases don't stay in stock.
TEST(conversion, of_a_standing_order_takes_apart_what_was_built_for_a_void_invoice) {
  const std::string standing =
                        "go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN\nclick Details\ngo CY\nenter WEEKLY",
                    again = "open KO\ngo KO\nenter 2001\nexpect @ = Select:\npress F12\n" +
                            nursery_books::makes_invoice + "Is this another delivery\nanswer A\nmessage ";
  nursery_books two;
  ASSERT_EQ(two.convert(standing), "");
  ASSERT_EQ(two.company.play(again + "has become invoice 1002\n"), "");
  for (const std::string voided : {"1001", "1002"}) {
    nursery_books three;
    ASSERT_EQ(three.convert(standing), "");
    ASSERT_EQ(three.company.play(again + "has become invoice 1002\nclose\nopen NV\ngo NV\nenter " + voided +
                                 "\npress F8\nmessage Void or delete\nanswer V\nexpect @ = Add:\nclose\n" +
                                 again + "has become invoice 1003\n"),
              "");
    EXPECT_EQ(three.stock(), two.stock()) << voided;
    EXPECT_EQ(three.accounts(), two.accounts()) << voided;
  }
}

TEST(conversion, of_an_order_that_changes_a_month_later_leaves_the_sale_in_its_month) {
  nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN"), "");
  ASSERT_EQ(firm.company.play("today TODAY+40\nopen KO\ngo KO\nenter 2001\ngo QO:1\nenter 3\npress F11\n"
                              "expect @ = Select:\npress F12\n" +
                              nursery_books::makes_invoice + "has become invoice 1001"),
            "");
  EXPECT_EQ(firm.customers(), (figures{{"DESMOTEK", 252'00}}));
  for (const mlDMA posted : firm.all(T_TJ))
    EXPECT_LE(day_in(read_of(firm.db, T_TJ, posted).get(), tj::fixed::date), today());
}

TEST(conversion, of_a_smaller_order_posts_what_its_goods_cost_with_its_invoice) {
  nursery_books changed, always;
  ASSERT_EQ(changed.convert("go NM\nenter DESMOTEK | | 12 | CASE-SUN"), "");
  ASSERT_EQ(changed.convert("go KO\nenter 2001\ngo QO:1\nenter 10"), "");
  ASSERT_EQ(always.convert("go NM\nenter DESMOTEK | | 10 | CASE-SUN"), "");
  EXPECT_EQ(changed.posted_by("1001"), always.posted_by("1001"));
  EXPECT_EQ(changed.stock(), always.stock());
  EXPECT_EQ(changed.accounts(), always.accounts());
}

// The second order's cases were made in part of bouquets that had cost less than those which the first one
// had taken by mistake.
TEST(conversion, of_a_changed_order_leaves_its_bouquets_to_a_later_one) {
  const std::string first = "go NM\nenter DESMOTEK | | 2 | ",
                    later = "go NM\nenter DESMOTEK | | 2.5 | CASE-SUN", is_1002 = "has become invoice 1002";
  nursery_books changed, always;
  ASSERT_EQ(changed.convert(first + "CASE-SUN"), "");
  ASSERT_EQ(changed.convert(later, is_1002), "");
  ASSERT_EQ(changed.convert("go KO\nenter 2001\ngo IN:1\nenter ROSE-RED"), "");
  ASSERT_EQ(always.convert(first + "ROSE-RED"), "");
  ASSERT_EQ(always.convert(later, is_1002), "");
  EXPECT_EQ(changed.posted_by("1002"), always.posted_by("1002"));
  EXPECT_EQ(changed.accounts(), always.accounts());
  EXPECT_EQ(changed.company.check(), "");
}

TEST(conversion, shows_what_has_become_of_the_order_and_its_invoice) {
  const nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN\nexpect ND = 2",
                         "has become invoice 1001\nexpect ND = 0"),
            "");
  EXPECT_EQ(firm.company.play("open KO\ngo KO\nenter 2001\ngo QO:1\nenter 3\npress F10\nexpect NM empty\n"
                              "open NV\ngo NV\nenter 1001\nexpect QS = 2\npress Ctrl+F12\n" +
                              nursery_books::makes_invoice + "has become invoice 1001\nexpect QS = 3"),
            "");
}

TEST(conversion, builds_as_much_of_a_case_as_it_bills) {
  nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 2.5 | CASE-SUN"), "");
  EXPECT_EQ(firm.customers(), (figures{{"DESMOTEK", 210'00}}));
  const figures stock = firm.stock();
  EXPECT_EQ(stock.count("CASE-SUN") + stock.count("SUNRISE"), 0u);
  EXPECT_EQ(stock.at("BOX-H"), -2'5000);
}

TEST(conversion, leaves_an_invoice_that_a_clerk_has_corrected_as_it_is) {
  nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN"), "");
  ASSERT_EQ(firm.company.play("open NV\ngo NV\nenter 1001\ngo UP:1\npress Home Shift+End\nenter 80.00\n"
                              "press F10\nexpect NM empty"),
            "");
  EXPECT_EQ(firm.convert("pass has been corrected | N\ngo KO\nenter 2001"), "");
  EXPECT_EQ(firm.customers(), (figures{{"DESMOTEK", 160'00}}));
  EXPECT_EQ(firm.convert("pass has been corrected | Y\ngo KO\nenter 2001"), "");
  EXPECT_EQ(firm.customers(), (figures{{"DESMOTEK", 168'00}}));
}

TEST(conversion, of_a_cancelled_order_leaves_nothing_in_the_books) {
  nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN"), "");
  EXPECT_EQ(firm.convert("go KO\nenter 2001\ngo QO:1\nenter 0", "invoice 1001 is void now\nanswer"), "");
  EXPECT_EQ(firm.stock(), figures());
  EXPECT_EQ(firm.accounts(), figures());
  EXPECT_EQ(firm.customers(), figures());
}

// The order changes when the day of its first invoice lies in a closed period.
TEST(conversion, of_an_order_from_another_period_is_up_to_the_clerk) {
  nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN"), "");
  ASSERT_TRUE(set_period(firm.db, static_cast<std::uint16_t>(today() + 1), 0));
  const figures stock = firm.stock();
  EXPECT_EQ(firm.convert("go KO\nenter 2001\ngo QO:1\nenter 3",
                         "outside current period - delete anyway\nanswer N\nmessage 1001 stays as it was"),
            "");
  EXPECT_EQ(firm.stock(), stock);
  EXPECT_EQ(firm.convert("pass outside current period | Y\ngo KO\nenter 2001"), "");
  EXPECT_EQ(firm.customers(), (figures{{"DESMOTEK", 252'00}}));
}

TEST(conversion, of_a_changed_order_keeps_the_scans_of_boxes_that_hold_the_same) {
  nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 1 | CASE-SUN | 1 | CASE-ROM"), "");
  record_ptr invoice(rcredl(firm.db, get::find_exact(T_INVOICE, nv::index::number, "1001")));
  occ_put_text(invoice.get(), nv::text::boxes, 0,
               "1\xFF"
               "2");
  occ_put_text(invoice.get(), nv::text::packed, 0, ".\xFF.");
  occ_put_text(invoice.get(), nv::text::packer, 0, "P11\xFFP12");
  ASSERT_TRUE(rcwrtd(firm.db, invoice));
  ASSERT_EQ(firm.convert("go KO\nenter 2001\ngo IN:2\nenter CASE-SUN"), "");
  const record_ptr anew = firm.read(T_INVOICE, "1001");
  EXPECT_STREQ(occ_text(anew.get(), nv::text::packer, 0), "P11");
  EXPECT_STREQ(occ_text(anew.get(), nv::text::packed, 0), ".");
}

// The order is corrected after its boxes were labelled and packed: the second one has to be packed anew.
TEST(labels, of_a_changed_order_keep_the_scans_of_boxes_that_hold_the_same) {
  nursery_books firm;
  const std::string prints =
      "open PRT202\ngo TEXT:1\nenter [ITEM]\ngo KIND\ntype O\ngo NUMBER\nenter 2001\n"
      "press F3\nwait 500\npress F9\n";
  ASSERT_TRUE(put_setting(firm.db, "PDF FOLDER", firm.company.folder.c_str()));
  ASSERT_EQ(firm.company.play("open KO\nenter DESMOTEK | PO-5 | 1 | CASE-SUN | 1 | CASE-ROM | 1 | CASE-SUN\n"
                              "press F10\nexpect NM empty\nclose\n" +
                              prints),
            "");
  record_ptr order(rcredl(firm.db, get::find_exact(T_ORDER, ko::index::number, "2001")));
  occ_put_text(order.get(), ko::text::boxes_2, 0, ".\xFF.\xFF.");
  ASSERT_TRUE(rcwrtd(firm.db, order));
  ASSERT_EQ(firm.company.play("open KO\ngo KO\nenter 2001\ngo IN:2\nenter CASE-SUN\npress F10\n"
                              "expect NM empty\nclose\n" +
                              prints),
            "");
  EXPECT_STREQ(occ_text(firm.read(T_ORDER, "2001").get(), ko::text::boxes_2, 0), ".\xFF\xFF.");
}

TEST(conversion, tells_when_there_is_less_than_was_ordered) {
  nursery_books firm;
  ASSERT_TRUE(put_setting(firm.db, "STOP NEGATIVE INVENTORY", "Y"));
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN"), "");
  const figures stock = firm.stock();
  EXPECT_EQ(firm.convert("go KO\nenter 2001"), "") << "what its own invoice has taken is there";
  EXPECT_EQ(firm.stock(), stock);
  EXPECT_EQ(firm.convert("pass exceeds credit | Y\ngo KO\nenter 2001\ngo QO:2\nenter 90000 | ROSE-YEL",
                         "ships less than was ordered"),
            "");
  EXPECT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-6 | 130 | TULIP", "The lots of TULIP have 10 less"), "");
}

// He owes as much as he may. Whether he gets the changed invoice is up to the clerk, as on its own screen;
// the one that stands is only gone when he does.
TEST(conversion, asks_what_an_invoice_depends_on) {
  nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter FARMSTND | PO-5 | 10 | CASE-SUN"), "");
  record_ptr terms(rcredl(firm.db, occ_value(firm.read(T_NAME, "FARMSTND").get(), name::value::customer, 1)));
  occ_put_text(terms.get(), ar::text::credit_limit, 0, "50000");
  ASSERT_TRUE(rcwrtd(firm.db, terms));
  const figures accounts = firm.accounts(), stock = firm.stock();
  EXPECT_EQ(firm.convert("go KO\nenter 2001", "file anyway\nanswer N\nmessage 1001 stays as it was"), "");
  EXPECT_EQ(firm.customers(), (figures{{"FARMSTND", 920'00}}));
  EXPECT_EQ(firm.convert("pass file anyway | Y\ngo KO\nenter 2001"), "");
  EXPECT_EQ(firm.accounts(), accounts);
  EXPECT_EQ(firm.stock(), stock);
  EXPECT_EQ(firm.customers(), (figures{{"FARMSTND", 920'00}}));
}

TEST(conversion, builds_nothing_when_its_invoice_is_refused) {
  nursery_books firm;
  ASSERT_EQ(firm.company.play("open KO\nenter FARMSTND | PO-5 | 10 | CASE-SUN\npress F10\nexpect NM empty"),
            "");
  record_ptr terms(rcredl(firm.db, occ_value(firm.read(T_NAME, "FARMSTND").get(), name::value::customer, 1)));
  occ_put_text(terms.get(), ar::text::credit_limit, 0, "50000");
  ASSERT_TRUE(rcwrtd(firm.db, terms));
  EXPECT_EQ(firm.convert("go KO\nenter 2001", "file anyway\nanswer N\nmessage has not been filed"), "");
  EXPECT_EQ(firm.stock(), figures());
  EXPECT_EQ(firm.convert("pass file anyway | Y\ngo KO\nenter 2001"), "");
  EXPECT_EQ(firm.customers(), (figures{{"FARMSTND", 920'00}}));
}

TEST(conversion, of_a_changed_order_keeps_what_was_credited) {
  nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN"), "");
  ASSERT_EQ(
      firm.company.play("open ARMEMO\ngo NM\nenter DESMOTEK\ngo IN:1\nenter ROSE-RED | 8\nclick Details\n"
                        "go TO\nenter 1001\npress F10\nexpect NM empty"),
      "");
  EXPECT_EQ(firm.convert("go KO\nenter 2001\ngo QO:1\nenter 3"), "");
  EXPECT_EQ(firm.customers(), (figures{{"DESMOTEK", 3 * 84'00 - 74'00}}));
  EXPECT_EQ(firm.invoice_figure("1001", nv::fixed::paid), 74'00);
  EXPECT_EQ(firm.company.play("open ARMEMO\ngo NV\nenter 1002\nclick Details\nexpect TO = 1001"), "");
  EXPECT_EQ(firm.convert("go KO\nenter 2001\ngo QO:1\nenter 0", "void its credit memo first"), "");
}

// What another nursery ships stands on the order for information, mostly without a quantity.
TEST(conversion, bills_what_is_grown_here_wherever_that_stands_on_the_order) {
  nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 0 | CARN-RED | 2 | CASE-SUN | 3 | CARN-WHT\n"
                         "click Nurseries\ngo NU:1\nenter FASTLANE\ngo NU:3\nenter FASTLANE\nclick Order"),
            "");
  EXPECT_EQ(firm.customers(), (figures{{"DESMOTEK", 168'00}}));
  EXPECT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-6 | 0 | CARN-RED\nclick Nurseries\ngo NU:1\n"
                         "enter FASTLANE\nclick Order",
                         "nothing of ours to invoice on order 2002"),
            "");
}

// The farm stand hadn't ordered these roses.
TEST(conversion, of_an_order_that_has_the_right_customer_now_makes_its_invoice_anew) {
  const nursery_books firm;
  ASSERT_EQ(firm.convert("go NM\nenter FARMSTND\ngo QO:1\nenter 6 | ROSE-RED"), "");
  EXPECT_EQ(firm.convert("pass new customer, too | Y\npress F2\ngo NM\nenter DESMOTEK"), "");
  EXPECT_EQ(firm.customers(), (figures{{"DESMOTEK", 55'50}}));
}

TEST(conversion, of_cut_flowers_alone_misses_no_item_labels) {
  EXPECT_EQ(
      sample_company("nursery").play("open KO\nenter DESMOTEK | PO-5 | 3 | ROSE-RED\npress F11\npress F12\n"
                                     "expect screen QXF_POPUP_2\npress F10\nmessage has become invoice 1001"),
      "");
}

// One customer gets them on the same invoice. Their boxes have the labels of whoever packs them.
TEST(conversion, labels_no_boxes_of_other_nurseries) {
  nursery_books firm;
  const std::string papers = firm.company.folder / "papers";
  std::filesystem::create_directory(papers);
  ASSERT_TRUE(put_setting(firm.db, "PDF FOLDER", papers.c_str()));
  ASSERT_EQ(firm.company.play("open AR\nenter FARMSTND\ngo NAME\npress Home Shift+End\nenter Breskan Stores\n"
                              "press F10\nexpect CODE empty"),
            "");
  ASSERT_EQ(firm.convert("go NM\nenter FARMSTND | PO-5 | 2 | CASE-SUN | 3 | CASE-ROM\n"
                         "go ST\nenter FARMSTND\nclick Nurseries\ngo NU:2\nenter FASTLANE\nclick Order"),
            "");
  ASSERT_EQ(firm.company.play("open PRT202\ngo TEXT:1\nenter [ITEM] [BOX]/[BOXES]\ngo KIND\ntype I\ngo "
                              "NUMBER\nenter 1001\npress F3\nwait 500\npress F9\n"),
            "");
  const std::vector<std::string> files = files_in(papers);
  ASSERT_EQ(files.size(), 1u);
  EXPECT_EQ(squeezed(text_of_pdf(papers + "/" + files[0])), "CASE-SUN 1/2|#CASE-SUN 2/2|#");
}

TEST(shipments, are_confirmed_though_one_of_the_orders_has_been_deleted_meanwhile) {
  const nursery_books firm;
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
  EXPECT_EQ(
      firm.company.play("open KO\ngo NM\nenter FARMSTND | PO-5 | 2 | CASE-SUN\npress F10\n"
                        "expect NM empty\nclose\nopen SHIPCON\ngo T1:1\nenter 12/28 | 2\npress F10\n"
                        "message Order 2001 isn't ticked\nanswer\nexpect at X:1\npress Space\npress F10\n"
                        "expect menu\nopen SHIPCON\nexpect KO:1 empty"),
      "");
}

TEST(conversion, is_done_by_one_station_at_a_time) {
  const nursery_books firm;
  ASSERT_EQ(firm.company.play("open KO\ngo NM\nenter DESMOTEK | PO-5 | 2 | CASE-SUN\npress F10"), "");
  const station_turn other(firm.company.folder.string() + "/", "order 2001", 0);
  EXPECT_EQ(firm.company.play("open KO\ngo KO\nenter 2001\nexpect @ = Select:\npress F12\n"
                              "message Another station is converting this order"),
            "");
}

// Assorted roses leave the stock as those that there are, and tulips by their lots. The boxes keep the labels
// that the order has given them: one for each of its lines.
TEST(conversion, takes_assorted_flowers_from_stock_and_labels_them_as_they_were_ordered) {
  nursery_books firm;
  const std::string papers = firm.company.folder / "papers";
  std::filesystem::create_directory(papers);
  ASSERT_TRUE(put_setting(firm.db, "PDF FOLDER", papers.c_str()));
  ASSERT_EQ(firm.company.play("open INVENTORYAUX\nenter EMPTY | An empty shelf | P\ngo ITEM:1\nenter TULIP\n"
                              "press F10\nexpect CODE empty"),
            "");
  ASSERT_EQ(firm.convert("go NM\nenter DESMOTEK | PO-5 | 30 | ROSES | 5 | ROSE-RED | 20 | TULIP"), "");
  EXPECT_EQ(firm.company.play("open NV\ngo NV\nenter 1001\nexpect IN:5 = TULIP.T0601"), "");
  EXPECT_EQ(firm.stock(), (figures{{"ROSE-PNK", -7'0000},
                                   {"ROSE-RED", -14'0000 - 5'0000},
                                   {"ROSE-YEL", -9'0000},
                                   {"ROSES", 1595'0000},  // there were of all roses
                                   {"TULIP", -20'0000}}));
  ASSERT_EQ(firm.company.play("open PRT202\ngo TEXT:1\nenter [ITEM] [BOX]/[BOXES]\ngo KIND\ntype I\ngo "
                              "NUMBER\nenter 1001\npress F3\nwait 500\npress F9\n"),
            "");
  const std::vector<std::string> files = files_in(papers);
  ASSERT_EQ(files.size(), 1u);
  EXPECT_EQ(squeezed(text_of_pdf(papers + "/" + files[0])), "ROSES 1/3|#ROSE-RED 2/3|#TULIP 3/3|#");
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
  ASSERT_EQ(text_in(printers.get(), printer_definitions::text::description, 2), "BILL OF LADING");
  occ_put_text2(printers.get(), printer_definitions::text::system_name, 2, "office");
  ASSERT_TRUE(rcwrtd(db, printers));
  nursery.close();
  flower_trade::set_station(nursery, "NUR-1");
  ASSERT_EQ(nursery.play("wait 2000"), "");  // the labels' formats arrive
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
  ASSERT_TRUE(put_setting(company_slot, "PRINT TO SCREEN", "Y") &&
              put_setting(company_slot, "QUORVALD CLIENT", "QXF") &&
              put_setting(company_slot, "INI KO NV POPUP", "236"));
  firms.nursery.close();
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
