// The field in which a line gets its variety and lot, and what traits, treatments and coatings cost.
#include <cmath>
#include "alerts/alerts.h"
#include "grkit/line_worth.h"
#include "grkit/packages.h"
#include "modules/seed_sales/credited.h"
#include "modules/seed_sales/orders.h"
#include "modules/seed_sales/seed_units.h"
#include "screen/screen.h"
#include "seedstock/line_fees.h"
#include "seedstock/picking.h"
#include "seedstock/varieties.h"
#include "storing.h"
#include "tables/tj.h"

static void put_exact_fee(const invoice_block& m, amount exact, int line) {
  m.own.fee.put_amount(rounded_quotient(exact, exact_units), line);
  m.own.exact_fee.put_amount(exact, line);
}

static bool comes_to(amount cents, amount quantity, amount exact_fee) {
  return rounded_product(exact_fee, quantity, units_in_cent * exact_units) == cents;
}

// For a unit, with 10 decimals. If one with 4 gives the same cents, that was meant.
static amount fee_told_by(amount cents, amount quantity) {
  const amount round = rounded_product(cents, units_in_cent, quantity) * exact_units;
  return comes_to(cents, quantity, round) ? round
                                          : rounded_product(cents, units_in_cent * exact_units, quantity);
}

// Today's fee, if it gives these cents, is more exact than what they tell.
void show_posted_fee(const invoice_block& m, amount cents, amount quantity, int line) {
  const amount listed = exact_fee_for(m, fees_of(m, line, m.at.agreement.text(line)).for_trait, line);
  put_exact_fee(m, comes_to(cents, quantity, listed) ? listed : fee_told_by(cents, quantity), line);
}

amount fee_posted(const record_buffer* invoice, const record_buffer* journal, int from, const seed_unit& unit,
                  const seed_goods& goods) {
  const amount quantity = shipped_quantity(invoice, from),
               cents = -posted_amount(journal,
                                      posting_in(invoice, seed_invoice::text::freight_income_posting, from));
  if (!quantity || !cents) return 0;
  double fee = static_cast<double>(fee_told_by(cents, quantity));
  const seed_unit sold_by{text_in(invoice, seed_invoice::text::unit, from),
                          SeparateHowpak(text_in(invoice, seed_invoice::text::package, from)).package};
  return to_uomf(nullptr, sold_by, unit, goods, &fee) ? std::llround(fee) : 0;
}

static amount fee_posted(const invoice_block& m, const record_buffer* invoice, int from, int line) {
  return fee_posted(invoice, journal_of(invoice).get(), from, unit_of(m, line), goods_of(m, line));
}

void take_fee_back(const invoice_block& m, int line) {
  if (!m.at.credited.link() || m.at.shipped.quantity(line) >= 0 || is_typed(m.own.fee, line)) return;
  const record_ptr sale = read_of(m.database, T_SEED_INVOICE, m.at.credited.link());
  double fees = 0, quantity = 0;
  for (const sold_part& part : sold_before(m, line)) {
    fees += static_cast<double>(fee_posted(m, sale.get(), part.line, line)) * part.quantity;
    quantity += part.quantity;
  }
  if (quantity != 0) put_exact_fee(m, std::llround(fees / quantity), line);
}

// `back`: the memo's line, which took the fee along that `from` had on the stored invoice.
static bool has_another_fee(const invoice_block& m, int line, int from, const record_buffer* memo, int back) {
  const amount quantity = shipped_quantity(memo, back), taken = fee_posted(m, memo, back, line);
  const auto is_taken = [&](amount fee) {
    return std::abs(rounded_product(fee - taken, quantity, units_in_cent * exact_units)) <= 1;
  };
  return is_taken(fee_posted(m, m.working_record, from, line)) &&
         !is_taken(exact_price(m.own.fee.number(line), m.own.exact_fee.number(line)));
}

