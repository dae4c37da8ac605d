// The till: how a sale is paid on the spot, and tools for its lines. Whoever buys on account needn't pay at
// once.
#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "grnv.h"
#include "modules/selling/bills.h"
#include "modules/selling/credits.h"
#include "modules/selling/selling.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "storing.h"
#include "tables/name.h"
#include "tables/tj.h"

// What was handed over for a stored sale is in the drawer, also when the goods or the name are corrected.
amount stored_cash(const invoice_block& m) {
  // Read from the posted journal entry, not from the screen, and in home currency: callers that
  // compare it with the fields of the invoice convert it with in_document_currency first.
  return posted_amount(m.working_record, m.stored_tj, seed_invoice::text::cash_posting);
}

namespace {

// On which he buys without paying. "": he doesn't.
std::string account_terms(const invoice_block& m) {
  // Empty in three cases: no customer, one who may not charge, or one whose own terms are paid at
  // once. The terms are read into a local block, so asking leaves m.terms as it was.
  const record_ptr customer = customer_record(m.at.customer.link());
  if (!customer || may_not_charge(customer.get())) return "";
  const std::string code = terms_code_of(m, customer.get());
  terms_block terms{};
  terms_text(terms_mode::read, code.c_str(), &terms, nullptr, 0);
  return terms.flags & terms_flag::paid_at_once ? "" : code;
}

may_charge account_rule(const invoice_block& m) {
  // Whoever gets this rule calls it when something is about to be charged, and only then does the
  // alert appear. sale_now asks account_terms directly, without an alert. The rule holds m by
  // reference and must not outlive it.
  return [&m] {
    if (!account_terms(m).empty()) return true;
    show_alert(alert::plain, "This is a CASH customer");
    return false;
  };
}

bool pays_at_once(const invoice_block& m) { return m.terms.flags & terms_flag::paid_at_once; }

sale_to_pay sale_now(const invoice_block& m) {
  // The total comes from the screen, so it has to be put there before this is called. paid_before
  // is limited by the same total.
  return {.total = m.at.total.number(),
          .paid_before = paid_before(m),
          .may_owe = !account_terms(m).empty(),
          .is_stored = m.doc_address != 0,
          .usually_owes = true};
}

// Gives them in words.
std::string put_terms(invoice_block& m, const std::string& code) {
  char description[100];
  // This overwrites m.terms, which pays_at_once goes by from then on.
  terms_text(terms_mode::read, code.c_str(), &m.terms, description, sizeof description);
  const std::string before = m.at.terms.text();
  m.at.terms.put(text_upper(description));
  // show_terms comes here at each settling, so the due day is renewed only when the wording has
  // really changed.
  if (m.at.terms.text() != before) renew_due_day(m);
  return description;
}

// They say where the rest goes. What receipts have paid was owed, too.
void show_terms(invoice_block& m) {
  const bool is_owed = m.own.on_account.number() || charges_rest(m.agreed, sale_now(m));
  // When nothing is owed, the last row of the tender names the terms. With no rows yet, row 1 is
  // read.
  const std::string code =
      is_owed ? account_terms(m) : terms_of_payment(m.own.paid_by.text(std::max(tender_rows(m.own), 1)));
  terms_in_box(m.own, put_terms(m, code), m.at.tax_rate.number());
}

void show_accounts(const invoice_block& m) { show_paid_account(m.own, m.cash_account, m.card_account); }
}

// A memo for a sale that was paid at once is a credit of its own: the drawer keeps what it got.
amount paid_before(const invoice_block& m) {
  if (occ_value(m.stored_tj, tj::value::name, 1) != m.at.customer.link()) return 0;  // another has paid
  const amount charged = posted_amount(m.working_record, m.stored_tj, seed_invoice::text::account_posting);
  // At most what was charged counts, and at most the present total. With receipts of 9000, 8000
  // charged and a total of 5000 in the same currency, it is 5000. The inner max keeps the upper
  // bound from falling below 0 when the total is negative, as std::clamp requires.
  return std::clamp<amount>(in_document_currency(m, std::min(m.prior_paid, charged)), 0,
                            std::max<amount>(m.at.total.number(), 0));
}

void settle_till(invoice_block& m) {
  const amount total = m.at.total.number();
  // The rows are shared out anew only for another total or customer. Otherwise the split that the
  // cashier has entered stays, however often the invoice is added up.
  if (total != m.tendered_total || m.at.customer.link() != m.tendered_customer)
    pay_as_agreed(m.agreed, m.own, sale_now(m));
  // With a total of 5000, 2000 on account and 4000 tendered, 3000 is paid and 1000 is change. The
  // cash field gets the 3000, not what was handed over.
  const amount paid = total - m.own.on_account.number(), change = tendered(m.own) - paid;
  m.own.cash.put_amount(paid);
  m.own.paid.put_amount(paid + m.prior_paid);
  m.own.change_due.put(change > 0 ? std::to_string(change) : "000");
  m.tendered_total = total;
  m.tendered_customer = m.at.customer.link();
  show_terms(m);
  show_accounts(m);
}

