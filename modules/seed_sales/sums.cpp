/*
 * Works out what the lines of a seed sale are worth and keeps each mix in step with its
 * components. A sold_lines object copies the columns of the screen, and its methods reckon with
 * these copies. settle_mix writes to the screen and to the copies alike, so that later calls on
 * the same object see the new figures. take_parts_along goes the other way, from a quantity typed
 * for a mix down to its components. Numbers made of the grouping and of the components tell
 * whether a mix has to be settled again.
 */
#include "sums.h"

#include <cmath>
#include <utility>
#include "alerts/alerts.h"
#include "get/common.h"
#include "grkit/pure_seed.h"
#include "orders.h"
#include "typed_head.h"

static double decimal(amount n) { return static_cast<double>(n) / quantity_one; }

sold_lines::sold_lines(const seed_sale_block& b, record_handle screen)
    : m(b),
      screen(screen),
      shipped(screen, b.at.shipped),
      prices(screen, b.at.price),
      exact_prices(screen, b.at.exact_price),
      discounts(screen, b.at.discount),
      told_discounts(screen, b.at.told_discount),
      taxable(screen, b.at.taxable),
      units(screen, b.at.unit),
      packages(screen, b.at.package),
      pure(screen, b.at.is_pls),
      shares(screen, b.at.pls_share),
      amounts(screen, b.at.amount),
      codes(screen, b.at.combined ? b.at.combined : b.at.line_codes),
      count(std::max({shipped.lines(), prices.lines(), amounts.lines(), occ_count(screen, b.at.item),
                      occ_count(screen, b.at.description)})),
      known(b.database) {
  // A sale without the field `credited` is an order. If 5 were ordered and the quantity stands at
  // -2, it counts as 0. If the ordered quantity is itself negative, the line stays as it is. Only
  // the copy of the column is changed, not the screen.
  const bool is_order = !m.at.credited;
  for (int line = is_order ? shipped.lines() : 0; line;
       --line)  // more was shipped than ordered: nothing is open
    if (shipped.quantity(line) < 0 && *occ_text(screen, m.at.ordered, line) &&
        quantity_of(occ_text(screen, m.at.ordered, line)) >= 0)
      shipped.put(line, "0");
  if (is_order) return;
  const column ordered(screen, m.at.ordered);  // where only that is known, nothing is shipped yet
  for (int line = ordered.lines(); line; --line)
    if (shipped[line].empty() && !ordered[line].empty()) shipped.put(line, "0");
}

const seed_goods& sold_lines::goods(int line) {
  // The lot goes before its variety. Only a line without a lot is judged by the variety itself.
  const mlDMA lot = occ_value(screen, m.at.lot(), line);
  return known[lot ? lot : occ_value(screen, m.at.item, line)];
}

// Mixes -----------------------------------------------------------------------------------------------------

bool sold_lines::is_mix(int line) {
  return occ_value(screen, m.at.item, line) && goods(line).has_class("OSM");
}

bool sold_lines::is_component(int line) {
  // This doesn't look whether a mix stands above; mix_above does. The check against `count` also
  // ends the loops that walk down from a mix until a line is no component.
  return line <= count && occ_value(screen, m.at.item, line) && !goods(line).has_class("OSM,NSD,NDP");
}

int sold_lines::mix_above(int line) {
  if (!is_component(line)) return 0;
  int head = line;
  while (head > 0 && is_component(head)) --head;
  return head > 0 && is_mix(head) ? head : 0;
}

std::vector<int> sold_lines::mixes() {
  std::vector<int> all(count);
  // One pass from the top: a mix, two seeds, a line of other goods and one more seed give 0, 1, 1,
  // 0, 0. The other goods end the mix, so the last seed belongs to none.
  for (int line = 1, head = 0; line <= count; ++line) {
    if (head && is_component(line))
      all[line - 1] = head;
    else
      head = is_mix(line) ? line : 0;
  }
  return all;
}

bool sold_lines::goes_on(int line) {
  const mlDMA variety = occ_value(screen, m.at.item, line);
  if (line < 2 || !variety || !list_shares_item(codes[line].c_str(), "+") || is_mix(line)) return false;
  // Texts are compared, not numbers: 8.6 and 8.60 are different prices here. The lot isn't
  // compared, so two lots of one variety may go together.
  const auto same = [line](const column& c) { return c[line] == c[line - 1]; };
  return variety == occ_value(screen, m.at.item, line - 1) && same(units) && same(prices) &&
         same(discounts) && same(pure);
}

