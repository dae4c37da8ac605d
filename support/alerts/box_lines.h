// The text of a box, laid out. Each line is markup (keyin/markup.md) and begins plain; a line "[line]" is a
// rule across the box.
#pragma once
#include "keyin/markup.h"
#include "popup_record.h"

class box_lines {
 public:
  // Lines end with '\n'. One that takes more than `widest` pixels goes on in the next; 0: however long.
  box_lines(const std::string& text, int percent, int widest = 0);
  int width = 0, depth = 0;

  void fit_into(int most);  // the last lines give way to one that says so
  void paint(device_context*, int x, int y, int room) const;
  std::vector<popup_link> links(int x, int y) const;

 private:
  struct line {
    std::string text;
    int y, depth;
  };
  marked_extent draw(device_context*, const std::string& text, box) const;
  std::string take_line(device_context*, std::string& rest, int widest) const;
  void add(device_context*, std::string text);
  int scaled(int length) const { return length * percent / 100; }

  int percent;
  std::vector<line> lines;
  std::vector<popup_link> own_links;
};
