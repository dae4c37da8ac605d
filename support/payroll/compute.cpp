// The calculation: formulas make lines, lines make taxes and the net pay, and formulas may ask for that.
#include <map>
#include <set>

#include "bookkit/bookkit.h"
#include "inside.h"
#include "tables/gl.h"
#include "tables/timeticket.h"
#include "tables/tj.h"

namespace {

// A deduction line of the employee, as far as it holds for this check.
struct pay_formula {
  // Place of the deduction in the employee's fields, counted from 1. The lines it makes carry this
  // number, and a line typed by hand has 0 there.
  int number;
  char type;  // B before tax, A after, W P wages, S V accrued leave, E H by the
              // employer
  std::string formula, description, year_end_code;
  std::uint32_t flags;
  amount most;  // what its limit leaves
};

bool is_one_of(char c, const char* types) { return text_find_char(types, c); }

// Walks the comma list until an item matches or reads as 0, which also ends the search. With "1,3"
// the third check of a month stops at 3 and the answer is true; the second passes 1 and 3, then
// gets 0, so false. An empty list holds for each check.
bool holds_for(const std::string& payrolls, int number_in_month) {
  if (payrolls.empty()) return true;
  char item[20];
  for (int n = 1;; ++n) {
    const std::int64_t number =
        num_text_to_long(text_trim(text_get_token(payrolls.c_str(), ',', n, item, 19)));
    // The number itself is the answer: a match isn't 0 and so gives true, the end of the list
    // gives false.
    if (!number || number == number_in_month) return number;
  }
}

// A kept line stays as it stands. formulas_for leaves its formula out, so no second line is made,
// while drop_old_wage_lines and put_lines carry the old one over.
bool is_kept(const paycheck& check, int deduction) {
  return std::ranges::find(check.kept, deduction) != check.kept.end();
}
// Such a line gets a new amount, but its accounts, and for deductions also the name, flags and
// year-end code, are taken from the line before.
bool has_own_terms(const paycheck& check, int deduction) {
  return std::ranges::find(check.own_terms, deduction) != check.own_terms.end();
}

// Collects the formulas that may work on this check, in the order of the record. A limit of 50000
// with 45000 taken leaves 5000, which reckon then uses as a cap; with 50000 taken nothing is left
// and the formula is passed over.
std::vector<pay_formula> formulas_for(const paycheck& check, const record_buffer* employee) {
  // Stands in where no limit is told. reckon multiplies it by 1000000, which makes about 10^15, so
  // the product needs more than 32 bits.
  constexpr amount no_limit = 999999999;
  using text = emp::text;
  std::vector<pay_formula> all;
  for (int n = 1; n <= occ_count(employee, text::deduction_formula); ++n) {
    const std::string formula = text_in(employee, text::deduction_formula, n);
    const std::string type = text_in(employee, text::deduction_type, n);
    const std::string limit = text_in(employee, text::deduction_limit, n);
    const amount reached = number_in(employee, text::deduction_taken, n);
    const amount left = limit.empty() ? no_limit : text_to_int64(limit.c_str()) - reached;
    if (formula.empty() || left <= 0 || is_kept(check, n) ||
        !holds_for(text_in(employee, text::deduction_payrolls, n), check.number_in_month))
      continue;
    // What follows the '!' names the line, up to 39 characters; without it the deduction's own
    // name serves. The formula itself goes on uncut, with the '!' and the name still in it.
    const std::size_t mark = formula.find('!');
    std::string description = mark == std::string::npos ? "" : formula.substr(mark + 1, 39);
    if (description.empty()) description = text_in(employee, text::deduction_name, n);
    // A deduction without a type counts as one after tax.
    all.push_back({n, type.empty() ? 'A' : type[0], formula, description,
                   text_in(employee, text::deduction_code, n),
                   flags_from_text(text_in(employee, text::deduction_flags, n).c_str()), left});
  }
  return all;
}

// These four types make wage lines; the rest end up among the deductions or the employer's lines.
bool pays_wages(const pay_formula& of) { return is_one_of(of.type, "WPSV"); }

// What the steps of one computation share. The members are initialised in this order, and tables
// and formulas read the three above them, so the order must stay. Formulas are chosen once, when
// the object is made: a later change to check.kept or check.number_in_month doesn't alter them.
struct computation {
  paycheck& check;
  const pay_rules& rules;
  const record_buffer* employee;
  const tax_tables tables = tables_for(check, rules, employee->database);
  std::vector<pay_formula> formulas = formulas_for(check, employee);
  std::string fault = {};  // the first one

