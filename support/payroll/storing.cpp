// A paycheck in the books: its record, its journal record, and back again.
//
// The rule: every line that the employee sees moves his net pay, and the last one credits the cash account
// with just that. What the employer adds is posted as pairs of the same debit and credit.
#include <sstream>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "global_record.h"
#include "inside.h"
#include "postings/postings.h"
#include "tables/timeticket.h"
#include "tables/tj.h"

namespace {

// The journal lines of one paycheck as they are gathered. A debit is positive and a credit
// negative. `net` holds the running net pay, and `record` is the paycheck's record, where the
// numbers of the lines are noted so that read_paycheck can find them again.
struct posted {
  record_buffer* record;
  std::vector<posting_line> lines = {};
  amount net = 0;

  // Returns the number of the new line, counted from 1, so that 0 can stand for "no line" wherever
  // a number is read back. This overload posts an amount of 0 too, while the one below drops it
  // and leaves its field unset.
  int add(const composite_account& a, amount debit) {
    lines.push_back(posting_to(a, debit));
    return static_cast<int>(lines.size());
  }
  // The paycheck knows its lines by their numbers.
  void add(const composite_account& a, amount debit, int field, int item) {
    if (debit) put_number_in(record, field, item, add(a, debit));
  }
  // For lines the employee sees: the debit goes into the journal and into `net` alike. With wages
  // of 100000 and a tax posted as -15000, `net` is 85000. Amounts borne by the employer go through
  // add, or they would change the pay.
  void add_paid(const composite_account& a, amount debit, int field, int item = 1) {
    add(a, debit, field, item);
    net += debit;
  }
};

// Posts one tax: first the part that moves the net pay, then the employer's part as a credit to
// `owed` and a debit to `cost` of the same amount. For an employer's part of 500 these are -500
// and 500, so the journal record stays in balance.
void post_tax(posted& to, const paycheck& check, int n) {
  const payroll_tax_data& kind = payroll_tax_table[n];
  const paycheck_tax& tax = check.taxes[n];
  // EI raises the pay, so it is a debit, while the other taxes are credits. read_paycheck turns
  // the sign back by the same test, so the two must change together.
  if (kind.withheld_posting)
    to.add_paid(tax.account, n == EI ? tax.withheld : -tax.withheld, kind.withheld_posting);
  // Without an account for what is owed, neither half of the pair is posted. A credit without its
  // cost, or the reverse, would put the journal record out of balance.
  if (!kind.owed_posting || !tax.owed.account) return;
  to.add(tax.owed, -tax.employer, kind.owed_posting, 1);
  to.add(tax.cost, tax.employer, py::text::employer_posting, kind.cost_posting);
}

// Line n takes two items of contribution_posting: its cost at 2n - 1 and what is owed at 2n, so
// the third line has 5 and 6. `n` also counts lines of 0, which post nothing, to keep the items in
// step with those that put_deductions writes.
void post_employer_lines(posted& to, const paycheck& check) {
  int n = 0;
  for (const deduction_line& line : check.employer) {
    ++n;
    to.add(line.cost, line.value, py::text::contribution_posting, 2 * n - 1);
    to.add(line.owed, -line.value, py::text::contribution_posting, 2 * n);
  }
}

// Only EI and the net pay stand elsewhere in a batch's journal records.
posted posting_of(const paycheck& check, const pay_rules& rules, record_buffer* record) {
  // Both orders must list the same number of taxes: the conditional in the loop below picks one of
  // two arrays, and it can be looped over only while they have the same type, size included.
  constexpr payroll_tax of_screen[] = {FI, EI, FC, ME, FC3, NV, SD, SU, OT1, OT2, LI};
  constexpr payroll_tax of_batch[] = {FI, FC, ME, EI, FC3, NV, SD, SU, OT1, OT2, LI};
  posted to{record};
  // Lines of a ticket leave no line number in the record, since read_paycheck takes them from the
  // ticket itself. One that is prepaid or pays 0 is neither posted nor added to the net pay.
  for (const wage_line& line : check.ticket_lines)
    if (const amount pay = line.pay(); pay && !(line.kind & pay_kind::prepaid)) {
      to.add(line.account, pay);
      to.net += pay;
    }
  // Counts lines of 0 as well. Such a line leaves its item of gross_posting unset but keeps its
  // place, so the mark for a share set by hand stays with the right line.
  int n = 0;
  for (const distribution_line& line : check.distribution) {
    to.add_paid(line.account, line.value, py::text::gross_posting, ++n);
    if (line.by_hand) occ_put_text2(record, py::text::share_by_hand, n, "1");
  }
  for (const payroll_tax tax : rules.batch ? of_batch : of_screen) post_tax(to, check, tax);
  // Starts anew for each list, because each has its own field. What is withheld is a credit,
  // therefore the minus sign, and stored_deductions takes it off again.
  n = 0;
  for (const deduction_line& line : check.before_tax)
    to.add_paid(line.owed, -line.value, py::text::before_tax_posting, ++n);
  n = 0;
  for (const deduction_line& line : check.after_tax)
    to.add_paid(line.owed, -line.value, py::text::deduction_posting, ++n);
  if (rules.batch) post_employer_lines(to, check);
  // Has to follow every add_paid, because only then is `net` complete. It calls the add that
  // accepts 0, so a check with a net pay of 0 still gets its cash line, and the cash account can
  // be read back from it.
  put_number_in(record, py::text::net_posting, 1, to.add(check.cash, -to.net));
  if (!rules.batch) post_employer_lines(to, check);
  return to;
}

// No flags give an empty text. Otherwise the letters are written into the local buffer and copied
// into the string that is returned.
std::string letters(std::uint32_t flags) {
  char text[64];
  return flags ? flags_to_text(flags, text) : "";
}
// Stores 0 as an empty text, so a reader can't tell a 0 from a value that was not given. Where
// that matters, as with the hours of a wage line, the caller decides by another member.
std::string number_or_none(amount n) { return n ? std::to_string(n) : ""; }

// Item n of each of these fields belongs to wage line n, and stored_wages reads them back by the
// same numbers. A field added here has to be added there too.
void put_wages(record_buffer* r, const std::vector<wage_line>& lines, const pay_rules& rules) {
  using text = py::text;
  int n = 0;
  for (const wage_line& line : lines) {
    ++n;
    const auto put = [&](int field, const std::string& s) { occ_put_text2(r, field, n, s.c_str()); };
    // Hours of 0 are stored as "0" and missing hours as an empty text. stored_wages sets has_hours
    // by whether the text is empty, so number_or_none would lose the difference here.
    put(text::units, line.has_hours ? std::to_string(line.hours) : "");
    // The rate is stored with the decimals that the rules prescribe. It can be read again only
    // with the flags that put_head sets for 3 or 4 decimals.
    put(text::rate, number_or_none(shown_rate(rules, line.rate)));
    put(text::description, line.description);
    put(text::line_code, letters(line.kind));
    put(text::cm, line.line_code);
    put(text::wage_code, line.wage_code);
    put(text::wage_line, number_or_none(line.deduction));
    put(text::wage_taken_over, line.taken_over ? "X" : "");
    for (int part = 0; line.account.account && part < line.account.parts; ++part)
      if (line.account[part])
        occ_put_value(r, py::value::wage_account, (n - 1) * line.account.parts + part + 1,
                      line.account[part]);
  }
}

// The fields in which one of the three lists of deductions is kept. put_deductions and
// stored_deductions work for all three, and recognize the list by its `line` field, so these must
// differ from each other.
struct deduction_fields {
  int posting, line, year_end;  // py::text
};
constexpr deduction_fields before_tax_fields{py::text::before_tax_posting, py::text::before_tax_line,
                                             py::text::before_tax_year_end},
    after_tax_fields{py::text::deduction_posting, py::text::deduction_line, py::text::deduction_year_end},
    employer_fields{py::text::contribution_posting, py::text::contribution_line,
                    py::text::contribution_year_end};

// Writes what the journal can't tell of a deduction. Its amount and accounts aren't put here: they
// are in the journal lines whose numbers posting_of has noted or will note under the same items.
void put_deductions(record_buffer* r, const std::vector<deduction_line>& lines, const deduction_fields& to) {
  for (std::size_t n = 0; n < lines.size(); ++n) {
    const int item = static_cast<int>(n) + 1;
    occ_put_text2(r, to.line, item, number_or_none(lines[n].deduction).c_str());
    occ_put_text2(r, to.year_end, item, lines[n].year_end_code.c_str());
    // The flags exist for deductions before tax only, and the description is kept only for what
    // the employer adds. stored_deductions makes the same distinction when it reads them.
    if (to.line == before_tax_fields.line)
      occ_put_text2(r, py::text::before_tax_flags, item, letters(lines[n].flags).c_str());
    if (to.line == employer_fields.line) occ_put_text2(r, py::text::es, item, lines[n].description.c_str());
  }
}

void put_head(record_buffer* r, const paycheck& check, const pay_rules& rules) {
  using text = py::text;
  using flags = py::flags;
  const std::pair<int, const std::string&> texts[] = {{text::number, check.number},
                                                      {text::department, check.department},
                                                      {text::job, check.job},
                                                      {text::state, check.state},
                                                      {text::memo, check.memo}};
  for (const auto& [field, value] : texts) occ_put_text2(r, field, 1, value.c_str());
  occ_put_text2(r, text::pay_period, 1, std::string(1, check.period).c_str());
  put_fixed_int(r, py::fixed::date, check.period_end);
  put_fixed_int(r, py::fixed::check_date, check.check_day);
  occ_put_value(r, py::value::employee, 1, check.employee);
  if (check.ticket) occ_put_value(r, py::value::time_ticket, 1, check.ticket);
  for (const wage_line& line : check.ticket_lines)
    if (line.kind & pay_kind::salary && line.rate) put_number_in(r, text::ticket_salary, 1, line.pay());
  for (int n = 1; n < check.usual_parts.parts; ++n)
    if (check.usual_parts[n]) occ_put_value(r, py::value::usual_part, n, check.usual_parts[n]);
  // Two decimals have no flag of their own: with neither flag set, read_paycheck takes 2.
  const std::uint32_t decimals = rules.rate_decimals == 3   ? flags::rates_have_3_decimals
                                 : rules.rate_decimals == 4 ? flags::rates_have_4_decimals
                                                            : 0;
  // These bits are cleared from what the check brings along and set anew from the rules and
  // is_final. Without that, a check first filed with 3 decimals and filed again with 4 would carry
  // both flags, and read_paycheck would take 3. `voided` is cleared and not set again.
  constexpr std::uint32_t own =
      flags::voided | flags::rates_have_3_decimals | flags::rates_have_4_decimals | flags::final;
  const std::uint32_t others = check.flags & ~own;  // bits that only the letters on its screen set
  put_fixed_int(r, py::fixed::flags, others | decimals | (check.is_final ? flags::final : 0));
}

// What the lines of a ticket pay, and which accounts bear it, in short.
std::string wages_of_ticket(int db, mlDMA ticket) {
  // The text that is hashed has one row for each line: its pay, then the parts of its account. The
  // hash is stored with the check and compared later by pays_what_it_did, so another layout of
  // this text would make unchanged tickets look changed.
  std::string all;
  for (const wage_line& line : lines_of_ticket(db, ticket)) {
    all += std::to_string(line.pay());
    for (int part = 0; part < line.account.parts; ++part) all += ' ' + std::to_string(line.account[part]);
    all += '\n';
  }
  return all.empty() ? "" : std::to_string(text_hash(all.c_str()));
}

// Two stations may have the same ticket on their screens, or somebody has corrected it since, or given it to
// another employee.
bool pay_ticket(int db, const paycheck& check, mlDMA itself) {
  if (!check.ticket) return true;
  record_ptr ticket(rcredl(db, check.ticket));
  // A ticket marked as paid is refused only if it names another paycheck. One that names this
  // paycheck is accepted, which lets the same check be filed again.
  const auto flags = fixed_int(ticket.get(), timeticket::fixed::flags);
  const bool paid_by_other =
      flags & timeticket::flags::paid && occ_value(ticket.get(), timeticket::value::paycheck, 1) != itself;
  if (!ticket || paid_by_other) {
    show_alert(alert::plain, "The time ticket has been paid by another paycheck.");
    return false;
  }
  // Compares the total of the ticket as it is stored now with the total of the lines that the
  // check was made from.
  amount pay = 0, known = 0;
  for (const wage_line& line : lines_of_ticket(db, check.ticket)) pay += line.pay();
  for (const wage_line& line : check.ticket_lines) known += line.pay();
  // Whose ticket it is gets tested only while it is open. A ticket that this check has already
  // paid passes without that test.
  const bool is_open = !(flags & timeticket::flags::paid);
  if (pay != known || (is_open && !is_ticket_of(db, check.name, check.ticket))) {
    show_alert(alert::plain, "The time ticket has been changed.");
    return false;
  }
  // The paid flag and the address of the paycheck are set together. reopen_ticket relies on the
  // address to see whether the ticket is still this check's to release.
  put_fixed_int(ticket.get(), timeticket::fixed::flags, flags | timeticket::flags::paid);
  occ_put_value(ticket.get(), timeticket::value::paycheck, 1, itself);
  return rcwrtd(db, ticket);
}

}

