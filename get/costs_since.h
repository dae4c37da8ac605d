// What goods have cost that were sold before they came, or before their bill was corrected.
#pragma once
#include <limits>
#include <optional>

#include "taken_goods.h"

namespace get {

// Of a unit. What is still to come costs what was booked for it; nothing: they came so long ago that the item
// doesn't tell. `until`: what has come from then on isn't there yet.
constexpr amount until_now = std::numeric_limits<amount>::max();
std::optional<amount> cost_since(const record_buffer* item, const stock_entry& sold,
                                 amount until = until_now);
// Those goods, in the order in which they came, and last what is still to come. Other sales that were short
// at the same time share them.
stock goods_since(const record_buffer* item, const stock_entry& sold, amount until = until_now);
// What they have cost by now beside what was booked for them, in cents.
amount dearer_since(const record_buffer* item, const taken_goods& sold);
}
