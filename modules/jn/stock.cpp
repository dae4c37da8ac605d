// The stock that an entry moves, and the jobs that it is for.
#include <algorithm>
#include <map>
#include <numeric>
#include <set>

#include "alerts/alerts.h"
#include "jn.h"
#include "modules/document/arrival.h"
#include "modules/document/settling.h"
#include "modules/document/told_costs.h"
#include "modules/document/typed.h"
#include "modules/following/as_then.h"
#include "modules/following/carried_goods.h"
#include "modules/following/followers.h"
#include "modules/following/job_costs.h"
#include "modules/following/refiled_lines.h"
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

// Costs -----------------------------------------------------------------------------------------------------

std::set<mlDMA> items_taken_in(const record_buffer* entry) {
  const column quantities(entry, jn::text::quantity);
  std::set<mlDMA> items;
  for (int line = quantities.lines(); line; --line)
    if (quantities.number(line) > 0) items.insert(occ_value(entry, jn::value::item, line));
  items.erase(0);
  return items;
}

// Whether what comes in sets costs: somebody has answered otherwise than the stored entry.
bool answers_anew(const filing& f) {
  const jn_block& b = entry_of(f.notes);
  return *b.at.updates_cost.in(f.screen.get()).text().c_str() != b.shown_answer;
}

// `costs`: of a unit of all goods that come in. An item that has had no cost gets it in any case, else what
// is returned or found later would be worth nothing. A stored entry that has set costs does so again, unless
// somebody answers otherwise; but not over what has been told since, where its item was wrong.
void tell_costs(const filing& f, const std::map<mlDMA, amount>& costs) {
  const jn_block& b = entry_of(f.notes);
  const bool sets = b.at.updates_cost.in(f.screen.get()).text().starts_with('Y'),
             is_new_answer = answers_anew(f);
  const amount arrival = f.refiling() ? number_in(f.old_record.get(), jn::text::arrived) : 0;
  const auto is_later = [&](const told_costs::telling& other) {
    return f.refiling() && !is_new_answer && has_told_since(b.database, arrival, other);
  };
  for (const auto& [item, cost] : costs)
    change_told_costs(b, item, nullptr, [&, cost = cost](told_costs& told) {
      bool has_told = f.refiling() && told.has(f.address);
      if (has_told && !sets && is_new_answer) {
        told.forget(f.address);
        has_told = false;
      }
      if ((sets && (is_new_answer || !has_told)) || (!has_told && !told.cost()))
        told.add(f.address, cost, is_later);
      else if (has_told)
        told.change(f.address, cost);
    });
  for (const mlDMA item : items_taken_in(f.old_record.get()))
    if (!costs.contains(item)) take_told_cost_back(f, item, undo::remove);
  if (b.at.updates_cost) occ_put_text(f.record.get(), jn::text::sets_costs, 1, sets ? "Y" : "N");
}

}

// Older entries haven't kept the answer, and had told costs only where it was yes.
void show_whether_costs_were_set(const jn_block& b) {
  const std::set<mlDMA> items = items_taken_in(b.working_record);
  const std::string answer = text_in(b.working_record, jn::text::sets_costs);
  const bool has_set = std::ranges::any_of(items, [&](mlDMA item) {
    return told_costs_of(read_of(b.database, T_ITEM, item).get()).has(b.doc_address);
  });
  if (!items.empty()) b.at.updates_cost.put((answer.empty() ? has_set : answer == "Y") ? "Y" : "");
}

