// From the copy of the screen to the invoice's record, and back.
#include <set>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "cardpay/cardpay.h"
#include "goods.h"
#include "jobcost/charges.h"
#include "life.h"
#include "modules/document/centres.h"
#include "modules/document/open_orders.h"
#include "modules/document/payments.h"
#include "modules/following/followers.h"
#include "modules/selling/orders.h"
#include "tables/job.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "till.h"

namespace {

// Amounts and lines -----------------------------------------------------------------------------------------

// Converted one by one, the parts may miss their sum by a cent: what is owed or paid follows the lines.
void settle_rounding(const nv_block& m, invoice_amounts& a) {
  // Lines of 1000 and tax of 83 against 1082 on account leave 1 missing, which makes the charge
  // 1083. Cash takes the difference only if nothing is on account. The journal's two sides would
  // not meet without this.
  const amount missing = a.lines.total() + a.tax - a.on_account - a.cash;
  (a.on_account ? a.on_account : a.cash) += missing;
  // Uses the corrected cash, so it must follow the line above. The earlier payment has the sign of
  // the record and is turned to that of the screen, because amounts_of has yet to turn the sums of
  // a memo.
  a.paid = m.prior_payment * sign_of(m) + (m.paid_typed ? 0 : a.cash);
}

invoice_amounts amounts_of(const filing& f, const nv_block& m) {
  record_buffer* screen = f.screen.get();
  invoice_amounts a{column(screen, m.at.line_amount), m.at.tax.in(screen).number(),
                    m.own.on_account.in(screen).number(), m.own.cash.in(screen).number(),
                    m.own.paid.in(screen).number()};
  // Must come before the signs are turned, as settle_rounding works with the signs of the screen.
  if (f.foreign) settle_rounding(m, a);
  if (!has_memo_terms(m)) return a;
  // Blank or zero lines are left alone, so no line gets an amount that wasn't entered.
  for (int line = 1; line <= a.lines.lines(); ++line)
    if (const amount entered = a.lines.number(line)) a.lines.put_number(line, -entered);
  for (amount* sum : {&a.tax, &a.on_account, &a.cash, &a.paid}) *sum = -*sum;
  return a;
}

// A credit memo is entered as what comes back, and stored as a sale of less than nothing.
void turn_into_return(record_buffer* invoice) {
  column ordered(invoice, nv::text::ordered), shipped(invoice, nv::text::shipped);
  // An item with neither quantity counts as one piece: it gets "1" here and ends as -1. If just
  // one of the two is blank, it stays blank.
  for (int line = occ_count_values(invoice, nv::value::item); line; --line)
    if (occ_value(invoice, nv::value::item, line) && ordered[line].empty() && shipped[line].empty())
      shipped.put(line, "1");
  // Both columns go back before the signs are turned, because turn_quantities reads the record and
  // not these copies.
  ordered.put_into(invoice, nv::text::ordered);
  shipped.put_into(invoice, nv::text::shipped);
  for (const int quantities : {nv::text::ordered, nv::text::shipped}) turn_quantities(invoice, quantities);
}

// The head --------------------------------------------------------------------------------------------------

void store_head(const filing& f, const nv_block& m, const invoice_amounts& a) {
  record_buffer* invoice = f.record.get();
  if (const mlDMA handed_in = occ_value(f.screen.get(), 1, 1))
    occ_put_value(invoice, nv::value::header, 1, handed_in);
  store_centres(f, m.own.centres, nv::value::centres);
  // The rate is kept in the record in coarser units than in m, rounded and not cut off.
  put_fixed_int(invoice, nv::fixed::tax_rate, rounded_quotient(m.tax_rate, per_stored_rate));
  if (a.paid) put_fixed_int(invoice, nv::fixed::paid, a.paid);
  occ_put_text(invoice, nv::text::tax_name, 0, m.tax_name_text);

  char card[100];
  // What goes back into the record is the masked form of the number. An invoice without a card
  // number is left untouched.
  if (*text_copy_max(card, occ_text(invoice, nv::text::card_number, 1), sizeof card - 1))
    occ_put_text(invoice, nv::text::card_number, 0, mask_card_number(card, sizeof card - 1));
  if (m.at_till) {
    const field off_all = m.own.discount.in(f.screen.get());
    // The link, not the amount, tells whether there is a discount on the whole sale. Without one
    // the text is emptied, which also clears a discount from an earlier version.
    occ_put_text(invoice, nv::text::sale_discount, 0,
                 off_all.link() ? std::to_string(off_all.number()).c_str() : "");
    occ_put_text(invoice, nv::text::sold_at_till, 0, "Y");
  }
}

// What the terms say, the letters can't: they would part the flags from the amounts' signs.
std::uint32_t flags_by_terms(const terms_block& terms) {
  // Credit goes before debit, so at most one of the two memo flags is set.
  const std::uint32_t memo = terms.flags & terms_flag::credit_memo  ? nv::flags::credit_memo
                             : terms.flags & terms_flag::debit_memo ? nv::flags::debit_memo
                                                                    : 0;
  return memo | (terms.flags & terms_flag::layaway ? nv::flags::as_ordered : 0);
}

// Compares with signs, so the amounts must have been through amounts_of. Both the total and what
// is paid have to agree.
bool has_stored_totals(const filing& f, const invoice_amounts& a) {
  return a.cash + a.on_account == posted_total(f.old_record.get(), f.journal.get()) &&
         a.paid == fixed_int(f.old_record.get(), nv::fixed::paid);
}

std::uint32_t flags_of(const filing& f, const nv_block& m, const invoice_amounts& a, bool backordered) {
  const auto letters = [&](field at) { return flags_from_text(at.in(f.screen.get()).text().c_str()); };
  // Letters for memos and laid-away goods are dropped, since the terms put these flags back at the
  // end. Typing such a letter therefore changes nothing.
  std::uint32_t flags = letters(m.at.flags) & ~(memo_flags | nv::flags::as_ordered);
  // True if the field behind the receivable account has the backorder letter and the flags on the
  // screen no longer do: the user has removed it, and it isn't put back.
  const bool taken_off = letters(m.at.receivable_account.behind(1)) & ~flags & nv::flags::backordered;
  // Typing the letter can't put an invoice on backorder by itself: the flag is cleared unless the
  // lines really leave a rest.
  flags = backordered && !taken_off ? flags | nv::flags::backordered : flags & ~nv::flags::backordered;

  const amount total = a.cash + a.on_account;
  const std::uint32_t by_terms = flags_by_terms(m.terms);
  const bool was_paid = fixed_int(f.old_record.get(), nv::fixed::flags) & nv::flags::paid_up,
             is_memo = by_terms & memo_flags, is_linked = occ_value(f.record.get(), nv::value::credited, 1);
  // Nobody is asked for the money of a credit. A memo that charges is owed, unless the invoice that it names
  // has taken it over.
  const bool is_settled =
      is_memo ? total <= 0 || (has_memo_terms(m) && is_linked) : !by_terms && is_linked && a.paid > total;
  // If 100 of 100 is paid, the flag is set. If a paid invoice then grows to 120, its totals differ
  // from the stored ones and 100 is less than 120, so the flag goes. Filed again with the same
  // totals, it keeps the flag that its letters give, even if the amounts don't match. A total of
  // zero doesn't set the flag by itself.
  if ((total && a.paid == total) || is_settled)
    flags |= nv::flags::paid_up;
  else if (is_memo || (was_paid && !has_stored_totals(f, a) && std::abs(a.paid) < std::abs(total)))
    flags &= ~nv::flags::paid_up;
  return flags | (f.refiling() ? nv::flags::refiled : 0) | by_terms;
}

// What a job has billed with it -----------------------------------------------------------------------------

bool list_on_job(const filing& f, mlDMA address, bool listed) {
  record_ptr job = lock_of(f.notes.database, T_JOB, address);
  // A job that can't be read is no failure, so the invoice can still be filed or taken back.
  if (!job) return true;
  const bool changed = listed ? add_link(job.get(), job::value::invoices, f.address)
                              : remove_link(job.get(), job::value::invoices, f.address);
  // The job is written only if its list has changed; false means that the writing failed.
  return !changed || rcwrtd(f.notes.database, job);
}

// A credit memo is on the job whose invoice it names. What was a job's bill itself stays on that job,
// whose charges it has.
bool list_on_jobs(const filing& f) {
  record_buffer* invoice = f.record.get();
  const bool bills_charges = std::ranges::any_of(charges_on(invoice), &charge_line::document);
  // Needs the link to the credited invoice in the record, so store_credits has to run before.
  if (has_memo_terms(invoice_of(f.notes)) && !bills_charges) {
    const record_ptr sale = read_of(f.notes.database, T_INVOICE, occ_value(invoice, nv::value::credited, 1));
    occ_put_value(invoice, nv::value::job, 1, occ_value(sale.get(), nv::value::job, 1));
  }
  const mlDMA before = occ_value(f.old_record.get(), nv::value::job, 1),
              now = occ_value(invoice, nv::value::job, 1);
  // The old job loses the invoice first, and if that fails the new one isn't touched. An invoice
  // that stays on its job is still added, which changes nothing if it is listed there already.
  return (before == now || list_on_job(f, before, false)) && list_on_job(f, now, true);
}

// While an invoice is void, nothing in the documents tells which of their lines it had billed.
void note_charges(const filing& f) {
  const int db = f.notes.database;
  std::vector<charge_line> charges = charges_on(f.old_record.get());
  if (charges.empty()) return;
  // Brings the line numbers up to date while the documents still show what this invoice has
  // billed. That is why unpost_invoice calls this before release_billed.
  follow_charges(db, f.address, charges);
  int n = 0;
  for (const charge_line& charge : charges) {
    // Entries without a document are counted too. charges_look_alike counts the same way, and
    // otherwise would compare a line with the look of another.
    ++n;
    if (!charge.document) continue;
    put_number_in(f.record.get(), nv::text::billed_line, n, charge.line);
    occ_put_text2(f.record.get(), nv::text::billed_look, n, look_of_charge(db, charge).c_str());
  }
}

bool charges_look_alike(const filing& f) {
  int n = 0;
  return std::ranges::all_of(charges_on(f.old_record.get()), [&](const charge_line& charge) {
    // A charge whose look was not noted counts as changed. The count goes up before the document
    // is tested, to stay in step with note_charges.
    const std::string before = text_in(f.old_record.get(), nv::text::billed_look, ++n);
    return !charge.document || (!before.empty() && before == look_of_charge(f.notes.database, charge));
  });
}

// The lines that still stand here. Somebody may have billed them since a voided invoice has given them back.
bool bill_again(const filing& f) {
  record_buffer* invoice = f.record.get();
  std::vector<charge_line> charges;
  int n = 0;
  for (const charge_line& charge : charges_on(invoice)) {
    ++n;
    if (!charge.document) continue;
    // If two lines name the same charge, the first keeps it and the second is cleared. Clearing
    // leaves an empty place instead of removing it, so the charges of later lines stay beside
    // their lines.
    if (!std::ranges::count(charges, charge) && !sells_stock(f, n)) {
      charges.push_back(charge);
    } else {  // neither the copy of a line nor goods from stock are what the job was charged
      occ_put_value(invoice, nv::value::billed, n, 0);
      occ_put_text2(invoice, nv::text::billed_line, n, "");
    }
  }
  if (f.unvoiding && !charges_look_alike(f)) {
    show_alert(alert::plain, "These charges of the job have changed since the invoice was voided");
    return false;
  }
  const std::string date = invoice_of(f.notes).at.date.in(f.screen.get()).text();
  // The test and the billing are one step here. On false the alert is shown and store_invoice ends
  // before anything is posted.
  if (!bill_charges(f.notes.database, charges, f.address, date.c_str(), true)) {
    show_alert(alert::plain, "Another invoice has billed these charges of the job");
    return false;
  }
  return list_on_jobs(f);
}

void release_billed(const filing& f) {
  // A document may have several of its lines billed here, but is released once.
  std::set<mlDMA> documents;
  for (int n = occ_count_values(f.old_record.get(), nv::value::billed); n; --n)
    documents.insert(occ_value(f.old_record.get(), nv::value::billed, n));
  for (const mlDMA document : documents) release_charges(f.notes.database, document, f.address);
}

// They are those of the customer who has paid.
void keep_payments(const filing& f, invoice_amounts& a) {
  const mlDMA customer = invoice_of(f.notes).at.customer.in(f.screen.get()).link();
  // A new invoice has no payments yet, and with the same customer they stay.
  if (!f.old_record || customer_of(f.old_record.get()) == customer) return;
  // With another customer the receipts are let go: 100 paid with 60 from receipts leaves 40. Their
  // links are deleted from the front until none is left. store_head writes what remains as paid,
  // so this must come first.
  a.paid -= release_payments(f);
  while (occ_count_values(f.record.get(), nv::value::receipts))
    occ_delete_value(f.record.get(), nv::value::receipts, 1);
}

}

