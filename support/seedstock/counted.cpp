#include "counted.h"

#include <algorithm>
#include <cmath>
#include <limits>

counted_seed counted_seed::undone_by(amount found) const {
  if (!found || !quantity || (found > 0) == (quantity > 0)) return {};
  const amount part = std::abs(found) < std::abs(quantity) ? found : -quantity;
  return {part, split_like(rounded_product(total(cents), part, quantity), cents)};
}

std::uint16_t first_arrival(std::span<const lot_line> lines) {
  std::uint16_t day = std::numeric_limits<std::uint16_t>::max();
  for (const lot_line& l : lines)
    if (l.kind != cost_of::entry && l.quantity > 0) day = std::min(day, l.moved_on);
  return day;
}

counted_seed counted(std::span<const lot_line> lines, const cents_of_line& cents_of) {
  const std::uint16_t first = first_arrival(lines);
  counted_seed all;
  for (const lot_line& l : lines) {
    if (l.kind != cost_of::entry || l.moved_on < first) continue;
    all.quantity += l.quantity;
    const cost_split cents = cents_of(l);
    for (int c = 0; c < cost_category::count; ++c) all.cents[c] += cents[c];
  }
  return all;
}
