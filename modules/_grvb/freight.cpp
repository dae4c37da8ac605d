// A line for freight, handling and the like is shared out among the lines of seed, by their weight. Each
// share goes into the cost of its lot.
#include <cmath>
#include "alerts/alerts.h"
#include "grvb.h"
#include "seedstock/varieties.h"

namespace {

bool is_seed(const bill_block& m, int line) {
  return m.lot().link(line) && m.own.classes.empty(line) && !goods_of(m, line).has_class("NSD");
}

// What goes back on the same bill bears nothing.
double pounds(const bill_block& m, int line) {
  double weight = static_cast<double>(line_quantity(m, line)) / quantity_one;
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
  std::string classes, description, tax_rate;
};

int first_share(const bill_block& m, int seed) { return seed + (has_commission(m, seed) ? 2 : 1); }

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
  put_money_or_none(m, m.at.price, quantity ? rounded_product(share, per_cent, quantity) : 0, line);
  if (m.has_tax) put_money_or_none(m, m.own.tax, tax, line);
}

// Behind the seed's own line, and its commission tax
void add_share(const bill_block& m, const cost_line& of, int seed, std::pair<amount, amount> share_and_tax) {
  const int line = first_share(m, seed);
  insert_line(m, line);
  put_on_lot(m, line, seed);
  m.own.classes.put(of.classes, line);
  m.at.description.put(of.description, line);
  m.own.tax_rate.put(of.tax_rate, line);
  put_share(m, line, seed, share_and_tax);
}

// One that was ordered stays, and costs nothing: its order would wait for it.
void give_up(const bill_block& m, int line) {
  if (!m.own.order.link(line)) return remove_line(m, line);
  for (const field money : {m.at.price, m.at.amount}) clear_money(m, money, line);
  if (m.has_tax) clear_money(m, m.own.tax, line);
}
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
  const cost_line cost{cost_classes(m, line), m.at.description.text(line), m.own.tax_rate.text(line)};
  give_up(m, line);
  for (int at = last_line(m); at; --at)
    if (bears_costs(m, at)) add_share(m, cost, at, left.take(pounds(m, at)));
  redisplay();
  calculate_totals(m);
}

namespace {

// What somebody has typed for the same lot is described as its seed, and stays as it is.
bool is_share(const bill_block& m, int line, mlDMA lot) {
  return lot && m.lot().link(line) == lot &&
         flags_from_text(m.own.classes.text(line).c_str()) & bill_flag::without_quantity &&
         m.at.description.text(line) != SeedBuildDescription(get::read(T_ITEM, m.at.item.link(line)).get());
}

// A line that was copied stands between the other one and its shares.
bool is_copy(const bill_block& m, int line, mlDMA lot) {
  const int above = line > 2 && has_commission(m, line - 2) ? line - 2 : line - 1;
  return above > 0 && is_seed(m, above) && m.lot().link(above) == lot;
}

struct share {
  int line, seed;
};
// Of the same cost, which has the same place behind each line of seed. `changed` may have had another lot:
// its shares are still there.
std::vector<share> shares_like(const bill_block& m, int one, int changed, mlDMA former_lot) {
  std::vector<share> shares;
  const int place = one - first_share(m, changed);
  for (int seed = last_line(m); seed; --seed) {
    const int line = first_share(m, seed) + place;
    const mlDMA lot = seed == changed ? former_lot : m.lot().link(seed);
    const auto is_like = [&](field f) { return f.text(line) == f.text(one); };
    if (is_seed(m, seed) && is_share(m, line, lot) && is_like(m.own.classes) && is_like(m.at.description))
      shares.push_back({line, seed});
  }
  return shares;
}
}

// A share tells by which quantity it was shared out. What somebody has shared out otherwise stays, but goes
// along to another lot.
void renew_shares(const bill_block& m, int changed, mlDMA former_lot) {
  if (!is_seed(m, changed) || is_copy(m, changed, former_lot)) return;
  for (int one = first_share(m, changed); is_share(m, one, former_lot); ++one) {
    const std::vector<share> shares = shares_like(m, one, changed, former_lot);
    by_weight before, now;
    for (const share& s : shares) {
      before.pounds += pounds(m, s.line);
      now.pounds += pounds(m, s.seed);
      now.sum += m.at.amount.number(s.line);
      now.tax += m.own.tax.number(s.line);
    }
    before.sum = now.sum;
    const bool by_quantity = std::ranges::all_of(shares, [&](const share& s) {
      return before.take(pounds(m, s.line)).first == m.at.amount.number(s.line) &&
             (s.seed == changed || line_quantity(m, s.line) == line_quantity(m, s.seed));
    });
    if (shares.size() > 1 && by_quantity)
      for (const share& s : shares) put_share(m, s.line, s.seed, now.take(pounds(m, s.seed)));
  }
  if (m.lot().link(changed) == former_lot) return;
  for (int line = first_share(m, changed); is_share(m, line, former_lot); ++line)
    put_on_lot(m, line, changed);
}

// Of a line of seed that is being deleted. The others bear what it did.
void drop_shares(const bill_block& m, int seed) {
  const mlDMA lot = m.lot().link(seed);
  if (!is_seed(m, seed) || is_copy(m, seed, lot)) return;
  m.seed.second.put("0", seed);
  renew_shares(m, seed, lot);
  for (int line = first_share(m, seed); is_share(m, line, lot);)
    if (m.at.amount.number(line))
      ++line;
    else
      remove_line(m, line);
}
