#include "billed.h"

#include "seedstock/recosting.h"

// The seed was there already: the bill has brought its value alone.
bool is_billed(int db, mlDMA lot) {
  const std::vector<lot_line> lines = lines_of_lot(db, lot);
  return std::ranges::any_of(
      lines, [](const lot_line& l) { return l.kind == cost_of::purchase && !l.quantity && l.worth > 0; });
}
