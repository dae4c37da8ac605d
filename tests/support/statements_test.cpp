// Statements against another ledger: the same random years, written as its plain text.
#include "fstmt1/formulas.h"
#include "fstmt1/fstmt1.h"
#include "fstmt2/fstmt2.h"
#include "postings/postings.h"
#include "tables/cr.h"
#include "tables/nv.h"
#include "tables/schedule.h"
#include "tables/statement_form.h"
#include "tables/tj.h"
#include "tables/users.h"
#include "tables/vb.h"
#include "tests/fixtures/books.h"

#include <atomic>
#include <cmath>
#include <fstream>
#include <map>
#include <random>
#include <thread>

namespace {

std::uint16_t day(const char* mmddyyyy) { return date_text_to_day(mmddyyyy); }

// Turns 08312026 into 2026-08-31, the order of year, month and day that the journal for hledger is
// written in.
std::string iso(std::uint16_t d) {
  char date[12];
  const std::string text = date_day_to_mmddyyyy(d, date);
  return text.substr(4) + "-" + text.substr(0, 2) + "-" + text.substr(2, 2);
}

// Tests look accounts and centres up by number to get the addresses of their records. They file
// entries with post, build a form with make_form, run it with rows_of and compare the result of
// words with a text. What ask_statement asks for isn't held in this struct, so TearDown has to
// forget it.
struct statements : books {
  std::map<std::string, mlDMA> accounts, centres;

  void SetUp() override {
    books::SetUp();
    // The number serves as the name, too. That is why the expected texts below have rows such as
    // "4010 -10000".
    for (const char* number :
         {"1010", "1020", "1100", "1510", "2010", "2510", "3010", "4010", "4020", "5010", "6010", "6020"})
      accounts[number] = add_account(number, 0, number);
    for (const char* number : {".10", ".20", ".30"})
      centres[number] = add_account(number, gl::flags::centre, number);
    // The heading needs to exist before its parts can point to it, so the three accounts are
    // edited afterwards. 1510 isn't among them and stays outside of the sum for current assets.
    const mlDMA heading = accounts["1000"] = add_account("1000", gl::flags::not_postable, "Current assets");
    for (const char* part : {"1010", "1020", "1100"})
      edit(accounts[part], [&](record_buffer* r) { occ_put_value(r, gl::value::parent, 1, heading); });
    ASSERT_TRUE(add_standard_forms(db));
  }
  void TearDown() override {
    forget_statement();
    books::TearDown();
  }

  // Amounts are in cents, debits above 0 and credits below. The block gets a bare pointer to the
  // lines and no count, so a line with end_of_postings has to close them. The vector is taken by
  // value, which keeps that extra line out of the caller's own.
  static mlDMA post(std::uint16_t on, std::vector<posting_line> lines, int kind = tj::kind::entry) {
    lines.push_back({0, end_of_postings});
    const posting_block block{.kind = tj::flags::normal,
                              .day = on,
                              .source = static_cast<std::uint16_t>(kind),
                              .lines = lines.data()};
    return tj_create(db, dadfil(db, tj::table), &block);
  }

  static mlDMA form(const char* name) {
    return index_cursor(db, statement_form::table, statement_form::index::name).is(name).first();
  }
  // A form of lines "accounts|description|letters|formula" and columns "heading|letters|period|formula".
  static mlDMA make_form(const char* options, const std::vector<std::string>& lines,
                         const std::vector<std::string>& columns) {
    using text = statement_form::text;
    record_buffer* r = rcalc(db, dadfil(db, statement_form::table));
    occ_put_text2(r, text::name, 1,
                  ("F" + std::to_string(mlfirst(db, dadfil(db, statement_form::table)))).c_str());
    occ_put_text2(r, text::options, 1, options);
    // Row n fills occurrence n of the fields, one field for each part between the bars. A fifth
    // part holds the centres: "6*|Wages|2||*" has accounts, description and letters, an empty
    // formula, and * for centres.
    const auto put = [&](const std::vector<std::string>& rows, const std::vector<int>& fields) {
      for (int n = 1; n <= std::ssize(rows); ++n)
        for (int part = 1; part <= std::ssize(fields); ++part) {
          // There is room for 99 characters and the closing zero. The longest formula in these
          // tests, fifty ones joined by 49 plus signs, needs just that.
          char item[100];
          occ_put_text2(r, fields[part - 1], n,
                        text_get_token(rows[n - 1].c_str(), '|', part, item, sizeof item - 1));
        }
    };
    put(lines,
        {text::accounts, text::description, text::line_letters, text::line_formula, text::line_centres});
    put(columns,
        {text::heading, text::column_letters, text::period, text::column_formula, text::column_centres});
    return rcwrtd(db, r);
  }

  // The date and the centres reach fin_1 through ask_statement, so that call comes first. If fin_1
  // refuses, the result is empty, the same as for a statement without figures; tests that must
  // tell the two apart also look at shown_texts. Headings and other rows without figures are
  // dropped here.
  static std::vector<statement_row> rows_of(mlDMA form, std::uint16_t last, const char* of_centres = "") {
    ask_statement(form, last, of_centres);
    std::vector<statement_row> rows;
    if (!fin_1(db, record_ptr(rcred(db, form)).get())) return rows;
    for (statement_row row; get_famt(&row);)
      if (row.kind == statement_row::figures) rows.push_back(row);
    return rows;
  }
  // Amounts are doubles in whole units and are compared in cents. Rounding is needed since a
  // product such as 0.29 * 100 comes out slightly below 29. The text has one line for each row,
  // the caption followed by its columns.
  static std::string words(const std::vector<statement_row>& rows) {
    std::string all;
    for (const statement_row& row : rows) {
      all += row.caption;
      for (const double a : row.amounts) all += " " + std::to_string(std::llround(a * 100));
      all += "\n";
    }
    return all;
  }
};

// By account, in cents.
using ledger = std::map<std::string, std::int64_t>;
// The arguments pass through a shell, so a caller has to quote characters such as > in them. -N
// leaves out the total line, which would otherwise count as an account.
ledger ask_hledger(const std::string& file, const std::string& arguments) {
  ledger found;
  FILE* out = popen(("hledger -f " + file + " bal --flat -N -O csv " + arguments).c_str(), "r");
  char line[300];
  while (std::fgets(line, sizeof line, out)) {
    std::string account = line, sum = account.substr(account.find(',') + 1);
    account = account.substr(1, account.find('"', 1) - 1);
    // Keeping just digits and the minus sign makes cents of an amount with two decimals: -1,234.50
    // becomes -123450. A plain 0 stays 0. The comma found above is the first one in the line, so
    // commas within the amount do no harm.
    std::erase_if(sum, [](char c) { return c != '-' && (c < '0' || c > '9'); });
    // The heading line names its first column "account" and is skipped. A line that doesn't begin
    // with a quotation mark counts as 0.
    if (account != "account") found[account] = std::atoll(sum.c_str()) * (line[0] == '"');
  }
  pclose(out);
  return found;
}

// An empty account stands for a sum row, which takes accounts by their first digit. 1000 takes
// what sorts below 1500, here 1010, 1020 and 1100. Another number takes its own sub-accounts; the
// colon in the comparison keeps it from matching a longer number.
std::int64_t total(const ledger& l, const std::string& account, const std::string& digits) {
  std::int64_t sum = 0;
  for (const auto& [name, cents] : l)
    if (account.empty()     ? digits.find(name[0]) != digits.npos
        : account == "1000" ? name < "1500"
                            : name.starts_with(account + ":"))
      sum += cents;
  return sum;
}

}

