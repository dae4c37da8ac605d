// What has become of a bill's goods since it came, when it is corrected, voided or deleted.
//
// The rule: each movement costs what it would have, had the bill been right at once. So whatever got its cost
// by what the items were said to cost, or on average, goes back before the bill changes, the last one first,
// and moves again behind the corrected bill. Sales that took the very goods of a bill keep what they have
// posted: the bill settles the rest (settling.h).
//
//   cost_followers followers(f, changing_goods(f, ...));     before they move
//   ...
//   if (!followers.follow()) return false;
//
// A document whose period is over stays as it is, and one that somebody is editing.
#pragma once
#include <optional>

#include "get/taken_goods.h"
#include "later_document.h"

class cost_followers {
 public:
  cost_followers(const filing&, const std::map<mlDMA, amount>& changing);
  bool follow();  // false: one couldn't be written

 private:
  const filing& f;
  changed_items items;                     // whose later movements may follow
  std::vector<found_document> later = {};  // that do, the last one first
  std::optional<get::moved_then> as_then = {};
};
