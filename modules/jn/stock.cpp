// The stock that an entry moves, and the jobs that it is for.
#include <set>

#include "alerts/alerts.h"
#include "jn.h"
#include "modules/document/told_costs.h"
#include "tables/inventory.h"
#include "tables/job.h"
#include "tables/tj.h"

namespace {

struct stock_line {
  stock_line(mlDMA chosen, const marks& with) : item(chosen), of(with) {}
  stock_line(const record_buffer* entry, int line)
      : item(occ_value(entry, jn::value::item, line)),
        of{occ_value(entry, jn::value::serial, line), occ_value(entry, jn::value::lot, line),
           occ_value(entry, jn::value::location, line)},
        taken(text_in(entry, jn::text::taken, line)) {}
  mlDMA item;
  marks of;
  std::string taken;  // from which stock entries
};

// `posted`: the cents by which the stock's value changes; null: what the stock itself says. Gives the unit
// cost; below 0: the item is gone.
amount move(const document_block& b, stock_line& l, amount quantity, amount* posted) {
  amount unit_cost = 0;
  const std::uint32_t rule =
      costing_rule(b) | stock_rule::whole_kit | (posted ? stock_rule::posted_value : 0);
  const mlDMA moved = invmod(rule, &l.item, &l.of.serial, &l.of.lot, &l.of.location, &quantity, nullptr,
                             nullptr, &unit_cost, posted, nullptr, 0, &l.taken);
  return moved || current_pws()->has(flag::cost_inquiry) ? unit_cost : -1;
}

// What the item of a line had cost before that has set another cost.
told_cost former_cost(const record_buffer* entry, int line) {
  return {text_in(entry, jn::text::former_cost, line), occ_value(entry, jn::value::former_teller, line)};
}

told_cost put_standard_cost(const filing& f, mlDMA address, amount unit_cost) {
  const document_block& b = f.notes;
  told_cost former;
  record_ptr item = lock_of(b.database, T_ITEM, address);
  if (!item || (costing_rule(b) | fixed_int(item.get(), inventory::fixed::flags)) & stock_rule::standard_cost)
    return former;
  const amount known = fixed_int(item.get(), inventory::fixed::standard_cost);
  if (known != unit_cost) former.cost = std::to_string(known);
  former.teller = teller_of(item.get());
  put_fixed_int(item.get(), inventory::fixed::standard_cost, unit_cost);
  occ_put_value(item.get(), inventory::value::cost_told_by, 1, f.address);
  rcwrtd(b.database, item);
  return former;
}

// The line of the stored version that has set the item's cost; 0: none.
int line_with_cost(const record_buffer* before, mlDMA item) {
  const column former(before, jn::text::former_cost);
  int line = former.lines();
  while (line && (former[line].empty() || occ_value(before, jn::value::item, line) != item)) --line;
  return line;
}

// The screen doesn't tell any more whether the stored version has set costs. It does so again, unless
// somebody else has set one since. By now the item costs what it did before.
bool sets_cost_again(const filing& f, mlDMA address) {
  const int line = line_with_cost(f.old_record.get(), address);
  const record_ptr item = read_of(f.notes.database, T_ITEM, address);
  if (!line || !item) return false;
  const told_cost former = former_cost(f.old_record.get(), line);
  const mlDMA told_by = teller_of(item.get());
  const bool former_is_gone = !told_by && former.teller;
  return former_is_gone ||
         ((told_by == former.teller || told_by == f.address) &&
          fixed_int(item.get(), inventory::fixed::standard_cost) == text_to_int64(former.cost.c_str()));
}

bool is_on_screen(const filing& f, mlDMA item) {
  const field at = entry_of(f.notes).at.item.in(f.screen.get());
  int line = f.screen ? at.lines() : 0;
  while (line && at.link(line) != item) --line;
  return line;
}

void take_costs_back(const filing& f) {
  const record_buffer* entry = f.old_record.get();
  const column quantities(entry, jn::text::quantity), postings(entry, jn::text::line_posting),
      amounts(f.journal.get(), tj::text::amount);
  for (int line = quantities.lines(); line; --line) {
    const mlDMA address = occ_value(entry, jn::value::item, line);
    const told_cost former = former_cost(entry, line);
    if (quantities.number(line) <= 0 || (former.cost.empty() && !former.teller)) continue;
    record_ptr item = lock_of(f.notes.database, T_ITEM, address);
    if (!item) continue;
    if (teller_of(item.get()) != f.address) {
      if (!is_on_screen(f, address)) correct_later_cost(item.get(), {"", f.address}, former);
      continue;
    }
    const amount posted = amounts.number(static_cast<int>(postings.number(line)));
    const bool typed_since =
        !has_cost_from(f.address, item.get(), unit_cost_of(posted, quantities.number(line)));
    if (!former.cost.empty() && !typed_since)
      put_fixed_int(item.get(), inventory::fixed::standard_cost, text_to_int64(former.cost.c_str()));
    occ_put_value(item.get(), inventory::value::cost_told_by, 1, former.teller);
    rcwrtd(f.notes.database, item);
  }
}

// Somebody has set it since. What he would bring back is what this entry says now, unless it shall set costs
// no longer.
told_cost correct_cost(const filing& f, mlDMA address, amount unit_cost, bool no_longer) {
  const int before = line_with_cost(f.old_record.get(), address);
  const record_ptr item = before ? read_of(f.notes.database, T_ITEM, address) : nullptr;
  if (!item) return {};
  const told_cost former = former_cost(f.old_record.get(), before);
  if (no_longer) {
    correct_later_cost(item.get(), {"", f.address}, former);
    return {};
  }
  correct_later_cost(item.get(), f.unvoiding ? former : told_cost{"", f.address},
                     {std::to_string(unit_cost), f.address});
  return former;
}

// What goods that a line moves are worth: cents, signed as the quantity.
amount value_of(const document_block& b, stock_line l, amount quantity) {
  const flag_scope only_asked(current_pws(), flag::cost_inquiry);
  return scaled_product(quantity, move(b, l, quantity, nullptr), per_cent);
}

// A line that is filed again gets first what its stored version took out of the stock.
void prefer_stored(stock_line& l, amount quantity, const record_buffer* stored, int line) {
  if (!stored || quantity > 0 || number_in(stored, jn::text::quantity, line) > 0) return;
  const stock_line before(stored, line);
  if (before.item == l.item && before.of == l.of) l.taken = before.taken;
}

void take_back(const document_block& b, const record_buffer* entry, const record_buffer* journal) {
  const column quantities(entry, jn::text::quantity), postings(entry, jn::text::line_posting),
      amounts(journal, tj::text::amount);
  for (int line = 1; line <= quantities.lines(); ++line) {
    stock_line l(entry, line);
    amount posted = -amounts.number(static_cast<int>(postings.number(line)));
    if (const amount quantity = quantities.number(line); quantity && l.item) move(b, l, -quantity, &posted);
  }
}

// The item is in a stored entry that counts, so its stock isn't yet what a change of it will find.
bool has_moved(const document_block& b, mlDMA item) {
  if (!b.stored_tj || fixed_int(b.working_record, jn::fixed::flags) & jn::flags::voided) return false;
  for (int line = occ_count_values(b.working_record, jn::value::item); line; --line)
    if (occ_value(b.working_record, jn::value::item, line) == item) return true;
  return false;
}

}

