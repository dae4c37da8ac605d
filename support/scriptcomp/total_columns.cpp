// Orders keep quantities and prices, payments what their lines pay, items what is left of each purchase.
// Programs ask for the amounts and totals of these as columns all the same. An order's are before tax, and in
// the company's currency.
#include <cmath>
#include <numeric>
#include "bookkit/bookkit.h"
#include "bookkit/order_worth.h"
#include "fixed_amount.h"
#include "get/get.h"
#include "grkit/lot_moves.h"
#include "grkit/prices.h"
#include "program.h"
#include "slotio/items.h"
#include "tables/bq.h"
#include "tables/cd.h"
#include "tables/cr.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/ko.h"
#include "tables/lot.h"
#include "tables/seed_order.h"
#include "tables/seed_purchase_order.h"
#include "tables/tj.h"
#include "tables/variety.h"
#include "textops/textops.h"

// A line without a quantity counts once.
static std::vector<amount> extended(const record_buffer* order, int quantities, int prices, int typed,
                                    amount (*worth_of)(amount, amount, amount) = ordered_worth) {
  std::vector<amount> worths;
  // The prices decide how many lines there are; a quantity beyond the last price is left out.
  for (int line = 1, count = occ_count(order, prices); line <= count; ++line) {
    const std::string told = text_in(order, quantities, line);
    const amount quantity =
        told.empty() ? quantity_one : std::llround(num_text_to_double(told.c_str()) * quantity_one);
    worths.push_back(worth_of(number_in(order, prices, line), quantity, number_in(order, typed, line)));
  }
  return worths;
}

// These amounts are still in the order's currency; of_sale converts them.
static std::vector<amount> told_in_currency(const record_buffer* order) {
  return seed_mode() ? worths_in_its_currency(order)
                     : extended(order, ko::text::ordered, ko::text::foreign_price, ko::text::foreign_amount);
}

// A customer owes what he was told in his currency, which the prices at home don't make to the cent. Each
// line is worth what it adds to the sum, and that is rounded once.
static std::vector<amount> of_sale(const record_buffer* order) {
  // Without a rate the order is in the company's currency, and its own prices are used.
  const amount rate =
      number_in(order, seed_mode() ? seed_order::text::exchange_rate : ko::text::exchange_rate);
  if (!rate)
    return seed_mode() ? worths_of_order(order)
                       : extended(order, ko::text::ordered, ko::text::unit_price, ko::text::line_amount);
  std::vector<amount> worths = told_in_currency(order);
  // `told` is the sum so far in his currency, `before` the same sum converted and rounded. Three
  // lines of 1 cent at a rate of 0.4 bring the converted sum to 0, 1 and 1, so they are worth 0, 1
  // and 0. Rounded one by one they would all be 0, though the whole is 1.
  amount told = 0, before = 0;
  for (amount& worth : worths) {
    told += worth;
    worth = rounded_product(told, rate, rate_one) - before;
    before += worth;
  }
  return worths;
}

static std::vector<amount> of_purchase(const record_buffer* order) {
  using seed = seed_purchase_order::text;
  // One set of field numbers serves both kinds of purchase orders, which holds only while these
  // agree.
  static_assert(seed::ordered == bq::text::ordered && seed::unit_cost == bq::text::unit_cost);
  return extended(order, bq::text::ordered, bq::text::unit_cost, bq::text::line_amount, purchase_worth);
}

// Works out all lines to give one, since in a sale a line's worth depends on those before it.
// Lines count from 1, and one past the last is worth 0.
template <auto worths_of>
static zex_value line_amount(zex_program&, const record_buffer* order, int line) {
  const std::vector<amount> worths = worths_of(order);
  return line <= static_cast<int>(worths.size()) ? worths[line - 1] : 0;
}

// Adds up the same worths that line_amount shows, so the total always agrees with its lines.
template <auto worths_of>
static zex_value total(zex_program&, const record_buffer* order, int) {
  const std::vector<amount> worths = worths_of(order);
  // The start value sets the type that the sum is kept in; a plain 0 would make it an int.
  return std::accumulate(worths.begin(), worths.end(), amount{0});
}

