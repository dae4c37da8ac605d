/*
 * Reckons what goods taken from stock have cost from the removal noted as text in a sale's line,
 * each of its parts being a cost and a quantity.
 */
#include "costs_since.h"

#include <cstring>

#include "modules/document/records.h"
#include "selling.h"
#include "tables/inventory.h"
#include "tables/nv.h"

amount dearer_since(int db, const std::string& taken) {
  amount cents = 0;
  for (const get::taken_goods& sold : get::removal_in(taken))
    cents += get::dearer_since(read_of(db, T_ITEM, sold.item).get(), sold);
  return cents;
}

amount cost_when_sold(const record_buffer* sale, int line, amount posted) {
  const bool has_settled_later = std::strchr(occ_text(sale, nv::text::settled, 0), '@');
  // Without the '@' the removal stays empty, and the posted cost is returned as it is.
  const get::removal gone = get::removal_in(has_settled_later ? text_in(sale, nv::text::taken, line) : "");
  if (gone.empty() || has_typed_cost({sale, nv::text::kit_code}, {sale, nv::text::unit_price}, line))
    return posted;
  get::value worth = 0;
  for (const get::taken_goods& goods : gone)
    for (const get::stock_entry& part : goods.parts) worth += get::value{part.cost} * part.quantity;
  // Rounded once over all parts, so that fractions of a cent don't add up.
  return rounded_quotient(worth, get::cent);
}

std::string goods_of_sold(const record_buffer* sale, int line, amount entry) {
  const mlDMA item = line ? occ_value(sale, nv::value::item, line) : 0;
  get::removal back;
  for (const get::taken_goods& sold : get::removal_in(line ? text_in(sale, nv::text::taken, line) : "")) {
    // One that came in gives up the whole line, also the components gathered so far.
    if (sold.came_in()) return "";
    const record_ptr r = read_of(sale->database, T_ITEM, sold.item);
    amount count = 0;
    get::value worth = 0;
    for (const get::stock_entry& part : sold.parts) {
      const auto since = cost_since(r.get(), part);
      count += part.quantity;
      worth += get::value{since.value_or(part.cost)} * part.quantity;
    }
    // The average: 2 at 300 and 1 at 600 give 1200 / 3 = 400. A count of 0 must not divide.
    const amount cost = count ? rounded_quotient(worth, count) : 0;
    if (sold.item == item) return cost > 0 ? get::text_of_entry(entry, cost) : "";
    if (count) back.push_back({sold.item, 0, {{cost, -count, {}, 0, entry}}});
  }
  return get::text_of(back);
}
