// An invoice keeps the currency that it was made in, and its figures in that.
#include "modules/selling/currency.h"

#include "storing.h"

using text = seed_invoice::text;
// The order of these entries must follow the members of currency_columns, since they are matched
// by place alone.
constexpr currency_columns columns{text::currency,       text::exchange_rate, text::foreign_price,
                                   text::foreign_amount, text::foreign_tax,   text::foreign_cash,
                                   text::shipped,        text::unit_price,    seed_invoice::value::variety};

// Both storing and showing go through this one list of fields.
static foreign_invoice figures_of(const invoice_block& m) {
  return {columns, m.at.date, m.at.price, m.at.amount, m.at.tax, m.own.cash, m.at.total};
}

void store_currency(const filing& f) {
  const invoice_block& m = invoice_of(f.notes);
  record_buffer* const screen = f.screen.get();
  const amount total = m.own.on_account.in(screen).number() + m.own.cash.in(screen).number();
  // A new invoice has no old record, so its totals never count as unchanged. The comparison uses
  // account and cash together.
  const bool same_totals = f.old_record && posted_total(f.old_record.get(), f.journal.get()) == total;
  store_currency(f, figures_of(m), m.in_stored_currency, same_totals);
}

// Sums are renewed only if the shared function reports true.
void show_currency(document_block& b) {
  invoice_block& m = invoice_of(b);
  if (show_currency(m, figures_of(m), m.in_stored_currency)) add_up_invoice(m);
}
