// What is typed or pasted of a date becomes a day.
#include "field.h"
#include "global_record.h"
#include "prompt_entry.h"
#include "textops/textops.h"

static std::string text_of_day(std::uint16_t day, int places) {
  char text[10] = "";
  return day ? places < 7 ? date_day_to_mmddyy(day, text) : date_day_to_mmddyyyy(day, text) : "";
}

static bool is_digits(const std::string& text) {
  return !text.empty() && text.size() <= 8 && text.find_first_not_of("0123456789") == std::string::npos;
}

static bool is_day(const std::string& text) {
  const std::uint16_t day = date_text_to_day(text.c_str());
  return day && text_of_day(day, static_cast<int>(text.size())) == text;
}

// A day that its month lacks becomes the month's last one: "0230" is 28 February.
static bool lower_to_valid_day(std::string* text) {
  int day = std::clamp(std::stoi(text->substr(2, 2)), 1, 31);
  for (;; --day) {
    (*text)[2] = static_cast<char>('0' + day / 10);
    (*text)[3] = static_cast<char>('0' + day % 10);
    if (is_day(*text)) return true;
    if (day <= 28) return false;
  }
}

// Whoever types 31/12 doesn't mean 1 March 2012, nor by 1/15/2 the first of January 2052.
bool contradicts_strokes(const PWS* task, std::string_view date) {
  const std::string_view closed = task->keyin_block->closed_parts;
  if (closed.empty() || date.size() <= closed.size() || !date.starts_with(closed)) return false;
  return closed.substr(0, 2) > "12" || (closed.size() == 4 && date.size() % 2);
}

// "12/" is December, "12" the 12th.
bool is_day_alone(const PWS* task, std::string_view typed) {
  return typed.size() == 2 && typed != task->keyin_block->closed_parts;
}

bool complete_date(char* text, int places, const char* reference, bool* has_year) {
  std::string typed = text;
  if (!is_digits(typed)) return true;
  if (!places) places = 8;
  std::string date = reference;
  if (!is_digits(date) || (!current_pws()->any_date && !is_day(date)))
    date = text_of_day(get_global_record()->today, places);
  if (date.size() < 6) date.append(6 - date.size(), '0');

  const bool day_only = is_day_alone(current_pws(), typed);
  if (typed.size() > 2 && std::stoi(typed.substr(0, 2)) > 12) typed.insert(0, 1, '0');
  if (typed.size() % 2 && typed.size() < 7) typed.insert(typed.size() == 1 ? 0 : 2, 1, '0');
  if (has_year) *has_year = typed.size() > 4;
  if (typed.size() > std::max<std::size_t>(places, std::strlen(text)))
    return false;  // cut, it is another day
  if (typed.size() == 6 && places >= 8) typed.insert(4, std::stoi(typed.substr(4)) < 80 ? "20" : "19");
  date.replace(day_only ? 2 : 0, typed.size(), typed);
  if (places >= 8 && date.size() == 6) date.insert(4, std::stoi(date.substr(4)) < 80 ? "20" : "19");
  const bool valid =
      (date.size() == 8 && current_pws()->any_date) || is_day(date) || lower_to_valid_day(&date);
  if (!valid) return false;
  if (places <= 6 && date.size() == 8) date.erase(4, 2);
  std::memcpy(text, date.c_str(), date.size() + 1);
  return true;
}

// As near to what stood there as to today. In December "0315" is an old bill's day, but not one to deliver
// on; "0915" may be when a bill was due, but nobody promises that. And a report that shows December is asked
// for all sales since "0101".
static int years_to_nearest(int day, int before, std::uint32_t kind) {
  constexpr int month = 31, quarter = 92, half_a_year = 182, ten_months = 304, year = 365;
  const bool lies_ahead = kind & prompt_flag2::lies_ahead, may_be_past = kind & prompt_flag2::nearest_year,
             may_lie_behind = kind & prompt_flag2::may_lie_behind,
             looks_back = kind & prompt_flag2::looks_back;
  const int today = get_global_record()->today;
  const int first = before ? std::min(before, today) : today, last = std::max(before, today);
  if ((may_be_past || looks_back) && day > last + (lies_ahead ? ten_months : half_a_year)) return -1;
  if (may_lie_behind && day + half_a_year >= today) return 0;
  if (lies_ahead || may_lie_behind) return day + quarter < first;
  return may_be_past && day + half_a_year < first && day + year <= last + month;
}

bool move_to_nearest_year(char* date, const char* typed, const char* before, std::uint32_t kind) {
  const std::uint16_t day = date_text_to_day(date);
  const int years = day ? years_to_nearest(day, date_text_to_day(before), kind) : 0;
  if (!years) return false;
  const int places = static_cast<int>(std::strlen(date));
  std::string reference = text_of_day(day, 8);
  reference = "01" + reference.substr(2, 2) + std::to_string(std::stoi(reference.substr(4)) + years);
  if (places < 8) reference.erase(4, 2);
  std::strcpy(date, typed);
  return complete_date(date, places, reference.c_str());  // anew: 29 February may be there now, or no longer
}

// Month first, or a year of four digits. Nothing is completed: 46387 is a spreadsheet's day number.
bool read_written_date(std::string_view written, int places, std::string* text) {
  std::vector<std::string> parts(1);
  for (const char c : written) {
    if (std::strchr("/-.", c))
      parts.emplace_back();
    else if (is_digit(c))
      parts.back() += c;
    else if (c != ' ' && c != '\t')
      return false;
  }
  if (parts.size() == 3) {
    if (parts[0].size() == 4) std::rotate(parts.begin(), parts.begin() + 1, parts.end());
    for (int n = 0; n < 2; ++n) {
      if (parts[n].size() == 1) parts[n].insert(0, 1, '0');
      if (parts[n].size() != 2) return false;
    }
    parts = {parts[0] + parts[1] + parts[2]};
  }
  if (parts.size() != 1) return false;
  *text = parts[0];
  if (text->empty()) return true;
  if (text->size() == 8 && places >= 8 && current_pws()->any_date) return true;
  if (!is_day(*text)) return false;
  const std::uint16_t day = date_text_to_day(text->c_str());
  *text = text_of_day(day, places);
  return date_text_to_day(text->c_str()) == day;  // two digits don't tell every year
}
