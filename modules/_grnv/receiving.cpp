// What is shipped straight from the grower: lots that lack what the invoice sells are received with it.
#include "grnv.h"

int purchase_field() { return 0; }
int contract_field() { return 0; }
void ask_about_receiving(invoice_block&) {}
bool receive_missing(filing&) { return true; }
