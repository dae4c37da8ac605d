// Colour values and the sets of colours that give a kind of box its look.
#pragma once

// Red in the low byte, then green, then blue. The top byte marks the other forms below.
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

struct colour_block {
  colour fill, lower, upper, text;  // upper: top of a gradient, and the frame
  colour lit_text;
  colour light_40, dark_40, light_30, dark_30;
  colour accent;
  colour light_20, dark_20;
  colour alternatives[4];  // for lines that can or can't be edited
};
static_assert(sizeof(colour_block) == 64);

// Places in the colour blocks of the global_record, counted from 0.
namespace look {
enum : std::uint8_t {
  patch_3d,
  mask_3d,
  button,
  hot_spot,
  hot_spot_2,
  scroll_bar,
  label_patch,
  label_mask,
  display,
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

// Places in the colour blocks of a task. They begin as copies of display, prompt, line and current_line above.
namespace task_look {
enum : std::uint8_t { display, prompt, line, current_line, count };
}
