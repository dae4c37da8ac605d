// The accounts of the lines, when the sale turns out to be another customer's: he may have a sales account or
// a mask of his own. They become what they would be had he been typed at once, but for those that the clerk
// has typed.
//
//   const auto typed = typed_accounts(m, former_customer);
//   take_conditions(m, customer);
//   renew_accounts(m, typed);
#pragma once
#include "selling.h"

struct typed_account {
  field column;
  int line;
  composite_account account;
  bool parts_alone;  // its centres or its job: the account itself is the usual one
};
void take_sales_accounts(sale_block&, const record_buffer* customer);  // his account and his mask alone
std::vector<typed_account> typed_accounts(sale_block&, mlDMA former_customer);
void renew_accounts(sale_block&, const std::vector<typed_account>&);
