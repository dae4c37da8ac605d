// The lines of an order, as the invoice gets them.
#include <cmath>
#include <set>
#include <utility>
#include "alerts/alerts.h"
#include "grkit/packages.h"
#include "grkit/pure_seed.h"
#include "grvb.h"
#include "modules/document/finding.h"
#include "modules/document/stock_accounts.h"
#include "modules/document/terms.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/seed_units.h"
#include "orders.h"
#include "rightskit/rightskit.h"
#include "seedstock/picking.h"
#include "seedstock/receipts.h"
#include "seedstock/varieties.h"
#include "tables/ap.h"
#include "tables/defaults.h"
#include "tables/lot.h"
#include "tables/name.h"
#include "tables/seed_purchase_order.h"
#include "tables/variety.h"

using text = seed_purchase_order::text;
using value = seed_purchase_order::value;

// A closed line is left alone even where it still awaits seed, so both tests must agree.
bool is_open_line(const record_buffer* order, int n) {
  return !is_closed_line(order, n) && awaits_more(order, n);
}

// Text can stand on a line that has no variety, so one column's count may stop short: with 2
// varieties, 3 descriptions and 2 open quantities this gives 3. copy_lines runs up to this number.
int lines_in(const record_buffer* order) {
  return std::max({occ_count_values(order, value::variety), occ_count(order, text::description),
                   occ_count(order, text::open)});
}

// Takes the account on the order's line, unless it is empty or is a stock account for goods that
// keep no stock; then the goods decide. Without goods there is nothing to derive one from, and the
// order's account stays as it was, even if empty.
composite_account account_of(const bill_block& m, const record_buffer* order, int n,
                             const seed_goods& goods) {
  composite_account a = line_account_in(order, value::line_account, n);
  const bool fits = a.account && (keeps_stock(goods) || !is_inventory(a.account));
  if (!fits && goods) a = stock_account(m, goods);
  // Parts 1 to 4 are filled just where they are empty, and not at all for an account whose first
  // centre isn't set.
  for (int part = 1; part < 5 && a.centres[0]; ++part)
    if (!a[part]) a[part] = m.inventory_account[part];
  return a;
}

// The order has bulk; where it was for pure live seed, so is the invoice. Without a lot nobody knew the
// fraction yet: the order has what was typed, then, also when a lot has come for it since.
static void put_quantities(const bill_block& m, const record_buffer* order, int n, int line) {
  amount quantity = quantity_of(occ_text(order, text::open, n));
  double price = static_cast<double>(number_in(order, text::unit_cost, n));
  const seed_goods lot(occ_value(order, value::lot, n), m.database);
  const bool is_pls = !text_in(order, text::is_pls, n).empty();
  if (is_pls) m.seed.is_pls.put("X", line);
  // A fraction of 0, for want of a lot, of the pure live seed mark or of the share itself, leaves
  // quantity and price as the order has them.
  if (const amount fraction = lot && is_pls ? number_in(order, text::pls_share, n) : 0) {
    quantity = bulk_to_pls(lot, quantity, fraction);
    bulk_to_pls_f(lot, nullptr, &price, static_cast<double>(fraction) / quantity_one);
    // A pure cost agreed on the order goes before the converted price, which may differ from it by
    // rounding.
    if (const amount agreed = number_in(order, text::pure_cost, n)) price = static_cast<double>(agreed);
    m.seed.pls_share.put_amount(fraction, line);
  }
  // An order line without an open quantity leaves both fields empty, not at zero: a mere text or
  // cost has none.
  for (const field f : {m.at.ordered, m.seed.second})
    f.put(text_in(order, text::open, n).empty() ? "" : quantity_text(quantity), line);
  // The price stays a double until here, so that it is rounded once, after the conversion.
  put_home_money(m, m.at.price, std::llround(price), line);
}

