#include "followers.h"

#include <algorithm>

#include "as_then.h"
#include "get/costing.h"
#include "get/former_stock.h"
#include "later_document.h"
#include "modules/document/told_costs.h"
#include "tables/inventory.h"

// Somebody was editing a document that should have followed. Its goods keep since when all are to follow
// again: since the earlier one was filed first that was put right. They also keep what the first document has
// found since then. What others have found, with what the edited one had taken, never was their stock.
constexpr int left_out = inventory::text::left_out;

static void take_in_left_out(int db, const std::set<mlDMA>& goods) {
  for (const mlDMA address : goods) {
    record_ptr item = lock_of(db, T_ITEM, address);
    const amount since = item ? number_in(item.get(), left_out) : 0;
    if (!since) continue;
    put_number_in(item.get(), left_out, 1, 0);
    get::keep_first_stock(item.get(), since);
    rcwrtd(db, item);
  }
}

// 0: none is, or somebody is still editing a document that has moved them: they follow when he is done with
// it. One that has moved only others, which went along in a set, may come later: its goods are left out then.
static amount left_out_since(int db, std::set<mlDMA> goods) {
  amount since = 0;
  std::set<mlDMA> waiting;
  for (const mlDMA address : goods) {
    const amount noted = number_in(read_of(db, T_ITEM, address).get(), left_out);
    if (!noted) continue;
    waiting.insert(address);
    since = since ? std::min(since, noted) : noted;
  }
  if (!since) return 0;
  const auto keeps_waiting = [&](const found_document& found) {
    if (!is_edited(db, found)) return false;
    const record_ptr document = read_of(db, found.at->table, found.address);
    return std::ranges::any_of(waiting, [&](mlDMA item) { return names_goods(document.get(), item); });
  };
  return std::ranges::any_of(documents_since(db, since - 1, goods), keeps_waiting) ? 0 : since;
}

cost_followers::cost_followers(const filing& of, std::set<mlDMA> goods)
    : cost_followers(of, std::move(goods), arrival_of(of.old_record.get())) {}

