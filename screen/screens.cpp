// Paints whole screens.
#include <utility>
#include "global_record.h"
#include "mouse.h"
#include "platform/drawing.h"
#include "prompts.h"
#include "screen.h"
#include "slotio/slotio.h"
#include "tables/screen.h"

using columns = ::screen::text;
static global_record& global = *get_global_record();

namespace {

bool overlap(const prompt_descriptor& d, int left, int top, int right, int bottom) {
  return d.width > 0 && d.depth > 0 && d.x < right && d.y < bottom && d.x + d.width > left &&
         d.y + d.depth > top;
}

// The window may be wider or deeper than the screen: what is left over has the ground of the labels.
void fill_edges(PWS* task) {
  const prompt_descriptor* largest = nullptr;
  for (int n = 1; n <= task->maxprompt; ++n) {
    const prompt_descriptor& d = task->entry(n)->patch;
    if (!largest || d.width * d.depth > largest->width * largest->depth) largest = &d;
  }
  const device_size window = size_of(task->output_dc);
  const brush* ground = want_brush(task->colours[task_look::display].fill);
  const box in = largest ? box{largest->x, largest->y, largest->width, largest->depth} : box{};
  const int right = in.x + in.width, bottom = in.y + in.depth;
  fill_box(task->output_dc, {0, 0, window.width, in.y}, ground);
  fill_box(task->output_dc, {0, in.y, in.x, in.depth}, ground);
  fill_box(task->output_dc, {right, in.y, window.width - right, in.depth}, ground);
  fill_box(task->output_dc, {0, bottom, window.width, window.depth - bottom}, ground);
}

// What of the window is to be painted; all of it when nobody has said.
struct asked_area {
  explicit asked_area(const PWS* task)
      : left(task->repaint_rect[0]),
        top(task->repaint_rect[1]),
        right(task->repaint_rect[2]),
        bottom(task->repaint_rect[3]),
        limited((top || bottom) && !task->has(flag::no_repaint_rect)) {}
  bool touches(const prompt_entry& p) const {
    return !limited || overlap(p.patch, left, top, right, bottom) ||
           overlap(p.mask, left, top, right, bottom);
  }
  int left, top, right, bottom;
  bool limited;
};

// The prompt with the cursor keeps its look in a list.
void paint_one(PWS* task, int n, int mode) {
  const int lit = n == task->lit_column ? paint::current : 0;
  const painted_prompt q(task, n, mode | lit);
  fill_default(q);  // on all pages
  if (!appears(q)) return;
  if (q.display_only() && q.entry.flags & prompt_flag::backdrop && (mode & 3) != 3) return;
  const bool in_bar_list = task->bar_state && q.entry.group_head == task->bar_prompt;
  task->curprompt = static_cast<std::uint16_t>(n);
  task->curline = static_cast<std::int16_t>(lit && in_bar_list ? task->bar_line : 1);
  if (mode & paint::label) paint_label(q);
  if (mode & paint::data) paint_data(q);
}

void paint_prompts(PWS* task, int mode) {
  const asked_area area(task);
  const flag_scope all(task, flag::in_paint_loop);
  const flag_scope no_report(task, flag::report_rendering, false);
  const std::uint16_t prompt = task->curprompt, window = task->window_start;
  const std::int16_t line = task->curline;
  const clip_scope clip(task->output_dc);
  if (area.limited)
    clip_to(task->output_dc, {area.left, area.top, area.right - area.left, area.bottom - area.top});
  else
    fill_edges(task);
  for (int n = 1; n <= task->maxprompt && task->entry(n); ++n)
    if (area.touches(*task->entry(n))) paint_one(task, n, mode);
  task->curprompt = prompt;
  task->curline = line;
  task->window_start = window;
}

}

int scr_disply(int mode) {
  trace_scope trace(283);
  PWS* const task = current_pws();
  if (global.shutdown_state == 3 || task->has(flag::ended)) return 0;
  const flag_scope painting(task, flag::painting);
  const lock_scope hold(task->dc_lock);
  if (!task->output_dc) task->output_dc = global.main_window_dc;
  if (!task->output_dc || !is_valid(task->screen_record)) return 0;
  if (task->has(flag::in_paint_loop)) return task->maxprompt;

  font_adjust();
  task->lower(flag::repaint_wanted);
  task->lower(flag::no_arrows);
  if (!task->has(flag::painted_once))
    task->bar_state = task->bar_prompt = task->shown_group = task->lit_column = 0;
  forget_big_prompt(task);
  if (!task->buttondown || !(task->dragging || task->has(flag::group_repaint))) task->buttondown = 0;
  {
    const paint_scope together(task->output_dc);
    paint_prompts(task, mode);
  }
  if (!task->has(flag::keep_hold)) task->lower(flag::hold_painting);
  task->raise(flag::painted_once);
  task->raise(flag::screen_shown);
  task->paint_done = 1;
  wake(&task->paint_done);
  return task->maxprompt;
}

void paint_under_msg(int top, int bottom, int left, int right) {
  trace_scope trace(325);
  PWS* const task = current_pws();
  if (!is_valid(task->screen_record) || !task->output_dc) return;
  const lock_scope hold(task->dc_lock);
  const paint_scope together(task->output_dc);
  const std::uint16_t current = task->curprompt;
  const std::int16_t line = task->curline;
  const prompt_entry* at = task->entry(current);
  for (int n = 1; n <= task->maxprompt; ++n) {
    const prompt_entry& p = *task->entry(n);
    if (p.hidden == 1 || p.flags & (prompt_flag::hidden | prompt_flag::backdrop) || is_scroll_bar(p))
      continue;
    if (!p.patch.y && !p.mask.y) continue;
    if (!overlap(p.patch, left, top, right + 1, bottom + 1) &&
        !overlap(p.mask, left, top, right + 1, bottom + 1))
      continue;
    const bool lit = at && (n == current || (p.group_head && p.group_head == at->group_head));
    task->curprompt = static_cast<std::uint16_t>(n);
    task->curline = lit ? line : 1;
    display_prompt(paint::label | paint::data | (n == current ? paint::current : 0));
  }
  task->curprompt = current;
  task->curline = line;
}
