// Units, packages, places and quantities of the lines.
#include <cmath>
#include "alerts/alerts.h"
#include "grcond.h"
#include "grkit/lot_moves.h"
#include "grkit/packages.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/seed_units.h"
#include "seedstock/picking.h"
#include "tables/lot.h"

// What there is ---------------------------------------------------------------------------------------------

static amount in_unit_of_line(const sheet_fields& at, int line, amount stock) {
  return from_lot_uom(&stock, at.in_unit(line), at.goods(line)) ? std::max<amount>(stock, 0) : 0;
}

static amount stock_in_place(const sheet_fields& at, int line) {
  const seed_goods goods = at.goods(line);
  const std::string place = CombineHowpak(at.package.text(line), at.location.text(line));
  return goods.is_lot() ? stock_at(goods.record(), place) : 0;
}

amount on_hand(const sheet_fields& at, int line) {
  const amount there = stock_in_place(at, line);
  return in_unit_of_line(at, line, there ? there : stock_of(at.goods(line)));
}

seed_going_in going_in(const sheet_block& m) {
  seed_going_in all{.promised_by = {m.at.order.link()}};
  if (letters_of(m) & process::flags::unfinished) return all;
  const std::string stays = std::string(sheet_class::only_commits) + "," + sheet_class::only_value;
  for (int n = has_type(m, stays.c_str()) ? 0 : m.from.lines(); n; --n)
    if (!list_shares_item(m.from.classes.text(n).c_str(), stays.c_str()))
      all.add(m.from, n, m.from.in_units(n));
  return all;
}

// Units and packages ----------------------------------------------------------------------------------------

// What the lot costs or, of a load, what its contract says.
static double own_cost(const sheet_block& m, const sheet_fields& at, int line) {
  const bool is_load = m.screen->mode == receiving && &at == &m.to;
  return is_load ? cost_from_grower(m, at, line, m.at.contract.link()) : cost_of_goods(m, at, line);
}

// In that unit it has cost just that.
static bool costs_its_own(const sheet_block& m, const sheet_fields& at, int line, const std::string& unit) {
  const std::string now = at.unit.text(line);
  at.unit.put(unit, line);
  const bool is_own = at.cost.number(line) == std::llround(own_cost(m, at, line) * quantity_one);
  at.unit.put(now, line);
  return is_own;
}

// Before the package or unit was typed. It may hold more now, or less: then there are more bags, or another
// weight.
static bool let_all_out(const sheet_block& m, field typed, int line) {
  const former_text before(typed, line);
  const amount all = all_that_went_in(m, line);
  return all && all == m.to.quantity.quantity(line);
}

// What the clerk has told for the right unit already, while the wrong one stood there: all that he has typed
// since he told that. Where he has typed the cost, it says which unit he had in mind for it, and for what he
// has typed with it. Whoever empties a unit means the usual one.
struct told_figures {
  bool quantity, cost;
};
static told_figures told_for_right_unit(const sheet_fields& at, int line, bool is_emptied, double converted) {
  const double usual = cost_of_variety(at.goods(line), at.in_unit(line));
  const bool has_later_quantity = is_typed_after(at.quantity, at.unit, line);
  if (is_emptied || !is_typed(at.cost, line) || usual == 0)
    return {has_later_quantity, is_typed_after(at.cost, at.unit, line)};
  const bool fits = is_for_right_unit(at.unit_cost(line), converted, usual),
             is_earlier_cost = !is_typed_itself(at.cost, at.unit, line);
  if (is_earlier_cost) return {has_later_quantity || (fits && is_typed(at.quantity, line)), fits};
  return {fits && is_typed_itself(at.quantity, at.unit, line), fits};
}

