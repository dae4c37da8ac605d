// Hands the statement out, row by row: headings before what they head, totals behind it, and nothing of what
// is hidden or, if the form wants it so, empty.
#include <utility>
#include "inside.h"

namespace {

// Decides whether one line of the statement becomes a row, and fills that row. get_famt makes a
// new one for each line, so whatever must last from row to row (flags of the form line, levels
// seen, headings given) is kept in the statement. give() is the way in; it loads the form line's
// flags first, and most other methods rely on them.
struct row_giver {
  statement& s;
  const std::vector<line_entry>& lines = s.lines;

  bool is_empty(int n) const {
    // Empty means exactly 0 in each column.
    return std::all_of(s.amounts.begin(), s.amounts.end(),
                       [n](const auto& column) { return column[n] == 0; });
  }
  // The flags are passed in because begin_rows asks about lines whose flags aren't in
  // s.line_flags.
  bool hides_empty(std::uint32_t flags) const {
    return s.options & statement_option::hide_empty && !(flags & line_letter::shown_empty);
  }
  // Behind the last line both this and level_at give 0, so the end looks like another form line at
  // a shallower level.
  int line_at(int n) const { return n < std::ssize(lines) ? lines[n].form_line : 0; }
  int level_at(int n) const { return n < std::ssize(lines) ? lines[n].level : 0; }
  std::string description(int line) const { return s.text(form_text::description, line).substr(0, 99); }

  void put_company(int company, std::string& title, std::string& short_title) const {
    // With one company the number is ignored and entry 1 is used. With several, 0 stands for their
    // combination.
    const open_company& c = s.companies[s.several ? company : 1];
    title = s.several && !company ? "Combined" : c.title;
    short_title = s.several && !company ? "COMBINED" : c.short_title;
  }

  std::string name_of(int company, mlDMA address) const {
    // Combined lines have company 0 and take their names from company 1.
    const record_ptr r(rcred(s.companies[std::max(company, 1)].db, address));
    return text_in(r.get(), gl::text::name).substr(0, 99);
  }

  std::string with_company(const std::string& name, int company) const {
    return s.several && company ? name + ", " + s.companies[company].title : name;
  }

  // Headings ------------------------------------------------------------------------------------------------

  static bool says_more_than_total(const std::string& text) {
    return !text.empty() && text_compare_n_nocase(text.c_str(), "TOTAL", 5);
  }

  // Where only sums are shown there is nothing to head.
  bool has_heading(int total) const {
    const std::uint32_t flags = s.flags_of_line(lines[total].form_line);
    // A line that shows only sums can still head its centers, if it has the letter W.
    const bool heads_centres = !lines[total].account && s.has_letter(lines[total].form_line, 'W');
    return !(flags & line_letter::hidden) && (!(flags & line_letter::only_sum) || heads_centres) &&
           lines[total].rows &&
           (lines[total].account || says_more_than_total(description(lines[total].form_line)));
  }

  // The outermost total around the line that hasn't had its heading yet.
  bool give_heading(int n, statement_row& row) {
    // Each call gives one heading, from the outside in. For an account total within a group total,
    // the first call gives the group, the second the account, and the third finds nothing, so the
    // line itself follows. Index 0 ends the chain.
    int found = 0;
    for (int total = lines[s.whole_account(n)].total; total; total = lines[total].total)
      if (!lines[total].headed && has_heading(total)) found = total;
    if (!found) return false;
    line_entry& of = s.lines[found];
    // Keeps the heading from being given again, and later makes caption_of call this account's own
    // row a total.
    of.headed = true;
    row.flags = row_flag::heading;
    row.kind = statement_row::title;
    row.parent = of.account ? of.account : 1;
    row.text = of.account ? name_of(of.company, of.account) : description(of.form_line);
    row.caption = of.account ? with_company(row.text, of.company) : row.text;
    row.level = static_cast<std::uint16_t>(of.level);
    return true;
  }

  // Rows ----------------------------------------------------------------------------------------------------

  // What its parts have there stands above, and nothing was posted to the heading itself.
  bool is_centre_of_heading(int n) const {
    const int whole = s.whole_account(n);
    return whole != n && lines[whole].headed;
  }

  // The only account that its line shows needs no sum.
  bool stands_alone(const line_entry& e) const {
    // `rows` was counted by begin_rows, which must have run before.
    return e.total && !lines[e.total].account && lines[e.total].rows == 1;
  }
  bool stands_for_sum(const line_entry& e) const {
    return stands_alone(e) && s.line_flags & line_letter::only_sum;
  }

