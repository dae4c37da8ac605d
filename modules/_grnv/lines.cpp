// What follows when a column of a line, or an amount of the foot, is typed.
#include <cmath>
#include <map>
#include <ranges>
#include "alerts/alerts.h"
#include "grkit/line_worth.h"
#include "grkit/lot_moves.h"
#include "grkit/packages.h"
#include "grnv.h"
#include "modules/document/records.h"
#include "modules/seed_sales/orders.h"
#include "modules/seed_sales/seed_units.h"
#include "modules/seed_sales/sums.h"
#include "modules/selling/credits.h"
#include "seedstock/figures.h"
#include "storing.h"
#include "tables/lot.h"

// Without any quantity it is for one. A mix may be worth just what its components are.
static amount worth_of_line(const invoice_block& m, int line) {
  if (m.at.item.link(line) && goods_of(m, line).has_class("OSM")) {
    sold_lines lines(m);
    lines.takes_discounts = takes_discounts(m);
    lines.discounts.put(line, "");  // its own stays apart
    return worth_of_part(m, line, lines.worths()[line - 1]);
  }
  if (follows_above(m, line)) {
    sold_lines lines(m);
    lines.takes_discounts = false;
    if (lines.goes_on(line)) return worth_of_part(m, line, lines.worths()[line - 1]);
  }
  const amount quantity =
      m.at.shipped.empty(line) && m.at.ordered.empty(line) ? quantity_one : m.at.shipped.quantity(line);
  return worth_of_part(m, line, worth_at_price(m, quantity, line));
}

// Its price or quantity has changed.
void renew_line(invoice_block& m, int line) {
  const amount before = m.at.amount.number(line);
  put_money_or_none(m, m.at.amount, worth_of_line(m, line), line);
  if (m.at.vat && m.at.amount.number(line) != before) clear_money(m, m.at.vat, line);
  complete_line(m, line);
  renew_lines_below(m, line);
}

// What the stored version took of a lot or variety is there for the new one.
static amount taken_before(const invoice_block& m, mlDMA goods) {
  using value = seed_invoice::value;
  const bool is_standing = m.stored_loaded && !(letters_of(m.working_record) & invoice_flag::voided);
  const record_buffer* const stored = is_standing ? m.working_record : nullptr;
  amount sum = 0;
  for (int n = stored ? occ_count(stored, seed_invoice::text::moved) : 0; n; --n)
    if (occ_value(stored, value::lot, n) == goods || occ_value(stored, value::variety, n) == goods)
      sum -= stored_move(0, 0, text_in(stored, seed_invoice::text::moved, n)).quantity;
  return sum;
}

std::vector<lot_move> taken_at_typed_cost(const seed_sale_block& m) {
  using text = seed_invoice::text;
  using value = seed_invoice::value;
  const record_buffer* const stored = m.stored_loaded ? m.working_record : nullptr;
  std::vector<lot_move> taken;
  for (int n = stored ? occ_count(stored, text::moved) : 0; n; --n)
    if (tells_typed(text_in(stored, text::lines_typed, n), "UC"))
      taken.push_back(stored_move(occ_value(stored, value::variety, n), occ_value(stored, value::lot, n),
                                  text_in(stored, text::moved, n)));
  return taken;
}

// Of the line's lot or variety, by all lines, in the unit of this one. What other orders have promised is
// committed already.
static double sold_here(const invoice_block& m, int line) {
  const field goods = m.at.lot().link(line) ? m.at.lot() : m.at.item;
  const seed_unit unit = unit_of(m, line);
  const mlDMA order = m.at.source.link(line);
  sold_lines lines(m);
  double sum = 0;
  for (int n = 1; n <= lines.count; ++n)
    if (goods.link(n) == goods.link(line) && (!m.at.source.link(n) || m.at.source.link(n) == order))
      sum += lines.bulk_quantity(n, unit);
  return sum;
}

// The company wants to be told when it sells what it doesn't have. Other open documents count.
void warn_of_stock(const invoice_block& m, int line) {
  const seed_goods goods = goods_of(m, line);
  if (!m.warns_of_stock || !goods || m.at.shipped.empty(line)) return;
  const wanted_seed sold{.quantity = sold_here(m, line),
                         .unit = unit_of(m, line),
                         .had = taken_before(m, head_of(goods.record())->address),
                         .promised_by = {m.at.source.link(line)}};
  if (is_insufficient(goods, sold)) tell_insufficient(goods.is_lot());
}

