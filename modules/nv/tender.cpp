// How a sale is paid: the tender rows, what goes to the customer's account, the change, and the drawer.
#include "alerts/alerts.h"
#include "dataset/dataset.h"
#include "life.h"
#include "modules/selling/bills.h"
#include "screen/screen.h"
#include "tables/ar.h"
#include "tables/defaults.h"
#include "tables/name.h"
#include "tables/tj.h"
#include "till.h"

namespace {

// Terms -----------------------------------------------------------------------------------------------------

// The terms on which the customer buys without paying. "": he doesn't.
std::string account_terms(const nv_block& m) {
  const record_ptr who(rcred(m.database, m.at.customer.link()));
  const record_ptr customer(rcred(m.database, occ_value(who.get(), name::value::customer, 1)));
  if (!customer || fixed_int(customer.get(), ar::fixed::status) & ar::status::no_charges) return "";
  std::string code = text_in(customer.get(), ar::text::terms);
  if (code.empty())
    code = text_in(m.system_defaults, defaults::text::settings, defaults::settings::sales_terms);
  terms_block terms{};
  terms_text(terms_mode::read, code.c_str(), &terms, nullptr, 0);
  return terms.flags & terms_flag::paid_at_once ? "" : code;
}

bool may_charge_account(const nv_block& m) {
  if (!account_terms(m).empty()) return true;
  show_alert(alert::plain, "This is a CASH customer");
  return false;
}

may_charge account_rule(const nv_block& m) {
  return [&m] { return may_charge_account(m); };
}

sale_to_pay sale_now(const nv_block& m) {
  return {.total = m.at.total.number(),
          .paid_before = paid_before(m),
          .may_owe = !account_terms(m).empty(),
          .is_stored = m.doc_address != 0};
}

// They say where the rest goes. What receipts have paid was owed, too. Goods that are laid away stay, whoever
// owes the rest.
void show_terms(nv_block& m) {
  const sale_fields& at = m.at;
  const int laid_away = row_of_layaway(m), row = laid_away ? laid_away : std::max(tender_rows(m.own), 1);
  const bool is_owed = m.own.on_account.number() || charges_rest(m.agreed, sale_now(m));
  std::string code = is_owed && !laid_away ? account_terms(m) : terms_of_payment(m.own.paid_by.text(row));
  constexpr std::pair<std::uint32_t, const char*> kinds[] = {{terms_flag::credit_memo, ",CRMEMO"},
                                                             {terms_flag::debit_memo, ",DRMEMO"},
                                                             {terms_flag::repair, ",REPAIR"},
                                                             {terms_flag::layaway, ",LAYAWAY"}};
  for (const auto& [flag, word] : kinds)  // a stored invoice stays what it is
    if (m.doc_address && m.terms.flags & flag) code += word;
  const std::string text = read_terms(m, code);
  at.terms.put(unpaid_line(m.at.description) ? text + ";PRE-AUTH" : text);
  terms_in_box(m.own, text, m.tax_rate);
}

}

int row_of_layaway(const nv_block& m) {
  for (int row = tender_rows(m.own); row > 0; --row) {
    terms_block terms{};
    terms_text(terms_mode::read, m.own.paid_by.text(row).c_str(), &terms, nullptr, 0);
    if (terms.flags & terms_flag::layaway) return row;
  }
  return 0;
}

void show_payment_accounts(const nv_block& m) {
  show_paid_account(m.own, m.cash_account, m.card_account);
  if (m.own.on_account.number() && !m.at.receivable_account.link())
    m.at.receivable_account.put_account(m.customers_ar_account.account ? m.customers_ar_account
                                                                       : m.default_ar_account);
}

// A memo for a sale that was paid at once is a credit of its own: the drawer keeps what it got.
amount paid_before(const nv_block& m) {
  if (occ_value(m.stored_tj, tj::value::name, 1) != m.at.customer.link()) return 0;  // another has paid
  const amount charged = posted_amount(m.working_record, m.stored_tj, nv::text::account_posting),
               paid = std::min(m.prior_payment, charged), total = std::max<amount>(m.at.total.number(), 0);
  // Converted line by line, a total may miss a cent of what was paid for all of it.
  const bool is_foreign = !field{static_cast<std::uint16_t>(m.common.currency)}.empty(),
             pays_all = paid && paid == charged && std::abs(in_home_currency(m, total) - paid) <= 1;
  return is_foreign && pays_all ? total : std::clamp<amount>(in_document_currency(m, paid), 0, total);
}

