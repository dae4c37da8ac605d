// The trace frames of the running threads.
#include "global_record.h"

constinit thread_local trace_frame own_trace;

namespace {
std::atomic_ref<trace_frame*> place(int n) {
  return std::atomic_ref<trace_frame*>(get_global_record()->trace_stacks[n]);
}

struct at_thread_end {
  ~at_thread_end() { trace_thread_end(); }
};
}

void trace_thread_begin() {
  static thread_local at_thread_end leave;
  static_cast<void>(&leave);
  own_trace.known = true;
  for (int n = 0; n < int(std::size(get_global_record()->trace_stacks)); ++n) {
    trace_frame* expected = nullptr;
    if (place(n).compare_exchange_strong(expected, &own_trace)) return;
  }
}

void trace_thread_end() {
  own_trace.known = false;
  own_trace.current = nullptr;
  for (int n = 0; n < int(std::size(get_global_record()->trace_stacks)); ++n) {
    trace_frame* own = &own_trace;
    if (place(n).compare_exchange_strong(own, nullptr)) return;
  }
}
