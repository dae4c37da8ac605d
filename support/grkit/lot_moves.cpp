#include "lot_moves.h"

#include <cmath>
#include <map>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "lot_costs.h"
#include "packages.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "tables/variety.h"

void add(cost_split& to, const cost_split& cents, int sign) {
  for (int c = 0; c < cost_category::count; ++c) to[c] += sign * cents[c];
}

namespace {
record_ptr locked(int db, mlDMA address, table_slot table) {
  return record_ptr(
      rcredlf(db, address, get_global_record()->tables[table][db ? db : current_database()].number));
}

// What happens to one lot, or to the loose stock of one variety, all lines together.
struct net_move {
  amount quantity = 0, taken_back = 0;  // of that: what the stored lines had moved
  cost_split cents = {}, cents_back = {};
  std::map<std::string, amount> places;
  bool in_history = false;  // a line of the document as it is now
  bool brings = false, brought = false;  // seed: the document, now and before

  bool is_nothing() const {
    const auto moves = [](const auto& place) { return place.second != 0; };
    return !quantity && cents == cost_split{} && brings == brought && std::ranges::none_of(places, moves);
  }
};

struct target {
  mlDMA lot, variety;
  auto operator<=>(const target&) const = default;
};

target target_of(const lot_move& m) { return {m.lot, m.lot ? 0 : m.variety}; }

struct posting {
  int db;
  const moving_document& document;
  std::map<target, net_move> net;

