/*
 * Lays out a pick list in a layer over the task's window, paints it there, and tells which row,
 * column or part of the track lies under a place of the window. lay_out comes first: it sets the
 * row depth, the rows in sight, the columns and the layer, and paint draws with these. The
 * questions about places use the same numbers, and those about the thumb also need what the last
 * paint left in thumb_place. Whoever changes the geometry in one of them must change it in the
 * others.
 */
#include "list_view.h"

#include <utility>
#include "kelhue/kelhue.h"
#include "list_cells.h"

// Scrolls no further than it must: with 10 rows in sight from row 0, moving to row 12 makes row 3
// the first. An empty list gives row 0, which then doesn't exist, so callers have to look at
// count().
void list_view::move_to(int row) {
  marked = std::clamp(row, 0, std::max(count() - 1, 0));
  scroll_to(std::clamp(top, marked - std::max(rows, 1) + 1, marked));
}

// Its place -------------------------------------------------------------------------------------------------

font* list_view::letters(bool strong) const {
  return find_font({.height = row_depth * 8 / 10, .weight = strong ? 700 : 400});
}

// The first rows tell how wide the columns should be; later ones would only make them jump. But a figure that
// comes into sight always gets its room.
void list_view::measure() {
  constexpr int enough_rows = 200;
  // A context of its own, because the layer is only made once the widths are known.
  device_context* dc = create_context(0, 0);
  style_of(dc).face = letters(false);
  const int cells = std::min<int>(list->column_count, std::size(list->widths));
  needed.resize(cells);
  const auto make_room = [&](int n, const std::string& text) {
    needed[n] = std::max(needed[n], cell_width(dc, text, list->formats[n]));
  };
  const int first_rows = std::min(count(), enough_rows);
  for (int n = 0; n < cells; ++n) {
    make_room(n, list->titles[n] ? list->titles[n] : "");
    // Goes on from where the last call stopped, so that each new batch of rows costs only its own
    // measuring.
    for (int row = measured; row < first_rows; ++row) make_room(n, list->rows[row].cells[n]);
    for (int row = top; is_figure(list->formats[n]) && row < std::min(top + rows, count()); ++row)
      make_room(n, list->rows[row].cells[n]);
  }
  measured = std::max(measured, first_rows);
  destroy_context(dc);
}

// Each is as wide as it was asked for or as its texts need. In a narrow window they first give up what they
// don't need, then the widest text does: a figure is never cut.
void list_view::fit_columns(int percent, int margin) {
  columns.clear();
  for (int n = 0; n < static_cast<int>(needed.size()); ++n)
    if (!(list->formats[n] & pick_format::hidden) && list->widths[n])
      columns.push_back({n, 0, std::max(list->widths[n] * percent / 100, needed[n])});
  // The margins are one before each column and two behind the last, just as lay_out adds them up
  // for the layer's width.
  int too_much = margin * (static_cast<int>(columns.size()) + 2) - window_place.width;
  for (const shown_column& c : columns) too_much += c.width;
  // What is compared first is the width beyond the need; only among equals does the width itself
  // count, and there a figure stands as 0.
  const auto can_spare = [&](const shown_column& c) {
    return std::pair(c.width - std::min(needed[c.cell], c.width),
                     is_figure(list->formats[c.cell]) ? 0 : c.width);
  };
  // One pixel at a time, so that the columns level out: with 30 and 10 to spare and 30 too much,
  // the first gives 20, then both give 5.
  for (; too_much > 0 && !columns.empty(); --too_much)
    --std::ranges::max_element(columns, {}, can_spare)->width;
  for (int x = margin; shown_column & c : columns) {
    c.x = x;
    x += c.width + margin;
  }
}

void list_view::lay_out(bool whole) {
  const box before = place;
  window_place = room_for_layers(task->task_window);
  const int percent = std::max<int>(task->scale_y, 50), margin = 10 * percent / 100;
  if (std::exchange(row_depth, 22 * percent / 100) != row_depth || !over) {
    // Widths measured for another list or in letters of another size are of no use, so the first
    // rows are measured again.
    needed.clear();
    measured = 0;
  }
  // Heading and titles take two rows, and the third leaves space for the lines of the frame. A
  // window 600 deep with rows of 22 has room for 24, which make a layer of 574.
  const int room = window_place.depth / row_depth - 3;
  const int most = std::clamp<int>(list->height ? list->height : 16, 1, std::max(room, 1));
  // With `most` at 16, a whole list of 2 rows gets 3 lines, one of 8 gets 8 and one of 40 gets 16.
  // While more may come it takes all 16, so that the layer needn't grow with them.
  rows = whole ? std::clamp(count(), std::min(most, 3), most) : most;
  marked = std::min(marked, std::max(count() - 1, 0));
  // `rows` may have changed, and with it the last possible top. This must precede measure, which
  // looks at the figures in sight.
  scroll_to(top);
  measure();
  fit_columns(percent, margin);
  const int right = columns.empty() ? 0 : columns.back().x + columns.back().width;
  place.width = std::min(std::max(right + 2 * margin, 220 * percent / 100), window_place.width);
  place.depth = first_row_y() + rows * row_depth + 1;
  place.x = window_place.x + (window_place.width - place.width) / 2;
  // Somewhat above the middle: of 250 left over, 100 are above and 150 below.
  place.y = window_place.y + std::max((window_place.depth - place.depth) * 2 / 5, 0);
  // An unchanged place keeps its layer and context; otherwise both are made anew.
  if (over && !std::memcmp(&before, &place, sizeof place)) return;
  close();
  over = add_layer(task->task_window, place);
  paper = create_layer_context(over);
}

