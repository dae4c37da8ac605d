// What follows when a column of an order's line is typed.
#include <cmath>
#include <set>
#include "alerts/alerts.h"
#include "firms.h"
#include "grkit/packages.h"
#include "grkit/pure_seed.h"
#include "grko.h"
#include "modules/seed_sales/orders.h"
#include "modules/seed_sales/sums.h"
#include "screen/screen.h"
#include "seedstock/order_links.h"
#include "storing.h"
#include "tables/seed_order.h"

namespace {

using text = seed_order::text;

// 22 pounds are 9.979 kilos, and these 22.0001 pounds. A rounder quantity that is as much was meant.
double measured(amount quantity, const seed_unit& from, const seed_unit& to, const seed_goods& goods) {
  double exact = static_cast<double>(quantity) / quantity_one;
  // Zero, or a quantity that `to_uomf` can't convert, comes back as a plain number without the
  // search for a rounder one.
  if (!quantity || !to_uomf(&exact, from, to, goods)) return exact;
  // Whole units are tried before tenths, so a figure that fits both comes out whole.
  for (const int per_unit : {1, 10}) {
    const double round = std::round(exact * per_unit) / per_unit;
    double back = round;
    // The round figure is taken when, converted back, it gives the very amount on file. Otherwise
    // the next step is tried, and in the end the exact figure stands.
    if (to_uomf(&back, to, from, goods) && std::llround(back * quantity_one) == quantity) return round;
  }
  return exact;
}
}

// Whoever types another seed over the line means as many of that: bags of corn don't become bags of soybeans.
static amount drawn_from(const order_block& m, const record_buffer* order, int line) {
  // The stored line is found by its number, not by its place on the screen, since lines may have
  // moved. A line without a number isn't on file, so `at` is 0 and nothing has been drawn.
  const int number = std::atoi(m.own.line_number.text(line).c_str()),
            at = order && number ? numbered_line_of(order, number) : 0;
  // An empty text differs from "0" here: where the stored line tells nothing of what is open,
  // nothing can be derived from it.
  if (!at || text_in(order, text::open, at).empty()) return 0;
  const auto stored = [&](int field) { return quantity_of(occ_text(order, field, at)); };
  const auto pure = pure_line_in(order, of_orders, at);  // the extra stands as it was typed
  // Drawn is what was ordered, with the extra, less what is still open: 100 ordered, 10 extra and
  // 30 open make 80. The extra of a pure line is turned into bulk first, so that the sum is in one
  // measure.
  const amount extra = stored(text::pro),
               bulk = stored(text::ordered) + (pure ? pls_to_bulk(pure->lot, extra, pure->fraction) : extra) -
                      stored(text::open);
  // Cuts what a conversion leaves behind to thousandths: 12.34567 becomes 12.346.
  const auto rounded = [](double exact) {
    constexpr int per_unit = 1000;  // finer figures only come from the conversion
    return std::llround(exact * per_unit) * (quantity_one / per_unit);
  };
  // Between species the count stays and the unit is left alone. What may still change is the
  // measure: 80 in bulk on a line with a share of 0.9 count as 72.
  if (!same_specie(m.database, occ_value(order, seed_order::value::variety, at), m.at.item.link(line))) {
    if (!pure) return bulk;
    const amount share = m.at.is_pls.empty(line) ? 0 : m.at.pls_share.number(line);
    return share ? rounded_product(bulk, share, quantity_one)
                 : rounded(static_cast<double>(bulk) / quantity_one);
  }
  const seed_unit unit{text_in(order, text::unit, at),
                       SeparateHowpak(text_in(order, text::package, at)).package};
  // Within a specie the quantity is converted from the stored line's unit and package to those
  // that the line has now.
  double quantity = measured(bulk, unit, unit_of(m, line), goods_of(m, line));
  const bool by_pls = !m.at.is_pls.empty(line), was_pure = is_open_in_pure(order, at);
  // Without a change of measure there is no share to apply, and `measured` has done its own
  // rounding.
  if (by_pls == was_pure && !pure) return std::llround(quantity * quantity_one);
  // The share on file goes before the one on the screen, because the quantity was drawn under
  // that. A share of 0 counts as 1, which also keeps the division below from dividing by zero.
  const amount known = pure ? pure->fraction : m.at.pls_share.number(line);
  const double share = known ? static_cast<double>(known) / quantity_one : 1;
  // With a share of 0.8, 100 in bulk are 80 pure, and 80 pure are 100 in bulk again. If the line
  // was and stays pure, neither step applies.
  if (by_pls && !was_pure) quantity *= share;
  if (!by_pls && was_pure) quantity /= share;
  return rounded(quantity);
}

