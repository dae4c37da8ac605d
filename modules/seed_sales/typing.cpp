// What follows when a column of a line is typed: units and packages, prices, pure live seed.
#include <cmath>
#include "alerts/alerts.h"
#include "grkit/line_worth.h"
#include "grkit/packages.h"
#include "grkit/pure_seed.h"
#include "modules/document/records.h"
#include "modules/selling/selling.h"
#include "orders.h"
#include "prompt_entry.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "seed_sales.h"
#include "seed_units.h"
#include "seedstock/varieties.h"
#include "sums.h"
#include "tables/screen.h"
#include "tables/seed_invoice.h"

static double decimal(amount n) { return static_cast<double>(n) / quantity_one; }

// What every line needs that costs something, also one of words alone.
void complete_line(const seed_sale_block& m, int line) {
  if (!m.at.price.number(line)) return;
  put_usual_account(m, line);
  if (m.at.taxable.empty(line)) m.at.taxable.put(usual_tax_mark(m, line), line);
}

void account_typed(seed_sale_block& m, const composite_account& account, int line) {
  const field mark = m.at.taxable;
  const bool is_usual = mark.text(line) == usual_tax_mark(m, line) && !is_typed(mark, line);
  m.at.account.put_parts(account, line);
  if (account == composite_account{}) complete_line(m, line);  // emptied, it is the usual one again
  if (!is_usual || mark.text(line) == usual_tax_mark(m, line)) return;
  mark.put(usual_tax_mark(m, line), line);
  m.kind->totals(m);
}

// Emptied, a price is again what a contract, a work sheet, an order or the list says, or the components of a
// mix cost. Whoever gives the seed away types 0.
static void price_again(seed_sale_block& m, int line) {
  if (const amount agreed = m.agreed_price(m, line)) return put_exact_home_price(m, agreed, line);
  const bool is_ordered_service = !m.at.item.link(line) && m.at.source.link(line);
  if (const amount ordered = is_ordered_service ? price_in_order(m, line) : 0)
    return put_exact_price(m, ordered, line);
  price_lines(m, line);
  sold_lines lines(m);
  if (!m.at.price.empty(line) || !lines.is_mix(line) || !lines.is_component(line + 1)) return;
  m.agreed_mixes->erase(m.at.description.link(line));
  settle_mixes(m, {line});
}

line_figures line_figures_of(const seed_sale_block& m) {
  line_figures f{.item = m.at.item,
                 .price = m.at.price,
                 .amount = m.at.amount,
                 .ordered = m.at.ordered,
                 .may_be_free = true};
  take_charged(f, m.at.shipped);
  return f;
}

// What the clerk has told last holds, an amount in place of any discount. When that amount was a mistake, a
// discount that was typed, or came with an order, is back. Else the line costs what is usual. True: it comes
// to the amount.
static bool charge_as_told(seed_sale_block& m, int line, amount before) {
  const seed_sale_fields& at = m.at;
  const told_cost told = last_told_cost(line_figures_of(m), line);
  const bool by_price = told.by && told.by == at.price,
             by_amount = told.by && told.by == at.amount && told.quantity;  // or it waits until some are sold
  if (by_amount) {
    if (told.figure)
      put_exact_price(m, rounded_product(told.figure, exact_units * units_in_cent, told.quantity), line);
    else
      give_away(m, line);
    const bool is_customers_own = !is_typed(at.discount, line) && !at.source.link(line);
    if (!at.discount.empty(line) && !is_customers_own) set_aside(at.discount, line);
    at.discount.put("", line);
  } else if (!by_price) {
    clear_money(m, at.price, line);
    at.exact_price.put("", line);
  } else if (at.price.empty(line) || at.price.number(line) != told.figure) {
    at.exact_price.put("", line);
    put_money(m, at.price, told.figure, line);
  }
  if (!by_amount && at.discount.empty(line)) take_back(at.discount, line);
  // The line stands alone now, or no longer: that leaves the others of its variety another quantity.
  mark_typed(at.price, line);
  if (at.price.empty(line)) price_again(m, line);
  follow_price(m, line, before);
  complete_line(m, line);
  follow_list(m, lines_at_list(m, line));
  if (!by_amount) take_customers_discount(m, line);
  const bool comes_to_it = by_amount && at.shipped.quantity(line, quantity_one) == told.quantity;
  if (comes_to_it) put_money(m, at.amount, told.figure, line);
  return comes_to_it;
}

