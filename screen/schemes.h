// What the colour schemes share with the looks that the suite comes with.
#pragma once
#include "colours.h"

constexpr int scheme_elements = 26;
constexpr const char* usual_scheme = "Daylight";

// The blocks of the global_record that a new task copies, in the order of task_look.
constexpr std::uint8_t shared_looks[task_look::count] = {look::display, look::prompt, look::line,
                                                         look::current_line};

void put_element(const char* name, colour);  // an element of a scheme, with all shades that follow from it
void share_task_colours();                   // new tasks begin with the colours of the calling one
bool is_stored_scheme(const char* name);
bool store_shown_scheme(const char* name);   // that of the scheme screen, in the task's database
