#include "box_lines.h"

#include <utility>
#include "alerts.h"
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

struct box_lines::pen_state {
  int x = 0;
  char align = 0;  // of the next text at `place`: 'x' its start, 'r' its end, 'd' its point
  int place = 0;
  colour ink = plain_ink;
  bool bold = false, underlined = false;
};

box_lines::box_lines(const std::string& text, int zoom) : percent(zoom) {
  device_context* dc = create_context(0, 0);
  for (std::size_t at = 0; at <= text.size();) {
    const std::size_t end = std::min(text.find('\n', at), text.size());
    const std::string line = text.substr(at, end - at);
    if (line == "[line]") {
      rules.push_back({0, depth + scaled(rule_depth) / 2, 0, 1});
      depth += scaled(rule_depth);
    } else {
      lay_out(line, dc);
      depth += scaled(line_depth);
    }
    at = end + 1;
  }
  destroy_context(dc);
}

void box_lines::obey(const std::string& command, pen_state& pen) {
  const std::size_t letters = command.find_first_not_of("abcdefghijklmnopqrstuvwxyz");
  const std::string word = command.substr(0, letters);
  const std::string value =
      letters == std::string::npos ? "" : command.substr(letters + (command[letters] == '='));
  const int length = scaled(std::atoi(value.c_str()) * places_percent / 100);
  if (word == "c") {
    pen.ink = ink_named(value, plain_ink);
  } else if (word == "a") {
    pen.bold = value.find('0') != std::string::npos && value[0] != '-';
    pen.underlined = value.find('1') != std::string::npos && value[0] != '-';
  } else if (word == "z") {
    pen = {.x = pen.x};
  } else if (word == "hl") {
    rules.push_back({pen.align ? pen.place : pen.x, depth + scaled(line_depth) - 1, length, 1});
    width = std::max(width, rules.back().x + length);
  } else if (!value.empty() && (word.empty() || word == "x" || word == "r" || word == "d")) {
    pen.align = word.empty() ? 'x' : word[0];
    pen.place = length;
  }
}

// A text that its place would put over the one before stands behind that.
void box_lines::add(const std::string& marked, bool emphasised, pen_state& pen, device_context* dc) {
  const std::size_t target = emphasised ? marked.find(";dd=") : std::string::npos;
  piece p{as_plain_text(marked.substr(0, target).c_str())};
  if (p.text.empty()) return;
  if (target != std::string::npos) p.link = marked.substr(target + std::strlen(";dd="));
  p.ink = !p.link.empty() ? link_ink : emphasised && pen.ink == plain_ink ? strong_ink : pen.ink;
  p.letters = style_of(dc).face = find_font({.height = scaled(letter_depth),
                                             .weight = emphasised || pen.bold ? 700 : 400,
                                             .underline = pen.underlined || !p.link.empty()});
  const int own = width_of(dc, p.text.c_str());
  if (const char align = std::exchange(pen.align, 0)) {
    const int in_front = align == 'x'   ? 0
                         : align == 'r' ? own
                                        : width_of(dc, p.text.substr(0, p.text.rfind('.')).c_str());
    pen.x = std::max(pen.place - in_front, pen.x ? pen.x + scaled(6) : 0);
  }
  p.place = {pen.x, depth + scaled(line_depth - letter_depth) / 2, own, scaled(letter_depth)};
  pen.x += own;
  width = std::max(width, pen.x);
  pieces.push_back(std::move(p));
}

void box_lines::lay_out(const std::string& line, device_context* dc) {
  pen_state pen;
  std::string run;
  bool emphasised = false;
  const auto end_run = [&] { add(std::exchange(run, ""), emphasised, pen, dc); };
  for (std::size_t at = 0; at < line.size(); ++at) {
    const std::size_t end = line.compare(at, 2, "{{") ? std::string::npos : line.find("}}", at);
    if (end != std::string::npos) {
      end_run();
      std::string command;
      int open = 0;  // commas in brackets are a colour's
      for (const char c : line.substr(at + 2, end - at - 2) + ',') {
        open += (c == '(') - (c == ')');
        if (c == ',' && !open)
          obey(std::exchange(command, ""), pen);
        else
          command += static_cast<char>(std::tolower(c));
      }
      at = end + 1;
    } else if (line[at] == '{' || line[at] == '}') {
      end_run();
      emphasised = line[at] == '{';
    } else {
      run += line[at];
    }
  }
  end_run();
}

void box_lines::paint(device_context* dc, int x, int y, int room) const {
  for (const box& r : rules)
    fill_box(dc, {x + r.x, y + r.y, r.width ? r.width : room, r.depth}, find_brush(rule_ink));
  for (const piece& p : pieces) {
    style_of(dc).face = p.letters;
    style_of(dc).ink = p.ink;
    put_text(dc, x + p.place.x, y + p.place.y, p.text.c_str());
  }
}

std::vector<popup_link> box_lines::links(int x, int y) const {
  std::vector<popup_link> found;
  for (const piece& p : pieces)
    if (!p.link.empty())
      found.push_back({{x + p.place.x, y + p.place.y, p.place.width, p.place.depth}, p.link});
  return found;
}
