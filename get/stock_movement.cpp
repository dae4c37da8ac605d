#include "stock_movement.h"

#include <cstring>
#include <ranges>

#include "former_stock.h"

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

value worth_of(const stock& parts) {
  value sum = 0;
  for (const stock_entry& part : parts) sum += value{part.cost} * part.quantity;
  return sum;
}

value movement::worth() const { return left_over + worth_of(entries); }

void movement::agree_with_books(value agreed) {
  for_goods += agreed - worth();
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
  if (!count && !goes_at_typed_cost()) for_goods = 0;
  const value all = now + for_goods, then = count * average_at(item, time_of_goods() - 1),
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
  // Without an average, goods only bear what is cut from cents: never more than is left over.
  const value borne =
      averages() ? for_goods
                 : std::clamp(for_goods, std::min<value>(left_over, 0), std::max<value>(left_over, 0));
  if (borne != number_in(item, inventory::text::stock_left_over, 2))
    put_number_in(item, inventory::text::stock_left_over, 2, static_cast<amount>(borne));
  if (made_up) occ_put_text(item, inventory::text::stock_made_up, 0, text_of(*made_up).c_str());
  if (numbers != occ_text(item, inventory::text::stock_numbers, 0))
    occ_put_text(item, inventory::text::stock_numbers, 0, numbers.c_str());
}

}
