/*
 * Shares a wanted quantity out over the lines of another document, and turns the result into text
 * and back. match_line makes up to two rounds over the same lines: the first takes only what is
 * open, the second puts the rest below 0. In each, a `matching` passes over the lines, notes the
 * first thing that kept one from fitting, and lets relax drop that condition before the next pass.
 * Quantities are lowered in the caller's lines as they are taken, so later calls with the same
 * lines see what is left.
 */
#include "line_matching.h"

#include <cmath>
#include <sstream>
#include <utility>
#include "grkit/packages.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "tables/variety.h"

namespace {
// What kept a line from serving, and may be passed over next.
enum class hurdle : std::uint8_t { none, lot, location, package, ship_date };

struct matching {
  int db;
  std::vector<matched_line>& lines;
  matched_line wanted;
  const match_rules& rules;
  bool any_lot = false, any_location = false, any_package = false, any_ship_date = false, by_specie = false,
       below_zero = false;
  std::vector<serving> served_before = {};  // while there was something open
  hurdle met = hurdle::none;
  std::vector<serving> found = {};

  double rounded(double q) const { return std::round(q * quantity_one) / quantity_one; }
  // Gives false in any case, so that it can end a chain of tests. Only the first hurdle since the
  // last relax is kept, thus the order of the tests in `fits` decides what is dropped first.
  bool meets(hurdle h) {
    if (met == hurdle::none) met = h;
    return false;
  }
  // Somebody has chosen it: what it leaves open, the lot for instance, is as he says now.
  bool is_named(const matched_line& l) const {
    return !below_zero && wanted.number && l.number == wanted.number;
  }
  bool fits_variety(const matched_line& l) const;
  bool fits_lot(const matched_line& l);
  bool fits_place(const matched_line& l);
  bool fits(const matched_line& l) {
    // A closed line or another variety notes no hurdle: dropping lot, place or date wouldn't help
    // there.
    if (l.closed || !fits_variety(l) || !fits_lot(l)) return false;
    if (!wanted.variety && !wanted.lot && l.description != wanted.description) return false;
    if (!fits_place(l)) return false;
    return any_ship_date || is_named(l) || l.ship_date == wanted.ship_date || meets(hurdle::ship_date);
  }
  void take(matched_line&);
  void pass(int from);
  bool relax();
};

bool matching::fits_variety(const matched_line& l) const {
  if (l.variety == wanted.variety) return true;
  // The first round may have emptied a line of another variety. Having served, it may still go
  // below 0 in the second, while one that had nothing open may not.
  const bool has_served = std::ranges::any_of(
      served_before, [&](const serving& part) { return part.number == l.number && part.quantity > 0; });
  if (!by_specie || !wanted.variety || !l.variety || !rules.accepts) return false;
  if (l.quantity <= 0 && !has_served) return false;
  return same_specie(db, wanted.variety, l.variety) &&
         rules.accepts(seed_goods(wanted.variety, db).record(), seed_goods(l.variety, db).record());
}

// A lot that was made from the other one will do as well.
bool matching::fits_lot(const matched_line& l) {
  // A named line without a lot takes any lot; one that has a lot must still agree or be a parent
  // or child, one step away.
  if (any_lot || l.lot == wanted.lot || (!l.lot && is_named(l))) return true;
  if (l.lot && wanted.lot) {
    const auto parent = [&](mlDMA lot) {
      return occ_value(seed_goods(lot, db).record(), lot::value::parent, 1);
    };
    if (parent(wanted.lot) == l.lot || parent(l.lot) == wanted.lot) return true;
  }
  return meets(hurdle::lot);
}

bool matching::fits_place(const matched_line& l) {
  if (any_package && any_location) return true;
  const packing ours = SeparateHowpak(wanted.place), theirs = SeparateHowpak(l.place);
  if (!any_package && !same_package(ours.package, theirs.package)) return meets(hurdle::package);
  if (!any_location && !is_named(l) && text_compare_nocase(ours.location.c_str(), theirs.location.c_str()))
    return meets(hurdle::location);
  return true;
}

void matching::take(matched_line& l) {
  const seed_goods goods(wanted.lot ? wanted.lot : wanted.variety, db);
  const seed_unit theirs = unit_of(l), ours = unit_of(wanted);
  // Turns the wanted quantity into the line's unit; where the units can't be converted, one counts
  // as one.
  const double factor = units_in(ours, theirs, goods).value_or(1) * pure_factor(wanted, l);
  const double exact = wanted.quantity * factor + l.rounding;
  double needed = rounded(exact);
  // What rounding lost is carried to the next take from this line. Three takes of 33.33333 come to
  // 33.3333, 33.3334 and 33.3333, together 100 and not 99.9999.
  l.rounding = exact - needed;
  // Nine loads of 20000 pounds are 3000 bushels, though each was rounded.
  const double roundings = (2.5 + (factor == 1 ? 0 : l.documents / 2.0)) / quantity_one;
  // Close enough counts as all that is open. Eight loads at 333.3333 leave 333.3336 of 3000
  // bushels; the ninth needs 333.3333, and as 0.0003 is below the 0.00065 allowed for 8 documents,
  // it takes the whole rest and leaves 0.
  if (std::fabs(needed - l.quantity) < roundings) needed = l.quantity;
  const bool gives_back = needed < 0;  // also on a line that waits for that, or has got too much
  const double served = below_zero || gives_back ? needed : std::min(needed, l.quantity);
  l.quantity = rounded(l.quantity - served);
  // Set to exactly 0 when all is served, because the loops compare with 0 and dividing by the
  // factor could leave a trace.
  wanted.quantity = served == needed ? 0 : (needed - served) / factor;
  found.push_back({l.number, served, theirs, l.is_pure});
}

void matching::pass(int from) {
  for (std::size_t n = 0; n < lines.size() && wanted.quantity != 0; ++n) {
    matched_line& l = lines[n];
    if (from && l.number != from) continue;
    const bool gives_back = wanted.quantity < 0;
    // What is open is tested before `fits`, so that a used-up line doesn't note a hurdle.
    if ((below_zero || gives_back || l.quantity > 0) && fits(l)) take(l);
  }
}

// False: nothing is left to be passed over.
bool matching::relax() {
  // Each call sets a flag whose hurdle can't be met again, or gives false, so the loop in
  // match_line comes to an end. With no hurdle left, other varieties are let in last, and all
  // other conditions fall with them.
  const hurdle passed = std::exchange(met, hurdle::none);
  if (passed == hurdle::lot)
    any_lot = true;
  else if (passed == hurdle::package)
    any_package = true;
  else if (passed == hurdle::location)
    any_location = true;
  else if (passed == hurdle::ship_date)
    any_ship_date = true;
  else if (by_specie || !rules.accepts)
    return false;
  else
    by_specie = any_lot = any_package = any_location = any_ship_date = true;
  return true;
}
}

