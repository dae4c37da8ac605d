// The input context of the field editor: what it edits, how, and where it stands. A zeroed one is a plain
// free-text field. Screens fill in the task's own (PWS::input); a module needs one only for a field of its
// own:
//
//   char amount[2050] = "1250";
//   inp_vals in{.picture = ">###,###.##", .text = amount};
//   in.field_flags = field_flag::numeric | field_flag::two_decimals;
//   in.prompt_desc = &task->entry(7)->mask;
//   keyin(&in);                                   // then in.action_code tells how the user left the field
//
// A picture says what can be typed where. The text holds only what was typed: no strokes, commas or point.
//
//   ##/##/##         '#' a digit; what has no meaning of its own stands between the characters of the text
//   @@-***           '@' a letter, '*' any character
//   >###,###.##      filled from the right, its decimals implied: "123456" is 1,234.56
//   Name: ~          free text to the end of the field; so is an empty picture
//   \#  |x           the next character as it stands; a place for the fill character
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
  std::int16_t exit_key = 0;  // the key that ended the edit, with field_event::exit_char and special_key
  const char* picture = nullptr;
  char* text = nullptr;                 // edited in place: it needs 2,050 bytes, however short the picture is
  const char* allowed_chars = nullptr;  // the only ones taken; null or empty: all
  const char* exit_chars = nullptr;     // end the field
  const char* key_pairs = nullptr;      // character, what it counts as, character, ...
  std::uint16_t max_width = 0;          // pixels in which a free text shows and scrolls, 0: its whole box
  std::uint16_t rows = 0;               // lines that share the box
  std::uint16_t render_pos = 0;         // comes back: the width of what was shown
  std::int16_t mark = 0, row = 0;   // the caret as it was when the field was left; which of the lines, from 1
  std::uint16_t action_code = 0;    // field_event that ended the edit
  std::uint16_t edit_state = 0;     // edit_bit
  std::uint16_t caret = 0;          // character of `text` that it stands before, from 1; 0xFFFF: the end
  std::uint16_t first_visible = 0;  // character at the left edge of a free text, from 1
  std::int16_t context_prompt = 0, context_line = 0;  // what it belongs to, 0: to the current place
  std::uint32_t field_flags = 0, field_flags2 = 0;    // field_flag, field_flag2
  const prompt_descriptor* prompt_desc = nullptr;     // its box. Without one nothing happens
  const colour_block* colours = nullptr;              // null: global_record::text_colour
  std::uint8_t fill_char = 0, paint_mode = 0;
  bool show_template = false;   // empty places show as '0' for a digit and 'X' for any character
  bool measuring = false;       // nothing is painted
  bool lit = false;             // in the letters of the current look
  bool device_lengths = false;  // lines and boxes are told in pixels, whatever the zoom
  std::uint16_t text_height = 0;
  device_context* dc = nullptr;  // null: the task's
};

// The two words are those of the prompt's definition (prompt_flag), as far as they concern its text.
namespace field_flag {
constexpr std::uint32_t display_only = 2;          // it is painted, and keyin returns
constexpr std::uint32_t frame_only = 0x20000;      // only its box is
constexpr std::uint32_t no_changes = 0x800;        // the user moves in it, copies and leaves
constexpr std::uint32_t leave_when_full = 1;       // as by Enter, when its last place is typed
constexpr std::uint32_t select_on_entry = 0x2000;  // the first character typed replaces its text
constexpr std::uint32_t types_tab = 0x8000;        // as four blanks
constexpr std::uint32_t list_button = 0x2000000;   // Ctrl+Down opens its list
constexpr std::uint32_t help_on_entry = 0x1000, highlight = 0x10000000, no_caret = 0x20000000;
constexpr std::uint32_t upper_case = 8, word_capitals = 0x10, sentence_capitals = 0x8000000;
constexpr std::uint32_t hidden_text = 4, stars = 0x4000000;  // with both its length shows
constexpr std::uint32_t answer = 0x200;                      // Y, N, Q or A
constexpr std::uint32_t date = 0x80;          // MMDDYY or MMDDYYYY; what the user leaves out stays as it was
constexpr std::uint32_t column = 0x80000000;  // see field_flag2::lines
// A number has all its decimals and no point: 12.50 is "1250". They should be as many as its picture shows.
constexpr std::uint32_t numeric = 0x400, one_decimal = 0x100000, two_decimals = 0x200000,
                        three_decimals = 0x400000, four_decimals = 0x800000, five_decimals = 0x1000000;
}
namespace field_flag2 {
constexpr std::uint32_t six_decimals = 0x100000, no_highlight = 0x10, two_state = 0x80000;
constexpr std::uint32_t time = 1;                // "P930" is 9:30 in the afternoon, typed as 9:30p
constexpr std::uint32_t accounts = 4;            // '+' and '.' step to the next part
constexpr std::uint32_t report_moves = 8;        // PWS::report_moves is on while it is edited
constexpr std::uint32_t check_box = 0x20000000;  // shows a tick in place of its letter
constexpr std::uint32_t lines = 0x10000000;  // with `column`: Enter splits a line, Backspace and Delete join
}

// What the editor remembers of the current field from one call to the next, in PWS::edit_state.
namespace edit_bit {
constexpr std::uint16_t replace = 4;  // the next character replaces the text
constexpr std::uint16_t right_aligned = 8, help_escaped = 0x10, after_end = 0x20, free_text = 0x40;
constexpr std::uint16_t clicked = 0x200, at_pointer = 0x2000;  // the caret goes to the mouse,
constexpr std::uint16_t click_word = 0x400, click_line = 0x800, click_column = 0x1000;  // and selects this
}

// How a field was left: the events of the screen interpreter, which functions find in PWS::reqevent.
namespace field_event {
enum : std::uint16_t {
  none,
  enter,
  down,
  up,
  next,      // Tab, or Right behind the end
  previous,  // Shift+Tab, or Left at the beginning
  esc,
  top,  // Ctrl+Home
  page_up,
  page_down,
  bottom,       // Ctrl+End
  delete_line,  // Ctrl+Delete, Ctrl+Z
  insert_line,  // Ctrl+B
  exit_char,    // in exit_key
  special_key,  // a function key, in exit_key
  help,
  join_lines,  // Ctrl+O
  alt_up,
  alt_down,
  alt_right,
  alt_left,
  copy_line,      // Ctrl+G
  copy_text,      // Ctrl+R
  next_page,      // Ctrl+Tab, Ctrl+Page Down
  previous_page,  // Ctrl+Page Up
  press = 27,     // of the left button
  release,
  changed,  // also the right button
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
  move = 51,  // a key that moves, with PWS::leaves_on_moves
  open_list,  // Ctrl+Down
  pointer_move = 54,
  wheel_up = 56,
  wheel_down,
  find,      // Ctrl+F
  asked_59,  // somebody has put it into reqevent, to end the wait for a key
};
}
