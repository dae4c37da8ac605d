#include "buying.h"
#include "modules/document/records.h"

void list_on_jobs(const filing& f, const record_buffer* r, int jobs, int list, bool listed) {
  const int db = f.notes.database;
  for (int line = r ? occ_count_values(r, jobs) : 0; line > 0; --line) {
    const mlDMA address = occ_value(r, jobs, line);
    record_ptr job = lock_of(db, T_JOB, address);
    if (job && (listed ? add_link(job.get(), list, f.address) : remove_link(job.get(), list, f.address)))
      rcwrtd(db, job);
  }
}
