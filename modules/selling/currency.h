// Invoices in a foreign currency. The books get home amounts, and converting those back may miss a cent of
// what was agreed: so the invoice also keeps the figures as they stood on the screen, for its forms and for
// whoever looks at it again.
#pragma once
#include "modules/document/document.h"
#include "modules/document/records.h"

// Where a kind of invoice keeps them
struct currency_columns {
  int currency, exchange_rate, price, amount, tax, cash;  // texts: as the customer was told
  int shipped, unit_price;                                // as the books have it
  int item;                                               // value
};
struct foreign_invoice {
  const currency_columns& kept;
  field date, price, line_amount, tax, cash, total;
  amount price_unit = 1;  // how many units of a stored price one of a shown price has
};

// Inside the change. `in_stored_currency`: the screen's came with the invoice. `same_totals`: they are those
// on file.
void store_currency(const filing&, const foreign_invoice&, bool in_stored_currency, bool same_totals);
// For `shown`. True: the totals must be added up, the tax as it stands.
bool show_currency(document_block&, const foreign_invoice&, bool& in_stored_currency);
