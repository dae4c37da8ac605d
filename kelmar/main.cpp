// The main program: one process is one workstation.
#include "alerts/alerts.h"
#include "kelmar/commands.h"
#include "station/main_window.h"
#include "platform/main_thread.h"

int main(int count, char** words) {
  report_faults();
  if (const int result = run_command(count, words); result >= 0) return result;
  if (!start_main_thread()) {
    std::fprintf(stderr, "kelmar: there is no display to open a window on.\n");
    return 1;
  }
  const auto leave = [] { end_main_loop(); };
  on_end_signal(leave);
  if (!open_main_window(leave)) return 1;
  const int result = run_main_loop();
  close_main_window();
  stop_main_thread();
  return result;
}
