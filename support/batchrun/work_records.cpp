// Work records: kept in memory as they come, and sorted when the next step begins to read them.
#include <map>
#include "alerts/alerts.h"
#include "batchrun.h"
#include "keytrees/keytrees.h"
#include "pws.h"

namespace {

// Records with their layout. Until a caller sets another, a record is 20 bytes of text and an
// 8-byte number, 28 in all, sorted by the text.
struct work_set {
  std::vector<work_field> fields = {{segment_type::text, 20}, {segment_type::fixed64, 8}};
  int key_count = 1;
  std::vector<std::string> records;
  bool sorted = true;
};

// A process without a number is its task's own.
using set_name = std::pair<int, const PWS*>;
// A numbered set has null as its second part, so every task that gives the number reaches the same
// one.
set_name name_of(int process) { return {process, process ? nullptr : current_pws()}; }

owner_lock sets_lock;
std::map<set_name, work_set> sets;

std::int64_t number_at(const char* at, int width) {
  std::int64_t number = 0;
  std::memcpy(&number, at, std::min<std::size_t>(width, sizeof number));
  // The 4 bytes lie in the low half, so the sign must be spread: FFFFFFFF would otherwise read as
  // 4294967295 and not as -1.
  return width == 4 ? static_cast<std::int32_t>(number) : number;
}

bool sorts_before(const work_set& set, const char* a, const char* b) {
  // The keys are the first key_count fields, in order. With none, all records are equal and the
  // stable sort keeps them as they came.
  for (int n = 0; n < set.key_count; ++n) {
    const auto [type, width] = set.fields[n];
    if ((type & segment_type::kind) == segment_type::text) {
      if (const int order = std::strncmp(a, b, width)) return order < 0;
    } else if (number_at(a, width) != number_at(b, width)) {
      return number_at(a, width) < number_at(b, width);
    }
    a += width;
    b += width;
  }
  return false;
}

void append(work_set& set, const void* record) {
  std::size_t width = 0;
  for (const work_field& f : set.fields) width += f.width;
  set.records.emplace_back(static_cast<const char*>(record), width);
  set.sorted = false;
}

}

// Three calls in one: a record is added; fields without a record set a new layout; neither goes
// back to the default. The last two drop the records kept so far, whose bytes were cut to the old
// layout.
int put_work_record(int process, const void* record, const work_field* fields, int field_count,
                    int key_count) {
  try {
    const lock_scope hold(sets_lock);
    work_set& set = sets[name_of(process)];
    if (record)
      append(set, record);
    else if (fields && field_count > 0)
      set = {{fields, fields + field_count}, std::clamp(key_count, 0, field_count)};
    else
      set = {};
    return 1;
  } catch (const std::bad_alloc&) {
    show_alert(alert::in_log, "Out of memory for work records");
    return 0;
  }
}

int next_work_record(int process, std::uint32_t* position, void* record) {
  const lock_scope hold(sets_lock);
  const auto found = sets.find(name_of(process));
  if (found == sets.end() || *position >= found->second.records.size()) return 0;
  work_set& set = found->second;
  // Only a reading from position 0 sorts. A record put in during a reading goes to the end, and
  // finds its place when a reading starts over.
  if (!*position && !set.sorted) {
    std::stable_sort(set.records.begin(), set.records.end(),
                     [&](const auto& a, const auto& b) { return sorts_before(set, a.data(), b.data()); });
    set.sorted = true;
  }
  const std::string& next = set.records[(*position)++];
  // `record` must have room for all fields of the layout, not just the keys.
  std::memcpy(record, next.data(), next.size());
  return 1;
}

// A set stays until this call, even when it has been read to its end.
void end_batch(int process) {
  const lock_scope hold(sets_lock);
  sets.erase(name_of(process));
}
