// The lines: quantities, prices and amounts, and what an item brings.
//
// An amount is the price times the quantity received, rounded to the cent, and the line's share of the
// freight. Whoever types the amount itself gets the price that makes it.
#include "modules/document/centres.h"
#include "modules/document/job_bills.h"
#include "modules/document/line_figures.h"
#include "serials.h"
#include "tables/inventory.h"
#include "vb.h"

namespace {

// Without the line's share of the freight.
amount goods_on(const vb_block& m, int line) {
  return m.at.amount.number(line) - m.own.freight_share.number(line);
}

// What is billed before any of it has come gets its price with the quantity.
void renew_price(const vb_block& m, int line) {
  const amount quantity = line_quantity(m, line);
  if (!m.at.amount.number(line)) return;
  const amount price = quantity ? scaled_product(goods_on(m, line), units_in_cent, quantity) : 0;
  put_money_or_none(m, m.at.price, price, line);
}

line_figures told_on(const vb_block& m) {
  line_figures f = line_figures_of(m, m.own.received);
  f.freight = m.own.freight_share;
  return f;
}

// What the clerk has told last of the cost holds, whatever else is put right on the line. Of goods that are
// billed before any have come only the amount is known.
void charge_as_told(const vb_block& m, int line) {
  const told_cost told = last_told_cost(told_on(m), line);
  if (!told.by) return;
  const bool by_amount = told.by == m.at.amount;
  const amount quantity = line_quantity(m, line);
  if (by_amount && !told.quantity)
    clear_money(m, m.at.price, line);
  else
    put_told(m, m.at.price,
             by_amount ? scaled_product(told.figure, units_in_cent, told.quantity) : told.figure, line);
  if (by_amount && quantity == told.quantity)
    put_told(m, m.at.amount, told.figure + m.own.freight_share.number(line), line);
  else
    renew_amount(m, line);
}

job_bill job_bill_of(const vb_block& m) { return {m.own.job_amount, m.own.job_margin}; }

// One function for each column ------------------------------------------------------------------------------

void ordered_typed(vb_block& m, int line) {
  if (refuses_line(m, line)) return;
  keep_total(m, line, line_quantity(m, line), goods_on(m, line));
  tidy_quantity(m.at.ordered, line);
  m.own.received.put(m.at.ordered.text(line), line);
  renew_amount(m, line);
  charge_as_told(m, line);
}

void received_typed(vb_block& m, int line) {
  keep_total(m, line, quantity_of(current_pws()->before_text), goods_on(m, line));
  tidy_quantity(m.own.received, line);
  renew_amount(m, line);
  charge_as_told(m, line);
}

// Where the price was emptied: what the order says, or else what is usual.
void charge_as_usual(const vb_block& m, int line) {
  if (!m.at.price.empty(line)) return;
  put_ordered_price(m, line);
  put_usual_price(m, line);
}

// Whoever takes it away gets that of the price again. Free goods have a price of 0.
void amount_typed(vb_block& m, int line) {
  const bool went_by_amount = note_typed_cost(told_on(m), line).by == m.at.amount;
  keep_twin(m, m.at.amount, line);
  if (m.at.amount.empty(line) && went_by_amount) {
    m.at.agreed_total.put("", line);
    clear_money(m, m.at.price, line);
    charge_as_usual(m, line);
  }
  if (m.at.amount.number(line)) {
    put_usual_quantity(m, m.own.received, line);
    put_default_account(m, line);
  } else {
    renew_amount(m, line);
  }
  charge_as_told(m, line);
}

void price_typed(vb_block& m, int line) {
  note_typed_cost(told_on(m), line);
  keep_twin(m, m.at.price, line);
  m.at.agreed_total.put("", line);
  clear_money(m, m.at.amount, line);
  const bool is_told = m.at.price.number(line);
  charge_as_usual(m, line);
  renew_amount(m, line);
  charge_as_told(m, line);
  if (is_told) {
    put_usual_quantity(m, m.own.received, line);
    put_default_account(m, line);
  } else if (moves_on())
    m.at.amount.go(line);
}

void share_typed(vb_block& m, int line) {
  keep_twin(m, m.own.freight_share, line);
  add_to_amount(m, line, m.own.freight_share.number(line) - text_to_int64(current_pws()->before_text));
}

// The job is billed in the company's own currency.
amount home_cost(const vb_block& m, int line) { return in_home_currency(m, m.at.amount.number(line)); }

void job_amount_typed(vb_block& m, int line) { job_bill_typed(job_bill_of(m), home_cost(m, line), line); }

void freight_typed(vb_block& m, int) {
  keep_twin(m, m.bill.freight);
  if (m.bill.freight.number() && moves_on()) m.bill.freight_account.go();
}

void paid_typed(vb_block& m, int) {
  keep_twin(m, m.bill.paid);
  m.paid_settled = false;
}

template <class Fields>
struct follow_up {
  field Fields::*typed;
  void (*settle)(vb_block&, int line);
};
constexpr follow_up<purchase_fields> shared_columns[] = {
    {&purchase_fields::ordered, ordered_typed},
    {&purchase_fields::price, price_typed},
    {&purchase_fields::amount, amount_typed},
};
constexpr follow_up<vb_fields> own_columns[] = {
    {&vb_fields::received, received_typed},
    {&vb_fields::freight_share, share_typed},
    {&vb_fields::job_amount, job_amount_typed},
};
constexpr follow_up<bill_fields> foot[] = {
    {&bill_fields::freight, freight_typed},
    {&bill_fields::paid, paid_typed},
};

// Where the cost and the price of a line go that is bought for a job
constexpr std::pair<field vb_fields::*, int> job_accounts[] = {
    {&vb_fields::job_cost_account, inventory::accounts::cost},
    {&vb_fields::job_sales_account, inventory::accounts::sales},
};

// Whatever was typed stays.
void forget_job_accounts(const vb_block& m, mlDMA former, int line) {
  const record_ptr item = get::read(T_ITEM, former);
  for (const auto& [at, place] : job_accounts)
    if (item && (m.own.*at).link(line) == account_of_item(item.get(), place).account)
      (m.own.*at).put_account({}, line);
}
}