// Returns the first reason against filing, or an empty text if there is none. An account is
// required only where an amount would be posted to it. `told` may be null; otherwise it gathers
// the taxes whose employer's part has no account for what is owed, which doesn't prevent filing.
std::string why_not_filed(const paycheck& check, std::string* told) {
  const auto without = [](const composite_account& a, amount value) { return value && !a.account; };
  const auto needs = [](const std::string& what) { return "No account is set for " + what + "."; };
  std::string missing;
  // Taxes without an account are gathered into one message, separated by commas, whereas the tests
  // further down return at the first line that fails.
  const auto add_missing = [&](const std::string& what) { missing += (missing.empty() ? "" : ", ") + what; };
  for (int n = 0; n < payroll_taxes; ++n) {
    const paycheck_tax& tax = check.taxes[n];
    const std::string name = payroll_tax_table[n].name;
    if (without(tax.account, tax.withheld)) add_missing(name);
    // The cost account is asked for only if there is an account for what is owed, because post_tax
    // leaves out the whole pair without the latter.
    if (tax.employer && tax.owed.account && !tax.cost.account) add_missing("the employer's " + name);
    if (told && without(tax.owed, tax.employer) && told->find(name) == told->npos)
      *told += (told->empty() ? "" : ", ") + name;
  }
  constexpr const char* where = " Enter it in the System Defaults.";
  if (!missing.empty()) return needs(missing) + where;
  for (const wage_line& line : check.ticket_lines)
    if (without(line.account, line.pay())) return needs("a line of the time ticket");
  for (const distribution_line& line : check.distribution)
    if (without(line.account, line.value)) return needs("the wages") + where;
  for (const auto* lines : {&check.before_tax, &check.after_tax, &check.employer})
    for (const deduction_line& line : *lines)
      if (without(line.owed, line.value))
        return needs(line.description.empty() ? "a deduction" : "the deduction " + line.description);
  for (const deduction_line& line : check.employer)
    if (without(line.cost, line.value)) return needs("the cost of " + line.description);
  // Asked for whatever the net pay is, since posting_of posts the cash line even for 0.
  if (!check.cash.account) return needs("the net pay") + where;
  return "";
}

