// What the check form prints of a paycheck: the rows of its stub, for print programs.
//
//   if paystub(check) = 0 ...                                      not for this user, or no such check
//   while paystub_row(n, group, text, hours, rate, amount, year)   group 1 wages, 2 taxes, 3 deductions,
//     ...                                                          4 paid by the firm, 5 leave
//   endwhile
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "inside.h"
#include "platform/threads.h"
#include "record/record.h"
#include "rightskit/rightskit.h"
#include "rptout/rptout.h"
#include "scriptcomp/bindings.h"
#include "tables/gl.h"
#include "tables/name.h"

namespace {

enum stub_group { wages = 1, taxes, deductions, by_employer, leave };
struct stub_row {
  stub_group group;
  std::string text;
  amount hours = 0, rate = 0, value = 0, year = 0;
  std::uint32_t kind = 0;
};

thread_local std::vector<stub_row> rows;
thread_local paycheck printed;
thread_local amount gross_of_the_year, net_of_the_year;

bool may_see(mlDMA employee) {
  const flag_scope quiet(current_pws(), flag::quiet);
  const bool own_only = get_global_record()->option_flags & option_bit::own_employees_only;
  return user_has_right(area::payroll, right_to::paychecks, may::open) &&
         (!own_only || user_may_access(employee));
}

// A line that was typed by hand is called like the account that it goes to.
std::string name_of(const deduction_line& line, const record_buffer* employee) {
  if (!line.description.empty()) return line.description;
  const std::string own =
      line.deduction ? text_in(employee, emp::text::deduction_name, line.deduction) : std::string();
  if (!own.empty()) return own;
  const record_ptr account(rcred(employee->database, line.owed.account));
  return text_in(account.get(), gl::text::name);
}

void add_deductions(const std::vector<deduction_line>& lines, stub_group group,
                    const record_buffer* employee) {
  for (const deduction_line& line : lines) {
    const amount year = line.deduction ? number_in(employee, emp::text::deduction_taken, line.deduction) : 0;
    if (line.value) rows.push_back({group, name_of(line, employee), 0, 0, line.value, year});
  }
}

void add_taxes(const record_buffer* employee) {
  for (int n = 0; n < payroll_taxes; ++n) {
    const payroll_tax_data& tax = payroll_tax_table[n];
    const amount year = tax.withheld_total.width ? fixed_int(employee, tax.withheld_total) : 0;
    const amount withheld = printed.taxes[n].withheld;
    const int sign = n == EI ? -1 : 1;  // he gets it
    if (withheld || year) rows.push_back({taxes, tax.name, 0, 0, sign * withheld, sign * year});
  }
}

// Leave that a check accrues has hours below 0. On paper that would read as if it had been taken.
bool accrues(const wage_line& line, std::uint32_t kind) {
  return line.kind & kind && line.hours < 0 && !line.pay();
}

// What was paid before is taxed here, but no part of the gross pay: it stands below the net pay. Hours of the
// same work are one row: a time ticket may have a line for each job of each day.
void add_wages(const wage_line& line) {
  if (accrues(line, pay_kind::vacation | pay_kind::sick) || !(line.pay() || line.hours)) return;
  const std::string text = line.description.empty() ? "Wages" : line.description;
  const auto same = std::ranges::find_if(rows, [&](const stub_row& row) {
    return row.text == text && row.rate == line.rate && row.kind == line.kind && row.hours;
  });
  if (same != rows.end() && line.hours && !(line.kind & pay_kind::salary)) {
    same->hours += line.hours;
    same->value += line.pay();
    return;
  }
  rows.push_back({line.kind & pay_kind::prepaid ? by_employer : wages, text, line.hours, line.rate,
                  line.pay(), 0, line.kind});
}

// More rows than anybody could read on a stub.
void add_up_last_wages() {
  constexpr std::ptrdiff_t most = 60;
  const auto end = std::ranges::find_if(rows, [](const stub_row& row) { return row.group != wages; });
  if (end - rows.begin() <= most) return;
  const auto rest = rows.begin() + most - 1;
  stub_row others{wages, "Other work"};
  for (auto row = rest; row != end; ++row) {
    others.hours += row->hours;
    others.value += row->value;
  }
  rows.erase(rest + 1, end);
  *rest = others;
}

void add_leave(const char* what, std::uint32_t kind, amount left) {
  amount accrued = 0;
  for (const auto* lines : {&printed.wages, &printed.ticket_lines})
    for (const wage_line& line : *lines)
      if (accrues(line, kind)) accrued -= line.hours;
  if (accrued) rows.push_back({leave, std::string(what) + " hours earned", accrued});
  if (left) rows.push_back({leave, std::string(what) + " hours left", left});
}

paycheck filed_check(int db, const record_buffer* stored) {
  const record_ptr journal(rcred(db, occ_value(stored, py::value::journal, 1)));
  return read_paycheck(db, stored, journal.get());
}

// Gives the net pay's place among the stub's sums, or 0.
int begin_stub(std::uint64_t address) {
  rows.clear();
  const int db = current_pws()->task_database;
  const record_ptr stored(rcred(db, address));
  if (!stored || !may_see(occ_value(stored.get(), py::value::employee, 1))) return 0;
  printed = filed_check(db, stored.get());
  const record_ptr employee = employee_with(db, stored.get());
  if (!employee) return 0;
  for (const auto* lines : {&printed.wages, &printed.ticket_lines})
    for (const wage_line& line : *lines) add_wages(line);
  add_taxes(employee.get());
  add_deductions(printed.before_tax, deductions, employee.get());
  add_deductions(printed.after_tax, deductions, employee.get());
  add_deductions(printed.employer, by_employer, employee.get());
  add_leave("Vacation", pay_kind::vacation, number_in(employee.get(), emp::text::vacation_balance));
  add_leave("Sick", pay_kind::sick, number_in(employee.get(), emp::text::sick_balance));
  std::ranges::stable_sort(rows, {}, &stub_row::group);
  add_up_last_wages();
  gross_of_the_year = fixed_int(employee.get(), emp::fixed::gross);
  net_of_the_year = fixed_int(employee.get(), emp::fixed::net);
  return 1;
}

int next_row(int n, int* group, std::string& text, std::int64_t* hours, std::int64_t* rate,
             std::int64_t* value, std::int64_t* year) {
  if (n < 1 || n > static_cast<int>(rows.size())) return 0;
  const stub_row& row = rows[static_cast<std::size_t>(n) - 1];
  *group = row.group;
  text = row.text;
  *hours = row.hours;
  *rate = row.rate;
  *value = row.value;
  *year = row.year;
  return 1;
}

std::int64_t gross_pay() { return printed.wages_paid + printed.ticket_pay; }
std::int64_t net_pay() { return printed.net; }
std::int64_t gross_year() { return gross_of_the_year; }
std::int64_t net_year() { return net_of_the_year; }

std::string in_words(std::int64_t cents) {
  char words[200];
  return num_amount_to_check_text(cents, words, sizeof words - 1);
}

// Money that isn't paid by this paper: a voided check, a direct deposit, or wages that he has got in cash.
int is_negotiable(std::uint64_t address) {
  const int db = current_pws()->task_database;
  const record_ptr stored(rcred(db, address));
  const bool is_void = fixed_int(stored.get(), py::fixed::flags) & py::flags::voided;
  const amount way = number_in(stored.get(), py::text::paid_by);
  return stored && !is_void && way != paid_by::direct_deposit && way != paid_by::cash;
}

record_ptr paycheck_at(int db, std::uint64_t address) {
  return record_ptr(rcredf(db, address, get_global_record()->tables[T_PY][db].number));
}

// Null: somebody is changing it, whose name `holder` gets. Filings have it for moments only.
record_ptr lock_if_free(int db, std::uint64_t address, char (&holder)[100]) {
  constexpr int looks = 20, pause_ms = 50;
  for (int n = 0; n < looks; ++n) {
    if (n) thread_sleep(pause_ms);
    record_buffer* found = nullptr;
    const bool is_held = TestLock(db, address, lock_mode::keep, holder, sizeof holder, &found);
    if (record_ptr stored(found); !is_held) return stored;
  }
  return nullptr;
}

// Whoever prints doesn't wait for a colleague who is changing the check. What that one files isn't what
// stands on paper.
void mark_printed(int db, std::uint64_t address, const record_buffer* on_paper) {
  const record_ptr seen = paycheck_at(db, address);
  const std::string number = text_in(on_paper, py::text::number);
  if (!seen || text_in(seen.get(), py::text::number) != number) return;
  if (!may_see(occ_value(seen.get(), py::value::employee, 1))) return;
  if (fixed_int(seen.get(), py::fixed::flags) & py::flags::printed) return;
  if (rccmp(on_paper, seen.get())) {
    show_alert(alert::plain, ("Check " + number + " was printed as it was before somebody changed it.\r" +
                              "Print it again.")
                                 .c_str());
    return;
  }
  char holder[100] = "";
  record_ptr stored = lock_if_free(db, address, holder);
  if (!stored) {
    show_alert(alert::plain, ("Check " + number + " was printed as it is filed, but " + holder +
                              " is changing it.\rPrint it again when that is done.")
                                 .c_str());
    return;
  }
  put_fixed_int(stored.get(), py::fixed::flags,
                fixed_int(stored.get(), py::fixed::flags) | py::flags::printed);
  rcwrtd(db, stored);
}

// A preview or a file is no check. The preview may be printed long after, when another record has its place.
int is_printed(std::uint64_t address) {
  const int db = current_pws()->task_database;
  const std::shared_ptr<record_buffer> printed(paycheck_at(db, address));
  if (printed) once_on_paper([=] { mark_printed(db, address, printed.get()); });
  return 1;
}

// For other reports: an employee's rate as it is stored, with 4 decimals however the company pays.
std::int64_t hourly_pay(std::int64_t stored) { return rate_as_shown(read_pay_rules(nullptr), stored); }

// What taxes go by, before anything is free of them.
amount pay_to_tax(const added_amounts& added) {
  using total = emp::fixed;
  const auto sum = [&](fixed_place place) { return added.of('T', std::to_string(place.field)); };
  return sum(total::gross) + sum(total::prepaid) - sum(total::reimbursements);
}

// Deductions that are larger than the pay leave none, and take nothing from that of other checks.
amount left_to_tax(const added_amounts& added, amount wages) {
  return pay_to_tax(added) < 0 ? wages : std::max<amount>(wages, 0);
}

// Pay from which no income tax is withheld counts all the same, unless it is free of all taxes.
std::int64_t federal_wages(std::uint64_t address) {
  const int db = current_database();
  const record_ptr stored = paycheck_at(db, address);
  if (!stored) return 0;
  const pay_sums sums = filed_check(db, stored.get()).sums;
  const amount untaxed_pay = sums.free_pay[EI], not_withheld = sums.free_pay[FI] - untaxed_pay;
  const added_amounts added = read_added(stored.get());
  const amount free = sums.untaxed + sums.exempt[FI] - not_withheld - added.of('F', "");
  return left_to_tax(added, pay_to_tax(added) - free);
}

// Whoever pays none has no such wages, whatever is deducted before taxes.
amount taxed_wages(std::uint64_t address, payroll_tax tax) {
  const record_ptr stored = paycheck_at(current_database(), address);
  const added_amounts added = read_added(stored.get());
  const amount wages =
      pay_to_tax(added) - added.of('T', std::to_string(payroll_tax_table[tax].exempt_total.field));
  const amount beyond = tax == FC ? added.of('L', limit_of({}, FC)) : 0;  // what the year's limit has left
  return left_to_tax(added, wages) - beyond;
}

std::int64_t social_security_wages(std::uint64_t paycheck) { return taxed_wages(paycheck, FC); }
std::int64_t medicare_wages(std::uint64_t paycheck) { return taxed_wages(paycheck, ME); }

// The wage lines alone lack those of his time ticket.
std::int64_t hours_worked(std::uint64_t address) {
  const int db = current_database();
  const record_ptr stored = paycheck_at(db, address);
  return stored ? filed_check(db, stored.get()).sums.hours : 0;
}

[[maybe_unused]] const bool bound[] = {
    zex_bind("hourly_pay", hourly_pay),
    zex_bind("hours_worked", hours_worked),
    zex_bind("federal_wages", federal_wages),
    zex_bind("social_security_wages", social_security_wages),
    zex_bind("medicare_wages", medicare_wages),
    zex_bind("paystub", begin_stub),
    zex_bind("paystub_row", next_row),
    zex_bind("paystub_gross", gross_pay),
    zex_bind("paystub_net", net_pay),
    zex_bind("paystub_gross_year", gross_year),
    zex_bind("paystub_net_year", net_year),
    zex_bind("check_words", in_words),
    zex_bind("check_is_negotiable", is_negotiable),
    zex_bind("check_was_printed", is_printed),
};
}
