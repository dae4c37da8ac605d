// Which documents were filed after another one, and have moved the same goods: sales, bills and journal
// entries.
#pragma once
#include <set>
#include <string>
#include <vector>

#include "fixed_amount.h"
#include "global_record.h"
#include "mem_block.h"
#include "modules/document/movers.h"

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
