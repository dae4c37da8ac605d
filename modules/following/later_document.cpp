#include "later_document.h"

#include <algorithm>
#include <array>

#include "as_then.h"
#include "bookkit/bookkit.h"
#include "carried_goods.h"
#include "get/costing.h"
#include "jobcost/charges.h"
#include "modules/document/arrival.h"
#include "modules/document/told_costs.h"
#include "modules/selling/costs_since.h"
#include "modules/selling/credits.h"
#include "modules/selling/selling.h"
#include "postings/parted.h"
#include "tables/inventory.h"
#include "tables/jn.h"
#include "tables/nv.h"
#include "tables/tj.h"

filing stored_version(const document_block& b, const found_document& found) {
  record_ptr document = read_of(b.database, found.at->table, found.address);
  record_ptr journal = journal_of(document.get());
  return {
      .notes = b, .address = found.address, .old_record = std::move(document), .journal = std::move(journal)};
}

later_document::later_document(const filing& of, amount time, const found_document& found,
                               const std::map<mlDMA, record_ptr>& items)
    : corrected(of),
      since(time),
      b(of.notes),
      at(*found.at),
      items_before(items),
      arrival(found.arrival),
      stored(stored_version(b, found)),
      its(stored.old_record.get(), at),
      postings(b, stored, its) {
  if (at.table == T_INVOICE)
    credited = read_of(b.database, T_INVOICE, occ_value(its.document, nv::value::credited, 1));
  if (!stands()) return;
  for (int line = 1; line <= its.count(); ++line) {
    if (!follows(line)) continue;
    lines.push_back(line);
    its.add_goods(line, moved);
  }
  // What comes in elsewhere is worth what it was: it moves again behind what has gone out.
  std::ranges::stable_partition(
      lines, [&](int line) { return its.quantity(line) < 0 || !its.goes_both_ways(line); });
  // It may have settled what goods have cost that it had by mistake.
  if (*occ_text(its.document, at.settled, 1))
    for (const auto& [item, r] : items_before)
      if (settled_for(its.document, at.settled, item)) moved.insert(item);
  if (lines.empty()) return;
  const int made_line = postings.made_line();
  if (!made_line) return;
  std::erase(lines, made_line);  // it moves again behind its parts, at what those cost then
  lines.push_back(made_line);
  moved.insert(its.item(made_line));
}

// Which lines follow ----------------------------------------------------------------------------------------

static bool is_void(const record_buffer* journal) {
  return fixed_int(journal, tj::fixed::flags) & tj::flags::voided;
}

static bool is_period_over(const record_buffer* journal) {
  const std::uint16_t day = day_in(journal, tj::fixed::date);
  return day_of_correction(day) != day;
}

bool bills_may_change(int db, const record_buffer* entry) {
  return std::ranges::none_of(invoices_billing(entry), [&](mlDMA invoice) {
    const record_ptr journal = journal_of(read_of(db, T_INVOICE, invoice).get());
    return TestLock(db, invoice, 0, nullptr, 0, nullptr) || (journal && is_period_over(journal.get()));
  });
}

// The corrected document may have taken back what it has posted, but not its goods yet.
//
// What an entry takes back on a later day is that of its own amounts.
bool later_document::stands() const {
  const bool is_refiled = corrected.screen && !corrected.unvoiding && stored.address == corrected.address;
  if (!stored.journal || (is_void(stored.journal.get()) && !is_refiled)) return false;
  return at.table != T_JN ||
         (!number_in(its.document, jn::text::reversing_date) && bills_may_change(b.database, its.document));
}

// All that have moved one of the items, but for what a job was billed.
bool later_document::follows(int line) const {
  const mlDMA item = its.item(line);
  const std::string taken = its.taken[line];
  if (taken.empty() || !postings.to_stock(line) || its.is_billed(line)) return false;
  const get::removal goods = get::removal_in(taken);
  const bool moves_any = items_before.contains(item) ||
                         std::ranges::any_of(goods, [&](auto& of) { return items_before.contains(of.item); });
  return moves_any && (its.bill || postings.to_others(line) ||
                       (its.goes_both_ways(line) && only_carries(its.document, item)));
}

