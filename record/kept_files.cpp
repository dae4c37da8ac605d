/*
 * Decides whether a name leads to data that mustn't be overwritten. The name is resolved through
 * links first; then the ending, the databases open in this station and at last the header on disk
 * are asked, and one match is enough.
 */
#include "kept_files.h"

#include <sys/stat.h>

#include <climits>
#include <cstdlib>

#include "global_record.h"
#include "store.h"
#include "textops/textops.h"

static std::string real_path(const char* name) {
  char path[PATH_MAX];
  return realpath(host_path(name).c_str(), path) ? path : "";
}

// Also one whose header is damaged.
static bool is_open_database(const struct stat& file) {
  for (const database_slot& slot : get_global_record()->slots) {
    struct stat open;
    // Device and inode are compared, not names, so a hard link is recognised too.
    if (slot.number && slot.file != no_file && !fstat(slot.file, &open) && open.st_dev == file.st_dev &&
        open.st_ino == file.st_ino)
      return true;
  }
  return false;
}

static bool has_database_header(const char* name) {
  file_header header;
  const disk_file f = disk_open(name, file_mode::read_only);
  const bool whole = f != no_file && disk_read(f, 0, &header, sizeof header) == sizeof header;
  disk_close(f);
  // Each size counts the closing null: 7 and 9 bytes must match.
  return whole && (!std::memcmp(header.version, current_version, sizeof current_version) ||
                   !std::memcmp(header.version, former_version, sizeof former_version));
}

bool is_kept_file(const char* name) {
  const std::string path = real_path(name);
  struct stat file;
  // A name that doesn't exist yet resolves to nothing and is no kept file.
  if (path.empty() || stat(path.c_str(), &file) || !S_ISREG(file.st_mode)) return false;
  constexpr const char* kept_endings[] = {".SECRETS", ".LIB"};
  // Without a dot rfind gives npos; min makes it the length, so substr yields an empty ending
  // instead of throwing.
  const std::string ending = path.substr(std::min(path.rfind('.'), path.size()));
  for (const char* kept : kept_endings)
    if (!text_compare_nocase(ending.c_str(), kept)) return true;
  return is_open_database(file) || has_database_header(name);
}
