// A clerk who can't program makes a report on its screen, runs it, puts it into the menu, and exports from
// it.
#include "designer_day.h"
#include "reportgen/definition.h"
#include "scriptcomp/scriptcomp.h"

namespace {

// Needs a company that holds some_invoices and has no report MINE yet. The steps build on each
// other: the sum in SDATA:2 takes its column, 59, and its mask from BDATA:4, so that column must
// be back at 59 (+ had moved it to 60, - returned it) before the page of subtotals is opened.
// to_file then writes the printout that the test reads, and Ctrl+F10 puts the report into the
// menu, on which the script below relies.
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
expect BTITLE:2 = October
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
enter TODAY OF SYSTEM - DATE OF NV
expect BTITLE:2 = Days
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
expect SMASK:2 = <<a0>>#,###,###^##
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
expect SMASK:1 = <<a0>>All customers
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

// Goes on from what the script above has left: MINE, filed as "Sales by name" and standing in the
// menu. Filing it as "Who buys" has to rename the menu's entry too, which the last steps prove by
// starting it from there. The export is run under another file name, BOTH, for this company and
// OTHER, and BOTH is deleted before the menu is tried, so the entry must not depend on it.
const std::string exported = std::string(R"(open RG REPORT
press Shift+F3
type Sales by name
press Enter
expect FILE = MINE
go NAME
press End Shift+Home
enter Who buys                  # the menu follows
press F10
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
type Who buys
press Enter
expect screen RG_REPORT
press F9
)";

// Each script works on what the one before has left, hence ASSERT: play returns an empty string
// when a script went through, and after a failure the later checks would tell nothing new.
TEST(designer_day, a_report_is_made_run_and_exported) {
  const sample_company company;
  ASSERT_EQ(company.play(some_invoices), "");
  // Gives the export its second company, OTHER. The copy is taken after the invoices were entered,
  // so that both companies hold the same ones.
  std::filesystem::copy_file(company.file, company.folder / "other.dat");
  ASSERT_EQ(company.play(designed), "");
  const std::string report = report_in(company);
  // report_in strips the blanks at both ends of a line but keeps those within, so this checks the
  // column of the sum as well as the sum itself: 96.30 + 53.50 = 149.80 for the two invoices of
  // this customer. With the 560.00 of the other one, all customers come to 709.80.
  EXPECT_NE(report.find("Ruth Baker                            149.80\n"), std::string::npos) << report;
  EXPECT_NE(report.find("All customers                                                   709.80\n"),
            std::string::npos)
      << report;
  // The export is written to the same path. Without this, a printout left from the first run could
  // be taken for it; if nothing is written now, report_in returns an empty string and the count
  // below fails.
  std::filesystem::remove(company.folder / "Documents/REPORT.TXT");
  ASSERT_EQ(company.play(exported), "");
  const std::string file = report_in(company);
  // Three invoices pass the filters (96.30, 53.50 and 560.00), and each of the two companies holds
  // them: 3 * 2 = 6 lines. A line for titles or for a subtotal would make it more.
  EXPECT_EQ(std::ranges::count(file, '\n'), 6) << file;
  // One invoice's total, not the customer's 149.80: an export lists the records themselves, with
  // each value in quotes and commas between them.
  EXPECT_TRUE(file.find(",\"Ruth Baker\",\"96.30\"\n") != std::string::npos) << file;
  EXPECT_EQ(company.check(), "");
}

// A40 was taken from A25, and has no tests of its own.
TEST(designer_day, tags_of_a_lot_show_the_tests_and_the_origin_of_its_parent) {
  const sample_company company("seed");
  // One script files the lot, sells it and prints the tags, because the reports further down need
  // the invoice too. CODE and NA being empty after F10 shows that the lot and the invoice were
  // filed and their screens cleared for the next.
  ASSERT_EQ(company.play(std::string(R"(open LOT
enter A40 | ALF301
go PARENT
enter ALF301.A25
press F10
expect CODE empty
press F9
open NV
pass Prebuy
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
  // The filter asks for a germination of 84, and A40 has that figure from its parent alone. So its
  // line proves two things: what is taken from the parent is printed, and filters see it as well.
  // Blanks are reduced to one each, so the widths of the columns don't matter here.
  EXPECT_NE(tags.find("A25 84.00 96.20 10/02/2025 NE\nA40 84.00 96.20 10/02/2025 NE\n"), tags.npos) << tags;
  // Reads the invoice that was filed above, with one line for each lot sold on it. The lots are
  // now reached from the invoice instead of being listed themselves, and A40 must find its
  // parent's test on this way, too.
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
  // The blank before A40 parts it from the invoice's number. C3 begins its line, since the number
  // isn't printed again for the second lot of the same invoice.
  EXPECT_NE(sold.find(" A40 84.00\nC3 82.00\n"), sold.npos) << sold;
  // Grouping by the lot's own number gives each lot a line and a subtotal right below it, so that
  // both ways of printing a figure can be compared for the same lot.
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
  // First the lot's own line, with a weed seed of 0.00 that was really measured, then its
  // subtotal, which has two data fields and so no third figure.
  EXPECT_NE(lots.find("4210-F 96.00 0.00\n4210-F 96.00\n"), lots.npos) << lots;
  // A lot without a test leaves the place of its figures blank in the line and in the subtotal:
  // 0.00 would claim a result. Hence the number stands alone, twice for each lot.
  EXPECT_NE(lots.find("\n5518-X\n5518-X\nA20\nA20\n"), lots.npos) << "they weren't tested\n" << lots;
  // The counterpart for filters: a weed seed of 0 has to find the lots that were tested and had
  // none, and pass over those without a test, such as 5518-X and A20.
  ASSERT_EQ(company.play(new_report("Clean | clean") + R"(
enter NUMBER OF LOT
click Select
go FDATA:1
enter WEED SEED OF LOT
go FTARGET:1
enter 0
press Shift+F10
)" + to_file),
            "");
  // Compared as a whole, so that a lot too many fails as well as one too few. "Lot" is the title
  // of the column.
  EXPECT_EQ(words_in_report(company), "Lot\n24-01\n4210-F\n4210-R\n5518-F\nW2\n") << "the others aren't";
}

// A program is made when its report is filed: those that new companies begin with must not be older ones.
TEST(designer_day, the_first_reports_of_a_company_have_the_programs_that_the_designer_writes) {
  const sample_company company;
  for (const char* name : {"MAILING", "PAYTAX", "SALES", "STOCK"}) {
    // Keeps the lines of the program alone. The script below files the report under another name,
    // so the rest of the definition may differ without making the program an older one.
    const auto program = [&] {
      std::ifstream file(company.folder / (std::string(name) + ".R$G"));
      std::string all;
      for (std::string line; std::getline(file, line);)
        if (line.starts_with("{CODE")) all += line + "\n";
      return all;
    };
    // Must be read before the script runs, because F10 writes the same file anew.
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
  // Takes the definition up to its first line of program, which is read but not kept. getline
  // drops the line's end, so it is put back. The single line added next stands for the old
  // program: if that one were run, the printout would say Old and name no customer.
  for (std::string line; std::getline(file, line) && !line.starts_with("{CODE");) old += line + "\n";
  old += "{CODE    } ??\"Old\"\r\n";
  // Changed before the file is written and before the menu's copy is made from the same text, so
  // that both speak of the other company. If the definition no longer had these words, find would
  // return npos and replace would throw, instead of letting the test go on with an unchanged
  // report.
  old.replace(old.find("! COMPANY"), 9, "! LASTYEAR");
  // The unnamed stream is closed at the end of this statement, so the whole definition is on the
  // disk before a script starts the report.
  std::ofstream(path) << old;
  std::string without_tags;  // as the menu's programs were stored
  // Cuts off the tag at the start of each line, ten characters like those of {CODE    }. For a
  // shorter line, such as an empty last one, min keeps the start within the line, since substr
  // throws when it begins beyond the end.
  for (const std::string& line : parted(old, '\n'))
    without_tags += line.substr(std::min<std::size_t>(line.size(), 10)) + "\n";
  // Stored with the path of a folder in that other company. The report has to be found in this one
  // all the same when the menu runs it.
  ASSERT_TRUE(store_program(company.open(), "SALES", "C:\\OLD\\SALES.R$G", without_tags));
  company.close();
  ASSERT_EQ(
      company.play(
          std::string("open NAME\npress Shift+F1\nenter run sales\nexpect screen RG_REPORT\npress F2\n") +
          to_file),
      "");
  // The name comes from the invoices entered here. It can be printed only if the line with Old was
  // replaced by a new program and LASTYEAR gave way to this company.
  EXPECT_NE(report_in(company).find("Ruth Baker"), std::string::npos) << report_in(company);
}

// Part of a date is no date, a record is known by its name, and "(MULTI*2)" asks for no list.
TEST(designer_day, data_is_taken_as_a_clerk_means_it) {
  const sample_company company;
  // The columns follow from the widths, with two blanks between. A date takes 10 characters, so
  // the one inserted at 27 moves its neighbour to 27 + 10 + 2 = 39, and deleting it brings that
  // one back. Writing "Net " before the mask of column 5 makes it four wider, and column 6 goes
  // from 101 to 105. Data that was refused stays in its field, which is why End and Shift+Home
  // come before the next try.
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
expect SMASK:1 = <<a0>>#,###,###^##

# Words before a figure of no column begin where those of other lines do
go SDATA:2
enter MEDICARE OF PY
message only that of the last record
answer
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
expect SMASK:1 = <<a0>>####^##
expect SDATA:1 = WORKED

# As spreadsheets write it
click Body
go BMASK:4
press Home Shift+End
enter #,##0.00
expect BMASK:4 = #,###.##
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
  // The second condition asks for OLD(NAME OF NAME), the name of the group that has just ended:
  // when the break is noticed, the record at hand is already the next customer's. The operator $
  // looks for the word within the name, and "baker" finds "Ruth Baker" whatever the case of its
  // letters.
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
  // The blank after the name shows that more follows on its line, as the sum does in a subtotal.
  EXPECT_NE(report.find("Ruth Baker "), report.npos) << report;
  EXPECT_EQ(report.find("Miller"), report.npos) << report;
}

TEST(designer_day, a_list_of_invoices_leaves_out_voided_ones_also_when_their_orders_stand_first) {
  const sample_company company;
  // NV comes second here, after KO. The two filters must be proposed for it all the same, and no
  // third one for the orders.
  EXPECT_EQ(company.play(new_report("Invoices | invoices") + R"(
enter NUMBER OF KO
go BDATA:2
enter TOTAL OF NV
click Select
expect FDATA:1 = VOIDED OF NV
expect FDATA:2 = UNPOSTED OF NV
expect FDATA:3 empty)"),
            "");
  // No column speaks of invoices here, so the proposal has to come from the filter itself. The 50
  // is typed without Enter: F10 must first take what stands in the field, which turns it into
  // 50.00 and adds VOIDED OF NV below, and then file the report.
  EXPECT_EQ(company.play(new_report("Buyers | buyers") + R"(
enter NAME OF NAME
click Select
go FDATA:1
enter TOTAL OF NV
go FOPER:1
enter >
go FTARGET:1
type 50
press F10
message Saved
expect FTARGET:1 = 50.00
expect FDATA:2 = VOIDED OF NV)"),
            "")
      << "also when only a filter speaks of invoices";
}

// Customers without invoices have a balance, too.
TEST(designer_day, a_list_of_customers_is_one_also_when_invoices_were_asked_for_first) {
  const sample_company company;
  EXPECT_EQ(company.play(new_report("Balances | balances") + R"(
enter NAME OF NAME
go BDATA:2
enter TOTAL OF NV
press F10
message Saved
click Report
press F6
enter Balances | balances
expect MODE = Select:
click Body
go BDATA:2
press End Shift+Home
enter BALANCE OF AR
press F10
message Saved
click Select
expect FDATA:1 empty
expect AUTOFILE = AR
go FDATA:1
enter BALANCE OF AR
go FTARGET:1
enter 5
click Body
go BDATA:3
enter TOTAL OF NV
click Select
expect FDATA:1 = BALANCE OF AR
expect FDATA:2 = VOIDED OF NV
click Body
go BDATA:3
press Ctrl+Delete
click Select
expect FDATA:2 empty)"),
            "");
}

// Receipts would be listed by invoices, and their days added up.
TEST(designer_day, data_of_other_documents_leaves_nothing_behind) {
  const sample_company company;
  // Data is typed first as that of an invoice and then put right. What the first entry brought
  // along has to go: the name of its total, since neither a date nor a quantity in its place is an
  // amount PAID, the order by DATE OF NV, and the filters for NV. What remains is the order by
  // name and the one filter that belongs to receipts.
  EXPECT_EQ(company.play(new_report("Received | received") + R"(
enter NUMBER OF CR
go BDATA:2
enter AMOUNT OF NV | PAID
go BDATA:3
enter TOTAL OF CR | PAID
click Subtotals
go SBREAK:1
enter DATE OF NV
go SBREAK:1
press End Shift+Home
enter NAME OF NAME
click Body
go BDATA:2
press End Shift+Home
enter DATE OF CR
expect BTOTAL:2 empty
go BDATA:4
enter AMOUNT OF NV | PAID
go BDATA:4
press End Shift+Home
enter SHIPPED OF NV
expect BTOTAL:4 empty
go BDATA:4
press Ctrl+Delete
click Select
expect AUTOFILE = CR
expect SORT:1 = NAME OF NAME
expect SORT:2 empty
expect FDATA:1 = VOIDED OF CR
expect FDATA:2 empty)"),
            "");
}

// Who asks for open invoices in the first line, over the voided ones, got the paid ones: "= 0" stood there.
TEST(designer_day, a_filter_that_is_typed_over_a_proposed_one_is_the_users_own) {
  const sample_company company;
  EXPECT_EQ(company.play(new_report("Open | open") + R"(
enter NUMBER OF NV
click Select
go FDATA:1
enter OWED OF NV
expect FOPER:1 empty
expect FTARGET:1 empty
expect FDATA:3 = VOIDED OF NV
expect FTARGET:3 = 0
go FDATA:2
enter TOTAL OF NV > 5
expect FTARGET:2 = 5.00
go FDATA:2
press End Shift+Home
enter TOTAL OF NV < 7
expect FOPER:2 = <
expect FTARGET:2 = 7.00
expect FDATA:4 = UNPOSTED OF NV
go FDATA:3
press End Shift+Home
enter UNPOSTED OF NV
expect FTARGET:3 = 0
expect FDATA:5 empty)"),
            "");
}

// Within a group by tax rate all records have the same rate, so a subtotal may show it without a
// warning; "expect at SDATA:2" makes sure that none came between. The tax itself differs from
// record to record, and there the designer warns that the last one would be shown.
TEST(designer_day, a_subtotal_may_tell_the_figure_by_which_it_groups) {
  const sample_company company;
  EXPECT_EQ(company.play(new_report("Sales tax | tax") + R"(
enter TAX RATE OF NV
go BDATA:2
enter TAX OF NV | TAX
click Subtotals
go SBREAK:1
enter TAX RATE OF NV
go SDATA:1
enter TAX RATE OF NV
go SDATA:2
expect at SDATA:2
enter TAX OF NV
message only that of the last record
answer)"),
            "");
}

// The order by lines comes and goes with the filters that ask for some. One that was typed stays.
TEST(designer_day, a_deleted_filter_leaves_whole_invoices) {
  const sample_company company;
  EXPECT_EQ(company.play(new_report("Hoses | hoses") + R"(
enter NUMBER OF NV
go BDATA:2
enter SHIPPED OF NV
click Select
go FDATA:3
enter NUMBER OF INVENTORY
go FTARGET:3
enter HOSE
go FLINK:3
enter or
go FDATA:4
enter NUMBER OF INVENTORY
go FTARGET:4
enter RAKE
go FDATA:4
press Ctrl+Delete
expect SORT:2 = NUMBER OF INVENTORY
go FDATA:4
enter SHIPPED OF NV
go FTARGET:4
enter 5
go FDATA:3
press Ctrl+Delete
expect SORT:2 = SHIPPED OF NV
go FDATA:3
press Ctrl+Delete
expect SORT:1 empty
go SORT:1
enter NUMBER OF NV
enter NUMBER OF INVENTORY
go FDATA:3
enter NUMBER OF INVENTORY
go FTARGET:3
enter HOSE
go FDATA:3
press Ctrl+Delete
expect SORT:2 = NUMBER OF INVENTORY)"),
            "");
}

// Sorted by the wrong group, or by none, each record would have a subtotal of its own. A day that looks like
// a total would be printed as an amount.
TEST(designer_day, a_wrong_group_or_total_leaves_nothing_behind) {
  const sample_company company;
  // The slip SUN leaves SUM unknown until the total is renamed; then the subtotal takes the mask
  // of its column. After that the group changes several times, and data, mask and order must
  // follow each time. <<a0>> marks a mask in bold: once the user has typed a plain ~, the mask for
  // the date comes without it, so the user's choice survives the change. An order that would split
  // the groups is met with a message, and the group's field is kept in it.
  EXPECT_EQ(company.play(new_report("Daily | daily") + R"(
enter TOTAL OF NV | SUN         # a slip
go BMASK:1
press End Shift+Home
enter ###,###^##
click Subtotals
go SDATA:1
enter SUM
message SUM
click Body
go BTOTAL:1
press End Shift+Home
enter SUM
click Subtotals
expect SMASK:1 = <<a0>>###,###^##
go SDATA:1
press End Shift+Home
enter OLD(DATE OF NV)
expect SMASK:1 = <<a0>>' /  /   '
go SBREAK:1
enter DATE OF NV
go SBREAK:1
press End Shift+Home
enter NAME OF NAME
expect SDATA:1 = OLD(NAME OF NAME)
expect SMASK:1 = <<a0>>~
go SMASK:1
press End Shift+Home
enter ~                         # not in bold, and so it stays
click Select
expect SORT:1 = NAME OF NAME
expect SORT:2 empty
click Subtotals
go SBREAK:1
press End Shift+Home
enter DATE OF NV
expect SMASK:1 = ' /  /   '
click Select
expect SORT:1 = DATE OF NV
go SORT:1
press End Shift+Home
enter NAME OF NAME
message come again for each NAME OF NAME
expect SORT:2 = DATE OF NV
press F10
message Saved
click Subtotals
expect SBREAK:1 = CHANGED(DATE OF NV)
go SBREAK:1
press End Shift+Home
enter NAME OF NAME
go SBREAK:1
press End Shift+Home
enter NUMBER OF NV
click Select
expect SORT:1 = NAME OF NAME
expect SORT:2 = NUMBER OF NV

# Below one invoice stands one name. A day has several: it comes before the user's own order
click Subtotals
go SBREAK:1
press End Shift+Home
enter DATE OF NV
click Select
expect SORT:1 = DATE OF NV
expect SORT:2 = NAME OF NAME
expect SORT:3 empty
click Subtotals
go SBREAK:1
press Ctrl+Delete
click Select
expect SORT:1 = NAME OF NAME
expect SORT:2 empty)"),
            "");
  // The outer group is changed last, yet its field has to stay before that of the inner one: CITY
  // must not come first in the order just because it was entered earlier.
  EXPECT_EQ(company.play(new_report("Cities | cities") + R"(
enter TOTAL OF NV
click Subtotals
go SBREAK:1
enter DATE OF NV
click Next one
go SBREAK:1
enter CITY OF NAME
click Previous one
go SBREAK:1
press End Shift+Home
enter NAME OF NAME
click Select
expect SORT:1 = NAME OF NAME
expect SORT:2 = CITY OF NAME)"),
            "")
      << "a group stays within the one whose data was put right";
  // SUM is accepted with a message before any total has that name, and must work once the column's
  // total is renamed. Its target shows this: 300 becomes 300.00 only when the sum is known to be
  // an amount. Sorting and choosing records by it stay refused, because both happen before
  // anything is added up.
  EXPECT_EQ(company.play(new_report("Large | large") + R"(
enter TOTAL OF NV | SUN
click Subtotals
go SBREAK:1
enter SUM
message SUM
answer
go SDATA:1
enter SUM
message SUM
answer
go SBREAK:1
press End Shift+Home
enter NAME OF NAME
expect SDATA:1 = SUM
go SBREAK:2
enter SUM
message SUM
answer
go SOPER:2
enter >
go STARGET:2
enter 300
click Body
go BTOTAL:1
press End Shift+Home
enter SUM
press F10
message Saved
click Subtotals
expect STARGET:2 = 300.00

# No sum is known before its records are printed
click Select
go SORT:2
enter SUM
message Nothing can be sorted by it
answer
go FDATA:3
enter SUM
message Groups are chosen by it
answer

# A condition that is typed in one piece
go FDATA:4
enter NAME OF NAME = Ruth Baker
expect FDATA:4 = NAME OF NAME
expect FOPER:4 = =
expect FTARGET:4 = "Ruth Baker"
go FDATA:5
enter TOTAL OF NV>=100
expect FOPER:5 = >=
expect FTARGET:5 = 100.00
go FDATA:6
enter CITY OF NAME
go FTARGET:6
enter Mar*
message A * stands for itself here
answer
go FTARGET:6
enter Marlow or Elkford
message Several values need a line each)"),
            "");
}

TEST(designer_day, totals_stay_below_their_columns_when_others_come_and_go) {
  const sample_company company;
  // The new column takes over the place at 33, and the one that stood there moves by 14 to 47: 12
  // characters for an amount like #,###,###^## and two blanks.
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
  // A sum is kept in line with the right end of its column, not with its start. At first it begins
  // at 72, one before its column at 73, being one character wider. With the mask of 17 characters
  // from 59 on, the column ends before 76, and so does a sum of 13 characters that begins at 63.
  EXPECT_EQ(company.play(R"(
open RG REPORT
go FILE
enter SALES
click Subtotals
expect SDATA:2 = SALES
expect SCOL:2 = 68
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
  // Column 0 keeps the code from being printed, though the report still needs it to make one group
  // for each customer. The label itself is made of subtotal fields. The second begins at 33 in the
  // same row, so name and address come out on one line here.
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
  // The whole printout is compared: neither the code BAKER nor a title may stand beside the label.
  EXPECT_EQ(words_in_report(company), "Ruth Baker Cedar Hollow, IA 50611\n");
}

// To write on, or to part rows: neither may strike out what stands beside it, or push it away.
TEST(designer_day, rules_have_their_own_room) {
  const sample_company company;
  // LINE(12) is given its full width: it begins at 23, and the next column at 23 + 12 + 2 = 37. A
  // line of 60 doesn't fit beside other data, so it goes to a row of its own, 2, and what is
  // entered after it to row 3.
  ASSERT_EQ(company.play(new_report("Counted | counted") + R"(
enter NUMBER OF INVENTORY
go BDATA:2
enter LINE(12)
go BDATA:3
enter UNIT OF INVENTORY
expect BCOL:2 = 23
expect BCOL:3 = 37
click Header
go HDATA:1
enter COMPANY OF SYSTEM
go HDATA:2
enter LINE(60)
expect HROW:2 = 2
click Subtotals
go SKIND
enter 2
go SMASK:1
enter Counted by
go SDATA:2
enter LINE(60)
expect SROW:2 = 2
go SMASK:3
enter on
expect SROW:3 = 3
click Select
go FDATA:1
enter NUMBER OF INVENTORY
go FTARGET:1
enter FEED
press Shift+F10
expect screen PREVIEW
press F9
expect screen RG_REPORT
press F7
press F10
press F9)"),
            "");
  EXPECT_EQ(words_in_report(company), "Cedar Hollow Farm & Garden\nItem Unit\nFEED bag\nCounted by\non\n");
}

// The index holds the account's record. What a receipt pays may be any document: it's known by its number.
TEST(designer_day, accounts_and_documents_are_told_by_their_numbers) {
  const sample_company company;
  // A number in quotes keeps its leading zeros, so 0017 stays "0017". For an account the designer
  // writes find_gl("1100") instead, as the index holds the record and not the number. Such an
  // index has no range from one account to another: FROM fills TO with the same record, and 1200
  // is refused there.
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
  // Without blanks, number and amount run together: 1003 and 53.50, 1002 and 560.00, 900 and
  // 96.30. ends_with also makes sure that nothing else is printed after them.
  EXPECT_TRUE(report.ends_with("\n100353.50\n1002560.00\n90096.30\n")) << report;
}

TEST(designer_day, nobody_replaces_what_another_has_filed_meanwhile) {
  const sample_company company;
  // The second designer is opened over the first, which still holds the report as it was before
  // DATE OF NV was added. When the first files again, it has to notice the change. Answering N
  // leaves the other's version in place, and the screen can then be left without another question.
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
  // After the N, the form must still do its own work: STATEMENT is opened and prints a balance
  // sheet, in which the search finds ASSETS. A list of customers' codes filed in its place would
  // fail there.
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
  // Makes two users who differ in one right: petra may make reports, paul may not. USER is empty
  // at the end when both were filed.
  ASSERT_EQ(company.play(R"(open USERS
enter petra | | secret | secret
click REPORTS
press F10
enter paul | | secret | secret
press F10
expect USER empty)"),
            "");
  // The second argument is the user as whom the script is played. Without the right, the designer
  // doesn't open at all, and the menu comes back.
  EXPECT_EQ(company.play("open RG REPORT\nmessage don't have the right\nanswer\nexpect menu", "PAUL"), "");
  // The right to the designer isn't one to all data. PY can be typed, but filing the report is
  // refused; with a field of NV in its place, the same report is saved.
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

}
