// The field for the variety and its lot, on both sides, and what these bring onto the sheet.
#include "grcond.h"
#include "grkit/packages.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/seed_units.h"
#include "prompt_entry.h"
#include "seedstock/picking.h"
#include "tables/lot.h"
#include "tables/variety.h"

int first_filled(const sheet_fields& at) {
  int n = 1;
  while (n < at.lines() && !at.item.link(n)) ++n;
  return n;
}

bool is_in_list_of(field column) {
  const PWS* const task = current_pws();
  const prompt_entry* const current = task->entry(task->curprompt);
  return current && column && current->group_head == task->entry(column)->group_head;
}

seed_goods first_load(const sheet_block& m) { return m.to.goods(first_filled(m.to)); }

void offer_place(const sheet_block& m, const sheet_fields& at, const std::string& place, int line) {
  const bool is_load = m.screen->mode == receiving && &at == &m.to;
  const mlDMA variety = at.item.link(line);
  if (is_load) {
    put_if_empty(at.location, m.load.place.text(), line);
    put_if_empty(at.package, package_in_contract(m, variety), line);
  }
  offer_package(at.package, at.location, at.goods(line), place, line);
  if (is_load) put_if_empty(at.location, place_in_contract(m, variety, m.at.contract.link()).location, line);
}

// Loads are weighed.
std::string usual_unit(const sheet_block& m, const sheet_fields& at, int line) {
  const bool is_load = m.screen->mode == receiving && &at == &m.to;
  return !at.item.link(line) ? "" : is_load ? "L" : at.goods(line).unit();
}

