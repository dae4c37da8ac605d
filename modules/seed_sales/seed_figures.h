// What a line of seed comes to: its quantity, price and amount follow from each other, as on all documents
// (modules/document/line_figures.h). But its unit may change, and orders tell prices line by line.
//
//   const conversion stays_his(amount_on_line(f), line);
//   const amount for_all = amount_for_all(f, line);
//   ...                                               // the line is charged by its price
//   if (for_all) ...                                  // but for this, from which the price follows
//   mark_price_of_amount(f, line);
#pragma once
#include "modules/document/line_figures.h"
#include "modules/document/typed.h"

// The amount, while anything is typed that may change it: one that was typed is converted.
field amount_on_line(const line_figures&);
// While a quantity is being typed: the amount of however many there are. 0: their price holds.
amount amount_for_all(const line_figures&, int line);
// While a price is being typed: the amount gives way. True: the price was a mistake, and the amount is back.
bool goes_by_amount_again(const line_figures&, int line);
// None are left on the line: the amount waits for another quantity.
void set_amount_aside(const document_block&, const line_figures&, int line);
// The clerk has typed the amount, and that has told the price.
void mark_price_of_amount(const line_figures&, int line);
// Before seed is named: it costs what he has told, also where he has typed the amount and emptied the price.
void take_price_of_amount(const line_figures&, int line);
