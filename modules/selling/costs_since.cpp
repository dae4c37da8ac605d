#include "costs_since.h"

#include <cstring>

#include "modules/document/records.h"
#include "selling.h"
#include "tables/inventory.h"
#include "tables/nv.h"

// A bill that is corrected takes its goods back, and gives others for those that are sold.
static bool may_be_replaced(const record_buffer* item, const get::stock_entry& sold) {
  return sold.quantity > 0 && (std::strchr(occ_text(item, inventory::text::stock, 0), '-') ||
                               std::strstr(occ_text(item, inventory::text::stock_made_up, 0),
                                           std::to_string(sold.number).c_str()));
}

get::stock goods_since(const record_buffer* item, const get::stock_entry& sold, amount until) {
  const bool was_short = get::is_shortage(sold);
  const auto is_given_for = [&](amount number, amount cost) {
    return was_short ? number == -sold.number : number == sold.number && cost == sold.cost;
  };
  get::stock goods;
  const auto add_came = [&](const get::stock& parts, amount booked) {
    for (const get::stock_entry& part : parts) {
      goods.push_back(part);
      if (part.number >= until) goods.back().cost = booked;
    }
  };
  for (const get::taken_goods& came : get::removal_in(text_in(item, inventory::text::stock_made_up)))
    if (is_given_for(static_cast<amount>(came.item), came.cents)) add_came(came.parts, came.cents);
  get::stock lying = get::stock_of(item);
  get::net_shortages(lying, [&](const get::stock_entry& missing, const get::stock& used) {
    if (is_given_for(missing.number, missing.cost)) add_came(used, missing.cost);
  });
  for (const get::stock_entry& missing : lying) {
    if (missing.quantity >= 0 || !is_given_for(missing.number, missing.cost)) continue;
    goods.push_back(missing);
    goods.back().quantity = -missing.quantity;
  }
  std::erase_if(goods, [](const get::stock_entry& part) { return !part.quantity; });
  return goods;
}

std::optional<amount> cost_since(const record_buffer* item, const get::stock_entry& sold, amount until) {
  const bool was_short = get::is_shortage(sold);
  if (!was_short && !may_be_replaced(item, sold)) return sold.cost;
  amount count = 0;
  get::value worth = 0;
  const auto add = [&](amount quantity, amount cost) {
    count += quantity;
    worth += get::value{cost} * quantity;
  };
  for (const get::stock_entry& part : goods_since(item, sold, until)) add(part.quantity, part.cost);
  if (!was_short && count < sold.quantity) add(sold.quantity - count, sold.cost);
  return count ? std::optional(rounded_quotient(worth, count)) : std::nullopt;
}

amount dearer_since(int db, const std::string& taken) {
  amount cents = 0;
  for (const get::taken_goods& sold : get::removal_in(taken)) {
    const record_ptr item = read_of(db, T_ITEM, sold.item);
    for (const get::stock_entry& part : sold.parts)
      if (const auto since = cost_since(item.get(), part))
        cents += rounded_product(part.quantity, *since - part.cost, units_in_cent);
  }
  return cents;
}

amount cost_when_sold(const record_buffer* sale, int line, amount posted) {
  const bool has_settled_later = std::strchr(occ_text(sale, nv::text::settled, 0), '@');
  const get::removal gone = get::removal_in(has_settled_later ? text_in(sale, nv::text::taken, line) : "");
  if (gone.empty() || has_typed_cost({sale, nv::text::kit_code}, {sale, nv::text::unit_price}, line))
    return posted;
  get::value worth = 0;
  for (const get::taken_goods& goods : gone)
    for (const get::stock_entry& part : goods.parts) worth += get::value{part.cost} * part.quantity;
  return rounded_quotient(worth, get::cent);
}

std::string goods_of_sold(const record_buffer* sale, int line, amount entry) {
  const mlDMA item = line ? occ_value(sale, nv::value::item, line) : 0;
  get::removal back;
  for (const get::taken_goods& sold : get::removal_in(line ? text_in(sale, nv::text::taken, line) : "")) {
    if (sold.came_in()) return "";
    const record_ptr r = read_of(sale->database, T_ITEM, sold.item);
    amount count = 0;
    get::value worth = 0;
    for (const get::stock_entry& part : sold.parts) {
      const auto since = cost_since(r.get(), part);
      count += part.quantity;
      worth += get::value{since.value_or(part.cost)} * part.quantity;
    }
    const amount cost = count ? rounded_quotient(worth, count) : 0;
    if (sold.item == item) return cost > 0 ? get::text_of_entry(entry, cost) : "";
    if (count) back.push_back({sold.item, 0, {{cost, -count, {}, 0, entry}}});
  }
  return get::text_of(back);
}
