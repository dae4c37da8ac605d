// What follows when a quantity, a price or an amount is typed.
#include <map>
#include <optional>
#include <utility>

#include "life.h"
#include "lines.h"
#include "modules/document/line_figures.h"
#include "modules/document/payments.h"
#include "modules/selling/orders.h"
#include "screen/screen.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/ko.h"
#include "tables/nv.h"
#include "till.h"

namespace {

// Quantities ------------------------------------------------------------------------------------------------

// What is no longer ordered on this line goes onto a new one.
void split_line(nv_block& m, int line, amount before) {
  const amount now = m.at.ordered.quantity(line);
  if (now <= 0 || now >= before || role_of(m, line) == kit_role::kit) return;
  copy_line(m, line);
  part_from_job(m, line + 1);
  put_quantities(m, before - now, line + 1);
  settle_line(m, line + 1);
}

// Of a stored line that had no amount the account isn't known any more.
void find_lost_account(const nv_block& m, int line) {
  if (m.at.line_amount.empty(line) || m.at.sales_account.link(line)) return;
  const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
  put_line_account(m, m.at.sales_account, column_account(m, item, line), line);
}

// What the till has taken off stays off, also where nothing tells of it: on a copy, and on a sale that an
// earlier version has filed. An amount that stands makes the price follow. Of what was given away nothing is
// left.
void keep_discount(nv_block& m, int line) {
  const former_text sold(m.at.shipped, line);
  const bool charged = m.at.line_amount.number(line);
  calculate_line(m, line);
  if (!charged && m.at.line_amount.number(line))
    for (const field figure : {m.at.price, m.at.line_amount}) clear_money(m, figure, line);
}

// The same one was typed again, or in another way.
bool keeps_quantity(const nv_block& m, int line) {
  const char* before = current_pws()->before_text;
  return m.at.shipped.is_current() &&
         m.at.shipped.quantity(line, quantity_one) == (*before ? quantity_of(before) : quantity_one);
}

// Beside a quantity ordered, none shipped moves no stock: so it isn't charged as one.
void shipped_typed(nv_block& m, int line) {
  if (m.at.shipped.empty(line) && !m.at.ordered.empty(line)) m.at.shipped.put_quantity(0, line);
  tidy_quantity(m.at.shipped, line);
  if (m.at.shipped.is_current()) keep_to_stock(m, line);
  if (role_of(m, line) == kit_role::kit && m.at.shipped.is_current())
    scale_components(m, line, ordered_quantity(m, line));
  if (role_of(m, line) == kit_role::rolled_up) roll_up_from(m, line);
  if (keeps_quantity(m, line))
    calculate_line(m, line);
  else
    settle_line(m, line);
  charge_share_of_order(m, line);
  find_lost_account(m, line);
  tell_lacking_marks(m, line);
}

// A part of what was ordered costs what the order says, although the list asks more for less. A quotation
// offers its price for all of it.
bool is_part_of_order(const nv_block& m, int line, amount before) {
  const record_ptr order = get::read(T_ORDER, m.own.order.link());
  const mlDMA item = m.at.item.link(line);
  if (!order || is_quotation(order.get()) || !item || ordered_quantity(m, line) >= before) return false;
  const column prices(order.get(), ko::text::unit_price);
  for (int n = prices.lines(); n > 0; --n)
    if (occ_value(order.get(), ko::value::item, n) == item &&
        std::abs(price_on_screen(m, in_document_currency(m, prices.number(n))) - m.at.price.number(line)) <=
            1)
      return true;
  return false;
}

void ordered_typed(nv_block& m, int line) {
  const sale_fields& at = m.at;
  tidy_quantity(at.ordered, line);
  const amount typed_before = quantity_of(current_pws()->before_text);
  const amount before = typed_before ? typed_before : quantity_one, now = ordered_quantity(m, line);
  if (get::global.company_flags & company_bit::line_entry) split_line(m, line, typed_before);
  const bool was_shipped = at.ordered.text(line) == at.shipped.text(line);
  at.shipped.put(at.ordered.text(line), line);
  const amount ordered_at = is_part_of_order(m, line, before) ? at.price.number(line) : 0;
  follow_quantity(m, line, before);
  if (ordered_at) {
    put_money(m, at.price, ordered_at, line);
    mark_agreed(at.price, line, agreed::by_document);
  }
  if (was_shipped && now == before)
    calculate_line(m, line);
  else
    shipped_typed(m, line);
}

// The invoice may have got another price since its memo was filed: what comes back in another quantity has
// that, unless somebody has typed the memo's own.
void take_price_of_credited(const nv_block& m, int line) {
  const field quantity{current_pws()->curprompt};
  const bool is_filed_as_typed = m.doc_address && is_typed(m.at.item, line) && !has_typed_price(m, line);
  if (!is_filed_as_typed || quantity.quantity(line) == quantity_of(current_pws()->before_text) ||
      !has_former_price_of_credited(m, line))
    return;
  if (const auto charged = charged_on_credited(m, line)) put_money(m, m.at.price, charged->price, line);
}

template <void (*typed)(nv_block&, int)>
void quantity_typed(nv_block& m, int line) {
  take_price_of_credited(m, line);
  if (m.at.shipped.empty(line) && last_told_cost(line_figures_of(m), line).is_for_all)
    m.at.shipped.put(m.at.ordered.text(line), line);
  note_agreed_quantity(m, line);
  typed(m, line);
  charge_agreed_quantity(m, line);
  charge_as_told(m, line);
}

// Prices and amounts ----------------------------------------------------------------------------------------

void price_or_certificate_typed(nv_block& m, int line) {
  cap_gift_certificate(m, m.at.price, line);
  price_typed(m, line);
  charge_typed_price(m, line);
  charge_share_of_order(m, line);
}

void amount_or_certificate_typed(nv_block& m, int line) {
  cap_gift_certificate(m, m.at.line_amount, line);
  const bool is_emptied = m.at.line_amount.empty(line);
  amount_typed(m, line);
  if (is_emptied) charge_share_of_order(m, line);
}

void code_typed(nv_block& m, int line) {
  price_code_typed(m, line);
  charge_share_of_order(m, line);
}

void tax_mark_typed(nv_block& m, int line) {
  taxable_typed(m, line);
  calculate_line(m, line);
}

// The foot --------------------------------------------------------------------------------------------------

void cash_typed(nv_block& m, int) { keep_twin(m, m.own.cash); }

// Emptied, it goes by the rate again: who charges none types 0.
void tax_typed(nv_block& m, int) {
  keep_twin(m, m.at.tax);
  if (m.at.tax.empty()) calculate_totals(m, totals::tax_from_rate);
  if (m.at.tax.number() && moves_on()) m.own.tax_account.go();
}

// Emptied, it counts again what payments say, and what is paid with the sale.
void paid_typed(nv_block& m, int) {
  keep_twin(m, m.own.paid);
  m.prior_payment = paid_by_others(m.working_record);
  m.paid_typed = !m.own.paid.empty();
  if (!m.paid_typed) return;
  const amount computed = in_document_currency(m, m.prior_payment) * sign_of(m) + m.own.cash.number();
  m.prior_payment = in_home_currency(m, m.own.paid.number()) * sign_of(m);
  if (m.own.paid.number() != computed && !is_abandoned()) tell_computed_paid(computed);
}

// Emptied, it is that of the place again, or of the sale that a memo credits.
void rate_typed(nv_block& m, int) {
  const amount of_sale = stored_tax_rate(credited_sale(m).get());
  if (m.at.tax_rate.empty()) m.at.tax_rate.put_number(of_sale ? of_sale : m.places_rate);
  m.tax_rate = m.at.tax_rate.number();
}

// What each field calls for, and whether a typed tax outlasts it.
template <class Fields>
struct follow_up {
  field Fields::*typed;
  void (*settle)(nv_block&, int line);
  totals how;
};
template <void (*typed)(sale_block&, int)>
void on_sale(nv_block& m, int line) {
  typed(m, line);
}
constexpr follow_up<sale_fields> of_sales[] = {
    {&sale_fields::ordered, quantity_typed<ordered_typed>, totals::tax_from_rate},
    {&sale_fields::shipped, quantity_typed<shipped_typed>, totals::tax_from_rate},
    {&sale_fields::item, on_sale<calculate_line>, totals::tax_from_rate},
    {&sale_fields::description, on_sale<description_typed>, totals::tax_as_it_stands},
    {&sale_fields::price_code, code_typed, totals::tax_from_rate},
    {&sale_fields::price, price_or_certificate_typed, totals::tax_from_rate},
    {&sale_fields::line_amount, amount_or_certificate_typed, totals::tax_from_rate},
    {&sale_fields::taxable, tax_mark_typed, totals::tax_from_rate},
    {&sale_fields::cost, on_sale<cost_typed>, totals::tax_as_it_stands},
    {&sale_fields::tax, tax_typed, totals::tax_as_it_stands},
    {&sale_fields::tax_rate, rate_typed, totals::tax_from_rate},
};
constexpr follow_up<nv_fields> of_invoices[] = {
    {&nv_fields::cash, cash_typed, totals::tax_as_it_stands},
    {&nv_fields::paid, paid_typed, totals::tax_as_it_stands},
};

template <class Fields, std::size_t count>
std::optional<totals> follow_typed(nv_block& m, const Fields& at, const follow_up<Fields> (&table)[count],
                                   int line) {
  for (const follow_up<Fields>& f : table) {
    if (!(at.*f.typed).is_current()) continue;
    f.settle(m, line);
    return f.how;
  }
  return {};
}

// Who takes back a copy may delete the line above it, on which the cursor has stayed. The copy says the same,
// and bills the job's charge from then on.
void leave_charge_to_copy(const nv_block& m, int line) {
  const field billed = labelled("JBL");
  const int copy = line + 1;
  if (!billed || !billed.link(line) || billed.link(copy)) return;
  for (const field column :
       {m.at.ordered, m.at.shipped, m.at.description, m.at.line_amount, m.at.sales_account})
    if (column.text(line) != column.text(copy)) return;
  billed.put_linked(billed.text(line), billed.link(line), copy);
  m.at.cost.put(m.at.cost.text(line), copy);
  for (const field account : {m.at.cost_account, m.at.stock_account})
    account.put_account(account.account(line), copy);
}

totals settle_field(nv_block& m, int line) {
  const PWS* task = current_pws();
  if (is_in_lines(m) && task->reqevent == field_event::delete_line) {
    leave_charge_to_copy(m, line);
    line_deleted(m, line);
    return totals::tax_from_rate;
  }
  if (task->has(flag::changed) && (!was_edited() || (is_in_lines(m) && refuses_line(m, line))))
    return totals::cost_only;
  for (const field typed : {m.at.ordered, m.at.shipped, m.at.description, m.at.taxable})
    if (typed.is_current()) keep_discount(m, line);
  if (const auto how = follow_typed(m, m.at, of_sales, line)) return *how;
  return follow_typed(m, m.own, of_invoices, line).value_or(totals::tax_as_it_stands);
}

}

