/*
 * Finds entries of the data dictionary by name and type, and prepares them for writing. Both work
 * through the name index, whose keys may be shorter than the names, so each candidate's record is
 * read and its full name compared.
 */
#include "directory.h"

#include "global_record.h"
#include "slotio/slotio.h"
#include "tables/dd.h"
#include "textops/textops.h"

// Names longer than a key share one: the records tell them apart.
record_ptr find_in_directory(int db, const char* name, int type) {
  if (db <= 0 || db >= database_slots) return nullptr;
  const index_handle names = get_global_record()->slots[db].dd_index[dd::index::name];
  char sought[160], stored[160];
  text_upper(text_trim(text_copy_max(sought, name, sizeof sought - 1)));
  if (!names || !*sought) return nullptr;
  std::uint8_t wanted[most_key_bytes + 8] = {}, key[sizeof wanted];
  put_key_text(wanted, names, 1, sought);
  put_key_number(wanted, names, 2, type);
  const index_data& index = index_of(names);
  const int compared = key_bytes(index.segments[0]) + key_bytes(index.segments[1]);
  std::memcpy(key, wanted, sizeof key);
  // `key` moves on with each step while `wanted` stays, so the walk ends at the first entry with
  // another name or type.
  for (mlDMA at = ixstep(db, names, key, 0); at && !std::memcmp(key, wanted, compared);
       at = ixstep(db, names, key, 1)) {
    record_ptr r{rcred(db, at)};
    text_trim(text_copy_max(stored, occ_text(r.get(), dd::text::name, 1), sizeof stored - 1));
    if (!text_compare_nocase(stored, sought)) return r;
  }
  return nullptr;
}

record_ptr entry_to_write(int db, const char* name, int type) {
  const record_ptr old = find_in_directory(db, name, type);
  record_ptr r(old ? rcredlf(db, head_of(old.get())->address, dd::table) : rcalc(db, dd::table));
  // The record found was read without a lock, so it is read again by its address for writing. An
  // existing entry comes back as it is; only a new one gets its type and its name in capitals.
  if (!r || old) return r;
  char capitals[160];
  put_fixed_int(r.get(), dd::fixed::type, type);
  occ_put_text(r.get(), dd::text::name, 1, text_upper(text_copy_max(capitals, name, sizeof capitals - 1)));
  return r;
}
