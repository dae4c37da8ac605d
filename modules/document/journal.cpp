/*
 * Builds the lines of a document's journal record, posts them, and reads them back from a stored
 * one. Callers fill a journal_entry through completed and add, may let centre_shares move amounts
 * to centres, and hand the entry with a head to post_entry. That checks the lines, ends them with
 * a marker and passes them to tj_create. head_of_entry and postings_in turn a stored record into
 * the same head and lines, which sum_up condenses and same_lines compares.
 */
#include "journal.h"

#include "alerts/alerts.h"
#include "inside.h"
#include "rightskit/rightskit.h"
#include "tables/tj.h"

composite_account journal_entry::completed(composite_account a) const {
  for (int n = 1; n < a.parts; ++n)
    if (!a[n]) a[n] = usual[n];
  // Runs upwards after the filling, so that one gap empties the centres behind it: 5, 0, 7, 8
  // becomes 5, 0, 0, 0.
  for (int n = 1; n < 4; ++n)
    if (!a.centres[n - 1]) a.centres[n] = 0;
  return a;
}

int journal_entry::add(const composite_account& a, amount debit) {
  lines.push_back(posting_to(a, debit));
  return static_cast<int>(lines.size());
}

void journal_entry::add_unless_0(mlDMA account, mlDMA centre, amount debit) {
  if (debit) add({account, {centre}}, debit);
}

void centre_shares::give(mlDMA account, mlDMA centre, amount debit) {
  entry.add_unless_0(account, centre, debit);
  given[account] += debit;
}

void centre_shares::take_from_none() {
  // With 30 given to one centre and 20 to another, the account gets -50 without a centre. The sums
  // stay in `given`, so a second call would take them again.
  for (const auto& [account, debit] : given) entry.add_unless_0(account, 0, -debit);
}

composite_account usual_parts(composite_account head, const record_buffer* previous) {
  const bool has_none = previous && occ_count_values(previous, tj::value::account) &&
                        !occ_count_values(previous, tj::value::centre_1);
  if (!head.centres[0] && !has_none) head.centres[0] = get_global_record()->default_centre;
  return head;
}

bool departments_have_shares() {
  const flag_scope quiet(current_pws(), flag::quiet);
  return user_has_module(area::first_centre_postings);
}

posting_head head_of_entry(const record_buffer* journal) {
  // The exported bit is masked out, so that a record posted with this head doesn't inherit it.
  return {.name = occ_value(journal, tj::value::name, 1),
          .kind = static_cast<std::uint16_t>(fixed_int(journal, tj::fixed::flags) & ~tj::flags::exported),
          .day = day_in(journal, tj::fixed::date),
          .source = static_cast<std::uint16_t>(fixed_int(journal, tj::fixed::kind))};
}

std::vector<posting_line> postings_in(const record_buffer* journal, amount first) {
  std::vector<posting_line> lines;
  const column amounts(journal, tj::text::amount);
  for (int n = static_cast<int>(first); n && n <= amounts.lines(); ++n)
    lines.push_back(posting_to(posted_account(journal, n), amounts.number(n)));
  return lines;
}

bool stands_there(const posting_line& a, const posting_line& b) {
  return a.account == b.account && std::ranges::equal(a.part, b.part) && a.job == b.job;
}

void sum_up(std::vector<posting_line>& lines) {
  std::vector<posting_line> sums;
  for (const posting_line& line : lines) {
    const auto same = std::ranges::find_if(sums, [&](auto& sum) { return stands_there(line, sum); });
    if (same != sums.end())
      same->amount += line.amount;
    else
      sums.push_back(line);
  }
  // Waits for the whole pass, because a sum may touch 0 on its way: 100, -100 and 30 leave 30.
  std::erase_if(sums, [](const posting_line& sum) { return !sum.amount; });
  lines = std::move(sums);
}

bool same_lines(const std::vector<posting_line>& a, const std::vector<posting_line>& b) {
  // Order counts: the same lines in another order are different ones.
  return std::ranges::equal(a, b, [](const posting_line& x, const posting_line& y) {
    return x.amount == y.amount && stands_there(x, y);
  });
}

mlDMA post_entry(const filing& f, journal_entry& entry, const posting_head& head, record_buffer* previous) {
  const mlDMA document = f.entry ? head_of(f.entry.get())->address : f.address;
  return post_entry(f.notes.database, document, entry, head, previous);
}

mlDMA post_entry(int db, mlDMA document, journal_entry& entry, const posting_head& head,
                 record_buffer* previous) {
  constexpr amount largest = 1000000000000000;  // cents: thousands of them still fit into a balance
  const bool complete =
      std::ranges::all_of(entry.lines, [](const posting_line& l) { return l.account || !l.amount; });
  const bool fits = std::ranges::all_of(
      entry.lines, [](const posting_line& l) { return -largest <= l.amount && l.amount <= largest; });
  if (!complete || !fits) {
    // This way out doesn't reach tj_create, so the record is freed here.
    rcdmp(previous);
    show_alert(alert::plain, complete ? "An amount is too large"
                                      : "An amount would go to no account.\r"
                                        "The System Defaults show which usual account is missing.");
    return 0;
  }
  // Comes after the checks, which would take the marker for a line, and before data() is read,
  // since push_back may move the lines. The marker stays in the entry.
  entry.lines.push_back({0, end_of_postings});
  const posting_block block{.account = head.name,
                            .document = document,
                            .kind = head.kind,
                            .day = head.day,
                            .source = head.source,
                            .lines = entry.lines.data(),
                            .previous = previous};
  return tj_create(db, get_global_record()->tables[T_TJ][db].number, &block);
}
