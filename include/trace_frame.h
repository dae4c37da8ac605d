// The call trace of a thread, printed in crash reports.
//
//   trace_scope trace(341);   pushes the function's number
//   trace.step(3);            how far it has come
//
// trace_enter and trace_thread_end are in corekit.
#pragma once

struct PWS;

struct trace_frame {
  std::uint16_t count;     // 16-bit words in use, two a level
  std::uint16_t step;      // of the innermost function
  PWS* current;            // the task that the thread works for
  std::uint16_t* entries;  // pairs of function number and its caller's step
  std::uint16_t room[198];
};

trace_frame* trace_enter(std::uint16_t id);

struct trace_scope {
  explicit trace_scope(std::uint16_t id) : frame(trace_enter(id)) {
    const std::uint16_t at = frame->count;
    if (at >= 2 && at <= std::size(frame->room)) caller_step = frame->entries[at - 1];
  }
  ~trace_scope() {
    frame->count -= 2;
    frame->step = caller_step;
  }
  trace_scope(const trace_scope&) = delete;
  trace_scope& operator=(const trace_scope&) = delete;
  void step(std::uint16_t n) { frame->step = n; }

  trace_frame* frame;
  std::uint16_t caller_step = 0;
};
