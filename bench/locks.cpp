// What a lock costs: of the process, and of a file's byte ranges while a station is alone and while it isn't.
#include <fcntl.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <thread>

#include "figures.h"
#include "platform/files.h"
#include "platform/locks.h"

template <class Body>
static double ns_each(int turns, Body body) {
  double best = 1e18;
  for (int round = 0; round < 5; ++round) {
    const double start = now_ms();
    for (int i = 0; i < turns; ++i) body(i);
    best = std::min(best, (now_ms() - start) * 1e6 / turns);
  }
  return best;
}

// Runs `body` in a process of its own until the returned number is killed.
template <class Body>
static pid_t station(Body body) {
  pid_t process = fork();
  if (process == 0) {
    body();
    _exit(0);
  }
  return process;
}

static void end(pid_t process) {
  kill(process, SIGKILL);
  waitpid(process, nullptr, 0);
}

int main() {
  constexpr std::uint64_t keys = 100'000'000'000'000;
  const std::string name = temporary_folder() + "bench_locks_" + std::to_string(getpid());
  disk_file f = disk_open(name.c_str(), file_mode::create);

  owner_lock lock;
  at_most("a free lock of the process, taken and released",
          ns_each(10'000'000, [&](int) { lock_scope hold(lock); }), "ns", 25);
  auto record = [&](int i) {
    try_lock_range(f, keys + i, 1);
    unlock_range(f, keys + i, 1);
  };
  at_most("a record, alone with the file", ns_each(1'000'000, record), "ns", 100);

  pid_t other = station([&] {
    disk_open(name.c_str(), 0);
    pause();
  });
  while (sole_use(f)) usleep(1000);
  double bare = ns_each(100'000, [&](int i) {
    struct flock l = {};
    l.l_type = F_WRLCK;
    l.l_start = static_cast<off_t>(keys + i);
    l.l_len = 1;
    fcntl(f, F_OFD_SETLK, &l);
    l.l_type = F_UNLCK;
    fcntl(f, F_OFD_SETLK, &l);
  });
  at_most("a record, while another station has the file open", ns_each(100'000, record), "ns", bare * 1.25);
  end(other);

  // Four stations take turns at one record, as when all number their invoices at once.
  constexpr int stations = 4, turns = 5000;
  pid_t all[stations];
  const double start = now_ms();
  for (pid_t& one : all) {
    one = station([&] {
      disk_file mine = disk_open(name.c_str(), 0);
      for (int i = 0; i < turns; ++i) {
        lock_range(mine, keys, 1, forever);
        std::uint64_t number = 0;
        disk_read(mine, 0, &number, sizeof number);
        ++number;
        disk_write(mine, 0, &number, sizeof number);
        unlock_range(mine, keys, 1);
      }
    });
  }
  for (pid_t one : all) waitpid(one, nullptr, 0);
  const double took = (now_ms() - start) * 1000;
  at_most("a turn at a number that four stations count up", took / (stations * turns), "us", 20);

  disk_close(f);
  disk_remove(name.c_str());
  print_worst();
}
