// What goes with data that was typed: its looks, and where subtotals print it.
#include "proposals.h"
#include "reportgen/amounts.h"
#include "reportgen/generator.h"
#include "textops/textops.h"

using namespace report_field;

// Subtotals ------------------------------------------------------------------------------------------------

// The body's column whose total, or whose data, a subtotal prints; 0: none. SALES / COUNT looks like SALES.
static int column_of_item(const report_definition& d, const std::string& words) {
  const data_words known = words_here(state());  // of whole fields: POSTAL CODE OF NAME isn't CODE OF NAME
  const auto marked = [&](const std::string& text) { return in_capitals(mark_references(known, text)); };
  int found = 0;
  std::size_t first = std::string::npos;
  for (int n = 1; n <= std::max(d.lines(total), d.lines(data)); ++n) {
    const std::string name = trimmed(d.text(total, n)), of_column = trimmed(d.text(data, n));
    std::size_t at = std::string::npos;
    if (!name.empty() && names_variable(words, name))
      at = words.find(name);
    else if (!of_column.empty())
      at = marked(words).find(marked(of_column));
    if (at >= first) continue;
    first = at;
    found = n;
  }
  return found;
}

// What a subtotal's item looks like, and stands below: its column, or the first item that adds to the further
// total which it prints.
struct model {
  std::string mask, side;
  int column = 0;  // 0: it isn't printed
};

static model model_of_item(const report_definition& d, const std::string& words) {
  if (const int of = column_of_item(d, words))
    return {d.text(mask, of), d.text(justify, of), d.number(column, of)};
  for (const subtotal_page& page : d.pages)
    for (int n = 1; n <= page.lines(item_total); ++n)
      if (const std::string name = trimmed(page.text(item_total, n));
          is_program_name(name) && names_variable(words, name))
        return {without_style(page.text(item_mask, n)), page.text(item_justify, n),
                page.number(item_column, n)};
  return {};
}

// In a line of a subtotal a text has all the room up to the next item, and not only that of its column.
static bool is_text_of_column(const std::string& shape) { return shape.starts_with("/-"); }

static std::string shape_of_item(const report_definition& d, const subtotal_page& page, int n) {
  const std::string& words = page.text(item_data, n);
  if (words.empty() || rule_in(words).length) return "";
  if (const std::string shape = reckoned_shape(d, words, true); !shape.empty()) return shape;
  data_words known = words_here(state());
  if (is_part_of_date(translate(known, words))) return any_text;
  const std::string of_column = model_of_item(d, words).mask,
                    shape = of_column.empty() ? usual_mask(d, words) : of_column;
  return is_text_of_column(shape) ? any_text : shape;
}

static bool prints_records(const report_definition& d) {
  const bool prints_totals_alone = !d.text(detail).empty() && !d.begins(detail, 'D');
  for (int n = 1; n <= d.lines(column); ++n)
    if (d.number(column, n) > 0) return !prints_totals_alone;
  return false;
}

constexpr const char* bold = "<<a0>>";

// Or a customer's total would look like one more of his invoices. What its user has made plain stays so.
static bool is_bold(const report_definition& d, const std::string& former_mask) {
  return former_mask.empty() ? prints_records(d) : former_mask.starts_with(bold);
}

static std::string in_bold(const std::string& shape) {
  return shape.empty() || shape.starts_with("<<") || rule_in(shape).length ? shape : bold + shape;
}

static std::string mask_of_item(const report_definition& d, const subtotal_page& page, int n) {
  const std::string shape = shape_of_item(d, page, n);
  return is_bold(d, page.text(item_mask, n)) ? in_bold(shape) : shape;
}

// Words that are typed over a bold mask, or beside bold sums, are bold too. Whoever takes out the style alone
// wants it plain.
static std::string mask_as_typed(const report_definition& d, const std::string& typed,
                                 const std::string& former) {
  return typed != without_style(former) && is_bold(d, former) ? in_bold(typed) : typed;
}

// A sum ends where its column does.
static int place_below(const model& m, const std::string& shape) {
  const bool ends_alike = m.side == "R" && !shape.empty();
  return m.column > 0 ? std::max(m.column + (ends_alike ? length_of(m.mask) - length_of(shape) : 0), 1) : 0;
}

