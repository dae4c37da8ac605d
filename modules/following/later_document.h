// A document that was filed after another one and has moved the same goods: a sale, a bill, a journal entry.
// Some of its lines go back and move again when that one is corrected (followers.h).
#pragma once
#include <map>
#include <optional>
#include <set>
#include <vector>

#include "line_postings.h"
#include "modules/document/settling.h"

filing stored_version(const document_block&, const found_document&);
// Invoices that have billed a job for an entry's goods change with it: none is closed, or open on somebody's
// screen.
bool bills_may_change(int db, const record_buffer* entry);

class later_document {
 public:
  // `since`: what has moved earlier stays as it is. `items`: as they were before anything went back.
  later_document(const filing& corrected, amount since, const found_document&,
                 const std::map<mlDMA, record_ptr>& items);
  bool follows() const { return !moved.empty(); }
  const std::set<mlDMA>& goods() const { return moved; }  // that go back and move again
  std::set<mlDMA> goods_that_stay(bool goes_back) const;  // of lines that don't follow, or of all
  void take_back();
  bool move_again();                                             // false: it couldn't be written
  const std::map<mlDMA, amount>& told() const { return costs; }  // of what an entry has brought

 private:
  bool stands() const;
  bool follows(int line) const;
  bool has_brought_at_own_worth(int line) const;
  bool credits_older_sale(int line) const;
  const record_buffer* credited_sale() const;

  void note_shown_costs();
  amount move(int line, int direction, const amount* cents, std::string& taken);
  std::string goods_for(int line) const;
  std::string components_that_return(int line) const;
  amount cost_of_issue(int line) const;
  std::optional<amount> named_worth(int line);
  amount worth_when_they_came(int line) const;
  amount worth_when_sold(int line) const;
  amount worth_brought(int line);
  amount usual_worth(int line);

  const filing& corrected;
  const amount since;
  const document_block& b;
  const document_fields& at;
  const std::map<mlDMA, record_ptr>& items_before;
  const std::uint32_t costing = costing_rule(b);
  const amount arrival;
  filing stored;
  const stored_lines its;
  line_postings postings;
  record_ptr credited = {};     // the stored sale that a memo credits
  std::vector<int> lines = {};  // that go back and move again
  std::set<mlDMA> moved = {};   // their goods, also the components of kits
  std::map<mlDMA, amount> costs = {};
  std::map<int, amount> worths = {};       // by line, of the goods that it has moved again
  std::map<int, amount> shown_costs = {};  // by line, of a sale that is short
  beside_cost beside_costs = {};
};
