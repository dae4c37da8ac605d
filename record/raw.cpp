// Bytes of a database by position, for whoever knows what lies there.
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "databases.h"
#include "store.h"

// Moves plain bytes between a caller's memory and a position in a database, knowing nothing of
// records. kelin and kelout hand over to a worker that checks database number and position before
// it enters peek or change. DMA is unsigned, so a negative position shows by its top bit; that
// test comes before the upper limit, which would catch it too, but with the wrong message.
static bool is_negative(DMA at) { return at >> 63; }

static bool read_bytes(int db, DMA at, int count, void* out) {
  if (db < 1 || db >= database_slots) {
    report(alert::failure, "Database number (handle) is invalid");
    return false;
  }
  if (is_negative(at)) {
    report(alert::failure, "Attempt to read from negative file position, file=%d", db);
    return false;
  }
  if (at > last_position) {
    report(alert::failure, "Attempt to read from position greater than 16 GBytes, file=%d", db);
    return false;
  }
  const global_record& global = *get_global_record();
  // An empty slot is read as the default database, if there is one. write_bytes doesn't switch: it
  // reports that the database isn't open.
  if (!global.slots[db].number && global.default_database) db = global.default_database;
  // Position 1 stands for the start of the file: kelin(db, 1, 4, out) gets bytes 0 to 3.
  return peek(db, [&](view& v) { return v.read(at == 1 ? 0 : at, count, out); });
}

void* kelin(int db, std::uint64_t at, int count, void* out) {
  trace_scope trace(82);
  // As a size for memset a negative count would be huge; `out` stays untouched.
  if (count < 0) return nullptr;
  if (read_bytes(db, at, count, out)) return out;
  std::memset(out, ' ', count);
  return nullptr;
}

static bool write_bytes(PWS* task, int db, DMA at, int count, const void* in) {
  const bool library = task->has(flag::library_write) || task->has(flag::library_write_on);
  if (db < 1 || db >= database_slots || (db > temporary_slot && !library)) {
    report(alert::failure, "Database number (handle) is invalid");
    return false;
  }
  if (is_negative(at)) {
    report(alert::failure, "Attempt to write to negative file position");
    return false;
  }
  if (at > last_position) {
    report(alert::failure, "Attempt to write to position greater than 16 GBytes");
    return false;
  }
  if (at < first_position && !task->has(flag::header_write)) {
    report(alert::in_log | alert::in_passing, "Unauhorized attempt to write to database header");
    return false;
  }
  if (get_hdl_number(db) == no_file) {
    report(alert::failure, "Database is not open.\nFile=%d, %s", db, database_path(db));
    return false;
  }
  return change(db, [&](view& v) {
    if (v.write(at, count, in)) return true;
    report(alert::failure, "Wrote incorrect number of bytes\r%s\rFile=%d, File pointer=%llu Error=0",
           database_path(db), db, static_cast<unsigned long long>(at));
    return false;
  });
}

bool kelout(int db, std::uint64_t at, int count, const void* in) {
  trace_scope trace(81);
  PWS* task = current_pws();
  const bool written = write_bytes(task, db, at, count, in);
  // Both permissions end with this call, even when it was refused. library_write_on isn't lowered
  // here.
  task->lower(flag::header_write);
  task->lower(flag::library_write);
  return written;
}
