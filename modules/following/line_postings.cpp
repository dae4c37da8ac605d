#include "line_postings.h"

#include <algorithm>

#include "jobcost/charges.h"
#include "modules/document/job_bills.h"
#include "postings/parted.h"
#include "tables/jn.h"
#include "tables/nv.h"
#include "tables/tj.h"

line_postings::line_postings(const document_block& of, filing& f, const stored_lines& all)
    : b(of),
      stored(f),
      lines(all),
      at(all.at),
      made(f.journal ? made_of_others() : 0),
      date(day_in(f.journal.get(), tj::fixed::date)),
      day(day_of_correction(date)) {}

int line_postings::to_stock(int line) const { return static_cast<int>(lines.stock_postings.number(line)); }

amount line_postings::worth(int line) const {
  return number_in(stored.journal.get(), tj::text::amount, to_stock(line));
}

// An entry that only makes goods of others, such as bouquets of flowers, has no line without goods. The last
// that it has brought cost what the others did. Gives their line; 0: it does something else.
int line_postings::made_of_others() const {
  if (at.table != T_JN) return 0;
  int last_made = 0, parts = 0;
  for (int line = 1; line <= lines.stock_postings.lines(); ++line) {
    const int posting = to_stock(line);
    if (!posting) continue;
    if (!lines.item(line) || account(posting).job) return 0;
    (lines.quantity(line) > 0 ? last_made : parts) = line;
  }
  return parts && last_made && !lines.goes_both_ways(last_made) ? last_made : 0;
}

// What is taken for a job stands behind all lines.
int line_postings::to_others(int line) const {
  if (at.table == T_INVOICE) return posting_in(lines.document, nv::text::cost_posting, line);
  if (made) return to_stock(made);
  if (const int posting = balancing_posting(lines.document)) return posting;
  int last = 0;
  for (int n = lines.stock_postings.lines(); n; --n) last = std::max(last, to_stock(n));
  const mlDMA job = account(to_stock(line)).job;
  while (++last <= occ_count(stored.journal.get(), tj::text::amount))
    if (job && account(last).job == job) return last;
  return 0;
}

composite_account line_postings::account(int posting) const {
  return posted_account(stored.journal.get(), posting);
}

int line_postings::last_named() const {
  const auto last = [&](int field) { return column(lines.document, field).number(1); };
  amount posting = std::max(last(at.owed_posting), last(at.paid_posting));
  for (int line = lines.stock_postings.lines(); line; --line)
    posting = std::max(posting, lines.stock_postings.number(line));
  return static_cast<int>(posting);
}

void line_postings::change(int line, amount more, std::string taken) {
  if (more && are_closed()) {
    keep(line, more, taken);
    more = 0;
  }
  if (more) {
    post(to_stock(line), more);
    if (const int others = to_others(line)) post(others, -more);
    renew_job_bill(line);
  }
  const std::size_t first = entry.lines.size();
  put_taken(line, taken);
  give_to_department(line, more, first);
}

// Goods that an entry has made of others stay worth what they were: the item's accounts bear the difference.
void line_postings::keep(int line, amount more, std::string& taken) {
  kept_posting posted{lose_besides(lines.item(line), taken, more), more, {}};
  const int others = made ? 0 : to_others(line);
  if (others) posted.of_line = {account(to_stock(line)), account(others)};
  kept.push_back(posted);
}

void line_postings::post(int posting, amount debit) {
  record_buffer* const journal = stored.journal.get();
  has_posted = true;
  put_number_in(journal, tj::text::amount, posting, number_in(journal, tj::text::amount, posting) + debit);
}

// Where an invoice was shared out among departments, the one that has sold the line bears what it costs. 0:
// there is none, or its account is on the line.
mlDMA line_postings::department_of(int line) const {
  const record_buffer* const r = lines.document;
  const int sold = posting_in(r, nv::text::sales_posting, line);
  if (at.table != T_INVOICE || !sold || !departments_have_shares()) return 0;
  const mlDMA centre = account(sold).centres[0];
  const auto has_share = [&](int n) {
    return occ_value(stored.journal.get(), tj::value::centre_1, n) == centre;
  };
  int n = last_named();
  const int last = occ_count(stored.journal.get(), tj::text::amount);
  while (++n <= last && !has_share(n)) continue;
  return n <= last ? centre : 0;
}

// `more` was posted for the line, and what stands in `entry` from `first` on.
void line_postings::give_to_department(int line, amount more, std::size_t first) {
  const bool is_as_before = !more && first == entry.lines.size();
  const mlDMA centre = is_as_before ? 0 : department_of(line);
  if (!centre) return;
  std::vector<posting_line> changed_lines(entry.lines.begin() + static_cast<std::ptrdiff_t>(first),
                                          entry.lines.end());
  for (const auto& [posting, debit] : {std::pair(to_stock(line), more), std::pair(to_others(line), -more)}) {
    if (!posting) continue;
    const composite_account a = account(posting);
    changed_lines.push_back({debit, a.account, {a.centres[0]}});
  }
  centre_shares shares{entry};
  for (const posting_line& posted : changed_lines)
    if (!posted.part[0]) shares.give(posted.account, centre, posted.amount);
  shares.take_from_none();
}

