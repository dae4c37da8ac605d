/*
 * Keeps a list of the running threads' trace frames, so that trace_forget can clear a task from
 * all of them. Threads enter themselves and leave at their end, under one lock.
 */
#include "platform/locks.h"
#include "trace_frame.h"

constinit thread_local trace_frame own_trace;

static constinit owner_lock frames_lock;
static constinit trace_frame* frames = nullptr;

// `listed` stays up when the thread has ended: its last destructors may still call traced functions.
struct thread_end {
  ~thread_end() {
    lock_scope hold(frames_lock);
    own_trace.task = own_trace.current = nullptr;
    trace_frame** at = &frames;
    while (*at != &own_trace) at = &(*at)->next;
    *at = own_trace.next;
  }
};

void trace_thread_begin() {
  // Its destructor takes the frame out of the list before the thread's storage goes.
  static thread_local thread_end leave;
  static_cast<void>(&leave);
  lock_scope hold(frames_lock);
  own_trace.listed = true;
  own_trace.next = frames;
  frames = &own_trace;
}

void trace_forget(PWS* task) {
  lock_scope hold(frames_lock);
  // The exchange clears a binding only where it still names this task; `same` is set anew because
  // a failed exchange overwrites it.
  for (trace_frame* frame = frames; frame; frame = frame->next)
    for (std::atomic<PWS*>* bound : {&frame->task, &frame->current})
      if (PWS* same = task) bound->compare_exchange_strong(same, nullptr);
}
