// Orders and quotations on the screen: their lines and sums, and the way into the record and back.
#include <set>
#include <utility>

#include "accounts.h"
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "levycalc/levycalc.h"
#include "modules/document/finding.h"
#include "modules/document/line_figures.h"
#include "modules/document/order_lines.h"
#include "orders.h"
#include "tables/ar.h"
#include "tables/defaults.h"
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/name.h"

// Sums ------------------------------------------------------------------------------------------------------

void add_up_screen(sale_block& m) {
  const order_sums sums = add_up(lines_on_screen(m), m.tax_rate, m.sale->blank_is_taxed);
  put_money(m, m.at.subtotal, sums.subtotal);
  put_money(m, m.at.tax, sums.tax);
  put_money(m, m.at.total, sums.total);
}

void settle_order_line(sale_block& m, int line) {
  // With the amount emptied, calculate_line works it out from the price; a standing one would be
  // kept and change the price instead. While line_busy is set the totals wait for the caller, as
  // in follow_column, which adds up once at its end.
  clear_money(m, m.at.line_amount, line);
  calculate_line(m, line);
  if (!m.line_busy) m.sale->totals(m);
}

// What is typed ---------------------------------------------------------------------------------------------

// What is still to be shipped changes by as much as is ordered.
static void ordered_typed(sale_block& m, int line) {
  const sale_fields& at = m.at;
  const bool sells = at.item.link(line) || at.price.number(line);
  if (sells && at.ordered.empty(line)) at.ordered.put_quantity(quantity_one, line);
  tidy_quantity(at.ordered, line);
  const amount before = quantity_of(current_pws()->before_text), now = at.ordered.quantity(line);
  note_agreed_quantity(m, line);
  // With 5 ordered before and 8 now, the change of 3 goes on to what is still to be shipped.
  // follow_quantity gets one piece for a former 0, since the line counted as one until then.
  if (now != before) follow_ordered(shown_order_of(m), before, line);
  follow_quantity(m, line, before ? before : quantity_one);
  if (role_of(m, line) == kit_role::rolled_up) roll_up_from(m, line);
  settle_line(m, line);
  charge_agreed_quantity(m, line);
  charge_as_told(m, line);
}

static void open_typed(sale_block& m, int line) {
  const shown_order order = shown_order_of(m);
  tidy_open(order, line);
  // Absolute values make the test hold for returns with negative quantities, too. With 5 ordered
  // and 3 delivered, a 3 typed here makes 6 and gives the alert. It is a warning only: the
  // quantity stays.
  if (was_edited() && !is_abandoned() &&
      std::abs(m.at.shipped.quantity(line) + delivered_of(order, line)) >
          std::abs(m.at.ordered.quantity(line, quantity_one)))
    show_alert(alert::plain, "More is to be shipped than was ordered");
  if (role_of(m, line) == kit_role::kit) scale_components(m, line, ordered_quantity(m, line));
}

// An invoice finds the cost of an item by itself, and takes that of all else as it stands.
static void quoted_cost_typed(sale_block& m, int line) {
  if (m.at.item.link(line)) cost_typed(m, line);
}

void count_as_one(const sale_block& m, int line) {
  const sale_fields& at = m.at;
  if (at.line_amount.number(line) && at.ordered.empty(line) && at.shipped.empty(line))
    put_quantities(m, quantity_one, line);
}

void follow_column(sale_block& m) {
  constexpr struct {
    field sale_fields::*typed;
    void (*follow)(sale_block&, int line);
  } columns[] = {{&sale_fields::ordered, ordered_typed},
                 {&sale_fields::shipped, open_typed},
                 {&sale_fields::description, description_typed},
                 {&sale_fields::price_code, price_code_typed},
                 {&sale_fields::price, price_typed},
                 {&sale_fields::taxable, taxable_typed},
                 {&sale_fields::cost, quoted_cost_typed},
                 {&sale_fields::line_amount, amount_typed}};
  const PWS* task = current_pws();
  const int line = task->curline;
  if (!may_change(m)) return;
  // Holds back the totals that settle_order_line would add up at each step; they are added up once
  // at the end, after the mark is taken away.
  m.line_busy = true;
  // A deleted line is dealt with first and follows no column. Otherwise a column is followed if
  // the task isn't marked as changed, or if the cell was edited and the line isn't refused.
  if (is_in_lines(m) && task->reqevent == field_event::delete_line)
    line_deleted(m, line);
  else if (!task->has(flag::changed) || (was_edited() && !(is_in_lines(m) && refuses_line(m, line))))
    for (const auto& c : columns)
      if ((m.at.*c.typed).is_current()) {
        c.follow(m, line);
        count_as_one(m, line);
        break;  // the cursor may stand on the next one by now
      }
  sum_up_hidden_lines(m);
  m.line_busy = false;
  m.sale->totals(m);
}

