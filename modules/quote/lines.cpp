// The lines of a quotation, their costs and margins.
#include "customhooks/customhooks.h"
#include "modules/document/line_figures.h"
#include "quote.h"

constexpr amount whole = 10000;  // of a margin, in hundredths of a percent

// A kit costs what its components do.
static amount unit_cost(const quote_block& m, int line) {
  if (role_of(m, line) != kit_role::kit) return m.at.cost.number(line);
  wide_amount cost = 0;
  for (int n = line + 1, last = last_component(m, line); n <= last; ++n)
    cost += wide_amount{m.at.cost.number(n)} * m.at.ordered.quantity(n, quantity_one);
  return rounded_quotient(cost, ordered_quantity(m, line));
}

static std::string margin_text(amount price, amount cost) {
  return price ? std::to_string(scaled_product(price - cost, whole, price)) : "";
}

// A typed one stands there until there is a price.
static std::string margin_on(const quote_block& m, int line) {
  if (m.at.price.number(line)) return margin_text(m.at.price.number(line), unit_cost(m, line));
  const told_cost told = last_told_cost(line_figures_of(m), line);
  return told.by && told.by == m.at.margin ? std::to_string(told.figure) : "";
}

void add_up_quotation(document_block& b) {
  quote_block& m = quotation_of(b);
  add_up_screen(m);
  wide_amount cost = 0;
  for (int line = 1, last = last_line(m); line <= last; ++line) {
    if (role_of(m, line) == kit_role::kit) m.at.cost.put("", line);
    m.at.margin.put(margin_on(m, line), line);
    cost += wide_amount{m.at.cost.number(line)} * m.at.ordered.quantity(line, quantity_one);
  }
  const amount subtotal = m.at.total.number() - m.at.tax.number();
  const amount cents = rounded_quotient(cost, units_in_cent);
  m.own.total_margin.put(margin_text(subtotal, cents));
}

const sale_kind quotation_sale{
    .prices = quotation_figures,
    .charged = &sale_fields::ordered,
    .none_shows_one = true,
    .blank_is_taxed = true,
    .all_price_decimals = true,
    .settle = settle_order_line,
    .totals = [](sale_block& m) { add_up_quotation(m); },
};

// In whole cents.
static void price_by_cost(quote_block& m, amount share, int line) {
  m.at.price.put_number(
      scaled_product(unit_cost(m, line), whole, share) / price_units_in_cent * price_units_in_cent, line);
  settle_price(m, line);
}

static void cost_by_price(const quote_block& m, amount price, amount share, int line) {
  m.at.cost.put_number(scaled_product(price, share, whole), line);
  mark_cost_typed(m, m.at.item.link(line) != 0, line);
}

// The margin was emptied: the price is the one that was typed before it, or since, or else the usual one.
static void price_without_margin(quote_block& m, bool has_made_price, int line) {
  forget_agreed(m, m.at.price, line);
  if (role_of(m, line) != kit_role::none || charge_as_told(m, line)) return;
  if (m.at.item.link(line)) return price_again(m, line);
  if (!has_made_price) return;
  m.at.price.put("", line);
  settle_order_line(m, line);
}

// The price follows. Where no cost is known, that follows from the price. What is paid for with its kit has
// no price.
static void margin_typed(quote_block& m, int line) {
  const kit_role role = role_of(m, line);
  const told_cost before = note_typed_cost(line_figures_of(m), line);
  if (m.at.margin.empty(line)) {
    price_without_margin(m, before.by == m.at.margin, line);
    return add_up_quotation(m);
  }
  if (role == kit_role::included) return add_up_quotation(m);
  const field prices = role == kit_role::rolled_up ? m.at.component_price : m.at.price;
  const amount cost = unit_cost(m, line), price = prices.number(line);
  const amount rest = whole - m.at.margin.number(line);
  if (rest <= 0) forget_told(line_figures_of(m), line, {m.at.margin});
  if (!cost && price) {
    cost_by_price(m, price, rest, line);
  } else if (cost && rest > 0) {
    return price_by_cost(m, rest, line);
  }
  settle_order_line(m, line);
}

// A typed margin holds for the item that takes the place of a mistyped one, and for another quantity, which
// may come from goods that have cost otherwise.
static void keep_typed_margin(quote_block& m, int line) {
  const told_cost told = last_told_cost(line_figures_of(m), line);
  const amount share = told.by && told.by == m.at.margin ? whole - told.figure : 0;
  if (share <= 0 || role_of(m, line) == kit_role::included) return;
  if (unit_cost(m, line))
    price_by_cost(m, share, line);
  else
    price_again(m, line);
}

int quantity_field() {
  quote_block& m = quotation_block();
  const int line = current_pws()->curline;
  if (m.at.margin.is_current() && was_edited() && may_change(m)) {
    margin_typed(m, line);
    count_as_one(m, line);
  }
  if (m.at.margin.is_current()) return 0;
  const amount price = m.at.price.number(line);
  if (m.at.cost.is_current() && was_edited() && price) forget_told(line_figures_of(m), line, {m.at.margin});
  const told_cost told = last_told_cost(line_figures_of(m), line);
  if (m.at.price.is_current() && told.by == m.at.margin && price && !unit_cost(m, line))
    cost_by_price(m, price, whole - told.figure, line);  // it has waited for the price
  const bool is_typed = was_edited() && current_pws()->reqevent != field_event::delete_line;
  follow_column(m);
  if (is_typed) keep_typed_margin(m, line);
  return 0;
}

int inventory_field() {
  if (is_firm("ZEMLOT") && has_hook("inventory_quote_zemlot")) return run_hook("inventory_quote_zemlot");
  quote_block& m = quotation_block();
  const int line = current_pws()->curline;
  if (current_pws()->reqevent == field_event::delete_line) return quantity_field();
  if (!item_typed(m, line)) return 0;
  amount quantity = m.at.ordered.quantity(line, quantity_one);
  const mlDMA mistyped = former_item(m, line);
  found_item found = look_up_item(m, 0, quantity, line);
  if (!found.item) return 0;
  found.of = {};  // which piece or lot is sold shows when it is ordered
  const int last = take_item(m, found, line);
  if (charge_agreed_item(m, mistyped, 0, line)) add_up_quotation(m);
  keep_typed_margin(m, line);
  place_cursor(m, found.item, line, last);
  return 0;
}
