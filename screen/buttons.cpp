// Buttons that functions put on the screen.
#include <utility>
#include "alerts/alerts.h"
#include "box_look.h"
#include "global_record.h"
#include "keyin/keyin.h"
#include "mouse.h"
#include "painter.h"
#include "platform/drawing.h"
#include "platform/heaps.h"
#include "platform/windows.h"
#include "screen.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

// Place ----------------------------------------------------------------------------------------------------

namespace {

std::int16_t scaled(int length, int percent, std::uint32_t style) {
  const int zoom = style & button_style::in_pixels || !percent ? 100 : percent;
  return static_cast<std::int16_t>(length * zoom / 100);
}

// The frame is room around the caption.
void put_frame(const PWS* task, const button_request& asked, prompt_descriptor& box) {
  const auto frame = [&](int width, int percent) {
    return width ? scaled(width, percent, asked.style) : std::int16_t{4};
  };
  box.frame_top = frame(asked.frame_top, task->scale_y);
  box.frame_bottom = frame(asked.frame_bottom, task->scale_y);
  box.frame_left = frame(asked.frame_left, task->scale_x);
  box.frame_right = frame(asked.frame_right, task->scale_x);
}

void put_place(const PWS* task, button_entry& b) {
  const std::int16_t(&at)[4] = b.asked;
  b.box.x = scaled(at[0], task->scale_x, b.style);
  b.box.y = scaled(at[1], task->scale_y, b.style);
  b.box.width = scaled(at[2], task->scale_x, b.style);
  b.box.depth = scaled(at[3], task->scale_y, b.style);
}

void take_layer(const PWS* task, button_entry& b) {
  if (!task->task_window) return;
  b.over = add_layer(task->task_window, {b.box.x, b.box.y, b.box.width, b.box.depth});
  b.paper = create_layer_context(b.over);
}

void drop_layer(button_entry& b) {
  if (b.paper) destroy_context(b.paper);
  if (b.over) remove_layer(b.over);
  b.paper = nullptr;
  b.over = nullptr;
}

// Painting -------------------------------------------------------------------------------------------------

const colour_block& colours_of(const PWS* task, const button_entry& b) {
  if (!(b.style & button_style::parts) || b.state == button_state::pressed)
    return global.colour_blocks[look::button];
  return task->colours[b.state == button_state::under_mouse ? task_look::current_line : task_look::line];
}

void underline_key(device_context* dc, const button_entry& b, const prompt_descriptor& row, const char* text,
                   colour ink) {
  const char* at = b.hot_key ? std::strchr(text, b.hot_key) : nullptr;
  if (!at) return;
  const std::string before(text, at), letter(1, *at);
  const auto width = [&](const char* part) { return measure_text_xyz(1, part, &row); };
  const int x = row.x + row.frame_left + (row.width - row.frame_left - row.frame_right - width(text)) / 2 +
                width(before.c_str());
  want_font(dc, ink, row.font, 0, row.font_size, 0);
  const font_metrics& m = metrics_of(style_of(dc).face);
  const int baseline =
      row.y + row.frame_top + (row.depth - row.frame_top - row.frame_bottom - m.height) / 2 + m.ascent;
  fill_box(dc, {x, baseline + std::max(m.descent / 3, 1), width(letter.c_str()), std::max(m.height / 16, 1)},
           find_brush(ink));
}

// Each line of the caption has its part of the button.
void put_caption(PWS* task, const button_entry& b, const colour_block& colours) {
  const bool disabled = b.style & button_style::disabled;
  const colour ink = disabled ? colours.dark_40 : colours.text;
  const flag_scope on_its_box(task, flag::over_picture);
  const std::string caption = b.caption();
  prompt_descriptor row = b.box;
  constexpr int centred = 0x20;
  row.x = row.y = 1;  // of the paper it's painted on
  row.further[0] = row.further[1] = centred;
  const int lines = 1 + static_cast<int>(std::count(caption.begin(), caption.end(), '\n'));
  row.depth = static_cast<std::int16_t>(row.depth / lines);
  for (std::size_t from = 0; from <= caption.size();) {
    const std::size_t end = std::min(caption.find('\n', from), caption.size());
    const std::string line = caption.substr(from, end - from);
    if (!line.empty()) print_text_xyz(line.c_str(), ink, colours.lower, &row);
    underline_key(task->output_dc, b, row, line.c_str(), ink);
    row.y = static_cast<std::int16_t>(row.y + row.depth);
    from = end + 1;
  }
}

// The corners stay soft.
void draw_ring(const PWS* task, box at, int thick) {
  const brush* const c = find_brush(task->colours[task_look::current_line].upper);
  const box sides[] = {{at.x + 1, at.y, at.width - 2, thick},
                       {at.x + 1, at.y + at.depth - thick, at.width - 2, thick},
                       {at.x, at.y + 1, thick, at.depth - 2},
                       {at.x + at.width - thick, at.y + 1, thick, at.depth - 2}};
  for (const box& side : sides) fill_box(task->output_dc, side, c);
}

// It's painted on a paper of its own with a little of what surrounds it, for the soft corners.
void paint_button(PWS* task, const button_entry& b) {
  device_context* const window = task->output_dc;
  if (!window || !b.box.width) return;
  const lock_scope hold(task->dc_lock);
  const box at{b.box.x, b.box.y, b.box.width, b.box.depth};
  device_context* const paper = create_context(at.width + 2, at.depth + 2, window);
  copy_box(paper, {0, 0, at.width + 2, at.depth + 2}, window,
           {at.x - 1, at.y - 1, at.width + 2, at.depth + 2});
  task->output_dc = paper;
  const colour_block& colours = colours_of(task, b);
  prompt_descriptor shape = b.box;
  shape.x = shape.y = 1;
  const bool pressed = b.state == button_state::pressed;
  DisplayPrompt(pressed ? paint::current : 0, &shape, &colours, "", first_button, 0);
  const bool under_mouse = b.state == button_state::under_mouse;
  if (b.style & button_style::takes_enter || under_mouse)
    draw_ring(task, {1, 1, at.width, at.depth}, under_mouse ? 2 : 1);
  put_caption(task, b, colours);
  task->output_dc = window;
  zap_current_pen();
  if (b.paper)
    copy_box(b.paper, {0, 0, at.width, at.depth}, paper, {1, 1, at.width, at.depth});
  else
    copy_box(window, at, paper, {1, 1, at.width, at.depth});
  destroy_context(paper);
}

button_entry* live_button(const PWS* task, int handle) {
  const int slot = handle - first_button;
  button_entry* b = slot >= 0 && slot < button_count ? task->buttons[slot] : nullptr;
  return b && b->box.width ? b : nullptr;
}

int make(PWS* task, const button_request& asked) {
  int slot = 0;
  while (slot < button_count && task->buttons[slot]) ++slot;
  auto* b = slot < button_count
                ? static_cast<button_entry*>(heap_alloc(task->private_heap, sizeof(button_entry)))
                : nullptr;
  if (!b) {
    show_alert(0x800004, "Out of BUTTON handles");
    return 0;
  }
  const auto short_int = [](int v) { return static_cast<std::int16_t>(v); };
  b->style = asked.style;
  b->asked[0] = short_int(asked.x), b->asked[1] = short_int(asked.y);
  b->asked[2] = short_int(asked.width), b->asked[3] = short_int(asked.depth);
  put_place(task, *b);
  put_frame(task, asked, b->box);
  constexpr std::uint64_t usual = box_look::raised | box_look::twofold | box_look::shaded;
  b->box.normal_look = asked.normal_look ? asked.normal_look : usual;
  b->box.current_look = asked.current_look ? asked.current_look : usual;
  b->box.font_size = static_cast<std::uint8_t>(asked.font_size ? asked.font_size : global.default_font_size);
  b->value = static_cast<std::uint16_t>(asked.value);
  b->level = task->overlay_top;
  b->hot_key = asked.hot_key;
  b->part = 1;
  b->state = static_cast<std::uint8_t>(asked.state ? asked.state : button_state::normal);
  for (int n = 0; n < 3; ++n)
    if (asked.texts[n]) text_copy_max(b->captions[n], asked.texts[n], 79);
  task->buttons[slot] = b;
  take_layer(task, *b);
  paint_button(task, *b);
  return first_button + slot;
}

void drop(PWS* task, int slot) {
  button_entry* const b = std::exchange(task->buttons[slot], nullptr);
  const box at{b->box.x, b->box.y, b->box.width, b->box.depth};
  const bool in_picture = !b->over;
  drop_layer(*b);
  heap_free(task->private_heap, b);
  if (in_picture) paint_under_msg(at.y, at.y + at.depth, at.x, at.x + at.width);
}

}

