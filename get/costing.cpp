#include "costing.h"

#include <cstdlib>
#include <string>

#include "get.h"
#include "record/record.h"
#include "slotio/items.h"
#include "tables/defaults.h"
#include "taken_goods.h"

namespace get {

using settings = defaults::settings;

// "1798761600000000 1 1798848000000000 3": oldest first until that time, then average until the next.
static amount method_at(const record_buffer* system_defaults, amount time) {
  const char* at = occ_text(system_defaults, defaults::text::settings, settings::former_costings);
  for (char* behind = nullptr; const amount until = std::strtoll(at, &behind, 10); at = behind) {
    const amount method = std::strtoll(behind, &behind, 10);
    if (time <= until) return method;
  }
  return text_to_int64(occ_text(system_defaults, defaults::text::settings, settings::costing));
}

std::uint32_t costing_rule(const record_buffer* system_defaults) {
  constexpr std::uint32_t rules[] = {stock_rule::oldest_first,      stock_rule::oldest_first,
                                     stock_rule::newest_first,      stock_rule::average_cost,
                                     stock_rule::standard_removals, stock_rule::standard_cost};
  const auto method = static_cast<std::size_t>(method_at(system_defaults, time_of_document()));
  return rules[method < std::size(rules) ? method : 0];
}

bool choose_costing(int database, int method) {
  record_ptr company(rconel(database, defaults::record));
  if (!company) return false;
  const amount now = time_of_arrival(), before = method_at(company.get(), now);
  if (before == method) return true;
  std::string former = text_in(company.get(), defaults::text::settings, settings::former_costings);
  former += (former.empty() ? "" : " ") + std::to_string(now) + ' ' + std::to_string(before);
  occ_put_text2(company.get(), defaults::text::settings, settings::former_costings, former.c_str());
  occ_put_text2(company.get(), defaults::text::settings, settings::costing, std::to_string(method).c_str());
  return rcwrtd(database, company) != 0;
}

}
