/*
 * Turns stored message text into what a reader sees. as_plain_text chains two steps: with_lines
 * makes the line ends uniform and cuts the length, then without_markup drops the marks but keeps
 * the words inside single braces. On that path backslashes stay, because without_markup needs them
 * to tell an escaped brace. with_backslashes prepares names and paths for the default with_lines,
 * which halves each pair again.
 */
#include "texts.h"

#include "alerts.h"

// The end of a group that opens at `at` with `depth` braces; npos when the braces don't balance.
static std::size_t group_end(const std::string& text, std::size_t at, int depth) {
  // The scan starts behind the opening braces. In `{a{b}c}` the inner brace lifts the depth to 2
  // and its end brings it back to 1, so the last brace is the one found.
  for (at += depth; at < text.size(); ++at) {
    if (text[at] == '{') ++depth;
    if (text[at] == '}' && !--depth) return at;
  }
  return std::string::npos;
}

std::string without_markup(const std::string& text) {
  std::string plain;
  for (std::size_t at = 0; at < text.size(); ++at) {
    const bool escaped = at && text[at - 1] == '\\';
    if (text.compare(at, 2, "[[") == 0 && text.find("]]", at) != std::string::npos) {
      at = text.find("]]", at) + 1;
    } else if (text.compare(at, 2, "{{") == 0 && !escaped && group_end(text, at, 2) != std::string::npos) {
      at = text.find('}', at) + 1;
    } else if (const std::size_t end =
                   text[at] == '{' && !escaped ? group_end(text, at, 1) : std::string::npos;
               end != std::string::npos) {
      const std::string words = text.substr(at + 1, end - at - 1);
      // `{Open;dd=x}` gives `Open`. Without a target rfind gives npos, and std::min then takes all
      // the words.
      const std::size_t target = words.rfind(";dd=");
      for (std::size_t n = 0; n < std::min(target, words.size()); ++n)
        if (target == words.npos || words.compare(n, 2, "\\;") != 0) plain += words[n];
      at = end;
    } else {
      plain += text[at];
    }
  }
  return plain;
}

std::string with_lines(const char* text, bool backslash_ends_line) {
  std::string lines;
  for (; text && *text && lines.size() < 4000; ++text) {
    if (*text == '\r' || *text == '\n' || *text == 0xFE) {
      if (*text == '\r' && text[1] == '\n') ++text;
      lines += '\n';
    } else if (*text == '\\' && backslash_ends_line) {
      const bool doubled = text[1] == '\\';
      text += doubled;
      lines += doubled ? '\\' : '\n';
    } else {
      lines += *text;
    }
  }
  return lines;
}

std::string with_backslashes(const std::string& typed) {
  std::string doubled;
  for (const char c : typed) doubled.append(c == '\\' ? 2 : 1, c);
  return doubled;
}

std::string without_padding(std::string lines) {
  // In a text of nothing but blanks npos + 1 is 0, so everything goes.
  lines.erase(lines.find_last_not_of(" \n") + 1);
  const std::size_t first = lines.find_first_not_of(" \n");
  if (first == std::string::npos) return "";
  // A single line loses its indent; the first of several keeps it, to stay aligned with the
  // others.
  return lines.substr(lines.find('\n', first) == std::string::npos ? first : lines.rfind('\n', first) + 1);
}

std::string as_plain_text(const char* text) { return without_markup(with_lines(text, false)); }
