// When a job turns out to be for another customer, he pays his own prices: in its estimate, and for goods and
// hours that it was charged. What somebody has typed stays, and so do invoices: whoever voids one bills the
// right prices next.
#include "alerts/alerts.h"
#include "job.h"
#include "modules/document/records.h"
#include "modules/document/typed.h"
#include "modules/selling/job_price.h"
#include "tables/jn.h"
#include "tables/timeticket.h"
#include "tables/tj.h"

namespace {

// Purchases are billed by what they cost, whoever the customer is.
struct priced_lines {
  // Tells where a kind of charge keeps its lines. The ints are field numbers: the item, the price
  // to bill, and a field that, when it isn't empty, marks the price as typed.
  charge_kind kind;
  table_slot table;
  int item, to_bill, typed;
};
constexpr priced_lines by_price[] = {
    {charge_kind::stock, T_JN, jn::value::item, jn::text::job_amount, jn::text::job_margin},
    {charge_kind::labour, T_TICKET, timeticket::value::labour_category, timeticket::text::job_charge,
     timeticket::text::charge_typed}};

void for_each_priced(const job_block& b, const record_buffer* job,
                     const std::function<void(const charging_document&, const priced_lines&)>& look) {
  // Passes on only charges whose kind is in by_price. Those of other kinds are skipped without a
  // word, so a new kind needs its row there to be priced.
  for_each_charging(b.database, job, [&](const charging_document& d) {
    const auto* own = std::ranges::find(by_price, d.kind, &priced_lines::kind);
    if (own != std::end(by_price)) look(d, *own);
  });
}

bool price_estimate_of(const job_block& b, mlDMA address, mlDMA owner_before) {
  record_ptr job = lock_of(b.database, T_JOB, address);
  // An estimate without prices has nothing to follow, and counts as done.
  if (!job || !occ_count(job.get(), job::text::unit_price)) return true;
  // The new customer is read from the record itself, so the job must have been filed with him
  // before this runs.
  price_estimate(b, job.get(), owner_before);
  return rcwrtd(b.database, job);
}

// The customer is taken from the journal of the invoice, not from the job, which may have the new
// one by now. Without a journal the answer is no.
bool is_billed_to(int db, const job_charge& charge, mlDMA customer) {
  const record_ptr journal = journal_of(read_of(db, T_INVOICE, charge.invoice).get());
  return journal && occ_value(journal.get(), tj::value::name, 1) == customer;
}

// was_billed: becomes true where an invoice has asked for the former customer's price, and the new one has
// another.
bool price_charges(const job_block& b, const charging_document& d, const priced_lines& own, mlDMA before,
                   mlDMA owner, bool& was_billed) {
  // With a former price of 1000, a charge of 1001 still counts as his price and is changed; one of
  // 1002 is taken for somebody's own and stays.
  constexpr amount by_dividing = 1;  // a cent, where overtime was split off the hours
  record_ptr r = lock_of(b.database, own.table, head_of(d.record.get())->address);
  bool is_other = false;
  for (const job_charge& charge : d.lines) {
    const record_ptr item = read_of(b.database, T_ITEM, occ_value(r.get(), own.item, charge.line));
    if (!item || !text_in(r.get(), own.typed, charge.line).empty()) continue;
    // The price is that of the day of the charge: the journal's date where there is a journal, or
    // else the date on the line of the ticket.
    const std::uint16_t day = d.journal ? day_in(d.journal.get(), tj::fixed::date)
                                        : day_in(r.get(), timeticket::text::date, charge.line);
    const auto price_for = [&](mlDMA customer) {
      // The quantity goes in without its sign, so a return is priced like a sale of as many.
      return job_price_of_all(b, item, customer, day, std::abs(charge.quantity));
    };
    if (std::abs(charge.worth - price_for(before)) > by_dividing) continue;
    const amount price = price_for(owner);
    // Charged 5000 and billed 5000, with a new price of 4500, this becomes true. Billed at 4800 it
    // does not, nor when both customers pay the same. What earlier lines have set is kept.
    was_billed |= charge.invoice && charge.billed == charge.worth && charge.worth != price;
    put_number_in(r.get(), own.to_bill, charge.line, price);
    is_other = true;
  }
  // A document in which no line was changed is not written, and that is a success.
  return !is_other || rcwrtd(b.database, r);
}
}

