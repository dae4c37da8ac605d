// What items cost by the documents. Prices may go by that.
//
// The rule: an item costs what the last document says that has told its cost and stands. Purchases do, and
// changes of stock that shall. The item lists them, the last one first; one that is voided keeps its place
// there and says nothing until it is un-voided. A cost that was typed on the item's own screen stands among
// them without a document.
#pragma once
#include <functional>
#include <vector>

#include "document.h"
#include "records.h"
#include "tables/inventory.h"

inline mlDMA teller_of(const record_buffer* item) {
  return occ_value(item, inventory::value::cost_told_by, 1);
}

struct told_costs {
  struct telling {
    std::string cost;  // "": it says nothing now
    mlDMA by = 0;      // 0: typed, or what the item had cost before all documents
    bool operator==(const telling&) const = default;
  };
  std::vector<telling> all;  // the last one first

  bool has(mlDMA document) const;
  void change(mlDMA document, amount cost);  // in its place; 0: it says nothing
  // The last one from now on, but for those of which `is_later` says so.
  void add(mlDMA document, amount cost, const std::function<bool(mlDMA)>& is_later = nullptr);
  void forget(mlDMA document);
  void type(amount cost);
  amount cost() const;
};

// Changes what the item lists, and its cost with that. `known`: what it cost before its goods were moved,
// which tells their cost; null: what it costs now. Not where costs are set by hand alone.
void change_told_costs(const document_block&, mlDMA item, const amount* known,
                       const std::function<void(told_costs&)>& change);
// What the item cost when a document was filed first (arrival.h): purchases that came later don't count.
amount cost_at(int db, mlDMA item, amount arrival);
amount cost_at(const record_buffer* item, amount arrival);
bool tell_the_same(const record_buffer* item, const record_buffer* other);  // at any time
// The document is voided or deleted.
void take_told_cost_back(const filing&, mlDMA item, undo);
