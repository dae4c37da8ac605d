/*
 * Keeps the computed checks of a batch in a temporary file that is deleted on closing, and what is
 * needed of each line in memory. A line finds its image by its place, a slot in the file that goes
 * with it when lines are inserted, removed or swapped, so images aren't moved. Writing, removing
 * and clearing keep the total and the number of checks in step with the lines.
 */
#include "batch_list.h"

#include "bookkit/bookkit.h"

pay_state pay_state_of(const record_buffer* employee) {
  return {fixed_int(employee, emp::fixed::last_check), fixed_int(employee, emp::fixed::checks_this_month),
          fixed_int(employee, emp::fixed::gross), look_of_record(employee), counted_toward_limits(employee)};
}

bool batch_list::create_file() {
  constexpr int most_tries = 20;
  constexpr unsigned mode = file_mode::create | file_mode::must_be_new | file_mode::delete_on_close;
  // A name that exists makes the opening fail, so another one is tried. A file that is open
  // already is kept.
  for (int tried = 0; tried < most_tries && file == no_file; ++tried) {
    char number[20];
    const std::string name =
        std::string("A") + random_number_text(number, 8, "00000000", "99999999") + ".KEL";
    file = disk_open((temporary_folder() + name).c_str(), mode);
  }
  return file != no_file;
}

void batch_list::clear() {
  lines.clear();
  places = 0;
  total = 0;
  checks = 0;
  disk_resize(file, 0);
}

static std::uint64_t offset_of(int place) {
  return static_cast<std::uint64_t>(place) * sizeof(paycheck_image);
}

bool batch_list::read(int line, paycheck_image& image) const {
  image = {};
  if (!has(line) || (*this)[line].place < 0) return false;
  return disk_read(file, offset_of((*this)[line].place), &image, sizeof image) == sizeof image;
}

bool batch_list::write(int line, const paycheck_image& image, batch_line now) {
  const bool is_new = !has(line);
  now.place = is_new ? -1 : (*this)[line].place;
  // An inserted blank line has no place yet and gets a new one too. `places` advances after a
  // successful write.
  if (now.place < 0) now.place = places;
  if (disk_write(file, offset_of(now.place), &image, sizeof image) != sizeof image) return false;
  places = std::max(places, now.place + 1);
  if (is_new) lines.emplace_back();
  batch_line& kept = is_new ? lines.back() : lines[static_cast<std::size_t>(line) - 1];
  now.edited = kept.edited;
  // A net of 500 replaced by 620 adds 120.
  total += now.net - kept.net;
  checks += (now.employee != 0) - (kept.employee != 0);
  kept = std::move(now);
  return true;
}

void batch_list::insert_blank(int before) {
  lines.insert(lines.begin() + std::min(before - 1, count()), batch_line{});
}

void batch_list::remove(int line) {
  // Taken off before the line is erased.
  total -= (*this)[line].net;
  checks -= (*this)[line].employee != 0;
  lines.erase(lines.begin() + line - 1);
}

void batch_list::swap_with_next(int line) {
  std::swap(lines[static_cast<std::size_t>(line) - 1], lines[static_cast<std::size_t>(line)]);
}
