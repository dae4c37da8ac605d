// Payroll: one paycheck, from the employee's record to the books. The screen PY and the batch compute, store
// and take back their checks here, so that an employee gets the same either way. Nothing here sees a screen.
//
//   const pay_rules rules = read_pay_rules(system_defaults);       settings, once for a screen
//   const record_ptr employee = employee_for_check(db, address, check_day);
//   paycheck check = {.employee = address, .check_day = check_day};
//   begin_paycheck(check, rules, employee.get());                      his usual lines, and his time ticket
//   check.wages[0].hours = 3800;                                       what the user changes
//   const std::string why = compute_paycheck(check, rules, employee.get());
//   if (!why.empty()) ...                                              it can't be paid: tell the user
//
//   all_or_nothing(db, [&] {                                           its number is free, under the table's
//   lock
//     record_ptr record(rcalc(db, py_table));
//     rcwrt(db, record.get());                                         the journal names it by its address
//     return store_paycheck(db, check, rules, record.get(), nullptr) && rcwrtd(db, record);
//   });
//
// The pay of the lines and the ticket, less taxes and deductions, is the net pay. Formulas may ask for the
// net pay, so taxes and deductions are reckoned again, up to 8 times, until it stays.
//
//   gross  =  wage lines without pre-paid ones  +  time ticket
//   net    =  gross  +  EI  -  taxes  -  before-tax deductions  -  other deductions
//
// What a user types over a tax or deduction lasts until the next compute_paycheck; total_paycheck alone
// brings the net pay in line with it. Filing takes the check as it is and computes nothing.
//
// A check's day decides its tax tables, the year that it counts in, and its month. An employee's record has
// the totals of one year, the company's (payroll_year). A check of another year leaves them alone, and is
// reckoned from that year's own checks: employee_for_check gives a copy of his record that says so.
//
// Each stored check keeps exactly what it has added to its employee. Taking back uses nothing else.
//
// Amounts are cents, hours hundredths, rates have 4 decimals whatever the company shows.
#pragma once
#include <array>
#include <set>

#include "fixed_amount.h"
#include "record/record.h"
#include "slotio/accounts.h"
#include "tables/timeticket.h"
#include "taxes.h"

// What a wage line pays, in letters on the screen (flags_to_text). A line with none of these is regular pay.
// From 0x2000 on: free of a tax, payroll_tax_data::exempt << 12.
namespace pay_kind {
constexpr std::uint32_t salary = 0x1, overtime = 0xE, sick = 0x10, vacation = 0x20, holiday = 0x40;
constexpr std::uint32_t bonus = 0x80, reimbursement = 0x100, other = 0x200, piecework = 0x400,
                        prepaid = 0x800;
constexpr std::uint32_t any = 0xFFF;
constexpr std::uint32_t away = sick | vacation | holiday, not_worked = away | bonus | other;
constexpr std::uint32_t once = 0xFF0;             // without hours such a line pays its rate once
constexpr std::uint32_t untaxed = 0x1000;         // free of all taxes
constexpr std::uint32_t of_deduction = 0x400000;  // stays with the deduction line that made it
constexpr int exemptions = 12;                    // by so many bits they are higher than before-tax flags
}
constexpr int usual_rate = 10;
amount overtime_factor(std::uint32_t kind);  // of that: 15 is half more

// Of a before-tax deduction: what it is free of, or its plan, which implies that.
namespace before_tax_flag {
constexpr std::uint32_t untaxed = 0x1, retirement = 0x400, plans = 0x7C00;
constexpr int plan_count = 5, first_plan = 10;  // bits 10 to 14: the letters A to E
}

std::uint32_t exemptions_of(std::uint32_t before_tax_flags);  // with those that its plan implies