// In the order of py::text::usual_pay.
constexpr fixed_place usual_pay[] = {emp::fixed::salary, emp::fixed::hourly_rate, emp::fixed::standard_hours};

// Puts the pay that was usual when the check was filed into a copy of the employee's record. If
// the check has kept none, the count is 0 and the copy stays as it is.
void put_usual_pay(record_buffer* employee_copy, const record_buffer* stored) {
  for (int n = occ_count(stored, py::text::usual_pay); n; --n)
    put_fixed_int(employee_copy, usual_pay[n - 1], number_in(stored, py::text::usual_pay, n));
}

// What an employee states for his taxes, in the order of py::text::withholding. Before that stands which ones
// he doesn't owe.
constexpr struct {
  int text, item;
} statements[] = {
    {emp::text::allowances, 1},         {emp::text::allowances, 2},       {emp::text::allowances, 3},
    {emp::text::tax_credits, 1},        {emp::text::tax_credits, 2},      {emp::text::other_income, 1},
    {emp::text::other_income, 2},       {emp::text::tax_deductions, 1},   {emp::text::tax_deductions, 2},
    {emp::text::federal_adjustment, 1}, {emp::text::state_adjustment, 1}, {emp::text::local_adjustment, 1}};

// Item 1 is the tax status, and the items 2 to 13 are the twelve statements. Filed checks keep
// these texts by position alone, so another order would compare and restore them under the wrong
// fields.
static std::vector<std::string> withholding_of(const record_buffer* employee) {
  std::vector<std::string> all{std::to_string(tax_status(employee))};
  for (const auto& [text, item] : statements) all.push_back(text_in(employee, text, item));
  return all;
}

