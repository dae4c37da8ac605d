/*
 * Keeps a waiting thread lively and reports drives that don't answer. Work given to run_beside
 * goes through one shared pointer to a helper thread, which clears it when done and so lets the
 * caller go. A drive_call enters its start time in a slot, if one is free, and wakes a watcher
 * thread, which reports when the oldest entry reaches the limit and again when none does.
 */
#include "long_waits.h"

#include <errno.h>
#include <pthread.h>

#include <utility>

#include "drives.h"
#include "process_end.h"
#include "threads.h"

constinit thread_local pastime meanwhile = nullptr;

namespace {

constexpr int patience_ms = 3000;

constinit std::atomic<bool> near_files[0x10000];
constinit std::atomic<std::uint32_t> running[64];  // when each call has begun, by clock_ms; 0: none
constinit std::atomic<std::uint32_t> asked{0};     // since the watcher has looked

constinit std::atomic<const std::function<void()>*> work_beside{nullptr};

// A child process has the calling thread alone, and no windows.
[[maybe_unused]] const int forgets_calls = pthread_atfork(nullptr, nullptr, [] {
  meanwhile = nullptr;
  for (auto& since : running) since = 0;
});

void work_for_main_thread(void*) {
  stay_to_the_end();
  for (;;) {
    wait_until(&work_beside, [] { return work_beside != nullptr; });
    (*work_beside.load())();
    work_beside = nullptr;
    wake(&work_beside);
  }
}

struct found_call {
  const std::atomic<std::uint32_t>* place = nullptr;
  std::uint32_t since = 0, age = 0;
};

found_call longest_call() {
  found_call longest;
  for (const auto& place : running) {
    const std::uint32_t since = place;  // read first: it never lies ahead of the clock
    const std::uint32_t age = since ? clock_ms() - since : 0;
    if (since && (!longest.place || age > longest.age)) longest = {&place, since, age};
  }
  return longest;
}

void watch_calls(void* tell) {
  stay_to_the_end();
  bool told = false;
  const auto tell_once = [&](bool stands_still) {
    if (std::exchange(told, stands_still) != stands_still)
      reinterpret_cast<void (*)(bool)>(tell)(stands_still);
  };
  for (;;) {
    wait_until(&asked, [] { return asked != 0; });
    thread_sleep(patience_ms);  // most calls are over by then, and no further one has woken this thread
    // Cleared before the look at the slots: a call that begins after it sets the word again and
    // isn't missed.
    asked = 0;
    for (found_call call; (call = longest_call()).place;) {
      const bool stands_still = call.age >= patience_ms;
      tell_once(stands_still);
      // A call 1200 ms old is looked at again after 1800 ms; one that has reached 3000 ms is
      // waited for until its slot changes.
      if (stands_still)
        wait_until(call.place, [&] { return *call.place != call.since; });
      else
        thread_sleep(patience_ms - call.age);
    }
    tell_once(false);
  }
}

}

bool lies_here(disk_file f) { return static_cast<unsigned>(f) < std::size(near_files) && near_files[f]; }

void note_place(disk_file f) {
  if (static_cast<unsigned>(f) < std::size(near_files)) near_files[f] = drive_of(f) == drive_kind::here;
}

void forget_place(disk_file f) {
  if (static_cast<unsigned>(f) < std::size(near_files)) near_files[f] = false;
}

void run_beside(const std::function<void()>& work) {
  static const bool started = start_thread("drive", work_for_main_thread, nullptr);
  // The pointer holds one piece of work. When the pastime itself asks a drive during the wait,
  // that work runs here, on the caller's own thread.
  if (!started || work_beside) return work();
  work_beside = &work;
  wake(&work_beside);
  wait_until(&work_beside, [&] { return work_beside != &work; });
}

drive_call::drive_call() {
  // 0 marks a free slot, so a call that begins at 0 counts from 1.
  const std::uint32_t now = std::max(clock_ms(), 1u);
  for (auto& place : running)
    if (std::uint32_t none = 0; place.compare_exchange_strong(none, now)) {
      since = &place;
      break;
    }
  if (!asked.exchange(1)) wake(&asked);
}

drive_call::~drive_call() {
  // With all 64 slots taken the call ran unwatched.
  if (!since) return;
  // The caller still wants the errno of his call, which waking could change.
  const int why = errno;
  since->store(0);
  wake(since);
  errno = why;
}

void watch_drives(void (*tell)(bool)) { start_thread("drives", watch_calls, reinterpret_cast<void*>(tell)); }
