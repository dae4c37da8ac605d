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

void activate_main_window();
void bring_to_front(window*);     // keys go there from now on, though the window system takes its time
bool has_come_to_front(window*);  // the system says so. False: it speaks of the past
void main_window_input(const user_input&);
bool queue_for_coming_screen(const user_input&);  // typed at the main window, but meant for a screen
bool queue_for_message(const user_input&);        // a message over the main window takes it
std::vector<PWS*> tasks_with_windows();  // in the order in which they opened; good until the thread waits
