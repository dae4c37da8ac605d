// Memory blocks and call traces, as every record read and every exported function pays for them.
#include <thread>
#include "corekit/corekit.h"
#include "figures.h"
#include "platform/threads.h"

// `calls` counts for each thread, and the time is divided by that number alone: 4 threads that
// don't hinder each other show the same figure as one. The first run of `work` is untimed and
// warms things up.
static void figure(const char* what, long calls, int threads, double goal_ns, void (*call)()) {
  const auto work = [=] {
    for (long n = 0; n < calls; ++n) call();
  };
  work();
  const double start = now_ms();
  std::vector<std::thread> running;
  for (int n = 0; n < threads; ++n) running.emplace_back(work);
  for (auto& t : running) t.join();
  at_most(what, (now_ms() - start) * 1e6 / static_cast<double>(calls), "ns", goal_ns);
}

int main() {
  figure("block of 700 bytes made and freed", 5'000'000, 1, 50, [] { mem_free(mem_alloc(700)); });
  figure("block of 4,000 bytes made and freed", 5'000'000, 1, 150, [] { mem_free(mem_alloc(4000)); });
  // One call makes ten blocks before it frees the first, so the goal of 1,500 ns comes to 150 ns
  // for each block made and freed.
  figure("10 blocks held at once, each", 500'000, 1, 1500, [] {
    mem_block* b[10];
    for (auto*& each : b) each = mem_alloc(3000);
    for (auto* each : b) mem_free(each);
  });
  figure("block of 700 bytes, on 4 threads at once", 5'000'000, 4, 60, [] { mem_free(mem_alloc(700)); });
  figure("block of 4,000 bytes, on 4 threads at once", 5'000'000, 4, 150, [] { mem_free(mem_alloc(4000)); });
  figure("trace of a function", 50'000'000, 1, 4, [] { trace_scope trace(1); });
  print_worst();
}
