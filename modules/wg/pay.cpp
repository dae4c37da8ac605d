// What a line pays: its rate, kind of pay and wage code, and the salary, which one line bears.
#include "alerts/alerts.h"
#include "dataset/dataset.h"
#include "get/common.h"
#include "modules/document/typed.h"
#include "wg.h"

bool is_paid(const wg_block& b) {
  return fixed_int(b.working_record, timeticket::fixed::flags) & timeticket::flags::paid;
}

namespace {

// A rate was typed for a day above, and for those behind it, had that one no wage code and no other kind of
// pay. Should these be a mistake, this day goes by the rate, too.
bool may_follow_rate_above(const ticket_fields& at, int line) {
  for (int n = line - 1; n > 0; --n)
    if ((!at.wage_code.empty(n) || kind_of(at, n) & pay_kind::any) &&
        at.typed_together.text(n) == at.typed_together.text(line) &&
        (is_typed(at.rate, n) || has_given_way(at.rate, n)))
      return true;
  return false;
}

void put_salary(const wg_block& b, const worker& who, int line) {
  const ticket_fields& at = b.at;
  if (at.hours.empty(line)) at.hours.put_amount(who.salary_hours, line);
  at.kind.put(letters(pay_kind::salary | who.exempt), line);
  at.rate.put_amount(shown_rate(b.rules, who.salary), line);
  if (may_follow_rate_above(at, line)) set_aside(at.rate, line);
}

// A ticket that was paid without his salary: the paycheck has it.
bool is_salary_on_check(const wg_block& b) {
  return is_paid(b) && std::ranges::none_of(lines_of_ticket(b.working_record),
                                            [](const wage_line& l) { return l.kind & pay_kind::salary; });
}

bool has_salary_elsewhere(const ticket_fields& at, int line) {
  for (int n = at.kind.lines(); n; --n)
    if (n != line && kind_of(at, n) & pay_kind::salary) return true;
  return false;
}

}

// The first line of work bears his salary; other hours have the hourly rate, or one that was typed above.
void put_usual_rate(const wg_block& b, const worker& who, int line) {
  const ticket_fields& at = b.at;
  const std::uint32_t kind = kind_of(at, line);
  if (kind & pay_kind::piecework || !at.rate.empty(line)) return;
  const bool is_work = !(kind & ~(pay_kind::salary | who.exempt));
  const amount typed = rate_typed_above(b, line);
  if (who.salary && is_work && !typed && !has_salary_elsewhere(at, line) && !is_salary_on_check(b))
    return put_salary(b, who, line);
  if (!kind && who.exempt) at.kind.put(letters(who.exempt), line);
  const bool has_own_pay = kind & pay_kind::away && who.has_pay();  // the rate above is for hours at work
  put_rate(b, line, typed && !has_own_pay ? typed : own_rate(b, who, line));
}

// What the line pays when nobody has typed a rate there: that of its wage code, or his own. His salary pays
// no overtime, for instance, nor what was typed as free of a tax.
void renew_rate(const wg_block& b, const worker& who, int line) {
  wage_code code;
  find_wage_code(b.database, who.employee.get(), b.at.wage_code.text(line), code);
  if (code.has_rate) return put_rate_of_code(b, code, line);
  const std::uint32_t kind = kind_of(b.at, line);
  b.at.rate.put("", line);
  put_usual_rate(b, who, line);
  if (b.at.rate.empty(line) && kind && !is_paid_by_salary(who, kind))
    put_rate(b, line, base_rate(b, who, line, 0));
}

// The salary ------------------------------------------------------------------------------------------------

// Hours at work that have his own pay.
static bool may_bear_salary(const wg_block& b, const worker& who, int line) {
  const ticket_fields& at = b.at;
  if (at.hours.empty(line) || kind_of(at, line) & pay_kind::any) return false;
  const bool is_by_hour = is_paid_as_hour(b, who, line);
  return at.rate.empty(line) || (is_by_hour && at.wage_code.empty(line));
}

// Another line bears his salary. F10 offers the overtime of this one.
static void pay_beside_salary(const wg_block& b, const worker& who, int line) {
  const ticket_fields& at = b.at;
  at.kind.put(letters(kind_of(at, line) & ~pay_kind::salary), line);
  at.rate.put("", line);
  put_usual_rate(b, who, line);
  cost_pay(b, who, line);
  recount_line(b, who, line, pay_kind::salary);
}