bool is_withheld_otherwise(const record_buffer* employee, const record_buffer* stored) {
  if (!occ_count(stored, py::text::withholding)) return false;  // an older check doesn't tell
  int n = 0;
  // `n` is captured by reference, so it goes on counting from text to text. The comparison depends
  // on any_of going through the texts from first to last, and it stops at the first one that
  // differs.
  return std::ranges::any_of(withholding_of(employee), [&](const std::string& now) {
    return text_in(stored, py::text::withholding, ++n) != now;
  });
}

// Turns a copy of the employee's record back to what he stated when the check was filed. If
// nothing differs, or the check has kept no statements, the copy isn't touched.
void put_withholding(record_buffer* employee_copy, const record_buffer* stored) {
  if (!is_withheld_otherwise(employee_copy, stored)) return;
  int n = 1;
  // The status is kept as one number, with tax_status in the low 16 bits and more_tax_status above
  // them. 131073, which is 2 * 65536 + 1, gives 1 and 2.
  const amount status = number_in(stored, py::text::withholding, n);
  put_fixed_int(employee_copy, emp::fixed::tax_status, status & 0xFFFF);
  put_fixed_int(employee_copy, emp::fixed::more_tax_status, status >> 16);
  for (const auto& [text, item] : statements)
    occ_put_text2(employee_copy, text, item, text_in(stored, py::text::withholding, ++n).c_str());
}

// Replaces the employee's usual exemptions of back `then` by those he has now, in the wage lines
// and in the deductions before tax. Other bits stay as they are. In the kind of a wage line the
// exemptions are shifted up by pay_kind::exemptions.
void put_exemptions_right(paycheck& check, const record_buffer* employee, std::uint32_t then) {
  const std::uint32_t now = usual_exemptions(employee);
  for (auto* lines : {&check.wages, &check.ticket_lines})
    for (wage_line& line : *lines)
      line.kind = (line.kind & ~(then << pay_kind::exemptions)) | now << pay_kind::exemptions;
  for (deduction_line& line : check.before_tax) {
    const std::string free_of = text_in(employee, emp::text::deduction_flags, line.deduction);
    // A bit that the deduction has by its own flags must survive, even if it was also one of his
    // exemptions. With flags 3, `then` 2 and `now` 4, the result is 5 if the deduction's own flags
    // are 0, but 7 if they are 2.
    const std::uint32_t own = line.deduction ? flags_from_text(free_of.c_str()) : 0;
    line.flags = (line.flags & ~(then & ~own)) | now;
  }
}

// One of his deduction lines. As text, which a check keeps, it is "B5%!401(k)".
struct filed_deduction {
  std::string type, formula, name;
  // True for a formula with nothing but zeros, points and spaces, such as "0.00", and for an empty
  // one. "5%" isn't stopped.
  bool is_stopped() const { return formula.find_first_not_of("0. ") == formula.npos; }
};

constexpr char names_it = '!';  // what follows it, also in the formulas of an employee

// Splits "B5%!401(k)" into "B", "5%" and "401(k)". Without the "!" both positions are the length
// of the text, so the rest after the type is the formula and the name is empty. An empty text
// gives three empty parts.
static filed_deduction deduction_in(const std::string& text) {
  if (text.empty()) return {};
  const std::size_t end = std::min(text.find(names_it), text.size()), name = std::min(end + 1, text.size());
  return {text.substr(0, 1), text.substr(1, end - 1), text.substr(name)};
}

// Builds the text from the fields of the employee's record. A missing type counts as "A". If the
// formula itself names the deduction after a "!", that name goes before the one in the name field.
static std::string deduction_on(const record_buffer* employee, int line) {
  const std::string type = text_in(employee, emp::text::deduction_type, line);
  const std::string kind = type.empty() ? "A" : type.substr(0, 1);
  const filed_deduction own = deduction_in(kind + text_in(employee, emp::text::deduction_formula, line));
  const std::string name = own.name.empty() ? text_in(employee, emp::text::deduction_name, line) : own.name;
  return kind + own.formula + names_it + name;
}

