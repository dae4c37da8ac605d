// Purchase orders whose seed has come: their open lines become lines of the invoice.
#include "orders.h"
#include <cmath>
#include <map>
#include <set>
#include <utility>
#include "alerts/alerts.h"
#include "grkit/packages.h"
#include "grkit/pure_seed.h"
#include "grvb.h"
#include "modules/document/finding.h"
#include "modules/document/line_figures.h"
#include "modules/document/terms.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/seed_units.h"
#include "rightskit/rightskit.h"
#include "seedstock/picking.h"
#include "seedstock/receipts.h"
#include "tables/ap.h"
#include "tables/defaults.h"
#include "tables/lot.h"
#include "tables/name.h"
#include "tables/seed_purchase_order.h"
#include "tables/variety.h"

using text = seed_purchase_order::text;
using value = seed_purchase_order::value;

namespace {

bool is_voided(const record_buffer* order) { return list_shares_item(occ_text(order, text::status, 1), "0"); }

// Choosing --------------------------------------------------------------------------------------------------

// All open lines of the vendor's orders; with a variety, of those that have it.
std::vector<offered_line> pick_lines(const bill_block& m, mlDMA variety) {
  using namespace get::shown_as;
  std::vector<offered_line> lines;
  get::row_list list("Open orders", "",
                     {{"", 24, visible | centred | pick_format::mark},
                      {"Order \\#", 110},
                      {"Quantity", 100, figure},
                      {"Description", 250},
                      {"Lot \\#", 120},
                      {"Price", 90, figure},
                      {"", 40}});
  // By their numbers: the index tells those of a vendor as they lie in the file.
  std::multimap<std::pair<std::size_t, std::string>, record_ptr> orders;
  key_run of_vendor(T_BQ, seed_purchase_order::index::vendor, m.at.vendor.link());
  while (const mlDMA address = of_vendor.next()) {
    record_ptr order = read_of(m.database, T_BQ, address);
    if (!order || list_shares_item(occ_text(order.get(), text::status, 1), "0,1") ||
        refuses_buyer(m, order.get(), value::buyer) ||
        (variety && !occ_locate_value(order.get(), value::variety, variety)))
      continue;
    const std::string number = text_in(order.get(), text::number);
    orders.emplace(std::pair(number.size(), number), std::move(order));
  }
  for (const auto& [number, order] : orders) {
    const bool is_contract = list_shares_item(occ_text(order.get(), text::status, 1), "5");
    bool is_first = true;
    for (int n = 1; n <= lines_in(order.get()); ++n) {
      if (!is_open_line(order.get(), n)) continue;
      lines.push_back({head_of(order.get())->address, n});
      const seed_goods lot(occ_value(order.get(), value::lot, n), m.database);
      const std::string name = number.second + (is_contract ? " [Cnt]" : "");
      list.add(
          lines.size(),
          {"", std::exchange(is_first, false) ? name : "\"",
           get::trimmed(get::pictured("###,###,###^####", quantity_of(occ_text(order.get(), text::open, n)))),
           text_in(order.get(), text::description, n), lot ? text_in(lot.record(), lot::text::number) : "",
           get::trimmed(get::pictured("#,###^####", number_in(order.get(), text::unit_cost, n))),
           std::to_string(n)});
    }
  }
  if (lines.empty()) {
    show_alert(message::important, "Vendor has no open orders");
    return {};
  }
  return choose_lines(list, lines);
}

// The vendor ------------------------------------------------------------------------------------------------

bool passes_hold(const record_buffer* vendor) {
  if (!needs_approval(vendor)) return true;
  const flag_scope quiet(current_pws(), flag::quiet);
  if (user_has_right(area::purchases, right_to::purchase_orders, may::edit))
    return ask_yes_no(message::important | message::caution,
                      "Vendor has a hold on all activity.\xFE"
                      "Are you authorized to proceed");
  show_alert(message::important | alert::refusal,
             "Vendor has a hold on all activity.\nYou are not authorized to proceed.");
  return false;
}

// All lines are of the order that was named by mistake, and he is one of its vendors.
bool has_vendor_of(const bill_block& m, mlDMA wrong) {
  return std::ranges::all_of(orders_on(m), [wrong](mlDMA named) { return named == wrong; }) &&
         occ_locate_value(read_of(m.database, T_BQ, wrong).get(), value::vendor, m.at.vendor.link());
}

bool accepts_vendor(bill_block& m, const record_buffer* order, mlDMA wrong = 0) {
  const mlDMA vendor = occ_value(order, value::vendor, 1), standing = m.at.vendor.link();
  if (standing && occ_locate_value(order, value::vendor, standing)) return true;
  const mlDMA now = has_vendor_of(m, wrong) && goes_with_wrong(m, m.at.vendor, standing) ? 0 : standing;
  if (now && !takes_anothers(vendor, "Contract", "vendor")) return false;
  if (!passes_hold(vendor_record(vendor).get())) {
    m.at.vendor.put_link(0);
    m.name_refused = {m.at.vendor, 1};
    return false;
  }
  return now || enter_vendor(m, vendor);
}

// The line in which an order was asked for gives way to those that have come of it, from `first` on. One with
// a variety said what was meant, unless another one was chosen; a cost of its own stays.
bool gives_way(const bill_block& m, int first, int line) {
  const mlDMA variety = m.at.item.link(line);
  if (!variety) return m.at.description.empty(line) && m.at.price.empty(line) && m.at.amount.empty(line);
  for (int copied = first; copied < line; ++copied)
    if (m.at.item.link(copied) == variety) return true;
  return false;
}

void take_off(const bill_block& m, int line) {
  if (m.at.item.link(line) && has_commission(m, line)) remove_line(m, line + 1);
  remove_line(m, line);
}

// On which order the stored version has received what stands there. 0: none.
mlDMA order_on_file(const bill_block& m, int line) {
  const record_buffer* const bill = m.working_record;
  int n = occ_count_values(bill, seed_purchase::value::order);
  while (n && (occ_value(bill, seed_purchase::value::variety, n) != m.at.item.link(line) ||
               text_in(bill, seed_purchase::text::order_line, n) != m.own.order_line.text(line)))
    --n;
  return n ? occ_value(bill, seed_purchase::value::order, n) : 0;
}

// The one that a line has come with. Its number may have been emptied since.
mlDMA former_order(const bill_block& m, int line) {
  if (const mlDMA named = m.own.order.link(line)) return named;
  if (const mlDMA filed = order_on_file(m, line)) return filed;
  for (int other = last_line(m); other; --other)
    if (const mlDMA order = m.own.order.link(other); order && order != m.brought_by) return 0;
  return m.brought_by;
}

// Gives how many of them have stood above the line.
int take_off_order(const bill_block& m, mlDMA order, int above) {
  int count = 0;
  for (int line = last_line(m); line; --line) {
    if (!has_come_with(m, order, line)) continue;
    const int before = last_line(m);
    take_off(m, line);
    if (line < above) count += before - last_line(m);
  }
  return count;
}

// An order that can't be taken leaves the line with the one that it had.
void keep_order(const bill_block& m, mlDMA order, int line) {
  m.own.order.put_linked(text_in(read_of(m.database, T_BQ, order).get(), text::number), order, line);
  m.own.order.go(line);
}

// Gives the last line of what has come, below `line`.
int take_order(bill_block& m, const record_buffer* order, asked_lines asked, int line) {
  int last = copy_lines(m, order, asked, line);
  if (last == line && asked.only_missing && !asked.all) {  // it has no such variety
    asked.all = true;
    last = copy_lines(m, order, asked, line);
  }
  if (last == line)
    tell_nothing_open(m, head_of(order)->address);
  else if (asked.all && !asked.line)
    m.brought_by = head_of(order)->address;
  return last;
}

// The line of the order that has the same seed, or the same cost: an open one if there is any, and of the
// same lot.
int line_of_same(const bill_block& m, const record_buffer* order, int line) {
  const mlDMA variety = m.at.item.link(line), lot = m.lot().link(line);
  const auto is_same = [&](int n) {
    return occ_value(order, value::variety, n) == variety &&
           (variety || get::same_text(text_in(order, text::description, n), m.at.description.text(line)));
  };
  const auto fits = [&](int n) {
    const mlDMA ordered_lot = occ_value(order, value::lot, n);
    return std::tuple(is_open_line(order, n), ordered_lot == lot, !ordered_lot);
  };
  int best = 0;
  for (int n = 1; n <= lines_in(order); ++n)
    if (is_same(n) && (!best || fits(n) > fits(best))) best = n;
  return best;
}

// What a filed purchase has received is a fact, and so is what is owed for it: the right order in place of a
// wrong one gets both as they are. Other lines of the wrong one go along where the right one has their seed,
// and a cost or freight goes with the seed above it. Gives which line of the order each line is; nothing: it
// has none of that seed, and its own comes in place, as on a new purchase.
std::map<int, int> lines_put_right(const bill_block& m, const record_buffer* order, mlDMA wrong,
                                   const offered_line& chosen) {
  const int at_hand = current_pws()->curline;
  if (!is_on_file(m, at_hand)) return {};
  if (chosen.line) {
    const bool is_same = occ_value(order, value::variety, chosen.line) == m.at.item.link(at_hand);
    return is_same ? std::map<int, int>{{at_hand, chosen.line}} : std::map<int, int>{};
  }
  // An order that was named since has only what was told for it.
  const bool is_filed = occ_locate_value(m.working_record, seed_purchase::value::order, wrong);
  std::map<int, int> lines;
  bool has_seed = false, goes = false;
  for (int line = 1, last = last_line(m); line <= last; ++line) {
    const bool is_meant = line == at_hand;
    if (!is_meant && (!is_filed || m.own.order.link(line) != wrong)) continue;
    const int n = line_of_same(m, order, line);
    const bool is_seed = m.at.item.link(line) && keeps_stock(goods_of(m, line));
    if (is_seed) goes = n || is_meant;
    has_seed |= n && (is_seed || (is_meant && m.at.item.link(line)));
    if (goes || is_meant) lines[line] = n;
  }
  return has_seed ? lines : std::map<int, int>{};
}

void put_on_order(const bill_block& m, const record_buffer* order, int n, const record_buffer* wrong,
                  int line) {
  const seed_goods goods = goods_of(m, line);
  const int former = line_of_order(m, wrong, line);
  if (n && former && !is_typed(m.at.account, line) &&
      m.at.account.account(line) == account_of(m, wrong, former, goods))
    m.at.account.put_account(account_of(m, order, n, goods), line);
  m.own.order.put_linked(text_in(order, text::number), head_of(order)->address, line);
  m.own.order_line.put(n ? text_in(order, text::line_number, n) : "", line);
}

// Gives the last line of what has come; 0: none of the orders can be taken.
int take_orders(bill_block& m, const std::vector<offered_line>& chosen, asked_lines asked, mlDMA former) {
  const int first = current_pws()->curline;
  std::set<mlDMA> orders_before = orders_on(m);
  if (former) orders_before.insert(former);
  m.own.order.clear(first);
  int line = first;
  mlDMA last = 0;
  for (const offered_line& l : chosen) {
    const record_ptr order = order_at_hand(m, l.order);
    if (!order || (l.order != last && !accepts_vendor(m, order.get(), former))) break;
    note_order(m.orders_noted, m.own.order, l.order, state_of(read_of(m.database, T_BQ, l.order).get()));
    asked.line = l.line || !asked.is_counted ? l.line : line_for_counted(order.get(), asked);
    std::map<int, int> put_right;
    if (is_for_seed_at_hand(m, first))
      put_right[first] = line_of_same(m, order.get(), first);
    else if (former && chosen.size() == 1)
      put_right = lines_put_right(m, order.get(), former, l);
    const record_ptr wrong = read_of(m.database, T_BQ, put_right.empty() ? 0 : former);
    for (const auto& [at, n] : put_right) put_on_order(m, order.get(), n, wrong.get(), at);
    if (put_right.empty())
      line = take_order(m, order.get(), asked, line);
    else if (former)
      tell_lines_stay(text_in(order.get(), text::number));
    if (!last) forget_head(m, former);
    if (l.order != last) copy_head(m, order.get(), orders_before);
    orders_before.insert(l.order);
    last = l.order;
    // It has no such variety, or nothing open of it: the order may be corrected before this is filed.
    if (line == first && m.at.item.link(first))
      m.own.order.put_linked(text_in(order.get(), text::number), l.order, first);
  }
  return last ? line : 0;
}

void take_lines(bill_block& m, const std::vector<offered_line>& chosen) {
  const int first = current_pws()->curline;
  const mlDMA named = m.own.order.link(first),
              former = m.own.order_line.empty(first) ? 0 : former_order(m, first);
  const in_place_of what = what_gives_way(m, first, former, chosen[0]);
  std::vector<told_line> told;
  if (chosen[0].order != named)  // whoever names it again wants what it says by now
    told = told_on_lines(m, former ? former : named, first, what == in_place_of::whole_order);
  asked_lines asked = asked_on(m, first, former, what);
  if (what == in_place_of::typed_line) {
    asked.is_counted = counted_on(m, first).has_value();
    if (asked.is_counted) mark_as_own(m.at.ordered, m.seed.second, first);
    told.clear();
    if (const auto typed = told_before_order(m, first)) told.push_back(*typed);
  }
  const typed_cells his({m.own.classes, m.at.account, m.at.description}, first);
  // A quantity without its seed can only be meant for the single line that comes.
  const bool is_bare = what == in_place_of::typed_line && !asked.variety &&
                       (is_typed(m.at.ordered, first) || is_typed(m.seed.second, first));
  const std::string ordered = m.at.ordered.text(first), received = m.seed.second.text(first);
  int line = take_orders(m, chosen, asked, former);
  if (is_bare && line == first + 1 && m.at.item.link(first))
    told = {{.variety = m.at.item.link(first),
             .unit = m.seed.unit.text(first),
             .package = m.seed.package.text(first),
             .ordered = ordered,
             .received = received.empty() ? ordered : received}};
  if (!line) {
    keep_order(m, named, first);
    redisplay();
    return;
  }
  const bool has_come = line > first;
  for (const told_line& l : told)
    if (const int same = line_with(m, l.variety, first, line)) put_as_told(m, l, same);
  if (const int same = what == in_place_of::typed_line ? line_with(m, asked.variety, first, line) : 0) {
    his.put(same);
    hand_on_marks(m.at.item, line, same);
    mark_typed(m.own.order, same);
  }
  if (has_come && (what != in_place_of::typed_line || gives_way(m, first, line))) take_off(m, line);
  if (has_come && what == in_place_of::whole_order) line -= take_off_order(m, former, first);
  const int before_shares = last_line(m);
  renew_shares(m);
  line += std::max(last_line(m) - before_shares, 0);  // a wrong order's shares may have gone, further down
  while (is_share(m, line)) ++line;
  redisplay();
  calculate_totals(m);
  current_pws()->lower(flag::changed);
  if (has_come) m.own.order.go(line);
}
}

