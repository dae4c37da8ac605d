// Wage lines: kinds of pay, hours and rates, codes, and what accounts bear of each.
#include <array>
#include <ranges>
#include <utility>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "entering.h"
#include "get/common.h"
#include "get/get.h"
#include "inp_vals.h"
#include "modules/document/centres.h"
#include "modules/document/job_accounts.h"
#include "modules/document/typed.h"
#include "paying.h"
#include "tables/emp.h"

namespace {

constexpr struct {
  std::uint32_t kind;
  const char* name;
} kind_names[] = {{pay_kind::salary, "Salary"},
                  {pay_kind::overtime, "Overtime"},
                  {pay_kind::sick, "Sick"},
                  {pay_kind::vacation, "Vacation"},
                  {pay_kind::holiday, "Holiday"},
                  {pay_kind::bonus, "Bonus"},
                  {pay_kind::reimbursement, "Reimbursement"},
                  {pay_kind::other, "Other"},
                  {pay_kind::piecework, "Piece-work"},
                  {pay_kind::prepaid, "Pre-paid"}};

std::string name_of_kind(std::uint32_t kind) {
  std::string all;
  for (const auto& each : kind_names)
    if (kind & each.kind) all += (all.empty() ? "" : ", ") + std::string(each.name);
  return all.empty() ? "Regular" : all;
}

// The kind names the line, unless the user has called it something else. In a batch any name of his stays.
void name_line(const pay_block& b, int line) {
  const std::uint32_t kind = flags_from_text(b.at.kind.text(line).c_str());
  const std::string named = b.at.description.text(line);
  const auto is_called = [&](const std::string& name) {
    return !text_compare_nocase(named.c_str(), name.c_str());
  };
  const std::uint32_t before = b.at.kind.is_current() ? flags_from_text(current_pws()->before_text) : 0;
  const bool stays = b.rules.batch || kind & pay_kind::other || is_typed(b.at.description, line);
  const bool by_kind = named.empty() || is_called(name_of_kind(before)) || !stays;
  if (by_kind && !b.at.rate.empty(line)) b.at.description.put(name_of_kind(kind), line);
}

// As shown.
amount earned_by_hour(const pay_block& b, const record_buffer* employee) {
  const amount hours = fixed_int(employee, emp::fixed::standard_hours),
               hourly = fixed_int(employee, emp::fixed::hourly_rate),
               salary = shown_rate(b.rules, fixed_int(employee, emp::fixed::salary) * 100);
  return hourly || !hours ? hourly : rounded_product(salary, 100, hours);
}

// A salary is paid once, whatever its hours. When another kind turns it into hours, they share it, and get it
// back as a whole when that was a mistake. So do hours that were called a salary: they keep their rate.
void share_salary(pay_block& b, int line) {
  const auto is_salary = [](const std::string& kind) {
    return (flags_from_text(kind.c_str()) & pay_kind::salary) != 0;
  };
  const bool was = is_salary(current_pws()->before_text), is = is_salary(b.at.kind.text(line));
  const amount hours = b.at.hours.number(line), rate = b.at.rate.number(line);
  if (was == is || hours <= 0) return;
  const record_ptr employee = read_of(b.database, T_EMPLOYEE, b.employee);
  const amount own_salary = shown_rate(b.rules, fixed_int(employee.get(), emp::fixed::salary) * 100);
  const shared_salary before = b.shared.employee == b.employee ? b.shared : shared_salary{};
  if (was) {
    // A filed check doesn't tell whether hours were called a salary by mistake.
    const bool was_hours = (rate == before.whole && rate == before.hourly) ||
                           is_rate_of_hour(rate, earned_by_hour(b, employee.get()));
    b.shared = {b.employee, rate, was_hours ? rate : rounded_product(rate, 100, hours)};
  } else {
    // A share that nobody has typed was made of a salary before the check was filed.
    const bool was_shared = own_salary && !is_typed(b.at.rate, line),
               is_usual = rate == rounded_product(own_salary, 100, hours);
    const amount whole = was_shared ? rounded_product(rate, hours, 100) : rate;
    b.shared = {b.employee, is_usual ? own_salary : whole, rate};
    if (rate == before.hourly) b.shared.whole = before.whole;
  }
  b.at.rate.put_amount(is ? b.shared.whole : b.shared.hourly, line);
}

// A salary that another kind has turned into hours is as much for fewer of them, unless a rate was typed.
void share_salary_anew(pay_block& b, int line) {
  const pay_fields& at = b.at;
  const amount before = text_to_int64(current_pws()->before_text), hours = at.hours.number(line),
               rate = at.rate.number(line);
  const bool is_by_hour = flags_from_text(at.kind.text(line).c_str()) & (pay_kind::away | pay_kind::overtime);
  if (!at.hours.is_current() || !is_by_hour || before <= 0 || hours <= 0 || is_typed(at.rate, line)) return;
  const record_ptr employee = read_of(b.database, T_EMPLOYEE, b.employee);
  const bool is_shared = b.shared.employee == b.employee && b.shared.hourly == rate;
  const amount whole =
      is_shared ? b.shared.whole : shown_rate(b.rules, fixed_int(employee.get(), emp::fixed::salary) * 100);
  if (!whole || rate != rounded_product(whole, 100, before)) return;
  b.shared = {b.employee, whole, rounded_product(whole, 100, hours)};
  at.rate.put_amount(b.shared.hourly, line);
}

void change_kind(const pay_block& b, int line, std::uint32_t now) {
  const std::uint32_t before = flags_from_text(b.at.kind.text(line).c_str());
  b.at.kind.put(letters(now), line);
  if (b.at.description.text(line) == name_of_kind(before)) b.at.description.put(name_of_kind(now), line);
}

// A rate of 30.00 that was typed over a salary would be all that he gets.
void take_as_hours(const pay_block& b, int line) {
  const pay_fields& at = b.at;
  const std::uint32_t kind = flags_from_text(at.kind.text(line).c_str()), hour = kind & ~pay_kind::salary;
  const record_ptr employee = read_of(b.database, T_EMPLOYEE, b.employee);
  if (hour == kind || at.hours.number(line) <= 0 ||
      !is_rate_of_hour(at.rate.number(line), earned_by_hour(b, employee.get())) ||
      ask_yes_no(message::plain, "That is the rate of an hour - are these hours") != 1)
    return;
  change_kind(b, line, hour);
}

// Whoever is spared a tax is so whatever kind of pay is typed.
void complete_line(const pay_block& b, int line) {
  const record_ptr employee = read_of(b.database, T_EMPLOYEE, b.employee);
  if (b.at.line_code.empty(line))
    b.at.line_code.put(text_in(employee.get(), emp::text::default_line_code), line);
  const std::uint32_t exempt = spared_taxes(b) << pay_kind::exemptions;
  const std::uint32_t kind = flags_from_text(b.at.kind.text(line).c_str()) | exempt;
  b.at.kind.put(letters(kind), line);
}

// Who has nothing but a salary gets that for his hours, and gets it once.
bool is_paid_by_salary(const pay_block& b, const record_buffer* employee) {
  const paycheck check = check_on_screen(b);
  const auto is_salary = [](const wage_line& line) { return (line.kind & pay_kind::salary) != 0; };
  return fixed_int(employee, emp::fixed::salary) && !fixed_int(employee, emp::fixed::hourly_rate) &&
         std::ranges::none_of(check.wages, is_salary) && std::ranges::none_of(check.ticket_lines, is_salary);
}

// Of an hour, by the line's wage code or kind of pay, or the salary.
void put_usual_rate(const pay_block& b, const record_buffer* employee, int line) {
  const pay_fields& at = b.at;
  std::uint32_t kind = flags_from_text(at.kind.text(line).c_str());
  wage_code code;
  if (find_wage_code(b.database, employee, at.wage_code.text(line), code) && code.has_rate)
    return at.rate.put_number(rate_of_code(b, code, kind), line);
  const amount salary = shown_rate(b.rules, fixed_int(employee, emp::fixed::salary) * 100),
               hours = at.hours.number(line);
  const bool is_by_salary = is_paid_by_salary(b, employee);
  if (is_by_salary && kind & (pay_kind::away | pay_kind::overtime) && hours > 0)  // all that he is paid for
    return at.rate.put_amount(rounded_product(salary, 100, hours), line);
  if (is_by_salary && !(kind & pay_kind::any)) {
    kind |= pay_kind::salary;
    change_kind(b, line, kind);
  }
  const amount hourly =
      rate_for(b.rules, kind, rate_as_shown(b.rules, fixed_int(employee, emp::fixed::hourly_rate)));
  at.rate.put_amount(kind & pay_kind::salary ? salary : hourly, line);
}

// The line of another check that stands there: one that a formula makes is known by that.
wage_line line_of(const paycheck& check, int line, int made_by) {
  if (!made_by) {
    const bool is_there = line <= std::ssize(check.wages) && !check.wages[line - 1].deduction;
    return is_there ? check.wages[line - 1] : wage_line{};
  }
  const auto own = std::ranges::find(check.wages, made_by, &wage_line::deduction);
  return own != check.wages.end() ? *own : wage_line{};
}

// Else the clerk has typed another one in its place: hours at 20.00 where the salary stood.
bool is_same_line(const pay_fields& at, const pay_rules& rules, const wage_line& own, int line) {
  const bool was_salary = own.kind & pay_kind::salary,
             has_no_rate = !is_typed(at.rate, line) && !(was_salary && !at.wage_code.empty(line)),
             has_its_hours = own.hours == at.hours.number(line) && !was_salary;
  return own.deduction || has_no_rate || has_its_hours || shown_rate(rules, own.rate) == at.rate.number(line);
}

// Usual hours are offered for work, or for a salary. They may turn out to be a vacation, or paid by the hour.
bool has_usual_hours(const pay_fields& at, const wage_line& own, int line) {
  const auto is_other = [](std::uint32_t kind) {
    return (kind & pay_kind::any & ~(pay_kind::salary | pay_kind::away)) != 0;
  };
  const std::uint32_t kind = flags_from_text(at.kind.text(line).c_str());
  return own.has_hours && (kind == own.kind || (!is_other(kind) && !is_other(own.kind)));
}

// What was mistyped over the usual hours or kind of pay, and emptied, is that again; so is what a formula
// makes. Whoever empties the usual itself pays no hours, or regular ones.
void renew_emptied_cell(const pay_block& b, int line) {
  const pay_fields& at = b.at;
  const field now{current_pws()->curprompt};
  const int made_by = static_cast<int>(at.made_by.number(line));
  const bool is_usual = now == at.hours || now == at.kind || (made_by && now == at.rate);
  if (!is_usual || !now.empty(line) || (!made_by && at.rate.empty(line))) return;
  put_usual(b, [&](const paycheck& check) {
    const wage_line own = line_of(check, line, made_by);
    const bool is_paid = own.rate || own.hours;
    if (!is_paid || (now == at.kind && !is_same_line(at, b.rules, own, line))) return;
    if (now == at.kind)
      now.put(letters(own.kind), line);
    else if (now == at.rate)
      now.put_amount(shown_rate(b.rules, own.rate), line);
    else if (has_usual_hours(at, own, line))
      now.put_number(own.hours, line);
  });
  if (now.text(line) == current_pws()->before_text) now.put("", line);
}

// He may have got a raise since the check was filed. Whoever empties the filed rate itself doesn't want that.
amount filed_rate(const pay_block& b, int line) {
  const paycheck filed = filed_check(b);
  if (filed.employee != b.employee || line > std::ssize(filed.wages)) return 0;
  const wage_line& then = filed.wages[line - 1];
  const bool is_same =
      letters(then.kind) == b.at.kind.text(line) && then.wage_code == b.at.wage_code.text(line);
  const amount rate = shown_rate(b.rules, then.rate);
  return is_same && rate != text_to_int64(current_pws()->before_text) ? rate : 0;
}

// Whoever empties the rate of hours wants the usual one; a bonus has none.
void renew_emptied_rate(const pay_block& b, int line) {
  constexpr std::uint32_t hours = pay_kind::salary | pay_kind::overtime | pay_kind::away;
  const pay_fields& at = b.at;
  const bool goes = current_pws()->reqevent == field_event::delete_line;
  const bool is_for_hours = !(flags_from_text(at.kind.text(line).c_str()) & pay_kind::any & ~hours);
  const bool is_made = at.made_by.number(line);
  if (goes || is_made || !at.rate.is_current() || !at.rate.empty(line) || at.hours.empty(line) ||
      !is_for_hours)
    return;
  if (const amount then = filed_rate(b, line))
    at.rate.put_amount(then, line);
  else
    put_usual_rate(b, read_of(b.database, T_EMPLOYEE, b.employee).get(), line);
}

// What he earns by the hour: when the stored check was filed, and now, since he may have got a raise.
std::array<amount, 2> hourly_rates(const pay_block& b, const record_buffer* employee) {
  record_ptr then(rctmp());
  rccpy(employee, then.get());
  if (b.doc_address && occ_value(b.working_record, py::value::employee, 1) == b.employee)
    put_usual_pay(then.get(), b.working_record);
  return {fixed_int(then.get(), emp::fixed::hourly_rate), fixed_int(employee, emp::fixed::hourly_rate)};
}

// The rate of a wage code, or his own, is that of a regular hour. Overtime pays more, whichever of the two is
// typed first.
void pay_by_kind(const pay_block& b, int line) {
  const field rate = b.at.rate;
  const std::uint32_t before = flags_from_text(current_pws()->before_text),
                      now = flags_from_text(b.at.kind.text(line).c_str());
  if (is_typed(rate, line) || !rate.number(line) || (before | now) & pay_kind::salary) return;
  const record_ptr employee = read_of(b.database, T_EMPLOYEE, b.employee);
  wage_code code;
  find_wage_code(b.database, employee.get(), b.at.wage_code.text(line), code);
  if (code.has_rate) {
    if (rate.number(line) == rate_of_code(b, code, before)) rate.put_number(rate_of_code(b, code, now), line);
    return;
  }
  for (const amount hourly : hourly_rates(b, employee.get())) {
    const amount shown = rate_as_shown(b.rules, hourly);
    if (rate.number(line) != rate_for(b.rules, before, shown)) continue;
    rate.put_amount(rate_for(b.rules, now, shown), line);
    return;
  }
}

// The code was a wrong one: what the line has from it goes.
void drop_wage_code(const pay_block& b, const record_buffer* employee, const std::string& wrong, int line) {
  const pay_fields& at = b.at;
  wage_code code;
  if (!find_wage_code(b.database, employee, wrong, code)) return;
  const std::uint32_t exempt = spared_taxes(b) << pay_kind::exemptions;
  std::uint32_t kind = flags_from_text(at.kind.text(line).c_str());
  const bool has_its_rate = code.has_rate && at.rate.number(line) == rate_of_code(b, code, kind);
  if (!code.letters.empty() && kind == (flags_from_text(code.letters.c_str()) | exempt)) {
    kind = exempt;
    at.kind.put(letters(kind), line);
  }
  if (has_its_rate && !take_back(at.rate, line)) put_usual_rate(b, employee, line);
  if (at.line_code.text(line) == code.line_code) at.line_code.put("", line);
  if (at.description.text(line) == code.description) {
    at.description.put("", line);
    name_line(b, line);
  }
}

}

