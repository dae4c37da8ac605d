// A program's text as words.
#pragma once

// Ends a compilation; it never leaves this library.
struct compile_error {
  int line;
  std::string cause;
};

struct token {
  enum kinds : std::uint8_t { name, number, text, sign, line_end, end } kind;
  int line;          // of the text, from 1
  std::string word;  // of a name in capitals, of a text without its quotes

  bool is(std::string_view what) const { return (kind == name || kind == sign) && word == what; }
  bool ends_line() const { return kind == line_end || kind == end; }
};

// Without tag columns and comments. Continued lines are joined; each line that is left has its line_end, and
// the last token is the end.
std::vector<token> read_tokens(std::string_view text);

std::vector<std::string> lines_of(std::string_view text);  // without their tag columns
