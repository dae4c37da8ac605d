// Values: how each kind is read as the others, and how they compare.
#include <charconv>
#include <cmath>
#include "platform/braces.h"
#include "program.h"
#include "rptout/rptout.h"
#include "textops/textops.h"

// Fractions are cut off, but not what only the binary form lacks: 1.15 * 100 is 115.
static std::int64_t whole_part(double real) {
  // This is 2^63, the first double past what 64 bits hold; INT64_MAX itself has no exact double.
  constexpr double beyond = 9223372036854775808.0, noise = 1e-7;
  if (std::isnan(real)) return 0;
  // Casting a real that doesn't fit is undefined, so this has to come before the cast; such values
  // end at the nearest limit.
  if (std::abs(real) >= beyond) return real < 0 ? INT64_MIN : INT64_MAX;
  // The noise points away from zero: 114.99999999999999 gives 115 and its negative gives -115,
  // while 2.5 still gives 2.
  return static_cast<std::int64_t>(real + std::copysign(noise, real));
}

zex_value zex_value::as_number() const {
  if (kind != is_text) return *this;
  // from_chars takes neither leading blanks nor a plus sign, so both are stepped over by hand.
  const char* at = text.c_str() + std::strspn(text.c_str(), " ");
  at += *at == '+';
  const char* const end = text.c_str() + text.size();
  std::int64_t number = 0;
  const auto [behind, error] = std::from_chars(at, end, number);
  // "12 bags" is 12. "12.5" stops at the point and is read again as a fraction, and so is a number
  // too long for 64 bits, which reports an error.
  if (error == std::errc() && *behind != '.') return number;
  double fraction = 0;
  // from_chars would read "inf" and "nan" too; the first character must belong to a number.
  if (std::strspn(at, "-.0123456789")) std::from_chars(at, end, fraction, std::chars_format::fixed);
  // "-inf" passes the test above and is caught here. Text without a number and "0.0" both become
  // the whole 0.
  return fraction != 0 && std::isfinite(fraction) ? zex_value(fraction) : zex_value(0);
}

std::int64_t zex_value::as_whole() const {
  // as_number gives back no text, so this calls itself once at most.
  return kind == is_whole ? whole : kind == is_real ? whole_part(real) : as_number().as_whole();
}

double zex_value::as_real() const {
  return kind == is_real ? real : kind == is_whole ? static_cast<double>(whole) : as_number().as_real();
}

std::string zex_value::as_text() const {
  if (kind == is_text) return text;
  if (kind == is_whole) return std::to_string(whole);
  constexpr int sure_digits = 15, most_decimals = 10;
  // A double is sure to about 15 digits: 1234567.25 has 7 before the point and gets 8 decimals.
  // Below 1 the logarithm is negative, or infinite for 0, so one digit is assumed.
  const int before_point = std::abs(real) < 1 ? 1 : static_cast<int>(std::log10(std::abs(real))) + 1;
  char digits[400];
  std::snprintf(digits, sizeof digits, "%.*f", std::clamp(sure_digits - before_point, 0, most_decimals),
                real);
  std::string shown = digits;
  // Without the point there are no decimals, and stripping zeros would make 100 a 1.
  if (shown.find('.') != std::string::npos) shown.erase(shown.find_last_not_of('0') + 1);
  if (shown.ends_with('.')) shown.pop_back();
  // A tiny negative rounds to "-0.0000000000", which is "-0" by now.
  return shown == "-0" ? "0" : shown;
}

std::string text_of(zex_program& p, const node* n) {
  zex_value v = value_of(p, n);
  return v.kind == zex_value::is_text ? std::move(v.text) : v.as_text();
}

std::string as_data(std::string typed) {
  std::ranges::transform(typed, typed.begin(), as_letter);
  return typed;
}

std::string as_typed(std::string text) {
  std::ranges::transform(text, text.begin(), shown_as);
  return text;
}

