// Documents that tell what items cost, and what an item cost at some time (get/told_costs.h).
#pragma once
#include <functional>

#include "document.h"
#include "get/told_costs.h"
#include "records.h"
#include "tables/inventory.h"

inline mlDMA teller_of(const record_buffer* item) {
  return occ_value(item, inventory::value::cost_told_by, 1);
}

// Changes what the item lists, and its cost with that. `known`: what it cost before its goods were moved,
// which tells their cost; null: what it costs now. Not where costs are set by hand alone.
void change_told_costs(const document_block&, mlDMA item, const amount* known,
                       const std::function<void(told_costs&)>& change);
// By a document that was filed first later than then, or by hand.
bool has_told_since(int db, amount arrival, const told_costs::telling&);
// What the item cost when a document was filed first (arrival.h): what came later, or was typed, doesn't
// count.
amount cost_at(int db, mlDMA item, amount arrival);
amount cost_at(const record_buffer* item, amount arrival);
// At floral firms a program buys what is ordered (_qxm_hooks), and makes the bill for that anew whenever the
// order is sent again. The bill's lines keep when their goods were ordered: since then it has told their
// cost.
amount time_ordered(const record_buffer* bill, mlDMA item);
bool has_told_since_order(int db, mlDMA item, amount ordered, const told_costs::telling&);
// But for what `own` bills say, those of the order itself.
amount cost_when_ordered(const record_buffer* item, amount ordered, const std::vector<mlDMA>& own);
// What the item itself costs, by `own`. A set for which that is 0, since nobody has bought or sold one yet,
// costs what its parts do.
amount cost_with_parts(const record_buffer* item, const std::function<amount(const record_buffer*)>& own,
                       int depth = 0);
// Whether the item still knows that: it lists its last documents alone, and a set that isn't kept in stock
// costs what its parts do.
bool knows_cost_at(const record_buffer* item, amount arrival);
// The document is voided or deleted.
void take_told_cost_back(const filing&, mlDMA item, undo);
