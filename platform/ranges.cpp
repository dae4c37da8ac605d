// Byte ranges that stations lock against each other.
//
// Two things stand behind a held range: an entry in the table of its file, which keeps the tasks of this
// process apart, and a lock of the operating system, which keeps the other stations out. The system merges
// the ranges of one open file and so can't tell our tasks apart; the table can.
//
// A lock of the system costs about as much as reading a block, and a record takes a dozen. So a station that
// is alone with a file locks all of it once, and then needs nothing but the table. The system tells it (by a
// lease) when anybody else opens the file, and lets the visitor in only after it has gone back to single
// locks. The big lock gives way around what is held, so at no moment is a held range free. Should a station
// be too slow to answer, the visitor finds everything locked: nothing is ever decided by the lease alone.
// That is only for files on this machine's own disks: no server unlocks a part of a lock for every client.
#include "ranges.h"

#include <errno.h>
#include <fcntl.h>
#include <pthread.h>
#include <signal.h>
#include <sys/stat.h>
#include <time.h>
#include <unistd.h>

#include <map>
#include <utility>

#include "drives.h"
#include "locks.h"
#include "long_waits.h"
#include "process_end.h"

namespace {

constexpr std::uint64_t top = INT64_MAX;

struct byte_range {
  std::uint64_t from, to;  // both belong to it
};

byte_range range_at(std::uint64_t at, std::uint64_t length) {
  at &= top;
  return {at, length - 1 > top - at ? top : at + length - 1};
}

struct held_range : byte_range {
  disk_file by;
  enum { locked, promised, unknown } state;  // the last two: only this station knows of it, or it is covered
};

// In order; none meets another. A change may hold tens of thousands.
struct held_ranges : std::map<std::uint64_t, held_range> {
  bool meet(byte_range r) const {
    const auto behind = upper_bound(r.to);
    return behind != begin() && std::prev(behind)->second.to >= r.from;
  }
};

// One for each file on the disk, however many handles the process has on it.
struct shared_file {
  owner_lock guard;
  shared_file* next;
  dev_t device;
  ino_t number;
  int handles;
  bool on_own_disk;
  held_ranges held;
  std::vector<byte_range> covers;  // locked for all promised ranges that lie in them
  std::vector<std::pair<disk_file, byte_range>> refused;  // which the drive wouldn't unlock
  std::atomic<std::uint32_t> releases;
  disk_file alone;                    // the handle that has locked all of the file, else no_file
  std::atomic<std::uint32_t> period;  // of sole use, 0: others may have the file open
  std::uint32_t asked;                // how often sole use would have been good since the last try
};

struct {
  std::atomic<shared_file*> file;
  bool read_only;
  std::atomic<bool> has_refused;
} constinit handles[0x10000];

constinit owner_lock files_lock;
constinit shared_file* files = nullptr;
constinit std::atomic<int> watcher{0};  // system's number of the thread that hears of visitors

struct flock described(short type, byte_range r) {
  struct flock l = {};
  l.l_type = type;
  l.l_whence = SEEK_SET;
  l.l_start = static_cast<off_t>(r.from);
  l.l_len = r.to == top ? 0 : static_cast<off_t>(r.to - r.from + 1);
  return l;
}

bool system_lock(disk_file f, short type, byte_range r) {
  struct flock l = described(type, r);
  int result;
  do result = ask_drive(f, [&] { return fcntl(f, F_OFD_SETLK, &l); });
  while (result == -1 && errno == EINTR);
  return result == 0;
}

// What the drive refuses to unlock is free for this process. unlock_refused asks again for the others.
void unlock(shared_file& s, disk_file f, byte_range r) {
  if (system_lock(f, F_UNLCK, r)) return;
  s.refused.emplace_back(f, r);
  handles[f].has_refused = true;
}

// The files of this process -------------------------------------------------------------------------------

// A child process has handles of its own and no watcher; what it inherits belongs to the parent.
void start_afresh() {
  for (auto& h : handles) {
    if (h.file) h.file = nullptr;
  }
  files = nullptr;
  files_lock.owner = 0;
  watcher = 0;
}

shared_file* enter_file(disk_file f) {
  static const int once = pthread_atfork(nullptr, nullptr, start_afresh);
  static_cast<void>(once);
  struct stat is;
  if (f < 0 || f >= static_cast<int>(std::size(handles))) return nullptr;
  if (ask_drive(f, [&] { return fstat(f, &is); })) return nullptr;
  lock_scope hold(files_lock);
  shared_file *s = files, *unused = nullptr;
  for (; s && !(s->handles && s->device == is.st_dev && s->number == is.st_ino); s = s->next) {
    if (!s->handles) unused = s;
  }
  if (!s) s = unused;
  if (!s) {
    s = new shared_file{};
    s->alone = no_file;
    s->next = files;
    files = s;
  }
  s->device = is.st_dev;
  s->number = is.st_ino;
  s->asked = 0;
  s->on_own_disk = drive_of(f) == drive_kind::here;
  ++s->handles;
  handles[f].read_only = (fcntl(f, F_GETFL) & O_ACCMODE) == O_RDONLY;
  handles[f].file = s;
  return s;
}

shared_file* file_of(disk_file f) {
  shared_file* s = static_cast<unsigned>(f) < std::size(handles) ? handles[f].file.load() : nullptr;
  return s ? s : enter_file(f);
}

// Alone with a file ---------------------------------------------------------------------------------------

// A task may have locked a piece of the range while all of it was locked: that piece stays.
void unlock_around_tasks(shared_file& s, disk_file f, byte_range r) {
  std::uint64_t free_from = r.from;
  for (const auto& [from, h] : s.held) {
    if (h.state != held_range::locked || h.to < free_from || from > r.to) continue;
    if (from > free_from) unlock(s, f, {free_from, from - 1});
    free_from = h.to + 1;
  }
  if (free_from <= r.to) unlock(s, f, {free_from, r.to});
}

// Lets others in.
void end_sole_use(shared_file& s) {
  s.period = 0;
  unlock_around_tasks(s, s.alone, {0, top});
  fcntl(s.alone, F_SETLEASE, F_UNLCK);
  s.alone = no_file;
  s.asked = 0;
}

// The system reports a visitor by a signal to this thread.
void watch_for_visitors(void*) {
  stay_to_the_end();
  sigset_t visitor;
  sigemptyset(&visitor);
  sigaddset(&visitor, SIGIO);
  pthread_sigmask(SIG_BLOCK, &visitor, nullptr);
  watcher = gettid();
  wake(&watcher);
  for (int signal;;) {
    sigwait(&visitor, &signal);
    lock_scope hold(files_lock);
    for (shared_file* s = files; s; s = s->next) {
      lock_scope hold_file(s->guard);
      if (s->alone != no_file && fcntl(s->alone, F_GETLEASE) != F_WRLCK) end_sole_use(*s);
    }
  }
}

bool have_watcher() {
  static constinit owner_lock starting;
  if (watcher) return true;
  lock_scope hold(starting);
  return watcher || (start_thread("visitors", watch_for_visitors, nullptr) &&
                     wait_until(&watcher, [] { return watcher != 0; }));
}

// Tried at the first chance and then now and again: the others may have gone.
bool try_sole_use(shared_file& s, disk_file f) {
  if (!s.on_own_disk || s.asked++ % 256 || handles[f].read_only || !have_watcher()) return false;
  if (std::any_of(s.held.begin(), s.held.end(), [&](auto& h) { return h.second.by != f; })) return false;
  f_owner_ex thread{F_OWNER_TID, watcher};
  if (fcntl(f, F_SETOWN_EX, &thread) || fcntl(f, F_SETLEASE, F_WRLCK)) return false;
  if (!system_lock(f, F_WRLCK, {0, top})) {
    fcntl(f, F_SETLEASE, F_UNLCK);
    return false;
  }
  static constinit std::atomic<std::uint32_t> periods{0};
  s.alone = f;
  s.period = ++periods;
  return true;
}

// Taking and releasing ------------------------------------------------------------------------------------

enum class outcome { taken, held_here, held_elsewhere, failed };

outcome take(shared_file& s, disk_file f, byte_range r, std::uint32_t& releases,
             decltype(held_range::state) state = held_range::locked) {
  lock_scope hold(s.guard);
  releases = s.releases;
  // Closed while its thread waited: nobody would ever release the range.
  if (handles[f].file != &s) {
    errno = EBADF;
    return outcome::failed;
  }
  if (s.held.meet(r)) return outcome::held_here;
  if (s.alone != f) {
    if (s.alone != no_file) end_sole_use(s);
    if (state == held_range::locked && !try_sole_use(s, f) &&
        !system_lock(f, handles[f].read_only ? F_RDLCK : F_WRLCK, r))
      return errno == EAGAIN || errno == EACCES ? outcome::held_elsewhere : outcome::failed;
  }
  s.held.emplace(r.from, held_range{r, f, state});
  return outcome::taken;
}

bool is_held(shared_file& s, disk_file f, byte_range r) {
  lock_scope hold(s.guard);
  if (s.held.meet(r)) return true;
  struct flock l = described(F_WRLCK, r);
  return s.alone == no_file && !ask_drive(f, [&] { return fcntl(f, F_OFD_GETLK, &l); }) &&
         l.l_type != F_UNLCK;
}

// Some systems leave a station alone with a file that another one had open for reading before. Opening it
// once more makes itself heard.
void knock(disk_file f) {
  int again = open(("/proc/self/fd/" + std::to_string(f)).c_str(), O_RDONLY | O_CLOEXEC);
  if (again >= 0) close(again);
}

// Another station holds a range for microseconds, while it writes, or for minutes, while its user types.
void pause_before_try(int tries) {
  if (tries < 4) return;
  timespec rest{0, 20000L << std::min(tries / 4, 8)};
  clock_nanosleep(CLOCK_MONOTONIC, 0, &rest, nullptr);
}

}

