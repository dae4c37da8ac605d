// A stored invoice on the screen and in lists. Its amounts and accounts are those of its journal record.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "modules/document/finding.h"
#include "modules/document/terms.h"
#include "modules/seed_sales/seed_units.h"
#include "modules/seed_sales/typed_head.h"
#include "modules/selling/selling.h"
#include "storing.h"
#include "tables/cr.h"
#include "tables/name.h"
#include "tables/seed_purchase.h"
#include "tables/tj.h"

using text = seed_invoice::text;
using value = seed_invoice::value;
using fixed = seed_invoice::fixed;

namespace {

composite_account posted_account(const invoice_block& m, int posting_field, int line = 1) {
  return posted_account(m.stored_tj, posting_in(m.working_record, posting_field, line));
}

// The head --------------------------------------------------------------------------------------------------

// Stored bills for cleaning may have the terms of a customer who buys for cash, though nobody has paid them.
// And what a receipt or a memo had taken off a cash sale is owed again when that has gone to another invoice.
bool is_owed_in_spite_of(const terms_block& terms, const invoice_block& m) {
  const record_buffer* const invoice = m.working_record;
  // `paid` also holds what came with the sale, so that is taken off to leave what came later. With
  // 100 paid in all and 40 of it with the sale, 60 came later; a posting of 70 to the customer's
  // account is then still owed, one of 60 isn't.
  const amount with_sale = posted_amount(invoice, m.stored_tj, text::cash_posting),
               received = fixed_int(invoice, fixed::paid) - with_sale;
  return terms.flags & terms_flag::paid_at_once && !(terms.flags & terms_flag::credit_memo) &&
         (with_sale || sheet_of_charges(invoice)) &&
         posted_amount(invoice, m.stored_tj, text::account_posting) > received;
}

// Fills `m.terms` as well as the field. It has to come before show_foot, which looks at the flags
// in there to choose between the card and the cash account.
void show_terms(invoice_block& m) {
  char description[100];
  terms_text(terms_mode::read, stored_terms(m).c_str(), &m.terms, description, sizeof description);
  m.at.terms.put(text_upper(description));
}

void show_credited(const invoice_block& m) {
  for (int n = occ_count_values(m.working_record, value::credited); n; --n) {
    const mlDMA address = occ_value(m.working_record, value::credited, n);
    if (const record_ptr other = read_of(m.database, T_SEED_INVOICE, address))
      m.at.credited.put_linked(text_in(other.get(), text::number), address, n);
  }
}

// The customer is taken from the journal record, as the invoice has only the name typed for a
// one-time sale. If the name can't be read, the customer's fields are passed over, but exemption
// and tax are still worked out, last, when rate, tax name and customer are in place.
void show_head(invoice_block& m) {
  show_terms(m);
  show_centres(m, m.own.centres, value::centres);
  show_credited(m);
  m.tax_rate = stored_tax_rate(m.working_record);
  m.at.tax_rate.put_number(m.tax_rate);
  text_copy_max(m.tax_name, occ_text(m.working_record, text::tax_name, 1), sizeof m.tax_name - 1);
  const mlDMA customer = occ_value(m.stored_tj, tj::value::name, 1);
  if (const record_ptr who = read_of(m.database, T_NAME, customer)) {
    m.at.customer.put_linked(text_in(who.get(), name::text::code), customer);
    remember_customer(m);
    show_customer(m, who.get());
  }
  find_exemption(m);
  note_tax(m);
}

// The lines -------------------------------------------------------------------------------------------------

void show_postings(const invoice_block& m) {
  const record_buffer* const invoice = m.working_record;
  const column posted(m.stored_tj, tj::text::amount), sales(invoice, text::sales_posting),
      fees(invoice, text::freight_income_posting);
  const std::vector<int> mixes = mixes_of(m);
  account_texts accounts;
  for (int line = 1; line <= last_line(m); ++line) {
    // The list of mixes may be shorter than the invoice, hence the look at its size first. A
    // component gets its sales account below but no amount of its own.
    const bool is_component = line <= std::ssize(mixes) && mixes[line - 1];
    if (const int n = static_cast<int>(sales.number(line))) {
      if (!is_component) m.at.amount.put_amount(-posted.number(n), line);
      accounts.put(m.at.account, posted_account(m, text::sales_posting, line), line);
    }
    if (const composite_account a = posted_account(m, text::cost_posting, line); a.account)
      accounts.put(m.own.cost_account, a, line);
    if (const composite_account a = posted_account(m, text::stock_posting, line); a.account)
      accounts.put(m.own.stock_account, a, line);
    if (m.at.item.link(line)) put_cost_accounts(m, line);
    const int fee = static_cast<int>(fees.number(line));
    const amount quantity = shipped_quantity(invoice, line);
    // Renewing the fees of a line would also fill its fee cell. What stands there is picked up
    // before and put back after, so that a fee that was typed outlasts it.
    if (!quantity) {  // for what may be shipped yet
      const typed_cells his({m.own.fee}, line);
      renew_fees(m, line);
      his.put(line);
    }
    // A posted fee is a sum for the whole line and is handed on with the quantity it was charged
    // for. Without either there is nothing to show, and the fee accounts are left alone too.
    if (!fee || !quantity) continue;
    show_posted_fee(m, -posted.number(fee), quantity, line);
    accounts.put(m.own.fee_income, posted_account(m, text::freight_income_posting, line), line);
    accounts.put(m.own.fee_expense, posted_account(m, text::freight_expense_posting, line), line);
  }
}

// The foot --------------------------------------------------------------------------------------------------

void show_foot(invoice_block& m) {
  const record_buffer *invoice = m.working_record, *journal = m.stored_tj;
  // An account that was posted to wins over the usual one, so a later change of the usual accounts
  // doesn't alter how an old invoice looks. The usual one fills in where nothing was posted.
  const auto show_account = [&](int posting_field, field at, const composite_account& usual) {
    const composite_account a = posted_account(m, posting_field);
    at.put_account(a.account ? a : usual);
  };
  const amount cash = posted_amount(invoice, journal, text::cash_posting);
  // Tax may be posted for the whole invoice and for single lines, and both are credits, hence the
  // signs: -500 and -20 in the journal make 520 here.
  m.at.tax.put_amount(-posted_amount(invoice, journal, text::tax_posting) -
                      posted_amount(invoice, journal, text::line_tax_posting));
  m.own.on_account.put_amount(posted_amount(invoice, journal, text::account_posting));
  m.own.cash.put_amount(cash);
  m.own.paid.put_amount(fixed_int(invoice, fixed::paid));
  // What was paid apart from the sale itself: with 150 paid and 100 of it in cash, 50. It is kept
  // because settle_rounding adds it to the cash again when the invoice is filed.
  m.prior_paid = fixed_int(invoice, fixed::paid) - cash;
  keep_tax(m);
  show_account(text::tax_posting, m.own.tax_account, m.tax_account);
  const record_ptr customer = customer_record(m.at.customer.link());
  show_account(text::account_posting, m.at.receivable_account, receivable_of(m, customer.get()));
  // Of the flags for payment at once, the one for cash is masked out. If another of them is still
  // set, the card account is the usual one, otherwise the cash account.
  show_account(
      text::cash_posting, m.own.cash_account,
      m.terms.flags & terms_flag::paid_at_once & ~terms_flag::cash ? m.card_account : m.cash_account);
}

// How the discounts were rounded isn't stored, so it is found by trial. They are added up with the
// switch off, and if the journal has another sum, say 22 against 21, each must have been rounded
// by itself. The lines have to be on the screen by then, and the totals are added up after it,
// with the switch as found.
void follow_posted_discounts(invoice_block& m) {
  m.rounds_each_discount = false;
  m.rounds_each_discount =
      posted_amount(m.working_record, m.stored_tj, text::discount_posting) != discounts_of(m, 0);
}

// The lists -------------------------------------------------------------------------------------------------

amount paid_by_receipt(const invoice_block& m, const record_buffer* receipt) {
  // One receipt may name the same invoice more than once, so all its entries for this one are
  // summed. Entries for other invoices are passed over.
  amount paid = 0;
  for (int n = occ_count_values(receipt, cr::value::paid); n; --n)
    if (occ_value(receipt, cr::value::paid, n) == m.doc_address)
      paid += number_in(receipt, cr::text::applied, n);
  return paid;
}

void show_lists(const invoice_block& m) {
  for (int n = m.own.receipts.lines(); n; --n)
    if (const record_ptr receipt = read_of(m.database, T_CR, m.own.receipts.link(n)))
      m.own.receipt_amounts.put_amount(paid_by_receipt(m, receipt.get()), n);
  // The vendor is reached in three steps: from the purchase to its journal record, and from there
  // to the name. A row whose vendor isn't found keeps the text that it has.
  for (int n = occ_count_values(m.working_record, value::purchases); n; --n) {
    const record_ptr purchase = read_of(m.database, T_VB, m.own.purchases.link(n)),
                     journal = read_of(m.database, T_TJ,
                                       occ_value(purchase.get(), seed_purchase::value::journal, 1)),
                     vendor = read_of(m.database, T_NAME, occ_value(journal.get(), tj::value::name, 1));
    if (vendor)  // by the number that is typed here, not the vendor's
      m.own.purchases.put(text_in(purchase.get(), seed_purchase::text::number) + " - " +
                              text_in(vendor.get(), name::text::name),
                          n);
  }
}

}

