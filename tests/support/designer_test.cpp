// The report designer without its screen: definition files, references, and the programs that it makes.
#include <fstream>
#include <random>
#include "reportgen/definition_file.h"
#include "reportgen/amounts.h"
#include "reportgen/generator.h"
#include "reportgen/references.h"
#include "runner/running.h"
#include "scriptcomp/scriptcomp.h"
#include "tables/emp.h"
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/name.h"
#include "tables/py.h"
#include "tables/tj.h"
#include "tables/vb.h"
#include "tests/fixtures/reported_books.h"

using namespace report_field;

namespace {

struct designer : reported_books {
  data_lookup lookup;

  void SetUp() override {
    reported_books::SetUp();
    put_invoice(db, "1004", bert, date_text_to_day("04152026"), {700, 0, 1});
    lookup = read_lookup(db);
  }

  // The pages that the report fills, without blanks at line ends and empty lines; or what is wrong with it.
  std::string printed(report_definition d, const std::string& destination = "F;") {
    std::string told;
    for (const std::string& message : resolve_definition(d, lookup, db)) told += message + "\n";
    if (!told.empty()) return told;
    const std::vector<std::string> program = make_program(d, lookup, db);
    const std::string text = definition_text(d) + program_text(program);
    char error[300];
    auto started = std::make_unique<running_program>();
    started->compiled.reset(zex_compile(text.c_str(), error, sizeof error - 1));
    zex_program* const p = started->compiled.get();
    if (!p) {
      const std::vector<std::string> lines = parted(text, '\n');
      const std::size_t at = std::atoi(std::strchr(error, ' '));
      return std::string(error) + "\n" + (at && at <= lines.size() ? lines[at - 1] : "");
    }
    report_area& area = *make_report_area();
    area.abort = 0;
    attach(std::move(started));  // its headings and footers are found through the report
    zex_run_main(p);
    const std::string all = printed_by(p, program_entry_number::print, destination);
    forget_report();
    delete std::exchange(area.program, nullptr);
    return all;
  }

  // As it prints when this document has been filed.
  std::string printed_as_form(const report_definition& d, const char* number) {
    PWS* const task = current_pws();
    text_copy_max(task->filed_number[0], number, sizeof task->filed_number[0] - 1);
    task->raise(flag::driven);
    const std::string all = printed(d);
    task->lower(flag::driven);
    *task->filed_number[0] = 0;
    return all;
  }
};

std::string program_of(report_definition d) {
  const data_lookup lookup = read_lookup(company_slot);
  resolve_definition(d, lookup, company_slot);
  return joined(make_program(d, lookup, company_slot), '\n');
}

void add_column(report_definition& d, int at, const char* words, const char* shape,
                const char* total_name = "") {
  const int n = d.lines(data) + 1;
  d.put(column, n, std::to_string(at));
  d.put(data, n, words);
  d.put(mask, n, shape);
  d.put(total, n, total_name);
  d.put(heading, n, "T" + std::to_string(n));
}

void add_item(subtotal_page& page, int row, int at, const char* words, const char* shape) {
  const int n = page.lines(item_data) + 1;
  page.put(item_row, n, std::to_string(row));
  page.put(item_column, n, std::to_string(at));
  page.put(item_data, n, words);
  page.put(item_mask, n, shape);
}

report_definition sales_by_customer() {
  report_definition d;
  d.put(title, 1, "Sales by customer");
  d.put(file, 1, "SALES");
  add_column(d, 1, "NUMBER OF NV", "'        '");
  add_column(d, 12, "DATE OF NV", "' /  /   '");
  add_column(d, 24, "NAME OF NAME", "'            '");
  add_column(d, 40, "TOTAL OF NV", "#,###,###^##", "TOT");
  d.put(sort_data, 1, "NAME OF NAME");
  subtotal_page& of_customer = d.pages.emplace_back();
  of_customer.put(break_data, 1, "CHANGED(NAME OF NAME)");
  add_item(of_customer, 1, 24, "OLD(NAME OF NAME)", "'            '");
  add_item(of_customer, 1, 40, "TOT", "#,###,###^##");
  subtotal_page& of_all = d.pages.emplace_back();
  of_all.put(controls, 1, "2");
  add_item(of_all, 1, 24, "", "All");
  add_item(of_all, 1, 40, "TOT", "#,###,###^##");
  return d;
}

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
  std::vector<std::string> lines = parted(text, '\n');
  std::ranges::sort(lines);
  return lines;
}

// Customers may have the same name.
TEST_F(designer, each_customer_has_a_subtotal_of_his_own) {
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
  EXPECT_EQ(sums("STOCK VALUE OF INVENTORY"), sorted_lines("T1       T2\n"
                                                           "Gloves     4.00\n"
                                                           "Gloves     8.00\n"));
}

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
  subtotal_page& of_customer = d.pages[0];
  of_customer.put(break_link, 1, "AND");
  of_customer.put(break_data, 2, "TOT");
  of_customer.put(break_operator, 2, ">=");
  of_customer.put(target_data, 2, "5.00");
  subtotal_page& of_month = *d.pages.emplace(d.pages.begin());
  of_month.put(break_data, 1, "CHANGED(stodt(DATE OF NV)[1;2])");
  add_item(of_month, 1, 24, "", "Month");
  add_item(of_month, 1, 40, "TOT", "#,###,###^##");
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
  of_customer.put(break_data, 2, "TOT");
  of_customer.put(break_operator, 2, ">");
  of_customer.put(target_data, 2, "0");
  of_day.put(break_data, 1, "CHANGED(DATE OF NV)");
  add_item(of_day, 1, 12, "OLD(DATE OF NV)", "' /  /   '");
  add_item(of_day, 1, 40, "TOT", "#,###,###^##");
  foot.put(controls, 1, "1");
  add_item(foot, 1, 24, "", "Page");
  add_item(foot, 1, 40, "TOT", "#,###,###^##");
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
  d.pages.insert(d.pages.begin() + 1, of_month);
  settle_subtotals(d, lookup);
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
  d.pages.insert(d.pages.begin(), of_month);
  d.put(filter_data, 1, "DATE OF NV");
  d.put(filter_operator, 1, "<");
  d.put(filter_target, 1, "\"02/01/2026\"");
  settle_subtotals(d, lookup);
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

// 6.275, 61.728 and 0.3505 are 6.28, 61.73 and 0.35, as typed either way.
TEST_F(designer, a_column_of_shares_adds_up_to_its_total) {
  for (const char* share : {"TOTAL OF NV * 0.05", "TOTAL OF NV * 5 / 100"}) {
    report_definition d;
    add_column(d, 1, share, "#,###,###^##", "SHARES");
    subtotal_page& of_all = d.pages.emplace_back();
    of_all.put(controls, 1, "2");
    add_item(of_all, 1, 1, "SHARES", "#,###,###^##");
    EXPECT_EQ(printed(d), "T1\n        6.28\n       61.73\n       -0.25\n        0.35\n       68.11\n");
  }
  report_definition rate;
  add_column(rate, 1, "TOTAL OF NV / 200", "####.##");
  EXPECT_EQ(printed(rate), "T1\n  62.75\n 617.28\n  -2.50\n   3.51\n");
  report_definition half;  // -5.025, which no binary fraction meets
  add_column(half, 1, "TOTAL OF NV * 1.005", "#,###^##");
  EXPECT_EQ(printed(half), "T1\n  126.13\n1,240.73\n   -5.03\n    7.05\n");
}

// Lines of 100.00 and 25.50 in an invoice of 125.50. Who multiplies by 10000 has thought of the decimals.
TEST_F(designer, a_share_has_the_decimals_of_its_mask) {
  report_definition d;
  add_column(d, 1, "AMOUNT OF NV * 100 / TOTAL OF NV", "#,###^##", "SHARE");
  add_column(d, 11, "100 * AMOUNT OF NV / TOTAL OF NV", "#,###^#");
  add_column(d, 21, "AMOUNT OF NV * 10000 / TOTAL OF NV", "#,###^##");
  add_column(d, 31, "AMOUNT OF NV / TOTAL OF NV", "#^####");
  add_column(d, 41, "SHARE / 2", "#,###^##");
  EXPECT_TRUE(
      printed(d).starts_with("T1        T2        T3        T4        T5\n"
                             "   79.68     79.7      79.68  0.7968       39.84\n"))
      << printed(d);
  report_definition of_all;
  add_column(of_all, 1, "TOTAL OF NV", "#,###^##", "SALES");
  add_column(of_all, 11, "TOTAL OF NV / 3", "#,###^##", "PART");
  add_column(of_all, 21, "1", "##", "COUNT");
  subtotal_page& last = of_all.pages.emplace_back();
  last.put(controls, 1, "2");
  add_item(last, 1, 1, "PART * 100 / SALES", "#,###^##");
  add_item(last, 1, 11, "SALES / COUNT", "#,###^##");
  EXPECT_TRUE(printed(of_all).ends_with("\n   33.33    340.52\n")) << printed(of_all);
}

// The program has cents, hundredths of cents and plain numbers: 1,234.00 is 123400, 61.70 is 617000 and 12
// is 12.
TEST_F(designer, a_formula_comes_to_the_same_in_any_decimals) {
  const std::uint16_t day = date_text_to_day("05152026");
  edit(put_invoice(db, "1005", anna, day, {123400}), [&](record_buffer* r) {
    put_fixed_int(r, nv::fixed::ship_date, day + 10);
    occ_put_text(r, nv::text::unit_price, 1, "617000");
    occ_put_text(r, nv::text::shipped, 1, "12");
    occ_put_text(r, nv::text::ordered, 1, "20");
  });
  constexpr std::pair<const char*, const char*> formulas[] = {
      {"TOTAL OF NV + TOTAL OF NV / 1000", "  1,235    1,235.234  1235.23"},
      {"TOTAL OF NV / 1000", "      1        1.234     1.23"},
      {"(AMOUNT OF NV - UNIT PRICE OF NV) * 100 / AMOUNT OF NV", "     95       95.000    95.00"},
      {"100 * AMOUNT OF NV / UNIT PRICE OF NV", "  2,000    2,000.000  2000.00"},
      {"(SHIP DATE OF NV - DATE OF NV) * TOTAL OF NV / 1000", "     12       12.340    12.34"},  // interest
      {"((AMOUNT OF NV - UNIT PRICE OF NV) * 100 / AMOUNT OF NV > 94.5) * 5",
       "      5        5.000     5.00"},
      {"(UNIT PRICE OF NV < AMOUNT OF NV) * 5", "      5        5.000     5.00"},
      {"max(UNIT PRICE OF NV, AMOUNT OF NV)", "  1,234    1,234.000  1234.00"},
      {"ORDERED OF NV - SHIPPED OF NV / 2", "     14       14.000    14.00"}};
  for (const auto& [told, wanted] : formulas)
    for (const char* const before : {"", "IF TOTAL OF NV > 0 DATA = "}) {
      const std::string formula = std::string(before) + told;
      report_definition d;
      add_column(d, 1, formula.c_str(), "###,###");
      add_column(d, 10, formula.c_str(), "###,###^###");
      add_column(d, 23, formula.c_str(), "####.##");
      const std::string all = printed(d);
      EXPECT_TRUE(all.ends_with(std::string("\n") + wanted + "\n")) << formula << "\n" << all;
    }
}

