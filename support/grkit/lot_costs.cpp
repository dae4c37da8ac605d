/*
 * Keeps the worth of a stock in cents and its cost for a unit, both by category. A lot_costs is
 * read from the record when it is made, changed by move, take_back or put_whole_cost, and reaches
 * the record only through put_into. Beside it, lot_move goes to text and back, so that a corrected
 * line can start from the cents it took before. The split functions divide an amount among the
 * categories without losing a cent.
 */
#include "lot_costs.h"

#include <cmath>
#include <numeric>
#include <sstream>
#include "packages.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "tables/variety.h"

namespace {
constexpr double one = quantity_one;

// Where a lot keeps the cost of each category.
constexpr int cost_fields[cost_category::count] = {
    lot::text::other_cost, lot::text::cost_m,         lot::text::cost_n,         lot::text::cost_o,
    lot::text::cost_p,     lot::text::cost_q,         lot::text::cost_treatment, lot::text::cost_royalty,
    lot::text::cost_tests, lot::text::cost_packaging, lot::text::cost_handling,  lot::text::cost_market};

// The classes of items and lines that bring a cost of one kind.
constexpr std::pair<const char*, int> classes_of[] = {{"L", cost_category::seed},
                                                      {"M", cost_category::m},
                                                      {"N", cost_category::n},
                                                      {"O", cost_category::o},
                                                      {"P", cost_category::p},
                                                      {"Q", cost_category::q},
                                                      {"CHM,TRT,J", cost_category::treatment},
                                                      {"ROY", cost_category::royalty},
                                                      {"TST", cost_category::tests},
                                                      {"PKG,PAK", cost_category::packaging},
                                                      {"HND", cost_category::handling},
                                                      {"MCA", cost_category::market}};

// Rounds to 4 decimals. A price that rounds to 0 empties the field.
void put_price(record_buffer* r, int field, double price) {
  const amount fixed = std::llround(price * one);
  occ_put_text2(r, field, 1, fixed ? std::to_string(fixed).c_str() : "");
}

// Seed itself has what the other categories leave of the whole cost: a lot entered by hand names nothing
// else.
std::array<double, cost_category::count> stored_costs(const record_buffer* lot) {
  std::array<double, cost_category::count> costs;
  // With a unit cost of 0.50, treatment 0.04 and royalty 0.06, seed gets 0.40. The field
  // other_cost isn't read: put_into writes it, but here seed is always the rest.
  double rest = number_in(lot, lot::text::unit_cost) / one;
  for (int c = cost_category::m; c < cost_category::count; ++c) {
    costs[c] = number_in(lot, cost_fields[c]) / one;
    rest -= costs[c];
  }
  costs[cost_category::seed] = rest;
  return costs;
}
}

lot_costs::lot_costs(const seed_goods& of) {
  if (of.is_lot())
    read_lot(of);
  else if (of)
    read_loose(of.variety());
}

// Without a known conversion it stops early: the stock is set, but costs and worth stay 0. So
// known must be asked before anything is put back.
void lot_costs::read_lot(const seed_goods& of) {
  const record_buffer* lot = of.record();
  stock = fixed_int(lot, lot::fixed::stock);
  // A cost of 1 is sent through the conversion and comes back as the factor. If the lot's cost is
  // for a thousand seeds and a pound has 200 thousand, cost_units is 200.
  double cost = 1;
  known = FromLotCostf(&cost, {of.unit(), own_package(of)}, of);
  if (!known) return;
  cost_units = cost;
  per_unit = stored_costs(lot);
  for (double& c : per_unit) c *= cost_units;
  // A cost for a thousand seeds has too few decimals for a pound. Another one may have been typed since.
  const double exact = number_in(lot, lot::text::stock_cost) / one;
  // With 200 cost units, 2.5130 a pound is 0.0126 a thousand, which would read back as 2.5200. The
  // exact cost counts while unit_cost still says 0.0126; once somebody types 0.0130 there, it is
  // passed over.
  if (exact != 0 && std::llround(exact / cost_units * one) == number_in(lot, lot::text::unit_cost))
    put_whole_cost(exact);
  // Comes after the exact cost is in place, because a lot without stored worth is valued by
  // per_unit.
  const bool is_told = occ_count(lot, lot::text::worth) > 0;
  for (int c = 0; c < cost_category::count; ++c)
    worth[c] = is_told ? number_in(lot, lot::text::worth, c + 1)
                       : std::llround(per_unit[c] * static_cast<double>(stock) / one * money_one);
}

