// Lists: columns that show the same lines, the bar on the current line, and the cell that the cursor is in.
#include <utility>
#include "keyin/keyin.h"
#include "mouse.h"
#include "platform/drawing.h"
#include "prompts.h"
#include "screen.h"
#include "slotio/slotio.h"
#include "tables/screen.h"

using columns = ::screen::text;

int top_line_of(const PWS* task, const prompt_entry& p) {
  const prompt_entry* head = task->entry(p.group_head);
  return std::max<int>((head ? *head : p).top_line, 1);
}

namespace {

// A list that belongs to no group is a text of several lines: one field, lit as a whole.
bool is_text(const painted_prompt& q) { return !q.entry.group_head; }

bool under_bar(const painted_prompt& q, int line) {
  return !is_text(q) && q.task->drawn_bar == list_line{q.entry.group_head, line};
}

int row_of(const painted_prompt& q, int line) {  // 0: out of sight
  const int row = line - top_line_of(q.task, q.entry) + 1;
  return row >= 1 && row <= q.entry.lines_shown ? row : 0;
}

// All of a column's line, up to the lines between the columns.
box cell_of(const painted_prompt& q, int row) {
  const prompt_descriptor& d = q.entry.mask;
  line_box at;
  get_display_xywd(0, 0, &d, q.entry.lines_shown, row, &at);
  const int left = std::min<int>(edge_width(d.normal_look, side::left), d.frame_left),
            right = std::min<int>(edge_width(d.normal_look, side::right), d.frame_right);
  return {d.x + left, at.y, d.width - left - right, at.depth};
}

// The bar has the colour that stands around the current field, only lighter.
void fill_cell(const painted_prompt& q, int line, const colour_block& colours) {
  const colour bar = mixed(q.task->colours[task_look::current_line].fill, colours.lower, 45);
  fill_box(q.task->output_dc, cell_of(q, row_of(q, line)),
           want_brush(under_bar(q, line) ? bar : colours.lower));
}

colour_block colours_of(const painted_prompt& q) { return data_colours(q, is_text(q) ? q.mode : 0); }

void put_line(const painted_prompt& q, int line, const colour_block& colours, bool lit, bool with_ground) {
  PWS* const task = q.task;
  const flag_scope ground(task, flag::over_picture, !with_ground);
  const flag_scope layout(task, flag::page_layout, q.entry.flags2 & prompt_flag2::page_layout);
  // The field editor counts the lines of a selection from here.
  const std::uint16_t cursors = std::exchange(task->window_start, top_line_of(task, q.entry));
  shown_line shown(q, colours);
  shown.field.lit = lit;
  shown.put(line, row_of(q, line));
  task->window_start = cursors;
}

void paint_separators(const painted_prompt& q, const colour_block& colours) {
  const prompt_descriptor& d = q.entry.mask;
  line_box at;
  get_display_xywd(0, 0, &d, q.entry.lines_shown, 1, &at);
  colour pair[] = {at.gap == 1 ? q.task->colours[task_look::line].accent : colours.light_40, colours.dark_40};
  if (at.gap == 2 && (d.normal_look | d.current_look) & box_look::grooves) std::swap(pair[0], pair[1]);
  const box cell = cell_of(q, 1);
  // What is left below the last line looks like the beginning of another.
  const int bottom = d.y + d.depth - d.frame_bottom;
  for (int y = at.y + at.depth; at.gap && at.depth > 0 && y + at.gap < bottom; y += at.depth + at.gap)
    for (int n = 0; n < at.gap; ++n)
      fill_box(q.task->output_dc, {cell.x, y + n, cell.width, 1}, want_brush(pair[n]));
}

void paint_ground(const painted_prompt& q, const colour_block& colours) {
  colour_block box = colours;
  if (!is_text(q)) box.fill = box.upper = colours.lower;
  DisplayPrompt(paint::data | (is_text(q) ? q.mode & paint::any_current : paint::inner_ground), &q.entry.mask,
                &box, "", q.number, 0);
  if (q.on_wallpaper()) display_wallpaper(q.number, 1);
  paint_separators(q, colours);
}

// Where the lines of a text or a report reach into each other, the first lies on top.
void paint_lines(const painted_prompt& q) {
  PWS* const task = q.task;
  const colour_block colours = colours_of(q);
  paint_ground(q, colours);
  const int top = top_line_of(task, q.entry), bar = task->drawn_bar.line;
  if (under_bar(q, bar) && row_of(q, bar)) fill_cell(q, bar, colours);
  const int held = task->work_record ? occ_count(0, q.number) - top + 1 : 0;
  const int rows = q.mode & paint::numbers ? 1 : std::min<int>(held, q.entry.lines_shown);
  const bool upwards = is_text(q) || q.is_report();
  for (int n = 0; n < rows; ++n) {
    const int line = top + (upwards ? rows - 1 - n : n);
    put_line(q, line, colours, is_text(q) && q.in_current_look() && line == task->curline, false);
  }
}

// The cell with the cursor: a field of its own on the bar.
void paint_cell(const painted_prompt& q, int line) {
  const int row = row_of(q, line);
  if (!row || is_text(q) || q.is_report()) return;
  const colour_block colours = data_colours(q, paint::current);
  fill_cell(q, line, colours_of(q));
  put_line(q, line, colours, true, true);
  DisplayPrompt(paint::data | paint::current | paint::one_line, &q.entry.mask, &colours, "", q.number, row);
}

// Every column of the list that shows.
template <class Each>
void each_column(PWS* task, int head, const Each& each) {
  for (int n = head; n && n <= task->maxprompt && task->entry(n)->group_head == head; ++n) {
    const painted_prompt q(task, n, paint::data);
    if (is_scroll_bar(q.entry) || !appears(q) || task->has(flag::painting_stopped)) continue;
    const beside_big_prompt around(q);
    each(q);
  }
}

}

