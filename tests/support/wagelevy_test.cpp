// Payroll taxes: withholdings worked out by hand, tables that a firm edits, and formulas.
#include "wagelevy/wagelevy.h"
#include <gtest/gtest.h>
#include <filesystem>
#include <fstream>
#include "global_record.h"
#include "record/record.h"
#include "slotio/items.h"
#include "tables/emp.h"

namespace {

namespace fs = std::filesystem;
// The slot under which the fixture registers the company's path. The tax functions get this
// number, not the path.
constexpr int db = 1;

struct payroll_taxes : testing::Test {
  // The process number keeps test runs that go on at the same time out of each other's folder,
  // which the destructor deletes as a whole.
  const fs::path folder = fs::temp_directory_path() / ("taxes" + std::to_string(getpid()));
  const std::uint16_t june = date_text_to_day("06152026");

  payroll_taxes() {
    fs::create_directories(folder);
    global_record& global = *get_global_record();
    // The record of names is made once and outlives the fixture. Later tests in the same process
    // only overwrite the path in slot db.
    if (!global.database_names) global.database_names = rctmp();
    occ_put_text(global.database_names, 1, db, (folder / "company.dat").c_str());
  }
  ~payroll_taxes() { fs::remove_all(folder); }

  // Saves a table as the firm's own. The text now in force is passed along as the one last seen,
  // so the check for changes by somebody else passes, and what comes back is empty or tells what
  // is wrong with the new text.
  std::string own(const std::string& code, const std::string& text) const {
    return put_tax_table(db, code, tax_table_text(db, code), text);
  }
  // "21015", "3100 3100" with the employer's, or why not.
  std::string tax(const std::string& state, tax_request request) const {
    // The request is a copy, so a test can use its own again. A check day of 0 means that the test
    // named none.
    if (!request.check_day) request.check_day = june;
    const std::string why = compute_tax(load_tax_tables(db, state.c_str()), request);
    if (!why.empty()) return why;
    // The employer's share appears only if it isn't 0: "0 400" is a tax that the employer alone
    // pays, and a plain "0" means that neither pays.
    return std::to_string(request.amount) + (request.employer ? " " + std::to_string(request.employer) : "");
  }
};

// Credits, other income and deductions are those of a year.
record_ptr employee(const char* filing, std::int64_t credits = 0, std::int64_t income = 0,
                    std::int64_t deductions = 0) {
  record_ptr r(rctmp());
  // The same figures go to all three authorities, so one employee serves for federal, state and
  // local taxes alike.
  for (int authority : {1, 2, 3}) {
    occ_put_text(r.get(), emp::text::allowances, authority, filing);
    put_number_in(r.get(), emp::text::tax_credits, authority, credits);
    put_number_in(r.get(), emp::text::other_income, authority, income);
    put_number_in(r.get(), emp::text::tax_deductions, authority, deductions);
  }
  return r;
}

TEST_F(payroll_taxes, withholdings_are_those_worked_out_by_hand) {
  // Amounts are cents, before is what was earned earlier in the year, and credits, income and
  // deductions are for a whole year. Two rows need earlier rates. For fc3, 6,500.00 came before,
  // and 3.00 is 0.6 % of the 500.00 left up to 7,000.00. For su, 20,000.00 came before, and the
  // employer's 4.00 is 1 % of the 400.00 left.
  const struct {
    std::uint16_t kind;
    const char* filing;
    char period;
    std::int64_t taxable, before, credits, income, deductions;
    const char* expected;
  } checks[] = {
      // 26 x 2,450 - 8,600 = 55,100: 1,240 + 12 % of 35,200 = 5,464, / 26 = 210.154
      {tax_kind::federal, "S", 'B', 245000, 0, 0, 0, 0, "21015"},
      {tax_kind::federal, "", 'B', 245000, 0, 0, 0, 0, "21015"},
      // 52 x 1,500 - 12,900 = 65,100: 2,480 + 12 % of 21,000 = 5,000, less 4,400, / 52 = 11.538
      {tax_kind::federal, "M", 'W', 150000, 0, 440000, 0, 0, "1154"},
      {tax_kind::federal, "M", 'W', 150000, 0, 600000, 0, 0, "0"},
      // 12 x 6,000 = 72,000: 8,983 + 24 % of 11,100 = 11,647, / 12 = 970.583
      {tax_kind::federal, "SX", 'M', 600000, 0, 0, 0, 0, "97058"},
      // 24 x 3,000 - 2 x 4,300 = 63,400: 2,480 + 12 % of 19,300 = 4,796, / 24 = 199.833
      {tax_kind::federal, "OM2", 'S', 300000, 0, 0, 0, 0, "19983"},
      // 4 x 10,000 + 1,200 - 3,000 - 8,600 = 29,600: 10 % of 14,050 = 1,405, / 4 = 351.25
      {tax_kind::federal, "H", 'Q', 1000000, 0, 0, 120000, 300000, "35125"},
      // A year's wages at the end of a bracket, and a cent above: 57,900 + 8,600; 5,800.0022
      {tax_kind::federal, "S", 'A', 6650000, 0, 0, 0, 0, "580000"},
      {tax_kind::federal, "S", 'A', 6650003, 0, 0, 0, 0, "580001"},
      {tax_kind::federal, "S", 'W', 15000, 0, 0, 0, 0, "0"},
      {tax_kind::fc, "S", 'B', 245000, 0, 0, 0, 0, "15190 15190"},
      {tax_kind::fc, "S", 'B', 1250, 0, 0, 0, 0, "78 78"},  // 0.775
      // Only 500 are left up to 184,500; then nothing.
      {tax_kind::fc, "S", 'B', 100000, 18400000, 0, 0, 0, "3100 3100"},
      {tax_kind::fc, "S", 'B', 100000, 18450000, 0, 0, 0, "0"},
      // 29.00, and 0.9 % of the 1,500 above 200,000
      {tax_kind::me, "S", 'B', 200000, 19950000, 0, 0, 0, "4250 2900"},
      {tax_kind::fc3, "S", 'B', 100000, 650000, 0, 0, 0, "300"},
      {tax_kind::credit, "S", 'B', 100000, 0, 0, 0, 0, "0"},
      // 26 x 2,450 - 26,000 = 37,700: 3.8 % = 1,432.60, / 26 = 55.10; less 80 a year 52.023
      {tax_kind::state, "M", 'B', 245000, 0, 0, 0, 0, "5510"},
      {tax_kind::state, "M", 'B', 245000, 0, 8000, 0, 0, "5202"},
      {tax_kind::su, "S", 'B', 245000, 2000000, 0, 0, 0, "0 400"},
  };
  // Counts the rows, since a failure would otherwise show the same source line for each of them.
  int line = 0;
  for (const auto& c : checks) {
    const record_ptr who = employee(c.filing, c.credits, c.income, c.deductions);
    EXPECT_EQ(tax("IA", {.kind = c.kind,
                         .taxable = c.taxable,
                         .ytd_wages = c.before,
                         .period = c.period,
                         .employee = who.get()}),
              c.expected)
        << "check " << ++line;
  }
}

// In a year that is over a check of 1,500.00 settles four times as much. For 6,000.00 that no longer lie above
// 200,000.00, 54.00 go back, and 21.75 are due.
TEST_F(payroll_taxes, more_may_go_back_than_a_check_owes) {
  // 10,000.00 have been taxed as lying above the limit, though the year's wages are only
  // 60,000.00. The check of 1,500.00 settles 4 x 1,500.00 = 6,000.00 of them: 0.9 % is 54.00. Its
  // own 1.45 % is 21.75, and 21.75 - 54.00 = -32.25. The employer's share stays at 21.75, as
  // nothing goes back on that side.
  EXPECT_EQ(tax("IA", {.kind = tax_kind::me,
                       .taxable = 150000,
                       .ytd_wages = 6000000,
                       .ytd_beyond = 1000000,
                       .has_no_next = true}),
            "-3225 2175");
}

// The tax at the end of a bracket is that of the next one's start: a mistyped figure shows as a jump.
TEST_F(payroll_taxes, the_brackets_that_we_ship_add_up) {
  // Wages rise by 50.00 at a time, so at the highest rate, 37 %, the tax may rise by 18.50. The
  // 0.50 on top leaves room for rounding. With a rise above 19.00 somewhere, the start of a
  // bracket doesn't fit the end of the one before.
  constexpr std::int64_t step = 5'000, highest_tax = step * 37 / 100, rounding = 50;
  // Loaded once, because 20,000 wages are computed for each of the eight filing codes. Federal tax
  // needs no state.
  const tax_tables tables = load_tax_tables(db, "");
  for (const char* filing : {"S", "M", "H", "SX", "MX", "HX", "OS", "OM"}) {
    const record_ptr who = employee(filing);
    std::int64_t before = 0, widest = 0;
    for (std::int64_t wages = step; wages <= 100'000'000; wages += step) {
      // Made anew for each wage, since compute_tax writes its result into the request. As the
      // period is a year, nothing is multiplied up or divided, and the figures are those of the
      // brackets themselves.
      tax_request year{.kind = tax_kind::federal,
                       .taxable = wages,
                       .period = 'A',
                       .check_day = june,
                       .employee = who.get()};
      ASSERT_EQ(compute_tax(tables, year), "");
      // Higher wages must not be taxed less: this finds a start of a bracket that is too low, and
      // the check on the widest step one that is too high.
      ASSERT_GE(year.amount, before) << filing << wages;
      widest = std::max(widest, year.amount - before);
      before = year.amount;
    }
    EXPECT_LE(widest, highest_tax + rounding) << filing;
  }
}

TEST_F(payroll_taxes, what_has_no_rates_is_refused) {
  const tax_request wages{.kind = tax_kind::state, .taxable = 100000};
  EXPECT_EQ(tax("TX", wages), "No payroll tax table for TX");
  // The code becomes part of a file name, as in TX.tax, so one with a path in it counts as no
  // state at all.
  EXPECT_EQ(tax("../IA", wages), "The employee and the company have no state for payroll taxes");
  tax_request later = wages;
  later.check_day = date_text_to_day("01022027");
  EXPECT_EQ(tax("IA", later), "Payroll tax table IA has no rates for the check date");
  // A code that is good for federal tax can still be unknown to a state: OS is accepted by the
  // federal brackets, but not by IA.
  for (const char* filing : {"Q", "S2X", "7", "OS"}) {
    const record_ptr who = employee(filing);
    tax_request asked = wages;
    asked.employee = who.get();
    EXPECT_EQ(tax("IA", asked), "Payroll tax table IA has no filing code \"" + std::string(filing) + "\"");
  }
}

TEST_F(payroll_taxes, a_company_has_tables_of_its_own) {
  const tax_request insured{.kind = tax_kind::su, .taxable = 100000};
  // Fetched before the firm saves a table of its own, because the refusal further down needs a
  // text that is out of date by then.
  const std::string ours = tax_table_text(db, "IA");
  EXPECT_EQ(tax("IA", insured), "0 1000");
  // The first rate is the employee's and the second the employer's: 2.5 % of 1,000.00 is 25.00,
  // where ours gives 10.00.
  EXPECT_EQ(own("IA", "valid 2026-06-01 2026-06-30\nkind SU\nrate 0 2.5\n"), "");
  EXPECT_EQ(tax("IA", insured), "0 2500");
  tax_request july = insured;
  july.check_day = date_text_to_day("07012026");
  EXPECT_EQ(tax("IA", july), "0 1000") << "no set of its own: ours counts";

  // The text given as last seen is still ours, while the firm's own has taken its place since.
  EXPECT_EQ(put_tax_table(db, "IA", ours, ours),
            "Somebody else has changed this table meanwhile. Open it again.");
  // A set without a single tax is valid. TX then owes 0, where a state without any table is
  // refused.
  EXPECT_EQ(own("TX", "; none\nvalid 2026-01-01 2026-12-31"), "");
  EXPECT_EQ(tax("TX", insured), "0");
  EXPECT_EQ(tax_table_codes(db), (std::vector<std::string>{"FED", "IA", "TX"}));

  // Another program has damaged the file.
  std::ofstream(folder / "company.taxes" / "TX.tax") << "valid 2026-01-01 2026-12-31\nkind SU\nrate 0 2,5\n";
  EXPECT_EQ(tax("TX", insured), "Error in payroll tax table TX, line 3");
  std::ofstream(folder / "company.taxes" / "IA.tax") << "";
  EXPECT_EQ(tax("IA", insured), "Error in payroll tax table IA, line 1")
      << "not our rates instead of the firm's";
}

TEST_F(payroll_taxes, the_last_set_begins_the_next_year) {
  // The new set takes over the rates of the last one, so su stays at 1 %, and it is marked
  // UNCHECKED for whoever has to compare it with the new year's rates.
  const std::string longer = with_next_year("IA", tax_table_text(db, "IA"), 2027);
  EXPECT_EQ(own("IA", longer), "");
  const tax_request wages{.kind = tax_kind::su, .taxable = 100000, .check_day = date_text_to_day("01022027")};
  EXPECT_EQ(tax("IA", wages), "0 1000");
  EXPECT_NE(longer.find("UNCHECKED"), longer.npos);
  EXPECT_NE(own("IA", with_next_year("IA", longer, 2027)), "") << "twice the same year";
}

TEST_F(payroll_taxes, a_company_to_try_things_on_can_pay_on_any_day) {
  // One day within the year of our tables, one after it and one before. All three passes work on
  // the same company, so what one has filled in must not get in the way of the next.
  for (const char* date : {"06152026", "01022029", "12312024"}) {
    const std::uint16_t day = date_text_to_day(date);
    EXPECT_TRUE(fill_tax_years(db, day));
    EXPECT_EQ(tax("IA", {.kind = tax_kind::su, .taxable = 100000, .check_day = day}), "0 1000") << date;
    EXPECT_EQ(tax("IA", {.kind = tax_kind::fc3, .taxable = 100000, .check_day = day}), "600") << date;
  }
  // Nobody asked for 2028 itself. It lies between years that were, and must have been filled in
  // with them.
  const tax_request december{
      .kind = tax_kind::su, .taxable = 100000, .check_day = date_text_to_day("12312028")};
  EXPECT_EQ(tax("IA", december), "0 1000");
}

TEST_F(payroll_taxes, damaged_tables_are_told_with_their_line) {
  const std::string begun = "valid 2026-01-01 2026-12-31\nkind NV\n";
  const struct {
    std::string text;
    int line;
  } damaged[] = {
      {"", 1},
      {"rate 5", 1},
      {"valid 2026-01-01 2026-02-30", 1},
      {"valid 2026-12-31 2026-01-01", 1},
      {"valid 2026-01-01 2026-12-31\nvalid 2026-12-31 2027-12-31", 2},
      {"valid 2026-01-01 2026-12-31\nrate 5", 2},
      {"valid 2026-01-01 2026-12-31\nkind FC", 2},
      {begun + "kind NV", 3},
      {begun + "limit 12,900", 3},
      {begun + "limit 12.900", 3},
      {begun + "limit -5", 3},
      {begun + "bracket S 0 0", 3},
      {begun + "\n; all is well\nrate 5 ; so far\nbracket S2 0 0 10", 6},
      {begun + "brackets S 0 0 10", 3},
      {begun + "formula TAXABLE*", 3},
      {begun + "formula GROSS*2%", 3},
      {begun + "round 0", 3},
  };
  // The check and the saving must agree: what is reported with a line is also refused when it is
  // to be stored, so in the end the firm has no table of its own.
  for (const auto& d : damaged) {
    EXPECT_EQ(tax_text_checked("IA", d.text).line, d.line) << d.text;
    EXPECT_NE(own("IA", d.text), "") << d.text;
  }
  EXPECT_FALSE(has_own_tax_table(db, "IA"));
}

TEST_F(payroll_taxes, a_table_may_reckon_by_formulas_and_round) {
  // For SD, 1 % of 500.00 is 5.00, and the employer pays 3.00 while YTD is at most 100. At 900.00
  // the limit of 7.77 takes effect, and TAXABLE/0 counts as 0. For NV, 3 % of 450.00 is 13.50,
  // rounded to 14.00. For LI, 15.00 less three credits of 2.50 leave 7.50.
  ASSERT_EQ(own("IA",
                "valid 2026-01-01 2026-12-31\n"
                "kind SD\nformula MIN(TAXABLE*1%, 7.77)\nformula_2 IF(YTD>100, TAXABLE/0, 3)\n"
                "kind NV\nrate 3\nround 1\n"
                "kind LI\nrate 1.5\ncredit * 2.50\n"),
            "");
  EXPECT_EQ(tax("IA", {.kind = tax_kind::sd, .taxable = 50000}), "500 300");
  EXPECT_EQ(tax("IA", {.kind = tax_kind::sd, .taxable = 90000, .ytd_wages = 20000}), "777");
  EXPECT_EQ(tax("IA", {.kind = tax_kind::state, .taxable = 45000}), "1400") << "13.50";
  const record_ptr who = employee("S3");
  EXPECT_EQ(tax("IA", {.kind = tax_kind::local, .taxable = 100000, .employee = who.get()}), "750");
}

TEST_F(payroll_taxes, a_formula_that_needs_a_paycheck_is_refused_without_one) {
  // SLOT reads from the paycheck, and the request has none. That is an error, not a tax of 0.
  ASSERT_EQ(own("IA", "valid 2026-01-01 2026-12-31\nkind SD\nformula SLOT(53)*1%\n"), "");
  EXPECT_EQ(tax("IA", {.kind = tax_kind::sd, .taxable = 50000}),
            "Error in a formula of payroll tax table IA");
}

TEST_F(payroll_taxes, deduction_lines_have_formulas) {
  const record_ptr who = employee("S");
  put_number_in(who.get(), emp::text::vacation_balance, 1, 4000);
  // Money is in cents and hours are in hundredths, and a result has millionths of these. 5 % of
  // 2,123.45 is 10,617.25 cents, or 10,617,250,000. 84.50 hours divided by 30 give 281.666667
  // hundredths.
  const deduction_terms check{
      .regular = 200000, .overtime = 12345, .gross = 212345, .hours = 8450, .net = 150000};
  const tax_tables tables = load_tax_tables(db, "IA");
  const struct {
    const char* formula;
    std::int64_t millionths;
  } lines[] = {
      {"5%", 10'617'250'000},
      {"5% ! 401(k)", 10'617'250'000},
      {"ca-sick1", 281'666'667},
      {"min(gross*6%, 100)", 10'000'000'000},
      {"OVERTIME * 10%", 1'234'500'000},
      {"IF(VACBAL >= 40, 1, 2) - (3 - 2) * -1", 200'000'000},
      {"ROUND(NET / 7, 0.05)", 21'430'000'000},
      {"25", 2'500'000'000},
      {"", 0},
  };
  for (const auto& l : lines) {
    const deduction_result result = eval_deduction(tables, who.get(), check, l.formula);
    EXPECT_EQ(result.millionths, l.millionths) << l.formula << " " << result.why;
    EXPECT_FALSE(result.vacation);
  }
  // The mark is set by reckoning VACATION, not by its mere presence. With 84.50 hours the second
  // formula takes its other branch and stays unmarked.
  EXPECT_TRUE(eval_deduction(tables, who.get(), check, "VACATION(HOURS/20)").vacation);
  EXPECT_FALSE(eval_deduction(tables, who.get(), check, "IF(HOURS<8, VACATION(1), 2)").vacation);
  // The last one is well formed but too large: ten million millions in millionths of a cent don't
  // fit in 64 bits.
  for (const char* wrong : {"5%%", "GROS*5%", "(GROSS", "GROSS 5", "MIN(1)", "=", "9999999999999"}) {
    const deduction_result result = eval_deduction(tables, who.get(), check, wrong);
    EXPECT_TRUE(result.why.starts_with("Error in deduction formula ")) << wrong;
    EXPECT_EQ(result.millionths, 0) << wrong;
  }
}

}
