// How much a customer buys of some varieties in a season. Their classes say which.
#include <cmath>
#include <set>
#include "alerts/alerts.h"
#include "dataset/dataset.h"
#include "grkit/prices.h"
#include "grkit/seasons.h"
#include "grko.h"
#include "seedstock/open_lines.h"
#include "tables/seed_invoice.h"
#include "tables/tj.h"

namespace {

// Each class goes with the package in which its volume is counted. The first row that fits a
// variety is taken, so the order of rows matters for one that has several of these classes.
constexpr struct {
  const char *product_class, *package;
} volumes[] = {{"VOLCORN80M", "80M"}, {"VOLSOY140M", "140M"}, {"VOLSOY50L", "50L"}};

// The conversion overwrites `quantity`, which is a copy here, so the caller keeps his number. What
// can't be converted counts as 0.
double in_packages(const seed_goods& goods, const seed_unit& unit, double quantity, const char* package) {
  return to_uomf(&quantity, unit, {"U", package}, goods) ? quantity : 0;
}

// Where a document keeps its lines.
struct line_places {
  int variety, lot, quantity, unit, package;
};
constexpr line_places of_orders{seed_order::value::variety, seed_order::value::lot, seed_order::text::open,
                                seed_order::text::unit, seed_order::text::package},
    of_invoices{seed_invoice::value::variety, seed_invoice::value::lot, seed_invoice::text::shipped,
                seed_invoice::text::unit, seed_invoice::text::package};

// An order gives only what is still open on it, since its shipped part is found on the invoices.
// Of 100 ordered and 40 shipped, the order adds 60 and the invoice 40.
double volume_in(const record_buffer* document, const line_places& at, goods_at_hand& known,
                 const decltype(volumes[0])& volume) {
  double sum = 0;
  const bool is_order = belongs_to(document, T_SEED_ORDER);
  for (int n = occ_count_values(document, at.variety); n; --n) {
    if (is_order && is_called_off(document, n)) continue;
    const mlDMA lot = occ_value(document, at.lot, n);
    // The lot describes the goods where the line has one; otherwise the variety does.
    const seed_goods& goods = known[lot ? lot : occ_value(document, at.variety, n)];
    const double quantity = is_order ? static_cast<double>(open_on_order(document, n)) / quantity_one
                                     : num_text_to_double(occ_text(document, at.quantity, n));
    if (quantity != 0 && goods.has_class(volume.product_class))
      sum += in_packages(goods, {text_in(document, at.unit, n), text_in(document, at.package, n)}, quantity,
                         volume.package);
  }
  return sum;
}

// What the customer has ordered since a day, and what he was invoiced; without the order that is on the
// screen. The rest of a closed order isn't delivered any more.
double volume_since(std::uint16_t first_day, const order_block& m, goods_at_hand& known,
                    const decltype(volumes[0])& volume) {
  const mlDMA customer = m.at.customer.link();
  double sum = 0;
  index_cursor orders(m.database, get::index_in(T_SEED_ORDER, seed_order::index::customer));
  orders.is(customer);
  for (mlDMA at = orders.first(); at; at = orders.next()) {
    const record_ptr order(at == m.doc_address ? nullptr : rcred(m.database, at));
    // The index narrows by customer only, so day and status are tested on each record. An older
    // order is left out, though what was invoiced from it since `first_day` still counts below.
    const bool counts = order && day_in(order.get(), seed_order::fixed::date) >= first_day &&
                        !list_shares_item(occ_text(order.get(), seed_order::text::status, 1), "0,1,5,A");
    if (counts) sum += volume_in(order.get(), of_orders, known, volume);
  }
  index_cursor journal(m.database, get::index_in(T_TJ, tj::index::kind));
  // Here the index goes on to the day after kind and customer, so the cursor starts at `first_day`
  // and the records need no test for it.
  journal.is(tj::kind::sales_invoice).is(customer).from(first_day);
  for (mlDMA at = journal.first(); at; at = journal.next()) {
    const record_ptr posted(rcred(m.database, at));
    constexpr int not_the_invoice = tj::flags::voided | tj::flags::second;
    if (!posted || fixed_int(posted.get(), tj::fixed::flags) & not_the_invoice) continue;
    const record_ptr invoice =
        read_of(m.database, T_SEED_INVOICE, occ_value(posted.get(), tj::value::document, 1));
    if (invoice) sum += volume_in(invoice.get(), of_invoices, known, volume);
  }
  return sum;
}

// Open contracts and orders of the customer are counted, and until this order is filed they have all that its
// lines take from them. `measured` gives the part of a line that counts; crop year 0 is any. Those from
// before `first_day` aren't counted.
template <class Measure>
double counted_twice(const order_block& m, int year, std::uint16_t first_day, Measure measured) {
  // A set, so that a source from which several lines draw is subtracted once. Lines without a
  // source leave a 0, which is erased.
  std::set<mlDMA> sources;
  for (int n = last_line(m); n; --n) sources.insert(m.at.source.link(n));
  sources.erase(0);
  double twice = 0;
  for (const mlDMA address : sources) {
    const record_ptr source = read_of(m.database, T_SEED_ORDER, address);
    // Must leave out the same orders as the count that this corrects, or something would be
    // subtracted that was never added.
    if (!source || occ_value(source.get(), seed_order::value::customer, 1) != m.at.customer.link() ||
        day_in(source.get(), seed_order::fixed::date) < first_day)
      continue;
    double open = 0, taken = 0;
    for (const open_line& l : lines_of(source.get(), stock_role::commits))
      if (l.quantity > 0 && (!year || l.crop_year == year))
        open += measured(l.variety, l.lot, l.unit, l.quantity);
    for (int n = last_line(m); n; --n)
      if (m.at.source.link(n) == address && !is_called_off(m, n))
        taken += measured(m.at.item.link(n), m.at.lot().link(n), unit_of(m, n),
                          bulk_quantity(m, goods_of(m, n), n));
    // What the filed version of this order took is gone from the source already, so only the
    // difference counts. If it took 40 and left 60 open, and the screen now has 50, `taken` is 10:
    // 60 + 50 - 10 makes 100. With 30 on the screen it is -10, and the result is 100 again.
    const record_buffer* const stored = m.doc_address ? m.working_record : nullptr;
    for (int n = stored ? occ_count_values(stored, seed_order::value::source) : 0; n; --n)
      if (occ_value(stored, seed_order::value::source, n) == address && !is_called_off(stored, n))
        taken -= measured(occ_value(stored, seed_order::value::variety, n),
                          occ_value(stored, seed_order::value::lot, n),
                          seed_unit{text_in(stored, seed_order::text::unit, n),
                                    text_in(stored, seed_order::text::package, n)},
                          static_cast<double>(open_on_order(stored, n)) / quantity_one);
    // With one of these statuses the source loses only what is taken, and at most what it has
    // open: of 100 open and 30 taken, 30 count twice. With another status the whole 100 do,
    // however little is taken.
    const bool stays_open = list_shares_item(occ_text(source.get(), seed_order::text::status, 1), "3,7");
    twice += stays_open ? std::min(taken, open) : open;
  }
  return twice;
}
}

