#include "told_costs.h"

#include <algorithm>

#include "get/costing.h"
#include "get/margin_prices.h"
#include "lines.h"
#include "tables/jn.h"
#include "tables/vb.h"

namespace {

using telling = told_costs::telling;
constexpr std::ptrdiff_t most_tellings = 16;  // an item lists no more, however often it is bought

amount arrival_of(const record_buffer* document) {
  if (!document) return 0;
  return number_in(document, belongs_to(document, T_VB) ? vb::text::arrived : jn::text::arrived);
}

// Each document is followed by what it says. Costs are odd numbers there, which no address is. They may be
// negative: returns for more than the goods had cost leave such a one.
mlDMA packed(const std::string& cost) {
  return cost.empty() ? 1 : static_cast<mlDMA>(text_to_int64(cost.c_str())) * 4 + 3;
}
std::string unpacked(mlDMA value) {
  return value == 1 ? "" : std::to_string(static_cast<std::int64_t>(value) >> 2);
}

constexpr int list = inventory::value::cost_told_by;

std::vector<telling> listed_in(const record_buffer* item) {
  std::vector<telling> all;
  for (int n = 1; n < occ_count_values(item, list); n += 2)
    all.push_back({unpacked(occ_value(item, list, n + 1)), occ_value(item, list, n)});
  if (all.empty()) all.push_back({std::to_string(fixed_int(item, inventory::fixed::standard_cost))});
  return all;
}

// Without a document the item's own cost says it all.
void put_list(record_buffer* item, const std::vector<telling>& all) {
  occ_put_value(item, list, 0, 0);
  if (all.size() == 1) return;
  for (int n = 1; const telling& t : all) {
    occ_put_value(item, list, n++, t.by);
    occ_put_value(item, list, n++, packed(t.cost));
  }
}

auto place_of(std::vector<telling>& all, mlDMA document) {
  return std::ranges::find(all, document, &telling::by);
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

void told_costs::add(mlDMA document, amount cost, const std::function<bool(mlDMA)>& is_later) {
  forget(document);
  if (!cost) return;
  auto place = all.begin();
  for (auto at = place; is_later && at != all.end(); ++at)
    if (at->by && is_later(at->by)) place = at + 1;
  const bool is_too_old = std::ssize(all) >= most_tellings && place + 1 == all.end();
  if (is_too_old) return;
  all.insert(place, {std::to_string(cost), document});
  while (std::ssize(all) > most_tellings) {
    const auto oldest = all.end() - 2;  // what it says is what the item had cost before all that are listed
    if (!oldest->cost.empty()) all.back().cost = oldest->cost;
    all.erase(oldest);
  }
}

void told_costs::type(amount cost) {
  if (all.front().by) all.insert(all.begin(), telling{});
  all.front().cost = std::to_string(cost);
}

amount told_costs::cost() const {
  const auto says = std::ranges::find_if(all, [](const telling& t) { return !t.cost.empty(); });
  return says == all.end() ? 0 : text_to_int64(says->cost.c_str());
}

void change_told_costs(const document_block& b, mlDMA address, const amount* known,
                       const std::function<void(told_costs&)>& change) {
  record_ptr item = read_of(b.database, T_ITEM, address);
  if (!item || (costing_rule(b) | get::rules_of(item.get())) & stock_rule::standard_cost) return;
  const amount was = known ? *known : fixed_int(item.get(), inventory::fixed::standard_cost);
  put_fixed_int(item.get(), inventory::fixed::standard_cost, was);
  told_costs costs{listed_in(item.get())};
  if (costs.cost() != was) costs.type(was);
  const std::vector<telling> before = costs.all;
  change(costs);
  if (!known && costs.all == before) return;
  item = lock_of(b.database, T_ITEM, address);
  if (!item) return;
  put_fixed_int(item.get(), inventory::fixed::standard_cost, costs.cost());
  follow_cost_with_prices(item.get(), costs.cost());
  put_list(item.get(), costs.all);
  rcwrtd(b.database, item);
}

// A cost that somebody has typed since counts: nothing tells when that was.
amount cost_at(const record_buffer* item, amount arrival) {
  const amount now = fixed_int(item, inventory::fixed::standard_cost);
  told_costs costs{listed_in(item)};
  if (costs.cost() != now) return now;
  std::erase_if(costs.all, [&](const telling& t) {
    return t.by && arrival_of(record_ptr(rcred(item->database, t.by)).get()) > arrival;
  });
  return costs.cost();
}
amount cost_at(int db, mlDMA item, amount arrival) {
  return cost_at(read_of(db, T_ITEM, item).get(), arrival);
}

bool tell_the_same(const record_buffer* item, const record_buffer* other) {
  constexpr fixed_place cost = inventory::fixed::standard_cost;
  return fixed_int(item, cost) == fixed_int(other, cost) && listed_in(item) == listed_in(other);
}

void take_told_cost_back(const filing& f, mlDMA item, undo why) {
  change_told_costs(f.notes, item, nullptr, [&](told_costs& costs) {
    why == undo::void_it ? costs.change(f.address, 0) : costs.forget(f.address);
  });
}
