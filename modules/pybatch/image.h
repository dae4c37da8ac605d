// A paycheck as the batch's own file keeps it, until it is filed: one of a fixed size for each line of the
// list. Amounts are cents, hours hundredths; rates have the company's decimals. Bytes that nothing is told of
// are 0.
#pragma once
#include <bitset>
#include <cstring>

#include "payroll/paycheck.h"

constexpr int most_pay_lines = 20, most_shares = 100;

struct paycheck_image {
  using word = std::int32_t;

  word gross, federal, fc_employer, fc, me_employer, me, credit, fc3, state, sd_employer, sd, su_employer, su;
  word ot1, ot1_employer, ot2, ot2_employer, local;
  word after_tax_total, net, ticket_pay, prepaid;
  word exempt[8];  // from FI, FC, ME, FC3, NV, SD, SU, LI
  word reimbursement, before_tax_total, plans[before_tax_flag::plan_count];
  word hours[most_pay_lines], rate[most_pay_lines], formula_pay[most_pay_lines];  // wage lines
  word share[most_shares];                                                        // of the wages, by account
  word after_tax[most_pay_lines], before_tax[most_pay_lines], before_tax_flags[most_pay_lines],
      employer[most_pay_lines];

  // The employee's deduction line that each was made by
  std::int16_t wage_by[most_pay_lines], after_tax_by[most_pay_lines], before_tax_by[most_pay_lines],
      employer_by[most_pay_lines];
  std::int16_t is_final, unused;

  mlDMA employee, ticket;
  composite_account wage_account[most_pay_lines], share_account[most_shares],
      after_tax_account[most_pay_lines], sd_accounts[3], before_tax_account[most_pay_lines],
      employer_cost[most_pay_lines], employer_owed[most_pay_lines], other_tax_accounts[6];

  char kind[most_pay_lines][10], line_code[most_pay_lines][10], description[most_pay_lines][20];
  char memo[50];
  char before_tax_code[most_pay_lines][4], after_tax_code[most_pay_lines][4],
      employer_code[most_pay_lines][4];
  char employer_name[most_pay_lines][20];
  char unused_too[6];
};
static_assert(sizeof(paycheck_image) == 12816 && std::is_trivially_copyable_v<paycheck_image>);
static_assert(offsetof(paycheck_image, exempt) == 88 && offsetof(paycheck_image, hours) == 148 &&
              offsetof(paycheck_image, share) == 388 && offsetof(paycheck_image, wage_by) == 1108 &&
              offsetof(paycheck_image, employee) == 1272 && offsetof(paycheck_image, share_account) == 2248 &&
              offsetof(paycheck_image, sd_accounts) == 8008 && offsetof(paycheck_image, kind) == 11320 &&
              offsetof(paycheck_image, memo) == 12120 && offsetof(paycheck_image, employer_name) == 12410);

// What an image has no room for.
struct image_marks {
  std::bitset<most_pay_lines> has_hours, taken_over, hours_typed, rate_typed;  // wage_line
  std::bitset<most_shares> by_hand;                   // distribution_line
  int number_in_month = 1;                            // of the paycheck
  std::array<amount, payroll_taxes> beyond_limit{};   // paycheck_tax
  std::size_t ticket_look = 0;
};

// "", or what is too much for it: nothing is cut that would change what he gets.
std::string put_into_image(const paycheck&, const pay_rules&, paycheck_image&, image_marks&);

// Whether both come to the same sums and taxes. They don't where the time ticket was changed in between.
inline bool same_sums(const paycheck_image& a, const paycheck_image& b) {
  return !std::memcmp(&a, &b, offsetof(paycheck_image, hours));
}

// What it doesn't hold comes from the employee's record. Lines of 0 are gone.
paycheck check_in_image(const paycheck_image&, const image_marks&, const pay_rules&,
                        const record_buffer* employee);
