/*
 * Reports a hardware fault once and then lets the same signal end the process. on_fault stores the
 * report before it installs the handlers, so none runs without it. They run on an alternate stack,
 * which a thread gets from its own call of prepare_for_overflow.
 */
#include "faults.h"

#include <signal.h>
#include <unistd.h>

static void (*report_fault)(int);

static void handle_fault(int number) {
  static std::atomic_flag reporting;
  if (reporting.test_and_set()) pause();  // another thread does, and the process ends with it
  alarm(5);                               // even when the report gets stuck
  report_fault(number);
  // The signal is blocked while its handler runs, so the raise takes effect on return.
  signal(number, SIG_DFL);
  raise(number);
}

void on_fault(void (*report)(int)) {
  report_fault = report;
  prepare_for_overflow();
  struct sigaction action {};
  action.sa_handler = handle_fault;
  action.sa_flags = SA_ONSTACK;
  for (int number : {SIGSEGV, SIGBUS, SIGFPE, SIGILL}) sigaction(number, &action, nullptr);
}

void prepare_for_overflow() {
  struct reserve {
    std::unique_ptr<char[]> memory;
    reserve() {
      constexpr std::size_t bytes = 65536;
      stack_t present;
      if (sigaltstack(nullptr, &present) || !(present.ss_flags & SS_DISABLE)) return;
      memory.reset(new char[bytes]);
      const stack_t stack{.ss_sp = memory.get(), .ss_flags = 0, .ss_size = bytes};
      sigaltstack(&stack, nullptr);
    }
    ~reserve() {
      const stack_t none{.ss_sp = nullptr, .ss_flags = SS_DISABLE, .ss_size = 0};
      // Switched off first: `memory` is freed right after this body.
      if (memory) sigaltstack(&none, nullptr);
    }
  };
  static thread_local reserve stack;
  static_cast<void>(&stack);
}
