// The journal as a name's documents stand in it.
#pragma once
#include "common.h"

namespace get {

// The journal records of one kind (tj::kind) that name a partner, by date.
void for_each_journal(int kind, mlDMA name, const std::function<void(const record_ptr&)>&, int first_day = 0);

// What a customer has paid in advance and not used yet, by all that is posted for him but for one document.
// What he has put down for goods that are laid away is theirs.
std::int64_t paid_in_advance(mlDMA customer, mlDMA but_for = 0);
bool is_for_prepayments(mlDMA account);
std::int64_t used_in_advance(const record_buffer* journal);  // of that; below 0: paid
}
