// Texts that must be exactly so wide or high: the letters get narrower or wider as far as whole pixels allow,
// and what is left goes between them.
#include "renderer.h"

font* fitted_face(const line_state& l, const font* usual) {
  font_request wanted = request_of(usual);
  const int highest = l.on_paper ? 8000 : largest_letters;  // larger ones take seconds to draw
  const int height = std::clamp(static_cast<int>(wanted.height * l.fit.height), 2, highest);
  const bool natural = !wanted.fixed_pitch && wanted.width == wanted.height * 40 / 100;
  wanted.width = natural ? 0 : wanted.width * height / wanted.height;
  wanted.height = height;
  wanted.percent_wide = l.fit.width;
  return find_font(wanted);
}

// Where the task's letters are made wider or narrower than they are drawn, their height follows.
void calibrate_aspect(line_state& l) {
  const auto shape = [&] {
    choose_letters(l);
    return 1000 * width_of(l.dc, "abcdefghijklmnopqrstuvwxyz") / l.height;
  };
  std::int16_t& percent = l.task->height_pct;
  percent = 100;
  int natural;
  {
    const flag_scope as_drawn(l.task, flag::natural_width);
    natural = std::max(shape(), 1);
  }
  for (int round = 0; round < 6; ++round)
    percent = static_cast<std::int16_t>(std::clamp(percent + (shape() * 100 / natural - 100) / 3, 10, 400));
}

static const char* end_of_fit(const line_state& l, const char* from) {
  for (const char* at = from; !l.plain && (at = find_pair(at, l.end, "{{")); at += 2)
    if (at + 2 < l.end && (at[2] == 'z' || at[2] == 'Z')) return at;
  return l.end;
}

static text_extent measured(line_state& l, const char* from, const char* to) {
  choose_letters(l);
  return extent_between(l, from, to);
}

// What is left of the width goes between the letters, and the rest of that to the blanks.
static void spread(line_state& l, int width, const text_extent& now) {
  const int left = width - now.width, letters = std::max(now.characters, 1);
  l.fit.extra = left < 0 ? -1 : left / letters;
  const int for_blanks = left - l.fit.extra * letters;
  if (now.blanks && for_blanks > 0) {
    l.fit.blank_extra = for_blanks;
    l.fit.blanks = now.blanks;
  }
  if (left < 0) l.limit = width;
}

// 'M' makes the width exact, 'F' width and height, 'S' only ever makes smaller. A width or height of 0 is
// free.
void fit_text(line_state& l, char how, int width, int height, const char* from) {
  const char* to = end_of_fit(l, from);
  l.fit = {};
  text_extent now = measured(l, from, to);
  if (!now.width) return;

  if (height && (how == 'F' || now.depth > height)) {
    l.fit.height = double(height) / now.depth;
    now = measured(l, from, to);
  }
  if (width && now.width && (how != 'S' || now.width > width)) {
    l.fit.width = std::clamp(100 * width / now.width, 1, 2000);
    now = measured(l, from, to);
    for (int tries = 0; now.width > width && l.fit.width > 1 && tries < 8;
         ++tries) {  // widths are whole pixels
      l.fit.width = std::max(std::min(l.fit.width * width / now.width, l.fit.width - 1), 1);
      now = measured(l, from, to);
    }
    if (!l.plain) spread(l, width, now);  // bars with gaps between them wouldn't be read
  }
  choose_letters(l);
}
