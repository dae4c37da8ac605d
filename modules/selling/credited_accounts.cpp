#include "credited_accounts.h"

#include <algorithm>
#include <map>
#include <sstream>
#include <utility>

#include "credits.h"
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

// Each part that it has from the sale.
composite_account moved(composite_account a, const corrected_account& sale) {
  if (a.account == sale.before.account) a.account = sale.now.account;
  if (a.job == sale.before.job) a.job = sale.now.job;
  if (std::ranges::equal(a.centres, sale.before.centres)) std::ranges::copy(sale.now.centres, a.centres);
  return a;
}

void follow_centres(posting_line& posted, const corrected_account& sale) {
  if (std::ranges::equal(posted.part, sale.before.centres)) std::ranges::copy(sale.now.centres, posted.part);
}

void follow(posting_line& posted, const corrected_account& sale) {
  composite_account a{posted.account, {}, posted.job};
  std::ranges::copy(posted.part, a.centres);
  a = moved(a, sale);
  posted.account = a.account;
  posted.job = a.job;
  std::ranges::copy(a.centres, posted.part);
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

// While a memo is void --------------------------------------------------------------------------------------

accounts_of_sale accounts_in_head(const record_buffer* sale, int centres) {
  accounts_of_sale all{head_of_sale(sale, centres)};
  if (const auto owed = static_cast<int>(number_in(sale, nv::text::account_posting)))
    trnaccount(journal_of(sale).get(), owed, &all.owed, nullptr, 0);
  return all;
}

record_ptr sale_of_voided(const filing& f) {
  const record_buffer* const memo = f.old_record.get();
  record_ptr sale = is_credit_memo(memo)
                        ? read_of(f.notes.database, T_INVOICE, occ_value(memo, nv::value::credited, 1))
                        : nullptr;
  const bool stands = sale && !(fixed_int(sale.get(), nv::fixed::flags) & nv::flags::voided);
  return stands ? std::move(sale) : nullptr;
}

// "2 1041 20 0 0 0 0": the invoice's line, and the parts of its account. The head and the account that owes
// it come first.
static std::string text_of(const sold_line& sold) {
  std::string text = std::to_string(sold.line);
  for (int n = 0; n < sold.account.parts; ++n) text += ' ' + std::to_string(sold.account[n]);
  return text;
}

static sold_line sold_in(const std::string& text) {
  sold_line sold;
  std::istringstream in(text);
  in >> sold.line;
  for (int n = 0; n < sold.account.parts; ++n) in >> sold.account[n];
  return sold;
}

void note_accounts(const filing& f, int text, const accounts_of_sale& sale) {
  int n = 0;
  for (const composite_account& a : {sale.head, sale.owed})
    occ_put_text(f.record.get(), text, ++n, text_of({0, a}).c_str());
  for (const sold_line& sold : sale.lines) occ_put_text(f.record.get(), text, ++n, text_of(sold).c_str());
}

accounts_of_sale noted_accounts(const filing& f, int text) {
  const column noted(f.old_record.get(), text);
  accounts_of_sale sale{sold_in(noted[1]).account, sold_in(noted[2]).account};
  for (int n = 3; n <= noted.lines(); ++n) sale.lines.push_back(sold_in(noted[n]));
  return sale;
}

// On the filing's copy of the screen.
void go_where_sold(const filing& f, const memo_fields_with_accounts& at, const accounts_of_sale& former,
                   const accounts_of_sale& now) {
  record_buffer* const screen = f.screen.get();
  const auto follow = [&](field accounts, int line, const corrected_account& sale) {
    const composite_account own = accounts.in(screen).account(line), a = moved(own, sale);
    if (own.account && !(a == own)) accounts.in(screen).put_account(a, line);
  };

  composite_account own_head;
  for (int n = 1; n < own_head.parts; ++n) own_head[n] = at.centres.behind(n - 1).in(screen).link();
  const bool goes_along = own_head == former.head;
  for (int n = 1; goes_along && n < now.head.parts; ++n)
    at.centres.behind(n - 1).in(screen).put_link(now.head[n]);
  const corrected_account head{with_usual_centre(former.head),
                               with_usual_centre(goes_along ? now.head : former.head)};
  const bool is_owed = former.owed.account && now.owed.account;
  follow(at.owed, 1, is_owed ? corrected_account{former.owed, now.owed} : head);
  for (const field account : at.of_head) follow(account, 1, head);

  for (int line = 1; line <= at.sales.in(screen).lines(); ++line) {
    const auto n = static_cast<std::size_t>(line - 1);
    const bool is_sold =
        n < former.lines.size() && former.lines[n].account.account && now.lines[n].account.account;
    corrected_account sale =
        is_sold ? corrected_account{former.lines[n].account, now.lines[n].account} : head;
    follow(at.sales, line, sale);
    sale.before.account = sale.now.account = 0;  // costs have only their department and job from the invoice
    for (const field accounts : at.costs) follow(accounts, line, sale);
  }
}
