// Waits that may last: for another thread, or for a server that is away.
#pragma once
#include <cerrno>
#include "files.h"

// What the calling thread does now and then while it waits, in wait_until and in ask_drive. Null: it sleeps.
// The main thread paints its windows.
using pastime = void (*)();
extern constinit thread_local pastime meanwhile [[gnu::tls_model("initial-exec")]];

// Calls of the system that come back only when the drive has answered. NFS, mounted as usual, waits for its
// server as long as that takes, and nothing can end such a call.
bool lies_here(disk_file);   // on a disk of this machine, which always answers
void note_place(disk_file);  // after it was opened
void forget_place(disk_file);
void run_beside(const std::function<void()>& work);  // on another thread; returns when it's done

struct drive_call {  // one that runs, for whoever looks for those that take too long
  drive_call();
  ~drive_call();
  drive_call(const drive_call&) = delete;
  std::atomic<std::uint32_t>* since = nullptr;
};

template <class Call>
auto ask_drive(Call call) {
  const auto counted = [&] {
    const drive_call running;
    return call();
  };
  if (!meanwhile) return counted();
  decltype(call()) result{};
  int why = 0;
  run_beside([&] {
    result = counted();
    why = errno;
  });
  errno = why;
  return result;
}
template <class Call>
auto ask_drive(disk_file f, Call call) {
  return lies_here(f) ? call() : ask_drive(call);
}

// Calls tell(true) when a drive hasn't answered for some seconds, and tell(false) when it has: on a thread of
// its own, which sleeps as long as no drive is asked. For one listener, once.
void watch_drives(void (*tell)(bool stands_still));
