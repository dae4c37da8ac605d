// Movements of stock, and what they cost.
//
// The rule: whatever is moved, the entries of an item add up to the sum of its movements. A removal that
// finds too little leaves a shortage; it never fails and never takes less. And the entries lose the value
// that the caller books, wherever the way of costing allows it.
#include "bookkit/bookkit.h"
#include "common.h"
#include "dataset/dataset.h"
#include "stock_entries.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"

using namespace get;

namespace {

__extension__ using wide = __int128;  // quantity times cost

// A kit that is being posted, and the one that it's a component of.
struct kit_chain {
  mlDMA kit;
  const kit_chain* outer;
  bool holds(mlDMA item) const { return kit == item || (outer && outer->holds(item)); }
};

// One movement of one item, whose record is read and written by the caller.
struct movement {
  int db;
  record_buffer* item;
  std::uint32_t rules;  // stock_rule
  amount quantity;
  amount cost;  // in: what it starts from; out: of the movement
  marks of;
  mlDMA document = 0;
  bool cost_is_given = false;  // a percentage of the price, whatever the entries have cost
  amount kept_cost = 0;        // what the caller books, whatever this movement finds
  const kit_chain* within = nullptr;
  bool inquiry = current_pws()->has(flag::cost_inquiry);
  stock entries = stock_of(item);

  amount standard_cost() const { return fixed_int(item, inventory::fixed::standard_cost); }
  void put_standard_cost(amount v) const { put_fixed_int(item, inventory::fixed::standard_cost, v); }
  bool is_kit() const { return rules & stock_rule::kit; }

  void add(amount added_cost);
  void remove();
  bool post_components(int only = 0);
  void compact();

