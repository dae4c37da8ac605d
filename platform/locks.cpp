#include "locks.h"

// Most locks are held for less time than it takes to fall asleep.
static bool soon_free(owner_lock& l) {
  for (int turn = 0; turn < 100; ++turn) {
    if (!l.owner.load(std::memory_order_relaxed) && try_lock(l) != taken::no) return true;
    __builtin_ia32_pause();
  }
  return false;
}

bool wait_for_lock(owner_lock& l) {
  if (soon_free(l)) return true;
  bool got = false;
  auto got_or_given_up = [&] {
    got = try_lock(l) != taken::no;
    return got || (l.give_up && l.give_up->load());
  };
  ++l.waiters;
  wait_until({&l.owner, l.give_up}, got_or_given_up);
  --l.waiters;
  if (!got) wake_one(&l.owner);  // the release that woke this thread is for the next one
  return got;
}

dc_yield::dc_yield(owner_lock& l) : lock(l), holds(holds_lock(l) ? l.depth : 0) {
  if (!holds) return;
  l.depth = 1;
  release_lock(l);
}

dc_yield::~dc_yield() {
  if (holds && take_lock(lock)) lock.depth += holds - 1;
}