void put_terms(const sale_block& m, const std::string& code) { m.at.terms.put(terms_in_words(code)); }

std::string typed_terms(const sale_block& m) { return is_typed(m.at.terms) ? m.at.terms.text() : ""; }

record_ptr agreed_with_customer(const sale_block& m) {
  record_ptr order = get::read(T_ORDER, m.sale->made_from ? m.sale->made_from(m).link() : 0);
  // Callers get null without an order and also with one for another customer, so that what was
  // agreed with someone else isn't applied here.
  const bool is_his = occ_value(order.get(), ko::value::customer, 1) == m.at.customer.link();
  return is_his ? std::move(order) : nullptr;
}

std::string usual_terms(const sale_block& m) {
  const std::string agreed = text_in(agreed_with_customer(m).get(), ko::text::terms);
  const record_ptr customer = customer_record(m.at.customer.link());
  return agreed.empty() ? terms_code_of(m, customer.get()) : agreed;
}

static typed_cells typed_in_head(const sale_block& m) {
  return typed_cells({m.at.terms, m.at.salesman, m.at.ship_to, m.at.ship_via});
}

void fill_order_head(const sale_block& m, const record_buffer* customer) {
  // The steps go by rank, each overwriting the one before: what the customer usually has, then
  // what the order says, then what a clerk has typed, which is why that is noted first. For a
  // customer who pays cash only, the terms are put once more at the end, over typed ones as well.
  const typed_cells typed = typed_in_head(m);
  put_terms(m, usual_terms(m));
  put_name(m.at.ship_to, occ_value(customer, ar::value::ship_to, 1));
  put_name(m.at.salesman, occ_value(customer, ar::value::salesman, 1));
  m.at.ship_via.put(text_in(customer, ar::text::ship_via));
  if (const record_ptr quotation = agreed_with_customer(m)) {
    for (const auto& [to, from] :
         {std::pair{m.at.ship_to, ko::value::ship_to}, {m.at.salesman, ko::value::salesman}})
      if (const mlDMA agreed = occ_value(quotation.get(), from, 1)) put_name(to, agreed);
    if (const std::string via = text_in(quotation.get(), ko::text::ship_via); !via.empty())
      m.at.ship_via.put(via);
  }
  typed.put();
  if (pays_cash_only(customer)) put_terms(m, terms_code_of(m, customer));
}

bool empty_order_head(const sale_block& m) {
  // Only a new document with a customer is emptied; false tells that nothing was touched. The
  // company's usual terms and way of shipping are put in, and typed cells come back at the end.
  if (m.doc_address || !m.at.customer.link()) return false;
  forget_own_place(m);
  const typed_cells typed = typed_in_head(m);
  put_terms(m, company_text(m, defaults::settings::sales_terms));
  m.at.ship_to.clear();
  m.at.salesman.clear();
  m.at.ship_via.put(company_text(m, defaults::settings::ship_via));
  typed.put();
  return true;
}

// The record ------------------------------------------------------------------------------------------------

void store_order(const filing& f, const sale_block& m) {
  record_buffer* order = f.record.get();
  // The order still holds its prices as shown at this point and gets them scaled up here, once.
  // lines_of reads the order further down, so prices and amounts must be in it by then.
  store_prices(m, order, ko::text::unit_price);
  if (!f.foreign) {
    column(f.screen.get(), m.at.line_amount).put_into(order, ko::text::line_amount);
    lines_of(order).amounts.put_into(order, ko::text::line_amount);
  }
  store_accounts(sales_orders, f, m.at.sales_account);
  put_account_in(order, ko::value::account, m.at.receivable_account.in(f.screen.get()).account());
}

static void show_receivable_account(const sale_block& m) {
  m.at.receivable_account.put_account(account_in(m.working_record, ko::value::account));
}