// Further lots of what comes out were counted like this one while that had a wrong unit: now they are counted
// in the right one, unless that makes less sense of what somebody has told of them.
static void count_further_lots_alike(const sheet_block& m, int line, const std::string& before) {
  std::vector<int> alike;
  for (int n = m.to.lines(); n > line; --n)
    if (m.to.item.link(n) == m.to.item.link(line) && m.to.unit.text(n) == before && !is_typed(m.to.unit, n))
      alike.push_back(n);
  const double made_before = all_pounds(m.to);
  for (const int n : alike) m.to.unit.put(m.to.unit.text(line), n);
  const bool is_meant_so = is_for_right_unit(all_pounds(m.to), made_before, all_pounds(m.from));
  for (const int n : alike) {
    if (!is_meant_so)
      m.to.unit.put(before, n);
    else if (m.at.own_cost.empty(n))
      propose_costs(m, {n});
    m.to.extend(n);
  }
}

// The line is for the same goods in another unit: the quantity follows, and the cost per unit. Its own, or
// that of what went in, is found anew: a pound's, which has four decimals, wouldn't make a bushel's again.
// Packets for an acre hold as much of each component as is sown of that, others as much as they weigh.
int unit_field() {
  sheet_block& m = current_sheet();
  const int line = current_pws()->curline;
  sheet_fields& at = side_of(m, {current_pws()->curprompt});
  if (!m.screen || is_abandoned() || !was_edited() || !may_change(m) || !takes_unit(at.unit, line)) return 0;
  const std::string before = current_pws()->before_text;
  const bool is_emptied = at.unit.empty(line);
  put_if_empty(at.unit, usual_unit(m, at, line), line);
  const bool are_packets = m.screen->mode == composing && &at == &m.to;
  const packet_lines packets = are_packets ? packets_before(m) : packet_lines{};
  double quantity = at.in_units(line), cost = at.unit_cost(line);
  const amount former = at.quantity.quantity(line);
  if (!at.item.link(line) || before.empty()) return 0;
  std::vector<int> heirs = heirs_before(m, at.unit, line);  // also of what goes in
  if (&at == &m.to) std::erase_if(heirs, [line](int n) { return n != line; });
  told_figures told{};
  if (to_uomf(&quantity, {before, at.package.text(line)}, at.in_unit(line), at.goods(line), &cost)) {
    const bool is_own = costs_its_own(m, at, line, before);
    told = told_for_right_unit(at, line, is_emptied, cost);
    const bool lets_all_out = told.quantity && &at == &m.from && let_all_out(m, at.unit, line);
    const conversion of_cost(at.cost, line), of_quantity(at.quantity, line);
    const auto is_as_much = [&](amount round) {
      double back = static_cast<double>(round) / quantity_one;
      return to_uomf(&back, at.in_unit(line), {before, at.package.text(line)}, at.goods(line)) &&
             std::llround(back * quantity_one) == former;
    };
    at.convert_kept(quantity, line);
    if (!told.quantity)
      put_units(at.quantity, roundest(std::llround(quantity * quantity_one), is_as_much), line);
    if (of_cost.was_typed)
      cost = static_cast<double>(cost_in_unit(at.cost.number(line), {before, at.package.text(line)},
                                              at.in_unit(line), at.goods(line))) /
             quantity_one;
    if (!told.cost) at.put_cost(is_own ? own_cost(m, at, line) : cost, line);
    at.extend(line);
    if (const amount all = lets_all_out ? all_that_went_in(m, line) : 0) put_units(m.to.quantity, all, line);
    m.to.extend(line);
    inherit_anew(m, heirs);
    if (&at == &m.to && m.screen->mode == processing) count_further_lots_alike(m, line, before);
    if (m.screen->mode == receiving) correct_repeated(m, m.to.unit, line);
  }
  const bool holds_other = told.quantity || is_by_area(before) != is_by_area(at.unit.text(line));
  if (are_packets && holds_other) follow_packets(m, packets, packets_on(m));
  charge_field();
  spread_costs(m);
  return 0;
}

// "WH1,WH2": somebody who may only work there.
bool is_within_limit(const std::string& limit, const std::string& place) {
  const std::vector<std::string> allowed = get::split(limit, ',');
  return limit.empty() || std::ranges::any_of(allowed, [&](const std::string& one) {
           return !get::trimmed(one).empty() && get::holds(place, get::trimmed(one));
         });
}

