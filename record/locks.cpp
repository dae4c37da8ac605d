// Locks on records, tables and whole databases.
//
// A lock is a byte range of the file, which keeps everybody else out, and an entry in the table, which tells
// the tasks of this station apart. A task may lock again what it holds. So may a task for which the holder
// waits: else both would wait for ever.
#include "locks.h"

#include <cerrno>
#include <map>
#include <utility>

#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "databases.h"
#include "give_record.h"
#include "global_record.h"
#include "pages.h"
#include "platform/drives.h"
#include "slotio/slotio.h"

constinit lock_table locks{};
thread_local joint_change* running_change = nullptr;

namespace {
constexpr const char* taken_over_texts[] = {  // by whom: taker
    "", "You changed this record on another screen. The current changes will not be saved. Re-edit now.",
    "Another user has taken over this record. The current changes will not be saved. Re-edit now."};

global_record& global = *get_global_record();

struct byte_range {
  std::uint64_t at, length;
};
constexpr byte_range range_of(std::uint64_t key) { return {lock_position + key, 1}; }

constexpr bool is_record_key(std::uint64_t key) {
  return key >= first_position ||
         (key >= single_record_key(1) && key <= single_record_key(most_single_records));
}

// The lock of a whole database is made of the ranges between the records that its holder had locked before.
// Those that are released meanwhile join it.
struct {
  std::atomic<PWS*> owner;
  std::uint32_t thread;
  std::vector<byte_range> ranges;
} whole[database_slots];

disk_file file_of(int db) { return global.slots[db].file; }
std::atomic<std::uint32_t> reopenings[database_slots];  // who waits on the old handle tries on the new one

// Whether `holder` can't go on before the calling task has ended, or is bound to the same thread.
bool waits_for_us(const PWS* holder, std::uint32_t thread) {
  if (thread == thread_id()) return true;
  lock_scope hold(global.use_count_lock);
  for (const PWS* task = own_trace.task; task; task = task->parent_pws) {
    const PWS* parent = task->parent_pws;
    if (!parent || !parent->waiting_for_child || parent->child_pws != task) return false;
    if (parent == holder) return true;
  }
  return false;
}

bool enter(int db, std::uint64_t key) {
  if (locks.used == static_cast<int>(std::size(locks.held))) return false;
  locks.held[locks.used++] = {db, key, current_pws(), thread_id(), clock_ms(), 1};
  return true;
}

enum class outcome { taken, held_elsewhere, full, failed };

// The file's range, waiting up to `ms`. errno is 0 when only the time was up.
outcome take_range(int db, byte_range r, int ms) {
  errno = 0;
  const std::uint32_t opening = reopenings[db];
  if (lock_range(file_of(db), r.at, r.length, ms)) return outcome::taken;
  const bool held = errno == 0 || errno == EAGAIN || errno == EACCES || errno == ETIMEDOUT || errno == EINTR;
  if (held || opening != reopenings[db]) return outcome::held_elsewhere;
  if (change_of(db)) store_of(db)->failed = true;  // the change is made again
  return outcome::failed;
}

// A network may break several times. Each time its user waits for the drive.
template <class Take>
outcome take_after_breaks(int db, Take take) {
  constexpr int most_breaks = 5;
  outcome got = take();
  for (int n = 0; n < most_breaks && got == outcome::failed && open_anew(db); ++n) got = take();
  return got;
}

outcome take_whole_database(int db, int ms) {
  std::vector<std::uint64_t> own;
  {
    lock_scope hold(locks.guard);
    for (const held_lock& h : locks)
      if (h.db == db && !h.taken_over && (h.owner == current_pws() || waits_for_us(h.owner, h.thread)))
        own.push_back(h.key);
  }
  std::sort(own.begin(), own.end());
  own.push_back(whole_database + lock_position);
  std::vector<byte_range> ranges;
  std::uint64_t from = whole_database;
  for (std::uint64_t key : own) {
    if (key > from) ranges.push_back({lock_position + from, key - from});
    from = key + 1;
  }
  // All or nothing: whoever kept some of it while he waits for the rest could block another for ever.
  for (std::size_t n = 0; n < ranges.size(); ++n) {
    outcome got = take_range(db, ranges[n], 0);
    if (got == outcome::taken) continue;
    const byte_range busy = ranges[n];
    for (; n; --n) unlock_range(file_of(db), ranges[n - 1].at, ranges[n - 1].length);
    if (ms && got == outcome::held_elsewhere && take_range(db, busy, ms) == outcome::taken)
      unlock_range(file_of(db), busy.at, busy.length);
    return got;
  }
  whole[db].ranges = std::move(ranges);
  whole[db].thread = thread_id();
  whole[db].owner = current_pws();
  return outcome::taken;
}

bool take_again(int db, std::uint64_t key) {
  joint_change* joint = change_of(db);
  return joint && joint->given_back.erase(key);
}

// During a change that keeps the other stations out, on a network drive.
joint_change* promising_change(int db) {
  joint_change* joint = change_of(db);
  return joint && is_far(db) && !current_pws()->has(flag::lock_test_only) ? joint : nullptr;
}

outcome promise(joint_change& joint, std::uint64_t key, bool unknown) {
  joint.promised = true;
  return promise_range(file_of(joint.db), lock_position + key, unknown) ? outcome::taken
                                                                        : outcome::held_elsewhere;
}

// Whoever has the range of a lost lock may be editing the record, or only making a change, which covers more
// records than it needs (platform/drives.h). `got`: what has come of trying again while nobody makes one.
void settle_lost(int db, std::uint64_t key, outcome got) {
  for (held_lock& h : locks) {
    if (h.db != db || h.key != key || !h.lost) continue;
    h.lost = got != outcome::taken;
    if (got == outcome::held_elsewhere) h.taken_over = colleague;
  }
}

// `testing`: only what nobody else holds. Otherwise a lock may be shared or taken over, but not a lost one.
// `count` gets the holds of the task.
outcome take(int db, std::uint64_t key, bool testing, int ms, int& count) {
  {
    lock_scope hold(locks.guard);
    int others = 0;
    bool free = !testing;
    for (held_lock& h : locks) {
      if (h.db != db || h.key != key || h.taken_over) continue;
      if (h.owner == current_pws()) {
        count = ++h.count;
        return outcome::taken;
      }
      ++others;
      free = free && !h.lost && (h.editing || waits_for_us(h.owner, h.thread));
    }
    if (others && free) {
      if (!enter(db, key)) return outcome::full;
      if (!current_pws()->has(flag::same_record_ok))
        for (held_lock& h : locks)
          if (h.db == db && h.key == key && h.editing && !waits_for_us(h.owner, h.thread))
            h.taken_over = own_screen;
      count = 1;
      return outcome::taken;
    }
    if (locks.used == static_cast<int>(std::size(locks.held))) return outcome::full;
  }
  joint_change* const joint = testing ? nullptr : promising_change(db);
  const auto take_in_file = [&] {
    return key == whole_database ? take_whole_database(db, ms)
           : take_again(db, key) ? outcome::taken
           : joint               ? promise(*joint, key, false)
                                 : take_range(db, range_of(key), ms);
  };
  const outcome got = take_after_breaks(db, take_in_file);
  if (got != outcome::taken) return got;
  look_after_lock();
  lock_scope hold(locks.guard);
  settle_lost(db, key, got);
  count = 1;
  if (enter(db, key)) return got;
  unlock_range(file_of(db), lock_position + key, 1);
  return outcome::full;
}

// For an answer instead of a wait. A change on a network drive locks more than it needs, for a moment.
outcome take_or_tell(int db, std::uint64_t key, bool testing, int& count) {
  outcome got = take(db, key, testing, 0, count);
  for (int tries = 0; tries < 5 && got == outcome::held_elsewhere && is_far(db) && !running_change; ++tries) {
    const bool quiet = wait_for_range(file_of(db), lock_position + change_key, 1, 0);
    if (quiet && tries) break;
    if (!quiet) wait_for_range(file_of(db), lock_position + change_key, 1, 1000);
    got = take(db, key, testing, 0, count);
  }
  return got;
}

// The task's own entry. One that was taken over comes first: its buffer is the older one.
held_lock* find_own(int db, std::uint64_t key, const PWS* owner) {
  held_lock* found = nullptr;
  for (held_lock& h : locks)
    if (h.db == db && h.key == key && h.owner == owner && (!found || h.taken_over)) found = &h;
  return found;
}

bool release_whole_database(int db) {
  bool all = true;
  whole[db].owner = nullptr;
  for (byte_range r : std::exchange(whole[db].ranges, {})) all &= unlock_range(file_of(db), r.at, r.length);
  return all;
}

// Under the guard, when an entry no longer needs the file's range: it goes with the last one.
bool release_unneeded(int db, std::uint64_t key) {
  for (const held_lock& h : locks)
    if (h.db == db && h.key == key && !h.taken_over) return true;
  if (key == whole_database) return release_whole_database(db);
  const byte_range r = range_of(key);
  if (whole[db].owner) {
    whole[db].ranges.push_back(r);
    return true;
  }
  if (joint_change* joint = change_of(db)) {
    joint->given_back.insert(key);
    return true;
  }
  return unlock_range(file_of(db), r.at, r.length);
}

// Ends an entry, under the guard.
bool end_lock(held_lock* h) {
  const held_lock ended = *h;
  *h = locks.held[--locks.used];
  if (ended.registered) {
    locks.ended.emplace_back(ended.db, ended.key);
    note_lock_change();
  }
  return ended.taken_over || ended.lost || release_unneeded(ended.db, ended.key);
}

void complain(outcome why, std::uint64_t key) {
  flag_scope loud(current_pws(), flag::quiet, false);
  if (why == outcome::full)
    show_alert(alert::in_log, "Lock table is full");
  else
    report(alert::failure, "Record locking failed, record %llu%s", static_cast<unsigned long long>(key),
           network_text());
}

bool fail_unlocking(const char* what, std::uint64_t key) {
  if (!current_pws()->has(flag::closed))
    report(alert::in_log, "%s, record %llu", what, static_cast<unsigned long long>(key));
  return false;
}

void release_buffer(record_buffer* r) {
  const std::uint64_t key = lock_key(*head_of(r));
  lock_scope hold(locks.guard);
  held_lock* h = find_own(r->database, key, r->owner);
  if (!h) h = find_own(r->database, key, own_trace.task);
  if (h && !--h->count) end_lock(h);
}
[[maybe_unused]] const bool entered = (release_record_lock = release_buffer, true);
}

