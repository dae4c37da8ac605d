// The life of an edit: a field is entered, takes keys until one leads out of it, and is left.
#include <utility>
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "field.h"
#include "global_record.h"
#include "key_source.h"
#include "keyin.h"
#include "platform/drawing.h"
#include "platform/windows.h"
#include "prompt_entry.h"
#include "record/record.h"
#include "screen/choices.h"
#include "screen/painter.h"
#include "screen/screen.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

void ini_G_keyin() {
  if (make_task_block<&PWS::keyin_block>()) register_version("14.3(B)", "KEYIN");
}

// A screen doesn't go on with the edit in which it was opened.
static void begin_anew(void* copy) {
  keyin_block& block = *static_cast<keyin_block*>(copy);
  block.edit.goes_on = block.pressed = block.walking = block.calculating = block.key_for_screen = false;
  block.vertical_prompt = block.marked_prompt = 0;
  block.toggle = {};
}
[[maybe_unused]] static const bool entered =
    enter_task_block<&PWS::keyin_block>(task_block_order::keyin, ini_G_keyin, {.disown = begin_anew});

constexpr std::uint16_t clicks = edit_bit::click_word | edit_bit::click_line | edit_bit::click_column;

// Entering -------------------------------------------------------------------------------------------------

// Programs may have changed the text or the picture meanwhile.
static void read_again(editing& e) {
  read_picture(e.in, &e.picture);
  e.put_caret(std::clamp(e.caret(), 0, std::min(e.length(), e.picture.capacity)));
}

// A number is entered at its point, or at its end where digits come in from the right.
static int first_place(const editing& e) {
  if (!is_number(e.in, e.picture)) return 0;
  return e.length() - (global.implied_decimals ? 0 : std::min(decimals_of(e.in, e.picture), e.length()));
}

static void select_clicked(editing& e, std::uint16_t how) {
  beep(1);
  const char* const text = e.in.text;
  if (how & edit_bit::click_column) {
    select_text(e, 0, longest_text);
    e.task->sel_first_line = 1;
    e.task->sel_last_line = static_cast<std::uint16_t>(std::max(occ_count(0, e.task->curprompt), 1));
  } else if (how & edit_bit::click_line) {
    select_text(e, 0, e.length());
  } else {
    int from = e.caret(), to = from;
    while (from && !std::strchr(" ,.:;", text[from - 1])) --from;
    while (!std::strchr(" ,.:;", text[to])) ++to;
    select_text(e, from, to);
    e.put_caret(to);  // Shift goes on from here
  }
}

static bool under_pointer(const editing& e) {
  const line_box at = box_of(e.in);
  const int x = e.task->mousex - at.x, y = e.task->mousey - at.y;
  return x >= 0 && y >= 0 && x < at.width && y < at.depth;
}

// The first click into a field that is to be replaced selects it all, also where the cursor was already: who
// types a quantity then means no more digits for the old one. The next ones place the caret, unless a click
// beside the field came between: he was through with it. A choice is always replaced: a letter amid its code
// would make none. So is a date or a telephone number, which has no room for one more digit: the new one
// would be refused digit by digit, and the old one stay.
static void place_caret(editing& e, bool elsewhere, bool clicked) {
  inp_vals& in = e.in;
  PWS* const task = e.task;
  const bool clicked_before = std::exchange(e.block.clicked_here, clicked),
             comes_back = std::exchange(e.block.clicked_away, false);
  if (clicked) {
    place_caret_near(e, task->mousex);
    e.block.pressed_at = in.caret;
    if (in.edit_state & clicks) return select_clicked(e, in.edit_state);
  } else if (e.block.vertical_prompt && e.block.vertical_prompt == task->curprompt) {
    place_caret_near(e, e.block.vertical_x);
    if (task->sel_start) return extend_selection(e);  // by Shift
  } else if (e.caret() <= 0) {
    e.put_caret(first_place(e));
  }
  const bool select_all =
      task->select_on_entry.exchange(false) || in.field_flags & field_flag::select_on_entry;
  const bool has_room = e.picture.free_text || is_number(in, e.picture) || e.length() < e.picture.capacity;
  const bool caret_is_meant = clicked && !elsewhere && !comes_back && (clicked_before || !e.first_key) &&
                              has_room && !takes_choices(task, task->curprompt);
  if (!select_all || !in.text[0] || caret_is_meant) return;
  select_text(e, e.length(), 0);
  e.put_caret(0);
}

