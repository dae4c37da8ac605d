// Charges as their documents have them.
#include "charges.h"

#include <map>
#include <set>
#include <utility>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "bookkit/period.h"
#include "get/common.h"
#include "payroll/labour.h"
#include "postings/postings.h"
#include "rightskit/rightskit.h"
#include "tables/defaults.h"
#include "tables/jn.h"
#include "tables/job.h"
#include "tables/nv.h"
#include "tables/timeticket.h"
#include "tables/tj.h"
#include "tables/vb.h"

namespace {

constexpr amount per_hundredth = quantity_one / money_one;  // hours are kept in hundredths

int posting_of(const record_buffer* r, int postings, int line) {
  return static_cast<int>(number_in(r, postings, line));
}

amount posted(const charging_document& d, int posting) {
  return number_in(d.journal.get(), tj::text::amount, posting);
}

// With 4 decimals, as invoices have it.
amount quantity_charged(const record_buffer* r, charge_kind kind, int line) {
  switch (kind) {
    case charge_kind::labour: return number_in(r, timeticket::text::hours, line) * per_hundredth;
    case charge_kind::stock: return -number_in(r, jn::text::quantity, line);
    default: return get::decimal_quantity(occ_text(r, vb::text::received, line));
  }
}

// What all of them have for a line of a job.
struct charge_fields {
  int to_bill, sales_account, cost_account, invoice;  // a text, and values
};

job_charge read_line(const charging_document& d, int line, const charge_fields& from, amount cost) {
  const record_buffer* r = d.record.get();
  const amount quantity = quantity_charged(r, d.kind, line);
  return {.line = line,
          .quantity = quantity,
          .charged = quantity,
          .cost = cost,
          .booked = cost,
          .to_bill = number_in(r, from.to_bill, line),
          .sales_account = occ_value(r, from.sales_account, line),
          .cost_account = occ_value(r, from.cost_account, line),
          .invoice = occ_value(r, from.invoice, line)};
}

// Without a job cost a line of a ticket costs what it pays, which the books have elsewhere.
void read_ticket(charging_document& d, mlDMA job) {
  using text = timeticket::text;
  using value = timeticket::value;
  constexpr charge_fields fields{text::job_charge, value::job_sales_account, value::job_cost_account,
                                 value::billing_invoice};
  const record_buffer* r = d.record.get();
  std::vector<wage_line> wages;
  for (int n = 1; n <= occ_count_values(r, value::job); ++n) {
    if (occ_value(r, value::job, n) != job) continue;
    d.lines.push_back(read_line(d, n, fields, number_in(r, text::job_cost, n)));
    if (d.lines.back().booked) continue;
    if (wages.empty()) wages = lines_of_ticket(r);
    if (n <= std::ssize(wages)) d.lines.back().cost = wages[n - 1].pay();
  }
}

// Lines of a document whose posting lines name the job, each with that line.
std::vector<std::pair<int, int>> posted_for(const charging_document& d, int postings, mlDMA job) {
  std::vector<std::pair<int, int>> lines;
  for (int n = 1; n <= occ_count(d.record.get(), postings); ++n)
    if (const int posting = posting_of(d.record.get(), postings, n);
        posting && occ_value(d.journal.get(), tj::value::job, posting) == job)
      lines.emplace_back(n, posting);
  return lines;
}

void read_stock_entry(charging_document& d, mlDMA job) {
  using text = jn::text;
  using value = jn::value;
  constexpr charge_fields fields{text::job_amount, value::job_sales_account, value::job_cost_account,
                                 value::billing_invoice};
  const record_buffer* r = d.record.get();
  if (fixed_int(r, jn::fixed::flags) & jn::flags::voided) return;
  for (const auto& [n, posting] : posted_for(d, text::line_posting, job))
    d.lines.push_back(read_line(d, n, fields, -posted(d, posting)));
}

void read_purchase(charging_document& d, mlDMA job) {
  using text = vb::text;
  using value = vb::value;
  constexpr charge_fields fields{text::job_amount, value::job_sales_account, value::job_cost_account,
                                 value::billing_invoice};
  const record_buffer* r = d.record.get();
  if (fixed_int(r, vb::fixed::flags) & vb::flags::voided) return;
  for (const auto& [n, posting] : posted_for(d, text::line_posting, job))
    d.lines.push_back(read_line(d, n, fields, posted(d, posting)));
}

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

// The accounts of work in progress
// ---------------------------------------------------------------------------

composite_account account_in(const record_buffer* journal, int posting) {
  constexpr mlDMA mark = 1;  // of an account that was chosen by hand
  composite_account a;
  for (int n = 0; n < a.parts; ++n) a[n] = occ_value(journal, tj::value::account + n, posting);
  a.account &= ~mark;
  return a;
}

record_ptr journal_of(int db, const record_buffer* r, int journal) {
  return record_ptr(rcred(db, occ_value(r, journal, 1)));
}

// The ticket's entry has three posting lines for each line that costs a job something, the debit first.
composite_account labour_account(int db, const record_buffer* ticket, const job_charge& charge) {
  if (!occ_value(ticket, timeticket::value::job, charge.line)) return {};
  const record_ptr entry(rcred(db, occ_value(ticket, timeticket::value::labour_entry, 1)));
  const record_ptr journal = entry ? journal_of(db, entry.get(), jn::value::journal) : nullptr;
  int posting = 1;
  for (int n = 1; n < charge.line; ++n)
    if (occ_value(ticket, timeticket::value::job, n) && number_in(ticket, timeticket::text::job_cost, n))
      posting += 3;
  const bool is_there = !(fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided) &&
                        number_in(journal.get(), tj::text::amount, posting) == charge.booked;
  return is_there ? account_in(journal.get(), posting) : composite_account{};
}

// Behind the lines that credit the stock stands one for each job that debits its work in progress.
composite_account stock_account(int db, const record_buffer* entry, const job_charge& charge) {
  const record_ptr journal = journal_of(db, entry, jn::value::journal);
  const composite_account taken =
      account_in(journal.get(), posting_of(entry, jn::text::line_posting, charge.line));
  int posting = 0;
  for (int n = occ_count(entry, jn::text::line_posting); n; --n)
    posting = std::max(posting, posting_of(entry, jn::text::line_posting, n));
  while (++posting <= occ_count(journal.get(), tj::text::amount)) {
    composite_account debited = account_in(journal.get(), posting);
    const mlDMA account = std::exchange(debited.account, taken.account);
    if (debited != taken) continue;
    debited.account = account;
    return debited;
  }
  return {};
}

composite_account purchase_account(int db, const record_buffer* invoice, const job_charge& charge) {
  return account_in(journal_of(db, invoice, vb::value::journal).get(),
                    posting_of(invoice, vb::text::line_posting, charge.line));
}

composite_account account_in_progress(int db, charge_kind kind, const record_buffer* document,
                                      const job_charge& charge) {
  constexpr composite_account (*accounts[])(int, const record_buffer*, const job_charge&) = {
      labour_account, stock_account, purchase_account};
  return accounts[static_cast<int>(kind)](db, document, charge);
}

// Billing ---------------------------------------------------------------------------------------------------

struct billing_fields {
  charge_kind kind;
  int invoice, cost_account;  // values of each line
  int date;                   // a text of each line
  int text, quantity, cost;   // with a journal record, `cost` is the line's posting there
  int to_bill, margin;        // the second tells how that follows from the cost
  int billed_quantity;
  int item, journal;  // values; 0: there is none
  int sign = 1;       // of that posting: a stock entry has credited the stock
};
billing_fields fields_of(const record_buffer* document) {
  if (record_is_kind(0, document, timeticket::table))
    return {charge_kind::labour,
            timeticket::value::billing_invoice,
            timeticket::value::job_cost_account,
            timeticket::text::job_billing,
            timeticket::text::description,
            timeticket::text::hours,
            timeticket::text::job_cost,
            timeticket::text::job_charge,
            0,
            timeticket::text::billed_quantity,
            0,
            0};
  if (record_is_kind(0, document, jn::table))
    return {charge_kind::stock,
            jn::value::billing_invoice,
            jn::value::job_cost_account,
            jn::text::job_billing,
            jn::text::description,
            jn::text::quantity,
            jn::text::line_posting,
            jn::text::job_amount,
            jn::text::job_margin,
            jn::text::billed_quantity,
            jn::value::item,
            jn::value::journal,
            -1};
  return {charge_kind::purchase,
          vb::value::billing_invoice,
          vb::value::job_cost_account,
          vb::text::job_billing,
          vb::text::description,
          vb::text::received,
          vb::text::line_posting,
          vb::text::job_amount,
          vb::text::job_margin,
          vb::text::billed_quantity,
          vb::value::item,
          vb::value::journal};
}

std::optional<amount> booked_in(int db, const record_buffer* document, int line) {
  const billing_fields fields = fields_of(document);
  if (!fields.journal) return number_in(document, fields.cost, line);
  const record_ptr journal = journal_of(db, document, fields.journal);
  if (!journal || fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided) return std::nullopt;
  return fields.sign * number_in(journal.get(), tj::text::amount, posting_of(document, fields.cost, line));
}

// The job may be deleted by now: then it can't be un-billed there, and its invoice is all that leads on.
bool refuse_billed(const record_buffer* document) {
  const std::vector<mlDMA> invoices = invoices_billing(document);
  const record_ptr only(invoices.size() == 1 ? rcred(document->database, invoices.front()) : nullptr);
  const std::string which =
      only ? "Sales invoice " + text_in(only.get(), nv::text::number) : "A sales invoice";
  show_alert(alert::plain,
             (which + " has billed this to a job. Un-bill it first, or void the invoice.").c_str());
  return false;
}

// The line of the invoice that bills the charge. 0: none.
int line_that_bills(int db, const record_buffer* invoice, const charge_line& charge) {
  std::vector<charge_line> billed = charges_on(invoice);
  if (billed.empty()) return 0;
  follow_charges(db, head_of(invoice)->address, billed);
  const auto found = std::ranges::find(billed, charge);
  return found == billed.end() ? 0 : static_cast<int>(found - billed.begin()) + 1;
}

bool is_closed_to_user(std::uint16_t day) {
  std::uint16_t last = 0;
  const bool is_open = day >= current_period(&last) && (!last || day <= last);
  if (is_open || !period_is_locked()) return false;
  const flag_scope quiet(current_pws(), flag::quiet);
  return !user_has_right(area::ledger, right_to::periods, may::special);
}

// An invoice and its entry, in which costs of lines change. A line's cost and its work in progress are posted
// alike, so that the entry balances whatever they are.
struct billing_invoice {
  billing_invoice(int db, record_buffer* r)
      : db(db), invoice(r), journal(rcredl(db, occ_value(r, nv::value::journal, 1))) {}

