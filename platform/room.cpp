/*
 * Brings a file to at least a given length with its space set aside: fallocate first, zeros past
 * the old end where that isn't supported, and back to the old length on failure.
 */
#include <fcntl.h>

#include <cerrno>

#include "files.h"
#include "long_waits.h"

// Many a server sets space aside only for what is written.
static bool fill_with_zeros(disk_file f, std::uint64_t from, std::uint64_t to) {
  const std::vector<char> zeros(std::min<std::uint64_t>(to - from, 1 << 20));
  while (from < to) {
    const std::size_t now = std::min<std::uint64_t>(to - from, zeros.size());
    // A short write need not set errno; the caller would then see whatever was left there before.
    errno = ENOSPC;
    if (disk_write(f, from, zeros.data(), now) != static_cast<std::int64_t>(now)) return false;
    from += now;
  }
  return true;
}

bool disk_reserve(disk_file f, std::uint64_t size) {
  const std::int64_t measured = disk_size(f);
  if (measured < 0) return false;
  const auto now = static_cast<std::uint64_t>(measured);
  if (now >= size) return true;
  int result;
  do result = ask_drive(f, [&] { return fallocate(f, 0, measured, static_cast<off_t>(size - now)); });
  while (result && errno == EINTR);
  if (!result || (errno == EOPNOTSUPP && fill_with_zeros(f, now, size))) return true;
  // disk_resize may change errno, and the caller should learn why the space was refused.
  const int why = errno;
  disk_resize(f, now);  // what was taken of the last room
  errno = why;
  return false;
}