std::set<mlDMA> later_document::goods_that_stay(bool goes_back) const {
  std::set<mlDMA> goods;
  if (is_void(stored.journal.get())) return goods;
  for (int line = 1; line <= its.count(); ++line) {
    if (its.taken[line].empty() || (goes_back && std::ranges::count(lines, line))) continue;
    its.add_goods(line, goods);
  }
  return goods;
}

// What goods are worth that come in -------------------------------------------------------------------------

// What was sold before the corrected document has cost what it did, also when it comes back. But what was
// short then may have cost otherwise since, an average takes all in again, and at standard cost it comes at
// that.
bool later_document::credits_older_sale(int line) const {
  if (!its.is_credited(line) || costing & stock_rule::average_cost) return false;
  const mlDMA item = its.item(line);
  if (!sells_at_own_cost(b, item) || arrival_of(credited_sale()) >= since) return false;
  const int sold = occ_locate_value(credited_sale(), at.item, item);
  return !get::was_short(get::removal_in(text_in(credited_sale(), at.taken, sold)));
}

// Somebody has typed what the goods are worth, or they came for nothing, as a kit that nobody had sold yet,
// or a memo credits older ones.
bool later_document::has_brought_at_own_worth(int line) const {
  if (its.quantity(line) < 0 || its.bill) return false;
  return its.has_typed_worth(line) || (at.table == T_JN ? !postings.worth(line) : credits_older_sale(line));
}

// It was filed before, and has moved again. The one that is being corrected isn't written yet.
const record_buffer* later_document::credited_sale() const {
  const bool is_corrected =
      credited && corrected.record && head_of(credited.get())->address == corrected.address;
  return is_corrected ? corrected.record.get() : credited.get();
}

// All lines of the sale that had these goods share their cost.
amount later_document::worth_when_sold(int line) const {
  const record_buffer *const sale = credited_sale(), *const memo = its.document;
  const record_ptr journal = read_of(b.database, T_TJ, occ_value(sale, journal_links, 1));
  const column shipped(sale, nv::text::shipped), ordered(sale, nv::text::ordered);
  const auto sells_them = [&](int sold) {
    return std::ranges::all_of(std::array{at.item, at.serial, at.lot}, [&](int value) {
      return occ_value(sale, value, sold) == occ_value(memo, value, line);
    });
  };
  amount cost = 0, count = 0;
  for (int sold = occ_count_values(sale, at.item); sold; --sold) {
    const int posting = posting_in(sale, at.stock_posting, sold);
    if (!posting || occ_value(sale, nv::value::billed, sold) || !sells_them(sold)) continue;
    cost += dearer_since(b.database, text_in(sale, at.taken, sold)) +
            cost_when_sold(sale, sold, -number_in(journal.get(), tj::text::amount, posting));
    count += shipped_quantity(shipped, ordered, sold);
  }
  if (!count) return postings.worth(line);
  cost += rest_settled_for(sale, at.settled, occ_value(memo, at.item, line), count);
  return rounded_product(cost, its.quantity(line), count);
}

// When the period is over, what was posted for them may not be what they have turned out to be worth.
amount later_document::worth_when_they_came(int line) const {
  const amount cost = postings.are_closed() && !its.bill ? get::cost_of_entry_in(its.taken[line]) : 0;
  return cost ? scaled_product(its.quantity(line), cost, units_in_cent) : postings.worth(line);
}

// What the document itself says that the goods are worth. None: the stock tells that.
std::optional<amount> later_document::named_worth(int line) {
  if (its.bill || has_brought_at_own_worth(line) || line == postings.made_line())
    return worth_when_they_came(line);
  if (its.is_credited(line) && sells_at_own_cost(b, its.item(line))) return worth_when_sold(line);
  if (at.table != T_JN || its.quantity(line) < 0) return {};
  return worth_brought(line);
}

