/*
 * Runs threads and lets them wait for changes in memory, on top of pthreads and futexes. Threads
 * made by start_thread are counted in `running`, and threads_have_ended waits for 0 there through
 * the same wait_until that others use. A wait enters the thread in hashed rows, tests its
 * condition and sleeps; `wake` searches the row of the changed word and rings the bells it finds.
 * The change must therefore come before the call of `wake`. In a forked child the count and the
 * rows start afresh.
 */
#include "threads.h"

#include <errno.h>
#include <linux/futex.h>
#include <pthread.h>
#include <sys/syscall.h>
#include <time.h>
#include <unistd.h>

#include <mutex>
#include <optional>
#include <utility>

#include "long_waits.h"
#include "process_end.h"

constinit thread_local std::uint32_t own_thread_id = 0;

std::uint32_t name_this_thread() {
  static constinit std::atomic<std::uint32_t> last{0};
  return own_thread_id = ++last;
}

namespace {

struct thread_start {
  void (*body)(void*);
  void* argument;
  // Linux takes at most 15 characters and the end mark; snprintf cuts longer names, which
  // pthread_setname_np would refuse.
  char name[16];
};

// Only a join tells that a thread is gone. Each that ends joins the one before it, so one join tells of all.
constinit std::atomic<int> running{0};
constinit thread_local bool counted = false;
constinit std::mutex ending_guard;
constinit std::optional<pthread_t> ended_last;

void join_ended(std::optional<pthread_t> next) {
  std::unique_lock hold(ending_guard);
  const std::optional<pthread_t> before = std::exchange(ended_last, next);
  hold.unlock();
  if (before) pthread_join(*before, nullptr);
}

void count_out() {
  --running;
  wake(&running);
}

[[maybe_unused]] const int forgets_threads = pthread_atfork(nullptr, nullptr, [] {
  running = 0;
  counted = false;
  // Another thread may have held the mutex at the fork, and in the child nobody would unlock it.
  new (&ending_guard) std::mutex;
  ended_last.reset();
});

void* run_thread(void* given) {
  thread_start start = *static_cast<thread_start*>(given);
  delete static_cast<thread_start*>(given);
  pthread_setname_np(pthread_self(), start.name);
  counted = true;
  start.body(start.argument);
  // Before counting out: once `running` is 0, threads_have_ended takes the last thread from
  // ended_last, and this one must have been entered by then.
  join_ended(pthread_self());
  if (counted) count_out();
  return nullptr;
}

}

bool start_thread(const char* name, void (*body)(void*), void* argument) {
  auto start = std::make_unique<thread_start>(thread_start{body, argument, {}});
  std::snprintf(start->name, sizeof start->name, "%s", name ? name : "task");
  // Counted before it exists, or threads_have_ended could see 0 while it's starting. A failed
  // start takes the count back.
  ++running;
  if (pthread_t thread; pthread_create(&thread, nullptr, run_thread, start.get())) {
    count_out();
    return false;
  }
  start.release();
  return true;
}

void stay_to_the_end() {
  // `counted` is set in threads from start_thread; the exchange clears it, so neither a second
  // call nor run_thread counts the thread out twice.
  if (std::exchange(counted, false)) count_out();
}

bool threads_have_ended(int ms) {
  const auto none_runs = [] { return running == 0; };
  if (!wait_until(&running, none_runs, ms)) return false;
  join_ended({});
  return true;
}

// Time ----------------------------------------------------------------------------------------------------

namespace {

// Gives the end as an absolute time: 1500 ms after 10.7 s are 11 s and 1200000000 ns, carried over
// to 12.2 s.
timespec after(int ms) {
  timespec t;
  clock_gettime(CLOCK_MONOTONIC, &t);
  t.tv_sec += ms / 1000;
  t.tv_nsec += ms % 1000 * 1000000L;
  if (t.tv_nsec >= 1000000000L) {
    ++t.tv_sec;
    t.tv_nsec -= 1000000000L;
  }
  return t;
}

}

static std::uint32_t ms_of(clockid_t clock) {
  timespec t;
  clock_gettime(clock, &t);
  return static_cast<std::uint32_t>(std::uint64_t(t.tv_sec) * 1000 + t.tv_nsec / 1000000);
}

std::uint32_t clock_ms() { return ms_of(CLOCK_MONOTONIC); }

std::uint32_t slept_ms() { return ms_of(CLOCK_BOOTTIME) - clock_ms(); }

// The two clocks are read one after the other.
bool has_slept_since(std::uint32_t slept_before) {
  constexpr int between_readings_ms = 1000;
  return static_cast<std::int32_t>(slept_ms() - slept_before) > between_readings_ms;
}

void thread_sleep(std::uint32_t ms) {
  timespec left{time_t(ms / 1000), long(ms % 1000) * 1000000L};
  while (clock_nanosleep(CLOCK_MONOTONIC, 0, &left, &left) == EINTR) {
  }
}

// Waiting -------------------------------------------------------------------------------------------------
//
// A waiter enters itself in the row of each word that it waits for and sleeps on a bell of its own. Waking a
// word for which nobody waits costs a glance at the row.

