/*
 * Replays a lot's counts in the order of the lines and keeps what is still open as a stack of
 * signed parts. Each count first takes opposite parts off the top, and only its remainder is
 * pushed, so tell_counts can read there what stays of a line. The lines must therefore come in the
 * order of the counts. found_late works by days instead, and compares what the lines add up to now
 * with what an earlier count knew.
 */
#include "counted.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include "grkit/packages.h"

counted_seed& counted_seed::operator-=(const counted_seed& taken) {
  quantity -= taken.quantity;
  for (int c = 0; c < cost_category::count; ++c) cents[c] -= taken.cents[c];
  return *this;
}

counted_seed counted_so_far::take_back(amount found) {
  counted_seed back;
  // Parts without quantity pass as opposite, so rounding cents on the way are taken along. A part
  // of the same sign ends the walk.
  const auto is_opposite = [found](amount quantity) { return !quantity || (quantity > 0) != (found > 0); };
  while (back.quantity != found && !parts.empty() && is_opposite(parts.back().seed.quantity)) {
    counted_seed& last = parts.back().seed;
    // After 8 were missed, a count that finds 5 has a rest of 0 - 5 = -5: that is split off the -8
    // with 5/8 of its cents, back becomes 5, and -3 stays.
    const amount rest = back.quantity - found;
    const counted_seed taken =
        std::abs(last.quantity) <= std::abs(rest)
            ? last
            : counted_seed{rest,
                           split_like(rounded_product(total(last.cents), rest, last.quantity), last.cents)};
    back -= taken;
    last -= taken;
    if (!last.quantity) parts.pop_back();
  }
  return back;
}

// Cents without seed are rounded ones: the next count takes them.
void counted_so_far::add(const counted_seed& beyond, std::size_t line) {
  if (beyond.quantity || total(beyond.cents)) parts.push_back({beyond, line});
}

// The first day on which seed came with a document.
static std::uint16_t first_arrival(std::span<const lot_line> lines) {
  std::uint16_t day = std::numeric_limits<std::uint16_t>::max();
  for (const lot_line& l : lines)
    if (l.kind != cost_of::entry && l.quantity > 0) day = std::min(day, l.moved_on);
  return day;
}

counted_so_far::counted_so_far(std::span<const lot_line> lines) {
  const std::uint16_t first = first_arrival(lines);
  for (std::size_t n = 0; n < lines.size(); ++n) {
    if (lines[n].kind != cost_of::entry || lines[n].moved_on < first) continue;
    counted_seed beyond{lines[n].quantity, lines[n].cents};
    // Where 10 are found after 8 were missed, 2 are left as beyond, with the cents that the line
    // has over those taken back.
    beyond -= take_back(lines[n].quantity);
    add(beyond, n);
  }
}

void tell_counts(std::span<lot_line> lines) {
  const std::uint16_t first = first_arrival(lines);
  for (lot_line& l : lines) {
    l.is_count = l.kind == cost_of::entry && l.moved_on >= first;
    l.stays = l.is_count ? 0 : l.quantity;
  }
  // A count that later ones have undone entirely has no part left, and stays at 0.
  for (const counted_so_far::part& p : counted_so_far(lines).parts) lines[p.line].stays += p.seed.quantity;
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
    // Counts of one day must agree: one that knew of everything already brings this to 0, and
    // there it remains.
    c.typed_since = c.typed_since ? common_part(*c.typed_since, since) : since;
  }
  std::map<std::uint16_t, amount> parts;
  amount placed = 0;
  for (const auto& [earlier, c] : counts) {
    // If 100 were typed late and the earlier count had found 100, a found of -60 gives the part
    // -60. Later counts would see that part as moved, too, so placed is added to what was typed
    // since: the same bill isn't used up twice.
    const amount wrong = common_part(c.opposite, c.typed_since.value_or(0) + placed),
                 part = -common_part(wrong, placed - found);
    // A day that is passed over leaves placed as it is, so a later one can still take that share.
    if (!part || !is_open(earlier)) continue;
    parts[earlier] = part;
    placed += part;
  }
  return parts;
}