// Taking and releasing --------------------------------------------------------------------------------------

bool is_covered(int db) {
  const PWS* owner = whole[db].owner;
  return owner && (owner == current_pws() || waits_for_us(owner, whole[db].thread));
}

static int lock_key(int db, std::uint64_t key, bool can_stop) {
  db = database_number(db);
  if (!key) {
    show_alert(alert::failure, "DMA size is invalid");
    return 0;
  }
  if (db < 1 || db >= database_slots || file_of(db) == no_file) {
    show_alert(alert::failure, "Invalid file handle");
    return 0;
  }
  PWS* const task = current_pws();
  if (task->has(flag::lock_test_failed)) task->lower(flag::lock_test_failed);
  if (key != whole_database && is_covered(db)) return 1;

  int count = 0;
  outcome got =
      task->has(flag::lock_test_only) ? take_or_tell(db, key, false, count) : take(db, key, false, 0, count);
  if (got == outcome::held_elsewhere && task->has(flag::lock_test_only)) {
    task->raise(flag::lock_test_failed);
    return lock_is_held;
  }
  if (joint_change* joint = running_change; joint && got != outcome::taken) {
    joint->failed = true;
    if (got == outcome::held_elsewhere) {
      // The whole database would be in the way in every run: the change itself holds a part of it.
      if (!joint->busy && key != whole_database) {
        joint->busy = key;
        joint->busy_db = db;
      }
      return 0;
    }
  }
  if (got == outcome::held_elsewhere) {
    lock_wait wait(db, key, can_stop);
    while ((got = take(db, key, false, wait.pause(), count)) == outcome::held_elsewhere)
      if (!wait.go_on()) return 0;
  }
  if (got == outcome::taken) {
    note_lock_change();
    return count;
  }
  complain(got, key);
  return 0;
}

