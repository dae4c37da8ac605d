#include "later_sales.h"

#include <cstring>
#include <set>

#include "get/taken_goods.h"
#include "lines.h"
#include "movers.h"
#include "records.h"
#include "tables/inventory.h"
#include "tables/jn.h"
#include "tables/nv.h"
#include "tables/vb.h"

namespace {

struct shortage {
  amount ended = 0, open = 0;  // quantities: what the document's goods have made up for, and what nobody has
  get::value dearer = 0;       // than what was booked for those that are ended
  bool has_others = false;     // that other documents' goods have made up for
};
using shortages = std::map<amount, shortage>;  // by number

// The numbers of the stock entries in which the document's goods have come.
std::set<amount> arrivals(const filing& f, mlDMA item, int taken) {
  const column lines(f.record.get(), taken);
  std::set<amount> numbers;
  for (int line = 1; line <= lines.lines(); ++line) {
    const amount entry = get::entry_in(lines[line]);
    if (entry && occ_value(f.record.get(), f.notes.kind->lines.goods[0], line) == item) numbers.insert(entry);
    for (const get::taken_goods& goods : get::removal_in(lines[line]))
      if (goods.item == item && goods.came_in()) numbers.insert(goods.parts[0].number);
  }
  return numbers;
}

shortages ended_by(const record_buffer* item, const std::set<amount>& came) {
  shortages all;
  const auto add = [&](amount number, amount booked, const get::stock& used) {
    for (const get::stock_entry& e : used) {
      if (!e.quantity) continue;
      if (!came.contains(e.number)) {
        all[number].has_others = true;
        continue;
      }
      all[number].ended += e.quantity;
      all[number].dearer += get::value{e.cost - booked} * e.quantity;
    }
  };
  for (const get::taken_goods& goods : get::removal_in(text_in(item, inventory::text::stock_made_up)))
    add(static_cast<amount>(goods.item), goods.cents, goods.parts);
  get::stock lying = get::stock_of(item);
  get::net_shortages(lying, [&](const get::stock_entry& missing, const get::stock& used) {
    add(missing.number, missing.cost, used);
  });
  for (const get::stock_entry& e : lying)
    if (const auto own = all.find(e.number); own != all.end() && e.quantity < 0)
      own->second.open -= e.quantity;
  return all;
}

// Which shortages a document's lines were, and of how much.
void find_shortages(const record_buffer* document, mlDMA item,
                    const std::function<void(amount number, amount quantity)>& tell) {
  constexpr std::pair<table_slot, int> kept_in[] = {
      {T_INVOICE, nv::text::taken}, {T_JN, jn::text::taken}, {T_VB, vb::text::taken}};
  const auto kept = std::ranges::find_if(kept_in, [&](auto& of) { return belongs_to(document, of.first); });
  if (kept == std::end(kept_in)) return;
  const std::string name = std::to_string(item);
  if (!std::strstr(occ_text(document, kept->second, 0), name.c_str())) return;  // nearly always
  for (const std::string& text : column(document, kept->second).texts)
    for (const get::taken_goods& goods : get::removal_in(text))
      for (const get::stock_entry& part : goods.parts)
        if (goods.item == item && get::is_shortage(part)) tell(-part.number, part.quantity);
}

// Gives the sales, the last one first, what the ended shortages that they were have cost more.
struct sharing {
  int db;
  mlDMA item;
  shortages all;
  amount waiting = 0;  // of what is ended
  std::map<std::uint16_t, get::value> worth = {};

  void give(std::uint16_t day, amount number, amount quantity) {
    const auto own = all.find(number);
    if (own == all.end()) return;
    shortage& s = own->second;
    const amount still_open = std::min(s.open, quantity), ended = std::min(s.ended, quantity - still_open);
    s.open -= still_open;
    if (!ended) return;
    const get::value share = s.dearer * ended / s.ended;
    s.ended -= ended;
    waiting -= ended;
    s.dearer -= share;
    worth[day] += share;
  }

  void give_sales(int first_day, int last_day) {
    if (!waiting) return;
    for_movers_back(db, first_day, last_day, [&](std::uint16_t day, const record_buffer* document) {
      find_shortages(document, item, [&](amount number, amount quantity) { give(day, number, quantity); });
      return waiting != 0;
    });
  }
};

// Else it matters which sale comes first.
bool are_all_ended(const shortages& all) {
  return std::ranges::none_of(all, [](auto& of) { return of.second.open || of.second.has_others; });
}
}

// Several sales may share a shortage. Goods make up for the first ones first: what is still open is that of
// the last. Mostly none is open, and each was a sale that was filed on its own day or soon after: a search
// that goes back from the day of filing is a short one.
std::map<std::uint16_t, amount> cost_of_later_sales(const filing& f, const record_buffer* item, int taken,
                                                    std::uint16_t date) {
  const mlDMA address = head_of(item)->address;
  sharing found{f.notes.database, address, ended_by(item, arrivals(f, address, taken))};
  std::erase_if(found.all, [](auto& of) { return !of.second.ended; });
  for (const auto& [number, s] : found.all) found.waiting += s.ended;
  if (!found.waiting) return {};
  const int next_day = date + 1, last_day = UINT16_MAX;
  const int last_filed = are_all_ended(found.all) ? get::day_of_arrival(found.all.rbegin()->first) : last_day;
  found.give_sales(next_day, last_filed);
  if (last_filed < last_day) found.give_sales(std::max(next_day, last_filed + 1), last_day);
  std::map<std::uint16_t, amount> cents;
  for (const auto& [day, share] : found.worth) cents[day] = static_cast<amount>(share / get::cent);
  return cents;
}