// What an invoice has taken from this line goes back to it when the line that the invoice names gets its
// right variety, too.
static double taken_for_others(const order_block& m, const record_buffer* order, int line) {
  const int number = std::atoi(m.own.line_number.text(line).c_str());
  const mlDMA variety = m.at.item.link(line);
  // An invoice's parts name the line by its number, so a line without one can't have given
  // anything.
  if (!order || !number || !variety) return 0;
  const amount pure_share = m.at.is_pls.empty(line) ? 0 : m.at.pls_share.number(line);
  const quiet_units quiet;
  // Brings a part into the unit and measure of the line on the screen, so that parts from several
  // documents can be added. A part without a unit is taken as being in the line's unit already.
  const auto as_shown = [&](const serving& part) {
    double quantity = part.quantity;
    if (!part.unit.unit.empty()) to_uomf(&quantity, part.unit, unit_of(m, line), goods_of(m, line));
    return pure_share && !part.is_pure ? quantity * static_cast<double>(pure_share) / quantity_one : quantity;
  };
  const column numbers(0, m.own.line_number), stored(order, text::line_number);
  // Skips the search through the followers for a line that has the same number and variety in the
  // same place as on file. A line that has moved goes through `shipped_instead`, which compares by
  // number.
  const auto is_as_stored = [&](int n) {  // as most are: it takes nothing from others
    return numbers[n] == stored[n] && occ_value(order, seed_order::value::variety, n) == variety;
  };
  double all = 0;
  for (int other = last_line(m); other; --other) {
    if (other == line || m.at.item.link(other) != variety || is_as_stored(other)) continue;
    // An invoice line that shipped this variety for the other line may have drawn on this one.
    // Those parts are added up here, and `delivered` takes them off again.
    for (const shipped_line& l : shipped_instead(m, order, other))
      for (const serving& part : l.taken)
        if (part.number == number) all += as_shown(part);
  }
  return all;
}

// Beside what invoices have drawn, what they have shipped as the variety that the line gets only now.
static amount delivered(const order_block& m, const record_buffer* order, int line) {
  double instead = 0;
  for (const shipped_line& l : shipped_instead(m, order, line)) {
    const quiet_units quiet;
    double quantity = l.quantity;
    // What can't be told in the line's unit is left out of the sum, not added as a number of
    // something else.
    if (!to_uomf(&quantity, l.unit, unit_of(m, line), goods_of(m, line))) continue;
    // The share is that of the shipped line, not of this one, as the lot that went out decides how
    // much of it was pure.
    const bool by_pls = !m.at.is_pls.empty(line) && l.pure_share;
    instead += by_pls ? quantity * static_cast<double>(l.pure_share) / quantity_one : quantity;
  }
  // If 5 units that this line gave now belong to another line, they count there and no longer
  // here. The result may fall below what `drawn_from` alone tells.
  instead -= taken_for_others(m, order, line);
  return drawn_from(m, order, line) + std::llround(instead * quantity_one);
}

// Measures against the order as it was read. `delivered_beyond` names the stored version itself
// instead.
amount delivered(const order_block& m, int line) { return delivered(m, m.working_record, line); }

