// What a blend is made of, and what that makes it: plain figures, for screens, mixes and tests.
//
//   const blend_totals all = blended(parts);      1000 pounds that are worth 1450.00
//   all.tests.germination                         0.875: by the pure seed in each part
//
// Quantities meet in pounds of bulk seed, so that parts may be in any unit, and in pure live seed.
#pragma once
#include <algorithm>
#include <vector>

// Parts of the whole: 0.9. What nobody has told is 0; purity and germination count as whole then.
struct seed_tests {
  double purity = 0, germination = 0, hard = 0;  // hard seed is part of what germinates
  double weed = 0, other = 0, inert = 0, hard_inert = 0;

  double pure_live() const { return (purity != 0 ? purity : 1) * (germination != 0 ? germination : 1); }
  // By another test, which tells nothing of weeds: what is less pure has more inert matter.
  void put_purity(double told) {
    if (told != 0 && purity != 0) inert = std::max(inert + purity - told, 0.0);
    purity = told;
  }
};

struct blend_part {
  double quantity = 0, cost = 0;  // in its unit, and per unit
  double pounds_in_one = 1;       // of bulk seed, in one unit; of packages that are counted alike the mean
  double own_pounds = 0;          // what such a package weighs itself, or 0: tests go by weight
  bool is_seed = true;            // bags and the like bring only their cost
  double share = 0;               // of the blend
  seed_tests tests = {};

  double pounds() const { return is_seed ? quantity * pounds_in_one : 0; }
  double weight() const { return is_seed && own_pounds != 0 ? quantity * own_pounds : pounds(); }
  double worth() const { return quantity * cost; }
};

struct blend_totals {
  double pounds = 0, worth = 0;
  seed_tests tests;
};
blend_totals blended(const std::vector<blend_part>&);

// Shares are shown to a hundredth of a percent: three thirds of 33.33 are meant to be all. Quantities that
// have these shares tell them exactly, unless they were found by them: 60 % stay 60.
void make_shares_whole(std::vector<blend_part>&);
bool has_its_share(const std::vector<blend_part>&, const blend_part&);  // but for what quantities are rounded
// The parts' shares follow from their quantities, if there are any, or the other way round; `except` keeps
// its quantity.
void share_out(std::vector<blend_part>&);
void fill_by_shares(std::vector<blend_part>&, double pounds, int except = -1);

constexpr double ratio(double part, double whole) { return whole != 0 ? part / whole : 0; }