int rcdlok(int db, std::uint64_t key) {
  trace_scope trace(40);
  return lock_key(db, key, key == whole_database);
}

bool wait_for_lock(int db, std::uint64_t key) {
  return is_granted(lock_key(db, key, true)) && rcdunlok(db, key);
}

bool rcdunlok(int db, std::uint64_t key) {
  trace_scope trace(41);
  if (db == -1 && !key) {
    lock_scope hold(locks.guard);
    while (locks.used) end_lock(&locks.held[locks.used - 1]);
    return true;
  }
  db = database_number(db);
  if (!key) {
    show_alert(alert::failure, "DMA size is invalid");
    return false;
  }
  if (db < 1 || db >= database_slots || file_of(db) == no_file) {
    show_alert(alert::in_log, "Invalid file handle");
    return false;
  }
  bool held, released = true;
  {
    lock_scope hold(locks.guard);
    held_lock* h = find_own(db, key, current_pws());
    held = h;
    if (h && !--h->count) released = end_lock(h);
  }
  if (!held) return is_covered(db) || fail_unlocking("Record lock absent from lock table", key);
  return released || fail_unlocking("Record unlocking failed", key);
}

void end_task_locks() {
  const PWS* task = current_pws();
  lock_scope hold(locks.guard);
  for (int n = locks.used; n--;)
    if (locks.held[n].owner == task) end_lock(&locks.held[n]);
}

