#include <fcntl.h>

#include <cerrno>

#include "files.h"

bool disk_reserve(disk_file f, std::uint64_t size) {
  const std::int64_t now = disk_size(f);
  if (now < 0) return false;
  if (static_cast<std::uint64_t>(now) >= size) return true;
  const int error = posix_fallocate(f, now, static_cast<off_t>(size) - now);
  if (error) {
    disk_resize(f, static_cast<std::uint64_t>(now));  // what was taken of the last room
    errno = error;
  }
  return !error;
}
