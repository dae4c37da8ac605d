// The paycheck between its fields and the calculation.
#include "bookkit/bookkit.h"
#include "modules/document/typed.h"
#include "paying.h"
#include "tables/emp.h"

namespace {

// The same fields, of the screen or of the copy that a filing works on.
struct source {
  // Handed to field::in for each value read, so the functions below take the column they want and
  // need not know which of the two they read.
  record_buffer* copy;
  field operator()(field f) const { return f.in(copy); }
};

// The longest of four columns sets the number of rows, so a row with nothing but a description
// still counts. Blank rows in between are kept too: the entry at index n - 1 has to stay that of
// field line n, because put_wages writes the rows back by position.
std::vector<wage_line> wage_lines(const pay_block& b, const source& in) {
  const pay_fields& at = b.at;
  const int last =
      std::max({in(at.hours).lines(), in(at.rate).lines(), in(at.description).lines(), in(at.kind).lines()});
  std::vector<wage_line> lines;
  for (int n = 1; n <= last; ++n) {
    // Hours that are empty and hours of 0 both read as the number 0, so the second value tells
    // them apart; put_wages then writes an empty text or "0" again. The rate goes through
    // rate_as_shown here and through shown_rate on its way back.
    wage_line line{in(at.hours).number(n),
                   !in(at.hours).empty(n),
                   rate_as_shown(b.rules, in(at.rate).number(n)),
                   flags_from_text(in(at.kind).text(n).c_str()),
                   in(at.description).text(n),
                   in(at.line_code).text(n),
                   in(at.wage_code).text(n),
                   in(at.hours).account(n)};
    line.deduction = static_cast<int>(in(at.made_by).number(n));
    line.taken_over = !in(at.taken_over).empty(n);
    // These marks are carried along because put_wages writes the texts anew and sets the marks
    // again from here.
    line.hours_typed = is_typed(in(at.hours), n);
    line.rate_typed = is_typed(in(at.rate), n);
    lines.push_back(std::move(line));
  }
  return lines;
}

// A row counts if either its amount or its deduction number is there. With 2 amounts and 3 numbers
// there are 3 rows, the last with an amount of 0.
std::vector<deduction_line> before_tax_lines(const pay_fields& at, const source& in) {
  std::vector<deduction_line> lines;
  for (int n = 1; n <= std::max(in(at.before_tax).lines(), in(at.before_line).lines()); ++n)
    lines.push_back({in(at.before_tax).number(n), static_cast<int>(in(at.before_line).number(n)),
                     flags_from_text(in(at.before_flags).text(n).c_str()), "", in(at.before_code).text(n),
                     in(at.before_account).account(n)});
  return lines;
}

std::vector<deduction_line> after_tax_lines(const pay_fields& at, const source& in) {
  std::vector<deduction_line> lines;
  for (int n = 1; n <= std::max(in(at.after_tax).lines(), in(at.after_line).lines()); ++n)
    lines.push_back({in(at.after_tax).number(n), static_cast<int>(in(at.after_line).number(n)), 0, "",
                     in(at.after_code).text(n), in(at.after_account).account(n)});
  return lines;
}

std::vector<deduction_line> employer_lines(const pay_fields& at, const source& in) {
  std::vector<deduction_line> lines;
  for (int n = 1; n <= std::max(in(at.employer).lines(), in(at.employer_line).lines()); ++n) {
    deduction_line line{in(at.employer).number(n),
                        static_cast<int>(in(at.employer_line).number(n)),
                        0,
                        in(at.employer_name).text(n),
                        in(at.employer_code).text(n),
                        in(at.employer_owed).account(n),
                        in(at.employer_cost).account(n)};
    // Has no field of its own; it is worked out from the line, so the line must be filled first.
    line.is_health = is_health_line(line);
    lines.push_back(std::move(line));
  }
  return lines;
}

void put_column(field at, const std::vector<std::string>& texts) {
  column all;
  all.texts = texts;
  all.put_into(0, at);
}

// A zero becomes an empty text, which reads back as 0. Columns where an empty field and a 0 mean
// different things, such as the hours, use std::to_string instead.
std::string number_text(amount n) { return n ? std::to_string(n) : ""; }
template <class Line, class Tell>
void put_each(field at, const std::vector<Line>& lines, const Tell& tell) {
  // A line with nothing to tell still adds an empty text; without it the later texts would move up
  // beside the wrong rows of the other columns.
  std::vector<std::string> texts;
  for (const Line& line : lines) texts.push_back(tell(line));
  put_column(at, texts);
}

// Lines that are gone leave no account behind.
template <class Line, class Tell>
void put_accounts(field at, const std::vector<Line>& lines, const Tell& tell, account_texts& texts) {
  // Covers the rows on display as well as the values held. With 5 rows before and 3 lines now,
  // rows 4 and 5 get an empty account.
  const int last = std::max(at.lines(), occ_count_values(0, at));
  for (int n = 0; n < static_cast<int>(lines.size()); ++n) texts.put(at, tell(lines[n]), n + 1);
  for (int n = static_cast<int>(lines.size()) + 1; n <= last; ++n) texts.put(at, {}, n);
}

void put_wages(const pay_block& b, const std::vector<wage_line>& lines) {
  const pay_fields& at = b.at;
  put_each(at.hours, lines, [](const wage_line& l) { return l.has_hours ? std::to_string(l.hours) : ""; });
  put_each(at.rate, lines, [&](const wage_line& l) { return number_text(shown_rate(b.rules, l.rate)); });
  put_each(at.kind, lines, [](const wage_line& l) { return letters(l.kind); });
  put_each(at.description, lines, [](const wage_line& l) { return l.description; });
  put_each(at.line_code, lines, [](const wage_line& l) { return l.line_code; });
  put_each(at.wage_code, lines, [](const wage_line& l) { return l.wage_code; });
  put_each(at.made_by, lines, [](const wage_line& l) { return number_text(l.deduction); });
  put_each(at.taken_over, lines, [](const wage_line& l) { return l.taken_over ? "X" : ""; });
  const int last = std::max(at.hours.lines(), occ_count_values(0, at.hours)), count = std::ssize(lines);
  // Rows past the last wage line get an empty account: with 2 lines and 4 rows, rows 3 and 4.
  for (int n = 0; n < std::max(last, count); ++n)
    at.hours.put_parts(n < count ? lines[n].account : composite_account{}, n + 1);
  for (int n = 0; n < count; ++n) {
    if (lines[n].hours_typed) mark_typed(at.hours, n + 1);
    if (lines[n].rate_typed) mark_typed(at.rate, n + 1);
  }
}

void put_deductions(const pay_fields& at, const paycheck& check, account_texts& texts) {
  // One that the employee's record makes is shown even when it comes to nothing.
  const auto value = [](const deduction_line& l) {
    // A value of 0 with deduction number 7 gives "0", and without a number an empty text. The
    // difference matters in the fields, where an emptied amount of such a deduction asks for the
    // usual one and a 0 takes nothing.
    return l.value || l.deduction ? std::to_string(l.value) : "";
  };
  const auto number = [](const deduction_line& l) { return number_text(l.deduction); };
  const auto code = [](const deduction_line& l) { return l.year_end_code; };
  const auto owed = [](const deduction_line& l) { return l.owed; };
  put_each(at.before_tax, check.before_tax, value);
  put_each(at.before_line, check.before_tax, number);
  put_each(at.before_code, check.before_tax, code);
  put_each(at.before_flags, check.before_tax, [](const deduction_line& l) { return letters(l.flags); });
  put_accounts(at.before_account, check.before_tax, owed, texts);

  put_each(at.after_tax, check.after_tax, value);
  put_each(at.after_line, check.after_tax, number);
  put_each(at.after_code, check.after_tax, code);
  put_accounts(at.after_account, check.after_tax, owed, texts);

  put_each(at.employer, check.employer, value);
  put_each(at.employer_line, check.employer, number);
  put_each(at.employer_code, check.employer, code);
  put_each(at.employer_name, check.employer, [](const deduction_line& l) { return l.description; });
  put_accounts(at.employer_owed, check.employer, owed, texts);
  put_accounts(
      at.employer_cost, check.employer, [](const deduction_line& l) { return l.cost; }, texts);
}

void put_taxes(pay_block& b, const paycheck& check) {
  for (int n = 0; n < payroll_taxes; ++n) {
    const paycheck_tax& tax = check.taxes[n];
    // The accounts of the taxes are kept in the block, not in fields; check_on_screen takes them
    // from here again.
    b.accounts[n] = {tax.account, tax.owed, tax.cost, tax.beyond};
    if (n == FC3) {
      // FC3 has no column of its own. Its employer amount stands in the column of FC, on the
      // unemployment line, and check_on_screen must look for it there.
      b.at.taxes[FC].put_amount(tax.employer, tax_line::unemployment);
    } else {
      b.at.taxes[n].put_amount(tax.withheld, tax_line::employee);
      b.at.taxes[n].put_amount(tax.employer, tax_line::employer);
    }
  }
  // The order of these labels has to agree with the line numbers in tax_line.
  put_column(b.at.tax_lines, {"Employee", "Employer", "Fed. unempl."});
}

}

