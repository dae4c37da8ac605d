// Events, and how they reach a module. A screen has no code: its text binds exports of modules to events, for
// one field or for the whole screen (library/screens/README.md has the words in quotes below).
//
// WHAT COMES WHEN
//   "start"    nothing is painted yet; popscreen() here or in "open" refuses the screen
//   "open"     the screen shows, with its defaults
//   then, turn after turn:
//     "entry"    the cursor has come to another field or line: the field's functions, then the screen's
//     the user types; meanwhile "key", "idle" and the mouse's events, after which he types on
//     a key or a click ends the typing, and the text is stored in the screen's record. For that event:
//                the field's functions in their order, then the screen's, then those that all screens have
//     "asked"    once, if one of them has raised flag::loaded
//     the framework does its part: Esc ends the screen, a line is inserted or deleted, a page turned, what
//                was changed in the record is painted, and the cursor moves on
//     "leave"    it has left the field or line; the functions still find that one current
//   "end"      unless the screen was closed from outside (flag::closed)
// Before a button or a "click" function runs, a changed text is dealt with as if it had been left with Enter.
// A move by Alt and an arrow runs neither "leave" nor "entry", unless flag::grid_keys is up.
//
// WHAT A FUNCTION SEES, in current_pws()
//   curprompt, curline     the field (the one with the cursor, for a button and for the screen's functions)
//   edit_text              its text; before_text: that when the cursor came; flag::changed: the user typed
//   reqevent               the event (field_event, screen_event); last_key: the key, for special_key
//   call_argument          the 2 of nv.browse(2), else 0; request_text: the A of nv.print(A), '/' as 0xFF
//   goto_prompt, goto_line where a click is about to take the cursor; last_prompt, last_line: where it was
//
// WHAT IT CAN DO. Its result means nothing, but for "idle": not 0 asks to be called again at once.
//   change a text          occ_put_text2(0, prompt, line, text); edit_text is only a copy, but for "key"
//   refuse the text        raise flag::jump: the cursor stays, and the next Enter asks again. Esc and F9 run
//                          the function too: let them pass (field_event::esc, key::f9), or nobody can quit.
//                          If he stays after all, the text still counts as changed. A click on a button
//                          comes as Enter and is refused with the text; one on the button of F9 is F9
//   move the cursor        set curprompt and curline, and raise flag::jump. A field that takes no cursor is
//                          passed over; a list whose columns are all display only can be walked, not changed.
//                          A click elsewhere holds against a move, not against a refusal.
//   pass over the field    raise flag::step_on in "entry"
//   change the event       set reqevent; field_event::none: the framework does nothing, the cursor stays
//   stop_funcs()           no further function runs for this event (after a refusal they would)
//   popscreen()            the screen ends when the event's functions have run
// It runs on its task's thread and holds no lock of the framework: it may ask, open screens and wait.
#pragma once

// Beside those of field_event (inp_vals.h), with which the user leaves a field.
namespace screen_event {
enum : std::uint16_t {
  idle = 25,
  restart = 26,      // GO or LOGIN at the "Task:" prompt
  key_pressed = 50,  // the user types on afterwards
  list_closed = 53,  // a field's list, without a choice
  opened = 55,
};
}

// The lists ------------------------------------------------------------------------------------------------

// Five side by side. Entry k of each makes one binding: module number, function number, numeric argument,
// argument text, and the mask that says when.
struct event_lists {
  char* modules;
  char* functions;
  char* arguments;
  char* argument_texts;
  char* masks;
};

// The most characters that a task takes over of each list, for a prompt and for the whole screen.
struct event_list_room {
  int modules, functions, arguments, argument_texts, masks;
};
constexpr event_list_room prompt_list_room{39, 49, 59, 99, 159}, screen_list_room{499, 799, 1199, 999, 1399};

inline bool has_functions(const event_lists& l) { return l.modules && *l.modules && *l.modules < 0x80; }

// Function numbers that name no export: the screen whose number is the argument; the report that the argument
// text names.
constexpr int open_screen_function = -1, open_screen_function_2 = -2, run_report_function = -3;

// The empty mask answers to whatever ends the typing.
namespace event_mask {
constexpr std::uint32_t event(int n) { return 1u << (n - 1); }  // events 1 to 13
constexpr std::uint32_t key_coded = 0x2000;                     // one key an entry: 311 + the top seven bits
constexpr std::uint32_t key(unsigned code) { return key_coded | (code - 311) << 25; }
constexpr unsigned key_of(std::uint32_t mask) { return 311 + (mask >> 25); }
// The entry runs for further events when ...
constexpr std::uint32_t when_changed = 0x4000, when_unchanged = 0x8000, when_filled = 0x10000,
                        when_empty = 0x20000;
// The entry runs only if one of these holds
constexpr std::uint32_t if_changed = 0x40000, if_unchanged = 0x80000, if_filled = 0x100000,
                        if_empty = 0x200000;
constexpr std::uint32_t screen_start = 0x400000, screen_end = 0x800000, entry = 0x1000000;
}

// Events beyond the thirteenth are bound as keys that no keyboard gives: event_mask::key(event_key::idle).
namespace event_key {
enum : std::uint16_t {
  double_click = 342,
  page = 355,
  restart,
  idle,
  click,
  release = 371,
  leave,
  asked,
  right_click,
  back_from_child,
  any_key = 380,
  move,  // an arrow key, while leaves_on_moves is set
  scroll,
  list,
  list_closed,
  pointer,
  opened,
  hover,  // the mouse has come onto the prompt
  wheel_up,
  wheel_down,
  marked = 403,  // with the triggers, while flag::key_403_pass is up
};
}