bool WarnPWSLockSet() {
  bool any;
  {
    lock_scope hold(locks.guard);
    any = std::any_of(locks.begin(), locks.end(), [](auto& h) { return h.owner == current_pws(); });
  }
  if (any) show_alert(alert::error, "Record(s) remain locked");
  return any;
}

// Documents that a user has open for editing ----------------------------------------------------------------

static std::size_t hash_of(const record_buffer* r) {
  const char* const bytes = reinterpret_cast<const char*>(r->record);
  return std::hash<std::string_view>{}({bytes, static_cast<std::size_t>(head_of(r)->length)});
}

int TestLock(int db, mlDMA address, int mode, char* holder, int size, record_buffer** rec) {
  trace_scope trace(465);
  using namespace lock_mode;
  if (!address) return 0;
  db = database_number(db);
  const bool reads = rec && !*rec && address >= first_position, given = rec && is_valid(*rec);
  if (given && holds_lock(*rec)) return 0;
  const std::uint64_t key =
      given && head_of(*rec)->file > single_record_base ? lock_key(*head_of(*rec)) : address;

  int count = 0;
  const bool covered = is_covered(db);
  outcome got = covered ? outcome::taken : take_or_tell(db, key, true, count);
  // Whoever edits the record is known by name. All others have it for moments: a filing, which none of our
  // changes runs beside, or a look whether it's free. The name of an editor who has just ended may still stand.
  constexpr int looks = 100, looks_at_named = 5, pause = 20;
  for (int n = 0; n < looks && got == outcome::held_elsewhere && mode & tell && !running_change; ++n) {
    if (n >= looks_at_named && lock_holder(db, key) != nobody_known) break;
    if (n) thread_sleep(pause);
    const auto look_again = [&] {
      got = take_or_tell(db, key, true, count);
      return true;
    };
    if (!all_or_nothing(db, look_again)) break;
  }
  const bool locked = got == outcome::taken;
  if (reads) *rec = locked && mode & keep ? rcredl(db, address) : rcred(db, address);
  if (locked) {
    const bool kept = mode & keep && (!reads || *rec);
    if (kept && given) hold_lock(*rec, true);
    if (!covered) {
      lock_scope hold(locks.guard);
      held_lock* h = find_own(db, key, current_pws());
      if (h && kept && mode & tell && count == 1) {
        h->editing = true;
        h->hash = reads ? hash_of(*rec) : 0;
      }
      if (h && (!kept || reads) && !--h->count) end_lock(h);  // what was read has a lock of its own
    }
    if (kept && mode & tell) register_at_once(db, key);
    if (kept) note_lock_change();
    return mode & keep && !kept;
  }
  if (got != outcome::held_elsewhere) {
    complain(got, key);
    return 1;
  }
  const std::string name = lock_holder(db, key);
  if (holder && size > 0) std::snprintf(holder, static_cast<std::size_t>(size), "%s", name.c_str());
  if (mode & tell)
    show_alert(alert::plain, ("User " + name + " has this record locked. Try editing later.").c_str());
  return 1;
}

// The task is about to write what its user has changed: from here on the lock stays with it. Whoever shares
// the lock has the record as it was before. False, after a message: somebody has taken the lock over.
static bool claim(int db, std::uint64_t key, bool writes) {
  taker by = nobody;
  {
    lock_scope hold(locks.guard);
    held_lock* const h = find_own(db, key, current_pws());
    if (!h) return true;
    by = h->taken_over;
    if (!by) h->editing = false;
    for (held_lock& other : locks)
      if (!by && writes && other.db == db && other.key == key && other.owner != h->owner)
        other.taken_over = own_screen;
  }
  if (by) show_alert(alert::refusal, taken_over_texts[by]);
  return !by;
}

