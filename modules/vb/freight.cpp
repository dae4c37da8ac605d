// A freight amount is shared out among the lines by the weight of what they have received.
#include "tables/inventory.h"
#include "vb.h"

namespace {

constexpr amount weight_of_anything_else = 2 * quantity_one;

amount unit_weight(const record_buffer* item) {
  if (!item) return weight_of_anything_else;
  const auto number = [&](int field, amount if_0) {
    const amount n = number_in(item, field);
    return n ? n : if_0;
  };
  return number(inventory::text::weight, quantity_one) +
         scaled_product(number_in(item, inventory::text::weight_part), quantity_one,
                        number(inventory::text::weight_divisor, quantity_one));
}

// By line. What nothing has come of bears no freight.
std::vector<amount> weights_of(const vb_block& m) {
  std::vector<amount> weights(last_line(m) + 1);
  for (int line = 1; line < std::ssize(weights); ++line) {
    const amount quantity = line_quantity(m, line);
    const bool is_text = m.own.received.empty(line) && m.at.price.empty(line) && m.at.amount.empty(line);
    if (is_text || quantity <= 0) continue;
    const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
    weights[line] = std::max<amount>(scaled_product(unit_weight(item.get()), quantity, quantity_one), 0);
  }
  return weights;
}

}

// The last line bears what the rounding leaves.
int spread_freight() {
  vb_block& m = bill();
  const amount freight = m.bill.freight.number();
  if (!freight || !document_edited(m)) return 0;
  const std::vector<amount> weights = weights_of(m);
  amount total = 0, left = freight;
  int last = 0;
  for (int line = 1; line < std::ssize(weights); ++line)
    if (weights[line]) {
      total += weights[line];
      last = line;
    }
  if (!total) return 0;
  for (int line = 1; line <= last; ++line) {
    if (!weights[line]) continue;
    const amount ratio = scaled_product(weights[line], quantity_one, total);
    const amount share = line == last ? left : scaled_product(freight, ratio, quantity_one);
    left -= share;
    add_to_amount(m, line, share - m.own.freight_share.number(line));
    put_money_or_none(m, m.own.freight_share, share, line);
  }
  clear_money(m, m.bill.freight);
  calculate_totals(m);
  current_pws()->lower(flag::changed);
  return 0;
}
