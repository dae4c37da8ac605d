// Which line of a document was which before it changed.
#pragma once
#include <string>
#include <vector>

struct known_line {
  std::string mark, goods;  // "": it has none, as a text has no goods
};

// Where each line stood, from 0. Its mark tells, wherever it has moved and whatever has changed on it. A line
// without a former mark, as one that was typed anew, is the first with its goods that is left.
constexpr int nowhere = -1;
std::vector<int> former_places(const std::vector<known_line>& now, const std::vector<known_line>& before);
// The same for all lines of either: new ones take the places that are left.
std::vector<int> all_places(const std::vector<known_line>& now, const std::vector<known_line>& before);
