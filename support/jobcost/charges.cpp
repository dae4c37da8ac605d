// Charges as their documents have them.
#include <set>
#include <utility>

#include "alerts/alerts.h"
#include "billed_lines.h"
#include "bookkit/bookkit.h"
#include "bookkit/period.h"
#include "payroll/labour.h"
#include "postings/postings.h"
#include "pws.h"
#include "rightskit/rightskit.h"
#include "slotio/items.h"
#include "tables/defaults.h"
#include "tables/inventory.h"
#include "tables/jn.h"
#include "tables/job.h"
#include "tables/nv.h"
#include "tables/timeticket.h"
#include "tables/tj.h"
#include "tables/vb.h"

namespace {

amount posted(const charging_document& d, int posting) {
  return number_in(d.journal.get(), tj::text::amount, posting);
}

// What all of them have for a line of a job.
struct charge_fields {
  int to_bill, typed, sales_account, cost_account, invoice;  // two texts, and values
};

// Fills what the document alone can tell. The document's address, the billed amount and any share
// of the charge are put in later by for_each_charging. A line counts as priced when either text is
// there, so a typed "0" is a price and an empty one isn't.
job_charge read_line(const charging_document& d, int line, const charge_fields& from, amount cost) {
  const record_buffer* r = d.record.get();
  const amount quantity = quantity_charged(r, d.kind, line);
  return {.line = line,
          .quantity = quantity,
          .charged = quantity,
          .cost = cost,
          .booked = cost,
          .worth = number_in(r, from.to_bill, line),
          .to_bill = number_in(r, from.to_bill, line),
          .is_priced = !(text_in(r, from.to_bill, line) + text_in(r, from.typed, line)).empty(),
          .sales_account = occ_value(r, from.sales_account, line),
          .cost_account = occ_value(r, from.cost_account, line),
          .invoice = occ_value(r, from.invoice, line)};
}

// Without a job cost a line of a ticket costs what it pays, which the books have elsewhere.
void read_ticket(charging_document& d, mlDMA job) {
  using text = timeticket::text;
  using value = timeticket::value;
  constexpr charge_fields fields{text::job_charge, text::charge_typed, value::job_sales_account,
                                 value::job_cost_account, value::billing_invoice};
  const record_buffer* r = d.record.get();
  std::vector<wage_line> wages;
  for (int n = 1; n <= occ_count_values(r, value::job); ++n) {
    if (occ_value(r, value::job, n) != job) continue;
    d.lines.push_back(read_line(d, n, fields, number_in(r, text::job_cost, n)));
    if (d.lines.back().booked) continue;
    // The wages are worked out when the first line without a job cost needs them. They go by
    // place: line n takes wages[n - 1]. Just cost changes here; booked stays 0, because nothing
    // was posted to work in progress.
    if (wages.empty()) wages = lines_of_ticket(r);
    if (n <= std::ssize(wages)) d.lines.back().cost = wages[n - 1].pay();
  }
}

// Lines of a document whose posting lines name the job, each with that line.
std::vector<std::pair<int, int>> posted_for(const charging_document& d, int postings, mlDMA job) {
  std::vector<std::pair<int, int>> lines;
  for (int n = 1; n <= occ_count(d.record.get(), postings); ++n)
    if (const int posting = posting_in(d.record.get(), postings, n);
        posting && occ_value(d.journal.get(), tj::value::job, posting) == job)
      lines.emplace_back(n, posting);
  return lines;
}

void read_stock_entry(charging_document& d, mlDMA job) {
  using text = jn::text;
  using value = jn::value;
  constexpr charge_fields fields{text::job_amount, text::job_margin, value::job_sales_account,
                                 value::job_cost_account, value::billing_invoice};
  const record_buffer* r = d.record.get();
  // A voided entry leaves the document without lines, and for_each_charging passes over such a
  // one.
  if (fixed_int(r, jn::fixed::flags) & jn::flags::voided) return;
  // The posting credits the stock, so it is subtracted: -1200 posted and 100 of later cost make
  // 1300.
  for (const auto& [n, posting] : posted_for(d, text::line_posting, job))
    d.lines.push_back(read_line(d, n, fields, number_in(r, text::cost_since, n) - posted(d, posting)));
}

void read_purchase(charging_document& d, mlDMA job) {
  using text = vb::text;
  using value = vb::value;
  constexpr charge_fields fields{text::job_amount, text::job_margin, value::job_sales_account,
                                 value::job_cost_account, value::billing_invoice};
  const record_buffer* r = d.record.get();
  if (fixed_int(r, vb::fixed::flags) & vb::flags::voided) return;
  // A purchase debits the job itself, so its posting is the cost as it stands.
  for (const auto& [n, posting] : posted_for(d, text::line_posting, job))
    d.lines.push_back(read_line(d, n, fields, posted(d, posting)));
}

// One row for each kind of document that a job lists. The readers of stock entries and purchases
// find their lines through d.journal, which must be filled before read is called.
constexpr struct {
  charge_kind kind;
  int list;     // of the job
  int journal;  // value of the document; 0: it has none
  void (*read)(charging_document&, mlDMA job);
} sources[] = {
    {charge_kind::stock, job::value::entries, jn::value::journal, read_stock_entry},
    {charge_kind::purchase, job::value::purchase_invoices, vb::value::journal, read_purchase},
    {charge_kind::labour, job::value::time_tickets, 0, read_ticket},
};

// The accounts of work in progress --------------------------------------------------------------------------

// The ticket's entry has three posting lines for each line that costs a job something, the debit first.
composite_account labour_account(int db, const record_buffer* ticket, const job_charge& charge) {
  // An empty account means that there is nothing in progress to be relieved; the callers test its
  // account for that.
  if (!occ_value(ticket, timeticket::value::job, charge.line)) return {};
  const record_ptr entry(rcred(db, occ_value(ticket, timeticket::value::labour_entry, 1)));
  const record_ptr journal = entry ? journal_of(db, entry.get(), jn::value::journal) : nullptr;
  int posting = 1;
  for (int n = 1; n < charge.line; ++n)
    if (occ_value(ticket, timeticket::value::job, n) && number_in(ticket, timeticket::text::job_cost, n))
      posting += 3;
  // The position is merely counted, so the amount has to confirm it: a ticket that was changed
  // after its entry could point at a stranger's posting. charge.booked must therefore be filled in
  // by the caller.
  const bool is_there = !(fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided) &&
                        number_in(journal.get(), tj::text::amount, posting) == charge.booked;
  return is_there ? posted_account(journal.get(), posting) : composite_account{};
}

// Behind the lines that credit the stock stands one for each job that debits its work in progress.
composite_account stock_account(int db, const record_buffer* entry, const job_charge& charge) {
  const record_ptr journal = journal_of(db, entry, jn::value::journal);
  const composite_account taken =
      posted_account(journal.get(), posting_in(entry, jn::text::line_posting, charge.line));
  // The highest posting of the lines is where the credits end, whatever order the lines refer to
  // them in.
  int posting = 0;
  for (int n = occ_count(entry, jn::text::line_posting); n; --n)
    posting = std::max(posting, posting_in(entry, jn::text::line_posting, n));
  while (++posting <= occ_count(journal.get(), tj::text::amount)) {
    composite_account debited = posted_account(journal.get(), posting);
    // The stock's account is put in for the moment, so that the comparison is about the other
    // parts. The first posting that agrees in these is the one, and gets its own account back.
    const mlDMA account = std::exchange(debited.account, taken.account);
    if (debited != taken) continue;
    debited.account = account;
    return debited;
  }
  return {};
}

// No search is needed here: the line's own posting is the debit to the job.
composite_account purchase_account(int db, const record_buffer* invoice, const job_charge& charge) {
  return posted_account(journal_of(db, invoice, vb::value::journal).get(),
                        posting_in(invoice, vb::text::line_posting, charge.line));
}

composite_account account_in_progress(int db, charge_kind kind, const record_buffer* document,
                                      const job_charge& charge) {
  // Indexed by the value of charge_kind, so the order of the functions must follow that of its
  // members.
  constexpr composite_account (*accounts[])(int, const record_buffer*, const job_charge&) = {
      labour_account, stock_account, purchase_account};
  return accounts[static_cast<int>(kind)](db, document, charge);
}

// Billing ---------------------------------------------------------------------------------------------------

std::optional<amount> booked_in(int db, const record_buffer* document, int line) {
  // Nothing for a journal that is missing or voided, which is not the same as a cost of 0:
  // look_of_charge gives an empty text for the one and a figure for the other. A stock entry
  // credited with -1200 and with 100 of later cost gives 1300, as in read_stock_entry.
  const billing_fields fields = fields_of(document);
  if (!fields.journal) return number_in(document, fields.cost, line);
  const record_ptr journal = journal_of(db, document, fields.journal);
  if (!journal || fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided) return std::nullopt;
  return fields.sign * number_in(journal.get(), tj::text::amount, posting_in(document, fields.cost, line)) +
         (fields.cost_since ? number_in(document, fields.cost_since, line) : 0);
}

// The line of the invoice that bills the charge. 0: none.
int line_that_bills(int db, const record_buffer* invoice, const charge_line& charge) {
  std::vector<charge_line> billed = charges_on(invoice);
  if (billed.empty()) return 0;
  // The invoice remembers line numbers from when it was made. They are brought up to date first,
  // or a line that has moved wouldn't be found.
  follow_charges(db, head_of(invoice)->address, billed);
  const auto found = std::ranges::find(billed, charge);
  return found == billed.end() ? 0 : static_cast<int>(found - billed.begin()) + 1;
}

// Those whose charges the invoice has billed, and of a credit memo those of its sale.
std::set<mlDMA> jobs_charged_on(int db, const record_buffer* invoice) {
  // Goes from the bill to its documents, and from there to the lines that name the bill, so that a
  // job is taken from the line as it is now. The set of documents saves reading one twice that is
  // billed with several lines.
  std::set<mlDMA> jobs;
  const auto add = [&](const record_buffer* bill) {
    std::set<mlDMA> documents;
    for (const charge_line& charge : charges_on(bill)) documents.insert(charge.document);
    for (const mlDMA address : documents) {
      const record_ptr document(address ? rcred(db, address) : nullptr);
      if (!document) continue;
      const billing_fields fields = fields_of(document.get());
      const record_ptr journal = fields.journal ? journal_of(db, document.get(), fields.journal) : nullptr;
      const charged_lines lines{document.get(), fields, nullptr, journal.get()};
      for (const int line : lines_billed_by(document.get(), fields.invoice, head_of(bill)->address))
        jobs.insert(lines.job(line));
    }
  };
  add(invoice);
  for (int n = occ_count_values(invoice, nv::value::credited); n; --n)
    if (const record_ptr sale(rcred(db, occ_value(invoice, nv::value::credited, n))); sale) add(sale.get());
  return jobs;
}

// 0 also for an empty charge, which jobs_of_bill::of relies on for invoice lines that bill no
// document.
mlDMA job_charged(int db, const charge_line& charge) {
  const record_ptr document(charge.document ? rcred(db, charge.document) : nullptr);
  if (!document) return 0;
  const billing_fields fields = fields_of(document.get());
  const record_ptr journal = fields.journal ? journal_of(db, document.get(), fields.journal) : nullptr;
  return charged_lines{document.get(), fields, nullptr, journal.get()}.job(charge.line);
}

// The lines of the invoice that bill the document, in the order of the document's lines.
std::vector<int> lines_billing(const record_buffer* invoice, mlDMA document) {
  std::vector<std::pair<int, int>> billed;  // line of the document, as it was, and of the invoice
  int n = 0;
  for (const charge_line& charge : charges_on(invoice)) {
    ++n;
    if (charge.document == document) billed.emplace_back(charge.line, n);
  }
  std::ranges::sort(billed);
  std::vector<int> lines;
  for (const auto& [_, line] : billed) lines.push_back(line);
  return lines;
}

// An invoice and its entry, in which costs of lines change. A line's cost and its work in progress are posted
// alike, so that the entry balances whatever they are.
struct billing_invoice {
  // The invoice record belongs to the caller and must outlive this object, while the journal
  // record is held here. Callers test journal before they use anything else, as the methods write
  // into it.
  billing_invoice(int db, record_buffer* r)
      : db(db), invoice(r), journal(rcredl(db, occ_value(r, nv::value::journal, 1))) {}

