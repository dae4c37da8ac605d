// What a line costs. The rule: the document's whole quantity of a variety decides about the price break, over
// all lines whose lots are sold by the same price list. On an order a price that stands on a line is never
// changed, but for one that was found before there was a quantity. On an invoice it follows the whole
// quantity, unless somebody has typed it: then the line stands alone. A line that an order has brought costs
// what was agreed there, or less when the whole quantity has a lower price. On both, until they are filed,
// another customer has his own prices. What comes back costs what its invoice says.
#include <cmath>
#include <map>
#include "bookkit/company.h"
#include "forex/forex.h"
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

void put_exact_price(const seed_sale_block& m, amount exact, int line) {
  if (exact)
    put_money(m, m.at.price, rounded_quotient(exact, exact_units), line);
  else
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

// An invoice may ship only some of what is ordered.
enum class priced_by : std::uint8_t { shipped, ordered };

double quantity_priced(const seed_sale_block& m, const seed_goods& goods, int line, priced_by what) {
  const double shipped = bulk_quantity(m, goods, line);
  if (what == priced_by::shipped) return shipped;
  const double ordered = bulk_quantity(m, goods, line, m.at.ordered);
  return std::abs(ordered) > std::abs(shipped) ? ordered : shipped;
}

std::vector<member> members_of(const seed_sale_block& m, goods_at_hand& known, int line,
                               priced_by what = priced_by::shipped) {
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
    all.push_back({n, &goods, quantity_priced(m, goods, n, what), unit_of(m, n)});
  }
  return all;
}

// What the lines of one group cost this customer. Records are read once, and quantities added up once for
// each unit.
struct group_prices {
  group_prices(const seed_sale_block& sale, std::vector<member> lines) : m(sale), members(std::move(lines)) {}

  // With 10 decimals, in the company's currency.
  amount at(const member& one, double total) {
    const record_buffer* const variety = sold(m.at.item.link(one.line));
    const customers_price agreed = agreed_for(*one.goods, variety);
    double price =
        calc_price_line(*one.goods, {one.unit, total, agreed.price_class, agreed.price, agreed.per, variety});
    if (!m.at.is_pls.empty(one.line) && !is_by_area(one.unit.unit))
      bulk_to_pls_f(*one.goods, nullptr, &price,
                    static_cast<double>(m.at.pls_share.number(one.line)) / quantity_one);
    return std::llround(price * quantity_one * exact_units);
  }

  // In that unit; without the line `left_out`.
  double total(const seed_unit& unit, int left_out = 0) {
    const auto [found, is_new] = totals.try_emplace({unit.unit, unit.package, left_out}, 0);
    for (const member& other : is_new ? members : std::vector<member>()) {
      double quantity = other.quantity;
      if (other.line != left_out && to_uomf(&quantity, other.unit, unit, *other.goods))
        found->second += quantity;
    }
    return found->second;
  }

  // It has the price of the whole quantity, or of its own.
  bool stands_at_list(const member& one) {
    return stands_at(one, total(one.unit)) || stands_at(one, one.quantity);
  }
  // Or that of the whole before the line `added` was there.
  bool stands_at_break(const member& one, int added) {
    return stands_at_list(one) || stands_at(one, total(one.unit, added));
  }
  // One that a clerk has typed is his, even if the list says the same.
  bool stands_at(const member& one, double quantity) {
    return has_price(one, at(one, quantity)) && !is_typed(m.at.price, one.line);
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
  const std::vector<member> members;

 private:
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
  std::map<std::tuple<std::string, std::string, int>, double> totals;
};

}

amount listed_price(const seed_sale_block& m, int line) {
  goods_at_hand known(m.database);
  group_prices group(m, members_of(m, known, line));
  const auto own = std::ranges::find(group.members, line, &member::line);
  return own == group.members.end() ? 0 : group.at(*own, group.total(own->unit));
}