// What the distribution has to bear of a line.
amount shared_pay(const wage_line& line) { return line.kind & pay_kind::prepaid ? 0 : line.pay(); }

wage_line line_on_screen(const pay_block& b, int line) {
  const std::vector<wage_line> wages = check_on_screen(b).wages;
  return line <= std::ssize(wages) ? wages[line - 1] : wage_line{};
}

static amount shared_before_change(const pay_block& b, int line) {
  const char* before = current_pws()->before_text;
  wage_line was = line_on_screen(b, line);
  if (b.at.hours.is_current()) {
    was.hours = text_to_int64(before);
    was.has_hours = *before;
  }
  if (b.at.rate.is_current()) was.rate = rate_as_shown(b.rules, text_to_int64(before));
  if (b.at.kind.is_current()) was.kind = flags_from_text(before);
  return shared_pay(was);
}

distribution_line* share_of(const pay_block& b, paycheck& check, const distribution_line& rest, int line,
                            amount pay) {
  std::vector<distribution_line>& shares = check.distribution;
  if (std::ranges::none_of(shares, &distribution_line::by_hand)) return nullptr;
  const auto bears_it = [&](const distribution_line& l) { return &l != &rest && l.value == pay; };
  const auto above = std::views::take(check.wages, line - 1);
  const auto place = b.rules.detail == 'Y' ? std::ranges::count_if(above, shared_pay) : line - 1;
  if (place < std::ssize(shares) && bears_it(shares[place])) return &shares[place];
  const auto own = std::ranges::find_if(shares, bears_it);
  const bool is_known = pay && std::ranges::find(check.wages, pay, shared_pay) == check.wages.end();
  return is_known && own != shares.end() ? &*own : nullptr;
}