std::vector<amount> sold_lines::worths() {
  std::vector<priced_line> lines(count);
  const std::vector<int> mix = mixes();
  for (int line = 1; line <= count; ++line) {
    const bool is_head = line < count && mix[line] == line;
    lines[line - 1] = {is_head         ? priced_line::mix
                       : mix[line - 1] ? priced_line::component
                                       : priced_line::alone,
                       shipped.quantity(line, quantity_one),
                       prices.number(line),
                       exact_prices.number(line),
                       takes_discounts ? discounts.number(line) : 0,
                       goes_on(line)};
  }
  return worth_of_lines(lines);
}

double sold_lines::bulk_quantity(int line, const seed_unit& wanted) {
  double quantity = decimal(shipped.quantity(line, quantity_one));
  // Pure live seed becomes bulk before the unit is converted: 80 pounds of it at a live share of
  // 80 percent are 100 in bulk. What can't be converted adds 0 to the mix.
  if (is_pure(line)) pls_to_bulk_f(goods(line), &quantity, nullptr, decimal(shares.number(line)));
  return to_uomf(&quantity, unit(line), wanted, goods(line)) ? quantity : 0;
}

amount sold_lines::quantity_of_mix(int head) {
  const seed_unit unit_of_mix = unit(head);
  double quantity = 0;
  // Components may have different live shares, so they are added up in bulk, and only the sum is
  // turned into pure seed by the mix's own share. It is rounded once, at the end.
  for (int line = head + 1; is_component(line); ++line) quantity += bulk_quantity(line, unit_of_mix);
  if (is_pure(head)) bulk_to_pls_f(goods(head), &quantity, nullptr, decimal(shares.number(head)));
  return std::llround(quantity * quantity_one);
}

amount sold_lines::ordered_of_mix(int head) {
  column ordered = shipped;
  for (int line = head + 1; is_component(line); ++line)
    if (!m.at.ordered.empty(line)) ordered.put(line, m.at.ordered.text(line));
  // quantity_of_mix reads `shipped`, so the ordered quantities take its place for this one call.
  // The second swap has to come before the return, or all later sums would go by what was ordered.
  // A component without an ordered quantity counts with the shipped one.
  std::swap(shipped, ordered);
  const amount sum = quantity_of_mix(head);
  std::swap(shipped, ordered);
  return sum;
}

amount sold_lines::cost_of_mix(int head) {
  amount cost = 0;
  for (int line = head + 1; is_component(line); ++line)
    cost += full_worth(shipped.quantity(line, quantity_one), m.at.unit_cost.number(line));
  const amount total = quantity_of_mix(head);
  // Without a quantity there is nothing to divide the cost by: it is 0.
  return total ? price_of_mix(cost, total) : 0;
}

// Wherever its lines are moved together, a mix stays what it is.
std::size_t sold_lines::grouping() {
  constexpr std::size_t spread = 0x9E3779B97F4A7C15;
  std::map<int, std::size_t> parts;
  for (const int mix : mixes())
    if (mix) ++parts[mix];
  std::size_t told = 0;
  // Sums don't depend on order, so mixes of 2 and 3 components give the same number as 3 and 2.
  // Each count is scrambled before it is added, as the bare counts of 2 and 3 would add up to 5
  // just like 1 and 4.
  for (const auto& [mix, count] : parts) told += (count * spread ^ spread >> count % 32) * spread;
  return told;
}

bool sold_lines::settle_regrouped(std::size_t& known_grouping) {
  const std::size_t now = grouping();
  // The new grouping is remembered even if no mix needs settling, so the same change isn't handled
  // twice. Below, a mix is left alone if it has a price of its own and its quantity still fits its
  // components.
  if (now == std::exchange(known_grouping, now)) return false;
  for (int line = 1; line < count; ++line)
    if (is_mix(line) && is_component(line + 1) &&
        (prices[line].empty() || quantity_of_mix(line) != shipped.quantity(line) || !has_own_price(line)))
      put_money_or_none(m, m.at.amount, settle_mix(line), line);
  return true;
}