void turn_quantities(record_handle r, int field) {
  // Turning twice gives the old quantities back, and blank ones stay blank rather than become 0.
  // The handle 0 stands for the fields of the screen, as show_lines uses it.
  column quantities(r, field);
  for (std::string& text : quantities.texts)
    if (!text.empty()) text = quantity_text(-quantity_of(text.c_str()));
  quantities.put_into(r, field);
}

static crediting crediting_by(const filing& f, const invoice_amounts& a) {
  const nv_block& m = invoice_of(f.notes);
  record_buffer* const screen = f.screen.get();
  // The amounts have the signs of the record by now, so a memo with -50 on account gives a credit
  // of 50. For goods laid away it is 0. If the screen has no field for the credited invoice, the
  // link of the stored version is kept.
  return {.customer = m.at.customer.in(screen).link(),
          .is_memo = (m.terms.flags & (terms_flag::credit_memo | terms_flag::debit_memo)) != 0,
          .is_credit = has_memo_terms(m),
          .named = m.own.credited ? m.own.credited.in(screen).link()
                                  : occ_value(f.old_record.get(), nv::value::credited, 1),
          .credit = m.terms.flags & terms_flag::layaway ? 0 : -a.on_account};
}

bool store_invoice(filing& f) {
  const nv_block& m = invoice_of(f.notes);
  record_buffer* invoice = f.record.get();
  if (f.unvoiding) go_where_sold(f);
  give_back_at_home(f);
  // Taken from the copy of the screen. The steps below lower what is paid before it is stored, so
  // they share this one set of amounts.
  invoice_amounts amounts = amounts_of(f, m);
  // Asked while the quantities are still as entered: turn_into_return would have changed their
  // signs, and ship_order comes later.
  const bool short_lines = leaves_a_rest(sales_orders, invoice);
  store_prices(m, invoice, nv::text::unit_price);
  if (build.by_box) store_prices(m, invoice, nv::text::fp);
  if (has_memo_terms(m)) turn_into_return(invoice);
  store_credits(f, crediting_by(f, amounts), amounts.paid);
  keep_payments(f, amounts);
  store_currency(f, figures_of(m), m.in_stored_currency, has_stored_totals(f, amounts));
  store_head(f, m, amounts);

  const shipped_from source = ship_order(f, m.own.order ? m.own.order.in(f.screen.get()).link()
                                                        : occ_value(f.old_record.get(), nv::value::order, 1));
  // Only the first filing sets the date, so an invoice that is filed again keeps the one it has.
  if (source == shipped_from::standing_order && !f.refiling())
    put_fixed_int(invoice, nv::fixed::order_date, m.today_day);
  // Waits until the payments are settled and the credited invoice is linked, as both decide
  // whether the invoice is paid up. A rest counts as backorder only if no order is there to keep
  // it.
  const std::uint32_t flags = flags_of(f, m, amounts, short_lines && source == shipped_from::no_order);
  put_fixed_int(invoice, nv::fixed::flags, flags);
  // Charges come first: if they can't be billed, nothing is posted.
  return bill_again(f) && post_invoice(f, amounts);
}