// Where the company has the setting UPRICE_IS_PER_LB, a price is typed for a pound; on orders for the unit
// that the package names, as in 80M BAG. "": for that of the line.
static std::string unit_of_typed_price(const seed_sale_block& m, int line) {
  const bool is_order = !m.at.credited;
  if (!setting_is_on("UPRICE_IS_PER_LB")) return "";
  return is_order ? ParseHowpak(m.at.package.text(line)).unit : "L";
}

double price_as_typed(const seed_sale_block& m, int line) {
  const quiet_units quiet;
  const std::string unit = unit_of_typed_price(m, line);
  double price = static_cast<double>(exact_price(m, line));
  const bool is_converted = !unit.empty() && is_typed(m.at.price, line) && m.at.item.link(line) &&
                            to_uomf(nullptr, unit_of(m, line), {unit}, goods_of(m, line), &price);
  return is_converted ? price : 0;
}

void put_price_as_typed(const seed_sale_block& m, int line, double price) {
  const std::string unit = unit_of_typed_price(m, line);
  if (price == 0 || unit.empty() || !to_uomf(nullptr, {unit}, unit_of(m, line), goods_of(m, line), &price))
    return;
  const price_conversion converted(m, line);
  put_exact_price(m, std::llround(price), line);
}

void price_typed(seed_sale_block& m, int line) {
  const seed_sale_fields& at = m.at;
  const amount before = exact_price(text_to_int64(current_pws()->before_text), at.exact_price.number(line));
  at.exact_price.put("", line);
  if (was_edited()) put_price_as_typed(m, line, static_cast<double>(exact_price(m, line)));
  keep_twin(m, at.price, line);
  note_typed_cost(line_figures_of(m), line);
  charge_as_told(m, line, before);
}

bool amount_typed(seed_sale_block& m, int line) {
  const bool is_order = !m.at.credited, has_open = m.at.shipped.quantity(line);
  line_figures typed = line_figures_of(m);
  if (is_order && !has_open) typed.charged = {};  // all of it was shipped: it is for what was ordered
  note_typed_cost(typed, line);
  return charge_as_told(m, line, exact_price(m, line));
}

void charge_told_amount(seed_sale_block& m, int line) {
  const bool is_quantity = m.at.ordered.is_current() || m.at.shipped.is_current(),
             is_charged = m.at.item.link(line) && is_typed(m.at.price, line);
  if (is_quantity && !is_charged && last_told_cost(line_figures_of(m), line).by == m.at.amount)
    charge_as_told(m, line, exact_price(m, line));
}

// From the item on, an amount is for as many as there are by then. And whoever empties a price that was a
// mistake has the one that an amount tells, which is his, too.
void keep_told_price(const seed_sale_block& m) {
  const PWS* const task = current_pws();
  const field typed{static_cast<std::uint16_t>(task->input_prompt)};
  const int line = std::max<int>(task->input_line, 1);
  if (!was_edited() || (typed != m.at.price && typed != m.at.item)) return;
  const bool is_told = last_told_cost(line_figures_of(m), line).by;
  if (is_told && typed == m.at.price) mark_typed(typed, line);
}

// A typed rate tells whether the line is taxed, and a typed tax tells both. When that was a mistake, and is
// emptied, they are as before.
static void tells(field typed, std::initializer_list<field> told, int line) {
  const bool is_told = !typed.empty(line), was_told = was_ever_typed(typed, line);
  for (const field f : told)
    if (is_told && !was_told)
      set_aside(f, line);
    else if (!is_told && was_told && !take_back(f, line))
      f.put("", line);
}

void vat_rate_typed(const seed_sale_block& m, int line) {
  forget_typed(m.at.vat, line);
  tells(m.at.vat_rate, {m.at.is_vat}, line);
  if (!m.at.vat_rate.empty(line)) m.at.is_vat.put(m.at.vat_rate.number(line) ? "Y" : "N", line);
}

void vat_typed(const seed_sale_block& m, int line) { tells(m.at.vat, {m.at.is_vat, m.at.vat_rate}, line); }