namespace {

// The lines below it that are for as many units.
void follow_quantity(const order_block& m, int line) {
  follow_with_discounts(m, line);
  settle_deposit(m, line);
}

// Ordered and extra are delivered from one open quantity, so what is open is reckoned from their
// sum.
amount ordered_with_extra(const order_block& m, int line) {
  return m.at.ordered.quantity(line) + m.at.extra.quantity(line);
}

// Where more was delivered than is ordered by now, nothing is open. More than was ordered never is, though a
// clerk may have told so.
amount left_open(amount ordered, amount delivered) {
  // The bounds are 0 and the ordered quantity, whichever is lower first. 10 ordered and 12
  // delivered leave 0; 10 ordered and -3 delivered leave 10, not 13. A return of -5 stays between
  // -5 and 0.
  return std::clamp<amount>(ordered - delivered, std::min<amount>(ordered, 0), std::max<amount>(ordered, 0));
}

constexpr amount rounding_of_measure = quantity_one / 100;  // quantities may have been told in another unit

// What is open follows from what was delivered, as the stored order has that. Where the clerk has typed
// something else, it changes by as much as what is ordered.
void follow_ordered(const order_block& m, int line, field changed) {
  const PWS* const task = current_pws();
  // `before_text` belongs to the field under the cursor. Parts of a mix that change along with it
  // have no such text, so theirs is reckoned anew.
  const bool is_typed_here = changed.is_current() && line == task->curline;
  // `before` is the total ahead of this entry: with 10 extra and the ordered quantity going from
  // 100 to 120, `now` is 130 and `before` is 130 - 120 + 100 = 110.
  const amount now = ordered_with_extra(m, line), open = m.at.shipped.quantity(line),
               came = delivered(m, line),
               before = now - changed.quantity(line) + quantity_of(task->before_text);
  const bool is_told = is_typed_here && came && !m.at.shipped.empty(line) &&
                       std::abs(open - left_open(before, came)) > rounding_of_measure;
  // The clerk's open quantity implies another delivered one, and that is kept. If 110 were ordered
  // and 50 told as open, 60 count as delivered; with 130 ordered now, 70 are open.
  if (is_told)
    m.at.shipped.put_quantity(left_open(now, before - open), line);
  else
    put_open(m, line);
}
}

void ordered_typed(order_block& m, int line) {
  const seed_sale_fields& at = m.at;
  // Has to be asked before anything changes, as `follow_list` needs the lines as they stood.
  const std::vector<int> at_list = lines_at_list_before(m, line);
  const std::string before = at.shipped.text(line);
  tidy_quantity(at.ordered, line);
  // The parts run through this same method, each with its own open quantity, price and discount.
  take_parts_along(m, line, at.ordered, before, [&m](int part) { ordered_typed(m, part); });
  at.shipped.put(before, line);  // the parts have changed that of their mix
  if (m.emptied_acres && sold_lines(m).mix_above(line)) m.emptied_acres = 0;  // the new one is for an acre
  // An emptied quantity leaves the open one empty, not "0", which `delivered_beyond` would take as
  // told.
  if (at.ordered.empty(line))
    at.shipped.put("", line);
  else
    follow_ordered(m, line, at.ordered);
  name_acres_taken(m, line);
  follow_list(m, at_list);
  take_customers_discount(m, line);
  follow_quantity(m, line);
  // A price that is there already, typed or agreed, isn't looked up again for another quantity.
  if (at.price.empty(line)) price_lines(m, line);
  tell_order_allocation(m, line);
}

