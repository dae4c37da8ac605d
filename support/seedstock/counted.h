// What the counts of a lot have found so far, or missed: all of them together.
//
// The rule: what one count finds and another one misses was never there, and what turns up again was never
// gone. It goes back at the cost at which it was posted, and leaves nothing in the books: whether a bill was
// typed late, corrected or voided, somebody had miscounted, or the seed had only changed places. What is found
// beyond that costs what the lot does.
//
// Before any seed has come with a document, a count finds nothing: it tells the lot's first stock.
#pragma once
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
