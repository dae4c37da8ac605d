/*
 * Converts quantities, costs and prices between weights, seed counts, packages, bushels and areas.
 * All conversions rest on units_in, which leads both sides back to a weight or a seed count and
 * returns one factor; convert multiplies the quantity by it and divides the price. Where one side
 * is a weight and the other a count, the seeds per pound of the lot or variety join in, and a
 * lacking count can make the conversion fail. The variants for amounts run the same code in
 * doubles and round at the end. The last functions name units for people and recognize typed ones.
 */
#include "units.h"

#include <cmath>
#include "alerts/alerts.h"
#include "packages.h"
#include "pure_seed.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "tables/variety.h"

namespace {
constexpr double pounds_in_kilogram = 1 / 0.45359237, acres_in_hectare = 2.471;
// A counter and not a flag, so that quiet_units objects may nest: alerts return when the outermost
// one on the thread ends.
thread_local int quiet = 0;

// Units are told apart by their first letter alone, in either case. The cast is needed because
// toupper isn't defined for negative characters.
char letter_of(const std::string& unit) {
  return unit.empty() ? '\0' : static_cast<char>(std::toupper(static_cast<unsigned char>(unit[0])));
}

// Of weights: pounds. Of seed counts: seeds.
struct measure {
  char letter;
  double size;
  bool is_count;
};
constexpr measure measures[] = {
    {'L', 1, false},
    {'K', pounds_in_kilogram, false},
    {'G', pounds_in_kilogram / 1000, false},
    {'O', 1.0 / 16, false},
    {'T', 2000, false},
    {'S', 1, true},
    {'M', 1000, true},
    {'X', 10000, true},
    {'C', 100000, true},
    {'Z', 1000000, true},
};
// Null for packages, areas and bushels: they have no fixed size and must be resolved through the
// goods first.
const measure* measure_of(char letter) {
  for (const measure& m : measures)
    if (m.letter == letter) return &m;
  return nullptr;
}

bool is_package(char letter) { return letter == 'U' || letter == 'E'; }
bool is_area(char letter) { return letter == 'A' || letter == 'H'; }

// One side of a conversion, led back to a weight or a seed count.
struct side {
  // How many of `letter` one of the unit holds: for a bag of 50 pounds, 50 and 'L'.
  double size = 1;
  char letter = 0;  // 0: that of the other side
};

// Keeps references, so the goods and the rule have to outlive it; units_in builds one for a single
// call.
struct conversion {
  const seed_goods& of;
  const conversion_rule& rule;

  // The line's own package, else that of the lot or variety, else what stands on the other side.
  std::string package_text(const seed_unit& unit, const seed_unit& opposite) const {
    // A package of "U" or "E" is merely the unit repeated and names no size.
    const bool named = !unit.package.empty() && unit.package != "U" && unit.package != "E";
    if (named) return package_meant(unit.package, of);
    // Reached with such a repeated unit: from "U" to a "U" of "50LB", both sides then mean the 50
    // pounds and the factor is 1.
    if (!unit.package.empty() && letter_of(unit.unit) == letter_of(opposite.unit) &&
        !opposite.package.empty())
      return opposite.package;
    const std::string own = own_package(of);
    return own.empty() ? opposite.package : own;
  }

  // The sizes are reckoned in bulk, so a size given in pure seed grows: 85 pounds at 85 % take
  // 100. With no known fraction it stays.
  double bulk(double pure) const {
    pls_to_bulk_f(of, &pure, nullptr, rule.pls);
    return pure;
  }

  // "30LB" an acre, "60LB" a bushel. Without such a text an acre or bushel counts as a pound.
  void take_rate(side& s, const std::string& text) const {
    const package_size rate = read_rate(text);
    // The letter is set before the early return below, which is what lets an acre or bushel
    // without a rate count as one pound.
    s.letter = rate.unit.empty() ? 'L' : letter_of(rate.unit);
    if (text.empty() || rate.quantity == 0) return;
    s.size *= rate.is_pls ? bulk(rate.quantity) : rate.quantity;
  }

  void take_package(side& s, const std::string& text) const {
    // Read before the letter is overwritten. In "4/25LB" a 'U' is the whole package of 100 pounds,
    // an 'E' one piece of 25.
    const bool counts = s.letter == 'U';
    const char own = letter_of(of.unit());
    if (text.empty()) {
      // Without a package text, one package counts as one of the unit that the goods are kept in;
      // without goods the letter stays open.
      s.letter = of ? own : 0;
    } else {
      const package_size p = read_package(text);
      // A size of 0 is ignored, or the factor would become 0 or a division by it.
      if (p.quantity != 0) s.size *= p.is_pls ? bulk(p.quantity) : p.quantity;
      if (counts) s.size *= p.count;
      s.letter = p.unit.empty() ? own : letter_of(p.unit);
    }
    if (is_package(s.letter)) open_package(s);
  }

