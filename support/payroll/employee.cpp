// What an employee brings into his paycheck: accounts, usual lines, wage codes and time tickets.
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "inside.h"
#include "rightskit/rightskit.h"
#include "tables/timeticket.h"
#include "tables/wage.h"

// Settings that are missing leave the defaults: detail S in a batch and N elsewhere. A rate may
// have 3 or 4 decimals, and other answers are passed over. The rules hold a pointer to the
// company's record, which therefore has to outlive them.
pay_rules read_pay_rules(const record_buffer* company, bool batch) {
  pay_rules rules{.batch = batch, .detail = batch ? 'S' : 'N', .company = company};
  char answer[100];
  if (get_setting(company, -1, "PAY_RATE_DECIMAL", answer) && (*answer == '3' || *answer == '4'))
    rules.rate_decimals = *answer - '0';
  if (get_setting(company, -1, "PYBATCH ONLY TIMETICKETS", answer))
    rules.only_tickets = *text_upper(answer) == 'Y';
  if (get_setting(nullptr, 0, "PY DISB DETAIL", answer) && *answer) rules.detail = *text_upper(answer);
  return rules;
}

// Rates have four decimals inside, whatever is shown. Digits beyond the shown ones are cut, not
// rounded: 123456 becomes 123400 with two decimals, 123450 with three, and stays with four.
amount cut_rate(const pay_rules& rules, amount rate) {
  const amount step = rules.rate_decimals == 4 ? 1 : rules.rate_decimals == 3 ? 10 : 100;
  return rate / step * step;
}
// From the inner four decimals to the shown number: 123400 is 1234 with two decimals. Digits that
// aren't shown are lost, so rate_with gives back the same rate only if it was cut before.
amount shown_rate(const pay_rules& rules, amount rate) {
  return rate / (rules.rate_decimals == 4 ? 1 : rules.rate_decimals == 3 ? 10 : 100);
}
// The other way round: 1234 with two decimals is 123400 inside.
amount rate_with(int decimals, amount shown) {
  return shown * (decimals == 4 ? 1 : decimals == 3 ? 10 : 100);
}

amount rate_as_shown(const pay_rules& rules, amount shown) { return rate_with(rules.rate_decimals, shown); }
// The result is in shown decimals, since the last argument is scaled by one shown step, 100 with
// two decimals. usual_lines therefore sends it through rate_as_shown before it goes into a line.
amount rate_for(const pay_rules& rules, std::uint32_t kind, amount regular) {
  return rounded_product(regular, overtime_factor(kind), usual_rate * rate_as_shown(rules, 1));
}

// Tells a rate for an hour from a sum by size. With 2000 an hour, 7999 still counts as a rate and
// 8000 doesn't; 0 isn't one.
bool is_rate_of_hour(amount typed, amount hourly) {
  constexpr int few_hours = 4;
  return typed && typed < few_hours * hourly;
}

// Direct deposit needs the Y as well as a bank and an account there. If one of them is missing, he
// is paid in cash or by check like the others.
int way_of_payment(const record_buffer* employee) {
  const auto has = [&](int field) { return !text_in(employee, field).empty(); };
  const bool deposited = text_in(employee, emp::text::direct_deposit) == "Y";
  if (deposited && has(emp::text::bank) && has(emp::text::bank_account)) return paid_by::direct_deposit;
  return text_in(employee, emp::text::paid_in_cash) == "Y" ? paid_by::cash : paid_by::check;
}

// Accounts --------------------------------------------------------------------------------------------------

// No part stands behind an empty one.
static composite_account chained(composite_account a) {
  // Runs from front to back, so one gap clears all behind it: centres 5, 0, 7, 2 become 5, 0, 0,
  // 0.
  for (int n = 1; n < 4; ++n)
    if (!a.centres[n - 1]) a.centres[n] = 0;
  return a;
}

// Centres without an account are worth nothing, so the whole comes back empty.
composite_account account_of_line(const record_buffer* employee, const account_fields& of, int line) {
  const composite_account a = account_in_pairs(employee, of, line);
  return a.account ? chained(a) : composite_account{};
}

