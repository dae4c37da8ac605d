// How events reach the functions of the modules. The interpreter, the mouse and the pages call these passes;
// modules call what screen.h declares.
//
//   task->reqevent = task->curevent = field_event::enter;
//   if (!prompt_pass() || !screen_pass() || !global_pass()) return;      0: the screen is being closed
//
// A pass runs the entries of one event list whose mask matches the event, one after the other. It may begin
// while a function of the same task still runs: that one finds its own argument again afterwards.
#pragma once
#include "pws.h"

// Which entries of a list a pass runs. The last three run only what is bound to their own pseudo-key.
enum pass_type { all_entries, first_entry, exit_entries, requested_entries, entry_mode_entries };

// `nothing_ran` becomes true when no entry ran. The functions of the current prompt go by dispatch_type.
int prompt_pass(bool* nothing_ran = nullptr);
int screen_pass(bool* nothing_ran = nullptr);
int global_pass(bool* nothing_ran = nullptr);
int pmtfunc(const event_lists&, int type, bool* nothing_ran = nullptr);

// What is bound to the start and the end of the screen, to entering a prompt, and to coming back from a child
// screen. 0: the screen is being closed.
int start_pass();
int end_pass();
int entry_pass();
int sreentryfnc(PWS*);

// For a thread that wants no function of the task to start for a while: functions begin again when it lets
// go.
void hold_functions(PWS*, bool hold);
