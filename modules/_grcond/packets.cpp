// Composed packets, and how much goes into them. All packets of a sheet are made of all its components.
#include <cmath>
#include "grcond.h"
#include "grkit/packages.h"
#include "linefiles/linefiles.h"
#include "modules/document/background.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/seed_units.h"
#include "tables/xref.h"

bool is_packed(const std::string& unit) {
  return unit.starts_with('U') || unit.starts_with('E') || is_by_area(unit);
}

packet_lines packets_on(const sheet_block& m) {
  packet_lines all;
  for (int n = 1; n <= m.to.quantity.lines(); ++n)
    all.push_back({.variety = m.to.item.link(n),
                   .lot = m.to.lot().link(n),
                   .quantity = m.to.quantity.quantity(n),
                   .unit = m.to.unit.text(n),
                   .place = m.to.package.text(n)});
  return all;
}

packet_lines packets_before(const sheet_block& m) {
  const former_text before({current_pws()->curprompt}, current_pws()->curline);
  return packets_on(m);
}

namespace {

// Packets may be told by what they weigh together.
double number_of(int db, const sheet_line& packets) {
  const double quantity = static_cast<double>(packets.quantity) / quantity_one;
  const seed_unit in = packets.in_unit();
  if (is_packed(in.unit)) return quantity;
  const quiet_units quiet;
  return quantity * units_in(in, {"U", in.package}, packets.goods(db)).value_or(1);
}

// In the unit of the component. Bags and the like are counted: one for each packet, whatever that weighs.
std::optional<double> held_in(int db, const packet_lines& packets, const sheet_line& component,
                              bool is_counted) {
  const seed_goods goods(component.variety, db);
  double all = 0;
  for (const sheet_line& p : packets) {
    double quantity = is_counted ? number_of(db, p) : static_cast<double>(p.quantity) / quantity_one;
    if (!is_counted && !to_uomf(&quantity, p.in_unit(), component.in_unit(), goods)) return std::nullopt;
    all += quantity;
  }
  return all;
}

bool is_counted(int db, const sheet_line& component) {
  return seed_goods(component.variety, db).has_class("NSD");
}

sheet_line component_on(const sheet_block& m, int line) {
  return {.variety = m.from.item.link(line),
          .quantity = m.from.quantity.quantity(line),
          .unit = m.from.unit.text(line),
          .place = m.from.package.text(line)};
}

std::optional<amount> quantity_in(const packet_lines& packets, const sheet_block& m, int line) {
  const sheet_line component = component_on(m, line);
  const std::optional<double> held =
      held_in(m.database, packets, component, is_counted(m.database, component));
  return held ? std::optional(std::llround(*held * quantity_one)) : std::nullopt;
}

constexpr double rounding = 0.0001;  // of what goes into one packet, as a part of that

// The lot above has too little of that component.
bool goes_on(const sheet_fields& at, int line) {
  return line > 1 && at.item.link(line) == at.item.link(line - 1) &&
         at.unit.text(line) == at.unit.text(line - 1) && at.package.text(line) == at.package.text(line - 1);
}

// It is to come from another lot, which somebody has yet to name.
bool is_rest(const sheet_fields& at, int line) { return goes_on(at, line) && !at.lot().link(line); }

// How much somebody has told to come from those lots.
amount told_above(const sheet_fields& at, int line) {
  amount told = 0;
  while (goes_on(at, line) && is_typed(at.quantity, --line)) told += at.quantity.quantity(line);
  return told;
}

bool is_packed_into(const packet_lines& packets, const sheet_block& m, int line, amount above = 0) {
  const quiet_units quiet;
  const std::optional<amount> held = quantity_in(packets, m, line);
  const amount taken = m.from.quantity.quantity(line) + above;
  return held && std::abs(*held - taken) <= rounding * std::abs(*held);
}
}

