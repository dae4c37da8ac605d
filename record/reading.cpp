// Record buffers, and reading records into them.
#include <utility>

#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "databases.h"
#include "slotio/slotio.h"
#include "store.h"
#include "task_blocks.h"

namespace {
// Makes record buffers and fills them from the file. The public readers pack their arguments into
// a request for read_record, which takes the lock if one is wanted, lets fetch find, copy and
// check the record within one peek, and then ties lock and comparison copy to the buffer. A
// missing one-of-a-kind record may be made in between, and the read tried once more. Flags of the
// task steer a read: want_cache and reuse_buffer are taken by the next one, and the task's block
// remembers the buffer that may be used again.
constexpr int cache_bytes = sizeof(field_place) * field_places, slack = 2048;
}

// The task's own blocks -------------------------------------------------------------------------------------

void ini_G_record() {
  PWS* task = current_pws();
  // A second call must not replace the block: it holds the pointer to the kept buffer.
  if (task->record_block) return;
  task->record_block = static_cast<record_block*>(heap_alloc(task->private_heap, sizeof(record_block)));
  register_version("14.3(B)", "RECORD");
}

// disown only blanks the copied block and frees nothing, so the buffer that `reused` points to
// stays with the block it was copied from.
static const bool entered = enter_task_block<&PWS::record_block>(
    task_block_order::record, ini_G_record,
    {.disown = [](void* copy) { *static_cast<record_block*>(copy) = {}; },
     .release = [](void*) { end_task_locks(); }});  // a kept buffer goes with the task's others

// Zero or less means the task's own database, and the station's default where the task has none.
int database_number(int db) {
  if (db > 0) return db;
  const int own = current_pws()->task_database;
  return own ? own : get_global_record()->default_database;
}

// Buffers ---------------------------------------------------------------------------------------------------

bool holds_lock(const record_buffer* r) {
  // The lock is noted twice, in the flags and in bit 0 of the stored position, and counts only
  // when both are set.
  return r->flags & block_flag::lock_held && r->header->stored_position & 1;
}

void hold_lock(record_buffer* r, bool held) {
  r->flags =
      static_cast<std::uint16_t>(held ? r->flags | block_flag::lock_held : r->flags & ~block_flag::lock_held);
  // Record data begins at even positions, which leaves bit 0 free: 8192 becomes 8193 while locked.
  // Clearing it first makes repeated calls harmless.
  r->header->stored_position = (r->header->stored_position & ~1ull) | held;
}

// `bytes` is the room for the record alone. A cache lies in front of it in the same block, so
// `record` begins cache_bytes further on and both are freed together.
static record_buffer* make_buffer(int db, int bytes, bool with_cache) {
  const int before = with_cache ? cache_bytes : 0;
  record_buffer* r = mem_alloc(before + bytes);
  if (!r) return nullptr;
  r->cache = with_cache ? r->data : nullptr;
  r->record = r->data + before;
  r->database = static_cast<std::int16_t>(db);
  return r;
}

record_buffer* rcalc(int db, int table) {
  trace_scope trace(36);
  PWS* task = current_pws();
  const bool with_cache = task->take(flag::want_cache);
  // The number is resolved now, so the buffer keeps its database even if the task's current one
  // changes later.
  record_buffer* r = make_buffer(database_number(db), with_cache ? 4096 : 200, with_cache);
  if (!r) {
    show_alert(alert::failure, "Insufficient memory");
    return nullptr;
  }
  *head_of(r) = {least_record, 0, 0, static_cast<std::uint16_t>(table), 0, sizeof(record_head)};
  task->raise(flag::keep_locked);
  return r;
}

record_buffer* rctmp() {
  trace_scope trace(32);
  return rcalc(0, 0);
}

void rcdmp(record_buffer* r) { mem_free(r); }

// Reading ---------------------------------------------------------------------------------------------------

