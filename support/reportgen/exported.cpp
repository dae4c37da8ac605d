// What programs that write export files need of a text.
#include "scriptcomp/bindings.h"

// `mark` is Q for a value that stands in quotes: those within are doubled. Else it is what parts the values
// of a line, and a value that holds it gets quotes of its own: it would count as two. So does one that begins
// with a quote.
static std::string export_text(const std::string& value, const std::string& mark) {
  const bool needs_quotes =
      mark != "Q" && !mark.empty() && (value.starts_with('"') || value.find(mark) != value.npos);
  std::string text = needs_quotes ? "\"" : "";
  for (const char c : value) {
    text += c;
    if (c == '"' && (mark == "Q" || needs_quotes)) text += c;
  }
  return needs_quotes ? text + '"' : text;
}

[[maybe_unused]] static const bool bound = zex_bind("export_text", export_text);
