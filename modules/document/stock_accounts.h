// An account of the stock is worth what the items are, as long as nothing else is posted to it.
#pragma once
#include "document.h"
#include "fields.h"

bool is_inventory(mlDMA account);  // by its flags
// `item`: may be null.
bool is_account_of_stock(const document_block&, const record_ptr& item, mlDMA account);
// Whether a line books goods elsewhere, or something else there. `item`: what comes or goes; `posting`: the
// text that names each line's posting. What the stored version has posted so was asked about then.
bool misses_stock(const document_block&, mlDMA item, field account, int line, int posting);
bool wants_to_miss_stock(mlDMA item, mlDMA account);  // asks
// The same about the first such line. False: the clerk doesn't want that, and is there.
bool may_miss_stock(mlDMA item, field account, int line);
// The same where a line books what it sells, or what that has cost: to an account of the stock, goods or not.
bool sells_into_stock(const document_block&, mlDMA item, field account, int line, int posting);
bool may_sell_into_stock(field account, int line);
