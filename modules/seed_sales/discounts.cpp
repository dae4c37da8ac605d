// Discounts of a variety: lines of their own, below the line that they lower.
#include <cstdlib>
#include <numeric>
#include <utility>
#include "alerts/alerts.h"
#include "customer.h"
#include "grkit/line_worth.h"
#include "modules/document/centres.h"
#include "modules/document/finding.h"
#include "modules/document/records.h"
#include "modules/selling/selling.h"
#include "orders.h"
#include "screen/screen.h"
#include "sums.h"
#include "tables/variety.h"

namespace {

// Gives the occurrence number of the discount whose name stands as the line's description, or 0
// for no variety, an empty description or other words. The search runs from the last name down, so
// of two equal names the later one counts.
int type_of(const seed_sale_block& m, const record_buffer* variety, int line) {
  const std::string text = m.at.description.text(line);
  int n = !variety || text.empty() ? 0 : occ_count(variety, variety::text::discount_name);
  while (n && text != text_in(variety, variety::text::discount_name, n)) --n;
  return n;
}

// Invoices tie the two with a number; on orders the name tells.
bool is_discount_of(const seed_sale_block& m, const record_buffer* variety, int item, int line) {
  // A line with an item of its own starts a new group of lines, whatever its description says.
  if (m.at.item.link(line)) return false;
  const std::string group = m.at.group.text(line);
  // Once a line has a number, its words no longer matter: a discount that was renamed still
  // belongs to its item.
  return group.empty() ? type_of(m, variety, line) != 0 : group == m.at.group.text(item);
}

// Stops at the first line that isn't a discount, even if more follow below words; discounts_of
// looks past those. Without any discount it gives the line itself.
int last_discount(const seed_sale_block& m, const record_buffer* variety, int line) {
  int last = line;
  while (is_discount_of(m, variety, line, last + 1)) ++last;
  return last;
}

// Words that somebody has put between them, or an empty line, belong to the item, too.
std::vector<int> discounts_of(const seed_sale_block& m, int item) {
  std::vector<int> all;
  const record_ptr variety = get::read(T_ITEM, m.at.item.link(item));
  const auto is_words = [&](int line) {
    return !m.at.item.link(line) && m.at.price.empty(line) && m.at.shipped.empty(line);
  };
  // Without a variety the end is 0, so nothing is searched and the list stays empty.
  for (int line = item + 1, last = variety ? last_line(m) : 0; line <= last; ++line)
    if (is_discount_of(m, variety.get(), item, line))
      all.push_back(line);
    else if (!is_words(line))
      break;
  return all;
}

// The number of the item's line, or the next that no other line has.
void tie_to_item(const seed_sale_block& m, int item, int line) {
  if (m.at.group && m.at.group.empty(item)) {
    const column groups(0, m.at.group);
    int number = item;
    while (std::ranges::count(groups.texts, std::to_string(number))) ++number;
    m.at.group.put(std::to_string(number), item);
  }
  m.at.group.put(m.at.group.text(item), line);
}

// Those that don't stand there already.
std::vector<int> discounts_left(const seed_sale_block& m, const record_buffer* variety, int line, int last) {
  // Collects occurrence numbers of the variety, not lines. An occurrence without a name counts as
  // standing, so it is never offered.
  std::vector<int> left;
  for (int n = 1; n <= occ_count(variety, variety::text::discount_name); ++n) {
    const std::string name = text_in(variety, variety::text::discount_name, n);
    bool stands = name.empty();
    for (int at = line + 1; at <= last; ++at) stands |= m.at.description.text(at) == name;
    if (!stands) left.push_back(n);
  }
  return left;
}

// 0: none
int choose_discount(const record_buffer* variety, const std::vector<int>& left) {
  if (left.empty()) return 0;
  // A variety that has just one discount needs no list. If it has several, the list comes up even
  // when a single one is left.
  if (occ_count(variety, variety::text::discount_name) == 1) return left[0];
  get::row_list list("Discounts", "", {{"Discount Type", 200}});
  for (const int n : left) list.add(n, {text_in(variety, variety::text::discount_name, n)});
  return static_cast<int>(list.choose());
}

// The sale's own centre goes before that of the variety. If the variety names no account for this
// type, the sale's discount account serves as it is and neither centre is used.
composite_account account_of(const seed_sale_block& m, const record_buffer* variety, int type) {
  const mlDMA account = occ_value(variety, variety::value::discount, type),
              centre =
                  m.first_centre ? m.first_centre : occ_value(variety, variety::value::discount_centre, type);
  return account ? composite_account{account, {centre}} : m.discount_account;
}

// The exact price is what one unit costs by now, with the discounts above taken off.
void add_discount(const seed_sale_block& m, const record_buffer* variety, int type, amount price, int item,
                  int above) {
  // A rate goes before a sum. The sum is first brought to the unit by which the item is sold, then
  // to the document's currency. The result is put as a negative price: a tenth off 50.00 makes a
  // line at -5.00.
  const amount rate = number_in(variety, variety::text::discount_rate, type),
               sum = number_in(variety, variety::text::discount_amount, type),
               off = rate ? rounded_product(price, rate, rate_one)
                          : in_document_currency(m, exact_sum_for(m, sum, item));
  insert_discount(m, item, above + 1, text_in(variety, variety::text::discount_name, type), -off,
                  masked_account(account_of(m, variety, type), m.account_mask));
}

}