void pay_copy_beside_salary(const wg_block& b, int line) {
  const worker who(b);
  if (who.salary && kind_of(b.at, line) & pay_kind::salary) pay_beside_salary(b, who, line);
}

// The line has become work, or lost a mistyped rate, and stands above the one that bears his salary: now it
// does.
void take_salary_up(const wg_block& b, const worker& who, int line) {
  const ticket_fields& at = b.at;
  if (!who.salary || !may_bear_salary(b, who, line)) return;
  int below = line + 1;
  while (below <= at.kind.lines() && !(kind_of(at, below) & pay_kind::salary)) ++below;
  if (below > at.kind.lines()) return;
  const amount rate = at.rate.number(below);
  put_salary(b, who, line);
  at.rate.put_amount(rate, line);
  pay_beside_salary(b, who, below);
}

// The line that bears his salary goes, or is paid otherwise: the first of his other work bears it then. rate:
// as that line shows it, for he may have got a raise since. Gives where `line` stands now.
int hand_salary_on(const wg_block& b, const worker& who, int line, amount rate) {
  if (!who.salary || has_salary_elsewhere(b.at, line)) return line;
  for (int n = 1; n <= b.at.hours.lines(); ++n) {
    if (n == line || !may_bear_salary(b, who, n)) continue;
    put_salary(b, who, n);
    b.at.rate.put_amount(rate, n);
    cost_pay(b, who, n);
    return stop_counting(b, who, n, line);
  }
  return line;
}

// The kind of pay -------------------------------------------------------------------------------------------

