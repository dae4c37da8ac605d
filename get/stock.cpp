// Movements of stock as documents ask for them: kits, and the counts of items and marks. What a movement
// costs and what it leaves stands in stock_movement.h.
#include <limits>
#include "bookkit/bookkit.h"
#include "common.h"
#include "costing.h"
#include "dataset/dataset.h"
#include "stock_movement.h"
#include "tables/inventoryaux.h"

using namespace get;

namespace {

void warn_of_cost(const std::string& item_number) {
  show_alert(alert::in_log | alert::warning, ("?Item " + item_number + " has a negative cost").c_str());
}

// Counts ----------------------------------------------------------------------------------------------------

void add_to_counter(record_buffer* r, fixed_place counter, amount change) {
  put_fixed_int(r, counter, static_cast<std::int32_t>(fixed_int(r, counter) + change));
}

amount as_money(amount quantity, const amount* price) {
  return price ? -scaled_product(quantity, *price, quantity_one) : 0;
}

void put_mark_count(record_buffer* mark, amount count) {
  using limits = std::numeric_limits<std::int32_t>;
  const amount fitting = std::clamp<amount>(count, limits::min(), limits::max());
  put_fixed_int(mark, inventoryaux::fixed::quantity, fitting);
  occ_put_text(mark, inventoryaux::text::large_quantity, 0,
               fitting == count ? "" : std::to_string(count).c_str());
}

// A serial number that is gone, and where the company wants it a lot, is no longer offered. `was_here`: else
// nothing on hand doesn't mean that it has gone.
void count_mark(int db, mlDMA mark, amount quantity, const amount* price, bool was_here = true) {
  using is = inventoryaux::flags;
  record_ptr r(rcredlf(db, mark, global.tables[T_AUX][db].number));
  if (!r) return;
  const std::int64_t kind = fixed_int(r.get(), inventoryaux::fixed::flags);
  const amount count = mark_count(r.get()) + (kind & is::by_amount ? as_money(quantity, price) : quantity);
  put_mark_count(r.get(), count);
  const bool gone = (count < 0 || (!count && was_here)) &&
                    (kind & is::serial || (kind & is::lot && setting_begins("ZERO LOT DORMANT", 'Y')));
  const bool counts_sharpenings = global.sharpening && kind & is::serial;
  if (!counts_sharpenings)
    put_fixed_int(r.get(), inventoryaux::fixed::flags, gone ? kind | is::dormant : kind & ~is::dormant);
  rcwrtd(db, r);
}

// A serial number that was sold before it came has never been here once that sale is taken back.
void count_marks(const movement& m, const marks& of, amount quantity, const amount* price) {
  const bool takes_sale_back = quantity > 0 && m.has_taken_before();
  count_mark(m.db, of.serial, quantity, price, !takes_sale_back);
  count_mark(m.db, of.lot, quantity, price);
  count_mark(m.db, of.location, quantity, price);
}

void count_found(const movement& m) { count_in_marks(m.db, m.found); }

// A lot or place that is named for a kit has its components. A serial number is the kit's own.
void count_component(const movement& part, amount quantity) {
  count_marks(part, {0, part.of.lot, part.of.location}, quantity, nullptr);
  count_found(part);
}
}

void get::count_in_marks(int db, const std::map<mlDMA, amount>& more) {
  for (const auto& [mark, quantity] : more)
    if (quantity) count_mark(db, mark, quantity, nullptr);
}

// Kits ------------------------------------------------------------------------------------------------------

// What is posted for a kit has whole cents: the rest stays with a component.
void movement::leave_with(mlDMA component, value rest) const {
  if (!rest) return;
  record_ptr r(rcredlf(db, component, global.tables[T_ITEM][db].number));
  if (!r) return;
  for (const int part : {1, 2})
    put_number_in(r.get(), inventory::text::stock_left_over, part,
                  number_in(r.get(), inventory::text::stock_left_over, part) + static_cast<amount>(rest));
  rcwrtd(db, r);
  if (!taken) return;
  const auto goods = std::ranges::find(taken->now, component, &taken_goods::item);
  if (goods != taken->now.end()) goods->cents -= static_cast<amount>(rest / cent);
}

// Of a kit that comes in, how a component did before: as its line has had it, or has sold it.
const stock_entry* movement::former_part(mlDMA component) const {
  if (!taken) return nullptr;
  const auto goods = std::ranges::find_if(
      taken->before, [&](const taken_goods& g) { return g.item == component && g.came_in(); });
  return goods == taken->before.end() ? nullptr : &goods->parts[0];
}

static bool keeps_no_stock(const record_buffer* item) {
  return fixed_int(item, inventory::fixed::flags) & inventory::flags::no_stock;
}

