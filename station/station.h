// What the main program does for all tasks: their windows and keys, the clock, the start and the end.
//
// A task asks for its window with commands. The main thread carries them out in the order in which they come:
//
//   task->lower(flag::window_made);
//   post_window_command(task, window_command::make);
//   wait_until(&task->paint_flags, [&] { return task->has(flag::window_made); });
//   ...
//   post_window_command(task, window_command::close);
//   wait_until(&task->task_window, [&] { return !task->task_window; });
//
// Both words are woken when they change. Without a main thread there are no windows, and nobody waits.
#pragma once
#include "platform/windows.h"
#include "pws.h"

enum class window_command {
  make = 200,      // as large as design_width and design_height say, or in popup_rect; raises window_made
  close = 202,     // also clears task_window when the window is gone already
  activate = 206,  // only when it has opened and when the user asks
  cursor = 207,    // the mouse pointer: a mouse_shape
  show = 212,      // what was painted comes to the screen
};

// send_... returns when it is done, and lets go of the task's drawing lock meanwhile. A task that is gone, or
// has no window, needs nothing.
void post_window_command(PWS*, window_command, int argument = 0);
void send_window_command(PWS*, window_command, int argument = 0);

// What a task's window is called, from any thread. "": as when the screen was opened.
void set_task_caption(PWS*, const char* text);

// Alt+Home that was typed ahead of the screen, with all that follows it.
void back_to_menu(PWS*);

// Screens are laid out for letters of the usual size. Where a company has larger captions, its screens are
// stretched across, as far as the desktop has room for them. Percent, as scale_x and scale_y.
int scale_across(int down);
void take_scale(PWS*, int down);

// Popups stay in the middle of the window below them, and grow with its screen. On the main thread.
void take_popups_along(window* below);

// A command of the main window (menu_request) for the first screen that waits for keys, which then goes on
// with what was set. False: no screen has time. On the main thread.
bool ask_open_screen(int request);

void main_busy(int busy);          // not 0: a task is being started, what the user asks for waits
void task_end_hook();              // the calling task's screen has ended, its window closes soon
void refresh_task_dc(PWS*);        // gives the task contexts on its window where it lacks them
void database_opened(int db);      // its tables and indexes are looked up for the global record
void forget_pws(PWS*);             // it is about to go: drops whatever points to it
void paint_background_hook(device_context*);

// Whose screen has the input; null: the main window itself. It's a hint for scripts: the task may end at any
// time, except while it waits for keys.
PWS* front_task();
bool waits_for_keys(PWS*);  // and has taken all that came

// A screen that is opened from another one has no window until it has started. Until then its messages stand
// in its opener's, which hands on to it what is typed there.
window* window_of_opener(PWS*);  // null: it has a window, or was opened from the menu
PWS* typed_into(PWS*);           // the task itself, or such a screen. Hold use_count_lock: that may be ending

int breaks_pressed();  // Ctrl+Break so far, in any window: for work that waits while another screen has the
                       // keys
