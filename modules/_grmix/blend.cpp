/*
 * Adds up the parts of a blend and turns shares into quantities or back. All of it works on plain
 * figures in memory. The sums of blended() are the base for the rest: shares are measured against
 * its pounds of seed, while its tests are weighted by what packages really weigh. Parts that
 * aren't seed add to the worth only.
 */
#include "blend.h"

#include <algorithm>
#include <cmath>

// Germination is a part of the pure seed, and all else of the bulk.
blend_totals blended(const std::vector<blend_part>& parts) {
  blend_totals all;
  seed_tests& sum = all.tests;
  double weight = 0, pure = 0, weighed = 0;  // the last: where germination or purity is told at all
  const auto tells = [&](double seed_tests::*test) {
    return std::ranges::any_of(parts,
                               [&](const blend_part& p) { return p.pounds() != 0 && p.tests.*test != 0; });
  };
  const auto told_or_whole = [](double test) { return test != 0 ? test : 1; };
  // 100 pounds of purity 0.9 and germination 0.8 with 100 of 0.5 and 0.6 hold 90 and 50 pure
  // pounds. Purity is 140 / 200 = 0.7, germination (72 + 30) / 140 = 0.729.
  for (const blend_part& p : parts) {
    all.worth += p.worth();
    const double pounds = p.weight(), pure_pounds = pounds * told_or_whole(p.tests.purity);
    all.pounds += p.pounds();
    weight += pounds;
    pure += pure_pounds;
    weighed += pure_pounds * told_or_whole(p.tests.germination);
    sum.hard += pure_pounds * p.tests.hard;
    sum.weed += pounds * p.tests.weed;
    sum.other += pounds * p.tests.other;
    sum.inert += pounds * p.tests.inert;
    sum.hard_inert += pounds * told_or_whole(p.tests.hard_inert);
  }
  // An untold test counts as whole beside told ones, but if no part with pounds tells it, the
  // result stays untold.
  sum.purity = tells(&seed_tests::purity) ? ratio(pure, weight) : 0;
  sum.germination = tells(&seed_tests::germination) ? ratio(weighed, pure) : 0;
  sum.hard = ratio(sum.hard, pure);
  for (double* test : {&sum.weed, &sum.other, &sum.inert}) *test = ratio(*test, weight);
  sum.hard_inert = tells(&seed_tests::hard_inert) ? ratio(sum.hard_inert, weight) : 0;
  return all;
}

// But for what quantities are rounded
static bool has_share_of(double all_pounds, std::size_t count, const blend_part& p) {
  constexpr double last_digit = 0.0001;
  return std::abs(p.share * all_pounds - p.pounds()) <=
         last_digit * p.pounds_in_one * static_cast<double>(count);
}

bool has_its_share(const std::vector<blend_part>& parts, const blend_part& p) {
  return has_share_of(blended(parts).pounds, parts.size(), p);
}

void make_shares_whole(std::vector<blend_part>& parts) {
  constexpr double half_of_the_last = 0.00005;
  double all = 0;
  for (const blend_part& p : parts) all += p.is_seed ? p.share : 0;
  // Three shares of 0.3333 miss the whole by 0.0001, within the 0.0002 allowed for three parts.
  // Other sums are left as typed, which also keeps the division below from a zero.
  if (std::abs(all - 1) > half_of_the_last * static_cast<double>(parts.size() + 1)) return;
  const double pounds = blended(parts).pounds;
  const bool agree =
      pounds != 0 && std::ranges::all_of(parts, [&](const blend_part& p) {
        return std::abs(p.pounds() / pounds - (p.is_seed ? p.share : 0)) <= half_of_the_last * 1.01;
      });
  for (blend_part& p : parts) p.share /= all;
  constexpr double few = 100;  // of so few pounds both may be true
  const bool was_typed = pounds > few && std::ranges::all_of(parts, [&](const blend_part& p) {
                           return !p.is_seed || has_share_of(pounds, parts.size(), p);
                         });
  // 1000 and 2000 pounds with shares of 0.3333 and 0.6667 agree to the last digit shown, but
  // 0.3333 of 3000 is 999.9, so the quantities came first and the share becomes a third.
  if (!agree || was_typed) return;
  for (blend_part& p : parts) p.share = p.pounds() / pounds;
}

void share_out(std::vector<blend_part>& parts) {
  const double pounds = blended(parts).pounds;
  if (pounds != 0)
    for (blend_part& p : parts) p.share = p.pounds() / pounds;
}

// Quantities are kept with four decimals. The largest part takes what that leaves, so that they add up.
void fill_by_shares(std::vector<blend_part>& parts, double pounds, int except) {
  constexpr double decimals = 10000;
  blend_part* largest = nullptr;
  double rest = 0;
  for (int n = 0; n < static_cast<int>(parts.size()); ++n) {
    blend_part& p = parts[n];
    if (n == except || !p.is_seed || p.share == 0) continue;
    const double due = p.share * pounds;
    p.quantity = std::round(ratio(due, p.pounds_in_one) * decimals) / decimals;
    // What rounding leaves is gathered in pounds, as the parts may have different units. For 100
    // pounds in equal thirds it is 0.0001, and the first part becomes 33.3334.
    rest += due - p.pounds();
    if (!largest || p.pounds() > largest->pounds()) largest = &p;
  }
  if (largest) largest->quantity += ratio(rest, largest->pounds_in_one);
}
