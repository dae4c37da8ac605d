/*
 * Looks up and changes KEY=value lines. Both directions take the file apart with lines_of, which
 * drops a CR at the end, and find the key with has_key. Reading returns the first match and needs
 * no lock, as rename swaps whole files; writing keeps the other lines in order and puts the new
 * one at the end.
 */
#include "value_file.h"
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include <fstream>
#include "code_page.h"
#include "files.h"

static bool has_key(const std::string& line, const std::string& key) {
  // For the key "color", "Color=red" passes and "COLORS=red" doesn't, as its sixth character isn't
  // "=".
  if (line.size() <= key.size() || line[key.size()] != '=') return false;
  for (std::size_t n = 0; n < key.size(); ++n)
    if (upper_case[line[n]] != upper_case[key[n]]) return false;
  return true;
}

static std::vector<std::string> lines_of(const std::string& path) {
  std::vector<std::string> lines;
  std::ifstream file(path);
  for (std::string line; std::getline(file, line); lines.push_back(line))
    if (line.ends_with('\r')) line.pop_back();
  return lines;
}

std::string read_value(const char* path, const char* key) {
  const std::string wanted = to_utf8(key);
  for (const std::string& line : lines_of(host_path(path)))
    if (has_key(line, wanted)) return from_utf8(line.substr(wanted.size() + 1));
  return "";
}

bool write_value(const char* path, const char* key, const char* value, bool secret) {
  const std::string file = host_path(path), wanted = to_utf8(key);
  std::string fresh = to_utf8(value);
  std::replace_if(
      fresh.begin(), fresh.end(), [](char c) { return c == '\n' || c == '\r'; }, ' ');

  // The lock has a file of its own: rename replaces the settings file, and a lock on the old one
  // wouldn't hold up newcomers.
  const int lock = open((file + ".lock").c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0600);
  if (lock < 0) return false;
  if (flock(lock, LOCK_EX)) {
    close(lock);
    return false;
  }
  std::string all;
  for (const std::string& line : lines_of(file))
    if (!has_key(line, wanted)) all += line + '\n';
  if (!fresh.empty()) all += wanted + '=' + fresh + '\n';

  const std::string made = file + ".new";
  const int out = open(made.c_str(), O_CREAT | O_TRUNC | O_WRONLY | O_CLOEXEC, secret ? 0600 : 0644);
  // On the disk before the rename, or a crash could leave an incomplete file under the real name.
  const bool written =
      out >= 0 && write(out, all.data(), all.size()) == static_cast<ssize_t>(all.size()) && fsync(out) == 0;
  if (out >= 0) close(out);
  if (secret) {
    explicit_bzero(all.data(), all.size());
    explicit_bzero(fresh.data(), fresh.size());
  }
  const bool done = written && rename(made.c_str(), file.c_str()) == 0;
  if (!done) unlink(made.c_str());
  close(lock);
  return done;
}
