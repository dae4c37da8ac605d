// What the parts are worth in which an order's line is shipped: all together what was ordered. Rounded one by
// one they would miss cents, so each has what is due for all that was shipped until then, less what the
// others have charged.
#include <cmath>

#include "credited.h"
#include "grkit/packages.h"
#include "grkit/prices.h"
#include "orders.h"
#include "sums.h"

using text = seed_invoice::text;
using value = seed_invoice::value;

amount less_discount(const seed_sale_block& m, int line, amount worth) {
  const amount rate = m.at.discount.number(line);
  amount above = 0;
  if (follows_above(m, line)) {
    sold_lines lines(m);
    for (int n = line; lines.goes_on(n); --n) above += m.at.amount.number(n - 1);
  }
  return worth - discount_as_told(m.at.told_discount.text(line), worth, rate,
                                  discount_on_part(above, true, worth, rate));
}

namespace {

struct ordered_line {
  const record_buffer* order;
  int line;
  double open;         // in its unit: less what was counted below
  amount charged = 0;  // less discounts
  amount parts = 0;

  void ship(const seed_goods& goods, double quantity, const seed_unit& unit, amount pure_share,
            amount worth) {
    open -= counted_by_order(order, line, goods, quantity, unit, pure_share);
    charged += worth;
    ++parts;
  }
};

void ship_on_screen(ordered_line& whole, const seed_sale_block& m, int line, amount charged) {
  const seed_goods goods = goods_of(m, line);
  whole.ship(goods, bulk_quantity(m, goods, line), unit_of(m, line), m.at.pls_share.number(line), charged);
}

void ship_on_file(ordered_line& whole, const record_buffer* invoice, bool foreign) {
  const filed_sale filed(invoice, seed_figures, foreign);
  const std::string number = text_in(whole.order, seed_order::text::line_number, whole.line);
  for (int n = occ_count_values(invoice, value::order); n; --n) {
    if (occ_value(invoice, value::order, n) != head_of(whole.order)->address ||
        text_in(invoice, text::order_line, n) != number)
      continue;
    const mlDMA lot = occ_value(invoice, value::lot, n);
    whole.ship({lot ? lot : occ_value(invoice, value::variety, n), invoice->database},
               num_text_to_double(occ_text(invoice, text::shipped, n)),
               {text_in(invoice, text::unit, n), SeparateHowpak(text_in(invoice, text::package, n)).package},
               number_in(invoice, text::pls_share, n), filed.sign * filed.less_discount(n));
  }
}

// On lines above, and by other invoices.
void ship_others(ordered_line& whole, const seed_sale_block& m, int line, bool foreign) {
  for (int n = line - 1; n; --n)
    if (m.at.source.link(n) == m.at.source.link(line) &&
        m.at.source_line.text(n) == m.at.source_line.text(line))
      ship_on_screen(whole, m, n, less_discount(m, n, m.at.amount.number(n)));
  for (int n = occ_count_values(whole.order, seed_order::value::followers); n; --n) {
    const mlDMA address = occ_value(whole.order, seed_order::value::followers, n);
    if (address == m.doc_address) continue;
    const record_ptr follower(rcred(m.database, address));  // orders that draw from it stand there, too
    if (belongs_to(follower.get(), T_SEED_INVOICE)) ship_on_file(whole, follower.get(), foreign);
  }
}

int lines_of_mix(const seed_sale_block& m, int line) {  // 1: it is none
  if (!goods_of(m, line).has_class("OSM")) return 1;
  sold_lines lines(m);
  int parts = 1;
  while (lines.is_component(line + parts)) ++parts;
  return parts;
}

}

amount worth_shipped(const seed_sale_block& m, int line, amount by_price) {
  constexpr double rounding = 0.001;
  const line_source source =
      m.at.credited && m.at.shipped.quantity(line) ? source_of(m, line) : line_source{};
  if (!source.line) return by_price;
  const record_buffer* const order = source.order.get();
  const bool foreign = in_its_currency(order, {.currency = seed_order::text::currency});
  if (!foreign && current_pws()->has(flag::foreign_currency)) return by_price;

  const quiet_units quiet;
  const double ordered = num_text_to_double(occ_text(order, seed_order::text::ordered, source.line));
  ordered_line whole{order, source.line, ordered};
  m.at.told_discount.put("", line);
  ship_on_screen(whole, m, line, 0);
  const bool goes_on = follows_above(m, line);  // then it costs what it adds to those above it
  if (!goes_on && whole.open < rounding) return by_price;
  ship_others(whole, m, line, foreign);
  if ((whole.parts == 1 && !goes_on) || whole.open < -rounding) return by_price;

  const int lines = lines_of_mix(m, line);  // a mix costs what this much of its components does
  if (lines == 1 && std::abs(exact_price(m, line) - price_in_order(m, line)) > exact_units) return by_price;
  const bool is_last = whole.open < rounding, is_first = whole.parts == 1 && !is_last;
  const amount worth = foreign ? worths_in_its_currency(order)[static_cast<std::size_t>(source.line) - 1]
                               : worth_of_order(order, source.line),
               due = is_last ? worth : std::llround(static_cast<double>(worth) * (1 - whole.open / ordered)),
               expected = less_discount(m, line, by_price), rest = is_first ? expected : due - whole.charged;
  // What rounding can have cost: of a line that goes on, amount and discount here and in the order.
  const amount cents = (is_last ? whole.parts * lines : lines) * (goes_on ? 4 : 1);
  if (std::abs(rest - expected) > cents) return by_price;
  const amount rate = m.at.discount.number(line);
  if (!rate) return rest ? rest : by_price;  // a line that costs something has an amount
  if (rest != expected || goes_on)
    m.at.told_discount.put(told_discount(by_price, rate, by_price - rest), line);
  return by_price;
}