void show_head_again(const sale_block& m, const record_buffer* customer) {
  fill_order_head(m, customer);
  show_stored(m, {m.at.one_time_name, m.at.ship_to, m.at.salesman, m.at.ship_via, m.at.terms});
  const field account = m.at.receivable_account;
  if (!is_typed(account) && !is_emptied(account)) show_receivable_account(m);
}

// A quotation's price may have more decimals than the order shows: it stays worth what was offered.
static void show_amounts(const sale_block& m) {
  const order_lines lines = lines_of(m.working_record);
  column amounts = lines.amounts;
  // A remainder means that the stored price has decimals the screen can't show. At two decimals
  // 1.2345 shows as 1.23; for 1000 pieces the offer is worth 1234.50, where the shown price would
  // give 1230.00.
  for (int line = 1; line <= lines.prices.lines(); ++line)
    if (lines.prices.number(line) % units_in_shown_price(m)) amounts.put_number(line, worth_of(lines, line));
  amounts.put_into(0, m.at.line_amount);
}

void show_order(sale_block& m) {
  // The prices come as the record has them and must be scaled down before any line is calculated.
  // show_amounts runs ahead of calculate_line, which then keeps the amounts that stand and works
  // out the empty ones.
  show_prices(m);
  show_accounts(sales_orders, m.working_record, m.at.sales_account);
  show_receivable_account(m);
  show_amounts(m);
  for (int line = last_line(m); line; --line) calculate_line(m, line);
  take_account_above(m, last_line(m) + 1);
}

int line_on_order(const sale_block& m, const record_buffer* order, int line) {
  return line_numbered(sales_orders, order, m.at.order_line.number(line));
}

static kit_role role_on(const record_buffer* order, int line) {
  return role_in(flags_from_text(text_in(order, ko::text::kit_code, line).c_str()));
}

// None of a kit's components has a price of its own, nor does the kit add them up.
static bool has_one_price(const record_buffer* order, int line) {
  const kit_role role = role_on(order, line);
  return role == kit_role::none || (role == kit_role::kit && role_on(order, line + 1) == kit_role::included);
}

// That names another item than stands here, and what was typed for it into the column. 0: it doesn't.
static int line_with_other_item(const sale_block& m, const record_buffer* order, int line,
                                const char* column) {
  const int own = line_on_order(m, order, line);
  // All three must hold: another item, something typed for it in this column, and a single price
  // on both sides, since a kit priced by its components can't be matched with one figure.
  const bool is_other = occ_value(order, ko::value::item, own) != m.at.item.link(line),
             is_typed = tells_typed(text_in(order, ko::text::lines_typed, own), column),
             have_one_price = has_one_price(m, line) && has_one_price(order, own);
  return is_other && is_typed && have_one_price ? own : 0;
}

std::vector<int> lines_agreed_for(const sale_block& m, int line, const record_buffer* order,
                                  const order_lines& told) {
  const auto off = [&](int from) {
    return std::abs(price_on_screen(m, told.prices.number(from)) - m.at.price.number(line));
  };
  const auto says_the_same = [&](int from) {
    return occ_value(order, ko::value::item, from) == m.at.item.link(line) &&
           text_in(order, ko::text::description, from) == m.at.description.text(line);
  };
  // A line that came from the order is compared with that one alone, any other with all of them.
  // Only on a filed document may the item differ, if its price was typed on the order.
  const int own = line_on_order(m, order, line),
            meant = m.doc_address ? line_with_other_item(m, order, line, "UP") : 0;
  std::vector<int> lines;
  for (int from = own ? own : 1, last = own ? own : told.prices.lines(); from <= last; ++from)
    if ((from == meant || says_the_same(from)) && off(from) <= 1) lines.push_back(from);
  std::ranges::stable_sort(lines, {}, off);
  return lines;
}

void charge_as_agreed(sale_block& m, const order_lines& told, int from, int line) {
  const amount worth = worth_of(told, from);
  if (!worth || worth == m.at.line_amount.number(line)) return;
  put_money(m, m.at.line_amount, worth, line);
  calculate_line(m, line);
}

bool is_in_orders_currency(const record_buffer* order) {
  const PWS* task = current_pws();
  return task->has(flag::foreign_currency) && text_in(order, ko::text::currency) == task->fx_code;
}