TEST_F(designer, a_typed_amount_counts_wherever_it_stands) {
  report_definition d;
  add_column(d, 1, "max(TOTAL OF NV, 10.00)", "#,###^##");
  add_column(d, 11, "max(20.50, 0, TOTAL OF NV)", "#,###^##");
  add_column(d, 21, "10.00 + TOTAL OF NV", "#,###^##");
  add_column(d, 31, "2 * (TOTAL OF NV + TAX OF NV) - 1.00", "#,###^##");
  add_column(d, 41, "2.00 - (TOTAL OF NV - TAX OF NV)", "#,###^##");
  add_column(d, 51, "max(TOTAL OF NV - TAX OF NV, 10.00)", "#,###^##");
  add_column(d, 61, "1.00 + max(TOTAL OF NV, TAX OF NV, 5.00) - 3.00", "#,###^##");
  add_column(d, 71, "max(TOTAL OF NV * 5 / 100 + 2, 10.00) + 7.00", "#,###^##");
  add_column(d, 81, "IF 7.00 < TOTAL OF NV DATA = \"more\"", "~");
  EXPECT_EQ(printed(d),
            "T1        T2        T3        T4        T5        T6        T7        T8        T9\n"
            "  125.50    125.50    135.50    250.00   -123.50    125.50    123.50     17.00  more\n"
            "1,234.56  1,234.56  1,244.56  2,468.12 -1,232.56  1,234.56  1,232.56     70.73  more\n"
            "   10.00     20.50      5.00    -11.00      7.00     10.00      3.00     17.00\n"
            "   10.00     20.50     17.01     13.02     -5.01     10.00      5.01     17.00  more\n");
}

TEST_F(designer, phone_numbers_are_printed_as_people_write_them) {
  record_ptr r(rcredl(db, bert));
  occ_put_text2(r.get(), name::text::phones, 1, "3195550138");
  occ_put_text2(r.get(), name::text::phones, 2, "+49 30 1234567");
  ASSERT_TRUE(rcwrt(db, r.get()));
  report_definition d;
  add_column(d, 1, "CODE OF NAME", "'      '");
  add_column(d, 10, "PHONES OF NAME", lookup.find("NAME", "PHONES")->mask.c_str());
  d.put(filter_data, 1, "PHONES OF NAME");
  d.put(filter_operator, 1, "=");
  d.put(filter_target, 1, "3195550138");
  EXPECT_EQ(printed(d), "T1       T2\nBERT     (319) 555-0138\n         +49 30 1234567\n");
}

// Beside a sum stands whose it is, also where a clerk has typed no OLD and no CHANGED.
TEST_F(designer, a_subtotal_tells_of_its_own_group) {
  report_definition d = sales_by_customer();
  for (const int field : {break_data, item_data}) d.pages[0].put(field, 1, "NAME OF NAME");
  settle_subtotals(d, lookup);
  EXPECT_EQ(printed(d), printed(sales_by_customer()));
  d.pages[0].put(controls, 1, "7");  // now it stands above the group
  settle_subtotals(d, lookup);
  EXPECT_EQ(d.pages[0].text(item_data, 1), "NAME OF NAME");
  d.pages[0].put(controls, 1, "");
  d.pages[0].put(item_data, 1, "\"Sum of \" + NAME OF NAME");
  settle_subtotals(d, lookup);
  EXPECT_NE(printed(d).find("Sum of Anna As         -5.00"), std::string::npos) << printed(d);
}

// Commands are for whoever designs the report: a name has none, wherever it comes in.
TEST_F(designer, names_are_printed_as_they_were_typed) {
  const std::string name = "Ash{{r9}};\\";
  put_invoice(db, "1005", put_name(db, "ASH", name.c_str()), date_text_to_day("05152026"), {100});
  report_definition d = sales_by_customer();
  d.put(mask, 3, "~");
  d.put(hot_spot, 3, "Y");
  add_column(d, 60, "IF TOTAL OF NV = 100 DATA = NAME OF NAME", "~");
  d.pages[0].put(item_mask, 1, "~");
  d.put(filter_data, 1, "NAME OF NAME");
  d.put(filter_operator, 1, "=");
  d.put(filter_target, 1, '"' + name + '"');
  EXPECT_EQ(printed(d),
            "T1         T2          T3              T4                  T5\n"
            "1005       05/15/2026  Ash{{r9}};\\             1.00        Ash{{r9}};\\\n"
            "                       Ash{{r9}};\\             1.00\n"
            "                       All                     1.00\n");
}

TEST_F(designer, a_text_that_opens_its_record_goes_on_below_itself) {
  report_definition d;
  add_column(d, 3, "NAME OF NAME", "/----/");
  add_column(d, 14, "NUMBER OF NV", "~");
  d.put(hot_spot, 1, "Y");
  EXPECT_TRUE(printed(d).starts_with("  T1         T2\n  bert       1001\n  Birch\n")) << printed(d);
}

TEST_F(designer, in_a_narrow_column_a_code_goes_on_below_and_a_figure_does_not) {
  report_definition d;
  add_column(d, 1, "NUMBER OF NV", "~");
  add_column(d, 5, "TOTAL OF NV / 100", "~");
  add_column(d, 9, "DATE OF NV", "' /  /   '");
  put_invoice(db, "1.01", bert, date_text_to_day("05152026"), {100});
  EXPECT_TRUE(printed(d).starts_with(
      "T1  T2  T3\n1.0 1   05/15/2026\n1\n100 125 01/15/2026\n1\n100 *** 02/15/2026\n2\n"))
      << printed(d);
}

// As a clerk writes it: "on ~" and "###^##", which are for texts and for cents.
TEST_F(designer, dates_and_quantities_are_right_in_any_mask) {
  edit(mlfirst(db, dadfil(db, nv::table)),
       [](record_buffer* r) { occ_put_text(r, nv::text::shipped, 1, "10.5"); });
  report_definition d;
  add_column(d, 1, "DATE OF NV", "on ~");
  add_column(d, 20, "SHIPPED OF NV", "###^##", "QTY");
  subtotal_page& of_all = d.pages.emplace_back();
  of_all.put(controls, 1, "2");
  add_item(of_all, 1, 20, "QTY", "###^##");
  const std::string all = printed(d);
  EXPECT_NE(all.find("\non 04/15/2026       10.50\n"), std::string::npos) << all;
  EXPECT_TRUE(all.ends_with("\n                    19.50\n")) << all;
}

TEST_F(designer, what_was_asked_is_printed_as_it_was_typed) {
  report_definition d;
  for (const char* words : {"1 OF SCREEN", "2 OF SCREEN", "3 OF SCREEN"}) add_column(d, 1, words, "~");
  d.items[field_mask] = {"##/##/####", ">##,###.##", "~"};
  print_asked_as_typed(d);
  EXPECT_EQ(joined(d.items[mask], '|'), "' /  /   '|#,###,###^##|~");
}

// Words ----------------------------------------------------------------------------------------------------

