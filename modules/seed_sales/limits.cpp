// Who may buy a variety, how much of it, and from where it is sold. The classes of the variety say which of
// them are looked at.
#include <set>
#include "alerts/alerts.h"
#include "grkit/packages.h"
#include "grkit/seasons.h"
#include "modules/selling/selling.h"
#include "seed_sales.h"
#include "seedstock/figures.h"
#include "seedstock/varieties.h"
#include "tables/name.h"
#include "tables/seed_customer.h"
#include "tables/seed_invoice.h"
#include "tables/tj.h"
#include "tables/variety.h"

// A variety that is not among the customer's rules gives place 0 and so counts as not licensed,
// just as a rule whose mark does not begin with Y.
static bool is_licensed(const record_buffer* customer, mlDMA variety) {
  const int rule = occ_locate_value(customer, seed_customer::value::rule_item, variety);
  return rule && text_in(customer, seed_customer::text::authorised, rule).starts_with('Y');
}

// The first of them that there is decides: who gets the seed, else where it goes, else who buys it.
bool may_still_buy(const seed_sale_block& m, int line) {
  const seed_goods goods = goods_of(m, line);
  if (!goods.has_class("ATH")) return true;
  const std::pair<mlDMA, const char*> parties[] = {{m.at.end_user.link(line), "End User"},
                                                   {m.at.ship_to.link(), "Ship To"},
                                                   {m.at.customer.link(), "Customer"}};
  // Stays when none of the three has a name record: the sale is then refused under this word.
  const char* who = "Customer";
  for (const auto& [address, called] : parties) {
    const record_ptr name = get::read(T_NAME, address);
    if (!name) continue;
    // A licence further down the list does not help: if the end user has none but the customer has
    // one, the seed is refused and the alert names the End User.
    if (is_licensed(customer_record(name.get()).get(), m.at.item.link(line))) return true;
    who = called;
    break;
  }
  show_alert(alert::error, (std::string(who) + " is NOT AUTHORIZED to purchase this product").c_str());
  return false;
}

bool may_buy(seed_sale_block& m, int line) {
  if (may_still_buy(m, line)) return true;
  // The seed was already put on the line when this is asked, so a refusal has to take it off
  // again, lot included.
  for (const field f : {m.at.item, m.at.unit, m.at.package, m.at.location}) f.clear(line);
  m.at.description.put("", line);  // its value is the line's mark
  m.at.lot().put_link(0, line);
  m.at.item.go(line);
  const bool is_order = !m.at.credited;  // the rest of an invoice can be filed
  // take_sold_seed() empties this mark before it sells, so one that is set here outlasts the
  // entry.
  if (is_order) m.item_refused = {m.at.item, line};
  return false;
}

// The state is noted when the object is made and compared when it goes, so it has to be there
// before the buyer is changed. state_of_buyer() reads m, which must therefore be declared ahead of
// before.
weeds_by_state::weeds_by_state(const seed_sale_block& sale) : m(sale), before(state_of_buyer()) {}

weeds_by_state::~weeds_by_state() {
  if (!buyer_of(m) || state_of_buyer() == before) return;
  PWS* const task = current_pws();
  const flag_scope leads_on(task, flag::jump, task->has(flag::jump));  // it is for him to decide
  // A lot that stands on several lines is checked once.
  std::set<mlDMA> lots;
  for (int line = 1; line <= last_line(m); ++line)
    if (const mlDMA lot = m.at.lot().link(line); lots.insert(lot).second) CheckProhibited(lot, buyer_of(m));
}

std::string weeds_by_state::state_of_buyer() const {
  return text_in(get::read(T_NAME, buyer_of(m)).get(), name::text::state);
}

// The stored version of an invoice is among those that have used the allocation up, if it was for the same
// customer and season.
static double counted_before(const seed_sale_block& m, mlDMA variety, int year, const seed_unit& counted) {
  // Without a loaded stored version the loop below has no lines and nothing is taken off.
  const record_buffer* const stored = m.stored_loaded ? m.working_record : nullptr;
  double total = 0;
  if (occ_value(m.stored_tj, tj::value::name, 1) != m.at.customer.link() ||
      date_crop_year(day_in(m.stored_tj, tj::fixed::date)) != year)
    return total;
  for (int n = stored ? occ_count_values(stored, seed_invoice::value::variety) : 0; n; --n) {
    // Lines that came from an order are passed over here as they are in taken_of_allocation(); the
    // two must keep to the same rule, or the difference between them is wrong.
    if (occ_value(stored, seed_invoice::value::variety, n) != variety ||
        occ_value(stored, seed_invoice::value::order, n))
      continue;
    double quantity =
        static_cast<double>(quantity_of(occ_text(stored, seed_invoice::text::shipped, n))) / quantity_one;
    const seed_unit sold_by{text_in(stored, seed_invoice::text::unit, n),
                            SeparateHowpak(text_in(stored, seed_invoice::text::package, n)).package};
    const mlDMA lot = occ_value(stored, seed_invoice::value::lot, n);
    // Measured by the lot where the line had one, else by the variety. What cannot be converted is
    // not counted.
    if (to_uomf(&quantity, sold_by, counted, {lot ? lot : variety, m.database})) total += quantity;
  }
  return total;
}

