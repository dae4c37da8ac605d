// What a thread is doing: the calls it is in, printed in crash reports, and the task that it works for.
//
//   trace_scope trace(341);   pushes the function's number
//   trace.step(3);            how far it has come
//
// Both cost a few instructions. A frame comes and goes with its thread.
#pragma once

struct PWS;

struct trace_frame {
  std::uint16_t count = 0;          // 16-bit words pushed, two a level; beyond the room they are only counted
  std::uint16_t step = 0;           // of the innermost function
  std::uint16_t entries[200] = {};  // pairs of function number and its caller's step, a 0 behind the last
  bool listed = false;
  std::atomic<PWS*> task{};     // the workspace that the thread is bound to
  std::atomic<PWS*> current{};  // the same, or null while the thread works for nobody
  trace_frame* next = nullptr;
};

extern constinit thread_local trace_frame own_trace [[gnu::tls_model("initial-exec")]];

void trace_thread_begin();     // by the thread's first trace_enter
void trace_forget(PWS* task);  // no thread is bound to the workspace any more

inline trace_frame* trace_enter(std::uint16_t id) {
  trace_frame& frame = own_trace;
  if (!frame.listed) [[unlikely]]
    trace_thread_begin();
  if (frame.count + 2u < std::size(frame.entries)) {
    frame.entries[frame.count] = id;
    frame.entries[frame.count + 1] = frame.step;
    frame.entries[frame.count + 2] = 0;
  }
  frame.count += 2;
  frame.step = 0;
  std::atomic_signal_fence(std::memory_order_release);  // a crash report reads it at any moment
  return &frame;
}

struct trace_scope {
  explicit trace_scope(std::uint16_t id)
      : depth(own_trace.count), caller_step(own_trace.step), frame(trace_enter(id)) {}
  ~trace_scope() {
    frame->count = depth;
    frame->step = caller_step;
  }
  trace_scope(const trace_scope&) = delete;
  trace_scope& operator=(const trace_scope&) = delete;
  void step(std::uint16_t n) {
    frame->step = n;
    std::atomic_signal_fence(std::memory_order_release);
  }

  std::uint16_t depth, caller_step;
  trace_frame* frame;
};
