// The threads that tasks run on. Each takes one screen after another; a new one starts when all are busy.
#pragma once
#include <string>
#include "pws.h"

// What a task gets from the one that opens it.
struct opening {
  PWS* parent = nullptr;
  int mode = 0;  // `opened`, with what `screen` has added
  std::string name;
  record_buffer* definition = nullptr;      // the task becomes its owner
  std::uint64_t handover = 0, purpose = 0;  // a record for the screen, and what for (global_handover)
};

// Returns when the task has taken all that over. Null: all threads are busy, or the system ends.
PWS* start_task(const opening&);

// For a task that runs another screen itself.
void take_screen(PWS*, const opening&);
void run_screen(PWS*);  // with the company's changes, until it ends
void let_parent_go_on(PWS*);
