// A live picture of the printed page, on the pages where it is laid out: its cells, the header, the columns
// with a sample line, and the subtotals.
#include <utility>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "designer.h"
#include "keyin/keyin.h"
#include "keyin/markup.h"
#include "picformat/picformat.h"
#include "platform/drawing.h"
#include "platform/windows.h"
#include "prompt_entry.h"
#include "screen/screen.h"
#include "slotio/items.h"

using namespace report_field;

namespace {

// The screen pages with a preview. The labels in place_of_preview have one entry for each page of
// this range, so both must change together.
constexpr int first_page = 2, last_page = 4;
// Positions are multiplied out before they are divided by 100, so that rounding at small scales
// doesn't add up from cell to cell.
constexpr int cell_width = 8, cell_depth = 14, numbers_width = 19;  // pixels at 100 percent
constexpr int last_column = 4920;
// `corner` differs from the other colours here on purpose: paint_page reads it back from the
// screen to learn whether the picture is still there.
constexpr colour paper = rgb(252, 253, 254), row_line = rgb(232, 236, 241), strong_line = rgb(205, 212, 221),
                 ruler_ground = rgb(240, 244, 248), faint_ink = rgb(110, 122, 138), ink = rgb(28, 38, 50),
                 subtotal_ink = rgb(36, 99, 176), corner = rgb(204, 212, 222), room = rgb(224, 234, 246);

// The geometry of one painting. Columns and rows count from 0 here, but from 1 in the report,
// hence the many "- 1" in the calls below.
struct view {
  device_context* dc;
  box area;
  int across, down;  // percent
  int first_column, first_row;
  int letters;  // their height

