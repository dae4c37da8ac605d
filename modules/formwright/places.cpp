// Where the columns of a report stand.
#include "proposals.h"
#include "reportgen/generator.h"
#include "textops/textops.h"

using namespace report_field;

int length_of(const std::string& mask) { return printed_length(as_markup(mask)); }

int end_of_item(int at, const std::string& shape) {
  constexpr int gap = 2;
  const int room = shape.ends_with('~') ? room_of_a_text - 1 : 0;  // "Order ~"
  return at + length_of(shape) + room + gap;
}

// A rule needs as much room as it is long.
std::string shape_in_column(const report_definition& d, int n) {
  const std::string& shape = d.text(mask, n);
  const int rule = std::max(rule_in(shape).length, rule_in(d.text(data, n)).length);
  return rule ? std::string(rule, '_') : shape;
}

// Behind the columns above it. One that is inserted takes the place of the next, which may begin a little
// earlier.
int free_column(const report_definition& d, int line) {
  int last = 0, next = 1;
  for (int n = 1; n <= d.lines(column); ++n) {
    const int at = d.number(column, n);
    if (n < line && at > 0) {
      last = std::max(last, at);
      next = std::max(next, end_of_item(at, shape_in_column(d, n)));
    }
    if (n > line && at > last) next = std::min(next, at);
  }
  return next;
}

// Below which column a subtotal prints an item. A sum has more digits than that, and so begins further left:
// what counts is where it ends.
static int place_of_item(const subtotal_page& page, int n) {
  const int at = page.number(item_column, n);
  const bool is_figure = at > 0 && page.begins(item_justify, 'R', n);
  return is_figure ? at + length_of(page.text(item_mask, n)) - 1 : at;
}

// All that begins at `from` or behind it, but for the column of `except`, with what subtotals print below.
static void move_columns(report_definition& d, int from, int by, int except) {
  const auto move = [by](report_fields& in, int field, int n) {
    in.put(field, n, std::to_string(in.number(field, n) + by));
  };
  for (int n = 1; n <= d.lines(column); ++n)
    if (n != except && d.number(column, n) >= from) move(d, column, n);
  for (subtotal_page& page : d.pages)
    for (int n = 1; n <= page.lines(item_column); ++n)
      if (place_of_item(page, n) >= from) move(page, item_column, n);
}

// The first column at `from` or behind it, but for that of `except`; 0: there is none.
static int next_column(const report_definition& d, int from, int except) {
  int next = 0;
  for (int n = 1; n <= d.lines(column); ++n)
    if (const int at = d.number(column, n); n != except && at >= from && (!next || at < next)) next = at;
  return next;
}

// The next column stays where it is while there is room, unless it stood right behind this one.
void make_room(report_definition& d, int line, int end_before) {
  const int from = d.number(column, line), end = end_of_item(from, shape_in_column(d, line)),
            next = next_column(d, from, line);
  if (from > 0 && next && (next < end || next == end_before)) move_columns(d, next, end - next, line);
}

// Whether an item of a subtotal still stands alone when all from `next` on moves. A long text goes on below.
static bool has_room(const subtotal_page& page, int n, int next, int by) {
  constexpr int least_of_text = 8;
  const std::string shape = without_style(page.text(item_mask, n));
  const int end = page.number(item_column, n) + (shape == any_text ? least_of_text : length_of(shape));
  for (int other = 1; other <= page.lines(item_column); ++other)
    if (page.text(item_row, other) == page.text(item_row, n) && place_of_item(page, other) >= next &&
        page.number(item_column, other) + by <= end)
      return false;
  return true;
}

// The column takes its room along, unless a subtotal needs that for more than the column's total.
void close_up_column(report_definition& d, const report_definition& before, int gone) {
  const int from = before.number(column, gone), next = next_column(d, from, 0), by = from - next;
  if (!from || !next) return;
  const std::string its_total = trimmed(before.text(total, gone));
  for (const subtotal_page& page : d.pages)
    for (int n = 1; n <= page.lines(item_column); ++n) {
      const int at = place_of_item(page, n);
      const bool goes_too = !its_total.empty() && names_variable(page.text(item_data, n), its_total);
      if (at >= from && at < next && !goes_too && !has_room(page, n, next, by)) return;
    }
  move_columns(d, next, by, 0);
}
