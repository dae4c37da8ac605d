#include "told_costs.h"

#include <algorithm>
#include <set>

#include "get/margin_prices.h"
#include "lines.h"
#include "tables/jn.h"
#include "tables/tj.h"
#include "tables/vb.h"

namespace {

using telling = told_costs::telling;
constexpr std::ptrdiff_t most_tellings = 16;  // an item lists no more, however often it is bought

// Items from before they listed that ------------------------------------------------------------------------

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

bool is_voided(const record_buffer* document) {
  return fixed_int(journal_of(document).get(), tj::fixed::flags) & tj::flags::voided;
}

// The oldest bills don't tell who had told the cost before them: the one with the number before.
mlDMA bill_before(int db, const record_buffer* bill, mlDMA item) {
  constexpr int most_looked_at = 100;  // of those that are due last
  const auto number_of = [](const record_buffer* r) {
    return num_docno_to_long(text_in(r, vb::text::number).c_str());
  };
  index_cursor bills(db, get::index_in(T_VB, vb::index::item));
  record_ptr best;
  mlDMA at = bills.is(item).last();
  for (int n = 0; at && n < most_looked_at; at = bills.previous(), ++n)
    if (record_ptr r(rcred(db, at));
        r && number_of(r.get()) < number_of(bill) && (!best || number_of(r.get()) > number_of(best.get())))
      best = std::move(r);
  return best ? head_of(best.get())->address : 0;
}

// Each document kept with its line what the item had cost before, and who had told that.
std::vector<telling> told_by_documents(const record_buffer* item) {
  const int db = item->database;
  const mlDMA address = head_of(item)->address;
  std::vector<telling> all;
  std::string cost = std::to_string(fixed_int(item, inventory::fixed::standard_cost));
  std::set<mlDMA> seen{0};
  for (mlDMA at = teller_of(item); std::ssize(all) + 1 < most_tellings && seen.insert(at).second;) {
    const record_ptr document(rcred(db, at));
    const auto in =
        std::ranges::find_if(tellers, [&](auto& t) { return belongs_to(document.get(), t.table); });
    const int line = in == std::end(tellers) ? 0 : telling_line(document.get(), *in, address);
    if (!line) break;
    all.push_back({is_voided(document.get()) ? "" : cost, at});
    const std::string former = text_in(document.get(), in->former_cost, line);
    if (!former.empty()) cost = former;
    at = occ_value(document.get(), in->former_teller, line);
    if (!at && in->table == T_VB) at = bill_before(db, document.get(), address);
  }
  all.push_back({cost, 0});
  return all;
}

amount arrival_of(const record_buffer* document) {
  if (!document) return 0;
  return number_in(document, belongs_to(document, T_VB) ? vb::text::arrived : jn::text::arrived);
}

// The list --------------------------------------------------------------------------------------------------

// Each document is followed by what it says. Costs are odd numbers there, which no address is. They may be
// negative: returns for more than the goods had cost leave such a one.
mlDMA packed(const std::string& cost) {
  return cost.empty() ? 1 : static_cast<mlDMA>(text_to_int64(cost.c_str())) * 4 + 3;
}
std::string unpacked(mlDMA value) {
  return value == 1 ? "" : std::to_string(static_cast<std::int64_t>(value) >> 2);
}

constexpr int list = inventory::value::cost_told_by;

std::vector<telling> listed_in(const record_buffer* item) {
  const int values = occ_count_values(item, list);
  if (values < 2) return told_by_documents(item);
  std::vector<telling> all;
  for (int n = 1; n < values; n += 2)
    all.push_back({unpacked(occ_value(item, list, n + 1)), occ_value(item, list, n)});
  return all;
}

// Without a document the item's own cost says it all.
void put_list(record_buffer* item, const std::vector<telling>& all) {
  occ_put_value(item, list, 0, 0);
  if (all.size() == 1) return;
  for (int n = 1; const telling& t : all) {
    occ_put_value(item, list, n++, t.by);
    occ_put_value(item, list, n++, packed(t.cost));
  }
}

auto place_of(std::vector<telling>& all, mlDMA document) {
  return std::ranges::find(all, document, &telling::by);
}

}

bool told_costs::has(mlDMA document) const {
  return std::ranges::find(all, document, &telling::by) != all.end();
}

void told_costs::change(mlDMA document, amount cost) {
  if (const auto own = place_of(all, document); own != all.end())
    own->cost = cost ? std::to_string(cost) : "";
}

void told_costs::forget(mlDMA document) {
  if (const auto own = place_of(all, document); own != all.end()) all.erase(own);
}

void told_costs::add(mlDMA document, amount cost, const std::function<bool(mlDMA)>& is_later) {
  forget(document);
  if (!cost) return;
  auto place = all.begin();
  for (auto at = place; is_later && at != all.end(); ++at)
    if (at->by && is_later(at->by)) place = at + 1;
  const bool is_too_old = std::ssize(all) >= most_tellings && place + 1 == all.end();
  if (is_too_old) return;
  all.insert(place, {std::to_string(cost), document});
  while (std::ssize(all) > most_tellings) {
    const auto oldest = all.end() - 2;  // what it says is what the item had cost before all that are listed
    if (!oldest->cost.empty()) all.back().cost = oldest->cost;
    all.erase(oldest);
  }
}

void told_costs::type(amount cost) {
  if (all.front().by) all.insert(all.begin(), telling{});
  all.front().cost = std::to_string(cost);
}

amount told_costs::cost() const {
  const auto says = std::ranges::find_if(all, [](const telling& t) { return !t.cost.empty(); });
  return says == all.end() ? 0 : text_to_int64(says->cost.c_str());
}

void change_told_costs(const document_block& b, mlDMA address, const amount* known,
                       const std::function<void(told_costs&)>& change) {
  record_ptr item = read_of(b.database, T_ITEM, address);
  if (!item || (costing_rule(b) | fixed_int(item.get(), inventory::fixed::flags)) & stock_rule::standard_cost)
    return;
  const amount was = known ? *known : fixed_int(item.get(), inventory::fixed::standard_cost);
  put_fixed_int(item.get(), inventory::fixed::standard_cost, was);
  // A refiled document keeps nothing of what older items look for in it: the item lists that from now on.
  const bool is_older = occ_count_values(item.get(), list) == 1;
  told_costs costs{listed_in(item.get())};
  if (costs.cost() != was) costs.type(was);
  const std::vector<telling> before = costs.all;
  change(costs);
  if (!known && !is_older && costs.all == before) return;
  item = lock_of(b.database, T_ITEM, address);
  if (!item) return;
  put_fixed_int(item.get(), inventory::fixed::standard_cost, costs.cost());
  follow_cost_with_prices(item.get(), costs.cost());
  put_list(item.get(), costs.all);
  rcwrtd(b.database, item);
}

// A cost that somebody has typed since counts: nothing tells when that was.
amount cost_at(int db, mlDMA address, amount arrival) {
  const record_ptr item = read_of(db, T_ITEM, address);
  const amount now = fixed_int(item.get(), inventory::fixed::standard_cost);
  told_costs costs{listed_in(item.get())};
  if (costs.cost() != now) return now;
  std::erase_if(costs.all, [&](const telling& t) {
    return t.by && arrival_of(record_ptr(rcred(db, t.by)).get()) > arrival;
  });
  return costs.cost();
}

void take_told_cost_back(const filing& f, mlDMA item, undo why) {
  change_told_costs(f.notes, item, nullptr, [&](told_costs& costs) {
    why == undo::void_it ? costs.change(f.address, 0) : costs.forget(f.address);
  });
}
