// The keys by which an index finds a record.
#include "bookkit/bookkit.h"
#include "corekit/corekit.h"
#include "index_tree.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

#include <bit>

namespace {

// Words for a word index: punctuation parts them, "CO." keeps its point at the end of the text only, and a
// word that has come before is left out.
void list_words(const record_buffer* record, const index_data& index, int word_bytes, char* words, int room) {
  char* end = words;
  const char* last = words + room - 2;
  for (const index_segment& s : index.segments) {
    if (!s.length || !s.field) break;
    if (static_cast<std::int16_t>(s.field) < 0) continue;
    for (const char* c = occ_text(record, s.field, 0); *c && end < last; c++)
      *end++ = std::strchr("\xFF(),;:!?#=+[]{}", *c) ? ' ' : *c;
    if (end < last) *end++ = ' ';
  }
  while (end > words && end[-1] == ' ') end--;
  *end = 0;
  text_upper(words);

  char* to = words;
  for (const char* from = *words ? words : nullptr; from;) {
    const char* word = from;
    while (*from && *from != ' ') from++;
    int length = static_cast<int>(from - word);
    while (*from == ' ') from++;
    while (*from && length && std::strchr(".-/", word[length - 1])) length--;
    if (!*from) from = nullptr;  // the last word: its end is written over
    length = std::min(length, word_bytes);
    bool known = !length;
    for (const char* w = words; w < to && !known; w = std::strchr(w, '\xFF') + 1)
      known = !std::strncmp(w, word, length) && w[length] == '\xFF';
    if (known) continue;
    std::memmove(to, word, length);
    to += length;
    *to++ = '\xFF';
  }
  *to = 0;
}

// What a segment takes from the record. False: nothing, or a zero.
struct key_maker {
  const record_buffer* record;
  const mem_block* handle;
  char* key;
  int line;
  bool past_end = true;  // of every field that gives a key for each line

  bool put(int n, std::uint64_t value) const {
    put_key_number(key, handle, n, value);
    return value;
  }

  // Bytes of fixed place in front of the texts.
  bool fixed(int n, const index_segment& s) const {
    const auto field = static_cast<std::int16_t>(s.field);
    const auto bits = [&](int width) { return static_cast<std::uint64_t>(fixed_int(record, field, width)); };
    switch (s.type & segment_type::kind) {
      case segment_type::bit_of_16:
      case segment_type::bit_of_16_too: return put(n, bits(2) >> s.length & 1);
      case segment_type::bit_of_32: return put(n, bits(4) >> s.length & 1);
      case segment_type::bit_of_64: return put(n, bits(8) >> s.length & 1);
      case segment_type::codes: {
        char letters[64];
        return put(n, list_shares_item(flags_to_text(bits(2) & 0xFFFF, letters), s.codes) != 0);
      }
      case segment_type::text:  // no NUL ends it
        return put_key_text(key, handle, n, std::string(occ_text(record, field, s.length), s.length).c_str());
    }
    return put(n, bits(std::min<int>(s.length, 8)));
  }

  bool field(int n, const index_segment& s) {
    const int kind = s.type & segment_type::kind;
    const bool by_line = s.type & segment_type::each_occurrence;
    bool none = false;
    if (kind == segment_type::address) {
      const std::uint64_t address = field_value(record, s.field, by_line ? line : 0, &none);
      if (by_line && !none) past_end = false;
      return put(n, address & ~1ull);
    }
    const char* text = occ_text_at(record, s.field, by_line ? line : 0, &none);
    if (by_line && !none) past_end = false;
    if (none || !text || !*text || *text == '\xFF') return false;
    if (kind == segment_type::text) return put_key_text(key, handle, n, text);
    if (kind == segment_type::codes) return put(n, list_shares_item(text, s.codes) != 0);
    if (*text >= 0x80) return false;
    switch (kind) {
      case segment_type::byte:
      case segment_type::word: return put(n, static_cast<std::uint64_t>(num_text_to_short(text)));
      case segment_type::long_word: return put(n, static_cast<std::uint64_t>(num_text_to_long(text)));
      case segment_type::fixed64: return put(n, static_cast<std::uint64_t>(text_to_int64(text)));
      case segment_type::float32:
        return put(n, std::bit_cast<std::uint32_t>(static_cast<float>(num_text_to_double(text))));
      case segment_type::float64: return put(n, std::bit_cast<std::uint64_t>(num_text_to_double(text)));
      case segment_type::date: return put(n, date_text_to_day(text));
      case segment_type::bit_of_16:
      case segment_type::bit_of_16_too:
      case segment_type::bit_of_32:
      case segment_type::bit_of_64:
        return put(n, static_cast<std::uint64_t>(text_to_int64(text)) >> s.length & 1);
    }
    return false;
  }
};

}

