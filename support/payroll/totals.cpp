// The employee's totals of the year. The rule: they are the sum of what the year's standing checks say that
// they have added, no more and no less. Balances of leave go on over the years, and each check that stands
// has had its part in them.
#include <map>
#include <set>
#include <sstream>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "inside.h"
#include "rightskit/rightskit.h"

// clear_year empties exactly these fields before add_year sums the checks up again. A total that
// checks add to but that is missing here would keep its old value and be counted twice.
static constexpr fixed_place sums_of_year[] = {emp::fixed::gross,
                                               emp::fixed::federal_tax,
                                               emp::fixed::state_tax,
                                               emp::fixed::local_tax,
                                               emp::fixed::fc_tax,
                                               emp::fixed::sd_tax,
                                               emp::fixed::other_deductions,
                                               emp::fixed::net,
                                               emp::fixed::exempt_federal,
                                               emp::fixed::prepaid,
                                               emp::fixed::me_tax,
                                               emp::fixed::before_tax,
                                               emp::fixed::exempt_fc,
                                               emp::fixed::exempt_me,
                                               emp::fixed::exempt_fc3,
                                               emp::fixed::exempt_state,
                                               emp::fixed::exempt_sd,
                                               emp::fixed::exempt_su,
                                               emp::fixed::exempt_local,
                                               emp::fixed::su_tax,
                                               emp::fixed::ei_tax,
                                               emp::fixed::reimbursements,
                                               emp::fixed::before_tax_1,
                                               emp::fixed::fc3,
                                               emp::fixed::su_employer,
                                               emp::fixed::before_tax_2,
                                               emp::fixed::before_tax_3,
                                               emp::fixed::before_tax_4,
                                               emp::fixed::before_tax_5,
                                               emp::fixed::ot1_tax,
                                               emp::fixed::ot1_employer,
                                               emp::fixed::ot2_tax,
                                               emp::fixed::ot2_employer,
                                               emp::fixed::health};
std::span<const fixed_place> year_totals() { return sums_of_year; }

// Into and out of an employee's record ----------------------------------------------------------------------

