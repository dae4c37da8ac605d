// The balance that an account had on an earlier day.
#pragma once
#include "mem_block.h"

// At the end of `day`, in cents, in the task's database; 0 for what is no account.
std::int64_t account_balance_at(mlDMA account, std::uint16_t day);
