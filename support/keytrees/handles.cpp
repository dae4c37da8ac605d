// Handles, from the definition of a table: field 11 tells of index n, as occurrence n, where its root lies
// (the value) and what its keys are made of (the text): "1:49160:20;-14:2:2", field, type and length of each
// segment, and the codes behind the length where the segment has some.
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "global_record.h"
#include "keytrees.h"
#include "record/record.h"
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
    show_alert(0x2800000, "Index element size error");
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

mem_block* ixopen_def(int, const record_buffer* definition, int index) {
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

// The definition of a table, found by its number.
static record_buffer* definition_of(int database, int table) {
  constexpr int table_definition = 2;
  mem_block* by_number = get_global_record()->slots[database].dd_index[2];
  if (!is_valid(by_number)) return nullptr;
  for (const int form : {0, 1}) {
    std::uint8_t element[16] = {};
    char* key = reinterpret_cast<char*>(element);
    put_key_number(key, by_number, 1, table_definition);
    put_key_number(key, by_number, 2, static_cast<std::uint64_t>(form));
    put_key_number(key, by_number, 3, static_cast<std::uint64_t>(table));
    if (const mlDMA found = ixexac(database, by_number, element)) return rcred(database, found);
  }
  return nullptr;
}

mem_block* ixopen(int database, int table, int index) {
  if (database < 1 || database >= database_slots || table < 1) return nullptr;
  if (table == 1) {
    mem_block* open =
        index == 1 || index == 2 ? get_global_record()->slots[database].dd_index[index] : nullptr;
    mem_block* copy = is_valid(open) ? mem_alloc(sizeof(index_data)) : nullptr;
    if (copy) index_of(copy) = index_of(open);
    return copy;
  }
  record_buffer* definition = definition_of(database, table);
  mem_block* handle = ixopen_def(database, definition, index);
  mem_free(definition);
  return handle;
}

void ini_G_keytrees() {}