// The company's accounts lie in pairs, the account at the given place and its centre right behind.
// Place 0 means that there is none.
static composite_account company_account(const pay_rules& rules, int place) {
  const auto value = [&](int n) { return occ_value(rules.company, defaults::value::accounts, n); };
  if (!place || !value(place)) return {};
  return {value(place), {value(place + 1)}};
}

// The employee's own account goes before the company's, and as a whole: its centres aren't filled
// up from the company's.
composite_account payroll_account(const pay_rules& rules, const record_buffer* employee,
                                  account_places places) {
  const composite_account own =
      places.employee ? account_of_line(employee, tax_accounts, places.employee) : composite_account{};
  return own.account ? own : company_account(rules, places.company);
}

composite_account wage_account(const pay_rules& rules, const record_buffer* employee) {
  const composite_account own = account_in(employee, emp::value::wage_account);
  return own.account ? chained(own) : company_account(rules, defaults::accounts::wages);
}

// Time tickets ----------------------------------------------------------------------------------------------

mlDMA open_ticket(int db, mlDMA name, mlDMA behind) {
  // Gives the first open ticket of the name, or the one that follows behind. Each call opens the
  // index anew and walks up to behind; if that isn't found there, the answer is 0, as at the end.
  if (!name) return 0;
  index_cursor tickets(db, timeticket::table, timeticket::index::employee);
  mlDMA at = tickets.is(name).is(0).first();
  if (!behind) return at;
  while (at && at != behind) at = tickets.next();
  return at ? tickets.next() : 0;
}

// The taxes that its lines are free of since the employee's record said so.
static bool put_exemptions_right(int db, mlDMA address, std::uint32_t then, std::uint32_t now) {
  // Swaps the former exemptions for the present ones on each line and leaves the other bits. With
  // then 1 and now 2, a line that has 1 and 4 gets 2 and 4: the 4 was set on the line itself and
  // stays.
  record_ptr ticket(rcredl(db, address));
  if (!ticket) return false;
  for (int n = occ_count(ticket.get(), timeticket::text::rate); n; --n) {
    const std::string letters = text_in(ticket.get(), timeticket::text::pay_code, n);
    const std::uint32_t kind =
        (flags_from_text(letters.c_str()) & ~(then << pay_kind::exemptions)) | now << pay_kind::exemptions;
    char text[64] = "";
    // Without any flag the text stays empty, which clears the field. The letters are stored
    // without the commas that flags_to_text puts between them.
    if (kind) text_remove_char(flags_to_text(kind, text), ',');
    occ_put_text2(ticket.get(), timeticket::text::pay_code, n, text);
  }
  return rcwrtd(db, ticket);
}

bool put_open_tickets_right(const record_buffer* before, const record_buffer* now) {
  const int db = before->database;
  const mlDMA name = occ_value(before, emp::value::name, 1);
  const std::uint32_t then = usual_exemptions(before), today = usual_exemptions(now);
  // With the same exemptions as before, no ticket needs to be written.
  if (then == today) return true;
  // Stops at the first ticket that can't be written; those before it have been changed already.
  for (mlDMA at = open_ticket(db, name); at; at = open_ticket(db, name, at))
    if (!put_exemptions_right(db, at, then, today)) return false;
  return true;
}

// Here the former exemptions come from the stored check, not from an employee's record, as the
// ticket was paid under them. A check without a ticket counts as done.
bool put_paid_ticket_right(int db, const record_buffer* employee, const record_buffer* stored) {
  const mlDMA ticket = occ_value(stored, py::value::time_ticket, 1);
  return !ticket || put_exemptions_right(db, ticket, exemptions_then(stored), usual_exemptions(employee));
}

// The decimals hold for the whole ticket. The flag for three is asked first, and without either
// flag there are two.
static int ticket_decimals(std::int64_t flags) {
  if (flags & timeticket::flags::rates_have_3_decimals) return 3;
  return flags & timeticket::flags::rates_have_4_decimals ? 4 : 2;
}

std::vector<wage_line> lines_of_ticket(int db, mlDMA address, const composite_account& usual) {
  const record_ptr ticket(rcred(db, address));
  return lines_of_ticket(ticket.get(), usual);
}