// Acres -----------------------------------------------------------------------------------------------------

static std::string acres_in_words(amount acres) {
  char text[40];
  text_copy_max(text, std::to_string(acres).c_str(), sizeof text - 1);
  num_text_trim_zeros(num_text_scale_down(text, money_decimals, sizeof text - 1));
  return std::string(" (") + text + " acres)";
}

void name_acres(const seed_sale_block& m, amount acres, int line) {
  const conversion of_words(m.at.description, line);
  std::string text = m.at.description.text(line);
  if (text_find_nocase(text.c_str(), "ACRES)")) text = get::trimmed(text.substr(0, text.rfind('(')));
  m.at.description.put(text + (acres ? acres_in_words(acres) : ""), line);
}

amount acres_named(const std::string& description) {
  const std::size_t bracket = description.rfind('(');
  if (!text_find_nocase(description.c_str(), "ACRES)") || bracket == description.npos) return 0;
  return std::llround(num_text_to_double(description.c_str() + bracket + 1) * money_one);
}

void sow_acres(const seed_sale_block& m, amount before, amount now, bool on_all_lines) {
  constexpr amount one_acre = 100;
  bool in_mix = false, after_mix = false;
  double sown = 0;  // acres for which the mix has its quantities
  goods_at_hand known(m.database);
  for (int line = 1; line <= last_line(m); ++line) {
    const mlDMA variety = m.at.item.link(line);
    const bool is_head = variety && known[variety].has_class("OSM");
    in_mix = variety && (is_head || in_mix);
    after_mix |= is_head;
    if (is_head) sown = before ? acres_sown(m, before, line) : one_acre;
    if (is_head || (on_all_lines && after_mix && variety)) name_acres(m, now, line);
    if (!in_mix) continue;
    const bool waits = m.at.credited && m.at.shipped.empty(line) && !m.at.ordered.empty(line);
    for (const field column : {m.at.ordered, m.at.shipped})
      if (column != m.at.shipped || !waits)
        column.put_quantity(
            rescaled(column.quantity(line, quantity_one), (now ? now : one_acre) * quantity_one,
                     std::llround(sown * quantity_one)),
            line);
  }
}

// Where the company has told its treatments, those that suit the line's variety become the list of the field.
void list_treatments(const seed_sale_block& m) {
  const record_ptr variety = get::read(T_ITEM, m.at.item.link(current_pws()->curline));
  const std::string told = GetTreatmentList(m.database);
  if (told.empty() || !variety) return;
  std::string list;
  for (const std::string& one : BuildTreatmentDropBox(variety.get(), told))
    list += (list.empty() ? "" : get::line_break) + one;
  // Without its button the field would take the list for what new lines begin with.
  redefine(m.at.treatment, screen::text::flags,
           std::to_string(action(m.at.treatment) | prompt_flag::list_button));
  redefine(m.at.treatment, screen::text::default_text, list);
}

// Units and packages ----------------------------------------------------------------------------------------

