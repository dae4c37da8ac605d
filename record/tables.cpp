// Table definitions, and the open indexes of each table.
#include <utility>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "check.h"
#include "corekit/corekit.h"
#include "databases.h"
#include "dataset/dataset.h"
#include "slotio/slotio.h"
#include "store.h"
#include "textops/textops.h"

namespace {
// Finds table definitions in a database's two directory indexes, one keyed by name and one by
// table number, and keeps the index handles of its tables open between calls. load_directories has
// to run first: without the two directory handles, lookups answer 0. A lookup by name may go on to
// import a missing definition and search again, while table_indexes goes by number and fills its
// cache on demand. A cached entry holds as long as the header's definitions count stays the same
// and the look that filled it proves good.
global_record& global = *get_global_record();

// Read when first asked for, and anew when the header counts another definition.
struct open_table {
  // When false, the handles below may still be open; drop frees them when the table is next asked
  // for.
  bool read;
  std::uint32_t definitions;
  mem_block* index[most_indexes + 1];
};
open_table tables[database_slots][most_tables + 1];
bool newly_read[database_slots];  // any, since the last look has ended

void drop(open_table& t) {
  for (mem_block*& index : t.index) {
    mem_free(index);
    index = nullptr;
  }
  t.read = false;
}

mem_block* directory(int db, int n) {
  return db > 0 && db < database_slots ? global.slots[db].dd_index[n] : nullptr;
}

mem_block* open_directory(const index_descriptor& d) {
  mem_block* handle = mem_alloc(sizeof(index_data));
  if (!handle) return nullptr;
  // The handle stays in a cache for later callers, so it gets no owner.
  handle->owner = nullptr;
  index_data& index = index_of(handle);
  index.table = d.table;
  index.index = d.index;
  index.root = d.root;
  index.key_length = d.key_length;
  index.byte17 = d.byte17;
  for (std::size_t n = 0; n < std::size(d.segments) && d.segments[n].length; ++n)
    index.segments[n] = {d.segments[n].field, d.segments[n].type, d.segments[n].length, {}};
  if (index.segments[0].length) settle_index(handle);  // a blank header describes none
  return handle;
}

// The definition of a table by its number, through the second directory.
mlDMA find_definition(int db, int table) {
  mem_block* by_number = directory(db, 2);
  if (!by_number || !index_of(by_number).root || !table) return 0;
  // The key is built as definition, qualifier, table number; qualifier 0 is tried before 1 and the
  // first exact match wins.
  for (std::uint64_t qualifier : {0, 1}) {
    index_key key = {};
    put_key_number(key, by_number, 1, table_definition);
    put_key_number(key, by_number, 2, qualifier);
    put_key_number(key, by_number, 3, static_cast<std::uint64_t>(table));
    if (mlDMA found = ixexac(db, by_number, key)) return found;
  }
  return 0;
}

// Through the first. The table's number is the last word of the key.
mlDMA find_definition(int db, const char* name, std::uint16_t& table) {
  // The search starts from a key that is zero after the first two parts, and the key found
  // replaces it. Only if its first 32 bytes, 30 of name and the next 2, are unchanged is it this
  // table and not a neighbour. Otherwise the caller's table number is left untouched.
  constexpr int name_bytes = 30, number_at = 34;
  mem_block* by_name = directory(db, 1);
  if (!by_name || !index_of(by_name).root) return 0;
  char trimmed[100];
  text_upper(text_trim(text_copy_max(trimmed, name, 99)));
  std::uint8_t key[most_key_bytes + 8] = {}, sought[name_bytes + 2];
  put_key_text(key, by_name, 1, trimmed);
  put_key_number(key, by_name, 2, table_definition);
  std::memcpy(sought, key, sizeof sought);
  const mlDMA found = *trimmed ? ixbest(db, by_name, key) : 0;
  if (!found || std::memcmp(key, sought, sizeof sought)) return 0;
  std::memcpy(&table, key + number_at, sizeof table);
  return found;
}

// What the database lacks comes from the system library, but not what only can't be read just now. Libraries
// themselves stay as they are.
mlDMA find_or_import(int db, const char* name, bool may_import, std::uint16_t& table) {
  // A lookup gives 0 both for an absent table and for an unreadable one. Only an unchanged count
  // of failed looks shows that it is absent and may be imported.
  const std::uint32_t failed_before = failed_looks(db);
  mlDMA found = find_definition(db, name, table);
  if (found || !may_import || !global.slots[db].writable || failed_looks(db) != failed_before) return found;
  flag_scope quiet(current_pws(), flag::quiet);
  const char* library = seed_mode() ? "$seed$.lib" : "";
  if (import_table_definition(db, name, library) || (*library && import_table_definition(db, name, "")))
    found = find_definition(db, name, table);
  return found;
}

void report_missing(const char* name) {
  char upper[100];
  text_upper(text_copy_max(upper, name, 99));
  report(alert::error, "Can't read %s table definition", upper);
}
}