  // Packages of packages, as a tote of 40 units. The lot says what one of them holds.
  void open_package(side& s) const {
    const std::string inner = own_package(of);
    const char holds = letter_of(read_package(inner).unit);
    // The check ends the recursion: a package that again holds packages isn't opened further. For
    // a tote of 40 units and an own package of "50LB", the size goes from 40 to 2,000 pounds.
    if (holds && !is_package(holds))
      take_package(s, inner);
    else
      s.letter = 0;
  }

  side resolve(const seed_unit& unit, const seed_unit& opposite) const {
    side s{1, letter_of(unit.unit)};
    if (is_package(s.letter)) take_package(s, package_text(unit, opposite));
    if (is_area(s.letter)) {
      if (s.letter == 'H') s.size *= acres_in_hectare;
      take_rate(s, seeding_rate(unit));
    } else if (s.letter == 'B') {
      take_rate(s, bushel_weight(unit));
    }
    // A rate may itself be in packages, so this comes after the rate was taken. 2 bags an acre of
    // 50 pounds each make 100 pounds.
    if (is_package(s.letter)) take_package(s, own_package(of));  // sown by the bag
    // An open letter makes units_in compare the sizes alone.
    if (!measure_of(s.letter)) s.letter = 0;
    return s;
  }

  std::string seeding_rate(const seed_unit& unit) const {
    std::string rate = of.text(lot::text::seeding_rate);
    if (rate.empty()) rate = of.variety_text(variety::text::seeding_rate);
    // A variety without a rate borrows that of the first lot in its list. The line's package text
    // is the last resort.
    if (rate.empty() && !of.is_lot())
      rate = text_in(seed_goods(occ_value(of.variety(), variety::value::lots, 1)).record(),
                     lot::text::seeding_rate);
    return rate.empty() ? unit.package : rate;
  }

  std::string bushel_weight(const seed_unit& unit) const {
    std::string weight = of.text(lot::text::bushel_weight);
    if (weight.empty()) weight = of.variety_text(variety::text::bushel_weight);
    return weight.empty() ? unit.package : weight;
  }

  // Between weights and seed counts.
  std::optional<double> seeds() const {
    // A count given by the rule goes before that of the goods; seeds_in_one works through this.
    if (rule.seeds != 0) return rule.seeds;
    if (const double own = seeds_per_pound(of); own != 0) return own;
    // A variety without any count goes by 1 seed a pound, and so does a conversion without goods
    // unless the rule is strict. A lot without a count is refused.
    if (!of.is_lot() && (of || !rule.strict)) return 1;
    if (!quiet) {
      const std::string whose = of ? "\n" + of.number() : "";
      show_alert(alert::refusal, ("Seedcount is required for conversion" + whose).c_str());
    }
    return std::nullopt;
  }
};

double count_in(const record_buffer* lot) {
  // The typed count wins over the number in the fixed part of the record.
  const double typed = num_text_to_double(occ_text(lot, lot::text::seed_count, 1));
  return typed != 0 ? typed : static_cast<double>(fixed_int(lot, lot::fixed::seeds));
}

// Of the lots that tell it: for a variety without a count of its own.
double average_count(const record_buffer* variety) {
  double sum = 0;
  int counted = 0;
  const int lots = occ_count_values(variety, variety::value::lots);
  for (int n = 1; n <= lots; ++n) {
    const seed_goods lot(occ_value(variety, variety::value::lots, n), variety->database);
    // Lots without a count add nothing and aren't counted: 10,000, 12,000 and an unknown average
    // 11,000.
    const double count = lot.is_lot() ? count_in(lot.record()) : 0;
    sum += count;
    counted += count != 0;
  }
  return counted ? sum / counted : 0;
}

// With a factor of 50, 2 bags at 25.00 become 100 pounds at 0.50, and the total stays 50.00.
// Either pointer may be null, and without a factor neither value changes.
bool convert(double* quantity, double* price, std::optional<double> factor) {
  if (!factor) return false;
  if (quantity) *quantity *= *factor;
  if (price) *price /= *factor;
  return true;
}

// The same for figures with 4 decimals: both change, or neither.
template <class Conversion>
bool fixed(amount* quantity, amount* price, Conversion in_doubles) {
  // A missing figure goes along as 0, which passes the check of the range below.
  double q = quantity ? static_cast<double>(*quantity) : 0, p = price ? static_cast<double>(*price) : 0;
  if (!in_doubles(&q, &p)) return false;
  // Just under the largest 64-bit number, beyond which llround has no defined result. The
  // condition is written as a negation so that it turns away NaN too.
  constexpr double most = 9.2e18;
  if (!(std::fabs(q) < most && std::fabs(p) < most)) return false;
  if (quantity) *quantity = std::llround(q);
  if (price) *price = std::llround(p);
  return true;
}

// What a lot's cost is for one of: its cost unit, written like a package, or a package or unit of the lot.
seed_unit cost_unit(const seed_goods& of) {
  const std::string unit = of.is_lot() ? text_in(of.record(), lot::text::cost_unit) : "";
  if (unit.empty()) return {of.unit(), own_package(of)};
  if (is_package(letter_of(unit))) return {unit, own_package(of)};
  // A cost unit such as "50LB" is read as a package of that size, so the cost is for 50 pounds.
  return {"U", unit};
}
}