namespace {

void fill_line(sheet_block& m, const sheet_fields& at, const std::string& place, int line) {
  const bool is_load = m.screen->mode == receiving && &at == &m.to;
  put_if_empty(at.unit, usual_unit(m, at, line), line);
  offer_place(m, at, place, line);
  if (at.cost.empty(line)) {
    offer_cost(m, at, line);
    if (is_load) at.put_cost(cost_from_grower(m, at, line, m.at.contract.link()), line);
  }
  put_accounts(m, at, line);
}

// A market write-down counts for all that there is. By how much is told, and holds for the right lot, too,
// when a wrong one was picked.
struct write_down {
  bool is_all = false;
  std::string told;
};
write_down written_down(const sheet_block& m, int line) {
  if (!has_type(m, "F")) return {};
  return {m.to.quantity.quantity(line) == on_hand(m.to, line), m.to.cost.text(line)};
}

void propose_write_down(const sheet_block& m, const write_down& before, int line) {
  if (!has_type(m, "F")) return;
  m.to.offset.put_account(adjustment_for(m, m.to, line), line);
  if (m.to.quantity.empty(line) || before.is_all) put_units(m.to.quantity, on_hand(m.to, line), line);
  m.to.cost.put(before.told, line);
  m.to.extend(line);
}

// Also before it is finished a sheet may name the lot that will come out of it.
bool moves_stock(const sheet_block& m, const sheet_fields& at, int line) {
  const bool names_lot = &at == &m.to && get::holds(current_pws()->edit_text, ".");
  return (names_lot || !(letters_of(m) & process::flags::unfinished)) && !has_type(m, "S") &&
         !list_shares_item(at.classes.text(line).c_str(), "S");
}

// Packets are counted as the lot is that stands there: they follow the right one.
bool has_offered_unit(const sheet_block& m, const sheet_fields& at, int line) {
  return m.screen->mode == composing && &at == &m.to && at.item.link(line) && !is_typed(at.unit, line);
}

// In which unit a lot is kept that is made here: loads are weighed, and a further lot of what comes out above
// is kept like that one.
std::string unit_of_new_lot(const sheet_block& m, const sheet_fields& at, int line) {
  const std::string unit = has_offered_unit(m, at, line) ? "" : at.unit.text(line);
  if (!unit.empty() || &at != &m.to) return unit;
  if (m.screen->mode == receiving) return "L";
  const std::string typed = get::before(current_pws()->edit_text, '.');
  const bool is_further =
      line > 1 && get::same_text(typed, at.goods(line - 1).variety_text(variety::text::number));
  return is_further ? at.unit.text(line - 1) : "";
}

// The package that stays when another lot is named. Ten totes that are moved come out as ten totes, whatever
// the lot is packed in into which they go; and loads come as their contract says.
std::string kept_package(const sheet_block& m, const sheet_fields& at, int line) {
  const std::string unit = at.unit.text(line), package = at.package.text(line);
  if (&at != &m.to) return "";
  if (m.screen->mode == receiving && !at.item.link(line)) {
    const std::string typed = get::before(current_pws()->edit_text, '.');
    return package_in_contract(m, get::find_exact(T_ITEM, variety::index::number, typed));
  }
  if (m.screen->mode == receiving)
    return told_packing({package, at.location.text(line)}, at.goods(line), unit, false).package;
  const bool is_counted = m.screen->mode == processing && unit.starts_with('U') && !at.quantity.empty(line);
  return is_counted ? package : "";
}

// The FROM lines whose seed goes into the TO line: those of its variety, of several the one beside it, else
// that of another variety there, else all. Some processes propose nothing that comes out, but it is their
// seed all the same.
std::vector<int> seed_gone_into(const sheet_block& m, int line) {
  const auto goes_in = [&](int n) {
    return m.from.item.link(n) && (comes_out(m, n) || !m.from.goods(n).has_class("NSD"));
  };
  std::vector<int> same, all;
  for (int n = 1; n <= m.from.lines(); ++n) {
    if (!goes_in(n)) continue;
    all.push_back(n);
    if (m.from.item.link(n) == m.to.item.link(line)) same.push_back(n);
  }
  const bool is_beside = goes_in(line) && (same.empty() || std::ranges::count(same, line));
  if (is_beside) return {line};
  return same.empty() ? all : same;
}

// "": in several places.
std::string place_of_seed(const sheet_block& m, int line) {
  const std::vector<int> lines = seed_gone_into(m, line);
  const std::string place = lines.empty() ? "" : m.from.location.text(lines[0]);
  const bool is_one = std::ranges::all_of(lines, [&](int n) { return m.from.location.text(n) == place; });
  return is_one ? place : "";
}

// What somebody has told of a line himself. It holds for the right goods, too, when others were named by
// mistake.
struct told_terms {
  packing place = {};
  std::string unit = {}, cost = {};  // per unit
  composite_account account = {}, offset = {};
};

// Seed that goes in lies in a package at a place: whoever tells the package means that place, too.
packing told_place(const sheet_block& m, const sheet_fields& at, int line) {
  const bool has_package = is_typed(at.package, line),
             has_location = is_typed(at.location, line) || (&at == &m.from && has_package);
  return {has_package ? at.package.text(line) : "", has_location ? at.location.text(line) : ""};
}

bool has_told_cost(const sheet_block& m, const sheet_fields& at, int line) {
  if (m.screen->mode == receiving) return is_told_of_load(m, at.cost, line);
  if (&at == &m.to) return !m.at.own_cost.empty(line);
  return is_typed(at.cost, line);
}

told_terms terms_told(const sheet_block& m, const sheet_fields& at, int line) {
  if (!at.item.link(line))
    return {.place = told_place(m, at, line), .cost = is_typed(at.cost, line) ? at.cost.text(line) : ""};
  const auto told_in = [&](field f) { return is_typed(f, line) ? f.account(line) : composite_account{}; };
  return {.place = told_place(m, at, line),
          .unit = at.unit.text(line),
          .cost = has_told_cost(m, at, line) ? at.cost.text(line) : "",
          .account = told_in(at.account),
          .offset = told_in(at.offset)};
}

// `picked`: the place that was picked with the goods, or their main one.
void put_told(const sheet_block& m, const sheet_fields& at, int line, const told_terms& told,
              const std::string& picked) {
  const seed_goods goods = at.goods(line);
  if (!goods) return;
  const std::string unit = at.unit.empty(line) ? goods.unit() : at.unit.text(line);
  const bool is_bagged = unit == told.unit && unit.starts_with('U');
  const packing place =
      &at == &m.from ? place_to_take_from(told.place, goods, picked, is_bagged) : told.place;
  put_if_empty(at.package, place.package, line);
  put_if_empty(at.location, place.location, line);
  at.cost.put(told.cost, line);
  if (!at.account.link(line)) at.account.put_account(told.account, line);
  if (!at.offset.link(line)) at.offset.put_account(told.offset, line);
}

// What stands on a line before other goods are named there, and what becomes of it then.
struct former_terms {
  bool has_usual_unit, has_offered_unit;
  std::string package;
  told_terms told;
};

former_terms terms_on(const sheet_block& m, const sheet_fields& at, int line) {
  return {at.unit.text(line) == at.goods(line).unit(), has_offered_unit(m, at, line),
          kept_package(m, at, line), terms_told(m, at, line)};
}

// Another lot of the same variety may be kept in another unit. Loads are weighed, whatever their lot is kept
// in.
bool is_in_lots_unit(const sheet_block& m, const sheet_fields& at, int line) {
  const bool has_quantity = m.doc_address || is_typed(at.quantity, line);
  return m.screen->mode == processing && !is_typed(at.unit, line) &&
         is_in_unit_of_lot(at.goods(line), at.unit.text(line), has_quantity);
}

void renew_terms(const sheet_block& m, const sheet_fields& at, int line, const seed_choice& before,
                 const seed_choice& now, const former_terms& former) {
  if (now.variety == before.variety && now.lot == before.lot) return;
  told_terms told = former.told;
  for (const field f : {at.package, at.location}) f.clear(line);
  if (now.variety != before.variety) {
    const bool is_load = m.screen->mode == receiving && &at == &m.to;  // it is in pounds, or as somebody told
    if (before.variety && !is_load && (at.quantity.empty(line) || former.has_usual_unit))
      at.unit.put("", line);
    for (const field f : {at.account, at.offset}) f.put_account({}, line);
    if (m.screen->mode == composing) told.place = {};  // another packet has its own size
    if (is_load && !is_typed(at.cost, line)) told.cost.clear();  // that was the price of the load above
  } else {
    if (former.has_offered_unit && former.has_usual_unit) at.unit.put("", line);
    if (!former.package.empty()) at.package.put(former.package, line);
  }
  at.cost.put("", line);
  put_told(m, at, line, told, now.place);
  if (&at == &m.to && at.cost.empty(line)) m.at.own_cost.put("", line);
}

// Nothing: none were picked. Else the place that was picked with them.
std::optional<std::string> take_goods(sheet_block& m, const sheet_fields& at, int line) {
  const seed_choice before{at.item.link(line), at.lot().link(line)};
  const former_terms former = terms_on(m, at, line);
  const seed_pick how{.with_lots = true,
                      .moves_stock = moves_stock(m, at, line),
                      .unit = unit_of_new_lot(m, at, line),
                      .package = former.package,
                      .keeps_unit = m.screen->mode == receiving,
                      .package_filter = m.screen->mode == composing && &at == &m.from
                                            ? m.to.goods(1).variety_text(variety::text::second_package)
                                            : ""};
  seed_choice now = before;
  if (!pick_goods(m, at, line, how, now)) return {};
  current_pws()->lower(flag::jump);
  const bool was_slip = m.typed_over.is_of(at.columns(), line, now.variety, now.lot),
             is_same_variety = before.lot && now.variety == before.variety;
  at.item.put_link(now.variety, line);
  at.lot().put_linked("", now.lot, line);
  if (!was_slip && is_same_variety && former.has_usual_unit && is_in_lots_unit(m, at, line))
    at.unit.put("", line);
  renew_terms(m, at, line, before, now, former);
  if (was_slip) {
    m.typed_over.put_back(at.columns(), line);
    at.cost.put_amount(m.typed_over.before.price, line);
    m.typed_over = {};
  }
  return now.place;
}

// Enter there leads to the other list, if that stands below.
void leave_empty_line(const sheet_block& m, const sheet_fields& at) {
  const field below = (&at == &m.from ? m.to : m.from).item;
  if (moves_on() && below > at.item) below.go();
}

// A new lot lies nowhere yet: it is put where the seed lies that goes into it, and follows that until
// somebody tells another place. So long the value of its location, which no record keeps, isn't 0.
void place_new_lot(const sheet_block& m, int line) {
  const mlDMA lot = m.to.lot().link(line);
  const bool is_new = lot && place_of_lot(m, lot).empty();
  if (is_new) put_if_empty(m.to.location, place_of_seed(m, line), line);
  m.to.location.put_link(is_new && m.to.location.text(line) == place_of_seed(m, line), line);
}

// What hung on the goods of a line before others are named there.
struct former_goods {
  mlDMA variety = 0;
  std::string location;              // of goods that were proposed: another lot of them lies there, too
  std::vector<int> heirs;            // TO lines that cost what went into them
  bool is_all_that_went_in = false;  // what comes out: nobody has told how much that is
  // Of a FROM line
  std::string unit;
  proposed_line proposed;
  bool is_as_packed = false;  // it is as much as the packets need
  bool is_cleaned = false;    // what comes out is what a sample has told
  // Of a TO line
  bool is_place_told = false;
  std::vector<repeated_cell> loads;
  write_down down;
  packet_lines packets;
  seed_goods first_load;
};

// Of an inoculant, named by mistake, that was nothing.
bool lets_all_out(const sheet_block& m, int line) {
  return m.to.item.link(line) && m.to.quantity.quantity(line) == all_that_went_in(m, line);
}

void let_all_out(const sheet_block& m, int line) {
  const bool is_empty_lot = m.from.item.link(line) && !m.from.quantity.quantity(line);
  if (const amount all = all_that_went_in(m, line))
    put_units(m.to.quantity, all, line);
  else if (is_empty_lot && !is_typed(m.to.quantity, line))
    m.to.quantity.put("", line);
  m.to.extend(line);
}

former_goods note_former_seed_in(sheet_block& m, int line) {
  const sheet_fields& at = m.from;
  m.typed_over.note(at.columns(), line);
  return {.variety = at.item.link(line),
          .heirs = all_heirs(m),
          .is_all_that_went_in = lets_all_out(m, line),
          .unit = at.unit.text(line),
          .proposed = proposed_by(m, line),
          .is_as_packed = has_packed_quantity(m, line),
          .is_cleaned = is_clean_seed(m, line)};
}

former_goods note_former_seed_out(sheet_block& m, int line) {
  const sheet_fields& at = m.to;
  former_goods f{.variety = at.item.link(line),
                 .location = was_typed(at.item, line) ? "" : at.location.text(line),
                 .heirs = all_heirs(m),
                 .is_all_that_went_in = lets_all_out(m, line),
                 .is_place_told = is_typed(m.to.location, line),
                 .loads = repeated_below(m, line),
                 .down = written_down(m, line),
                 .packets = packets_on(m),
                 .first_load = first_load(m)};
  const bool is_heir = std::erase(f.heirs, line);
  if (m.typed_over.note(at.columns(), line) && is_heir)
    m.typed_over.before.price = 0;  // it follows what goes in
  return f;
}

// What was left of a component in pounds tells nothing of bags that are typed in its place.
bool is_counted(const sheet_block& m, mlDMA variety) {
  return seed_goods(variety, m.database).has_class("NSD");
}

// Other seed goes in: what followed from the former goes. A quantity that somebody has typed stays.
void forget_seed_in(const sheet_block& m, int line, const former_goods& before) {
  const mlDMA now = m.from.item.link(line);
  const bool changes_kind =
      m.screen->mode == composing && before.variety && is_counted(m, before.variety) != is_counted(m, now);
  if (now != before.variety && (before.is_as_packed || changes_kind) && !is_typed(m.from.quantity, line))
    m.from.quantity.put("", line);
  take_proposal_back(m, before.proposed, line);
}

// What comes out is counted like what goes in, unless somebody has told its unit. So it is when the right lot
// turns out to be kept in another one.
void count_seed_out_alike(const sheet_block& m, int line, const former_goods& before) {
  if (m.from.item.link(line) != before.variety) return;
  for (int n = m.to.lines(); n; --n) {
    if (m.to.unit.text(n) != before.unit || is_typed(m.to.unit, n)) continue;
    if (seed_gone_into(m, n) == std::vector{line}) m.to.unit.put(m.from.unit.text(line), n);
  }
}

// What goes in brings with it what its process lets come out, and what that costs. On a filed sheet somebody
// has seen to that, unless it is all that is missing of what is moved, or nothing comes out at all.
void follow_seed_in(const sheet_block& m, int line, const former_goods& before) {
  const bool is_new = !m.doc_address, composes = m.screen->mode == composing,
             is_missing = copies_quantity(m) ? !m.to.item.link(line) && all_others_come_out(m, line)
                                             : !m.to.item.link(first_filled(m.to));
  count_seed_out_alike(m, line, before);
  if (!composes && (is_new || is_missing || before.proposed.other_side))
    propose(m, line, before.proposed.other_side && before.proposed.came_out);
  if (before.is_all_that_went_in) let_all_out(m, line);
  if (before.is_cleaned) propose_clean_seed_anew(m, line);
  follow_place_of_seed(m);
  if (composes && m.from.quantity.empty(line)) put_packed_quantity(m, line);
  inherit_anew(m, before.heirs);
  pass_cost_on(m, line);
  if (is_new && has_type(m, "1")) put_contract_of_lot(m, line);
}

// All that went in comes out also where the other variety is counted in another unit. A lot without a place
// is put where its seed lies, or else where the other one would have been.
void follow_seed_out(const sheet_block& m, int line, const former_goods& before) {
  if (m.screen->mode == receiving) measure_anew(m, before.variety, line);
  if (before.is_all_that_went_in) let_all_out(m, line);
  if (m.screen->mode == processing && !before.is_place_told) place_new_lot(m, line);
  if (m.screen->mode != receiving) put_if_empty(m.to.location, before.location, line);
  inherit_anew(m, before.heirs);
  inherit_cost(m, line);
  propose_write_down(m, before.down, line);
  count_safflower_by_loss(m, m.to.goods(line));
}

// A wrong variety was emptied where all that goes in comes out: it is still the same seed.
void move_as_it_went_in(const sheet_block& m, int line, const typed_cells& place) {
  place.put(line);
  propose(m, line, false);
  propose_class(m, m.to, line);
  let_all_out(m, line);
}

// Loads below, components and growers' codes follow the seed that comes out.
void pass_seed_out_on(sheet_block& m, int line, const former_goods& before) {
  const bool is_another = m.to.item.link(line) != before.variety;
  repeat_anew(m, line, before.loads);
  if (m.screen->mode == composing) {
    if (line == 1 && is_another) forget_composition(m, before.variety);
    if (m.to.quantity.quantity(line)) follow_packets(m, before.packets, packets_on(m));
    fill_composition(m);
  }
  put_ip_codes(m, is_another, before.first_load, m.to.goods(1));
}

}

