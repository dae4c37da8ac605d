// What is paid later for an invoice of a closed period is new money, and the invoice is filed again with it.
// Nothing of that period may change by it.
#include <map>
#include <tuple>

#include "alerts/alerts.h"
#include "inside.h"
#include "tables/tj.h"

namespace {

using posted_to = std::tuple<std::uint16_t, mlDMA, mlDMA, mlDMA>;  // day, name, account, centre

struct postings {
  std::map<posted_to, amount> closed, open;  // by whether the day is outside the period
  void add(const record_buffer* journal);
};

void postings::add(const record_buffer* journal) {
  if (!journal || fixed_int(journal, tj::fixed::flags) & tj::flags::voided) return;
  const std::uint16_t day = day_in(journal, tj::fixed::date);
  auto& sums = outside_period(day) ? closed : open;
  const column amounts(journal, tj::text::amount);
  for (int line = 1; line <= amounts.lines(); ++line)
    sums[{day, occ_value(journal, tj::value::name, 1), occ_value(journal, tj::value::account, line),
          occ_value(journal, tj::value::centre_1, line)}] += amounts.number(line);
  std::erase_if(sums, [](const auto& sum) { return !sum.second; });
}

postings stored_postings(const document_block& b) {
  postings all;
  const record_ptr document = read_of(b.database, b.kind->table, b.doc_address);
  for (int n = occ_count_values(document.get(), journal_links); n > 0; --n)
    all.add(read_of(b.database, T_TJ, occ_value(document.get(), journal_links, n)).get());
  return all;
}

}

bool only_money_is_new(document_block& b) {
  const bool is_sale = b.kind->table == T_INVOICE || b.kind->table == T_SEED_INVOICE;
  if (!is_sale || !b.stored_loaded) return false;
  const postings before = stored_postings(b);
  bool is_so = false;
  held_alerts told;
  all_or_nothing(b.database, [&] {
    filing f = begin_filing(b);
    const postings now = post_document(f) ? stored_postings(b) : before;
    is_so = now.closed == before.closed && now.open != before.open;
    return false;
  });
  told.texts.clear();  // the filing itself tells them
  return is_so;
}