  // A formula never sees the line that it makes: callers put that in when they have its amount.
  deduction_result reckon(const pay_formula& of, amount net) {
    const pay_sums& s = check.sums;
    deduction_terms terms{.regular = s.regular, .overtime = s.overtime, .salary = s.salary};
    // The ticket's pay isn't in the sums of the check's own lines, so it is added wherever the
    // whole gross is meant.
    terms.gross = s.gross + check.ticket_pay;
    terms.before_tax = s.before_tax;
    terms.hours = s.hours;
    terms.other_hours = s.other_hours;
    // Must come before regular_hours is worked out below, so that hours put in for a salary count
    // as regular ones.
    if (rules.batch) count_lines_without_hours(terms);
    terms.ytd = gross_of_year(employee) + terms.gross;
    terms.net = net;
    terms.regular_hours = terms.hours - s.overtime_hours;
    terms.overtime_hours = s.overtime_hours;
    deduction_result result = eval_deduction(tables, employee, terms, of.formula.c_str());
    // Later faults are dropped, and the computation goes on with whatever result came.
    if (fault.empty()) fault = result.why;
    // The limit is in whole units and the result in millionths of them: with 5000 left, 7500000000
    // is cut to 5000000000. This caps from above alone; a negative result passes.
    result.millionths = std::min(result.millionths, of.most * 1000000);
    return result;
  }

  // In a batch a salary stands for the usual hours where none but overtime are told, and other pay for one.
  void count_lines_without_hours(deduction_terms& terms) const {
    for (const wage_line& line : check.wages) {
      // Lines with hours are in the sums already, and one without a rate pays nothing.
      if (line.hours || !line.rate) continue;
      // Equal hours mean that nothing but overtime was told. Once a salary has added its hours the
      // two differ, so a second salary line doesn't add them again.
      if (line.kind & pay_kind::salary && terms.hours == check.sums.overtime_hours)
        terms.hours += hours_of_salary(check, rules, employee);
      // Hours are in hundredths, so 100 is one hour.
      if (line.kind & pay_kind::other) terms.other_hours += 100;
    }
  }

