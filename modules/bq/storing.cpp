// An order in its record and on the screen.
#include "bookkit/bookkit.h"
#include "bookkit/order_worth.h"
#include "bq.h"
#include "customhooks/customhooks.h"
#include "modules/buying/bills.h"
#include "modules/document/finding.h"
#include "modules/document/terms.h"
#include "screen/screen.h"
#include "tables/job.h"
#include "tables/name.h"

namespace {

using flags = bq::flags;

// The letters are read from the screen that belongs to the filing, not from the prompts of the
// current one. On a refiling the new record is compared with the old one as well, so settle_open
// has to have worked on the record before.
std::uint32_t flags_of(const filing& f) {
  const std::uint32_t letters =
      flags_from_text(order_of(f.notes).own.flags.in(f.screen.get()).text().c_str());
  return f.refiling() ? completed_or_reopened(purchase_orders, f.record.get(), f.old_record.get(), letters) |
                            flags::refiled
                      : letters;
}

// Those that were typed, and that the costs don't make
void store_amounts(const filing& f) {
  record_buffer* order = f.record.get();
  const column shown(f.screen.get(), order_of(f.notes).at.amount), costs(order, bq::text::unit_cost),
      ordered(order, bq::text::ordered);
  column typed;
  for (int line = 1; line <= shown.lines(); ++line) {
    // The amount shown is weighed against cost and quantity by purchase_worth. Only a result that
    // differs from the plain ordered_worth is kept, so a line without a stored amount is one that
    // its cost explains.
    const amount cost = costs.number(line), quantity = ordered.quantity(line, quantity_one),
                 worth = purchase_worth(cost, quantity, shown.number(line));
    if (worth != ordered_worth(cost, quantity)) typed.put_number(line, worth);
  }
  typed.put_into(order, bq::text::line_amount);
}

// The reverse of store_amounts: a kept amount goes into extend_line as the typed one, and a line
// without one gets cost times quantity. Lines whose cost is empty are passed over and keep an
// empty amount.
void show_lines(const bq_block& m) {
  show_accounts(purchase_orders, m.working_record, m.at.account);
  const column costs(0, m.at.price), typed(m.working_record, bq::text::line_amount);
  for (int line = 1; line <= costs.lines(); ++line)
    if (!costs[line].empty()) extend_line(m, line, typed.number(line));
}
}

// The first thing that is wrong ends the check, and refuse_filing is given the prompt concerned.
bool check_order(document_block& b) {
  const bq_block& m = order_of(b);
  if (ck_required()) return refuse_filing(nullptr);
  if (m.name_refused.where || !m.at.vendor.link()) return refuse_filing("?Name error", m.at.vendor);
  if (!lines_accepted(m, m.account_refused, m.item_refused, "?")) return false;
  if (!m.at.date.day()) return refuse_filing("?Date error", m.at.date);
  return !m.at.number.empty() || refuse_filing("?Order number error", m.at.number);
}

// The steps build on each other. The open quantities are settled before flags_of compares the
// records, and the flags are stored before the closed flag is read back. A closed order isn't
// listed as open, but it is listed on its jobs all the same.
bool store_order(filing& f) {
  record_buffer* order = f.record.get();
  // An order that has no number of receipts left is stored with -1, which show_order turns into an
  // empty prompt again.
  if (text_in(order, bq::text::receipts_left).empty()) occ_put_text(order, bq::text::receipts_left, 0, "-1");
  settle_open(purchase_orders, order, f.old_record.get());
  store_accounts(purchase_orders, f, order_of(f.notes).at.account);
  put_account_in(f.record.get(), bq::value::account,
                 order_of(f.notes).at.header_account.in(f.screen.get()).account());
  store_amounts(f);
  store_flags(f, flags_of(f));
  if (!(fixed_int(order, bq::fixed::flags) & flags::closed)) list_as_open(purchase_orders, order, true);
  list_on_jobs(f, order, bq::value::line_job, job::value::purchase_orders, true);
  return true;
}

// Takes back both listings of store_order. It goes by the old record, since items and jobs may
// have changed since that version was listed.
bool unpost_order(filing& f, undo) {
  list_as_open(purchase_orders, f.old_record.get(), false);
  list_on_jobs(f, f.old_record.get(), bq::value::line_job, job::value::purchase_orders, false);
  return true;
}

std::string show_order(document_block& b) {
  bq_block& m = order_of(b);
  // With the hook installed, nothing below runs: the hook has to fill the screen, and the caption
  // is taken from there.
  if (is_firm("CARVOSTA") && has_hook("display_carvosta")) {
    run_hook("display_carvosta");
    return m.screen->caption;
  }
  const record_buffer* order = m.working_record;
  m.name_refused = m.account_refused = m.item_refused = {};
  take_purchase_terms(m, terms_in(order, bq::text::terms, bq::fixed::terms_number));
  show_vendor(m, occ_value(order, bq::value::vendor, 1));
  if (m.own.receipts_left.text() == "-1") m.own.receipts_left.put("");
  if (const composite_account a = account_in(order, bq::value::account); a.account)
    m.at.header_account.put_account(a);
  // The lines come before add_up, which sums the amounts that show_lines puts on the screen.
  show_lines(m);
  take_account_above(m, last_line(m) + 1);
  add_up(m);
  return "Purch Ord (" + m.at.number.text() + ", " + m.at.address.text().substr(0, 40) + ")";
}

// Works from the record alone, because the order listed need not be the one on the screen. Each
// line is valued by purchase_worth as in extend_line, so the list and the screen come to the same
// total.
std::vector<std::string> order_row(const document_block& b, record_buffer* order) {
  const record_ptr vendor = read_of(b.database, T_NAME, occ_value(order, bq::value::vendor, 1));
  const column costs(order, bq::text::unit_cost), ordered(order, bq::text::ordered),
      typed(order, bq::text::line_amount);
  amount total = 0;
  for (int line = 1; line <= costs.lines(); ++line)
    total += purchase_worth(costs.number(line), ordered.quantity(line, quantity_one), typed.number(line));
  return {short_date(fixed_int(order, bq::fixed::date)), text_in(order, bq::text::number),
          text_in(vendor.get(), name::text::name), text_in(order, bq::text::description),
          get::trimmed(get::pictured("###,###,###^##", total))};
}
