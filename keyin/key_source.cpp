// Where a task takes its keys. It sleeps until there is one, or until something else wants it: a program that
// types, a window of another size, the end of the system.
#include "key_source.h"

#include <utility>
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "field.h"
#include "global_record.h"
#include "key_codes.h"
#include "keyin.h"
#include "keyin_block.h"
#include "platform/windows.h"
#include "printers/printers.h"
#include "prompt_entry.h"
#include "record/keeping.h"
#include "record/looks.h"
#include "screen/mouse.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "station/station.h"

static global_record& global = *get_global_record();

constexpr int repeat_ms = 20;         // between two events of a mouse button that stays down
constexpr int first_repeat_ms = 350;  // a click is shorter
constexpr int step_ms = 100;          // from one start of a task's background work to the next

// What wants the task ---------------------------------------------------------------------------------------

static bool has_key(PWS* task) {
  lock_scope hold(task->key_lock);
  return task->key_count > 0;
}

static bool shall_quit(const PWS* task) {
  return (global.shutdown_state == 3 || task->quit_requested) && !task->quit_suppressed;
}

// Another thread may take the task's input for a while.
static bool owned_elsewhere(const PWS* task) {
  const std::uint32_t me = thread_id(), first = task->key_owner, second = task->second_key_owner;
  return (first && first != me) || (second && second != me);
}

static bool repeats(const PWS* task) { return task->repeat_key && task->buttondown; }

// Whoever lets go of the input signals key_event.
static bool is_held(PWS* task) {
  return owned_elsewhere(task) || (task->script_hold && has_scripted_key(task));
}

static bool user_stops_script(const PWS* task) {
  return task->script_mode && task->pressed_keys & pressed_key::esc;
}

// Not in the middle of a script or a function, and not where nobody would see it.
static bool serves_menu(const PWS* task) {
  return global.hot_request && task->task_window && !is_scripted(task) && !task->dispatch_busy;
}

static bool is_wanted(PWS* task) {
  if (shall_quit(task) || task->has(flag::closed)) return true;
  if (is_held(task)) return false;
  const bool script_over = task->script_mode == script::typing && !task->background_work;
  return has_scripted_key(task) || script_over || user_stops_script(task) ||
         (has_key(task) && !is_scripted(task)) || task->reqevent == field_event::asked_59 ||
         task->refresh_pending || task->resize_pending || serves_menu(task);
}

// Work beside the typing ------------------------------------------------------------------------------------

// One at a time in the whole station. It works for the task, which goes on taking keys.
static void run_background_work(void* argument) {
  {
    const pws_scope as(static_cast<PWS*>(argument));
    trace_scope trace(690);
    void (*const work)() = as.task ? as.task->background_work.load() : nullptr;
    if (work && !run_guarded(work)) as.task->background_work = nullptr;
  }
  global.background_running = false;
  wake(&global.background_running);
}

// `forever`: there is none, or some is running, whose end wakes the task.
static int time_to_next_step(PWS* task) {
  if (!task->background_work || global.background_running || is_held(task)) return forever;
  const std::uint32_t since = clock_ms() - task->keyin_block->step_began;
  return since < step_ms ? step_ms - static_cast<int>(since) : 0;
}

// It runs again and again, until it clears background_work.
static void start_background_work(PWS* task) {
  if (time_to_next_step(task) || global.background_running.exchange(true)) return;
  task->keyin_block->step_began = clock_ms();
  if (!start_thread("background", run_background_work, task)) global.background_running = false;
}

static void take_over_background_work(PWS* task) {
  const PWS* parent = task->parent_pws;
  if (!task->background_work && parent && parent->has(flag::share_background))
    task->background_work = parent->background_work.load();
}

// What the menus of the main window ask for; the first task that has time does it.
static void serve_menu(PWS* task) {
  const auto open = [](const char* name) { screen(opened::by_name, 0, 0, name); };
  switch (global.hot_request.exchange(0)) {
    case menu_request::printers: ptr_setup(); break;
    case menu_request::fonts: open("fonts"); break;
    case menu_request::defaults: open("DEFAULTS"); break;
    case menu_request::preferences: open("PREFERENCES"); break;
    case menu_request::colours: open("COLORS"); break;
    case menu_request::home:
      put_key(task, {.code = key::home});
      put_key(task, {.code = key::home});
      break;
  }
}

// Waiting ---------------------------------------------------------------------------------------------------

