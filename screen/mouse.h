// What the mouse does on a screen, for the rest of the framework: the interpreter, the painter, the key
// source. What modules may call is in screen.h.
//
//   std::int16_t prompt = 0, line = 0;                  task->mousekey, mousex, mousey tell what has happened
//   switch (standard_mouse(&prompt, &line)) {
//     case mouse_result::go_there:   ...                to this prompt and line; 1000 and above: a button
//     case mouse_result::run_event:  ...                the one in reqevent
//
#pragma once
#include "button_entry.h"
#include "prompt_entry.h"
#include "pws.h"

namespace mouse_result {
enum : std::uint8_t { nothing, go_there, run_event, wheel };
}

// Buttons that functions have put on the screen (button_entry.h).
void display_button(int handle, int state);
button_entry* get_button_xyz(int handle);  // null: there is none
void fit_buttons();                        // to the window's new size

// What the mouse is over has a thin frame, which lies above the picture.
void prompt_mouse_turnon(int on, int spot);
void mouse_highlight(int on);  // the place under the mouse, as long as the screen works: 0

enum class mouse_shape : std::uint8_t;
void show_mouse(PWS*, mouse_shape);  // unless the task keeps one of its own

// Buttons at the edge of a field that open a list under it.
int touching_lbx_button(int prompt, int line);  // line as the window shows it, from 1
void open_list_here(PWS*);                      // the current one; waits for the user's choice
void auto_list_box();                           // opens the current prompt's, if it opens by itself

// Scroll bars. The interpreter runs the functions bound to the event that an action asks for.
namespace bar_action {
enum : std::uint8_t {
  drag,
  page_left,
  page_right,
  left,
  right,
  page_up,
  page_down,
  up,
  down,
  put_back,  // to where the drag began
  count
};
}
namespace bar_event {
enum : std::uint16_t {
  dragged = 40,
  up,
  down,
  left,
  right,
  page_up,
  page_down,
  page_left,
  page_right,
  put_back
};
}
void do_scrollbar(int prompt, int action);
void drag_thumb(int prompt);
void place_thumb(prompt_entry& bar);  // where its position wants it
void connect_scrollbar();             // the bar of the current list follows its lines
int make_scrollbar(int shown, int horizontal, int x, int y, int length, int thickness);

// Pages, tips and sizes
void swap_page_3(int page);
void tooltip();            // of the line that was clicked with the right button
bool follow_resize(PWS*);  // for whoever waits instead of the key source; true: the window has changed
void font_adjust();        // letters as large as the window allows

void release_bitmaps();  // the prompts' pictures