TEST_F(designer, words_become_references) {
  const auto from_invoices = [&](const char* text, translate_mode mode = translate_mode::plain) {
    data_words words{lookup, db, "NV"};
    const std::string made = translate(words, text, mode).text;
    return words.messages.empty() ? made : words.messages[0];
  };
  const std::pair<const char*, const char*> examples[] = {
      {"SHIP VIA OF NV", "$SHIP VIA OF NV$"},
      {"$ship_via of nv$", "$SHIP VIA OF NV$"},
      {"NUMBER", "$NUMBER OF NV$"},
      {"NAME OF NAME", "$CUSTOMER OF NV->NAME OF NAME$"},
      {"SALESMAN OF NV->NAME OF NAME", "$SALESMAN OF NV->NAME OF NAME$"},
      {"CREDIT LIMIT OF AR", "$CUSTOMER OF NV->CUSTOMER OF NAME->CREDIT LIMIT OF AR$"},
      {"TOTAL OF NV - PAID OF NV * 2", "$TOTAL OF NV$ - $PAID OF NV$ * 2"},
      {"AMOUNT OF NV", "$AMOUNT(MULTI) OF NV$"},
      {"AMOUNT(MULTI*2) OF NV", "$AMOUNT(MULTI*2) OF NV$"},
      {"NUMBER(3) OF NV", "$NUMBER OF NV$"},
      {"DESCRIPTION OF INVENTORY", "$ITEM(MULTI) OF NV->DESCRIPTION OF INVENTORY$"},
      {"IF TOTAL OF NV > 5 AND PAID OF NV = 0 DATA = \"A OF B\" ELSE DATA = SHIP VIA OF NV",
       "IF $TOTAL OF NV$ > 5 AND $PAID OF NV$ = 0 DATA = \"A OF B\" ELSE DATA = $SHIP VIA OF NV$"},
      {"IF TOTAL OF NV >= 500.00 DATA = 1.5 * TAX OF NV",
       "IF $TOTAL OF NV$ >= 50000 DATA = 1.5 * $TAX OF NV$"},
      {"TOTAL OF NV > 1.5 * TAX OF NV", "$TOTAL OF NV$ > 1.5 * $TAX OF NV$"},
      {"TOTAL OF NV + 5.00", "$TOTAL OF NV$ + 500"},
      {"5 OF SCREEN", "$$prompt 05 of rg_report$ of screen$"},
      {"12 OF SCREEN + 1", "$$prompt 12 of rg_report$ of screen$ + 1"},
      {"COMPANY OF SYSTEM", "$SETTINGS(18) OF SYSTEM$"},
      {"VOIDED OF NV", "$FLAGS OF NV$ & 1"},
      {"TOTAL OF NV * VOIDED OF NV", "$TOTAL OF NV$ * ($FLAGS OF NV$ & 1)"},
      {"OLD(VOIDED OF NV)", "OLD($FLAGS OF NV$ & 1)"},
      {"COLOUR OF NV", "Field not found; $COLOUR OF NV$."},
      {"NUMBER OF NV->NAME OF NAME", "Not a Relation; $NUMBER OF NV$."},
      {"OWNER OF NV->NAME OF NAME", "Relation not found; $OWNER OF NV$."},
      {"CUSTOMER OF NV->NUMBER OF GL", "$CUSTOMER OF NV$ doesn't point to GL."},
      {"$NUMBER OF NV", "Missing ending '$'."}};
  for (const auto& [text, made] : examples) EXPECT_EQ(from_invoices(text), made) << text;
  EXPECT_EQ(from_invoices("NAME OF NAME", translate_mode::hot_spot), "$CUSTOMER OF NV->NAME OF NAME$,NAME");
  // Whoever names a record means its name.
  const std::pair<const char*, const char*> records[] = {
      {"CUSTOMER OF NV", "CUSTOMER OF NV->NAME OF NAME"},
      {"OLD(ACCOUNT OF TJ)", "OLD(ACCOUNT OF TJ->NAME OF GL)"},
      {"EMPLOYEE OF PY", "EMPLOYEE OF PY->NAME OF EMP->NAME OF NAME"},
      {"NUMBER OF NV", "NUMBER OF NV"}};
  for (const auto& [text, made] : records) EXPECT_EQ(with_field_behind(lookup, text), made);
  EXPECT_EQ(with_launch_fields_moved(
                "9 OF SCREEN + $$prompt 02 of rg_report$ of screen$ + 2 OF NV + \"2 OF SCREEN\"",
                [](int place) { return place + 1; }),
            "10 OF SCREEN + $$prompt 03 of rg_report$ of screen$ + 2 OF NV + \"2 OF SCREEN\"");
  EXPECT_EQ(get_eof_test({lookup, db, "NV"}, "DESCRIPTION OF INVENTORY"), "#eor($ITEM(MULTI) OF NV$)");
  EXPECT_EQ(get_eof_test({lookup, db, "NV"}, "NUMBER OF NV"), "");
  EXPECT_EQ(lookup.path_between("NV", "TJ"), "JOURNAL OF NV");
  EXPECT_EQ(lookup.path_between("KO", "NAME"), "CUSTOMER OF KO");
  EXPECT_EQ(lookup.path_between("BQ", "NAME"), "VENDOR OF BQ");
  EXPECT_EQ(lookup.path_between("AR", "GL"), "SALES_ACCOUNT(1) OF AR");
  EXPECT_EQ(lookup.path_between("GL", "NV"), "");
}

TEST_F(designer, the_file_to_go_through_is_found) {
  report_definition d = sales_by_customer();
  resolve_definition(d, lookup, db);
  EXPECT_EQ(d.text(auto_select), "NV");
  d.put(select_file, 1, "NAME");
  const std::vector<std::string> told = resolve_definition(d, lookup, db);
  ASSERT_FALSE(told.empty());
  EXPECT_EQ(told.back(), "Can't resolve:\xFE{NUMBER OF NV}\xFEwhen selecting from file: {NAME}");
  // The limits of customers, by their codes: vendors have none.
  report_definition limits;
  add_column(limits, 1, "NAME OF NAME", "~");
  add_column(limits, 40, "CREDIT LIMIT OF AR", "#,###,###^##");
  EXPECT_EQ(resolve_definition(limits, lookup, db), std::vector<std::string>());
  EXPECT_EQ(limits.text(auto_select) + ", " + limits.text(sort_data), "AR, CODE OF NAME");
  // The lines of orders tell their items: going through these would show the first line of each open order.
  for (const char* of_order : {"ORDERED OF KO", "SUBTOTAL OF KO"}) {
    report_definition by_item;
    add_column(by_item, 1, "NUMBER OF INVENTORY", "'        '");
    add_column(by_item, 12, of_order, "######.##");
    resolve_definition(by_item, lookup, db);
    EXPECT_EQ(by_item.text(auto_select), "KO");
  }
  d.put(select_file, 1, "");
  d.put(select_index, 1, "COLOUR OF NV");
  EXPECT_EQ(index_fault(d, lookup, db), "Index COLOUR of file NV Doesn't exist.");
  d.put(from_data, 1, "\"1002\"");
  d.put(select_index, 1, "NUMBER OF NV");
  EXPECT_EQ(index_fault(d, lookup, db), "");
  // Its paid invoices stand behind all others.
  d.put(select_index, 1, "CUSTOMERS ORDER OF NV");
  EXPECT_EQ(index_fault(d, lookup, db).substr(0, 23), "From and To don't work ");
  d.put(from_data, 1, "");
  EXPECT_EQ(index_fault(d, lookup, db), "");
}

// Files ----------------------------------------------------------------------------------------------------

TEST_F(designer, a_file_keeps_the_definition) {
  report_definition d = sales_by_customer();
  d.put(author, 1, "Anna");
  d.put(author, 2, "Bert");
  d.put(comments, 2, "12\" pots {OR} '");
  d.put(written, 1, "02032026");
  d.put(mask, 7, "far down");
  d.put(code, 1, "x = 1");
  d.put(code, 3, "y = 2");
  d.put(code_bits, 1, "192");
  d.put(break_data, 1, std::string(70000, 'x'));
  const std::string text = definition_text(d), whole = text + program_text({"end"});
  report_definition read;
  std::string told;
  ASSERT_TRUE(read_definition(whole, read, &told)) << told;
  EXPECT_EQ(definition_text(read), text);
  EXPECT_EQ(read.text(codes), "REQ,DTE");
  EXPECT_EQ(read.text(mask, 7), "far down");
  EXPECT_EQ(read.text(listing, 5), "{CODE    } end");
  EXPECT_NE(text.find("{B5      }! Written: 02/03/2026\r\n"), std::string::npos);
  EXPECT_NE(text.find("{D2-1    }! NUMBER OF NV\4DATE OF NV\4NAME OF NAME\4TOTAL OF NV\r\n"),
            std::string::npos);

  EXPECT_FALSE(read_definition(whole.substr(0, 900), read, &told));
  EXPECT_FALSE(read_definition(text, read, &told));
  EXPECT_FALSE(read_definition("{        }! *** Report code begins here. ***\r\n", read, &told));
  std::string damaged = whole;
  damaged.replace(damaged.find("{M2-1"), 5, "\r\nxyz");
  EXPECT_FALSE(read_definition(damaged, read, &told));
  EXPECT_TRUE(told.ends_with("is damaged")) << told;
  EXPECT_TRUE(read.text(title).empty());

  subtotal_page page;  // as the screen keeps it: with every letter
  page.put(item_data, 2, "\"V\xFDroba \xFE\xF3r\"");
  EXPECT_EQ(unpacked_page(packed_page(page)).text(item_data, 2), page.text(item_data, 2));
}

TEST_F(designer, an_older_program_is_made_anew_unless_somebody_has_changed_it) {
  report_definition d = sales_by_customer();
  resolve_definition(d, lookup, db);
  const std::string older =
      definition_text(d) + program_text({"! Made by the report designer, version 1", "x = 1"});
  std::string without_returns = older, changed = older;
  std::erase(without_returns, '\r');
  changed.replace(changed.find("x = 1"), 5, "x = 2");
  for (const std::string& unchanged : {older, without_returns})
    EXPECT_EQ(with_current_program(unchanged, db).find("x = 1"), std::string::npos);
  EXPECT_EQ(with_current_program(changed, db), changed);
}

// Programs -------------------------------------------------------------------------------------------------