void part_from_job(const nv_block& m, int copy) {
  const field billed = labelled("JBL");
  if (!billed || !billed.link(copy)) return;
  billed.put_linked("", 0, copy);
  m.at.cost.put("", copy);
  for (const field account : {m.at.cost_account, m.at.stock_account}) account.put_account({}, copy);
}

// Gift certificates -----------------------------------------------------------------------------------------

// One is redeemed with an amount below 0, up to what is left on it. Other lines may redeem it too, and what
// the stored version has taken is there again.
static amount left_on_certificate(const nv_block& m, int line) {
  const mlDMA certificate = m.at.lot().link(line);
  amount left = mark_count(get::read(T_AUX, certificate).get());
  for (int n = last_line(m); n > 0; --n)
    if (n != line && m.at.lot().link(n) == certificate)
      left +=
          std::min<amount>(in_home_currency(m, m.at.line_amount.number(n)), 0) * (quantity_one / money_one);
  for (int n = occ_count_values(m.working_record, nv::value::lot); n > 0; --n)
    if (occ_value(m.working_record, nv::value::lot, n) == certificate)
      left -= std::min<amount>(number_in(m.working_record, nv::text::unit_price, n), 0);
  return std::max<amount>(left, 0);
}

static std::string told_remaining(amount left) {
  std::string shown = get::trimmed(get::pictured("###,###,###^####", left));
  shown = num_text_trim_zeros(shown.data());
  return "Gift Certificate has only $" + shown + " remaining";
}

