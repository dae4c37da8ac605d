// When the device has what was written, and when the journal is brought to its places.
//
// A change is there for the other stations as soon as it stands in the journal; it outlasts a power cut once
// the device has been asked to keep it. That takes a thousand times as long, so nobody holds a lock
// meanwhile: others go on filing. The tasks of a station share the next answer; each station asks for itself,
// since the system answers several at once sooner than they could tell each other.
#include "keeping.h"

#include <utility>

#include "alerts/alerts.h"
#include "databases.h"
#include "locks.h"
#include "pages.h"
#include "platform/drives.h"

namespace {
// The last entry that this thread has written to each database, where it hasn't waited for the device since.
thread_local std::uint64_t owed[database_slots];
thread_local bool owes_any = false;
thread_local int runs = 0;  // in_one_run

constexpr std::uint32_t rest_ms = 1000, short_rest_ms = 100;

bool is_sound(const store& s) {
  return s.open && !s.failed && s.journal && s.next && !s.torn && !s.unsettled;
}

bool wait_for_device(store& s, disk_file file, std::uint64_t entry) {
  while (s.kept < entry && !is_unkept(s)) {
    if (s.flushing.exchange(1)) {
      wait_until(&s.flushing, [&] { return s.flushing == 0; });
      continue;
    }
    const std::uint64_t all = s.written;
    if (flush(s, file) && s.among_others && !is_far(s) && !is_unkept(s)) tell_kept(s, file, all);
    s.flushing = 0;
    wake(&s.flushing);
  }
  return s.kept >= entry;
}

bool has_filed_last(store& s) {
  lock_scope hold(s.lock);
  read_on_quietly(s);
  return s.next == s.written + 1;
}

// A later entry tells that the device had the one before. Until there is one, its place does: else damage to
// the last change would look like a write that broke off. While others file, whoever is the last tells.
void tell_in_journal(store& s) {
  if (running_change || !has_filed_last(s) || !try_lock_for_change(s.db, 0)) return;
  {
    lock_scope hold(s.lock);
    read_on_quietly(s);
    if (is_sound(s) && holds_lock_for_change(s.db)) tell_of_kept(s);
  }
  unlock_after_change(s.db);
}

bool keep(int db, std::uint64_t entry) {
  store* s = store_of(db);
  if (!s) return true;  // closed, and so kept
  disk_file file = no_file;
  while (file == no_file) {
    // Where the file was opened anew since, the device tells its former failures no more.
    if (s->unsure && !change(db, [](view&) { return true; })) return false;
    lock_scope hold(s->lock);
    if (!s->open) return true;
    if (s->unsure) continue;
    file = s->file;
    ++s->settlers;  // the file stays open
  }
  const bool kept = wait_for_device(*s, file, std::min<std::uint64_t>(entry, s->written));
  s->run = 0;  // turns.cpp: others can go on during each of these waits
  --s->settlers;
  wake(&s->settlers);
  if (kept && !is_far(*s)) tell_in_journal(*s);  // four requests, which wait_for_rest makes there
  return kept;
}

// A device that has failed may have dropped what it was given. It says so once to each station, and not at
// all to one that opens the file afterwards: that one gives it again what it may lack, and asks with its own
// next change whether it has that.
bool make_good(store& s) {
  const std::uint32_t failures = s.failures;
  const std::uint64_t all = s.next ? s.next - 1 : 0;
  if (!write_journal_again(s)) return false;
  s.unsure = false;
  if (failures == s.made_good) return true;
  if (!flush(s, s.file) || s.failures != failures) return false;
  s.made_good = failures;
  note_kept(s, all);
  return true;
}

// What the closed half holds is then brought to its places in the background. False: others are at work.
bool end_half(store& s, int ms) {
  // The other half must stand in its places first. Nobody else waits for the disk meanwhile, nor for a
  // station that stands still over it.
  wait_for_settlers(s);
  const bool free = wait_for_range(get_hdl_number(s.db), lock_position + settling_key, 1, ms);
  if (!free || !try_lock_for_change(s.db, ms)) return false;
  {
    lock_scope hold(s.lock);
    s.at_work = false;
    read_on_quietly(s);
    if (is_sound(s) && (!may_lack_entries(s) || make_good(s)) && holds_lock_for_change(s.db) && close_half(s))
      start_settling(s);
  }
  unlock_after_change(s.db);
  return true;
}

void wait_for_rest(void* given) {
  store& s = *static_cast<store*>(given);
  run_guarded([&] {
    const flag_scope quiet(current_pws(), flag::quiet);
    std::uint64_t told = 0;
    for (std::uint32_t idle = 0; !s.closing;) {
      const std::uint64_t last = s.written;
      const bool tells = is_far(s) && told < last;
      const std::uint32_t rest = tells ? short_rest_ms : rest_ms;
      wait_until(
          &s.closing, [&] { return s.closing != 0; }, static_cast<int>(idle < rest ? rest - idle : rest));
      const std::uint32_t changed_at = s.changed_at;  // read first: it never lies ahead of the clock
      idle = clock_ms() - changed_at;
      if (s.closing || idle < rest) continue;
      if (!tells && end_half(s, 0)) return;
      if (tells) {
        lock_scope hold(s.lock);
        unlock_refused(s.file);  // others may wait for that, and nobody do anything here for long
      }
      if (tells) tell_in_journal(s);
      told = last;
    }
  });
  --s.resting;
  wake(&s.resting);
}
}

