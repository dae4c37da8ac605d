// What an invoice must be to be filed or undone.
#include "alerts/alerts.h"
#include "jobcost/charges.h"
#include "modules/document/job_accounts.h"
#include "modules/document/payments.h"
#include "modules/document/stock_accounts.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "serials.h"
#include "tables/bq.h"
#include "tables/defaults.h"
#include "tables/job.h"
#include "tables/tj.h"

namespace {

// The vendor may have been changed since his order was taken.
bool order_is_his(const vb_block& m) {
  const mlDMA vendor = m.at.vendor.link(), taken = m.own.order.link();
  const record_ptr order = read_of(m.database, T_BQ, taken);
  // A filed bill passes again with the vendor and order it was stored with, whatever the order
  // says by now. Once either is changed on the screen, the order's own vendor decides.
  const bool as_stored =
      vendor_of(m.working_record) == vendor && occ_value(m.working_record, vb::value::order, 1) == taken;
  return !order || (m.doc_address && as_stored) || occ_value(order.get(), bq::value::vendor, 1) == vendor ||
         refuse_filing("Order does not belong to vendor", m.own.order);
}

// No amount goes into the books without an account.
bool accounts_given(const vb_block& m) {
  // A line whose amount is 0 needs no account. The first one that lacks it ends the check, and the
  // foot is looked at only when all lines have passed.
  const column amounts(0, m.at.amount);
  for (int line = 1; line <= amounts.lines(); ++line)
    if (amounts.number(line) && !m.at.account.link(line))
      return refuse_without_account(defaults::accounts::purchases, m.at.account, line);
  return foot_has_accounts(m);
}

// Whoever means to send goods back would get more of them. A discount may well be an item of its own.
bool goods_are_worth_something(const vb_block& m) {
  const column amounts(0, m.at.amount);
  // A bill that wasn't changed isn't asked about again.
  for (int line = 1; m.changed && line <= amounts.lines(); ++line) {
    // 3 pieces for -30.00 bring up the question; -3 pieces for -30.00 are a plain return and pass,
    // and so does an item that isn't kept in stock.
    if (amounts.number(line) >= 0 || line_quantity(m, line) <= 0) continue;
    const record_ptr item = read_of(m.database, T_ITEM, m.at.item.link(line));
    if (!item || !is_kept_in_stock(item.get())) continue;
    // The text must stay split after \xFE: a hex escape takes in every hex digit behind it, and
    // the "e" of "enter" is one.
    const std::string question = "Line " + std::to_string(line) +
                                 " brings goods for less than 0. To send them back,\xFE" +
                                 "enter a quantity below 0 - file anyway";
    // The answer for the first such line holds for the whole bill, as later lines aren't looked
    // at. After a no, the refusal has no text of its own.
    return ask_yes_no(message::caution, question.c_str()) || refuse_filing(nullptr, m.at.ordered, line);
  }
  return true;
}

bool stock_agrees(const vb_block& m) {
  const column amounts(0, m.at.amount);
  // The first line that misses the stock settles the matter by its answer; later lines and the
  // freight aren't looked at then.
  for (int line = 1; line <= amounts.lines(); ++line)
    if (const mlDMA item = m.at.item.link(line);
        amounts.number(line) && misses_stock(m, item, m.at.account, line, vb::text::line_posting))
      return may_miss_stock(item, m.at.account, line);
  const field freight = m.bill.freight_account;
  return !m.bill.freight.number() || !misses_stock(m, 0, freight, 1, vb::text::freight_posting) ||
         may_miss_stock(0, freight, 1);
}

// Jobs ------------------------------------------------------------------------------------------------------

// Goods go into the stock first; what else is bought for a job is its work in progress.
void book_to_job(const vb_block& m, const record_buffer* job, int line) {
  // With an item the line loses its job and keeps its account. Without one it keeps the job, and
  // its account gives way to that of work in progress, if there is one. The field is written only
  // when something differs.
  composite_account a = m.at.account.account(line);
  if (m.at.item.link(line))
    a.job = 0;
  else if (const mlDMA wip = m.uses_wip ? work_in_progress(m, job) : 0)
    a.account = wip;
  if (a != m.at.account.account(line)) m.at.account.put_account(a, line);
}

// Only lines are charged to jobs. What the stored version has posted so was asked about then.
bool freight_charges_no_job(const vb_block& m) {
  const field account = m.bill.freight_account;
  const mlDMA job = account.account(1).job;
  // The place of the freight's posting in the stored journal record, 0 if it has none. The job
  // found at that place is the one that was agreed to before.
  const int posted = posting_in(m.working_record, vb::text::freight_posting);
  const bool stood_so = m.doc_address && posted && occ_value(m.stored_tj, tj::value::job, posted) == job;
  if (!m.bill.freight.number() || !job || stood_so || m.memorize_key || current_pws()->script_mode)
    return true;
  return may_miss_job(job, account, 1, "Freight for a job needs a line of its own.");
}

// A job that was typed beside an item is left out when the bill is filed: goods come into the stock.
bool goods_charge_no_job(const vb_block& m) {
  if (m.memorize_key || current_pws()->script_mode) return true;
  // Only a line with both an item and a job counts, and the answer for the first one holds for the
  // bill. Memorized bills and scripts aren't asked.
  for (int line = 1, lines = last_line(m); line <= lines; ++line)
    if (const mlDMA job = m.at.item.link(line) ? m.at.account.account(line).job : 0)
      return may_miss_job(job, m.at.account, line,
                          is_kept_in_stock(read_of(m.database, T_ITEM, m.at.item.link(line)).get())
                              ? "Goods come into the stock first. What the job uses is entered\r"
                                "under Inventory Used on Jobs."
                              : "It will be when you take the item off its line.");
  return true;
}

// The order of the three steps matters. All jobs are checked before any account is changed, and
// goods_charge_no_job has to see the jobs beside items before book_to_job takes them out.
bool jobs_are_open(const vb_block& m) {
  const int lines = last_line(m);
  for (int line = 1; line <= lines; ++line) {
    const record_ptr job = read_of(m.database, T_JOB, m.at.account.account(line).job);
    if (!job || !(fixed_int(job.get(), job::fixed::flags) & (job::flags::voided | job::flags::closed)))
      continue;
    const std::string why = "Job " + text_in(job.get(), job::text::number) +
                            " is closed or voided. You can't file or change this purchase invoice";
    return refuse_filing(why.c_str(), m.at.account, line);
  }
  if (!goods_charge_no_job(m)) return false;
  for (int line = 1; line <= lines; ++line)
    if (const record_ptr job = read_of(m.database, T_JOB, m.at.account.account(line).job))
      book_to_job(m, job.get(), line);
  return true;
}

}

