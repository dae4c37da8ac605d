// Money, quantities, prices and rates: whole numbers with implied decimals.
#pragma once

using amount = std::int64_t;
__extension__ using wide_amount = __int128;

constexpr int money_decimals = 2;     // 100 = 1.00
constexpr int quantity_decimals = 4;  // also unit prices and unit costs
constexpr int rate_decimals = 6;      // also discounts

constexpr amount money_one = 100;
constexpr amount quantity_one = 10000;
constexpr amount rate_one = 1000000;

constexpr amount price_units_in_cent = quantity_one / money_one;
constexpr amount units_in_cent = quantity_one * price_units_in_cent;  // of a quantity times a price

// a x b / divisor, the remainder dropped. The product may be wider than 64 bits; a result that is wider is
// held at the limit. Divisor 0 gives 0.
constexpr amount scaled_product(amount a, amount b, amount divisor) {
  if (divisor == 0) return 0;
  const wide_amount result = static_cast<wide_amount>(a) * b / divisor;
  if (result > INT64_MAX) return INT64_MAX;
  if (result < INT64_MIN) return INT64_MIN;
  return static_cast<amount>(result);
}

// Rounded half away from 0. Divisor 0 gives 0; a result too wide is held at the limit.
constexpr amount rounded_quotient(wide_amount dividend, wide_amount divisor) {
  if (divisor == 0) return 0;
  if (divisor < 0) {
    dividend = -dividend;
    divisor = -divisor;
  }
  const wide_amount half = divisor / 2, result = (dividend + (dividend < 0 ? -half : half)) / divisor;
  return static_cast<amount>(std::clamp<wide_amount>(result, -INT64_MAX, INT64_MAX));
}
constexpr amount rounded_product(amount a, amount b, amount divisor) {
  return rounded_quotient(static_cast<wide_amount>(a) * b, divisor);
}
