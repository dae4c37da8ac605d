// A line for freight, handling and the like is shared out among the lines of seed, by their weight. Each
// share goes into the cost of its lot.
//
// The rule: whatever lines of seed the purchase has by now share all of such a cost. Its shares bear its
// number, from 1. Once somebody has typed one of them himself, all of that cost stay as they are: their
// number is 0.
#include <cmath>
#include <map>
#include <ranges>
#include <set>
#include "alerts/alerts.h"
#include "grkit/pure_seed.h"
#include "grvb.h"

namespace {

bool is_seed(const bill_block& m, int line) {
  return m.lot().link(line) && m.own.classes.empty(line) && !goods_of(m, line).has_class("NSD");
}

// What goes back on the same bill bears nothing. Seed that is bought by pure live seed is carried with its
// chaff.
double pounds(const bill_block& m, int line) {
  double weight = static_cast<double>(line_quantity(m, line)) / quantity_one;
  if (!m.seed.is_pls.empty(line) && !is_by_area(m.seed.unit.text(line)))
    pls_to_bulk_f(goods_of(m, line), &weight, nullptr,
                  static_cast<double>(m.seed.pls_share.number(line)) / quantity_one);
  return weight > 0 && to_uomf(&weight, unit_of(m, line), {"L"}, goods_of(m, line)) ? weight : 0;
}

bool bears_costs(const bill_block& m, int line) { return is_seed(m, line) && pounds(m, line) > 0; }

// The lot gets the sum and no quantity: class 7, unless F says so already.
std::string cost_classes(const bill_block& m, int line) {
  char classes[100];
  text_copy_max(classes, m.own.classes.text(line).c_str(), sizeof classes - 5);
  if (!(flags_from_text(classes) & bill_flag::freight)) list_add_item(classes, sizeof classes - 1, "7");
  return classes;
}

// Each takes its part of what is left, so that no cent is lost.
struct by_weight {
  double pounds = 0;
  amount sum = 0, tax = 0;

  std::pair<amount, amount> take(double weight) {
    if (weight <= 0) return {0, 0};
    const double part = pounds > weight ? weight / pounds : 1;
    const amount share = std::llround(static_cast<double>(sum) * part),
                 share_of_tax = std::llround(static_cast<double>(tax) * part);
    pounds -= weight;
    sum -= share;
    tax -= share_of_tax;
    return {share, share_of_tax};
  }
};

struct cost_line {
  std::string number, classes, description, tax_rate;
};

constexpr char as_typed[] = "0";

int behind_tax(const bill_block& m, int seed) { return seed + (has_commission(m, seed) ? 2 : 1); }

void put_on_lot(const bill_block& m, int line, int seed) {
  m.at.item.put_linked(m.at.item.text(seed), m.at.item.link(seed), line);
  m.lot().put_link(m.lot().link(seed), line);
  m.at.account.put_account(m.at.account.account(seed), line);
}

// It costs so much a unit of that seed.
void put_share(const bill_block& m, int line, int seed, std::pair<amount, amount> share_and_tax) {
  const auto [share, tax] = share_and_tax;
  const amount quantity = line_quantity(m, seed);
  m.at.ordered.put(m.at.ordered.text(seed), line);
  m.seed.second.put(m.seed.second.text(seed), line);
  m.seed.unit.put(m.seed.unit.text(seed), line);
  m.seed.package.put(m.seed.package.text(seed), line);
  put_money_or_none(m, m.at.amount, share, line);
  put_money_or_none(m, m.at.price, quantity ? rounded_product(share, units_in_cent, quantity) : 0, line);
  if (m.has_tax) put_money_or_none(m, m.own.tax, tax, line);
}

// Behind the seed's own line, and its commission tax. Gives where.
int add_share(const bill_block& m, const cost_line& of, int seed) {
  const int line = behind_tax(m, seed);
  insert_line(m, line);
  put_on_lot(m, line, seed);
  m.own.shared.put(of.number, line);
  m.own.classes.put(of.classes, line);
  m.at.description.put(of.description, line);
  m.own.tax_rate.put(of.tax_rate, line);
  return line;
}

void cost_nothing(const bill_block& m, int line) {
  for (const field money : {m.at.price, m.at.amount}) clear_money(m, money, line);
  if (m.has_tax) clear_money(m, m.own.tax, line);
}

// One that was ordered stays, and costs nothing: its order would wait for it.
void give_up(const bill_block& m, int line) {
  if (m.own.order.link(line))
    cost_nothing(m, line);
  else
    remove_line(m, line);
}

std::set<std::string> shared_costs(const bill_block& m) {
  std::set<std::string> numbers;
  for (int line = m.own.shared.lines(); line; --line)
    if (is_share(m, line) && m.own.shared.text(line) != as_typed) numbers.insert(m.own.shared.text(line));
  return numbers;
}
}