// When the network fails, the server ends all locks. A record that a colleague has changed before the file
// was opened anew isn't what its reader has: it counts as taken over. `read`: null for the editor's own. What
// was read without a copy was read just now, within the change that writes it.
static void settle_doubt(int db, std::uint64_t key, const record_buffer* read) {
  const auto doubtful = [&] {
    held_lock* const h = find_own(db, key, current_pws());
    const bool is_known = h && (h->hash || (read && is_valid(read->stored_copy)));
    return is_known && h->doubtful && !h->taken_over ? h : nullptr;
  };
  {
    lock_scope hold(locks.guard);
    const held_lock* const h = find_own(db, key, current_pws());
    if (h && h->lost && !h->taken_over && holds_lock_for_change(db))
      settle_lost(db, key, take_range(db, range_of(key), 0));
    if (!doubtful()) return;
  }
  const record_ptr now(key < first_position ? rcone(db, static_cast<int>((key - single_record_key(0)) / 2))
                                            : rcred(db, key));
  if (!now) return;  // the network is still away, or the record is gone: filing tells
  lock_scope hold(locks.guard);
  held_lock* const h = doubtful();
  if (!h) return;
  h->doubtful = false;
  const std::size_t was = h->hash ? h->hash : hash_of(read->stored_copy);
  if (hash_of(now.get()) == was) return;
  h->taken_over = colleague;
  release_unneeded(db, key);
}

bool is_out_of_date(const record_buffer* r) {
  const int db = r->database;
  if (!holds_lock(r)) return false;
  const std::uint64_t key = lock_key(*head_of(r));
  settle_doubt(db, key, r);
  lock_scope hold(locks.guard);
  const held_lock* const h = find_own(db, key, current_pws());
  return h && h->taken_over == colleague;
}

// A server ends the locks of a computer that sleeps. When that wakes, SMB goes on with the file as if nothing
// had happened: no call fails.
static void doubt(int db, std::uint64_t key) {
  lock_scope hold(locks.guard);
  if (held_lock* const h = find_own(db, key, current_pws())) h->doubtful = true;
}

bool WeBrokeLock(int db, mlDMA address) {
  if (!address) return false;
  db = database_number(db);
  peek(db, [](view& v) { return v.header() != nullptr; });  // now at the latest a failure is noticed
  if (is_far(db)) doubt(db, address);
  settle_doubt(db, address, nullptr);
  constexpr bool writes = false;
  return !claim(db, address, writes);
}

void give_record(record_buffer* r, PWS* to) {
  if (!is_valid(r)) return;
  const PWS* const from = std::exchange(r->owner, to);
  if (is_valid(r->stored_copy)) r->stored_copy->owner = to;
  if (!holds_lock(r)) return;
  const std::uint64_t key = lock_key(*head_of(r));
  lock_scope hold(locks.guard);
  for (held_lock& h : locks) {
    if (h.db != r->database || h.key != key || h.owner != from) continue;
    h.owner = to;
    h.thread = to->own_thread;
  }
}

bool may_write(const record_buffer* r) {
  constexpr bool writes = true;
  return claim(r->database, lock_key(*head_of(r)), writes);
}

// Whole databases -------------------------------------------------------------------------------------------

// What other stations show while they wait.
static void name_holder(int db, const char* user, const char* why) {
  constexpr int settings = 10, user_item = 52, reason_item = 60;
  PWS* task = current_pws();
  flag_scope quiet(task, flag::quiet);
  record_buffer* r = db == company_slot ? rconel(db, settings) : nullptr;
  if (!r) return;
  occ_put_text2(r, 2, user_item, user);
  occ_put_text2(r, 2, reason_item, why ? why : "");
  flag_scope allowed(task, flag::library_write);
  rcwrtd(db, r);
}

int lock_database(int db, const char* why) {
  trace_scope trace(457);
  db = database_number(db);
  if (!is_granted(rcdlok(db, whole_database))) return 1;
  name_holder(db, global.user_name, why);
  return 0;
}

void unlock_database(int db) {
  trace_scope trace(458);
  db = database_number(db);
  name_holder(db, "", "");
  rcdunlok(db, whole_database);
}

// For the record manager itself -----------------------------------------------------------------------------

bool lock_new_record(int db, mlDMA address) {
  if (is_covered(db)) return true;
  joint_change* const joint = promising_change(db);
  const bool taken =
      take_again(db, address) || (joint ? promise(*joint, address, true) == outcome::taken
                                        : try_lock_range(file_of(db), lock_position + address, 1));
  if (!taken) return false;
  lock_scope hold(locks.guard);
  if (enter(db, address)) {
    note_lock_change();
    return true;
  }
  unlock_range(file_of(db), lock_position + address, 1);
  return false;
}

