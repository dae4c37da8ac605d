// A small company for tests and benchmarks: its data dictionary, and tables with indexes.
#pragma once
#include "global_record.h"
#include "keytrees/keytrees.h"
#include "record/record.h"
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

inline int make_company(const char* path) {
  disk_remove(path);
  const int db = make_database(path) ? kelopen(path) : 0;
  if (!db) return 0;
  for (int n : {1, 2}) rcdmp(ixbuild(db, 1, nullptr, n, "DD"));
  keldad(db);
  return db;
}
