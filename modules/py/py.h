// Paychecks: the screen "PY", and what reposts the employees' totals of a year.
//
// What a check comes to, and what it leaves in the books, is support/payroll/paycheck.h; this module brings
// it to the screen and back. A changed line computes the check anew. A tax or deduction that is typed only
// changes the net pay, and stays until the next time. Filing takes the amounts as they are shown.
#pragma once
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
};

struct py_block : document_block {
  pay_fields at;
  refusal refused;  // an account
  bool name_refused;
  pay_rules rules;
  mlDMA employee;
  tax_account_set accounts[payroll_taxes];  // no prompt shows them

  bool was_asked, follows;  // a change of a stored check asks once whether its amounts follow
  int is_stale;             // a line is about to go: 1 compute, 2 add up when that is done
  char fault[300];          // why the check can't be told
  bool counts_in_month, terminates, reopens_ticket, told_left_out;  // answers
};
inline py_block& py_of(document_block& b) { return static_cast<py_block&>(b); }
inline const py_block& py_of(const document_block& b) { return static_cast<const py_block&>(b); }
py_block& py_screen();  // of the task

// Between the screen and the calculation (converting.cpp)
paycheck check_on_screen(const py_block&, record_buffer* copy = nullptr);
void put_check(py_block&, const paycheck&);
std::string letters(std::uint32_t flags);     // "05A", as their fields show them
void put_totals(py_block&, const paycheck&);  // the gross and the net pay alone

// Computing (computing.cpp)
void compute_check(py_block&, typed = typed::nothing);  // asks first where the check is stored
void total_check(py_block&);
int pay_series(const document_block&);  // paid_by

// What modules/document calls (storing.cpp, showing.cpp)
bool check_paycheck(document_block&);
bool prepare_paycheck(document_block&, deed);
bool store_check(filing&);
bool unpost_check(filing&, undo);
std::vector<mlDMA> linked_records(const document_block&);
std::string show_check(document_block&);
std::vector<std::string> check_row(const document_block&, record_buffer*);
int compare_check(document_block&, int prompt, record_buffer*);

// Exports (entering.cpp, maintenance.cpp)
int name_field();
int wage_code_field();
int wages_field();
int tax_field();
int match_fica();
int plan_field();
int account_field();
int share_field();
int date_field();
int flag_field();
int line_deleted();
int follow_lines();
int series_number();
int start_maintenance();
int repost_totals();
