// A check whose name was mistyped goes to the right employee.
#include <map>
#include <optional>
#include <tuple>
#include <utility>

#include "bookkit/bookkit.h"
#include "entering.h"
#include "modules/document/centres.h"
#include "modules/document/journal.h"
#include "paying.h"
#include "tables/emp.h"

namespace {

std::uint32_t kind_of(const wage_line& line) { return line.kind & pay_kind::any; }
bool is_work(const wage_line& line) { return !(kind_of(line) & ~pay_kind::salary); }

// What was typed beside the usual lines of the wrong one, but for hours at his own rates: a salary, for
// instance, pays for work and for sick days.
std::vector<wage_line> further_lines(std::vector<wage_line> typed, const std::vector<wage_line>& wrong,
                                     const std::vector<wage_line>& usual) {
  const auto work = [](const wage_line& line) { return kind_of(line) & ~pay_kind::salary; };
  const auto take_away = [&](const wage_line& own) {
    if (const auto at = std::ranges::find(typed, work(own), work); at != typed.end()) typed.erase(at);
  };
  std::ranges::for_each(wrong, take_away);
  for (const wage_line& line : usual)  // now pays what was typed for want of it
    if (line.pay() && !std::ranges::count(wrong, work(line), work)) take_away(line);
  std::erase_if(typed, [&](const wage_line& line) {
    return line.rate && std::ranges::count(wrong, line.rate, &wage_line::rate);
  });
  return typed;
}

// The program offers hours and a rate for the usual lines, and a rate for a wage code: whatever was typed
// over those stays.
bool has_own_hours(const wage_line& line, const wage_line& offered) {
  return line.hours_typed || line.hours != offered.hours;
}
bool has_own_rate(const wage_line& line, amount offered) { return line.rate_typed || line.rate != offered; }

// Somebody who is paid by the hour has no place for a salary that was typed. It waits for one who gets one.
void note_typed_rates(typed_rates& noted, const std::vector<wage_line>& typed,
                      const std::vector<wage_line>& usual) {
  for (const wage_line& own : usual)
    if (const auto line = std::ranges::find(typed, kind_of(own), kind_of);
        line != typed.end() && line->wage_code.empty())
      noted.note(kind_of(own), has_own_rate(*line, own.rate) ? line->rate : 0);
  // The rate of an hour that was typed over a salary is one for hours.
  const auto hours = std::ranges::find(typed, 0u, kind_of);
  const bool is_over_salary = hours != typed.end() && hours->rate_typed && hours->wage_code.empty() &&
                              !std::ranges::count(usual, 0u, kind_of);
  if (is_over_salary) noted.note(0, hours->rate);
}

void take_typed_rates(const typed_rates& noted, std::vector<wage_line>& usual) {
  for (wage_line& line : usual)
    if (const amount rate = noted.of(kind_of(line))) {
      line.rate = rate;
      line.rate_typed = true;
    }
}

// What a line has from the wrong one's record, it gets from that of the right one.
void hand_over(const pay_block& b, const record_buffer* employee, const record_buffer* wrong_one,
               wage_line& line) {
  const auto code_of = [](const record_buffer* who) { return text_in(who, emp::text::default_line_code); };
  const auto exempt_as = [](const record_buffer* who) {
    return usual_exemptions(who) << pay_kind::exemptions;
  };
  const auto rate_by_code = [&](const record_buffer* who) -> amount {
    wage_code code;
    const bool has_rate = find_wage_code(b.database, who, line.wage_code, code) && code.has_rate;
    return has_rate ? rate_as_shown(b.rules, rate_of_code(b, code, line.kind)) : 0;
  };
  if (!line.has_hours && !line.rate) return;  // an empty one
  if (const amount own = rate_by_code(employee); own && !has_own_rate(line, rate_by_code(wrong_one)))
    line.rate = own;
  if (!line.wage_code.empty()) line.account = {};
  if (line.line_code == code_of(wrong_one)) line.line_code = code_of(employee);
  line.kind = (line.kind & ~exempt_as(wrong_one)) | exempt_as(employee);
}

// `lines` have the rate that was typed for his regular hours.
void pay_overtime_by_typed(const pay_rules& rules, std::vector<wage_line>& lines,
                           const std::vector<wage_line>& usual) {
  const auto own = std::ranges::find(usual, 0u, kind_of);
  const auto now = std::ranges::find(lines, 0u, kind_of);
  if (own != usual.end() && now != lines.end() && now->wage_code.empty())
    pay_overtime_by(rules, lines, now->rate, own->rate);
}

// The usual hours of the wrong one have turned out to be a vacation, say, or are paid by a wage code.
bool is_called_otherwise(const pay_block& b, const record_buffer* wrong_one,
                         const std::vector<wage_line>& typed, const std::vector<wage_line>& before) {
  if (typed.empty() || before.empty() || !typed[0].has_hours || !is_work(before[0])) return false;
  wage_code code;
  find_wage_code(b.database, wrong_one, typed[0].wage_code, code);
  if (is_work(typed[0])) return code.has_rate;
  const auto is_usual_line = [&](const wage_line& line) {  // another one may have been inserted above it
    return is_work(line) && (line.hours == before[0].hours || line.rate == before[0].rate) && line.rate;
  };
  return kind_of(typed[0]) & pay_kind::away && std::ranges::none_of(typed, is_usual_line);
}

// Then so do those of the right one. His salary pays for all of them, unless they have a rate of their own.
void call_otherwise(const pay_rules& rules, wage_line& own, wage_line typed, const wage_line& before) {
  if (!has_own_hours(typed, before)) typed.hours = own.hours;
  typed.has_hours |= own.has_hours;
  const bool is_salary = own.kind & pay_kind::salary && typed.hours;
  if (!typed.rate_typed && typed.wage_code.empty())
    typed.rate = is_salary
                     ? rate_as_shown(rules, rounded_product(shown_rate(rules, own.rate), 100, typed.hours))
                     : own.rate;
  own = std::move(typed);
}

// The lines of somebody who is paid like the wrong one. Beside the usual ones nothing is offered: whoever
// paid sick hours there had to type a rate, and the wrong one's is meant to be that of the right one.
void take_typed_lines(std::vector<wage_line>& typed, const std::vector<wage_line>& before,
                      const std::vector<wage_line>& usual) {
  std::vector<bool> is_taken(before.size());
  for (wage_line& line : typed) {
    const auto same_kind = std::ranges::find(before, kind_of(line), kind_of) - before.begin(),
               same_rate = std::ranges::find(before, line.rate, &wage_line::rate) - before.begin();
    const bool has_kind = same_kind < std::ssize(before), is_usual = has_kind && !is_taken[same_kind];
    if (has_kind) is_taken[same_kind] = true;
    if (has_kind && !has_own_hours(line, before[same_kind])) {
      line.hours = usual[same_kind].hours;
      line.has_hours |= usual[same_kind].has_hours;
    }
    if (same_rate < std::ssize(before) && !(is_usual && line.rate_typed)) line.rate = usual[same_rate].rate;
  }
}

// Who is paid in another way, by salary instead of hours for instance, begins with his usual lines, for the
// hours at work that were typed, and the further ones follow.
std::vector<wage_line> paid_otherwise(typed_rates& on_hold, const std::vector<wage_line>& typed,
                                      const std::vector<wage_line>& before, std::vector<wage_line> usual) {
  const auto work_of = [](auto& lines) { return std::ranges::find_if(lines, is_work); };
  const auto own = work_of(before), work = work_of(typed);
  const auto his = work_of(usual);
  const bool has_all = work != typed.end() && own != before.end() && his != usual.end();
  if (has_all && has_own_hours(*work, *own)) {
    his->hours = work->hours;
    his->hours_typed = work->hours_typed;
  }
  for (wage_line& line : usual)
    if (const auto same = std::ranges::find(typed, kind_of(line), kind_of);
        kind_of(line) & pay_kind::overtime && same != typed.end() && same->hours) {
      line.hours = same->hours;
      line.hours_typed = same->hours_typed;
    }
  note_typed_rates(on_hold, typed, before);
  take_typed_rates(on_hold, usual);
  return usual;
}

// A salary pays for all hours at work, but for those with a rate of their own, which are kept.
void tell_overtime_left_out(const pay_block& b, const std::vector<wage_line>& typed,
                            const std::vector<wage_line>& kept, const std::vector<wage_line>& usual) {
  const auto overtime_in = [&usual](const std::vector<wage_line>& lines) {
    amount hours = 0;
    for (const wage_line& line : lines)
      if (kind_of(line) & pay_kind::overtime && !std::ranges::count(usual, kind_of(line), kind_of))
        hours += line.hours;
    return hours;
  };
  const amount hours = overtime_in(typed) - overtime_in(kept);
  if (!hours) return;
  const std::string told = get::trimmed(get::pictured("###,###^##", hours));
  show_alert(alert::plain, (b.at.name.text() + " has no hourly rate on file: the " + told +
                            " hours of overtime typed are left out")
                               .c_str());
}

// A stored check may be from the payroll batch. Nobody has typed the hours that it had offered for a salary.
void take_hours_of_batch(const pay_block& b, const record_buffer* wrong_one,
                         const std::vector<wage_line>& typed, paycheck& wrong) {
  pay_rules of_batch = b.rules;
  of_batch.batch = true;
  const amount hours = hours_of_salary(wrong, of_batch, wrong_one);
  const auto is_salary = [](const wage_line& line) { return kind_of(line) == pay_kind::salary; };
  const auto own = std::ranges::find_if(wrong.wages, is_salary);
  const auto filed = std::ranges::find_if(typed, is_salary);
  if (own != wrong.wages.end() && filed != typed.end() && filed->hours == hours) own->hours = hours;
}

// What was typed under a wrong name was meant for the right one: hours and further lines, at his own rates.
void keep_typed_wages(pay_block& b, const record_buffer* employee, const record_buffer* wrong_one,
                      paycheck& check) {
  paycheck wrong{.employee = b.filled_for, .ticket = b.at.ticket.link(), .check_day = check.check_day};
  begin_paycheck(wrong, b.rules, wrong_one);
  std::vector<wage_line> typed = check_on_screen(b).wages, usual = std::exchange(check.wages, {});
  take_hours_of_batch(b, wrong_one, typed, wrong);
  const std::vector<wage_line>& before = wrong.wages;
  std::erase_if(typed, &wage_line::deduction);
  std::optional<wage_line> otherwise;
  if (is_called_otherwise(b, wrong_one, typed, before)) {
    otherwise = typed[0];
    hand_over(b, employee, wrong_one, *otherwise);
  }
  if (std::ranges::equal(before, usual, {}, kind_of, kind_of)) {
    take_typed_lines(typed, before, usual);
    pay_overtime_by_typed(b.rules, typed, usual);
    if (otherwise) {
      typed[0] = usual[0];
      call_otherwise(b.rules, typed[0], *otherwise, before[0]);
    }
  } else {
    const auto beside_work = [&](std::vector<wage_line> lines) {  // whose line is told below
      if (otherwise) std::erase_if(lines, is_work);
      return lines;
    };
    if (otherwise) typed.erase(typed.begin());
    check.wages = paid_otherwise(b.rates_on_hold, beside_work(typed), before, usual);
    pay_overtime_by_typed(b.rules, check.wages, usual);
    if (const auto own = std::ranges::find_if(check.wages, is_work); otherwise && own != check.wages.end())
      call_otherwise(b.rules, *own, *otherwise, before[0]);
    const std::vector<wage_line> all =
        std::exchange(typed, further_lines(typed, beside_work(before), beside_work(usual)));
    tell_overtime_left_out(b, all, typed, usual);
  }
  for (wage_line& line : typed) {
    hand_over(b, employee, wrong_one, line);
    check.wages.push_back(std::move(line));
  }
}

// Typed before anybody was named: hours and rates of his usual kinds of pay, and further lines.
void take_first_wages(const pay_block& b, const record_buffer* employee, std::vector<wage_line>& usual) {
  const std::vector<wage_line> his = usual;
  std::vector<wage_line> typed = check_on_screen(b).wages;
  std::erase_if(typed, [](const wage_line& line) { return !line.has_hours && !line.rate; });
  for (wage_line& own : usual) {
    const auto line = std::ranges::find_if(typed, [&](const wage_line& l) {
      return kind_of(l) == kind_of(own) || (!l.rate && is_work(l) && is_work(own));
    });
    if (line == typed.end()) continue;
    if (line->has_hours) own.hours = line->hours;
    if (line->rate) own.rate = line->rate;
    typed.erase(line);
  }
  pay_overtime_by_typed(b.rules, usual, his);
  for (wage_line& line : typed) {
    line.kind |= usual_exemptions(employee) << pay_kind::exemptions;
    usual.push_back(std::move(line));
  }
}

// An account that was named for the wages of one line bears them at the right one's rate.
void move_to_his_rates(std::vector<distribution_line>& shares, const std::vector<wage_line>& typed,
                       const std::vector<wage_line>& his) {
  for (std::size_t n = 0; n < std::min({shares.size(), typed.size(), his.size()}); ++n) {
    const bool bears_it = shares[n].by_hand && shares[n].value == typed[n].pay();
    if (bears_it && kind_of(typed[n]) == kind_of(his[n])) shares[n].value = his[n].pay();
  }
}

// So were deductions, and the accounts that bear the wages, unless they come from the wrong one's record.
void keep_typed_lines(const pay_block& b, const record_buffer* employee, const record_buffer* wrong_one,
                      paycheck& check) {
  const paycheck typed = check_on_screen(b);
  for (const auto lines : {&paycheck::before_tax, &paycheck::after_tax, &paycheck::employer})
    std::ranges::copy_if(typed.*lines, std::back_inserter(check.*lines),
                         [](const deduction_line& line) { return line.value && !line.deduction; });
  const bool is_shared = std::ranges::any_of(typed.distribution, &distribution_line::by_hand);
  check.distribution = typed.distribution;
  move_to_his_rates(check.distribution, typed.wages, check.wages);
  if (!is_shared && b.rules.detail != 'N' && !check.distribution.empty())
    check.distribution.resize(1);                       // that of the wages; some wage lines have their own
  charge_elsewhere(b, check, wage_account(b.rules, wrong_one), wage_account(b.rules, employee));
}

// The name was mistyped, and will perhaps be put right.
void leave_typed_lines(pay_block& b) {
  const bool has_wages = std::ranges::any_of(check_on_screen(b).wages, &wage_line::taken_over);
  if (!b.filled_for || (!b.typed_over.any() && !has_wages)) return;
  auto gone = std::ranges::find(b.left, b.filled_for, &left_check::employee);
  if (gone == b.left.end()) --gone;
  const record_ptr no_longer_needed(gone->screen);
  *gone = {b.filled_for, b.typed_over, rctmp()};
  rccpy(0, gone->screen);
  std::rotate(b.left.begin(), gone, gone + 1);
}

// Then his lines are again what they were. Those of a formula are computed anew unless they were typed over.
void take_typed_lines_again(const pay_block& b, const left_check& before, paycheck& check) {
  const paycheck left = check_on_screen(b, before.screen);
  for (const auto lines : {&paycheck::before_tax, &paycheck::after_tax, &paycheck::employer})
    for (const deduction_line& line : left.*lines) {
      if (!line.deduction || !before.typed_over.has(line.deduction)) continue;
      std::erase_if(check.*lines, [&](const deduction_line& l) { return l.deduction == line.deduction; });
      (check.*lines).push_back(line);
    }
  std::ranges::copy_if(left.wages, std::back_inserter(check.wages), &wage_line::taken_over);
}

// The line of his record that is the same deduction as one of the other employee's; 0: he has none.
int same_deduction(const record_buffer* employee, const record_buffer* other, int line) {
  const auto tells = [](const record_buffer* who, int n) {
    return std::tuple(text_in(who, emp::text::deduction_type, n), text_in(who, emp::text::deduction_name, n),
                      occ_value(who, emp::value::deduction_account, 2 * n - 1));
  };
  int n = occ_count(employee, emp::text::deduction_formula);
  while (n && tells(employee, n) != tells(other, line)) --n;
  return n;
}

// He doesn't pay what was typed: it may have been meant for him, but his record has no terms for it.
void tell_left_out(const pay_block& b, const deduction_line& typed, const record_buffer* wrong_one) {
  const std::string name = text_in(wrong_one, emp::text::deduction_name, typed.deduction),
                    sum = get::trimmed(get::pictured("###,###,###^##-", typed.value));
  show_alert(
      alert::plain,
      (b.at.name.text() + " has no " + name + " on file: the " + sum + " typed for it are left out").c_str());
}

// Amounts that were typed over the wrong one's deductions, by the lines of the right one's record.
std::map<int, amount> amounts_meant_for(const pay_block& b, const record_buffer* employee,
                                        const record_buffer* wrong_one) {
  std::map<int, amount> all;
  const paycheck typed = check_on_screen(b);
  for (const auto lines : {&typed.before_tax, &typed.after_tax, &typed.employer})
    for (const deduction_line& line : *lines) {
      if (!b.typed_over.has(line.deduction) || !b.typed_over.amounts[line.deduction]) continue;
      if (const int own = same_deduction(employee, wrong_one, line.deduction))
        all[own] = line.value;
      else if (line.value)
        tell_left_out(b, line, wrong_one);
    }
  return all;
}

}