amount line_quantity(const vb_block& m, int line) {
  return m.own.received.quantity(line, m.at.ordered.empty(line) ? quantity_one : 0);
}

amount goods_amount(const vb_block& m, int line) {
  const amount quantity = line_quantity(m, line), agreed = total_again(m, line, quantity);
  return agreed ? agreed : rounded_product(m.at.price.number(line), quantity, units_in_cent);
}

// A line that has only its amount keeps that.
void renew_amount(const vb_block& m, int line) {
  const purchase_fields& at = m.at;
  if (at.price.empty(line) && !at.amount.empty(line)) return renew_price(m, line);
  put_money_or_none(m, at.amount, goods_amount(m, line) + m.own.freight_share.number(line), line);
}

// The goods may have come for an amount that no price of 4 decimals makes.
void add_to_amount(const vb_block& m, int line, amount freight) {
  const conversion stays_his(m.at.amount, line);
  put_money_or_none(m, m.at.amount, m.at.amount.number(line) + freight, line);
}

void add_up(document_block& b) {
  const vb_block& m = bill_of(b);
  put_money_or_none(m, m.bill.total, column(0, m.at.amount).total() + m.bill.freight.number());
}

void calculate_totals(vb_block& m) {
  for (int line = m.own.job_margin.lines(); line; --line)
    renew_job_bill(job_bill_of(m), home_cost(m, line), line);
  add_up(m);
  settle_paid_unless_shown(m);
}

