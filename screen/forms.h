// Forms, which keep nothing of what is typed until they are filed.
//
//   m->shown = form_as_shown();                          when they are filled
//   return popscreen_if(may_abandon_form(m->shown));     on F9
#pragma once
#include "screen.h"

record_buffer* form_as_shown();  // a copy of the screen's record; it is freed with the task
// Asks when the user has changed a field, but for those with these labels.
bool may_abandon_form(const record_buffer* shown, std::initializer_list<const char*> but = {});
int popscreen_if(bool may_end);  // else the screen stays, whichever key was to end it
