/*
 * Works out in cents what the lines of a sale come to. worth_of_lines takes the full worths first,
 * then goes down to take the discounts off lines that are no mix, and last goes up, where a mix
 * collects the finished components below it. The functions for told discounts write one as text
 * and find it again.
 */
#include "line_worth.h"

#include "corekit/corekit.h"

amount price_of_mix(amount worth, amount quantity) { return rounded_product(worth, units_in_cent, quantity); }

static std::string told_for(amount worth, amount rate) {
  return std::to_string(worth) + ' ' + std::to_string(rate) + ' ';
}

std::string told_discount(amount worth, amount rate, amount discount) {
  return told_for(worth, rate) + std::to_string(discount);
}

amount discount_as_told(const std::string& told, amount worth, amount rate, amount by_rate) {
  if (told.empty()) return by_rate;
  const std::string lead = ';' + told_for(worth, rate);
  // The ";" in front lets the first entry match like a later one, and the - 1 below takes it off
  // again. The blank after the rate keeps 50 from matching 500.
  const std::size_t at = (';' + told).find(lead);
  return at != told.npos ? text_to_int64(told.c_str() + at + lead.size() - 1) : by_rate;
}

static std::vector<amount> full_worths(const std::vector<priced_line>& lines) {
  std::vector<amount> all;
  amount above = 0;  // the quantity with which a line goes on
  for (const priced_line& line : lines) {
    if (!line.goes_on) above = 0;
    // Three lines of 1 at 0.3333 that go on get 33, 34 and 33 cents: together the 1.00 of one line
    // of 3.
    all.push_back(full_worth(above + line.quantity, line.price, line.kept) -
                  full_worth(above, line.price, line.kept));
    above += line.quantity;
  }
  return all;
}

std::vector<amount> worth_of_lines(const std::vector<priced_line>& lines) {
  std::vector<amount> all = full_worths(lines);
  amount components = 0, above = 0;
  for (std::size_t n = 0; n < lines.size(); ++n)
    if (lines[n].role != priced_line::mix)
      all[n] -= discount_on_part(above, lines[n].goes_on, all[n], lines[n].discount);
  bool has_any = false;
  for (std::size_t n = lines.size(); n--;) {  // upwards: components come before their mix
    const priced_line& line = lines[n];
    if (line.role == priced_line::mix) {
      // Components worth 1,500.01 in 1,000 units give the price 1.5000, which alone would come
      // back as 1,500.00. Their discounts are already off.
      if (has_any && line.price == price_of_mix(components, line.quantity)) all[n] = components;
      all[n] -= discount_on(all[n], line.discount);
    }
    has_any = line.role == priced_line::component;
    components = has_any ? components + all[n] : 0;
  }
  return all;
}