namespace {

seed_sale_block::measured_price measured(const seed_unit& unit, amount price) {
  seed_sale_block::measured_price p{.price = price};
  text_copy_max(p.unit, unit.unit.c_str(), sizeof p.unit - 1);
  text_copy_max(p.package, unit.package.c_str(), sizeof p.package - 1);
  return p;
}

// A bag for 55.50 is a pound for 1.0704, and where only that is known, 51.85 pounds are 55.5022. What is as
// near as that to the price in the list is that price.
void take_listed_price(const seed_sale_block& m, amount before, int line) {
  const amount now = exact_price(m, line), listed = listed_price(m, line);
  if (!before || !listed) return;
  const double rounding =
      exact_units * (std::fabs(static_cast<double>(now) / static_cast<double>(before)) / 2 + 1);
  if (std::fabs(static_cast<double>(now - in_document_currency(m, listed))) > rounding) return;
  put_exact_home_price(m, listed, line);
}

// A pound for 3.48 is a thousand seeds for 0.0166. When the pound was right after all, it costs 3.48 again.
void convert_price(seed_sale_block& m, const seed_unit& before, int line) {
  auto& known = m.converted_price;
  const mlDMA variety = m.at.item.link(line);
  const seed_sale_block::measured_price stands = measured(before, exact_price(m, line));
  if (known.line != line || known.variety != variety || known.now.price != stands.price ||
      text_compare(known.now.unit, stands.unit) || text_compare(known.now.package, stands.package))
    known = {line, variety, stands};
  const price_conversion converted(m, line);
  double price = static_cast<double>(known.before.price);
  if (to_uomf(nullptr, {known.before.unit, known.before.package}, unit_of(m, line), goods_of(m, line),
              &price))
    put_exact_price(m, std::llround(price), line);
  take_listed_price(m, known.before.price, line);
  known.now = measured(unit_of(m, line), exact_price(m, line));
}

// The clerk has told the price, or the amount that makes it, for the unit that he puts right only now. Or a
// package was wrong in the variety's record, too, and the list has the price for the right one.
bool price_is_for_right_unit(const seed_sale_block& m, const seed_unit& before, int line) {
  const amount told = exact_price(m, line), listed = in_document_currency(m, listed_price(m, line));
  if (std::abs(told - listed) < exact_units) return true;
  double converted = static_cast<double>(told);
  return last_told_cost(line_figures_of(m), line).by &&
         to_uomf(nullptr, before, unit_of(m, line), goods_of(m, line), &converted) &&
         is_for_right_unit(static_cast<double>(told), converted, static_cast<double>(listed));
}

// One that was typed stays what it is, and may have been for the right unit already. That of the goods is
// found anew, since a converted one is less exact.
void follow_cost(const seed_sale_block& m, const seed_unit& before, int line) {
  if (!is_typed(m.at.unit_cost, line)) return put_cost(m, line);
  const conversion of_cost(m.at.unit_cost, line);
  const seed_unit now = unit_of(m, line);
  const auto told = static_cast<double>(m.at.unit_cost.number(line)),
             usual = static_cast<double>(in_document_currency(m, cost_of(m, line, now)));
  double cost = told;
  if (to_uomf(nullptr, before, now, goods_of(m, line), &cost) && !is_for_right_unit(told, cost, usual))
    put_money_or_none(m, m.at.unit_cost, std::llround(cost), line);
}

// In whatever unit, a mix is as much as its components. True: it also costs what they do.
bool measure_mix(const seed_sale_block& m, int line) {
  sold_lines lines(m);
  if (!lines.is_mix(line) || !lines.is_component(line + 1)) return false;
  const bool costs_its_parts = lines.costs_its_parts(line);
  m.at.ordered.put_quantity(lines.ordered_of_mix(line), line);
  m.at.shipped.put_quantity(lines.quantity_of_mix(line), line);
  return costs_its_parts;
}
}

seed_unit unit_before(const seed_sale_block& m, int line) {
  seed_unit before = unit_of(m, line);
  (m.at.unit.is_current() ? before.unit : before.package) = current_pws()->before_text;
  if (before.unit.empty()) before.unit = "L";
  return before;
}

bool unit_typed(seed_sale_block& m, int line) {
  if (is_abandoned() || !was_edited() || !may_change(m)) return false;
  const seed_unit before = unit_before(m, line);
  const std::vector<int> at_list = lines_at_list_before(m, line);
  // Whoever empties the unit means the usual one, and so he did with a price that he has typed since.
  const bool is_priced_so =
      m.at.unit.is_current() && m.at.unit.empty(line) && is_typed_after(m.at.price, m.at.unit, line);
  if (m.at.unit.is_current()) {
    if (!take_defined_unit(m, m.at.unit, m.at.package, line)) return false;
  }
  if (m.at.package.is_current()) {
    take_package(m.at.package, m.at.location, line);
    offer_place_again(m, m.at.package, m.at.location, goods_of(m, line), line);
    if (refuses_place(m, line)) return false;
  }
  if (!m.at.item.link(line)) return true;
  put_if_empty(m.at.unit, goods_of(m, line).unit(), line);
  tell_if_unmeasured(unit_of(m, line), goods_of(m, line));
  const bool costs_its_parts = measure_mix(m, line);
  const amount price = exact_price(m, line);
  if (m.at.price.empty(line)) {
    price_lines(m, line);
  } else {
    if (!is_priced_so && !price_is_for_right_unit(m, before, line)) convert_price(m, before, line);
    follow_price(m, line, price, true);
    follow_list(m, at_list);
  }
  follow_cost(m, before, line);
  if (costs_its_parts) settle_mixes(m, {line});
  return true;
}