cost_followers::cost_followers(const filing& of, std::set<mlDMA> goods, amount since, colleagues others)
    : f(of), arrival(since), items(goods), own(std::move(goods)) {
  if (!arrival) return;
  const int db = f.notes.database;
  const std::vector<found_document> found_later = documents_since(db, arrival, items);
  for (const mlDMA item : items) before[item] = read_of(db, T_ITEM, item);
  std::set<mlDMA> edited;
  for (const found_document& found : found_later)
    if (others == colleagues::keep_what_they_edit && is_edited(db, found)) edited.insert(found.address);
  if (!edited.empty()) try_without_editors();
  for (const found_document& found : found_later) {
    const get::moved_then then(found.arrival);
    later_document document(f, arrival, found, before);
    const bool waits = edited.contains(found.address), goes_back = document.follows() && !waits;
    left.merge(document.goods_that_stay(goes_back));
    for (const mlDMA item : document.goods()) {
      moved_first[item] = found.arrival;
      if (waits) waiting.insert(item);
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
  for (const mlDMA item : own)
    if (as_then) find_stock_of(item, arrival);
}

namespace {
// While this lives, something is tried with these records.
struct tried_records {
  tried_records(int of, const std::set<mlDMA>& all) : db(of) {
    for (const mlDMA address : all)
      if (record_ptr r{rcred(db, address)}) before.push_back(std::move(r));
  }
  ~tried_records() {
    for (const record_ptr& r : before) {
      record_ptr now(rcredl(db, head_of(r.get())->address));
      if (!now || !rccmp(r.get(), now.get())) continue;
      rccpy(r.get(), now.get());
      rcwrtd(db, now);
    }
  }
  tried_records(const tried_records&) = delete;

  const int db;
  std::vector<record_ptr> before = {};
};

void add_marks(const get::marks& of, std::set<mlDMA>& all) {
  for (const mlDMA mark : of.all())
    if (mark) all.insert(mark);
}
}

// With the goods of what somebody edits still gone, nothing tells what the corrected document has found. So
// all go back once, these too, and then the records are put back.
void cost_followers::try_without_editors() {
  const int db = f.notes.database;
  const bool is_stored = arrival_of(f.old_record.get()) == arrival;  // then it goes back with the others
  const amount since = is_stored ? arrival - 1 : arrival;
  std::set<mlDMA> goods = items, touched;
  for (const found_document& found : documents_since(db, since, goods)) {
    const record_ptr document = read_of(db, found.at->table, found.address);
    const stored_lines lines(document.get(), *found.at);
    for (int line = lines.count(); line; --line) {
      add_marks(lines.marks_on(line), touched);
      for (const get::taken_goods& taken : get::removal_in(lines.taken[line]))
        for (const get::stock_entry& part : taken.parts) add_marks(part.of, touched);
    }
  }
  for (const mlDMA item : goods)
    for (const get::stock_entry& e : get::stock_of(read_of(db, T_ITEM, item).get())) add_marks(e.of, touched);
  touched.merge(goods);
  const tried_records tried(db, touched);
  take_in_left_out(db, items);
  const cost_followers alone(f, own, since, colleagues::edit_nothing);
  for (const mlDMA item : items) as_it_was[item] = read_of(db, T_ITEM, item);
}

// It may wait already since an earlier document was put right.
void cost_followers::leave_out(mlDMA address, record_buffer* before_all) const {
  record_ptr item = lock_of(f.notes.database, T_ITEM, address);
  if (!item || !before_all) return;
  const auto next = moved_first.find(address);
  const bool moves_first = next == moved_first.end() || (moves_anew && names_goods(f.record.get(), address));
  const amount noted = number_in(item.get(), left_out), first = moves_first ? arrival : next->second;
  if (noted && noted <= arrival) {
    get::keep_first_stock(item.get(), noted, arrival, first);
  } else {
    get::forget_former_stock(before_all, arrival);
    get::note_former_stock(before_all, first);
    put_number_in(item.get(), left_out, 1, arrival);
    occ_put_text(item.get(), inventory::text::former_stock, 0,
                 occ_text(before_all, inventory::text::former_stock, 0));
  }
  rcwrtd(f.notes.database, item);
}

void cost_followers::find_stock_of(mlDMA address, amount time) const {
  if (waiting.contains(address)) return;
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
  if (later.empty()) return true;
  const int db = f.notes.database;
  std::map<mlDMA, record_ptr> now;
  for (const mlDMA address : items) now[address] = read_of(db, T_ITEM, address);
  std::erase_if(now, [](const auto& item) { return costs_what_its_parts_do(item.second); });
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
      item->second = read_of(db, T_ITEM, address);
    }
    return has_moved;
  });
  for (const auto& [address, item] : now) {
    const amount known = fixed_int(item.get(), inventory::fixed::standard_cost);
    say_cost(db, address, known);
    change_told_costs(f.notes, address, &known, [](told_costs&) {});  // prices may go by it
  }
  return written;
}

bool cost_followers::follow() {
  as_then.reset();
  const bool written = move_later();
  for (const mlDMA item : waiting) leave_out(item, as_it_was[item].get());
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
  if (!costs_what_its_parts_do(item) || (f.record && cost_on(f.record.get(), set))) return;
  const amount taken_back = cost_on(f.old_record.get(), set);  // of a service: 0
  const bool has_told = belongs_to(f.old_record.get(), T_VB) ||
                        fixed_int(item.get(), inventory::fixed::standard_cost) == taken_back;
  if (!taken_back || !has_told) return;
  const found_document last = last_with(db, set);
  const amount cost = last.address ? cost_on(record_ptr(rcred(db, last.address)).get(), set) : 0;
  if (cost > 0) say_cost(db, set, cost);
}

bool cost_anew(filing& f) {
  const int db = f.notes.database, item = f.notes.kind->lines.goods[0];
  std::set<mlDMA> items, goods;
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
  cost_followers followers(f, std::move(goods), since - 1);
  followers.start_anew();
  return followers.follow();
}
