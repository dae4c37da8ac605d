// Stored seed orders, and which of their lines an order or invoice may take.
#include "orders.h"

#include <map>
#include <set>

#include "alerts/alerts.h"
#include "customer.h"
#include "grkit/packages.h"
#include "grkit/prices.h"
#include "keyin/keyin.h"
#include "modules/document/background.h"
#include "modules/document/open_orders.h"
#include "modules/selling/selling.h"
#include "pick_list.h"
#include "seedstock/order_links.h"
#include "sums.h"
#include "tables/sales_contract.h"
#include "tables/variety.h"

using text = seed_order::text;
using value = seed_order::value;

// The number is looked up in capitals. When the index doesn't have it yet, another station may
// still be filing that order, so the search runs once more after the wait. The message comes only
// when the second search has failed, too.
mlDMA find_order(seed_sale_block& m, const std::string& number) {
  const std::string wanted = get::upper(number);
  const auto find = [&] { return get::find_exact(T_SEED_ORDER, seed_order::index::number, wanted); };
  mlDMA found = find();
  if (!found) {
    await_filing_of(m, wanted);
    found = find();
  }
  if (!found) show_alert(alert::plain, "Order not found");
  return found;
}

// The wait has to end before the record is read. Read earlier, it could lack what the filing
// writes.
record_ptr order_to_take(seed_sale_block& m, mlDMA order) {
  return await_filing_of(m, order) ? read_of(m.database, T_SEED_ORDER, order) : nullptr;
}

// The status is a list itself, so one code in common is enough: a status of "3,B" has "B,9", but
// not "0,1".
bool has_code(const record_buffer* order, const char* codes) {
  return list_shares_item(occ_text(order, text::status, 1), codes);
}

// Without a last day it holds for ever.
bool has_expired(const record_buffer* order) {
  // On the last day itself the quotation still holds, as the comparison is strict. Orders without
  // code 5 don't expire, whatever day they carry.
  const std::uint16_t last = day_in(order, text::last_day);
  return has_code(order, "5") && last && last < today();
}

// No single column reaches down to every line: a line of words has no variety, and a discount may
// have only its name and a price. So the longest of the four columns decides.
int lines_in(const record_buffer* order) {
  return std::max({occ_count_values(order, value::variety), occ_count(order, text::description),
                   occ_count(order, text::open), occ_count(order, text::unit_price)});
}

bool is_offered(const record_buffer* order, int line, mlDMA variety) {
  const std::string open = text_in(order, text::open, line);
  // An empty quantity isn't the same as none left. Only a line that has a figure there can be used
  // up; one without it stays on offer as long as it has words or a price.
  const bool is_used_up = !open.empty() && !open_on_order(order, line);
  const bool is_empty = open.empty() && text_in(order, text::description, line).empty() &&
                        text_in(order, text::unit_price, line).empty();
  return !is_used_up && !is_empty && !is_called_off(order, line) &&
         (!variety || occ_value(order, value::variety, line) == variety);
}

bool offers_any(const record_buffer* order, mlDMA variety) {
  // The search runs upwards and stops at 0 when no line qualifies, which is what the result says
  // as a bool.
  int line = lines_in(order);
  while (line && !is_offered(order, line, variety)) --line;
  return line;
}

bool stands_already(const seed_sale_block& m, const record_buffer* order, int from) {
  // The link alone isn't enough, as several lines may come from one order. The number kept on the
  // screen is turned into the present position of that line in the order before it is compared
  // with `from`.
  int line = m.at.source.lines();
  while (line && (m.at.source.link(line) != head_of(order)->address ||
                  numbered_line_of(order, std::atoi(m.at.source_line.text(line).c_str())) != from))
    --line;
  return line;
}

void tell_nothing_open(const record_buffer* order, mlDMA variety) {
  // The variety is named only when the order still offers something else. Otherwise the message
  // says that nothing at all is open.
  const bool has_others = variety && !offers_any(order, variety) && offers_any(order, 0);
  const std::string what = has_others ? "No " + get::number_of(T_ITEM, variety) : "Nothing";
  show_alert(alert::plain, (what + " is open on this order").c_str());
}

int line_for_lot(const record_buffer* order, mlDMA variety, mlDMA lot) {
  for (const mlDMA named : {lot, mlDMA{0}})
    for (int line = 1; line <= lines_in(order); ++line)
      if (is_offered(order, line, variety) && occ_value(order, value::lot, line) == named) return line;
  return 1;
}

