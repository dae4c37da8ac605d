// What the two payroll screens share: a check on "PY", and the one that stands below the list of a batch.
// Both show its lines in the same fields, bind the same functions to them, and bring it to the calculation
// (support/payroll/paycheck.h) and back.
//
// A changed line computes the check anew. A tax or deduction that is typed only changes the net pay. The tax
// stays until the next time, the deduction for good.
#pragma once
#include <bitset>
#include <map>

#include "modules/document/document.h"
#include "modules/document/fields.h"
#include "modules/document/lines.h"
#include "modules/document/records.h"
#include "payroll/paycheck.h"

// Accounts have their centres and job behind them. Each tax is a column of three lines: what the employee
// pays, the employer's share, and, for Social Security, federal unemployment.
struct pay_fields {
  field number, check_date, period_end, name, address, flags;
  field state, period, department, job, memo, ticket, is_final, centre;
  field hours, description, rate, kind, line_code, wage_code, made_by, taken_over;  // wage lines
  field share, account, by_hand;                                                    // of the wages
  field tax_lines, taxes[payroll_taxes];
  field before_tax, before_account, before_line, before_flags, before_code;
  field after_tax, after_account, after_line, after_code;
  field employer, employer_cost, employer_owed, employer_name, employer_line, employer_code;
  field gross, net, in_words, cash;
};
namespace tax_line {
constexpr int employee = 1, employer = 2, unemployment = 3;
}

struct tax_account_set {
  composite_account withheld, owed, cost;
  amount beyond;  // paycheck_tax
};

// By their numbers, the employee's deduction lines of which the user has typed another amount, or something
// else.
struct typed_deductions {
  std::bitset<100> amounts, terms;

  bool any() const { return amounts.any() || terms.any(); }
  bool has(int line) const { return line < std::ssize(amounts) && (amounts[line] || terms[line]); }
  void keep_in(paycheck&) const;  // before it is computed
};

// What follows when a line that is about to go has gone.
enum class gone_line : std::uint8_t { none, wages, before_tax, deduction, share };

// What the user has typed over an employee's usual lines, while the check has another name.
struct left_check {
  mlDMA employee;
  typed_deductions typed_over;
  record_buffer* screen;  // a copy; null: there is none
};

// What the user has typed in place of a usual rate, by kind of pay.
struct typed_rates {
  struct typed_rate {
    std::uint32_t kind;
    amount rate;  // 0: this place is free
  };
  std::array<typed_rate, 8> all;

  amount of(std::uint32_t kind) const {
    for (const typed_rate& t : all)
      if (t.rate && t.kind == kind) return t.rate;
    return 0;
  }
  void note(std::uint32_t kind, amount rate) {  // 0: the usual one holds again
    auto place = std::ranges::find_if(all, [&](const typed_rate& t) { return t.rate && t.kind == kind; });
    if (place == all.end()) place = std::ranges::find(all, 0, &typed_rate::rate);
    if (place != all.end()) *place = {kind, rate};
  }
};

// A salary that another kind of pay has turned into hours.
struct shared_salary {
  mlDMA employee;
  amount whole, hourly;
};

struct pay_block : document_block {
  pay_fields at;
  refusal refused;  // an account
  pay_rules rules;
  mlDMA employee;
  tax_account_set accounts[payroll_taxes];  // no prompt shows them
  bool counts_in_month;
  bool shows_posted;  // accounts as a stored check has them, also in a copy of it
  gone_line gone;
  int gone_from;    // in which line it stood
  amount gone_pay;  // of that wage line
  int copied_line;  // its copy stands below it, just now; 0: there is none
  bool told_both_sources, told_made_up;
  typed_deductions typed_over;
  tax_set typed_taxes;  // columns of the list, until the check is computed again
  shared_salary shared;
  mlDMA filled_for;                // the employee whose pay the lines are
  std::array<left_check, 4> left;  // the last one first
  record_buffer* begun_by;         // a copy of his record, of which a new check was made; may be null
  typed_rates rates_on_hold;       // for whoever is paid in that way
  char fault[300];  // why the check can't be told
};

// Each of the two modules has its own of these.
pay_block& pay_screen();                                 // of the task
void compute_check(pay_block&, typed = typed::nothing);  // the one on the screen
void total_check(pay_block&);
std::uint32_t spared_taxes(const pay_block&);  // by the employee's record as the check goes by it
// When the check has been computed again: they don't go without a word.
void tell_typed_taxes(pay_block&, const paycheck& before, const paycheck& now);

// Between the screen and the calculation (converting.cpp)
paycheck check_on_screen(const pay_block&, record_buffer* copy = nullptr);
void put_check(pay_block&, const paycheck&);
void put_details(const pay_fields&, const paycheck&);  // of the head: the state, the department and the like
std::string letters(std::uint32_t flags);      // "05A", as their fields show them
void put_totals(pay_block&, const paycheck&);  // the gross and the net pay alone

// What happens in the fields (entering.cpp)
bool has_left(const record_buffer* employee, std::uint16_t check_day);
// Once a batch, and for each check that is made by itself: it pays a time ticket, and the usual hours or
// salary beside it.
void tell_both_sources(pay_block&, const paycheck&);
// The centres and the job that accounts get which are typed without any.
void put_usual_parts(const pay_block&, const composite_account&);
// As shown: for the code's own kind of pay, or else for a regular hour.
amount rate_of_code(const pay_block&, const wage_code&, std::uint32_t kind);
// Whoever empties a field wants the usual there: what the check was filed with or, where just that was wrong,
// what the employee's record makes. `put` fills the field with what such a check has; nothing, where it has
// none.
void put_usual(const pay_block&, const std::function<void(const paycheck&)>& put);
// Whoever changes a field of a stored check locks it first. False: nothing is to be done.
bool check_changed(pay_block&);

// What was typed under a wrong name holds for the right one (right_name.cpp): `check` begins as his usual
// one, and gets it. What he pays in other amounts than his record says comes back, for `put_amounts` when the
// check has been computed.
std::map<int, amount> take_what_was_typed(pay_block&, const record_buffer* employee,
                                          const record_buffer* wrong_one, paycheck& check);
void put_amounts(pay_block&, const std::map<int, amount>& by_deduction);
void forget_left_checks(pay_block&);

// Wages that the records had charged to a wrong account. Where the user has shared them out they stay. Gives
// how much goes elsewhere.
amount charge_elsewhere(const pay_block&, paycheck&, const composite_account& wrong,
                        const composite_account& right);

// Filing (storing.cpp)
void complete_accounts(paycheck&, const composite_account& usual);  // which lack a centre or a job
composite_account usual_cash(const pay_block&, int paid_by);  // as PY's buttons set it, or the company's

// "" or what somebody may have forgotten: "8.00 hours have no rate and pay nothing".
std::string what_pays_nothing(const paycheck&, const record_buffer* employee);
void tell_unposted_shares(const std::string& taxes);  // whose employer's share has no account; "": none

void renew_emptied_description(const pay_block&);  // of a wage line: one that was mistyped is the usual again
int wage_code_field();
int wages_field();
int tax_field();
int match_fica();
int plan_field();
int deduction_field();  // a code, or what the employer pays for
int account_field();
int share_field();
int line_deleted();
int note_copied_line();
int follow_lines();
