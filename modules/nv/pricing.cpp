// All that follows for a line from its item, its customer and its quantity: price, cost, tax, accounts.
//
// A price is found in this order. The price code names a column of the item; a column without a price works
// from the cost. A quantity break may lower it. Then the customer's rule for the item replaces or lowers it,
// and his discount on everything lowers it again. A promotion holds when it is lower still.
#include <optional>
#include "keyin/keyin.h"
#include "lines.h"
#include "rightskit/rightskit.h"
#include "tables/ar.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/name.h"
#include "tables/nv.h"

namespace {

using item_text = inventory::text;

// A price with 4 decimals and whatever fraction is left: it is rounded once, at the end.
struct exact_price {
  // The price is units / divisor. The divisor stays above zero, as it comes from quantity_one,
  // rate_one or a margin that is below quantity_one; is_above multiplies crosswise and relies on
  // that.
  wide_amount units, divisor = 1;

  bool is_above(const exact_price& other) const { return units * other.divisor > other.units * divisor; }
  // Nothing is rounded here: both numbers grow instead, even for a discount of 0, and a second
  // discount works on the exact rest of the first.
  void take_off(amount discount) { units *= rate_one - discount, divisor *= rate_one; }
  amount rounded() const { return rounded_quotient(units, divisor); }
};

// Either day may be missing.
bool is_within(std::uint16_t day, const char* first_text, const char* last_text) {
  // Both ends count as inside. A last day of 0 means no end, and a first day of 0 lets every day
  // pass, since days are unsigned.
  const std::uint16_t first = date_text_to_day(first_text), last = date_text_to_day(last_text);
  return day >= first && (!last || day <= last);
}

// The customer's rules --------------------------------------------------------------------------------------

struct price_rule {
  // Empty means that the rule names no price. A price of 0 that was written down is a price, and
  // replaces the one found.
  std::optional<amount> price;
  amount discount = 0;
  std::string price_code;
};

// The first rule that fits the item and the day wins, and later ones are not looked at. Without
// one, the result has no price, no discount and no code, which leaves the item's own price as it
// is.
price_rule rule_for(const nv_block& m, const record_ptr& item) {
  const record_ptr customers_name = get::read(T_NAME, m.at.customer.link());
  const record_ptr customer =
      get::read(T_CUSTOMER, occ_value(customers_name.get(), name::value::customer, 1));
  record_buffer* r = customer.get();
  // A rule by category or product may have no item, and a rule for one item may have no kind, so
  // the longer of the two lists gives the number of rules.
  const int rules = std::max(occ_count_values(r, ar::value::rule_item), occ_count(r, ar::text::rule_kind));
  for (int n = 1; n <= rules; ++n) {
    const std::string kind = text_in(r, ar::text::rule_kind, n);
    const auto matches = [&](int field) {
      return !text_match_wild(get::upper(text_in(r, ar::text::rule_pattern, n)).c_str(),
                              get::upper(text_in(item.get(), field)).c_str());
    };
    // "C" and "P" compare a pattern, in capitals on both sides. Any other kind, a blank one too,
    // is for one item and compares its address.
    const bool applies = kind == "C" ? matches(item_text::category)
                         : kind == "P"
                             ? matches(item_text::product)
                             : occ_value(r, ar::value::rule_item, n) == head_of(item.get())->address;
    if (!applies ||
        !is_within(m.at.date.day(), occ_text(r, ar::text::rule_from, n), occ_text(r, ar::text::rule_to, n)))
      continue;
    // The price code is kept beside a price or a discount. A written price shuts out the discount
    // of the same rule; an item that allows no discounts still takes the rule's price.
    price_rule rule{.price_code = text_in(r, ar::text::rule_price_code, n)};
    if (!text_in(r, ar::text::rule_price, n).empty())
      rule.price = number_in(r, ar::text::rule_price, n);
    else if (!is_kind(item, inventory::kind::no_discounts))
      rule.discount = number_in(r, ar::text::rule_discount, n);
    return rule;
  }
  return {};
}

// The item's price columns ----------------------------------------------------------------------------------

exact_price by_margin(amount cost, amount margin) {
  // The margin is a part of the price, not of the cost: a cost of 60.00 with a margin of 40% gives
  // 60 / 0.6 = 100.00. From 100% on there is no such price, and 0 keeps the divisor from becoming
  // zero or negative.
  return margin < quantity_one ? exact_price{wide_amount{cost} * quantity_one, quantity_one - margin}
                               : exact_price{0};
}

struct price_table {
  price_table(const nv_block&, const record_ptr& item, std::string code);

