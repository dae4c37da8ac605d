// Lines that are bought or sold by pure live seed. Records hold quantities and prices in bulk, with the
// fraction that was used; the screen shows the other figures.
//
//   constexpr bulk_columns columns{{text::ordered, text::shipped}, {text::unit_price, text::unit_cost}, ...};
//   store_bulk(stored, now, columns);                        `now` has the lines as they were typed
//   if (const auto pure = pure_line_in(record, columns, line)) ... pure->shown(quantity),
//   pure->shown_price(price)
#pragma once
#include <optional>
#include "fixed_amount.h"
#include "grkit/goods.h"

// Where a kind of document keeps them; 0: there is none.
struct bulk_columns {
  int quantities[2], prices[2], unit, is_pls, pls_share;  // texts
  int lot;                                                // value
  // The first of `prices` as it was agreed. Several have the same one in bulk, so it can't be told from that.
  int pure_price = 0;
};

struct pure_line {
  seed_goods lot;
  mlDMA lot_address;
  amount fraction;  // 4 decimals

  amount shown(amount bulk) const;
  amount shown_price(amount bulk, amount agreed = 0) const;  // `agreed` as long as it is that in bulk
  amount bulk_price(amount pure) const;
};
// Nothing for lines that are in bulk, or by area.
std::optional<pure_line> pure_line_in(const record_buffer*, const bulk_columns&, int line);

void store_bulk(const record_buffer* stored, record_buffer* now, const bulk_columns&);
