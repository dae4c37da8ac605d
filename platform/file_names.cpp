// Finds the files that names of the system mean: in its texts letter case never mattered, on the disk it
// does.
#include <dirent.h>
#include <limits.h>
#include <strings.h>
#include <sys/stat.h>
#include <unistd.h>

#include <map>
#include <mutex>
#include <ranges>

#include "code_page.h"
#include "file_names.h"
#include "files.h"
#include "long_waits.h"

// Ports are opened like files: "COM1" and "LPT1" are the first ones of the machine.
static std::string port_device(const char* name) {
  const struct { const char *letters, *device; } kinds[] = {{"COM", "/dev/ttyS"}, {"LPT", "/dev/lp"}};
  for (auto& kind : kinds) {
    if (!strncasecmp(name, kind.letters, 3) && name[3] >= '1' && name[3] <= '9' &&
        (!name[4] || !std::strcmp(name + 4, ":")))
      return kind.device + std::to_string(name[3] - '1');
  }
  return {};
}

std::string plain_path(const char* name) {
  if (!name) return {};
  if (std::string device = port_device(name); !device.empty()) return device;
  if (std::isalpha(static_cast<unsigned char>(name[0])) && name[1] == ':') name += 2;
  std::string path = to_utf8(name);
  std::replace(path.begin(), path.end(), '\\', '/');
  return path;
}

static bool there(const std::string& path) { return access(path.c_str(), F_OK) == 0; }

namespace {

struct folder_reader {
  explicit folder_reader(const std::string& path) : folder(opendir(path.empty() ? "." : path.c_str())) {}
  ~folder_reader() {
    if (folder) closedir(folder);
  }
  folder_reader(const folder_reader&) = delete;
  folder_reader& operator=(const folder_reader&) = delete;

  // The next name in our own characters; names that have none of ours for some letter are passed over.
  bool next() {
    while (next_of_all())
      if (is_ours) return true;
    return false;
  }
  // Those, too: they have a question mark there.
  bool next_of_all() {
    dirent* const entry = folder ? readdir(folder) : nullptr;
    if (!entry) return false;
    on_disk = entry->d_name;
    name = from_utf8(on_disk);
    is_ours = to_utf8(name) == on_disk;
    return true;
  }

  DIR* folder;
  std::string on_disk, name;
  bool is_ours = true;
};

unsigned char upper(char c) { return upper_case[static_cast<unsigned char>(c)]; }

bool same_but_for_case(const std::string& a, const std::string& b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](char x, char y) { return upper(x) == upper(y); });
}

// '*' stands for any letters, '?' for one.
bool fits(const char* name, const char* pattern) {
  for (; *pattern; ++pattern, ++name) {
    if (*pattern == '*') {
      do {
        if (fits(name, pattern + 1)) return true;
      } while (*name++);
      return false;
    }
    if (!*name || (*pattern != '?' && upper(*pattern) != upper(*name))) return false;
  }
  return !*name;
}

}

// A company may lie in "Dvořák", which our texts call "Dvo?ák". "": there is none, or more than one.
static std::string folder_with_foreign_letters(const std::string& above, const std::string& wanted) {
  std::string found;
  if (wanted.find('?') == std::string::npos) return found;
  for (folder_reader entry(above); entry.next_of_all();) {
    if (entry.is_ours || !same_but_for_case(entry.name, wanted)) continue;
    if (!found.empty()) return "";
    found = entry.on_disk;
  }
  return found;
}

// Our texts have the path of an open database in capitals. Beside its folder "documents" there may be
// "Documents", too; and somebody may rename it meanwhile, which our texts don't hear of.
struct database_place {
  std::string folder, file;
  struct stat is;

  bool holds(const std::string& path) const {
    struct stat found;
    return stat(path.c_str(), &found) == 0 && found.st_dev == is.st_dev && found.st_ino == is.st_ino;
  }
  // By the system's list of what we have open, in which a file has the name of now.
  void follow() {
    if (holds(folder + file)) return;
    const std::string open_files = "/proc/self/fd/";
    for (folder_reader entry(open_files); entry.next_of_all();) {
      char path[PATH_MAX + 1] = "";
      const std::string link = open_files + entry.on_disk;
      if (!holds(link) || readlink(link.c_str(), path, PATH_MAX) < 0 || !holds(path)) continue;
      folder = std::string(path).substr(0, std::string(path).rfind('/') + 1);
      return;
    }
  }
};
static std::mutex folders_lock;
static std::map<std::string, database_place> database_folders;  // by how our texts call them

void note_folder_of(const std::string& database) {
  const std::size_t end = database.rfind('/') + 1;
  database_place place{database.substr(0, end), database.substr(end), {}};
  std::string name = from_utf8(place.folder);
  std::ranges::transform(name, name.begin(), upper);
  if (name.empty() || stat(database.c_str(), &place.is) != 0) return;
  const std::lock_guard hold(folders_lock);
  const auto [known, is_new] = database_folders.emplace(name, place);
  if (!is_new && known->second.folder == place.folder) known->second = place;
}

static std::string in_database_folder(const std::string& path) {
  const std::string wanted = from_utf8(path);
  const auto is_meant = [&](const auto& noted) { return wanted.starts_with(noted.first); };
  std::unique_lock hold(folders_lock);
  const auto innermost_first = database_folders | std::views::reverse;
  const auto found = std::ranges::find_if(innermost_first, is_meant);
  if (found == innermost_first.end()) return path;
  auto [name, place] = *found;
  hold.unlock();  // a drive may take its time
  place.follow();
  return place.folder + to_utf8(wanted.substr(name.size()));
}

std::string path_on_disk(const std::string& written) {
  if (written.empty() || there(written)) return written;
  const std::string path = in_database_folder(written);
  std::string found;
  for (std::size_t at = 0, end; at < path.size(); at = end) {
    std::size_t start = std::min(path.find_first_not_of('/', at), path.size());
    end = std::min(path.find('/', start), path.size());
    std::string folder = found + path.substr(at, start - at), part = path.substr(start, end - start);
    if (!part.empty() && !there(folder + part)) {
      std::string wanted = from_utf8(part), best;
      for (folder_reader entry(folder); entry.next();) {
        if (same_but_for_case(entry.name, wanted) && (best.empty() || entry.on_disk < best))
          best = entry.on_disk;
      }
      if (best.empty() && end < path.size()) best = folder_with_foreign_letters(folder, wanted);
      if (best.empty()) return folder + path.substr(start);
      part = best;
    }
    found = folder + part;
  }
  return found;
}

std::string host_path(const char* name) {
  return ask_drive([&] { return path_on_disk(plain_path(name)); });
}

static std::vector<std::string> list_files(const char* pattern) {
  std::string path = plain_path(pattern), folder = path.substr(0, path.rfind('/') + 1);
  std::string wanted = from_utf8(path.substr(folder.size()));
  if (wanted == "*.*") wanted = "*";
  folder = path_on_disk(folder);
  std::vector<std::string> names;
  for (folder_reader entry(folder); entry.next();) {
    struct stat is;
    if (fits(entry.name.c_str(), wanted.c_str()) && stat((folder + entry.on_disk).c_str(), &is) == 0 &&
        S_ISREG(is.st_mode))
      names.push_back(entry.name);
  }
  std::sort(names.begin(), names.end());
  return names;
}

std::vector<std::string> disk_list(const char* pattern) {
  return ask_drive([&] { return list_files(pattern); });
}
