#include "when_filed.h"

#include <map>
#include "bookkit/bookkit.h"
#include "filed_lines.h"
#include "following.h"
#include "lot_lines.h"
#include "recosting.h"
#include "tables/lot.h"

namespace {

// Somebody has typed a cost, the lot was corrected, or it may have been oversold: of one day's documents
// those that take seed may have been filed first.
bool may_have_variances(const seed_goods& lot, std::vector<lot_line> lines) {
  amount stock = stock_of(lot);
  for (const lot_line& l : lines) stock -= l.quantity;
  std::ranges::stable_sort(lines, {}, [](const lot_line& l) { return std::pair(l.day, l.quantity > 0); });
  return std::ranges::any_of(lines, [&](const lot_line& l) {
    stock += l.quantity;
    return stock < 0 || l.has_typed_cost || l.late.cents || l.kind == cost_of::lot;
  });
}

bool was_short(const filed_lines& filed) {
  amount stock = filed.there.stock;
  return std::ranges::any_of(filed.lines, [&](const lot_line& l) { return (stock += l.quantity) < 0; }) ||
         stock == 0;
}

// Sales that have followed their lot explain its variances. What they don't any more, the lot gets.
bool drop_variance(int db, mlDMA lot, amount cents) {
  return posting_lot_entries(db, [&] { return correct_lot_by(db, lot, -cents, today()); });
}

}

lot_costs costs_when_filed(int db, const seed_goods& lot, mlDMA journal, std::span<const lot_move> own) {
  lot_costs there(lot);
  const mlDMA address = head_of(lot.record())->address;
  for (const lot_move& m : own)
    if ((m.lot ? m.lot : m.variety) == address) there.take_back(m.quantity, m.cents);
  const std::set<mlDMA> since = journals_since(db, journal);
  if (since.empty() && (own.empty() || there.stock > 0)) return there;
  std::vector<lot_line> lines = lines_of_lot(db, address);
  for (const lot_line& l : lines)
    if (since.contains(l.journal) && !l.is_late) there.take_back(l.quantity, l.cents);
  if (there.stock > 0) return there;
  filed_lines filed(db, lot, std::move(lines));
  for (const lot_line& l : filed.lines)
    if (l.journal != journal && !since.contains(l.journal)) filed.there.move(l.quantity, l.cents);
  there.per_unit = filed.there.per_unit;
  return there;
}

namespace {

mlDMA goods_of(const lot_move& m) { return m.lot ? m.lot : m.variety; }

// What a document brings into a lot as value alone, beside seed: it was paid for all of that, also for what
// was sold before.
struct freight {
  amount cents = 0, quantity = 0;

  freight(std::span<const lot_move> lines, mlDMA lot) {
    for (const lot_move& m : lines) {
      if (goods_of(m) != lot) continue;
      if (m.quantity > 0) quantity += m.quantity;
      if (!m.quantity) cents += posted_by(m);
    }
  }
  // The line, with its part of that.
  amount paid_for(const lot_move& m) const {
    return posted_by(m) + (quantity ? rounded_product(cents, m.quantity, quantity) : 0);
  }
};

// A line that brings seed, and the standing one that it continues: with the same quantity, if there is one.
struct bringing_line {
  lot_move& now;
  lot_move before = {};
  amount paid;  // with freight
  bool is_same = false;

  bringing_line(lot_move& m, amount with_freight, std::vector<lot_move>& standing)
      : now(m), paid(with_freight) {
    const auto continues = [&](const lot_move& s) {
      return s.quantity > 0 && !s.at_own_cost && goods_of(s) == goods_of(m);
    };
    auto found = std::ranges::find_if(
        standing, [&](const lot_move& s) { return continues(s) && s.quantity == m.quantity; });
    if (found == standing.end()) found = std::ranges::find_if(standing, continues);
    if (found == standing.end()) return;
    before = *found;
    standing.erase(found);
  }
};

// What lies in a lot for a line that brings seed.
struct stock_for_line {
  lot_costs then;     // when the document was filed, but for the document
  lot_costs now;      // with its standing seed
  bool will_follow;   // those who have oversold the lot since
  bool has_followed;  // and took what came later into account, too

  stock_for_line(int db, mlDMA lot, mlDMA journal, const std::vector<lot_move>& standing)
      : then(costs_when_filed(db, {lot, db}, journal, standing)), now({lot, db}) {
    const std::vector<lot_line> lines =
        then.stock < 0 || now.stock < 0 ? lines_of_lot(db, lot) : std::vector<lot_line>();
    will_follow = !standing.empty() && std::ranges::none_of(lines, &lot_line::has_typed_cost);
    has_followed = have_followed(lines);
    const bool had_seed = std::ranges::any_of(
        standing, [&](const lot_move& m) { return m.quantity > 0 && goods_of(m) == lot; });
    if (!had_seed) now = costs_when_filed(db, {lot, db}, 0, standing);
  }
  void pass(const bringing_line& l) {
    then.move(l.now.quantity, l.now.cents);
    cost_split more = l.now.cents;
    add(more, l.before.cents, -1);
    now.move(l.now.quantity - l.before.quantity, more);
  }
  // A lot that is oversold has lost its last cost for what isn't there.
  late_cost late_for(const bringing_line& l) const {
    const amount quantity = l.now.quantity, short_then = std::clamp<amount>(-then.stock, 0, quantity),
                 more = std::min(quantity - l.before.quantity, -now.stock),
                 since = will_follow ? std::max<amount>(more - short_then + l.before.late.quantity, 0) : 0;
    amount sold_at = since ? rounded_product(total(now.worth), since, now.stock) : 0;
    if (short_then)
      sold_at += has_followed ? -total(then.worth_of_part(-short_then))
                              : rounded_product(total(then.worth), short_then, then.stock);
    const amount late = rounded_product(l.paid, short_then + since, quantity) - sold_at;
    return {short_then + since, std::abs(late) > 1 ? late : 0};  // a cent is only rounding
  }
};

}

