// Searching an index with a pattern.
#include "index_tree.h"
#include "keyin/keyin.h"
#include "record.h"
#include "trace_frame.h"

namespace {
struct pattern {
  const wildcard_search& search;
  const index_data& index;
  int text_segment = 0, text_at = 0, text_bytes = 0;
  bool wild = false;
  int fixed = 0;                 // bytes of the key before the first wildcard
  std::uint8_t start[256] = {};  // the smallest key that may match
  std::uint8_t want[256] = {};   // the key with its wildcards

  explicit pattern(const wildcard_search& s) : search(s), index(index_of(s.index)) {
    for (int n = 1; n <= static_cast<int>(std::size(index.segments)) && index.segments[n - 1].length; n++) {
      const index_segment& segment = index.segments[n - 1];
      if ((segment.type & segment_type::kind) == segment_type::text) {
        text_segment = n;
        text_bytes = key_bytes(segment);
        break;
      }
      text_at += key_bytes(segment);
    }
    if (!text_segment) return;
    char* key = reinterpret_cast<char*>(want);
    for (int n = 1; n < text_segment; n++) put_key_number(key, s.index, n, s.numbers[n]);
    const int length = put_key_text(key, s.index, text_segment, s.text);
    fixed = text_at + static_cast<int>(std::strcspn(key + text_at, "*?"));
    fixed = std::min(fixed, text_at + length);
    wild = fixed < text_at + length;
    std::memcpy(start, want, fixed);
  }

  bool text_matches(const std::uint8_t* key) const {
    for (int i = text_at; i < text_at + text_bytes && want[i] != '*'; i++)
      if (want[i] == '?' ? !key[i] : want[i] != key[i]) return false;
    return true;
  }
  bool others_match(const std::uint8_t* key) const {
    int at = text_at + text_bytes;
    for (int n = text_segment + 1; n <= static_cast<int>(std::size(index.segments)); n++) {
      const index_segment& segment = index.segments[n - 1];
      if (!segment.length) break;
      if (search.asked >> n & 1) {
        std::uint8_t number[256] = {};
        put_key_number(number, search.index, n, search.numbers[n]);
        if (std::memcmp(number + at, key + at, key_bytes(segment))) return false;
      }
      at += key_bytes(segment);
    }
    return true;
  }
};
}

mlDMA idxwld(int db, wildcard_search* s) {
  trace_scope trace(27);
  if (!usable(db, s->index)) return 0;
  if (!s->started) reset_ctrlc();
  const pattern wanted(*s);
  mlDMA found = 0;
  if (!s->started) {
    s->started = true;
    s->done = !wanted.text_segment;
    s->direction = 1;
    std::memcpy(s->key, wanted.start, sizeof s->key);
    if (!s->done) found = ixbest(db, s->index, s->key);
  } else if (!s->done) {
    found = ixstep(db, s->index, s->key, s->direction);
  }
  // Keys that begin alike stand together: behind them nothing can match.
  for (; found && !std::memcmp(s->key, wanted.start, wanted.fixed) && !ctrlc();
       found = ixstep(db, s->index, s->key, s->direction)) {
    const bool fits = wanted.text_matches(s->key);
    if (fits && wanted.others_match(s->key)) return found;
    if (!fits && !wanted.wild) break;  // the text itself stands before all longer ones
  }
  s->done = true;
  return 0;
}
