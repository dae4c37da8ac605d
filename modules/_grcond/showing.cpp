// A stored sheet on the screen and in lists, and which of the screens shows it.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "grcond.h"
#include "modules/document/finding.h"
#include "rightskit/rightskit.h"
#include "seedstock/picking.h"
#include "tables/name.h"
#include "tables/seed_entry.h"
#include "tables/seed_purchase_order.h"
#include "tables/tj.h"
#include "tables/variety.h"

using text = process::text;
using value = process::value;

namespace {

using is = process::flags;

bool is_of(const record_buffer* sheet, const char* codes) {
  return list_shares_item(occ_text(sheet, text::types, 1), codes) != 0;
}

// Accounts as they were posted: they may have been corrected in the journal.
void show_posted_accounts(const sheet_block& m, const sheet_fields& at, int first) {
  account_texts accounts;
  const column postings(m.stored_entry, seed_entry::text::line_posting);
  for (int n = 1; n <= at.lines(); ++n)
    for (const int part : {0, 1}) {
      const auto posting = static_cast<int>(postings.number(first + 2 * (n - 1) + part));
      const composite_account a = posted_account(m.stored_tj, posting);
      if (a.account) accounts.put(part ? at.offset : at.account, a, n);
    }
}

// What its lines have posted, to the cent: a cost per unit is rounded.
void show_posted_worth(const sheet_block& m, const sheet_fields& at, sheet_side side) {
  int n = 0;
  for (const sheet_line& l : sheet_lines(m.working_record, side)) {
    ++n;
    // n has moved on already, so a line that posted nothing leaves its own row alone and later
    // amounts still land beside their lines. On the from side the sign is turned: -12500 shows as
    // 12500.
    const amount cents = posted_by(stored_move(l.variety, l.lot, l.moved));
    if (cents) at.worth.put_amount(side == sheet_side::from ? -cents : cents, n);
  }
}

void show_loads(const sheet_block& m) {
  if (m.screen->mode != receiving) return;
  show_quantities(m.load.gross, m.working_record, text::gross_weight);
  show_quantities(m.load.tare, m.working_record, text::tare_weight);
  for (int n = std::max(m.load.gross.lines(), m.load.tare.lines()); n; --n)
    put_units(m.load.net, m.load.gross.quantity(n) - m.load.tare.quantity(n), n);
  add_up_loads(m);
}

void show_charges(const sheet_block& m) {
  const charge_fields& c = m.charge;
  for (int n = occ_count_values(m.working_record, value::charge_account); n; --n)
    c.account.put_account(line_account_in(m.working_record, value::charge_account, n), n);
  for (int n = occ_count_values(m.working_record, value::charge_invoice); n; --n)
    c.billed.put_link(occ_value(m.working_record, value::charge_invoice, n), n);
  if (!c.in.empty()) c.clean.put_amount(c.in.number() - c.dirt.number() - c.screenings.number());
  for (int n = c.sum.lines(); n; --n) {
    if (c.unit.empty(n)) c.unit.put("L", n);
    if (c.rate_unit.empty(n)) c.rate_unit.put("100L", n);
  }
  // Older sheets have no mark for it.
  for (const int n : {1, screenings_charge(m)})
    if (n && c.told.empty(n) && !c.billed.link(n)) mark_told_weight(m, n);
  const auto flags = fixed_int(m.working_record, process::fixed::flags);
  c.to_grower.put(flags & is::grower_charged ? "Y" : "N");
  for (const auto& [at, stored] : {std::pair{c.debit, value::owed_on}, {c.credit, value::cleaning_income}})
    if (const composite_account a = account_in(m.working_record, stored); a.account) at.put_account(a);
  // As the first grower was charged; also for sheets that corrected a quantity. A voided one has its reversal
  // there.
  const mlDMA second = flags & is::voided ? 0 : occ_value(m.stored_entry, seed_entry::value::journal, 2);
  // Takes the place of the accounts put just above, so it has to come after them. Posting 1 is the
  // debit and 2 the credit, the order in which charge() hands them over when a sheet is stored.
  // Without a second journal entry, the accounts from the record stay.
  if (const record_ptr later = read_of(m.database, T_TJ, second)) {
    c.debit.put_account(posted_account(later.get(), 1));
    c.credit.put_account(posted_account(later.get(), 2));
    c.day.put_day(day_in(later.get(), tj::fixed::date));
  }
  put_charge_accounts(m);
  renew_charge_total(m);
}

void show_contracts(const sheet_block& m) {
  // store_contracts gives the loads of a receiver one and the same contract, so the first link
  // stands for them all.
  const int rows = m.screen->mode == receiving ? 1 : occ_count_values(m.working_record, value::contract);
  for (int n = 1; n <= rows; ++n) {
    const mlDMA link = occ_value(m.working_record, value::contract, n);
    const record_ptr contract = read_of(m.database, T_BQ, link);
    if (!contract) continue;
    const mlDMA grower = m.at.name.link();
    // An empty name field fits any contract. The name is read from the screen, so show_name has to
    // run first. If the name differs from the contract's first vendor, its growers are not shown,
    // though its number still is.
    const bool is_his = !grower || grower == occ_value(contract.get(), seed_purchase_order::value::vendor, 1);
    if (n == 1 && m.screen->mode == receiving && is_his) show_growers(m, contract.get());
    m.at.contract.put_linked(text_in(contract.get(), seed_purchase_order::text::number), link, n);
  }
}

// Older sheets have two decimals.
void show_percentage_of(const sheet_block& m) {
  const amount stored = fixed_int(m.working_record, process::fixed::percentage);
  constexpr amount least_with_four = 10000;
  // fill_record marks percentages of four decimals with a "4". Without that mark a number below
  // 10000 has two: 8550 becomes 855000, while 855000 is taken as it stands.
  const bool is_older = text_in(m.working_record, text::percentage_form).empty() && stored < least_with_four;
  const bool is_lost = fixed_int(m.working_record, process::fixed::flags) & is::by_clean_out;
  (is_lost ? m.at.clean_out : m.at.yield).put_amount(is_older ? stored * 100 : stored);
  show_percentage(m);
}

void show_name(const sheet_block& m) {
  const mlDMA posted = occ_value(m.stored_tj, tj::value::name, 1);
  if (!posted) return;
  put_name(m.at.name, posted);
  m.at.address.put(address_line(read_of(m.database, T_NAME, posted).get()));
}

}

