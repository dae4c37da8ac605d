// Texts that must be exactly so wide or high: the letters get narrower or wider as far as whole pixels allow,
// and what is left goes between them.
#include "renderer.h"

static int letter_width(int height, double stretch) {
  return std::max(static_cast<int>(0.4 * height * stretch), 1);
}

font* fitted_face(const line_state& l) {
  const chosen_font& usual = l.task->current_font;
  const int height = std::clamp(static_cast<int>(usual.height * l.fit.height), 2, 8000);
  return find_font({.face = usual.face,
                    .height = height,
                    .width = l.fit.width == 1 ? 0 : letter_width(height, l.fit.width),
                    .weight = usual.style & style_bit::bold ? 700 : 400,
                    .escapement = usual.escapement,
                    .italic = (usual.style & style_bit::italic) != 0,
                    .underline = (usual.style & style_bit::underline) != 0});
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

// Letters more than twice as wide as usual can't be read: from there on, only the gaps grow.
constexpr double widest_letters = 2;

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
  if (l.plain) {  // a barcode: its bars are whole dots and follow its height, and no gaps may come between
                  // them
    for (int tries = 0; width && now.width > width && tries < 20; ++tries) {
      l.fit.height *= 0.9;
      now = measured(l, from, to);
    }
  } else if (width && (how != 'S' || now.width > width)) {
    l.fit.width = std::min(double(width) / now.width, widest_letters);
    now = measured(l, from, to);
    for (int tries = 0; now.width > width && tries < 8; ++tries) {  // widths are whole pixels
      l.fit.width *= std::min(double(width) / now.width, 0.97);
      now = measured(l, from, to);
    }
    const int left = width - now.width, letters = std::max(now.characters, 1);
    l.fit.extra = left < 0 ? -1 : left / letters;
    const int for_blanks = left - l.fit.extra * letters;
    if (now.blanks && for_blanks > 0) l.fit.blank_extra = for_blanks, l.fit.blanks = now.blanks;
    if (left < 0) l.limit = width;
  }
  choose_letters(l);
}
