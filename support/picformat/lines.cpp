// Long texts cut into lines.
#include "keyin/keyin.h"
#include "picformat/picformat.h"

namespace {
// Where a line ends and how many characters go with it: the blank or the line end behind it is dropped.
struct line_end {
  // For "ab\r\ncd" the length is 2 and 4 are taken.
  std::size_t length, taken;
};

bool ends_line(char c) { return c == '\r' || c == '\n' || c == '\xFE' || c == '\xFF'; }

// The first character at or behind `p` that takes room.
const char* skip_markup(const char* p) {
  // Several marks may follow each other. One without its "}}" is counted as plain characters.
  while (p[0] == '{' && p[1] == '{') {
    const char* end = std::strstr(p + 2, "}}");
    if (!end) break;
    p = end + 2;
  }
  return p;
}

line_end find_line(const char* text, int width) {
  const auto at = [text](const char* p, int dropped) {
    const std::size_t length = p - text;
    return line_end{length, length + dropped};
  };
  const char* last_blank = nullptr;
  bool word = false;
  int used = 0;
  for (const char* p = text;; p++, used++) {
    p = skip_markup(p);
    if (!*p) return at(p, 0);
    if (ends_line(*p)) return at(p, p[0] == '\r' && p[1] == '\n' ? 2 : 1);
    // At least one character is used before the width counts, so even a width of 0 moves on
    // through the text. "abc def" at width 5 goes back to the blank: length 3, taken 4.
    if (used && used >= width) {
      if (*p == ' ') return at(p, 1);
      return last_blank ? at(last_blank, 1) : at(p, 0);
    }
    // Blanks before the first word are no place to break, or an indented line could be cut to
    // nothing but blanks.
    if (*p != ' ')
      word = true;
    else if (word)
      last_blank = p;
  }
}
}

// Takes the line off the front of `text`, so repeated calls go through it. `line` needs room for
// the markup too, which `width` doesn't count.
char* cut_line(char* text, char* line, int width) {
  const line_end end = find_line(text ? text : "", width);
  if (line && text) std::memcpy(line, text, end.length);
  if (line) line[end.length] = 0;
  if (text) std::memmove(text, text + end.taken, std::strlen(text + end.taken) + 1);
  return line;
}

char* first_line(char* text, int width, int) {
  if (text) text[find_line(text, width).length] = 0;
  return text;
}

char* cut_line_measured(char* text, char* line, int width, const char* face, int size) {
  return cut_line_fitting(text, line,
                          [=](const char* part) { return measure_text(1, part, face, 0, size, 0) <= width; });
}

char* cut_line_fitting(char* text, char* line, const std::function<bool(const char*)>& has_room) {
  if (!text) return cut_line(text, line, 1);
  const auto fits = [&](int characters) {
    const char* p = text;
    for (int n = 0; n < characters; n++) p = skip_markup(p) + 1;
    return has_room(std::string(text, p - text).c_str());
  };
  int most = 0;  // characters before the first line end
  for (const char* p = skip_markup(text); *p && !ends_line(*p); p = skip_markup(p + 1)) most++;
  int least = std::min(most, 1);
  if (most > 1 && fits(most)) least = most;
  // `least` is taken to fit and `most` not. With 10 characters of which 6 fit, the middles 5, 7
  // and 6 leave least = 6. This needs a has_room that stays false once a longer part fails.
  while (most - least > 1) {
    const int middle = least + (most - least) / 2;
    (fits(middle) ? least : most) = middle;
  }
  // The count found serves as the width, so cut_line still goes back to a blank between words.
  return cut_line(text, line, least);
}
