// The fonts that the company prints barcodes with, and the codes that are one line of bars.
#include "barcodes.h"

#include <set>

#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "keyin.h"
#include "pws.h"
#include "record/record.h"
#include "rightskit/rightskit.h"
#include "tables/defaults.h"
#include "textops/textops.h"

// "BARCODE UPC,36": the face, and its size where it isn't 24.
void set_barcode_fonts() {
  static constexpr struct {
    const char* keyword;
    barcode_kind kind;
  } settings[] = {{"UPC-A", UPC_A},       {"UPC-E", UPC_E},      {"EAN-8", EAN_8},
                  {"EAN-13", EAN_13},     {"CODE39", CODE_39},   {"CODE128", CODE_128},
                  {"CODEPDF417", PDF417}, {"2OF5", TWO_OF_FIVE}, {"POSTNET", POSTNET}};
  trace_scope trace(427);
  PWS* const task = current_pws();
  if (!task->keyin_block) ini_G_keyin();
  const int db = current_database();
  task->keyin_block->barcode_fonts_of = db + 1;
  const record_ptr company(db ? rcone(db, defaults::record) : nullptr);
  for (const auto& s : settings) {
    char value[100];
    if (!get_setting(company.get(), -1, s.keyword, value)) continue;
    barcode_font& font = task->keyin_block->barcode_fonts[s.kind];
    char* const comma = std::strchr(value, ',');
    if (comma) *comma = 0;
    text_copy_max(font.face, text_trim(value), 29);
    text_copy_max(font.size, comma ? text_trim(comma + 1) : "24", 3);
  }
}

const barcode_font& barcode_font_for(barcode_kind kind) {
  const PWS* task = current_pws();
  if (!task->keyin_block || task->keyin_block->barcode_fonts_of != current_database() + 1)
    set_barcode_fonts();
  return task->keyin_block->barcode_fonts[kind];
}

// Code 39 ------------------------------------------------------------------------------------------------

// Characters that the code lacks are written as a sign and a capital.
static std::string code_39(const std::string& data) {
  static constexpr struct {
    char from, to, sign, capital;
  } pairs[] = {{'!', ',', '/', 'A'}, {'/', '/', '/', 'O'}, {':', ':', '/', 'Z'},
               {';', '?', '%', 'F'}, {'@', '@', '%', 'V'}, {'[', '_', '%', 'K'},
               {'`', '`', '%', 'W'}, {'a', 'z', '+', 'A'}, {'{', '~', '%', 'P'}};
  std::string out;
  for (const char c : data) {
    if (c >= 0x80) return {};
    if (c < ' ' || c == 0x7F) continue;
    const auto* pair = std::find_if(std::begin(pairs), std::end(pairs),
                                    [&](const auto& p) { return c >= p.from && c <= p.to; });
    if (pair == std::end(pairs))
      out += c;
    else
      (out += pair->sign) += static_cast<char>(pair->capital + c - pair->from);
  }
  return out.empty() ? out : '*' + out + '*';
}

// UPC and EAN --------------------------------------------------------------------------------------------

// Digits have three forms: odd and even ones of the left half, and those of the right half.
static char odd(char digit) { return static_cast<char>('4' + digit - '0'); }
static char even(char digit) { return static_cast<char>('H' + digit - '0'); }
static char right(char digit) { return static_cast<char>('>' + digit - '0'); }

// Every second digit counts three times, the last one among them; the check digit fills up to a ten.
static char check_digit(const std::string& digits) {
  int sum = 0;
  for (std::size_t i = 0; i < digits.size(); ++i)
    sum += (digits[i] - '0') * ((digits.size() - i) % 2 ? 3 : 1);
  return static_cast<char>('0' + (10 - sum % 10) % 10);
}

static std::string upc_a(const std::string& d) {
  std::string out(1, d[0] == '0' ? 't' : static_cast<char>(' ' + d[0] - '0'));
  for (int i = 1; i <= 5; ++i) out += odd(d[i]);
  out += 'r';
  for (int i = 6; i <= 10; ++i) out += right(d[i]);
  return out + static_cast<char>('R' + check_digit(d) - '0');
}

// The six digits that are left when a number's zeros are left out. Empty: it hasn't got enough of them.
static std::string without_zeros(const std::string& d) {
  const auto zeros = [&](int from, int to) { return d.find_first_not_of('0', from) > std::size_t(to); };
  if (d[3] <= '2' && zeros(4, 7)) return {d[1], d[2], d[8], d[9], d[10], d[3]};
  if (zeros(4, 8)) return {d[1], d[2], d[3], d[9], d[10], '3'};
  if (zeros(5, 9)) return {d[1], d[2], d[3], d[4], d[10], '4'};
  if (zeros(6, 9) && d[10] >= '5') return {d[1], d[2], d[3], d[4], d[5], d[10]};
  return {};
}

// A screen that shows the code is painted often; the user is told once.
static void tell_too_long(const std::string& digits) {
  static thread_local std::set<std::string> told;
  if (told.insert(digits).second)
    show_alert(alert::refusal, "UPC-A code (product part) too long to print as UPC-E");
}