struct wage_line {
  amount hours = 0;
  bool has_hours = false;  // none were given: a bonus pays its rate once, but with 0 hours nothing
  amount rate = 0;
  std::uint32_t kind = 0;  // pay_kind
  std::string description, line_code, wage_code;
  composite_account account;  // its own; none: that of the wages
  int deduction = 0;          // the employee's deduction line whose formula makes it
  bool taken_over = false;    // the user has changed that: no formula touches it any more
  bool hours_typed = false, rate_typed = false;  // by the user, be they the usual ones or not

  amount pay() const;
};

struct deduction_line {
  amount value = 0;
  int deduction = 0;        // the employee's deduction line; 0: typed by hand, and left alone
  std::uint32_t flags = 0;  // before_tax_flag
  std::string description, year_end_code;
  composite_account owed, cost;  // credited; an employer's line debits its cost too
  bool is_health = false;        // the employer's part of a health insurance
};
bool is_health_line(const deduction_line&);  // by its code or name

struct distribution_line {  // of the wages, without the time ticket's, which has accounts of its own
  amount value = 0;
  composite_account account;
  bool by_hand = false;
};

struct paycheck_tax {
  amount withheld = 0;  // EI: paid out
  amount employer = 0;
  composite_account account, owed, cost;
  amount beyond = 0;  // of its wages, above a limit of the year: tax_request
  amount left_out = 0;  // of those below it: a smaller tax was typed
};

// What the lines add up to. Formulas and tax tables ask for it.
struct pay_sums {
  amount gross = 0;          // of the wage lines, without pre-paid ones
  amount taxable_gross = 0;  // with the ticket, without reimbursements
  amount regular = 0, overtime = 0, salary = 0, prepaid = 0, reimbursement = 0;
  amount hours = 0, overtime_hours = 0, other_hours = 0;
  amount regular_wages = 0, overtime_wages = 0, other_wages = 0;  // the same pay by how it was earned
  amount vacation_hours = 0, sick_hours = 0;   // taken off his balances: accruals are below 0
  amount untaxed = 0;                          // free of all taxes
  std::array<amount, payroll_taxes> exempt{};  // free of one alone
  std::array<amount, payroll_taxes> free_pay{};  // of the pay alone, what a tax doesn't count
  amount before_tax = 0, after_tax = 0, health = 0;
  std::array<amount, before_tax_flag::plan_count> plans{};
};

amount free_of(const pay_sums&, int tax);  // what a tax doesn't count: pay, and deductions before taxes

struct paycheck {
  mlDMA employee = 0;
  mlDMA name = 0;    // begin_paycheck finds it
  mlDMA ticket = 0;  // the time ticket that it pays
  std::uint16_t check_day = 0, period_end = 0;
  std::string number, state, department, job, memo;
  char period = 'W';        // how often he is paid: emp::text::pay_period
  std::uint32_t flags = 0;  // py::flags as typed; those of rates and of a final check follow by themselves
  int paid_by = 0;          // by check, deposit or cash when it was first filed; 0: not filed yet
  bool is_final = false;
  bool ends_employment = false;  // his last one, and he left with it
  bool counts_in_month = true;  // as one of the month's checks, which some deductions go by
  int number_in_month = 1;

  std::vector<wage_line> wages;
  std::vector<wage_line> ticket_lines;  // as the ticket has them
  std::vector<deduction_line> before_tax, after_tax, employer;
  std::vector<int> kept;       // numbers of the employee's deduction lines that no formula touches
  std::vector<int> own_terms;  // of those that keep account, code and exemptions while the amount follows
  std::vector<std::string> plain_codes;  // wage codes that named no account when it was filed
  std::vector<distribution_line> distribution;
  std::array<paycheck_tax, payroll_taxes> taxes;
  tax_set typed_taxes;            // over those computed; that of FC also for FC3, which stands below
  composite_account cash;         // from which the net pay goes
  composite_account usual_parts;  // centres and job of the accounts that named none

  amount wages_paid = 0;  // by the distribution; only a corrected check can differ from sums.gross
  amount ticket_pay = 0;
  amount net = 0;
  pay_sums sums;
};

