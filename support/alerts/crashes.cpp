// Versions in use, and what is left of a program part that crashed.
#include <string.h>
#include <unistd.h>
#include <exception>
#include "alerts.h"
#include "log.h"
#include "platform/faults.h"
#include "platform/locks.h"
#include "pws.h"

// Entries only grow in number: a report reads them without a lock.
static struct { char module[30], version[14]; } versions[100];
// Goes up only after a new entry's texts are written, so a report that runs meanwhile doesn't
// reach a half-filled entry.
static std::atomic<int> version_count{0};

// A module that registers again gets its old entry with the new version. The lock keeps two
// threads from taking the same free entry; once all 100 are used, a new module is left out.
void register_version(const char* version, const char* module) {
  static owner_lock lock;
  lock_scope hold(lock);
  int n = 0;
  while (n < version_count && std::strcmp(versions[n].module, module)) ++n;
  if (n == static_cast<int>(std::size(versions))) return;
  std::snprintf(versions[n].module, sizeof versions[n].module, "%s", module);
  std::snprintf(versions[n].version, sizeof versions[n].version, "%s", version);
  if (n == version_count) ++version_count;
}

static void add_versions(report& to) {
  for (int n = 0; n < version_count; ++n)
    to.add("%s%s %s", n ? ", " : "", versions[n].module, versions[n].version);
}

std::string version_list() {
  report list;
  add_versions(list);
  return list.text;
}

// For whoever has started the program, and sees only that it has gone.
static void tell_terminal(const char* text) {
  for (const char* part : {text, "\n"})
    if (write(STDERR_FILENO, part, std::strlen(part)) < 0) return;
}

// A code other than 0 is a signal, and `details` isn't read; with 0, `details` must be the
// exception's text.
int crash_filter(std::uint32_t code, void* details) {
  report crash;
  if (code)
    crash.add("CRASH: signal %u (%s), ", code, sigdescr_np(static_cast<int>(code)));
  else
    crash.add("CRASH: exception (%s), ", static_cast<const char*>(details));
  add_place(crash);
  // The handler in run_guarded runs after the stack has unwound, a signal's handler on top of it:
  // only the former has popped calls.
  add_calls(crash, code == 0);
  crash.add("; versions ");
  add_versions(crash);
  write_log(crash.text);
  if (code) tell_terminal(crash.text);
  return 1;
}

// The log is opened now because write_log needs it open, and the fault handler itself doesn't open
// it.
void report_faults() {
  open_log();
  on_fault([](int signal) { crash_filter(static_cast<std::uint32_t>(signal), nullptr); });
}

bool run_guarded(const std::function<void()>& body) {
  prepare_for_overflow();
  const char* why = "unknown";
  // Keeps a copy of what(), as the exception is gone when its handler ends and `why` is read after
  // that.
  std::string text;
  try {
    body();
    return true;
  } catch (const std::exception& e) {
    text = e.what();
    why = text.c_str();
  } catch (...) {
  }
  open_log();
  crash_filter(0, const_cast<char*>(why));
  show_alert(
      alert::error,
      "?The program has found a fault in itself and has ended what was running. A report is in the log.");
  return false;
}
