// Runs a screen: turn after turn the cursor moves, the user types, and what is bound to the event runs.
//
// Nothing of the task's is locked meanwhile. What paints takes the drawing lock for itself.
#include "interpreter.h"

#include <utility>
#include "bookkit/bookkit.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "dispatch.h"
#include "global_record.h"
#include "key_codes.h"
#include "keyin/key_source.h"
#include "keyin/keyin.h"
#include "keyin/keyin_block.h"
#include "mouse.h"
#include "painter.h"
#include "record/record.h"
#include "screen.h"
#include "slotio/items.h"
#include "tables/screen.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

namespace {

using place = screen_place;

bool cut_off(const PWS* task) {  // from outside: nothing more may run
  return task->has(flag::closed) || task->has(flag::ended) || global.shutdown_state == 3 ||
         global.stop_word || !is_valid(task->screen_record) || !task->entry(1);
}

bool shall_end(const PWS* task) { return task->has(flag::end_screen) || task->has(flag::system_closing); }

// Start -----------------------------------------------------------------------------------------------------

void forget_places(PWS* task) {
  task->input_prompt = task->input_line = task->last_prompt = task->last_line = 0;
  task->goto_prompt = task->goto_line = 0;
  task->patch_font_default = task->mask_font_default = 0;
  global.global_idle_pending = global.global_key_pending = 1;
}

// Usual texts are for what is new: a stored record that the screen begins with keeps its empty fields. A
// popup that is given one only asks about it.
void first_paint(PWS* task, bool shows_record) {
  const flag_scope starting(task, flag::menu_or_start);
  open_task_window(task);
  const int mode = paint::label | paint::data | (shows_record ? 0 : paint::defaults);
  if (!task->has(flag::painted)) scrndspl(task->take(flag::no_first_paint) ? 0 : mode);
  task->lower(flag::repaint_all);
}

// The place that a function has chosen stays.
void run_opened(PWS* task) {
  const place before = cursor_of(task);
  const bool jumps = task->has(flag::jump);
  task->input.exit_key = 0;
  scr_exec(screen_event::opened);
  if (task->has(flag::jump) && cursor_of(task) != before) return;
  put_cursor(task, before);
  if (jumps) task->raise(flag::jump);
}

// False: a function has refused the start.
bool start(PWS* task) {
  task->reqevent = 0;
  if (task->help_popup && task->help_prompt) unhelp();
  shrink_big_prompt();
  forget_places(task);
  if (!task->keep_lists) loadscrfuncs(task->screen_record);
  task->page_byte = 1;
  put_cursor(task, {1, 1});
  task->curevent = 1;
  const bool shows_record = task->handover && !task->has(flag::is_popup);
  if (!start_pass() || shall_end(task)) return false;

  const bool chosen = task->has(flag::jump);
  const place by_function = cursor_of(task);
  task->reqevent = field_event::enter;
  first_paint(task, shows_record);
  const int first = static_cast<int>(fixed_int(task->screen_record, ::screen::fixed::first_prompt));
  put_cursor(task, chosen ? by_function : place{std::max(first, 1), 1});
  if (chosen || first) task->raise(flag::jump);  // else on from the first prompt, which is the ground
  run_opened(task);
  task->reqevent = field_event::enter;
  return !shall_end(task);
}

// Leaving and entering a prompt -----------------------------------------------------------------------------

// In its own place, whatever the cursor has reached meanwhile. False: the screen is being closed.
bool run_exit_functions(PWS* task, place old) {
  if (task->has(flag::page_keys) && !task->has(flag::grid_keys)) return true;
  if (task->take(flag::skip_prompt_pass) || !binds_key(task, old.prompt, event_key::leave)) return true;
  const place reached = cursor_of(task);
  put_cursor(task, old);
  loadpmtfuncs(task->screen_record);
  load_edit_text(task);
  const pass_scope leaving(task, exit_entries);
  const bool open = prompt_pass();
  if (!task->has(flag::jump) && cursor_of(task) == old) put_cursor(task, reached);
  return open;
}

// What belonged to the place that the cursor has left.
void clear_away(PWS* task) {
  if (task->big_prompt != task->curprompt) shrink_big_prompt();
  const bool others_help = task->help_popup && task->help_prompt && task->help_prompt != task->curprompt;
  if (others_help && task->take(flag::close_box_on_move)) unhelp();
  task->auto_list_prompt = 0;
  // A selection goes on over several lines by Shift or with the mouse. Else the next key would replace what
  // was left selected in another line.
  const bool by_shift = task->last_key_shift & shift_state::shift && task->last_key < key::mouse_down;
  const bool goes_on = task->drag_flag || by_shift;
  if (task->dragprompt != task->curprompt || !goes_on) task->dragprompt = task->sel_start = 0;
}

void show_left(PWS* task, place old) {
  const prompt_entry* p = task->entry(old.prompt);
  if (!p || p->group_head || old.prompt == task->curprompt || old.prompt > task->maxprompt) return;
  const place now = cursor_of(task);
  put_cursor(task, {old.prompt, 1});
  display_prompt(paint::label | paint::data);
  if (task->label_colours) {  // the outline of the label that is being designed
    const flag_scope outline(task, flag::patch_look);
    prompt(prompt_op::label, 2);
  }
  put_cursor(task, now);
}

bool opens_own_list(const prompt_entry& p) {
  constexpr std::uint32_t both = prompt_flag::list_button | prompt_flag::opens_list;
  return (p.flags & both) == both;
}

// Some prompts open their list as soon as the cursor comes.
void open_list(PWS* task, bool entered) {
  const prompt_entry* p = task->entry(task->curprompt);
  const bool asked = task->take(flag::open_list), held = task->take(flag::no_auto_list);
  if (!p || !opens_own_list(*p) || held || !(asked || entered)) return;
  if (task->curprompt == task->auto_list_prompt && task->curline == task->auto_list_line && !asked) return;
  display_prompt(paint::label | paint::data | paint::current);
  const std::uint16_t event = std::exchange(task->reqevent, 0);
  auto_list_box();
  if (task->reqevent == field_event::enter) {  // the choice is the input
    task->skip_input = 1;
  } else {
    task->reqevent = event;
  }
  task->auto_list_prompt = task->curprompt;
  task->auto_list_line = static_cast<std::uint16_t>(task->curline);
}

enum class turn { goes_on, again, ends };  // again: a function wants the cursor elsewhere

turn after_functions(PWS* task, place expected) {
  if (cut_off(task) || shall_end(task)) return turn::ends;
  if (cursor_of(task) == expected) {
    task->lower(flag::jump);
    return turn::goes_on;
  }
  task->raise(flag::jump);
  return turn::again;
}

bool turns_page(const PWS* task) {
  return task->reqevent == field_event::next_page || task->reqevent == field_event::previous_page;
}

turn run_entry_functions(PWS* task) {
  if (turns_page(task) || task->has(flag::grid_keys)) task->lower(flag::page_keys);
  if (task->has(flag::page_keys)) return turn::goes_on;
  const place now = cursor_of(task);
  if (!entry_pass()) return turn::ends;
  const turn t = after_functions(task, now);
  if (t != turn::goes_on || !(task->pass_stopped.exchange(false) || task->has(flag::step_on))) return t;
  task->raise(flag::step_on);
  task->raise(flag::jump);
  return turn::again;
}

turn enter(PWS* task, bool moved) {
  const place now = cursor_of(task);
  for (const int level : {0, 1}) task->key_pending[level] = task->idle_pending[level] = 1;
  task->stop_word = 0;
  task->pass_stopped = false;
  loadpmtfuncs(task->screen_record);
  load_edit_text(task);
  task->change_granted = false;
  if (!task->has(flag::changed)) note_text_before(task);
  if (moved) task->lower(flag::picked);
  const bool skips = task->take(flag::skip_entry_pass), again = task->take(flag::enter_again);
  if (!skips && (moved || again))
    if (const turn t = run_entry_functions(task); t != turn::goes_on) return t;
  task->stop_word = 0;
  redisplay();
  open_list(task, moved && task->reqevent != field_event::special_key && task->mousekey != key::esc);
  return after_functions(task, now);
}

// After the input -------------------------------------------------------------------------------------------

// Moves by sight don't count as leaving a field, unless it has changed.
std::uint16_t event_for_functions(const PWS* task) {
  if (!task->has(flag::page_keys) || !(task->has(flag::changed) || task->has(flag::grid_keys)))
    return task->reqevent;
  switch (task->reqevent) {
    case field_event::alt_up: return field_event::up;
    case field_event::alt_down: return field_event::down;
    case field_event::alt_right: return field_event::next;
    case field_event::alt_left: return field_event::previous;
    case field_event::next_page:
    case field_event::previous_page: return field_event::enter;
    default: return task->reqevent;
  }
}

bool run_levels(PWS* task, bool& any_ran) {
  // What is bound to a click runs when the cursor has arrived.
  const bool click = task->reqevent == field_event::press && task->goto_prompt;
  const pass_scope type(task, click ? other_entries : pass_type(task->dispatch_type));
  const place field = cursor_of(task);
  bool nothing_ran = true;
  if (!task->take(flag::skip_prompt_pass)) {
    if (!prompt_pass(&nothing_ran)) return false;
    any_ran |= !nothing_ran;
    // A function that has dealt with the text may have moved the cursor on already.
    if (task->take(flag::text_filled) && cursor_of(task) == field) {
      load_edit_text(task);
      task->raise(flag::changed);
      if (!prompt_pass()) return false;
    }
  }
  const bool open = screen_pass(&nothing_ran);
  any_ran |= !nothing_ran;
  return open;
}

// From the field to the screen to what all screens have. A function for all screens may change the field:
// then its own functions run once more.
bool run_functions(PWS* task, bool& any_ran) {
  task->curevent = event_for_functions(task);
  if (!run_levels(task, any_ran)) return false;
  task->lower(flag::refresh_pass);
  if (!*global.global_functions) return true;
  const bool changed = task->take(flag::changed);
  bool nothing_ran = true;
  if (!global_pass(&nothing_ran)) return false;
  any_ran |= !nothing_ran;
  if (task->has(flag::changed)) {
    global.lookup_status() = lookup_bit::user_changed;
    load_edit_text(task);
    return run_levels(task, any_ran);
  }
  if (changed) task->raise(flag::changed);
  return true;
}

// What a stored document needs once it's on the screen.
bool run_requested(PWS* task) {
  if (!task->take(flag::loaded)) return true;
  const pass_scope type(task, requested_entries);
  return prompt_pass() && screen_pass();
}

void turn_page(PWS* task, int step) {
  const int pages = std::max<int>(task->highest_page, 1), page = std::max<int>(task->page_byte, 1);
  const int wanted = (page - 1 + step + pages) % pages + 1;
  if (wanted != page && !task->stop_word) screen_page(wanted);
}

bool stays_on_leave(const PWS* task) {
  return fixed_int(task->screen_record, ::screen::fixed::header) & ::screen::header::stays_on_leave;
}

// What the framework itself does at an event. False: the screen ends.
bool act(PWS* task, bool any_ran) {
  const int event = task->reqevent, key = event == field_event::special_key ? task->input.exit_key : 0;
  if (event == field_event::esc) return stays_on_leave(task);
  if (key == key::f9) return any_ran || stays_on_leave(task);
  if (key == key::shift_f1 && !task->has(flag::no_task_key)) {
    redisplay();  // the line may stand for long
    const bool open = jmpscreen(0, 0, 0, 0);
    return open;
  }
  if (turns_page(task)) {
    turn_page(task, event == field_event::next_page ? 1 : -1);
    return true;
  }
  change_lines(task, event);
  return true;
}

// A function that has refused the text keeps the cursor, wherever the user wanted to go; one that has only
// moved it yields to a click. True: it's asked again the next time, whether the text has changed meanwhile or
// not. An empty text is refused by nobody; but after a key that has led nowhere, as when the user doesn't
// abandon his changes, the functions have yet to see that he has emptied the field.
bool is_refused(PWS* task, place entered, const std::string& typed, int event) {
  const bool lines_joined = task->has(flag::text_replaced);  // the cursor has gone up to the text itself
  if (!task->has(flag::jump) || cursor_of(task) != entered || lines_joined) return false;
  if (task->has(flag::changed) || !task->has(flag::scripted_jump)) task->goto_prompt = task->goto_line = 0;
  if (!task->has(flag::changed) || (typed.empty() && event != field_event::special_key)) return false;
  load_edit_text(task);
  if (typed != task->edit_text) return false;
  task->select_on_entry = true;
  return true;
}

// A function may take away what it refuses, as an account that isn't on file. What stood there before can
// come back, also when the next one is refused, too.
void keep_what_was_before(PWS* task, place entered, const std::string& typed) {
  auto& kept = task->keyin_block->before_refused;
  const bool is_taken_away = task->has(flag::jump) && task->has(flag::changed) &&
                             cursor_of(task) == entered && typed != task->edit_text &&
                             typed.starts_with(task->edit_text);
  if (is_taken_away && !kept.any) text_copy_max(kept.text, task->before_text, sizeof kept.text - 1);
  kept.any = is_taken_away;
}

// Events that say nothing about the text: the field's functions for a change are still to come.
bool interrupts_typing(int event) {
  using namespace field_event;
  return event == refresh || event == double_click || event == changed || event == move;
}

// No function needs to refuse a day that there is none, or a number without its last digits. What a program
// types goes on: nobody would correct it.
bool refuses_typing(PWS* task) {
  if (interrupts_typing(task->reqevent) || task->reqevent == field_event::delete_line || is_scripted(task) ||
      !is_typed_wrong(task))
    return false;
  task->goto_prompt = task->goto_line = 0;
  task->select_on_entry = true;
  task->raise(flag::jump);
  return true;
}

// The field's functions let these keys pass: when the user stays after all, they have yet to see his text.
bool wants_to_quit(const PWS* task) {
  return task->reqevent == field_event::esc ||
         (task->reqevent == field_event::special_key && task->input.exit_key == key::f9);
}

// What is bound to the list's button may fill the list. False: the screen ends.
bool open_asked_list(PWS* task) {
  const place field = cursor_of(task);
  if (!run_event_functions(task)) return false;
  if (cursor_of(task) == field && task->reqevent == field_event::open_list && !task->has(flag::jump))
    open_list_here(task);
  task->lbxprompt = 0;
  if (task->reqevent != screen_event::list_closed) return true;
  const pass_scope type(task, own_entries);
  return prompt_pass() && screen_pass();
}

// What others have done to the field meanwhile counts as if the user had.
void take_over_changes(PWS* task) {
  if (task->take(flag::handed_back)) {
    task->raise(flag::changed);
    task->reqevent = field_event::enter;
    task->input.exit_key = 1;
  }
  if (task->take(flag::picked)) {
    task->raise(flag::changed);
    task->keyin_block->forget_refused();
  }
  if (std::exchange(task->overlay_mode, 0)) task->reqevent = field_event::esc;  // a click beside a menu
}

// A text that was copied in its column alone would push those below it onto the wrong lines.
void copy_whole_line(PWS* task) {
  if (task->reqevent == field_event::copy_text && task->entry(task->curprompt)->group_head)
    task->reqevent = field_event::copy_line;
}

// The user has only looked at the "Task:" line, or stays after all in a text of several lines that a key was
// to lead away from: he types on where he was, unless a function has made something else of his text. A date
// was completed, and is typed anew.
void go_on_typing(PWS* task, const keyin_block::kept_edit& edit, const std::string& typed, bool stays) {
  const prompt_entry* p = task->entry(task->curprompt);
  const bool asked = task->reqevent == field_event::special_key && task->input.exit_key == key::shift_f1,
             stays_in_lines = stays && p && is_list(*p) && !p->group_head;
  if (!(asked || stays_in_lines) || task->input.field_flags & field_flag::date) return;
  if (stays_in_lines) task->select_on_entry = false;
  task->keyin_block->edit = edit;
  task->keyin_block->edit.goes_on = text_in(0, task->curprompt, std::max<int>(task->curline, 1)) == typed;
}

// The cycle -------------------------------------------------------------------------------------------------

struct cycle {
  PWS* task;
  bool left = false;       // the place of the last input, with all that belongs to that
  bool unsettled = false;  // its text still counts as changed when the cursor stays

