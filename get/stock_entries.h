// An item keeps no figure of what is on hand, but a list of stock entries, the oldest first: each a quantity
// that came in at one cost. A quantity below 0 is a shortage.
#pragma once
#include <array>
#include "fixed_amount.h"
#include "mem_block.h"

namespace get {

// Serial number, lot and location: records of the table inventoryaux, 0 for none.
struct marks {
  mlDMA serial = 0, lot = 0, location = 0;

  bool operator==(const marks&) const = default;
  bool any() const { return serial || lot || location; }
  bool has(mlDMA mark) const { return serial == mark || lot == mark || location == mark; }
  std::array<mlDMA, 3> all() const { return {serial, lot, location}; }
  mlDMA& place_for(const record_buffer* mark);  // by its kind
};

struct stock_entry {
  amount cost = 0, quantity = 0;
  marks of;
  mlDMA document = 0;  // that brought it
  amount number = 0;   // counts up from entry to entry; 0: it has none yet
};
using stock = std::vector<stock_entry>;

stock stock_of(const record_buffer* item);
void put_stock(record_buffer* item, const stock&);

}
