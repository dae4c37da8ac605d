// How much a customer has used of his allocations in the current allocation year, and already in the next, as
// his record tells it. Invoices count what they ship, and take it back.
#pragma once
#include "grkit/units.h"

struct allocation_use {
  mlDMA customer = 0;  // his name
  std::uint16_t day = 0;
  mlDMA variety = 0;
  double quantity = 0;
  seed_unit unit;
};
// What was counted before, and what counts now. Nothing is locked where it comes to the same. False: a
// customer is locked or can't be written, and the filing must fail.
bool count_allocations(int db, const std::vector<allocation_use>& before,
                       const std::vector<allocation_use>& now);

// Varieties that have come onto his card since `before` begin with what he has been invoiced of them.
void count_new_varieties(record_buffer* customer, const record_buffer* before, mlDMA name, int db);
// What that is in a crop year, of what was sold under this number; `goods` is the variety that keeps the
// stock.
double invoiced_to(mlDMA customer, int year, mlDMA sold_as, const seed_goods& goods, const std::string& unit);

// The text of the customer's record that tells what he has used in a crop year. 0: none does.
int allocation_used_in(const record_buffer* customer, int year);