// What the list says for as much as the order has, in the line's unit and the company's currency.
static amount listed_in_order(const seed_sale_block& m, int line, const record_buffer* order, int from) {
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
  return group_prices(m, {}).at({line, &sold, total, unit}, total);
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

// The order's, where the list has a higher one. 0: the list's counts. What was filed with the order of a
// wrong customer has that from now on.
static amount agreed_below(const seed_sale_block& m, int line, amount listed) {
  const record_ptr order = source_of(m, line).order;
  const bool is_anothers = m.doc_address && order && !is_customers_own(m, order.get());
  const amount ordered = m.at.source.link(line) && !is_anothers ? price_in_order(m, line) : 0;
  return ordered < in_document_currency(m, listed) ? ordered : 0;
}

// False: there is none, and another one stays.
static bool put_listed_price(const seed_sale_block& m, group_prices& group, const member& one) {
  const bool is_priced = !m.at.price.empty(one.line),
             comes_back = m.at.credited.link() && m.at.shipped.quantity(one.line) < 0;
  const amount found = group.at(one, group.total(one.unit)), before = exact_price(m, one.line);
  if (is_priced && !comes_back && group.has_price(one, found)) return true;
  const sold_for charged = comes_back ? charged_before(m, one.line) : sold_for{};
  if (comes_back) m.at.credited_lines.put(charged.lines, one.line);
  const amount agreed = comes_back ? charged.price : agreed_below(m, one.line, found);
  if (!found && !agreed) return !before;
  forget_typed(m.at.price, one.line);
  if (agreed)
    put_exact_price(m, agreed, one.line);
  else
    put_exact_home_price(m, found, one.line);
  if (charged.price && (!is_priced || m.at.discount.empty(one.line)))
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

void price_lines(seed_sale_block& m, int line) {
  if (!m.at.item.link(line)) return;
  goods_at_hand known(m.database);
  std::vector<member> members = members_of(m, known, line);
  if (m.prices_follow) {
    group_prices all(m, members);
    std::erase_if(members, [&](const member& one) {
      return !m.at.price.empty(one.line) && !all.stands_at_break(one, line);
    });
  }
  group_prices group(m, std::move(members));
  const mixes_of_group mixes(m, group.members);
  for (const member& one : group.members)
    if (m.at.price.empty(one.line) || m.prices_follow) put_listed_price(m, group, one);
  for (const member& one : group.members) renew_lines_below(m, one.line);
  mixes.follow();
}

std::vector<int> lines_at_list(const seed_sale_block& m, int line, field changed, const std::string& before) {
  const bool had_quantity = changed != m.at.shipped || !before.empty();
  std::vector<int> at_list;
  if (!m.at.item.link(line) || m.at.price.empty(line) || (had_quantity && !m.prices_follow)) return at_list;
  const std::string now = changed.text(line);
  const bool comes_back =
      changed == m.at.shipped && quantity_of(before.c_str()) > 0 && quantity_of(now.c_str()) < 0;
  if (comes_back) return at_list;  // for what it was sold for
  changed.put(before, line);
  goods_at_hand known(m.database);
  group_prices group(m, members_of(m, known, line));
  for (const member& one : group.members)
    if ((one.line == line || m.prices_follow) && group.stands_at_list(one)) at_list.push_back(one.line);
  changed.put(now, line);
  if (!std::ranges::count(at_list, line)) at_list.clear();
  return at_list;
}

others_at_list::others_at_list(const seed_sale_block& sale, int line) : m(sale) {
  if (!m.prices_follow || !m.at.item.link(line)) return;
  goods_at_hand known(m.database);
  group_prices group(m, members_of(m, known, line)),
      as_ordered(m, members_of(m, known, line, priced_by::ordered));
  for (const member& one : group.members) {
    if (one.line == line || m.at.price.empty(one.line)) continue;
    if (as_ordered.stands_at(one, as_ordered.total(one.unit)))
      by_ordered.push_back(one.line);
    else if (group.stands_at_list(one))
      by_shipped.push_back(one.line);
  }
}

std::vector<int> lines_at_list(const seed_sale_block& m) {
  std::vector<int> at_list;
  goods_at_hand known(m.database);
  std::vector<bool> seen(m.at.item.lines() + 1);
  for (int line = 1; line < std::ssize(seen); ++line) {
    if (!m.at.item.link(line) || seen[line]) continue;
    group_prices group(m, members_of(m, known, line));
    for (const member& one : group.members) {
      seen[one.line] = true;
      if (!m.at.price.empty(one.line) && (m.doc_address || !m.at.source.link(one.line)) &&
          group.stands_at_list(one))
        at_list.push_back(one.line);
    }
  }
  return at_list;
}

static std::vector<int> follow_list(const seed_sale_block& m, std::vector<int> at_list, priced_by what) {
  std::vector<int> without;
  goods_at_hand known(m.database);
  while (!at_list.empty()) {
    std::vector<member> members = members_of(m, known, at_list[0], what);
    group_prices all(m, members);
    std::vector<int> following;
    std::erase_if(members, [&](const member& one) {
      if (std::erase(at_list, one.line)) following.push_back(one.line);
      return !std::ranges::count(following, one.line) && !all.stands_at_list(one);
    });
    group_prices group(m, std::move(members));
    const mixes_of_group mixes(m, group.members);
    for (const member& one : group.members)
      if (std::ranges::count(following, one.line) && !put_listed_price(m, group, one))
        without.push_back(one.line);
    for (const member& one : group.members) renew_lines_below(m, one.line);
    mixes.follow();
  }
  std::ranges::sort(without);
  return without;
}

std::vector<int> follow_list(const seed_sale_block& m, std::vector<int> at_list) {
  return follow_list(m, std::move(at_list), priced_by::shipped);
}

void others_at_list::follow() const {
  follow_list(m, by_ordered, priced_by::ordered);
  follow_list(m, by_shipped, priced_by::shipped);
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
  const std::vector<int> at_list = lines_at_list(m);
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
