/*
 * Starts other programs through posix_spawnp, without a shell, and hands files and addresses to
 * the desktop. One helper does the starting; whoever gets a process from it must see that its exit
 * is collected, by waiting for it or by leaving that to a thread. A program for the user is
 * watched for a moment first, so that an early failure can still be told.
 */
#include "programs.h"

#include <errno.h>
#include <poll.h>
#include <spawn.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include "code_page.h"
#include "files.h"
#include "process_end.h"
#include "threads.h"

static int exit_code_of(pid_t process) {
  int status;
  while (waitpid(process, &status, 0) < 0) {
    if (errno != EINTR) return 0;
  }
  return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}

static pid_t spawn(const char* program, const std::vector<std::string>& arguments, bool wait) {
  // Only a name with a slash, backslash or colon is translated as a path; a bare one is searched
  // for in PATH.
  std::string path = std::strpbrk(program, "/\\:") ? host_path(program) : program;
  std::vector<char*> words{path.data()};
  for (auto& a : arguments) words.push_back(const_cast<char*>(a.c_str()));
  words.push_back(nullptr);

  posix_spawnattr_t how;
  posix_spawnattr_init(&how);
  if (!wait) posix_spawnattr_setflags(&how, POSIX_SPAWN_SETSID);  // it may outlive the station
  pid_t process;
  int error = posix_spawnp(&process, path.c_str(), nullptr, &how, words.data(), environ);
  posix_spawnattr_destroy(&how);
  // posix_spawnp returns its error instead of setting errno, so it is put there for the caller.
  return error ? (errno = error, -1) : process;
}

// The system keeps an ended program until somebody has asked how it ended.
static void leave_running(pid_t process) {
  const auto ask = [](void* p) {
    stay_to_the_end();
    exit_code_of(static_cast<pid_t>(reinterpret_cast<std::intptr_t>(p)));
  };
  start_thread("program", ask, reinterpret_cast<void*>(static_cast<std::intptr_t>(process)));
}

int start_program_file(const char* program, const std::vector<std::string>& arguments, bool wait) {
  const pid_t process = spawn(program, arguments, wait);
  if (process < 0) return -1;
  return wait ? exit_code_of(process) : (leave_running(process), 0);
}

bool start_for_user(const char* program, const std::vector<std::string>& arguments, int moment_ms,
                    const std::function<bool()>& goes_on) {
  constexpr int look_every_ms = 100;
  const pid_t process = spawn(program, arguments, false);
  if (process < 0) return false;
  // Without a pidfd the loop is skipped and the program counts as running.
  pollfd end{static_cast<int>(syscall(SYS_pidfd_open, process, 0)), POLLIN, 0};
  bool ended = false;
  // 250 ms become looks of 100, 100 and 50. A look only notices the end; exit_code_of or
  // leave_running must still collect it.
  for (; end.fd >= 0 && moment_ms > 0 && !ended; moment_ms -= look_every_ms) {
    ended = poll(&end, 1, std::min(moment_ms, look_every_ms)) > 0;
    if (!ended && goes_on && goes_on()) break;
  }
  if (end.fd >= 0) close(end.fd);
  return ended ? exit_code_of(process) == 0 : (leave_running(process), true);
}

// A single letter before the colon is a drive.
static bool is_address(std::string_view name) {
  std::size_t colon = name.find(':');
  return colon != name.npos && colon > 1 &&
         std::all_of(name.begin(), name.begin() + colon, [](char c) { return std::isalnum(c); });
}

bool open_with(const char* program, const char* name) {
  return *program ? start_for_user(host_path(program).c_str(), {host_path(name)}) : open_with_desktop(name);
}

bool open_with_desktop(const char* name) {
  std::string target = is_address(name) ? to_utf8(name) : host_path(name);
  if (target.empty()) return false;
  if (target[0] == '-') target.insert(0, "./");  // a file, not an option
  // True says that xdg-open has started, not how it ended.
  return start_program_file("xdg-open", {target}, false) == 0;
}