// What the company has set, and in what the screen PY and the batch differ.
struct pay_rules {
  bool batch = false;     // taxes may exceed the pay; both salary and hours are paid; no lines of 0
  int rate_decimals = 2;  // 2 to 4
  char detail = 'N';      // of the distribution: N one line, S one for each kind, Y one for each wage line
  bool only_tickets = false;               // whoever has a time ticket gets no usual hours beside it
  const record_buffer* company = nullptr;  // the record `defaults`
};
pay_rules read_pay_rules(const record_buffer* company, bool batch = false);
amount shown_rate(const pay_rules&, amount rate);      // with the decimals of the company's screens
amount rate_as_shown(const pay_rules&, amount shown);  // and back
// Of an hour of that kind, as shown. It is rounded: overtime at 17.25 pays 25.88, not less than half more.
amount rate_for(const pay_rules&, std::uint32_t kind, amount regular);
// Typed where a salary stands: nobody's is what he earns in a few hours.
bool is_rate_of_hour(amount typed, amount hourly);

// How he gets his money. Each has its series of numbers, of this kind in seriesdefs.h.
namespace paid_by {
constexpr int check = 1, direct_deposit = 2, cash = 3;
}
int way_of_payment(const record_buffer* employee);

// Accounts: the employee's own, else the company's; nothing where neither is set.
composite_account payroll_account(const pay_rules&, const record_buffer* employee, account_places);
composite_account wage_account(const pay_rules&, const record_buffer* employee);

std::uint32_t usual_exemptions(const record_buffer* employee);  // payroll_tax_data::exempt
std::uint32_t exemptions_then(const record_buffer* stored);     // those, when the check was filed
// Likewise; where an older check doesn't tell them, or there is none, as they are now.
std::uint32_t exemptions_for(const record_buffer* stored, const record_buffer* employee);
// The state that a record or a check tells, or where it tells none, the company's.
std::string taxing_state(const pay_rules&, const std::string& told);
// How often he is paid: emp::text::pay_period, or where his record doesn't tell, as most employees are.
char pay_period_of(const pay_rules&, const record_buffer* employee);

// Beginning -------------------------------------------------------------------------------------------------

// A copy of his record with the totals of the day's year, as if `except`, a stored check, had never been
// filed. It is to be read and computed from, never written. Null: there is no such employee.
record_ptr employee_for_check(int db, mlDMA employee, std::uint16_t check_day,
                              const record_buffer* except = nullptr);
// Another one when his record says anything else than it did, but for what paychecks add to it.
std::size_t look_of_record(const record_buffer* employee);
// Of such a copy: another one when his other checks have come to anything else, which limits go by.
std::size_t look_of_totals(const record_buffer* employee_copy);
// What his limited deductions have come to: an earlier check that is put right may leave less for the next.
std::vector<std::int64_t> counted_toward_limits(const record_buffer* employee);
// He may have got a raise since the stored check was filed: the copy has again what he earned then.
void put_usual_pay(record_buffer* employee_copy, const record_buffer* stored);
// By a new W-4 more or less is withheld from then on. Gives whether he has handed one in since the stored
// check was filed; the copy has again what he had stated then.
bool is_withheld_otherwise(const record_buffer* employee, const record_buffer* stored);
void put_withholding(record_buffer* employee_copy, const record_buffer* stored);
// Where his record had told wrongly which taxes he doesn't owe, or has changed since: what the lines of the
// check are free of goes by the record as it is now. `then` are the usual exemptions that they were given.
void put_exemptions_right(paycheck&, const record_buffer* employee, std::uint32_t then);
bool put_paid_ticket_right(int db, const record_buffer* employee, const record_buffer* stored);  // likewise
// His deductions, likewise. A line that has been stopped since is no other one: it was right until then.
bool has_other_deductions(const record_buffer* employee, const record_buffer* stored);
enum class former_deductions : std::uint8_t { all, stopped };
void put_deductions_back(record_buffer* employee_copy, const record_buffer* stored,
                         former_deductions = former_deductions::all);
