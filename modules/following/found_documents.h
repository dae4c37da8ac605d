// Which documents were filed after another one, and have moved the same goods: sales, bills and journal
// entries.
#pragma once
#include <set>
#include <string>
#include <vector>

#include "fixed_amount.h"
#include "global_record.h"
#include "mem_block.h"

// Where the table of a kind keeps what they all have.
struct document_fields {
  table_slot table;
  int item, serial, lot, location, taken, arrived, settled, stock_posting, centres;
  int owed_posting, paid_posting;  // the last lines of its journal record that it names
};

const document_fields* fields_of(const record_buffer* document);  // null: it moves no goods

// When it was filed first.
amount arrival_of(const record_buffer* document);

struct found_document {
  const document_fields* at;
  mlDMA address;
  amount arrival;
};
// Those that have moved one of the items since, the last one first. Adds to these whatever they have moved in
// a kit with them, or made of them: all of that goes back with them.
std::vector<found_document> documents_since(int db, amount arrival, std::set<mlDMA>& items);

bool names_goods(const record_buffer* document, mlDMA item);  // on a line or in a kit, or did once

// The last one on file whose lines have moved the item; address 0: there is none.
found_document last_with(int db, mlDMA item);

bool is_edited(int db, const found_document&);  // by somebody else
