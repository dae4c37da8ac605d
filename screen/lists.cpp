// Lists: columns that show the same lines, the bar on the current line, and the cell that the cursor is in.
#include <utility>
#include "global_record.h"
#include "kelhue/kelhue.h"
#include "keyin/keyin.h"
#include "mouse.h"
#include "platform/drawing.h"
#include "prompts.h"
#include "screen.h"
#include "slotio/slotio.h"
#include "tables/screen.h"

using columns = ::screen::text;

namespace {

const prompt_entry& head_of_list(const PWS* task, const prompt_entry& p) {
  const prompt_entry* head = task->entry(p.group_head);
  return head ? *head : p;
}

bool under_bar(const painted_prompt& q, int line) {
  const PWS* task = q.task;
  return task->bar_state && q.entry.group_head && task->bar_prompt == q.entry.group_head &&
         task->bar_line == line;
}

// The bar has the colour that stands around the current field, only lighter.
colour ground_of(const painted_prompt& q, int line, const colour_block& colours) {
  if (!under_bar(q, line)) return colours.lower;
  return mixed(plain_colour(q.task->colours[task_look::current_line].fill), plain_colour(colours.lower), 45);
}

// All of a column's line, up to the lines between the columns.
box cell_of(const painted_prompt& q, int row) {
  const prompt_descriptor& d = q.entry.mask;
  const auto has_line = [&](int s) { return (d.normal_look & box_look::edge(box_look::plain, s)) != 0; };
  line_box at;
  get_display_xywd(0, 0, &d, q.entry.lines_shown, row, &at);
  const int left = has_line(side::left), right = has_line(side::right);
  return {d.x + left, at.y, d.width - left - right, at.depth};
}

// A list that belongs to no group is a text of several lines: one field, lit as a whole.
bool is_text(const painted_prompt& q) { return !q.entry.group_head; }

colour_block colours_of(const painted_prompt& q) {
  if (is_text(q) && q.in_current_look()) return q.task->colours[task_look::current_line];
  return line_colours(q);
}

void paint_line(const painted_prompt& q, int line, const colour_block& colours) {
  const int row = line - q.task->window_start + 1;
  if (row < 1 || row > q.entry.lines_shown) return;
  if (!is_text(q) && (!q.on_wallpaper() || under_bar(q, line)))
    fill_box(q.task->output_dc, cell_of(q, row), want_brush(ground_of(q, line, colours)));
  const flag_scope on_its_ground(q.task, flag::over_picture);
  shown_line(q, colours).put(line, row);
}

void paint_ground(const painted_prompt& q, const colour_block& colours) {
  const prompt_descriptor& d = q.entry.mask;
  colour_block box = colours;
  if (!is_text(q)) box.fill = box.upper = colours.lower;
  DisplayPrompt(paint::data | (is_text(q) ? q.mode & paint::any_current : paint::inner_ground), &d, &box, "",
                q.number, 0);
  line_box at;
  get_display_xywd(0, 0, &d, q.entry.lines_shown, 1, &at);
  if (!at.gap) return;
  want_brush(colours.accent);
  // What is left below the last line looks like the beginning of another.
  const int bottom = d.y + d.depth - d.frame_bottom;
  for (int y = at.y + at.depth; y + at.gap < bottom; y += at.depth + at.gap)
    draw_line(at.gap, d.x, y, d.x + d.width, y);
}

// Every column of the list that shows.
template <class Each>
void each_column(PWS* task, int head, int mode, const Each& each) {
  for (int n = head; n && n <= task->maxprompt && task->entry(n)->group_head == head; ++n) {
    const painted_prompt q(task, n, mode);
    if (is_scroll_bar(q.entry) || !appears(q)) continue;
    const beside_big_prompt around(q);
    each(q);
  }
}

}

int top_line_of(const PWS* task, const prompt_entry& p) {
  return std::max<int>(head_of_list(task, p).top_line, 1);
}

// Lists scroll as far as the current line needs it.
bool bring_into_view(const painted_prompt& q) {
  PWS* const task = q.task;
  const int top = top_line_of(task, q.entry), lines = q.entry.lines_shown, line = task->curline;
  task->window_start = static_cast<std::uint16_t>(top);
  if (!q.in_current_look() || line <= 0 || (line >= top && line < top + lines)) return false;
  const int now = line < top ? line : line - lines + 1;
  const int head = q.entry.group_head ? q.entry.group_head : q.number;
  task->entry(head)->top_line = static_cast<std::int16_t>(now);
  task->window_start = static_cast<std::uint16_t>(now);
  occ_put_text2(task->screen_record, columns::top_line, head, std::to_string(now).c_str());
  return true;
}

