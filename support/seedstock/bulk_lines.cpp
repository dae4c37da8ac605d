/*
 * Converts between the bulk figures that records hold and the pure ones on the screen. shown and
 * shown_price lead to the screen; store_bulk takes the lines as typed and overwrites them with
 * bulk figures. For each figure stored_figure first searches the old record for one that would be
 * shown as what was typed, and only if there is none is it converted.
 */
#include "bulk_lines.h"

#include <cmath>
#include "grkit/pure_seed.h"
#include "line_matching.h"
#include "slotio/items.h"

namespace {

amount quantity_in(const record_buffer* r, int field, int line) {
  return std::llround(num_text_to_double(occ_text(r, field, line)) * quantity_one);
}
}

// What was typed is the roundest quantity that is as much, also where a part of it has been shipped since.
amount pure_line::shown(amount bulk) const {
  const amount exact = bulk_to_pls(lot, bulk, fraction);
  // Coarse steps come first. At 80% pure, 1543749 in bulk is 1234999: the step 10000 gives
  // 1230000, too far off, but 1000 gives 1235000, which is 1543750 in bulk and within 1.
  for (const amount step : {10000, 1000, 100, 10})
    if (const amount round = rounded_quotient(exact, step) * step;
        std::abs(pls_to_bulk(lot, round, fraction) - bulk) <= 1)
      return round;
  return exact;
}

// Several prices have the same one in bulk: what was typed is the roundest of them.
amount pure_line::shown_price(amount bulk, amount agreed) const {
  if (agreed && bulk_price(agreed) == bulk) return agreed;
  double price = static_cast<double>(bulk);
  bulk_to_pls_f(lot, nullptr, &price, static_cast<double>(fraction) / quantity_one);
  // Unlike a quantity, a round price must give exactly the stored one, with no tolerance.
  for (const amount step : {10000, 1000, 100, 10})
    if (const amount round = std::llround(price / static_cast<double>(step)) * step;
        bulk_price(round) == bulk)
      return round;
  return std::llround(price);
}

amount pure_line::bulk_price(amount pure) const {
  double price = static_cast<double>(pure);
  pls_to_bulk_f(lot, nullptr, &price, static_cast<double>(fraction) / quantity_one);
  return std::llround(price);
}

std::optional<pure_line> pure_line_in(const record_buffer* r, const bulk_columns& c, int line) {
  const mlDMA lot = occ_value(r, c.lot, line);
  const amount fraction = number_in(r, c.pls_share, line);
  // A line without a fraction counts as bulk, so the conversions never get a fraction of 0.
  if (!lot || !fraction || text_in(r, c.is_pls, line).empty() || is_by_area(text_in(r, c.unit, line)))
    return {};
  return pure_line{seed_goods(lot, r->database), lot, fraction};
}

// What is shown for a stored figure stands for just that figure: filing again must not move it by a rounding.
template <class Figure, class Shown>
static std::optional<amount> stored_figure(const record_buffer* stored, const bulk_columns& c,
                                           const pure_line& of, amount typed, Figure figure, Shown shown) {
  // Without an old record there is nothing to search. Lines are matched by lot and fraction, not
  // by position, so a figure is found again after lines were inserted or moved.
  for (int line = stored ? occ_count_values(stored, c.lot) : 0; line; --line) {
    if (occ_value(stored, c.lot, line) != of.lot_address ||
        number_in(stored, c.pls_share, line) != of.fraction)
      continue;
    if (const amount bulk = figure(line); shown(bulk) == typed) return bulk;
  }
  return {};
}

static void store_line(const record_buffer* stored, record_buffer* now, const bulk_columns& c, int line) {
  const auto pure = pure_line_in(now, c, line);
  // Has to come before the prices are converted, because prices[0] is overwritten below. Lines in
  // bulk get it emptied.
  if (c.pure_price)
    occ_put_text2(now, c.pure_price, line, pure ? text_in(now, c.prices[0], line).c_str() : "");
  if (!pure) return;
  for (const int field : c.quantities) {
    if (!field || text_in(now, field, line).empty()) continue;
    const amount typed = quantity_in(now, field, line);
    const auto kept = stored_figure(
        stored, c, *pure, typed, [&](int n) { return quantity_in(stored, field, n); },
        [&](amount bulk) { return pure->shown(bulk); });
    const amount bulk = kept ? *kept : pls_to_bulk(pure->lot, typed, pure->fraction);
    occ_put_text2(now, field, line, quantity_text(static_cast<double>(bulk) / quantity_one).c_str());
  }
  for (const int field : c.prices) {
    const amount typed = field ? number_in(now, field, line) : 0;
    // Prices that are empty or 0 stay as they are.
    if (!typed) continue;
    const auto kept = stored_figure(
        stored, c, *pure, typed, [&](int n) { return number_in(stored, field, n); },
        [&](amount bulk) { return pure->shown_price(bulk); });
    put_number_in(now, field, line, kept ? *kept : pure->bulk_price(typed));
  }
}

void store_bulk(const record_buffer* stored, record_buffer* now, const bulk_columns& c) {
  // Meant to run once on typed lines: a second run would take the bulk figures for typed ones.
  for (int line = occ_count_values(now, c.lot); line; --line) store_line(stored, now, c, line);
}
