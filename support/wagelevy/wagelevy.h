// Payroll taxes, and the formulas of employees' deduction lines. Every rate, limit and bracket stands in a
// text that the firm keeps up to date; library/taxes/README.md tells how these texts are written.
//
//   const tax_tables tables = load_tax_tables(db, "IA");     // for one paycheck, or one run of the batch
//   tax_request tax = {.kind = tax_kind::federal, .taxable = 245000, .ytd_wages = 980000, .period = 'B',
//                      .check_day = day, .employee = employee};
//   if (const std::string why = compute_tax(tables, tax); !why.empty()) ...  // no check may go out: tell it
//
// Amounts are cents, hours hundredths. Nothing here shows a message, and all of it may run on any thread.
#pragma once
#include "composite_account.h"
#include "mem_block.h"

// Taxes ------------------------------------------------------------------------------------------------

// The kinds, in the order in which a paycheck computes them.
namespace tax_kind {
constexpr std::uint16_t federal = 0x002;  // FI
constexpr std::uint16_t credit = 0x200;   // EI, paid with the wages
constexpr std::uint16_t fc = 0x004;       // Social Security: employee and employer
constexpr std::uint16_t me = 0x008;       // Medicare: both
constexpr std::uint16_t fc3 = 0x010;      // federal unemployment: employer only
constexpr std::uint16_t state = 0x020;    // NV
constexpr std::uint16_t sd = 0x040;       // state disability: both
constexpr std::uint16_t su = 0x100;       // state unemployment: both
constexpr std::uint16_t ot1 = 0x800;      // other taxes: both
constexpr std::uint16_t ot2 = 0x1000;
constexpr std::uint16_t local = 0x080;  // LI
}

struct tax_table;
struct named_formulas;
struct tax_tables {
  std::string state_code;
  std::shared_ptr<const tax_table> federal, state;
  std::shared_ptr<const named_formulas> formulas;
  bool are_closed;  // the company has some that this user may not read: nobody is paid by the others
};

// As the texts are now, also when another station has just changed them. The company's own come before those
// that the program brings along. A state without a table is told by `compute_tax`, when it's needed.
tax_tables load_tax_tables(int db, const char* state);

struct tax_request {
  std::uint16_t kind = 0;
  std::int64_t taxable = 0;     // wages of this check that the kind taxes
  std::int64_t ytd_wages = 0;   // and those of the year's other checks
  std::int64_t ytd_beyond = 0;  // what these answered as `beyond`
  std::int64_t ytd_within = 0;  // and what they were taxed for as wages within the limit; 0: not known
  std::int64_t ytd_amount = -1, ytd_employer = -1;  // the taxes that they answered; -1: not known
  // Those wages check by check, before this one and behind it, where some may have been paid in another
  // state.
  struct paid_wages {
    std::int64_t wages = 0;
    bool is_here = true;
  };
  std::vector<paid_wages> earlier, later;
  char period = 'W';  // how often he is paid: the letter of emp::text::pay_period
  std::uint16_t check_day = 0;
  bool has_no_next = false;                 // no later check makes up for what this one leaves
  const record_buffer* employee = nullptr;  // for filing codes, credits and the like; null: "S" without any

  // Formulas in a table may use SLOT(n), and hand over their result: by these exports of the paycheck that is
  // being computed, on the same thread. With `batch` those of "pybatch", else those of "py".
  bool batch = false;

  std::int64_t amount = 0;    // answers: the employee's tax (of an employer-only kind, the employer's)
  std::int64_t employer = 0;  // the employer's share
  // Of `taxable`: what a yearly limit has left untaxed, or taxed higher. Below 0, or more than `taxable`: the
  // check settles what earlier ones were taxed too little or too much.
  std::int64_t beyond = 0;
  composite_account accounts[3];  // of OT1 and OT2: withheld, the employer's credit and debit; or 0
};

// Gives "", or why this tax can't be told: no table, no rates for the day, an unknown filing code, a line or
// formula in error. The amounts are 0 then, and the paycheck must not be filed.
std::string compute_tax(const tax_tables&, tax_request&);

// What employee and employer pay of the same wages, in percent with 4 decimals; 0 and 0 where no rates are.
struct tax_rates {
  std::int64_t employee = 0, employer = 0;
  bool are_limited = false;  // to so much of the year's wages
  std::int64_t above = 0;    // or the employee pays that much more on what lies above
};
tax_rates rates_of(const tax_tables&, std::uint16_t kind, std::uint16_t check_day);

// "", or what is wrong with a filing code and allowances such as "OM2", by the tables of that day: allowances
// that these don't count, too.
std::string filing_code_fault(const tax_tables&, std::uint16_t kind, std::uint16_t day,
                              const std::string& code);

// Deduction lines --------------------------------------------------------------------------------------

// What formulas may name, of the check as far as it's computed.
struct deduction_terms {
  std::int64_t regular = 0, overtime = 0, salary = 0;  // REGULAR, OVERTIME, SALARY: pay
  std::int64_t gross = 0;                              // GROSS, with the time ticket's pay
  std::int64_t before_tax = 0;                         // BEFORETAX
  std::int64_t hours = 0;                              // HOURS, all
  std::int64_t ytd = 0;                                // YTD, gross of the year with this check
  std::int64_t net = 0;                                // NET, as it stands now
  std::int64_t regular_hours = 0, overtime_hours = 0, other_hours = 0;  // REGHOURS, OTHOURS, OTHERHOURS
};

struct deduction_result {
  std::int64_t millionths = 0;  // of a cent, or of a hundredth of an hour: divide by 1,000,000
  bool vacation = false;        // the formula has used VACATION: its line is one of vacation
  std::string why;              // not empty: the formula is in error, and the paycheck must not be filed
};
// `formula`: "5%", "HOURS/30", "MIN(GROSS*6%, 500)", or a name of formulas.txt such as "CA-SICK1". What
// follows "!" is the line's description and doesn't count. Cheap enough to be asked again for each line until
// a check's net pay settles.
deduction_result eval_deduction(const tax_tables&, const record_buffer* employee, const deduction_terms&,
                                const char* formula);

// The texts --------------------------------------------------------------------------------------------

std::vector<std::string> tax_table_codes(int db);  // "FED", and the states that there is a text for
std::string tax_table_text(int db, const std::string& code);
bool has_own_tax_table(int db, const std::string& code);

struct tax_text_fault {
  int line = 0;  // 0: there is none
  std::string why;
};
tax_text_fault tax_text_checked(const std::string& code, const std::string& text);

// As the company's own, whole or not at all: "", or why not. `before` is the text that was read for editing,
// so that nobody undoes what another station has filed meanwhile. The next check of any station uses it.
std::string put_tax_table(int db, const std::string& code, const std::string& before,
                          const std::string& text);

// Tables name accounts by their numbers: what `renamed` makes of each takes its place in the company's own.
// "", or why a table can't be written.
std::string rename_tax_accounts(int db, const std::function<std::string(const std::string&)>& renamed);

// The text with its last set once more, for that year or the next one, marked as unchecked: the mark is the
// user's to take off.
constexpr char unchecked_rates[] = "UNCHECKED";
std::string with_next_year(const std::string& code, const std::string& text, int year = 0);

// For a company to try things on, which has to pay on any day: the years up to this day that no table knows
// get the last figures once more, as its own and marked as unchecked.
bool fill_tax_years(int db, std::uint16_t day);
