// Hours above the limits of a day or a week are offered as a line of their own, at a higher rate.
#include <array>
#include <map>
#include <set>

#include "alerts/alerts.h"
#include "modules/document/typed.h"
#include "screen/screen.h"
#include "wg.h"

namespace {

constexpr std::uint32_t overtime = 0x2, double_time = 0x4;

struct worked {
  amount day = 0, day_overtime = 0, week = 0;
};

// Weeks are counted from the first day of the period.
int week_of(std::uint16_t day, std::uint16_t first) { return (day - first) / 7; }

worked hours_around(const wg_block& b, const worker& who, std::uint16_t day) {
  const std::uint16_t first = b.at.first_day.day();
  const column days(0, b.at.date), hours(0, b.at.hours), kinds(0, b.at.kind);
  worked sum;
  for (int n = 1; n <= hours.lines(); ++n) {
    const std::uint32_t kind = flags_from_text(kinds[n].c_str());
    const amount own = hours.number(n);
    const std::uint16_t own_day = date_text_to_day(days[n].c_str());
    if (!who.counts(kind)) {
      if (own_day == day && kind & overtime) sum.day_overtime += own;
      continue;
    }
    if (own_day == day) sum.day += own;
    if (week_of(own_day, first) == week_of(day, first)) sum.week += own;
  }
  return sum;
}

// Hours that were above a limit, and have become overtime when the user was asked.
bool was_offered(const ticket_fields& at, int line) {
  return is_split_off(at, line) || is_overtime_as_whole(at, line);
}

void mark_whole(const ticket_fields& at, int line, std::uint32_t kind_before) {
  at.split_off.put("W" + letters(kind_before & (pay_kind::not_worked | pay_kind::overtime)), line);
}

// What its hours were before they became overtime as a whole: vacation, or overtime that now counts double.
std::uint32_t kind_before(const ticket_fields& at, int line) {
  return is_overtime_as_whole(at, line) ? flags_from_text(at.split_off.text(line).c_str() + 1) : 0;
}

// Hours that go to another line take with them their part of what the job is charged. A cost that was typed
// for all of them is that of neither line.
void shift_hours(const ticket_fields& at, int from, int to, amount hours) {
  const amount all = at.hours.number(from), charge = at.charge.number(from);
  const amount part = hours == all ? charge : scaled_product(charge, hours, all);
  at.hours.put_number(all - hours, from);
  at.hours.put_number(at.hours.number(to) + hours, to);
  at.charge.put_amount(charge - part, from);
  at.charge.put_amount(at.charge.number(to) + part, to);
  for (const int line : {from, to}) forget_typed(at.cost, line);
}

// So many of its hours get a line of their own below.
void split_line(const wg_block& b, const worker& who, int line, amount hours) {
  const ticket_fields& at = b.at;
  const int below = line + 1;
  DupCoupledLine(cursor_scope(at.date, line).task, line);
  for (const field of_first : {at.from, at.to, at.hours, at.charge}) of_first.put("", below);
  shift_hours(at, line, below, hours);
  at.split_off.put("X", below);
  for (const int n : {line, below}) cost_pay(b, who, n);
}

// The hours above a limit. A line that is overtime as a whole stays one. Gives how many lines were made.
int make_overtime(const wg_block& b, const worker& who, int line, amount above, std::uint32_t kind) {
  const ticket_fields& at = b.at;
  const amount base = base_rate(b, who, line, kind_of(at, line));
  const amount all = at.hours.number(line), moved = std::min(above, all);
  if (moved <= 0) return 0;
  const bool is_split = moved < all;
  if (is_split) {
    split_line(b, who, line++, moved);
  } else if (!is_split_off(at, line)) {
    mark_whole(at, line, is_overtime_as_whole(at, line) ? kind_before(at, line) : kind_of(at, line));
  }
  at.kind.put(letters(kind | who.exempt), line);
  put_rate(b, line, base);
  cost_pay(b, who, line);
  return is_split;
}

// Lines of which an invoice has billed neither or both. Hours of others would be billed twice, or never.
bool are_billed_alike(const ticket_fields& at, int line, int other) {
  return at.billed.link(line) == at.billed.link(other) &&
         at.billed_hours.empty(line) == at.billed_hours.empty(other);
}

// Overtime of the same line above, paid alike, is one line.
void join_alike(const wg_block& b, const worker& who, int line) {
  const ticket_fields& at = b.at;
  const int below = line + 1;
  const auto is_same = [&](field f) { return f.text(line) == f.text(below); };
  if (!is_split_off(at, line) || !is_split_off(at, below) || !is_same(at.date) || !is_same(at.kind) ||
      !is_same(at.rate) || !is_same(at.account) || !is_same(at.category) ||
      !are_billed_alike(at, line, below))
    return;
  shift_hours(at, below, line, at.hours.number(below));
  DeleteCoupledLine(cursor_scope(at.date).task, below);
  cost_pay(b, who, line);
}

// The line of that day that it was split off; 0: none.
int line_above(const ticket_fields& at, int line, const std::string& day) {
  do --line;
  while (line && (is_split_off(at, line) || at.date.text(line) != day));
  return line;
}
int line_above(const ticket_fields& at, int line) { return line_above(at, line, at.date.text(line)); }

// So many hours of a line of overtime are regular. Those that were split off go back to the line above; but
// what a job's invoice has billed stays a line, and gets no hours that it hasn't.
void make_regular(const wg_block& b, const worker& who, int line, amount hours) {
  const ticket_fields& at = b.at;
  const amount all = at.hours.number(line);
  if (is_split_off(at, line)) {
    const int above = line_above(at, line);
    const mlDMA invoice = at.billed.link(line);
    if (are_billed_alike(at, line, above) && (hours < all || !invoice)) {
      shift_hours(at, line, above, hours);
      cost_pay(b, who, above);
      if (hours < all)
        cost_pay(b, who, line);
      else
        DeleteCoupledLine(cursor_scope(at.date).task, line);
      return;
    }
    mark_whole(at, line, kind_of(at, above));
  }
  const std::uint32_t kind = kind_of(at, line), before = kind_before(at, line);
  const amount base = base_rate(b, who, line, kind);
  const bool had_share = has_share_of_salary(b, who, line, kind);
  at.split_off.put("", line);
  at.kind.put(letters(before | who.exempt), line);
  if (had_share && !who.hourly && (!before || is_paid_by_salary(who, before)))
    at.rate.put("", line);  // the salary pays for regular hours
  else
    put_rate(b, line, base);
  cost_pay(b, who, line);
  make_overtime(b, who, line, all - hours, overtime);
}

bool wants(const char* question) { return ask_yes_no(message::plain, question); }

}