  void drop_old_wage_lines();
  bool wage_lines(amount net);
  bool before_tax_lines();
  // Takes net by reference: the caller goes on with what these lines have left of it. The
  // employer's lines take a copy, as they cost the employee nothing.
  void after_tax_lines(amount& net);
  void employer_lines(amount net);
  deduction_line deduction(const pay_formula&, amount value) const;
  void keep_terms(const std::vector<deduction_line>& before, deduction_line& made) const;
};

// "Wages, Store": what a line without a name is for.
std::string names_of(int db, const composite_account& a) {
  // The account comes first, then its centres. Parts that are 0 or can't be read are skipped, and
  // the whole is cut to 39 characters.
  constexpr std::size_t longest = 39;
  std::string all;
  for (const mlDMA part : {a.account, a.centres[0], a.centres[1], a.centres[2], a.centres[3]})
    if (const record_ptr r{part ? rcred(db, part) : nullptr})
      all += (all.empty() ? "" : ", ") + text_in(r.get(), gl::text::name);
  return all.substr(0, longest);
}

std::string usual_name(char type, bool batch) {
  switch (type) {
    case 'P': return "Pre-paid Wages";
    case 'S': return batch ? "Sick Accrued Hours" : "Sick Accrual Hours";
    case 'V': return batch ? "Vacn Accrued Hours" : "Vacn Accrual Hours";
    default: return "Other";
  }
}

// The exemptions of the formula and those of the employee are joined and shifted above the bits
// that tell the kind of pay, so both fit in one number. For type W the formula's result decides
// between vacation and other pay.
std::uint32_t kind_of(const pay_formula& of, bool vacation, const record_buffer* employee) {
  const std::uint32_t exempt = (of.flags | usual_exemptions(employee)) << pay_kind::exemptions;
  switch (of.type) {
    case 'P': return exempt | pay_kind::prepaid;
    case 'S': return exempt | pay_kind::sick;
    case 'V': return exempt | pay_kind::vacation;
    default: return exempt | (vacation ? pay_kind::vacation : pay_kind::other);
  }
}

// Of a formula whose limit is reached, that isn't for this check of the month, or that pays no wages after
// all.
void computation::drop_old_wage_lines() {
  std::erase_if(check.wages, [&](const wage_line& line) {
    const bool is_made = std::ranges::any_of(
        formulas, [&](const pay_formula& of) { return of.number == line.deduction && pays_wages(of); });
    // Typed lines have the number 0 and stay, as do those the user has taken over and those kept.
    return line.deduction && !line.taken_over && !is_kept(check, line.deduction) && !is_made;
  });
}

// Gives whether any of them has changed. A line without an amount stays where the user expects it.
bool computation::wage_lines(amount net) {
  // Each formula's old line is first taken out of the sums and of net, then the formula is
  // reckoned and its line put in again. So a formula sees the lines of those before it, but not
  // its own.
  bool changed = false;
  for (const pay_formula& of : formulas) {
    if (!pays_wages(of)) continue;
    auto line = std::ranges::find(check.wages, of.number, &wage_line::deduction);
    // A line that the user has taken over is left as it is, and no other is made beside it.
    if (line != check.wages.end() && line->taken_over) continue;
    const bool is_new = line == check.wages.end();
    // A copy, since the line itself is emptied, overwritten or erased below, while its old pay,
    // account and amounts are still asked for.
    const wage_line before = is_new ? wage_line{} : *line;
    if (line != check.wages.end()) {
      // Has to happen before add_up, or the formula would be reckoned on a gross that holds its
      // own earlier result.
      line->hours = line->rate = 0;
      net -= before.pay();
    }
    add_up(check);
    const deduction_result result = reckon(of, net);
    const bool leave = is_one_of(of.type, "SV");
    // Accrued leave is told in hours with the sign turned and no rate: a result of 400 units gives
    // -400, or 4 hours. Vacation pay gets one hour, and other pay has none.
    const amount hours = leave ? -(result.millionths / 1000000) : result.vacation ? 100 : 0;
    // A rate has two decimals more than an amount, hence 10000 and not 1000000. A result of 123.45
    // is 12345000000 millionths and gives the rate 1234500.
    const amount rate = leave ? 0 : cut_rate(rules, result.millionths / 10000);
    // Leave without hours makes no line at all. Pay without an amount keeps its line outside a
    // batch, and in a batch it goes.
    const bool shown = hours || rate || (!leave && !rules.batch);
    if (!shown) {
      if (line != check.wages.end()) check.wages.erase(line);
    } else {
      // insert may move the vector's storage, so the iterator is taken anew from what it returns.
      if (line == check.wages.end()) line = check.wages.insert(line, wage_line{});
      *line = {hours,
               hours != 0,
               rate,
               kind_of(of, result.vacation, employee),
               of.description.empty() ? usual_name(of.type, rules.batch) : of.description,
               text_in(employee, emp::text::default_line_code)};
      // A line that was there and has its own terms keeps its account; the others get the one that
      // the record tells today.
      line->account = !is_new && has_own_terms(check, of.number)
                          ? before.account
                          : account_of_line(employee, expense_accounts, of.number);
      if (of.type == 'W' && of.description.empty() && line->account.account && !rules.batch)
        line->description = names_of(employee->database, line->account);
      line->deduction = of.number;
      // From here on the next formula's net has this pay in it.
      net += line->pay();
    }
    // Compared with the copy: a line that was dropped counts as changed if it had hours or a rate.
    // compute_paycheck goes on with its rounds as long as this is true.
    changed |= hours != before.hours || rate != before.rate;
  }
  // The loop adds up before each formula, so the last one's line isn't in the sums until now.
  add_up(check);
  return changed;
}

// Makes the plain line as the record has it, with the year-end code cut to three characters.
// Callers add flags or the cost account, and then let keep_terms put the line's own terms over it.
deduction_line computation::deduction(const pay_formula& of, amount value) const {
  return {value,
          of.number,
          0,
          of.description,
          of.year_end_code.substr(0, 3),
          account_of_line(employee, deduction_accounts, of.number)};
}

// What was typed beside the amount, or was filed so: the loan goes to another account on this check.
void computation::keep_terms(const std::vector<deduction_line>& before, deduction_line& made) const {
  const auto own = std::ranges::find(before, made.deduction, &deduction_line::deduction);
  // Without a former line, or without a mark in own_terms, what the record says stands.
  if (own == before.end() || !has_own_terms(check, made.deduction)) return;
  if (own->owed.account) made.owed = own->owed;
  if (own->cost.account) made.cost = own->cost;
  if (!own->description.empty()) made.description = own->description;
  // Unlike the accounts and the name, flags and year-end code are taken over even when they are 0
  // or empty.
  made.flags = own->flags;
  made.year_end_code = own->year_end_code;
}

// Lines that the employee's record makes come first, in its order, those that were typed stay behind them.
void put_lines(const paycheck& check, std::vector<deduction_line>& lines, std::vector<deduction_line> made) {
  // Numbered lines that are neither made now nor kept are lost here, which is how a deduction that
  // no longer applies leaves the check. With 1 kept, 3 made and one typed, the result is 1, 3,
  // typed.
  for (deduction_line& line : lines)
    if (line.deduction && is_kept(check, line.deduction)) made.push_back(std::move(line));
  std::ranges::stable_sort(made, {}, &deduction_line::deduction);
  // Picks the lines whose number is 0. Those moved from above still have their number, so they
  // aren't taken twice.
  std::ranges::copy_if(lines, std::back_inserter(made), std::logical_not<>(), &deduction_line::deduction);
  lines = std::move(made);
}

bool computation::before_tax_lines() {
  const amount before = check.sums.before_tax;
  const std::uint32_t usual = usual_exemptions(employee);
  amount net = check.sums.gross + check.ticket_pay;
  std::vector<deduction_line> made;
  // Emptied because reckon hands this sum to the formulas: each is to see what those before it
  // took, not what the last round left.
  check.sums.before_tax = 0;
  for (const pay_formula& of : formulas) {
    if (of.type != 'B') continue;
    const amount value = reckon(of, net).millionths / 1000000;
    // A batch leaves out lines that come to nothing; elsewhere they stay in sight with 0.
    if (!value && rules.batch) continue;
    deduction_line line = deduction(of, value);
    // A formula without flags of its own makes a line free of the tax that untaxed stands for. The
    // employee's usual exemptions are added in either case.
    line.flags = (of.flags ? of.flags : before_tax_flag::untaxed) | usual;
    keep_terms(check.before_tax, line);
    made.push_back(std::move(line));
    net -= value;
    check.sums.before_tax += value;
  }
  put_lines(check, check.before_tax, std::move(made));
  // The running sum above holds the formulas' lines alone. After put_lines the kept and typed ones
  // are there too, so the sums are made anew before the comparison.
  add_up(check);
  return check.sums.before_tax != before;
}

void computation::after_tax_lines(amount& net) {
  std::vector<deduction_line> made;
  for (const pay_formula& of : formulas) {
    // Whatever isn't one of the other types is taken after tax, so an unknown letter lands here as
    // well.
    if (is_one_of(of.type, "BWPSVEH")) continue;
    const amount value = reckon(of, net).millionths / 1000000;
    if (!value && rules.batch) continue;
    made.push_back(deduction(of, value));
    // Reads the lines as they were, which is why put_lines replaces them after the loop and not
    // within it.
    keep_terms(check.after_tax, made.back());
    net -= value;
  }
  put_lines(check, check.after_tax, std::move(made));
}

// Net isn't lowered between the formulas, so each of them is reckoned on the same one.
void computation::employer_lines(amount net) {
  std::vector<deduction_line> made;
  for (const pay_formula& of : formulas) {
    if (!is_one_of(of.type, "EH")) continue;
    const amount value = reckon(of, net).millionths / 1000000;
    if (!value && rules.batch) continue;
    deduction_line line = deduction(of, value);
    line.cost = account_of_line(employee, expense_accounts, of.number);
    // The year-end code is compared whole and in either case; it makes a health line of one whose
    // type is E.
    line.is_health = of.type == 'H' || !text_compare_nocase(of.year_end_code.c_str(), "DD");
    if (line.is_health) line.description = "Health Ins";
    if (line.description.empty()) line.description = names_of(employee->database, line.owed);
    // Comes after the names set above, so that a name typed for this check wins over them.
    keep_terms(check.employer, line);
    made.push_back(std::move(line));
  }
  put_lines(check, check.employer, std::move(made));
}

// Which of the month's checks it is. The employee's totals are those before this check.
int number_in_month(std::uint16_t day, const record_buffer* employee) {
  // Both dates are written as mmddyyyy, and the first two characters and those from the fifth on
  // are compared: 03152024 and 03292024 are the same month. With one check before in it, this is
  // the second. A new month, or the same one of another year, begins at 1.
  char last[12] = "", now[12] = "";
  date_day_to_mmddyyyy(static_cast<std::uint16_t>(fixed_int(employee, emp::fixed::last_check)), last);
  date_day_to_mmddyyyy(day, now);
  const bool same_month = !text_compare_n(last, now, 2) && !text_compare(last + 4, now + 4);
  return same_month ? static_cast<int>(fixed_int(employee, emp::fixed::checks_this_month)) + 1 : 1;
}

}

