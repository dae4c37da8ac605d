// Totals and subtotals of the reports that the designer makes.
#include <random>
#include "tables/emp.h"
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/name.h"
#include "tables/py.h"
#include "tables/tj.h"
#include "tables/vb.h"
#include "tests/fixtures/designed_reports.h"

namespace {

TEST_F(designer, sales_by_customer_add_up) {
  EXPECT_EQ(printed(sales_by_customer()),
            "T1         T2          T3              T4\n"
            "1003       03/15/2026  Anna Ash               -5.00\n"
            "                       Anna Ash               -5.00\n"
            "1001       01/15/2026  bert Birch            125.50\n"
            "1002       02/15/2026  bert Birch          1,234.56\n"
            "1004       04/15/2026  bert Birch              7.01\n"
            "                       bert Birch          1,367.07\n"
            "                       All                 1,362.07\n");
}

// Which of two records with the same name comes first isn't told.
static std::vector<std::string> sorted_lines(const std::string& text) {
  // Order is forgiven here, but nothing else: a line that is missing, doubled or changed still
  // makes the two lists differ. Where the order is known, compare the text itself.
  std::vector<std::string> lines = parted(text, '\n');
  std::ranges::sort(lines);
  return lines;
}

// Customers may have the same name.
TEST_F(designer, each_customer_has_a_subtotal_of_his_own) {
  // Two customers called Anna Ash have 10.00 and -5.00 + 1.00 = -4.00. Grouped by the name alone
  // they would share one line of 6.00. Detail S leaves the invoices out.
  const mlDMA other = put_name(db, "ANNA2", "Anna Ash");
  put_invoice(db, "1005", other, date_text_to_day("02202026"), {1000});
  put_invoice(db, "1006", anna, date_text_to_day("05152026"), {100});
  report_definition d = sales_by_customer();
  d.put(report_field::detail, 1, "S");
  EXPECT_EQ(sorted_lines(printed(d)), sorted_lines("T1         T2          T3              T4\n"
                                                   "                       Anna Ash               10.00\n"
                                                   "                       Anna Ash               -4.00\n"
                                                   "                       bert Birch          1,367.07\n"
                                                   "                       All                 1,373.07\n"));
  d.put(sort_data, 1, "CODE OF NAME");  // ANNA, ANNA2, BERT
  EXPECT_EQ(printed(d),
            "T1         T2          T3              T4\n"
            "                       Anna Ash               -4.00\n"
            "                       Anna Ash               10.00\n"
            "                       bert Birch          1,367.07\n"
            "                       All                 1,373.07\n");
}

// Two kinds of gloves are both called that: each has its own sum of what was sold, and of what is there.
TEST_F(designer, each_item_has_a_subtotal_of_its_own) {
  const mlDMA invoice = put_invoice(db, "1005", anna, date_text_to_day("02202026"), {1000, 200, 30, 4});
  record_buffer* r = rcredl(db, invoice);
  int line = 0;
  for (const char* number : {"G-1", "G-2"}) {
    const mlDMA item = add(inventory::table, {number, "Gloves"});
    for (int n = 0; n < 2; ++n) occ_put_value(r, nv::value::item, ++line, item);
    record_buffer* stocked = rcredl(db, item);
    for (int entry = 1; entry <= 2; ++entry) {
      // line is 2 after the first item and 4 after the second, and the figures have four decimals.
      // G-1 gets two entries of 2.0000 at 1.0000, worth 4.00, and G-2 two of 4.0000, worth 8.00.
      occ_put_text(stocked, inventory::text::stock, entry, std::to_string(line * 10000).c_str());
      occ_put_text(stocked, inventory::text::stock_cost, entry, "10000");
    }
    rcwrtd(db, stocked);
  }
  rcwrtd(db, r);
  const auto sums = [&](const char* summed) {
    report_definition d;
    d.put(report_field::detail, 1, "S");
    add_column(d, 1, "DESCRIPTION OF INVENTORY", "'      '");
    add_column(d, 10, summed, "###^##", "TOT");
    d.put(sort_data, 1, "DESCRIPTION OF INVENTORY");
    d.pages.emplace_back().put(break_data, 1, "CHANGED(DESCRIPTION OF INVENTORY)");
    add_item(d.pages[0], 1, 1, "OLD(DESCRIPTION OF INVENTORY)", "'      '");
    add_item(d.pages[0], 1, 10, "TOT", "###^##");
    return sorted_lines(printed(d));
  };
  EXPECT_EQ(sums("AMOUNT OF NV"), sorted_lines("T1       T2\n"
                                               "         1362.07\n"
                                               "Gloves    12.00\n"
                                               "Gloves     0.34\n"));
  // Both items stand on two lines of the invoice, so counted by lines their stock would be worth
  // 8.00 and 16.00.
  EXPECT_EQ(sums("STOCK VALUE OF INVENTORY"), sorted_lines("T1       T2\n"
                                                           "Gloves     4.00\n"
                                                           "Gloves     8.00\n"));
}

// The total is renamed to DATE, which is also a field of NV. At first nothing may change in print;
// then the condition DATE >= 600 has to mean the sum. Anna's -5.00 falls short and her subtotal
// goes, but her invoice is still printed and counted in All.
TEST_F(designer, a_total_may_be_called_like_a_field) {
  report_definition d = sales_by_customer();
  d.put(total, 4, "DATE");
  for (subtotal_page& page : d.pages) page.put(item_data, 2, "DATE");
  EXPECT_EQ(printed(d), printed(sales_by_customer()));
  subtotal_page& of_customer = d.pages[0];
  of_customer.put(break_link, 1, "AND");
  of_customer.put(break_data, 2, "DATE");
  of_customer.put(break_operator, 2, ">=");
  of_customer.put(target_data, 2, "600");
  EXPECT_EQ(printed(d),
            "T1         T2          T3              T4\n"
            "1003       03/15/2026  Anna Ash               -5.00\n"
            "1001       01/15/2026  bert Birch            125.50\n"
            "1002       02/15/2026  bert Birch          1,234.56\n"
            "1004       04/15/2026  bert Birch              7.01\n"
            "                       bert Birch          1,367.07\n"
            "                       All                 1,362.07\n");
}

// The sums below a list of those who bought for 5.00 or more in a month are theirs alone.
TEST_F(designer, a_list_of_large_sums_adds_up_to_what_it_lists) {
  put_invoice(db, "1005", anna, date_text_to_day("02202026"), {1000, 200});
  put_invoice(db, "1006", anna, date_text_to_day("04202026"), {300});
  report_definition d = sales_by_customer();
  d.put(report_field::detail, 1, "S");
  d.put(sort_data, 1, "DATE OF NV");
  d.put(sort_data, 2, "NAME OF NAME");
  // A customer's line is printed if his sum within the month is 5.00 or more. Anna's 12.00 in
  // February passes, her -5.00 in March and 3.00 in April don't.
  subtotal_page& of_customer = d.pages[0];
  of_customer.put(break_link, 1, "AND");
  of_customer.put(break_data, 2, "TOT");
  of_customer.put(break_operator, 2, ">=");
  of_customer.put(target_data, 2, "5.00");
  // The month goes in front because outer groups come first in pages. emplace moves the pages
  // behind it, so of_customer, a reference to the former first page, isn't to be used from here
  // on.
  subtotal_page& of_month = *d.pages.emplace(d.pages.begin());
  of_month.put(break_data, 1, "CHANGED(stodt(DATE OF NV)[1;2])");
  add_item(of_month, 1, 24, "", "Month");
  add_item(of_month, 1, 40, "TOT", "#,###,###^##");
  // With subtotals alone, the sums take what is listed: March shows 0.00, April 7.01 without
  // Anna's 3.00, and the whole is 125.50 + 1,246.56 + 0.00 + 7.01 = 1,379.07.
  EXPECT_EQ(printed(d),
            "T1         T2          T3              T4\n"
            "                       bert Birch            125.50\n"
            "                       Month                 125.50\n"
            "                       Anna Ash               12.00\n"
            "                       bert Birch          1,234.56\n"
            "                       Month               1,246.56\n"
            "                       Month                   0.00\n"
            "                       bert Birch              7.01\n"
            "                       Month                   7.01\n"
            "                       All                 1,379.07\n");
  d.put(report_field::detail, 1, "D");  // where each invoice stands there, it counts
  EXPECT_NE(printed(d).find("All                 1,377.07"), std::string::npos) << printed(d);
  // What they may owe is told beside each invoice, and counts once for the month and the report.
  put_invoice(db, "1007", put_name(db, "CARA", "Cara Cole"), date_text_to_day("02252026"), {300});
  // The customer record is written first, since the name has to hold what rcwrt returns for it.
  // The limits are in cents, so Cara's is 30,000.00: her 3.00 in February isn't listed, and if her
  // limit were counted anyway, it would stand out in the sums.
  for (const auto& [code, limit] : {std::pair{"ANNA", 10000}, {"BERT", 200000}, {"CARA", 3000000}}) {
    const record_ptr customer(rcalc(db, dadfil(db, ar::table)));
    put_number_in(customer.get(), ar::text::credit_limit, 1, limit);
    record_ptr name(rcredl(db, index_cursor(db, name::table, name::index::code).is(code).first()));
    occ_put_value(name.get(), name::value::customer, 1, rcwrt(db, customer.get()));
    ASSERT_TRUE(rcwrtd(db, name));
  }
  d.put(report_field::detail, 1, "S");
  add_column(d, 60, "CREDIT LIMIT OF AR", "#,###,###^##", "MOST");
  for (subtotal_page& page : d.pages) page.put(item_data, 2, "MOST");
  // February has Anna's 100.00 and Bert's 2,000.00. The whole is 2,100.00 as well, since Bert's
  // limit counts once though he is listed in three months; the months added up would give
  // 6,100.00.
  EXPECT_EQ(printed(d),
            "T1         T2          T3              T4                  T5\n"
            "                       bert Birch          2,000.00\n"
            "                       Month               2,000.00\n"
            "                       Anna Ash              100.00\n"
            "                       bert Birch          2,000.00\n"
            "                       Month               2,100.00\n"
            "                       Month                   0.00\n"
            "                       bert Birch          2,000.00\n"
            "                       Month               2,000.00\n"
            "                       All                 2,100.00\n");
}

// TAX / SALES is no name but reads like a formula on the total before it. SALES still has to print
// its own 1,362.07. The page with controls 2 is the one at the end of the report.
TEST_F(designer, a_total_without_a_proper_name_leaves_the_others_alone) {
  report_definition d;
  add_column(d, 1, "TOTAL OF NV", "#,###^##", "SALES");
  add_column(d, 11, "TAX OF NV", "#,###^##", "TAX / SALES");
  subtotal_page& of_all = d.pages.emplace_back();
  of_all.put(controls, 1, "2");
  add_item(of_all, 1, 1, "SALES", "SUM #,###^##");
  EXPECT_NE(printed(d).find("SUM 1,362.07"), std::string::npos) << printed(d);
}

// Customers within days, and the foot of each page, all print TOT. A customer's group ends with the day, also
// where the next day begins with him; one that isn't printed adds nothing to the next.
TEST_F(designer, each_subtotal_has_its_own_sum) {
  report_definition d = sales_by_customer();
  d.put(sort_data, 1, "DATE OF NV");
  d.put(sort_data, 2, "NAME OF NAME");
  subtotal_page &of_customer = d.pages[0], of_day, foot;
  of_customer.put(break_link, 1, "AND");
  // A customer's line is printed for sums above 0. Anna's -5.00 goes unprinted and yet has to be
  // cleared before Bert's next group, or that would show 2.01 instead of 7.01.
  of_customer.put(break_data, 2, "TOT");
  of_customer.put(break_operator, 2, ">");
  of_customer.put(target_data, 2, "0");
  of_day.put(break_data, 1, "CHANGED(DATE OF NV)");
  add_item(of_day, 1, 12, "OLD(DATE OF NV)", "' /  /   '");
  add_item(of_day, 1, 40, "TOT", "#,###,###^##");
  foot.put(controls, 1, "1");
  add_item(foot, 1, 24, "", "Page");
  add_item(foot, 1, 40, "TOT", "#,###,###^##");
  // The list on the right is copied before the old pages are replaced, so of_customer, which
  // refers to one of them, and d.pages[1] may be named in it. of_customer isn't used afterwards.
  d.pages = {of_day, of_customer, foot, d.pages[1]};
  d.put(footer_line, 1, "8");
  EXPECT_EQ(printed(d),
            "T1         T2          T3              T4\n"
            "1001       01/15/2026  bert Birch            125.50\n"
            "                       bert Birch            125.50\n"
            "           01/15/2026                        125.50\n"
            "1002       02/15/2026  bert Birch          1,234.56\n"
            "                       bert Birch          1,234.56\n"
            "           02/15/2026                      1,234.56\n"
            "                       Page                1,360.06\n"
            "T1         T2          T3              T4\n"
            "1003       03/15/2026  Anna Ash               -5.00\n"
            "           03/15/2026                         -5.00\n"
            "1004       04/15/2026  bert Birch              7.01\n"
            "                       bert Birch              7.01\n"
            "           04/15/2026                          7.01\n"
            "                       Page                    2.01\n"
            "                       All                 1,362.07\n");
  // Groups may also end with a large invoice.
  report_definition large = sales_by_customer();
  // 1002 with 1,234.56 is the one invoice above 1,000.00. The break is a condition on the record
  // here instead of a change, and the whole must still hold the invoices that come after it.
  large.pages[0].put(break_data, 1, "TOTAL OF NV");
  large.pages[0].put(break_operator, 1, ">");
  large.pages[0].put(target_data, 1, "1000.00");
  EXPECT_TRUE(printed(large).ends_with("All                 1,362.07\n")) << printed(large);
}

// Months within customers: the second begins with the month that the first ended with.
TEST_F(designer, a_group_by_part_of_the_sorted_data_ends_with_the_outer_one) {
  put_invoice(db, "1005", put_name(db, "CARA", "Cara Cole"), date_text_to_day("04202026"), {1000});
  report_definition d = sales_by_customer();
  d.put(sort_data, 2, "DATE OF NV");
  d.put(report_field::detail, 1, "S");
  subtotal_page of_month;
  of_month.put(break_data, 1, "stodt(DATE OF NV)[1;2]");
  add_item(of_month, 1, 12, "OLD(DATE OF NV)", "' /  /   '");
  add_item(of_month, 1, 40, "TOT", "#,###,###^##");
  // Between the customer and the page called All, the month becomes the inner group. Its break is
  // a bare expression without CHANGED, and settle_subtotals has to see to it that a month also
  // ends with its customer.
  d.pages.insert(d.pages.begin() + 1, of_month);
  settle_subtotals(d, lookup);
  // Bert ends with April and Cara begins with it. Their 7.01 and 10.00 stand apart, where a break
  // on the month alone would print 17.01.
  EXPECT_EQ(printed(d),
            "T1         T2          T3              T4\n"
            "           03/15/2026                         -5.00\n"
            "                       Anna Ash               -5.00\n"
            "           01/15/2026                        125.50\n"
            "           02/15/2026                      1,234.56\n"
            "           04/15/2026                          7.01\n"
            "                       bert Birch          1,367.07\n"
            "           04/20/2026                         10.00\n"
            "                       Cara Cole              10.00\n"
            "                       All                 1,372.07\n");
  const std::string by_name = printed(d);
  d.put(sort_data, 1, "CODE OF NAME");
  d.pages[0].put(break_data, 1, "NAME OF NAME");
  settle_subtotals(d, lookup);
  EXPECT_EQ(printed(d), by_name);
}

// Customers within months: Bert has bought before Anna and after her, and last December comes first.
TEST_F(designer, a_group_within_months_has_all_days_of_the_month) {
  put_invoice(db, "1005", anna, date_text_to_day("01202026"), {1000});
  put_invoice(db, "1006", bert, date_text_to_day("01252026"), {2000});
  put_invoice(db, "1007", bert, date_text_to_day("12302025"), {3000});
  report_definition d = sales_by_customer();
  d.put(sort_data, 1, "DATE OF NV");
  d.put(sort_data, 2, "NAME OF NAME");
  subtotal_page of_month;
  of_month.put(break_data, 1, "stodt(DATE OF NV)[1;2]");
  add_item(of_month, 1, 12, "stodt(DATE OF NV)[1;2]", "~");
  add_item(of_month, 1, 40, "TOT", "#,###,###^##");
  // The month goes in front of the customer as the outer group. The sorting still names the whole
  // date before the name, and taken literally it would put Anna's 20th between Bert's 15th and
  // 25th and split him into two groups.
  d.pages.insert(d.pages.begin(), of_month);
  d.put(filter_data, 1, "DATE OF NV");
  d.put(filter_operator, 1, "<");
  d.put(filter_target, 1, "\"02/01/2026\"");
  settle_subtotals(d, lookup);
  // January holds 10.00 + 125.50 + 20.00 = 155.50, with Bert's 145.50 in one piece. December comes
  // first, for its year is earlier though its number is higher. The filter drops the fixture's
  // invoices from February on.
  EXPECT_EQ(printed(d),
            "T1         T2          T3              T4\n"
            "1007       12/30/2025  bert Birch             30.00\n"
            "                       bert Birch             30.00\n"
            "           12                                 30.00\n"
            "1005       01/20/2026  Anna Ash               10.00\n"
            "                       Anna Ash               10.00\n"
            "1001       01/15/2026  bert Birch            125.50\n"
            "1006       01/25/2026  bert Birch             20.00\n"
            "                       bert Birch            145.50\n"
            "           01                                155.50\n"
            "                       All                   185.50\n");
}

// Laid out first, a year still has its quarters above it. (12 + 2) / 3 is the fourth.
TEST_F(designer, a_year_stands_below_its_quarters) {
  put_invoice(db, "1005", bert, date_text_to_day("12302025"), {3000});
  report_definition d;
  add_column(d, 12, "TOTAL OF NV", "#,###,###^##", "TOT");
  d.put(report_field::detail, 1, "S");
  d.put(sort_data, 1, "DATE OF NV");
  // Characters 5 to 8 of the date are the year. The quarter drops its fraction: January gives 3 /
  // 3 = 1, March 5 / 3 = 1 and April 6 / 3 = 2. The year's page is made first and so is the outer
  // group, whose line prints below.
  for (const char* group : {"stodt(DATE OF NV)[5;4]", "(stodt(DATE OF NV)[1;2] + 2) / 3"}) {
    subtotal_page& page = d.pages.emplace_back();
    page.put(break_data, 1, group);
    add_item(page, 1, 1, group, "####");
    add_item(page, 1, 12, "TOT", "#,###,###^##");
  }
  settle_subtotals(d, lookup);
  EXPECT_EQ(printed(d),
            "           T1\n"
            "   4              30.00\n"
            "2025              30.00\n"
            "   1           1,355.06\n"
            "   2               7.01\n"
            "2026           1,362.07\n");
}

// Beside a sum stands whose it is, also where a clerk has typed no OLD and no CHANGED.
TEST_F(designer, a_subtotal_tells_of_its_own_group) {
  report_definition d = sales_by_customer();
  for (const int field : {break_data, item_data}) d.pages[0].put(field, 1, "NAME OF NAME");
  settle_subtotals(d, lookup);
  EXPECT_EQ(printed(d), printed(sales_by_customer()));
  d.pages[0].put(controls, 1, "7");  // now it stands above the group
  settle_subtotals(d, lookup);
  // Above the group, the record at hand is already one of its own, so the item reads as typed.
  // Below it, the next customer's record may be at hand, and there OLD is needed.
  EXPECT_EQ(d.pages[0].text(item_data, 1), "NAME OF NAME");
  d.pages[0].put(controls, 1, "");
  d.pages[0].put(item_data, 1, "\"Sum of \" + NAME OF NAME");
  settle_subtotals(d, lookup);
  EXPECT_NE(printed(d).find("Sum of Anna As         -5.00"), std::string::npos) << printed(d);
}

// An invoice stands in several groups then: each counts its total once, and so does the whole report.
TEST_F(designer, sorted_by_its_lines_a_record_counts_once) {
  report_definition d;
  add_column(d, 1, "NUMBER OF NV", "'    '");
  add_column(d, 10, "AMOUNT OF NV", "#,###,###^##", "LINES");
  add_column(d, 25, "TOTAL OF NV", "#,###,###^##", "TOT");
  d.put(sort_data, 1, "DESCRIPTION OF NV");
  subtotal_page& of_group = d.pages.emplace_back();
  of_group.put(break_data, 1, "CHANGED(DESCRIPTION OF NV)");
  add_item(of_group, 1, 1, "OLD(DESCRIPTION OF NV)", "'      '");
  subtotal_page& of_all = d.pages.emplace_back();
  of_all.put(controls, 1, "2");
  for (subtotal_page& page : d.pages) {
    add_item(page, 1, 10, "LINES", "#,###,###^##");
    add_item(page, 1, 25, "TOT", "#,###,###^##");
  }
  EXPECT_EQ(printed(d),
            "T1       T2             T3\n"
            "1001           100.00         125.50\n"
            "1002         1,234.56       1,234.56\n"
            "1003            -5.00          -5.00\n"
            "1004             7.00           7.01\n"
            "Line 1       1,336.56       1,362.07\n"
            "1001            25.50         125.50\n"
            "1004             0.00           7.01\n"
            "Line 2          25.50         132.51\n"
            "1004             0.01           7.01\n"
            "Line 3           0.01           7.01\n"
            "             1,362.07       1,362.07\n");
  d.put(exports, 1, "Y");
  d.put(export_type, 1, "C");
  EXPECT_TRUE(printed(d).ends_with("1001,25.50,125.50\n1004,0.00,7.01\n1004,0.01,7.01\n")) << printed(d);
}

// Each check pays it for a period of its own.
TEST_F(designer, a_salary_beside_paychecks_adds_up) {
  // 1,500.00 twice is 3,000.00. A credit limit counts once for its customer however many invoices
  // he has; a salary belongs to the employee in the same way but is added for each paycheck.
  const mlDMA employee = add(emp::table, {"WADE"});
  edit(employee, [](record_buffer* r) { put_fixed_int(r, emp::fixed::salary, 150000); });
  for (const char* number : {"1", "2"})
    edit(add(py::table, {number}),
         [&](record_buffer* r) { occ_put_value(r, py::value::employee, 1, employee); });
  report_definition d;
  add_column(d, 1, "NUMBER OF PY", "'    '");
  add_column(d, 10, "SALARY OF EMP", "#,###,###^##", "TOT");
  subtotal_page& of_all = d.pages.emplace_back();
  of_all.put(controls, 1, "2");
  add_item(of_all, 1, 10, "TOT", "#,###,###^##");
  EXPECT_TRUE(printed(d).ends_with("3,000.00\n")) << printed(d);
}

TEST_F(designer, stock_from_several_purchases_is_one_figure) {
  const mlDMA apple = add(inventory::table, {"APPLE"}), pear = add(inventory::table, {"PEAR"});
  record_buffer* r = rcredl(db, apple);
  for (const auto& [entry, quantity, cost] : {std::tuple{1, "20000", "15033"}, {2, "30000", "10050"}}) {
    occ_put_text(r, inventory::text::stock, entry, quantity);
    occ_put_text(r, inventory::text::stock_cost, entry, cost);
  }
  rcwrtd(db, r);
  r = rcredl(db, add(inventory::table, {"FRUIT"}));  // all of them together
  occ_put_text(r, inventory::text::stock, 1, "50000");
  occ_put_text(r, inventory::text::category, 1, "FRUIT");
  put_fixed_int(r, inventory::fixed::flags, inventory::flags::no_stock);
  rcwrtd(db, r);
  record_buffer* order = rcalc(db, dadfil(db, ko::table));
  occ_put_text(order, ko::text::number, 1, "7");
  occ_put_value(order, ko::value::item, 1, pear);
  occ_put_value(order, ko::value::item, 2, apple);
  rcwrtd(db, order);
  const auto shown = [&](const char* first, const char* file) {
    report_definition d;
    add_column(d, 1, first, "'     '");
    add_column(d, 8, (std::string("STOCK OF ") + file).c_str(), "###^####");
    add_column(d, 18, (std::string("STOCK VALUE OF ") + file).c_str(), "###^##");
    add_column(d, 26, (std::string("ON HAND OF ") + file).c_str(), "###^####");
    const std::string all = printed(d);
    return all.substr(all.find('\n') + 1);
  };
  // APPLE is worth 3.0066 + 3.0150 = 6.0216. The second entry shows 3.01, though 3.0150 rounds to
  // 3.02 by itself, so that the two add up to the item's 6.02. On hand is the sum of both entries
  // and stands in the first row.
  EXPECT_EQ(shown("NUMBER OF INVENTORY", "INVENTORY"),
            "APPLE    2.0000    3.01    5.0000\n         3.0000    3.01\n"
            "FRUIT    5.0000    0.00    0.0000\nPEAR     0.0000    0.00    0.0000\n");
  EXPECT_EQ(shown("NUMBER OF KO", "INVENTORY"),
            "7        0.0000    0.00    0.0000\n         5.0000    6.02    5.0000\n");
  report_definition of_line;
  add_column(of_line, 1, "ITEM(2) OF KO->STOCK OF INVENTORY", "###^####");
  EXPECT_TRUE(printed(of_line).ends_with("  5.0000\n")) << printed(of_line);
  report_definition worth;  // with two of its eight decimals
  add_column(worth, 1, "STOCK OF INVENTORY * STOCK COST OF INVENTORY", "###^##");
  // The product above belongs to the entry and is rounded for itself, 3.01 and 3.02. This quotient
  // belongs to the item, 6.0216 / 5 = 1.2043, and is printed once as 1.20.
  add_column(worth, 9, "ON HAND VALUE OF INVENTORY / ON HAND OF INVENTORY", "###^##");
  EXPECT_TRUE(printed(worth).starts_with("T1      T2\n  3.01    1.20\n  3.02\n")) << printed(worth);
  worth.put(filter_data, 1, worth.text(data, 2));
  worth.put(filter_operator, 1, ">");
  worth.put(filter_target, 1, "1.10");
  EXPECT_EQ(printed(worth), "T1      T2\n  3.01    1.20\n  3.02\n");
}

// An invoice of 125.50 has lines of 100.00 and 25.50: what it comes to counts once, not for each line.
TEST_F(designer, a_difference_of_a_total_and_its_lines_adds_up) {
  report_definition d;
  add_column(d, 1, "TOTAL OF NV", "#,###^##", "SALES");
  add_column(d, 11, "AMOUNT OF NV", "#,###^##", "LINES");
  add_column(d, 21, "SALES - LINES", "#,###^##", "REST");
  subtotal_page& of_all = d.pages.emplace_back();
  of_all.put(controls, 1, "2");
  add_item(of_all, 1, 21, "REST", "#,###^##");
  const std::string text = printed(d);
  // SALES counts with the invoice's first line and is nothing on the next: 125.50 - 100.00 =
  // 25.50, then 0.00 - 25.50 = -25.50. So REST adds up to 0.00, where taking the total for both
  // lines would leave 125.50.
  EXPECT_TRUE(
      text.starts_with("T1        T2        T3\n"
                       "  125.50    100.00     25.50\n"
                       "             25.50    -25.50\n"))
      << text;
  EXPECT_TRUE(text.ends_with("\n                        0.00\n")) << text;
  report_definition file_of_all = d;
  file_of_all.put(exports, 1, "Y");
  file_of_all.put(export_type, 1, "C");
  add_column(file_of_all, 31, "REST + TOTAL OF NV - AMOUNT OF NV", "#,###^##");  // what is left so far
  // In the file a record is one row, and the values of its lines are parted by semicolons. The
  // last column shows what is left behind each line: 125.50 - 100.00 = 25.50, then 0.00; for 1004
  // it is 0.01, 0.01 and 0.00.
  EXPECT_EQ(printed(file_of_all),
            "125.50,100.00;25.50,25.50;-25.50,25.50;0.00\n1234.56,1234.56,0.00,0.00\n"
            "-5.00,-5.00,0.00,0.00\n7.01,7.00;0.00;0.01,0.01;0.00;-0.01,0.01;0.01;0.00\n");
  d.put(sort_data, 1, "AMOUNT OF NV");
  EXPECT_TRUE(printed(d).ends_with("\n                        0.00\n")) << printed(d);
}

// What is reckoned with the invoice's total counts once for it, and a line's share of it for each line.
TEST_F(designer, what_is_reckoned_with_a_total_counts_once_for_each_invoice) {
  enum { in_order, by_lines, into_file };
  // Returns the sum of a formula in cents, got in one of three ways: in the order of the records,
  // sorted by lines, or from a file. The file has no last line with a sum, so its values are added
  // up here.
  const auto cents_of = [&](const char* told, int way) {
    report_definition d;
    add_column(d, 1, told, "######^##", "SUM");
    if (way == by_lines) d.put(sort_data, 1, "AMOUNT OF NV");
    if (way == into_file) d.put(exports, 1, "Y");
    if (way == into_file) d.put(export_type, 1, "C");
    subtotal_page& of_all = d.pages.emplace_back();
    of_all.put(controls, 1, "2");
    add_item(of_all, 1, 1, "SUM", "######^##");
    std::string all = printed(d);
    std::ranges::replace(all, ';', '\n');
    std::vector<std::string> values = parted(all, '\n');
    // Two pieces are kept: the sum, and the empty one behind the last line break, which atof reads
    // as 0.
    if (way != into_file) values.erase(values.begin(), values.end() - 2);  // but for the sum
    std::int64_t cents = 0;
    for (const std::string& value : values) cents += std::llround(std::atof(value.c_str()) * 100);
    return cents;
  };
  // The invoices come to 125.50, 1,234.56, -5.00 and 7.01, and so do their lines.
  constexpr std::pair<const char*, int> sums[] = {
      {"TOTAL OF NV - AMOUNT OF NV * 3", -272414},
      {"TOTAL OF NV - AMOUNT OF NV - 1.00", -400},
      {"(TOTAL OF NV - AMOUNT OF NV * 3) * 10 / 100", -27241},
      {"TOTAL OF NV / 5 - AMOUNT OF NV", -108966},
      {"(DATE OF NV > \"2/1/2026\") * (TOTAL OF NV - AMOUNT OF NV * 3)", -247314},
      {"IF TOTAL OF NV > 100.00 DATA = TOTAL OF NV - AMOUNT OF NV * 3 ELSE DATA = TOTAL OF NV", -271811},
      {"IF AMOUNT OF NV < 50.00 DATA = TOTAL OF NV", 12751},
      {"(AMOUNT OF NV < 50.00) * TOTAL OF NV", 12751},
      {"TOTAL OF NV + (AMOUNT OF NV < 50.00) * TOTAL OF NV", 148958},
      {"AMOUNT OF NV - (AMOUNT OF NV < 50.00) * (TOTAL OF NV - AMOUNT OF NV)", 126207},
      {"COST OF NV + AMOUNT OF NV", 136207},  // none of these lines has a cost
      {"COST OF NV + TOTAL OF NV", 136207},
      {"TOTAL OF NV * AMOUNT OF NV / TOTAL OF NV", 136207}};
  // Four invoices with seven lines tell the rules apart. The constant 1.00 comes off by invoice,
  // -4.00 and not -7.00. With AMOUNT < 50.00 as the condition, a total counts once if one of its
  // lines meets it: 125.50 - 5.00 + 7.01 = 127.51, although three lines of 1004 do.
  for (const auto& [told, cents] : sums)
    for (const int way : {in_order, by_lines, into_file})
      EXPECT_EQ(cents_of(told, way), cents) << told << way;

  // A bill has its amounts in its journal record.
  const mlDMA journal = add(tj::table, {}), bill = add(vb::table, {});
  edit(journal, [](record_buffer* r) {
    // The byte FF parts the entries of the field, here 40.00, 60.00 and the -100.00 that balances
    // them. The literal is broken behind FF, since a hex escape would take the digits after it for
    // its own.
    occ_put_text(r, tj::text::amount, 0,
                 "4000\xFF"
                 "6000\xFF-10000");
  });
  edit(bill, [&](record_buffer* r) {
    occ_put_value(r, vb::value::journal, 1, journal);
    occ_put_text(r, vb::text::line_posting, 0,
                 "1\xFF"
                 "2");
    occ_put_text(r, vb::text::account_posting, 1, "3");
    occ_put_text(r, vb::text::number, 1, "6001");
  });
  report_definition of_bills;
  add_column(of_bills, 1, "TOTAL OF VB * 2 - AMOUNT OF VB", "#,###^##");
  // The total of 100.00 counts with the first line: 200.00 - 40.00 = 160.00, then 0.00 - 60.00 =
  // -60.00.
  EXPECT_EQ(printed(of_bills), "T1\n  160.00\n  -60.00\n");

  // A paycheck's gross pay is reckoned from what it has added to the employee.
  edit(add(py::table, {"9001"}), [](record_buffer* r) {
    occ_put_text(r, py::text::units, 0,
                 "800\xFF"
                 "50");
    occ_put_text(r, py::text::added, 1, "T-24 120000");
  });
  report_definition of_paychecks;
  add_column(of_paychecks, 1, "GROSS OF PY", "#,###^##");
  add_column(of_paychecks, 11, "GROSS OF PY * 2 - UNITS OF PY * 10", "#,###^##");
  EXPECT_EQ(printed(of_paychecks), "T1        T2\n1,200.00  2,320.00\n             -5.00\n");
}

// "Who owes" adds up to the receivables: the invoice is paid by as much.
TEST_F(designer, a_credit_memo_that_is_taken_off_an_invoice_leaves_nothing_to_pay) {
  const mlDMA journal = add(tj::table, {}), memo = add(nv::table, {"1005"});
  edit(journal, [](record_buffer* r) { occ_put_text(r, tj::text::amount, 1, "-2500"); });
  // Both calls edit the same memo, so credited is what changes between them. at(5) is the memo's
  // line, behind the heading and the invoices 1001 to 1004; it throws if there are fewer lines.
  const auto open = [&](mlDMA credited) {
    edit(memo, [&](record_buffer* r) {
      occ_put_value(r, nv::value::journal, 1, journal);
      occ_put_value(r, nv::value::credited, 1, credited);
      occ_put_text(r, nv::text::account_posting, 1, "1");
      put_fixed_int(r, nv::fixed::flags, nv::flags::credit_memo);
    });
    report_definition d;
    add_column(d, 1, "NUMBER OF NV", "'        '");
    add_column(d, 12, "TOTAL OF NV - PAID OF NV", "#,###^##");
    return parted(printed(d), '\n').at(5);
  };
  EXPECT_EQ(open(0), "1005         -25.00");
  EXPECT_EQ(open(journal), "1005           0.00");
}

// Reports made by chance from all that can be listed print every record once, and their totals are the sums
// taken from the records.
TEST_F(designer, reports_made_by_chance_add_up) {
  // Without TEST_SECONDS the dice start from 1, so that a failure among the 150 reports can be
  // repeated. With it, they start from chance and go on for so many seconds.
  const char* const longer = std::getenv("TEST_SECONDS");
  std::mt19937 dice(longer ? std::random_device()() : 1);
  const std::uint32_t began = clock_ms();
  const auto below = [&](std::size_t n) { return static_cast<int>(dice() % n); };
  std::int64_t totals = 0;
  for (int n = 0; n < 30; ++n) {
    std::vector<std::int64_t> amounts;
    // One to four lines, about a third of them 0.00 and the others from -200.00 to 799.99, so that
    // zero and negative totals can occur too.
    for (int line = below(4); line >= 0; --line) amounts.push_back(below(3) ? below(100000) - 20000 : 0);
    put_invoice(db, std::to_string(2000 + n), below(2) ? anna : bert, 46000 + below(300), amounts);
  }
  std::vector<std::pair<std::string, std::int64_t>> invoices;
  index_cursor by_number(db, nv::table, nv::index::number);
  for (mlDMA at = by_number.all().first(); at; at = by_number.next()) {
    const record_ptr r(rcred(db, at));
    const record_ptr journal(rcred(db, occ_value(r.get(), nv::value::journal, 1)));
    std::int64_t total = 0;
    // The last posting is left out, as it is the customer's side and balances the others. Those
    // have the opposite sign of the sale, which is why they are subtracted.
    for (int line = 1; line < occ_count(journal.get(), tj::text::amount); ++line)
      total -= number_in(journal.get(), tj::text::amount, line);
    invoices.emplace_back(text_in(r.get(), nv::text::number), total);
    totals += total;
  }

  const std::vector<const data_entry*> fields = lookup.fields_of("NV"), of_names = lookup.fields_of("NAME");
  // Quotes, braces, backslashes and words of the report language: as masks, headings and labels
  // they must come through as mere text and not upset the program that is made from the
  // definition.
  const char* const texts[] = {"12\" pots", "BLACK OR WHITE", "{",       "}}",  "'",
                               "a \\ b",    "DEADLINE(5)",    "<<a0>>x", "50 %"};
  // The number tells how many times the invoices' sum the formula comes to. Three totals less the
  // lines make 2. For a total of 0 or less, the ELSE branch adds up the lines, which is the total
  // again.
  constexpr std::pair<const char*, int> multiples[] = {
      {"TOTAL OF NV * 3 - AMOUNT OF NV", 2},
      {"(TOTAL OF NV + AMOUNT OF NV) * 200 / 100", 4},
      {"ALL1 - ALL2 + ALL2", 1},
      {"IF TOTAL OF NV > 0 DATA = TOTAL OF NV * 2 - AMOUNT OF NV ELSE DATA = AMOUNT OF NV", 1},
      {"IF AMOUNT OF NV # 0 DATA = TOTAL OF NV", 1}};
  for (int tried = 0; longer ? clock_ms() - began < 1000u * std::atoi(longer) : tried < 150; ++tried) {
    report_definition d;
    int at = 1;
    for (int n = below(5); n >= 0; --n, at += 14) {
      const data_entry& e = below(3) ? *fields[below(fields.size())] : *of_names[below(of_names.size())];
      add_column(d, at, (e.field + " OF " + e.file).c_str(), below(4) ? e.mask.c_str() : texts[below(9)]);
      d.put(heading, d.lines(data), texts[below(9)]);
      if (!below(4)) d.put(hot_spot, d.lines(data), "Y");
      if (!below(4)) d.put(justify, d.lines(data), below(2) ? "R" : "C");
    }
    add_column(d, at, "TOTAL OF NV", "#,###,###^##", "ALL1");
    add_column(d, at + 14, "AMOUNT OF NV", "#,###,###^##", "ALL2");
    const auto& [formula, multiple] = multiples[below(std::size(multiples))];
    add_column(d, at + 28, formula, "#,###,###^##", "ALL3");
    if (below(2)) {
      const data_entry& e = *fields[below(fields.size())];
      d.put(sort_data, 1, e.field + " OF NV");
      if (below(2)) d.put(sort_order, 1, "D");
    }
    // least is in cents, as is a target without a point: 12345 stands for 123.45, and the same
    // number is compared with the totals from the journals below.
    const std::int64_t least = below(50000);
    const bool filtered = below(2);
    if (filtered) {
      d.put(filter_data, 1, "TOTAL OF NV");
      d.put(filter_operator, 1, ">");
      d.put(filter_target, 1, std::to_string(least));
    }
    if (below(2)) {
      subtotal_page& page = d.pages.emplace_back();
      page.put(break_data, 1, "CHANGED(CUSTOMER OF NV)");
      add_item(page, 1, 1, "", texts[below(9)]);
      add_item(page, 1, 40, "ALL1", "#,###,###^##");
      add_item(page, 2, 1, "OLD(NAME OF NAME)", "/-----------/");
      add_item(page, 2, 20, "OLD(NUMBER OF NV)", "~");
      for (const int linked : {3, 4}) page.put(item_hot_spot, linked, below(2) ? "Y" : "");
    }
    const bool by_day = below(2);
    if (by_day) {
      subtotal_page& page = d.pages.emplace_back();
      page.put(break_data, 1, "CHANGED(DATE OF NV)");
      add_item(page, 1, 1, "ALL2", "DAY #######^##");
    }
    subtotal_page& finish = d.pages.emplace_back();
    finish.put(controls, 1, "2");
    // These masks have no commas, since atof would stop at the first one and read 1,234.56 as 1.
    // The words in front are what the sums are found by.
    add_item(finish, 2, 1, "ALL1", "SUMS #######^##");
    add_item(finish, 2, 30, "ALL2", "AND #######^##");
    add_item(finish, 2, 50, "ALL3", "MADE ########^##");
    d.put(gray_bar, 1, below(2) ? "Y" : "");
    d.put(double_space, 1, below(2) ? "Y" : "");

    std::int64_t expected = 0;
    int passed = 0;
    for (const auto& [number, total] : invoices)
      if (!filtered || total > least) {
        expected += total;
        ++passed;
      }
    const std::string text = printed(d);
    // This search goes from the end, and those for AND and MADE go on from here, so that nothing
    // in the rows above can be taken for the sums.
    const std::size_t sums = text.rfind("SUMS ");
    const auto cents = [&](std::size_t place) { return std::llround(std::atof(text.c_str() + place) * 100); };
    ASSERT_NE(sums, std::string::npos) << text << joined(d.items[data], '|') << joined(d.items[mask], '|');
    EXPECT_EQ(cents(sums + 5), expected) << text << program_of(d);
    EXPECT_EQ(cents(text.find("AND ", sums) + 4), expected) << text << program_of(d);
    EXPECT_EQ(cents(text.find("MADE ", sums) + 5), multiple * expected) << formula << text << program_of(d);
    std::int64_t of_days = 0;
    // ++day steps into the word that was found, so the next search finds the following one.
    // Without the page by day there is no such word, and the sum stays 0.
    for (std::size_t day = 0; (day = text.find("DAY ", day)) != std::string::npos; ++day)
      of_days += cents(day + 4);
    EXPECT_EQ(of_days, by_day ? expected : 0) << text << program_of(d);
    ASSERT_EQ(shown_texts(), "") << program_of(d);
    if (HasFailure()) break;
  }
}

}
