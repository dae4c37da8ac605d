// What a job has taken before its bill was typed costs the job what the goods did.
//
// They left the stock at their usual cost, and the bill has posted to the cost of sales what they have cost
// beside that (document/short_sales.h). From there their entry moves it into the job's work in progress, and
// so it does with the cents that unit costs couldn't tell of the last goods there were. That is worked out
// anew whenever something brings such goods, or has moved them and is put right or voided: so nobody has to
// take it back. Goods at average cost bear it themselves, but for those cents, and a standard stays what it
// is.
#pragma once
#include <string>

#include "modules/document/document.h"

bool charge_jobs_anew(const filing&);  // it is on file, or was voided or deleted. False: one can't be written
// The same for goods that are about to be taken for a job, on an entry that is put right: what they have cost
// by now beside what is booked for them, in cents. `taken`: from which stock entries they would go.
amount dearer_for_job(const document_block&, mlDMA item, const std::string& taken);
