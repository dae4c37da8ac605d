// Where the fields of a block stand.
#pragma once
#include "screen_text.h"
#include "sizes.h"

namespace screen_sizes {

// Columns are as wide, and rows as deep, as what stands in them needs.
struct grid {
  // The captions of its first column take at least that much room.
  grid(const screen_block&, int x, int y, int first_captions);
  int data_left(int column) const {
    return left[column] + captions[column] + (captions[column] ? caption_gap : 0);
  }
  int start(const screen_prompt& p) const {
    return stands_with_fields(p) ? data_left(p.column) : left[p.column];
  }
  int room(const screen_prompt& p) const { return left[p.column + p.span] - gap - start(p); }
  // Beside a larger one it stands at half that one's height: so the letters of a row lie on one line.
  int start_below(const screen_prompt& p) const {
    return top[p.row] + (rows_of(p) > 1 ? 0 : (deepest[p.row] - needed_depth(p)) / 2);
  }
  void set_columns() {
    for (std::size_t c = 1; c + 1 < left.size(); ++c) left[c + 1] = data_left(c) + data[c] + gap;
  }
  void set_rows(const screen_block&, int y);
  void reach(int right, int almost);

  std::vector<int> captions, data, left;  // by column
  std::vector<int> top, deepest;          // by row; the deepest prompt that has no further rows
  bool even;
  int gap;  // between columns
};

int first_captions(const screen_block&);  // the room that those of its first column need
void put_into_grid(screen_prompt&, const grid&);

}
