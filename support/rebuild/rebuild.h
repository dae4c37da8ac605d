// The balance that an account had on an earlier day.
#pragma once

// At the end of `day`, in cents, in the task's database; 0 for what is no account. `centre`: what it has in
// this profit center, 0: all together. `spare` is 0, and `state` is left alone.
void account_balance_at(std::uint64_t spare, std::uint64_t account, std::uint64_t centre, std::uint16_t day,
                        std::int64_t* amount, std::uint16_t* state);
