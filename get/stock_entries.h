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

// Quantity times cost: 8 decimals.
using value = wide_amount;
constexpr value cent = quantity_one * quantity_one / money_one;

// The `worth` of all entries, as far as the goods can bear it. Nothing on hand is worth nothing, and what is
// there costs neither less than half of what was paid for it nor more than the double. What is cut from cents
// isn't counted. Short goods keep their worth until others come.
value bearable(const stock&, value worth);
// How many cents the stock can't bear when `pieces` have come for `cents`: below 0 where it's worth too
// little. They belong to the cost of sales.
amount unbearable_value(const record_buffer* item, amount pieces, amount cents);
void add_to_worth(record_buffer* item, amount cents);

stock stock_of(const record_buffer* item);
void put_stock(record_buffer* item, const stock&);

}
