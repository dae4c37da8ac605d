// The one table of characters. Texts are Windows-1252 inside and UTF-8 at the borders: file names, the
// clipboard, exchange files, fonts.
#pragma once
#include <array>
#include <cstdint>
#include <string>
#include <string_view>

// What each byte is in Unicode; the five bytes without a character stand for themselves.
extern const std::array<char16_t, 256> unicode_of;

std::string to_utf8(std::string_view text);
int put_utf8(char16_t c, char out[3]);  // bytes written, 1 to 3

// The byte of a Unicode character; '?' when there is none. The letters whose bytes separate items and lines
// in our texts come in as their nearest plain ones, so that no border lets a separator in.
unsigned char byte_of(char32_t c);
std::string from_utf8(std::string_view text);  // a broken sequence is taken byte by byte as Windows-1252
bool is_utf8(std::string_view text);           // sound, and with other letters than plain ones

// Upper case; the bytes from 0xFD up are separators and never letters.
constexpr std::array<unsigned char, 256> make_upper_case() {
  std::array<unsigned char, 256> table{};
  for (int c = 0; c < 256; c++) {
    const bool small = (c >= 'a' && c <= 'z') || (c >= 0xE0 && c <= 0xFC && c != 0xF7);
    table[c] = static_cast<unsigned char>(small ? c - 0x20 : c);
  }
  return table;
}
static constexpr std::array<unsigned char, 256> upper_case = make_upper_case();
