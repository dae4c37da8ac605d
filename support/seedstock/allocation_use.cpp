/*
 * Keeps what a customer has used of his allocations in two columns of his record, for the year
 * noted there and the one after. count_allocations sums the old and the new lines through add and
 * writes only the differences, while count_new_varieties fills new lines with what invoiced_to
 * finds in the invoices. Both call begin_year before they ask allocation_used_in for a column,
 * because the answer depends on the year noted in the record.
 */
#include "allocation_use.h"

#include <cmath>
#include <map>
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "grkit/seasons.h"
#include "slotio/items.h"
#include "tables/name.h"
#include "tables/seed_customer.h"
#include "tables/seed_invoice.h"
#include "tables/tj.h"

using text = seed_customer::text;
using value = seed_customer::value;

namespace {

struct allocation_years {
  crop_calendar calendar;
  // Uses `calendar`, which must stay declared above it: members are initialized in that order.
  int now = calendar.year_of(today());
  bool counts(int year) const { return year == now || year == now + 1; }
};

// What was used in a year that is over doesn't count any more.
void begin_year(record_buffer* customer, int year) {
  // Must run before the new year is noted below, as allocation_used_in reads the old one. With
  // 2026 noted and 2027 begun, the next year's column moves into the current one; with 2028 begun
  // neither column fits, and both are emptied.
  if (const int told_in = allocation_used_in(customer, year); told_in != text::allocation_used) {
    const std::string used = told_in ? occ_text(customer, told_in, 0) : "";
    occ_put_text(customer, text::allocation_used, 0, used.c_str());
    occ_put_text(customer, text::allocation_used_next, 0, "");
  }
  occ_put_text2(customer, text::allocation_year, 1, std::to_string(year).c_str());
}

// In his unit.
struct used_place {
  mlDMA customer, variety;  // the customer's record
  int year;
  auto operator<=>(const used_place&) const = default;
};
using uses = std::map<used_place, double>;

void add(int db, const allocation_years& years, const allocation_use& use, uses& to) {
  const int year = years.calendar.year_of(use.day);
  if (!use.customer || !use.variety || use.quantity == 0 || !years.counts(year)) return;
  const record_ptr who(rcred(db, use.customer));
  const mlDMA address = occ_value(who.get(), name::value::customer, 1);
  const record_ptr customer(address ? rcred(db, address) : nullptr);
  // A variety without a rule on his card isn't counted. When it gets one later,
  // count_new_varieties makes up for it from the invoices.
  const int line = customer ? occ_locate_value(customer.get(), value::rule_item, use.variety) : 0;
  if (!line) return;
  const std::string unit = text_in(customer.get(), text::rule_unit, line);
  double quantity = use.quantity;
  // A quantity that can't be turned into the rule's unit is left out.
  if (to_uomf(&quantity, use.unit, {unit.empty() ? "L" : unit}, seed_goods(use.variety, db)))
    to[{address, use.variety, year}] += quantity;
}
}

bool count_allocations(int db, const std::vector<allocation_use>& before,
                       const std::vector<allocation_use>& now) {
  if (before.empty() && now.empty()) return true;
  const allocation_years years;
  // Each version is rounded by itself, so that it takes back just what it has counted.
  std::map<uses::key_type, amount> changes;
  // 100 before and 120 now leave a change of 20. A line that went to another customer leaves -100
  // with the first and adds its quantity to the second.
  for (const auto& [lines, sign] : {std::pair(&before, -1), {&now, 1}}) {
    uses all;
    for (const allocation_use& use : *lines) add(db, years, use, all);
    for (const auto& [where, quantity] : all) changes[where] += sign * std::llround(quantity * quantity_one);
  }
  for (const auto& [where, change] : changes) {
    if (!change) continue;
    // Read anew for each change: a customer may have several, and each must build on what the one
    // before has written.
    const record_ptr customer(rcredl(db, where.customer));
    if (!customer) return false;
    begin_year(customer.get(), years.now);
    // After begin_year the noted year is years.now, and add lets only that and the next one
    // through, so there is a column for it.
    const int told_in = allocation_used_in(customer.get(), where.year);
    // Looked up again, because add read the card earlier and without this lock; the line may have
    // moved or gone.
    if (const int line = occ_locate_value(customer.get(), value::rule_item, where.variety))
      put_number_in(customer.get(), told_in, line, number_in(customer.get(), told_in, line) + change);
    if (!rcwrt(db, customer.get())) return false;
  }
  return true;
}

void count_new_varieties(record_buffer* customer, const record_buffer* before, mlDMA name, int db) {
  const allocation_years years;
  const quiet_units quiet;
  for (int n = 1; name && n <= occ_count_values(customer, value::rule_item); ++n) {
    const mlDMA variety = occ_value(customer, value::rule_item, n);
    // A variety that stands on the card twice gets its figure on the first line only, the one that
    // count_allocations finds too.
    const bool is_new = variety && !occ_locate_value(before, value::rule_item, variety) &&
                        occ_locate_value(customer, value::rule_item, variety) == n;
    if (!is_new) continue;
    const std::string unit = text_in(customer, text::rule_unit, n);
    begin_year(customer, years.now);
    for (const int year : {years.now, years.now + 1})
      if (const double taken =
              invoiced_to(name, year, variety, seed_goods(variety, db), unit.empty() ? "L" : unit))
        put_number_in(customer, allocation_used_in(customer, year), n, std::llround(taken * quantity_one));
  }
}

double invoiced_to(mlDMA customer, int year, mlDMA sold_as, const seed_goods& goods,
                   const std::string& unit) {
  const company_index by_variety(0, T_SEED_INVOICE, seed_invoice::table, seed_invoice::index::variety);
  if (!by_variety.handle || !sold_as) return 0;
  double sum = 0;
  index_cursor invoices(0, by_variety.handle);
  for (mlDMA at = invoices.is(sold_as).first(); at; at = invoices.next()) {
    const record_ptr invoice(rcred(0, at));
    constexpr std::int64_t not_sold = seed_invoice::flags::voided | seed_invoice::flags::no_stock;
    if (!invoice || fixed_int(invoice.get(), seed_invoice::fixed::flags) & not_sold) continue;
    const record_ptr journal(rcred(0, occ_value(invoice.get(), seed_invoice::value::journal, 1)));
    const auto sold_on = static_cast<std::uint16_t>(fixed_int(journal.get(), tj::fixed::date));
    // Customer and day aren't taken from the invoice but from its journal record.
    if (occ_value(journal.get(), tj::value::name, 1) != customer || date_crop_year(sold_on) != year) continue;
    // The index key tells which line of the invoice was hit, so just that line's quantity is
    // added.
    const int line = index_sub(by_variety.handle, invoices.key);
    double quantity = num_text_to_double(occ_text(invoice.get(), seed_invoice::text::shipped, line));
    const seed_unit sold_by{text_in(invoice.get(), seed_invoice::text::unit, line),
                            text_in(invoice.get(), seed_invoice::text::package, line)};
    if (to_uomf(&quantity, sold_by, {unit}, goods)) sum += quantity;
  }
  return sum;
}

int allocation_used_in(const record_buffer* customer, int year) {
  // Empty text gives 0. Then the first column serves for whatever year is asked, and begin_year
  // merely notes the year. With 2026 noted, 2026 and 2027 have a column and 2025 has none.
  const int counted = std::atoi(text_in(customer, text::allocation_year).c_str());
  if (!counted || year == counted) return text::allocation_used;
  return year == counted + 1 ? text::allocation_used_next : 0;
}