TEST_F(designer, records_are_selected_and_sorted) {
  const auto numbers = [&](const std::function<void(report_definition&)>& change) {
    report_definition d;
    add_column(d, 1, "NUMBER OF NV", "'    '");
    add_column(d, 10, "AMOUNT OF NV", "######^##");
    d.put(heading, 1, "");
    d.put(heading, 2, "");
    change(d);
    std::string text = printed(d);
    std::replace(text.begin(), text.end(), '\n', '|');
    std::erase(text, ' ');
    return text;
  };
  const auto filter = [](report_definition& d, int n, const char* words, const char* sign, const char* target,
                         const char* link = "") {
    d.put(filter_data, n, words);
    d.put(filter_operator, n, sign);
    d.put(filter_target, n, target);
    d.put(filter_link, n, link);
  };
  EXPECT_EQ(numbers([](auto&) {}), "1001100.00|25.50|10021234.56|1003-5.00|10047.00|0.00|0.01|");
  EXPECT_EQ(numbers([](auto& d) { d.put(sort_order, 1, "Descending"); }),
            "10047.00|0.00|0.01|1003-5.00|10021234.56|1001100.00|25.50|");
  EXPECT_EQ(numbers([](auto& d) {
              d.put(from_data, 1, "\"1002\"");
              d.put(to_data, 1, "\"1003\"");
            }),
            "10021234.56|1003-5.00|");
  EXPECT_EQ(numbers([](auto& d) { d.put(sort_data, 1, "AMOUNT OF NV"); }),
            "1003-5.00|10040.00|10040.01|10047.00|100125.50|1001100.00|10021234.56|");
  EXPECT_EQ(numbers([](auto& d) {
              d.put(sort_data, 1, "NAME OF NAME");
              d.put(sort_data, 2, "DATE OF NV");
              d.put(sort_order, 1, "D");
            }),
            "10047.00|0.00|0.01|10021234.56|1001100.00|25.50|1003-5.00|");
  EXPECT_EQ(numbers([&](auto& d) { filter(d, 1, "TOTAL OF NV", ">", "125.50"); }), "10021234.56|");
  EXPECT_EQ(numbers([&](auto& d) { filter(d, 1, "NAME OF NAME", "", ""); }),
            "1001100.00|25.50|10021234.56|1003-5.00|10047.00|0.00|0.01|");
  EXPECT_EQ(numbers([&](auto& d) { filter(d, 1, "VOIDED OF NV", "", ""); }), "");
  EXPECT_EQ(numbers([&](auto& d) {
              filter(d, 1, "CODE OF NAME", "=", "\"anna\"", "AND");
              filter(d, 2, "NAME OF NAME", "$", "\"ASH\"");
            }),
            "1003-5.00|");
  // Two groups: a record must pass both. A text within texts joins nothing.
  EXPECT_EQ(numbers([&](auto& d) {
              filter(d, 1, "NUMBER OF NV", "=", "\"1002\"", "OR");
              filter(d, 2, "NUMBER OF NV", "=", "\"1004\"");
              filter(d, 3, "NAME OF NAME", "#", "\"BLACK OR WHITE AND ALL\"");
            }),
            "10021234.56|10047.00|0.00|0.01|");
  EXPECT_EQ(numbers([&](auto& d) {
              filter(d, 1, "NUMBER OF NV", "=", "\"1001\"", "AND");
              filter(d, 2, "TOTAL OF NV", "<", "0", "OR");
              filter(d, 3, "DATE OF NV", ">", "\"04/01/2026\"", "OR");
            }),
            "10047.00|0.00|0.01|");
  // One of its lines must fit, or none may.
  for (const char* sorted : {"", "NUMBER OF NV"}) {
    EXPECT_EQ(numbers([&](auto& d) {
                d.put(sort_data, 1, sorted);
                filter(d, 1, "AMOUNT OF NV", "=", "1");
              }),
              "10047.00|0.00|0.01|");
    EXPECT_EQ(numbers([&](auto& d) {
                d.put(sort_data, 1, sorted);
                filter(d, 1, "AMOUNT OF NV", "#", "1");
              }),
              "1001100.00|25.50|10021234.56|1003-5.00|");
    EXPECT_EQ(numbers([&](auto& d) {
                d.put(sort_data, 1, sorted);
                filter(d, 1, "DESCRIPTION OF NV", "$", "\"ine 2\"");
              }),
              "1001100.00|25.50|10047.00|0.00|0.01|");
    // What isn't told of lines decides nothing about how many of them must fit.
    EXPECT_EQ(numbers([&](auto& d) {
                d.put(sort_data, 1, sorted);
                filter(d, 1, "AMOUNT OF NV", "=", "1");
                filter(d, 2, "NAME OF NAME", "#", "\"Anna Ash\"");
              }),
              "10047.00|0.00|0.01|");
    // A "#" that asks for nothing of the lines leaves it at one that fits.
    EXPECT_EQ(numbers([&](auto& d) {
                d.put(sort_data, 1, sorted);
                filter(d, 1, "AMOUNT OF NV", "=", "1", "AND");
                filter(d, 2, "NUMBER OF NV", "#", "\"1002\"");
              }),
              "10047.00|0.00|0.01|");
  }
  // "=" is asked of one line, "#" of all: an invoice without lines has none that's excluded.
  put_invoice(db, "1005", anna, date_text_to_day("05152026"), {});
  for (const char* sorted : {"", "NUMBER OF NV"}) {
    EXPECT_EQ(numbers([&](auto& d) {
                d.put(sort_data, 1, sorted);
                filter(d, 1, "AMOUNT OF NV", "#", "1");
              }),
              "1001100.00|25.50|10021234.56|1003-5.00|10050.00|");
    for (const char* link : {"", "AND"})
      EXPECT_EQ(numbers([&](auto& d) {
                  d.put(sort_data, 1, sorted);
                  filter(d, 1, "AMOUNT OF NV", "<", "30.00", link);
                  filter(d, 2, "DESCRIPTION OF NV", "#", "\"Line 3\"");
                }),
                "1001100.00|25.50|1003-5.00|10050.00|");
  }
  // The index may be another file's.
  report_definition customers;
  add_column(customers, 1, "NAME OF NAME", "'          '");
  customers.put(heading, 1, "");
  customers.put(select_file, 1, "NAME");
  customers.put(select_index, 1, "NUMBER OF NV");
  customers.put(from_data, 1, "\"1003\"");
  EXPECT_EQ(printed(customers), "Anna Ash\nbert Birch\n");
  EXPECT_EQ(printed_as_form(customers, "BERT"), "bert Birch\n");
}

// A firm that has come to its ten thousandth invoice goes on finding those before it.
TEST_F(designer, numbers_of_documents_go_by_their_value) {
  for (const char* number : {"999", "9999", "10000", "10001", "M-10"})
    put_invoice(db, number, anna, date_text_to_day("05152026"), {100});
  const auto numbers = [&](std::initializer_list<std::pair<int, const char*>> fields) {
    report_definition d;
    add_column(d, 1, "NUMBER OF NV", "'     '");
    d.put(heading, 1, "");
    for (const auto& [field, text] : fields) d.put(field, 1, text);
    std::string text = printed(d);
    std::ranges::replace(text, '\n', ' ');
    return text;
  };
  EXPECT_EQ(numbers({}), "999 1001 1002 1003 1004 9999 10000 10001 M-10 ");
  EXPECT_EQ(numbers({{sort_order, "D"}}), "M-10 10001 10000 9999 1004 1003 1002 1001 999 ");
  EXPECT_EQ(numbers({{sort_data, "NUMBER OF NV"}}), "999 1001 1002 1003 1004 9999 10000 10001 M-10 ");
  EXPECT_EQ(numbers({{from_data, "999"}, {to_data, "1002"}}), "999 1001 1002 ");
  EXPECT_EQ(numbers({{from_data, "9999"}, {to_data, "10000"}}), "9999 10000 ");
  EXPECT_EQ(numbers({{filter_data, "NUMBER OF NV"}, {filter_operator, "<"}, {filter_target, "\"1002\""}}),
            "999 1001 ");
}

// What a posting belongs to may be any document, and is known by its number.
TEST_F(designer, no_document_is_none_whatever_its_number) {
  const record_ptr invoice(rcred(db, put_invoice(db, "M-10", anna, date_text_to_day("05152026"), {4200})));
  record_ptr journal(rcredl(db, occ_value(invoice.get(), nv::value::journal, 1)));
  occ_put_value(journal.get(), tj::value::document, 1, head_of(invoice.get())->address);
  rcwrtd(db, journal);
  report_definition d;
  add_column(d, 1, "AMOUNT OF TJ", "######^##");
  d.put(filter_data, 1, "DOCUMENT OF TJ");
  d.put(filter_operator, 1, "=");
  d.put(filter_target, 1, "0");
  const std::string report = printed(d);
  EXPECT_NE(report.find("7.00"), std::string::npos) << report;
  EXPECT_EQ(report.find("42.00"), std::string::npos) << report;
}

// 1000 is a thousand, however it's typed, and whether data or its total is compared with it. Files that have
// it as programs do are shown with its point.
TEST_F(designer, amounts_mean_what_is_typed) {
  report_definition d = sales_by_customer();
  d.put(filter_data, 1, "TOTAL OF NV");
  d.put(filter_target, 1, "100000");
  d.put(filter_data, 2, "NUMBER OF NV");
  d.put(filter_target, 2, "1000");
  d.put(data, 5, "IF TOTAL OF NV > 30000 AND NUMBER OF NV = 7 DATA = 1");
  d.pages[0].put(break_data, 2, "TOT");
  d.pages[0].put(target_data, 2, "-5");
  show_amounts_with_point(d, lookup, db);
  EXPECT_EQ(d.text(filter_target, 1), "1000.00");
  EXPECT_EQ(d.text(filter_target, 2), "1000");
  EXPECT_EQ(d.text(data, 5), "IF TOTAL OF NV > 300.00 AND NUMBER OF NV = 7 DATA = 1");
  d.pages[0].put(item_total, 2, "MONTH");
  data_words words{lookup, db, "NV"};
  know_totals(words, d);
  for (const auto& [typed, meant] :
       {std::pair{"IF TOTAL OF NV > 300 DATA = 1", "IF TOTAL OF NV > 300.00 DATA = 1"},
        {"$TOTAL OF NV$ >= 5", "$TOTAL OF NV$ >= 5.00"},
        {"TOTAL OF NV > 2 * TAX OF NV", "TOTAL OF NV > 2 * TAX OF NV"},
        {"IF TOT > 500 DATA = 1", "IF TOT > 500.00 DATA = 1"},
        {"TOTAL OF NV = 0", "TOTAL OF NV = 0"},
        {"IF MONTH > 500 DATA = 1", "IF MONTH > 500.00 DATA = 1"},
        {"TOTAL OF NV + 5", "TOTAL OF NV + 5.00"},
        {"TOTAL OF NV * 2 - 5 - 1 > -3", "TOTAL OF NV * 2 - 5.00 - 1.00 > -3.00"},
        {"TOTAL OF NV * STOCK OF INVENTORY + 5", "TOTAL OF NV * STOCK OF INVENTORY + 5"},
        {"TOTAL OF NV - 2 * TAX OF NV + 1", "TOTAL OF NV - 2 * TAX OF NV + 1.00"},
        {"DATE OF NV + 30", "DATE OF NV + 30"}})
    EXPECT_EQ(with_amounts_typed(words, typed), meant);
  EXPECT_EQ(d.pages[0].text(target_data, 2), "-0.05");
  const std::string shape = shape_of_data({lookup, db, "NV"}, d, "TOT");
  for (const char* typed : {"1000", "1,000", "1000.00", "1,000.0"})
    EXPECT_EQ(amount_for_program(amount_as_typed(typed, shape), shape), "100000") << typed;
  EXPECT_EQ(value_fault("1000.00", shape), "");
  EXPECT_NE(value_fault(amount_as_typed("500,50", shape), shape), "");
  const char* const a_date = "' /  /   '";
  for (const char* day : {"\"12/31/26\"", "1 OF SCREEN"}) EXPECT_EQ(value_fault(day, a_date), "");
  for (const char* day : {"\"13/45/2026\"", "\"2/30/2026\"", "\"soon\"", "12/29", "1229", "2026"})
    EXPECT_NE(value_fault(day, a_date), "");
  EXPECT_EQ(value_fault("0", a_date), "");  // has it a date at all?
  for (const char* formula : {"(DATE OF NV >= 12/29) * TOTAL OF NV", "IF DATE OF NV < 2026 DATA = 1"})
    EXPECT_NE(fault_of_compared_days({lookup, db, "NV"}, formula), "") << formula;
  for (const char* formula : {"(DATE OF NV >= \"12/29/2026\") * TOTAL OF NV", "DATE OF NV > 0",
                              "DATE OF NV + 30", "(TODAY OF SYSTEM - DATE OF NV > 30) * TOTAL OF NV",
                              "TOTAL OF NV > 5/100", "IF DATE OF NV > 1 OF SCREEN DATA = 1"})
    EXPECT_EQ(fault_of_compared_days({lookup, db, "NV"}, formula), "") << formula;
  for (const char* day : {"12312026", "123126", "12/31/2026"})
    EXPECT_EQ(amount_as_typed(day, a_date), "12/31/2026");
  // Whoever runs the report types 600 or 600.00, whatever the prompt takes.
  d.items[field_mask] = {">###,###.##", ">######", "~"};
  const char* const from_prompts[] = {"p", "p * 100", "typed_amount(p) * 100"};
  for (int n = 1; n <= 3; ++n)
    EXPECT_EQ(amount_from_prompt(d, std::to_string(n) + " OF SCREEN", "p", shape), from_prompts[n - 1]) << n;
  report_definition typed;
  add_column(typed, 1, "NUMBER OF NV", "~");
  add_column(typed, 11, "typed_amount(\"$1,200.50\") * 100", "########");
  EXPECT_NE(printed(typed).find("120050"), std::string::npos) << printed(typed);
  EXPECT_EQ(default_for_prompt("100.00", ">###,###.##"), "10000");
  EXPECT_EQ(default_for_prompt("\"1500\"", ">###.##"), "\"1500\"");
  // Stock and its cost have four decimals each, totals two.
  const std::pair<const char*, const char*> reckoned[] = {
      {"STOCK OF INVENTORY * STOCK COST OF INVENTORY", "#,###,###^########"},
      {"TOTAL OF NV * 10 / 100 + TAX OF NV", "#,###,###^##"},
      {"OLD(TOT) / (TOTAL OF NV - 5)", "#,###,###.##"},
      {"TOTAL OF NV + TAX OF NV", ""},
      {"TODAY OF SYSTEM - DATE OF NV", "#,###"},
      {"DATE OF NV + 30", ""},
      {"(TODAY OF SYSTEM - DATE OF NV) * TOTAL OF NV * 8 / 36500", "#,###,###^##"},
      {"(TODAY OF SYSTEM - DATE OF NV > 30) * (DATE OF NV > \"1/1/2026\") * (TOTAL OF NV - TAX OF NV)",
       "#,###,###^##"},
      {"IF TOT > 5 DATA = 1", ""}};
  for (const auto& [text, wanted] : reckoned)
    EXPECT_EQ(shape_of_product({lookup, db, "NV"}, d, text, true), wanted) << text;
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
  EXPECT_EQ(shown("NUMBER OF INVENTORY", "INVENTORY"),
            "APPLE    2.0000    3.01    5.0000\n         3.0000    3.01\n"
            "PEAR     0.0000    0.00    0.0000\n");
  EXPECT_EQ(shown("NUMBER OF KO", "INVENTORY"),
            "7        0.0000    0.00    0.0000\n         5.0000    6.02    5.0000\n");
  report_definition of_line;
  add_column(of_line, 1, "ITEM(2) OF KO->STOCK OF INVENTORY", "###^####");
  EXPECT_TRUE(printed(of_line).ends_with("  5.0000\n")) << printed(of_line);
  report_definition worth;  // with two of its eight decimals
  add_column(worth, 1, "STOCK OF INVENTORY * STOCK COST OF INVENTORY", "###^##");
  add_column(worth, 9, "ON HAND VALUE OF INVENTORY / ON HAND OF INVENTORY", "###^##");
  EXPECT_TRUE(printed(worth).starts_with("T1      T2\n  3.01    1.20\n  3.02\n")) << printed(worth);
  worth.put(filter_data, 1, worth.text(data, 2));
  worth.put(filter_operator, 1, ">");
  worth.put(filter_target, 1, "1.10");
  EXPECT_EQ(printed(worth), "T1      T2\n  3.01    1.20\n  3.02\n");
}