// Seed is often sold before its bill or load is typed. Nobody is asked about lots that have never had any.
static bool awaits_seed(const seed_goods& lot) {
  return !occ_count_values(lot.record(), lot::value::arrivals);
}

bool may_take_seed(const invoice_block& m) {
  if (typed_letters(m) & invoice_flag::moves_nothing) return true;
  std::map<mlDMA, amount> sold;
  sold_lines lines(m);
  for (int n = 1; n <= lines.count; ++n) {
    const mlDMA lot = m.at.lot().link(n);
    const seed_goods& goods = lines.goods(n);
    if (lot && !awaits_seed(goods))
      sold[lot] += std::llround(lines.bulk_quantity(n, {goods.unit(), own_package(goods)}) * quantity_one);
  }
  return may_take(m, m.at.item, std::move(sold), [&](mlDMA lot) { return taken_before(m, lot); });
}

static allocation_rule rule_of_invoices(const invoice_block& m) {
  return {.told = "Quantity shipped will exceed allocation", .from_order = m.at.source};
}

// What comes from an order was told there.
void tell_invoice_allocation(invoice_block& m, int line) {
  const bool comes_back = m.at.shipped.quantity(line) < 0;
  if (!m.at.source.link(line) && !comes_back) tell_allocation(m, line, rule_of_invoices(m));
}

bool invoice_fits_allocations(invoice_block& m) {
  return std::ranges::all_of(lines_to_allocate(m), [&](int line) {
    return m.at.shipped.quantity(line) < 0 || fits_allocation_still(m, line, rule_of_invoices(m));
  });
}

namespace {

// Quantities ------------------------------------------------------------------------------------------------

void quantity_changed(invoice_block& m, int line, const std::string& before) {
  if (before.empty()) follow_end_user();  // else somebody has told before for whom the line is, or nobody
  follow_with_discounts(m, line);
  tell_invoice_allocation(m, line);
  warn_of_stock(m, line);
  name_acres_taken(m, line);
  follow_sheet(m, line);
  renew_line(m, line);
  if (quantity_of(before.c_str()) >= 0 && m.at.shipped.quantity(line) < 0) {
    take_discounts_back(m, line);
    take_fee_back(m, line);
    take_vat_back(m, line);
  }
}

// As they stood while that column had another text. What comes back on a line decides which of the invoice's
// lines are left for those below.
struct lines_before {
  charged_lines charged;
  usual_lines as_usual;
};
lines_before lines_as_charged(const invoice_block& m, int line, field changed, const std::string& before) {
  if (!m.at.credited.link()) return {};
  const std::string now = changed.text(line);
  changed.put(before, line);
  lines_before lines{lines_as_charged(m), lines_as_usual(m)};
  changed.put(now, line);
  return lines;
}

void charge_back_anew(invoice_block& m, int line, const lines_before& before) {
  keep_as_usual(m, before.as_usual);
  for (int n = m.at.credited.link() ? last_line(m) : 0; n; --n) take_vat_back(m, n);
  // Upwards: their discounts stand below them.
  for (const auto& [n, charged] : std::views::reverse(before.charged)) {
    charge_back_anew(m, n, charged);
    if (n > line) renew_line(m, n);
  }
}

}

// What is shipped of it for now costs what the whole would.
void ordered_typed(invoice_block& m, int line) {
  const std::string before = m.at.shipped.text(line);
  tidy_seed_quantity(m.at.ordered, line);
  take_parts_along(m, line, m.at.ordered, before, [&m](int part) { ordered_typed(m, part); });
  m.at.shipped.put(m.at.ordered.text(line), line);
  const lines_before charged = lines_as_charged(m, line, m.at.shipped, before);
  price_lines(m, line);
  charge_back_anew(m, line, charged);
  take_customers_discount(m, line);
  quantity_changed(m, line, before);
}