// Wages may depend on the net pay, which depends on the taxes, which depend on the wages. So all
// of it is reckoned in rounds until neither wages nor before-tax lines change, eight at most.
// Gives the fault, or an empty text; the check is filled in either way.
std::string compute_paycheck(paycheck& check, const pay_rules& rules, const record_buffer* employee,
                             typed stays) {
  constexpr int most_rounds = 8;
  // Must be set before run is made, since its formulas are chosen by this number.
  check.number_in_month = number_in_month(check.check_day, employee);
  computation run{check, rules, employee};
  run.drop_old_wage_lines();
  add_up(check);
  // A first guess, as if nothing were taken off. Later rounds start from the net that the one
  // before found.
  amount net = check.sums.gross + check.ticket_pay;
  for (int round = 1; round <= most_rounds; ++round) {
    bool changed = run.wage_lines(net);
    // The lines that the user is typing in, as told by stays, are not made anew under his hands.
    if (stays != typed::before_tax) changed |= run.before_tax_lines();
    // The first round goes on even without a change, since the taxes haven't been reckoned yet.
    if (round > 1 && !changed) break;
    if (const std::string why = compute_taxes(check, rules, employee, run.tables); !why.empty()) {
      // A fault in the taxes takes the place of one from a formula and ends the rounds.
      run.fault = why;
      break;
    }
    net = pay_after_taxes(check, check.sums.gross);
    run.after_tax_lines(net);
    if (stays != typed::employer) run.employer_lines(net);
    // The formulas are given a net from which the before-tax lines aren't taken off; the check's
    // own net has them off.
    check.net = net - check.sums.before_tax;
  }
  // Runs after a fault too, so the distribution and totals fit the lines as far as they got.
  distribute(check, rules, employee);
  total_paycheck(check);
  return run.fault;
}

