#pragma once
#include "record/check.h"

// Holds what invoices count as paid against the receipts, checks and credit memos that stand. A payment that
// its invoice doesn't name is a fault; other differences are only told.
int check_payments(int database, const tell_fault&);
