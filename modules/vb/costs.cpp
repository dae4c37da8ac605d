// What items cost by a purchase: its last line of an item tells.
#include "costs.h"

namespace {

// 0: nothing has come, or it was free.
item_costs costs_on(const record_buffer* invoice) {
  const column ordered(invoice, vb::text::ordered), received(invoice, vb::text::received),
      prices(invoice, vb::text::unit_price), came_as(invoice, vb::text::came_as);
  item_costs costs;
  for (int line = 1; line <= occ_count_values(invoice, vb::value::item); ++line) {
    const mlDMA item = occ_value(invoice, vb::value::item, line);
    if (!item) continue;
    amount& cost = costs[item];
    if (const amount price = prices.number(line); price && received_quantity(received, ordered, line) > 0)
      cost = cost_of_unit(
          price, came_as[line].empty() ? comes_as(read_of(invoice->database, T_ITEM, item)) : came_as[line]);
  }
  return costs;
}

// Bills by their numbers: a vendor's may come late.
bool is_later(const filing& f, const told_costs::telling& other) {
  if (!other.by) return other.typed_at > number_in(f.old_record.get(), vb::text::arrived);
  const record_ptr bill(rcred(f.notes.database, other.by));
  return belongs_to(bill.get(), T_VB) && num_docno_to_long(f.number.c_str()) <
                                             num_docno_to_long(text_in(bill.get(), vb::text::number).c_str());
}
}

// The bill of an order that is sent again is a new one, but says what the item cost when that was ordered.
// The usual cost of then says nothing: that may be a mistake in somebody's bill, which is put right later.
static void tell_cost_of_order(const filing& f, told_costs& costs, mlDMA item, amount cost) {
  const auto is_later = [&, ordered = time_ordered(f.record.get(), item)](const told_costs::telling& other) {
    return has_told_since_order(f.notes.database, item, ordered, other);
  };
  told_costs then = costs;
  std::erase_if(then.all, is_later);
  costs.add(f.address, cost == then.cost() ? 0 : cost, is_later);
}

// One that is corrected, or un-voided, says so where it stands among the others.
void tell_costs(const filing& f, const item_costs& known) {
  const bool is_unseen = current_pws()->has(flag::driven);
  const item_costs before = costs_on(f.old_record.get()), now = costs_on(f.record.get());
  for (const auto& [item, cost] : now) {
    const auto as_found = known.find(item), stored = before.find(item);
    const bool says_the_same = stored_version_stands(f) && stored != before.end() && stored->second == cost;
    change_told_costs(f.notes, item, as_found == known.end() ? nullptr : &as_found->second,
                      [&, cost = cost](told_costs& costs) {
                        if (!f.refiling() && is_unseen)
                          tell_cost_of_order(f, costs, item, cost);
                        else if (!f.refiling())
                          costs.add(f.address, cost);
                        else if (cost && costs.has(f.address))
                          costs.change(f.address, cost);
                        else if (!says_the_same)
                          costs.add(f.address, cost, [&f](auto& other) { return is_later(f, other); });
                      });
  }
  for (const auto& [item, cost] : before)
    if (!now.contains(item)) take_told_cost_back(f, item, undo::remove);
}

void take_costs_back(const filing& f, undo why) {
  for (const auto& [item, cost] : costs_on(f.old_record.get())) take_told_cost_back(f, item, why);
}