namespace {

// Somebody has named an account for just this line's wages: it bears what they come to now. A stored check
// may go on paying what it did.
void compute_with_line(pay_block& b, int line, amount before) {
  const amount more = shared_pay(line_on_screen(b, line)) - before;
  const int accounts = b.at.share.lines();
  compute_check(b);
  paycheck check = check_on_screen(b);
  std::vector<distribution_line>& shares = check.distribution;
  const auto rest = std::ranges::find(shares, false, &distribution_line::by_hand);  // has got it all
  const bool is_paid = more && check.wages_paid == check.sums.gross && rest != shares.end();
  distribution_line* const own = is_paid ? share_of(b, check, *rest, line, before) : nullptr;
  if (!own) return;
  own->value += more;
  rest->value -= more;
  if (std::ssize(shares) > accounts && !rest->value) shares.erase(rest);
  put_check(b, check);
  total_check(b);
}

// What a formula has made, and the user changes, is his from now on. Whoever empties what he has mistyped
// there wants it as the formula makes it, unless he has typed another figure on that line, now or on the
// check that was filed.
void take_over(const pay_block& b, int line) {
  const pay_fields& at = b.at;
  const int made_by = static_cast<int>(at.made_by.number(line));
  if (!made_by) return;
  const bool was_his = !at.taken_over.empty(line),
             is_emptied = !*current_pws()->edit_text && current_pws()->reqevent != field_event::delete_line;
  const wage_line then = line_of(filed_check(b), line, made_by);
  const bool is_as_filed = then.taken_over && then.hours == at.hours.number(line) &&
                           shown_rate(b.rules, then.rate) == at.rate.number(line);
  const bool has_own = is_typed(at.hours, line) || is_typed(at.rate, line) || is_as_filed;
  at.taken_over.put(was_his && is_emptied && !has_own ? "" : "X", line);
}

}