namespace {

// Totals are stored in four bytes, while sums are formed in the wider type; the test has to come
// before the value is written.
bool fits_total(amount value) { return value <= INT32_MAX && value >= INT32_MIN; }

// An entry of 0 goes, as if it had never been there.
void put_or_clear(record_buffer* employee, int field, int n, amount value) {
  occ_put_text2(employee, field, n, value ? std::to_string(value).c_str() : "");
}

// Two lists of the record that run side by side: line n of one holds the code, line n of the other
// its sum. Whoever removes or adds a line must do it in both.
struct sums_by_code {
  int code, sum;
};
constexpr sums_by_code year_end{emp::text::year_end_code, emp::text::year_end_amount},
    beyond{emp::text::limited_tax, emp::text::beyond_limit};

// Gives the line behind the last one when the code isn't there, which is where a new entry
// belongs.
int line_of(const record_buffer* employee, const sums_by_code& in, const std::string& code) {
  int n = 1;
  while (n <= occ_count(employee, in.code) && text_in(employee, in.code, n) != code) ++n;
  return n;
}

void add_to_code(record_buffer* employee, const sums_by_code& in, const std::string& code, amount value) {
  const int n = line_of(employee, in, code);
  const amount sum = number_in(employee, in.sum, n) + value;
  // A sum that comes back to 0 takes its line away from both lists, so taking a check back leaves
  // no empty entry behind.
  if (!sum) {
    occ_delete(employee, in.code, n);
    occ_delete(employee, in.sum, n);
    return;
  }
  occ_put_text2(employee, in.code, n, code.c_str());
  put_number_in(employee, in.sum, n, sum);
}

// Works as add_to_code does, but the key is the address of an account and stands in a list of
// values.
void add_to_account(record_buffer* employee, mlDMA account, amount value) {
  int n = occ_locate_value(employee, emp::value::other_account, account);
  if (!n) n = occ_count_values(employee, emp::value::other_account) + 1;
  const amount sum = number_in(employee, emp::text::other_taken, n) + value;
  if (!sum) {
    occ_delete_value(employee, emp::value::other_account, n);
    occ_delete(employee, emp::text::other_taken, n);
    return;
  }
  occ_put_value(employee, emp::value::other_account, n, account);
  put_number_in(employee, emp::text::other_taken, n, sum);
}

// Applies the entries of one check, or undoes them with a sign of -1. The letter says where an
// entry goes; letters without a branch, such as those for hours, leave and employment, are left to
// other functions. False means that a total would overflow. Entries before that one have been
// applied already, so the record must not be written then.
bool add_of_year(record_buffer* employee, const added_amounts& added, int sign) {
  for (const added_line& line : added.lines) {
    const amount value = sign * line.value;
    // T, D and A have a number as key: the place of a total, the line of a deduction, or the
    // position in added.accounts counted from 1. L and C use the key as text.
    const int key = static_cast<int>(text_to_int64(line.key.c_str()));
    if (line.to == 'T') {
      const fixed_place place{key, 4, true};
      const amount sum = fixed_int(employee, place) + value;
      if (!fits_total(sum)) return false;
      put_fixed_int(employee, place, sum);
    } else if (line.to == 'D' && !is_leave(text_in(employee, emp::text::deduction_type, key))) {
      put_or_clear(employee, emp::text::deduction_taken, key,
                   number_in(employee, emp::text::deduction_taken, key) + value);
    } else if (line.to == 'L') {
      add_to_code(employee, beyond, line.key, value);
    } else if (line.to == 'C') {
      add_to_code(employee, year_end, line.key, value);
    } else if (line.to == 'A') {
      add_to_account(employee, added.accounts[static_cast<std::size_t>(key) - 1], value);
    }
  }
  return true;
}

constexpr struct {
  char type;
  int balance;
} kinds_of_leave[] = {{'V', emp::text::vacation_balance}, {'S', emp::text::sick_balance}};

// Several lines may accrue the same leave; all of them get the same figure.
void put_reached(record_buffer* employee, char type, amount hours) {
  for (int n = 1; n <= occ_count(employee, emp::text::deduction_type); ++n)
    if (text_in(employee, emp::text::deduction_type, n) == std::string(1, type))
      put_or_clear(employee, emp::text::deduction_taken, n, hours);
}

// A line that accrues leave has the balance for what was reached, so that its limit bounds that.
void add_leave(record_buffer* employee, const added_amounts& added, int sign) {
  for (const auto& leave : kinds_of_leave) {
    // A positive entry is leave taken and lowers the balance. From 4000, an entry of 800 leaves
    // 3200 when the check is added and gives 4800 when one is taken back.
    const amount balance = number_in(employee, leave.balance) - sign * added.of(leave.type, "");
    put_or_clear(employee, leave.balance, 1, balance);
    put_reached(employee, leave.type, balance);
  }
}

// Who is at the limit earns leave again when he has taken some, but not with a check from before that:
// `since` has what later ones have moved. Vacation of a time ticket makes room one check later than that of a
// paycheck, unless the company wants all hours to make room at once: the next check still goes by the balance
// from before the ticket was paid.
void put_room_for_leave(record_buffer* copy, const added_amounts& latest,
                        const std::vector<wage_line>& its_ticket, const added_amounts& since = {}) {
  const bool is_on_ticket =
      std::ranges::any_of(its_ticket, [](const wage_line& line) { return line.kind & pay_kind::vacation; });
  const bool vacation_waits = is_on_ticket && !setting_is_on("ALL VACATION HOURS ACCUMULATE");
  for (const auto& leave : kinds_of_leave) {
    const bool waits = vacation_waits && leave.type == 'V';
    // Leave taken later is put back on top of the balance: 3200 now and 800 taken since means that
    // 4000 had been reached. Where later checks earned more than they took, nothing is put back.
    const amount taken_since = std::max<amount>(since.of(leave.type, ""), 0),
                 without_room = waits ? std::max<amount>(latest.of(leave.type, ""), 0) : 0;
    // Changes what the accruing lines have reached but not the balance itself, so it must run
    // after add_leave, which sets both alike.
    put_reached(copy, leave.type, number_in(copy, leave.balance) + taken_since + without_room);
  }
}

void put_employment(record_buffer* employee, amount terminated, amount rehired) {
  put_fixed_int(employee, emp::fixed::terminated, terminated);
  put_fixed_int(employee, emp::fixed::rehired, rehired);
}

// Unless his record has been given other dates since.
void take_leaving_back(record_buffer* employee, const added_amounts& added) {
  // The entry without a key is the date of leaving that the check set; "L" and "R" keep the two
  // dates the record had before it. They are put back only while the record still shows that date
  // and no return.
  const amount left = added.of('E', "");
  const bool as_filed =
      fixed_int(employee, emp::fixed::terminated) == left && !fixed_int(employee, emp::fixed::rehired);
  if (left && as_filed) put_employment(employee, added.of('E', "L"), added.of('E', "R"));
}

void clear_year(record_buffer* employee) {
  using text = emp::text;
  for (const fixed_place place : year_totals()) put_fixed_int(employee, place, 0);
  // Lines of leave hold a balance that goes on over the years, so they are passed over.
  for (int n = 1; n <= occ_count(employee, text::deduction_taken); ++n)
    if (!is_leave(text_in(employee, text::deduction_type, n)))
      occ_put_text2(employee, text::deduction_taken, n, "");
  for (const int list :
       {text::year_end_code, text::year_end_amount, text::other_taken, text::beyond_limit, text::limited_tax})
    occ_put_text(employee, list, 0, "");
  // The accounts go together with their sums in other_taken; one list without the other would pair
  // sums with the wrong accounts.
  occ_put_value(employee, emp::value::other_account, 0, 0);
}

}