  void take_cost_off(int line) {
    for (const int postings : {nv::text::cost_posting, nv::text::stock_posting}) {
      if (const int posting = posting_of(invoice, postings, line))
        occ_put_text2(journal.get(), tj::text::amount, posting, "0");
      occ_put_text2(invoice, postings, line, "");
    }
    changed = true;
  }
  void put_cost(int line, amount cost, const composite_account& in_progress, mlDMA cost_account) {
    post(line, nv::text::cost_posting, cost, with_centres_of_sale(line, cost_account));
    post(line, nv::text::stock_posting, -cost, in_progress);
  }
  bool write() {
    if (!changed) return true;
    if (is_closed_to_user(static_cast<std::uint16_t>(fixed_int(journal.get(), tj::fixed::date)))) {
      show_alert(alert::plain, ("Invoice " + text_in(invoice, nv::text::number) +
                                ", which has billed this to a job, is outside the current period.")
                                   .c_str());
      return false;
    }
    const bool counts = !(fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided);
    return (counts ? tj_write(db, journal.get()) : rcwrt(db, journal.get()) != 0) && rcwrt(db, invoice);
  }

  int db;
  record_buffer* invoice;
  record_ptr journal;
  bool changed = false;

 private:
  // The account of the cost that is posted already may have been chosen on the invoice: it stays.
  void post(int line, int postings, amount debit, const composite_account& account) {
    int posting = posting_of(invoice, postings, line);
    const bool is_new = !posting, is_cost = postings == nv::text::cost_posting;
    if (is_new) {
      posting = occ_count(journal.get(), tj::text::amount) + 1;
      put_number_in(invoice, postings, line, posting);
    }
    const bool moves = is_new || (!is_cost && account_in(journal.get(), posting) != account);
    if (!moves && number_in(journal.get(), tj::text::amount, posting) == debit) return;
    occ_put_text2(journal.get(), tj::text::amount, posting, std::to_string(debit).c_str());
    for (int n = 0; moves && n < account.parts; ++n)
      occ_put_value(journal.get(), tj::value::account + n, posting, account[n]);
    changed = true;
  }
  composite_account with_centres_of_sale(int line, mlDMA account) const {
    composite_account a = account_in(journal.get(), posting_of(invoice, nv::text::sales_posting, line));
    a.account = account ? account
                        : occ_value(record_ptr(rcone(db, defaults::record)).get(), defaults::value::accounts,
                                    defaults::accounts::cost_of_sales);
    return a;
  }
};

// Divided lines ---------------------------------------------------------------------------------------------

// What the lines of a document are for, and what they cost: the journal record tells it, or what will be
// posted there.
struct charged_lines {
  const record_buffer* document;
  const billing_fields& fields;
  const std::vector<posting_line>* postings;
  const record_buffer* journal;

