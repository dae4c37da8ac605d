/*
 * Opens, reads, writes, renames and examines files by the names that the system's texts use. Names
 * become disk paths through plain_path and path_on_disk, or host_path, which joins the two.
 * open_file tries, checks and registers a handle, and disk_close takes the registration back
 * before it closes. Reads and writes share one loop, `moved`, which carries on after partial
 * transfers.
 */
#include "files.h"

#include <errno.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include "drives.h"
#include "file_names.h"
#include "long_waits.h"
#include "ranges.h"

template <class Call>
static auto retried(Call call) {  // a signal is no failure
  decltype(call()) result;
  do result = call();
  while (result == -1 && errno == EINTR);
  return result;
}

// errno is set after close, which may change it.
static disk_file failed(disk_file f, int why) {
  close(f);
  errno = why;
  return no_file;
}

static bool lies_on_server(const std::string& path) {
  // O_PATH is enough for drive_of to examine the file and needs no right to read it.
  const disk_file place = open(path.c_str(), O_PATH | O_CLOEXEC);
  const bool does = place >= 0 && drive_of(place) == drive_kind::server;
  if (place >= 0) close(place);
  return does;
}

// What only its maker could read would be missing for the others.
void share_with_group(const std::string& path) {
  // The search starts before the last character, so that a closing slash doesn't count:
  // "/data/new/" gives "/data/".
  const std::string folder = path.substr(0, path.find_last_of('/', path.size() - 2) + 1);
  struct stat above, own;
  if (stat(folder.empty() ? "." : folder.c_str(), &above) || stat(path.c_str(), &own)) return;
  // The owner's rights moved to the group's place: 0600 gives 0060, and the file ends as 0660.
  // Nothing changes unless the folder above has the set-group-ID bit and lets its group write.
  const mode_t as_for_owner = (own.st_mode & S_IRWXU) >> 3;
  if (above.st_mode & S_ISGID && above.st_mode & S_IWGRP && (own.st_mode & as_for_owner) != as_for_owner)
    chmod(path.c_str(), (own.st_mode & ALLPERMS) | as_for_owner);
}

static disk_file open_file(const char* name, unsigned mode) {
  int flags = O_CLOEXEC | O_NOCTTY | (mode & file_mode::read_only ? O_RDONLY : O_RDWR);
  if (mode & file_mode::truncate) flags |= O_TRUNC;
  if (mode & file_mode::append) flags |= O_APPEND;
  const mode_t rights = mode & file_mode::delete_on_close ? 0600 : 0666;  // such a file is nobody else's
  std::string path = plain_path(name);
  auto opened = [&](int more) {
    // `path` is captured by reference, so the second attempt opens what path_on_disk has found
    // meanwhile.
    if (mode & file_mode::database) more |= lies_on_server(path) ? O_DIRECT : O_NONBLOCK;
    return retried([&] { return open(path.c_str(), flags | more, rights); });
  };

  const bool fresh = mode & file_mode::must_be_new;
  disk_file f = fresh ? no_file : opened(0);
  // The first attempt never creates. Only when the name as written is missing is it looked for in
  // other letter case, so "list.txt" opens an existing "LIST.TXT" instead of making a second file.
  // A file that must be new goes straight to that search, and O_EXCL then refuses one that differs
  // only in case.
  if (f < 0 && (fresh || errno == ENOENT)) {
    path = path_on_disk(path);
    f = opened((mode & file_mode::create ? O_CREAT : 0) | (fresh ? O_EXCL : 0));
    if (f >= 0 && mode & file_mode::create && !(mode & file_mode::delete_on_close)) share_with_group(path);
  }
  if (f < 0) return no_file;
  struct stat is;
  // A folder can be opened for reading like a file, so it has to be turned away here.
  if (fstat(f, &is) == 0 && S_ISDIR(is.st_mode)) return failed(f, EISDIR);
  if (mode & file_mode::exclusive && flock(f, LOCK_EX | LOCK_NB)) return failed(f, errno);
  // The name goes at once; the contents last until the last handle is closed.
  if (mode & file_mode::delete_on_close) unlink(path.c_str());
  if (mode & file_mode::database) {
    note_folder_of(path);
    forbid_leases(f);
  }
  note_place(f);
  return f;
}

disk_file disk_open(const char* name, unsigned mode) {
  return ask_drive([&] { return open_file(name, mode); });
}

// Both numbers stand for the same open file: a flock lock taken through one lasts until both are
// closed, unless it is released before.
disk_file disk_duplicate(disk_file f) { return fcntl(f, F_DUPFD_CLOEXEC, 0); }

void disk_close(disk_file f) {
  if (f < 0) return;
  forget_ranges(f);
  ask_drive(f, [&] {
    forget_place(f);  // its number may be another file's at once
    // Not repeated after EINTR: Linux has freed the number even then, and a second close could hit
    // another thread's file.
    return close(f);
  });
}

template <class Call>
static auto asked(disk_file f, Call call) {
  return ask_drive(f, [&] { return retried(call); });
}