void settle_tender(nv_block& m) {
  const sale_fields& at = m.at;
  const amount paid = at.total.number() - m.own.on_account.number(), change = tendered(m.own) - paid;
  m.own.cash.put_amount(paid);
  m.own.change_due.put(change ? std::to_string(change) : "000");
  m.tendered_total = at.total.number();
  m.tendered_customer = at.customer.link();
  show_terms(m);
  show_payment_accounts(m);
  calculate_totals(m, totals::tax_as_it_stands);
}

// What goes to the account is the till's to say, not the totals'.
static void add_up(nv_block& m, totals how) {
  const amount charged = m.own.on_account.number();
  m.own.on_account.put("");
  calculate_totals(m, how);
  m.own.on_account.put_amount(charged);
}

static void settle_agreed_tender(nv_block& m) {
  note_tender(m.agreed, m.own, sale_now(m));
  settle_tender(m);
}

void add_up_paid_sale(nv_block& m) {
  add_up(m, totals::tax_as_it_stands);
  settle_agreed_tender(m);
}

// Of the stored version, as the screen shows it.
static amount posted_cash(const nv_block& m) {
  return posted_amount(m.working_record, m.stored_tj, nv::text::cash_posting) * sign_of(m);
}

void enter_tender(nv_block& m) {
  const sale_fields& at = m.at;
  add_up(m, totals::tax_from_rate);
  if (at.total.number() != m.tendered_total || at.customer.link() != m.tendered_customer)
    pay_as_agreed(m.agreed, m.own, sale_now(m));
  settle_tender(m);
}

void charge_to_account(nv_block& m) {
  charge_to_account(m.own, m.at.total.number(), account_rule(m));
  settle_agreed_tender(m);
}

void note_stored_tender(nv_block& m) {
  const bool owes_rest = m.terms.flags & terms_flag::layaway ? m.own.on_account.number() != 0
                                                             : !(m.terms.flags & terms_flag::paid_at_once);
  note_tender(m.agreed, m.own, m.at.total.number(), owes_rest);
}

// What is put down for goods that are laid away leaves the rest open, which has just got the last row.
static void leave_rest_open(nv_block& m, int row) {
  const int last = tender_rows(m.own);
  if (last > std::max(row, settled_rows(m.own)) && row_of_layaway(m) && may_charge_account(m))
    choose_payment(m.own, m.at.total.number(), "ACCOUNT", account_rule(m), paid_before(m), m.doc_address);
}

int by_field() {
  nv_block& m = invoice_block();
  PWS* const task = current_pws();
  const bool has_button = *task->request_text, removes = task->reqevent == field_event::delete_line;
  const int row = task->curline;
  const amount added = added_by_key(m.own);
  if (makes_row(task->reqevent)) task->reqevent = 0;
  pole_totals(m);
  if (scanner_lead_typed()) {
    start_scan(m);
    return 0;
  }
  if (!last_line(m) && has_button) return 0;
  if (!has_button && !removes && !added && !task->has(flag::changed)) return 0;
  if (!document_edited(m)) return 0;
  drop_untouched_lines(m);
  const bool keeps_rows = m.doc_address || row_of_layaway(m);
  const tender_entry entry = take_tender(m.own, m.agreed, sale_now(m), account_rule(m), keeps_rows, added,
                                         [&] { leave_rest_open(m, row); });
  if (entry == tender_entry::scanned) m.at.item.go(last_line(m) + 1);
  if (entry == tender_entry::taken || entry == tender_entry::too_little) settle_agreed_tender(m);
  return 0;
}

void owe_beyond_paid(nv_block& m) {
  const amount paid = in_document_currency(m, posted_cash(m));
  const bool was_paid = m.doc_address && !m.at_till && m.agreed.rows &&
                        m.terms.flags & terms_flag::paid_at_once &&
                        !posted_amount(m.working_record, m.stored_tj, nv::text::account_posting);
  const record_ptr customer = customer_record(m.at.customer.link());
  if (!was_paid || paid == m.own.cash.number() || !customer) return;
  m.at.terms.put(read_terms(m, terms_of_bill(m, customer.get(), !pays_cash_only(customer.get()))));
  put_money(m, m.own.cash, paid);
  calculate_totals(m, totals::tax_as_it_stands);
}