namespace {
// What else his record says of it. As text, which a check keeps, it is "1024 77 0 60000 1,3 D", with a "-"
// for what is empty.
struct recorded_terms {
  std::uint32_t free_of = 0;        // before_tax_flag
  mlDMA owed = 0, cost = 0;         // accounts
  std::string limit, checks, code;  // as emp::text has them
};
}

// Reads back what text_of wrote. An empty text leaves the numbers 0 and the texts empty, so
// callers that must know whether terms were kept look at the text first.
static recorded_terms terms_in(const std::string& text) {
  recorded_terms terms;
  std::istringstream(text) >> terms.free_of >> terms.owed >> terms.cost >> terms.limit >> terms.checks >>
      terms.code;
  for (std::string* each : {&terms.limit, &terms.checks, &terms.code})
    if (*each == "-") each->clear();
  return terms;
}

static std::string text_of(const recorded_terms& terms) {
  std::string all =
      std::to_string(terms.free_of) + " " + std::to_string(terms.owed) + " " + std::to_string(terms.cost);
  // The parts are separated by spaces, so spaces within one are taken out, and an empty one
  // becomes "-". Otherwise terms_in would take the next part in its place: with an empty limit,
  // the checks would be read as the limit.
  for (std::string each : {terms.limit, terms.checks, terms.code}) {
    std::erase(each, ' ');
    all += " " + (each.empty() ? "-" : each);
  }
  return all;
}

static recorded_terms terms_on(const record_buffer* employee, int line) {
  return {flags_from_text(text_in(employee, emp::text::deduction_flags, line).c_str()),
          account_of_line(employee, deduction_accounts, line).account,
          account_of_line(employee, expense_accounts, line).account,
          text_in(employee, emp::text::deduction_limit, line),
          text_in(employee, emp::text::deduction_payrolls, line),
          text_in(employee, emp::text::deduction_code, line).substr(0, 3)};
}

// Lists the deductions whose lines on the filed check carry other flags, accounts or year-end
// codes than the terms kept with that check. A line for which no terms were kept is listed too,
// since there is nothing to compare it with.
std::vector<int> deductions_with_own_terms(const paycheck& filed, const record_buffer* stored,
                                           const record_buffer* employee_then) {
  std::vector<int> own;
  for (int n = 1; n <= occ_count(employee_then, emp::text::deduction_formula); ++n) {
    const std::string told = text_in(stored, py::text::deduction_terms, n);
    const recorded_terms then = terms_in(told);
    // The flags that a line before tax should have: those kept in the terms, or `untaxed` if these
    // are 0, together with the employee's usual exemptions. Deductions after tax and those of the
    // employer are expected to have none.
    const std::uint32_t free_of =
        (then.free_of ? then.free_of : before_tax_flag::untaxed) | usual_exemptions(employee_then);
    const auto differs = [&](const std::vector<deduction_line>& lines, std::uint32_t flags, mlDMA cost) {
      return std::ranges::any_of(lines, [&](const deduction_line& line) {
        return line.deduction == n && line.value &&  // one of 0 has no accounts of its own
               (line.flags != flags || line.owed.account != then.owed || line.cost.account != cost ||
                line.year_end_code != then.code);
      });
    };
    if (told.empty() || differs(filed.before_tax, free_of, 0) || differs(filed.after_tax, 0, 0) ||
        differs(filed.employer, 0, then.cost))
      own.push_back(n);
  }
  return own;
}

// Tells whether a deduction that is in force now has another type, formula or terms than when the
// check was filed. A stopped one gives false whatever it was before, and a change of name alone
// doesn't count.
bool has_other_deduction(const record_buffer* employee, const record_buffer* stored, int line) {
  const filed_deduction now = deduction_in(deduction_on(employee, line)),
                        then = deduction_in(text_in(stored, py::text::formulas, line));
  const std::string terms = text_in(stored, py::text::deduction_terms, line);
  // Both sides are compared as text_of writes them, so spaces within a limit or a code don't count
  // as a difference.
  const bool has_other_terms = !terms.empty() && terms != text_of(terms_on(employee, line));
  return !now.is_stopped() && (now.type != then.type || now.formula != then.formula || has_other_terms);
}

bool has_other_deductions(const record_buffer* employee, const record_buffer* stored) {
  if (!occ_count(stored, py::text::withholding)) return false;  // an older check doesn't tell
  // Goes from the last line to the first and stops at one that differs, so a number other than 0
  // is left exactly if there is such a line.
  int line = occ_count(employee, emp::text::deduction_formula);
  while (line && !has_other_deduction(employee, stored, line)) --line;
  return line;
}

