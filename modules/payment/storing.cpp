// From the screen into the books, and back.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "cardpay/open_payments.h"
#include "modules/document/job_accounts.h"
#include "modules/document/journal.h"
#include "modules/document/payments.h"
#include "modules/document/stock_accounts.h"
#include "payment.h"
#include "screen/screen.h"
#include "tables/defaults.h"
#include "tables/seed_order.h"
#include "tables/tj.h"

namespace {

constexpr std::int64_t voided = cr::flags::voided;

// Checks ----------------------------------------------------------------------------------------------------

bool line_accepted(const payment_block& b, int line) {
  const payment_fields& at = b.at;
  const amount gross = at.amount.number(line), net = at.net.number(line);
  const mlDMA invoice = at.invoice.link(line);
  // Text without a link is a number for which no invoice was found. An empty field is fine: the
  // line is then paid without one.
  if (!invoice && !at.invoice.empty(line)) return refuse_filing("Invoice not found", at.invoice, line);
  if ((gross || net) && !at.account.link(line)) return refuse_filing("Account error", at.account, line);
  if (at.own_bank && !at.own_bank.empty(line) && !at.own_bank.link(line))
    return refuse_filing("Account error", at.own_bank, line);
  // The net may be anything from 0 to the gross, with the same sign. 100 with a net of 98 or 0
  // passes; 100 with 101, -50 with 10, or 0 with 5 doesn't.
  if (std::abs(net) > std::abs(gross) || (net && (net < 0) != (gross < 0)))
    return refuse_filing("More is paid than the amount", at.net, line);
  if (gross != net && !company_account(b, kind_of(b).discounts).account)
    return refuse_filing(kind_of(b).no_discounts, at.discount, line);
  if (!invoice) return true;
  // The gross is checked, not the net, since the discount counts as paid too. What other lines pay
  // on the same invoice is already taken off, so two lines can't each use up its whole balance.
  const std::string why = invoice_on_screen(b, invoice, line).why_not(at.name.link(), gross);
  return why.empty() || refuse_filing(why.c_str(), at.amount, line);
}

// The entry -------------------------------------------------------------------------------------------------

// What each account gets or gives is one line. That of the head comes first.
struct bank_sum {
  composite_account account;
  amount net = 0;
  column of_lines;  // that name this account themselves
};

void add_to_bank(std::vector<bank_sum>& banks, const composite_account& own, amount net, int line) {
  auto bank = own.account ? std::ranges::find(banks, own, &bank_sum::account) : banks.begin();
  if (bank == banks.end()) bank = banks.insert(bank, {own, 0, {}});
  bank->net += net;
  if (own.account) bank->of_lines.put(line, "1");
}

void post_banks(const payment_kind& kind, journal_entry& e, const std::vector<bank_sum>& banks,
                record_buffer* payment) {
  int first = 0;
  column of_lines;
  for (const bank_sum& bank : banks) {
    // An account that comes to 0 and that no line names is left out if there are others. One that
    // a line names is posted even at 0, so that show_payment can find it again.
    if (!bank.net && bank.of_lines.texts.empty() && banks.size() > 1) continue;
    // The signs make the entry balance. With side 1, a gross of 100 and a net of 98 give -100 on
    // the line's account, 2 on discounts and 98 here; with side -1 all three are reversed.
    const int posting = e.add(bank.account, kind.side * bank.net);
    if (!first) first = posting;
    for (int line = 1; line <= bank.of_lines.lines(); ++line)
      if (!bank.of_lines[line].empty()) of_lines.put_number(line, posting);
  }
  put_number_in(payment, cr::text::receipt_posting, 1, first);
  of_lines.put_into(payment, cr::text::bank_posting);
}

}

bool check_payment(document_block& base) {
  const payment_block& b = payment_of(base);
  const payment_fields& at = b.at;
  if (ck_required()) return refuse_filing(nullptr);
  if (!at.name.link()) return refuse_filing("Name error", at.name);
  if (at.number.empty()) return refuse_filing("Document number error", at.number);
  // An account refused while it was typed still stops the filing here.
  if (is_refused(b.refused, "Account error")) return false;
  if (!at.date.day()) return refuse_filing("Date error", at.date);
  if (!at.bank.link()) return refuse_without_account(kind_of(b).bank, at.bank);
  if (fixed_int(b.working_record, cr::fixed::flags) & voided)
    return refuse_filing("Can't alter voided document");
  if (flags_from_text(at.flags.text().c_str()) & voided)
    return refuse_filing("You must use F8 to void a document", at.flags);
  // The amounts are joined by "or", not added: an invoice of 100 set off against a credit of -100
  // comes to 0 but does move something, and must be fileable.
  amount moved = 0;
  // The longest of the three columns counts, so that a line with just an invoice number or just a
  // net is checked as well.
  const int last = std::max({at.invoice.lines(), at.amount.lines(), at.net.lines()});
  for (int line = 1; line <= last; ++line) {
    if (!line_accepted(b, line)) return false;
    moved |= at.amount.number(line);
  }
  if (!moved)
    return refuse_filing("Nothing is paid.\rIn the column Invoice, * lists what is unpaid.", at.invoice);
  // A vendor's credit alone is money that he sends, or waits for his next bill.
  const bool is_check = kind_of(b).source == tj::kind::disbursement;
  if (is_check && b.changed && at.total.number() < 0 && !current_pws()->script_mode &&
      !ask_yes_no(message::caution, "The check is for less than 0 - file anyway"))
    return refuse_filing(nullptr, at.invoice);
  // This may ask the user, so it waits until every line has been accepted.
  for (int line = 1; line <= last; ++line)
    if (!balance_is_as_listed(b, line)) return false;
  for (int line = 1; line <= last; ++line)
    if (at.amount.number(line) && !at.invoice.link(line) &&
        misses_stock(b, 0, at.account, line, cr::text::line_posting)) {
      // One yes holds for the whole payment: the loop ends after the first line in question.
      if (!may_miss_stock(0, at.account, line)) return false;
      break;
    }
  return !is_check || may_miss_jobs(b, at.account, [&](int line) { return at.amount.number(line); });
}

