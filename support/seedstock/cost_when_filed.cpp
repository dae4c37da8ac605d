// What lines cost that came at what their lot did when they were filed.
#include <cmath>
#include <utility>
#include "follower.h"

amount told_part(const lot_line& told, amount quantity, amount worth) {
  if (!told.told_cost) return told.worth;
  if (quantity <= 0) return 0;
  const amount more = rounded_product(told.told_cost, quantity, units_in_cent) - worth;
  if (std::abs(more - told.worth) <= rounding_of_cost(quantity)) return told.worth;
  return (more > 0) == told.is_more ? more : 0;
}

namespace {

// What lies in a lot while its documents are filed one after the other, had each been then as it is now.
struct filing_walk {
  const follower& f;
  filed_lines& filed;
  lot_documents documents;
  bool has_come;  // seed
  // Somebody has told what the lot costs: `quantity` lay there then, and was worth that by its documents.
  const lot_line* told = nullptr;
  amount quantity = 0, worth = 0;

  filing_walk(const follower& by, filed_lines& lines)
      : f(by), filed(lines), documents(lines.lines), has_come(lines.there.stock > 0) {}
  void pass(const lot_line&);
  void pass_bill(const lot_line&);
  void pass_seed(lot_line);
};

void filing_walk::pass(const lot_line& l) {
  lot_costs& there = filed.there;
  if (l.kind != cost_of::lot) {
    if (documents.is_bill(l))
      pass_bill(l);
    else
      pass_seed(l);
  } else if (l.is_told) {
    told = &l;
    quantity = there.stock;
    worth = total(there.worth);
    there.move(0, split_like(told_part(l, quantity, worth), l.cents));
  }
  has_come |= l.quantity > 0;
}

// One that comes for an empty lot is no stock. What somebody has told before may have known of it.
void filing_walk::pass_bill(const lot_line& l) {
  if (has_come && filed.there.stock <= 0) return;
  amount more = f.worth_of(l);
  if (told) {
    const amount known = told_part(*told, quantity, worth);
    worth += more;
    more += told_part(*told, quantity, worth) - known;
  }
  filed.there.move(0, split_like(more, l.cents));
}

void filing_walk::pass_seed(lot_line l) {
  lot_costs& there = filed.there;
  const auto is_typed = [&](const lot_line& sale) {
    return sale.document == l.returned_from && sale.has_typed_cost;
  };
  const bool came_back = l.returned_from && std::ranges::any_of(filed.lines, is_typed);
  l.worth = f.worth_of(l);
  if (follows(l) && !l.has_typed_cost && !came_back)
    there.move(l.quantity, there.worth_of_part(l.quantity));
  else
    there.move(l.quantity, (l.quantity < 0 ? filed.settle(l) : filed.settle_purchase(l)).cents);
}

}

// These lines cost what the lot would have cost when they were filed.
void follower::price_like_lot(mlDMA lot, const std::vector<lot_line>& lines) {
  const auto at = leaning.find(lot);
  if (at == leaning.end()) return;
  lines_like_lot& like = at->second;
  if (!like.filed) like.filed.emplace(db, seed_goods(lot, db), lines);
  filed_lines& filed = *like.filed;
  const lot_costs before = filed.there;
  if (!filed.has_known_cost) {
    filed.there.per_unit = {};
    filed.there.worth = {};
  }
  filing_walk walk(*this, filed);
  lot_costs others = filed.there;  // than what the document brings itself
  mlDMA document = 0;
  for (const lot_line& l : filed.lines) {
    if (std::exchange(document, l.document) != l.document) others = filed.there;
    if (like.lines.contains({l.document, l.line})) {
      const amount cents = total(others.worth_of_part(l.quantity));
      usual_costs[{l.document, l.line}] = {cents, others.stock > 0};
      if (l.kind == cost_of::sheet_made)
        work_out(l.document, lot);
      else if (others.stock > 0)
        take(l, cents, {});
    }
    walk.pass(l);
  }
  filed.there = before;
}

bool follower::comes_like_lot(const sheet_part& p) {
  if ((!p.line.is_like_lot && !p.line.is_at_usual_cost) || !p.line.lot) return false;
  lines_of(p.line.lot);
  const auto at = leaning.find(p.line.lot);
  return at != leaning.end() && at->second.lines.contains({p.line.document, p.line.line});
}
