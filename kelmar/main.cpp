// The main program: one process is one workstation.
#include "alerts/alerts.h"
#include "kelmar/commands.h"
#include "kelmar/script.h"
#include "platform/code_page.h"
#include "platform/process_end.h"
#include "station/start.h"

// kelmar [--script FILE] [COMPANY]
int main(int count, char** words) {
  report_faults();
  // words[2] is a file only when count is at least 3.
  const char* script = count > 2 && !std::strcmp(words[1], "--script") ? words[2] : nullptr;
  if (!script)
    if (const int result = run_command(count, words); result >= 0) return result;
  guard_against_exit();
  // The program's own name is words[0]: `kelmar ACME` has the company at 1, `kelmar --script FILE
  // ACME` at 3.
  const int company = script ? 3 : 1;
  const bool display =
      std::getenv("DISPLAY") || std::getenv("WAYLAND_DISPLAY") || std::getenv("QT_QPA_PLATFORM");
  const bool started = start_station({.company = count > company ? from_utf8(words[company]) : "",
                                      .headless = script && !display,
                                      .played = script != nullptr});
  // The script plays in a thread of its own beside run_station, so it is started before that.
  const bool runs = started && (!script || start_script(script));
  if (runs) run_station();
  end_station();
  // 1 when the station or the script didn't start; else what the script gives, and 0 without one.
  end_process(!runs ? 1 : script ? script_result() : 0);
}
