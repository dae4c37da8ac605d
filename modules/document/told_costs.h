// Standard costs that documents have told of items: purchases, and changes of stock. Each keeps with its line
// what the item had cost before, and who had told that, to bring it back when it is undone.
#pragma once
#include <functional>

#include "records.h"
#include "tables/inventory.h"

inline mlDMA teller_of(const record_buffer* item) {
  return occ_value(item, inventory::value::cost_told_by, 1);
}

struct told_cost {
  std::string cost;  // "": the same as before
  mlDMA teller = 0;
};

// Somebody has told the item's cost since a document did which is undone now, or put right, or comes back.
// What he would bring back was `before`, and is `now` from now on. A cost of "" is any, or stays.
void correct_later_cost(const record_buffer* item, const told_cost& before, const told_cost& now);
// The same, by the one who did so next: the first from the last one back whose `former` is wanted. Gives
// that, with its cost.
told_cost replace_former_cost(const record_buffer* item,
                              const std::function<bool(const told_cost& former)>& is_wanted,
                              const told_cost& now);
// What to bring back, when whoever had told that was voided while somebody edited the later document.
told_cost still_told(const record_buffer* item, told_cost former);