// A stored check that is computed anew ----------------------------------------------------------------------

// What each of the employee's lines comes to, by its number.
static std::map<int, amount> made_by_record(const paycheck& check) {
  // Lines with the same number are added together. Leave has no rate and counts by its hours;
  // typed lines all fall under 0, which is taken out at the end.
  std::map<int, amount> made;
  for (const auto* lines : {&check.before_tax, &check.after_tax, &check.employer})
    for (const deduction_line& line : *lines) made[line.deduction] += line.value;
  for (const wage_line& line : check.wages)
    if (!line.taken_over) made[line.deduction] += line.rate ? line.pay() : line.hours;
  made.erase(0);
  return made;
}

// What he earned when the stored check was paid, if its ticket bore that; else 0. Another amount may have
// been typed there. Older checks don't tell it: there it is what he earns, or did when the ticket was filed.
// The ticket's lines are posted before those of the distribution, which the check names.
static amount salary_of_ticket(const paycheck& check, const record_buffer* employee,
                               const record_buffer* stored, const record_buffer* journal) {
  if (const amount paid = number_in(stored, py::text::ticket_salary)) {
    const amount usual = number_in(stored, py::text::usual_pay);
    return usual ? usual : paid;
  }
  // Both what he earns now and each salary on the ticket may be the one that was paid. The ticket
  // has them with two more decimals, hence the 100.
  std::set<amount> salaries{fixed_int(employee, emp::fixed::salary)};
  const record_ptr ticket(rcred(employee->database, check.ticket));
  for (int n = occ_count(ticket.get(), timeticket::text::salary); n; --n)
    salaries.insert(number_in(ticket.get(), timeticket::text::salary, n) / 100);
  const amount first_share = number_in(stored, py::text::gross_posting, 1);
  for (int n = 1; n != first_share; ++n) {
    const amount paid = number_in(journal, tj::text::amount, n);
    if (paid <= 0) return 0;
    if (salaries.contains(paid)) return paid;
  }
  return 0;
}

