// Lines of the screen as plain parts, and what comes of them back onto it.
#include <cmath>
#include "grkit/packages.h"
#include "grmix.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/seed_units.h"

namespace {

constexpr std::pair<field blend_side::*, double seed_tests::*> tested[] = {
    {&blend_side::purity, &seed_tests::purity},
    {&blend_side::germination, &seed_tests::germination},
    {&blend_side::hard, &seed_tests::hard},
    {&blend_side::weed, &seed_tests::weed},
    {&blend_side::other, &seed_tests::other},
    {&blend_side::inert, &seed_tests::inert},
    {&blend_side::hard_inert, &seed_tests::hard_inert}};

constexpr double whole = 10000;  // as tests and shares are kept: 100 %
double part_in(field f, int line) { return static_cast<double>(f.number(line)) / whole; }
void put_part(field f, double part, int line) { f.put_amount(std::llround(part * whole), line); }

seed_tests tests_in(const blend_side& at, int line) {
  seed_tests tests;
  for (const auto& [column, test] : tested) tests.*test = part_in(at.*column, line);
  return tests;
}

void put_unit_cost(const blend_side& at, double cost, int line) {
  at.cost.put_amount(std::llround(cost * quantity_one), line);
}

}

// Rates and packages may be told in pure live seed: a lot that is being made has no tests yet, but its line
// has.
double pounds_in_one(const blend_side& at, int line) {
  const quiet_units quiet;
  const seed_tests tests = tests_in(at, line);
  const bool is_tested = tests.purity != 0 || tests.germination != 0;
  const double pounds =
      units_in(at.in_unit(line), {"L"}, at.goods(line), {.pls = is_tested ? tests.pure_live() : 0})
          .value_or(1);
  const bool is_pls = !at.is_pls.empty(line) && !is_by_area(at.unit.text(line));
  return is_pls ? pounds / tests.pure_live() : pounds;
}

double bulk_in_pure(const blend_side& at, int line) {
  const std::string mark = at.is_pls.text(line);
  at.is_pls.put(ticked, line);
  const double pure = pounds_in_one(at, line);
  at.is_pls.put("", line);
  const double bulk = pounds_in_one(at, line);
  at.is_pls.put(mark, line);
  return bulk > 0 && pure > 0 ? pure / bulk : 1;
}

told_by_weight note_by_weight(const blend_side& at, int line) {
  const double pure = bulk_in_pure(at, line);
  const bool has_cost = is_typed(at.cost, line) && was_by_weight(at.cost, at.is_pls, line);
  return {.quantity = was_by_weight(at.quantity, at.is_pls, line) ? at.in_units(line) * pure : 0,
          .cost = has_cost ? at.unit_cost(line) / pure : 0};
}

// The figure that was typed: the pure one was rounded, and so isn't exactly as much.
static double as_typed(double figure, double decimals, double rounding) {
  const double round = std::round(figure * decimals) / decimals;
  return std::fabs(figure - round) < rounding ? round : figure;
}

void put_by_weight(const blend_side& at, const told_by_weight& told, int line) {
  const double pure = bulk_in_pure(at, line);
  if (told.quantity != 0)
    put_units(at.quantity, std::llround(as_typed(told.quantity, 1000, 0.0002) / pure * quantity_one), line);
  if (told.cost == 0) return;
  const conversion of_cost(at.cost, line);
  at.put_cost(as_typed(told.cost, quantity_one, 0.0001) * pure, line);
}

// Bushels and bags of 80,000 seeds count alike whatever they weigh: ten and five are fifteen, or thirty bags
// of 40,000. So each of them counts as the mean of those that go in.
namespace {

struct same_packages {
  seed_unit unit = {};
  double seeds = 0;   // in one; 0: it is weighed
  double pounds = 0;  // in one; 0: the components aren't counted so

  // How many of these packages one on the line is. 0: it isn't counted so.
  double in_one(const blend_side& at, int line) const {
    if (!at.is_pls.empty(line)) return 0;
    const seed_unit of_line = at.in_unit(line);
    const bool are_bushels = unit.unit.starts_with('B') && of_line.unit.starts_with('B');
    if (are_bushels || is_same_package(of_line, unit)) return 1;
    return seeds != 0 ? seeds_in_one(of_line, at.goods(line)) / seeds : 0;
  }
  double pounds_in_one(const blend_side& at, int line) const { return pounds * in_one(at, line); }
};

same_packages packages_of(const blend_side& components) {
  same_packages same;
  double packages = 0, pounds = 0;
  for (int n = 1; n <= components.lines(); ++n) {
    if (!components.item.link(n) || components.no_seed.text(n).starts_with('Y')) continue;
    if (same.pounds == 0) {
      same.unit = components.in_unit(n);
      same.seeds = seeds_in_one(same.unit, components.goods(n));
    }
    const double alike = same.in_one(components, n);
    if (alike == 0) return {};
    const double in_one = pounds_in_one(components, n);
    if (same.pounds == 0) same.pounds = in_one / alike;
    packages += components.in_units(n) * alike;
    pounds += components.in_units(n) * in_one;
  }
  if (packages != 0) same.pounds = pounds / packages;
  return same;
}

}

