#include "movers.h"

#include "get/common.h"
#include "records.h"
#include "tables/tj.h"

// A year has many thousands of payments and paychecks, too.
static bool moves_goods(std::uint64_t kind) {
  return kind == tj::kind::sales_invoice || kind == tj::kind::purchase_invoice || kind == tj::kind::entry;
}

// A buffer for each of a year's records would take as long as reading them.
static const record_buffer* look_at(int db, mlDMA address) {
  current_pws()->raise(flag::reuse_buffer);
  return rcred(db, address);
}

void for_movers_back(int db, int first_day, int last_day,
                     const std::function<bool(std::uint16_t, const record_buffer*)>& each) {
  constexpr int date_segment = 1, kind_segment = 2;
  const index_handle index = get::index_in(T_TJ, tj::index::date);
  index_cursor by_date(db, index);
  for (mlDMA at = by_date.from(last_day).last(); at; at = by_date.previous()) {
    const auto day = static_cast<std::uint16_t>(get::number_in_key(index, by_date.key, date_segment));
    if (day < first_day) return;
    if (!moves_goods(get::number_in_key(index, by_date.key, kind_segment))) continue;
    const record_buffer* const journal = look_at(db, at);
    if (fixed_int(journal, tj::fixed::flags) & (tj::flags::voided | tj::flags::second)) continue;
    if (!each(day, look_at(db, occ_value(journal, tj::value::document, 1)))) return;
  }
}