double pure_factor(const matched_line& wanted, const matched_line& other) {
  const double have = wanted.is_pure ? 1 : wanted.pure_share, count = other.is_pure       ? 1
                                                                      : other.is_for_pure ? other.pure_share
                                                                                          : 0;
  // 100 pounds in bulk with a share of 0.8 take 80 from a line for pure live seed, and 160 from
  // one in bulk whose lot has 0.5. Where a share is unknown, the quantities count one for one.
  return have > 0 && count > 0 ? have / count : 1;
}

std::vector<serving> match_line(int db, std::vector<matched_line>& lines, const matched_line& wanted,
                                const match_rules& rules, bool* is_short) {
  *is_short = false;
  std::vector<serving> all;
  matched_line rest = wanted;
  // is_short is set as soon as the first round leaves a rest. If no line fits in the second
  // either, that rest is in none of the servings.
  for (const bool below_zero : {false, true}) {
    matching m{db, lines, rest, rules};
    m.below_zero = below_zero;
    m.served_before = all;
    // The named line goes below 0 before others, but only if it fits strictly, as is_named is off
    // in this round. What it met is forgotten, so that the pass over all lines starts anew.
    if (wanted.number && below_zero) m.pass(wanted.number);
    m.met = hurdle::none;
    do {
      if (wanted.number && !below_zero) m.pass(wanted.number);
      m.pass(0);
    } while (m.wanted.quantity != 0 && m.relax());
    all.insert(all.end(), m.found.begin(), m.found.end());
    rest.quantity = m.wanted.quantity;
    if (rest.quantity == 0) break;
    *is_short = true;
  }
  return all;
}

