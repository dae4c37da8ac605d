#pragma once
#include "record/check.h"

// Names the invoices that aren't wholly in the journal, and gives their number. Filing never leaves one so;
// a file that was damaged, or that another program wrote, may have them.
int check_invoices(int database, const tell_fault&);