// The line above must be the item or one of its discounts, as the end user and both quantities are
// taken from there. The item must stand above the new line, or its number would no longer hold
// after the insertion.
void insert_discount(const seed_sale_block& m, int item, int line, const std::string& name, amount price,
                     const composite_account& account) {
  const seed_sale_fields& at = m.at;
  const int above = line - 1;
  insert_line(m, line);
  tie_to_item(m, item, line);
  at.end_user.put_linked(at.end_user.text(above), at.end_user.link(above), line);
  at.ordered.put(at.ordered.text(above), line);
  at.shipped.put(at.shipped.text(above), line);
  at.unit.put("E", line);
  at.description.put(name, line);
  at.taxable.put("N", line);
  // Price and shipped quantity have to be in place before the amount is worked out from them.
  put_exact_price(m, price, line);
  put_money(m, at.amount, worth_at_price(m, at.shipped.quantity(line), line), line);
  at.account.put_account(account, line);
}

// Climbs to the nearest line with an item and asks whether this line is among its discounts. An
// item's own line gives false, since the search starts below it, and so does a line with no item
// above.
bool is_discount(const seed_sale_block& m, int line) {
  int item = line;
  while (item && !m.at.item.link(item)) --item;
  return item && std::ranges::count(discounts_of(m, item), line);
}

int last_discount(const seed_sale_block& m, int line) {
  return last_discount(m, get::read(T_ITEM, m.at.item.link(line)).get(), line);
}

// An item that was ordered but has no price sends the cursor to its price. Otherwise it goes past
// the discounts to the next line; without discounts it is left where it is.
void go_on_behind_item(const seed_sale_block& m, int line, int last) {
  if (!moves_on()) return;
  if (!m.at.price.number(line) && !m.at.ordered.empty(line))
    m.at.price.go(line);
  else if (last != line)
    m.at.ordered.go(last + 1);
}

// Gives the last line that belongs to the item, so that the caller can go on behind it. Goods that
// come back on a credit take another way, before any question is asked.
int offer_discounts(seed_sale_block& m, int line) {
  if (m.at.credited.link() && m.at.shipped.quantity(line) < 0) return take_discounts_back(m, line);
  const record_ptr variety = get::read(T_ITEM, m.at.item.link(line));
  int last = last_discount(m, variety.get(), line);
  const bool has_more = variety && !discounts_left(m, variety.get(), line, last).empty() &&
                        !list_shares_item(occ_text(variety.get(), variety::text::classes, 1), "NDS");
  // Without a price or a shipped quantity there is nothing to lower.
  if (!has_more || !m.at.price.number(line) || m.at.shipped.empty(line) || current_pws()->has(flag::driven))
    return last;
  if (!ask_yes_no(message::about_record, "Calculate a discount for this item")) return last;
  while (const int type = choose_discount(variety.get(), discounts_left(m, variety.get(), line, last))) {
    // The prices of the discounts are negative, so the sum is what is left. At 50.00 with 5.00
    // off, the next tenth is 4.50, not 5.00.
    amount price = 0;
    for (int at = line; at <= last; ++at) price += exact_price(m, at);
    // The old last line goes in as the one above; afterwards the new discount is the last.
    add_discount(m, variety.get(), type, price, line, last++);
    m.kind->totals(m);
    redisplay();
    if (occ_count(variety.get(), variety::text::discount_name) == 1) break;
  }
  return last;
}

