/*
 * Refreshes the column prices of an item when its cost changes.
 */
#include "margin_prices.h"

#include "slotio/items.h"
#include "tables/inventory.h"

void follow_cost_with_prices(record_buffer* item, amount cost) {
  constexpr amount priced_by_margin = -1;
  if (fixed_int(item, inventory::fixed::cost) != priced_by_margin) return;
  for (int n = occ_count(item, inventory::text::markup); n > 0; --n) {
    // A margin of 0.25 leaves 0.75 to divide by: cost 7.50 gives 10.00. A margin of 1 leaves
    // nothing and is skipped.
    const amount share = quantity_one - number_in(item, inventory::text::markup, n);
    if (share && !text_in(item, inventory::text::markup, n).empty())
      occ_put_text2(item, inventory::text::price, n,
                    std::to_string(scaled_product(cost, quantity_one, share)).c_str());
  }
}
