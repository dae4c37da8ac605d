// The figures of the lines and of the whole invoice.
//
// An amount is its price times the quantity shipped, rounded to the cent once. The tax is the rate times the
// total of the taxable amounts, rounded once. Everything else is a sum of cents.
#include "keyin/keyin.h"
#include "life.h"
#include "lines.h"
#include "modules/document/told_figures.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/inventory.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "till.h"

// The invoice -----------------------------------------------------------------------------------------------

struct sale_sums {
  explicit sale_sums(const sale_fields& at) {
    wide_amount all = 0, taxed = 0;
    for (int line = 1, lines = at.line_amount.lines(); line <= lines; ++line) {
      const amount charged = at.line_amount.number(line);
      all += charged;
      if (at.taxable.text(line).starts_with('Y')) taxed += charged;
    }
    subtotal = rounded_quotient(all, 1);
    taxable = rounded_quotient(taxed, 1);
  }
  amount subtotal, taxable;
};

static amount usual_tax(const nv_block& m, const sale_sums& sums) {
  return tax_given_back(m, {sums.taxable, sums.subtotal},
                        rounded_product(sums.taxable, m.tax_rate, rate_one));
}

bool has_usual_tax(const nv_block& m) { return m.at.tax.number() == usual_tax(m, sale_sums(m.at)); }

static amount add_up_sale(nv_block& m, totals how) {
  const sale_fields& at = m.at;
  const sale_sums sums(at);
  if (how == totals::tax_from_rate) put_money_or_none(m, at.tax, usual_tax(m, sums));
  const amount total = rounded_quotient(wide_amount{sums.subtotal} + at.tax.number(), 1);
  put_money(m, at.subtotal, sums.subtotal);
  put_money(m, at.total, total);
  return total;
}

// On an invoice that was on account until it became a cash sale.
static amount received_before(const nv_block& m) { return m.paid_typed ? 0 : paid_before(m); }

// What isn't paid with the sale goes on the customer's account.
static void share_out(const nv_block& m, amount total) {
  if (m.at_till) {  // which has said how much of it that is
    put_money(m, m.own.cash, total - m.own.on_account.number());
  } else if (m.terms.flags & terms_flag::paid_at_once) {
    const amount received = received_before(m);
    put_money_or_none(m, m.own.on_account, received);
    put_money(m, m.own.cash, total - received);
  } else {
    put_money(m, m.own.on_account, total - m.own.cash.number());
  }
  const amount before = m.prior_payment ? in_document_currency(m, m.prior_payment) * sign_of(m) : 0;
  put_money_or_none(m, m.own.paid, before + (m.paid_typed ? 0 : m.own.cash.number()));
}

static void add_up_costs(const nv_block& m) {
  wide_amount cost = 0;
  for (int line = 1, lines = m.at.cost.lines(); line <= lines; ++line)
    cost += wide_amount{m.at.cost.number(line)} * m.at.shipped.quantity(line, quantity_one);
  put_money(m, m.own.cost_total, rounded_quotient(cost, quantity_one));
}