namespace {

// How a line was paid before its kind was typed.
struct former_pay {
  former_pay(const wg_block& b, const worker& who, int line)
      : kind(flags_from_text(current_pws()->before_text)),
        bore_salary(kind & pay_kind::salary && !has_salary_elsewhere(b.at, line)),
        rate(b.at.rate.number(line)),
        shows_salary(kind & pay_kind::salary && !is_typed(b.at.rate, line) &&
                     (bore_salary || rate == shown_rate(b.rules, who.salary))),
        of_regular_hour(base_rate(b, who, line, shows_salary ? kind : kind & ~pay_kind::salary)),
        is_salaried_hour(has_share_of_salary(b, who, line, kind) ||
                         (who.salary && who.hourly && rate == rate_for(b.rules, kind, who.hourly))) {
    const former_text was_called(b.at.kind, line);
    handed_on = rate_typed_above(b, line + 1);
  }
  std::uint32_t kind;
  bool bore_salary;        // a second line that is called so has a rate of its own
  amount rate;             // as the line showed it
  bool shows_salary;       // a rate that was typed over it is for whatever the line is called now
  amount of_regular_hour;  // from which that of overtime follows
  bool is_salaried_hour;   // of somebody with a salary, at his own rate
  amount handed_on;        // to the days behind: rate_typed_above
};

bool is_no_hour_at_work(std::uint32_t kind) { return kind & pay_kind::any && !(kind & pay_kind::overtime); }

// What was typed for hours that had been called overtime stays as it is when they are none, and when they are
// after all: a mark of their own tells that. Gives what a regular hour would pay then; 0: nothing was.
amount rate_typed_for_overtime(const wg_block& b, int line, const former_pay& before) {
  const field hours = b.at.hours;
  const std::uint32_t kind = kind_of(b.at, line);
  const bool was_overtime = before.kind & pay_kind::overtime, is_overtime = kind & pay_kind::overtime;
  const amount rate = rate_as_shown(b.rules, before.rate);
  if (was_overtime && !is_overtime && is_typed_after(b.at.rate, b.at.kind, line)) {
    set_aside(hours, line);
    return rate;
  }
  if (was_overtime || !is_overtime || !has_given_way(hours, line)) return 0;
  forget_given_up(hours, line);
  return rate * usual_rate / overtime_factor(kind);
}

// What a regular hour of the line pays now. The rate that was typed above is that of hours at work. Sick
// ones, for instance, have his own, or belong to his salary.
amount settle_regular_rate(wg_block& b, const worker& who, int line, const former_pay& before) {
  const std::uint32_t kind = kind_of(b.at, line);
  if (const amount typed = rate_typed_for_overtime(b, line, before)) return typed;
  const amount typed_above = rate_typed_above(b, line);
  const bool becomes_work =
      !is_no_hour_at_work(kind) && (b.at.rate.empty(line) || is_no_hour_at_work(before.kind));
  if (typed_above && becomes_work && before.of_regular_hour == who.hourly) return typed_above;
  const bool was_away = before.kind & pay_kind::away;
  const bool goes_away = is_no_hour_at_work(kind) && kind & pay_kind::away && !was_away;
  if (typed_above && goes_away && before.of_regular_hour == typed_above && who.has_pay()) {
    forget_typed(b.at.rate, line);
    b.at.rate.put("", line);
    return who.hourly;
  }
  return before.of_regular_hour;
}

// A salary is paid once, whatever he did. Another kind of pay makes hours of it, unless he was away, and
// gives it back when that was a mistake.
void pay_by_kind(wg_block& b, const worker& who, int line, const former_pay& before) {
  const std::uint32_t kind = kind_of(b.at, line);
  const amount regular = settle_regular_rate(b, who, line, before);
  const bool is_salary = kind & pay_kind::salary;
  const bool was_usual_overtime = before.kind & pay_kind::overtime && !::is_typed(b.at.rate, line);
  const bool is_typed =
      !before.is_salaried_hour && !b.at.rate.empty(line) && (is_salary || !before.shows_salary);
  const bool is_in_salary =
      is_salary || is_paid_by_salary(who, kind) || (before.is_salaried_hour && !(kind & pay_kind::any));
  if (before.is_salaried_hour && is_salary) {
    b.at.rate.put_amount(shown_rate(b.rules, who.salary), line);
  } else if (!is_typed && is_in_salary) {
    b.at.rate.put("", line);
    if (!(kind & pay_kind::away)) put_usual_rate(b, who, line);
  } else if (regular && (!is_salary || was_usual_overtime)) {
    put_rate(b, line, regular);
  }
}

// One line of his work bears the salary. Gives where `line` stands now.
int move_salary(const wg_block& b, const worker& who, int line, const former_pay& before) {
  if (before.bore_salary && !(kind_of(b.at, line) & pay_kind::salary))
    return hand_salary_on(b, who, line, before.shows_salary ? before.rate : shown_rate(b.rules, who.salary));
  if (before.kind & pay_kind::any && !before.bore_salary) take_salary_up(b, who, line);
  return line;
}

// The days behind a line go by the rate that was typed there, if that is for hours at work. `before`: what
// they went by until it was called otherwise; 0: their own. Those that gave it up then get it back when that
// was a mistake, also the one that has borne the salary since. What another line's salary pays stays so.
void pay_days_behind(const wg_block& b, const worker& who, int line, amount before) {
  const ticket_fields& at = b.at;
  if (rate_typed_above(b, line + 1) == before) return;
  for (int n = line + 1; n <= at.hours.lines(); ++n) {
    const std::uint32_t kind = kind_of(at, n);
    const bool gets_it_back = !before && has_given_way(at.rate, n),
               is_in_salary = who.salary && at.rate.empty(n) && has_salary_elsewhere(at, n);
    if (!at.wage_code.empty(n) || (!gets_it_back && (is_in_salary || is_no_hour_at_work(kind)))) continue;
    const amount followed = rate_for(b.rules, kind, before ? before : own_rate(b, who, n));
    if (!gets_it_back && at.rate.number(n) != followed) return;
    forget_given_up(at.rate, n);
    if (before) set_aside(at.rate, n);
    if (gets_it_back) at.kind.put(letters(kind & ~pay_kind::salary), n);
    forget_typed(at.rate, n);
    renew_rate(b, who, n);
    cost_pay(b, who, n);
  }
}

// Gives where the line stands now. What was offered as overtime as a whole is offered anew.
int recount_kind(const wg_block& b, const worker& who, int line, std::uint32_t before) {
  const bool was_offered = is_overtime_as_whole(b.at, line);
  const int now_at = recount_line(b, who, line, before);
  if (was_offered) b.at.split_off.put(regular_hours(b, who, now_at) ? "?" : "", now_at);
  return now_at;
}

// Below pieces a line begins as one more. Of hours typed there, overtime would be lost.
bool is_hour_below_pieces(const wg_block& b, const worker& who, int line) {
  return kind_of(b.at, line) & pay_kind::piecework && !*current_pws()->before_text &&
         is_paid_as_hour(b, who, line);
}

bool is_hour_over_salary(const wg_block& b, const worker& who, int line) {
  const std::uint32_t kind = kind_of(b.at, line);
  const amount rate = rate_as_shown(b.rules, b.at.rate.number(line));
  return kind & pay_kind::salary && is_rate_of_hour(rate, base_rate(b, who, line, kind));
}

// Hours that were typed where pieces, or his salary, would be paid. Gives where the line stands now.
int take_as_hours(const wg_block& b, const worker& who, int line) {
  const std::uint32_t kind = kind_of(b.at, line);
  if (!is_hour_below_pieces(b, who, line) && !is_hour_over_salary(b, who, line)) return line;
  if (ask_yes_no(message::plain, "That is the rate of an hour - are these hours") != 1) return line;
  b.at.kind.put(letters(who.exempt), line);
  renew_charge(b, who, line, usual_charge(b, who, line, kind));
  line = recount_line(b, who, line, kind);
  return kind & pay_kind::salary ? hand_salary_on(b, who, line, text_to_int64(current_pws()->before_text))
                                 : line;
}

}

