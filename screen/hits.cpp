// What lies under the mouse.
#include "button_entry.h"
#include "global_record.h"
#include "mouse.h"
#include "painter.h"
#include "platform/windows.h"
#include "prompts.h"
#include "pws.h"
#include "screen.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

namespace {

enum part : std::uint16_t { on_button, label_edge, data_edge, inside_label, inside_data, beside_all = 0x10 };

struct found {
  int spot = 0, line = 0;
  std::uint16_t part = on_button;
};

bool inside(const prompt_descriptor& d, int x, int y) {
  return x >= d.x && y >= d.y && x <= d.x + d.width && y <= d.y + d.depth;
}

bool inside_frame(const prompt_descriptor& d, int x, int y) {
  return x > d.x + d.frame_left && x < d.x + d.width - d.frame_right && y > d.y + d.frame_top &&
         y < d.y + d.depth - d.frame_bottom;
}

int row_at(const prompt_entry& p, int y) {
  int row = 1;
  for (line_box at; row < p.lines_shown; ++row) {
    get_display_xywd(0, 0, &p.mask, p.lines_shown, row, &at);
    if (y < at.y + at.depth + at.gap) break;
  }
  return row;
}

// False: it lies elsewhere.
bool test_prompt(const PWS* task, int n, found* out) {
  const prompt_entry& p = *task->entry(n);
  const int x = task->mousex, y = task->mousey;
  if (p.hidden == 1 || p.flags & prompt_flag::hidden || (!p.patch.width && !p.mask.width)) return false;
  const bool on_data = p.mask.width && inside(p.mask, x, y);
  if (!on_data && !(p.patch.width && inside(p.patch, x, y))) return false;
  const bool in_frame = inside_frame(on_data ? p.mask : p.patch, x, y);
  out->spot = n;
  out->line = on_data ? row_at(p, y) : 1;
  out->part = on_data ? (in_frame ? inside_data : data_edge) : in_frame ? inside_label : label_edge;
  if (is_scroll_bar(p))
    out->line = p.mask.scroll + 1;
  else
    out->line += top_line_of(task, p) - 1;
  return true;
}

// The uppermost prompt counts, which has the highest number. But one that only shows something lets the mouse
// through to a field under it.
found find_prompt(PWS* task) {
  const prompt_entry* big = task->entry(task->big_prompt);
  const bool big_shown = big && big->level == task->overlay_top;
  found taken, here;
  task->hot_display_only = 0;
  for (int n = task->maxprompt; n > 0; --n) {
    if (!test_prompt(task, n, &here)) continue;
    const prompt_entry& p = *task->entry(n);
    const bool shows_only = p.flags & prompt_flag::display_only;
    if (!taken.spot && !task->hot_display_only && (shows_only || task->lbxprompt)) {
      taken = here;
      if (shows_only || p.level != task->overlay_top) task->hot_display_only = static_cast<std::uint16_t>(n);
    } else if (!shows_only && !(task->lbxprompt && taken.spot)) {
      taken = here;
    }
    const bool goes_on =
        (big_shown && n != task->big_prompt) || (taken.spot && taken.spot == task->hot_display_only);
    if (!goes_on) break;
  }
  return taken;
}

// An enlarged prompt covers others.
bool under_big_prompt(const PWS* task, const found& f) {
  const prompt_entry* big = task->entry(task->big_prompt);
  if (!big || !f.spot || f.spot == task->big_prompt || big->level != task->overlay_top) return false;
  const prompt_entry& p = *task->entry(f.spot);
  const bool data = f.part == inside_data || f.part == data_edge;
  const prompt_descriptor &a = data ? p.mask : p.patch, &b = data ? big->mask : big->patch;
  const bool overlap =
      a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.depth && b.y < a.y + a.depth;
  return overlap &&
         (inside(big->patch, task->mousex, task->mousey) || inside(big->mask, task->mousex, task->mousey));
}

bool find_button(const PWS* task, found* out) {
  for (int n = static_cast<int>(std::size(task->buttons)) - 1; n >= 0; --n) {
    const button_entry* b = task->buttons[n];
    if (!b || !b->box.width || !inside(b->box, task->mousex, task->mousey)) continue;
    *out = {first_button + n, b->value, on_button};
    if (!(b->style & button_style::parts)) return true;
    const char* caption = b->caption();
    const int lines = 1 + static_cast<int>(std::count(caption, caption + text_length(caption), '\n')),
              from = task->mousey - b->box.y - b->box.frame_top;
    const int height = std::max((b->box.depth - b->box.frame_top - b->box.frame_bottom) / lines, 1);
    const int line = from < 0 ? 0 : from / height + 1;
    out->line = line > lines ? 0 : -line;
    return true;
  }
  return false;
}

bool in_popup(const PWS* task) {
  const std::int32_t(&r)[4] = task->help_rect;
  return r[2] && task->mousex >= r[0] && task->mousey >= r[1] && task->mousex <= r[0] + r[2] &&
         task->mousey <= r[1] + r[3];
}

std::uint32_t told(const found& f, std::uint16_t* part) {
  if (part) *part = f.part;
  return static_cast<std::uint32_t>(f.line) << 16 | static_cast<std::uint16_t>(f.spot);
}

}

void show_mouse(PWS* task, mouse_shape shape) {
  if (task->has(flag::own_cursor) || task->has(flag::own_cursor_2) || !task->task_window) return;
  if (task->shown_mouse == static_cast<std::uint8_t>(shape)) return;
  task->shown_mouse = static_cast<std::uint8_t>(shape);
  set_mouse_shape(task->task_window, shape);
}

std::uint32_t is_hot_spot(std::uint16_t* part) {
  trace_scope trace(324);
  PWS* const task = current_pws();
  if (!task->paint_done) return told({}, part);
  task->hot_display_only = 0;

  found f, button;
  bool covered = false;
  if (in_popup(task)) {
    f = {10000 + task->mousex - task->help_rect[0], task->mousey - task->help_rect[1], on_button};
    covered = true;
  } else {
    f = find_prompt(task);
    if (under_big_prompt(task, f)) {
      task->hot_display_only = static_cast<std::uint16_t>(f.spot);
      covered = true;
    }
  }
  const bool has_buttons =
      std::ranges::any_of(task->buttons, [](const button_entry* b) { return b != nullptr; });
  const bool test_buttons = covered || !f.spot || (has_buttons && f.spot != task->maxprompt);
  if (test_buttons && find_button(task, &button)) {
    show_mouse(task, mouse_shape::arrow);
    return told(button, part);
  }
  const bool types = !covered && f.part == inside_data && !has_buttons && !task->has(flag::group_repaint) &&
                     !(task->entry(f.spot)->flags & (prompt_flag::hot_spot | field_flag::no_caret));
  const bool on_link = f.spot && f.spot == task->link_prompt && f.line == task->link_line;
  show_mouse(task, on_link ? mouse_shape::hand : types ? mouse_shape::text : mouse_shape::arrow);
  if (test_buttons && task->has(flag::hot_test)) f.part |= beside_all;
  return told(f, part);
}
