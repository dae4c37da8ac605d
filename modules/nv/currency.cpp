// An invoice keeps the currency that it was made in, and its figures in that.
#include "modules/selling/currency.h"

#include "life.h"
#include "lines.h"
#include "tables/nv.h"

using text = nv::text;
// Filled by position: two text columns that change places still compile, but then one figure is
// stored as another.
constexpr currency_columns columns{text::currency,       text::exchange_rate, text::foreign_price,
                                   text::foreign_amount, text::foreign_tax,   text::foreign_cash,
                                   text::shipped,        text::unit_price,    nv::value::item};

static foreign_invoice figures_of(const nv_block& m) {
  return {columns,  m.at.date,  m.at.price, m.at.line_amount,
          m.at.tax, m.own.cash, m.at.total, units_in_shown_price(m)};
}

void store_currency(const filing& f, bool same_totals) {
  const nv_block& m = invoice_of(f.notes);
  // Four arguments pick the shared overload, so this doesn't call itself.
  store_currency(f, figures_of(m), m.in_stored_currency, same_totals);
}

void show_currency(document_block& b) {
  nv_block& m = invoice_of(b);
  // Totals are worked out again only if the shared overload returns true, and a tax that was typed
  // outlasts that.
  if (show_currency(m, figures_of(m), m.in_stored_currency)) calculate_totals(m, totals::tax_as_it_stands);
}
