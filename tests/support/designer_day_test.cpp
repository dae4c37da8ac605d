// A clerk who can't program makes a report on its screen, runs it, puts it into the menu, and exports from
// it.
#include "reportgen/definition.h"
#include "scriptcomp/scriptcomp.h"
#include "tests/fixtures/invoices.h"

namespace {

constexpr const char* some_invoices = R"(open NV
go NV
enter 900
go NM
enter BAKER | | 2 | SHOVEL | 1 | HOSE
press F10
enter CASH | | 3 | GLOVES | 1 | RAKE
press F10
enter MILLER | | 40 | FEED
press F10
enter BAKER | M-10 | 10 | MULCH
press F10
enter BAKER | | 3 | HOSE
go TR
enter LAYAWAY
press F10
press F9
expect menu)";

// The clerk has named it, and stands in the first column of its body.
std::string new_report(const std::string& name_and_file) {
  return "open RG REPORT\nenter " + name_and_file +
         "\nmessage File does not exist\nanswer Y\nclick Body\ngo BDATA:1\n";
}

constexpr const char* to_file = R"(expect screen PREVIEW
press F4
press F10
message Page(s) to Print
answer
press F9
press F9
)";

const std::string designed = std::string(R"(open RG REPORT
enter Sales by name | mine
message File does not exist
answer Y
press Ctrl+PgDown x3
expect at SNUMBER
press Ctrl+PgUp x2

# The header, and columns from the lists
click Header
go HDATA:1
enter COMPANY OF SYSTEM
go HCOL:1
enter C
go HDATA:2
enter PAGE OF SYSTEM
expect HMASK:2 = ###
expect HROW:2 = 2
go HCOL:2
enter R
go HDATA:3
enter titlebar
expect HDATA:3 = TITLE BAR
go HROW:3
enter 3
click Body
go BDATA:1
press Ctrl+Down                 # as its button does
type NV
press Enter
type NUMBER
press Enter
expect BDATA:1 = NUMBER OF NV
expect BTITLE:1 = Invoice
go BLINK:1
enter Y
go BDATA:2
enter (TODAY OF SYSTEM - DATE OF NV > 30) * TOTAL OF NV
expect BTITLE:2 = Total
go BDATA:2
enter (stodt(DATE OF NV)[1;2] = "10") * TOTAL OF NV | OCTOBER
expect BTITLE:2 = Total
expect BMASK:2 = #,###,###^##
go BDATA:3
enter OCTOBER + OCTOBER
expect BMASK:3 = #,###,###^##
go BDATA:3
enter (DATE OF NV > 10/31/2026)
expect BMASK:3 = #,###,###
go BDATA:3
press Ctrl+Delete
go BDATA:2
press End Shift+Home Delete Enter
expect BMASK:2 empty
expect BTITLE:2 empty
press End Shift+Home Delete Enter
go BDATA:2
enter SHIPPED OF NV * UNIT PRICE OF NV
expect BTITLE:2 = Value
expect BMASK:2 = #,###,###^##
go BDATA:2
enter DATE OF NV
expect BTITLE:2 = Date
go BDATA:3
enter NAME OF NAME
go BDATA:4
enter TOTAL OF NV | sum
expect BALIGN:4 = R
go BCOL:4
type +
expect BCOL:4 = 60
type -
expect BCOL:4 = 59
press Shift+F5
press Esc
drag 500,450 to 420,450

# Groups
click Subtotals
go SBREAK:1
press F5
type NAME
press Enter
type NAME
press Enter
expect SBREAK:1 = CHANGED(NAME OF NAME)
go SDATA:1
enter OLD(NAME OF NAME)
go SDATA:2
enter SUM
expect SCOL:2 = 59
expect SMASK:2 = #,###,###^##
click Next one
expect SNUMBER = 2
go SKIND
enter 2
go SMASK:1
enter All customers
go SDATA:2
enter SUM
click Copy
click Next one
click Paste
expect SMASK:1 = All customers
click Delete one
expect SCOUNT = 2

# Sorting, and words that are wrong
click Select
expect SORT:1 = NAME OF NAME
go SORT:1
enter NAME OF NAMES
message Field not found
go SORT:1
press End Shift+Home
enter NAME OF NAME
expect FDATA:1 = VOIDED OF NV
expect FDATA:2 = UNPOSTED OF NV
go FDATA:3
enter DATE OF NV
go FOPER:3
enter >=
go FTARGET:3
enter 1/1/2026
expect FTARGET:3 = "1/1/2026"
go FOPER:3
wait 700
click FOPER:3
enter >=
expect FOPER:3 = >=
expect at FTARGET:3
go FDATA:4
enter TOTAL OF NV
go FOPER:4
enter >
go FTARGET:4
enter 50
expect FTARGET:4 = 50.00
go FDATA:5
enter TODAY OF SYSTEM - DATE OF NV
go FOPER:5
enter <
go FTARGET:5
enter 30
expect FTARGET:5 = 30

go VTYPE:1
enter word
go VNAMES:1
enter counted
click Code
go CSECT:1
enter 21
go CCODE:1
enter counted = counted + 1
press F10
message Saved
click Select
go SELINDEX
enter COLOUR OF NV
message Doesn't exist
go SELINDEX
press End Shift+Home
enter NUMBER OF NV
press Shift+F10
)") + to_file + R"(press Ctrl+F10
message stands in the menu
press F9
expect menu
)";

