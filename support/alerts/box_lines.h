// The text of a box, laid out. Of the markup (keyin/markup.h) boxes know colours, bold and underlined
// letters, places in the line, rules and links; a line "[line]" is a rule across the box. Each line begins
// plain.
#pragma once
#include "popup_record.h"

class box_lines {
 public:
  box_lines(const std::string& text, int percent);  // lines end with '\n'
  int width = 0, depth = 0;

  void paint(device_context*, int x, int y, int room) const;
  std::vector<popup_link> links(int x, int y) const;

 private:
  struct piece {
    std::string text, link;
    box place{};
    font* letters = nullptr;
    colour ink = 0;
  };
  struct pen_state;
  void lay_out(const std::string& line, device_context*);
  void obey(const std::string& command, pen_state&);
  void add(const std::string& text, bool emphasised, pen_state&, device_context*);
  int scaled(int length) const { return length * percent / 100; }

  int percent;
  std::vector<piece> pieces;
  std::vector<box> rules;  // width 0: across the box
};

// The colour that a command names ("c=red"), in a shade that reads well on white; else `plain`.
colour ink_named(const std::string& name, colour plain);
