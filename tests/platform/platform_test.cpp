/*
 * Tests events, the start and end of threads, owner_lock and heaps, mostly by setting several
 * threads on one object and checking exact totals afterwards. in_threads joins its threads before
 * it returns, so what they wrote can be read at once. Where threads wait for a value, one changes
 * an atomic and calls wake on its address, and wait_until looks at its condition again.
 */
#include <gtest/gtest.h>

#include <thread>

#include "platform/heaps.h"
#include "platform/locks.h"
#include "platform/process_end.h"
#include "platform/threads.h"

// Runs `body` in `count` threads at once and waits for their end.
static void in_threads(int count, const std::function<void(int)>& body) {
  std::vector<std::thread> threads;
  for (int i = 0; i < count; ++i) threads.emplace_back(body, i);
  for (auto& t : threads) t.join();
}

TEST(threads, an_automatic_event_lets_one_waiter_through_for_each_signal) {
  event bell, all_through;
  std::atomic<int> through{0};
  std::thread signals([&] {
    // Each signal waits until someone has come through, because two in a row might let only one
    // waiter in. Four threads with 25 waits each use up all 100.
    for (int i = 1; i <= 100; ++i) {
      signal_event(bell);
      wait_until(&through, [&] { return through >= i; });
    }
  });
  in_threads(4, [&](int) {
    for (int i = 0; i < 25; ++i) {
      wait_event(bell);
      ++through;
      wake(&through);
    }
  });
  signals.join();
  EXPECT_EQ(through, 100);
  EXPECT_FALSE(wait_event(bell, 0));
}

TEST(threads, start_with_their_argument_and_a_number_of_their_own) {
  struct {
    event done;
    std::uint32_t number = 0;
  } seen;
  ASSERT_TRUE(start_thread(
      "a name longer than the system takes",
      [](void* argument) {
        auto* to = static_cast<decltype(seen)*>(argument);
        to->number = thread_id();
        signal_event(to->done);
      },
      &seen));
  ASSERT_TRUE(wait_event(seen.done, 10000));
  EXPECT_NE(seen.number, 0u);
  EXPECT_NE(seen.number, thread_id());
}

TEST(threads, have_ended_only_when_their_own_objects_are_gone) {
  static std::atomic<bool> may_end{false};
  static std::atomic<int> gone{0};
  struct slow_to_go {
    ~slow_to_go() {
      thread_sleep(50);
      ++gone;
    }
  };
  const auto body = [](void*) {
    static thread_local slow_to_go own;
    static_cast<void>(&own);
    wait_until(&may_end, [] { return may_end.load(); });
  };
  const auto lasting = [](void*) {
    // Leaves this thread out of the count: it sleeps on, and threads_have_ended still answers
    // true.
    stay_to_the_end();
    thread_sleep(UINT32_MAX);
  };
  ASSERT_TRUE(start_thread("lasting", lasting, nullptr));
  for (int n = 0; n < 3; ++n) ASSERT_TRUE(start_thread("ending", body, nullptr));
  EXPECT_FALSE(threads_have_ended(0));
  may_end = true;
  wake(&may_end);
  EXPECT_TRUE(threads_have_ended(60'000));
  // The 50 ms in each destructor would show here if a thread counted as ended too early.
  EXPECT_EQ(gone, 3);
}

TEST(locks, keep_threads_apart_and_let_the_owner_in_again) {
  owner_lock lock;
  long sum = 0;
  in_threads(4, [&](int) {
    for (int i = 0; i < 50000; ++i) {
      lock_scope hold(lock);
      lock_scope again(lock);
      ++sum;
    }
  });
  EXPECT_EQ(sum, 200000);
  EXPECT_EQ(lock.owner, 0u);
  EXPECT_EQ(lock.waiters, 0u);
}

TEST(locks, yield_lets_go_of_every_hold_and_takes_them_back) {
  owner_lock lock;
  auto free_for_others = [&] {
    bool free = false;
    in_threads(1, [&](int) {
      free = try_lock(lock) == taken::now;
      if (free) release_lock(lock);
    });
    return free;
  };
  { dc_yield without_any_hold(lock); }
  EXPECT_TRUE(free_for_others());
  take_lock(lock);
  take_lock(lock);
  {
    dc_yield rest(lock);
    EXPECT_FALSE(holds_lock(lock));
    EXPECT_TRUE(free_for_others());
  }
  // Both holds are back after the yield, so one release doesn't free the lock yet.
  EXPECT_EQ(lock.depth, 2u);
  release_lock(lock);
  EXPECT_FALSE(free_for_others());
  release_lock(lock);
  EXPECT_TRUE(free_for_others());
}

TEST(locks, a_wait_ends_without_the_lock_when_the_system_shuts_down) {
  std::atomic<std::uint16_t> shutdown{0};
  owner_lock lock;
  lock.give_up = &shutdown;
  take_lock(lock);
  std::thread ends([&] {
    wait_until(
        &shutdown, [&] { return lock.waiters == 2; }, 50);
    shutdown = 1;
    wake(&shutdown);
  });
  in_threads(2, [&](int) {
    // This scope ends without having got the lock and must not release it; the main thread still
    // owns it afterwards.
    lock_scope hold(lock);
    EXPECT_FALSE(hold.held);
  });
  ends.join();
  EXPECT_TRUE(holds_lock(lock));
}

TEST(heaps, give_zeroed_aligned_memory_and_take_all_of_it_back) {
  heap* h = create_heap();
  in_threads(4, [&](int) {
    void* kept = nullptr;
    for (std::size_t bytes = 0; bytes < 3000; bytes += 7) {
      auto* memory = static_cast<unsigned char*>(heap_alloc(h, bytes));
      ASSERT_EQ(reinterpret_cast<std::uintptr_t>(memory) % 16, 0u);
      ASSERT_TRUE(std::all_of(memory, memory + bytes, [](unsigned char c) { return c == 0; }));
      std::memset(memory, 0xFF, bytes);
      // Sizes alternate between even and odd. An odd one frees the even block before it, and the
      // odd blocks are left for destroy_heap.
      if (bytes % 2) heap_free(h, kept);
      kept = bytes % 2 ? nullptr : memory;
    }
  });
  // Anything added to this size for alignment or bookkeeping could wrap to a small number, so the
  // answer has to be null.
  EXPECT_EQ(heap_alloc(h, SIZE_MAX - 8), nullptr);
  destroy_heap(h);  // the sanitizers tell what is left over
}