// Moves all bytes, in as many calls as it takes. `move` gets what is left to do.
template <class Move>
static std::int64_t moved(disk_file f, std::size_t bytes, Move move) {
  std::size_t done = 0;
  while (done < bytes) {
    ssize_t now = asked(f, [&] { return move(done, bytes - done); });
    // A full disk, quota or size limit gives a short count instead of -1: if 4096 of 10000 bytes
    // fit, the result is 4096. So a writer must compare the result with what it asked for. Other
    // errors give -1 even after some bytes have moved.
    if (now < 0 && errno != ENOSPC && errno != EDQUOT && errno != EFBIG) return -1;
    // 0 is the end of the file: 100 bytes asked for at 950 of 1000 give 50, then 0, and the result
    // is 50.
    if (now <= 0) break;
    done += now;
  }
  return static_cast<std::int64_t>(done);
}

std::int64_t disk_read(disk_file f, std::uint64_t at, void* to, std::size_t bytes) {
  return moved(f, bytes, [&](std::size_t done, std::size_t left) {
    // pread takes its own position and leaves the handle's alone, so threads can read through one
    // handle at once.
    return pread(f, static_cast<char*>(to) + done, left, static_cast<off_t>(at + done));
  });
}

std::int64_t disk_write(disk_file f, std::uint64_t at, const void* from, std::size_t bytes) {
  return moved(f, bytes, [&](std::size_t done, std::size_t left) {
    const char* place = static_cast<const char*>(from) + done;
    // On a file opened with file_mode::append, Linux ignores the position and writes at the end.
    ssize_t now = pwrite(f, place, left, static_cast<off_t>(at + done));
    return now == -1 && errno == ESPIPE ? write(f, place, left) : now;  // a port has no positions
  });
}

// Another station may have let a file on a server grow a moment ago: the server is asked, not the memory.
std::int64_t disk_size(disk_file f) {
  struct statx is;
  const int how = AT_EMPTY_PATH | AT_STATX_FORCE_SYNC;
  const bool failed = asked(f, [&] { return statx(f, "", how, STATX_SIZE, &is); }) != 0;
  return failed ? -1 : static_cast<std::int64_t>(is.stx_size);
}

bool disk_resize(disk_file f, std::uint64_t size) {
  return asked(f, [&] { return ftruncate(f, static_cast<off_t>(size)); }) == 0;
}

bool disk_flush(disk_file f) {
  // Waits for the bytes and for the size needed to read them back, but not for the time stamps.
  return asked(f, [&] { return fdatasync(f); }) == 0;
}

void disk_begin_flush(disk_file f) {
  // A length of 0 means up to the end of the file. This only starts the writing and doesn't wait
  // for it.
  if (lies_here(f)) sync_file_range(f, 0, 0, SYNC_FILE_RANGE_WRITE);  // a failure is told by disk_flush
}

// On false `is` stays unfilled, so callers test the result before they read it.
static bool look_at(const char* name, struct stat& is) {
  return ask_drive([&] { return stat(host_path(name).c_str(), &is) == 0; });
}

bool disk_remove(const char* name) {
  return ask_drive([&] { return unlink(host_path(name).c_str()) == 0; });
}

// A new name outlasts a power cut when the device has its folder too. Not every drive can be asked for that.
static bool flush_folder_of(const std::string& path) {
  const std::size_t end = path.rfind('/');
  const std::string folder = end == std::string::npos ? "." : path.substr(0, end + 1);
  const disk_file f = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  // A folder that can't be opened, or a drive that can't flush one, passes; an error such as EIO
  // doesn't.
  const bool kept = f < 0 || retried([&] { return fsync(f); }) == 0 || errno == EINVAL || errno == ENOTSUP;
  if (f >= 0) close(f);
  return kept;
}

bool disk_rename(const char* from, const char* to) {
  return ask_drive([&] {
    const std::string path = host_path(to);
    // Replaces an existing target in one step. False can also mean that the new name stands but
    // its folder couldn't be flushed.
    return rename(host_path(from).c_str(), path.c_str()) == 0 && flush_folder_of(path);
  });
}

bool disk_exists(const char* name) {
  struct stat is;
  return look_at(name, is) && !S_ISDIR(is.st_mode);
}

std::int64_t disk_changed_at(const char* name) {
  struct stat is;
  return look_at(name, is) ? is.st_mtime : -1;
}

std::int64_t disk_state(const char* name) {
  struct stat is;
  // In nanoseconds, so that two changes within one second can differ: 2 s and 5 ns give
  // 2000000005.
  return look_at(name, is) ? is.st_mtim.tv_sec * 1'000'000'000 + is.st_mtim.tv_nsec : -1;
}

bool disk_make_folder(const char* name) {
  struct stat is;
  const bool made = ask_drive([&] {
    const std::string path = host_path(name);
    if (mkdir(path.c_str(), ACCESSPERMS)) return false;
    share_with_group(path);
    return true;
  });
  // A folder that exists already counts as success; a file of that name doesn't.
  return made || (look_at(name, is) && S_ISDIR(is.st_mode));
}

bool is_closed_to_user(const char* name) {
  // Only a refusal counts: a missing file gives ENOENT and so false.
  return ask_drive([&] { return access(host_path(name).c_str(), R_OK) != 0 && errno == EACCES; });
}

std::int64_t disk_free_space(const char* folder) {
  struct statvfs space;
  if (ask_drive([&] { return statvfs(host_path(folder).c_str(), &space); })) return -1;
  // f_bavail leaves out the blocks reserved for the superuser; 1000 blocks of 4096 bytes give
  // 4096000.
  return static_cast<std::int64_t>(space.f_bavail) * static_cast<std::int64_t>(space.f_frsize);
}
