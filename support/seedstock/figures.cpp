/*
 * Adds up what a lot or variety has on hand, what open lines take or bring, and what is held back;
 * from these sums it tells whether a document wants too much and how a customer stands with his
 * allocation. Stock is read as fixed-point amounts and converted to one unit before it is added.
 * For a variety, stock_on_hand splits the stock by the states of its lots and get_inv_consignedf
 * puts the open lines on top; get_lot_committedf does both for one lot.
 */
#include "figures.h"

#include <map>
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "allocation_use.h"
#include "bookkit/company.h"
#include "grkit/lot_moves.h"
#include "grkit/packages.h"
#include "grkit/seasons.h"
#include "rightskit/rightskit.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "tables/name.h"
#include "tables/seed_customer.h"
#include "tables/seed_order.h"
#include "tables/variety.h"

namespace {
double fixed_quantity(amount q) { return static_cast<double>(q) / quantity_one; }

// What can't be converted becomes 0 and so drops out of the sum, rather than being added in the
// wrong unit.
double converted(double quantity, const seed_unit& from, const seed_unit& to, const seed_goods& of) {
  return to_uomf(&quantity, from, to, of) ? quantity : 0;
}

// Which packages and locations a figure is wanted of.
class place_filter {
 public:
  // The star is cut off and kept as a flag: "*:WH2" leaves ":WH2", "50LB:*" leaves "50LB". A lone
  // "*" leaves nothing wanted, which lets every place through.
  explicit place_filter(const std::string& asked)
      : any_package(asked.starts_with("*:")), any_location(asked.ends_with(":*")) {
    if (any_package)
      wanted = norm_package(asked.substr(1));
    else if (any_location)
      wanted = norm_package(asked.substr(0, asked.rfind(':')));
    else if (asked != "*")
      wanted = norm_package(asked);
  }
  bool has(const std::string& place) const {
    if (wanted.empty()) return true;
    // Without a colon find gives npos, from which substr would throw; the size makes the location
    // empty instead.
    const std::size_t colon = std::min(place.find(':'), place.size());
    if (any_location) return place.substr(0, colon).starts_with(wanted);
    if (wanted[0] != ':') return wanted.find(':') == wanted.npos || same_package(place, wanted);
    // Only a location is wanted here. ":WH2" takes a place without a package, but not "50LB
    // BAG:WH2", whose colon is at 8; "*:WH2" takes both.
    return (any_package || colon == 0) && same_package(place.substr(colon), wanted);
  }

 private:
  bool any_package, any_location;
  std::string wanted;
};

void add_to(std::vector<package_quantity>& list, const std::string& place, double quantity) {
  const auto same = std::ranges::find_if(
      list, [&](const package_quantity& p) { return !text_compare_nocase(p.place.c_str(), place.c_str()); });
  if (same == list.end())
    list.push_back({place, quantity});
  else
    same->quantity += quantity;
}

// Locations whose stock isn't for sale, whatever lot it is of.
double stopped_stock(const record_buffer* lot) {
  // get_setting is told one byte less than there is, so the zeroed last byte ends the list even
  // when it fills the buffer.
  char locations[500] = "";
  if (!get_setting(nullptr, 0, "STOPSALELOCATION", locations, sizeof locations - 1)) return 0;
  amount sum = 0;
  const int places = occ_count(lot, lot::text::place);
  for (int n = 1; n <= places; ++n) {
    const std::string location = SeparateHowpak(text_in(lot, lot::text::place, n)).location;
    if (!location.empty() && list_shares_item(locations, location.c_str()))
      sum += number_in(lot, lot::text::place_stock, n);
  }
  return fixed_quantity(sum);
}

// The first state that fits decides, so no lot counts twice: one with CNS and STP is only
// consigned. Stopped locations matter just for lots in none of these states. A lot to be left out
// is taken off on_hand, which already holds the variety's whole stock.
void add_lot(variety_figures& f, const seed_goods& lot, const seed_unit& unit, const char* left_out) {
  if (!lot.is_lot() || lot.has_status("DRM")) return;
  const double quantity = fixed_quantity(stock_of(lot));
  const auto in_unit = [&](double q) { return converted(q, {lot.unit(), own_package(lot)}, unit, lot); };
  if (quantity == 0) return;
  if (lot.has_status(left_out))
    f.on_hand -= in_unit(quantity);
  else if (lot.has_status("CNS,CTU"))
    f.consigned += in_unit(quantity);
  else if (lot.has_status("RJT,RTN"))
    f.rejected += in_unit(quantity);
  else if (lot.has_status("STP,STK,PRD"))
    f.non_saleable += in_unit(quantity);
  else if (const double stopped = stopped_stock(lot.record()); stopped != 0)
    f.non_saleable += in_unit(stopped);
}

// A line that names no unit is taken to be in the wanted one. Its lot, or else its variety,
// decides how it converts.
double in_unit(const open_line& l, const seed_unit& unit, goods_at_hand& goods) {
  return converted(l.quantity, {l.unit.unit.empty() ? unit.unit : l.unit.unit, l.unit.package}, unit,
                   goods[l.lot ? l.lot : l.variety]);
}
}

