// A list of rows from which the user picks. A module sets up its columns; dataset/pick_source.h or
// picklist_show (dataset/dataset.h) bring the rows and wait for the choice.
#pragma once

struct pick_row {
  std::uint64_t value = 0;
  std::uint64_t more_values[3] = {};
  std::vector<std::string> cells;
  bool marked = false;
};

struct pick_list {
  std::uint32_t flags = 0;
  std::uint32_t options[2] = {};
  std::uint16_t column_count = 0;
  std::atomic<std::uint16_t> state{0};  // shared with the list's window
  std::uint16_t height = 0;             // rows shown at once
  const char* titles[12] = {};
  const char* texts[12] = {};     // the row about to be added
  std::uint16_t widths[12] = {};  // pixels at 100 percent
  std::uint32_t formats[12] = {};
  std::uint64_t row_value = 0;  // in: the row's value; out: the chosen row's, 0 none
  std::uint64_t more_values[3] = {};
  char heading[302] = {};  // empty: what the window was called at first
  std::vector<pick_row> rows;
};

namespace pick_flag {
constexpr std::uint32_t complete = 0x100, served_outside = 0x200, filling = 0x20000,
                        opens_on_moves = 0x4000000, still_valid = 0x8000000, shown_again = 0x10000000,
                        several_marked = 0x40000000;
constexpr std::uint32_t rows_may_be_marked = 0x80000000;  // in options[1]
}
namespace pick_state {
constexpr std::uint16_t stopped = 2, no_more_rows = 4, closed = 8, mark_changed = 0x10;
}
// A cell shows as it is given: `number`, `date` and `money` only tell how its column is sorted. Points and
// strokes come from format_picture (picformat/picformat.h): "###,###^##", "' /  /   '".
namespace pick_format {
constexpr std::uint32_t visible = 2, left = 0x10, centred = 0x20, right = 0x40, on_point = 0x80,
                        number = 0x800, date = 0x1000, money = 0x4000, drop_zeros = 0x10000, hidden = 0x40000,
                        mark = 0x40000000;
}
