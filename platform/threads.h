// Threads, events, waits and time.
#pragma once

// A small number that names the calling thread in this process, never 0 and never 0xFFFFFFFF.
std::uint32_t thread_id();

// Starts a thread that runs body(argument). False when the system refuses.
bool start_thread(const char* name, void (*body)(void*), void* argument);

// Milliseconds of a clock that only goes forward; wraps after 49 days.
std::uint32_t clock_ms();

void thread_sleep(std::uint32_t ms);

constexpr int forever = -1;

// Something that threads wait for. An automatic event lets one waiter through for each signal, a manual one
// all until it is reset. A zeroed event is automatic and not signalled.
struct event {
  std::atomic<std::uint32_t> signalled{0};
  bool manual = false;
};
void signal_event(event&);
void reset_event(event&);
bool wait_event(event&, int ms = forever);                        // false: the time is up
int wait_any(event* const* events, int count, int ms = forever);  // which one, -1 when the time is up

// Waiting for words in memory that other threads change. Whoever changes what somebody may wait for calls
// wake(&word) afterwards; `ready` is tested again after each wake, and once before.
void wake(const void* word);
bool wait_until(const void* word, const std::function<bool()>& ready, int ms = forever);
