// What a clerk has typed on a line while the wrong seed stood there.
//
// The rule: it is meant for the right seed, too, and all that the wrong one has brought goes with that. (For
// quantities and prices see items.cpp.) What has come from an order belongs to the seed that was ordered.
#pragma once
#include <optional>
#include "grkit/packages.h"
#include "seed_sales.h"

class typed_on_line {
 public:
  typed_on_line(const seed_sale_block&, int line);  // while the former seed stands there
  void put_measure(int line) const;  // before the right seed fills the line: its price goes by that
  void put_terms(int line) const;    // afterwards

 private:
  const seed_sale_block& m;
  packing packed;
  std::string is_pls, tax_mark, agreement, treatment, coating;
  std::optional<amount> vat_rate;
  composite_account account;
  amount ordered_in_bulk = 0, shipped_in_bulk = 0;  // 0: it was typed as pure live seed
};

// The line's seed gives way to something that isn't known. What follows has its own unit and package, unless
// they were typed.
void leave_usual_measure(const seed_sale_block&, int line);