// Seed that comes into an oversold lot makes good what was missing, for the same money. What it has cost more
// or less itself is late.
void settle_oversold(int db, mlDMA journal, const std::vector<lot_move>& former,
                     const std::vector<lot_move>& standing, const std::vector<lot_move*>& now) {
  std::vector<lot_move> all, left = standing;
  for (const lot_move* m : now) all.push_back(*m);
  std::vector<bringing_line> lines;
  for (lot_move* m : now) {
    if (m->quantity <= 0 || m->at_own_cost) continue;
    const mlDMA lot = goods_of(*m);
    bringing_line& l = lines.emplace_back(*m, freight(all, lot).paid_for(*m), left);
    l.is_same = l.before.quantity == m->quantity && freight(former, lot).paid_for(l.before) == l.paid;
  }
  std::set<mlDMA> changed;  // what its lines do in one lot hangs together
  for (const bringing_line& l : lines)
    if (!l.is_same) changed.insert(goods_of(l.now));
  for (const lot_move& gone : left)
    if (gone.quantity > 0 && !gone.at_own_cost && posted_by(gone)) changed.insert(goods_of(gone));
  std::map<mlDMA, stock_for_line> stocks;
  for (const bringing_line& l : lines) {
    const mlDMA lot = goods_of(l.now);
    const bool has_changed = changed.contains(lot);
    if (has_changed && !stocks.contains(lot)) stocks.emplace(lot, stock_for_line(db, lot, journal, standing));
    l.now.late = has_changed ? stocks.at(lot).late_for(l) : l.before.late;
    l.now.cents = split_like(total(l.now.cents) - l.now.late.cents, l.now.cents);
    if (has_changed) stocks.at(lot).pass(l);
  }
}

void settle_sold_out(const lot_costs& there, amount taken, const cost_split& cents, lot_move& last) {
  cost_split rest = there.worth;
  add(rest, cents);
  add(rest, there.worth_of_part(there.stock + taken), -1);
  add(last.cents, rest, -1);
  last.late = {last.quantity, total(rest)};
}

std::set<mlDMA> sales_that_sold_out(int db, const seed_goods& lot, std::vector<lot_line> lines) {
  const filed_lines filed(db, lot, std::move(lines));
  std::set<mlDMA> sales;
  amount stock = filed.there.stock;
  for (const lot_line& l : filed.lines) {
    stock += l.quantity;
    if (!is_sale(l)) continue;
    const bool sells_out = filed.is_in_order ? stock <= 0 : l.late.is_any();
    if (sells_out)
      sales.insert(l.document);
    else
      sales.erase(l.document);
  }
  return sales;
}

bool settle_others(int db, mlDMA address, const refiled_moves& r) {
  if (!variance_account(db).account) return true;
  std::vector<lot_line> all = lines_of_lot(db, address);
  put_filed(all, address, r);
  const seed_goods lot(address, db);
  if (!may_have_variances(lot, all)) return true;
  const bool is_followed = have_followed(all);
  const amount beside = unexplained(all);
  filed_lines filed(db, lot, std::move(all));
  if (!filed.is_in_order) return true;
  if (is_followed) {
    const bool is_explained = !beside || r.kind == moved_by::purchase || was_short(filed);
    return (is_explained || drop_variance(db, address, beside)) && settle_typed_costs(db, address, &r);
  }

  std::vector<std::pair<const lot_line*, settled>> changed;
  std::map<mlDMA, late_cost> late_of_sales;
  bool has_variances = false;
  amount of_sheets = 0;
  for (const lot_line& l : filed.lines) {
    if (const amount back = l.document == r.document ? 0 : filed.late_no_more(l)) {
      of_sheets += back;
      filed.there.move(0, split_like(back, l.cents));
    }
    settled now = filed.settle(l);
    if (const auto sale = late_of_sales.find(l.returned_from);
        sale != late_of_sales.end() && !l.has_typed_cost)
      now = filed.settle_returned(l, sale->second);
    const bool is_same = std::abs(now.late.cents - l.late.cents) <= rounding_of_cost(l.quantity) + 1;
    if (is_same || l.document == r.document || !is_open(l.day) ||
        TestLock(db, l.document, 0, nullptr, 0, nullptr))
      now = {l.cents, l.late};
    else
      changed.emplace_back(&l, now);
    if (is_sale(l)) {
      late_cost& late = late_of_sales[l.document];
      late = {late.quantity + l.quantity, late.cents + now.late.cents};
    }
    has_variances |= now.late.cents || l.late.cents;
    filed.there.move(l.quantity, now.cents);
  }
  for (const auto& [line, now] : changed)
    if (!put_late_cost(db, *line, now.cents, now.late)) return false;
  if (of_sheets && !drop_variance(db, address, -of_sheets)) return false;
  const bool has_last_cost = has_variances && filed.there.stock <= 0;
  return !has_last_cost || put_last_cost(db, address, filed.there.whole_cost());
}