std::size_t sold_lines::parts() {
  std::string parts;
  const std::vector<int> all = mixes();
  const column costs(screen, m.at.unit_cost);
  // Only components go in, not the mix's own line: settling changes that line and would otherwise
  // look like another change. The bar keeps neighbours apart, since "1" and "23" would read like
  // "12" and "3".
  for (int line = 1; line <= count; ++line)
    if (all[line - 1])
      for (const std::string& told :
           {shipped[line], units[line], packages[line], pure[line], shares[line], prices[line],
            discounts[line], costs[line], std::to_string(occ_value(screen, m.at.lot(), line))})
        parts += told + '|';
  return std::hash<std::string>{}(parts);
}

int sold_lines::changed_mix(seed_sale_block& b) {
  if (is_in_lines(m) && was_edited()) ::note_typed_terms(b, current_pws()->curline);
  note_typed_terms();
  const std::size_t now = parts();
  // The number is replaced at once, so a change is reported a single time. If the cursor isn't on
  // a component, the result is 0 even though something has changed.
  const bool is_changed = now != std::exchange(b.parts_summed, now);
  return is_changed && is_in_lines(m) ? mix_above(current_pws()->curline) : 0;
}

// Typed before it had components, a mix may have the customer's own discount, which they have now.
void sold_lines::leave_discount_to_parts(int head) {
  constexpr amount rate_of_percent = 100;
  const amount own = rounded_quotient(m.name_rate, rate_of_percent);
  // It is dropped only if the mix and its first component both have exactly the customer's own
  // rate. Kept on both, it would be taken off twice, as the worth of the components is reckoned
  // with their discounts. Any other discount of the mix stays.
  if (!own || discounts.number(head) != own || discounts.number(head + 1) != own) return;
  m.at.discount.put("", head);
  discounts.put(head, "");
}

amount sold_lines::settle_mix(int head) {
  // This comes before the worths are added up, which read the discounts.
  leave_discount_to_parts(head);
  amount sum = worth_of_parts(head);
  const amount total = quantity_of_mix(head);
  const bool starts_to_come_back = total < 0 && shipped.quantity(head) >= 0;
  m.at.shipped.put_quantity(total, head);
  if (starts_to_come_back && m.at.vat_rate) take_vat_back(m, head);
  if (!m.at.shipped.is_current()) m.at.ordered.put_quantity(ordered_of_mix(head), head);
  // The copy takes the new total, too. With a total of 0 the method ends here, before anything is
  // divided by it, and the price of the mix stays as it was.
  shipped.put(head, quantity_text(total));
  if (!total) return 0;
  // Or what somebody has typed, here or on the credited invoice.
  const sold_for charged = m.at.credited.link() && total < 0 ? charged_before(m, head) : sold_for{};
  // What the credited invoice charged goes before what was agreed: the latter is looked up only if
  // there is no such charge.
  const agreed_mix* const agreed = charged ? nullptr : agreed_for(head);
  const amount discount = agreed ? agreed->discount : charged.discount;
  if (discount && m.at.discount.empty(head)) {
    m.at.discount.put_number(discount, head);
    discounts.put_number(head, discount);
  }
  constexpr amount rounding = 1;
  amount exact = price_of_mix(sum, total) * exact_units;
  // The invoice's price counts only if it is more than one step away from that of the components.
  // If they give 86000 and it had 86001, theirs stays; at 86002 the invoice's is taken and the sum
  // is worked out from it again. An agreed price is taken however near it is.
  const amount off = std::abs(rounded_quotient(charged.price - exact, exact_units));
  if (agreed || (charged && off > rounding)) {
    exact = agreed ? agreed->price : charged.price;
    sum = full_worth(total, rounded_quotient(exact, exact_units), exact);
  }
  if (charged.was_given_away)
    give_away(m, head);
  else
    put_exact_price(m, exact, head);
  // The agreed tax is an amount, not a rate, so it fits no other quantity than the one it was
  // agreed for.
  if (agreed && agreed->quantity == total && m.at.vat) put_money_or_none(m, m.at.vat, agreed->vat, head);
  put_money_or_none(m, m.at.unit_cost, cost_of_mix(head), head);
  // The copies are read back from the screen, so that costs_its_parts and worths see the settled
  // price if this object is asked again.
  prices.put_number(head, m.at.price.number(head));
  exact_prices.put(head, m.at.exact_price.text(head));
  const amount coming_back = worth_of_part(m, head, sum);
  told_discounts.put(head, m.at.told_discount.text(head));
  return coming_back;
}

