// What a long run shows and tells of itself, and the records that one step of it leaves for the next.
#pragma once
#include <cstdint>

// The status line of the calling task's screen: its prompt "@L", else "@"; the page count goes to "@P". An
// empty text clears. They never wait for the user, and may be called with or without the drawing lock.
void show_status(const char* text);
void show_count(const char* text);

// Never null; empty for what isn't known.
namespace run_fact {
constexpr int program_file = 23, user = 37;
}
const char* run_info(int what);

// Work records of a batch process, 0 the calling task's. A null record declares their layout and begins an
// empty set; without that they hold a document number of 20 characters and an address.
//
//   put_work_record(0, nullptr, fields, 3, 1);       sorted by the first field
//   put_work_record(0, &packed, nullptr, 0, 0);      for each
//   for (std::uint32_t at = 0; next_work_record(0, &at, &packed);) ...
//   end_batch(0);
struct work_field {
  std::uint16_t type, width;  // segment_type (keytrees.h), bytes
};
int put_work_record(int process, const void* record, const work_field* fields, int field_count,
                    int key_count);                                        // 0: out of memory
int next_work_record(int process, std::uint32_t* position, void* record);  // equal keys as they were added
void end_batch(int process);