int clamped(zex_program& p, const node* n, int least, int most) {
  // The limits apply while the number still has 64 bits; narrowed first, 5000000000 would wrap.
  return static_cast<int>(std::clamp<std::int64_t>(whole_of(p, n), least, most));
}

bool is_true(const zex_value& v) { return v.kind == zex_value::is_whole ? v.whole != 0 : v.as_real() != 0; }

bool is_text_type(zex_type type) { return type == zex_type::text || type == zex_type::buffer; }

int size_of(zex_type type) {
  switch (type) {
    case zex_type::byte: return 1;
    case zex_type::word:
    case zex_type::day: return 2;
    case zex_type::lword:
    case zex_type::float32:
    case zex_type::link: return 4;
    case zex_type::doubleint:
    case zex_type::float64: return 8;
    default: return 0;
  }
}

// An lword holds 64 bits: record addresses pass through it.
zex_value converted(zex_value v, zex_type type) {
  switch (type) {
    case zex_type::text:
    case zex_type::buffer: return v.kind == zex_value::is_text ? std::move(v) : zex_value(v.as_text());
    case zex_type::float32:
    case zex_type::float64: return std::isfinite(v.as_real()) ? v.as_real() : 0.0;
    case zex_type::byte: return static_cast<std::uint8_t>(v.as_whole());
    // Casts wrap: 40000 becomes -25536 in a word and stays 40000 as a day; 300 in a byte is 44.
    case zex_type::word: return static_cast<std::int16_t>(v.as_whole());
    case zex_type::day: return static_cast<std::uint16_t>(v.as_whole());
    default: return v.as_whole();
  }
}

std::uint16_t day_of(const zex_value& v) {
  if (const auto day = day_number_in(v)) return *day;
  return date_keyword_to_day(v.as_text().substr(0, 40).c_str(), day_of_report());
}

// Day numbers of our time are below 0 in a word.
std::optional<std::uint16_t> day_number_in(const zex_value& v) {
  if (v.kind == zex_value::is_text) {
    // `sign` is 0 or 1. "-25536" is a day number; "", "+5" and "12.5" are not, and day_of tries
    // them as keywords.
    const std::size_t sign = v.text.starts_with('-'), digits = v.text.size() - sign;
    if (!digits || digits > 5 || v.text.find_first_not_of("0123456789", sign) != std::string::npos) return {};
  }
  const std::int64_t number = v.as_whole();
  // Signed and unsigned readings both pass, as -25536 and 40000 are the same 16 bits.
  if (number < INT16_MIN || number > UINT16_MAX) return {};
  return static_cast<std::uint16_t>(number);
}

int compare(const zex_value& a, const zex_value& b) {
  if (a.kind == zex_value::is_text && b.kind == zex_value::is_text) {
    // For blank text find_last_not_of gives npos, and npos + 1 wraps to 0: an empty view.
    const auto trimmed = [](std::string_view text) { return text.substr(0, text.find_last_not_of(' ') + 1); };
    const std::string_view left = trimmed(a.text), right = trimmed(b.text);
    const auto [x, y] = std::ranges::mismatch(left, right, {}, shown_as, shown_as);
    // One side has run out: "AB" against "ABC" gives 0 - 1, so the shorter comes first, and 1 - 1
    // is equality.
    if (x == left.end() || y == right.end()) return (y == right.end()) - (x == left.end());
    return static_cast<unsigned char>(shown_as(*x)) - static_cast<unsigned char>(shown_as(*y));
  }
  if (a.kind == zex_value::is_text || b.kind == zex_value::is_text)
    return compare(a.as_number(), b.as_number());
  // Whole numbers aren't compared as doubles, which can't tell 2^53 from 2^53 + 1.
  if (a.kind == zex_value::is_whole && b.kind == zex_value::is_whole)
    return (a.whole > b.whole) - (a.whole < b.whole);
  return (a.as_real() > b.as_real()) - (a.as_real() < b.as_real());
}
