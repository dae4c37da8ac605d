// What the windows of tasks are called, and the menu of the main window.
#pragma once

// The calling task's window; one that isn't there yet gets it when it's made. Markup is left out, line breaks
// become blanks. "" brings back what it was called at first: the screen's name, or what a `start` function
// has set.
void set_caption(const char* text);

// Shows the entries of the calling task's screen, a menu, on the main window, with the company's name.
void captions_task_start();
void main_menu_changed();  // from any task: the company's name or its list of reports is another
