// Table definitions that a database takes over from the system library when it first needs them.
#include "dataset.h"
#include "global_record.h"
#include "pws.h"
#include "record/record.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

namespace {
constexpr int dictionary = 1, table_number = -6, name = 1, indexes = 11, most_tables = 128;

record_ptr find_in_libraries(const char* table, const char* library) {
  const global_record& global = *get_global_record();
  for (int n = 0; n < database_slots; ++n) {
    const int slot = (library_slot + n) % database_slots;  // the system's own first
    if (!slot || slot == temporary_slot) continue;
    if (!global.slots[slot].number) continue;
    const std::string file = std::string(database_name(slot)) + ".lib";
    if (*library ? text_compare_nocase(file.c_str(), library) != 0 : slot < library_slot) continue;
    if (record_ptr found{deffil(slot, table)}) return found;
  }
  return nullptr;
}

// The number that the table has everywhere, or a free one where a table of the user's own has taken it.
int free_number(int database, int usual) {
  if (!*dadname(database, static_cast<std::uint64_t>(usual), false)) return usual;
  for (int n = most_tables; n > dictionary; --n)
    if (!*dadname(database, static_cast<std::uint64_t>(n), false) && !mlfirst(database, n)) return n;
  return 0;
}
}

int import_table_definition(int database, const char* table, const char* library) {
  flag_scope quiet(current_pws(), flag::quiet);
  const record_ptr original = find_in_libraries(table, library);
  if (!original) return 0;
  // Another station may be doing the same.
  if (!rcdlok(database, chain_key(dictionary))) return 0;
  record_ptr definition(deffil(database, table));
  bool there = definition != nullptr;
  if (!there) {
    definition.reset(rcalc(database, dictionary));
    current_pws()->lower(flag::keep_locked);
    const int number =
        definition ? free_number(database, static_cast<int>(fixed_int(original.get(), table_number, 2))) : 0;
    if (number) {
      rccpy(original.get(), definition.get());
      put_fixed_int(definition.get(), table_number, 2, number);
      occ_put_value(definition.get(), indexes, 0, 0);
      const int count = occ_count(definition.get(), indexes);
      for (int n = 1; n <= count; ++n)
        rcdmp(ixbuild(database, number, definition.get(), n, occ_text(definition.get(), name, 1)));
      there = rcwrtd(database, definition) != 0;
    }
  }
  rcdunlok(database, chain_key(dictionary));
  return there;
}
