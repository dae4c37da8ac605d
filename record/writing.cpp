// Writing and deleting records. The record, its place in the master list and its keys in every index of the
// table change together or not at all.
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "databases.h"
#include "slotio/filling.h"
#include "slotio/slotio.h"
#include "stored_record.h"

bool stored_record::read(view& v, DMA data, int size) {
  if (size < least_record || size > most_record) return false;
  bytes.resize((size + 7) / 8);
  if (!v.read(data, size, bytes.data())) return false;
  header = {&block, size, data};
  block.header = &header;
  block.data = block.record = reinterpret_cast<std::uint8_t*>(bytes.data());
  block.database = static_cast<std::int16_t>(v.db);
  return head().length == size && head().texts >= static_cast<int>(sizeof(record_head)) &&
         head().texts <= size && head().values >= 0 && head().values <= size && !block.record[size - 1];
}

namespace {
constexpr int dictionary = 1, system_defaults = 10, least_system_defaults = 124;

// An index that is damaged keeps nobody from filing: the message has named it, and it can be built anew.
// False only when there is no room for a key.
bool update_indexes(view& v, int table, const record_buffer* old, const record_buffer* now) {
  mem_block* const* indexes = table_indexes(v, table);
  for (int n = 1; n <= most_indexes; ++n)
    if (indexes[n] && !change(v.db, [&](view& inner) { return update_index(inner, indexes[n], old, now); }) &&
        is_out_of_room())
      return false;
  return true;
}

// Whoever keeps index handles open learns from the header that a definition has changed.
void note_definition(view& v, const record_buffer* r) {
  constexpr int type_field = -2, table_definition = 2;
  if (head_of(r)->file == dictionary && fixed_int(r, type_field, 2) == table_definition)
    v.put(offsetof(file_header, definitions), v.header()->definitions + 1);
}

// A record is as long in the file as in memory, and that is an even number. The zero that has made it even
// before goes first, or each change of a text could add one.
bool make_even(record_buffer* r) {
  if (head_of(r)->length & 1) drop_empty_end(r, 1);
  record_head* head = head_of(r);
  if (head->length & 1) {
    const auto used = static_cast<std::int32_t>(r->record - r->data) + head->length;
    if (r->header->capacity <= used && !mem_grow(r, 256)) return false;
    head = head_of(r);
    r->record[head->length++] = 0;
  }
  if (r->record[head->length - 1]) {
    show_alert(alert::in_log, "Record terminator not null[1]");
    r->record[head->length - 1] = 0;
  }
  return true;
}

// A variety lists its open orders and grows with each. If such a record moved every time, the places that it
// leaves would soon take more than all others do. So a long one has filling, and keeps its length in the file
// while it can. The zero that makes that even belongs there, too: at the end each would stay, and move all
// that stands before it.
void keep_length(record_buffer* r, int stored) {
  constexpr int least_filled = 2048;
  const int length = head_of(r)->length;
  if (length == stored || std::max(length, stored) < least_filled) return;
  drop_empty_end(r);
  const int used = head_of(r)->length - count_filling(r), most = used + used / 4;
  int wanted = used + used / 8;
  if (used < least_filled || wanted > most_allocated) wanted = used;
  if (used <= stored && stored <= most) wanted = stored;
  put_filling(r, wanted + (wanted & 1) - used);
}

// Space for data that has changed its length; what lay there before is free.
DMA place(view& v, DMA old, int old_size, int size) {
  if (old && old_size == size) return old;
  const DMA data = allocate(v, size);
  if (data && old) release(v, old, old_size);
  return data;
}

bool write_new(view& v, record_buffer* r) {
  record_head* head = head_of(r);
  // The master element and the first data lie side by side: one page to read.
  const mlDMA address = allocate(v, static_cast<int>(sizeof(master_element)) + head->length);
  if (!address) return false;
  const DMA data = address + sizeof(master_element);
  head->address = address;
  if (!link_element(v, address, head->file, data, head->length) || !v.write(data, head->length, r->record))
    return false;
  count_records(v, head->file, 1);
  if (!update_indexes(v, head->file, nullptr, r)) return false;
  r->header->stored_position = data;
  return true;
}

bool write_existing(view& v, record_buffer* r, bool rebuild) {
  const auto* found = v.at<master_element>(head_of(r)->address);
  if (!found || is_released(*found) || !found->data || found->data & 1 || found->size == -1) return false;
  const master_element element = *found;
  keep_length(r, element.size);
  const record_head& head = *head_of(r);
  stored_record old;
  if (!rebuild && (!old.read(v, element.data, element.size) || head_of(old.get())->address != head.address)) {
    report(alert::in_log, "Can't read original record");
    rebuild = true;  // what lies there isn't this record: it stays, and nobody's keys are deleted
  }
  const DMA data = place(v, rebuild ? 0 : element.data, element.size, head.length);
  if (!data || !v.write(data, head.length, r->record)) return false;
  if (data != element.data || head.length != element.size) {
    v.put(head.address + offsetof(master_element, data), data);
    v.put(head.address + offsetof(master_element, size), head.length);
  }
  const int table = element.tag - table_tag;
  if (table != head.file && table >= 1 && table <= most_tables) {
    if (!unlink_element(v, head.address) || !link_element(v, head.address, head.file, data, head.length))
      return false;
    count_records(v, table, -1);
    count_records(v, head.file, 1);
    if (!rebuild) update_indexes(v, table, old.get(), nullptr);
    rebuild = true;
  }
  const bool changed =
      rebuild || element.size != head.length || std::memcmp(old.get()->record, r->record, head.length);
  if (changed && !update_indexes(v, head.file, rebuild ? nullptr : old.get(), r)) return false;
  r->header->stored_position = data | (r->header->stored_position & 1);
  return true;
}

// The settings of a company are never made, or nearly emptied, by a write.
bool would_harm_settings(int db, const record_head& head) {
  const auto missing = [](view& v) { return v.header() && !v.header()->single_record[system_defaults]; };
  return head.file == single_record_base + system_defaults &&
         (head.length < least_system_defaults || peek(db, missing));
}

bool write_single(view& v, record_buffer* r) {
  record_head& head = *head_of(r);
  const int n = head.file - single_record_base;
  if (n < 1 || n > most_single_records || !v.header()) return false;
  const DMA old = v.header()->single_record[n];
  record_head before{};
  if (old && !v.read(old, sizeof before, &before)) return false;
  head.address = n;
  const DMA data = place(v, old, before.length, head.length);
  if (!data || !v.write(data, head.length, r->record)) return false;
  if (data != old) v.put(single_record_slot(n), data);
  r->header->stored_position = data | (r->header->stored_position & 1);
  return true;
}

// The buffer's copy mirrors the file, so that a module can see what its user has changed since.
void renew_copy(PWS* task, record_buffer* r) {
  record_buffer* copy = r->stored_copy;
  const int size = head_of(r)->length;
  if (!is_valid(copy) || copy->header->capacity < size) {
    mem_free(copy);
    r->stored_copy = nullptr;
    if (task->has(flag::no_stored_copy) || !(copy = mem_alloc(size))) return;
    copy->record = copy->data;
    copy->flags = block_flag::stored_copy;
    copy->database = r->database;
    copy->stored_copy = r;
    r->stored_copy = copy;
  }
  std::memcpy(copy->record, r->record, size);
  copy->header->stored_position = r->header->stored_position & ~1ull;
}

template <class Result>
Result note_failure(Result written) {
  if (!written && running_change) running_change->failed = true;
  return written;
}

mlDMA write_record(int db, record_buffer* r, bool goes_on) {
  PWS* task = current_pws();
  if (!is_valid(r) || !r->record) {
    show_alert(alert::in_log, "Uninitialized MMD");
    return 0;
  }
  const bool keep_locked = task->take(flag::keep_locked);
  if (!head_of(r)->file) {
    show_alert(alert::in_log, "Record file number is null");
    return 0;
  }
  if (!make_even(r)) {
    show_alert(alert::failure, "Insufficient memory");
    return 0;
  }
  if (r->header->stored_position && !holds_lock(r)) show_alert(alert::in_log, "Record is not locked");
  if (holds_lock(r) && !may_write(r)) return 0;

  db = database_number(db);
  const record_head before = *head_of(r);
  if (would_harm_settings(db, before)) {
    show_alert(alert::in_log, "System Defaults record may be damaged");
    return 0;
  }
  const std::uint64_t position = r->header->stored_position;
  const bool single = before.file > single_record_base, fresh = !single && before.address < first_position;
  const bool lock = fresh && keep_locked && goes_on;
  bool locked = false, out_of_date = false;
  const auto write = [&] {
    take_out_of_room();
    const bool written = change(db, [&](view& v) {
      out_of_date = is_out_of_date(r);
      if (out_of_date) return false;
      if (single) return write_single(v, r);
      if (before.file > most_tables || !v.header()) return false;
      note_definition(v, r);
      if (!fresh) return write_existing(v, r, task->has(flag::rebuild));
      if (!write_new(v, r)) return false;
      locked = lock && lock_new_record(db, head_of(r)->address);
      return true;
    });
    if (written) return true;
    if (locked) rcdunlok(db, head_of(r)->address);
    locked = false;
    head_of(r)->address = before.address;
    r->header->stored_position = position;
    return false;
  };
  bool was_asked = false, told = false;
  const auto write_or_tell = [&] {
    held_alerts alerts;
    const bool written = write();
    told = !written && tells_of_room(alerts, was_asked);
    was_asked = told;
    return written;
  };
  // A full disk: the message asked to make room, and the user has answered it.
  if (!write_or_tell() && !(is_out_of_room() && write_or_tell())) {
    if (out_of_date && !may_write(r)) return 0;
    if (!told) show_alert(alert::in_log, "Can't write record");
    return 0;
  }
  r->database = static_cast<std::int16_t>(db);
  if (locked) hold_lock(r, true);
  if (joint_change* joint = change_of(db); joint && fresh && goes_on)
    joint->made.emplace_back(r, head_of(r)->address);
  return single ? r->header->stored_position & ~1ull : head_of(r)->address;
}
}

