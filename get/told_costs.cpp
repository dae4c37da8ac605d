#include "told_costs.h"

#include <algorithm>

#include "slotio/items.h"
#include "slotio/slotio.h"
#include "tables/inventory.h"
#include "taken_goods.h"

namespace {

using telling = told_costs::telling;
constexpr std::ptrdiff_t most_tellings = 16;  // an item lists no more, however often it is bought

// Each document is followed by what it says. Costs and times are odd numbers there, which no address is.
// Costs may be negative: returns for more than the goods had cost leave such a one.
mlDMA packed(const std::string& cost) {
  return cost.empty() ? 1 : static_cast<mlDMA>(text_to_int64(cost.c_str())) * 4 + 3;
}
std::string unpacked(mlDMA value) {
  return value == 1 ? "" : std::to_string(static_cast<std::int64_t>(value) >> 2);
}
mlDMA who_tells(const telling& t) { return t.typed_at ? static_cast<mlDMA>(t.typed_at) * 2 + 1 : t.by; }

constexpr int list = inventory::value::cost_told_by;

auto place_of(std::vector<telling>& all, mlDMA document) {
  return std::ranges::find(all, document, &telling::by);
}

void keep_the_last(std::vector<telling>& all) {
  while (std::ssize(all) > most_tellings) {
    const auto oldest = all.end() - 2;  // what it says is what the item had cost before all that are listed
    if (!oldest->cost.empty()) all.back().cost = oldest->cost;
    all.erase(oldest);
  }
}
}

told_costs told_costs_of(const record_buffer* item) {
  std::vector<telling> all;
  for (int n = 1; n < occ_count_values(item, list); n += 2) {
    const mlDMA by = occ_value(item, list, n);
    const std::string cost = unpacked(occ_value(item, list, n + 1));
    all.push_back(by % 2 ? telling{cost, 0, static_cast<amount>(by / 2)} : telling{cost, by});
  }
  if (all.empty()) all.push_back({std::to_string(fixed_int(item, inventory::fixed::standard_cost))});
  return {all};
}

// Without a document the item's own cost says it all.
void put_told_costs(record_buffer* item, const told_costs& costs) {
  occ_put_value(item, list, 0, 0);
  if (costs.all.size() == 1) return;
  for (int n = 1; const telling& t : costs.all) {
    occ_put_value(item, list, n++, who_tells(t));
    occ_put_value(item, list, n++, packed(t.cost));
  }
}

bool told_costs::has(mlDMA document) const {
  return std::ranges::find(all, document, &telling::by) != all.end();
}

void told_costs::change(mlDMA document, amount cost) {
  if (const auto own = place_of(all, document); own != all.end())
    own->cost = cost ? std::to_string(cost) : "";
}

void told_costs::forget(mlDMA document) {
  if (const auto own = place_of(all, document); own != all.end()) all.erase(own);
}

void told_costs::add(mlDMA document, amount cost, const std::function<bool(const telling&)>& is_later) {
  forget(document);
  if (!cost) return;
  auto place = all.begin();
  for (auto at = place; is_later && at != all.end(); ++at)
    if (is_later(*at)) place = at + 1;
  const bool is_too_old = std::ssize(all) >= most_tellings && place + 1 == all.end();
  if (is_too_old) return;
  all.insert(place, {std::to_string(cost), document});
  keep_the_last(all);
}

void told_costs::type(amount cost, amount time) {
  if (all.front().by || all.front().typed_at || time) all.insert(all.begin(), telling{"", 0, time});
  all.front().cost = std::to_string(cost);
  keep_the_last(all);
}

amount told_costs::cost() const {
  const auto says = std::ranges::find_if(all, [](const telling& t) { return !t.cost.empty(); });
  return says == all.end() ? 0 : text_to_int64(says->cost.c_str());
}

bool told_costs::is_full() const { return std::ssize(all) >= most_tellings; }

// A kit costs what its parts do.
void get::note_typed_cost(const record_buffer* stored, record_buffer* item) {
  const amount cost = fixed_int(item, inventory::fixed::standard_cost);
  if (!stored || fixed_int(item, inventory::fixed::flags) & inventory::flags::no_stock) return;
  const amount before = fixed_int(stored, inventory::fixed::standard_cost);
  if (cost == before) return;
  told_costs costs = told_costs_of(stored);
  if (costs.cost() != before) costs.type(before);
  costs.type(cost, time_of_arrival());
  put_told_costs(item, costs);
}
