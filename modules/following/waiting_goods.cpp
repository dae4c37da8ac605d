#include "waiting_goods.h"

#include <algorithm>

#include "followers.h"
#include "get/former_stock.h"
#include "get/taken_goods.h"
#include "stored_lines.h"
#include "tables/inventory.h"

constexpr int left_out = inventory::text::left_out;

void take_in_left_out(int db, const std::set<mlDMA>& goods) {
  for (const mlDMA address : goods) {
    record_ptr item = lock_of(db, T_ITEM, address);
    const amount since = item ? number_in(item.get(), left_out) : 0;
    if (!since) continue;
    put_number_in(item.get(), left_out, 1, 0);
    get::keep_first_stock(item.get(), since);
    rcwrtd(db, item);
  }
}

// A document that somebody edits may have moved only others, which went along in a set. It may come later:
// its goods are left out then.
amount left_out_since(int db, std::set<mlDMA> goods) {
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

// Of these documents, and the entries of the items' stock.
std::set<mlDMA> marks_of(int db, const std::vector<found_document>& documents, const std::set<mlDMA>& items) {
  std::set<mlDMA> all;
  const auto add = [&](const get::marks& of) {
    for (const mlDMA mark : of.all())
      if (mark) all.insert(mark);
  };
  for (const found_document& found : documents) {
    const record_ptr document = read_of(db, found.at->table, found.address);
    const stored_lines lines(document.get(), *found.at);
    for (int line = lines.count(); line; --line) {
      add(lines.marks_on(line));
      for (const get::taken_goods& taken : get::removal_in(lines.taken[line]))
        for (const get::stock_entry& part : taken.parts) add(part.of);
    }
  }
  for (const mlDMA item : items)
    for (const get::stock_entry& entry : get::stock_of(read_of(db, T_ITEM, item).get())) add(entry.of);
  return all;
}
}

// With the goods of what somebody edits still gone, nothing tells what the corrected document has found. So
// all go back once, these too, and then the records are put back.
waiting_goods::waiting_goods(const filing& f, const std::set<mlDMA>& goods, const std::set<mlDMA>& items,
                             amount since)
    : db(f.notes.database), arrival(since) {
  const bool is_stored = arrival_of(f.old_record.get()) == arrival;  // then it goes back with the others
  const amount first = is_stored ? arrival - 1 : arrival;
  std::set<mlDMA> touched = items;
  const std::vector<found_document> later = documents_since(db, first, touched);
  touched.merge(marks_of(db, later, touched));
  const tried_records tried(db, touched);
  take_in_left_out(db, items);
  const cost_followers alone(f, goods, first, cost_followers::colleagues::edit_nothing);
  for (const mlDMA item : items) as_it_was[item] = read_of(db, T_ITEM, item);
}

// It may wait already since an earlier document was put right.
void waiting_goods::leave_out(mlDMA address, amount next) const {
  record_ptr item = lock_of(db, T_ITEM, address);
  const auto known = as_it_was.find(address);
  if (!item || known == as_it_was.end() || !known->second) return;
  record_buffer* const former = known->second.get();
  const amount noted = number_in(item.get(), left_out);
  if (noted && noted <= arrival) {
    get::keep_first_stock(item.get(), noted, arrival, next);
  } else {
    get::forget_former_stock(former, arrival);
    get::note_former_stock(former, next);
    put_number_in(item.get(), left_out, 1, arrival);
    occ_put_text(item.get(), inventory::text::former_stock, 0,
                 occ_text(former, inventory::text::former_stock, 0));
  }
  rcwrtd(db, item);
}
