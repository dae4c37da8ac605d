// The lines of a sale: quantities, prices as the screen shows them, what a line says of its item, and where
// the cursor goes from there.
#include "alerts/alerts.h"
#include "get/get.h"
#include "keyin/keyin.h"
#include "modules/document/records.h"
#include "modules/document/told_figures.h"
#include "modules/document/typed.h"
#include "modules/selling/labels.h"
#include "orders.h"
#include "prices.h"
#include "prompt_entry.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/defaults.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/screen.h"

// When the screen opens -------------------------------------------------------------------------------------

// The price column follows the setting, whatever its screen says.
static void set_price_decimals(sale_block& m) {
  constexpr std::uint64_t two = field_flag::two_decimals, four = field_flag::four_decimals;
  char wanted[100];
  get_setting(m.system_defaults, 0, "UNIT PRICE DECIMALS", wanted);
  const std::uint64_t flags = action(m.at.price);
  // A swap is made only when the setting asks for the other number of decimals; with any answer
  // but 2 or 4 the field stays as its screen defines it.
  if ((*wanted == '4' && flags & two) || (*wanted == '2' && flags & four)) {
    const std::string picture = defined(m.at.price, screen::text::picture);
    // The picture has to change together with the flags. "###^##" gets two more signs and becomes
    // "###^####"; the other way its last two characters are cut off, so the decimals must stand at
    // its end.
    redefine(m.at.price, screen::text::picture,
             flags & two ? picture + "##" : picture.substr(0, picture.size() - 2));
    redefine(m.at.price, screen::text::flags, std::to_string(flags ^ (two | four)));
  }
  // Read afresh, after a swap as well, so that the figure agrees with what the field now does. A
  // field without either bit counts as one with quantity_decimals.
  m.price_decimals = action(m.at.price) & two ? money_decimals : quantity_decimals;
}

void start_sale(sale_block& m, const sale_kind& kind) {
  // Only the address is kept, so the kind has to live as long as the block. The fields must be
  // found before set_price_decimals runs, because it reads and redefines m.at.price.
  m.sale = &kind;
  find_fields(m.at, sale_labels);
  find_columns(m.at.columns);
  m.default_cogs_account = company_account(m, defaults::accounts::cost_of_sales);
  m.default_inventory_account = company_account(m, defaults::accounts::inventory);
  m.default_line_account = m.usual_line_account = company_account(m, defaults::accounts::sales);
  m.default_tax_rate = text_to_int64(company_text(m, defaults::settings::tax_rate).c_str());
  m.allow_order_summary = setting_is_on("ALLOW ORDER SUMMARY", -1);
  m.category_pricing = setting_is_on("CATEGORY PRICING", -1);
  m.own_salesman_only = m.own_salesman_only && setting_is_on("LSV", -1);
  if (kind.all_price_decimals)
    m.price_decimals = quantity_decimals;
  else
    set_price_decimals(m);
}

// Prices ----------------------------------------------------------------------------------------------------

amount price_in_record(const sale_block& m, amount shown_price) {
  return scaled_product(shown_price, units_in_shown_price(m), 1);
}

amount price_on_screen(const sale_block& m, amount stored_price) {
  // The way back loses what the screen can't show. With 100 units in the shown price, a stored
  // 123460 shows as 1235, and price_in_record makes 123500 of that.
  return rounded_quotient(stored_price, units_in_shown_price(m));
}

// A foreign price comes from all decimals of the one at home, not from the cents that are shown there.
void put_price(const sale_block& m, amount stored_price, int line) {
  put_home_money(m, m.at.price, price_on_screen(m, stored_price), line);
  if (current_pws()->has(flag::foreign_currency))
    m.at.price.put_number(price_on_screen(m, in_document_currency(m, stored_price)), line);
}

template <class Convert>
static void convert_prices(record_handle r, int field, Convert convert) {
  column prices(r, field);
  // Empty lines are passed over, since a converted one would turn into a price of 0 and no longer
  // look empty.
  for (int line = 1; line <= prices.lines(); ++line)
    if (!prices[line].empty()) prices.put_number(line, convert(prices.number(line)));
  prices.put_into(r, field);
}

void store_prices(const sale_block& m, record_buffer* r, int field) {
  // The field must still hold prices as the screen shows them. A second call on the same record
  // would scale them up again.
  convert_prices(r, field, [&](amount shown) { return price_in_record(m, shown); });
}

void show_prices(const sale_block& m) {
  convert_prices(0, m.at.price, [&](amount stored) { return price_on_screen(m, stored); });
}

