// Colour values and the sets of colours that give a kind of box its look.
#pragma once

// Red in the low byte, then green, then blue. The top byte marks other forms: plain_colour (kelhue.h) gives
// what a value shows, and platform/drawing.h wants that. Texts name colours: trans_color (screen.h).
using colour = std::uint32_t;

constexpr colour rgb(unsigned red, unsigned green, unsigned blue) {
  return (red & 0xFF) | (green & 0xFF) << 8 | (blue & 0xFF) << 16;
}
constexpr unsigned red_of(colour c) { return c & 0xFF; }
constexpr unsigned green_of(colour c) { return c >> 8 & 0xFF; }
constexpr unsigned blue_of(colour c) { return c >> 16 & 0xFF; }
constexpr colour palette_index(unsigned n) { return 0x01000000u + n; }

// Places in the palette of the global_record.
namespace tone {
enum : std::uint8_t {
  black,
  dark_gray,
  gray,
  light_gray,
  white,
  dark_blue,
  blue,
  bright_blue,
  purple,
  violet,
  green,
  bright_green,
  dark_red,
  red,
  bright_red,
  ruby,
  brown,
  orange,
  yellow,
  light_yellow,
  yellow_green,
  cyan,
  bright_cyan,
  magenta,
  bright_magenta,
  crystal,
  gold,
  dark_gold,
  copper,
  dark_copper,
  olive,
  blue_gray,
  count
};
}

// A value of rgb(1, 1, 1) fills nothing; a negated one is mixed with white, pixel by pixel (want_brush).
struct colour_block {
  colour fill;                                  // a label's ground; a field's frame
  colour lower, upper;                          // a field's inside and its outline; bottom and top of a shade
  colour text, lit_text;                        // the second for words in braces
  colour light_40, dark_40, light_30, dark_30;  // for edges: the ground, lighter or darker by so many percent
  colour accent;                                // rules between the lines of a list
  colour light_20, dark_20;
  colour alternatives[4];  // inside of fields that can, that can't be edited; their frames
};
static_assert(sizeof(colour_block) == 64);

// Places in the colour blocks of the global_record. A colour scheme sets them for all tasks at once.
namespace look {
enum : std::uint8_t {
  patch_3d,  // "Background border": labels of prompts that modules know as "!X" or "X!"
  mask_3d,   // "Background center": their data, and that of "^X" and "X^"
  button,
  hot_spot,    // box_look::hot,
  hot_spot_2,  // and with the mouse on it
  scroll_bar,
  label_patch,  // "Veneer": labels of "^X" and "X^"
  label_mask,   // all data under flag::veneer_look
  display,      // this and the three of the same names below: what a new task begins with
  block_10,
  prompt,
  line,
  block_13,
  current_line,
  global_current_line,
  block_16,
  count
};
}

// Places in the colour blocks of a task, which keeps them when another one changes the scheme.
namespace task_look {
enum : std::uint8_t {
  display,       // labels, and the ground of the screen
  prompt,        // the label of the field with the cursor
  line,          // data
  current_line,  // the data with the cursor
  count
};
}
