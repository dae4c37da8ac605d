// What a purchase must be to be filed or undone.
#include <map>
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "grvb.h"
#include "modules/document/payments.h"
#include "modules/document/stock_accounts.h"
#include "modules/seed_sales/seed_units.h"
#include "modules/sheets/sheets.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "seedstock/figures.h"
#include "seedstock/lot_lines.h"
#include "tables/process.h"
#include "tables/tj.h"

namespace {

using flags = seed_purchase::flags;
constexpr char only_for_loads[] = "7";         // the class of a line whose seed has come already
constexpr char for_loads_with_cost[] = "7,V";  // and so has its cost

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
  const bool is_stock = !variety || keeps_stock(known[variety]) || is_firm("KESTOVARN");
  return is_stock || !m.at.amount.number(line) || !is_inventory(m.at.account.link(line)) ||
         is_booked_so(m, line);
}

bool lines_accepted(const bill_block& m) {
  const int last = last_line(m);
  goods_at_hand known(m.database);
  for (int line = 1; line <= last; ++line) {
    const mlDMA variety = m.at.item.link(line);
    const bool comes = m.seed.second.empty(line) || m.seed.second.quantity(line);
    if (variety && !m.lot().link(line) && comes && !known[variety].has_class("NSD"))
      return refuse_filing("Lot number required.\r(Non-seed items require\ra variety status of NSD.)",
                           m.at.item, line);
  }
  for (int line = 1; line <= last; ++line) {
    if (m.at.price.number(line) && m.seed.second.quantity(line) && !m.at.amount.number(line))
      return refuse_filing("Line cost is zero.", m.at.price, line);
    if (m.at.amount.number(line) && !m.at.account.link(line))
      return refuse_filing("Account error", m.at.account, line);
    if (!may_be_booked(m, line, known))
      return refuse_filing("G/L account can't be INVENTORY", m.at.account, line);
  }
  return foot_has_accounts(m);
}

// A load that waits for its grower's bill.
struct unbilled_load {
  std::string receiver;       // "": there is none
  composite_account settled;  // where the cost is owed that the load has come with, if it has

  bool has_cost() const { return settled.account; }
  const char* line_class() const { return has_cost() ? for_loads_with_cost : only_for_loads; }
};

composite_account owed_for(const record_buffer* receiver, mlDMA lot) {
  for (const sheet_line& l : sheet_lines(receiver, sheet_side::to))
    if (l.lot == lot) return l.offset;
  return {};
}

// Bills pay for what loads have brought, on whatever day. They seldom say the same to the pound: less than a
// tenth of the last load waits for no bill.
unbilled_load unbilled_load_of(const bill_block& m, mlDMA lot) {
  const seed_goods goods(lot, m.database);
  unbilled_load load;
  amount waiting = 0, last_came = 0;
  for (const lot_line& l : lines_of_lot(m.database, lot)) {
    if (l.kind == cost_of::purchase)
      waiting -= billed_for_loads(read_of(m.database, T_VB, l.document).get(), l.line, goods);
    const record_ptr receiver = receiver_of(m.database, l);
    if (!receiver) continue;
    const bool waits = waits_for_cost(receiver.get());
    load = {text_in(receiver.get(), process::text::number),
            waits ? composite_account{} : owed_for(receiver.get(), lot)};
    last_came = l.quantity;
    waiting += last_came;
  }
  return 10 * waiting >= last_came ? load : unbilled_load{};
}

// The filed bill was for a load whose lot it no longer names, on whatever line that stood.
bool was_for_another_load(const bill_block& m) {
  const record_buffer* const filed = m.working_record;
  const auto is_named_still = [&](mlDMA lot) {
    int line = last_line(m);
    while (line && m.lot().link(line) != lot) --line;
    return line > 0;
  };
  for (int n = filed ? occ_count_values(filed, seed_purchase::value::lot) : 0; n; --n) {
    const mlDMA lot = occ_value(filed, seed_purchase::value::lot, n);
    if (!lot || text_in(filed, seed_purchase::text::line_classes, n) != only_for_loads || is_named_still(lot))
      continue;
    for (const lot_line& l : lines_of_lot(m.database, lot))
      if (!receiver_without_value(m.database, l).empty()) return true;
  }
  return false;
}

bool asks_about_line(const bill_block& m, int line, const std::string& question) {
  return ask_yes_no(message::caution, with_backslashes(m.at.item.text(line) + question).c_str());
}

std::string come_with(const std::string& receiver) {
  return " has come with receiver " + receiver + ", which nobody has billed yet.\r";
}

