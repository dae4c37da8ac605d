// Goods that come, or come back.
#include "stock_movement.h"

#include "margin_prices.h"

namespace get {

// Documents may hand the three over in any order.
static marks by_their_kinds(const marks& given) {
  marks sorted;
  for (const mlDMA mark : {given.location, given.lot, given.serial})
    if (const record_ptr r = read(T_AUX, mark))
      if (mlDMA& place = sorted.place_for(r.get()); !place) place = mark;
  return sorted;
}

// Goods that come back lie with those of their cost again, wherever they were taken from.
void movement::put_back() {
  const marks place = within ? of : by_their_kinds(of);
  for (const marks& from : {place, {place.serial, place.lot, 0}, {place.serial, 0, 0}})
    for (stock_entry& e : entries)
      if (e.quantity > 0 && e.cost == cost && e.of == from && (!document || e.document == document)) {
        e.quantity += quantity;
        stands_in(e.number);
        return;
      }
  add_goods(place);
}

// An entry that was used up stands in its old place again. But where its receipt was taken back since, as
// when a price is corrected, other goods were given for these: those return. An average takes in whatever
// comes.
void movement::put_in_place(stock_entry part) {
  const auto is_missing = [&](const stock_entry& e) {
    return e.quantity < 0 && e.number == part.number && e.of == part.of && e.cost == part.cost;
  };
  if (const auto missing = std::ranges::find_if(entries, is_missing); missing != entries.end()) {
    const amount ended = std::min(-missing->quantity, part.quantity);
    missing->quantity += ended;
    part.quantity -= ended;
    if (!missing->quantity) entries.erase(missing);
  }
  const auto cost_then = averages() ? std::nullopt : std::optional(part.cost);
  part.quantity -= return_what_made_up(part.number, cost_then, part.quantity);
  if (averages()) part.quantity -= return_what_bills_lacked(part);
  if (!part.quantity) return;
  const auto behind = std::ranges::upper_bound(entries, part.number, {}, &stock_entry::number);
  const auto own = std::find_if(entries.begin(), behind, [&](const stock_entry& e) {
    return e.number == part.number && e.of == part.of &&
           (e.cost == part.cost || (averages() && e.quantity > 0));
  });
  if (own == behind)
    entries.insert(behind, part);
  else
    own->quantity += part.quantity;
}

// Who names no lot or place has goods wherever they lie, and goods without one may lie in any. But who names
// one has taken nothing from another, also where too few stand in the books: the bill for the others may be
// typed later. A serial number is one piece, which only goes with a line that names it.
void movement::find_at(const marks& named, const stock_entry& goods, amount change) {
  for (mlDMA marks::*kind : {&marks::lot, &marks::location}) {
    if (!(named.*kind) && goods.of.*kind) found[goods.of.*kind] += change;
    if (named.*kind && !(goods.of.*kind)) found[named.*kind] -= change;
  }
}

// Into the very entries that they came from, and the stock is worth what it was.
void movement::take_in_again(const taken_goods& goods) {
  const value before = worth();
  stock lying, missing;
  std::ranges::partition_copy(goods.parts, std::back_inserter(missing), std::back_inserter(lying),
                              is_shortage);
  for (const stock_entry& part : lying) {
    put_in_place(part);
    find_at(of, part, part.quantity);
  }
  const value agreed = before + goods.cents * cent - worth_of(missing), beside = agreed - worth(),
              most = cut_from_cents(goods.parts);
  if (averages() || (beside <= most && beside >= -most))
    agree_with_books(agreed);
  else
    leave_to_sales(agreed);  // they went at a typed value
  for (const stock_entry& part : missing) end_shortage(part);
  leave_to_sales(before + goods.cents * cent);
  if (averages()) average();
}

// Sold goods that come back at standard cost lie there at what the others have cost, those of their lot.
amount movement::cost_of_returned(const marks& place) const {
  if (taken->entry_cost) return taken->entry_cost;
  const auto like = std::ranges::find_if(entries, [&](const stock_entry& e) {
    return e.quantity && e.number < taken->entry && e.of.serial == place.serial && e.of.lot == place.lot;
  });
  return like == entries.end() ? cost : like->cost;
}

void movement::add(amount added_cost) {
  // What was short has had goods that were there already: these don't bear what it costs beside them.
  if (averages() && !inquiry && has_shortages()) net_shortages();
  const value before = worth();
  if (rules & stock_rule::purchase && !(rules & stock_rule::standard_cost) && !inquiry && cost)
    put_standard_cost(cost);
  cost += added_cost;
  if (posted) cost = unit_cost_of(static_cast<amount>(*posted / cent), quantity);
  if (inquiry) return;
  if (is_kit()) {
    post_components();
    return follow_cost_with_prices(item, cost);
  }
  // An older sale doesn't tell its goods. At standard cost, too, the stock has lost what those had cost.
  const bool lost_its_goods = differs_by_intent() || at_standard_cost();
  taking back{quantity};
  if (posted && !is_receipt() && lost_its_goods) take_wherever_it_lies(back);
  if (!back.remaining) return agree_with_books(before + whole_cents(back.moved));
  const marks place = within ? of : by_their_kinds(of);
  const amount told_cost = cost;
  if (at_standard_cost() && has_place() && (!posted || taken->entry_cost)) cost = cost_of_returned(place);
  if (posted && !has_place())
    put_back();
  else
    add_goods(place);
  if (averages()) average();
  if (within && taken)
    taken->now.push_back({head_of(item)->address,
                          static_cast<amount>(-*posted / cent),
                          {{taken->entry_cost, -quantity, place, document, taken->entry}}});
  cost = told_cost;
  agree_with_books(before + posted.value_or(booked(quantity, cost)));
  if (has_place() && has_shortages()) net_own_shortages();
  follow_cost_with_prices(item, cost);
}

}
