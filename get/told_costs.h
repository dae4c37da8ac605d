// What an item costs by the documents. Prices may go by that.
//
// The rule: an item costs what the last document says that has told its cost and stands. Purchases do, and
// changes of stock that shall. The item lists them, the last one first; one that is voided keeps its place
// there and says nothing until it is un-voided. A cost that was typed on the item's own screen stands among
// them without a document, with the time when that was.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "fixed_amount.h"
#include "mem_block.h"

struct told_costs {
  struct telling {
    std::string cost;     // "": it says nothing now
    mlDMA by = 0;         // 0: typed, or what the item had cost before all documents
    amount typed_at = 0;  // 0: nothing tells
    bool operator==(const telling&) const = default;
  };
  std::vector<telling> all;  // the last one first

  bool has(mlDMA document) const;
  void change(mlDMA document, amount cost);  // in its place; 0: it says nothing
  // The last one from now on, but for those of which `is_later` says so.
  void add(mlDMA document, amount cost, const std::function<bool(const telling&)>& is_later = nullptr);
  void forget(mlDMA document);
  void type(amount cost, amount time = 0);
  amount cost() const;
  bool is_full() const;  // what the item had cost before all these may be forgotten
};

told_costs told_costs_of(const record_buffer* item);
void put_told_costs(record_buffer* item, const told_costs&);

namespace get {
void note_typed_cost(const record_buffer* stored, record_buffer* item);  // before its card is filed
}