namespace {

void shipped_typed(invoice_block& m, int line) {
  const std::string before = current_pws()->before_text;
  tidy_seed_quantity(m.at.shipped, line);
  const lines_before charged = lines_as_charged(m, line, m.at.shipped, before);
  take_parts_along(m, line, m.at.shipped, before, [&m](int part) {
    if (m.opened_at_till) m.at.ordered.put(m.at.shipped.text(part), part);
    renew_line(m, part);
  });
  if (m.opened_at_till) m.at.ordered.put(m.at.shipped.text(line), line);
  price_lines(m, line);
  charge_back_anew(m, line, charged);
  quantity_changed(m, line, before);
}

// Prices ----------------------------------------------------------------------------------------------------

void new_price_typed(invoice_block& m, int line) {
  price_typed(m, line);
  renew_line(m, line);
}

void new_amount_typed(invoice_block& m, int line) {
  if (!amount_typed(m, line)) renew_line(m, line);
}

void description_typed(invoice_block& m, int line) {
  if (!m.at.description.empty(line) && !m.at.item.link(line)) put_usual_account(m, line);
}

// The fee for the trait may have been typed itself: a treatment doesn't change that.
void fee_typed(invoice_block& m, int line) {
  const bool is_for_trait = m.at.trait.is_current() || m.at.agreement.is_current();
  const std::string fee = m.own.fee.text(line);
  if (is_for_trait) forget_typed(m.own.fee, line);
  if (m.at.trait.is_current()) return renew_agreement(m, line);
  renew_fees(m, line);
  if (!is_for_trait) m.own.fee.put(fee, line);
}

// The foot --------------------------------------------------------------------------------------------------

void acres_typed(invoice_block& m, int) {
  const std::vector<int> mixes = mixes_at_parts(m);
  sow_acres(m, text_to_int64(current_pws()->before_text), m.at.acres.number(), true);
  follow_list(m);
  settle_mixes(m, mixes);
  for (int line = last_line(m); line; --line)
    if (m.at.item.link(line)) renew_line(m, line);
}

void tax_rate_typed(invoice_block& m, int) {
  if (m.at.tax_rate.empty()) m.at.tax_rate.put_number(usual_tax_rate(m));
  m.tax_rate = m.at.tax_rate.number();
  m.tax_typed = false;
  note_tax(m);
}

// Emptied, it goes by the rate again: who charges none types 0.
void tax_amount_typed(invoice_block& m, int line) {
  keep_twin(m, m.at.tax);
  if (m.at.tax.empty()) {
    m.at.tax_rate.put("");
    return tax_rate_typed(m, line);
  }
  keep_tax(m);
}

void foot_typed(invoice_block& m, int) {
  keep_twin(m, {current_pws()->curprompt});
  if (m.opened_at_till) charge_at_till(m);
}

// What was paid before, besides the cash of this invoice. Emptied, the field counts again what payments say.
void paid_typed(invoice_block& m, int) {
  keep_twin(m, m.own.paid);
  const bool emptied = m.own.paid.text().empty();
  m.prior_paid = emptied ? paid_by_others(m.working_record)
                         : in_home_currency(m, m.own.paid.number() - m.own.cash.number());
}

using s = seed_sale_fields;
constexpr struct {
  field s::*typed;
  void (*follow)(invoice_block&, int line);
} shared_columns[] = {{&s::ordered, ordered_typed},
                      {&s::shipped, shipped_typed},
                      {&s::price, new_price_typed},
                      {&s::amount, new_amount_typed},
                      {&s::discount, [](invoice_block& m, int line) { take_customers_discount(m, line); }},
                      {&s::description, description_typed},
                      {&s::taxable, [](invoice_block& m, int line) { complete_line(m, line); }},
                      {&s::trait, fee_typed},
                      {&s::agreement, fee_typed},
                      {&s::treatment, fee_typed},
                      {&s::coating, fee_typed},
                      {&s::unit_cost, [](invoice_block& m, int line) { keep_twin(m, m.at.unit_cost, line); }},
                      {&s::is_vat, [](invoice_block& m, int line) { forget_typed(m.at.vat, line); }},
                      {&s::vat_rate, [](invoice_block& m, int line) { vat_rate_typed(m, line); }},
                      {&s::vat, [](invoice_block& m, int line) { vat_typed(m, line); }},
                      {&s::acres, acres_typed},
                      {&s::tax, tax_amount_typed},
                      {&s::tax_rate, tax_rate_typed}};
constexpr struct {
  field till_fields::*typed;
  void (*follow)(invoice_block&, int line);
} own_columns[] = {{&till_fields::cash, foot_typed},
                   {&till_fields::on_account, foot_typed},
                   {&till_fields::paid, paid_typed}};

}

