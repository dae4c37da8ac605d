// Whose change comes next.
//
// The system keeps no order among those who want a byte range: a station that imports would have the lock
// again long before a waiting one has tried. So whoever waits holds a place in a queue, which is a byte range
// too, and everybody lets those before him go first. The queue only decides the order, never who may write: a
// station that ignores it, or stands still in it, costs time and nothing else.
#include <utility>

#include "locks.h"
#include "pages.h"

namespace {
// Places are counted by entries of the journal, the one clock that all stations share.
constexpr std::uint64_t places_an_entry = 64, queue_length = 1ull << 56;
// Who leaves the lock unused for so long is passed over this once. After the longest wait somebody has the
// whole database, and the user is told.
constexpr std::uint32_t patience_ms = 6, longest_wait_ms = 1000;

// Changes come in runs: an import, a posting. Passing the lock on costs more than a change, so a run keeps it
// for a slice of time, and rests while another one has its own.
constexpr std::uint32_t least_run = 8, pause_in_run_ms = 4, slice_ms = 3, longest_rest_ms = 8;

struct place_in_queue {
  place_in_queue(disk_file f, std::uint64_t entry) : file(f), ahead(entry * places_an_entry % queue_length) {
    for (std::uint64_t n = places_an_entry; n-- && !held;) {
      held = try_lock_range(file, queue_position + ahead, 1);
      if (!held) ++ahead;
    }
  }
  ~place_in_queue() {
    if (held) unlock_range(file, queue_position + ahead, 1);
  }
  place_in_queue(const place_in_queue&) = delete;
  bool comes_first(int ms) const { return wait_for_range(file, queue_position, ahead, ms); }

  const disk_file file;
  std::uint64_t ahead;  // places
  bool held = false;
};

struct journal_state {
  disk_file file;
  std::uint64_t entry;
  bool nearly_full;  // the running half
};

// What is read before the lock is taken needn't be read while the others wait.
journal_state look_at_journal(store& s, bool catch_up) {
  lock_scope hold(s.lock);
  if (catch_up) read_on_quietly(s);
  return {s.file, s.next, s.journal && s.tail > s.half_size / 8 * 7};
}

// Only as long as the other one goes on: for a single change it would leave the lock unused.
void rest(store& s, std::uint64_t entry) {
  for (const std::uint32_t since = clock_ms(); clock_ms() - since < longest_rest_ms;) {
    thread_sleep(1);
    const std::uint64_t before = std::exchange(entry, look_at_journal(s, true).entry);
    if (entry <= before + 1) return;
  }
}

// A single change is over before this station could fall asleep and wake up.
bool catch_end_of_change(store& s) {
  for (int tries = 0; tries < 20; ++tries) {
    if (try_lock_for_change(s.db, 0)) return true;
  }
  return false;
}

bool wait_in_queue(store& s) {
  journal_state journal = look_at_journal(s, true);
  const place_in_queue place(journal.file, journal.entry);
  const std::uint32_t since = clock_ms();
  for (std::uint32_t used_at = since; clock_ms() - since < longest_wait_ms;) {
    if ((clock_ms() - used_at >= patience_ms || place.comes_first(2)) && try_lock_for_change(s.db, 2))
      return true;
    const std::uint64_t before = std::exchange(journal, look_at_journal(s, true)).entry;
    if (journal.entry != before || !wait_for_range(journal.file, lock_position + change_key, 1, 0))
      used_at = clock_ms();
  }
  return lock_for_change(s.db);
}
}

bool take_turn(store& s) {
  if (is_covered(s.db)) return true;
  constexpr auto relaxed = std::memory_order_relaxed;
  const std::uint32_t now = clock_ms(), run = now - s.changed_at < pause_in_run_ms ? s.run + 1 : 0;
  s.run.store(run, relaxed);
  const bool in_a_run = run >= least_run;
  const bool far = is_far(s);  // there it costs the others less to wait for one read than this station two
  const journal_state journal = look_at_journal(s, !in_a_run && !far);

  // A run can fill a half faster than the disk takes the other one. It waits for the disk here, and not with
  // the lock in its hands: the rest of the half is left to single changes.
  if (in_a_run && journal.nearly_full) wait_for_range(journal.file, lock_position + settling_key, 1, 5000);

  const bool in_its_slice = in_a_run && now - s.turn_since < slice_ms;
  if ((in_its_slice || (far && !in_a_run)) && try_lock_for_change(s.db, 0)) return true;
  const bool nobody_waits = wait_for_range(journal.file, queue_position, queue_length, 0);
  if (!nobody_waits || !try_lock_for_change(s.db, 0)) {
    if (in_a_run) rest(s, journal.entry);
    const bool caught = nobody_waits && !in_a_run && !far && catch_end_of_change(s);
    if (!caught && !wait_in_queue(s)) return false;
  }
  s.turn_since.store(clock_ms(), relaxed);
  return true;
}

bool take_turn_to_look(store& s) {
  const place_in_queue place(look_at_journal(s, false).file, 0);
  return try_lock_for_change(s.db, 100);
}
