// The mouse on a screen: what a module's function learns of it, and the calls beyond those of screen.h.
//
// A function that is bound to `click`, `release` or `double-click` finds the place in the task:
//
//   if (task->hot_prompt == m->code && task->hot_area == hot_area::heading) sort_lines();
//   else if (task->hot_prompt == m->code) toggle_mark(task->hot_line);     // of the list, not of its window
//
// One bound to `scroll` finds a bar_event in reqevent, and the bar in scroll_bar. The bar of a list moves the
// list by itself. Any other moves only while its thumb is dragged, and else when the function says so:
//
//   if (task->reqevent == bar_event::right) set_thumb_position(m->bar, get_thumb_position(m->bar) + 1);
//
// All calls work on the calling task's screen, and do nothing with a prompt or handle that it hasn't.
#pragma once
#include "button_entry.h"
#include "prompt_entry.h"
#include "pws.h"

// Where on its prompt the button went down: PWS::hot_area.
namespace hot_area {
enum : std::uint8_t { none, label_edge, data_edge, heading, data };
}

// What standard_mouse (screen.h) makes of the event in mousekey, mousex and mousey.
namespace mouse_result {
enum : std::uint8_t {
  nothing,
  go_there,  // to the prompt and line given back. From first_button on: a button was clicked, with that value
  run_event,  // the one in reqevent
  wheel
};
}

// Buttons that functions have put on the screen (button_entry.h).
void display_button(int handle, int state);  // button_state; a disabled one stays as it is
button_entry* get_button_xyz(int handle);    // null: there is none. Handles below first_button mean that one

// What the mouse is over has a thin frame, which lies above the picture: a prompt, all columns of a list, or
// a button. There is one such frame, and one around PWS::second_hot. The cursor's own place gets none.
namespace hot_mode {
constexpr int off = 0, on = 8, shown_too = 4;  // the last: also around a prompt that can't be entered
}
void prompt_mouse_turnon(int mode, int spot);
void mouse_highlight(int on);  // of what lies under the mouse now

// Paints a frame into the picture, around a row of a prompt's box (from 1, with paint::one_line in `mode`):
// in the outline's colour of the task's current_line block, or away again in the ground of any other. `rows`
// 0: as many as the prompt shows.
void hot_spot_onoff(int mode, const prompt_descriptor*, const colour_block*, int prompt, int row, int rows);

// Buttons at the edge of a field that open a list under it.
int touching_lbx_button(int prompt, int row);  // 1: the mouse is on it
void auto_list_box();                          // opens the current prompt's list, if that opens by itself

// Scroll bars (screen.h has position and range). Some of their prompt_flags have meanings of their own.
namespace bar_flag {
constexpr std::uint32_t level = prompt_flag::horizontal, upright = prompt_flag::hot_spot;
constexpr std::uint32_t reversed = prompt_flag::only_by_jump;  // set to 3 of 10, it tells 7
constexpr std::uint32_t own_lines = field_flag::types_tab;     // beside a list, but the module moves both
}
constexpr std::int32_t bar_unpainted =
    -2;  // as the range for set_thumb_position: it stays, and nothing shows

namespace bar_event {
enum : std::uint16_t {
  dragged = 40,  // the thumb has its new position already; goto_line is that + 1
  up,
  down,
  left,
  right,
  page_up,
  page_down,
  page_left,
  page_right,
  put_back  // the mouse has left the bar: the thumb is where the drag began
};
}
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
  put_back,
  count
};
}
// As if the mouse were pressed there: the action's event comes into reqevent, and is repeated while the
// button is held, until set_thumb_position brings the thumb to the bar's end or under the mouse.
void do_scrollbar(int prompt, int action);
void drag_thumb(int prompt);  // to the mouse, while its button is held
void connect_scrollbar();     // the bar of the current list follows its lines

// Each screen has two hidden bars for its functions, one level and one upright. Gives the prompt of the one
// shown, 0 when it's hidden again. The place is in pixels; a change of the window's size hides it.
int make_scrollbar(int shown, int horizontal, int x, int y, int length, int thickness);

// Shows the page, at most the last, and chooses where the cursor goes on: in the nearest column of its list;
// where a function has put it with flag::jump; where it left that page; in the first field. Modules call
// screen_page (bookkit.h), which also works before the screen is shown.
void swap_page_3(int page);

// Shows the tip (put_tip) of the line that was clicked with the right button, until a key or click closes it.
void tooltip();
void font_adjust();      // letters as large as the window allows
void release_bitmaps();  // the prompts forget their pictures

// Inside the framework -------------------------------------------------------------------------------------

enum class mouse_shape : std::uint8_t;
void show_mouse(PWS*, mouse_shape);     // unless the task keeps one of its own
void paint_label_of(PWS*, int prompt);  // as the mouse has it now
void open_list_here(PWS*);              // the current prompt's; waits for the user's choice

void place_thumb(prompt_entry& bar);      // where its position wants it
bool moves_list(const prompt_entry&);     // a bar that vert_scrollbar_block serves
int column_for_bar(const PWS*, int bar);  // where the cursor goes on when the bar has moved its list

void scroll_list(int column, int lines);  // one that hasn't the cursor; its thumb goes along

int begin_pages();         // bound to a screen's start: each page is first entered at a field of its own
int choose_radio();        // bound to a radio button: it's marked, those beside it are cleared
bool follow_resize(PWS*);  // for whoever waits instead of the key source; true: the window has changed
void fit_buttons();        // to the window's new size
