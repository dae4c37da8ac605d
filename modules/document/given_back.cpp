/*
 * Hands the goods of a stored document's lines on to its new lines. The stored lines are added
 * first; then for_line is asked for each new line, and take subtracts what that line got. Without
 * take in between, two lines would be offered the same goods.
 */
#include "given_back.h"

#include <utility>

#include "lines.h"
#include "records.h"
#include "tables/inventory.h"

goods_given_back goods_of_stored(const document_block& b) {
  constexpr std::uint32_t others = stock_rule::newest_first | stock_rule::average_cost;
  return {.apart = (costing_rule(b) & others) != 0};
}

// Goods that differ from the line's own item count as components of a kit.
void goods_given_back::add(mlDMA item, const get::marks& of, const std::string& taken) {
  for (get::taken_goods& goods : get::removal_in(taken))
    parts.push_back({of, goods.item != item, std::move(goods)});
}

// Of a kit, its components go, or come in.
std::string goods_given_back::for_line(int db, mlDMA item, const get::marks& of, bool comes_in) const {
  const bool is_kit =
      !parts.empty() && occ_value(read_of(db, T_ITEM, item).get(), inventory::value::components, 1);
  get::removal fitting;
  for (const part& p : parts) {
    const bool is_own = p.goods.item == item && !comes_in && !(apart && p.in_kit),
               is_component = is_kit && (p.in_kit || !apart);
    if ((is_own || is_component) && p.of == of && p.goods.came_in() == comes_in) fitting.push_back(p.goods);
  }
  return get::text_of(fitting);
}

void goods_given_back::take(const std::string& taken) {
  for (const get::taken_goods& goods : get::removal_in(taken))
    for (get::stock_entry gone : goods.parts)
      for (part& p : parts)
        for (get::stock_entry& e : p.goods.parts) {
          if (p.goods.item != goods.item || e.number != gone.number || e.of != gone.of) continue;
          if (e.quantity < 0 || gone.quantity < 0) continue;
          // What one part can't cover is sought in the next: 5 taken from parts of 3 and 4 leave 0
          // and 2.
          const amount again = std::min(e.quantity, gone.quantity);
          e.quantity -= again;
          gone.quantity -= again;
        }
}
