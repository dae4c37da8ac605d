// Indexes: their handles, the keys to search them with, building them, and temporary ones.
//
// An index finds the records of a table by keys: some of their fields, one behind the other, its segments.
// index_cursor (record/record.h) is the short way to search one. This is what it stands on.
//
// How a field lies in a key is decided here and nowhere else: a name, say, in capitals and without blanks. So
// a text never goes into a key by itself:
//
//   const record_ptr by_id(ixopen(0, dadfil(0, name::table), 1));  // 0: the task's database
//   index_key key = {};
//   int n = put_key_text(key, by_id.get(), 1, "Smith, J");         // "SMITH,J"; n = 7
//   mlDMA found = ixbest(0, by_id.get(), key);                     // record/record.h
//
// `key` then holds the element found: its key, and behind it the record's address. It begins with what was
// typed when the first n bytes are the same, and equals it when the whole segment is.
#pragma once
#include "mem_block.h"
#include "textops/key_order.h"

struct index_segment {
  std::uint16_t field, type, length;  // field 0 ends the list but for a sub-number
  char codes[20];                     // of a `codes` segment: "0,5"
};
// The data of an index handle, which is a mem_block. Searching never changes it: tasks may share a handle.
struct index_data {
  std::uint16_t table, index;
  DMA root;  // 0: the index isn't built
  std::uint8_t key_length, byte17;
  std::uint16_t significant;   // bytes of the key that segments fill: index_sig
  std::uint8_t flags;          // index_flag
  index_segment segments[20];  // ends at the first length 0
  key_order order;             // made by prepare_key_order from the segments and the key length
};
namespace index_flag {
constexpr std::uint8_t temporary = 0x10, locked = 0x20;
}
// The low seven bits of a segment's type say what it holds, the rest how it is read.
namespace segment_type {
constexpr std::uint16_t byte = 1, word = 2, long_word = 3, fixed64 = 4, float32 = 5, float64 = 6, text = 8,
                        date = 10, address = 11, sub_number = 12, bit_of_16 = 13, bit_of_16_too = 14,
                        bit_of_32 = 15, codes = 18, bit_of_64 = 20, kind = 0x7F;
constexpr std::uint16_t each_word = 0x80, keep_blanks = 0x800, each_occurrence = 0x2000, upper_case = 0x4000,
                        required = 0x8000;
}
constexpr int most_indexes = 12, most_key_bytes = 248;

using index_handle = mem_block*;
inline index_data& index_of(const mem_block* handle) { return *reinterpret_cast<index_data*>(handle->data); }

// Bytes of the segment in a key. A yes or no takes one: its `length` is a bit number.
constexpr int key_bytes(const index_segment& s) {
  const int kind = s.type & segment_type::kind;
  return kind >= segment_type::bit_of_16 && kind <= segment_type::bit_of_64 ? 1 : s.length;
}

// Handles. Null, without a message, when there's no such table or index; the first search then says "Index
// not open". Database 0 is the task's. The caller frees a handle with mem_free, or keeps it in a record_ptr;
// one that shall outlive the task gets no owner. Indexes are numbered from 1 to 12, not always without gaps.
mem_block* ixopen(int database, int table, int index);
mem_block* ixopen_def(const record_buffer* definition, int index);

// Room for the key of any index and the address behind it. Zero it before the segments go in.
using index_key = std::uint8_t[most_key_bytes + 8];
struct key_ref {  // a key, kept as bytes or as characters
  key_ref(std::uint8_t* key) : bytes(key) {}
  key_ref(char* key) : bytes(reinterpret_cast<std::uint8_t*>(key)) {}
  std::uint8_t* bytes;
};

// Segment `segment` (from 1) of a key, exactly as it is stored; nothing for a null handle or a segment that
// isn't there. put_key_text gives the number of characters written; '*' and '?' pass, for patterns. Numbers
// are amounts, day numbers, record addresses, lines, and 0 or 1 for a flag.
int put_key_text(key_ref key, const mem_block* index, int segment, const char* text);
void put_key_number(key_ref key, const mem_block* index, int segment, std::uint64_t value);

// Builds an index anew from the table's records; stations that have it open go on with the new one. Where the
// index had no place yet, its new one goes into `definition`, which the caller writes. `definition` is null
// for the two directories of the data dictionary.
mem_block* ixbuild(int database, int table, record_buffer* definition, int index, const char* name);

// A temporary index of this station, filled with ixela: sorts and finds whatever has a key and an address.
mem_block* ixtemp(const index_segment* segments, int count);
void ixtemp_free(mem_block* handle);

// For whoever makes a handle: counts the key's bytes and prepares its order. False, after a message, when the
// key is too long.
bool settle_index(mem_block* handle);

