// Prices of the lines: groups that are priced together, and discount lines.
#include "grnv.h"

void price_lines(invoice_block&, int) {}
