// An invoice in the books: its journal record, the order that it receives, and its jobs.
//
// The rule: each line debits its account with its amount; the header account is credited with their sum and
// the freight that wasn't spread.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "costs.h"
#include "jobcost/charges.h"
#include "modules/document/centres.h"
#include "modules/document/finding.h"
#include "modules/document/payments.h"
#include "modules/following/followers.h"
#include "postings/parted.h"
#include "receiving.h"
#include "tables/ap.h"
#include "tables/bq.h"
#include "tables/cd.h"
#include "tables/job.h"
#include "tables/name.h"
#include "tables/tj.h"
#include "vb.h"

namespace {

using flags = vb::flags;

// The entry -------------------------------------------------------------------------------------------------

struct entry : journal_entry {
  // The centres of the head become the usual parts before any account is read, since account()
  // gives out completed ones.
  explicit entry(const filing& of) : f(of), m(bill_of(of.notes)) {
    usual = usual_parts(centres_in(m.own.centres.in(f.screen.get())), f.journal.get());
  }
  composite_account account(field at, int line = 1) const {
    return completed(at.in(f.screen.get()).account(line));
  }

  // Both are references, so an entry must not outlive the filing that it was made from.
  const filing& f;
  const vb_block& m;
};

// A line of 0.00 is posted too: it keeps the account.
amount add_lines(entry& e, const column& amounts) {
  column postings;
  amount sum = 0;
  const int last = std::max(amounts.lines(), occ_count_values(e.f.screen.get(), e.m.at.account));
  for (int line = 1; line <= last; ++line) {
    const composite_account a = e.account(e.m.at.account, line);
    const amount cost = amounts.number(line);
    if (!a.account && !cost) continue;
    // The posting's number is kept under the line's own number, gaps included; show_lines finds
    // amount and account by it.
    postings.put_number(line, e.add(a, cost));
    sum += cost;
  }
  postings.put_into(e.f.record.get(), vb::text::line_posting);
  return sum;
}

// What is owed, and the freight, were posted to no centre: each department gets its own part.
void spread_by_department(entry& e, const column& amounts, amount freight, amount owed) {
  // Say lines of 60.00 and 40.00 for two departments, and 10.00 freight without a centre. The
  // freight is parted by cost into 6.00 and 4.00, and the departments are credited with 66.00 and
  // 44.00, together the 110.00 owed. If the freight account has a centre, the freight isn't
  // parted: the credits are 60.00, 40.00 and, for that centre, 10.00.
  const composite_account freight_account = e.account(e.m.bill.freight_account),
                          credited = e.account(e.m.at.header_account);
  const mlDMA bears_freight = freight_account.centres[0];
  parted freights{bears_freight ? 0 : freight, owed - freight};
  std::vector<std::pair<mlDMA, amount>> departments;
  for (int line = 1; line <= amounts.lines(); ++line) {
    const mlDMA centre = e.account(e.m.at.account, line).centres[0];
    if (!centre || !amounts.number(line)) continue;
    // Lines of the same centre are summed first, so that each department takes one share of the
    // freight and not one for each line.
    const auto own = std::ranges::find(departments, centre, &std::pair<mlDMA, amount>::first);
    (own != departments.end() ? *own : departments.emplace_back(centre, 0)).second += amounts.number(line);
  }
  centre_shares shares{e};
  for (const auto& [centre, cost] : departments) {
    const amount share = freights.next(cost);
    shares.give(freight_account.account, centre, share);
    shares.give(credited.account, centre, -(cost + share));
  }
  if (bears_freight) shares.give(credited.account, bears_freight, -freight);
  // Comes last, when all shares have been given: it takes them from the postings without a centre.
  shares.take_from_none();
}

// Gives what is owed.
amount add_foot(entry& e, const column& amounts, amount sum) {
  record_buffer* invoice = e.f.record.get();
  // Without freight there is no posting and no number for one, which show_foot reads as 0.
  const amount freight = e.m.bill.freight.in(e.f.screen.get()).number();
  if (freight)
    put_number_in(invoice, vb::text::freight_posting, 1, e.add(e.account(e.m.bill.freight_account), freight));
  const amount owed = sum + freight;
  put_number_in(invoice, vb::text::account_posting, 1, e.add(e.account(e.m.at.header_account), -owed));
  // The last posting must still be the one for what is owed, so nothing may be added between. If
  // the header account has a centre of its own, nothing is spread.
  if (e.m.spreads_by_centre && !e.lines.back().part[0]) spread_by_department(e, amounts, freight, owed);
  return owed;
}

// The head --------------------------------------------------------------------------------------------------

std::uint32_t letters_of(const filing& f) {
  // Letters that the program sets itself are dropped from what was typed. The one for backordered
  // is worked out anew: it comes back only if the invoice names no order and leaves a rest.
  const record_buffer* invoice = f.record.get();
  constexpr std::uint32_t told_here = flags::voided | flags::paid_up | flags::refiled | flags::backordered |
                                      flags::debit_memo | flags::credit_memo | flags::on_hold;
  const std::uint32_t typed = flags_from_text(bill_of(f.notes).bill.flags.in(f.screen.get()).text().c_str());
  const bool waits = !occ_value(invoice, vb::value::order, 1) && leaves_a_rest(purchase_orders, invoice);
  return (typed & ~told_here) | (waits ? flags::backordered : 0);
}

void store_links(const filing& f) {
  const vb_block& m = bill_of(f.notes);
  record_buffer *invoice = f.record.get(), *screen = f.screen.get();
  // A typed link goes before the usual one; if both are 0, nothing is stored for the line.
  const auto keep = [&](field at, int value, mlDMA if_none, int line) {
    const mlDMA link = at.in(screen).link(line);
    if (link || if_none) occ_put_value(invoice, value, line, link ? link : if_none);
  };
  for (int line = occ_count_values(screen, m.at.account); line > 0; --line)
    if (m.at.account.in(screen).link(line)) {
      keep(m.own.job_cost_account, vb::value::job_cost_account, m.job_cost_account.account, line);
      keep(m.own.job_sales_account, vb::value::job_sales_account, m.job_sales_account.account, line);
    }
  // There is no usual billing invoice, so only typed ones are kept. Screens without the prompt
  // have no lines here.
  for (int line = m.own.job_billing ? occ_count_values(screen, m.own.job_billing) : 0; line > 0; --line)
    keep(m.own.job_billing, vb::value::billing_invoice, 0, line);
}

// The order -------------------------------------------------------------------------------------------------

// By its other invoices that stand; 0: there is none.
std::uint16_t last_receipt_of(const filing& f, const record_buffer* order) {
  std::uint16_t last = 0;
  // This invoice is left out because its stored date may be outdated: receive_order adds the date
  // on the screen, and reopen_order wants the others alone.
  for (const mlDMA at : receipts_of(order))
    if (at != f.address)
      last =
          std::max(last, day_in(journal_of(read_of(order->database, T_VB, at).get()).get(), tj::fixed::date));
  return last;
}

void receive_order(const filing& f) {
  const int db = f.notes.database;
  const mlDMA address = occ_value(f.record.get(), vb::value::order, 1);
  // The former version counts only if it received the same order. Then deliver_order gets both
  // versions; for another order there is nothing earlier to set off.
  const bool again = address && occ_value(f.old_record.get(), vb::value::order, 1) == address;
  const record_buffer* before = again ? f.old_record.get() : nullptr;
  record_ptr order = lock_of(db, T_BQ, address);
  if (!order) {
    // The order can't be had any more, so what the former version says of its delivery is carried
    // over.
    if (before) keep_delivery(purchase_orders, f.record.get(), before);
    return;
  }
  // If the other invoices are of days 100 and 120 and this one is of day 110, the order keeps 120.
  put_fixed_int(order.get(), bq::fixed::last_receipt,
                std::max(bill_of(f.notes).at.date.in(f.screen.get()).day(), last_receipt_of(f, order.get())));
  const bool is_his = occ_value(order.get(), bq::value::vendor, 1) == vendor_in(f);
  deliver_order(purchase_orders, order.get(), f.record.get(), before, is_his);
  rcwrtd(db, order);
}

// An order that the invoice delivers again gets back in receive_order what that no longer brings.
void reopen_order(const filing& f, undo why) {
  const mlDMA address = occ_value(f.old_record.get(), vb::value::order, 1);
  if (why == undo::refile) {
    // The same order is still named, so receive_order settles the difference. If it is another
    // one, or none, the former order loses this delivery as if the invoice were removed.
    if (bill_of(f.notes).own.order.in(f.screen.get()).link() == address) return;
    why = undo::remove;
  }
  record_ptr order = lock_of(f.notes.database, T_BQ, address);
  if (!order) return;
  take_back_delivery(purchase_orders, order.get(), f.old_record.get(), why);
  if (why == undo::void_it) note_rest(purchase_orders, order.get(), f.record.get());
  // If no other invoice of the order stands, this becomes 0.
  put_fixed_int(order.get(), bq::fixed::last_receipt, last_receipt_of(f, order.get()));
  rcwrtd(f.notes.database, order);
}

}

