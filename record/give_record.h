// For work that a task leaves to another thread.
#pragma once
#include "mem_block.h"

// The buffer goes over with its lock: from now on only that task uses it. Null does nothing.
void give_record(record_buffer*, PWS* to);