static mlDMA write(int db, record_buffer* r, bool goes_on) {
  if (!is_valid(r) || !r->record) return write_record(db, r, goes_on);
  const mlDMA before = head_of(r)->address;
  const std::uint64_t position = r->header->stored_position;
  mlDMA address = 0;
  const bool written = write_once(database_number(db), [&] {
    head_of(r)->address = before;
    r->header->stored_position = position;
    address = write_record(db, r, goes_on);
    return address != 0;
  });
  if (written && goes_on) renew_copy(current_pws(), r);
  return note_failure(written ? address : 0);
}

mlDMA rcwrt(int db, record_buffer* r) {
  trace_scope trace(49);
  constexpr bool goes_on = true;
  return write(db, r, goes_on);
}

mlDMA rcwrtd(int db, record_buffer* r) {
  trace_scope trace(72);
  constexpr bool goes_on = false;
  const mlDMA address = write(db, r, goes_on);
  mem_free(r);
  return address;
}

mlDMA rcwrt_fast(int db, record_buffer* r) {
  flag_scope fast(current_pws(), flag::fast_write);
  return rcwrt(db, r);
}

void rcwrtd_fast(int db, record_buffer* r) {
  flag_scope fast(current_pws(), flag::fast_write);
  rcwrtd(db, r);
}