  void take(const lot_move&, int sign);
  bool post(const target&, const net_move&) const;
  bool post_to_lot(mlDMA, const net_move&) const;
  bool post_loose(mlDMA variety, const net_move&) const;
  void keep_history(record_buffer* lot, bool is_listed) const;
  void list_arrival(record_buffer* lot, const net_move&, const lot_costs&) const;
};

void posting::take(const lot_move& m, int sign) {
  net_move& n = net[target_of(m)];
  n.quantity += sign * m.quantity;
  add(n.cents, m.cents, sign);
  if (sign < 0) {
    n.taken_back -= m.quantity;
    add(n.cents_back, m.cents, sign);
  }
  const std::string place = norm_package(m.place);
  if (place.find(':') != std::string::npos) n.places[place] += sign * m.quantity;
  n.in_history |= sign > 0 && m.tells_origin;
  n.brings |= sign > 0 && m.quantity > 0;
  n.brought |= sign < 0 && m.quantity > 0;
}

bool refuse(const seed_goods& what) {
  show_alert(alert::warning, ("Inventory could not be posted for item " + what.number()).c_str());
  return false;
}

int line_of_place(const record_buffer* lot, const std::string& place) {
  const int lines = occ_count(lot, lot::text::place);
  int line = 1;
  while (line <= lines && !same_package(text_in(lot, lot::text::place, line), place)) ++line;
  return line;
}

// Package and location n, with what lies there. One that is empty goes; a shortage stays.
void move_places(record_buffer* lot, const std::map<std::string, amount>& places) {
  for (const auto& [place, quantity] : places) {
    if (!quantity) continue;
    const int line = line_of_place(lot, place);
    const amount now = number_in(lot, lot::text::place_stock, line) + quantity;
    if (now) {
      if (line > occ_count(lot, lot::text::place)) occ_put_text2(lot, lot::text::place, line, place.c_str());
      put_number_in(lot, lot::text::place_stock, line, now);
    } else {
      occ_delete(lot, lot::text::place, line);
      occ_delete(lot, lot::text::place_stock, line);
    }
  }
}

// As long as a lot has only one place, whatever was moved without telling where was moved there. Bags may
// have been filled out of it before any seed had come.
void move(record_buffer* lot, const net_move& n) {
  const bool has_rest = stock_without_place(lot) > 0;
  put_fixed_int(lot, lot::fixed::stock, fixed_int(lot, lot::fixed::stock) + n.quantity);
  move_places(lot, n.places);
  const bool is_there = !has_rest || stock_without_place(lot) < 0;  // or it was told meanwhile where all lies
  if (is_there && occ_count(lot, lot::text::place) == 1) place_rest(lot, text_in(lot, lot::text::place));
}

void posting::keep_history(record_buffer* lot, bool is_listed) const {
  if (!document.in_history) return;
  const int line = occ_locate_value(lot, lot::value::history_document, document.address);
  if (line && !is_listed) {
    occ_delete_value(lot, lot::value::history_document, line);
    occ_delete(lot, lot::text::history, line);
    occ_delete(lot, lot::text::history_date, line);
  } else if (is_listed) {
    // The first date may have been typed: no document stands behind that.
    const int entries = std::max(occ_count_values(lot, lot::value::history_document),
                                 occ_count(lot, lot::text::history_date));
    const int at = line ? line : entries + 1;
    occ_put_value(lot, lot::value::history_document, at, document.address);
    occ_put_text2(lot, lot::text::history, at, document.number.c_str());
    put_day_in(lot, lot::text::history_date, at, document.day);
  }
}

// The lot's part of the variety's stock, and its place in the variety's list. Both change only with the lot's
// lock, so the variety isn't locked where they are right already.
bool settle_with_variety(int db, record_buffer* lot) {
  const seed_goods goods(lot), counts_in(goods.variety());
  const record_buffer* const seen = counts_in.record();
  if (!seen) return refuse(goods);
  amount stock = fixed_int(lot, lot::fixed::stock);
  if (stock &&
      !to_uom(&stock, {goods.unit(), own_package(goods)}, {counts_in.unit(), own_package(counts_in)}, goods))
    return false;
  const amount change = stock - fixed_int(lot, lot::fixed::variety_stock);
  put_fixed_int(lot, lot::fixed::variety_stock, stock);
  const mlDMA address = head_of(lot)->address;
  const bool belongs = !goods.has_status("DRM");
  if (!change && (occ_locate_value(seen, variety::value::lots, address) != 0) == belongs) return true;

  const record_ptr variety = locked(db, head_of(seen)->address, T_ITEM);
  if (!variety) return refuse(goods);
  put_fixed_int(variety.get(), variety::fixed::stock,
                fixed_int(variety.get(), variety::fixed::stock) + change);
  const int listed = occ_locate_value(variety.get(), variety::value::lots, address);
  if (listed && !belongs) occ_delete_value(variety.get(), variety::value::lots, listed);
  if (!listed && belongs)
    occ_put_value(variety.get(), variety::value::lots,
                  occ_count_values(variety.get(), variety::value::lots) + 1, address);
  return rcwrt(db, variety.get());
}

// The variety to which the lot belonged before.
bool leave_variety(int db, record_buffer* lot, mlDMA former) {
  const seed_goods goods(former, db);
  const record_ptr variety = goods ? locked(db, head_of(goods.variety())->address, T_ITEM) : nullptr;
  if (!variety) return refuse(goods);
  const int listed = occ_locate_value(variety.get(), variety::value::lots, head_of(lot)->address);
  if (listed) occ_delete_value(variety.get(), variety::value::lots, listed);
  put_fixed_int(variety.get(), variety::fixed::stock,
                fixed_int(variety.get(), variety::fixed::stock) - fixed_int(lot, lot::fixed::variety_stock));
  put_fixed_int(lot, lot::fixed::variety_stock, 0);
  return rcwrt(db, variety.get());
}

// As long as none of these is left, the lot costs what it did before.
void posting::list_arrival(record_buffer* lot, const net_move& n, const lot_costs& costs) const {
  constexpr int list = lot::value::arrivals;
  if (const int listed = occ_locate_value(lot, list, document.address); listed && n.brought && !n.brings)
    occ_delete_value(lot, list, listed);
  if (!n.brings || n.brought) return;
  if (costs.stock <= 0) {
    while (const int last = occ_count_values(lot, list)) occ_delete_value(lot, list, last);
    const std::int64_t cost = std::llround(costs.whole_cost() * quantity_one);
    if (text_in(lot, lot::text::cost_before).empty()) put_number_in(lot, lot::text::first_cost, 1, cost);
    put_number_in(lot, lot::text::cost_before, 1, cost);
  }
  occ_put_value(lot, list, occ_count_values(lot, list) + 1, document.address);
}

bool posting::post_to_lot(mlDMA address, const net_move& n) const {
  const record_ptr lot = locked(db, address, T_LOT);
  if (!lot) return refuse(address);
  if (!n.is_nothing()) {
    lot_costs costs(lot.get());
    if (!costs.known) return false;
    list_arrival(lot.get(), n, costs);
    // One by one: a lot that is oversold by now costs what it did without the former lines.
    cost_split cents = n.cents;
    add(cents, n.cents_back, -1);
    costs.move(n.taken_back, n.cents_back);
    costs.move(n.quantity - n.taken_back, cents);
    costs.put_into(lot.get());
    move(lot.get(), n);
    // Stock that comes back into a dormant lot would be seen nowhere.
    std::string status = text_in(lot.get(), lot::text::status);
    if (fixed_int(lot.get(), lot::fixed::stock) && list_remove_items(status.data(), "DRM"))
      occ_put_text2(lot.get(), lot::text::status, 1, status.c_str());
    if (!settle_with_variety(db, lot.get())) return false;
  }
  keep_history(lot.get(), n.in_history);
  return rcwrt(db, lot.get());
}

bool posting::post_loose(mlDMA address, const net_move& n) const {
  if (n.is_nothing()) return true;
  const record_ptr variety = locked(db, address, T_ITEM);
  if (!variety) return refuse(address);
  lot_costs costs(variety.get());
  costs.move(n.quantity, n.cents);
  costs.put_into(variety.get());
  put_number_in(variety.get(), variety::text::loose_stock, 1,
                number_in(variety.get(), variety::text::loose_stock) + n.quantity);
  put_fixed_int(variety.get(), variety::fixed::stock,
                fixed_int(variety.get(), variety::fixed::stock) + n.quantity);
  return rcwrt(db, variety.get());
}

bool posting::post(const target& at, const net_move& n) const {
  return at.lot ? post_to_lot(at.lot, n) : post_loose(at.variety, n);
}

// Its lot's variety, and the master of a substitute. False: it moves nothing.
bool find_stock(int db, lot_move& m) {
  if (!m.lot && !m.variety) return false;
  const seed_goods goods(m.lot ? m.lot : m.variety, db);
  if (const record_buffer* variety = goods.variety()) m.variety = head_of(variety)->address;
  // Typed short, ":WH2" or "BAG:WH2", it is still the place where the lot lies.
  if (const packing p = SeparateHowpak(m.place); !p.location.empty())
    m.place =
        CombineHowpak(p.package.empty() ? own_package(goods) : package_meant(p.package, goods), p.location);
  return !goods.has_class("NDP,OSM");
}

lot_costs costs_without(const seed_goods& goods, const target& of, const std::vector<lot_move>& moved) {
  lot_costs costs(goods);
  for (const lot_move& m : moved)
    if (target_of(m) == of) costs.take_back(m.quantity, m.cents);
  return costs;
}

// What it is worth by what the lot costs without this document. When most of that has left again, the rest tells
// no cost any more: then as the lot costs now.
cost_split worth_without(int db, const lot_move& m, const std::vector<lot_move>& stored) {
  constexpr double most = 2;  // times as dear
  const seed_goods goods(m.lot ? m.lot : m.variety, db);
  const lot_costs now(goods), costs = costs_without(goods, target_of(m), stored);
  const auto worth = [](const lot_costs& c) { return static_cast<double>(total(c.worth)); };
  const bool is_likely = costs.stock > 0 && worth(costs) >= 0 &&
                         (now.stock <= 0 || worth(costs) * static_cast<double>(now.stock) <=
                                                most * worth(now) * static_cast<double>(costs.stock));
  return (is_likely ? costs : now).worth_of_part(m.quantity);
}

// A line that is filed again at its former cost comes like the lot only if it did so then, whatever that
// costs by now: what lies there may have come after it, at its cost.
bool comes_like_lot(int db, const lot_move& m, const std::vector<lot_move>& stored,
                    const std::vector<lot_move>& now) {
  const auto is_same_lot = [&](const lot_move& other) { return other.lot == m.lot; };
  const auto is_same_cost = [&](amount quantity, amount cents) {
    return quantity > 0 && cents > 0 &&
           std::abs(rounded_product(cents, m.quantity, quantity) - total(m.cents)) <=
               rounding_of_cost(m.quantity);
  };
  if (!m.lot || m.quantity <= 0 || m.at_own_cost || m.late.is_any()) return false;
  const bool goes_round =
      std::ranges::any_of(now, [&](const lot_move& l) { return is_same_lot(l) && l.quantity < 0; });
  if (goes_round) return false;
  const seed_goods lot(m.lot, db);
  const bool is_worthless = stock_of(lot) >= 0 && total(worth_of_stock(lot)) <= 0;
  if (is_worthless && std::ranges::none_of(stored, is_same_lot)) {
    constexpr amount many = 1000000;  // a lot that is emptied, or worth nothing, has only its last cost
    return is_same_cost(many * quantity_one, std::llround(unit_cost_of(lot) * money_one * many));
  }
  amount quantity = stock_of(lot), cents = total(worth_of_stock(lot));
  for (const lot_move& s : stored) {
    if (!is_same_lot(s)) continue;
    if (is_same_cost(s.quantity, total(s.cents))) return s.like_lot;
    quantity -= s.quantity;
    cents -= total(s.cents);
  }
  return is_same_cost(quantity, cents);
}

// Whether the lot was empty when the document first came into it.
bool fills_empty_lot(int db, const lot_move& m, mlDMA document, const std::vector<lot_move>& stored) {
  const seed_goods lot(m.lot, db);
  if (!m.lot || m.quantity <= 0) return false;
  const bool was_there =
      std::ranges::any_of(stored, [&](const lot_move& s) { return s.lot == m.lot && s.quantity > 0; });
  return was_there ? occ_value(lot.record(), lot::value::arrivals, 1) == document : stock_of(lot) <= 0;
}

// What a document brings into that lot at a cost of its own.
struct paid_seed {
  amount quantity = 0;
  cost_split cents = {};