  exact_price price(amount quantity);  // a break that holds for a code without a column gives it its own
  exact_price for_customer(const nv_block&, const price_rule&, amount quantity);
  // With no column for the code this is the first one. The answer may change once price() has run,
  // so whoever needs the column of a break has to call price() before.
  int column() const { return std::max(first, 1); }

  // This is a reference, so the caller's record_ptr has to outlive the table.
  const record_ptr& item;
  record_ptr category;  // the item that stands for it, where prices go by categories
  // It points into the record held by category or by item, and owns nothing.
  record_buffer* columns;
  std::string code;
  int first = 0, second = 0;  // columns with the code; 0: none

 private:
  exact_price from_cost(int column) const;
};

price_table::price_table(const nv_block& m, const record_ptr& of_item, std::string price_code)
    : item(of_item), code(std::move(price_code)) {
  // If the category has no item of its own, category stays empty and the item's own columns are
  // used.
  if (m.category_pricing || is_kind(item, inventory::kind::priced_by_category))
    category = get::read(
        T_ITEM, get::find_exact(T_ITEM, inventory::index::number, text_in(item.get(), item_text::category)));
  columns = category ? category.get() : item.get();
  // An empty code stands for the first column and takes over its code, so the search below starts
  // at column 2 and looks for a second column with that code. With the code given and columns A,
  // B, A, "A" finds first = 1 and second = 3.
  if (code.empty()) code = text_in(columns, item_text::price_code), first = 1;
  for (int n = first + 1, count = occ_count(columns, item_text::price_code); n <= count && !second; ++n)
    if (text_in(columns, item_text::price_code, n) == code) (first ? second : first) = n;
}

// Markup and method come from the columns, which may be the category's, but base price and cost
// are those of the item itself.
exact_price price_table::from_cost(int column) const {
  constexpr amount cent = quantity_one / money_one;
  const amount markup = number_in(columns, item_text::markup, column);
  const amount base = fixed_int(item.get(), inventory::fixed::base_price);
  amount cost = fixed_int(item.get(), inventory::fixed::cost);
  // Zero and negative costs give way to the standard cost, which covers the -1 that for_customer
  // knows as a mark.
  if (cost <= 0) cost = fixed_int(item.get(), inventory::fixed::standard_cost);
  const auto kind = fixed_int(columns, inventory::fixed::kind);
  // A markup above 1 multiplies the cost, one up to 1 the base price: 1.5 on a cost of 10.00 gives
  // 15.00, while 0.8 on a base of 20.00 gives 16.00. Fractions of a cent are cut off.
  if (kind & inventory::kind::markup_method)
    return {scaled_product(markup > quantity_one ? cost : base, markup, quantity_one) / cent * cent};
  if (!markup) return {base};
  if (kind & inventory::kind::base_times_markup) return {wide_amount{base} * markup, quantity_one};
  return by_margin(cost, markup);
}

exact_price price_table::price(amount quantity) {
  exact_price lowest{number_in(columns, item_text::price, column())};
  // A column without a price borrows that of column 1 before the cost is used.
  if (!lowest.units) lowest.units = number_in(columns, item_text::price, 1);
  if (!lowest.units) {
    lowest = from_cost(column());
    const exact_price other = second ? from_cost(second) : lowest;
    // Where two columns share the code, the lower result holds, but a result of 0 does not count
    // as lower.
    if (other.units && (!lowest.units || lowest.is_above(other))) lowest = other;
  }
  // This is noted before the loop, because the loop may set `first`. Otherwise the first break
  // that holds would keep a later, lower one from giving its column.
  const bool has_column = first;
  for (int n = 1, count = occ_count(columns, item_text::break_quantity); n <= count; ++n) {
    const amount from = number_in(columns, item_text::break_quantity, n) * (quantity_one / money_one);
    const exact_price offered{number_in(columns, item_text::price, n)};
    const std::string for_code = text_in(columns, item_text::price_code, n);
    // The breaks need no order: of those reached by the quantity, the lowest price is left at the
    // end. A break without a quantity or price is passed over.
    if (!from || from > quantity || !offered.units || !lowest.is_above(offered)) continue;
    // Codes on breaks matter only where two columns share the wanted code. With "A" in columns 1
    // and 3, a break coded "B" in column 2 is skipped; with a single "A" it would hold.
    if (second && !for_code.empty() && for_code != code) continue;
    lowest = offered;
    if (!has_column) first = n;
  }
  return lowest;
}

void take_promotion(const nv_block& m, const record_buffer* r, exact_price& price) {
  const char *from = occ_text(r, item_text::promotion_from, 1), *to = occ_text(r, item_text::promotion_to, 1);
  const exact_price offered{number_in(r, item_text::promotion_price)};
  // Unlike a customer's rule, a promotion needs both days, and it can lower the price but not
  // raise it.
  if (*from && *to && offered.units && is_within(m.at.date.day(), from, to) && price.is_above(offered))
    price = offered;
}

exact_price price_table::for_customer(const nv_block& m, const price_rule& rule, amount quantity) {
  constexpr amount priced_by_margin = -1;
  // This runs before the way out below, since it may settle the column whose markup is read there.
  // An item marked as priced by margin gets neither rule, discounts nor promotion.
  exact_price p = price(quantity);
  if (fixed_int(item.get(), inventory::fixed::cost) == priced_by_margin)
    return by_margin(fixed_int(item.get(), inventory::fixed::standard_cost),
                     number_in(columns, item_text::markup, column()));
  if (rule.price) p = {*rule.price};
  // The discounts follow one another: 10% and then 5% off 100.00 leave 85.50, not 85.00. With a
  // price from the rule the first of them is 0.
  p.take_off(rule.discount);
  if (!is_kind(item, inventory::kind::no_discounts)) p.take_off(m.name_rate);
  // Promotions come after the discounts, so they are compared with what the customer would pay.
  // Where a category stands in, its promotion and the item's own are both tried.
  take_promotion(m, columns, p);
  if (category) take_promotion(m, item.get(), p);
  return p;
}

// Accounts --------------------------------------------------------------------------------------------------

// A centre counts only behind another one.
void take_centres(composite_account& a, const composite_account& from) {
  // The centres are taken as one block: once the first is set, nothing is added from later
  // sources. Until then the job is overwritten too, even by a source without centres.
  if (a.centres[0]) return;
  // From 5, 0, 7, 0 only the 5 is taken, as the 7 has an empty centre before it.
  for (int n = 0; n < 4; ++n) a.centres[n] = !n || a.centres[n - 1] ? from.centres[n] : 0;
  a.job = from.job;
}

composite_account pair_in(const record_buffer* item, int place) {
  return {occ_value(item, inventory::value::accounts, place),
          {occ_value(item, inventory::value::accounts, place + 1)}};
}

composite_account account_of_column(const price_table& table) {
  return {occ_value(table.columns, inventory::value::column_account, table.column()),
          {occ_value(table.columns, inventory::value::column_centre, table.column())}};
}

// Each part comes from the first that has it: the column, the item, the customer, the company.
composite_account sales_account(const nv_block& m, const price_table& table, mlDMA marks_centre) {
  composite_account a = account_of_column(table), company = m.default_line_account;
  // The centre of the marks takes the company's place, so it counts after those of the column, the
  // item and the last line.
  if (marks_centre) company.centres[0] = marks_centre;
  // Account and centres are filled separately, so the account may come from one source and the
  // centres from another.
  for (const composite_account& from :
       {pair_in(table.columns, inventory::accounts::sales), m.last_line_account, company}) {
    if (!a.account) a.account = from.account;
    take_centres(a, from);
  }
  return a;
}

// Costs and stock are booked to the centres of the sale, unless the item has its own.
void put_stock_account(const nv_block& m, field column, composite_account a, const composite_account& company,
                       int line) {
  if (company.account || company.centres[0] || m.last_line_account.centres[0]) {
    if (!a.account) a.account = company.account;
    // This reads the sales account that stands in the line, so price_for has to write that one
    // first.
    take_centres(a, m.at.sales_account.account(line));
    take_centres(a, m.last_line_account.centres[0] ? m.last_line_account : company);
  }
  if (!a.centres[0]) a.centres[0] = centre_of(marks_of(m, line));
  put_line_account(m, column, a, line);
}

// The line --------------------------------------------------------------------------------------------------

// A price that was typed before the item stays where the item has none.
void write_price(nv_block& m, const price_table& table, amount price, int line) {
  const nv_fields& at = m.at;
  const kit_role role = role_of(m, line);
  // A blank price in the column means none; a 0 written there is a price.
  const bool has_none = !price && text_in(table.columns, item_text::price, table.column()).empty();
  if (role == kit_role::rolled_up) {
    // The part's price is kept aside and its own price is emptied. The kit above is then added up
    // and calculated anew, so that it carries the new sum.
    at.component_price.put_number(price, line);
    clear_money(m, at.price, line);
    if (const int kit = kit_above(m, line)) roll_up_kit(m, kit), calculate_line(m, kit);
  } else if (role == kit_role::included || (role == kit_role::kit && has_none && !at.price.number(line))) {
    clear_money(m, at.price, line);
  } else if (nv_putup(m, price) || !at.price.number(line)) {
    // A price of 0 is written only where the line shows none, so it does not wipe out a typed one.
    put_price(m, price, line);
  }
}

// A tool that is sharpened may have its own price for that, in cents.
amount price_of_sharpening(const nv_block& m, int line) {
  const record_ptr serial = get::read(T_AUX, get::global.sharpening ? m.at.serial().link(line) : 0);
  return number_in(serial.get(), inventoryaux::text::pallet_quantity) * (quantity_one / money_one);
}

std::string price_code_of(const nv_block& m, const price_rule& rule, int line) {
  const field column = m.at.price_code;
  // The rule's code replaces the one in the line, except while that column is the current one. The
  // default fills only an empty line, and the text that stands there afterwards decides.
  if (!rule.price_code.empty() && !column.is_current()) column.put(rule.price_code, line);
  if (column.empty(line)) column.put(m.default_price_code, line);
  return column.text(line);
}

bool is_taxed(const price_table& table) {
  // Only "N" frees a column from tax, so a blank one is taxed. The flag is read from the item,
  // even if a category gives the columns.
  return text_in(table.columns, item_text::column_taxable, table.column()) != "N" &&
         !has_flag(table.item, inventory::flags::never_taxed);
}

void price_for(nv_block& m, const record_ptr& item, amount quantity, int line) {
  const nv_fields& at = m.at;
  const price_rule rule = rule_for(m, item);
  m.rule_discount = rule.discount;
  m.special_price = rule.price || !rule.price_code.empty();
  price_table table(m, item, price_code_of(m, rule, line));
  // The price comes before tax and accounts, because it may settle the column from which both are
  // read.
  const amount price = table.for_customer(m, rule, quantity).rounded();
  write_price(m, table, price ? price : price_of_sharpening(m, line), line);
  if (!current_pws()->has(flag::keep_description)) describe_line(m, item, line);
  {
    // The flag is meant for put_issue_cost alone, so the braces end its scope right after the
    // call.
    const flag_scope oldest(current_pws(), flag::first_entry_cost);
    put_issue_cost(m, line);
  }
  // Parts of a kit get neither a tax mark nor a sales account here, but their cost and stock
  // accounts are still written below.
  if (const kit_role role = role_of(m, line); role != kit_role::included && role != kit_role::rolled_up) {
    at.taxable.put(is_taxed(table) && m.default_taxable != 'N' ? "Y" : "N", line);
    put_line_account(m, at.sales_account, sales_account(m, table, centre_of(marks_of(m, line))), line);
  }
  put_stock_account(m, at.cost_account, pair_in(item.get(), inventory::accounts::cost),
                    m.default_cogs_account, line);
  put_stock_account(m, at.stock_account, pair_in(item.get(), inventory::accounts::inventory),
                    m.default_inventory_account, line);
}

}