std::uint16_t first_day(int year) { return date_text_to_day(("0101" + std::to_string(year)).c_str()); }

// Calls `each` for the employee's checks from the first day to the last, both included, and relies
// on the index giving them by date: the first later one ends the walk, as does one that can't be
// read. The record is freed after the call, so `each` must copy what it wants to keep.
static void for_each_check(int db, mlDMA employee, std::uint16_t from, std::uint16_t to,
                           const std::function<void(const record_buffer*)>& each) {
  index_cursor checks(db, py::table, py::index::employee);
  for (mlDMA at = checks.is(employee).is(0).from(from).first(); at; at = checks.next()) {
    const record_ptr check(rcred(db, at));
    if (!check || fixed_int(check.get(), py::fixed::check_date) > to) break;
    each(check.get());
  }
}

// Builds the totals of a year anew from its checks, leaving out the one at `except`. Nothing of
// the former totals survives, so the record may hold those of another year.
void add_year(int db, record_buffer* employee, mlDMA address, int year, mlDMA except) {
  clear_year(employee);
  const auto last = static_cast<std::uint16_t>(first_day(year + 1) - 1);
  for_each_check(db, address, first_day(year), last, [&](const record_buffer* check) {
    if (head_of(check)->address != except) add_of_year(employee, read_added(check), 1);
  });
}

// Of a line whose limit is for good, each check that stands counts, of whichever year.
std::vector<amount> deductions_taken(int db, const record_buffer* employee, mlDMA address, mlDMA except) {
  using text = emp::text;
  std::vector<amount> taken;
  std::vector<bool> for_good;
  for (int n = 1; n <= occ_count(employee, text::deduction_type); ++n) {
    const bool is_marked = !text_in(employee, text::deduction_for_good, n).empty();
    // Leave is not counted up even when its line is marked, since its figure is a balance.
    for_good.push_back(is_marked && !is_leave(text_in(employee, text::deduction_type, n)));
    // A line for good starts at 0 and is summed up below; the others keep what the record says, so
    // the record must hold the right year's totals already.
    taken.push_back(for_good.back() ? 0 : number_in(employee, text::deduction_taken, n));
  }
  // Reading the checks of all years takes time and is spared where no line needs it.
  if (std::ranges::find(for_good, true) == for_good.end()) return taken;
  for_each_check(db, address, 0, any_day, [&](const record_buffer* check) {
    if (head_of(check)->address == except) return;
    for (const added_line& line : read_added(check).lines) {
      const auto n = line.to == 'D' ? static_cast<std::size_t>(text_to_int64(line.key.c_str())) : 0;
      // Old checks may name a line that the employee no longer has; such entries are dropped.
      if (n && n <= taken.size() && for_good[n - 1]) taken[n - 1] += line.value;
    }
  });
  return taken;
}

namespace {
// By its day; two of a day go by their numbers.
using place_in_year = std::tuple<std::uint16_t, std::size_t, std::string>;
// Numbers are compared by length first and then as text, so "99" comes before "100".
place_in_year place_of(const record_buffer* check, std::uint16_t day) {
  const std::string number = text_in(check, py::text::number);
  return {day, number.size(), number};
}
place_in_year place_of(const record_buffer* check) {
  return place_of(check, static_cast<std::uint16_t>(fixed_int(check, py::fixed::check_date)));
}
}