// A number half typed, or a selection that the next key replaces, outlasts a look at the mouse.
static void go_on(editing& e) {
  const keyin_block::kept_edit& kept = e.block.edit;
  e.first_key = kept.first_key;
  e.behind_point = kept.behind_point;
  e.typed_point = kept.typed_point;
  if (kept.box_width > 0)  // the window may have another size
    e.in.max_width = static_cast<std::uint16_t>(e.in.max_width * e.in.prompt_desc->width / kept.box_width);
  if (!e.task->sel_start && kept.from != kept.to) select_text(e, kept.from, kept.to);
}

static void enter_field(editing& e) {
  inp_vals& in = e.in;
  PWS* const task = e.task;
  const bool elsewhere = in.context_prompt != task->curprompt || in.context_line != task->curline;
  in.context_prompt = static_cast<std::int16_t>(task->curprompt);
  in.context_line = task->curline;
  in.edit_state = task->edit_state;
  if (elsewhere) in.first_visible = 1;
  if (elsewhere && !(in.edit_state & edit_bit::clicked)) in.edit_state &= ~clicks;  // another one's
  if (task->dragprompt != task->curprompt && !task->buttondown) drop_selection(task);
  if (in.caret == 0xFFFF) in.caret = longest_text;
  read_again(e);

  const bool clicked = in.edit_state & (edit_bit::clicked | edit_bit::at_pointer) ||
                       (elsewhere && e.block.pressed && under_pointer(e));
  in.edit_state &= ~(edit_bit::clicked | edit_bit::at_pointer | edit_bit::replace);
  // A refused text is replaced by the next key, also after a click on another field.
  const bool refused = !elsewhere && task->select_on_entry,
             anew = elsewhere || !e.block.edit.goes_on || refused;
  if (anew) {
    end_calculation(task);
    e.block.help_presses = 0;
  } else {
    go_on(e);
  }
  if (elsewhere) e.block.forget_refused();
  if (elsewhere) forget_former_lines(e);
  if (anew && parts_thousands(e.block)) e.block.behind_comma = 0;
  if (anew || clicked) place_caret(e, elsewhere, clicked);
  if (anew) *e.block.date_without_year = 0;
  if (elsewhere) *e.block.closed_parts = 0;  // what was refused stays refused
  // The year comes from what stood there before a refused date.
  if (anew && !refused && in.field_flags & field_flag::date) text_copy_max(task->date_reference, in.text, 9);
}

static void show_help_on_entry(editing& e) {
  PWS* const task = e.task;
  if (!(e.in.field_flags & field_flag::help_on_entry) || e.in.edit_state & edit_bit::help_escaped) return;
  if (task->help_popup && task->help_prompt == task->curprompt) return;
  if (task->buttondown && task->drag_flag) return;
  dc_yield rest(task->dc_lock);
  help();
}

// Keys -----------------------------------------------------------------------------------------------------

// The second of several quick clicks selects the word, the next ones the line, the column and nothing.
static void count_click(editing& e, bool is_second) {
  constexpr std::uint32_t quick_ms = 500;
  const std::uint32_t before = std::exchange(e.block.clicked_at, clock_ms());
  const int selected = e.in.edit_state & clicks;
  const bool goes_on = selected && e.block.clicked_at - before < quick_ms;
  const int next = goes_on ? selected << 1 : is_second ? edit_bit::click_word : 0;
  e.in.edit_state = static_cast<std::uint16_t>((e.in.edit_state & ~clicks) | (next & clicks));
}

