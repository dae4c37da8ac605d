// Growers' loads may come with their cost: an account is credited with that until their bills come. A line of
// such a bill debits the account with what its seed has cost, and the rest of the price is a variance.
#pragma once
#include "grkit/units.h"
#include "lot_lines.h"

// Of a stored purchase's line
amount billed(const record_buffer* bill, int line);  // in the line's unit, whether that has brought it or not
seed_unit unit_on(const record_buffer* bill, int line);
// The codes of a line that bills a load which came with its cost.
bool pays_for_load(const std::string& codes);

struct priced_seed {
  amount quantity = 0, worth = 0;  // as its lot counts it
};
// Nothing: the line pays for no load that this account was credited with.
priced_seed paid_for_load(int db, const lot_line& bill, mlDMA account);

// Inside the change that files a receiver, or gives its loads another cost: the bills that have paid for them
// pay that. Tells of those that can't follow. `before`: null for a new one.
bool pay_loads_anew(int db, mlDMA receiver, const record_buffer* before, const record_buffer* now);
// Inside the change that gives a bill other lots, or voids it (`now`: null): what it had paid for loads is up
// to the other bills for them.
bool pay_instead_of(int db, mlDMA bill, const record_buffer* before, const record_buffer* now);
