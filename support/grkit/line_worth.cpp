#include "line_worth.h"

amount price_of_mix(amount worth, amount quantity) {
  return rounded_product(worth, quantity_one * quantity_one / money_one, quantity);
}

std::vector<amount> worth_of_lines(const std::vector<priced_line>& lines) {
  std::vector<amount> all(lines.size());
  amount components = 0;
  bool has_any = false;
  for (std::size_t n = lines.size(); n--;) {  // upwards: components come before their mix
    const priced_line& line = lines[n];
    amount full = full_worth(line.quantity, line.price);
    if (line.role == priced_line::mix && has_any && line.price == price_of_mix(components, line.quantity))
      full = components;
    all[n] = full - discount_on(full, line.discount);
    has_any = line.role == priced_line::component;
    components = has_any ? components + all[n] : 0;
  }
  return all;
}
