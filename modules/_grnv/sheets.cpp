// Seed that was cleaned, treated or bagged for a customer: the sheet's lines become lines of the invoice.
#include "grnv.h"

int sheet_field() { return 0; }
