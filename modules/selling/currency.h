// Invoices in a foreign currency. The books get home amounts, and converting those back may miss a cent of
// what was agreed: so the invoice also keeps the figures as they stood on the screen, for its forms and for
// whoever looks at it again.
#pragma once
#include "modules/document/document.h"
#include "modules/document/fields.h"

// Where an invoice has them, on the screen and in its record.
struct currency_figures {
  field price, line_amount, tax, cash, total;  // purchases have their freight for `tax`, and no cash
  int currency;                                // the text; the rate and the foreign figures stand behind it
  int shipped, unit_price, item;               // a line with the same ones as before is still the same
  amount price_units;                          // of the record's prices, in one of the screen's: 1 or 100
};
// `is_shown_so`: the screen shows it in its own currency. `same_totals`: as the stored version has them.
void store_currency(const filing&, const currency_figures&, bool is_shown_so, bool same_totals);
// Once the invoice is shown: gives whether that is in its own currency now. The totals have to be added up
// again when it is, or was.
bool show_currency(document_block&, const currency_figures&, bool was_shown_so);
// A document is in the currency of the order that it is made from, or of the invoice that it credits, unless
// the clerk has chosen another one. `former`: that of an order or invoice that was named first.
void take_currency(const document_block&, const std::string& former, const std::string& currency);