bool is_share(const bill_block& m, int line) { return !m.own.shared.empty(line); }

int line_behind(const bill_block& m, int seed) {
  int line = behind_tax(m, seed);
  while (is_share(m, line)) ++line;
  return line;
}

void spread_cost_line(bill_block& m, int line) {
  if (m.own.classes.empty(line) && seed_goods(m.at.item.link(line), m.database).has_class("FRT"))
    m.own.classes.put("7,B", line);
  const amount sum = m.at.amount.number(line);
  if (m.own.classes.empty(line) || !sum || m.lot().link(line)) return;
  by_weight left{.sum = sum, .tax = m.own.tax.number(line)};
  int seeds = 0;
  for (int at = last_line(m); at; --at)
    if (bears_costs(m, at)) {
      left.pounds += pounds(m, at);
      ++seeds;
    }
  if (seeds < 2 || !ask_yes_no(message::about_record, "Apportion this line's cost to all seed lines")) return;
  int number = 1;
  while (shared_costs(m).contains(std::to_string(number))) ++number;
  const cost_line cost{std::to_string(number), cost_classes(m, line), m.at.description.text(line),
                       m.own.tax_rate.text(line)};
  give_up(m, line);
  for (int at = last_line(m); at; --at)
    if (bears_costs(m, at)) put_share(m, add_share(m, cost, at), at, left.take(pounds(m, at)));
  redisplay();
  calculate_totals(m);
}

void keep_share_as_typed(const bill_block& m, int line) {
  const std::string number = m.own.shared.text(line);
  if (number.empty() || number == as_typed) return;
  for (int other = m.own.shared.lines(); other; --other)
    if (m.own.shared.text(other) == number) m.own.shared.put(as_typed, other);
}

namespace {

struct seed_line {
  int line;
  double pounds;
  int share = 0;  // of the cost; 0: it has none
};
struct sharing {
  std::vector<seed_line> seeds;  // first those that bear something
  std::vector<int> left_over;    // shares
};

// A line of seed has the next share below it that is of its lot.
sharing shares_of(const bill_block& m, const std::string& number, int deleted) {
  sharing s;
  for (int line = 1, last = last_line(m); line <= last; ++line)
    if (m.own.shared.text(line) == number)
      s.left_over.push_back(line);
    else if (line != deleted && is_seed(m, line))
      s.seeds.push_back({line, pounds(m, line)});
  std::ranges::stable_partition(s.seeds, [](const seed_line& l) { return l.pounds > 0; });
  for (seed_line& seed : s.seeds) {
    const auto is_its = [&](int share) { return m.lot().link(share) == m.lot().link(seed.line); };
    auto own = std::ranges::find_if(s.left_over, [&](int l) { return l > seed.line && is_its(l); });
    if (own == s.left_over.end()) own = std::ranges::find_if(s.left_over, is_its);
    if (own == s.left_over.end()) continue;
    seed.share = *own;
    s.left_over.erase(own);
  }
  return s;
}

// Seed that has another lot by now takes its share along; what was typed since gets one.
void give_each_a_share(const bill_block& m, const cost_line& cost) {
  sharing s = shares_of(m, cost.number, 0);
  std::vector<int> lacking;
  for (const seed_line& seed : s.seeds) {
    if (seed.share || seed.pounds <= 0) continue;
    if (s.left_over.empty()) {
      lacking.push_back(seed.line);
    } else {
      put_on_lot(m, s.left_over[0], seed.line);
      s.left_over.erase(s.left_over.begin());
    }
  }
  while (!lacking.empty()) {
    add_share(m, cost, lacking.back());
    lacking.pop_back();
  }
}

// No seed is left that could bear it: it is a cost of its own until some is typed. Its account has to be
// told.
void take_off_lot(const bill_block& m, int line) {
  m.at.item.put_linked("", 0, line);
  m.lot().put_link(0, line);
  m.at.account.put_account({}, line);
  for (const field f : {m.seed.unit, m.seed.package, m.seed.location, m.seed.is_pls, m.seed.pls_share})
    f.put("", line);
  for (const field f : {m.at.ordered, m.seed.second}) f.put("1", line);
  balance_line(m, line);
}

void share_anew(const bill_block& m, const std::string& number, int deleted) {
  by_weight left;
  int any = 0;
  for (int line = m.own.shared.lines(); line; --line) {
    if (m.own.shared.text(line) != number) continue;
    left.sum += m.at.amount.number(line);
    left.tax += m.own.tax.number(line);
    any = line;
  }
  if (!deleted)
    give_each_a_share(
        m, {number, m.own.classes.text(any), m.at.description.text(any), m.own.tax_rate.text(any)});
  const sharing s = shares_of(m, number, deleted);
  for (const seed_line& seed : s.seeds)
    if (seed.share) left.pounds += std::max(seed.pounds, 0.0);
  const bool is_borne = left.pounds > 0;
  if (!is_borne && !deleted) return;
  for (const seed_line& seed : s.seeds | std::views::reverse)
    if (is_borne && seed.share) put_share(m, seed.share, seed.line, left.take(seed.pounds));
  for (const int line : s.left_over | std::views::reverse)
    if (!is_borne && m.at.amount.number(line))
      take_off_lot(m, line);
    else if (line > current_pws()->curline)
      remove_line(m, line);
    else
      cost_nothing(m, line);
}
}

