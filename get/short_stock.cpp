// What sales are short of, and the goods that have made up for it later.
#include "stock_movement.h"

#include <cstring>

namespace get {

// What is taken out at a higher cost than the rest can bear leaves that at its own: no goods cost less than
// 0.
static void blend(stock_entry& e, amount unit_cost, amount quantity) {
  const value all = value{e.cost} * e.quantity + value{unit_cost} * quantity;
  e.quantity += quantity;
  const amount cost = e.quantity ? rounded_quotient(all, e.quantity) : 0;
  if (e.quantity && cost >= 0) e.cost = cost;
}

static bool are_all_returned(const taken_goods& goods) { return !goods.parts.back().quantity; }

static void forget_returned(taken_goods& goods) {
  const auto returned = std::remove_if(goods.parts.begin() + 1, goods.parts.end(),
                                       [](const stock_entry& used) { return !used.quantity; });
  goods.parts.erase(returned, goods.parts.end());
}

// For each shortage, by its number and cost (`item` and `cents` here): itself, without a quantity, and the
// goods.
removal& movement::what_made_up() {
  if (!made_up) made_up = removal_in(text_in(item, inventory::text::stock_made_up));
  return *made_up;
}

// Nearly always not, whether it's the number of a shortage or of goods that came for one.
bool movement::may_have_made_up(amount number) const {
  return made_up ||
         std::strstr(occ_text(item, inventory::text::stock_made_up, 0), std::to_string(number).c_str());
}

// A sale that was short has had the goods that came for it later. An item keeps that of its last shortages:
// its record has no room for all.
void movement::keep_what_made_up(const stock_entry& shortage, const stock& used) {
  constexpr std::size_t most = 75;
  removal& all = what_made_up();
  const auto number = static_cast<mlDMA>(shortage.number);
  auto own = std::ranges::find_if(
      all, [&](const taken_goods& goods) { return goods.item == number && goods.cents == shortage.cost; });
  if (own == all.end()) {
    own = all.insert(own, {number, shortage.cost, {shortage}});
    own->parts[0].quantity = 0;
  }
  for (const stock_entry& part : used) {
    stock_entry& last = own->parts.back();
    const bool is_more_of_it =
        last.quantity && last.number == part.number && last.cost == part.cost && last.of == part.of;
    if (is_more_of_it)
      last.quantity += part.quantity;
    else
      own->parts.push_back(part);
  }
  std::size_t count = 0;
  for (const taken_goods& goods : all) count += goods.parts.size();
  for (; count > most; all.erase(all.begin())) count -= all.front().parts.size();
}

// The last ones first: other sales that were short at the same time keep the older ones. Gives how many there
// were.
amount movement::return_what_made_up(amount shortage, std::optional<amount> cost_then, amount wanted) {
  if (!may_have_made_up(shortage)) return 0;
  removal& all = what_made_up();
  amount returned = 0;
  while (returned < wanted) {
    const auto goods = std::find_if(all.rbegin(), all.rend(), [&](const taken_goods& of) {
      return of.item == static_cast<mlDMA>(shortage) && of.cents == cost_then.value_or(of.cents) &&
             !are_all_returned(of);
    });
    if (goods == all.rend()) break;
    stock_entry& last = goods->parts.back();
    stock_entry part = last;
    part.quantity = std::min(part.quantity, wanted - returned);
    last.quantity -= part.quantity;
    find_at(goods->parts[0].of, part, part.quantity);
    if (!last.quantity) goods->parts.pop_back();
    if (are_all_returned(*goods)) all.erase(std::next(goods).base());
    put_in_place(part);
    returned += part.quantity;
  }
  return returned;
}

// With an average any goods of a place are as good. So a bill that is taken back may lack those that a sale
// has, though that had them from another bill, and is given some of another place. These return when the
// sale's do.
amount movement::return_what_bills_lacked(const stock_entry& part) {
  std::vector<amount> bills;  // sales that were short name no document
  for (const taken_goods& goods : what_made_up())
    if (goods.parts[0].document && goods.parts[0].of == part.of)
      bills.push_back(static_cast<amount>(goods.item));
  amount returned = 0;
  for (const amount bill : bills) returned += return_what_made_up(bill, {}, part.quantity - returned);
  return returned;
}

// What was short never lay here. Goods that have made up for it since lie here again; where that is too long
// ago to tell, as those that go next. An entry without a quantity stays until the next sale, and tells that
// there are none.
void movement::end_shortage(stock_entry part) {
  part.number = -part.number;
  const auto own = std::ranges::find(entries, part.number, &stock_entry::number);
  if (own != entries.end() && !own->quantity) *own = {part.cost, 0, part.of, part.document, part.number};
  if (own != entries.end()) {
    const amount ended = std::clamp<amount>(-own->quantity, 0, part.quantity);
    find_at(of, *own, ended);
    blend(*own, part.cost, ended);
    part.quantity -= ended;
  }
  part.quantity -= return_what_made_up(part.number, {}, part.quantity);
  if (!part.quantity) return;
  find_at(of, part, part.quantity);
  const auto next = std::ranges::find_if(entries, [&](auto& e) { return e.quantity > 0 && e.of == part.of; });
  if (next != entries.end())
    next->quantity += part.quantity;
  else
    put_in_place(part);
}

// What comes back with a kit is no shortage: blended into one, it could get a cost below 0. net_shortages
// sees to both. Where goods that are taken back are missing, that keeps the number of their entry: the sales
// that have them name it.
void movement::add_shortage(taking& t, amount entry) {
  const amount missing = t.remaining;
  if (missing > 0) {
    const amount number = add_goods(of);
    t.parts.push_back({cost, -missing, of, document, number});
    return;
  }
  const auto like = std::ranges::find_if(entries, [&](const stock_entry& e) {
    return e.quantity < 0 && e.of == of && e.document == document && e.cost == cost &&
           (entry ? e.number == entry : !was_taken_back(e.number));
  });
  if (like != entries.end()) {
    t.parts.push_back({cost, -missing, of, document, -like->number});
    return blend(*like, cost, missing);
  }
  if (entry) {
    note_as_taken_back(entry);
    entries.insert(std::ranges::upper_bound(entries, entry, {}, &stock_entry::number),
                   {cost, missing, of, document, entry});
  } else {
    entry = add_missing(missing);
  }
  t.parts.push_back({cost, -missing, of, document, -entry});
}

// No other sale joins it.
stock_entry& movement::open_shortage(const stock_entry& shortage) {
  note_as_taken_back(shortage.number);
  auto own = std::ranges::find_if(entries, [&](const stock_entry& e) {
    return e.number == shortage.number && (!e.quantity || (e.quantity < 0 && e.cost == shortage.cost));
  });
  if (own == entries.end())
    own = entries.insert(std::ranges::upper_bound(entries, shortage.number, {}, &stock_entry::number),
                         shortage);
  if (!own->quantity) *own = shortage;
  return *own;
}

// Goods that are taken back had made up for sales that were short: those are short again, at the cost at
// which they were booked.
void movement::open_former_shortages(taking& t, amount entry) {
  if (!t.remaining || !may_have_made_up(entry)) return;
  for (taken_goods& goods : what_made_up()) {
    if (are_all_returned(goods)) continue;
    const stock_entry shortage = goods.parts[0];
    for (stock_entry& used : goods.parts) {
      const amount count = std::min(used.quantity, -t.remaining);
      if (!count || used.number != entry || (!averages() && used.cost != cost) || used.of != of) continue;
      used.quantity -= count;
      t.remaining += count;
      t.parts.push_back({shortage.cost, count, shortage.of, shortage.document, -shortage.number});
      find_at(shortage.of, used, count);
      open_shortage(shortage).quantity -= count;
    }
    forget_returned(goods);
  }
  std::erase_if(what_made_up(), are_all_returned);
}

// With goods of the same marks alone. What a bill's line below has lacked since the bill was taken back waits
// for that line.
void movement::net_own_shortages() {
  const auto is_awaited = [this](const stock_entry& e) {
    return has_place() && document && e.document == document && e.quantity < 0 && e.number > taken->entry;
  };
  const auto behind =
      std::ranges::stable_partition(entries, [&](auto& e) { return e.of == of && !is_awaited(e); }).begin();
  const stock others(behind, entries.end());
  entries.erase(behind, entries.end());
  net_shortages();
  entries.insert(entries.end(), others.begin(), others.end());
  std::ranges::stable_sort(entries, {}, &stock_entry::number);
}

bool movement::has_shortages() const {
  return std::ranges::any_of(entries, [](const stock_entry& e) { return e.quantity < 0; });
}

// What was short and came out of other stock, a lot that nobody has named for instance, belongs there again
// when it is taken back.
static void move_parts(stock& parts, const stock_entry& shortage, const stock& used) {
  const auto own = std::ranges::find(parts, -shortage.number, &stock_entry::number);
  if (own == parts.end()) return;
  stock_entry rest = *own;
  parts.erase(own);
  for (const stock_entry& e : used) {
    const amount count = std::min(e.quantity, rest.quantity);
    if (count) parts.push_back({rest.cost, count, e.of, rest.document, rest.number});
    rest.quantity -= count;
  }
  if (rest.quantity) parts.push_back(rest);
}

// `parts`: what a removal took.
void movement::net_shortages(stock* parts) {
  std::erase_if(entries, [&](auto& e) { return !e.quantity || (e.quantity < 0 && is_kit()); });
  if (!has_shortages()) return;
  const value before = worth();
  const auto tell = [&](const stock_entry& shortage, const stock& used) {
    keep_what_made_up(shortage, used);
    for (const stock_entry& goods : used) find_at(shortage.of, goods, -goods.quantity);
    if (parts) move_parts(*parts, shortage, used);
  };
  get::net_shortages(entries, tell, true);
  leave_to_sales(before);
}

// What was sold before came out of the first goods. Those with other marks wait until the sale has had its
// own. What comes back with a kit once more finds them as it has left them.
void movement::make_up_for_former_sales() {
  if (is_kit() || goes_at_own_cost()) return;
  if (!has_shortages()) return;
  if (counts_sold_goods()) return net_shortages();
  if (taken && !taken->before.empty()) return;
  net_own_shortages();
}

}
