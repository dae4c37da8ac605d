// What the lines of a sale come to. Screens, sums and records ask here, so that no two of them differ by a
// cent.
//
// A line is worth its quantity times its price, rounded once, less its discount, which is rounded too. Both
// are as the customer reads them: by pure live seed, where the line is sold so. A mix stands above its
// components. While it has the price that they give it, it is worth what they are together, to the cent.
//
// A line may go on with the one above: the same seed for the same price, out of another lot. Together they
// are worth what one line would be, so each has what it adds to those above it.
#pragma once
#include <string>
#include <vector>
#include "fixed_amount.h"

struct priced_line {
  enum { alone, mix, component } role = alone;
  amount quantity = quantity_one, price = 0;  // 4 decimals
  amount kept = 0;                            // with the price, as below
  amount discount = 0;                        // 1000 is 10 %
  bool goes_on = false;
};
// In cents, as many as there are lines. Components have theirs too, which their mix includes.
std::vector<amount> worth_of_lines(const std::vector<priced_line>&);
amount price_of_mix(amount worth, amount quantity);  // for a unit of it

// 8.00 a bushel is 0.1333 a pound, but 3,000 pounds are worth 400.00. So documents keep a price that was
// converted with 10 decimals, too. It holds as long as it is the one that stands there, rounded: whoever puts
// another price needn't know of it.
constexpr amount exact_units = rate_one;  // in a price with 4 decimals
inline bool holds(amount price, amount kept) { return kept && rounded_quotient(kept, exact_units) == price; }
inline amount exact_price(amount price, amount kept) {
  return holds(price, kept) ? kept : rounded_product(price, exact_units, 1);
}
inline amount full_worth(amount quantity, amount price, amount kept = 0) {
  return holds(price, kept) ? rounded_product(kept, quantity, units_in_cent * exact_units)
                            : rounded_product(price, quantity, units_in_cent);
}
inline amount discount_on(amount worth, amount discount) {
  constexpr amount all = 10000;
  return rounded_product(worth, discount, all);
}
// Of seed that comes back in parts the last one brings the cents that are left of its discount. They are kept
// with the amount and the rate, and hold as long as both stand there. A document in a foreign currency has
// them for both currencies, with ";" between.
std::string told_discount(amount worth, amount rate, amount discount);
amount discount_as_told(const std::string& told, amount worth, amount rate, amount by_rate);
// Line by line. `above` is kept by the caller: what the lines are worth with which this one goes on.
inline amount discount_on_part(amount& above, bool goes_on, amount worth, amount discount) {
  const amount before = goes_on ? above : 0;
  above = before + worth;
  return discount_on(above, discount) - discount_on(before, discount);
}
