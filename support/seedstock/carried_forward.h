// What all stock documents up to a day come to, by lot and package, written as entries of the journal that
// post nothing: so quantities and values can still be told when the documents themselves are put away.
#pragma once
#include "grkit/lot_moves.h"

struct carrying {
  std::uint16_t day = 0;
  std::string remark = "Carried forward";  // on the last line of each entry
};
struct carried_result {
  int entries = 0, lines = 0;
  std::string why;          // not empty: it was refused
  bool is_carried = false;  // to that day, now or before
  std::string last_number;
};
// A day that was carried forward already isn't a second time.
carried_result carry_stock_forward(int db, const carrying&);