line_source source_of(const seed_sale_block& m, int line) {
  record_ptr order = read_of(m.database, T_SEED_ORDER, m.at.source.link(line));
  // This has to be worked out before the return, which moves the record away. A missing order, or
  // a number that it no longer has, gives 0.
  const int from = order ? numbered_line_of(order.get(), std::atoi(m.at.source_line.text(line).c_str())) : 0;
  return {std::move(order), from};
}

bool has_come_with_order(const seed_sale_block& m, int line) {
  const auto [order, from] = source_of(m, line);
  const bool was_asked_for = is_typed(m.at.source_line, line),
             is_as_ordered = occ_value(order.get(), value::variety, from) == m.at.item.link(line);
  // Then it is the order that has got another variety since it came.
  const bool is_untouched = !m.doc_address && !is_typed(m.at.item, line);
  return from && !was_asked_for && (is_as_ordered || is_untouched);
}

// Counting down gives the lines from the bottom up. Without a wrong order the loop doesn't run,
// the test below holds for an empty list, and no message appears.
std::vector<int> others_from_wrong(const seed_sale_block& m, mlDMA wrong, int line) {
  std::vector<int> rest;
  for (int n = wrong ? last_line(m) : 0; n; --n)
    if (n != line && m.at.source.link(n) == wrong) rest.push_back(n);
  const auto has_only_come = [&](int n) {
    const std::vector<field> typed_there = typed_beside(m.at.item, n);
    // The variety may be marked as typed, but nothing else beside it: the count of that field must
    // equal the count of all typed cells. So a line with no typed cell passes, and one with a
    // typed discount fails.
    return has_come_with_order(m, n) && std::ranges::count(typed_there, m.at.item) == std::ssize(typed_there);
  };
  if (std::ranges::all_of(rest, has_only_come)) return rest;
  const std::string number = get::number_of(T_SEED_ORDER, wrong);
  show_alert(alert::plain, ("The other lines of " + number + " stay as they are").c_str());
  return {};
}

// The price is kept apart from the other cells because its column shows it rounded; the exact one
// would be lost by copying the cell.
typed_terms::typed_terms(const seed_sale_block& m, int line)
    : cells({m.at.discount, m.at.taxable, m.at.description, m.at.account, m.at.end_user, m.at.agreement,
             m.at.treatment, m.at.coating, m.at.unit_cost},
            line),
      price(is_typed(m.at.price, line) ? exact_price(m, line) : 0) {}

void typed_terms::put(const seed_sale_block& m, int line) const {
  cells.put(line);
  if (!price) return;
  // The old price must be read before the new one overwrites it, since follow_price is told what
  // the line cost until now.
  const amount before = exact_price(m, line);
  put_exact_price(m, price, line);
  mark_typed(m.at.price, line);
  follow_price(m, line, before);
}

void note_asked_for(const seed_sale_block& m, std::span<const int> lines) {
  // This mark is what has_come_with_order looks for: from now on the line counts as chosen on its
  // own, and others_from_wrong will not give it up silently.
  for (const int line : lines) mark_typed(m.at.source_line, line);
}

composite_account account_on(const record_buffer* order, int line) {
  return line_account_in(order, value::line_account, line, composite_account::parts - 1);
}

bool is_customers_own(const seed_sale_block& m, const record_buffer* order) {
  const mlDMA owner = occ_value(order, value::customer, 1);
  return !owner || owner == m.at.customer.link();
}

std::vector<record_ptr> orders_on(const seed_sale_block& m) {
  // Starting with 0 in the set leaves out lines without an order. An address goes in even if its
  // record can't be read, so no order is tried twice.
  std::set<mlDMA> seen{0};
  std::vector<record_ptr> orders;
  for (int line = 1; line <= m.at.source.lines(); ++line)
    if (const mlDMA address = m.at.source.link(line); seen.insert(address).second)
      if (record_ptr order = read_of(m.database, T_SEED_ORDER, address)) orders.push_back(std::move(order));
  return orders;
}

std::vector<int> discounts_in(const record_buffer* order, int line) {
  const seed_goods sold(occ_value(order, value::variety, line), order->database);
  const column names(sold.variety(), variety::text::discount_name);
  std::vector<int> all;
  for (int at = line + 1; sold && at <= lines_in(order) && !occ_value(order, value::variety, at); ++at) {
    const std::string name = text_in(order, text::description, at);
    if (!name.empty() && std::ranges::count(names.texts, name))
      all.push_back(at);
    else if (!text_in(order, text::unit_price, at).empty() || !text_in(order, text::open, at).empty())
      break;
  }
  return all;
}

