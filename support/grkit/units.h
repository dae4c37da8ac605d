// Seed is counted, weighed, packed and sold in many units. This turns one into another.
//
//   double quantity = 3, price = 25;
//   to_uomf(&quantity, {"U", "50LB BAG"}, {"L"}, lot, &price)      3 bags at 25.00: 150 pounds at 0.50
//
// A unit is known by its first letter, in capitals:
//
//   L  K  G  O  T       pounds, kilograms, grams, ounces, tons of 2,000 pounds
//   S  M  X  C  Z       1 seed, 1,000, 10,000, 100,000, a million: by the seeds in a pound
//   U  E                packages: by what one holds. "4/25LB" is a U of 100 pounds, but an E of 25
//   A  H                acres and hectares: by the seeding rate
//   B                   bushels: by their weight
//
// What a package holds, how much is sown and what a pound counts comes from the lot, else from its parent,
// else from its variety. "PLS" in a package or rate means pure live seed; quantities are always bulk. A unit
// that can't be told, or of which nothing is known, counts like the one on the other side: 3 U of a thing
// that has no package are 3 pounds.
//
// Every conversion is one factor, and the way back its reverse: what goes there and back is the same again.
#pragma once
#include <optional>
#include "fixed_amount.h"
#include "goods.h"

// A unit as users write it. The package is only for U and E, and may be left out where it is the lot's own.
struct seed_unit {
  std::string unit, package = "";
};

// How many of `to` one of `from` is. Nothing, after "Seedcount is required for conversion": the lot doesn't
// tell how many seeds a pound has. (A variety without a count has one seed in a pound.)
struct conversion_rule {
  double seeds = 0;     // in a pound; 0: the lot's own
  double pls = 0;       // pure live seed, 0.85; 0: the lot's own
  bool strict = false;  // without a lot or variety there is no seed count either
};
std::optional<double> units_in(const seed_unit& from, const seed_unit& to, const seed_goods& = {},
                               conversion_rule = {});

// In place, the price per unit the other way round. False: as above, and both stay.
bool to_uomf(double* quantity, const seed_unit& from, const seed_unit& to, const seed_goods& = {},
             double* price = nullptr);

// Between a document's line and its lot, whose stock is counted in a unit of its own.
bool ToLotUOMf(double* quantity, const seed_unit& from, const seed_goods&, double* price = nullptr);
bool FromLotUOMf(double* quantity, const seed_unit& to, const seed_goods&, double* price = nullptr);
// A lot's costs are per its cost unit, "M" or "50LB", which may be another one again.
bool ToLotCostf(double* cost, const seed_unit& per, const seed_goods&);
bool FromLotCostf(double* cost, const seed_unit& per, const seed_goods&);
// Price lists have a price per package: 25.00 for "50LB" is 0.50 a pound.
bool FromLotPricef(double* price, const std::string& per, const seed_unit& to, const seed_goods&);

// The same for quantities and prices as records keep them, with 4 decimals. False also when one doesn't fit.
bool to_uom(amount* quantity, const seed_unit& from, const seed_unit& to, const seed_goods& = {},
            amount* price = nullptr);
bool to_lot_uom(amount* quantity, const seed_unit& from, const seed_goods&, amount* price = nullptr);
bool from_lot_uom(amount* quantity, const seed_unit& to, const seed_goods&, amount* price = nullptr);
bool FromLotCost(amount* cost, const seed_unit& per, const seed_goods&);

// No message about missing seed counts on this thread, until the scope ends.
struct quiet_units {
  quiet_units();
  ~quiet_units();
  quiet_units(const quiet_units&) = delete;
};

double seeds_per_pound(const seed_goods&);   // 0: not told
// Of a unit that counts them, as a bag of 80,000, whatever they weigh. 0: it is weighed.
double seeds_in_one(const seed_unit&, const seed_goods&);
std::string own_package(const seed_goods&);  // "" none
// By what one holds: see packages.h
inline bool counts_packages(const std::string& unit) {
  return unit.starts_with('U') || unit.starts_with('E');
}
inline bool is_by_area(const std::string& unit) { return unit.starts_with('A') || unit.starts_with('H'); }
std::string uom_name(const std::string& unit);  // "Lbs"
// What a user may type for one: "L", "LBS", "ACRE". Any other word has a first letter, too: a BAG would be
// bushels, and CWT 100,000 seeds.
bool names_unit(const std::string& typed);
std::string uomtoa(const std::string& unit);    // "Lb", for narrow columns
