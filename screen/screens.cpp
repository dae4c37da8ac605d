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

// Compared with ==, since a pass may ask for labels or data alone. Only a pass for both fills the
// edges and paints display-only backdrops.
constexpr int both = paint::label | paint::data;

// Boxes that merely touch don't overlap: with x 10 and width 5 a prompt ends before 15, so an area
// from 15 on misses it. An empty prompt overlaps nothing.
bool overlap(const prompt_descriptor& d, box b) {
  return d.width > 0 && d.depth > 0 && d.x < b.x + b.width && d.y < b.y + b.depth && d.x + d.width > b.x &&
         d.y + d.depth > b.y;
}

// The window may be wider or deeper than the screen: what is left over has the ground of the labels.
void fill_edges(PWS* task, bool everywhere) {
  // The prompt with the largest patch stands for the screen's extent, the first one among equals.
  // With `everywhere` none is looked for, the box stays empty, and the last of the four fills
  // covers the whole window.
  const prompt_descriptor* largest = nullptr;
  for (int n = 1; !everywhere && n <= task->maxprompt && task->entry(n); ++n) {
    const prompt_descriptor& d = task->entry(n)->patch;
    if (!largest || d.width * d.depth > largest->width * largest->depth) largest = &d;
  }
  const device_size window = size_of(task->output_dc);
  const brush* ground = want_brush(task->colours[task_look::display].fill);
  // In a window of 800 by 600 with a largest prompt of 640 by 480 at 0, 0, the right strip is 160
  // wide and 480 deep, the bottom one 800 by 120, and the other two are empty.
  const box in = largest ? box{largest->x, largest->y, largest->width, largest->depth} : box{};
  const int right = in.x + in.width, bottom = in.y + in.depth;
  fill_box(task->output_dc, {0, 0, window.width, in.y}, ground);
  fill_box(task->output_dc, {0, in.y, in.x, in.depth}, ground);
  fill_box(task->output_dc, {right, in.y, window.width - right, in.depth}, ground);
  fill_box(task->output_dc, {0, bottom, window.width, window.depth - bottom}, ground);
}

// What of the window is to be painted; width 0: all of it.
box asked_area(const PWS* task) {
  // The width is at least 1 because 0 would be taken for the whole window.
  const auto [left, top, right, bottom] = task->repaint_rect;
  if ((!top && !bottom) || task->has(flag::no_repaint_rect)) return {};
  return {left, top, std::max(right - left, 1), bottom - top};
}

// The list with the cursor keeps its look; a field only when it is `lit`.
void paint_one(PWS* task, int n, int mode, list_line cursor, bool lit) {
  const prompt_entry& p = *task->entry(n);
  const prompt_entry* at = task->entry(cursor.prompt);
  const bool beside_cursor = n == cursor.prompt || (at && p.group_head && p.group_head == at->group_head);
  // The lit column is lit in every pass; otherwise only the cursor's own prompt can be, and only
  // outside a list.
  lit = n == task->lit_column || (lit && n == cursor.prompt && !p.group_head);
  if (mode & paint::one_line) mode |= paint::group_pass;
  const painted_prompt q(task, n, mode | (lit ? paint::current : 0));
  fill_default(q);  // on all pages
  if (!appears(q)) return;
  if (q.display_only() && p.flags & prompt_flag::backdrop && (mode & both) != both) return;
  task->curprompt = static_cast<std::uint16_t>(n);
  task->curline = static_cast<std::int16_t>(n == task->lit_column ? task->lit_line
                                            : beside_cursor       ? cursor.line
                                                                  : 1);
  const beside_big_prompt around(q);
  if (mode & paint::label) paint_label(q);
  if (mode & paint::data) paint_data(q);
}

// A field that was painted only in part still has to show what has changed in it.
struct marks_of_changes {
  explicit marks_of_changes(PWS* t) : task(t) { std::ranges::copy(t->repaint_bitmap, before); }
  void put_back() const {
    // Or-ed in, so that marks set during the painting survive too.
    for (std::size_t n = 0; n < std::size(before); ++n) task->repaint_bitmap[n] |= before[n];
  }
  PWS* const task;
  std::uint32_t before[std::size(decltype(PWS::repaint_bitmap){})];
};

void paint_prompts(PWS* task, int mode, box area, bool lit) {
  const marks_of_changes marks(task);
  const paint_scope together(task->output_dc);
  // While this is raised, scr_disply and paint_under_msg return without painting, so the loop
  // can't be entered a second time from within.
  const flag_scope all(task, flag::in_paint_loop);
  const flag_scope no_report(task, flag::report_rendering, false);
  // A copy is needed, as paint_one overwrites both fields for each prompt that it paints.
  const list_line cursor{task->curprompt, task->curline};
  const clip_scope clip(task->output_dc);
  if (area.width) clip_to(task->output_dc, area);
  // blank_next is taken back only when the whole window is painted: for a partial area the
  // exchange isn't reached, and the request waits for the next full paint.
  if ((mode & both) == both && !(mode & paint::one_line) && !task->big_prompt)
    fill_edges(task, !area.width && task->blank_next.exchange(false));
  for (int n = 1; n <= task->maxprompt && task->entry(n); ++n)
    if (!area.width || overlap(task->entry(n)->patch, area) || overlap(task->entry(n)->mask, area))
      paint_one(task, n, mode, cursor, lit);
  // A clip that was already set also makes the painting a partial one.
  if (area.width || clip.before) marks.put_back();
  task->curprompt = static_cast<std::uint16_t>(cursor.prompt);
  task->curline = static_cast<std::int16_t>(cursor.line);
}

// All that it covered shows again, however little is asked for.
void drop_big_prompt(PWS* task) {
  const clip_scope clip(task->output_dc);
  // Makes asked_area answer with the whole window for as long as this scope lasts.
  const flag_scope everywhere(task, flag::no_repaint_rect);
  set_clip(task->output_dc, nullptr);
  shrink_big_prompt();
  forget_big_prompt(task);
}

}

// Gives the number of the last prompt, also for a call from inside the paint loop, which paints
// nothing; 0 when the screen can't be painted.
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
  task->lower(flag::no_arrows);
  // Has to come before paint_prompts, which reads lit_column for each prompt.
  if (!task->has(flag::painted_once)) {
    task->bar_state = task->bar_prompt = task->shown_group = task->lit_column = 0;
    task->drawn_bar = {};
  }
  if (task->big_prompt) drop_big_prompt(task);
  if (!task->dragging && !task->has(flag::group_repaint)) task->buttondown = 0;
  paint_prompts(task, mode, asked_area(task), task->has(flag::keep_place));
  task->raise(flag::painted_once);
  // Set before the wake, so that a waiter that looks again finds it.
  task->paint_done = 1;
  wake(&task->paint_done);
  return task->maxprompt;
}

// The edges are inclusive: 10 to 19 is a width of 10. The width is thus never 0, and the change
// marks are put back after the painting.
void paint_under_msg(int top, int bottom, int left, int right) {
  trace_scope trace(325);
  PWS* const task = current_pws();
  const lock_scope hold(task->dc_lock);
  if (!is_valid(task->screen_record) || !task->output_dc || right < left || bottom < top) return;
  if (task->has(flag::painting_stopped) || task->has(flag::in_paint_loop)) return;
  paint_prompts(task, both, {left, top, right - left + 1, bottom - top + 1}, true);
}