namespace {

void extra_typed(order_block& m, int line) {
  tidy_quantity(m.at.extra, line);
  follow_ordered(m, line, m.at.extra);
  follow_quantity(m, line);
}

void open_typed(order_block& m, int line) {
  tidy_quantity(m.at.shipped, line);
  // Typing what is open on a line without an ordered quantity orders that much.
  if (!m.at.ordered.quantity(line)) m.at.ordered.put(m.at.shipped.text(line), line);
  if (m.at.shipped.empty(line) && !m.at.ordered.empty(line)) put_open(m, line);  // emptied: all that is left
  // The parts get their discounts and deposits here, but their open quantities aren't derived
  // again from what was delivered.
  take_parts_along(m, line, m.at.shipped, current_pws()->before_text,
                   [&m](int part) { follow_quantity(m, part); });
  follow_quantity(m, line);
}

// Text on a line without an item still needs an account to be booked to. A line with an item is
// left alone.
void description_typed(order_block& m, int line) {
  if (!m.at.description.empty(line) && !m.at.item.link(line)) put_usual_account(m, line);
}

void acres_typed(order_block& m, int) {
  // An emptied field has no former acres, so the last ones are remembered. 40 emptied and then 50
  // typed still gives a `before` of 40 and a `now` of 50.
  const amount shown = text_to_int64(current_pws()->before_text), before = shown ? shown : m.emptied_acres,
               now = m.at.acres.number();
  m.emptied_acres = now ? 0 : before;
  if (!now || is_abandoned() || !m.at.ordered.lines()) return;
  // By then `emptied_acres` is cleared already, so after a "no" the quantities count as meant for
  // the new acres.
  if (!ask_yes_no(message::caution, "Multiply quantities by acres", 10, 20)) return;
  const std::vector<int> mixes = mixes_at_parts(m);
  sow_acres(m, before, now);
  // Sowing changes what is ordered but not what has gone out, so lines with deliveries get their
  // open quantity derived again.
  for (int line = last_line(m); line; --line)
    if (delivered(m, line)) put_open(m, line);
  settle_mixes(m, mixes);
}

void tax_rate_typed(order_block& m, int) {
  if (m.at.tax_rate.empty()) m.at.tax_rate.put_number(usual_tax_rate(m));
  // `complete_order` stores the block's rate and not the field's text, so both have to be set.
  m.tax_rate = m.at.tax_rate.number();
  note_tax(m);
}

// Pairs a field with what follows when it is typed. `quantity_field` goes through the table and
// calls the entry whose field is current; a column that isn't here gets the common steps alone.
constexpr struct {
  field seed_sale_fields::*typed;
  void (*follow)(order_block&, int line);
} columns[] = {
    {&seed_sale_fields::ordered, ordered_typed},
    {&seed_sale_fields::shipped, open_typed},
    {&seed_sale_fields::price, [](order_block& m, int line) { price_typed(m, line); }},
    {&seed_sale_fields::amount, [](order_block& m, int line) { amount_typed(m, line); }},
    {&seed_sale_fields::discount, [](order_block& m, int line) { take_customers_discount(m, line); }},
    {&seed_sale_fields::description, description_typed},
    {&seed_sale_fields::taxable, [](order_block& m, int line) { complete_line(m, line); }},
    {&seed_sale_fields::acres, acres_typed},
    {&seed_sale_fields::vat_rate, [](order_block& m, int line) { vat_rate_typed(m, line); }},
    {&seed_sale_fields::tax_rate, tax_rate_typed}};
}

amount delivered_beyond(const order_block& m, const record_buffer* stored, int line) {
  const field open = m.at.shipped;
  // Where something is still open, or nothing was told, there is no excess to tell of.
  if (m.at.ordered.empty(line) || open.empty(line) || open.quantity(line)) return 0;
  const amount ordered = ordered_with_extra(m, line), beyond = delivered(m, stored, line) - ordered;
  // 100 ordered and 104 delivered give 4. A hundredth of a unit or less counts as rounding, and a
  // negative order has no excess.
  return ordered >= 0 && beyond > rounding_of_measure ? beyond : 0;
}

void put_open(const order_block& m, int line) {
  // Overwrites whatever the clerk has typed as open. Callers that mean to keep that have to check
  // first.
  m.at.shipped.put_quantity(left_open(ordered_with_extra(m, line), delivered(m, line)), line);
}

bool is_all_open(const order_block& m, int line) {
  const amount open = left_open(ordered_with_extra(m, line), delivered(m, line));
  return std::abs(m.at.shipped.quantity(line) - open) <= rounding_of_measure;
}

// Both last arguments have to be taken before the item changes. They let a figure that the clerk
// has told stand, unless the new item changes what was delivered.
void follow_item(order_block& m, int line, bool was_all_open, amount delivered_before) {
  const bool follows = was_all_open ? !is_all_open(m, line) : delivered(m, line) != delivered_before;
  if (m.at.ordered.empty(line) || !follows) return;
  put_open(m, line);
  follow_quantity(m, line);
}

// Gives line numbers and not places, so the result still holds for `put_open_again` after lines
// have moved.
std::set<int> lines_taken_from(const order_block& m, int line) {
  std::set<int> numbers;
  for (const shipped_line& l : shipped_instead(m, m.working_record, line))
    for (const serving& part : l.taken) numbers.insert(part.number);
  return numbers;
}