// Puts the type, formula, name, limit and payrolls of the filed check back into a copy of the
// employee's record. Flags, accounts and code are not put back. With `stopped`, only the
// deductions that are stopped now are treated.
void put_deductions_back(record_buffer* employee_copy, const record_buffer* stored, former_deductions which) {
  if (!occ_count(stored, py::text::withholding)) return;
  for (int n = occ_count(employee_copy, emp::text::deduction_formula); n; --n) {
    if (which == former_deductions::stopped && !deduction_in(deduction_on(employee_copy, n)).is_stopped())
      continue;
    const filed_deduction then = deduction_in(text_in(stored, py::text::formulas, n));
    // Written before the test for a missing type on purpose of order: a line that the check didn't
    // know gets an empty formula, which counts as stopped, and so it takes nothing when the check
    // is worked out from this copy.
    occ_put_text2(employee_copy, emp::text::deduction_formula, n, then.formula.c_str());
    if (then.type.empty()) continue;  // there was none yet
    occ_put_text2(employee_copy, emp::text::deduction_type, n, then.type.c_str());
    occ_put_text2(employee_copy, emp::text::deduction_name, n, then.name.c_str());
    const std::string told = text_in(stored, py::text::deduction_terms, n);
    if (told.empty()) continue;  // an older check
    const recorded_terms terms = terms_in(told);
    occ_put_text2(employee_copy, emp::text::deduction_limit, n, terms.limit.c_str());
    occ_put_text2(employee_copy, emp::text::deduction_payrolls, n, terms.checks.c_str());
  }
}

// One at least: whoever has none has an empty one.
static std::vector<std::string> deductions_of(const record_buffer* employee) {
  std::vector<std::string> all{deduction_on(employee, 1)};
  for (int n = 2; n <= occ_count(employee, emp::text::deduction_formula); ++n)
    all.push_back(deduction_on(employee, n));
  return all;
}

static std::vector<std::string> terms_of_deductions(const record_buffer* employee) {
  std::vector<std::string> all;
  for (int n = 1; n <= occ_count(employee, emp::text::deduction_formula); ++n)
    all.push_back(text_of(terms_on(employee, n)));
  return all;
}

static void put_texts(record_buffer* record, int field, const std::vector<std::string>& texts) {
  int n = 0;
  for (const std::string& text : texts) occ_put_text2(record, field, ++n, text.c_str());
}

bool store_paycheck(int db, const paycheck& check, const pay_rules& rules, record_buffer* record,
                    record_buffer* previous) {
  // Takes over `previous` at once, so that it is freed on each early return. It is released only
  // when the posting block is made, which then carries it to tj_create.
  record_ptr old_journal(previous);
  // The record must have its address by now: the journal record, the ticket and the employee's
  // record are all given it as the paycheck they belong to.
  const mlDMA itself = head_of(record)->address;
  if (const std::string why = why_not_filed(check); !why.empty()) {
    show_alert(alert::plain, why.c_str());
    return false;
  }
  put_head(record, check, rules);
  occ_put_text2(record, py::text::ticket_wages, 1, wages_of_ticket(db, check.ticket).c_str());
  const record_ptr employee(rcred(db, check.employee));
  // Has to be read before the loop. The first number put there would make the count differ from 0,
  // and a test within the loop would then stop after one item.
  const bool is_known = occ_count(record, py::text::usual_pay);  // of a check that is filed again
  put_number_in(record, py::text::paid_by, 1, check.paid_by ? check.paid_by : way_of_payment(employee.get()));
  for (int n = 0; !is_known && n < std::ssize(usual_pay); ++n)
    put_number_in(record, py::text::usual_pay, n + 1, fixed_int(employee.get(), usual_pay[n]));
  // This and the next three are put only if the record has none yet. A check that is filed again
  // thus keeps what held for the employee at its first filing, and later comparisons refer to
  // that.
  if (!occ_count(record, py::text::formulas))
    put_texts(record, py::text::formulas, deductions_of(employee.get()));
  if (!occ_count(record, py::text::deduction_terms))
    put_texts(record, py::text::deduction_terms, terms_of_deductions(employee.get()));
  if (!occ_count(record, py::text::withholding))
    put_texts(record, py::text::withholding, withholding_of(employee.get()));
  if (!occ_value(record, py::value::usual_wages, 1))
    put_account_in(record, py::value::usual_wages, wage_account(rules, employee.get()));
  put_wages(record, check.wages, rules);
  put_deductions(record, check.before_tax, before_tax_fields);
  put_deductions(record, check.after_tax, after_tax_fields);
  put_deductions(record, check.employer, employer_fields);
  for (std::size_t n = 0; n < check.kept.size(); ++n)
    put_number_in(record, py::text::typed_deduction, static_cast<int>(n) + 1, check.kept[n]);
  const auto typed_taxes = static_cast<amount>(check.typed_taxes.to_ulong());
  occ_put_text2(record, py::text::typed_taxes, 1, number_or_none(typed_taxes).c_str());
  posted to = posting_of(check, rules, record);
  // The net pay that the lines add up to has to be the one that the check shows. This is tested
  // before tj_create, so a difference leaves the journal untouched.
  if (to.net != check.net) {
    show_alert(alert::plain, "The net pay isn't what its lines come to.");
    return false;
  }
  // The block gets a bare pointer without a length, so this line marks the end. It must come after
  // the last add, and nothing may be pushed once data() has been taken, since the vector might
  // move its lines.
  to.lines.push_back({0, end_of_postings});
  const posting_block block{.account = check.name,
                            .document = itself,
                            .kind = tj::flags::normal,
                            .day = check.check_day,
                            .source = tj::kind::paycheck,
                            .lines = to.lines.data(),
                            .previous = old_journal.release()};
  const mlDMA journal = tj_create(db, get_global_record()->tables[T_TJ][db].number, &block);
  if (!journal) return false;
  occ_put_value(record, py::value::journal, 1, journal);
  // A copy, because count_typed_taxes changes what it is given, while the check as it was entered
  // is still needed below.
  paycheck counted = check;
  count_typed_taxes(counted, rules, employee.get());
  added_amounts added = added_by(counted);
  // The deductions are counted by what the employee stated when the check was filed. At a first
  // filing the statements were stored just above from the same record, so put_withholding finds no
  // difference. When a check is filed again, they may be older than his record.
  const record_ptr as_withheld(rctmp());
  rccpy(employee.get(), as_withheld.get());
  put_withholding(as_withheld.get(), record);
  add_counted_deductions(added, check, as_withheld.get());
  if (check.ends_employment) add_leaving(added, employee.get(), check.check_day);
  put_added(record, added);
  // The ticket comes first: if it is refused, nothing is added to the employee's record. Both
  // steps come after tj_create, so the caller can't take false to mean that no journal record was
  // made.
  return pay_ticket(db, check, itself) && add_to_employee(db, check.employee, added, check.check_day, itself);
}

