/*
 * Looks up a record of the T_XREF table by an address and a kind, the two segments of its index 1.
 */
#include "dataset/dataset.h"
#include "global_record.h"
#include "linefiles/linefiles.h"
#include "record/record.h"

record_buffer* xref_find(int database, std::uint64_t address, const char* kind) {
  if (database == 0) database = current_database();
  if (database <= 0 || database >= database_slots) return nullptr;
  const table_entry& table = get_global_record()->tables[T_XREF][database];
  mem_block* by_address = table.index[1];
  if (!by_address) return nullptr;
  // Starts as zeros because each put writes its own segment only; the room is enough for the
  // longest key and the address behind it.
  char key[264] = {};
  put_key_number(key, by_address, 1, address);
  put_key_text(key, by_address, 2, kind);
  const mlDMA found = ixexac(database, by_address, key);
  return found ? rcredf(database, found, table.number) : nullptr;
}
