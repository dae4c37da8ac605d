/*
 * Reads a file of limited size in one call, and replaces one by writing a neighbour with ".new"
 * added to its name, which is then renamed or, on failure, removed.
 */
#include "whole_files.h"
#include "files.h"

std::string read_whole(const std::string& name, std::size_t most) {
  std::string bytes;
  const disk_file file = disk_open(name.c_str(), file_mode::read_only);
  if (file == no_file) return bytes;
  const std::int64_t size = disk_size(file);
  if (size > 0 && size <= static_cast<std::int64_t>(most)) {
    bytes.resize(size);
    // Cut to what was really read; a negative result gives an empty string.
    bytes.resize(std::max<std::int64_t>(disk_read(file, 0, bytes.data(), bytes.size()), 0));
  }
  disk_close(file);
  return bytes;
}

bool write_whole(const std::string& name, std::string_view bytes) {
  const std::string unfinished = name + ".new";
  const disk_file file = disk_open(unfinished.c_str(), file_mode::create | file_mode::truncate);
  if (file == no_file) return false;
  const auto size = static_cast<std::int64_t>(bytes.size());
  // Flushed first, so that the new name doesn't reach the disk before the bytes.
  const bool written = disk_write(file, 0, bytes.data(), bytes.size()) == size && disk_flush(file);
  disk_close(file);
  if (written && disk_rename(unfinished.c_str(), name.c_str())) return true;
  disk_remove(unfinished.c_str());
  return false;
}
