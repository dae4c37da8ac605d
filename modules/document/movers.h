// The documents that have moved goods and stand, by the days on which the journal has them.
#pragma once
#include <functional>

#include "document.h"

// From the last day back to the first one, until `each` gives false. What that is given it has until the
// next.
void for_movers_back(int db, int first_day, int last_day,
                     const std::function<bool(std::uint16_t day, const record_buffer* document)>& each);