// Finds the day of the last check and how many count in its month, going back from the latest one.
// A check that isn't to be found in the index as it will be, because it is just being filed, is
// told by also_day and also_counts and kept out of the walk by `except`.
void put_last_check(int db, record_buffer* employee, mlDMA address, std::uint16_t up_to, mlDMA except,
                    std::uint16_t also_day, bool also_counts) {
  const record_ptr own(rcred(db, except));
  const bool is_of_that_day = own && fixed_int(own.get(), py::fixed::check_date) == up_to;
  // A check that is filed for that very day has its own place among the others of the day.
  // Otherwise the number's length is set to the maximum, so that all checks of the day come before
  // it.
  const place_in_year here = is_of_that_day ? place_of(own.get()) : place_in_year{up_to, SIZE_MAX, ""};
  index_cursor checks(db, py::table, py::index::employee);
  std::uint16_t last = also_day;
  char month[12] = "", other[12] = "";
  int count = also_counts;
  date_day_to_mmddyyyy(last, month);
  for (mlDMA at = checks.is(address).is(0).last(); at; at = checks.previous()) {
    const record_ptr check(rcred(db, at));
    const auto day = static_cast<std::uint16_t>(fixed_int(check.get(), py::fixed::check_date));
    if (at == except || place_of(check.get()) > here) continue;
    date_day_to_mmddyyyy(day, other);
    // Month and year must both agree; the day between them in MMDDYYYY is skipped.
    const bool same_month = last && !text_compare_n(month, other, 2) && !text_compare(month + 4, other + 4);
    // Checks come in falling order, so the first one from an earlier month ends the count.
    if (last && !same_month && day < last) break;
    // A check of a later month than also_day starts the count afresh. With also_day on March 10
    // and a check on April 5, the March check no longer counts and April becomes the month.
    if (!same_month) count = 0;
    last = std::max(last, day);
    date_day_to_mmddyyyy(last, month);
    // A check counts in its month only through an M entry, so one without it may set the last day
    // and yet add nothing.
    for (const added_line& line : read_added(check.get()).lines) count += line.to == 'M';
  }
  put_fixed_int(employee, emp::fixed::last_check, last);
  put_fixed_int(employee, emp::fixed::checks_this_month, count);
}

namespace {

// What other lines of a time ticket would change. Taxes and accounts may have been corrected in the journal.
bool follows_lines(const added_line& line) {
  const auto is = [&](fixed_place place) { return line.key == std::to_string(place.field); };
  if (line.to != 'T') return text_find_char("HVS", line.to);
  return is(emp::fixed::gross) || is(emp::fixed::reimbursements) || is(emp::fixed::prepaid) ||
         std::ranges::any_of(payroll_tax_table, is, &payroll_tax_data::exempt_total);
}

// Entries with the same letter and key are summed, so neither their order nor a split into several
// matters for the comparison.
std::map<std::string, amount> by_lines(const added_amounts& added) {
  std::map<std::string, amount> all;
  for (const added_line& line : added.lines)
    if (follows_lines(line)) all[line.to + line.key] += line.value;
  return all;
}

}

// Older checks don't tell their hours, and count deductions also from pay that was free already.
bool is_as_filed(const record_buffer* stored, const paycheck& read) {
  std::map<std::string, amount> before = by_lines(read_added(stored)), now = by_lines(added_by(read));
  for (int n = 0; n < payroll_taxes; ++n) {
    const auto free = before.find('T' + std::to_string(payroll_tax_table[n].exempt_total.field));
    // An old entry that is the plain sum of untaxed and exempt pay is replaced by what free_of
    // gives today. If pay of 100000 was free already and a deduction of 20000 was counted too, the
    // stored 120000 is compared as 100000.
    if (free != before.end() && free->second == read.sums.untaxed + read.sums.exempt[n])
      free->second = free_of(read.sums, n);
  }
  // Hours are ignored just where the stored check has neither of these entries; otherwise they
  // must match.
  if (!before.contains("H") && !before.contains("HO"))
    std::erase_if(now, [](const auto& line) { return line.first[0] == 'H'; });
  return before == now;
}

amount beyond_limit(const record_buffer* employee, const std::string& limit) {
  // For a limit without an entry this reads the line behind the last one.
  return number_in(employee, beyond.sum, line_of(employee, beyond, limit));
}

amount gross_as_filed(const record_buffer* stored) {
  // Taken from what the check says it added, not from its wage lines, so that later corrections of
  // the lines don't change it.
  return read_added(stored).of('T', std::to_string(emp::fixed::gross.field));
}

std::uint16_t year_of(std::uint16_t day) {
  char date[12] = "";
  date_day_to_mmddyyyy(day, date);
  // Day 0 stands for no date and gives year 0.
  return day ? static_cast<std::uint16_t>(num_text_to_long(date + 4)) : 0;
}

