// A stored invoice on the screen and in lists. Its amounts and accounts are those of its journal record.
#include "jobcost/charges.h"
#include "life.h"
#include "lines.h"
#include "modules/document/centres.h"
#include "modules/document/finding.h"
#include "modules/document/terms.h"
#include "modules/selling/accounts.h"
#include "modules/selling/orders.h"
#include "picformat/picformat.h"
#include "tables/gl.h"
#include "tables/inventory.h"
#include "tables/name.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "till.h"

// The first letter of the line's price code picks one of the item's own columns: code B on an item
// with the codes A, B, C gives n = 2, and the account and centre come from occurrence 2. A line
// without a code matches nothing, not even an empty code of the item. When no column matches, or
// the one that does has no account, the item's general sales account is taken. The account mask is
// put on at the end, so callers must not mask the result again.
composite_account sales_account_of_item(const nv_block& m, const record_buffer* invoice, int line) {
  const record_ptr item = read_of(m.database, T_ITEM, occ_value(invoice, nv::value::item, line));
  const column codes(item.get(), inventory::text::price_code);
  const char code = *occ_text(invoice, nv::text::price_code, line);
  composite_account a;
  if (const auto own = std::ranges::find_if(codes.texts, [&](auto& c) { return code && c[0] == code; });
      own != codes.texts.end()) {
    const int n = static_cast<int>(own - codes.texts.begin()) + 1;
    a = {occ_value(item.get(), inventory::value::column_account, n),
         {occ_value(item.get(), inventory::value::column_centre, n)}};
  }
  if (!a.account) a = account_of_item(item.get(), inventory::accounts::sales);
  return masked_account(a, m.account_mask);
}