// What comes out as it went in lies where that did.
void offer_place_again(const sheet_block& m, const sheet_fields& at, int line) {
  const mlDMA lot = at.lot().link(line);
  const bool comes_out = m.screen->mode == processing && &at == &m.to;
  if (!at.item.link(line)) return;
  if (comes_out && lot && lot == m.from.lot().link(line)) {
    put_if_empty(at.package, m.from.package.text(line), line);
    put_if_empty(at.location, m.from.location.text(line), line);
  }
  offer_place(m, at, place_of_lot(m, lot), line);
  if (comes_out) place_new_lot(m, line);
}

void follow_place_of_seed(const sheet_block& m) {
  for (int n = m.to.lines(); n; --n)
    if (m.to.location.link(n)) m.to.location.put(place_of_seed(m, n), n);
}

// Also when some of it was sold since
static bool has_filled_alone(const sheet_block& m, const seed_goods& made) {
  constexpr int list = lot::value::arrivals;
  return occ_count_values(made.record(), list) == 1 && occ_value(made.record(), list, 1) == m.doc_address;
}

void note_lots_made(const sheet_block& m) {
  const record_buffer* const moved = is_in_books(m.working_record) ? m.working_record : nullptr;
  for (int n = m.screen->mode == processing ? m.to.lines() : 0; n; --n) {
    const mlDMA lot = m.to.lot().link(n);
    const bool is_new =
        lot && lot != m.from.lot().link(n) && !is_typed(m.to.location, n) &&
        (stock_of(m.to.goods(n)) == stock_moved_by(moved, lot) || has_filled_alone(m, m.to.goods(n)));
    m.to.location.put_link(is_new && m.to.location.text(n) == place_of_seed(m, n), n);
  }
}

