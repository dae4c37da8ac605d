// The documents that move goods: sales, bills and journal entries.
#pragma once
#include <functional>

#include "document.h"

// Where the table of a kind keeps what they all have.
struct document_fields {
  table_slot table;
  int item, serial, lot, location, taken, arrived, settled, stock_posting, centres;
  int owed_posting, paid_posting;  // the last lines of its journal record that it names
};
extern const document_fields goods_movers[3];

const document_fields* fields_of(const record_buffer* document);  // null: it moves no goods
amount arrival_of(const record_buffer* document);                 // when it was filed first
int balancing_posting(const record_buffer* entry);  // that of its last line without goods; 0: it has none

// Those that stand, by the days on which the journal has them.

// From the last day back to the first one, until `each` gives false. What that is given it has until the
// next.
void for_movers_back(int db, int first_day, int last_day,
                     const std::function<bool(std::uint16_t day, const record_buffer* document)>& each);