amount hours_between(const std::string& from, const std::string& to) {
  return (time_text_to_minutes(to.c_str()) - time_text_to_minutes(from.c_str())) * 100 / 60;
}

// Older tickets don't tell it. There these lines have the hours of the times above them, together with that
// line.
void find_split_off(const ticket_fields& at) {
  const auto may_be = [&](int n, int of) {
    return kind_of(at, n) & pay_kind::overtime && at.from.empty(n) && at.to.empty(n) &&
           at.date.text(n) == at.date.text(of);
  };
  for (int line = 1; line < at.hours.lines(); ++line) {
    if (at.from.empty(line) || at.to.empty(line)) continue;
    amount sum = at.hours.number(line);
    int last = line;
    while (may_be(last + 1, line)) sum += at.hours.number(++last);
    if (sum != hours_between(at.from.text(line), at.to.text(line))) continue;
    for (; last > line; --last) at.split_off.put("X", last);
  }
}

// Another day's line may have been copied or inserted between them.
std::vector<int> overtime_of(const ticket_fields& at, int line, std::string day) {
  if (day.empty()) day = at.date.text(line);
  std::vector<int> lines;
  for (int n = line + 1; n <= at.date.lines(); ++n) {
    if (at.date.text(n) != day) continue;
    if (!is_split_off(at, n)) break;
    lines.push_back(n);
  }
  return lines;
}

