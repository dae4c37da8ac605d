/*
 * Builds the same set of pairs, stock entry and job, twice: once from the entries through their
 * journal records, once from the lists that the jobs keep. A pair found in only one of the two is
 * a fault, and check_job_stock tells and counts it.
 */
#include "book_checks.h"

#include <set>

#include "bookkit/company.h"
#include "pws.h"
#include "slotio/items.h"
#include "tables/jn.h"
#include "tables/job.h"
#include "tables/tj.h"

// By entry and job
using taken_for = std::set<std::pair<mlDMA, mlDMA>>;

static taken_for by_entries(int db) {
  taken_for all;
  for_each_record(db, jn::table, [&](const record_buffer* r) {
    const std::int64_t flags = fixed_int(r, jn::fixed::flags);
    // A voided entry gives no pairs, so a job that still names it is told.
    if (!(flags & jn::flags::for_job) || flags & jn::flags::voided) return;
    // The jobs stand in the entry's journal record, maybe on several lines; the set keeps each
    // pair once. A job that can't be read is left out.
    const record_ptr journal(rcred(db, occ_value(r, jn::value::journal, 1)));
    for (int n = occ_count_values(journal.get(), tj::value::job); n; --n)
      if (const mlDMA job = occ_value(journal.get(), tj::value::job, n); record_ptr(rcred(db, job)))
        all.emplace(head_of(r)->address, job);
  });
  return all;
}

static taken_for by_jobs(int db) {
  taken_for all;
  for_each_record(db, job::table, [&](const record_buffer* r) {
    for (int n = occ_count_values(r, job::value::entries); n; --n)
      if (const mlDMA entry = occ_value(r, job::value::entries, n)) all.emplace(entry, head_of(r)->address);
  });
  return all;
}

int check_job_stock(int db, const tell_fault& tell) {
  const flag_scope quiet(current_pws(), flag::quiet);
  const taken_for entries = by_entries(db), jobs = by_jobs(db);
  taken_for one_sided;
  // Needs both sides in ascending order, which std::set gives. Entries {(5,1), (5,2)} and jobs
  // {(5,2), (6,2)} leave (5,1) and (6,2).
  std::ranges::set_symmetric_difference(entries, jobs, std::inserter(one_sided, one_sided.end()));
  for (const auto& [entry, job] : one_sided) {
    const record_ptr e(rcred(db, entry)), j(rcred(db, job));
    tell(("Job " + text_in(j.get(), job::text::number) + " and stock entry " +
          text_in(e.get(), jn::text::number) + " don't name each other")
             .c_str());
  }
  return static_cast<int>(one_sided.size());
}