// Until a day that is still to come he works, and is paid.
bool has_left(const record_buffer* employee, std::uint16_t check_day) {
  const auto left = fixed_int(employee, emp::fixed::terminated);
  return left && left <= std::max(today(), check_day) && fixed_int(employee, emp::fixed::rehired) < left;
}

void tell_both_sources(pay_block& b, const paycheck& check) {
  const auto pay = [](const std::vector<wage_line>& lines) {
    return std::ranges::any_of(lines, &wage_line::pay);
  };
  const bool both = pay(check.ticket_lines) && pay(check.wages);
  if (!both || std::exchange(b.told_both_sources, true)) return;
  show_alert(alert::error,
             "Some employees have BOTH a timeticket AND default hours or salary.\r"
             "This may cause overpayment. Examine paychecks carefully!");
}

bool check_changed(pay_block& b) { return !is_abandoned() && may_change(b) && was_edited(); }

void renew_emptied_description(const pay_block& b) {
  const int line = current_line();
  const field at = b.at.description;
  if (!at.is_current() || !was_edited() || !at.empty(line) || b.at.rate.empty(line)) return;
  wage_code code;
  find_wage_code(b.database, read_of(b.database, T_EMPLOYEE, b.employee).get(), b.at.wage_code.text(line),
                 code);
  const std::uint32_t kind = flags_from_text(b.at.kind.text(line).c_str());
  const std::string usual = code.description.empty() ? name_of_kind(kind) : code.description;
  if (usual != current_pws()->before_text) at.put(usual, line);
}

