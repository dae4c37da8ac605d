/*
 * Picks the germination and purity test that count for a lot, its own before its parent's, and
 * multiplies them into the part that is pure live seed. That fraction then converts quantities and
 * prices between bulk and pure seed, in doubles or in fixed amounts. The conversions look it up
 * through lot_pls_pct when the caller passes 0 as fraction. Goods that aren't a lot have no tests
 * here.
 */
#include "pure_seed.h"

#include <cmath>
#include "slotio/items.h"
#include "tables/lot.h"

namespace {
constexpr double whole = 10000;  // as tests are kept: 100 %

// Lines count from 1, which leaves 0 free to say that no line is filled.
int first_filled(const record_buffer* lot, int field) {
  const int lines = occ_count(lot, field);
  for (int n = 1; n <= lines; ++n)
    if (!text_in(lot, field, n).empty()) return n;
  return 0;
}

germination germination_at(const record_buffer* lot, int line) {
  const double normal = number_in(lot, lot::text::germination, line) / whole,
               hard = number_in(lot, lot::text::hard_seed, line) / whole;
  // Hard seed is part of the total: 8500 and 500 give 0.9, of which 0.05 is hard. Without a normal
  // figure the total as typed stands in, and nothing is known of hard seed.
  if (normal != 0) return {normal + hard, hard, {lot, line}};
  return {number_in(lot, lot::text::germination_total, line) / whole, 0, {lot, line}};
}

// A marked test counts even when it says 0.
std::optional<germination> own_germination(const record_buffer* lot) {
  if (!lot) return std::nullopt;
  if (const int marked = first_filled(lot, lot::text::germination_used)) return germination_at(lot, marked);
  // A line that is filled but says 0 is passed over here, so the next field, and after it the
  // parent, gets its turn.
  for (const int field : {lot::text::germination, lot::text::germination_total})
    if (const int line = first_filled(lot, field))
      if (const germination g = germination_at(lot, line); g.total != 0) return g;
  return std::nullopt;
}

int own_purity_line(const record_buffer* lot) {
  if (!lot) return 0;
  if (const int marked = first_filled(lot, lot::text::purity_used)) return marked;
  const int line = first_filled(lot, lot::text::purity);
  // An unmarked purity of 0 counts as no test. If no line was found, both branches give 0.
  return number_in(lot, lot::text::purity, line) ? line : 0;
}

void scale(double* first, double by) {
  if (first) *first *= by;
}

amount scaled(const seed_goods& lot, amount quantity, amount fraction, bool to_bulk) {
  // The lot's own fraction is brought to 4 decimals first: 0.855 becomes 8550.
  if (!fraction) fraction = std::llround(lot_pls_pct(lot) * whole);
  if (!fraction) return quantity;
  return to_bulk ? rounded_product(quantity, quantity_one, fraction)
                 : rounded_product(quantity, fraction, quantity_one);
}
}

seed_test purity_test(const seed_goods& lot) {
  if (!lot.is_lot()) return {};
  for (const record_buffer* r : {lot.record(), lot.parent()})
    if (const int line = own_purity_line(r)) return {r, line};
  return {};
}

germination germination_of(const seed_goods& lot) {
  if (!lot.is_lot()) return {};
  const auto own = own_germination(lot.record());
  // An own result that is marked as 0 still is a result and keeps the parent's from being used.
  return own ? *own : own_germination(lot.parent()).value_or(germination{});
}

double lot_pls_pct(const seed_goods& lot) {
  if (!lot.is_lot()) return 0;
  const seed_test purity = purity_test(lot);
  const double pure = number_in(purity.lot, lot::text::purity, purity.line) / whole,
               grows = germination_of(lot).total;
  if (pure != 0 && grows != 0) return pure * grows;
  // One of the two is 0 here, so the sum is simply the other.
  if (pure != 0 || grows != 0) return pure + grows;
  return text_to_int64(lot.text(lot::text::untested).c_str()) / whole;
}

void pls_to_bulk_f(const seed_goods& lot, double* quantity, double* price, double fraction) {
  if (fraction == 0) fraction = lot_pls_pct(lot);
  if (fraction == 0) return;
  // At 0.85, 85 pounds of pure seed become 100 of bulk and a price of 1.00 becomes 0.85, so the
  // line's total stays 85.00.
  scale(quantity, 1 / fraction);
  scale(price, fraction);
}

void bulk_to_pls_f(const seed_goods& lot, double* quantity, double* price, double fraction) {
  // Quantity and price change places: the quantity is now multiplied by the fraction and the price
  // divided by it.
  pls_to_bulk_f(lot, price, quantity, fraction);
}

amount pls_to_bulk(const seed_goods& lot, amount quantity, amount fraction) {
  return scaled(lot, quantity, fraction, true);
}

amount bulk_to_pls(const seed_goods& lot, amount quantity, amount fraction) {
  return scaled(lot, quantity, fraction, false);
}
