// What happens in the fields.
#include <ranges>
#include <utility>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "get/get.h"
#include "inp_vals.h"
#include "modules/document/centres.h"
#include "modules/document/job_accounts.h"
#include "modules/document/typed.h"
#include "paying.h"
#include "prompt_entry.h"
#include "tables/emp.h"

// The stored check that is being changed, as it was filed; a new one has none.
static paycheck filed_check(const pay_block& b) {
  return b.doc_address ? read_paycheck(b.database, b.working_record, b.stored_tj) : paycheck{};
}

static paycheck usual_check(const pay_block& b) {
  paycheck check{.employee = b.employee, .ticket = b.at.ticket.link(), .check_day = b.at.check_date.day()};
  const record_ptr employee = employee_for_check(b.database, b.employee, check.check_day, b.working_record);
  if (!employee) return {};
  check.cash = usual_cash(b, way_of_payment(employee.get()));
  begin_paycheck(check, b.rules, employee.get());
  compute_paycheck(check, b.rules, employee.get());
  return check;
}

void put_usual(const pay_block& b, const std::function<void(const paycheck&)>& put) {
  const PWS* task = current_pws();
  const field at{task->curprompt};
  const int line = std::max<int>(task->curline, 1);
  if (!at.empty(line) || task->reqevent == field_event::delete_line) return;
  const std::string wrong = task->before_text;
  for (const paycheck& check : {filed_check(b), usual_check(b)})
    if (check.employee == b.employee && (at.empty(line) || at.text(line) == wrong)) put(check);
}

amount rate_of_code(const pay_block& b, const wage_code& code, std::uint32_t kind) {
  return rate_for(b.rules, code.letters.empty() ? kind : 0, code.rate);
}

namespace {

int current_line() { return std::max<int>(current_pws()->curline, 1); }

// Wage lines ------------------------------------------------------------------------------------------------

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
  const bool by_kind =
      named.empty() || is_called(name_of_kind(before)) || (!b.rules.batch && !(kind & pay_kind::other));
  if (by_kind && !b.at.rate.empty(line)) b.at.description.put(name_of_kind(kind), line);
}