// Their item goes.
void drop_discounts(const seed_sale_block& m, int line) {
  const std::vector<int> all = discounts_of(m, line);
  for (auto discount = all.rbegin(); discount != all.rend(); ++discount) remove_line(m, *discount);
}

// The copy stands right below the first one, above its discounts. Each gets its own:
//
//   item, copy, A, B    ->    item, A, B, copy, A, B
void copy_discounts(seed_sale_block& m) {
  // The mark is cleared at once, so a second call for the same copy does nothing.
  const int item = std::exchange(m.copied_line, 0), copy = item + 1;
  if (!item || !m.changed || !m.at.item.link(copy)) return;
  const int last = last_discount(m, copy);
  if (last == copy) return price_lines(m, copy);
  // Going upwards keeps the numbers of the lines still to be copied. Item 1, copy 2, A 3, B 4
  // become item, copy, A, A, B, B.
  for (int line = last; line > copy; --line) copy_line(m, line);
  std::vector<int> lines(item);
  std::iota(lines.begin(), lines.end(), 1);
  // The first of each pair goes to the item, the second to the copy. With copy 2 and last 4 that
  // is 3 and 5, then the copy itself, then 4 and 6: the order is 1, 3, 5, 2, 4, 6.
  for (int line = copy + 1; line <= last; ++line) lines.push_back(2 * line - copy - 1);
  lines.push_back(copy);
  for (int line = copy + 1; line <= last; ++line) lines.push_back(2 * line - copy);
  reorder_lines(m, lines);
  const int copy_now = last;
  // With the first item's number still there, the discounts of both would count as one group.
  // Emptied, it makes tie_to_item find a new one.
  m.at.group.put("", copy_now);
  for (int line = copy_now + 1; line <= std::ssize(lines); ++line) tie_to_item(m, copy_now, line);
  price_lines(m, copy_now);
  redisplay();
}

// Brings the code "C" of the discounts, and of a mix's parts, into line with the item. It works
// both ways: the code is added when the item is called off and dropped when it no longer is.
void follow_called_off(const seed_sale_block& m, int line) {
  std::vector<int> all = discounts_of(m, line);
  sold_lines lines(m);
  for (int part = line + 1; lines.is_mix(line) && lines.mix_above(part) == line; ++part) all.push_back(part);
  for (const int at : all)
    if (is_called_off(m, line))
      add_line_code(m, "C", at);
    else
      drop_line_code(m, "C", at);
}

// Reads the line's price and shipped quantity, so both must be up to date before the call.
static void renew_discount(const seed_sale_block& m, int line) {
  const amount by_price = worth_at_price(m, m.at.shipped.quantity(line), line);
  put_money_or_none(m, m.at.amount, worth_of_part(m, line, by_price), line);
}

// They are for as many units as their item.
void follow_with_discounts(const seed_sale_block& m, int line) {
  for (const int at : discounts_of(m, line)) {
    m.at.ordered.put(m.at.ordered.text(line), at);
    m.at.shipped.put(m.at.shipped.text(line), at);
    renew_discount(m, at);
  }
}