bool takes_anothers(const seed_sale_block& m, mlDMA owner, const char* what, const char* deed) {
  // The user is asked only when a customer is named and he isn't the owner. Without one there is
  // nothing to compare, and the answer is yes.
  const mlDMA customer = m.at.customer.link();
  return !customer || customer == owner || takes_anothers(owner, what, "customer", deed);
}

static mlDMA customer_in(int db, mlDMA document) {
  const record_ptr named(rcred(db, document));
  // The address may belong to either table, and each has the customer in a column of its own.
  const bool is_contract = belongs_to(named.get(), T_SALES_CONTRACT);
  return occ_value(named.get(), is_contract ? sales_contract::value::customer : value::customer, 1);
}

// A document that was named by mistake has, also when its number was emptied before the right one is typed.
static bool has_brought_customer(const seed_sale_block& m, mlDMA wrong, field contracts) {
  // As long as any other document stands in one of the two columns, the customer may be there
  // because of that one, and is kept.
  for (const field documents : {m.at.source, contracts})
    for (int line = documents.lines(); line; --line)
      if (const mlDMA stands = documents.link(line); stands && stands != wrong) return false;
  return std::ranges::any_of(m.typed.documents, [&m](const typed_head::document& named) {
    return named.address && goes_with_wrong(m, m.at.customer, customer_in(m.database, named.address));
  });
}

bool takes_order_of(const seed_sale_block& m, mlDMA owner, const char* what, mlDMA wrong, field contracts,
                    const std::function<bool(mlDMA)>& enter) {
  // Entering the owner comes first, and its result is the answer, without a question. Otherwise
  // the user must agree to somebody else's order, and only then is that owner's own record
  // checked. The document's own customer, or no owner, needs no such check.
  const mlDMA customer = m.at.customer.link();
  if (owner && customer != owner && (!customer || has_brought_customer(m, wrong, contracts)))
    return enter(owner);
  if (!takes_anothers(m, owner, what)) return false;
  if (!owner || customer == owner) return true;
  const record_ptr other = customer_record(owner);
  return !other || is_welcome(m, other.get());
}

constexpr int steps_before = 2;  // an order may have been made from a contract, and that from a quotation

// The marks of the line come first, then those of the line it was made from, and so on, joined by
// commas. With "a" on the order, nothing on the contract and "b" on the quotation, the result is
// "a,,b". Each step back lowers `steps`, which also ends the recursion should records refer to
// each other. A source line that is gone ends it early.
static std::string marks_of_line(const record_buffer* order, int line, int steps) {
  const std::string typed = text_in(order, text::lines_typed, line);
  const record_ptr source =
      steps ? read_of(order->database, T_SEED_ORDER, occ_value(order, value::source, line)) : nullptr;
  const int number = std::atoi(occ_text(order, text::source_line, line)),
            from = source ? numbered_line_of(source.get(), number) : 0;
  return from ? typed + ',' + marks_of_line(source.get(), from, steps - 1) : typed;
}

std::string marks_of_line(const record_buffer* order, int line) {
  return marks_of_line(order, line, steps_before);
}

static bool is_typed_in_head(const record_buffer* order, const char* label, int steps) {
  if (tells_typed(text_in(order, text::head_typed), label)) return true;
  // With no steps left the loop doesn't run, so the search ends here. For sources 7, 7, 9 it reads
  // 9 and then 7 once, because the first line has the same source as the one below it.
  for (int line = steps ? occ_count_values(order, value::source) : 0; line; --line) {
    const mlDMA source = occ_value(order, value::source, line);
    if (!source || source == occ_value(order, value::source, line + 1)) continue;  // mostly it is one
    const record_ptr earlier = read_of(order->database, T_SEED_ORDER, source);
    if (earlier && is_typed_in_head(earlier.get(), label, steps - 1)) return true;
  }
  return false;
}

bool is_typed_on_orders(const seed_sale_block& m, const char* label) {
  return std::ranges::any_of(orders_on(m), [label](const record_ptr& order) {
    return is_typed_in_head(order.get(), label, steps_before);
  });
}

// With the discounts, and what they are for.
static std::size_t prices_of(const record_buffer* order) {
  std::string all = occ_text(order, text::unit_price, 0) + std::string(" ") + occ_text(order, text::di, 0);
  // The blank before each address keeps 1 and 23 apart from 12 and 3 in the joined text.
  for (int line = occ_count_values(order, value::variety); line; --line)
    all += " " + std::to_string(occ_value(order, value::variety, line));
  return std::hash<std::string>()(all);
}