bool fees_still_fit(const invoice_block& m) {
  using text = seed_invoice::text;
  const record_buffer* const sale = m.working_record;
  if (!m.doc_address || is_memo(sale)) return true;
  for (const record_ptr& memo : other_memos(m, sale))
    for (int back = occ_count_values(memo.get(), seed_invoice::value::variety); back; --back) {
      const int from = line_credited(sale, memo.get(), back);
      int line = from ? last_line(m) : 0;
      while (line && m.own.line_number.text(line) != text_in(sale, text::line_number, from)) --line;
      const bool is_sold =
          line && m.at.item.link(line) == occ_value(memo.get(), seed_invoice::value::variety, back);
      if (!is_sold || !has_another_fee(m, line, from, memo.get(), back)) continue;
      const std::string question = m.at.item.text(line) +
                                   " came back with a credit memo.\xFE"
                                   "The invoice has another trait fee for it now - file anyway";
      return ask_yes_no(message::caution, question.c_str()) || refuse_filing(nullptr, m.own.fee, line);
    }
  return true;
}

void renew_fees(const invoice_block& m, int line) {
  if (!goods_of(m, line)) return;
  const typed_cells his({m.own.fee}, line);  // that isn't from any agreement
  const line_fees fees = fees_of(m, line, m.at.agreement.text(line));
  m.at.trait.put(fees.trait, line);
  m.at.agreement.put(fees.agreement, line);
  put_exact_fee(m, exact_fee_for(m, fees.for_trait, line), line);
  m.own.treatment_fee.put_amount(fee_for_unit(m, fees.for_treatment, line), line);
  m.own.coating_fee.put_amount(fee_for_unit(m, fees.for_coating, line), line);
  m.own.fee_income.put_account(fees.for_trait.income, line);
  m.own.fee_expense.put_account(fees.for_trait.expense, line);
  take_fee_back(m, line);
  his.put(line);
}

void renew_agreement(const invoice_block& m, int line) {
  if (!is_typed(m.at.agreement, line)) m.at.agreement.put("", line);
  renew_fees(m, line);
}

// 24.00 for a bag are 0.4629 for a pound, and these 24.0014 for the bag. A rounder fee that is as much was
// meant.
static amount converted_fee(amount typed, const seed_unit& from, const seed_unit& to,
                            const seed_goods& goods) {
  double exact = static_cast<double>(typed);
  if (!to_uomf(nullptr, from, to, goods, &exact)) return typed;
  for (amount step = quantity_one; step > 1; step /= 10) {
    const amount round = std::llround(exact / static_cast<double>(step)) * step;
    double back = static_cast<double>(round);
    if (to_uomf(nullptr, to, from, goods, &back) && std::llround(back) == typed) return round;
  }
  return std::llround(exact);
}

// That for the trait stays when it was typed, and is as much as it was if it was for the former unit.
void convert_fees(const invoice_block& m, const seed_unit& before, int line) {
  const conversion of_fee(m.own.fee, line);
  const amount told = m.own.fee.number(line);
  renew_fees(m, line);
  if (!of_fee.was_typed) return;
  const amount converted = converted_fee(told, before, unit_of(m, line), goods_of(m, line)),
               listed = fee_for_unit(m, fees_of(m, line, m.at.agreement.text(line)).for_trait, line);
  if (!is_for_right_unit(static_cast<double>(told), static_cast<double>(converted),
                         static_cast<double>(listed)))
    m.own.fee.put_amount(converted, line);
}

