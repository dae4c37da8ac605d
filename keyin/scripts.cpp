// Keys that programs type into the screens of tasks.
#include "key_codes.h"
#include "key_source.h"
#include "keyin.h"
#include "keyscript/keyscript.h"
#include "platform/main_thread.h"
#include "screen/workspace.h"
#include "textops/textops.h"

constexpr int patience = 1000;  // ms that a program waits for the other task, which may be gone or at work

// Beside the code of a key in the script.
constexpr std::uint16_t begins_text = 0x8000, own_key = 0x4000, code_bits = 0x3FFF;

bool has_scripted_key(PWS* task) {
  lock_scope hold(task->key_lock);
  return !task->script_buffer.empty();
}

// What another task has started runs in scripted mode until the next key is wanted: no stray Esc stops it.
// A key that a task has typed for itself, as for a click on a button, is the user's own. Background work
// keeps the mode on between its steps.
bool take_scripted_key(PWS* task, std::uint16_t* code, bool* replaces) {
  std::uint16_t taken = 0;
  {
    lock_scope hold(task->key_lock);
    std::vector<std::uint16_t>& keys = task->script_buffer;
    const bool had_keys = !keys.empty();
    while (!taken && !keys.empty()) {
      taken = replaces || keys.front() & code_bits ? keys.front() : 0;
      keys.erase(keys.begin());
    }
    const bool over = keys.empty() && (!taken || taken & own_key) && !task->background_work;
    if (over && task->script_mode == script::typing) task->script_mode = 0;
    if (!had_keys) return false;
  }
  wake(&task->script_buffer);
  if (!taken) return false;
  *code = taken & code_bits;
  if (replaces) *replaces = taken & begins_text;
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
  return target->task_window || target->starting ||
         (target->has(flag::driven) && target->work_record && !target->has(flag::ended));
}

void put_auto_wait(PWS* target) {
  if (!can_wait(target)) return;
  const in_use busy(target);
  wait_until(
      {&target->script_buffer, &target->task_window, &target->starting},
      [target] { return !takes_keys(target) || !has_scripted_key(target); }, patience);
}

static bool listens(PWS* target) { return target->has(flag::waiting_for_keys) && !has_scripted_key(target); }

static void wait_until_it_listens(PWS* target) {
  if (!can_wait(target)) return;
  wait_until(
      {&target->open_flags, &target->task_window, &target->starting},
      [target] { return !takes_keys(target) || listens(target); }, patience);
}

// Typing ----------------------------------------------------------------------------------------------------

static void add(PWS* target, const std::vector<std::uint16_t>& keys) {
  wait_until_it_listens(target);
  const std::uint16_t own = target->own_thread == thread_id() ? own_key : 0;
  {
    lock_scope hold(target->key_lock);
    if (!target->script_mode) {
      target->pressed_keys &= ~pressed_key::esc;  // an old one doesn't end the new script
      target->script_mode = script::typing;
    }
    for (const std::uint16_t k : keys) target->script_buffer.push_back(k | own);
  }
  signal_event(target->key_event);
  put_auto_wait(target);
}

// The task empties its field itself, when it comes to the text: a question that stands meanwhile takes it
// as its answer, and the field behind that stays.
void put_auto_data(PWS* target, const char* text) {
  if (!target) target = current_pws();
  const in_use busy(target);
  if (!*text && !target->script_mode && target->background_work) return add(target, {});
  std::vector<std::uint16_t> keys(text, text + std::max<std::size_t>(std::strlen(text), 1));
  keys[0] |= begins_text;
  add(target, keys);
}

// A function of the field that is left may send the cursor elsewhere: then once more, from there.
static void jump(PWS* target, std::uint16_t key) {
  for (int tries = 0; tries < 2; ++tries) {
    add(target, {key});
    wait_until_it_listens(target);
    if (!can_wait(target) || !listens(target) || target->has(flag::question_waits)) return;
    if (key == key::go_to_prompt + target->curprompt || key == key::go_to_line + target->curline) return;
  }
}

void put_auto_spec_key(PWS* target, int key) {
  if (!target) target = current_pws();
  const in_use busy(target);
  const auto code = static_cast<std::uint16_t>(key ? key & code_bits : key::null_plain);
  if (code >= key::go_to_prompt)
    jump(target, code);
  else
    add(target, {code});
}

void remove_auto_spec_key(PWS* target, int key, int count) {
  if (!target) target = current_pws();
  {
    lock_scope hold(target->key_lock);
    std::erase_if(target->script_buffer,
                  [&](std::uint16_t k) { return (k & ~own_key) == key && count-- > 0; });
  }
  wake(&target->script_buffer);
}

int auto_mode_on() {
  PWS* const task = current_pws();
  if (task->script_mode == script::fed) return 0;  // it runs already
  const int speed = num_text_to_short(task->request_text);
  task->pressed_keys &= ~pressed_key::esc;
  task->script_mode = speed > 0 && speed < 255 ? static_cast<std::uint8_t>(speed) : script::typing;
  task->last_key_shift = 0;
  start_feeder();
  return 0;
}
