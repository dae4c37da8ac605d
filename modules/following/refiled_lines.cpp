/*
 * Spreads the moving from changed lines to those that share goods with them, pass after pass,
 * until the set of goods no longer grows.
 */
#include "refiled_lines.h"

#include <algorithm>

refiled_lines lines_that_move(std::vector<bool> same, const std::vector<std::set<mlDMA>>& goods) {
  refiled_lines lines{std::move(same), {}};
  // Lines that `same` doesn't reach become false here, so they move.
  lines.staying.resize(goods.size());
  for (std::size_t known = 1; known != lines.goods.size();) {
    known = lines.goods.size();
    for (std::size_t line = 1; line < goods.size(); ++line) {
      const bool shares_goods =
          std::ranges::any_of(goods[line], [&](mlDMA item) { return lines.goods.contains(item); });
      if (lines.staying[line] && !shares_goods) continue;
      lines.staying[line] = false;
      lines.goods.insert(goods[line].begin(), goods[line].end());
    }
  }
  return lines;
}