  turn leave(place old);
  void take_input() const;
  bool answer_event();
  turn work(bool moved);
  turn next_turn();
};

turn cycle::leave(place old) {
  const place now = cursor_of(task);
  left = true;
  clear_away(task);
  show_left(task, old);
  if (!run_exit_functions(task, old)) return turn::ends;
  if (cursor_of(task) == old) unsettled = true;  // a function holds the cursor
  return after_functions(task, now);
}

void cycle::take_input() const {
  task->lower(flag::page_keys);
  const int in_group = task->same_group ? paint::group_pass : 0;
  display_prompt(paint::label | paint::data | paint::current | paint::enter | paint::one_line | in_group);
}

// False: the screen ends.
bool cycle::answer_event() {
  unsettled = true;
  if (task->reqevent == field_event::open_list) {
    if (!open_asked_list(task)) return false;
    if (task->reqevent != field_event::enter) return !task->has(flag::end_screen);
  }
  take_over_changes(task);
  copy_whole_line(task);
  const place entered = cursor_of(task);
  const std::string typed = task->edit_text;
  const keyin_block::kept_edit edit = task->keyin_block->edit;
  const int event = task->reqevent;
  const bool answered = task->stop_word;  // before a button that was refused
  // In a menu a click is Enter too, and the cursor stays on what was chosen.
  const bool chooses = task->label_colours && task->reqevent == field_event::release;
  const bool quits = wants_to_quit(task);
  if (quits && is_typed_wrong(task)) {  // nobody is kept by it, and no function takes it for a figure
    take_back_text(task);
    task->lower(flag::changed);
  }
  const auto stored = [&] { return text_in(0, entered.prompt, std::max(entered.line, 1)); };
  const std::string unchecked = quits ? stored() : "";
  if (!quits && refuses_typing(task)) return true;
  bool any_ran = false;
  if (!run_functions(task, any_ran)) return false;
  if (chooses && !task->has(flag::end_screen)) {
    task->reqevent = field_event::enter;
    if (!run_functions(task, any_ran)) return false;
    task->reqevent = field_event::none;
  }
  if (answered) task->stop_word = 0;
  task->lower(flag::back_from_child);
  const bool emptied = task->reqevent == field_event::delete_line && !is_list(*task->entry(entered.prompt));
  const bool refused = is_refused(task, entered, typed, event);
  if (!refused && !interrupts_typing(event)) keep_what_was_before(task, entered, typed);
  const bool stays = (quits && stored() == unchecked) || (refused && event == field_event::special_key);
  unsettled = refused || emptied || stays || (!answered && interrupts_typing(task->reqevent));
  if (refused && turns_page(task)) task->reqevent = field_event::none;
  if (task->has(flag::end_screen) || !run_requested(task) || !act(task, any_ran)) return false;
  go_on_typing(task, edit, typed, stays && cursor_of(task) == entered);
  return true;
}

// In the place that the cursor has reached.
turn cycle::work(bool moved) {
  if (moved || !unsettled) task->lower(flag::changed);
  if (const turn t = enter(task, moved); t != turn::goes_on) return t;
  const place at = cursor_of(task);
  task->input_prompt = static_cast<std::uint16_t>(at.prompt);
  task->input_line = static_cast<std::uint16_t>(at.line);
  if (!std::exchange(task->skip_input, 0)) {
    if (!task->output_dc) return turn::ends;  // there are no windows
    take_input();
  }
  left = false;
  if (cut_off(task) || task->has(flag::end_screen) || !task->entry(task->curprompt) || !answer_event())
    return turn::ends;
  redisplay();
  return turn::goes_on;
}

turn cycle::next_turn() {
  const place old{task->input_prompt, task->input_line};
  const bool designing = task->label_colours && !task->has(flag::jump) && task->curprompt;
  if (const place back = designing ? cursor_of(task) : old; back.prompt) {
    task->last_prompt = static_cast<std::uint16_t>(back.prompt);
    task->last_line = static_cast<std::uint16_t>(back.line);
  }
  task->lower(flag::scripted_jump);
  move_cursor(task);
  if (shall_end(task)) return turn::ends;
  const bool moved = cursor_of(task) != old;
  if (moved && old.prompt && !left)
    if (const turn t = leave(old); t != turn::goes_on) return t;
  return work(moved);
}

// The screen that this one was opened from looks at what has changed meanwhile.
void tell_parent(const PWS* task) {
  const lock_scope hold(global.use_count_lock);  // one that has ended may be swept away just now
  PWS* parent = task->parent_pws;
  if (!parent || !text_compare_nocase(task->screen_name, "directory")) return;
  parent->raise(flag::back_from_child);
  parent->refresh_pending = true;
  signal_event(parent->key_event);
}

void end(PWS* task) {
  tell_parent(task);
  if (task->has(flag::closed) || task->has(flag::ended) || global.stop_word) return;
  for (const task_flag f : {flag::end_screen, flag::page_keys, flag::changed}) task->lower(f);
  task->stop_word = 0;
  task->curevent = task->reqevent = field_event::enter;  // whatever has ended it, these functions run
  end_pass();
  if (task->help_popup) unhelp();
  shrink_big_prompt();
  task->curevent = task->reqevent = 0;
}

}

