// A bill that is typed late may bring goods that were sold, without being there, after its own date. What they
// cost beside what was booked for those sales belongs on the sales' days: on the bill's date the goods still
// lay there.
#pragma once
#include <map>

#include "document.h"

// Cents by day, all later than `date`. `taken`: as for settle_stock.
std::map<std::uint16_t, amount> cost_of_later_sales(const filing&, const record_buffer* item, int taken,
                                                    std::uint16_t date);