// A share of the price stays that share when the price changes; a sum, or what was typed, stays as it is. In
// another unit all of them are for that.
void follow_price(const seed_sale_block& m, int line, amount before, bool in_other_unit) {
  // The line has its new price already; the caller hands over the old one.
  const amount now = exact_price(m, line);
  if (before == now) return;
  const record_ptr variety = get::read(T_ITEM, m.at.item.link(line));
  // What is left of the old and of the new price above each discount. From 100 to 200, a tenth
  // goes from 10 to 20 and leaves 90 and 180; a twentieth below it then goes from 4.50 to 9.00.
  amount left_before = before, left_now = now;
  for (const int at : discounts_of(m, line)) {
    const int type = type_of(m, variety.get(), at);
    const amount rate = type ? number_in(variety.get(), variety::text::discount_rate, type) : 0,
                 off = -exact_price(m, at);
    // In another unit a sum grows with the price: 3 off 40 becomes 6 off 80. Without an old price
    // there is no ratio, and it stays.
    amount off_now = in_other_unit && before ? rounded_product(off, now, before) : off;
    constexpr amount rounding = exact_units;  // each was converted for itself
    // Only a discount that matches its rate on the old price is renewed by rate. One that differs
    // was typed and is kept. Without an old price nothing can be compared, so the rate decides.
    if (rate && (!before || std::abs(off - rounded_product(left_before, rate, rate_one)) <= rounding))
      off_now = rounded_product(left_now, rate, rate_one);
    // Both remainders move on even if this discount stays the same, as the next one is measured
    // against them.
    left_before -= off;
    left_now -= off_now;
    if (off_now == off) continue;
    put_exact_price(m, -off_now, at);
    renew_discount(m, at);
  }
}

// The customer's own ----------------------------------------------------------------------------------------

// Two decimals of a percent. Some varieties take none, and so does what is a discount itself. The price of a
// mix has those of its components.
static amount customers_discount(const seed_sale_block& m, amount rate, int line) {
  constexpr amount rate_of_percent = 100;
  const seed_goods goods = goods_of(m, line);
  // A negative price marks a discount.
  const bool takes_none = m.at.price.number(line) < 0 || goods.has_class("NDS") ||
                          (goods.has_class("OSM") && sold_lines(m).is_component(line + 1));
  return takes_none ? 0 : rounded_quotient(rate, rate_of_percent);
}

void take_customers_discount(const seed_sale_block& m, int line) {
  // Fills an empty field only. A line that comes from an order, or has an agreed price, gets
  // nothing here.
  if (m.at.discount.empty(line) && !m.at.source.link(line) && !m.agreed_price(m, line))
    m.at.discount.put_amount(customers_discount(m, m.name_rate, line), line);
}

// Has to be built while the old customer's rate and account still apply. It notes which values
// came from him, and follow() later replaces just those with the new customer's.
lines_of_customer::lines_of_customer(const seed_sale_block& sale, const composite_account& head)
    : m(sale), rate_before(sale.name_rate) {
  const bool is_order = !m.at.credited;
  if (!is_order) mixes = mixes_once_at_parts(m);  // they have the quantities that are shipped
  const shipped_whole as_ordered(m);
  if (is_order) mixes = mixes_once_at_parts(m);
  at_list = lines_at_list(m);
  const record_ptr customer = customer_record(m.at.customer.link());
  const composite_account customers = sales_account_of(m, customer.get());  // not what was typed last
  if (!m.doc_address) std::erase_if(mixes, [&](int line) { return m.at.source.link(line); });
  for (int line = m.doc_address ? m.at.source.lines() : 0; line; --line)
    if (const price_source source = price_source_of(m, line); source.order) priced_by[line] = source;
  for (int line = 1, lines = sold_lines(m).count; line <= lines; ++line) {
    // A discount that differs from what the old rate gives was not his, so it stays out of the
    // list.
    if (!m.at.shipped.empty(line) && !is_typed(m.at.discount, line) &&
        m.at.discount.number(line) == customers_discount(m, rate_before, line))
      discounted.push_back(line);
    // Discount lines, with their negative price, keep their accounts, and so do lines with an
    // account that was typed or isn't the usual one.
    if (m.at.price.number(line) >= 0 && m.at.account.link(line) && !is_typed(m.at.account, line) &&
        is_posted_to(m.at.account.account(line), usual_account(m, line, customers), head))
      posted.push_back(line);
  }
}