  // The amounts become 0, but the postings stay in the journal, since taking them out would shift
  // the numbers that other lines refer to. Both sides of the cost go together, so the entry still
  // balances.
  void take_cost_off(int line) {
    for (const int postings : {nv::text::cost_posting, nv::text::stock_posting}) {
      if (const int posting = posting_in(invoice, postings, line))
        occ_put_text2(journal.get(), tj::text::amount, posting, "0");
      occ_put_text2(invoice, postings, line, "");
    }
    changed = true;
  }
  // Accounts stay where somebody has chosen them on the invoice. `former`: that of the charge.
  void put_sales_account(int line, mlDMA account, mlDMA former) {
    // The posting is compared with the account the charge had before. If it has another one,
    // somebody has put that on the invoice, and it stays. An account of 0 stands for the usual one
    // on either side of the comparison.
    if (account == former) return;
    const mlDMA now = own_or_usual(account, defaults::accounts::sales);
    const int posting = posting_in(invoice, nv::text::sales_posting, line);
    if (!posting || !now ||
        posted_account(journal.get(), posting).account != own_or_usual(former, defaults::accounts::sales))
      return;
    occ_put_value(journal.get(), tj::value::account, posting, now);
    changed = true;
  }
  // Sale and cost are looked at one by one: a posting whose job is no longer the former one is
  // left alone while the other still moves. The posting that relieves work in progress isn't
  // touched here.
  void put_job(int line, mlDMA job, mlDMA former) {
    for (const int postings : {nv::text::sales_posting, nv::text::cost_posting}) {
      const int posting = posting_in(invoice, postings, line);
      if (!posting || occ_value(journal.get(), tj::value::job, posting) != former) continue;
      occ_put_value(journal.get(), tj::value::job, posting, job);
      changed = true;
    }
  }
  // So do words. They are no figure, so a closed period is no reason to refuse the charge.
  void put_text(int line, const std::string& text, const std::string& former) {
    // The words on the invoice are replaced as long as they are still those of the document, apart
    // from blanks at the ends.
    const std::string billed = text_in(invoice, nv::text::description, line);  // " " for none
    if (text == former || trimmed(billed) != trimmed(former)) return;
    if (text.empty() || is_closed()) return;
    occ_put_text2(invoice, nv::text::description, line, text.c_str());
    reworded = true;
  }
  // An existing posting keeps its account unless it still has what the former cost account would
  // give; without a former one it keeps it in any case. A cost of 1300 puts 1300 there and -1300
  // on the account in progress, which may create either posting.
  void put_cost(int line, amount cost, const composite_account& in_progress, mlDMA cost_account,
                std::optional<mlDMA> former) {
    const int posting = posting_in(invoice, nv::text::cost_posting, line);
    const composite_account posted = posted_account(journal.get(), posting);
    const bool stays = posting && !(former && posted == with_centres_of_sale(line, *former));
    post(line, nv::text::cost_posting, cost, stays ? posted : with_centres_of_sale(line, cost_account));
    post(line, nv::text::stock_posting, -cost, in_progress);
  }
  // With no change to the entry, the invoice is written if it was reworded, whatever the period. A
  // change to the entry is refused with a message once the period is closed, and then neither
  // record is written.
  bool write() {
    if (!changed) return !reworded || rcwrt(db, invoice);
    if (is_closed()) {
      show_alert(alert::plain, ("Invoice " + text_in(invoice, nv::text::number) +
                                ", which has billed this to a job, is outside the current period.")
                                   .c_str());
      return false;
    }
    // A voided journal record is stored without posting it. The journal goes first and the invoice
    // follows if that went well, since the invoice refers to postings that may be new in it.
    const bool counts = !(fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided);
    return (counts ? tj_write(db, journal.get()) : rcwrt(db, journal.get()) != 0) && rcwrt(db, invoice);
  }

