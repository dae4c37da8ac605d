// Index handles of a table, search keys, building indexes, temporary indexes.
#pragma once
#include "mem_block.h"
#include "textops/key_order.h"

struct index_segment {
  std::uint16_t field, type, length;
  char codes[20];
};
struct index_path {
  std::uint64_t block;
  std::uint16_t offset, used;
};
// The data of an index handle, which is a mem_block.
struct index_data {
  std::uint16_t table, index;
  std::uint64_t root;
  std::uint8_t key_length, byte17;
  std::uint16_t significant;  // kept answer of index_sig, 0 = not counted yet
  std::uint8_t flags;         // index_flag
  std::uint32_t root_stamp;
  index_segment segments[20];  // ends at the first length 0
  index_path path[16];         // ends at block 0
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
using index_handle = mem_block*;
inline index_data& index_of(const mem_block* handle) { return *reinterpret_cast<index_data*>(handle->data); }

mem_block* ixopen(int database, int table, int index);
mem_block* ixopen_def(int database, const record_buffer* definition, int index);

int put_key_text(char* key, const mem_block* index, int segment, const char* text);
void put_key_number(char* key, const mem_block* index, int segment, std::uint64_t value);

mem_block* ixbuild(int database, int table, record_buffer* definition, int index, const char* name);

mem_block* ixtemp(const index_segment* segments, int count);
void ixtemp_free(mem_block* handle);

void ini_G_keytrees();