namespace {

// What goods that a line moves are worth: cents, signed as the quantity.
amount value_of(const document_block& b, stock_line l, amount quantity) {
  const flag_scope only_asked(current_pws(), flag::cost_inquiry);
  return scaled_product(quantity, move(b, l, quantity, nullptr), units_in_cent);
}

// Gives the unit cost, as `move` does. `arrival`: when the entry was filed first. `moved`: what its other
// lines have.
amount move_line(const filing& f, stock_line& l, amount quantity, amount arrival, int line, amount* posted,
                 const column& moved = {}) {
  l.taken = quantity < 0 ? get::text_of_corrected(arrival, line)
                         : place_of_carried(place_in_stock(f, arrival, jn::text::taken, line), f.record.get(),
                                            line, moved);
  const set_of_then as_moved(l.item, f.old_record.get(), line);
  return move(f.notes, l, quantity, posted);
}

// What the stored version has moved, and settled for its goods.
void take_back(const filing& f, const record_buffer* journal, const std::vector<bool>& staying = {}) {
  const record_buffer* const entry = f.old_record.get();
  take_back_settled(f, jn::text::settled);
  const column quantities(entry, jn::text::quantity), postings(entry, jn::text::line_posting),
      amounts(journal, tj::text::amount);
  for (int line = 1; line <= quantities.lines(); ++line) {
    if (line < std::ssize(staying) && staying[line]) continue;
    stock_line l(entry, line);
    amount posted = -amounts.number(static_cast<int>(postings.number(line)));
    if (const amount quantity = quantities.number(line); quantity && l.item)
      move(f.notes, l, -quantity, &posted);
  }
}

// The stored entry counts, and has moved some of these goods: their stock isn't yet what a change of it will
// find.
bool has_moved(const document_block& b, mlDMA item) {
  if (!b.stored_tj || fixed_int(b.working_record, jn::fixed::flags) & jn::flags::voided) return false;
  for (int line = occ_count_values(b.working_record, jn::value::item); line; --line)
    if (shares_goods(b, occ_value(b.working_record, jn::value::item, line), item)) return true;
  return false;
}

// As the screen has them, to the last one given.
void move_lines_with(const filing& f, mlDMA item, int last, amount arrival) {
  const jn_block& b = entry_of(f.notes);
  for (int line = 1; line <= last; ++line) {
    const amount quantity = quantity_of(b.at, line);
    if (!quantity || !shares_goods(b, b.at.item.link(line), item)) continue;
    stock_line l(b.at.item.link(line), marks_of(b, line));
    amount posted = debit_of(b.at, line);
    move_line(f, l, quantity, arrival, line, quantity > 0 ? &posted : nullptr);
  }
}
}

bool shares_goods(const document_block& b, mlDMA item, mlDMA other) {
  if (!item || !other || item == other) return item && item == other;
  std::set<mlDMA> pieces, others;
  add_pieces(b.database, item, pieces);
  add_pieces(b.database, other, others);
  return std::ranges::any_of(pieces, [&](mlDMA piece) { return others.contains(piece); });
}

bool comes_in_at_no_cost(const jn_block& b, int line) {
  const entry_fields& at = b.at;
  const bool is_valued = at.account.link(line);  // else the firm's books know of no stock
  if (b.screen->mode != entry_kind::stock_change || !is_valued || quantity_of(at, line) <= 0 ||
      debit_of(at, line) || is_typed(at.price, line) || current_pws()->has(flag::hide_amounts))
    return false;
  const record_ptr item = get::read(T_ITEM, at.item.link(line));
  return item && is_kept_in_stock(item.get());
}

bool lot_lacks_goods(const jn_block& b, int line) {
  const record_ptr item = get::read(T_ITEM, b.at.item.link(line));
  if (quantity_of(b.at, line) >= 0 || !has_flag(item, inventory::flags::mark_required)) return false;
  const marks of = marks_of(b, line);
  const mlDMA place = of.lot ? of.lot : of.location;
  const record_ptr r = get::read(T_AUX, place);
  if (!r) return false;
  amount left = mark_count(r.get());
  for (int n = b.at.item.lines(); n; --n)
    if (marks_of(b, n).has(place)) left += quantity_of(b.at, n);
  const column moved(b.working_record, jn::text::quantity);  // by the stored version
  for (int n = moved.lines(); n; --n)
    if (stock_line(b.working_record, n).of.has(place)) left -= moved.number(n);
  return left < 0;
}