// What mouse events are called outside; all but the wheel and the buttons pass through.
static int mouse_event(editing& e, int key) {
  inp_vals& in = e.in;
  switch (key) {
    case key::mouse_down:
    case key::mouse_double:
      if (under_pointer(e)) {
        count_click(e, key == key::mouse_double);
        in.edit_state |= edit_bit::clicked;
      } else {
        e.block.clicked_away = true;
      }
      return key == key::mouse_down ? field_event::press : field_event::double_click;
    case key::mouse_right: return field_event::changed;
    case key::mouse_up: return field_event::release;
    case 506: return field_event::caret_moved;
    case 509: return field_event::pointer_509;
    case key::mouse_move: return field_event::pointer_move;
    case 523: return field_event::pointer_523;
    case 524: return field_event::pointer_524;
    case 525: return e.task->list_scroll ? field_event::pointer_move : field_event::pointer_525;
    case 526: return field_event::pointer_526;
    case 527: return field_event::pointer_527;
    case 528: return field_event::pointer_528;
    case key::wheel_up: return field_event::wheel_up;
    case key::wheel_down: return field_event::wheel_down;
    default: return in.action_code;
  }
}

static bool moves(int key) {
  const auto in_arrows = [key](int first) { return key >= first && key < first + 4; };
  return in_arrows(key::left) || in_arrows(key::shift_left) || in_arrows(key::ctrl_left) ||
         in_arrows(key::alt_left) || key == 478 || key == 479;
}

// A digit that finds no room rings in a calculation too: without it the result is another.
static void refuse(const editing& e, int why) {
  if (!global.quiet_keys && (why == outcome::full || !e.block.calculating)) ring_bell();
}

// A prompt that has a larger form takes it when its text doesn't fit any more.
static bool grow(editing& e) {
  PWS* const task = e.task;
  inp_vals& in = e.in;
  const int field = task->curprompt;
  prompt_entry* const entry = task->entry(field);
  if (!entry || !task->screen_record || task->big_prompt == field) return false;
  const char* const picture = occ_text(task->screen_record, 43, field);
  if (!*picture || *picture == 0xFF) return false;
  occ_put_text2(0, field, line_of(task, in), in.text);
  display_prompt(paint::label | paint::data | paint::current | paint::enlarged);
  if (task->big_prompt != field) return false;
  text_copy_max(e.block.big_picture, picture, sizeof e.block.big_picture - 1);
  in.picture = e.block.big_picture;
  in.max_width = static_cast<std::uint16_t>(num_text_to_long(occ_text(task->screen_record, 46, field)) *
                                            (task->scale_x ? task->scale_x : 100) / 100);
  in.prompt_desc = &entry->mask;
  in.first_visible = 1;
  read_again(e);
  return true;
}

static void show(editing& e) {
  show_edited(e);
  if (e.in.first_visible > 1 && grow(e)) show_edited(e);
}

static thread_local editing* running = nullptr;
editing* running_edit() { return running; }

// Others have their turn: the calculator, a program that types, functions for idle time and for keys. They
// may change the text under the caret.
static int let_run(editing& e, const std::function<int()>& others) {
  const std::string before = e.in.text;
  editing* const outer = std::exchange(running, &e);
  struct restore {
    editing* outer;
    ~restore() { running = outer; }
  } at_end{outer};
  int result;
  {
    dc_yield rest(e.task->dc_lock);
    result = others();
  }
  e.task = current_pws();
  if (before != e.in.text) {
    e.behind_point = e.typed_point = false;
    e.block.forget_refused();
    read_again(e);
    show(e);
  }
  return result;
}

static int next_key(editing& e) {
  e.block.by_mouse = false;
  const int key = let_run(e, [&] { return getachar(&e.in); });
  e.task->mousekey = static_cast<std::uint16_t>(key);
  if (!e.block.by_mouse) e.block.clicked_away = false;
  if (key < key::redisplay && key != key::esc && e.task->take(flag::close_box_on_move)) unhelp();
  return key;
}

// False: there are none any more for this edit.
static bool run_key_functions(editing& e) {
  const PWS* task = e.task;
  if (task->script_mode || global.keypress_off || task->has(flag::no_functions)) return true;
  return let_run(e, keypress_when);
}

// A field with a function for F1, such as a drill-down, takes the key itself. In others F1 shows the help
// of the field; pressed once more it's an event for the screen. 0: the edit goes on.
static int ask_for_help(editing& e) {
  PWS* const task = e.task;
  e.in.exit_key = key::f1;
  if (task->pass_f1 || (&e.in == &task->input && binds_key(task->prompt_lists, key::f1)))
    return field_event::special_key;
  if (++e.block.help_presses > 1) return field_event::double_click;
  dc_yield rest(task->dc_lock);
  if (!help()) refuse(e, outcome::refused);  // there is none
  return 0;
}