// As many bags as before. Only "BULK" has no size: 1000 bags of that may have been pounds, and are when
// otherwise more came out than went in.
static void follow_package(const sheet_block& m, const sheet_fields& at, int line) {
  const std::string unit = at.unit.text(line).substr(0, 1), before = norm_package(current_pws()->before_text);
  if (unit != "U" && unit != "E") return;
  double quantity = at.in_units(line), cost = at.unit_cost(line);
  if (!to_uomf(&quantity, {unit, before}, at.in_unit(line), at.goods(line), &cost)) return;
  const conversion of_cost(at.cost, line);
  at.put_cost(cost, line);
  const bool had_no_size = ParseHowpak(package_meant(before, at.goods(line))).quantity.empty();
  if (&at != &m.to || before.empty() || !had_no_size || pounds_on(at, line) <= all_pounds(m.from)) return;
  put_units(at.quantity, std::llround(quantity * quantity_one), line);
  at.extend(line);
}

// Other seed comes out by its weight, for its bushel has other pounds, but in as many packages of the same
// kind.
amount on_other_side(const sheet_block& m, int line, amount went_in) {
  const seed_goods in = m.from.goods(line), out = m.to.goods(line);
  const seed_unit from = m.from.in_unit(line), to = m.to.in_unit(line), pounds{"L"};
  const bool is_weighed = m.from.item.link(line) != m.to.item.link(line) && !is_same_package(from, to) &&
                          !in.has_class("NSD") && !out.has_class("NSD");
  double quantity = static_cast<double>(went_in) / quantity_one;
  const bool is_known = is_weighed
                            ? to_uomf(&quantity, from, pounds, in) && to_uomf(&quantity, pounds, to, out)
                            : to_uomf(&quantity, from, to, in);
  return is_known ? std::llround(quantity * quantity_one) : 0;
}

// What is moved or bagged comes out as it went in, until somebody has told how much that was. What is graded
// or treated does so too, as long as it was proposed; where the lot was empty nothing was.
static void pass_quantity_on(const sheet_block& m, int line, amount before) {
  const bool is_same_goods = keeps_quantity(m, line),
             is_untold = before && m.to.quantity.quantity(line) == on_other_side(m, line, before),
             may_follow = !m.doc_address && !is_typed(m.to.quantity, line),
             is_first = may_follow && !before && m.to.quantity.empty(line) && copies_quantity(m) &&
                        comes_out(m, line);
  const bool follows =
      is_same_goods ? is_untold || may_follow : is_first || (is_untold && has_type(m, "4,A,I"));
  if (!follows) return;
  put_units(m.to.quantity, on_other_side(m, line, m.from.quantity.quantity(line)), line);
  m.to.extend(line);
}

amount all_that_went_in(const sheet_block& m, int line) {
  const quiet_units quiet;
  return m.screen->mode == processing && copies_quantity(m) && comes_out(m, line) && m.to.item.link(line)
             ? on_other_side(m, line, m.from.quantity.quantity(line))
             : 0;
}

// As much as there is of the lot, or lies in one of its places.
static bool is_all_of_a_place(const sheet_fields& at, int line, amount quantity) {
  const seed_goods lot = at.goods(line);
  if (quantity == in_unit_of_line(at, line, stock_of(lot))) return true;
  const column stocks(lot.record(), lot::text::place_stock);
  for (int n = lot.is_lot() ? stocks.lines() : 0; n; --n)
    if (quantity == in_unit_of_line(at, line, stocks.number(n))) return true;
  return false;
}

// All that lay in the place of the line was to go in: it is what lies in the right one. Where nothing lies
// the place was mistyped, and the quantity is still that of an earlier one.
static amount proposed_from_place(const sheet_block& m, int line, field typed) {
  if (m.doc_address || m.screen->mode != processing || (typed != m.from.package && typed != m.from.location))
    return 0;
  const former_text before(typed, line);
  const amount quantity = m.from.quantity.quantity(line),
               there = in_unit_of_line(m.from, line, stock_in_place(m.from, line));
  const bool is_proposed = there ? there == quantity : is_all_of_a_place(m.from, line, quantity);
  return is_proposed ? quantity : 0;
}

