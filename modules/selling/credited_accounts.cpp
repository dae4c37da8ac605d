/*
 * Keeps credit memos booked where their invoice is. When an invoice is filed again, its former and
 * its present accounts make pairs: each memo's postings that have the former part get the present
 * one, then the departments' shares are reckoned anew and the difference is added. For a void
 * memo, the invoice's accounts and prices are noted as text in the memo instead. When it is to
 * stand again, they are compared with what the invoice has by then, and the accounts on the screen
 * move along. The noted lines must come back in the same order and number.
 */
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

// Each part that it has from the sale.
composite_account moved(composite_account a, const corrected_account& sale) {
  // Account, job and centres are compared separately, so a part that differs from the sale's
  // stays. When the sale goes from 4000, job 7, centre 10 to 4100, job 8, centre 30, a posting to
  // 4000, job 7, centre 20 goes to 4100, job 8, and keeps centre 20. The centres move as one set
  // or not at all.
  if (a.account == sale.before.account) a.account = sale.now.account;
  if (a.job == sale.before.job) a.job = sale.now.job;
  if (std::ranges::equal(a.centres, sale.before.centres)) std::ranges::copy(sale.now.centres, a.centres);
  return a;
}

void follow_centres(posting_line& posted, const corrected_account& sale) {
  if (std::ranges::equal(posted.part, sale.before.centres)) std::ranges::copy(sale.now.centres, posted.part);
}

void follow(posting_line& posted, const corrected_account& sale) {
  // Only the amount is kept, the rest is built from the moved account.
  posted = posting_to(moved(account_of(posted), sale), posted.amount);
}

// The memo's lines by their postings. What stands behind a line's are the components of its kit.
std::map<int, int> lines_by_posting(const record_buffer* memo) {
  std::map<int, int> lines;
  for (const int field : {nv::text::sales_posting, nv::text::cost_posting, nv::text::stock_posting}) {
    const column postings(memo, field);
    // From the last line up: where lines share a posting, the first of them is written last and
    // keeps it.
    for (int line = postings.lines(); line; --line) lines[static_cast<int>(postings.number(line))] = line;
  }
  for (const int field : {nv::text::tax_posting, nv::text::account_posting, nv::text::cash_posting})
    lines[static_cast<int>(number_in(memo, field))] = 0;
  // Lines and feet without a posting have put themselves under number 0, which is none.
  lines.erase(0);
  return lines;
}

// One memo and its journal entry, both fetched by lock_of. Call follow() first, which changes the
// entry in memory only, then write().
struct posted_memo {
  posted_memo(int db, mlDMA address)
      : record(lock_of(db, T_INVOICE, address)),
        journal(lock_of(db, T_TJ, occ_value(record.get(), journal_links, 1))),
        entry{.lines = postings_in(journal.get())} {}

  void follow(const corrected_account& head, const corrected_account& tax, const credited_invoice&);
  // What its departments have of the costs, the tax and the payment.
  journal_entry shares(bool had_no_centre = false) const;
  void share_out_anew(const journal_entry& former, const corrected_account& head);
  bool write();

  // The journal's address is read from the record, and the entry from the journal: they must be
  // declared in this order.
  record_ptr record, journal;
  journal_entry entry;
};

// The department that owes the invoice now may have the memo's payment already, though its head had none.
journal_entry posted_memo::shares(bool had_no_centre) const {
  const auto posted = [&](int field, int line = 1) {
    // Postings count from 1. For 0, or a number beyond the entry, there is a blank line.
    const auto n = static_cast<std::size_t>(number_in(record.get(), field, line));
    return n && n <= entry.lines.size() ? entry.lines[n - 1] : posting_line{};
  };
  sale_foot foot{.tax = posted(nv::text::tax_posting),
                 .paid = posted(nv::text::cash_posting),
                 .by_card = {},
                 .owed = posted(nv::text::account_posting)};
  journal_entry all;
  const bool has_centre = foot.paid.part[0] || foot.owed.part[0];
  // With a centre in its foot the memo has no shares, so the entry returned is empty, unless the
  // caller says that the centre is new.
  if (has_centre && !had_no_centre) return all;
  // Without a cash posting, the payment's line takes the account that owes.
  if (!foot.paid.account) foot.paid.account = foot.owed.account;
  std::vector<department_sale> lines;
  for (int line = 1; line <= column(record.get(), nv::text::sales_posting).lines(); ++line) {
    const posting_line sale = posted(nv::text::sales_posting, line);
    // The sign is turned: a sales posting of 500 counts as -500 sold.
    lines.push_back({.centre = sale.part[0],
                     .sold = -sale.amount,
                     .is_taxed = text_in(record.get(), nv::text::taxable, line).starts_with('Y'),
                     .costs = {posted(nv::text::cost_posting, line), posted(nv::text::stock_posting, line)}});
  }
  share_out_sale(all, lines, foot);
  if (has_centre)
    std::erase_if(all.lines, [&](const posting_line& share) { return share.account == foot.owed.account; });
  return all;
}

