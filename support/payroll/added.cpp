// What a check adds to its employee, as its record keeps it.
#include "bookkit/bookkit.h"
#include "inside.h"

// Keeps one line for each pair of letter and key, in order of first arrival. A zero adds no line,
// but a line that later sums to zero stays: 500 and then -500 leaves a line of 0.
void added_amounts::add(char to, const std::string& key, amount value) {
  if (!value) return;
  for (added_line& line : lines)
    if (line.to == to && line.key == key) {
      line.value += value;
      return;
    }
  lines.push_back({to, key, value});
}

amount added_amounts::of(char to, const std::string& key) const {
  for (const added_line& line : lines)
    if (line.to == to && line.key == key) return line.value;
  return 0;
}

namespace {

constexpr fixed_place plan_totals[before_tax_flag::plan_count] = {
    emp::fixed::before_tax_1, emp::fixed::before_tax_2, emp::fixed::before_tax_3, emp::fixed::before_tax_4,
    emp::fixed::before_tax_5};

// The plan's own code, where the line names none.
std::string year_end_code(const deduction_line& line) {
  // The first plan whose flag is set decides. The third plan has an empty code, so add_deduction
  // writes no 'C' line for it unless the deduction line names its own.
  constexpr const char* of_plan[before_tax_flag::plan_count] = {"D", "W", "", "C", "T"};
  if (!line.year_end_code.empty()) return line.year_end_code;
  for (int n = 0; n < before_tax_flag::plan_count; ++n)
    if (line.flags & 1u << (before_tax_flag::first_plan + n)) return of_plan[n];
  return "";
}

// One line can count twice, under its deduction number and under its code; with neither it leaves
// nothing.
void add_deduction(added_amounts& added, const deduction_line& line, const std::string& code) {
  if (line.deduction) added.add('D', std::to_string(line.deduction), line.value);
  if (!code.empty()) added.add('C', code, line.value);
}

// The key is the account's place in the list, counted from 1, so the list may only grow at its
// end. If the second account is new it becomes key "2", and later amounts for it join that line.
void add_by_account(added_amounts& added, mlDMA account, amount value) {
  auto known = std::ranges::find(added.accounts, account);
  if (known == added.accounts.end()) known = added.accounts.insert(known, account);
  added.add('A', std::to_string(known - added.accounts.begin() + 1), value);
}

void add_taxes(added_amounts& added, const paycheck& check) {
  for (int n = 0; n < payroll_taxes; ++n) {
    const payroll_tax_data& kind = payroll_tax_table[n];
    const paycheck_tax& tax = check.taxes[n];
    if (kind.withheld_total.width) added.add_total(kind.withheld_total, tax.withheld);
    if (kind.employer_total.width && tax.owed.account) added.add_total(kind.employer_total, tax.employer);
    if (kind.exempt_total.width) added.add_total(kind.exempt_total, free_of(check.sums, n));
    added.add('L', limit_of(check, n), tax.beyond);
  }
  // Wages inside the limit are kept apart from those beyond it by the key's prefix. With 1000
  // taxable, 100 exempt, 200 beyond and nothing left out, the line gets 700.
  for (const payroll_tax n : limited_taxes) {
    const paycheck_tax& tax = check.taxes[n];
    const amount wages = check.sums.taxable_gross - free_of(check.sums, n);
    if (tax.withheld || tax.employer)
      added.add('L', within_limit + limit_of(check, n), wages - tax.beyond - tax.left_out);
  }
}

}

bool is_federal(int tax) { return tax == FI || tax == EI || tax == FC || tax == ME || tax == FC3; }

// Taxes that are not federal carry the state in their key, so the same tax in two states keeps
// separate lines. Index 4 gives "5", followed by the state if the tax is not federal.
std::string limit_of(const paycheck& check, int tax) {
  return std::to_string(tax + 1) + (is_federal(tax) ? "" : check.state);
}

