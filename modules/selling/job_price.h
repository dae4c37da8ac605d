#pragma once
#include "modules/document/document.h"

// What a job's customer is charged for one of an item, with 4 decimals. `owner`: his name, 0 when nobody is
// known yet. The least of the prices that are offered to him from a quantity on; else the one behind them.
amount job_price(const document_block&, const record_buffer* item, mlDMA owner, amount quantity);