// Releases the ticket of a check. It succeeds without a change if there is no ticket, or if the
// ticket names another paycheck by now. With `stays_paid` the ticket loses its link to the check
// but keeps its paid flag.
bool reopen_ticket(int db, const record_buffer* stored, bool stays_paid) {
  const mlDMA address = occ_value(stored, py::value::time_ticket, 1);
  record_ptr ticket(address ? rcredl(db, address) : nullptr);
  if (!ticket || occ_value(ticket.get(), timeticket::value::paycheck, 1) != head_of(stored)->address)
    return true;
  const auto flags = fixed_int(ticket.get(), timeticket::fixed::flags);
  // The flag is widened to 64 bits before it is inverted. The inverse of an unsigned 32-bit value
  // would have zeros in its upper half and would clear the upper flags as well.
  if (!stays_paid)
    put_fixed_int(ticket.get(), timeticket::fixed::flags, flags & ~std::int64_t{timeticket::flags::paid});
  occ_put_value(ticket.get(), timeticket::value::paycheck, 1, 0);
  return rcwrtd(db, ticket);
}

// Back again ------------------------------------------------------------------------------------------------

namespace {

// Reads the lines of a journal record by the numbers that the paycheck has kept. Number 0 means
// that nothing was posted, and gives an amount of 0 and an empty account.
struct journal_lines {
  const record_buffer* journal;

  amount value(int line) const { return line ? number_in(journal, tj::text::amount, line) : 0; }
  composite_account account(int line) const {
    using from = tj::value;
    const auto part = [&](int field) { return line ? occ_value(journal, field, line) : 0; };
    return {part(from::account),
            {part(from::centre_1), part(from::centre_2), part(from::centre_3), part(from::centre_4)},
            part(from::job)};
  }
};

int line_named(const record_buffer* stored, int field, int item = 1) {
  return static_cast<int>(number_in(stored, field, item));
}

std::vector<wage_line> stored_wages(const record_buffer* r, int decimals) {
  using text = py::text;
  std::vector<wage_line> lines;
  // The longest of these fields gives the number of lines, so that a line which has only a
  // description, or only a rate, is still read.
  for (int n = 1; n <= std::max({occ_count(r, text::units), occ_count(r, text::rate),
                                 occ_count(r, text::line_code), occ_count(r, text::description)});
       ++n) {
    const auto of = [&](int field) { return text_in(r, field, n); };
    wage_line line{number_in(r, text::units, n),
                   !of(text::units).empty(),
                   rate_with(decimals, number_in(r, text::rate, n)),
                   flags_from_text(of(text::line_code).c_str()),
                   of(text::description),
                   of(text::cm),
                   of(text::wage_code)};
    // The same reckoning of items as in put_wages; the two must agree, or the accounts would move
    // to other lines.
    for (int part = 0; part < line.account.parts; ++part)
      line.account[part] = occ_value(r, py::value::wage_account, (n - 1) * line.account.parts + part + 1);
    line.deduction = static_cast<int>(number_in(r, text::wage_line, n));
    line.taken_over = !of(text::wage_taken_over).empty();
    lines.push_back(std::move(line));
  }
  return lines;
}

// A line of 0 has posted nothing: its accounts are those that the employee's record names today.
void complete_from_employee(deduction_line& line, const record_buffer* employee) {
  // A line without a number in the employee's record has nothing to look up there. For the others,
  // only an account that is still missing is filled in.
  if (!line.deduction) return;
  if (!line.owed.account) line.owed = account_of_line(employee, deduction_accounts, line.deduction);
  if (!line.cost.account) line.cost = account_of_line(employee, expense_accounts, line.deduction);
}

std::vector<deduction_line> stored_deductions(const record_buffer* r, const journal_lines& journal,
                                              const record_buffer* employee, const deduction_fields& from) {
  std::vector<deduction_line> lines;
  const bool employer = from.line == employer_fields.line;
  // The employer's lines have two postings each, so 6 items make 3 lines; an odd count is rounded
  // up. The loop also heeds the count of line numbers, since a last line of 0 has no posting and
  // would otherwise be lost.
  const int count = employer ? (occ_count(r, from.posting) + 1) / 2 : occ_count(r, from.posting);
  for (int n = 1; n <= std::max(count, occ_count(r, from.line)); ++n) {
    const int posting = line_named(r, from.posting, employer ? 2 * n : n);
    // The journal has the deduction as a credit, so -5000 there becomes a value of 5000. For the
    // employer's second line, what is owed is found under item 4 and the cost under item 3.
    deduction_line line{.value = -journal.value(posting), .deduction = line_named(r, from.line, n)};
    line.year_end_code = text_in(r, from.year_end, n);
    line.owed = journal.account(posting);
    if (from.line == before_tax_fields.line)
      line.flags = flags_from_text(text_in(r, py::text::before_tax_flags, n).c_str());
    if (employer) {
      line.cost = journal.account(line_named(r, from.posting, 2 * n - 1));
      line.description = text_in(r, py::text::es, n);
      line.is_health = is_health_line(line);
    }
    if (!line.value) complete_from_employee(line, employee);
    lines.push_back(std::move(line));
  }
  return lines;
}
}

