// What the lines of a stored seed purchase have brought, and of which orders: for the purchase itself, and
// for an order that is put right after it.
#pragma once
#include "grkit/units.h"
#include "seedstock/paid_loads.h"
#include "seedstock/receipts.h"

namespace bill_flag {  // bits of the flag letters, and of a line's classes
constexpr std::uint32_t voided = 0x1, paid_up = 0x2, refiled = 0x4, debit_memo = 0x20, value_only = 0x80,
                        credit_memo = 0x100, on_hold = 0x200, freight = 0x8000, no_value = 0x80000000;
constexpr std::uint32_t without_quantity = value_only | freight;  // 7: the bill for a receiver. F: freight
constexpr std::uint32_t part_of_cost =
    0x2a067c00;  // A to E, H, I, P, R, T: another one than the seed's price
}

// What the purchase itself says, and a line of it.
std::uint32_t bill_letters(const record_buffer* bill);
std::uint32_t classes_of(const record_buffer* bill, std::uint32_t letters, int line);
amount received(const record_buffer* bill, std::uint32_t letters, int line);  // in the line's unit
std::vector<receipt_line> receipts_of(const record_buffer* bill, std::uint32_t letters);
void put_taken(record_buffer* document, int field, const std::vector<receipt_line>&);  // of the orders
bool keeps_stock(const seed_goods&);  // services don't, nor do mixes that are made to order
