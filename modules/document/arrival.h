// Where goods that a document brings stand among those of others (get/taken_goods.h).
#pragma once
#include "document.h"

// Since when: since it was filed first. `text` is the field of its record that keeps it. 0: that was before
// any document kept it.
amount arrival_of(const filing&, int text);
// What invmod gets as `taken` for goods that come in. "": they stand behind all others.
std::string place_in_stock(amount arrival, int line);
// The same for one that is filed again; `taken` is the text field of its lines that told that of the stored
// version. One from before any document kept its arrival has its goods where they stood.
std::string place_in_stock(const filing&, amount arrival, int taken, int line);
