// A stored purchase on the screen and in lists.
#include "forex/forex.h"
#include "grkit/lot_moves.h"
#include "grkit/packages.h"
#include "grvb.h"
#include "modules/document/finding.h"
#include "modules/document/terms.h"
#include "modules/seed_sales/seed_units.h"
#include "postings/postings.h"
#include "tables/name.h"
#include "tables/seed_invoice.h"
#include "tables/tj.h"

using text = seed_purchase::text;
using value = seed_purchase::value;

namespace {

// Brings a stored purchase back to the screen from two records: the bill, which keeps posting
// numbers, and its journal record, where those numbers lead to amounts and accounts. show_bill
// resets what was noted for the document before, fills terms, vendor, lines and foot, and then
// adds up. show_in_its_currency works on the fields filled that way, so it comes after show_bill.
// refuses_bill, bill_row and compare_packing read a stored bill for lists and searches and put
// nothing on the screen.
void show_lines(const bill_block& m) {
  const record_buffer* bill = m.working_record;
  const column posted(m.stored_tj, tj::text::amount), postings(bill, text::line_posting),
      variances(bill, text::variance_posting);
  account_texts accounts;
  for (int line = 1; line <= postings.lines(); ++line) {
    const int n = static_cast<int>(postings.number(line)), v = static_cast<int>(variances.number(line));
    if (!n) continue;
    m.at.amount.put_amount(posted.number(n), line);
    accounts.put(m.at.account, posted_account(m.stored_tj, n), line);
    if (!v) continue;
    // move_goods adds the late cents of a move to the variance before it is posted, so they come
    // off again here: a posting of 25.00 with 5.00 late shows as 20.00.
    const amount late = stored_move(0, 0, text_in(bill, text::moved, line)).late.cents,
                 sum = posted.number(v) - late, quantity = line_quantity(m, line);
    m.own.variance_sum.put_amount(sum, line);
    // Without a quantity there is nothing to divide by, so the variance per unit is 0 and the sum
    // alone tells it.
    m.own.variance.put_amount(quantity ? rounded_product(sum, units_in_cent, quantity) : 0, line);
    accounts.put(m.own.variance_account, posted_account(m.stored_tj, v), line);
  }
}

void show_foot(bill_block& m) {
  const record_buffer* bill = m.working_record;
  const int freight = posting_in(bill, text::freight_posting), tax = posting_in(bill, text::tax_posting);
  m.bill.freight.put_amount(posted_amount(m.stored_tj, freight));
  // add_sum posts no freight of zero, so there may be no posting to take the account from;
  // m.freight_account stands in then.
  m.bill.freight_account.put_account(freight ? posted_account(m.stored_tj, freight) : m.freight_account);
  m.own.tax_total.put_amount(posted_amount(m.stored_tj, tax));
  if (const int owed = posting_in(bill, text::account_posting))
    m.at.header_account.put_account(posted_account(m.stored_tj, owed));
  show_paid(m, fixed_int(bill, seed_purchase::fixed::paid));
}

// Joins with commas what store_vendors_numbers has split at them, so that the field can be stored
// again as it is shown.
void show_vendors_numbers(const bill_block& m) {
  const column numbers(m.working_record, text::vendors_number);
  std::string all;
  for (const std::string& number : numbers.texts) all += (all.empty() ? "" : ",") + number;
  m.bill.vendors_number.put(all);
}

void show_customers(const bill_block& m) {
  // The name is appended to the text that the line already has, so this must run once after the
  // column is filled: a second run would add it again. Where no name is found, the line stays as
  // it is.
  for (int line = m.own.invoice.lines(); line; --line) {
    const record_ptr invoice = read_of(m.database, T_SEED_INVOICE, m.own.invoice.link(line));
    const record_ptr journal =
        read_of(m.database, T_TJ, occ_value(invoice.get(), seed_invoice::value::journal, 1));
    if (const record_ptr who = read_of(m.database, T_NAME, occ_value(journal.get(), tj::value::name, 1)))
      m.own.invoice.put(m.own.invoice.text(line) + ", " + text_in(who.get(), name::text::name), line);
  }
}

}