  // Takes fractions, for the middle of a cell. Unscrolled at 100 percent, column 10 lies 19 + 80 =
  // 99 pixels behind the left edge; at 50 percent, 49.
  int x_of(double column) const {  // from 0
    return area.x + (numbers_width + static_cast<int>((column - first_column) * cell_width)) * across / 100;
  }
  // The added 1 leaves a row free for the ruler: the first row shown begins 14 pixels down at 100
  // percent.
  int y_of(int row) const { return area.y + (row - first_row + 1) * cell_depth * down / 100; }  // from 0
  // One more than fits, for the row that is cut off at the edge: a depth of 280 at 100 percent
  // gives 21. Neither scale may be 0 here or in columns(); view_in sees to that.
  int rows() const { return area.depth * 100 / (cell_depth * down) + 1; }
  int columns() const { return area.width * 100 / (cell_width * across) + 1; }
};

// Sets letters and ink for as long as it lives, then puts back the whole former style, so these
// may be nested. A negative `smaller` makes the letters larger.
struct letters_for {
  text_style before;
  device_context* dc;
  letters_for(const view& v, colour c, int smaller = 0) : before(style_of(v.dc)), dc(v.dc) {
    style_of(dc) = {.face = find_font({.height = v.letters - smaller}), .ink = c};
  }
  ~letters_for() { style_of(dc) = before; }
};

// From back to front: paper, the strips for the numbers, lines, numbers, and at last the corner.
void paint_cells(const view& v) {
  fill_box(v.dc, v.area, find_brush(paper));
  const int ruler = v.y_of(v.first_row), left = v.x_of(v.first_column);
  fill_box(v.dc, {v.area.x, v.area.y, v.area.width, ruler - v.area.y}, find_brush(ruler_ground));
  fill_box(v.dc, {v.area.x, v.area.y, left - v.area.x, v.area.depth}, find_brush(ruler_ground));
  for (int n = 0; n < v.rows(); ++n) {
    // Counted from the top of the paper and not of the window, so that strong lines move along
    // when it is scrolled: with first_row 4 the third line is strong.
    const bool strong = (v.first_row + n) % 6 == 0;
    fill_box(v.dc, {left, v.y_of(v.first_row + n), v.area.width, 1},
             find_brush(strong ? strong_line : row_line));
  }
  for (int n = 0; n < v.columns(); ++n) {
    const bool strong = (v.first_column + n) % 10 == 0;
    // Below 80 percent a cell is narrower than 7 pixels, and only each tenth line is drawn.
    if (strong || v.across >= 80)
      fill_box(v.dc, {v.x_of(v.first_column + n), ruler, 1, v.area.depth},
               find_brush(strong ? strong_line : row_line));
  }
  const letters_for small(v, faint_ink, 2);
  const auto number_at = [&](int number, double column) {
    const std::string text = std::to_string(number);
    put_text(v.dc, v.x_of(column) - width_of(v.dc, text.c_str()) / 2, v.area.y + 1, text.c_str());
  };
  if (!v.first_column) number_at(1, 0.5);
  // Starts at the first multiple of five behind first_column: 7 gives 10. With 4 it gives 5, whose
  // cell is the leftmost one shown; that number is left out, as it is centred and could reach into
  // the strip of the rows.
  for (int n = v.first_column / 5 * 5 + 5; n < v.first_column + v.columns(); n += 5)
    if (n > v.first_column + 1) number_at(n, n - 0.5);
  for (int n = 1; n < v.rows(); ++n) {
    // Two digits are shown, to suit the narrow strip: row 107 reads "07", and row 100 "00".
    const int row = (v.first_row + n) % 100;
    const std::string text = (row < 10 ? "0" : "") + std::to_string(row);
    put_text(v.dc, v.area.x + 3, v.y_of(v.first_row + n - 1) + 1, text.c_str());
  }
  // What is painted later is clipped to the right of this strip, so the pixel lasts until
  // something else paints over the picture.
  fill_box(v.dc, {v.area.x, v.area.y, 1, 1}, find_brush(corner));
}

// Each field shows as so many "x".
std::string sample_of(const masked_item& i) {
  constexpr std::size_t longest = 500;
  const std::string mask = as_markup(i.mask);
  return fill_mask(mask.c_str(), longest, [&](std::string_view field) {
    // A text has no length of its own and takes its room, within limits: a room of 60 shows 24
    // letters, one of 2 shows 4. Other fields keep the length they have in the mask.
    const std::size_t length = field == "~" ? std::clamp(i.room, 4, 24) : field.size();
    return std::string(length, 'x');
  });
}

// `row` counts from 0, `i.column` from 1. Rows out of sight are dropped here, since one above the
// first would land on the ruler; what is too far left or right is left to the clipping.
void paint_item(const view& v, const masked_item& i, int row) {
  if (row < v.first_row || row >= v.first_row + v.rows()) return;
  const int y = v.y_of(row), depth = cell_depth * v.down / 100;
  if (i.rule.length) {
    for (const int at : {depth / 2, depth / 2 + 3})
      if (at == depth / 2 || i.rule.twofold)
        fill_box(v.dc, {v.x_of(i.column - 1), y + at, i.rule.length * cell_width * v.across / 100, 1},
                 find_brush(ink));
    return;
  }
  // Plain words show as they are; a mask with data or with a field in it shows as a sample.
  const std::string text =
      i.has_value || i.mask.find_first_of("#~") != std::string::npos ? sample_of(i) : as_markup(i.mask);
  const marked_look look{.percent = v.across, .emphasis = ink, .link = subtotal_ink, .strong = true};
  // This first call is for the width in pixels, which must be known before a text can be set to
  // the right or centred.
  const int width = draw_marked(v.dc, text.c_str(), {}, look).width;
  const double length =
      without_style(i.mask) == "~" ? std::max(i.room, 1) : printed_length(as_markup(i.mask));
  if (i.has_value) {  // letters are narrower than cells: the room itself tells where the next column may
                      // begin
    const int left = v.x_of(i.column - 1);
    // Has to come before the letters, which it would cover.
    fill_box(v.dc, {left, y + 1, v.x_of(i.column - 1 + length) - left, depth - 1}, find_brush(room));
  }
  // Column 11 with a length of 6 fills the cells from 10 up to 16: a text at the right ends at
  // x_of(16), a centred one has its middle at x_of(13).
  const int x = i.justify == 'R'   ? v.x_of(i.column - 1 + length) - width
                : i.justify == 'C' ? v.x_of(i.column - 1 + length / 2) - width / 2
                                   : v.x_of(i.column - 1);
  draw_marked(v.dc, text.c_str(), {x, y, v.area.x + v.area.width - x, depth}, look);
}

void paint_header(const view& v, const report_definition& d, const page_layout& page) {
  for (const header_item& i : page.header) {
    masked_item item{.column = i.column,
                     .mask = d.text(head_mask, i.line),
                     .has_value = !d.text(head_data, i.line).empty()};
    item.rule = rule_in(item.mask);
    if (!item.rule.length) item.rule = rule_in(d.text(head_data, i.line));
    const int length = item.rule.length ? item.rule.length : printed_length(as_markup(item.mask));
    // With 'A' the item stays in its own column; 'R' and 'C' replace that by one reckoned from the
    // page's width. For a width of 80 and a length of 10 these are 71 and 36.
    if (i.alignment != 'A') item.justify = i.alignment;
    if (i.alignment == 'R') item.column = page.width - length + 1;
    if (i.alignment == 'C') item.column = (page.width - length) / 2 + 1;
    paint_item(v, item, i.row - 1);
  }
}

void paint_body(const view& v, const report_definition& d, const page_layout& page) {
  for (const masked_item& i : page.columns) {
    const std::vector<std::string> titles = parted(d.text(heading, i.item), '\\');
    const std::string shape = as_markup(i.mask);
    const int width = shape == "~" ? i.room : printed_length(shape);
    const char where = justification(d.text(heading_justify, i.item));
    // A heading is split at its backslashes, and its first three parts get a row each.
    for (std::size_t n = 0; n < titles.size() && n < 3; ++n) {
      const int length = printed_length(as_markup(titles[n]));
      masked_item title{.column = i.column, .justify = where, .mask = titles[n], .has_value = false};
      // Moves the title by whole cells; paint_item then aligns its letters within them. In a
      // column of 10, a title of 4 moves by 6 for 'R' and by 3 for 'C'. One that is longer than
      // its column moves to the left instead.
      if (where == 'R') title.column += width - length;
      if (where == 'C') title.column += (width - length) / 2;
      paint_item(v, title, page.title_row - 1 + static_cast<int>(n));
    }
    paint_item(v, i, page.first_body_row - 1);
  }
}

// `row` is the last row in use, counted from 0. With a first body row of 8 the sample line is at
// 7, and the first caption at 9. If its items reach down to their row 2, the next caption is at
// 12.
void paint_subtotals(const view& v, const report_definition& d, int row) {
  for (std::size_t n = 0; n < d.pages.size(); ++n) {
    const subtotal_page& page = d.pages[n];
    // Blank pages take no room, yet they count: the captions keep the numbers of their pages.
    if (is_blank_page(page)) continue;
    ++row;
    {
      const letters_for blue(v, subtotal_ink);
      const int y = v.y_of(row) + cell_depth * v.down / 200;
      // The caption doesn't pass through paint_item, so it needs this check of its own to stay off
      // the ruler.
      if (row >= v.first_row) {
        fill_box(v.dc, {v.x_of(v.first_column), y, v.area.width, 1}, find_brush(strong_line));
        const std::string name = " Subtotal " + std::to_string(n + 1) + " ";
        const int x = v.x_of(v.first_column + 2), width = width_of(v.dc, name.c_str());
        // Wipes out the line behind the name, so the order of line, box and text matters.
        fill_box(v.dc, {x, v.y_of(row) + 1, width, cell_depth * v.down / 100 - 1}, find_brush(paper));
        put_text(v.dc, x, v.y_of(row), name.c_str());
      }
    }
    int last = 0;
    for (const int item : order_subtotal_items(page)) {
      // An item without a row is shown in the first.
      const int own_row = std::max(page.number(item_row, item), 1);
      paint_item(v, subtotal_item(d, page, item), row + own_row);
      last = std::max(last, own_row);
    }
    row += last;
  }
}

void paint_all(const view& v, const report_definition& d) {
  const paint_scope together(v.dc);
  const clip_scope clip(v.dc);
  clip_to(v.dc, v.area);
  paint_cells(v);
  const int left = v.x_of(v.first_column);  // what is scrolled out must not cover the numbers of the rows
  clip_to(v.dc, {left, v.area.y, v.area.x + v.area.width - left, v.area.depth});
  const letters_for usual(v, ink);
  const page_layout page = lay_out_page(d);
  // An export is shown as its columns alone, without header and subtotals.
  if (!d.begins(report_field::exports, 'Y')) paint_header(v, d, page);
  paint_body(v, d, page);
  if (!d.begins(report_field::exports, 'Y')) paint_subtotals(v, d, page.first_body_row);
}

// What the user is typing counts already.
report_definition definition_as_typed() {
  const PWS* const task = current_pws();
  report_definition d = definition_on_screen();
  const int prompt = task->curprompt, line = std::max<int>(task->curline, 1);
  // This and the next line rely on the order of the field numbers: those from `controls` to
  // `item_justify` belong to a subtotal page, the others to the report itself.
  const bool in_page = prompt >= controls && prompt <= item_justify;
  if (prompt < title || prompt >= count || (prompt >= page && prompt < controls)) return d;
  if (!in_page) {
    if (d.text(prompt, line) != task->edit_text) d.put(prompt, line, task->edit_text);
    return d;
  }
  const std::size_t shown = std::max(std::atoi(screen_text(page_shown).c_str()), 1);
  // The user may be typing into a subtotal page that the definition doesn't hold yet. Without this
  // the index below would be out of range.
  if (d.pages.size() < shown) d.pages.resize(shown);
  if (d.pages[shown - 1].text(prompt, line) != task->edit_text)
    d.pages[shown - 1].put(prompt, line, task->edit_text);
  return d;
}

// Null on a page without a preview, which callers take as the sign to do nothing.
const prompt_entry* place_of_preview() {
  const int page = screen_page(0);
  if (page < first_page || page > last_page) return nullptr;
  // In the order of the pages: 2 has w1, 3 has w3 and 4 has w2.
  constexpr const char* labels[] = {"w1", "w3", "w2"};
  return current_pws()->entry(find_label(labels[page - first_page]));
}

view view_in(device_context* dc, const box& area) {
  const PWS* const task = current_pws();
  // A scale of 0 counts as 100 percent; the view divides by both.
  const int across = task->scale_x ? task->scale_x : 100, down = task->scale_y ? task->scale_y : 100;
  const designer_state& s = state();
  // Letters follow the smaller scale, to fit their cells both ways, but stay 8 high at least: 13
  // at 100 percent, and 8 instead of 6 at 50.
  return {
      dc, area, across, down, s.scroll_column, s.scroll_row, std::max(13 * std::min(across, down) / 100, 8)};
}

// What the picture depends on. A record of the screen is cheaper to join than to paint.
std::string key_of(const report_definition& d, const view& v) {
  std::string key = std::to_string(v.area.x) + "," + std::to_string(v.area.y) + "," +
                    std::to_string(v.area.width) + "," + std::to_string(v.area.depth) + "," +
                    std::to_string(v.first_column) + "," + std::to_string(v.first_row);
  const auto add = [&](const report_fields& in, int first, int last) {
    // The two separators keep fields and lines apart, or text that moved from one line to the next
    // could give the same key.
    for (int field = first; field <= last; ++field) key += '\1' + joined(in.items[field], '\2');
  };
  add(d, page_width, page_width);
  add(d, report_field::exports, report_field::exports);
  add(d, head_row, heading_justify);
  for (const subtotal_page& shown : d.pages) add(shown, controls, item_justify);
  return key;
}

}

