// Standard costs that documents have told of items: purchases, and changes of stock. Each keeps with its line
// what the item had cost before, and who had told that, to bring it back when it is undone.
#pragma once
#include "records.h"
#include "tables/inventory.h"

inline mlDMA teller_of(const record_buffer* item) {
  return occ_value(item, inventory::value::cost_told_by, 1);
}

// Somebody has told the item's cost since this document did, which is undone now, or put right. What he would
// bring back is `cost` from now on, which `teller` has told; "": as it is.
void correct_later_cost(mlDMA document, const record_buffer* item, const std::string& cost, mlDMA teller);