// A paid sale that is changed on the invoice screen.
static bool follow_cash(nv_block& m) {
  if (!m.agreed.rows) return true;
  if (!pay_in_office(m.agreed, m.own, in_home_currency(m, m.own.cash.number()), posted_cash(m), m.terms))
    return false;
  if (paid_by_cards(m.own)) show_payment_accounts(m);
  return true;
}

bool may_overpay(const nv_block& m) {
  return m.at_till || m.paying_by_card || may_overpay(m.own, in_document_currency(m, posted_cash(m)));
}

// The rule of the till: what the journal gets as paid was handed over, and no card number reaches a record.
bool check_payments(nv_block& m) {
  const sale_fields& at = m.at;
  if (m.paying_by_card) return true;
  forget_card_data(m.own);
  if (!m.at_till) return follow_cash(m);
  if (at.total.number() != m.tendered_total || at.customer.link() != m.tendered_customer) enter_tender(m);
  for (int row = tender_rows(m.own); row > settled_rows(m.own); --row)
    if (!m.own.payment_result.empty(row))
      return refuse_filing("The card was not accepted. Try again, or choose another way to pay.",
                           m.own.paid_by, row);
  settle_tender(m);
  return cards_give_no_change(m.own, at.total.number());
}

static bool file_at_till(nv_block& m, bool (*file)(document_block&)) {
  if (!m.paying_by_card && !sells_as_of_today(sale_at_till())) return false;
  const amount charged = posted_amount(m.working_record, m.stored_tj, nv::text::account_posting) * sign_of(m);
  const sale_money before{in_document_currency(m, posted_cash(m)), in_document_currency(m, charged)},
      now{m.own.cash.number(), m.own.on_account.number()};
  const amount more = m.doc_address ? changes_hands(before, now) * sign_of(m) : 0;
  return file_at_till(
      m, m, m.own, m.at.total.number(), [&] { return file(m); }, more);
}

// Whoever pays the last of a layaway mostly takes the goods with him: they are sold then. False: today's tax
// is another, and the cashier sees first what that makes of the total.
static bool hand_over_goods(nv_block& m) {
  constexpr std::int64_t states = nv::flags::as_ordered | nv::flags::voided;
  const bool waits = m.terms.flags & terms_flag::layaway &&
                     (fixed_int(m.working_record, nv::fixed::flags) & states) == nv::flags::as_ordered,
             is_paid = m.at.total.number() > 0 && m.own.on_account.number() == paid_before(m);
  const amount total = m.at.total.number();
  if (!waits || !is_paid ||
      !ask_yes_no(message::caution,
                  "These goods were laid away, and are paid.\xFE"
                  "Does the customer take them now") ||
      !document_edited(m))
    return true;
  m.terms.flags &= ~terms_flag::layaway;
  follow_fetching(m);
  settle_tender(m);
  if (m.at.total.number() == total) return true;
  tell_cashier(m.own, "The sales tax has changed");
  return false;
}

bool file_paid_sale(nv_block& m) {
  if (!m.at_till) return file_checked(m);
  return hand_over_goods(m) && file_at_till(m, file_checked);
}

int finish_sale() {
  nv_block& m = invoice_block();
  if (is_sent_back()) return 0;
  if (!hand_over_goods(m)) return 0;
  if (m.doc_address && !m.changed) {
    blank_document(m);
    return 0;
  }
  drop_untouched_lines(m);
  return (last_line(m) || m.doc_address) && file_at_till(m, file_document);
}

void undo_sale(nv_block& m) {
  const bool was_void = fixed_int(m.working_record, nv::fixed::flags) & nv::flags::voided;
  const amount paid = posted_amount(m.working_record, m.stored_tj, nv::text::cash_posting);
  undo_at_till(m, m, m.own, was_void ? 0 : in_document_currency(m, paid));
}

int clear_sale() { return clear_sale(invoice_block(), invoice_block().own); }