// Reads the ticket into wage lines with rates of four decimals. A line that names no account of
// its own gets usual. No record gives no lines.
std::vector<wage_line> lines_of_ticket(const record_buffer* r, const composite_account& usual) {
  using text = timeticket::text;
  if (!r) return {};
  const int decimals = ticket_decimals(fixed_int(r, timeticket::fixed::flags));
  std::vector<wage_line> lines;
  // Some lines have hours without a rate or a rate without hours, so the longer of the two fields
  // tells how many there are.
  for (int n = 1; n <= std::max(occ_count(r, text::hours), occ_count(r, text::rate)); ++n) {
    wage_line line{.hours = number_in(r, text::hours, n),
                   .rate = rate_with(decimals, number_in(r, text::rate, n))};
    // Tells hours typed as 0 from none typed, which the number alone can't.
    line.has_hours = !text_in(r, text::hours, n).empty();
    line.kind = flags_from_text(text_in(r, text::pay_code, n).c_str());
    line.description = text_in(r, text::description, n);
    line.wage_code = text_in(r, text::wage_code, n);
    line.account = account_of_line(r, ticket_accounts, n);
    if (!line.account.account) line.account = usual;
    lines.push_back(std::move(line));
  }
  return lines;
}

bool is_ticket_of(int db, mlDMA name, mlDMA address) {
  const record_ptr ticket(rcred(db, address));
  return ticket && occ_value(ticket.get(), timeticket::value::employee, 1) == name;
}

// A mark by which a changed ticket is noticed: hours, rate and kind of each line count, names and
// accounts don't. The space keeps 1 and 23 apart from 12 and 3. std::hash need give the same value
// within one run of the program alone, so the mark isn't fit for storing.
std::size_t look_of_ticket(const paycheck& check) {
  std::string all;
  for (const wage_line& line : check.ticket_lines)
    for (const amount part : {line.hours, line.rate, amount{line.kind}}) all += std::to_string(part) + ' ';
  return std::hash<std::string>()(all);
}

static bool ticket_is_final(int db, mlDMA address) {
  const record_ptr ticket(rcred(db, address));
  return ticket && fixed_int(ticket.get(), timeticket::fixed::flags) & timeticket::flags::final_paycheck;
}

// Wage codes ------------------------------------------------------------------------------------------------

namespace {

// Reads the nth code of the employee. has_rate is kept beside the rate because an empty field and
// a rate of 0 mean different things to find_wage_code.
wage_code own_code(const record_buffer* employee, int n) {
  using text = emp::text;
  const std::string rate = text_in(employee, text::wage_rate, n);
  wage_code code{text_in(employee, text::wage_code, n), text_in(employee, text::wage_name, n),
                 text_in(employee, text::wage_line_code, n)};
  code.has_rate = !rate.empty();
  code.rate = text_to_int64(rate.c_str());
  code.letters = text_in(employee, text::wage_letters, n);
  code.account = {occ_value(employee, emp::value::route_account, n),
                  {occ_value(employee, emp::value::route_centre, n)}};
  code.hours = text_in(employee, text::wage_hours, n);
  return code;
}

record_ptr company_codes(int db) {
  return record_ptr(rcred(db, index_cursor(db, wage::table, wage::index::name).is("WAGETABLE").first()));
}

// The company's table has neither letters nor an account for a code, so both stay empty here.
wage_code company_code(const record_buffer* table, int n) {
  using text = wage::text;
  const std::string rate = text_in(table, text::rate, n);
  return {text_in(table, text::code, n),
          text_in(table, text::description, n),
          text_in(table, text::line_code, n),
          !rate.empty(),
          text_to_int64(rate.c_str()),
          "",
          {}};
}

}

// The company's codes are listed when the employee has none at all; the two lists aren't mixed.
// find_wage_code does look in both.
std::vector<wage_code> wage_codes(int db, const record_buffer* employee) {
  std::vector<wage_code> codes;
  // A code may have a name and no code, or the reverse, so the longer field counts.
  const int own =
      std::max(occ_count(employee, emp::text::wage_code), occ_count(employee, emp::text::wage_name));
  for (int n = 1; n <= own; ++n) codes.push_back(own_code(employee, n));
  if (own) return codes;
  const record_ptr table = company_codes(db);
  for (int n = 1; n <= occ_count(table.get(), wage::text::code); ++n)
    codes.push_back(company_code(table.get(), n));
  return codes;
}

