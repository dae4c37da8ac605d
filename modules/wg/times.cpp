// The period, its days, and the hours of a day.
#include "alerts/alerts.h"
#include "get/common.h"
#include "keyin/keyin.h"
#include "screen/screen.h"
#include "wg.h"

namespace {

// What is wrong may stand in a field before this one. Whoever goes there puts it right.
bool goes_back_to(std::initializer_list<field> others) {
  const PWS* task = current_pws();
  return task->reqevent == field_event::previous ||
         std::ranges::find(others, field{task->goto_prompt}) != others.end();
}

// Days ------------------------------------------------------------------------------------------------------

// Today, or the day of the period that is nearest to it: many tickets are entered when it is over.
std::string usual_day(const wg_block& b) {
  const std::uint16_t first = b.at.first_day.day(), last = b.at.last_day.day();
  char date[12] = "";
  const std::uint16_t day = std::max(last ? std::min(today(), last) : today(), first);
  return date_day_to_mmddyyyy(day, date);
}

bool is_outside_period(const wg_block& b, std::uint16_t day) {
  const std::uint16_t first = b.at.first_day.day(), last = b.at.last_day.day();
  return day && ((first && day < first) || (last && day > last));
}

// A day that is typed without its year gets today's, which may be the wrong one of a period over New Year.
void move_into_period(const wg_block& b, int line) {
  constexpr std::size_t year = 4;  // behind month and day
  const auto is_outside = [&](const std::string& day) {
    return is_outside_period(b, date_text_to_day(day.c_str()));
  };
  const std::string typed = b.at.date.text(line);
  if (typed.size() <= year || !is_outside(typed)) return;
  for (const std::string& bound : {b.at.first_day.text(), b.at.last_day.text()})
    if (bound.size() > year)
      if (const std::string day = typed.substr(0, year) + bound.substr(year); !is_outside(day))
        return b.at.date.put(day, line);
}

// The period ends after it has begun.
void put_period_year(const ticket_fields& at) {
  const std::uint16_t first = at.first_day.day(), last = at.last_day.day();
  if (!at.last_day.is_current() || !last || last >= first || !is_date_without_year(current_pws())) return;
  constexpr int longest = 60;
  const std::string typed = at.last_day.text();
  const std::string later = typed.substr(0, 4) + std::to_string(num_text_to_long(typed.c_str() + 4) + 1);
  const std::uint16_t day = date_text_to_day(later.c_str());
  if (day >= first && day <= first + longest) at.last_day.put_day(day);
}

void take_line_date(wg_block& b, int line) {
  const ticket_fields& at = b.at;
  if (at.date.empty(line) && moves_on()) {
    if (!may_change(b)) return;
    document_edited(b);
    at.date.put(line > 1 && !at.date.empty(line - 1) ? at.date.text(line - 1) : usual_day(b), line);
  }
  if (at.date.empty(line)) return;
  if (!was_edited() || is_date_without_year(current_pws())) move_into_period(b, line);
  if (is_outside_period(b, day_of(at, line)) && !goes_back_to({at.first_day, at.last_day}))
    return refuse_field(at.date, line, "Date must be within the Period Start and End Dates");
  const worker who(b);
  if (was_edited()) {
    const std::string before = current_pws()->before_text;
    line = move_hours(b, who, line, before);
    current_pws()->curline = line;
  }
  begin_line(b, who, line);
}

// What follows from a line's hours.
void follow(const wg_block& b, const worker& who, int line) {
  cost_line(b, who, line);
  put_totals(b);
}

// Times of day ----------------------------------------------------------------------------------------------

// As the field keeps it: "A830", "P430".
std::string clock_text(std::uint16_t minutes) {
  const int hours = minutes / 60, shown = hours % 12 ? hours % 12 : 12;
  return (hours < 12 ? "A" : "P") + std::to_string(shown * 100 + minutes % 60);
}

// "8.50" is half past eight where times are typed as decimal hours.
std::uint16_t typed_minutes(const wg_block& b, std::string text) {
  if (b.decimal_times && text.size() > 2) {
    const int hundredths = std::atoi(text.c_str() + text.size() - 2), minutes = hundredths * 60 / 100;
    text.replace(text.size() - 2, 2,
                 {static_cast<char>('0' + minutes / 10), static_cast<char>('0' + minutes % 10)});
  }
  return time_text_to_minutes(text.c_str());
}

// Who corrects a time may file at once, without passing the hours: overtime is offered there and then.
enum class times : std::uint8_t { refused, taken, corrected };

times take_time(const wg_block& b, field typed, int line) {
  const ticket_fields& at = b.at;
  const std::string text = typed.text(line);
  const std::uint16_t minutes = typed_minutes(b, text);
  const bool is_midnight = text.starts_with("A12") || text.find_first_of("123456789") == std::string::npos;
  if (!minutes && !is_midnight) {
    refuse_field(typed, line, "That is no time of day");
    return times::refused;
  }
  if (!text.empty()) typed.put(clock_text(minutes), line);
  const std::string from = at.from.text(line), to = at.to.text(line), before = current_pws()->before_text;
  if (from.empty() || to.empty()) return times::taken;
  if (time_text_to_minutes(to.c_str()) <= time_text_to_minutes(from.c_str())) {
    if (!goes_back_to({at.from})) refuse_field(at.to, line, "Time To must be later than Time From");
    return times::refused;
  }
  if (!before.empty()) take_overtime_back(b, line);
  at.hours.put_number(hours_between(from, to), line);
  return before.empty() ? times::taken : times::corrected;
}

// More than a day has hours. The kind of pay stands behind them, and isn't typed yet.
bool are_pieces(const wg_block& b, const worker& who, int line) {
  const ticket_fields& at = b.at;
  if (kind_of(at, line) & pay_kind::any) return false;
  if (ask_yes_no(message::plain, "A day has 24 hours - are these pieces") != 1) return false;
  at.kind.put(letters(pay_kind::piecework | who.exempt), line);
  if (is_paid_as_hour(b, who, line)) at.rate.put("", line);
  return true;
}

}

