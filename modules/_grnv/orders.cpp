// Sales orders that are shipped: their open lines become lines of the invoice.
#include "grnv.h"

int order_field() { return 0; }