void put_open_again(const order_block& m, const std::set<int>& numbers) {
  // Without numbers the loop starts at 0 and so doesn't run.
  for (int line = numbers.empty() ? 0 : last_line(m); line; --line) {
    const int number = std::atoi(m.own.line_number.text(line).c_str());
    if (!numbers.contains(number) || m.at.ordered.empty(line)) continue;
    put_open(m, line);
    follow_quantity(m, line);
  }
}

// Of a copied line nothing has been shipped yet.
void follow_order_lines(document_block& b) {
  order_block& m = order_of(b);
  copy_discounts(m);
  std::set<std::string> met;
  // Goes downwards from the top, so the first line with a number keeps it and the copies below
  // lose theirs.
  for (int line = 1, last = m.lines_moved ? last_line(m) : 0; line <= last; ++line) {
    const std::string number = m.own.line_number.text(line);
    if (number.empty() || met.insert(number).second) continue;
    m.own.line_number.put("", line);
    drop_line_code(m, "C", line);
    // Has to come after the number is gone: with it, `delivered` would still find the original's
    // stored line.
    if (!m.at.ordered.empty(line)) put_open(m, line);
  }
  follow_copied_lines(b);
}

int quantity_field() {
  order_block& m = current_order();
  const PWS* task = current_pws();
  const int line = task->curline;
  if (m.screen && has_ended_with(m.scan_lead)) {
    const bool is_behind_item = !m.at.ordered.is_current() && !m.at.shipped.is_current();
    // From a field behind the item, the cursor goes to the line below the last one if this line
    // has an item. From the ordered or open quantity it stays on its line.
    m.at.item.go(is_behind_item && m.at.item.link(line) ? last_line(m) + 1 : line);  // the next lot's line
    return 0;
  }
  if (m.screen && has_ended_with(m.scan_end) && may_change(m)) {
    take_scanned_lot(m, line, item_field);
    return 0;
  }
  if (!m.screen || !may_change(m)) return 0;
  if (task->reqevent == field_event::delete_line) {
    // The same key deletes a receipt when the cursor isn't among the order's lines.
    if (!is_in_lines(m)) return receipt_deleted(line);
    drop_deposit(m, line);
    for (const int below : end_user_deleted(m, line)) put_fees(m, below);
    account_deleted(m, line);
    line_deleted(m, line);
    document_deleted(m, line);
  } else {
    // Nothing follows from passing through a field, nor from a line that is refused.
    if (!was_edited() || (is_in_lines(m) && refuses_line(m, line))) return 0;
    if (is_in_lines(m)) take_account_above(m, line);
    if (m.at.extra.is_current()) extra_typed(m, line);
    for (const auto& c : columns)
      if ((m.at.*c.typed).is_current()) c.follow(m, line);
    charge_told_amount(m, line);
  }
  // Totals come once, after every column's own steps have settled the line.
  add_up_order(m);
  return 0;
}

int unit_field() {
  order_block& m = current_order();
  const int line = current_pws()->curline;
  if (!unit_typed(m, line)) return 0;
  // A new unit makes the delivered quantity another number, so the open one is derived again.
  // Without deliveries it stays as it is.
  if (delivered(m, line)) {
    put_open(m, line);
    follow_with_discounts(m, line);
  }
  put_fees(m, line);
  settle_deposit(m, line);
  add_up_order(m);
  tell_order_allocation(m, line);
  return 0;
}

int pls_field() {
  order_block& m = current_order();
  const int line = current_pws()->curline;
  if (!was_edited() || !may_change(m)) return 0;
  if (m.at.is_pls.is_current()) {
    change_measure(m, line);
  } else if (m.at.pls_share.is_current()) {
    live_share_typed(m, line);
  } else {
    put_emptied_test(m, line);
    const auto share = [&](field f) { return f.number(line) ? f.number(line) : quantity_one; };
    // An empty or zero test counts as 1, so one test alone gives the share. 0.9 and 0.95 together
    // make 0.855, which then goes the same way as a typed share.
    m.at.pls_share.put_number(rounded_product(share(m.at.germination), share(m.at.purity), quantity_one),
                              line);
    live_share_typed(m, line);
  }
  add_up_order(m);
  return 0;
}