  paid_seed(const std::vector<lot_move>& lines, const target& lot) {
    for (const lot_move& l : lines) {
      if (l.at_own_cost || l.quantity <= 0 || target_of(l) != lot) continue;
      quantity += l.quantity;
      add(cents, posted_cents(l));
    }
  }
  bool is_any() const { return total(cents) > 0; }
};

// A line that moves at the lot's own cost takes what it took before, as long as it is the same. Into an empty
// lot it comes at the cost of the seed that it comes with; where that has gone from the document, at what the
// lot cost before.
void fill_own_cost(int db, lot_move& m, mlDMA document, const std::vector<lot_move>& stored,
                   const std::vector<lot_move>& now, std::vector<lot_move>& stored_ones) {
  const paid_seed beside(now, target_of(m)), former(stored, target_of(m));
  if ((beside.is_any() || former.is_any()) && fills_empty_lot(db, m, document, stored)) {
    const seed_goods lot(m.lot, db);
    m.cents =
        beside.is_any()
            ? split_like(rounded_product(total(beside.cents), m.quantity, beside.quantity), beside.cents)
            : split_cents(
                  rounded_product(number_in(lot.record(), lot::text::cost_before), m.quantity, units_in_cent),
                  lot);
    return;
  }
  const auto same = std::ranges::find_if(stored_ones, [&](const lot_move& s) {
    return s.at_own_cost && s.quantity == m.quantity && target_of(s) == target_of(m);
  });
  if (same == stored_ones.end()) {
    m.cents = worth_without(db, m, stored);
    return;
  }
  m.cents = same->cents;
  stored_ones.erase(same);
}
}