bool check_invoice(document_block& b) {
  vb_block& m = bill_of(b);
  if (!head_accepted(m, "Control number error") || !order_is_his(m)) return false;
  if (!may_be_for_cash(m)) return false;
  // jobs_are_open comes first because it rewrites accounts: a job's line without an account may
  // get that of work in progress, which accounts_given then finds. The chain ends at the first
  // refusal, so the user deals with one thing at a time.
  if (!jobs_are_open(m) || !accounts_given(m) || !goods_are_worth_something(m) || !stock_agrees(m) ||
      !freight_charges_no_job(m) || !serials_are_single(m) ||
      !may_leave_payments(m, vb::value::checks, m.at.vendor.link()))
    return false;
  if (!may_change_exported(m)) return false;
  calculate_totals(m);
  // What calculate_totals has put on the screen stays there even if this last check refuses.
  return !ck_required() || refuse_filing(nullptr);
}

bool may_undo_invoice(document_block& b) {
  return may_undo_paid(b, fixed_int(b.working_record, vb::fixed::flags) & vb::flags::paid_up, vb::fixed::paid,
                       vb::value::checks);
}

// The order is listed as it stands on the screen and as it was stored, since a correction may name
// another one. Nothing is sifted out here: when both are the same, it is in the list twice.
std::vector<mlDMA> linked_documents(const document_block& b) {
  std::vector<mlDMA> linked{bill_of(b).own.order.link(), occ_value(b.working_record, vb::value::order, 1)};
  for (int n = occ_count_values(b.working_record, vb::value::checks); n; --n)
    linked.push_back(occ_value(b.working_record, vb::value::checks, n));
  std::ranges::copy(invoices_billing(b.working_record), std::back_inserter(linked));
  std::ranges::copy(listing_jobs(bill_of(b), b.stored_tj, tj::value::job), std::back_inserter(linked));
  return linked;
}
