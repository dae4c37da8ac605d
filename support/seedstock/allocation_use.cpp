#include "allocation_use.h"

#include <cmath>
#include <map>
#include "bookkit/bookkit.h"
#include "grkit/seasons.h"
#include "slotio/items.h"
#include "tables/name.h"
#include "tables/seed_customer.h"

using text = seed_customer::text;
using value = seed_customer::value;

namespace {

struct allocation_years {
  crop_calendar calendar;
  int now = calendar.year_of(today());
  bool counts(int year) const { return year == now || year == now + 1; }
};

// What was used in a year that is over doesn't count any more.
void begin_year(record_buffer* customer, int year) {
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
  const int line = customer ? occ_locate_value(customer.get(), value::rule_item, use.variety) : 0;
  if (!line) return;
  const std::string unit = text_in(customer.get(), text::rule_unit, line);
  double quantity = use.quantity;
  if (to_uomf(&quantity, use.unit, {unit.empty() ? "L" : unit, use.unit.package},
              seed_goods(use.variety, db)))
    to[{address, use.variety, year}] += quantity;
}
}

bool count_allocations(int db, const std::vector<allocation_use>& before,
                       const std::vector<allocation_use>& now) {
  if (before.empty() && now.empty()) return true;
  const allocation_years years;
  // Each version is rounded by itself, so that it takes back just what it has counted.
  std::map<uses::key_type, amount> changes;
  for (const auto& [lines, sign] : {std::pair(&before, -1), {&now, 1}}) {
    uses all;
    for (const allocation_use& use : *lines) add(db, years, use, all);
    for (const auto& [where, quantity] : all) changes[where] += sign * std::llround(quantity * quantity_one);
  }
  for (const auto& [where, change] : changes) {
    if (!change) continue;
    const record_ptr customer(rcredl(db, where.customer));
    if (!customer) return false;
    begin_year(customer.get(), years.now);
    const int told_in = allocation_used_in(customer.get(), where.year);
    if (const int line = occ_locate_value(customer.get(), value::rule_item, where.variety))
      put_number_in(customer.get(), told_in, line, number_in(customer.get(), told_in, line) + change);
    if (!rcwrt(db, customer.get())) return false;
  }
  return true;
}

int allocation_used_in(const record_buffer* customer, int year) {
  const int counted = std::atoi(text_in(customer, text::allocation_year).c_str());
  if (!counted || year == counted) return text::allocation_used;
  return year == counted + 1 ? text::allocation_used_next : 0;
}