static void take_from_place(const sheet_block& m, int line, amount proposed) {
  const amount there = in_unit_of_line(m.from, line, stock_in_place(m.from, line));
  if (!proposed || !there || there == proposed) return;
  put_units(m.from.quantity, there, line);
  m.from.extend(line);
  if (m.to.item.link(line)) pass_quantity_on(m, line, proposed);
}

// The bin for all loads is another one now. Loads for which somebody has told a bin of their own stay there.
static void store_loads_elsewhere(const sheet_block& m) {
  for (int n = m.to.lines(); n; --n) {
    if (is_told_of_load(m, m.to.location, n)) continue;
    m.to.location.put("", n);
    offer_place(m, m.to, place_of_lot(m, m.to.lot().link(n)), n);
  }
  redisplay();
}

int package_field() {
  sheet_block& m = current_sheet();
  const int line = current_pws()->curline;
  sheet_fields& at = side_of(m, {current_pws()->curprompt});
  if (!m.screen || is_abandoned() || !was_edited() || !may_change(m)) return 0;
  if (m.load.place && m.load.place.is_current()) {
    store_loads_elsewhere(m);
    return 0;
  }
  const bool is_location = at.location.is_current(),
             packs = m.screen->mode == composing && &at == &m.to && !is_location;
  const packet_lines packets = packs ? packets_before(m) : packet_lines{};
  const amount proposed = proposed_from_place(m, line, {current_pws()->curprompt});
  const bool lets_all_out = !is_location && let_all_out(m, at.package, line);
  const std::string lay_there = at.location.text(line);
  const bool is_emptied = field{current_pws()->curprompt}.empty(line);
  if (!is_location) take_package(at.package, at.location, line);  // it may name a place, too
  if (is_emptied) offer_place_again(m, at, line);
  const std::string limit = limited_places(m);
  if (at.lot().link(line) && !at.location.empty(line) && !is_within_limit(limit, at.location.text(line))) {
    show_alert(alert::plain, ("You are limited to location(s) " + limit).c_str());
    field{current_pws()->curprompt}.go(line);
    return 0;
  }
  const bool tells_place = is_location || at.location.text(line) != lay_there;
  if (tells_place && !is_emptied && &at == &m.to) at.location.put_link(0, line);
  if (m.screen->mode == receiving) correct_repeated(m, {current_pws()->curprompt}, line);
  if (&at == &m.from) follow_place_of_seed(m);
  if (!is_location) {
    tell_if_unmeasured(at.in_unit(line), at.goods(line));
    follow_package(m, at, line);
  }
  if (const amount all = lets_all_out ? all_that_went_in(m, line) : 0) {
    put_units(m.to.quantity, all, line);
    m.to.extend(line);
  }
  take_from_place(m, line, proposed);
  if (packs) follow_packets(m, packets, packets_on(m));
  renew_packet(m);
  charge_field();  // bags of another size weigh something else
  spread_costs(m);
  renew_times(m);
  return 0;
}

// Quantities ------------------------------------------------------------------------------------------------

namespace {

// False: what comes out shall keep its cost.
bool moved_cost_typed(const sheet_block& m, int line) {
  const mlDMA lot = m.from.lot().link(line);
  if (!lot || !m.to.item.link(line)) return true;
  if (!ask_yes_no(message::caution, "Adjust cost of TO INVENTORY line(s)")) return false;
  for (int n = m.from.lines(); n; --n) {
    double cost = m.from.unit_cost(line);
    if (m.from.lot().link(n) == lot && m.to.item.link(n) &&
        to_uomf(nullptr, m.from.in_unit(line), m.to.in_unit(n), m.to.goods(n), &cost))
      m.to.put_cost(cost, n);
  }
  return true;
}
}

void pass_typed_costs_on(const sheet_block& m) {
  for (int n = 1; n <= m.from.lines(); ++n) {
    double cost = m.from.unit_cost(n);
    const bool is_same_lot = m.from.lot().link(n) && m.from.lot().link(n) == m.to.lot().link(n);
    if (is_same_lot && is_typed(m.from.cost, n) && m.at.own_cost.empty(n) &&
        to_uomf(nullptr, m.from.in_unit(n), m.to.in_unit(n), m.to.goods(n), &cost) &&
        std::llround(cost * quantity_one) != m.to.cost.number(n))
      moved_cost_typed(m, n);
  }
}

