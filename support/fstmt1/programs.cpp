// What print programs call by name. They pass only numbers and texts, so a row's amounts are asked for one by
// one: famt(2).
#include <cmath>
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "fstmt2/fstmt2.h"
#include "inside.h"
#include "screen/screen.h"
#include "scriptcomp/bindings.h"

namespace {

// The row given last, kept with the task's statement.
statement_row& row() { return this_statement().row; }

// Before fin_1 ----------------------------------------------------------------------------------------------

// Those that the print screen names beside the task's own.
void ask_companies() {
  // Starts the list over, so that asking twice doesn't double it. When find_label gives 0 the
  // count is 0 and the list stays empty.
  std::vector<statement_company>& companies = this_statement().asked.companies;
  companies.clear();
  const int list = find_label("COMPANY");
  for (int n = 1, count = list ? occ_count(0, list) : 0; n <= count; ++n) {
    const std::string path = text_in(0, list, n);
    if (path.empty()) continue;
    // The task's own company goes in front, once, and only when the screen names another.
    if (companies.empty()) companies.push_back({.name = "(THIS COMPANY)"});
    companies.push_back({.name = path});
  }
}

// The temporary record_ptr lives until fin_1 has returned and no longer, so its pointer is good
// for just that call.
int build(int database, mlDMA form) { return fin_1(database, record_ptr(rcred(database, form)).get()); }

// The rows --------------------------------------------------------------------------------------------------

int next_row(std::int64_t* record, int* level, int* form_line, std::int64_t* line_flags, int* flags,
             int* before, int* after, std::string& company, std::string& short_company, std::int64_t* parent,
             std::string& text) {
  // At the end of the statement the caller's variables stay as they were. Otherwise the row also
  // stays in this_statement(), where famt, famt_cents and the calls below read it until the next
  // get_famt.
  if (!get_famt(&row())) return 0;
  const statement_row& r = row();
  *record = static_cast<std::int64_t>(r.record);
  *level = r.level;
  *form_line = r.form_line;
  *line_flags = r.line_flags;
  *flags = r.flags;
  *before = r.before;
  *after = r.after;
  company = r.company;
  short_company = r.short_company;
  *parent = static_cast<std::int64_t>(r.parent);
  text = r.text;
  return 1;
}

// Columns count from 1, so famt(1) reads amounts[0]. A column that the row doesn't have gives 0.
double amount_in(int column) {
  const std::vector<double>& amounts = row().amounts;
  return column > 0 && column <= std::ssize(amounts) ? amounts[column - 1] : 0;
}
// As printed, in cents.
std::int64_t cents_in(int column) {
  // std::llround has no defined result for a value that doesn't fit its type, so the cents are
  // first held within 1e16 either way, well inside 64 bits.
  constexpr double most = 1e16;
  const double cents = std::clamp(amount_in(column) * money_one, -most, most);
  // The sign is turned only here: with the letter, -1250 cents come back as 1250, while amount_in
  // still gives the amount as it is kept.
  return std::llround(row().line_flags & line_letter::turned ? -cents : cents);
}
int kind_of_row() { return row().kind; }
int indent_of_row() { return row().indent; }
int total_follows() { return row().total_follows; }
std::string caption_of_row() { return row().caption; }

// An `account` of 1 asks for the account, any other number for the profit center. The present
// values go in with the header, so when no record is found, record, number and name come back
// unchanged.
void header(int account, std::int64_t* record, std::string& number, std::string& name, std::string& company,
            std::string& short_company) {
  statement_header h{static_cast<mlDMA>(*record), number, name, company, short_company};
  get_header_gl(account == 1, &h);
  *record = static_cast<std::int64_t>(h.record);
  number = h.number;
  name = h.name;
  company = h.company;
  short_company = h.short_company;
}

// What a form column shows: 0 amounts, else one of the letters 0 to 3 as its bit; 99 behind the last column.
int kind_of_column(int column) {
  const std::vector<form_column>& columns = this_statement().columns;
  // Entry 0 can't be asked for. With four entries, columns 1 to 3 exist and 4 gives 99, which lets
  // a program loop until it sees 99.
  if (column < 1 || column >= std::ssize(columns)) return 99;
  return columns[column].amounts >= 0 ? 0 : static_cast<int>(columns[column].type & column_letter::texts);
}

std::string whose() {
  std::string names;
  for (const open_company& c : this_statement().companies)
    if (!c.title.empty() && !c.skipped) names += (names.empty() ? "" : ", ") + c.title;
  return names;
}

std::uint16_t last_month_end() {
  const column_days month = days_of_period("M", today(), 0);
  // Today counts only if its month ends today and tomorrow begins another. On April 30 that gives
  // April 30, on April 15 it gives March 31.
  return month.last == today() && days_of_period("M", today() + 1, 0).first == today() + 1 ? today()
                                                                                           : month.first - 1;
}

std::string in_words(std::uint16_t day, bool with_year) {
  constexpr const char* months[] = {"January", "February", "March",     "April",   "May",      "June",
                                    "July",    "August",   "September", "October", "November", "December"};
  char date[20];
  date_day_to_mmddyyyy(day, date);
  const std::string text = date;
  // The text is cut as mmddyyyy: "07042026" gives month 7, day 4 and year 2026, and atoi drops the
  // leading zeros. The clamp keeps the index inside the table whatever the first two characters
  // are.
  return months[std::clamp(std::atoi(text.substr(0, 2).c_str()), 1, 12) - 1] +
         (" " + std::to_string(std::atoi(text.substr(2, 2).c_str()))) +
         (with_year ? ", " + text.substr(4) : "");
}

// "December 31, 2026", or with columns of activity "January 1 to December 31, 2026". Those of last year,
// which others are compared with, don't count.
std::string period() {
  // A column of activity counts if it ends less than this many days before the latest end. With
  // December 31, 2026 as the latest, one that ends on December 31, 2025 is exactly 365 days back
  // and is left out.
  constexpr int year = 365;
  std::uint16_t first = 0, last = 0;
  for (const form_column& c : this_statement().columns)
    if (c.amounts >= 0) last = std::max(last, c.days.last);
  // Needs a second pass, since `last` must be final before columns are compared with it.
  for (const form_column& c : this_statement().columns)
    if (c.amounts >= 0 && c.type & column_letter::activity && c.days.last + year > last)
      first = first ? std::min(first, c.days.first) : c.days.first;
  if (!last) return "";
  if (!first) return "As of " + in_words(last, true);
  // The year is the last four characters of the text. If both are the same it is told once, at the
  // end; otherwise both dates have theirs, as in "July 1, 2025 to June 30, 2026".
  const bool one_year = in_words(first, true).substr(in_words(first, true).size() - 4) ==
                        in_words(last, true).substr(in_words(last, true).size() - 4);
  return in_words(first, !one_year) + " to " + in_words(last, true);
}

int units(int column, std::string& label) { return get_units(column, &label); }
std::int64_t flags_of_letters(const std::string& letters) { return line_flag(letters); }

// Initializing this array makes the bindings; nothing reads it afterwards. The texts are the names
// that print programs use, so changing one breaks the programs that call it.
[[maybe_unused]] const bool bound[] = {
    zex_bind("standard_forms", add_standard_forms),
    zex_bind("ask_statement", ask_statement),
    zex_bind("ask_companies", ask_companies),
    zex_bind("fin_1", build),
    zex_bind("get_famt", next_row),
    zex_bind("famt", amount_in),
    zex_bind("famt_cents", cents_in),
    zex_bind("famt_column", kind_of_column),
    zex_bind("famt_period", period),
    zex_bind("famt_company", whose),
    zex_bind("last_month_end", last_month_end),
    zex_bind("famt_kind", kind_of_row),
    zex_bind("famt_indent", indent_of_row),
    zex_bind("famt_total_follows", total_follows),
    zex_bind("famt_caption", caption_of_row),
    zex_bind("get_header_gl", header),
    zex_bind("get_units", units),
    zex_bind("line_flag", flags_of_letters),
    zex_bind("end_statement", forget_statement),
};
}