// Rebuilds the check from its record, its journal record, the ticket and the employee's record.
// The record says which line is which, and the journal gives the amounts and accounts.
paycheck read_paycheck(int db, const record_buffer* r, const record_buffer* journal) {
  using text = py::text;
  const journal_lines lines{journal};
  const auto flags = static_cast<std::uint32_t>(fixed_int(r, py::fixed::flags));
  paycheck check;
  check.employee = occ_value(r, py::value::employee, 1);
  check.name = occ_value(journal, tj::value::name, 1);
  check.ticket = occ_value(r, py::value::time_ticket, 1);
  check.check_day = static_cast<std::uint16_t>(fixed_int(r, py::fixed::check_date));
  check.period_end = static_cast<std::uint16_t>(fixed_int(r, py::fixed::date));
  check.number = text_in(r, text::number);
  check.state = text_in(r, text::state);
  check.department = text_in(r, text::department);
  check.job = text_in(r, text::job);
  check.memo = text_in(r, text::memo);
  const std::string period = text_in(r, text::pay_period);
  if (!period.empty()) check.period = period[0];
  check.flags = flags;
  check.is_final = flags & py::flags::final;
  check.paid_by = static_cast<int>(number_in(r, text::paid_by));
  const added_amounts added = read_added(r);
  // Neither this nor the next is stored by itself. Both follow from whether the amounts added to
  // the employee's record include a line to 'M' or to 'E'.
  check.counts_in_month = std::ranges::find(added.lines, 'M', &added_line::to) != added.lines.end();
  check.ends_employment = std::ranges::find(added.lines, 'E', &added_line::to) != added.lines.end();

  const int decimals = flags & py::flags::rates_have_3_decimals   ? 3
                       : flags & py::flags::rates_have_4_decimals ? 4
                                                                  : 2;
  check.wages = stored_wages(r, decimals);
  // Read from the ticket as it is now, so these lines may differ from what was filed.
  // pays_what_it_did compares the hash of the ticket for that reason.
  check.ticket_lines = lines_of_ticket(db, check.ticket);
  for (int n = 1; n <= occ_count(r, text::gross_posting); ++n) {
    const int line = line_named(r, text::gross_posting, n);
    const bool by_hand = !text_in(r, text::share_by_hand, n).empty();
    check.distribution.push_back({lines.value(line), lines.account(line), by_hand});
  }
  for (int n = 0; n < payroll_taxes; ++n) {
    const payroll_tax_data& kind = payroll_tax_table[n];
    const int withheld = line_named(r, kind.withheld_posting), owed = line_named(r, kind.owed_posting);
    // cost_posting is the item within employer_posting that belongs to this tax, and 0 means that
    // it has none.
    const int cost = kind.cost_posting ? line_named(r, text::employer_posting, kind.cost_posting) : 0;
    check.taxes[n] = {n == EI ? lines.value(withheld) : -lines.value(withheld), -lines.value(owed),
                      lines.account(withheld), lines.account(owed), lines.account(cost)};
    // Must follow the assignment above, which replaces the whole entry and would wipe out a value
    // set before it.
    check.taxes[n].beyond = added.of('L', limit_of(check, n));
  }
  // Needed for deductions of 0, whose accounts no journal line can tell.
  const record_ptr employee(rcred(db, check.employee));
  check.before_tax = stored_deductions(r, lines, employee.get(), before_tax_fields);
  check.after_tax = stored_deductions(r, lines, employee.get(), after_tax_fields);
  check.employer = stored_deductions(r, lines, employee.get(), employer_fields);
  for (int n = 1; n <= occ_count(r, text::typed_deduction); ++n)
    check.kept.push_back(line_named(r, text::typed_deduction, n));
  check.typed_taxes = static_cast<std::uint64_t>(number_in(r, text::typed_taxes));
  check.cash = lines.account(line_named(r, text::net_posting));
  check.usual_parts = centres_in(r, py::value::usual_part);
  // Comes last, when the lines are in place: the net pay isn't read from the cash line but left to
  // this call.
  total_paycheck(check);
  return check;
}

// All but the ticket's lines is read from the journal record, so nothing else can differ. Older checks don't
// tell which accounts these have named.
bool pays_what_it_did(int db, const record_buffer* stored, const record_buffer* journal) {
  const std::string paid = text_in(stored, py::text::ticket_wages);
  // A ticket whose pay or accounts have changed since settles the matter before the check is read
  // at all.
  if (!paid.empty() && paid != wages_of_ticket(db, occ_value(stored, py::value::time_ticket, 1)))
    return false;
  return is_as_filed(stored, read_paycheck(db, stored, journal));
}