// An order that isn't the vendor's leaves its line, which remembers it in the value of its line number.
static void leave_order(const bill_block& m, int line) {
  m.own.order_line.put_linked("", m.own.order.link(line), line);
  m.own.order.clear(line);
}

static void return_to_order_left(const bill_block& m, int line) {
  const mlDMA left = m.own.order_line.link(line), variety = m.at.item.link(line);
  const record_ptr order = m.own.order.link(line) ? nullptr : read_of(m.database, T_BQ, left);
  if (!order || !occ_locate_value(order.get(), value::vendor, m.at.vendor.link())) return;
  m.own.order.put_linked(text_in(order.get(), text::number), left, line);
  int n = variety ? lines_in(order.get()) : 0;
  while (n && (occ_value(order.get(), value::variety, n) != variety || stands_already(m, order.get(), n)))
    --n;
  m.own.order_line.put_linked(n ? text_in(order.get(), text::line_number, n) : "", 0, line);
}

void return_to_orders_of_vendor(const bill_block& m) {
  for (int line = 1, last = last_line(m); line <= last; ++line) return_to_order_left(m, line);
}

void keep_orders_of_vendor(bill_block& m) {
  std::map<mlDMA, bool> stays;
  for (int line = 1, last = last_line(m); line <= last && m.at.vendor.link(); ++line) {
    const mlDMA order = m.own.order.link(line);
    if (!order) continue;
    const auto [known, is_new] = stays.try_emplace(order);
    if (is_new) known->second = accepts_vendor(m, read_of(m.database, T_BQ, order).get());
    if (!known->second) leave_order(m, line);
  }
}

