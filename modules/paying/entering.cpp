// What happens in the fields: taxes, deductions, and lines that go.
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

paycheck filed_check(const pay_block& b) {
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
  paycheck filed = filed_check(b);
  move_to_centres_of_head(b, filed);
  for (const paycheck& check : {filed, usual_check(b)})
    if (check.employee == b.employee && (at.empty(line) || at.text(line) == wrong)) put(check);
}

amount rate_of_code(const pay_block& b, const wage_code& code, std::uint32_t kind) {
  return rate_for(b.rules, code.letters.empty() ? kind : 0, code.rate);
}

int current_line() { return std::max<int>(current_pws()->curline, 1); }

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
void take_over_deduction(pay_block& b, bool amount_changed) {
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
  const tax_set changed = taxes_where([&](int n) {
    const paycheck_tax &typed = before.taxes[n], &computed = now.taxes[n];
    return b.typed_taxes[n == FC3 ? FC : n] &&
           (typed.withheld != computed.withheld || typed.employer != computed.employer);
  });
  b.typed_taxes = {};
  if (changed.any())
    show_alert(alert::plain,
               ("Taxes that were typed have been computed anew: " + tax_names(changed)).c_str());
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
void renew_emptied_term(const pay_block& b) {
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
  const tax_set typed = std::exchange(b.typed_taxes, {});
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
