// What follows when a quantity, a price or an amount is typed.
#include "nv.h"

// From a column of the sale to its fellow among the costs, and back.
int cost_price_cols() {
  const nv_fields& at = invoice_block().at;
  const std::pair<field, field> steps[] = {{at.ordered, at.ordered},
                                           {at.shipped, at.shipped},
                                           {at.item, at.item},
                                           {at.description, at.description},
                                           {at.price, at.cost},
                                           {at.cost, at.price},
                                           {at.line_amount, at.cost_account},
                                           {at.cost_account, at.line_amount},
                                           {at.sales_account, at.stock_account},
                                           {at.taxable, at.stock_account},
                                           {at.stock_account, at.sales_account}};
  for (const auto& [from, to] : steps)
    if (from.is_current()) return to.go(current_pws()->curline), 0;
  return 0;
}