  static std::uint16_t marks(std::uint32_t flags, std::initializer_list<std::uint32_t> letters) {
    // The first letter in the list gets bit 1, the next 2, then 4 and 8. A line with the first and
    // third gives 5, so the order of the letters is part of the result.
    std::uint16_t found = 0, bit = 1;
    for (const std::uint32_t letter : letters) {
      if (flags & letter) found |= bit;
      bit <<= 1;
    }
    return found;
  }
  static std::uint16_t before(std::uint32_t flags) {
    using namespace line_letter;
    return marks(flags, {blank_before, rule_before, double_before, page_before});
  }
  static std::uint16_t after(std::uint32_t flags) {
    using namespace line_letter;
    // The same order as in before(). put_marks also uses the first two bits for blank_below and
    // rule_below.
    return marks(flags, {blank_after, rule_after, double_after, page_after});
  }

  // The next line that will be seen, when empty ones are hidden.
  int next_shown(int n, int level, std::uint32_t flags) const {
    // Stops at the last line before the level drops, even if that one is empty. With empty lines
    // n+1 and n+2 at this level and a shallower n+3, the result is n+2. The size is tested first,
    // so is_empty never reads behind the end.
    int next = n + 1;
    while (hides_empty(flags) && next + 1 < std::ssize(lines) && level_at(next) >= level && is_empty(next) &&
           level_at(next + 1) >= level)
      ++next;
    return next;
  }

  bool comes_before_total(int n) const {
    // A line without a total has 0 here, which is never greater than n, so the answer is false.
    const int total = lines[n].total;
    for (int below = n + 1; below < total; ++below)
      if (!hides_empty(s.line_flags) || !is_empty(below)) return false;
    return total > n;
  }

  // Compares with the row given before and then changes level_seen, so it may run only once for a
  // row, and before give() moves last_level and first_given on.
  std::uint16_t flags_of(const statement_row& row, int next, bool ends, bool is_centre) {
    using namespace row_flag;
    const int level = row.level, line = row.form_line;
    const std::uint32_t letters = s.line_flags;
    const bool described = !description(line).empty(), is_new = !s.first_given;
    const bool drops = level_at(next) < level;
    const bool deeper_now = level > s.last_level;
    std::uint16_t f = 0;
    // A described line's first row is a heading only if more of the line follows at this level or
    // deeper; otherwise it opens a group.
    if (is_new && described && !ends && !drops) f |= heading;
    if (is_new && described && (ends || drops)) f |= opens_group;
    if (ends && described) f |= ends_group;
    if (deeper_now) f |= deeper | deeper_too;
    if (is_new) f |= first_of_line;
    if (!ends && drops) f |= shallower_follows;
    if (level < s.last_level) f |= shallower;
    if (letters & line_letter::plain) f |= text_line;
    if (letters & line_letter::formula) f |= formula_line;
    // Levels from 19 up share the last entry.
    if (!s.level_seen[std::min(level, 19)]) f |= first_of_level;
    if ((letters & line_letter::marked_if_deeper && deeper_now) ||
        (letters & line_letter::marked_at_end && ends))
      f |= marked_level;
    if (letters & line_letter::held_level && !deeper_now) f |= level_held;
    if (deeper_now && is_centre && !(letters & line_letter::only_sum)) f |= centre_under_account;
    // Has to come after the marks are set, since it takes them away again.
    if (letters & line_letter::never_marked) f &= ~(first_of_level | marked_level);
    // Forgets this level and all deeper ones, then notes this one. After rows of levels 1, 2 and
    // 1, the next row of level 2 is again the first of its level.
    std::fill(s.level_seen + std::min(level, 19), std::end(s.level_seen), false);
    s.level_seen[std::min(level, 19)] = true;
    return f;
  }

  // "Total current assets": unless it says so itself.
  static std::string total_of(std::string name) {
    if (!says_more_than_total(name)) return name;
    // Only a name without further capitals loses its first one: "Current assets" becomes "Total
    // current assets", but "Accounts Payable" becomes "Total Accounts Payable". An empty name has
    // returned above, so begin() + 1 is valid.
    const bool is_word =
        std::none_of(name.begin() + 1, name.end(), [](char c) { return c >= 'A' && c <= 'Z'; });
    // Bit 32 turns an ASCII capital into its small letter.
    if (is_word && name[0] >= 'A' && name[0] <= 'Z') name[0] |= 32;
    return "Total " + name;
  }

