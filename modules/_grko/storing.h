// Between the screen and the record.
#pragma once
#include "grko.h"

void complete_order(filing&);  // what the description's fields don't copy; changes nothing but the record
// The orders and invoices that have drawn from it. `change` tells whether it has changed the record.
bool change_followers(int db, const record_buffer* order,
                      const std::function<bool(record_buffer*, bool is_order)>& change);
// Orders and invoices that have drawn from one that is deleted no longer name it.
bool forget_in_followers(int db, const record_buffer* order);
// What invoices have shipped for the line, and orders have drawn, as the variety that it has on the screen,
// while the stored order has another one there. They have drawn nothing of that line; from now on it counts
// as delivered.
struct shipped_line {
  mlDMA document;
  int line;
  mlDMA lot;
  double quantity;
  seed_unit unit;
  amount pure_share;
  std::vector<serving> taken = {};  // from other lines of the order, which had that variety already
};
std::vector<shipped_line> shipped_instead(const order_block&, const record_buffer* order, int line);
// Those of them that were forgotten on the order, and added to one of its invoices.
std::vector<shipped_line> shipped_beside(const order_block&, const record_buffer* order, int line);
// Both, for the contracts behind the order: these count it from now on, too.
line_quantities shipped_before_corrected(const filing&);
bool relist_on_receipts(int db, mlDMA order, const record_buffer* stored, const record_buffer* now);