double lots_cost_without(const seed_goods& lot, const std::vector<lot_move>& moved) {
  const target of = {head_of(lot.record())->address, 0};
  const bool is_other = std::ranges::any_of(moved, [&](const lot_move& m) { return target_of(m) == of; });
  return is_other && stock_of(lot) > 0 ? costs_without(lot, of, moved).whole_cost() : unit_cost_of(lot);
}

bool post_lot_move(int db, const moving_document& document, const std::vector<lot_move>& stored,
                   std::vector<lot_move>& now) {
  return all_or_nothing(db, [&] {
    posting all{db, document};
    for (const lot_move& m : stored)
      if (m.lot || m.variety) all.take(m, -1);
    std::vector<lot_move> at_own_cost = stored;
    constexpr amount largest = 1000000000000 * quantity_one;
    for (lot_move& m : now) {
      if (m.quantity > largest || m.quantity < -largest) {
        show_alert(alert::plain, "This quantity is too large.");
        return false;
      }
      if (!find_stock(db, m)) continue;
      if (m.at_own_cost) fill_own_cost(db, m, document.address, stored, now, at_own_cost);
      m.like_lot |= comes_like_lot(db, m, stored, now);
      all.take(m, 1);
    }
    return std::ranges::all_of(all.net, [&](const auto& one) { return all.post(one.first, one.second); });
  });
}