int kind_field() {
  wg_block& b = ticket_screen();
  int line = current_line();
  if (!is_changed(b)) return 0;
  const worker who(b);
  const former_pay before(b, who, line);
  const bool had_hours = !b.at.hours.empty(line);
  b.at.kind.put(letters(kind_of(b.at, line) | who.exempt), line);  // which the typed letters leave out
  pay_by_kind(b, who, line, before);
  pay_days_behind(b, who, line, before.handed_on);
  line = move_salary(b, who, line, before);
  line = recount_kind(b, who, line, before.kind);
  renew_charge(b, who, line, usual_charge(b, who, line, before.kind));
  current_pws()->curline = line;
  const bool got_hours = !had_hours && !b.at.hours.empty(line);  // a salary brings its usual ones
  if (got_hours)
    cost_line(b, who, line);
  else
    cost_pay(b, who, line);
  put_totals(b);
  return 0;
}

amount rate_typed_above(const wg_block& b, int line) {
  const ticket_fields& at = b.at;
  for (int n = line - 1; n > 0; --n) {
    const bool is_work = !(kind_of(at, n) & pay_kind::any);
    const bool is_of_code = !at.wage_code.empty(n) && !is_split_off(at, line);
    if (is_work && !is_of_code && at.typed_together.text(n) == at.typed_together.text(line) &&
        is_typed(at.rate, n))
      return rate_as_shown(b.rules, at.rate.number(n));
  }
  return 0;
}

// His record told a wrong salary when the ticket was filed, and the right one is typed now. The days beside
// it cost their jobs what an hour of that comes to.
static void cost_days_in_salary(const wg_block& b, const worker& who, int line) {
  const ticket_fields& at = b.at;
  const bool is_his =
      kind_of(at, line) & pay_kind::salary && at.rate.number(line) == shown_rate(b.rules, who.salary);
  for (int n = is_his ? at.hours.lines() : 0; n; --n)
    if (n != line && at.rate.empty(n) && !at.hours.empty(n)) cost_pay(b, who, n);
}

// Whoever empties a rate wants the usual one.
int rate_field() {
  wg_block& b = ticket_screen();
  if (!is_changed(b)) return 0;
  const worker who(b);
  const int line = current_pws()->curline = take_as_hours(b, who, current_line());
  const wage_line typed = line_on_screen(b, line);
  const bool is_emptied = b.at.rate.empty(line);
  const former_rate former{.shown = text_to_int64(current_pws()->before_text),
                           .was_typed = was_typed(b.at.rate, line)};
  if (!is_emptied) mark_typed(b.at.rate, line);
  b.came_by_itself = is_emptied && typed.has_hours && !(typed.kind & pay_kind::piecework);
  if (b.came_by_itself) renew_rate(b, who, line);
  pay_alike(b, who, line, former);
  if (is_emptied) take_salary_up(b, who, line);
  cost_pay(b, who, line);
  cost_days_in_salary(b, who, line);
  put_totals(b);
  return 0;
}

// Wage codes ------------------------------------------------------------------------------------------------

// The rate is for the code's own kind of pay, or else for an hour: then the line is no salary any more.
void put_rate_of_code(const wg_block& b, const wage_code& code, int line) {
  if (!code.has_rate) return;
  forget_given_up(b.at.rate, line);
  give_way(b.at.rate, b.at.wage_code, line);
  forget_typed(b.at.rate, line);
  if (code.letters.empty()) {
    const std::uint32_t kind = kind_of(b.at, line);
    b.at.kind.put(letters(kind & ~pay_kind::salary), line);
    put_rate(b, line, code.rate);
  } else {
    b.at.rate.put_amount(shown_rate(b.rules, code.rate), line);
  }
}

