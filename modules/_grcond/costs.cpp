// What went into a process is spread over what has come out. Over all TO lines when the sheet has type K, and
// for a composed packet; else over those whose own class is K. Each gets the same cost for the same quantity.
// A line whose cost was typed keeps it, until that is emptied, and the others share the rest.
#include <cmath>
#include "grcond.h"
#include "modules/document/typed.h"
#include "seedstock/sheet_costs.h"

namespace {

double worth_of_from(const sheet_block& m) {
  double sum = 0;
  for (int n = m.from.lines(); n; --n)
    if (!list_shares_item(m.from.classes.text(n).c_str(), sheet_class::only_commits))
      sum += m.from.in_units(n) * m.from.unit_cost(n);
  return sum;
}

std::vector<int> lines_to_cost(const sheet_block& m, bool over_all) {
  std::vector<int> lines;
  for (int n = 1; n <= m.to.lines(); ++n)
    if (m.to.item.link(n) && (over_all || list_shares_item(m.to.classes.text(n).c_str(), "K")))
      lines.push_back(n);
  return lines;
}

}

// While this is the same, the costs that were spread hold.
static std::array<amount, 3> state_of_lines(const sheet_block& m) {
  amount quantity = 0;
  for (int n = m.to.lines(); n; --n) quantity += m.to.quantity.quantity(n);
  return {m.from.lines() * amount{1000} + m.to.lines(), std::llround(worth_of_from(m) * quantity_one),
          quantity};
}

void keep_spread(sheet_block& m) { m.spread = state_of_lines(m); }

static bool spreads_over_all(const sheet_block& m) { return has_type(m, "K") || m.screen->mode == composing; }

static bool has_told_cost(const sheet_block& m, int line) { return !m.at.own_cost.empty(line); }

// Some line has to bear what the others leave: where costs were typed on all lines, only the one that was
// typed last holds. That of a single line stays whatever else is corrected.
static void leave_rest_to_others(const sheet_block& m, int typed) {
  const std::vector<int> lines = lines_to_cost(m, true);
  if (!typed && lines.size() < 2) return;
  if (!std::ranges::all_of(lines, [&](int n) { return has_told_cost(m, n); })) return;
  for (const int n : lines)
    if (n != typed) m.at.own_cost.put("", n);
}

// As the lines will be posted: what came out costs to the cent what went in.
static void extend_spread(const sheet_block& m) {
  const column taken(0, m.from.worth), given(0, m.to.worth);
  const auto only_commits = [](const sheet_fields& at, int n) {
    return list_shares_item(at.classes.text(n).c_str(), sheet_class::only_commits) != 0;
  };
  amount all = 0, rounding = 0;
  for (int n = taken.lines(); n; --n) {
    if (!only_commits(m.from, n)) all += taken.number(n);
    rounding += rounding_of_cost(m.from.quantity.quantity(n));
  }
  std::vector<amount> cents;
  std::vector<bool> told;
  for (int n = 1; n <= given.lines(); ++n) {
    cents.push_back(only_commits(m.to, n) ? 0 : given.number(n));
    told.push_back(has_told_cost(m, n));
    rounding += rounding_of_cost(m.to.quantity.quantity(n));
  }
  spread_to_the_cent(all, cents, told, rounding);
  for (int n = given.lines(); n; --n)
    if (cents[n - 1] && cents[n - 1] != given.number(n)) m.to.worth.put_amount(cents[n - 1], n);
}

static void spread(const sheet_block& m) {
  const bool over_all = spreads_over_all(m);
  const std::vector<int> lines = lines_to_cost(m, over_all);
  if (lines.empty()) return;
  const seed_unit counted_in = m.to.in_unit(lines[0]);
  const auto keeps = [&](int n) { return over_all && has_told_cost(m, n); };
  double pool = worth_of_from(m), quantity = 0;
  for (const int n : lines) {
    double part = m.to.in_units(n);
    if (keeps(n))
      pool -= part * m.to.unit_cost(n);
    else if (to_uomf(&part, m.to.in_unit(n), counted_in, m.to.goods(n)))
      quantity += part;
  }
  for (const int n : lines) {
    double cost = quantity > 0 ? pool / quantity : 0;
    if (!keeps(n) && to_uomf(nullptr, counted_in, m.to.in_unit(n), m.to.goods(n), &cost))
      m.to.put_cost(cost, n);
  }
  if (over_all) extend_spread(m);
}

void spread_costs(sheet_block& m) {
  const int typed = m.to.cost.is_current() && was_edited() ? current_pws()->curline : 0;
  if (typed) m.at.own_cost.put(m.to.cost.empty(typed) ? "" : "Y", typed);
  if (spreads_over_all(m)) leave_rest_to_others(m, typed);
  spread(m);
  keep_spread(m);
}

// The seed on all lines, read once: it holds until varieties or quantities change. Until something is weighed
// all TO lines may bring something.
struct seed_on_lines {
  std::vector<mlDMA> from, to;