bool keep_promised_locks(joint_change& joint) {
  if (!joint.promised) return true;
  const disk_file f = file_of(joint.db);
  {
    lock_scope hold(locks.guard);
    for (const held_lock& h : locks)
      if (h.db == joint.db && !h.taken_over && !keep_promise(f, lock_position + h.key)) joint.busy = h.key;
  }
  if (!joint.busy)
    if (const std::uint64_t busy = keep_promises(f)) joint.busy = busy - lock_position;
  joint.busy_db = joint.db;
  joint.failed |= joint.busy != 0;
  return !joint.busy;
}

void release_given_back(joint_change& joint) {
  const disk_file f = file_of(joint.db);
  for (const std::uint64_t key : std::exchange(joint.given_back, {})) unlock_range(f, lock_position + key, 1);
  if (!std::exchange(joint.promised, false)) return;
  {
    // Only those of a change that was undone are still promised.
    lock_scope hold(locks.guard);
    for (held_lock& h : locks)
      if (h.db == joint.db && !h.taken_over && !keep_promise(f, lock_position + h.key))
        h.lost = h.doubtful = true;
  }
  end_promises(f);
}

// The thread that has it. Set and ended under the guard, together with the range: else it could outlast the
// handle on which the range was taken.
static std::atomic<std::uint32_t> changer[database_slots];
static std::uint32_t slept_before[database_slots];  // slept_ms, when it was taken

static outcome try_change_key(int db) {
  lock_scope hold(locks.guard);
  const outcome got = take_range(db, range_of(change_key), 0);
  if (got != outcome::taken) return got;
  changer[db].store(thread_id(), std::memory_order_relaxed);
  slept_before[db] = slept_ms();
  return got;
}

static outcome take_change_key(int db, int ms) {
  outcome got = try_change_key(db);
  for (const std::uint32_t since = ms ? clock_ms() : 0; ms && got == outcome::held_elsewhere;) {
    const int left = ms - static_cast<int>(clock_ms() - since);
    if (left <= 0 || !wait_for_range(file_of(db), lock_position + change_key, 1, left)) break;
    got = try_change_key(db);
  }
  return got;
}

bool lock_for_change(int db) {
  if (is_covered(db)) return true;
  const auto take = [&](int ms) { return take_after_breaks(db, [&] { return take_change_key(db, ms); }); };
  outcome got = take(200);
  if (got == outcome::held_elsewhere) {  // somebody has locked the whole database, or stands still
    lock_wait wait(db, change_key, true);
    while ((got = take(wait.pause())) == outcome::held_elsewhere)
      if (!wait.go_on()) return false;
  }
  return got == outcome::taken;
}

bool try_lock_for_change(int db, int ms) {
  return is_covered(db) || take_change_key(db, ms) == outcome::taken;
}

bool holds_lock_for_change(int db) {
  return is_covered(db) || (changer[db] == thread_id() && !(is_far(db) && has_slept_since(slept_before[db])));
}

void unlock_after_change(int db) {
  lock_scope hold(locks.guard);
  if (changer[db] != thread_id()) return;
  changer[db].store(0, std::memory_order_relaxed);
  unlock_range(file_of(db), lock_position + change_key, 1);
}

bool wait_for_settling(int db) {
  lock_wait wait(db, settling_key, true);
  while (!wait_for_range(file_of(db), lock_position + settling_key, 1, wait.pause()))
    if (!wait.go_on()) return false;
  return true;
}

void forget_locks(int db) {
  lock_scope hold(locks.guard);
  for (int n = locks.used; n--;)
    if (locks.held[n].db == db) locks.held[n] = locks.held[--locks.used];
  std::erase_if(locks.ended, [&](auto& e) { return e.first == db; });
  changer[db] = 0;
  whole[db].owner = nullptr;
  whole[db].ranges.clear();
}

bool move_locks(int db, disk_file fresh) {
  lock_scope hold(locks.guard);
  ++reopenings[db];
  changer[db] = 0;
  disk_close(std::exchange(global.slots[db].file, fresh));
  bool all = true;
  for (byte_range r : whole[db].ranges) all &= try_lock_range(fresh, r.at, r.length);
  std::map<std::uint64_t, outcome> got{{whole_database, outcome::taken}};  // tasks may share a key
  for (held_lock& h : locks) {
    if (h.db != db || h.taken_over) continue;
    if (!got.contains(h.key)) got[h.key] = take_range(db, range_of(h.key), 0);
    h.doubtful = true;
    h.lost = got[h.key] == outcome::held_elsewhere && is_record_key(h.key);
    all &= h.lost || got[h.key] == outcome::taken;
  }
  return all;
}