// An order may still have the wrong vendor. What was agreed on there is meant for the right one.
void take_head_of_orders(bill_block& m) {
  const std::set<mlDMA> orders = orders_on(m);
  for (const mlDMA address : orders) {
    const record_ptr order = read_of(m.database, T_BQ, address);
    if (occ_locate_value(order.get(), value::vendor, m.at.vendor.link()))
      copy_head(m, order.get(), orders);
    else if (tells_typed(text_in(order.get(), text::head_typed), "TR") && !is_typed(m.at.terms))
      take_terms_of_order(m, terms_in(order.get(), text::terms, seed_purchase_order::fixed::terms_number));
  }
}

bool orders_are_as_taken(bill_block& m) {
  const auto name = [](const record_buffer* order) { return "Order " + text_in(order, text::number); };
  return orders_are_as_noted(m.database, m.orders_noted, {T_BQ, state_of, name}, m.own.order);
}

amount agreed_price(const bill_block& m, int line) {
  const record_ptr order = read_of(m.database, T_BQ, m.own.order.link(line));
  const int n = order && m.seed.is_pls.empty(line) ? ordered_line(m, order.get(), line) : 0;
  const bool is_counted_so = n && m.seed.unit.text(line) == text_in(order.get(), text::unit, n);
  return is_counted_so ? in_document_currency(m, number_in(order.get(), text::unit_cost, n)) : 0;
}

