/*
 * Breaks a marked text into lines that fit a width, measures them and paints them. The constructor
 * cuts the text at '\n' and lets take_line bite off one line after another, which add measures and
 * stacks below the last. Breaking, measuring and painting go through the same draw, so that they
 * agree on the letters. Places are kept from the text's own corner; paint and links add that of
 * the box.
 */
#include "box_lines.h"

#include <utility>

#include "textops/textops.h"

constexpr colour plain_ink = rgb(28, 38, 50), strong_ink = rgb(16, 62, 122), link_ink = rgb(36, 99, 176),
                 rule_ink = rgb(200, 208, 218);
constexpr int letter_depth = 18, line_depth = 23, rule_depth = 9;
constexpr int places_percent = 140;  // places are told for the smaller letters of a screen

constexpr std::string_view rule = "[line]";

marked_extent box_lines::draw(device_context* dc, const std::string& text, box where) const {
  style_of(dc).face = find_font({.height = scaled(letter_depth)});
  style_of(dc).ink = plain_ink;
  const marked_look look{scaled(places_percent), strong_ink, link_ink, true, true};
  return draw_marked(dc, text.c_str(), where, look);
}

// Behind the commands, the hidden part, the text in braces or the single letter that begins at `at`.
static std::size_t end_of_part(const std::string& text, std::size_t at) {
  const bool hidden = text.compare(at, 2, "[[") == 0;
  if (!hidden && (text[at] != '{' || (at && text[at - 1] == '\\'))) return at + 1;
  const std::string_view closer = hidden ? "]]" : text.compare(at, 2, "{{") == 0 ? "}}" : "}";
  const std::size_t close = text.find(closer, at);
  return close == text.npos ? at + 1 : close + closer.size();
}

// A part of three characters such as "{a}" is left out: letter_by_letter would give it back
// unchanged, and take_line would look at it forever.
static bool is_emphasised(const std::string& part) {
  return part.size() > 3 && part[0] == '{' && part.find('{', 1) == part.npos &&
         part.find("[[") == part.npos && part.find(";dd=") == part.npos;
}

// "{a b}" looks like "{a} {b}", and that may be broken anywhere.
static std::string letter_by_letter(const std::string& emphasised) {
  std::string letters;
  for (const char c : emphasised.substr(1, emphasised.size() - 2))
    letters += c == ' ' ? " " : std::string{'{', c, '}'};
  return letters;
}

// Takes as many words as fit; of one that is too long by itself, as many letters. A link stays whole, and the
// rest goes on in the letters that the commands so far have chosen.
std::string box_lines::take_line(device_context* dc, std::string& rest, int widest) const {
  const auto fits = [&](std::size_t length) { return draw(dc, rest.substr(0, length), {}).width <= widest; };
  if (!widest || fits(rest.size())) return std::exchange(rest, "");
  struct gap {
    std::size_t at = 0;
    std::string letters;
  } last, blank;
  std::string letters;
  for (std::size_t at = 0; at < rest.size();) {
    const std::size_t next = end_of_part(rest, at);
    const std::string part = rest.substr(at, next - at);
    if (is_emphasised(part) && !fits(next)) {
      rest.replace(at, part.size(), letter_by_letter(part));
      continue;
    }
    // Noted before the test of the width, as a space that no longer fits is still a good place to
    // break. One at the very start isn't: nothing would be taken.
    if (rest[at] == ' ' && last.at) blank = {at, letters};
    // The first part is taken even if it's too wide; otherwise `rest` wouldn't shrink and the
    // constructor's loop wouldn't end.
    if (last.at && !fits(next)) break;
    if (!part.starts_with("{{"))
      last = {next, letters};
    else if (!draw(dc, part, {}).end && !text_find_nocase(part.c_str(), "hot"))
      letters += part;
    at = next;
  }
  // With room for four letters "aa bbb" has its blank at 2 and `last` at 4: "aa" is taken, and
  // "bbb" goes on without the space.
  const gap& cut = blank.at ? blank : last;
  const std::size_t goes_on = rest.find_first_not_of(' ', cut.at);
  if (!cut.at) return std::exchange(rest, "");
  return std::exchange(rest, goes_on == rest.npos ? "" : cut.letters + rest.substr(goes_on))
      .substr(0, cut.at);
}

void box_lines::add(device_context* dc, std::string text) {
  int deep = scaled(rule_depth);
  if (text != rule) {
    const marked_extent taken = draw(dc, text, {});
    // Higher letters get a deeper line in the same proportion: 36 high gives 36 * 23 / 18 = 46.
    deep = std::max(scaled(line_depth), taken.height * line_depth / letter_depth);
    width = std::max(width, taken.width);
    for (const auto& link : taken.links)
      own_links.push_back({{link.x, depth, link.width, deep}, link.leads_to});
  }
  lines.push_back({std::move(text), depth, deep});
  depth += deep;
}

box_lines::box_lines(const std::string& text, int zoom, int widest) : percent(zoom) {
  device_context* dc = create_context(0, 0);
  // `<=` and the do-while give an empty text, or an empty piece between two '\n', a line of its
  // own.
  for (std::size_t at = 0, end; at <= text.size(); at = end + 1) {
    end = std::min(text.find('\n', at), text.size());
    std::string rest = text.substr(at, end - at);
    do add(dc, take_line(dc, rest, widest));
    while (!rest.empty());
  }
  destroy_context(dc);
}

void box_lines::fit_into(int most) {
  if (depth <= most) return;
  // Ten lines of 23 and `most` 100: lines go until 69 is left, and the one that add appends makes
  // 92. The first line stays, even if it's deeper than `most`.
  while (lines.size() > 1 && depth + scaled(line_depth) > most) {
    depth = lines.back().y;
    lines.pop_back();
  }
  std::erase_if(own_links, [this](const popup_link& link) { return link.place.y >= depth; });
  device_context* dc = create_context(0, 0);
  add(dc, "and more");
  destroy_context(dc);
}

void box_lines::paint(device_context* dc, int x, int y, int room) const {
  for (const line& l : lines)
    if (l.text == rule)
      fill_box(dc, {x, y + l.y + l.depth / 2, room, 1}, find_brush(rule_ink));
    else
      draw(dc, l.text, {x, y + l.y, 0, l.depth});
}

std::vector<popup_link> box_lines::links(int x, int y) const {
  std::vector<popup_link> found = own_links;
  for (popup_link& link : found) {
    link.place.x += x;
    link.place.y += y;
  }
  return found;
}