void charge_at_till(invoice_block& m) {
  const amount total = m.at.total.number();
  // A refused entry charges nothing, and the cursor goes to the item of the first line after the
  // last.
  if (refuses_scan(m.own.on_account, 1, total)) return m.at.item.go(last_line(m) + 1);
  charge_to_account(m.own, total, account_rule(m));
  note_tender(m.agreed, m.own, sale_now(m));
}

void show_line_to_customer(invoice_block& m, int line) {
  // Prices have finer units than cents, so the price is rounded to cents for the display.
  pole_item(m, m.own, m.at.description.text(line), m.at.shipped.text(line),
            rounded_quotient(m.at.price.number(line), price_units_in_cent));
}

// A quantity alone sells nothing.
static void drop_untouched_lines(const invoice_block& m) {
  const seed_sale_fields& at = m.at;
  for (int line = at.shipped.lines(); line; --line)
    if (!at.item.link(line) && at.description.empty(line) && at.price.empty(line))
      for (const field quantity : {at.ordered, at.shipped}) quantity.put("", line);
}

// The keys "+" and "-" belong to the amounts only when the cashier has said what they add.
static int added_typed(const invoice_block& m) {
  for (const char sign : {'+', '-'}) listen_for(sign, {&m.own.tendered, 1});
  return 0;
}

int paid_by_field() {
  invoice_block& m = current_invoice();
  PWS* const task = current_pws();
  // Both are read before the event may be set to 0 below.
  const bool has_button = *task->request_text, removes = task->reqevent == field_event::delete_line;
  const int row = task->curline;
  if (!m.screen) return 0;
  if (m.own.change.is_current()) return added_typed(m);
  const amount added = added_by_key(m.own);
  if (makes_row(task->reqevent)) task->reqevent = 0;
  pole_totals(m, m.own, m.at.tax, m.at.total);
  if (has_ended_with(m.scan_lead)) {
    begin_scan(m);
    return 0;
  }
  if (!last_line(m) && has_button) return 0;
  // Merely passing through the field must not count as an edit, so document_edited is asked last,
  // after a button, a deleted row, an amount key or a change has been found.
  if ((!has_button && !removes && !added && !task->has(flag::changed)) || !document_edited(m)) return 0;
  drop_untouched_lines(m);
  const auto stay_in_row = [&] {
    if (added) m.own.tendered.go(row);
  };
  const tender_entry entry =
      take_tender(m.own, m.agreed, sale_now(m), account_rule(m), m.doc_address, added, stay_in_row);
  // A code was scanned into the payment field: the cursor goes where the next item belongs.
  if (entry == tender_entry::scanned) m.at.item.go(last_line(m) + 1);
  if (entry == tender_entry::too_little) show_alert(alert::plain, "Payment is less than invoice total");
  // A payment that is too small is still kept and settled after the alert. With any other result
  // nothing is noted or settled.
  if (entry != tender_entry::taken && entry != tender_entry::too_little) return 0;
  // Noted first, because settle_till shares out by m.agreed when the total has changed.
  note_tender(m.agreed, m.own, sale_now(m));
  settle_till(m);
  return 0;
}

int tendered_field() { return paid_by_field(); }

void blank_at_till(invoice_block& m) {
  for (const field f : {m.own.subtotal, m.at.tax, m.at.total, m.own.change_due}) f.put("000");
  put_name(m.at.salesman, user_salesman());
  if (screen_page(0) > 1) screen_page(1);
  pole_idle(m, m.own);
}

// It was paid as its rows say, and the totals that follow must not begin that anew.
void show_tender(invoice_block& m) {
  if (m.opened_at_till) put_missing_row(m.own, m.terms);
  // settle_till compares these two with the total and the customer. With 3000 in cash and 2000 on
  // account, a total of 5000 leaves the rows alone.
  m.tendered_total = m.own.cash.number() + m.own.on_account.number();
  m.tendered_customer = m.at.customer.link();
  note_tender(m.agreed, m.own, m.tendered_total, !pays_at_once(m));
}

void owe_beyond_paid(invoice_block& m) {
  const amount paid = in_document_currency(m, stored_cash(m));
  // Only for a stored sale with tender rows, opened outside the till, of which nothing was charged
  // to an account.
  const bool was_paid = m.doc_address && !m.opened_at_till && m.agreed.rows && pays_at_once(m) &&
                        !posted_amount(m.working_record, m.stored_tj, seed_invoice::text::account_posting);
  const record_ptr customer = customer_record(m.at.customer.link());
  if (!was_paid || paid == m.own.cash.number() || !customer) return;
  // The terms come first, since split_total goes by them. If they allow owing, 5000 paid of a
  // total corrected to 6500 leaves 1500 on account.
  put_terms(m, terms_of_bill(m, customer.get(), !may_not_charge(customer.get())));
  put_money(m, m.own.cash, paid);
  add_up_invoice(m);
}

// The office says what is paid at once, and the rows of a cash sale follow.
bool follow_cash(invoice_block& m) {
  if (!m.agreed.rows && !m.at_till) return true;
  // Both amounts are compared in home currency, so the field is converted and the stored cash
  // isn't.
  if (!pay_in_office(m.agreed, m.own, in_home_currency(m, m.own.cash.number()), stored_cash(m), m.terms))
    return false;
  if (paid_by_cards(m.own)) show_accounts(m);
  return true;
}

