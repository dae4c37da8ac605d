/*
 * Works out crop years from the company's year end, and turns typed ship dates into a first and a
 * last day. Days are plain numbers with 0 for none; day_of and calendar lead them to month, day
 * and year and back by way of text. ship_date_day tries the whole text as one date through
 * read_date, and splits it at a dash when that fails. Texts must be in capitals before they reach
 * read_date, as the words are compared that way.
 */
#include "seasons.h"

#include <sstream>
#include "bookkit/bookkit.h"
#include "tables/defaults.h"
#include "textops/textops.h"

namespace {
struct calendar_day {
  int month, day, year;
};

// A day that the calendar doesn't have, such as April 31, gives 0; read_numbers and end_of rely on
// that.
std::uint16_t day_of(calendar_day d) {
  // Wide enough for three numbers of any size, since the year may come from typed text.
  char text[40];
  std::snprintf(text, sizeof text, "%02d%02d%04d", d.month, d.day, d.year);
  return date_text_to_day(text);
}

calendar_day calendar(std::uint16_t day) {
  char text[12];
  const std::string date = date_day_to_mmddyyyy(day, text);
  return {std::atoi(date.substr(0, 2).c_str()), std::atoi(date.substr(2, 2).c_str()),
          std::atoi(date.substr(4).c_str())};
}

std::uint16_t last_day_of(int month, int year) {
  // The day before the first of the next month, so leap years need no table: March 1, 2028 less
  // one is February 29.
  return static_cast<std::uint16_t>(month == 12 ? day_of({1, 1, year + 1}) - 1
                                                : day_of({month + 1, 1, year}) - 1);
}

int month_named(const std::string& word) {
  constexpr const char* months[] = {"JANUARY", "FEBRUARY", "MARCH",     "APRIL",   "MAY",      "JUNE",
                                    "JULY",    "AUGUST",   "SEPTEMBER", "OCTOBER", "NOVEMBER", "DECEMBER"};
  // Three letters are the least that tell all months apart, as in MAR and MAY or JUN and JUL.
  if (word.size() < 3) return 0;
  for (int n = 0; n < 12; ++n)
    if (std::string_view(months[n]).starts_with(word)) return n + 1;
  return 0;
}

int full_year(int year) { return year < 100 ? year + 2000 : year; }

// The first year in which `last` isn't before the document.
template <class Days>
ship_days first_after(std::uint16_t document_day, Days in_year) {
  const int year = calendar(document_day ? document_day : today()).year;
  const ship_days days = in_year(year);
  // Compares the last day, not the first: "APRIL" on a document of April 20 still is this April.
  // Without a document day the current year stands.
  return document_day && days.last < document_day ? in_year(year + 1) : days;
}

// Without a day it is the whole month.
ship_days days_of(calendar_day d) {
  if (!d.day) return {day_of({d.month, 1, d.year}), last_day_of(d.month, d.year)};
  return {day_of(d), day_of(d)};
}

// "4/15", "4-15", "3/2027". Month 0: it is none.
calendar_day read_numbers(const std::string& text) {
  constexpr int leap_year = 2024;
  int month = 0, behind = 0, end = 0;
  // %n isn't counted in the result, hence 2. It tells where reading stopped: in "4/15-5/1" that is
  // at the dash, so the text is no single date and is left to be split.
  const bool are_two = std::sscanf(text.c_str(), "%2d%*1[/-]%4d%n", &month, &behind, &end) == 2 && !text[end];
  if (!are_two || month < 1 || month > 12) return {};
  // Tried in a leap year, so that 2/29 passes as a day. What can't be a day is a year: "4/15" is
  // April 15, "4/31" is April 2031.
  const bool is_day = behind <= 31 && day_of({month, behind, leap_year});
  return is_day ? calendar_day{month, behind, 0} : calendar_day{month, 0, full_year(behind)};
}

// "APRIL", "MAR. 15", "15 MAR, 2027", "EARLY MAR 27", in which 27 is the year.
calendar_day read_words(std::string text) {
  if (text.find('-') != text.npos) return {};  // "MAR 15-APR 10" is two
  for (char& c : text)
    if (c == ',' || c == '.') c = ' ';
  std::istringstream words(text);
  std::string word;
  calendar_day d{};
  bool is_part = false;
  while (words >> word) {
    // Words that don't start with a digit give 0, which tells them from numbers; "15TH" still
    // gives 15.
    const int number = std::atoi(word.c_str());
    if (word == "EARLY" || word == "MID" || word == "LATE")
      is_part = true;
    else if (!number && !d.month && month_named(word))
      d.month = month_named(word);
    else if (!d.day && !is_part && number >= 1 && number <= 31)
      d.day = number;
    else if (!d.year && number > 0)
      d.year = full_year(number);
    else
      return {};
  }
  // The month may still be 0, as for a lone number; read_date takes that as no date.
  return d;
}

// One date or month; first 0: it is neither.
ship_days read_date(const std::string& text, std::uint16_t document_day) {
  if (const std::uint16_t day = date_text_to_day(text.c_str())) return {day, day};
  calendar_day d = read_numbers(text);
  if (!d.month) d = read_words(text);
  if (!d.month) return {0, 0};
  if (d.year) return days_of(d);
  // The year is left open, so the days are built for one year and, if they are past, for the next.
  return first_after(document_day, [&](int year) { return days_of({d.month, d.day, year}); });
}
}

crop_calendar::crop_calendar() {
  const std::uint16_t set = date_text_to_day(default_text(0, defaults::settings::year_end).c_str());
  // Without a usable setting the defaults of the class stay, December 31.
  if (!set) return;
  const calendar_day end = calendar(set);
  month = end.month;
  day = end.day;
}

std::uint16_t crop_calendar::end_of(int year) const {
  const std::uint16_t end = day_of({month, day, year});
  return end ? end : last_day_of(month, year);  // February 29
}

// With a year end of June 30, July 1, 2026 belongs to 2027, and *first_day is that same July 1.
// For day 0 *first_day isn't written.
std::uint16_t crop_calendar::year_of(std::uint16_t of, std::uint16_t* first_day) const {
  if (!of) return 0;
  int year = calendar(of).year;
  if (of > end_of(year)) ++year;
  if (first_day) *first_day = static_cast<std::uint16_t>(end_of(year - 1) + 1);
  return static_cast<std::uint16_t>(year);
}

std::uint16_t crop_year(std::uint16_t day, std::uint16_t* first_day) {
  return crop_calendar().year_of(day ? day : today(), first_day);
}

std::uint16_t date_crop_year(std::uint16_t day) { return crop_calendar().year_of(day); }

int told_crop_year(const std::string& typed) {
  // Text that doesn't start with a number gives 0 and so counts as not told.
  const int year = std::atoi(typed.c_str());
  return year ? full_year(year) : 0;
}

ship_days ship_date_day(const std::string& typed, std::uint16_t document_day) {
  std::string text = trimmed(typed);
  text_upper(text.data());
  // The whole text goes first, because "4-15" has a dash and yet is one date.
  ship_days days = read_date(text, document_day);
  const std::size_t dash = text.find('-');
  if (!days.first && dash != std::string::npos) {
    days = read_date(trimmed(text.substr(0, dash)), document_day);
    // The end is sought from the start of the range onward, so the January of "12/15-1/10" falls
    // in the year after that December.
    const ship_days to = read_date(trimmed(text.substr(dash + 1)), days.first ? days.first : document_day);
    if (!days.first)
      days = to;  // "MID-MARCH"
    else if (to.last)
      days.last = to.last;
  }
  return days.first ? days : ship_days{document_day, document_day};
}