// Loose stock has no categories, so everything stands in the first. An empty worth is worked out
// from the unit cost, while a stored 0 counts as it is.
void lot_costs::read_loose(const record_buffer* variety) {
  stock = number_in(variety, variety::text::loose_stock);
  per_unit[0] = number_in(variety, variety::text::unit_cost) / one;
  worth[0] = text_in(variety, variety::text::loose_worth).empty()
                 ? std::llround(per_unit[0] * static_cast<double>(stock) / one * money_one)
                 : number_in(variety, variety::text::loose_worth);
}

double lot_costs::whole_cost() const { return std::accumulate(per_unit.begin(), per_unit.end(), 0.0); }

// Its categories in proportion.
void lot_costs::put_whole_cost(double cost) {
  // From 0.40 and 0.10 to a whole of 0.60 gives 0.48 and 0.12. Without a cost before there is no
  // proportion, and the first category takes it all.
  const double before = whole_cost();
  if (before == 0) {
    per_unit = {cost};
    return;
  }
  for (double& c : per_unit) c *= cost / before;
}

cost_split lot_costs::worth_of_part(amount quantity) const {
  cost_split part;
  // Taken from the worth, not from the rounded unit cost, so the whole stock takes along exactly
  // its cents: of 3 units worth 10.00, one takes 3.33 and three take 10.00. Without stock only the
  // cost for a unit is left to go by.
  for (int c = 0; c < cost_category::count; ++c)
    part[c] = stock > 0 ? rounded_product(worth[c], quantity, stock)
                        : std::llround(per_unit[c] * static_cast<double>(quantity) / one * money_one);
  return part;
}

void lot_costs::move(amount quantity, const cost_split& cents) {
  for (int c = 0; c < cost_category::count; ++c) worth[c] += cents[c];
  stock += quantity;
  // A lot that is sold out, or whose worth fell below 0, keeps its last cost for a unit. Otherwise
  // the average is new: 100 units worth 50.00 and 100 more for 70.00 make 0.60 each.
  if (stock <= 0 || total(worth) < 0) return;
  for (int c = 0; c < cost_category::count; ++c)
    per_unit[c] = static_cast<double>(worth[c]) / money_one / (static_cast<double>(stock) / one);
}

void lot_costs::take_back(amount quantity, const cost_split& cents) {
  cost_split back = {};
  add(back, cents, -1);
  move(-quantity, back);
}

// Writes costs and worth but not the quantity of the stock, which the caller has to file himself.
void lot_costs::put_into(record_buffer* r) const {
  if (!seed_goods(r).is_lot()) {
    put_price(r, variety::text::unit_cost, whole_cost());
    put_number_in(r, variety::text::loose_worth, 1, total(worth));
    return;
  }
  double whole = 0;
  for (int c = 0; c < cost_category::count; ++c) {
    put_price(r, cost_fields[c], per_unit[c] / cost_units);
    // Summed before rounding, so the stored categories may differ from unit_cost in the last
    // decimal. stored_costs leaves that difference to seed.
    whole += per_unit[c] / cost_units;
    put_number_in(r, lot::text::worth, c + 1, worth[c]);
  }
  put_price(r, lot::text::unit_cost, whole);
  // The 0 empties the field where the unit cost is exact enough, so that no old exact cost stays
  // behind.
  put_price(r, lot::text::stock_cost, cost_units > 1 ? whole_cost() : 0);
}

amount total(const cost_split& cents) { return std::accumulate(cents.begin(), cents.end(), amount{}); }

amount posted_by(const lot_move& m) { return total(m.cents) + m.late.cents; }

cost_split posted_cents(const lot_move& m) { return split_like(posted_by(m), m.cents); }