// Commas are dropped, so "A,B" would become "AB". Without flags the buffer is never filled, and
// the text is empty.
std::string letters(std::uint32_t flags) {
  char text[64];
  return flags ? text_remove_char(flags_to_text(flags, text), ',') : "";
}

// Takes the amounts as they stand and adds them up; it computes no tax anew. Only the fields
// follow the copy: the employee, the tax accounts, the typed taxes and counts_in_month come from
// the block in either case.
paycheck check_on_screen(const pay_block& b, record_buffer* copy) {
  const source in{copy};
  const pay_fields& at = b.at;
  paycheck check;
  check.employee = b.employee;
  check.name = in(at.name).link();
  check.ticket = in(at.ticket).link();
  check.check_day = in(at.check_date).day();
  check.period_end = in(at.period_end).day();
  check.number = in(at.number).text();
  check.state = taxing_state(b.rules, in(at.state).text());
  check.department = in(at.department).text();
  check.job = in(at.job).text();
  check.memo = in(at.memo).text();
  // Only the first character counts. An empty field leaves the period that a new paycheck starts
  // with.
  if (const std::string period = in(at.period).text(); !period.empty()) check.period = period[0];
  check.flags = flags_from_text(in(at.flags).text().c_str());
  check.is_final = in(at.is_final).text() == "Y";
  check.counts_in_month = b.counts_in_month;

  check.wages = wage_lines(b, in);
  const record_ptr employee = read_of(b.database, T_EMPLOYEE, b.employee);
  check.ticket_lines = lines_of_ticket(b.database, check.ticket, wage_account(b.rules, employee.get()));
  const int shares = std::max(in(at.share).lines(), in(at.account).lines());
  for (int n = 1; n <= shares; ++n)
    check.distribution.push_back(
        {in(at.share).number(n), in(at.account).account(n), !in(at.by_hand).empty(n)});
  for (int n = 0; n < payroll_taxes; ++n) {
    // For FC3 this is the column of FC, read on its unemployment line; its withheld amount is set
    // to 0, since the employee line there belongs to FC.
    const field tax = in(at.taxes[n == FC3 ? FC : n]);
    const tax_account_set& accounts = b.accounts[n];
    check.taxes[n] = {n == FC3 ? 0 : tax.number(tax_line::employee),
                      tax.number(n == FC3 ? tax_line::unemployment : tax_line::employer),
                      accounts.withheld,
                      accounts.owed,
                      accounts.cost,
                      accounts.beyond};
  }
  check.typed_taxes = b.typed_taxes;
  check.before_tax = before_tax_lines(at, in);
  check.after_tax = after_tax_lines(at, in);
  check.employer = employer_lines(at, in);
  check.cash = in(at.cash).account();
  // Comes last, as the wages, taxes and deductions must be in place before they are added up.
  total_paycheck(check);
  return check;
}