// A receiver brings seed before its bill comes. Who enters that without the code that says so would have the
// seed twice; also when he puts a wrong lot right.
void recognise_bills_for_receivers(bill_block& m) {
  if (!m.changed || current_pws()->has(flag::driven)) return;
  const auto put_class = [&](int line, const char* code) {
    m.own.classes.put(code, line);
    renew_variance(m, line);
  };
  for (int line = 1, last = last_line(m); line <= last; ++line) {
    const mlDMA lot = m.lot().link(line);
    const bool was_filed_so = occ_locate_value(m.working_record, seed_purchase::value::lot, lot);
    if (!lot || m.seed.second.quantity(line) <= 0 || was_filed_so) continue;
    const unbilled_load load = unbilled_load_of(m, lot);
    // For one, it tells a sum: that is something extra.
    const bool adds_cost = load.has_cost() && m.own.classes.text(line) == only_for_loads &&
                           line_quantity(m, line) != quantity_one;
    if (m.own.classes.empty(line) || adds_cost) {
      const char* const question =
          adds_cost ? "Does this bill add to its cost" : "Does this bill bring more of it";
      if (load.receiver.empty() || asks_about_line(m, line, come_with(load.receiver) + question)) continue;
      if (load.has_cost()) m.at.account.put_account(load.settled, line);
      put_class(line, load.line_class());
    } else if (load.receiver.empty() && was_for_another_load(m) &&
               asks_about_line(
                   m, line, " has come with no receiver that waits for its bill.\rDoes this bill bring it")) {
      put_class(line, "");
    }
  }
}

// More goes back to the vendor than lies there.
bool may_go_back(const bill_block& m) {
  std::map<mlDMA, amount> taken;
  for (int line = last_line(m); line; --line)
    if (const mlDMA lot = m.lot().link(line); lot && m.seed.second.quantity(line))
      taken[lot] -= quantity_in_lot(m, line).value_or(0);
  const bool stands = !(fixed_int(m.working_record, seed_purchase::fixed::flags) & flags::voided);
  return may_take(m, m.at.item, std::move(taken), [&](mlDMA lot) {
    amount before = 0;
    for (const lot_move& filed : moves_of(stands ? m.working_record : nullptr))
      if (filed.lot == lot) before -= filed.quantity;
    return before;
  });
}

// While a bill was voided, its seed may have come with a receiver: taken up again, it brings that twice.
bool may_bring_again(const bill_block& m) {
  if (current_pws()->has(flag::driven)) return true;
  for (int line = 1, last = last_line(m); line <= last; ++line) {
    const mlDMA lot = m.lot().link(line);
    if (!lot || m.seed.second.quantity(line) <= 0 || !m.own.classes.empty(line)) continue;
    const unbilled_load load = unbilled_load_of(m, lot);
    const std::string question = come_with(load.receiver) +
                                 "If this is the bill for it, give its line the code " + load.line_class() +
                                 " afterwards:\rthe seed counts twice until then. Take the bill up again";
    if (!load.receiver.empty() && !asks_about_line(m, line, question)) return false;
  }
  return true;
}
}

bool check_bill(document_block& b) {
  bill_block& m = bill_of(b);
  if (!head_accepted(m, "Invoice number error")) return false;
  for (const field day : {m.own.received_on, m.at.terms_begin})
    if (day && !day.empty() && !day.day()) return refuse_filing("Date error", day);
  if (!can_be_alive(m.seed.pls_share) || !lines_accepted(m)) return false;
  if (!may_be_for_cash(m)) return false;
  if (!may_leave_payments(m, seed_purchase::value::checks, m.at.vendor.link())) return false;
  if (!may_change_exported(m)) return false;
  recognise_bills_for_receivers(m);
  calculate_totals(m);
  keep_costs_as_typed(m);
  return !ck_required() || refuse_filing(nullptr);
}

bool ask_about_bill(document_block& b, deed what) {
  bill_block& m = bill_of(b);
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

bool may_undo_bill(document_block& b) {
  return may_undo_paid(b, fixed_int(b.working_record, seed_purchase::fixed::flags) & flags::paid_up,
                       seed_purchase::fixed::paid, seed_purchase::value::checks);
}

std::vector<mlDMA> linked_documents(const document_block& b) {
  const field orders = bill_of(b).own.order;
  std::vector<mlDMA> linked;
  add_links(linked, 0, orders);
  add_links(linked, b.working_record, seed_purchase::value::order);
  add_links(linked, b.working_record, seed_purchase::value::checks);
  return linked;
}