const std::string exported = std::string(R"(open RG REPORT
press Shift+F3
type Sales by name
press Enter
expect FILE = MINE
go EXPORT
enter Y
go KIND
enter Q
go COMPANY:2
enter OTHER
go FILE
press End Shift+Home
enter both
message File does not exist
answer Y
press Shift+F10
)") + to_file + R"(press F3
press F3
go FILE
press End Shift+Home
enter both
press F8
message Delete BOTH
answer Y
press F9
expect menu
)";

std::string report_in(const sample_company& company) {
  std::ifstream in(company.folder / "Documents/REPORT.TXT");
  std::string all;
  for (std::string line; std::getline(in, line);) {
    line.erase(line.find_last_not_of(" \r") + 1);
    if (!line.empty()) all += line.substr(line.find_first_not_of(' ')) + "\n";
  }
  return all;
}

// Wherever the columns stand.
std::string words_in_report(const sample_company& company) {
  std::string report = report_in(company);
  for (std::size_t at; (at = report.find("  ")) != report.npos;) report.erase(at, 1);
  return report;
}
}

TEST(designer_day, a_report_is_made_run_and_exported) {
  const sample_company company;
  ASSERT_EQ(company.play(some_invoices), "");
  std::filesystem::copy_file(company.file, company.folder / "other.dat");
  ASSERT_EQ(company.play(designed), "");
  const std::string report = report_in(company);
  EXPECT_NE(report.find("Ruth Baker                            149.80\n"), std::string::npos) << report;
  EXPECT_NE(report.find("All customers                                                   709.80\n"),
            std::string::npos)
      << report;
  std::filesystem::remove(company.folder / "Documents/REPORT.TXT");
  ASSERT_EQ(company.play(exported), "");
  const std::string file = report_in(company);
  EXPECT_EQ(std::ranges::count(file, '\n'), 6) << file;
  EXPECT_TRUE(file.find(",\"Ruth Baker\",\"96.30\"\n") != std::string::npos) << file;
  EXPECT_EQ(company.check(), "");
}