namespace {

// The head --------------------------------------------------------------------------------------------------

void show_links(const nv_block& m, field at, int value) {
  // Stops at the first occurrence whose record can't be read, so links behind a gap aren't shown.
  // A field that the screen doesn't have ends the loop before it reads anything.
  for (int n = 1; at; ++n) {
    const mlDMA address = occ_value(m.working_record, value, n);
    const record_ptr linked(rcred(m.database, address));
    if (!linked) return;
    at.put_linked(text_in(linked.get(), 1), address, n);
  }
}

// Older invoices have a recommendation in the place of the order.
void show_order(nv_block& m) {
  const mlDMA address = occ_value(m.working_record, nv::value::order, 1);
  const record_ptr linked(rcred(m.database, address));
  if (!linked) m.own.order.put_link(address);  // what it has left open is still none of the invoice's
  const bool is_order = belongs_to(linked.get(), T_ORDER);
  // An address that leads to something other than an order, such as a recommendation, counts as no
  // order here, and both members become 0.
  m.brought_by = m.headed_by = is_order ? address : 0;
  note_order(m, nullptr);
  if (is_order) show_links(m, m.own.order, nv::value::order);
  // The links of a quotation are shown like those of an order, but its lines are not matched with
  // those of the invoice.
  if (is_order && !is_quotation(linked.get()))
    show_order_lines(sales_orders, linked.get(), m.working_record, m.at.order_line);
  if (belongs_to(linked.get(), T_AGRONOTE)) show_links(m, m.own.recommendation, nv::value::order);
}

// A posting in the place of the charge is not enough: its amount must not be zero, and its account
// must be flagged as receivable in the ledger. show_foot relies on this to tell a real charge from
// a payment that stands in the same place.
bool is_charged(const nv_block& m) {
  const int posting = posting_in(m.working_record, nv::text::account_posting);
  if (!posted_amount(m.stored_tj, posting)) return false;
  const record_ptr account = get::read(T_GL, posted_account(m.stored_tj, posting).account);
  return fixed_int(account.get(), gl::fixed::flags) & gl::flags::receivable;
}

// Stored bills of jobs may have the terms of a customer who buys for cash, though nobody has paid them. And
// what a receipt or a memo had taken off a cash sale is owed again when that has gone to another invoice.
bool is_owed_in_spite_of(const terms_block& terms, const nv_block& m) {
  const record_buffer* invoice = m.working_record;
  // What is counted as paid includes the cash posted with the sale itself. Without that part, what
  // came later remains: 100 paid in all and 30 of it with the sale give 70 received.
  const amount with_sale = posted_amount(invoice, m.stored_tj, nv::text::cash_posting),
               received = fixed_int(invoice, nv::fixed::paid) - with_sale;
  // A charge of 100 with 70 received is still owed. With 100 received nothing is open, and the
  // stored terms stand.
  return terms.flags & terms_flag::paid_at_once && !(terms.flags & terms_flag::credit_memo) &&
         is_charged(m) && posted_amount(invoice, m.stored_tj, nv::text::account_posting) > received;
}

void show_terms(nv_block& m) {
  m.is_no_memo = !is_memo(m.working_record);
  // stored_terms may put other terms in the place of the stored ones, and read_terms is given the
  // text of the field, so the flags in m.terms follow what the screen shows. show_foot chooses
  // accounts by these flags and has to come later.
  m.at.terms.put(stored_terms(m));
  read_terms(m, m.at.terms.text());
  m.credit_memo_terms = has_memo_terms(m);
  m.debit_memo_terms = !m.credit_memo_terms && m.terms.flags & terms_flag::debit_memo;
}

void show_head(nv_block& m) {
  const record_buffer* invoice = m.working_record;
  show_order(m);
  show_centres(m, m.own.centres, nv::value::centres);
  show_links(m, m.own.credited, nv::value::credited);
  show_terms(m);

  m.tax_rate_override = stored_tax_rate(invoice);
  // A stored rate of 0 means that there is no override: the field isn't written then, and
  // m.tax_rate keeps its value.
  if (m.tax_rate_override) m.at.tax_rate.put_number(m.tax_rate = m.tax_rate_override);
  // The customer is the one in the journal record, not one kept in the invoice. If no name can be
  // read there, cash terms are forced.
  const mlDMA customer = occ_value(m.stored_tj, tj::value::name, 1);
  if (const record_ptr who = read_of(m.database, T_NAME, customer)) {
    m.at.customer.put_linked(text_in(who.get(), name::text::code), customer);
    show_customer(m, who.get());
  } else {
    m.cash_terms_forced = cash_terms::forced;
  }
  // This comes after show_customer, so a tax name stored with the invoice has the last word. If
  // none is stored, the text that m already has stays.
  if (const char* tax_name = occ_text(invoice, nv::text::tax_name, 1); *tax_name)
    text_copy_max(m.tax_name_text, tax_name, sizeof m.tax_name_text - 1);
  m.own.vat_code.put(m.tax_name_text);
}

// The lines -------------------------------------------------------------------------------------------------

// A line on backorder isn't sold yet: it will be, to the account that its item has then.
composite_account future_account(const nv_block& m, int line) {
  // This account is masked already. The fallbacks below are not: first the account of the last
  // line, then the default one.
  const composite_account a = sales_account_of_item(m, m.working_record, line);
  if (a.account) return a;
  return masked_account(m.last_line_account.account ? m.last_line_account : m.default_line_account,
                        m.account_mask);
}

void show_postings(const nv_block& m, account_texts& accounts) {
  const record_buffer* invoice = m.working_record;
  // The posting columns of the invoice hold the places of amounts in the journal record, counted
  // from 1. A 0 means that the line has no such posting.
  const column posted(m.stored_tj, tj::text::amount), shipped(invoice, nv::text::shipped),
      sales(invoice, nv::text::sales_posting), costs(invoice, nv::text::cost_posting),
      stock(invoice, nv::text::stock_posting), prices(invoice, nv::text::unit_price);
  column amounts, unit_costs;
  for (int line = 1; line <= std::max({sales.lines(), costs.lines(), prices.lines()}); ++line) {
    if (const auto n = static_cast<int>(sales.number(line))) {
      // Sales are credits in the journal, so the sign is turned: -50 posted for a sale shows as
      // 50. On a credit memo +50 is posted, and sign_of, being -1, makes that 50 as well.
      amounts.put_number(line, -posted.number(n) * sign_of(m));
      accounts.put(m.at.sales_account, posted_account(m.stored_tj, n), line);
    } else if (!prices[line].empty()) {
      // A line with a price but no posting gets an account and no amount.
      accounts.put(m.at.sales_account, future_account(m, line), line);
    }
    if (const auto n = static_cast<int>(costs.number(line))) {
      // The posted cost is that of the whole line, and the quantity brings it down to one unit: 30
      // for 3 shipped is 10. Quantities of a credit memo are stored below zero, so the quantity of
      // one that stands in for a missing one takes the document's sign too.
      unit_costs.put_number(
          line, unit_cost_of(posted.number(n), shipped.quantity(line, sign_of(m) * quantity_one)));
      accounts.put(m.at.cost_account, posted_account(m.stored_tj, n), line);
    }
    if (const auto n = static_cast<int>(stock.number(line)))
      accounts.put(m.at.stock_account, posted_account(m.stored_tj, n), line);
  }
  amounts.put_into(0, m.at.line_amount);
  unit_costs.put_into(0, m.at.cost);
}

// A cost that isn't posted yet will go to the accounts that the item has now, and to the job that the line is
// sold for. All others stay where they are.
void show_accounts_of_items(const nv_block& m, account_texts& accounts) {
  // Runs after show_postings, because a line whose account column has a link by then is passed
  // over. An item without an account of the kind leaves the column as it is.
  for (int line = 1, last = m.at.item.lines(); line <= last; ++line) {
    const record_ptr item = read_of(m.database, T_ITEM, m.at.item.link(line));
    for (const auto& [column, place] : {std::pair{m.at.stock_account, inventory::accounts::inventory},
                                        {m.at.cost_account, inventory::accounts::cost}})
      if (const composite_account a = account_of_item(item.get(), place); a.account && !column.link(line))
        accounts.put(column, masked_account(booked_with_sale(m, a, line), m.account_mask), line);
  }
}

// Which lines of tickets, stock entries and purchases a job has billed here.
void show_billed_lines(const nv_block& m) {
  std::vector<charge_line> charges = charges_on(m.working_record);
  if (charges.empty()) return;
  // Documents may have been edited since they were billed, so the line numbers are brought up to
  // date before they are shown.
  follow_charges(m.database, m.doc_address, charges);
  column lines;
  int n = 0;
  for (const charge_line& charge : charges) {
    // Counted before the test, so that an entry without a document leaves its row blank and those
    // behind it keep their places.
    ++n;
    if (charge.document) lines.put_number(n, charge.line);
  }
  lines.put_into(0, labelled("JBL"));
}

void show_lines(nv_block& m) {
  show_prices(m);
  show_billed_lines(m);
  // Quantities of a credit memo are stored below zero and shown as what comes back.
  // turn_into_return does the reverse when the invoice is stored.
  if (has_memo_terms(m))
    for (const field at : {m.at.ordered, m.at.shipped}) turn_quantities(0, at);
  account_texts accounts;
  if (m.stored_tj) show_postings(m, accounts);
  show_accounts_of_items(m, accounts);
  take_account_above(m, last_line(m) + 1);
}

// The foot --------------------------------------------------------------------------------------------------

// Gives the amount, as the screen shows it.
amount show_posted(const nv_block& m, int posting, field sum, field account, const composite_account& usual,
                   int sign) {
  // Without a posting the account is the one that would be used now, and the amount is zero.
  account.put_account(posting ? posted_account(m.stored_tj, posting) : usual);
  const amount shown = posting ? number_in(m.stored_tj, tj::text::amount, posting) * sign : 0;
  sum.put_amount(shown);
  return shown;
}

void show_foot(nv_block& m) {
  const record_buffer* invoice = m.working_record;
  const int sign = sign_of(m);
  int charge = posting_in(invoice, nv::text::account_posting),
      cash = posting_in(invoice, nv::text::cash_posting);
  // Without a journal record a place in it means nothing. As zeros, both let show_posted fall back
  // on the usual accounts.
  if (!m.stored_tj) charge = cash = 0;
  // Older cash sales name their payment as the charge.
  if (!cash && m.terms.flags & terms_flag::paid_at_once && !m.at_till && !is_charged(m) &&
      posted_amount(invoice, m.stored_tj, nv::text::account_posting))
    std::swap(charge, cash);
  // Tax is a credit in the journal like the sales, hence the opposite sign to that of the charge
  // and the cash below.
  show_posted(m, posting_in(invoice, nv::text::tax_posting), m.at.tax, m.own.tax_account, m.tax_account,
              -sign);
  show_posted(m, charge, m.own.on_account, m.at.receivable_account, usual_receivable(m), sign);
  const amount paid = fixed_int(invoice, nv::fixed::paid) * sign;
  m.own.paid.put_amount(paid);
  // Any way of paying at once other than cash puts the card account here, unless a posting names
  // the account itself.
  const amount at_once = show_posted(
      m, cash, m.own.cash, m.own.cash_account,
      m.terms.flags & terms_flag::paid_at_once & ~terms_flag::cash ? m.card_account : m.cash_account, sign);
  // What was paid apart from the sale: 100 paid and 30 at once leave 70. The last factor turns it
  // back to the sign of the record, so a memo that shows 70 keeps -70 here. settle_rounding counts
  // on that and multiplies by the sign again.
  m.prior_payment = (paid - at_once) * sign;
}

}

