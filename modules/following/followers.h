// What has become of the goods of a bill, a sale or a change of stock since, when it is corrected, voided or
// deleted.
//
// The rule: each movement costs what it would have, had that document been right at once. So whatever has
// taken the goods, or got its cost by what the items were said to cost, or on average, goes back before the
// document changes, the last one first, and moves again behind the corrected one.
//
//   cost_followers followers(f, changing_goods(f, ...));     before they move
//   ...
//   if (!followers.follow()) return false;
//
// What follows may have brought goods itself, sets for instance, whose parts cost otherwise then. Whoever has
// taken those follows, too.
//
// A document whose period is over stays as it is, and one that somebody is editing: the corrected one settles
// what its goods have cost (settling.h).
#pragma once
#include <optional>

#include "get/taken_goods.h"
#include "later_document.h"

class cost_followers {
 public:
  cost_followers(const filing&, const std::map<mlDMA, amount>& changing);
  cost_followers(const filing&, const std::map<mlDMA, amount>& changing, amount arrival);
  void at_line(int);  // of the document, also of a new one: it moves its goods now
  bool follow();      // false: one couldn't be written

 private:
  std::vector<found_document> find_later(amount arrival);

  const filing& f;
  changed_goods changed;                   // whose later movements may follow
  std::vector<found_document> later = {};  // that do, the last one first
  std::optional<get::moved_then> as_then = {};
};

// A document that was void while others were put right is on file again: what nobody has typed for its goods
// costs what it would have by now, had it never been void.
bool cost_anew(filing&);
