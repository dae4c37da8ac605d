// Going through the records whose keys begin alike.
#include <limits>

#include "databases.h"
#include "index_tree.h"

namespace {
// For floating types the ends are minus infinity and a quiet NaN instead of lowest and max, so
// that infinite amounts lie within them too. The value is copied bytewise because a stretch may
// begin at any byte of the key.
template <class T>
void put_end(std::uint8_t* at, bool greatest) {
  using limits = std::numeric_limits<T>;
  T end = greatest ? limits::max() : limits::lowest();
  if constexpr (limits::has_infinity) end = greatest ? limits::quiet_NaN() : -limits::infinity();
  std::memcpy(at, &end, sizeof end);
}
}

// Zeros wouldn't do: an amount may be below 0.
void fill_rest(const index_data& index, std::uint8_t* key, int given, bool greatest) {
  // Fills eight bytes beyond key_length as well, so the key's buffer must have room for them. Text
  // and plain bytes are finished with this; the loop below then corrects the signed and floating
  // stretches.
  std::memset(key + given, greatest ? 0xFF : 0, index.key_length + 8 - given);
  int at = 0;
  for (const key_order::stretch* s = index.order.stretches; s->what != key_order::end; at += s++->length) {
    // A stretch that begins among the given bytes keeps its value. With stretches of 4 and 8 bytes
    // and given = 4, the first is passed over and the second, at 4, is filled.
    if (at < given) continue;
    if (s->what == key_order::signed_long) put_end<std::int32_t>(key + at, greatest);
    if (s->what == key_order::signed_64) put_end<std::int64_t>(key + at, greatest);
    if (s->what == key_order::float32) put_end<float>(key + at, greatest);
    if (s->what == key_order::float64) put_end<double>(key + at, greatest);
  }
}

// Width of the first `segments` segments in the key. Segments of length 0 don't use up the count,
// and an invalid handle gives 0.
static int bytes_of(index_handle index, int segments) {
  int bytes = 0;
  if (is_valid(index))
    for (const index_segment& s : index_of(index).segments)
      if (s.length && segments-- > 0) bytes += key_bytes(s);
  return bytes;
}

// `own` keeps the index that is opened here, and `index` only points to it. Each initializer uses
// the one before, so the members must be declared in this order.
index_cursor::index_cursor(int database, const char* table, int number)
    : db(database_number(database)), own(ixopen(db, dadfil(db, table), number)), index(own.get()) {}

index_cursor::index_cursor(int database, index_handle handle)
    : db(database_number(database)), index(handle) {}

// The question ----------------------------------------------------------------------------------------------

index_cursor& index_cursor::all() {
  segments = given = compared = 0;
  answered = placed = false;
  return *this;
}

// A condition that follows an answer starts a new question, so a cursor can be used again without
// calling all().
int index_cursor::next_segment() {
  if (answered) all();
  given = compared = bytes_of(index, ++segments);
  return segments;
}

index_cursor& index_cursor::is(const char* text) {
  put_key_text(wanted, index, next_segment(), text);
  return *this;
}

index_cursor& index_cursor::is_number(std::uint64_t number) {
  put_key_number(wanted, index, next_segment(), number);
  return *this;
}

// Only the bytes of the text count, not the whole segment. It has to be the last condition: a
// further one would count this segment in full.
index_cursor& index_cursor::begins(const char* text) {
  const int segment = next_segment();
  given = compared = bytes_of(index, segment - 1) + put_key_text(wanted, index, segment, text);
  return *this;
}

// The last condition then says only where to start. With segments of 2 and 4 bytes, given stays 6
// while compared becomes 2, so next() runs on past the second value until the first one changes.
index_cursor& index_cursor::loosened() {
  compared = bytes_of(index, segments - 1);
  return *this;
}

// The answers -----------------------------------------------------------------------------------------------

mlDMA index_cursor::from_end(int direction) {
  answered = true;
  placed = false;
  if (!usable(db, index)) return 0;
  const index_data& of = index_of(index);
  std::memcpy(key, wanted, given);
  fill_rest(of, key, given, direction < 0);
  const mlDMA found = direction < 0 ? ixstep(db, index, key, -1) : ixbest(db, index, key);
  placed = found && !std::memcmp(key, wanted, compared);
  return placed ? found : 0;
}

// Past the end the cursor stays on the last record that it gave.
mlDMA index_cursor::step(int direction) {
  // Without a place, next() acts as first() and previous() as last().
  if (!placed) return from_end(direction);
  // Steps on a copy, which replaces the key only when the record found still answers the question.
  index_key further;
  std::memcpy(further, key, sizeof key);
  const mlDMA found = ixstep(db, index, further, direction);
  if (!found || std::memcmp(further, wanted, compared)) return 0;
  std::memcpy(key, further, sizeof key);
  return found;
}

mlDMA index_cursor::first() { return from_end(1); }
mlDMA index_cursor::last() { return from_end(-1); }
mlDMA index_cursor::next() { return step(1); }
mlDMA index_cursor::previous() { return step(-1); }
