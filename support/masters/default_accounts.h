// Which kinds of entries have a default account, in the order and the words of the System Defaults.
#pragma once
#include <algorithm>

#include "masters.h"
#include "tables/defaults.h"
#include "tables/gl.h"

// Lists the default accounts that can be set, each with its words and its place in the defaults.
// Two of them, for receivables and payables, also name the flag that an account must have and the
// text for one that hasn't; the others leave these at 0 and empty, so there's nothing to check.
// line_of_default leads back from a place to the line, which is the entry's position in the array.
struct default_account {
  const char* purpose;
  int place;
  std::uint32_t kind = 0;  // that it must be of, or the balances of customers and vendors would never move
  const char* is_not = "";
};
// The order counts: moving an entry changes what line_of_default gives for it and for those it
// passes, while its place in the defaults stays.
inline constexpr default_account default_accounts[] = {
    {"Accounts receivable", defaults::accounts::receivable, gl::flags::receivable, no_receivable_account},
    {"Sales", defaults::accounts::sales},
    {"Sales tax", defaults::accounts::sales_tax},
    {"Discounts given", defaults::accounts::discounts},
    {"Cash sales and receipts", defaults::accounts::sales_cash},
    {"Card sales", defaults::accounts::sales_cash_2},
    {"Customers' prepayments", defaults::accounts::receipts},
    {"Other receivables", defaults::accounts::receivable_2},
    {"Inventory", defaults::accounts::inventory},
    {"Cost of goods sold", defaults::accounts::cost_of_sales},
    {"Cost variance", defaults::accounts::cost_variance},
    {"Accounts payable", defaults::accounts::payable, gl::flags::payable, no_payable_account},
    {"Purchases", defaults::accounts::purchases},
    {"Freight", defaults::accounts::freight},
    {"Cash purchases and checks", defaults::accounts::purchase_cash},
    {"Purchases paid by card", defaults::accounts::purchase_card},
    {"Offset of balance adjustments", defaults::accounts::balance_offset},
    {"Payroll checking", defaults::accounts::payroll_cash},
    {"Wages", defaults::accounts::wages},
    {"Federal income tax", defaults::accounts::federal_tax},
    {"State income tax", defaults::accounts::state_tax},
    {"Local income tax", defaults::accounts::local_tax},
    {"Social Security withheld", defaults::accounts::fc_tax},
    {"Social Security, our share", defaults::accounts::fc_tax_2},
    {"Cost of Social Security", defaults::accounts::fc_tax_3},
    {"Medicare withheld", defaults::accounts::me_tax},
    {"Medicare, our share", defaults::accounts::me_tax_2},
    {"Cost of Medicare", defaults::accounts::me_tax_3},
    {"Federal unemployment owed", defaults::accounts::fc3_liability},
    {"Cost of federal unemployment", defaults::accounts::fc3_expense},
    {"State unemployment owed", defaults::accounts::su_liability},
    {"Cost of state unemployment", defaults::accounts::su_expense},
    {"State disability owed", defaults::accounts::sd_tax},
    {"Cost of state disability", defaults::accounts::sd_tax_3},
    {"Other payroll tax 1 owed", defaults::accounts::ot1_tax},
    {"Cost of other payroll tax 1", defaults::accounts::ot1_tax_3},
    {"Other payroll tax 2 owed", defaults::accounts::ot2_tax},
    {"Cost of other payroll tax 2", defaults::accounts::ot2_tax_3},
};

inline int line_of_default(int place) {
  const auto* const found = std::ranges::find(default_accounts, place, &default_account::place);
  return static_cast<int>(found - default_accounts) + 1;
}