current_season::current_season()
    : year(crop_year(0)),
      all_committed(setting_is_on("INCLUDEALLCOMMITTED")),
      all_expected(setting_is_on("INCLUDEALLEXPECTED")) {}

// Each role has its own setting: with INCLUDEALLCOMMITTED alone, next year's committed lines
// count, but its expected ones don't.
bool current_season::has(const open_line& l, stock_role role) const {
  return l.crop_year <= year || (role == stock_role::commits ? all_committed : all_expected);
}

// The place narrows only the lines; on_hand stays that of the whole lot.
lot_figures get_lot_committedf(const seed_goods& lot, const std::string& asked_unit, const std::string& place,
                               const std::set<mlDMA>& without) {
  lot_figures f;
  if (!lot.is_lot()) return f;
  const place_filter places(place);
  const current_season now;
  // The package in the place also becomes that of the unit. A bare star names no package, so it is
  // blanked first.
  const seed_unit own{lot.unit(), own_package(lot)},
      unit{asked_unit.empty() ? own.unit : asked_unit, SeparateHowpak(place == "*" ? "" : place).package};
  f.on_hand = converted(fixed_quantity(stock_of(lot)), own, unit, lot);
  // Unlike in add_lot, these tests are independent: a lot with RJT and STP has its whole stock in
  // both figures.
  if (lot.has_status("RJT,RTN")) f.rejected = f.on_hand;
  if (lot.has_status("STP,STK,PRD")) f.non_saleable = f.on_hand;
  for (const stock_role role : {stock_role::commits, stock_role::expected}) {
    const bool commits = role == stock_role::commits;
    for (const open_line& l : lines_for(lot, role, without)) {
      if (!now.has(l, role) || !places.has(l.place)) continue;
      const double quantity = converted(l.quantity, l.unit, unit, lot);
      (commits ? f.committed : f.expected) += quantity;
      add_to(commits ? f.committed_in : f.expected_in, l.place, quantity);
    }
  }
  return f;
}

// on_hand is the variety's own stock field, not a sum over its lots; they only tell which part of
// it is held or left out.
variety_figures stock_on_hand(const seed_goods& of, const std::string& asked_unit, const char* left_out) {
  variety_figures f;
  const record_buffer* const variety = of.variety();
  if (!variety) return f;
  const seed_goods goods(variety);
  const seed_unit own{goods.unit(), own_package(goods)},
      unit{asked_unit.empty() ? own.unit : asked_unit, own.package};
  f.on_hand = converted(fixed_quantity(fixed_int(variety, variety::fixed::stock)), own, unit, goods);
  const int lots = occ_count_values(variety, variety::value::lots);
  for (int n = 1; n <= lots; ++n)
    add_lot(f, seed_goods(occ_value(variety, variety::value::lots, n), variety->database), unit, left_out);
  return f;
}

// Each consigned lot serves the orders that name it as far as it goes.
double committed_of_consigned(const open_lines& committing, const seed_unit& unit, int database) {
  // Wants are summed by lot before they are capped: two orders of 80 on a lot of 100 give min(160,
  // 100) = 100, where capping each alone would give 160.
  std::map<mlDMA, double> wanted;
  const current_season now;
  goods_at_hand by_address(database);
  for (const open_line& l : committing)
    if (l.lot && now.has(l, stock_role::commits) && by_address[l.lot].has_status("CNS,CTU") &&
        !by_address[l.lot].has_status("DRM"))
      wanted[l.lot] += in_unit(l, unit, by_address);
  double sum = 0;
  for (const auto& [address, quantity] : wanted) {
    const seed_goods& lot = by_address[address];
    const double there = converted(fixed_quantity(stock_of(lot)), {lot.unit(), own_package(lot)}, unit, lot);
    sum += std::max(std::min(quantity, there), 0.0);
  }
  return sum;
}

// An order for a consigned lot is in committed while its seed is in consigned, so available()
// would take it off twice without consigned_committed. With 100 on hand, all consigned, and 40 of
// it ordered: 100 - 40 - 100 + 40 = 0.
variety_figures get_inv_consignedf(const seed_goods& of, const std::string& asked_unit,
                                   const std::set<mlDMA>& without) {
  variety_figures f = stock_on_hand(of, asked_unit);
  const record_buffer* const variety = of.variety();
  if (!variety) return f;
  const seed_goods goods(variety);
  const seed_unit unit{asked_unit.empty() ? goods.unit() : asked_unit, own_package(goods)};
  const current_season now;
  goods_at_hand by_address(variety->database);
  const open_lines committing = lines_for(goods, stock_role::commits, without);
  for (const open_line& l : committing) {
    if (!now.has(l, stock_role::commits)) continue;
    const double quantity = in_unit(l, unit, by_address);
    f.committed += quantity;
    if (!l.lot) f.committed_loose += quantity;
  }
  f.consigned_committed = committed_of_consigned(committing, unit, variety->database);
  for (const open_line& l : lines_for(goods, stock_role::expected, without)) {
    if (l.kind != T_BQ || !l.is_told || !now.has(l, stock_role::expected)) continue;
    const double quantity = in_unit(l, unit, by_address);
    f.expected += quantity;
    if (!l.lot) f.expected_loose += quantity;
  }
  return f;
}

