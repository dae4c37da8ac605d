// Reports that ask for what they shall tell: their launch screens, made on the screen of the designer.
#include "designer_day.h"

namespace {

// The sample of a launch screen, cut down to its two dates, asks which invoices to show; at first last
// month's.
TEST(designer_day, a_report_asks_for_its_dates) {
  const sample_company company;
  // The fields go from the last one upwards, so that removing one can't change the place of the
  // next. The filter on 4 OF SCREEN then asks for a field that is gone, and the report must refuse
  // to start until it is corrected. A day that doesn't exist is refused on the launch screen
  // itself.
  ASSERT_EQ(company.play(std::string(R"(today BLM
open NV
enter CASH | | 3 | GLOVES
press F10
press F9
today BNM
open NV
enter CASH | | 1 | RAKE
press F10
press F9
)" + new_report("Sales | dates") + R"(
enter TOTAL OF NV | SUM
click Launch screen
click Sample
go LABEL:4
press Ctrl+Delete
go LABEL:3
press Ctrl+Delete
go LABEL:3
enter Name | ~
expect PROW:3 = 275
expect PWIDTH:3 = 240
click Select
go FDATA:2
enter DATE OF NV
go FOPER:2
enter >=
go FTARGET:2
enter 1 OF SCREEN
go FDATA:3
enter DATE OF NV
go FOPER:3
enter <=
go FTARGET:3
enter 4 OF SCREEN
press Shift+F10
message 4 OF SCREEN: the launch screen has no such field
answer
go FTARGET:3
enter 2 OF SCREEN
press Shift+F10
expect screen PREVIEW
press F9
type 13452026
press F2
message Date error
wait 500
expect screen RG_REPORT
type 01012000
press F2
)") + to_file),
            "");
  EXPECT_EQ(report_in(company), "Total\n16.05\n");
}

// No account, no last day: the whole ledger.
TEST(designer_day, what_is_left_empty_on_the_launch_screen_leaves_nothing_out) {
  const sample_company company;
  // The launch screen is never filled in here, so both fields stay empty. Taken literally, an
  // empty last day would let through no date at all, and an empty account none of the ledger.
  ASSERT_EQ(company.play(ledger + R"(
click Launch screen
go LABEL:1
enter Account | ~
go LABEL:2
enter Until | ##/##/####
click Select
go SELINDEX
enter GL OF TJ
go FROM
enter 1 OF SCREEN
go FDATA:1
enter DATE OF TJ
go FOPER:1
enter <=
go FTARGET:1
enter 2 OF SCREEN
press Shift+F10
)" + to_file),
            "");
  // The blank in front keeps the two apart, as 560.00 alone would also be found in -560.00.
  const std::string report = report_in(company);
  for (const char* amount : {" 560.00\n", " -560.00\n"})
    EXPECT_NE(report.find(amount), report.npos) << report;
}

// The invoices of a customer, or one by its number: what isn't typed lets no others in.
TEST(designer_day, of_two_launch_fields_an_empty_one_is_passed_over_when_either_may_choose) {
  const sample_company company;
  // An empty field otherwise drops its condition. Beside an OR that would make the whole choice
  // true for every invoice, so the empty number has to count as not chosen while MILLER still
  // decides. The least total is joined to both and holds in any case.
  ASSERT_EQ(company.play(std::string(some_invoices) + "\n" + new_report("Either | either") + R"(
enter CODE OF NAME
click Launch screen
go LABEL:1
enter Customer
expect PMASK:1 = ~
go LABEL:2
enter Number | ~
go LABEL:3
enter Least | ##,###.##
expect PMASK:3 = >##,###.##
click Select
go FDATA:2
enter CODE OF NAME
go FOPER:2
enter =
go FTARGET:2
enter 1 OF SCREEN
go FLINK:2
enter OR
go FDATA:3
enter NUMBER OF NV
go FOPER:3
enter =
go FTARGET:3
enter 2 OF SCREEN
go FDATA:4
enter TOTAL OF NV
go FOPER:4
enter >=
go FTARGET:4
enter 3 OF SCREEN
press Shift+F10
expect screen PREVIEW
press F9
enter MILLER | | 500.00
press F2
)" + to_file),
            "");
  EXPECT_TRUE(report_in(company).ends_with("Code\nMILLER\n")) << report_in(company);
}

// MILLER has used 2.24 percent of his credit: that is more than 2.
TEST(designer_day, a_percentage_is_compared_with_its_fractions_when_it_is_asked_for) {
  const sample_company company;
  // The field takes whole numbers only, but the percentage mustn't be cut down to them: 2 isn't
  // more than 2, and the invoices that 2.24 lets in would be missing.
  ASSERT_EQ(company.play(std::string(some_invoices) + "\n" + new_report("Used | used") + R"(
enter NUMBER OF NV
click Launch screen
go LABEL:1
enter More than | ###
click Select
go FDATA:3
enter TOTAL OF NV * 100 / CREDIT LIMIT OF AR
go FOPER:3
enter >
go FTARGET:3
enter 1 OF SCREEN
press Shift+F10
expect screen PREVIEW
press F9
type 2
press F2
)" + to_file),
            "");
  EXPECT_EQ(words_in_report(company), "Invoice\n900\n1002\n1003\n");
}

// As in an invoice, half a name will do. The end of a range may be any text, and "M" isn't MILLER.
TEST(designer_day, a_report_looks_up_the_customer_that_it_asks_for) {
  const sample_company company;
  // The first filter names the customer of an invoice, so "mil" is looked up and chosen from a
  // list. The other two compare the code as text, with >= and <=, and are left empty this time. No
  // sign is entered for the first; it compares for equality.
  ASSERT_EQ(company.play(std::string(some_invoices) + "\n" + new_report("Customers | asks") + R"(
enter CODE OF NAME
click Launch screen
go LABEL:1
enter Customer | ~
go LABEL:2
enter From | ~
go LABEL:3
enter Until | ~
click Select
go FDATA:2
enter CUSTOMER OF NV
go FTARGET:2
enter 1 OF SCREEN
go FDATA:3
enter CODE OF NAME
go FOPER:3
enter >=
go FTARGET:3
enter 2 OF SCREEN
go FDATA:4
enter CODE OF NAME
go FOPER:4
enter <=
go FTARGET:4
enter 3 OF SCREEN
press Shift+F10
expect screen PREVIEW
press F9
type mil
press F2
press Enter                      # of the list: MILLER-N has no invoices
)" + to_file),
            "");
  EXPECT_TRUE(report_in(company).ends_with("Code\nMILLER\n")) << report_in(company);
  // The report made above is opened again by its name, in the same company. (ALL) leaves the
  // customer open, so only the range from C to M decides. MILLER sorts after M and falls out; were
  // M completed to MILLER, he would be printed as well.
  ASSERT_EQ(company.play(std::string(R"(
open RG REPORT
press Shift+F3
type Customers
press Enter
press Shift+F10
expect screen PREVIEW
press F9
enter (ALL) | C | M
press F2
)") + to_file),
            "");
  EXPECT_TRUE(report_in(company).ends_with("Code\nCASH\n")) << report_in(company);
}

TEST(designer_day, a_report_of_a_seed_company_looks_up_the_variety_that_it_asks_for) {
  const sample_company company("seed");
  // An item is looked up in the same way as a customer, here by a beginning with an asterisk. In
  // this company the column is headed Variety without being told so.
  ASSERT_EQ(company.play(new_report("Goods | asks") + R"(
enter NUMBER OF INVENTORY
click Launch screen
go LABEL:1
enter Variety | ~
click Select
go FDATA:2
enter NUMBER OF INVENTORY
go FTARGET:2
enter 1 OF SCREEN
press Shift+F10
expect screen PREVIEW
press F9
type alf*
press Enter Enter
press F2
)" + to_file),
            "");
  EXPECT_TRUE(report_in(company).ends_with("Variety\nALF301\n")) << report_in(company);
}

// An invoice of shovels and a hose has one line of hoses, and nobody asks for its shovels.
TEST(designer_day, who_asks_for_an_item_gets_its_lines) {
  const sample_company company;
  // The sort fields follow the filter while it is edited. They are filled when it chooses lines,
  // by a shipped quantity or an item, and are empty again for an invoice number or for "not =",
  // which point to no single line.
  ASSERT_EQ(company.play(std::string(some_invoices) + "\n" + new_report("Hoses | hoses") + R"(
enter NUMBER OF NV
go BDATA:2
enter SHIPPED OF NV
click Select
go FDATA:3
enter SHIPPED OF NV
go FTARGET:3
enter HOSE
expect SORT:2 = SHIPPED OF NV
go FDATA:3
press End Shift+Home
enter NUMBER OF NV
expect SORT:1 empty
go FDATA:3
press End Shift+Home
enter NUMBER OF INVENTORY
go FOPER:3
enter not =
expect SORT:1 empty
go FOPER:3
enter =
expect SORT:1 = NUMBER OF NV
expect SORT:2 = NUMBER OF INVENTORY
press Shift+F10
)" + to_file),
            "");
  // Invoice 900 appears once, with the one hose. Its shovels would be a second row.
  EXPECT_EQ(words_in_report(company), "Invoice Shipped\n900 1.00\n");
}

// In January 1201 is last December's, and 0101 typed over that the beginning of the same year.
TEST(designer_day, dates_on_a_launch_screen_look_back) {
  const sample_company company;
  // Runs the saved report on January 5, 2027 with these keys. The two dates and the line break
  // between them take 21 characters; if the script fails, its message is returned instead, so that
  // the comparison shows it.
  const auto dates_printed = [&](const std::string& typed) {
    const std::string played = company.play(
        "today 01052027\nopen RG REPORT\nenter Asked | asked\npress Shift+F10\n"
        "expect screen PREVIEW\npress F9\nexpect screen RG_REPORT\n" +
        typed + "press F2\n" + to_file);
    return played.empty() ? report_in(company).substr(0, 21) : played;
  };
  // This has to come first, as it saves the report that dates_printed opens. The heading shows
  // both fields, and the second begins with today's date.
  ASSERT_EQ(company.play(R"(open RG REPORT
enter Asked | asked
message File does not exist
answer Y
click Header
go HDATA:1
enter 1 OF SCREEN
go HDATA:2
enter 2 OF SCREEN
click Body
go BDATA:1
enter NUMBER OF INVENTORY
click Launch screen
go LABEL:1
enter From | ##/##/####
go LABEL:2
enter To | ##/##/####
go PDEF:2
enter TODAY OF SYSTEM
press F10
message Saved)"),
            "");
  EXPECT_EQ(dates_printed("type 1201\npress Enter\ntype 1231\npress Enter\n"), "12/01/2026\n12/31/2026");
  // Up leads back to the first field, where 12/01/2026 already stands. 0101 takes its year from
  // that date, 2026, and not from today's, 2027. The second field isn't touched and shows today.
  EXPECT_EQ(dates_printed("type 12012026\npress Enter Up\ntype 0101\npress Enter\n"),
            "01/01/2026\n01/05/2027");
}

TEST(designer_day, a_launch_field_begins_as_told_and_may_not_be_left_empty) {
  const sample_company company;
  // A default is checked against the mask of its field: FIRST is no date, while 1/5/2026 is taken
  // and filled up with zeros. 1,250 means dollars, 1,250.00 and not 12.50. REQ stops the launch
  // until something is typed in the third field.
  EXPECT_EQ(company.play(R"(open RG REPORT
enter Asked | asked
message File does not exist
answer Y
click Header
go HDATA:1
enter 1 OF SCREEN
go HDATA:2
enter 2 OF SCREEN
click Body
go BDATA:1
enter NUMBER OF INVENTORY
click Launch screen
go LABEL:1
enter From | ##/##/####
go PDEF:1
enter FIRST
message Date error
answer
go PDEF:1
enter 1/5/2026
go LABEL:2
enter Above | #,###.##
go PDEF:2
enter 1,250
go LABEL:3
enter Anything
go PCODES:3
enter REQ
press Shift+F10
message Highlighted field(s) require data
type x
press F2
)" + std::string(to_file)),
            "");
  EXPECT_EQ(report_in(company).substr(0, 20), "01/05/2026\n1,250.00\n");
}

// A field that is put in above the customer's leaves him his, and covers it nowhere.
TEST(designer_day, a_report_goes_on_asking_for_the_same_when_its_launch_screen_changes) {
  const sample_company company;
  // Filters point to launch fields by number, so the numbers must follow each change. Customer is
  // field 2, becomes 3 when From is put in above it, and 2 again when Old is deleted. The filter
  // on Old is left with 0 OF SCREEN and stops the report until it is removed. The numbers of the
  // code sections move likewise: 201 is 202 while there is one more subtotal, and 201 again once
  // that is deleted.
  ASSERT_EQ(company.play(std::string(some_invoices) + "\n" + new_report("Asked | asked") + R"(
enter CODE OF NAME
click Launch screen
go LABEL:1
enter Old | ~
go LABEL:2
enter Customer | ##/##/####
expect PWIDTH:2 = 88
go PMASK:2
press End Shift+Home
enter ~
expect PWIDTH:2 = 240
click Select
go FDATA:2
enter CODE OF NAME
go FTARGET:2
enter 2 OF SCREEN
go FDATA:3
enter CODE OF NAME
go FTARGET:3
enter 1 OF SCREEN
click Code
go CSECT:1
enter 302 | prompts_loaded = 1
go CSECT:2
enter 201 | data_selected = 1
click Subtotals
click Insert one
click Launch screen
go LABEL:2
press Ctrl+B
enter From | ##/##/####
expect PNO:3 = 3
click Places
expect PROW:2 = 250
expect PROW:3 = 275
click Code
expect CSECT:1 = 303
expect CSECT:2 = 202
click Subtotals
click Delete one
click Code
expect CSECT:2 = 201
click Launch screen
go LABEL:1
press Ctrl+Delete
click Select
expect FTARGET:2 = 2 OF SCREEN
expect FTARGET:3 = 0 OF SCREEN
press Shift+F10
message 0 OF SCREEN: the launch screen has no such field
answer
go FDATA:3
press Ctrl+Delete
press Shift+F10
expect screen PREVIEW
press F9
enter | MILLER
press F2
)" + to_file),
            "");
  // From is left empty, and MILLER is typed in the second field. That only he is printed shows
  // that the filter still reads the customer's field.
  EXPECT_TRUE(report_in(company).ends_with("Code\nMILLER\n")) << report_in(company);
}

}