// Called when idle as well as after changes, so it has to be cheap when nothing is new: it joins
// the key, reads one pixel, and paints only if either tells that the picture is out of date.
int paint_page() {
  PWS* const task = current_pws();
  designer_state& s = state();
  const prompt_entry* place = place_of_preview();
  if (!place || s.busy || s.margins || !task->output_dc) return 0;
  // Held until the return, so that reading the pixel and painting are under the same lock.
  const lock_scope hold(task->dc_lock);
  const prompt_descriptor& b = place->patch;
  const view v = view_in(task->output_dc, {b.x, b.y, b.width, b.depth});
  const report_definition d = definition_as_typed();
  std::string key = key_of(d, v);
  // The framework paints its own ground over the picture now and then.
  const bool stands = colour_at(v.dc, b.x, b.y) == corner;
  if (stands && key == s.painted) return 0;
  paint_all(v, d);
  s.painted = std::move(key);
  return 0;
}

int idle_paint() { return paint_page(); }

// From page to page where the report is laid out.
int nextpage() {
  PWS* const task = current_pws();
  const int shown = screen_page(0);
  // Next leads up to page 4, and previous down to page 2. Beyond these the event is left as it is.
  const int wanted = task->reqevent == field_event::next_page && shown <= 3      ? shown + 1
                     : task->reqevent == field_event::previous_page && shown > 2 ? shown - 1
                                                                                 : 0;
  if (!wanted) return 0;
  screen_page(wanted);
  // Takes the event back, as the change of page is done.
  task->reqevent = field_event::none;
  return paint_page();
}

