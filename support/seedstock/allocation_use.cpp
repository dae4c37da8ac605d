#include "allocation_use.h"

#include <cmath>
#include <map>
#include "bookkit/bookkit.h"
#include "corekit/corekit.h"
#include "slotio/items.h"
#include "tables/defaults.h"
#include "tables/name.h"
#include "tables/seed_customer.h"

using text = seed_customer::text;
using value = seed_customer::value;

namespace {

// It begins with the month of the day 360 days before its last one. Without that day it is the calendar year.
struct allocation_year {
  explicit allocation_year(int db) {
    char date[12];
    last = date_text_to_day(default_text(db, defaults::settings::year_end).c_str());
    if (!last) {
      date_day_to_mmddyyyy(today(), date);
      last = date_text_to_day((std::string("1231") + (date + 4)).c_str());
    }
    date_day_to_mmddyyyy(static_cast<std::uint16_t>(last - 360), date);
    date[2] = '0';
    date[3] = '1';
    first = date_text_to_day(date);
  }
  bool has(std::uint16_t day) const { return day >= first && day <= last; }
  std::uint16_t first, last;
};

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
  const allocation_year year(db);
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
    if (const int line = occ_locate_value(customer.get(), value::rule_item, where.second))
      put_number_in(customer.get(), text::allocation_used, line,
                    number_in(customer.get(), text::allocation_used, line) + change);
    if (!rcwrt(db, customer.get())) return false;
  }
  return true;
}
