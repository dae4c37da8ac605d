// The lots of a variety, as its screen lists them: a line for each package and place.
#pragma once
#include "seedstock/figures.h"

struct lot_of_variety {
  mlDMA lot = 0;
  std::string number, package, location;
  double on_hand = 0, committed = 0, expected = 0;  // in `unit`
  std::string unit;
  double cost = 0, price = 0;  // of one `unit`: money
  std::string status;
  bool is_held = false;    // on hold, or being tested
  double germination = 0;  // 0.93
  std::string tested, received, origin, size, description;
  double seeds = 0, package_weight = 0, purity = 0;
  std::string codes;  // of its state: "RLS,CRT"

  bool is_empty() const { return on_hand == 0 && committed == 0 && expected == 0; }
};

// `committing` and `expected` are the variety's open lines; lots that have one of the states `left_out` don't
// count. Those without anything come last. A substitute has its master's lots, at its own prices.
std::vector<lot_of_variety> lots_of(const seed_goods& variety, const open_lines& committing,
                                    const open_lines& expected, const char* left_out);

// The first pattern that fits decides. #B1,B*: what begins with B, but not B1. #B1: whatever isn't B1.
bool is_in_places(const std::string& location, const std::string& patterns);
