// The figures of the lines and of the whole invoice.
//
// An amount is its price times the quantity shipped, rounded to the cent once. The tax is the rate times the
// total of the taxable amounts, rounded once. Everything else is a sum of cents.
#include "forex/forex.h"
#include "lines.h"
#include "tables/nv.h"
#include "tables/tj.h"

// Prices and currencies -------------------------------------------------------------------------------------

static amount units_in_shown_price(const nv_block& m) {
  return m.price_decimals == money_decimals ? quantity_one / money_one : 1;
}

amount nv_getup(const nv_block& m, amount shown_price) {
  return scaled_product(shown_price, units_in_shown_price(m), 1);
}

amount nv_putup(const nv_block& m, amount stored_price) {
  return rounded_quotient(stored_price, units_in_shown_price(m));
}

static amount converted(const nv_block& m, amount value, int direction) {
  if (current_pws()->has(flag::foreign_currency))
    fx_convert(m.database, m.at.date.day(), nullptr, &value, 0, direction);
  return value;
}

amount in_home_currency(const nv_block& m, amount value) { return converted(m, value, fx::to_home); }
amount in_document_currency(const nv_block& m, amount value) { return converted(m, value, fx::to_document); }

void keep_twin(const nv_block& m, field f, int line) {
  fx_prompt_store(m.database, m.at.date.day(), f, line);
}

// An amount that stays keeps its twin, which may be more exact than it could be worked out again.
void put_money(const nv_block& m, field f, amount value, int line) {
  if (!f.empty(line) && f.number(line) == value) return;
  f.put_number(value, line);
  keep_twin(m, f, line);
}

void put_home_money(const nv_block& m, field f, amount value, int line) {
  f.put_number(value, line);
  fx_prompt_show(m.database, m.at.date.day(), f, line);
}

void clear_money(const nv_block& m, field f, int line) {
  f.put("", line);
  keep_twin(m, f, line);
}

static void put_money_or_none(const nv_block& m, field f, amount value, int line = 1) {
  value ? put_money(m, f, value, line) : clear_money(m, f, line);
}

void put_price(const nv_block& m, amount stored_price, int line) {
  put_home_money(m, m.at.price, nv_putup(m, stored_price), line);
}

// Lines -----------------------------------------------------------------------------------------------------

// A price with 4 decimals times a quantity with 4, in cents.
static constexpr amount units_in_cent = quantity_one * quantity_one / money_one;

void roll_up_kit(const nv_block& m, int kit) {
  if (!kit || role_of(m, kit + 1) != kit_role::rolled_up) return;
  wide_amount worth = 0;
  for (int line = kit + 1; role_of(m, line) == kit_role::rolled_up; ++line)
    worth += wide_amount{m.at.component_price.number(line)} * m.at.ordered.quantity(line, quantity_one);
  const wide_amount kits = ordered_quantity(m, kit);
  put_home_money(m, m.at.price, rounded_quotient(worth, kits * units_in_shown_price(m)), kit);
  clear_money(m, m.at.line_amount, kit);
}

// An amount that stands is kept and the price follows it; whoever wants it the other way empties it first. A
// price that gives this very amount stays as it is.
void calculate_line(nv_block& m, int line) {
  const nv_fields& at = m.at;
  const amount quantity = at.shipped.quantity(line, quantity_one), standing = at.line_amount.number(line);
  const amount by_price = rounded_product(nv_getup(m, at.price.number(line)), quantity, units_in_cent);
  if (!standing || !quantity)
    put_money_or_none(m, at.line_amount, by_price, line);
  else if (standing != by_price)
    put_money(m, at.price, rounded_product(standing, units_in_cent / units_in_shown_price(m), quantity),
              line);
  if (!at.line_amount.empty(line) && at.taxable.empty(line)) at.taxable.put({m.default_taxable}, line);
}

// The invoice -----------------------------------------------------------------------------------------------

static amount add_up_sale(nv_block& m, totals how) {
  const nv_fields& at = m.at;
  amount subtotal = 0, taxable = 0;
  for (int line = 1, lines = at.line_amount.lines(); line <= lines; ++line) {
    const amount charged = at.line_amount.number(line);
    subtotal += charged;
    if (at.taxable.text(line).starts_with('Y')) taxable += charged;
  }
  if (taxable && !m.tax_rate) at.tax_rate.put_number(m.tax_rate = m.default_tax_rate);
  if (how == totals::tax_from_rate)
    put_money_or_none(m, at.tax, rounded_product(taxable, m.tax_rate, rate_one));
  const amount total = subtotal + at.tax.number();
  put_money(m, at.subtotal, subtotal);
  put_money(m, at.total, total);
  return total;
}

// What isn't paid with the sale goes on the customer's account.
static void share_out(const nv_block& m, amount total) {
  const nv_fields& at = m.at;
  if (m.terms.flags & (terms_flag::cash | terms_flag::credit_card) ||
      (m.at_till && !at.on_account.number())) {
    clear_money(m, at.on_account);
    put_money(m, at.cash, total);
  } else {
    put_money(m, at.on_account, total - at.cash.number());
  }
  const amount before = m.prior_payment ? in_document_currency(m, m.prior_payment) : 0;
  put_money_or_none(m, at.paid, before + (m.paid_typed ? 0 : at.cash.number()));
}

static void add_up_costs(const nv_block& m) {
  wide_amount cost = 0;
  for (int line = 1, lines = m.at.cost.lines(); line <= lines; ++line)
    cost += wide_amount{m.at.cost.number(line)} * m.at.shipped.quantity(line, quantity_one);
  put_money(m, m.at.cost_total, rounded_quotient(cost, quantity_one));
}

// The customer's balance holds the stored version of this invoice already.
static void warn_of_credit_limit(nv_block& m) {
  if (!(m.stored_loaded || m.changed) || m.credit_warned || !m.credit_limit) return;
  amount balance = m.customer_balance;
  const int posting = static_cast<int>(number_in(m.working_record, nv::text::account_posting));
  if (posting && occ_value(m.stored_tj, tj::value::name, 1) == m.at.customer.link())
    balance -= number_in(m.stored_tj, tj::text::amount, posting);
  const amount charged = in_home_currency(m, m.at.on_account.number());
  if (m.credit_memo_terms || charged <= 0 || m.credit_limit >= balance + charged) return;
  if (current_pws()->has(flag::no_warnings)) return;
  constexpr std::uint32_t stop_sign = 16;
  m.credit_warned = true;
  show_alert(stop_sign, "Customer exceeds credit limit. Redo as CASH sale");
}

void calculate_totals(nv_block& m, totals how) {
  if (how != totals::cost_only) share_out(m, add_up_sale(m, how));
  add_up_costs(m);
  warn_of_credit_limit(m);
}