int payroll_year(int db) {
  const std::string day = default_text(db, defaults::settings::totals_reposted);
  // 0 means that no year has been set yet; callers must tell that apart from a year that differs.
  return day.size() == 8 ? static_cast<int>(num_text_to_long(day.c_str() + 4)) : 0;
}

bool payroll_year_is_current(int db) {
  const int reposted = payroll_year(db), year = year_of(today());
  // Where no year has been set there is nothing to repost, so no alert is shown.
  if (!reposted || reposted == year) return true;
  const std::string now = std::to_string(year);
  show_alert(alert::refusal,
             ("Employee YTD totals have not been reposted for " + now +
              ". Use\rPayroll Maintenance, Repost Employee YTD Totals to post\rthe year " + now +
              " now. Otherwise, withholdings based on\rcutoffs reached last year may be incorrect.")
                 .c_str());
  return false;
}

bool add_to_employee(int db, mlDMA address, const added_amounts& added, std::uint16_t day, mlDMA itself) {
  // The first check ever to be added settles the year by today's date, not by the date of the
  // check.
  if (!payroll_year(db)) {
    char now[12] = "";
    if (!put_default_text(db, defaults::settings::totals_reposted, date_day_to_mmddyyyy(today(), now)))
      return false;
  }
  record_ptr employee(rcredl(db, address));
  if (!employee) {
    show_alert(alert::plain, "Can't adjust YTD totals");
    return false;
  }
  // Totals belong to the payroll year alone; a check of another year leaves them as they are. On
  // overflow the function returns before the record is written, so the entries applied so far are
  // lost with it.
  if (year_of(day) == payroll_year(db) && !add_of_year(employee.get(), added, 1)) {
    show_alert(alert::plain, "The employee's totals of the year have no room for this amount.");
    return false;
  }
  // Unlike the totals, leave is moved by a check of any year.
  add_leave(employee.get(), added, 1);
  // Leaving clears the date of a return, which is the state that take_leaving_back looks for.
  if (const amount left = added.of('E', "")) put_employment(employee.get(), left, 0);
  const bool counts = std::ranges::find(added.lines, 'M', &added_line::to) != added.lines.end();
  // The check is excluded from the walk by its address and counted through its day and its M entry
  // instead, so it counts once whether or not the index has it already.
  put_last_check(db, employee.get(), address, any_day, itself, day, counts);
  return rcwrtd(db, employee);
}

bool take_back_paycheck(int db, const record_buffer* stored) {
  // A voided check has given its amounts back already; doing it again would take them off twice.
  if (fixed_int(stored, py::fixed::flags) & py::flags::voided) return true;
  const mlDMA address = occ_value(stored, py::value::employee, 1);
  record_ptr employee(rcredl(db, address));
  if (!employee) {
    show_alert(alert::plain, "Can't adjust YTD totals");
    return false;
  }
  const added_amounts added = read_added(stored);
  const auto day = static_cast<std::uint16_t>(fixed_int(stored, py::fixed::check_date));
  // Mirrors add_to_employee: the totals move only for a check of the payroll year, leave for one
  // of any year.
  if (year_of(day) == payroll_year(db)) add_of_year(employee.get(), added, -1);
  add_leave(employee.get(), added, -1);
  take_leaving_back(employee.get(), added);
  // The last day and the count of the month can't be had by subtraction, so they are found anew
  // from the checks that remain.
  put_last_check(db, employee.get(), address, any_day, head_of(stored)->address);
  return rcwrtd(db, employee);
}

// True when the check is this employee's and his dates are those that he had before it, so that
// filing it would let him leave from the same state again.
bool leaves_again(int db, const record_buffer* stored, mlDMA address) {
  const record_ptr employee(rcred(db, address));
  const added_amounts added = read_added(stored);
  return employee && occ_value(stored, py::value::employee, 1) == address &&
         fixed_int(employee.get(), emp::fixed::terminated) == added.of('E', "L") &&
         fixed_int(employee.get(), emp::fixed::rehired) == added.of('E', "R");
}

// For a check that is being computed ------------------------------------------------------------------------

amount wages_of_year(const record_buffer* employee, int tax) {
  // These taxes go by the gross less their own exempt total. The others, FI and NV among them, get
  // the whole gross of the year, though the table may name an exempt total for them.
  constexpr std::array by_own_wages{FC, ME, FC3, SD, SU, LI};
  const bool spares_some = std::ranges::find(by_own_wages, tax) != by_own_wages.end();
  return gross_of_year(employee) -
         (spares_some ? fixed_int(employee, payroll_tax_table[tax].exempt_total) : 0);
}