// An order that was put right before tells what this customer pays. One that will be put right later tells it
// by its quantity, and so does its contract.
bool lines_of_customer::costs_as_ordered(int line) const {
  // True means that the price is settled, even if it didn't change. False leaves the line to the
  // price list.
  const line_source from = m.doc_address ? source_of(m, line) : line_source{};
  if (!from.line || is_typed(m.at.price, line)) return false;
  const amount before = exact_price(m, line);
  if (is_customers_own(m, from.order.get())) {
    const amount ordered = price_in_order(m, line);
    if (!ordered) return false;
    put_exact_price(m, ordered, line);
  } else {
    const auto source = priced_by.find(line);
    const amount listed = source == priced_by.end() ? 0 : price_by_source(m, line, source->second);
    if (!listed) return false;
    put_exact_home_price(m, listed, line);
  }
  if (exact_price(m, line) == before) return true;
  // The discounts below are renewed against the new price, which must therefore be in the line
  // already.
  follow_price(m, line, before);
  put_money_or_none(m, m.at.amount, worth_at_price(m, m.at.shipped.quantity(line, quantity_one), line), line);
  return true;
}

void lines_of_customer::follow_prices() const {
  const bool is_order = !m.at.credited;
  // The first entry only fills place 0, so that the others can be found by line number.
  std::vector<amount> before{0};
  for (int line = 1; line <= m.at.price.lines(); ++line) before.push_back(exact_price(m, line));
  std::vector<int> listed, shipped_in_part;
  std::string unpriced;
  {
    const shipped_whole as_ordered(m);
    // The order of the tests matters: costs_as_ordered may put a new price, so mixes are ruled out
    // before it, and only lines that it leaves open are looked up in the list.
    for (int line = 1, lines = last_line(m); line <= lines; ++line)
      if (!std::ranges::count(mixes, line) && !costs_as_ordered(line) && std::ranges::count(at_list, line))
        listed.push_back(line);
    for (const int line : follow_list(m, listed))
      unpriced += (unpriced.empty() ? "" : ", ") + std::to_string(line);
    if (is_order) settle_mixes(m, mixes);
    // Noted while as_ordered still exists, because it knows which lines were shipped in part.
    for (int line = static_cast<int>(before.size()) - 1; line; --line)
      if (exact_price(m, line) != before[line] && as_ordered.is_less(line)) shipped_in_part.push_back(line);
  }
  // Done after as_ordered is gone: the prices go by the whole quantity, but these amounts by what
  // is shipped.
  for (const int line : shipped_in_part)
    put_money_or_none(m, m.at.amount, worth_at_price(m, m.at.shipped.quantity(line, quantity_one), line),
                      line);
  if (!unpriced.empty() && !current_pws()->has(flag::driven))
    show_alert(alert::plain, ("No price is listed for this customer. Please check line " + unpriced).c_str());
}

// Called once the sale has the new customer's rate and account. For a paid document the single
// lines keep their prices, while accounts and discounts still follow.
void lines_of_customer::follow(bool is_paid) const {
  for (const int mix : mixes) m.agreed_mixes->erase(m.at.description.link(mix));
  for (const int line : posted) {
    const line_source from = source_of(m, line);
    composite_account a;
    // The account in the customer's own order goes before the usual one. If neither is there, the
    // line keeps what it has.
    if (from.line && is_customers_own(m, from.order.get())) a = account_on(from.order.get(), from.line);
    if (!a.account) a = usual_account(m, line, m.customers_account);
    if (a.account) m.at.account.put_account(a, line);
  }
  for (const int line : discounted) {
    const line_source from = source_of(m, line);
    const amount rate = from.line && is_customers_own(m, from.order.get())
                            ? number_in(from.order.get(), seed_order::text::di, from.line)
                            : customers_discount(m, m.name_rate, line);
    if (rate != m.at.discount.number(line)) m.at.discount.put_amount(rate, line);
  }
  if (!is_paid) follow_prices();
  const bool is_order = !m.at.credited;  // its mixes are settled: they cost what they do whole
  // An invoice's mixes come last, when the prices of the other lines are settled.
  if (!is_order) settle_mixes(m, mixes);
}