bool flush(store& s, disk_file file) {
  const lock_scope one_by_one(s.asking);
  const std::uint64_t all = s.written;
  const bool gone = s.shared && is_deleted(file);  // a backup in its place: this one takes all, in vain
  if (gone || !disk_flush(file)) {
    ++s.failures;
    return false;
  }
  if (!is_unkept(s)) note_kept(s, all);
  return true;
}

// Most of it is written without the lock for changes: others file on.
void clear_doubt(int db) {
  store& s = *store_of(db);
  if (!s.unsure || !s.writable || !get_global_record()->slots[db].writable) return;
  if (lock_range(s.file, lock_position + settling_key, 1, 1000)) {
    std::uint64_t last = 0;
    {
      lock_scope hold(s.lock);
      read_on_quietly(s);
      if (is_sound(s) && write_journal_again(s)) last = s.next - 1;
    }
    unlock_range(s.file, lock_position + settling_key, 1);
    if (last && flush(s, s.file)) note_kept(s, last - 1);  // the last one ends with the next
  }
  if (!try_lock_for_change(db, 100)) return;  // its first change does it
  {
    lock_scope hold(s.lock);
    read_on_quietly(s);
    if (is_sound(s) && may_lack_entries(s)) make_good(s);
  }
  unlock_after_change(db);
}

bool write_again(store& s) {
  if (make_good(s)) return true;
  report(alert::failure, "The drive fails to keep what is written to database %s", database_path(s.db));
  return false;
}

void note_change(store& s) {
  owed[s.db] = s.written;
  owes_any = true;
  if (s.at_work || s.closing) return;
  ++s.resting;
  s.at_work = start_thread("journal", wait_for_rest, &s);
  if (!s.at_work) --s.resting;
}

// Whoever has changed something, or is the last, brings all to its places.
bool end_filing(store& s) {
  s.closing = 1;
  wake(&s.closing);
  wait_until(&s.resting, [&] { return s.resting == 0; });
  if (!s.open || !s.shared || is_read_only(s.db)) return true;
  const bool last = get_global_record()->slots[s.db].writable && sole_use(s.file);
  if ((s.written || last) && end_half(s, 1000)) wait_for_settlers(s);
  return wait_for_device(s, s.file, s.written);
}

bool is_in_change() { return running_change != nullptr; }

thread_local bool told_to_look = false;

void tell_to_look() {
  show_alert(alert::in_log,
             "The drive has failed to keep what was just filed.\r"
             "See whether it is there before you enter it again.");
  told_to_look = true;
}

// What the drive isn't known to have since it went away, the next change gives it again.
static bool keep_after_break(int db, std::uint64_t entry) {
  for (int failures = 0; wait_for_drive(db, failures);)
    if (change(db, [](view&) { return true; }) && keep(db, entry)) return true;
  return false;
}

bool keep_changes() {
  const global_record& station = *get_global_record();
  if (station.main_window && *station.user_name) tell_dropped();
  if (!std::exchange(owes_any, false)) return true;
  bool all = true, deleted = false;
  for (int db = 1; db < database_slots; ++db) {
    const std::uint64_t entry = std::exchange(owed[db], 0);
    if (!entry || keep(db, entry) || keep_after_break(db, entry)) continue;
    all = false;
    deleted |= is_deleted(station.slots[db].file);
  }
  if (deleted)
    show_alert(alert::in_log,
               "The company's file was deleted or replaced while it was open.\r"
               "Nothing more can be filed: end Quorvald and start it anew.");
  else if (!all)
    tell_to_look();
  return all;
}

bool keep_joint_change() { return runs || keep_changes(); }

bool in_one_run(const std::function<bool()>& body) {
  struct run {
    run() { ++runs; }
    ~run() { --runs; }
  };
  const auto done = [&] {
    const run here;
    return body();
  }();
  return keep_joint_change() && done;
}