namespace {

using bell = std::atomic<std::uint32_t>;

struct waiter {
  const void* word;
  bell* rung;
  waiter *next, *before;
};

struct alignas(64) row {
  std::atomic<std::uint32_t> count{0};
  std::mutex guard;
  waiter *first = nullptr, *last = nullptr;
};

constinit row rows[256];

// The threads that wait stay in the parent when a process forks.
[[maybe_unused]] const int forgets_waiters = pthread_atfork(nullptr, nullptr, [] {
  for (row& r : rows) new (&r) row;
});

row& row_of(const void* word) {
  auto address = reinterpret_cast<std::uintptr_t>(word);
  // The top 8 bits of the product pick one of 256 rows. Different words can share a row, so `ring`
  // compares the word too.
  return rows[(address * 0x9E3779B97F4A7C15u) >> 56];
}

void enter(waiter& w) {
  row& r = row_of(w.word);
  std::lock_guard hold(r.guard);
  ++r.count;
  w.next = nullptr;
  w.before = r.last;
  (r.last ? r.last->next : r.first) = &w;
  r.last = &w;
}

void leave(waiter& w) {
  row& r = row_of(w.word);
  std::lock_guard hold(r.guard);
  --r.count;
  (w.before ? w.before->next : r.first) = w.next;
  (w.next ? w.next->before : r.last) = w.before;
}

void ring(const void* word, bool all) {
  std::atomic_thread_fence(std::memory_order_seq_cst);  // the change first, then the look for waiters
  row& r = row_of(word);
  if (!r.count.load(std::memory_order_relaxed)) return;
  std::lock_guard hold(r.guard);  // keeps the bells in place: their owners leave the row before they go
  for (waiter* w = r.first; w; w = w->next) {
    // A bell that has been rung already is passed over, so that wake_one goes on to a waiter that
    // nobody has woken yet.
    if (w->word != word || w->rung->exchange(1)) continue;
    syscall(SYS_futex, w->rung, FUTEX_WAKE_PRIVATE, 1, nullptr, nullptr, 0);
    if (!all) return;
  }
}

bool sleep_until_rung(bell& rung, const timespec* end) {  // false: the time is up
  while (!rung.load()) {
    // This futex call takes an absolute time on the monotonic clock, so `end` holds for repeated
    // sleeps. It returns at once when the bell is no longer 0.
    if (syscall(SYS_futex, &rung, FUTEX_WAIT_BITSET_PRIVATE, 0, end, nullptr, FUTEX_BITSET_MATCH_ANY) &&
        errno == ETIMEDOUT)
      return false;
  }
  return true;
}

bool is_before(const timespec& a, const timespec& b) {
  return a.tv_sec < b.tv_sec || (a.tv_sec == b.tv_sec && a.tv_nsec < b.tv_nsec);
}

// In pieces, where the thread has something to do meanwhile.
bool sleep_until_rung_or_needed(bell& rung, const timespec* end) {
  constexpr int longest_piece = 50;
  while (meanwhile) {
    const timespec soon = after(longest_piece);
    if (end && is_before(*end, soon)) break;
    if (sleep_until_rung(rung, &soon)) return true;
    meanwhile();
  }
  return sleep_until_rung(rung, end);
}

template <class Word>
bool wait_for(int count, Word word, const std::function<bool()>& ready, int ms) {
  if (ready()) return true;
  if (ms == 0) return false;
  timespec end;
  if (ms > 0) end = after(ms);
  bell rung{0};
  waiter few[4];
  std::unique_ptr<waiter[]> many(count > 4 ? new waiter[count] : nullptr);
  waiter* waiters = many ? many.get() : few;
  for (int i = 0; i < count; ++i) {
    waiters[i].word = word(i);
    waiters[i].rung = &rung;
    enter(waiters[i]);
  }
  // Pairs with the fence in `ring`: either the waker sees this thread in the row, or `ready` below
  // sees the change. Otherwise a wake could be missed.
  std::atomic_thread_fence(std::memory_order_seq_cst);
  bool done;
  while (!(done = ready())) {
    if (!sleep_until_rung_or_needed(rung, ms > 0 ? &end : nullptr)) {
      done = ready();
      break;
    }
    // Cleared before `ready` is tested again: a ring that comes after this stays and ends the next
    // sleep at once.
    rung.exchange(0);
  }
  // `ring` uses the bell under the row's guard, so once the rows are left nobody touches `rung`
  // and it may go.
  for (int i = 0; i < count; ++i) leave(waiters[i]);
  return done;
}

}

void wake(const void* word) { ring(word, true); }
void wake_one(const void* word) { ring(word, false); }

bool wait_until(const void* word, const std::function<bool()>& ready, int ms) {
  return wait_for(
      1, [&](int) { return word; }, ready, ms);
}

bool wait_until(std::initializer_list<const void*> words, const std::function<bool()>& ready, int ms) {
  return wait_for(
      static_cast<int>(words.size()), [&](int i) { return words.begin()[i]; }, ready, ms);
}

// Events --------------------------------------------------------------------------------------------------

void signal_event(event& e) {
  e.signalled.store(1);
  wake(&e);
}

void reset_event(event& e) { e.signalled.store(0); }

bool wait_event(event& e, int ms) {
  // The exchange takes the signal: of several waiters that wake, one gets it and the others sleep
  // on. Two signals before a wait count as one.
  return wait_until(
      &e, [&] { return e.signalled.exchange(0) != 0; }, ms);
}
