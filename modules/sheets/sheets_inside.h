// What the files of modules/sheets call of each other.
#pragma once
#include "modules/document/journal.h"
#include "sheets.h"

bool is_inventory(int db, mlDMA account);
mlDMA post_on_entry(const sheet_posting&, journal_entry&, mlDMA name, std::uint16_t day,
                    record_buffer* previous);
std::vector<lot_move> stored_moves(const record_buffer* sheet);  // none while it isn't in the books
bool unpost_lots(int db, mlDMA address, const record_buffer* stored, bool is_part = false);
bool receive_contracts(const sheet_posting&);  // `now` null: only gives back
// VARIETY.LOT as a line shows it: a substitute by its own name.
std::string number_on_sheet(const record_buffer* variety, const seed_goods& lot);
