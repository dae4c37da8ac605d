/*
 * Keeps a list of what threads are filing, under one mutex; the atomic count beside it lets others
 * wait without that lock.
 */
#include "threads_at_work.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include "platform/threads.h"

std::atomic<int> threads_at_work{0};
std::atomic<std::uint32_t> work_given_at{0};

static std::mutex guard;
static std::vector<work_of_thread> all;

void begin_work(work_of_thread work) {
  const std::scoped_lock hold(guard);
  all.push_back(std::move(work));
  work_given_at = clock_ms();
  ++threads_at_work;
}

void end_work(const void* by) {
  {
    const std::scoped_lock hold(guard);
    std::erase_if(all, [by](const work_of_thread& work) { return work.by == by; });
    --threads_at_work;
  }
  wake(&threads_at_work);
}

bool any_at_work(const std::function<bool(const work_of_thread&)>& is_meant) {
  // is_meant runs with the guard held, so it mustn't call begin_work or end_work: the mutex isn't
  // recursive.
  const std::scoped_lock hold(guard);
  return std::ranges::any_of(all, is_meant);
}
