// Numbers as texts. What is typed becomes the text of a fixed amount digit by digit: a figure never passes
// through a binary fraction on its way into the books.
#include <charconv>
#include <cmath>

#include "textops/item.h"
#include "textops/textops.h"

namespace {
// Powers of ten up to 1e22 are exact as doubles, so dividing by one adds no error beyond the
// rounding of the division.
constexpr double powers[] = {1,    1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8,  1e9,  1e10, 1e11,
                             1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};

// A decimal text taken apart. A whole part that no figure of ours can have reads as no number.
struct decimal {
  static constexpr int most = 40;
  char digits[2 * most];  // the whole part without leading zeros, then the places behind the point
  int whole = 0, places = 0;
  std::int64_t divisor = 0;  // of a fraction such as 1/2, else 0
  bool negative = false, found = false;
  const char* end;  // the first character that was not read

  // Reads sign, whole part, places, then a fraction's divisor or a minus behind, and leaves `end`
  // at the first character not taken. What isn't a number has no digits and so counts as 0 in the
  // functions that use its value.
  explicit decimal(const char* text) {
    const char* p = skip_blanks(text_or_empty(text));
    end = p;
    if (*p == '-' || *p == '+') negative = *p++ == '-';
    read_whole(p);
    if (*p == '.') read_places(p);
    if (!found || whole > most) {
      whole = places = 0;
      found = negative = false;
      return;
    }
    if (*p == '/' && !places) read_divisor(p);
    // A minus behind the number counts only if nothing but blanks follows in the item: "12.50-" is
    // negative, while "5-3" reads as 5 and stops at the minus.
    if (*p == '-' && !negative && at_end(*skip_blanks(p + 1))) {
      negative = true;
      p++;
    }
    end = p;
    // Zero never carries a sign, so "-0.00" and "0" compare as equal.
    if (std::all_of(digits, digits + whole + places, [](char c) { return c == '0'; })) negative = false;
  }

  std::int64_t whole_value() const {
    std::int64_t value = 0;
    std::from_chars(digits, digits + whole, value);
    return value;
  }

  double value() const {
    if (divisor)
      return (negative ? -1.0 : 1.0) * static_cast<double>(whole_value()) / static_cast<double>(divisor);
    char text[2 * most + 2];
    char* p = std::copy_n(digits, whole, text);
    *p++ = '.';
    p = std::copy_n(digits + whole, places, p);
    double v = 0;
    // Without digits the text would be a lone point, which can't be parsed; v then stays 0.
    if (whole + places) std::from_chars(text, p, v);
    return negative ? -v : v;
  }