void posted_memo::follow(const corrected_account& head, const corrected_account& tax,
                         const credited_invoice& invoice) {
  // The default centre is filled in by follow_sale, so the former centre can be 0 here only where
  // that default is 0, too.
  const bool gets_centre = !head.before.centres[0] && head.now.centres[0];
  // Before the loop, since shares() reads the very lines that the loop changes.
  const journal_entry former = invoice.are_shared_out ? shares(gets_centre) : journal_entry{};
  const std::map<int, int> lines = lines_by_posting(record.get());
  // What stands behind the last posting named in the record has no line of its own; there only the
  // centres follow.
  const int last = lines.empty() ? 0 : lines.rbegin()->first;
  for (int n = 1, line = 0; n <= std::ssize(entry.lines); ++n) {
    posting_line& posted = entry.lines[n - 1];
    if (const auto own = lines.find(n); own != lines.end()) line = own->second;
    if (n > last) {
      follow_centres(posted, head);
      continue;
    }
    const auto sold = line ? invoice.of_line(record.get(), line, posted.account) : std::nullopt;
    // The tax has its own pair, but only if the invoice has a tax account both before and now.
    // Otherwise it goes like the other postings.
    const bool is_tax = n == number_in(record.get(), nv::text::tax_posting);
    ::follow(posted, is_tax && tax.before.account && tax.now.account ? tax : sold.value_or(head));
  }
  if (invoice.are_shared_out) share_out_anew(former, head);
}

// Adds only what the shares have become beyond those already in the entry. If 100 went along from
// centre 20 to 30 and the share there is 120 now, 20 is added; if it is still 100, the difference
// is 0.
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
  // An unchanged entry isn't posted again, and that is a success.
  if (same_lines(entry.lines, postings_in(journal.get()))) return true;
  const mlDMA document = occ_value(journal.get(), tj::value::document, 1);
  const posting_head head = head_of_entry(journal.get());
  // The journal is given away here, so its document and head are read before, and the member is
  // null afterwards.
  return post_entry(record->database, document, entry, head, journal.release());
}
}

composite_account with_usual_centre(composite_account a) {
  // The first centre decides: if it is set, the others stay as they are, too.
  if (!a.centres[0]) a.centres[0] = get_global_record()->default_centre;
  return a;
}

bool follow_sale(const filing& f, const credited_invoice& invoice) {
  if (!f.old_record) return true;
  const corrected_account head{centres_in(f.old_record.get(), invoice.centres),
                               centres_in(f.record.get(), invoice.centres)};
  // A posting's number is valid in its own entry only: the former one is looked up in the stored
  // journal, the present one in the journal of the record.
  const corrected_account tax{
      posted_account(f.notes.stored_tj, posting_in(f.old_record.get(), nv::text::tax_posting)),
      posted_account(journal_of(f.record.get()).get(), posting_in(f.record.get(), nv::text::tax_posting))};
  const std::string place_before = text_in(f.old_record.get(), invoice.tax_name),
                    place_now = text_in(f.record.get(), invoice.tax_name);
  for (const record_ptr& stored : memos_on(f.record.get())) {
    if (!occ_value(stored.get(), journal_links, 1)) continue;  // it has posted nothing
    posted_memo memo(f.notes.database, head_of(stored.get())->address);
    if (!memo.record || !memo.journal) return false;
    // Such a memo is left entirely as it is, and the others still follow.
    if (keeps_to_period(f.notes) && outside_period(day_in(memo.journal.get(), tj::fixed::date))) continue;
    // Compared as they stand in the records, without the default centre. A memo with other centres
    // than the invoice had gets a pair of twice the same, so its head moves nothing, while its
    // lines and its tax may still follow the invoice.
    const composite_account own = centres_in(memo.record.get(), invoice.centres);
    const bool goes_along = own == head.before && !(head.now == head.before);
    memo.follow(goes_along ? corrected_account{with_usual_centre(head.before), with_usual_centre(head.now)}
                           : corrected_account{with_usual_centre(own), with_usual_centre(own)},
                tax, invoice);
    if (!memo.write()) return false;
    const bool is_taxed_there =
        place_now != place_before && text_in(memo.record.get(), invoice.tax_name) == place_before;
    // Its postings are done by now. The record itself is written only for new centres or another
    // tax place.
    if (!goes_along && !is_taxed_there) continue;
    // From 1, as part 0 is the account.
    for (int n = 1; goes_along && n < head.now.parts; ++n)
      occ_put_value(memo.record.get(), invoice.centres, n, head.now[n]);
    if (is_taxed_there) occ_put_text(memo.record.get(), invoice.tax_name, 0, place_now.c_str());
    if (!rcwrtd(f.notes.database, memo.record)) return false;
  }
  return true;
}

