// Who may buy a variety, and how much of it: licences, allocations and the volume of a season. The classes of
// the variety say which of them are looked at.
#include <cmath>
#include "alerts/alerts.h"
#include "dataset/dataset.h"
#include "grkit/seasons.h"
#include "grko.h"
#include "modules/selling/selling.h"
#include "screen/screen.h"
#include "seedstock/figures.h"
#include "tables/seed_customer.h"
#include "tables/seed_invoice.h"
#include "tables/tj.h"
#include "tables/variety.h"

namespace {

// Licences --------------------------------------------------------------------------------------------------

bool is_licensed(const record_buffer* customer, mlDMA variety) {
  // The variety's place in the customer's list also picks the mark beside it. Place 0 means that
  // it isn't listed, and that counts as not licensed.
  const int rule = occ_locate_value(customer, seed_customer::value::rule_item, variety);
  return rule && text_in(customer, seed_customer::text::authorised, rule).starts_with('Y');
}

// The season ------------------------------------------------------------------------------------------------

constexpr struct {
  // Each class with the package in which its volume is counted. A variety with several of these
  // classes is told under the first one here.
  const char *product_class, *package;
} volumes[] = {{"VOLCORN80M", "80M"}, {"VOLSOY140M", "140M"}, {"VOLSOY50L", "50L"}};

// The conversion works on the local copy. A quantity that can't be expressed in the package counts
// as 0, so that no number in a foreign unit gets into the sum.
double in_packages(const seed_goods& goods, const seed_unit& unit, double quantity, const char* package) {
  return to_uomf(&quantity, unit, {"U", package}, goods) ? quantity : 0;
}

// Where a document keeps its lines.
struct line_places {
  // Numbers of fields, not values: through them volume_in reads orders and invoices with the same
  // loop.
  int variety, lot, quantity, unit, package;
};
// An order gives what is open, an invoice what was shipped. With 60 open and 40 shipped the two
// together make 100, and nothing is counted twice.
constexpr line_places of_orders{seed_order::value::variety, seed_order::value::lot, seed_order::text::open,
                                seed_order::text::unit, seed_order::text::package},
    of_invoices{seed_invoice::value::variety, seed_invoice::value::lot, seed_invoice::text::shipped,
                seed_invoice::text::unit, seed_invoice::text::package};

double volume_in(const record_buffer* document, const line_places& at, goods_at_hand& known,
                 const decltype(volumes[0])& volume) {
  double sum = 0;
  for (int n = occ_count_values(document, at.variety); n; --n) {
    // A line with a lot is judged and converted by the goods of that lot, and by its variety only
    // when it has none. tell_season_volume chooses the same way for the lines on the screen.
    const mlDMA lot = occ_value(document, at.lot, n);
    const seed_goods& goods = known[lot ? lot : occ_value(document, at.variety, n)];
    const double quantity = num_text_to_double(occ_text(document, at.quantity, n));
    // Only zero is passed over; a negative quantity lowers the sum.
    if (quantity != 0 && goods.has_class(volume.product_class))
      sum += in_packages(goods, {text_in(document, at.unit, n), text_in(document, at.package, n)}, quantity,
                         volume.package);
  }
  return sum;
}

// What the customer has ordered since a day, and what he was invoiced; without the order that is on the
// screen.
double volume_since(std::uint16_t first_day, const order_block& m, goods_at_hand& known,
                    const decltype(volumes[0])& volume) {
  const mlDMA customer = m.at.customer.link();
  double sum = 0;
  // This index is narrowed by customer alone, so the day is tested on each order. The journal
  // below is narrowed by kind, customer and day, and needs no such test.
  index_cursor orders(m.database, get::index_in(T_SEED_ORDER, seed_order::index::customer));
  orders.is(customer);
  for (mlDMA at = orders.first(); at; at = orders.next()) {
    // The order on the screen is skipped in its stored form, because tell_season_volume adds its
    // lines as they stand on the screen now.
    const record_ptr order(at == m.doc_address ? nullptr : rcred(m.database, at));
    const bool counts = order && day_in(order.get(), seed_order::fixed::date) >= first_day &&
                        !list_shares_item(occ_text(order.get(), seed_order::text::status, 1), "0,5,A");
    if (counts) sum += volume_in(order.get(), of_orders, known, volume);
  }
  index_cursor journal(m.database, get::index_in(T_TJ, tj::index::kind));
  journal.is(tj::kind::sales_invoice).is(customer).from(first_day);
  for (mlDMA at = journal.first(); at; at = journal.next()) {
    const record_ptr posted(rcred(m.database, at));
    if (!posted || fixed_int(posted.get(), tj::fixed::flags) & tj::flags::voided) continue;
    // The journal entry only leads to the invoice; the lines with their quantities are read from
    // there.
    const record_ptr invoice =
        read_of(m.database, T_SEED_INVOICE, occ_value(posted.get(), tj::value::document, 1));
    if (invoice) sum += volume_in(invoice.get(), of_invoices, known, volume);
  }
  return sum;
}

}

