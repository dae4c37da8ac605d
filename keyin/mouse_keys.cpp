// The mouse for whoever waits for keys beside the screen: a module with a field or a view of its own.
#include <utility>
#include "corekit/corekit.h"
#include "inp_vals.h"
#include "key_codes.h"
#include "key_source.h"
#include "keyin.h"
#include "keyin_block.h"
#include "prompt_entry.h"
#include "screen/mouse.h"
#include "screen/screen.h"

// A button stands for a key, or for a letter that answers the question at once.
static int key_of_button(PWS* task, inp_vals& in, int value) {
  value = button_key(value);
  if (value < ' ' || value > 0xFF) return value;
  if (in.field_flags & field_flag::display_only || !in.text) return key::enter;
  in.text[0] = static_cast<char>(value);
  in.text[1] = 0;
  in.caret = 2;
  task->raise(flag::changed);
  return key::enter;
}

// The screen's own hot spots run their functions, and the click is used up.
static int release_on_prompt(PWS* task, int prompt, int line) {
  const bool used = pmt_exec(prompt, line ? line : 1, prompt_flag::hot_spot);
  if (task->reqevent == field_event::refresh) return key::none;
  task->keyin_block->by_mouse = true;
  return used ? key::null_plain : key::mouse_up;
}

static bool over_button() {
  constexpr int popup_spot = 10000;
  const int spot = is_hot_spot(nullptr) & 0xFFFF;
  return spot >= first_button && spot < popup_spot;
}

// Those that the caller looks at itself.
static bool passes(PWS* task, int code) {
  if (task->mouse_mode != mouse_use::buttons) return task->mouse_mode == mouse_use::nothing;
  if (code == key::mouse_move) {
    jiggle_mouse();
    return !over_button();
  }
  const bool click = code == key::mouse_down || code == key::mouse_double || code == key::mouse_up;
  return !click || !over_button();
}

static void go_to_last_spot(PWS* task, int code) {
  if (code != key::mouse_go && code != 505 && code != 506) return;
  task->goto_prompt = task->lasthot;
  beep(1);
}

static void drag_toggle(PWS* task) {
  constexpr int far_enough = 20;
  auto& toggle = task->keyin_block->toggle;
  const int step = std::exchange(toggle.moving, true) ? task->mousex - toggle.last_x : 0;
  toggle.last_x = task->mousex;
  toggle.sum = std::max(toggle.sum + (toggle.on ? step : -step), 0);
  if (toggle.sum < far_enough) return;
  toggle.sum = 0;
  toggle.on = !toggle.on;
  if (toggle.thrown) toggle.thrown(task);
}

int key_of_mouse(PWS* task, inp_vals& in, int code) {
  keyin_block& block = *task->keyin_block;
  if (block.toggle.used && code == key::mouse_move) drag_toggle(task);
  if (block.toggle.used && code == key::mouse_up) {
    block.toggle.moving = false;
    task->buttondown = 0;
    return key_of_button(task, in, block.toggle.on ? 'Y' : 'N');
  }
  if (passes(task, code)) {
    if (task->mouse_mode == mouse_use::buttons && code != key::mouse_move)
      task->buttondown = code == key::mouse_down || code == key::mouse_double;
    block.by_mouse = true;
    return code;
  }

  if (task->dragging && (code == 508 || code == 509)) code = code == 508 ? key::mouse_go : key::mouse_right;
  go_to_last_spot(task, code);
  task->mousekey = static_cast<std::uint16_t>(code);
  const std::uint16_t prompt = task->curprompt;
  const std::int16_t at_line = task->curline;
  std::int16_t spot = 0, line = 0;
  const int result = standard_mouse(&spot, &line);
  task->curprompt = prompt;
  task->curline = at_line;

  if (result == mouse_result::go_there) {
    if (code != key::mouse_up) return key::none;
    if (spot >= first_button) return key_of_button(task, in, line);
    return spot > 0 ? release_on_prompt(task, spot, line) : key::none;
  }
  if (!result) return key::none;
  block.by_mouse = true;
  if (result != mouse_result::run_event) return code;
  in.action_code = task->reqevent;
  return key::null_plain;
}