// Whatever goes in here counts as a use of the order when it changes: open quantities, prices,
// varieties, lots, the codes 0 and 1, the number of followers and the ship-to. A change elsewhere
// in the record goes unnoticed.
static std::size_t state_of(const record_buffer* order) {
  std::string state = occ_text(order, text::open, 0) + std::string(" ") + std::to_string(prices_of(order)) +
                      std::string(has_code(order, "0,1") ? " 1 " : " 0 ") +
                      std::to_string(occ_count_values(order, value::followers)) + " " +
                      std::to_string(occ_value(order, value::ship_to, 1));
  for (int line = occ_count_values(order, value::lot); line; --line)
    state += " " + std::to_string(occ_value(order, value::lot, line));
  return std::hash<std::string>()(state);
}

void note_order(seed_sale_block& m, const record_buffer* order) {
  // The prices are noted a second time by themselves, because a contract may have changed in its
  // open quantities and still serve, but not in its prices.
  note_order(m.orders_noted, m.at.source, head_of(order)->address, state_of(order), prices_of(order));
}

double counted_by_order(const record_buffer* order, int from, const seed_goods& goods, double quantity,
                        const seed_unit& unit, amount pure_share) {
  const seed_unit sold_by{text_in(order, text::unit, from),
                          SeparateHowpak(text_in(order, text::package, from)).package};
  // The quantity is converted in place, into the unit by which the order's line is sold; without a
  // conversion the result is 0. Only a lot has a pure share to reckon with, which is stored as a
  // whole number and scaled down here.
  if (!to_uomf(&quantity, unit, sold_by, goods)) return 0;
  return goods.is_lot() ? quantity * pure_factor(static_cast<double>(pure_share) / quantity_one, order, from)
                        : quantity;
}

// What the lines take is still open on their lines of the order.
static bool covers_lines(const seed_sale_block& m, const record_buffer* order) {
  constexpr double rounding = 2.5 / quantity_one;
  // What is left is kept for each line of the order, as several lines here may draw on the same
  // one. With 100 open, lines taking 60 and 50 leave 40 and then -10, so the contract doesn't
  // cover them.
  std::map<int, double> left;
  for (int line = last_line(m); line; --line) {
    const int number = std::atoi(m.at.source_line.text(line).c_str()),
              from = m.at.source.link(line) == head_of(order)->address ? numbered_line_of(order, number) : 0;
    const std::string open = text_in(order, text::open, from);
    if (!from || open.empty()) continue;
    const seed_goods goods = goods_of(m, line);
    const double taken = counted_by_order(order, from, goods, bulk_quantity(m, goods, line), unit_of(m, line),
                                          m.at.pls_share.number(line));
    // The open quantity is put in only at the first line that draws on it; later ones get the rest
    // that is already there.
    double& rest = left.try_emplace(from, num_text_to_double(open.c_str())).first->second;
    rest -= taken;
    // Only a line that takes something can fail the test. One that brings goods back adds to the
    // rest.
    if (taken > 0 && rest < -rounding) return false;
  }
  return true;
}

static std::string name_of(const record_buffer* order) {
  return (has_code(order, "5") ? "Quote " : "Order ") + text_in(order, text::number);
}

bool orders_are_as_noted(seed_sale_block& m) {
  // A changed order still serves if it is a contract, has neither code 0 nor 1, has the prices
  // that were noted and has enough left for the lines here. A document that is stored already
  // skips the whole comparison.
  const auto serves = [&](const record_buffer* order, std::size_t prices) {
    return has_code(order, "3") && !has_code(order, "0,1") && prices == prices_of(order) &&
           covers_lines(m, order);
  };
  return m.doc_address || orders_are_as_noted(m.database, m.orders_noted,
                                              {T_SEED_ORDER, state_of, name_of, serves}, m.at.source);
}

std::vector<mlDMA> orders_used_since(const seed_sale_block& m) {
  std::vector<mlDMA> used;
  for (const noted_order& noted : m.orders_noted) {
    const record_ptr order = read_of(m.database, T_SEED_ORDER, noted.order);
    // An order that can't be read any more is left out, as there is no state to compare.
    if (order && state_of(order.get()) != noted.state) used.push_back(noted.order);
  }
  return used;
}