void paint_list_line(const painted_prompt& q, int line) {
  if (!q.is_list()) return;
  q.task->window_start = static_cast<std::uint16_t>(top_line_of(q.task, q.entry));
  paint_line(q, line, colours_of(q));
}

static void paint_lines(const painted_prompt& q) {
  const colour_block colours = colours_of(q);
  paint_ground(q, colours);
  if (q.on_wallpaper()) display_wallpaper(q.number, 1);
  const int top = q.task->window_start, rows = q.mode & paint::numbers ? 1 : q.entry.lines_shown;
  const int filled = std::min(q.task->work_record ? occ_count(0, q.number) - top + 1 : 0, rows);
  const flag_scope layout(q.task, flag::page_layout, q.entry.flags2 & prompt_flag2::page_layout);
  for (int row = 1; row <= rows; ++row)
    if (row <= filled || under_bar(q, top + row - 1) || q.mode & paint::numbers)
      paint_line(q, top + row - 1, colours);
}

// The cell with the cursor: a field of its own on the bar.
static void paint_cell(const painted_prompt& q) {
  PWS* const task = q.task;
  const int row = task->curline - task->window_start + 1;
  if (row < 1 || row > q.entry.lines_shown) return;
  const colour_block colours = task->colours[task_look::current_line];
  if (!is_text(q))
    fill_box(task->output_dc, cell_of(q, row), want_brush(ground_of(q, task->curline, colours)));
  DisplayPrompt(paint::data | paint::current | paint::one_line, &q.entry.mask, &colours, "", q.number, row);
  const flag_scope on_its_ground(task, flag::over_picture, is_text(q));
  shown_line line(q, colours);
  line.field.lit = true;
  line.put(task->curline, row);
}

void paint_column(const painted_prompt& q) {
  PWS* const task = q.task;
  const bool moved = bring_into_view(q);
  if (moved && !is_text(q)) {
    each_column(task, q.entry.group_head, paint::data,
                [](const painted_prompt& column) { paint_lines(column); });
  } else if (!(q.mode & paint::one_line && q.mode & paint::group_pass) || moved) {
    paint_lines(q);
  } else {
    paint_list_line(q, task->curline);
  }
  if (q.mode & (paint::current | paint::enter) && task->curline) paint_cell(q);
}

// The bar --------------------------------------------------------------------------------------------------

static void paint_bar_line(PWS* task, int head, int line) {
  const paint_scope together(task->output_dc);
  each_column(task, head, paint::data, [=](const painted_prompt& q) { paint_list_line(q, line); });
}

void hi_lo_bar(int on, int mode) {
  trace_scope trace(282);
  constexpr int here = 0x1A00;
  PWS* const task = current_pws();
  if (task->bar_busy || task->has(flag::in_group_pass) || task->has(flag::in_paint_loop) || !task->output_dc)
    return;
  if (!task->bar_state == !on) return;
  const lock_scope hold(task->dc_lock);
  task->bar_busy = 1;
  if ((mode & here) == here) {
    const prompt_entry* p = task->entry(task->curprompt);
    task->bar_prompt = p ? static_cast<std::uint16_t>(p->group_head) : 0;
    task->bar_line = task->curline;
  }
  const int head = task->bar_prompt, line = task->bar_line;
  task->bar_state = on && head;
  if (!on) task->bar_prompt = task->bar_line = 0;
  if (head) paint_bar_line(task, head, line);
  task->bar_busy = 0;
}

void leave_list(PWS* task) {
  const int column = std::exchange(task->lit_column, 0);
  task->shown_group = 0;
  hi_lo_bar(0, 0);
  if (column && column <= task->maxprompt) paint_label({task, column, paint::label});
}

// Around the cursor, a list shows where it is: the bar on its line, the heading of its column.
void follow_cursor(const painted_prompt& q) {
  PWS* const task = q.task;
  const std::uint16_t head = q.entry.group_head, column = task->lit_column;
  if (task->shown_group && task->shown_group != head) leave_list(task);
  task->same_group = head && task->shown_group == head;
  task->shown_group = head;
  task->lit_column = head ? q.number : 0;
  if (!head || !task->curline) return;
  if (!task->bar_state || task->bar_prompt != head || task->bar_line != task->curline) {
    hi_lo_bar(0, 0);
    const bool moved = bring_into_view(q);
    hi_lo_bar(1, 0x1A00);
    if (moved) each_column(task, head, paint::data, [](const painted_prompt& each) { paint_lines(each); });
  } else if (column && column != q.number) {
    paint_list_line({task, column, paint::data}, task->bar_line);
  }
  if (column && column != q.number && column <= task->maxprompt) paint_label({task, column, paint::label});
  connect_scrollbar();
}
