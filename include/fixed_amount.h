// Money, quantities, prices and rates: whole numbers with implied decimals.
#pragma once

using amount = std::int64_t;

constexpr int money_decimals = 2;     // 100 = 1.00
constexpr int quantity_decimals = 4;  // also unit prices and unit costs
constexpr int rate_decimals = 6;      // also discounts

constexpr amount money_one = 100;
constexpr amount quantity_one = 10000;
constexpr amount rate_one = 1000000;

// a x b / divisor, the remainder dropped. The product may be wider than 64 bits; a result that is wider is
// held at the limit. Divisor 0 gives 0.
constexpr amount scaled_product(amount a, amount b, amount divisor) {
  if (divisor == 0) return 0;
  __extension__ using wide = __int128;
  const wide result = static_cast<wide>(a) * b / divisor;
  if (result > INT64_MAX) return INT64_MAX;
  if (result < INT64_MIN) return INT64_MIN;
  return static_cast<amount>(result);
}