// What their job was to be billed for them stays, too: it may have been typed.
bool take_overtime_back(const wg_block& b, int line) {
  const field charge = b.at.charge;
  const std::vector<int> lines = overtime_of(b.at, line);
  for (std::size_t n = lines.size(); n; --n) {
    charge.put_amount(charge.number(line) + charge.number(lines[n - 1]), line);
    DeleteCoupledLine(cursor_scope(b.at.date).task, lines[n - 1]);
  }
  return !lines.empty();
}

static void join_overtime(const wg_block& b, const worker& who, int line) {
  for (const int below : overtime_of(b.at, line)) shift_hours(b.at, below, line, b.at.hours.number(below));
  if (take_overtime_back(b, line)) cost_pay(b, who, line);
}

amount regular_hours(const wg_block& b, const worker& who, int line) {
  return who.counts(kind_of(b.at, line)) ? b.at.hours.number(line) : 0;
}

// Of the day's hours that count double, as many are simple overtime as it has got shorter below their limit.
// Gives where `line` stands now.
static int lower_double_time(const wg_block& b, const worker& who, int line, std::uint16_t day) {
  const ticket_fields& at = b.at;
  for (int n = 1; n <= at.hours.lines(); ++n) {
    const std::uint32_t kind = kind_of(at, n);
    if (!was_offered(at, n) || !(kind & double_time) || day_of(at, n) != day) continue;
    if (is_split_off(at, n) && line_above(at, n) == line) continue;
    const worked now = hours_around(b, who, day);
    const amount all = at.hours.number(n),
                 lowered = std::min(all, b.limits.double_day - now.day - now.day_overtime);
    if (lowered <= 0) continue;
    const amount base = base_rate(b, who, n, kind);
    const bool is_split = lowered < all;
    if (is_split) {
      split_line(b, who, n, all - lowered);
      if (n < line) ++line;
    }
    at.kind.put(letters(overtime | who.exempt), n);
    put_rate(b, n, base);
    cost_pay(b, who, n);
    n += is_split;
  }
  return line;
}

// As many hours of its overtime aren't above the limits any more: those of the later lines come first.
int refill(const wg_block& b, const worker& who, int line, const std::string& date, amount lost) {
  const ticket_fields& at = b.at;
  const overtime_limits& limits = b.limits;
  const std::uint16_t first = at.first_day.day(), day = date_text_to_day(date.c_str());
  const worked left = hours_around(b, who, day);
  if (limits.double_day >= 0) line = lower_double_time(b, who, line, day);
  const bool had_double_time = hours_around(b, who, day).day_overtime > left.day_overtime,
             day_was_full = limits.day >= 0 && (had_double_time || left.day + lost >= limits.day),
             week_was_full = limits.week >= 0 && left.week + lost >= limits.week;

  const auto regular_part = [&](int n) -> amount {
    const std::uint16_t own_day = day_of(at, n);
    if (!was_offered(at, n) || !(kind_of(at, n) & overtime) || week_of(own_day, first) != week_of(day, first))
      return 0;
    if (!week_was_full && !(day_was_full && own_day == day)) return 0;
    const bool is_split = is_split_off(at, n);
    const int above = is_split ? line_above(at, n) : n;
    if (!above || above == line) return 0;
    if (!who.counts(is_split ? kind_of(at, above) : kind_before(at, n)))
      return 0;  // it was typed as overtime
    const worked now = hours_around(b, who, own_day);
    amount hours = at.hours.number(n);
    if (limits.day >= 0) hours = std::min(hours, limits.day - now.day);
    if (limits.week >= 0) hours = std::min(hours, limits.week - now.week);
    return hours;
  };
  for (int n = 1; n <= at.hours.lines(); ++n) {
    const amount hours = regular_part(n);
    if (hours <= 0) continue;
    const int moves_up = is_split_off(at, n);  // what stands below it
    const int lines = at.date.lines();
    make_regular(b, who, n, hours);
    if (n < line) line += at.date.lines() - lines;
    n -= moves_up;
  }
  redisplay();
  return line;
}

