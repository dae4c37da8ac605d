// What a nursery is owed for a purchase order: the purchase invoice that is made with it, and compared with
// the nursery's own later. It is put right when the order is sent again.
#pragma once
#include <map>

#include "driver.h"

struct former_bill {
  using cells = std::map<std::string, std::string>;  // by label
  struct line {
    std::string mark;    // of the order's line that it has come from
    cells shown, typed;  // by a clerk
  };
  mlDMA invoice = 0;  // 0: there is none yet
  cells typed;
  std::vector<line> lines, ordered;  // as it stands, and as its order alone would have made it
};

former_bill bill_before(mlDMA invoice);  // before its order changes
bool make_bill(const std::string& order, const former_bill&, std::string& why);
