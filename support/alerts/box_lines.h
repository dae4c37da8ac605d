// The text of a box, laid out. Each line is markup (keyin/markup.md) and begins plain; a line "[line]" is a
// rule across the box.
#pragma once
#include "keyin/markup.h"
#include "popup_record.h"

class box_lines {
 public:
  box_lines(const std::string& text, int percent);  // lines end with '\n'
  int width = 0, depth = 0;

  void paint(device_context*, int x, int y, int room) const;
  std::vector<popup_link> links(int x, int y) const;

 private:
  struct line {
    std::string text;
    int y, depth;
  };
  marked_extent draw(device_context*, const std::string& text, box) const;
  int scaled(int length) const { return length * percent / 100; }

  int percent;
  std::vector<line> lines;
  std::vector<popup_link> own_links;
};

// The colour that a command names ("c=red"), in a shade that reads well on white; else `plain`.
colour ink_named(const std::string& name, colour plain);