  int db;
  record_buffer* invoice;
  record_ptr journal;
  bool changed = false, reworded = false;  // the entry; the invoice alone

 private:
  bool is_closed() const {
    return is_closed_to_user(static_cast<std::uint16_t>(fixed_int(journal.get(), tj::fixed::date)));
  }
  // A line without a posting gets the next number at the end of the journal, which the invoice
  // then keeps. An existing one is rewritten where it stands.
  void post(int line, int postings, amount debit, const composite_account& account) {
    int posting = posting_in(invoice, postings, line);
    const bool is_new = !posting;
    if (is_new) {
      posting = occ_count(journal.get(), tj::text::amount) + 1;
      put_number_in(invoice, postings, line, posting);
    }
    const bool moves = is_new || posted_account(journal.get(), posting) != account;
    // Nothing differs, so changed stays as it is: filing a document again without news doesn't
    // fail because its invoice is in a closed period.
    if (!moves && number_in(journal.get(), tj::text::amount, posting) == debit) return;
    occ_put_text2(journal.get(), tj::text::amount, posting, std::to_string(debit).c_str());
    for (int n = 0; moves && n < account.parts; ++n)
      occ_put_value(journal.get(), tj::value::account + n, posting, account[n]);
    changed = true;
  }
  // The parts besides the account come from the line's sales posting, so that its cost is counted
  // in the same place as its sale.
  composite_account with_centres_of_sale(int line, mlDMA account) const {
    composite_account a = posted_account(journal.get(), posting_in(invoice, nv::text::sales_posting, line));
    a.account = own_or_usual(account, defaults::accounts::cost_of_sales);
    return a;
  }
  // 0 stands for no account of one's own; the defaults record then has the usual one at place
  // `usual`.
  mlDMA own_or_usual(mlDMA account, int usual) const {
    if (account) return account;
    return occ_value(record_ptr(rcone(db, defaults::record)).get(), defaults::value::accounts, usual);
  }
};

}

