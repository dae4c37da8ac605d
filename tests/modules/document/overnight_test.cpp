// Stations that are never switched off: what is entered in the morning belongs to the new day.
#include "tests/fixtures/session.h"

namespace {

// Its day begins while the screen stands open.
const std::string morning = "today 01012027\n";

TEST(overnight, a_blank_document_gets_the_new_day_and_what_follows_from_it) {
  sample_company company;
  // These lines stand for the whole play. Closing a half typed screen may raise such messages, and
  // no step below answers them.
  company.before_sign_on = "pass Abandon your changes | Y\npass have not been reposted\n";
  // Each part sets the day back to 12/31/2026 before it opens its screen, since the part before
  // has left it at 01/01/2027. DD is 30 days and EX 58 days after the new day, so dates worked out
  // from the day have to move with it.
  EXPECT_EQ(company.play("today 12312026\nopen VB\n" + morning +
                         "enter IRONWOOD\nexpect DT = 01/01/2027\nexpect DD = 01/31/2027\nclose\n"
                         "today 12312026\nopen QUOTE\n" +
                         morning + "expect EX = 02/28/2027\nclose\n" +  //
                         "today 12312026\nopen PYBATCH\n" + morning +
                         "expect DT = 01/01/2027\nexpect ED = 01/01/2027\nclose\n"
                         "today 12312026\nopen TIMETICKET\n" +
                         morning + "expect SD = 01/01/2027\npress F6\nexpect ED = 01/01/2027\nclose\n" +
                         "today 12312026\nopen AGRONOTE\nenter M-CORN\npress F10\nexpect CR empty\n" +
                         morning + "expect AD = 01/01/2027\nclick People\nexpect DN:4 = 01/01/2027\nclose\n"),
            "");
}

TEST(overnight, an_old_date_goes_on_until_midnight) {
  sample_company company;
  // The typed 12/28/2026 outlives the filing, and the blank document that follows still shows it
  // until the day changes. NM has to be empty first, or DT would be read from the document just
  // filed.
  EXPECT_EQ(company.play("today 12312026\nopen VB\nenter IRONWOOD | A1\ngo DT\nenter 12282026\ngo DS:1\n"
                         "enter Late bill | 10.00\ngo AC:1\nenter 5050\npress F10\nexpect NM empty\n"
                         "expect DT = 12/28/2026\n" +
                         morning + "expect DT = 01/01/2027"),
            "");
}

TEST(overnight, goods_are_costed_as_the_company_does_it_by_now) {
  sample_company company;
  // NV is opened before COSTING is changed and stays open behind DEFAULTS, so a setting kept from
  // its opening would give an older cost. The expected 30.0000 is what the five hoses were billed
  // at.
  EXPECT_EQ(company.play("open VB\nenter IRONWOOD | A1\ngo QO:1\nenter 5 | HOSE\ngo UP:1\nenter 30.00\n"
                         "press F10\nexpect NM empty\npress F9\nexpect menu\nopen NV\n"
                         "open DEFAULTS\ngo COSTING\ntype L\npress Enter F10\nexpect screen NV\n"
                         "enter BAKER | | 1 | HOSE\npress F10\nexpect NM empty\npress F2\nclick Costs\n"
                         "expect UC:1 = 30.0000"),
            "");
}

// While one document is half typed, and the next one hasn't begun.
TEST(overnight, new_accounts_hold_from_the_next_document_on) {
  sample_company company;
  const std::string cash = "open DEFAULTS\ngo AC:5\nenter ", then = "\npress F10\nexpect screen NV\n";
  // A blank NV takes 1020 at once. With BAKER typed, the change to 1010 waits until that document
  // is filed and the next one begins.
  EXPECT_EQ(company.play("open NV\n" + cash + "1020" + then + "enter BAKER | | 1 | RAKE\nexpect CC = 1020\n" +
                         cash + "1010" + then +
                         "press F10\nexpect NM empty\nenter BAKER\nexpect CC = 1010\n"
                         "pass Abandon your changes | Y\nclose"),
            "");
}

TEST(overnight, an_old_date_is_that_of_its_document_alone) {
  sample_company company;
  // DT is typed after the return from DEFAULTS, and SD has to stay at the day itself instead of
  // following it to 12/15/2026.
  EXPECT_EQ(company.play("today 12302026\nopen KO\nopen DEFAULTS\ngo AC:5\nenter 1020\npress F10\n"
                         "expect screen KO\ngo DT\nenter 12152026\nexpect SD = 12/30/2026"),
            "");
}

// Marco's 80 hours at 22.00.
TEST(overnight, pay_goes_by_rates_with_as_many_decimals_as_the_company_has_now) {
  sample_company company;
  // What is passed in continues the press line and has to end with a line break of its own, as F10
  // starts a new line. Row 25 and 16 steps down make 41, which is checked before anything is
  // overwritten.
  const auto decimals = [](const std::string& typed) {
    return "open SETTINGS\ngo VALUE:25\npress Down x16\nexpect KEYWORD:41 = PAY_RATE_DECIMAL\n"
           "press Home Shift+End " +
           typed + "press F10\n";
  };
  // PY is opened while the setting is 3, which is then emptied behind it. The rate typed
  // afterwards has to be read by the new setting: 80 x 22.00 = 1,760.00.
  EXPECT_EQ(company.play("today 06152026\n" + decimals("Delete\nenter 3\n") + "open PY\n" +
                         decimals("Delete Enter\n") + "expect screen PY\nenter MARCO\ngo RT:1\n" +
                         "press Home Shift+End\nenter 22\nexpect GW = 1,760.00"),
            "");
}

TEST(overnight, a_list_has_what_was_filed_since) {
  sample_company company;
  const std::string rake = "enter BAKER | | 1 | RAKE\npress F10\nexpect NM empty\n";
  // The list is opened once with two documents on file, 1001 and 1002. The sale made in POS has to
  // be at its end as 1003 when it's opened again from the same NV screen.
  EXPECT_EQ(company.play("open NV\n" + rake + rake +
                         "press Shift+F3 Enter\nexpect NV = 1001\nopen POS\ngo NM\nenter BAKER\n"
                         "enter HOSE\npress F12 F10\nexpect IN:1 empty\npress F9\nexpect screen NV\n"
                         "press Shift+F3 End Enter\nexpect NV = 1003"),
            "");
}

TEST(overnight, a_sale_is_of_the_day_on_which_it_is_paid) {
  sample_company company;
  // The rake is entered on the old day and paid on the new one. F2 brings the filed sale back, so
  // DT is checked as it was filed.
  EXPECT_EQ(company.play("today 12312026\nopen POS\nenter RAKE\n" + morning +
                         "press F5 F10\nexpect IN:1 empty\npress F2\nexpect IN:1 = RAKE\n"
                         "expect DT = 01/01/2027"),
            "");
}

}
