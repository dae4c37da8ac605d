// One prompt of a running screen, as its definition and the window's size make it. The entries lie in
// PWS::prompts and live as long as the task.
#pragma once
#include "inp_vals.h"
#include "mem_block.h"

struct picture_entry;

struct prompt_entry {
  std::uint32_t flags, flags2;  // prompt_flag, prompt_flag2
  std::int16_t top_line;        // first line shown of a list column
  std::int16_t wrap_width;
  std::int16_t lines_shown, line_limit;  // limit -1: none
  std::int16_t group_head;               // first column of its list, 0 none
  std::int16_t next_prompt;
  std::int16_t picture_x, picture_y, picture_width, picture_depth;
  picture_entry* pictures[3];
  std::uint8_t hidden;  // 0 undecided, 1 hidden, 255 shown
  std::uint8_t page;    // 0 every page, 255 several
  std::uint8_t style_character, level, notice;
  prompt_descriptor patch, mask;  // the label's box, the data's box
};

// Many of the first word also go to the field editor, which has further ones: field_flag in inp_vals.h.
namespace prompt_flag {
constexpr std::uint32_t display_only = 2, horizontal = 0x20, required = 0x40, date = 0x80, hot_spot = 0x4000,
                        only_by_jump = 0x10000, hidden = 0x20000, look_3d = 0x40000000, special = 0x80000000;
constexpr std::uint32_t list_button = 0x2000000;  // a list opens under the field
constexpr std::uint32_t opens_list = 0x80000;     // with it: by itself, when the field is entered
constexpr std::uint32_t highlight = 0x10000000;
constexpr std::uint32_t list_column = 0x40000;   // has lines: a column of a list, or a text of several lines
constexpr std::uint32_t backdrop = 0x100;        // painted with the whole screen only
constexpr std::uint32_t wallpaper = 0x80000016;  // all of them: stands on a picture of the station
}
namespace prompt_flag2 {
constexpr std::uint32_t scroll_bar = 2, needs_supervisor = 0x10, page_layout = 0x40, report = 0x8000,
                        guarded_amount = 0x80000, lines_scaled = 0x200000, one_colour = 0x10000000;
// A date that is typed without its year has that of the date that stood there, unless its field has one of
// these.
constexpr std::uint32_t nearest_year = 0x2000000;  // the nearest: in January "1228" is last December's
constexpr std::uint32_t lies_ahead = 0x1000000;    // it is to come: in December "0315" is next March's
constexpr std::uint32_t may_lie_behind = 0x4000000;  // or was, half a year ago at most
constexpr std::uint32_t looks_back = 0x800000;       // no further ahead than half a year: a report's day
constexpr std::uint32_t takes_scans = 0x8000000;     // its functions see a number that is too long for it
constexpr std::uint32_t no_box = 0x40000000;  // its text stands on the screen's ground
}

inline bool is_scroll_bar(const prompt_entry& p) {
  return p.flags & prompt_flag::special && p.flags2 & prompt_flag2::scroll_bar;
}