 private:
  void follow_cost_with_prices() const;
  amount average_after_removal();
  wide take_at_kept_cost(amount& remaining);
  wide take(amount& remaining, const marks& from, bool by_standard_cost);
  void add_markup();
  void net_shortages();
  wide post_component(int n, mlDMA component) const;
};

// Additions -------------------------------------------------------------------------------------------------

// Documents may hand the three over in any order.
marks by_their_kinds(const marks& given) {
  marks sorted;
  for (const mlDMA mark : {given.location, given.lot, given.serial})
    if (const record_ptr r = read(T_AUX, mark))
      if (mlDMA& place = sorted.place_for(r.get()); !place) place = mark;
  return sorted;
}

void movement::follow_cost_with_prices() const {
  constexpr amount priced_by_margin = -1;
  if (fixed_int(item, inventory::fixed::cost) != priced_by_margin) return;
  for (int n = occ_count(item, inventory::text::markup); n > 0; --n) {
    const amount share = quantity_one - number_in(item, inventory::text::markup, n);
    if (share && !text_in(item, inventory::text::markup, n).empty())
      occ_put_text2(item, inventory::text::price, n,
                    std::to_string(scaled_product(cost, quantity_one, share)).c_str());
  }
}

void movement::add(amount added_cost) {
  if (rules & stock_rule::purchase && !(rules & stock_rule::standard_cost) && !inquiry)
    put_standard_cost(cost);
  cost += added_cost;
  if (inquiry) return;
  if (is_kit()) {
    post_components();
  } else {
    entries.push_back({cost, quantity, by_their_kinds(of), document});
    if (rules & stock_rule::average_cost) {
      wide value = 0, total = 0;
      for (const stock_entry& e : entries) value += wide{e.cost} * e.quantity, total += e.quantity;
      for (stock_entry& e : entries) e.cost = total > 0 ? static_cast<amount>(value / total) : cost;
    }
  }
  follow_cost_with_prices();
}

// Removals --------------------------------------------------------------------------------------------------

// A sale goes at the average and leaves it as it is. What is booked at a cost of its own, a purchase that is
// taken back or a line that is filed again, goes at that one: what stays costs what is left of the value.
amount movement::average_after_removal() {
  const bool own_cost = kept_cost || cost_is_given || document || rules & stock_rule::purchase;
  wide value = 0, total = 0;
  for (const stock_entry& e : entries)
    if (e.quantity > 0) value += wide{e.cost} * e.quantity, total += e.quantity;
  if (own_cost) value += wide{kept_cost ? kept_cost : cost} * quantity, total += quantity;
  const amount average = total ? static_cast<amount>(value / total) : 0;
  if (average > 0)
    for (stock_entry& e : entries) e.cost = average;
  return average;
}

// A line that is filed again takes what it has just given back, and a return that is undone what it brought.
// Other entries have other costs: the stock's value would change, and the books wouldn't know.
wide movement::take_at_kept_cost(amount& remaining) {
  const amount wanted = remaining;
  for (auto e = entries.rbegin(); e != entries.rend() && kept_cost && remaining < 0; ++e) {
    if (e->cost != kept_cost || e->of != of || (document && e->document != document) || e->quantity < 0)
      continue;
    const amount moved = std::max(remaining, -e->quantity);
    e->quantity += moved;
    remaining -= moved;
  }
  return wide{wanted - remaining} * kept_cost;
}

// One pass over the entries with exactly these marks. Gives the value taken, with the sign of the quantity.
wide movement::take(amount& remaining, const marks& from, bool by_standard_cost) {
  wide value = 0;
  const std::size_t count = entries.size();
  for (std::size_t n = 0; n < count && remaining; ++n) {
    stock_entry& e = entries[rules & stock_rule::newest_first ? count - 1 - n : n];
    if (e.of != from || (document && e.document != document) || e.quantity < 0) continue;
    const amount moved = std::max(remaining, -e.quantity);
    if (!cost_is_given) cost = by_standard_cost || e.cost <= 0 || !e.quantity ? standard_cost() : e.cost;
    e.quantity += moved;
    remaining -= moved;
    value += wide{moved} * cost;
  }
  return value;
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

// A shortage goes into the first other entry, whatever its marks. A kit keeps none.
void movement::net_shortages() {
  for (std::size_t n = 0; n < entries.size();) {
    const amount own = entries[n].quantity;
    if (own > 0 || (own < 0 && entries.size() == 1 && !is_kit())) {
      ++n;
      continue;
    }
    entries.erase(entries.begin() + n);
    if (!own || is_kit() || (entries.front().quantity += own)) continue;
    entries.erase(entries.begin());
    if (n) --n;
  }
}

// Stock that lies at no location, and then in no lot either, serves where the named one has too little.
void movement::remove() {
  if (current_pws()->has(flag::first_entry_cost) && !entries.empty()) cost = entries.front().cost;
  const bool averaged = rules & stock_rule::average_cost && average_after_removal();
  const bool by_standard_cost =
      rules & (stock_rule::standard_cost | stock_rule::standard_removals) && !averaged;
  amount remaining = quantity;
  wide value = 0;
  if (!is_kit()) {
    value = take_at_kept_cost(remaining);
    value += take(remaining, of, by_standard_cost);
    if (of.location) value += take(remaining, {of.serial, of.lot, 0}, by_standard_cost);
    if (of.lot) value += take(remaining, {of.serial, 0, 0}, by_standard_cost);
    if (remaining) entries.push_back({standard_cost(), remaining, of, document});
  }
  value += wide{remaining} * cost;
  // A kit costs what leaves the stock for it, or the books would part from the stock's value.
  if (is_kit() && post_components()) value = wide{quantity} * cost;
  if (!cost_is_given) {
    if (quantity) cost = static_cast<amount>(value / quantity);
    if (cost < 0) cost = standard_cost();
  }
  if (rules & stock_rule::markup && !within) add_markup();
  net_shortages();
}

// A shortage and stock that differ in nothing else cancel each other. Long lists aren't searched for that.
void movement::compact() {
  constexpr std::size_t too_many = 20;
  const auto cancel = [](const stock_entry& a, const stock_entry& b) {
    return a.cost == b.cost && a.of == b.of && a.document == b.document &&
           (a.quantity < 0) != (b.quantity < 0);
  };
  if (entries.size() >= too_many) return;
  for (auto first = entries.begin(); first != entries.end();) {
    const auto second = std::find_if(first + 1, entries.end(), [&](auto& e) { return cancel(*first, e); });
    if (second == entries.end()) {
      ++first;
      continue;
    }
    first->quantity += second->quantity;
    entries.erase(second);
    if (!first->quantity) entries.erase(first);
    first = entries.begin();
  }
}

// Kits ------------------------------------------------------------------------------------------------------

void warn_of_cost(const std::string& item_number) {
  constexpr std::uint32_t logged_failure = alert::in_log | 0x30;
  show_alert(logged_failure, ("?Item " + item_number + " has a negative cost").c_str());
}

// Gives its value. Components come back the way they went: into the first entry that a removal would use.
wide movement::post_component(int n, mlDMA component) const {
  const kit_chain chain{head_of(item)->address, within};
  if (chain.holds(component)) return 0;  // a kit that holds itself would never end
  const int items = global.tables[T_ITEM][db].number;
  record_ptr r(inquiry ? rcredf(db, component, items) : rcredlf(db, component, items));
  if (!r) return 0;
  const amount each = number_in(item, inventory::text::component_quantity, n);
  movement part{.db = db,
                .item = r.get(),
                .rules = static_cast<std::uint32_t>(fixed_int(r.get(), inventory::fixed::flags)),
                .quantity = scaled_product(each, quantity, quantity_one),
                .of = of,
                .within = &chain};
  part.cost = part.entries.empty() || !part.entries[0].cost ? part.standard_cost() : part.entries[0].cost;
  part.remove();
  if (inquiry) return wide{part.cost} * part.quantity;
  put_stock(r.get(), part.entries);
  put_fixed_int(r.get(), inventory::fixed::component_cost, part.cost);
  if (!part.standard_cost()) part.put_standard_cost(part.cost);
  const std::string number = part.cost < 0 ? text_in(r, inventory::text::number) : "";
  rcwrtd(db, r);
  if (part.cost < 0) warn_of_cost(number);
  return wide{part.cost} * part.quantity;
}

bool movement::post_components(int only) {
  const int first = std::max(only, 1);
  if (fixed_int(item, inventory::fixed::flags) & inventory::flags::open_kit ||
      !occ_value(item, inventory::value::components, first))
    return false;
  wide value = 0;
  for (int n = first; !only || n == only; ++n) {
    const mlDMA component = occ_value(item, inventory::value::components, n);
    if (!component) break;
    value += post_component(n, component);
  }
  if (quantity) cost = static_cast<amount>(value / quantity);
  put_standard_cost(cost);
  return true;
}

// Counts ----------------------------------------------------------------------------------------------------

void add_to_counter(record_buffer* r, fixed_place counter, amount change) {
  put_fixed_int(r, counter, static_cast<std::int32_t>(fixed_int(r, counter) + change));
}

amount as_money(amount quantity, const amount* price) {
  return price ? -scaled_product(quantity, *price, quantity_one) : 0;
}

// A serial number that is gone, and where the company wants it a lot, is no longer offered.
void count_mark(int db, mlDMA mark, amount quantity, const amount* price, bool stays_awake) {
  using is = inventoryaux::flags;
  record_ptr r(rcredlf(db, mark, global.tables[T_AUX][db].number));
  if (!r) return;
  const std::int64_t kind = fixed_int(r.get(), inventoryaux::fixed::flags);
  add_to_counter(r.get(), inventoryaux::fixed::quantity,
                 kind & is::by_amount ? as_money(quantity, price) : quantity);
  const bool gone = fixed_int(r.get(), inventoryaux::fixed::quantity) <= 0 &&
                    (kind & is::serial || (kind & is::lot && setting_begins("ZERO LOT DORMANT", 'Y')));
  if (!stays_awake)
    put_fixed_int(r.get(), inventoryaux::fixed::flags, gone ? kind | is::dormant : kind & ~is::dormant);
  rcwrtd(db, r);
}

void count_marks(int db, const marks& of, amount quantity, const amount* price) {
  count_mark(db, of.serial, quantity, price, global.sharpening);  // it counts the sharpenings then
  count_mark(db, of.lot, quantity, price, false);
  count_mark(db, of.location, quantity, price, false);
}

// The whole movement ----------------------------------------------------------------------------------------

// What is taken back returns at the cost at which it went, or the stock's value would leave that in the
// books.
void choose_start_cost(movement& m, const amount* price) {
  constexpr int percentage_shift = 25;
  const std::int64_t kind = fixed_int(m.item, inventory::fixed::kind);
  m.cost_is_given = kind & inventory::kind::cost_is_percentage;
  const bool afresh = m.inquiry || (current_pws()->has(flag::keep_caller_cost) && m.quantity < 0);
  if (m.cost_is_given)
    m.cost = price ? scaled_product(*price, kind >> percentage_shift, 100) : 0;
  else if (afresh || m.cost <= 0 || !m.quantity)
    m.cost = m.standard_cost();
}

// An average makes up for any cost by itself, and a service or a marked-up cost has no entries to agree with.
bool books_follow(const movement& m) {
  return m.rules & stock_rule::books_follow && m.quantity &&
         !(m.rules & (stock_rule::average_cost | stock_rule::markup)) &&
         (!m.is_kit() || occ_value(m.item, inventory::value::components, 1));
}

// `ratio`: stock units in one of the caller's, 0 none.
void move(movement& m, amount ratio, amount* added_cost, const amount* price) {
  if (ratio) {
    m.cost = scaled_product(m.cost, quantity_one, ratio);
    if (added_cost) *added_cost = scaled_product(*added_cost, quantity_one, ratio);
  }
  const bool by_amount = fixed_int(m.item, inventory::fixed::kind) & inventory::kind::moved_by_amount;
  const bool adds = (m.quantity > 0) != by_amount;
  if (by_amount) m.quantity = as_money(m.quantity, price);
  if (adds) return m.add(added_cost ? *added_cost : 0);
  const amount start = m.cost;
  if (added_cost) m.cost += *added_cost;
  m.remove();
  if (!m.standard_cost()) m.put_standard_cost(start);
  if (ratio) m.cost = scaled_product(ratio, m.cost, quantity_one);
}

}

mlDMA invmod(std::uint32_t flags, mlDMA* item, mlDMA* serial, mlDMA* lot, mlDMA* location, amount* quantity,
             amount* counter1, amount* counter2, amount* unit_cost, amount* added_cost, amount* price,
             mlDMA document) {
  if (seed_mode()) {
    show_alert(4,
               "Attempt to adjust a seed variety record with invmod(). Please report this to Quorvald "
               "Research now.");
    if (unit_cost) *unit_cost = 0;
    return 0;
  }
  const PWS* task = current_pws();
  const int db = current_database(), items = table_number(T_ITEM);
  record_ptr r(task->has(flag::cost_inquiry) ? rcredf(db, *item, items) : rcredlf(db, *item, items));
  if (!r) return 0;
  if (!*location) *location = global.default_location;
  flags |= fixed_int(r.get(), inventory::fixed::flags) & ~stock_rule::purchase;
  const amount ratio = flags & stock_rule::purchase ? fixed_int(r.get(), inventory::fixed::unit_ratio) : 0;
  for (amount* counted : {quantity, counter1, counter2})
    if (counted && ratio) *counted = scaled_product(*counted, ratio, quantity_one);

  const amount moved = quantity ? *quantity : 0, callers_cost = unit_cost ? *unit_cost : 0;
  movement m{db, r.get(), flags, moved, callers_cost, {*serial, *lot, *location}, document};
  if (quantity || m.inquiry || m.cost <= 0 || task->has(flag::keep_caller_cost) ||
      fixed_int(r.get(), inventory::fixed::kind) & inventory::kind::cost_is_percentage)
    choose_start_cost(m, price);
  if (task->has(flag::keep_caller_cost) && callers_cost > 0)
    m.kept_cost = ratio ? scaled_product(callers_cost, quantity_one, ratio) : callers_cost;
  if (moved) move(m, ratio, added_cost, price);
  const bool cost_stays = task->has(flag::keep_caller_cost) && callers_cost && !books_follow(m);
  if (unit_cost) *unit_cost = cost_stays ? callers_cost : m.cost;
  const std::string number = moved < 0 && m.cost < 0 ? text_in(r, inventory::text::number) : "";

  mlDMA written = 0;
  if (!m.inquiry) {
    if (moved) m.compact(), put_stock(r.get(), m.entries);
    if (counter1 && *counter1) add_to_counter(r.get(), inventory::fixed::order_counter, *counter1);
    if (counter2 && *counter2) add_to_counter(r.get(), inventory::fixed::order_counter_2, *counter2);
    written = rcwrtd(db, r);
    if (written && moved) count_marks(db, m.of, moved, price);
  }
  if (!number.empty()) warn_of_cost(number);
  return written;
}

void invadd(int db, std::uint32_t flags, amount* quantity, amount* unit_cost, amount* added_cost,
            record_buffer* item_record, mlDMA*, mlDMA* serial, mlDMA* lot, mlDMA* location, mlDMA document) {
  movement m{db, item_record, flags, *quantity, *unit_cost, {*serial, *lot, *location}, document};
  m.add(added_cost ? *added_cost : 0);
  if (!m.inquiry) put_stock(item_record, m.entries);
  *unit_cost = m.cost;
}

int compose(int db, amount* quantity, amount* unit_cost, record_buffer* kit, mlDMA*, mlDMA* serial,
            mlDMA* lot, mlDMA* location, int occurrence) {
  movement m{db, kit, stock_rule::kit, *quantity, *unit_cost, {*serial, *lot, *location}};
  if (m.inquiry || !m.post_components(occurrence)) return 0;
  count_marks(db, m.of, *quantity, nullptr);
  *unit_cost = m.cost;
  *quantity = 0;
  return 1;
}
