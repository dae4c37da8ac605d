// What a nursery is owed for a purchase order: the purchase invoice that is made with it, and compared with
// the nursery's own later. It is made anew when the order is sent again.
#pragma once
#include <map>

#include "driver.h"

struct former_bill {
  using cells = std::map<std::string, std::string>;  // by label
  struct line {
    std::string mark;    // of the order's line that it has come from
    cells shown, typed;  // by a clerk
  };
  std::string number, nurserys_number, day;
  cells typed;
  std::vector<line> lines, ordered;  // as it stood, and as its order alone would have made it
};

// It goes before its order changes: what has come by it is open again then, line by line. False: it stays.
bool take_bill_back(driven_screen& vb, mlDMA invoice, former_bill&);
bool make_bill(const std::string& order, const former_bill&, std::string& why);
