#include "followers.h"

#include <algorithm>

#include "modules/document/told_costs.h"
#include "tables/inventory.h"

// A bill does so where goods go back to their vendor.
static bool takes_goods(const record_buffer* document) {
  if (!document) return false;
  if (!belongs_to(document, T_VB)) return true;
  const receipt bill(document);
  for (int line = bill.lines(); line; --line)
    if (bill.quantity(line) < 0) return true;
  return false;
}

cost_followers::cost_followers(const filing& of, const std::map<mlDMA, amount>& changing)
    : cost_followers(of, changing, arrival_of(of.old_record.get())) {}

cost_followers::cost_followers(const filing& of, const std::map<mlDMA, amount>& changing, amount arrival)
    : f(of) {
  if (!f.refiling()) return;
  const int db = f.notes.database;
  for (const auto& [address, more] : changing)
    if (record_ptr item = read_of(db, T_ITEM, address)) changed.items[address] = {std::move(item), more != 0};
  if (changed.items.empty()) return;
  changed.were_there = takes_goods(f.old_record.get()) || takes_goods(f.record.get());
  for (const found_document& found : find_later(arrival)) {
    later_document document(f, found, changed);
    if (!document.follows() || TestLock(db, found.address, 0, nullptr, 0, nullptr)) continue;
    const get::moved_then then(found.arrival);
    document.take_back();
    later.push_back(found);
  }
  as_then.emplace(arrival);
}

// Goods that came in a kit with changed ones may have moved in other documents.
std::vector<found_document> cost_followers::find_later(amount arrival) {
  std::vector<found_document> all;
  std::size_t known = 0;
  while (known < changed.items.size()) {
    known = changed.items.size();
    all = documents_since(f.notes.database, arrival, changed.items);
    for (auto found = all.rbegin(); found != all.rend(); ++found)
      if (found->may_bring_goods) later_document(f, *found, changed).add_brought(changed);
  }
  return all;
}

void cost_followers::at_line(int line) {
  const amount arrival = arrival_of(f.record.get());
  if (arrival && (as_then || !f.refiling())) as_then.emplace(arrival + line - 1);
}

// Each document finds the items at what they were said to cost when it was filed. An entry may have said so
// itself, and then tells what its own goods cost now.
bool cost_followers::follow() {
  as_then.reset();
  if (later.empty()) return true;
  const int db = f.notes.database;
  std::map<mlDMA, record_ptr> now;
  for (const auto& [address, item] : changed.items) now[address] = read_of(db, T_ITEM, address);
  const bool written = std::ranges::all_of(later.rbegin(), later.rend(), [&](const found_document& found) {
    for (const auto& [address, item] : now) say_cost(db, address, cost_at(item.get(), found.arrival - 1));
    const get::moved_then then(found.arrival);
    later_document document(f, found, changed);
    const bool has_moved = document.move_again();
    for (const auto& [address, cost] : document.told()) {
      const auto item = now.find(address);
      if (item == now.end()) continue;
      const amount known = fixed_int(item->second.get(), inventory::fixed::standard_cost);
      change_told_costs(f.notes, address, &known,
                        [&, cost = cost](told_costs& costs) { costs.change(found.address, cost); });
      item->second = read_of(db, T_ITEM, address);
    }
    return has_moved;
  });
  for (const auto& [address, item] : now) {
    const amount known = fixed_int(item.get(), inventory::fixed::standard_cost);
    change_told_costs(f.notes, address, &known, [](told_costs&) {});  // prices may go by it
  }
  return written;
}

bool cost_anew(filing& f) {
  const int db = f.notes.database;
  const amount arrival = arrival_of(f.old_record.get());
  if (!arrival) return true;
  const int item = f.notes.kind->lines.goods[0];
  std::map<mlDMA, amount> goods;
  for (int line = occ_count_values(f.record.get(), item); line; --line)
    add_pieces(db, occ_value(f.record.get(), item, line), quantity_one, goods);
  return cost_followers(f, goods, arrival - 1).follow();
}