// As many as the entry takes out on other lines only go elsewhere, and are worth what they were. Others cost
// what is usual.
amount later_document::worth_brought(int line) {
  parted gone{0, 0};
  amount brought_above = 0;
  for (int n = 1; n <= its.count(); ++n) {
    if (its.item(n) != its.item(line)) continue;
    if (its.quantity(n) < 0) {
      gone.sum -= worths[n];
      gone.whole -= its.quantity(n);
    } else if (n < line) {
      brought_above += its.quantity(n);
    }
  }
  const amount carried = std::clamp<amount>(gone.whole - brought_above, 0, its.quantity(line)),
               found = its.quantity(line) - carried;
  amount value = found ? rounded_product(usual_worth(line), found, its.quantity(line)) : 0;
  if (carried) {
    gone.next(brought_above);
    value += gone.next(carried);
  }
  return value;
}

amount later_document::usual_worth(int line) {
  std::set<mlDMA> pieces;
  add_pieces(b.database, its.item(line), pieces);
  const costs_of_then as_then(stored, pieces);
  const flag_scope only_asked(current_pws(), flag::cost_inquiry);
  std::string nowhere;
  const amount unit_cost = move(line, 1, nullptr, nowhere);
  return unit_cost ? scaled_product(its.quantity(line), unit_cost, units_in_cent) : postings.worth(line);
}

// Back and again --------------------------------------------------------------------------------------------

// What a sale was short of cost what its screen had shown: as much as the line would have cost alone, before
// any of them took goods.
void later_document::note_shown_costs() {
  std::map<mlDMA, amount> left;
  const auto goes = [&](int line) { return at.table == T_INVOICE && its.quantity(line) < 0; };
  for (const int line : lines)
    for (const get::taken_goods& goods : get::removal_in(goes(line) ? its.taken[line] : "")) {
      const auto [own, is_first] = left.try_emplace(goods.item, 0);
      if (is_first) own->second = on_hand(read_of(b.database, T_ITEM, goods.item).get());
      for (const get::stock_entry& part : goods.parts) own->second -= part.quantity;
    }
  const flag_scope only_asked(current_pws(), flag::cost_inquiry);
  const flag_scope oldest(current_pws(), flag::first_entry_cost);
  for (const int line : lines) {
    const auto own = left.find(its.item(line));
    std::string nowhere;
    if (goes(line) && own != left.end() && own->second < 0)
      shown_costs[line] = move(line, 1, nullptr, nowhere);
  }
}

// A memo's goods that come back without their sale, or at standard cost, cost what they would if they were
// sold then. 0: what the item is said to cost.
amount later_document::cost_of_issue(int line) const {
  if (!is_credit_memo(its.document)) return 0;
  const flag_scope only_asked(current_pws(), flag::cost_inquiry);
  const flag_scope oldest(current_pws(), flag::first_entry_cost);
  mlDMA item = its.item(line);
  auto [serial, lot, location] = its.marks_on(line);
  amount change = -its.quantity(line), price = its.prices.number(line), unit_cost = 0;
  std::string then = get::text_of_corrected(arrival, line);  // not of what has come since
  invmod(costing, &item, &serial, &lot, &location, &change, nullptr, nullptr, &unit_cost, nullptr, &price, 0,
         &then);
  return unit_cost;
}

