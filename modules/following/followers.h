// What has become of the goods of a bill, a sale or a change of stock since, when it is corrected, voided or
// deleted.
//
// The rule: each movement costs what it would have, had that document been right at once. So all that have
// moved its goods since go back before it changes, the last one first, and so does the document. Then the
// stock is what it was when that was filed first, and all move again, each as if it were new:
//
//   cost_followers followers(f, goods);     before any of them move
//   ...                                     the document's own go back
//   followers.start_anew();
//   ...                                     they move as they do now: at_line before each line
//   if (!followers.follow()) return false;
//
// A document whose period is over keeps what it has posted: what its goods cost otherwise is posted on the
// day of the correction (line_postings.h). Only one that a job was billed for on such an invoice stays as it
// is: the corrected one settles what its goods have cost (settling.h). One that somebody is editing follows
// as soon as he is done with it (cost_anew).
#pragma once
#include <map>
#include <optional>
#include <set>

#include "found_documents.h"
#include "get/taken_goods.h"
#include "modules/document/document.h"
#include "waiting_goods.h"

class cost_followers {
 public:
  enum class colleagues { keep_what_they_edit, edit_nothing };  // the latter: it is only tried
  cost_followers(const filing&, std::set<mlDMA> goods);
  cost_followers(const filing&, std::set<mlDMA> goods, amount arrival,
                 colleagues = colleagues::keep_what_they_edit);
  void start_anew();
  void at_line(int);  // of the document, also of a new one: it moves its goods now
  bool follow();      // false: one couldn't be written
  const std::set<mlDMA>& goods() const { return own; }

 private:
  void find_stock_of(mlDMA item, amount time) const;  // that the document found which was filed first then
  bool knows_stock(mlDMA item, amount time) const;
  bool move_later();

  const filing& f;
  const amount arrival;
  std::set<mlDMA> items;                     // they, and what moves with them in kits
  const std::set<mlDMA> own;                 // they alone: the document keeps what else it has moved
  std::map<mlDMA, record_ptr> before = {};   // these, before anything goes back
  std::vector<found_document> later = {};    // the last one first
  std::set<mlDMA> left = {};                 // of which some goods couldn't go back
  std::map<mlDMA, amount> moved_first = {};  // when the first document came to move an item since then
  std::optional<waiting_goods> waiting = {};   // somebody edits a document that should follow
  std::set<mlDMA> left_out = {};               // the items that it has moved
  bool moves_anew = false;                     // the corrected one isn't only taken back
  std::optional<get::moved_then> as_then = {};
};

// A document is on file, or was voided or deleted. If others have moved its goods while it was void, or being
// typed, what nobody has typed for them costs what it does by now. So does what has moved them since an
// earlier document was put right, if somebody was editing one that should have followed.
bool cost_anew(filing&);
