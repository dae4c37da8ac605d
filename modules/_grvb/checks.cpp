// What a purchase must be to be filed or undone.
#include <map>
#include "alerts/alerts.h"
#include "grvb.h"
#include "modules/document/payments.h"
#include "modules/document/stock_accounts.h"
#include "modules/seed_sales/seed_units.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "seedstock/figures.h"
#include "tables/defaults.h"
#include "tables/tj.h"

namespace {

using flags = seed_purchase::flags;

// Searches all stored lines, not just the one with the same number, so a line that was moved since
// still finds its like. Variety and account must agree on the same stored line. A bill that has no
// record yet finds nothing.
bool is_booked_so(const bill_block& m, int line) {
  const record_buffer* const bill = m.working_record;
  for (int n = bill ? occ_count_values(bill, seed_purchase::value::variety) : 0; n; --n)
    if (occ_value(bill, seed_purchase::value::variety, n) == m.at.item.link(line) &&
        posted_account(m.stored_tj, posting_in(bill, seed_purchase::text::line_posting, n)).account ==
            m.at.account.link(line))
      return true;
  return false;
}

// No lot would have what the stock's account gets. What was booked so stays, until somebody corrects it.
bool may_be_booked(const bill_block& m, int line, goods_at_hand& known) {
  const mlDMA variety = m.at.item.link(line);
  // A line without a variety counts as stock here, which also keeps the lookup from being made
  // with an empty link.
  const bool is_stock = !variety || keeps_stock(known[variety]) || is_firm("KESTOVARN");
  return is_stock || !m.at.amount.number(line) || !is_inventory(m.at.account.link(line)) ||
         is_booked_so(m, line);
}

bool lines_accepted(const bill_block& m) {
  const int last = last_line(m);
  goods_at_hand known(m.database);
  for (int line = 1; line <= last; ++line) {
    const mlDMA variety = m.at.item.link(line);
    // An empty quantity counts as goods that come. Only a quantity of 0 lets a variety pass
    // without its lot.
    const bool comes = m.seed.second.empty(line) || m.seed.second.quantity(line);
    if (variety && !m.lot().link(line) && comes && !known[variety].has_class("NSD"))
      return refuse_filing("Lot number required.\r(Non-seed items require\ra variety status of NSD.)",
                           m.at.item, line);
  }
  for (int line = 1; line <= last; ++line) {
    if (m.at.price.number(line) && m.seed.second.quantity(line) && !m.at.amount.number(line))
      return refuse_filing("Line cost is zero.", m.at.price, line);
    // An account is needed only where there is an amount. This stands before the test for the
    // stock's account, so that one meets no amount without an account.
    if (m.at.amount.number(line) && !m.at.account.link(line))
      return refuse_without_account(defaults::accounts::purchases, m.at.account, line);
    if (!may_be_booked(m, line, known))
      return refuse_filing("G/L account can't be INVENTORY", m.at.account, line);
  }
  return foot_has_accounts(m);
}

// More goes back to the vendor than lies there.
bool may_go_back(const bill_block& m) {
  // What leaves a lot counts above 0, what comes in below it: lines of 100 and -40 on the same lot
  // give -100 + 40 = -60. Summing by lot lets them offset each other.
  std::map<mlDMA, amount> taken;
  for (int line = last_line(m); line; --line)
    if (const mlDMA lot = m.lot().link(line); lot && m.seed.second.quantity(line))
      taken[lot] -= quantity_in_lot(m, line).value_or(0);
  // A voided bill no longer has its moves in the lots, so none of them are counted as there
  // before.
  const bool stands = !(fixed_int(m.working_record, seed_purchase::fixed::flags) & flags::voided);
  return may_take(m, m.at.item, std::move(taken), [&](mlDMA lot) {
    // Has the same sign as the sums above: a stored receipt of 100 gives -100, and if the line now
    // says 60, that stands against -60.
    amount before = 0;
    for (const lot_move& filed : moves_of(stands ? m.working_record : nullptr))
      if (filed.lot == lot) before -= filed.quantity;
    return before;
  });
}
}

// What can refuse the purchase comes first. Only then are totals and marks written into the block.
// keep_costs_as_typed gives unmarked costs that happen to follow the weight the number 0, so that
// recognise_shares doesn't take them for shared ones later.
bool check_bill(document_block& b) {
  bill_block& m = bill_of(b);
  if (!head_accepted(m, "Invoice number error")) return false;
  // A date that isn't on the screen or is left empty passes. Only one that was typed and gives no
  // day is refused.
  for (const field day : {m.own.received_on, m.at.terms_begin})
    if (day && !day.empty() && !day.day()) return refuse_filing("Date error", day);
  if (!can_be_alive(m.seed.pls_share) || !lines_accepted(m)) return false;
  if (!may_be_for_cash(m)) return false;
  if (!may_leave_payments(m, seed_purchase::value::checks, m.at.vendor.link())) return false;
  if (!may_change_exported(m)) return false;
  recognise_bills_for_loads(m);
  calculate_totals(m);
  keep_costs_as_typed(m);
  return !ck_required() || refuse_filing(nullptr);
}

bool ask_about_bill(document_block& b, deed what) {
  bill_block& m = bill_of(b);
  // Cleared before any way out, so that a yes from an earlier attempt can't reopen orders now.
  m.reopens_orders = false;
  if (what != deed::file && what != deed::unvoid) return true;
  if (what == deed::file ? !orders_are_as_taken(m)
                         : !is_only_entry(m) || !may_receive_again(m) || !may_bring_again(m))
    return false;
  if (!may_go_back(m)) return false;
  if (leaves_closed_orders(draft_filing(b)))
    m.reopens_orders =
        ask_yes_no(message::plain,
                   "Closed purchase order(s) on this invoice contain unreceived lines. Re-open order(s)");
  return true;
}

// Goes by the flag in the stored record, not by the payments on the screen.
bool is_paid_bill(const document_block& b) {
  return fixed_int(b.working_record, seed_purchase::fixed::flags) & flags::paid_up;
}

bool may_undo_bill(document_block& b) {
  return may_undo_paid(b, is_paid_bill(b), seed_purchase::fixed::paid, seed_purchase::value::checks);
}

// Orders are taken from the screen and from the record, since one that was taken off the screen is
// still named by the stored bill.
std::vector<mlDMA> linked_documents(const document_block& b) {
  const field orders = bill_of(b).own.order;
  std::vector<mlDMA> linked;
  add_links(linked, 0, orders);
  add_links(linked, b.working_record, seed_purchase::value::order);
  add_links(linked, b.working_record, seed_purchase::value::checks);
  return linked;
}