  mlDMA job(int line) const {
    if (!fields.journal) return occ_value(document, timeticket::value::job, line);
    const int posting = posting_of(document, fields.cost, line);
    if (!postings) return posting ? occ_value(journal, tj::value::job, posting) : 0;
    return posting && posting <= std::ssize(*postings) ? (*postings)[posting - 1].job : 0;
  }
  amount cost(int line) const {
    const int posting = posting_of(document, fields.cost, line);
    if (!posting) return 0;
    if (!postings) return fields.sign * number_in(journal, tj::text::amount, posting);
    return posting <= std::ssize(*postings) ? fields.sign * (*postings)[posting - 1].amount : 0;
  }
  amount quantity(int line) const { return quantity_charged(document, fields.kind, line); }
  // A job is charged for hours, and for goods from stock by the piece. What was bought for it, or has no
  // item, is charged by its cost: two halves of a vendor's bill are one piece each.
  bool has_pieces(int line) const {
    return fields.kind == charge_kind::labour || (fields.kind == charge_kind::stock && item(line));
  }
  mlDMA item(int line) const { return fields.item ? occ_value(document, fields.item, line) : 0; }
  amount measure(int line) const { return has_pieces(line) ? quantity(line) : cost(line); }
};

// Hours and goods that were billed may get a line of their own later: some are paid otherwise, or were for
// something else. A job is charged for each hour, each piece of an item, and each cent of a purchase, once.
// So what the billed lines have got from one whose invoice is void, that one is charged for beside its own.
struct goods {
  mlDMA job, item;
  bool goes_back;
  auto operator<=>(const goods&) const = default;
};

constexpr char in_part = '+';  // behind what was billed with a line that had more: another bill has the rest

struct divided_lines {
  const charged_lines& lines;
  const record_buffer* r = lines.document;
  const billing_fields& fields = lines.fields;

