#include "known_lines.h"

#include <algorithm>

std::vector<int> former_places(const std::vector<known_line>& now, const std::vector<known_line>& before) {
  std::vector<int> was(now.size(), nowhere);
  const auto same = [&](std::size_t line, std::size_t former, bool by_quantity) {
    return now[line].goods == before[former].goods &&
           (!by_quantity || now[line].goods.empty() || now[line].quantity == before[former].quantity);
  };
  const std::size_t shorter = std::min(now.size(), before.size());
  std::size_t above = 0, below = 0;
  for (; above < shorter && same(above, above, true); ++above) was[above] = static_cast<int>(above);
  for (; above + below < shorter; ++below) {
    const std::size_t line = now.size() - below - 1, former = before.size() - below - 1;
    if (!same(line, former, true)) break;
    was[line] = static_cast<int>(former);
  }
  for (const bool by_quantity : {true, false})
    for (std::size_t line = above; line < now.size() - below; ++line)
      for (int former = 0; former < std::ssize(before) && was[line] == nowhere && !now[line].goods.empty();
           ++former)
        if (same(line, former, by_quantity) && std::ranges::find(was, former) == was.end())
          was[line] = former;
  return was;
}