// The customer's balance holds the stored version of this invoice already.
static void warn_of_credit_limit(nv_block& m) {
  if (!(m.stored_loaded || m.changed) || m.credit_warned || !m.credit_limit) return;
  amount balance = m.customer_balance;
  if (occ_value(m.stored_tj, tj::value::name, 1) == m.at.customer.link())
    balance -= posted_amount(m.working_record, m.stored_tj, nv::text::account_posting);
  const amount charged = in_home_currency(m, m.own.on_account.number());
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

void change_currency_of_invoice(nv_block& m, const std::function<void()>& choose) {
  const bool by_rate = has_usual_tax(m);
  std::vector<field> typed{m.own.cash};
  if (!by_rate) typed.push_back(m.at.tax);
  if (!change_currency(m, choose, typed)) return;
  clear_money(m, m.own.on_account);
  calculate_totals(m, by_rate ? totals::tax_from_rate : totals::tax_as_it_stands);
  if constexpr (build.by_box) number_boxes(m);
}

int currency_field() {
  change_currency_of_invoice(invoice_block(), select_typed_currency);
  return 0;
}

// What a line does to the invoice ---------------------------------------------------------------------------

static void settle_invoice_line(sale_block& s, int line) {
  nv_block& m = invoice_of(s);
  clear_money(m, m.at.line_amount, line);
  if (m.at_till) return settle_till_line(m, line);
  calculate_line(m, line);
  if (!m.line_busy) calculate_totals(m, totals::tax_from_rate);
}

amount taken_already(const nv_block& m, int value, mlDMA record) {
  if (fixed_int(m.working_record, nv::fixed::flags) & nv::flags::as_ordered) return 0;
  amount taken = 0;
  for (int n = 1, count = occ_count_values(m.working_record, value); n <= count; ++n)
    if (occ_value(m.working_record, value, n) == record)
      taken += quantity_of(occ_text(m.working_record, nv::text::shipped, n));
  return taken;
}

amount on_other_lines(const nv_block& m, field quantities, field links, mlDMA record, int own_line) {
  amount sum = 0;
  for (int line = last_line(m); line > 0; --line)
    if (line != own_line && links.link(line) == record) sum += quantities.quantity(line, quantity_one);
  return sum;
}

static void tell_of_adjusting() {
  show_alert(
      alert::refusal,
      "Insufficient quantity on hand\rCan't sell negative quantity\rQuantity Shipped will be adjusted");
  unhelp();
}

// What a line may ship of its item, or of its lot. What has been shipped already stays so, even if the books
// lack some of it since.
static amount left_of(const nv_block& m, amount there, int value, field links, int line) {
  const mlDMA record = links.link(line);
  return std::max<amount>(there, 0) + taken_already(m, value, record) -
         on_other_lines(m, m.at.shipped, links, record, line);
}

// Ships no more of a line than there is, where the company says so. True: there was too little.
static bool cut_to_stock(nv_block& m, int line) {
  const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
  if (!needs_stock(item)) return false;
  amount left = left_of(m, on_hand(item.get()), nv::value::item, m.at.item, line);
  const record_ptr lot =
      get::read(T_AUX, has_flag(item, inventory::flags::mark_required) ? m.at.lot().link(line) : 0);
  if (lot) left = std::min(left, left_of(m, mark_count(lot.get()), nv::value::lot, m.at.lot(), line));
  left = std::max<amount>(left, 0);
  if (left >= m.at.shipped.quantity(line, quantity_one)) return false;
  m.at.shipped.put_quantity(left, line);
  const bool is_listed = m.at.price.link(line) == static_cast<mlDMA>(agreed::no) &&
                         m.at.price.number(line) == list_price(m, line, ordered_quantity(m, line));
  if (is_listed) put_list_price(m, line, left);
  return true;
}

// A credit memo brings goods back, and those of a layaway stay.
static bool stops_at_stock(const nv_block& m) {
  return !m.credit_memo_terms && !(m.terms.flags & terms_flag::layaway) &&
         setting_is_on("STOP NEGATIVE INVENTORY");
}

void keep_to_stock(nv_block& m, int line) {
  if (stops_at_stock(m) && cut_to_stock(m, line)) tell_of_adjusting();
}

int keep_to_stock(nv_block& m) {
  int cut = 0;
  for (int line = stops_at_stock(m) ? last_line(m) : 0; line > 0; --line) {
    if (!cut_to_stock(m, line)) continue;
    settle_line(m, line);
    charge_share_of_order(m, line);
    cut = line;
  }
  if (!cut) return 0;
  sum_up_hidden_lines(m);
  if (!m.at_till) calculate_totals(m, totals::tax_from_rate);
  redisplay();
  tell_of_adjusting();
  return cut;
}

// What a deed takes from the stock of an item or lot, beyond what lines sell. A voided sale takes its goods
// anew; a return that is voided, or brings back less than before, takes some of what it had brought.
static amount taken_by(const nv_block& m, deed d, int value, field links, mlDMA record) {
  const amount stored = taken_already(m, value, record);
  const bool is_voided = fixed_int(m.working_record, nv::fixed::flags) & nv::flags::voided;
  if (d == deed::unvoid) return stored;
  if (is_voided || stored >= 0) return 0;
  if (d != deed::file || m.terms.flags & terms_flag::layaway) return -stored;
  const amount shown = on_other_lines(m, m.at.shipped, links, record, 0);
  return std::min<amount>(has_memo_terms(m) ? -shown : shown, 0) - stored;
}

// As in a sale, it matters what a lot has when its item can't be sold without one.
bool goods_are_there_for(const nv_block& m, deed d) {
  const record_buffer* stored = m.working_record;
  const int last = setting_is_on("STOP NEGATIVE INVENTORY") ? occ_count_values(stored, nv::value::item) : 0;
  for (int line = 1; line <= last; ++line) {
    const mlDMA address = occ_value(stored, nv::value::item, line);
    const record_ptr item = get::read(T_ITEM, address);
    if (!needs_stock(item)) continue;
    const bool needs_lot = has_flag(item, inventory::flags::mark_required);
    const mlDMA lot = needs_lot ? occ_value(stored, nv::value::lot, line) : 0;
    const amount of_item = taken_by(m, d, nv::value::item, m.at.item, address);
    const amount of_lot = lot ? taken_by(m, d, nv::value::lot, m.at.lot(), lot) : 0;
    if ((of_item > 0 && on_hand(item.get()) < of_item) ||
        (of_lot > 0 && mark_count(get::read(T_AUX, lot).get()) < of_lot))
      return refuse_filing(d == deed::unvoid
                               ? "Insufficient quantity on hand\rCan't sell negative quantity"
                               : "Insufficient quantity on hand\rWhat came back has been sold since",
                           m.at.shipped, line);
  }
  return true;
}

static void test_invoice_stock(sale_block& s, int line) {
  nv_block& m = invoice_of(s);
  if (stops_at_stock(m)) return keep_to_stock(m, line);
  const mlDMA item = m.at.item.link(line);
  const amount taken =
      taken_already(m, nv::value::item, item) - on_other_lines(m, m.at.shipped, m.at.item, item, line);
  if (!m.credit_memo_terms && !stock_suffices(m, line, taken)) warn_of_stock();
}

constexpr sale_kind invoice_sale{
    .prices = {.rounded = invoice_figures.rounded, .from_cost = build.prices_from_cost},
    .charged = &sale_fields::shipped,
    .asks_for_each_group = build.by_box,
    .kits_stay_closed = !build.kits_may_open,
    .settle = settle_invoice_line,
    .test_stock = test_invoice_stock,
    .totals = [](sale_block& s) { calculate_totals(invoice_of(s), totals::tax_as_it_stands); },
    .settle_marks = [](sale_block& s, int first,
                       int& last) { return settle_marks(invoice_of(s), first, last); },
    .charged_before = charged_on_credited,
    .quantity_on_order = quantity_on_order,
    .component_on_order = component_on_order,
    .amount_at_till = amount_at_till,
    .made_from = [](const sale_block& m) { return static_cast<const nv_block&>(m).own.order; },
};
