// What the lines of a paycheck add up to, and how its gross pay is shared out among accounts.
#include "inside.h"

amount wage_line::pay() const {
  const bool pays_once = kind & pay_kind::salary || (!has_hours && kind & pay_kind::once);
  return scaled_product(pays_once ? 100 : hours, rate, 100 * 100);
}

amount overtime_factor(std::uint32_t kind) {
  return kind & 0x2 ? 15 : kind & 0x4 ? 20 : kind & 0x8 ? 30 : usual_rate;
}

static void add_exempt(pay_sums& sums, std::uint32_t flags, amount value) {
  if (flags & before_tax_flag::untaxed) {
    sums.untaxed += value;
    return;
  }
  for (int n = 0; n < payroll_taxes; ++n)
    if (flags & payroll_tax_table[n].exempt) sums.exempt[n] += value;
}

static void add_wages(pay_sums& sums, const wage_line& line) {
  using namespace pay_kind;
  const amount pay = line.pay();
  const bool worked = !(line.kind & any) || line.kind & (salary | overtime);
  if (worked) sums.hours += line.hours;
  if (line.kind & vacation) sums.vacation_hours += line.hours;
  if (line.kind & sick) sums.sick_hours += line.hours;

  if (line.kind & overtime) {
    sums.overtime_hours += line.hours;
    sums.overtime_wages += pay;
  } else if (line.kind & not_worked) {
    sums.other_hours += line.hours;
    sums.other_wages += pay;
  } else {
    sums.regular_wages += pay;
  }

  if (line.kind & salary) sums.salary += pay;
  if (line.kind & overtime)
    sums.overtime += pay;
  else if (!(line.kind & (not_worked | reimbursement)))
    sums.regular += pay;

  if (line.kind & prepaid) sums.prepaid += pay;
  if (line.kind & reimbursement) {
    sums.reimbursement += pay;
    return;
  }
  sums.taxable_gross += pay;
  add_exempt(sums, line.kind >> exemptions, pay);
}

// The plans of an employer imply what they are free of.
std::uint32_t exemptions_of(std::uint32_t before_tax_flags) {
  constexpr std::uint32_t implied[before_tax_flag::plan_count] = {0x22, 0x3E, 0x3E, 0x32, 0x3E};
  std::uint32_t flags = before_tax_flags & 0x1FF;
  for (int n = 0; n < before_tax_flag::plan_count; ++n)
    if (before_tax_flags & 1u << (before_tax_flag::first_plan + n)) flags |= implied[n];
  return flags ? flags : before_tax_flag::untaxed;
}

static void add_before_tax(pay_sums& sums, const deduction_line& line) {
  sums.before_tax += line.value;
  for (int n = 0; n < before_tax_flag::plan_count; ++n)
    if (line.flags & 1u << (before_tax_flag::first_plan + n)) sums.plans[n] += line.value;
  add_exempt(sums, exemptions_of(line.flags), line.value);
}

bool is_health_line(const deduction_line& line) {
  return line.description == "Health Ins" || !text_compare_nocase(line.year_end_code.c_str(), "DD");
}

void add_up(paycheck& check) {
  pay_sums& sums = check.sums;
  sums = {};
  check.ticket_pay = 0;
  for (const wage_line& line : check.ticket_lines) {
    add_wages(sums, line);
    if (!(line.kind & pay_kind::prepaid)) check.ticket_pay += line.pay();
  }
  for (const wage_line& line : check.wages) {
    add_wages(sums, line);
    if (!(line.kind & pay_kind::prepaid)) sums.gross += line.pay();
  }
  for (int n = 0; n < payroll_taxes; ++n) sums.free_pay[n] = sums.untaxed + sums.exempt[n];
  for (const deduction_line& line : check.before_tax) add_before_tax(sums, line);
  for (const deduction_line& line : check.after_tax) sums.after_tax += line.value;
  for (const deduction_line& line : check.employer)
    if (line.is_health) sums.health += line.value;
}

// A deduction from pay that is free of a tax already frees nothing more, nor does one that is larger than the
// pay: wages below 0 would give back what earlier checks owed.
amount free_of(const pay_sums& sums, int tax) {
  const amount pay = sums.free_pay[tax], all = sums.untaxed + sums.exempt[tax];
  if (pay && pay == sums.taxable_gross) return pay;
  return sums.taxable_gross >= 0 ? std::min(all, sums.taxable_gross) : all;
}

