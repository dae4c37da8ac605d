// The rules of statement forms. A formula that can't be worked out is told with its line and column.
#include "fstmt1/formulas.h"
#include "links.h"
#include "rules.h"
#include "tables/statement_form.h"

namespace {

using text = statement_form::text;

// Counts the headings from the first up to the first empty one. With headings 1, 2 and 4 filled
// the answer is 2, so a gap ends the statement and formulas are read against two columns.
int columns_of(const record_buffer* form) {
  int n = 0;
  while (n < statement_columns && !text_in(form, text::heading, n + 1).empty()) ++n;
  return n;
}

// Columns have letters.
std::string name_of(std::string_view what, int n) {
  return what == "column" ? std::string(1, static_cast<char>('A' + n - 1)) : std::to_string(n);
}

// Stops at the first formula that fails. The refusal carries the label and n, so it points at that
// very line of the screen. Only the fault counts here: what was read is dropped.
card_result check_formulas(const record_buffer* form, int field, const char* label, const char* what) {
  constexpr std::size_t longest = 80;
  for (int n = 1, count = occ_count(form, field); n <= count; ++n) {
    const std::string told = text_in(form, field, n);
    formula ignored;
    if (told.size() > longest) return refusal("A formula can have 80 characters.", label, n);
    if (const formula_fault fault = read_formula(told, columns_of(form), ignored))
      return refusal("The formula of " + std::string(what) + " " + name_of(what, n) + ", at its character " +
                         std::to_string(fault.column) + ":\r" + fault.why + ".",
                     label, n);
  }
  return {};
}

// Which cell a formula is for: C4 or Z1.
card_result check_targets(const record_buffer* form) {
  // A cell without a formula is passed over, whatever its name.
  for (int n = 1, count = occ_count(form, text::cell_formula); n <= count; ++n) {
    if (text_in(form, text::cell_formula, n).empty()) continue;
    const std::string target = text_in(form, text::cell, n);
    formula read;
    // The character test comes first and turns away operators, spaces and small letters, so
    // "C4+D4" fails before it is read. What is left must read as one cell that gives both its
    // column and its line.
    const bool is_one = target.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789") == target.npos &&
                        !read_formula(target, columns_of(form), read) && read.cells().size() == 1 &&
                        read.cells()[0].column != here && read.cells()[0].row != here;
    if (!is_one)
      return refusal("Which cell is this for? C4 is column C of line 4, Z1 a register.", "CELL", n);
  }
  return {};
}

}

// The first refusal is the answer, and an empty why means that a check has passed. Columns are
// tested first because every formula is read against their number.
card_result settle_form(int, const record_buffer*, record_buffer* form, record_buffer*) {
  if (!columns_of(form))
    return refusal("A statement needs a column. The first one has no heading.", "HEADING");
  constexpr int beyond = statement_columns + 1;  // these have no letters, and wouldn't be printed
  if (columns_of(form) == statement_columns && !text_in(form, text::heading, beyond).empty())
    return refusal("A statement can't have more columns than A to Z.", "HEADING", beyond);
  if (card_result r = check_formulas(form, text::line_formula, "FORMULA", "line"); !r.why.empty()) return r;
  if (card_result r = check_formulas(form, text::column_formula, "CFORMULA", "column"); !r.why.empty())
    return r;
  if (card_result r = check_formulas(form, text::cell_formula, "CELLFORM", "cell"); !r.why.empty()) return r;
  return check_targets(form);
}

const char* form_in_use(const record_buffer*, const record_buffer*) { return nullptr; }
