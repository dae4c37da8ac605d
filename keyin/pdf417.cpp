// PDF417 (ISO/IEC 15438): a text becomes codewords, 0 to 928, and these rows of bars.
#include <cmath>

#include "barcodes.h"
#include "textops/textops.h"

namespace {

constexpr int most_codewords = 928;
enum latch { to_text = 900, to_bytes = 901, to_digits = 902, one_byte = 913, to_sixes = 924 };
using codewords = std::vector<int>;

// "\R" and "\N" are line breaks, and so is "\R\N".
std::string with_line_breaks(const char* data) {
  std::string out;
  const auto is = [](const char* at, char letter) { return *at == '\\' && (at[1] & ~0x20) == letter; };
  for (const char* at = data; *at && at < data + 1999;) {
    if (!is(at, 'R') && !is(at, 'N')) {
      out += *at++;
      continue;
    }
    at += is(at, 'R') && is(at + 2, 'N') ? 4 : 2;
    out += "\r\n";
  }
  return out;
}

// Segments -----------------------------------------------------------------------------------------------

enum class content { digits, text, bytes };
struct segment {
  content kind;
  std::size_t length;
};

content kind_of(char c) {
  if (c >= '0' && c <= '9') return content::digits;
  return c == '\t' || c == '\r' || c == '\n' || (c >= ' ' && c < 0x7F) ? content::text : content::bytes;
}

void join_alike(std::vector<segment>& all) {
  std::vector<segment> joined;
  for (const segment& s : all)
    if (!joined.empty() && joined.back().kind == s.kind)
      joined.back().length += s.length;
    else
      joined.push_back(s);
  all.swap(joined);
}

// A few digits between other characters aren't worth a change of the mode.
std::vector<segment> segments_of(const std::string& data) {
  std::vector<segment> all;
  for (const char c : data) all.push_back({kind_of(c), 1});
  join_alike(all);
  for (std::size_t i = 1; i < all.size(); ++i) {
    segment& s = all[i];
    if (s.kind != content::digits) continue;
    const bool last = i + 1 == all.size(), behind_text = all[i - 1].kind == content::text,
               before_text = !last && all[i + 1].kind == content::text;
    const std::size_t worth = behind_text ? (last ? 7 : before_text ? 8 : 5) : last ? 2 : before_text ? 0 : 4;
    if (s.length < worth) s.kind = all[i - 1].kind;
  }
  join_alike(all);
  if (const std::size_t n = all.size(); n > 1 && all[n - 1].kind == content::text && all[n - 1].length == 1 &&
                                        all[n - 2].kind == content::bytes) {
    all[n - 1].kind = content::bytes;
    join_alike(all);
  }
  return all;
}

// Texts: two values, 0 to 29, make a codeword. Each of four sets holds some of the characters.
enum set { alpha, lower, mixed, punctuation, sets };
constexpr const char* held[sets] = {"ABCDEFGHIJKLMNOPQRSTUVWXYZ ", "abcdefghijklmnopqrstuvwxyz ",
                                    "0123456789&\r\t,:#-.$/+%*=^\xFF ", ";<>@[\\]_`~!\r\t,:\n-.$/\"|*()?{}'"};

int value_in(int which, char c) {
  const char* at = std::strchr(held[which], c);
  return at ? static_cast<int>(at - held[which]) : -1;
}

void put_text_codewords(codewords& out, const std::string& text) {
  static constexpr int switches[sets][sets][2] = {{{}, {27, -1}, {28, -1}, {28, 25}},
                                                  {{28, 28}, {}, {28, -1}, {28, 25}},
                                                  {{28, -1}, {27, -1}, {}, {25, -1}},
                                                  {{29, -1}, {29, 27}, {29, 28}, {}}};
  constexpr int next_is_capital = 27, next_is_punctuation = 29;
  std::vector<int> values;
  int now = alpha;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (value_in(now, c) < 0) {
      int first = -1, both = -1;  // sets that hold the character, and also the next one
      for (int s = sets - 1; s >= 0; --s) {
        if (value_in(s, c) < 0) continue;
        first = s;
        if (i + 1 < text.size() && value_in(s, text[i + 1]) >= 0) both = s;
      }
      if (both < 0 && now == lower && value_in(alpha, c) >= 0) {
        values.insert(values.end(), {next_is_capital, value_in(alpha, c)});
        continue;
      }
      if (both < 0 && value_in(punctuation, c) >= 0) {
        values.insert(values.end(), {next_is_punctuation, value_in(punctuation, c)});
        continue;
      }
      const int to = both >= 0 ? both : first;
      for (const int v : switches[now][to])
        if (v >= 0) values.push_back(v);
      now = to;
    }
    values.push_back(value_in(now, c));
  }
  if (values.size() % 2) values.push_back(29);
  for (std::size_t i = 0; i < values.size(); i += 2) out.push_back(30 * values[i] + values[i + 1]);
}

