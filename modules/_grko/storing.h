// Between the screen and the record.
#pragma once
#include "grko.h"

void complete_order(filing&);  // what the description's fields don't copy; changes nothing but the record
// Quantities and prices of lines that are sold by pure live seed, which records keep in bulk.
void show_pure_seed(const order_block&);
void show_pure_line(const order_block&, const record_buffer* order, int from, int to);