// "Germination ###^##%" on a tag, or "Your balance is" in a letter, stands under no column: its words begin
// where those of the other lines do.
static std::string side_of_item(const report_definition& d, const subtotal_page& page, int n) {
  const std::string &words = page.text(item_data, n), shape = without_style(page.text(item_mask, n));
  if (words.empty()) return "";
  const model m = model_of_item(d, words);
  const std::string side = m.mask.empty() ? usual_side(usual_mask(d, words)) : m.side;
  const bool has_words = !shape.empty() && std::isalpha(shape[0] & 0xFF);
  const int at = page.number(item_column, n);
  const bool stands_below = m.column > 0 && (!at || at == m.column || at == place_below(m, shape));
  return has_words && !stands_below ? "" : side;
}

// Beside the item above it, but for rules: these have a row of their own.
static std::string row_of_item(const report_definition&, const subtotal_page& page, int n) {
  const auto is_rule = [&](int item) {
    return rule_in(page.text(item_data, item)).length || rule_in(page.text(item_mask, item)).length;
  };
  if (page.text(item_data, n).empty() && page.text(item_mask, n).empty()) return "";
  const int above = page.number(item_row, n - 1);
  return std::to_string(above ? above + (is_rule(n) || is_rule(n - 1)) : 1);
}

// Two items can't stand at the same place of a line.
static bool is_taken(const subtotal_page& page, int line, int at) {
  for (int n = 1; n <= page.lines(item_column); ++n)
    if (n != line && page.text(item_row, n) == page.text(item_row, line) && page.number(item_column, n) == at)
      return true;
  return false;
}

// Below its column, or else behind the items above it that stand in the same row.
static std::string column_of_subtotal_item(const report_definition& d, const subtotal_page& page, int n) {
  const int below = place_below(model_of_item(d, page.text(item_data, n)), page.text(item_mask, n));
  if (below && !is_taken(page, n, below)) return std::to_string(below);
  int behind_others = 1;
  for (int above = 1; above < n; ++above) {
    const int at = page.number(item_column, above);
    if (at <= 0 || page.text(item_row, above) != page.text(item_row, n)) continue;
    const std::string shape = without_style(page.text(item_mask, above)),
                      in_column =
                          shape == any_text ? usual_mask(d, without_old(page.text(item_data, above))) : "";
    behind_others =
        std::max(behind_others, end_of_item(at, is_text_of_column(in_column) ? in_column : shape));
  }
  return std::to_string(behind_others);
}

// What follows a change ------------------------------------------------------------------------------------

static std::string mask_of_header(const report_definition& d, const report_fields& in, int n) {
  return usual_mask(d, in.text(head_data, n));
}
static std::string mask_of_column(const report_definition& d, const report_fields& in, int n) {
  return usual_mask(d, in.text(data, n));
}
static std::string side_of_column(const report_definition& d, const report_fields& in, int n) {
  return usual_side(mask_of_column(d, in, n));
}

// Each is worked out from the report, and from what else the line holds.
struct proposal {
  int field;
  std::string (*text)(const report_definition&, const report_fields& in, int line);
};

struct proposed_list {
  int first, last, data;  // fields
  std::vector<proposal> proposals;
};

static const proposed_list header{
    .first = head_row, .last = head_mask, .data = head_data, .proposals = {{head_mask, mask_of_header}}};
static const proposed_list columns{.first = column,
                                   .last = heading_justify,
                                   .data = data,
                                   .proposals = {{mask, mask_of_column},
                                                 {heading, usual_title},
                                                 {justify, side_of_column},
                                                 {heading_justify, side_of_column}}};
static const proposed_list subtotal_items{.first = item_row,
                                          .last = item_justify,
                                          .data = item_data,
                                          .proposals = {{item_row, row_of_item},
                                                        {item_mask, mask_of_item},
                                                        {item_justify, side_of_item},
                                                        {item_column, column_of_subtotal_item}}};

