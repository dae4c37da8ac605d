// The characters of each face:
//
//   BARCODE UPC      UPC-A, UPC-E, EAN-8 and EAN-13: guards, and digits in the form that each half needs,
//                    written out below
//   BARCODE 39       the characters of Code 39; an asterisk at both ends
//   BARCODE 128      values 1 to 94 are characters 33 to 126, 95 to 106 are 195 to 206, and 0 is 207
//   BARCODE PDF417   start, stop, separators, and letters that stand for five modules each, in lines that are
//                    three modules high; two in BARCODE PDF417 X2
//
// All is counted in modules, the width of the narrowest bar. What begins or ends a code has the blank margin
// with it that readers need.
#include "bars.h"

#include <cmath>

#include "glyphs.h"

namespace {

enum { none, retail, code_39, code_128, rows_of_3, rows_of_2 };

struct bar_symbol {
  char widths[24] = {};       // modules of bars and spaces in turn, '0' to '9'; begins with a bar
  int before = 0, after = 0;  // margins
  char digit = 0;             // written below the bars, or in the margin
  bool guard = false;         // reaches down between the digits
  bool both_ends = false;     // the same character begins and ends: only one of its margins is drawn

  int modules() const {
    int all = before + (both_ends ? 0 : after);
    for (const char* w = widths; *w; ++w) all += *w - '0';
    return all;
  }
};

// Retail codes: a digit has seven modules. In the left half a space comes first, and the widths of the even
// form are turned round.
constexpr const char* digit_widths[10] = {"3211", "2221", "2122", "1411", "1132",
                                          "1231", "1114", "1312", "1213", "3112"};

enum class bars_of_digit { none, odd, even, right };
constexpr struct {
  unsigned char first, last;  // the characters; they stand for the digits from `digit` on, -1: for none
  int digit;
  const char* front;
  bars_of_digit form;
  const char* back;
  int before, after;
} retail_characters[] = {
    {'t', 't', 0, "111", bars_of_digit::odd, "", 9, 0},  // UPC-A begins: its first digit stands in the margin
    {'!', ')', 1, "111", bars_of_digit::odd, "", 9, 0},
    {'R', '[', 0, "", bars_of_digit::right, "111", 0, 9},
    {'v', 'w', 0, "111", bars_of_digit::none, "", 9, 0},  // UPC-E
    {'x', '~', 0, "0111111", bars_of_digit::none, "", 0, 9},
    {161, 163, 7, "0111111", bars_of_digit::none, "", 0, 9},
    {'*', '3', 0, "111", bars_of_digit::none, "", 11, 0},  // EAN-13 begins; its first digit has no bars
    {'u', 'u', -1, "111", bars_of_digit::none, "", 7, 7},
    {'r', 'r', -1, "011111", bars_of_digit::none, "", 0, 0},  // the middle
    {'4', '=', 0, "", bars_of_digit::odd, "", 0, 0},
    {'H', 'Q', 0, "", bars_of_digit::even, "", 0, 0},
    {'>', 'G', 0, "", bars_of_digit::right, "", 0, 0},
};

bar_symbol retail_symbol(unsigned char c) {
  bar_symbol s;
  for (const auto& r : retail_characters) {
    if (c < r.first || c > r.last) continue;
    const int digit = r.digit + c - r.first;
    char* to = s.widths + std::strlen(std::strcpy(s.widths, r.front));
    if (r.form != bars_of_digit::none) {
      if (r.form != bars_of_digit::right && to == s.widths) *to++ = '0';  // no bar before the space
      for (int n = 0; n < 4; ++n) *to++ = digit_widths[digit][r.form == bars_of_digit::even ? 3 - n : n];
    }
    std::strcpy(to, r.back);
    s.before = r.before;
    s.after = r.after;
    s.both_ends = r.before && r.after;
    s.digit = r.digit < 0 ? '\0' : static_cast<char>('0' + digit);
    s.guard = *r.front || *r.back;
    break;
  }
  return s;
}

// Code 39: two of five bars are wide, and one of four spaces.
bar_symbol symbol_39(unsigned char c) {
  static constexpr const char* rows[] = {"1234567890", "ABCDEFGHIJ", "KLMNOPQRST", "UVWXYZ-. *"};
  static constexpr const char* wide_bars[] = {"10001", "01001", "11000", "00101", "10100",
                                              "01100", "00011", "10010", "01010", "00110"};
  static constexpr const char* wide_spaces[] = {"0100", "0010", "0001", "1000"};
  static constexpr struct {
    char c;
    const char* wide_spaces;
  } signs[] = {{'$', "1110"}, {'/', "1101"}, {'+', "1011"}, {'%', "0111"}};
  const char *bars = nullptr, *spaces = nullptr;
  for (int row = 0; row < 4 && c; ++row)
    if (const char* at = std::strchr(rows[row], c)) {
      bars = wide_bars[at - rows[row]];
      spaces = wide_spaces[row];
    }
  for (const auto& sign : signs)
    if (c == sign.c) {
      bars = "00000";
      spaces = sign.wide_spaces;
    }
  bar_symbol s;
  if (!bars) return s;
  for (int i = 0; i < 5; ++i) s.widths[2 * i] = bars[i] == '1' ? '3' : '1';
  for (int i = 0; i < 4; ++i) s.widths[2 * i + 1] = spaces[i] == '1' ? '3' : '1';
  s.widths[9] = '1';  // the gap to the next one
  if (c == '*') {
    s.before = s.after = 10;
    s.both_ends = true;
  }
  return s;
}

constexpr char widths_128[] =  // six for each value
    "212222222122222221121223121322131222122213122312132212221213221312231212112232122132122231113222123122"
    "123221223211221132221231213212223112312131311222321122321221312212322112322211212123212321232121111323"
    "131123131321112313132113132311211313231113231311112133112331132131113123113321133121313121211331231131"
    "213113213311213131311123311321331121312113312311332111314111221411431111111224111422121124121421141122"
    "141221112214112412122114122411142112142211241211221114413111241112134111111242121142121241114212124112"
    "124211411212421112421211212141214121412121111143111341131141114113114311411113411311113141114131311141"
    "4111312114122112142112322331112";

bar_symbol symbol_128(unsigned char c) {
  bar_symbol s;
  const int value = c == 207 ? 0 : c > 32 && c < 127 ? c - 32 : c >= 195 && c <= 206 ? c - 100 : -1;
  if (value < 0) return s;
  std::memcpy(s.widths, widths_128 + 6 * value, value == 106 ? 7 : 6);
  if (value >= 103 && value <= 105) s.before = 10;
  if (value == 106) s.after = 10;
  return s;
}

bar_symbol row_symbol(unsigned char c) {
  bar_symbol s;
  const auto put = [&](int bits, int count) {  // 1 is a bar; the first module is the highest bit
    char* to = s.widths;
    for (bool bar = true; count > 0; bar = !bar) {
      int width = 0;
      for (; count > 0 && (bits >> (count - 1) & 1) == bar; --count) ++width;
      *to++ = static_cast<char>('0' + width);
    }
  };
  if (c == '+') {
    put(0b1111111101010100, 16);
    s.before = 2;
  } else if (c == '*') {
    put(0b01, 2);
  } else if (c == '-') {
    put(0b11111101000101001, 17);
    s.after = 2;
  } else if (c >= 'A' && c <= 'F') {
    put(c - 'A', 5);
  } else if (c >= 'a' && c <= 'z') {
    put(c - 'a' + 6, 5);
  }
  return s;
}

bar_symbol symbol_of(int face, unsigned char c) {
  return face == retail     ? retail_symbol(c)
         : face == code_39  ? symbol_39(c)
         : face == code_128 ? symbol_128(c)
                            : row_symbol(c);
}

// At 24 points a module is a hundredth of an inch: two dots of a label printer, one of the screen.
int dots_of_module(int face, const font& f) {
  const double modules_high = face == rows_of_3 ? 3 : face == rows_of_2 ? 2 : 36;
  const double dots = f.height / modules_high;
  const int usual = std::max(static_cast<int>(face >= rows_of_3 ? dots : std::lround(dots)), 1);
  return std::max((usual * (f.percent_wide + 1) - 1) / 100, 1);  // 66 percent of three dots are two
}

constexpr const char* face_names[] = {
    "", "BARCODE UPC", "BARCODE 39", "BARCODE 128", "BARCODE PDF417", "BARCODE PDF417 X2"};

// Paints boxes and digits of a line that may stand on its side.
struct turned_line {
  device_context* dc;
  int x, y, quarters;
  const brush* ink;