// Needs the line's item and lot in place, as the steps below read them back from the invoice.
void put_as_ordered(const bill_block& m, const record_buffer* order, int n, const packing& of_lot, int line) {
  const seed_goods goods = goods_of(m, line);
  m.seed.unit.put(text_in(order, text::unit, n), line);
  packing p = SeparateHowpak(text_in(order, text::package, n));
  // The lot differs from the order's when copy_order_line has put in the one asked for. What the
  // order tells of packing was then not said of this lot, so gaps in it are filled from the lot's
  // own package and location.
  if (m.lot().link(line) != occ_value(order, value::lot, n)) {
    p = told_packing(p, {m.at.item.link(line), m.database}, text_in(order, text::unit, n), true);
    if (p.package.empty()) p.package = of_lot.package;
    if (p.location.empty()) p.location = of_lot.location;
  }
  m.seed.package.put(norm_package(p.package), line);
  m.seed.location.put(p.location, line);
  const record_ptr variety = get::read(T_ITEM, m.at.item.link(line));
  const std::string description = text_in(order, text::description, n);
  m.at.description.put(description.empty() && variety ? SeedBuildDescription(variety.get()) : description,
                       line);
  put_quantities(m, order, n, line);
  // Must follow put_quantities: a share from the order has filled the field by then, and the lot's
  // own percentage is for lines that got none.
  if (m.lot().link(line) && m.seed.pls_share.empty(line))
    m.seed.pls_share.put_amount(std::llround(lot_pls_pct(goods) * quantity_one), line);
  fill_seed_class(m, goods, line);
  if (const composite_account a = account_of(m, order, n, goods); a.account)
    m.at.account.put_account(a, line);
  const bool is_typed_there = tells_typed(text_in(order, text::lines_typed, n), "AC");
  if (is_typed_there && !goods) mark_typed(m.at.account, line);  // texts below follow it
}

// Gives how many lines it has become.
static int copy_order_line(bill_block& m, const record_buffer* order, int n, const asked_lines& asked,
                           int line) {
  // The lot asked for serves an order line that names no lot and has the same variety. A line with
  // a lot of its own keeps that, and one of another variety stays without.
  const mlDMA bought = occ_value(order, value::variety, n), ordered_lot = occ_value(order, value::lot, n),
              in_lot = !ordered_lot && bought == asked.variety ? asked.lot : ordered_lot;
  const seed_goods goods(in_lot ? in_lot : bought, m.database);
  insert_line(m, line);
  m.own.order.put_linked(text_in(order, text::number), head_of(order)->address, line);
  m.own.order_line.put(text_in(order, text::line_number, n), line);
  m.at.item.put_linked(goods ? goods.number() : "", bought, line);
  m.lot().put_link(in_lot, line);
  put_as_ordered(m, order, n, asked.place, line);
  clear_money(m, m.at.amount, line);
  balance_line(m, line);
  renew_variance(m, line);
  offer_commission(m, line);
  // A commission takes a line of its own, so the caller must step over two; the next order line
  // would otherwise land between them.
  return has_commission(m, line) ? 2 : 1;
}

// Boils down to one number the open quantities, costs, status, count of purchases and varieties,
// so a change in these shows, barring a collision. A changed description does not. std::hash
// promises equal results just within one run of the program, so the number is not for storing.
std::size_t state_of(const record_buffer* order) {
  std::string state = occ_text(order, text::open, 0) + std::string(" ") +
                      occ_text(order, text::unit_cost, 0) +
                      std::string(list_shares_item(occ_text(order, text::status, 1), "0,1") ? " 1 " : " 0 ") +
                      std::to_string(occ_count_values(order, value::purchases));
  for (int line = occ_count_values(order, value::variety); line; --line)
    state += " " + std::to_string(occ_value(order, value::variety, line));
  return std::hash<std::string>()(state);
}

// An order with several lines here counts once, and lines without an order are passed over.
std::set<mlDMA> orders_on(const bill_block& m) {
  std::set<mlDMA> orders;
  for (int line = last_line(m); line; --line)
    if (const mlDMA order = m.own.order.link(line)) orders.insert(order);
  return orders;
}

