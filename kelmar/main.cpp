// The main program: one process is one workstation.
#include "alerts/alerts.h"
#include "kelmar/commands.h"
#include "kelmar/script.h"
#include "platform/code_page.h"
#include "station/start.h"

// kelmar [--script FILE] [COMPANY]
int main(int count, char** words) {
  report_faults();
  const char* script = count > 2 && !std::strcmp(words[1], "--script") ? words[2] : nullptr;
  if (!script)
    if (const int result = run_command(count, words); result >= 0) return result;
  const int company = script ? 3 : 1;
  const bool display =
      std::getenv("DISPLAY") || std::getenv("WAYLAND_DISPLAY") || std::getenv("QT_QPA_PLATFORM");
  const bool started = start_station({.company = count > company ? from_utf8(words[company]) : "",
                                      .headless = script && !display,
                                      .played = script != nullptr});
  if (!started || (script && !start_script(script))) return end_station(), 1;
  run_station();
  end_station();
  return script ? script_result() : 0;
}
