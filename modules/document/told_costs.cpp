#include "told_costs.h"

#include <algorithm>
#include <set>

#include "pws.h"
#include "tables/jn.h"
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

}

// From the last who has told it back to the one who did so next after the document. Nobody waits for whoever
// is changing that one just now.
void correct_later_cost(const record_buffer* item, const told_cost& before, const told_cost& now) {
  const int db = item->database;
  const flag_scope no_waiting(current_pws(), flag::lock_test_only);
  std::set<mlDMA> seen{0};
  for (mlDMA at = teller_of(item); seen.insert(at).second;) {
    const record_ptr later(rcred(db, at));
    const auto in = std::ranges::find_if(tellers, [&](auto& t) { return belongs_to(later.get(), t.table); });
    const int line = in == std::end(tellers) ? 0 : telling_line(later.get(), *in, head_of(item)->address);
    if (!line) return;
    at = occ_value(later.get(), in->former_teller, line);
    if (at != before.teller) continue;
    if (!before.cost.empty() && text_in(later.get(), in->former_cost, line) != before.cost) return;
    record_ptr r = lock_of(db, in->table, head_of(later.get())->address);
    if (!r) return;
    if (!now.cost.empty()) occ_put_text2(r.get(), in->former_cost, line, now.cost.c_str());
    occ_put_value(r.get(), in->former_teller, line, now.teller);
    rcwrtd(db, r);
    return;
  }
}
