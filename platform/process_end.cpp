#include "process_end.h"

#include <unistd.h>
#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

void end_process(int result) {
  std::fflush(stdout);
#ifdef __SANITIZE_ADDRESS__
  __lsan_do_leak_check();
#endif
  _exit(result);
}

// The objects of the calling thread go before any static one.
void guard_against_exit() {
  struct guard {
    ~guard() { end_process(1); }
  };
  static thread_local guard at_exit;
  static_cast<void>(&at_exit);
}
