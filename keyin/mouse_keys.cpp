// The mouse in fields that don't belong to the screen: those of questions and messages.
#include <utility>
#include "corekit/corekit.h"
#include "inp_vals.h"
#include "key_codes.h"
#include "key_source.h"
#include "keyin_block.h"
#include "prompt_entry.h"
#include "screen/mouse.h"
#include "screen/screen.h"

// A button stands for a key, or for a letter that answers the question at once.
static int key_of_button(PWS* task, inp_vals& in, int value) {
  if (value < 0) value = value > -10 ? '0' - value : 'A' - 10 - value;  // one of several in a button
  if (value < ' ' || value > 0xFF) return value;
  if (in.field_flags & field_flag::display_only || !in.text) return key::enter;
  in.text[0] = static_cast<char>(value);
  in.text[1] = 0;
  in.caret = 2;
  task->raise(flag::changed);
  return key::enter;
}

// Prompts of the screen behind the question may have functions for the mouse.
static void release_on_prompt(int prompt, int line) {
  pmt_exec(prompt, line ? line : 1, prompt_flag::hot_spot);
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
  constexpr int left_to_screen = 1;  // it looks at the events itself
  if (task->mouse_mode == left_to_screen) {
    block.by_mouse = true;
    return code;
  }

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
    if (spot > 0) release_on_prompt(spot, line);
    return key::none;
  }
  if (!result) return key::none;
  block.by_mouse = true;
  if (result != mouse_result::run_event) return code;
  in.action_code = task->reqevent;
  return key::null_plain;
}
