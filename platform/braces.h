// In a report `{` and `}` begin and end commands, `\` takes a brace's meaning away, and `;` ends a link's
// text. Those that are text are bytes without a character of their own, which are shown as these signs.
#pragma once

constexpr char signs_of_commands[] = "{}\\;", letters_for_them[] = "\x8D\x8F\x81\x90";

constexpr char exchanged(char c, const char* from, const char* to) {
  for (; *from; ++from, ++to)
    if (c == *from) return *to;
  return c;
}
constexpr char as_letter(char c) { return exchanged(c, signs_of_commands, letters_for_them); }
constexpr char shown_as(char c) { return exchanged(c, letters_for_them, signs_of_commands); }
