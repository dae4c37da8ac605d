// The one kind of lock in the process.
//
//   lock_scope hold(task->dc_lock);     taken for the scope; the owner may take it again
//   dc_yield rest(task->dc_lock);       inside: lets go of every hold of this thread, for a call that may
//                                       wait or re-enter; the holds are back at the end of the scope
//
// Taking a free lock costs a few nanoseconds. A zeroed lock is free.
#pragma once
#include "threads.h"

struct owner_lock {
  std::atomic<std::uint32_t> owner{0};  // thread that has it, 0 none
  std::atomic<std::uint32_t> waiters{0};
  std::uint32_t depth = 0;  // holds of the owner
  // Waiting ends without the lock once this word isn't 0 (the system shuts down; whoever sets it wakes it).
  // Null: never. Only for locks that guard pictures; what guards records waits to the end.
  const std::atomic<std::uint16_t>* give_up = nullptr;
};

enum class taken { now, again, no };
taken try_lock(owner_lock&);     // no: another thread has it
bool take_lock(owner_lock&);     // waits; false when given up
void release_lock(owner_lock&);  // does nothing unless the calling thread has it
bool holds_lock(const owner_lock&);

struct lock_scope {
  explicit lock_scope(owner_lock& l) : lock(l), held(take_lock(l)) {}
  ~lock_scope() {
    if (held) release_lock(lock);
  }
  lock_scope(const lock_scope&) = delete;
  lock_scope& operator=(const lock_scope&) = delete;
  owner_lock& lock;
  bool held;
};

struct dc_yield {
  explicit dc_yield(owner_lock& l);
  ~dc_yield();
  dc_yield(const dc_yield&) = delete;
  dc_yield& operator=(const dc_yield&) = delete;
  owner_lock& lock;
  std::uint32_t holds;
};

inline bool holds_lock(const owner_lock& l) { return l.owner.load(std::memory_order_relaxed) == thread_id(); }

inline taken try_lock(owner_lock& l) {
  std::uint32_t nobody = 0, me = thread_id();
  if (l.owner.compare_exchange_strong(nobody, me)) {
    l.depth = 1;
    return taken::now;
  }
  return nobody == me ? (++l.depth, taken::again) : taken::no;
}

bool wait_for_lock(owner_lock&);
inline bool take_lock(owner_lock& l) { return try_lock(l) != taken::no || wait_for_lock(l); }

inline void release_lock(owner_lock& l) {
  if (!holds_lock(l) || --l.depth) return;
  l.owner.exchange(0);  // the release first, then the look for waiters
  if (l.waiters.load()) wake_one(&l.owner);
}
