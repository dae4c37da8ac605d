// The stock that an entry moves, and the jobs that it is for.
#include <set>

#include "alerts/alerts.h"
#include "jn.h"
#include "tables/inventory.h"
#include "tables/job.h"
#include "tables/tj.h"

namespace {

struct stock_line {
  stock_line(const record_buffer* entry, int line)
      : item(occ_value(entry, jn::value::item, line)),
        of{occ_value(entry, jn::value::serial, line), occ_value(entry, jn::value::lot, line),
           occ_value(entry, jn::value::location, line)} {}
  mlDMA item;
  marks of;
};

// `posted`: the cents by which the stock's value changes; null: what the stock itself says. Gives the unit
// cost; below 0: the item is gone.
amount move(const document_block& b, stock_line l, amount quantity, amount* posted) {
  amount unit_cost = 0;
  const std::uint32_t rule = costing_rule(b) | (posted ? stock_rule::posted_value : 0);
  const mlDMA moved = invmod(rule, &l.item, &l.of.serial, &l.of.lot, &l.of.location, &quantity, nullptr,
                             nullptr, &unit_cost, posted, nullptr, 0);
  return moved || current_pws()->has(flag::cost_inquiry) ? unit_cost : -1;
}

void put_standard_cost(const document_block& b, mlDMA address, amount unit_cost) {
  record_ptr item = lock_of(b.database, T_ITEM, address);
  if (!item || (costing_rule(b) | fixed_int(item.get(), inventory::fixed::flags)) & stock_rule::standard_cost)
    return;
  put_fixed_int(item.get(), inventory::fixed::standard_cost, unit_cost);
  rcwrtd(b.database, item);
}

}

amount value_of_stock(const document_block& b, mlDMA item, const marks& of, amount quantity) {
  const flag_scope only_asked(current_pws(), flag::cost_inquiry);
  stock_line l(nullptr, 1);
  l.item = item;
  l.of = of;
  return scaled_product(quantity, move(b, l, quantity, nullptr), per_cent);
}

// Goods that go out at what the stock says come from its oldest entries, or whichever the company uses first.
// At any other value they leave a shortage, which the next movement settles.
bool move_stock(const filing& f, const column& postings, const std::vector<posting_line>& lines) {
  const jn_block& b = entry_of(f.notes);
  const record_buffer* entry = f.record.get();
  const column quantities(entry, jn::text::quantity);
  const bool sets_cost = b.at.updates_cost.in(f.screen.get()).text().starts_with('Y');
  for (int line = 1; line <= quantities.lines(); ++line) {
    const amount quantity = quantities.number(line);
    const stock_line l(entry, line);
    if (!quantity || !l.item) continue;
    const auto posting = static_cast<std::size_t>(postings.number(line));
    amount posted = posting ? lines[posting - 1].amount : 0;
    const bool as_stock_says = quantity < 0 && value_of_stock(b, l.item, l.of, quantity) == posted;
    if (move(b, l, quantity, as_stock_says ? nullptr : &posted) < 0) {
      const std::string why = "The item of line " + std::to_string(line) + " is no longer on file.";
      show_alert(alert::plain, why.c_str());
      return false;
    }
    if (sets_cost && quantity > 0) put_standard_cost(b, l.item, unit_cost_of(posted, quantity));
  }
  return true;
}

void take_stock_back(const filing& f) {
  const record_buffer* entry = f.old_record.get();
  const column quantities(entry, jn::text::quantity), postings(entry, jn::text::line_posting),
      amounts(f.journal.get(), tj::text::amount);
  for (int line = 1; line <= quantities.lines(); ++line) {
    const stock_line l(entry, line);
    amount posted = -amounts.number(static_cast<int>(postings.number(line)));
    if (const amount quantity = quantities.number(line); quantity && l.item)
      move(f.notes, l, -quantity, &posted);
  }
}

void forget_jobs(const filing& f) {
  std::set<mlDMA> jobs;
  for (int n = occ_count_values(f.journal.get(), tj::value::job); n; --n)
    jobs.insert(occ_value(f.journal.get(), tj::value::job, n));
  for (const mlDMA address : jobs)
    if (record_ptr job = lock_of(f.notes.database, T_JOB, address);
        job && remove_link(job.get(), job::value::entries, f.address))
      rcwrtd(f.notes.database, job);
}