// A price that a clerk has typed there also holds for the wrong customer or item, which he is about to put
// right.
std::vector<amount> told_prices(const sale_block& m) {
  const record_ptr order = get::read(T_ORDER, m.sale->made_from ? m.sale->made_from(m).link() : 0);
  const bool is_his = agreed_with_customer(m) != nullptr;
  const open_lines ordered(sales_orders, order.get());
  // An order in the currency of the document gives its foreign price, which no rate changes; from
  // any other the home price is converted, so it moves with the rate.
  const bool foreign = is_in_orders_currency(order.get());
  std::vector<amount> told(last_line(m) + 1);
  for (int line = 1; line < std::ssize(told); ++line) {
    // What was charged before outranks the order. The order's line counts if customer and item are
    // still the same, or if its price was typed there. Otherwise the entry stays 0, which callers
    // read as nothing told.
    const auto charged = m.sale->charged_before ? m.sale->charged_before(m, line) : std::nullopt;
    const int from = ordered.line_numbered(m.at.order_line.number(line));
    if (charged)
      told[line] = charged->price;
    else if (from && ((is_his && ordered.goods[from].item == m.at.item.link(line)) ||
                      tells_typed(text_in(order.get(), ko::text::lines_typed, from), "UP")))
      told[line] = price_on_screen(
          m, foreign ? number_in(order.get(), ko::text::foreign_price, from)
                     : in_document_currency(m, number_in(order.get(), ko::text::unit_price, from)));
  }
  return told;
}

// In the order's own currency it is what the customer was told, whatever the rate is today.
bool put_agreed_price(const sale_block& m, const record_buffer* order, int from, int line) {
  // A foreign price of 0 counts as none, and the home price is used. That one is tested for empty
  // text and not for 0, so goods agreed to be free stay free.
  const amount told = is_in_orders_currency(order) ? number_in(order, ko::text::foreign_price, from) : 0;
  if (told)
    put_money(m, m.at.price, price_on_screen(m, told), line);
  else if (!text_in(order, ko::text::unit_price, from).empty())
    put_price(m, number_in(order, ko::text::unit_price, from), line);
  else
    return false;
  return true;
}

mlDMA former_item(const sale_block& m, int line) {
  return m.item_refused.where && m.item_refused.line == line ? refused_item : m.at.item.link(line);
}

// Two items may have been mixed up, on the order as on a filed document: what that says for one of them was
// meant for the other.
static bool has_or_was_meant_for(const sale_block& m, const record_buffer* order, mlDMA item, int line) {
  if (m.at.item.link(line) == item) return true;
  const int meant = m.doc_address ? line_on_order(m, order, line) : 0;
  return meant && occ_value(order, ko::value::item, meant) == item;
}

// Those of the order that have brought the other lines here.
static std::set<int> brought_beside(const sale_block& m, const record_buffer* order, int line) {
  const open_lines ordered(sales_orders, order);
  std::set<int> brought;
  for (int n = last_line(m); n; --n)
    if (n != line) brought.insert(ordered.line_numbered(m.at.order_line.number(n)));
  return brought;
}

// The line that has brought this one, if it has the item. Else the same line or another one that has it,
// unless all of them stand on other lines here. 0: none.
static int line_with_item(const sale_block& m, const record_buffer* order, mlDMA item, int line) {
  constexpr int items = ko::value::item;
  const int brought_by = line_on_order(m, order, line);
  if (!item)
    return line_with_words(sales_orders, order, m.at.description.text(line), brought_by ? brought_by : line);
  if (brought_by && occ_value(order, items, brought_by) == item) return brought_by;
  int missing = 0;
  for (int n = occ_count_values(order, items); n; --n) missing += occ_value(order, items, n) == item;
  for (int n = last_line(m); n; --n) missing -= n != line && has_or_was_meant_for(m, order, item, n);
  if (missing <= 0) return 0;
  const int usual = occ_value(order, items, line) == item ? line : occ_locate_value(order, items, item);
  const std::set<int> brought = brought_beside(m, order, line);
  // The usual place may already have brought another line here. Then the first free one with the
  // item is taken, and only if there is none the usual one after all.
  if (!brought.contains(usual)) return usual;
  for (int from = 1, last = occ_count_values(order, items); from <= last; ++from)
    if (occ_value(order, items, from) == item && !brought.contains(from)) return from;
  return usual;
}

