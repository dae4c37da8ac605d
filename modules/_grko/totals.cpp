// What an order comes to. Each line's amount is rounded to cents, and the sums are sums of these.
#include <cmath>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "grkit/prices.h"
#include "grkit/pure_seed.h"
#include "grko.h"

namespace {

double decimal(amount n) { return static_cast<double>(n) / quantity_one; }

// The lines as they stand on the screen, column by column, each read once.
struct order_lines {
  explicit order_lines(const order_block& order) : m(order), known(m.database), count(last_line(order)) {}

  const seed_goods& goods(int line) {
    const mlDMA lot = m.at.lot().link(line);
    return known[lot ? lot : m.at.item.link(line)];
  }
  seed_unit unit(int line) const { return {units[line].empty() ? "L" : units[line], packages[line]}; }
  // Quantity and price stand for pure live seed.
  bool is_pure(int line) const { return !pure[line].empty() && !is_by_area(units[line]); }
  bool is_mix(int line) { return m.at.item.link(line) && goods(line).has_class("OSM"); }
  bool is_component(int line) {
    return line <= count && m.at.item.link(line) && !goods(line).has_class("OSM,NSD,NDP");
  }
  amount worth(int line) const {
    constexpr amount units_in_cent = quantity_one * quantity_one / money_one, all = 10000;
    const amount full =
        rounded_product(prices.number(line), open.quantity(line, quantity_one), units_in_cent);
    return full - rounded_product(full, discounts.number(line), all);
  }

  const order_block& m;
  column open{0, m.at.shipped}, prices{0, m.at.price};
  const column discounts{0, m.at.discount}, taxable{0, m.at.taxable}, units{0, m.at.unit},
      packages{0, m.at.package}, pure{0, m.at.is_pls}, shares{0, m.at.pls_share}, amounts{0, m.at.amount};
  column weights, prices_of_pound;  // as they will be
  goods_at_hand known;
  int count;
};

// Mixes -----------------------------------------------------------------------------------------------------

// A mix stands above its components, which are all lines of seed that follow it. It has their quantity and
// their price, and they have no amounts of their own.
int mix_above(order_lines& lines, int line) {
  if (!lines.is_component(line)) return 0;
  int head = line;
  while (head > 0 && lines.is_component(head)) --head;
  return head > 0 && lines.is_mix(head) ? head : 0;
}

// In bulk, and in the unit of the mix.
double share_of_mix(order_lines& lines, int line, const seed_unit& unit) {
  double quantity = decimal(lines.open.quantity(line, quantity_one));
  if (lines.is_pure(line))
    pls_to_bulk_f(lines.goods(line), &quantity, nullptr, decimal(lines.shares.number(line)));
  return to_uomf(&quantity, lines.unit(line), unit, lines.goods(line)) ? quantity : 0;
}

void settle_mix(order_lines& lines, int head) {
  const order_block& m = lines.m;
  const seed_unit unit = lines.unit(head);
  amount worth = 0;
  double quantity = 0;
  for (int line = head + 1; lines.is_component(line); ++line) {
    worth += lines.worth(line);
    quantity += share_of_mix(lines, line, unit);
  }
  const amount total = std::llround(quantity * quantity_one);
  if (!total) return;
  m.at.shipped.put_quantity(total, head);
  if (!m.at.shipped.is_current()) m.at.ordered.put_quantity(total, head);
  const amount price = rounded_product(worth, quantity_one * quantity_one / money_one, total);
  put_money(m, m.at.price, price, head);
  lines.open.put(head, quantity_text(total));
  lines.prices.put_number(head, price);
}

// Pounds ----------------------------------------------------------------------------------------------------

std::string pounds_text(double pounds) {
  std::string shown =
      get::trimmed(get::pictured("###,###,###,###^####", std::llround(pounds * quantity_one)));
  return num_text_trim_zeros(shown.data());
}

// Gives the line's weight.
double weigh(order_lines& lines, int line) {
  const seed_goods& goods = lines.goods(line);
  double pounds = decimal(lines.open.quantity(line)), price = decimal(lines.prices.number(line));
  if (pounds == 0 || !goods || goods.has_class("PAK,NDP,NSD")) return 0;
  const quiet_units quiet;
  if (!to_uomf(&pounds, lines.unit(line), {"L"}, goods, &price)) return 0;
  if (lines.is_pure(line)) pls_to_bulk_f(goods, &pounds, &price, decimal(lines.shares.number(line)));
  lines.weights.put(line, pounds_text(pounds));
  if (const amount of_pound = std::llround(price * quantity_one))
    lines.prices_of_pound.put_number(line, of_pound);
  return pounds;
}

void put_changed(const column& texts, field at) {
  if (at && column(0, at).texts != texts.texts) texts.put_into(0, at);
}

// Warnings --------------------------------------------------------------------------------------------------

bool is_for_cash(const order_block& m) {
  terms_block terms;
  terms_text(terms_mode::read, m.at.terms.text().c_str(), &terms, nullptr, 0);
  return terms.flags & terms_flag::cash;
}

void warn_of_credit_limit(order_block& m) {
  constexpr std::uint32_t stop_sign = 16;
  const bool is_entered = m.stored_loaded || (!m.doc_address && m.at.customer.link());
  if (!is_entered || m.credit_warned || !m.credit_limit || current_pws()->has(flag::no_warnings)) return;
  if (flags_from_text(m.own.status.text().c_str()) & (status::quotation | status::like_quotation)) return;
  if (is_for_cash(m)) return;
  if (m.open_orders < 0) m.open_orders = GetOpenSalesOrderBalance(m.at.customer.link(), m.doc_address);
  if (in_home_currency(m, m.at.total.number()) + m.balance + m.open_orders <= m.credit_limit) return;
  m.credit_warned = true;
  if (!current_pws()->has(flag::driven))
    show_alert(stop_sign, "Customer exceeds credit limit. Redo as CASH sale");
}

void warn_of_cost(order_block& m) {
  const int line = current_pws()->curline;
  const amount cost = m.at.unit_cost.number(line);
  if (!is_in_lines(m) || !cost || m.at.price.empty(line) || m.at.price.number(line) >= cost) return;
  if (m.line_below_cost == line) return;
  m.line_below_cost = line;
  if (!current_pws()->has(flag::driven)) show_alert(alert::plain, "Selling price of this line is below cost");
}

amount put_vat(const order_lines& lines, int line) {
  const order_block& m = lines.m;
  const bool taxed = m.at.is_vat.text(line).starts_with('Y');
  const amount vat = taxed ? rounded_product(lines.worth(line), m.at.vat_rate.number(line), quantity_one) : 0;
  if (taxed || !m.at.vat.empty(line)) put_money_or_none(m, m.at.vat, vat, line);
  return vat;
}

}