amount agreed_total(const bill_block& m, int line) {
  if (m.own.order_line.empty(line)) return 0;
  const record_ptr order = read_of(m.database, T_BQ, m.own.order.link(line));
  const int n = ordered_line(m, order.get(), line);
  return n ? in_document_currency(m, number_in(order.get(), text::line_total, n)) : 0;
}

// The order has a wrong variety there, which is put right on its filed bill first: what was typed beside it
// is meant for the right one.
static void take_typed_beside(const bill_block& m, const record_buffer* order, int line) {
  const int n = m.doc_address ? line_of_order(m, order, line) : 0;
  if (!n) return;
  const std::string typed = text_in(order, text::lines_typed, n);
  if (tells_typed(typed, "DS") && !is_typed(m.at.description, line))
    m.at.description.put(text_in(order, text::description, n), line);
  if (tells_typed(typed, "AC") && !is_typed(m.at.account, line))
    m.at.account.put_account(account_of(m, order, n, goods_of(m, line)), line);
  const packing told = SeparateHowpak(text_in(order, text::package, n));
  if (tells_typed(typed, "UM")) m.seed.unit.put(text_in(order, text::unit, n), line);
  if (tells_typed(typed, "HP")) m.seed.package.put(norm_package(told.package), line);
  if (tells_typed(typed, "LOC")) m.seed.location.put(told.location, line);
  if (!has_told_price(m, line)) put_usual_price(m, line);
  if (!tells_typed(typed, "UC") && !tells_typed(typed, "XC")) return;
  const amount for_pure = m.seed.is_pls.empty(line) ? 0 : number_in(order, text::pure_cost, n);
  put_home_money(m, m.at.price, for_pure ? for_pure : number_in(order, text::unit_cost, n), line);
}

