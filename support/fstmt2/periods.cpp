// Which days a column has.
#include <chrono>
#include "bookkit/bookkit.h"
#include "fstmt1/fstmt1.h"
#include "fstmt2.h"
#include "record/record.h"
#include "slotio/items.h"
#include "tables/defaults.h"
#include "tables/statement_form.h"

using namespace std::chrono;

namespace {

// Days are counted from here, so 1 is 31 December 1899 and 45292 is 1 January 2024.
constexpr sys_days day_0 = 1899y / December / 30;

year_month_day date_of(std::uint16_t day) { return day_0 + days(day); }
// A day that its month doesn't have becomes the month's last, as 31 April becomes the 30th. Dates
// outside 16 bits are held at 0 or 65535.
std::uint16_t day_of(year_month_day date) {
  if (!date.ok()) date = date.year() / date.month() / last;
  return static_cast<std::uint16_t>(std::clamp<std::int64_t>((sys_days(date) - day_0).count(), 0, 65535));
}
bool ends_month(year_month_day date) { return date == year_month_day(date.year() / date.month() / last); }

// The last day of a month stays one.
year_month_day year_earlier(year_month_day date) {
  const year before = date.year() - years(1);
  return ends_month(date) ? year_month_day(before / date.month() / last) : before / date.month() / date.day();
}

}

std::uint16_t months_later(std::uint16_t day, int count) { return day_of(date_of(day) + months(count)); }

// Of the months or quarters of a year: what lies behind its last day isn't counted yet.
static column_days part_of(column_days year, int months, int n) {
  const std::uint16_t first = months_later(year.first, months * (n - 1)),
                      next = months_later(year.first, months * n);
  // A part not yet begun ends before it begins: with a calendar year up to 15 February, Q2 runs
  // from 1 April to 15 February.
  return {first, std::min<std::uint16_t>(next - 1, year.last)};
}

column_days days_of_period(const char* period, std::uint16_t last_day, std::uint16_t year_end) {
  // "Q2" or "M3" has a number after its letter and is cut from the year, found by calling this
  // again. "Y", "M", "LM" and "LY" give 0 here and go on.
  if (const int part = *period ? std::atoi(period + 1) : 0; part > 0)
    return part_of(days_of_period("Y", last_day, year_end), *period == 'Q' ? 3 : 1, part);
  const bool earlier = *period == 'L', whole_year = period[earlier] != 'M';
  const year_month_day end = earlier ? year_earlier(date_of(last_day)) : date_of(last_day);
  if (!whole_year) return {day_of(end.year() / end.month() / 1), day_of(end)};
  // Only month and day of this date are used; the year 2000 is a mere carrier.
  const year_month_day closes = year_end ? date_of(year_end) : year_month_day(2000y / December / 31);
  const auto year_end_in = [&](year y) {
    return ends_month(closes) ? year_month_day(y / closes.month() / last)
                              : year_month_day(y / closes.month() / closes.day());
  };
  const year_month_day this_year = year_end_in(end.year());
  // With a year that closes on 30 June, 15 March 2024 gives 30 June 2023, so the year begins on 1
  // July 2023. The closing day itself still belongs to the year it ends.
  const year_month_day former =
      sys_days(end) > sys_days(this_year) ? this_year : year_end_in(end.year() - years(1));
  return {static_cast<std::uint16_t>(day_of(former) + 1), day_of(end)};
}

std::uint16_t first_of_year(std::uint16_t day) {
  return days_of_period("Y", day, date_text_to_day(default_text(0, defaults::settings::year_end).c_str()))
      .first;
}

void ask_statement(mlDMA form, std::uint16_t last_day, const std::string& centres) {
  statement_request& asked = new_statement();
  const record_ptr r(rcred(0, form));
  const std::uint16_t year_end = date_text_to_day(default_text(0, defaults::settings::year_end).c_str());
  // Headings decide how many columns there are; one without a period gets the year to date.
  for (int n = 1, count = occ_count(r.get(), statement_form::text::heading); n <= count; ++n) {
    const std::string period = text_in(r.get(), statement_form::text::period, n);
    const column_days days = days_of_period(period.c_str(), last_day, year_end);
    asked.columns.push_back({days.first, days.last});
  }
  asked.centres = centres;
}
