#include "known_lines.h"

#include <algorithm>

std::vector<int> former_places(const std::vector<known_line>& now, const std::vector<known_line>& before) {
  std::vector<int> was(now.size(), nowhere);
  for (const auto known_by : {&known_line::mark, &known_line::goods})
    for (std::size_t line = 0; line < now.size(); ++line)
      for (int former = 0; former < std::ssize(before) && was[line] == nowhere; ++former)
        if (const std::string& text = now[line].*known_by;
            !text.empty() && text == before[former].*known_by && std::ranges::find(was, former) == was.end())
          was[line] = former;
  return was;
}