void list_view::close() {
  if (!over) return;
  destroy_context(paper);
  remove_layer(std::exchange(over, nullptr));
}

// Painting --------------------------------------------------------------------------------------------------

void list_view::paint_cells(int y, const std::function<std::string(int)>& text, colour ink, bool strong) {
  style_of(paper).face = letters(strong);
  for (const shown_column& c : columns)
    paint_cell(paper, {c.x, y, c.width, row_depth}, text(c.cell), list->formats[c.cell], ink);
}

void list_view::paint_thumb(thumb t, colour ink) {
  // Emptied first, so that is_on_track finds nothing when there is no thumb.
  thumb_place = {};
  if (t.length >= 1) return;
  const int track = rows * row_depth, gutter = row_depth * 6 / 10, inset = gutter / 4;
  // At least one and a half rows, to be gripped easily, but shorter than the track so that it can
  // move. On a track of 220 with rows of 22, a tenth would be 22 and becomes 33.
  const int length = std::min(std::max(static_cast<int>(track * t.length), row_depth * 3 / 2), track - 1);
  thumb_place = {place.width - 1 - gutter, first_row_y() + static_cast<int>((track - length) * t.share + 0.5),
                 gutter, length};
  blend_box(paper, {thumb_place.x, first_row_y(), gutter, track}, ink, 20);
  blend_box(paper, {thumb_place.x + inset, thumb_place.y + inset, gutter - 2 * inset, length - 2 * inset},
            ink, 200);
}

void list_view::paint(const std::string& state, thumb t) {
  const paint_scope together(paper);
  const colour_block &plain = task->colours[task_look::line],
                     &current = task->colours[task_look::current_line];
  const colour frame = plain_colour(current.upper), ink = plain_colour(plain.text);
  fill_box(paper, {0, 0, place.width, place.depth}, find_brush(plain_colour(plain.lower)));
  fill_box(paper, {0, 0, place.width, row_depth}, find_brush(frame));
  style_of(paper).face = letters(false);
  const int left = columns.empty() ? 8 : columns[0].x;
  const int state_x = place.width - row_depth / 2 - width_of(paper, state.c_str());
  const std::string heading = *list->heading ? list->heading : task->first_caption;
  paint_cell(paper, {left, 0, state_x - left - (state.empty() ? 0 : row_depth / 2), row_depth}, heading, 0,
             plain_colour(plain.lower));
  // The box is wider than what is left of the row, so that rounding can't cut the state short.
  paint_cell(paper, {state_x, 0, place.width, row_depth}, state, 0, plain_colour(plain.lower));
  blend_box(paper, {0, row_depth, place.width, row_depth}, frame, 28);
  const auto title = [&](int n) { return cell_text(list->titles[n] ? list->titles[n] : ""); };
  paint_cells(row_depth, title, ink, false);
  for (int n = top; n < std::min(top + rows, count()); ++n) {
    const pick_row& row = list->rows[n];
    const int y = first_row_y() + (n - top) * row_depth;
    if (n == marked)
      fill_box(paper, {1, y, place.width - 2, row_depth}, find_brush(plain_colour(current.fill)));
    const auto cell = [&](int c) {
      if (list->formats[c] & pick_format::mark) return std::string(row.marked ? "\x95" : "");
      return row.cells[c];
    };
    // `marked` is the row with the bar, `row.marked` the user's mark on a row: the one changes the
    // ink, the other the weight of the letters.
    paint_cells(y, cell, n == marked ? plain_colour(current.text) : ink, row.marked);
  }
  paint_thumb(t, frame);
  outline_box(paper, {0, 0, place.width, place.depth}, find_pen(frame));
}

// What lies where -------------------------------------------------------------------------------------------

int list_view::column_at(int x) const {
  for (const shown_column& c : columns)
    if (x >= place.x + c.x && x < place.x + c.x + c.width) return c.cell;
  return -1;
}

int list_view::row_at(int x, int y) const {
  const int down = y - place.y - first_row_y();
  // Places above the rows must go before the division, which would round a small negative distance
  // to 0 and so give the first row in sight.
  if (x < place.x || x >= place.x + place.width || down < 0 || down >= rows * row_depth) return -1;
  const int row = top + down / row_depth;
  return row < count() ? row : -1;
}

bool list_view::is_on_track(int x, int y) const {
  return thumb_place.width && x >= place.x + thumb_place.x && x < place.x + place.width &&
         y >= place.y + first_row_y() && y < place.y + place.depth;
}

void list_view::grip_thumb(int y) {
  // The distance from the thumb's upper end is kept, so that it doesn't jump when it is gripped.
  grip = y - place.y - thumb_place.y;
  if (grip < 0 || grip >= thumb_place.depth) grip = thumb_place.depth / 2;
}

double list_view::share_at(int y) const {
  // The reverse of the reckoning in paint_thumb: a track of 220 and a thumb of 33 leave a way of
  // 187. At least 1, as it is divided by.
  const double way = std::max(rows * row_depth - thumb_place.depth, 1);
  return std::clamp((y - place.y - first_row_y() - grip) / way, 0.0, 1.0);
}

std::vector<int> list_view::searched_columns() const {
  std::vector<int> cells;
  // A figure is searched only if it is the first column taken; columns of marks are passed over
  // and don't count as first.
  for (const shown_column& c : columns)
    if (!(list->formats[c.cell] & pick_format::mark) && (cells.empty() || !is_figure(list->formats[c.cell])))
      cells.push_back(c.cell);
  return cells;
}
