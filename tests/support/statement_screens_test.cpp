// A bookkeeper lays out a statement of her own, with mistakes, plans a budget, and prints both.
#include "bookkit/bookkit.h"
#include "fstmt2/fstmt2.h"
#include "tests/fixtures/invoices.h"
#include "tests/fixtures/printed_papers.h"

namespace {

// The tests hand company.play a script of keystrokes and expectations and compare its result with
// an empty text, which stands for a script that went through to its end.
struct statement_screens : invoice {
  const printed_papers printed{company};
  // The date comes as eight digits, mmddyyyy, so skipping four leaves the year: 12312026 gives
  // 2026. Scripts append it to a month and a day and so go on working in later years.
  const std::string year = [] {
    char date[12];
    return std::string(date_day_to_mmddyyyy(today(), date) + 4);
  }();

  void SetUp() override {
    invoice::SetUp();
    ASSERT_TRUE(printed.begin(db));
  }
  // The lines in fields run after the form and the date are entered and before F3 F9, so they must
  // end with a line break. A mistake is reported with EXPECT_EQ because ASSERT_EQ can't stand in a
  // function that returns a value.
  std::string print(const std::string& form, const std::string& fields = "") const {
    EXPECT_EQ(company.play("open STATEMENT\nenter " + form + " | 1231" + year + "\n" + fields +
                           "press F3 F9\nexpect menu"),
              "");
    return printed.text();
  }
};
}

TEST_F(statement_screens, a_form_is_copied_changed_and_printed) {
  ASSERT_EQ(company.play(R"(
open FORMS
type INCOME*
expect CODE = INCOME STATEMENT
click Copy
expect CODE empty
enter PLAN
click Columns
go HEADING:2
enter Budget
go CLETTERS:2
enter 5
go HEADING:3
enter Variance
go PERIOD:3
enter Y
go CFORMULA:3
enter B$*
press F10
message The formula of column C, at its character 4
answer
expect at CFORMULA:3
enter B$*2
click Lines
go ACCOUNTS:5
enter 7777
press F10
message No account has 7777, in line 5
answer N
expect at ACCOUNTS:5
enter 6*
press F10
expect CODE empty
enter PLAN
expect CFORMULA:3 = B$*2
click Lines
go TEXT:3
press Ctrl+B
expect FORMULA:5 = $2+$4
press Ctrl+Delete
expect FORMULA:4 = $2+$3
press F9
open STATEMENT
press Ctrl+Down
type PLAN
press Enter
expect FORM = PLAN
go FORM
press Ctrl+A
enter *
type TRIAL
press Enter
expect FORM = TRIAL BALANCE
press F9
)"),
            "");
  expect_in(print("PLAN"), {"Cedar Hollow Farm & Garden", "Income Statement", "December 31, ", "Budget",
                            "Variance", "Revenue", "Sales - seed", "Total revenue", "Cost of sales",
                            "Gross profit", "Net income", "page 1"});
}

TEST_F(statement_screens, a_form_has_no_columns_behind_z) {
  std::string further;
  // Headings 7 to 27 are filled. Z is the 26th column, so number 27 is refused. Delete x4 takes
  // away the four letters of its More, and then the form can be filed.
  for (int column = 7; column <= 27; ++column) further += "type More\npress Down\n";
  EXPECT_EQ(company.play("open FORMS\nenter TRIAL BALANCE\nclick Columns\ngo HEADING:7\n" + further +
                         "press F10\n" + told("more columns than A to Z") +
                         "expect at HEADING:27\npress Delete x4\npress F10\nexpect CODE empty"),
            "");
}

TEST_F(statement_screens, a_budget_is_entered_by_account_and_month) {
  // With a year that ends on June 15, the first month begins on 06162026. A new FROM:1 moves all
  // twelve along, to February 29 in the leap year 2028, but after TO:1 and FROM:2 were entered by
  // hand it leaves TO:1 alone.
  ASSERT_EQ(company.play(R"(
open BUDGETS
enter SECOND | 9999
message Account not found
answer N
go ACCOUNT
enter 6300.10
expect FROM:12 = 1201)" + year +
                         R"(
go AMOUNT:1
enter 100
go AMOUNT:12
enter 250
press F10
expect ACCOUNT empty
enter 6300.10
expect AMOUNT:12 = 250
expect TOTAL = 350
go AMOUNT:2
enter 120 | 130
expect at AMOUNT:4
go ACCOUNT
enter 6310
message Abandon your changes
answer N
expect ACCOUNT = 6300.10
expect AMOUNT:3 = 130
press F9
message Abandon your changes
answer Y
today 12012026
open DEFAULTS
go YEAREND
enter 06152026
press F10
open BUDGETS
enter THIRD | 6310
expect FROM:1 = 06162026
expect FROM:2 = 07162026
expect TO:12 = 06152027

# Next year's months follow its first day, and all accounts of a budget have the same.
go AMOUNT:1
enter 100
go FROM:1
enter 01012028
expect TO:2 = 02292028
expect TO:12 = 12312028
expect TOTAL = 100
press F10
expect ACCOUNT empty
expect FROM:12 = 12012028
enter 6320
expect FROM:12 = 12012028
expect TOTAL = 0
go TO:1
enter 03312028
go FROM:2
enter 04012028
go FROM:1
enter 01022028
expect TO:1 = 03312028
)"),
            "");
  EXPECT_EQ(company.check(), "");
}

