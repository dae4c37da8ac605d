// What goes over a limit when a check is filed or stands again, and which check settles what one has left
// open.
#include "bookkit/bookkit.h"
#include "inside.h"

bool is_leave(const std::string& type) { return type == "V" || type == "S"; }

// By that line; the balance of leave has what all such lines have earned.
static amount reached_by(const added_amounts& added, const std::string& type, int line) {
  // Leave that was earned is kept below 0, so the sign is turned: -400 under "V" means 400 earned.
  // Each line of that type gets this same sum, other lines their own.
  return is_leave(type) ? -added.of(type[0], "") : added.of('D', std::to_string(line));
}

// `employee`: with his totals before the check that has `added` these amounts.
static std::string lines_over_limit(const record_buffer* employee, const added_amounts& added) {
  using text = emp::text;
  std::string names;
  for (int n = 1; n <= occ_count(employee, text::deduction_formula); ++n) {
    const std::string limit = text_in(employee, text::deduction_limit, n);
    const amount more = reached_by(added, text_in(employee, text::deduction_type, n), n),
                 reached = number_in(employee, text::deduction_taken, n) + more;
    // Reaching a limit is not going over it: with a limit of 50000 and 48000 taken before, 2000
    // more passes and 2001 is named. A line to which this check adds nothing is left out even if
    // it is over already.
    if (limit.empty() || more <= 0 || reached <= text_to_int64(limit.c_str())) continue;
    const std::string name = text_in(employee, text::deduction_name, n);
    names += (names.empty() ? "" : ", ") + (name.empty() ? "deduction " + std::to_string(n) : name);
  }
  return names;
}

std::string lines_over_limit(int db, const record_buffer* stored) {
  const auto day = static_cast<std::uint16_t>(fixed_int(stored, py::fixed::check_date));
  // The stored check is excepted from the totals, since its amounts are added on top and would
  // count twice.
  const record_ptr employee = employee_for_check(db, occ_value(stored, py::value::employee, 1), day, stored);
  return lines_over_limit(employee.get(), read_added(stored));
}

std::string lines_over_limit(int db, const paycheck& check, const record_buffer* stored) {
  const record_ptr employee = employee_for_check(db, check.employee, check.check_day, stored);
  // As above, but with the amounts of the check as it stands now, not those that were filed.
  return lines_over_limit(employee.get(), added_by(check));
}

bool settles(const record_buffer* check, const open_taxes& open) {
  return open.settled_in.empty() || open.settled_in.contains(text_in(check, py::text::state));
}

mlDMA check_that_settles(int db, const record_buffer* stored, const open_taxes& open, bool before_it) {
  const int year = year_of(static_cast<std::uint16_t>(fixed_int(stored, py::fixed::check_date)));
  // The walk starts at the year's last day and goes back, so the first check that fits is the
  // latest.
  const auto last_day = static_cast<std::uint16_t>(first_day(year + 1) - 1);
  index_cursor checks(db, py::table, py::index::employee);
  // With before_it, checks count only once the stored one has been passed. Of A, B and C by date,
  // with B stored, the answer is C, or A with before_it.
  bool counts = !before_it;
  for (mlDMA at = checks.is(occ_value(stored, py::value::employee, 1)).is(0).from(last_day).last(); at;
       at = checks.previous()) {
    const record_ptr check(rcred(db, at));
    if (year_of(static_cast<std::uint16_t>(fixed_int(check.get(), py::fixed::check_date))) != year) break;
    const bool is_itself = at == head_of(stored)->address;
    if (counts && !is_itself && settles(check.get(), open)) return at;
    // Set after the test above, so the stored check is never its own answer.
    counts |= is_itself;
  }
  return 0;
}