amount charged_quantity(const sale_block& m, int line) {
  const amount quantity = (m.at.*m.sale->charged).quantity(line, quantity_one);
  return quantity || !m.sale->none_shows_one ? quantity : quantity_one;
}

// Goods that come back whole give back what was charged for them, to the cent.
amount amount_by_price(const sale_block& m, int line) {
  const amount price = m.at.price.number(line), quantity = charged_quantity(m, line);
  const auto charged = m.sale->charged_before ? m.sale->charged_before(m, line) : std::nullopt;
  // Price and quantity must both be the same as then. Three pieces sold for 10.00 at 3.33 give
  // back 10.00, where the product would be 9.99; two of them go on to the steps below.
  if (charged && charged->price == price && charged->quantity == quantity) return charged->total;
  const auto at_till = m.sale->amount_at_till ? m.sale->amount_at_till(m, line) : std::nullopt;
  if (at_till) return *at_till;
  return rounded_product(price_in_record(m, price), quantity, units_in_cent);
}

amount price_of_amount(const sale_block& m, amount total, amount quantity) {
  // Either function scales the total up to the last decimal of the price and divides it by the
  // quantity: 10.00 for 3 pieces gives 3.33 with two decimals and 3.3333 with four. The quantity
  // must not be 0, which calculate_line makes sure of.
  const auto figure = m.sale->prices.rounded ? rounded_product : scaled_product;
  return figure(total, units_in_cent / units_in_shown_price(m), quantity);
}

// An amount that stands is kept and the price follows it; whoever wants it the other way empties it first. A
// price that gives this very amount stays as it is.
void calculate_line(sale_block& m, int line) {
  const sale_fields& at = m.at;
  const amount quantity = charged_quantity(m, line), standing = at.line_amount.number(line),
               by_price = amount_by_price(m, line);
  // Say 4 pieces at 2.00 have a standing amount of 10.00: the product is 8.00, so the price
  // becomes 2.50. With the amount emptied, 8.00 is put there. Without a quantity there is nothing
  // to divide by, so the amount follows the price.
  if (!standing || !quantity)
    put_money_or_none(m, at.line_amount, by_price, line);
  else if (standing != by_price)
    put_money(m, at.price, price_of_amount(m, standing, quantity), line);
  if (!at.line_amount.empty(line) && at.taxable.empty(line)) mark_taxed(m, line);
}

// 0 where a clerk has typed them.
static std::vector<amount> usual_prices(const sale_block& m) {
  std::vector<amount> shown(last_line(m) + 1);
  for (int line = 1; line < std::ssize(shown); ++line)
    if (!has_typed_price(m, line) && !is_typed(m.at.line_amount, line)) shown[line] = m.at.price.number(line);
  return shown;
}

// The line costs what the order says, or the invoice that is credited. That may have had the wrong currency,
// too: once it is put right there, its figures hold here as well.
static void follow_told_price(sale_block& m, amount before, amount told_before, amount told, int line) {
  // The price moves only if it was a told one. If 5.00 was shown and told and 6.00 is told now,
  // 6.00 is put; if 4.50 was shown, it is the line's own price and stays.
  if (!before || !told || (before != told_before && before != told)) return;
  put_money(m, m.at.price, told, line);
  // The emptied amount lets calculate_line take the total charged before; a standing one would win
  // over the price.
  if (m.sale->charged_before && m.sale->charged_before(m, line)) clear_money(m, m.at.line_amount, line);
}

bool follow_rate_of_day(sale_block& m) {
  if (!current_pws()->has(flag::foreign_currency)) return false;
  // told is worked out under the date that stands now, told_before under the former one; wrong_day
  // lives only as long as the lambda runs.
  const std::vector<amount> before = usual_prices(m), told = told_prices(m), told_before = [&] {
    const former_text wrong_day(m.at.date);
    return told_prices(m);
  }();
  bool changed = false;
  for (int line = 1; line < std::ssize(told); ++line) {
    if (!told[line] || before[line] != told_before[line] || told[line] == told_before[line]) continue;
    // Asked before the new price is put, because amount_by_price reads the price on the screen. An
    // amount that didn't come from the price is left as it is.
    const bool is_by_price = m.at.line_amount.number(line) == amount_by_price(m, line);
    put_money(m, m.at.price, told[line], line);
    if (is_by_price) settle_line(m, line);
    changed = true;
  }
  return changed;
}

