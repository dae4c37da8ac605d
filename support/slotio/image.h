// What the files of this library share.
#pragma once
#include "scan.h"
#include "slotio.h"

namespace [[gnu::visibility("hidden")]] fields {

constexpr int most_fields = 65535;

// What absent texts and bytes read as.
extern const char nothing[256];

// Whether the record's head can be relied on: all texts lie inside the buffer and end with a NUL. Images come
// from damaged files and from other stations.
inline bool is_sound(const record_buffer* r) {
  if (!is_valid(r) || !r->record) return false;
  const record_head* head = head_of(r);
  return head->texts >= std::int32_t{sizeof(record_head)} && head->texts <= head->length &&
         head->length <= r->header->capacity - (r->record - r->data) &&
         (head->texts == head->length || r->record[head->length - 1] == 0);
}

// The buffer behind a handle, null unless it can be read.
inline record_buffer* readable(record_handle h) {
  record_buffer* const r = h.by_screen ? record_of_handle(h, 0) : h.buffer;
  return is_sound(r) ? r : nullptr;
}
record_buffer* writable(record_handle h);  // reports and gives null where there is none

// Where the bytes of fixed place begin: behind the value part.
inline std::int32_t fixed_start(const record_buffer* r) {
  constexpr std::int32_t first = sizeof(record_head);
  const record_head* head = head_of(r);
  if (head->values != first || head->texts - first < 8) return first;
  std::uint32_t size;
  std::memcpy(&size, r->record + first, sizeof size);
  return size >= 8 && size <= static_cast<std::uint32_t>(head->texts - first) ? first + size : first;
}

// Opens (or closes) a gap; null, after a message, when memory is short.
std::uint8_t* make_room(record_buffer* r, std::uint32_t flags, std::uint8_t* at, std::int64_t count);
constexpr std::uint32_t in_texts = 0, before_texts = 0x8000;

// A text to be stored. One that lies in the record being changed is copied aside, since its bytes will move.
struct source {
  source(const record_buffer* r, const char* text, std::size_t length);
  const char* text;
  std::size_t length;

 private:
  char room[500];
  std::unique_ptr<char[]> more;
};

const char* fixed_bytes(const record_buffer* r, int place, int width);
void put_fixed_bytes(record_buffer* r, int place, int width, const char* bytes);
}