// What has passed through the bank. `side` is 1 for receipts: discounts are debits there.
template <int side>
static zex_value paid(zex_program& p, const record_buffer* payment, int) {
  // The fields of receipts are used for payments too, so their numbers must be the same.
  static_assert(cd::text::applied == cr::text::applied &&
                cd::text::discount_posting == cr::text::discount_posting);
  const record_buffer* const journal = linked_record(p, occ_value(payment, cr::value::journal, 1));
  amount total = 0;
  for (int line = occ_count(payment, cr::text::applied); line; --line) {
    // The number of the journal's line that holds the discount; 0 means there was none.
    const auto discount = static_cast<int>(number_in(payment, cr::text::discount_posting, line));
    total += number_in(payment, cr::text::applied, line);
    // With 100 applied, a receipt's discount stands in the journal as 2 and a payment's as -2.
    // Times `side` both are 2, which leaves 98.
    if (discount > 0) total -= side * number_in(journal, tj::text::amount, discount);
  }
  return total;
}

// Seed items keep their stock in a field of their own; for others on_hand works it out.
static zex_value stock(zex_program&, const record_buffer* item, int) {
  return seed_mode() ? fixed_int(item, variety::fixed::stock) : on_hand(item);
}

// The books round once for all entries: each is worth what it adds to that.
static zex_value entry_value(zex_program&, const record_buffer* item, int entry) {
  // Costs and quantities are parallel lists, so both must move on together, one item for each
  // entry.
  const char *cost = occ_text(item, inventory::text::stock_cost, 1),
             *quantity = occ_text(item, inventory::text::stock, 1);
  // Counts in parts of a cent and starts from the left-over, which thereby falls to the first
  // entry. The wide type has room for the products of cost and quantity.
  wide_amount sum = number_in(item, inventory::text::stock_left_over);
  amount before = 0, value = 0;
  // Runs from the first entry up to the one asked for, as its value depends on the rounded sum
  // before it. Three entries of 1.6 cents bring the sum to 2, 3 and 5, so they are worth 2, 1 and
  // 2. Entry 0 is worth 0, and so is one past the end of the lists.
  for (int n = 0; n < entry; ++n) {
    before = value;
    if (cost && quantity) sum += wide_amount{text_to_int64(cost)} * text_to_int64(quantity);
    value = rounded_quotient(sum, units_in_cent);
    cost = cost ? list_next(cost) : nullptr;
    quantity = quantity ? list_next(quantity) : nullptr;
  }
  return value - before;
}

static zex_value marked(zex_program&, const record_buffer* mark, int) { return mark_count(mark); }

static zex_value value_of_stock(zex_program&, const record_buffer* item, int) { return stock_value(item); }

// This total takes the worth of a stock and isn't the template above, which needs its function
// named.
static zex_value value_of_lot(zex_program&, const record_buffer* lot, int) {
  return total(worth_of_stock(seed_goods(lot)));
}

// Gives the column that works out such an amount, or nothing if the table has none by that name.
// Both names are compared as they are and so must come in capitals.
std::optional<column> find_total_column(const std::string& table, const std::string& name) {
  const bool is_sale = table == "KO";
  // The field handed over is one that repeats with the lines where there is a value for each, and
  // the record's number where there is one for the whole.
  const auto derived = [](int lines_of, auto derive) {
    return column{column::derived, lines_of, 0, zex_type::doubleint, true, derive};
  };
  if (name == "SUBTOTAL" && is_sale) return derived(ko::text::number, total<of_sale>);
  if (name == "TOTAL" && table == "BQ") return derived(bq::text::number, total<of_purchase>);
  if (name == "TOTAL" && table == "CR") return derived(cr::text::number, paid<1>);
  if (name == "TOTAL" && table == "CD") return derived(cd::text::number, paid<-1>);
  if (name == "ON HAND" && table == "INVENTORY") return derived(inventory::text::number, stock);
  if (name == "ON HAND" && table == "INVENTORYAUX") return derived(inventoryaux::text::number, marked);
  // With seeds, INVENTORY has neither of these two columns, and the search ends empty.
  if (table == "INVENTORY" && !seed_mode()) {
    if (name == "ON HAND VALUE") return derived(inventory::text::number, value_of_stock);
    if (name == "STOCK VALUE") return derived(inventory::text::stock, entry_value);
  }
  if (name == "ON HAND VALUE" && table == "LOT") return derived(lot::text::number, value_of_lot);
  if (name == "AMOUNT" && is_sale)
    return derived(seed_mode() ? seed_order::text::unit_price : ko::text::unit_price, line_amount<of_sale>);
  if (name == "AMOUNT" && table == "BQ") return derived(bq::text::unit_cost, line_amount<of_purchase>);
  return {};
}
