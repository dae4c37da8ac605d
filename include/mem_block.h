// Memory blocks and records in memory.
//
// A descriptor is one of a fixed table and never moves; its data area may, whenever the block grows. The same
// descriptor serves plain blocks, saved screen areas and records, so whoever is handed one can free it.
// Blocks are made by mem_alloc, mem_grow and mem_free (corekit/corekit.h).
#pragma once

struct PWS;
struct mem_block;

// The permanent address of a record, and a byte position in a database file.
using mlDMA = std::uint64_t;
using DMA = std::uint64_t;

struct block_header {
  mem_block* guard;       // points back to the descriptor as long as the block is valid
  std::int32_t capacity;  // bytes of the data area
  std::uint64_t
      stored_position;  // of a record: where its data lies in the file; bit 0: this buffer holds its lock
};

namespace block_flag {
constexpr std::uint16_t lock_held = 4;
constexpr std::uint16_t stored_copy = 8;
constexpr std::uint16_t drawing_object = 0x40;  // the data begins with a picture*, released with the block
constexpr std::uint16_t picture_cache = 0x800;
constexpr std::uint16_t screen_definition = 0x1000;
}

struct mem_block {
  mem_block* stored_copy;  // a working record and the copy as it stands in the file point at each other
  block_header* header;    // null: the descriptor is free
  std::uint8_t* data;      // aligned to 16
  std::uint8_t* cache;     // field positions (slotio), null when the record has none
  std::uint8_t* record;    // the record image
  std::uint16_t flags;
  std::int16_t database;
  std::int32_t spare;
  PWS* owner;  // null: outlives every task
};

using record_buffer = mem_block;
using saved_area = mem_block;

// The first 24 bytes of a record image. Behind them: 64-bit values, bytes of fixed place, then the texts,
// field by field, each ended by a NUL and its items separated by 0xFF.
struct record_head {
  std::int32_t length;  // of the whole image; 25 in an empty record
  std::int32_t values;  // offset of the value part, 0: none
  mlDMA address;        // of a one-of-a-kind record: its number
  std::uint16_t file;   // table number, 1000 + n for a one-of-a-kind record
  std::uint16_t unused;
  std::int32_t texts;  // offset of the first text field
};
static_assert(sizeof(record_head) == 24);

inline record_head* head_of(const record_buffer* r) { return reinterpret_cast<record_head*>(r->record); }

inline bool is_valid(const mem_block* b) { return b && b->header && b->header->guard == b; }

// A record named either by its buffer or by a small number that stands for a screen's data: 0 the calling
// task's own, -1 its parent's, -2 the parent's parent's ..., 1 the child's that has just closed.
struct record_handle {
  record_buffer* buffer = nullptr;
  int screen = 0;
  bool by_screen = false;

  record_handle(record_buffer* b) : buffer(b) {}
  record_handle(const record_buffer* b) : buffer(const_cast<record_buffer*>(b)) {}
  record_handle(int number) : screen(number), by_screen(true) {}
  record_handle(std::nullptr_t) {}
};
using record_ref = record_handle;
