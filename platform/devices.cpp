/*
 * Writes to ports, terminals and pipes without waiting longer than the caller allows, and tells
 * whether a file is open elsewhere. device_open gives a non-blocking handle, on which device_write
 * waits for room by poll alone. What a terminal has queued but not sent is counted by
 * device_backlog and thrown away by device_drop.
 */
#include "devices.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <termios.h>
#include <unistd.h>

bool is_device(const char* name) {
  const std::string path = host_path(name);
  struct stat is;
  if (stat(path.c_str(), &is)) return path.starts_with("/dev/ttyS") || path.starts_with("/dev/lp");
  return S_ISCHR(is.st_mode) || S_ISFIFO(is.st_mode);
}

disk_file device_open(const char* name) {
  const disk_file f = open(host_path(name).c_str(), O_WRONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC);
  if (termios line; f >= 0 && !tcgetattr(f, &line)) {
    line.c_oflag &= ~OPOST;  // bytes go out as they are
    tcsetattr(f, TCSANOW, &line);
  }
  return f < 0 ? no_file : f;
}

std::int64_t device_write(disk_file f, const void* from, std::size_t bytes, int ms) {
  sigset_t broken_pipe;  // a reader that leaves is a failed write, not the end of the process
  sigemptyset(&broken_pipe);
  sigaddset(&broken_pipe, SIGPIPE);
  pthread_sigmask(SIG_BLOCK, &broken_pipe, nullptr);
  pollfd room{f, POLLOUT, 0};
  if (poll(&room, 1, ms) <= 0) return 0;
  // poll also wakes for a hang-up or an error; the write then fails and sets the errno that the
  // caller reads.
  const ssize_t taken = write(f, from, bytes);
  return taken < 0 && (errno == EAGAIN || errno == EINTR) ? 0 : taken;
}

int device_backlog(disk_file f) {
  int bytes = 0;
  return isatty(f) && !ioctl(f, TIOCOUTQ, &bytes) ? bytes : 0;
}

void device_drop(disk_file f) {
  if (device_backlog(f)) tcflush(f, TCOFLUSH);
}

bool is_open_elsewhere(const char* name) {
  const std::string path = host_path(name);
  const std::size_t own = path.rfind('/') + 1;
  const int f = open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
  if (f < 0) return false;
  // For "/data/list.ods" the mark is "/data/.~lock.list.ods#".
  const bool marked = !access((path.substr(0, own) + ".~lock." + path.substr(own) + "#").c_str(), F_OK);
  fcntl(f, F_SETSIG, SIGURG);  // whoever opens it during the lease raises this one, which nobody heeds
  // A write lease is refused with EAGAIN while another handle has the file open; close gives back
  // lease and lock.
  const bool shared = fcntl(f, F_SETLEASE, F_WRLCK) && errno == EAGAIN;
  const bool locked = flock(f, LOCK_EX | LOCK_NB) && errno == EWOULDBLOCK;
  close(f);
  return marked || shared || locked;
}