// Fills each charge in steps that build on one another: the journal, the lines of the job, the
// shares of the whole document, then what was billed. Shares need the document's other lines as
// well, even those of other jobs, since goods may have been moved between them.
void for_each_charging(int db, const record_buffer* job,
                       const std::function<void(const charging_document&)>& each) {
  if (!job) return;
  // Kept for the whole run, because documents of one job are often on the same invoice.
  billed_amounts billed{db};
  for (const auto& source : sources) {
    std::set<mlDMA> seen;
    for (int n = 1; n <= occ_count_values(job, source.list); ++n) {
      const mlDMA address = occ_value(job, source.list, n);
      // A job may list a document more than once; its lines must count once.
      if (!address || !seen.insert(address).second) continue;
      charging_document d{source.kind, record_ptr(rcred(db, address)), nullptr, {}};
      if (!d.record) continue;
      if (source.journal) d.journal = journal_of(db, d.record.get(), source.journal);
      source.read(d, head_of(job)->address);
      const billing_fields fields = fields_of(d.record.get());
      const charged_lines lines{d.record.get(), fields, nullptr, d.journal.get()};
      const std::map<int, amount> charged = divided_lines{lines}.charged();
      for (job_charge& line : d.lines) {
        // Has to come before billed.of, which finds the amounts of the invoice by this address.
        line.document = address;
        line.billed = billed.of(d.record.get(), line);
        const auto part = charged.find(line.line);
        const amount whole = lines.measure(line.line);
        // Lines that charged() doesn't list, or lists with all they have, keep quantity and price
        // as read.
        if (part == charged.end() || part->second == whole) continue;
        // With 60000 of 80000 to be charged, a price of 10000 becomes 7500. A whole of 0 doesn't
        // get to a division: it makes charged 0, and such a line is listed just when it has an
        // invoice, whose billed amount is taken below.
        line.charged = whole ? rounded_product(line.quantity, part->second, whole) : 0;
        line.to_bill = line.invoice ? line.billed : rounded_product(line.to_bill, part->second, whole);
      }
      if (!d.lines.empty()) each(d);
    }
  }
}

