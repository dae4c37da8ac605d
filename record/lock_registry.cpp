// The lock registry of a database tells everybody who holds its locks: one-of-a-kind record 1, field 1 with
// the holder's name and as its value the key, field 2 with the minute of the last refresh.
//
// Most locks are gone after milliseconds. Only those that are held for seconds are entered, by a thread that
// sleeps as long as there is nothing to enter.
#include <ctime>
#include <map>

#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "databases.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "platform/process_end.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

namespace {
constexpr int registry = 1, names = 1, stamps = 2;
constexpr std::uint32_t held_long = 4000, refresh_after = 20 * 60'000;
constexpr int minutes_kept = 60;

global_record& global = *get_global_record();
std::atomic<std::uint32_t> something_new{0};

const char* own_name() { return *global.user_name ? global.user_name : nobody_known; }

int minute_now() {
  const std::time_t now = std::time(nullptr);
  std::tm t;
  gmtime_r(&now, &t);
  return t.tm_min + 60 * t.tm_hour + 1440 * (t.tm_yday + 1) + 525600 * (t.tm_year + 1900);
}

struct held_by_us {
  std::uint64_t key;
  bool held;  // false: no longer
};

void remove(record_buffer* r, int n) {
  occ_delete(r, names, n);
  occ_delete_value(r, names, n);
  occ_delete(r, stamps, n);
}

// Its station has ended without taking it back. The clocks of two stations may be days apart: so age alone
// tells nothing.
bool is_left_behind(int db, const record_buffer* r, int n) {
  const std::int64_t age = minute_now() - text_to_int64(occ_text(r, stamps, n));
  return std::abs(age) > minutes_kept && !TestLock(db, occ_value(r, names, n), 0, nullptr, 0, nullptr);
}

bool enter_in_registry(int db, const std::vector<held_by_us>& news) {
  if (TestLock(db, single_record_key(registry), 1, nullptr, 0, nullptr)) return false;
  record_buffer* r = rconel(db, registry);
  for (int n = r ? occ_count_values(r, names) : 0; n; --n) {
    const std::uint64_t key = occ_value(r, names, n);
    const bool own = std::any_of(news.begin(), news.end(), [&](auto& l) { return l.key == key; }) &&
                     one_item(r, names, n) == own_name();
    if (own || is_left_behind(db, r, n)) remove(r, n);
  }
  for (const held_by_us& l : news) {
    if (!r || !l.held) continue;
    occ_insert(r, names, 1, own_name());
    occ_insert_value(r, names, 1, l.key);
    occ_insert(r, stamps, 1, std::to_string(minute_now()).c_str());
  }
  const bool written = r && rcwrtd(db, r);
  rcdunlok(db, single_record_key(registry));
  return written;
}

// False: another station is writing it just now, or holds the books. Nobody waits for that, neither who
// begins to edit nor who ends the program.
bool write_registry(int db, const std::vector<held_by_us>& news) {
  constexpr int moment = 20;
  if (!holds_lock_for_change(db) &&
      !wait_for_range(global.slots[db].file, lock_position + change_key, 1, moment))
    return false;
  can_be_later = true;
  const bool written = enter_in_registry(db, news);
  can_be_later = false;
  return written;
}

// False when nothing is held any more that will have to be refreshed.
bool refresh_registries() {
  std::map<int, std::vector<held_by_us>> news;
  bool some_registered = false;
  {
    lock_scope hold(locks.guard);
    const std::uint32_t now = clock_ms();
    for (const held_lock& h : locks) {
      if (h.db >= temporary_slot || h.key == whole_database || h.key == single_record_key(registry)) continue;
      some_registered |= h.registered;
      if (h.taken_over || (h.registered && now - h.registered_at < refresh_after)) continue;
      if (now - h.taken_at < held_long)
        something_new = 1;
      else
        news[h.db].push_back({h.key, true});
    }
    for (auto [db, key] : locks.ended) news[db].push_back({key, false});
    locks.ended.clear();
  }
  for (auto& [db, list] : news) {
    const lock_scope stays_open(registry_guard(db));
    if (global.slots[db].file == no_file || is_read_only(db) || !global.slots[db].writable) continue;
    select_database(db);
    const bool written = write_registry(db, list);
    lock_scope hold(locks.guard);
    for (const held_by_us& l : list) {
      held_lock* h = std::find_if(locks.begin(), locks.end(),
                                  [&](auto& e) { return e.db == db && e.key == l.key && !e.taken_over; });
      if (written && l.held && h != locks.end()) {
        h->registered = some_registered = true;
        h->registered_at = clock_ms();
      } else if (written == l.held) {  // released meanwhile, or its end isn't written yet
        locks.ended.emplace_back(db, l.key);
        something_new = 1;
      }
    }
    if (!written) something_new = 1;
  }
  return some_registered;
}

void keep_registries(void*) {
  stay_to_the_end();
  run_guarded([] {
    trace_scope trace(669);
    flag_scope quiet(current_pws(), flag::quiet);
    for (bool some_registered = false;;) {
      wait_until(
          &something_new, [] { return something_new != 0; }, some_registered ? int{refresh_after} : forever);
      thread_sleep(held_long);
      something_new = 0;
      some_registered = refresh_registries();
    }
  });
}
}

std::string one_item(const record_buffer* r, int field, int n) {
  char text[200];
  return text_copy_max(text, occ_text(r, field, n), sizeof text - 1);
}

owner_lock& registry_guard(int db) {
  static constinit owner_lock guards[database_slots];
  return guards[db];
}

void note_lock_change() {
  static const bool started = start_thread("locks", keep_registries, nullptr);
  if (something_new.load(std::memory_order_relaxed) || !started) return;
  something_new = 1;
  wake(&something_new);
}

void register_at_once(int db, std::uint64_t key) {
  if (db >= temporary_slot || is_read_only(db) || !global.slots[db].writable) return;
  const flag_scope quiet(current_pws(), flag::quiet);
  // Others may begin to edit at the same moment.
  constexpr int moment = 100, most_tries = 5;
  for (int tries = 1; !write_registry(db, {{key, true}}); ++tries)
    if (tries == most_tries ||
        !wait_for_range(global.slots[db].file, lock_position + single_record_key(registry), 1, moment))
      return;
  lock_scope hold(locks.guard);
  std::erase(locks.ended, std::pair{db, key});
  for (held_lock& h : locks) {
    if (h.db != db || h.key != key || h.taken_over) continue;
    h.registered = true;
    h.registered_at = clock_ms();
  }
}

std::string lock_holder(int db, std::uint64_t key) {
  {
    lock_scope hold(locks.guard);
    for (const held_lock& h : locks)
      if (h.db == db && h.key == key && !h.taken_over) return own_name();
  }
  // Asking for a registry that isn't there would make one.
  const bool there = peek(db, [](view& v) { return v.header() && v.header()->single_record[registry]; });
  record_ptr r(there ? rcone(db, registry) : nullptr);
  const int n = r ? occ_locate_value(r.get(), names, key) : 0;
  return n ? one_item(r.get(), names, n) : nobody_known;
}