// New serial numbers and lots come first, because a refusal there must leave the order untouched.
// The postings are made before keeps_billing, receive_goods and move_payments, which all need the
// entry, and post_bill follows when these are done with it.
bool store_invoice(filing& f) {
  const vb_block& m = bill_of(f.notes);
  record_buffer* invoice = f.record.get();
  const column amounts(f.screen.get(), m.at.amount);
  if (!name_new_marks(f)) return false;
  receive_order(f);
  entry e(f);
  // add_lines runs as an argument, so the lines are posted before freight and what is owed, and
  // their sum is known by then.
  store_paid(f, letters_of(f), flags::on_hold, add_foot(e, amounts, add_lines(e, amounts)));
  store_links(f);
  store_centres(f, m.own.centres, vb::value::centres);
  store_currency(f, figures_of(m), m.in_stored_currency, false);
  if (!keeps_billing(invoice, f.old_record.get(), &e.lines)) return false;
  if (!receive_goods(f, amounts, e)) return false;
  move_payments(f, vb::text::account_posting, e);
  const mlDMA journal = post_bill(f, e);
  // The last part behind an account is its job.
  list_on_jobs(f, f.screen.get(), m.at.account.behind(composite_account::parts - 1),
               job::value::purchase_invoices, true);
  // Billed costs are renewed only if the journal record was written.
  return journal && renew_billed_costs(f.notes.database, invoice, f.old_record.get());
}

// The goods of one that is filed again are seen to with the new version, which may have the same.
bool unpost_invoice(filing& f, undo why) {
  if (why != undo::refile && !may_take_back(f.old_record.get())) return false;
  // A voided invoice has already given its delivery back; without this test, removing it would do
  // so a second time.
  if (stored_version_stands(f)) reopen_order(f, why);
  if (why != undo::refile) {
    // The followers are set up from the stored goods while these are still in place, and follow
    // only after goods and costs have been taken back.
    cost_followers followers(f, goods_of_stored(f));
    take_goods_back(f);
    followers.start_anew();
    take_costs_back(f, why);
    if (!followers.follow()) return false;
  }
  if (why == undo::remove) release_payments(f);
  // A voided invoice stays on the lists of its jobs. One filed again leaves those of its old
  // journal, since its jobs may have changed, and store_invoice lists it anew.
  if (why != undo::void_it)
    list_on_jobs(f, f.journal.get(), tj::value::job, job::value::purchase_invoices, false);
  return true;
}
