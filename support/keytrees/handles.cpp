// Handles, from the definition of a table: field 11 tells of index n, as occurrence n, where its root lies
// (the value) and what its keys are made of (the text): "1:49160:20;-14:2:2", field, type and length of each
// segment, and the codes behind the length where the segment has some.
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "keytrees.h"
#include "record/databases.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

constexpr int index_field = 11;

bool settle_index(mem_block* handle) {
  index_data& index = index_of(handle);
  int bytes = 0;
  for (const index_segment& s : index.segments) {
    if (!s.length) break;
    bytes += key_bytes(s);
  }
  if (!bytes || bytes > most_key_bytes) {
    show_alert(alert::in_log, "Index element size error");
    return false;
  }
  index.significant = static_cast<std::uint16_t>(bytes);
  index.key_length = static_cast<std::uint8_t>(bytes + (bytes & 1));
  prepare_key_order(handle);
  return true;
}

// One segment; gives what stands behind it.
static const char* read_segment(const char* text, index_segment& s) {
  char* end;
  s.field = static_cast<std::uint16_t>(std::strtol(text, &end, 10));
  if (*end == ':') s.type = static_cast<std::uint16_t>(std::strtol(end + 1, &end, 10));
  if (*end == ':') s.length = static_cast<std::uint16_t>(std::strtol(end + 1, &end, 10));
  if (*end == ':') {
    const char* codes = end + 1;
    const std::size_t length = std::strcspn(codes, ";\xFF");
    std::memcpy(s.codes, codes, std::min(length, sizeof s.codes - 1));
    end += 1 + length;
  }
  return *end == ';' ? end + 1 : nullptr;
}

mem_block* ixopen_def(const record_buffer* definition, int index) {
  if (!is_valid(definition) || index < 1 || index > most_indexes) return nullptr;
  bool none = false;
  const char* text = occ_text_at(definition, index_field, index, &none);
  if (none || !text || !*text || *text == '\xFF') return nullptr;
  mem_block* handle = mem_alloc(sizeof(index_data));
  if (!handle) return nullptr;
  index_data& of = index_of(handle);
  of.table = static_cast<std::uint16_t>(fixed_int(definition, -6, 2));
  of.index = static_cast<std::uint16_t>(index);
  of.root = occ_value(definition, index_field, index);
  for (index_segment& s : of.segments)
    if (text) text = read_segment(text, s);
  if (settle_index(handle)) return handle;
  mem_free(handle);
  return nullptr;
}

// A copy of the record manager's own.
mem_block* ixopen(int database, int table, int index) {
  database = database_number(database);
  if (database < 1 || database >= database_slots || index < 1 || index > most_indexes) return nullptr;
  index_data kept;
  const bool there = peek(database, [&](view& v) {
    const mem_block* directory = index <= 2 ? get_global_record()->slots[database].dd_index[index] : nullptr;
    const mem_block* open = table == 1 ? directory : table_indexes(v, table)[index];
    if (open) kept = index_of(open);
    return open != nullptr;
  });
  mem_block* handle = there ? mem_alloc(sizeof(index_data)) : nullptr;
  if (handle) index_of(handle) = kept;
  return handle;
}