bool lock_range(disk_file f, std::uint64_t at, std::uint64_t length, int ms) {
  shared_file* s = file_of(f);
  if (!s || !length) {
    errno = s ? EINVAL : EBADF;
    return false;
  }
  const byte_range r = range_at(at, length);
  const std::uint32_t start = ms > 0 ? clock_ms() : 0;
  for (int tries = 0;; ++tries) {
    std::uint32_t releases;
    outcome got = take(*s, f, r, releases);
    if (got == outcome::held_elsewhere && !tries && handles[f].read_only && s->on_own_disk) {
      knock(f);
      got = take(*s, f, r, releases);
    }
    if (got == outcome::taken) return true;
    if (got == outcome::failed || ms == 0) return false;
    int left = forever;
    if (ms > 0 && (left = ms - static_cast<int>(clock_ms() - start)) <= 0) return false;
    if (got == outcome::held_here)
      wait_until(
          &s->releases, [&] { return s->releases != releases; }, left);
    else
      pause_before_try(tries);
  }
}

bool try_lock_range(disk_file f, std::uint64_t at, std::uint64_t length) {
  return lock_range(f, at, length, 0);
}

bool wait_for_range(disk_file f, std::uint64_t at, std::uint64_t length, int ms) {
  shared_file* s = file_of(f);
  const std::uint32_t start = ms ? clock_ms() : 0;
  for (int tries = 0; s && length && is_held(*s, f, range_at(at, length)); ++tries) {
    if (!ms || static_cast<int>(clock_ms() - start) >= ms) return false;
    pause_before_try(tries);
  }
  return true;
}