// False: `most` ms have gone by, and nothing has happened.
static bool wait_for_work(PWS* task, int most = forever) {
  const bool had_work = task->background_work, was_running = global.background_running;
  const std::uint16_t day = global.today;  // at midnight idle functions give blank documents the new date
  const int step = time_to_next_step(task);
  const bool step_first = step != forever && (most == forever || step < most);
  keep_changes();  // before the user sees that nothing more is going on
  task->raise(flag::waiting_for_keys);
  const bool woken = wait_until(
      {&task->key_event, &global.shutdown_state, &global.hot_request, &global.background_running,
       &global.today},
      [=] {
        return is_wanted(task) || global.today != day ||
               (task->background_work && (!had_work || global.background_running != was_running));
      },
      step_first ? step : most);
  task->lower(flag::waiting_for_keys);
  return woken || step_first;
}

// The next key ----------------------------------------------------------------------------------------------

static bool is_special(int code) { return code >= key::f1 && code < key::shift_left; }

// Programs name a place of the screen: the field is left as by Enter, and the cursor goes there.
static void ask_for_place(PWS* task, int code) {
  const bool line = code >= key::go_to_line;
  task->goto_prompt = static_cast<std::uint16_t>(line ? task->curprompt : code - key::go_to_prompt);
  const prompt_entry* there = task->entry(task->goto_prompt);
  const int same_line = there && (there->group_head || there->lines_shown > 1) ? task->curline : 1;
  task->goto_line = static_cast<std::uint16_t>(line ? code - key::go_to_line : same_line);
  task->raise(flag::scripted_jump);
}

static queued_key scripted(PWS* task, std::uint16_t code) {
  if (code >= key::go_to_prompt) {
    ask_for_place(task, code);
    return queued_key{.code = key::enter};
  }
  if (code == key::mouse_down) task->buttondown = 1;
  const auto within = [code](int first, int count) { return code >= first && code < first + count; };
  std::uint16_t shift = 0;
  if (within(key::shift_f1, 16) || within(key::shift_left, 12)) shift = shift_state::shift;
  if (within(key::ctrl_f1, 16) || within(key::ctrl_left, 12)) shift = shift_state::ctrl;
  if (within(key::alt_f1, 16) || within(key::alt_left, 12)) shift = shift_state::alt;
  return {code, shift, task->mousex, task->mousey};
}

// For the text that a program types in its place.
static void empty_field(PWS* task, inp_vals& in) {
  const bool locked = in.field_flags & (field_flag::no_changes | field_flag::display_only) &&
                      !(in.field_flags2 & field_flag2::check_box);
  if (!in.text || !*in.text || locked) return;
  *in.text = 0;
  in.caret = 1;
  drop_selection(task);
  task->raise(flag::changed);
}

// The user means nothing else by this Esc, nor by what was typed to no avail before it.
static void stop_script(PWS* task) {
  task->pressed_keys &= ~pressed_key::esc;
  task->background_work = nullptr;
  end_script(task);
  drop_keys_up_to(task, key::esc);
}

static bool next_scripted(PWS* task, inp_vals& in, queued_key* k) {
  if (user_stops_script(task)) {
    stop_script(task);
    *k = {task->last_key, task->last_key_shift};
    return task->esc_delivers;
  }
  std::uint16_t code;
  bool replaces;
  if (!take_scripted_key(task, &code, &replaces)) return false;
  if (replaces) empty_field(task, in);
  *k = scripted(task, code ? code : +key::redisplay);
  return true;
}

static void note_asking(PWS* task, bool asks) {
  const lock_scope hold(task->key_lock);
  std::uint32_t& since = task->keyin_block->asking_since;
  if (!asks || !since) since = asks ? clock_ms() : 0;
}

static bool next_typed(PWS* task, queued_key* k) {
  if (is_scripted(task) || !take_key(task, k)) return false;
  if (k->code != key::mouse_move) note_asking(task, false);
  task->keyin_block->stop_key_ahead = has_queued(task, key::esc) || has_queued(task, key::f9);
  if (task->refresh_scheduled.exchange(false)) {
    const bool scripting = task->scripting_now.exchange(true);
    put_auto_spec_key(task, key::refresh);
    task->scripting_now = scripting;
  }
  std::int16_t unseen = 0;
  global.key_seen_state.compare_exchange_strong(unseen, 1);
  return true;
}

// The button is still down on something that repeats.
static queued_key repeated(PWS* task) {
  std::uint16_t code = task->repeat_key;
  if (!left_button_held()) {
    code = key::mouse_up;
    task->repeat_key = 0;
  }
  return {code, 0, task->mousex, task->mousey};
}

