// The events that others raise: idle time, key presses, changes, and a prompt's own functions.
#include <utility>
#include "corekit/corekit.h"
#include "dispatch.h"
#include "global_record.h"
#include "keyin/key_source.h"
#include "keyin/keyin.h"
#include "keyin/keyin_block.h"
#include "painter.h"
#include "prompt_entry.h"
#include "screen.h"
#include "slotio/slotio.h"
#include "textops/textops.h"
#include "workspace.h"

static global_record& global = *get_global_record();

int scr_exec(int event) {
  PWS* task = current_pws();
  if (!has_functions(task->screen_lists)) return 1;
  const std::uint16_t asked = std::exchange(task->reqevent, event),
                      running = std::exchange(task->curevent, event);
  const int result = screen_pass();
  task->reqevent = asked;
  task->curevent = running;
  return result;
}

int stop_funcs() {
  current_pws()->stop_word = 1;
  return 1;
}

int did_it_change() {
  PWS* task = current_pws();
  task->raise(flag::changed);
  return has_functions(task->screen_lists) ? screen_pass() : 1;
}

// Idle time and key presses --------------------------------------------------------------------------------

// Runs a level as long as it has something to do for the event: each pass that finds nothing ends it until
// the user enters another prompt.
template <class Pending>
static bool go_on(Pending& pending, bool bound, int (*pass)(bool*)) {
  if (!pending) return true;
  bool nothing_ran = true;
  const bool open = !bound || pass(&nothing_ran);
  if (!open || nothing_ran) pending = 0;
  return open;
}

static int pending_passes(PWS* task, std::uint8_t (&own)[2], std::atomic<std::uint16_t>& common) {
  if (go_on(own[0], has_functions(task->prompt_lists), prompt_pass) &&
      go_on(own[1], has_functions(task->screen_lists), screen_pass))
    go_on(common, *global.global_functions, global_pass);
  return (own[0] != 0) + (own[1] != 0) + (common != 0);
}

// The user types on after these events as if nothing had happened.
struct kept_input {
  explicit kept_input(PWS* task)
      : task(task),
        event(task->curevent),
        asked(task->reqevent),
        column(task->caret_column),
        x(task->caret_x),
        y(task->caret_y),
        state(task->edit_state),
        stopped(std::exchange(task->stop_word, 0)) {}
  ~kept_input() {
    task->curevent = event;
    task->reqevent = asked;
    task->caret_column = column;
    task->caret_x = x;
    task->caret_y = y;
    task->edit_state = state;
    task->stop_word = stopped;
  }
  PWS* task;
  std::uint16_t event, asked, column;
  std::int16_t x, y;
  std::uint16_t state, stopped;
};

int idlefunc() {
  PWS* task = current_pws();
  if (task->has(flag::idle_held)) return 0;
  if (!task->idle_pending[0] && !task->idle_pending[1] && !global.global_idle_pending) return 0;
  const kept_input kept(task);
  task->raise(flag::bar_paint);
  task->reqevent = screen_event::idle;
  task->idle_goes_on = false;
  const bool ended = task->has(flag::end_screen);
  pending_passes(task, task->idle_pending, global.global_idle_pending);
  if (task->has(flag::end_screen) && !ended) task->refresh_pending = true;  // no key will come for it
  return task->idle_goes_on;
}

int keypress_when() {
  PWS* task = current_pws();
  if (!task->key_pending[0] && !task->key_pending[1] && !global.global_key_pending) return 0;
  const kept_input kept(task);
  const std::uint16_t prompt = task->curprompt;
  const std::int16_t line = task->curline;
  task->curevent = task->reqevent = screen_event::key_pressed;
  const int pending = pending_passes(task, task->key_pending, global.global_key_pending);
  task->curprompt = prompt;
  task->curline = line;
  return pending;
}

// A prompt's functions -------------------------------------------------------------------------------------