void renew_shares(const bill_block& m) {
  for (const std::string& number : shared_costs(m)) share_anew(m, number, 0);
}

void move_typed_shares(const bill_block& m, int seed, mlDMA former_lot) {
  for (int line = behind_tax(m, seed); m.own.shared.text(line) == as_typed; ++line)
    if (m.lot().link(line) == former_lot) put_on_lot(m, line, seed);
}

void drop_shares(const bill_block& m, int line) {
  if (is_share(m, line)) return keep_share_as_typed(m, line);
  if (is_seed(m, line))
    for (const std::string& number : shared_costs(m)) share_anew(m, number, line);
}

// Costs behind the seed that follow its weight to the cent, and aren't marked yet.
static std::vector<std::vector<int>> costs_by_weight(const bill_block& m) {
  struct cost {
    std::vector<int> lines;
    std::size_t count = 0;
    by_weight all;
  };
  if (!m.own.classes.lines()) return {};
  std::map<std::tuple<int, std::string, std::string>, cost> costs;  // place behind the seed, classes, text
  const auto each = [&](const std::function<void(cost&, int line, double weight)>& visit) {
    for (int seed = last_line(m); seed; --seed) {
      if (!bears_costs(m, seed)) continue;
      const int first = behind_tax(m, seed);
      for (int line = first; m.lot().link(line) == m.lot().link(seed) && !m.own.classes.empty(line); ++line)
        if (!is_share(m, line) && line_quantity(m, line) == line_quantity(m, seed))
          visit(costs[{line - first, m.own.classes.text(line), m.at.description.text(line)}], line,
                pounds(m, seed));
    }
  };
  each([&](cost& c, int line, double weight) {
    ++c.count;
    c.all.pounds += weight;
    c.all.sum += m.at.amount.number(line);
  });
  each([&](cost& c, int line, double weight) {
    if (c.all.take(weight).first == m.at.amount.number(line)) c.lines.push_back(line);
  });
  std::vector<std::vector<int>> found;
  for (auto& [key, c] : costs)
    if (c.count > 1 && c.lines.size() == c.count) found.push_back(std::move(c.lines));
  return found;
}

void keep_costs_as_typed(const bill_block& m) {
  for (const std::vector<int>& lines : costs_by_weight(m))
    for (const int line : lines) m.own.shared.put(as_typed, line);
}

void recognise_shares(const bill_block& m) {
  if (m.own.shared.lines()) return;
  int number = 0;
  for (const std::vector<int>& lines : costs_by_weight(m)) {
    ++number;
    for (const int line : lines) m.own.shared.put(std::to_string(number), line);
  }
}
