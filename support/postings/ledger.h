// For the files of this library.
#pragma once
#include <map>
#include "fixed_amount.h"
#include "record/record.h"
#include "slotio/slotio.h"

// Calls `each` with account and amount of every line of a journal record; the account may be 0.
void for_each_posting(const record_buffer* tj, const std::function<void(mlDMA account, amount)>& each);
bool counts(const record_buffer* tj);  // in the balances

// Lines of receivable accounts also make the balance of the customer, those of payable ones the vendor's.
struct partner_kind {
  std::uint32_t account_flag;
  int link;  // the value of a name that leads to his record
  fixed_place balance;
  const char* word;
};
extern const partner_kind partner_kinds[2];

void add_to_account(record_buffer* account, amount);
