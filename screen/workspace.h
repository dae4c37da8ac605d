// The life of a task's workspace, and how a thread finds, changes and leaves its own.
//
// A thread that asks for its workspace the first time (current_pws, pws.h) gets a root workspace, which lives
// at least as long as the thread. A task opened from another gets a child workspace. While something runs in
// a workspace its `use_count` is above 0. Idle ones are swept: not at once, since the parent may still read
// what a screen left there.
#pragma once
#include "pws.h"

// For a thread that works for another task: bound to it for the scope, then back to its own.
//
//   pws_scope as(parent);
//   if (as.task) prompt(4, field);      null: that task has gone meanwhile, the thread stays with its own
struct pws_scope {
  explicit pws_scope(PWS* task);
  ~pws_scope();
  pws_scope(const pws_scope&) = delete;
  pws_scope& operator=(const pws_scope&) = delete;
  PWS* task;
  PWS* before;
};

// Keeps a workspace from being swept for the scope.
struct in_use {
  explicit in_use(PWS*);
  ~in_use();
  in_use(const in_use&) = delete;
  in_use& operator=(const in_use&) = delete;
  PWS* task;
};

// Tries the task's drawing lock: 0 taken (or nobody needs it: the system shuts down), -1 the thread has it
// already and leaves it alone, 1 another thread has it. To wait for it: lock_scope hold(task->dc_lock).
int lock_DC(PWS*);

// Destroys the idle workspaces. Does nothing within 2 seconds of the last sweep.
void CleanupPWS();

// Destroys one workspace with all memory blocks that it owns. 1: done, or left alone since it is in use; 0:
// there is no such workspace. `before` may be null.
int DestroyPWS(PWS*, PWS* before = nullptr);
