// What a line of an order comes to, for its documents and for reports.
#pragma once
#include "fixed_amount.h"
#include "get/get.h"

// Of a sales order: its price times its quantity, unless the amount was `typed` (else 0) and the price cut
// off after it: that lacks less than a cent for each piece then. What is further away belongs to another
// quantity or price.
constexpr amount ordered_worth(amount price, amount quantity, amount typed = 0) {
  const amount by_price = rounded_product(price, quantity, units_in_cent),
               lacking = typed < 0 ? by_price - typed : typed - by_price,
               pieces = quantity < 0 ? -quantity : quantity;
  const bool is_cut_off = typed && lacking > 0 && wide_amount{lacking} * quantity_one <= pieces;
  return is_cut_off ? typed : by_price;
}

// Of a purchase order. An amount that was `typed` (else 0) holds as long as the cost is the one that it has
// made.
inline amount purchase_worth(amount cost, amount quantity, amount typed) {
  const bool holds = typed && unit_cost_of(typed, quantity) == cost;
  return holds ? typed : ordered_worth(cost, quantity);
}
