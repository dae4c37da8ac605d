// Day numbers, date keywords and times of day.
#include <chrono>

#include "global_record.h"
#include "textops/item.h"
#include "textops/textops.h"

namespace {
using namespace std::chrono;

constexpr sys_days day_zero = 1899y / December / 30;
// Day 61 is March 1, 1900, and 65535, the most that 16 bits hold, is June 4, 2079. Outside this
// range a day reads as 0, "no date".
constexpr std::int64_t first_day = 61, last_day = 65535;

// Takes 64 bits so that a sum out of range is caught here, before narrowing could turn it into
// another valid day.
std::uint16_t valid_day(std::int64_t day) {
  return day >= first_day && day <= last_day ? static_cast<std::uint16_t>(day) : 0;
}
// ok() must come first: sys_days would turn February 30 into a day in March instead of refusing
// it.
std::uint16_t number_of(year_month_day date) {
  return date.ok() ? valid_day((sys_days(date) - day_zero).count()) : 0;
}
year_month_day date_of(std::uint16_t day) { return day_zero + days(day); }

// Reads up to `most` digits; how many there were.
int read_digits(std::string_view* text, int most, int* value) {
  int n = 0;
  for (*value = 0; n < most && !text->empty() && is_digit(text->front()); n++) {
    *value = *value * 10 + (text->front() - '0');
    text->remove_prefix(1);
  }
  return n;
}

char* two_digits(char* out, unsigned value) {
  out[0] = static_cast<char>('0' + value / 10);
  out[1] = static_cast<char>('0' + value % 10);
  return out + 2;
}
}

// Reads month, day, year, with "/" or "-" between them or with nothing. Without marks the month
// and day need two digits each: "010524" is January 5, 2024. What can't be read gives 0.
std::uint16_t date_text_to_day(const char* text) {
  std::string_view rest = without_blanks(item_of(text));
  int month_number = 0, day_number = 0, year_number = 0;
  if (!read_digits(&rest, 2, &month_number) || rest.empty()) return 0;
  const char between = rest.front();
  const bool parts = between == '/' || between == '-';
  if (parts) rest.remove_prefix(1);
  const int day_digits = read_digits(&rest, 2, &day_number);
  if (parts) {
    // Both marks must be the same, so 1/5-24 is refused.
    if (!day_digits || rest.empty() || rest.front() != between) return 0;
    rest.remove_prefix(1);
  } else if (day_digits != 2) {
    return 0;
  }
  const int year_digits = read_digits(&rest, 4, &year_number);
  if (!rest.empty() || (year_digits != 2 && year_digits != 4)) return 0;
  // Two digits mean 1980 to 2079: 79 becomes 2079, 80 becomes 1980.
  if (year_digits == 2) year_number += year_number < 80 ? 2000 : 1900;
  return number_of(year(year_number) / month(month_number) / day(day_number));
}

char* date_day_to_mmddyy(std::uint16_t day, char* out) {
  char full[9];
  date_day_to_mmddyyyy(day, full);
  // Moves the last two digits and the closing zero over the century: "01052024" becomes "010524".
  // An invalid day has left `full` empty, with nothing behind it to move.
  if (*full) std::memmove(full + 4, full + 6, 3);
  return put_text(out, full, 6);
}

char* date_day_to_mmddyyyy(std::uint16_t day, char* out) {
  if (!valid_day(day)) return put_text(out, "", 8);
  const year_month_day date = date_of(day);
  const int y = static_cast<int>(date.year());
  char* p = two_digits(out, static_cast<unsigned>(date.month()));
  p = two_digits(p, static_cast<unsigned>(date.day()));
  *two_digits(two_digits(p, y / 100), y % 100) = 0;
  return out;
}

