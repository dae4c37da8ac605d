// How events reach the functions of the modules (event_list.h). The interpreter, the mouse and the pages call
// these passes; modules call what screen.h declares.
//
//   task->reqevent = task->curevent = field_event::enter;
//   if (!prompt_pass() || !screen_pass() || !global_pass()) return;      0: the screen is being closed
//
// A pass runs the entries of one event list whose mask matches the event, one after the other. A running
// function may begin the next pass, and finds its own argument again afterwards; another thread that works
// the task waits until the function has returned.
#pragma once
#include <utility>
#include "pws.h"

// Which entries of a list a pass runs.
enum pass_type {
  all_entries,
  first_entry,
  exit_entries,  // these three: only what is bound to event_key::leave, asked, hover
  requested_entries,
  entry_mode_entries,
  own_entries,    // only what is bound to the event's own key
  other_entries,  // all but that
};

// For the passes of the current prompt and of the screen, as long as the scope lasts.
struct pass_scope {
  pass_scope(PWS* task, pass_type type) : task(task), before(std::exchange(task->dispatch_type, type)) {}
  ~pass_scope() { task->dispatch_type = before; }
  pass_scope(const pass_scope&) = delete;
  PWS* task;
  std::uint16_t before;
};

// `nothing_ran` becomes true when no entry ran.
int prompt_pass(bool* nothing_ran = nullptr);
int screen_pass(bool* nothing_ran = nullptr);
int global_pass(bool* nothing_ran = nullptr);
int pmtfunc(const event_lists&, int type, bool* nothing_ran = nullptr);

// What is bound to the start and the end of the screen, and to entering a prompt.
int start_pass();
int end_pass();
int entry_pass();

// Whether a prompt (0: the screen) has a function for this key or event_key.
bool binds_key(const PWS*, int prompt, unsigned key);
unsigned key_of_event(int event);  // 0: it has none of its own

// edit_text becomes what the screen's record holds for the current prompt and line.
void load_edit_text(PWS*);
void note_text_before(PWS*);  // edit_text is what the field holds before the user changes it,
void take_back_text(PWS*);    // and this puts it back