std::optional<double> units_in(const seed_unit& from, const seed_unit& to, const seed_goods& of,
                               conversion_rule rule) {
  seed_unit one = from, other = to;
  // An empty unit means that of the goods, or without goods that of the other side.
  if (one.unit.empty()) one.unit = of ? of.unit() : other.unit;
  if (other.unit.empty()) other.unit = of ? of.unit() : one.unit;
  const char a = letter_of(one.unit), b = letter_of(other.unit);
  // Packages are left out here, because two with the same letter may differ in size.
  if (a == b && !is_package(a)) return 1;
  // Between areas the factor is fixed, so no seeding rate is needed.
  if (is_area(a) && is_area(b)) return a == 'H' ? acres_in_hectare : 1 / acres_in_hectare;

  const conversion c{of, rule};
  // Each side sees the other, since a package that isn't told may be taken from there.
  const side in = c.resolve(one, other), out = c.resolve(other, one);
  double factor = in.size / out.size;
  const measure *from_measure = measure_of(in.letter), *to_measure = measure_of(out.letter);
  // When a side can't be led back to a measure, or both have the same one, the ratio of the sizes
  // is all there is.
  if (!from_measure || !to_measure || from_measure == to_measure) return factor;
  factor *= from_measure->size / to_measure->size;
  if (from_measure->is_count == to_measure->is_count) return factor;
  const std::optional<double> seeds = c.seeds();
  if (!seeds) return std::nullopt;
  // At 10,000 seeds a pound, one 'M' of 1,000 seeds is 1000 / 10000 = 0.1 pound; the other way, a
  // pound is 0.001 * 10000 = 10 'M'.
  return from_measure->is_count ? factor / *seeds : factor * *seeds;
}

bool to_uomf(double* quantity, const seed_unit& from, const seed_unit& to, const seed_goods& of,
             double* price) {
  return convert(quantity, price, units_in(from, to, of));
}

bool ToLotUOMf(double* quantity, const seed_unit& from, const seed_goods& of, double* price) {
  return convert(quantity, price, units_in(from, {of.unit(), own_package(of)}, of));
}

bool FromLotUOMf(double* quantity, const seed_unit& to, const seed_goods& of, double* price) {
  return convert(quantity, price, units_in({of.unit(), own_package(of)}, to, of));
}

bool ToLotCostf(double* cost, const seed_unit& per, const seed_goods& of) {
  // The cost goes in as the price with no quantity, so it is divided by the factor. FromLotCostf
  // is the same with the two units exchanged.
  return convert(nullptr, cost, units_in(per, cost_unit(of), of));
}

bool FromLotCostf(double* cost, const seed_unit& per, const seed_goods& of) {
  return convert(nullptr, cost, units_in(cost_unit(of), per, of));
}

bool FromLotPricef(double* price, const std::string& per, const seed_unit& to, const seed_goods& of) {
  return convert(nullptr, price, units_in({"U", per}, to, of));
}

bool to_uom(amount* quantity, const seed_unit& from, const seed_unit& to, const seed_goods& of,
            amount* price) {
  // Strict: without goods a weight isn't turned into seeds at 1 a pound, and the conversion fails
  // instead.
  return fixed(quantity, price,
               [&](double* q, double* p) { return convert(q, p, units_in(from, to, of, {.strict = true})); });
}

