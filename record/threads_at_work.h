// Documents that the station's threads file just now, while their screens go on. Modules have no other place
// that all of them share.
#pragma once
#include <atomic>
#include <functional>
#include <string>
#include <vector>

#include "mem_block.h"

struct work_of_thread {
  const void* by;
  int database;
  std::string number;          // in capitals
  std::vector<mlDMA> written;  // the document, when it is on file already, and those that its filing changes
};

void begin_work(work_of_thread);
void end_work(const void* by);

// How many there are. Who waits for one of them waits on this word.
extern std::atomic<int> threads_at_work;
extern std::atomic<std::uint32_t> work_given_at;  // the last of it: clock_ms()
bool any_at_work(const std::function<bool(const work_of_thread&)>& is_meant);
