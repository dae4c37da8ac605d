// Copying, measuring, comparing, searching and editing texts.
#include "textops/item.h"
#include "textops/textops.h"

// Replaces `old` bytes at `at` by `put`, or changes nothing and gives false when the result would
// be longer than `max`. "ABCDEF" with at 1, old 2 and put "X" has a rest of 3 and becomes "AXDEF".
// `at + old` may not pass the NUL, and `put` may not lie in the part that moves, as it is read
// after the move.
bool splice(char* text, std::size_t at, std::size_t old, std::string_view put, int max) {
  const std::size_t rest = std::strlen(text + at + old);
  if (max < 0 || at + put.size() + rest > static_cast<std::size_t>(max)) return false;
  // The rest moves first, or a longer `put` would overwrite it; the + 1 takes the NUL along.
  std::memmove(text + at + put.size(), text + at + old, rest + 1);
  std::copy(put.begin(), put.end(), text + at);
  return true;
}

// Cuts what is too long. `text` may be a view into `out`: memmove allows the overlap, and the NUL
// is written only after the bytes are read.
char* put_text(char* out, std::string_view text, int max) {
  if (!out || max < 0) return out;
  const std::size_t n = std::min(text.size(), static_cast<std::size_t>(max));
  std::memmove(out, text.data(), n);
  out[n] = 0;
  return out;
}

// 12345 with a max of 4 becomes "****", not "1234".
char* put_number(char* out, std::string_view digits, int max) {
  if (!out || max < 0) return out;
  if (digits.size() <= static_cast<std::size_t>(max)) return put_text(out, digits, max);
  std::memset(out, '*', max);
  out[max] = 0;
  return out;
}

// Memory

// Comparing

namespace {
// The end counts as -1, so the shorter text sorts first: "AB" against "ABC" meets -1 and 'C' at
// the third step and gives 1. This needs letters::of to give no negative values.
template <class letters>
int compare(const char* a, const char* b, int n) {
  a = text_or_empty(a);
  b = text_or_empty(b);
  for (int i = 0; i < n; i++) {
    const int x = at_end(a[i]) ? -1 : letters::of(a[i]), y = at_end(b[i]) ? -1 : letters::of(b[i]);
    if (x != y) return x < y ? 1 : -1;
    // Both ended together and are equal; what lies behind belongs to other items or to no text at
    // all.
    if (x < 0) break;
  }
  return 0;
}
// Stands for "no limit" in comparisons and in edits that can only shorten.
constexpr int whole = INT32_MAX;
}

int text_compare(const char* a, const char* b) { return compare<exact>(a, b, whole); }
int text_compare_n(const char* a, const char* b, int n) { return compare<exact>(a, b, n); }
int text_compare_nocase(const char* a, const char* b) { return compare<any_case>(a, b, whole); }
int text_compare_n_nocase(const char* a, const char* b, int n) { return compare<any_case>(a, b, n); }

// Copying and measuring

char* text_copy_max(char* to, const char* from, int max) {
  from = text_or_empty(from);
  // The limit is tested before the byte, so no more than `max` bytes of `from` are read.
  int n = 0;
  while (n < max && !at_end(from[n])) n++;
  return put_text(to, {from, static_cast<std::size_t>(n)}, max);
}

// Appends behind the whole text, not behind its first item. With max 10 and 7 characters there, 3
// more fit; a text already at its limit stays as it is.
char* text_append_max(char* to, const char* from, int max) {
  if (!to) return to;
  const std::size_t used = std::strlen(to);
  if (max > 0 && used < static_cast<std::size_t>(max))
    text_copy_max(to + used, from, max - static_cast<int>(used));
  return to;
}

char* text_copy_list(char* to, const char* from, int max) {
  from = text_or_empty(from);
  return put_text(to, {from, max > 0 ? strnlen(from, max) : 0}, max);
}