// Pointers that table_indexes gave out for this database are dead afterwards, and lookups find
// nothing until load_directories runs again.
void drop_tables(int db) {
  for (auto& slots : global.tables) {
    for (mem_block* index : slots[db].index) mem_free(index);
    slots[db] = {};
  }
  for (open_table& t : tables[db]) drop(t);
  for (int n : {1, 2}) {
    mem_free(global.slots[db].dd_index[n]);
    global.slots[db].dd_index[n] = nullptr;
  }
}

// Frees nothing, so handles already given out last until table_indexes is next asked for that
// table.
void forget_indexes(int db) {
  for (open_table& t : tables[db]) t.read = false;
}

// Entries filled during a look that must be repeated may come from a half-changed file, so they
// are marked unread. The flag is cleared either way, ready for the next look.
void confirm_indexes(int db, bool look_was_good) {
  if (std::exchange(newly_read[db], false) && !look_was_good) forget_indexes(db);
}

void load_directories(int db) {
  index_descriptor directories[2]{};
  peek(db, [&](view& v) {
    // A descriptor takes 178 bytes and 6 unused ones follow, hence the step of 184: the
    // directories lie at 144 and 328.
    for (int n : {0, 1}) v.read(offsetof(file_header, dd) + 184 * n, sizeof directories[n], &directories[n]);
    return true;
  });
  // Handles are opened after the look, since its body may run several times and may do nothing but
  // set its results.
  for (int n : {1, 2}) {
    mem_free(global.slots[db].dd_index[n]);
    global.slots[db].dd_index[n] = open_directory(directories[n - 1]);
  }
}

mem_block* const* table_indexes(view& v, int table) {
  // Callers can index this shared row of nulls like a real one, without checking for a bad table
  // number or an unreadable header.
  static constexpr mem_block* none[most_indexes + 1] = {};
  if (!v.header() || table < 1 || table > most_tables) return none;
  open_table& t = tables[v.db][table];
  const std::uint32_t definitions = v.header()->definitions;
  if (t.read && t.definitions == definitions) return t.index;
  drop(t);
  // Set before the search, so a table without a definition is remembered too, as a row of nulls,
  // until the definitions count changes or the entries are forgotten.
  t.read = newly_read[v.db] = true;
  t.definitions = definitions;
  // The indexes of table 1 are the directories themselves, so they come straight from the header
  // and need no lookup through a directory.
  if (table == 1) {
    for (int n : {1, 2})
      if (v.header()->dd[n - 1].index.root) t.index[n] = open_directory(v.header()->dd[n - 1].index);
    return t.index;
  }
  const mlDMA at = find_definition(v.db, table);
  record_buffer* definition = at ? rcred(v.db, at) : nullptr;
  for (int n = 1; definition && n <= most_indexes; ++n) {
    t.index[n] = ixopen_def(definition, n);
    if (t.index[n]) t.index[n]->owner = nullptr;
  }
  mem_free(definition);
  return t.index;
}

// Gives the table's number, or 0 after reporting that it is missing.
int dadfil(int db, const char* name) {
  trace_scope trace(17);
  db = database_number(db);
  std::uint16_t table = 0;
  if (!find_or_import(db, name, true, table)) report_missing(name);
  return table;
}

// Imports only when library_lookup() is false. The number is written even on failure, as 0.
record_buffer* dadfilEX(int db, const char* name, std::uint16_t* number) {
  trace_scope trace(17);
  db = database_number(db);
  std::uint16_t table = 0;
  const mlDMA found = find_or_import(db, name, !global.library_lookup(), table);
  if (!found) report_missing(name);
  if (number) *number = table;
  return found ? rcredf(db, found, 1) : nullptr;
}

// Unlike dadfil and dadfilEX, this never imports.
record_buffer* deffil(int db, const char* name) {
  trace_scope trace(73);
  db = database_number(db);
  std::uint16_t table = 0;
  const mlDMA found = find_definition(db, name, table);
  // Who looks quietly only asks whether it is there.
  if (!found && !current_pws()->has(flag::quiet)) report_missing(name);
  return found ? rcredf(db, found, 1) : nullptr;
}

const char* dadname(int db, std::uint64_t table_or_record, bool by_record) {
  trace_scope trace(462);
  char* name = global.shared_text();
  PWS* task = current_pws();
  // A nested call by the same task, made while a name is being read, gets the text as it stands
  // instead of starting another lookup.
  if (task->has(flag::naming_table)) return name;
  flag_scope naming(task, flag::naming_table);
  db = database_number(db);
  *name = 0;
  if (by_record) {
    record_buffer* r = rcred(db, table_or_record);
    // An unreadable record counts as table 0, for which find_definition finds nothing.
    table_or_record = r ? head_of(r)->file : 0;
    mem_free(r);
  }
  if (record_buffer* definition = rcred(db, find_definition(db, static_cast<int>(table_or_record)))) {
    text_copy_list(name, occ_text(definition, 1, 0), 499);
    mem_free(definition);
  }
  return name;
}