// Remit-to and buyer are filled just where empty. The terms of a first order replace even typed
// ones; with orders already on the bill, typed terms stand.
void copy_head(bill_block& m, const record_buffer* order, const std::set<mlDMA>& orders) {
  if (m.at.remit_to.empty()) put_name(m.at.remit_to, occ_value(order, value::ship_to, 1));
  if (m.own.buyer.empty()) put_name(m.own.buyer, occ_value(order, value::buyer, 1));
  if (orders.empty() || !is_typed(m.at.terms))
    take_terms_of_order(m, terms_in(order, text::terms, seed_purchase_order::fixed::terms_number));
  const std::string vendors_way = get::text_in(vendor_record(m.at.vendor.link()), ap::text::ship_via),
                    usual_way = company_text(m, defaults::settings::ship_via);
  const std::pair<field, int> texts[] = {
      {m.at.ship_via, text::ship_via}, {labelled("OB"), text::ordered_by}, {labelled("WA"), text::warehouse}};
  // A text gives way if it is empty, if it equals what another order on the bill told, or, for
  // ship via, if it is the vendor's or the company's usual way. Anything else counts as the
  // clerk's own and stays.
  for (const auto& [f, told] : texts) {
    bool has_come = f.empty() || (f == m.at.ship_via && (get::same_text(f.text(), vendors_way) ||
                                                         get::same_text(f.text(), usual_way)));
    for (const mlDMA other : orders)
      has_come |= get::same_text(f.text(), text_in(read_of(m.database, T_BQ, other).get(), told));
    if (has_come) f.put(text_in(order, told));
  }
}

// Takes back a name just where it is still the one the former order has; one changed since
// remains. If the order can't be read, nothing is cleared.
void forget_head(const bill_block& m, mlDMA former) {
  const record_ptr order = read_of(m.database, T_BQ, former);
  for (const auto& [name, link] : {std::pair{m.at.remit_to, value::ship_to}, {m.own.buyer, value::buyer}})
    if (order && name.link() == occ_value(order.get(), link, 1)) put_name(name, 0);
}

// Compares the order's line number, not the position n. Lines for seed at hand don't count, so the
// order line can still be copied beside them.
bool stands_already(const bill_block& m, const record_buffer* order, int n) {
  const std::string number = text_in(order, text::line_number, n);
  int line = last_line(m);
  while (line && (m.own.order.link(line) != head_of(order)->address ||
                  m.own.order_line.text(line) != number || is_for_seed_at_hand(m, line)))
    --line;
  return line;
}

// A cost without a quantity, as that of a test, is owed once, with whichever part of the order it was billed.
static bool was_billed(const bill_block& m, const record_buffer* order, int n) {
  const std::string number = text_in(order, text::line_number, n);
  const auto has_line = [&](const record_buffer* bill, int line) {
    return occ_value(bill, seed_purchase::value::order, line) == head_of(order)->address &&
           text_in(bill, seed_purchase::text::order_line, line) == number;
  };
  // A line without a cost skips the search and counts as not billed, so a plain text comes along
  // with each bill.
  for (int one = number_in(order, text::unit_cost, n) ? occ_count_values(order, value::purchases) : 0; one;
       --one) {
    const mlDMA address = occ_value(order, value::purchases, one);
    // This bill's own stored lines must not count, or its cost would seem billed already when the
    // order is copied again.
    const record_ptr bill = address == m.doc_address ? nullptr : read_of(m.database, T_VB, address);
    int line = occ_count_values(bill.get(), seed_purchase::value::order);
    while (line && !has_line(bill.get(), line)) --line;
    if (line) return true;
  }
  return false;
}

int copy_lines(bill_block& m, const record_buffer* order, const asked_lines& asked, int line) {
  const int only = asked.line;
  for (int n = only ? only : 1; n <= (only ? only : lines_in(order)); ++n) {
    // An empty open quantity marks a text, while a written zero does not: that line goes through
    // is_open_line.
    const bool is_text =
        text_in(order, text::open, n).empty() && !text_in(order, text::description, n).empty();
    if (is_text ? was_billed(m, order, n) : !is_open_line(order, n)) continue;
    const bool is_meant = only || asked.all || occ_value(order, value::variety, n) == asked.variety;
    if (!is_meant) continue;
    if (asked.only_missing && stands_already(m, order, n)) continue;
    line += copy_order_line(m, order, n, asked, line);
  }
  return line;
}
