/*
 * Works out what a customer pays for a quantity of an item. rule_for picks the customer's rule,
 * and the caller hands it with a price code to price_of, which builds a price_table for the one
 * calculation. The table starts from a column, a quantity break or the cost, then applies the
 * rule, the discount of the terms and promotions, in that order. The price stays a fraction on the
 * way and is rounded at the end, unless the figures ask for cutting at each step. The table keeps
 * references to the figures and the item, so both must outlive it.
 */
#include "prices.h"

#include "modules/document/lines.h"
#include "modules/document/told_costs.h"
#include "tables/ar.h"
#include "tables/inventory.h"

namespace {

using item_text = inventory::text;

constexpr amount cent = quantity_one / money_one;

// A price with 4 decimals and whatever fraction is left.
struct exact_price {
  // The price is units / divisor, so thirds and discounts lose nothing until cut() or rounded().
  // The divisor must stay above 0, or is_above would turn round.
  wide_amount units, divisor = 1;

  bool is_above(const exact_price& other) const { return units * other.divisor > other.units * divisor; }
  bool is_of_cents() const { return units % (divisor * cent) == 0; }
  void take_off(amount discount) {
    units *= rate_one - discount;
    divisor *= rate_one;
  }
  // Drops what is below `unit` and never rounds up: 1.2399 cut to a cent is 1.23. The divisor is 1
  // again afterwards.
  void cut(wide_amount unit) { *this = {units / divisor / unit * unit}; }
  amount rounded() const { return rounded_quotient(units, divisor); }
};

// Either day may be missing.
bool is_within(std::uint16_t day, const char* first_text, const char* last_text) {
  const std::uint16_t first = date_text_to_day(first_text), last = date_text_to_day(last_text);
  return day >= first && (!last || day <= last);
}

// The item's price columns ----------------------------------------------------------------------------------

exact_price by_margin(amount cost, amount margin) {
  // The margin is a share of the price, not of the cost: 6.00 at 0.40 is 6.00 / 0.60 = 10.00. From
  // a margin of 1 on there is no such price, and 0 is returned.
  return margin < quantity_one ? exact_price{wide_amount{cost} * quantity_one, quantity_one - margin}
                               : exact_price{0};
}

amount standard_cost(const record_ptr& item) {
  return cost_with_parts(item.get(), [](const record_buffer* goods) {
    return fixed_int(goods, inventory::fixed::standard_cost);
  });
}

record_ptr category_of(const record_ptr& item) {
  return get::read(
      T_ITEM, get::find_exact(T_ITEM, inventory::index::number, text_in(item.get(), item_text::category)));
}

struct price_table {
  price_table(const price_terms&, const record_ptr& item, std::string code);

  exact_price price(amount quantity);  // a break that holds for a code without a column gives it its own
  exact_price for_customer(const price_terms&, const price_rule&, amount quantity);
  int column() const { return std::max(first, 1); }

  const price_figures& figures;
  const record_ptr& item;
  record_ptr category;  // the item that stands for it, where prices go by categories
  record_buffer* columns;
  std::string code;
  int first = 0, second = 0;  // columns with the code; 0: none

