/*
 * Converts text between a one-byte code page and UTF-8. Going out, a byte is looked up in a table
 * built at compile time and written as one to three bytes. Coming in, sequences are checked and
 * decoded, and their characters sought in the same numbering; those without a byte become a plain
 * letter or a question mark.
 */
#include "platform/code_page.h"

namespace {
// The bytes 0x80 to 0x9F; all others have the same number in Unicode.
constexpr char16_t middle[32] = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178,
};

constexpr std::array<char16_t, 256> make_unicode() {
  std::array<char16_t, 256> table{};
  for (int c = 0; c < 256; c++)
    table[c] = c >= 0x80 && c < 0xA0 ? middle[c - 0x80] : static_cast<char16_t>(c);
  return table;
}

// Length of a sound UTF-8 sequence at the start of `text` and its character; 0 when it is broken.
int read_utf8(std::string_view text, char32_t* c) {
  const unsigned char first = text[0];
  const int length = first < 0x80   ? 1
                     : first < 0xC2 ? 0
                     : first < 0xE0 ? 2
                     : first < 0xF0 ? 3
                     : first < 0xF5 ? 4
                                    : 0;
  // `text` must not be empty, as its first byte has been read by now. A sequence that the end cuts
  // off is broken, too.
  if (!length || text.size() < static_cast<std::size_t>(length)) return 0;
  constexpr unsigned char mask[] = {0, 0x7F, 0x1F, 0x0F, 0x07};
  *c = first & mask[length];
  for (int i = 1; i < length; i++) {
    const unsigned char next = text[i];
    if ((next & 0xC0) != 0x80) return 0;
    *c = *c << 6 | (next & 0x3F);
  }
  // Refuses characters written longer than needed: E0 80 80 gives 0, which is below 0x800.
  constexpr char32_t least[] = {0, 0, 0x80, 0x800, 0x10000};
  return *c < least[length] ? 0 : length;
}
}

// Without `extern` a constexpr variable would stay private to this source file.
extern constexpr std::array<char16_t, 256> unicode_of = make_unicode();

// Puts no zero behind the bytes: the length returned tells what counts. 0x20AC gives E2 82 AC.
int put_utf8(char16_t c, char out[3]) {
  if (c < 0x80) {
    out[0] = static_cast<char>(c);
    return 1;
  }
  if (c < 0x800) {
    out[0] = static_cast<char>(0xC0 | c >> 6);
    out[1] = static_cast<char>(0x80 | (c & 0x3F));
    return 2;
  }
  out[0] = static_cast<char>(0xE0 | c >> 12);
  out[1] = static_cast<char>(0x80 | (c >> 6 & 0x3F));
  out[2] = static_cast<char>(0x80 | (c & 0x3F));
  return 3;
}

std::string to_utf8(std::string_view text) {
  std::string out;
  out.reserve(text.size());
  for (unsigned char c : text) {
    char bytes[3];
    out.append(bytes, put_utf8(unicode_of[c], bytes));
  }
  return out;
}

unsigned char byte_of(char32_t c) {
  if (c < 0x80 || (c >= 0xA0 && c < 0xFD)) return static_cast<unsigned char>(c);
  // So the bytes 0xFD to 0xFF never come out of here.
  if (c == 0xFD || c == 0xFF) return 'y';
  if (c == 0xFE) return 't';
  for (int i = 0; i < 32; i++)
    if (middle[i] == c) return static_cast<unsigned char>(0x80 + i);
  return '?';
}

// Plain ASCII and empty text give false: they read alike either way.
bool is_utf8(std::string_view text) {
  bool has_others = false;
  for (char32_t c = 0; !text.empty();) {
    const int length = read_utf8(text, &c);
    if (!length) return false;
    has_others = has_others || length > 1;
    text.remove_prefix(length);
  }
  return has_others;
}

std::string from_utf8(std::string_view text) {
  std::string out;
  out.reserve(text.size());
  while (!text.empty()) {
    char32_t c = 0;
    const int length = read_utf8(text, &c);
    // A broken byte is taken as one of the code page, and reading goes on right behind it: E9
    // before a blank stays E9.
    out += static_cast<char>(length ? byte_of(c) : byte_of(unicode_of[static_cast<unsigned char>(text[0])]));
    text.remove_prefix(length ? length : 1);
  }
  return out;
}
