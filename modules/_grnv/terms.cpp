// Where the money goes: accounts, terms, and how a cash sale begins.
#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "get/journals.h"
#include "grnv.h"
#include "modules/document/centres.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/orders.h"
#include "modules/selling/selling.h"
#include "tables/defaults.h"
#include "tables/gl.h"
#include "tables/lot.h"
#include "tables/name.h"
#include "tables/seed_customer.h"
#include "tables/seed_order.h"
#include "tables/variety.h"

// Accounts --------------------------------------------------------------------------------------------------

// What was sold by a centre has its cost there too.
static void follow_centres(field at, const composite_account& a, int line) {
  composite_account cost = at.account(line);
  for (int n = 1; n < a.parts - 1; ++n)
    if (a[n]) cost[n] = a[n];
  at.put_account(cost, line);
}

std::vector<posting_field> posted_accounts(const invoice_block& m) {
  const auto column = [&](field at, const auto& account_of_seed_on) {
    posting_field a(at);
    for (int line = last_line(m); line > 0; --line)
      if (const composite_account own = account_of_seed_on(line); own.centres[0] && own == at.account(line))
        a.in_own_centres.push_back(line);
    return a;
  };
  return {column(m.at.account, [&](int line) { return account_of_seed(m, line); }),
          column(m.own.cost_account, [&](int line) { return cost_account_of(m, goods_of(m, line)); }),
          column(m.own.stock_account, [&](int line) { return stock_account_of(m, goods_of(m, line)); }),
          m.own.fee_income,
          m.own.fee_expense,
          m.own.tax_account,
          m.own.cash_account,
          m.at.receivable_account};
}

// The field of an account in the foot was emptied: it has the usual one again. False: it isn't one of those.
static bool put_usual_account(invoice_block& m, field f) {
  if (f == m.own.tax_account) {
    m.tax_account = company_account(m, defaults::accounts::sales_tax);
    take_tax(m, m.is_exempt);
  } else if (f == m.at.receivable_account) {
    m.receivable_account = company_account(m, defaults::accounts::receivable);
    f.put_account(receivable_of(m, customer_record(m.at.customer.link()).get()));
  } else if (f == m.own.cash_account) {
    f.put_account(paid_account(m.terms, m.cash_account, m.card_account));
  } else {
    return false;
  }
  return true;
}

// On an order texts have the account that was typed on a line above. When it was wrong, they follow the right
// one on the invoice, too.
static std::vector<int> texts_that_followed(const invoice_block& m, int line) {
  const auto is_typed_there = [&m](int n) {
    const line_source from = source_of(m, n);
    return from.line &&
           tells_typed(text_in(from.order.get(), seed_order::text::lines_typed, from.line), "LG");
  };
  std::vector<int> texts;
  if (!m.at.source.link(line) || !is_typed_there(line)) return texts;
  for (int n = line + 1; m.at.source.link(n) == m.at.source.link(line) && !is_typed_there(n); ++n)
    if (!m.at.item.link(n) && !is_typed(m.at.account, n) &&
        m.at.account.account(n) == m.at.account.account(line))
      texts.push_back(n);
  return texts;
}

int account_field() {
  invoice_block& m = current_invoice();
  const field f{current_pws()->curprompt};
  const int line = current_pws()->curline;
  const std::uint32_t how =
      look_up::empty_ok | (f == m.own.centres ? std::uint32_t{account_look_up::only_centres} : 0);
  composite_account a;
  if (!m.screen || !look_up_account(m, m.account_refused, how, a, centres_in(m.own.centres))) return 0;
  if (!fits_foot(a.account, f == m.at.receivable_account, f == m.own.cash_account)) {
    refuse(m.account_refused, f, line);
    return 0;
  }
  if (f == m.own.centres) {
    take_typed_centres(m, m.account_refused, f, a, posted_accounts(m));
    return 0;
  }
  if (a == composite_account{} && put_usual_account(m, f)) return 0;
  if (f == m.at.account) {
    for (const int text : texts_that_followed(m, line)) m.at.account.put_account(a, text);
    account_typed(m, a, line);
  } else {
    f.put_parts(a, line);
  }
  const bool is_of_cost = f == m.own.cost_account || f == m.own.stock_account;
  if (is_of_cost && f.empty(line) && m.at.item.link(line)) put_cost_accounts(m, line);
  if (f == m.own.tax_account) m.tax_account = a;
  if (f == m.at.receivable_account && a.account) m.receivable_account = a;
  if (f == m.at.account && !m.sales_account.account) m.sales_account = a;
  if (f == m.at.account && is_firm("KESTOVARN")) follow_centres(m.own.cost_account, a, line);
  return 0;
}

composite_account cost_account_of(const invoice_block& m, const seed_goods& goods) {
  const composite_account own = account_of(goods, lot::accounts::cost, variety::accounts::cost);
  return masked_account(own.account ? own : m.cost_account, m.account_mask);
}