// For what the line costs now, unless an amount was typed for it.
void line_postings::renew_job_bill(int line) {
  record_buffer* const r = stored.record.get();
  const std::string told = at.table == T_JN ? text_in(r, jn::text::job_margin, line) : "";
  if (!follows_cost(told)) return;
  const amount cost = std::abs(worth(line)) + number_in(r, jn::text::cost_since, line);
  put_number_in(r, jn::text::job_amount, line, bill_as_told(told, cost));
}

// A kit's components may lie in other accounts than it is posted to.
void line_postings::put_taken(int line, const std::string& now) {
  if (now == text_in(stored.record.get(), at.taken, line)) return;
  const mlDMA item = occ_value(stored.record.get(), at.item, line);
  const composite_account stock = account(to_stock(line));
  journal_entry former;
  post_components(stored, former, text_in(stored.record.get(), at.taken, line), item, stock);
  for (posting_line& posting : former.lines) posting.amount = -posting.amount;
  std::ranges::copy(former.lines, std::back_inserter(entry.lines));
  post_components(stored, entry, now, item, stock);
  occ_put_text2(stored.record.get(), at.taken, line, now.c_str());
}

// Behind the lines that the document names, one for each account has what was corrected, however often.
bool line_postings::post_anew() {
  record_buffer* const journal = stored.journal.get();
  const int last = entry.lines.empty() ? 0 : last_named();
  const std::vector<posting_line> behind = postings_in(journal, last ? last + 1 : 0);
  for (const posting_line& line : entry.lines) {
    const auto same = std::ranges::find_if(behind, [&](auto& other) { return stands_there(line, other); });
    const int posting = same != behind.end() ? last + 1 + static_cast<int>(same - behind.begin())
                                             : occ_count(journal, tj::text::amount) + 1;
    put_number_in(journal, tj::text::amount, posting,
                  number_in(journal, tj::text::amount, posting) + line.amount);
    put_line_account_in(journal, tj::value::account, posting, account_of(line));
  }
  return tj_write(b.database, journal);
}

// The corrections of one day share a journal record. Unlike that of a payment it has no name.
bool line_postings::post_correction(std::uint16_t on) {
  if (entry.lines.empty()) return true;
  record_buffer* const r = stored.record.get();
  const posting_head own = head_of_entry(stored.journal.get());
  for (int n = occ_count_values(r, journal_links); n > 2; --n) {
    record_ptr journal = lock_of(b.database, T_TJ, occ_value(r, journal_links, n));
    const posting_head head = head_of_entry(journal.get());
    if (!journal || head.day != on || head.name) continue;
    std::ranges::copy(postings_in(journal.get()), std::back_inserter(entry.lines));
    sum_up(entry.lines);
    if (!entry.lines.empty()) return post_entry(stored, entry, head, journal.release());
    occ_delete_value(r, journal_links, n);
    return tj_delete(b.database, journal.release());
  }
  return post_later(stored, entry, own.source, on);
}

void line_postings::charge_job(int line, amount more, const composite_account& has_it) {
  record_buffer* const r = stored.record.get();
  entry.add(account(to_others(line)), more);
  entry.add(has_it, -more);
  put_number_in(r, jn::text::cost_since, line, number_in(r, jn::text::cost_since, line) + more);
  renew_job_bill(line);
}

bool line_postings::write_charges(std::uint16_t on) {
  sum_up(entry.lines);
  return post_correction(on) && rcwrtd(b.database, stored.record) &&
         renew_billed_costs(b.database, read_of(b.database, T_JN, stored.address).get());
}

// Mostly nothing has become of it, and whoever has it on the screen isn't disturbed.
bool line_postings::write(const std::set<mlDMA>& moved, const filing& corrected) {
  entry.usual = usual_parts(at.centres ? centres_in(stored.record.get(), at.centres) : composite_account{},
                            stored.journal.get());
  settle_stored(b, stored.record.get(), at.settled, date, moved, kept, corrected, entry);
  sum_up(entry.lines);
  const bool is_as_before = !has_posted && entry.lines.empty();
  if (is_as_before && !rccmp(stored.record.get(), stored.old_record.get())) return true;
  return (are_closed() ? post_correction(day) : post_anew()) && rcwrtd(b.database, stored.record) &&
         (at.table != T_JN ||
          renew_billed_costs(b.database, read_of(b.database, T_JN, stored.address).get()));
}