std::vector<mlDMA> paid_invoices(const document_block& base) {
  const payment_block& b = payment_of(base);
  std::vector<mlDMA> all;
  // Both the stored lines and those on the screen count, since an invoice may have been taken off
  // or added since the payment was filed.
  add_links(all, b.working_record, cr::value::paid);
  for (const field f : {b.at.invoice, b.at.orders}) add_links(all, 0, f);
  return all;
}

// The orders that a receipt pays in advance list it as long as it stands.
static bool relist_on_orders(const filing& f, const record_buffer* receipt, bool stands) {
  const int db = f.notes.database;
  for (int n = occ_count_values(receipt, cr::value::orders); n; --n) {
    const mlDMA address = occ_value(receipt, cr::value::orders, n);
    record_ptr order = lock_of(db, T_SEED_ORDER, address);
    // An order that can be read but not locked is in use, and the filing fails. One that can't be
    // read either is passed over.
    if (!order && read_of(db, T_SEED_ORDER, address)) return false;
    constexpr int list = seed_order::value::receipts;
    // An order is written only if its list changes, so filing a receipt again leaves one that
    // already lists it alone.
    const bool changed = order && (stands ? add_link(order.get(), list, f.address)
                                          : remove_link(order.get(), list, f.address));
    if (changed && !rcwrtd(db, order)) return false;
  }
  return true;
}

static bool close_card_notes(const filing& f) {
  const field notes = payment_of(f.notes).at.card_notes.in(f.screen.get());
  for (int n = notes.lines(); n; --n)
    if (!close_card_payment(f.notes.database, notes.link(n), notes.text(n))) return false;
  return true;
}

bool store_payment(filing& f) {
  const payment_block& b = payment_of(f.notes);
  const payment_kind& kind = kind_of(b);
  record_buffer *payment = f.record.get(), *screen = f.screen.get();
  const column amounts(screen, b.at.amount), nets(screen, b.at.net);
  const composite_account discounts = company_account(b, kind.discounts);
  const mlDMA payee = b.at.name.in(screen).link();
  // The head's account goes in first, with nothing on it yet: add_to_bank relies on that.
  std::vector<bank_sum> banks{{b.at.bank.in(screen).account(), 0, {}}};
  column postings, discount_postings;
  journal_entry e;
  for (int line = 1; line <= std::max(amounts.lines(), nets.lines()); ++line) {
    const amount gross = amounts.number(line), net = nets.number(line);
    const mlDMA invoice = b.at.invoice.in(screen).link(line);
    composite_account account = b.at.account.in(screen).account(line);
    if (invoice && gross) {
      if (!pay_invoice(f, invoice, payee, gross)) return false;
      // The account from which the invoice is owed goes before the one on the screen, which serves
      // only if the invoice has none.
      account = owed_invoice(kind, b.database, invoice).account(account);
      // The invoice is kept under the same line number as its amount. unpost_payment pairs the two
      // by it.
      occ_put_value(payment, cr::value::paid, line, invoice);
    }
    if (gross) postings.put_number(line, e.add(account, -kind.side * gross));
    if (gross != net) discount_postings.put_number(line, e.add(discounts, kind.side * (gross - net)));
    add_to_bank(banks, b.at.own_bank.in(screen).account(line), net, line);
  }
  postings.put_into(payment, cr::text::line_posting);
  discount_postings.put_into(payment, cr::text::discount_posting);
  post_banks(kind, e, banks, payment);
  share_out_payment(payment, e);
  put_fixed_int(payment, cr::fixed::flags, flags_from_text(b.at.flags.in(screen).text().c_str()) & ~voided);
  const posting_head head{payee, tj::flags::normal, b.at.date.in(screen).day(), kind.source};
  // The old journal buffer is handed over here; f.journal is empty afterwards.
  const mlDMA journal = post_entry(f, e, head, f.journal.release());
  occ_put_value(payment, cr::value::journal, 1, journal);
  // Orders and card notes are touched only once the entry is posted, and the first failure stops
  // the rest.
  return journal && relist_on_orders(f, payment, true) && close_card_notes(f);
}

bool unpost_payment(filing& f, undo why) {
  const record_buffer* payment = f.old_record.get();
  // When the payment is filed again, store_payment lists it on its orders anyway, so it stays
  // there meanwhile.
  if (why != undo::refile && !relist_on_orders(f, payment, false)) return false;
  // A voided payment has already been taken off its invoices. Going on would give them the amounts
  // back twice.
  if (fixed_int(payment, cr::fixed::flags) & voided) return true;
  // Lines without an invoice hold 0 here and are skipped. The gross is given back, as that is what
  // pay_invoice was given.
  for (int line = occ_count_values(payment, cr::value::paid); line; --line)
    if (const mlDMA invoice = occ_value(payment, cr::value::paid, line))
      take_payment_back(f, invoice, number_in(payment, cr::text::applied, line));
  return true;
}