// False: none stands, or it is pinned.
static bool close_help(editing& e) {
  PWS* const task = e.task;
  if (!task->help_popup) return false;
  dc_yield rest(task->dc_lock);
  unhelp();
  return !task->help_popup;
}

// The first Esc only closes the help.
static bool escapes_help(editing& e) {
  if (!close_help(e) || e.task->pass_esc) return false;
  e.in.edit_state |= edit_bit::help_escaped;
  e.task->help_escaped = true;
  return true;
}

// With its last place: not before the decimals of a number are typed, nor in the middle of a date.
static int event_when_full(const editing& e) {
  const bool asked = e.in.field_flags & field_flag::leave_when_full;
  if (e.picture.free_text)
    return (asked || e.task->auto_advance) && e.in.first_visible > 1 ? field_event::next : 0;
  return asked && e.caret() >= e.picture.capacity ? field_event::enter : 0;
}

static int event_of_key(editing& e, int key) {
  if (key == key::null_plain && e.task->reqevent == field_event::asked_59) return field_event::asked_59;
  if (e.task->leaves_on_moves && moves(key)) return field_event::move;
  int event = act_on_key(e, key);
  if (key == key::tab && event == field_event::next && e.in.field_flags & field_flag::types_tab &&
      !(e.in.field_flags & field_flag::no_changes))
    for (int n = 0; n < 4; ++n) event = type_character(e, ' ');
  if (event == field_event::help && !(event = ask_for_help(e))) return outcome::done;
  return event == field_event::esc && key == key::esc && escapes_help(e) ? outcome::done : event;
}

// Numbers show their commas by themselves, so typed ones are passed over. But 12,50 isn't 1,250.
bool parts_thousands(const keyin_block& block) { return block.behind_comma <= 1 || block.behind_comma == 4; }

// A free text of digits alone. 1.5 would be 15 there, so no digit may follow a point.
static bool takes_whole_figure(const editing& e) {
  const char* const allowed = e.in.allowed_chars;
  return e.picture.free_text && allowed && *allowed && !allowed[std::strspn(allowed, "0123456789")];
}

// A number's digits before the point, and how many of them stand before the caret.
struct whole_digits {
  explicit whole_digits(const editing& e)
      : count(std::max(up_to(e, e.length()) - decimals_of(e.in, e.picture), 0)),
        at(std::min(up_to(e, e.caret()), count)) {}
  static int up_to(const editing& e, int place) {
    return static_cast<int>(std::count_if(e.in.text, e.in.text + std::clamp(place, 0, e.length()), is_digit));
  }
  int count, at;
};

// 12,50 is no 1,250, nor 31,250 when a 3 comes in front: only digits behind the comma count. Gives how many
// there are after a change; -1: the comma has gone with what was erased.
static int behind_comma(int before, const whole_digits& was, const whole_digits& is, bool typed) {
  const int comma = was.count - before, from = is.at - typed, to = was.count - (is.count - is.at);
  if (before && to <= comma) return before;
  return from < comma ? -1 : before + is.count - was.count;
}

static void note_comma(editing& e, int event, int key, const whole_digits& was, bool replaces_all) {
  std::uint8_t& digits = e.block.behind_comma;
  const bool is_change = event == outcome::typed || event == field_event::changed;
  // A comma before the first digit belongs to what replaces the selection.
  const bool begins = replaces_all && digits == 1;
  if (replaces_all && (is_change || key == ',') && !begins) digits = 0;
  const bool number = is_number(e.in, e.picture), from_right = global.implied_decimals && number;
  const whole_digits is(e);
  const bool puts_right = digits == 1 || (!number && is.at < is.count);
  if (key == '.' && event == outcome::typed && puts_right) digits = 0;
  if (e.behind_point || std::strchr(e.in.text, '.') || from_right) return;
  const bool whole = takes_whole_figure(e);
  if (!number && !whole && !takes_figure(e)) return;
  if (key == ',' && event == outcome::refused) {
    digits = parts_thousands(e.block) ? 1 : 5;
  } else if (key == '.' && event == outcome::refused && whole) {
    digits = 4;
  } else if (event == field_event::caret_moved && parts_thousands(e.block)) {
    digits = 0;  // what comes now stands elsewhere
  } else if (event == field_event::changed && (whole || !*e.in.text)) {
    digits = 0;
  } else if (is_change && digits && !begins) {
    const int behind = behind_comma(digits - 1, was, is, event == outcome::typed && is_digit(key));
    digits = static_cast<std::uint8_t>(std::min(behind + 1, 9));
  } else if (is_change && begins) {
    digits = 2;
  }
}

