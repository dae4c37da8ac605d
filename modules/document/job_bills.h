// What a job's customer is billed for a line: an amount, or how it follows from what the line costs. The key
// that ends the field tells how: + adds what was typed to the cost, * and / multiply and divide it; else it
// is the margin in percent. No margin reaches 100, and goods that went back have none below 0: such a figure
// is the amount itself. Above 90 the user is asked which of the two he means.
//
// The rule: it is what the line is worth to the customer as it stands, whether an invoice has billed it or
// not. What follows from the cost goes on following it; an amount that was typed, or taken away, stays so.
// What was billed the invoice tells (jobcost/charges.h), and once it is void the line is billed again as it
// stands then.
#pragma once
#include "fields.h"

struct job_bill {
  field amount;
  field told;  // hidden: the key and the figure, "%2500"; "=20000" the amount itself; empty: none typed
};

void job_bill_typed(const job_bill&, amount cost, int line);
bool follows_cost(const std::string& told);  // and is no amount itself
amount bill_as_told(const std::string& told, amount cost);
void renew_job_bill(const job_bill&, amount cost, int line);  // the line may cost something else now
void put_job_bill(const job_bill&, const std::string& told, amount cost, int line);  // as it was told before

// After Ctrl+G. Whoever divides a line corrects the quantities of both, and doesn't see the agreed price on
// the page for jobs: the customer would pay that twice.
void ask_for_price_of_copy(const job_bill&, int copy);
