// When something was filed, for whoever has to know what came first.
#pragma once
#include <cstdint>

// Now, in microseconds since 1970: later than it was in any change before, whichever station has made that.
std::int64_t time_of_change(int db);
