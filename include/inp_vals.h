// The input context of the field editor: what it edits, how, and where it stands. A zeroed one is a plain
// free-text field.
//
//   inp_vals in{.picture = ">###,###.##", .text = amount};
//   in.field_flags = field_flag::numeric | field_flag::two_decimals;
//   in.prompt_desc = &task->prompts[7]->mask;
//   keyin(&in);                                   then in.action_code tells how the user left the field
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
  const char* exit_chars = nullptr;  // end the field
  const char* key_pairs = nullptr;   // key, what it counts as, key, ...
  std::uint16_t max_width = 0;       // pixels that a free text may take, 0: as many as it needs
  std::uint16_t rows = 0, render_pos = 0;
  std::int16_t mark = 0, row = 0;   // the caret as it was when the field was left; line within the prompt
  std::uint16_t action_code = 0;    // field_event that ended the edit
  std::uint16_t edit_state = 0;     // edit_bit
  std::uint16_t caret = 0;          // character of `text` that it stands before, from 1
  std::uint16_t first_visible = 0;  // character at the left edge of a free text, from 1
  std::int16_t context_prompt = 0, context_line = 0;  // what it belongs to, 0: to the current place
  std::uint32_t field_flags = 0, field_flags2 = 0;    // field_flag, field_flag2
  const prompt_descriptor* prompt_desc = nullptr;
  const colour_block* colours = nullptr;
  std::uint8_t fill_char = 0, paint_mode = 0;
  bool measuring = false;       // nothing is painted
  bool lit = false;             // in the letters of the current look
  bool device_lengths = false;  // lines and boxes are told in pixels, whatever the zoom
  std::uint16_t text_height = 0;
  device_context* dc = nullptr;
};

// The first words are those of the prompt's definition (prompt_flag), as far as they concern its text.
namespace field_flag {
constexpr std::uint32_t leave_when_full = 1, display_only = 2, upper_case = 8, word_capitals = 0x10,
                        date = 0x80, numeric = 0x400, no_changes = 0x800, help_on_entry = 0x1000,
                        select_on_entry = 0x2000, types_tab = 0x8000, frame_only = 0x20000,
                        list_button = 0x2000000, sentence_capitals = 0x8000000, highlight = 0x10000000,
                        no_caret = 0x20000000, column = 0x80000000;
constexpr std::uint32_t answer = 0x200;                      // Y, N, Q or A
constexpr std::uint32_t hidden_text = 4, stars = 0x4000000;  // with both its length shows
constexpr std::uint32_t one_decimal = 0x100000, two_decimals = 0x200000, three_decimals = 0x400000,
                        four_decimals = 0x800000, five_decimals = 0x1000000;
}
namespace field_flag2 {
constexpr std::uint32_t time = 1, report_moves = 8, no_highlight = 0x10, two_state = 0x80000,
                        six_decimals = 0x100000;
constexpr std::uint32_t check_box = 0x20000000;  // shows a tick in place of its letter
constexpr std::uint32_t accounts = 4;            // '+' and '.' step to the next part
constexpr std::uint32_t lines = 0x10000000;  // with `column`: Enter splits a line, Backspace and Delete join
}

// What the editor remembers of the current field from one call to the next.
namespace edit_bit {
constexpr std::uint16_t replace = 4;  // the next character replaces the text
constexpr std::uint16_t right_aligned = 8, help_escaped = 0x10, after_end = 0x20, free_text = 0x40,
                        clicked = 0x200, click_word = 0x400, click_line = 0x800, click_column = 0x1000,
                        at_pointer = 0x2000;
}

// How a field was left, and events of the screen interpreter. Codes of mouse events among them.
namespace field_event {
enum : std::uint16_t {
  none,
  enter,
  down,
  up,
  next,  // Tab, or Right behind the end
  previous,
  esc,
  top,
  page_up,
  page_down,
  bottom,
  delete_line,
  insert_line,
  exit_char,    // in exit_key
  special_key,  // in exit_key
  help,
  join_lines,
  alt_up,
  alt_down,
  alt_right,
  alt_left,
  copy_line,
  copy_text,
  next_page,
  previous_page,
  press = 27,
  release,
  changed,
  caret_moved,
  pointer_523,
  pointer_524,
  double_click,  // also F1 pressed twice
  pointer_509,
  pointer_525,
  pointer_526,
  pointer_527,
  pointer_528,
  refresh,
  move = 51,  // a key that moves, for tasks that leave on those
  open_list,
  pointer_move = 54,
  wheel_up = 56,
  wheel_down,
  find,
  asked_59,
};
}
