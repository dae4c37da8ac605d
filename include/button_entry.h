// Buttons that functions put on a screen at run time, beside those of its definition:
//
//   button_request print{.x = 20, .y = 300, .width = 90, .depth = 24, .value = 'P', .texts = {"[{P}]rint"}};
//   const int handle = button(&print);      // screen.h
//   kill_button(handle);
//
// A click on one counts as its value typed: a character or a code of key_codes.h. For key::f7 the screen
// binds `on F7`, which the key itself runs too, also while there is no button.
//
// It lies over the screen's picture, so that nothing painted there covers it, and follows the window's size.
// No room is made for it: places count in a window of 1024 by 700, or with `in_pixels` as the prompts' boxes
// do (task->entry(n)->mask). It goes with the screen at the latest. The next new button gets the handle of a
// killed one: forget yours when you kill it.
#pragma once
#include "inp_vals.h"

struct device_context;
struct layer;

constexpr int first_button = 1000, button_count = 40;  // handles

namespace button_style {
// A menu: each line of the caption ('\n') is a part, and a click types its number: '1' to '9', then 'A'...
constexpr std::uint32_t parts = 0x10;
constexpr std::uint32_t painted_outside = 0x200;  // with `parts`: only the part answers to the mouse
constexpr std::uint32_t keeps_ground = 0x100;     // says nothing: what lay under a button always comes back
constexpr std::uint32_t disabled = 0x400;         // grey; a click does nothing
constexpr std::uint32_t takes_enter = 0x1000;     // is marked as the one that Enter chooses
constexpr std::uint32_t in_pixels = 0x8000;       // else lengths are told for the screen's design size
}

namespace button_state {
enum : std::uint8_t { normal = 1, under_mouse, pressed };
}

struct button_request {
  int handle = 0;  // 0 makes a new one; of one that stands only the state changes
  int x = 0, y = 0, width = 0, depth = 0;
  int frame_top = 0, frame_bottom = 0, frame_left = 0, frame_right = 0;  // room around the caption; 0: 4
  int state = button_state::normal;
  int font_size = 0;  // 0: the usual one
  int value = 0;
  std::uint64_t normal_look = 0, current_look = 0;  // box_look, the second while it's pressed; 0: a button
  std::uint32_t style = 0;                          // button_style
  const char* texts[3] = {};  // for each state, with markup, up to 79 characters; null: as the state before
  char hot_key = 0;           // underlined in a caption without markup. The key itself is the caller's matter
};

// The key for a button's line as is_hot_spot tells it: its value, or below 0 one of its parts.
constexpr int button_key(int line) { return line >= 0 ? line : line > -10 ? '0' - line : 'A' - 10 - line; }

// What get_button_xyz gives, to be read only.
struct button_entry {
  prompt_descriptor box;    // in the window's pixels
  prompt_descriptor asked;  // place and frames as they were told
  std::uint16_t value;
  std::uint8_t level;  // how many popups were open when it was made
  char hot_key;
  std::uint8_t part;   // the highlighted one of several, from 1
  std::uint8_t state;  // button_state
  std::uint32_t style;
  layer* over;            // null: the task has no window, the button stands in its picture
  device_context* paper;  // on the layer
  char captions[3][80];

  const char* caption() const {
    int n = state - 1;
    while (n > 0 && !*captions[n]) --n;
    return captions[n];
  }
  int lines() const { return 1 + static_cast<int>(std::ranges::count(std::string_view(caption()), '\n')); }

  // Of a line of the caption, from 1.
  prompt_descriptor box_of(int line) const {
    prompt_descriptor row = box;
    row.depth = static_cast<std::int16_t>((box.depth - box.frame_top - box.frame_bottom) / lines());
    row.width = static_cast<std::int16_t>(box.width - box.frame_left - box.frame_right);
    row.x = static_cast<std::int16_t>(box.x + box.frame_left);
    row.y = static_cast<std::int16_t>(box.y + box.frame_top + (line - 1) * row.depth);
    row.frame_top = row.frame_bottom = row.frame_left = row.frame_right = 0;
    return row;
  }
};