// Six bytes are five codewords of base 900; what is left over stays as it is.
void put_byte_codewords(codewords& out, const std::string& bytes) {
  std::size_t at = 0;
  for (; at + 6 <= bytes.size(); at += 6) {
    std::uint64_t number = 0;
    for (int i = 0; i < 6; ++i) number = number << 8 | static_cast<unsigned char>(bytes[at + i]);
    out.resize(out.size() + 5);
    for (int i = 1; i <= 5; ++i, number /= 900) out[out.size() - i] = static_cast<int>(number % 900);
  }
  for (; at < bytes.size(); ++at) out.push_back(static_cast<unsigned char>(bytes[at]));
}

void put_digit_codewords(codewords& out, const std::string& digits) {
  for (std::size_t at = 0; at < digits.size(); at += 44) {
    char number[50];
    std::snprintf(number, sizeof number, "1%s", digits.substr(at, 44).c_str());
    codewords group;
    while (*number) {
      int part = 900;
      digits_divide(number, number, &part);
      group.push_back(part);
    }
    out.insert(out.end(), group.rbegin(), group.rend());
  }
}

codewords codewords_of(const std::string& data) {
  codewords out;
  std::size_t at = 0;
  content before = content::text;
  for (const segment& s : segments_of(data)) {
    const std::string part = data.substr(at, s.length);
    at += s.length;
    if (s.kind == content::text) {
      if (!out.empty()) out.push_back(to_text);
      put_text_codewords(out, part);
    } else if (s.kind == content::digits) {
      out.push_back(to_digits);
      put_digit_codewords(out, part);
    } else {
      // Readers know the mark for a single byte only among texts.
      out.push_back(s.length == 1 && before == content::text ? one_byte : s.length % 6 ? to_bytes : to_sixes);
      put_byte_codewords(out, part);
    }
    before = s.kind;
  }
  return out;
}

// Reed-Solomon codes over the numbers modulo 929, for which 3 generates all others.
codewords correction_of(const codewords& data, int count) {
  codewords factors(count + 1);  // of (x - 3)(x - 9)(x - 27)..., the highest power first
  factors[0] = 1;
  for (int i = 1, root = 3; i <= count; ++i, root = root * 3 % 929)
    for (int j = i; j >= 1; --j) factors[j] = (factors[j] + (929 - root) * factors[j - 1]) % 929;
  codewords rest(count + 1);
  for (const int d : data) {
    const int lead = (d + rest[0]) % 929;
    for (int j = 0; j < count; ++j) rest[j] = (rest[j + 1] + (929 - lead) * factors[j + 1]) % 929;
  }
  rest.pop_back();
  for (int& r : rest) r = (929 - r) % 929;
  return rest;
}

}

void digits_divide(const char* digits, char* quotient, int* number) {
  const int divisor = *number;
  int rest = 0;
  bool begun = false;
  for (; *digits; ++digits) {
    rest = rest * 10 + *digits - '0';
    const int digit = rest / divisor;
    rest %= divisor;
    begun |= digit != 0;
    if (begun) *quotient++ = static_cast<char>('0' + digit);
  }
  *quotient = 0;
  *number = rest;
}

int pdf417_encode(const char* data, char* out, int columns, int level, int row_height) {
  *out = 0;
  codewords all = codewords_of(with_line_breaks(data));
  const int count = static_cast<int>(all.size());
  if (!count) return 0;
  if (count > most_codewords) return 2;

  if (level < 0) level = count < 41 ? 2 : count <= 160 ? 3 : count <= 320 ? 4 : 5;
  level = std::min(level, 8);
  const int wanted_level = level;
  const auto corrections = [&] { return 2 << level; };
  const auto total = [&] { return count + corrections() + 1; };
  if (columns < 1) {
    const double half_height = std::max(row_height, 1) * 0.5;
    columns = static_cast<int>((std::sqrt(204.0 * total() + 4761) - 69) / (38 / half_height) + 0.5);
  }
  columns = std::clamp(columns, 1, 30);
  int rows;
  for (;; ++columns) {
    const auto rows_needed = [&] { return (total() + columns - 1) / columns; };
    while (columns * (rows = rows_needed()) > most_codewords) {
      if (level <= 1) return 2;
      --level;
    }
    if (rows <= 90) break;
  }
  rows = std::max(rows, 3);

  all.resize(columns * rows - corrections() - 1, to_text);  // a change to texts says nothing: it fills up
  all.insert(all.begin(), static_cast<int>(all.size()) + 1);
  const codewords correction = correction_of(all, corrections());
  all.insert(all.end(), correction.begin(), correction.end());

  std::string lines;
  for (int row = 0; row < rows; ++row) {
    const int cluster = row % 3, a = row / 3 * 30;
    const int sides[3] = {a + (rows - 1) / 3, a + 3 * level + (rows - 1) % 3, a + columns - 1};
    const auto put = [&](int codeword) { lines.append(pdf417_letters(cluster, codeword), 3) += '*'; };
    lines += "+*";
    put(sides[cluster]);
    for (int i = 0; i < columns; ++i) put(all[row * columns + i]);
    put(sides[(cluster + 2) % 3]);
    lines += "-\r\n";
  }
  text_copy_max(out, lines.c_str(), 7999);
  return level < wanted_level ? 10 : 0;
}