// While a memo is void --------------------------------------------------------------------------------------

record_ptr sale_of_voided(const record_buffer* memo) {
  if (!is_credit_memo(memo)) return nullptr;
  record_ptr sale = read_of(memo->database, T_INVOICE, occ_value(memo, nv::value::credited, 1));
  // A voided invoice, or one that has another customer by now, is as good as none.
  const bool stands = sale && !(fixed_int(sale.get(), nv::fixed::flags) & nv::flags::voided);
  return stands && customer_of(sale.get()) == customer_of(memo) ? std::move(sale) : nullptr;
}

namespace {

struct sold_line {
  int line = 0;  // of the invoice; 0: it hasn't sold that
  std::vector<composite_account> accounts = {};
};

// First those of the head: its centres, and the account that owes it. Then by the memo's lines.
std::vector<sold_line> accounts_of(const record_buffer* sale, const memo_accounts& at,
                                   const std::vector<int>& lines) {
  const record_ptr journal = journal_of(sale);
  // Entry 0 is the head, so the memo's line n is entry n, and there is one entry more than lines.
  std::vector<sold_line> all{{0,
                              {centres_in(sale, at.centres),
                               posted_account(journal.get(), posting_in(sale, nv::text::account_posting))}}};
  for (const int line : lines) {
    // A line that the invoice hasn't sold gets blank accounts, as many as the others, so that the
    // numbers of postings still match.
    all.push_back({line});
    for (const int posting : at.postings)
      all.back().accounts.push_back(line ? posted_account(journal.get(), posting_in(sale, posting, line))
                                         : composite_account{});
  }
  return all;
}

// "2 1041 20 0 0 0 0 ...": the invoice's line, and the parts of its accounts.
std::string text_of(const sold_line& sold) {
  std::string text = std::to_string(sold.line);
  for (const composite_account& a : sold.accounts)
    for (int n = 0; n < a.parts; ++n) text += ' ' + std::to_string(a[n]);
  return text;
}

sold_line sold_in(const std::string& text) {
  sold_line sold;
  std::istringstream in(text);
  in >> sold.line;
  // Part 0 is read by the loop's condition, which ends it where the text does. The order of the
  // parts must be that of text_of.
  for (composite_account a; in >> a.account; sold.accounts.push_back(a))
    for (int n = 1; n < a.parts; ++n) in >> a[n];
  return sold;
}

// In front of them stand the invoice's prices.
std::vector<sold_line> noted_in(const record_buffer* memo, int text) {
  std::vector<sold_line> all;
  const column noted(memo, text);
  for (int n = 2; n <= noted.lines(); ++n) all.push_back(sold_in(noted[n]));
  return all;
}

// What the invoice asks for goods that the memo brings back, and for what is no item: how many lines, and
// their prices.
std::string prices_credited(const record_buffer* memo, const record_buffer* sale) {
  std::string prices;
  int count = 0;
  for (int line = 1; line <= occ_count(sale, nv::text::unit_price); ++line) {
    const mlDMA item = occ_value(sale, nv::value::item, line);
    const std::string price = text_in(sale, nv::text::unit_price, line);
    // Lines without an item count whatever the memo has. If the invoice asks 5.00 for an item that
    // comes back, 3.00 for one that doesn't and 2.50 for a fee, the text is "2 5.00 2.50".
    if (price.empty() || (item && !occ_locate_value(memo, nv::value::item, item))) continue;
    prices += ' ' + price;
    ++count;
  }
  return std::to_string(count) + prices;
}
}

