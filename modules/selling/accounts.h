// The lines of a sale that turns out to be another customer's: he may have prices, a sales account or a mask
// of his own. They become what they would be had he been typed at once, but for what the clerk has typed.
//
//   const auto typed = typed_accounts(m, former_customer);
//   take_conditions(m, customer);
//   renew_prices(m);
//   renew_accounts(m, typed);
#pragma once
#include "selling.h"

void take_sales_accounts(sale_block&, const record_buffer* customer);  // his account and his mask alone
std::vector<typed_account> typed_accounts(sale_block&, mlDMA former_customer);
void renew_accounts(sale_block&, const std::vector<typed_account>&);
std::vector<typed_account> typed_accounts_on(sale_block&, int line);
void put_typed_account(const typed_account&);
// Another price code, which may have an account of its own. One that was typed stays.
void price_by_code(sale_block&, int line, const std::string& former_code);

// What the clerk has typed, and what is stored, was agreed on. True: another price has changed. Add up then.
// Promotions and the customer's own prices hold for some days only: so it is for a new document's date, too.
bool renew_prices(sale_block&);