TEST_F(statements, equal_those_of_another_ledger_line_by_line_and_balance_on_every_day) {
  // The fixed seed makes a failure repeatable: a run with the same library gets the same entries
  // again.
  std::mt19937 random(20260101);
  const auto any = [&](int least, int most) { return std::uniform_int_distribution(least, most)(random); };
  const std::uint16_t first = day("11152024");
  // The heading account can't be posted to, so it must not be drawn below.
  accounts.erase("1000");
  std::vector<std::pair<std::string, mlDMA>> numbers(accounts.begin(), accounts.end()),
      of(centres.begin(), centres.end());
  const std::string file = temporary_folder() + "year" + std::to_string(getpid()) + ".journal";
  std::ofstream text(file);
  for (int n = 0; n < 1500; ++n) {
    // The 760 days reach from November 2024 to the middle of December 2026. They cover the whole
    // of 2025 and go beyond the date of the statements, which therefore have to leave later
    // entries out.
    const auto on = static_cast<std::uint16_t>(first + any(0, 760));
    std::vector<posting_line> lines;
    std::string written = iso(on) + " entry\n";
    std::int64_t rest = 0;
    for (int left = any(2, 6); left > 0; --left) {
      const auto& [number, account] = numbers[any(0, static_cast<int>(numbers.size()) - 1)];
      // The last line takes the opposite of what the others add up to, so that each entry
      // balances.
      const std::int64_t cents = left > 1 ? any(-500000, 500000) : -rest;
      // Numbers are compared as text, so this holds for the accounts that begin with 4, 5 or 6. -1
      // stands for no centre, and 0 to 2 choose one of the three.
      const int centre = number >= "4" ? any(-1, 2) : -1;
      rest += cents;
      lines.push_back({cents, account, {centre < 0 ? 0 : of[centre].second}});
      char sum[40];
      // The sign is written on its own, since -50 / 100 is 0 in whole numbers and would lose it:
      // -50 cents have to become -0.50.
      std::snprintf(sum, sizeof sum, "%s%lld.%02lld", cents < 0 ? "-" : "", std::llabs(cents) / 100,
                    std::llabs(cents) % 100);
      // A centre becomes a sub-account, as in 4010:10, with the point of .10 cut off. Lines
      // without one go to "none", so that total can look for the number and a colon in either
      // case. hledger needs the two spaces between account and amount.
      written += "  " + number + ":" + (centre < 0 ? "none" : of[centre].first.substr(1)) + "  " + sum + "\n";
    }
    const mlDMA at = post(on, lines);
    ASSERT_TRUE(at);
    // Every tenth entry is voided in the books and never written to the journal, so a statement
    // that still counted one would differ.
    if (n % 10)
      text << written << "\n";
    else
      ASSERT_TRUE(tj_void(db, record_ptr(rcredl(db, at)).get()));
  }
  // hledger reads the file by its name, so what is still in the buffer has to be written before it
  // is asked.
  text.close();

  const std::uint16_t last = day("08312026");
  // For hledger the day after -e is the first one left out: 2026-09-01 includes August 31, the
  // date of the statements.
  const std::string year = "-b 2026-01-01 -e 2026-09-01", month = "-b 2026-08-01 -e 2026-09-01";
  const ledger balance = ask_hledger(file, "-e 2026-09-01"), earlier = ask_hledger(file, "-e 2025-09-01"),
               this_year = ask_hledger(file, year), this_month = ask_hledger(file, month),
               before = ask_hledger(file, "-e 2026-01-01"), debits = ask_hledger(file, year + " 'amt:>0'"),
               credits = ask_hledger(file, year + " 'amt:<0'");
  // Up to 27 names are possible: 7 accounts without centres, and 5 with three centres or none.
  // Fewer than 21 would mean that hledger had failed or had read little, and comparing with that
  // would prove nothing.
  ASSERT_GT(balance.size(), 20u);
  // The columns of a case are in the order of the form's own. The last one of signs that differs,
  // -1 for credits, is there because hledger gives credits below 0 and the trial balance shows
  // them above. Lines that a form has besides those in the map must be text lines, or at() throws.
  const struct {
    const char* form;
    std::vector<const ledger*> columns;
    std::vector<int> signs;
    std::map<int, std::string> lines;  // the first digits of their accounts
  } cases[] = {{"BALANCE SHEET",
                {&balance, &earlier},
                {1, 1},
                {{1, "1"}, {2, "2"}, {4, "3"}, {5, "456"}, {6, "3456"}, {7, "23456"}}},
               {"INCOME STATEMENT",
                {&this_month, &this_year},
                {1, 1},
                {{2, "4"}, {3, "5"}, {4, "45"}, {5, "6"}, {6, "456"}}},
               {"TRIAL BALANCE", {&before, &debits, &credits, &balance}, {1, 1, -1, 1}, {{1, "123456"}}}};
  for (const auto& c : cases) {
    const std::vector<statement_row> rows = rows_of(form(c.form), last);
    EXPECT_GE(rows.size(), c.lines.size()) << c.form;
    for (const statement_row& row : rows) {
      if (row.flags & row_flag::text_line) continue;
      // On a sum row this text is empty, and total then goes by the first digits that the case
      // gives for the form line.
      const std::string account = text_in(record_ptr(rcred(db, row.record)).get(), gl::text::number);
      for (std::size_t n = 0; n < c.columns.size(); ++n)
        EXPECT_EQ(std::llround(row.amounts[n] * 100),
                  c.signs[n] * total(*c.columns[n], account, c.lines.at(row.form_line)))
            << c.form << ", " << row.caption << ", column " << n + 1;
    }
  }

  // The days begin before the first possible entry and end after the last one, so empty books are
  // tried as well as full ones.
  for (int n = 0; n < 25; ++n) {
    const auto on = static_cast<std::uint16_t>(first + any(-5, 800));
    const std::vector<statement_row> sheet = rows_of(form("BALANCE SHEET"), on),
                                     trial = rows_of(form("TRIAL BALANCE"), on);
    std::int64_t assets = 0, others = 0;
    for (const statement_row& row : sheet) {
      // Later rows of the same form line overwrite earlier ones, so what is left is the last, the
      // sum. Credits are below 0 in this form, so assets and the rest add up to 0.
      if (row.form_line == 1) assets = std::llround(row.amounts[0] * 100);
      if (row.form_line == 7) others = std::llround(row.amounts[0] * 100);
    }
    EXPECT_EQ(assets + others, 0) << iso(on);
    EXPECT_EQ(trial.empty() ? 0 : std::llround(trial.back().amounts[3] * 100), 0) << iso(on);
  }
  std::remove(file.c_str());
}