// Changes the record in memory only; whoever calls it writes it. The record must have its new
// owner already, while owner_before tells whose prices are to be replaced.
void price_estimate(const job_block& b, record_buffer* r, mlDMA owner_before) {
  const column prices(r, job::text::unit_price), quantities(r, job::text::quantity);
  for (int line = 1; line <= prices.lines(); ++line) {
    const record_ptr item = read_of(b.database, T_ITEM, occ_value(r, job::value::item, line));
    const amount quantity = quantities.quantity(line, quantity_one);
    const bool is_typed = tells_typed(text_in(r, job::text::estimate_typed, line), "UP");
    // If the former customer's usual price is 1200, a line at 1200 gets the new customer's. One at
    // 1150 was set by someone and stays, even without the mark that it was typed.
    if (item && !is_typed && prices.number(line) == usual_price(b, item, owner_before, quantity))
      put_number_in(r, job::text::unit_price, line, usual_price(b, item, owner_of(r), quantity));
  }
}

// Goes through the tree of this job and of each sub-job on the screen. The address is the key, so
// a job that is reached twice has one entry.
job_owners owners_in_tree(const job_block& b, record_handle screen) {
  std::vector<mlDMA> tops{b.doc_address};
  add_links(tops, screen, b.at.sub_job);
  job_owners owners;
  for (const mlDMA top : tops)
    for_each_in_tree(b.database, top,
                     [&](const record_buffer* job) { owners[head_of(job)->address] = owner_of(job); });
  return owners;
}

// Lists the documents with priced charges in jobs whose owner is not the one now on the screen.
// With no owner there it is empty.
std::vector<mlDMA> priced_for_owner(const job_block& b) {
  std::vector<mlDMA> documents;
  const mlDMA now = b.at.owner.link();
  if (!now) return documents;
  for (const auto& [address, owner] : owners_in_tree(b, 0))
    if (owner != now)
      for_each_priced(b, read_of(b.database, T_JOB, address).get(),
                      [&](const charging_document& d, const priced_lines&) {
                        documents.push_back(head_of(d.record.get())->address);
                      });
  return documents;
}

// Compares each job's owner with the one in the map, and prices the estimate and the charges where
// he has changed. False at the first job that fails.
bool price_for_owners(const filing& f, const job_owners& before) {
  const job_block& b = job_of(f.notes);
  bool was_billed = false;
  for (const auto& [address, had] : before) {
    // The job being filed has its new owner in f.record, but its charges are looked up through
    // f.old_record. Other jobs are read from the table for both.
    const bool is_own = address == f.address;
    const record_ptr other = is_own ? nullptr : read_of(b.database, T_JOB, address);
    const mlDMA owner = owner_of(is_own ? f.record.get() : other.get());
    if (!owner || owner == had) continue;
    // The job's own estimate has followed on the screen.
    bool done = is_own || price_estimate_of(b, address, had);
    const record_buffer* job = is_own ? f.old_record.get() : other.get();
    // Asked for charges of every kind, purchases too, since an invoice to the former customer
    // matters even where no price changes.
    for_each_charging(b.database, job, [&](const charging_document& d) {
      for (const job_charge& charge : d.lines) was_billed |= is_billed_to(b.database, charge, had);
    });
    for_each_priced(b, job, [&](const charging_document& d, const priced_lines& own) {
      // After a failure the remaining documents are passed over, as done is tested first.
      done = done && price_charges(b, d, own, had, owner, was_billed);
    });
    if (!done) return false;
  }
  // Told once, after all the jobs, however many invoices there were.
  if (was_billed)
    show_alert(alert::plain,
               "An invoice has billed this job to its former customer, or at his prices.\r"
               "To charge the new one, void that invoice and bill the job again.");
  return true;
}
