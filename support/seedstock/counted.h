// What the counts of a lot have found so far, or missed: all of them together.
//
// The rule: what one count finds and another one misses was never there, and what turns up again was never
// gone. It goes back at the cost at which it was posted, and leaves nothing in the books: whether a bill was
// typed late, corrected or voided, somebody had miscounted, or the seed had only changed places. What is
// found beyond that costs what the lot does.
//
// Before any seed has come with a document, a count finds nothing: it tells the lot's first stock.
//
// A bill of December, typed in January, makes the count of December 31 wrong on that day. The next count
// tells so, and what it takes back is posted on the day of the first: the stock of the year's end is right,
// too. Therefore a count remembers what it knew. Any other loss belongs to the day on which it was found.
#pragma once
#include <map>
#include <span>
#include "recosting.h"

struct counted_seed {
  amount quantity = 0;
  cost_split cents = {};

  counted_seed undone_by(amount found) const;  // what the next count takes back of these
};
std::uint16_t first_arrival(std::span<const lot_line>);  // a day; with a document
using cents_of_line = std::function<cost_split(const lot_line&)>;
counted_seed counted(std::span<const lot_line>, const cents_of_line& = &lot_line::cents);

// Seed of which nobody has told where it lies may lie there, too.
bool has_moved_at(const lot_line&, const std::string& place);
// What had moved there when it was counted on that day, the counts included. Documents of the same day may
// have come before or after, unless the count was typed when that was over (`whole_day`).
amount moved_until_count(std::span<const lot_line>, const std::string& place, std::uint16_t day,
                         bool whole_day);
// Which part of what is found on `day` belongs to the days of earlier counts.
std::map<std::uint16_t, amount> found_late(std::span<const lot_line>, const std::string& place,
                                           std::uint16_t day, amount found);