// The order, and which of its lines a mistyped item was put right to. 0: none, or one of a kit that has no
// price of its own.
struct agreed_line_of {
  agreed_line_of(const sale_block& m, mlDMA address, mlDMA former, int line) {
    const mlDMA item = m.at.item.link(line);
    if (!former || former == item) return;
    order = get::read(T_ORDER, address);
    from = order ? line_with_item(m, order.get(), item, line) : 0;
    if (!from) return;
    const kit_role role = role_of(m, line);
    // A kit must have its price on itself both here and on the order, and the two lines must play
    // the same part; otherwise the figure of one can't stand for the other.
    const bool is_priced =
        role == kit_role::none || (role == kit_role::kit && role_of(m, line + 1) == kit_role::included &&
                                   role_on(order.get(), from + 1) == kit_role::included);
    if (!is_priced || role_on(order.get(), from) != role) from = 0;
  }
  // May be read even though from is 0, so callers have to go by from.
  record_ptr order;
  int from = 0;
};

static bool is_agreed_with_customer(const sale_block& m, const agreed_line_of& agreed) {
  return agreed.from && occ_value(agreed.order.get(), ko::value::customer, 1) == m.at.customer.link();
}

static void take_agreed_mark(const sale_block& m, const agreed_line_of& agreed, int line) {
  const std::string taxed = text_in(agreed.order.get(), ko::text::taxable, agreed.from);
  if (!taxed.empty() && !is_typed(m.at.taxable, line)) m.at.taxable.put(taxed, line);
  if (is_quotation(agreed.order.get())) keep_untaxed(m, line);
}

static void take_agreed_account(const sale_block& m, const agreed_line_of& agreed, int line) {
  const composite_account account = order_account(sales_orders, agreed.order.get(), agreed.from);
  if (account.account && !is_typed(m.at.sales_account, line))
    put_typed_account(m, {m.at.sales_account, line, account, false});
}

static void take_agreed_words(const sale_block& m, const agreed_line_of& agreed, int line) {
  const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
  const std::string words = text_in(agreed.order.get(), ko::text::description, agreed.from);
  // Words that are just the item's own description tell nothing special and are left out, so the
  // description that stands here, perhaps with its serial number, isn't replaced.
  const bool are_own = !words.empty() && words != text_in(item.get(), inventory::text::description);
  if (are_own && !is_typed(m.at.description, line)) m.at.description.put(words, line);
}

// On a filed invoice the order's item was wrong, too: what was typed for it there is meant for the right one.
static void take_what_was_meant(const sale_block& m, agreed_line_of& agreed, int line, const char* column) {
  const int wrong = m.doc_address ? line_with_other_item(m, agreed.order.get(), line, column) : 0;
  if (wrong) agreed.from = wrong;
}

bool take_agreed_terms(sale_block& m, mlDMA address, mlDMA former, int line) {
  constexpr std::pair<const char*, decltype(&take_agreed_mark)> terms[] = {
      {"TX", take_agreed_mark}, {"DS", take_agreed_words}, {"AC", take_agreed_account}};
  agreed_line_of agreed(m, address, former, line);
  const int with_item = agreed.from;
  bool has_some = false;
  for (const auto& [column, take] : terms) {
    // take_what_was_meant may have moved from to another line for the column before, so each
    // column starts again from the line with the item.
    agreed.from = with_item;
    take_what_was_meant(m, agreed, line, column);
    if (!is_agreed_with_customer(m, agreed)) continue;
    take(m, agreed, line);
    has_some = true;
  }
  return has_some;
}

void follow_order_where_emptied(const sale_block& m, field column, int line) {
  const mlDMA address = m.sale->made_from ? m.sale->made_from(m).link() : 0;
  if (!m.at.item.link(line)) return;
  // refused_item is passed as the former item so that agreed_line_of doesn't stop at its first
  // test, as it would with the item that stands here. Any column but taxable is then taken as the
  // account.
  const agreed_line_of agreed(m, address, refused_item, line);
  if (!is_agreed_with_customer(m, agreed)) return;
  (column == m.at.taxable ? take_agreed_mark : take_agreed_account)(m, agreed, line);
}

void follow_exemption_since(const sale_block& m, const record_buffer* order) {
  // The exemption is looked up for the day of the order, not for today. It counts only if the
  // order wasn't taxed all the same, going by its tax marks and by which cells were typed.
  const tax_of_day then =
      sales_tax_on(day_in(order, ko::fixed::date), m.database, m.at.customer.link(), m.at.ship_to.link());
  const bool was_exempt = then.is_exempt && !was_taxed_when_ordered(column(order, ko::text::taxable),
                                                                    column(order, ko::text::lines_typed));
  follow_exemption(m, was_exempt ? 'N' : 'Y');
}

