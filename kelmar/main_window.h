// The main window: a strip for the menus, and below it the place where work is opened.
#pragma once

struct window;

// False when the window system doesn't give one. `close_asked` runs when the user wants to leave.
bool open_main_window(std::function<void()> close_asked);
void close_main_window();
