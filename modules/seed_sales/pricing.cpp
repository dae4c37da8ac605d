// What a line costs. The rule: it follows from what stands on the document, and never from the order in which
// that was typed.
//
// The whole quantity of a variety decides about the price break: all that is ordered, or shipped if that is
// more, over all lines whose lots are sold by the same price list. A price that somebody has typed, or that
// the list doesn't have, is the line's own: it stays, and the line counts with the others only where the list
// says the same for all together. A line from an order costs what was agreed there, or less when the whole
// quantity has a lower price than the order's had. What comes back costs what its invoice says.
//
// On an order a price that stands on a line goes by that line's own quantity and unit until the line is
// filed: 3200 thousand seeds are 40 bags, not 3200. Then it is never changed. On both, until they are filed,
// another customer has his own prices.
#include <cmath>
#include <functional>
#include <map>
#include "bookkit/company.h"
#include "grkit/line_worth.h"
#include "grkit/packages.h"
#include "grkit/prices.h"
#include "grkit/pure_seed.h"
#include "modules/selling/selling.h"
#include "orders.h"
#include "seedstock/order_links.h"
#include "sums.h"
#include "tables/lot.h"
#include "tables/name.h"

double bulk_quantity(const seed_sale_block& m, const seed_goods& goods, int line) {
  return bulk_quantity(m, goods, line, m.at.shipped);
}

double bulk_quantity(const seed_sale_block& m, const seed_goods& goods, int line, field measured) {
  double quantity = static_cast<double>(measured.quantity(line)) / quantity_one;
  if (!m.at.is_pls.empty(line) && !is_by_area(m.at.unit.text(line)))
    pls_to_bulk_f(goods, &quantity, nullptr, static_cast<double>(m.at.pls_share.number(line)) / quantity_one);
  return quantity;
}

amount exact_price(const seed_sale_block& m, int line) {
  return m.at.price.empty(line) ? 0 : exact_price(m.at.price.number(line), m.at.exact_price.number(line));
}

static void keep_exact_price(const seed_sale_block& m, amount exact, int line) {
  m.at.exact_price.put(exact % exact_units ? std::to_string(exact) : "", line);
}

bool is_given_away(const seed_sale_block& m, int line) {
  return !m.at.price.empty(line) && !m.at.price.number(line);
}

void give_away(const seed_sale_block& m, int line) {
  put_money(m, m.at.price, 0, line);
  keep_exact_price(m, 0, line);
}

void put_exact_price(const seed_sale_block& m, amount exact, int line) {
  if (exact)
    put_money(m, m.at.price, rounded_quotient(exact, exact_units), line);
  else if (!is_given_away(m, line))
    clear_money(m, m.at.price, line);
  keep_exact_price(m, exact, line);
}

// Behind the price stands what it is in the company's currency, also rounded.
void put_exact_home_price(const seed_sale_block& m, amount exact, int line) {
  const amount shown = in_document_currency(m, exact);
  put_home_money(m, m.at.price, rounded_quotient(exact, exact_units), line);
  m.at.price.put_number(rounded_quotient(shown, exact_units), line);
  keep_exact_price(m, shown, line);
}

amount worth_at_price(const seed_sale_block& m, amount quantity, int line) {
  return full_worth(quantity, m.at.price.number(line), m.at.exact_price.number(line));
}