// The bill for a service, or for what a line without a variety sells, has stood on the purchases. They give
// it to the cost of sales, and the stock keeps its worth.
composite_account stock_account_of(const invoice_block& m, const seed_goods& goods) {
  composite_account own = account_of(goods, lot::accounts::inventory, variety::accounts::inventory);
  if (!own.account && (!goods || goods.has_class("NDP"))) own = m.purchases_account;
  return masked_account(own.account ? own : m.stock_account, m.cost_mask);
}

void put_cost_accounts(const invoice_block& m, int line) {
  const seed_goods goods = goods_of(m, line);
  if (!m.own.cost_account.link(line)) m.own.cost_account.put_account(cost_account_of(m, goods), line);
  if (!m.own.stock_account.link(line)) m.own.stock_account.put_account(stock_account_of(m, goods), line);
  if (is_firm("KESTOVARN")) follow_centres(m.own.cost_account, m.at.account.account(line), line);
}

void forget_cost_accounts(const invoice_block& m, int line) {
  for (const field f : {m.own.cost_account, m.own.stock_account}) f.put_account({}, line);
}

// Terms -----------------------------------------------------------------------------------------------------

static void move_cash_to_account(invoice_block& m, bool was_cash_sale) {
  if (!may_owe_cash(m, m.own, was_cash_sale)) return;
  m.prior_paid = std::max<amount>(m.prior_paid, 0);
  clear_money(m, m.own.cash);
  if (m.opened_at_till && m.stored_loaded) charge_all(m.agreed);
}

bool may_not_charge(const record_buffer* customer) {
  return list_shares_item(occ_text(customer, seed_customer::text::status_codes, 1), "3") &&
         !is_firm("PORVIK");
}

// Who may not charge pays in cash or by card, whatever is typed or was ordered.
void take_terms(invoice_block& m, const std::string& code) {
  const bool was_paid = m.terms.flags & terms_flag::paid_at_once;
  char description[100];
  const auto read = [&](const char* terms) {
    terms_text(terms_mode::read, terms, &m.terms, description, sizeof description);
  };
  read(code.c_str());
  const record_ptr customer = customer_record(m.at.customer.link());
  if (!(m.terms.flags & terms_flag::paid_at_once) && may_not_charge(customer.get())) read("CASH");
  m.at.terms.put(text_upper(description));
  renew_due_day(m);
  if (!(m.terms.flags & terms_flag::paid_at_once) && (was_paid || m.at.terms.is_current()))
    move_cash_to_account(m, was_paid);
  put_account_by_terms(m.own, m.terms, m.cash_account, m.card_account);
}

int terms_field() {
  invoice_block& m = current_invoice();
  if (!m.screen || !may_change(m)) return 0;
  const bool is_sought = is_abandoned();  // invoices with these terms, not this one
  const bool is_for_nobody = !m.at.customer.link() && !m.own.one_time_name.empty();
  const bool must_pay_at_once = is_for_nobody && !current_pws()->has(flag::card_terms) && !is_sought;
  const std::string typed =
      was_edited() && !is_sought && m.at.terms.empty() ? usual_terms(m) : m.at.terms.text();
  take_terms(m, must_pay_at_once ? "CASH" : typed);
  add_up_invoice(m);
  return 0;
}

// Whom the line is for --------------------------------------------------------------------------------------

// Once the first line names somebody, each line without one is for the same as the line above.
int follow_end_user() {
  invoice_block& m = current_invoice();
  const int line = current_pws()->curline;
  if (!m.screen || line < 2 || !m.at.end_user.link() || m.at.end_user.link(line)) return 0;
  const mlDMA above = m.at.end_user.link(line - 1);
  if (!above || !may_change(m)) return 0;
  const column agreed = agreements_by_names(m);
  put_name(m.at.end_user, above, line);
  follow_names(m, agreed);
  return 0;
}

// Cash sales ------------------------------------------------------------------------------------------------

// In the name of whoever comes to the counter, and all on one day.
static void begin_cash_sale(invoice_block& m) {
  name_cash_customer(m);
  if (m.at.customer.empty()) return;
  get::set_edit_text(current_pws(), m.at.customer.text());
  for (const field day : {m.own.order_date, m.at.ship_date, m.own.delivery_date}) day.put(m.at.date.text());
}

int start_cash_sale() {
  invoice_block& m = current_invoice();
  const PWS* task = current_pws();
  if (!m.screen || !m.at.customer.is_current()) return 0;
  const bool is_scanned = has_ended_with(m.scan_lead) || scanner_lead_typed();
  const bool is_left_empty = !*task->edit_text && typed_letters(m) & invoice_flag::at_till && moves_on();
  if ((!is_scanned && !is_left_empty) || !may_change(m)) return 0;
  if (!m.at.customer.link() || is_left_empty) begin_cash_sale(m);
  if (is_scanned) begin_scan(m);
  // A customer who was taken out, and whom nobody replaces, still has to go.
  return m.at.customer.empty() && !is_scanned ? 0 : stop_funcs();
}
