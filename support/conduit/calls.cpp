/*
 * Turns the text of a dealer's call into a function's name and a request record, and an answer
 * record with its messages back into text. After the first line, each line holds a field, an
 * occurrence, a value and a text, with tabs between them. take_line reads such a line and add_line
 * writes one, with escaping and the change between UTF-8 and our code page done in opposite order.
 */
#include "calls.h"

#include <charconv>
#include "alerts/alerts.h"
#include "platform/code_page.h"
#include "slotio/items.h"
#include "slotio/slotio.h"

namespace {

// Records use fields 1 to 98 here, so a line with field 99 can only be a message.
constexpr int last_field = 98, most_occurrences = 500, message_field = 99;
constexpr std::size_t longest_text = 2000;
constexpr unsigned char first_separator = 0xFD;

// What begins markup on our screens, or separates lines in our records, is only a sign to others.
std::string as_plain_words(std::string text) {
  std::erase_if(text, [](unsigned char c) { return c < ' ' || c >= first_separator; });
  std::ranges::replace(text, '{', '(');
  std::ranges::replace(text, '}', ')');
  // Each pass takes one bracket away, until no pair is left: "[[[" becomes "[".
  for (std::size_t at; (at = text.find("[[")) != text.npos;) text.erase(at, 1);
  return text;
}

std::string unescaped(std::string_view text) {
  std::string plain;
  for (std::size_t n = 0; n < text.size(); ++n) {
    // A backslash at the very end has nothing to escape and stays as it is.
    const bool escaped = text[n] == '\\' && n + 1 < text.size();
    const char c = escaped ? text[++n] : text[n];
    plain += !escaped ? c : c == 't' ? '\t' : c == 'n' ? '\n' : c;
  }
  return plain;
}

std::string escaped(const std::string& text) {
  std::string safe;
  for (const char c : text) {
    if (c == '\t' || c == '\n' || c == '\\') safe += '\\';
    safe += c == '\t' ? 't' : c == '\n' ? 'n' : c;
  }
  return safe;
}

// Takes what stands before the next `end` off the text.
std::string_view take_until(std::string_view& text, char end) {
  // Without an `end` the whole rest is taken, and the text is left empty.
  const std::size_t at = std::min(text.find(end), text.size());
  const std::string_view taken = text.substr(0, at);
  text.remove_prefix(std::min(at + 1, text.size()));
  return taken;
}

template <class Number>
bool read_number(std::string_view text, Number& n) {
  const char* const end = text.data() + text.size();
  const auto read = std::from_chars(text.data(), end, n);
  // The number must fill the whole part: "", "12x" and a number too large for its type are
  // refused.
  return read.ec == std::errc() && read.ptr == end;
}

// "14 TAB 2 TAB 0 TAB CRN4210"
bool take_line(std::string_view line, record_buffer* request) {
  int field = 0, occurrence = 0;
  std::int64_t value = 0;
  // The order matters: each take_until eats its part of the line, so the size tested last is that
  // of the text alone, still escaped.
  const bool is_sound = read_number(take_until(line, '\t'), field) &&
                        read_number(take_until(line, '\t'), occurrence) &&
                        read_number(take_until(line, '\t'), value) && field >= 1 && field <= last_field &&
                        occurrence >= 1 && occurrence <= most_occurrences && line.size() <= longest_text;
  if (!is_sound) return false;
  // Cleaned after unescaping, so that a line break written as an escape is dropped as well.
  const std::string text = as_plain_words(from_utf8(unescaped(line)));
  if (!text.empty()) occ_put_text2(request, field, occurrence, text.c_str());
  if (value) occ_put_value(request, field, occurrence, static_cast<mlDMA>(value));
  return true;
}

void add_line(std::string& answer, int field, int occurrence, mlDMA value, const std::string& text) {
  answer += std::to_string(field) + '\t' + std::to_string(occurrence) + '\t' +
            std::to_string(static_cast<std::int64_t>(value)) + '\t' + escaped(to_utf8(text)) + '\n';
}

}

dealer_call read_call(const std::string& text) {
  std::string_view rest = text;
  dealer_call call{std::string(take_until(rest, '\n')), record_ptr(rctmp())};
  for (int n = 2; !rest.empty(); ++n) {
    const std::string_view line = take_until(rest, '\n');
    if (line.empty() || take_line(line, call.request.get())) continue;
    call.request.reset();
    call.fault = "Line " + std::to_string(n) + " of the call can't be understood.";
    break;
  }
  return call;
}

std::string write_answer(const std::string& result, const record_buffer* answer,
                         const std::vector<std::string>& messages) {
  std::string text = result + '\n';
  for (int field = 1; answer && field <= last_field; ++field) {
    // A field may have more texts than values, or the other way round; the longer list decides.
    const int lines = std::max(occ_count(answer, field), occ_count_values(answer, field));
    for (int n = 1; n <= lines; ++n)
      add_line(text, field, n, occ_value(answer, field, n), text_in(answer, field, n));
  }
  int n = 0;
  for (const std::string& message : messages) {
    std::string plain = as_plain_text(message.c_str());
    while (plain.ends_with('\n')) plain.pop_back();
    // The messages are numbered from 1 as occurrences of their field, with value 0.
    add_line(text, message_field, ++n, 0, plain);
  }
  return text;
}