// Reads the code into a block of its own and leaves `m.terms` as it was; show_terms puts the
// result there. Terms of payment at once give way to "DUE ON RECEIPT" when the posted debt is more
// than what has come in since.
std::string stored_terms(const invoice_block& m) {
  const std::string code = terms_in(m.working_record, text::terms, fixed::terms_number);
  terms_block terms{};
  terms_text(terms_mode::read, code.c_str(), &terms, nullptr, 0);
  return is_owed_in_spite_of(terms, m) ? "DUE ON RECEIPT" : code;
}

// Showing and filing both take their fields from here, so whatever is converted for the screen is
// also converted back. A field added for one of them is thereby added for the other.
currency_figures figures_of(const invoice_block& m) {
  return {m.at.price,     m.at.amount,   m.at.tax,         m.own.cash,     m.at.total,
          text::currency, text::shipped, text::unit_price, value::variety, 1};
}

void show_in_its_currency(document_block& b) {
  invoice_block& m = invoice_of(b);
  // The former state is needed twice: show_currency must know what the figures are in now, and
  // going back to the home currency calls for new totals as much as leaving it. Nothing is left to
  // do if it was home currency before and still is.
  const bool was_shown_so = m.in_stored_currency;
  m.in_stored_currency = show_currency(m, figures_of(m), was_shown_so);
  if (!was_shown_so && !m.in_stored_currency) return;
  if (m.tax_typed) keep_tax(m);  // in the other currency
  add_up_invoice(m);
}

