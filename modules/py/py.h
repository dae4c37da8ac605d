// Paychecks: the screen "PY", and what reposts the employees' totals of a year.
//
// What a check comes to, and what it leaves in the books, is support/payroll/paycheck.h; modules/paying
// brings it to the screen and back. Filing takes the amounts as they are shown.
#pragma once
#include "modules/paying/paying.h"

struct py_block : pay_block {
  bool name_refused;
  std::size_t totals_look;          // of what his other checks had come to when the amounts were reckoned
  std::size_t ticket_look;          // and what his time ticket looked like then
  char detail;                      // in which it tells its wages apart: pay_rules::detail
  bool was_asked, follows;          // a change of a stored check asks once whether its amounts follow
  wrong_entries put_right;          // in his record, since it was filed: `follows` asks that, too
  bool terminates, reopens_ticket, told_left_out;  // answers
  std::uint16_t paid_on, paid_up_to;  // dates of the new check that was filed last: the next has them, too
  std::uint16_t paid_today;           // but not on another day than this
  mlDMA paid_last;                    // and whose it was
  mlDMA settles_year;  // the check that comes up next, for what the limits of its year have left
  mlDMA came_up;       // the last one that did
  mlDMA computed;      // the stored check that was filed last, if its amounts followed
  std::uint32_t exempt_then;          // usual_exemptions when the check on the screen was begun, or filed
  composite_account wages_then;       // wage_account, likewise; none: an older check doesn't tell
};
inline py_block& py_of(document_block& b) { return static_cast<py_block&>(b); }
inline const py_block& py_of(const document_block& b) { return static_cast<const py_block&>(b); }
py_block& py_screen();  // of the task

int pay_series(const document_block&);  // paid_by (computing.cpp)

// What modules/document calls (storing.cpp, showing.cpp)
bool check_paycheck(document_block&);
bool prepare_paycheck(document_block&, deed);
bool store_check(filing&);
bool unpost_check(filing&, undo);
void tell_limits_still_open(py_block&);
std::vector<mlDMA> linked_records(const document_block&);
std::string show_check(document_block&);
std::vector<std::string> check_row(const document_block&, record_buffer*);
int compare_check(document_block&, int prompt, record_buffer*);

bool amounts_follow(py_block&);  // asks it of a stored check, once
std::size_t look_of_other_checks(const py_block&, std::uint16_t check_day);
tax_account_set tax_accounts_now(const py_block&, const record_buffer* employee, int tax);  // by the records
void tax_as_of_today(py_block&);                                                            // a copied check
void list_wage_codes(const py_block&, const record_buffer* employee);  // under the button of their field

bool is_paid_otherwise(py_block&);  // by his record as it is now: the check on the screen is made anew

// Exports (head.cpp, maintenance.cpp)
int name_field();
int date_field();
int flag_field();
int series_number();
int start_maintenance();
int repost_totals();
