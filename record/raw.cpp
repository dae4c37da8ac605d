// Bytes of a database by position, for whoever knows what lies there.
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "databases.h"
#include "store.h"

static constexpr std::uint32_t failure = 0x800004;

// False, after a message, for a place where no database has anything.
static bool is_place(DMA at, const char* doing, int db) {
  if (at <= last_position) return true;
  report(failure, "Attempt to %s %s, file=%d", doing,
         at >> 63 ? (*doing == 'r' ? "from negative file position" : "to negative file position")
                  : (*doing == 'r' ? "from position greater than 16 GBytes"
                                   : "to position greater than 16 GBytes"),
         db);
  return false;
}

void* kelin(int db, std::uint64_t at, int count, void* out) {
  trace_scope trace(82);
  if (db < 1 || db >= database_slots) {
    report(failure, "Database number (handle) is invalid");
    return nullptr;
  }
  const global_record& global = *get_global_record();
  if (!global.slots[db].number && global.default_database) db = global.default_database;
  if (at == 1) at = 0;
  if (count < 0) return nullptr;
  if (is_place(at, "read", db) && peek(db, [&](view& v) { return v.read(at, count, out); })) return out;
  std::memset(out, ' ', count);
  return nullptr;
}

bool kelout(int db, std::uint64_t at, int count, const void* in) {
  trace_scope trace(81);
  PWS* task = current_pws();
  const bool header = task->take(flag::header_write);
  const bool library = task->has(flag::library_write) || task->has(flag::library_write_on);
  const char* fault = nullptr;
  if (db < 1 || db >= database_slots || (db > temporary_slot && !library))
    fault = "Database number (handle) is invalid";
  else if (at < first_position && !header)
    fault = "Unauhorized attempt to write to database header";
  if (fault) report(at < first_position && db >= 1 ? 0xA00006 : failure, "%s", fault);
  const bool written =
      !fault && is_place(at, "write", db) && change(db, [&](view& v) { return v.write(at, count, in); });
  task->lower(flag::library_write);
  return written;
}

// A cache shared with other stations has no use beside the pages that each station keeps.
void setup_cache(int) { get_global_record()->block_cache = 0; }
void start_cache_batch() {}
void end_cache_batch() {}
