// Amounts, and what is reckoned with them, in the reports that the designer makes.
#include "tables/inventory.h"
#include "tests/fixtures/designed_reports.h"

namespace {

// 6.275, 61.728 and 0.3505 are 6.28, 61.73 and 0.35, as typed either way.
TEST_F(designer, a_column_of_shares_adds_up_to_its_total) {
  // Both spellings of five percent have to print alike. The total adds the figures as they are
  // printed, 6.28 + 61.73 - 0.25 + 0.35 = 68.11; five percent of the whole 1,362.07 would be 68.10
  // and wouldn't match the column above it.
  for (const char* share : {"TOTAL OF NV * 0.05", "TOTAL OF NV * 5 / 100"}) {
    report_definition d;
    add_column(d, 1, share, "#,###,###^##", "SHARES");
    subtotal_page& of_all = d.pages.emplace_back();
    // With "2" in its first control the page is printed once, below the last invoice. The grand
    // totals in the later tests are made the same way.
    of_all.put(controls, 1, "2");
    add_item(of_all, 1, 1, "SHARES", "#,###,###^##");
    EXPECT_EQ(printed(d), "T1\n        6.28\n       61.73\n       -0.25\n        0.35\n       68.11\n");
  }
  // The quotients wanted are those of the cents: 12550 / 200 = 62.75, and 701 / 200 = 3.505, which
  // is shown as 3.51.
  report_definition rate;
  add_column(rate, 1, "TOTAL OF NV / 200", "####.##");
  EXPECT_EQ(printed(rate), "T1\n  62.75\n 617.28\n  -2.50\n   3.51\n");
  report_definition half;  // -5.025, which no binary fraction meets
  // Halves go away from zero, so -5.025 is -5.03. A product that comes out a hair nearer to zero
  // than the half would print as -5.02.
  add_column(half, 1, "TOTAL OF NV * 1.005", "#,###^##");
  EXPECT_EQ(printed(half), "T1\n  126.13\n1,240.73\n   -5.03\n    7.05\n");
}

// Lines of 100.00 and 25.50 in an invoice of 125.50. Who multiplies by 10000 has thought of the decimals.
TEST_F(designer, a_share_has_the_decimals_of_its_mask) {
  report_definition d;
  // 100.00 * 100 / 125.50 is 79.681, and the mask alone decides how much of it is seen: 79.68
  // here, 79.7 in the next column.
  add_column(d, 1, "AMOUNT OF NV * 100 / TOTAL OF NV", "#,###^##", "SHARE");
  add_column(d, 11, "100 * AMOUNT OF NV / TOTAL OF NV", "#,###^#");
  // With 10000 the two decimals of the mask are already in the figure, so it has to print as 79.68
  // again and not as 7,968.13.
  add_column(d, 21, "AMOUNT OF NV * 10000 / TOTAL OF NV", "#,###^##");
  add_column(d, 31, "AMOUNT OF NV / TOTAL OF NV", "#^####");
  // SHARE is the first column of this report, so this is half of 79.68.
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
  // A quotient on a total page is taken of the totals and isn't itself added up. PART sums to
  // 454.02, and 454.02 * 100 / 1,362.07 is 33.33. COUNT is 1 in each row and so 4 below, which
  // makes SALES / COUNT the average, 340.52.
  add_item(last, 1, 1, "PART * 100 / SALES", "#,###^##");
  add_item(last, 1, 11, "SALES / COUNT", "#,###^##");
  EXPECT_TRUE(printed(of_all).ends_with("\n   33.33    340.52\n")) << printed(of_all);
}

// The program has cents, hundredths of cents and plain numbers: 1,234.00 is 123400, 61.70 is 617000 and 12
// is 12.
TEST_F(designer, a_formula_comes_to_the_same_in_any_decimals) {
  const std::uint16_t day = date_text_to_day("05152026");
  // The price has four decimals and the amount two, so the bare numbers would mislead: 617000 is
  // more than 123400, though 61.70 is less than 1,234.00. The ship date is ten days after the
  // invoice's for the formula with interest.
  edit(put_invoice(db, "1005", anna, day, {123400}), [&](record_buffer* r) {
    put_fixed_int(r, nv::fixed::ship_date, day + 10);
    occ_put_text(r, nv::text::unit_price, 1, "617000");
    occ_put_text(r, nv::text::shipped, 1, "12");
    occ_put_text(r, nv::text::ordered, 1, "20");
  });
  // Each formula stands beside the end of the last printed row, which is invoice 1005 under three
  // masks: no decimals, three and two. For example (1,234.00 - 61.70) * 100 / 1,234.00 is 95, and
  // ten days * 1,234.00 / 1000 is 12.34. A comparison counts as 1 or 0, so that times 5 it gives
  // 5.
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
  // 10.00 has to be taken as 1000 cents. As a bare 10 it would lose to the 701 cents of the last
  // invoice, and 7.01 would be printed instead of 10.00.
  add_column(d, 1, "max(TOTAL OF NV, 10.00)", "#,###^##");
  add_column(d, 11, "max(20.50, 0, TOTAL OF NV)", "#,###^##");
  add_column(d, 21, "10.00 + TOTAL OF NV", "#,###^##");
  add_column(d, 31, "2 * (TOTAL OF NV + TAX OF NV) - 1.00", "#,###^##");
  add_column(d, 41, "2.00 - (TOTAL OF NV - TAX OF NV)", "#,###^##");
  add_column(d, 51, "max(TOTAL OF NV - TAX OF NV, 10.00)", "#,###^##");
  add_column(d, 61, "1.00 + max(TOTAL OF NV, TAX OF NV, 5.00) - 3.00", "#,###^##");
  // For the first invoice 6.275 + 2 is less than 10.00, so the row shows 10.00 + 7.00 = 17.00. For
  // the second 61.728 + 2 + 7 comes to 70.73.
  add_column(d, 71, "max(TOTAL OF NV * 5 / 100 + 2, 10.00) + 7.00", "#,###^##");
  // The amount stands on the right of the sign here. 7.01 is just above the 7.00, and the row of
  // -5.00 stays empty in this column.
  add_column(d, 81, "IF 7.00 < TOTAL OF NV DATA = \"more\"", "~");
  EXPECT_EQ(printed(d),
            "T1        T2        T3        T4        T5        T6        T7        T8        T9\n"
            "  125.50    125.50    135.50    250.00   -123.50    125.50    123.50     17.00  more\n"
            "1,234.56  1,234.56  1,244.56  2,468.12 -1,232.56  1,234.56  1,232.56     70.73  more\n"
            "   10.00     20.50      5.00    -11.00      7.00     10.00      3.00     17.00\n"
            "   10.00     20.50     17.01     13.02     -5.01     10.00      5.01     17.00  more\n");
}

// 1000 is a thousand, however it's typed, and whether data or its total is compared with it. Files that have
// it as programs do are shown with its point.
TEST_F(designer, amounts_mean_what_is_typed) {
  report_definition d = sales_by_customer();
  d.put(filter_data, 1, "TOTAL OF NV");
  // This is 1,000.00 in cents. The next target is compared with an invoice number, which has no
  // cents, so it must come through unchanged.
  d.put(filter_target, 1, "100000");
  d.put(filter_data, 2, "NUMBER OF NV");
  d.put(filter_target, 2, "1000");
  d.put(data, 5, "IF TOTAL OF NV > 30000 AND NUMBER OF NV = 7 DATA = 1");
  // The condition of a subtotal compares a name that the report itself gives, TOT, and its target
  // needs the point as well: -5 cents become -0.05 below.
  d.pages[0].put(break_data, 2, "TOT");
  d.pages[0].put(target_data, 2, "-5");
  show_amounts_with_point(d, lookup, db);
  EXPECT_EQ(d.text(filter_target, 1), "1000.00");
  EXPECT_EQ(d.text(filter_target, 2), "1000");
  EXPECT_EQ(d.text(data, 5), "IF TOTAL OF NV > 300.00 AND NUMBER OF NV = 7 DATA = 1");
  d.pages[0].put(item_total, 2, "MONTH");
  data_words words{lookup, db, "NV"};
  // TOT and MONTH are names from the report and not fields of a file, so words must learn them
  // here before the formulas below are read.
  know_totals(words, d);
  // A whole number gets .00 where it is added to an amount or compared with one. It stays bare as
  // a factor, as a zero, as days added to a date, and beside TOTAL OF NV * STOCK OF INVENTORY, a
  // product of two fields that no longer has the decimals of an amount.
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
  // What is typed is first brought to the form with a point and then to cents, so all four
  // spellings end as 100000.
  for (const char* typed : {"1000", "1,000", "1000.00", "1,000.0"})
    EXPECT_EQ(amount_for_program(amount_as_typed(typed, shape), shape), "100000") << typed;
  EXPECT_EQ(value_fault("1000.00", shape), "");
  // A comma before two last digits isn't quietly dropped, which would make 50,050 of it; the value
  // is reported instead.
  EXPECT_NE(value_fault(amount_as_typed("500,50", shape), shape), "");
  const char* const a_date = "' /  /   '";
  // An empty answer means that nothing is wrong with the value. A date passes in quotation marks
  // or as a field of the launch screen; without the marks 12/29 is a quotient and 2026 a plain
  // number.
  for (const char* day : {"\"12/31/26\"", "1 OF SCREEN"}) EXPECT_EQ(value_fault(day, a_date), "");
  for (const char* day : {"\"13/45/2026\"", "\"2/30/2026\"", "\"soon\"", "12/29", "1229", "2026"})
    EXPECT_NE(value_fault(day, a_date), "");
  EXPECT_EQ(value_fault("0", a_date), "");  // has it a date at all?
  // The same holds within a formula, where a day compared with a bare number is reported.
  for (const char* formula : {"(DATE OF NV >= 12/29) * TOTAL OF NV", "IF DATE OF NV < 2026 DATA = 1"})
    EXPECT_NE(fault_of_compared_days({lookup, db, "NV"}, formula), "") << formula;
  // These numbers are rightly bare: zero asks whether there is a date, 30 is compared with a
  // difference in days, and 5/100 with an amount.
  for (const char* formula : {"(DATE OF NV >= \"12/29/2026\") * TOTAL OF NV", "DATE OF NV > 0",
                              "DATE OF NV + 30", "(TODAY OF SYSTEM - DATE OF NV > 30) * TOTAL OF NV",
                              "TOTAL OF NV > 5/100", "IF DATE OF NV > 1 OF SCREEN DATA = 1"})
    EXPECT_EQ(fault_of_compared_days({lookup, db, "NV"}, formula), "") << formula;
  for (const char* day : {"12312026", "123126", "12/31/2026"})
    EXPECT_EQ(amount_as_typed(day, a_date), "12/31/2026");
  // Whoever runs the report types 600 or 600.00, whatever the prompt takes.
  d.items[field_mask] = {">###,###.##", ">######", "~"};
  // A mask with two decimals already hands over cents, so the prompt is used as it is. One for
  // whole numbers gives dollars and needs the 100, and the free text of ~ must first be read as an
  // amount.
  const char* const from_prompts[] = {"p", "p * 100", "typed_amount(p) * 100"};
  for (int n = 1; n <= 3; ++n)
    EXPECT_EQ(amount_from_prompt(d, std::to_string(n) + " OF SCREEN", "p", shape), from_prompts[n - 1]) << n;
  report_definition typed;
  add_column(typed, 1, "NUMBER OF NV", "~");
  // The dollar sign and the comma are passed over, and 1200.50 * 100 gives the 120050 that is
  // looked for.
  add_column(typed, 11, "typed_amount(\"$1,200.50\") * 100", "########");
  EXPECT_NE(printed(typed).find("120050"), std::string::npos) << printed(typed);
  // The default goes into the prompt in the digits that its mask takes: 100.00 and 50 become 10000
  // and 5000 where there are two decimals. What already stands in quotation marks is left alone.
  EXPECT_EQ(default_for_prompt("100.00", ">###,###.##"), "\"10000\"");
  EXPECT_EQ(default_for_prompt("\"1500\"", ">###.##"), "\"1500\"");
  EXPECT_EQ(default_for_prompt("50", ">###.##"), "\"5000\"");
  EXPECT_EQ(amount_as_typed("$1,200", shape), "1200.00");
  EXPECT_EQ(value_fault("\"> 100\"", shape), "This is no amount: > 100");
  // Without decimals in the mask the cents are dropped, and under ~ the zeros in front of 0017 are
  // kept.
  EXPECT_EQ(default_for_prompt("50.00", ">###"), "\"50\"");
  EXPECT_EQ(default_for_prompt("0017", "~"), "\"0017\"");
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
  // Four decimals times four make eight, whereas a percentage of a total keeps the total's two.
  // Days, and comparisons that count as 1 or 0, add no decimals when they are multiplied. An empty
  // shape is wanted for the plain sum of two amounts, for a date moved by some days and for an IF.
  for (const auto& [text, wanted] : reckoned)
    EXPECT_EQ(shape_of_product({lookup, db, "NV"}, d, text, true), wanted) << text;
}

// A program counts cents. Whoever prints whole dollars, or more decimals, gets the same amounts.
TEST_F(designer, an_amount_is_the_same_with_other_decimals) {
  report_definition d;
  add_column(d, 1, "NUMBER OF NV", "'    '");
  // Whole dollars are rounded for show only: 125.50 is 126, and 1,234.56 is 1,235.
  add_column(d, 6, "TOTAL OF NV", "##,###", "TOT");
  add_column(d, 14, "TOTAL OF NV", "#,###^####");
  add_column(d, 26, "TOTAL OF NV", "#,###.##");
  add_column(d, 36, "TOTAL OF NV", "~");
  // Here the user's own division makes the dollars, and what is over is cut off: 125 and not 126,
  // 1,234 and not 1,235.
  add_column(d, 48, "TOTAL OF NV / 100", "#,###");
  subtotal_page& of_all = d.pages.emplace_back();
  of_all.put(controls, 1, "2");
  // The total comes from the amounts and not from the rounded figures: 126 + 1,235 - 5 + 7 would
  // be 1,363, but 1,362.07 is shown as 1,362.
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
  // The other masks go on giving dollars in the export, 126 in the second column, but this one
  // hands out 125.50 as 12550. The export has no line of headings, so the first invoice begins it.
  d.put(mask, 5, "########");  // a bank wants cents
  EXPECT_TRUE(printed(d).starts_with("1001,126,125.5000,125.50,12550,125\n")) << printed(d);
}

TEST_F(designer, a_figure_that_is_wider_than_its_column_keeps_its_commas) {
  put_invoice(db, "1005", anna, date_text_to_day("02202026"), {123456789});
  report_definition d;
  // The mask has 8 places, columns 20 to 27, and 1,234,567.89 needs 12. It keeps its right edge
  // and begins further left, at column 16, as long as nothing stands there.
  add_column(d, 20, "TOTAL OF NV", "#,###^##", "TOT");
  subtotal_page& of_all = d.pages.emplace_back();
  of_all.put(controls, 1, "2");
  add_item(of_all, 1, 1, "", "Sales");
  add_item(of_all, 1, 20, "TOT", "#,###^##");
  // This word fills columns 14 to 18, where the longer figure would begin. So the figure gives up
  // its commas, begins at its own column 20 and runs on to 29.
  add_item(of_all, 2, 14, "", "Sales");
  add_item(of_all, 2, 20, "TOT", "#,###^##");
  add_item(of_all, 3, 1, "\"Sales\"", "~");
  add_item(of_all, 3, 20, "TOT", "#,###^##");
  // A text that can be wrapped makes way for the figure: its first line ends after "Sales of all",
  // and the commas stay.
  add_item(of_all, 4, 1, "\"Sales of all the shops\"", "~");
  add_item(of_all, 4, 20, "TOT", "#,###^##");
  const std::string plain = printed(d);
  EXPECT_TRUE(
      plain.ends_with("               1,234,567.89\n"
                      "Sales          1,235,929.96\n             Sales 1235929.96\n"
                      "Sales          1,235,929.96\nSales of all   1,235,929.96\nthe shops\n"))
      << plain;
  // The masks are changed in d itself, as of_all refers to its page. With this in front of them
  // the layout must come out as before.
  for (std::string& shape : of_all.items[item_mask]) shape = "<<a0>>" + shape;
  EXPECT_EQ(printed(d), plain);
  report_definition wrapped;
  // The same text is wrapped at a different word in each row, depending on the room its own figure
  // leaves: after "other" beside 7.01, but after "and" beside 1,234,567.89, which begins at column
  // 14.
  add_column(wrapped, 1, "\"Asters and other annuals\"", "~");
  add_column(wrapped, 18, "TOTAL OF NV", "#,###^##");
  EXPECT_TRUE(
      printed(wrapped).ends_with("Asters and other     7.01\nannuals\n"
                                 "Asters and   1,234,567.89\nother annuals\n"))
      << printed(wrapped);
  report_definition narrow;
  add_column(narrow, 1, "\"Anna Ash\"", "~");
  // With commas the figure would begin at column 6 and leave the name four places. The name stays
  // whole, and the commas go.
  add_column(narrow, 10, "TOTAL OF NV", "#,###^##");
  EXPECT_TRUE(printed(narrow).ends_with("Anna Ash     7.01\nAnna Ash 1234567.89\n")) << printed(narrow);
}

// A part of the data is that, however many decimals are shown; only older reports took decimals away with it.
// Whoever brought cents to dollars himself has them in his totals, too.
TEST_F(designer, a_report_keeps_the_decimals_that_its_user_gave_it) {
  // The first record is the invoice of 7.01, which is printed last. The price is 3.50 in four
  // decimals and the tax rate 32 percent in three.
  edit(mlfirst(db, dadfil(db, nv::table)), [](record_buffer* r) {
    occ_put_text(r, nv::text::unit_price, 1, "35000");
    put_fixed_int(r, nv::fixed::tax_rate, 32000);
  });
  // After the formula and its mask come the total of the report as it was made and the total once
  // it is treated as an older one. UNIT PRICE OF NV * 0.01 is 0.035 and shows 0.04; reckoned the
  // older way it brings 35000 to 350 cents, 3.50.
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
    // The order matters: the report is printed as made, then show_amounts_with_point changes it in
    // place, and the second round prints the changed one.
    for (const std::string wanted : {sum, older_sum}) {
      const std::string all = printed(d);
      // A blank or a new line must stand before the sum, or 11.363 would pass for 1.363.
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
  // 7.01 * 5.5 / 100 is 0.38555. Were it rounded to 0.39 before it is added, the second column
  // would show 7.40000 instead of 7.39555.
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

// SALES names the column: its value in this row, but added to data the sum of the rows above.
TEST_F(designer, a_column_may_reckon_with_others) {
  edit(mlfirst(db, dadfil(db, nv::table)),
       [](record_buffer* r) { occ_put_text(r, nv::text::shipped, 1, "2"); });
  report_definition d;
  // Columns may name others that stand further right, and in small letters, too: MARGIN itself is
  // reckoned from SALES and SHARE. 83.67 * 100 / 125.50 is shown as 67.
  add_column(d, 1, "MARGIN * 100 / SALES", "#,###");
  add_column(d, 7, "sales - share", "#,###^##", "MARGIN");
  add_column(d, 17, "TOTAL OF NV", "#,###^##", "SALES");
  add_column(d, 27, "TOTAL OF NV / 3", "#,###^##", "SHARE");
  // The running sum: the first row has nothing above it and shows 125.50, the second 125.50 +
  // 1,234.56 = 1,360.06.
  add_column(d, 37, "SALES + TOTAL OF NV", "#,###^##");
  // The bare 10 is compared with cents here, so a share of 2.34 still prints the word, and only
  // -1.67 leaves the place empty.
  add_column(d, 47, "IF SHARE > 10 DATA = \"much\"", "~");
  // LINES has a value for each line of an invoice, so this column repeats with it: 50.00 and 12.75
  // for the two lines of the first.
  add_column(d, 57, "LINES / 2", "#,###^##");
  add_column(d, 67, "AMOUNT OF NV", "#,###^##", "LINES");
  subtotal_page& of_all = d.pages.emplace_back();
  of_all.put(controls, 1, "2");
  // The percentage is reckoned anew from the totals, 908.05 * 100 / 1,362.07 = 67, though SALES
  // isn't printed on this page. Adding up the rows would give 268.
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
  // The 2 shipped in the first line counts for the later lines as well: 0.01 becomes 0.02.
  add_column(product, 11, "LINES * SHIPPED OF NV", "#,###^##");
  // Half of 0.01 mustn't be rounded within the formula: (0.01 - 0.005) * 2 is 0.01, but with 0.01
  // for the half nothing would be left.
  add_column(product, 21, "(LINES - LINES / 2) * SHIPPED OF NV", "#,###^##");
  add_column(product, 31, "IF LINES > 5.00 AND SHIPPED OF NV > 0 DATA = LINES", "#,###^##");
  // The running sum again, with a factor on both sides. Up to the line of 7.00 the amounts come to
  // 1,362.06, twice that is 2,724.12, and the last cent brings it to 2,724.14.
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
  // Both names are columns, so this adds the values of the row and keeps no running sum. A column
  // left empty by its IF counts as nothing: 125.50 alone, but -10.00 - 5.00 = -15.00.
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
  // In an export the lines of one invoice share a field and are parted by semicolons. The running
  // sum moves on from line to line, from 100.00 to 125.50.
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
  // Two hoses at 12.3456 cost 24.6912. The columns after this one set that against amounts in
  // cents, so the decimals must be made alike before anything is added or compared.
  add_column(d, 11, "SHIPPED OF NV * COST OF INVENTORY", "#,###^####", "COSTS");
  add_column(d, 23, "AMOUNT OF NV - SHIPPED OF NV * COST OF INVENTORY", "#,###^##");
  add_column(d, 33, "SHIPPED OF NV * COST OF INVENTORY + 10", "#,###^##");
  // This is added before the column at 43 but printed after it, as the place decides the order.
  // -17.6912 * 100 / 7.00 is -252.73.
  add_column(d, 53, "(AMOUNT OF NV - SHIPPED OF NV * COST OF INVENTORY) * 100 / AMOUNT OF NV", "#,###^##");
  add_column(d, 43, "IF SHIPPED OF NV > 0 DATA = SHIPPED OF NV * COST OF INVENTORY", "#,###^##");
  subtotal_page& of_all = d.pages.emplace_back();
  of_all.put(controls, 1, "2");
  // The totals keep their own decimals until the result is shown: 1,362.07 - 24.6912 = 1,337.38,
  // and 1,362.07 / 24.6912 = 55.16.
  add_item(of_all, 1, 23, "SALES - COSTS", "#,###^##");
  add_item(of_all, 1, 33, "IF COSTS > 0 DATA = SALES / COSTS ELSE DATA = 0", "#,###^##");
  add_item(of_all, 1, 43, "IF COSTS > 0 DATA = SALES", "#,###");
  const std::string all = printed(d);
  EXPECT_NE(all.find("\n    7.00     24.6912    -17.69     34.69     24.69   -252.73\n"), all.npos) << all;
  EXPECT_TRUE(all.ends_with("\n                      1,337.38     55.16  1,362\n")) << all;
  report_definition lossy;  // two are sold for 7.00
  add_column(lossy, 1, "NUMBER OF NV", "'    '");
  // Each call overwrites the one filter of lossy and prints the numbers of the invoices that pass.
  // The last filter stays in place afterwards.
  const auto only = [&](const char* told, const char* sign, const char* target) {
    for (const auto& [field, text] :
         {std::pair{filter_data, told}, {filter_operator, sign}, {filter_target, target}})
      lossy.put(field, 1, text);
    return printed(lossy);
  };
  const char* const costs = "SHIPPED OF NV * COST OF INVENTORY";
  // 1003 passes because -5.00 is less than costs of zero, and 1004 because 7.01 is less than
  // 24.6912.
  EXPECT_EQ(only("TOTAL OF NV", "<", costs), "T1\n1003\n1004\n");
  EXPECT_EQ(only(costs, ">", "TOTAL OF NV"), "T1\n1003\n1004\n");
  EXPECT_EQ(only("TOTAL OF NV - SHIPPED OF NV * COST OF INVENTORY", "<", "-10.00"), "T1\n1004\n");
  EXPECT_EQ(only("ON HAND OF INVENTORY * COST OF INVENTORY", "<", "1000.00000000"),
            "T1\n1001\n1002\n1003\n1004\n");
  // The four invoices come to 92.03, 99.19, 300 and -42.65. The third is that high because both
  // -15.00 and -5.00 are negative.
  const char* const margin = "(TOTAL OF NV - 10.00) * 100 / TOTAL OF NV";
  const std::string typed = amount_as_typed("95", shape_of_typed({lookup, db, "NV"}, lossy, margin));
  EXPECT_EQ(only(margin, "<", typed.c_str()), "T1\n1001\n1004\n");
  EXPECT_EQ(only(margin, "<", "95.5"), "T1\n1001\n1004\n");
  EXPECT_EQ(only(margin, ">", "99"), "T1\n1002\n1003\n");  // 99.19
  const char* const interest = "(TODAY OF SYSTEM - DATE OF NV) * TOTAL OF NV * 8 / 36500";
  EXPECT_EQ(shape_of_typed({lookup, db, "NV"}, lossy, interest), "#,###,###^##");
  // Only the target is replaced: the filter still compares the margin from the call before, and
  // 0.95 of it is shown as 95 percent.
  lossy.put(filter_target, 1, "0.95");
  show_amounts_with_point(lossy, lookup, db);  // as it was once filed
  EXPECT_EQ(lossy.text(filter_target, 1), "95");
  // The user's own dollars have no cents, so the 125.50 of invoice 1001 counts as 125, which isn't
  // more than 125.
  EXPECT_EQ(only("TOTAL OF NV / 100", ">", "125"), "T1\n1002\n");
  EXPECT_EQ(only("TOTAL OF NV / 100", ">", "125.5"), "T1\n1002\n");
  const char* const larger = "max(TOTAL OF NV, TAX OF NV)";
  const std::string hundred = amount_as_typed("100", shape_of_typed({lookup, db, "NV"}, lossy, larger));
  EXPECT_EQ(only(larger, ">", hundred.c_str()), "T1\n1001\n1002\n");
}

// The first invoice stands in the heading: 125.50.
TEST_F(designer, a_heading_reckons_as_the_columns_below_it_do) {
  // Prints a report with these words in its heading and returns the first line alone, without the
  // blanks that the mask puts in front.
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
  // (125.50 - 10.00) * 100 / 125.50 is 92.03. The 7 of the IF is a plain number and must not come
  // out as 0.07. Where there are two data with a comma between them, each takes its own part of
  // the mask.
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

}
