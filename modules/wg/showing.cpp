// A stored ticket on the screen and in lists.
#include "bookkit/bookkit.h"
#include "modules/document/finding.h"
#include "tables/name.h"
#include "wg.h"

// Those of the last filing have none yet.
static void number_new_lines(const ticket_fields& at) {
  // Every line without a number gets the same one, a step above the highest there is: after 1, 1
  // and 2, two new lines both become 3. rate_typed_above compares these numbers, so lines filed
  // together stay a group in which a rate can be handed on, apart from the older ones.
  const field number = at.typed_together;
  amount last = 0;
  for (int line = number.lines(); line; --line) last = std::max(last, number.number(line));
  for (int line = at.date.lines(); line; --line)
    if (number.empty(line)) number.put_number(last + 1, line);
}

// Rates that were filed with other decimals than the company has now are shown with these.
std::string show_ticket(document_block& base) {
  wg_block& b = ticket_of(base);
  const ticket_fields& at = b.at;
  const record_buffer* ticket = b.working_record;
  const record_ptr name = read_of(b.database, T_NAME, at.employee.link());
  // Marks of refusal from whatever was on the screen before must not outlive it, for check_ticket
  // turns a ticket down by them. A name that can't be read is refused from the start.
  b.account_refused = {};
  b.name_refused = !name;
  b.paid_as = at.employee.link();
  at.address.put(address_line(name.get()));
  if (!labour_entry_of(b.database, ticket)) at.entry.clear();
  const bool is_last = fixed_int(ticket, timeticket::fixed::flags) & timeticket::flags::final_paycheck;
  at.is_final.put(is_last ? "Y" : "N");

  account_texts accounts;
  int line = 0;
  for (const wage_line& l : lines_of_ticket(ticket)) {
    // This also moves `line` on for the rest of the loop, so it has to stay the first step. The
    // first line is 1.
    accounts.put(at.account, l.account, ++line);
    if (l.rate) at.rate.put_number(shown_rate(b.rules, l.rate), line);
    if (!at.category.link(line)) at.category.put(at.work_code.text(line), line);
    at.billed.put_link(occ_value(ticket, timeticket::value::billing_invoice, line), line);
  }
  find_split_off(at);
  number_new_lines(at);
  put_totals(b);
  return "Time Tic (" + short_date(fixed_int(ticket, timeticket::fixed::first_day)) + ", " +
         at.address.text() + ")";
}

std::vector<std::string> ticket_row(const document_block& b, record_buffer* ticket) {
  const record_ptr name = read_of(b.database, T_NAME, occ_value(ticket, timeticket::value::employee, 1));
  return {text_in(name.get(), name::text::code), text_in(name.get(), name::text::name),
          short_date(fixed_int(ticket, timeticket::fixed::first_day)),
          short_date(fixed_int(ticket, timeticket::fixed::last_day))};
}

int compare_ticket(document_block& base, int prompt, record_buffer* ticket) {
  const wg_block& b = ticket_of(base);
  seek_block& seek = base.seek;
  // The record keeps this as a flag and not as text, so it is compared as the same Y or N that
  // show_ticket puts there. Whatever else is asked for here goes by the ticket's total hours.
  if (prompt == b.at.is_final) {
    const bool is_last = fixed_int(ticket, timeticket::fixed::flags) & timeticket::flags::final_paycheck;
    seek.candidate_text = is_last ? "Y" : "N";
    return keys_compare(&seek, seek_mode::text);
  }
  return compare_amounts(seek, {column(ticket, timeticket::text::hours).total()});
}