bool sold_lines::costs_its_parts(int head) {
  const amount quantity = shipped.quantity(head);
  // A mix without quantity has no price to compare, so the answer is false.
  return quantity && prices.number(head) == price_of_mix(worth_of_parts(head), quantity);
}

amount sold_lines::worth_of_parts(int head) {
  const std::vector<amount> worth = worths();
  amount sum = 0;
  for (int line = head + 1; is_component(line); ++line) sum += worth[line - 1];
  return sum;
}

bool sold_lines::has_cost_its_parts(int head) {
  if (costs_its_parts(head)) return true;
  int parts = 0;
  while (is_component(head + parts + 1)) ++parts;
  const amount worth = full_worth(shipped.quantity(head), prices.number(head));
  // Each component may have been rounded, so the difference may be as large as their number: up to
  // 3 for three of them. A price that somebody has typed is never taken for theirs, unless it is
  // exactly that.
  return worth && !is_typed(m.at.price, head) && std::abs(worth - worth_of_parts(head)) <= parts;
}

static std::vector<int> mixes_where(const seed_sale_block& m, bool (sold_lines::*is_so)(int head)) {
  sold_lines lines(m);
  std::vector<int> all;
  for (int line = 1; line < lines.count; ++line)
    if (lines.is_mix(line) && lines.is_component(line + 1) && (lines.*is_so)(line)) all.push_back(line);
  return all;
}

std::vector<int> mixes_at_parts(const seed_sale_block& m) {
  return mixes_where(m, &sold_lines::costs_its_parts);
}

std::vector<int> mixes_once_at_parts(const seed_sale_block& m) {
  return mixes_where(m, &sold_lines::has_cost_its_parts);
}

void settle_mixes(const seed_sale_block& m, const std::vector<int>& mixes) {
  // Each mix gets a fresh sold_lines, which reads the screen as the mix before has left it.
  for (const int mix : mixes) put_money_or_none(m, m.at.amount, sold_lines(m).settle_mix(mix), mix);
}

// Quantities are rounded to 0.0001. Multiplied, such a one may be off by half as many of these.
static amount rounding_error(amount now, amount before) { return std::abs(before ? now / before : 0) / 2; }

amount rescaled(amount quantity, amount now, amount before) {
  // 4.6667 of 7, when 7 becomes 3,000, is exactly 2,000.0143. In steps of 0.0001, 30,000,000 /
  // 70,000 is 428, so it may be off by 214. The distance to 2,000 is 143, and 2,000 it is. If
  // `now` is less than twice `before`, the whole division leaves no room and the exact figure
  // stays.
  const amount exact = rounded_product(quantity, now, before), off = rounding_error(now, before);
  // The coarsest step is tried first, from 1,000 down, so the first that fits is the roundest. A
  // result of 0 is passed over: a small quantity must not vanish.
  for (amount step = 1000 * quantity_one; off && step > 1; step /= 10)
    if (const amount round = rounded_quotient(exact, step) * step; round && std::abs(round - exact) <= off)
      return round;
  return exact;
}

