// What the screens FORMS, STATEMENT and BUDGETS do beside keeping records.
#include "screens.h"
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "dataset/pick_source.h"
#include "exports.h"
#include "fstmt1/fstmt1.h"
#include "fstmt2.h"
#include "get/row_list.h"
#include "global_record.h"
#include "masters/masters.h"
#include "screen/screen.h"
#include "slotio/items.h"
#include "tables/statement_form.h"

mlDMA pick_form(std::string typed) {
  const int db = current_database();
  typed.erase(std::min(typed.find('*'), typed.size()));
  const record_ptr by_name(ixopen(db, dadfil(db, statement_form::table), statement_form::index::name));
  pick_source from{.database = db, .runs = {{by_name.get(), typed + '*'}}, .finds_by = {by_name.get()}};
  from.rows = [](record_buffer* r, std::vector<pick_row>& rows) {
    using text = statement_form::text;
    rows.push_back({head_of(r)->address, {}, {text_in(r, text::name), text_in(r, text::title)}});
  };
  if (const std::vector<pick_row> fitting = all_rows(from, 2); !typed.empty() && fitting.size() == 1)
    return fitting[0].value;
  get::row_list forms("", {{"Name", 180}, {"Title", 300}});
  return forms.choose(from);
}

namespace {

int begin_forms() {
  add_standard_forms(0);
  return 0;
}

// A line that was inserted or deleted takes the numbers along. The list has a few lines more than there are
// numbers: one that is full to its end takes no further line.
void number_column(const char* label, int most, bool letters) {
  const int column = pmtlbl(label);
  while (occ_count(0, column) > most) occ_delete(0, column, most + 1);
  for (int n = 1; n <= most; ++n) {
    const std::string number = letters ? std::string(1, static_cast<char>('A' + n - 1)) : std::to_string(n);
    if (text_in(0, column, n) != number) occ_put_text2(0, column, n, number.c_str());
  }
}

int number_lines() {
  number_column("LINENO", statement_lines, false);
  number_column("COLNO", statement_columns, true);
  return 0;
}

// Formulas -------------------------------------------------------------------------------------------------

// Formulas name lines and columns by their places, so they follow when one is inserted or deleted before
// these. What named a deleted one names line 0 or column ? then, which filing refuses.
struct moved {
  int line = 0, column = 0;  // the first that moves; 0: none does
  int by = 1;

