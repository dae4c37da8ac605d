// The call trace of a thread, printed in crash reports.
//
//   trace_scope trace(341);   pushes the function's number
//   trace.step(3);            how far it has come
//
// Both cost a few instructions. A thread's frame is entered in the global_record's trace_stacks at its first
// use and leaves it when the thread ends.
#pragma once

struct PWS;

struct trace_frame {
  std::uint16_t count = 0;          // 16-bit words pushed, two a level; beyond the room they are only counted
  std::uint16_t step = 0;           // of the innermost function
  std::uint32_t generation = 0;     // `current` is good as long as no workspace was destroyed since
  std::atomic<PWS*> current{};      // the task that the thread works for
  std::uint16_t entries[198] = {};  // pairs of function number and its caller's step
  bool known = false;               // the thread was seen
};

extern constinit thread_local trace_frame own_trace __attribute__((tls_model("initial-exec")));
void trace_thread_begin();
void trace_thread_end();  // both happen by themselves; ending early is harmless

inline trace_frame* trace_enter(std::uint16_t id) {
  trace_frame& frame = own_trace;
  if (!frame.known) [[unlikely]]
    trace_thread_begin();
  if (frame.count + 2u <= std::size(frame.entries)) {
    frame.entries[frame.count] = id;
    frame.entries[frame.count + 1] = frame.step;
  }
  frame.count += 2;
  frame.step = 0;
  return &frame;
}

struct trace_scope {
  explicit trace_scope(std::uint16_t id) : caller_step(own_trace.step), frame(trace_enter(id)) {}
  ~trace_scope() {
    frame->count -= 2;
    frame->step = caller_step;
  }
  trace_scope(const trace_scope&) = delete;
  trace_scope& operator=(const trace_scope&) = delete;
  void step(std::uint16_t n) { frame->step = n; }

  std::uint16_t caller_step;
  trace_frame* frame;
};