// Beside the line, and nobody stops typing for it.
void tell_season_volume(const order_block& m, int line) {
  const seed_goods goods = goods_of(m, line);
  const auto volume =
      std::ranges::find_if(volumes, [&](const auto& v) { return goods.has_class(v.product_class); });
  // Says nothing for a variety outside these classes, or before the customer is known.
  if (volume == std::end(volumes) || !m.at.customer.link()) return;
  std::uint16_t first_day = 0;
  // The order's own date decides the season, not today's.
  crop_year(m.at.date.day(), &first_day);
  goods_at_hand known(m.database);
  double total = 0;
  // Goes through the whole order, not just `line`, which only picks the class.
  for (int n = 1; n <= last_line(m); ++n) {
    if (is_called_off(m, n)) continue;
    const mlDMA lot = m.at.lot().link(n);
    const seed_goods& of_line = known[lot ? lot : m.at.item.link(n)];
    if (of_line.has_class(volume->product_class))
      total += in_packages(of_line, unit_of(m, n), bulk_quantity(m, of_line, n), volume->package);
  }
  total += volume_since(first_day, m, known, *volume);
  // The same `first_day` as in `volume_since`, and any crop year, as that doesn't ask for one
  // either. With 60 open on other orders, 40 invoiced, and 50 on this order of which 10 come from
  // the open ones, 140 is told.
  total -=
      counted_twice(m, 0, first_day, [&](mlDMA variety, mlDMA lot, const seed_unit& unit, double quantity) {
        const seed_goods& sold = known[lot ? lot : variety];
        return sold.has_class(volume->product_class) ? in_packages(sold, unit, quantity, volume->package) : 0;
      });
  const std::string told = "Including this order, customer has purchased\r" +
                           std::to_string(std::llround(total)) + " units of this product class this season";
  show_message(message::about_record, told.c_str(), 0, 0, "", "");
}

// The rule holds a reference to `m` and must not outlive it; both callers use it up within one
// expression.
static allocation_rule rule_of_orders(const order_block& m, int line) {
  const mlDMA allocated = m.at.item.link(line);
  const auto also_on_sources = [&m, allocated](const seed_unit& counted, int year) {
    // A first day of 0 shuts out no source for its age; here the crop year limits what is open on
    // it.
    return counted_twice(m, year, 0, [&](mlDMA variety, mlDMA lot, const seed_unit& unit, double quantity) {
      // An allocation is for one variety, so this compares the variety itself and not its class.
      // `to_uomf` turns `quantity` into the unit of the allocation, and what it can't convert
      // counts as 0.
      const bool counts =
          variety == allocated && to_uomf(&quantity, unit, counted, {lot ? lot : variety, m.database});
      return counts ? quantity : 0;
    });
  };
  return {.told = "Quantity ordered will exceed allocation",
          .crop_year = told_crop_year(m.own.crop_year.text()),
          .counted_twice = also_on_sources};
}

void tell_order_allocation(order_block& m, int line) { tell_allocation(m, line, rule_of_orders(m, line)); }

// Stops at the first line that doesn't fit, so later ones aren't checked then. The rule is made
// anew for each line because it carries that line's variety. With no lines to allocate the order
// fits.
bool order_fits_allocations(order_block& m) {
  return std::ranges::all_of(lines_to_allocate(m), [&](int line) {
    return fits_allocation_still(m, line, rule_of_orders(m, line));
  });
}