// The order matters. What the last document left is forgotten first, then come head, lines,
// postings and foot, each building on fields filled before it. Adding up waits until
// follow_posted_discounts has found the way of rounding.
std::string show_invoice(document_block& b) {
  invoice_block& m = invoice_of(b);
  forget_former_document(m);
  m.last_sheet = m.own.sheet.link();
  m.tags_of_line = 0;
  forget_customer(m);
  // An invoice made at the till stays one when it is opened elsewhere, since
  // store_flags_and_payment sets the flag again from this.
  m.at_till = m.opened_at_till || letters_of(m.working_record) & invoice_flag::at_till;
  show_head(m);
  show_packing(m.working_record, text::package, m.at.package, m.at.location);
  show_seed_counts(m.working_record, text::seed_count, m.at.seed_count);
  show_lines_as_sold(m, m.working_record, of_invoices);
  show_postings(m);
  show_foot(m);
  show_lists(m);
  note_filed_head(m);
  show_tender(m);
  follow_posted_discounts(m);
  add_up_invoice(m);
  if (m.tax_typed && m.in_stored_currency) keep_tax(m);  // it is added up in that currency next
  note_own_prices(m);
  if (const int line = unextended_line(m)) {
    m.at.price.go(line);
    show_alert(alert::error, "Price extension error");
  }
  const std::string customer = m.at.address.empty() ? m.own.one_time_name.text() : m.at.address.text();
  return "Sales Ivc (" + m.at.number.text() + ", " + customer.substr(0, 40) + ")";
}