  std::string number(int n) const {
    if (by < 0 && n == line - 1) return "0";
    return std::to_string(line && n >= line ? n + by : n);
  }
  char letter(char c) const {
    const int n = c == '$' ? 0 : c - 'A' + 1;
    if (by < 0 && column && n == column - 1) return '?';
    return static_cast<char>(column && n >= column ? c + by : c);
  }
  std::string follow(const std::string& formula) const {
    std::string now;
    for (std::size_t at = 0; at < formula.size();) {
      const char c = formula[at], next = at + 1 < formula.size() ? formula[at + 1] : 0;
      const bool digits = next >= '0' && next <= '9',
                 begins = !at || formula[at - 1] < 'A' || formula[at - 1] > 'Z';
      if (c == '!') return now + formula.substr(at);
      ++at;
      if (!begins || !(c == '$' || (c >= 'A' && c < 'Z')) || !(digits || next == '$')) {
        now += c;
        continue;
      }
      now += letter(c);
      if (!digits) continue;
      now += number(std::atoi(formula.c_str() + at));
      while (at < formula.size() && formula[at] >= '0' && formula[at] <= '9') ++at;
    }
    return now;
  }
};

bool in_list(std::initializer_list<const char*> labels) {
  return std::any_of(labels.begin(), labels.end(),
                     [](const char* label) { return find_label(label) == current_pws()->curprompt; });
}

int follow_lines(int by) {
  const PWS* const task = current_pws();
  const int first = task->curline + (by < 0);
  moved m{.by = by};
  if (in_list({"ACCOUNTS", "TEXT", "LETTERS", "FORMULA", "LEVEL", "CONDS", "LKINDS", "LCENTERS", "LCOMPS"}))
    m.line = first;
  else if (in_list({"HEADING", "HEADING2", "PERIOD", "CLETTERS", "CFORMULA", "CKINDS", "CCENTERS", "CCOMPS"}))
    m.column = first;
  else
    return 0;
  for (const char* label : {"FORMULA", "CFORMULA", "CELL", "CELLFORM"}) {
    const int field = pmtlbl(label);
    for (int n = 1, count = occ_count(0, field); n <= count; ++n)
      if (const std::string before = text_in(0, field, n), now = m.follow(before); now != before)
        occ_put_text2(0, field, n, now.c_str());
  }
  return 0;
}

int line_inserted() { return follow_lines(1); }
int line_deleted() { return follow_lines(-1); }

// An account may be opened later, so this is only a warning.
int check_accounts() {
  PWS* const task = current_pws();
  const int accounts = pmtlbl("ACCOUNTS");
  const bool by_name = text_in(0, pmtlbl("OPTIONS")).find('&') != std::string::npos;
  for (int n = 1, count = occ_count(0, accounts); n <= count; ++n) {
    const std::string unknown = unknown_account(0, text_in(0, accounts, n), by_name);
    if (unknown.empty()) continue;
    const std::string question =
        "No account has " + unknown + ", in line " + std::to_string(n) + ". File the form anyway";
    if (ask_yes_no(message::caution, with_backslashes(question).c_str()) == 1) continue;
    task->curprompt = static_cast<std::uint16_t>(accounts);
    task->curline = static_cast<std::int16_t>(n);
    task->raise(flag::jump);
    return stop_funcs();
  }
  return 0;
}

// What was earned in a year that is closed is 0 with its closing entry. Balances are right only with it.
bool leaves_out_closing(const record_buffer* form) {
  bool has_activity = false;
  for (int n = occ_count(form, statement_form::text::column_letters); n; --n) {
    const std::string letters = text_in(form, statement_form::text::column_letters, n);
    if (letters.find('V') != letters.npos) return false;
    has_activity |= letters.find('U') != letters.npos;
  }
  return has_activity;
}

// Esc in the list leaves the field as it was.
int put_form(mlDMA chosen) {
  const record_ptr form(rcred(0, chosen));
  if (!form) return 0;
  occ_put_text2(0, current_pws()->curprompt, 1, text_in(form.get(), statement_form::text::name).c_str());
  if (const int closing = find_label("CLOSING"))
    occ_put_text2(0, closing, 1, leaves_out_closing(form.get()) ? "X" : "");
  return 0;
}

int list_forms() { return put_form(pick_form()); }  // the field's button

// The beginning of a name will do. As everywhere, a star lists them.
int find_form() {
  const std::string typed = text_in(0, current_pws()->curprompt);
  if (typed.empty()) return 0;
  if (typed.ends_with('*')) return put_form(pick_form(typed));
  return put_form(
      index_cursor(0, statement_form::table, statement_form::index::name).begins(typed.c_str()).first());
}

int choose_company() {
  const PWS* const task = current_pws();
  char path[260];
  text_copy_max(path, occ_text(0, task->curprompt, task->curline), sizeof path - 1);
  if (choose_file(file_choice::existing, "DAT", path, sizeof path - 1))
    occ_put_text2(0, task->curprompt, task->curline, path);
  return 0;
}

int done() {
  statement_done();
  return 0;
}

constexpr module_export exports[] = {
    {1, "begin_forms", begin_forms},          {2, "number_lines", number_lines},
    {3, "check_accounts", check_accounts},    {4, "list_forms", list_forms},
    {5, "choose_company", choose_company},    {7, "statement_done", done},
    {8, "begin_budget", begin_budget},        {9, "find_budget", find_budget},
    {10, "file_budget", file_budget},         {11, "delete_budget", delete_budget},
    {12, "leave_budget", leave_budget},       {13, "line_inserted", line_inserted},
    {14, "line_deleted", line_deleted},       {15, "add_up_budget", add_up_budget},
    {16, "first_day_typed", first_day_typed}, {17, "find_form", find_form},
};
constexpr module_table table{"fstmt2", exports, std::size(exports)};

}

extern "C" const module_table* fstmt2_exports() { return &table; }