namespace {

struct member {
  int line;
  const seed_goods* goods;
  double quantity;
  seed_unit unit;
};

// The columns of a lot's price list that must agree; "" for a line without a lot.
std::string list_of(const seed_goods& goods) {
  std::string all;
  if (!goods.is_lot()) return all;
  for (const int text : {lot::text::price, lot::text::price_class, lot::text::price_minimum})
    for (int n = 1; n <= std::max(occ_count(goods.record(), text), occ_count(goods.parent(), text)); ++n)
      all += goods.text(text, n) + "|";
  return all;
}

// One firm sells by the package: whatever is in packages of the same kind counts together.
bool belongs_together(const seed_sale_block& m, int line, int other) {
  constexpr std::size_t kind_of_package = 2;
  if (is_firm("QIV"))
    return m.at.item.link(other) && m.at.package.text(line).substr(0, kind_of_package) ==
                                        m.at.package.text(other).substr(0, kind_of_package);
  return m.at.item.link(line) == m.at.item.link(other);
}

// An invoice may ship only some of what is ordered, and an order may have less open.
double quantity_priced(const seed_sale_block& m, const seed_goods& goods, int line) {
  const double shipped = bulk_quantity(m, goods, line), ordered = bulk_quantity(m, goods, line, m.at.ordered);
  return std::abs(ordered) > std::abs(shipped) ? ordered : shipped;
}

std::vector<member> members_of(const seed_sale_block& m, goods_at_hand& known, int line) {
  std::vector<member> all;
  const auto goods_on = [&](int n) -> const seed_goods& {
    const mlDMA lot = m.at.lot().link(n);
    return known[lot ? lot : m.at.item.link(n)];
  };
  const std::string list = list_of(goods_on(line));
  for (int n = 1, lines = m.at.item.lines(); n <= lines; ++n) {
    if (!m.at.item.link(n) || !belongs_together(m, line, n)) continue;
    const seed_goods& goods = goods_on(n);
    if (n != line && list_of(goods) != list) continue;
    all.push_back({n, &goods, quantity_priced(m, goods, n), unit_of(m, n)});
  }
  return all;
}

// What the lines of one group cost this customer. Records are read once, and quantities added up once for
// each unit.
struct group_prices {
  group_prices(const seed_sale_block& sale, std::vector<member> lines) : m(sale), members(std::move(lines)) {}

  // With 10 decimals, in the company's currency.
  amount at(const member& one, double total) { return price_for(one, request_for(one), total); }

  // It is one of those that the list has, for whatever quantity.
  bool is_in_list(const member& one) {
    const price_request request = request_for(one);
    return std::ranges::any_of(price_breaks(*one.goods, request), [&](double quantity) {
      return has_price(one, price_for(one, request, quantity));
    });
  }

  // In that unit
  double total(const seed_unit& unit) {
    const auto [found, is_new] = totals.try_emplace({unit.unit, unit.package}, 0);
    for (const member& other : is_new ? members : std::vector<member>()) {
      double quantity = other.quantity;
      if (to_uomf(&quantity, other.unit, unit, *other.goods)) found->second += quantity;
    }
    return found->second;
  }

  bool costs_as_listed(const member& one) { return has_price(one, at(one, total(one.unit))); }

  // Those of them that have a price of their own don't count, but where the list says the same. Without one,
  // the others may be too few for that.
  void leave_out(const std::function<bool(const member&)>& has_own_price) {
    std::vector<int> out;
    do {
      out.clear();
      for (const member& one : members)
        if (!costs_as_listed(one) && has_own_price(one)) out.push_back(one.line);
      std::erase_if(members, [&](const member& one) { return std::ranges::count(out, one.line) > 0; });
      totals.clear();
    } while (!out.empty());
  }

  // That of pure live seed is less exact where it was converted from the rounded one in bulk, and so were
  // foreign ones.
  bool has_price(const member& one, amount price) const {
    const amount shown = in_document_currency(m, price),
                 of_rounded = in_document_currency(m, rounded_quotient(price, exact_units)),
                 now = m.at.price.number(one.line), rounding = m.at.is_pls.empty(one.line) ? 0 : 2;
    return std::abs(now - rounded_quotient(shown, exact_units)) <= rounding ||
           std::abs(now - of_rounded) <= rounding;
  }

  const seed_sale_block& m;
  std::vector<member> members;

