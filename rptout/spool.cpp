#include "spool.h"

#include "bookkit/bookkit.h"
#include "global_record.h"
#include "platform/threads.h"

bool spool::create() {
  constexpr int most_numbers = 20;
  for (int tried = 0; tried < most_numbers && file == no_file; ++tried) {
    char number[20];
    const std::string name =
        std::string("varnex_spl_") + random_number_text(number, 8, "00000", "99999") + ".kel";
    for (const std::string& folder :
         {temporary_folder(), std::string(get_global_record()->alternative_folder)})
      if (file == no_file && !folder.empty())
        file = disk_open((folder + name).c_str(),
                         file_mode::create | file_mode::must_be_new | file_mode::delete_on_close);
  }
  return file != no_file;
}

bool spool::add(const report_page& page) {
  constexpr int most_tries = 50;
  std::string bytes(reinterpret_cast<const char*>(&page.look), sizeof page.look);
  for (const std::string& line : page.lines) bytes.append(line.c_str(), line.size() + 1);
  if (std::any_of(bytes.begin() + sizeof page.look, bytes.end(), [](char c) { return c >= 0x80; }))
    beyond_ascii = true;
  const std::uint64_t at = ends.empty() ? 0 : ends.back();
  for (int tried = 1; disk_write(file, at, bytes.data(), bytes.size()) != std::ssize(bytes); ++tried)
    if (tried == most_tries) return false;
  {
    const std::lock_guard hold(lock);
    ends.push_back(at + bytes.size());
  }
  ++pages;
  wake(&pages);
  return true;
}

bool spool::read(int number, report_page& page) const {
  {
    const std::lock_guard hold(lock);
    if (const auto found = corrected.find(number); found != corrected.end()) {
      page = found->second;
      return true;
    }
  }
  return read_printed(number, page);
}

bool spool::read_printed(int number, report_page& page) const {
  if (number < 0 || number >= pages) return false;
  std::unique_lock hold(lock);
  const std::uint64_t from = number ? ends[number - 1] : 0;
  std::string bytes(ends[number] - from, 0);
  hold.unlock();
  if (disk_read(file, from, bytes.data(), bytes.size()) != std::ssize(bytes)) return false;
  std::memcpy(&page.look, bytes.data(), sizeof page.look);
  page.lines.clear();
  for (std::size_t at = sizeof page.look; at < bytes.size(); at += page.lines.back().size() + 1)
    page.lines.emplace_back(bytes.c_str() + at);
  return true;
}

void spool::correct(int number, report_page page) {
  const std::lock_guard hold(lock);
  corrected[number] = std::move(page);
}

std::vector<int> spool::corrected_pages() const {
  const std::lock_guard hold(lock);
  std::vector<int> numbers;
  for (const auto& [number, page] : corrected) numbers.push_back(number);
  return numbers;
}

void spool::note_for_paper(int number, std::function<void()> what) {
  const std::lock_guard hold(lock);
  on_paper.emplace(number, std::move(what));
}

void spool::went_to_paper(int number) const {
  std::vector<std::function<void()>> all;
  {
    const std::lock_guard hold(lock);
    for (auto [at, end] = on_paper.equal_range(number); at != end; ++at) all.push_back(at->second);
  }
  for (const auto& what : all) what();
}