  int last() const {
    return std::max(occ_count_values(r, fields.invoice), occ_count(r, fields.billed_quantity));
  }
  bool is_known(int line) const { return text_length(occ_text(r, fields.billed_quantity, line)); }
  bool was_billed_in_part(int line) const {
    return text_in(r, fields.billed_quantity, line).ends_with(in_part);
  }
  amount billed(int line) const {
    return is_known(line) ? number_in(r, fields.billed_quantity, line) : lines.measure(line);
  }
  goods of(int line) const {
    const amount own = lines.measure(line);
    return {lines.job(line), lines.has_pieces(line) ? lines.item(line) : 0, (own ? own : billed(line)) < 0};
  }
  // How much of each known line is charged, by an invoice or the next one.
  std::map<int, amount> charged() const {
    std::map<goods, amount> left;
    std::map<int, amount> all;
    for (int line = last(); line; --line) {
      if (!is_known(line) || !occ_value(r, fields.invoice, line)) continue;
      all[line] = billed(line);
      left[of(line)] += std::abs(billed(line)) - std::abs(lines.measure(line));
    }
    for (int line = 1; line <= last(); ++line) {
      if (!is_known(line) || occ_value(r, fields.invoice, line)) continue;
      const amount own = lines.measure(line);
      if (!own) continue;
      const bool was_whole =  // by an invoice that is void now
          !was_billed_in_part(line) && std::abs(billed(line)) >= std::abs(own);
      amount free = std::min(left[of(line)], was_whole ? 0 : std::abs(own));
      left[of(line)] -= free;
      constexpr amount rounded = 2;  // cents, where a price was divided
      if (free && !lines.has_pieces(line) && std::abs(std::abs(own) - free) <= rounded) free = std::abs(own);
      all[line] = own < 0 ? own + free : own - free;
    }
    return all;
  }
};

// Lines of a document that the invoice has billed, in their order.
std::vector<int> lines_billed_by(const record_buffer* document, int invoices, mlDMA invoice) {
  std::vector<int> lines;
  for (int line = 1; line <= occ_count_values(document, invoices); ++line)
    if (occ_value(document, invoices, line) == invoice) lines.push_back(line);
  return lines;
}

// What the customer was charged for a line is told by its invoice: the line may have changed since, and the
// invoice, too. Each invoice is read once.
struct billed_amounts {
  int db;
  std::map<mlDMA, std::map<mlDMA, std::vector<amount>>> by_invoice = {};  // by document, in its lines' order

