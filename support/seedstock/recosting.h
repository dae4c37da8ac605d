// What a line of a filed document has cost, corrected afterwards: the vendor has mended his price, and what
// was made of the seed or sold of it has cost other money too.
//
//   for (const lot_line& l : lines_of_lot(db, lot)) ...      what has moved the lot, by day
//   correct_cost(db, {l.kind, l.document, l.line, 21500});   asks; changes the line, its postings and lot
//   correct_cost(db, {cost_of::lot, lot, 0, 21500});         what the lot costs from now on
//
// The lot is worth what has been posted, before and after. Other documents don't follow by themselves, but
// for those of an empty lot: what was sold of the seed leaves its lot at the cost that it had, until that
// line is corrected, too (following.h). A lot whose cost is corrected itself posts the difference as a
// variance. The lines may come first or afterwards: what they explain of it is taken back then.
#pragma once
#include "lot_lines.h"

struct cost_correction {
  int kind;
  mlDMA document;
  int line;       // of sheets: in their entry
  amount cost;    // per unit of the lot's stock, 4 decimals
  mlDMA lot = 0;  // that the line must still be of; 0: any
};
// False: nothing was changed. The user was told why, unless it was his wish or he lacks the right.
bool correct_cost(int db, const cost_correction&);

// Tells the clerk that "Costs of a Lot" has something to correct. `was`: "used at its former cost"
void tell_other_cost(const std::string& lots, const char* was);

// What a line has cost stays, but so much of that is its lot's, and the rest a variance.
bool put_late_cost(int db, const lot_line&, const cost_split& cents, const late_cost&);

// For lines that follow others (following.h)
bool may_change_costs();                         // the user: of all kinds of documents
bool is_open(std::uint16_t day);                 // what was posted then may be changed
bool may_change_worth(int db, const lot_line&);  // it has posted a cost, or moved one
// Inside a change; signed as it was.
// `like`: how that is made up; nothing in it: as before. `shown`: what the line's cost comes to; 0: that
// worth.
bool put_line_worth(int db, const lot_line&, amount worth, const cost_split& like, amount shown);
// A bill has paid so much more of what its load has cost (paid_loads.h): the rest of its price is a variance.
bool pay_more_for_load(int db, const lot_line& bill, amount more);
double cost_of_part(amount worth, amount quantity);      // of a unit
bool put_last_cost(int db, mlDMA used_up, double cost);  // what is put into that lot next costs it
// Inside a change that may post entries: the lot is worth so much more from now on, and a variance tells it.
// Today, when that day isn't open.
bool correct_lot_by(int db, mlDMA lot, amount cents, std::uint16_t day, const char* why = entry_of::sold);
// An empty lot is worth nothing: what a change leaves there, the seed that was sold has cost too little.
// Where some of it went on into other lots, all that followed is corrected. While one of these documents is
// being edited, their part stays: it is still in stock.
bool clear_empty_lot(int db, mlDMA lot, std::uint16_t day, const refiled_moves* filing = nullptr);