// A sale to somebody who isn't named is one to the customer CASHSALE.
void name_cash_customer(invoice_block& m) {
  // A link whose text was emptied doesn't count as a name. A one-time name does, and it keeps
  // CASHSALE out.
  const bool is_named = m.at.customer.link() && !m.at.customer.empty();
  if (is_named || !m.own.one_time_name.empty()) return;
  if (const mlDMA customer = get::find_exact(T_NAME, name::index::code, "CASHSALE"))
    enter_customer(m, customer);
}

// Cards -----------------------------------------------------------------------------------------------------

static bool file_at_till(invoice_block& m, bool (*file)(document_block&)) {
  // While a card is paying, the question about the day is skipped.
  if (!m.paying_by_card && !sells_as_of_today(sale_at_till())) return false;
  const amount charged = posted_amount(m.working_record, m.stored_tj, seed_invoice::text::account_posting);
  const sale_money before{stored_cash(m), charged}, now{m.own.cash.number(), m.own.on_account.number()};
  // For a correction, only the difference from what the journal holds changes hands. A new sale
  // has nothing to compare with.
  const amount more = m.doc_address ? changes_hands(before, now) : 0;
  return file_at_till(
      m, m, m.own, m.at.total.number(), [&] { return file(m); }, more);
}

static bool file_paid_invoice(document_block& b) {
  invoice_block& m = invoice_of(b);
  return m.opened_at_till ? file_at_till(m, file_checked) : file_checked(m);
}

// What goes to the account is the till's to say, also on the standard screen once a card has paid.
static void settle_card(document_block& b) {
  invoice_block& m = invoice_of(b);
  // Something was on account already, so the terms stay and only the settled rows count as cash.
  // Without that, the whole sale gets card terms.
  if (!m.opened_at_till && paid_before(m)) {
    m.own.cash.put_amount(tendered_in(m.own, 1, settled_rows(m.own)));
    m.own.cash_account.put_account(m.card_account);
  } else if (!m.opened_at_till) {
    take_terms(m, "CC");
  }
  // It has to come before add_up_invoice, which would otherwise work out the tax by its rate
  // again.
  keep_tax(m);  // it was part of what the card has paid
  if (m.opened_at_till) note_tender(m.agreed, m.own, sale_now(m));
  add_up_invoice(m);
  if (paid_by_cards(m.own) != m.own.cash.number()) show_accounts(m);
}

static void put_charge(document_block& b, int line, amount cents, const composite_account& account) {
  const invoice_block& m = invoice_of(b);
  // Turns cents into the units of a price. The line gets no quantity and so is for one, which
  // makes price and amount agree.
  m.at.price.put_number(cents * (quantity_one / money_one), line);
  m.at.amount.put_number(cents, line);
  m.at.taxable.put("N", line);
  m.at.account.put_account(account, line);
}

till_sale sale_at_till() {
  // The rules keep no state and find the invoice through the block they are given, so one static
  // table serves each call.
  static constexpr till_rules rules{.settle = settle_card,
                                    .tender_changed = [](document_block& b) { settle_till(invoice_of(b)); },
                                    .file = file_paid_invoice,
                                    .day_changed = [](document_block& b) { follow_day(invoice_of(b)); },
                                    .put_charge = put_charge};
  // What was paid before is worked out at this moment. After a change of total or customer, the
  // sale has to be asked for again.
  invoice_block& m = current_invoice();
  const seed_sale_fields& at = m.at;
  return {.document = m,
          .state = m,
          .own = m.own,
          .at = {labelled("@"), at.number, at.customer, at.tax, at.total, at.shipped, at.ordered,
                 at.description, at.price, at.amount, at.taxable, at.account},
          .at_till = m.opened_at_till,
          .terms = m.terms,
          .credit_limit = m.credit_limit,
          .cash_account = m.cash_account,
          .line_account = m.sales_account,
          .rules = rules,
          .paid_before = paid_before(m)};
}

// One that was only looked at makes room for the next.
int finish_sale() {
  invoice_block& m = current_invoice();
  if (!m.screen || is_sent_back()) return 0;
  if (m.doc_address && !m.changed) {
    blank_document(m);
    return 0;
  }
  drop_untouched_lines(m);
  // A new sale without lines isn't filed, but a stored one whose lines were all taken out is.
  if (!last_line(m) && !m.doc_address) return 0;
  return file_at_till(m, file_document);
}

void undo_invoice(invoice_block& m) {
  if (!m.opened_at_till) return void_or_delete(m);
  // A sale that is void already has nothing to give back, so the amount is 0.
  const bool was_void = letters_of(m.working_record) & invoice_flag::voided;
  undo_at_till(m, m, m.own, was_void ? 0 : in_document_currency(m, stored_cash(m)));
}

// Tools -----------------------------------------------------------------------------------------------------

int sort_lines() {
  sort_by_clicked_column(current_invoice());
  return 0;
}

int open_pdf() {
  open_paper(current_invoice());
  return 0;
}
