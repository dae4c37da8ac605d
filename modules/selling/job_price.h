#pragma once
#include "modules/document/document.h"

// What a job's customer pays for one of an item, with 4 decimals: what an invoice of that day would charge
// him. `owner`: his name, 0 when nobody is known yet. But an hour of work costs all of them the same, its
// first price: that is how time tickets charge it.
amount job_price(const document_block&, const record_ptr& item, mlDMA owner, std::uint16_t day,
                 amount quantity);
// For so many of them, in cents.
amount job_price_of_all(const document_block&, const record_ptr& item, mlDMA owner, std::uint16_t day,
                        amount quantity);
