// What goods have cost that were sold before they came, or before their bill was corrected.
#pragma once
#include <optional>
#include <string>

#include "get/taken_goods.h"

// Of a unit. What is still to come costs what was booked for it; nothing: they came so long ago that the item
// doesn't tell.
std::optional<amount> cost_since(const record_buffer* item, const get::stock_entry& sold);
// For invmod: how a kit that was sold comes in again, each component at what it has cost, in the stock
// entry with this number. "": it is no kit.
std::string components_of_sold(const record_buffer* sale, int line, amount entry);
