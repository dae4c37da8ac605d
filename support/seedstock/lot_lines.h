// What has moved a lot, and at which cost: lines of purchases, sales and sheets, counts, and corrections of
// its cost.
//
//   for (const lot_line& l : lines_of_lot(db, lot)) ...      by day
#pragma once
#include <set>
#include "grkit/lot_moves.h"
#include "lot_entries.h"

// As requests name them.
namespace cost_of {
enum : int { purchase = 1, sheet = 2, sheet_made = 3, invoice = 4, entry = 5, lot = 6 };
}

struct lot_line {
  int kind;  // cost_of::lot: its cost was corrected, and nothing moved
  mlDMA document;
  int line;
  std::uint16_t day;
  std::string number;      // "Purchase 6001"
  amount quantity, worth;  // that came into the lot; below 0: that left it
  mlDMA lot = 0;
  // Sold before it came, at another cost: what that line has posted as a variance. Of kind `lot`, too.
  // With `is_sold`: what a sale at a typed cost would have left in the lot, which it has sold out.
  bool is_late = false;
  mlDMA journal = 0;
  // Of kind `lot`
  bool is_told = false;  // by somebody: the lot cost so much a unit, which was more than its documents said
  bool is_more = false;  // or less
  amount told_cost = 0;  // 0: nobody knows by now
  bool is_kept = false;  // follows from that
  bool is_sold = false;  // what seed that was sold has cost beside its sales
  bool is_like_lot = false;       // came at what the lot cost then
  bool is_at_usual_cost = false;  // or would have, if anything had lain there
  bool has_typed_cost = false;    // of a sale: that stays, whatever the lot has cost
  mlDMA returned_from = 0;        // of a credit memo: the sale
  std::optional<known_to_count> known = {};
  bool is_count = false;        // that found or missed seed (counted.h)
  bool is_first_stock = false;  // such a one: the lot's first seed came on that day, but later
  amount stays = 0;             // of its quantity, when counts that only offset each other are left out
  cost_split cents = {};        // by category
  std::uint16_t moved_on = 0;   // its seed: bills come before or after that
  std::string place = {};       // package:location; without ":" nobody has told where
  std::string unit = {};        // in which the document tells its quantity
  late_cost late = {};          // of a line that has moved seed: the line behind it tells the same
  // No correction of other documents explains that.
  bool is_final() const { return is_late && (has_typed_cost || returned_from); }
  bool has_taken() const { return quantity < 0 || is_final(); }  // seed, or what that would have left
  amount cost() const { return quantity ? rounded_product(worth, units_in_cent, quantity) : 0; }
};
std::vector<lot_line> lines_of_lot(int db, mlDMA lot);  // of a variety: its loose stock
// Bushels that documents have made of pounds or bags, by what one weighed then.
bool has_converted_bushels(int db, mlDMA lot);
std::set<mlDMA> voided_sheets_with(int db, mlDMA lot);  // they may be taken up again
std::set<mlDMA> journals_since(int db, mlDMA journal);  // filed after that one, whatever their dates
void add_moved(std::vector<lot_line>&, lot_line, const lot_move&);  // the line, and its late cost
// The record of a document that is being filed still tells its last version: its lines as they will be.
void put_filed(std::vector<lot_line>&, mlDMA lot, const refiled_moves&);
// What the books have beside the documents, since sales have cost too little or too much: below 0, it was
// posted as a cost. It comes back once the sales follow, which those at a typed cost never do.
amount unexplained(const std::vector<lot_line>&);
// The lot was corrected since: its sales cost what all of its seed did.
bool have_followed(const std::vector<lot_line>&);
// What of `change` is known already.
amount known_part(amount change, amount lead);