  explicit seed_on_lines(const sheet_block& m) {
    const column weighed(0, m.to.quantity);
    bool is_weighed = false;
    for (int n = m.to.lines(); n; --n) is_weighed |= m.to.item.link(n) && weighed.quantity(n);
    goods_at_hand goods(m.database);
    const auto seed = [&](const sheet_fields& at, int n) {
      const mlDMA variety = at.item.link(n), lot = at.lot().link(n);
      return goods[lot ? lot : variety].has_class("NSD") ? 0 : variety;
    };
    for (int n = 1; n <= m.from.lines(); ++n) from.push_back(seed(m.from, n));
    for (int n = 1; n <= m.to.lines(); ++n)
      to.push_back(!is_weighed || weighed.quantity(n) ? seed(m.to, n) : 0);
  }
};

// The FROM lines of which the TO line is made.
static std::vector<int> sources_of(const sheet_block& m, int line, const seed_on_lines& seed) {
  return lines_gone_into(line, m.to.item.link(line), seed.from, seed.to);
}

// What went into the TO line, in its unit; of several lots it is the average. 0: that can't be told. Another
// variety costs as much by weight, or in the same packages.
static double cost_from(const sheet_block& m, int line, const std::vector<int>& sources) {
  const bool inherits = m.screen->mode == processing && m.to.item.link(line) &&
                        !m.to.goods(line).has_class("NSD") && !has_type(m, "F,MCA");
  if (!inherits) return 0;
  double worth = 0, quantity = 0;
  for (const int n : sources) {
    seed_unit unit = m.from.in_unit(n);
    double part = m.from.in_units(n), cost = m.from.unit_cost(n);
    if (m.from.item.link(n) != m.to.item.link(line) && !is_same_package(unit, m.to.in_unit(line))) {
      const seed_unit pounds{"L"};
      if (!to_uomf(&part, unit, pounds, m.from.goods(n), &cost)) return 0;
      unit = pounds;
    }
    if (!to_uomf(&part, unit, m.to.in_unit(line), m.to.goods(line), &cost)) return 0;
    if (sources.size() == 1) return cost;
    worth += part * cost;
    quantity += part;
  }
  return quantity > 0 ? worth / quantity : 0;
}

// The FROM lines that have taken seed out of the lot into which the TO line puts it.
static std::vector<int> lines_out_of_its_lot(const sheet_block& m, int line) {
  const mlDMA lot = m.to.lot().link(line);
  std::vector<int> lines;
  for (int n = 1; lot && n <= m.from.lines(); ++n)
    if (m.from.lot().link(n) == lot) lines.push_back(n);
  return lines;
}

// A lot that has cost nothing yet costs what went into it. So does what comes back into its lot on a filed
// sheet: other seed may have come there since.
static void inherit_cost(const sheet_block& m, int line, const seed_on_lines& seed) {
  const std::vector<int> own = lines_out_of_its_lot(m, line);
  const bool comes_back = !own.empty() && is_in_books(m.working_record) && !is_typed(m.to.cost, line);
  const double cost = comes_back               ? cost_from(m, line, own)
                      : m.to.cost.number(line) ? 0
                                               : cost_from(m, line, sources_of(m, line, seed));
  if (cost != 0) m.to.put_cost(cost, line);
}
void inherit_cost(const sheet_block& m, int line) { inherit_cost(m, line, seed_on_lines(m)); }

static void inherit_costs(const sheet_block& m) {
  const seed_on_lines seed(m);
  for (int n = m.to.lines(); n; --n) inherit_cost(m, n, seed);
}

void renew_costs(sheet_block& m) {
  for (const sheet_fields* at : {&m.from, &m.to})
    for (int n = at->lines(); n; --n)
      if (at->item.link(n) && (at == &m.from || !has_told_cost(m, n))) offer_cost(m, *at, n);
  inherit_costs(m);
  spread(m);
  keep_spread(m);
}

// Seed that lay in the lot before has its own cost, as what comes back does. A filed line tells whether any
// did, also when its sheet was voided meanwhile, and counts as the last that came.
static bool has_own_cost(const sheet_block& m, int line) {
  const mlDMA variety = m.to.item.link(line), lot = m.to.lot().link(line);
  const bool is_filed = lines_out_of_its_lot(m, line).empty() && is_in_books(m.working_record);
  for (const sheet_line& l : sheet_lines(is_filed ? m.working_record : nullptr, sheet_side::to))
    if (l.variety == variety && l.lot == lot && !l.moved.empty() &&
        !stored_move(variety, lot, l.moved).like_lot)
      return false;
  return cost_of_goods(m, m.to, line) != 0;
}

std::vector<int> spread_lines(const sheet_block& m) {
  std::vector<int> lines;
  column costs(0, m.to.cost);
  spread(m);
  for (const int n : lines_to_cost(m, spreads_over_all(m))) {
    if (!has_told_cost(m, n) && m.to.cost.number(n) == costs.number(n)) lines.push_back(n);
    m.to.cost.put(costs[n], n);
    m.to.extend(n);
  }
  return lines;
}