// Only the copy of somebody who may have moved has them: what states tax of each of the year's other checks,
// in their order.
constexpr int pay_by_state = 99;

namespace {
// Written by add_state_pay and read by pay_in_states, which must agree on the order: the mark, one
// sum for each entry of `taxes`, then the state. A new tax in `taxes` needs no change in either,
// since both go by the array.
struct state_pay {  // as text "0 245000 245000 245000 245000 245000 IA"
  static constexpr std::array taxes{SD, SU, OT1, OT2, LI};
  bool is_later = false;  // than the check that is being computed
  std::array<amount, taxes.size()> wages{};
  std::string state;
};

state_pay state_pay_of(const added_amounts& added, const std::string& state, bool is_later) {
  state_pay pay{.is_later = is_later, .state = state};
  // The entries are applied to an empty record, so that wages_of_year can work out one check's
  // wages by the same rule as those of a year.
  const record_ptr totals(rctmp());
  add_of_year(totals.get(), added, 1);
  std::ranges::transform(state_pay::taxes, pay.wages.begin(),
                         [&](int tax) { return wages_of_year(totals.get(), tax); });
  return pay;
}

void add_state_pay(record_buffer* copy, const state_pay& pay) {
  std::string text = pay.is_later ? "1" : "0";
  for (const amount wages : pay.wages) text += " " + std::to_string(wages);
  // Appends, so the caller decides the order; tell_other_states passes it on to the request
  // unchanged.
  occ_put_text2(copy, pay_by_state, occ_count(copy, pay_by_state) + 1, (text + " " + pay.state).c_str());
}

std::vector<state_pay> pay_in_states(const record_buffer* copy) {
  std::vector<state_pay> all;
  for (int n = 1; n <= occ_count(copy, pay_by_state); ++n) {
    std::istringstream from(text_in(copy, pay_by_state, n));
    state_pay& pay = all.emplace_back();
    from >> pay.is_later;
    for (amount& wages : pay.wages) from >> wages;
    from >> pay.state;
  }
  return all;
}

// `itself` isn't one of them. A new check, which has no number yet, is the last one of its day.
void put_pay_by_state(record_buffer* copy, mlDMA address, std::uint16_t day, mlDMA itself) {
  const record_ptr own(rcred(copy->database, itself));
  // Goes by the day that is asked for, not by the stored one, since the check may be about to move
  // to another date. Its number still places it among the checks of that day.
  const place_in_year here = own ? place_of(own.get(), day) : place_in_year{day, SIZE_MAX, ""};
  const auto last = static_cast<std::uint16_t>(first_day(year_of(day) + 1) - 1);
  // Sorted here because the order within a day goes by number; a multimap keeps both checks when
  // two share day and number.
  std::multimap<place_in_year, state_pay> in_order;
  for_each_check(copy->database, address, first_day(year_of(day)), last, [&](const record_buffer* check) {
    if (head_of(check)->address == itself) return;
    const place_in_year place = place_of(check);
    in_order.emplace(place, state_pay_of(read_added(check), text_in(check, py::text::state), place > here));
  });
  for (const auto& [place, pay] : in_order) add_state_pay(copy, pay);
}

}

// By the limits that they have counted for: "8IA" and "W8NE".
std::set<std::string> states_of_year(const record_buffer* employee) {
  std::set<std::string> states;
  for (int n = 1; n <= occ_count(employee, beyond.code); ++n) {
    const std::string limit = text_in(employee, beyond.code, n);
    const std::size_t state = limit.find_first_not_of("W0123456789");
    if (state != limit.npos) states.insert(limit.substr(state));
  }
  return states;
}

void tell_other_states(tax_request& request, const record_buffer* employee, const std::string& state,
                       int tax) {
  const auto* place = std::ranges::find(state_pay::taxes, tax);
  // Federal and state income tax, among others, have no wages by state in the list, so their
  // requests get nothing.
  if (place == state_pay::taxes.end()) return;
  for (const state_pay& pay : pay_in_states(employee))
    (pay.is_later ? request.later : request.earlier)
        .push_back({.wages = pay.wages[static_cast<std::size_t>(place - state_pay::taxes.begin())],
                    .is_here = pay.state == state});
}

// Gives what was taken so far on lines that have a limit, in the order of the lines.
// look_of_totals uses it to notice when such a sum has changed.
std::vector<amount> counted_toward_limits(const record_buffer* employee) {
  using text = emp::text;
  std::vector<amount> counted;
  for (int n = 1; n <= occ_count(employee, text::deduction_limit); ++n)
    if (!text_in(employee, text::deduction_limit, n).empty() &&
        !is_leave(text_in(employee, text::deduction_type, n)))
      counted.push_back(number_in(employee, text::deduction_taken, n));
  return counted;
}