std::vector<blend_part> parts_of(const blend_block& m, const blend_side& at) {
  const same_packages same = packages_of(m.from);
  std::vector<blend_part> parts;
  for (int n = 1; n <= std::max(at.lines(), at.quantity.lines()); ++n) {
    blend_part& p = parts.emplace_back();
    p.quantity = at.in_units(n);
    p.cost = at.unit_cost(n);
    p.is_seed = !at.no_seed.text(n).starts_with('Y');
    p.share = part_in(at.share, n);
    p.tests = tests_in(at, n);
    if (!p.is_seed) continue;
    p.pounds_in_one = p.own_pounds = pounds_in_one(at, n);
    if (const double alike = same.pounds_in_one(at, n); alike != 0) p.pounds_in_one = alike;
  }
  make_shares_whole(parts);
  return parts;
}

bool put_component(const blend_block& m, int line, amount quantity) {
  if (m.from.is_pls.empty(line)) return take_quantity(m, m.from, line, quantity);
  put_units(m.from.quantity, quantity, line);
  return false;
}

seed_going_in going_in(const blend_block& m) {
  seed_going_in all{.promised_by = {m.at.order.link(), m.at.bill.link()}};
  if (letters_of(m) & (process::flags::unfinished | process::flags::bill_of_materials)) return all;
  for (int n = m.from.lines(); n; --n) {
    const bool is_pls = !m.from.is_pls.empty(n) && !is_by_area(m.from.unit.text(n));
    all.add(m.from, n, m.from.in_units(n) * (is_pls ? bulk_in_pure(m.from, n) : 1));
  }
  return all;
}

void put_quantities(const blend_block& m, const std::vector<blend_part>& parts) {
  for (int n = 1; n <= std::ssize(parts); ++n) {
    const amount quantity = std::llround(parts[n - 1].quantity * quantity_one);
    if (quantity != m.from.quantity.quantity(n)) put_component(m, n, quantity);
  }
}

void put_shares(const blend_side& at, const std::vector<blend_part>& parts) {
  for (int n = 1; n <= std::ssize(parts); ++n) put_part(at.share, parts[n - 1].share, n);
}

void put_tests(const blend_side& at, const seed_tests& tests, int line) {
  for (const auto& [column, test] : tested) put_part(at.*column, tests.*test, line);
}

void fit_inert(const blend_side& at, const seed_tests& of_lot, int line) {
  seed_tests told = of_lot;
  told.put_purity(part_in(at.purity, line));
  put_part(at.inert, told.inert, line);
}

// The finished lots -----------------------------------------------------------------------------------------

namespace {

// A blend of one kind of seed is that kind, until another is named.
void name_finished(const blend_block& m) {
  if (m.to.item.link() || !m.from.item.link() || !m.at.kind.text().starts_with('B')) return;
  put_goods(m.to, m.from.item.link(), 0, 1);
  m.to.account.put_account(m.from.offset.account());
  m.to.offset.put_account(m.from.account.account());
}

// What a laboratory has found stands, whatever follows from the components; also for further lots of the same
// blend, until somebody tells theirs.
void test_finished(const blend_block& m, const blend_totals& all) {
  for (const auto& [column, test] : tested) {
    const field at = m.to.*column;
    if (!is_typed(at)) put_part(at, all.tests.*test, 1);
    for (int n = m.to.lines(); n > 1; --n)
      if (!is_typed(at, n)) at.put(at.text(), n);
  }
}

// Each finished lot costs the same for a pound, unless somebody has told another cost.
void cost_finished(const blend_block& m, const blend_totals& all, finding what) {
  const std::vector<blend_part> finished = parts_of(m, m.to);
  const double pounds = blended(finished).pounds, a_pound = ratio(all.worth, pounds);
  for (int n = 1; n <= std::ssize(finished); ++n) {
    const blend_part& p = finished[n - 1];
    if (what != finding::all_but_yield) put_part(m.to.share, ratio(p.pounds(), all.pounds), n);
    if (!is_typed(m.to.cost, n)) put_unit_cost(m.to, a_pound * p.pounds_in_one, n);
  }
}

}

void renew_blend(const blend_block& m, finding what) {
  const std::vector<blend_part> components = parts_of(m, m.from);
  const blend_totals all = blended(components);
  for (int n = 1; n <= std::max(m.to.lines(), 1); ++n)
    put_if_empty(m.to.unit, (n == 1 ? m.from : m.to).unit.text(), n);
  name_finished(m);
  if (all.pounds != 0 && what != finding::all_but_tests) test_finished(m, all);
  if (m.to.quantity.empty() && all.pounds != 0) {
    const double alike = packages_of(m.from).pounds_in_one(m.to, 1),
                 in_one = alike != 0 ? alike : pounds_in_one(m.to, 1);
    put_units(m.to.quantity, std::llround(ratio(all.pounds, in_one) * quantity_one));
  }
  cost_finished(m, all, what);
}

// As it is shown before the line is marked as pure live seed, and then told by that.
static double own_cost(const blend_block& m, const blend_side& at, int line) {
  const bool is_pls = !at.is_pls.empty(line) && !is_by_area(at.unit.text(line));
  const double own = std::round(cost_of_goods(m, at, line) * quantity_one) / quantity_one;
  return is_pls ? own / tests_in(at, line).pure_live() : own;
}

void put_own_cost(const blend_block& m, const blend_side& at, int line) {
  put_unit_cost(at, own_cost(m, at, line), line);
}

void recost_blend(const blend_block& m) {
  for (int n = m.from.lines(); n; --n)
    if (m.from.item.link(n)) put_own_cost(m, m.from, n);
  renew_blend(m, finding::all_but_tests);
}