 private:
  price_request request_for(const member& one) {
    const record_buffer* const variety = sold(m.at.item.link(one.line));
    const customers_price agreed = agreed_for(*one.goods, variety);
    return {one.unit, 0, agreed.price_class, agreed.price, agreed.per, variety};
  }
  amount price_for(const member& one, price_request request, double total) const {
    request.quantity = total;
    double price = calc_price_line(*one.goods, request);
    if (!m.at.is_pls.empty(one.line) && !is_by_area(one.unit.unit))
      bulk_to_pls_f(*one.goods, nullptr, &price,
                    static_cast<double>(m.at.pls_share.number(one.line)) / quantity_one);
    return std::llround(price * quantity_one * exact_units);
  }
  const record_buffer* sold(mlDMA variety) {
    const auto [found, is_new] = varieties.try_emplace(variety);
    if (is_new) found->second = get::read(T_ITEM, variety);
    return found->second.get();
  }
  customers_price agreed_for(const seed_goods& goods, const record_buffer* variety) const {
    customers_price agreed = agreed_price(customer.get(), goods, variety);
    if (agreed.price_class.empty() || !m.at.price_code.empty()) agreed.price_class = m.price_class;
    if (agreed.price == 0 && m.prices_by_table) {
      const table_price found = GetPriceFromTable(text_in(customers_name.get(), name::text::code), goods);
      agreed.price = found.price;
      agreed.per = found.unit;
    }
    return agreed;
  }

  const record_ptr customers_name = get::read(T_NAME, m.at.customer.link()),
                   customer = customer_record(customers_name.get());
  std::map<mlDMA, record_ptr> varieties;
  std::map<std::pair<std::string, std::string>, double> totals;
};

}

// What the list says for as much as the order has of the variety, in the line's unit and the company's
// currency: for what was ordered, or for the lot that stands on the line by now.
enum class listed_for : std::uint8_t { ordered, shipped };
static amount listed_in_order(const seed_sale_block& m, int line, const record_buffer* order, int from,
                              listed_for what = listed_for::ordered) {
  using text = seed_order::text;
  using value = seed_order::value;
  goods_at_hand known(m.database);
  const auto goods_on = [&](int n) -> const seed_goods& {
    const mlDMA lot = occ_value(order, value::lot, n);
    return known[lot ? lot : occ_value(order, value::variety, n)];
  };
  const mlDMA variety = occ_value(order, value::variety, from);
  if (!variety || variety != m.at.item.link(line)) return 0;
  const seed_goods& sold = goods_on(from);
  const std::string list = list_of(sold);
  const seed_unit unit = unit_of(m, line);
  double total = 0;
  for (int n = occ_count_values(order, value::variety); n; --n) {
    if (occ_value(order, value::variety, n) != variety || list_of(goods_on(n)) != list) continue;
    double quantity = num_text_to_double(occ_text(order, text::ordered, n));
    const seed_unit per{text_in(order, text::unit, n),
                        SeparateHowpak(text_in(order, text::package, n)).package};
    if (to_uomf(&quantity, per, unit, goods_on(n))) total += quantity;
  }
  const seed_goods shipped = goods_of(m, line);
  return group_prices(m, {}).at({line, what == listed_for::ordered ? &sold : &shipped, total, unit}, total);
}

price_source price_source_of(const seed_sale_block& m, int line) {
  const line_source near = source_of(m, line);
  if (!near.line || m.at.price.empty(line) || is_typed(m.at.price, line)) return {};
  const record_buffer* const order = near.order.get();
  const record_ptr contract =
      read_of(m.database, T_SEED_ORDER, occ_value(order, seed_order::value::source, near.line));
  const int agreed =
      contract ? numbered_line_of(contract.get(),
                                  std::atoi(occ_text(order, seed_order::text::source_line, near.line)))
               : 0;
  const group_prices group(m, {});
  for (const auto& [from, n] :
       {std::pair{static_cast<const record_buffer*>(contract.get()), agreed}, {order, near.line}})
    if (const amount listed = n ? listed_in_order(m, line, from, n) : 0;
        listed && group.has_price({line, nullptr, 0, {}}, listed))
      return {head_of(from)->address, n};
  return {};
}