added_amounts added_by(const paycheck& check) {
  using total = emp::fixed;
  const pay_sums& sums = check.sums;
  added_amounts added;
  added.add_total(total::gross, check.wages_paid + check.ticket_pay);
  added.add_total(total::net, check.net);
  added.add_total(total::prepaid, sums.prepaid);
  added.add_total(total::reimbursements, sums.reimbursement);
  added.add_total(total::before_tax, sums.before_tax);
  added.add_total(total::other_deductions, sums.after_tax);
  added.add_total(total::health, sums.health);
  add_taxes(added, check);
  for (int n = 0; n < before_tax_flag::plan_count; ++n) added.add_total(plan_totals[n], sums.plans[n]);

  for (const deduction_line& line : check.before_tax) add_deduction(added, line, year_end_code(line));
  for (const deduction_line& line : check.after_tax) {
    add_deduction(added, line, line.year_end_code);
    // The test matters because add_by_account lists a new account before add gets to drop the
    // zero.
    if (line.value) add_by_account(added, line.owed.account, line.value);
  }
  for (const deduction_line& line : check.employer) add_deduction(added, line, line.year_end_code);
  // These wages share the 'D' key of the deduction with the same number, so both sum into one
  // line.
  for (const wage_line& line : check.wages)
    if (line.deduction && !(line.kind & (pay_kind::sick | pay_kind::vacation)))
      added.add('D', std::to_string(line.deduction), line.pay());

  added.add('V', "", sums.vacation_hours);
  added.add('S', "", sums.sick_hours);
  added.add('M', "", check.counts_in_month);
  added.add('H', "", sums.hours);
  added.add('H', "O", sums.other_hours);
  return added;
}

// Dates go through add, so a date of zero leaves no line, and a second call on the same set would
// sum the days.
void add_leaving(added_amounts& added, const record_buffer* employee, std::uint16_t day) {
  added.add('E', "", day);
  added.add('E', "L", fixed_int(employee, emp::fixed::terminated));
  added.add('E', "R", fixed_int(employee, emp::fixed::rehired));
}

// The lines of who is spared the withholding are marked as free of it, whatever they are free of themselves.
void add_counted_deductions(added_amounts& added, const paycheck& check, const record_buffer* employee) {
  constexpr std::uint32_t free = payroll_tax_table[FI].exempt | before_tax_flag::untaxed;
  // Without a usual exemption of the employee's own, no deduction can owe its freedom to it.
  if (!(usual_exemptions(employee) & free)) return;
  for (const deduction_line& line : check.before_tax) {
    if (!line.deduction || !(exemptions_of(line.flags) & free)) continue;
    // The deduction number picks the entry in the employee's record. Only a line free on the check
    // but not by that entry's own flags counts under 'F'.
    const std::string own = text_in(employee, emp::text::deduction_flags, line.deduction);
    if (!(exemptions_of(flags_from_text(own.c_str())) & free)) added.add('F', "", line.value);
  }
}

added_amounts read_added(const record_buffer* stored) {
  added_amounts added;
  for (int n = 1; n <= occ_count(stored, py::text::added); ++n) {
    const std::string line = text_in(stored, py::text::added, n);
    // The last blank splits off the value, so a key may hold blanks or be empty: "D3 1250" reads
    // as 'D', "3" and 1250, "V 40" as 'V' with no key. A line without a blank, or starting with
    // its only one, is skipped.
    const std::size_t blank = line.rfind(' ');
    if (blank == std::string::npos || !blank) continue;
    added.lines.push_back({line[0], line.substr(1, blank - 1), text_to_int64(line.c_str() + blank + 1)});
  }
  for (int n = 1; n <= occ_count_values(stored, py::value::added_account); ++n)
    added.accounts.push_back(occ_value(stored, py::value::added_account, n));
  return added;
}

void put_added(record_buffer* stored, const added_amounts& added) {
  std::string all;
  for (const added_line& line : added.lines)
    all += (all.empty() ? "" : "\xFF") + (line.to + line.key) + ' ' + std::to_string(line.value);
  occ_put_text(stored, py::text::added, 0, all.c_str());
  // Places must match the list, since the keys of the 'A' lines point into it.
  for (std::size_t n = added.accounts.size(); n; --n)
    occ_put_value(stored, py::value::added_account, static_cast<int>(n), added.accounts[n - 1]);
}