std::string quantity_text(double quantity) {
  char text[60];
  std::snprintf(text, sizeof text, "%.4f", quantity);
  return num_text_trim_zeros(text);
}

bool same_specie(int db, mlDMA variety, mlDMA other) {
  const auto specie = [db](mlDMA of) {
    return in_capitals(trimmed(seed_goods(of, db).variety_text(variety::text::specie)));
  };
  return variety == other || (variety && other && specie(variety) == specie(other));
}

seed_unit unit_of(const matched_line& l) {
  return {l.unit.unit.empty() ? "L" : l.unit.unit, SeparateHowpak(l.place).package};
}

double exact_quantity_for(int db, const matched_line& l, const serving& part) {
  double quantity = part.quantity;
  const quiet_units quiet;
  if (!part.unit.unit.empty()) to_uomf(&quantity, part.unit, unit_of(l), {l.lot ? l.lot : l.variety, db});
  // The line has got its lot since: 80 of pure live seed at a share of 0.8 go back as 100 in bulk.
  if (part.is_pure && !l.is_pure && l.pure_share > 0) quantity /= l.pure_share;
  return quantity;
}

double quantity_for(int db, const matched_line& l, const serving& part) {
  return std::round(exact_quantity_for(db, l, part) * quantity_one) / quantity_one;
}

// Only of pieces the package tells how much they are.
static std::string unit_in_word(const seed_unit& unit) {
  std::string word = unit.unit;
  if ((word.starts_with('U') || word.starts_with('E')) && !unit.package.empty()) word += '/' + unit.package;
  // Blanks would break the word apart, as served_in splits the text at them; unit_in turns them
  // back.
  std::ranges::replace(word, ' ', '_');
  return word;
}

static seed_unit unit_in(std::string word) {
  std::ranges::replace(word, '_', ' ');
  const std::size_t end = std::min(word.find('/'), word.size());
  return {word.substr(0, end), end < word.size() ? word.substr(end + 1) : ""};
}

std::string text_of(const served& s) {
  std::string text;
  for (const serving& part : s.by)
    if (part.quantity != 0)
      text += (text.empty() ? "" : " ") + std::to_string(part.number) +
              (part.split_from ? "<" + std::to_string(part.split_from) : "") + ":" +
              quantity_text(part.quantity) + unit_in_word(part.unit) + (part.is_pure ? "*" : "");
  return text.empty() ? "" : quantity_text(s.quantity) + "=" + text;
}

served served_in(const std::string& text) {
  // Without a "=" the whole text is read as the quantity, and words without a colon give no
  // servings, so "10" comes back as 10 served by nothing.
  served s{num_text_to_double(text.substr(0, text.find('=')).c_str())};
  std::istringstream words(text.substr(text.find('=') + 1));
  for (std::string word; words >> word;) {
    const std::size_t colon = word.find(':'), split = word.find('<');
    if (colon == word.npos) continue;
    const bool is_pure = word.ends_with('*');
    if (is_pure) word.pop_back();
    const std::size_t unit = std::min(word.find_first_not_of("0123456789.-", colon + 1), word.size());
    s.by.push_back({std::atoi(word.c_str()),
                    num_text_to_double(word.substr(colon + 1, unit - colon - 1).c_str()),
                    unit_in(word.substr(unit)), is_pure, split < colon ? std::atoi(&word[split + 1]) : 0});
  }
  return s;
}

bool gets_too_much(const record_buffer* before, const record_buffer* now, int ordered_field, int open_field) {
  for (int n = occ_count(now, open_field); n; --n) {
    const auto number = [n](const record_buffer* r, int field) {
      return num_text_to_double(occ_text(r, field, n));
    };
    const double ordered = number(now, ordered_field), was = number(before, open_field),
                 is = number(now, open_field);
    const auto excess = [&](double open) { return std::max(ordered < 0 ? open : -open, 0.0); };
    constexpr double rounding = 1.0 / quantity_one;
    // Of 10 ordered, 4 were open and now it is -1: the document took 5, which alone would have
    // left 5, so the excess of 1 is too much. Had 10 been open and now -2, the document alone
    // would account for the excess of 2, and the line passes.
    if (excess(is) > std::max(excess(was), excess(ordered - (was - is))) + rounding) return true;
  }
  return false;
}
