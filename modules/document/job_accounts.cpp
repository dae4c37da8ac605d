/*
 * Finds out whether a document posts more to a job than its stored version did, and asks the user
 * about it. The lines are summed for each job before any is judged, so moving an amount between
 * two lines of the same job raises no question.
 */
#include "job_accounts.h"

#include <map>

#include "alerts/alerts.h"
#include "composite_account.h"
#include "lines.h"
#include "records.h"
#include "tables/job.h"
#include "tables/memorize.h"
#include "tables/tj.h"

std::string misses_job(mlDMA job) {
  return "This isn't charged to job " + get::number_of(T_JOB, job) +
         ", and its customer won't be billed for it.\r";
}

bool may_miss_job(mlDMA job, field account, int line, const char* told) {
  // The literals stay apart because the F of "File" would otherwise be read as part of the hex
  // escape.
  const std::string question = misses_job(job) + told + "\xFE" + "File anyway";
  return ask_yes_no(message::caution, question.c_str()) || refuse_filing(nullptr, account, line);
}

// Of the document that a new one repeats.
static record_ptr journal_of_template(const document_block& b) {
  // A stored document looks up address 0 here, so a template counts only for a new one.
  const record_ptr memorized = read_of(b.database, T_MEMORIZE, b.doc_address ? 0 : b.memorized_source),
                   document(rcred(b.database, occ_value(memorized.get(), memorize::value::document, 1)));
  return journal_of(document.get());
}

// Whoever memorizes a document is asked for all that will be made from it, also about lines that get their
// amount each time.
bool may_miss_jobs(const document_block& b, field account, const std::function<amount(int line)>& debit) {
  if (current_pws()->script_mode) return true;
  const field jobs = account.behind(composite_account::parts - 1);
  std::map<mlDMA, amount> posted;
  for (int line = account.lines(); line; --line) posted[jobs.link(line)] += debit(line);
  for (int n = b.doc_address ? occ_count(b.stored_tj, tj::text::amount) : 0; n; --n)
    posted[occ_value(b.stored_tj, tj::value::job, n)] -= number_in(b.stored_tj, tj::text::amount, n);
  // With 100.00 stored and lines of 100.00 and 50.00 now, 50.00 is left and the job's first line
  // is asked about; 60.00 and 40.00 leave nothing. Jobs already in the template's journal are
  // passed over.
  const record_ptr repeated = journal_of_template(b);
  for (int line = 1; line <= account.lines(); ++line)
    if (const mlDMA job = jobs.link(line); job && (posted[job] > 0 || (b.memorize_key && !debit(line))) &&
                                           !occ_locate_value(repeated.get(), tj::value::job, job))
      return may_miss_job(job, account, line,
                          "Purchase invoices, time tickets and stock taken for jobs are.");
  return true;
}
