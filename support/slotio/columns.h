// Whole columns of values at once, for those who read a million records.
#pragma once
#include "slotio.h"

int occ_copy_values(record_handle r, int field, std::uint64_t* to, int max);  // from the first on; how many