void pay_overtime_by(const pay_rules& rules, std::vector<wage_line>& wages, amount rate, amount before) {
  const auto is_paid_as_before = [before](const wage_line& line) {
    return !(line.kind & pay_kind::any) && line.rate == before;
  };
  if (!rate || !before || std::ranges::any_of(wages, is_paid_as_before)) return;
  const auto overtime_by = [&rules](const wage_line& line, amount regular) {
    return rate_as_shown(rules, rate_for(rules, line.kind, regular));
  };
  for (wage_line& line : wages)
    if (line.kind & pay_kind::overtime && !line.rate_typed && line.wage_code.empty() &&
        line.rate == overtime_by(line, before))
      line.rate = overtime_by(line, rate);
}

static void regular_rate_typed(const pay_block& b, int line) {
  std::vector<wage_line> wages = check_on_screen(b).wages;
  if (!b.at.rate.is_current() || line > std::ssize(wages)) return;
  // A rate that was mistyped for a day at work may stand beside sick hours by now.
  const std::uint32_t kind = wages[line - 1].kind & pay_kind::any;
  if (kind && !(kind & pay_kind::away && !*current_pws()->edit_text)) return;
  const amount before = rate_as_shown(b.rules, text_to_int64(current_pws()->before_text));
  pay_overtime_by(b.rules, wages, wages[line - 1].rate, before);
  for (int n = 1; n <= std::ssize(wages); ++n)
    if (const amount rate = shown_rate(b.rules, wages[n - 1].rate); rate != b.at.rate.number(n))
      b.at.rate.put_amount(rate, n);
}