amount price_by_source(const seed_sale_block& m, int line, const price_source& source) {
  const record_ptr order = read_of(m.database, T_SEED_ORDER, source.order);
  return order ? listed_in_order(m, line, order.get(), source.line) : 0;
}

// What was agreed there. 0: the whole quantity of this document has a lower price in the list than that of
// the order had, or the order was filed with a wrong customer, and this one has his own price from now on.
static amount price_agreed(const seed_sale_block& m, int line, amount listed) {
  const line_source from = m.at.source.link(line) ? source_of(m, line) : line_source{};
  const record_buffer* const order = from.order.get();
  if (!order || (m.doc_address && !is_customers_own(m, order))) return 0;
  const amount agreed = price_in_order(m, line);
  const bool is_cheaper =
      listed && in_document_currency(m, listed) < agreed &&
      (!from.line || listed < listed_in_order(m, line, order, from.line, listed_for::shipped));
  return is_cheaper ? 0 : agreed;
}

// It costs what the credited invoice has charged. One that went to another customer leaves its memo, but not
// its price.
static bool keeps_charged_price(const seed_sale_block& m, int line) {
  const bool was_charged = m.at.credited.link() || !m.at.credited_lines.empty(line);
  return was_charged && m.at.shipped.quantity(line) < 0;
}

// False: there is none, and another one stays.
static bool put_listed_price(const seed_sale_block& m, group_prices& group, const member& one) {
  const bool is_priced = !m.at.price.empty(one.line),
             comes_back = m.at.credited.link() && m.at.shipped.quantity(one.line) < 0;
  const amount found = group.at(one, group.total(one.unit)), before = exact_price(m, one.line);
  if (is_priced && !comes_back && group.has_price(one, found)) return true;
  const sold_for charged = comes_back ? charged_before(m, one.line) : sold_for{};
  if (comes_back) m.at.credited_lines.put(charged.lines, one.line);
  const amount agreed = comes_back ? charged.price : price_agreed(m, one.line, found);
  if (!found && !agreed && !charged) return !before;
  forget_typed(m.at.price, one.line);
  if (charged.was_given_away)
    give_away(m, one.line);
  else if (agreed)
    put_exact_price(m, agreed, one.line);
  else
    put_exact_home_price(m, found, one.line);
  if (charged && (!is_priced || m.at.discount.empty(one.line)))
    m.at.discount.put_number(charged.discount, one.line);
  if (is_priced && exact_price(m, one.line) == before) return true;
  follow_price(m, one.line, before);
  if (is_priced)
    put_money_or_none(m, m.at.amount,
                      worth_at_price(m, m.at.shipped.quantity(one.line, quantity_one), one.line), one.line);
  return true;
}

// Where the list gives a component another price, its mix has another one, too. (That of the line which is
// being typed follows with the sums.)
struct mixes_of_group {
  mixes_of_group(const seed_sale_block& sale, const std::vector<member>& members) : m(sale) {
    const int current = current_pws()->curline;
    if (members.size() == 1 && members[0].line == current) return;
    sold_lines lines(m);
    const int own = lines.mix_above(current);
    for (const member& one : members)
      if (const int head = lines.mix_above(one.line);
          head && head != own && !std::ranges::count(heads, head) && lines.costs_its_parts(head))
        heads.push_back(head);
  }
  void follow() const {
    for (const int head : heads) {
      sold_lines lines(m);
      put_money_or_none(m, m.at.amount, lines.settle_mix(head), head);
    }
  }

  const seed_sale_block& m;
  std::vector<int> heads = {};
};

// A mix, which has no list, with its components.
static std::vector<int> with_parts(const seed_sale_block& m, int line) {
  std::vector<int> all{line};
  if (!goods_of(m, line).has_class("OSM")) return all;
  sold_lines lines(m);
  while (lines.mix_above(all.back() + 1) == line) all.push_back(all.back() + 1);
  return all;
}