// Puts a salary line in front of the wages if the stored check paid a salary and shows none. The
// line is today's usual one, with the rate of that time. Nothing happens when no salary can be
// told or the employee has no usual salary line now.
void take_salary_back(paycheck& check, const pay_rules& rules, const record_buffer* employee,
                      const record_buffer* stored, const record_buffer* journal) {
  const auto is_salary = [](const wage_line& line) { return line.kind & pay_kind::salary; };
  const amount salary = salary_of_ticket(check, employee, stored, journal);
  if (!salary || std::ranges::any_of(check.wages, is_salary)) return;
  const std::vector<wage_line> usual = usual_lines(check, rules, employee);
  const auto line = std::ranges::find_if(usual, is_salary);
  if (line == usual.end()) return;
  // insert gives the new line itself, so the rate is set on the copy in the check.
  check.wages.insert(check.wages.begin(), *line)->rate = rate_with(2, salary);
}

static bool same_limited_taxes(const paycheck& one, const paycheck& other) {
  return std::ranges::all_of(limited_taxes, [&](payroll_tax n) {
    return one.taxes[n].withheld == other.taxes[n].withheld &&
           one.taxes[n].employer == other.taxes[n].employer;
  });
}

static tax_set taxes_at_other_limits(const paycheck& filed, const paycheck& now) {
  return taxes_where([&](int n) { return filed.taxes[n].beyond != now.taxes[n].beyond; });
}

// With what he had stated for his taxes then, and the formulas of his deductions.
static record_ptr employee_then(int db, const paycheck& filed, const record_buffer* stored) {
  // Gives null when the employee can't be had. Each call makes a record of its own, so a caller
  // may put other totals into one without touching another.
  record_ptr copy = employee_for_check(db, filed.employee, filed.check_day, stored);
  if (!copy) return copy;
  put_withholding(copy.get(), stored);
  put_deductions_back(copy.get(), stored);
  return copy;
}