  std::string caption_of(const line_entry& e, const statement_row& row) const {
    const std::string told = description(row.form_line);
    // Tested first, because no_centre is a mark and must not be looked up as a record.
    if (e.centre == no_centre) return "No profit center";
    if (e.centre && e.centre != all_centres) return name_of(e.company, e.centre);
    // A sum of a single row keeps the plain description, without "Total".
    if (!e.account) return e.rows > 1 && !(s.line_flags & line_letter::only_sum) ? total_of(told) : told;
    // An account outside any total, or shown in place of its sum, goes by the form's words if
    // there are any.
    if ((!e.total || stands_for_sum(e)) && !told.empty()) return told;
    const std::string name = name_of(e.company, e.account);
    const std::string whole = e.headed || e.centre ? total_of(name) : name;
    // Below another account the company is left out of the caption.
    const bool under_heading = !e.headed && e.total && lines[e.total].account;
    return under_heading ? whole : with_company(whole, e.company);
  }

  void begin_row(const line_entry& e, statement_row& row) {
    // Resets the whole row, so nothing of the one before stays in fields not named here.
    row = {.level = static_cast<std::uint16_t>(e.level),
           .form_line = static_cast<std::uint16_t>(e.form_line),
           .parent = e.parent};
    put_company(e.company, row.company, row.short_company);
    row.database = s.companies[s.several ? std::max(e.company, 1) : 1].db;
    row.amounts.resize(s.amount_columns);
    // last_form_line moves only when a row is given. Until a form line has shown one, its flags
    // are loaded anew for each of its lines; after that they stay, with what give() adds to them.
    if (e.form_line != s.last_form_line) {
      s.line_flags = s.flags_of_line(e.form_line);
      s.first_given = s.closed = false;
    }
    row.line_flags = s.line_flags;
  }

  // The rules behind a form line whose last row isn't shown. False: it has none, or has them already.
  bool give_rules(statement_row& row) {
    row.after = after(s.line_flags);
    row.flags = row_flag::formula_line;
    row.kind = statement_row::only_rules;
    // The exchange comes first, so the line counts as closed even if no rules result. A form line
    // that has shown no row gets none.
    return !std::exchange(s.closed, true) && row.after && s.first_given;
  }

  // `next` is the line that will be seen behind it; `ends`: its form line has no more.
  void put_marks(statement_row& row, int next, bool ends, bool is_centre) {
    const bool is_new = !s.first_given;
    row.flags = flags_of(row, next, ends, is_centre);
    if (is_new) row.before = before(s.line_flags);
    // The exchange is reached only when the form line ends, so `closed` isn't set early and the
    // closing rules come once.
    if (ends && !std::exchange(s.closed, true))
      row.after = after(s.line_flags);
    else if (level_at(next) < row.level)
      row.after = marks(s.line_flags, {line_letter::blank_below, line_letter::rule_below});
  }

  // Line `n`, or, for a form line that has produced none, an empty row. False: it isn't shown.
  bool give(const line_entry& e, int n, bool filler, statement_row& row) {
    // Must come first: it loads the flags that everything below tests.
    begin_row(e, row);
    const bool tells_itself = s.line_flags & (line_letter::plain | line_letter::formula);
    // A form line without entries is shown only if it is a text or a formula, and never if hidden.
    if ((filler && !tells_itself) || s.line_flags & line_letter::hidden) return false;
    if (!filler && give_heading(n, row)) {
      if (!s.first_given) row.before = before(s.line_flags);
      // With this and last_form_line set, the line that the heading belongs to doesn't repeat the
      // marks before it.
      s.first_given = true;
      s.last_form_line = e.form_line;
      row.indent = std::max(row.level - 1, 0);
      --s.cursor;  // the line itself is still to come
      return true;
    }

    // For a filler, `n` is the line before it, or -1, so its amounts must not be read; they stay
    // 0.
    if (!filler)
      for (int c = 0; c < s.amount_columns; ++c) row.amounts[c] = s.amounts[c][n];
    const bool may_hide =
        !filler && !tells_itself && is_empty(n) && (hides_empty(s.line_flags) || is_centre_of_heading(n));
    const bool by_centre = !filler && e.centre && s.sums_centres(e.form_line);
    const bool alone = !filler && !by_centre && stands_alone(e);
    // Stays set for the rest of the form line, so that its sum can be left out below. It must be
    // set before is_grouped is read.
    if (alone) s.line_flags |= line_letter::grouped;
    const bool is_grouped = s.line_flags & line_letter::grouped;
    const int next = next_shown(n, e.level, s.line_flags);
    const bool is_last = line_at(next) != e.form_line;
    // A lone account at n with its sum at n+1 ends the form line here already, if n+2 is of
    // another line and the sum is shallower. The account then gets the closing marks.
    const bool ends = is_last || (is_grouped && line_at(n + 2) != e.form_line && e.level > level_at(next));
    // The sum behind such an account comes here next and would only repeat it. give_rules then
    // finds the line closed and gives nothing.
    const bool sum_left_out = is_last && is_grouped && e.form_line == s.last_form_line;
    if (sum_left_out || (may_hide && ends)) return give_rules(row);
    const bool is_centre = e.centre && e.centre != all_centres;
    // Three kinds of line vanish without a trace: empty ones with more of the form line behind
    // them, empty centers that are in the sum, and parts of a line that shows only sums, except
    // centers under the letter W.
    if (may_hide || (by_centre && is_centre && s.is_in_sum(e) && is_empty(n)) ||
        (s.line_flags & line_letter::only_sum && !ends && !(is_centre && s.has_letter(e.form_line, 'W'))))
      return false;

    // no_centre is no record, so such a row names its account.
    row.record = filler ? 0 : is_centre && e.centre != no_centre ? e.centre : e.account;
    // Has to run before last_level and first_given change below, since the marks compare with the
    // row before.
    put_marks(row, next, ends, is_centre);
    row.caption = caption_of(e, row);
    row.total_follows = !filler && comes_before_total(n);
    const bool under_account = is_centre && !alone && !(s.line_flags & line_letter::only_sum);
    const bool has_words_of_line =
        alone && stands_for_sum(e) && !is_centre && !description(e.form_line).empty();
    // A center at level 3 gets 3 - 1 + 1 = 3. A lone account at level 2 that has the form line's
    // words gets 2 - 1 - 1 = 0, where its sum would stand.
    row.indent = std::max(e.level - 1 - has_words_of_line + under_account, 0);
    s.last_level = e.level;
    s.last_form_line = e.form_line;
    s.first_given = true;
    return true;
  }
};

}