// A program counts cents. Whoever prints whole dollars, or more decimals, gets the same amounts.
TEST_F(designer, an_amount_is_the_same_with_other_decimals) {
  report_definition d;
  add_column(d, 1, "NUMBER OF NV", "'    '");
  add_column(d, 6, "TOTAL OF NV", "##,###", "TOT");
  add_column(d, 14, "TOTAL OF NV", "#,###^####");
  add_column(d, 26, "TOTAL OF NV", "#,###.##");
  add_column(d, 36, "TOTAL OF NV", "~");
  add_column(d, 48, "TOTAL OF NV / 100", "#,###");
  subtotal_page& of_all = d.pages.emplace_back();
  of_all.put(controls, 1, "2");
  add_item(of_all, 1, 6, "TOT", "##,###");
  add_item(of_all, 1, 14, "TOT", "#,###^##");
  EXPECT_EQ(printed(d),
            "T1   T2      T3          T4        T5          T6\n"
            "1001    126    125.5000    125.50  125.50        125\n"
            "1002  1,235  1,234.5600  1,234.56  1234.56     1,234\n"
            "1003     -5     -5.0000     -5.00  -5.00          -5\n"
            "1004      7      7.0100      7.01  7.01            7\n"
            "      1,362  1,362.07\n");
  d.put(exports, 1, "Y");
  d.put(export_type, 1, "C");
  d.put(mask, 5, "########");  // a bank wants cents
  EXPECT_TRUE(printed(d).starts_with("1001,126,125.5000,125.50,12550,125\n")) << printed(d);
}

TEST_F(designer, a_figure_that_is_wider_than_its_column_keeps_its_commas) {
  put_invoice(db, "1005", anna, date_text_to_day("02202026"), {123456789});
  report_definition d;
  add_column(d, 20, "TOTAL OF NV", "#,###^##", "TOT");
  subtotal_page& of_all = d.pages.emplace_back();
  of_all.put(controls, 1, "2");
  add_item(of_all, 1, 1, "", "Sales");
  add_item(of_all, 1, 20, "TOT", "#,###^##");
  add_item(of_all, 2, 14, "", "Sales");
  add_item(of_all, 2, 20, "TOT", "#,###^##");
  add_item(of_all, 3, 1, "\"Sales\"", "~");
  add_item(of_all, 3, 20, "TOT", "#,###^##");
  add_item(of_all, 4, 1, "\"Sales of all the shops\"", "~");
  add_item(of_all, 4, 20, "TOT", "#,###^##");
  EXPECT_TRUE(
      printed(d).ends_with("               1,234,567.89\n"
                           "Sales          1,235,929.96\n             Sales 1235929.96\n"
                           "Sales          1,235,929.96\nSales of all   1,235,929.96\n"))
      << printed(d);
  report_definition wrapped;
  add_column(wrapped, 1, "\"Asters and other annuals\"", "~");
  add_column(wrapped, 18, "TOTAL OF NV", "#,###^##");
  EXPECT_TRUE(
      printed(wrapped).ends_with("Asters and other     7.01\nannuals\n"
                                 "Asters and   1,234,567.89\nother annuals\n"))
      << printed(wrapped);
  report_definition narrow;
  add_column(narrow, 1, "\"Anna Ash\"", "~");
  add_column(narrow, 10, "TOTAL OF NV", "#,###^##");
  EXPECT_TRUE(printed(narrow).ends_with("Anna Ash     7.01\nAnna Ash 1234567.89\n")) << printed(narrow);
}

// A part of the data is that, however many decimals are shown; only older reports took decimals away with it.
// Whoever brought cents to dollars himself has them in his totals, too.
TEST_F(designer, a_report_keeps_the_decimals_that_its_user_gave_it) {
  edit(mlfirst(db, dadfil(db, nv::table)), [](record_buffer* r) {
    occ_put_text(r, nv::text::unit_price, 1, "35000");
    put_fixed_int(r, nv::fixed::tax_rate, 32000);
  });
  constexpr std::tuple<const char*, const char*, const char*, const char*> columns[] = {
      {"TOTAL OF NV / 100", "#,###", "1,361", "1,361"},
      {"TOTAL OF NV / 1000", "#,###^###", "1.363", "1.363"},
      {"(TOTAL OF NV - TAX OF NV) / 1000", "#,###^#", "1.3", "1.3"},
      {"TOTAL OF NV * 100", "#,###^####", "136207.0000", "1,362.0700"},
      {"UNIT PRICE OF NV * 0.01", "#,###^##", "0.04", "3.50"},
      {"UNIT PRICE OF NV / 100", "#,###^####", "0.0350", "0.0350"},
      {"UNIT PRICE OF NV * 2 * 0.0001", "#,###", "7", "7"},
      {"TAX RATE OF NV / 1000", "#,###.##", "0.03", "0.03"},
      {"TOTAL OF NV / 2", "#,###.##", "681.04", "681.04"}};
  for (const auto& [told, shape, sum, older_sum] : columns) {
    report_definition d;
    add_column(d, 1, told, shape, "SUM");
    subtotal_page& of_all = d.pages.emplace_back();
    of_all.put(controls, 1, "2");
    add_item(of_all, 1, 1, "SUM", shape);
    for (const std::string wanted : {sum, older_sum}) {
      const std::string all = printed(d);
      EXPECT_TRUE(all.ends_with(" " + wanted + "\n") || all.ends_with("\n" + wanted + "\n")) << told << "\n"
                                                                                             << all;
      show_amounts_with_point(d, lookup, db);
    }
  }
}

// 5.5 percent of 7.01, in two decimals or as many as there are.
TEST_F(designer, percent_of_an_amount_is_that_also_beside_other_amounts) {
  edit(mlfirst(db, dadfil(db, nv::table)),
       [](record_buffer* r) { put_fixed_int(r, nv::fixed::tax_rate, 5500); });
  constexpr std::tuple<const char*, const char*, const char*> columns[] = {
      {"TOTAL OF NV * TAX RATE OF NV / 100", "#,###^##", "0.39"},
      {"TOTAL OF NV + TOTAL OF NV * TAX RATE OF NV / 100", "#,###^#####", "7.39555"},
      {"TOTAL OF NV * (1 - TAX RATE OF NV / 100)", "#,###^##", "6.62"},
      {"TOTAL OF NV * 6 / 100 + UNIT PRICE OF NV * 2", "#,###^####", "0.4206"},
      {"TOTAL OF NV * (100.000 - TAX RATE OF NV) / 100 - 1.00", "#,###^##", "5.62"}};
  for (const auto& [told, shape, taxed] : columns) {
    report_definition d;
    add_column(d, 1, told, shape);
    EXPECT_TRUE(printed(d).ends_with(" " + std::string(taxed) + "\n")) << told << "\n" << printed(d);
  }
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
  EXPECT_EQ(printed(file_of_all),
            "125.50,100.00;25.50,25.50;-25.50,25.50;0.00\n1234.56,1234.56,0.00,0.00\n"
            "-5.00,-5.00,0.00,0.00\n7.01,7.00;0.00;0.01,0.01;0.00;-0.01,0.01;0.01;0.00\n");
  d.put(sort_data, 1, "AMOUNT OF NV");
  EXPECT_TRUE(printed(d).ends_with("\n                        0.00\n")) << printed(d);
}

