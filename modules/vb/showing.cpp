// A stored invoice on the screen and in lists.
#include "forex/forex.h"
#include "modules/document/centres.h"
#include "modules/document/finding.h"
#include "modules/document/terms.h"
#include "tables/name.h"
#include "tables/tj.h"
#include "vb.h"

namespace {

// For each line the invoice record holds a posting number, and amount and account are read back
// from the journal through it. add_lines in storing.cpp writes these numbers, so the two must
// agree.
void show_lines(const vb_block& m) {
  const record_buffer* invoice = m.working_record;
  const column posted(m.stored_tj, tj::text::amount), postings(invoice, vb::text::line_posting);
  account_texts accounts;
  column amounts;
  for (int line = 1; line <= postings.lines(); ++line) {
    // Zero is a line that was filed with neither account nor amount. It is skipped but still
    // counted, so the lines below it keep their places.
    const int n = static_cast<int>(postings.number(line));
    if (!n) continue;
    // A posting of 0.00 leaves the amount blank, while its account is shown all the same.
    if (const amount a = posted.number(n)) amounts.put_number(line, a);
    accounts.put(m.at.account, posted_account(m.stored_tj, n), line);
  }
  amounts.put_into(0, m.at.amount);
  const std::pair<field, int> kept[] = {{m.own.job_cost_account, vb::value::job_cost_account},
                                        {m.own.job_sales_account, vb::value::job_sales_account}};
  // Where the screen lacks one of these prompts, the count is 0 and nothing is put.
  for (const auto& [at, value] : kept)
    for (int line = at ? occ_count_values(invoice, value) : 0; line > 0; --line)
      if (const mlDMA account = occ_value(invoice, value, line)) accounts.put(at, {account}, line);
  for (int line = occ_count_values(invoice, vb::value::billing_invoice); line > 0; --line)
    m.own.job_billing.put_link(occ_value(invoice, vb::value::billing_invoice, line), line);
}

// Older bills don't keep it: what they owe was posted there.
void show_department(const vb_block& m) {
  show_centres(m, m.own.centres, vb::value::centres);
  const int owed = posting_in(m.working_record, vb::text::account_posting);
  const bool keeps_it = !text_in(m.working_record, vb::text::arrived).empty();
  // The journal is asked only when the record has neither the arrived text nor centres of its own,
  // and when something was posted as owed.
  if (!owed || keeps_it || occ_count_values(m.working_record, vb::value::centres)) return;
  composite_account a = posted_account(m.stored_tj, owed);
  // Without the account, the text that is put names the centres alone.
  a.account = 0;
  take_centres(m.own.centres, a);
  m.own.centres.put(account_text(a));
}

void show_foot(vb_block& m) {
  const record_buffer* invoice = m.working_record;
  const int freight = posting_in(invoice, vb::text::freight_posting);
  m.bill.freight.put_amount(posted_amount(m.stored_tj, freight));
  // An invoice without freight has no freight posting, so the company's usual account is offered
  // instead.
  m.bill.freight_account.put_account(freight ? posted_account(m.stored_tj, freight) : m.freight_account);
  if (const int owed = posting_in(invoice, vb::text::account_posting))
    m.at.header_account.put_account(posted_account(m.stored_tj, owed));
  show_paid(m, fixed_int(invoice, vb::fixed::paid));
}
}

// The order of steps matters: the order's link is put before the lines are taken as coming from
// it, and add_up runs last, when show_lines and show_foot have filled in amounts and freight.
std::string show_invoice(document_block& b) {
  vb_block& m = bill_of(b);
  m.control_total = 0;
  m.name_refused = m.account_refused = m.item_refused = {};
  take_purchase_terms(m, terms_in(m.working_record, vb::text::terms, vb::fixed::terms_number));
  m.own.order.put_link(occ_value(m.working_record, vb::value::order, 1));  // a deleted one's too
  take_lines_as_from(m, m.own.order.link());
  show_order_lines(purchase_orders, read_of(m.database, T_BQ, m.own.order.link()).get(), m.working_record,
                   m.own.order_line);
  show_vendor(m, occ_value(m.stored_tj, tj::value::name, 1));
  show_department(m);
  show_lines(m);
  // The line after the last one is prepared for whatever is typed next.
  take_account_above(m, last_line(m) + 1);
  show_foot(m);
  add_up(m);
  m.bill.authorised.put(m.bill.authorised_by.empty() ? "" : "X");
  return "Purch Ivc (" + m.at.number.text() + ", " + m.at.address.text().substr(0, 40) + ")";
}

// show_in_its_currency and store_invoice both use this list, so the fields that are shown in a
// currency are also those that are stored in it.
currency_figures figures_of(const vb_block& m) {
  return {m.at.price,         m.at.amount,        m.bill.freight,       {}, m.bill.total,
          vb::text::currency, vb::text::received, vb::text::unit_price, vb::value::item, 1};
}

// Shares of the freight are stored in the home currency alone, which may be worth a cent more or less. What
// the goods leave of a line's amount is its share, when that is worth as much.
static void show_shares(const vb_block& m) {
  const field share = m.own.freight_share;
  for (int line = share.lines(); line; --line) {
    // With an amount of 105.00 and goods of 100.00, 5.00 is left. The field behind the share has
    // the home value in finer units, hence the division by twin_factor.
    const amount left = m.at.amount.number(line) - goods_amount(m, line),
                 home = rounded_quotient(share.behind(1).number(line), fx::twin_factor);
    if (home && in_home_currency(m, left) == home) share.put_number(left, line);
  }
}

void show_in_its_currency(document_block& b) {
  vb_block& m = bill_of(b);
  const bool was_shown_so = m.in_stored_currency;
  m.in_stored_currency = show_currency(m, figures_of(m), was_shown_so);
  if (m.in_stored_currency) show_shares(m);
  // Totals are added up again on the way into the stored currency and on the way out. If it was
  // shown neither before nor now, they still hold.
  if (was_shown_so || m.in_stored_currency) add_up(m);
}

// Null means no objection. The empty text given while browsing is not null, so callers must tell
// the two apart. Memos are tested first and get their message even while browsing.
const char* refuses_invoice(const document_block&, const record_buffer* invoice, bool browsing) {
  constexpr std::int64_t memo = vb::flags::debit_memo | vb::flags::credit_memo, of_own_screen = 0x8000;
  const std::int64_t flags = fixed_int(invoice, vb::fixed::flags);
  if (flags & memo) return "Can't select a debit/credit memo with this screen";
  if (flags & of_own_screen)
    return browsing ? "" : "This invoice may only be displayed with a specialized purchase invoice screen.";
  return nullptr;
}

std::vector<std::string> invoice_row(const document_block& b, record_buffer* invoice) {
  const record_ptr journal = journal_of(invoice);
  const record_ptr vendor = read_of(b.database, T_NAME, occ_value(journal.get(), tj::value::name, 1));
  const bool voided = fixed_int(invoice, vb::fixed::flags) & vb::flags::voided;
  // What is owed is posted as a credit: 250.00 stands in the journal as -250.00, and the sign is
  // turned for the list.
  const amount total = -posted_amount(journal.get(), posting_in(invoice, vb::text::account_posting));
  return {short_date(fixed_int(journal.get(), tj::fixed::date)), text_in(invoice, vb::text::vendors_number),
          text_in(vendor.get(), name::text::name), text_in(invoice, vb::text::description),
          voided ? "  **VOID.**" : get::trimmed(get::pictured("###,###,###^##", total))};
}