// The code was a wrong one. What the line has from it goes, and the employee's own rate counts again.
static void drop_wage_code(const wg_block& b, const worker& who, const std::string& wrong, int line) {
  const ticket_fields& at = b.at;
  wage_code code;
  if (!find_wage_code(b.database, who.employee.get(), wrong, code)) return;
  const std::uint32_t kind = kind_of(at, line), made = flags_from_text(code.letters.c_str()) | who.exempt;
  if (code.has_rate && !is_typed(at.rate, line)) {
    if (!take_back(at.rate, line)) at.rate.put("", line);
    if (rate_as_shown(b.rules, at.rate.number(line)) == rate_typed_above(b, line))
      mark_rate_from_above(at, line);
  }
  if (!code.letters.empty() && kind == made) at.kind.put(letters(who.exempt), line);
  if (!code.description.empty() && at.description.text(line) == code.description) {
    at.description.put("", line);
    put_usual_description(b, who, line);
  }
  if (at.rate.empty(line) && !(kind_of(at, line) & pay_kind::piecework)) renew_rate(b, who, line);
}

int list_wage_codes() {
  const wg_block& b = ticket_screen();
  droplist_add(drop_list::first_title, "Wage Code - Desc", b.at.wage_code);
  for (const wage_code& code : wage_codes(b.database, worker(b).employee.get()))
    droplist_add(drop_list::entry, row_of(code).c_str(), b.at.wage_code);
  return 0;
}

static void take_wage_code(wg_block& b, const worker& who, const wage_code& code, int line) {
  const ticket_fields& at = b.at;
  if (!code.hours.empty()) at.hours.put(code.hours, line);
  if (!code.description.empty() && !is_typed(at.description, line))
    at.description.put(code.description, line);
  if (!code.letters.empty()) at.kind.put(letters(flags_from_text(code.letters.c_str()) | who.exempt), line);
}

// A wage code may name the account that bears its hours.
static void follow_account_of_code(const wg_block& b, const worker& who, const std::string& before,
                                   int line) {
  wage_code former, now;
  find_wage_code(b.database, who.employee.get(), before, former);
  find_wage_code(b.database, who.employee.get(), b.at.wage_code.text(line), now);
  if (!former.account.account && !now.account.account) return;
  std::vector<int> lines = overtime_of(b.at, line);
  lines.push_back(line);
  for (const int n : lines)
    if (has_own_account(b.at, n)) renew_own_account(b, who, n);
}

// To the days behind, while the line had its former code.
static amount rate_handed_on(const wg_block& b, int line) {
  const former_text had(b.at.wage_code, line);
  return rate_typed_above(b, line + 1);
}

int wage_code_field() {
  wg_block& b = ticket_screen();
  const ticket_fields& at = b.at;
  const int line = current_line();
  if (!is_changed(b)) return 0;
  const worker who(b);
  const amount rate = at.rate.number(line), handed_on = rate_handed_on(b, line);
  const std::uint32_t kind = kind_of(at, line);
  const std::string hours = at.hours.text(line), description = at.description.text(line),
                    before = current_pws()->before_text, typed = at.wage_code.text(line);
  const bool has_own_rate = is_typed_after(at.rate, at.wage_code, line) &&  // over that of a wrong code
                            rate_as_shown(b.rules, rate) != rate_typed_above(b, line);
  drop_wage_code(b, who, before, line);
  wage_code code;
  const bool is_known = find_wage_code(b.database, who.employee.get(), typed, code);
  if (is_known && !has_own_rate) put_rate_of_code(b, code, line);
  if (is_known)
    take_wage_code(b, who, code, line);
  else
    at.wage_code.put("", line);
  give_to_overtime(at, at.wage_code, before, line);
  follow_account_of_code(b, who, before, line);
  give_to_overtime(at, at.description, description, line);
  const bool has_others = at.hours.text(line) != hours;
  pay_alike(b, who, line, {.shown = rate});
  if (!is_known) take_salary_up(b, who, line);
  pay_days_behind(b, who, line, handed_on);
  current_pws()->curline = recount_line(b, who, line, kind);
  renew_charge(b, who, current_line(), usual_charge(b, who, current_line(), kind));
  if (has_others)
    cost_line(b, who, current_line());
  else
    cost_pay(b, who, current_line());
  put_totals(b);
  if (!is_known && !typed.empty())
    refuse_field(at.wage_code, current_line(), ("There is no wage code " + typed).c_str());
  return 0;
}
