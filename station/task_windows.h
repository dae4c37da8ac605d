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

// The task that shows its screen in the main window, null: none.
PWS* borrower_of_main_window();
bool pass_to_borrower(const user_input&);
void resize_borrower();