TEST(formulas_of_statements, keep_their_order_and_tell_where_they_are_wrong) {
  // Each cell has a value that tells its place: A1 is 11, B1 is 21, and register Z5 is 5000.
  const auto cell = [](const cell_name& c) {
    return c.kind == cell_name::in_register ? c.row * 1000 : c.column * 10 + c.row;
  };
  // The second function stands in for the sum of a range and adds just its two ends. So
  // @SUM(A1..A5) is 11 + 15 = 26, which shows that both ends arrive, and Z1..Z3*2 is (1000 + 3000)
  // * 2 = 8000.
  const formula::sources cells{
      [&](const cell_name& c) -> double { return cell(c); },
      [&](const cell_name& a, const cell_name& b) -> double { return cell(a) + cell(b); }};
  // MIN is the least that the result may be and MAX the most: B9 is 29, and MAX 20 makes it 20.
  // Dividing by 0 gives 0, also where the divisor is just a rounding remainder, as in 0.1+0.2-0.3.
  // A true small difference must survive: 0.0001-0.00009 times 100000 is 1.
  const struct {
    const char* text;
    double value;
  } good[] = {{"A1-B1*2", 11 - 42},
              {"(A1-B1)*2", -20},
              {"-A1+B1", 10},
              {"+A1", 11},
              {"A1/0", 0},
              {"A1 MIN 0", 11},
              {"-A1 MIN 0", 0},
              {"B9 MAX 20", 20},
              {"@SUM(A1..A5)", 26},
              {"Z1..Z3*2", 8000},
              {"@ABS(A1-B1)", 10},
              {"A1 ! less nothing", 11},
              {"@FORMFEED(1)", 0},
              {"", 0},
              {"@NEG(A1)/(2*(1+1))", -2.75},
              {"1.5*A2", 18},
              {"10/(0.1+0.2-0.3)", 0},
              {"10/(1000000.11-1000000.01-0.1)", 0},
              {"(0.0001-0.00009)*100000", 1}};
  // One formula is read into again and again, so nothing of the previous text may stay in it.
  formula f;
  for (const auto& g : good) {
    EXPECT_FALSE(read_formula(g.text, 5, f)) << g.text;
    EXPECT_NEAR(f.value(cells), g.value, 1e-9) << g.text;
  }
  // Columns count characters from 1 and may point just behind the text: "A1+" is wrong at 4, where
  // its operand should be. F1 is refused because the 5 given to read_formula allows A to E, while
  // Z names registers.
  const struct {
    const char* text;
    int column;
  } bad[] = {{"A1+", 4}, {"A1 B1", 4},  {"(A1", 4},     {"A1)", 3},   {"@FOO(A1)", 1}, {"F1", 1},
             {"A", 2},   {"Z1001", 2},  {"Z$", 2},      {"A1..", 5},  {"a1", 1},       {"1.2.3", 1},
             {"%", 1},   {"A1..Z3", 5}, {"@ABS A1", 6}, {"A1**2", 4}, {"@TAB(", 6}};
  for (const auto& b : bad) EXPECT_EQ(read_formula(b.text, 5, f).column, b.column) << b.text;
  // Deep nesting that is never closed has to end in an error, too.
  EXPECT_TRUE(read_formula(std::string(500, '('), 5, f));
}