// Whoever empties a quantity means the usual one: what the template tells, what was weighed, or all that is
// written down, moved or bagged.
static void put_usual_quantity(const sheet_block& m, const sheet_fields& at, int line) {
  if (!at.quantity.empty(line) || !at.item.link(line)) return;
  if (&at == &m.from) {
    if (m.screen->mode == composing)
      put_packed_quantity(m, line);
    else if (m.begun_like && put_usual_back(at.quantity, line))
      return;  // as the template tells it
    else if (!m.doc_address)
      propose(m, line, false);
  } else if (m.screen->mode == receiving) {
    clean_load(m, line);
  } else if (has_type(m, "F")) {
    put_units(at.quantity, on_hand(at, line), line);
  } else if (const amount all = all_that_went_in(m, line)) {
    put_units(at.quantity, all, line);
  } else if (!m.doc_address) {
    propose_clean_seed(m, line);
  }
}

int quantity_field() {
  sheet_block& m = current_sheet();
  const field current{current_pws()->curprompt};
  sheet_fields& at = side_of(m, current);
  const int line = current_pws()->curline;
  const bool is_deleted = current_pws()->reqevent == field_event::delete_line;
  if (!m.screen || is_deleted || is_abandoned() || !was_edited() || !may_change(m)) return 0;
  const bool is_emptied = at.quantity.is_current() && at.quantity.empty(line);
  if (current == at.quantity) {
    tidy_seed_quantity(at.quantity, line);
    if (m.begun_like && &at == &m.from && !is_emptied) keep_usual(at.quantity, line);
    put_usual_quantity(m, at, line);
  }
  if (at.cost.is_current() && at.cost.empty(line)) offer_cost(m, at, line);
  at.extend(line);
  const bool is_from = &at == &m.from;
  const amount before = quantity_of(current_pws()->before_text);
  if (m.screen->mode == composing) {
    if (current == m.to.quantity) follow_packets(m, packets_before(m), packets_on(m));
    if (current == m.from.quantity) {
      renew_cost_of_more(m, at, line, before);
      if (!is_emptied) split_component(m, line);
    }
  } else if (is_from) {
    const std::vector<int> heirs = heirs_before(m, current, line);
    if (current == at.quantity) renew_cost_of_more(m, at, line, before);
    const bool passes_on = current != at.cost || !has_type(m, "7") || moved_cost_typed(m, line);
    if (passes_on) inherit_anew(m, heirs);
    if (passes_on && current == at.cost && !text_to_int64(current_pws()->before_text)) pass_cost_on(m, line);
    if (current != at.cost && m.to.item.link(line)) {
      pass_quantity_on(m, line, before);
      follow_clean_seed(m, line, before);
    }
  } else if (current == at.quantity) {
    inherit_anew(m, heirs_before(m, current, line));
  }
  charge_field();
  spread_costs(m);
  renew_times(m);
  add_up_loads(m);
  return 0;
}

// What lies on the scale, in the line's unit.
int weigh() {
  sheet_block& m = current_sheet();
  const field current{current_pws()->curprompt};
  const bool is_load =
      m.load.gross && (current == m.load.gross || current == m.load.tare || current == m.load.net);
  if (!m.screen || (current != m.from.quantity && current != m.to.quantity && !is_load)) return 0;
  if (!weigh_line(m, is_load ? m.to : side_of(m, current), current_pws()->curline, is_load)) return 0;
  return is_load ? weight_field() : quantity_field();
}

int show_stock() {
  sheet_block& m = current_sheet();
  const int line = current_pws()->curline;
  const sheet_fields& at = side_of(m, {current_pws()->curprompt});
  if (m.screen)
    inv_popup(seed_goods(at.item.link(line), m.database), at.unit.text(line), at.package.text(line));
  return 0;
}

int show_places() {
  sheet_block& m = current_sheet();
  const int line = current_pws()->curline;
  if (m.screen) lots_popup(seed_goods(side_of(m, {current_pws()->curprompt}).item.link(line), m.database));
  return 0;
}
