#include "figures.h"

constexpr amount millionths = 1'000'000;

static amount quotient(wide_amount value, wide_amount by) {
  return by ? static_cast<amount>(std::clamp<wide_amount>(value / by, INT64_MIN, INT64_MAX)) : 0;
}

// Cut at each step, as it has always been reckoned: a total typed in gives the rate that gives it again.
amount total_needed(const treated_area& area, amount rate, amount divisor) {
  const wide_amount units = wide_amount{area.acres} * rate * millionths;
  return divisor ? quotient(units / divisor * area.coverage, whole_coverage * 1000) : 0;
}

amount rate_of_total(const treated_area& area, amount total, amount divisor) {
  const amount per_acre = quotient(wide_amount{total} * whole_coverage * 1000, area.acres);
  return quotient(quotient(wide_amount{per_acre} * divisor, area.coverage), millionths);
}

amount in_factor(amount quantity, amount factor) {
  return quotient(wide_amount{quantity} * factor, whole_factor);
}

// Two ways to fill them side by side: as many as go in, the largest first; and one less of each size, with
// small ones for the rest and one to spare. The second counts when the first holds less.
containers containers_for(amount total, const std::vector<amount>& sizes) {
  constexpr amount thousandths_in_size = 10;
  const amount needed = total / thousandths_in_size;
  amount filled = 0, spare = 0;
  std::vector<int> exact(sizes.size()), rounded_up(sizes.size());
  for (std::size_t n = sizes.size(); n--;) {
    const amount size = sizes[n];
    if (size <= 0) continue;
    amount count = std::max<amount>((needed - filled) / size, 0);
    exact[n] = static_cast<int>(count);
    filled += count * size;
    spare += (count + 1) * size;
    if (spare <= needed) {
      const amount more = (needed - spare) / size + 1;
      count += more;
      spare += more * size;
    }
    rounded_up[n] = static_cast<int>(std::max<amount>(count - 1, 0));
    spare -= count ? 2 * size : size;
  }
  if (sizes.empty()) return {};
  spare += sizes[0];
  ++rounded_up[0];
  return filled < spare ? containers{spare * thousandths_in_size, rounded_up}
                        : containers{filled * thousandths_in_size, exact};
}