bool to_lot_uom(amount* quantity, const seed_unit& from, const seed_goods& of, amount* price) {
  return fixed(quantity, price, [&](double* q, double* p) { return ToLotUOMf(q, from, of, p); });
}

bool from_lot_uom(amount* quantity, const seed_unit& to, const seed_goods& of, amount* price) {
  return fixed(quantity, price, [&](double* q, double* p) { return FromLotUOMf(q, to, of, p); });
}

bool FromLotCost(amount* cost, const seed_unit& per, const seed_goods& of) {
  return fixed(nullptr, cost, [&](double*, double* p) { return FromLotCostf(p, per, of); });
}

quiet_units::quiet_units() { ++quiet; }
quiet_units::~quiet_units() { --quiet; }

double seeds_per_pound(const seed_goods& of) {
  // A lot's own count comes before its parent's, and the variety's follows below.
  if (of.is_lot())
    for (const record_buffer* lot : {of.record(), of.parent()})
      if (const double count = count_in(lot); count != 0) return count;
  const double own = num_text_to_double(of.variety_text(variety::text::seed_count).c_str());
  // The average is for a variety asked about as such. A lot with no count of its own, its parent's
  // or its variety's gets 0, not the average of other lots.
  return own != 0 || of.is_lot() || !of ? own : average_count(of.variety());
}

double seeds_in_one(const seed_unit& unit, const seed_goods& of) {
  const auto pounds = [&](double seeds_in_pound) {
    return units_in(unit, {"L"}, of, {.seeds = seeds_in_pound}).value_or(0);
  };
  // Tries two made-up seed counts. If the weight changes with them, the unit is a count, and at 1
  // seed a pound its pounds are its seeds: 'M' gives 1000 and 500, so 1000. A kilogram gives the
  // same twice, so 0.
  const double seeds = pounds(1);
  return seeds != pounds(2) ? seeds : 0;
}

std::string own_package(const seed_goods& of) {
  // A lot's second package goes before its first; for the variety it is the other way round, and
  // it is asked when the lot tells neither.
  for (const int field : {lot::text::second_package, lot::text::package})
    if (std::string package = of.text(field); !package.empty()) return package;
  for (const int field : {variety::text::package, variety::text::second_package})
    if (std::string package = of.variety_text(field); !package.empty()) return package;
  return "";
}

static const char* name_of(char unit) {
  constexpr std::pair<char, const char*> names[] = {{'L', "Lbs"},
                                                    {'K', "Kilograms"},
                                                    {'G', "Grams"},
                                                    {'O', "Ounces"},
                                                    {'T', "Tons"},
                                                    {'S', "Seeds"},
                                                    {'M', "M (1,000 seeds)"},
                                                    {'X', "X (10,000 seeds)"},
                                                    {'C', "C (100,000 seeds)"},
                                                    {'Z', "Z (million seeds)"},
                                                    {'U', "Units"},
                                                    {'E', "Each"},
                                                    {'A', "Acres"},
                                                    {'H', "Hectares"},
                                                    {'B', "Bushels"}};
  for (const auto& [letter, name] : names)
    if (letter == unit) return name;
  return nullptr;
}

std::string uom_name(const std::string& unit) {
  const char* const name = name_of(letter_of(unit));
  // A unit with an unknown letter is shown as it was typed.
  return name ? name : unit;
}

bool names_unit(const std::string& typed) {
  constexpr char metric_ton[] = "MT";  // stands in packages; here it would be 1,000 seeds
  const char* const name = name_of(letter_of(typed));
  const std::string word = in_capitals(typed);
  if (word == "HA" || word == "KILOS" || word == "GMS") return true;  // neither in packages nor so in full
  // The first letter isn't enough here: the word has to be a known unit word or the beginning of
  // the full name, as "KILO" is of "Kilograms". Empty text has no name and is refused.
  return name && word != metric_ton && (is_unit_word(word) || in_capitals(name).starts_with(word));
}

std::string uomtoa(const std::string& unit) {
  constexpr std::pair<char, const char*> labels[] = {
      {'#', "Lb"}, {'L', "Lb"}, {'G', "Gm"}, {'K', "Kg"}, {'O', "Oz"}};
  for (const auto& [letter, label] : labels)
    if (letter == letter_of(unit)) return label;
  // Other units get the first letter of their name, as "T" for tons; an unknown one keeps its
  // first character as typed.
  return uom_name(unit).substr(0, 1);
}
