// Goods that can't follow a corrected document yet, since somebody is editing one that has moved them too.
// They follow when he is done with it, and all that have moved them go back and again then (cost_anew).
//
// Until then the item notes since when: since the corrected document was filed first. And it keeps the stock
// that the first document has found since then. What others have found, with what the edited one had taken,
// never was its stock.
#pragma once
#include <map>
#include <set>

#include "modules/document/document.h"
#include "modules/document/records.h"

class waiting_goods {
 public:
  // Before anything goes back that has moved one of the `items` since `arrival`. `goods`: those of the
  // corrected document alone.
  waiting_goods(const filing& corrected, const std::set<mlDMA>& goods, const std::set<mlDMA>& items,
                amount arrival);
  // `next`: when the first document came to move the item since then.
  void leave_out(mlDMA item, amount next) const;

 private:
  const int db;
  const amount arrival;
  std::map<mlDMA, record_ptr> as_it_was = {};  // the items, when the corrected document came
};

// 0: none of them waits, or somebody is still editing what they wait for.
amount left_out_since(int db, std::set<mlDMA> goods);
void take_in_left_out(int db, const std::set<mlDMA>& goods);  // they follow now