amount cost_of_components(const record_buffer* kit,
                          const std::function<amount(const record_buffer*)>& cost_of) {
  amount sum = 0;
  for (int n = 1;; ++n) {
    const record_ptr part = read(T_ITEM, occ_value(kit, inventory::value::components, n));
    if (!part) return sum;
    sum += scaled_product(cost_of(part.get()), number_in(kit, inventory::text::component_quantity, n),
                          quantity_one);
  }
}

// What goods that come in cost, then or now. A kit costs what its components do, whatever others like it
// have: those may have been cheap, or mistyped, and nobody may have sold one yet.
amount movement::usual_cost(const record_buffer* goods, int depth) const {
  constexpr int deepest = 20;  // one that holds itself would never end
  if (const stock_entry* former = former_part(head_of(goods)->address)) return former->cost;
  const bool is_made_up = keeps_no_stock(goods) && depth < deepest;
  const amount sum =
      is_made_up
          ? cost_of_components(goods, [&](const record_buffer* part) { return usual_cost(part, depth + 1); })
          : 0;
  if (sum) return sum;
  const amount own = fixed_int(goods, inventory::fixed::standard_cost);
  return own ? own : fixed_int(goods, inventory::fixed::component_cost);
}

// What is taken back with a kit returns to its components as they cost then, or now. What can't be
// divided into cents goes to one that is held in stock.
std::vector<value> movement::shares_of_components() const {
  std::vector<value> shares;
  value total = 0, rest = *posted;
  std::size_t in_stock = 0;
  for (int n = 1; const mlDMA component = occ_value(item, inventory::value::components, n); ++n) {
    const record_ptr r = read(T_ITEM, component);
    const amount cost_of_one = r ? usual_cost(r.get()) : 0;
    shares.push_back(value{cost_of_one} * number_in(item, inventory::text::component_quantity, n));
    total += shares.back();
    if (r && !keeps_no_stock(r.get())) in_stock = shares.size() - 1;
  }
  for (value& share : shares) {
    share = cent * rounded_quotient(*posted * share, total * cent);
    rest -= share;
  }
  if (!shares.empty()) shares[in_stock] += rest;
  return shares;
}

// Gives its value. Without a share of what is taken back, components come back the way they went: into the
// first entry that a removal would use.
value movement::post_component(int n, mlDMA component, std::optional<value> share, mlDMA* stocked) const {
  const kit_chain chain{head_of(item)->address, within, stocked};
  if (chain.holds(component)) return 0;  // a kit that holds itself would never end
  const int items = global.tables[T_ITEM][db].number;
  record_ptr r(inquiry ? rcredf(db, component, items) : rcredlf(db, component, items));
  if (!r) return 0;
  const amount each = number_in(item, inventory::text::component_quantity, n);
  movement part{.db = db,
                .item = r.get(),
                .rules = rules_of(r.get()) | (rules & stock_rule::average_cost),
                .quantity = scaled_product(each, quantity, quantity_one),
                .of = of,
                .document = document,
                .posted = share,
                .within = &chain,
                .taken = taken};
  if (!part.quantity) return 0;
  part.cost = part.cost_of_first().value_or(0);
  if (!part.cost) part.cost = part.standard_cost();
  if (averages() && !share) part.sell_at_former_average();
  value moved = share.value_or(0);
  if (const stock_entry* former = share ? former_part(component) : nullptr) taken->entry = former->number;
  if (share && part.quantity > 0)
    part.add(0);
  else
    moved = part.remove();
  if (inquiry) return moved;
  if (!part.is_kit()) *stocked = component;
  part.store();
  put_fixed_int(r.get(), inventory::fixed::component_cost, part.cost);
  if (!part.is_kit() && !part.standard_cost()) part.put_standard_cost(part.cost);
  const std::string number = part.cost < 0 ? text_in(r, inventory::text::number) : "";
  rcwrtd(db, r);
  if (part.is_kit())
    count_found(part);
  else
    count_component(part, part.quantity);
  if (part.cost < 0) warn_of_cost(number);
  return moved;
}

// On lines of their own.
bool movement::has_listed_components() const {
  return fixed_int(item, inventory::fixed::flags) & inventory::flags::open_kit && !within &&
         !(rules & stock_rule::whole_kit);
}

