/*
 * Enters a document in, or takes it out of, a list on each job record that one of its fields
 * names. The jobs are gathered beforehand from the stored record and from the accounts on the
 * screen.
 */
#include "buying.h"
#include "modules/document/records.h"

void list_on_jobs(const filing& f, const record_buffer* r, int jobs, int list, bool listed) {
  const int db = f.notes.database;
  for (int line = r ? occ_count_values(r, jobs) : 0; line > 0; --line) {
    const mlDMA address = occ_value(r, jobs, line);
    record_ptr job = lock_of(db, T_JOB, address);
    // A job is written back only when its list has changed.
    if (job && (listed ? add_link(job.get(), list, f.address) : remove_link(job.get(), list, f.address)))
      rcwrtd(db, job);
  }
}

std::vector<mlDMA> listing_jobs(const purchase_block& m, const record_buffer* stored, int jobs) {
  std::vector<mlDMA> all;
  for (int n = occ_count_values(stored, jobs); n > 0; --n) all.push_back(occ_value(stored, jobs, n));
  const field job = m.at.account.behind(composite_account::parts - 1);
  for (int line = m.at.account.lines(); line > 0; --line) all.push_back(job.link(line));
  // Lines without a job gave 0 here.
  std::erase(all, 0);
  return all;
}
