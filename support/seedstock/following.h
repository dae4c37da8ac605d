// When the price of a purchase is mended, all that was made or sold of its seed has cost other money, too.
//
//   const std::vector<followed_line> lines = lines_that_follow(db, lot);         nothing is changed yet
//   if (!lines.empty() && ask...) correct_followers(db, lot, lines);
//
// The rule: a lot is worth what its documents and counts come to when one goes through them in their order.
// What the books have beside that is a cost of the seed that was sold, and posted as a variance.
//
// On the way, whatever is taken out of a lot costs what the lot is worth then, for each unit; the last of
// it takes all that is left. Of one day's documents the journal tells which came first. What was billed
// after some had been taken, as growers' seed is, counts for all that had come until then. When somebody
// tells what a lot costs, what is there costs that from then on, until its documents tell more themselves.
// A sheet passes on what its components cost, by the rule of sheet_costs.h; what it or a load has put with
// other seed at the cost of that costs what that did when it was filed. So each lot that was filled in
// between follows, and what was taken out of that. A sale whose cost a clerk has typed stays, and what
// comes back of it costs the same. Counts that only offset each other are left out (counted.h). What was
// posted in a period that isn't open stays, and the difference is a variance.
#pragma once
#include "lot_entries.h"
#include "recosting.h"

struct followed_line {
  lot_line line;
  amount worth;            // that it shall move; signed like the line's
  bool is_closed = false;  // it stays as it is: its period isn't open
  cost_split like = {};    // what its worth is made up like; nothing in it: as before
  amount shown = 0;        // what its cost on the sheet comes to, when that is another sum
  amount taken_back = 0;   // of a count's quantity: that costs what the earlier count had posted

  // What a closed period keeps out of it. What was made then leaves that to the rest of the lot, and what one
  // count has missed and another one found costs nothing.
  amount variance() const;
};
// `filing`: the document that is being filed, whose record still tells its last version.
std::vector<followed_line> lines_that_follow(int db, mlDMA lot, const refiled_moves* filing = nullptr);
// The lot goes on costing what it was told, now that its documents have changed: inside that change. What
// that changes is posted as told_on in correct_lot_by.
bool keep_told_cost(int db, mlDMA lot, std::uint16_t otherwise, const refiled_moves* filing = nullptr);
amount worth_when_followed(int db, mlDMA lot);
// What a unit of an empty lot has cost. Nothing: nobody has told that.
std::optional<double> last_cost_when_followed(int db, mlDMA lot, const refiled_moves& filing);
// Nobody is editing what they would change.
bool may_follow_now(int db, const std::vector<followed_line>&, const refiled_moves* filing = nullptr);
// False: one was changed meanwhile, or can't be written. Nothing is changed then. The document that is being
// filed stays as it is.
bool correct_followers(int db, mlDMA lot, const std::vector<followed_line>&,
                       const refiled_moves* filing = nullptr);
// What sales at a typed cost would leave in a lot that they have sold out: becomes what it is by now, once
// others have followed that lot.
bool settle_typed_costs(int db, mlDMA lot, const refiled_moves* filing = nullptr);
