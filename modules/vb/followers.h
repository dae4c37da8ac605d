// What an item costs by a bill tells how later bills share the cost of their kits, and what later sales cost
// where goods are sold at standard cost. When the bill is corrected, voided or deleted, those follow: as if
// it had been right at once.
//
//   cost_followers followers(f);      before the bill's costs change
//   ...
//   if (!followers.follow()) return false;
//
// Each posts itself what that changes. One whose period is over stays as it is, and one that somebody is
// editing.
#pragma once
#include "vb.h"

class cost_followers {
 public:
  explicit cost_followers(const filing&);
  bool follow();  // false: one couldn't be written

 private:
  const filing& f;
  std::vector<record_ptr> items;  // as they were
};
