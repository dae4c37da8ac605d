// A new company with the station's tables at hand, and items to move.
#pragma once
#include "books.h"
#include "get/get.h"
#include "get/stock_entries.h"
#include "pws.h"
#include "station/tables.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"

// Sets up signed-on books and moves goods in them. SetUp must run first, since it keeps the tables
// and signs on the administrator. The add helpers then create records and fill them through the
// set overloads, and the handles they return go to move_stock or entries_of.
constexpr amount one = quantity_one;

// Gives the unit cost.
inline amount move_stock(mlDMA item, amount quantity, amount cost = 0, std::uint32_t rules = 0,
                         get::marks of = {}, mlDMA document = 0, amount price = 0) {
  // invmod takes addresses, so it gets those of the by-value parameters; the caller's variables
  // stay as they were, and the cost comes back only by the return.
  invmod(rules, &item, &of.serial, &of.lot, &of.location, &quantity, nullptr, nullptr, &cost, nullptr, &price,
         document);
  return cost;
}

inline get::stock entries_of(mlDMA item) { return get::stock_of(record_ptr(rcred(0, item)).get()); }

struct stocked_books : books {
  void SetUp() override {
    books::SetUp();
    keep_tables();
    ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  }

  static void set(mlDMA record, fixed_place place, std::int64_t v) {
    edit(record, [&](record_buffer* r) { put_fixed_int(r, place, v); });
  }
  static void set(mlDMA record, int field, const char* text) {
    edit(record, [&](record_buffer* r) { occ_put_text(r, field, 0, text); });
  }
  static void set_links(mlDMA record, int field, const std::vector<mlDMA>& links) {
    edit(record, [&](record_buffer* r) {
      // Occurrences of links count from 1, so two links land in 1 and 2; any beyond the list are
      // left alone.
      for (int n = 0; const mlDMA to : links) occ_put_value(r, field, ++n, to);
    });
  }
  static mlDMA add_item(const char* number, std::uint32_t flags = 0, const char* description = "") {
    const mlDMA item = add(inventory::table, {number, description});
    set(item, inventory::fixed::flags, flags);
    return item;
  }
  static mlDMA add_mark(const char* number, std::uint32_t kind, mlDMA item) {
    const mlDMA mark = add(inventoryaux::table, {number});
    set(mark, inventoryaux::fixed::flags, kind);
    set_links(mark, inventoryaux::value::items, {item});
    return mark;
  }
  // `each`: the quantities, as a column.
  static mlDMA add_kit(const char* number, const std::vector<mlDMA>& components, const char* each) {
    // The kit itself is flagged no_stock; the quantities go in as one text.
    const mlDMA kit = add_item(number, inventory::flags::no_stock);
    set_links(kit, inventory::value::components, components);
    set(kit, inventory::text::component_quantity, each);
    return kit;
  }
};
