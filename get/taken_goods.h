// From which stock entries a removal took, as the document that has made it keeps it with its line: only so
// can goods that are taken back return to where they were.
#pragma once
#include <string>

#include "stock_entries.h"

namespace get {

struct taken_goods {
  mlDMA item;    // of a kit, one of its components
  amount cents;  // that its stock has lost
  stock parts;   // of each entry, the quantity that went; below 0: it came in with a kit
  bool came_in() const { return !parts.empty() && parts[0].quantity < 0; }
};
// Such a part was short: it names the entry of its shortage, with a minus.
inline bool is_shortage(const stock_entry& part) { return part.number < 0; }
using removal = std::vector<taken_goods>;

std::string text_of(const removal&);  // whole numbers with blanks between them
removal removal_in(const std::string&);
bool was_short(const removal&);              // some of it went without being there
bool is_of_set(const removal&, mlDMA item);  // other goods went than the item itself: its components

// Of goods that came in it keeps the number of their stock entry instead, and the unit cost that they had
// there: what was posted for them is cut to cents.
std::string text_of_entry(amount number, amount cost = 0);
amount entry_in(const std::string&);               // 0: the text tells of none
amount cost_of_entry_in(const std::string&);       // 0: an older one doesn't tell

// A sale that is corrected, and takes goods anew, has them as they were when it was filed first. Each line
// finds what those above have left.
std::string text_of_corrected(amount arrival, int line = 1);
amount sold_at(const std::string&);  // 0: now

// Entries are numbered by when their goods came, in microseconds; the oldest ones count from 1. A document
// notes it when it is filed first. Whatever is corrected in it later, and for whichever item, its goods stand
// where they would if it had been right at once: each line behind the one above.
amount time_of_arrival();   // now
amount time_of_document();  // of the one that moves goods: its arrival, whichever line it is
// While this lives, the goods of a line move as they did when its document was filed first: for whatever is
// put right afterwards.
struct moved_then {
  explicit moved_then(amount arrival, int line = 1);
  ~moved_then();
  moved_then(const moved_then&) = delete;
  const amount arrival_before, time_before;
};
std::uint16_t day_of_arrival(amount number);
}