// Two equal results mean that, as far as a hash can tell, nothing but the figures blanked below
// has changed in the record. The dates of leaving and return aren't blanked, so a check that ends
// employment does change it. The value should be compared within one run only, as std::hash
// promises no more.
std::size_t look_of_record(const record_buffer* employee) {
  if (!employee) return 0;
  const record_ptr copy(rctmp());
  rccpy(employee, copy.get());
  // The copy is blanked before the image is taken, because the image points into the copy and its
  // length depends on the contents.
  clear_year(copy.get());
  for (const fixed_place place : {emp::fixed::last_check, emp::fixed::checks_this_month})
    put_fixed_int(copy.get(), place, 0);
  for (const auto& leave : kinds_of_leave) {
    occ_put_text2(copy.get(), leave.balance, 1, "");
    put_reached(copy.get(), leave.type, 0);
  }
  occ_put_text(copy.get(), emp::text::deduction_taken, 0, "");
  // Paychecks may also leave empty texts at its end.
  std::string_view image(reinterpret_cast<const char*>(copy->record),
                         static_cast<std::size_t>(rcsize(copy.get())));
  image.remove_prefix(sizeof(record_head));
  // Trailing zero bytes are cut off; for a record of nothing else the search gives npos, and
  // adding 1 makes the length 0.
  image.remove_suffix(image.size() - (image.find_last_not_of('\0') + 1));
  return std::hash<std::string_view>()(image);
}

std::size_t look_of_totals(const record_buffer* employee) {
  std::string all;
  // The blank keeps neighbours apart: 1 and 23 would otherwise read the same as 12 and 3.
  const auto add = [&](amount value) { all += std::to_string(value) + ' '; };
  for (const fixed_place place : year_totals()) add(fixed_int(employee, place));
  for (int n = 1; n <= occ_count(employee, beyond.code); ++n) {
    all += text_in(employee, beyond.code, n) + ' ';
    add(number_in(employee, beyond.sum, n));
  }
  std::ranges::for_each(counted_toward_limits(employee), add);
  return std::hash<std::string>()(all);
}

record_ptr check_before(int db, mlDMA employee, std::uint16_t day, mlDMA except) {
  index_cursor checks(db, py::table, py::index::employee);
  mlDMA at = checks.is(employee).is(0).from(day).last();
  // If the check found is the one being computed, the one before it takes its place.
  if (at == except) at = checks.previous();
  return record_ptr(rcred(db, at));
}

static added_amounts leave_since(int db, mlDMA employee, std::uint16_t day, mlDMA except) {
  added_amounts leave;
  // Starts on the next day, so other checks of the same day don't count as later ones here.
  for_each_check(db, employee, static_cast<std::uint16_t>(day + 1), any_day, [&](const record_buffer* check) {
    if (head_of(check)->address == except) return;
    const added_amounts added = read_added(check);
    for (const auto& kind : kinds_of_leave) leave.add(kind.type, "", added.of(kind.type, ""));
  });
  return leave;
}

// Gives a copy of the employee as a check of that day should find him, without the check `except`
// that may be filed already. The stored record isn't changed. Null means that he can't be read.
record_ptr employee_for_check(int db, mlDMA address, std::uint16_t day, const record_buffer* except) {
  record_ptr employee(rcred(db, address));
  if (!employee) return nullptr;
  record_ptr copy(rctmp());
  rccpy(employee.get(), copy.get());
  // Functions below reach the database through the copy, so it has to be told.
  copy->database = employee->database;
  const mlDMA itself = except ? head_of(except)->address : 0;
  // Only a check that is this employee's and isn't voided has a part in his figures that must be
  // taken out.
  const bool stands = except && occ_value(except, py::value::employee, 1) == address &&
                      !(fixed_int(except, py::fixed::flags) & py::flags::voided);
  const int year = payroll_year(db);
  const bool is_own =
      stands && year_of(static_cast<std::uint16_t>(fixed_int(except, py::fixed::check_date))) == year;
  if (stands) add_leave(copy.get(), read_added(except), -1);
  // Either the year is built anew, where add_year leaves the check out by itself, or the check is
  // subtracted from the current totals. Doing both would take it off twice.
  if (year && year_of(day) != year)
    add_year(db, copy.get(), address, year_of(day), itself);
  else if (is_own)
    add_of_year(copy.get(), read_added(except), -1);
  // The stored day and count hold unless a check is left out or later ones exist.
  if (except || fixed_int(copy.get(), emp::fixed::last_check) > day)
    put_last_check(db, copy.get(), address, day, itself);
  // Comes after the totals have been settled, since lines that aren't for good are read back from
  // the copy.
  int line = 0;
  for (const amount taken : deductions_taken(db, copy.get(), address, itself))
    put_or_clear(copy.get(), emp::text::deduction_taken, ++line, taken);
  const record_ptr latest = check_before(db, address, day, itself);
  put_room_for_leave(copy.get(), read_added(latest.get()),
                     lines_of_ticket(db, occ_value(latest.get(), py::value::time_ticket, 1)),
                     leave_since(db, address, day, itself));
  std::set<std::string> states = states_of_year(copy.get());
  if (except) states.insert(text_in(except, py::text::state));
  // Reading all checks of the year is needed only where later ones exist or where more than one
  // state is concerned.
  if (fixed_int(employee.get(), emp::fixed::last_check) > day || states.size() > 1)
    put_pay_by_state(copy.get(), address, day, itself);
  return copy;
}

