#include "stock_movement.h"

#include <cstring>
#include <limits>
#include <ranges>

#include "former_stock.h"
#include "margin_prices.h"
#include "named_marks.h"
#include "tables/inventoryaux.h"

// Of a cost that was posted.
amount unit_cost_of(amount cents, amount quantity) {
  if (!quantity) return 0;
  const amount unit_cost = scaled_product(cents, units_in_cent, quantity);
  if (scaled_product(quantity, unit_cost, units_in_cent) == cents) return unit_cost;
  return unit_cost + ((cents < 0) == (quantity < 0) ? 1 : -1);
}

namespace get {

// Those of companies from before entries had numbers get theirs now. Shortages that were taken back since the
// last sale stand among them, without a quantity: the item keeps their numbers behind the last one given, and
// with a minus those of goods that were taken back and are short.
stock movement::numbered_entries() {
  stock all = stock_of(item);
  for (stock_entry& e : all)
    if (!e.number) e.number = ++last_number;
  for (const char* at = occ_text(item, inventory::text::stock_numbers, 2); at && *at; at = list_next(at)) {
    const amount told = text_to_int64(at);
    if (told < 0)
      note_as_taken_back(-told);
    else
      all.insert(std::ranges::upper_bound(all, told, {}, &stock_entry::number), {.number = told});
  }
  return all;
}

bool movement::was_taken_back(amount number) const { return std::ranges::binary_search(taken_back, number); }

void movement::note_as_taken_back(amount number) {
  if (!was_taken_back(number)) taken_back.insert(std::ranges::upper_bound(taken_back, number), number);
}

std::optional<amount> movement::cost_of_first() const {
  const auto first = std::ranges::find_if(entries, [](auto& e) { return e.quantity != 0; });
  return first == entries.end() ? std::nullopt : std::optional(first->cost);
}

// What a corrected sale is short of stands where it would if that had been right at once. Gives its number.
amount movement::add_missing(amount count) {
  stock_entry missing{cost, count, of, document, time_of_arrival()};
  const auto place = std::ranges::lower_bound(entries, missing.number, {}, &stock_entry::number);
  const bool is_known = place != entries.end() && place->number == missing.number,
             is_free = taken && taken->sold_at && !(is_known && place->quantity);
  if (!is_free) missing.number = std::max(last_number + 1, missing.number);
  last_number = std::max(last_number, missing.number);
  if (is_free && is_known)
    *place = missing;
  else
    entries.insert(is_free ? place : entries.end(), missing);
  return missing.number;
}

void movement::stands_in(amount entry) const {
  if (!taken) return;
  taken->entry = entry;
  taken->entry_cost = cost;
}

// A document that is corrected, or voided and un-voided, brings nothing newer than it did at first.
// Its lines that cost the same lie together: an item's record has no room for thousands of entries.
amount movement::add_goods(const marks& place) {
  amount number = has_place() ? taken->entry : std::max(last_number + 1, time_of_arrival());
  last_number = std::max(last_number, number);
  const auto is_like = [&](const stock_entry& e) {
    return e.document == document && e.cost == cost && e.of == place;
  };
  const auto behind = std::ranges::upper_bound(entries, number, {}, &stock_entry::number);
  const auto above = behind == entries.begin() ? entries.end() : std::prev(behind);
  if (document && above != entries.end() && above->quantity > 0 && is_like(*above)) {
    above->quantity += quantity;
    number = above->number;
  } else {
    if (const stock_entry* used = used_up_above(number); used && is_like(*used)) number = used->number;
    entries.insert(std::ranges::upper_bound(entries, number, {}, &stock_entry::number),
                   {cost, quantity, place, document, number});
  }
  stands_in(number);
  return number;
}

// What the last line above has brought, where that has made up for sales that were short. Null: nothing.
const stock_entry* movement::used_up_above(amount number) {
  const stock_entry* above = nullptr;
  if (!document || !may_have_made_up(static_cast<amount>(document))) return above;
  for (const taken_goods& goods : what_made_up())
    for (const stock_entry& used : goods.parts | std::views::drop(1))
      if (used.document == document && used.number <= number && (!above || used.number >= above->number))
        above = &used;
  return above;
}

static value worth_of(const stock& parts) {
  value sum = 0;
  for (const stock_entry& part : parts) sum += value{part.cost} * part.quantity;
  return sum;
}

value movement::worth() const { return left_over + worth_of(entries); }

void movement::agree_with_books(value agreed) {
  for_average += agreed - worth();
  leave_to_sales(agreed);
}

struct goods_there {
  value cost = 0, count = 0;
  explicit goods_there(const stock& entries) {
    for (const stock_entry& e : entries)
      if (e.quantity > 0) {
        cost += value{e.cost} * e.quantity;
        count += e.quantity;
      }
  }
};

// They may still have costs of their own, as an opening stock has.
static amount average_of(const stock& entries) {
  const goods_there all(entries);
  return all.count ? static_cast<amount>(all.cost / all.count) : 0;
}

// 0: it hasn't changed since.
static amount average_at(const record_buffer* item, amount time) {
  for (const char* text = occ_text(item, inventory::text::former_averages, 1); text; text = list_next(text))
    if (text_to_int64(text) > time) return text_to_int64(std::strchr(text, ' ') + 1);
  return 0;
}

// Those that are taken back came long ago.
amount movement::time_of_goods() const {
  const amount time = time_of_arrival();
  return has_place() ? std::min(time, taken->entry) : time;
}

// Goods cost what all that are there have cost, divided by their number. A sale leaves them at that: what it
// rounds off waits until it makes a cent. When what has changed their cost goes back, it is what it was
// before. But a few goods can't bear what many that are sold have cost beside what was booked for them, and
// once all are gone the next ones bear nothing of theirs.
void movement::average() {
  const value before = worth();
  const auto [now, count] = goods_there(entries);
  if (!count && !goes_at_typed_cost()) for_average = 0;
  const value all = now + for_average, then = count * average_at(item, time_of_goods() - 1),
              least = then ? std::min(then, now) : now, most = std::max(then, now);
  const auto is_near = [all](value other, value rest) { return all - other < rest && other - all < rest; };
  const bool can_bear_all = all >= least / 2 && all <= most * 2;
  value agreed = now;
  if (then && is_near(then, 2 * cent))  // a sale may have added one to what waited
    agreed = then;
  else if (!is_near(now, cent) && can_bear_all)
    agreed = all;
  const amount cost_of_all = count ? static_cast<amount>(agreed / count) : 0;
  averaged = cost_of_all > 0;
  for (stock_entry& e : entries)
    if (averaged && e.quantity > 0) e.cost = cost_of_all;
  agree_with_books(before);
}

void forget_averages(record_buffer* item, amount since) {
  constexpr int field = inventory::text::former_averages;
  for (int n = occ_count(item, field); n && text_to_int64(occ_text(item, field, n)) > since; --n)
    occ_delete(item, field, n);
}

// An invoice may be corrected long after other goods have come, and once their month is closed these can't go
// back. What sales round off isn't kept, nor what goes back, but what a typed cost leaves to the others is,
// also when that sale is put right. Goods that move as they would have then take the place of what was kept
// since, but what the average was before them stays: another line of their document may have told it. When
// none are left, there is no average.
void movement::keep_former_average(const stock& now) const {
  constexpr int most = 50;
  const bool is_sale = quantity <= 0 && !posted && !goes_at_typed_cost(),
             is_sold_again = goes_at_typed_cost() && !within && taken && taken->sold_at &&
                             current_pws()->has(flag::keep_caller_cost);
  if (is_sale || (has_taken_before() && !is_sold_again)) return;
  constexpr int field = inventory::text::former_averages;
  const amount time = time_of_arrival(), then = average_at(item, time - 1),
               before = then ? then : average_of(stock_of(item));
  forget_averages(item, time - 1);
  const int count = occ_count(item, field);
  if (!before || !average_of(now) || before == average_of(now)) return;
  const std::string text = std::to_string(time) + ' ' + std::to_string(before);
  occ_put_text(item, field, count + 1, text.c_str());
  if (count >= most) occ_delete(item, field, 1);
}

void movement::sell_at_former_average() {
  if (!taken || !taken->sold_at || quantity >= 0) return;
  const amount cost_then = average_at(item, taken->sold_at);
  if (!cost_then) return;
  kept_cost = cost_then;
  rules |= stock_rule::average_cost;  // a kit's component doesn't say so itself
}

bool movement::at_standard_cost() const {
  return rules & (stock_rule::standard_cost | stock_rule::standard_removals) && !averaged;
}

// The goods that are left bear the rest, where they go on average. It is kept with the sale when none are.
bool movement::goes_at_typed_cost() const {
  return kept_cost && !posted && !(rules & stock_rule::books_follow);
}

bool movement::differs_by_intent() const {
  return cost_is_given || goes_at_typed_cost() || (rules & stock_rule::markup && !within);
}

bool movement::has_taken_before() const {
  return taken && !taken->before.empty() && !taken->before[0].came_in();
}

// A receipt is worth what was paid, whatever a sale of the item costs, and has a place of its own in the
// stock. The components of a kit have none.
bool movement::is_receipt() const { return rules & stock_rule::purchase || (has_place() && !is_kit()); }

bool movement::goes_at_own_cost() const {
  if (posted) return is_receipt() || !differs_by_intent();
  return averages() && (kept_cost || cost_is_given || document || rules & stock_rule::purchase);
}

// Additions -------------------------------------------------------------------------------------------------

// Documents may hand the three over in any order.
marks by_their_kinds(const marks& given) {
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

// What is taken out at a higher cost than the rest can bear leaves that at its own: no goods cost less than
// 0.
static void blend(stock_entry& e, amount unit_cost, amount quantity) {
  const value all = value{e.cost} * e.quantity + value{unit_cost} * quantity;
  e.quantity += quantity;
  const amount cost = e.quantity ? rounded_quotient(all, e.quantity) : 0;
  if (e.quantity && cost >= 0) e.cost = cost;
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

// For each shortage, by its number and cost (`item` and `cents` here): itself, without a quantity, and the
// goods.
static bool are_all_returned(const taken_goods& goods) { return !goods.parts.back().quantity; }

static void forget_returned(taken_goods& goods) {
  const auto returned = std::remove_if(goods.parts.begin() + 1, goods.parts.end(),
                                       [](const stock_entry& used) { return !used.quantity; });
  goods.parts.erase(returned, goods.parts.end());
}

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
  agree_with_books(before + goods.cents * cent - worth_of(missing));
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

// Removals --------------------------------------------------------------------------------------------------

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

void movement::lose(value before, value lost, const taking& t) {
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

// With goods of the same marks alone.
void movement::net_own_shortages() {
  const auto behind = std::ranges::stable_partition(entries, [this](auto& e) { return e.of == of; }).begin();
  const stock others(behind, entries.end());
  entries.erase(behind, entries.end());
  net_shortages();
  entries.insert(entries.end(), others.begin(), others.end());
  std::ranges::stable_sort(entries, {}, &stock_entry::number);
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
  if (averages()) {
    value short_again = 0;  // beside what those sales have booked
    for (const stock_entry& part : t.parts)
      if (is_shortage(part)) short_again += value{part.cost - cost} * part.quantity;
    agree_with_books(before + lost - short_again);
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

bool movement::has_shortages() const {
  return std::ranges::any_of(entries, [](const stock_entry& e) { return e.quantity < 0; });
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
      for_average = left_over;  // none of it waits for others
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

// A shortage and stock that differ in nothing else cancel each other. Long lists aren't searched for that.
void movement::compact() {
  constexpr std::size_t too_many = 20;
  const auto cancel = [](const stock_entry& a, const stock_entry& b) {
    return a.quantity && b.quantity && a.cost == b.cost && a.of == b.of && a.document == b.document &&
           (a.quantity < 0) != (b.quantity < 0);
  };
  if (entries.size() >= too_many) return;
  for (auto first = entries.begin(); first != entries.end();) {
    const auto second = std::find_if(first + 1, entries.end(), [&](auto& e) { return cancel(*first, e); });
    if (second == entries.end()) {
      ++first;
      continue;
    }
    stock_entry& shortage = first->quantity < 0 ? *first : *second;
    stock_entry& goods = first->quantity < 0 ? *second : *first;
    stock_entry used = goods;
    used.quantity = std::min(goods.quantity, -shortage.quantity);
    if (shortage.number != goods.number) keep_what_made_up(shortage, {used});
    shortage.quantity += used.quantity;
    goods.quantity -= used.quantity;
    if (!second->quantity) entries.erase(second);
    if (!first->quantity) entries.erase(first);
    first = entries.begin();
  }
}

void movement::store() const {
  const bool was_short = std::strchr(occ_text(item, inventory::text::stock, 0), '-');
  if ((averages() || was_short || has_shortages()) && !is_kit()) note_former_stock(item, time_of_document());
  std::string numbers = std::to_string(last_number);
  stock lying;
  lying.reserve(entries.size());
  for (const stock_entry& e : entries) {
    if (e.quantity) lying.push_back(e);
    if (!e.quantity)
      numbers += '\xFF' + std::to_string(e.number);
    else if (e.quantity < 0 && was_taken_back(e.number))
      numbers += '\xFF' + std::to_string(-e.number);
  }
  if (averages()) keep_former_average(lying);
  put_stock(item, lying);
  if (left_over != number_in(item, inventory::text::stock_left_over))
    put_number_in(item, inventory::text::stock_left_over, 1, static_cast<amount>(left_over));
  if (averages() && for_average != number_in(item, inventory::text::stock_left_over, 2))
    put_number_in(item, inventory::text::stock_left_over, 2, static_cast<amount>(for_average));
  if (made_up) occ_put_text(item, inventory::text::stock_made_up, 0, text_of(*made_up).c_str());
  if (numbers != occ_text(item, inventory::text::stock_numbers, 0))
    occ_put_text(item, inventory::text::stock_numbers, 0, numbers.c_str());
}

}
