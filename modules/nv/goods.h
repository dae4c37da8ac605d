// What the lines of an invoice do to the stock. Private to nv.
#pragma once
#include <optional>
#include <set>
#include "get/taken_goods.h"
#include "life.h"
#include "modules/following/refiled_lines.h"

struct movement {
  amount taken;    // from the stock
  amount ordered;  // counted as ordered and not yet delivered
  bool operator==(const movement&) const = default;
};

// What the lines of a stored invoice do to their items: filing and taking back ask the same.
struct stock_lines {
  explicit stock_lines(const record_buffer* r)
      : invoice(r),
        ordered(r, nv::text::ordered),
        shipped(r, nv::text::shipped),
        prices(r, nv::text::unit_price),
        kits(r, nv::text::kit_code),
        layaway(fixed_int(r, nv::fixed::flags) & nv::flags::as_ordered),
        from_order(occ_value(r, nv::value::order, 1)) {}

  movement of(int line) const {
    const amount quantity = shipped_quantity(shipped, ordered, line);
    if (layaway) return {0, quantity};
    const amount wanted = ordered.quantity(line, quantity < 0 ? quantity : quantity_one);
    return {quantity, from_order ? 0 : std::max<amount>(wanted - quantity, 0)};
  }

  bool has_typed_cost(int line) const { return ::has_typed_cost(kits, prices, line); }

  // Gives the unit cost of what has moved. `posted`: the cents of stock_rule::posted_value.
  amount move(std::uint32_t rule, int line, movement by, amount unit_cost, std::string& taken,
              amount* posted = nullptr) const {
    mlDMA item = occ_value(invoice, nv::value::item, line);
    if (!item || (!by.taken && !by.ordered)) return unit_cost;
    mlDMA serial = occ_value(invoice, nv::value::serial, line),
          lot = occ_value(invoice, nv::value::lot, line),
          location = occ_value(invoice, nv::value::location, line);
    amount added = -by.taken, price = prices.number(line);
    if (role_of(kits, prices, line) > kit_role::kit) rule |= stock_rule::whole_kit;
    invmod(rule, &item, &serial, &lot, &location, &added, nullptr, &by.ordered, &unit_cost, posted, &price, 0,
           &taken);
    return unit_cost;
  }

  const record_buffer* invoice;
  column ordered, shipped, prices, kits;
  bool layaway, from_order;
};
get::marks marks_of(const stock_lines&, int line);
refiled_lines lines_of_refiled(const filing&, const stock_lines& now, const column& costs, int last);
std::set<mlDMA> goods_of(const stock_lines&);  // that it moves

std::optional<amount> posted_cost(const filing&, const stock_lines& stored, int line);
// Of a unit, by that; `shown`: where none was posted, or where it comes to the same.
amount kept_cost(const filing&, const stock_lines& stored, int line, amount shown);
bool is_kit(const nv_block&, mlDMA item);

// Other stations may have sold or deleted something since the invoice was checked. False, after a message: it
// can't be sold.
bool serials_are_there(const nv_block&, const stock_lines& now, const std::vector<bool>& staying);
