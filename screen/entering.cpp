// The user types into a prompt, or uses the mouse anywhere on the screen.
//
// What has been typed is stored before any function runs. Before a button works, the functions of the field
// run as if the user had left it: a total is right when its document is filed.
#include <optional>
#include <utility>
#include "dispatch.h"
#include "global_record.h"
#include "interpreter.h"
#include "key_codes.h"
#include "keyin/key_source.h"
#include "keyin/keyin.h"
#include "keyin/keyin_block.h"
#include "mouse.h"
#include "painter.h"
#include "screen.h"
#include "slotio/items.h"
#include "slotio/slotio.h"
#include "tables/screen.h"
#include "textops/textops.h"

using columns = ::screen::text;

namespace {

// Check boxes: the blank changes them, a letter says how they shall be.
constexpr const char *tick_keys = " XxYy1Nn0", *clearing_keys = "Nn0";

bool is_check_box(const prompt_entry& p) { return p.flags2 & field_flag2::check_box; }

// While labels are designed, a press on these only shows what they hold.
bool belongs_to_designer(const prompt_entry& p) {
  constexpr std::uint32_t both = prompt_flag::hot_spot | field_flag::types_tab;
  return (p.flags & both) == both;
}

// The caption of a button ends with its key.
bool leaves_by_f9(const PWS* task, int button) {
  return text_in(task->screen_record, columns::patch_text, button).ends_with(" {F9}");
}

// A click is bringing the cursor there.
struct click_on_its_way {
  const PWS* task = nullptr;  // the thread may run another by then
  screen_place to{};
  bool on_list_button = false;
};
thread_local click_on_its_way pending_click;

// What is left of a click that has come to nothing: its release means nothing either.
void forget_click(PWS* task, const click_on_its_way& click) {
  task->presshot = 0;
  if (!click.on_list_button) return;
  task->lbxprompt = 0;
  paint_lbx_button(0, click.to.prompt, click.to.line - get_topline(click.to.prompt) + 1);
}

// The field editor's own words about the field outlast a look at the mouse.
void fill_context(PWS* task, const entered_prompt& e) {
  inp_vals& in = task->input;
  const inp_vals before = in;
  in = e.shown;
  in.context_prompt = before.context_prompt;
  in.context_line = before.context_line;
  in.first_visible = before.first_visible;
  const bool same_place = before.context_prompt == task->curprompt && before.context_line == task->curline;
  in.caret = task->take(flag::text_replaced) || same_place ? task->caret_column : 0;
  in.exit_key = before.exit_key;
  const auto own_copy = [task](char(&to)[80], int field) -> const char* {
    const char* text = occ_text(task->screen_record, field, task->curprompt);
    return *text && *text != 0xFF ? text_copy_max(to, text, 79) : nullptr;
  };
  in.picture = text_copy_max(task->field_picture, e.shown.picture, 599);
  in.allowed_chars = own_copy(task->field_choices, columns::choices);
  in.exit_chars = own_copy(task->field_exits, columns::editor_text);
  in.key_pairs = own_copy(task->field_pairs, columns::editor_text_2);
  if (is_check_box(*task->entry(task->curprompt))) {
    in.exit_chars = tick_keys;
    in.field_flags |= field_flag::no_changes;
  }
  if (in.field_flags & field_flag::display_only)  // a line of a list that is only walked through
    in.field_flags = (in.field_flags & ~field_flag::display_only) | field_flag::no_changes;
  in.text = text_copy_max(task->edit_text, e.text, 2048);
  in.prompt_desc = &task->entry(task->curprompt)->mask;
  in.colours = &task->colours[task_look::current_line];
  if (!task->has(flag::changed)) note_text_before(task);
}

// Look-ups and the functions of all screens ask this word.
void note_change(const PWS* task) {
  get_global_record()->lookup_status() = task->has(flag::changed) ? lookup_bit::user_changed : 0;
}

struct entry {
  PWS* task;
  std::uint16_t prompt;
  std::int16_t line;
  screen_place hovered{};
  bool stored = false;    // functions have run since, and may have put something else in its place
  bool answered = false;  // they were the field's own, and need not run again
  bool stopped = false;   // one of those has called stop_funcs

