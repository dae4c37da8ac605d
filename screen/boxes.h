// What the files that paint boxes share.
#pragma once
#include "prompts.h"

struct painted_box {
  PWS* task;
  device_context* dc;
  const prompt_entry& prompt;  // to which it belongs
  int number, line;            // 1000 and above: a button
  const prompt_descriptor& at;
  colour_block colours;
  int mode;  // paint
  std::uint64_t look;
  int frame[side::count];

  bool lit() const;      // in the current look
  bool pressed() const;  // a button
  bool in_bar() const;   // of a scroll bar, or one of its arrows
  box whole() const { return {at.x, at.y, at.width, at.depth}; }
  box inner() const {
    return {at.x + frame[side::left], at.y + frame[side::top],
            at.width - frame[side::left] - frame[side::right],
            at.depth - frame[side::top] - frame[side::bottom]};
  }
};

void paint_edges(const painted_box&);
void paint_bar_arrows(const painted_box&);
void paint_list_buttons(const painted_box&);