bool is_certificate(const nv_block& m, int line) {
  return is_kind(get::read(T_ITEM, m.at.item.link(line)), inventory::kind::moved_by_amount);
}

void cap_gift_certificate(nv_block& m, field typed, int line) {
  if (!is_certificate(m, line)) return;
  put_quantities(m, quantity_one, line);
  if (!m.at.lot().link(line) || typed.number(line) >= 0) return;
  const amount left = left_on_certificate(m, line);
  const amount unit = typed == m.at.price ? price_in_record(m, 1) : quantity_one / money_one;
  const amount most = in_document_currency(m, left) / unit;
  if (-typed.number(line) <= most) return;
  put_money(m, typed, -most, line);
  show_alert(alert::refusal, told_remaining(left).c_str());
}

// A copied line, or another quantity, may want more than was typed. What the drawer would have to pay out
// stays on them unless the clerk agrees.
bool certificates_suffice(const nv_block& m) {
  amount all = 0;
  int last_redeemed = 0;
  for (int line = last_line(m); line > 0 && !m.credit_memo_terms; --line) {
    const amount redeemed = -in_home_currency(m, m.at.line_amount.number(line)) * (quantity_one / money_one);
    if (redeemed <= 0 || !m.at.lot().link(line) || !is_certificate(m, line)) continue;
    if (const amount left = left_on_certificate(m, line); redeemed > left)
      return refuse_filing(told_remaining(left).c_str(), m.at.line_amount, line);
    all -= m.at.line_amount.number(line);
    last_redeemed = std::max(last_redeemed, line);
  }
  return may_pay_out("gift certificate", std::min(all, -m.own.cash.number())) ||
         refuse_filing(nullptr, m.at.line_amount, last_redeemed);
}

