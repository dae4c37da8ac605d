// What the lines of an invoice do to the stock. Private to nv.
#pragma once
#include <map>
#include <optional>
#include <set>
#include "get/taken_goods.h"
#include "life.h"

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
bool sells_same(const stock_lines& before, const stock_lines& now, int line);
// A quantity below 0 that was meant as a sale, or the other way round: what it has cost says nothing about
// the goods that move now. Whoever makes a credit memo of a sale takes back the very same goods.
bool has_turned(const nv_block&, const stock_lines& stored, const stock_lines& now, amount quantity,
                int line);
// Goods that the stored version neither sold nor took back, as now: another item, or a line that was added.
// Others may have moved here from a line that is gone.
bool is_new_on(const nv_block&, const stock_lines& stored, const stock_lines& now, amount quantity, int line);
// Lines that a refiling leaves as they were keep their goods: handed in and taken anew, those might come
// from stock of another cost than the books have for them. But where another line gets more or less of the
// same goods, both take them anew: the first line has the oldest. On average any are as good, unless a typed
// cost leaves the rest to them.
std::vector<bool> staying_lines(const filing&, const stock_lines& now, const column& costs, int last);

// The goods of which the invoice sells more than its stored version, or less, so that others may have had
// what they wouldn't have, or that it sells at another typed cost. `now`: null when it's voided or deleted.
std::map<mlDMA, amount> changing_goods(const filing&, const stock_lines* now, const column* costs = nullptr,
                                       const std::vector<bool>& staying = {});
// Of these, the ones on average that a line sells at a typed cost, or did: what is left of them bears the
// rest, and lines below sell it at that.
std::set<mlDMA> bearing_goods(const filing&, const stock_lines& now, const std::map<mlDMA, amount>& changing);

// Where goods that a line brings stand in the stock. An older invoice doesn't tell when it was filed, but
// where those stood that it has brought. `stored`: null for a new one.
std::string place_of_return(amount arrival, const stock_lines* stored, const stock_lines& now, int line);

// What goods cost that a correction moves
bool is_kit(const nv_block&, mlDMA item);
bool is_averaged(const nv_block&, mlDMA item);
// What comes back, and what is sold at standard cost, costs what the item did when the invoice was filed
// first. 0: what its goods have cost.
amount cost_of_corrected(const nv_block&, mlDMA item, amount quantity, amount arrival);
// Goods that come back cost what they did on the invoice that is credited: a memo that credits another one
// than it did brings other costs.
bool credits_another(const filing&);
// The same goods are sold at standard cost as before, or come back at that or the average, or as many are
// sold at that: the line may show what it is today.
bool goes_at_same_cost(const nv_block&, const stock_lines& stored, const stock_lines& now, amount quantity,
                       int line);
// More of them, or less, are sold at average cost: the screen shows that of today, and the stock knows the
// one at which they went.
bool goes_at_average_then(const nv_block&, const stock_lines& stored, const stock_lines& now, int line);
std::optional<amount> posted_cost(const filing&, const stock_lines& stored, int line);
// Of a unit, by that; `shown`: where none was posted, or where it comes to the same.
amount kept_cost(const filing&, const stock_lines& stored, int line, amount shown);

// Other stations may have sold or deleted something since the invoice was checked. False, after a message: it
// can't be sold.
bool serials_are_there(const nv_block&, const stock_lines& now, const std::vector<bool>& staying);
