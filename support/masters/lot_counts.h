// What was counted of a lot. The difference to what the books have is posted against the account for balance
// offsets: that is how the first stock gets in, too. It costs what the lot does, unless it takes back what
// earlier counts have found (seedstock/counted.h).
//
//   count_lot(db, {lot, "50LB BAG", "WH2", 12500 * quantity_one, today()});
#pragma once
#include "fixed_amount.h"
#include "masters.h"

struct lot_count {
  mlDMA lot = 0;
  std::string package, location;  // may be left out where it's clear which of its places is meant
  amount counted = 0;
  std::uint16_t day = 0;
  std::string unit = {};  // in which it was counted, as U for bags; "": the lot's
};
struct lot_count_result : card_result {
  amount more = 0;  // than there was: what has been posted
  bool found_at_former_cost = false;  // what must follow is being edited
};
lot_count_result count_lot(int db, const lot_count&);