  void bar(int left, int top, int width, int depth) const {
    switch (quarters) {
      case 0: return fill_box(dc, {x + left, y + top, width, depth}, ink);
      case 1: return fill_box(dc, {x + top, y - left - width, depth, width}, ink);
      case 2: return fill_box(dc, {x - left - width, y - top - depth, width, depth}, ink);
      default: return fill_box(dc, {x - top - depth, y + left, depth, width}, ink);
    }
  }
  void digit(int left, int top, char c) const {
    const int across[] = {left, top, -left, -top}, down[] = {top, -left, -top, left};
    put_text(dc, x + across[quarters], y + down[quarters], &c, 1);
  }
};

}

int bar_face(const char* name) {
  for (int face = retail; face <= rows_of_2; ++face)
    if (!std::strcmp(name, face_names[face])) return face;
  return none;
}

const char* name_of_bar_face(int face) { return face_names[face]; }

void measure_bars(int face, font& f) {
  font_metrics* const m = &f.metrics;
  const int module = dots_of_module(face, f);
  m->height = m->ascent = f.height;
  for (int c = 0; c < 256; ++c) {
    m->advance[c] = static_cast<std::uint16_t>(
        std::min(symbol_of(face, static_cast<unsigned char>(c)).modules() * module, 0xFFFF));
    m->widest = std::max<int>(m->widest, m->advance[c]);
  }
  m->average_width = 11 * module;
}