// As the line is when the cursor isn't in this column.
static void paint_list_line(const painted_prompt& q, int line) {
  if (!q.is_list()) return paint_field(q);
  const int row = row_of(q, line);
  if (!row) return;
  if (is_unseen(q.entry.mask.normal_look)) return paint_lines(q);
  if (is_text(q) || q.on_wallpaper() || q.is_report()) {
    const clip_scope clip(q.task->output_dc);  // the ground isn't one colour
    clip_to(q.task->output_dc, cell_of(q, row));
    return paint_lines(q);
  }
  const colour_block colours = colours_of(q);
  fill_cell(q, line, colours);
  put_line(q, line, colours, false, false);
}

void paint_column(const painted_prompt& q) {
  const int line = q.task->curline;
  if (q.mode & paint::one_line && q.mode & paint::group_pass)
    paint_list_line(q, line);
  else
    paint_lines(q);
  if (q.mode & (paint::current | paint::enter)) paint_cell(q, line);
}

void scroll_to_line(const painted_prompt& q, int line) {
  PWS* const task = q.task;
  int top = top_line_of(task, q.entry);
  const bool moves = q.is_list() && line > 0 && !row_of(q, line);
  if (moves) top = line < top ? line : line - q.entry.lines_shown + 1;
  task->window_start = static_cast<std::uint16_t>(q.is_list() ? top : 1);
  if (!moves) return;
  const int head = is_text(q) ? q.number : q.entry.group_head;
  task->entry(head)->top_line = static_cast<std::int16_t>(top);
  occ_put_text2(task->screen_record, columns::top_line, head, std::to_string(top).c_str());
  if (is_text(q)) return paint_lines(q);
  each_column(task, head, [](const painted_prompt& column) {
    if (column.is_list()) paint_lines(column);
  });
  connect_scrollbar();
}

// The bar --------------------------------------------------------------------------------------------------

// Callers write bar_prompt and bar_line as they like; what has to be erased is known from drawn_bar.
static void move_bar(PWS* task, list_line to) {
  const list_line from = std::exchange(task->drawn_bar, to);
  task->bar_prompt = static_cast<std::uint16_t>(to.prompt);
  task->bar_line = static_cast<std::uint16_t>(to.line);
  task->bar_state = to.prompt != 0;
  if (from == to) return;
  const paint_scope together(task->output_dc);
  for (const list_line at : {from, to})
    each_column(task, at.prompt, [=](const painted_prompt& q) {
      if (q.is_list()) paint_list_line(q, at.line);
    });
}

void hi_lo_bar(int on, int mode) {
  trace_scope trace(282);
  PWS* const task = current_pws();
  if (task->has(flag::in_paint_loop) || !task->output_dc || (!on && !task->bar_state)) return;
  const lock_scope hold(task->dc_lock);
  list_line to{std::abs(static_cast<std::int16_t>(task->bar_prompt)), task->bar_line};
  if ((mode & paint::bar_at_cursor) == paint::bar_at_cursor) {
    const prompt_entry* p = task->entry(task->curprompt);
    to = {p ? p->group_head : 0, task->curline};
  }
  if (!on || to.prompt) move_bar(task, on ? to : list_line{});
}

// The cursor -----------------------------------------------------------------------------------------------

static void put_out_column(PWS* task, list_line was, bool heading) {
  if (!was.prompt || was.prompt > task->maxprompt) return;
  const painted_prompt q(task, was.prompt, paint::label | paint::data);
  if (!appears(q)) return;
  const beside_big_prompt around(q);
  paint_list_line(q, was.line);
  if (heading) paint_label(q);
}

// The list that the cursor was in.
static void leave_list(PWS* task) {
  task->shown_group = 0;
  move_bar(task, {});
  put_out_column(task, {std::exchange(task->lit_column, 0), task->lit_line}, true);
}

// Around the cursor, a list shows where it is: the bar on its line, the heading of its column.
void follow_cursor(const painted_prompt& q) {
  PWS* const task = q.task;
  const int head = q.entry.group_head;
  task->same_group = head && task->shown_group == head;
  if (!task->same_group) leave_list(task);
  if (!head) return;
  task->shown_group = static_cast<std::uint16_t>(head);
  const list_line now{q.number, task->curline};
  const list_line was{std::exchange(task->lit_column, now.prompt), std::exchange(task->lit_line, now.line)};
  const bool has_bar = !(task->entry(head)->flags & prompt_flag::look_3d) && !q.is_report();
  if (now.line) move_bar(task, has_bar ? list_line{head, now.line} : list_line{});
  if (was != now) put_out_column(task, was, was.prompt != now.prompt);
  if (now.line) connect_scrollbar();
}

void put_out_line(const painted_prompt& q, int line) {
  PWS* const task = q.task;
  if (!under_bar(q, line) && list_line{task->lit_column, task->lit_line} != list_line{q.number, line}) {
    const beside_big_prompt around(q);
    paint_list_line(q, line);
  } else if (task->shown_group == q.entry.group_head) {
    leave_list(task);
  } else {
    move_bar(task, {});
  }
}