// As filing will find the stock: without what the stored entry has moved, but after the lines above. That is
// tried, and undone; nobody is waited for.
amount value_of_stock(const jn_block& b, mlDMA item, const marks& of, amount quantity, int line) {
  stock_line l(item, of);
  amount value = value_of(b, l, quantity);
  const bool moved = has_moved(b, item);
  int above = line - 1;
  while (above && b.at.item.link(above) != item) --above;
  if (!moved && !above) return value;
  prefer_stored(l, quantity, b.working_record, line);
  const flag_scope no_wait(current_pws(), flag::lock_test_only);
  all_or_nothing(b.database, [&] {
    if (moved) take_back(b, b.working_record, b.stored_tj);
    for (int n = 1; n <= above; ++n) {
      if (b.at.item.link(n) != item) continue;
      stock_line other(item, marks_of(b, n));
      const amount count = quantity_of(b.at, n);
      amount posted = debit_of(b.at, n);
      prefer_stored(other, count, b.working_record, n);
      if (count) move(b, other, count, count > 0 ? &posted : nullptr);
    }
    value = value_of(b, l, quantity);
    return false;
  });
  return value;
}

// Goods that go out at what the stock says come from its oldest entries, or whichever the company uses first.
// At any other value they leave a shortage, which the next movement settles.
bool move_stock(const filing& f, const column& postings, const std::vector<posting_line>& lines) {
  const jn_block& b = entry_of(f.notes);
  const record_buffer* entry = f.record.get();
  const column quantities(entry, jn::text::quantity);
  column taken, former_costs;
  const std::string answer = b.at.updates_cost.in(f.screen.get()).text();
  const bool sets_cost = answer.starts_with('Y'), no_longer = !sets_cost && *answer.c_str() != b.shown_answer;
  for (int line = 1; line <= quantities.lines(); ++line) {
    const amount quantity = quantities.number(line);
    stock_line l(entry, line);
    if (!quantity || !l.item) continue;
    prefer_stored(l, quantity, f.old_record.get(), line);
    const auto posting = static_cast<std::size_t>(postings.number(line));
    amount posted = posting ? lines[posting - 1].amount : 0;
    if (posted && (posted < 0) != (quantity < 0)) {
      const std::string why =
          "What comes in is a debit, what goes out a credit: see line " + std::to_string(line);
      show_alert(alert::plain, why.c_str());
      return false;
    }
    const bool as_stock_says = quantity < 0 && value_of(b, l, quantity) == posted;
    if (move(b, l, quantity, as_stock_says ? nullptr : &posted) < 0) {
      const std::string why = "The item of line " + std::to_string(line) + " is no longer on file.";
      show_alert(alert::plain, why.c_str());
      return false;
    }
    taken.put(line, l.taken);
    if (quantity < 0) continue;
    const amount unit_cost = unit_cost_of(posted, quantity);
    const bool sets = sets_cost || (!no_longer && sets_cost_again(f, l.item));
    const told_cost former =
        sets ? put_standard_cost(f, l.item, unit_cost) : correct_cost(f, l.item, unit_cost, no_longer);
    former_costs.put(line, former.cost);
    if (former.teller) occ_put_value(f.record.get(), jn::value::former_teller, line, former.teller);
  }
  taken.put_into(f.record.get(), jn::text::taken);
  former_costs.put_into(f.record.get(), jn::text::former_cost);
  return true;
}

void take_stock_back(const filing& f) {
  take_back(f.notes, f.old_record.get(), f.journal.get());
  take_costs_back(f);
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