std::string note_of_former_rate(const std::string& tickets, const std::string& code) {
  return tickets + " by the former rate of " + code + ".\rIf that was wrong, type " + code +
         " there anew, on each day that has it.";
}

// With code R and the name Regular, the row reads "R; - Regular".
std::string row_of(const wage_code& code) {
  return code.code.empty() ? code.description : code.code + "; - " + code.description;
}

// The employee's own code counts before the company's, and has the company's rate where it tells none.
bool find_wage_code(int db, const record_buffer* employee, const std::string& wanted, wage_code& found) {
  // An empty text would match the first entry whose code is left blank. When nothing is found,
  // found stays as the caller had it.
  if (wanted.empty()) return false;
  const record_ptr table = company_codes(db);
  bool by_company = false;
  for (int n = 1; !by_company && n <= occ_count(table.get(), wage::text::code); ++n)
    if (text_in(table.get(), wage::text::code, n) == wanted) {
      found = company_code(table.get(), n);
      by_company = true;
    }
  const int own =
      std::max(occ_count(employee, emp::text::wage_code), occ_count(employee, emp::text::wage_name));
  int match = 0;
  // Codes are tried over the whole list before names, so an exact code wins over a name that
  // stands earlier. Names match in either case, codes as written.
  for (int n = 1; !match && n <= own; ++n)
    if (text_in(employee, emp::text::wage_code, n) == wanted) match = n;
  for (int n = 1; !match && n <= own; ++n)
    if (!text_compare_nocase(text_in(employee, emp::text::wage_name, n).c_str(), wanted.c_str())) match = n;
  if (!match) return by_company;
  // Saved first, because the employee's own code overwrites found in the next step.
  const amount usual_rate = by_company ? found.rate : 0;
  const bool has_usual_rate = by_company && found.has_rate;
  found = own_code(employee, match);
  if (!found.has_rate) {
    found.has_rate = has_usual_rate;
    found.rate = usual_rate;
  }
  return true;
}

// The beginning of a check ----------------------------------------------------------------------------------

std::uint32_t tax_status(const record_buffer* employee) {
  return static_cast<std::uint32_t>(fixed_int(employee, emp::fixed::tax_status) |
                                    fixed_int(employee, emp::fixed::more_tax_status) << 16);
}

// Joins the exemption bits of each tax that the status spares.
static std::uint32_t exemptions_by(std::uint32_t status) {
  std::uint32_t exempt = 0;
  for (const payroll_tax_data& tax : payroll_tax_table)
    if (status & tax.spares) exempt |= tax.exempt;
  return exempt;
}

std::uint32_t usual_exemptions(const record_buffer* employee) { return exemptions_by(tax_status(employee)); }
// The status as filed is the first entry of the check's withholding, so later changes to the
// employee's record don't count.
std::uint32_t exemptions_then(const record_buffer* stored) {
  return exemptions_by(static_cast<std::uint32_t>(number_in(stored, py::text::withholding, 1)));
}

// A stored check that tells no withholding is taken by the employee's present status.
std::uint32_t exemptions_for(const record_buffer* stored, const record_buffer* employee) {
  return occ_count(stored, py::text::withholding) ? exemptions_then(stored) : usual_exemptions(employee);
}

// The employee's period goes first, then the company's, and W if neither tells one. Only the first
// letter counts.
char pay_period_of(const pay_rules& rules, const record_buffer* employee) {
  std::string period = text_in(employee, emp::text::pay_period);
  if (period.empty())
    period = text_in(rules.company, defaults::text::settings, defaults::settings::pay_frequency);
  return period.empty() ? 'W' : period[0];
}

// In hundredths of an hour: 208000 is 2080 hours. An unknown letter gets 40 hours, like W.
static amount hours_of_period(char period) {
  switch (period) {
    case 'A': return 208000;
    case 'B': return 8000;
    case 'D': return 800;
    case 'M': return 17300;
    case 'Q': return 52000;
    case 'S': return 8700;
    default: return 4000;
  }
}