// Goods that come in cost what was usual when the entry was filed first, whatever it has set their cost to
// itself. Others cost what they will when it is filed: without what the stored entry has moved, and without
// what others have moved since, but after the lines above. That is tried, and undone; nobody is waited for.
// Goods of a job that came after it had taken them cost it what they did: `later` gets that.
amount value_of_stock(const jn_block& b, mlDMA item, const marks& of, amount quantity, int line,
                      amount* later) {
  stock_line l(item, of);
  amount value = value_of(b, l, quantity);
  int above = quantity < 0 ? line - 1 : 0;
  while (above && !shares_goods(b, b.at.item.link(above), item)) --above;
  if (!b.doc_address && !above) return value;
  const flag_scope no_wait(current_pws(), flag::lock_test_only);
  all_or_nothing(b.database, [&] {
    const filing stored{
        .notes = b, .address = b.doc_address, .old_record = read_of(b.database, T_JN, b.doc_address)};
    std::set<mlDMA> pieces;
    add_pieces(b.database, item, pieces);
    if (quantity > 0) {
      change_told_costs(b, item, nullptr, [&](told_costs& told) { told.forget(b.doc_address); });
      const costs_of_then as_then(stored, pieces);
      const amount value_then = value_of(b, l, quantity);
      if (value_then) value = value_then;  // goods that are newer than the entry had no cost
      return false;
    }
    cost_followers gone(stored, pieces);
    const costs_of_then as_then(stored, pieces);
    if (has_moved(b, item)) take_back(stored, b.stored_tj);
    gone.start_anew();
    const amount arrival =
        b.doc_address ? number_in(b.working_record, jn::text::arrived) : get::time_of_arrival();
    move_lines_with(stored, item, above, arrival);
    l.taken = get::text_of_corrected(arrival, line);
    const set_of_then as_moved(item, stored.old_record.get(), line);
    value = value_of(b, l, quantity);
    if (!later || !b.doc_address) return false;
    move(b, l, quantity, nullptr);
    if (get::was_short(get::removal_in(l.taken)) && gone.follow()) *later = dearer_for_job(b, item, l.taken);
    return false;
  });
  return value;
}

// Who came later --------------------------------------------------------------------------------------------

namespace {

bool stored_version_stands(const filing& f) {
  return f.old_record && !(fixed_int(f.old_record.get(), jn::fixed::flags) & jn::flags::voided);
}

// With those of kits.
std::set<mlDMA> goods_on(const record_buffer* entry, int line) {
  std::set<mlDMA> all;
  const stock_line l(entry, line);
  if (!number_in(entry, jn::text::quantity, line)) return all;
  add_pieces(entry->database, l.item, all);
  for (const get::taken_goods& goods : get::removal_in(l.taken)) all.insert(goods.item);
  return all;
}

// What a line was short of when it was filed first has cost the account that balances the entry more since.
bool takes_shortages_elsewhere(const filing& f, const journal_entry& e) {
  const int before = balancing_posting(f.old_record.get()), now = balancing_posting(f.record.get());
  return before && now && account_of(e.lines[now - 1]) != posted_account(f.journal.get(), before);
}

refiled_lines lines_of_refiled(const filing& f, const column& postings, const journal_entry& e) {
  const record_buffer *const before = f.old_record.get(), *const now = f.record.get();
  const int last = occ_count(now, jn::text::quantity);
  std::vector<bool> unchanged(last + 1);
  if (!before) return {std::move(unchanged), {}};
  std::vector<std::set<mlDMA>> goods(std::max(last, occ_count(before, jn::text::quantity)) + 1);
  const column posted_before(before, jn::text::line_posting), amounts(f.journal.get(), tj::text::amount);
  const bool shortages_move = takes_shortages_elsewhere(f, e);
  const auto comes_from_elsewhere = [&](int line) {  // another account or centre, for whatever job
    const auto then = static_cast<int>(posted_before.number(line)),
               posting = static_cast<int>(postings.number(line));
    if (!then || !posting) return false;
    composite_account from = posted_account(f.journal.get(), then);
    from.job = e.lines[posting - 1].job;
    return from != account_of(e.lines[posting - 1]);
  };
  for (int line = 1; line < std::ssize(goods); ++line) {
    goods[line] = goods_on(before, line);
    if (line > last) continue;
    goods[line].merge(goods_on(now, line));
    const stock_line then(before, line), l(now, line);
    const auto posting = static_cast<int>(postings.number(line));
    const bool may_cost_otherwise = number_in(now, jn::text::quantity, line) > 0 && answers_anew(f);
    unchanged[line] =
        stored_version_stands(f) && !may_cost_otherwise &&
        !((shortages_move || comes_from_elsewhere(line)) && get::was_short(get::removal_in(then.taken))) &&
        then.item == l.item && then.of == l.of &&
        number_in(before, jn::text::quantity, line) == number_in(now, jn::text::quantity, line) &&
        amounts.number(static_cast<int>(posted_before.number(line))) ==
            (posting ? e.lines[posting - 1].amount : 0);
  }
  return lines_that_move(std::move(unchanged), goods);
}

struct moved_lines {
  amount arrival;
  column taken = {};
  beside_cost beside_costs = {};
  std::map<mlDMA, amount> costs = {};  // of a unit of what has come in
  bool have_old_costs = false;
};

amount cents_of(const std::string& taken) {
  amount cents = 0;
  for (const get::taken_goods& goods : get::removal_in(taken)) cents += goods.cents;
  return cents;
}

// What goes out costs what the stock says, unless the clerk or an import file has told it.
bool proposes_cost(const filing& f, int line) {
  const jn_block& b = entry_of(f.notes);
  return !b.importing.running && !types_own_values() && !is_of_balances(b, f.screen.get()) &&
         !tells_typed_worth(f.record.get(), line);
}

// `stays`: with the goods that the stored version has moved.
bool move_line(const filing& f, int line, int posting, bool stays, journal_entry& e, moved_lines& all) {
  const amount quantity = number_in(f.record.get(), jn::text::quantity, line);
  stock_line l(f.record.get(), line);
  if (!quantity || !l.item) return true;
  amount posted = posting ? e.lines[posting - 1].amount : 0;
  if (posted && (posted < 0) != (quantity < 0)) {
    const std::string why =
        "What comes in is a debit, what goes out a credit: see line " + std::to_string(line);
    show_alert(alert::plain, why.c_str());
    return false;
  }
  if (stays) {
    l.taken = text_in(f.old_record.get(), jn::text::taken, line);
  } else if (move_line(f, l, quantity, all.arrival, line, quantity < 0 ? nullptr : &posted, all.taken) < 0) {
    const std::string why = "The item of line " + std::to_string(line) + " is no longer on file.";
    show_alert(alert::plain, why.c_str());
    return false;
  }
  if (quantity < 0) {
    all.have_old_costs |= !stays && posting && cents_of(l.taken) != -posted && proposes_cost(f, line);
    all.beside_costs.sell_at(l.taken, -posted);
  }
  if (posting) post_components(f, e, l.taken, l.item, account_of(e.lines[posting - 1]));
  all.taken.put(line, l.taken);
  if (quantity > 0) all.costs[l.item] = unit_cost_of(posted, quantity);
  return true;
}
}

