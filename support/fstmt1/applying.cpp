// The formulas of a form: of its lines, then of its columns, then of single cells.
#include <cmath>

#include "batchrun/batchrun.h"
#include "bookkit/bookkit.h"
#include "inside.h"

namespace {

// Works out the formulas of a form over the amounts of a statement and writes the results back
// where the amounts stood. apply_formulas runs the lines, then the columns, then the single cells,
// so a later pass reads what an earlier one has written and may replace it. The members column and
// row say which cell is being worked out: the passes set them before work_out, and what a formula
// means by "here" is looked up through them. A name of some other line means the last entry of
// that line.
struct calculator {
  statement& s;
  std::map<int, int> last_entry = {};  // by form line
  int column = 1, row = 0;             // form column and line entry that are worked out

  explicit calculator(statement& of) : s(of) {
    for (int n = 0; n < std::ssize(s.lines); ++n) last_entry[s.lines[n].form_line] = n;
  }

  bool read(const std::string& text, formula& f) const {
    // The 0 keeps the reader from refusing letters past the last column; amounts_of deals with
    // those. A faulty formula is told in the status and then counts as none.
    const formula_fault fault = read_formula(text, 0, f);
    if (fault) show_status(fault.why.c_str());
    return !fault && !f.empty();
  }

  // A column of texts, or one that isn't there, stands for the first amounts.
  int amounts_of(int form_column) const {
    if (form_column == here) form_column = column;
    const bool known = form_column < std::ssize(s.columns) && s.columns[form_column].amounts >= 0;
    return known ? s.columns[form_column].amounts : 0;
  }

  double cell(int amounts, int form_line) const {
    if (amounts >= std::ssize(s.amounts)) return 0;
    const auto found = form_line == here ? last_entry.end() : last_entry.find(form_line);
    if (form_line == here) return s.amounts[amounts][row];
    return found == last_entry.end() ? 0 : s.amounts[amounts][found->second];
  }

  double parameter(int n) const { return num_text_to_double(occ_text(0, 40, n)); }

  // Company 0: all those of the line.
  double units(int n, int company, const line_entry& e, const auto& takes) const {
    const std::string companies = s.text(form_text::line_companies, e.form_line);
    double sum = 0;
    // takes is asked last: is_first below remembers the companies it has seen, and a centre
    // without unit column n mustn't use up its company's turn.
    for (const centre_entry& c : s.centres)
      if ((company ? c.company == company : s.lists_company(companies, c.company)) &&
          n <= std::ssize(c.unit_values) && takes(c))
        sum += num_text_to_double(c.unit_values[n - 1].c_str());
    return sum;
  }

  double units_selected(int n, const line_entry& e) const {
    // company_units counts the unit columns from 1, unit_totals from 0, as select_centres fills
    // them. Both hold whole numbers in parts of quantity_one.
    const std::int64_t sum = s.several && e.company ? s.company_units[{e.company, n}] : s.unit_totals[n - 1];
    return static_cast<double>(sum) / quantity_one;
  }

  // Of the line's own centre, else of the column's first one, of all that are selected, of the account, or of
  // the centres that the line adds up: of all, where it asks for none.
  double unit_value(int n) const {
    // take_centre keeps at most 20 unit columns of a centre.
    if (n < 1 || n > 20) return 0;
    const line_entry& e = s.lines[row];
    if (const centre_entry* const own = s.centre(std::max(e.company, 1), e.centre)) {
      const auto has_code = [own](const centre_entry& c) { return c.code == own->code; };
      // The entry of an account keeps to its own company; otherwise centres with the same code are
      // added up over the line's companies. A sum of 0 counts as not found, and the next source is
      // tried.
      if (const double found = units(n, e.account ? e.company : 0, e, has_code); found != 0) return found;
    }
    if (const selection of_column = read_selection(s.columns[column].centres); !of_column.empty()) {
      std::set<int> companies;
      const auto is_first = [&](const centre_entry& c) {
        return takes_centre(s, of_column, c) && companies.insert(c.company).second;
      };
      if (const double found = units(n, e.company, e, is_first); found != 0) return found;
    }
    if (const double found = units_selected(n, e); found != 0) return found;
    if (e.account) {
      const record_ptr account(rcred(s.companies[std::max(e.company, 1)].db, e.account));
      const std::string own = text_in(account.get(), gl::text::unit_value, n);
      if (!own.empty()) return num_text_to_double(own.c_str());
    }
    // An entry for one centre ends with 0 here rather than take the units of the whole line.
    if (e.centre && e.centre != all_centres) return 0;
    const selection of_line = read_selection(s.text(form_text::line_centres, e.form_line));
    const auto is_added = [&](const centre_entry& c) {
      return of_line.empty() || takes_centre(s, of_line, c);
    };
    return units(n, e.company, e, is_added);
  }

  double value(const cell_name& c) const {
    switch (c.kind) {
      case cell_name::in_register: return s.z[c.row];
      case cell_name::parameter: return parameter(c.row);
      case cell_name::unit: return unit_value(c.row);
      case cell_name::cell: return cell(amounts_of(c.column), c.row);
    }
    return 0;
  }