  std::map<mlDMA, std::vector<amount>>& on(mlDMA address) {
    const auto [known, is_new] = by_invoice.try_emplace(address);
    if (!is_new) return known->second;
    const record_ptr invoice(rcred(db, address)),
        journal = invoice ? journal_of(db, invoice.get(), nv::value::journal) : nullptr;
    std::vector<std::pair<charge_line, int>> lines;
    int n = 0;
    for (const charge_line& charge : charges_on(invoice.get())) lines.emplace_back(charge, ++n);
    std::ranges::sort(lines);
    for (const auto& [charge, line] : lines) {
      const int posting = posting_of(invoice.get(), nv::text::sales_posting, line);
      known->second[charge.document].push_back(posting ? -number_in(journal.get(), tj::text::amount, posting)
                                                       : 0);
    }
    return known->second;
  }
  amount of(const record_buffer* document, const job_charge& charge) {
    if (!charge.invoice) return 0;
    const std::vector<int> lines = lines_billed_by(document, fields_of(document).invoice, charge.invoice);
    const std::vector<amount>& amounts = on(charge.invoice)[charge.document];
    const auto at = std::ranges::find(lines, charge.line) - lines.begin();
    return amounts.size() == lines.size() ? amounts[at] : charge.to_bill;
  }
};

}

void for_each_charging(int db, const record_buffer* job,
                       const std::function<void(const charging_document&)>& each) {
  if (!job) return;
  billed_amounts billed{db};
  for (const auto& source : sources) {
    std::set<mlDMA> seen;
    for (int n = 1; n <= occ_count_values(job, source.list); ++n) {
      const mlDMA address = occ_value(job, source.list, n);
      if (!address || !seen.insert(address).second) continue;
      charging_document d{source.kind, record_ptr(rcred(db, address)), nullptr, {}};
      if (!d.record) continue;
      if (source.journal) d.journal = journal_of(db, d.record.get(), source.journal);
      source.read(d, head_of(job)->address);
      const billing_fields fields = fields_of(d.record.get());
      const charged_lines lines{d.record.get(), fields, nullptr, d.journal.get()};
      const std::map<int, amount> charged = divided_lines{lines}.charged();
      for (job_charge& line : d.lines) {
        line.document = address;
        line.billed = billed.of(d.record.get(), line);
        const auto part = charged.find(line.line);
        const amount whole = lines.measure(line.line);
        if (part == charged.end() || part->second == whole) continue;
        line.charged = whole ? rounded_product(line.quantity, part->second, whole) : 0;
        line.to_bill = line.invoice ? line.billed : rounded_product(line.to_bill, part->second, whole);
      }
      if (!d.lines.empty()) each(d);
    }
  }
}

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

void charge_totals::add(const charging_document& d) {
  for (const job_charge& line : d.lines) {
    cost += line.cost;
    to_bill += line.to_bill;
    billed += line.billed;
  }
}

composite_account account_in_progress(int db, charge_kind kind, const job_charge& charge) {
  const record_ptr document(rcred(db, charge.document));
  return document ? account_in_progress(db, kind, document.get(), charge) : composite_account{};
}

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
    std::ranges::sort(known, {}, [](const charge_line* charge) { return charge->line; });
    for (std::size_t n = 0; n < now.size(); ++n) known[n]->line = now[n];
  }
}

