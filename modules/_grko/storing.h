// Between the screen and the record.
#pragma once
#include "grko.h"

void complete_order(filing&);  // what the description's fields don't copy; changes nothing but the record
// The orders and invoices that have drawn from it. `change` tells whether it has changed the record.
bool change_followers(int db, const record_buffer* order,
                      const std::function<bool(record_buffer*, bool is_order)>& change);
// Orders and invoices that have drawn from one that is deleted no longer name it.
bool forget_in_followers(int db, const record_buffer* order);
bool relist_on_receipts(int db, mlDMA order, const record_buffer* stored, const record_buffer* now);