std::string price_of_ordered_item(const sale_block& m, int line) {
  const record_ptr order =
      get::read(T_ORDER, m.sale->made_from && !m.doc_address ? m.sale->made_from(m).link() : 0);
  // Speaks only where the order's line names another item at a typed price, and not on a filed
  // document, for which no order is read. A price of 12.50 gives "The quote has A100 at 12.50."
  const int from = line_with_other_item(m, order.get(), line, "UP");
  const mlDMA item = occ_value(order.get(), ko::value::item, from);
  if (!from || !item) return "";
  const amount price = price_on_screen(m, number_in(order.get(), ko::text::unit_price, from));
  return (is_quotation(order.get()) ? "The quote has " : "The order has ") + get::number_of(T_ITEM, item) +
         " at " +
         get::trimmed(
             get::pictured(m.price_decimals == money_decimals ? "###,###^##" : "###,###^####", price)) +
         '.';
}

bool charge_agreed_price(sale_block& m, mlDMA address, mlDMA former, int line) {
  agreed_line_of agreed(m, address, former, line);
  take_what_was_meant(m, agreed, line, "UP");
  if (!agreed.from || !put_agreed_price(m, agreed.order.get(), agreed.from, line)) return false;
  const std::string code = text_in(agreed.order.get(), ko::text::price_code, agreed.from);
  if (!code.empty() && how_agreed(m.at.price_code, line) != agreed::by_clerk) m.at.price_code.put(code, line);
  mark_agreed(m.at.price, line, agreed::by_document);
  settle_line(m, line);
  const bool on_order = m.sale->charged == &sale_fields::ordered;
  // store_order files the screen's amounts only in home money, and they belong to the quantity
  // ordered. So this is for sales charged by that quantity and not in a foreign currency.
  if (on_order && !current_pws()->has(flag::foreign_currency)) {
    order_lines told = lines_of(agreed.order.get());
    // The order's line is cut to the quantity on the screen before its worth is taken. This comes
    // after settle_line, so that the agreed amount replaces the calculated one.
    take_part(told, agreed.from, m.at.ordered.text(line), 0);
    charge_as_agreed(m, told, agreed.from, line);
  }
  return true;
}

void sell_as_agreed(sale_block& m, const std::vector<int>& listed) {
  const record_ptr order = agreed_with_customer(m);
  if (!order) return;
  const mlDMA address = head_of(order.get())->address;
  // The former state is put back at the end, so that a caller who is already busy stays so and
  // adds up by himself.
  const bool busy = std::exchange(m.line_busy, true);
  for (int line = last_line(m); line > 0; --line) {
    const int from = line_on_order(m, order.get(), line);
    if (!from || occ_value(order.get(), ko::value::item, from) != m.at.item.link(line)) continue;
    // The item is the one ordered, so refused_item has to stand as the former one; otherwise
    // agreed_line_of would see no change and find nothing. Terms go to each line that still
    // matches, the price only to those listed.
    take_agreed_terms(m, address, refused_item, line);
    if (how_agreed(m.at.price_code, line) != agreed::by_clerk)
      m.at.price_code.put(text_in(order.get(), ko::text::price_code, from), line);
    if (std::ranges::count(listed, line)) charge_agreed_price(m, address, refused_item, line);
  }
  m.line_busy = busy;
  follow_exemption_since(m, order.get());
}

void print_order(sale_block& m) {
  // Nothing is printed while the screen may differ from what is filed.
  if (m.changed || !current_pws()->filed_state)
    show_alert(alert::plain, "File it first");
  else
    run_print({0, "prt185", nullptr});
}

std::vector<std::string> order_row(const sale_block& m, record_buffer* order) {
  const record_ptr customer = read_of(m.database, T_NAME, occ_value(order, ko::value::customer, 1));
  // The one-time name stands in where no customer record is found.
  return {short_date(day_in(order, ko::fixed::date)), text_in(order, ko::text::number),
          customer ? text_in(customer.get(), name::text::name) : text_in(order, ko::text::one_time_name),
          text_in(order, ko::text::description),
          get::trimmed(get::pictured("###,###,###,###^##", total_of(order).total))};
}
