// Flag letters, numbers, days and times.
#include "bookkit.h"
#include <ctime>
#include <random>
#include "clock.h"
#include "corekit/corekit.h"
#include "global_record.h"
#include "textops/textops.h"

static bool is_digit(char c) { return c >= '0' && c <= '9'; }

// At most 32 letters, 31 commas and the NUL, which is where the 64 bytes come from. No flags give
// an empty text.
char* flags_to_text(std::uint32_t flags, char* out) {
  char* at = out;
  for (int bit = 0; bit < 32; ++bit) {
    if (!(flags >> bit & 1)) continue;
    if (at != out) *at++ = ',';
    *at++ = "0123456789ABCDEFGHIJKLMNOPQRSTUV"[bit];
  }
  *at = 0;
  return out;
}

std::uint32_t flags_from_text(const char* text) {
  std::uint32_t flags = 0;
  for (; text && *text && *text != 0xFF; ++text) {
    const char c = *text >= 'a' && *text <= 'z' ? *text - 32 : *text;
    if (is_digit(c)) flags |= 1u << (c - '0');
    if (c >= 'A' && c <= 'V') flags |= 1u << (c - 'A' + 10);
  }
  return flags;
}

// Works on a copy, so a number that would grow too long is left untouched. Nines at the end turn
// to zeros, and the character before them decides: `A99` becomes `A00`, and since A is no digit a
// 1 goes in behind it, `A100`. `number` needs room for `max` and a NUL.
int next_number_text(char* number, std::size_t max) {
  std::string next(number, text_length(number));
  next.resize(next.find_last_not_of(' ') + 1);
  std::size_t at = next.size();
  while (at && next[at - 1] == '9') next[--at] = '0';
  if (at && is_digit(next[at - 1]))
    ++next[at - 1];
  else
    next.insert(next.begin() + at, '1');
  if (next.size() > max) return 0;
  std::memcpy(number, next.c_str(), next.size() + 1);
  return 1;
}

// Weights run 3, 1, 3, 1 leftwards from the place before the last. `12340` sums 12 + 3 + 6 + 1 =
// 22, so its last place becomes 8. The outer remainder turns a 10 into 0.
void put_check_digit(char* number) {
  const int length = text_length(number);
  if (length < 2) return;
  int sum = 0;
  for (int at = length - 2, weight = 3; at >= 0; --at, weight = 4 - weight)
    if (is_digit(number[at])) sum += weight * (number[at] - '0');
  number[length - 1] = static_cast<char>('0' + (10 - sum % 10) % 10);
}

char* random_number_text(char* out, int width, const char* low, const char* high) {
  static std::atomic<std::int64_t> drawn_last{-1};
  constexpr int most_digits = 18;
  std::int64_t widest = 0;
  // Width 4 gives 9999. The count stops at 18 because 19 nines don't fit into 64 bits.
  for (int n = std::min(width, most_digits); n > 0; --n) widest = widest * 10 + 9;
  const std::int64_t from = std::clamp<std::int64_t>(text_to_int64(low), 0, widest);
  const std::int64_t to = std::clamp(text_to_int64(high), from, widest);
  std::random_device source;
  std::int64_t drawn;
  // A repeat is drawn again, unless the bounds leave a single number, where that would never end.
  // The last draw is shared by all callers in the process.
  do drawn = std::uniform_int_distribution(from, to)(source);
  while (drawn_last.exchange(drawn) == drawn && from < to);
  // With `low` as `0100`, a draw of 250 is written `0250`.
  std::snprintf(out, width + 1, "%0*lld", std::min(text_length(low), width), static_cast<long long>(drawn));
  return out;
}

static std::tm local_time(std::time_t moment) {
  std::tm local{};
  localtime_r(&moment, &local);
  return local;
}

std::uint16_t day_of(std::time_t moment) {
  const std::tm then = local_time(moment);
  char date[12];
  std::strftime(date, sizeof date, "%m%d%Y", &then);
  return date_text_to_day(date);
}

std::uint16_t today() {
  // A day set in the global record goes before the clock's; time_of_day follows the clock in
  // either case.
  const std::uint16_t day = get_global_record()->today;
  return day ? day : day_of(std::time(nullptr));
}

std::uint16_t time_of_day() {
  const std::tm now = local_time(std::time(nullptr));
  return static_cast<std::uint16_t>(now.tm_hour * 60 + now.tm_min);
}

const char* time_text() {
  thread_local char text[12];
  return time_minutes_to_text(time_of_day(), text);
}

int date_accepted(const char* date) { return date_text_to_day(date) != 0; }

// Gives the bit itself, 128 when set, so test it against 0 and not 1.
int seed_mode() { return get_global_record()->seed_mode & 0x80; }
