// What a lot's stock is worth, or the loose stock of a variety, and what one unit of it costs.
#pragma once
#include "lot_moves.h"

struct lot_costs {
  explicit lot_costs(const seed_goods&);

  bool known = true;  // false, after a message: without a seed count the cost can't be read
  amount stock = 0;
  cost_split worth = {};
  std::array<double, cost_category::count> per_unit = {};  // of the stock: money

  cost_split worth_of_part(amount quantity) const;  // below 0: it leaves
  void move(amount quantity, const cost_split& cents);
  void take_back(amount quantity, const cost_split& cents);  // what has been moved
  double whole_cost() const;         // of one unit of the stock
  void put_whole_cost(double cost);  // its categories in proportion; the stock stays worth what it is
  void put_into(record_buffer*) const;

 private:
  double cost_units = 1;  // in one unit of the stock
  void read_lot(const seed_goods&);
  void read_loose(const record_buffer* variety);
};