// What is on each when the deed is done, less what is there now.
static std::map<mlDMA, amount> change_of_certificates(const nv_block& m, deed d) {
  std::map<mlDMA, amount> change;
  const auto count = [&](mlDMA item, mlDMA lot, amount price, amount sold) {
    if (lot && is_kind(get::read(T_ITEM, item), inventory::kind::moved_by_amount))
      change[lot] += scaled_product(price, sold, quantity_one);
  };
  const record_buffer* stored = m.working_record;
  const std::int64_t flags = fixed_int(stored, nv::fixed::flags);
  const bool counted =
      !(flags & nv::flags::as_ordered) && (d == deed::unvoid || !(flags & nv::flags::voided));
  const column prices(stored, nv::text::unit_price), shipped(stored, nv::text::shipped);
  for (int n = counted ? occ_count_values(stored, nv::value::lot) : 0; n > 0; --n)
    count(occ_value(stored, nv::value::item, n), occ_value(stored, nv::value::lot, n), prices.number(n),
          shipped.quantity(n, quantity_one) * (d == deed::unvoid ? 1 : -1));
  for (int n = d == deed::file && !(m.terms.flags & terms_flag::layaway) ? last_line(m) : 0; n > 0; --n)
    count(m.at.item.link(n), m.at.lot().link(n),
          in_home_currency(m, price_in_record(m, m.at.price.number(n))),
          m.at.shipped.quantity(n, quantity_one) * sign_of(m));
  return change;
}

