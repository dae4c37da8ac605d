// What programs that write export files need of a text.
#include "scriptcomp/bindings.h"

// For files of kind Q a quote within a value is doubled. Braces are marked as letters: they begin no markup.
static std::string export_text(const std::string& value, const std::string& kind) {
  std::string text;
  for (const char c : value) {
    if (c == '{' || c == '}') text += '\\';
    text += c;
    if (c == '"' && kind == "Q") text += c;
  }
  return text;
}

[[maybe_unused]] static const bool bound = zex_bind("export_text", export_text);