// Returns the message to show, or null if the invoice may be opened. The first two checks are for
// browsing alone; that of the salesman also holds when a number is typed.
const char* refuses_invoice(const document_block& b, const record_buffer* invoice, bool browsing) {
  const invoice_block& m = invoice_of(b);
  const std::uint32_t letters = letters_of(invoice);
  const bool is_memo = letters & invoice_flag::memo;
  if (browsing && is_memo != m.only_memos)  // one whose number is typed opens on its own screen
    return m.only_memos ? "Can't select an invoice with this screen"
                        : "Can't select a debit/credit memo with this screen";
  if (browsing && m.opened_at_till && !(letters & invoice_flag::at_till))
    return "Can't select an invoice with this screen";
  if (m.own_salesman_only && !is_own_salesmans(invoice, value::salesman))
    return "This invoice belongs to another\rsalesman. You may not view it.";
  return nullptr;
}

// Null means that the present screen will do. Otherwise it is the name of the one to open instead:
// "ARMEMO" for a memo, "NV" for an invoice.
const char* screen_of_invoice(const document_block& b, const record_buffer* invoice) {
  const bool memo = is_memo(invoice);
  return memo == invoice_of(b).only_memos ? nullptr : memo ? "ARMEMO" : "NV";
}

// Date and customer come from the journal record; without a name there, the one typed for a
// one-time sale is shown. A voided invoice has a mark in place of its total.
std::vector<std::string> invoice_row(const document_block& b, record_buffer* invoice) {
  const record_ptr journal = journal_of(invoice);
  const record_ptr who = read_of(b.database, T_NAME, occ_value(journal.get(), tj::value::name, 1));
  const bool is_voided = letters_of(invoice) & invoice_flag::voided;
  return {short_date(fixed_int(journal.get(), tj::fixed::date)), text_in(invoice, text::number),
          who ? text_in(who.get(), name::text::name) : text_in(invoice, text::one_time_name),
          text_in(invoice, text::description),
          is_voided ? "  **VOID.**"
                    : get::trimmed(get::pictured("###,###,###^##", posted_total(invoice, journal.get())))};
}

// That somebody looks for.
static int compare_test_days(seek_block& seek, const record_buffer* invoice) {
  // One matching day is enough. As soon as a comparison gives 0 or less, the remaining days are
  // skipped, so that a later one can't overwrite the result. If all dates are blank, the invoice
  // stays untested.
  int status = seek_status::untested;
  for (const std::string& day : column(invoice, text::test_date).texts) {
    if (day.empty() || status <= 0) continue;
    seek.candidate_number = date_text_to_day(day.c_str());
    status = keys_compare(&seek, seek_mode::number);
  }
  return status;
}

int compare_lines(document_block& b, int prompt, record_buffer* invoice) {
  return prompt == invoice_of(b).at.package
             ? compare_places(b.seek, invoice, text::package, &packing::package)
             : compare_test_days(b.seek, invoice);
}
