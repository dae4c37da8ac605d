// The input context of the field editor: what it edits, how, and where it stands. A zeroed one is a plain
// free-text field.
#pragma once
#include "colours.h"

struct device_context;

// The box of a label or of a data field, in pixels of the task's window.
struct prompt_descriptor {
  std::int16_t x, y, width, depth;
  std::int16_t frame_top, frame_bottom;  // scaled with the vertical zoom
  std::int16_t frame_left, frame_right;
  std::int16_t text_x, text_y;
  std::int32_t scroll;  // of a scroll bar: the label's box holds the range, the data's the position
  std::uint8_t font_size, font;
  std::uint64_t normal_look, current_look;
  std::int32_t further[2];
};

// The place of one line of a prompt, without its frame, as get_display_xywd works it out.
struct line_box {
  std::int16_t x, y, width, depth;
  std::int16_t gap;  // between lines
  std::int16_t frame_left, frame_right;
  std::int16_t centre_x, centre_y;
  std::uint8_t font_size, font;
};

struct inp_vals {
  std::int16_t exit_key = 0;  // key that ended the edit
  const char* picture = nullptr;
  char* text = nullptr;  // 2,050 bytes
  const char* allowed_chars = nullptr;
  const char* exit_chars = nullptr;
  const char* key_pairs = nullptr;
  std::uint8_t* attributes = nullptr;
  char* display_text = nullptr;
  char* shape = nullptr;
  char* literals = nullptr;
  std::uint16_t max_width = 0, rows = 0, render_pos = 0;
  std::int16_t mark = 0, row = 0;
  std::uint16_t action_code = 0;  // event that ended the edit
  std::uint16_t literals_before_caret = 0, right_fill = 0, decimals = 0, range_first = 0, range_last = 0;
  std::uint16_t edit_state = 0, caret = 0, char_width = 0, font = 0;
  std::int16_t leading = 0;
  std::uint16_t first_visible = 0;
  std::int16_t context_prompt = 0, context_line = 0;
  std::uint16_t display_caret = 0, capacity = 0, markup_count = 0;
  std::int32_t width_limit = 0;
  std::uint32_t field_flags = 0, field_flags2 = 0;
  const prompt_descriptor* prompt_desc = nullptr;
  const colour_block* colours = nullptr;
  std::uint8_t fill_char = 0, show_template = 0, hover_painted = 0, paint_mode = 0;
  bool measuring = false;       // nothing is painted
  bool lit = false;             // in the letters of the current look
  bool device_lengths = false;  // lines and boxes are told in pixels, whatever the zoom
  std::uint16_t text_height = 0;
  device_context* dc = nullptr;
};
