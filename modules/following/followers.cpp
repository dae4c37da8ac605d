/*
 * Takes back the later documents that moved the same goods and lets them move again, so that their
 * costs follow a correction. The constructor does the taking back, newest first, start_anew finds
 * the stock of the corrected document's own goods, and follow moves the others again, oldest
 * first. Documents under edit are left alone, and their items are noted in waiting_goods.
 * cost_anew uses the same course to catch up with them, and then charges jobs.
 */
#include "followers.h"

#include <algorithm>

#include "as_then.h"
#include "get/costing.h"
#include "get/former_stock.h"
#include "job_costs.h"
#include "later_document.h"
#include "modules/document/told_costs.h"
#include "tables/inventory.h"

cost_followers::cost_followers(const filing& of, std::set<mlDMA> goods)
    : cost_followers(of, std::move(goods), arrival_of(of.old_record.get())) {}

cost_followers::cost_followers(const filing& of, std::set<mlDMA> goods, amount since, colleagues others)
    : f(of), arrival(since), items(goods), own(std::move(goods)) {
  // Without an arrival there is nothing later to follow: `later` stays empty and follow() has
  // nothing to move.
  if (!arrival) return;
  const int db = f.notes.database;
  const std::vector<found_document> found_later = documents_since(db, arrival, items);
  // Read after documents_since, which adds to `items` whatever has moved with them, and before any
  // goods go back.
  for (const mlDMA item : items) before[item] = read_of(db, T_ITEM, item);
  std::set<mlDMA> edited;
  for (const found_document& found : found_later)
    if (others == colleagues::keep_what_they_edit && is_edited(db, found)) edited.insert(found.address);
  if (!edited.empty()) waiting.emplace(f, own, items, arrival);
  for (const found_document& found : found_later) {
    const get::moved_then then(found.arrival);
    later_document document(f, arrival, found, before);
    const bool waits = edited.contains(found.address), goes_back = document.follows() && !waits;
    left.merge(document.goods_that_stay(goes_back));
    for (const mlDMA item : document.goods()) {
      // The newest comes first, so the last one to write here is the earliest: arrivals 30 and
      // then 20 leave 20.
      moved_first[item] = found.arrival;
      if (waits) left_out.insert(item);
    }
    if (!goes_back) continue;
    later.push_back(found);
    document.take_back();
    for (const mlDMA item : document.goods()) find_stock_of(item, found.arrival);
  }
  as_then.emplace(arrival);
}

bool cost_followers::knows_stock(mlDMA item, amount time) const {
  const auto own = before.find(item);
  return own != before.end() && own->second && get::has_former_stock(own->second.get(), time);
}

void cost_followers::start_anew() {
  // Just the document's own goods. What else moved with them was dealt with as each later document
  // went back.
  for (const mlDMA item : own)
    if (as_then) find_stock_of(item, arrival);
}

void cost_followers::find_stock_of(mlDMA address, amount time) const {
  // The stock of these items stays as it is, because a document that moved them has not gone back.
  if (left_out.contains(address)) return;
  record_ptr item = lock_of(f.notes.database, T_ITEM, address);
  if (!item) return;
  if (knows_stock(address, time))
    get::return_to_former_stock(item.get(), time, !left.contains(address));
  else
    get::forget_former_stock(item.get(), time);  // that was noted while the document's goods went back
  rcwrtd(f.notes.database, item);
}

void cost_followers::at_line(int line) {
  moves_anew = true;
  const amount filed_first = arrival_of(f.record.get());
  // A new document gets its moment here. One filed again gets it only if the constructor has begun
  // one, so what had no arrival before isn't treated as moved then.
  if (filed_first && (as_then || !f.refiling())) as_then.emplace(filed_first, line);
}

// No bill has said what such a set costs: each time that it moves, its parts do.
static bool costs_what_its_parts_do(const record_ptr& item) {
  return has_flag(item, inventory::flags::no_stock) &&
         !occ_count_values(item.get(), inventory::value::cost_told_by);
}