// Narrows a copy down to what came before a check in the order of day and number. `itself` must be
// a filed check, as its number gives its place.
void put_totals_before(record_buffer* copy, mlDMA address, std::uint16_t day, mlDMA itself) {
  for (const fixed_place place : year_totals()) put_fixed_int(copy, place, 0);
  for (const int list : {beyond.code, beyond.sum}) occ_put_text(copy, list, 0, "");
  const record_ptr own(rcred(copy->database, itself));
  const place_in_year here = place_of(own.get(), day);
  for_each_check(copy->database, address, first_day(year_of(day)), day, [&](const record_buffer* check) {
    if (head_of(check)->address == itself || place_of(check) > here) return;
    added_amounts added = read_added(check);
    // Just the totals and the sums by limit were cleared above. Applying the other entries too
    // would add deductions and accounts a second time.
    std::erase_if(added.lines, [](const added_line& line) { return line.to != 'T' && line.to != 'L'; });
    add_of_year(copy, added, 1);
  });
  // The list is read before it is cleared and then written again without the later checks.
  const std::vector<state_pay> all = pay_in_states(copy);
  occ_put_text(copy, pay_by_state, 0, "");
  for (const state_pay& pay : all)
    if (!pay.is_later) add_state_pay(copy, pay);
}

// Gives a copy of the employee as he stood right after this check: the year's totals up to and
// including it, and leave as it was then.
record_ptr employee_with(int db, const record_buffer* check) {
  const mlDMA address = occ_value(check, py::value::employee, 1);
  const record_ptr employee(rcred(db, address));
  if (!employee) return nullptr;
  record_ptr copy(rctmp());
  rccpy(employee.get(), copy.get());
  copy->database = employee->database;
  put_deductions_back(copy.get(), check);  // its deductions are called as they were
  clear_year(copy.get());
  const place_in_year own = place_of(check);
  for_each_check(db, address, first_day(year_of(std::get<0>(own))), any_day, [&](const record_buffer* each) {
    // Totals start from zero and are built up to this check, but balances start from today's and
    // are taken back through the later ones, including those of following years.
    if (place_of(each) > own)
      add_leave(copy.get(), read_added(each), -1);
    else
      add_of_year(copy.get(), read_added(each), 1);
  });
  return copy;
}

// Treats the copy as if the check had been filed, so that a next one can be tried against it.
void count_in(record_buffer* employee, const paycheck& check) {
  const added_amounts added = added_by(check);
  add_of_year(employee, added, 1);
  // The list exists just where states had to be told apart. Whatever is computed next comes after
  // this check, hence the mark for an earlier one.
  if (occ_count(employee, pay_by_state)) add_state_pay(employee, state_pay_of(added, check.state, false));
  add_leave(employee, added, 1);
  // Must follow add_leave, which would otherwise overwrite the room with the bare balance.
  put_room_for_leave(employee, added, check.ticket_lines);
  // The first check of a month starts the count again from 0; for a third one, the 2 in the record
  // are kept and its own count is added.
  const bool same_month = check.number_in_month > 1;
  const auto counted = same_month ? fixed_int(employee, emp::fixed::checks_this_month) : 0;
  put_fixed_int(employee, emp::fixed::checks_this_month, counted + check.counts_in_month);
  put_fixed_int(employee, emp::fixed::last_check, check.check_day);
}
