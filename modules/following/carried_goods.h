// Changes of stock that only put goods elsewhere, on all of their lines or on some.
#pragma once
#include <string>

#include "modules/document/records.h"

// Somebody has typed what the goods of the line are worth.
bool tells_typed_worth(const record_buffer* entry, int line);
// The entry puts the item elsewhere, and stays balanced whatever that has cost: as much comes in as goes out,
// or somebody has typed what goes out is worth.
bool only_carries(const record_buffer* entry, mlDMA item);
// Other lines of the entry move the line's item the other way: what comes in moves behind what goes out.
bool goes_both_ways(const record_buffer* entry, int line);
// As many as the entry takes out lie elsewhere at what they have cost, also where the item goes at a
// standard; others that come in cost what is usual. `taken` tells of each line what that has moved, `place`
// is the one in the stock (arrival.h).
std::string place_of_carried(const std::string& place, const record_buffer* entry, int line,
                             const column& taken);