bool certificates_stay_covered(const nv_block& m, deed d) {
  const char* verb = d == deed::file ? "file" : d == deed::unvoid ? "unvoid" : "take it back";
  for (const auto& [certificate, change] : change_of_certificates(m, d)) {
    const amount left = mark_count(get::read(T_AUX, certificate).get());
    if (change < 0 && left + change < 0 &&
        !ask_yes_no(message::caution, (told_remaining(left) + " - " + verb + " anyway").c_str()))
      return refuse_filing(nullptr);
  }
  return true;
}

// Floral invoices call for every way out of a price: a category is complete then, and nothing else changes.
static bool passes_price(const nv_block& m) {
  const PWS* task = current_pws();
  return build.by_box && m.at.price.is_current() && !task->has(flag::changed) &&
         task->reqevent != field_event::delete_line;
}

// A key that leaves the cursor there, as F7, brings the same text once more: it isn't another quantity then.
static void note_taken(int line) {
  PWS* task = current_pws();
  if (task->has(flag::changed) && !task->has(flag::jump))
    text_copy_max(task->before_text, field{task->curprompt}.text(line).c_str(), sizeof task->before_text - 1);
}

int quantity_field() {
  nv_block& m = invoice_block();
  const int line = current_pws()->curline;
  const bool scans = scanner_lead_typed(), in_lines = is_in_lines(m);
  if (m.at_till) {
    const bool edited = in_lines && was_edited();
    pos_line_entry(m);
    if constexpr (build.by_box)
      if (edited) share_out_category(m, line);
    return 0;
  }
  if ((!scans || was_edited()) && may_change(m)) {
    m.line_busy = true;
    totals how = totals::cost_only;
    if (!passes_price(m)) how = settle_field(m, line);
    if constexpr (build.by_box)
      if (share_out_category(m, line)) how = totals::tax_from_rate;
    sum_up_hidden_lines(m);
    m.line_busy = false;
    calculate_totals(m, how);
    if constexpr (build.by_box) number_boxes(m);
    note_taken(line);
  }
  if (scans) {
    m.scan_pending = true;
    m.at.item.go(in_lines && !m.at.item.link(line) && m.at.description.empty(line) ? line : last_line(m) + 1);
  }
  return 0;
}

int follow_lines() {
  nv_block& m = invoice_block();
  const int copied = m.copied_line;
  if (copied) part_from_job(m, copied + 1);
  const bool to_add_up = follow_line_command(m);
  if constexpr (build.by_box) number_boxes(m);
  if (!to_add_up) return 0;
  if (m.at_till)
    enter_tender(m);
  else
    calculate_totals(m, totals::tax_from_rate);
  if (copied) redisplay();
  return 0;
}

int line_code_clicked() {
  nv_block& m = invoice_block();
  line_code_field(m);
  if constexpr (build.by_box) number_boxes(m);
  return 0;
}

// Behind a letter, so that a customer who looks on takes it for a code.
int show_cost() {
  const nv_block& m = invoice_block();
  const amount cents =
      is_in_lines(m) ? m.at.cost.number(current_pws()->curline) / (quantity_one / money_one) : 0;
  m.own.cost_code.put(cents ? (*m.default_price_code ? *m.default_price_code : 'Q') + std::to_string(cents)
                            : "");
  return 0;
}

// From a column of the sale to its fellow among the costs, and back.
int cost_price_cols() {
  const sale_fields& at = invoice_block().at;
  const std::pair<field, field> steps[] = {{at.ordered, at.ordered},
                                           {at.shipped, at.shipped},
                                           {at.item, at.item},
                                           {at.description, at.description},
                                           {at.price, at.cost},
                                           {at.cost, at.price},
                                           {at.line_amount, at.cost_account},
                                           {at.cost_account, at.line_amount},
                                           {at.sales_account, at.stock_account},
                                           {at.taxable, at.stock_account},
                                           {at.stock_account, at.sales_account}};
  const int line = current_pws()->curline;
  for (const auto& [from, to] : steps) {
    if (!from.is_current()) continue;
    const int sale = ck_whichpage(at.price), costs = ck_whichpage(at.cost);
    if (from == to && costs && costs != sale) screen_page(screen_page(0) == sale ? costs : sale);
    to.go(line);
    return 0;
  }
  return 0;
}