bool bill_charges(int db, std::vector<charge_line> lines, mlDMA invoice, const char* date, bool again) {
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
    std::map<int, amount> charged = divided.charged();
    for (; next != lines.end() && next->document == address; ++next) {
      const int line = next->line;
      if (occ_value(document.get(), fields.invoice, line)) return false;
      if (!again || !divided.is_known(line)) {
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
  while (const int line = occ_locate_value(document.get(), fields.invoice, invoice)) {
    occ_put_value(document.get(), fields.invoice, line, 0);
    occ_put_text2(document.get(), fields.date, line, "");
    changed = true;
  }
  if (changed) rcwrt(db, document.get());
}

// The invoice forgets the line, too, and so doesn't take it back when it is filed again.
bool release_charge(int db, const charge_line& charge) {
  const record_ptr document(rcredl(db, charge.document));
  if (!document) return false;
  const billing_fields fields = fields_of(document.get());
  const record_ptr invoice(rcredl(db, occ_value(document.get(), fields.invoice, charge.line)));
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

std::vector<mlDMA> invoices_billing(const record_buffer* document) {
  std::set<mlDMA> all;
  const int invoices = document ? fields_of(document).invoice : 0;
  for (int line = invoices ? occ_count_values(document, invoices) : 0; line; --line)
    all.insert(occ_value(document, invoices, line));
  all.erase(0);
  return {all.begin(), all.end()};
}

// As often as an invoice has billed lines of the document, the document names it: so their order tells which
// line of the invoice bills which.
bool renew_billed_costs(int db, const record_buffer* document) {
  const billing_fields fields = fields_of(document);
  const mlDMA address = head_of(document)->address;
  for (const mlDMA at : invoices_billing(document)) {
    const record_ptr invoice(rcredl(db, at));
    if (!invoice) return false;
    std::vector<std::pair<int, int>> billed;  // line of the document, as it was, and of the invoice
    int n = 0;
    for (const charge_line& charge : charges_on(invoice.get())) {
      ++n;
      if (charge.document == address) billed.emplace_back(charge.line, n);
    }
    std::ranges::sort(billed);
    const std::vector<int> now = lines_billed_by(document, fields.invoice, at);
    billing_invoice i(db, invoice.get());
    if (!i.journal) return false;
    for (std::size_t k = 0; k < std::min(now.size(), billed.size()); ++k) {
      const job_charge charge{.line = now[k], .booked = booked_in(db, document, now[k]).value_or(0)};
      const composite_account account = account_in_progress(db, fields.kind, document, charge);
      if (account.account)
        i.put_cost(billed[k].second, charge.booked, account,
                   occ_value(document, fields.cost_account, now[k]));
      else
        i.take_cost_off(billed[k].second);
    }
    if (!i.write()) return false;
  }
  return true;
}

// For each invoice: the jobs that it has billed for lines of the document.
static std::map<mlDMA, std::set<mlDMA>> jobs_billed(const charged_lines& of) {
  std::map<mlDMA, std::set<mlDMA>> jobs;
  for (int line = 1; line <= occ_count_values(of.document, of.fields.invoice); ++line)
    if (const mlDMA invoice = occ_value(of.document, of.fields.invoice, line))
      jobs[invoice].insert(of.job(line));
  return jobs;
}

// Another job's customer would never be charged for a line that somebody else was. None may have it at all.
static bool keeps_jobs(const charged_lines& now, const charged_lines& before) {
  const auto billed_before = jobs_billed(before);
  return std::ranges::all_of(jobs_billed(now), [&](const auto& of) {
    const auto known = billed_before.find(of.first);
    return std::ranges::all_of(of.second, [&](mlDMA job) {
      return !job || (known != billed_before.end() && known->second.contains(job));
    });
  });
}

// Of a line and its copy whose invoice is void, the upper one was billed.
static void mark_copies_of_released(record_buffer* now, const charged_lines& all_before) {
  const billing_fields& fields = all_before.fields;
  const auto each_released = [&](const record_buffer* r, auto see) {
    for (int line = 1; line <= occ_count(r, fields.billed_quantity); ++line)
      if (!occ_value(r, fields.invoice, line)) see(line, text_in(r, fields.billed_quantity, line));
  };
  std::multiset<std::string> billed;
  each_released(all_before.document, [&](int, const std::string& quantity) { billed.insert(quantity); });
  each_released(now, [&](int line, const std::string& quantity) {
    if (quantity.empty()) return;
    if (const auto known = billed.find(quantity); known != billed.end())
      billed.erase(known);
    else
      put_number_in(now, fields.billed_quantity, line, 0);
  });
}

// What invoices have billed with each line stays, though it may be another one now. Of older bills only the
// invoice tells the quantity.
static void keep_billed_quantities(record_buffer* now, const charged_lines& all_before) {
  const billing_fields& fields = all_before.fields;
  const record_buffer* before = all_before.document;
  for (const mlDMA at : invoices_billing(now)) {
    const std::vector<int> lines = lines_billed_by(now, fields.invoice, at),
                           had = lines_billed_by(before, fields.invoice, at);
    std::vector<std::pair<int, std::string>> shipped;  // by the line of the document, as it was
    const auto on_invoice = [&](std::size_t k) {
      const record_ptr invoice(shipped.empty() ? rcred(now->database, at) : nullptr);
      int n = 0;
      for (const charge_line& charge : charges_on(invoice.get())) {
        ++n;
        if (charge.document == head_of(before)->address)
          shipped.emplace_back(charge.line, text_in(invoice.get(), nv::text::shipped, n));
      }
      std::ranges::sort(shipped);
      return k < shipped.size() ? get::decimal_quantity(shipped[k].second.c_str()) : 0;
    };
    for (std::size_t k = 0; k < std::min(lines.size(), had.size()); ++k) {
      const std::string billed = text_in(before, fields.billed_quantity, had[k]);
      const auto by_older_bill = [&] {
        return all_before.has_pieces(had[k]) ? on_invoice(k) : all_before.cost(had[k]);
      };
      occ_put_text2(now, fields.billed_quantity, lines[k],
                    (billed.empty() ? std::to_string(by_older_bill()) : billed).c_str());
    }
  }
}

// A price that was agreed is for the whole line. Of one that was billed, what gets a line of its own takes
// its part of the price along; the price stays when they cost less than was billed, and grows when they cost
// more. Parts that were billed each for itself keep theirs until all of that is void.
static void share_agreed_prices(record_buffer* now, const charged_lines& lines, const charged_lines& had) {
  const billing_fields& fields = lines.fields;
  if (!fields.margin) return;
  struct agreement {
    amount price = 0, had = 0, has = 0, billed = 0;
    bool is_divided = false, has_parts = false, is_billed = false;
    std::vector<int> lines = {};
  };
  std::map<std::pair<goods, std::string>, agreement> all;
  const auto each = [&](const charged_lines& of, auto add) {
    const divided_lines divided{of};
    for (int line = 1; line <= divided.last(); ++line) {
      const std::string told = text_in(of.document, fields.margin, line);
      const bool is_agreed = told.starts_with('=') || told.starts_with('+');
      if (!is_agreed || (!divided.is_known(line) && !occ_value(of.document, fields.invoice, line))) continue;
      agreement& a = all[{divided.of(line), told}];
      a.is_divided |= !divided.billed(line);
      add(a, divided, line);
    }
  };
  each(had, [&](agreement& a, const divided_lines&, int line) {
    const amount part = number_in(had.document, fields.to_bill, line);
    const std::string told = text_in(had.document, fields.margin, line);
    a.has_parts |= told.starts_with('=') && told != '=' + std::to_string(part);
    a.price += part;
    a.had += std::abs(had.measure(line));
  });
  each(lines, [&](agreement& a, const divided_lines& divided, int line) {
    a.lines.push_back(line);
    a.is_billed |= occ_value(now, fields.invoice, line) != 0;
    a.has += std::abs(lines.measure(line));
    if (!divided.was_billed_in_part(line)) a.billed += std::abs(divided.billed(line));
  });
  for (const auto& [key, a] : all) {
    const bool is_shared = a.is_divided || (a.has_parts && !a.is_billed);
    if (!is_shared || !a.has || !a.had) continue;
    const amount price = rounded_product(a.price, std::max(a.has, a.billed), std::max(a.had, a.billed));
    amount shared = 0, given = 0;
    for (const int line : a.lines) {
      shared += std::abs(lines.measure(line));
      const amount part = rounded_product(price, shared, a.has) - given;
      put_number_in(now, fields.to_bill, line, part);
      occ_put_text2(now, fields.margin, line, ('=' + std::to_string(price)).c_str());
      given += part;
    }
  }
}

// Hours or goods that are added to a billed line would never be charged: they need a line of their own. What
// was taken off by mistake may come back.
static bool adds_nothing(const charged_lines& now, const charged_lines& before) {
  struct sums {
    amount added = 0, had = 0, has = 0, billed = 0;
  };
  std::map<std::pair<goods, mlDMA>, sums> all;
  const auto each = [&](const charged_lines& lines, auto add) {
    const divided_lines divided{lines};
    for (int line = divided.last(); line; --line)
      if (occ_value(lines.document, lines.fields.invoice, line))
        add(all[{divided.of(line), lines.item(line)}], divided, line);
  };
  each(before, [&](sums& sum, const divided_lines&, int line) {
    sum.added -= std::abs(before.quantity(line));
    sum.had += std::abs(before.measure(line));
  });
  each(now, [&](sums& sum, const divided_lines& divided, int line) {
    sum.added += std::abs(now.quantity(line));
    sum.has += std::abs(now.measure(line));
    sum.billed += std::abs(divided.billed(line));
  });
  return std::ranges::all_of(all, [](const auto& of) {
    const sums& sum = of.second;
    return sum.added <= 0 || sum.has <= std::max(sum.had, sum.billed);
  });
}

// Whoever types another amount or price for a billed line may believe that the next invoice makes up the
// difference.
static void tell_of_other_amounts(const charged_lines& now, const charged_lines& before) {
  const billing_fields& fields = now.fields;
  const divided_lines divided{now};
  bool has_parts = false;
  for (int line = divided.last(); line; --line)
    has_parts |= divided.is_known(line) && !occ_value(now.document, fields.invoice, line);
  billed_amounts billed{now.document->database};
  for (int line = occ_count_values(before.document, fields.invoice); line; --line) {
    const mlDMA invoice = occ_value(before.document, fields.invoice, line);
    const amount to_bill = number_in(now.document, fields.to_bill, line);
    if (!invoice || invoice != occ_value(now.document, fields.invoice, line) ||
        now.quantity(line) != before.quantity(line) ||
        (has_parts && now.measure(line) != before.measure(line)) ||
        to_bill == number_in(before.document, fields.to_bill, line) ||
        to_bill ==
            billed.of(before.document,
                      {.document = head_of(before.document)->address, .line = line, .invoice = invoice}))
      continue;
    show_alert(alert::plain,
               "An invoice has billed another amount for this.\r"
               "Un-bill the line if the customer is to pay the new one.");
    return;
  }
}

bool keeps_billing(record_buffer* now, const record_buffer* before,
                   const std::vector<posting_line>* postings) {
  const billing_fields fields = fields_of(now);
  const record_ptr journal =
      before && fields.journal ? journal_of(now->database, before, fields.journal) : nullptr;
  const charged_lines lines{now, fields, postings, nullptr}, had{before, fields, nullptr, journal.get()};
  const auto look = [&](const record_buffer* r, int line) {
    return text_in(r, fields.quantity, line) + ' ' + text_in(r, fields.text, line);
  };
  std::map<mlDMA, std::vector<std::string>> billed;  // by invoice: how its lines looked
  for (int line = 1; line <= occ_count_values(before, fields.invoice); ++line)
    if (const mlDMA invoice = occ_value(before, fields.invoice, line))
      billed[invoice].push_back(look(before, line));

  // Of a line and its copy the one that looks as before was billed; if neither does, the upper one.
  std::map<mlDMA, std::vector<int>> altered;
  for (int line = 1; line <= occ_count_values(now, fields.invoice); ++line) {
    const mlDMA invoice = occ_value(now, fields.invoice, line);
    if (!invoice) continue;
    std::vector<std::string>& looks = billed[invoice];
    const auto same = std::ranges::find(looks, look(now, line));
    if (same == looks.end())
      altered[invoice].push_back(line);
    else
      looks.erase(same);
  }
  for (const auto& [invoice, looks] : billed) {
    const std::vector<int>& others = altered[invoice];
    if (others.size() < looks.size()) return refuse_billed(before);
    for (std::size_t n = looks.size(); n < others.size(); ++n) {
      put_number_in(now, fields.billed_quantity, others[n], 0);
      occ_put_value(now, fields.invoice, others[n], 0);
      occ_put_text2(now, fields.date, others[n], "");
    }
  }
  mark_copies_of_released(now, had);
  keep_billed_quantities(now, had);
  if (!keeps_jobs(lines, had) || !adds_nothing(lines, had)) return refuse_billed(before);
  tell_of_other_amounts(lines, had);
  share_agreed_prices(now, lines, had);
  return true;
}

bool may_take_back(const record_buffer* document) {
  const int invoice = document ? fields_of(document).invoice : 0;
  for (int line = invoice ? occ_count_values(document, invoice) : 0; line; --line)
    if (occ_value(document, invoice, line)) return refuse_billed(document);
  return true;
}

cost_in_progress cost_of_charge(int db, const charge_line& line) {
  const record_ptr document(rcred(db, line.document));
  if (!document) return {};
  const job_charge charge{.line = line.line, .booked = booked_in(db, document.get(), line.line).value_or(0)};
  const composite_account account =
      account_in_progress(db, fields_of(document.get()).kind, document.get(), charge);
  return charge.booked && account.account ? cost_in_progress{charge.booked, account} : cost_in_progress{};
}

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
  for (int line = std::abs(billed) > std::abs(own) ? divided.last() : 0; line; --line)
    if (const mlDMA invoice = occ_value(document.get(), fields.invoice, line);
        invoice && invoice != biller && divided.of(line) == divided.of(charge.line))
      by_others += divided.billed(line);
  return look + ' ' + std::to_string(billed) + ' ' + std::to_string(by_others);
}