// How many limits may be exceeded: overtime has only that from which on it counts double.
static int limits_of(const worker& who, std::uint32_t kind) {
  return who.counts(kind) ? 2 : kind & overtime ? 1 : 0;
}

// Whether it stands between the line above, which it is a copy of, and that one's overtime: no full day has
// room for both. `all`: the hours of both, and of the others.
static bool is_new_copy(const wg_block& b, int line, const std::string& day, const worked& all) {
  const ticket_fields& at = b.at;
  const auto is_same = [&](field f) { return f.text(line - 1) == f.text(line); };
  return line > 1 && !is_split_off(at, line - 1) && at.date.text(line - 1) == day &&
         std::ranges::all_of(std::array{at.hours, at.from, at.to, at.rate, at.kind, at.account}, is_same) &&
         ((b.limits.day >= 0 && all.day > b.limits.day) || (b.limits.week >= 0 && all.week > b.limits.week));
}

// Its day was another one before.
static bool was_new_copy(const wg_block& b, const worker& who, int line, const std::string& before) {
  const std::uint16_t day = date_text_to_day(before.c_str()), first = b.at.first_day.day();
  worked all = hours_around(b, who, day);
  const amount own = regular_hours(b, who, line);
  all.day += own;
  if (week_of(day_of(b.at, line), first) != week_of(day, first)) all.week += own;
  return is_new_copy(b, line, before, all);
}

void drop_overtime(const wg_block& b, const worker& who, int line) {
  const std::string day = b.at.date.text(line);
  if (!is_split_off(b.at, line) &&
      !is_new_copy(b, line, day, hours_around(b, who, date_text_to_day(day.c_str()))))
    take_overtime_back(b, line);
}

int move_hours(const wg_block& b, const worker& who, int line, const std::string& before) {
  const ticket_fields& at = b.at;
  const std::string now = at.date.text(line);
  if (before.empty() || before == now || at.hours.empty(line)) return line;
  if (!is_split_off(at, line) && !was_new_copy(b, who, line, before))
    for (const int n : overtime_of(at, line, before)) at.date.put(now, n);
  if (is_split_off(at, line)) {  // it goes without the line above
    const int above = line_above(at, line, before);
    mark_whole(at, line, above ? kind_of(at, above) : 0);
  }
  line = refill(b, who, line, before, regular_hours(b, who, line));
  join_overtime(b, who, line);  // that day or its week may have room for what was above a limit here
  if (is_overtime_as_whole(at, line)) make_regular(b, who, line, at.hours.number(line));
  if (!is_overtime_as_whole(at, line) && limits_of(who, kind_of(at, line))) at.split_off.put("?", line);
  put_totals(b);
  return line;
}

static void refill_all(const wg_block& b, const worker& who) {
  constexpr amount any_hours = 7 * 2400;
  std::set<std::string> days;
  for (int line = b.at.date.lines(); line; --line) days.insert(b.at.date.text(line));
  for (const std::string& day : days) refill(b, who, 0, day, any_hours);
}

// Hours he was away for earn none, though they count for the limits. Overtime that was typed as such is left
// alone.
static bool earns_no_overtime(const worker& who, std::uint32_t kind) {
  return kind & pay_kind::not_worked || (!who.counts(kind) && !(kind & pay_kind::overtime));
}