// What the stored document took is out of the stock already and is counted as available again.
// With 3 on hand and 5 filed, raising the line to 7 passes, since 8 are there.
amount taken_already(const nv_block& m, int value, mlDMA record) {
  amount taken = 0;
  for (int n = 1, count = occ_count_values(m.working_record, value); n <= count; ++n)
    if (occ_value(m.working_record, value, n) == record)
      taken += quantity_of(occ_text(m.working_record, nv::text::shipped, n));
  return taken;
}

// A credit memo brings goods back.
void test_stock(nv_block& m, int line) {
  const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
  if (!item || m.credit_memo_terms || has_flag(item, inventory::flags::no_stock) ||
      is_kind(item, inventory::kind::no_stock_test))
    return;
  const amount available = on_hand(item.get()) + taken_already(m, nv::value::item, m.at.item.link(line));
  if (available >= ordered_quantity(m, line)) return;
  if (setting_is_on("STOP NEGATIVE INVENTORY")) {
    show_alert(
        say::refusal,
        "Insufficient quantity on hand\rCan't sell negative quantity\rQuantity Shipped will be adjusted");
    m.at.shipped.put_quantity(std::max<amount>(available, 0), line);
    // A price equal to the list price follows the smaller quantity, which may no longer reach a
    // break. Another price stays as agreed.
    if (m.at.price.number(line) == list_price(m, line, ordered_quantity(m, line)))
      put_money(m, m.at.price, list_price(m, line, available), line);
  } else if (get::global.company_flags & company_bit::check_stock && !current_pws()->has(flag::no_warnings)) {
    show_alert(say::warning, "Insufficient quantity on hand");
  } else {
    return;
  }
  unhelp();
}