// A null text gets a writable empty one of its thread. It is cleared at each such call, because a
// caller may have written to it.
char* text_last_char(char* text) {
  static thread_local char nothing;
  if (!text) {
    nothing = 0;
    return &nothing;
  }
  char* end = text + text_length(text);
  return end == text ? end : end - 1;
}

int text_length(const char* text) { return static_cast<int>(item_of(text).size()); }
int text_length_list(const char* text) { return text ? static_cast<int>(std::strlen(text)) : 0; }

char* text_trim_right(char* text) {
  // A null text gives an empty item, so splice is never reached with it. Items behind the blanks
  // move up.
  const std::string_view item = item_of(text);
  std::size_t keep = item.size();
  while (keep && item[keep - 1] == ' ') keep--;
  if (keep < item.size()) splice(text, keep, item.size() - keep, {}, whole);
  return text;
}

char* text_trim_left(char* text) {
  if (!text) return text;
  const char* start = skip_blanks(text);
  if (start != text) splice(text, 0, start - text, {}, whole);
  return text;
}

char* text_trim(char* text) { return text_trim_left(text_trim_right(text)); }
// Builds the result from the pointer, so its length is that of the trimmed text; returning `text`
// itself would keep the old length.
std::string trimmed(std::string text) { return text_trim(text.data()); }

std::string in_capitals(std::string text) {
  text_upper(text.data());
  return text;
}

// Searching

int text_find_char(const char* text, char c) { return static_cast<int>(item_of(text).find(c) + 1); }

int text_find(const char* text, const char* what) {
  const std::string_view in = item_of(text), item = item_of(what);
  // The + 1 makes a position of an offset, and wraps npos to 0.
  return static_cast<int>(find_bytes<exact>(in.data(), in.size(), item.data(), item.size()) + 1);
}

int text_find_nocase(const char* text, const char* what) {
  const std::string_view in = item_of(text), item = item_of(what);
  return static_cast<int>(find_bytes<any_case>(in.data(), in.size(), item.data(), item.size()) + 1);
}

// Only the last '*' is remembered: it first takes nothing, then one character more after each
// mismatch. "A*C" on "ABCC" lets it take "B", matches the first C, finds text left over, lets it
// take "BC" and matches at the end.
int text_match_wild(const char* pattern, const char* text) {
  const std::string_view p = item_of(pattern), t = item_of(text);
  std::size_t i = 0, j = 0, star = p.npos, star_text = 0;
  while (j < t.size()) {
    // Comes before the comparison of letters, so a '*' in the text can't use up the wildcard.
    if (i < p.size() && p[i] == '*') {
      star = i++;
      star_text = j;
    } else if (i < p.size() && (p[i] == '?' || any_case::of(p[i]) == any_case::of(t[j]))) {
      i++;
      j++;
    } else if (star != p.npos) {  // let the last '*' take one character more
      i = star + 1;
      j = ++star_text;
    } else {
      break;
    }
  }
  while (i < p.size() && p[i] == '*') i++;
  if (i == p.size() && j == t.size()) return 0;

  // No match: now only the order counts, judged by the letters before the first wildcard. "AB*"
  // against "A" gives -1, for the text ends first; "AB" against "ABC" gives 2.
  const std::size_t start = std::min(p.find_first_of("*?"), p.size());
  for (std::size_t k = 0; k < start; k++) {
    if (k == t.size()) return -1;
    const int x = any_case::of(p[k]), y = any_case::of(t[k]);
    if (x != y) return x < y ? 1 : -1;
  }
  return 2;
}

std::uint32_t text_hash(const char* text) { return hash_of(item_of(text)); }

std::uint32_t hash_of(std::string_view item) {
  if (item.empty()) return 0;
  std::uint32_t hash = 2166136261u;
  // Bytes are taken unsigned, or letters above 127 would hash differently where char is signed.
  // Case counts, and the product wraps at 32 bits.
  for (unsigned char c : item) hash = (hash ^ c) * 16777619u;
  return hash;
}

// Editing

char* text_upper(char* text) {
  for (char* p = text; p && *p; p++) *p = static_cast<char>(upper_case[static_cast<unsigned char>(*p)]);
  return text;
}

