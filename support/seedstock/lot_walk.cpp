#include "follower.h"

#include <cmath>
#include <utility>
#include "counted.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "when_filed.h"

lot_history follower::history_of(const std::vector<lot_line>& lines) const {
  const lot_documents documents(lines);
  lot_history all;
  all.corrected = -unexplained(lines);  // the sales that follow explain late costs
  for (const lot_line& l : lines) {
    all.quantity += l.stays;
    all.by_average |= all.quantity < 0;
    if (l.kind == cost_of::lot) {
      if (!l.is_final()) all.corrected += l.worth;
      if (l.is_told) all.told = &l;
    } else if (follows(l)) {
      if (l.stays < 0 && (!all.last || !documents.goes_round(l))) all.last = &l;
    } else {
      all.came += l.stays;
      all.brought += staying_worth_of(l);
      add(all.made_up, split_of(l));
    }
  }
  return all;
}

namespace {

// Goes through the lines of one lot in their order, and gives those that follow what the lot costs then.
struct lot_walk {
  struct typed_sale {
    const lot_line* last = nullptr;
    amount price = 0, priced = 0;    // of the lot, before the sale
    amount quantity = 0, worth = 0;  // of all of its lines
    bool is_typed = false;           // it still is
    amount rest = 0;                 // that it would leave in the lot
  };
  follower& f;
  mlDMA lot;
  lot_history all;
  bool is_complete;      // the documents explain all that is there
  bool knows_told;       // by how much the cost differed that somebody has told
  amount older;          // corrections of which nobody knows what was told: they stay
  amount posted = 0;     // what all lines come to
  amount price, priced;  // what the lot cost when there was something in it: cents, and for how much
  amount usual = 0;      // of a lot that never had any seed: what sales of it cost, for as much

  amount quantity = 0, worth = 0;  // that is there
  cost_split there_like = {};      // what that is made up like
  amount left = 0;                 // of all that came
  amount due_to_told = 0;
  amount rounding = 0;  // that the lines so far have left to the others
  counted_so_far counts = {};
  std::map<mlDMA, typed_sale> typed = {};
  std::vector<const lot_line*> returned = {};  // what customers have brought back of those
  // For seed that came before; the bill has so much less.
  std::map<const lot_line*, amount> billed_later = {};