std::string show_bill(document_block& b) {
  bill_block& m = bill_of(b);
  m.control_total = 0;
  m.orders_noted = {};
  m.brought_by = occ_value(m.working_record, value::order, occ_count_values(m.working_record, value::order));
  // What was refused on the document before must not stick to this one.
  m.name_refused = m.account_refused = m.item_refused = {};
  take_purchase_terms(
      m, terms_in(m.working_record, seed_purchase::text::terms, seed_purchase::fixed::terms_number));
  show_vendor(m, vendor_of(m.working_record));
  remember_vendor(m);
  show_vendors_numbers(m);
  show_seed_columns(m);
  show_lines(m);
  show_foot(m);
  show_customers(m);
  add_up_bill(m);
  m.bill.authorised.put(m.bill.authorised_by.empty() ? "" : "X");
  return "Purch Ivc (" + m.at.number.text() + ", " + m.at.address.text().substr(0, 40) + ")";
}

// Showing and storing both take their list of currency fields from here, so they convert the same
// ones. The tax is not in it; show_foreign_tax deals with that.
currency_figures figures_of(const bill_block& m) {
  return {m.at.price,     m.at.amount,      m.bill.freight, {}, m.bill.total, text::currency,
          text::received, text::unit_price, value::variety, 1};
}

// Of the tax only the home amounts are stored, and converting those back may miss a cent of what the vendor
// has billed. It is what its rate makes of the line, where that comes to the same at home.
static void show_foreign_tax(const bill_block& m) {
  for (int line = m.own.tax_rate.lines(); line; --line) {
    const amount tax = tax_of_line(m, line),
                 booked = rounded_quotient(m.own.tax.behind(1).number(line), fx::twin_factor);
    // At a rate of 0.1, a tax of 10.01 is booked as 1.00 at home and would come back as 10.00. The
    // line's rate gives 10.01, which also comes to 1.00, so 10.01 is shown.
    if (!m.own.tax.empty(line) && in_home_currency(m, tax) == booked) m.own.tax.put_number(tax, line);
  }
}

void show_in_its_currency(document_block& b) {
  bill_block& m = bill_of(b);
  // Kept before the flag is overwritten: the sums must be made anew when the currency is left as
  // well as when it is entered.
  const bool was_shown_so = m.in_stored_currency;
  m.in_stored_currency = show_currency(m, figures_of(m), was_shown_so);
  if (m.in_stored_currency && m.has_tax) show_foreign_tax(m);
  if (was_shown_so || m.in_stored_currency) add_up_bill(m);
  recognise_shares(m);
}

const char* refuses_bill(const document_block& b, const record_buffer* bill, bool) {
  constexpr std::int64_t memo = seed_purchase::flags::debit_memo | seed_purchase::flags::credit_memo;
  if (fixed_int(bill, seed_purchase::fixed::flags) & memo)
    return "Can't select a debit/credit memo with this screen";
  return refuses_buyer(bill_of(b), bill, seed_purchase::value::buyer);
}

std::vector<std::string> bill_row(const document_block& b, record_buffer* bill) {
  const record_ptr journal = journal_of(bill);
  const record_ptr vendor = read_of(b.database, T_NAME, occ_value(journal.get(), tj::value::name, 1));
  const std::int64_t flags = fixed_int(bill, seed_purchase::fixed::flags);
  // fill_entry posts what is owed with a minus, so 125.00 owed stands in the journal as -125.00
  // and is turned round for the list.
  const amount total = -posted_amount(journal.get(), posting_in(bill, text::account_posting));
  // A voided purchase is owed no more, so it is listed as PAID, with a mark in place of its total.
  return {short_date(fixed_int(journal.get(), tj::fixed::date)),
          text_in(bill, text::vendors_number),
          text_in(vendor.get(), name::text::name),
          text_in(bill, text::description),
          flags & (seed_purchase::flags::voided | seed_purchase::flags::paid_up) ? "PAID" : "OPEN",
          flags & seed_purchase::flags::voided ? "  **VOID.**"
                                               : get::trimmed(get::pictured("###,###,###^##", total))};
}

int compare_packing(document_block& b, int prompt, record_buffer* bill) {
  return compare_places(b.seek, bill, text::package,
                        prompt == bill_of(b).seed.package ? &packing::package : &packing::location);
}
