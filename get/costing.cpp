/*
 * Finds the costing rule that holds at the time of the current document, for a company and for an
 * item, and records the former rule when either changes. Both keep their present choice beside a
 * text list of former ones; chosen_at searches that list and falls back on the present choice. New
 * entries go to the end with a fresh time of arrival, and the search takes the first entry that
 * fits, so the list has to stay in ascending order of time.
 */
#include "costing.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>
#include <string>

#include "get.h"
#include "global_record.h"
#include "record/record.h"
#include "slotio/items.h"
#include "tables/defaults.h"
#include "tables/inventory.h"
#include "taken_goods.h"

namespace get {
namespace {

using settings = defaults::settings;

constexpr std::uint32_t costing_flags =
    stock_rule::average_cost | stock_rule::standard_cost | stock_rule::standard_removals;

// "1798761600000000 1 1798848000000000 3": 1 until that time, then 3 until the next.
struct former_choice {
  amount until, choice;
};
// A time of 0 ends the list, since strtoll gives 0 at the end of the text. `list` moves on after a
// whole pair has been read.
std::optional<former_choice> next_in(const char*& list) {
  char* behind = nullptr;
  const amount until = std::strtoll(list, &behind, 10);
  if (!until) return {};
  const amount choice = std::strtoll(behind, &behind, 10);
  list = behind;
  return former_choice{until, choice};
}

const char* former_methods(const record_buffer* system_defaults) {
  return occ_text(system_defaults, defaults::text::settings, settings::former_costings);
}
const char* former_rules(const record_buffer* item) {
  return occ_text(item, inventory::text::former_costings, 1);
}

// The limit is inclusive. With "100 1 200 3" a time of 100 gives 1, 101 gives 3 and 201 gives
// `now`.
amount chosen_at(amount time, const char* former, amount now) {
  while (const auto f = next_in(former))
    if (time <= f->until) return f->choice;
  return now;
}

amount method_now(const record_buffer* system_defaults) {
  return text_to_int64(occ_text(system_defaults, defaults::text::settings, settings::costing));
}

std::string with_former(const std::string& list, amount choice) {
  amount time = 0;
  all_or_nothing(0, [&] { return (time = time_of_arrival()) != 0; });  // what is filed next comes behind it
  return list + (list.empty() ? "" : " ") + std::to_string(time) + ' ' + std::to_string(choice);
}

bool has_documents(int database) {
  return std::ranges::any_of(std::array{T_INVOICE, T_VB, T_JN}, [&](table_slot slot) {
    const int table = get_global_record()->tables[slot][database].number;
    return table && mlfirst(database, table);
  });
}
}

std::uint32_t costing_rule(const record_buffer* system_defaults) {
  // The method's number is the index, and 0 and 1 both mean oldest first.
  constexpr std::uint32_t rules[] = {stock_rule::oldest_first,      stock_rule::oldest_first,
                                     stock_rule::newest_first,      stock_rule::average_cost,
                                     stock_rule::standard_removals, stock_rule::standard_cost};
  const auto method = static_cast<std::size_t>(
      chosen_at(time_of_document(), former_methods(system_defaults), method_now(system_defaults)));
  // A negative number turns into a huge one as size_t, so this one test sends it to method 0 too.
  return rules[method < std::size(rules) ? method : 0];
}

std::uint32_t rules_of(const record_buffer* item) {
  const auto flags = static_cast<std::uint32_t>(fixed_int(item, inventory::fixed::flags));
  const amount own = chosen_at(time_of_document(), former_rules(item), flags & costing_flags);
  // Just the costing bits come from the past; the item's other flags are those of today.
  return (flags & ~costing_flags) | static_cast<std::uint32_t>(own);
}

bool choose_costing(int database, int method) {
  record_ptr company(rconel(database, defaults::record));
  if (!company) return false;
  const amount before = method_now(company.get());
  if (before == method) return true;
  const auto put = [&](int place, const std::string& text) {
    occ_put_text2(company.get(), defaults::text::settings, place, text.c_str());
  };
  if (has_documents(company->database))  // a new company has none that would go on by the former
    put(settings::former_costings,
        with_former(text_in(company.get(), defaults::text::settings, settings::former_costings), before));
  put(settings::costing, std::to_string(method));
  return rcwrtd(database, company) != 0;
}

void keep_former_rule(const record_buffer* stored, record_buffer* item) {
  const auto rule = [](const record_buffer* r) {
    return fixed_int(r, inventory::fixed::flags) & costing_flags;
  };
  // A new item has no former rule, and a change of other flags doesn't lengthen the list.
  if (!stored || rule(stored) == rule(item)) return;
  constexpr int list = inventory::text::former_costings;
  occ_put_text(item, list, 1, with_former(text_in(item, list), rule(stored)).c_str());
}
}
