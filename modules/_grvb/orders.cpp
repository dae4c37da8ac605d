// Purchase orders whose seed has come: their open lines become lines of the invoice.
#include <cmath>
#include <map>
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

namespace {

bool is_open_line(const record_buffer* order, int n) {
  return !is_closed_line(order, n) && awaits_more(order, n);
}

bool is_voided(const record_buffer* order) { return list_shares_item(occ_text(order, text::status, 1), "0"); }

int lines_in(const record_buffer* order) {
  return std::max({occ_count_values(order, value::variety), occ_count(order, text::description),
                   occ_count(order, text::open)});
}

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

bool accepts_vendor(bill_block& m, const record_buffer* order) {
  const mlDMA vendor = occ_value(order, value::vendor, 1), now = m.at.vendor.link();
  if (now && occ_locate_value(order, value::vendor, now)) return true;
  if (now && !takes_anothers(vendor, "Contract", "vendor")) return false;
  if (!passes_hold(vendor_record(vendor).get())) {
    m.at.vendor.put_link(0);
    m.name_refused = {m.at.vendor, 1};
    return false;
  }
  return now || enter_vendor(m, vendor);
}

// Copying ---------------------------------------------------------------------------------------------------

// Its own, if that can be, else that of the lot or variety.
composite_account account_of(const bill_block& m, const record_buffer* order, int n,
                             const seed_goods& goods) {
  composite_account a = line_account_in(order, value::line_account, n);
  const bool fits = a.account && (keeps_stock(goods) || !is_inventory(a.account));
  if (!fits && goods) a = stock_account(m, goods);
  for (int part = 1; part < 5 && a.centres[0]; ++part)
    if (!a[part]) a[part] = m.inventory_account[part];
  return a;
}

// The order has bulk; where it was for pure live seed, so is the invoice. Without a lot nobody knew the
// fraction yet: the order has what was typed, then, also when a lot has come for it since.
void put_quantities(const bill_block& m, const record_buffer* order, int n, int line) {
  amount quantity = quantity_of(occ_text(order, text::open, n));
  double price = static_cast<double>(number_in(order, text::unit_cost, n));
  const seed_goods lot(occ_value(order, value::lot, n), m.database);
  const bool is_pls = !text_in(order, text::is_pls, n).empty();
  if (is_pls) m.seed.is_pls.put("X", line);
  if (const amount fraction = lot && is_pls ? number_in(order, text::pls_share, n) : 0) {
    quantity = bulk_to_pls(lot, quantity, fraction);
    bulk_to_pls_f(lot, nullptr, &price, static_cast<double>(fraction) / quantity_one);
    if (const amount agreed = number_in(order, text::pure_cost, n)) price = static_cast<double>(agreed);
    m.seed.pls_share.put_amount(fraction, line);
  }
  for (const field f : {m.at.ordered, m.seed.second})
    f.put(text_in(order, text::open, n).empty() ? "" : quantity_text(quantity), line);
  put_home_money(m, m.at.price, std::llround(price), line);
}

// Which lines of an order are meant. Line 0: all that are open, and texts among them; of the variety that
// stands where the order was typed, or `all`.
struct asked_lines {
  int line = 0;
  mlDMA variety = 0, lot = 0;
  packing place = {};  // of that lot
  bool all = false;
  bool only_missing = false;  // not those that stand there already
  bool is_counted = false;    // a single one: somebody has typed how much has come
};

// As line n was ordered, for the variety and lot that stand there. `of_lot` tells what the order doesn't.
void put_as_ordered(const bill_block& m, const record_buffer* order, int n, const packing& of_lot, int line) {
  const seed_goods goods = goods_of(m, line);
  m.seed.unit.put(text_in(order, text::unit, n), line);
  packing p = SeparateHowpak(text_in(order, text::package, n));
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
  if (m.lot().link(line) && m.seed.pls_share.empty(line))
    m.seed.pls_share.put_amount(std::llround(lot_pls_pct(goods) * quantity_one), line);
  fill_seed_class(m, goods, line);
  if (const composite_account a = account_of(m, order, n, goods); a.account)
    m.at.account.put_account(a, line);
}

// Gives how many lines it has become.
int copy_order_line(bill_block& m, const record_buffer* order, int n, const asked_lines& asked, int line) {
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
  return has_commission(m, line) ? 2 : 1;
}

std::size_t state_of(const record_buffer* order) {
  return std::hash<std::string>()(
      occ_text(order, text::open, 0) + std::string(" ") + occ_text(order, text::unit_cost, 0) +
      std::string(list_shares_item(occ_text(order, text::status, 1), "0,1") ? " 1 " : " 0 ") +
      std::to_string(occ_count_values(order, value::purchases)));
}

std::set<mlDMA> orders_on(const bill_block& m) {
  std::set<mlDMA> orders;
  for (int line = last_line(m); line; --line)
    if (const mlDMA order = m.own.order.link(line)) orders.insert(order);
  return orders;
}

// What the clerk has typed in the head holds, but for terms before the first order. What has come with the
// vendor, or with `orders`, follows this one.
void copy_head(bill_block& m, const record_buffer* order, const std::set<mlDMA>& orders) {
  if (m.at.remit_to.empty()) put_name(m.at.remit_to, occ_value(order, value::ship_to, 1));
  if (m.own.buyer.empty()) put_name(m.own.buyer, occ_value(order, value::buyer, 1));
  if (orders.empty() || !is_typed(m.at.terms))
    take_terms_of_order(m, terms_in(order, text::terms, seed_purchase_order::fixed::terms_number));
  const std::string vendors_way = get::text_in(vendor_record(m.at.vendor.link()), ap::text::ship_via),
                    usual_way = company_text(m, defaults::settings::ship_via);
  const std::pair<field, int> texts[] = {
      {m.at.ship_via, text::ship_via}, {labelled("OB"), text::ordered_by}, {labelled("WA"), text::warehouse}};
  for (const auto& [f, told] : texts) {
    bool has_come = f.empty() || (f == m.at.ship_via && (get::same_text(f.text(), vendors_way) ||
                                                         get::same_text(f.text(), usual_way)));
    for (const mlDMA other : orders)
      has_come |= get::same_text(f.text(), text_in(read_of(m.database, T_BQ, other).get(), told));
    if (has_come) f.put(text_in(order, told));
  }
}

// What has come with an order that was named by mistake.
void forget_head(const bill_block& m, mlDMA former) {
  const record_ptr order = read_of(m.database, T_BQ, former);
  for (const auto& [name, link] : {std::pair{m.at.remit_to, value::ship_to}, {m.own.buyer, value::buyer}})
    if (order && name.link() == occ_value(order.get(), link, 1)) put_name(name, 0);
}

bool stands_already(const bill_block& m, const record_buffer* order, int n) {
  const std::string number = text_in(order, text::line_number, n);
  int line = last_line(m);
  while (line && (m.own.order.link(line) != head_of(order)->address ||
                  m.own.order_line.text(line) != number || is_for_seed_at_hand(m, line)))
    --line;
  return line;
}

// A cost without a quantity, as that of a test, is owed once, with whichever part of the order it was billed.
bool was_billed(const bill_block& m, const record_buffer* order, int n) {
  const std::string number = text_in(order, text::line_number, n);
  const auto has_line = [&](const record_buffer* bill, int line) {
    return occ_value(bill, seed_purchase::value::order, line) == head_of(order)->address &&
           text_in(bill, seed_purchase::text::order_line, line) == number;
  };
  for (int one = number_in(order, text::unit_cost, n) ? occ_count_values(order, value::purchases) : 0; one;
       --one) {
    const mlDMA address = occ_value(order, value::purchases, one);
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

bool has_come_with(const bill_block& m, mlDMA order, int line) {
  return m.own.order.link(line) == order && !m.own.order_line.empty(line);
}

// Until a lot is named for any line beside the one at hand, nobody has looked at them yet.
bool is_as_brought(const bill_block& m, mlDMA address, int at_hand) {
  const record_ptr order = read_of(m.database, T_BQ, address);
  for (int line = last_line(m); line; --line)
    if (const mlDMA lot = line != at_hand && has_come_with(m, address, line) ? m.lot().link(line) : 0;
        lot && !occ_locate_value(order.get(), value::lot, lot))
      return false;
  return true;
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

// Whether the purchase had the line when it was filed: the variety may have been added on others since.
bool is_on_file(const bill_block& m, int line) {
  const mlDMA variety = m.at.item.link(line);
  int above = 0, filed = 0;
  for (int n = 1; n <= line; ++n) above += m.at.item.link(n) == variety;
  for (int n = occ_count_values(m.working_record, seed_purchase::value::variety); n; --n)
    filed += occ_value(m.working_record, seed_purchase::value::variety, n) == variety;
  return variety && above <= filed;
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

// The line of the order that this one has come of. 0: none.
int line_of_order(const bill_block& m, const record_buffer* order, int line) {
  const std::string number = m.own.order_line.text(line);
  int n = number.empty() ? 0 : lines_in(order);
  while (n && text_in(order, text::line_number, n) != number) --n;
  return n;
}

// 0 also when that is for another variety.
int ordered_line(const bill_block& m, const record_buffer* order, int line) {
  const int n = line_of_order(m, order, line);
  return n && occ_value(order, value::variety, n) == m.at.item.link(line) ? n : 0;
}

// What the clerk has told of a line, and its order hadn't: how much has come, and at which price.
struct told_line {
  mlDMA variety;
  std::string unit, package, ordered, received;  // quantities: "" as the order says
  amount price = 0, total = 0;                   // 0: as the order says
  bool is_measured = false;                      // it is as much in whatever unit the order has
};

// Whoever has named only the variety yet: the line is for one until he tells more.
bool has_usual_quantity(const bill_block& m, int line) {
  return !is_on_file(m, line) && m.seed.second.quantity(line) == quantity_one &&
         !is_typed(m.at.ordered, line) && !is_typed(m.seed.second, line) &&
         m.seed.unit.text(line) == goods_of(m, line).unit();
}

// Whoever has typed 300 pounds before he names an order for 1000 has got 300.
std::optional<told_line> counted_on(const bill_block& m, int line) {
  const mlDMA variety = m.at.item.link(line);
  if (!variety || !m.seed.second.quantity(line) || has_usual_quantity(m, line)) return std::nullopt;
  return told_line{.variety = variety,
                   .unit = m.seed.unit.text(line),
                   .package = m.seed.package.text(line),
                   .ordered = m.at.ordered.text(line),
                   .received = m.seed.second.text(line),
                   .is_measured = m.doc_address || is_typed(m.seed.unit, line)};
}

// Whether something was filed where the line is, on the same line of the order: its variety may have been put
// right since.
bool was_received_on(const bill_block& m, mlDMA order, int line) {
  const record_buffer* const bill = m.working_record;
  int n = occ_count_values(bill, seed_purchase::value::order);
  while (n && (occ_value(bill, seed_purchase::value::order, n) != order ||
               text_in(bill, seed_purchase::text::order_line, n) != m.own.order_line.text(line)))
    --n;
  return n;
}

// At 2.40, when he has typed that, though it was ordered for 2.10.
std::optional<told_line> told_before_order(const bill_block& m, int line) {
  const bool has_price = is_typed_itself(m.at.price, m.at.amount, line),
             has_total = !has_price && is_typed(m.at.amount, line);
  std::optional<told_line> told = counted_on(m, line);
  if (!m.at.item.link(line) || (!has_price && !has_total)) return told;
  if (!told)
    told = {.variety = m.at.item.link(line),
            .unit = m.seed.unit.text(line),
            .package = m.seed.package.text(line)};
  if (has_price) told->price = m.at.price.number(line);
  if (has_total) told->total = m.at.amount.number(line);
  return told;
}

std::optional<told_line> told_on(const bill_block& m, mlDMA order, int line) {
  const record_ptr r = read_of(m.database, T_BQ, order);
  const int n = ordered_line(m, r.get(), line);
  if (!n && was_received_on(m, order, line)) return counted_on(m, line);
  if (!n || !m.seed.is_pls.empty(line)) return std::nullopt;
  told_line told{m.at.item.link(line), m.seed.unit.text(line), m.seed.package.text(line)};
  if (told.unit != text_in(r.get(), text::unit, n)) return std::nullopt;
  const std::string ordered = m.at.ordered.text(line), received = m.seed.second.text(line);
  const bool has_come = is_on_file(m, line);  // as much, and at this price, whatever was ordered
  told.is_measured = has_come;
  if (has_come || m.at.ordered.quantity(line) != quantity_of(occ_text(r.get(), text::open, n)))
    told.ordered = ordered;
  if (received != ordered || !told.ordered.empty()) told.received = received;
  const amount price = m.at.price.number(line), agreed = number_in(r.get(), text::unit_cost, n);
  if (has_come || (agreed && price != in_document_currency(m, agreed))) {
    told.price = price;
    told.total = m.at.amount.number(line);
  }
  return told;
}

// Of which line of the order that is. 0: it has no such variety open.
int line_for_counted(const record_buffer* order, const asked_lines& asked) {
  for (const mlDMA lot : {asked.lot, mlDMA{0}})
    for (int n = 1; n <= lines_in(order); ++n)
      if (is_open_line(order, n) && occ_value(order, value::variety, n) == asked.variety &&
          occ_value(order, value::lot, n) == lot)
        return n;
  return 0;
}

void put_measured(const bill_block& m, const told_line& told, int line) {
  const seed_unit measured_in{told.unit, told.package}, now = unit_of(m, line);
  const seed_goods goods = goods_of(m, line);
  const quiet_units quiet;
  const auto put_quantity = [&](field f, const std::string& typed) {
    amount quantity = quantity_of(typed.c_str());
    if (!typed.empty() && to_uom(&quantity, measured_in, now, goods)) f.put_quantity(quantity, line);
  };
  put_quantity(m.at.ordered, told.ordered);
  put_quantity(m.seed.second, told.received);
  double price = static_cast<double>(told.price);
  if (told.price && to_uomf(nullptr, measured_in, now, goods, &price))
    put_money(m, m.at.price, std::llround(price), line);
}

// That is meant for the right order, too, on its line of the same variety. What is owed in all is so whatever
// unit the order has. So are pounds and bushels, but he may have counted the packages of the order.
void put_as_told(const bill_block& m, const told_line& told, int line) {
  const std::string unit = m.seed.unit.text(line);
  const bool is_same_unit = unit == told.unit && m.seed.package.text(line) == told.package,
             counts_packages = unit.starts_with('U') || is_by_area(unit),
             is_measured = is_same_unit || told.is_measured || !counts_packages,
             is_total_alone = told.total && !told.price;
  if (!is_measured && !is_total_alone) return;
  if (is_measured) put_measured(m, told, line);
  clear_money(m, m.at.amount, line);
  if (is_total_alone || (told.price && !told.received.empty()))
    put_money_or_none(m, m.at.amount, told.total, line);
  balance_line(m, line);
  renew_variance(m, line);
  renew_commission(m, line);
}

// The first one that has it, from `first` to before `end`. 0: none.
int line_with(const bill_block& m, mlDMA variety, int first, int end) {
  while (first < end && m.at.item.link(first) != variety) ++first;
  return variety && first < end ? first : 0;
}

// On the line in which the order was typed, or on all that have come with it.
std::vector<told_line> told_on_lines(const bill_block& m, mlDMA order, int line, bool all) {
  std::vector<told_line> told;
  for (int n = 1; n <= last_line(m); ++n)
    if (n == line || (all && has_come_with(m, order, n)))
      if (const auto one = told_on(m, order, n)) told.push_back(*one);
  return told;
}

// In place of what an order comes that is named in a line.
enum class in_place_of {
  typed_line,     // it tells which variety is meant; without one it's all that is open
  line_of_order,  // that has come with a wrong one: as much of the right one, else all that it has
  last_of_order,  // of the wrong one's lines: all that isn't there yet
  whole_order,    // likewise, and the wrong one's other lines go, too
};

// `former`: with which the line has come. Until somebody has chosen among the lines of an order, or named
// their lots, they go together. A filed purchase doesn't know which of them were chosen one by one.
in_place_of what_gives_way(const bill_block& m, int line, mlDMA former, const offered_line& chosen) {
  if (m.own.order_line.empty(line)) return in_place_of::typed_line;
  if (!former || former == chosen.order) return in_place_of::line_of_order;
  const bool came_whole = m.doc_address || former == m.brought_by;
  if (came_whole && !chosen.line && is_as_brought(m, former, line)) return in_place_of::whole_order;
  for (int other = last_line(m); other; --other)
    if (other != line && m.own.order.link(other) == former) return in_place_of::line_of_order;
  return in_place_of::last_of_order;
}

// The seed that stands there, if any. A lot that a wrong order has brought isn't asked for.
asked_lines asked_on(const bill_block& m, int line, mlDMA wrong, in_place_of what) {
  asked_lines asked{.variety = m.at.item.link(line)};
  asked.all = !asked.variety || what == in_place_of::last_of_order || what == in_place_of::whole_order;
  asked.only_missing = what != in_place_of::typed_line;
  const mlDMA lot = m.lot().link(line);
  const record_ptr order = read_of(m.database, T_BQ, wrong);
  const int from = line_of_order(m, order.get(), line);
  if (!asked.variety || (from && occ_value(order.get(), value::lot, from) == lot)) return asked;
  asked.lot = lot;
  asked.place = {m.seed.package.text(line), m.seed.location.text(line)};
  return asked;
}

// Gives the last line of what has come, below `line`.
int take_order(bill_block& m, const record_buffer* order, asked_lines asked, int line) {
  int last = copy_lines(m, order, asked, line);
  if (last == line && asked.only_missing && !asked.all) {  // it has no such variety
    asked.all = true;
    last = copy_lines(m, order, asked, line);
  }
  if (last == line)
    show_alert(alert::plain, "Nothing is open on this order");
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
    if (!order || (l.order != last && !accepts_vendor(m, order.get()))) break;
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

bool orders_are_as_taken(bill_block& m) {
  const auto name = [](const record_buffer* order) { return "Order " + text_in(order, text::number); };
  return orders_are_as_noted(m.database, m.orders_noted, {T_BQ, state_of, name}, m.own.order);
}

amount agreed_total(const bill_block& m, int line) {
  if (m.own.order_line.empty(line)) return 0;
  const record_ptr order = read_of(m.database, T_BQ, m.own.order.link(line));
  const int n = ordered_line(m, order.get(), line);
  return n ? in_document_currency(m, number_in(order.get(), text::line_total, n)) : 0;
}

void return_to_order(const bill_block& m, int line) {
  const record_ptr order = read_of(m.database, T_BQ, m.own.order.link(line));
  const int n = ordered_line(m, order.get(), line);
  if (!n) return;
  const std::string ordered = m.at.ordered.text(line), received = m.seed.second.text(line);
  const seed_unit counted_in = unit_of(m, line);
  put_as_ordered(m, order.get(), n, {m.seed.package.text(line), m.seed.location.text(line)}, line);
  const bool is_as_ordered = m.at.ordered.text(line) == ordered;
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
// order said of its price doesn't hold any more.
static void leave_to_clerk(const bill_block& m, int line) {
  m.own.order_line.put("", line);
  if (is_typed(m.at.price, line) || is_typed(m.at.amount, line)) return;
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
    if (was_there && !m.doc_address) leave_to_clerk(m, line);
  } else if (const mlDMA order = get::find_exact(T_BQ, seed_purchase_order::index::number, typed);
             order && !is_voided(read_of(m.database, T_BQ, order).get())) {
    take_lines(m, {{order, 0}});
  } else {
    show_alert(alert::plain, order ? "Order is voided" : "Order not found");
    keep_order(m, named, line);
  }
  return 0;
}