void take_parts_along(seed_sale_block& m, int head, field typed, const std::string& shipped_before,
                      const std::function<void(int part)>& part_typed) {
  if (!goods_of(m, head).has_class("OSM")) return;
  sold_lines lines(m);
  std::vector<int> parts;
  for (int part = head + 1; lines.is_component(part); ++part)
    if (!m.at.ordered.empty(part)) parts.push_back(part);
  if (parts.empty()) return;
  for (const int part : parts)
    if (sold_line_typed_over* const over = typed_over_on(m, part); over && over->is_replaced)
      over->mix_ordered = typed == m.at.ordered ? typed.quantity(head) : 0;
  // `typed` may be the shipped column itself, which has the new quantity already. Whether the mix
  // costs its parts can only be told by the quantity that its price was made for.
  lines.shipped.put(head, shipped_before);
  bool costs_its_parts = lines.costs_its_parts(head);

  // This is a reference: what is put into it is what quantity_of_mix adds up. The components'
  // ordered quantities are tried first, then the shipped ones, then those kept when the mix was
  // emptied.
  column& made_of = lines.shipped;
  made_of = column(0, m.at.ordered);
  if (!lines.quantity_of_mix(head)) made_of = column(0, m.at.shipped);
  if (!lines.quantity_of_mix(head))
    for (const int part : parts) made_of.put(part, quantity_text(m.at.before_emptied.quantity(part)));
  const amount whole = lines.quantity_of_mix(head), now = whole ? typed.quantity(head) : 0;
  if (!now) typed.put_quantity(0, head);
  if (!whole) return;
  // costs_its_parts is false for a quantity of 0, so it is asked again with the whole one.
  if (!quantity_of(shipped_before.c_str())) {  // its price is still that of the quantity before
    made_of.put(head, quantity_text(whole));
    costs_its_parts = lines.costs_its_parts(head);
  }
  for (const int part : parts) {
    // The quantities are kept before they become 0, as nothing else would tell the proportions
    // afterwards. Otherwise components of 60 and 40 under a mix typed as 50 become 30 and 20.
    if (!now) m.at.before_emptied.put_quantity(made_of.quantity(part), part);
    typed.put_quantity(rescaled(made_of.quantity(part), now, whole), part);
    part_typed(part);
  }

  // Each was rounded: the last one has what is left.
  const int last = parts.back();
  // The rest is in the mix's unit, so it can be added to the last component only if that has the
  // same unit and isn't pure live seed.
  const bool is_alike = m.at.unit.text(last) == m.at.unit.text(head) && m.at.is_pls.empty(last);
  // Three components of 1 each, raised to 10 together, get 3.3333 each: 0.0001 is missing, and the
  // last one gets 3.3334. A rest beyond this bound isn't from rounding and is left alone.
  const amount rounding = std::max<amount>(rounding_error(now, whole), 1) * std::ssize(parts);
  if (const amount rest = now - sold_lines(m).quantity_of_mix(head);
      is_alike && rest && std::abs(rest) <= rounding) {
    typed.put_quantity(typed.quantity(last) + rest, last);
    part_typed(last);
  }
  // A mix with another price than its components make isn't settled here, so that price stays.
  if (costs_its_parts) settle_mixes(m, {head});
}

// Pounds ----------------------------------------------------------------------------------------------------

std::string pounds_text(double pounds) {
  std::string shown =
      get::trimmed(get::pictured("###,###,###,###^####", std::llround(pounds * quantity_one)));
  return num_text_trim_zeros(shown.data());
}

double sold_lines::weigh(int line) {
  const seed_goods& sold = goods(line);
  double pounds = decimal(shipped.quantity(line)),
         price = decimal(exact_price(prices.number(line), exact_prices.number(line))) / exact_units;
  if (pounds == 0 || !sold || sold.has_class("PAK,NDP,NSD")) return 0;
  const quiet_units quiet;
  // The price is converted along with the quantity: 3 bags of 50 pounds at 10.00 become 150 pounds
  // at 0.20. If the unit can't be converted, nothing is remembered for the line.
  if (!to_uomf(&pounds, unit(line), {"L"}, sold, &price)) return 0;
  if (is_pure(line)) pls_to_bulk_f(sold, &pounds, &price, decimal(shares.number(line)));
  weights.put(line, pounds_text(pounds));
  // Without a lot nobody knows how many seeds a pound has.
  const bool is_known = sold.is_lot() || !std::strchr("MXCZB", units[line].empty() ? 'L' : units[line][0]);
  if (const amount of_pound = std::llround(price * quantity_one); of_pound && is_known)
    prices_of_pound.put_number(line, of_pound);
  return pounds;
}

static void put_changed(const column& texts, field at) {
  if (at && column(0, at).texts != texts.texts) texts.put_into(0, at);
}

void sold_lines::put_weights() const {
  put_changed(weights, m.at.weight);
  put_changed(prices_of_pound, m.at.price_of_pound);
}

// What goes with a price ------------------------------------------------------------------------------------