void paint_bars(device_context* dc, int face, const font& f, int x, int y, const char* text, int length) {
  const paint_scope together(dc);
  const int module = dots_of_module(face, f), quarters = (f.escapement + 450) / 900 % 4;
  const text_style style = style_of(dc);
  const turned_line line{dc, x, y, quarters, find_brush(style.ink)};
  if (style.opaque) {
    int width = 0;
    for (int i = 0; i < length; ++i) width += f.metrics.advance[static_cast<unsigned char>(text[i])];
    turned_line{dc, x, y, quarters, find_brush(style.paper)}.bar(0, 0, width, f.height);
  }

  // Digits are as high as ten modules, so that one fits under its seven.
  const int digits = face == retail ? std::min(10 * module, f.height / 2) : 0;
  font* const letters = digits ? find_font({.height = digits, .escapement = quarters * 900}) : nullptr;
  int at = 0;
  for (int i = 0; i < length; ++i) {
    const auto c = static_cast<unsigned char>(text[i]);
    const bar_symbol s = symbol_of(face, c);
    const int depth = !digits ? f.height : f.height - (s.guard ? digits / 2 : digits);
    int left = at + (s.both_ends && i ? 0 : s.before) * module;
    const int first = left;
    for (int n = 0; s.widths[n]; ++n) {
      const int width = (s.widths[n] - '0') * module;
      if (n % 2 == 0 && width) line.bar(left, 0, width, depth);
      left += width;
    }
    if (s.digit && letters) {
      const int wide = metrics_of(letters).advance[static_cast<unsigned char>(s.digit)];
      const int place = s.before  ? first - wide - 2 * module
                        : s.after ? left + 2 * module
                                  : first + (7 * module - wide) / 2;
      style_of(dc).face = letters;
      style_of(dc).opaque = false;
      style_of(dc).character_extra = 0;
      line.digit(place, f.height - digits, s.digit);
      style_of(dc) = style;
    }
    at += f.metrics.advance[c];
  }
}
