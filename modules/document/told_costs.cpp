#include "told_costs.h"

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

// The line that has told the item's cost after another document; 0: none.
int telling_line(const record_buffer* document, const told_in& in, mlDMA item) {
  int line = occ_count_values(document, in.former_teller);
  const auto tells = [&] {
    const mlDMA former = occ_value(document, in.former_teller, line);
    return former && former != head_of(document)->address && occ_value(document, in.item, line) == item;
  };
  while (line && !tells()) --line;
  return line;
}

}

// From the last who has told it back to the one who did so next after the document. Nobody waits for whoever
// is changing that one just now.
void correct_later_cost(mlDMA document, const record_buffer* item, const std::string& cost, mlDMA teller) {
  const int db = item->database;
  const flag_scope no_waiting(current_pws(), flag::lock_test_only);
  std::set<mlDMA> seen{0};
  for (mlDMA at = teller_of(item); seen.insert(at).second;) {
    const record_ptr later(rcred(db, at));
    for (const told_in& in : tellers) {
      if (!belongs_to(later.get(), in.table)) continue;
      const int line = telling_line(later.get(), in, head_of(item)->address);
      const mlDMA former = line ? occ_value(later.get(), in.former_teller, line) : 0;
      if (former == document) {
        record_ptr r = lock_of(db, in.table, at);
        if (!r) return;
        if (!cost.empty()) occ_put_text2(r.get(), in.former_cost, line, cost.c_str());
        occ_put_value(r.get(), in.former_teller, line, teller);
        rcwrtd(db, r);
        return;
      }
      at = former;
      break;
    }
  }
}