void forget_left_checks(pay_block& b) {
  b.rates_on_hold = {};
  b.shared = {};
  for (left_check& left : b.left) record_ptr(std::exchange(left, {}).screen);
  record_ptr(std::exchange(b.begun_by, nullptr));
}

std::map<int, amount> take_what_was_typed(pay_block& b, const record_buffer* employee,
                                          const record_buffer* wrong_one, paycheck& check) {
  std::map<int, amount> meant_for_him;
  if (wrong_one)
    keep_typed_wages(b, employee, wrong_one, check);
  else
    take_first_wages(b, employee, check.wages);
  keep_typed_lines(b, employee, wrong_one, check);
  if (wrong_one) meant_for_him = amounts_meant_for(b, employee, wrong_one);
  const bool is_same = check.employee == b.filled_for;  // his record has been changed
  if (is_same) leave_typed_lines(b);
  const auto before = std::ranges::find(b.left, check.employee, &left_check::employee);
  const typed_deductions typed_over = before == b.left.end() ? typed_deductions{} : before->typed_over;
  if (before != b.left.end()) take_typed_lines_again(b, *before, check);
  if (!is_same) leave_typed_lines(b);
  b.filled_for = check.employee;
  b.typed_over = typed_over;
  return meant_for_him;
}

void put_amounts(pay_block& b, const std::map<int, amount>& typed) {
  const pay_fields& at = b.at;
  for (const auto& [value, numbers] : {std::pair{at.before_tax, at.before_line},
                                       {at.after_tax, at.after_line},
                                       {at.employer, at.employer_line}})
    for (int line = 1; line <= numbers.lines(); ++line)
      if (const auto own = typed.find(static_cast<int>(numbers.number(line))); own != typed.end()) {
        value.put_number(own->second, line);
        b.typed_over.amounts.set(own->first);
      }
  if (!typed.empty()) compute_check(b);
}
