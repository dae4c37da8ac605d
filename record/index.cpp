// Searching an index, and elements put into it one by one.
#include "databases.h"
#include "trace_frame.h"

// 0 stays 0 where there is no handle either: that is how callers ask a library that isn't open.
static int database_of(int db, const mem_block* index) {
  if (!is_valid(index)) return db;
  return index_of(index).flags & index_flag::temporary ? temporary_slot : database_number(db);
}

namespace {
struct found_element {
  bool found = false, exact = false;
  std::uint8_t bytes[most_key_bytes + 8];

  void take(const index_data& index, const tree_path& path, const std::uint8_t* key) {
    found = path.element;
    if (!found) return;
    exact = !index.order.compare(path.element, key);
    std::memcpy(bytes, path.element, index.key_length + 8);
  }
};
}

static void note_exact(bool exact) {
  std::uint64_t& status = get_global_record()->lookup_status();
  status = exact ? status | lookup_bit::exact_hit : status & ~lookup_bit::exact_hit;
}

static mlDMA search(int db, const mem_block* handle, std::uint8_t* key, bool only_exact) {
  db = database_of(db, handle);
  note_exact(false);
  if (!db || !usable(db, handle)) return 0;
  const index_data& index = index_of(handle);
  const auto hit = peek(db, [&](view& v) {
    found_element f;
    f.take(index, find_place(v, handle, key), key);
    return f;
  });
  if (hit.exact) note_exact(true);
  if (only_exact && !hit.exact) return 0;
  const int size = index.key_length + 8;
  if (!hit.found) {
    std::memset(key, 0, size);
    return 0;
  }
  std::memcpy(key, hit.bytes, size);
  return address_in(index, key);
}

mlDMA ixbest(int db, index_handle index, key_ref key) {
  trace_scope trace(29);
  PWS* const task = own_trace.task;
  if (task && (task->has(flag::first_element) || task->has(flag::last_element)) && is_valid(index)) {
    const bool first = task->take(flag::first_element);
    task->lower(flag::last_element);
    note_exact(false);
    std::memset(key.bytes, 0, index_of(index).key_length + 8);
    return ixstep(db, index, key, first ? 1 : -1);
  }
  return search(db, index, key.bytes, false);
}

mlDMA ixexac(int db, index_handle index, key_ref key) {
  trace_scope trace(15);
  return search(db, index, key.bytes, true);
}

mlDMA ixstep(int db, index_handle handle, key_ref from, int direction) {
  trace_scope trace(16);
  std::uint8_t* const key = from.bytes;
  db = database_of(db, handle);
  if (!db || !usable(db, handle)) return 0;
  const index_data& index = index_of(handle);
  const int size = index.key_length + 8;
  const bool from_end = std::all_of(key, key + size, [](std::uint8_t byte) { return !byte; });
  const auto hit = peek(db, [&](view& v) {
    tree_path path;
    if (from_end) {
      path = direction < 0 ? last_place(v, handle) : first_place(v, handle);
    } else {
      path = find_place(v, handle, key);
      const bool here = path.element && !compare_elements(index, path.element, key);
      if (direction < 0 || (direction > 0 && here)) step_place(v, handle, path, direction < 0 ? -1 : 1);
    }
    found_element f;
    f.take(index, path, key);
    return f;
  });
  if (!hit.found) {
    std::memset(key + index.key_length, 0, 8);
    return 0;
  }
  std::memcpy(key, hit.bytes, size);
  return address_in(index, key);
}

bool ixela(int db, index_handle index, const std::uint8_t* element) {
  trace_scope trace(19);
  db = database_of(db, index);
  return usable(db, index) && change(db, [&](view& v) { return insert_element(v, index, element); });
}

bool ixeld(int db, index_handle index, const std::uint8_t* element, int table, int number) {
  trace_scope trace(21);
  db = database_of(db, index);
  if (!usable(db, index)) return false;
  removal done = removal::failed;
  const bool written = change(db, [&](view& v) {
    found_element same;  // without an address it is the first of this key
    if (!address_in(index_of(index), element))
      same.take(index_of(index), find_place(v, index, element), element);
    done = remove_element(v, index, same.exact ? same.bytes : element);
    return done == removal::done;
  });
  if (done == removal::not_there) report_missing_key(index, element, table, number);
  return written;
}

bool putkey(int db, int mode, const std::uint8_t* element, index_handle index) {
  trace_scope trace(20);
  db = database_of(db, index);
  return usable(db, index) && change(db, [&](view& v) {
           found_element old;
           if (mode != key_inserted) old.take(index_of(index), find_place(v, index, element), element);
           if (mode != key_inserted && !old.found) old.take(index_of(index), last_place(v, index), element);
           return (!old.found || remove_element(v, index, old.bytes) == removal::done) &&
                  insert_element(v, index, element);
         });
}

// The whole index, for a task that wants it to itself: the byte at the complement of its root's position.
bool ixlok(int db, index_handle index) {
  trace_scope trace(463);
  db = database_of(db, index);
  if (!usable(db, index)) return false;
  index_data& of = index_of(index);
  if (!LockWait(get_hdl_number(db), of.root, 1)) return false;
  of.flags |= index_flag::locked;
  return true;
}

bool ixunlok(int db, index_handle index) {
  trace_scope trace(464);
  db = database_of(db, index);
  if (!usable(db, index)) return false;
  index_data& of = index_of(index);
  of.flags &= ~index_flag::locked;
  return UnlockWait(get_hdl_number(db), of.root, 1);
}

int index_sig(index_handle index) {
  trace_scope trace(461);
  return is_valid(index) ? index_of(index).significant : 0;
}

int is_subnum(index_handle index) {
  if (!is_valid(index)) return 0;
  int at = 0;
  for (const index_segment& s : index_of(index).segments) {
    if (!s.length) break;
    if ((s.type & segment_type::kind) == segment_type::sub_number) return at;
    at += key_bytes(s);
  }
  return 0;
}

int index_sub(index_handle index, const std::uint8_t* key) {
  trace_scope trace(460);
  const int at = is_subnum(index);
  std::uint16_t line = 0;
  if (at) std::memcpy(&line, key + at, sizeof line);
  return line;
}
