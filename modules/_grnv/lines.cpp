// What follows when a column of a line, or an amount of the foot, is typed.
#include "grnv.h"

int quantity_field() {
  invoice_block& m = current_invoice();
  if (!m.screen || !may_change(m)) return 0;
  renew_line(m, current_pws()->curline);
  add_up_invoice(m);
  return 0;
}

void renew_line(invoice_block& m, int line) {
  constexpr amount units_in_cent = quantity_one * quantity_one / money_one;
  if (m.at.shipped.empty(line)) m.at.shipped.put(m.at.ordered.text(line), line);
  put_money_or_none(m, m.at.amount,
                    rounded_product(m.at.price.number(line), m.at.shipped.quantity(line), units_in_cent),
                    line);
}

int unit_field() { return 0; }
int pls_field() { return 0; }
int weigh() { return 0; }
int show_stock() { return 0; }
int store_currency() { return 0; }
int treatment_field() { return 0; }