// What goes out comes from the oldest entries, or whichever the company uses first, and the rest stays worth
// what it has cost. Where the entry posts another value than that of the goods, the cost of sales bears the
// difference.
bool move_stock(filing& f, const column& postings, journal_entry& e,
                std::optional<cost_followers>& followers) {
  const refiled_lines lines = lines_of_refiled(f, postings, e);
  followers.emplace(f, lines.goods);
  if (stored_version_stands(f)) take_back(f, f.journal.get(), lines.staying);
  followers->start_anew();
  moved_lines moved{arrival_of(f, jn::text::arrived)};
  {
    const costs_of_then as_then(f, lines.goods);
    std::vector<int> in_order(occ_count(f.record.get(), jn::text::quantity));
    std::iota(in_order.begin(), in_order.end(), 1);
    std::ranges::stable_partition(in_order, [&](int line) {
      return number_in(f.record.get(), jn::text::quantity, line) < 0 || !goes_both_ways(f.record.get(), line);
    });
    for (const int line : in_order) {
      followers->at_line(line);
      const auto posting = static_cast<int>(postings.number(line));
      if (!move_line(f, line, posting, lines.stays(line), e, moved)) return false;
    }
  }
  moved.taken.put_into(f.record.get(), jn::text::taken);
  moved.beside_costs.lose(f.notes);
  f.has_old_costs = f.unvoiding || moved.have_old_costs;
  if (!settle_stock(f, e, tj::kind::entry, jn::text::taken, jn::text::settled, lines.goods)) return false;
  tell_costs(f, moved.costs);
  return true;
}

bool leave_stock(const filing& f, undo why) {
  std::set<mlDMA> goods;
  for (int line = occ_count(f.old_record.get(), jn::text::quantity); line; --line)
    goods.merge(goods_on(f.old_record.get(), line));
  cost_followers followers(f, std::move(goods));
  if (stored_version_stands(f)) take_back(f, f.journal.get());
  followers.start_anew();
  for (const mlDMA item : items_taken_in(f.old_record.get())) take_told_cost_back(f, item, why);
  return followers.follow();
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
