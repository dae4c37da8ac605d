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
namespace code {  // of a line whose seed comes with a receiver, or with that its cost, too
constexpr char for_load[] = "7", for_load_with_cost[] = "7,V";
}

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

// The last receiver that has brought seed into a lot.
struct last_load {
  std::string receiver;       // "": there is none
  composite_account settled;  // where the cost is owed that the load has come with, if it has

  const char* code_of_bill() const { return settled.account ? code::for_load_with_cost : code::for_load; }
};

last_load last_load_into(const bill_block& m, mlDMA lot) {
  last_load last;
  for (const lot_line& l : lot ? lines_of_lot(m.database, lot) : std::vector<lot_line>()) {
    const record_ptr receiver = receiver_of(m.database, l);
    if (!receiver) continue;
    last = {text_in(receiver.get(), process::text::number), {}};
    if (waits_for_cost(receiver.get())) continue;
    for (const sheet_line& to : sheet_lines(receiver.get(), sheet_side::to))
      if (to.lot == lot) last.settled = to.offset;
  }
  return last;
}

// A sum for one unit is something extra, as freight.
bool may_be_for_load(const bill_block& m, int line) {
  const std::string typed = m.own.classes.text(line);
  const bool was_filed_so = occ_locate_value(m.working_record, seed_purchase::value::lot, m.lot().link(line));
  if (!m.lot().link(line) || m.seed.second.quantity(line) <= 0 || was_filed_so) return false;
  return typed.empty() || ((typed == code::for_load || typed == code::for_load_with_cost) &&
                           line_quantity(m, line) != quantity_one);
}

bool was_for_load(const bill_block& m) {
  const record_buffer* const filed = m.working_record;
  int n = filed ? occ_count_values(filed, seed_purchase::value::lot) : 0;
  while (n && last_load_into(m, occ_value(filed, seed_purchase::value::lot, n)).receiver.empty()) --n;
  return n > 0;
}

bool is_for_load(const bill_block& m, int line, const std::string& came_with) {
  const std::string question =
      m.at.item.text(line) + " has come with " + came_with + ".\rIs this the bill for a receiver's load";
  return ask_yes_no(message::plain, with_backslashes(question).c_str());
}

// Receivers bring seed without its bill. Whether a bill is for such a load, or brings seed of its own, only
// the clerk knows. He is asked once about each line for a lot, and the line's code keeps his answer.
void recognise_bills_for_loads(bill_block& m) {
  if (!m.changed || current_pws()->has(flag::driven)) return;
  const auto put_code = [&](int line, const char* code) {
    m.own.classes.put(code, line);
    renew_variance(m, line);
  };
  for (int line = 1, last = last_line(m); line <= last; ++line) {
    if (!may_be_for_load(m, line)) continue;
    const last_load load = last_load_into(m, m.lot().link(line));
    const std::string typed = m.own.classes.text(line);
    if (load.receiver.empty()) {
      if (typed.empty() || !was_for_load(m) || is_for_load(m, line, "no receiver")) continue;
      if (typed == code::for_load_with_cost)
        m.at.account.put_account(stock_account(m, {m.lot().link(line), m.database}), line);
      put_code(line, "");
    } else if (typed != load.code_of_bill() && is_for_load(m, line, "receiver " + load.receiver)) {
      if (load.settled.account) m.at.account.put_account(load.settled, line);
      put_code(line, load.code_of_bill());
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
    const last_load load = last_load_into(m, lot);
    const std::string question = m.at.item.text(line) + " has come with receiver " + load.receiver +
                                 ".\rIf this is the bill for it, give its line the code " +
                                 load.code_of_bill() +
                                 " afterwards:\rthe seed counts twice until then. Take the bill up again";
    if (!load.receiver.empty() && !ask_yes_no(message::caution, with_backslashes(question).c_str()))
      return false;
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
  recognise_bills_for_loads(m);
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