// Which of the six digits are even tells the check digit, and whether the number begins with 0 or 1. Six odd
// ones are no code at all: what can't be shortened must not be read as the number of zeros.
static std::string upc_e(const std::string& d) {
  static constexpr const char* parities[10] = {"eeeooo", "eeoeoo", "eeooeo", "eeoooe", "eoeeoo",
                                               "eooeeo", "eoooee", "eoeoeo", "eoeooe", "eooeoe"};
  const char check = check_digit(d);
  std::string digits = "000000", parity = "oooooo";
  if (d[0] <= '1') {
    const std::string shorter = without_zeros(d);
    if (shorter.empty()) tell_too_long(d);
    if (!shorter.empty() || check != check_digit(d[0] + std::string(10, '0'))) parity = parities[check - '0'];
    if (!shorter.empty()) digits = shorter;
  }
  std::string out(1, d[0] == '0' ? 'v' : 'w');
  for (int i = 0; i < 6; ++i) out += (parity[i] == 'e') == (d[0] != '1') ? even(digits[i]) : odd(digits[i]);
  return out + static_cast<char>(check <= '6' ? 'x' + check - '0' : 161 + check - '7');
}

static std::string ean_8(const std::string& d) {
  return {'u', odd(d[0]),   odd(d[1]),   odd(d[2]),   odd(d[3]),
          'r', right(d[4]), right(d[5]), right(d[6]), right(check_digit(d)),
          'u'};
}

// The first digit has no bars: it shows in which digits of the left half are even.
static std::string ean_13(const std::string& d) {
  static constexpr const char* parities[10] = {"oooooo", "ooeoee", "ooeeoe", "ooeeeo", "oeooee",
                                               "oeeooe", "oeeeoo", "oeoeoe", "oeoeeo", "oeeoeo"};
  std::string out(1, static_cast<char>('*' + d[0] - '0'));
  for (int i = 1; i <= 6; ++i) out += parities[d[0] - '0'][i - 1] == 'e' ? even(d[i]) : odd(d[i]);
  out += 'r';
  for (int i = 7; i <= 11; ++i) out += right(d[i]);
  return out + right(check_digit(d)) + 'u';
}

static std::string retail(const std::string& data, int options) {
  static constexpr struct {
    int option;
    std::size_t digits;
    std::string (*encode)(const std::string&);
  } codes[] = {{0x80, 11, upc_a}, {0x40, 11, upc_e}, {0x20, 7, ean_8}, {0x10, 12, ean_13}};
  for (const auto& code : codes) {
    if (!(options & code.option)) continue;
    const std::string digits = data.substr(0, code.digits);  // a check digit behind them is worked out anew
    const bool fits =
        digits.size() == code.digits && digits.find_first_not_of("0123456789") == std::string::npos;
    return fits ? code.encode(digits) : std::string();
  }
  return {};
}

// Code 128 -----------------------------------------------------------------------------------------------

// Set C takes two digits at once, set B any character. Each has a value that switches to it.
static std::string code_128(const std::string& data) {
  enum { set_c = 99, set_b = 100, start_b = 104, start_c = 105, stop = 106 };
  const std::size_t length = data.size();
  if (!length || std::any_of(data.begin(), data.end(), [](char c) { return c < ' ' || c >= 0x80; }))
    return {};
  std::vector<int> values;
  std::size_t at = 0;
  const auto digits = [&] { return std::min(data.find_first_not_of("0123456789", at), length) - at; };
  const auto put_one = [&] { values.push_back(data[at++] - ' '); };
  const auto put_pairs = [&] {
    for (std::size_t n = digits() / 2; n; --n, at += 2)
      values.push_back((data[at] - '0') * 10 + data[at + 1] - '0');
  };

  if (digits() == length && length % 2) {
    values.push_back(start_b);
    put_one();
    values.push_back(set_c);
    put_pairs();
  } else if (digits() >= 4 || digits() == length) {
    values.push_back(start_c);
    put_pairs();
    if (at < length) values.push_back(set_b);
  } else {
    values.push_back(start_b);
  }
  while (at < length) {
    if (digits() < 4) {
      put_one();
      continue;
    }
    values.push_back(set_c);
    put_pairs();
    if (at < length) values.push_back(set_b);
  }

  int sum = values[0];
  for (std::size_t i = 1; i < values.size(); ++i) sum += static_cast<int>(i) * values[i] % 103;
  values.push_back(sum % 103);
  values.push_back(stop);
  std::string out;
  for (const int v : values) out += static_cast<char>(!v ? 207 : v <= 94 ? v + 32 : v + 100);
  return out;
}

void barcode_encode(const char* data, char* out, int kind, int options) {
  *out = 0;
  if (kind == 8) {
    pdf417_encode(data, out, -1, -1, options);
    return;
  }
  const std::string text(data, strnlen(data, 1999));
  text_copy_max(out,
                (kind == 1   ? code_39(text)
                 : kind == 4 ? retail(text, options)
                 : kind == 7 ? code_128(text)
                             : std::string())
                    .c_str(),
                7999);
}