bool run_event_functions(PWS* task) {
  bool any_ran = false;
  return run_functions(task, any_ran);
}

void scrnexec() {
  trace_scope trace(568);
  PWS* const task = current_pws();
  if (global.shutdown_state == 3 || !is_valid(task->screen_record) || task->has(flag::ended)) return;
  cycle turns{task};
  if (task->single_prompt == 1) {
    if (task->entry(task->curprompt)) turns.work(true);
    return;
  }
  const bool started = start(task);
  task->starting = false;
  while (started && !cut_off(task) && !shall_end(task)) {
    if (task->single_prompt == 1) return;
    if (task->single_prompt) task->single_prompt = 1;  // a function has asked for one more turn
    if (turns.next_turn() == turn::ends) break;
  }
  end(task);
}

void swap_page(int page) { screen_page(page); }

// Painting --------------------------------------------------------------------------------------------------

void scrndspl(int mode) {
  PWS* const task = current_pws();
  if (task->paint_hold || task->has(flag::driven)) return;
  const lock_scope hold(task->dc_lock);
  const place now = cursor_of(task);
  if (!task->has(flag::hold))
    for (auto& bits : task->repaint_bitmap) bits = 0;
  if (const int count = scr_disply(mode)) task->maxprompt = static_cast<std::uint16_t>(count);
  task->raise(flag::painted);
  put_cursor(task, now);
}

