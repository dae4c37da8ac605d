#include "times.h"

#include <chrono>

#include "databases.h"

// The clocks of two stations differ, and one may be set back. At least a millisecond lies between two
// changes: the lines of a document have times of their own.
static std::int64_t time_behind_last_change(view& v) {
  std::uint64_t last = 0;
  if (const file_header* const header = v.header())
    std::memcpy(&last, header->last_time, sizeof header->last_time);
  return static_cast<std::int64_t>(last + 2) * 1000;
}

std::int64_t time_of_change(int db) {
  using namespace std::chrono;
  const std::int64_t now = duration_cast<microseconds>(system_clock::now().time_since_epoch()).count();
  joint_change* const joint = change_of(database_number(db));
  if (!joint) return std::max(now, peek(database_number(db), time_behind_last_change));
  std::int64_t time = now;
  change(joint->db, [&](view& v) {
    if (!joint->earliest_time) joint->earliest_time = time_behind_last_change(v);
    time = std::max(now, joint->earliest_time);
    const std::uint64_t last = static_cast<std::uint64_t>(time) / 1000;
    return v.write(offsetof(file_header, last_time), sizeof file_header::last_time, &last);
  });
  return time;
}
