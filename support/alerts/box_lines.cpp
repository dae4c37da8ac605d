#include "box_lines.h"

#include "kelhue/kelhue.h"
#include "screen/screen.h"
#include "textops/textops.h"

constexpr colour plain_ink = rgb(28, 38, 50), strong_ink = rgb(16, 62, 122), link_ink = rgb(36, 99, 176),
                 rule_ink = rgb(200, 208, 218);
constexpr int letter_depth = 18, line_depth = 23, rule_depth = 9;
constexpr int places_percent = 140;  // places are told for the smaller letters of a screen

colour ink_named(const std::string& name, colour plain) {
  constexpr struct {
    const char* name;
    colour shade;
  } shades[] = {{"red", rgb(184, 36, 36)},
                {"ired", rgb(184, 36, 36)},
                {"green", rgb(22, 116, 62)},
                {"blue", strong_ink}};
  for (const auto& s : shades)
    if (!text_compare_nocase(name.c_str(), s.name)) return s.shade;
  return name.empty() ? plain : plain_colour(trans_color(name.c_str()));
}

constexpr std::string_view rule = "[line]";

marked_extent box_lines::draw(device_context* dc, const std::string& text, box where) const {
  style_of(dc).face = find_font({.height = scaled(letter_depth)});
  style_of(dc).ink = plain_ink;
  const marked_look look{scaled(places_percent), strong_ink, link_ink, true, true};
  return draw_marked(dc, text.c_str(), where, look);
}

box_lines::box_lines(const std::string& text, int zoom) : percent(zoom) {
  device_context* dc = create_context(0, 0);
  for (std::size_t at = 0, end; at <= text.size(); at = end + 1) {
    end = std::min(text.find('\n', at), text.size());
    line next{text.substr(at, end - at), depth, scaled(rule_depth)};
    if (next.text != rule) {
      const marked_extent taken = draw(dc, next.text, {});
      next.depth = std::max(scaled(line_depth), taken.height * line_depth / letter_depth);
      width = std::max(width, taken.width);
      for (const auto& link : taken.links)
        own_links.push_back({{link.x, depth, link.width, next.depth}, link.leads_to});
    }
    depth += next.depth;
    lines.push_back(std::move(next));
  }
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
  for (popup_link& link : found) link.place.x += x, link.place.y += y;
  return found;
}
