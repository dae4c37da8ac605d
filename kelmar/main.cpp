// The main program: one process is one workstation.
#include <filesystem>
#include "alerts/alerts.h"
#include "kelmar/commands.h"
#include "kelmar/script.h"
#include "platform/code_page.h"
#include "platform/process_end.h"
#include "station/start.h"

// Its folder will do.
static std::string named_company(const char* path) {
  std::error_code unreadable;
  const bool is_folder = std::filesystem::is_directory(path, unreadable);
  return from_utf8(is_folder ? std::string(path) + "/company.dat" : path);
}

// kelmar [--script FILE] [COMPANY]
int main(int count, char** words) {
  report_faults();
  const char* script = count > 2 && !std::strcmp(words[1], "--script") ? words[2] : nullptr;
  if (!script)
    if (const int result = run_command(count, words); result >= 0) return result;
  guard_against_exit();
  const int company = script ? 3 : 1;
  const bool display =
      std::getenv("DISPLAY") || std::getenv("WAYLAND_DISPLAY") || std::getenv("QT_QPA_PLATFORM");
  const bool started = start_station({.company = count > company ? named_company(words[company]) : "",
                                      .headless = script && !display,
                                      .played = script != nullptr});
  const bool runs = started && (!script || start_script(script));
  if (runs) run_station();
  end_station();
  end_process(!runs ? 1 : script ? script_result() : 0);
}
