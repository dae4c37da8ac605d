// Running a screen: where the cursor goes, what the user does there, and what follows from it.
#pragma once
#include "prompt_entry.h"
#include "pws.h"

// Moves curprompt and curline as the last event asks for: to the next field or line, or where a function or
// the mouse wants the cursor. Ends the screen when no prompt takes it.
void move_cursor(PWS*);

struct screen_place {
  int prompt, line;
  bool operator==(const screen_place&) const = default;
};
inline screen_place cursor_of(const PWS* task) { return {task->curprompt, task->curline}; }
inline void put_cursor(PWS* task, screen_place to) {
  task->curprompt = static_cast<std::uint16_t>(to.prompt);
  task->curline = static_cast<std::int16_t>(to.line);
}

// Whether the cursor may stand there, coming from where it is.
bool can_stop(const PWS*, int prompt);
bool may_enter(const prompt_entry&);  // while the page is shown on which it stands

// Prompts that show the same lines: the first column of the list, and the first prompt behind it. A prompt
// outside of lists is a list of its own.
int first_column(const PWS*, int prompt);
int behind_list(const PWS*, int prompt);
bool is_list(const prompt_entry&);
int filled_lines(const PWS*, int prompt);  // up to the last one that holds something

// What is bound to the event: for the field, for the screen, for all screens. False: the screen is being
// closed.
bool run_event_functions(PWS*);

// Line commands of the user: delete, insert, join and copy. False: the event is none of them.
bool change_lines(PWS*, int event);

// The window and its contexts, before the first paint. Nothing for a task that has them.
void open_task_window(PWS*);
void close_task_window(PWS*);