// Pure live seed --------------------------------------------------------------------------------------------

void measure_quantity(const seed_sale_block& m, field quantity, int line, bool by_pls) {
  measure_quantity(quantity, goods_of(m, line), m.at.pls_share.number(line), by_pls, line);
}

static amount price_by_other_measure(const seed_sale_block& m, amount now, int line, bool by_pls) {
  double price = static_cast<double>(now);
  const auto convert = by_pls ? bulk_to_pls_f : pls_to_bulk_f;
  convert(goods_of(m, line), nullptr, &price, decimal(m.at.pls_share.number(line)));
  return std::llround(price);
}

void measure_price(const seed_sale_block& m, int line, bool by_pls) {
  const price_conversion converted(m, line);
  put_exact_price(m, price_by_other_measure(m, exact_price(m, line), line, by_pls), line);
}

void measure_cost(const seed_sale_block& m, int line, bool by_pls) {
  const conversion of_cost(m.at.unit_cost, line);
  const amount cost = m.at.unit_cost.number(line);
  put_money_or_none(m, m.at.unit_cost, price_by_other_measure(m, cost, line, by_pls), line);
}

// By its lot's test. What comes back has the share with which it was sold: the same pounds.
double live_share_of(const seed_sale_block& m, int line) {
  const record_ptr sale = read_of(m.database, T_SEED_INVOICE, m.at.credited.link());
  const mlDMA lot = m.at.lot().link(line);
  for (int n = lot && sale ? occ_count_values(sale.get(), seed_invoice::value::lot) : 0; n; --n) {
    const bool is_sold_so = occ_value(sale.get(), seed_invoice::value::lot, n) == lot &&
                            !text_in(sale.get(), seed_invoice::text::is_pls, n).empty();
    const amount share = is_sold_so ? number_in(sale.get(), seed_invoice::text::pls_share, n) : 0;
    if (share) return decimal(share);
  }
  return lot_pls_pct(goods_of(m, line));
}

void put_live_share(const seed_sale_block& m, int line) {
  if (m.at.pls_share.empty(line))
    m.at.pls_share.put_amount(std::llround(live_share_of(m, line) * quantity_one), line);
}

void live_share_typed(const seed_sale_block& m, int line) {
  put_live_share(m, line);  // where it was emptied
  if (!m.at.is_pls.empty(line) && !is_typed(m.at.unit_cost, line)) put_cost(m, line);
}

// The line is sold by the other measure from now on. Its worth stays.
void change_measure(const seed_sale_block& m, int line) {
  if (is_by_area(m.at.unit.text(line))) return;
  const seed_goods goods = goods_of(m, line);
  put_live_share(m, line);
  const bool by_pls = !m.at.is_pls.empty(line);
  const amount before = exact_price(m, line);
  for (const field f : {m.at.ordered, m.at.shipped, m.at.extra}) measure_quantity(m, f, line, by_pls);
  measure_price(m, line, by_pls);
  follow_with_discounts(m, line);
  follow_price(m, line, before, true);
  if (is_typed(m.at.unit_cost, line))
    measure_cost(m, line, by_pls);
  else
    put_cost(m, line);
}

void show_as_sold(const seed_sale_block& m, const record_buffer* r, const bulk_columns& c, int from, int to) {
  const auto pure = pure_line_in(r, c, from);
  if (!pure) return;
  for (const field column : {m.at.ordered, m.at.shipped})
    if (!column.empty(to)) column.put_quantity(pure->shown(column.quantity(to)), to);
  const amount agreed = c.pure_price ? number_in(r, c.pure_price, from) : 0;
  if (m.at.price.number(to))
    m.at.price.put_number(agreed ? agreed : pure->shown_price(m.at.price.number(to)), to);
  if (m.at.unit_cost.number(to)) m.at.unit_cost.put_number(pure->shown_price(m.at.unit_cost.number(to)), to);
}

void show_lines_as_sold(const seed_sale_block& m, const record_buffer* r, const bulk_columns& c) {
  const column marks(r, c.is_pls);
  for (int line = marks.lines(); line; --line)
    if (!marks[line].empty()) show_as_sold(m, r, c, line, line);
}
