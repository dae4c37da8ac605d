// Bags among the components: as many as the finished seed fills. What one holds stands in its own record.
#include <cmath>
#include "grkit/packages.h"
#include "grmix.h"
#include "modules/document/typed.h"
#include "tables/variety.h"

namespace {

constexpr double rounding = 0.00005;

double pounds_held(const std::string& package, const seed_goods& seed) {
  return package.empty() ? 0 : units_in({"U", package}, {"L"}, seed).value_or(0);
}

// A bag gets the finished seed that is packed in its size. What no line names, as a pallet, holds all of it.
double pounds_to_pack(const blend_block& m, double one_holds) {
  const std::vector<blend_part> finished = parts_of(m, m.to);
  double packed_so = 0;
  for (int n = 1; n <= std::ssize(finished); ++n)
    if (std::abs(pounds_held(m.to.package.text(n), m.to.goods(n)) - one_holds) < rounding)
      packed_so += finished[n - 1].pounds();
  return packed_so != 0 ? packed_so : blended(finished).pounds;
}

// 0: it isn't a bag, or nobody knows what it holds.
amount bags_to_fill(const blend_block& m, int line) {
  const seed_goods bag = m.from.goods(line);
  if (!bag.has_class("PAK")) return 0;
  const double holds = pounds_held(bag.variety_text(variety::text::packaging), m.to.goods(1));
  if (holds == 0) return 0;
  return static_cast<amount>(std::ceil(pounds_to_pack(m, holds) / holds - rounding)) * quantity_one;
}

}

std::vector<int> bags_as_packed(const blend_block& m) {
  const field quantity = m.from.quantity, current{current_pws()->curprompt};
  const int line = current_pws()->curline;
  const bool names_goods = current == m.from.item || current == m.to.item;
  const former_text before(names_goods ? field{} : current, line);
  std::vector<int> lines;
  for (int n = 1; n <= m.from.lines(); ++n) {
    const bool is_being_typed = quantity.is_current() && n == line;
    const amount bags = is_being_typed || quantity.empty(n) ? 0 : bags_to_fill(m, n);
    if (bags && bags == quantity.quantity(n) && !is_typed(quantity, n)) lines.push_back(n);
  }
  return lines;
}

void pack_anew(const blend_block& m, const std::vector<int>& lines) {
  bool has_changed = false;
  for (const int n : lines) {
    const amount bags = bags_to_fill(m, n);
    if (!bags || bags == m.from.quantity.quantity(n)) continue;
    put_component(m, n, bags);
    has_changed = true;
  }
  if (has_changed) renew_blend(m, finding::all_but_tests);
}

int pack() {
  blend_block& m = current_blend();
  if (!m.screen || !document_edited(m)) return 0;
  for (int n = 1; n <= m.from.lines(); ++n)
    if (const amount bags = bags_to_fill(m, n)) put_component(m, n, bags);
  renew_blend(m, finding::all_but_tests);
  redisplay();
  return 0;
}