amount taken_from_open_orders(const seed_sale_block& m, amount open_orders) {
  std::map<mlDMA, amount> taken;
  sold_lines lines(m);
  const std::vector<amount> worths = lines.worths();
  const std::vector<int> mixes = lines.mixes();
  // Components of a mix are skipped. The two lists start at 0, the lines at 1.
  for (int line = m.at.source ? lines.count : 0; line; --line)
    if (!mixes[line - 1]) taken[m.at.source.link(line)] += worths[line - 1];
  // Lines without an order were summed under 0, and lower no order's balance.
  taken.erase(0);
  amount sum = 0;
  // The balance without the order, taken from the whole one, is what that order adds to it. With
  // 1000 open in all and 700 without it, the order accounts for 300, so a document that takes 450
  // from it lowers the sum by 300 only.
  for (const auto& [order, worth] : taken)
    sum += std::min(in_home_currency(m, worth),
                    open_orders - GetOpenSalesOrderBalance(m.at.customer.link(), order));
  return sum;
}

// The list of his open orders -------------------------------------------------------------------------------

static std::string order_in_list(const record_buffer* order, bool first_row) {
  // Only the first row of an order shows its number, so that rows of the same order read as a
  // group.
  if (!first_row) return "\" \"";
  std::string kinds;
  constexpr std::pair<const char*, const char*> names[] = {
      {"3", "Cnt"}, {"C", "Cnt"}, {"B", "Bkg"}, {"9", "Cns"}};
  // Codes 3 and C share a name, which is shown once: number 1234 with codes 3, C and B becomes
  // "1234 [Cnt,Bkg]".
  for (const auto& [code, name] : names)
    if (has_code(order, code) && kinds.find(name) == std::string::npos)
      kinds += (kinds.empty() ? "" : ",") + std::string(name);
  return (has_code(order, "5") ? "Q-" : "") + text_in(order, text::number) +
         (kinds.empty() ? "" : " [" + kinds + "]");
}

static std::string described(const record_buffer* order, int line) {
  const mlDMA lot = occ_value(order, value::lot, line);
  return text_in(order, text::description, line) + (lot ? ", Lot:" + get::number_of(T_LOT, lot) : "");
}

static std::string ship_date_of(const record_buffer* order, int line) {
  const std::string own = text_in(order, text::ship_date, line);
  // The line's own date is shown as it was written; without one, the first ship date of the whole
  // order stands in.
  return own.empty() ? short_date(day_in(order, seed_order::fixed::ship_date_first)) : own;
}

static std::vector<offered_line> pick_order_lines(const seed_sale_block& m, int line) {
  namespace shown = get::shown_as;
  get::row_list list("Open orders", "",
                     {{"", 24, shown::picture | pick_format::mark},
                      {"Order", 110},
                      {"Quantity", 80, shown::figure},
                      {"Description", 260},
                      {"Shipdate", 90},
                      {"Price", 80, shown::figure},
                      {"Line", 36, shown::figure}});
  std::vector<offered_line> offered;
  const mlDMA variety = m.at.item.link(line);
  index_cursor orders(m.database, get::index_in(T_SEED_ORDER, seed_order::index::customer));
  // The two flags of the key: neither voided nor closed.
  orders.is(m.at.customer.link()).is(0).is(0);
  for (mlDMA at = orders.first(); at && !ctrlc(); at = orders.next()) {
    // The document on the screen may be among the customer's open orders itself. It gets no
    // record, and is passed over with the closed and expired ones.
    const record_ptr order(at == m.doc_address ? nullptr : rcred(m.database, at));
    if (!order || has_code(order.get(), "0,1") || has_expired(order.get())) continue;
    const bool included = occ_locate_value(0, m.at.source, at);
    bool first = true;
    for (int n = 1; n <= lines_in(order.get()); ++n) {
      if (!is_offered(order.get(), n, variety)) continue;
      // The pair goes in before its row is added, since the new size is the row's number: the
      // first pair gets row 1. Both lists must keep growing together, as choose_lines gets the two
      // of them.
      offered.push_back({at, n});
      list.add(offered.size(),
               {"", order_in_list(order.get(), first), text_in(order.get(), text::open, n),
                (included ? "[INC] " : "") + described(order.get(), n), ship_date_of(order.get(), n),
                get::trimmed(get::pictured("###,###^####", number_in(order.get(), text::unit_price, n))),
                std::to_string(n)});
      first = false;
    }
  }
  if (offered.empty()) {
    show_alert(alert::plain, "Customer has no open orders");
    return {};
  }
  return choose_lines(list, offered);
}

std::vector<offered_line> orders_typed(seed_sale_block& m, const std::string& typed, int line) {
  if (typed.ends_with('*')) return pick_order_lines(m, line);
  if (const mlDMA found = typed.empty() ? 0 : find_order(m, typed)) return {{found, 0}};
  return {};
}