// 1: a key was built; 2: none from this line, but a later one may give one; 0: no more.
int bldkey(const record_buffer* record, std::uint8_t* element, const mem_block* handle, key_progress& walk) {
  const index_data& index = index_of(handle);
  std::memset(element, 0, index.key_length + 8);
  key_maker maker{record, handle, reinterpret_cast<char*>(element), walk.line};
  bool missing = false;
  for (int n = 1; n <= static_cast<int>(std::size(index.segments)); n++) {
    const index_segment& s = index.segments[n - 1];
    const bool sub_number = (s.type & segment_type::kind) == segment_type::sub_number;
    if (!s.length || (!s.field && !sub_number)) break;
    if (s.type & segment_type::each_word) {
      if (!walk.by_word) {
        walk.by_word = true;
        list_words(record, index, key_bytes(s), walk.words, sizeof walk.words);
        walk.word = walk.words;
      }
      if (!*walk.word) return 0;
      put_key_text(maker.key, handle, n, walk.word);
      walk.word = std::strchr(walk.word, '\xFF') + 1;
      break;
    }
    if (s.type & segment_type::each_occurrence) walk.by_line = true;
    bool filled;
    if (sub_number)
      filled = maker.put(n, static_cast<std::uint64_t>(walk.line));
    else if (static_cast<std::int16_t>(s.field) < 0)
      filled = maker.fixed(n, s);
    else
      filled = maker.field(n, s);
    if (!filled && s.type & segment_type::required) missing = true;
  }
  const mlDMA address = head_of(record)->address & ~1ull;
  std::memcpy(element + index.key_length, &address, sizeof address);
  if (walk.by_line && maker.past_end) return 0;
  if (missing) return walk.by_line ? 2 : 0;
  return 1;
}

void keys_of(const record_buffer* record, const mem_block* index, std::vector<std::uint8_t>& elements) {
  key_progress walk;
  std::uint8_t element[most_key_bytes + 8];
  while (const int built = bldkey(record, element, index, walk)) {
    if (built == 1) elements.insert(elements.end(), element, element + index_of(index).key_length + 8);
    if (!walk.by_line && !walk.by_word) break;
    walk.line++;
  }
}

// Bringing an index up to date -----------------------------------------------------------------------------

namespace {
struct key_set {
  std::vector<std::uint8_t> bytes;
  std::vector<const std::uint8_t*> keys;  // in memory order, none twice

  void take(const record_buffer* record, const mem_block* index) {
    bytes.clear();
    keys.clear();
    if (record) keys_of(record, index, bytes);
    const std::size_t size = index_of(index).key_length + 8;
    for (std::size_t at = 0; at < bytes.size(); at += size) keys.push_back(&bytes[at]);
    if (keys.size() < 2) return;
    std::sort(keys.begin(), keys.end(), [=](auto a, auto b) { return std::memcmp(a, b, size) < 0; });
    keys.erase(
        std::unique(keys.begin(), keys.end(), [=](auto a, auto b) { return !std::memcmp(a, b, size); }),
        keys.end());
  }
};
}

void report_missing_key(const mem_block* index, const std::uint8_t* element, int table, int number) {
  report(alert::error, "Can't delete index element - key not found (file %d, index %d)", table, number);
  std::string bytes;
  char digits[4];
  for (int i = 0; i < index_of(index).key_length + 8; i++) {
    std::snprintf(digits, sizeof digits, "%02X ", element[i]);
    bytes += digits;
  }
  report(alert::in_passing, "Key was:  %s", bytes.c_str());
}

bool update_index(view& v, const mem_block* index, const record_buffer* old, const record_buffer* now) {
  thread_local key_set before, after;
  before.take(old, index);
  after.take(now, index);
  const std::size_t size = index_of(index).key_length + 8;
  auto gone = before.keys.begin(), come = after.keys.begin();
  while (gone != before.keys.end() || come != after.keys.end()) {
    const int order = gone == before.keys.end()  ? 1
                      : come == after.keys.end() ? -1
                                                 : std::memcmp(*gone, *come, size);
    if (order < 0) {
      const removal done = remove_element(v, index, *gone);
      if (done == removal::failed) return false;
      if (done == removal::not_there)
        report_missing_key(index, *gone, index_of(index).table, index_of(index).index);
    }
    if (order > 0 && !insert_element(v, index, *come)) return false;
    if (order <= 0) ++gone;
    if (order >= 0) ++come;
  }
  return true;
}
