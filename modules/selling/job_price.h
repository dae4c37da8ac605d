#pragma once
#include "modules/document/document.h"

// What a job's customer pays for one of an item, with 4 decimals: what an invoice of that day would charge
// him. `owner`: his name, 0 when nobody is known yet. An hour of work costs the same however many there are:
// time tickets charge them day by day.
amount job_price(const document_block&, const record_ptr& item, mlDMA owner, std::uint16_t day,
                 amount quantity);
// For so many of them, in cents. Time tickets cut off what lies below a cent.
amount job_price_of_all(const document_block&, const record_ptr& item, mlDMA owner, std::uint16_t day,
                        amount quantity);