amount late_part(const lot_move& m, amount more) {
  return m.late.is_any() && m.quantity ? rounded_product(more, m.late.quantity, m.quantity) : 0;
}

amount stock_at(const record_buffer* lot, const std::string& place) {
  return number_in(lot, lot::text::place_stock, line_of_place(lot, place));
}

amount stock_without_place(const record_buffer* lot) {
  amount rest = fixed_int(lot, lot::fixed::stock);
  for (int n = occ_count(lot, lot::text::place_stock); n > 0; --n)
    rest -= number_in(lot, lot::text::place_stock, n);
  return rest;
}

std::vector<stocked_place> stocked_places(const record_buffer* lot) {
  std::vector<stocked_place> places;
  const int most = occ_count(lot, lot::text::place);
  for (int n = 1; n <= most; ++n)
    if (const amount stock = number_in(lot, lot::text::place_stock, n))
      places.push_back({text_in(lot, lot::text::place, n), stock});
  if (const amount rest = stock_without_place(lot); rest || places.empty()) places.push_back({"", rest});
  return places;
}

void place_rest(record_buffer* lot, const std::string& place) {
  move_places(lot, {{place, stock_without_place(lot)}});
}

bool take_elsewhere(int db, mlDMA address, amount quantity, const two_places& places) {
  const record_ptr lot = locked(db, address, T_LOT);
  if (!lot) return refuse(address);
  move_places(lot.get(), {{places.wrong, quantity}, {places.right, -quantity}});
  return rcwrt(db, lot.get());
}

void take_back(record_buffer* lot, amount quantity, const std::string& place) {
  put_fixed_int(lot, lot::fixed::stock, fixed_int(lot, lot::fixed::stock) - quantity);
  if (place.find(':') != place.npos) move_places(lot, {{norm_package(place), -quantity}});
}

bool settle_lot(int db, mlDMA address, mlDMA former_variety) {
  return all_or_nothing(db, [&] {
    const record_ptr lot = locked(db, address, T_LOT);
    if (!lot) return false;
    if (former_variety && former_variety != occ_value(lot.get(), lot::value::variety, 1) &&
        !leave_variety(db, lot.get(), former_variety))
      return false;
    // Its cost may be for a package or a thousand seeds, which are something else now. Its worth stays.
    lot_costs costs(lot.get());
    if (costs.known && costs.stock > 0) {
      costs.move(0, {});
      costs.put_into(lot.get());
    }
    return settle_with_variety(db, lot.get()) && rcwrt(db, lot.get());
  });
}
