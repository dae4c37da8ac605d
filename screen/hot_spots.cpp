// What shows where the mouse is: a thin frame around a field or a list, other colours of buttons and
// pictures; and the small buttons that open a list under a field.
#include <utility>
#include "box_look.h"
#include "dataset/dataset.h"
#include "mouse.h"
#include "painter.h"
#include "platform/drawing.h"
#include "platform/windows.h"
#include "screen.h"

// Frames ---------------------------------------------------------------------------------------------------

// The sides are layers over the picture: nothing has to be painted anew when the mouse goes on.
struct hot_frame {
  layer* sides[side::count];
};

static void drop_frame(PWS* task) {
  hot_frame* const frame = std::exchange(task->hot_frame, nullptr);
  if (!frame) return;
  for (layer* side : frame->sides) remove_layer(side);
  delete frame;
}

static void put_frame(PWS* task, box at) {
  const int thick = std::max(task->scale_y / 100, 1), right = at.x + at.width - thick,
            bottom = at.y + at.depth - thick;
  const box sides[side::count] = {{at.x, at.y, at.width, thick},
                                  {at.x, bottom, at.width, thick},
                                  {at.x, at.y + thick, thick, at.depth - 2 * thick},
                                  {right, at.y + thick, thick, at.depth - 2 * thick}};
  task->hot_frame = new hot_frame;
  for (int s = 0; s < side::count; ++s) {
    layer* const made = task->hot_frame->sides[s] = add_layer(task->task_window, sides[s]);
    device_context* const paper = create_layer_context(made);
    fill_box(paper, {0, 0, sides[s].width, sides[s].depth},
             find_brush(task->colours[task_look::current_line].upper));
    destroy_context(paper);
  }
}

static box around(const prompt_descriptor& d) { return {d.x, d.y, d.width, d.depth}; }

static box joined(box a, box b) {
  if (!a.width) return b;
  const int x = std::min(a.x, b.x), y = std::min(a.y, b.y);
  return {x, y, std::max(a.x + a.width, b.x + b.width) - x, std::max(a.y + a.depth, b.y + b.depth) - y};
}

static bool is_hidden(const prompt_entry& p) { return p.hidden == 1 || p.flags & prompt_flag::hidden; }

// A list is one thing, whatever its columns.
static box framed_box(const PWS* task, const prompt_entry& p) {
  if (!p.group_head) return around(p.mask.width && p.mask.depth ? p.mask : p.patch);
  box all{};
  for (int n = p.group_head; n <= task->maxprompt && task->entry(n)->group_head == p.group_head; ++n)
    if (const prompt_entry& column = *task->entry(n); !is_hidden(column) && !is_scroll_bar(column))
      all = joined(all, around(column.mask));
  return all;
}

static bool touches_popup(const PWS* task, box b) {
  const std::int32_t(&r)[4] = task->help_rect;
  return r[2] && b.x < r[0] + r[2] && r[0] < b.x + b.width && b.y < r[1] + r[3] && r[1] < b.y + b.depth;
}

// The place where the cursor is shows that by itself.
static bool takes_frame(const PWS* task, int n, const prompt_entry& p) {
  const prompt_entry* current = task->entry(task->curprompt);
  const std::uint64_t looks = p.patch.normal_look | p.mask.normal_look;
  return task->task_window && !task->has(flag::no_hot_frames) && !task->has(flag::no_hot_look) &&
         p.level == task->overlay_top && !is_hidden(p) && !is_scroll_bar(p) &&
         !(p.flags & prompt_flag::display_only) && !(looks & box_look::no_outline) && n != task->curprompt &&
         !(current && p.group_head && p.group_head == current->group_head);
}

static void paint_label_of(PWS* task, int n) {
  const std::uint16_t current = std::exchange(task->curprompt, static_cast<std::uint16_t>(n));
  const std::int16_t line = std::exchange(task->curline, 1);
  display_prompt(paint::label);
  task->curprompt = current;
  task->curline = line;
}

void prompt_mouse_turnon(int on, int spot) {
  trace_scope trace(334);
  PWS* const task = current_pws();
  const lock_scope hold(task->dc_lock);
  drop_frame(task);
  if (spot >= first_button)
    return display_button(spot, on ? button_state::under_mouse : button_state::normal);
  const prompt_entry* p = spot <= task->maxprompt ? task->entry(spot) : nullptr;
  if (!p) return;
  if (p->patch.normal_look & box_look::hot) paint_label_of(task, spot);
  if (!on || !takes_frame(task, spot, *p)) return;
  const box at = framed_box(task, *p);
  if (at.width > 2 && at.depth > 2 && !touches_popup(task, at)) put_frame(task, at);
}

void mouse_highlight(int on) {
  trace_scope trace(335);
  PWS* const task = current_pws();
  if (!on) {
    if (task->hot_frame || task->lasthot) prompt_mouse_turnon(0, task->lasthot);
    task->lasthot = task->presshot = 0;
  } else if (const int spot = is_hot_spot(nullptr) & 0xFFFF; spot && spot <= task->maxprompt) {
    prompt_mouse_turnon(1, spot);
    task->lasthot = static_cast<std::uint16_t>(spot);
  }
}

// Pictures -------------------------------------------------------------------------------------------------

// 1: a picture was lit on a prompt that is none to click on.
int unhot_bitmap() {
  trace_scope trace(327);
  PWS* const task = current_pws();
  const int n = std::exchange(task->hotbitmap, 0);
  const prompt_entry* p = task->entry(n);
  if (!p) return 0;
  paint_label_of(task, n);
  return !(p->flags & prompt_flag::hot_spot);
}

// Buttons that open a list ---------------------------------------------------------------------------------

int touching_lbx_button(int n, int line) {
  trace_scope trace(329);
  const PWS* task = current_pws();
  const prompt_entry* p = task->entry(n);
  if (!p) return 0;
  const box at = list_button_at(*p, line);
  return at.width > 0 && task->mousex >= at.x && task->mousex <= at.x + at.width && task->mousey >= at.y &&
         task->mousey <= at.y + at.depth;
}

void paint_lbx_button(int pressed, int n, int line) {
  trace_scope trace(328);
  PWS* const task = current_pws();
  const prompt_entry* p = task->entry(n);
  if (!p) return;
  task->raise(flag::button_only);
  const int look = pressed ? paint::current : n == task->curprompt ? paint::lit : 0;
  DisplayPrompt(paint::data | look, &p->mask, &task->colours[task_look::current_line], "", n, line);
  pressed ? task->raise(flag::lbx_pressed) : task->lower(flag::lbx_pressed);
}

void open_list_here(PWS* task) {
  task->lbxprompt = task->curprompt;
  task->lbxline = static_cast<std::uint16_t>(task->curline);
  task->lbx_open = true;
  listbox_hook();
  task->lbx_open = false;
  task->lbxprompt = 0;
}

void auto_list_box() {
  trace_scope trace(330);
  constexpr std::uint32_t by_itself = prompt_flag::list_button | prompt_flag::opens_list;
  PWS* const task = current_pws();
  const prompt_entry* p = task->entry(task->curprompt);
  const bool held = task->buttondown && left_button_held();
  if (p && (p->flags & by_itself) == by_itself && !task->lbxprompt &&
      (p->flags & prompt_flag::hot_spot || !held)) {
    open_list_here(task);
  } else {
    task->lbxprompt = 0;
    task->lower(flag::open_list);
  }
}