 private:
  exact_price from_cost(int column) const;
};

price_table::price_table(const price_terms& terms, const record_ptr& of_item, std::string price_code)
    : figures(terms.figures), item(of_item), code(std::move(price_code)) {
  if (terms.by_category || is_kind(item, inventory::kind::priced_by_category)) category = category_of(item);
  columns = category ? category.get() : item.get();
  if (code.empty()) {
    code = text_in(columns, item_text::price_code);
    first = 1;
  }
  // Finds up to two columns with the code: for B among A, B, C, B they are 2 and 4. An empty code
  // has taken column 1 already, so the search goes on from 2.
  for (int n = first + 1, count = occ_count(columns, item_text::price_code); n <= count && !second; ++n)
    if (text_in(columns, item_text::price_code, n) == code) (first ? second : first) = n;
}

exact_price price_table::from_cost(int column) const {
  const amount markup = number_in(columns, item_text::markup, column);
  const amount base = fixed_int(item.get(), inventory::fixed::base_price);
  if (!figures.from_cost) return {base};
  amount cost = fixed_int(item.get(), inventory::fixed::cost);
  if (cost <= 0) cost = standard_cost(item);
  const auto kind = fixed_int(columns, inventory::fixed::kind);
  // A markup above 1 multiplies the cost, any other is a share of the base price: 1.25 on a cost
  // of 4.03 makes 5.0375, cut to 5.03.
  if (kind & inventory::kind::markup_method)
    return {scaled_product(markup > quantity_one ? cost : base, markup, quantity_one) / cent * cent};
  if (!markup) return {base};
  if (kind & inventory::kind::base_times_markup) return {wide_amount{base} * markup, quantity_one};
  return by_margin(cost, markup);
}

exact_price price_table::price(amount quantity) {
  exact_price lowest{number_in(columns, item_text::price, column())};
  if (!lowest.units) lowest.units = number_in(columns, item_text::price, 1);
  if (!lowest.units) {
    lowest = from_cost(column());
    const exact_price other = second ? from_cost(second) : lowest;
    // A price of 0 means none, so it never wins as the lower one.
    if (other.units && (!lowest.units || lowest.is_above(other))) lowest = other;
  }
  // Noted before the loop, which sets `first` itself.
  const bool has_column = first;
  for (int n = 1, count = occ_count(columns, item_text::break_quantity); n <= count; ++n) {
    const amount from = number_in(columns, item_text::break_quantity, n) * cent;
    const exact_price offered{number_in(columns, item_text::price, n)};
    const std::string for_code = text_in(columns, item_text::price_code, n);
    if (!from || from > quantity || !offered.units || !lowest.is_above(offered)) continue;
    // Codes restrict the breaks only where the code has two columns.
    if (second && !for_code.empty() && for_code != code) continue;
    lowest = offered;
    // The last break taken becomes the column that is reported. With 5.00, 4.00 from 10 and 3.50
    // from 50 in columns 1 to 3, an unknown code gets column 2 for 20 pieces and 3 for 60.
    if (!has_column) first = n;
  }
  return lowest;
}

void take_promotion(const price_terms& terms, const record_buffer* r, exact_price& price) {
  const char *from = occ_text(r, item_text::promotion_from, 1), *to = occ_text(r, item_text::promotion_to, 1);
  const exact_price offered{number_in(r, item_text::promotion_price)};
  // Unlike a customer's rule, a promotion needs both of its days.
  if (*from && *to && offered.units && is_within(terms.day, from, to) && price.is_above(offered))
    price = offered;
}

void take_discount(const price_figures& figures, amount discount, exact_price& price) {
  // Asked before the discount is taken, which may itself leave fractions: 12.50 less 3 % is
  // 12.125, and becomes 12.12 only if it is to be of cents.
  const bool of_cents = figures.discounted == whole_cents::always ||
                        (figures.discounted == whole_cents::where_they_were && price.is_of_cents());
  price.take_off(discount);
  if (!figures.rounded) price.cut(of_cents ? cent : 1);
}

exact_price price_table::for_customer(const price_terms& terms, const price_rule& rule, amount quantity) {
  constexpr amount priced_by_margin = -1;
  // Needed even for an item priced by margin alone, as a break may set the column whose markup is
  // read next.
  exact_price p = price(quantity);
  const bool by_margin_alone = fixed_int(item.get(), inventory::fixed::cost) == priced_by_margin;
  if (by_margin_alone) p = by_margin(standard_cost(item), number_in(columns, item_text::markup, column()));
  if (!figures.rounded) p.cut(1);
  if (by_margin_alone) return p;

  if (rule.price) p = {*rule.price};
  if (rule.discount) {
    p.take_off(rule.discount);
    if (!figures.rounded) p.cut(cent);
  }
  // With whole_cents::always even a discount of 0 goes through, for the cut to cents.
  const bool discounted = terms.discount || figures.discounted == whole_cents::always;
  if (discounted && !is_kind(item, inventory::kind::no_discounts)) take_discount(figures, terms.discount, p);
  // Promotions come after the discounts and aren't reduced by them: 10.00 less 10 % is 9.00, so a
  // promotion at 9.20 changes nothing.
  take_promotion(terms, columns, p);
  if (category) take_promotion(terms, item.get(), p);
  return p;
}

}

static int rules_of(const record_buffer* customer) {
  // A rule may fill only one of the two fields, so the longer one tells how many there are.
  return std::max(occ_count_values(customer, ar::value::rule_item), occ_count(customer, ar::text::rule_kind));
}

static bool is_for_item(const record_buffer* customer, int rule, const record_ptr& item) {
  const std::string kind = text_in(customer, ar::text::rule_kind, rule);
  const auto matches = [&](int field) {
    return !text_match_wild(in_capitals(text_in(customer, ar::text::rule_pattern, rule)).c_str(),
                            in_capitals(text_in(item.get(), field)).c_str());
  };
  return kind == "C"   ? matches(item_text::category)
         : kind == "P" ? matches(item_text::product)
                       : occ_value(customer, ar::value::rule_item, rule) == head_of(item.get())->address;
}

bool rules_name_code(const record_buffer* customer, const record_ptr& item, const std::string& code) {
  if (!item) return false;
  const record_ptr category = category_of(item);  // "30 ROSES" have become some of each
  for (int n = rules_of(customer); n; --n)
    if (text_in(customer, ar::text::rule_price_code, n) == code &&
        (is_for_item(customer, n, item) || (category && is_for_item(customer, n, category))))
      return true;
  return false;
}

price_rule rule_for(const price_terms& terms, const record_ptr& item) {
  const record_buffer* r = terms.customer;
  // The first rule that holds and fits ends the search, even if a later one would be cheaper.
  for (int n = 1, last = rules_of(r); n <= last; ++n) {
    const bool holds = terms.figures.ignores_days || is_within(terms.day, occ_text(r, ar::text::rule_from, n),
                                                               occ_text(r, ar::text::rule_to, n));
    if (!holds || !is_for_item(r, n, item)) continue;
    price_rule rule{.price_code = text_in(r, ar::text::rule_price_code, n)};
    // The text is tested, not the number, so a price typed as 0 holds. An item without discounts
    // still gets a rule's price, but not its discount.
    if (!text_in(r, ar::text::rule_price, n).empty())
      rule.price = number_in(r, ar::text::rule_price, n);
    else if (!is_kind(item, inventory::kind::no_discounts))
      rule.discount = number_in(r, ar::text::rule_discount, n);
    return rule;
  }
  return {};
}

item_price price_of(const price_terms& terms, const record_ptr& item, const std::string& code,
                    amount quantity, const price_rule& rule) {
  price_table table(terms, item, code);
  // Must run before column() is asked below, since a break may change the column.
  const amount price = table.for_customer(terms, rule, quantity).rounded();
  return {item, std::move(table.category), table.column(), price};
}
