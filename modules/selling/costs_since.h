// What the goods of a sale's lines have cost, also those that came later, or whose bill was corrected.
#pragma once
#include <string>

#include "get/costs_since.h"

// What the goods of a line have cost by now beside what was booked for them, in cents.
amount dearer_since(int db, const std::string& taken);
// Of a sale's line, as it was posted. Where the goods have turned out to cost otherwise when the sale's
// period was over, they tell that themselves (following/line_postings.h).
amount cost_when_sold(const record_buffer* sale, int line, amount posted);
// For invmod: how the goods of a line come in again, in the stock entry with this number, at what they have
// cost: also where they go at a standard. Of a kit, each component. "": the line has sold none.
std::string goods_of_sold(const record_buffer* sale, int line, amount entry);
