// For work that a task leaves to another thread.
#pragma once
#include <atomic>
#include "mem_block.h"

// The buffer goes over with its lock: from now on only that task uses it. Null does nothing.
void give_record(record_buffer*, PWS* to);

// How many threads have such work just now, whichever module gave it. `wake` (platform/threads.h) follows
// each change.
extern std::atomic<int> threads_at_work;
extern std::atomic<std::uint32_t> work_given_at;  // the last of it: clock_ms()
