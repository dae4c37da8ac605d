// The forms that every company begins with. They fit the accounts of the sample company, by their first
// digit; whoever numbers his accounts otherwise changes the selections on the screen FORMS.
#include "bookkit/company.h"
#include "fstmt2.h"
#include "slotio/items.h"
#include "tables/statement_form.h"

namespace {

// A row may stop after its letters: formula and level are then empty. The first three have no
// default, so a row without one of them would hand write() a null pointer.
struct line {
  const char *accounts, *description, *letters, *formula = "", *level = "";
};
struct column {
  const char *heading, *letters, *period = "", *formula = "", *second_line = "";
};
struct form {
  const char *name, *title, *options;
  std::vector<line> lines;
  std::vector<column> columns;
};

// Nobody closes a year: what was earned so far is the sum of all income and expense accounts.
const form standard_forms[] = {
    {"BALANCE SHEET",
     "Balance Sheet",
     "I,L",
     {{"1*", "Assets", "2,D"},
      {"2*", "Liabilities", "2,J,6"},
      {"", "Equity", "0,6"},
      {"3000 TO 3999", "", "2,3,J"},
      {"4000 TO 9999", "Earnings to date", "4,J", "", "2"},
      {"", "Total equity", "1,J,9", "$4+$5", "1"},
      {"", "Total liabilities and equity", "1,J,6,D", "$2+$6"}},
     {{"Account", "1"}, {"Balance", "V", "Y"}, {"A year earlier", "V", "LY"}}},
    {"INCOME STATEMENT",
     "Income Statement",
     "I",
     {{"", "Revenue", "0"},
      {"4*", "Total revenue", "2,J"},
      {"5*", "Cost of sales", "2,6"},
      {"", "Gross profit", "1,J,9", "$2+$3"},
      {"*<1*,2*,3*,4*,5*>", "Expenses", "2,6"},
      {"", "Net income", "1,J,9,D", "$4+$5"}},
     {{"Account", "1"},
      {"This month", "U", "M"},
      {"Year to date", "U", "Y"},
      {"% of sales", "", "", "C$/(-C2)*100"}}},
    {"TRIAL BALANCE",
     "Trial Balance",
     "I",
     {{"*", "Total", "2,D"}},
     {{"Number", "0"},
      {"Account", "1"},
      {"Beginning", "", "", "F$-D$-E$", "of year"},
      {"Debits", "U,Y", "Y"},
      {"Credits", "U,Z", "Y", "-E$"},
      {"Balance", "V", "Y"}}},
};

bool write(int db, int table, const form& f) {
  using text = statement_form::text;
  record_ptr r(rcalc(db, table));
  if (!r) return false;
  const auto put = [&](int field, int n, const char* what) { occ_put_text2(r.get(), field, n, what); };
  put(text::name, 1, f.name);
  put(text::title, 1, f.title);
  put(text::options, 1, f.options);
  int n = 0;
  for (const line& l : f.lines) {
    put(text::accounts, ++n, l.accounts);
    put(text::description, n, l.description);
    put(text::line_letters, n, l.letters);
    put(text::line_formula, n, l.formula);
    put(text::level, n, l.level);
  }
  n = 0;
  for (const column& c : f.columns) {
    // Column formulas name columns by letter in this order, from A: in TRIAL BALANCE "F$-D$-E$"
    // takes debits and credits off the balance, which leaves the beginning. Whoever moves a column
    // must change the letters too.
    put(text::heading, ++n, c.heading);
    put(text::column_letters, n, c.letters);
    put(text::period, n, c.period);
    put(text::column_formula, n, c.formula);
    put(text::heading_2, n, c.second_line);
  }
  return rcwrtd(db, r) != 0;
}

}

// Fills the table only while it is empty: a company that has even one form keeps what it has, and
// the answer is still true.
bool add_standard_forms(int db) {
  db = database_or_current(db);
  const int table = dadfil(db, statement_form::table);
  if (!table) return false;
  if (mlfirst(db, table)) return true;
  return all_or_nothing(db, [&] {
    // Asked again in here, since another user may have filed forms after the first look; without
    // this they could stand there twice.
    if (mlfirst(db, table)) return true;
    return std::all_of(std::begin(standard_forms), std::end(standard_forms),
                       [&](const form& f) { return write(db, table, f); });
  });
}

void statement_done() {}