// A job comes before its sub-jobs, and each address is entered before its branch is followed, so a
// job that is its own descendant can't cause a loop. The 0 entered at the start passes over empty
// places in the lists. If a job can't be read, the branch under it isn't visited.
void for_each_in_tree(int db, mlDMA first, const std::function<void(const record_buffer*)>& each) {
  std::set<mlDMA> seen{0};
  const std::function<void(mlDMA)> visit = [&](mlDMA address) {
    if (!seen.insert(address).second) return;
    const record_ptr job(rcred(db, address));
    if (!job) return;
    each(job.get());
    for (int n = 1; n <= occ_count_values(job.get(), job::value::sub_jobs); ++n)
      visit(occ_value(job.get(), job::value::sub_jobs, n));
  };
  visit(first);
}

// Notes the job for add_invoices, which counts postings for the jobs noted here. So the jobs and
// documents must be added before the invoices are.
void charge_totals::add(const record_buffer* job) {
  jobs.insert(head_of(job)->address);
  for (int n = occ_count_values(job, job::value::invoices); n; --n)
    invoices.insert(occ_value(job, job::value::invoices, n));
}

// A sub-job may have been billed with the job above it, whose list names the invoice.
void charge_totals::add(const charging_document& d) {
  // Unbilled lines enter a 0 among the invoices, which add_invoices passes over.
  for (const job_charge& line : d.lines) {
    cost += line.cost;
    worth += line.worth;
    billed += line.billed;
    invoices.insert(line.invoice);
  }
}

// Keeps a pointer to the bill, which must outlive this object.
jobs_of_bill::jobs_of_bill(int in, const record_buffer* bill)
    : db(in), invoice(bill), made_from(occ_value(bill, nv::value::job, 1)) {}

// The job on the charged line comes first. Else the typed one counts if the bill was made from it
// or has charged it: on a bill made from job 10, a posting for 12 counts for 12 if a charge on it
// was for 12, and for 10 otherwise.
mlDMA jobs_of_bill::of(const charge_line& charge, mlDMA typed) {
  if (const mlDMA job = job_charged(db, charge)) return job;
  // Reads the documents behind the bill, so it waits until a typed job makes it necessary, and is
  // done once.
  if (typed && typed != made_from && !charged) charged = jobs_charged_on(db, invoice);
  return typed && (typed == made_from || charged->contains(typed)) ? typed : made_from;
}

