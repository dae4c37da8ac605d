// What an item's stock was when each of the last documents came to move it, where it was short or goes at
// average cost.
//
// Corrections need that. All that has moved the item since goes back first; but an average takes in whatever
// comes, and goods of any place make up for what was short, and neither can tell afterwards what each of them
// has made of it. So the item keeps a line of text for each document that has done more than take goods away
// at their average: when that was filed first, and the stock that it found.
#pragma once
#include "stock_entries.h"

namespace get {

// Before a document moves it that was filed first then.
void note_former_stock(record_buffer* item, amount arrival);
bool has_former_stock(const record_buffer* item, amount arrival);
// That document and all that came later have gone back: the stock is just what it was. It stays as it is
// where the item doesn't tell, or where something couldn't go back: unless `is_all_back`, what lies where
// tells that.
void return_to_former_stock(record_buffer* item, amount arrival, bool is_all_back);
// What documents have found since then, or all but the first of these.
void forget_former_stock(record_buffer* item, amount since);
void keep_first_stock(record_buffer* item, amount since);
// The document that came at `changed` was put right, and `first` is the next to move the item since then: it
// has found what the first one did, unless that came earlier.
void keep_first_stock(record_buffer* item, amount since, amount changed, amount first);
}
