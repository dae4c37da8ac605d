// What a receiving sheet takes from growers' contracts and purchase orders.
#pragma once
#include "seedstock/receipts.h"

// `taker`: the version that knows what its lines have taken, if that isn't this one.
std::vector<receipt_line> receipts_of(int db, const record_buffer* sheet,
                                      const record_buffer* taker = nullptr);
