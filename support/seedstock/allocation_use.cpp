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

struct allocation_year {
  crop_calendar calendar;
  std::uint16_t now = calendar.year_of(today());
  bool has(std::uint16_t day) const { return calendar.year_of(day) == now; }
};

// What was used in another year doesn't count any more.
void begin_year(record_buffer* customer, int year) {
  const std::string counted = text_in(customer, text::allocation_year);
  if (!counted.empty() && std::atoi(counted.c_str()) != year)
    occ_put_text(customer, text::allocation_used, 0, "");
  occ_put_text2(customer, text::allocation_year, 1, std::to_string(year).c_str());
}

using uses = std::map<std::pair<mlDMA, mlDMA>, double>;  // by customer's record and variety, in his unit

void add(int db, const allocation_year& year, const allocation_use& use, uses& to) {
  if (!use.customer || !use.variety || use.quantity == 0 || !year.has(use.day)) return;
  const record_ptr who(rcred(db, use.customer));
  const mlDMA address = occ_value(who.get(), name::value::customer, 1);
  const record_ptr customer(address ? rcred(db, address) : nullptr);
  const int line = customer ? occ_locate_value(customer.get(), value::rule_item, use.variety) : 0;
  if (!line) return;
  const std::string unit = text_in(customer.get(), text::rule_unit, line);
  double quantity = use.quantity;
  if (to_uomf(&quantity, use.unit, {unit.empty() ? "L" : unit, use.unit.package},
              seed_goods(use.variety, db)))
    to[{address, use.variety}] += quantity;
}
}

bool count_allocations(int db, const std::vector<allocation_use>& before,
                       const std::vector<allocation_use>& now) {
  if (before.empty() && now.empty()) return true;
  const allocation_year year;
  // Each version is rounded by itself, so that it takes back just what it has counted.
  std::map<uses::key_type, amount> changes;
  for (const auto& [lines, sign] : {std::pair(&before, -1), {&now, 1}}) {
    uses all;
    for (const allocation_use& use : *lines) add(db, year, use, all);
    for (const auto& [where, quantity] : all) changes[where] += sign * std::llround(quantity * quantity_one);
  }
  for (const auto& [where, change] : changes) {
    if (!change) continue;
    const record_ptr customer(rcredl(db, where.first));
    if (!customer) return false;
    begin_year(customer.get(), year.now);
    if (const int line = occ_locate_value(customer.get(), value::rule_item, where.second))
      put_number_in(customer.get(), text::allocation_used, line,
                    number_in(customer.get(), text::allocation_used, line) + change);
    if (!rcwrt(db, customer.get())) return false;
  }
  return true;
}
