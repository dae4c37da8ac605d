#include "grid.h"

#include "inp_vals.h"
#include "prompt_entry.h"
#include "screen/mouse.h"

namespace screen_sizes {

// Buttons alone stand as close to each other as those at the bottom.
static int gap_in(const screen_block& block) {
  const auto is_button = [](const screen_prompt& p) {
    return !has_place(p) || p.kind == prompt_kind::button;
  };
  return std::ranges::all_of(block.prompts, is_button) ? button_gap : column_gap;
}

int first_captions(const screen_block& block) {
  int widest = 0;
  for (const screen_prompt& p : block.prompts)
    if (has_place(p) && p.kind == prompt_kind::field && p.column == 1)
      widest = std::max(widest, width_of(p.caption));
  return widest;
}

grid::grid(const screen_block& block, int x, int y, int first_captions)
    : captions(block.columns + 2),
      data(block.columns + 2),
      left(block.columns + 2, x),
      even(block.even),
      gap(gap_in(block)) {
  for (const screen_prompt& p : block.prompts)
    if (has_place(p) && p.kind == prompt_kind::field)
      captions[p.column] = std::max(captions[p.column], width_of(p.caption));
  if (captions[1]) captions[1] = std::max(captions[1], first_captions);
  set_columns();
  for (const bool spans : {false, true})
    for (const screen_prompt& p : block.prompts)
      if (has_place(p) && (p.span > 1) == spans && room(p) < needed_width(p)) {
        data[p.column + p.span - 1] += needed_width(p) - room(p);
        set_columns();
      }
  set_rows(block, y);
}

void grid::set_rows(const screen_block& block, int y) {
  int rows = 0;
  for (const screen_prompt& p : block.prompts) rows = std::max(rows, p.row + rows_of(p));
  top.assign(rows + 1, y);
  deepest.assign(rows + 1, 0);
  for (int row = 1; row < rows; ++row) {
    int depth = row_depth, above = 0;
    for (const screen_prompt& p : block.prompts) {
      if (p.row != row || rows_of(p) > 1) continue;
      const bool heading = p.kind == prompt_kind::heading;
      const int below = heading || p.kind == prompt_kind::button ? 2 * frame : frame;
      depth = std::max(depth, needed_depth(p) + below);
      deepest[row] = std::max(deepest[row], needed_depth(p));
      if (heading && row > 1) above = above_heading;
    }
    top[row] += above;
    top[row + 1] = top[row] + depth;
  }
}

// One that almost reaches the margin shall end with the list below it: its widest column takes the rest.
void grid::reach(int right, int almost) {
  const int rest = right - (left.back() - gap);
  if (rest <= 0 || rest > almost) return;
  *std::ranges::max_element(data) += rest;
  set_columns();
}

static void put_field(screen_prompt& p, const grid& g) {
  const int left = g.left[p.column], y = g.start_below(p);
  // Words without a box begin where captions do.
  const bool has_box = !(p.flags & std::uint64_t{prompt_flag2::no_box} << 32);
  const int x = g.start(p) - (g.start(p) == left && !has_box ? frame : 0);
  if (!p.caption.empty()) {
    // The label reaches up to the field, so that both are lit as one.
    p.box = {left, y, p.picture.empty() ? width_of(p.caption) + 2 * padding : x - left, depth_of_line(p)};
    p.box.text_x = padding;
  }
  // Only short fields keep their own width: a column looks better with one edge.
  const bool fills = p.span > 1 || g.even || 2 * data_width(p) >= g.room(p);
  const int width = fills ? g.room(p) + frame : data_width(p);  // its outline ends with the column
  if (!p.picture.empty()) put_data(p, x, y, width, needed_depth(p), 0);
  if (p.lines > 1) p.data.look = box_look::no_outline;       // of single lines
  if (p.lines > 1 && p.flags & prompt_flag::display_only) {  // each beside the caption of its row
    p.data.y -= (row_depth - field_depth) / 2 + frame;
    p.data.depth = p.lines * row_depth + 2 * frame;
  }
}

void put_into_grid(screen_prompt& p, const grid& g) {
  const int x = g.start(p), y = g.start_below(p);
  switch (p.kind) {
    case prompt_kind::field: return put_field(p, g);
    case prompt_kind::button: return put_button(p, x, y, g.room(p));
    case prompt_kind::bar:
      if (p.lines > 1) return put_bar(p, x, y, needed_depth(p), bar_flag::upright);
      return put_bar(p, x, y + (field_depth - bar_width) / 2, g.room(p), bar_flag::level);
    case prompt_kind::picture:
      p.box = {x, y, p.image_width, p.image_depth};
      p.caption = " ";
      return;
    case prompt_kind::check_box:
      put_data(p, x, y + 1, check_size, check_size, 0);
      if (p.flags & std::uint64_t{prompt_flag2::no_box} << 32) {  // a radio button: its picture fills it
        p.data.text_x = 0;
        p.data.look = box_look::no_outline;
      }
      if (!p.caption.empty()) p.box = {x + check_size, y + 1, needed_width(p) - check_size, check_size};
      break;
    case prompt_kind::heading:
      p.caption.insert(0, heading_colour);
      p.box = {x, y, g.room(p), needed_depth(p), 0, 1, 0, 0, edge(plain, side::bottom)};
      p.box.text_style = p.style | text_bold;
      break;
    case prompt_kind::text:
      p.box = {x, y, g.room(p), needed_depth(p)};
      p.box.text_style = p.style;
      break;
  }
  p.box.text_x = padding;
}

}