amount hours_of_salary(const paycheck& check, const pay_rules& rules, const record_buffer* employee) {
  const amount hours = fixed_int(employee, emp::fixed::standard_hours);
  // The employee's own hours win. The hours of the period fill in for them in a batch alone;
  // elsewhere the 0 stays.
  return hours || !rules.batch ? hours : hours_of_period(check.period);
}

// Makes the lines that a check starts with: salary, regular and overtime, as far as the record has
// a rate for them. The salary leads the list outside a batch and ends it in one. take_salary_back
// uses these lines too, as the pattern for a lost salary line.
std::vector<wage_line> usual_lines(const paycheck& check, const pay_rules& rules,
                                   const record_buffer* employee) {
  const amount salary = fixed_int(employee, emp::fixed::salary);
  const amount hourly = rate_with(rules.rate_decimals, fixed_int(employee, emp::fixed::hourly_rate));
  const amount hours = fixed_int(employee, emp::fixed::standard_hours);
  const std::uint32_t exempt = usual_exemptions(employee) << pay_kind::exemptions;
  const std::string code = text_in(employee, emp::text::default_line_code);
  const auto line = [&](const char* name, amount of_hours, amount rate, std::uint32_t kind) {
    return wage_line{of_hours, true, rate, exempt | kind, name, code};
  };
  const amount worked = rules.only_tickets ? 0 : hours;  // beside a ticket they would be paid twice
  // A salary line without a rate pays nothing, so it doesn't keep the usual salary out.
  const bool ticket_pays_salary = std::ranges::any_of(
      check.ticket_lines, [](const wage_line& l) { return l.kind & pay_kind::salary && l.rate; });
  std::vector<wage_line> lines;
  const auto add_salary = [&] {
    const amount usual = hours_of_salary(check, rules, employee);
    // In a batch the hours are told by tickets or by the regular line, and the salary line then
    // has 0, so they don't count twice.
    const bool told_already = rules.batch && (rules.only_tickets || (hourly && hours));
    if (salary && !ticket_pays_salary)
      lines.push_back(line("Salary", told_already ? 0 : usual, rate_with(2, salary), pay_kind::salary));
  };
  if (!rules.batch) add_salary();
  if (hourly) {
    // Beside a salary outside a batch the regular line is there with its rate but no hours, or the
    // time would be paid twice.
    lines.push_back(line("Regular", salary && !rules.batch ? 0 : worked, hourly, 0));
    lines.push_back(line("Overtime", 0, rate_as_shown(rules, rate_for(rules, 0x2, hourly)), 0x2));
  }
  if (rules.batch) add_salary();
  return lines;
}

// Fills a new check from the employee's record. The order matters: usual_lines reads the period
// and the ticket's lines, so both have to be there before it is called.
void begin_paycheck(paycheck& check, const pay_rules& rules, const record_buffer* employee) {
  const int db = employee->database;
  check.name = occ_value(employee, emp::value::name, 1);
  check.state = taxing_state(rules, text_in(employee, emp::text::state));
  check.department = text_in(employee, emp::text::department);
  check.job = text_in(employee, emp::text::default_job);
  check.period = pay_period_of(rules, employee);
  // A ticket chosen by the caller stays; otherwise it is the first open one, or 0 if there is
  // none.
  if (!check.ticket) check.ticket = open_ticket(db, check.name);
  check.ticket_lines = lines_of_ticket(db, check.ticket, wage_account(rules, employee));
  if (check.ticket) check.is_final = ticket_is_final(db, check.ticket);
  check.wages = usual_lines(check, rules, employee);
  for (int n = 0; n < payroll_taxes; ++n) {
    const payroll_tax_data& tax = payroll_tax_table[n];
    // Amounts start at 0, and each tax gets three accounts: for what is withheld, what is owed and
    // what it costs.
    check.taxes[n] = {0, 0, payroll_account(rules, employee, tax.withheld),
                      payroll_account(rules, employee, tax.owed), payroll_account(rules, employee, tax.cost)};
  }
  // A cash account given beforehand stays. Place 0 for the employee skips his own accounts and
  // goes to the company's.
  if (!check.cash.account)
    check.cash = payroll_account(rules, employee, {0, defaults::accounts::payroll_cash});
}
