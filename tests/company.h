// A small company for tests and benchmarks: its data dictionary, and tables with indexes.
#pragma once
#include "global_record.h"
#include "keytrees/keytrees.h"
#include "record/record.h"
#include "record/store.h"
#include "slotio/slotio.h"

// Segments of each index as a table's definition holds them: "1:49160:20".
inline bool make_table(int db, int number, const char* name, const std::vector<const char*>& indexes) {
  record_buffer* definition = rcalc(db, 1);
  put_fixed_int(definition, -2, 2, 2);
  put_fixed_int(definition, -6, 2, number);
  occ_put_text(definition, 1, 1, name);
  for (std::size_t n = 0; n < indexes.size(); ++n) {
    occ_put_text(definition, 11, static_cast<int>(n) + 1, indexes[n]);
    mem_block* index = ixbuild(db, number, definition, static_cast<int>(n) + 1, name);
    if (!index) return false;
    rcdmp(index);
  }
  return rcwrtd(db, definition) != 0;
}

// A new database gets a journal with halves of this size, so that a test goes round it often.
inline bool make_small_journal(const char* path, std::uint32_t half) {
  const disk_file f = disk_open(path, 0);
  file_header h;
  bool done = disk_read(f, 0, &h, sizeof h) == sizeof h && !h.journal;
  h.journal = (h.high_water + page_size - 1) / page_size * page_size;
  h.journal_size = half;
  h.high_water = h.journal + 2 * DMA{half};
  h.allocated = h.high_water + page_size;
  h.sum = 0;
  const std::uint64_t first_entry = 1;
  done = done && disk_reserve(f, h.allocated) && disk_write(f, h.journal, &first_entry, 8) == 8 &&
         disk_write(f, 0, &h, sizeof h) == sizeof h;
  disk_close(f);
  return done;
}

inline int make_company(const char* path, std::uint32_t half_of_journal = 0) {
  disk_remove(path);
  const bool made = make_database(path) && (!half_of_journal || make_small_journal(path, half_of_journal));
  const int db = made ? kelopen(path) : 0;
  if (!db) return 0;
  for (int n : {1, 2}) rcdmp(ixbuild(db, 1, nullptr, n, "DD"));
  keldad(db);
  return db;
}
