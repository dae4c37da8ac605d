// The rule: goods on hand are worth what they have cost. What the books have beside that, because some were
// sold at standard cost or before their price was known, belongs to the cost of sales, or of what is sold at
// standard cost to the account of variances, if there is one. The next document that moves the item posts it
// there, and has it back when it is taken back itself.
//
// What a correction changes of that is mostly the cost of goods that others have sold: when the document's
// period is over, it is posted on the day of the correction. So is what goods of its own lines turn out to
// cost, to the accounts and centres of the line. What a bill settles for sales that were filed before it
// goes to those (short_sales.h).
#pragma once
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "journal.h"

constexpr mlDMA no_cost_posting = 10;  // the account of goods whose sales post no cost

// `source`: the kind of document in the journal; `taken`: the text of each line that tells what it has moved
// (get/taken_goods.h); `settled`: the one that keeps what was posted; `moved`: the goods that a document that
// is filed again moves anew. After they are moved. False: it can't be posted.
bool settle_stock(const filing&, journal_entry&, std::uint16_t source, int taken, int settled,
                  const std::set<mlDMA>& moved);
// Between which accounts cents go: those of the goods, and those that bear what they cost.
struct settling_accounts {
  composite_account stock, cost;
  bool operator==(const settling_accounts&) const = default;
};
// A line whose period is over keeps what it has posted for goods that have cost so much less; the item knows
// nothing of that.
struct kept_posting {
  mlDMA item;
  amount less;
  settling_accounts of_line;  // without accounts: those of the item
};
// The same for a stored document when one before it was put right, and its goods have moved again. The items
// were given back what it had settled. `corrected` is that one. `entry` gets what is posted in addition, on
// the day of the correction.
void settle_stored(const document_block&, record_buffer* document, int settled, std::uint16_t date,
                   const std::set<mlDMA>& items, const std::vector<kept_posting>&, const filing& corrected,
                   journal_entry& entry);
// What a document posts on another day than its own. It owes nothing more for that, so no name stands there.
bool post_later(const filing&, journal_entry&, std::uint16_t source, std::uint16_t day);
bool is_sold_at_standard(const document_block&, const record_buffer* item);
// The item's, completed as those of the entry. Nothing: its sales post no cost.
std::optional<settling_accounts> accounts_to_settle(const document_block&, const record_buffer* item,
                                                    const journal_entry&);
bool sells_at_own_cost(const document_block&, mlDMA item);  // what its goods have cost, not a standard
amount settled_for(const record_buffer* document, int settled, mlDMA item);  // what it has posted
// Of that, what unit costs couldn't tell of the last goods there were. More is other sales' cost.
amount rest_settled_for(const record_buffer* document, int settled, mlDMA item, amount quantity);
// The line that took the last of the item, and how many. 0: none did.
int last_to_take(const record_buffer* document, int taken, mlDMA item, amount& quantity);
// The books lose these cents for a line's goods besides, and they come back with them. Gives the item that
// bears them: of a kit, a component.
mlDMA lose_besides(mlDMA item, std::string& taken, amount cents);
// What the books lose more than goods have cost that go at a typed value.
struct beside_cost {
  std::map<mlDMA, amount> of_items;
  // A line's goods have just gone. What is posted for them says nothing about the others, which stay worth
  // what they have cost.
  void sell_at(std::string& taken, amount posted);
  void lose(const document_block&) const;  // when all lines have moved; settle_stock posts it then
};
// What the stored version has posted. Before its goods are taken back.
void take_back_settled(const filing&, int settled);
void take_back_settled(int db, const record_buffer* document, int settled, const std::set<mlDMA>& of_items);
// A kit is posted to its own inventory account. Components that lie in others leave those, or come there, in
// the kit's department. Whoever posts it elsewhere has all of it there.
void post_components(const filing&, journal_entry&, const std::string& taken, mlDMA kit,
                     const composite_account& of_kit);
