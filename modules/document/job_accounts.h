// Time tickets, purchase invoices and stock that is taken for a job charge it. Whatever else is posted to an
// account of the job is no part of its costs, and no customer is billed for it.
#pragma once
#include "document.h"
#include "fields.h"

// Asks whoever posts more to a job than the stored version did. `debit`: of a line. False: the clerk doesn't
// want that, and is there.
bool may_miss_jobs(const document_block&, field account, const std::function<amount(int line)>& debit);

// "This isn't charged to job SHED ...": what the user is told of it.
std::string misses_job(mlDMA job);

// Likewise, about one line. `told`: what would charge the job.
bool may_miss_job(mlDMA job, field account, int line, const char* told);