void add_up_order(document_block& b) {
  order_block& m = order_of(b);
  order_lines lines(m);
  const bool is_shown_only = m.doc_address && !m.stored_loaded;
  if (!is_shown_only)
    if (const int head = mix_above(lines, current_pws()->curline); head && is_in_lines(m))
      settle_mix(lines, head);

  amount subtotal = 0, taxable = 0, vat = 0;
  double pounds = 0;
  bool in_mix = false;
  const bool has_vat = m.at.is_vat.lines() || m.at.vat.lines();
  for (int line = 1; line <= lines.count; ++line) {
    const bool is_head = lines.is_mix(line);
    in_mix = is_head || (in_mix && lines.is_component(line));
    const double weight = weigh(lines, line);
    if (in_mix && !is_head) {
      if (!lines.amounts[line].empty()) clear_money(m, m.at.amount, line);
      continue;
    }
    const amount worth = lines.worth(line);
    if (worth != lines.amounts.number(line) || lines.amounts[line].empty() != !worth)
      put_money_or_none(m, m.at.amount, worth, line);
    pounds += weight;
    subtotal += worth;
    if (lines.taxable[line].starts_with('Y')) taxable += worth;
    if (has_vat) vat += put_vat(lines, line);
  }
  put_changed(lines.weights, m.at.weight);
  put_changed(lines.prices_of_pound, m.at.price_of_pound);
  const amount tax = rounded_product(taxable, m.tax_rate, rate_one);
  put_money(m, m.at.tax, tax + vat);
  put_money(m, m.at.total, subtotal + tax);
  m.at.pounds.put(pounds_text(pounds));
  if (pounds != 0)
    m.own.pound_price.put_number(std::llround(static_cast<double>(subtotal + tax) * money_one / pounds));
  warn_of_credit_limit(m);
  if (!is_shown_only) warn_of_cost(m);
}