// For whoever makes several checks before filing any: the next one's limits count this one.
void count_in(record_buffer* employee_copy, const paycheck&);

// Usual lines, accounts, state and period, and his first open ticket unless `ticket` names one.
void begin_paycheck(paycheck&, const pay_rules&, const record_buffer* employee);
// That it offers for a salary. Where the record tells none, the batch takes those of the period.
amount hours_of_salary(const paycheck&, const pay_rules&, const record_buffer* employee);

constexpr account_fields ticket_accounts{
    timeticket::value::account,
    {timeticket::value::centre_2, timeticket::value::centre_3, timeticket::value::centre_4},
    timeticket::value::job};
// `usual` is the account of lines that name none.
std::vector<wage_line> lines_of_ticket(int db, mlDMA ticket, const composite_account& usual = {});
std::vector<wage_line> lines_of_ticket(const record_buffer* ticket, const composite_account& usual = {});
// By this somebody who holds the check sees that its ticket got other hours, rates or kinds of pay.
std::size_t look_of_ticket(const paycheck&);
mlDMA open_ticket(int db, mlDMA name, mlDMA behind = 0);  // his first, or the next one behind it; 0: none
bool is_ticket_of(int db, mlDMA name, mlDMA ticket);      // false: it is another one's by now, or was deleted
// Inside a change of his record: which taxes he doesn't owe counts also for days that were entered before.
bool put_open_tickets_right(const record_buffer* before, const record_buffer* now);

// A wage code of the employee, else of the company. False: there is none.
struct wage_code {
  std::string code, description, line_code;
  bool has_rate = false;
  amount rate = 0;
  std::string letters;  // "": the line keeps its own
  composite_account account;
  std::string hours = {};  // "": likewise
};
bool find_wage_code(int db, const record_buffer* employee, const std::string& code, wage_code&);
std::vector<wage_code> wage_codes(int db, const record_buffer* employee);  // to choose from
// Days on file keep what the code paid then. Tells whoever puts its rate right of `tickets` that have such
// days.
std::string note_of_former_rate(const std::string& tickets, const std::string& code);
std::string row_of(const wage_code&);  // for droplist_add: his own may have nothing but a name

// Computing -------------------------------------------------------------------------------------------------

// Lines that stay as typed in this computation, since that is where the user is.
enum class typed { nothing, before_tax, employer };

// Gives "", or why the check can't be told: a tax table or formula is at fault. It must not be filed then.
std::string compute_paycheck(paycheck&, const pay_rules&, const record_buffer* employee,
                             typed = typed::nothing);
void total_paycheck(paycheck&);  // the sums and the net pay alone

// To compute a stored check anew after `check` was corrected on the screen: gives the copy of his record for
// compute_paycheck, and fills in what is `kept`, and which lines have their `own_terms`.
//
// A deduction line that his record makes otherwise by now stays as it was taken: the loan has ended since, or
// somebody typed the amount. So does a tax whose formula counts the year's wages: it goes by those before it.
// Taxes are withheld by what he had stated then, and deductions taken as they were, unless that was wrong.
struct wrong_entries {
  bool withholding = false, deductions = false;
};
record_ptr employee_for_correction(int db, paycheck& check, const pay_rules&, const record_buffer* stored,
                                   const record_buffer* journal, wrong_entries);

// The time ticket bore his salary when the stored check was filed, and has been corrected or deleted since:
// where no line of it does so now, the check gets the salary that it has paid.
void take_salary_back(paycheck& check, const pay_rules&, const record_buffer* employee,
                      const record_buffer* stored, const record_buffer* journal);

tax_set taxes_where(const std::function<bool(int tax)>&);
std::string tax_names(const tax_set&);  // as users know them

// Other checks may have come to yearly limits while this one was void: the taxes that it would owe otherwise
// by now.
tax_set taxes_due_otherwise(int db, const pay_rules&, const record_buffer* stored,
                            const record_buffer* journal);
