// Buttons that functions put on a screen at run time, beside those of its definition (button, screen.h):
//
//   button_request print{.x = 20, .y = 300, .width = 90, .depth = 24, .value = 'P', .texts = {"Print"}};
//   const int handle = button(&print);
//   ...
//   kill_button(handle);
//
// A click on it counts as its value typed. It lies over the screen's picture, so that nothing painted there
// covers it.
#pragma once
#include "inp_vals.h"

struct device_context;
struct layer;

constexpr int first_button = 1000, button_count = 40;

namespace button_style {
constexpr std::uint32_t parts = 0x10;  // a line of the caption for each, one under the other
constexpr std::uint32_t painted_outside = 0x200, disabled = 0x400;
constexpr std::uint32_t takes_enter = 0x1000;  // the one that Enter chooses
constexpr std::uint32_t in_pixels = 0x8000;    // else lengths are told for the screen's design size
}

namespace button_state {
enum : std::uint8_t { normal = 1, under_mouse, pressed, count };
}

struct button_request {
  int handle = 0;  // 0 makes a new one; else only its state changes
  int x = 0, y = 0, width = 0, depth = 0;
  int frame_top = 0, frame_bottom = 0, frame_left = 0, frame_right = 0;  // 0: 4
  int state = button_state::normal;
  int font_size = 0;  // 0: the usual one
  int value = 0;
  std::uint64_t normal_look = 0, current_look = 0;  // box_look; 0: a button
  std::uint32_t style = 0;
  const char* texts[3] = {};  // for each state; what is missing is as for the state before
  char hot_key = 0;           // underlined in the caption
};

struct button_entry {
  prompt_descriptor box;  // width 0: it's gone
  std::uint16_t value;
  std::uint8_t level;  // how many popups were open when it was made
  char hot_key;
  std::uint8_t part;   // the highlighted one of several, from 1
  std::uint8_t state;  // button_state
  std::uint32_t style;
  std::int16_t asked[4];  // x, y, width, depth as they were told
  layer* over;            // null: the task has no window, the button stands in its picture
  device_context* paper;  // on the layer
  char captions[3][80];

  const char* caption() const {
    int n = state - 1;
    while (n > 0 && !*captions[n]) --n;
    return captions[n];
  }
};