 private:
  // Commas count only where reports print them: behind one to three digits, before each three.
  void read_whole(const char*& p) {
    // `group` counts the digits since the start or the last comma. "1,234,567" is read through; in
    // "12,34" and "1234,567" reading stops at the comma.
    int group = 0;
    bool commas = false;
    for (;; p++) {
      if (is_digit(*p)) {
        found = true;
        group++;
        if (whole || *p != '0') {
          // Digits beyond the array are counted but not kept, so that the constructor sees the
          // length and refuses the number.
          if (whole < most) digits[whole] = *p;
          whole++;
        }
      } else if (*p == ',' && group >= 1 && (group == 3 || (group < 3 && !commas)) && is_digit(p[1]) &&
                 is_digit(p[2]) && is_digit(p[3]) && !is_digit(p[4])) {
        commas = true;
        group = 0;
      } else {
        break;
      }
    }
  }
  void read_places(const char*& p) {
    for (p++; is_digit(*p); p++) {
      found = true;
      // Places beyond the fortieth are read but dropped. The test of `whole` keeps the index
      // inside the array when the whole part is too long.
      if (places < most && whole <= most) digits[whole + places++] = *p;
    }
  }
  void read_divisor(const char*& p) {
    std::int64_t value = 0;
    const char* q = p + 1;
    while (is_digit(*q) && value < 100'000'000'000'000'000) value = value * 10 + (*q++ - '0');
    // With the whole part held to 17 digits, num_text_scale_up can multiply it by up to 1e18 and
    // double it within 128 bits. When a divisor is refused, p stays at the slash, and so does
    // `end`.
    if (!value || is_digit(*q) || *q == '/' || whole > 17) return;  // 12/31/24 is no fraction
    divisor = value;
    p = q;
  }
};

using wide = unsigned __int128;

// The digits of a value, written backwards from `end`.
char* digits_before(char* end, wide value) {
  // Writes before it tests, so that 0 still gives one digit.
  do *--end = static_cast<char>('0' + static_cast<int>(value % 10));
  while (value /= 10);
  return end;
}

// Puts a number in place of the item; what follows a separator stays.
char* replace_number(char* text, std::string_view digits, int max) {
  const std::size_t old = item_of(text).size();
  // If the number doesn't fit, stars cover the old item at its old length.
  if (!splice(text, 0, old, digits, max)) std::memset(text, '*', old);
  return text;
}
}

// Reads the leading whole digits and stops at anything else: "12.9" gives 12. Numbers too large
// are held at the end of the 64-bit range.
std::int64_t num_text_to_long(const char* text) {
  const char* p = skip_blanks(text_or_empty(text));
  const bool negative = *p == '-';
  if (*p == '-' || *p == '+') p++;
  std::uint64_t value = 0;
  // The negative side reaches one further, down to INT64_MIN.
  const std::uint64_t limit = std::uint64_t{INT64_MAX} + negative;
  for (; is_digit(*p); p++) {
    const unsigned digit = *p - '0';
    // Tested before multiplying, so that `value` can't pass the limit or wrap.
    if (value > (limit - digit) / 10) {
      value = limit;
      break;
    }
    value = value * 10 + digit;
  }
  // Negated while unsigned, because the size of INT64_MIN has no positive signed counterpart.
  return static_cast<std::int64_t>(negative ? 0 - value : value);
}

int num_text_to_short(const char* text) {
  // The range covers signed and unsigned 16-bit numbers alike: -32768 to 65535.
  return static_cast<int>(std::clamp<std::int64_t>(num_text_to_long(text), INT16_MIN, UINT16_MAX));
}

double num_text_to_double(const char* text) {
  // Nearly every number: up to 15 digits, exact as a whole number, divided once.
  const char* p = text_or_empty(text);
  const bool negative = *p == '-';
  if (negative) p++;
  std::uint64_t value = 0;
  int count = 0, point = -1;
  // A sixteenth digit ends the loop and sends the text to the slower `decimal`, as do blanks in
  // front, commas and a plus sign.
  for (; count <= 15; p++) {
    if (is_digit(*p)) {
      value = value * 10 + (*p - '0');
      count++;
    } else if (*p == '.' && point < 0) {
      point = count;
    } else {
      break;
    }
  }
  if (count <= 15 && at_end(*p)) {
    // "12.50" becomes 1250 with point 2 of 4 digits, so it is divided by 100. Both numbers are
    // exact as doubles, so the result is rounded only once.
    const double v = static_cast<double>(value) / powers[point < 0 ? 0 : count - point];
    return negative && value ? -v : v;
  }
  return decimal(text).value();
}

char* num_long_to_text(std::int64_t v, char* out, int max) {
  char digits[24];
  return put_number(
      out, {digits, static_cast<std::size_t>(std::to_chars(digits, std::end(digits), v).ptr - digits)}, max);
}
char* num_ulong_to_text(std::uint32_t v, char* out, int max) { return num_long_to_text(v, out, max); }

// Sets a point into a whole number: with 2 decimals "12345" becomes "123.45" and "5" becomes
// "0.05". Text that isn't all digits behind an optional minus stays as it is.
char* num_text_scale_down(char* text, int decimals, int max) {
  std::string_view digits = without_blanks(item_of(text));
  const bool negative = !digits.empty() && digits[0] == '-';
  if (negative) digits.remove_prefix(1);
  if (digits.empty() || digits.size() > 40 || decimals < 1 || decimals > 40) return text;
  if (!std::all_of(digits.begin(), digits.end(), is_digit)) return text;
  char scaled[90];
  char* p = scaled;
  if (negative) *p++ = '-';
  const std::size_t places = decimals, before = digits.size() > places ? digits.size() - places : 0;
  if (before)
    p = std::copy_n(digits.data(), before, p);
  else
    *p++ = '0';
  *p++ = '.';
  for (std::size_t zeros = digits.size(); zeros < places; zeros++) *p++ = '0';
  p = std::copy(digits.begin() + before, digits.end(), p);
  return replace_number(text, {scaled, static_cast<std::size_t>(p - scaled)}, max);
}

// The way back: "123.45" with 2 decimals becomes "12345". Digits that fall off are rounded, halves
// away from zero. Blank text stays empty, while text that isn't a number becomes "0".
char* num_text_scale_up(char* text, int decimals, int max) {
  if (without_blanks(item_of(text)).empty()) return text_trim(text);
  decimals = std::clamp(decimals, 0, 18);
  const decimal number(text);
  char scaled[100];
  char *end = std::end(scaled), *p;
  if (number.divisor) {
    wide value = number.whole_value();
    for (int i = 0; i < decimals; i++) value *= 10;
    const wide divisor = number.divisor;
    // Adding half the divisor rounds, and doubling both sides keeps that half whole: 1/8 with 2
    // decimals is (200 + 8) / 16 = 13.
    p = digits_before(end, (value * 2 + divisor) / (divisor * 2));
  } else {
    const int length = number.whole + decimals;
    p = end - length;
    std::copy_n(number.digits, number.whole, p);
    for (int i = 0; i < decimals; i++)
      p[number.whole + i] = i < number.places ? number.digits[number.whole + i] : '0';
    *--p = '0';
    if (number.places > decimals && number.digits[length] >= '5') {
      char* last = end - 1;
      while (*last == '9') *last-- = '0';
      ++*last;
    }
    while (p < end - 1 && *p == '0') p++;
  }
  // Leading zeros are gone by now, so a first digit of 0 means the whole number is zero and gets
  // no minus.
  if (number.negative && *p != '0') *--p = '-';
  return replace_number(text, {p, static_cast<std::size_t>(end - p)}, max);
}

char* num_text_trim_zeros(char* text) {
  const std::string_view item = item_of(text);
  const std::size_t point = item.find('.');
  if (point == item.npos) return text;
  // The point itself stops the loop over the zeros. "12.50" keeps "12.5", "12.00" loses its point
  // too, and ".00" has nothing left and becomes "0".
  std::size_t keep = item.size();
  while (item[keep - 1] == '0') keep--;
  if (keep == point + 1) keep = point;
  if (!std::all_of(item.begin() + point + 1, item.end(), is_digit)) return text;
  splice(text, keep, item.size() - keep, keep ? "" : "0", INT32_MAX);
  return text;
}

char* num_double_to_text(double v, char* out, int max) {
  if (!std::isfinite(v)) v = 0;
  // The largest double has 309 digits before the point, so sign, point and six places fit with
  // ease.
  char digits[400];
  char* end = std::to_chars(digits, std::end(digits), v, std::chars_format::fixed, 6).ptr;
  // A tiny negative number also rounds to this text; the minus is then skipped.
  const bool minus_zero = std::string_view(digits, end - digits) == "-0.000000";
  return put_number(out, {digits + minus_zero, static_cast<std::size_t>(end - digits - minus_zero)}, max);
}

char* num_double_to_whole_text(double v, char* out, int max) {
  if (!std::isfinite(v)) v = 0;
  // 1.005 x 100 is a hair below 100.5: a half that only the binary fraction has lost counts as a half.
  if (std::fabs(v) < 1e12) return num_long_to_text(std::llround(v * (1 + 4e-16)), out, max);
  char digits[400];
  // From 1e12 on the digits are written straight from the double, as llround couldn't hold the
  // largest ones.
  char* end = std::to_chars(digits, std::end(digits), std::round(v), std::chars_format::fixed, 0).ptr;
  return put_number(out, {digits, static_cast<std::size_t>(end - digits)}, max);
}

// Gives 1 when `a` is the smaller, -1 when it is the larger and 0 when they are equal, the same
// direction as the key comparison.
int num_text_compare(const char* a, const char* b) {
  const decimal x(a), y(b);
  if (x.negative != y.negative) return x.negative ? 1 : -1;
  int order = 0;  // of the sizes, as memcmp
  if (x.divisor || y.divisor) {
    const double p = std::fabs(x.value()), q = std::fabs(y.value());
    order = (p > q) - (p < q);
  } else if (x.whole != y.whole) {
    // Leading zeros were dropped in reading, so more digits mean a larger number.
    order = x.whole - y.whole;
  } else {
    order = std::memcmp(x.digits, y.digits, x.whole);
    // Missing places count as zeros: 1.5 equals 1.50.
    for (int i = 0; !order && i < std::max(x.places, y.places); i++)
      order = (i < x.places ? x.digits[x.whole + i] : '0') - (i < y.places ? y.digits[y.whole + i] : '0');
  }
  if (x.negative) order = -order;
  return (order < 0) - (order > 0);
}

// A fraction such as 1/2 isn't accepted here, nor is a date, whose reading stops at the slash.
int text_is_number(const char* text) {
  const decimal number(text);
  return number.found && !number.divisor && at_end(*skip_blanks(number.end));
}

// "INV0012" gives 12 plus the hash of "INV", so numbers that follow one another behind the same
// front give results that do too. The sum wraps at 32 bits.
std::uint32_t num_docno_to_long(const char* text) {
  std::string_view item = item_of(text);
  while (!item.empty() && item.back() == ' ') item.remove_suffix(1);
  std::size_t start = item.size();
  while (start && is_digit(item[start - 1])) start--;
  std::uint32_t number = 0;
  for (char c : item.substr(start)) number = number * 10 + (c - '0');
  return number + hash_of(item.substr(0, start));
}

// An amount in words

namespace {
// add doesn't check the room. An amount has at most six groups of under 30 characters, each with a
// name of at most 13, and the cents, which stays well below 400.
struct words {
  char text[400];
  int length = 0;

