// Which line of a document was which before it changed.
#pragma once
#include <string>
#include <vector>

struct known_line {
  std::string goods, quantity;  // a text has no goods
};

// Where each line stood, from 0. Where the same goods stand on several lines, those above the change are told
// by their place from the top, those below it by their place from the end, and others by their quantity.
constexpr int nowhere = -1;
std::vector<int> former_places(const std::vector<known_line>& now, const std::vector<known_line>& before);