void return_to_order(const bill_block& m, int line) {
  const record_ptr order = read_of(m.database, T_BQ, m.own.order.link(line));
  const int n = ordered_line(m, order.get(), line);
  if (!n) return take_typed_beside(m, order.get(), line);
  const std::string ordered = m.at.ordered.text(line), received = m.seed.second.text(line);
  const seed_unit counted_in = unit_of(m, line);
  put_as_ordered(m, order.get(), n, {m.seed.package.text(line), m.seed.location.text(line)}, line);
  // Of the order there may be nothing open any more, as this very bill has brought it.
  const bool is_as_ordered =
      m.at.ordered.text(line) == ordered || text_in(order.get(), text::ordered, n) == ordered;
  m.at.ordered.put(ordered, line);
  m.seed.second.put(received, line);
  if (is_as_ordered) return;
  // Somebody counts it in another unit.
  double price = static_cast<double>(m.at.price.number(line));
  if (!to_uomf(nullptr, unit_of(m, line), counted_in, goods_of(m, line), &price)) return;
  m.seed.unit.put(counted_in.unit, line);
  m.seed.package.put(counted_in.package, line);
  put_money(m, m.at.price, std::llround(price), line);
}

// A new line that he typed before he named the order, which was a wrong one, is his own again. What only the
// order said of its quantity and price doesn't hold any more.
static void leave_to_clerk(const bill_block& m, int line) {
  m.own.order_line.put("", line);
  if (!was_ever_typed(m.at.ordered, line) && !was_ever_typed(m.seed.second, line)) {
    for (const field f : {m.at.ordered, m.seed.second}) f.put("", line);
    put_usual_quantity(m, m.seed.second, line);
  }
  if (last_told_cost(line_figures_of(m), line).by) return;
  for (const field f : {m.at.price, m.at.amount}) clear_money(m, f, line);
  put_usual_price(m, line);
  balance_line(m, line);
  renew_variance(m, line);
  renew_commission(m, line);
}

