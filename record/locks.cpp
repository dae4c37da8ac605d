// Locks on records, tables and whole databases.
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "databases.h"
#include "global_record.h"

namespace {
constexpr std::uint64_t lock_position = 100'000'000'000'000, change_key = 4;

global_record& global = *get_global_record();
constinit owner_lock table_lock;
struct held {
  int db;
  std::uint64_t key;
  PWS* owner;
  int count;
};
std::vector<held> table;

held* find_lock(int db, std::uint64_t key, const PWS* owner) {
  for (held& h : table)
    if (h.db == db && h.key == key && (!owner || h.owner == owner)) return &h;
  return nullptr;
}

void release_buffer(record_buffer* r) { rcdunlok(r->database, lock_key(*head_of(r))); }
[[maybe_unused]] const bool entered = (release_record_lock = release_buffer, true);
}

int rcdlok(int db, std::uint64_t key) {
  PWS* task = current_pws();
  db = database_number(db);
  if (!key) return show_alert(0x800004, "DMA size is invalid"), 0;
  {
    lock_scope hold(table_lock);
    if (held* h = find_lock(db, key, task)) return ++h->count;
  }
  if (!lock_range(global.slots[db].file, lock_position + key, key == 2 ? lock_position : 1, forever))
    return 0;
  lock_scope hold(table_lock);
  table.push_back({db, key, task, 1});
  return 1;
}

bool lock_new_record(int db, mlDMA address) {
  if (!try_lock_range(global.slots[db].file, lock_position + address, 1)) return false;
  lock_scope hold(table_lock);
  table.push_back({db, address, current_pws(), 1});
  return true;
}

bool rcdunlok(int db, std::uint64_t key) {
  db = database_number(db);
  {
    lock_scope hold(table_lock);
    held* h = find_lock(db, key, current_pws());
    if (!h) h = find_lock(db, key, nullptr);
    if (!h) return false;
    if (--h->count) return true;
    *h = table.back();
    table.pop_back();
  }
  return unlock_range(global.slots[db].file, lock_position + key, key == 2 ? lock_position : 1);
}

bool lock_for_change(int db) {
  return lock_range(global.slots[db].file, lock_position + change_key, 1, forever);
}

void unlock_after_change(int db) { unlock_range(global.slots[db].file, lock_position + change_key, 1); }

bool retake_locks(int db) {
  lock_scope hold(table_lock);
  bool all = true;
  for (held& h : table)
    if (h.db == db) all &= try_lock_range(global.slots[db].file, lock_position + h.key, 1);
  return all;
}