// Converted one by one, an amount may miss its price times the quantity by a cent, and a sum its amounts.
bool change_currency(sale_block& m, const std::function<void()>& choose, const std::vector<field>& foot) {
  // What is compared later has to be gathered in the old currency, before choose runs: the prices
  // shown, the prices told and which amounts came from their price.
  const std::vector<amount> before = usual_prices(m), told_before = told_prices(m);
  told_figures told;
  for (const field typed : foot) told.note(typed);
  std::vector<int> by_price;
  for (int line = last_line(m); line > 0; --line) {
    if (m.at.line_amount.number(line) == amount_by_price(m, line)) by_price.push_back(line);
    if (!has_typed_price(m, line) && !is_typed(m.at.line_amount, line)) continue;
    told.note(m.at.price, line);
    told.note(m.at.line_amount, line);
  }
  if (!told.change_currency(m, choose)) return false;
  const std::vector<amount> told_now = told_prices(m);
  for (int line = last_line(m); line > 0; --line)
    follow_told_price(m, before[line], told_before[line], told_now[line], line);
  forget_agreed_with_currency(m);
  for (const field sum : {m.at.subtotal, m.at.tax, m.at.total})
    if (std::ranges::find(foot, sum) == foot.end()) clear_money(m, sum);
  // An amount that stood would be kept by calculate_line and pull the price along. Emptied, it
  // comes out as the new price times the quantity.
  for (const int line : by_price) clear_money(m, m.at.line_amount, line);
  // From the first one on: what a memo gives back on a line is what those above have left of the sale.
  for (int line = 1; line < std::ssize(before); ++line)
    if (m.at.line_amount.empty(line)) calculate_line(m, line);
  for (int line = last_line(m); line > 0; --line) follow_price_with_cost(m, line);
  sum_up_hidden_lines(m);
  return true;
}

// Lines -----------------------------------------------------------------------------------------------------

amount ordered_quantity(const sale_block& m, int line) {
  // The quantity ordered comes first, then the one shipped, and one piece stands for 0: with
  // nothing ordered and 3 shipped it gives 3.
  const amount quantity = m.at.ordered.quantity(line, m.at.shipped.quantity(line));
  return quantity ? quantity : quantity_one;
}

void put_quantities(const sale_block& m, amount quantity, int line) {
  m.at.ordered.put_quantity(quantity, line);
  m.at.shipped.put_quantity(quantity, line);
}

static composite_account usual_account(const sale_block& m, int line) {
  if (const record_ptr item = get::read(T_ITEM, m.at.item.link(line))) return column_account(m, item, line);
  return m.last_line_account.account ? m.last_line_account : m.default_line_account;
}

void put_default_account(const sale_block& m, int line) {
  composite_account a = m.at.sales_account.account(line);
  if (a.account) return;
  const composite_account usual = usual_account(m, line);
  if (a == composite_account{})
    a = usual;
  else
    a.account = usual.account;  // a job was typed alone
  put_line_account(m, m.at.sales_account, a, line);
}

bool has_code_by_rule(const sale_block& m, int line) {
  const field code = m.at.price_code;
  if (code.empty(line) || how_agreed(code, line) == agreed::by_clerk) return false;
  const record_ptr customer = customer_record(m.at.customer.link());
  return rules_name_code(customer.get(), get::read(T_ITEM, m.at.item.link(line)), code.text(line));
}

// A tool that is sharpened is sold once more each time, so its quantity runs below 0.
std::string times_sharpened(const record_ptr& serial) {
  // Counted in whole pieces. With 0 left it has been sold once and gives 1; at -2 it gives 3.
  const amount left = fixed_int(serial.get(), inventoryaux::fixed::quantity) / quantity_one;
  return ", Times Sharpened = " + std::to_string(1 - left);
}

std::string usual_description(const sale_block& m, const record_ptr& item, int line) {
  std::string text = text_in(item.get(), inventory::text::description);
  if (text.empty()) return text;
  const marks of = marks_of(m, line);
  const std::pair<mlDMA, const char*> named[] = {{of.serial, "SERIAL IN DESCRIPTION"},
                                                 {of.lot, "LOT IN DESCRIPTION"},
                                                 {of.location, "LOCATION IN DESCRIPTION"}};
  for (const auto& [mark, setting] : named) {
    const record_ptr r = get::read(T_AUX, mark);
    // A mark is left out when it has no record or when its setting begins with N.
    if (!r || get::setting_begins(setting, 'N')) continue;
    const std::string words = text_in(r.get(), inventoryaux::text::description);
    text += ", " + (words.empty() ? text_in(r.get(), inventoryaux::text::number) : words);
    if (mark == of.serial && get::global.sharpening) text += times_sharpened(r);
  }
  // Cut only at the end, so a long item text can push the marks out.
  return text.substr(0, longest_description);
}

