// A document that was filed after another one and has moved the same goods: a sale, a bill, a journal entry.
// Some of its lines go back and move again when that one is corrected (followers.h). Its postings stay, but
// for their amounts: what else has changed stands behind them in the journal record.
#pragma once
#include <map>
#include <optional>
#include <set>

#include "get/taken_goods.h"
#include "modules/buying/receipts.h"
#include "modules/document/journal.h"
#include "modules/document/settling.h"

struct document_fields;  // where its table keeps what they all have

// When it was filed first.
amount arrival_of(const record_buffer* document);

// Adds the goods that lie in stock for an item: of a kit, its components.
void add_pieces(int db, mlDMA item, std::set<mlDMA>& all);

struct found_document {
  const document_fields* at;
  mlDMA address;
  amount arrival;
  std::string edited_by = "";  // somebody else: its goods stay where they are
};
// Those that have moved one of the items since, the last one first. Adds to these whatever they have moved in
// a kit with them, or made of them: all of that goes back with them.
std::vector<found_document> documents_since(int db, amount arrival, std::set<mlDMA>& items);

std::string who_edits(int db, const found_document&);  // "": nobody else
void tell_awaited(int db, const found_document&);      // why it must be filed first

// Somebody has typed what the goods of the line are worth.
bool tells_typed_worth(const record_buffer* entry, int line);
// A change of stock that only puts the item elsewhere: as much comes in as goes out, and nobody has typed
// what that is worth.
bool only_carries(const record_buffer* entry, mlDMA item);
// Other lines of the entry move the line's item the other way: what comes in moves behind what goes out.
bool goes_both_ways(const record_buffer* entry, int line);
// As many as the entry takes out lie elsewhere at what they have cost, also where the item goes at a
// standard; others that come in cost what is usual. `taken` tells of each line what that has moved, `place`
// is the one in the stock (arrival.h).
std::string place_of_carried(const std::string& place, const record_buffer* entry, int line,
                             const column& taken);

// What it costs for now, whatever the item lists (told_costs.h).
void say_cost(int db, mlDMA item, amount);
// While this lives, the items cost what they did when the stored document was filed first.
struct costs_of_then {
  costs_of_then(const filing& stored, const std::set<mlDMA>& items);
  ~costs_of_then();
  costs_of_then(const costs_of_then&) = delete;

  const int db;
  std::map<mlDMA, amount> today = {};
};

// While this lives, a set holds what it did when the stored document moved it, on this line or on another,
// whatever it holds by now.
struct set_of_then {
  set_of_then(mlDMA set, const record_buffer* document, int line);
  ~set_of_then();
  set_of_then(const set_of_then&) = delete;

  using parts = std::vector<std::pair<mlDMA, amount>>;  // and how many of each
  const int db;
  const mlDMA set;
  parts today = {};  // empty: it holds the same
};

// Columns of the stored document that each of its lines is asked for. Those of a sale are empty on others.
struct stored_columns {
  stored_columns(const record_buffer*, const document_fields&);
  column taken, stock_postings, shipped, ordered, kit_codes, prices;
};

class later_document {
 public:
  // `items`: as they were before anything went back.
  later_document(const filing& corrected, const found_document&, const std::map<mlDMA, record_ptr>& items);
  bool follows() const { return !lines.empty(); }
  const std::set<mlDMA>& goods() const { return moved; }  // that go back and move again
  bool goes_at(std::uint32_t rules) const;                // one of these does, such as at an average
  bool leaves_average() const;                            // it only takes goods out, at what they cost
  bool costs_what_it_did();                               // and would do so now
  std::set<mlDMA> goods_that_stay(bool goes_back) const;  // of lines that don't follow, or of all
  void take_back();
  bool move_again();  // false: it couldn't be written
  const std::map<mlDMA, amount>& told() const { return costs; }  // of what an entry has brought

 private:
  bool stands() const;
  bool follows(int line) const;
  bool has_typed_worth(int line) const;
  bool has_brought_at_own_worth(int line) const;
  bool is_billed(int line) const;
  bool goes_both_ways(int line) const;
  get::marks named_on(int line) const;
  amount quantity(int line) const;  // by which the stock has changed
  amount worth(int line) const;     // in cents
  int stock_posting(int line) const;
  int other_posting(int line) const;  // that balances it
  int made_of_others() const;
  composite_account account(int posting) const;
  std::string goods_for(int line) const;
  void note_shown_costs();
  amount cost_of_issue(int line) const;
  amount move(int line, int direction, const amount* cents, std::string& taken);
  bool is_credited(int line) const;
  bool credits_older_sale(int line) const;
  const record_buffer* credited_sale() const;
  amount worth_when_sold(int line) const;
  std::string components_that_return(int line) const;
  bool sells_at_typed_cost(int line) const;
  std::optional<amount> named_worth(int line);
  amount worth_brought(int line);
  amount usual_worth(int line);
  void post(int posting, amount debit);
  mlDMA department_of(int line) const;
  void give_to_department(int line, amount more, std::size_t first);
  void renew_job_bill(int line);  // for what it costs now
  void put_taken(int line, const std::string& now);
  bool write();

  const filing& corrected;
  const document_block& b;
  const document_fields& at;
  const std::map<mlDMA, record_ptr>& items_before;
  const std::uint32_t costing = costing_rule(b);
  const amount arrival;
  filing stored;
  const stored_columns columns;
  record_ptr credited = {};  // the stored sale that a memo credits
  std::optional<receipt> bill = {};
  int made_line = 0;            // of an entry that only turns goods into others
  std::vector<int> lines = {};  // that go back and move again
  std::set<mlDMA> moved = {};   // their goods, also the components of kits
  std::map<mlDMA, amount> costs = {};
  std::map<int, amount> shown_costs = {};  // by line, of a sale that is short
  beside_cost beside_costs = {};
  bool has_posted = false;
  journal_entry entry = {};     // what its journal record gets in addition
};
