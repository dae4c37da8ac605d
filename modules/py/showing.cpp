// A stored check on the screen and in lists.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "modules/document/finding.h"
#include "modules/document/journal.h"
#include "modules/document/typed.h"
#include "picformat/picformat.h"
#include "py.h"
#include "tables/name.h"
#include "tables/tj.h"
#include "task_flags.h"

namespace {

// What its lines come to has changed since it was printed: a time ticket, or the decimals of rates.
void tell_changed_gross(const py_block& b, const paycheck& check) {
  const bool is_void = fixed_int(b.working_record, py::fixed::flags) & py::flags::voided;
  // Say 800.00 was filed. Wages of 300.00 and a ticket that now comes to 520.00 make 820.00, and
  // the user is told. A void check is left out, as void_allows wouldn't let it be filed again.
  if (is_void || gross_as_filed(b.working_record) == check.sums.gross + check.ticket_pay) return;
  show_alert(alert::refusal,
             "This check's gross pay has changed and will no longer match the printed check. "
             "You must edit and re-file this check.");
}

// A batch shares out wages that have an account of their own, and what an employee gets back, even where this
// screen doesn't.
bool is_shared_out(const paycheck& check) {
  // One wage line is enough, if it isn't zero and some distribution line bears it.
  return std::ranges::any_of(check.wages, [&](const wage_line& line) {
    const auto bears_it = [&](const distribution_line& to) {
      // What he gets back is known by its amount: a reimbursement of 45.00 matches a line of 45.00
      // that wasn't typed by hand. Other pay is known by its account, which is completed with the
      // parts of the distribution line before the two are compared.
      if (line.kind & pay_kind::reimbursement) return !to.by_hand && to.value == line.pay();
      return line.kind & pay_kind::other && line.account.account &&
             journal_entry{to.account}.completed(line.account) == to.account;
    };
    return line.pay() && std::ranges::any_of(check.distribution, bears_it);
  });
}

// A stored check tells its wages apart as it did.
char detail_of(const pay_rules& rules, const paycheck& check) {
  // Only 'N' gives way, to 'S'. Another rule stands, whatever the check looks like.
  return rules.detail == 'N' && is_shared_out(check) ? 'S' : rules.detail;
}
}

std::string show_check(document_block& base) {
  py_block& b = py_of(base);
  const pay_fields& at = b.at;
  const paycheck check = read_paycheck(b.database, b.working_record, b.stored_tj);
  const record_ptr name = read_of(b.database, T_NAME, check.name);
  const record_ptr employee = read_of(b.database, T_EMPLOYEE, check.employee);
  b.refused = {};
  b.name_refused = b.was_asked = b.follows = false;
  b.put_right = {};
  b.gone = gone_line::none;
  b.copied_line = 0;
  b.typed_over = {};
  b.typed_taxes = check.typed_taxes;
  // store_check leaves these marks in the record through keep_in. Without them, what was typed
  // over would pass for computed once the check is changed.
  for (const int n : check.kept) b.typed_over.amounts.set(static_cast<std::size_t>(n));
  forget_left_checks(b);
  *b.fault = 0;
  b.employee = b.filled_for = check.employee;
  b.exempt_then = exemptions_then(b.working_record);
  // store_check writes this account back when the check is filed again, so it has to be that of
  // the record and not today's.
  b.wages_then = account_in(b.working_record, py::value::usual_wages);
  b.counts_in_month = check.counts_in_month;
  b.shows_posted = true;
  b.detail = detail_of(b.rules, check);
  b.terminates = check.ends_employment;
  list_wage_codes(b, employee.get());
  put_name(at.name, check.name);
  at.address.put(address_line(name.get()));
  at.period_end.put_day(check.period_end);
  put_details(at, check);
  at.memo.put(check.memo);
  at.ticket.put_linked(check.ticket ? std::to_string(check.ticket_pay) : "", check.ticket);
  at.cash.put_account(check.cash);
  // Another account than usual was named for it, also before that was noted.
  if (check.cash != journal_entry{check.usual_parts}.completed(usual_cash(b, check.paid_by)))
    mark_typed(at.cash);
  put_usual_parts(b, check.usual_parts);
  put_check(b, check);
  // An account that nothing was posted to is that of today.
  for (int n = 0; n < payroll_taxes; ++n) {
    // Each of the three accounts is looked at by itself: a tax with an account for what was
    // withheld but none for its cost keeps the first and gets today's for the second.
    const tax_account_set now = tax_accounts_now(b, employee.get(), n);
    tax_account_set& own = b.accounts[n];
    if (!own.withheld.account) own.withheld = now.withheld;
    if (!own.owed.account) own.owed = now.owed;
    if (!own.cost.account) own.cost = now.cost;
  }
  if (!b.stored_loaded) tell_changed_gross(b, check);
  return "Paycheck (" + check.number + ", " + text_in(name.get(), name::text::name) + ")";
}

std::vector<std::string> check_row(const document_block& b, record_buffer* check) {
  const record_ptr journal = read_of(b.database, T_TJ, occ_value(check, py::value::journal, 1));
  const record_ptr name = read_of(b.database, T_NAME, occ_value(journal.get(), tj::value::name, 1));
  // The net pay is posted as a credit, so its sign is turned: a posting of -750.00 shows as
  // 750.00.
  const amount net = -posted_amount(journal.get(), posting_in(check, py::text::net_posting));
  const bool is_void = fixed_int(check, py::fixed::flags) & py::flags::voided;
  std::string paid = is_void ? "**VOID**" : get::trimmed(get::pictured("#,###,###^##", net));
  // Comes after the void mark, and so empties the column for a void check, too.
  if (current_pws()->has(flag::hide_amounts)) paid = "";
  return {short_date(fixed_int(check, py::fixed::check_date)), text_in(check, py::text::number),
          text_in(name.get(), name::text::name), paid};
}

int compare_check(document_block& b, int prompt, record_buffer* check) {
  // The flag is a bit in the record, so it is turned into the letter that the field holds and
  // compared as text.
  if (prompt == py_of(b).at.is_final) {
    b.seek.candidate_text = fixed_int(check, py::fixed::flags) & py::flags::final ? "Y" : "N";
    b.seek.text_kind = 0;  // one item
    return keys_compare(&b.seek, seek_mode::text);
  }
  // Another field than that one is taken here for the pay of the time ticket. The check is read
  // whole, with its journal, to get at it.
  const record_ptr journal = read_of(b.database, T_TJ, occ_value(check, py::value::journal, 1));
  return compare_amounts(b.seek, {read_paycheck(b.database, check, journal.get()).ticket_pay});
}