// What somebody has told of a component holds. Of the others one that fills the packets, or is there once for
// each, is found anew: what a pound of packets took of a bag is rounded. Else it keeps its part.
void follow_packets(const sheet_block& m, const packet_lines& before, const packet_lines& now) {
  const auto is_counted = [](const sheet_line& packets) { return packets.quantity != 0; };
  if (std::ranges::none_of(now, is_counted)) return;  // how many they are is still to be told
  for (int n = 1; n <= m.from.lines(); ++n) {
    if (is_typed(m.from.quantity, n)) continue;
    const sheet_line component = component_on(m, n);
    const double more = ratio_of_packets(m.database, now, before, component);
    const amount told = told_above(m.from, n);
    if (component.quantity && more != 0 && !is_packed_into(before, m, n, told))
      take_quantity(m, m.from, n, std::llround(static_cast<double>(component.quantity) * more));
    else if (const std::optional<amount> held = quantity_in(now, m, n))
      take_quantity(m, m.from, n, std::max<amount>(*held - told, 0));
    m.from.extend(n);
  }
}

void empty_needless_rests(const sheet_block& m) {
  for (int n = m.screen->mode == composing ? m.from.lines() : 0; n; --n)
    if (is_rest(m.from, n) && !m.from.quantity.quantity(n)) m.from.item.put_link(0, n);
}

double ratio_of_packets(int db, const packet_lines& a, const packet_lines& b, const sheet_line& component) {
  const quiet_units quiet;
  for (const bool counts : {is_counted(db, component), true}) {  // the weight of some may be unknown
    const std::optional<double> held = held_in(db, a, component, counts),
                                other = held_in(db, b, component, counts);
    if (held && other) return *other != 0 ? *held / *other : 0;
  }
  return 0;
}

// As much as the packets hold.
void put_packed_quantity(const sheet_block& m, int line) {
  if (const std::optional<amount> quantity = quantity_in(packets_on(m), m, line))
    take_quantity(m, m.from, line, *quantity);
  m.from.extend(line);
}

bool has_packed_quantity(const sheet_block& m, int line) {
  return m.screen->mode == composing && m.from.item.link(line) && is_packed_into(packets_on(m), m, line);
}

// The screen tells twice of a line that it deletes: then it is empty. The only packets may be about to be
// typed anew.
void follow_line_of_packets(const sheet_block& m, int line, bool deletes) {
  const packet_lines before = packets_on(m);
  packet_lines now = before;
  if (line > std::ssize(now) || !now[line - 1].quantity) return;
  const auto at = now.begin() + line - 1;
  if (deletes)
    now.erase(at);
  else
    now.insert(at, before[line - 1]);
  follow_packets(m, before, now);
  if (deletes) m.to.quantity.put("", line);
}

// Less was split off than it seemed: what this lot has now needn't come from another one.
static void take_split_back(const sheet_block& m, int line, amount more) {
  const sheet_fields& at = m.from;
  const int split = line + 1;
  const amount rest = at.quantity.quantity(split) - more;
  if (!more || !quantity_of(current_pws()->before_text) || !is_rest(at, split)) return;
  if (rest > 0) {
    put_units(at.quantity, rest, split);
    at.extend(split);
  } else {
    DeleteCoupledLine(cursor_scope(at.item).task, split);
  }
  redisplay();
}

// What the packets lack of a component comes from another lot. A quantity that somebody has typed was a slip
// as far as it is more than they hold.
static amount missing_in_packets(const sheet_block& m, int line, amount before, bool was_told) {
  const quiet_units quiet;
  const amount held = was_told ? quantity_in(packets_on(m), m, line).value_or(0) : 0;
  return (held > 0 ? std::min(before, held) : before) - m.from.quantity.quantity(line);
}