// This asks for the price without changing the line: it takes the code that stands there, and does
// not write the code of a rule as price_for does.
amount list_price(const nv_block& m, int line, amount quantity) {
  const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
  if (!item) return 0;
  const exact_price price =
      price_table(m, item, m.at.price_code.text(line)).for_customer(m, rule_for(m, item), quantity);
  return in_document_currency(m, nv_putup(m, price.rounded()));
}

bool is_taxed(const nv_block& m, int line) {
  const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
  if (!item) return !is_freight(m.at, nullptr, line);
  price_table table(m, item, m.at.price_code.text(line));
  // The price itself is not needed; the call lets a quantity break settle the column that is_taxed
  // reads.
  table.price(ordered_quantity(m, line));
  return is_taxed(table);
}

composite_account column_account(const nv_block& m, const record_ptr& item, int line) {
  price_table table(m, item, m.at.price_code.text(line));
  table.price(ordered_quantity(m, line));
  return sales_account(m, table, 0);
}

void price_line(nv_block& m, int line) {
  // Both are reset before the item is looked up, so a line without an item does not keep the
  // values of the line priced before.
  m.rule_discount = m.special_price = false;
  const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
  if (!item) return;
  price_for(m, item, ordered_quantity(m, line), line);
  test_stock(m, line);
  settle_line(m, line);
}
