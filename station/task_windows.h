// Between the main window and those of the tasks; on the main thread.
#pragma once
#include <string>
#include <vector>
#include "platform/windows.h"

struct PWS;

struct task_caption {
  window* shown;
  std::string caption;
};
std::vector<task_caption> task_captions();  // in the order in which they opened

bool queue_for_message(const user_input&);  // a message over the main window takes it
bool ask_last_task_to_end();                // the one that opened last; false: none is open
