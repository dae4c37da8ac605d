/*
 * Turns a program's text into the tokens that the compiler walks through by index. lines_of cuts
 * the text into trimmed lines, and token_reader moves one pointer through them, choosing by the
 * next character what to read. A text in quotes may itself go on to the next line, so line and
 * pointer are shared by all its methods. Once a line is complete, two repairs are tried on its
 * tokens before its line_end is added. Apart from this, script_match_pair works on plain text and
 * finds where a bracket or quote closes.
 */
#include "tokens.h"

#include <span>
#include "scriptcomp.h"
#include "textops/textops.h"

// A tag is ten characters wide, from { to }. Empty lines are kept, so that places in the list
// still match line numbers.
std::vector<std::string> lines_of(std::string_view text) {
  constexpr std::size_t tag_width = 10;
  std::vector<std::string> lines;
  while (!text.empty()) {
    std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    if (line.size() >= tag_width && line[0] == '{' && line[tag_width - 1] == '}')
      line.remove_prefix(tag_width);
    // On a blank line nothing is found, and npos + 1 is 0, which leaves it empty.
    line = line.substr(0, line.find_last_not_of(" \t\r") + 1);
    lines.emplace_back(line.substr(std::min(line.find_first_not_of(" \t"), line.size())));
  }
  return lines;
}

namespace {

bool is_digit(char c) { return c >= '0' && c <= '9'; }

bool in_name(char c) {
  return (c < 128 && std::isalnum(c)) || c == '_' || (c >= 128 && c <= 154) || (c >= 160 && c <= 165) ||
         (c >= 224 && c <= 239);
}

struct token_reader {
  std::vector<std::string> lines;
  std::vector<token> tokens;
  int line = 0;
  const char* at = "";

  bool next_line() {
    if (line == static_cast<int>(lines.size())) return false;
    at = lines[line++].c_str();
    return true;
  }

  void add(token::kinds kind, std::string word) { tokens.push_back({kind, line, std::move(word)}); }

  void read_text() {
    std::string text;
    // A doubled quote stands for one: \"a\"\"b\" gives a\"b.
    for (++at; *at != '"' || at[1] == '"';) {
      // An & at the end of a line carries the text on to the next. Blanks around the break are
      // gone, since lines_of has trimmed both lines.
      if (*at == '&' && !at[1] && next_line()) continue;
      if (!*at) throw compile_error{line, "a closing quote is missing"};
      text += *at;
      at += *at == '"' ? 2 : 1;
    }
    ++at;
    add(token::text, text);
  }

  void read_number() {
    const char* const first = at;
    while (is_digit(*at)) ++at;
    if (*at == '.') at += 1 + std::strspn(at + 1, "0123456789");
    // The L stays in the word, but only if the name ends there: 10L is one token, 10LB is 10 and
    // LB.
    if ((*at == 'L' || *at == 'l') && !in_name(at[1])) ++at;
    add(token::number, in_capitals({first, at}));
  }

  void read_name() {
    const char* const first = at;
    while (in_name(*at)) ++at;
    add(token::name, in_capitals({first, at}));
  }

  void read_sign() {
    int length = 1;
    for (const char* pair : {"??", "==", "<=", ">=", "<<", ">>", "->"})
      if (at[0] == pair[0] && at[1] == pair[1]) length = 2;
    add(token::sign, {at, at + length});
    at += length;
  }

  void read_line() {
    for (;;) {
      at += std::strspn(at, " \t");
      if (!*at || *at == '!') return;
      if (*at == '"')
        read_text();
      else if (is_digit(*at) || (*at == '.' && is_digit(at[1])))
        read_number();
      else if (in_name(*at))
        read_name();
      else
        read_sign();
    }
  }

  // Generated programs keep the record behind a subtotal's link with a line whose bracket stands in the wrong
  // place:   ofd_str(1) = find_dma(x)): old(ofd_str(1,0)
  void mend_kept_link(std::size_t first) {
    // The empty words stand for any number.
    constexpr std::string_view tail[] = {")", ")", ":", "OLD", "(", "OFD_STR", "(", "", ",", "", ")"};
    if (tokens.size() < first + std::size(tail) || !tokens[first].is("OFD_STR")) return;
    const auto from = tokens.end() - std::size(tail);
    for (std::size_t n = 0; n < std::size(tail); ++n)
      if (tail[n].empty() ? from[n].kind != token::number : !from[n].is(tail[n])) return;
    // Moves the second bracket behind the first number, which gives   find_dma(x):
    // old(ofd_str(1),0)
    std::rotate(from + 1, from + 2, from + 8);
  }

  // For the journal's index by account they also count two places to a line. It has one.
  void drop_halved_line(std::size_t first) {
    constexpr std::string_view halving[] = {"_SUBFIELD", "=", "(", "_SUBFIELD", "+", "1", ")", "/", "2"};
    if (std::ranges::equal(std::span(tokens).subspan(first), halving, {}, &token::word)) tokens.resize(first);
  }

  void read() {
    std::size_t first = 0;
    while (next_line()) {
      const std::size_t before = tokens.size();
      read_line();
      // The & is dropped and `first` stays, so the next line's tokens join this one's. An empty
      // line after it ends the joined line.
      if (tokens.size() > before && tokens.back().is("&")) {
        tokens.pop_back();
      } else if (tokens.size() > first) {
        mend_kept_link(first);
        drop_halved_line(first);
        add(token::line_end, "");
        first = tokens.size();
      }
    }
    add(token::end, "");
  }
};

}

std::vector<token> read_tokens(std::string_view text) {
  token_reader reader{lines_of(text)};
  reader.read();
  return std::move(reader.tokens);
}

// Returns the length up to and including the closing sign, or 0 if there is none: 7 for (a(b)c).
// Brackets inside quotes don't count.
int script_match_pair(const char* text) {
  const char closing = *text == '(' ? ')' : *text == '[' ? ']' : *text;
  if (!closing) return 0;
  int depth = 0;
  bool quoted = false;
  for (const char* at = text + 1; *at; ++at) {
    if (*at == closing && !quoted && !depth) return static_cast<int>(at - text) + 1;
    if (*at == '"') quoted = !quoted;
    if (quoted || closing == '"') continue;
    if (*at == '(' || *at == '[') ++depth;
    if ((*at == ')' || *at == ']') && depth) --depth;
  }
  return 0;
}
