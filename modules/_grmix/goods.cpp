// The variety and lot of a line. Whoever fills one, by hand, from a template, a bill or a mix, does it here.
#include <cmath>
#include "alerts/alerts.h"
#include "grkit/pure_seed.h"
#include "grmix.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/seed_units.h"
#include "seedstock/picking.h"
#include "seedstock/varieties.h"
#include "tables/lot.h"
#include "tables/variety.h"

namespace {

struct line_accounts {
  composite_account account, offset;
};

line_accounts usual_accounts(const blend_block& m, const blend_side& at, const seed_goods& goods) {
  const composite_account stock = account_of_goods(m, goods),
                          adjustment = m.adjustment_account.account
                                           ? m.adjustment_account
                                           : account_on(goods, variety::accounts::cost);
  return &at == &m.from ? line_accounts{adjustment, stock} : line_accounts{stock, adjustment};
}

void put_accounts(const blend_block& m, const blend_side& at, int line) {
  const line_accounts usual = usual_accounts(m, at, at.goods(line));
  if (!at.account.link(line)) at.account.put_account(usual.account, line);
  if (!at.offset.link(line)) at.offset.put_account(usual.offset, line);
}

// But for what somebody has told of the seed that he takes: that holds for the right lot, too.
void put_component_tests(const blend_block& m, const seed_goods& lot, int line) {
  const blend_side& at = m.from;
  const typed_cells his({at.purity, at.germination, at.hard}, line);
  const seed_tests tests = tests_before(m.working_record, lot);
  put_tests(at, tests, line);
  if (lot.is_lot() && tests.purity == 0 && tests.germination == 0)
    at.purity.put(lot.text(lot::text::untested), line);
  his.put(line);
  fit_inert(at, tests, line);
}
}

seed_tests tests_of(const seed_goods& lot) {
  const seed_test purity = purity_test(lot);
  const germination grows = germination_of(lot);
  const auto part = [&](int field) {
    return purity.lot ? static_cast<double>(number_in(purity.lot, field, purity.line)) / 10000 : 0;
  };
  return {.purity = part(lot::text::purity),
          .germination = grows.total,
          .hard = grows.hard,
          .weed = part(lot::text::weed_seed),
          .other = part(lot::text::other_crop),
          .inert = part(lot::text::inert),
          .hard_inert = part(lot::text::hard_inert)};
}

void fill_line(const blend_block& m, const blend_side& at, mlDMA variety, mlDMA lot, int line,
               const std::string& place) {
  const bool is_component = &at == &m.from;
  put_goods(at, variety, lot, line);
  const seed_goods goods = at.goods(line);
  at.no_seed.put(goods.has_class("NSD") ? "Y" : "", line);
  if (!is_component && line > 1) put_if_empty(at.unit, at.unit.text(), line);
  put_if_empty(at.unit, goods.unit(), line);
  offer_package(at.package, at.location, goods, place, line);
  put_accounts(m, at, line);
  if (!is_component) return;
  put_component_tests(m, goods, line);
  if (at.cost.empty(line)) put_own_cost(m, at, line);
}

void fill_emptied(const blend_block& m, const blend_side& at, int line) {
  const mlDMA variety = at.item.link(line), lot = at.lot().link(line);
  if (!variety || !field{current_pws()->curprompt}.empty(line)) return;
  if (&at == &m.to && line == 1) put_if_empty(at.unit, m.from.unit.text());
  fill_line(m, at, variety, lot, line, place_of_lot(m, lot));
}

// The field -------------------------------------------------------------------------------------------------

