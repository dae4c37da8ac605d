/*
 * Pairs the lines of a changed document with its former ones, each former line going to one new
 * line at most, and can fill the gaps to a full rearrangement.
 */
#include "known_lines.h"

#include <algorithm>

std::vector<int> former_places(const std::vector<known_line>& now, const std::vector<known_line>& before) {
  std::vector<int> was(now.size(), nowhere);
  // All marks go first, so that equal goods can't take a line that a later mark claims.
  for (const auto known_by : {&known_line::mark, &known_line::goods})
    for (std::size_t line = 0; line < now.size(); ++line)
      for (int former = 0; former < std::ssize(before) && was[line] == nowhere; ++former)
        if (const std::string& text = now[line].*known_by;
            !text.empty() && text == before[former].*known_by && std::ranges::find(was, former) == was.end())
          was[line] = former;
  return was;
}

// One line now, known as the third of three: {2} becomes {2, 0, 1}.
std::vector<int> all_places(const std::vector<known_line>& now, const std::vector<known_line>& before) {
  std::vector<int> was = former_places(now, before);
  was.resize(std::max(now.size(), before.size()), nowhere);
  int left = 0;
  for (int& place : was) {
    if (place != nowhere) continue;
    while (std::ranges::find(was, left) != was.end()) ++left;
    place = left;
  }
  return was;
}