// Gross pay with the ticket's and EI, less the taxes: from this deductions are taken.
amount pay_after_taxes(const paycheck& check, amount wages) {
  amount left = wages + check.ticket_pay;
  for (int n = 0; n < payroll_taxes; ++n)
    left += n == EI ? check.taxes[n].withheld : -check.taxes[n].withheld;
  return left;
}

// The wages are what the distribution pays: a stored check keeps its amounts while its lines are corrected.
void total_paycheck(paycheck& check) {
  add_up(check);
  check.wages_paid = 0;
  for (const distribution_line& line : check.distribution) check.wages_paid += line.value;
  check.net = pay_after_taxes(check, check.wages_paid) - check.sums.before_tax - check.sums.after_tax;
}

// The distribution ------------------------------------------------------------------------------------------

namespace {

struct sharing {
  composite_account usual;
  std::vector<distribution_line> lines = {};

  void add(const composite_account& account, amount value) {
    const composite_account& to = account.account ? account : usual;
    const auto same = std::ranges::find(lines, to, &distribution_line::account);
    if (same == lines.end())
      lines.push_back({value, to});
    else
      same->value += value;
  }
};

}

static bool is_paid(const wage_line& line) { return !(line.kind & pay_kind::prepaid) && line.pay(); }

// A stored check keeps that of its day.
static void take_account_of_code(const paycheck& check, wage_line& line, const record_buffer* employee) {
  wage_code code;
  const bool is_plain = std::ranges::find(check.plain_codes, line.wage_code) != check.plain_codes.end();
  if (line.wage_code.empty() || line.account.account || is_plain || !employee) return;
  find_wage_code(employee->database, employee, line.wage_code, code);
  line.account = code.account;
}

// A wage code's own account counts always, that of a line only where the distribution tells lines apart.
static composite_account account_for(const wage_line& line, const pay_rules& rules) {
  if (!line.wage_code.empty() && line.account.account) return line.account;
  const bool tells_apart = rules.detail == 'Y' || (rules.detail == 'S' && line.kind & pay_kind::other);
  return tells_apart ? line.account : composite_account{};
}

static void balance(paycheck& check, const composite_account& usual) {
  amount left = check.sums.gross;
  for (const distribution_line& line : check.distribution) left -= line.value;
  if (!left) return;
  const auto open = std::ranges::find(check.distribution, false, &distribution_line::by_hand);
  if (open == check.distribution.end())
    check.distribution.push_back({left, usual});
  else
    open->value += left;
}

// Where wage lines have an account each, one that was typed for the first is no other's. An old check's lines
// stay together when its employee has got another account since.
static composite_account account_behind_first(const std::vector<distribution_line>& lines,
                                              const composite_account& first, const composite_account& his) {
  const bool has_others_alike = std::ranges::count(lines, first, &distribution_line::account) > 1;
  return has_others_alike ? first : his;
}

void distribute(paycheck& check, const pay_rules& rules, const record_buffer* employee) {
  for (wage_line& line : check.wages) take_account_of_code(check, line, employee);
  const bool has_first = !check.distribution.empty() && check.distribution[0].account.account;
  const composite_account usual = has_first ? check.distribution[0].account : wage_account(rules, employee);
  if (std::ranges::any_of(check.distribution, &distribution_line::by_hand)) {
    balance(check, usual);
    return;
  }
  const composite_account behind =
      account_behind_first(check.distribution, usual, wage_account(rules, employee));
  sharing shared{usual, {{0, usual}}};
  for (const wage_line& line : check.wages) {
    if (!is_paid(line)) continue;
    const composite_account own = account_for(line, rules);
    const bool apart = rules.detail == 'Y' || (rules.detail == 'S' && line.kind & pay_kind::reimbursement);
    if (apart) {
      const bool is_first = shared.lines.size() == 1 && !shared.lines[0].value;
      const composite_account& to = own.account ? own : is_first ? usual : behind;
      if (is_first && to == usual) shared.lines.clear();
      shared.lines.push_back({line.pay(), to});
    } else {
      shared.add(own, line.pay());
    }
  }
  check.distribution = std::move(shared.lines);
}