// Nothing is filed yet when the account changes, so the 100 and 110 can go along to 6310. The
// second time 6310 has its own budget: the question is then whether to abandon the 50, and the
// filed 210 appears.
TEST_F(statement_screens, a_budget_that_was_typed_for_a_wrong_account_goes_along_to_the_right_one) {
  EXPECT_EQ(company.play(R"(
open BUDGETS
go AMOUNT:1
enter 100 | 110
go NAME
enter SECOND | 6300.10
expect TOTAL = 210
go ACCOUNT
enter 6310
message Is it for 6310, SECOND
answer Y
expect TOTAL = 210
press F10
expect ACCOUNT empty
enter 6300.10
expect TOTAL = 0
go AMOUNT:1
enter 50
go ACCOUNT
enter 6310
message Abandon your changes
answer Y
expect TOTAL = 210
)"),
            "");
}

// Until F10 the questions name the place where the budget is filed, 6310 of SECOND, even after the
// name has become THIRD. It is moved and not copied, so the old place shows 0 at the end.
TEST_F(statement_screens, a_filed_budget_moves_to_the_right_account_and_name) {
  EXPECT_EQ(company.play(R"(
open BUDGETS
enter SECOND | 6310
enter 100 | 110
press F10
expect ACCOUNT empty
enter 6310
go NAME
enter THIRD
message what was planned for 6310, SECOND
answer Y
go ACCOUNT
enter 6300.10
message what was planned for 6310, SECOND
answer Y
expect TOTAL = 210
press F9
message Abandon your changes
answer N
press F10
expect ACCOUNT empty
enter 6300.10
expect TOTAL = 210
go NAME
enter SECOND
message what was planned for 6300.10, THIRD
answer N
expect TOTAL = 0
go ACCOUNT
enter 6310
expect TOTAL = 0
)"),
            "");
  EXPECT_EQ(company.check(), "");
}

// The refusals come in the order of the fields: name, account, figures. A month with an amount
// also needs its first day, which the eight Backspaces have emptied.
TEST_F(statement_screens, a_budget_needs_a_name_an_account_and_figures_and_can_be_deleted) {
  ASSERT_EQ(company.play(R"(
open BUDGETS
press F10
message Which budget is this for?
answer
expect at NAME
enter SECOND
press F10
message Which account is this for?
answer
expect at ACCOUNT
enter 6300.10
press F10
message Nothing is planned yet.
answer
expect at AMOUNT:1
enter 100
go FROM:2
press Backspace x8 Tab
go AMOUNT:2
enter 100
press F10
message From when to when is this planned?
answer
expect at FROM:2
press F9
message Abandon your changes
answer Y
open BUDGETS
enter SECOND | 6300.10
enter 100
press F10
expect ACCOUNT empty
enter 6300.10
expect TOTAL = 100
press F8
message Delete this budget
answer Y
expect ACCOUNT empty
enter 6300.10
expect TOTAL = 0
)"),
            "");
  EXPECT_EQ(company.check(), "");
}

TEST_F(statement_screens, leave_out_closing_entries_unless_asked) {
  const std::string before = print("INCOME STATEMENT");
  ASSERT_EQ(company.play("open JN\nenter 4010 | 500.00 | Year's end | 3020\ngo FL\nenter 3\npress F10\n"
                         "expect DR:1 empty"),
            "");
  EXPECT_EQ(print("INCOME STATEMENT"), before);
  // Without this comparison, the equality above would also hold if the closing entry had never
  // been filed.
  EXPECT_NE(print("INCOME STATEMENT", "go CLOSING\n"), before);
  EXPECT_EQ(company.play("open STATEMENT\nexpect CLOSING = X\nenter TRIAL\nexpect CLOSING empty"), "");
}

// Paper has narrow letters for figures that are too wide; a file has more room. One for a spreadsheet has no
// pages.
TEST_F(statement_screens, keep_their_columns_in_a_text_file) {
  const std::string text = printed.folder / "trial.txt", csv = printed.folder / "trial.csv";
  const auto written = [&](const std::string& file) {
    return "open STATEMENT\nenter TRIAL BALANCE | 1231" + year +
           "\ngo COMPANY:1\nenter branch.dat\npress F7\nexpect screen PRINTTOFILE\npress End "
           "Shift+Home\ntype " +
           file + "\npress F10\nexpect @L = Report Done\npress F9\nexpect menu\n";
  };
  // The company is closed first, so that the copy isn't taken from a file that is still in use.
  company.close();
  std::filesystem::copy(company.file, company.folder / "branch.dat");
  ASSERT_EQ(
      company.play("open JN\nenter 1010 | 123,456,789.00 | Sold land | 3020\npress F10\nexpect DR:1 empty\n"
                   "press F9\n" +
                   written(text) + written(csv)),
      "");
  std::ifstream in(text), sheet(csv);
  // Figures that line up have their first point at the same place and lines of the same length, so
  // the set ends up with one pair. getline leaves the \r, hence the search for "0\r".
  std::set<std::pair<std::size_t, std::size_t>> widths;  // of the first column, and of all
  int rows = 0, headings = 0;
  for (std::string line; std::getline(in, line);)
    if (line.ends_with("0\r") && line.find('.') != line.npos)
      widths.emplace(line.find('.'), line.size()), ++rows;
  EXPECT_GT(rows, 5);
  EXPECT_EQ(widths.size(), 1u);
  for (std::string line; std::getline(sheet, line);) headings += line.find("Trial Balance") != line.npos;
  EXPECT_EQ(headings, 1);
}