// "+" and "-" typed into a place or size step it.
int plus_minus() {
  PWS* const task = current_pws();
  const int sign = task->input.exit_key;
  if (sign != '+' && sign != '-') return 0;
  const int line = std::max<int>(task->curline, 1);
  // Stays at 1 or above: an empty field becomes 1 with either key, and "-" leaves a 1 as it is.
  const int value =
      std::max(std::atoi(screen_text(task->curprompt, line).c_str()) + (sign == '+' ? 1 : -1), 1);
  occ_put_text2(0, task->curprompt, line, std::to_string(value).c_str());
  note_change();
  go_to(task->curprompt, line);
  return 0;
}

// Dragging -------------------------------------------------------------------------------------------------

// The paper follows the mouse. `moved` is asked for each step, until the button is let go.
void follow_mouse(const std::function<void(int x, int y)>& moved) {
  PWS* const task = current_pws();
  // The usual handling of the mouse is off while dragging, and each way out of the loop passes the
  // line that restores it.
  const std::uint8_t mouse = std::exchange(task->mouse_mode, mouse_use::nothing);
  int x = task->mousex, y = task->mousey;
  // Moves and empty reads keep the loop going; any other code ends it.
  for (int code = key::mouse_move; code == key::mouse_move || code == key::none;) {
    inp_vals nothing;
    code = getachar(&nothing);
    if (task->has(flag::closed) || task->has(flag::end_screen)) break;
    if (code != key::mouse_move) continue;
    // Passes the distance since the last step, not since the start, so callers have to add up.
    moved(task->mousex - x, task->mousey - y);
    x = task->mousex;
    y = task->mousey;
  }
  task->mouse_mode = mouse;
}