void put_totals(pay_block& b, const paycheck& check) {
  char words[200];
  // Who looks at a batch sees also what was paid before.
  const amount prepaid = b.rules.batch ? check.sums.prepaid : 0;
  b.at.gross.put_number(check.wages_paid + check.ticket_pay + prepaid);
  b.at.net.put_number(check.net);
  // A net of zero or less has no words, and the field is emptied.
  b.at.in_words.put(check.net > 0 ? num_amount_to_check_text(check.net, words, sizeof words - 1) : "");
}

// Not part of put_check, which leaves these fields as they are.
void put_details(const pay_fields& at, const paycheck& check) {
  at.state.put(check.state);
  at.period.put(std::string(1, check.period));
  at.department.put(check.department);
  at.job.put(check.job);
  at.is_final.put(check.is_final ? "Y" : "N");
}

// Shows the sums that the check holds and doesn't add up again. Whoever changes a line after
// total_paycheck has to call total_check afterwards, as compute_all_but_typed_taxes does when it
// puts typed taxes back.
void put_check(pay_block& b, const paycheck& check) {
  const pay_fields& at = b.at;
  account_texts texts;
  put_wages(b, check.wages);
  put_each(at.share, check.distribution, [](const distribution_line& l) { return std::to_string(l.value); });
  // Any text in this field counts as by hand when check_on_screen reads it, so the other shares
  // must get an empty one, not "0".
  put_each(at.by_hand, check.distribution, [](const distribution_line& l) { return l.by_hand ? "1" : ""; });
  put_accounts(
      at.account, check.distribution, [](const distribution_line& l) { return l.account; }, texts);
  put_taxes(b, check);
  put_deductions(at, check, texts);
  put_totals(b, check);
}