bool unlock_range(disk_file f, std::uint64_t at, std::uint64_t length) {
  shared_file* s = file_of(f);
  if (!s || !length) return false;
  const byte_range r = range_at(at, length);
  {
    lock_scope hold(s->guard);
    const auto h = s->held.find(r.from);
    if (h == s->held.end() || h->second.to != r.to || h->second.by != f) return false;
    if (h->second.state != held_range::locked) return true;
    if (s->alone == no_file) unlock(*s, f, r);
    s->held.erase(h);
    ++s->releases;
  }
  wake(&s->releases);
  return true;
}

void forget_ranges(disk_file f) {
  shared_file* s =
      static_cast<unsigned>(f) < std::size(handles) ? handles[f].file.exchange(nullptr) : nullptr;
  if (!s) return;
  handles[f].has_refused = false;
  {
    lock_scope hold(files_lock);
    lock_scope hold_file(s->guard);
    if (s->alone == f) end_sole_use(*s);
    std::erase_if(s->held, [&](auto& of) {
      const held_range& h = of.second;
      if (h.by != f) return false;
      system_lock(f, F_UNLCK, h);
      return true;
    });
    s->covers.clear();
    std::erase_if(s->refused, [&](auto& r) { return r.first == f; });
    --s->handles;
    ++s->releases;
  }
  wake(&s->releases);
}

