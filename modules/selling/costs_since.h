// What goods have cost that were sold before they came, or before their bill was corrected.
#pragma once
#include <limits>
#include <optional>
#include <string>

#include "get/taken_goods.h"

// Of a unit. What is still to come costs what was booked for it; nothing: they came so long ago that the item
// doesn't tell. `until`: what has come from then on isn't there yet.
constexpr amount until_now = std::numeric_limits<amount>::max();
std::optional<amount> cost_since(const record_buffer* item, const get::stock_entry& sold,
                                 amount until = until_now);
// Those goods, in the order in which they came, and last what is still to come. Other sales that were short
// at the same time share them.
get::stock goods_since(const record_buffer* item, const get::stock_entry& sold, amount until = until_now);
// What the goods of a line have cost by now beside what was booked for them, in cents.
amount dearer_since(int db, const std::string& taken);
// Of a sale's line, as it was posted. Where the goods have turned out to cost otherwise when the sale's
// period was over, they tell that themselves (following/line_postings.h).
amount cost_when_sold(const record_buffer* sale, int line, amount posted);
// For invmod: how the goods of a line come in again, in the stock entry with this number, at what they have
// cost: also where they go at a standard. Of a kit, each component. "": the line has sold none.
std::string goods_of_sold(const record_buffer* sale, int line, amount entry);