std::string stored_terms(const nv_block& m) {
  const std::string code = terms_in(m.working_record, nv::text::terms, nv::fixed::terms_number);
  // A block of its own, so that asking for the stored terms doesn't disturb m.terms.
  terms_block terms{};
  terms_text(terms_mode::read, code.c_str(), &terms, nullptr, 0);
  return is_owed_in_spite_of(terms, m) ? "DUE ON RECEIPT" : code;
}

currency_figures figures_of(const nv_block& m) {
  // The order counts, as the members are filled by position: fields of the screen come first, then
  // those of the record. Both show_currency and store_currency are given this list.
  return {m.at.price,      m.at.line_amount,       m.at.tax,          m.own.cash,
          m.at.total,      nv::text::currency,     nv::text::shipped, nv::text::unit_price,
          nv::value::item, units_in_shown_price(m)};
}

void show_in_its_currency(document_block& b) {
  nv_block& m = invoice_of(b);
  // Kept before the next line overwrites it. The totals need another pass if the figures were in
  // the stored currency or are now; otherwise nothing has been converted. The tax is left as it
  // stands and not worked out again from the rate.
  const bool was_shown_so = m.in_stored_currency;
  m.in_stored_currency = show_currency(m, figures_of(m), was_shown_so);
  if (was_shown_so || m.in_stored_currency) calculate_totals(m, totals::tax_as_it_stands);
}

