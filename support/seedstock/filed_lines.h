// What has moved a lot, line by line, in the order in which it was filed: what lay there then, and what each
// line leaves as a variance of its own (when_filed.h has the rule).
//
//   filed_lines filed(db, lot, lines_of_lot(db, lot));
//   for (const lot_line& l : filed.lines) filed.there.move(l.quantity, filed.settle(l).cents);
#pragma once
#include "grkit/lot_costs.h"
#include "lot_lines.h"

// What a line has moved, and its variance.
struct settled {
  cost_split cents;
  late_cost late;
};

// What a unit of the lot cost before any seed came, 4 decimals. Nothing: none ever has.
std::optional<amount> cost_before_any(const seed_goods& lot);

struct filed_lines {
  std::vector<lot_line> lines;
  bool is_in_order = false;     // else nobody knows that
  lot_costs there;              // before the first of them
  bool has_known_cost = false;  // then; else `there` has what the lot costs now

  filed_lines(int db, const seed_goods& lot, std::vector<lot_line> all);
  // Of the line that comes next, from what is there
  settled settle(const lot_line&) const;
  settled settle_purchase(const lot_line&) const;  // or other seed that has its own cost
  settled settle_returned(const lot_line&, const late_cost& of_sale) const;
  amount late_no_more(const lot_line&) const;

 private:
  settled settle_sale(const lot_line&) const;
  bool sells_at_typed_cost(const lot_line& last) const;
  amount freight_of(const lot_line&) const;
};

inline bool is_sale(const lot_line& l) { return l.kind == cost_of::invoice && l.quantity < 0; }