// 7/ was deleted, and 07 typed: that is a day.
static void forget_strokes(const editing& e) {
  if (!std::string_view(e.in.text).starts_with(e.block.closed_parts)) *e.block.closed_parts = 0;
}

// Another zero behind the decimals of a number changes nothing.
static bool loses_digit(const editing& e, int key) {
  return key >= '0' && key <= '9' && (key != '0' || !is_number(e.in, e.picture));
}

// Gives the event that leads out of the field.
static int take_keys(editing& e) {
  for (bool key_functions = true;;) {
    if (const int event = walk_on(e)) {
      e.block.by_mouse = false;
      return event;
    }
    const int key = next_key(e);
    if (e.block.by_mouse) return mouse_event(e, key);
    const whole_digits was(e);
    const bool replaces_all = all_selected(e);
    const int event = event_of_key(e, key);
    note_comma(e, event, key, was, replaces_all);
    switch (event) {
      case outcome::done: continue;
      case outcome::refused:
      case outcome::full:
        if (event == outcome::full && loses_digit(e, key)) e.block.lost_digit = true;
        if (!(e.in.field_flags & field_flag::no_changes))
          refuse(e, event);
        else if (key_functions)  // in a field that is only looked at they may make something of the key
          key_functions = run_key_functions(e);
        break;
      case outcome::typed:
      case field_event::changed: e.task->raise(flag::changed); [[fallthrough]];
      case field_event::caret_moved:
        e.first_key = false;
        e.block.vertical_prompt = 0;
        if (event != field_event::caret_moved) {
          e.block.lost_digit = false;
          forget_strokes(e);
        }
        show(e);
        if (const int full = event == outcome::typed ? event_when_full(e) : 0) return full;
        if (key_functions) key_functions = run_key_functions(e);
        break;
      case field_event::delete_line:
      case field_event::insert_line:
      case field_event::join_lines:
      case field_event::copy_line:
      case field_event::copy_text: e.task->raise(flag::changed); return event;
      default: return event;
    }
    if (e.task->has(flag::end_screen) || e.task->has(flag::closed)) return field_event::none;
    if (e.task->leave_after_key.exchange(false)) return field_event::changed;
  }
}

std::string text_before(const PWS* task) {
  const std::string text = task->before_text;
  const bool has_more = text.size() == sizeof task->before_text - 1 && task->keyin_block;
  return has_more ? text + task->keyin_block->rest_before : text;
}

// Leaving --------------------------------------------------------------------------------------------------

// The edit goes on as it was, after the screen has looked at an event.
static void keep_edit(editing& e, int event) {
  keyin_block& block = e.block;
  keyin_block::kept_edit& kept = block.edit;
  kept.goes_on = block.by_mouse || event == field_event::refresh || event == field_event::asked_59;
  block.pressed = block.by_mouse && (event == field_event::press || event == field_event::release ||
                                     event == field_event::double_click);
  kept.first_key = e.first_key;
  kept.behind_point = e.behind_point;
  kept.typed_point = e.typed_point;
  kept.box_width = e.in.prompt_desc->width;
  text_range range;
  kept.from = kept.to = 0;
  const bool clicked = event == field_event::press && e.in.edit_state & edit_bit::clicked;
  if (clicked || !selected_range(e.task, &range) || range.first_line != range.last_line) return;
  kept.from = static_cast<std::uint16_t>(e.task->sel_start - 1);
  kept.to = static_cast<std::uint16_t>(e.task->sel_end - 1);
}

// A date half typed isn't completed while the user only points at something.
static bool leaves(const editing& e, int event) {
  if (!e.block.by_mouse) return event != field_event::refresh && event != field_event::asked_59;
  return event == field_event::wheel_up || event == field_event::wheel_down ||
         (event == field_event::press && !(e.in.edit_state & edit_bit::clicked));
}