namespace {

// A mix that was worked out for so many acres isn't sown as thick as its variety usually is: it goes by
// weight.
bool is_mix_for_acres(const blend_block& m, const blend_side& at, int line) {
  return &at == &m.to && line == 1 && !at.item.link() && is_by_area(at.unit.text()) &&
         m.at.acres.quantity() && m.from.lines() && !m.keeps_shares;
}

// A lot that is made here is kept in the unit of its line. That is the unit of what goes in, or of the first
// finished lot; also in place of the one in which a wrong variety is usually counted.
std::string unit_of_finished(const blend_block& m, int line) {
  const std::string own = m.to.unit.text(line), first = line > 1 ? m.to.unit.text() : m.from.unit.text();
  const seed_goods before = m.to.goods(line);
  const bool is_another = before && !get::same_text(get::before(current_pws()->edit_text, '.'),
                                                    before.variety_text(variety::text::number));
  const bool is_usual = own == before.unit() && !is_typed(m.to.unit, line);
  return own.empty() || (is_another && is_usual && !first.empty()) ? first : own;
}

bool take_goods(blend_block& m, const blend_side& at, int line, seed_choice& choice) {
  const bool is_component = &at == &m.from;
  // A finished lot is named, or made, but never picked from a list that opens by itself.
  const bool names_lot = get::holds(current_pws()->edit_text, ".");
  const bool is_open = letters_of(m) & (process::flags::unfinished | process::flags::bill_of_materials);
  const mlDMA before = choice.variety;
  const seed_goods former = at.goods(line);
  const bool is_counted = former ? !at.quantity.empty(line) && at.unit.text(line) != former.unit()
                                 : !at.quantity.empty(line) || is_typed(at.unit, line);
  const std::string unit = is_component                    ? at.unit.text(line)
                           : is_mix_for_acres(m, at, line) ? "L"
                                                           : unit_of_finished(m, line);
  const seed_pick how{.with_lots = true,
                      .moves_stock = is_component ? !is_open : names_lot,
                      .unit = unit,
                      .keeps_unit = !is_component};
  if (!pick_goods(m, at, line, how, choice)) return false;
  // 20 bags are 20 bags of the right variety
  const auto is_in_lots_unit = [&] {
    return former.is_lot() && is_in_unit_of_lot({choice.lot, m.database}, unit, !at.quantity.empty(line));
  };
  if (is_component && !is_counted && (choice.variety != before || is_in_lots_unit()))
    at.unit.put("", line);
  else if (choice.variety != before)
    at.unit.put(unit, line);
  return true;
}

// What somebody has told of a line while other goods stood there by mistake holds for the right ones, too.
struct told_line {
  packing place;
  std::string cost;  // of a component
  line_accounts booked;
};

told_line told_on(const blend_side& at, int line) {
  const auto told = [&](field f) { return is_typed(f, line) ? f.text(line) : ""; };
  const auto booked = [&](field f) { return is_typed(f, line) ? f.account(line) : composite_account{}; };
  return {{told(at.package), told(at.location)}, told(at.cost), {booked(at.account), booked(at.offset)}};
}

// What stood on the line before it gets other goods.
struct former_line {
  seed_choice goods;
  told_by_weight by_weight;
  std::string unit;
  bool is_mix_for_acres;
  told_line told;
  typed_over_line over;
  bool is_whole;                   // what comes out is all that there is
  bool may_be_slip;                // the goods, typed over others that may be typed again

  bool was_slip(const seed_choice& now) const {
    return may_be_slip && now.variety == over.before.variety && now.lot == over.before.lot;
  }
};

former_line note_former(blend_block& m, const blend_side& at, int line) {
  m.typed_over.note(at.columns(), line);
  const typed_over_line& over = m.typed_over;
  return {.goods = {at.item.link(line), at.lot().link(line)},
          .by_weight = note_by_weight(at, line),
          .unit = at.unit.text(line),
          .is_mix_for_acres = is_mix_for_acres(m, at, line),
          .told = told_on(at, line),
          .over = over,
          .is_whole = gets_all(m),
          .may_be_slip = over.is_of(at.columns(), line, over.before.variety, over.before.lot)};
}

void keep_told(const blend_block& m, const blend_side& at, int line, const former_line& before,
               const seed_choice& now) {
  const told_line& told = before.told;
  const bool is_another_variety = now.variety != before.goods.variety;
  if (is_another_variety || now.lot != before.goods.lot) {
    const bool is_bagged = at.unit.text(line).starts_with('U');
    const packing place = &at == &m.from
                              ? place_to_take_from(told.place, {now.lot, m.database}, now.place, is_bagged)
                              : told.place;
    at.cost.put(told.cost, line);
    at.package.put(place.package, line);
    at.location.put(place.location, line);
  }
  if (!is_another_variety) return;
  at.account.put_account(told.booked.account, line);
  at.offset.put_account(told.booked.offset, line);
}

// Seed is told as pure live seed where that above it is. In place of other seed it is told as that was.
void mark_pure(const blend_block& m, int line, mlDMA variety, mlDMA former) {
  const field mark = m.from.is_pls;
  const auto is_seed = [&](mlDMA v) { return v && !seed_goods(v, m.database).has_class("NSD"); };
  if (!is_seed(variety))
    mark.put("", line);
  else if (line > 1 && !is_seed(former))
    put_if_empty(mark, mark.text(line - 1), line);
}

void warn_of_stock(const seed_goods& finished) {
  if (finished.is_lot() && stock_of(finished))
    show_alert(alert::refusal, "This lot already has a Quantity on Hand\nThe calculated germ may change");
}

}