void describe_line(const sale_block& m, const record_ptr& item, int line) {
  const std::string text = usual_description(m, item, line);
  if (!text.empty()) m.at.description.put(text, line);
}

void put_issue_cost(const sale_block& m, int line) {
  if (!m.at.cost && !m.at.cost_account) return;  // an order has no costs
  // invmod gets the addresses of these variables, so they are copies; whatever it does with them,
  // the line keeps its own.
  mlDMA item = m.at.item.link(line);
  marks of = marks_of(m, line);
  amount quantity = -ordered_quantity(m, line), cost = 0;
  amount price = in_home_currency(m, price_in_record(m, m.at.price.number(line)));
  {
    // Both flags hold for this block only, so the notice and the writes below run without them.
    const flag_scope inquiry(current_pws(), flag::cost_inquiry),
        oldest(current_pws(), flag::first_entry_cost);
    const std::uint32_t rule = costing_rule(m) | (is_component(m, line) ? stock_rule::whole_kit : 0);
    invmod(rule, &item, &of.serial, &of.lot, &of.location, &quantity, nullptr, nullptr, &cost, nullptr,
           &price, 0);
  }
  if (cost && role_of(m, line) == kit_role::kit) {
    show_notice(
        "Kit has a cost which will NOT be used.\xFE"
        "Cost of individual items will be used.",
        0, 0, 1);
    cost = 0;
  }
  put_home_money(m, m.at.cost, cost, line);
  mark_cost_typed(m, false, line);
}

// After the item --------------------------------------------------------------------------------------------

bool needs_stock(const record_ptr& item) {
  return item && !has_flag(item, inventory::flags::no_stock) &&
         !is_kind(item, inventory::kind::no_stock_test);
}

bool stock_suffices(const sale_block& m, int line, amount taken) {
  const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
  // What is taken comes on top of what is on hand. With 2 on hand and 3 taken, an order of 5
  // suffices and one of 6 doesn't.
  return !needs_stock(item) || on_hand(item.get()) + taken >= ordered_quantity(m, line);
}

void warn_of_stock() {
  if (!(get::global.company_flags & company_bit::check_stock) || current_pws()->has(flag::no_warnings))
    return;
  show_alert(alert::plain, "Insufficient quantity on hand");
  unhelp();
}

void test_stock(sale_block& m, int line) {
  if (m.sale->test_stock)
    m.sale->test_stock(m, line);
  else if (!stock_suffices(m, line))
    warn_of_stock();
}

// The number of such a component has a wildcard.
bool is_left_open(const sale_block& m, int line) {
  return m.at.item.text(line).find_first_of("*?") != std::string::npos;
}

bool is_entered(field at) {
  const prompt_entry* p = at ? current_pws()->entry(at) : nullptr;
  return p && !(p->flags & (prompt_flag::display_only | prompt_flag::hidden));
}

bool is_at_till(const sale_block& m) { return is_entered(m.at.line_discount); }

void place_cursor(const sale_block& m, const record_ptr& item, int line, int last) {
  const sale_fields& at = m.at;
  if (!moves_on()) return;
  for (int component = line + 1; component <= last; ++component)
    if (is_left_open(m, component)) return at.item.go(component);
  // Lines of a kit aren't sent to an empty price or account, which may rightly be empty there. An
  // item with price_required still gets the cursor on its price.
  const bool is_charged = role_of(m, line) == kit_role::none;
  if ((is_charged && !at.price.number(line)) || has_flag(item, inventory::flags::price_required))
    at.price.go(line);
  else if (at.description.empty(line) || is_kind(item, inventory::kind::description_required))
    at.description.go(line);
  else if (is_charged && !at.sales_account.link(line) && is_entered(at.sales_account))
    at.sales_account.go(line);
  else if (get::global.company_flags & company_bit::line_entry)
    at.price.go(line);
  else
    current_pws()->curline = static_cast<std::int16_t>(last);
}

// What is typed there would else take the place of a component.
void go_on_below(sale_block& m) {
  const PWS* task = current_pws();
  const std::string column = task->request_text;
  const int line = task->curline;
  if (moves_on() && !task->has(flag::jump) && role_of(m, line) == kit_role::kit)
    labelled(column.c_str()).go(last_component(m, line) + 1);
  else
    call_export("screen", "go_on", column.c_str());
}