// Whether freight that was spread has to follow.
static bool corrects_weight(const vb_block& m, field typed, int line) {
  if (typed == m.at.ordered) return bears_by_weight(m, line, line_quantity(m, line));
  return typed == m.own.received && bears_by_weight(m, line, quantity_of(current_pws()->before_text));
}

int quantity_field() {
  vb_block& m = bill();
  const PWS* task = current_pws();
  const field typed{task->curprompt};
  const int line = task->curline;
  const bool scans = scanner_lead_typed() && is_in_lines(m);
  if (!is_abandoned() && was_edited() && may_change(m)) {
    const bool is_other_weight = corrects_weight(m, typed, line);
    for (const auto& column : shared_columns)
      if (m.at.*column.typed == typed) column.settle(m, line);
    for (const auto& column : own_columns)
      if (m.own.*column.typed == typed) column.settle(m, line);
    for (const auto& sum : foot)
      if (m.bill.*sum.typed == typed) sum.settle(m, line);
    if (is_other_weight) share_by_weight(m);
    calculate_totals(m);
  }
  if (scans) m.at.item.go(line);
  return 0;
}

int currency_field() {
  vb_block& m = bill();
  for (int line = last_line(m); line; --line)
    if (has_told_price(m, line)) keep_total(m, line, line_quantity(m, line), goods_on(m, line));
  bill_currency_field(
      m, {m.at.price, m.own.freight_share}, [&](int line) { return line_quantity(m, line); },
      [&](int line) { renew_amount(m, line); });
  calculate_totals(m);
  return 0;
}

void take_job_accounts(const vb_block& m, const record_buffer* item, int line) {
  for (const auto& [at, place] : job_accounts) {
    const mlDMA account = account_of_item(item, place).account;
    if (account && !is_typed(m.own.*at, line)) (m.own.*at).put_account({account}, line);
  }
}

// What comes from an order keeps the order's text, cost and account. Another item has its own, but for what
// the clerk has told of the goods.
static void fill_line(vb_block& m, const record_ptr& item, int line, bool is_another,
                      const composite_account& told) {
  put_usual_quantity(m, m.own.received, line);
  const typed_cells his({m.at.description}, line);
  const bool is_his_account = is_typed(m.at.account, line);
  take_item(m, item, line, !m.own.order.link() || is_another);
  put_told_account(m, line, told);
  if (is_another) take_ordered_terms(m, line);
  if (is_his_account) put_told_account(m, line, told);
  his.put(line);
  const amount goods = cost_again(m, line, line_quantity(m, line));
  renew_amount(m, line);
  if (goods) put_money(m, m.at.amount, goods + m.own.freight_share.number(line), line);
  charge_as_told(m, line);
  take_job_accounts(m, item.get(), line);
}

int item_field() {
  vb_block& m = bill();
  const int line = current_pws()->curline;
  if (scanner_lead_typed()) {
    m.at.item.go(line);
    return 0;
  }
  const mlDMA former = m.at.item.link(line);
  const bool was_refused = m.item_refused.where && m.item_refused.line == line;
  const bool follows_weight = bears_by_weight(m, line, line_quantity(m, line));
  const composite_account posted_centres = m.doc_address ? centres_in(m.own.centres) : composite_account{},
                          account = told_account(m, line, posted_centres);
  note_cost(m, line, line_quantity(m, line), goods_on(m, line), has_told_price(m, line));
  const record_ptr item = look_up_purchased(m, line, line_quantity(m, line));
  if (m.at.item.link(line) != former) forget_job_accounts(m, former, line);
  if (!item) return 0;
  const bool is_another = was_refused || former != m.at.item.link(line);
  fill_line(m, item, line, is_another, account);
  if (follows_weight) share_by_weight(m);
  calculate_totals(m);
  if (has_flag(item, inventory::flags::mark_required) && !marks_of(m, line).any()) {
    redisplay();
    return vb_serial();
  }
  place_purchase_cursor(m, item, line);
  return 0;
}