// [B|E][L|T|N][M|Y]: the first or last day of the last, this or next month or year; or TODAY. Then +n or -n.
std::uint16_t date_keyword_to_day(const char* text, std::uint16_t today) {
  std::string_view word = without_blanks(item_of(text));
  if (!word.empty() && word.front() == '[') {
    word.remove_prefix(1);
    // The closing bracket may be missing; what stands behind it is ignored.
    word = without_blanks(word.substr(0, word.find(']')));
  }
  if (word.empty()) return 0;
  if (is_digit(word.front())) {
    char date[12];
    // A word that begins with a digit is a typed date, at most as long as 12/31/2024.
    return word.size() > 10 ? 0 : date_text_to_day(put_text(date, word, 10));
  }
  if (!today) today = get_global_record()->today;
  if (!valid_day(today)) return 0;

  // TODAY fills all five letters and leaves no closing zero, so only the view with its length may
  // be read.
  char letters[5] = {};
  const std::size_t length = std::min(word.find_first_of("+- "), word.size());
  if (length > sizeof letters) return 0;
  for (std::size_t i = 0; i < length; i++) letters[i] = static_cast<char>(any_case::of(word[i]));
  const std::string_view name(letters, length);
  std::int64_t day = today;
  if (name != "TODAY") {
    if (length != 3) return 0;
    const std::size_t edge = std::string_view("BE").find(name[0]),
                      shift = std::string_view("LTN").find(name[1]);
    if (edge > 1 || shift > 2 || (name[2] != 'M' && name[2] != 'Y')) return 0;
    const year_month_day now = date_of(today);
    const bool months_asked = name[2] == 'M';
    // `start` is the first month of the current period and `next` that of the following one; both
    // are moved by -1, 0 or 1 periods for L, T or N.
    year_month start = now.year() / (months_asked ? now.month() : January);
    const year_month next = months_asked ? start + months(1) : start + years(1);
    const int away = static_cast<int>(shift) - 1;
    const auto moved = [=](year_month m) { return months_asked ? m + months(away) : m + years(away); };
    // The last day is the day before the next period begins, which spares any reckoning with month
    // lengths. On February 10, 2024, "ELM" moves March back to February 1 and takes one day off:
    // January 31.
    day = edge == 0 ? (sys_days(moved(start) / 1) - day_zero).count()
                    : (sys_days(moved(next) / 1) - day_zero).count() - 1;
  }

  word = without_blanks(word.substr(length));
  if (!word.empty()) {
    const bool back = word.front() == '-';
    if (!back && word.front() != '+') return 0;
    word = without_blanks(word.substr(1));
    int shift = 0;
    if (!read_digits(&word, 5, &shift) || !word.empty()) return 0;
    // Up to 99999 days may be added or taken off; valid_day then turns a sum out of range into 0.
    day += back ? -shift : shift;
  }
  return valid_day(day);
}

// Reads "9:30", "930", "9.30p" or "P 9:30" as minutes since midnight. The half of the day may
// stand before or behind, and the one before wins. Unreadable text gives 0, the same as midnight.
std::uint16_t time_text_to_minutes(const char* text) {
  std::string_view rest = without_blanks(item_of(text));
  const auto take_half = [&rest] {
    const char c = rest.empty() ? 0 : static_cast<char>(any_case::of(rest.front()));
    if (c != 'A' && c != 'P') return '\0';
    rest.remove_prefix(1);
    if (!rest.empty() && any_case::of(rest.front()) == 'M') rest.remove_prefix(1);
    rest = without_blanks(rest);
    return c;
  };
  char half = take_half();
  int hours = 0, minutes = 0;
  const int digits = read_digits(&rest, 4, &hours);
  if (!digits) return 0;
  // Three or four digits hold hours and minutes together: 930 is split into 9 and 30.
  if (digits > 2) {
    minutes = hours % 100;
    hours /= 100;
  } else if (!rest.empty() && (rest.front() == ':' || rest.front() == '.')) {
    rest.remove_prefix(1);
    if (!read_digits(&rest, 2, &minutes)) return 0;
  }
  rest = without_blanks(rest);
  const char behind = take_half();
  if (!half) half = behind;
  if (!rest.empty() || hours > 23 || minutes > 59) return 0;
  // 12a is midnight and 12p stays noon. Hours from 13 on are kept even with a "p".
  if (half == 'A' && hours == 12) hours = 0;
  if (half == 'P' && hours < 12) hours += 12;
  return static_cast<std::uint16_t>(hours * 60 + minutes);
}

// Writes five characters and a closing zero: 570 gives "0930a", 0 gives "1200a", 780 gives
// "0100p". Minutes beyond a day wrap round.
char* time_minutes_to_text(std::uint16_t minutes, char* out) {
  const unsigned hours = minutes / 60 % 24, shown = hours % 12 ? hours % 12 : 12;
  char* p = two_digits(two_digits(out, shown), minutes % 60);
  *p++ = hours < 12 ? 'a' : 'p';
  *p = 0;
  return out;
}