// False: something else has been done, and it's time to look again.
static bool next_key(PWS* task, inp_vals& in, queued_key* k) {
  if (shall_quit(task)) {
    task->quit_requested = false;
    *k = {.code = key::f9};
    return true;
  }
  if (is_held(task)) {
    wait_for_work(task);
    return false;
  }
  if (next_scripted(task, in, k)) return true;
  start_background_work(task);
  if (next_typed(task, k))
    return k->code >= key::mouse_down || !task->buttondown || !task->deaf_while_pressed;
  *k = {};
  if (task->reqevent == field_event::asked_59) return true;
  follow_resize(task);
  if (task->refresh_pending.exchange(false)) {
    k->code = key::refresh;
    return true;
  }
  if (serves_menu(task)) {
    serve_menu(task);
    return false;
  }
  if (idlefunc()) return false;
  std::int16_t seen = 1;
  global.key_seen_state.compare_exchange_strong(seen, 0);
  note_asking(task, true);
  const bool watches = task->at_main_menu && task->idle_pending[1];  // no key would make it look again
  if (!repeats(task)) {
    wait_for_work(task, watches ? step_ms : forever);
    return false;
  }
  const int held_for = static_cast<int>(clock_ms() - task->press_time);
  if (wait_for_work(task, std::max(first_repeat_ms - held_for, repeat_ms))) return false;
  *k = repeated(task);
  return true;
}

// What the field gets ---------------------------------------------------------------------------------------

static void note_modifiers(PWS* task, const queued_key& k) {
  task->last_key_shift = k.shift | (is_special(k.code) ? shift_state::special_key : 0);
  task->modifier_state[0] = (k.shift & shift_state::alt) != 0;
  task->modifier_state[1] = (k.shift & shift_state::ctrl) != 0;
  task->modifier_state[2] = (k.shift & shift_state::shift) != 0;
}

// Keys that come without a code of their own for what is held down beside them.
static int with_modifiers(int code, int shift) {
  const auto variant = [shift](int plain, int shifted, int ctrl, int alt) {
    if (shift & shift_state::shift) return shifted;
    if (shift & shift_state::ctrl) return ctrl;
    return shift & shift_state::alt ? alt : plain;
  };
  switch (code) {
    case key::none: return variant(key::null_plain, key::null_shift, key::null_ctrl, key::null_plain);
    case key::backspace: return variant(code, key::shift_backspace, key::ctrl_backspace, key::alt_backspace);
    case key::tab: return variant(code, key::shift_tab, key::ctrl_tab, key::alt_tab);
    default: return code;
  }
}

// With Shift the keys that move the caret select: from where it stands now, if nothing is selected yet.
static int begin_selection(PWS* task, const inp_vals& in, int code, int shift) {
  const bool words = shift & shift_state::ctrl;
  int moves;
  switch (code) {
    case key::shift_left: moves = words ? key::ctrl_left : key::left; break;
    case key::shift_right: moves = words ? key::ctrl_right : key::right; break;
    case key::shift_home: moves = key::home; break;
    case key::shift_end: moves = key::end; break;
    case key::shift_up:
    case key::shift_down: moves = code; break;
    default: return code;
  }
  if (!task->sel_start || task->dragprompt != task->curprompt) {
    task->dragprompt = task->curprompt;
    task->sel_start = task->sel_end = std::max<std::uint16_t>(in.caret, 1);
    task->sel_first_line = task->sel_last_line = static_cast<std::uint16_t>(std::max<int>(task->curline, 1));
  }
  return moves;
}

// A screen that has named letters for Alt gets them in its functions for keys, with alt_state raised.
static bool serve_alt_letter(PWS* task, const queued_key& k) {
  const int letter = k.code < 128 && std::isalpha(k.code) ? std::tolower(k.code) : 0;
  if (!letter || k.shift & shift_state::ctrl || !(k.shift & shift_state::alt) ||
      !std::strchr(task->alt_letters, letter))
    return false;
  task->last_key = static_cast<std::uint16_t>(letter);
  task->alt_state = 1;
  keypress_when();
  task->alt_state = 0;
  return true;
}