std::string show_sheet(document_block& b) {
  sheet_block& m = sheet_of(b);
  tell_missing_entry(m);
  // Cleared before anything is shown, so that nothing noted earlier in the block carries over to
  // this sheet.
  m.item_refused = m.account_refused = {};
  m.makes_lots = false;
  *m.proposing_types = 0;
  m.at.types.put(text_in(m.working_record, text::types));
  m.at.template_name.put(names_of_sheet(m.working_record));
  show_sheet_side(m.from, m.working_record, sheet_side::from);
  show_sheet_side(m.to, m.working_record, sheet_side::to);
  note_lots_made(m);
  const int from_lines = static_cast<int>(sheet_lines(m.working_record, sheet_side::from).size());
  show_posted_accounts(m, m.from, 1);
  // Two postings for each from line come first: with three such lines the to side begins at 7.
  show_posted_accounts(m, m.to, 1 + 2 * from_lines);
  show_name(m);
  show_contracts(m);
  extend_at_contract_cost(m);  // of loads whose cost comes with the bill
  show_posted_worth(m, m.from, sheet_side::from);
  show_posted_worth(m, m.to, sheet_side::to);
  if (m.screen->mode == processing) reopen_gaps(m);
  m.last_contract = m.at.contract.link();
  m.last_order = m.at.order.link();
  // A sheet shown from its record has not begun from a template here. template_field compares this
  // address to tell a template that is named once more from a new one.
  m.begun_like = 0;
  show_loads(m);
  show_charges(m);
  show_percentage_of(m);
  keep_docking(m);
  renew_packet(m);
  renew_times(m);
  keep_spread(m);
  keep_charged(m);
  // When the name is empty the text ends with "- " and the description follows instead: "1204 - "
  // becomes "1204 - fall rye". The result is cut to 40 characters.
  const std::string whose = m.at.number.text() + " - " + m.at.name.text();
  return "Process (" + get::cut(whose.ends_with("- ") ? whose + m.at.description.text() : whose, 40) + ")";
}

// Which screen ----------------------------------------------------------------------------------------------

const char* refuses_sheet(const document_block& b, const record_buffer* sheet, bool browsing) {
  if (is_of(sheet, "X")) {
    const flag_scope quiet(current_pws(), flag::quiet);
    if (!user_has_right(area::inventory, right_to::processing, may::special))
      return "You are not authorized to view this process record";
  }
  // Null lets the sheet through. An empty text holds it back without a message: while browsing,
  // for a sheet that belongs on another screen.
  return browsing && other_screen_of(b, sheet) ? "" : nullptr;
}