// The value behind the exact price, which no record keeps: see note_own_prices.
static bool is_noted_as_own(const seed_sale_block& m, int line) {
  const mlDMA noted = m.at.exact_price.link(line);
  return noted && noted == static_cast<mlDMA>(m.at.price.number(line));
}
static void note_as_own(const seed_sale_block& m, int line) {
  m.at.exact_price.put_link(static_cast<mlDMA>(m.at.price.number(line)), line);
}

price_conversion::price_conversion(const seed_sale_block& sale, int line)
    : m(sale),
      typed(sale.at.price, line),
      told(line_figures_of(sale), line),
      was_own(is_noted_as_own(sale, line)) {}
price_conversion::~price_conversion() {
  if (was_own) note_as_own(m, typed.line);
}

// One that a clerk has typed is his, even if the list says the same.
static bool goes_by_list(const seed_sale_block& m, group_prices& group, const member& one) {
  return !m.at.price.empty(one.line) && !is_typed(m.at.price, one.line) && !is_noted_as_own(m, one.line) &&
         group.is_in_list(one);
}

static std::vector<int> lines_at_list(const seed_sale_block& m, int line, bool is_agreed) {
  std::vector<int> at_list;
  goods_at_hand known(m.database);
  for (const int part : with_parts(m, line)) {
    const bool stays = is_agreed && !m.at.shipped.empty(part);
    if (!m.at.item.link(part) || stays || std::ranges::count(at_list, part)) continue;
    group_prices group(m, members_of(m, known, part));
    for (const member& one : group.members)
      if ((one.line == part || m.prices_follow) && goes_by_list(m, group, one)) at_list.push_back(one.line);
  }
  return at_list;
}

std::vector<int> lines_at_list(const seed_sale_block& m, int line) {
  return lines_at_list(m, line, !m.prices_follow);
}

// Lines of orders are numbered when they are filed.
static bool is_filed(const seed_sale_block& m, int line) {
  const bool is_order = !m.at.credited;
  return m.doc_address && !(is_order && labelled("WVL").empty(line));
}

std::vector<int> lines_at_list_before(const seed_sale_block& m, int line) {
  const former_text before({current_pws()->curprompt}, line);
  const bool is_agreed = !m.prices_follow && is_filed(m, line);
  return lines_at_list(m, line, is_agreed);
}

static std::vector<int> all_at_list(const seed_sale_block& m) {
  std::vector<int> at_list;
  goods_at_hand known(m.database);
  group_prices all(m, {});
  for (int line = 1; line <= m.at.item.lines(); ++line) {
    const mlDMA variety = m.at.item.link(line), lot = m.at.lot().link(line);
    if (variety && goes_by_list(m, all, {line, &known[lot ? lot : variety], 0, unit_of(m, line)}))
      at_list.push_back(line);
  }
  return at_list;
}

std::vector<int> lines_at_list(const seed_sale_block& m) {
  std::vector<int> at_list = all_at_list(m);
  if (!m.doc_address) std::erase_if(at_list, [&](int line) { return m.at.source.link(line) != 0; });
  return at_list;
}

void note_own_prices(const seed_sale_block& m) {
  const flag_scope quiet(current_pws(), flag::quiet);  // nobody has asked what a table lacks
  std::vector<int> at_list = m.prices_follow ? all_at_list(m) : std::vector<int>();
  std::erase_if(at_list, [&m](int line) {
    return m.at.source.link(line) || keeps_charged_price(m, line);  // what was agreed, or charged, is known
  });
  goods_at_hand known(m.database);
  while (!at_list.empty()) {
    group_prices group(m, members_of(m, known, at_list[0]));
    group.leave_out([&](const member& one) { return !goes_by_list(m, group, one); });
    for (const member& one : group.members)
      if (std::erase(at_list, one.line) && !group.costs_as_listed(one)) note_as_own(m, one.line);
  }
}