TEST_F(statements, show_what_their_form_asks_for) {
  const std::uint16_t on = day("03152026");
  // Revenue is 100.00 in centre .10 and 200.00 in .20, and wages are 50.00 and 70.00. The expected
  // figures below are made of these: debits are 300.00 + 50.00 + 70.00 = 420.00, and so are
  // credits.
  post(on, {{30000, accounts["1010"]},
            {-10000, accounts["4010"], {centres[".10"]}},
            {-20000, accounts["4020"], {centres[".20"]}}});
  post(on, {{5000, accounts["6010"], {centres[".10"]}},
            {7000, accounts["6010"], {centres[".20"]}},
            {-12000, accounts["1020"]}});
  edit(accounts["6010"], [](record_buffer* r) { occ_put_text2(r, gl::text::name, 1, "Wages and salaries"); });
  // The letters of a line decide what it shows. With 2 there are rows for the accounts and a sum,
  // with 4 just the sum, and with 5 nothing, though other formulas can use its value: $1/2 gives
  // -150.00. The share is -100.00 / -300.00 * 100, so 33.33 appears as 3333.
  const struct {
    const char* options;
    std::vector<std::string> lines, columns;
    const char* expected;
  } cases[] = {
      {"I", {"4*|Revenue|2,J"}, {"Name|1", "Sum|U"}, "4010 -10000\n4020 -20000\nTotal revenue -30000\n"},
      {"I", {"4*<4020>|Revenue|2,J"}, {"Name|1", "Sum|U"}, "4010 -10000\n"},  // a single one needs no sum
      {"I,L",  // but the account that it is a part of has one, and so has the line
       {"1*<1020>|Assets|2"},
       {"Name|1", "Sum|U"},
       "1010 30000\nTotal current assets 30000\nTotal assets 30000\n"},
      {"I,L",  // two lines have accounts that are a part of the same one: each keeps its own
       {"1010*|Drawer|4", "10*|Cash|4", "1020|Bank|2", "|All|1|$1+$3"},
       {"Name|1", "Sum|U"},
       "Drawer 30000\nCash 18000\nBank -12000\nAll 18000\n"},
      {"I,L",  // unless a further line is there for their sum
       {"1010|Drawer|2", "1020|Bank|2", "1000|Cash|2"},
       {"Name|1", "Sum|U"},
       "1010 30000\n1020 -12000\nCash 18000\n"},
      {"I,L",
       {"101*|Drawers|2", "1020|Bank|2", "1000|Cash|2"},
       {"Name|1", "Sum|U"},
       "1010 30000\nDrawers 30000\n1020 -12000\nCash 18000\n"},
      {"I", {"4*|Revenue|4"}, {"Name|1", "Sum|U"}, "Revenue -30000\n"},
      {"I", {"4010 TO 4019,4015,4*|Revenue|4"}, {"Name|1", "Sum|U"}, "Revenue -30000\n"},  // each once
      {"I", {"4*|Revenue|5", "|Half|1|$1/2"}, {"Name|1", "Sum|U"}, "Half -15000\n"},
      {"I",
       {"4010 TO 4020|All", "8000 TO 8999|None", "|After|1|$1"},
       {"Name|1", "Sum|U"},
       "4010 -10000\n4020 -20000\nTotal all -30000\nAfter -30000\n"},
      {"I", {"6*|Wages|2||*"}, {"Name|1", "Sum|U"}, ".10 5000\n.20 7000\nTotal wages and salaries 12000\n"},
      {"I",
       {"4*|Revenue|2||*"},
       {"Name|1", "Sum|U"},
       ".10 -10000\nTotal 4010 -10000\n.20 -20000\nTotal 4020 -20000\nTotal revenue -30000\n"},
      {"I",
       {"1010,4*|All|2||*", "4010,1010|Some|2||.10"},
       {"Name|1", "Sum|U"},
       "No profit center 30000\nTotal 1010 30000\n.10 -10000\nTotal 4010 -10000\n.20 -20000\nTotal 4020 "
       "-20000\n.10 -10000\nTotal 4010 -10000\n"},
      {"", {"6010|Wages|2||.99"}, {"Name|1", "Sum|U"}, "Wages 0\n"},  // a center that nobody has
      {"I", {"4*,6*|By center|4,W||*"}, {"Name|1", "Sum|U"}, ".10 -5000\n.20 -13000\nBy center -18000\n"},
      {"",  // also of a single account, and without rows for each account
       {"6010|Wages|4,W||.10,.20", "6*<6020>|Same|4,W||.10,.20", "6*|All|4,W||.10"},
       {"Name|1", "Sum|U"},
       ".10 5000\n.20 7000\nWages 12000\n.10 5000\n.20 7000\nSame 12000\n.10 5000\nAll 5000\n"},
      {"I",
       {"4*|Revenue|4"},
       {"Name|1", "Store|U||| .10", "All|U", "Share|||B$/C$*100"},
       "Revenue -10000 -30000 3333\n"},
      {"I", {"*|All|4"}, {"Name|1", "Debits|U,Y", "Credits|U,Z"}, "All 42000 -42000\n"},
      {"I,&",
       {"Wages and salaries|Wages", "Wages and A TO Wages and Z|All|4"},  // of names the first letters count
       {"Name|1", "Sum|U"},
       "Wages 12000\nAll 12000\n"},
      {"", {"3010|Stock"}, {"Name|1", "Sum|U"}, "Stock 0\n"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(words(rows_of(make_form(c.options, c.lines, c.columns), day("12312026"))), c.expected)
        << c.lines[0];
  // The message comes from the case that lists 4015 by itself. The account shown in its place,
  // 4020, is also matched by 4* in that line and still counts once.
  EXPECT_EQ(shown_texts(), "No account has 4015. Line 1 of the form shows 4020 instead.");
  EXPECT_EQ(words(rows_of(make_form("I", {"6*|Wages|2"}, {"Name|1", "Sum|U"}), day("12312026"), "20")),
            "Wages and salaries 7000\n");

  // Where accounts go by their names, centers have their codes all the same.
  edit(centres[".10"], [](record_buffer* r) { occ_put_text2(r, gl::text::name, 1, "Store"); });
  // The first line is limited to .10, so its 50.00 stay the same in the Sum column. The second
  // line has no such limit and shows 120.00 there. The columns name the same centre once by its
  // code and once by its name.
  EXPECT_EQ(words(rows_of(make_form("I,&", {"Wages and salaries|Wages|2||.10", "Wages and salaries|All"},
                                    {"Name|1", "Store|U|||.10", "By name|U|||Store", "Sum|U"}),
                          day("12312026"))),
            "Store 5000 5000 5000\nWages 5000 5000 5000\nAll 5000 5000 12000\n");

  // A center that nobody has isn't an empty statement, nor the whole company's.
  EXPECT_TRUE(rows_of(make_form("", {"6*|Wages|2"}, {"Name|1", "Sum|U"}), day("12312026"), "99").empty());
  EXPECT_NE(shown_texts().find("No Profit Centers Selected."), std::string::npos);

  // The entry of March 15 belongs to the first quarter and to month 3. The second date is one day
  // earlier, which shows that a period counts up to the statement's day and not to its own end.
  const mlDMA quarters =
      make_form("", {"6*|Wages|4"}, {"Name|1", "1st|U|Q1", "2nd|U|Q2", "March|U|M3", "December|U|M12"});
  EXPECT_EQ(words(rows_of(quarters, day("12312026"))), "Wages 12000 0 12000 0\n");
  EXPECT_EQ(words(rows_of(quarters, day("03142026"))), "Wages 0 0 0 0\n");

  // Each of the centers has it, and all of them together have it once.
  post(day("02012025"),
       {{900, accounts["6010"], {centres[".10"], centres[".20"]}}, {-900, accounts["1020"]}});
  // The statement ends with 2025, so the wages of 2026 don't mix with the 9.00. Centre .10 was
  // renamed above and appears as Store.
  EXPECT_EQ(words(rows_of(make_form("I", {"6*|Wages|2||*"}, {"Name|1", "Sum|U"}), day("12312025"))),
            "Store 900\n.20 900\nTotal wages and salaries 900\n");
}

TEST_F(statements, count_invoices_on_the_cash_basis_as_far_as_they_were_paid) {
  // Files a document and its journal entry and links them both ways: the document has to exist
  // before the entry can name it, and the other way round. postings holds line numbers of the
  // entry, counted from 1, so account_posting "1" means its first line.
  const auto file = [&](const char* table, int kind, const char* on, const std::vector<posting_line>& lines,
                        const std::map<int, const char*>& postings) {
    const mlDMA document = add(table, {"1"}), journal = post(day(on), lines, kind);
    edit(journal, [&](record_buffer* r) { occ_put_value(r, tj::value::document, 1, document); });
    edit(document, [&](record_buffer* r) {
      occ_put_value(r, nv::value::journal, 1, journal);
      for (const auto& [field, line] : postings) occ_put_text2(r, field, 1, line);
    });
    return document;
  };
  const mlDMA invoice =
      file(nv::table, tj::kind::sales_invoice, "01102026",
           {{107000, accounts["1100"]}, {-100000, accounts["4010"]}, {-7000, accounts["2010"]}},
           {{nv::text::account_posting, "1"}});
  const mlDMA receipt =  // with two lines for this invoice
      file(cr::table, tj::kind::receipt, "02202026",
           {{26750, accounts["1010"]}, {-20000, accounts["1100"]}, {-6750, accounts["1100"]}}, {});
  edit(invoice, [&](record_buffer* r) { occ_put_value(r, nv::value::receipts, 1, receipt); });
  edit(receipt, [&](record_buffer* r) {
    for (int line = 1; line <= 2; ++line) {
      occ_put_value(r, cr::value::paid, line, invoice);
      occ_put_text2(r, cr::text::line_posting, line, line == 1 ? "2" : "3");
    }
  });
  const mlDMA form = make_form("I,%", {"*|All"}, {"Name|1", "Month|U|M", "Year|U|Y", "Balance|V|Y"});
  EXPECT_EQ(words(rows_of(form, day("01312026"))), "");
  // The receipt of 267.50 is a quarter of 1,070.00, so a quarter of the other lines counts: 250.00
  // of 1,000.00 and 17.50 of 70.00. Nothing was paid in January, which leaves that statement
  // without rows.
  EXPECT_EQ(words(rows_of(form, day("02282026"))),
            "1010 26750 26750 26750\n2010 -1750 -1750 -1750\n4010 -25000 -25000 -25000\n");
  EXPECT_EQ(words(rows_of(form, day("03312026"))),
            "1010 0 26750 26750\n2010 0 -1750 -1750\n4010 0 -25000 -25000\n");

  const mlDMA month = make_form("I,%", {"*|All"}, {"Name|1", "Month|U|M"});
  file(vb::table, tj::kind::purchase_invoice, "04052026",  // paid from the bank at once
       {{8000, accounts["6010"]}, {-8000, accounts["1020"]}}, {{vb::text::account_posting, "2"}});
  EXPECT_EQ(words(rows_of(month, day("04302026"))), "1020 -8000\n6010 8000\n");
  file(nv::table, tj::kind::sales_invoice, "05052026",  // half is owed, half was paid by card
       {{-10000, accounts["4010"]},
        {5000, accounts["1100"]},
        {5000, accounts["1010"]},
        {5000, accounts["1510"]},
        {-5000, accounts["1010"]}},
       {{nv::text::account_posting, "2"}, {nv::text::cash_posting, "3"}});
  // Half of the 100.00 is paid. Its 50.00 go into 1010 and on to 1510 in the same entry, so 1010
  // comes to 0 and has no row.
  EXPECT_EQ(words(rows_of(month, day("05312026"))), "1510 5000\n4010 -5000\n");
  // The next sale has its account posting on 1020. With this flag that line is money received and
  // not a debt, so the sale counts in full.
  edit(accounts["1020"], [](record_buffer* r) { put_fixed_int(r, gl::fixed::flags, gl::flags::cash); });
  file(nv::table, tj::kind::sales_invoice, "06052026",  // an older cash sale
       {{-4000, accounts["4010"]}, {4000, accounts["1020"]}}, {{nv::text::account_posting, "2"}});
  EXPECT_EQ(words(rows_of(month, day("06302026"))), "1020 4000\n4010 -4000\n");

  // The till has taken 30.00 with the sale, and the rest in the next month, part of that by card.
  const mlDMA deposit = file(nv::table, tj::kind::sales_invoice, "07052026",
                             {{-10000, accounts["4010"]},
                              {10000, accounts["1010"]},
                              {2000, accounts["1510"]},
                              {-2000, accounts["1010"]}},
                             {{nv::text::cash_posting, "2"}});
  // The amounts are cents written as text, so 20.00 by card and 50.00 in cash follow on August 5.
  // That leaves 30.00 of the 100.00 for July.
  edit(deposit, [&](record_buffer* r) {
    const auto later = std::to_string(day("08052026"));
    for (const auto& [line, paid, by_card] : {std::tuple(1, "2000", "Y"), std::tuple(2, "5000", "N")}) {
      occ_put_text2(r, nv::text::later_paid, line, paid);
      occ_put_text2(r, nv::text::later_day, line, later.c_str());
      occ_put_text2(r, nv::text::later_by_card, line, by_card);
    }
  });
  // With -1 the 70.00 leave the money accounts for 1100, and with 1 they come back. July has -1,
  // since the sale itself booked the whole 100.00 as money, and August has 1.
  const auto move_money = [&](mlDMA paid, const char* on, int sign) {
    edit(post(day(on),
              {{sign * 2000, accounts["1510"]},
               {sign * 5000, accounts["1010"]},
               {sign * -7000, accounts["1100"]}},
              tj::kind::sales_invoice),
         [&](record_buffer* r) {
           occ_put_value(r, tj::value::document, 1, paid);
           occ_put_value(r, tj::value::name, 1, accounts["1100"]);
           // The flag is added to those that the entry already has, so that none gets lost.
           put_fixed_int(r, tj::fixed::flags, fixed_int(r, tj::fixed::flags) | tj::flags::second);
         });
  };
  move_money(deposit, "07052026", -1);
  move_money(deposit, "08052026", 1);
  EXPECT_EQ(words(rows_of(month, day("07312026"))), "1010 3000\n4010 -3000\n");
  EXPECT_EQ(words(rows_of(month, day("08312026"))), "1010 5000\n1510 2000\n4010 -7000\n");

  // Two departments have sold it. 20.00 were paid in cash and 10.00 by card; a third of the rest comes later.
  const mlDMA ten = centres[".10"], twenty = centres[".20"],
              shared = file(nv::table, tj::kind::sales_invoice, "11052025",
                            {{-4000, accounts["4010"], {ten}},
                             {-8000, accounts["4020"], {twenty}},
                             {9000, accounts["1100"]},
                             {3000, accounts["1010"]},
                             {1000, accounts["1510"]},
                             {-1000, accounts["1010"]},
                             {667, accounts["1010"], {ten}},
                             {333, accounts["1510"], {ten}},
                             {3000, accounts["1100"], {ten}},
                             {1333, accounts["1010"], {twenty}},
                             {667, accounts["1510"], {twenty}},
                             {6000, accounts["1100"], {twenty}},
                             {-2000, accounts["1010"]},
                             {-1000, accounts["1510"]},
                             {-9000, accounts["1100"]}},
                            {{nv::text::account_posting, "3"}, {nv::text::cash_posting, "4"}});
  // 30.00 of 120.00 are paid, a quarter: 10.00 of the 40.00 and 20.00 of the 80.00. The entry has
  // the payment once undivided and once by centre, and its last three lines take the undivided
  // part out again, so nothing counts twice.
  const std::string paid_at_once = "1010 2000\n1510 1000\n4010 -1000\n4020 -2000\n",
                    of_ten = "1010 667\n1510 333\n4010 -1000\n";
  EXPECT_EQ(words(rows_of(month, day("11302025"))), paid_at_once);
  EXPECT_EQ(words(rows_of(month, day("11302025"), "10")), of_ten);
  // The receipt is laid out in the same way. Its 30.00 are a third of the 90.00 that are still
  // owed, and a quarter of the whole sale again.
  const mlDMA third = file(cr::table, tj::kind::receipt, "12052025",
                           {{3000, accounts["1010"]},
                            {-3000, accounts["1100"]},
                            {1000, accounts["1010"], {ten}},
                            {-1000, accounts["1100"], {ten}},
                            {2000, accounts["1010"], {twenty}},
                            {-2000, accounts["1100"], {twenty}},
                            {-3000, accounts["1010"]},
                            {3000, accounts["1100"]}},
                           {});
  edit(shared, [&](record_buffer* r) { occ_put_value(r, nv::value::receipts, 1, third); });
  edit(third, [&](record_buffer* r) {
    occ_put_value(r, cr::value::paid, 1, shared);
    occ_put_text2(r, cr::text::line_posting, 1, "2");
  });
  EXPECT_EQ(words(rows_of(month, day("12312025"))), "1010 3000\n4010 -1000\n4020 -2000\n");
  EXPECT_EQ(words(rows_of(month, day("12312025"), "10")), "1010 1000\n4010 -1000\n");

  // A memo has credited what the second one sold: the receipt tells that it pays for the first.
  const mlDMA credited = file(nv::table, tj::kind::sales_invoice, "10052025",
                              {{-4000, accounts["4010"], {ten}},
                               {-8000, accounts["4020"], {twenty}},
                               {12000, accounts["1100"]},
                               {4000, accounts["1100"], {ten}},
                               {8000, accounts["1100"], {twenty}},
                               {-12000, accounts["1100"]}},
                              {{nv::text::account_posting, "3"}}),
              rest = file(cr::table, tj::kind::receipt, "10062025",
                          {{4000, accounts["1010"], {ten}}, {-4000, accounts["1100"], {ten}}}, {});
  edit(credited, [&](record_buffer* r) { occ_put_value(r, nv::value::receipts, 1, rest); });
  // share_centre says that the payment is for .10. Spread over the sale in proportion, 40.00 of
  // 120.00 would give 13.33 to 4010 and 26.67 to 4020; here 4010 gets the whole 40.00, for the
  // company as well as for the centre alone.
  edit(rest, [&](record_buffer* r) {
    occ_put_value(r, cr::value::paid, 1, credited);
    occ_put_value(r, cr::value::share_centre, 1, ten);
    for (const auto& [field, text] : {std::pair(cr::text::line_posting, "2"),
                                      {cr::text::applied, "4000"},
                                      {cr::text::share, "4000"},
                                      {cr::text::share_line, "1"}})
      occ_put_text2(r, field, 1, text);
  });
  for (const char* centre : {"", "10"})
    EXPECT_EQ(words(rows_of(month, day("10312025"), centre)), "1010 4000\n4010 -4000\n");

  // All goods of a paid sale came back in the next month.
  const mlDMA returned = file(nv::table, tj::kind::sales_invoice, "09052026", {{0, accounts["4010"]}}, {});
  // The sale is at 0 and has no revenue to spread the money over, so the 70.00 stay on 1100 until
  // October takes them back.
  move_money(returned, "09052026", 1);
  move_money(returned, "10052026", -1);
  EXPECT_EQ(words(rows_of(month, day("09302026"))), "1010 5000\n1100 -7000\n1510 2000\n");
  EXPECT_EQ(words(rows_of(month, day("10312026"))), "1010 -5000\n1100 7000\n1510 -2000\n");

  // 100.00 for two things, paid in three parts: the months add up to the year.
  const mlDMA sale = file(nv::table, tj::kind::sales_invoice, "01052027",
                          {{10000, accounts["1100"]}, {-5000, accounts["4010"]}, {-5000, accounts["4020"]}},
                          {{nv::text::account_posting, "1"}});
  const std::pair<const char*, amount> parts[] = {{"01152027", 3333}, {"02152027", 3333}, {"03152027", 3334}};
  for (const auto& [on, paid] : parts) {
    const mlDMA part =
        file(cr::table, tj::kind::receipt, on, {{paid, accounts["1010"]}, {-paid, accounts["1100"]}}, {});
    edit(sale, [&](record_buffer* r) {
      // The receipt goes behind those already there. A fixed occurrence 1 would replace the link
      // to the month before.
      occ_put_value(r, nv::value::receipts, occ_count_values(r, nv::value::receipts) + 1, part);
    });
    edit(part, [&](record_buffer* r) {
      occ_put_value(r, cr::value::paid, 1, sale);
      occ_put_text2(r, cr::text::line_posting, 1, "2");
    });
  }
  const mlDMA sales = make_form("I,%", {"4010|Sales"}, {"Name|1", "Month|U|M", "Year|U|Y"});
  // Half of 33.33 is 16.665. A month is the rounded year to date less the one before: 16.67, then
  // 33.33 - 16.67 = 16.66, then 50.00 - 33.33 = 16.67. Rounded one by one, the three would add up
  // to 50.01.
  EXPECT_EQ(words(rows_of(sales, day("01312027"))), "Sales -1667 -1667\n");
  EXPECT_EQ(words(rows_of(sales, day("02282027"))), "Sales -1666 -3333\n");
  EXPECT_EQ(words(rows_of(sales, day("03312027"))), "Sales -1667 -5000\n");
}

TEST_F(statements, take_of_a_budget_what_lies_in_their_days) {
  const mlDMA plan = add(schedule::table, {"PLAN", "04012026", "04302026", "100", "1000"});
  // The account has to point to the plan and repeat its days. The plan's figure is the last one
  // less the one before it, 1000 - 100, and by April 10 ten of its thirty days are over.
  edit(accounts["6010"], [&](record_buffer* r) {
    occ_put_text2(r, gl::text::schedule_from, 1, "04012026");
    occ_put_text2(r, gl::text::schedule_to, 1, "04302026");
    occ_put_value(r, gl::value::schedule, 1, plan);
  });
  const mlDMA form = make_form("I", {"6*|Expenses|2"}, {"Name|1", "Month|5|M", "Year|5|Y"});
  EXPECT_EQ(words(rows_of(form, day("04102026"))), "6010 30000 30000\n");  // a third of 900.00
  EXPECT_EQ(words(rows_of(form, day("05312026"))), "6010 0 90000\n");

  // 100.00 for a whole year: the months add up to that.
  const mlDMA yearly = add(schedule::table, {"PLAN", "01012025", "12312025", "0", "100"});
  edit(accounts["6020"], [&](record_buffer* r) {
    occ_put_text2(r, gl::text::schedule_from, 1, "01012025");
    occ_put_text2(r, gl::text::schedule_to, 1, "12312025");
    occ_put_value(r, gl::value::schedule, 1, yearly);
  });
  amount months = 0;
  // Each statement ends on the day before the next month begins. At 100.00 for 365 days, 31 days
  // are 8.49, 30 days 8.22 and 28 days 7.67; rounded alone, these would add up to 99.98. at()
  // makes a missing row an exception instead of a bad read.
  for (std::uint16_t first = day("01012025"); first < day("01012026"); first = months_later(first, 1))
    months += std::llround(rows_of(form, months_later(first, 1) - 1).at(0).amounts.at(0) * 100);
  EXPECT_EQ(months, 100'00);

  // What is planned for a balance goes on from the one that it begins with.
  post(day("03012026"), {{5000, accounts["6010"]}, {-5000, accounts["1020"]}});
  const mlDMA balance = make_form("I", {"6*|Expenses|2"}, {"Name|1", "Balance|5,V|Y", "Of a month|5,V|M"});
  // The columns give a balance, so the form names the plan to go on with. By April 30 the 50.00
  // posted in March and the planned 900.00 make 950.00, and by April 10 it is 50.00 + 300.00.
  // Month and year agree, since a balance has no beginning within the period.
  edit(balance, [](record_buffer* r) { occ_put_text2(r, statement_form::text::schedule, 1, "PLAN"); });
  EXPECT_EQ(words(rows_of(balance, day("04302026"))), "6010 95000 95000\n");
  EXPECT_EQ(words(rows_of(balance, day("04102026"))), "6010 35000 35000\n");

  // That of the next year begins with what there was by then, not with what had been planned.
  const mlDMA next = add(schedule::table, {"PLAN",
                                           "01012027\xFF"
                                           "02012027",
                                           "01312027\xFF"
                                           "02282027",
                                           "0\xFF"
                                           "0",
                                           "10\xFF"
                                           "20"});
  // The new plan is the account's second occurrence and leaves the one of 2026 in place. Expected
  // are 50.00 + 10.00 + 20.00 = 80.00, without the 900.00 planned for April 2026. \xFF separates
  // the two months within a text, and the literals are split after it because a digit that follows
  // would be read as part of the escape.
  edit(accounts["6010"], [&](record_buffer* r) {
    occ_put_text2(r, gl::text::schedule_from, 2, "01012027");
    occ_put_text2(r, gl::text::schedule_to, 2, "12312027");
    occ_put_value(r, gl::value::schedule, 2, next);
  });
  EXPECT_EQ(words(rows_of(balance, day("02282027"))), "6010 8000 8000\n");
}

// 300.00 of revenue on 4 and 2.5 acres. Register 5 has it as a figure above 0.
TEST_F(statements, work_out_single_cells_with_units_and_the_parameters_of_the_print_screen) {
  constexpr int print_level = 6, parameters = 40;
  post(day("03152026"), {{30000, accounts["1010"]},
                         {-10000, accounts["4010"], {centres[".10"]}},
                         {-20000, accounts["4020"], {centres[".20"]}}});
  for (const auto& [centre, acres] : {std::pair{".10", "4"}, {".20", "2.5"}})
    edit(centres[centre], [&](record_buffer* r) { occ_put_text2(r, gl::text::unit_value, 1, acres); });
  const mlDMA form =
      make_form("I", {"4*|Revenue|4", "|By acre|1", "|Goal|1", "|Left out|1,LEVEL 2 5"}, {"Name|1", "Sum|U"});
  // These are cell, condition and formula. Z5 takes -B1 before the fourth entry turns the sign of
  // B1; afterwards it would be below 0. Then B2 is 300 / 6.5 acres = 46.15 and B3 is 300 * 1.1 =
  // 330. The last condition doesn't hold for 330, or the division by 0 would leave 0.
  const char* const cells[][3] = {{"Z5", "", "-B1"},
                                  {"B2", "", "Z5/@UNITS(1)"},
                                  {"B3", "", "Z5*@MULT(1)"},
                                  {"B1", "5", "0-B1"},   // only below 0
                                  {"B3", "5", "B3/0"}};  // it isn't
  edit(form, [&](record_buffer* r) {
    using text = statement_form::text;
    int n = 0;
    for (const auto& [cell, condition, formula] : cells) {
      occ_put_text2(r, text::cell, ++n, cell);
      occ_put_text2(r, text::cell_condition, n, condition);
      occ_put_text2(r, text::cell_formula, n, formula);
    }
  });
  // The forty empty fields take the place of the print screen, and record 0 in the calls below
  // means that screen. It has to live as long as the statements are run, as @MULT(1) takes its 1.1
  // from there.
  const bare_screen print(std::vector<const char*>(parameters, ""));
  occ_put_text2(0, parameters, 1, "1.1");
  for (const char* of_centres : {".10,.20", ""})
    EXPECT_EQ(words(rows_of(form, day("12312026"), of_centres)),
              "Revenue 30000\nBy acre 4615\nGoal 33000\nLeft out 0\n");
  // The last line of the form has LEVEL 2 5 among its letters and disappears once 2 is typed into
  // this field.
  occ_put_text2(0, print_level, 1, "2");
  EXPECT_EQ(words(rows_of(form, day("12312026"), ".10,.20")), "Revenue 30000\nBy acre 4615\nGoal 33000\n");
  // A centre is divided by its own acres, -100 / 4 and -200 / 2.5. The sum row divides the sums,
  // -300 / 6.5 = -46.15, and doesn't add -25.00 and -80.00.
  EXPECT_EQ(
      words(rows_of(make_form("I", {"4*|Revenue|4,W||*"}, {"Name|1", "Sum|U", "An acre|||B$/@UNITS(1)"}),
                    day("12312026"))),
      ".10 -10000 -2500\n.20 -20000 -8000\nRevenue -30000 -4615\n");
}

TEST_F(statements, work_out_long_formulas_to_their_end) {
  std::string fifty = "1";
  for (int n = 1; n < 50; ++n) fifty += "+1";
  const mlDMA form = make_form("", {"|Fifty|1|" + fifty}, {"Name|1", "Sum|U"});
  EXPECT_EQ(words(rows_of(form, day("12312026"))), "Fifty 5000\n");
}

TEST_F(statements, add_several_companies_up) {
  // The process number keeps two runs at the same time from sharing a file.
  const std::string other = temporary_folder() + "other" + std::to_string(getpid()) + ".dat";
  disk_remove(other.c_str());
  ASSERT_TRUE(new_company(other.c_str(), "Other"));
  const int second = kelopen(other.c_str());
  // Files a record in the other company: text n goes into field n, and rest sets what isn't plain
  // text before the record is written. The address it returns is one in the second file and means
  // nothing in db.
  const auto write = [&](const char* table, const std::vector<const char*>& texts,
                         const std::function<void(record_buffer*)>& rest) {
    record_buffer* r = rcalc(second, dadfil(second, table));
    for (std::size_t n = 0; n < texts.size(); ++n) occ_put_text(r, static_cast<int>(n) + 1, 1, texts[n]);
    rest(r);
    return rcwrtd(second, r);
  };
  // 4010 exists in both companies and 1005 just in the other one, so rows have to be gathered by
  // what the form asks for and not by a shared list.
  const mlDMA sales = write(gl::table, {"4010", "Their sales"}, [](record_buffer*) {}),
              cash = write(gl::table, {"1005", "Their cash"}, [](record_buffer*) {});
  const mlDMA store = write(gl::table, {".10", "Their store"}, [](record_buffer* r) {
    put_fixed_int(r, gl::fixed::flags, gl::flags::centre);
    occ_put_text2(r, gl::text::unit_value, 1, "5");
  });
  // Both amounts of the entry are in one text with \xFF between them. The literal is split because
  // the 5 would otherwise belong to the escape.
  write(tj::table,
        {"-500\xFF"
         "500"},
        [&](record_buffer* r) {
          occ_put_value(r, tj::value::account, 1, sales);
          occ_put_value(r, tj::value::account, 2, cash);
          occ_put_value(r, tj::value::centre_1, 1, store);
          put_fixed_int(r, tj::fixed::date, day("03012026"));
          put_fixed_int(r, tj::fixed::kind, tj::kind::entry);
        });
  edit(centres[".10"], [](record_buffer* r) { occ_put_text2(r, gl::text::unit_value, 1, "20"); });
  post(day("03012026"), {{30000, accounts["1010"]}, {-30000, accounts["4010"]}});
  const mlDMA accounts_of_both = make_form("I", {"4*|Sales|2", "1000 TO 1999|Cash|2"}, {"Name|1", "Sum|U"}),
              by_acre = make_form("I", {"4*|Sales|2"}, {"Name|1", "Sum|U", "An acre|||B$/@UNITS(1)|.10"}),
              by_acre_of_store = make_form("", {"4010|Sales|2"}, {"Name|1", "An acre|||1000/@UNITS(1)"});
  // The companies have to be added to the request between ask_statement and fin_1, which rows_of
  // leaves no room for.
  const auto rows = [&](mlDMA form, const char* of_centres = "") {
    ask_statement(form, day("12312026"), of_centres);
    statement_asked().companies = {{.name = "(THIS COMPANY)"}, {.name = other}};
    std::vector<statement_row> all;
    if (fin_1(db, record_ptr(rcred(db, form)).get()))
      for (statement_row row; get_famt(&row);)
        if (row.kind == statement_row::figures) all.push_back(row);
    return words(all);
  };
  const auto add_user = [&](const char* name) {
    write(users::table, {}, [name](record_buffer* r) {
      occ_put_text2(r, users::text::name, 1, name);
      occ_put_text2(r, users::text::password, 1, "a hash");
      put_number_in(r, users::text::areas, 1, area::administrator);
    });
  };
  text_copy_max(get_global_record()->user_name, "ANNA", 30);
  // BEN gives the other company a user while ANNA, who is asking, is unknown there. She is refused
  // and gets no rows, not even those of her own company, until she is added as well.
  add_user("BEN");
  EXPECT_EQ(rows(accounts_of_both), "");
  EXPECT_NE(shown_texts().find("You don't have the right"), std::string::npos);
  add_user("ANNA");
  // Store has 20 acres here and 5 there: -300 / 20 = -15.00 and -5 / 5 = -1.00. The sum row takes
  // the acres of both, -305 / 25 = -12.20.
  EXPECT_EQ(rows(by_acre),
            "4010, Test -30000 -1500\nTheir sales, Other -500 -100\nTotal sales -30500 -1220\n");
  EXPECT_EQ(rows(by_acre_of_store, ".10"), "4010, Test 5000\nTheir sales, Other 20000\nTotal sales 4000\n");
  EXPECT_EQ(rows(accounts_of_both),
            "4010, Test -30000\nTheir sales, Other -500\nTotal sales -30500\n"
            "1010, Test 30000\nTheir cash, Other 500\nTotal cash 30500\n");
  // The same centre code in two companies makes one row, and its -5.00 are divided by all 25
  // acres. Without a centre there are no acres, and dividing by 0 shows 0.
  EXPECT_EQ(rows(make_form("I", {"4*|Sales|4,W||*"}, {"Name|1", "Sum|U", "An acre|||B$/@UNITS(1)"})),
            ".10 -500 -20\nNo profit center -30000 0\nSales -30500 -1220\n");
  // Their 1005 was within the range 1000 TO 1999 above, but it isn't a part of heading 1000, so
  // cash is 300.00 here and not 305.00.
  EXPECT_EQ(rows(make_form("L", {"1010|Drawer|2", "1020|Bank|2", "1000|Cash|2"}, {"Name|1", "Sum|U"})),
            "1010 30000\nDrawer 30000\n1020 0\nBank 0\n"
            "Total current assets, Test 30000\nTotal cash 30000\n");
  // The other company is closed before its file is removed.
  kelclose(second);
  disk_remove(other.c_str());
}

TEST_F(statements, have_in_a_heading_account_of_one_center_what_its_parts_have_there) {
  post(day("03012026"), {{10000, accounts["1010"], {centres[".10"]}},
                         {5000, accounts["1010"], {centres[".20"]}},
                         {3000, accounts["1020"]},
                         {-18000, accounts["3010"]}});
  const mlDMA plan = add(schedule::table, {"PLAN", "04012026", "04302026", "0", "70"});
  edit(accounts["1010"], [&](record_buffer* r) {
    // The account has the plan twice, once for each centre, so its own row shows 140.00. The
    // heading is asked for .10 alone and must show 70.00, next to the 100.00 that were posted
    // there; the 30.00 of 1020 have no centre and stay out.
    for (const int n : {1, 2}) {
      occ_put_text2(r, gl::text::schedule_from, n, "04012026");
      occ_put_text2(r, gl::text::schedule_to, n, "04302026");
      occ_put_text2(r, gl::text::schedule_code, n, n == 1 ? ".10" : ".20");
      occ_put_value(r, gl::value::schedule, n, plan);
    }
  });
  const std::vector<std::string> lines = {"1010|Drawer|2", "1020|Bank|2", "1000|Cash|2||.10"};
  EXPECT_EQ(words(rows_of(make_form("L", lines, {"Name|1", "Sum|U", "Plan|5|Y"}), day("12312026"))),
            "1010 15000 14000\n1020 3000 0\n.10 10000 7000\nCash 10000 7000\n");
}

// Of an account's centers, too, and these stand below it.
TEST_F(statements, head_accounts_with_what_they_are_a_part_of) {
  post(day("03152026"), {{100, accounts["1010"], {centres[".10"]}}, {-100, accounts["4010"]}});
  const mlDMA form = make_form("L", {"10*|Cash|2||.10"}, {"Name|1", "Sum|U"});
  // rows_of would drop the headings, so the rows are read here directly. Each level of indent
  // becomes a space, which makes the nesting part of the comparison.
  ask_statement(form, day("12312026"), "");
  ASSERT_TRUE(fin_1(db, record_ptr(rcred(db, form)).get()));
  std::string words;
  for (statement_row row; get_famt(&row);) words += std::string(row.indent, ' ') + row.caption + "\n";
  EXPECT_EQ(words,
            "Cash\n Current assets\n   .10\n  Total 1010\n   .10\n  Total 1020\n Total current assets\nTotal "
            "cash\n");
}

TEST_F(statements, of_a_small_firm_name_the_only_account_of_a_group_below_its_heading) {
  post(day("03152026"), {{100, accounts["1010"]}, {-60, accounts["3010"]}, {-40, accounts["4010"]}});
  ask_statement(form("BALANCE SHEET"), day("12312026"), "");
  ASSERT_TRUE(fin_1(db, record_ptr(rcred(db, form("BALANCE SHEET"))).get()));
  std::string words;
  for (statement_row row; get_famt(&row);) words += std::string(row.indent, ' ') + row.caption + "\n";
  // A single account still gets the heading and the sum of its group. The 40.00 of revenue show up
  // as earnings to date, and no liabilities appear since nothing was posted to them.
  EXPECT_EQ(
      words,
      "Assets\n Current assets\n  1010\n Total current assets\nTotal assets\nEquity\n 3010\n Earnings to "
      "date\nTotal equity\nTotal liabilities and equity\n");
}

// What the year began with is worked out from two columns, the balance and what was posted.
TEST_F(statements, have_what_is_filed_meanwhile_in_all_columns_or_in_none) {
  constexpr int entries = 40;
  // The clerk raises this while the loop below reads it, so it has to be atomic. It goes up after
  // the entry is filed.
  std::atomic<int> filed = 0;
  // These are looked up before the thread starts, because operator[] may insert into the map and
  // must not run in two threads at once.
  const mlDMA cash = accounts["1010"], sales = accounts["4010"], trial = form("TRIAL BALANCE");
  post(day("03012026"), {{100, cash}, {-100, sales}});
  std::thread clerk([&] {
    for (; filed < entries; ++filed) post(day("03012026"), {{100, cash}, {-100, sales}});
  });
  int torn = 0;
  // Everything is posted in 2026, so the first column, what the year began with, has to be 0. An
  // entry of 1.00 that got into the balance but not into the debits or credits, or the reverse,
  // would leave a difference there.
  while (filed < entries)
    for (const statement_row& row : rows_of(trial, day("12312026"))) torn += row.amounts[0] != 0;
  clerk.join();
  EXPECT_EQ(torn, 0);
}

// Whatever a user types into a form or a formula.
TEST_F(statements, end_whatever_their_form_says) {
  std::mt19937 random(7);
  // below itself is never drawn. The generator's own numbers are used without a distribution, so
  // the cases are the same with any standard library.
  const auto any = [&](int below) { return static_cast<int>(random() % static_cast<unsigned>(below)); };
  const auto text = [&](const char* letters, int most) {
    std::string made;
    for (int left = any(most + 1); left > 0; --left)
      made += letters[any(static_cast<int>(std::strlen(letters)))];
    return made;
  };
  // Texts that are listed twice are drawn more often, which keeps many of the parts empty.
  const auto one = [&](std::initializer_list<const char*> all) {
    return std::string(all.begin()[any(static_cast<int>(all.size()))]);
  };
  // This makes a chain of two levels, 6010 and 6020 in 5010 and that in 4010. The upper accounts
  // also have postings of their own, so a form can reach the same amount by several ways.
  for (const char* part : {"6010", "6020"})
    edit(accounts[part], [&](record_buffer* r) { occ_put_value(r, gl::value::parent, 1, accounts["5010"]); });
  edit(accounts["5010"], [&](record_buffer* r) { occ_put_value(r, gl::value::parent, 1, accounts["4010"]); });
  for (const auto& [number, account] : accounts)
    if (number != "1000")
      post(day("03012026"), {{100, account, {centres[one({".10", ".20"})]}}, {-100, accounts["3010"]}});

  formula f;
  const formula::sources nothing{[](const cell_name&) { return 0.0; },
                                 [](const cell_name&, const cell_name&) { return 0.0; }};
  for (int n = 0; n < 20000; ++n) {
    // The result of reading is ignored on purpose: even after a mistake, f must have a value that
    // is finite. The cells are 0, so divisions by 0 are common.
    read_formula(text("AZ$@19.()+-*/ MINXABSU!,%", 80), 5, f);
    EXPECT_TRUE(std::isfinite(f.value(nothing)));
  }

  // Each form has one to six lines and up to three columns behind the name. Formulas may refer to
  // their own line, to lines that don't exist or to ranges, and the account lists may be empty,
  // broken or repeat themselves.
  for (int n = 0; n < 400; ++n) {
    std::vector<std::string> lines, columns = {"Name|1"};
    for (int left = 1 + any(6); left > 0; --left)
      lines.push_back(
          one({"", "*", "4*", "1010", "5010,6*", "1000 TO 4999", "6*<6020>", "9*", "<", "1*,1*"}) + "|" +
          one({"", "Words", "Total words"}) + "|" + text("0123456789ABCDEFGHIJNSTUVWXY@,", 5) + "|" +
          one({"", "", "$1+$2", "A1..C9", "!", "1/0"}) + "|" + one({"", "", "*", ".10"}));
    for (int left = any(4); left > 0; --left)
      columns.push_back("Sum|" + text("UVYZIJM5,", 3) + "|" + one({"", "M", "LY"}) + "|" +
                        one({"", "", "B$*2", "C2"}) + "|" + one({"", ".20"}));
    const auto rows = rows_of(make_form(text("IL%&O,", 3).c_str(), lines, columns), day("03312026"));
    // Coming back at all is the main thing here. The limit also catches a form that repeats its
    // rows far beyond what a dozen accounts, three centres and six lines can give.
    ASSERT_LT(rows.size(), 500u) << lines[0];
    shown_texts();
  }
}
