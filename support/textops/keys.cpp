// How two index keys sort, and whether a record holds a text.
#include "keytrees/keytrees.h"
#include "textops/item.h"
#include "textops/textops.h"

namespace {
// Number kinds are compared by value only if the segment has the size of that number; otherwise it
// falls through to plain bytes. By bytes, the word 256 (00 01) would sort before 1 (01 00).
key_order::stretch stretch_of(const index_segment& segment) {
  constexpr auto as = [](key_order::kind what, int length) {
    return key_order::stretch{what, static_cast<std::uint8_t>(length)};
  };
  switch (segment.type & segment_type::kind) {
    case segment_type::bit_of_16:
    case segment_type::bit_of_16_too:
    case segment_type::bit_of_32:
    case segment_type::bit_of_64:
    case segment_type::codes: return as(key_order::bytes, 1);  // `length` is a bit number there
    case segment_type::word:
    case segment_type::date:
    case segment_type::sub_number:
      if (segment.length == 2) return as(key_order::word, 2);
      break;
    case segment_type::long_word:
      if (segment.length == 4) return as(key_order::signed_long, 4);
      break;
    case segment_type::fixed64:
    case segment_type::address:
      if (segment.length == 8) return as(key_order::signed_64, 8);
      break;
    case segment_type::float32:
      if (segment.length == 4) return as(key_order::float32, 4);
      break;
    case segment_type::float64:
      if (segment.length == 8) return as(key_order::float64, 8);
      break;
  }
  // A stretch keeps its length in one byte, hence the limit.
  return as(key_order::bytes, std::min<int>(segment.length, 255));
}

// A damaged definition may name more bytes than a key has: nothing is compared past the key length.
key_order order_of(const index_data& index) {
  // Zeroed stretches have the kind `end`, so the list is closed behind whatever gets filled in.
  key_order order{};
  int left = index.key_length, count = 0;
  for (const index_segment& segment : index.segments) {
    if (!segment.length || !left) break;
    key_order::stretch next = stretch_of(segment);
    // A number cut off by the key's end can't be read as a number any more, so its remaining bytes
    // are compared as they lie.
    if (next.length > left) next = {key_order::bytes, static_cast<std::uint8_t>(left)};
    left -= next.length;
    // Comparing two byte stretches one after the other gives the same order as comparing them as
    // one: 10 and 5 bytes become 15.
    if (count && next.what == key_order::bytes && order.stretches[count - 1].what == key_order::bytes)
      order.stretches[count - 1].length += next.length;
    else
      order.stretches[count++] = next;
  }
  return order;
}
}

void prepare_key_order(mem_block* handle) { index_of(handle).order = order_of(index_of(handle)); }

int key_compare(const void* a, const void* b, const mem_block* handle) {
  const index_data& index = index_of(handle);
  const auto* x = static_cast<const std::uint8_t*>(a);
  const auto* y = static_cast<const std::uint8_t*>(b);
  // An order that starts with `end` hasn't been prepared; it is then built for this one comparison
  // and not kept.
  if (index.order.stretches[0].what != key_order::end) return index.order.compare(x, y);
  return order_of(index).compare(x, y);
}

int record_holds_text(record_buffer* rec, const char* what) {
  if (!is_valid(rec) || !rec->record || rec->record < rec->data) return 0;
  // The texts lie behind one another, ended by bytes that `what` can't have: one search goes over all.
  std::int32_t total, first;
  const std::int64_t room = rec->data + rec->header->capacity - rec->record;
  // The texts begin at byte 24 at the earliest, so a smaller room can't hold even one byte of
  // text.
  if (room < 25) return 0;
  std::memcpy(&total, rec->record, sizeof total);
  std::memcpy(&first, rec->record + 20, sizeof first);
  // Both offsets come from the record itself, so they are held against the buffer's room before
  // the search uses them. An empty text counts as found.
  if (first < 24 || first > total || total > room) return 0;
  return find_bytes<any_case>(reinterpret_cast<const char*>(rec->record) + first, total - first,
                              text_or_empty(what), text_length(what)) >= 0;
}
