// The single steps of a write, each as a change of its own.
#include "upkeep.h"

#include <cerrno>

#include "databases.h"

// Space ----------------------------------------------------------------------------------------------------

template <class F>
static DMA made_by(int db, F make) {
  // change() only tells success, so the address leaves the closure through `at`. An address of 0
  // makes the closure report failure, and if the change itself fails, the address in `at` is
  // dropped for 0.
  DMA at = 0;
  return change(db, [&](view& v) { return (at = make(v)) != 0; }) ? at : 0;
}

DMA dbalc(int db, bool fresh, int size) {
  if (db < 1) {
    report(alert::failure, "Database number (dbcur) is invalid");
    return 0;
  }
  return made_by(db, [&](view& v) { return allocate(v, size, fresh); });
}

DMA bktalc(int db) {
  if (db < 1 || get_hdl_number(db) == no_file) {
    report(alert::failure, "Database (dbcur) not set");
    return 0;
  }
  return made_by(db, [](view& v) { return allocate_block(v); });
}

void rcfre(int db, DMA data) {
  change(database_number(db), [&](view& v) {
    std::int32_t length = 0;
    v.read(data, sizeof length, &length);
    release(v, data, length);
    return true;
  });
}

// Whether the file is as long as its header says, measured by its name: as any other station sees it.
bool same_size(int db) {
  db = database_number(db);
  // Header and file length are read one after the other, so a station that grows the file in
  // between makes them differ for a moment. Only 101 mismatches, with a sleep before each but the
  // first, give false.
  for (int tries = 0; tries <= 100; ++tries) {
    if (tries) thread_sleep(1);
    const std::uint64_t said = peek(db, [](view& v) { return v.header() ? v.header()->allocated : 0; });
    const char* path = database_path(db);
    disk_file f = disk_open(path, 0);
    if (f == no_file) f = disk_open(path, file_mode::read_only);
    if (f == no_file) {
      report(alert::error,
             "PathnamesMMD: %s\rClient_ID: %u\rDatabase No.: %d\rFile Name: %s\rCreateFile() failed for "
             "%s\rwith error %d",
             path, get_global_record()->client_number, db, path, path, errno);
      return false;
    }
    const std::int64_t size = disk_size(f);
    disk_close(f);
    if (size >= 0 && static_cast<std::uint64_t>(size) == said) return true;
  }
  return false;
}

// The master list ------------------------------------------------------------------------------------------

// False: nothing of the kind stands there. Else `table` is the one in whose chain it hangs.
static bool find_element(view& v, mlDMA address, master_element& e, int& table) {
  // Bad addresses are refused before anything is read. `table` is set from the tag even when that
  // is out of range, so callers use it only after true.
  if (address < first_position || address & 1 || !v.read(address, sizeof e, &e)) return false;
  table = e.tag - table_tag;
  return table >= 1 && table <= most_tables;
}

mlDMA mlalc(int db, const record_buffer* r) {
  db = database_number(db);
  const record_head& head = *head_of(r);
  const mlDMA address = made_by(db, [&](view& v) -> mlDMA {
    // The element is linked with data 0 and the length from the head of r; mlput can enter the
    // position of the data later. It is counted once it hangs in its chain.
    const mlDMA at = allocate(v, sizeof(master_element));
    if (!at || !link_element(v, at, head.file, 0, head.length)) return 0;
    count_records(v, head.file, 1);
    return at;
  });
  if (address && current_pws()->has(flag::keep_locked)) rcdlok(db, address);
  return address;
}

DMA mlput(int db, DMA data, mlDMA address, int size) {
  if (address & 1) {
    report(alert::in_log, "mlDMA odd");
    return 0;
  }
  if (size == -1) report(alert::error, "ML_rcdsiz is -1 in mlput()");
  const bool written = change(database_number(db), [&](view& v) {
    master_element e;
    int table;
    if (!find_element(v, address, e, table)) {
      report(alert::in_log, "Can't read MLE");
      return false;
    }
    // The whole element was read, so writing it back changes these two fields and leaves its tag,
    // and with it the table, as it was.
    e.data = data;
    e.size = size;
    return v.put(address, e);
  });
  return written ? data : 0;
}

bool mlfre(int db, mlDMA address) {
  return change(database_number(db), [&](view& v) {
    master_element e;
    int table;
    if (!find_element(v, address, e, table)) {
      report(alert::in_log, "Can't free MLE");
      return false;
    }
    count_records(v, table, -1);
    // unlink_element gets just the address, so the element must still stand there whole; only then
    // is it overwritten. The space of its data isn't released here: that takes rcfre.
    return unlink_element(v, address) && v.put(address, released_element);
  });
}

bool mlChangeFile(int db, mlDMA address, int to_table) {
  return change(database_number(db), [&](view& v) {
    master_element e;
    int table;
    if (!find_element(v, address, e, table)) {
      report(alert::in_log, "Can't read MLE");
      return false;
    }
    // The element keeps its address, so references to it stay good. Data and size come from the
    // copy that was read before the unlinking.
    if (!unlink_element(v, address) || !link_element(v, address, to_table, e.data, e.size)) return false;
    count_records(v, table, -1);
    count_records(v, to_table, 1);
    return true;
  });
}

DMA mlpdma(int db, mlDMA address) {
  db = database_number(db);
  const char* fault = address == 0               ? "mlDMA is zero"
                      : address < first_position ? "mlDMA too low"
                      : address & 1              ? "mlDMA odd"
                                                 : nullptr;
  if (fault) {
    report(alert::in_log, "%s file=%d", fault, db);
    return 0;
  }
  return peek(db, [&](view& v) -> DMA {
    const auto* e = v.at<master_element>(address);
    // Having no data is an ordinary answer and gives 0 without a message; an odd position is
    // logged.
    if (!e || e->size == -1 || is_released(*e)) return 0;
    if (e->data & 1) {
      report(alert::in_log, "rcdDMA odd file=%d", db);
      return 0;
    }
    return e->data;
  });
}

mlDMA dmamlp(int db, DMA data) {
  if (data < first_position || data & 1) {
    report(alert::in_log, data & 1 ? "rcdDMA odd" : "DMA too low");
    return 0;
  }
  return peek(database_number(db), [&](view& v) -> mlDMA {
    record_head head;
    if (!v.read(data, sizeof head, &head)) return 0;
    mlDMA address = head.address;
    // A length of -1 marks free space: a free_area lies there, and its `former` names the master
    // element whose data was there last.
    if (head.length == -1) {
      const auto* area = v.at<free_area>(data);
      address = area ? area->former : 0;
    }
    if (address & 1) {
      report(alert::in_log, "mlDMA odd, rcdDMA=%llu", static_cast<unsigned long long>(data));
      return 0;
    }
    return address;
  });
}

// Byte ranges ----------------------------------------------------------------------------------------------

bool lock(disk_file f, std::uint64_t at, std::uint64_t length) { return try_lock_range(f, at, length); }
bool unlock(disk_file f, std::uint64_t at, std::uint64_t length) { return unlock_range(f, at, length); }
bool LockWait(disk_file f, std::uint64_t key, std::uint64_t length) {
  // Complements go down as keys go up, so a longer range reaches lower keys: key 5 with length 2
  // covers ~5 and ~4. UnlockWait needs the same key and length.
  return lock_range(f, ~key, length, forever);
}
bool UnlockWait(disk_file f, std::uint64_t key, std::uint64_t length) {
  return unlock_range(f, ~key, length);
}