std::optional<value> movement::post_components(int only) {
  const int first = std::max(only, 1);
  if (has_listed_components() || !occ_value(item, inventory::value::components, first)) return {};
  const std::vector<value> shares =
      posted && goes_at_own_cost() ? shares_of_components() : std::vector<value>{};
  mlDMA own = 0, *const stocked = within ? within->stocked : &own;
  value moved = 0;
  for (int n = first; !only || n == only; ++n) {
    const mlDMA component = occ_value(item, inventory::value::components, n);
    if (!component) break;
    moved +=
        post_component(n, component, shares.empty() ? std::nullopt : std::optional(shares[n - 1]), stocked);
  }
  if (quantity) cost = unit_cost_of(static_cast<amount>(moved / cent), quantity);
  // What comes or goes for nothing doesn't tell, nor does the share that a kit has of another's cost.
  if (cost > 0 && !within) put_standard_cost(cost);
  if (own && !inquiry && shares.empty()) leave_with(own, booked(quantity, cost) - moved);
  return moved;
}

namespace {

// The whole movement ----------------------------------------------------------------------------------------

// What is taken back returns at the cost at which it went, or the stock's value would leave that in the
// books.
void choose_start_cost(movement& m, const amount* price) {
  constexpr int percentage_shift = 25;
  const std::int64_t kind = fixed_int(m.item, inventory::fixed::kind);
  m.cost_is_given = price && kind & inventory::kind::cost_is_percentage;  // a job's goods have no price
  const bool afresh = m.inquiry || (current_pws()->has(flag::keep_caller_cost) && m.quantity < 0);
  if (m.posted) return;
  const bool comes_as_kit = m.is_kit() && m.quantity > 0 && !m.has_listed_components();
  if (m.cost_is_given)
    m.cost = scaled_product(*price, kind >> percentage_shift, 100);
  else if (afresh || m.cost <= 0 || !m.quantity)
    m.cost = comes_as_kit ? m.usual_cost(m.item) : m.standard_cost();
}

// An average makes up for any cost by itself, and a service or a marked-up cost has no entries to agree with.
bool books_follow(const movement& m) {
  if (!(m.rules & stock_rule::books_follow) || !m.quantity || m.rules & stock_rule::markup) return false;
  return m.is_kit() ? occ_value(m.item, inventory::value::components, 1) != 0
                    : !(m.rules & stock_rule::average_cost);
}

// A kit's are those of its components. Those that came in with it go again, as single goods do.
void undo(movement& m, const removal& all) {
  amount cents = 0;
  for (const taken_goods& goods : all) {
    cents += goods.cents;
    if (goods.item == head_of(m.item)->address) {
      m.take_in_again(goods);
      continue;
    }
    record_ptr r(rcredlf(m.db, goods.item, global.tables[T_ITEM][m.db].number));
    if (!r) continue;
    const std::uint32_t own_rules = rules_of(r.get());
    movement component{
        .db = m.db, .item = r.get(), .rules = own_rules | (m.rules & stock_rule::average_cost), .of = m.of};
    if (goods.came_in())
      component.take_out_again(goods);
    else
      component.take_in_again(goods);
    component.compact();
    component.store();
    rcwrtd(m.db, r);
    amount quantity = 0;
    for (const stock_entry& part : goods.parts) quantity += part.quantity;
    count_component(component, quantity);
  }
  m.cost = unit_cost_of(cents, m.quantity);
}

// Some kits lie in stock themselves, and come back there.
bool lies_in_parts(const movement& m) {
  const bool was_there =
      m.taken && std::ranges::count(m.taken->before, head_of(m.item)->address, &taken_goods::item);
  return m.is_kit() && !was_there && occ_value(m.item, inventory::value::components, 1);
}

// `ratio`: stock units in one of the caller's, 0 none. A purchase that is taken back goes as it has come,
// with its freight.
void move(movement& m, amount ratio, amount* added_cost, const amount* price) {
  if (ratio) {
    m.cost = scaled_product(m.cost, quantity_one, ratio);
    if (added_cost) *added_cost = scaled_product(*added_cost, quantity_one, ratio);
  }
  const bool by_amount = fixed_int(m.item, inventory::fixed::kind) & inventory::kind::moved_by_amount;
  const bool adds = (m.quantity > 0) != by_amount;
  if (by_amount) m.quantity = as_money(m.quantity, price);
  const auto went_the_other_way = [&](const taken_goods& goods) { return goods.came_in() != adds; };
  if (m.taken && std::ranges::any_of(m.taken->before, went_the_other_way)) return undo(m, m.taken->before);
  if (adds) return m.add(added_cost ? *added_cost : 0);
  const amount start = m.cost;
  if (added_cost) m.cost += *added_cost;
  if (m.kept_cost && m.rules & stock_rule::purchase && !m.posted)
    m.posted = booked(m.quantity, m.kept_cost + (added_cost ? *added_cost : 0));
  m.remove();
  if (!m.standard_cost()) m.put_standard_cost(start);
  if (ratio) m.cost = scaled_product(ratio, m.cost, quantity_one);
}

}

