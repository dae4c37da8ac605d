#include "platform/file_view.h"

#include <sys/mman.h>
#include <sys/stat.h>
#include <csetjmp>
#include <csignal>

#include "drives.h"

// Memory behind a file's end, or on a device that fails, can't be read: the system then sends SIGBUS. While a
// thread copies from a view, that ends the copy and nothing else.
namespace {

struct escape {
  sigjmp_buf place;
  volatile sig_atomic_t copying;
};
thread_local escape way_out __attribute__((tls_model("initial-exec")));
struct sigaction former;

void bus_error(int signal_number, siginfo_t* info, void* context) {
  if (way_out.copying) {
    way_out.copying = 0;
    siglongjmp(way_out.place, 1);
  }
  if (former.sa_flags & SA_SIGINFO) return former.sa_sigaction(signal_number, info, context);
  if (former.sa_handler != SIG_DFL && former.sa_handler != SIG_IGN) return former.sa_handler(signal_number);
  signal(signal_number, SIG_DFL);  // the faulty access is repeated and ends the process
}

// SA_NODEFER: the jump out of the handler leaves the signal open for the next time.
void guard_copies() {
  struct sigaction now;
  sigaction(SIGBUS, nullptr, &now);
  if ((now.sa_flags & SA_SIGINFO) && now.sa_sigaction == bus_error) return;
  former = now;
  struct sigaction ours = {};
  ours.sa_sigaction = bus_error;
  ours.sa_flags = SA_SIGINFO | SA_NODEFER | SA_ONSTACK;
  sigaction(SIGBUS, &ours, nullptr);
}

bool reaches(file_view& view, std::uint64_t end) {
  if (end <= view.size.load(std::memory_order_relaxed)) return true;
  struct stat now;
  if (fstat(view.file, &now)) return false;
  view.size.store(static_cast<std::uint64_t>(now.st_size), std::memory_order_relaxed);
  return end <= static_cast<std::uint64_t>(now.st_size);
}

}

bool open_view(file_view& view, disk_file file, std::uint64_t room) {
  if (drive_of(file) != drive_kind::here) return false;
  void* bytes = mmap(nullptr, room, PROT_READ, MAP_SHARED | MAP_NORESERVE, file, 0);
  if (bytes == MAP_FAILED) return false;
  guard_copies();
  view.room = room;
  view.size = 0;
  view.file = file;
  view.bytes = static_cast<const std::uint8_t*>(bytes);
  return true;
}

void close_view(file_view& view) {
  if (view.bytes) munmap(const_cast<std::uint8_t*>(view.bytes), view.room);
  view.bytes = nullptr;
  view.file = no_file;
}

bool view_read(file_view& view, std::uint64_t at, void* to, std::size_t bytes) {
  if (!view.bytes || at > view.room || bytes > view.room - at || !reaches(view, at + bytes)) return false;
  if (sigsetjmp(way_out.place, 0)) return false;
  way_out.copying = 1;
  std::atomic_signal_fence(std::memory_order_seq_cst);
  std::memcpy(to, view.bytes + at, bytes);
  std::atomic_signal_fence(std::memory_order_seq_cst);
  way_out.copying = 0;
  return true;
}
