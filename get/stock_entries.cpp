#include "stock_entries.h"

#include "corekit/corekit.h"
#include "get.h"
#include "slotio/slotio.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"

amount on_hand(const record_buffer* item) {
  amount total = 0;
  for (const char* quantity = occ_text(item, inventory::text::stock, 1); quantity;
       quantity = list_next(quantity))
    total += text_to_int64(quantity);
  return total;
}

amount stock_value(const record_buffer* item) {
  wide_amount value = text_to_int64(occ_text(item, inventory::text::stock_left_over, 1));
  for (const get::stock_entry& e : get::stock_of(item)) value += wide_amount{e.cost} * e.quantity;
  return rounded_quotient(value, quantity_one * quantity_one / money_one);
}

namespace get {

mlDMA& marks::place_for(const record_buffer* mark) {
  const std::int64_t kind = fixed_int(mark, inventoryaux::fixed::flags);
  return kind & inventoryaux::flags::serial ? serial : kind & inventoryaux::flags::location ? location : lot;
}

stock stock_of(const record_buffer* item) {
  stock entries(occ_count(item, inventory::text::stock));
  const char* cost = occ_text(item, inventory::text::stock_cost, 1);
  const char* quantity = occ_text(item, inventory::text::stock, 1);
  for (int n = 1; stock_entry & e : entries) {
    e = {cost ? text_to_int64(cost) : 0,
         text_to_int64(quantity),
         {occ_value(item, inventory::value::stock_serial, n), occ_value(item, inventory::value::stock_lot, n),
          occ_value(item, inventory::value::stock_location, n)},
         occ_value(item, inventory::value::stock_source, n)};
    if (cost) cost = list_next(cost);
    quantity = list_next(quantity);
    ++n;
  }
  return entries;
}

// Column by column; the last value first, so that the record grows once.
void put_stock(record_buffer* item, const stock& entries) {
  const auto put_texts = [&](int field, amount stock_entry::*member) {
    std::string column;
    for (const stock_entry& e : entries) column += std::to_string(e.*member) + '\xFF';
    if (!column.empty()) column.pop_back();
    occ_put_text(item, field, 0, column.c_str());
  };
  const auto put_values = [&](int field, auto value_of) {
    if (occ_count_values(item, field)) occ_put_value(item, field, 0, 0);
    for (int n = static_cast<int>(entries.size()); n > 0; --n)
      if (const mlDMA value = value_of(entries[n - 1])) occ_put_value(item, field, n, value);
  };
  put_texts(inventory::text::stock_cost, &stock_entry::cost);
  put_texts(inventory::text::stock, &stock_entry::quantity);
  put_values(inventory::value::stock_serial, [](const stock_entry& e) { return e.of.serial; });
  put_values(inventory::value::stock_lot, [](const stock_entry& e) { return e.of.lot; });
  put_values(inventory::value::stock_location, [](const stock_entry& e) { return e.of.location; });
  put_values(inventory::value::stock_source, [](const stock_entry& e) { return e.document; });
}

}