int recount_line(const wg_block& b, const worker& who, int line, std::uint32_t before) {
  const ticket_fields& at = b.at;
  const std::uint32_t now = kind_of(at, line);
  const bool earned_none = earns_no_overtime(who, before), earns_none = earns_no_overtime(who, now);
  const bool is_other =
      limits_of(who, now) > limits_of(who, before) || (limits_of(who, now) && earned_none != earns_none);
  if (is_other && at.split_off.empty(line)) at.split_off.put("?", line);
  const std::string date = at.date.text(line), hours = at.hours.text(line);
  const amount had = who.counts(before) ? at.hours.number(line) : 0;
  if (earns_none) join_overtime(b, who, line);
  if (!who.counts(now)) return refill(b, who, line, date, had);
  if (!earned_none || earns_none) return refill(b, who, line, date, 0);
  // Other lines have borne the overtime of hours he was away for. These come anew now, as work.
  at.hours.put("", line);
  line = refill(b, who, line, date, had);
  at.hours.put(hours, line);
  return line;
}

int stop_counting(const wg_block& b, const worker& who, int other, int line) {
  const std::string date = b.at.date.text(other);
  const int lines = b.at.date.lines();
  join_overtime(b, who, other);
  if (other < line) line += b.at.date.lines() - lines;
  return refill(b, who, line, date, b.at.hours.number(other));
}

void recount_ticket(const wg_block& b, const worker& who) {
  const ticket_fields& at = b.at;
  for (int line = at.date.lines(); line; --line) {
    if (earns_no_overtime(who, kind_before(at, line))) make_regular(b, who, line, at.hours.number(line));
    if (is_split_off(at, line) || !earns_no_overtime(who, kind_of(at, line))) continue;
    join_overtime(b, who, line);
    if (who.counts(kind_of(at, line))) at.split_off.put("?", line);
  }
  refill_all(b, who);
}

void recount_weeks(const wg_block& b, const worker& who) {
  const ticket_fields& at = b.at;
  refill_all(b, who);
  std::map<int, amount> asked;  // by week
  for (int line = at.date.lines(); line; --line) {
    const std::uint16_t day = day_of(at, line);
    amount& of_week = asked[week_of(day, at.first_day.day())];
    const amount hours = regular_hours(b, who, line);
    if (!hours || b.limits.week < 0 || hours_around(b, who, day).week - of_week <= b.limits.week) continue;
    at.split_off.put("?", line);
    of_week += hours;
  }
  put_totals(b);
}

bool is_paid_above(const ticket_fields& at, int line, amount shown) {
  while (--line > 0 && at.rate.number(line) != shown) {
  }
  return line > 0;
}

void pay_alike(const wg_block& b, const worker& who, int line, former_rate former) {
  const ticket_fields& at = b.at;
  const amount now = at.rate.number(line), before = former.shown;
  const std::uint32_t kind_here = kind_of(at, line);
  const bool bears_salary_again = b.came_by_itself && kind_here & pay_kind::salary;
  // His record told a wrong rate when the ticket was filed, or he has got a raise from that day on. That
  // holds for the days he was away, too.
  const bool has_right_one = at.rate.is_current() && !b.came_by_itself && !former.was_typed &&
                             !(kind_here & pay_kind::overtime) && is_paid_as_hour(b, who, line);
  if (now == before || (kind_here & pay_kind::any && !bears_salary_again && !has_right_one)) return;
  std::vector<int> others = overtime_of(at, line);
  const bool is_first = former.was_typed && !is_paid_above(at, line, before);
  const auto has_followed = [&](int n) {  // a line without a rate was paid by his salary
    return before ? at.rate.number(n) == rate_for(b.rules, kind_of(at, n), rate_as_shown(b.rules, before))
                  : !is_typed(at.rate, n);
  };
  if ((is_first || has_right_one) && at.wage_code.empty(line)) {
    others.clear();
    for (int n = line + 1; n <= at.rate.lines(); ++n)
      if (at.wage_code.empty(n) || is_typed(at.rate, n)) others.push_back(n);  // not all codes have a rate
  }
  for (const int below : others) {
    const std::uint32_t kind = kind_of(at, below);
    const bool is_hour = !(kind & pay_kind::any & ~pay_kind::overtime),
               has_own_rate = has_right_one && !is_typed(at.rate, below);
    if (!(is_hour || has_own_rate) || !has_followed(below) || has_rate_of_its_own(at, below)) continue;
    if (b.came_by_itself || at.rate.empty(line)) {
      forget_typed(at.rate, below);
      renew_rate(b, who, below);
    } else {
      put_rate(b, below, rate_as_shown(b.rules, now));
    }
    cost_pay(b, who, below);
  }
}