// A quantity of 100 like the lot, with 25.00 for seed and 1.20 for treatment, at place A 1,
// becomes "1000000= 0:2500 6:120 @A 1". One mark at most is written, own cost before the others.
// The place stands last because it may contain blanks. stored_move reads this form, so both change
// together.
std::string lot_move::as_text() const {
  if (!variety && !lot) return "";
  std::string text = std::to_string(quantity) + (at_own_cost     ? "*"
                                                 : like_lot      ? "="
                                                 : at_usual_cost ? "~"
                                                                 : "");
  for (int c = 0; c < cost_category::count; ++c)
    if (cents[c]) text += " " + std::to_string(c) + ":" + std::to_string(cents[c]);
  if (!lot) text += " V:" + std::to_string(variety);
  if (late.is_any()) text += " L:" + std::to_string(late.quantity) + ":" + std::to_string(late.cents);
  return place.empty() ? text : text + " @" + place;
}

lot_move stored_move(mlDMA variety, mlDMA lot, const std::string& text) {
  // Without text nothing was moved, so the lot is left out; the variety stays if a lot was named.
  // A "V:" in the text replaces the variety given here.
  lot_move m{lot || !text.empty() ? variety : 0, text.empty() ? 0 : lot};
  const std::size_t at = text.find(" @");
  if (at != text.npos) m.place = text.substr(at + 2);
  // The place is cut off first, or its words would be read as categories.
  std::istringstream words(text.substr(0, at));
  std::string word;
  words >> word;
  m.at_own_cost = word.ends_with('*');
  m.like_lot = word.ends_with('=');
  m.at_usual_cost = word.ends_with('~');
  m.quantity = text_to_int64(word.c_str());
  while (words >> word) {
    const std::size_t colon = word.find(':');
    const char* const behind = word.c_str() + colon + 1;
    if (word[0] == 'V')
      m.variety = std::strtoull(behind, nullptr, 10);
    else if (word[0] == 'L')
      m.late = {text_to_int64(behind), text_to_int64(word.c_str() + word.rfind(':') + 1)};
    else if (const int c = std::atoi(word.c_str()); c >= 0 && c < cost_category::count)
      m.cents[c] = text_to_int64(behind);
  }
  return m;
}

// True only if the line counted packages when it was filed and still does, of the same size, and
// they moved one for one. A quantity of 0 doesn't count.
bool is_in_lots_packages(const filed_quantity& filed, const seed_unit& now, const seed_goods& lot) {
  return counts_packages(now.unit) && counts_packages(lot.unit()) && filed.quantity &&
         filed.moved == filed.quantity && filed.unit.unit == now.unit &&
         same_package(filed.unit.package, now.package);
}

// The stored move must still be contained in the lot's stock and worth, since it is taken out of
// both below. Without one, or when the line changes from in to out, the quantity is valued like a
// new one.
cost_split worth_of(const seed_goods& goods, amount quantity, const lot_move* stored) {
  const lot_costs costs(goods);
  if (!stored || !stored->quantity || (stored->quantity < 0) != (quantity < 0))
    return costs.worth_of_part(quantity);
  const bool is_less = std::abs(quantity) < std::abs(stored->quantity);
  // What the line had before keeps its old cents, and only the rest is valued by the lot of today.
  // From -100 to -60 keeps 60 hundredths of them; from -100 to -120 keeps all and values 20 more.
  const amount kept = is_less ? quantity : stored->quantity;
  cost_split cents = costs.worth_of_part(quantity - kept);
  // Where the lot costs what it did, a corrected line costs just what a new one would.
  const amount stock_before = costs.stock - stored->quantity;
  for (int c = 0; c < cost_category::count; ++c) {
    cents[c] += rounded_product(stored->cents[c], kept, stored->quantity);
    if (stock_before <= 0) continue;
    // Of 6 units worth 1.00 a line took 1 for 0.17. Corrected to 2 it comes to 0.17 + 0.17, but a
    // new line would take 0.33. A cent of difference is rounding and gives way; more means that
    // the lot's cost has changed, and the old cents stand.
    const amount at_once = rounded_product(costs.worth[c] - stored->cents[c], quantity, stock_before);
    if (std::abs(at_once - cents[c]) <= 1) cents[c] = at_once;
  }
  return cents;
}

