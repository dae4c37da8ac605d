// Where commands, braces and hidden parts lie in a marked-up text, and how its numbers are read.
#include "renderer.h"

// Groups ---------------------------------------------------------------------------------------------------

static bool closes(const char* at, const char* end, int open) {
  // `open` says how many braces before `at` wait to be closed. Braces within count too: behind one
  // brace, "a{b}" doesn't close it.
  for (; at < end; ++at) {
    if (*at == '{') ++open;
    if (*at == '}' && --open == 0) return true;
  }
  return false;
}

// `pair` must have two characters and `at` may not lie behind `end`. Gives null when there is
// none.
const char* find_pair(const char* at, const char* end, const char* pair) {
  return static_cast<const char*>(memmem(at, end - at, pair, 2));
}

// Besides both braces being closed, two closing ones must stand together: {{a}b} is no block.
bool opens_block(const char* at, const char* end) {
  return end - at >= 4 && at[0] == '{' && at[1] == '{' && closes(at + 2, end, 2) &&
         find_pair(at + 2, end, "}}");
}

// Stops at the first closing brace, even a single one. Without any it gives null, so callers check
// with opens_block first.
const char* end_of_commands(const char* block, const char* end) {
  return static_cast<const char*>(std::memchr(block, '}', end - block));
}

found_group next_group(const line_state& l, const char* at) {
  // Plain text, such as the bars of a barcode, has no groups.
  if (l.plain) return {group::end, l.end};
  for (; at < l.end; ++at) {
    const bool escaped = at > l.text && at[-1] == '\\';
    switch (*at) {
      case '{':
        if (escaped) break;
        if (at + 1 < l.end && at[1] == '{') {
          if (opens_block(at, l.end)) return {group::block, at};
          // Passes over the second brace too, or it would be tried as a single one.
          ++at;
        } else if (closes(at + 1, l.end, 1)) {
          return {group::brace, at};
        }
        break;
      case '}':
        // Without an open brace it's an ordinary character.
        if (l.braces) return {group::closing, at};
        break;
      case '\t': return {group::tab, at};
      case '[':
        if (!l.in_report && at + 1 < l.end && at[1] == '[' && find_pair(at + 2, l.end, "]]"))
          return {group::hidden, at};
        break;
      case ';':
        if (l.in_link && !escaped) return {group::cut, at};
        break;
      case '\\':
        // Reported by itself, ahead of the semicolon, which then counts as escaped and doesn't cut
        // the link.
        if (l.in_link && at + 1 < l.end && at[1] == ';') return {group::backslash, at};
        break;
    }
  }
  return {group::end, l.end};
}

const char* end_of_run(const line_state& l, const char* from) {
  const char* next = l.plain ? nullptr : find_pair(from, l.end, "{{");
  return next ? next : l.end;
}

char* remove_hidden(char* text) {
  char* open = std::strstr(text, "[[");
  while (open) {
    const char* close = std::strstr(open + 2, "]]");
    if (!close) break;
    // Moves the closing zero along. The search goes on from the same place, where the next hidden
    // part may now begin. One that isn't closed stays.
    std::memmove(open, close + 2, std::strlen(close + 2) + 1);
    open = std::strstr(open, "[[");
  }
  return text;
}

const char* skip_markup(const char* text, const char* at) {
  line_state l{};
  // The beginning is needed to see a backslash right before `at`.
  l.text = text;
  l.end = at + strnlen(at, longest_line);
  for (;;) {
    const found_group next = next_group(l, at);
    // The next group lies further on, so a caret may stand here.
    if (next.at != at) return at;
    if (next.kind == group::block) {
      at = std::min(end_of_commands(at, l.end) + 2, l.end);
    } else if (next.kind == group::hidden) {
      at = find_pair(at + 2, l.end, "]]") + 2;
    } else if (next.kind == group::brace) {
      ++at;
    } else {
      return at;
    }
  }
}

// Numbers --------------------------------------------------------------------------------------------------

// Whatever a text says, a length stays one that fits on the largest sheet.
constexpr int longest = 30000;

// Reads up to the first character that is no digit: "12.5" gives 12, an empty text 0. The cap
// applies at each digit, so a long row of digits can't overflow.
int number_of(const char* value) {
  const bool minus = *value == '-';
  int number = 0;
  for (value += minus || *value == '+'; *value >= '0' && *value <= '9'; ++value)
    number = std::min(number * 10 + *value - '0', longest);
  return minus ? -number : number;
}

// Gives the value times a power of ten: "-1.25" with two places is -125. Further decimals are cut
// off, not rounded.
int decimal_of(const char* value, int places) {
  // The sign is read here because number_of gives 0 for "-.5" and would lose it.
  const bool minus = *value == '-';
  int unit = 1;
  for (int i = 0; i < places; ++i) unit *= 10;
  // With four places the cap leads to 300,000,000 at most, which fits an int.
  int number = std::abs(number_of(value)) * unit;
  value += minus || *value == '+';
  while (*value >= '0' && *value <= '9') ++value;
  if (*value == '.')
    while ((unit /= 10) && *++value >= '0' && *value <= '9') number += (*value - '0') * unit;
  return minus ? -number : number;
}