// How many accounts each total will show, with those that head others.
void begin_rows(statement& s) {
  const row_giver g{s};
  s.cursor = -1;
  // One pass is enough because a total stands behind its parts, so its count is complete when it
  // is reached.
  for (int n = 0; n < std::ssize(s.lines); ++n) {
    line_entry& e = s.lines[n];
    if (e.centre && e.centre != all_centres) continue;
    // Read before `rows` may become 1 below; otherwise each plain account would seem to head
    // others.
    const bool heads_others = e.account && e.rows;
    if (e.account && !e.rows && (!g.is_empty(n) || !g.hides_empty(s.flags_of_line(e.form_line)))) e.rows = 1;
    // An account with 3 rows under it adds 4 to its total: those and its own.
    if (e.total) s.lines[e.total].rows += e.rows + heads_others;
  }
}

bool get_famt(statement_row* row) {
  statement& s = this_statement();
  if (s.lines.empty()) {
    forget_statement();
    return false;
  }
  while (s.cursor + 1 < std::ssize(s.lines)) {
    const int n = ++s.cursor;
    line_entry e = s.lines[n];
    const bool filler = e.form_line > s.last_line + 1;
    if (filler) {
      --s.cursor;
      e = {.form_line = s.last_line + 1,
           .level = n ? s.lines[n - 1].level : 0,
           .company = n ? s.lines[n - 1].company : 0};
    }
    // Set even if the line isn't shown; otherwise the same filler would come again without end.
    s.last_line = e.form_line;
    if (row_giver{s}.give(e, filler ? n - 1 : n, filler, *row)) return true;
  }
  return false;
}

void get_header_gl(bool account, statement_header* header) {
  const statement& s = this_statement();
  // Before the first row there is no line to tell about, and the header stays as it was.
  if (s.cursor < 0 || s.cursor >= std::ssize(s.lines)) return;
  const line_entry& e = s.lines[s.cursor];
  const row_giver g{this_statement()};
  g.put_company(e.company, header->company, header->short_company);
  const mlDMA wanted = account ? e.account : e.centre;
  // Values from no_centre up are not looked up. The company is already filled in by then, even if
  // no record is found.
  const record_ptr r(wanted && wanted < no_centre ? rcred(s.companies[std::max(e.company, 1)].db, wanted)
                                                  : nullptr);
  if (!r) return;
  header->record = wanted;
  header->number = text_in(r.get(), gl::text::number);
  header->name = text_in(r.get(), gl::text::name);
}

std::int32_t get_units(int column, std::string* label) {
  const statement& s = this_statement();
  // Outside 1 to 20 the label isn't touched. A caller that wants only the number may pass a null
  // label.
  if (column < 1 || column > 20) return 0;
  if (label) *label = s.unit_labels[column - 1];
  return static_cast<std::int32_t>(s.unit_totals[column - 1]);
}
