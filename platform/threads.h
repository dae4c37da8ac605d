// Threads, events, waits and time.
//
// Nothing here polls: whoever changes a word that others may wait for calls `wake` on it.
//
//   job_state = done;                                                    the one that changes it
//   wake(&job_state);
//
//   wait_until({&job_state, &stop_word}, [&] { return job_state == done || stop_word != 0; });
#pragma once
#include <initializer_list>

// A small number that names the calling thread in this process, never 0 and never 0xFFFFFFFF. No two threads
// ever get the same one.
std::uint32_t thread_id();

// Starts a thread that runs body(argument). False when the system refuses.
bool start_thread(const char* name, void (*body)(void*), void* argument);

// Milliseconds of a clock that only goes forward; wraps after 49 days, so subtract, never compare.
std::uint32_t clock_ms();

// For how long this computer has slept since it was started; clock_ms stands still meanwhile. A server gives
// the locks of a computer that sleeps to others, and mostly nothing tells it when it wakes.
std::uint32_t slept_ms();
bool has_slept_since(std::uint32_t slept_before);

void thread_sleep(std::uint32_t ms);

constexpr int forever = -1;

// Something that threads wait for: it lets one of them through for each signal.
struct event {
  std::atomic<std::uint32_t> signalled{0};
};
void signal_event(event&);
void reset_event(event&);
bool wait_event(event&, int ms = forever);                        // false: the time is up

// Waiting for words in memory that other threads change. `ready` is tested before the wait and again after
// each wake, never under a lock; its last answer is returned, so false means that the time is up.
void wake(const void* word);
void wake_one(const void* word);  // for words of which each change lets only one waiter go on
bool wait_until(const void* word, const std::function<bool()>& ready, int ms = forever);
bool wait_until(std::initializer_list<const void*> words, const std::function<bool()>& ready,
                int ms = forever);

extern constinit thread_local std::uint32_t own_thread_id [[gnu::tls_model("initial-exec")]];
std::uint32_t name_this_thread();
inline std::uint32_t thread_id() { return own_thread_id ? own_thread_id : name_this_thread(); }
