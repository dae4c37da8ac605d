// What items cost by a purchase. Prices may go by that.
//
// The rule: the last line of an item tells its cost, until another document tells one. What the item had cost
// before, and who had told that, stands with its first line. When the purchase is undone, or was of something
// else, that comes back, unless somebody has told a cost since.
#include "costs.h"

#include <map>
#include <utility>

#include "tables/inventory.h"

amount cost_of_unit(amount price, const std::string& came_as) {
  const amount pack = pack_of(came_as);
  return pack ? scaled_product(price, quantity_one, pack) : price;
}

namespace {

struct item_line {
  int first = 0;
  amount cost = 0;  // 0: nothing has come, or it was free
  told_cost former = {};
};
using item_lines = std::map<mlDMA, item_line>;

item_lines lines_of(const record_buffer* invoice) {
  const column ordered(invoice, vb::text::ordered), received(invoice, vb::text::received),
      prices(invoice, vb::text::unit_price), came_as(invoice, vb::text::came_as),
      former(invoice, vb::text::former_cost);
  item_lines items;
  for (int line = 1; line <= occ_count_values(invoice, vb::value::item); ++line) {
    const mlDMA item = occ_value(invoice, vb::value::item, line);
    if (!item) continue;
    item_line& i = items[item];
    if (!i.first) i.first = line;
    if (const amount price = prices.number(line); price && received_quantity(received, ordered, line) > 0)
      i.cost = cost_of_unit(
          price, came_as[line].empty() ? comes_as(read_of(invoice->database, T_ITEM, item)) : came_as[line]);
    const told_cost told{former[line], occ_value(invoice, vb::value::former_teller, line)};
    if (told.teller != head_of(invoice)->address && i.former.cost.empty() && !i.former.teller)
      i.former = told;
  }
  return items;
}

// `cost`: what the item has, 0 where nothing is told. Gives what the invoice keeps of it.
struct telling {
  const filing& f;
  const record_buffer* item;
  item_cost has;     // becomes what the item shall have
  amount before;     // by the stored version, if that stands
  told_cost former;  // of the stored version

  told_cost tell(amount cost) {
    const item_cost known = std::exchange(has, {cost, f.address});
    return {known.cost == cost ? "" : std::to_string(known.cost), known.teller};
  }
  // Whoever has typed another cost on the item's own screen means that.
  void take_back() {
    former = still_told(item, former);
    if (has.cost == before && !former.cost.empty()) has.cost = text_to_int64(former.cost.c_str());
    has.teller = record_ptr(rcred(f.notes.database, former.teller)) ? former.teller : 0;
  }
  told_cost change(amount cost) {
    if (has.teller == f.address || !has.teller) {
      if (has.teller) take_back();
      return cost ? tell(cost) : told_cost{};
    }
    const told_cost now{std::to_string(cost), f.address};
    correct_later_cost(item, {"", f.address}, cost ? now : former);
    return cost ? former : told_cost{};
  }
  told_cost come_back(amount cost) {
    const amount left = former.cost.empty() ? cost : text_to_int64(former.cost.c_str());
    const bool as_left = has.teller == former.teller && has.cost == left;
    if (!as_left && is_later(has.teller)) return tell_below(cost);
    return as_left || has.teller != former.teller ? tell(cost) : former;
  }
  // Purchases by their numbers: a vendor's bill may come late.
  bool is_later(mlDMA other) const {
    if (!other || other == f.address) return false;
    const record_ptr teller(rcred(f.notes.database, other));
    if (belongs_to(teller.get(), T_VB))
      return num_docno_to_long(f.number.c_str()) <
             num_docno_to_long(text_in(teller.get(), vb::text::number).c_str());
    return f.unvoiding && teller && other != former.teller;
  }
  // The purchase, or the item on it, has come back after later ones told the cost. The first of those would
  // bring this back.
  told_cost tell_below(amount cost) const {
    return replace_former_cost(item, [&](const told_cost& by_later) { return !is_later(by_later.teller); },
                               {std::to_string(cost), f.address});
  }
  told_cost settle(amount cost) {
    if (before && before == cost) return former;
    if (before) return change(cost);
    if (!cost) return {};
    if (f.unvoiding) return come_back(cost);
    return f.refiling() && is_later(has.teller) ? tell_below(cost) : tell(cost);
  }
};

}

void settle_costs(const filing& f, record_buffer* now, const item_costs& known) {
  const vb_block& m = bill_of(f.notes);
  const int db = f.notes.database;
  const item_lines before = lines_of(f.old_record.get());
  item_lines all = lines_of(now);
  for (const auto& [address, line] : before) all.try_emplace(address);
  const auto has = [](const record_ptr& item) {
    return item_cost{fixed_int(item.get(), inventory::fixed::standard_cost), teller_of(item.get())};
  };
  for (const auto& [address, line] : all) {
    record_ptr item = read_of(db, T_ITEM, address);
    if (!item) continue;
    const item_cost is = has(item);
    const auto was = before.find(address);
    const auto as_found = known.find(address);
    telling t{f, item.get(), as_found == known.end() ? is : as_found->second, 0, {}};
    put_fixed_int(item.get(), inventory::fixed::standard_cost, t.has.cost);  // as it was found
    occ_put_value(item.get(), inventory::value::cost_told_by, 1, t.has.teller);
    if (was != before.end()) {
      t.former = was->second.former;
      if (stored_version_stands(f)) t.before = was->second.cost;
    }
    const bool is_fixed =
        (costing_rule(m) | fixed_int(item.get(), inventory::fixed::flags)) & stock_rule::standard_cost;
    const told_cost former = t.settle(is_fixed ? 0 : line.cost);
    if (line.first) {
      if (!former.cost.empty()) occ_put_text2(now, vb::text::former_cost, line.first, former.cost.c_str());
      if (former.teller) occ_put_value(now, vb::value::former_teller, line.first, former.teller);
    }
    if (t.has == is) continue;
    item = lock_of(db, T_ITEM, address);
    if (!item) continue;
    put_fixed_int(item.get(), inventory::fixed::standard_cost, t.has.cost);
    occ_put_value(item.get(), inventory::value::cost_told_by, 1, t.has.teller);
    rcwrtd(db, item);
  }
}
