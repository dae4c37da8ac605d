// A line for freight, handling and the like is shared out among the lines of seed, by their weight. Each
// share goes into the cost of its lot.
#include <cmath>
#include "alerts/alerts.h"
#include "grvb.h"

namespace {

// What goes back on the same bill bears nothing.
bool is_seed(const bill_block& m, int line) {
  return m.lot().link(line) && m.own.classes.empty(line) && line_quantity(m, line) > 0 &&
         !goods_of(m, line).has_class("NSD");
}

double pounds(const bill_block& m, int line) {
  double weight = static_cast<double>(line_quantity(m, line)) / quantity_one;
  return to_uomf(&weight, unit_of(m, line), {"L"}, goods_of(m, line)) ? weight : 0;
}

// The lot gets the sum and no quantity: class 7, unless F says so already.
std::string cost_classes(const bill_block& m, int line) {
  char classes[100];
  text_copy_max(classes, m.own.classes.text(line).c_str(), sizeof classes - 5);
  if (!(flags_from_text(classes) & bill_flag::freight)) list_add_item(classes, sizeof classes - 1, "7");
  return classes;
}

struct cost_line {
  std::string classes, description, tax_rate;
  amount sum, tax;
};

int first_share(const bill_block& m, int seed) { return seed + (has_commission(m, seed) ? 2 : 1); }

// The line costs so much a unit of that seed.
void put_on_seed(const bill_block& m, int line, int seed) {
  const amount quantity = line_quantity(m, seed), share = m.at.amount.number(line);
  m.at.item.put_linked(m.at.item.text(seed), m.at.item.link(seed), line);
  m.lot().put_link(m.lot().link(seed), line);
  m.at.ordered.put(m.at.ordered.text(seed), line);
  m.seed.second.put(m.seed.second.text(seed), line);
  m.seed.unit.put(m.seed.unit.text(seed), line);
  m.seed.package.put(m.seed.package.text(seed), line);
  m.at.account.put_account(m.at.account.account(seed), line);
  put_money_or_none(m, m.at.price, quantity ? rounded_product(share, per_cent, quantity) : 0, line);
}

// Behind the seed's own line, and its commission tax
void add_share(const bill_block& m, const cost_line& of, int seed, amount share, amount tax) {
  const int line = first_share(m, seed);
  insert_line(m, line);
  m.own.classes.put(of.classes, line);
  m.at.description.put(of.description, line);
  put_money_or_none(m, m.at.amount, share, line);
  put_on_seed(m, line, seed);
  m.own.tax_rate.put(of.tax_rate, line);
  if (m.has_tax) put_money_or_none(m, m.own.tax, tax, line);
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
  double all = 0;
  int seeds = 0;
  for (int at = last_line(m); at; --at)
    if (is_seed(m, at)) {
      all += pounds(m, at);
      ++seeds;
    }
  if (seeds < 2 || all <= 0 ||
      !ask_yes_no(message::about_record, "Apportion this line's cost to all seed lines"))
    return;
  const cost_line cost{cost_classes(m, line), m.at.description.text(line), m.own.tax_rate.text(line), sum,
                       m.own.tax.number(line)};
  give_up(m, line);
  // Each takes its part of what is left, so that no cent is lost.
  amount sum_left = cost.sum, tax_left = cost.tax;
  for (int at = last_line(m); at; --at) {
    if (!is_seed(m, at)) continue;
    const double weight = pounds(m, at), part = all > weight ? weight / all : 1;
    const amount share = std::llround(static_cast<double>(sum_left) * part),
                 tax = std::llround(static_cast<double>(tax_left) * part);
    add_share(m, cost, at, share, tax);
    sum_left -= share;
    tax_left -= tax;
    all -= weight;
  }
  redisplay();
  calculate_totals(m);
}

void move_shares(const bill_block& m, int seed, mlDMA former_lot) {
  if (!former_lot || m.lot().link(seed) == former_lot || !is_seed(m, seed)) return;
  const auto is_share = [&](int line) {
    return m.lot().link(line) == former_lot &&
           flags_from_text(m.own.classes.text(line).c_str()) & bill_flag::without_quantity;
  };
  for (int line = first_share(m, seed); is_share(line); ++line) put_on_seed(m, line, seed);
}