static bool is_on_help(const PWS* task) {
  const auto [x, y, width, depth] = task->help_rect;
  return task->mousex >= x && task->mousex < x + width && task->mousey >= y && task->mousey < y + depth;
}

static bool goes_up_or_down(int event) {
  using namespace field_event;
  return event == up || event == down || event == page_up || event == page_down || event == wheel_up ||
         event == wheel_down;
}

// Up and down through a list keep to the column in which they began. When a line was joined to the one above,
// the caret stays between the two.
static void remember_column(const editing& e, int event) {
  const bool vertical = goes_up_or_down(event) && !e.task->has(flag::text_replaced);
  if (vertical && e.block.vertical_prompt != e.task->curprompt) e.block.vertical_x = e.task->caret_x;
  e.block.vertical_prompt = vertical ? e.task->curprompt : 0;
}

void tell(PWS* task, const std::string& text) {
  dc_yield rest(task->dc_lock);
  show_message(message::plain, text.c_str(), 0, 0, "", "");
  task->raise(flag::close_box_on_move);
}

// What was typed stays, to be put right (is_typed_wrong).
static void complete_or_tell(PWS* task, char* date, int places, bool gives_up = false) {
  if (contradicts_strokes(task, date)) {
    if (!gives_up) tell(task, "?Date error");
    return;
  }
  bool has_year = true;
  const std::string typed = date;
  const bool valid = complete_date(date, places, task->date_reference, &has_year);
  if (!has_year) {
    text_copy_max(task->keyin_block->date_without_year, date, 9);
    text_copy_max(task->keyin_block->month_and_day, is_day_alone(task, typed) ? "" : typed.c_str(), 5);
  }
  if (!valid && !gives_up) tell(task, "?Date error");
}

static bool has_room(const editing& e) {
  return e.in.field_flags2 & prompt_flag2::takes_scans || (!e.block.lost_digit && fits(e));
}

static void tell_wrong_number(const editing& e) {
  if (!parts_thousands(e.block))
    return tell(e.task, takes_whole_figure(e) ? "?Only whole numbers go here"
                                              : "?Decimals stand behind a point, not behind a comma");
  if (!is_number(e.in, e.picture) || has_room(e)) return;
  tell(e.task, "?The number doesn't fit. There is room for {" + largest_number(e) + "}");
}

bool is_date_without_year(const PWS* task) {
  const char* completed = task->keyin_block ? task->keyin_block->date_without_year : "";
  return *completed && !text_compare(completed, task->edit_text);
}

void choose_year(PWS* task, std::uint32_t kind) {
  if (!is_date_without_year(task)) return;
  keyin_block& block = *task->keyin_block;
  if (!*block.month_and_day ||
      !move_to_nearest_year(task->edit_text, block.month_and_day, task->date_reference, kind))
    return;
  text_copy_max(block.date_without_year, task->edit_text, 9);
  text_copy_max(task->date_reference, task->edit_text, 9);  // it is chosen once
}

void finish_typing(PWS* task) {
  editing e{task, task->input, *task->keyin_block, {}};
  read_again(e);
  if (task->input.field_flags & field_flag::date)
    complete_or_tell(task, e.in.text, e.picture.capacity);
  else
    tell_wrong_number(e);
}

bool is_typed_wrong(PWS* task) {
  const inp_vals& in = task->input;  // of an earlier field, when a list has given the text of this one
  if (in.context_prompt != task->curprompt || !task->has(flag::changed)) return false;
  editing e{task, task->input, *task->keyin_block, {}};
  read_picture(e.in, &e.picture);
  if (!(in.field_flags & field_flag::date))
    return !parts_thousands(e.block) || (is_number(in, e.picture) && !has_room(e));
  if (contradicts_strokes(task, task->edit_text)) return true;
  char date[longest_text + 2];
  return !complete_date(text_copy_max(date, task->edit_text, longest_text), e.picture.capacity,
                        task->date_reference);
}