// Part of a component comes from another lot, which has its own cost. Fewer bags than somebody has typed or
// filed are just that, where no others stand below: nobody would be asked for their lot.
void split_component(const sheet_block& m, int line) {
  const amount before = quantity_of(current_pws()->before_text), now = m.from.quantity.quantity(line);
  if (!m.from.item.link(line)) return;
  if (now >= before) return take_split_back(m, line, now - before);
  const int below = line + 1;
  const bool was_told = m.doc_address || was_typed(m.from.quantity, line), has_rest = is_rest(m.from, below);
  if (was_told && m.from.goods(line).has_class("NSD") && !has_rest) return;
  if (has_rest) {
    put_units(m.from.quantity, m.from.quantity.quantity(below) + before - now, below);
    m.from.extend(below);
    return;
  }
  const amount missing = missing_in_packets(m, line, before, was_told);
  if (missing <= 0) return;
  split_off(m.from, line, missing);
  for (const field column : {m.from.cost, m.from.worth, m.from.classes}) column.put("", below);
}

// What a packet is made of ----------------------------------------------------------------------------------

// The packet that stood there was the wrong one: so is what it is made of, unless lots were told for that.
void forget_composition(const sheet_block& m, mlDMA former) {
  const record_ptr last(former ? xref_find(m.database, former, "COMPOSE") : nullptr);
  const int components = last ? occ_count_values(last.get(), xref::value::component) : 0;
  if (!components || m.from.lines() != components) return;
  for (int n = components; n; --n)
    if (m.from.lot().link(n) || m.from.item.link(n) != occ_value(last.get(), xref::value::component, n))
      return;
  for (int n = components; n; --n) m.from.item.put_link(0, n);
  drop_empty_lines(m.from);
}

amount packets_composed(const record_buffer* composition) {
  const amount all = quantity_of(occ_text(composition, xref::text::packet_quantity, 1));
  return all ? all : quantity_one;
}

// What the packets held that were composed first, for as many as are to be made.
void fill_composition(sheet_block& m) {
  const mlDMA packet = m.to.item.link();
  if (m.from.lines() || !packet) return;
  await_filing(m, "The previous record is still filing...");  // it may tell another composition
  const record_ptr last(xref_find(m.database, packet, "COMPOSE"));
  if (!last) return;
  const std::string unit = text_in(last.get(), xref::text::packet_unit);
  if (m.to.quantity.empty()) {
    put_units(m.to.quantity, quantity_one);
    if (!unit.empty()) m.to.unit.put(unit);
  }
  const packet_lines all = packets_on(m);
  sheet_line first = all[0];
  if (!unit.empty())
    first = {.variety = packet, .unit = unit, .place = text_in(last.get(), xref::text::packet_package)};
  first.quantity = packets_composed(last.get());
  for (int n = 1; n <= occ_count_values(last.get(), xref::value::component); ++n) {
    put_goods(m.from, occ_value(last.get(), xref::value::component, n), 0, n);
    m.from.unit.put(text_in(last.get(), xref::text::unit, n), n);
    const packing p = SeparateHowpak(text_in(last.get(), xref::text::package, n));
    m.from.package.put(p.package, n);
    m.from.location.put(p.location, n);
    const amount held = quantity_of(occ_text(last.get(), xref::text::quantity, n));
    const double packets = ratio_of_packets(m.database, all, {first}, component_on(m, n));
    put_units(m.from.quantity, std::llround(static_cast<double>(held) * packets), n);
    m.from.put_cost(cost_of_goods(m, m.from, n), n);
    put_accounts(m, m.from, n);
  }
}

void renew_packet(const sheet_block& m) {
  if (!m.work.grams) return;
  double grams = 1;
  const seed_unit one{m.to.package.empty(1) ? m.to.in_unit(1).unit : "U", m.to.package.text(1)};
  const bool is_known = m.to.item.link() && to_uomf(&grams, one, {"G"}, m.to.goods(1));
  const amount weight = is_known ? std::llround(grams * quantity_one) : 0;
  m.work.grams.put_amount(weight);
  m.work.with_over.put_amount(weight * 11 / 10);
}
