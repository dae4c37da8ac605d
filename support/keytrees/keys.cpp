// How texts and numbers lie in a key.
#include "keytrees.h"
#include "textops/textops.h"

namespace {
// Null when the index has no such segment.
char* place_of(key_ref whole, const mem_block* index, int segment) {
  if (!is_valid(index)) return nullptr;
  char* key = reinterpret_cast<char*>(whole.bytes);
  const index_data& of = index_of(index);
  if (segment < 1 || segment > static_cast<int>(std::size(of.segments)) || !of.segments[segment - 1].length)
    return nullptr;
  // Segments of 20 and 2 bytes put the third at byte 22.
  for (int i = 0; i < segment - 1; i++) key += key_bytes(of.segments[i]);
  return key;
}
}

// Blanks at both ends are dropped in either case, those between only without keep_blanks: " A B "
// gives "A B" with it and "AB" without.
int put_key_text(key_ref key, const mem_block* index, int segment, const char* text) {
  char* at = place_of(key, index, segment);
  if (!at) return 0;
  const index_segment& s = index_of(index).segments[segment - 1];
  const int room = key_bytes(s);
  const bool blanks = s.type & segment_type::keep_blanks;
  int n = 0;
  if (text)
    for (; *text && *text != '\xFF' && n < room; text++)
      if (*text != ' ' || (blanks && n)) at[n++] = key_char(*text);
  while (n && at[n - 1] == ' ') n--;
  // Clears what an earlier, longer text may have left in the segment.
  std::memset(at + n, 0, room - n);
  if (s.type & (segment_type::upper_case | segment_type::each_word)) {
    // A text that fills the segment leaves no room for the zero that ends it, so the byte behind
    // is lent to text_upper and then put back.
    const char behind = at[n];  // of the next segment, or of the address
    at[n] = 0;
    text_upper(at);
    at[n] = behind;
  }
  return n;
}

void put_key_number(key_ref key, const mem_block* index, int segment, std::uint64_t value) {
  char* at = place_of(key, index, segment);
  if (!at) return;
  const index_segment& s = index_of(index).segments[segment - 1];
  if ((s.type & segment_type::kind) == segment_type::address) value &= ~1ull;
  const int room = key_bytes(s);
  std::memset(at, 0, room);
  // At most eight bytes are copied; the rest of a longer segment stays 0.
  std::memcpy(at, &value, std::min<int>(room, sizeof value));
}
