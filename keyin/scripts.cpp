// Keys that programs type into the screens of tasks.
#include <utility>
#include "global_record.h"
#include "key_codes.h"
#include "key_source.h"
#include "keyin.h"
#include "keyscript/keyscript.h"
#include "platform/main_thread.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

constexpr int patience = 1000;  // ms that a program waits for the other task, which may be gone or at work
constexpr std::uint8_t feeding = 255, typing = 10;  // script_mode; others tell the speed of the feeder

bool has_scripted_key(PWS* task) {
  lock_scope hold(task->key_lock);
  return !task->script_buffer.empty();
}

bool take_scripted_key(PWS* task, std::uint16_t* code) {
  {
    lock_scope hold(task->key_lock);
    std::vector<std::uint16_t>& keys = task->script_buffer;
    if (keys.empty()) {
      if (task->script_mode == typing) task->script_mode = 0;
      return false;
    }
    *code = keys.front();
    keys.erase(keys.begin());
    if (!keys.empty()) return true;
  }
  wake(&task->script_buffer);
  return true;
}

void end_script(PWS* task) {
  {
    lock_scope hold(task->key_lock);
    task->script_buffer.clear();
    task->script_mode = 0;
  }
  wake(&task->script_buffer);
}

// Waiting for the other task --------------------------------------------------------------------------------

// A task can't wait for itself: what its own functions type comes when they have returned.
static bool can_wait(const PWS* target) {
  return target && !target->scripting_now && target->own_thread != thread_id() && !on_main_thread();
}

static bool takes_keys(const PWS* target) {
  return target->task_window ||
         (target->has(flag::driven) && target->work_record && !target->has(flag::ended));
}

void put_auto_wait(PWS* target) {
  if (!can_wait(target)) return;
  const in_use busy(target);
  wait_until(
      {&target->script_buffer, &target->task_window},
      [target] {
        return !takes_keys(target) || (!has_scripted_key(target) && target->script_mode != feeding);
      },
      patience);
}

static void wait_until_it_listens(PWS* target) {
  if (!can_wait(target)) return;
  wait_until(
      {&target->open_flags, &target->task_window},
      [target] {
        return !takes_keys(target) || (target->has(flag::waiting_for_keys) && target->script_mode != feeding);
      },
      patience);
}

// Typing ----------------------------------------------------------------------------------------------------

static void add(PWS* target, const std::vector<std::uint16_t>& keys) {
  {
    lock_scope hold(target->key_lock);
    if (!target->script_mode) {
      target->script_mode = typing;
      target->pressed_keys &= ~pressed_key::esc;  // an old one doesn't end the new script
    }
    target->script_buffer.insert(target->script_buffer.end(), keys.begin(), keys.end());
  }
  signal_event(target->key_event);
}

// The new text stands in the place of the old one.
static void empty_field(PWS* target) {
  if (!target->work_record || !target->curprompt || !target->curline) return;
  const pws_scope as(target);
  if (!as.task) return;
  occ_put_text2(0, target->curprompt, target->curline, "");
  *target->edit_text = 0;
  target->input.caret = 1;
  target->caret_column = 0;
}

void put_auto_data(PWS* target, const char* text) {
  if (!target) target = current_pws();
  const in_use busy(target);
  put_auto_wait(target);
  wait_until_it_listens(target);
  empty_field(target);
  add(target, std::vector<std::uint16_t>(text, text + std::strlen(text)));
  put_auto_wait(target);
}

static bool arrives(PWS* target, int key) {
  const auto there = [=] {
    return key >= key::go_to_line ? target->curline == key - key::go_to_line
                                  : target->curprompt == key - key::go_to_prompt;
  };
  return there();
}

void put_auto_spec_key(PWS* target, int key) {
  if (!target) target = current_pws();
  const in_use busy(target);
  wait_until_it_listens(target);
  put_auto_wait(target);
  add(target, {static_cast<std::uint16_t>(key)});
  put_auto_wait(target);
  if (key < key::go_to_prompt || !can_wait(target)) return;
  wait_until_it_listens(target);  // in the new place
  if (!arrives(target, key)) add(target, {static_cast<std::uint16_t>(key)});
}

void remove_auto_spec_key(PWS* target, int key, int count) {
  if (!target) target = current_pws();
  lock_scope hold(target->key_lock);
  std::vector<std::uint16_t>& keys = target->script_buffer;
  while (count-- > 0) {
    const auto at = std::find(keys.begin(), keys.end(), key);
    if (at == keys.end()) return;
    keys.erase(at);
  }
}

int auto_mode_on() {
  PWS* const task = current_pws();
  const int speed = num_text_to_short(task->request_text);
  task->pressed_keys &= ~pressed_key::esc;
  task->script_mode = speed > 0 && speed < feeding ? static_cast<std::uint8_t>(speed) : typing;
  task->last_key_shift = 0;
  start_feeder();
  return 0;
}