  double range_total(const cell_name& from, const cell_name& to) const {
    const auto line_of = [&](const cell_name& c) { return c.row == here ? s.lines[row].form_line : c.row; };
    const auto [first, last] = std::minmax({line_of(from), line_of(to)});
    double total = 0, size = 0;
    const auto add = [&](double value) {
      total += value;
      // 500 and -500 have the size 1000 though their total is 0. By that without_rest tells what
      // rounding has left from a small total.
      size += std::fabs(value);
    };
    if (from.kind == cell_name::in_register) {
      for (int n = first; n <= last; ++n) add(s.z[n]);
      return without_rest(total, size);
    }
    const auto [left, right] = std::minmax({amounts_of(from.column), amounts_of(to.column)});
    // The map is sorted by form line, so this meets the lines between the ends that have entries.
    // Columns go by the place of their amounts, not by their letters.
    for (auto at = last_entry.lower_bound(first); at != last_entry.end() && at->first <= last; ++at)
      for (int c = left; c <= right && c < std::ssize(s.amounts); ++c) add(s.amounts[c][at->second]);
    return without_rest(total, size);
  }

  double work_out(const formula& f) const {
    return f.value({[this](const cell_name& c) { return value(c); },
                    [this](const cell_name& a, const cell_name& b) { return range_total(a, b); }});
  }

  // With entries 5, 6 and 7 on one form line and entries = 2, this is true for 5 and false for 6
  // and 7, so 6 and 7 still get the formula.
  bool stays_in_line(int n, int entries) const {
    return n + entries < std::ssize(s.lines) && s.lines[n + entries].form_line == s.lines[n].form_line;
  }

  // Lines ---------------------------------------------------------------------------------------------------

  void lines() {
    int read_line = 0;
    formula f;
    for (row = 0; row < std::ssize(s.lines); ++row) {
      const int line = s.lines[row].form_line;
      // Read once for entries of the same line that follow each other. A faulty formula leaves f
      // empty, which ends the loop over the columns at once.
      if (line != read_line) read(s.text(form_text::line_formula, line), f);
      read_line = line;
      for (column = 1; column < std::ssize(s.columns) && !f.empty(); ++column) {
        const form_column& c = s.columns[column];
        if (c.amounts < 0 || c.type & column_letter::no_line_formula) continue;
        if (c.type & column_letter::line_formula_last && stays_in_line(row, 2)) continue;
        // Stored at once, so a formula further down or further right that names this cell reads
        // the new amount; those before it have read the old one.
        s.amounts[c.amounts][row] = work_out(f);
      }
    }
  }

  // Columns -------------------------------------------------------------------------------------------------

  void columns() {
    std::vector<std::uint32_t> flags;
    for (int n = 0; n <= s.form_lines; ++n) flags.push_back(s.flags_of_line(n));
    for (column = 1; column < std::ssize(s.columns); ++column) {
      const int amounts = s.columns[column].amounts;
      formula f;
      if (amounts < 0 || !read(s.text(form_text::column_formula, column), f)) continue;
      for (row = 0; row < std::ssize(s.lines); ++row) {
        const std::uint32_t line = flags[s.lines[row].form_line];
        if (line & line_letter::no_column_formula) continue;
        if (line & line_letter::column_formula_last && stays_in_line(row, 2)) continue;
        s.amounts[amounts][row] = work_out(f);
      }
    }
  }

  // Cells ---------------------------------------------------------------------------------------------------

  // The first of these that is asked for counts.
  static bool holds(std::uint32_t conditions, double v) {
    if (conditions & 0x02) return v == 0;
    if (conditions & 0x04) return v != 0;
    if (conditions & 0x08) return v > 0;
    if (conditions & 0x10) return v >= 0;
    if (conditions & 0x20) return v < 0;
    if (conditions & 0x40) return v <= 0;
    return true;
  }

  void one_cell(const std::string& target, std::uint32_t conditions, const formula& f) {
    constexpr std::uint32_t only_last = 1;
    const int number = target.empty() ? 0 : std::atoi(target.c_str() + 1);
    if (target.starts_with('Z')) {
      // A register belongs to no cell, so a $ in its formula falls on column 0 and entry 0.
      row = column = 0;
      if (number >= 0 && number < registers && holds(conditions, s.z[number])) {
        const double v = work_out(f);
        s.z[number] = v;
      }
      return;
    }
    // B12 gives column 2 and the number 12. An empty target gives column 0, which the next line
    // turns away.
    column = target.empty() ? 0 : target[0] - 'A' + 1;
    if (column < 1 || column >= std::ssize(s.columns) || s.columns[column].amounts < 0) return;
    std::vector<double>& amounts = s.amounts[s.columns[column].amounts];
    for (row = 0; row < std::ssize(s.lines); ++row) {
      if (s.lines[row].form_line != number || (conditions & only_last && row != last_entry[number])) continue;
      // The condition is put to the amount that stands there, not to the result.
      if (holds(conditions, amounts[row])) amounts[row] = work_out(f);
    }
  }

  void cells() {
    for (int n = 1, count = occ_count(s.form.get(), form_text::cell_formula); n <= count; ++n) {
      formula f;
      if (!read(s.text(form_text::cell_formula, n), f)) continue;
      one_cell(s.text(form_text::cell, n), flags_from_text(s.text(form_text::cell_condition, n).c_str()), f);
    }
  }
};

}

void apply_formulas(statement& s) {
  // The formula of a register is worked out at entry 0, so there must be one.
  if (s.lines.empty()) return;
  calculator c(s);
  c.lines();
  c.columns();
  // These run in the order of the form's list, so a register that one of them sets can be read by
  // the next. Line and column formulas have read the registers as they were before.
  c.cells();
}
