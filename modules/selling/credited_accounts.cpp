#include "credited_accounts.h"

#include <algorithm>
#include <map>
#include <set>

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

composite_account as_posted(composite_account a) {
  if (!a.centres[0]) a.centres[0] = get_global_record()->default_centre;
  return a;
}

void follow(composite_account& a, const corrected_account& sale) {
  if (a.account == sale.before.account) a.account = sale.now.account;
  if (std::ranges::equal(a.centres, sale.before.centres)) std::ranges::copy(sale.now.centres, a.centres);
  if (a.job == sale.before.job) a.job = sale.now.job;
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

// What departments get of the tax and of what is owed stands behind all others. It goes with a department of
// which nothing is left.
struct department_shares {
  std::map<mlDMA, std::set<mlDMA>> gone_to = {};

  void add(mlDMA before, mlDMA now) { gone_to[before].insert(now); }
  mlDMA now(mlDMA centre) const {
    const auto found = gone_to.find(centre);
    return centre && found != gone_to.end() && found->second.size() == 1 ? *found->second.begin() : centre;
  }
};

struct posted_memo {
  posted_memo(int db, mlDMA address)
      : record(lock_of(db, T_INVOICE, address)),
        journal(lock_of(db, T_TJ, occ_value(record.get(), journal_links, 1))) {}

  void put(int posting, const composite_account& now) {
    composite_account before;
    trnaccount(journal.get(), posting, &before, nullptr, 0);
    for (int n = 0; n < now.parts; ++n) {
      if (now[n] == before[n]) continue;
      occ_put_value(journal.get(), tj::value::account + n, posting, now[n]);
      changed = true;
    }
  }
  void follow(const corrected_account& head, const credited_line& of_line);
  void put_head(const composite_account&, int centres);
  bool write() {
    if (!changed) return true;
    const int db = record->database;
    const bool counts = !(fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided);
    return (counts ? tj_write(db, journal.get()) : rcwrt(db, journal.get()) != 0) && rcwrtd(db, record);
  }

  record_ptr record, journal;
  bool changed = false;
};

void posted_memo::follow(const corrected_account& head, const credited_line& of_line) {
  const std::map<int, int> lines = lines_by_posting(record.get());
  const int last = lines.empty() ? 0 : lines.rbegin()->first;
  department_shares shares;
  int line = 0;
  for (int n = 1; n <= occ_count(journal.get(), tj::text::amount); ++n) {
    composite_account a;
    trnaccount(journal.get(), n, &a, nullptr, 0);
    const mlDMA department = a.centres[0];
    if (const auto own = lines.find(n); own != lines.end()) line = own->second;
    if (n > last) {
      a.centres[0] = shares.now(department);
    } else {
      const auto sold = line && of_line ? of_line(record.get(), line, a.account) : std::nullopt;
      ::follow(a, sold.value_or(head));
      shares.add(department, a.centres[0]);
    }
    put(n, a);
  }
}

void posted_memo::put_head(const composite_account& now, int centres) {
  for (int n = 1; n < now.parts; ++n) occ_put_value(record.get(), centres, n, now[n]);
  changed = true;
}

}

bool follow_sale(const filing& f, int centres, const credited_line& of_line) {
  if (!f.old_record) return true;
  const corrected_account head{head_of_sale(f.old_record.get(), centres),
                               head_of_sale(f.record.get(), centres)};
  for (const record_ptr& stored : memos_on(f.record.get())) {
    if (!occ_value(stored.get(), journal_links, 1)) continue;  // it has posted nothing
    posted_memo memo(f.notes.database, head_of(stored.get())->address);
    if (!memo.record || !memo.journal) return false;
    if (keeps_to_period(f.notes) && outside_period(day_in(memo.journal.get(), tj::fixed::date))) continue;
    const composite_account own = head_of_sale(memo.record.get(), centres);
    const bool goes_along = own == head.before && !(head.now == head.before);
    memo.follow(goes_along ? corrected_account{as_posted(head.before), as_posted(head.now)}
                           : corrected_account{as_posted(own), as_posted(own)},
                of_line);
    if (goes_along) memo.put_head(head.now, centres);
    if (!memo.write()) return false;
  }
  return true;
}