// Each document finds the items at what they were said to cost when it was filed. An entry may have said so
// itself, and then tells what its own goods cost now.
bool cost_followers::move_later() {
  // `now` keeps the cards as they are today. Their costs are changed for each document in turn,
  // and at the end the known ones are put back.
  if (later.empty()) return true;
  const int db = f.notes.database;
  std::map<mlDMA, record_ptr> now;
  for (const mlDMA address : items) now[address] = read_of(db, T_ITEM, address);
  // The card of a set tells what the last one has cost that moved.
  std::erase_if(now, [](const auto& item) { return is_made_of_others(item.second.get()); });
  // Backwards through `later`, so the oldest moves first and each finds the stock that the earlier
  // ones left. The first that can't be written stops the rest.
  const bool written = std::all_of(later.rbegin(), later.rend(), [&](const found_document& found) {
    for (const auto& [address, item] : now) say_cost(db, address, cost_at(item.get(), found.arrival - 1));
    const get::moved_then then(found.arrival);
    later_document document(f, arrival, found, before);
    const bool has_moved = document.move_again();
    for (const auto& [address, cost] : document.told()) {
      const auto item = now.find(address);
      if (item == now.end()) continue;
      say_cost(db, address, fixed_int(item->second.get(), inventory::fixed::standard_cost));
      change_told_costs(f.notes, address, nullptr,
                        [&, cost = cost](told_costs& costs) { costs.change(found.address, cost); });
      // Read again, so that the documents after this one find the cost that it tells now.
      item->second = read_of(db, T_ITEM, address);
    }
    return has_moved;
  });
  // This runs after a failure too, or the cards would keep the cost of an earlier day.
  for (const auto& [address, item] : now) {
    const amount known = fixed_int(item.get(), inventory::fixed::standard_cost);
    say_cost(db, address, known);
    change_told_costs(f.notes, address, &known, [](told_costs&) {});  // prices may go by it
  }
  return written;
}

bool cost_followers::follow() {
  // The corrected document's moment has to end first, as each later document sets its own in
  // move_later.
  as_then.reset();
  const bool written = move_later();
  for (const mlDMA item : left_out) {
    // If the corrected document itself moves the item, the wait begins at its arrival, otherwise
    // at the first later movement. `waiting` is set whenever `left_out` has items, since both come
    // from documents under edit.
    const bool moves_first = moves_anew && names_goods(f.record.get(), item);
    waiting->leave_out(item, moves_first ? arrival : moved_first.at(item));
  }
  return written;
}

// Of one set. 0: the document doesn't tell.
static amount cost_on(const record_buffer* document, mlDMA set) {
  const stored_lines lines(document, *fields_of(document));
  const int line = occ_locate_value(document, lines.at.item, set);
  amount cents = 0;
  for (const get::taken_goods& goods : get::removal_in(line ? lines.taken[line] : "")) cents += goods.cents;
  return line ? unit_cost_of(-cents, lines.quantity(line)) : 0;
}

// The card of a set tells what the last one has cost that moved. When that is taken back, or the last bill
// for such sets, it is the one before again; what was typed there stays.
static void take_back_cost_of_set(const filing& f, mlDMA set) {
  const int db = f.notes.database;
  const record_ptr item = read_of(db, T_ITEM, set);
  // If the new version still moves the set and tells a cost, that one stands and there is nothing
  // to take back.
  if (!costs_what_its_parts_do(item) || (f.record && cost_on(f.record.get(), set))) return;
  const amount taken_back = cost_on(f.old_record.get(), set);  // of a service: 0
  // Unless a bill told it, the cost on the card must equal the one taken back. If the document's
  // sets cost 300 and the card says 350, somebody else has said so, and 350 stays.
  const bool has_told = belongs_to(f.old_record.get(), T_VB) ||
                        fixed_int(item.get(), inventory::fixed::standard_cost) == taken_back;
  if (!taken_back || !has_told) return;
  const found_document last = last_with(db, set);
  const amount cost = last.address ? cost_on(record_ptr(rcred(db, last.address)).get(), set) : 0;
  if (cost > 0) say_cost(db, set, cost);
}

static bool let_others_follow(filing& f) {
  const int db = f.notes.database, item = f.notes.kind->lines.goods[0];
  std::set<mlDMA> items, goods;
  // Both versions count: a correction may have dropped an item, whose later movements are affected
  // all the same.
  for (const record_buffer* version : {f.old_record.get(), f.record.get()})
    for (int line = occ_count_values(version, item); line; --line)
      items.insert(occ_value(version, item, line));
  for (const mlDMA address : items) add_pieces(db, address, goods);
  if (f.old_record && !f.unvoiding)
    for (const mlDMA address : items) take_back_cost_of_set(f, address);
  amount since = left_out_since(db, goods);
  if (since) take_in_left_out(db, goods);
  if (const amount arrival = f.has_old_costs ? arrival_of(f.record.get()) : 0)
    since = since ? std::min(since, arrival) : arrival;
  if (!since) return true;
  // documents_since leaves out what arrived at the given time itself. With 40 from the left out
  // ones and 25 from the document, `since` is 25, and 24 lets the one from 25 be found.
  cost_followers followers(f, std::move(goods), since - 1);
  followers.start_anew();
  return followers.follow();
}

bool cost_anew(filing& f) { return let_others_follow(f) && charge_jobs_anew(f); }