// The stock of one that is filed again is seen to with the new version, which may want the same.
bool unpost_invoice(filing& f, undo why) {
  // Asked before anything is changed, so a refusal here leaves the invoice and its order as they
  // were.
  if (why != undo::refile && !returned_goods_are_there(f)) return false;
  if (stored_version_stands(f)) reopen_order(f, why);
  if (f.journal && why != undo::refile) {
    // Set up with the goods of the old lines before their stock goes back, and followed
    // afterwards. If following fails, the invoice isn't taken back.
    cost_followers followers(f, goods_of(stock_lines(f.old_record.get())));
    give_stock_back(f);
    followers.start_anew();
    if (!followers.follow()) return false;
  }
  // Both notes are for bringing the invoice back later. The charges must be noted before
  // release_billed lets them go.
  if (why == undo::void_it) {
    note_charges(f);
    note_where_sold(f);
  }
  release_billed(f);
  // When filing again, list_on_jobs moves the invoice between jobs, so the job is left alone here.
  const mlDMA job = why == undo::refile ? 0 : job_billed_with(f.old_record.get());
  if (job && !list_on_job(f, job, false)) return false;
  // The job no longer lists a void invoice, but the invoice remembers the job, so that
  // list_on_jobs can put it back.
  if (job && why == undo::void_it) occ_put_value(f.record.get(), nv::value::job, 1, job);
  take_credits_back(f, why);
  // Payments are let go only when the invoice is removed; one that is void keeps them.
  if (why == undo::remove) release_payments(f);
  if (why == undo::remove) leave_quotation(f, occ_value(f.old_record.get(), nv::value::order, 1));
  return true;
}
