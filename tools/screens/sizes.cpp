/*
 * Works out how many pixels a prompt's caption, data or picture takes, and fills the boxes of
 * buttons, scroll bars and data. The measuring functions only read the prompt, while put_button,
 * put_bar and put_data write into it at a place that the caller has settled. Both sides use the
 * same frames and gaps, so a change to one side must be made to the other. A picture's width and
 * depth must be set beforehand, since a width of 0 counts as no picture.
 */
#include "sizes.h"
#include "alerts/alerts.h"
#include "inp_vals.h"
#include "screen/mouse.h"

namespace screen_sizes {

const font_metrics& letters(int size, int style) {
  // Only the bold bit chooses the font, so text_right and text_centred may stay in the style.
  return metrics_of(find_font({.face = "ARIAL", .height = size, .weight = style & text_bold ? 700 : 400}));
}

int width_of(const std::string& text, const font_metrics& in) {
  int width = 0;
  // Unsigned, because a letter above 127 could otherwise be a negative index into advance.
  for (const unsigned char c : as_plain_text(text.c_str())) width += in.advance[c];
  return width;
}

int own_width(const screen_prompt& p) { return width_of(p.caption, letters(p.size, p.style)); }
static int image_room(const screen_prompt& p) { return p.image_width ? p.image_width + image_gap : 0; }
int button_width(const screen_prompt& p) { return own_width(p) + image_room(p) + 24; }
// Only letters above the usual size deepen a line: size 24 gives 24 + 8 = 32, size 14 stays at 24.
int depth_of_line(const screen_prompt& p) { return field_depth + std::max(p.size - usual_letters, 0); }

// Room for what may be typed into the field.
int data_width(const screen_prompt& p) {
  if (p.picture.empty()) return 0;
  if (p.kind == prompt_kind::check_box) return check_size;
  const font_metrics& in = letters(p.size, p.style);
  // A short code is made of capitals.
  int width = p.characters * (p.characters <= 4 ? in.advance['M'] : in.advance['n']);
  // Runs only when no number of characters is given. A leading > takes no room: ">###:##" is as
  // wide as five zeros and a colon.
  for (std::size_t n = p.picture[0] == '>'; n < p.picture.size() && !p.characters; ++n) {
    const unsigned char c = p.picture[n];
    width += in.advance[c == '#' ? '0' : c == '@' || c == '*' ? 'W' : c];
  }
  // A field that has opens_list as well gets no room for the button. put_data makes the same test.
  const bool has_button = p.flags & prompt_flag::list_button && !(p.flags & prompt_flag::opens_list);
  return width + 2 * padding + frame + (has_button ? list_button_frame : frame) + 2;
}

// In a grid: from where the column's fields begin, or for all else from where its captions do.
bool stands_with_fields(const screen_prompt& p) {
  return p.kind == prompt_kind::field || p.kind == prompt_kind::check_box;
}

int needed_width(const screen_prompt& p) {
  switch (p.kind) {
    case prompt_kind::field: return data_width(p);
    case prompt_kind::check_box: return check_size + width_of(p.caption) + 3 * padding;
    case prompt_kind::picture: return p.image_width;
    case prompt_kind::bar: return p.lines > 1 ? bar_width : 8 * bar_width;
    case prompt_kind::button: return button_width(p);
    default: return own_width(p) + 2 * padding;
  }
}

int needed_depth(const screen_prompt& p) {
  if (p.kind == prompt_kind::picture) return p.image_depth;
  // Three lines of usual letters take 2 * 26 + 24 = 76.
  if (p.kind != prompt_kind::button) return (p.lines - 1) * row_depth + depth_of_line(p);
  // With usual letters 28; a picture 32 deep makes it 44.
  return std::max(depth_of_line(p) + button_depth - field_depth, p.image_depth + 2 * image_gap);
}

int rows_of(const screen_prompt& p) {
  // Rounded up to whole rows: a picture 60 deep takes (60 + 25) / 26 = 3.
  return p.kind == prompt_kind::picture ? std::max((p.image_depth + row_depth - 1) / row_depth, 1) : p.lines;
}

void put_button(screen_prompt& p, int x, int y, int width) {
  p.box = {x, y, width, needed_depth(p), frame, frame, frame, frame, raised};
  p.box.text_style = p.style | (p.image_width ? 0 : text_centred);
  // Gap, picture, gap: after a picture 16 wide the caption begins at 28.
  if (p.image_width) p.box.text_x = image_room(p) + image_gap;
}

// The label's box is the bar, with an arrow in the frame at each end. The data's box is the thumb.
void put_bar(screen_prompt& p, int x, int y, int length, std::uint64_t direction) {
  constexpr int half = bar_width / 2 + 1, thumb = bar_width + 4;
  p.flags |= prompt_flag::special | direction | std::uint64_t{prompt_flag2::scroll_bar} << 32;
  p.caption.assign(1, ' ');
  // From here on needed_width and needed_depth answer as for a level bar, so an upright one must
  // be measured before.
  p.lines = 1;
  if (direction == bar_flag::level) {
    p.box = {x, y, length, bar_width, frame, frame, bar_width, bar_width};
    p.data = {x + bar_width, y, thumb, bar_width, half, half, half, half, thumb_look};
  } else {
    p.box = {x, y, bar_width, length, bar_width, bar_width, frame, frame, edge(plain, side::left)};
    p.data = {x, y + bar_width, bar_width, thumb, half, half, half, half, thumb_look};
  }
}

void put_data(screen_prompt& p, int x, int y, int width, int depth, std::uint64_t look) {
  const bool has_button = p.flags & prompt_flag::list_button && !(p.flags & prompt_flag::opens_list);
  const int ring = look ? 0 : frame;  // columns of a list have lines instead
  p.data = {
      x,   y, width, depth, ring, look ? 1 : ring, look ? 1 : ring, has_button ? list_button_frame : ring,
      look};
  p.data.text_x = padding;
  p.data.text_style = p.style;
}

// A hidden field has its place: a function may show it.
bool has_place(const screen_prompt& p) { return !p.caption.empty() || !p.picture.empty() || p.image_width; }

}