// Computes a copy of the stored check and tells for which taxes the part beyond the limit comes
// out differently. A missing employee or a fault in the computation gives the empty set.
tax_set taxes_due_otherwise(int db, const pay_rules& rules, const record_buffer* stored,
                            const record_buffer* journal) {
  const paycheck filed = read_paycheck(db, stored, journal);
  const record_ptr employee = employee_then(db, filed, stored);
  paycheck now = filed;
  const bool is_computed = employee && compute_paycheck(now, rules, employee.get()).empty();
  return is_computed ? taxes_at_other_limits(filed, now) : tax_set{};
}

// Finds out which lines were typed over, by computing the filed check again and comparing. Then it
// returns the employee's record as the correction needs it, and fills own_terms and kept of the
// check. Null means that there is no such employee.
record_ptr employee_for_correction(int db, paycheck& check, const pay_rules& rules,
                                   const record_buffer* stored, const record_buffer* journal,
                                   wrong_entries wrong) {
  const mlDMA itself = head_of(stored)->address;
  paycheck filed = read_paycheck(db, stored, journal);
  record_ptr employee = employee_then(db, filed, stored);
  if (!employee) return nullptr;
  // For the trial each formula counts as having its own terms, so that the filed accounts, flags
  // and codes carry over and the amounts alone can differ.
  for (int n = 1; n <= occ_count(employee.get(), emp::text::deduction_formula); ++n)
    filed.own_terms.push_back(n);
  check.own_terms =
      wrong.deductions ? deductions_with_own_terms(filed, stored, employee.get()) : filed.own_terms;
  // Works on a copy, since filed is compared with each result and is the start for the second
  // trial.
  const auto computed_by = [&](const record_buffer* totals) {
    paycheck anew = filed;
    compute_paycheck(anew, rules, totals);
    return anew;
  };
  paycheck anew = computed_by(employee.get());
  const bool follows_its_lines = filed.sums.gross + filed.ticket_pay == gross_as_filed(stored);
  const bool shows_what_it_paid = follows_its_lines && is_as_filed(stored, filed);
  // Formulas of tax tables know the year's wages alone, and see the later checks in them. Where others have
  // used up a yearly limit since, though, the check is to follow.
  bool by_earlier_ones = false;
  // The limited taxes may differ because other checks count in the totals. So a second trial uses
  // the totals as they were before this check.
  if (shows_what_it_paid && !same_limited_taxes(filed, anew)) {
    const record_ptr earlier = employee_then(db, filed, stored);
    put_totals_before(earlier.get(), filed.employee, filed.check_day, itself);
    const paycheck by_these = computed_by(earlier.get());
    if (same_limited_taxes(filed, by_these)) {
      // Has to be asked while anew is still the first trial. If a limit falls differently there,
      // the returned record keeps the present totals, though the comparison below uses the second
      // trial.
      by_earlier_ones = taxes_at_other_limits(filed, anew).none();
      anew = by_these;
    }
  }
  // A fresh record, for the employee and day that the corrected check has, not those of the filed
  // one.
  employee = employee_for_check(db, check.employee, check.check_day, stored);
  const auto is_put_right = [&](int n) {  // what was typed over it stays all the same
    return wrong.deductions && has_other_deduction(employee.get(), stored, n) && !is_kept(filed, n);
  };
  check.kept.clear();
  // A number missing from either map reads as 0 below, so a line that is on one side alone counts
  // as different.
  std::map<int, amount> before = made_by_record(filed), now = made_by_record(anew);
  // Filed with 5000 while the formula gives 4500, a line was typed over and is kept. If the filed
  // check doesn't show what it paid, the comparison proves nothing and no line is kept.
  for (int n = 1; shows_what_it_paid && n <= occ_count(employee.get(), emp::text::deduction_formula); ++n)
    if (before[n] != now[n] && !is_put_right(n)) check.kept.push_back(n);
  // Comes after the loop, because is_put_right compares the record's present deductions with the
  // stored ones, and this puts the stored ones in.
  put_deductions_back(employee.get(), stored,
                      wrong.deductions ? former_deductions::stopped : former_deductions::all);
  if (!wrong.withholding) put_withholding(employee.get(), stored);
  if (by_earlier_ones) put_totals_before(employee.get(), check.employee, check.check_day, itself);
  return employee;
}
