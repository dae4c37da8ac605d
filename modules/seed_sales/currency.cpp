// Another currency for a seed sale that has its lines already. What a clerk has typed was told in the
// document's currency, whichever that turns out to be. What the program has proposed is worth the same in each.
#include <cmath>
#include "corekit/corekit.h"
#include "credited_lines.h"
#include "forex/forex.h"
#include "grkit/line_worth.h"
#include "modules/document/told_figures.h"
#include "modules/document/typed.h"
#include "orders.h"
#include "sums.h"

std::string shown_currency() {
  const PWS* const task = current_pws();
  return task->has(flag::foreign_currency) ? task->fx_code : "";
}

namespace {

// The price on the screen has been converted, and rounded. The exact one is still in the former currency.
void convert_exact_price(const seed_sale_block& m, const std::string& former, int line) {
  const amount cents =
      in_home_currency(m, 1) + in_document_currency(m, 1) + 1;  // that rounding can have cost
  const amount price = m.at.price.number(line);
  amount exact = m.at.exact_price.number(line);
  if (!price || holds(price, exact)) return;
  if (!exact && former.empty()) exact = m.at.price.behind(1).number(line);  // the price in the company's
  if (!exact) return;
  if (!former.empty()) fx_convert(m.database, m.at.date.day(), former.c_str(), &exact, fx::to_home);
  const amount rounding = in_home_currency(m, 1) + 1;
  if (std::abs(in_home_currency(m, price) - rounded_quotient(exact, exact_units)) > rounding) return;
  put_exact_home_price(m, exact, line);
  if (follows_above(m, line)) return;
  const amount by_price = worth_at_price(m, m.at.shipped.quantity(line, quantity_one), line),
               worth = worth_of_part(m, line, by_price);
  if (std::abs(m.at.amount.number(line) - worth) <= cents) put_money_or_none(m, m.at.amount, worth, line);
  renew_lines_below(m, line);
}

// What the order says of the line, or the invoice on which the seed was sold.
amount told_before(const seed_sale_block& m, int line) {
  const bool comes_back = m.at.credited.link() && m.at.shipped.quantity(line) < 0;
  if (comes_back) return charged_before(m, line).price;
  const amount price = price_in_order(m, line);
  return price ? price : price_typed_in_order(m, line);
}

void put_worth_at_price(const seed_sale_block& m, int line) {
  const amount by_price = worth_at_price(m, m.at.shipped.quantity(line, quantity_one), line);
  put_money_or_none(m, m.at.amount, worth_of_part(m, line, by_price), line);
}

// Prices, amounts, costs and taxes that a clerk has typed on the lines, or on the order or invoice from which
// they come: its currency was wrong, too, and is put right there already.
class told_on_lines {
 public:
  explicit told_on_lines(const seed_sale_block& sale) : m(sale) {
    for (int line = 1; line <= last_line(m); ++line) {
      for (const field f : {m.at.unit_cost, m.at.vat})
        if (is_typed(f, line)) others.note(f, line);
      const bool is_told_here = is_typed(m.at.price, line) || is_typed(m.at.amount, line);
      prices.push_back({line, exact_price(m, line), is_told_here});
      if (is_told_here) others.note(m.at.amount, line);
    }
  }
  void put() const {
    for (const auto& [line, price, is_told_here] : prices) {
      const amount converted = exact_price(m, line);
      if (!is_told_here && (price == converted || !is_same(price, told_before(m, line)))) continue;
      put_exact_price(m, price, line);
      follow_price(m, line, converted);
      if (!is_told_here) put_worth_at_price(m, line);
    }
    others.put(m);
  }

 private:
  const seed_sale_block& m;
  struct told_price {
    int line;
    amount exact;
    bool is_told_here;
  };
  std::vector<told_price> prices;
  told_figures others;
};

}

bool change_currency(seed_sale_block& m, const std::function<void()>& choose) {
  const std::string former = shown_currency();
  const std::vector<int> mixes = mixes_at_parts(m);
  const told_on_lines told(m);
  choose();
  if (shown_currency() == former) return false;
  m.typed_over.forget();
  for (int line = m.at.price.lines(); line; --line) convert_exact_price(m, former, line);
  told.put();
  settle_mixes(m, mixes);
  return true;
}

bool follow_rate_of_orders(const seed_sale_block& m) {
  if (!current_pws()->has(flag::foreign_currency)) return false;
  const auto told = [&m] {
    std::vector<amount> prices(last_line(m) + 1);
    for (int line = 1; line < std::ssize(prices); ++line) prices[line] = told_before(m, line);
    return prices;
  };
  const std::vector<int> mixes = mixes_at_parts(m);
  const std::vector<amount> now = told(), before = [&] {
    const former_text wrong_day(m.at.date);
    return told();
  }();
  bool changed = false;
  for (int line = last_line(m); line; --line) {  // upwards: discounts go by the item above them
    const amount price = exact_price(m, line);
    const bool is_told = price && std::abs(price - before[line]) <= exact_units;
    if (!is_told || !now[line] || now[line] == before[line] || is_typed(m.at.amount, line)) continue;
    put_exact_price(m, now[line], line);
    follow_price(m, line, price);
    put_worth_at_price(m, line);
    changed = true;
  }
  if (changed) settle_mixes(m, mixes);
  return changed;
}