static bool delete_record(int db, record_buffer* r) {
  if (!is_valid(r) || !r->record) {
    show_alert(alert::in_log, "Uninitialized MMD");
    return false;
  }
  const record_head head = *head_of(r);
  if (head.file > single_record_base) {
    show_alert(alert::in_log, "Can't delete one-of-a-kind records");
    return false;
  }
  if (!head.address) {
    show_alert(alert::in_log, "Record doesn't reference its MLE");
    return false;
  }
  if (!holds_lock(r)) show_alert(alert::in_log, "Record is not locked");
  if (holds_lock(r) && !may_write(r)) return false;
  bool out_of_date = false;
  const bool deleted = change(database_number(db), [&](view& v) {
    out_of_date = is_out_of_date(r);
    if (out_of_date) return false;
    const auto* found = v.at<master_element>(head.address);
    if (!found || is_released(*found)) {
      report(alert::in_log, "Can't free MLE");
      return false;
    }
    const master_element element = *found;
    const int table = element.tag - table_tag;
    if (table < 1 || table > most_tables) {
      report(alert::in_log, "Can't free MLE");
      return false;
    }
    stored_record old;
    if (old.read(v, element.data, element.size) && head_of(old.get())->address == head.address) {
      note_definition(v, old.get());
      update_indexes(v, table, old.get(), nullptr);
      release(v, element.data, element.size);
    }
    if (!unlink_element(v, head.address)) return false;
    count_records(v, table, -1);
    return v.put(head.address, released_element);
  });
  if (out_of_date) may_write(r);  // which tells it
  return deleted;
}

bool rcdel(int db, record_buffer* r) {
  trace_scope trace(56);
  const bool deleted = note_failure(write_once(database_number(db), [&] { return delete_record(db, r); }));
  if (deleted) mem_free(r);
  return deleted;
}

// The address goes to the next record that anybody makes, and a second write would replace that one. A buffer
// that was freed meanwhile is told by its descriptor, which stays.
void make_new_again(joint_change& joint) {
  for (const auto& [r, address] : joint.made) {
    if (r->owner != current_pws() || !is_valid(r) || !r->record || r->database != joint.db ||
        head_of(r)->address != address)
      continue;
    if (holds_lock(r)) release_record_lock.load()(r);
    hold_lock(r, false);
    head_of(r)->address = r->header->stored_position = 0;
  }
}