  void add(std::string_view word) {
    length = static_cast<int>(std::copy(word.begin(), word.end(), text + length) - text);
  }

  // Takes 0 to 999. The empty first word lets 320 end after "Twenty", while 342 gives "Three
  // Hundred Forty-Two".
  void below_thousand(int n) {
    constexpr std::string_view small[] = {"",        "One",     "Two",       "Three",    "Four",
                                          "Five",    "Six",     "Seven",     "Eight",    "Nine",
                                          "Ten",     "Eleven",  "Twelve",    "Thirteen", "Fourteen",
                                          "Fifteen", "Sixteen", "Seventeen", "Eighteen", "Nineteen"};
    constexpr std::string_view tens[] = {"",      "",      "Twenty",  "Thirty", "Forty",
                                         "Fifty", "Sixty", "Seventy", "Eighty", "Ninety"};
    if (n >= 100) {
      add(small[n / 100]);
      add(n % 100 ? " Hundred " : " Hundred");
      n %= 100;
    }
    if (n >= 20) {
      add(tens[n / 10]);
      if (n % 10) add("-");
      n %= 10;
    }
    add(small[n]);
  }
};
}

// Writes the amount in words, or in figures if the words are longer than `max`. A negative amount
// gives an empty text.
char* num_amount_to_check_text(std::int64_t cents, char* out, int max) {
  if (cents < 0) return put_text(out, "", max);
  constexpr std::string_view groups[] = {" ",         " Thousand ", " Million ",
                                         " Billion ", " Trillion ", " Quadrillion "};
  const std::int64_t whole = cents / 100;
  words check;
  std::int64_t unit = 1'000'000'000'000'000;
  // A group of zero leaves out its name as well: 1,000,005 is "One Million Five". The blank in
  // groups[0] parts the last word from "and".
  for (int i = 5; i >= 0; i--, unit /= 1000)
    if (const int group = static_cast<int>(whole / unit % 1000)) {
      check.below_thousand(group);
      check.add(groups[i]);
    }
  if (!whole) check.add("Zero ");
  const char fraction[] = {
      'a', 'n', 'd', ' ', static_cast<char>('0' + cents / 10 % 10), static_cast<char>('0' + cents % 10),
      '/', '1', '0', '0'};
  check.add({fraction, sizeof fraction});
  if (check.length <= max) return put_text(out, {check.text, static_cast<std::size_t>(check.length)}, max);

  char digits[40], *p = std::end(digits);
  *--p = static_cast<char>('0' + cents % 10);
  *--p = static_cast<char>('0' + cents / 10 % 10);
  *--p = '.';
  std::int64_t rest = whole;
  // The first pass runs even for 0, so 7 cents show as "0.07"; 123456789 cents show as
  // "1,234,567.89".
  for (int n = 0; n == 0 || rest; n++, rest /= 10) {
    if (n && n % 3 == 0) *--p = ',';
    *--p = static_cast<char>('0' + rest % 10);
  }
  return put_number(out, {p, static_cast<std::size_t>(std::end(digits) - p)}, max);
}