std::optional<int> category_of(const char* classes) {
  // The order of classes_of decides when several fit: "PKG,TST" is tests, which stands before
  // packaging.
  for (const auto& [codes, category] : classes_of)
    if (list_shares_item(classes, codes)) return category;
  return std::nullopt;
}

// Each category in proportion, and what rounding leaves goes to the largest of them.
cost_split split_like(amount cents, const cost_split& pattern) {
  cost_split split = {};
  const amount whole = total(pattern);
  // A pattern that sums to 0 gives no proportion, so seed takes everything.
  if (!whole) {
    split[cost_category::seed] = cents;
    return split;
  }
  int largest = 0;
  for (int c = 0; c < cost_category::count; ++c) {
    split[c] = rounded_product(cents, pattern[c], whole);
    if (std::abs(pattern[c]) > std::abs(pattern[largest])) largest = c;
  }
  // 100 cents over three equal parts give 33 each, and the cent that is left goes to the first of
  // the largest: 34, 33, 33. So the parts sum to the amount.
  split[largest] += cents - total(split);
  return split;
}

// What is left of the lot's worth without these lines. Sales may have taken some of that since.
static cost_split worth_beside(const lot_costs& costs, mlDMA lot, const std::vector<lot_move>& own) {
  cost_split others = costs.worth;
  for (int c = 0; c < cost_category::count; ++c) {
    for (const lot_move& m : own)
      if (m.lot == lot) others[c] -= m.cents[c];
    // Done after all own lines are off, so that no category enters the proportion with a negative
    // share.
    others[c] = std::max<amount>(others[c], 0);
  }
  return others;
}

cost_split split_cents(amount cents, const seed_goods& goods, const char* classes,
                       const std::vector<lot_move>& own) {
  cost_split split = {};
  // The class of the line goes before that of the variety. Only when neither names a category is
  // the amount divided like the lot's worth.
  const std::optional<int> of_line = category_of(classes);
  const std::optional<int> only =
      of_line ? of_line : category_of(goods.variety_text(variety::text::classes).c_str());
  if (only) {
    split[*only] = cents;
    return split;
  }
  const lot_costs costs(goods);
  const mlDMA lot = goods.is_lot() ? head_of(goods.record())->address : 0;
  const bool has_own =
      lot && std::ranges::any_of(own, [&](const lot_move& m) { return m.lot == lot && total(m.cents); });
  // Only the proportion matters here. A million units are asked for because the cents of a single
  // one would round small categories away.
  return split_like(cents,
                    has_own ? worth_beside(costs, lot, own) : costs.worth_of_part(quantity_one * 1000000));
}

amount stock_of(const seed_goods& goods) {
  return goods.is_lot() ? fixed_int(goods.record(), lot::fixed::stock)
                        : number_in(goods.variety(), variety::text::loose_stock);
}

cost_split worth_of_stock(const seed_goods& goods) { return lot_costs(goods).worth; }

double unit_cost_of(const seed_goods& goods) {
  const lot_costs costs(goods);
  // Without a stock to divide by, the last known cost answers.
  if (costs.stock <= 0 || total(costs.worth) < 0) return costs.whole_cost();
  return static_cast<double>(total(costs.worth)) / money_one / (static_cast<double>(costs.stock) / one);
}

std::optional<double> lot_cost(const seed_goods& goods) {
  const seed_goods variety(goods.variety());
  double cost = static_cast<double>(number_in(variety.record(), variety::text::standard_cost)) / one;
  // The standard cost is for the variety's unit and is converted to the one the lot's cost is for.
  // No cost and no conversion both give nothing, never 0.
  if (cost == 0 || !ToLotCostf(&cost, {variety.unit(), own_package(variety)}, goods)) return std::nullopt;
  return cost;
}

// The cost is for one unit of the stock. When it can't be converted, the record stays untouched.
bool put_lot_cost(record_buffer* lot, double cost) {
  lot_costs costs(lot);
  if (!costs.known) return false;
  costs.put_whole_cost(cost);
  costs.put_into(lot);
  return true;
}