// Adds what invoices have sold and what it cost beside the charges of documents. Those linked by
// `credited` are taken in, too, so that a credit and its sale are both counted.
void charge_totals::add_invoices(int db) {
  // A copy, because the loop runs over invoices while more are found. The set keeps one that is
  // reached twice from counting twice.
  std::set<mlDMA> all = invoices;
  for (const mlDMA address : invoices) {
    const record_ptr invoice(address ? rcred(db, address) : nullptr);
    for (int n = occ_count_values(invoice.get(), nv::value::credited); n; --n)
      all.insert(occ_value(invoice.get(), nv::value::credited, n));
  }
  for (const mlDMA address : all) {
    const record_ptr invoice(address ? rcred(db, address) : nullptr);
    if (!invoice || fixed_int(invoice.get(), nv::fixed::flags) & nv::flags::voided) continue;
    const record_ptr journal = journal_of(db, invoice.get(), nv::value::journal);
    jobs_of_bill of_bill(db, invoice.get());
    const auto posted = [&](int postings, int line) {
      const int posting = posting_in(invoice.get(), postings, line);
      // A line that bills a charge has been counted with its document already.
      if (!posting || occ_value(invoice.get(), nv::value::billed, line)) return amount{0};
      // The empty charge finds no document, so the job in the posting decides, or the job the bill
      // was made from.
      const mlDMA job = of_bill.of({}, occ_value(journal.get(), tj::value::job, posting));
      return jobs.contains(job) ? number_in(journal.get(), tj::text::amount, posting) : 0;
    };
    // Sales are credits: -5000 in the journal adds 5000 to what was billed. Costs are debits and
    // are added as they stand.
    for (int line = occ_count(invoice.get(), nv::text::sales_posting); line; --line)
      billed -= posted(nv::text::sales_posting, line);
    for (int line = occ_count(invoice.get(), nv::text::cost_posting); line; --line)
      cost += posted(nv::text::cost_posting, line);
  }
}

composite_account account_in_progress(int db, charge_kind kind, const job_charge& charge) {
  const record_ptr document(rcred(db, charge.document));
  return document ? account_in_progress(db, kind, document.get(), charge) : composite_account{};
}

// Lines that bill nothing are in the list, too, with document 0. So place n, from 0, is line n + 1
// of the invoice, which callers count on.
std::vector<charge_line> charges_on(const record_buffer* invoice) {
  std::vector<charge_line> charges;
  for (int n = 1; n <= occ_count_values(invoice, nv::value::billed); ++n)
    charges.push_back({occ_value(invoice, nv::value::billed, n),
                       static_cast<int>(number_in(invoice, nv::text::billed_line, n))});
  return charges;
}

void follow_charges(int db, mlDMA invoice, std::vector<charge_line>& charges) {
  std::map<mlDMA, std::vector<charge_line*>> by_document;
  for (charge_line& charge : charges) by_document[charge.document].push_back(&charge);
  for (auto& [address, known] : by_document) {
    const record_ptr document(rcred(db, address));
    if (!document) continue;
    const std::vector<int> now = lines_billed_by(document.get(), fields_of(document.get()).invoice, invoice);
    if (now.size() != known.size()) continue;
    // Pointers are sorted, not the charges, whose order is that of the invoice's lines.
    std::ranges::sort(known, {}, [](const charge_line* charge) { return charge->line; });
    for (std::size_t n = 0; n < now.size(); ++n) known[n]->line = now[n];
  }
}

bool bill_charges(int db, std::vector<charge_line> lines, mlDMA invoice, const char* date, bool again) {
  // Sorting brings the lines of a document together, so that it is read and written once. A line
  // named twice would otherwise be met as billed already, by this very invoice.
  std::ranges::sort(lines);
  lines.erase(std::ranges::unique(lines).begin(), lines.end());
  for (auto next = lines.begin(); next != lines.end();) {
    const mlDMA address = next->document;
    const record_ptr document(rcredl(db, address));
    if (!document) return false;
    const billing_fields fields = fields_of(document.get());
    const record_ptr journal = fields.journal ? journal_of(db, document.get(), fields.journal) : nullptr;
    const charged_lines all{document.get(), fields, nullptr, journal.get()};
    const divided_lines divided{all};
    // Worked out before the loop marks any line, as the shares depend on which lines have an
    // invoice.
    std::map<int, amount> charged = divided.charged();
    for (; next != lines.end() && next->document == address; ++next) {
      const int line = next->line;
      // Billed by an invoice already. The document is left unwritten, with the lines before this
      // one.
      if (occ_value(document.get(), fields.invoice, line)) return false;
      // When an invoice is filed again, a quantity recorded earlier is kept, since that is what
      // the customer was billed.
      if (!again || !divided.is_known(line)) {
        // A line without a share is billed whole. With 60000 of 80000 the text is "60000+", with
        // the full 80000 it is "80000": the sign is repeated once or not at all.
        const amount whole = all.measure(line), part = charged.try_emplace(line, whole).first->second;
        const std::string billed =
            std::to_string(part) + std::string(std::abs(part) < std::abs(whole), in_part);
        occ_put_text2(document.get(), fields.billed_quantity, line, billed.c_str());
      }
      occ_put_value(document.get(), fields.invoice, next->line, invoice);
      occ_put_text2(document.get(), fields.date, next->line, date);
    }
    if (!rcwrt(db, document.get())) return false;
  }
  return true;
}