void take_spread_back(const sheet_block& m, const std::vector<int>& lines) {
  const quiet_units quiet;
  const seed_on_lines seed(m);
  for (const int n : lines) {
    const std::string before = m.to.cost.text(n);
    offer_cost(m, m.to, n);
    inherit_cost(m, n, seed);
    if (m.to.cost.number(n)) continue;
    m.to.cost.put(before, n);
    m.to.extend(n);
  }
  spread(m);  // over those that have K themselves
}

// What the line costs as long as nobody has typed another cost. 0 for a write-down, which is always typed.
static amount proposed_cost(const sheet_block& m, int line, const seed_on_lines& seed) {
  if (has_type(m, "F")) return 0;
  const std::string before = m.to.cost.text(line);
  m.to.put_cost(cost_of_goods(m, m.to, line), line);
  inherit_cost(m, line, seed);
  const amount proposed = m.to.cost.number(line);
  m.to.cost.put(before, line);
  m.to.extend(line);
  return proposed;
}

std::vector<int> lines_at_proposed_cost(const sheet_block& m) {
  const quiet_units quiet;
  const seed_on_lines seed(m);
  std::vector<int> lines;
  for (int n = m.to.lines(); n; --n)
    if (m.to.item.link(n) && m.to.cost.number(n) == proposed_cost(m, n, seed)) lines.push_back(n);
  return lines;
}

void propose_costs(const sheet_block& m, const std::vector<int>& lines) {
  const quiet_units quiet;
  const seed_on_lines seed(m);
  for (const int n : lines) {
    const amount proposed = proposed_cost(m, n, seed);
    offer_cost(m, m.to, n);
    m.to.cost.put_amount(proposed, n);
    m.to.extend(n);
  }
}

// The TO lines that cost what went into them. So do those that have no cost because nobody could tell what
// they are made of, or because that has none yet.
std::vector<int> all_heirs(const sheet_block& m) {
  const quiet_units quiet;
  const seed_on_lines seed(m);
  std::vector<int> heirs;
  for (int n = m.to.lines(); n; --n) {
    const std::vector<int> sources = sources_of(m, n, seed);
    const amount now = m.to.cost.number(n), inherited = std::llround(cost_from(m, n, sources) * quantity_one);
    if (sources.empty() ? !now : now == inherited && !has_own_cost(m, n)) heirs.push_back(n);
  }
  return heirs;
}

std::vector<int> heirs_before(const sheet_block& m, field typed, int line) {
  const former_text before(typed, line);
  return all_heirs(m);
}

// A line whose wrong lot was deleted has no cost until the right lot is typed: nobody can tell before what it
// is made of.
void inherit_anew(const sheet_block& m, const std::vector<int>& lines) {
  const seed_on_lines seed(m);
  for (const int n : lines) {
    m.to.put_cost(0, n);
    inherit_cost(m, n, seed);
  }
}

// A FROM line has got its cost late. Now the TO lines that were made of it get theirs.
void pass_cost_on(const sheet_block& m, int from) {
  const seed_on_lines seed(m);
  for (int n = m.to.lines(); n; --n)
    if (std::ranges::count(sources_of(m, n, seed), from)) inherit_cost(m, n, seed);
}

// Charges and tasks are few: they are simply added up again.
static bool renew_sums(const sheet_block& m) {
  const field sums[] = {m.charge.total, m.work.all_task_time};
  const std::string before[] = {sums[0].text(), sums[1].text()};
  renew_charge_total(m);
  renew_times(m);
  return sums[0].text() != before[0] || sums[1].text() != before[1];
}

bool renew_figures(sheet_block& m) {
  if (m.copied_charge) m.charge.billed.clear(m.copied_charge + 1);  // no invoice has the copy
  m.copied_charge = m.deleted_line = 0;
  const bool has_moved = state_of_lines(m) != m.spread;
  if (has_moved) {
    renew_loads(m);
    spread_costs(m);
    follow_charges(m);
    renew_charges(m);
  }
  const bool is_worth_other = extend_at_contract_cost(m);
  return renew_sums(m) || has_moved || is_worth_other;
}

int follow_lines() {
  sheet_block& m = current_sheet();
  if (m.screen && m.changed && renew_figures(m)) redisplay();
  return 0;
}

// A cost that is emptied is the usual one again.
int spread_field() {
  sheet_block& m = current_sheet();
  const field at{current_pws()->curprompt};
  if (!m.screen || !was_edited() || !may_change(m)) return 0;
  const int line = current_pws()->curline;
  const bool is_load = m.screen->mode == receiving && at == m.to.cost;
  if (is_load && at.empty(line)) price_loads(m, {line});
  if (is_load) correct_repeated(m, at, line);
  side_of(m, at).extend(line);
  spread_costs(m);
  if (at == m.to.cost && at.empty(line)) propose_costs(m, {line});
  return 0;
}
