// Buttons that functions put on the screen.
#include <utility>
#include "alerts/alerts.h"
#include "box_look.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "keyin/keyin.h"
#include "mouse.h"
#include "painter.h"
#include "platform/drawing.h"
#include "platform/heaps.h"
#include "platform/windows.h"
#include "screen.h"
#include "textops/textops.h"

// Keeps the task's buttons and paints them in their present state. A handle is first_button plus
// the slot in the task's table, which owns the entry until drop frees it. The entry keeps the
// place as it was asked for, and the place on the screen is worked out from that whenever the
// buttons are fitted. Painting goes to a paper of its own, for which output_dc is exchanged for a
// while, and the result is copied to the button's layer or, without one, to the window. Changes of
// state pass through show_state, which skips those that wouldn't show.
static global_record& global = *get_global_record();

// Place ----------------------------------------------------------------------------------------------------

namespace {

std::int16_t scaled(int length, int percent, std::uint32_t style) {
  // A percentage of 0 means that no scale is set. The result is rounded towards zero, so 25 at 150
  // percent gives 37.
  const int zoom = style & button_style::in_pixels || !percent ? 100 : percent;
  return static_cast<std::int16_t>(length * zoom / 100);
}

void put_place(const PWS* task, button_entry& b) {
  const auto across = [&](int length) { return scaled(length, task->scale_x, b.style); };
  const auto down = [&](int length) { return scaled(length, task->scale_y, b.style); };
  // Applied after scaling, so a frame of 1 that shrinks to 0 at 50 percent also gets the usual 4
  // pixels, which aren't scaled themselves.
  const auto or_usual = [](std::int16_t frame) { return frame ? frame : std::int16_t{4}; };
  // The asked place is only read; overwriting it would let rounding errors pile up with every new
  // fitting.
  const prompt_descriptor& told = b.asked;
  b.box.x = across(told.x);
  b.box.width = across(told.width);
  b.box.y = down(told.y);
  b.box.depth = down(told.depth);
  b.box.frame_top = or_usual(down(told.frame_top));
  b.box.frame_bottom = or_usual(down(told.frame_bottom));
  b.box.frame_left = or_usual(across(told.frame_left));
  b.box.frame_right = or_usual(across(told.frame_right));
}

// Without a window or a size the entry gets no layer, and the button is painted into the window's
// own picture. An earlier layer has to be dropped first, as its pointers would be overwritten.
void take_layer(const PWS* task, button_entry& b) {
  if (!task->task_window || b.box.width <= 0 || b.box.depth <= 0) return;
  b.over = add_layer(task->task_window, {b.box.x, b.box.y, b.box.width, b.box.depth});
  b.paper = create_layer_context(b.over);
}

void drop_layer(button_entry& b) {
  // The context draws on the layer, so it goes first. Clearing both pointers keeps paint_button
  // from using them afterwards.
  if (b.paper) destroy_context(b.paper);
  if (b.over) remove_layer(b.over);
  b.paper = nullptr;
  b.over = nullptr;
}

// Painting -------------------------------------------------------------------------------------------------

const colour_block& colours_of(const PWS* task, const button_entry& b) {
  // A button with parts takes the task's colours until it's pressed. Under the mouse it's lit as a
  // whole, unless its parts are painted from outside.
  if (!(b.style & button_style::parts) || b.state == button_state::pressed)
    return global.colour_blocks[look::button];
  const bool lit = b.state == button_state::under_mouse && !(b.style & button_style::painted_outside);
  return task->colours[lit ? task_look::current_line : task_look::line];
}

void underline_key(device_context* dc, const button_entry& b, const prompt_descriptor& row, const char* text,
                   colour ink) {
  // The place is counted from 1, and 0 means that the key isn't in the text.
  const int found = b.hot_key ? text_find_nocase(text, std::string(1, b.hot_key).c_str()) : 0;
  if (!found || std::strchr(text, '{')) return;  // markup shows the key in its own way
  const char* at = text + found - 1;
  const std::string before(text, at), letter(1, *at);
  const auto width = [&](const char* part) { return measure_text_xyz(1, part, &row); };
  // Repeats the centring of the caption to find where the letter starts. In a row 100 wide with
  // frames of 4, a text of 60 starts at 4 + 16 = 20; if 12 of it come before the key, the line
  // starts at 32.
  const int x = row.x + row.frame_left + (row.width - row.frame_left - row.frame_right - width(text)) / 2 +
                width(before.c_str());
  want_font(dc, ink, row.font, 0, row.font_size, 0);
  // The font must be chosen before this, since the metrics are those of the face now set in the
  // context.
  const font_metrics& m = metrics_of(style_of(dc).face);
  const int baseline =
      row.y + row.frame_top + (row.depth - row.frame_top - row.frame_bottom - m.height) / 2 + m.ascent;
  // The line lies a third of the descent under the baseline and is a sixteenth of the height
  // thick, both at least 1.
  fill_box(dc, {x, baseline + std::max(m.descent / 3, 1), width(letter.c_str()), std::max(m.height / 16, 1)},
           find_brush(ink));
}

// Each line of the caption has its part of the button. A pressed one's lies a little deeper.
void put_caption(PWS* task, const button_entry& b, const colour_block& colours) {
  const colour ink = b.style & button_style::disabled ? colours.dark_40 : colours.text;
  const flag_scope on_its_box(task, flag::over_picture);
  const std::string caption = b.caption();
  const int sunk = b.state == button_state::pressed;
  int part = 0;
  // An empty caption still gives one row. At the last line end equals the size, so from passes it
  // and the loop stops.
  for (std::size_t from = 0; from <= caption.size();) {
    const std::size_t end = std::min(caption.find('\n', from), caption.size());
    const std::string line = caption.substr(from, end - from);
    prompt_descriptor row = b.box_of(++part);
    constexpr int centred = 0x20;
    // Both styles are set, so the text is centred in whichever look is used.
    row.further[0] = row.further[1] = centred;
    row.x = static_cast<std::int16_t>(row.x + sunk);
    row.y = static_cast<std::int16_t>(row.y + sunk);
    if (!line.empty()) print_text_xyz(line.c_str(), ink, colours.lower, &row);
    underline_key(task->output_dc, b, row, line.c_str(), ink);
    from = end + 1;
  }
}

// The corners stay soft.
void draw_ring(const PWS* task, box at, int thick) {
  // The strips leave out the four corner pixels.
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
  if (!window || b.box.width <= 0 || b.box.depth <= 0) return;
  // Held until the window has its context back, since others under this lock would paint on the
  // paper. DisplayPrompt takes the lock again, so it must allow that within one thread.
  const lock_scope hold(task->dc_lock);
  const box at{b.box.x, b.box.y, b.box.width, b.box.depth};
  // One pixel more on every side: the outline reads the ground just outside the corners to soften
  // them.
  device_context* const paper = create_context(at.width + 2, at.depth + 2, window);
  copy_box(paper, {0, 0, at.width + 2, at.depth + 2}, window,
           {at.x - 1, at.y - 1, at.width + 2, at.depth + 2});
  // From here on whatever paints through the task lands on the paper, so there may be no return
  // before output_dc is put back.
  task->output_dc = paper;
  const colour_block& colours = colours_of(task, b);
  button_entry shape = b;
  // The copy is moved to 1, 1, inside the margin; b itself keeps its place on the screen.
  shape.box.x = shape.box.y = 1;
  const bool pressed = b.state == button_state::pressed, under_mouse = b.state == button_state::under_mouse;
  // When the parts are painted from outside, the button as a whole isn't shown pressed and gets no
  // ring for the mouse.
  const bool whole = !(b.style & button_style::parts && b.style & button_style::painted_outside);
  DisplayPrompt(pressed && whole ? paint::current : 0, &shape.box, &colours, "", first_button, 0);
  if (b.style & button_style::parts && (pressed || under_mouse))
    hot_prompt_hook(&shape, &task->colours[task_look::current_line], b.part);
  // The ring is 2 thick under the mouse and 1 for a button that just takes Enter. The caption
  // comes later, so it isn't covered.
  if (b.style & button_style::takes_enter || (under_mouse && whole))
    draw_ring(task, {1, 1, at.width, at.depth}, under_mouse && whole ? 2 : 1);
  put_caption(task, shape, colours);
  task->output_dc = window;
  zap_current_pen();
  // A layer starts at its own 0, 0, the window's copy at the button's place. The margin is left
  // behind in both cases.
  if (b.paper)
    copy_box(b.paper, {0, 0, at.width, at.depth}, paper, {1, 1, at.width, at.depth});
  else
    copy_box(window, at, paper, {1, 1, at.width, at.depth});
  destroy_context(paper);
}

// An entry without a width counts as no button, just like an empty slot or a handle out of range.
button_entry* live_button(const PWS* task, int handle) {
  const int slot = handle - first_button;
  button_entry* b = slot >= 0 && slot < button_count ? task->buttons[slot] : nullptr;
  return b && b->box.width ? b : nullptr;
}

// A state below the range becomes normal, one above it pressed.
std::uint8_t known_state(int state) {
  return static_cast<std::uint8_t>(std::clamp<int>(state, button_state::normal, button_state::pressed));
}

// The mouse passes often: what looks as it should isn't painted.
void show_state(PWS* task, button_entry& b, int state) {
  const auto part = static_cast<std::uint8_t>(b.style & button_style::parts ? task->button_part : b.part);
  // The part is compared too: going from one part to another with the same state has to be
  // painted.
  if (b.state == known_state(state) && b.part == part) return;
  b.state = known_state(state);
  b.part = part;
  paint_button(task, b);
}

int make(PWS* task, const button_request& asked) {
  // The first free slot is taken, so the handle of a killed button is given out again.
  int slot = 0;
  while (slot < button_count && task->buttons[slot]) ++slot;
  auto* b = slot < button_count
                ? static_cast<button_entry*>(heap_alloc(task->private_heap, sizeof(button_entry)))
                : nullptr;
  if (!b) {
    show_alert(alert::failure, "Out of BUTTON handles");
    return 0;
  }
  const auto short_int = [](int v) { return static_cast<std::int16_t>(v); };
  b->style = asked.style;
  // The values must follow the order of the members, place and size first and then the frames.
  b->asked = {short_int(asked.x),          short_int(asked.y),          short_int(asked.width),
              short_int(asked.depth),      short_int(asked.frame_top),  short_int(asked.frame_bottom),
              short_int(asked.frame_left), short_int(asked.frame_right)};
  // Reads the style and the asked place, so both are set before it.
  put_place(task, *b);
  constexpr std::uint64_t usual = box_look::raised | box_look::twofold | box_look::shaded;
  b->box.normal_look = asked.normal_look ? asked.normal_look : usual;
  b->box.current_look = asked.current_look ? asked.current_look : usual;
  b->box.font_size = static_cast<std::uint8_t>(asked.font_size ? asked.font_size : global.default_font_size);
  b->value = static_cast<std::uint16_t>(asked.value);
  b->level = task->overlay_top;
  b->hot_key = asked.hot_key;
  b->part = 1;
  b->state = known_state(asked.state);
  // Each caption is cut to 79 characters; a missing text is passed over.
  for (int n = 0; n < 3; ++n)
    if (asked.texts[n]) text_copy_max(b->captions[n], asked.texts[n], 79);
  task->buttons[slot] = b;
  // While a question waits, the button is just entered in the table, without layer or painting.
  if (task->box_buttons && task->has(flag::question_waits)) return first_button + slot;  // its box shows it
  take_layer(task, *b);
  paint_button(task, *b);
  return first_button + slot;
}

void drop(PWS* task, int slot) {
  // The slot is emptied first, so that the repainting below can't find an entry that is already
  // freed.
  button_entry* const b = std::exchange(task->buttons[slot], nullptr);
  const box at{b->box.x, b->box.y, b->box.width, b->box.depth};
  // Read before drop_layer clears the pointer. A button with a layer uncovers the picture when the
  // layer goes; one painted into the window leaves its marks there, and they must be painted over.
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
  // Handle 0 asks for a new button and gets its handle back. Any other handle sets the state of an
  // existing one and returns its value, so the result means different things.
  if (!asked->handle) return make(task, *asked);
  button_entry* const b = live_button(task, asked->handle);
  if (!b) {
    show_alert(alert::failure, "Invalid handle sent to BUTTON");
    return 0;
  }
  b->state = 0;  // it's painted in any case
  show_state(task, *b, asked->state);
  return b->value;
}

// The parts of a disabled button still show which of them the mouse is on.
void display_button(int handle, int state) {
  trace_scope trace(351);
  PWS* const task = current_pws();
  button_entry* const b = live_button(task, handle);
  if (!b) return;
  if (!(b->style & button_style::disabled))
    show_state(task, *b, state);
  else if (b->style & button_style::parts)
    show_state(task, *b, std::min<int>(state, button_state::under_mouse));
}

// Handles below first_button give the first slot, and those past the end null. The pointer still
// belongs to the table and is dead once the button is killed.
button_entry* get_button_xyz(int handle) {
  const int slot = std::max(handle, first_button) - first_button;
  return slot < button_count ? current_pws()->buttons[slot] : nullptr;
}

void kill_button(int handle) {
  trace_scope trace(352);
  PWS* const task = current_pws();
  // A handle out of range gives a warning, whereas a slot already empty is passed over, so killing
  // a button twice does no harm unless the slot has been taken anew.
  if (handle < first_button || handle >= first_button + button_count) {
    show_alert(alert::warning, "Invalid handle sent to KILL_BUTTON");
  } else if (task->buttons[handle - first_button]) {
    drop(task, handle - first_button);
  }
}

// Works the places out again from what was asked and the scale of the moment. The old layer has
// the old size, so it's dropped and a new one taken before painting.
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
