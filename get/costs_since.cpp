/*
 * Works out what sold goods cost by what the item's record tells now. goods_since gathers the
 * parts given for a sale from the made-up removals and the shortages, cost_since averages them to
 * a unit cost, and dearer_since adds up the difference from what was booked.
 */
#include "costs_since.h"

#include <cstring>

#include "common.h"
#include "tables/inventory.h"

namespace get {

// A bill that is corrected takes its goods back, and gives others for those that are sold.
static bool may_be_replaced(const record_buffer* item, const stock_entry& sold) {
  // A quick look at the raw texts before they are parsed. The number may also match inside a
  // longer one, 12 in 3124, so true means no more than that goods_since is worth asking.
  return sold.quantity > 0 && (std::strchr(occ_text(item, inventory::text::stock, 0), '-') ||
                               std::strstr(occ_text(item, inventory::text::stock_made_up, 0),
                                           std::to_string(sold.number).c_str()));
}

stock goods_since(const record_buffer* item, const stock_entry& sold, amount until) {
  const bool was_short = is_shortage(sold);
  const auto is_given_for = [&](amount number, amount cost) {
    // A shortage is matched by its number with the sign turned, -7 by 7, whatever the cost; other
    // goods need the same number and cost.
    return was_short ? number == -sold.number : number == sold.number && cost == sold.cost;
  };
  stock goods;
  const auto add_came = [&](const stock& parts, amount booked) {
    for (const stock_entry& part : parts) {
      goods.push_back(part);
      if (part.number >= until) goods.back().cost = booked;
    }
  };
  for (const taken_goods& came : removal_in(text_in(item, inventory::text::stock_made_up)))
    if (is_given_for(static_cast<amount>(came.item), came.cents)) add_came(came.parts, came.cents);
  stock lying = stock_of(item);
  net_shortages(lying, [&](const stock_entry& missing, const stock& used) {
    if (is_given_for(missing.number, missing.cost)) add_came(used, missing.cost);
  });
  for (const stock_entry& missing : lying) {
    if (missing.quantity >= 0 || !is_given_for(missing.number, missing.cost)) continue;
    goods.push_back(missing);
    goods.back().quantity = -missing.quantity;
  }
  std::erase_if(goods, [](const stock_entry& part) { return !part.quantity; });
  return goods;
}

std::optional<amount> cost_since(const record_buffer* item, const stock_entry& sold, amount until) {
  const bool was_short = is_shortage(sold);
  if (!was_short && !may_be_replaced(item, sold)) return sold.cost;
  amount count = 0;
  value worth = 0;
  const auto add = [&](amount quantity, amount cost) {
    count += quantity;
    worth += value{cost} * quantity;
  };
  for (const stock_entry& part : goods_since(item, sold, until)) add(part.quantity, part.cost);
  // Units without a replacement keep their booked cost: 10 sold at 500 with 4 replaced at 600 give
  // (2400 + 3000) / 10 = 540. A shortage isn't filled up, so it may end with no count and no
  // answer.
  if (!was_short && count < sold.quantity) add(sold.quantity - count, sold.cost);
  return count ? std::optional(rounded_quotient(worth, count)) : std::nullopt;
}

amount dearer_since(const record_buffer* item, const taken_goods& sold) {
  amount cents = 0;
  // Each part is rounded to cents by itself, and one without an answer adds nothing.
  for (const stock_entry& part : sold.parts)
    if (const auto since = cost_since(item, part))
      cents += rounded_product(part.quantity, *since - part.cost, units_in_cent);
  return cents;
}
}
