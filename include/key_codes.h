// What a key or a pointer event is called on its way from the main window to a field. Codes 1 to 255 are
// characters (Windows-1252).
#pragma once

namespace key {
enum : std::uint16_t {
  none = 0,
  backspace = 8,
  tab = 9,
  enter = 13,
  esc = 27,

  left = 300,
  right,
  up,
  down,
  home,
  end,
  page_up,
  page_down,
  insert,
  del,
  centre,

  f1 = 311,
  f2,
  f3,
  f4,
  f5,
  f6,
  f7,
  f8,
  f9,
  f10,
  f11,
  f12,
  f13,
  f14,
  f15,
  f16,
  shift_f1 = 327,  // to 342
  ctrl_f1 = 343,   // to 358
  alt_f1 = 359,    // to 374
  // 375 to 438 no keyboard gives: event lists use them to name events.

  // Left, Right, Up, Down, Tab, Home, End, Page Up, Page Down, Insert, Delete, Backspace, in this order.
  shift_left = 439,
  shift_right,
  shift_up,
  shift_down,
  shift_tab,
  shift_home,
  shift_end,
  shift_page_up,
  shift_page_down,
  shift_insert,
  shift_del,
  shift_backspace,
  ctrl_left = 451,
  ctrl_right,
  ctrl_up,
  ctrl_down,
  ctrl_tab,
  ctrl_home,
  ctrl_end,
  ctrl_page_up,
  ctrl_page_down,
  ctrl_insert,
  ctrl_del,
  ctrl_backspace,
  alt_left = 463,
  alt_right,
  alt_up,
  alt_down,
  alt_tab,
  alt_home,
  alt_end,
  alt_page_up,
  alt_page_down,
  alt_insert,
  alt_del,
  alt_backspace,

  null_shift = 475,
  null_ctrl = 476,   // Ctrl+Break
  null_plain = 477,  // no key: something else has ended the wait
  redisplay = 480,   // the field is painted again
  refresh = 481,     // the screen has to be: it has another size, or a screen opened from it has ended

  mouse_down = 501,
  mouse_go =
      502,  // to what the mouse was over last. No device gives it, nor the others up to 531 without name
  mouse_right = 503,
  mouse_up = 504,
  mouse_double = 507,
  mouse_move = 510,
  wheel_up = 530,
  wheel_down = 531,

  go_to_prompt =
      1024,           // + number, for put_auto_spec_key; from one column of a list to another the line stays
  go_to_line = 2048,  // + number, likewise
};
}

// What was held down with a key: PWS::last_key_shift. `special_key` marks the codes from F1 to 438.
namespace shift_state {
constexpr std::uint16_t ctrl = 1, shift = 2, alt = 4, special_key = 0x20;
}

// Keys that stop a long work or steer it, in PWS::pressed_keys. Modules ask ctrlc and F2F3F4.
namespace pressed_key {
constexpr std::uint8_t f2 = 1, f3 = 2, f4 = 4, f9 = 8, esc = 0x10, ctrl_break = 0x20;
}
