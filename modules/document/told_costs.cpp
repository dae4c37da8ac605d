/*
 * Writes and reads an item's list of who told its cost, a document or a hand. change_told_costs
 * does the writing: it puts the changed list, the cost and the prices that follow into the record
 * together. Questions about the past drop the later entries from a copy of that list and take the
 * cost of the rest.
 */
#include "told_costs.h"

#include <algorithm>

#include "get/costing.h"
#include "get/margin_prices.h"
#include "lines.h"
#include "movers.h"
#include "tables/vb.h"

// Also by a company that sets costs by hand a set costs what its parts do, or what it was billed at.
static bool is_set_by_hand(const document_block& b, const record_buffer* item) {
  return (costing_rule(b) | get::rules_of(item)) & stock_rule::standard_cost && !is_made_of_others(item);
}

void change_told_costs(const document_block& b, mlDMA address, const amount* known,
                       const std::function<void(told_costs&)>& change) {
  record_ptr item = read_of(b.database, T_ITEM, address);
  if (!item || is_set_by_hand(b, item.get())) return;
  const amount was = known ? *known : fixed_int(item.get(), inventory::fixed::standard_cost);
  put_fixed_int(item.get(), inventory::fixed::standard_cost, was);
  told_costs costs = told_costs_of(item.get());
  // A cost that the list doesn't account for goes in as typed before the change. `before` is
  // copied after that, so this alone is no reason to write.
  if (costs.cost() != was) costs.type(was);
  const std::vector<told_costs::telling> before = costs.all;
  change(costs);
  const bool is_told = std::ranges::any_of(costs.all, &told_costs::telling::by);
  if (!is_told && is_made_of_others(item.get()))  // it costs what its parts do again
    costs.all = {{std::to_string(costs.cost())}};
  // With `known` the record is written even if the list is the same, as moving the goods may have
  // altered the cost.
  if (!known && costs.all == before) return;
  item = lock_of(b.database, T_ITEM, address);
  if (!item) return;
  put_fixed_int(item.get(), inventory::fixed::standard_cost, costs.cost());
  follow_cost_with_prices(item.get(), costs.cost());
  put_told_costs(item.get(), costs);
  rcwrtd(b.database, item);
}

bool has_told_since(int db, amount arrival, const told_costs::telling& t) {
  return t.typed_at > arrival || (t.by && arrival_of(record_ptr(rcred(db, t.by)).get()) > arrival);
}

// A cost that has changed since without a word counts: nothing tells when that was.
static amount cost_without(const record_buffer* item,
                           const std::function<bool(const told_costs::telling&)>& is_later) {
  const amount now = fixed_int(item, inventory::fixed::standard_cost);
  told_costs costs = told_costs_of(item);
  if (costs.cost() != now) return now;
  std::erase_if(costs.all, is_later);
  return costs.cost();
}

amount cost_at(const record_buffer* item, amount arrival) {
  return cost_without(item, [&](auto& t) { return has_told_since(item->database, arrival, t); });
}
amount cost_at(int db, mlDMA item, amount arrival) {
  return cost_at(read_of(db, T_ITEM, item).get(), arrival);
}

// The last line of an item tells its cost.
amount time_ordered(const record_buffer* bill, mlDMA item) {
  // Searches from the last line up. Without such a line, or a time on it, the arrival of the bill
  // counts.
  int line = belongs_to(bill, T_VB) ? occ_count_values(bill, vb::value::item) : 0;
  while (line && occ_value(bill, vb::value::item, line) != item) --line;
  const amount ordered = line ? number_in(bill, vb::text::column_8, line) : 0;
  return ordered ? ordered : arrival_of(bill);
}

// Equal times differ: with `ordered` 500, a cost typed at 500 still counts, but a bill that
// ordered the item at 500 is left out as later.
bool has_told_since_order(int db, mlDMA item, amount ordered, const told_costs::telling& t) {
  return t.typed_at > ordered || (t.by && time_ordered(record_ptr(rcred(db, t.by)).get(), item) >= ordered);
}

amount cost_when_ordered(const record_buffer* item, amount ordered, const std::vector<mlDMA>& own) {
  return cost_without(item, [&, address = head_of(item)->address](auto& t) {
    return std::ranges::count(own, t.by) || has_told_since_order(item->database, address, ordered, t);
  });
}

amount cost_with_parts(const record_buffer* item, const std::function<amount(const record_buffer*)>& own,
                       int depth) {
  constexpr int deepest = 9;  // a set that holds itself would never end
  const amount cost = own(item);
  // At depth 9, the tenth level, a set's own 0 stands and its parts aren't asked.
  if (cost || !is_made_of_others(item) || depth == deepest) return cost;
  return cost_of_components(item,
                            [&](const record_buffer* part) { return cost_with_parts(part, own, depth + 1); });
}

bool knows_cost_at(const record_buffer* item, amount arrival) {
  if (is_made_of_others(item)) return false;
  // A list with room left is taken as complete. A full one must hold, before its last entry, one
  // that isn't later than `arrival`.
  const told_costs costs = told_costs_of(item);
  return !costs.is_full() || std::any_of(costs.all.begin(), costs.all.end() - 1, [&](const auto& t) {
    return !has_told_since(item->database, arrival, t);
  });
}

// For a void the document's figure becomes 0, otherwise the list forgets the document. As `known`
// is null, an item whose list stays the same isn't written.
void take_told_cost_back(const filing& f, mlDMA item, undo why) {
  change_told_costs(f.notes, item, nullptr, [&](told_costs& costs) {
    why == undo::void_it ? costs.change(f.address, 0) : costs.forget(f.address);
  });
}