// The sample of a launch screen, cut down to its two dates, asks which invoices to show; at first last
// month's.
TEST(designer_day, a_report_asks_for_its_dates) {
  const sample_company company;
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

TEST(designer_day, the_stock_is_reported_by_its_accounts) {
  sample_company company;
  ASSERT_EQ(company.play(std::string(R"(open RG REPORT
enter Stock | worth
message File does not exist
answer Y
go DETAIL
enter S
click Body
go BDATA:1
enter NUMBER OF INVENTORY
go BDATA:2
enter ON HAND VALUE OF INVENTORY | WORTH
click Subtotals
go SBREAK:1
enter NUMBER OF GL
go SDATA:1
enter NUMBER OF GL
go SDATA:2
enter WORTH
press Shift+F10
)") + to_file),
            "");
  const std::string report = words_in_report(company);
  const int db = company.open();
  for (const char* number : {"1200", "1210", "1230"}) {
    const record_ptr account(rcred(db, index_cursor(db, gl::table, gl::index::number).is(number).first()));
    const std::string balance = std::to_string(fixed_int(account.get(), gl::fixed::balance));
    std::string digits =
        report.substr(std::min(report.find("\n" + std::string(number) + " ") + 6, report.size()));
    digits.resize(digits.find('\n'));
    std::erase_if(digits, [](char c) { return !std::isdigit(c & 0xFF); });
    EXPECT_EQ(digits, balance) << report;
  }
}

// Each line beside its own account. Beside the amounts of all postings stand theirs.
TEST(designer_day, lines_are_reported_by_their_accounts) {
  const sample_company company;
  ASSERT_EQ(company.play(R"(open VB
enter IRONWOOD | IW-1 | 1 | RAKE
go UP:1
enter 11.00
go QO:2
enter 2 | FEED
go UP:2
enter 10.00
go DS:3
enter Electricity | 40.00
go AC:3
enter 6100
press F10
expect @ = Add:
press F9
)"),
            "");
  const auto report = [&](const std::string& name, const std::string& amount) {
    EXPECT_EQ(company.play(new_report(name + " | " + name) +
                           "enter NUMBER OF VB\ngo BDATA:2\nenter NUMBER OF GL\ngo BDATA:3\nenter " + amount +
                           "\npress Shift+F10\n" + to_file),
              "");
    return words_in_report(company);
  };
  EXPECT_EQ(report("lines", "AMOUNT OF VB"),
            "Number Number Amount\n6001 1230 11.00\n1210 20.00\n6100 40.00\n");
  EXPECT_EQ(report("postings", "AMOUNT OF TJ"),
            "Number Number Amount\n6001 1230 11.00\n1210 20.00\n6100 40.00\n2010 -71.00\n");
}

// A clerk who takes the wrong field first, and names the vendor himself.
TEST(designer_day, purchases_are_reported_by_vendor) {
  const sample_company company;
  ASSERT_EQ(company.play(std::string(R"(open VB
enter IRONWOOD | IW-1 | 10 | HOSE
go UP:1
enter 25.00
go QO:2
enter 2 | RAKE
go UP:2
enter 11.00
press F10
expect @ = Add:
enter NORTHLAND
message Hold for
answer Y
enter NP-1
go DS:1
enter Pallets | 40.00
press F10
expect @ = Add:
enter IRONWOOD | IW-2
go DS:1
enter Wrong | 99.00
press F10
expect @ = Add:
press F2
)") + undone("V") + "press F9\nexpect menu"),
            "");
  ASSERT_EQ(company.play(new_report("Purchases | purch") + R"(
enter TOTAL OF VB
go BDATA:1
press End Shift+Home
enter VENDOR OF VB
expect BDATA:1 = VENDOR OF VB->NAME OF NAME
expect BMASK:1 = /----------------------------/
go BDATA:2
enter TOTAL OF VB | owed
go BDATA:3
enter AMOUNT OF VB | lines
go BDATA:4
enter DESCRIPTION OF VB
click Subtotals
go SKIND
enter 2
go SDATA:1
enter OWE
message neither a field nor a total
answer
go SDATA:1
press End Shift+Home
enter OWED
expect SMASK:1 = #,###,###^##
go SDATA:2
enter LINES
go SDATA:3
enter sum of all vendors
expect SDATA:3 = "sum of all vendors"
go SDATA:4
enter "Sum: " + OWED
message Words and figures or dates don't join
answer
go SDATA:4
press End Shift+Home
enter "Last: " + VENDOR OF VB
expect SDATA:4 = "Last: " + VENDOR OF VB->NAME OF NAME
go SDATA:4
press Ctrl+Delete
click Select
expect FDATA:1 = VOIDED OF VB
go SORT:1
enter VENDOR OF VB
press Shift+F10
)" + to_file),
            "");
  const std::string report = words_in_report(company);
  EXPECT_EQ(report,
            "Name Total Amount Description\n"
            "Ironwood Tool Works 272.00 250.00 Rubber hose, 75 ft\n"
            "22.00 Steel garden rake\n"
            "Northland Pallet 40.00 40.00 Pallets\n"
            "312.00 312.00 sum of all vendors\n");
}

// The gloves had cost 3.00 each. Their standard cost is another one by now.
TEST(designer_day, margins_are_those_of_the_books) {
  const sample_company company;
  ASSERT_EQ(company.play(std::string(R"(open NV
enter BAKER | | 7 | GLOVES | 1 | DELIVERY
press F10
expect NM empty
press F9
open INVENTORY
enter GLOVES
go COST
enter 9.00
press F10
expect CODE empty
press F9
)" + new_report("Margins | margins") +
                                     R"(
enter AMOUNT OF NV | SALES
go BDATA:2
enter COST OF NV | COSTS
go BDATA:3
enter SALES - COSTS
press Shift+F10
)") + to_file),
            "");
  const std::string report = words_in_report(company);
  EXPECT_EQ(report, "Amount Cost\n35.00 21.00 14.00\n25.00 0.00 25.00\n");
}

// A lot's unit cost may be that of a package: 1,000 pounds for 2.15 are 107.50 for 50.
TEST(designer_day, lots_of_seed_are_worth_what_the_books_say) {
  const sample_company company("seed");
  ASSERT_EQ(company.play(std::string(R"(open LOT
enter ALF301.A20
go COSTUNIT
enter 50LB
press F10
expect CODE empty
press F9
open VB
pass Prebuy
pass this season
enter BASIN | B-1 | 1000 | ALF301.A20
press F10
expect NM empty
press F9
)" + new_report("Lots | lots") + R"(
enter UNIT COST OF LOT
go BDATA:2
enter ON HAND VALUE OF LOT
click Select
go FDATA:1
enter NUMBER OF LOT
go FTARGET:1
enter A20
press Shift+F10
)") + to_file),
            "");
  EXPECT_EQ(words_in_report(company), "Unit cost On hand\nvalue\n107.5000 2,150.00\n");
}

// A40 was taken from A25, and has no tests of its own.
TEST(designer_day, tags_of_a_lot_show_the_tests_and_the_origin_of_its_parent) {
  const sample_company company("seed");
  ASSERT_EQ(company.play(std::string(R"(open LOT
enter A40 | ALF301
go PARENT
enter ALF301.A25
press F10
expect CODE empty
press F9
open NV
pass Prebuy
pass this season
enter LINDEN
go IN:1
enter ALF301.A40
go QS:1
enter 30
go IN:2
enter CLV12.C3
go QS:2
enter 20
press F10
expect NA empty
press F9
)" + new_report("Tags | tags") + R"(
enter NUMBER OF LOT
go BDATA:2
enter GERMINATION OF LOT
go BDATA:3
enter PURITY OF LOT
go BDATA:4
enter PURITY DATE OF LOT
go BDATA:5
enter ORIGIN OF LOT
click Select
go FDATA:1
enter GERMINATION OF LOT
go FTARGET:1
enter 84
press Shift+F10
)") + to_file),
            "");
  const std::string tags = words_in_report(company);
  EXPECT_NE(tags.find("A25 84.00 96.20 10/02/2025 NE\nA40 84.00 96.20 10/02/2025 NE\n"), tags.npos) << tags;
  ASSERT_EQ(company.play(new_report("Sold | sold") + R"(
enter NUMBER OF NV
go BDATA:2
enter NUMBER OF LOT
go BDATA:3
enter GERMINATION OF LOT
press Shift+F10
)" + to_file),
            "");
  const std::string sold = words_in_report(company);
  EXPECT_NE(sold.find(" A40 84.00\nC3 82.00\n"), sold.npos) << sold;
  ASSERT_EQ(company.play(new_report("Lots | lots") + R"(
enter NUMBER OF LOT
go BDATA:2
enter GERMINATION OF LOT
go BDATA:3
enter WEED SEED OF LOT
click Subtotals
go SBREAK:1
enter NUMBER OF LOT
go SDATA:1
enter NUMBER OF LOT
go SDATA:2
enter GERMINATION OF LOT
click Select
go SORT:1
enter NUMBER OF LOT
press Shift+F10
)" + to_file),
            "");
  const std::string lots = words_in_report(company);
  EXPECT_NE(lots.find("4210-F 96.00 0.00\n4210-F 96.00\n"), lots.npos) << lots;
  EXPECT_NE(lots.find("\n5518-X\n5518-X\nA20\nA20\n"), lots.npos) << "they weren't tested\n" << lots;
}

// The order has two lines.
TEST(designer_day, purchase_orders_of_seed_are_added_up_by_vendor) {
  const sample_company company("seed");
  ASSERT_EQ(company.play("open BQ\nenter BASIN | 1000 | CLV12 | 500 | ALF301\ngo UC:1\nenter 2.00\n"
                         "go UC:2\nenter 3.00\npress F10\nexpect NM empty\npress F9\n" +
                         new_report("On order | onorder") + R"(
enter NAME OF NAME
go BDATA:2
enter AMOUNT OF BQ | SUM
click Subtotals
go SBREAK:1
enter NAME OF NAME
go SDATA:1
enter NAME OF NAME
go SDATA:2
enter SUM
click Report
go DETAIL
enter Totals only
press Shift+F10
)" + to_file),
            "");
  const std::string report = words_in_report(company);
  EXPECT_TRUE(report.ends_with("\nBasin Hybrid Genetics 3,500.00\n")) << report;
}

// 40 pounds at 2.85, told in another currency. 30 of them are delivered when the order is filed once more.
TEST(designer_day, an_order_of_seed_comes_to_what_was_ordered) {
  const sample_company company("seed");
  ASSERT_EQ(company.play(std::string(R"(open KO
go FX
enter CAD
go NA
enter LINDEN
go FL
enter 3
go OQ:1
enter 40 | CLV12
press F10
expect NA empty
press F9
open NV
enter LINDEN
click Shipping
go KO:1
enter 26001
click Sale
go IN:1
enter CLV12.C3
go QS:1
enter 30
press F10
expect NA empty
press F9
open KO
go ON
enter 26001
go DE:1
enter Certified
press F10
expect NA empty
press F9
)" + new_report("Orders | orders") + R"(
enter SUBTOTAL OF KO
press Shift+F10
)") + to_file),
            "");
  EXPECT_TRUE(words_in_report(company).ends_with("114.00\n")) << words_in_report(company);
}

// 50 pounds on the second line of an invoice, and two bags on the first one of the next.
TEST(designer_day, seed_that_is_sold_in_bags_and_pounds_adds_up) {
  const sample_company company("seed");
  ASSERT_EQ(company.play(std::string(R"(open NV
pass this season
pass Prebuy
enter OTTO
go QO:1
enter 100 | CLV12.C3 | 50 | ALF301.A27
press F10
expect NA empty
enter OTTO
go QO:1
enter 2 | ALF301.A27
go UM:1
enter U
press F10
expect NA empty
press F9
)" + new_report("Seed sold | sold") + R"(
enter SHIPPED OF NV
go BDATA:2
enter QUANTITY OF NV | SOLD
click Subtotals
go SBREAK:1
enter NUMBER OF INVENTORY
go SDATA:1
enter SOLD
press Shift+F10
)") + to_file),
            "");
  const std::string report = words_in_report(company);
  EXPECT_TRUE(report.starts_with("Shipped Quantity\n50.00 50.0000\n2.00 100.0000\n150.0000\n")) << report;
}

// Half of it came back, and was taken off the invoice.
TEST(designer_day, open_invoices_come_to_what_the_customer_owes) {
  const sample_company company("seed");
  ASSERT_EQ(company.play(std::string(R"(pass this season
pass Prebuy
pass Document is paid | Y
open NV
enter RUSK
go QO:1
enter 100 | ALF301.A26
press F10
expect NA empty
press F9
open ARMEMO
enter RUSK
go QO:1
enter -50 | ALF301.A26
click Details
go TO
enter 1001
press F10
expect NA empty
press F9
)" + new_report("Open invoices | open") +
                                     R"(
enter TOTAL OF NV
go BDATA:2
enter OWED OF NV
press Shift+F10
)") + to_file),
            "");
  EXPECT_EQ(words_in_report(company), "Total Owed\n345.00 172.50\n-172.50 0.00\n");
}

// 50 pounds of 200 were shipped, and that is what was ordered. Thirty of another seed come back.
TEST(designer_day, nothing_is_open_where_more_has_gone_than_is_ordered_by_now) {
  const sample_company company("seed");
  const std::string filed = "press F10\nexpect NA empty\n";
  ASSERT_EQ(
      company.play("pass this season\npass Prebuy\nopen KO\nenter RUSK\ngo OQ:1\nenter 200 | ALF301.A26\n" +
                   filed + "enter RUSK\ngo OQ:1\nenter 70 | ALF301.A26 | -30 | CLV12.C3\n" + filed +
                   "press F9\nopen NV\nenter RUSK\nclick Shipping\ngo KO:1\nenter 26001\nclick Sale\n"
                   "go QS:1\nenter 50\n" +
                   filed + "press F9\nopen KO\ngo ON\nenter 26001\ngo OQ:1\nenter 50\n" + filed +
                   "press F9\n" + new_report("Open orders | open") +
                   "enter OPEN OF KO\ngo BDATA:2\nenter OPEN QUANTITY OF KO\npress Shift+F10\n" + to_file),
      "");
  EXPECT_EQ(words_in_report(company), "Open Open\nquantity\n0.00 0.0000\n70.00 70.0000\n-30.00 -30.0000\n");
}

TEST(designer_day, quotations_are_no_orders) {
  const sample_company company;
  ASSERT_EQ(
      company.play("open QUOTE\nenter BAKER\ngo QO:1\nenter 1\ngo IN:1\nenter SHOVEL\npress F10\nexpect NM "
                   "empty\nclose\n"
                   "open KO\nenter BAKER | | 1 | RAKE\npress F10\nexpect NM empty\nclose\n" +
                   new_report("Orders | orders") + "enter SUBTOTAL OF KO\npress Shift+F10\n" + to_file),
      "");
  EXPECT_EQ(report_in(company), "Subtotal\n20.00\n");
}

TEST(designer_day, pay_is_reported_as_an_amount_however_many_decimals_rates_have) {
  const sample_company company;
  const std::string columns = "enter CODE OF EMP\ngo BDATA:2\nenter HOURLY RATE OF EMP\npress Shift+F10\n";
  ASSERT_EQ(company.play(new_report("Pay | pay") + columns + to_file), "");
  const std::string report = report_in(company);
  EXPECT_NE(report.find(" 20.0000\n"), std::string::npos) << report;
}

// Dana had 200.00 paid before, which is taxed, and gets 50.00 back, which isn't; 5 % goes into her 401(k).
// From Marco's pay no federal tax is withheld, but it is reported, less the tenth that goes into his; his
// meals are free of Social Security alone. Petra pays none of that; her parking is free of all taxes.
TEST(designer_day, the_report_of_payroll_taxes_tells_the_wages_that_they_count) {
  const sample_company company;
  ASSERT_EQ(
      company.play("open EMP\nenter MARCO\nclick Taxes\nclick NOFEDERAL\nclick Deductions\ngo DEDTYPE:3\n"
                   "enter B | 401(k) | 10%\ngo DEDTYPE:4\nenter B | Meals | 20\nclick Accounts\n"
                   "go DEDFLAGS:3\nenter A | D | 2240\ngo DEDFLAGS:4\nenter 2 | | 2240\n"
                   "press F10\nexpect CODE empty\nenter PETRA\nclick Taxes\nclick NOFC\n"
                   "click Deductions\ngo DEDTYPE:1\nenter B | Parking | 100\nclick Accounts\ngo DEDFLAGS:1\n"
                   "enter 0 | | 2240\npress F10\nexpect CODE empty\n"
                   "close\ntoday 06152026\nopen PY\nenter DANA\ngo UN:4\nenter | 200.00 | B\ngo UN:5\n"
                   "enter | 50.00 | 8\npress F10\nexpect @ = Add:\nenter MARCO\npress F10\n"
                   "expect @ = Add:\nenter PETRA\npress F10\nexpect @ = Add:\nclose\ntoday 07012026\n"
                   "open RG REPORT\nenter Payroll taxes | PAYTAX\npress Shift+F10\n" +
                   std::string(to_file)),
      "");
  const std::string report = words_in_report(company);
  EXPECT_NE(report.find("Dana Whitcomb DANA 2,500.00 2,525.00 0.00 2,650.00 164.30 2,650.00 38.43"),
            std::string::npos)
      << report;
  EXPECT_NE(report.find(" 1,720.00 1,548.00 0.00 1,700.00 105.40"), std::string::npos) << report;
  EXPECT_NE(report.find(" 0.00 0.00 1,320.00 19.14"), std::string::npos) << report;
}

// A program is made when its report is filed: those that new companies begin with must not be older ones.
TEST(designer_day, the_first_reports_of_a_company_have_the_programs_that_the_designer_writes) {
  const sample_company company;
  for (const char* name : {"MAILING", "PAYTAX", "SALES", "STOCK"}) {
    const auto program = [&] {
      std::ifstream file(company.folder / (std::string(name) + ".R$G"));
      std::string all;
      for (std::string line; std::getline(file, line);)
        if (line.starts_with("{CODE")) all += line + "\n";
      return all;
    };
    const std::string before = program();
    ASSERT_EQ(
        company.play("open RG REPORT\nenter Any name | " + std::string(name) + "\npress F10\nmessage Saved"),
        "");
    EXPECT_EQ(program(), before) << "raise generator_version, and file library/company/reports/" << name
                                 << ".R$G again";
  }
}

// This one was made in another company, and is about the one that it has been copied to.
TEST(designer_day, a_report_from_an_older_designer_gets_its_new_program_when_it_starts) {
  sample_company company;
  ASSERT_EQ(company.play(some_invoices), "");
  const std::string path = company.folder / "SALES.R$G";
  std::ifstream file(path);
  std::string old;
  for (std::string line; std::getline(file, line) && !line.starts_with("{CODE");) old += line + "\n";
  old += "{CODE    } ??\"Old\"\r\n";
  old.replace(old.find("! COMPANY"), 9, "! LASTYEAR");
  std::ofstream(path) << old;
  std::string without_tags;  // as the menu's programs were stored
  for (const std::string& line : parted(old, '\n'))
    without_tags += line.substr(std::min<std::size_t>(line.size(), 10)) + "\n";
  ASSERT_TRUE(store_program(company.open(), "SALES", "C:\\OLD\\SALES.R$G", without_tags));
  company.close();
  ASSERT_EQ(
      company.play(
          std::string("open NAME\npress Shift+F1\nenter run sales\nexpect screen RG_REPORT\npress F2\n") +
          to_file),
      "");
  EXPECT_NE(report_in(company).find("Ruth Baker"), std::string::npos) << report_in(company);
}

// A ticket of 8 hours, and beside it 2 more and a day of vacation.
TEST(designer_day, hours_of_a_paycheck_are_also_those_of_its_time_ticket) {
  const sample_company company;
  ASSERT_EQ(company.play("today 06152026\nopen TIMETICKET\nenter WADE | 06012026 | 06142026\n"
                         "enter 06012026 | 6010 | | | 8\npress F10\nexpect @ = Add:\nclose\n"
                         "open PY\nenter WADE\ngo UN:3\nenter 2 | 26.00\ngo UN:4\nenter 8 | 26.00 | 5\n"
                         "press F10\nexpect @ = Add:\nclose\n" +
                         new_report("Hours | hours") +
                         "enter NUMBER OF PY\ngo BDATA:2\nenter HOURS OF PY\n"
                         "press Shift+F10\n" +
                         to_file),
            "");
  const std::string report = report_in(company);
  EXPECT_TRUE(report.ends_with(" 10.00\n")) << report;
}

// Part of a date is no date, a record is known by its name, and "(MULTI*2)" asks for no list.
TEST(designer_day, data_is_taken_as_a_clerk_means_it) {
  const sample_company company;
  EXPECT_EQ(company.play(new_report("Pay | pay") + R"(
enter stodt(DATE OF PY)[1;2]
expect BMASK:1 = ~
go BDATA:2
enter EMPLOYEE OF PY
expect BDATA:2 = EMPLOYEE OF PY->NAME OF EMP->NAME OF NAME
go BDATA:3
enter $RATE(MULTI*2) OF PY$
expect BDATA:3 = $RATE(MULTI*2) OF PY$
go BDATA:4
enter IF VOIDED OF PY = 0 DATA = GROSS OF PY | PAY
expect BMASK:4 = #,###,###^##
go BDATA:5
enter (DATE OF PY >= 7/1/2026) * (GROSS OF PY > 1,000) * NET OF PY
expect BDATA:5 = (DATE OF PY >= "7/1/2026") * (GROSS OF PY > 1000.00) * NET OF PY
go BDATA:6
enter GROSS OF PY * 10%
message Write 10 / 100
go BDATA:6
press End Shift+Home
enter (PAY + GROSS OF PY
message can't be reckoned
go BDATA:6
press End Shift+Home
enter SUM(GROSS OF PY)
message can't be reckoned
go BDATA:6
press End Shift+Home
enter (stodt(DATE OF PY)[1;2] + 2) / 3
expect BMASK:6 = ####
go BDATA:6
press Ctrl+Delete

# What is inserted, or printed wider, covers nothing. A place to write in has its column, too
expect BCOL:2 = 27
go BDATA:2
press Ctrl+B
enter DATE OF PY
expect BCOL:2 = 27
expect BCOL:3 = 39
press Ctrl+Delete
expect BCOL:2 = 27
go BMASK:6
enter ______
expect BCOL:6 = 101
go BMASK:5
press Home Shift+End
enter Net #,###,###^##
expect BCOL:6 = 105
go BMASK:6
press Ctrl+Delete

# A total of totals is an amount, too
click Subtotals
go SDATA:1
enter PAY | ALL
click Next one
go SKIND
enter 2
go SDATA:1
enter ALL
expect SMASK:1 = #,###,###^##

# Words before a figure of no column begin where those of other lines do
go SDATA:2
enter MEDICARE OF PY
expect SALIGN:2 = R
go SMASK:2
press Home Shift+End
enter Medicare #,###^##
expect SALIGN:2 empty

# A total looks like what its column shows now, and is called as that calls it
click Body
go BDATA:4
enter HOURS OF PY
go BTOTAL:4
enter WORKED
click Subtotals
click Previous one
expect SMASK:1 = ####^##
expect SDATA:1 = WORKED
click Select
go FDATA:2
enter EMPLOYEE OF PY
expect FDATA:2 = EMPLOYEE OF PY
go FTARGET:2
enter Marco Reyes
expect FDATA:2 = EMPLOYEE OF PY->NAME OF EMP->NAME OF NAME

# Its own variables stay known while another report is made beside it
go VTYPE:1
enter doubleint
go VNAMES:1
enter wanted
open RG REPORT
press F9
go FDATA:3
enter GROSS OF PY
go FTARGET:3
enter wanted
expect FTARGET:3 = wanted
press F10
message Saved)"),
            "");
}

// Each record shows its total alone, so that the names are those of subtotals.
TEST(designer_day, only_the_groups_whose_name_has_a_word_get_a_subtotal) {
  const sample_company company;
  ASSERT_EQ(company.play(std::string(some_invoices) + "\n" + new_report("Bakers | bakers") + R"(
enter TOTAL OF NV | SUM
click Subtotals
go SBREAK:1
enter NAME OF NAME
go SBREAK:2
enter OLD(NAME OF NAME)
go SOPER:2
enter $
go STARGET:2
enter baker
go SDATA:1
enter OLD(NAME OF NAME)
go SDATA:2
enter SUM
click Select
go SORT:1
enter NAME OF NAME
press Shift+F10
)" + to_file),
            "");
  const std::string report = report_in(company);
  EXPECT_NE(report.find("Ruth Baker "), report.npos) << report;
  EXPECT_EQ(report.find("Miller"), report.npos) << report;
}

TEST(designer_day, totals_stay_below_their_columns_when_others_come_and_go) {
  const sample_company company;
  EXPECT_EQ(company.play(R"(
open RG REPORT
go FILE
enter PAYTAX
click Body
expect BCOL:3 = 33
go BDATA:3
press Ctrl+B
enter NET OF PY
expect BCOL:3 = 33
expect BCOL:4 = 47)"),
            "");
  EXPECT_EQ(company.play(R"(
open RG REPORT
go FILE
enter SALES
click Subtotals
expect SDATA:2 = SALES
expect SCOL:2 = 58
click Body
go BDATA:4
press Ctrl+B
enter TAX OF NV
expect BCOL:5 = 73
click Subtotals
expect SCOL:2 = 72
click Body
go BDATA:4
press Ctrl+Delete
expect BCOL:4 = 59

# A sum with a look of its own ends where its column does
go BMASK:4
press Home Shift+End
enter $#,###,###,###^##
click Subtotals
expect SCOL:2 = 63
click Body

# Below the dates stands "Total", which needs its place
go BDATA:2
press Ctrl+Delete
expect BCOL:2 = 27)"),
            "");
}

// What is made of several fields looks like none of them, and a postal code is no code.
TEST(designer_day, address_labels_have_whole_lines) {
  const sample_company company;
  ASSERT_EQ(company.play(new_report("Labels | labels") + R"(
enter CODE OF NAME
go BCOL:1
press Home Shift+End
enter 0
click Subtotals
go SKIND
enter 7
go SBREAK:1
enter CODE OF NAME
go SDATA:1
enter NAME OF NAME
expect SMASK:1 = ~
go SDATA:2
enter CITY OF NAME + ", " + STATE OF NAME + " " + POSTAL CODE OF NAME
expect SMASK:2 = ~
expect SCOL:2 = 33
click Select
go FDATA:1
enter CODE OF NAME
go FTARGET:1
enter BAKER
press Shift+F10
)" + to_file),
            "");
  EXPECT_EQ(words_in_report(company), "Ruth Baker Cedar Hollow, IA 50611\n");
}

// A new report on the lines of the ledger.
const std::string ledger = std::string(some_invoices) + "\n" + new_report("Ledger | ledger") + R"(
enter DOCUMENT OF TJ
go BDATA:2
enter AMOUNT OF TJ
)";

// The index holds the account's record. What a receipt pays may be any document: it's known by its number.
TEST(designer_day, accounts_and_documents_are_told_by_their_numbers) {
  const sample_company company;
  ASSERT_EQ(company.play(ledger + R"(
click Select
go SELINDEX
enter NUMBER OF NV
go FROM
enter 0017
expect FROM = "0017"
go SELINDEX
press End Shift+Home
enter GL OF TJ
go FROM
press End Shift+Home
enter 1100
expect FROM = find_gl("1100")
expect TO = find_gl("1100")
go TO
press End Shift+Home
enter 1200
message This index takes one record at a time
answer
go TO
press End Shift+Home
enter 1100
press Shift+F10
)" + to_file),
            "");
  std::string report = report_in(company);
  std::erase(report, ' ');
  EXPECT_TRUE(report.ends_with("\n100353.50\n1002560.00\n90096.30\n")) << report;
}

// No account, no last day: the whole ledger.
TEST(designer_day, what_is_left_empty_on_the_launch_screen_leaves_nothing_out) {
  const sample_company company;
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
  const std::string report = report_in(company);
  for (const char* amount : {" 560.00\n", " -560.00\n"})
    EXPECT_NE(report.find(amount), report.npos) << report;
}

// The invoices of a customer, or one by its number: what isn't typed lets no others in.
TEST(designer_day, of_two_launch_fields_an_empty_one_is_passed_over_when_either_may_choose) {
  const sample_company company;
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
  ASSERT_EQ(company.play(std::string(some_invoices) + "\n" + new_report("Hoses | hoses") + R"(
enter NUMBER OF NV
go BDATA:2
enter SHIPPED OF NV
click Select
go FDATA:3
enter NUMBER OF INVENTORY
go FTARGET:3
enter HOSE
expect SORT:1 = NUMBER OF NV
expect SORT:2 = NUMBER OF INVENTORY
press Shift+F10
)" + to_file),
            "");
  EXPECT_EQ(words_in_report(company), "Invoice Shipped\n900 1.00\n");
}

// In January 1201 is last December's, and 0101 typed over that the beginning of the same year.
TEST(designer_day, dates_on_a_launch_screen_look_back) {
  const sample_company company;
  const auto dates_printed = [&](const std::string& typed) {
    const std::string played = company.play(
        "today 01052027\nopen RG REPORT\nenter Asked | asked\npress Shift+F10\n"
        "expect screen PREVIEW\npress F9\nexpect screen RG_REPORT\n" +
        typed + "press F2\n" + to_file);
    return played.empty() ? report_in(company).substr(0, 21) : played;
  };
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
  EXPECT_EQ(dates_printed("type 12012026\npress Enter Up\ntype 0101\npress Enter\n"),
            "01/01/2026\n01/05/2027");
}

// A field that is put in above the customer's leaves him his, and covers it nowhere.
TEST(designer_day, a_report_goes_on_asking_for_the_same_when_its_launch_screen_changes) {
  const sample_company company;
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
  EXPECT_TRUE(report_in(company).ends_with("Code\nMILLER\n")) << report_in(company);
}

// Their records keep what makes the totals: quantities and prices, invoices and discounts.
TEST(designer_day, orders_and_payments_have_totals) {
  const sample_company company;
  ASSERT_EQ(company.play(std::string(some_invoices) + R"(
open KO
enter MILLER | | 3 | HOSE | 1.5 | MULCH
press F10
expect NM empty
enter MILLER | | 700 | MULCH
go XP:1
enter 2999.99                   # which no price of two decimals makes
press F10
expect NM empty
go FX
enter CAD
go NM
enter BAKER | | 7 | HOSE
go XP:1
enter 100.00
press F10
expect NM empty
press F9
open CR
enter MILLER
go NV:1
enter 1002
go DI:1
enter 2
press F10
expect NM empty
press F9)"),
            "");
  for (const auto& [columns, last_line] :
       {std::pair{"SUBTOTAL OF KO\ngo BDATA:2\nenter AMOUNT OF KO",
                  "119.25 111.00\n8.25\n2,999.99 2,999.99\n75.00 75.00\n"},
        {"TOTAL OF CR\ngo BDATA:2\nenter APPLIED OF CR", "548.80 560.00\n"}}) {
    ASSERT_EQ(company.play(new_report("Totals | totals" + std::to_string(*last_line)) + "enter " + columns +
                           "\npress Shift+F10\n" + to_file),
              "");
    const std::string report = words_in_report(company);
    EXPECT_TRUE(report.ends_with(last_line)) << report;
  }
}

// Baker has two invoices, Miller one. All of them are open.
TEST(designer_day, a_balance_beside_each_invoice_of_its_customer_is_added_up_once) {
  const sample_company company;
  ASSERT_EQ(company.play(std::string(some_invoices) + "\n" + new_report("Owed | owed") + R"(
enter NUMBER OF NV
go BDATA:2
enter BALANCE OF AR | SUM
go BDATA:3
enter OWED OF NV | OPEN
go BDATA:4
enter SUM - OPEN | REST
go BDATA:5
enter BALANCE OF AR - OWED OF NV | LEFT
go BDATA:6
enter 2 * (BALANCE OF AR + OWED OF NV) | TWICE
go BDATA:7
enter 2 * LEFT + OPEN | MIXED
click Subtotals
go SKIND
enter 2
go SDATA:1
enter SUM
go SDATA:2
enter REST
go SDATA:3
enter LEFT
go SDATA:4
enter TWICE
go SDATA:4
press Down
enter MIXED
press Shift+F10
)" + to_file),
            "");
  const std::string report = words_in_report(company);
  EXPECT_NE(report.find("\n900 149.80 96.30 53.50 53.50 492.20 203.30\n"), std::string::npos) << report;
  EXPECT_TRUE(report.ends_with("\n709.80 0.00 0.00 2,839.20 709.80\n")) << report;
}

TEST(designer_day, what_a_job_has_cost_is_added_up_once_beside_its_hours) {
  const sample_company company;
  ASSERT_EQ(company.play(std::string(R"(open JOB
enter J1 | Shed
press F10
expect @ = Add:
press F9
open TIMETICKET
enter WADE | 06012026 | 06142026
enter 06012026 | 6010+J1 | | | 3
enter 06022026 | 6010+J1 | | | 1
press F10
expect @ = Add:
press F9
)" + new_report("Jobs | jobs") + R"(
enter COST OF JOB | COST
go BDATA:2
enter HOURS OF TIMETICKET | HOURS
click Subtotals
go SKIND
enter 2
go SDATA:1
enter COST
go SDATA:2
enter HOURS
press Shift+F10
)") + to_file),
            "");
  EXPECT_EQ(words_in_report(company), "Cost Hours\n130.00 3.00\n130.00 1.00\n130.00 4.00\n");
}

TEST(designer_day, the_stock_beside_each_sale_of_an_item_is_added_up_once) {
  const sample_company company;
  ASSERT_EQ(company.play(std::string(R"(open NV
enter BAKER | | 1 | HOSE
press F10
expect NM empty
enter MILLER | | 3 | HOSE
press F10
expect NM empty
press F9
)" + new_report("Turnover | turnover") +
                                     R"(
enter SHIPPED OF NV | SOLD
go BDATA:2
enter ON HAND OF INVENTORY | LEFT
go BDATA:3
enter ON HAND VALUE OF INVENTORY | WORTH
click Subtotals
go SKIND
enter 2
go SDATA:1
enter SOLD
go SDATA:2
enter LEFT
go SDATA:3
enter WORTH
click Select
go SORT:1
enter NUMBER OF INVENTORY
go FDATA:3
enter NUMBER OF INVENTORY
go FOPER:3
enter =
go FTARGET:3
enter HOSE
press Shift+F10
)") + to_file),
            "");
  EXPECT_EQ(words_in_report(company),
            "Shipped On hand On hand\nvalue\n1.00 46.0000 1,092.00\n3.00 46.0000 1,092.00\n"
            "4.00 46.0000 1,092.00\n");
}

TEST(designer_day, nobody_replaces_what_another_has_filed_meanwhile) {
  const sample_company company;
  EXPECT_EQ(company.play(new_report("Sales | SALES1") + R"(
enter NUMBER OF NV
press F10
message Saved
open RG REPORT
enter Sales | SALES1
click Body
go BDATA:2
enter DATE OF NV
press F10
message Saved
press F9
press F10
message somebody has changed it meanwhile
answer N
press F9
expect menu)"),
            "");
}

// The balance sheet is printed by a program of that name.
TEST(designer_day, a_report_replaces_no_form_of_the_system_unasked) {
  const sample_company company;
  EXPECT_EQ(company.play(new_report("Statement of customers | statement") + R"(
enter CODE OF NAME
press Shift+F10
message STATEMENT is a form of the system
answer N
press F9
open STATEMENT
enter BALANCE SHEET | 12312026
press F2
expect screen PREVIEW
press F6
message Search for
answer ASSETS
expect @L = Match found!)"),
            "");
}

TEST(designer_day, rights_hold_for_what_is_typed_too) {
  const sample_company company;
  ASSERT_EQ(company.play(R"(open USERS
enter petra | | secret | secret
click REPORTS
press F10
enter paul | | secret | secret
press F10
expect USER empty)"),
            "");
  EXPECT_EQ(company.play("open RG REPORT\nmessage don't have the right\nanswer\nexpect menu", "PAUL"), "");
  EXPECT_EQ(company.play(R"(open RG REPORT
enter Pay | pay
message does not exist
answer Y
click Body
go BDATA:1
enter NUMBER OF PY
press F10
message no right to make reports of PY
go BDATA:1
press End Shift+Home
enter NUMBER OF NV
press F10
message Saved)",
                         "PETRA"),
            "");
}
