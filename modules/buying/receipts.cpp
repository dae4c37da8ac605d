/*
 * Posts a line of a purchase invoice to stock and keeps how the goods came as a short text.
 * comes_as puts the kit mark and pack into that text, and move, when it is given the text back,
 * counts and prices by it instead of by what the item says now.
 */
#include "receipts.h"

#include "get/taken_goods.h"
#include "tables/inventory.h"

amount received_quantity(const column& received, const column& ordered, int line) {
  return received.quantity(line, ordered[line].empty() ? quantity_one : 0);
}

std::string comes_as(const record_ptr& item) {
  const amount pack = fixed_int(item.get(), inventory::fixed::unit_ratio);
  return (has_flag(item, inventory::flags::no_stock) ? "K" : "") + std::to_string(pack ? pack : quantity_one);
}
amount pack_of(const std::string& came_as) {
  // A leading K adds 1 to the start, so the number is read from behind it.
  return text_to_int64(came_as.c_str() + came_as.starts_with('K'));
}

static bool came_as_kit(const std::string& came_as) { return came_as.starts_with('K'); }

void receipt::move(const document_block& b, int line, int direction, amount price, amount cents,
                   mlDMA document, std::string& taken, const std::string& came_as) const {
  mlDMA item = occ_value(invoice, vb::value::item, line),
        serial = occ_value(invoice, vb::value::serial, line), lot = occ_value(invoice, vb::value::lot, line),
        location = occ_value(invoice, vb::value::location, line);
  amount added = direction * quantity(line), short_of = direction * missing(line), posted = direction * cents;
  if (!item || (!added && !short_of)) return;
  std::uint32_t rules = stock_rule::purchase | stock_rule::posted_value | stock_rule::whole_kit;
  if (!came_as.empty()) {
    rules |= stock_rule::as_then | (came_as_kit(came_as) ? stock_rule::kit : 0);
    // Three packs of 12 at 24.00 go in as 36 units at 2.00. The posted cents are for the whole
    // line and stay.
    for (amount* counted : {&added, &short_of})
      *counted = scaled_product(*counted, pack_of(came_as), quantity_one);
    price = cost_of_unit(price, came_as);
  }
  invmod(costing_rule(b) | rules, &item, &serial, &lot, &location, &added, &short_of, nullptr, &price,
         &posted, nullptr, document, &taken);
}

amount cost_of_unit(amount price, const std::string& came_as) {
  const amount pack = pack_of(came_as);
  return pack ? scaled_product(price, quantity_one, pack) : price;
}

int stored_line(const filing& f, mlDMA item, int line) {
  const record_buffer* before = f.old_record.get();
  return occ_value(before, vb::value::item, line) == item ? line
                                                          : occ_locate_value(before, vb::value::item, item);
}
