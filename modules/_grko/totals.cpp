// What an order comes to. Each line's amount is rounded to cents, and the sums are sums of these.
#include <cmath>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "grkit/prices.h"
#include "grko.h"
#include "modules/seed_sales/orders.h"
#include "modules/seed_sales/sums.h"

namespace {

bool is_for_cash(const order_block& m) {
  terms_block terms;
  terms_text(terms_mode::read, m.at.terms.text().c_str(), &terms, nullptr, 0);
  return terms.flags & terms_flag::cash;
}

// What was called off, he won't owe.
void warn_of_credit_limit(order_block& m, amount called_off) {
  constexpr std::uint32_t stop_sign = 16;
  // A filed order is checked once its record is loaded, a new one as soon as it has a customer.
  const bool is_entered = m.stored_loaded || (!m.doc_address && m.at.customer.link());
  if (!is_entered || m.credit_warned || !m.credit_limit || current_pws()->has(flag::no_warnings)) return;
  if (flags_from_text(m.own.status.text().c_str()) & (status::quotation | status::like_quotation)) return;
  if (is_for_cash(m)) return;
  // Below zero means that the balance hasn't been asked for yet. It is kept with the order, so
  // adding up again doesn't ask again.
  if (m.open_orders < 0) m.open_orders = GetOpenSalesOrderBalance(m.at.customer.link(), m.doc_address);
  const amount owed = in_home_currency(m, m.at.total.number() - called_off) + m.balance + m.open_orders;
  if (owed <= m.credit_limit) return;
  // What a new order draws from open orders is in its own total and in their balance. With a limit
  // of 10,000, a balance of 2,000, open orders of 7,000 and a total of 4,000 drawn from them,
  // 13,000 becomes 9,000 and no warning comes.
  if (!m.doc_address && owed - taken_from_open_orders(m, m.open_orders) <= m.credit_limit) return;
  m.credit_warned = true;
  if (!current_pws()->has(flag::driven))
    show_alert(stop_sign, "Customer exceeds credit limit. Redo as CASH sale");
}
}

namespace {

struct order_sums {
  amount lines = 0, taxable = 0, vat = 0, called_off = 0;
  double pounds = 0;
};

// With the amounts of the lines, which it puts there. A component has none but that of its mix.
order_sums sums_of(const order_block& m, sold_lines& lines) {
  order_sums all;
  const bool has_vat = m.at.is_vat.lines() || m.at.vat.lines();
  const std::vector<amount> worths = lines.worths();
  const std::vector<int> mixes = lines.mixes();
  for (int line = 1; line <= lines.count; ++line) {
    const double weight = lines.weigh(line);
    if (mixes[line - 1]) {
      if (!lines.amounts[line].empty()) clear_money(m, m.at.amount, line);
      continue;
    }
    const amount worth = worths[line - 1];
    // The second test is for zeros: a worth of 0 is put again over a field that reads 0.00, but
    // not over an empty one.
    if (worth != lines.amounts.number(line) || lines.amounts[line].empty() != !worth)
      put_money_or_none(m, m.at.amount, worth, line);
    all.pounds += weight;
    all.lines += worth;
    const amount taxed = lines.taxable[line].starts_with('Y') ? worth : 0,
                 vat = has_vat ? put_vat(lines, line, worth) : 0;
    all.taxable += taxed;
    all.vat += vat;
    // With tax and VAT, because the total from which the credit check subtracts this has them too.
    if (is_called_off(m, line)) all.called_off += worth + vat + rounded_product(taxed, m.tax_rate, rate_one);
  }
  lines.put_weights();
  return all;
}
}

// Nothing of it is open any more, and its components are put right. It costs what they do again, as it would
// if its invoice was voided.
static void price_used_up_mix(const order_block& m, int head) {
  if (is_typed(m.at.price, head) || m.at.source.link(head)) return;
  // Has to exist before the `sold_lines` below is built, and lasts until the function returns.
  const shipped_whole as_ordered(m);
  sold_lines(m).settle_mix(head);
}

void add_up_order(document_block& b) {
  order_block& m = order_of(b);
  sold_lines lines(m);
  const bool is_shown_only = m.doc_address && !m.stored_loaded;
  const int head = lines.changed_mix(m);
  if (is_shown_only) {
    // An order that is only shown keeps its mixes as they are. Their grouping is noted for
    // `settle_regrouped` in a later pass.
    m.mixes_summed = lines.grouping();
  } else {
    if (head) {
      lines.settle_mix(head);
      if (!lines.quantity_of_mix(head)) price_used_up_mix(m, head);
      name_acres_taken(m, head);
    }
    lines.settle_regrouped(m.mixes_summed);
  }
  lines.note_agreed(m);
  const order_sums all = sums_of(m, lines);
  m.summed = sum_of_lines(m);
  // Rounded once, on the sum: at 5% two taxable lines of 0.12 give 0.01, where rounding each would
  // give 0.02.
  const amount tax = rounded_product(all.taxable, m.tax_rate, rate_one);
  put_money(m, m.at.tax, tax + all.vat);
  put_money(m, m.at.total, all.lines + tax + all.vat);
  m.at.pounds.put(pounds_text(all.pounds));
  // With tax but without VAT: 1,000.00 and 50.00 tax over 2,500 pounds make 0.42. No weight gives
  // 0 instead of a division by zero.
  m.price_of_pound =
      all.pounds != 0 ? std::llround(static_cast<double>(all.lines + tax) * money_one / all.pounds) : 0;
  m.own.pound_price.put_amount(m.price_of_pound);
  // Reads the total back from its field, so it must follow the lines that put it.
  warn_of_credit_limit(m, all.called_off);
  if (!is_shown_only) warn_of_cost(m);
}