// Likewise the names of the deductions, and kinds of leave, that it would take over their limits.
std::string lines_over_limit(int db, const record_buffer* stored);
std::string lines_over_limit(int db, const paycheck&, const record_buffer* stored);  // null: it is new
// When a check goes, later ones may have come to yearly limits by counting it; when it stands again, others
// may have been taxed in its place. The next check settles that, and taxes_settled_by tells of which taxes it
// does.
struct open_taxes {
  tax_set all,
      for_good;  // of these there is no next check: the year is over, or he works in another state
  std::set<std::string> settled_in;  // the latter, by checks of these states; none: by any
};
bool settles(const record_buffer* check, const open_taxes&);
open_taxes taxes_left_open(int db, const pay_rules& rules, const record_buffer* stored,
                           const record_buffer* journal, bool stands);
tax_set taxes_settled_by(const paycheck&, const pay_rules&);
// Then his last other check of that year, or 0, is to be put right. It may be too small to settle all: then
// the one before it, too.
mlDMA check_that_settles(int db, const record_buffer* stored, const open_taxes&, bool before_it = false);

// What the formulas of tax tables ask of the check that the calling thread is computing: both modules export
// them under names of their own.
int give_formula_values();
int take_formula_result();

// Filing ----------------------------------------------------------------------------------------------------

// "", or why it can't be filed: a tax or a line without an account, an amount that is too large. `told`,
// where given, gets what the user should know all the same: the taxes whose employer's share is left out,
// each once for all checks.
std::string why_not_filed(const paycheck&, std::string* told = nullptr);

// Inside the change. `record` is the new version, with its lock and address, emptied but for what only its
// screen knows; the caller writes it afterwards. `previous` is the journal record of the stored version,
// whose addition to the employee was taken back: it is freed. False, after a message: nothing may be written.
bool store_paycheck(int db, const paycheck&, const pay_rules&, record_buffer* record,
                    record_buffer* previous);

// Inside the change: the employee loses what this stored check had added. To void it, also call tj_void and
// set py::flags::voided; to delete it, tj_delete. Its ticket stays paid until reopen_ticket.
bool take_back_paycheck(int db, const record_buffer* stored);
// Then, for a check that he has left with: it may end his employment again, since his dates are those from
// before it. Otherwise somebody has entered others.
bool leaves_again(int db, const record_buffer* stored, mlDMA employee);
// Its ticket is open again, where this check has paid it; or stays paid, and only forgets a check that goes.
bool reopen_ticket(int db, const record_buffer* stored, bool stays_paid = false);

// The stored one, as it was filed. Its sums are those of its lines.
paycheck read_paycheck(int db, const record_buffer* stored, const record_buffer* journal);
amount gross_as_filed(const record_buffer* stored);  // its lines, or the ticket, may have changed since
// False: its time ticket has been changed or deleted since, and the check is to be filed again.
bool pays_what_it_did(int db, const record_buffer* stored, const record_buffer* journal);

// Totals of the year ----------------------------------------------------------------------------------------

// What counts towards the limit of each of his deduction lines: what the year's checks have taken, or all of
// them where the limit is for good.
std::vector<amount> deductions_taken(int db, const record_buffer* employee, mlDMA address, mlDMA except = 0);

int payroll_year(int db);  // whose totals the employees' records have; 0: no check was ever filed
// False, after a message: they aren't those of the current year, whose limits would be reckoned wrongly.
bool payroll_year_is_current(int db);

// Makes all employees' totals anew from the year's checks that stand; balances of leave stay. Older checks
// that tell no state get the company's. It is one change.
bool repost_payroll(int db, int year);
// "", or what the limits of a year that is over have left open, a line for each employee, and the check that
// settles it: "DANA: Medicare, paycheck 9012". His last checks were put right, and there was no next one.
std::string taxes_open_after(int db, int year);

// For `kelmar --check` and `--mend`.
int check_payroll(int db, const std::function<void(const char* fault)>&);
int mend_payroll(int db, const std::function<void(const char* fault)>&);
