// The threads that tasks run on. Each takes one screen after another; a new one starts when all are busy.
#pragma once
#include <string>
#include "pws.h"

// What a task gets from the one that opens it.
struct opening {
  PWS* parent = nullptr;
  int mode = 0;  // screen_mode
  std::string name;
  record_buffer* definition = nullptr;  // the task becomes its owner
  bool popup = false;
  bool parent_waits = false;
  bool special_right = false;               // the opener's goes along
  std::uint64_t handover = 0, purpose = 0;  // a record for the screen, and what for (global_handover)
};

// Returns when the task has taken all that over. False: it can't be started.
bool start_task(const opening&);