bool is_insufficient(const seed_goods& goods, const wanted_seed& wanted) {
  const seed_unit& unit = wanted.unit;
  // What the stored version took is put back before converting, while both are in the goods' own
  // unit.
  double there = fixed_quantity(stock_of(goods) + wanted.had);
  if (goods.has_class("NDP,OSM") || !FromLotUOMf(&there, unit, goods)) return false;
  const std::string place = unit.package.empty() ? "" : unit.package + ":*";
  // The documents in promised_by are left out, or this one's quantity would come off twice, as
  // promised and as wanted.
  const double promised = goods.is_lot()
                              ? get_lot_committedf(goods, unit.unit, place, wanted.promised_by).committed
                              : get_inv_consignedf(goods, unit.unit, wanted.promised_by).committed;
  // Half of the fourth decimal, so that rounding in doubles doesn't refuse an exact fit. With 10
  // there and 4 promised, 6 passes; 6.0001 leaves -0.0001 and is too much.
  constexpr double rounding = 0.00005;
  return there - promised - wanted.quantity <= -rounding;
}

void tell_insufficient(bool is_lot, const std::string& which) {
  const std::string told = is_lot ? "Lot has insufficient quantity" : "Item has insufficient quantity";
  show_alert(alert::refusal, (told + (which.empty() ? "" : "\r") + with_backslashes(which)).c_str());
}

// A lot's stock may be in several of these figures at once, and more states count than in add_lot:
// BRE and FOU as non-saleable, DMP as rejected.
held_stock LotNsRjCn(const seed_goods& of) {
  if (!of.is_lot()) {
    const variety_figures f = get_inv_consignedf(of);
    return {f.non_saleable, f.rejected, f.consigned};
  }
  held_stock held;
  if (of.has_status("DRM")) return held;
  const double quantity = fixed_quantity(stock_of(of));
  if (of.has_status("STK,STP,PRD,BRE,FOU")) held.non_saleable = quantity;
  if (of.has_status("RJT,DMP,RTN")) held.rejected = quantity;
  if (of.has_status("CNS,CTU")) held.consigned = quantity;
  return held;
}

// Held stock isn't taken off, unlike in available(): 100 on hand, 30 committed and 20 rejected
// give 70, not 50. More promised than there is gives less than zero, so compare with
// no_such_variety rather than test the sign.
double GetVarietyAvailable(const std::string& number) {
  const company_index by_number(0, T_ITEM, variety::table, variety::index::number);
  if (number.empty() || !by_number.handle) return no_such_variety;
  const seed_goods found(index_cursor(0, by_number.handle).is(number.c_str()).first());
  if (!found) return no_such_variety;
  const variety_figures f = get_inv_consignedf(found);
  return f.on_hand - f.committed;
}

// Without a variety or the customer's terms the defaults come back, with no unit. An empty
// allocated text leaves -1 too, while a 0 there is an allocation of nothing. Only seed orders of
// exactly this crop year count as ordered, whatever current_season would let in, and an order
// belongs to the first customer on it.
allocation GetAllocation(const seed_goods& of, mlDMA customer, std::uint16_t day, int year, mlDMA without) {
  allocation a;
  const record_buffer* const variety = of.variety();
  const record_ptr person(customer ? rcred(0, customer) : nullptr);
  const mlDMA terms_at = occ_value(person.get(), name::value::customer, 1);
  const record_ptr terms(terms_at ? rcred(0, terms_at) : nullptr);
  if (!variety || !terms) return a;
  if (!year) year = crop_year(day);
  const mlDMA own = head_of(variety)->address;
  const seed_goods goods(variety);
  const int line = occ_locate_value(terms.get(), seed_customer::value::rule_item, own);
  if (line && !text_in(terms.get(), seed_customer::text::allocated, line).empty()) {
    a.allocated = fixed_quantity(number_in(terms.get(), seed_customer::text::allocated, line));
    a.unit = text_in(terms.get(), seed_customer::text::rule_unit, line);
    if (a.unit.empty()) a.unit = std::string("L");
  } else {
    a.unit = goods.unit();  // the variety may have an allocation for everybody
  }
  goods_at_hand by_address(variety->database);
  for (const open_line& l : lines_for(goods, stock_role::commits, {without})) {
    if (l.kind != T_SEED_ORDER || l.crop_year != year) continue;
    const record_ptr order(rcred(0, l.document));
    if (occ_value(order.get(), seed_order::value::customer, 1) == customer)
      a.ordered += in_unit(l, {a.unit}, by_address);
  }

  // Invoices for substitutes use up the same allocation, so they are added to those for the
  // variety itself, in the same unit.
  a.invoiced = invoiced_to(customer, year, own, goods, a.unit);
  const int substitutes = occ_count_values(variety, variety::value::substitutes);
  for (int n = 1; n <= substitutes; ++n)
    a.invoiced +=
        invoiced_to(customer, year, occ_value(variety, variety::value::substitutes, n), goods, a.unit);
  return a;
}