namespace {

struct allocation_taken {
  double elsewhere = -1;  // on his other documents; -1: he may buy as much as he likes
  bool is_exceeded = false;
};

// Adds what the other documents have taken to the lines of this one, all in the unit of the
// allocation, and compares the sum with what is allowed.
allocation_taken taken_of_allocation(const seed_sale_block& m, int line, const allocation_rule& rule) {
  const mlDMA variety = m.at.item.link(line), customer = m.at.customer.link();
  const seed_goods goods(variety, m.database);
  if (!customer || !goods.has_class("ALC")) return {};
  const std::uint16_t shipped = m.at.ship_date.day(), day = shipped ? shipped : m.at.date.day();
  const int year = rule.crop_year ? rule.crop_year : crop_year(day);
  allocation a = GetAllocation(goods, customer, day, year, m.doc_address);
  // A negative figure gives way to the variety's own, if its list of years is empty or has this
  // one. Otherwise it stays negative and sets no limit.
  if (a.allocated < 0) {
    const std::string years = goods.variety_text(variety::text::allocation_years);
    if (years.empty() || std::ranges::count(get::split(years, ','), year, told_crop_year))
      a.allocated = num_text_to_double(goods.variety_text(variety::text::allocation).c_str());
  }
  // An allocation of 0 sets no limit either.
  if (a.allocated <= 0) return {};
  const seed_unit counted{a.unit.empty() ? goods.unit() : a.unit, own_package(goods)};
  // If 100 are invoiced and 40 of them are this invoice as stored, 60 are elsewhere. With 50 on
  // its lines now, the total is 110, not 150.
  const double elsewhere =
      a.ordered + a.invoiced - (rule.from_order ? counted_before(m, variety, year, counted) : 0);
  double total = elsewhere;
  for (int n = 1; n <= last_line(m); ++n) {
    if (m.at.item.link(n) != variety || rule.from_order.link(n) || is_called_off(m, n)) continue;
    double quantity = bulk_quantity(m, goods_of(m, n), n);
    if (to_uomf(&quantity, unit_of(m, n), counted, goods_of(m, n))) total += quantity;
  }
  constexpr double rounding = 0.00005;
  // Asked only when the total is too high. With 120 against 100 and 25 counted twice, 95 remain
  // and the line fits; elsewhere keeps its figure.
  if (total > a.allocated + rounding && rule.counted_twice) total -= rule.counted_twice(counted, year);
  return {elsewhere, total > a.allocated + rounding};
}

// The last ones that were typed are in front.
seed_sale_block::allocated_elsewhere& noted_of(seed_sale_block& m, mlDMA variety) {
  auto own = std::ranges::find(m.allocated, variety, &seed_sale_block::allocated_elsewhere::variety);
  // A variety that is not noted yet takes the last place, whose old note the caller overwrites: A,
  // B, C becomes D, A, B. The list must have at least one place.
  if (own == m.allocated.end()) --own;
  std::rotate(m.allocated.begin(), own, own + 1);
  return m.allocated.front();
}
}

void tell_allocation(seed_sale_block& m, int line, const allocation_rule& rule) {
  const allocation_taken taken = taken_of_allocation(m, line, rule);
  if (taken.elsewhere < 0) return;
  const mlDMA variety = m.at.item.link(line);
  // Noted even when nothing is exceeded, because fits_allocation_still() later measures against
  // this figure.
  noted_of(m, variety) = {variety, taken.elsewhere};
  if (taken.is_exceeded) show_alert(alert::refusal, rule.told);
}

bool fits_allocation_still(seed_sale_block& m, int line, const allocation_rule& rule) {
  const mlDMA variety = m.at.item.link(line);
  const auto noted = std::ranges::find(m.allocated, variety, &seed_sale_block::allocated_elsewhere::variety);
  // A variety that was not noted on this document is not counted again.
  if (!variety || noted == m.allocated.end()) return true;
  const allocation_taken taken = taken_of_allocation(m, line, rule);
  // He was told of the excess when he typed the line. He is asked again only if other documents
  // have taken more since: noted 60 and now 75 asks, still 60 does not.
  return !taken.is_exceeded || taken.elsewhere <= noted->quantity ||
         ask_yes_no(message::caution, (std::string(rule.told) + " - file anyway").c_str());
}

std::vector<int> lines_to_allocate(const seed_sale_block& m) {
  const bool is_order = !m.at.credited;
  std::vector<int> lines;
  std::set<mlDMA> varieties;
  // One line for each variety is enough, since taken_of_allocation() adds up all its lines. The
  // source is tested first, so an invoice line from an order does not use its variety up: a later
  // line without an order still gets in.
  for (int line = 1; line <= last_line(m); ++line)
    if ((is_order || !m.at.source.link(line)) && varieties.insert(m.at.item.link(line)).second)
      lines.push_back(line);
  return lines;
}

// Some users sell only from the places that the company has named for them.
bool refuses_place(const seed_sale_block& m, int line) {
  if (!*m.places || !m.at.lot().link(line)) return false;
  std::string places = m.places;
  std::ranges::replace(places, ';', ',');
  // One place that fits is enough. Blank entries, as between two separators, permit nothing.
  for (const std::string& place : get::split(places, ','))
    if (!get::trimmed(place).empty() && get::holds(m.at.location.text(line), get::trimmed(place)))
      return false;
  show_alert(alert::plain, ("You are limited to location(s) " + places).c_str());
  m.at.location.go(line);
  return true;
}
