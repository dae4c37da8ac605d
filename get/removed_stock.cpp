// Goods that go, or go back.
#include "stock_movement.h"

#include <limits>

#include "named_marks.h"

namespace get {

void movement::take_from(stock_entry& e, amount most, amount told_cost, taking& t) {
  const amount moved = std::max({t.remaining, -e.quantity, -most});
  e.quantity += moved;
  t.remaining -= moved;
  t.told += value{moved} * told_cost;
  t.moved += value{moved} * e.cost;
  t.empties_an_entry |= moved && !e.quantity;
  // An average may differ from what goods go at: they come back at that, unless somebody has typed it.
  const bool tells_told_cost = averages() && !goes_at_typed_cost();
  t.parts.push_back({tells_told_cost ? told_cost : e.cost, -moved, e.of, e.document, e.number});
  find_at(of, e, moved);
}

// A sale that is filed again costs what was standard, or the average, when it was filed first.
amount movement::told_cost_of(const stock_entry& e) {
  if (cost_is_given || goes_at_former_average()) return cost;
  return cost = !at_standard_cost() ? e.cost : kept_cost ? kept_cost : standard_cost();
}

// A kit that comes back once more brings its components to where they stood, at the cost that they had.
void movement::return_again(taking& t) {
  if (!taken) return;
  const auto goods = std::ranges::find_if(taken->before, [this](const taken_goods& g) {
    return g.came_in() && g.item == head_of(item)->address;
  });
  if (goods == taken->before.end()) return;
  stock_entry part = goods->parts[0];
  auto own = std::ranges::find_if(entries, [&](const stock_entry& e) {
    return e.number == part.number && e.of == part.of && e.quantity > 0 &&
           (e.cost == part.cost || averages());
  });
  part.quantity = 0;
  if (own == entries.end())
    own = entries.insert(std::ranges::upper_bound(entries, part.number, {}, &stock_entry::number), part);
  take_from(*own, 0, averages() ? part.cost : told_cost_of(*own), t);
}

// The newest first: what has just come in is what is taken back. With an average, any goods are as good.
void movement::take_at_cost(taking& t, amount wanted) {
  for (const mlDMA from : {document, mlDMA{0}})
    for (auto e = entries.rbegin(); e != entries.rend() && t.remaining < 0; ++e) {
      if (e->cost != wanted && !averages()) continue;
      if (e->of != of || e->quantity <= 0 || (from && e->document != from)) continue;
      take_from(*e, e->quantity, wanted, t);
    }
}

void movement::take(taking& t, const marks& from, reach of_marks) {
  constexpr amount any = std::numeric_limits<amount>::max();
  if (rules & stock_rule::newest_first && taken && taken->sold_at) take(t, from, of_marks, taken->sold_at);
  take(t, from, of_marks, any);
}

// One pass over the entries.
void movement::take(taking& t, const marks& from, reach of_marks, amount newest) {
  const std::size_t count = entries.size();
  for (std::size_t n = 0; n < count && t.remaining; ++n) {
    stock_entry& e = entries[rules & stock_rule::newest_first ? count - 1 - n : n];
    if (of_marks == reach::just_these ? e.of != from : !has_named(e.of, from)) continue;
    if ((document && e.document != document) || e.quantity <= 0 || e.number > newest) continue;
    take_from(e, e.quantity, told_cost_of(e), t);
  }
}

// Stock that lies at no location, and then in no lot either, serves where the named one has too little.
void movement::take_wherever_it_lies(taking& t) {
  take(t, of, reach::just_these);
  if (of.any()) take(t, of, reach::these_and_others);
  if (of.location) take(t, {of.serial, of.lot, 0}, reach::just_these);
  if (of.lot) take(t, {of.serial, 0, 0}, reach::just_these);
}

// What goods that go at a standard have cost beside it is no part of what is left.
void movement::lose(value before, value lost, const taking& t) {
  if (at_standard_cost())
    leave_to_sales(before + lost);
  else
    agree_with_books(before + lost);
  if (taken && !inquiry && (quantity < 0 || within))
    taken->now.push_back({head_of(item)->address, static_cast<amount>(-lost / cent), t.parts});
}

// What has come in at a fraction of a cent was booked in whole cents. An older document doesn't keep that: it
// is the newest entry that gives them.
amount movement::cost_of_posted() const {
  if (has_place() && taken->entry_cost) return taken->entry_cost;
  const amount exact = unit_cost_of(static_cast<amount>(*posted / cent), quantity);
  if (std::ranges::find(entries, exact, &stock_entry::cost) != entries.end()) return exact;
  const auto own = std::find_if(entries.rbegin(), entries.rend(), [&](const stock_entry& e) {
    return e.of == of && e.quantity >= -quantity && booked(quantity, e.cost) == *posted;
  });
  return own == entries.rend() ? exact : own->cost;
}

// What is taken back goes at its own cost. What is no longer there at that cost is short at it, so that the
// same goods, received again, make up for it. Only an average has given the goods another cost since they
// came: those that are left bear the difference, before they make up for sales that were short.
movement::taking movement::take_out_of(amount entry, value lost) {
  const value before = worth();
  taking t{quantity};
  for (stock_entry& e : entries)
    if (entry && e.number == entry && (averages() || e.cost == cost) && e.of == of && e.quantity > 0)
      take_from(e, e.quantity, cost, t);
  if (entry) open_former_shortages(t, entry);
  if (!entry || averages()) take_at_cost(t, cost);
  if (t.remaining) add_shortage(t, entry);
  value short_again = 0;  // beside what those sales have booked
  for (const stock_entry& part : t.parts)
    if (is_shortage(part)) short_again += value{part.cost - cost} * part.quantity;
  agree_with_books(before + lost - short_again);
  if (averages()) {
    average();
    net_shortages();
  } else {
    if (!entry && of.serial) net_own_shortages();  // one piece: it is gone, whatever its vendor gives for it
    std::erase_if(entries, [](auto& e) { return !e.quantity; });
  }
  return t;
}

void movement::take_out_again(const taken_goods& goods) {
  const value before = worth();
  value rest = goods.cents * cent;
  posted = rest;
  for (const stock_entry& part : goods.parts) {
    quantity = part.quantity;
    cost = part.cost;
    of = part.of;
    document = part.document;
    const value lost = &part == &goods.parts.back() ? rest : value{cost} * quantity;
    take_out_of(part.number, lost);
    rest -= lost;
  }
  leave_to_sales(before + goods.cents * cent);
}

value movement::take_back() {
  if (posted)
    cost = cost_of_posted();
  else if (kept_cost)
    cost = kept_cost;
  const value before = worth(), lost = posted.value_or(booked(quantity, cost));
  const taking t = take_out_of(has_place() ? taken->entry : 0, lost);
  leave_to_sales(before + lost);
  lose(before, lost, t);
  return lost;
}

// A bill was corrected after some of its goods were sold: those are short, and lie there once more.
bool movement::counts_sold_goods() const {
  return std::ranges::any_of(entries, [this](const stock_entry& gone) {
    return gone.quantity < 0 && gone.document && std::ranges::any_of(entries, [&](const stock_entry& e) {
             return e.quantity > 0 && e.document == gone.document;
           });
  });
}

// At a given cost the goods that have cost just that go first; a standard cost tells nothing about that.
value movement::sell() {
  const value before = worth();
  if (averages()) average();
  taking t{quantity};
  if (quantity > 0) return_again(t);
  if (kept_cost && !at_standard_cost()) take_at_cost(t, kept_cost);
  take_wherever_it_lies(t);
  const value with_left_over = t.moved - left_over, beside = with_left_over - whole_cents(t.moved);
  const bool follows_entries = !differs_by_intent() && !at_standard_cost();
  if (t.empties_an_entry && quantity < 0 && follows_entries && (beside >= cent || beside <= -cent)) {
    const value most = cut_from_cents(entries) + std::abs(quantity);
    if (left_over <= most && left_over >= -most) {
      t.told = t.moved = whole_cents(with_left_over);
      for_goods = left_over;  // none of it waits for others
    }
  }
  if (t.remaining) {
    if (kept_cost && rules & stock_rule::books_follow && t.parts.empty())
      cost = kept_cost;  // as it was booked
    if (!cost || (at_standard_cost() && !cost_is_given)) cost = standard_cost();
    add_shortage(t);
    t.told += value{t.remaining} * cost;
    t.moved += value{t.remaining} * cost;
  }
  if (!cost_is_given) cost = static_cast<amount>(t.told / quantity);
  if (cost < 0) cost = standard_cost();
  net_shortages(&t.parts);
  const value lost = differs_by_intent() ? whole_cents(t.moved)
                     : within            ? whole_cents(t.told)
                                         : booked(quantity, cost);
  lose(before, lost, t);
  return lost;
}

void movement::add_markup() {
  const std::string markup = trimmed(text_in(item, inventory::text::cost_markup));
  if (markup.empty()) return;
  const bool has_sign = markup[0] == '*' || markup[0] == '/';
  const amount n = decimal_quantity(markup.c_str() + has_sign);
  constexpr amount hundred = 100 * quantity_one;
  cost += markup[0] == '*'   ? scaled_product(cost, n, hundred)
          : markup[0] == '/' ? scaled_product(cost, hundred, n)
                             : n * 100 / quantity_one;  // cents
}

value movement::remove() {
  make_up_for_former_sales();
  if (!posted && !cost_is_given && !at_standard_cost() && current_pws()->has(flag::first_entry_cost))
    cost = cost_of_first().value_or(cost);
  value moved = 0;
  if (is_kit()) {
    moved = post_components().value_or(
        whole_cents(value{quantity} * cost));  // it costs what leaves the stock for it
    net_shortages();
    if (cost < 0 && !cost_is_given) cost = standard_cost();
  } else if (goes_at_own_cost()) {
    moved = take_back();
    if (cost < 0 && !cost_is_given) cost = standard_cost();
  } else {
    moved = sell();
  }
  if (rules & stock_rule::markup && !within) add_markup();
  return moved;
}

}