// A client may have forgotten what the server still holds for it: it gets that once more first.
bool unlock_refused(disk_file f) {
  if (static_cast<unsigned>(f) >= std::size(handles) || !handles[f].has_refused.exchange(false)) return true;
  shared_file& s = *file_of(f);
  lock_scope hold(s.guard);
  for (const auto& [by, r] : std::exchange(s.refused, {})) {
    system_lock(by, F_WRLCK, r);
    unlock_around_tasks(s, by, r);
  }
  return !handles[f].has_refused;
}

// Promises -------------------------------------------------------------------------------------------------

bool promise_range(disk_file f, std::uint64_t at, bool unknown) {
  shared_file* s = file_of(f);
  if (!s) {
    errno = EBADF;
    return false;
  }
  if (s->on_own_disk) return try_lock_range(f, at, 1);
  std::uint32_t releases;
  errno = EAGAIN;
  const auto state = unknown ? held_range::unknown : held_range::promised;
  return take(*s, f, range_at(at, 1), releases, state) == outcome::taken;
}

bool keep_promise(disk_file f, std::uint64_t at) {
  shared_file* s = file_of(f);
  if (!s) return false;
  lock_scope hold(s->guard);
  const auto own = s->held.find(at & top);
  if (own == s->held.end() || own->second.by != f || own->second.state == held_range::locked) return true;
  if (!system_lock(f, F_WRLCK, own->second)) return false;
  own->second.state = held_range::locked;
  return true;
}

namespace {
// One lock over all of them, from the first to the last. Where that is in somebody's way, one for each half.
std::uint64_t cover(shared_file& s, disk_file f, const byte_range* first, const byte_range* last) {
  const byte_range all{first->from, last->to};
  const bool meets_own = std::any_of(s.held.begin(), s.held.end(), [&](auto& of) {
    const held_range& h = of.second;
    return h.state == held_range::locked && h.from <= all.to && h.to >= all.from;
  });
  if (!meets_own && system_lock(f, F_WRLCK, all)) {
    s.covers.push_back(all);
    return 0;
  }
  if (first == last) return first->from;
  const byte_range* middle = first + (last - first) / 2;
  const std::uint64_t busy = cover(s, f, first, middle);
  return busy ? busy : cover(s, f, middle + 1, last);
}

void uncover(shared_file& s, disk_file f) {
  for (const byte_range& r : s.covers) unlock_around_tasks(s, f, r);
  s.covers.clear();
}
}

std::uint64_t keep_promises(disk_file f) {
  shared_file* s = file_of(f);
  if (!s || s->on_own_disk) return 0;
  lock_scope hold(s->guard);
  std::vector<byte_range> promised;
  for (const auto& [from, h] : s->held)
    if (h.state == held_range::promised && h.by == f) promised.push_back(h);
  if (promised.empty()) return 0;
  const std::uint64_t busy = cover(*s, f, &promised.front(), &promised.back());
  if (busy) uncover(*s, f);
  return busy;
}

void end_promises(disk_file f) {
  shared_file* s = file_of(f);
  if (!s || s->on_own_disk) return;
  {
    lock_scope hold(s->guard);
    uncover(*s, f);
    if (!std::erase_if(s->held,
                       [&](auto& h) { return h.second.state != held_range::locked && h.second.by == f; }))
      return;
    ++s->releases;
  }
  wake(&s->releases);
}

std::uint32_t sole_use(disk_file f) {
  shared_file* s = file_of(f);
  if (!s) return 0;
  if (std::uint32_t period = s->period) return period;
  lock_scope hold(s->guard);
  return s->alone == no_file && try_sole_use(*s, f) ? s->period.load() : 0;
}