int wages_field() {
  pay_block& b = pay_screen();
  const int line = current_line();
  if (!check_changed(b)) return 0;
  const amount before = shared_before_change(b, line);
  renew_emptied_cell(b, line);
  renew_emptied_rate(b, line);
  share_salary_anew(b, line);
  if (b.at.rate.is_current()) take_as_hours(b, line);
  regular_rate_typed(b, line);
  if (b.at.kind.is_current() || b.rules.batch) name_line(b, line);
  if (b.at.kind.is_current()) {
    share_salary(b, line);
    pay_by_kind(b, line);
  }
  complete_line(b, line);
  take_over(b, line);
  compute_with_line(b, line, before);
  return 0;
}

int wage_code_field() {
  pay_block& b = pay_screen();
  const pay_fields& at = b.at;
  const int line = current_line();
  if (!check_changed(b)) return 0;
  const amount before = shared_before_change(b, line);
  const record_ptr employee = read_of(b.database, T_EMPLOYEE, b.employee);
  const bool has_own_rate = is_typed_after(at.rate, at.wage_code, line);  // typed over that of a wrong code
  drop_wage_code(b, employee.get(), current_pws()->before_text, line);
  if (*current_pws()->before_text) at.hours.put_parts({}, line);  // the account that it had named
  wage_code code;
  if (find_wage_code(b.database, employee.get(), at.wage_code.text(line), code)) {
    const std::uint32_t kind = flags_from_text(at.kind.text(line).c_str());
    if (code.has_rate && !has_own_rate) {
      give_way(at.rate, at.wage_code, line);
      at.rate.put_number(rate_of_code(b, code, kind), line);
      if (code.letters.empty()) change_kind(b, line, kind & ~pay_kind::salary);  // it is the rate of an hour
    }
    if (!code.line_code.empty()) at.line_code.put(code.line_code, line);
    if (!code.description.empty() && !is_typed(at.description, line))
      at.description.put(code.description, line);
    if (!code.letters.empty()) at.kind.put(code.letters, line);
    complete_line(b, line);
  }
  take_over(b, line);
  compute_with_line(b, line, before);
  return 0;
}
