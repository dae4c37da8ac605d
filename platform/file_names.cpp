// Finds the files that names of the system mean: in its texts letter case never mattered, on the disk it
// does.
#include <dirent.h>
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
// "Documents", too.
static std::mutex folders_lock;
static std::map<std::string, std::string> database_folders;  // by how our texts call them

void note_folder_of(const std::string& database) {
  const std::string folder = database.substr(0, database.rfind('/') + 1);
  std::string name = from_utf8(folder);
  std::ranges::transform(name, name.begin(), upper);
  const std::lock_guard hold(folders_lock);
  if (!name.empty()) database_folders.emplace(name, folder);
}

static std::string in_database_folder(const std::string& path) {
  const std::string wanted = from_utf8(path);
  const std::lock_guard hold(folders_lock);
  for (const auto& [name, folder] : database_folders | std::views::reverse)  // the innermost first
    if (wanted.starts_with(name)) return folder + to_utf8(wanted.substr(name.size()));
  return path;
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
