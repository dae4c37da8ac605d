// The balance that an account had on an earlier day.
#pragma once

// At the end of `day`, in cents, all centres together, in the task's database; 0 for what is no account. The
// spares are 0, and `state` is left alone.
void account_balance_at(std::uint64_t spare1, std::uint64_t account, std::uint64_t spare2, std::uint16_t day,
                        std::int64_t* amount, std::uint16_t* state);
