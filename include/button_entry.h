// A button that a function of the screen has put on it, beside those of the definition. Its handle, 1000 and
// up, is also what the mouse code calls the place.
#pragma once
#include "inp_vals.h"
#include "mem_block.h"

constexpr int first_button = 1000;

struct button_entry {
  prompt_descriptor box;  // width 0: it's gone
  std::uint16_t value;
  std::uint8_t level;  // how many popups were open when it was made
  std::uint8_t hot_key;
  std::uint8_t part;     // the highlighted one of several
  std::uint8_t state;    // 1 normal, 2 under the mouse, 3 pressed
  std::uint32_t style;   // button_style
  saved_area* area;      // what it covers
  record_buffer* texts;  // a caption for each state
  char caption[80];      // the one shown
};

namespace button_style {
constexpr std::uint32_t parts = 0x10;  // one under the other
constexpr std::uint32_t keeps_area = 0x100, painted_outside = 0x200, disabled = 0x400, plain = 0x1000,
                        in_pixels = 0x8000;
}