int date_field() {
  wg_block& b = ticket_screen();
  const ticket_fields& at = b.at;
  if (is_abandoned()) return 0;
  if (at.date.is_current()) {
    if (!was_edited() || may_change(b)) take_line_date(b, current_line());
    return 0;
  }
  if (!is_changed(b)) return 0;
  put_period_year(at);
  text_copy_max(b.first_text, at.first_day.text().c_str(), sizeof b.first_text - 1);
  text_copy_max(b.last_text, at.last_day.text().c_str(), sizeof b.last_text - 1);
  if (at.last_day.is_current() && at.last_day.day() && at.last_day.day() < at.first_day.day() &&
      !goes_back_to({at.first_day}))
    refuse_field(at.last_day, 1, "End Date can't be less than Start Date");
  const std::uint16_t before = date_text_to_day(current_pws()->before_text), first = at.first_day.day();
  if (at.first_day.is_current() && first && (first - before) % 7) recount_weeks(b, worker(b));
  return 0;
}

// A firm without a daily limit may enter a whole week as one line.
bool is_no_day(const wg_block& b, int line) {
  constexpr amount day = 2400;
  constexpr std::uint32_t not_hours =
      pay_kind::salary | pay_kind::not_worked | pay_kind::piecework | pay_kind::reimbursement;
  const wage_line l = line_on_screen(b, line);
  return b.limits.day >= 0 && l.hours > day && !(l.kind & not_hours);
}

// `typed_alone`: what the hours were charged without their overtime; null: nobody has typed them anew. Enter
// goes on to a rate that is missing, or to the next day.
static void split_off_overtime(const wg_block& b, const worker& who, int line,
                               const typed_charge* typed_alone, bool goes_on) {
  const int made = offer_overtime(b, who, line);
  if (typed_alone) charge_overtime_apart(b, who, line, *typed_alone);
  current_pws()->curline = line;
  put_totals(b);
  redisplay();
  if (!goes_on) return;
  if (b.at.rate.empty(line))
    b.at.rate.go(line);
  else
    b.at.date.go(line + made + 1);
}

// From, to, and the hours between them.
int time_field() {
  wg_block& b = ticket_screen();
  const field typed{current_pws()->curprompt};
  int line = current_line();
  if (is_abandoned() || !may_change(b)) return 0;
  const bool in_hours = typed == b.at.hours, edited = was_edited();
  const amount before = in_hours ? text_to_int64(current_pws()->before_text) : b.at.hours.number(line);
  const typed_charge typed_alone = charge_without_overtime(b, worker(b), line, before),
                     at_former_price = charge_at_former_price(b, worker(b), line, before);
  const times taken = in_hours ? times::taken : edited ? take_time(b, typed, line) : times::refused;
  if (taken == times::refused) return 0;
  if (b.at.hours.empty(line) && !edited) return 0;
  const worker who(b);
  if (is_no_day(b, line) && !(in_hours && are_pieces(b, who, line))) {
    refuse_field(b.at.hours, line, "A day has 24 hours");
    return 0;
  }
  // Pieces have no times: the kind was that of the line above.
  if (!in_hours && edited && b.at.rate.empty(line) && kind_of(b.at, line) & pay_kind::piecework)
    b.at.kind.put(letters(who.exempt), line);
  // Whoever types the hours of a long day again means all of them, also those that have become overtime.
  const bool goes = current_pws()->reqevent == field_event::delete_line;
  if (in_hours && edited && !goes && !is_split_off(b.at, line)) take_overtime_back(b, line);
  const bool had_rate = !b.at.rate.empty(line);
  if (in_hours || !b.at.hours.empty(line)) {
    put_usual_account(b, who, line);
    put_usual_rate(b, who, line);
    if (edited && !before) take_salary_up(b, who, line);
  }
  const std::uint32_t kind = kind_of(b.at, line);
  if (edited) {  // also when only its overtime has gone
    const amount lost = who.counts(kind) ? std::max<amount>(before - b.at.hours.number(line), 0) : 0;
    line = refill(b, who, line, b.at.date.text(line), lost);
    current_pws()->curline = line;
  }
  if (edited || !had_rate) follow(b, who, line);  // else what was typed for its job stays
  if (edited) keep_price(b, line, at_former_price);
  const bool is_asked = !goes && (in_hours || taken == times::corrected);
  const std::string mark = b.at.split_off.text(line);
  if (mark.empty() || mark == "?") b.at.split_off.put(is_asked ? "" : "?", line);
  if (is_asked) split_off_overtime(b, who, line, edited ? &typed_alone : nullptr, in_hours && moves_on());
  return 0;
}

// Times are found as they are kept, however they are typed.
int find_by_field() {
  wg_block& b = ticket_screen();
  const field at{current_pws()->curprompt};
  const int line = current_line();
  if ((at == b.at.from || at == b.at.to) && !at.empty(line))
    at.put(clock_text(typed_minutes(b, at.text(line))), line);
  set_key(b);
  return 0;
}
