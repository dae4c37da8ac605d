/*
 * Takes back the later documents whose costs may hang on a refiled bill, and moves them again once
 * the bill is changed. The constructor chooses the items, undoes the documents and notes them in
 * `later`; follow() works through that list from its other end. So the object must be made before
 * the bill's goods move, and follow() called afterwards. For a bill filed for the first time both
 * do nothing.
 */
#include "followers.h"

#include <algorithm>

#include "get/stock_entries.h"
#include "modules/document/told_costs.h"
#include "tables/inventory.h"

namespace {

// Mostly nobody has to look for later documents: goods went at their own cost, and none have come back since
// or are short.
bool may_be_followed(const document_block& b, const record_buffer* item, amount arrival) {
  constexpr std::uint32_t by_what_is_said = stock_rule::average_cost | stock_rule::standard_removals;
  if ((costing_rule(b) | fixed_int(item, inventory::fixed::flags)) & by_what_is_said ||
      fixed_int(item, inventory::fixed::component_cost))
    return true;
  return std::ranges::any_of(get::stock_of(item), [&](const get::stock_entry& e) {
    return e.number > arrival && (!e.document || e.quantity < 0);
  });
}
}

cost_followers::cost_followers(const filing& of, const std::map<mlDMA, amount>& changing) : f(of) {
  if (!f.refiling()) return;
  const int db = f.notes.database;
  const amount arrival = number_in(f.old_record.get(), vb::text::arrived);
  for (const auto& [address, more] : changing)
    if (record_ptr item = read_of(db, T_ITEM, address);
        item && (more || may_be_followed(f.notes, item.get(), arrival)))
      items[address] = {std::move(item), more != 0};
  if (items.empty()) return;
  for (const found_document& found : documents_since(db, arrival, items)) {
    later_document document(f, found, items);
    if (!document.follows() || TestLock(db, found.address, 0, nullptr, 0, nullptr)) continue;
    const get::moved_then then(found.arrival);
    document.take_back();
    later.push_back(found);
  }
  // Holds while the bill itself is changed, until follow() resets it.
  if (!later.empty()) as_then.emplace(arrival);
}

static void say_cost(int db, mlDMA address, amount cost) {
  record_ptr item = lock_of(db, T_ITEM, address);
  if (!item || fixed_int(item.get(), inventory::fixed::standard_cost) == cost) return;
  put_fixed_int(item.get(), inventory::fixed::standard_cost, cost);
  rcwrtd(db, item);
}

// Each document finds the items at what they were said to cost when it was filed.
bool cost_followers::follow() {
  as_then.reset();
  if (later.empty()) return true;
  const int db = f.notes.database;
  std::map<mlDMA, record_ptr> now;
  // Read afresh, since the records in `items` date from before the bill was changed.
  for (const auto& [address, changed] : items) now[address] = read_of(db, T_ITEM, address);
  // `later` has the last document first, so going backwards moves the earliest first. The first
  // failure ends it.
  const bool written = std::ranges::all_of(later.rbegin(), later.rend(), [&](const found_document& found) {
    for (const auto& [address, item] : now) say_cost(db, address, cost_at(item.get(), found.arrival - 1));
    const get::moved_then then(found.arrival);
    return later_document(f, found, items).move_again();
  });
  // Done even after a failure, as say_cost has left costs of earlier days in the items. `known`
  // comes from the records read before that.
  for (const auto& [address, item] : now) {
    const amount known = fixed_int(item.get(), inventory::fixed::standard_cost);
    change_told_costs(f.notes, address, &known, [](told_costs&) {});  // prices may go by it
  }
  return written;
}