int order_field() {
  bill_block& m = current_bill();
  const int line = current_pws()->curline;
  if (is_abandoned() || deletes_line(m)) return 0;
  const bool listed = star_typed();
  if ((!listed && !was_edited()) || !may_change(m)) return 0;
  const std::string typed = get::trimmed(m.own.order.text(line));
  const mlDMA named = m.own.order.link(line);
  if (m.doc_address && named && get::upper(typed) == get::number_of(T_BQ, named))
    return 0;  // what is filed has been received on it
  if (listed) {
    const std::vector<offered_line> chosen = pick_lines(m, m.at.item.link(line));
    if (chosen.empty())
      take_star_back(m);
    else
      take_lines(m, chosen);
  } else if (typed.empty()) {
    m.own.order.put_link(0, line);
    const bool was_there = is_typed(m.at.item, line) && !is_typed_itself(m.at.item, m.own.order, line);
    if (was_there && !is_on_file(m, line)) leave_to_clerk(m, line);
  } else if (const mlDMA order = get::find_exact(T_BQ, seed_purchase_order::index::number, typed);
             order && !is_voided(read_of(m.database, T_BQ, order).get())) {
    take_lines(m, {{order, 0}});
  } else {
    show_alert(alert::plain, order ? "Order is voided" : "Order not found");
    keep_order(m, named, line);
  }
  return 0;
}
