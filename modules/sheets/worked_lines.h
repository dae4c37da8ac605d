// What the lines of a sheet move, and what that is worth.
#pragma once
#include "seedstock/recosting.h"
#include "sheets.h"
#include "sheets_inside.h"

struct worked_line {
  sheet_line line;
  const sheet_line* before = nullptr;  // the line as it was stored
  seed_goods goods = {};
  bool posts = false, has_moved = false;
  bool is_unposted = false;  // it moves, and the accounts don't hear of it
  double exact_cost = 0;     // per unit; 0: the line's own is
  amount cents = 0;          // what the line posts
  lot_move move = {};
  cost_split carried = {};  // how the costs of a FROM line are made up where they go
};

// Both sides of a sheet, from its lines to what they move. Costs are made up of categories: a lot that is
// cleaned out of another inherits them.
struct worked_sheet {
  const sheet_posting& p;
  std::vector<sheet_line> stored[2];
  std::vector<worked_line> lines[2];

  explicit worked_sheet(const sheet_posting&);
  bool work_out(sheet_side);
  void begin(worked_line&, sheet_side, int n);
  bool find_quantity(worked_line&, sheet_side) const;
  void take_rounding_along(worked_line&) const;
  bool comes_back(const worked_line&) const;
  double cost_in_lot(const worked_line&) const;
  void follow_offered_cost(worked_line&, int n) const;
  amount find_cents(const worked_line&, sheet_side) const;
  amount cents_before_void(const worked_line&) const;
  struct stock {
    amount quantity, cents, rounding;
  };
  stock left_for(const worked_line&) const;
  bool takes_the_last(const worked_line&, const stock&) const;
  bool spreads_costs() const;
  std::vector<amount> find_spread_cents() const;
  amount own_worth(const worked_line&) const;
  void pass_unposted_on();
  void split_taken(worked_line&) const;
  void split_given(worked_line&, int n);
  void settle_class(worked_line&) const;
  cost_split worth_before(const worked_line&) const;
  cost_split like_own(const worked_line&, amount cents) const;
  void put_moves() const;
};

constexpr sheet_side sides[] = {sheet_side::from, sheet_side::to};
constexpr int number_of(sheet_side side) { return static_cast<int>(side); }

bool has_value(const record_buffer* sheet, const sheet_line&);
bool has_spreading_type(const record_buffer* sheet);  // what comes out costs what went in
// The line's cost is that, but for its rounding.
bool comes_to(const worked_line&, double cost_in_lot);
