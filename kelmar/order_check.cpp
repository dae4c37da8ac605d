/*
 * Compares what orders still wait for with what has come, and with the lists of orders that the
 * items keep. Sales and purchase orders go through the same code: a row of `layouts` says in which
 * table and place each thing stands. For each kind examine first adds up the deliveries from the
 * invoices, then goes through the orders, sums up their lines by item and tells what doesn't
 * agree.
 */
#include "book_checks.h"

#include <map>

#include "bookkit/company.h"
#include "get/common.h"
#include "pws.h"
#include "slotio/items.h"
#include "tables/bq.h"
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/nv.h"
#include "tables/vb.h"

namespace {

// The places of one kind of order: the first part is about the order and its items, the part from
// `invoices` on about the documents that deliver it.
struct order_layout {
  const char *table, *title;
  int number, ordered, open, untracked;  // texts
  int item;
  fixed_place flags;
  std::int64_t closed, passed_over;
  int list;  // of the items
  int line_id, come;

  const char* invoices;
  int order, delivered, delivered_item, served_line, served_quantity;
  fixed_place invoice_flags;
};
constexpr order_layout layouts[] = {
    {ko::table, "Sales order ", ko::text::number, ko::text::ordered, ko::text::open, ko::text::standing,
     ko::value::item, ko::fixed::flags, ko::flags::completed, ko::flags::voided | ko::flags::quoted,
     inventory::value::orders, ko::text::line_id, ko::text::come,  //
     nv::table, nv::value::order, nv::text::shipped, nv::value::item, nv::text::order_line,
     nv::text::order_quantity, nv::fixed::flags},
    {bq::table, "Purchase order ", bq::text::number, bq::text::ordered, bq::text::open, bq::text::untracked,
     bq::value::item, bq::fixed::flags, bq::flags::closed, bq::flags::voided | bq::flags::never_closed,
     inventory::value::purchase_orders, bq::text::line_id, bq::text::come,  //
     vb::table, vb::value::order, vb::text::received, vb::value::item, vb::text::order_line,
     vb::text::order_quantity, vb::fixed::flags},
};
// add_up tests the invoices of both kinds with nv::flags::voided, so the bit must be the same in
// both tables.
static_assert(nv::flags::voided == vb::flags::voided);

amount quantity_in(const record_buffer* r, int text, int line) {
  return get::decimal_quantity(text_in(r, text, line).c_str());
}

// What has come of an order, by the number of its line; or by item, where an older invoice doesn't tell the
// line.
struct deliveries {
  using sums = std::map<std::pair<mlDMA, std::uint64_t>, amount>;
  // The key is the order's address with the number of the line in by_line, and with the item's
  // address in by_item.
  sums by_line, by_item;

  static amount of(const sums& all, mlDMA order, std::uint64_t key) {
    const auto found = all.find({order, key});
    return found == all.end() ? 0 : found->second;
  }
};

std::uint64_t number_of_line(const record_buffer* r, int text, int line) {
  return static_cast<std::uint64_t>(number_in(r, text, line));
}

deliveries add_up(int db, const order_layout& of) {
  deliveries all;
  for_each_record(db, of.invoices, [&](const record_buffer* r) {
    const mlDMA order = occ_value(r, of.order, 1);
    if (!order || fixed_int(r, of.invoice_flags) & nv::flags::voided) return;
    // An invoice that names lines of the order is added by line, any other by item; never both, or
    // its goods would count twice.
    const int served = occ_count(r, of.served_line);
    for (int n = served; n; --n)
      all.by_line[{order, number_of_line(r, of.served_line, n)}] += quantity_in(r, of.served_quantity, n);
    for (int line = served ? 0 : occ_count_values(r, of.delivered_item); line; --line)
      all.by_item[{order, occ_value(r, of.delivered_item, line)}] += quantity_in(r, of.delivered, line);
  });
  return all;
}

struct item_sum {
  amount ordered = 0, open = 0, come = 0;
};

// By number of the line and item, as the order keeps it: "line quantity item ..."
// (modules/document/order_lines.h).
deliveries::sums what_has_come(const record_buffer* order, int list) {
  // Here the key is item and line, not order and line. "3 5 812" adds 5 under {812, 3}: each
  // conversion leaves `at` behind the number it has read, where the next one goes on.
  deliveries::sums all;
  for (int n = occ_count(order, list); n; --n) {
    char* at = nullptr;
    const std::string noted = text_in(order, list, n);
    const std::uint64_t line = std::strtoull(noted.c_str(), &at, 10);
    const amount quantity = std::strtoll(at, &at, 10);
    all[{std::strtoull(at, &at, 10), line}] += quantity;
  }
  return all;
}

void examine(int db, const order_layout& of, const tell_fault& tell) {
  const int excess = std::string_view(of.table) == ko::table ? ko::text::excess : bq::text::excess;
  const deliveries delivered = add_up(db, of);
  for_each_record(db, of.table, [&](const record_buffer* r) {
    const std::int64_t flags = fixed_int(r, of.flags);
    const mlDMA address = head_of(r)->address;
    if (flags & of.passed_over || text_length(occ_text(r, of.untracked, 1))) return;
    const deliveries::sums come = what_has_come(r, of.come);
    // An order without such notes gets its deliveries from the invoices. One note is enough for
    // the whole order to go by its notes.
    const bool is_older = come.empty();
    // By item, not by line: an item may stand on several lines, while by_item and the item's own
    // list know nothing of lines.
    std::map<mlDMA, item_sum> items;
    for (int line = occ_count_values(r, of.item); line; --line)
      if (const mlDMA item = occ_value(r, of.item, line)) {
        items[item].ordered += quantity_in(r, of.ordered, line);
        items[item].open += quantity_in(r, of.open, line);
        const std::uint64_t number = number_of_line(r, of.line_id, line);
        items[item].come += is_older ? deliveries::of(delivered.by_line, address, number)
                                     : deliveries::of(come, item, number);
        items[item].come -= std::max<amount>(quantity_in(r, excess, line), 0);  // no line waited for it
      }
    for (const auto& [at, sum] : items) {
      const record_ptr item(rcred(db, at));
      // Ordered 10 and come 8, of which 2 in excess, makes come 6 and left 4: 4 open is right, 5
      // is told.
      const amount left =
          sum.ordered - sum.come - (is_older ? deliveries::of(delivered.by_item, address, at) : 0);
      const std::string order = of.title + text_in(r, of.number), goods = text_in(item.get(), 1);
      // More may have come than was ordered: `left` is then negative and counts as 0.
      if (sum.open > std::max<amount>(left, 0))
        tell((order + " waits for more " + goods + " than is left of it").c_str());
      const bool listed = item && occ_locate_value(item.get(), of.list, address);
      if (flags & of.closed && listed) tell((goods + " lists " + order + ", which is closed").c_str());
      // An item needn't list an order that waits for nothing of it.
      if (!(flags & of.closed) && !listed && sum.open) tell((goods + " doesn't list " + order).c_str());
    }
  });
}

}

int check_orders(int db, const tell_fault& tell) {
  const flag_scope quiet(current_pws(), flag::quiet);
  for (const order_layout& of : layouts) examine(db, of, tell);
  // None of what is told counts as a fault.
  return 0;
}