// The first of them that there is decides: who gets the seed, else where it goes, else who buys it.
bool may_buy(order_block& m, int line) {
  const seed_goods goods = goods_of(m, line);
  // Only varieties of this class need a licence. For others no party is looked at.
  if (!goods.has_class("ATH")) return true;
  const std::pair<mlDMA, const char*> parties[] = {{m.at.end_user.link(line), "End User"},
                                                   {m.at.ship_to.link(), "Ship To"},
                                                   {m.at.customer.link(), "Customer"}};
  // Stays as it is when none of the three has a name record; the purchase is then refused in the
  // customer's name.
  const char* who = "Customer";
  for (const auto& [address, called] : parties) {
    const record_ptr name = get::read(T_NAME, address);
    if (!name) continue;
    // The first party with a name record settles it, either way. With no end user, an unlicensed
    // ship-to is refused even if the customer has a licence.
    if (is_licensed(customer_record(name.get()).get(), m.at.item.link(line))) return true;
    who = called;
    break;
  }
  show_alert(alert::error, (std::string(who) + " is NOT AUTHORIZED to purchase this product").c_str());
  // The refused variety must not stay on the line, so everything that came with it is emptied, the
  // lot's link too, and the cursor returns to the item for another choice.
  for (const field f : {m.at.item, m.at.unit, m.at.package, m.at.location, m.at.description}) f.clear(line);
  m.at.lot().put_link(0, line);
  m.at.item.go(line);
  return false;
}

// Only warns, and changes nothing on the order. What GetAllocation counted is added to the lines
// of this variety on the screen, all in one unit, and compared with what is allocated.
void tell_allocation(const order_block& m, int line) {
  const mlDMA variety = m.at.item.link(line), customer = m.at.customer.link();
  const seed_goods goods(variety, m.database);
  if (!customer || !goods.has_class("ALC")) return;
  const std::uint16_t shipped = m.at.ship_date.day(), day = shipped ? shipped : m.at.date.day();
  // A typed year wins. Empty text or text without a leading number gives 0, and then the year
  // follows from the ship date, or from the order's date when there is none.
  const int typed = std::atoi(m.own.crop_year.text().c_str()), year = typed ? typed : crop_year(day);
  allocation a = GetAllocation(goods, customer, day, year, m.doc_address);
  // Below zero means that GetAllocation brought no amount, so the variety's own is taken, if its
  // list of years is empty or contains this year. Otherwise the amount stays negative and the
  // function ends without a warning.
  if (a.allocated < 0) {
    const std::string years = goods.variety_text(variety::text::allocation_years);
    if (years.empty() || list_shares_item(years.c_str(), std::to_string(year).c_str()))
      a.allocated = num_text_to_double(goods.variety_text(variety::text::allocation).c_str());
  }
  if (a.allocated <= 0) return;
  const seed_unit counted{a.unit.empty() ? goods.unit() : a.unit, own_package(goods)};
  double total = a.ordered + a.invoiced;
  for (int n = 1; n <= last_line(m); ++n) {
    if (m.at.item.link(n) != variety) continue;
    double quantity = static_cast<double>(m.at.shipped.quantity(n)) / quantity_one;
    if (to_uomf(&quantity, unit_of(m, n), counted, goods_of(m, n))) total += quantity;
  }
  // The margin absorbs rounding from the conversions: against 100, a total of 100.00001 passes and
  // 100.0001 is told.
  if (total > a.allocated + 0.00005) show_alert(alert::refusal, "Quantity ordered will exceed allocation");
}

// Tells a figure and refuses nothing. It adds the lines on the screen to the customer's other
// orders and invoices of the season, counted in the package of the class.
void tell_season_volume(const order_block& m, int line) {
  const seed_goods goods = goods_of(m, line);
  const auto volume =
      std::ranges::find_if(volumes, [&](const auto& v) { return goods.has_class(v.product_class); });
  if (volume == std::end(volumes) || !m.at.customer.link()) return;
  std::uint16_t first_day = 0;
  // Called for the first day of the season, which it writes to first_day; the year itself isn't
  // needed. The order's date decides here, not the ship date.
  crop_year(m.at.date.day(), &first_day);
  goods_at_hand known(m.database);
  double total = 0;
  for (int n = 1; n <= last_line(m); ++n) {
    const mlDMA lot = m.at.lot().link(n);
    const seed_goods& of_line = known[lot ? lot : m.at.item.link(n)];
    if (of_line.has_class(volume->product_class))
      total += in_packages(of_line, unit_of(m, n),
                           static_cast<double>(m.at.shipped.quantity(n)) / quantity_one, volume->package);
  }
  total += volume_since(first_day, m, known, *volume);
  // Rounded to whole units only here, after summing: 1249.5 is shown as 1250.
  show_alert(alert::plain, ("Including this order, customer has purchased\r" +
                            std::to_string(std::llround(total)) + " units of this product class this season")
                               .c_str());
}
