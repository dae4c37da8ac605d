// The main window: a board with all that can be opened, and the windows that are open.
#pragma once
#include <functional>
#include <string>
#include <vector>

struct PWS;

struct menu_entry {
  std::string title, command;  // without a command: the heading of those that follow
};

// False when the window system doesn't give one. `close_asked` runs when the user wants to leave.
bool open_main_window(std::function<void()> close_asked);
void close_main_window();

// `chosen` runs on the main thread.
void show_menu(std::vector<menu_entry>, std::function<void(const menu_entry&)> chosen,
               const char* company = "");
void hold_menu(bool held);  // what the user chooses meanwhile comes when it's let go
void windows_changed();     // or their captions
