#include "credited_accounts.h"

#include <algorithm>
#include <map>
#include <utility>

#include "department_shares.h"
#include "get/common.h"
#include "modules/document/journal.h"
#include "modules/document/payments.h"
#include "modules/document/records.h"
#include "postings/postings.h"
#include "tables/nv.h"
#include "tables/tj.h"

namespace {

composite_account head_of_sale(const record_buffer* sale, int centres) {
  composite_account a;
  for (int n = 1; n < a.parts; ++n) a[n] = occ_value(sale, centres, n);
  return a;
}

void follow_centres(posting_line& posted, const corrected_account& sale) {
  if (std::ranges::equal(posted.part, sale.before.centres)) std::ranges::copy(sale.now.centres, posted.part);
}

void follow(posting_line& posted, const corrected_account& sale) {
  if (posted.account == sale.before.account) posted.account = sale.now.account;
  if (posted.job == sale.before.job) posted.job = sale.now.job;
  follow_centres(posted, sale);
}

// The memo's lines by their postings. What stands behind a line's are the components of its kit.
std::map<int, int> lines_by_posting(const record_buffer* memo) {
  std::map<int, int> lines;
  for (const int field : {nv::text::sales_posting, nv::text::cost_posting, nv::text::stock_posting}) {
    const column postings(memo, field);
    for (int line = postings.lines(); line; --line) lines[static_cast<int>(postings.number(line))] = line;
  }
  for (const int field : {nv::text::tax_posting, nv::text::account_posting, nv::text::cash_posting})
    lines[static_cast<int>(number_in(memo, field))] = 0;
  lines.erase(0);
  return lines;
}

struct posted_memo {
  posted_memo(int db, mlDMA address)
      : record(lock_of(db, T_INVOICE, address)),
        journal(lock_of(db, T_TJ, occ_value(record.get(), journal_links, 1))),
        entry{.lines = postings_in(journal.get())} {}

  void follow(const corrected_account& head, const credited_invoice&);
  journal_entry shares() const;  // what its departments have of the costs, the tax and the payment
  void share_out_anew(const journal_entry& former, const corrected_account& head);
  bool write();

  record_ptr record, journal;
  journal_entry entry;
};

journal_entry posted_memo::shares() const {
  const auto posted = [&](int field, int line = 1) {
    const auto n = static_cast<std::size_t>(number_in(record.get(), field, line));
    return n && n <= entry.lines.size() ? entry.lines[n - 1] : posting_line{};
  };
  sale_foot foot{.tax = posted(nv::text::tax_posting),
                 .paid = posted(nv::text::cash_posting),
                 .by_card = {},
                 .owed = posted(nv::text::account_posting)};
  journal_entry all;
  if (foot.paid.part[0] || foot.owed.part[0]) return all;
  if (!foot.paid.account) foot.paid.account = foot.owed.account;
  std::vector<department_sale> lines;
  for (int line = 1; line <= column(record.get(), nv::text::sales_posting).lines(); ++line) {
    const posting_line sale = posted(nv::text::sales_posting, line);
    lines.push_back({.centre = sale.part[0],
                     .sold = -sale.amount,
                     .is_taxed = text_in(record.get(), nv::text::taxable, line).starts_with('Y'),
                     .costs = {posted(nv::text::cost_posting, line), posted(nv::text::stock_posting, line)}});
  }
  share_out_sale(all, lines, foot);
  return all;
}

void posted_memo::follow(const corrected_account& head, const credited_invoice& invoice) {
  const journal_entry former = invoice.are_shared_out ? shares() : journal_entry{};
  const std::map<int, int> lines = lines_by_posting(record.get());
  const int last = lines.empty() ? 0 : lines.rbegin()->first;
  for (int n = 1, line = 0; n <= std::ssize(entry.lines); ++n) {
    posting_line& posted = entry.lines[n - 1];
    if (const auto own = lines.find(n); own != lines.end()) line = own->second;
    if (n > last) {
      follow_centres(posted, head);
      continue;
    }
    const auto sold = line ? invoice.of_line(record.get(), line, posted.account) : std::nullopt;
    ::follow(posted, sold.value_or(head));
  }
  if (invoice.are_shared_out) share_out_anew(former, head);
}

void posted_memo::share_out_anew(const journal_entry& former, const corrected_account& head) {
  std::map<std::pair<mlDMA, mlDMA>, amount> more;  // by account and centre
  for (const posting_line& share : shares().lines) more[{share.account, share.part[0]}] += share.amount;
  for (posting_line share : former.lines) {
    follow_centres(share, head);  // as it stands in the entry by now
    more[{share.account, share.part[0]}] -= share.amount;
  }
  for (const auto& [where, debit] : more) entry.add_unless_0(where.first, where.second, debit);
}

bool posted_memo::write() {
  if (same_lines(entry.lines, postings_in(journal.get()))) return true;
  const mlDMA document = occ_value(journal.get(), tj::value::document, 1);
  const posting_head head = head_of_entry(journal.get());
  return post_entry(record->database, document, entry, head, journal.release());
}
}

composite_account with_usual_centre(composite_account a) {
  if (!a.centres[0]) a.centres[0] = get_global_record()->default_centre;
  return a;
}

bool follow_sale(const filing& f, const credited_invoice& invoice) {
  if (!f.old_record) return true;
  const corrected_account head{head_of_sale(f.old_record.get(), invoice.centres),
                               head_of_sale(f.record.get(), invoice.centres)};
  for (const record_ptr& stored : memos_on(f.record.get())) {
    if (!occ_value(stored.get(), journal_links, 1)) continue;  // it has posted nothing
    posted_memo memo(f.notes.database, head_of(stored.get())->address);
    if (!memo.record || !memo.journal) return false;
    if (keeps_to_period(f.notes) && outside_period(day_in(memo.journal.get(), tj::fixed::date))) continue;
    const composite_account own = head_of_sale(memo.record.get(), invoice.centres);
    const bool goes_along = own == head.before && !(head.now == head.before);
    memo.follow(goes_along ? corrected_account{with_usual_centre(head.before), with_usual_centre(head.now)}
                           : corrected_account{with_usual_centre(own), with_usual_centre(own)},
                invoice);
    if (!memo.write()) return false;
    if (!goes_along) continue;
    for (int n = 1; n < head.now.parts; ++n)
      occ_put_value(memo.record.get(), invoice.centres, n, head.now[n]);
    if (!rcwrtd(f.notes.database, memo.record)) return false;
  }
  return true;
}