// Where the lines of a list stood before some came or went: 0 for a new one. The others are as they were
// above it, or below.
static std::vector<int> former_lines(const proposed_list& list, const report_fields& before,
                                     const report_fields& now) {
  const int were = before.lines_between(list.first, list.last),
            are = now.lines_between(list.first, list.last), fewer = std::min(were, are);
  const auto is_same = [&](int n, int was) {
    int field = list.first;
    while (field <= list.last && now.text(field, n) == before.text(field, was)) ++field;
    return field > list.last;
  };
  int above = 0, below = 0;
  while (above < fewer && is_same(above + 1, above + 1)) ++above;
  while (below < fewer - above && is_same(are - below, were - below)) ++below;
  std::vector<int> former(are + 1);
  for (int n = 1; n <= are; ++n)
    former[n] = n <= above || were == are ? n : n > are - below ? n - are + were : 0;
  return former;
}

struct change {
  const report_definition &before, &filled;  // the report when all had followed, and as the user has left it
  report_definition& now;                    // with what has followed so far
  changed_place at;
};

static const report_fields& fields_in(const report_definition& d, std::size_t page) {
  static const report_fields none;
  return !page ? d : page <= d.pages.size() ? d.pages[page - 1] : none;
}

static void follow(const proposed_list& list, const change& c, std::size_t page = 0) {
  const report_fields &before = fields_in(c.before, page), &filled = fields_in(c.filled, page);
  report_fields& now = page ? c.now.pages[page - 1] : c.now;
  const std::vector<int> former = former_lines(list, before, filled);
  for (int n = 1; n < std::ssize(former); ++n)
    for (const proposal& p : list.proposals) {
      const std::string& shown = filled.text(p.field, n);
      const bool is_beside_typed = shown.empty() && c.at.line == n && c.at.prompt == list.data,
                 is_as_proposed =
                     shown == before.text(p.field, former[n]) && shown == p.text(c.before, before, former[n]);
      if (!is_beside_typed && !is_as_proposed) continue;
      if (const std::string proposed = p.text(c.now, now, n); proposed != now.text(p.field, n))
        now.put(p.field, n, proposed);
    }
}

// A total goes with the amount that stood there by mistake: dates aren't added up, nor are pieces to money
// when the right column has the same total.
static void drop_former_totals(report_definition& now, const report_definition& before,
                               const std::vector<int>& former) {
  const data_words words = words_here(state());
  for (int n = 1; n < std::ssize(former); ++n) {
    const std::string &name = now.text(total, n), &data_before = before.text(data, former[n]);
    if (name.empty() || data_before.empty() || data_before == now.text(data, n)) continue;
    const bool is_shared = std::ranges::count(now.items[total], name) > 1,
               looks_alike = usual_mask(now, now.text(data, n)) == usual_mask(before, data_before);
    if (is_code(words, now, n) || (is_shared && !looks_alike)) now.put(total, n, "");
  }
}

static void follow_columns(const change& c) {
  const report_definition& before = c.before;
  report_definition& now = c.now;
  const std::vector<int> former = former_lines(columns, before, now);
  for (int was = before.lines(column); was; --was)
    if (!std::ranges::count(former, was)) close_up_column(now, before, was);
  drop_former_totals(now, before, former);
  follow(columns, c);
  for (int n = 1; n < std::ssize(former); ++n) {
    const std::string shape = shape_in_column(now, n), former_shape = shape_in_column(before, former[n]);
    if (shape.empty() || shape == former_shape) continue;
    const std::string& place = now.text(column, n);
    const bool is_copied = !former[n] && place == now.text(column, n - 1);
    if (place.empty() || is_copied) now.put(column, n, std::to_string(free_column(now, n)));
    const int end_before = end_of_item(before.number(column, former[n]), former_shape);
    make_room(now, n, former_shape.empty() ? 0 : end_before);
  }
}

// CHANGED(NAME OF NAME) and OLD(NAME OF NAME) are both about NAME OF NAME.
static std::string without_function(const std::string& text, const std::string& function) {
  const bool has_function = text.starts_with(function + "(") && text.ends_with(')');
  return has_function ? text.substr(function.size() + 1, text.size() - function.size() - 2) : text;
}

