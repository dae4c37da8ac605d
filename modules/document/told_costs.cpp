#include "told_costs.h"

#include <algorithm>
#include <set>

#include "pws.h"
#include "tables/jn.h"
#include "tables/tj.h"
#include "tables/vb.h"

namespace {

struct told_in {
  table_slot table;
  int item, former_cost, former_teller;
};
constexpr told_in tellers[] = {
    {T_VB, vb::value::item, vb::text::former_cost, vb::value::former_teller},
    {T_JN, jn::value::item, jn::text::former_cost, jn::value::former_teller},
};

// The line that has told the item's cost, after another document if there was one. 0: it isn't on it.
int telling_line(const record_buffer* document, const told_in& in, mlDMA item) {
  int first = 0;
  for (int line = occ_count_values(document, in.item); line; --line) {
    const mlDMA former = occ_value(document, in.former_teller, line);
    if (occ_value(document, in.item, line) != item || former == head_of(document)->address) continue;
    if (former) return line;
    first = line;
  }
  return first;
}

struct told_place {
  const told_in* in;
  int line;  // 0: this document doesn't tell the item's cost
};
told_place place_of(const record_buffer* document, mlDMA item) {
  const auto in = std::ranges::find_if(tellers, [&](auto& t) { return belongs_to(document, t.table); });
  return {in, in == std::end(tellers) ? 0 : telling_line(document, *in, item)};
}

told_cost former_on(const record_buffer* document, const told_in& in, int line) {
  return {text_in(document, in.former_cost, line), occ_value(document, in.former_teller, line)};
}
}

// Nobody waits for whoever is changing that document just now.
told_cost replace_former_cost(const record_buffer* item,
                              const std::function<bool(const told_cost& former)>& is_wanted,
                              const told_cost& now) {
  const int db = item->database;
  const flag_scope no_waiting(current_pws(), flag::lock_test_only);
  std::string cost = std::to_string(fixed_int(item, inventory::fixed::standard_cost));
  std::set<mlDMA> seen{0};
  for (mlDMA at = teller_of(item); seen.insert(at).second;) {
    const record_ptr later(rcred(db, at));
    const auto [in, line] = place_of(later.get(), head_of(item)->address);
    if (!line) return {};
    const told_cost former = former_on(later.get(), *in, line);
    if (!former.cost.empty()) cost = former.cost;
    if (!is_wanted(former)) {
      at = former.teller;
      continue;
    }
    record_ptr r = lock_of(db, in->table, at);
    if (!r) return {};
    if (!now.cost.empty()) occ_put_text2(r.get(), in->former_cost, line, now.cost.c_str());
    occ_put_value(r.get(), in->former_teller, line, now.teller);
    rcwrtd(db, r);
    return {cost, former.teller};
  }
  return {};
}

void correct_later_cost(const record_buffer* item, const told_cost& before, const told_cost& now) {
  replace_former_cost(
      item,
      [&](const told_cost& former) {
        return former.teller == before.teller && (before.cost.empty() || former.cost == before.cost);
      },
      now);
}

told_cost still_told(const record_buffer* item, told_cost former) {
  std::set<mlDMA> seen{0};
  while (seen.insert(former.teller).second) {
    const record_ptr before(rcred(item->database, former.teller));
    const auto [in, line] = place_of(before.get(), head_of(item)->address);
    const record_ptr journal = line ? journal_of(before.get()) : nullptr;
    if (!journal || !(fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided)) break;
    const told_cost own = former_on(before.get(), *in, line);
    former = {own.cost.empty() ? former.cost : own.cost, own.teller};
  }
  return former;
}
