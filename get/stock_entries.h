// An item keeps no figure of what is on hand, but a list of stock entries, the oldest first: each a quantity
// that came in at one cost. A quantity below 0 is a shortage.
#pragma once
#include <array>
#include <functional>
#include <map>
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
constexpr value cent = units_in_cent;

// Goods make up for a shortage at what they have cost: what the same document brought, what has the same
// marks, and then any, or with `in_place` none of another lot or place. `tell` hears which.
void net_shortages(stock&,
                   const std::function<void(const stock_entry& shortage, const stock& used)>& tell = {},
                   bool in_place = false);

value cut_from_cents(const stock&);  // at most, of what can't be expressed as quantity times unit cost

// The stock is worth what its goods have cost. What was sold before it came, or was taken back since, may
// have left the books something else: these cents, which belong to the cost of sales. They are posted at
// once, however few. Only what is cut from cents waits for the last unit.
//
// Goods at average cost bear what others have cost beside it, but no more than they are worth: the rest is
// posted, too. When it comes back, they may well be able to. So whoever keeps the cents that were posted also
// keeps how many of them were meant for goods.
amount unsettled(const record_buffer* item);
void change_worth(record_buffer* item, amount cents, amount meant_for_goods = 0);
amount settle(record_buffer* item);  // once they are posted: gives those that were meant for goods

void count_in_marks(int db, const std::map<mlDMA, amount>& more);  // pieces in lots and places

stock stock_of(const record_buffer* item);
void put_stock(record_buffer* item, const stock&);

}