void release_charges(int db, mlDMA address, mlDMA invoice) {
  const record_ptr document(rcredl(db, address));
  if (!document) return;
  const billing_fields fields = fields_of(document.get());
  bool changed = false;
  // Each pass sets a place it has found to 0, which ends the loop, so `invoice` must not be 0. The
  // recorded quantity stays: divided_lines needs it to tell what was billed before.
  while (const int line = occ_locate_value(document.get(), fields.invoice, invoice)) {
    occ_put_value(document.get(), fields.invoice, line, 0);
    occ_put_text2(document.get(), fields.date, line, "");
    changed = true;
  }
  if (changed) rcwrt(db, document.get());
}

// Older invoices name it in their journal record alone, as does whatever else is booked to a job.
mlDMA job_billed_with(const record_buffer* invoice) {
  if (const mlDMA own = occ_value(invoice, nv::value::job, 1)) return own;
  if (!invoice) return 0;
  const int db = invoice->database;
  const record_ptr journal(rcred(db, occ_value(invoice, nv::value::journal, 1)));
  for (int n = occ_count_values(journal.get(), tj::value::job); n; --n) {
    const mlDMA address = occ_value(journal.get(), tj::value::job, n);
    const record_ptr job(address ? rcred(db, address) : nullptr);
    // A job in the journal counts once its own list names the invoice, as other jobs may be posted
    // there, too.
    if (occ_locate_value(job.get(), job::value::invoices, head_of(invoice)->address)) return address;
  }
  return 0;
}

// The invoice forgets the line, too, and so doesn't take it back when it is filed again.
bool release_charge(int db, const charge_line& charge) {
  const record_ptr document(rcredl(db, charge.document));
  if (!document) return false;
  const billing_fields fields = fields_of(document.get());
  const record_ptr invoice(rcredl(db, occ_value(document.get(), fields.invoice, charge.line)));
  // The invoice is changed before the document. If it can't be, as in a closed period, the charge
  // stays billed on both. When no line of it is found to bill the charge, the document alone is
  // released.
  if (const int line = invoice ? line_that_bills(db, invoice.get(), charge) : 0) {
    billing_invoice i(db, invoice.get());
    if (!i.journal) return false;
    i.take_cost_off(line);
    occ_put_value(invoice.get(), nv::value::billed, line, 0);
    occ_put_text2(invoice.get(), nv::text::billed_line, line, "");
    if (!i.write()) return false;
  }
  occ_put_value(document.get(), fields.invoice, charge.line, 0);
  occ_put_text2(document.get(), fields.date, charge.line, "");
  return rcwrt(db, document.get());
}

std::string text_of_charge(const record_buffer* document, int line) {
  // The line's own text, else for labour the description of its category, else "Labor". Stock and
  // purchase lines without a text give an empty one.
  const billing_fields fields = fields_of(document);
  const std::string own = text_in(document, fields.text, line);
  if (!own.empty() || fields.kind != charge_kind::labour) return own;
  const mlDMA category = occ_value(document, timeticket::value::labour_category, line);
  const record_ptr item(category ? rcred(document->database, category) : nullptr);
  const std::string usual = text_in(item.get(), inventory::text::description);
  return usual.empty() ? "Labor" : usual;
}

std::vector<mlDMA> invoices_billing(const record_buffer* document) {
  std::set<mlDMA> all;
  const int invoices = document ? fields_of(document).invoice : 0;
  for (int line = invoices ? occ_count_values(document, invoices) : 0; line; --line)
    all.insert(occ_value(document, invoices, line));
  // Lines that aren't billed have entered a 0.
  all.erase(0);
  return {all.begin(), all.end()};
}

// As often as an invoice has billed lines of the document, the document names it: so their order tells which
// line of the invoice bills which.
bool renew_billed_costs(int db, const record_buffer* document, const record_buffer* before) {
  const billing_fields fields = fields_of(document);
  const mlDMA address = head_of(document)->address;
  for (const mlDMA at : invoices_billing(document)) {
    const record_ptr invoice(rcredl(db, at));
    if (!invoice) return false;
    const std::vector<int> billed = lines_billing(invoice.get(), address),
                           now = lines_billed_by(document, fields.invoice, at),
                           had = before ? lines_billed_by(before, fields.invoice, at) : std::vector<int>();
    billing_invoice i(db, invoice.get());
    if (!i.journal) return false;
    // Goes as far as both lists have a line; a place that one of them lacks can't be matched.
    for (std::size_t k = 0; k < std::min(now.size(), billed.size()); ++k) {
      // A voided or missing journal gives 0, which then goes to the invoice as the cost.
      const job_charge charge{.line = now[k], .booked = booked_in(db, document, now[k]).value_or(0)};
      const composite_account account = account_in_progress(db, fields.kind, document, charge);
      // Without a former line there is nothing to tell whether somebody has changed account or
      // words on the invoice, so these stay.
      if (k < had.size()) {
        i.put_sales_account(billed[k], occ_value(document, fields.sales_account, now[k]),
                            occ_value(before, fields.sales_account, had[k]));
        i.put_text(billed[k], text_of_charge(document, now[k]), text_of_charge(before, had[k]));
      }
      // With no account in progress there is nothing to credit, so the cost comes off instead of
      // being posted on one side.
      if (account.account)
        i.put_cost(
            billed[k], charge.booked, account, occ_value(document, fields.cost_account, now[k]),
            k < had.size() ? std::optional(occ_value(before, fields.cost_account, had[k])) : std::nullopt);
      else
        i.take_cost_off(billed[k]);
    }
    if (!i.write()) return false;
  }
  return true;
}