// What is reckoned with the invoice's total counts once for it, and a line's share of it for each line.
TEST_F(designer, what_is_reckoned_with_a_total_counts_once_for_each_invoice) {
  enum { in_order, by_lines, into_file };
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
  for (const auto& [told, cents] : sums)
    for (const int way : {in_order, by_lines, into_file})
      EXPECT_EQ(cents_of(told, way), cents) << told << way;

  // A bill has its amounts in its journal record.
  const mlDMA journal = add(tj::table, {}), bill = add(vb::table, {});
  edit(journal, [](record_buffer* r) {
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

// SALES names the column: its value in this row, but added to data the sum of the rows above.
TEST_F(designer, a_column_may_reckon_with_others) {
  edit(mlfirst(db, dadfil(db, nv::table)),
       [](record_buffer* r) { occ_put_text(r, nv::text::shipped, 1, "2"); });
  report_definition d;
  add_column(d, 1, "MARGIN * 100 / SALES", "#,###");
  add_column(d, 7, "sales - share", "#,###^##", "MARGIN");
  add_column(d, 17, "TOTAL OF NV", "#,###^##", "SALES");
  add_column(d, 27, "TOTAL OF NV / 3", "#,###^##", "SHARE");
  add_column(d, 37, "SALES + TOTAL OF NV", "#,###^##");
  add_column(d, 47, "IF SHARE > 10 DATA = \"much\"", "~");
  add_column(d, 57, "LINES / 2", "#,###^##");
  add_column(d, 67, "AMOUNT OF NV", "#,###^##", "LINES");
  subtotal_page& of_all = d.pages.emplace_back();
  of_all.put(controls, 1, "2");
  add_item(of_all, 1, 1, "MARGIN * 100 / SALES", "#,###");
  add_item(of_all, 1, 7, "MARGIN", "#,###^##");
  EXPECT_EQ(printed(d),
            "T1    T2        T3        T4        T5        T6        T7        T8\n"
            "   67    83.67    125.50     41.83    125.50  much         50.00    100.00\n"
            "                                                           12.75     25.50\n"
            "   67   823.04  1,234.56    411.52  1,360.06  much        617.28  1,234.56\n"
            "   67    -3.33     -5.00     -1.67  1,355.06               -2.50     -5.00\n"
            "   67     4.67      7.01      2.34  1,362.07  much          3.50      7.00\n"
            "                                                            0.00      0.00\n"
            "                                                            0.01      0.01\n"
            "   67   908.05\n");
  report_definition product;
  add_column(product, 1, "AMOUNT OF NV", "#,###^##", "LINES");
  add_column(product, 11, "LINES * SHIPPED OF NV", "#,###^##");
  add_column(product, 21, "(LINES - LINES / 2) * SHIPPED OF NV", "#,###^##");
  add_column(product, 31, "IF LINES > 5.00 AND SHIPPED OF NV > 0 DATA = LINES", "#,###^##");
  add_column(product, 41, "LINES * 2 + AMOUNT OF NV * 2", "#,###^##");
  EXPECT_TRUE(
      printed(product).ends_with("\n    7.00     14.00      7.00      7.00  2,724.12\n"
                                 "    0.00      0.00      0.00            2,724.12\n"
                                 "    0.01      0.02      0.01            2,724.14\n"))
      << printed(product);
  report_definition decided;
  add_column(decided, 1, "IF TOTAL OF NV > 100.00 DATA = TOTAL OF NV ELSE DATA = TOTAL OF NV * 2", "#,###^##",
             "LARGE");
  add_column(decided, 11, "IF TOTAL OF NV < 100.00 DATA = TOTAL OF NV", "#,###^##", "SMALL");
  add_column(decided, 21, "Large + small", "#,###^##", "BOTH");
  subtotal_page& of_both = decided.pages.emplace_back();
  of_both.put(controls, 1, "2");
  add_item(of_both, 1, 1, "LARGE", "#,###^##");
  add_item(of_both, 1, 11, "BOTH", "#,###^##");
  EXPECT_EQ(printed(decided),
            "T1        T2        T3\n"
            "  125.50              125.50\n"
            "1,234.56            1,234.56\n"
            "  -10.00     -5.00    -15.00\n"
            "   14.02      7.01     21.03\n"
            "1,364.08  1,366.09\n");
  d.put(exports, 1, "Y");
  d.put(export_type, 1, "C");
  add_column(d, 77, "LINES + AMOUNT OF NV", "#,###^##");
  EXPECT_TRUE(
      printed(d).starts_with("67,83.67,125.50,41.83,125.50,much,50.00;12.75,100.00;25.50,100.00;125.50\n"
                             "67,823.04,1234.56,411.52,1360.06,much,617.28,1234.56,1360.06\n"))
      << printed(d);
}

TEST_F(designer, a_sum_of_unlike_decimals_is_right) {
  const mlDMA hose = add(inventory::table, {"HOSE"});
  edit(hose, [](record_buffer* r) { put_fixed_int(r, inventory::fixed::standard_cost, 123456); });  // 12.3456
  edit(mlfirst(db, dadfil(db, nv::table)), [&](record_buffer* r) {
    occ_put_value(r, nv::value::item, 1, hose);
    occ_put_text(r, nv::text::shipped, 1, "2");
  });
  report_definition d;
  add_column(d, 1, "AMOUNT OF NV", "#,###^##", "SALES");
  add_column(d, 11, "SHIPPED OF NV * COST OF INVENTORY", "#,###^####", "COSTS");
  add_column(d, 23, "AMOUNT OF NV - SHIPPED OF NV * COST OF INVENTORY", "#,###^##");
  add_column(d, 33, "SHIPPED OF NV * COST OF INVENTORY + 10", "#,###^##");
  add_column(d, 53, "(AMOUNT OF NV - SHIPPED OF NV * COST OF INVENTORY) * 100 / AMOUNT OF NV", "#,###^##");
  add_column(d, 43, "IF SHIPPED OF NV > 0 DATA = SHIPPED OF NV * COST OF INVENTORY", "#,###^##");
  subtotal_page& of_all = d.pages.emplace_back();
  of_all.put(controls, 1, "2");
  add_item(of_all, 1, 23, "SALES - COSTS", "#,###^##");
  add_item(of_all, 1, 33, "IF COSTS > 0 DATA = SALES / COSTS ELSE DATA = 0", "#,###^##");
  add_item(of_all, 1, 43, "IF COSTS > 0 DATA = SALES", "#,###");
  const std::string all = printed(d);
  EXPECT_NE(all.find("\n    7.00     24.6912    -17.69     34.69     24.69   -252.73\n"), all.npos) << all;
  EXPECT_TRUE(all.ends_with("\n                      1,337.38     55.16  1,362\n")) << all;
  report_definition lossy;  // two are sold for 7.00
  add_column(lossy, 1, "NUMBER OF NV", "'    '");
  const auto only = [&](const char* told, const char* sign, const char* target) {
    for (const auto& [field, text] :
         {std::pair{filter_data, told}, {filter_operator, sign}, {filter_target, target}})
      lossy.put(field, 1, text);
    return printed(lossy);
  };
  const char* const costs = "SHIPPED OF NV * COST OF INVENTORY";
  EXPECT_EQ(only("TOTAL OF NV", "<", costs), "T1\n1003\n1004\n");
  EXPECT_EQ(only(costs, ">", "TOTAL OF NV"), "T1\n1003\n1004\n");
  EXPECT_EQ(only("TOTAL OF NV - SHIPPED OF NV * COST OF INVENTORY", "<", "-10.00"), "T1\n1004\n");
  EXPECT_EQ(only("ON HAND OF INVENTORY * COST OF INVENTORY", "<", "1000.00000000"),
            "T1\n1001\n1002\n1003\n1004\n");
  const char* const margin = "(TOTAL OF NV - 10.00) * 100 / TOTAL OF NV";
  const std::string typed = amount_as_typed("95", shape_of_typed({lookup, db, "NV"}, lossy, margin));
  EXPECT_EQ(only(margin, "<", typed.c_str()), "T1\n1001\n1004\n");
  EXPECT_EQ(only(margin, "<", "95.5"), "T1\n1001\n1004\n");
  EXPECT_EQ(only(margin, ">", "99"), "T1\n1002\n1003\n");  // 99.19
  const char* const interest = "(TODAY OF SYSTEM - DATE OF NV) * TOTAL OF NV * 8 / 36500";
  EXPECT_EQ(shape_of_typed({lookup, db, "NV"}, lossy, interest), "#,###,###^##");
  lossy.put(filter_target, 1, "0.95");
  show_amounts_with_point(lossy, lookup, db);  // as it was once filed
  EXPECT_EQ(lossy.text(filter_target, 1), "95");
  EXPECT_EQ(only("TOTAL OF NV / 100", ">", "125"), "T1\n1002\n");
  EXPECT_EQ(only("TOTAL OF NV / 100", ">", "125.5"), "T1\n1002\n");
  const char* const larger = "max(TOTAL OF NV, TAX OF NV)";
  const std::string hundred = amount_as_typed("100", shape_of_typed({lookup, db, "NV"}, lossy, larger));
  EXPECT_EQ(only(larger, ">", hundred.c_str()), "T1\n1001\n1002\n");
}

// The first invoice stands in the heading: 125.50.
TEST_F(designer, a_heading_reckons_as_the_columns_below_it_do) {
  const auto headed = [&](const char* words, const char* shape) {
    report_definition d;
    d.put(head_row, 1, "1");
    d.put(head_column, 1, "1");
    d.put(head_data, 1, words);
    d.put(head_mask, 1, shape);
    add_column(d, 1, "NUMBER OF NV", "'    '");
    const std::string all = printed(d);
    return trimmed(all.substr(0, all.find('\n')));
  };
  for (const auto& [words, shape, shown] : std::vector<std::array<const char*, 3>>{
           {"(TOTAL OF NV - 10.00) * 100 / TOTAL OF NV", "#,###^##", "92.03"},
           {"(TOTAL OF NV - 10.00) * 100 / TOTAL OF NV", "###", "92"},
           {"(TOTAL OF NV - 10.00) * 100 / TOTAL OF NV", "###.##", "92.03"},
           {"IF TOTAL OF NV > 100.00 DATA = 7 ELSE DATA = 8", "#,###^##", "7.00"},
           {"TOTAL OF NV", "#,###^##", "125.50"},
           {"TOTAL OF NV * 2", "#,###^##", "251.00"},
           {"TOTAL OF NV, NUMBER OF NV", "#,###^## of ~", "125.50 of 1001"},
           {"(TOTAL OF NV - 10.00) * 100 / TOTAL OF NV, NUMBER OF NV", "#,###^## of ~", "92.03 of 1001"},
           {"NUMBER OF NV, DATE OF NV", "~ of ~", "1001 of 01/15/2026"}})
    EXPECT_EQ(headed(words, shape), shown) << words << " as " << shape;
}

TEST_F(designer, a_record_that_goes_on_is_named_again_on_the_next_page) {
  const mlDMA apple = add(inventory::table, {"APPLE"});
  edit(apple, [](record_buffer* r) {
    occ_put_text(r, inventory::text::stock, 0,
                 "10000\xFF"
                 "20000\xFF"
                 "30000");
  });
  report_definition d;
  add_column(d, 1, "NUMBER OF INVENTORY", "'     '");
  add_column(d, 8, "STOCK OF INVENTORY", "###^####");
  d.put(footer_line, 1, "4");
  EXPECT_EQ(printed(d), "T1     T2\nAPPLE    1.0000\n         2.0000\nT1     T2\nAPPLE    3.0000\n");
  add_column(d, 20, "1", "##", "ITEMS");
  EXPECT_TRUE(printed(d).ends_with("T3\nAPPLE    3.0000\n")) << "what is added up stands there once:\n"
                                                             << printed(d);
  d.put(page_length, 1, "3");  // a spreadsheet is one page, whatever that says
  report_desktop.open_file = [](const char*) { return true; };
  disk_remove(printed_file.c_str());
  printed_file = file + ".csv";
  EXPECT_EQ(printed(d, "X;"),
            "\"T1\",\"T2\",\"T3\"\n\"APPLE\",\"1.0000\",\"1\"\n\"\",\"2.0000\"\n\"\",\"3.0000\"\n");
}

TEST_F(designer, a_group_heading_stands_on_the_page_of_its_first_record) {
  report_definition d = sales_by_customer();
  d.pages.resize(1);
  d.pages[0] = {};
  d.pages[0].put(controls, 1, "7");
  d.pages[0].put(break_data, 1, "CHANGED(NAME OF NAME)");
  add_item(d.pages[0], 1, 1, "NAME OF NAME", "'          '");
  d.put(footer_line, 1, "5");
  EXPECT_EQ(printed(d),
            "T1         T2          T3              T4\n"
            "Anna Ash\n"
            "1003       03/15/2026  Anna Ash               -5.00\n"
            "T1         T2          T3              T4\n"
            "bert Birch\n"
            "1001       01/15/2026  bert Birch            125.50\n"
            "1002       02/15/2026  bert Birch          1,234.56\n"
            "T1         T2          T3              T4\n"
            "1004       04/15/2026  bert Birch              7.01\n");
}

TEST_F(designer, a_short_page_has_its_foot) {
  report_definition d = sales_by_customer();
  d.pages.resize(1);
  d.pages[0] = {};
  d.pages[0].put(controls, 1, "1");
  add_item(d.pages[0], 2, 1, "", "Foot");
  d.put(page_length, 1, "5");
  EXPECT_EQ(printed(d),
            "T1         T2          T3              T4\n"
            "1003       03/15/2026  Anna Ash               -5.00\n"
            "1001       01/15/2026  bert Birch            125.50\n"
            "Foot\n"
            "T1         T2          T3              T4\n"
            "1002       02/15/2026  bert Birch          1,234.56\n"
            "1004       04/15/2026  bert Birch              7.01\n"
            "Foot\n");
}

TEST_F(designer, a_page_without_room_for_a_record_has_the_usual_rows) {
  report_definition d = sales_by_customer();
  const std::string usual = printed(d);
  for (const char* rows : {"0", "1"}) {
    for (const int field : {page_length, footer_line}) d.put(field, 1, rows);
    EXPECT_EQ(printed(d), usual) << rows;
  }
}

// Of an index with an entry for each line a range takes the lines within it. An open one takes all.
TEST_F(designer, an_index_of_lines_gives_each_record_once) {
  const mlDMA apple = add(inventory::table, {"APPLE"}), pear = add(inventory::table, {"PEAR"});
  const auto put_order = [&](const char* number, const std::vector<mlDMA>& items) {
    record_buffer* r = rcalc(db, dadfil(db, ko::table));
    occ_put_text(r, ko::text::number, 1, number);
    for (int n = 1; n <= static_cast<int>(items.size()); ++n) {
      occ_put_text(r, ko::text::description, n, (number + std::to_string(n)).c_str());
      occ_put_value(r, ko::value::item, n, items[n - 1]);
    }
    rcwrtd(db, r);
  };
  put_order("A", {0, apple, pear});
  put_order("B", {pear, pear});
  put_order("C", {0});
  const auto lines = [&](const char* from, const char* to, const char* sorted = "",
                         bool descriptions = true) {
    report_definition d;
    add_column(d, 1, "NUMBER OF KO", "' '");
    if (descriptions) add_column(d, 3, "DESCRIPTION OF KO", "'  '");
    d.put(heading, 1, "");
    d.put(heading, 2, "");
    d.put(select_index, 1, "ITEM OF KO");
    d.put(from_data, 1, from);
    d.put(to_data, 1, to);
    d.put(sort_data, 1, sorted);
    std::string text = printed(d);
    std::replace(text.begin(), text.end(), '\n', '|');
    return text;
  };
  const std::string only_pears = std::to_string(pear);
  EXPECT_EQ(lines("", ""), "A A1|  A2|  A3|B B1|  B2|");
  EXPECT_EQ(lines("", "", "NUMBER OF KO"), "A A1|  A2|  A3|B B1|  B2|");
  EXPECT_EQ(lines(only_pears.c_str(), only_pears.c_str(), "NUMBER OF KO"), "A A3|B B1|B B2|");
  EXPECT_EQ(lines(only_pears.c_str(), "", "DESCRIPTION OF KO"), "A A3|B B1|B B2|");
  EXPECT_EQ(lines("\"(FIRST)\"", "\"(LAST)\"", "NUMBER OF KO"), "A A1|A A2|A A3|B B1|B B2|");
  EXPECT_EQ(lines(only_pears.c_str(), only_pears.c_str(), "", false), "B|A|");  // as the index has them
}

TEST_F(designer, exports_keep_each_value) {
  record_buffer* r = rcredl(db, put_invoice(db, "1005", anna, date_text_to_day("05152026"), {100, 200}));
  occ_put_text2(r, nv::text::ship_via, 1, "\"Red\" {truck}, 12\"");
  rcwrtd(db, r);
  const auto exported = [&](const char* type) {
    report_definition d;
    d.put(exports, 1, "Y");
    d.put(export_type, 1, type);
    add_column(d, 1, "NUMBER OF NV", "'      '");
    add_column(d, 9, "SHIP VIA OF NV", *type == 'F' ? "~" : "/--/");
    add_column(d, 29, "AMOUNT OF NV", "#,###,###^##");
    add_column(d, 45, "TOTAL OF NV", "#,###,###^##");
    add_column(d, 60, "IF TOTAL OF NV > 5000 DATA = \"much\"", "~");
    d.put(filter_data, 1, "NUMBER OF NV");
    d.put(filter_operator, 1, "#");
    d.put(filter_target, 1, "\"1003\"");
    return printed(d);
  };
  EXPECT_EQ(exported("C"),
            "1001,,100.00;25.50,125.50,much\n1002,,1234.56,1234.56,much\n1004,,7.00;0.00;0.01,7.01,\n"
            "1005,\"\"\"Red\"\" {truck}, 12\"\"\",1.00;2.00,3.00,\n");
  EXPECT_EQ(
      exported("Q"),
      "\"1001\",\"\",\"100.00;25.50\",\"125.50\",\"much\"\n\"1002\",\"\",\"1,234.56\",\"1,234.56\",\"much\"\n"
      "\"1004\",\"\",\"7.00;0.00;0.01\",\"7.01\",\"\"\n"
      "\"1005\",\"\"\"Red\"\" {truck}, 12\"\"\",\"1.00;2.00\",\"3.00\",\"\"\n");
  EXPECT_EQ(exported("F"),
            "1001                        100.00;25.50    125.50         much\n"
            "1002                        1,234.56        1,234.56       much\n"
            "1004                        7.00;0.00;0.01  7.01\n"
            "1005    \"Red\" {truck}, 12\"  1.00;2.00       3.00\n");
  // What has no room for all lines has the first ones, whole.
  report_definition narrow;
  narrow.put(exports, 1, "Y");
  add_column(narrow, 1, "AMOUNT OF NV", "#,###,###^##");
  add_column(narrow, 11, "TOTAL OF NV", "#,###,###^##");
  EXPECT_EQ(printed(narrow).substr(0, 17), "100.00    125.50\n");
  // A text ends where the next column begins.
  report_definition tight;
  tight.put(exports, 1, "Y");
  add_column(tight, 1, "SHIP VIA OF NV", "~");
  add_column(tight, 8, "NUMBER OF NV", "'      '");
  EXPECT_TRUE(printed(tight).ends_with("\n\"Red\" {1005\n")) << printed(tight);
  // What is decided of a line is decided for each. A delimiter may be told by its code.
  report_definition d;
  d.put(delimiter, 1, "9");
  d.put(exports, 1, "Y");
  d.put(export_type, 1, "C");
  add_column(d, 1, "AMOUNT OF NV", "#,###,###^##");
  add_column(d, 20, "IF AMOUNT OF NV > 5000 DATA = \"big\" ELSE DATA = \"small\"", "~");
  add_column(d, 40, "SHIP VIA OF NV", "/--/");
  EXPECT_EQ(printed(d),
            "100.00;25.50\tbig;small\t\n1234.56\tbig\t\n-5.00\tsmall\t\n"
            "7.00;0.00;0.01\tsmall;small;small\t\n"
            "1.00;2.00\tsmall;small\t\"\"\"Red\"\" {truck}, 12\"\"\"\n");
}

// A second company lies beside the own one, and is named like its file.
TEST_F(designer, a_report_goes_through_several_companies) {
  const std::string other = temporary_folder() + "other" + std::to_string(getpid()) + ".dat";
  kelclose(db);  // while it is open its file isn't whole at every moment
  std::filesystem::copy_file(file, other);
  ASSERT_TRUE(open_books(file));
  for (const char* sorted : {"", "NAME OF NAME"}) {
    report_definition d;
    add_column(d, 1, "NUMBER OF NV", "'      '");
    add_column(d, 20, "TOTAL OF NV", "#,###,###^##", "TOT");
    d.put(sort_data, 1, sorted);
    d.put(company, 1, database_name(db));
    d.put(company, 2, "other" + std::to_string(getpid()));
    d.put(company, 3, "nobody");
    d.put(dot, 1, "{{b=dot_green}}");
    d.put(dot, 2, "{{b=dot_green}}");
    d.put(dot, 3, "{{b=dot_gray}}");
    subtotal_page& of_all = d.pages.emplace_back();
    of_all.put(controls, 1, "2");
    add_item(of_all, 1, 1, "TOT", "All #,###,###^##");
    add_item(of_all, 1, 20, "TOT", "#,###");
    const std::string text = printed(d);
    EXPECT_TRUE(text.ends_with("All     2,724.14   2,724\n")) << text << program_of(d);
    EXPECT_EQ(std::ranges::count(text, '\n'), 10) << text;
    EXPECT_EQ(printed_as_form(d, "1002"),
              "T1                 T2\n1002                   1,234.56\nAll     1,234.56   1,235\n");
  }

  put_invoice(db, "1005", put_name(db, "ANNA2", "Anna Ash"), date_text_to_day("02202026"), {1000});
  report_definition by_customer = sales_by_customer();
  by_customer.put(report_field::detail, 1, "S");
  by_customer.put(company, 1, database_name(db));
  by_customer.put(company, 2, "other" + std::to_string(getpid()));
  by_customer.put(dot, 1, "{{b=dot_green}}");
  by_customer.put(dot, 2, "{{b=dot_green}}");
  EXPECT_EQ(printed(by_customer),
            "T1         T2          T3              T4\n"
            "                       Anna Ash              -10.00\n"
            "                       Anna Ash               10.00\n"
            "                       bert Birch          2,734.14\n"
            "                       All                 2,734.14\n");

  // A link without its company would open another record, which has the same address here.
  report_definition linked = by_customer;
  linked.put(report_field::detail, 1, "");
  linked.put(hot_spot, 1, "Y");
  add_column(linked, 56, "AMOUNT OF NV", "#,###,###^##");
  linked.put(hot_spot, 5, "Y");
  linked.pages[0].put(item_hot_spot, 1, "Y");
  EXPECT_TRUE(printed(linked).ends_with("All                 2,734.14\n")) << printed(linked);
  EXPECT_EQ(program_of(linked).find("get_hotspot(hot_var"), std::string::npos) << program_of(linked);
  std::filesystem::remove(other);
}

// Header, wrapped texts, a group heading, a footer, links and a page that only one kind of print shows.
TEST_F(designer, pages_are_laid_out) {
  report_definition d = sales_by_customer();
  record_buffer* r = rcredl(db, put_invoice(db, "1005", anna, date_text_to_day("05152026"), {100}));
  occ_put_text2(r, nv::text::ship_via, 1, "Over the hills and far away");
  rcwrtd(db, r);
  const auto head = [&](int n, const char* row, const char* at, const char* words, const char* shape) {
    d.put(head_row, n, row);
    d.put(head_column, n, at);
    d.put(head_data, n, words);
    d.put(head_mask, n, shape);
  };
  head(1, "1", "C", "COMPANY OF SYSTEM", "-- ~ --");
  head(2, "1", "R", "PAGE OF SYSTEM", "Page ###");
  head(3, "2", "1", "", "BLACK OR WHITE, 12\" pots");
  head(4, "3", "1", "TITLE BAR", "");
  add_column(d, 54, "SHIP VIA OF NV", "/--------/");
  d.put(heading, 5, "Ship\\via");
  subtotal_page& heading_page = d.pages.emplace_back();
  heading_page.put(controls, 1, "7");
  heading_page.put(break_data, 1, "CHANGED(NAME OF NAME)");
  add_item(heading_page, 1, 1, "NAME OF NAME", "For ~:");
  subtotal_page& foot = d.pages.emplace_back();
  foot.put(controls, 1, "1");
  add_item(foot, 1, 1, "", "Continued");
  add_item(d.pages[1], 2, 24, "IF TOT < 0 DATA = \"owed to us\" ELSE DATA = \"sold\"", "We are ~");
  d.put(footer_line, 1, "12");
  d.put(select_file, 1, "NV");
  d.put(filter_data, 1, "NAME OF NAME");
  d.put(filter_operator, 1, "=");
  d.put(filter_target, 1, "\"Anna Ash\"");
  EXPECT_EQ(printed(d),
            "                                  -- Test --                            Page   1\n"
            "BLACK OR WHITE, 12\" pots\n"
            "T1         T2          T3              T4            Ship\n"
            "                                                     via\n"
            "For Anna Ash:\n"
            "1003       03/15/2026  Anna Ash               -5.00\n"
            "1005       05/15/2026  Anna Ash                1.00  Over the\n"
            "                                                     hills and\n"
            "                                                     far away\n"
            "                       Anna Ash               -4.00\n"
            "Continued\n"
            "                       All                    -4.00\n"
            "                       We are owed to us\n");
  report_desktop.open_file = [](const char*) { return true; };
  printed_file = file + ".csv";
  EXPECT_NE(printed(d, "X;").find("\"1.00\",\"Over the hills and far away\"\n"), std::string::npos)
      << printed(d, "X;");
  disk_remove(printed_file.c_str());
  printed_file = file + ".txt";
  d.put(detail, 1, "S");
  EXPECT_TRUE(
      printed(d).ends_with("     via\n"
                           "For Anna Ash:\n"
                           "                       Anna Ash               -4.00\n"
                           "Continued\n"
                           "                       All                    -4.00\n"
                           "                       We are owed to us\n"))
      << printed(d);
  d.put(detail, 1, "T");
  EXPECT_TRUE(
      printed(d).ends_with("Ship\n                                                     via\n"
                           "                       All                    -4.00\n"
                           "                       We are owed to us\n"));
  head(5, "5", "1", "", "<<hl80>><<vl2,.3>>");
  EXPECT_NE(program_of(d).find("{{hl80,.05}}{{vl2,.3}}"), std::string::npos);
}

// What stands in a text is never carried out: not behind a quote, and not where a name or a number is meant.
TEST_F(designer, no_text_becomes_program_text) {
  static int carried_out;
  carried_out = 0;
  zex_bind(
      "carry_out", +[] { ++carried_out; });
  report_definition d = sales_by_customer();
  d.put(label_row, 1, "1");
  for (const int field :
       {title,           printer_setup, printer_exit,  company,       head_mask, mask,
        heading,         total,         column,        sort_order,    sort_type, select_index,
        filter_operator, filter_link,   variable_type, variable_name, label_row, label,
        field_mask,      allowed,       help,          module,        detail,    export_type,
        delimiter,       page_width,    page_length,   footer_line}) {
    for (const char* attack :
         {"\"): carry_out()", "x\r\ncarry_out()", "\\\"): carry_out() !", "1: carry_out()"}) {
      report_definition attacked = d;
      attacked.put(field, 1, attack);
      printed(attacked);
      EXPECT_EQ(carried_out, 0) << "field " << field << ": " << attack;
    }
  }
  take_shown();
}

// Reports made by chance from all that can be listed print every record once, and their totals are the sums
// taken from the records.
TEST_F(designer, reports_made_by_chance_add_up) {
  const char* const longer = std::getenv("TEST_SECONDS");
  std::mt19937 dice(longer ? std::random_device()() : 1);
  const std::uint32_t began = clock_ms();
  const auto below = [&](std::size_t n) { return static_cast<int>(dice() % n); };
  std::int64_t totals = 0;
  for (int n = 0; n < 30; ++n) {
    std::vector<std::int64_t> amounts;
    for (int line = below(4); line >= 0; --line) amounts.push_back(below(3) ? below(100000) - 20000 : 0);
    put_invoice(db, std::to_string(2000 + n), below(2) ? anna : bert, 46000 + below(300), amounts);
  }
  std::vector<std::pair<std::string, std::int64_t>> invoices;
  index_cursor by_number(db, nv::table, nv::index::number);
  for (mlDMA at = by_number.all().first(); at; at = by_number.next()) {
    const record_ptr r(rcred(db, at));
    const record_ptr journal(rcred(db, occ_value(r.get(), nv::value::journal, 1)));
    std::int64_t total = 0;
    for (int line = 1; line < occ_count(journal.get(), tj::text::amount); ++line)
      total -= number_in(journal.get(), tj::text::amount, line);
    invoices.emplace_back(text_in(r.get(), nv::text::number), total);
    totals += total;
  }

  const std::vector<const data_entry*> fields = lookup.fields_of("NV"), of_names = lookup.fields_of("NAME");
  const char* const texts[] = {"12\" pots", "BLACK OR WHITE", "{",       "}}",  "'",
                               "a \\ b",    "DEADLINE(5)",    "<<a0>>x", "50 %"};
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
    const std::size_t sums = text.rfind("SUMS ");
    const auto cents = [&](std::size_t place) { return std::llround(std::atof(text.c_str() + place) * 100); };
    ASSERT_NE(sums, std::string::npos) << text << joined(d.items[data], '|') << joined(d.items[mask], '|');
    EXPECT_EQ(cents(sums + 5), expected) << text << program_of(d);
    EXPECT_EQ(cents(text.find("AND ", sums) + 4), expected) << text << program_of(d);
    EXPECT_EQ(cents(text.find("MADE ", sums) + 5), multiple * expected) << formula << text << program_of(d);
    std::int64_t of_days = 0;
    for (std::size_t day = 0; (day = text.find("DAY ", day)) != std::string::npos; ++day)
      of_days += cents(day + 4);
    EXPECT_EQ(of_days, by_day ? expected : 0) << text << program_of(d);
    ASSERT_EQ(shown_texts(), "") << program_of(d);
    if (HasFailure()) break;
  }
}

}
