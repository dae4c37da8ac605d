// Items that are always priced from their cost: each column shows what its margin makes of that.
#pragma once
#include "fixed_amount.h"
#include "mem_block.h"

void follow_cost_with_prices(record_buffer* item, amount cost);