// The first component was the wrong one: so is what was to come of it, until somebody has told something
// else, and how the finished lots were counted like it.
void forget_finished(const blend_block& m, mlDMA component, const std::string& unit) {
  if (m.to.lines() < 2 && m.to.item.link() == component && !m.to.lot().link()) {
    put_goods(m.to, 0, 0, 1);
    for (const field account : {m.to.account, m.to.offset}) account.put_account({});
  }
  if (m.to.unit.text() != unit) return;
  for (int n = std::max(m.to.lines(), 1); n; --n)
    if (m.to.unit.text(n) == unit && !is_typed(m.to.unit, n)) m.to.unit.put("", n);
}

// Another finished lot may come in other bags, and of another component there may be more in one: what comes
// out is still all that there is.
static void renew_finished(const blend_block& m, const blend_side& at, int line, const former_line& before,
                           mlDMA variety) {
  const bool is_component = &at == &m.from;
  const bool is_another = before.goods.variety && variety != before.goods.variety;
  if (is_component && line == 1 && is_another) forget_finished(m, before.goods.variety, before.unit);
  const bool is_all = before.is_whole && (is_component || line == 1) && !is_told_by_finished(m);
  if (before.is_mix_for_acres || is_all) m.to.quantity.put("");
}

// The clerk has emptied the field: nothing of that seed goes in, or comes out. A quantity stays to be given a
// variety.
static void take_seed_off(const blend_side& at, int line) {
  put_goods(at, 0, 0, line);
  put_tests(at, {}, line);
  for (const field f : {at.unit, at.package, at.location, at.is_pls, at.cost, at.no_seed}) f.put("", line);
  for (const field f : {at.account, at.offset}) f.put_account({}, line);
  line_field();
}

// Enter on an empty line.
static void leave_list(const blend_block& m, const blend_side& at) {
  if (moves_on()) (&at == &m.from ? m.to.item : m.at.shares_kept).go();
}

int item_field() {
  blend_block& m = current_blend();
  const int line = current_pws()->curline;
  if (!m.screen || current_pws()->reqevent == field_event::delete_line) return 0;
  const blend_side& at = side_of(m, {current_pws()->curprompt});
  const bool was_refused =
      m.item_refused.where && m.item_refused.where == at.item && m.item_refused.line == line;
  if (is_abandoned()) {
    if (was_edited() && !at.item.link(line)) m.item_refused = {at.item, line};
    return 0;
  }
  if (!was_edited() && !was_refused && !star_typed()) {
    if (!at.item.link(line)) leave_list(m, at);
    return 0;
  }
  if (!may_change(m)) return 0;
  const former_line before = note_former(m, at, line);
  seed_choice choice = before.goods;
  if (!take_goods(m, at, line, choice)) return 0;
  if (!choice.variety) {
    if (before.goods.variety) take_seed_off(at, line);
    leave_list(m, at);
    return 0;
  }
  const bool was_slip = before.was_slip(choice);
  renew_finished(m, at, line, before, choice.variety);
  keep_told(m, at, line, before, choice);
  if (was_slip) before.over.put_back(at.columns(), line);
  if (was_slip && &at == &m.from) at.cost.put_amount(before.over.before.price, line);
  if (&at == &m.from) mark_pure(m, line, choice.variety, before.goods.variety);
  fill_line(m, at, choice.variety, choice.lot, line, choice.place);
  put_by_weight(at, before.by_weight, line);
  if (choice.lot) CheckProhibited(choice.lot, m.at.name.link());
  current_pws()->lower(flag::jump);  // it is for him to decide
  if (&at == &m.to) warn_of_stock(at.goods(line));
  line_field();
  m.typed_over.keep(at.columns(), line);
  return 0;
}