// The mouse may only look at something, and the date is typed on: the screen finishes it when the cursor
// goes.
static void finish_text(editing& e, int event) {
  inp_vals& in = e.in;
  PWS* const task = e.task;
  const bool gives_up = e.block.by_mouse || task->last_key == key::esc || event == field_event::delete_line;
  if (in.field_flags & field_flag::date) {
    if (e.block.by_mouse) return;
    const std::string typed = in.text;
    complete_or_tell(task, in.text, e.picture.capacity, gives_up);
    read_again(e);
    if (typed != in.text) show_edited(e);
  } else if (is_number(in, e.picture)) {
    if (!task->has(flag::changed)) return;
    tidy_number(e);
    if (!gives_up) tell_wrong_number(e);
  } else if (takes_figure(e) || takes_whole_figure(e)) {
    if (!task->has(flag::changed)) return;
    put_minus_in_front(e);
    if (!gives_up) tell_wrong_number(e);
  } else if (e.block.lost_digit) {  // of a telephone number with a 1 in front
    if (!gives_up) tell(task, "?There isn't room for all of these digits");
  } else if (*in.text == '.') {  // perhaps a command
    dc_yield rest(task->dc_lock);
    ststs(in.text);
  }
}

static void leave_field(editing& e, int event) {
  inp_vals& in = e.in;
  PWS* const task = e.task;
  remember_column(e, event);
  keep_edit(e, event);
  if (!e.block.edit.goes_on) {
    close_help(e);
    if (!(task->last_key_shift & shift_state::shift)) drop_selection(task);
    in.edit_state &= ~(edit_bit::help_escaped | clicks);
  }
  if (leaves(e, event) && e.block.by_mouse && !is_on_help(task)) close_help(e);
  if (leaves(e, event)) finish_text(e, event);
  if (event != field_event::pointer_move) ShowCaretKeyin(0);

  in.edit_state &= ~(edit_bit::right_aligned | edit_bit::after_end | edit_bit::free_text);
  if (e.picture.right_aligned) in.edit_state |= edit_bit::right_aligned;
  if (e.picture.free_text) in.edit_state |= edit_bit::free_text;
  if (e.caret() >= e.length()) in.edit_state |= edit_bit::after_end;
  in.action_code = static_cast<std::uint16_t>(event);
  in.mark = static_cast<std::int16_t>(in.caret);
  task->edit_state = in.edit_state;
  task->text_length = static_cast<std::uint16_t>(e.length());
}

static void edit_field(PWS* task, inp_vals& in) {
  editing e{task, in, *task->keyin_block, {}};
  enter_field(e);
  show_help_on_entry(e);
  show(e);
  if (!(in.field_flags & field_flag::no_caret)) ShowCaretKeyin(1);
  const bool reports = in.field_flags2 & field_flag2::report_moves && !task->report_moves.exchange(true);
  leave_field(e, take_keys(e));
  if (reports) task->report_moves = false;
}

// The call -------------------------------------------------------------------------------------------------

static void paint_frame(inp_vals& in) {
  const prompt_descriptor& d = *in.prompt_desc;
  if (in.dc)
    fill_box(in.dc, {d.x, d.y, d.width, d.depth}, global.frame_brush ? global.frame_brush : want_brush(0));
  if (!in.action_code) in.action_code = field_event::enter;
}

void keyin(inp_vals* in) {
  trace_scope trace(383);
  PWS* const task = current_pws();
  if (!in->prompt_desc) return;
  if (!task->keyin_block) ini_G_keyin();

  lock_scope hold(task->dc_lock);
  device_context *const own = in->dc, *const output = task->output_dc;
  if (own)
    task->output_dc = own;
  else
    in->dc = output ? output : global.main_window_dc.load();
  if (in->field_flags & field_flag::frame_only)
    paint_frame(*in);
  else if (in->field_flags & field_flag::display_only || in->measuring)
    show_field(task, *in);
  else if (in->text)
    edit_field(task, *in);
  in->dc = own;
  current_pws()->output_dc = output;
}

// A context put aside with its text. There is one place for each thread: a second one replaces the first.
static thread_local struct {
  inp_vals context;
  std::string picture, text;
} aside;

void push_inp_vals() {
  const PWS* task = current_pws();
  aside = {task->input, task->field_picture, task->input.text ? task->input.text : ""};
}

void pop_inp_vals() {
  PWS* const task = current_pws();
  task->input = aside.context;
  std::strcpy(task->field_picture, aside.picture.c_str());
  if (task->input.text) std::strcpy(task->input.text, aside.text.c_str());
}
