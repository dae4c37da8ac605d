// What the text functions share: where an item ends, searching, and changing a text in place.
#pragma once
#include "platform/code_page.h"

constexpr char separator = '\xFF';

inline const char* text_or_empty(const char* text) { return text ? text : ""; }
inline bool at_end(char c) { return c == 0 || c == separator; }
inline bool is_digit(char c) { return c >= '0' && c <= '9'; }
inline const char* skip_blanks(const char* text) {
  while (*text == ' ') text++;
  return text;
}
inline const char* item_end(const char* text) {
  while (!at_end(*text)) text++;
  return text;
}
inline std::string_view item_of(const char* text) {
  text = text_or_empty(text);
  return {text, static_cast<std::size_t>(item_end(text) - text)};
}
inline std::string_view without_blanks(std::string_view text) {
  while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
  while (!text.empty() && text.back() == ' ') text.remove_suffix(1);
  return text;
}

struct exact {
  static unsigned char of(char c) { return static_cast<unsigned char>(c); }
};
struct any_case {
  static unsigned char of(char c) { return upper_case[static_cast<unsigned char>(c)]; }
};

template <class letters>
bool same_bytes(const char* a, const char* b, std::size_t n) {
  for (std::size_t i = 0; i < n; i++)
    if (letters::of(a[i]) != letters::of(b[i])) return false;
  return true;
}

// Offset of `what` in the bytes, -1 when it isn't there; an empty `what` is at the start.
template <class letters>
std::int64_t find_bytes(const char* in, std::int64_t length, const char* what, std::int64_t n) {
  if (n == 0) return 0;
  const unsigned char first = letters::of(*what);
  for (std::int64_t i = 0; i <= length - n; i++)
    if (letters::of(in[i]) == first && same_bytes<letters>(in + i + 1, what + 1, n - 1)) return i;
  return -1;
}

std::uint32_t hash_of(std::string_view item);

// Replaces `old` bytes at `at` by others that lie outside the text; what follows moves, other items too.
// False, and the text as it was, when the whole would pass `max`.
bool splice(char* text, std::size_t at, std::size_t old, std::string_view put, int max);

// Writes a whole text. A number that doesn't fit shows as '*': a cut one would be another number.
char* put_text(char* out, std::string_view text, int max);
char* put_number(char* out, std::string_view digits, int max);

// A text that a function reads while it changes another: copied aside when the two overlap.
class kept_apart {
 public:
  kept_apart(const char* text, const char* changed, int max) : text_(item_of(text)) {
    const std::less<const char*> before;
    if (before(text_.data(), changed + max + 1) && before(changed, text_.data() + text_.size() + 1)) {
      copy_ = text_;
      text_ = copy_;
    }
  }
  kept_apart(const kept_apart&) = delete;
  operator std::string_view() const { return text_; }

 private:
  std::string copy_;
  std::string_view text_;
};
