// What a job's customer is billed for a line: an amount, or how it follows from what the line costs. The key
// that ends the field tells how: + adds what was typed to the cost, * and / multiply and divide it; else it
// is the margin in percent. No margin reaches 100, and goods that went back have none below 0: such a figure
// is the amount itself.
//
// The rule: what follows from the cost goes on following it, until it has been billed. An amount that was
// typed, or taken away, stays so.
#pragma once
#include "fields.h"

struct job_bill {
  field amount;
  field told;    // hidden: the key and the figure, "%2500"; "=20000" the amount itself; empty: none typed
  field billed;  // when
  field billed_quantity;  // not empty: the line was billed, or is a part of one that was
};

void job_bill_typed(const job_bill&, amount cost, int line);
bool follows_cost(field told, int line);
void renew_job_bill(const job_bill&, amount cost, int line);  // the line may cost something else now
// Another quantity was typed, or the line costs something else. What leaves a billed line, or comes back,
// takes its part along.
void divide_job_bill(const job_bill&, amount before, amount now, int line);
// A billed line that costs more than was billed keeps its amount.
void divide_job_cost(const job_bill&, amount before, amount now, int line);
