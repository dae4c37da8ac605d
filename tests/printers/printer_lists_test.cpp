// Printers as users pick them: from the lists of the program's screens, on a print service with several.
#include <thread>
#include "tests/fixtures/print_service.h"
#include "tests/fixtures/session.h"

namespace {

// Each test gets a fresh print service and a fresh sample company. The base fixture brings the
// queue "office", and this one adds two more, so that a list has something to choose from.
struct lists_of_printers : print_service {
  sample_company company;

  // The base's SetUp can skip the test, but a skip returns only from that function. Without the
  // look at IsSkipped the queues would be asked of a service that isn't there, and a skipped test
  // would be reported as failed.
  void SetUp() override {
    print_service::SetUp();
    if (IsSkipped()) return;
    for (const char* name : {"cellar", long_name})
      ASSERT_TRUE(administer(std::string("-p ") + name + " -E -m raw -v socket://127.0.0.1:9"));
  }
  // At 43 characters the name is long on purpose: the scripts expect it back whole in PR and PP
  // after it was picked from a list.
  static constexpr char long_name[] = "professional_laser_printer_of_the_warehouse";
};

// The whole visit is one script, and play gives back an empty string when it went as written. The
// picks count from the top of the sorted list: Enter alone takes cellar, Down Enter takes office.
// Esc must leave the field as it was, so PR is still cellar after F5 Down Esc. The steps build on
// each other: the definition "Papers, white" saved for office is the one that PRT115 offers later
// as "Papers, white, office".
TEST_F(lists_of_printers, give_definitions_tills_and_reports_their_printer) {
  // cellar, office, PDF, professional...
  EXPECT_EQ(
      company.play(
          "open PRINTERS\npress Shift+F3 Down Enter\nexpect PR = office\n"
          "press F6\nmessage Printer Def Reset\nenter Papers, white\ngo BOTTOM\nenter 0.30\n"
          "press F5 Enter\nexpect PR = cellar\nexpect BOTTOM = 0.30\npress F5 Down Esc\nexpect PR = cellar\n"
          "press F5 Down Enter\nexpect PR = office\nexpect DE = Papers, white\n"
          "press F10\nmessage Printer Settings Were Saved\n"
          "press F6\nmessage Printer Def Reset\ntype $LASER\npress Shift+F3 Enter\nexpect PR = " +
          std::string(long_name) +
          "\npress F9\n"
          "open TILL\nclick 350,52\npress End Enter\nexpect PP = " +
          long_name + "\nclick 350,52\npress Esc\nexpect PP = " + long_name +
          "\ngo OD\nenter 7\npress F5\nmessage The cash drawer was told to open\nanswer\n"
          "press F9\nmessage Abandon your changes\nanswer Y\n"
          "open NV\nenter BAKER | | 2 | SHOVEL\npress F10\nexpect NM empty\npress F9\n"
          "open PRT115\nenter 1001\npress F5 Esc\nexpect !P empty\n"
          "press F5 Down Enter\nexpect !P = Papers, white, office\n"
          "press F2\nexpect screen PREVIEW\npress F9\nexpect screen PRT115\npress F3 F9"),
      "");
  // The script typed only BAKER, so the full name has to come from the company's data and through
  // the report to the printed pages.
  EXPECT_NE(printed_text().find("Ruth Baker"), std::string::npos);
}

// The cellar's printer has taken the office's place.
TEST_F(lists_of_printers, move_a_saved_definition_to_another_printer) {
  // Picking another printer for a saved definition moves it and doesn't copy it: after the second
  // save cellar has Papers, and office is left with an empty DE. Answering N to the question about
  // abandoning keeps the screen open with the change, so that F10 can still save it.
  EXPECT_EQ(company.play("open PRINTERS\npress F6\nmessage Printer Def Reset\nenter Papers\ngo BOTTOM\n"
                         "enter 0.30\npress F5 Down Enter\nexpect PR = office\npress F10\n"
                         "message Printer Settings Were Saved\npress F5 Enter\nexpect PR = cellar\n"
                         "expect DE = Papers\nexpect BOTTOM = 0.30\npress F9\n"
                         "message Abandon your changes\nanswer N\npress F10\n"
                         "message Printer Settings Were Saved\npress F9\nexpect menu\n"
                         "open PRINTERS\npress Shift+F3 Enter\n"
                         "expect PR = cellar\nexpect DE = Papers\npress Shift+F3 Down Enter\n"
                         "expect PR = office\nexpect DE empty"),
            "");
}

// Filing, the preview and the page files have to work without an answer from the print service.
// Only what goes to paper may fail, and it has to say so.
TEST_F(lists_of_printers, may_be_out_of_reach_while_documents_are_filed_shown_and_become_files) {
  // SIGSTOP freezes the service but leaves its socket in place. Callers meet silence and not a
  // refused connection, which is the harder case because nothing fails by itself.
  ASSERT_EQ(kill(service, SIGSTOP), 0);
  EXPECT_EQ(
      company.play("open NV\nenter BAKER | | 2 | SHOVEL\npress F10\nexpect NM empty\n"
                   "press F2 Shift+F10\nmessage Nothing was printed: the print service doesn't answer\n"
                   "answer\npress F9\n"
                   "open PRT115\nenter 1001\npress F2\nexpect screen PREVIEW\n"
                   "expect @L = The print service doesn't answer: on paper the pages may end elsewhere.\n"
                   "press F11\nmessage Enter page numbers\nanswer\nexpect @L = Report Done\npress F9"),
      "");
  // A stopped process doesn't act on SIGTERM until it is continued. The check above is an EXPECT,
  // so this line is reached even when the script fails.
  kill(service, SIGCONT);
}

// Here the service comes back while the report is waiting for it, and the job must still reach the
// printer.
TEST_F(lists_of_printers, print_again_when_the_service_is_back) {
  // The script picks no printer, so office is made the default one.
  ASSERT_TRUE(administer("-d office"));
  ASSERT_EQ(kill(service, SIGSTOP), 0);
  // This file's appearance is the sign that the report has been made and that printing is next.
  const std::filesystem::path made = company.folder / "Documents/REPORT.TXT";
  // play keeps this thread busy until the script ends, so a second one has to wake the service. It
  // looks up to 1000 times, 10 ms apart, so for about 10 seconds, and waits one second more so
  // that printing meets a silent service first. It continues the service even if the file never
  // came.
  std::thread back([&] {
    for (int tries = 0; tries < 1000 && !std::filesystem::exists(made); ++tries) usleep(10'000);
    sleep(1);
    kill(service, SIGCONT);
  });
  EXPECT_EQ(company.play("open NV\nenter BAKER | | 2 | SHOVEL\npress F10\nexpect NM empty\npress F9\n"
                         "open PRT115\nenter 1001\npress F2\nexpect screen PREVIEW\n"
                         "press F9 F7 F10\nexpect @L = Report Done\nwait 1500\npress F3 F9"),
            "");
  // A thread that is still joinable when it is destroyed ends the whole program, so the join has
  // to come on each way out. That is why the script is checked with EXPECT and not with ASSERT.
  back.join();
  EXPECT_NE(printed_text().find("Ruth Baker"), std::string::npos);
}

// No print service is needed here: the test is about who may save, so it does without the fixture.
TEST(clerks, may_be_given_the_printers_but_keep_changes_only_with_the_supervisor_password) {
  const sample_company company;
  // The first session prepares the ground: it creates clara, changes her rights and sets the
  // supervisor password to Boss. If any of it fails the second session means nothing, hence the
  // ASSERT.
  ASSERT_EQ(company.play("open USERS\nenter clara | | secret | secret\ngo SALES\nclick Rights\n"
                         "press Ctrl+End Up Space F10 F9\n"
                         "open DEFAULTS\npress F7\nmessage New supervisor password\nanswer Boss\n"
                         "message Type it again\nanswer Boss\npress F9"),
            "");
  // Played as CLARA. The wrong password Bass stops the saving but not the change itself: COPIES is
  // still 2 when the screen is opened again, and Boss then saves it. TILL and FONTS ask for the
  // same password on F10, while F8 is refused by the clerk's rank, whatever the password.
  EXPECT_EQ(company.play("open PRINTERS\ngo COPIES\nenter 2\npress F10\n"
                         "message Enter supervisor password\nanswer Bass\n"
                         "message You can't save printer settings\nanswer\npress F11\nexpect menu\n"
                         "open PRINTERS\nexpect COPIES = 2\npress F10\n"
                         "message Enter supervisor password\nanswer Boss\n"
                         "message Printer Settings Were Saved\n"
                         "press F8\nmessage You must be a SYSOP\nanswer\npress F9\n"
                         "open TILL\npress F10\nmessage Enter supervisor password\nanswer Bass\n"
                         "message You can't save printer settings\nanswer\npress F9\n"
                         "open FONTS\npress F10\nmessage Enter supervisor password\nanswer Boss\nexpect menu",
                         "CLARA"),
            "");
}
}
