// Zeros in front of a record's bytes of fixed place make its image longer; whatever is read stays as it was.
#pragma once
#include <limits>

#include "mem_block.h"

int count_filling(const record_buffer*);
void put_filling(record_buffer*, int count);
// Texts that say nothing: its length may be odd then.
void drop_empty_end(record_buffer*, int most = std::numeric_limits<int>::max());