// Both must be the same kind of document, as the fields of `now` are used to read either. A line
// that has no job now isn't reported.
std::vector<moved_line> lines_for_other_jobs(const charged_lines& now, const charged_lines& before) {
  std::vector<moved_line> moved;
  for (const mlDMA invoice : invoices_billing(now.document)) {
    const std::vector<int> lines = lines_billed_by(now.document, now.fields.invoice, invoice),
                           had = lines_billed_by(before.document, now.fields.invoice, invoice);
    for (std::size_t k = 0; k < std::min(lines.size(), had.size()); ++k)
      if (const mlDMA job = now.job(lines[k]); job && job != before.job(had[k]))
        moved.push_back({invoice, k, lines[k], had[k]});
  }
  return moved;
}

bool renew_billed_jobs(const charged_lines& now, const charged_lines& before) {
  const int db = now.document->database;
  for (const moved_line& moved : lines_for_other_jobs(now, before)) {
    // Read anew for each moved line, so that a second one on the same invoice builds on what was
    // written for the first.
    const record_ptr invoice(rcredl(db, moved.invoice));
    if (!invoice) return false;
    billing_invoice i(db, invoice.get());
    if (!i.journal) return false;
    const std::vector<int> billed = lines_billing(invoice.get(), head_of(before.document)->address);
    if (moved.place < billed.size())
      i.put_job(billed[moved.place], now.job(moved.line), before.job(moved.former_line));
    if (!i.write()) return false;
  }
  return true;
}

// Empty unless there are both a cost and an account to take it from.
cost_in_progress cost_of_charge(int db, const charge_line& line) {
  const record_ptr document(rcred(db, line.document));
  if (!document) return {};
  const job_charge charge{.line = line.line, .booked = booked_in(db, document.get(), line.line).value_or(0)};
  const composite_account account =
      account_in_progress(db, fields_of(document.get()).kind, document.get(), charge);
  return charge.booked && account.account ? cost_in_progress{charge.booked, account} : cost_in_progress{};
}

// A text to compare with a later one: quantity, cost and words, and the billed amounts where they
// differ from what the line has. Empty when the document can't be read or its journal is missing
// or voided.
std::string look_of_charge(int db, const charge_line& charge) {
  const record_ptr document(rcred(db, charge.document));
  const std::optional<amount> cost = document ? booked_in(db, document.get(), charge.line) : std::nullopt;
  if (!cost) return "";
  const billing_fields fields = fields_of(document.get());
  const record_ptr journal = fields.journal ? journal_of(db, document.get(), fields.journal) : nullptr;
  const charged_lines lines{document.get(), fields, nullptr, journal.get()};
  const std::string look = text_in(document.get(), fields.quantity, charge.line) + ' ' +
                           std::to_string(*cost) + ' ' + text_in(document.get(), fields.text, charge.line);
  const divided_lines divided{lines};
  const amount billed = divided.billed(charge.line), own = lines.measure(charge.line);
  if (billed == own) return look;
  // Somebody else may bill meanwhile what the line has no longer.
  amount by_others = 0;
  const mlDMA biller = occ_value(document.get(), fields.invoice, charge.line);
  // Runs when more was billed than the line has now. With 80000 billed, 60000 left and 20000 of
  // the same goods on another invoice, the text ends in "80000 20000". Lines on the same invoice,
  // and unbilled ones, don't count.
  for (int line = std::abs(billed) > std::abs(own) ? divided.last() : 0; line; --line)
    if (const mlDMA invoice = occ_value(document.get(), fields.invoice, line);
        invoice && invoice != biller && divided.of(line) == divided.of(charge.line))
      by_others += divided.billed(line);
  return look + ' ' + std::to_string(billed) + ' ' + std::to_string(by_others);
}