namespace {

// The former variety's accounts and fees go with it.
void forget_costs(const invoice_block& m, int line) {
  forget_cost_accounts(m, line);
  for (const field f : {m.own.fee, m.own.treatment_fee, m.own.coating_fee}) f.put("", line);
}

void put_back_costs(invoice_block& m, int line) {
  const sold_line_typed_over& over = *typed_over_on(m, line);
  if (over.customer != m.at.customer.link()) return;
  for (const field f : {m.own.cost_account, m.own.stock_account})
    f.put_account(f.in(over.screen).account(over.from), line);
  const bool has_same_lot = over.lot == m.at.lot().link(line);  // another has as many seeds in more pounds
  if (!over.is_measured_anew && has_same_lot) m.own.fee.put(over.text(m.own.fee), line);
}

// The same variety typed once more brings its own words again. The package stays: the price is for it.
void renew_words(const invoice_block& m, int line) {
  const PWS* task = current_pws();
  if (!was_edited() || !m.at.item.link(line) || text_compare(task->edit_text, task->before_text)) return;
  for (const field f : {m.at.description, m.at.location})
    if (!is_typed(f, line)) f.put("", line);
}

// The line as it was before other seed was typed there.
struct former_item {
  former_item(const invoice_block& m, int line)
      : variety(m.at.item.link(line)),
        lot(m.at.lot().link(line)),
        costs_as_ordered(m.at.source.link(line) && !m.at.price.empty(line) && !is_typed(m.at.price, line) &&
                         std::abs(exact_price(m, line) - price_in_order(m, line)) <= exact_units) {}
  const mlDMA variety, lot;
  const bool costs_as_ordered;
};

// What a slip has taken from the line comes back to it, as does its order.
void price_seed(invoice_block& m, const former_item& before, int line) {
  if (put_back_typed_over(m, line)) {
    put_back_costs(m, line);
    if (const int mix = mix_typed_meanwhile(m, line)) ordered_typed(m, mix);
  } else if (before.variety && before.variety != m.at.item.link(line)) {
    return_to_order(m, line);
  } else if (before.costs_as_ordered && before.lot != m.at.lot().link(line)) {
    cost_as_ordered(m, line);  // a pound of pure live seed is another part of this lot
  }
}

void sell_one(invoice_block& m, int line) {
  for (const field quantity : {m.at.ordered, m.at.shipped}) quantity.put("1", line);
  price_lines(m, line);
  take_customers_discount(m, line);
}

void put_costs(invoice_block& m, int line) {
  const std::string fee = m.own.fee.text(line);  // of the same lot, which was typed once more
  renew_fees(m, line);
  if (!fee.empty()) m.own.fee.put(fee, line);
  note_credited_line(m, line);
  put_cost_accounts(m, line);
}

void take_scanned_item(invoice_block& m, int line) {
  m.scan_pending = false;
  take_scanned_lot(m, line, item_field);
  if (!m.at.lot().link(line)) return;
  renew_line(m, line);
  add_up_invoice(m);
  if (m.at_till) show_line_to_customer(m, line);
  (m.opened_at_till ? m.at.shipped : m.at.ordered).go(line);  // one was sold; more can be typed, or scanned
}
}

int item_field() {
  invoice_block& m = current_invoice();
  PWS* task = current_pws();
  const int line = task->curline;
  if (!m.screen) return 0;
  if (task->reqevent == field_event::delete_line || has_ended_with(m.scan_lead)) return quantity_field();
  const bool is_code = m.scan_pending && *task->edit_text && !std::strchr(task->edit_text, '.');
  if ((has_ended_with(m.scan_end) || is_code) && may_change(m)) {
    take_scanned_item(m, line);
    return 0;
  }
  const former_item before(m, line);
  const typed_cells his({m.own.fee, m.own.cost_account, m.own.stock_account, m.at.vat}, line);
  const bool is_whole_package = *task->edit_text == '.';
  if (!star_typed() && may_change(m)) renew_words(m, line);
  const bool moves_stock = !(typed_letters(m) & invoice_flag::not_posted);
  if (!take_sold_seed(
          m, line,
          {.with_lots = true, .moves_stock = moves_stock, .selling = true, .unit = m.at.unit.text(line)})) {
    if (before.variety != m.at.item.link(line)) add_up_invoice(m);  // one that was refused is gone
    return 0;
  }
  if (m.opened_at_till) name_cash_customer(m);
  if (before.variety != m.at.item.link(line) || before.lot != m.at.lot().link(line)) forget_costs(m, line);
  if (!m.at.item.link(line)) {
    add_up_invoice(m);
    return 0;
  }
  price_seed(m, before, line);
  if (m.opened_at_till && !is_whole_package && m.at.shipped.empty(line)) sell_one(m, line);
  put_costs(m, line);
  renew_line(m, line);
  his.put(line);
  add_up_invoice(m);
  if (m.at_till) show_line_to_customer(m, line);
  redisplay();  // the user sees what the messages are about
  tell_invoice_allocation(m, line);
  warn_of_stock(m, line);
  if (m.at.lot().link(line) && CheckProhibited(m.at.lot().link(line), buyer_of(m)))
    task->lower(flag::jump);  // it is for him to decide
  go_on_behind_item(m, line, offer_discounts(m, line));
  return 0;
}

int show_lots() {
  const invoice_block& m = current_invoice();
  const int line = current_pws()->curline;
  if (m.at.item.link(line)) lots_popup(seed_goods(m.at.item.link(line), m.database));
  return 0;
}