  lot_walk(follower&, mlDMA lot, const std::vector<lot_line>&);
  void note_typed_sales(const std::vector<lot_line>&);
  void share_late_bills(const std::vector<lot_line>&);
  void pass(const lot_line&);
  void pass_priced(const lot_line&);
  void pass_correction(const lot_line&);
  void pass_own_cost(const lot_line&);
  void pass_taken(const lot_line&, amount there, bool by_worth);
  void settle_typed(typed_sale&);
  void settle_returned(const lot_line&);
  void keep(amount cents) {
    worth += cents;
    left += cents;
  }
  void end();
};

lot_walk::lot_walk(follower& by, mlDMA address, const std::vector<lot_line>& lines)
    : f(by),
      lot(address),
      all(by.history_of(lines)),
      is_complete(all.quantity == stock_of(seed_goods(address, by.db))),
      knows_told(std::ranges::any_of(lines, [](const lot_line& l) { return l.told_cost != 0; })),
      older(knows_told ? 0 : all.corrected),
      price(all.brought),
      priced(all.came),
      left(all.brought) {
  if (!is_complete) all.made_up = {};  // nobody knows
  const bool has_own_seed = std::ranges::any_of(lines, [documents = lot_documents(lines)](const lot_line& l) {
    return l.stays && !follows(l) && !documents.goes_round(l);
  });
  const std::optional<amount> first = has_own_seed ? std::nullopt : cost_before_any({address, by.db});
  if (first) {
    price = *first;
    priced = units_in_cent;
    const seed_goods goods(address, by.db);
    const bool is_per_unit = text_in(goods.record(), lot::text::cost_unit).empty();
    if (price == 0 && is_per_unit) usual = std::llround(lot_cost(goods).value_or(0) * quantity_one);
  }
  for (const lot_line& l : lines) posted += l.worth;
  share_late_bills(lines);
  note_typed_sales(lines);
  if (!typed.empty() && !f.sold_out_by.contains(lot))
    f.sold_out_by.emplace(lot, sales_that_sold_out(f.db, {lot, f.db}, lines));
}

// What was billed when some of the seed had been taken, or somebody had told its cost, counts for all that
// had come until then.
void lot_walk::share_late_bills(const std::vector<lot_line>& lines) {
  const lot_documents documents(lines);
  std::vector<const lot_line*> came;
  amount quantity = 0;
  bool was_used = false;
  for (const lot_line& l : lines) {
    was_used |= l.stays < 0 || l.is_told;
    if (was_used && quantity > 0 && documents.is_bill(l)) {
      amount rest = f.worth_of(l);
      billed_later[&l] -= rest;
      for (const lot_line* seed : came) {
        const amount part =
            seed == came.back() ? rest : rounded_product(f.worth_of(l), seed->stays, quantity);
        billed_later[seed] += part;
        rest -= part;
      }
    }
    if (l.kind == cost_of::lot || follows(l) || l.stays <= 0) continue;
    came.push_back(&l);
    quantity += l.stays;
  }
}

void lot_walk::note_typed_sales(const std::vector<lot_line>& lines) {
  std::set<mlDMA> are_typed;
  for (const lot_line& l : lines)
    if (l.kind == cost_of::invoice && l.quantity < 0 && (l.has_typed_cost || l.late.cents))
      are_typed.insert(l.document);
  for (const lot_line& l : lines) {
    if (l.kind != cost_of::invoice || l.quantity >= 0 || !are_typed.contains(l.document)) continue;
    typed_sale& sale = typed[l.document];
    sale.last = &l;
    sale.quantity += l.quantity;
    sale.worth += l.worth;
    sale.rest += l.late.cents;
    sale.is_typed |= l.has_typed_cost;
  }
  for (const lot_line& l : lines)
    if (!l.has_typed_cost && typed.contains(l.returned_from)) returned.push_back(&l);
}

// A sale out of a lot that has never cost anything costs what its variety usually does.
void lot_walk::pass(const lot_line& l) {
  const bool is_usual = usual && !price && l.kind == cost_of::invoice;
  if (is_usual) price = usual;
  pass_priced(l);
  if (is_usual && price == usual) price = 0;
}

void lot_walk::pass_priced(const lot_line& l) {
  const amount there = quantity;
  quantity += l.stays;
  if (l.kind == cost_of::lot) return pass_correction(l);
  if (!follows(l)) return pass_own_cost(l);
  if (priced <= 0) return;
  const bool by_worth = there > 0 && (!all.by_average || due_to_told);
  if (by_worth) {
    priced = there;
    price = worth;
  }
  const auto sale = typed.find(l.document);  // at its first line
  if (sale != typed.end() && !sale->second.priced) {
    sale->second.price = price;
    sale->second.priced = priced;
  }
  if (&l == all.takes_rest() && !l.has_typed_cost) return;
  pass_taken(l, there, by_worth);
  if (sale != typed.end() && sale->second.last == &l) settle_typed(sale->second);
}

// A sale at a typed cost has sold the lot out, or oversold it: what is there costs what it did before. The
// rest of that is a variance.
void lot_walk::settle_typed(typed_sale& sale) {
  const lot_line& l = *sale.last;
  const bool sells_out = quantity <= 0 || f.sold_out_by[lot].contains(l.document);
  const amount rest = !is_open(l.day) ? l.late.cents
                      : sells_out     ? worth - rounded_product(sale.price, quantity, sale.priced)
                                      : 0;
  f.rests.emplace_back(&l, sells_out ? late_cost{l.quantity, rest} : late_cost{});
  sale.rest = rest;
  keep(-rest);
}

// What a customer brings back takes its part of that along.
void lot_walk::settle_returned(const lot_line& l) {
  const typed_sale& sale = typed.at(l.returned_from);
  const amount rest = is_open(l.day) ? rounded_product(sale.rest, l.quantity, sale.quantity) : l.late.cents;
  f.rests.emplace_back(&l, rest ? late_cost{l.quantity, rest} : late_cost{});
  keep(-rest);
}

void lot_walk::pass_correction(const lot_line& l) {
  if (l.is_late) return;
  const amount more = l.is_told && knows_told ? told_part(l, quantity, worth) : std::exchange(older, 0);
  due_to_told += more;
  keep(more);
  add(there_like, split_like(more, l.cents));
}

void lot_walk::pass_own_cost(const lot_line& l) {
  const bool by_average = all.by_average && all.came > 0;
  const auto later = billed_later.find(&l);
  worth += by_average ? rounded_product(all.brought, l.stays, all.came)
                      : f.staying_worth_of(l) + (later == billed_later.end() ? 0 : later->second);
  if (l.is_first_stock) counts.add({l.quantity, l.cents});
  add(there_like, f.split_of(l));
}

// What is taken, or was counted. `there`: before it. What was posted may be a cent off.
void lot_walk::pass_taken(const lot_line& l, amount there, bool by_worth) {
  const counted_seed back = l.is_count ? counts.take_back(l.quantity) : counted_seed{};
  const amount beyond = l.quantity - back.quantity;
  const auto sale = typed.find(l.returned_from);
  const bool was_typed = sale != typed.end() && sale->second.is_typed;  // it comes back at that cost
  amount due = was_typed ? rounded_product(sale->second.worth, l.quantity, sale->second.quantity)
                         : total(back.cents) + rounded_product(price, beyond, priced);
  const bool is_exact = !beyond || (by_worth && quantity == 0);
  const amount missed = std::abs(due - f.worth_of(l)),
               share = by_worth ? rounded_product(rounding, std::abs(l.quantity), there) : 0;
  if (!is_exact && missed <= rounding_of_cost(l.quantity) + share) {
    due = f.worth_of(l);
    rounding += missed;
  }
  f.take(l, due, is_complete && by_worth ? there_like : all.made_up);
  if (const auto at = f.changed.find({l.document, l.line}); at != f.changed.end())
    at->second.taken_back = back.quantity;
  const amount cents = f.worth_of(l) - total(back.cents),
               part = beyond ? rounded_product(cents, l.stays, beyond) : 0, staying = part + f.variance_of(l);
  if (l.is_count) {
    counts.add({l.stays, split_like(staying, l.cents)});
    counts.add({beyond - l.stays, split_like(cents - part, l.cents)});
  }
  add(there_like, split_like(staying, f.split_of(l)));
  keep(staying);
}

void lot_walk::end() {
  for (const lot_line* l : returned) settle_returned(*l);
  if (const lot_line* const last = all.takes_rest(); last && all.came > 0) f.take(*last, -left, all.made_up);
  f.worth_at_end[lot] = worth;
  if (price > 0 && priced > 0) f.last_cost[lot] = cost_of_part(price, priced);
  f.kept.erase(lot);
  const amount more = due_to_told - all.corrected;
  if (all.told && is_complete && std::abs(more) > rounding + 1)
    f.kept.emplace(lot, followed_line{*all.told, more});
  const bool is_unknown = quantity && priced <= 0;  // what an oversold lot costs
  if (!is_complete || is_unknown) return;
  const amount told = f.kept.contains(lot) ? f.kept.at(lot).worth : 0,
               beside = (quantity ? worth : 0) - posted - told;
  f.missing[lot] = std::abs(beside) > rounding + 1 ? beside : 0;
}

}

void follower::settle(mlDMA lot) {
  const std::vector<lot_line>& lines = lines_of(lot);
  price_like_lot(lot, lines);
  lot_walk walk(*this, lot, lines);
  if (walk.all.brought < 0) return;
  for (const lot_line& l : lines) walk.pass(l);
  walk.end();
}
