// For the files of this library.
#pragma once
#include <span>
#include "paycheck.h"
#include "pws.h"
#include "slotio/accounts.h"
#include "slotio/items.h"

// Rates: 4 decimals here, 2 to 4 on screens and in records.
amount cut_rate(const pay_rules&, amount rate);  // to what the company shows
amount rate_with(int decimals, amount shown);

composite_account account_of_line(const record_buffer*, const account_fields&, int line);
constexpr account_fields tax_accounts{
    emp::value::tax_account,
    {emp::value::tax_centre_2, emp::value::tax_centre_3, emp::value::tax_centre_4},
    emp::value::tax_job};
constexpr account_fields deduction_accounts{
    emp::value::deduction_account,
    {emp::value::deduction_centre_2, emp::value::deduction_centre_3, emp::value::deduction_centre_4}};
constexpr account_fields expense_accounts{
    emp::value::expense_account,
    {emp::value::expense_centre_2, emp::value::expense_centre_3, emp::value::expense_centre_4}};

std::uint32_t tax_status(const record_buffer* employee);
// Salary and hours of a new check, beside its time ticket.
std::vector<wage_line> usual_lines(const paycheck&, const pay_rules&, const record_buffer* employee);

// Deductions that had another account, code or exemption on the stored check than in his record: those were
// typed there. Of an older check, which doesn't tell, all count.
std::vector<int> deductions_with_own_terms(const paycheck& filed, const record_buffer* stored,
                                           const record_buffer* employee_then);

// His record tells that line otherwise by now: has_other_deductions.
bool has_other_deduction(const record_buffer* employee, const record_buffer* stored, int line);

void add_up(paycheck&);
amount pay_after_taxes(const paycheck&, amount wages);
void distribute(paycheck&, const pay_rules&, const record_buffer* employee);

// taxes.cpp: gives "" or why they can't be told.
std::string compute_taxes(paycheck&, const pay_rules&, const record_buffer* employee, const tax_tables&);
void count_typed_taxes(paycheck&, const pay_rules&, const record_buffer* employee);
tax_tables tables_for(const paycheck&, const pay_rules&, int db);
amount gross_of_year(const record_buffer* employee);  // that taxes go by, of the earlier checks

// added.cpp: what a check adds to its employee. One line a text of py::text::added:
//
//   "T-24 130000"   the total of the year at the fixed place -24
//   "D3 5000"       the employee's deduction line 3, this year
//   "CD 5000"       the year-end code D
//   "L5 5000"       pay above the yearly limit of the fifth tax, and "L8IA 5000" of Iowa's eighth
//   "LW5 9000"      pay below it that was taxed; older checks don't tell it
//   "A2 5000"       other deductions by account, the second of py::value::added_account
//   "V 800" "S 800" hours of leave that it has used; accrued ones are below 0
//   "M 1"           it is one of the month's checks
//   "H 8000"        its hours, and "HO 800" those of leave and the like: no total, but a corrected time
//                   ticket is known by them
//   "F 5000"        deductions before taxes that federal wages count, though nothing is withheld from him
//   "E 46188"       the day on which he left with it, and "EL 45000" "ER 45100": he had before, and came back
struct added_line {
  char to;
  std::string key;
  amount value;
};
struct added_amounts {
  std::vector<added_line> lines;
  std::vector<mlDMA> accounts;

  void add(char to, const std::string& key, amount value);
  amount of(char to, const std::string& key) const;
  void add_total(fixed_place place, amount value) { add('T', std::to_string(place.field), value); }
};
added_amounts added_by(const paycheck&);
void add_counted_deductions(added_amounts&, const paycheck&, const record_buffer* employee);
void add_leaving(added_amounts&, const record_buffer* employee, std::uint16_t day);
bool is_federal(int tax);
std::string limit_of(const paycheck&, int tax);  // "5", "8IA": each state has limits of its own
constexpr char within_limit[] = "W";             // before that
inline constexpr std::array limited_taxes{FC, ME, FC3, SD, SU, OT1, OT2, LI};
amount beyond_limit(const record_buffer* employee, const std::string& limit);
amount wages_of_year(const record_buffer* employee, int tax);  // that its limit goes by
std::set<std::string> states_of_year(const record_buffer* employee);  // that have taxed his checks
void tell_other_states(tax_request&, const record_buffer* employee, const std::string& state, int tax);
added_amounts read_added(const record_buffer* stored);
void put_added(record_buffer* stored, const added_amounts&);
// False: its time ticket has other lines by now than those that it has paid.
bool is_as_filed(const record_buffer* stored, const paycheck& read);

bool is_leave(const std::string& deduction_type);
std::span<const fixed_place> year_totals();  // the places of his record that are sums of the year
constexpr std::uint16_t any_day = 0xFFFF;
std::uint16_t first_day(int year);
// The record gets the totals of that year's checks, but for `except`, in place of its own.
void add_year(int db, record_buffer* employee, mlDMA address, int year, mlDMA except);
// The latest standing check up to a day, and how many of its month there are. `also_day` is that of a check
// that is about to be filed.
void put_last_check(int db, record_buffer* employee, mlDMA address, std::uint16_t up_to, mlDMA except,
                    std::uint16_t also_day = 0, bool also_counts = false);

record_ptr check_before(int db, mlDMA employee, std::uint16_t up_to, mlDMA except);  // his latest one

// Inside the change: the employee gets it. `day` and `itself` are those of the check.
bool add_to_employee(int db, mlDMA employee, const added_amounts&, std::uint16_t day, mlDMA itself);
std::uint16_t year_of(std::uint16_t day);
// The totals of the year, but not what lines have taken, are those of the checks before this one.
void put_totals_before(record_buffer* employee_copy, mlDMA employee, std::uint16_t day, mlDMA itself);
// His totals and leave as that stored check has left them.
record_ptr employee_with(int db, const record_buffer* check);