void follow_list(const seed_sale_block& m) {
  if (m.prices_follow) follow_list(m, all_at_list(m));
}

// The group of the first of these lines, which are taken out of them.
static std::vector<int> put_listed_prices(const seed_sale_block& m, std::vector<int>& at_list) {
  std::vector<int> following, without;
  goods_at_hand known(m.database);
  group_prices group(m, members_of(m, known, at_list[0]));
  for (const member& one : group.members)
    if (std::erase(at_list, one.line)) following.push_back(one.line);
  const auto follows = [&](const member& one) { return std::ranges::count(following, one.line) > 0; };
  if (m.prices_follow) group.leave_out([&](const member& one) { return !follows(one); });
  const mixes_of_group mixes(m, group.members);
  for (const member& one : group.members)
    if (follows(one) && !put_listed_price(m, group, one)) without.push_back(one.line);
  for (const member& one : group.members) renew_lines_below(m, one.line);
  mixes.follow();
  return without;
}

std::vector<int> follow_list(const seed_sale_block& m, std::vector<int> at_list) {
  std::vector<int> without;
  std::erase_if(at_list, [&](int line) { return !m.at.item.link(line); });
  while (!at_list.empty()) std::ranges::copy(put_listed_prices(m, at_list), std::back_inserter(without));
  std::ranges::sort(without);
  return without;
}

void price_lines(const seed_sale_block& m, int line) {
  std::vector<int> at_list = m.prices_follow ? lines_at_list(m, line) : std::vector<int>();
  goods_at_hand known(m.database);
  for (const member& one : m.at.item.link(line) ? members_of(m, known, line) : std::vector<member>())
    if (m.at.price.empty(one.line)) at_list.push_back(one.line);
  follow_list(m, at_list);
}

amount listed_price(const seed_sale_block& m, int line) {
  goods_at_hand known(m.database);
  group_prices group(m, members_of(m, known, line));
  if (m.prices_follow) group.leave_out([&](const member& one) { return one.line != line; });
  const auto own = std::ranges::find(group.members, line, &member::line);
  return own == group.members.end() ? 0 : group.at(*own, group.total(own->unit));
}

// The price on the line was converted with 4 decimals. The list has it with all of them.
static void keep_listed_price(const seed_sale_block& m, int line) {
  const amount listed = listed_price(m, line),
               shown = rounded_quotient(in_document_currency(m, listed), exact_units),
               rounding = in_document_currency(m, 1) + 1;
  if (listed && std::abs(shown - m.at.price.number(line)) <= rounding) put_exact_home_price(m, listed, line);
}

void follow_rate(const seed_sale_block& m) {
  keep_home_money(m, m.at.unit_cost);
  if (m.doc_address || !current_pws()->has(flag::foreign_currency)) return;
  const std::vector<int> mixes = mixes_at_parts(m);
  const column prices(0, m.at.price);
  keep_home_money(m, m.at.price);
  std::vector<int> at_list = lines_at_list(m);
  std::erase_if(at_list, [&m](int line) { return keeps_charged_price(m, line) && charged_before(m, line); });
  for (int line = prices.lines(); line; --line) {  // upwards: discounts go by the item above them
    const amount before = prices.number(line);
    if (std::ranges::count(at_list, line)) {
      const amount exact_before = exact_price(before, m.at.exact_price.number(line));
      keep_listed_price(m, line);
      if (exact_price(m, line) == exact_before) continue;
      follow_price(m, line, exact_before, true);
      put_money_or_none(m, m.at.amount, worth_at_price(m, m.at.shipped.quantity(line, quantity_one), line),
                        line);
    } else if (m.at.price.number(line) != before) {
      put_money(m, m.at.price, before, line);
    }
  }
  settle_mixes(m, mixes);
}
