// The till: how a sale is paid, and tools for its lines.
#include "grnv.h"

int tendered_field() { return 0; }
int paid_by_field() { return 0; }
int sort_lines() { return 0; }
int open_pdf() { return 0; }
void blank_at_till(invoice_block&) {}
void show_at_till(invoice_block&) {}
void settle_till(invoice_block&) {}
void show_line_to_customer(const invoice_block&, int) {}
