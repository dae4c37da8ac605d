/*
 * Finds out whether a stock entry merely puts goods elsewhere, and works out what they are worth
 * at the new place. The questions look at all lines of the entry that name the same item, since
 * one line takes out what another brings in. A negative quantity goes out, a positive one comes
 * in. Where a worth has been typed, that stands and nothing is carried over.
 */
#include "carried_goods.h"

#include <algorithm>
#include <array>

#include "get/taken_goods.h"
#include "modules/document/typed.h"
#include "tables/inventory.h"
#include "tables/jn.h"

bool tells_typed_worth(const record_buffer* entry, int line) {
  const std::string typed = text_in(entry, jn::text::lines_typed, line);
  return std::ranges::any_of(std::to_array({"UP", "DR", "CR"}),
                             [&](const char* label) { return tells_typed(typed, label); });
}

bool goes_both_ways(const record_buffer* entry, int line) {
  const mlDMA item = occ_value(entry, jn::value::item, line);
  const bool goes_out = number_in(entry, jn::text::quantity, line) < 0;
  for (int n = occ_count_values(entry, jn::value::item); n; --n)
    if (occ_value(entry, jn::value::item, n) == item &&
        (number_in(entry, jn::text::quantity, n) < 0) != goes_out)
      return true;
  return false;
}

// What goes out at its cost comes in at that, all of it. What goes at a typed value brings in as much.
bool only_carries(const record_buffer* entry, mlDMA item) {
  amount more = 0;
  bool goes_at_cost = false, comes_at_typed_worth = false;
  for (int n = occ_count_values(entry, jn::value::item); n; --n) {
    if (occ_value(entry, jn::value::item, n) != item) continue;
    const amount quantity = number_in(entry, jn::text::quantity, n);
    const bool is_typed = tells_typed_worth(entry, n);
    more += quantity;
    goes_at_cost |= quantity < 0 && !is_typed;
    comes_at_typed_worth |= quantity > 0 && is_typed;
  }
  // At cost, five out and five in is carrying, five out and three in is not. If all that goes out
  // has a typed worth, three in is fine too, but more in than out is not.
  return goes_at_cost ? !more && !comes_at_typed_worth : more <= 0;
}

std::string place_of_carried(const std::string& place, const record_buffer* entry, int line,
                             const column& taken) {
  const mlDMA item = occ_value(entry, jn::value::item, line);
  const amount quantity = number_in(entry, jn::text::quantity, line);
  amount gone = 0, brought_above = 0;
  get::value worth = 0;
  for (int n = occ_count_values(entry, jn::value::item); n; --n) {
    if (occ_value(entry, jn::value::item, n) != item) continue;
    if (tells_typed_worth(entry, n)) return place;
    // Lines above this one have the first claim on what went out.
    if (n < line) brought_above += std::max<amount>(number_in(entry, jn::text::quantity, n), 0);
    for (const get::taken_goods& goods : get::removal_in(taken[n]))
      for (const get::stock_entry& part : goods.parts) {
        if (goods.item != item) continue;
        gone += part.quantity;
        worth += get::value{part.cost} * part.quantity;
      }
  }
  // If ten went out and the lines above brought six, four of the seven on this line are carried
  // and three are new. The line has to bring goods in, as clamp needs a quantity that isn't
  // negative.
  const amount carried = std::clamp<amount>(gone - brought_above, 0, quantity);
  if (!carried) return place;
  const amount usual =
      fixed_int(read_of(entry->database, T_ITEM, item).get(), inventory::fixed::standard_cost);
  // With an average cost of 2 for what went out and a usual one of 5, those seven are worth 4 * 2
  // + 3 * 5 = 23, so 3 each after rounding. `gone` can't be zero here, as something is carried.
  const get::value value =
      get::value{rounded_quotient(worth, gone)} * carried + get::value{usual} * (quantity - carried);
  return get::text_of_entry(get::entry_in(place), rounded_quotient(value, quantity));
}