std::string show_invoice(document_block& b) {
  nv_block& m = invoice_of(b);
  // What the invoice shown before has left in m goes first. The steps then build on each other:
  // the head reads the terms, and the foot needs their flags to choose accounts.
  m.ar_account = m.default_ar_account;
  forget_customer(m);
  m.credit_warned = m.paid_typed = false;
  show_head(m);
  show_lines(m);
  show_foot(m);
  if (is_sold_at_till(m)) show_tills_prices(m);
  // The stored tax is kept. Worked out anew from the rate, it could differ from what was posted.
  calculate_totals(m, totals::tax_as_it_stands);
  if constexpr (build.by_box) number_boxes(m);
  if (m.at_till) show_at_till(m);
  // Has to wait for the foot and the totals, since it reads the amount on account and the total
  // from the screen.
  note_stored_tender(m);
  // A sale without an address is named after its one-time customer in the title.
  const std::string customer = m.at.address.empty() ? m.at.one_time_name.text() : m.at.address.text();
  return (m.screen->mode == invoice_screen::memos ? "Memo (" : "Sales Ivc (") + m.at.number.text() + ", " +
         customer + ")";
}

// Gives the message for the user, or null if the invoice may be opened.
const char* refuses_invoice(const document_block& b, const record_buffer* invoice, bool browsing) {
  const nv_block& m = invoice_of(b);
  const bool memo = is_memo(invoice);
  if (m.screen->mode == invoice_screen::memos && !memo) return "Can't select an invoice with this screen";
  // At the till a memo can be opened directly, but is passed over when browsing.
  if (m.screen->mode != invoice_screen::memos && memo && (browsing || !m.at_till))
    return "Can't select a debit/credit memo with this screen";
  if (m.own_salesman_only && !is_own_salesmans(invoice, nv::value::salesman))
    return "This invoice belongs to another\rsalesman. You may not view it.";
  return nullptr;
}