void warn_of_cost(seed_sale_block& m) {
  const int line = current_pws()->curline;
  const amount cost = m.at.unit_cost.number(line);
  // A price equal to the cost is not below it, and an empty one is not taken for 0.
  if (!is_in_lines(m) || !cost || m.at.price.empty(line) || m.at.price.number(line) >= cost) return;
  if (m.line_below_cost == line) return;
  m.line_below_cost = line;
  if (!current_pws()->has(flag::driven)) show_alert(alert::plain, "Selling price of this line is below cost");
}

amount put_vat(const sold_lines& lines, int line, amount worth) {
  const seed_sale_block& m = lines.m;
  const bool taxed = m.at.is_vat.text(line).starts_with('Y');
  // A taxed line that has a price but no rate gets the service rate. With 8.125 percent, kept as
  // 81250, a worth of 200.00 bears 16.25 of tax.
  if (taxed && !m.at.vat_rate.number(line) && !lines.prices[line].empty())
    m.at.vat_rate.put_amount(m.service_tax, line);
  const amount vat = taxed ? rounded_product(worth, m.at.vat_rate.number(line), rate_one) : 0;
  // A line that is no longer taxed has its old tax replaced by 0. If it never had one, the field
  // stays empty.
  if (taxed || !m.at.vat.empty(line)) put_money_or_none(m, m.at.vat, vat, line);
  return vat;
}

void renew_lines_below(const seed_sale_block& m, int line) {
  if (!follows_above(m, line + 1)) return;
  sold_lines lines(m);
  lines.takes_discounts = false;
  const std::vector<amount> worths = lines.worths();
  // Only a difference of exactly one is put right, as that comes from rounding. A larger one has
  // another reason, and the amount stays.
  for (int n = line + 1; n <= lines.count && follows_above(m, n); ++n)
    if (const amount worth = worth_of_part(m, n, worths[n - 1]);
        std::abs(worth - lines.amounts.number(n)) == 1)
      put_money(m, m.at.amount, worth, n);
}

// Commands for whole lines ----------------------------------------------------------------------------------

void note_moved_lines(document_block& b) {
  auto& m = static_cast<seed_sale_block&>(b);
  const PWS* task = current_pws();
  note_typed_head(m);
  keep_told_price(m);
  if (field{static_cast<std::uint16_t>(m.common.currency)}.is_current()) m.order_of_currency = 0;
  // What was typed is noted on every call, but only copying and inserting go on from here. A
  // deleted line is marked by line_deleted.
  if (task->reqevent != field_event::copy_line && task->reqevent != field_event::insert_line) return;
  m.lines_moved = true;
  if (task->reqevent == field_event::copy_line && is_in_lines(m)) m.copied_line = task->curline;
}

// It is about to go, and counts no longer: neither in the sums nor in the mix above it.
void line_deleted(seed_sale_block& m, int line) {
  // Refusals and the cost warning are kept by line number. Left as they are, they would count for
  // the line that moves up into this one's place.
  for (refusal* r : {&m.item_refused, &m.account_refused})
    if (r->where && r->line == line) *r = {};
  m.line_below_cost = 0;
  m.lines_moved = true;
  drop_discounts(m, line);
  // The others are looked up while the line still has its figures, and follow_list comes last,
  // when its quantity is 0 and no longer counts for them.
  std::vector<int> others = lines_at_list(m, line);
  std::erase(others, line);
  for (const field f : {m.at.price, m.at.unit_cost, m.at.amount}) clear_money(m, f, line);
  m.at.shipped.put("0", line);
  if (!m.at.ordered.empty(line)) m.at.ordered.put("0", line);
  follow_list(m, others);
}

amount sum_of_lines(const seed_sale_block& m) { return column(0, m.at.amount).total(); }

void follow_copied_lines(document_block& b) {
  auto& m = static_cast<seed_sale_block&>(b);
  copy_discounts(m);
  // Totals are worked out again only in a changed document, and there only if lines were moved or
  // the amounts no longer add up to what was last summed.
  if (!b.changed || (!m.lines_moved && sum_of_lines(m) == m.summed)) return;
  m.lines_moved = false;
  m.mixes_summed = ~0ULL;  // unknown: a mix may stand above the components of another now
  b.kind->totals(b);
}
