// The one kind of lock in the process.
//
//   lock_scope hold(task->dc_lock);     taken for the scope; the owner may take it again
//   dc_yield rest(task->dc_lock);       inside: lets go of every hold of this thread, for a call that may
//   wait
//                                       or re-enter; the holds are back at the end of the scope
#pragma once

struct owner_lock {
  std::atomic<std::uint32_t> owner{0};  // thread that has it, 0 none
  std::atomic<std::uint32_t> waiters{0};
  std::uint32_t depth = 0;  // holds of the owner
  // Waiting ends without the lock once this word isn't 0 (the system shuts down). Null: never. Only for locks
  // that guard pictures; what guards records waits to the end.
  const std::atomic<std::uint16_t>* give_up = nullptr;
};

enum class taken { now, again, no };
taken try_lock(owner_lock&);  // no: another thread has it
bool take_lock(owner_lock&);  // waits; false when given up
void release_lock(owner_lock&);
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