std::vector<std::string> invoice_row(const document_block& b, record_buffer* invoice) {
  // The texts start empty, so an invoice without a journal record still gets a row, with its
  // number and goods but no date, customer or total.
  char day[12], date[12] = "", total[24] = "";
  std::string customer;
  if (const record_ptr journal = journal_of(invoice)) {
    const record_ptr who = read_of(b.database, T_NAME, occ_value(journal.get(), tj::value::name, 1));
    customer = who ? text_in(who.get(), name::text::name) : text_in(invoice, nv::text::one_time_name);
    format_picture(11, "' /  / '", date, {date_day_to_mmddyy(day_in(journal.get(), tj::fixed::date), day)});
    // The word takes the place of the amount, so a void invoice shows no total in lists.
    if (fixed_int(invoice, nv::fixed::flags) & nv::flags::voided)
      text_copy_max(total, "   **VOID.**", 19);
    else
      format_picture(19, "###,###,###^##", total,
                     {std::to_string(posted_total(invoice, journal.get())).c_str()});
  }
  return {date, text_in(invoice, nv::text::number), customer, shown_goods(invoice, nv::text::description),
          total};
}

int compare_invoice(document_block& b, int prompt, record_buffer* invoice) {
  const nv_block& m = invoice_of(b);
  // The rate is in the invoice itself, so this search needs no journal record.
  if (prompt == m.at.tax_rate) {
    b.seek.candidate_number = static_cast<std::uint32_t>(stored_tax_rate(invoice));
    return keys_compare(&b.seek, seek_mode::number);
  }
  const record_ptr journal = journal_of(invoice);
  const int sign = is_credit_memo(invoice) ? -1 : 1;
  // The total of a credit memo is posted below zero but searched for as the screen shows it: -80
  // is compared as 80.
  if (prompt == m.at.total) return compare_amounts(b.seek, {sign * posted_total(invoice, journal.get())});
  const column posted(journal.get(), tj::text::amount), costs(invoice, nv::text::cost_posting),
      shipped(invoice, nv::text::shipped);
  std::vector<amount> unit_costs;
  // Prompts other than the rate and the total are compared by unit cost, one for each line with a
  // cost posting. Without a journal record the list stays empty.
  for (int line = 1; journal && line <= costs.lines(); ++line)
    if (const auto n = static_cast<int>(costs.number(line)))
      unit_costs.push_back(unit_cost_of(posted.number(n), shipped.quantity(line, quantity_one)));
  return compare_amounts(b.seek, unit_costs);
}