// A subtotal that tells the name of its group tells that of the right one: what a salesman has sold would
// bear the name of his last customer. Gives the lines of these items.
static std::vector<int> name_right_group(subtotal_page& page, const report_fields& before) {
  std::vector<int> items;
  const auto name_of_group = [](const report_fields& in, int line) {  // SALESMAN OF NV->NAME OF NAME
    return with_field_behind(state().lookup, without_function(in.text(break_data, line), "CHANGED"));
  };
  for (int line = 1; line <= page.lines(break_data); ++line) {
    const std::string former = name_of_group(before, line), group = name_of_group(page, line);
    const bool named_group = !former.empty() && !is_program_name(former);  // and no total
    if (!named_group || group.empty() || group == former) continue;
    for (int n = 1; n <= page.lines(item_data); ++n) {
      const std::string item = page.text(item_data, n);
      if (without_function(item, "OLD") != former) continue;
      page.put(item_data, n, item == former ? group : "OLD(" + group + ")");
      items.push_back(n);
    }
  }
  return items;
}

static void follow_subtotals(const change& c) {
  const std::size_t shown = std::max(std::atoi(screen_text(page_shown).c_str()), 1);
  const int line = c.at.line;
  for (std::size_t n = 1; n <= c.now.pages.size(); ++n) {
    subtotal_page& page = c.now.pages[n - 1];
    const bool is_here = n == shown && c.at.in_list(subtotal_items.first, subtotal_items.last),
               prints = !page.text(item_data, line).empty() || !page.text(item_mask, line).empty();
    if (is_here && c.at.prompt == item_mask)
      page.put(
          item_mask, line,
          mask_as_typed(c.now, page.text(item_mask, line), fields_in(c.before, n).text(item_mask, line)));
    std::vector<int> renamed;
    if (c.at.prompt == break_data && n == shown) renamed = name_right_group(page, fields_in(c.before, n));
    follow(subtotal_items, {c.before, c.filled, c.now, is_here ? c.at : changed_place()}, n);
    for (const int item : renamed)  // those without a column of their own stay where the former name stood
      if (!model_of_item(c.now, page.text(item_data, item)).column)
        page.put(item_column, item, fields_in(c.filled, n).text(item_column, item));
    if (is_here && prints && page.text(item_column, line).empty())
      page.put(item_column, line, column_of_subtotal_item(c.now, page, line));
  }
}

// Below the others, where it would cover one.
static void follow_header(const change& c) {
  follow(header, c);
  report_definition& now = c.now;
  const int line = c.at.line;
  const bool prints = !now.text(head_mask, line).empty() || rule_in(now.text(head_data, line)).length;
  if (!c.at.in_list(header.first, header.last) || !prints) return;
  int lowest = 0;
  for (int n = 1; n <= now.lines(head_row); ++n)
    if (n != line) lowest = std::max(lowest, now.number(head_row, n));
  const bool has_column = !now.text(head_column, line).empty();
  if (now.text(head_row, line).empty())
    now.put(head_row, line, has_column ? "1" : std::to_string(lowest + 1));
  if (!has_column) now.put(head_column, line, "1");
}

static void follow_changes(const changed_place& at) {
  const report_definition filled = definition_as_filled(), &before = state().settled;
  if (!at.prompt && filled == before && !state().filters_wait) return;
  report_definition now = filled;
  const change c{before, filled, now, at};
  follow_header(c);
  follow_columns(c);
  follow_subtotals(c);
  follow_selection(now, before, at);
  show_definition(now);
  settle_proposals();
}

void follow_change(int prompt, int line) {
  follow_changes({prompt, line});
  if (prompt != sort_data) return;
  if (const std::string group = parted_group(state().settled, line); !group.empty())
    tell("Subtotals by " + group + " come again for each " + screen_text(sort_data, line) +
         ",\xFEwhich sorts first.");
}

int chk_row_col() {
  const PWS* const task = current_pws();
  const int typed = task->curprompt, line = std::max<int>(task->curline, 1);
  put_screen_text(typed, line, without_zeros(screen_text(typed, line)));
  follow_change(typed, line);
  return 0;
}

int follow_lines() {
  follow_changes({});
  return 0;
}