namespace {
// For a one-of-a-kind record `key` is its small number, not the key of its lock, which read_record
// derives with single_record_key. `db` may be 0 until read_record resolves it.
struct request {
  int db;
  std::uint64_t key;  // address, or number of a one-of-a-kind record
  int table;          // 0: any
  bool single, locked;
};

void complain(const request& q, std::uint32_t flags, const char* what) {
  char table[100] = "";
  if (q.table && !q.single)
    std::snprintf(table, sizeof table, "file: %.60s, ", dadname(q.db, q.table, false));
  report(flags, "%s, %smldma: %llu db=%d", what, table, static_cast<unsigned long long>(q.key), q.db);
}

// Where the record's data lies, 0: there is no such record.
DMA find_data(view& v, const request& q, int& size) {
  if (!v.header()) return 0;
  if (q.single) {
    // The header lists these records by number; read_record has already checked the range of the
    // index. The size has to come from the record's own head, as no master element tells it.
    const DMA data = v.header()->single_record[q.key];
    record_head head;
    if (!data) return 0;
    if (!v.read(data, sizeof head, &head)) {
      complain(q, alert::failure, "Can't read record");
      return 0;
    }
    size = head.length;
    return size == -1 ? 0 : data;
  }
  if (q.key & 1) {
    report(alert::in_log, "mlDMA odd file=%d", q.db);
    return 0;
  }
  const auto* element = v.at<master_element>(q.key);
  if (!element) return 0;
  size = element->size;
  // A deleted record is no error here: the reader gets null without a message.
  if (is_released(*element) || size == -1 || !element->data) return 0;
  if (element->data & 1) {
    report(alert::in_log, "rcdDMA odd file=%d", q.db);
    return 0;
  }
  if (element->data < first_position) {
    complain(q, alert::in_log, "Record's DMA too low");
    return 0;
  }
  return element->data;
}

// The header and the last byte of what was read. False: it isn't the record that was asked for.
bool check_image(const request& q, record_buffer* r, int size) {
  record_head& head = *head_of(r);
  if (q.single) {
    // Address and table are set from the number, so the address test below can't fail for these
    // records.
    head.address = q.key;
    head.file = static_cast<std::uint16_t>(single_record_base + q.key);
  }
  if (head.length == -1) {
    complain(q, alert::in_log, "Attempt to access free record");
    return false;
  }
  if (head.length != size) {
    complain(q, alert::in_log, "Record size invalid");
    return false;
  }
  if (head.address != q.key) {
    complain(q, alert::failure, "Record header invalid");
    return false;
  }
  if (r->record[size - 1]) {
    complain(q, alert::in_log, "(S) Record terminator not NULL");
    // Mended in the buffer only; the file keeps its byte, and the record is still handed out.
    r->record[size - 1] = 0;
  }
  // Offsets that point outside the record are reported, then reset so that it shows no values, and
  // the read still succeeds. A bad `texts` moves to just behind the head.
  const bool texts = head.texts >= static_cast<int>(sizeof head) && head.texts <= size;
  if (!texts || head.values < 0 || head.values > size) {
    complain(q, alert::failure, "Record header invalid");
    if (!texts) head.texts = sizeof head;
    head.values = 0;
  }
  return true;
}

bool right_table(const request& q, const record_buffer* r) {
  const int table = head_of(r)->file;
  if (!q.table || table == q.table) return true;
  // A name from dadname is good only until the next look-up, so the first is copied before the
  // second is asked for.
  char was[80];
  std::snprintf(was, sizeof was, "%s", dadname(q.db, table, false));
  const char* should = dadname(q.db, q.table, false);
  if (*was && *should)
    report(alert::in_log, "File mismatch (was: %s, should be: %s)", was, should);
  else
    report(alert::in_log, "File number mismatch (was:%d, should be %d)", table, q.table);
  return false;
}

// Puts the record into `r`, which is made or made larger as needed. False: no such record, or a message told
// why.
bool fetch(const request& q, bool with_cache, record_buffer*& r) {
  return peek(q.db, [&](view& v) {
    int size = 0;
    const DMA data = find_data(v, q, size);
    if (!data) return false;
    // This must precede the allocation and check_image, which reads the byte at size - 1.
    if (size < least_record || size > most_record) {
      complain(q, alert::in_log, "Record size invalid");
      return false;
    }
    // Without a cache, a record of 1000 bytes needs 3048. A given buffer with less capacity, or
    // with a cache where none is wanted or the reverse, is replaced.
    const int room = size + slack + (with_cache ? cache_bytes : 0);
    if (is_valid(r) && (r->header->capacity < room || with_cache != (r->cache != nullptr))) {
      mem_free(r);
      r = nullptr;
    }
    if (!is_valid(r)) r = make_buffer(q.db, size + slack, with_cache);
    if (!r) {
      complain(q, alert::failure, "Insufficient memory");
      return false;
    }
    if (!v.read(data, size, r->record)) {
      complain(q, alert::failure, "Can't read record");
      return false;
    }
    // Bit 0 is clear here, so the buffer counts as unlocked until read_record calls hold_lock.
    r->header->stored_position = data;
    return check_image(q, r, size);
  });
}

// What a writer compares with later. Without it the record is read again.
void keep_copy(record_buffer* r) {
  const int size = head_of(r)->length;
  record_buffer* copy = make_buffer(r->database, size, false);
  if (!copy) return;
  std::memcpy(copy->record, r->record, size);
  copy->flags = block_flag::stored_copy;
  // Without the lock bit, holds_lock is false for the copy: the lock belongs to `r` alone.
  copy->header->stored_position = r->header->stored_position & ~1ull;
  copy->stored_copy = r;
  r->stored_copy = copy;
}

constexpr int system_defaults = 10, least_system_defaults = 124;

// A one-of-a-kind record without any texts. One that isn't there stays as it is.
bool make_empty(int db, int n, int length) {
  return change(db, [&](view& v) {
    // Looked up again within the change: a record that somebody has made since the failed read is
    // kept, and counts as success.
    if (!v.header() || v.header()->single_record[n]) return v.header() != nullptr;
    // `length` may not exceed this array. The zeros behind the head also give the closing zero
    // byte that check_image looks for.
    std::uint8_t empty[least_system_defaults] = {};
    const record_head head{length,
                           0,
                           static_cast<mlDMA>(n),
                           static_cast<std::uint16_t>(single_record_base + n),
                           0,
                           sizeof(record_head)};
    std::memcpy(empty, &head, sizeof head);
    const DMA data = allocate(v, length);
    // The slot in the header is filled last, and only when the record itself was written.
    return data && v.write(data, length, empty) && v.put(single_record_slot(n), data);
  });
}

// Made when it is first read, but for the settings of the company.
bool make_single(PWS* task, const request& q) {
  if (q.key == system_defaults || (task->task_database && task->task_database != q.db)) return false;
  return make_empty(q.db, static_cast<int>(q.key), least_record + 1);
}

// The buffer of the task's last read with flag::reuse_buffer, as if it were new. Its caller may have freed
// it, and the descriptor be another block's by now.
constexpr std::uint16_t kept_for_reads = 0x4000;
record_buffer* take_kept_buffer(PWS* task, int db) {
  // The pointer is taken out before any test, so a buffer is offered once at most; one that fails
  // the tests is left alone, not freed.
  record_buffer* r = task->record_block ? std::exchange(task->record_block->reused, nullptr) : nullptr;
  if (!is_valid(r) || r->owner != task || !(r->flags & kept_for_reads)) return nullptr;
  // This must come before the flags are cleared, since holds_lock reads them.
  if (holds_lock(r)) release_record_lock.load()(r);
  mem_free(r->stored_copy);
  r->flags = 0;
  r->header->stored_position = 0;
  r->database = static_cast<std::int16_t>(db);
  // The old field places belong to the record that was here before.
  if (r->cache) std::memset(r->cache, 0, cache_bytes);
  return r;
}

record_buffer* read_record(request q) {
  trace_scope trace(31);
  PWS* task = current_pws();
  // Also by a link that leads nowhere: else the next record would lie in the kept buffer, and be overwritten.
  const bool with_cache = task->take(flag::want_cache), reuse = task->take(flag::reuse_buffer);
  // A negative number given to rcone turns into a huge unsigned key and fails the upper limit.
  if (q.single ? q.key < 1 || q.key > most_single_records : q.key < first_position) {
    if (q.single || q.key)  // links that lead nowhere are read all the time
      show_alert(alert::error,
                 q.single ? "One-of-a-kind read DMA out of range." : "Record read DMA too low.");
    return nullptr;
  }
  q.db = database_number(q.db);
  const std::uint64_t key = q.single ? single_record_key(static_cast<int>(q.key)) : q.key;
  // Locked before reading, so that what is read can't be changed by others before the caller has
  // it.
  if (q.locked && !is_granted(rcdlok(q.db, key))) return nullptr;

  record_buffer* r = reuse ? take_kept_buffer(task, q.db) : nullptr;
  bool found = fetch(q, with_cache, r);
  if (!found && q.single && make_single(task, q)) found = fetch(q, with_cache, r);
  if (!found || !right_table(q, r)) {
    // The buffer doesn't hold the lock yet, so freeing it wouldn't end the lock; that is done by
    // key.
    if (q.locked) rcdunlok(q.db, key);
    mem_free(r);
    return nullptr;
  }
  if (reuse && task->record_block) {
    r->flags |= kept_for_reads;
    // The caller gets this same buffer: its contents last only until the task's next read with
    // reuse_buffer.
    task->record_block->reused = r;
  }
  if (q.locked) {
    hold_lock(r, true);
    if (!task->has(flag::no_stored_copy)) keep_copy(r);
  }
  return r;
}
}

// The only way to record 10, as make_single refuses it. True also when it was there already.
bool make_system_defaults(int db) {
  return make_empty(database_number(db), system_defaults, least_system_defaults);
}

record_buffer* rcone(int db, int n) {
  return read_record({db, static_cast<std::uint64_t>(n), 0, true, false});
}
record_buffer* rconel(int db, int n) {
  return read_record({db, static_cast<std::uint64_t>(n), 0, true, true});
}
record_buffer* rcred(int db, mlDMA address) { return read_record({db, address, 0, false, false}); }
record_buffer* rcredl(int db, mlDMA address) {
  trace_scope trace(45);
  return read_record({db, address, 0, false, true});
}
record_buffer* rcredf(int db, mlDMA address, int table) {
  trace_scope trace(85);
  return read_record({db, address, table, false, false});
}
// The table is checked only after locking and reading; on a mismatch the lock is given back and
// the result is null.
record_buffer* rcredlf(int db, mlDMA address, int table) {
  trace_scope trace(86);
  return read_record({db, address, table, false, true});
}