static void scroll_with_mouse(const std::function<void()>& paint) {
  designer_state& s = state();
  const PWS* const task = current_pws();
  const int across = cell_width * (task->scale_x ? task->scale_x : 100),
            down = cell_depth * (task->scale_y ? task->scale_y : 100);
  // In hundredths of a pixel, and kept between the steps, so that small moves add up. At 100
  // percent a column is 800 of these: three moves of 3 pixels make 900 and scroll by one column,
  // where each alone would round to none.
  int x = s.scroll_column * across, y = s.scroll_row * down;
  follow_mouse([&](int dx, int dy) {
    // Subtracted, for the paper goes with the mouse: dragging to the right brings back earlier
    // columns. Rows have no lower end, columns do.
    x = std::clamp(x - 100 * dx, 0, last_column * across);
    y = std::max(y - 100 * dy, 0);
    s.scroll_column = x / across;
    s.scroll_row = y / down;
    paint();
  });
}

int drag_window() {
  const PWS* const task = current_pws();
  const prompt_entry* place = is_screen("RG REPORT") ? place_of_preview() : nullptr;
  if (!place) return is_screen("RG_REPORT") ? arrow_keys() : 0;
  const prompt_descriptor& b = place->patch;
  const bool inside = task->mousex >= b.x && task->mousex < b.x + b.width && task->mousey >= b.y &&
                      task->mousey < b.y + b.depth;
  if (inside) scroll_with_mouse([] { paint_page(); });
  return 0;
}

// Margins --------------------------------------------------------------------------------------------------

// The page as wide as the window, until Esc.
int change_margins() {
  PWS* const task = current_pws();
  designer_state& s = state();
  if (!place_of_preview() || s.margins || !task->task_window) return 0;
  unhelp();
  const device_size window = size_of(task->output_dc);
  constexpr int border = 10;
  const box place{border, border, window.width - 2 * border, window.depth - 2 * border};
  const report_definition d = definition_as_typed();
  layer* const over = add_layer(task->task_window, place);
  device_context* const dc = create_layer_context(over);
  // Keeps paint_page from painting while the layer is up, and this function from being entered
  // twice.
  s.margins = true;
  const auto paint = [&] {
    const int foot = 24 * (task->scale_y ? task->scale_y : 100) / 100;
    // The layer has a context of its own, so the view begins at 0, 0. The foot is left out of it,
    // for the line about Esc.
    const view v = view_in(dc, {0, 0, place.width, place.depth - foot});
    paint_all(v, d);
    fill_box(dc, {0, place.depth - foot, place.width, foot}, find_brush(ruler_ground));
    const letters_for usual(v, ink, -3);
    put_text(dc, border, place.depth - foot + 3, "[Esc] to Continue");
    outline_box(dc, {0, 0, place.width, place.depth}, find_pen(strong_line));
  };
  const std::uint8_t mouse = std::exchange(task->mouse_mode, mouse_use::nothing);
  paint();
  for (int code = 0; code != key::esc && !task->has(flag::closed) && !task->has(flag::end_screen);) {
    inp_vals nothing;
    code = getachar(&nothing);
    // scroll_with_mouse reads keys itself until the dragging ends; then this loop goes on waiting.
    if (code == key::mouse_down) scroll_with_mouse(paint);
    if (code == key::f9 || code == key::refresh) break;
  }
  task->mouse_mode = mouse;
  s.margins = false;
  // The context goes before the layer that it was made for.
  destroy_context(dc);
  remove_layer(over);
  // With the flag down and the key forgotten, paint_page paints anew even if the report is the
  // same. Both must come before the call.
  s.painted.clear();
  return paint_page();
}