// A filed check doesn't tell whether hours were called a salary by mistake. Fifteen dollars for eight hours
// were hardly meant for all of them: whatever is nearer to what he earns an hour was.
bool is_rate_of_hour(const pay_block& b, const record_buffer* employee, amount rate, amount share) {
  const amount usual_hours = fixed_int(employee, emp::fixed::standard_hours),
               salary = shown_rate(b.rules, fixed_int(employee, emp::fixed::salary) * 100);
  amount usual = fixed_int(employee, emp::fixed::hourly_rate);
  if (!usual && usual_hours) usual = rounded_product(salary, 100, usual_hours);
  return std::abs(rate - usual) < std::abs(share - usual);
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
    const amount share = rounded_product(rate, 100, hours);
    const bool was_hours =
        (rate == before.whole && rate == before.hourly) || is_rate_of_hour(b, employee.get(), rate, share);
    b.shared = {b.employee, rate, was_hours ? rate : share};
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

// Whoever is spared a tax is so whatever kind of pay is typed.
void complete_line(const pay_block& b, int line) {
  const record_ptr employee = read_of(b.database, T_EMPLOYEE, b.employee);
  if (b.at.line_code.empty(line))
    b.at.line_code.put(text_in(employee.get(), emp::text::default_line_code), line);
  const std::uint32_t exempt = spared_taxes(b) << pay_kind::exemptions;
  const std::uint32_t kind = flags_from_text(b.at.kind.text(line).c_str()) | exempt;
  b.at.kind.put(letters(kind), line);
}

// Of an hour, by the line's wage code or kind of pay, or the salary.
void put_usual_rate(const pay_block& b, const record_buffer* employee, int line) {
  const pay_fields& at = b.at;
  const std::uint32_t kind = flags_from_text(at.kind.text(line).c_str());
  wage_code code;
  if (find_wage_code(b.database, employee, at.wage_code.text(line), code) && code.has_rate)
    return at.rate.put_number(rate_of_code(b, code, kind), line);
  const amount hourly = rate_for(b.rules, kind,
                                 rate_as_shown(b.rules, fixed_int(employee, emp::fixed::hourly_rate))),
               salary = shown_rate(b.rules, fixed_int(employee, emp::fixed::salary) * 100);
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

// Else the clerk has typed another one in its place: eight hours at 20.00 where the salary stood.
bool is_same_line(const pay_fields& at, const pay_rules& rules, const wage_line& own, int line) {
  return own.deduction || !is_typed(at.rate, line) || own.hours == at.hours.number(line) ||
         shown_rate(rules, own.rate) == at.rate.number(line);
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
    else if (own.hours && letters(own.kind) == at.kind.text(line))
      now.put_amount(own.hours, line);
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

// What the distribution has to bear of a line.
amount shared_pay(const wage_line& line) { return line.kind & pay_kind::prepaid ? 0 : line.pay(); }

wage_line line_on_screen(const pay_block& b, int line) {
  const std::vector<wage_line> wages = check_on_screen(b).wages;
  return line <= std::ssize(wages) ? wages[line - 1] : wage_line{};
}

amount shared_before_change(const pay_block& b, int line) {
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

// The share of the wages that an account was named for to bear just the pay of this line, before that changed
// or went. It stands beside the line; where each paid line has a share of its own, it is that one. Elsewhere
// it is known by its amount, unless another line pays as much. `rest` is the share that bears what the others
// leave.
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

int wages_field() {
  pay_block& b = pay_screen();
  const int line = current_line();
  if (!check_changed(b)) return 0;
  const amount before = shared_before_change(b, line);
  renew_emptied_cell(b, line);
  renew_emptied_rate(b, line);
  if (b.at.kind.is_current() || b.rules.batch) name_line(b, line);
  if (b.at.kind.is_current()) share_salary(b, line);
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
  drop_wage_code(b, employee.get(), current_pws()->before_text, line);
  if (*current_pws()->before_text) at.hours.put_parts({}, line);  // the account that it had named
  wage_code code;
  if (find_wage_code(b.database, employee.get(), at.wage_code.text(line), code)) {
    const std::uint32_t kind = flags_from_text(at.kind.text(line).c_str());
    if (code.has_rate) {
      give_way(at.rate, at.wage_code, line);
      at.rate.put_number(rate_of_code(b, code, kind), line);
    }
    if (!code.line_code.empty()) at.line_code.put(code.line_code, line);
    if (!code.description.empty()) at.description.put(code.description, line);
    if (!code.letters.empty()) at.kind.put(code.letters, line);
    complete_line(b, line);
  }
  take_over(b, line);
  compute_with_line(b, line, before);
  return 0;
}

// Taxes and deductions --------------------------------------------------------------------------------------

// The employer has no part in income taxes, and only one tax pays unemployment.
static void clear_where_nothing_is_due(const pay_block& b) {
  const field at{current_pws()->curprompt};
  const auto tax = std::ranges::find(b.at.taxes, at) - b.at.taxes;
  if (!is_in_lines(b.at.tax_lines) || tax == payroll_taxes) return;
  const int line = current_line();
  const bool is_due = line == tax_line::employer ? payroll_tax_table[tax].owed_posting
                                                 : line == tax_line::employee || tax == FC;
  if (!is_due) at.put("", line);
}

// Where the user is: its number in the employee's record; 0: it isn't of that.
static amount current_deduction(const pay_fields& at) {
  const field numbers = is_in_lines(at.before_tax)  ? at.before_line
                        : is_in_lines(at.after_tax) ? at.after_line
                        : is_in_lines(at.employer)  ? at.employer_line
                                                    : field{};
  return numbers.number(current_line());
}

// A deduction of the employee's record that the user has changed, or taken off, on this check. Of a line that
// is about to go line_deleted tells whether it does.
static void take_over_deduction(pay_block& b, bool amount_changed) {
  if (current_pws()->reqevent == field_event::delete_line) return;
  const amount number = current_deduction(b.at);
  auto& typed = amount_changed ? b.typed_over.amounts : b.typed_over.terms;
  if (number > 0 && number < std::ssize(typed)) typed.set(number);
}

void typed_deductions::keep_in(paycheck& check) const {
  for (int n = 1; n < std::ssize(amounts); ++n) {
    if (amounts[n]) check.kept.push_back(n);
    if (terms[n]) check.own_terms.push_back(n);
  }
}

static void note_typed_tax(pay_block& b) {
  const auto tax = std::ranges::find(b.at.taxes, field{current_pws()->curprompt}) - b.at.taxes;
  if (is_in_lines(b.at.tax_lines) && tax < payroll_taxes) b.typed_taxes.set(tax);
}

// Other hours have other taxes. Whoever has typed one stands on another page by then.
void tell_typed_taxes(pay_block& b, const paycheck& before, const paycheck& now) {
  const std::string changed = tax_names([&](int n) {
    const paycheck_tax &typed = before.taxes[n], &computed = now.taxes[n];
    return b.typed_taxes[n == FC3 ? FC : n] &&
           (typed.withheld != computed.withheld || typed.employer != computed.employer);
  });
  b.typed_taxes = {};
  if (!changed.empty())
    show_alert(alert::plain, ("Taxes that were typed have been computed anew: " + changed).c_str());
}

static void put_term(const pay_fields& at, field to, const deduction_line& from, int line) {
  if (to == at.before_flags)
    to.put(letters(from.flags), line);
  else if (to == at.employer_name)
    to.put(from.description, line);
  else if (to == at.before_code || to == at.after_code || to == at.employer_code)
    to.put(from.year_end_code, line);
  else
    to.put_account(to == at.employer_cost ? from.cost : from.owed, line);
}

// What stands beside the amount of a deduction that the employee's record makes.
static void renew_emptied_term(const pay_block& b) {
  const amount deduction = current_deduction(b.at);
  if (deduction <= 0) return;
  put_usual(b, [&](const paycheck& check) {
    for (const auto* lines : {&check.before_tax, &check.after_tax, &check.employer})
      for (const deduction_line& own : *lines)
        if (own.deduction == deduction) put_term(b.at, {current_pws()->curprompt}, own, current_line());
  });
}

int deduction_field() {
  pay_block& b = pay_screen();
  if (!check_changed(b)) return 0;
  renew_emptied_term(b);
  take_over_deduction(b, false);
  return 0;
}

// Who leaves the amounts of a stored check as they are has what was filed there, and not nothing.
static void put_filed_amount(const pay_block& b) {
  const field at{current_pws()->curprompt};
  const int line = current_line();
  const paycheck filed = filed_check(b);
  const auto tax = std::ranges::find(b.at.taxes, at) - b.at.taxes;
  if (filed.employee != b.employee) return;
  if (is_in_lines(b.at.tax_lines) && tax < payroll_taxes) {
    const paycheck_tax& then = line == tax_line::unemployment ? filed.taxes[FC3] : filed.taxes[tax];
    at.put_amount(line == tax_line::employee ? then.withheld : then.employer, line);
    if (line == tax_line::employee) at.put_amount(then.employer, tax_line::employer);  // it has followed his
  }
  for (const auto* lines : {&filed.before_tax, &filed.after_tax, &filed.employer})
    for (const deduction_line& then : *lines)
      if (then.deduction && then.deduction == current_deduction(b.at)) at.put_amount(then.value, line);
}

// Taxes that were typed stay, but for the field that the user is in.
static void compute_all_but_typed_taxes(pay_block& b) {
  const field at{current_pws()->curprompt};
  const paycheck before = check_on_screen(b);
  const std::bitset<payroll_taxes> typed = std::exchange(b.typed_taxes, {});
  compute_check(b);
  if (typed.none()) return;
  const amount usual = at.number(current_line());
  paycheck check = check_on_screen(b);
  for (int n = 0; n < payroll_taxes; ++n) {
    if (!typed[n == FC3 ? FC : n]) continue;
    check.taxes[n].withheld = before.taxes[n].withheld;
    check.taxes[n].employer = before.taxes[n].employer;
  }
  put_check(b, check);
  if (usual) at.put_amount(usual, current_line());
  b.typed_taxes = typed;
  total_check(b);
}

// Whoever empties an amount that nobody has mistyped means to take none.
static void tell_how_to_take_nothing(field at, int line) {
  const amount now = at.number(line);
  if (!now || now != text_to_int64(current_pws()->before_text)) return;
  show_alert(alert::plain, "This amount stays when it is emptied.\rType 0 to take nothing.");
  at.go(line);
  stop_funcs();
}

// Whoever empties a tax, or a deduction of the employee's record, wants the usual amount; a 0 takes nothing.
static bool renew_emptied(pay_block& b) {
  const field at{current_pws()->curprompt};
  const auto tax = std::ranges::find(b.at.taxes, at) - b.at.taxes;
  const bool is_tax = is_in_lines(b.at.tax_lines) && tax < payroll_taxes;
  const amount deduction = current_deduction(b.at);
  const bool goes = current_pws()->reqevent == field_event::delete_line;
  if (goes || !at.empty(current_line()) || (!is_tax && deduction <= 0)) return false;
  if (is_tax && current_line() == tax_line::employee)
    b.typed_taxes.reset(tax);  // the employer's part follows his
  else if (!is_tax && deduction < std::ssize(b.typed_over.amounts))
    b.typed_over.amounts.reset(deduction);
  put_filed_amount(b);
  if (is_in_lines(b.at.before_tax))
    compute_check(b);  // other taxes are due
  else
    compute_all_but_typed_taxes(b);
  tell_how_to_take_nothing(at, current_line());
  return true;
}

// A typed amount counts as it is, a tax until the check is computed again.
int tax_field() {
  pay_block& b = pay_screen();
  if (!check_changed(b) || renew_emptied(b)) return 0;
  take_over_deduction(b, true);
  clear_where_nothing_is_due(b);
  note_typed_tax(b);
  total_check(b);
  return 0;
}

// The employer's part of Social Security and Medicare follows the employee's.
int match_fica() {
  pay_block& b = pay_screen();
  const field at{current_pws()->curprompt};
  if (!check_changed(b) || renew_emptied(b)) return 0;
  if (current_line() == tax_line::employee) {
    const payroll_tax tax = at == b.at.taxes[FC] ? FC : ME;
    const tax_rates rates = rates_of(load_tax_tables(b.database, b.at.state.text().c_str()),
                                     payroll_tax_table[tax].kind, b.at.check_date.day());
    const amount typed = at.number(tax_line::employee);
    const amount matched = rates.employee ? rounded_product(typed, rates.employer, rates.employee) : typed;
    at.put_amount(matched, tax_line::employer);
  }
  clear_where_nothing_is_due(b);
  note_typed_tax(b);
  total_check(b);
  return 0;
}

// A plan that gives way to another one takes along what it implied.
static std::uint32_t without_wrong_plan(const pay_block& b, std::uint32_t typed) {
  if (!b.at.before_flags.is_current() || !(typed & before_tax_flag::plans)) return typed;
  const std::uint32_t before = flags_from_text(current_pws()->before_text);
  const std::uint32_t gone = before & before_tax_flag::plans & ~typed;
  return gone ? typed & ~exemptions_of(gone) : typed;
}

// Before-tax lines: the amount, and what it is free of. A plan implies that.
int plan_field() {
  pay_block& b = pay_screen();
  if (!check_changed(b) || (b.at.before_tax.is_current() && renew_emptied(b))) return 0;
  const field at = b.at.before_flags;
  const int line = current_line();
  if (at.is_current()) renew_emptied_term(b);
  const std::uint32_t typed = without_wrong_plan(b, flags_from_text(at.text(line).c_str()));
  const std::uint32_t flags = typed | exemptions_of(typed);
  at.put(letters(flags), line);
  take_over_deduction(b, !at.is_current());
  const bool plan_typed = at.is_current() && typed & before_tax_flag::plans;
  if (plan_typed && !(flags & payroll_tax_table[LI].exempt)) {
    const bool retirement = typed & before_tax_flag::retirement;
    const std::string what = retirement ? "401K\rdeductions" : "cafeteria plan\rdeductions";
    show_alert(alert::plain, ("If your locality exempts local income tax from " + what +
                              ", set status flag #7 (exempt from LIT)")
                                 .c_str());
  }
  compute_check(b, typed::before_tax);
  return 0;
}

// Accounts and the distribution -----------------------------------------------------------------------------

void put_usual_parts(const pay_block& b, const composite_account& a) {
  take_centres(b.at.centre, a);
  b.at.centre.put(account_text(a));
}

// Accounts that records and settings give a centre, as that of a department's wages: it isn't the head's.
static std::vector<composite_account> accounts_with_centre(const pay_block& b) {
  using own = emp::value;
  const record_ptr employee = read_of(b.database, T_EMPLOYEE, b.employee);
  std::vector<composite_account> all;
  const auto add_pairs = [&](const record_buffer* r, int field) {
    for (int n = 1; n < occ_count_values(r, field); n += 2)
      all.push_back({occ_value(r, field, n), {occ_value(r, field, n + 1)}});
  };
  add_pairs(b.system_defaults, defaults::value::accounts);
  for (const int field : {own::wage_account, own::tax_account, own::deduction_account, own::expense_account})
    add_pairs(employee.get(), field);
  for (const wage_code& code : wage_codes(b.database, employee.get())) all.push_back(code.account);
  for (const int way : {paid_by::check, paid_by::direct_deposit, paid_by::cash})
    all.push_back(usual_cash(b, way));
  return all;
}

static int centre_field() {
  pay_block& b = pay_screen();
  const pay_fields& at = b.at;
  const composite_account before = centres_in(at.centre);
  const conversion stays_his(at.cash);
  composite_account now;
  if (!look_up_account(b, b.refused, look_up::empty_ok | account_look_up::only_centres, now)) return 0;
  put_usual_parts(b, now);
  if (!b.shows_posted) return 0;
  const std::vector<composite_account> own = accounts_with_centre(b);
  const auto has_own = [&](const composite_account& a) {
    return std::ranges::any_of(own, [&](const composite_account& o) {
      return o.account == a.account && o.centres[0] == a.centres[0];
    });
  };
  const auto moved = [&](const composite_account& a) {
    composite_account to = moved_to_centres(a, before, now);
    if (has_own(a)) std::ranges::copy(a.centres, to.centres);
    return to;
  };
  for (const field accounts :
       {at.cash, at.account, at.before_account, at.after_account, at.employer_owed, at.employer_cost})
    move_accounts(accounts, moved);
  for (tax_account_set& tax : b.accounts)
    for (composite_account* a : {&tax.withheld, &tax.owed, &tax.cost}) *a = moved(*a);
  return 0;
}

// Who gets what the lines leave of the wages. After a smaller amount was typed it is the next line, so that
// wages can be shared out from top to bottom; else the first. Neither is one that was typed by hand.
static int line_for_rest(const pay_block& b, int typed_line, amount before) {
  const amount now = typed_line ? b.at.share.number(typed_line) : 0;
  const bool was_lowered = now < before;
  if (was_lowered && !now) return 1;
  const int last = b.at.share.lines();
  int line = was_lowered ? typed_line + 1 : 1;
  while (line == typed_line || (line <= last && !b.at.by_hand.empty(line))) ++line;
  return line > last && !typed_line ? 1 : line;
}

// A line that has less than it should give leaves the rest to the first. A stored check may pay what its wage
// lines came to before.
static void share_rest(const pay_block& b, int typed_line, amount before = 0) {
  const field share = b.at.share;
  const amount prepaid = b.rules.batch ? check_on_screen(b).sums.prepaid : 0;  // see put_totals
  amount left = b.at.gross.number() - prepaid - b.at.ticket.number();
  for (int n = 1; n <= share.lines(); ++n) left -= share.number(n);
  if (!left) return;
  const int other = line_for_rest(b, typed_line, before);
  const amount rest = share.number(other) + left;
  if (other > 1 && rest < 0) {
    if (other <= share.lines()) share.put_number(0, other);
    share.put_number(share.number(1) + rest, 1);
    return;
  }
  if (other > share.lines()) b.at.account.put_account(b.at.account.account(1), other);
  share.put_number(rest, other);
}

// What one line of the wages gets, another loses.
static void balance_shares(const pay_block& b, int line, amount before = 0) {
  b.at.by_hand.put("1", line);
  share_rest(b, line, before);
}

// What other lines leave of the wages, whatever these turn out to be.
static bool bears_the_rest(const pay_block& b, int line) {
  const field by_hand = b.at.by_hand;
  return by_hand.empty(line) && by_hand.lines() > 0;
}

// An account without an amount bears the wage line of its own number: so overtime in the second line goes to
// the second account.
static void propose_share(const pay_block& b, int line) {
  const amount value = b.at.share.number(line);
  if (value && bears_the_rest(b, line)) return;
  b.at.by_hand.put("1", line);
  if (value) return;
  const wage_line beside = line_on_screen(b, line);
  b.at.share.put_number(shared_pay(beside), line);
  balance_shares(b, line);
  if (beside.kind & pay_kind::prepaid)
    show_alert(alert::plain, "Prepaid wages can't be disbursed on paycheck");
}

// An account that was named for the wages of one line, and emptied, was a mistake: they are shared out again
// as if it had never been there.
static void renew_emptied_account(pay_block& b, field at, int line) {
  renew_emptied_term(b);
  put_usual(b, [&](const paycheck& check) {
    if (at == b.at.cash) at.put_account(check.cash, line);
    if (at == b.at.account && line <= std::ssize(check.distribution))
      at.put_account(check.distribution[line - 1].account, line);
  });
  if (at != b.at.account || line == 1) return;
  if (at.empty(line)) at.put_account(at.account(line - 1), line);
  b.at.by_hand.put("", line);
  compute_check(b);
}

int account_field() {
  pay_block& b = pay_screen();
  if (b.at.centre.is_current()) return centre_field();
  const field at{current_pws()->curprompt};
  const int line = current_line();
  composite_account a;
  if (!look_up_account(b, b.refused, look_up::empty_ok, a, centres_in(b.at.centre))) return 0;
  at.put_account(a, line);
  if (!a.account && was_edited()) {
    renew_emptied_account(b, at, line);
    return 0;
  }
  take_over_deduction(b, false);
  if (at != b.at.account || !a.account) return 0;
  if (a.job) show_alert(alert::plain, (misses_job(a.job) + "Hours on time tickets are.").c_str());
  if (line > 1)
    propose_share(b, line);
  else if (b.at.share.empty(line))
    b.at.share.put_number(0, line);
  return 0;
}

int share_field() {
  pay_block& b = pay_screen();
  if (!check_changed(b)) return 0;
  balance_shares(b, current_line(), text_to_int64(current_pws()->before_text));
  total_check(b);
  return 0;
}

// Lines that go ---------------------------------------------------------------------------------------------

// An account that was typed for the wages of one line goes with it; else the others would bear them. A stored
// check may go on paying them.
static void compute_without_line(pay_block& b) {
  const amount before = b.at.gross.number();
  compute_check(b);
  if (!b.gone_pay || before - b.at.gross.number() != b.gone_pay) return;
  paycheck check = check_on_screen(b);
  std::vector<distribution_line>& shares = check.distribution;
  const auto rest = std::ranges::find(shares, false, &distribution_line::by_hand);  // had to give it
  const distribution_line* const own =
      rest != shares.end() ? share_of(b, check, *rest, b.gone_from, b.gone_pay) : nullptr;
  if (!own) return;
  rest->value += b.gone_pay;
  shares.erase(shares.begin() + (own - shares.data()));
  put_check(b, check);
  total_check(b);
}

int note_copied_line() {
  if (current_pws()->reqevent == field_event::copy_line) pay_screen().copied_line = current_line();
  return 0;
}

// The copy of a line that the employee's record makes is one that was typed, and that of a share of the wages
// has none yet.
static void follow_copied_line(pay_block& b, int line) {
  const pay_fields& at = b.at;
  if (is_in_lines(at.hours)) {
    for (const field mark : {at.made_by, at.taken_over}) mark.put("", line + 1);
    compute_check(b);
  } else if (is_in_lines(at.share)) {
    at.share.put("0", line + 1);
    at.by_hand.put("1", line + 1);
  }
  for (const field number : {at.before_line, at.after_line, at.employer_line})
    if (is_in_lines(number)) number.put("", line + 1);
  if (is_in_lines(at.before_tax)) compute_check(b, typed::before_tax);
  if (is_in_lines(at.after_tax) || is_in_lines(at.employer)) total_check(b);
}

int follow_lines() {
  pay_block& b = pay_screen();
  if (const int line = std::exchange(b.copied_line, 0)) follow_copied_line(b, line);
  switch (std::exchange(b.gone, gone_line::none)) {
    case gone_line::none: break;
    case gone_line::wages: compute_without_line(b); break;
    case gone_line::before_tax: compute_check(b, typed::before_tax); break;
    case gone_line::share: share_rest(b, 0); [[fallthrough]];
    case gone_line::deduction:
      note_typed_tax(b);
      total_check(b);
      break;
  }
  return 0;
}

// Who takes back a copy may delete the line above it, on which the cursor has stayed. That one counts for the
// limit of its deduction; the copy says the same, and goes instead.
static bool has_copy_below(const pay_fields& at, int line) {
  const struct {
    field value, account, number;
  } lists[] = {{at.before_tax, at.before_account, at.before_line},
               {at.after_tax, at.after_account, at.after_line},
               {at.employer, at.employer_owed, at.employer_line}};
  return std::ranges::any_of(lists, [line](const auto& l) {
    return is_in_lines(l.value) && l.number.number(line) && l.number.empty(line + 1) &&
           l.value.number(line) && l.value.text(line) == l.value.text(line + 1) &&
           l.account.text(line) == l.account.text(line + 1);
  });
}

// One that the employee's record makes stays, with nothing in it, or the next computation would bring it
// back.
int line_deleted() {
  pay_block& b = pay_screen();
  PWS* task = current_pws();
  const pay_fields& at = b.at;
  if (!document_edited(b)) return 0;
  if (has_copy_below(at, current_line())) ++task->curline;
  const int line = current_line();
  b.gone_from = line;
  b.gone_pay = is_in_lines(at.hours) ? shared_pay(line_on_screen(b, line)) : 0;
  const auto keep_empty = [&](field value) {
    value.put("0", line);
    task->reqevent = field_event::none;
  };
  if (is_in_lines(at.tax_lines)) {
    keep_empty({task->curprompt});
  } else if (is_in_lines(at.hours) && at.made_by.number(line)) {
    at.hours.put("", line);
    at.taken_over.put("X", line);
    keep_empty(at.rate);
  } else if (is_in_lines(at.before_tax) && at.before_line.number(line)) {
    keep_empty(at.before_tax);
  } else if (is_in_lines(at.after_tax) && at.after_line.number(line)) {
    keep_empty(at.after_tax);
  } else if (is_in_lines(at.employer) && at.employer_line.number(line)) {
    keep_empty(at.employer);
  } else if (is_in_lines(at.share) && at.share.lines() < 2) {  // the only one bears all wages
    task->reqevent = field_event::none;
  }
  take_over_deduction(b, true);
  b.gone = is_in_lines(at.share)        ? gone_line::share
           : is_in_lines(at.hours)      ? gone_line::wages
           : is_in_lines(at.before_tax) ? gone_line::before_tax
                                        : gone_line::deduction;
  return task->reqevent == field_event::none ? follow_lines() : 0;
}
