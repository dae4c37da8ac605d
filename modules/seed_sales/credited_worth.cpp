// What goods are worth that come back: in the end all that was charged for them, to the cent.
#include "credited_lines.h"

#include <algorithm>
#include <cmath>
#include "grkit/line_worth.h"
#include "orders.h"

using text = seed_invoice::text;
using value = seed_invoice::value;

namespace {

// What comes back on a line: seed, a mix, or one of the discounts that lowered it.
struct returned {
  int item;              // the line of the seed
  std::string discount;  // its name; "": the seed itself
};

returned returned_on(const seed_sale_block& m, int line) {
  int item = line;
  while (item > 1 && !m.at.item.link(item)) --item;
  if (item == line || last_discount(m, item) < line) return {line, ""};
  return {item, m.at.description.text(line)};
}

// Seed that comes back without discount lines brings the cents that are left of those of other lines.
enum class told { alone, with_discounts };

amount charged_for(const filed_sale& filed, int item, const returned& what, told how) {
  amount sum = what.discount.empty() ? filed.less_discount(item) : 0;
  if (what.discount.empty() && how == told::alone) return sum;
  for (const int n : discounts_below(filed.record, item))
    if (how == told::with_discounts || text_in(filed.record, text::description, n) == what.discount)
      sum += filed.less_discount(n);
  return sum;
}

// On the screen, above the line that is being reckoned.
amount charged_above(const seed_sale_block& m, int line, int item, const returned& what, told how) {
  amount sum = 0;
  for (int n = item, last = last_discount(m, item); n <= std::min(last, line - 1); ++n) {
    const bool belongs = n == item ? what.discount.empty()
                                   : how == told::with_discounts || m.at.description.text(n) == what.discount;
    if (belongs) sum += less_discount(m, n, m.at.amount.number(n));
  }
  return sum;
}

bool costs_as_charged(const seed_sale_block& m, int line, const returned& what, const sold_for& charged) {
  const amount now = exact_price(m, line);
  if (what.discount.empty()) {
    const bool is_mix =
        goods_of(m, line).has_class("OSM");  // its price is worked out anew from its components
    return m.at.discount.number(line) == charged.discount &&
           (has_price(m, line, charged) || (is_mix && std::abs(now - charged.price) <= exact_units));
  }
  return std::ranges::any_of(charged.discounts, [&](const charged_discount& d) {
    return d.name == what.discount && is_same(now, d.price);
  });
}

// What the customer still has of goods that were sold to him, once the line has brought its part back.
struct rest_of_sale {
  double quantity = 0;
  amount worth = 0, worth_in_full = 0;  // with and without its discount
  amount cents = 0;                     // that rounding can have cost

  void add(double more, amount charged, amount in_full) {
    quantity += more;
    worth += charged;
    worth_in_full += in_full;
    ++cents;
  }
};

rest_of_sale left_of_sale(const seed_sale_block& m, int line, const record_buffer* sale,
                          const sold_lines_of& sold, const returned& what, told how, bool foreign) {
  rest_of_sale rest;
  const auto add_filed = [&](const record_buffer* r) {
    const filed_sale filed(r, seed_figures, foreign);
    for (int n = 1; n <= occ_count_values(r, value::variety); ++n)
      if (sold.is_on(r, n))
        rest.add(sold.quantity_on(r, n), filed.sign * charged_for(filed, n, what, how),
                 filed.sign * filed.charged(n));
  };
  add_filed(sale);
  for (const record_ptr& memo : other_memos(m, sale)) add_filed(memo.get());
  for (int n = 1; n <= what.item; ++n)
    if (sold.is_on_screen(m, n))
      rest.add(in_own_unit(sold.goods, bulk_quantity(m, sold.goods, n), unit_of(m, n)),
               charged_above(m, line, n, what, how), n < line ? m.at.amount.number(n) : 0);
  return rest;
}
}

static amount worth_coming_back(const seed_sale_block& m, int line, amount by_price) {
  constexpr double rounding = 0.001;
  constexpr amount all = 10000;  // of a discount
  const record_ptr record = m.at.credited.link() ? credited_sale(m) : nullptr;
  const bool foreign = record && in_its_currency(record.get(), seed_figures);
  if (!record || (!foreign && current_pws()->has(flag::foreign_currency))) return by_price;
  const returned what = returned_on(m, line);
  const amount discount = m.at.discount.number(line);
  if (!m.at.item.link(what.item) || discount >= all) return by_price;
  const sold_for charged = charged_before(m, what.item);
  if (!costs_as_charged(m, line, what, charged)) return by_price;
  const told how = charged.discounts.empty() ? told::with_discounts : told::alone;
  const auto tell = [&](amount worth, amount off) {
    m.at.told_discount.put("", line);
    if (less_discount(m, line, worth) != worth - off)
      m.at.told_discount.put(told_discount(worth, discount, off), line);
    return worth;
  };
  const bool was_on_several = charged.off && what.discount.empty();
  const amount off_together =
      full_worth(m.at.shipped.quantity(line), rounded_quotient(charged.off, exact_units), charged.off);

  const sold_lines_of sold(m, record.get(), what.item);
  const rest_of_sale rest = left_of_sale(m, line, record.get(), sold, what, how, foreign);
  if (std::fabs(rest.quantity) > rounding) return was_on_several ? tell(by_price, off_together) : by_price;
  int parts = 1;  // of a mix, which is worth what they are
  if (sold.goods.has_class("OSM"))
    for (sold_lines lines(m); lines.is_component(line + parts);) ++parts;
  const auto is_near = [rounding = rest.cents * parts](amount a, amount b) {
    return std::abs(a - b) <= rounding;
  };
  const amount in_full = -rest.worth_in_full, off = rest.worth - rest.worth_in_full,
               expected = was_on_several ? off_together : discount_on(in_full, discount);
  if (discount && is_near(in_full, by_price) && is_near(off, expected)) return tell(in_full, off);
  if (was_on_several)
    return tell(by_price, is_near(by_price + rest.worth, expected) ? by_price + rest.worth : expected);
  const amount whole = -rounded_product(rest.worth, all, all - discount);
  return is_near(whole, by_price) ? whole : by_price;
}

amount worth_of_part(const seed_sale_block& m, int line, amount by_price) {
  const bool comes_back = m.at.shipped.quantity(line) < 0;
  return comes_back ? worth_coming_back(m, line, by_price) : worth_shipped(m, line, by_price);
}
