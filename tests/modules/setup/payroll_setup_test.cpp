// Payroll tax tables and wage codes, as a clerk keeps them, with his mistakes.
#include <gtest/gtest.h>
#include "bookkit/bookkit.h"
#include "slotio/items.h"
#include "tables/wage.h"
#include "tests/fixtures/session.h"
#include "wagelevy/wagelevy.h"

namespace {

// Plays scripts of keystrokes and expected screen texts against a sample company, then reads what
// was filed through the same functions the payroll uses. The fixture is built anew for each test,
// so edits to a tax table or wage code don't carry over. A script that went as expected gives back
// an empty text, which is why results are compared with "". Where the later checks need what the
// script filed, it stands in an ASSERT and ends the test when it fails.
struct payroll_setup : testing::Test {
  sample_company company;
};

// Gives the employer's tax as text, or else the reason why none could be computed, so a failed
// comparison shows that reason. At a rate of 1.0 percent 100000 gives 1000.
std::string unemployment_tax(int db, const char* state, std::uint16_t day) {
  tax_request wages{.kind = tax_kind::su, .taxable = 100000, .check_day = day};
  const std::string why = compute_tax(load_tax_tables(db, state), wages);
  return why.empty() ? std::to_string(wages.employer) : why;
}

// After a year's end the tables are those of the year before, and marked so.
TEST_F(payroll_setup, a_clerk_corrects_a_rate_begins_a_state_and_the_next_year) {
  const int db = company.open();
  const std::uint16_t june = date_text_to_day("06152026");
  ASSERT_EQ(unemployment_tax(db, "IA", june), "1000");
  ASSERT_EQ(company.play(R"(
    pass still marked as UNCHECKED | Y
    open PAYTAXES
    go TABLE
    enter IA
    go TEXT:10
    press Down x4
    expect at TEXT:14
    expect TEXT:22 = rate 0 1.0   ; yours
    go TEXT:22
    press Home Shift+End
    type rate 0 2,5
    press F10
    message Line 22: "2,5" is no percentage.
    answer
    expect at TEXT:22
    press F9
    message Abandon your changes
    answer N
    press Home Shift+End
    type rate 0 2.5
    press F10
    expect @ = IA is filed. The next paycheck uses it.
    go TABLE
    enter ZZZ
    message A state has two letters, such as IA.
    answer
    enter TX
    message There is no table for TX. Begin one
    answer N
    expect TABLE = IA
    enter TX
    message There is no table for TX. Begin one
    answer Y
    press F10
    expect @ = TX is filed. The next paycheck uses it.
    enter IA
    expect TABLE = IA
    press F5 F10
    expect @ = IA is filed. The next paycheck uses it.
    press F9
    expect menu)"),
            "");
  const std::string text = tax_table_text(db, "IA");
  // F5 was pressed on this table after the correction, yet a check in June 2026 still finds its
  // rates: 2.5 percent of 100000 is 2500.
  EXPECT_EQ(unemployment_tax(db, "IA", june), "2500");
  // A figure, even 0, means that the new table could be used for today; otherwise a reason would
  // stand here.
  EXPECT_EQ(unemployment_tax(db, "TX", today()), "0");
  EXPECT_NE(text.find("UNCHECKED"), text.npos);
}

// As each January: the check that was refused needn't be typed anew.
TEST_F(payroll_setup, a_check_is_filed_once_its_year_has_rates) {
  // The check stays open underneath while both FED and IA get their new rates. Back on it, the
  // first F10 only shows the amounts computed anew, and it takes a second one to file them.
  EXPECT_EQ(company.play(R"(
    pass still marked as UNCHECKED | Y
    today BNY
    open PY
    enter JUNE
    message Payroll tax table FED has no rates for the check date
    answer
    press F10
    message Payroll tax table FED has no rates for the check date
    answer
    open PAYTAXES
    press F5 F10
    enter IA
    press F5 F10
    press F9
    expect screen PY
    press F10
    message The tax rates are known now. These are the new amounts.
    answer
    press F10
    expect @ = Add:)"),
            "");
}

TEST_F(payroll_setup, a_table_that_somebody_else_has_filed_meanwhile_isnt_overwritten) {
  const int db = company.open();
  ASSERT_EQ(company.play(R"(
    pass still marked as UNCHECKED | Y
    open PAYTAXES
    go TEXT:1
    press Home
    type ; Mine.
    open PAYTAXES
    go TEXT:1
    press Home
    type ; Yours.
    press F10
    expect @ = FED is filed. The next paycheck uses it.
    press F9
    press F10
    message Somebody else has changed this table meanwhile. Open it again.
    answer)"),
            "");
  EXPECT_TRUE(tax_table_text(db, "FED").starts_with("; Yours."));
}

TEST_F(payroll_setup, wage_codes_are_one_list_for_all) {
  ASSERT_EQ(company.play(R"(
    open WAGECODES
    expect CODE:2 = SPRAY
    go CODE:3
    enter NIGHT | Night shift | 24.505
    go CODE:4
    enter NIGHT
    press F10
    message NIGHT is there twice.
    answer
    press Home Shift+End
    enter DAY | Day shift
    press F10
    expect menu
    open WAGECODES
    expect RATE:3 = 24.5050
    expect CODE:4 = DAY)"),
            "");
  const int db = company.open();
  const record_ptr codes(rcred(db, index_cursor(db, wage::table, wage::index::name).is("WAGETABLE").first()));
  // Rates are kept with four decimals and no point: 24.505 is shown as 24.5050 and stored as
  // 245050. The line number on the screen is also the position within the one record.
  EXPECT_EQ(text_in(codes.get(), wage::text::rate, 3), "245050");
  EXPECT_EQ(text_in(codes.get(), wage::text::description, 4), "Day shift");
}

// Petra's day is on file when the rate is found to be wrong.
TEST_F(payroll_setup, whoever_puts_a_wage_code_right_is_told_of_open_time_tickets) {
  const std::string ticket = "open TIMETICKET\nenter PETRA\n", coded = "go CW:1\nenter LOADER\n";
  // The first ticket is filed at 22.50 before the rate changes. The second one is begun afterwards
  // and must pick up 27.00.
  EXPECT_EQ(
      company.play("today 06152026\n" + ticket +
                   "enter 06012026 | 06142026\nenter 06022026\n"
                   "go UN:1\nenter 8\n" +
                   coded +
                   "expect RT:1 = 22.50\npress F10\nexpect NM empty\nclose\n"
                   "open WAGECODES\ngo RATE:1\npress Home Shift+End\nenter 27.00\npress F10\n"
                   "message Open time tickets pay Petra Lindgren by the former rate of LOADER\nanswer\n" +
                   ticket + coded + "expect RT:1 = 27.00\n"),
      "");
}
}