// Gives key::none when the field has nothing to do with it.
static int key_for_field(PWS* task, inp_vals& in, const queued_key& k) {
  task->last_key = k.code;
  if (k.code != key::mouse_move && std::exchange(task->keyin_block->key_for_screen, false)) {
    constexpr int asked_key = 55;
    task->input.exit_key = k.code & 0xFF;
    const std::uint16_t event = task->curevent;
    scr_exec(asked_key);
    task->curevent = event;
    return key::none;
  }
  if (k.code >= key::mouse_down && k.code <= key::wheel_down) return key_of_mouse(task, in, k.code);
  if (serve_alt_letter(task, k)) return key::none;
  if (k.code == key::alt_home) {
    back_to_menu(task);
    return key::none;
  }
  if (k.code == key::f9) beep(1);
  if (const int left = calculate(task, in, k.code); left != k.code) return left;
  return begin_selection(task, in, with_modifiers(k.code, k.shift), k.shift);
}

int getachar(inp_vals* in) {
  trace_scope trace(384);
  PWS* const task = current_pws();
  const in_use busy(task);
  const dc_yield rest(task->dc_lock);
  if (!task->keyin_block) ini_G_keyin();
  task->keyin_block->by_mouse = false;
  take_over_background_work(task);
  for (;;) {
    queued_key k;
    if (task->has(flag::closed) && !task->quit_requested) return task->last_key = key::null_plain;
    if (!next_key(task, *in, &k)) continue;
    look_anew();
    note_modifiers(task, k);
    const int key = key_for_field(task, *in, k);
    if (key) return task->last_key = static_cast<std::uint16_t>(key);
    if (task->has(flag::end_screen) || task->has(flag::closed)) return task->last_key = key::null_plain;
  }
}

// For loops that wait or look for keys themselves -----------------------------------------------------------

int wait_for_key() {
  PWS* const task = current_pws();
  constexpr int still_waits = 4;
  if (task->script_mode && task->script_mode != still_waits) return 0;
  int key;
  do {
    inp_vals in;
    key = getachar(&in);
  } while (key == key::mouse_move && !task->buttondown && !task->pointer_stop && !task->quit_requested &&
           !task->stop_waiting);
  return task->last_key = static_cast<std::uint16_t>(key);
}

int check_for_key() {
  PWS* const task = current_pws();
  queued_key k;
  if (!task->keyin_block || task->script_mode || !take_key(task, &k)) return 0;
  note_modifiers(task, k);
  if (k.code == key::mouse_move && !task->buttondown) return 0;
  return task->last_key = static_cast<std::uint16_t>(with_modifiers(k.code, k.shift));
}

void remove_keystrokes() { drop_keys(current_pws()); }

int keyin_kbhit() {
  PWS* const task = current_pws();
  const int typed = std::exchange(task->typed_char, 0);
  if (typed < ' ' || typed > 127) return 0;
  return task->last_key = static_cast<std::uint16_t>(typed);
}

int is_spec_key() {
  const std::uint8_t(&held)[3] = current_pws()->modifier_state;
  return (held[2] ? 1 : 0) | (held[1] ? 2 : 0) | (held[0] ? 4 : 0);
}

int jiggle_mouse() {
  current_pws()->mousekey = key::mouse_move;
  std::int16_t spot = -1, line = 0;
  return standard_mouse(&spot, &line);
}

// Keys that stop a long work or steer it: noted when they are pressed while the task works ------------------

static int pressed(PWS* task, std::uint8_t bit, int code) {
  if (!(task->pressed_keys & bit)) return 0;
  drop_first_key(task, code);
  return code;
}

int ctrlc() {
  PWS* const task = current_pws();
  if (task->script_mode) {
    task->pressed_keys &= ~pressed_key::ctrl_break;
    return 0;
  }
  constexpr int f9_is_no_stop = 2;
  if (global.key_seen_state != f9_is_no_stop && pressed(task, pressed_key::f9, key::f9)) return key::f9;
  if (const int esc = pressed(task, pressed_key::esc, key::esc)) {
    task->reqevent = 0;
    return esc;
  }
  return task->pressed_keys & pressed_key::ctrl_break;
}

int F2F3F4() {
  PWS* const task = current_pws();
  if (task->script_mode) return 0;
  constexpr std::uint8_t bits[] = {pressed_key::f2, pressed_key::f3, pressed_key::f4};
  for (int n = 0; n < 3; ++n)
    if (const int code = pressed(task, bits[n], key::f2 + n)) {
      task->pressed_keys &= ~bits[n];
      return code;
    }
  return 0;
}

// What was typed ahead of the functions that run now is meant for the screen, and comes in its turn: without
// it the keys behind would reach the wrong one.
void reset_ctrlc() {
  PWS* const task = current_pws();
  task->pressed_keys = 0;
  if (task->keyin_block && task->keyin_block->stop_key_ahead) return;
  while (drop_first_key(task, key::esc) || drop_first_key(task, key::f9)) {
  }
}
