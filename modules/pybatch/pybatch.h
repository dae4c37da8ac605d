// Payroll for many at once: the screen "PYBATCH".
//
// F4 makes a paycheck for each employee who is due one, F10 files them all. In between they stand in a list,
// of which the screen shows a few lines, and the check of the current line below it, in the fields of "PY"
// (modules/paying). Whatever changes there is written to the batch's own file at once: list, register and
// filing read nothing else.
#pragma once
#include "batch_list.h"
#include "modules/paying/paying.h"

// Which employees are taken.
struct filter_fields {
  field department, period, state, deposits;
};
// The list. Its last field is the bar.
struct row_fields {
  field mark, name, gross, federal, social, state, disability, before_tax, others, net, bar;
  field count, total;
};

struct pybatch_block : pay_block {
  filter_fields only;
  row_fields rows;
  batch_list* list;            // null: the screen was refused
  int current, top;            // lines of the list: the one below it, and the first that shows; 0: none
  int shown_place;             // in the batch's file, of the check below the list
  int reported;                // the line that the register has come to
  std::uint16_t reported_day;  // of its checks
  int number_kind;             // of the series that the first number is of: paid_by
  bool told_to_select;
  bool end_typed;  // of the pay period
};
pybatch_block& batch_screen();  // of the task

// The list and its current line (showing.cpp)
void show_rows(pybatch_block&);
void show_row(pybatch_block&, int line);          // if it is among those that show
void show_line(pybatch_block&, int line);         // below the list, which moves along
void go_to_line(pybatch_block&, int line);        // the cursor, too
void keep_line(pybatch_block&, const paycheck&);  // what stands there now
record_ptr employee_for_line(const pybatch_block&, mlDMA employee, int line);  // the lines above it count

// Gives why the check can't be told, or doesn't fit; it stands in the list all the same.
std::string compute_line(const pybatch_block&, paycheck&, const record_buffer* employee,
                         typed = typed::nothing);
bool write_line(pybatch_block&, int line, const paycheck&, const std::string& fault, const pay_state& seen,
                tax_set typed_taxes = {}, const typed_deductions& = {});

void compute_again(pybatch_block&, int line, const typed_deductions& stay);  // as the records are now
// Employees' records and time tickets are put right while the list stands there. False, after a message:
// their checks are other ones now.
bool list_is_current(pybatch_block&);

// Tells now and then how far a long run has come.
struct progress {
  void tell(const std::string& text);
  ~progress();
  std::uint32_t told = 0;
};

std::string name_of_employee(int db, mlDMA employee);
bool is_paid_on(std::uint16_t day, const record_buffer* employee);
void tell_names(const char* heading, const std::vector<std::string>& lines);  // nothing where there are none
struct unpaid_employee {
  std::string name, why;
};
void tell_names(const char* heading, const std::vector<unpaid_employee>&);  // a line for each reason

bool number_is_used(int db, const char* number);   // by a paycheck, or a check that shares their numbers
void settle_broken_batches(const pybatch_block&);  // check numbers that a station which died had reserved
int quit_batch();
void begin_batch(pybatch_block&);  // a blank list and today's head (life.cpp)
// The company's settings, as they are now, hold from the first employee of a list to the last.
void follow_settings(pybatch_block&);

// Exports: entering.cpp, selecting.cpp, filing.cpp, register.cpp
int check_number();
int check_date();
void propose_cash_account(pybatch_block&);
int cash_account();
int include_deposits();
int employee_field();
int line_wages();
int line_edited();
int line_account();
int remind_to_select();
int move_in_list();
int line_entered();
int line_clicked();
int scroll_list_by_bar();
int change_focus();
int add_line();
int remove_line();
int swap_lines();
int select_employees();
int file_batch();
int show_register();
int make_report_data();
