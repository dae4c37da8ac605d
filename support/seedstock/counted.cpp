#include "counted.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include "grkit/packages.h"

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

bool has_moved_at(const lot_line& l, const std::string& place) {
  return place.empty() || SeparateHowpak(l.place).location.empty() || same_package(l.place, place);
}

amount moved_until_count(std::span<const lot_line> lines, const std::string& place, std::uint16_t day,
                         bool whole_day) {
  amount sum = 0;
  for (const lot_line& l : lines) {
    const int last = whole_day || l.kind == cost_of::entry ? day : day - 1;
    if (has_moved_at(l, place) && l.moved_on <= last) sum += l.quantity;
  }
  return sum;
}

static amount common_part(amount a, amount b) {
  if (!a || !b || (a > 0) != (b > 0)) return 0;
  return std::abs(a) < std::abs(b) ? a : b;
}

std::map<std::uint16_t, amount> found_late(std::span<const lot_line> lines, const std::string& place,
                                           std::uint16_t day, amount found) {
  struct counts_of_day {
    amount opposite = 0;                     // what they have found, or missed
    std::optional<amount> typed_since = {};  // and moved before
  };
  std::map<std::uint16_t, counts_of_day> counts;
  for (const lot_line& l : lines) {
    if (l.kind != cost_of::entry || l.moved_on >= day || !has_moved_at(l, place)) continue;
    counts_of_day& c = counts[l.moved_on];
    if ((l.quantity > 0) != (found > 0)) c.opposite += l.quantity;
    if (!l.known) continue;
    const amount since = moved_until_count(lines, place, l.moved_on, l.known->whole_day) - l.known->moved;
    c.typed_since = c.typed_since ? common_part(*c.typed_since, since) : since;
  }
  std::map<std::uint16_t, amount> parts;
  amount placed = 0;
  for (const auto& [earlier, c] : counts) {
    const amount wrong = common_part(c.opposite, c.typed_since.value_or(0) + placed),
                 part = -common_part(wrong, placed - found);
    if (!part || !is_open(earlier)) continue;
    parts[earlier] = part;
    placed += part;
  }
  return parts;
}