static amount typed_costs(const ticket_fields& at) {
  amount all = 0;
  for (int line = at.cost.lines(); line; --line)
    if (is_typed(at.cost, line)) all += at.cost.number(line);
  return all;
}

// The last hours at work, of that day or of the whole week, become overtime: whichever line was typed last,
// and never those he was away for. What a job's invoice has of other lines stays as it is.
static void move_above(const wg_block& b, const worker& who, int& line, amount above, std::uint32_t kind,
                       const char* question, bool in_week = false) {
  const ticket_fields& at = b.at;
  const std::uint16_t day = day_of(at, line), first = at.first_day.day();
  const std::uint32_t others = (who.uncounted | pay_kind::not_worked) & ~(kind == double_time ? overtime : 0);
  const auto earns_it = [&](int n) {
    const std::uint16_t own_day = day_of(at, n);
    const bool is_near = in_week ? week_of(own_day, first) == week_of(day, first) : own_day == day;
    const bool is_free = n == line || !at.billed.link(n);
    return is_near && is_free && !(kind_of(at, n) & others) && at.hours.number(n) > 0;
  };
  int n = at.hours.lines();
  while (n && !earns_it(n)) --n;
  if (!n || !wants(question)) return;
  const amount costs = typed_costs(at);
  for (; n && above > 0; --n) {
    if (!earns_it(n)) continue;
    const int lines = at.date.lines();
    const amount moved = std::min(above, at.hours.number(n));
    join_alike(b, who, n + make_overtime(b, who, n, moved, kind));
    above -= moved;
    if (n < line) line += at.date.lines() - lines;
  }
  if (typed_costs(at) != costs)
    show_alert(alert::plain, "The job cost that was typed is worked out again: its hours are divided now.");
}

// Of 13 hours, 8 are regular, 4 overtime and one counts double. What is paid higher already stays so.
int offer_overtime(const wg_block& b, const worker& who, int& line) {
  const ticket_fields& at = b.at;
  const std::uint32_t kind = kind_of(at, line);
  if (at.hours.number(line) <= 0 || !limits_of(who, kind)) return 0;
  const std::string date = at.date.text(line);
  const std::uint16_t day = day_of(at, line);
  const auto split_off = [&] { return static_cast<int>(overtime_of(at, line).size()); };
  const int had = split_off();
  const overtime_limits& limits = b.limits;
  const auto exceeds = [](amount hours, amount limit) { return limit >= 0 && hours > limit; };
  const worked before = hours_around(b, who, day);
  if (const amount all = before.day + before.day_overtime; exceeds(all, limits.double_day))
    move_above(b, who, line, all - limits.double_day, double_time, "Doubletime this date - make O/T line");
  if (!who.counts(kind)) return split_off() - had;
  if (const amount all = hours_around(b, who, day).day; exceeds(all, limits.day))
    move_above(b, who, line, all - limits.day, overtime, "Overtime this date - make O/T line");
  if (const amount all = hours_around(b, who, day).week; exceeds(all, limits.week))
    move_above(b, who, line, all - limits.week, overtime, "Overtime this week - make O/T line", true);
  const int made = split_off() - had;
  // A day's overtime may leave room in its week.
  if (const amount lost = before.week - hours_around(b, who, day).week; lost > 0)
    line = refill(b, who, line, date, lost);
  return made;
}