char key_char(char c) { return c; }

char* text_replace_char(char* text, char from, char to) {
  // The loop stops at the NUL and could never replace it.
  if (from == 0) return text;
  for (char* p = text; p && *p; p++)
    if (*p == from) *p = to;
  return text;
}

char* text_remove_char(char* text, char c) {
  if (!text) return text;
  // `kept` never runs ahead of `p`, so no byte is overwritten before it is read.
  char* kept = text;
  for (const char* p = text; *p; p++)
    if (*p != c) *kept++ = *p;
  *kept = 0;
  return text;
}

char* text_fit(const char* text, int width, char* out, int max) {
  if (!out || max < 0) return out;
  // `max` wins over `width`: 10 wanted with a max of 6 gives 6 characters.
  width = std::clamp(width, 0, max);
  text_copy_max(out, text, width);
  const std::size_t n = std::strlen(out);
  std::memset(out + n, ' ', width - n);
  out[width] = 0;
  return out;
}

char* text_remove_at(char* text, int at) {
  const int length = text_length(text);
  // In a text of 5, at 2 gives place 1 and at -1 gives place 4. Places outside the item change
  // nothing.
  const std::int64_t place = at < 0 ? std::int64_t{length} + at : std::int64_t{at} - 1;
  if (at != 0 && place >= 0 && place < length) splice(text, place, 1, {}, whole);
  return text;
}

int text_to_byte(const char* text) {
  // The index of a name is its code, so the order must stay: "ESC" is at 27.
  constexpr const char* names[] = {"NUL", "SOH", "STX", "ETX", "EOT", "ENQ", "ACK", "BEL", "BS",
                                   "TAB", "LF",  "VT",  "FF",  "CR",  "SO",  "SI",  "DLE", "DC1",
                                   "DC2", "DC3", "DC4", "NAK", "SYN", "ETB", "CAN", "EM",  "SUB",
                                   "ESC", "FS",  "GS",  "RS",  "US",  "SP"};
  std::string_view item = item_of(text);
  item = item.substr(0, item.find('\xFE'));
  // A single character stays as it is, so that one blank gives 32 instead of counting as empty.
  if (item.size() != 1) item = without_blanks(item);
  if (item.empty()) return 0;
  // Digits go before single characters: "7" is 7, not the code of the character '7'.
  if (std::all_of(item.begin(), item.end(), is_digit)) {
    int value = 0;
    // The cap at 1000 keeps long rows of digits from overflowing and still lies above 255, so they
    // give 0.
    for (char c : item) value = std::min(value * 10 + (c - '0'), 1000);
    return value <= 255 ? value : 0;
  }
  if (item.size() == 1) return static_cast<unsigned char>(item[0]);
  const auto is = [item](std::string_view name) {
    return item.size() == name.size() && same_bytes<any_case>(item.data(), name.data(), name.size());
  };
  for (int i = 0; i < static_cast<int>(std::size(names)); i++)
    if (is(names[i])) return i;
  return is("HT") ? 9 : is("DEL") ? 127 : 0;
}

// Parts between separators

namespace {
// The n-th part, from 1.
std::string_view part_of(std::string_view text, char between, int n) {
  // Each round drops one part with its separator: for part 2 of "A,B,,C" it leaves "B,,C", which
  // is then cut to "B". Part 3 is empty, and so is part 5, which doesn't exist.
  for (; n > 1; n--) {
    const std::size_t end = text.find(between);
    if (end == text.npos) return "";
    text.remove_prefix(end + 1);
  }
  return text.substr(0, text.find(between));
}

// An item would end at the first `separator`, so parts divided by that very character need the
// whole text.
std::string_view text_with_parts(const char* text, char between) {
  return between == separator ? std::string_view(text_or_empty(text)) : item_of(text);
}
}

char* text_get_token(const char* text, char separator, int n, char* out, int max) {
  return put_text(out, n < 1 ? "" : part_of(text_with_parts(text, separator), separator, n), max);
}
