#include "filed_lines.h"

#include <limits>
#include <map>
#include "inside.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "when_filed.h"

std::optional<amount> cost_before_any(const seed_goods& lot) {
  for (const int field : {lot::text::first_cost, lot::text::cost_before})  // older lots have only the second
    if (const std::string cost = text_in(lot.record(), field); !cost.empty())
      return text_to_int64(cost.c_str());
  return std::nullopt;
}

filed_lines::filed_lines(int db, const seed_goods& lot, std::vector<lot_line> all)
    : lines(std::move(all)), there(lot) {
  std::erase_if(lines, &lot_line::is_late);  // the lines that have posted that tell it, too
  std::set<mlDMA> journals;
  for (const lot_line& l : lines) {
    there.stock -= l.quantity;
    add(there.worth, l.cents, -1);
    if (l.journal) journals.insert(l.journal);
  }
  there.move(0, {});  // it costs what it is worth
  if (journals.empty()) return;
  const std::map<mlDMA, int> order = order_of_filing(db, journals);
  is_in_order = !order.empty();
  constexpr int newest = std::numeric_limits<int>::max();  // it gets its journal record just now
  if (is_in_order)
    std::ranges::stable_sort(lines, {},
                             [&](const lot_line& l) { return l.journal ? order.at(l.journal) : newest; });
  // What was sold before any came has cost what the lot did until then.
  has_known_cost = there.stock > 0;
  if (has_known_cost || !is_in_order) return;
  const std::optional<amount> cost = cost_before_any(lot);
  if (!cost) return;
  there.put_whole_cost(static_cast<double>(*cost) / quantity_one);
  has_known_cost = true;
}

// The last line of a sale settles what all of them leave.
bool filed_lines::sells_at_typed_cost(const lot_line& last) const {
  if (!is_sale(last)) return false;
  bool is_typed = last.late.cents != 0;
  const lot_line* of_document = nullptr;
  for (const lot_line& l : lines) {
    if (l.document != last.document || !is_sale(l)) continue;
    is_typed |= l.has_typed_cost;
    of_document = &l;
  }
  return is_typed && of_document == &last;
}

// What the line's document brings into the lot as value alone, by the line's share of the seed.
amount filed_lines::freight_of(const lot_line& of) const {
  amount freight = 0, seed = 0;
  for (const lot_line& l : lines) {
    if (l.document != of.document) continue;
    if (l.quantity > 0) seed += l.quantity;
    if (!l.quantity) freight += l.worth;
  }
  return rounded_product(freight, of.quantity, seed);
}

static settled without_variance(const lot_line& l) { return {split_like(l.worth, l.cents), {}}; }

// What it makes good costs what it was sold at.
settled filed_lines::settle_purchase(const lot_line& l) const {
  const amount made_good = std::clamp<amount>(-there.stock, 0, l.quantity);
  if (!made_good) return without_variance(l);
  const amount sold_at = rounded_product(total(there.worth), made_good, there.stock),
               late = rounded_product(l.worth + freight_of(l), made_good, l.quantity) - sold_at;
  return {split_like(l.worth - late, l.cents), {made_good, late}};
}

settled filed_lines::settle_sale(const lot_line& l) const {
  const bool empties_lot = there.stock + l.quantity <= 0;
  if (!empties_lot && l.late.cents) return without_variance(l);
  if (!empties_lot || !sells_at_typed_cost(l)) return {l.cents, l.late};
  lot_move m{.quantity = l.quantity, .cents = without_variance(l).cents};
  settle_sold_out(there, l.quantity, m.cents, m);
  return {m.cents, m.late};
}

// What comes back takes its part of the sale's variance along.
settled filed_lines::settle_returned(const lot_line& l, const late_cost& of_sale) const {
  const amount late = rounded_product(of_sale.cents, l.quantity, of_sale.quantity);
  return {split_like(l.worth - late, l.cents), late ? late_cost{l.quantity, late} : late_cost{}};
}

settled filed_lines::settle(const lot_line& l) const {
  if (is_sale(l)) return settle_sale(l);
  const bool is_paid = l.kind == cost_of::purchase && l.quantity > 0 && l.worth && !l.is_like_lot;
  return is_paid ? settle_purchase(l) : settled{l.cents, l.late};
}

// A sheet keeps the variance that it has posted for seed that was sold before. When that sale has gone, the
// lot gets it back as a correction.
amount filed_lines::late_no_more(const lot_line& l) const {
  if (l.kind != cost_of::sheet_made || !l.late.cents) return 0;
  const amount back = l.late.cents - settle_purchase(l).late.cents;
  return std::abs(back) > rounding_of_cost(l.quantity) + 1 ? back : 0;
}