  void come_back() const {
    task->curprompt = prompt;
    task->curline = line;
  }
  bool is_here() const { return task->curprompt == prompt && task->curline == line; }
  bool is_over() const {
    return task->has(flag::end_screen) || task->has(flag::closed) || task->has(flag::ended) ||
           task->has(flag::jump) || !is_here();
  }

  void store() const;
  void finish_text() const;
  void take_from_record() const;
  bool finish_field();
  bool tick(int key);
  bool run_functions(int n, int at, std::uint32_t flags, int event);
  bool run_after_field(int n, int at, std::uint32_t flags, int event);
  bool run_elsewhere(int n, int at, int event);
  bool tell(int spot, int at, int event);
  bool arrive();
  bool use_bar(int bar, int at);
  bool use_wheel(int spot, int event);
  bool use_right_button(int event);
  bool press(int spot, int at, int event);
  bool release(int spot, int at);
  bool hover(int spot, int at);
  void follow_drag() const;
  bool tell_pointer();
  bool use_mouse();
  bool goes_on();
};

void entry::store() const {
  char* const text = task->edit_text;
  if (task->take(flag::reload_edit)) {
    text_copy_max(text, occ_text(0, prompt, line), 2048);
    return;
  }
  if (!task->has(flag::changed) && (*task->before_text || !*text)) return;
  if (task->take(flag::skip_store)) return;
  choose_year(task, task->entry(prompt)->flags2);
  if (const std::size_t length = std::strlen(text); length && text[length - 1] == ' ') text[length - 1] = 0;
  occ_put_text2(0, prompt, line, text);
}

void entry::finish_text() const {
  if (task->has(flag::changed)) finish_typing(task);
}

// What functions have changed shows, and the user types on in it.
void entry::take_from_record() const {
  text_copy_max(task->edit_text, occ_text(0, prompt, line), 2048);
  redisplay();
}

// False: a function has refused the text, or the screen ends.
bool entry::finish_field() {
  finish_text();
  store();
  if (is_typed_wrong(task)) {
    stored = true;
    return false;
  }
  if (!task->has(flag::changed)) return true;
  const std::uint16_t event = std::exchange(task->reqevent, field_event::enter);
  note_change(task);
  const bool open = run_event_functions(task);
  task->reqevent = event;
  stopped = task->stop_word;
  task->stop_word = 0;
  const bool goes_on = open && !is_over();
  stored = answered = !goes_on;
  if (!goes_on) return false;  // a refused text still counts as changed
  task->lower(flag::changed);
  take_from_record();
  note_text_before(task);
  return true;
}

// Its functions run at once, and the cursor stays. False as for finish_field.
bool entry::tick(int key) {
  const char* letters = task->field_choices;  // when it's ticked, and when not
  if (task->entry(prompt)->flags & (field_flag::no_changes | field_flag::display_only)) return true;
  const bool was = *task->edit_text == *letters;
  const bool ticked = key == ' ' ? !was : !std::strchr(clearing_keys, key);
  if (ticked == was && (ticked || *task->edit_text == letters[1])) return true;
  text_copy_max(task->edit_text, letters + !ticked, 1);
  task->raise(flag::changed);
  task->change_granted = false;
  return finish_field();
}

// True: the cursor goes elsewhere, or the screen ends.
bool entry::run_functions(int n, int at, std::uint32_t flags, int event) {
  store();
  task->reqevent = static_cast<std::uint16_t>(event);
  pmt_exec(n, at, flags);
  task->stop_word = 0;
  stored = is_over();
  if (!stored) take_from_record();
  return stored;
}

// The field's own functions come first. A click holds against their move, not against their refusal.
bool entry::run_after_field(int n, int at, std::uint32_t flags, int event) {
  if (finish_field()) return run_functions(n, at, flags, event);
  task->presshot = 0;  // a release that is still to come means nothing
  if (is_here() || stopped || task->has(flag::end_screen) || task->has(flag::closed)) return true;
  task->lower(flag::changed);
  task->raise(flag::jump);
  load_edit_text(task);
  task->reqevent = static_cast<std::uint16_t>(event);
  pmt_exec(n, at, flags);
  return true;
}

// A prompt that isn't waiting for this event leaves the typing alone: that is none of its business.
bool entry::run_elsewhere(int n, int at, int event) {
  if (binds_key(task, n, key_of_event(event))) return run_after_field(n, at, 0, event);
  store();
  const flag_scope not_theirs(task, flag::changed, false);
  return run_functions(n, at, 0, event);
}

// What is bound to just this event of the mouse: for the prompt under it (0: none), then for the screen. True
// as for run_functions.
bool entry::tell(int spot, int at, int event) {
  const unsigned key = key_of_event(event);
  const bool of_prompt = spot > 0 && spot <= task->maxprompt && binds_key(task, spot, key);
  if (!of_prompt && !binds_key(task, 0, key)) return false;
  std::optional<flag_scope> not_theirs;
  if (!spot && task->input.field_flags & field_flag::date) {  // beside everything: half a date is typed on
    store();
    not_theirs.emplace(task, flag::changed, false);
  } else if (!finish_field()) {
    return true;
  }
  const pass_scope only_these(task, own_entries);
  task->reqevent = static_cast<std::uint16_t>(event);
  if (of_prompt) pmt_exec(spot, std::max(at, 1), 0);
  scr_exec(event);
  task->stop_word = 0;
  stored = answered = is_over();
  if (!stored) take_from_record();
  return stored;
}

// The rest of the click that has brought the cursor here.
bool entry::arrive() {
  if (is_check_box(*task->entry(prompt)) && !tick(' ')) return true;
  return tell(prompt, line, field_event::press);
}

// The bar's functions; where it has none, those that the field has for it, and a list's bar moves its list.
// Then the screen's. They all find the bar, and the line that its thumb shows, as the place asked for.
bool entry::use_bar(int bar, int at) {
  const std::uint16_t event = task->reqevent;
  if (!finish_field()) return true;
  const pass_scope only_these(task, own_entries);
  const bool has_own = binds_key(task, bar, event_key::scroll);
  task->goto_prompt = static_cast<std::uint16_t>(bar);
  task->goto_line = static_cast<std::uint16_t>(at);
  task->curevent = task->reqevent = event;
  if (has_own) task->curprompt = static_cast<std::uint16_t>(bar);
  loadpmtfuncs(task->screen_record);
  prompt_pass();
  if (!has_own && !task->has(flag::jump) && task->entry(bar)->group_head && moves_list(*task->entry(bar))) {
    task->curprompt = static_cast<std::uint16_t>(bar);
    vert_scrollbar_block();
  }
  if (task->reqevent == event) scr_exec(event);

  if (!task->goto_prompt || task->goto_prompt == bar) task->goto_prompt = task->goto_line = 0;
  if (task->curprompt == bar && task->has(flag::jump) && task->entry(bar)->group_head)
    task->curprompt = static_cast<std::uint16_t>(column_for_bar(task, bar));
  if (task->curprompt == bar) come_back();
  loadpmtfuncs(task->screen_record);
  task->stop_word = 0;
  stored = answered = is_over();  // the field's functions must not take another line for theirs
  if (!stored) take_from_record();
  return stored;
}

// The wheel moves through the list that has the cursor, and stays in it; another one scrolls under the mouse.
bool entry::use_wheel(int spot, int event) {
  const prompt_entry* under = spot > 0 && spot <= task->maxprompt ? task->entry(spot) : nullptr;
  const int step = event == field_event::wheel_up ? -3 : 3;
  if (under && is_list(*under) && first_column(task, spot) != first_column(task, prompt)) {
    scroll_list(spot, step);
    return false;
  }
  if (!is_list(*task->entry(prompt))) return tell(0, 0, event);
  const prompt_entry& last = *task->entry(behind_list(task, prompt) - 1);
  const bool of_module = is_scroll_bar(last) && !moves_list(last);  // it knows where its lines end
  if (step < 0 && line <= 1 && !of_module) return false;
  finish_text();
  if (!of_module) task->raise(flag::column_move);
  task->reqevent = step < 0 ? field_event::up : field_event::down;
  return true;
}

// Functions of the prompt under the mouse, and the tip of its line.
bool entry::use_right_button(int event) {
  const int spot = task->rclickhot, at = task->rclickline;
  const bool here = spot == prompt && at == line;
  if (here ? run_functions(spot, at, 0, event) : run_elsewhere(spot, at, event)) return true;
  tooltip();
  if (!is_over()) display_prompt(paint::data | paint::current);  // the bar comes back to the cursor
  return false;
}

bool entry::press(int spot, int at, int event) {
  if (spot <= 0 || spot >= first_button) return false;
  if (task->label_colours && belongs_to_designer(*task->entry(spot))) {
    constexpr int first_of_design = 15;  // those before are the designer's own
    ::prompt(prompt_op::data, spot);
    if (prompt >= first_of_design || task->maxprompt < first_of_design) return false;
    task->goto_prompt = first_of_design;
    task->reqevent = field_event::none;
    return true;
  }
  if (task->take(flag::jump)) {  // a click has chosen the next of its choices
    if (spot == prompt && at == line) {
      store();
      return false;
    }
    const bool typed = std::strcmp(task->edit_text, task->before_text);
    if (run_functions(spot, at, 0, field_event::enter)) return true;
    if (!typed) task->lower(flag::changed);
    if (spot != prompt) return false;  // else the cursor follows to that line
  }
  const bool here = spot == prompt && at == line;
  if (here && (event == field_event::press || is_check_box(*task->entry(spot)))) return arrive();
  if (!here && can_stop(task, spot)) {
    finish_text();
    pending_click = {task, {spot, std::max(at, 1)}, task->lbxprompt == spot};
    task->goto_prompt = static_cast<std::uint16_t>(spot);
    task->goto_line = static_cast<std::uint16_t>(pending_click.to.line);
    task->reqevent = field_event::press;  // also the second of two, when the first was refused
    return true;
  }
  if (task->entry(spot)->flags & prompt_flag::hot_spot) return run_elsewhere(spot, at, event);
  return (here ? run_functions(spot, at, 0, event) : run_after_field(spot, at, 0, event)) ||
         tell(0, 0, event);
}

bool entry::release(int spot, int at) {
  if (spot <= 0) return false;
  // A button stands for a key.
  if (spot >= first_button) {
    put_auto_spec_key(task, button_key(at));
    return false;
  }
  if (task->label_colours && belongs_to_designer(*task->entry(spot))) return false;
  if (!(task->entry(spot)->flags & prompt_flag::hot_spot))
    return task->label_colours ? spot == prompt : tell(spot, at, field_event::release);
  if (leaves_by_f9(task, spot)) {  // whoever leaves needn't put right what he has typed
    put_auto_spec_key(task, key::f9);
    return false;
  }
  return run_after_field(spot, at, prompt_flag::hot_spot, field_event::release);
}

// The mouse has come onto another prompt or line.
bool entry::hover(int spot, int at) {
  const screen_place now{spot, at};
  if (std::exchange(hovered, now) == now || spot <= 0 || spot > task->maxprompt) return false;
  if (!binds_key(task, spot, event_key::hover)) return false;
  const flag_scope only_these(task, flag::entry_mode);
  pmt_exec(spot, std::max(at, 1), 0);
  redisplay();
  return is_over();
}

// A drag that has left its field goes on as if an arrow key were held: a list scrolls, a selection grows.
void entry::follow_drag() const {
  constexpr std::uint32_t step_ms = 70;
  static thread_local std::uint32_t last_step = 0;
  if (!task->buttondown || task->presshot != prompt || task->thumbprompt) return;
  const prompt_entry& p = *task->entry(prompt);
  const bool above = task->mousey<p.mask.y, below = task->mousey> p.mask.y + p.mask.depth;
  int step = key::none;
  if (is_list(p) && above && line > 1) step = p.group_head ? key::up : key::shift_up;
  if (is_list(p) && below && line < filled_lines(task, prompt))
    step = p.group_head ? key::down : key::shift_down;
  if (!above && !below && task->dragging && task->mousekey == key::left) step = key::shift_left;
  if (!above && !below && task->dragging && task->mousekey == key::right) step = key::shift_right;
  task->repeat_key = step ? key::mouse_move : key::none;
  if (!step || clock_ms() - last_step < step_ms) return;
  last_step = clock_ms();
  put_auto_spec_key(task, step);
}

// Few screens want to know where the mouse is: the others are asked once.
bool entry::tell_pointer() {
  prompt_entry& p = *task->entry(prompt);
  if (p.notice & 1) return false;
  const flag_scope as_it_was(task, flag::changed, false);
  bool none_here = true, none = true;
  task->reqevent = field_event::pointer_move;
  prompt_pass(&none_here);
  screen_pass(&none);
  p.notice = none_here && none ? p.notice | 1 : p.notice & ~1;
  return is_over();
}

bool entry::use_mouse() {
  const int event = task->reqevent;
  const int pressed = task->presshot;
  std::int16_t spot = 0, at = 0;
  const int result = standard_mouse(&spot, &at);
  come_back();
  if (result == mouse_result::run_event) {
    const prompt_entry* p = spot > 0 && spot <= task->maxprompt ? task->entry(spot) : nullptr;
    return !p || !is_scroll_bar(*p) || use_bar(spot, at);
  }
  if (result == mouse_result::wheel) return use_wheel(spot, event);
  if (event == field_event::changed && task->rclickhot) return use_right_button(event);
  if (event == field_event::pointer_move) {
    follow_drag();
    return hover(spot, at) || tell_pointer();
  }
  if (task->overlay_mode) return true;
  const bool counts = result == mouse_result::go_there;
  if (event == field_event::release && (counts || (spot == prompt && pressed == prompt)))
    return release(spot, at);
  if (event == field_event::press || event == field_event::double_click)
    return counts ? press(spot, at, event) : !spot && tell(0, 0, event);
  return (event != field_event::release || (!spot && !pressed)) && tell(spot, at, event);
}

// After an event: whether the user goes on typing here.
bool entry::goes_on() {
  if (is_over()) return false;
  if (task->keyin_block->by_mouse) return !use_mouse();
  if (task->reqevent == field_event::exit_char && is_check_box(*task->entry(prompt)))
    return tick(task->input.exit_key);
  // The picture of the window was lost. What is half typed stays as it is.
  return task->reqevent == field_event::refresh && !task->has(flag::back_from_child) &&
         !task->has(flag::refresh_event);
}

}

int enter_prompt(const entered_prompt& shown) {
  PWS* const task = current_pws();
  if (!task->keyin_block) ini_G_keyin();
  fill_context(task, shown);
  entry e{task, task->curprompt, task->curline};
  const click_on_its_way click = std::exchange(pending_click, {});
  const bool clicked = click.task == task && click.to == cursor_of(task);
  if (click.task == task && !clicked) forget_click(task, click);
  if (clicked && click.on_list_button) put_auto_spec_key(task, key::ctrl_down);
  for (bool typing = !clicked || !e.arrive(); typing;) {
    task->stop_word = 0;
    task->change_granted = false;
    task->mouse_mode = 1;  // the key source leaves the mouse to us
    task->lower(flag::skip_prompt_pass);
    task->lower(flag::bar_paint);
    keyin(&task->input);
    task->mouse_mode = 0;
    if (!task->entry(task->curprompt)) e.come_back();
    typing = e.goes_on();
  }
  task->mouse_mode = 0;
  if (task->has(flag::closed) || !task->work_record) return 1;
  if (e.answered) task->stop_word = 1;
  if (!e.stored) e.store();
  note_change(task);
  task->caret_column = task->input.caret;  // for an event that leaves the cursor in its place
  return 1;
}
