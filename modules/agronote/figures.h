// The arithmetic of recommendations, on plain values.
//
//   acres, rates, totals     3 decimals
//   coverage, container sizes, season material as its label has it     2 decimals; all of a field is 10000
//   divisor     application units in one container unit, 6 decimals: 8 pints a gallon are 8000000
//   factor      pounds, or whatever a season's limits count in, in one application unit; 4 decimals
//
// Whatever would be divided by 0 is 0.
#pragma once
#include "fixed_amount.h"

constexpr amount whole_coverage = 10000, whole_factor = 10000;

struct treated_area {
  amount acres = 0, coverage = whole_coverage;
};
// What is needed of a chemical, in container units, and the reverse.
amount total_needed(const treated_area&, amount rate, amount divisor);
amount rate_of_total(const treated_area&, amount total, amount divisor);
amount in_factor(amount quantity, amount factor);

// The containers that hold about as much: as many whole ones as there is need for, or one small one more.
struct containers {
  amount total = 0;         // what they hold together
  std::vector<int> counts;  // by size
};
containers containers_for(amount total, const std::vector<amount>& ascending_sizes);