void write_all_down(const sheet_block& m) {
  for (int n = m.to.lines(); n; --n)
    if (m.to.item.link(n)) propose_write_down(m, {.told = m.to.cost.text(n)}, n);
}

int item_field() {
  sheet_block& m = current_sheet();
  sheet_fields& at = side_of(m, {current_pws()->curprompt});
  const int line = current_pws()->curline;
  const bool is_from = &at == &m.from;
  const refusal& r = m.item_refused;
  const bool was_refused = r.where && r.where == at.item && r.line == line;
  if (!m.screen || current_pws()->reqevent == field_event::delete_line) return 0;
  if (!is_from && line > 1) repeat_last(at.item.text(line - 1).c_str());
  if (is_abandoned()) {
    if (was_edited() && !at.item.link(line)) m.item_refused = {at.item, line};
    return 0;
  }
  if (!was_edited() && !was_refused && !star_typed()) {
    if (!at.item.link(line)) leave_empty_line(m, at);
    return 0;
  }
  if (!may_change(m)) return 0;

  const former_goods before = is_from ? note_former_seed_in(m, line) : note_former_seed_out(m, line);
  // What comes out may stand there already: only now it is made of something.
  const bool is_first_in = is_from && m.screen->mode == processing && !m.from.item.link(first_filled(m.from));
  const std::vector<booked_line> classed = is_first_in ? classed_as_usual(m) : std::vector<booked_line>{};
  const typed_cells place_told({at.package, at.location}, line);
  const std::optional<std::string> place = take_goods(m, at, line);
  if (!place) return 0;
  if (is_from) forget_seed_in(m, line, before);
  if (!at.item.link(line)) {
    m.typed_over.keep(at.columns(), line);
    if (!is_from && before.is_all_that_went_in) move_as_it_went_in(m, line, place_told);
    inherit_anew(m, before.heirs);
    const bool is_usual_again = !is_from && (at.item.link(line) || is_like_load_above(m, line));
    if (!is_usual_again) leave_empty_line(m, at);
    return 0;
  }
  put_goods(at, at.item.link(line), at.lot().link(line), line);
  fill_line(m, at, *place, line);
  if (is_from)
    follow_seed_in(m, line, before);
  else
    follow_seed_out(m, line, before);
  class_as_usual(m, classed);
  for (const sheet_fields* side : {&m.from, &m.to}) propose_class(m, *side, line);
  at.extend(line);
  if (!is_from) pass_seed_out_on(m, line, before);
  renew_packet(m);
  follow_charges(m);
  charge_field();
  spread_costs(m);
  m.typed_over.keep(at.columns(), line);
  return 0;
}