// The calls ------------------------------------------------------------------------------------------------

int button(button_request* asked) {
  trace_scope trace(350);
  PWS* const task = current_pws();
  if (!asked->handle) return make(task, *asked);
  button_entry* const b = live_button(task, asked->handle);
  if (!b) {
    show_alert(0x800004, "Invalid handle sent to BUTTON");
    return 0;
  }
  b->state =
      static_cast<std::uint8_t>(std::clamp<int>(asked->state, button_state::normal, button_state::pressed));
  if (b->style & button_style::parts) b->part = static_cast<std::uint8_t>(task->button_part);
  paint_button(task, *b);
  return b->value;
}

void display_button(int handle, int state) {
  trace_scope trace(351);
  const button_entry* b = live_button(current_pws(), handle);
  if (!b || b->style & button_style::disabled || b->state == state) return;
  button_request change{.handle = handle, .state = state};
  button(&change);
}

button_entry* get_button_xyz(int handle) {
  const int slot = std::max(handle, first_button) - first_button;
  return slot < button_count ? current_pws()->buttons[slot] : nullptr;
}

void kill_button(int handle) {
  trace_scope trace(352);
  PWS* const task = current_pws();
  if (handle < first_button || handle >= first_button + button_count) {
    show_alert(48, "Invalid handle sent to KILL_BUTTON");
  } else if (task->buttons[handle - first_button]) {
    drop(task, handle - first_button);
  }
}

void fit_buttons() {
  PWS* const task = current_pws();
  for (button_entry* b : task->buttons) {
    if (!b) continue;
    drop_layer(*b);
    put_place(task, *b);
    take_layer(task, *b);
    paint_button(task, *b);
  }
}
