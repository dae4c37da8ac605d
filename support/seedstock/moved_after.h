// How much seed has moved since a day: what there was on that day is what there is now, less this.
//
// The first question about a day goes through the journal from there on, and for a year before it through the
// purchases and sheets, whose seed may have come later. The answer stays with the thread until it asks about
// another day, or for day 0.
#pragma once
#include "grkit/lot_moves.h"

struct moved_stock {
  mlDMA variety, lot;  // lot 0: loose stock
  std::string place;   // package:location; ":HERE" where no location was named
  amount quantity;     // in the lot's unit
  amount worth = 0;    // cents
};
std::vector<moved_stock> stock_moved(std::uint16_t after, std::uint16_t until);
const std::vector<moved_stock>& stock_moved_after(std::uint16_t day);

// Of a lot in its unit, of a variety in its own, or in the one named. `place` may be "50LB BAG", ":WH2" or
// both.
double quantity_moved_after(std::uint16_t day, const seed_goods&, const std::string& place = "",
                            const std::string& unit = "");