mlDMA invmod(std::uint32_t flags, mlDMA* item, mlDMA* serial, mlDMA* lot, mlDMA* location, amount* quantity,
             amount* counter1, amount* counter2, amount* unit_cost, amount* added_cost, amount* price,
             mlDMA document, std::string* taken) {
  if (seed_mode()) {
    show_alert(alert::error,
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
  const bool as_then = flags & stock_rule::as_then;
  flags |= rules_of(r.get()) & ~(stock_rule::purchase | (as_then ? stock_rule::kit : 0));
  const bool has_parts_on_lines =
      fixed_int(r.get(), inventory::fixed::flags) & inventory::flags::open_kit && !(flags & stock_rule::whole_kit);
  // What came back to an item since it isn't kept in stock any more is sold like any stock.
  if (flags & stock_rule::kit && !as_then && !has_parts_on_lines && quantity && *quantity < 0 &&
      on_hand(r.get()) >= -*quantity)
    flags &= ~stock_rule::kit;
  const bool in_packs = flags & stock_rule::purchase && !as_then;
  const amount ratio = in_packs ? fixed_int(r.get(), inventory::fixed::unit_ratio) : 0;
  for (amount* counted : {quantity, counter1, counter2})
    if (counted && ratio) *counted = scaled_product(*counted, ratio, quantity_one);

  const amount moved = quantity ? *quantity : 0, callers_cost = unit_cost ? *unit_cost : 0;
  movement m{db, r.get(), flags, moved, callers_cost, {*serial, *lot, *location}, document};
  removal_record of_line;
  if (taken) {
    of_line.before = removal_in(*taken);
    of_line.entry = entry_in(*taken);
    of_line.entry_cost = cost_of_entry_in(*taken);
    of_line.sold_at = sold_at(*taken);
    m.taken = &of_line;
  }
  if (flags & stock_rule::posted_value && added_cost &&
      !(fixed_int(r.get(), inventory::fixed::kind) & inventory::kind::moved_by_amount))
    m.posted = *added_cost * cent;
  if (flags & stock_rule::posted_value) added_cost = nullptr;
  if (quantity || m.inquiry || m.cost <= 0 || task->has(flag::keep_caller_cost) ||
      fixed_int(r.get(), inventory::fixed::kind) & inventory::kind::cost_is_percentage)
    choose_start_cost(m, price);
  if (task->has(flag::keep_caller_cost) && callers_cost > 0)
    m.kept_cost = ratio ? scaled_product(callers_cost, quantity_one, ratio) : callers_cost;
  if (m.averages() && !m.kept_cost && !m.posted) m.sell_at_former_average();
  if (moved) move(m, ratio, added_cost, price);
  const bool came_in = m.quantity > 0 && !m.is_kit() && of_line.entry;
  if (taken) *taken = came_in ? text_of_entry(of_line.entry, of_line.entry_cost) : text_of(of_line.now);
  const bool cost_stays = task->has(flag::keep_caller_cost) && callers_cost > 0 && !books_follow(m);
  if (unit_cost) *unit_cost = cost_stays ? callers_cost : m.cost;
  const std::string number = moved < 0 && m.cost < 0 ? text_in(r, inventory::text::number) : "";

  mlDMA written = 0;
  if (!m.inquiry) {
    if (moved) {
      m.compact();
      m.store();
    }
    if (counter1 && *counter1) add_to_counter(r.get(), inventory::fixed::order_counter, *counter1);
    if (counter2 && *counter2) add_to_counter(r.get(), inventory::fixed::order_counter_2, *counter2);
    const marks counting = lies_in_parts(m) ? marks{m.of.serial} : m.of;
    written = rcwrtd(db, r);
    if (written && moved) {
      count_marks(m, counting, moved, price);
      count_found(m);
    }
  }
  if (!number.empty()) warn_of_cost(number);
  return written;
}

void invadd(int db, std::uint32_t flags, amount* quantity, amount* unit_cost, amount* added_cost,
            record_buffer* item_record, mlDMA*, mlDMA* serial, mlDMA* lot, mlDMA* location, mlDMA document) {
  movement m{db, item_record, flags, *quantity, *unit_cost, {*serial, *lot, *location}, document};
  m.add(added_cost ? *added_cost : 0);
  if (!m.inquiry) m.store();
  *unit_cost = m.cost;
}

int compose(int db, amount* quantity, amount* unit_cost, record_buffer* kit, mlDMA*, mlDMA* serial,
            mlDMA* lot, mlDMA* location, int occurrence) {
  movement m{db, kit, stock_rule::kit, *quantity, *unit_cost, {*serial, *lot, *location}};
  if (m.inquiry || !m.post_components(occurrence)) return 0;
  count_marks(m, {m.of.serial}, *quantity, nullptr);
  *unit_cost = m.cost;
  *quantity = 0;
  return 1;
}
