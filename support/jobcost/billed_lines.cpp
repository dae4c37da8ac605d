// How the lines of a ticket, a stock entry and a purchase are told apart, and what was billed with each.
#include "billed_lines.h"

#include "bookkit/bookkit.h"
#include "get/common.h"
#include "postings/postings.h"
#include "tables/jn.h"
#include "tables/nv.h"
#include "tables/timeticket.h"
#include "tables/tj.h"
#include "tables/vb.h"

// What is neither a ticket nor a stock entry is read as a purchase, so other records must not come
// here. A ticket has 0 for its journal and item, by which charged_lines knows that the job stands
// on the ticket itself. The order of the values is that of the struct's members.
billing_fields fields_of(const record_buffer* document) {
  if (record_is_kind(0, document, timeticket::table))
    return {charge_kind::labour,
            timeticket::value::billing_invoice,
            timeticket::value::job_sales_account,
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
    return {charge_kind::stock,           jn::value::billing_invoice,
            jn::value::job_sales_account, jn::value::job_cost_account,
            jn::text::job_billing,        jn::text::description,
            jn::text::quantity,           jn::text::line_posting,
            jn::text::job_amount,         jn::text::job_margin,
            jn::text::billed_quantity,    jn::value::item,
            jn::value::journal,           -1,
            jn::text::cost_since};
  return {charge_kind::purchase,       vb::value::billing_invoice, vb::value::job_sales_account,
          vb::value::job_cost_account, vb::text::job_billing,      vb::text::description,
          vb::text::received,          vb::text::line_posting,     vb::text::job_amount,
          vb::text::job_margin,        vb::text::billed_quantity,  vb::value::item,
          vb::value::journal};
}

record_ptr journal_of(int db, const record_buffer* r, int journal) {
  return record_ptr(rcred(db, occ_value(r, journal, 1)));
}

// 1.50 hours, kept as 150, become 15000. The quantity of a stock entry changes its sign: -3 pieces
// there are 3 for the job.
amount quantity_charged(const record_buffer* r, charge_kind kind, int line) {
  constexpr amount per_hundredth = quantity_one / money_one;  // hours are kept in hundredths
  switch (kind) {
    case charge_kind::labour: return number_in(r, timeticket::text::hours, line) * per_hundredth;
    case charge_kind::stock: return -number_in(r, jn::text::quantity, line);
    default: return get::decimal_quantity(occ_text(r, vb::text::received, line));
  }
}

// With postings given, the line's posting number is looked up in them and not in the journal,
// whose record may be older. Numbers count from 1; 0 or one beyond the end gives no job.
mlDMA charged_lines::job(int line) const {
  if (!fields.journal) return occ_value(document, timeticket::value::job, line);
  const int posting = posting_in(document, fields.cost, line);
  if (!postings) return posting ? occ_value(journal, tj::value::job, posting) : 0;
  return posting && posting <= std::ssize(*postings) ? (*postings)[posting - 1].job : 0;
}

mlDMA charged_lines::item(int line) const { return fields.item ? occ_value(document, fields.item, line) : 0; }

// The sign turns a stock entry's credit into a cost: -1200 there is 1200 here.
amount charged_lines::cost(int line) const {
  const int posting = posting_in(document, fields.cost, line);
  if (!posting) return 0;
  if (!postings) return fields.sign * number_in(journal, tj::text::amount, posting);
  return posting <= std::ssize(*postings) ? fields.sign * (*postings)[posting - 1].amount : 0;
}

amount charged_lines::quantity(int line) const { return quantity_charged(document, fields.kind, line); }

bool charged_lines::has_pieces(int line) const {
  return fields.kind == charge_kind::labour || (fields.kind == charge_kind::stock && item(line));
}

// Pieces or hours with 4 decimals, or cents. Amounts of the two sorts must not be added up, which
// is why of keeps them apart by item.
amount charged_lines::measure(int line) const { return has_pieces(line) ? quantity(line) : cost(line); }

int divided_lines::last() const {
  return std::max(occ_count_values(r, fields.invoice), occ_count(r, fields.billed_quantity));
}

// A recorded "0" is known as well; it is the empty text that isn't.
bool divided_lines::is_known(int line) const {
  return text_length(occ_text(r, fields.billed_quantity, line));
}

bool divided_lines::was_billed_in_part(int line) const {
  return text_in(r, fields.billed_quantity, line).ends_with(in_part);
}

// What was recorded counts even if the line has changed since: 80000 billed stays 80000 when the
// line has 60000 now.
amount divided_lines::billed(int line) const {
  return is_known(line) ? number_in(r, fields.billed_quantity, line) : lines.measure(line);
}

// A line that has come down to 0 has no sign of its own, so that of its billed amount tells which
// way the goods went.
charged_goods divided_lines::of(int line) const {
  const amount own = lines.measure(line);
  return {lines.job(line), lines.has_pieces(line) ? lines.item(line) : 0, (own ? own : billed(line)) < 0};
}

std::map<int, amount> divided_lines::charged() const {
  std::map<charged_goods, amount> left;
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
    // A negative remainder is charged on top, also to a line that was whole: -20000 left makes
    // 50000 of 30000. Subtracting it below settles it, so that the next line isn't charged for it
    // again.
    amount free = std::min(left[of(line)], was_whole ? 0 : std::abs(own));
    left[of(line)] -= free;
    // A cost of 1000 with 999 free counts as free altogether: the odd cent comes from dividing.
    if (free && !lines.has_pieces(line) && std::abs(std::abs(own) - free) <= most_rounded)
      free = std::abs(own);
    all[line] = own < 0 ? own + free : own - free;
  }
  return all;
}

std::vector<int> lines_billed_by(const record_buffer* document, int invoices, mlDMA invoice) {
  std::vector<int> lines;
  for (int line = 1; line <= occ_count_values(document, invoices); ++line)
    if (occ_value(document, invoices, line) == invoice) lines.push_back(line);
  return lines;
}

std::map<mlDMA, std::vector<amount>>& billed_amounts::on(mlDMA address) {
  // Entered before it is read, so an invoice that can't be read isn't tried again either. The
  // references handed out stay valid, as a map doesn't move its entries.
  const auto [known, is_new] = by_invoice.try_emplace(address);
  if (!is_new) return known->second;
  const record_ptr invoice(rcred(db, address)),
      journal = invoice ? journal_of(db, invoice.get(), nv::value::journal) : nullptr;
  std::vector<std::pair<charge_line, int>> lines;
  int n = 0;
  for (const charge_line& charge : charges_on(invoice.get())) lines.emplace_back(charge, ++n);
  // Numbered as on the invoice first, then sorted, so that the amounts of a document stand in the
  // order of its lines.
  std::ranges::sort(lines);
  for (const auto& [charge, line] : lines) {
    const int posting = posting_in(invoice.get(), nv::text::sales_posting, line);
    // Sales are credits and change their sign. A line without a posting still gets its 0, or the
    // places behind it would shift.
    known->second[charge.document].push_back(posting ? -number_in(journal.get(), tj::text::amount, posting)
                                                     : 0);
  }
  return known->second;
}

amount billed_amounts::of(const record_buffer* document, const job_charge& charge) {
  if (!charge.invoice) return 0;
  const std::vector<int> lines = lines_billed_by(document, fields_of(document).invoice, charge.invoice);
  const std::vector<amount>& amounts = on(charge.invoice)[charge.document];
  const auto at = std::ranges::find(lines, charge.line) - lines.begin();
  return amounts.size() == lines.size() ? amounts[at] : charge.to_bill;
}
