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
  std::vector<layer*> sides;
};

static void drop_frames(PWS* task) {
  const std::unique_ptr<hot_frame> frames(std::exchange(task->hot_frame, nullptr));
  if (frames) std::ranges::for_each(frames->sides, remove_layer);
}

static void put_frame(PWS* task, box at) {
  const int thick = std::max(task->scale_y / 100, 1), right = at.x + at.width - thick,
            bottom = at.y + at.depth - thick;
  const box sides[] = {{at.x, at.y, at.width, thick},
                       {at.x, bottom, at.width, thick},
                       {at.x, at.y + thick, thick, at.depth - 2 * thick},
                       {right, at.y + thick, thick, at.depth - 2 * thick}};
  if (!task->hot_frame) task->hot_frame = new hot_frame;
  for (const box& side : sides) {
    layer* const made = task->hot_frame->sides.emplace_back(add_layer(task->task_window, side));
    device_context* const paper = create_layer_context(made);
    fill_box(paper, {0, 0, side.width, side.depth}, find_brush(task->colours[task_look::current_line].upper));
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
static bool takes_frame(const PWS* task, int mode, int n, const prompt_entry& p) {
  const prompt_entry* current = task->entry(task->curprompt);
  if (n == task->curprompt || (current && p.group_head && p.group_head == current->group_head)) return false;
  if (p.flags & prompt_flag::display_only && !(mode & hot_mode::shown_too)) return false;
  if ((p.patch.normal_look | p.mask.normal_look) & box_look::no_outline) return false;
  return task->task_window && !task->has(flag::no_hot_frames) && !task->has(flag::no_hot_look) &&
         p.level == task->overlay_top && !is_hidden(p) && !is_scroll_bar(p);
}

static void frame_prompt(PWS* task, int mode, int n) {
  const prompt_entry* p = n <= task->maxprompt ? task->entry(n) : nullptr;
  if (!p || !takes_frame(task, mode, n, *p)) return;
  const box at = framed_box(task, *p);
  if (at.width > 2 && at.depth > 2 && !touches_popup(task, at)) put_frame(task, at);
}

// That of the cursor's field stays lit.
void paint_label_of(PWS* task, int n) {
  if (n == task->curprompt && !(task->entry(n)->flags & prompt_flag::hot_spot)) {
    display_prompt(paint::label | paint::current);
    return;
  }
  const std::uint16_t current = std::exchange(task->curprompt, static_cast<std::uint16_t>(n));
  const std::int16_t line = std::exchange(task->curline, 1);
  display_prompt(paint::label);
  task->curprompt = current;
  task->curline = line;
}

void prompt_mouse_turnon(int mode, int spot) {
  trace_scope trace(334);
  PWS* const task = current_pws();
  const lock_scope hold(task->dc_lock);
  const bool on = mode & hot_mode::on;
  drop_frames(task);
  if (spot >= first_button) {
    const button_entry* b = get_button_xyz(spot);
    if (!on || (b && b->level == task->overlay_top))
      display_button(spot, on ? button_state::under_mouse : button_state::normal);
  } else if (const prompt_entry* p = spot <= task->maxprompt ? task->entry(spot) : nullptr) {
    if (p->patch.normal_look & box_look::hot) paint_label_of(task, spot);
    if (on) frame_prompt(task, mode, spot);
  }
  if (!on || spot != task->second_hot) frame_prompt(task, hot_mode::on, task->second_hot);
}

void mouse_highlight(int on) {
  trace_scope trace(335);
  PWS* const task = current_pws();
  if (on) {
    const int spot = is_hot_spot(nullptr) & 0xFFFF;
    if (!spot || spot > task->maxprompt) return;
    prompt_mouse_turnon(hot_mode::on, spot);
    task->lasthot = static_cast<std::uint16_t>(spot);
    return;
  }
  const int pressed = std::exchange(task->presshot, 0);
  if (task->lasthot) prompt_mouse_turnon(hot_mode::off, std::exchange(task->lasthot, 0));
  drop_frames(task);
  if (task->buttondown && pressed <= task->maxprompt && task->entry(pressed)) paint_label_of(task, pressed);
}

void hot_spot_onoff(int mode, const prompt_descriptor* d, const colour_block* colours, int n, int row,
                    int rows) {
  trace_scope trace(332);
  constexpr int least = 4;
  PWS* const task = current_pws();
  const prompt_entry* p = n <= task->maxprompt ? task->entry(n) : nullptr;
  if (!p || !task->output_dc || d->width < least || d->depth < least) return;
  const std::uint64_t look = mode & paint::any_current ? d->current_look : d->normal_look;
  for (const task_flag plain : {flag::buttons_only, flag::no_hot_look, flag::plain_boxes, flag::no_outline})
    if (task->has(plain)) return;
  if (look & box_look::no_outline || !task->curline) return;

  const int lines = rows > 0 ? rows : std::max<int>(p->lines_shown, 1);
  line_box at;
  get_display_xywd(0, 0, d, lines, mode & paint::one_line ? std::clamp(std::abs(row), 1, lines) : 1, &at);
  const lock_scope hold(task->dc_lock);
  const clip_scope clip(task->output_dc);
  const prompt_entry* big = task->entry(task->big_prompt);
  if (big && big != p && big->group_head && big->group_head == p->group_head)
    clip_out(task->output_dc, around(big->mask));
  const bool current = colours == &task->colours[task_look::current_line];
  outline_box(task->output_dc, {at.x, at.y, at.width, at.depth},
              want_pen(current ? colours->upper : colours->lower, 1));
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
  task->set(flag::lbx_pressed, pressed);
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
