// Whether a grower has sent his bill for seed that came before.
#pragma once
#include "mem_block.h"

bool is_billed(int db, mlDMA lot);