void note_accounts(const filing& f, const memo_accounts& at, const std::vector<int>& lines) {
  const record_ptr sale = sale_of_voided(f.old_record.get());
  if (!sale) return;
  column noted;
  noted.put(1, prices_credited(f.old_record.get(), sale.get()));
  for (const sold_line& sold : accounts_of(sale.get(), at, lines))
    noted.put(noted.lines() + 1, text_of(sold));
  noted.put_into(f.record.get(), at.noted);
}

std::vector<int> noted_lines(const filing& f, const memo_accounts& at) {
  std::vector<int> lines;
  for (const sold_line& sold : noted_in(f.old_record.get(), at.noted)) lines.push_back(sold.line);
  // The first is the head's. The rest are the invoice's lines in the order of the memo's, with 0
  // where it hasn't sold any.
  if (!lines.empty()) lines.erase(lines.begin());
  return lines;
}

bool may_credit_again(const document_block& b, int noted) {
  const record_ptr sale = sale_of_voided(b.working_record);
  const std::string former = text_in(b.working_record, noted);
  // No question where there is nothing to compare. The prices are compared as text, so another
  // order of the invoice's lines asks, too.
  if (!sale || former.empty() || prices_credited(b.working_record, sale.get()) == former) return true;
  const std::string question =
      "Invoice " + text_in(sale.get(), nv::text::number) +
      " has got other goods or prices\xFEsince this memo was voided - un-void anyway";
  return ask_yes_no(message::caution, question.c_str()) || refuse_filing(nullptr);
}

// On the filing's copy of the screen. Of costs and fees a memo has only the departments and the job from its
// invoice.
void go_where_sold(const filing& f, const memo_accounts& at, const std::vector<int>& lines) {
  record_buffer* const screen = f.screen.get();
  const record_ptr sale = sale_of_voided(f.old_record.get());
  const std::vector<sold_line> former = noted_in(f.old_record.get(), at.noted);
  // Former and present accounts are matched by position, so with another number of lines nothing
  // moves.
  if (!sale || former.size() != lines.size() + 1) return;
  const std::vector<sold_line> now = accounts_of(sale.get(), at, lines);
  const auto follow = [&](field accounts, int line, corrected_account to, bool takes_account) {
    const composite_account own = accounts.in(screen).account(line);
    // With the same account on both sides of the pair, only job and centres can move.
    if (!takes_account) to.before.account = to.now.account = own.account;
    const composite_account a = moved(own, to);
    // An empty field stays empty, and one that is right already isn't written again.
    if (own.account && !(a == own)) accounts.in(screen).put_account(a, line);
  };

  composite_account own_head;
  for (int n = 1; n < own_head.parts; ++n) own_head[n] = at.head.behind(n - 1).in(screen).link();
  const composite_account& head_then = former[0].accounts[0];
  // If the screen's centres are no longer those noted, the pair is twice the same and the head
  // moves nothing.
  const composite_account& head_now = own_head == head_then ? now[0].accounts[0] : head_then;
  for (int n = 1; n < own_head.parts && own_head == head_then; ++n)
    at.head.behind(n - 1).in(screen).put_link(head_now[n]);

  const corrected_account head{with_usual_centre(head_then), with_usual_centre(head_now)};
  const auto moved_on = [&](std::size_t line, std::size_t n) {
    const composite_account &before = former[line].accounts[n], &after = now[line].accounts[n];
    // Where the invoice has no account on either side, as for a line that it hasn't sold, the
    // head's pair is taken.
    return before.account && after.account ? corrected_account{before, after} : head;
  };
  for (const field account : at.of_foot) {
    // The first field of the foot is what owes the memo. It alone takes the invoice's account,
    // noted as the head's second; the others get job and centres.
    const bool owes = account == at.of_foot[0];
    follow(account, 1, owes ? moved_on(0, 1) : head, owes);
  }
  // Entry 0 was the head. The columns must stand in the order of the noted postings, and only the
  // first takes over the account itself.
  for (std::size_t line = 1; line < former.size(); ++line)
    for (std::size_t n = 0; n < at.of_lines.size(); ++n)
      follow(at.of_lines[n], static_cast<int>(line), moved_on(line, n), !n);
}
