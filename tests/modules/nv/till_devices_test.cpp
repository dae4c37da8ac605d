// The till with cards, printers and drawers that fail.
#include <regex>
#include "bookkit/bookkit.h"
#include "seriesdefs/seriesdefs.h"
#include "shop.h"
#include "tables/ee.h"
#include "tables/nv.h"
#include "tests/fixtures/pole_display.h"

namespace {

// The second was taken for one that was paid in cash.
TEST(till, takes_what_the_office_corrects_of_a_card_sale_by_card) {
  shop s;
  // F10 files the sale, and the empty NM shows that the till has begun a new one.
  const std::string filed = "press F10\nexpect NM empty\n";
  // Both sales begin with one hose and are raised to two, the first in the office and the second
  // at the till, after the office has changed its TR to CC. BY:1 then reads 2, so the last
  // correction has to follow the card and not the cash that was taken at first.
  ASSERT_EQ(s.play("open POS\nenter HOSE\ngo BY:1\nenter 3\n" + filed + "enter HOSE\n" + filed +
                   "press F9\nopen NV\ngo NV\nenter 1001\ngo QO:1\nenter 2\nexpect WG empty\n" + filed +
                   "go NV\nenter 1002\ngo TR\nenter CC\nmessage supervisor password\nanswer boss\n" + filed +
                   "press F9\nopen POS\ngo NV\nenter 1002\nexpect BY:1 = 2\ngo QS:1\nenter 2\n" + filed),
            "");
  // Whatever the second sale had put into the drawer must have left it again when the terms
  // changed.
  EXPECT_EQ(s.posted()[drawer], 0);
  // Two sales of two hoses, each hose 40.00 and 7 percent tax. Amounts are whole cents, and the
  // digit separator only marks off the dollars.
  EXPECT_EQ(s.posted()[cards], 4 * 42'80);
  EXPECT_EQ(s.play("open NV\ngo TR\ntype CC\npress F4 F3\nexpect NV = 1002"), "");
}

// Two rakes by card, one back for cash, which the office takes back a day later. The card then pays a third.
TEST(till, leaves_what_was_paid_in_cash_on_its_day_when_a_card_is_charged_more) {
  shop s;
  // The card pays 42.80 on 12/30 and the drawer gives 21.40 back. On 12/31 the office restores the
  // second rake, which puts 21.40 into the drawer again. On 01/05 Shift+F11 charges the card for
  // the third rake alone.
  ASSERT_EQ(
      s.play("today 12302026\nopen POS\ngo QS:1\nenter 2\ngo IN:1\nenter RAKE\npress F7\nexpect NM empty\n"
             "go NV\nenter 1001\ngo QS:1\nenter 1\npress F10\nexpect NM empty\nclose\n"
             "today 12312026\nopen NV\ngo NV\nenter 1001\ngo QO:1\nenter 2\npress F10\nexpect NM empty\n"
             "close\ntoday 01052027\nopen POS\ngo NV\nenter 1001\ngo QS:1\nenter 3\npress Shift+F11\n"
             "expect NM empty"),
      "");
  // A date given to posted() counts that day and what follows. The cash of 12/30 is outside, and
  // the 21.40 of 12/31 must not move to the day of the later card charge.
  EXPECT_EQ(s.posted("12312026")[drawer], 21'40);
  EXPECT_EQ(s.posted("12312026")[cards], 21'40);
  EXPECT_EQ(s.posted()[cards], 64'20);
}

// The hose is 42.80: 10.00 are paid in cash and F7 charges the other 32.80 in December. Handing
// the goods over in January settles the layaway without any new money, so neither account may move
// then.
TEST(till, leaves_what_a_card_has_paid_for_a_layaway_on_its_day) {
  shop s;
  ASSERT_EQ(s.play("today 12282026\nopen POS\ngo NM\nenter BAKER\nenter HOSE\ngo TEN:1\nenter 10.00\n"
                   "go BY:1\nenter LAYAWAY\npress F7\nexpect NM empty\ntoday 01052027\ngo NV\nenter 1001\n"
                   "press F10\nmessage take them now\nanswer Y\nexpect NM empty"),
            "");
  EXPECT_EQ(s.posted()[cards], 32'80);
  // A repost that took the payments back and entered them anew under the January date would show
  // up here, although the totals still agreed.
  for (const char* account : {drawer, cards}) EXPECT_EQ(s.posted("01042027")[account], 0);
}

// The void happens in January, so it must post the reverse of each payment on that day: 10.00 out
// of the drawer and 32.80 off the cards. The entries of December stay as they are.
TEST(till, gives_back_by_card_what_the_terminal_voids_on_a_later_day) {
  shop s;
  ASSERT_EQ(s.play("today 12282026\nopen POS\nenter HOSE\ngo TEN:1\nenter 10.00\npress F7\nexpect NM empty\n"
                   "today 01052027\ngo NV\nenter 1001\npress Shift+F8\nexpect NM empty"),
            "");
  EXPECT_EQ(s.posted("01042027")[drawer], -10'00);
  EXPECT_EQ(s.posted("01042027")[cards], -32'80);
  EXPECT_EQ(s.check(), "");
}

// Charged in December, paid on 01/05, and voided on 01/06.
TEST(till, leaves_the_day_on_which_a_card_has_paid_when_the_terminal_voids_that) {
  shop s;
  // After each step the till has to be empty again before the same invoice is fetched.
  const std::string again = "expect NM empty\ngo NV\nenter 1001\n";
  ASSERT_EQ(s.play("today 12282026\nopen POS\ngo NM\nenter BAKER\nenter HOSE\npress F12 F10\n" + again +
                   "today 01052027\npress F7\n" + again + "today 01062027\npress Shift+F8\nexpect NM empty"),
            "");
  // The payment of 01/05 and its void on 01/06 cancel out, both over all days and from 01/05 on.
  // From 01/06 on the void stands alone with -42.80, which proves that the payment kept its own
  // day.
  EXPECT_EQ(s.posted()[cards], 0);
  EXPECT_EQ(s.posted("01052027")[cards], 0);
  EXPECT_EQ(s.posted("01062027")[cards], -42'80);
  // The sale never touched cash, so the drawer must show nothing from whichever day one counts.
  for (const char* since : {"", "01052027", "01062027"}) EXPECT_EQ(s.posted(since)[drawer], 0) << since;
}

// Half of it was paid in cash, and half by card. One of two hoses comes back.
TEST(till, gives_cash_back_out_of_the_drawer_though_a_card_has_paid_the_rest) {
  shop s;
  // Two hoses are 85.60: 42.80 are tendered in cash, and F7 takes the rest by card. The return is
  // filed with F10, as a cash sale is, so its 42.80 come out of the drawer and the card payment
  // stays whole.
  ASSERT_EQ(s.play("today 12282026\nopen POS\ngo QS:1\nenter 2 | HOSE\ngo TEN:1\nenter 42.80\npress F7\n"
                   "expect NM empty\ntoday 01052027\ngo NV\nenter 1001\ngo QS:1\nenter 1\npress F10\n"
                   "expect NM empty"),
            "");
  EXPECT_EQ(s.posted("01042027")[drawer], -42'80);
  EXPECT_EQ(s.posted("01042027")[cards], 0);
}

TEST(till, reserves_adjusts_and_voids_on_cards_and_gives_cash_back) {
  shop s;
  ASSERT_EQ(s.play(R"(open POS
enter FEED
press Shift+F12
message This merchandise is not yet paid for
answer
press F2
expect GT = 0.00
expect TR = CC;PRE-AUTH
press F7
expect NV = 1002
press F2
expect DS:3 = Paid $16.00 TEST
press F7
message Invoice is paid
answer
go IN:4
enter FEED
expect TEN:3 = 16.00
press Shift+F11
expect NV = 1002
enter FEED
click Cards
go CB
enter 20
press Shift+F5
message Cash Back Due
answer
expect at IN
enter RAKE
press F7
expect NV = 1004
go NV
enter 1003
expect AN:1 = ACCEPT
press Shift+F8
expect NV = 1004
press F9
open NV
enter KRAMER
go IN:1
enter FEED
message Redo as CASH sale
answer
press Ctrl+F5
expect NV = 1005)"),
            "");
  auto posted = s.posted();
  // 32.00 for 1001 after its adjustment, 16.00 and the 20.00 cash back for 1002, and 16.00 for
  // 1004. The voided rake adds nothing.
  EXPECT_EQ(posted[cards], 3200 + 3600 + 1600);
  // The cash back is all that left the drawer, and nothing was put in.
  EXPECT_EQ(posted[drawer], -2000);
  // The void has to return the rake to stock as well as its 21.40 to the card.
  EXPECT_EQ(s.stock("RAKE"), 100);
  // The terminal is told the new total of an adjustment, 32.00 and not the 16.00 that were added.
  // A debit purchase is logged without its cash back.
  for (const char* line : {"FORCE 16.00", "ADJUSTMENT 32.00", "DEBITPURCHASE 16.00", "VOID 21.40"})
    EXPECT_NE(s.log().find(line), std::string::npos) << line;
  EXPECT_EQ(s.check(), "");
}

// Of a sale whose card is only pre-authorized, the whole amount is taken off until it is paid. What the clerk
// himself has taken off goes along, whatever he calls it.
TEST(till, copies_a_sale_without_what_was_done_with_its_card) {
  shop s;
  // Two rakes less the clerk's 5.00 are 35.00, and with tax 37.45. A copy must drop the Paid line
  // in DS:3 and show the full amount and Baker's NET 30 again, while the clerk's own line stays
  // although it is called a refund. On 1003 the account pays 7.45 first, so the card is charged
  // 30.00, and the copy of that one keeps NET 10.
  EXPECT_EQ(
      s.play("pass not yet paid for\npass Copy | Y\nopen NV\nenter BAKER\ngo QO:1\nenter 2 | RAKE\n"
             "go DS:2\nenter Refund $5 a month\ngo AM:2\nenter -5\n"
             "press Shift+F12\nexpect NV = 1002\npress F2\nexpect GT = 0.00\npress Alt+F10\n"
             "expect @ = Add:\nexpect GT = 37.45\nexpect DS:3 empty\nexpect TR = NET 30\npress "
             "Ctrl+F5\nexpect NV = 1003\n"
             "press F2\nexpect DS:3 = Paid $37.45 TEST\npress Alt+F10\nexpect @ = Add:\nexpect DS:3 empty\n"
             "expect TR = NET 30\nexpect CA empty\n"
             // Terms that were agreed on before a card has paid the rest stay.
             "go TR\nenter NET 10\npress F10\nexpect NV = 1004\npress F9\nopen CR\nenter BAKER\n"
             "go NV:1\nenter 1003\ngo AM:1\nenter 7.45\npress F10\nexpect NM empty\npress F9\n"
             "open NV\npress F2\nexpect NV = 1003\npress Ctrl+F5\nexpect NV = 1004\npress F2\n"
             "expect DS:3 = Paid $30.00 TEST\npress Alt+F10\nexpect @ = Add:\nexpect TR = NET 10\n"
             "expect CA empty"),
      "");
}

// SCHOOL is turned down for want of a purchase order, and BAKER is charged before filing fails.
// The charge then has to be taken back, and the sale must stay on the screen without its approval,
// so that the clerk can try again or abandon it.
TEST(till, leaves_no_card_charged_for_an_invoice_that_is_not_filed) {
  shop s;
  const int db = s.open();  // the account of cards is gone: filing fails late
  ASSERT_TRUE(rcdel(db, rcredl(db, get::find_exact(T_GL, 1, cards))));
  s.close();
  ASSERT_EQ(s.play(R"(open POS
go NM
enter SCHOOL | RAKE
press F7
message Customer requires purchase order
answer
go NM
enter BAKER
press F7
message no longer on file
answer
message has not been filed
answer
message The card transaction has been taken back
answer
expect AN:1 empty
expect DS:2 empty
press F9
message Abandon your changes
answer Y)"),
            "");
  std::string asked;
  const std::string log = s.log();
  // Matches accepted requests only and captures the kind with its amount, which gives one entry
  // for each time that the terminal agreed to something.
  const std::regex line(R"(Card (\w+ \S+),.*ACCEPT)");
  for (std::sregex_iterator at(log.begin(), log.end(), line), end; at != end; ++at)
    asked += at->format("$1|");
  // The order matters: one purchase, then its void. An entry more would mean that the card was
  // also asked for SCHOOL, whose sale should be refused before the terminal is used.
  EXPECT_EQ(asked, "PURCHASE 21.40|VOID 21.40|");
  EXPECT_EQ(s.posted()[cards], 0);
  EXPECT_EQ(s.check(), "");
}

// WG leaves 6.00 of the 16.00 open, so the first F7 charges a card 10.00 and the second F7 the
// 6.00. Shift+F8 can't tell which of the two payments is meant and must refuse.
TEST(till, voids_no_sale_that_two_cards_have_paid) {
  EXPECT_EQ(shop().play(R"(open POS
go NM
enter BAKER | FEED
go WG
enter 6
go BY:1
enter 2
press F7 F2
expect WG = 6.00
press F7 F2 Shift+F8
message several card payments
answer)"),
            "");
}

// One hose was paid by card, and the office turns the quantity into -1. Adjusting the charge to
// -42.80 is not possible, so Shift+F11 must stop with a message.
TEST(till, adjusts_no_card_payment_to_less_than_nothing) {
  EXPECT_EQ(shop().play(R"(open POS
enter HOSE
go NM
enter BAKER
press F7
expect IN:1 empty
open NV
press F2
go QO:1
enter -1
press Shift+F11
message Invoice total must be greater than zero
answer)"),
            "");
}

using till_with_devices = print_service;

TEST_F(till_with_devices, opens_a_drawer_on_a_port_and_tells_once_when_its_printer_has_gone) {
  const pole_display port;
  // The port is held open here until the bytes have been read, so it isn't closed for good between
  // two jobs. O_NOCTTY keeps it from becoming the controlling terminal of the tests.
  const int kept_open = open(port.port.c_str(), O_RDWR | O_NOCTTY);
  if (!add_serial_printer("till", port.port)) GTEST_SKIP() << "the print service knows no serial ports";
  shop s;
  s.set_devices("PP=till,OD=ESC|112|0|25|250,PD=/dev/no-such-port");
  // Two sales were filed, as NV stands at 1003; F4 files none.
  ASSERT_EQ(s.play("open POS\nenter FEED\npress F7\nenter FEED\npress F10 F4\nexpect NV = 1003"), "");
  // The same five codes as in OD: 27, 112, 0, 25 and 250. The length has to be given, as the
  // string would otherwise end at its zero byte.
  const std::string kick("\x1Bp\0\x19\xFA", 5);
  EXPECT_EQ(port.until(kick + kick), kick + kick);
  close(kept_open);

  // With the printer removed, the first sale brings the message and the second must file without
  // one.
  ASSERT_TRUE(administer("-x till"));
  EXPECT_EQ(s.play(R"(open POS
enter FEED
press F10
message the printer till can't be reached
answer
enter FEED
press F10
expect NV = 1005)"),
            "");
}

TEST_F(till_with_devices, sells_on_while_the_print_service_hangs) {
  shop s("PIM=8");
  s.set_devices("IS=S,PP=office,OD=7");
  // A stopped process is still there but answers nothing, so the till has to give up waiting by
  // itself.
  ASSERT_EQ(kill(service, SIGSTOP), 0);
  // This must not be an ASSERT: that would leave the test at once, and the service would stay
  // stopped. Both messages come with the first sale, and the second one goes through without them.
  EXPECT_EQ(s.play("open POS\nenter FEED\npress F10\nmessage There are no receipts just now\nanswer\n"
                   "message the printer office can't be reached\nanswer\n"
                   "enter FEED\npress F10\nexpect NV = 1003"),
            "");
  kill(service, SIGCONT);
}

TEST_F(till_with_devices, files_the_sale_whose_receipt_has_no_printer) {
  shop s("PIM=8");
  s.set_devices("IS=S,PP=office");
  setenv("HOME", s.folder.c_str(), 1);  // it becomes a file instead
  ASSERT_TRUE(administer("-x office"));
  EXPECT_EQ(s.play("open POS\nenter FEED\npress F10\nmessage office\nanswer\nexpect NV = 1002\nenter RAKE"),
            "");
  // The 16.00 are posted although no printer took the receipt.
  EXPECT_EQ(s.posted()[drawer], 1600);
}

TEST_F(till_with_devices, shows_prints_and_opens_the_drawer_but_keeps_no_card_number) {
  const pole_display pole;
  shop s("PIM=8");
  s.set_devices("IS=S,PP=office,OD=27|112|0,PD=" + pole.port + ",PD1=12,PD7=20,PDI=Welcome");
  ASSERT_EQ(s.play(R"(open POS
enter ^420000000747
click Cards
go CCN
enter 4111111111111111 | 1249 | Jo Doe
press F7
expect NV = 1002
enter FEED
enter %B5555555555554444^DOE/JO^4912101?;5555555555554444=4912101?
expect IN:2 empty
press F7
expect NV = 1003
enter FEED
click Cards
go CCN
enter 378282246310005
press F5 F10
expect NV = 1004
press F2
go QS:1
enter 2
click Cards
go CCN
type 6011111111111117
press F10
expect NV = 1004)"),
            "");
  // Rows of 20 characters: the rake's name is filled up to 20, and its price, the tax and the
  // total are set to the right of theirs. The form feed before a text is the 12 of PD1.
  const std::string shown = pole.until("Total $21.40");
  for (const char* text :
       {"\fWelcome  ", "\fSteel garden rake             1 @ $20.00", "Sales Tax $1.40        Total $21.40"})
    EXPECT_NE(shown.find(text), std::string::npos) << text << " in " << shown;

  std::string left;
  int kicks = 0;
  for (int job = 0; job < 6; ++job) {  // four receipts, two of them for cash
    const std::string bytes = printed();
    // A job that opens the drawer consists of just these three bytes. The length is given because
    // the last one is zero.
    kicks += bytes == std::string("\x1Bp\0", 3);
    // The stream is a temporary, so the file is written and closed before text_of_pdf reads it.
    // Each job replaces the one before.
    std::ofstream(folder.file("job.pdf"), std::ios::binary) << bytes;
    left += bytes.starts_with("%PDF") ? text_of_pdf(folder.file("job.pdf")) : bytes;
  }
  EXPECT_EQ(kicks, 2);
  for (const char* text : {"Steel garden rake", "*1111", "*4444"})
    EXPECT_NE(left.find(text), std::string::npos) << text;

  // Everything that the shop and the print service left on disk is added. The scripts are passed
  // over, since they hold the numbers that they type.
  for (const std::filesystem::path& place : {s.folder, std::filesystem::path(folder.file("spool"))})
    for (const auto& file : std::filesystem::recursive_directory_iterator(place))
      if (file.is_regular_file() && file.path().extension() != ".script") left += contents(file.path());
  s.each(ee::table, [&](record_buffer* entry) {  // the change log keeps its copies in another alphabet
    // Both versions of each change are read, as a number could have been in either one; a version
    // that isn't there gives null and is skipped.
    for (const int version : {0, 1})
      if (const record_ptr r{read_change(s.open(), head_of(entry)->address, version)})
        left.append(reinterpret_cast<const char*>(r->record), head_of(r.get())->length);
  });
  left += shown;
  // This card was typed for a sale that was filed before. Finding its last four digits shows that
  // the search does reach what was stored, without which the checks below would pass on empty
  // text.
  EXPECT_NE(left.find("*1117"), std::string::npos);
  // The last four digits may be kept, so the numbers are searched for without them.
  for (const char* secret :
       {"411111111111", "555555555555", "37828224631", "601111111111", "DOE/JO^", "4912101"})
    EXPECT_EQ(left.find(secret), std::string::npos) << secret;
  s.each(nv::table, [](record_buffer* r) {
    // Long numbers may have any four digits.
    for (const int numbers : {nv::text::taken, nv::text::arrived}) occ_put_text(r, numbers, 0, "");
    // Four digits can turn up by chance in any file, so 1249 is looked for in the invoices alone.
    EXPECT_FALSE(record_holds_text(r, "1249"));
  });
}

}