// To the next free line: the next scan is another sale.
void begin_scan(invoice_block& m) {
  const int line = current_pws()->curline;
  m.scan_pending = true;
  m.at.item.go(is_in_lines(m) && !m.at.item.link(line) && m.at.description.empty(line) ? line
                                                                                       : last_line(m) + 1);
}

int quantity_field() {
  invoice_block& m = current_invoice();
  const PWS* task = current_pws();
  const int line = task->curline;
  if (!m.screen) return 0;
  if (has_ended_with(m.scan_lead)) {
    begin_scan(m);
    return 0;
  }
  if (has_ended_with(m.scan_end) && may_change(m)) {
    take_scanned_lot(m, line, item_field);
    return 0;
  }
  if (task->reqevent == field_event::delete_line) {
    if (!is_in_lines(m) || !may_change(m)) return 0;
    for (const int below : end_user_deleted(m, line)) renew_fees(m, below);
    line_deleted(m, line);
    order_deleted(m, line);
    renew_lines_below(m, line);
  } else {
    if (!was_edited() || !may_change(m) || (is_in_lines(m) && refuses_line(m, line))) return 0;
    for (const auto& c : shared_columns)
      if ((m.at.*c.typed).is_current()) c.follow(m, line);
    charge_told_amount(m, line);
    for (const auto& c : own_columns)
      if ((m.own.*c.typed).is_current()) c.follow(m, line);
    if (m.own.fee.is_current() && m.own.fee.empty(line)) renew_fees(m, line);  // who owes none types 0
  }
  if (m.opened_at_till) name_cash_customer(m);
  add_up_invoice(m);  // where a typed tax tells its rate, as long as the cursor is there
  if (const int mix = m.opened_at_till ? sold_lines(m).mix_above(line) : 0)
    m.at.ordered.put(m.at.shipped.text(mix), mix);
  if (m.at.tax.is_current() && m.at.tax.number() && moves_on()) m.own.tax_account.go();
  if (m.at_till) show_line_to_customer(m, line);
  return 0;
}

int unit_field() {
  invoice_block& m = current_invoice();
  const int line = current_pws()->curline;
  if (!m.screen) return 0;
  lines_before charged;
  const seed_unit before = unit_before(m, line);
  if (was_edited())
    charged = lines_as_charged(m, line, {current_pws()->curprompt}, current_pws()->before_text);
  if (!unit_typed(m, line)) return 0;
  charge_back_anew(m, line, charged);
  convert_fees(m, before, line);
  renew_line(m, line);
  add_up_invoice(m);
  tell_invoice_allocation(m, line);
  return 0;
}

int place_field() {
  invoice_block& m = current_invoice();
  return location_field(m, m.at.package, goods_of(m, current_pws()->curline));
}

// The amount stays: the same seed is sold for the same money. With another share of live seed it weighs more
// or less, and costs as much.
int pls_field() {
  invoice_block& m = current_invoice();
  if (!m.screen || !was_edited() || !may_change(m)) return 0;
  const int line = current_pws()->curline;
  if (m.at.is_pls.is_current())
    change_measure(m, line);
  else if (m.at.pls_share.is_current())
    live_share_typed(m, line);
  else
    put_emptied_test(m, line);
  add_up_invoice(m);
  return 0;
}

int weigh() {
  invoice_block& m = current_invoice();
  const int line = current_pws()->curline;
  if (!take_weight(m, line)) return 0;
  ordered_typed(m, line);
  add_up_invoice(m);
  return 0;
}

int show_stock() {
  show_stock_of_line(current_invoice());
  return 0;
}

int store_currency() {
  invoice_block& m = current_invoice();
  if (was_edited() && may_change(m)) keep_twin(m, {current_pws()->curprompt}, current_pws()->curline);
  return 0;
}

int treatment_field() {
  list_treatments(current_invoice());
  return 0;
}