void load_edit_text(PWS* task) {
  text_copy_max(task->edit_text, occ_text(task->work_record, task->curprompt, task->curline),
                sizeof task->edit_text - 1);
}

constexpr std::size_t before_room = sizeof(PWS::before_text) - 1;

void note_text_before(PWS* task) {
  const std::string_view text = task->edit_text;
  text_copy_max(task->before_text, task->edit_text, before_room);
  if (!task->keyin_block) return;
  const char* const rest = text.size() > before_room ? task->edit_text + before_room : "";
  text_copy_max(task->keyin_block->rest_before, rest, sizeof task->keyin_block->rest_before - 1);
}

void take_back_text(PWS* task) {
  const std::string text = text_before(task);
  text_copy_max(task->edit_text, text.c_str(), sizeof task->edit_text - 1);
  occ_put_text2(0, task->curprompt, task->curline, text.c_str());
}

static bool paints_alone(const PWS* task, const prompt_entry& p) {
  return !task->buttondown && !task->label_colours && !p.group_head;
}

static void run_functions(PWS* task) {
  if (!has_functions(task->prompt_lists)) return;
  if (global.hide_caret_word) ShowCaretKeyin(0);
  const bool entry_mode = task->has(flag::entry_mode);
  if (!entry_mode && task->dispatch_type != own_entries) {
    const std::uint16_t event = task->reqevent;
    if (event == field_event::release) task->reqevent = 0;
    entry_pass();
    task->reqevent = event;
  }
  bool nothing_ran;
  pmtfunc(task->prompt_lists, entry_mode ? +entry_mode_entries : task->dispatch_type, &nothing_ran);
  if (!nothing_ran) task->raise(flag::skip_prompt_pass);
}

// The functions find their prompt current. One of them may have sent the focus elsewhere: it stays there.
static void run_prompt(PWS* task, prompt_entry& p, int prompt, int line, bool clicked) {
  const std::uint16_t kept_prompt = task->curprompt;
  const std::int16_t kept_line = task->curline;
  const bool jumped = task->has(flag::jump);
  const std::string kept_text = task->edit_text;
  const auto come_back = [&] {
    task->curprompt = kept_prompt;
    task->curline = kept_line;
  };

  task->curprompt = prompt;
  task->curline = line;
  if (task->work_record) load_edit_text(task);
  if (clicked && paints_alone(task, p)) display_prompt(paint::label | paint::data);
  loadpmtfuncs(task->screen_record);
  const bool hands_back = p.flags & prompt_flag::hot_spot && !task->label_colours;
  if (hands_back) come_back();

  task->curevent = task->reqevent;
  run_functions(task);
  if (clicked) task->reqevent = 0;
  if (task->take(flag::refresh_event)) task->reqevent = field_event::refresh;

  const bool stayed = task->curprompt == (hands_back ? kept_prompt : prompt) &&
                      task->curline == (hands_back ? kept_line : line) && task->has(flag::jump) == jumped;
  const bool moved = !stayed && !task->has(flag::entry_mode);
  if (!moved) come_back();
  loadpmtfuncs(task->screen_record);
  const prompt_entry* now = task->entry(task->curprompt);
  if (moved && clicked && now && paints_alone(task, *now) && !task->dragging && !task->stop_word)
    display_prompt(paint::label | paint::data | paint::current);
  text_copy_max(task->edit_text, kept_text.c_str(), sizeof task->edit_text - 1);
}

int pmt_exec(int prompt, int line, std::uint32_t flags) {
  PWS* task = current_pws();
  const in_use busy(task);
  prompt_entry* p = task->entry(prompt);
  if (!p) return 0;
  const int hot_spot = p->flags & prompt_flag::hot_spot ? 1 : 0;
  if ((flags && !(p->flags & flags)) || p->flags & prompt_flag::special) return hot_spot;
  const lock_scope painting(task->dc_lock);
  run_prompt(task, *p, prompt, line, flags & prompt_flag::hot_spot);
  return hot_spot;
}