static std::vector<int> changed_prompts(PWS* task) {
  std::vector<int> changed;
  for (int word = 0; word < static_cast<int>(std::size(task->repaint_bitmap)); ++word) {
    const std::uint32_t bits = task->repaint_bitmap[word].exchange(0);
    for (int bit = word ? 0 : 1; bit < 32; ++bit)
      if (bits >> bit & 1 && word * 32 + bit <= task->maxprompt) changed.push_back(word * 32 + bit);
  }
  return changed;
}

void redisplay() {
  PWS* const task = current_pws();
  if (!task->output_dc || task->has(flag::driven) || task->redisplaying.exchange(true)) return;
  const lock_scope hold(task->dc_lock);
  const place now = cursor_of(task);
  const std::uint16_t event = task->reqevent, column = task->caret_column;
  const std::vector<int> changed = changed_prompts(task);
  if (!changed.empty() && task->big_prompt != now.prompt) shrink_big_prompt();
  for (const int n : changed) {
    const prompt_entry* p = task->entry(n);
    if (!p || (p->flags & (prompt_flag::backdrop | prompt_flag::list_button)) == prompt_flag::backdrop)
      continue;
    const prompt_entry* current = task->entry(now.prompt);
    const bool in_list = current && p->group_head && p->group_head == current->group_head;
    put_cursor(task, {n, n == now.prompt || in_list ? now.line : 1});
    display_prompt(is_scroll_bar(*p) ? paint::label | paint::data : paint::data | paint::lines_only);
  }
  put_cursor(task, now);
  task->reqevent = event;
  task->caret_column = column;
  task->redisplaying = false;
}