// `cents`: what the goods are worth; null: the stock tells that. Gives the unit cost.
amount later_document::move(int line, int direction, const amount* cents, std::string& taken) {
  const record_buffer* const r = its.document;
  const set_of_then as_moved(occ_value(r, at.item, line), r, line);
  if (its.bill) {
    its.bill->move(b, line, direction, its.bill->prices.number(line), *cents, stored.address, taken,
                   text_in(r, vb::text::came_as, line));
    return 0;
  }
  mlDMA item = occ_value(r, at.item, line);
  auto [serial, lot, location] = its.marks_on(line);
  amount change = direction * its.quantity(line), posted = cents ? direction * *cents : 0, unit_cost = 0,
         price = its.prices.number(line);
  const bool at_typed_cost = !cents && its.sells_at_typed_cost(line);
  const std::uint32_t rule = costing | stock_rule::whole_kit |
                             (at_typed_cost ? 0 : stock_rule::books_follow) |
                             (cents ? stock_rule::posted_value : 0);
  const bool is_kit = get::is_of_set(get::removal_in(its.taken[line]), item);
  if (at_typed_cost)
    unit_cost = unit_cost_of(postings.worth(line), its.quantity(line));
  else if (at.table == T_INVOICE && !cents && !is_kit)
    unit_cost = change < 0 ? shown_costs[line] : cost_of_issue(line);
  const flag_scope as_typed(current_pws(), flag::keep_caller_cost, at_typed_cost);
  invmod(rule, &item, &serial, &lot, &location, &change, nullptr, nullptr, &unit_cost,
         cents ? &posted : nullptr, at.table == T_INVOICE ? &price : nullptr, 0, &taken);
  return unit_cost;
}

// Of a credited kit, each at what it had cost. "": it is none.
std::string later_document::components_that_return(int line) const {
  if (!its.is_credited(line)) return "";
  const record_buffer* const sale = credited_sale();
  const int sold = occ_locate_value(sale, at.item, its.item(line));
  return goods_of_sold(sale, sold, get::entry_in(place_in_stock(arrival, line)));
}

std::string later_document::goods_for(int line) const {
  const std::string components = components_that_return(line);
  if (!components.empty()) return components;
  if (its.quantity(line) < 0) return get::text_of_corrected(arrival, line);
  const std::string place = place_in_stock(arrival, line);
  const record_buffer* const r = stored.record.get();
  return at.table == T_JN ? place_of_carried(place, r, line, {r, at.taken}) : place;
}

// What the document has settled for its goods stands in its journal record all the while.
void later_document::take_back() {
  take_back_settled(b.database, its.document, at.settled, moved);
  for (const int line : lines) {
    std::string taken = its.taken[line];
    const amount cents = postings.worth(line);
    move(line, -1, &cents, taken);
  }
}

bool later_document::move_again() {
  stored.journal = lock_of(b.database, T_TJ, occ_value(its.document, journal_links, 1));
  stored.record = lock_of(b.database, at.table, stored.address);
  if (!stored.journal || !stored.record) return false;
  note_shown_costs();
  std::map<mlDMA, amount> told;  // what items cost before a bill says it again, for its lines below
  for (const int line : lines) {
    const get::moved_then behind_those_above(arrival, line);
    const mlDMA item = occ_value(stored.record.get(), at.item, line);
    const amount before = postings.worth(line);
    if (const record_ptr r = its.bill ? read_of(b.database, T_ITEM, item) : nullptr;
        r && !is_made_of_others(r.get()))
      told.try_emplace(item, fixed_int(r.get(), inventory::fixed::standard_cost));
    const std::optional<amount> named = named_worth(line);
    std::string taken = goods_for(line);
    const amount unit_cost = move(line, 1, named ? &*named : nullptr, taken);
    const bool goes = its.quantity(line) < 0, keeps_worth = goes && its.has_typed_worth(line);
    const amount worth = named.value_or(scaled_product(its.quantity(line), unit_cost, units_in_cent));
    worths[line] = keeps_worth ? before : worth;  // whatever the goods have cost
    // An entry's value may be another than that of its goods. So may a set's: a service in it has a cost, but
    // was never in the stock.
    const bool is_set = at.table == T_INVOICE && get::is_of_set(get::removal_in(taken), item);
    if (keeps_worth || is_set || (at.table == T_JN && goes)) beside_costs.sell_at(taken, -worths[line]);
    if (at.table == T_JN && its.quantity(line) > 0) costs[item] = unit_cost;
    postings.change(line, worths[line] - before, std::move(taken));
  }
  for (const auto& [item, cost] : told) say_cost(b.database, item, cost);
  beside_costs.lose(b);
  return postings.write(moved, corrected);
}
