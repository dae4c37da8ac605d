// Seed that comes into a lot, or leaves it. All documents move it here.
//
// The rule that keeps the books right: a lot's value changes by exactly the cents that the line posts to its
// inventory account. So a lot knows what its stock is worth, in cents and by category, and its cost per unit
// is that, divided by the stock. A lot that is empty or oversold keeps its last cost.
//
// A document does this while it is filed, for all of its lines together:
//
//   std::vector<lot_move> stored = ..., now = ...;         its lines as they were, and as they are: either
//   may
//                                                          be empty, for a new document and for a deleted one
//   lot_move m{variety, lot};
//   m.quantity = -12500;                                   in the lot's unit (to_lot_uom); below 0 it leaves
//   m.place = "50LB BAG:WH2";
//   m.cents = worth_of(lot, m.quantity, line_as_stored);   what the line posts, shared out to the categories
//   now.push_back(m);
//
//   if (!post_lot_move(db, {invoice, "4711", day}, stored, now)) return false;
//   occ_put_text2(record, seed_invoice::text::moved, line, now[0].as_text().c_str());
//
// What has been moved is stored with the line, and taken back from there: whatever its package, its seed
// count and its cost say by then. Only the difference between the two lists is posted. So a document that is
// filed again unchanged changes nothing, even when the lot has been sold meanwhile.
#pragma once
#include <array>
#include "units.h"

// What a lot's cost is made of. Items bring theirs by their class or by that of the line.
namespace cost_category {
enum : int { seed, m, n, o, p, q, treatment, royalty, tests, packaging, handling, market, count };
}
using cost_split = std::array<amount, cost_category::count>;  // cents
amount total(const cost_split&);
void add(cost_split& to, const cost_split& cents, int sign = 1);

// What a line has cost beside what its lot gains or loses. The document posts that as a variance.
// Of seed that comes into an oversold lot: how much of it was sold before, and by how many cents it was
// dearer than it was sold at.
// Of a sale that takes the last of a lot: its quantity, and what the cost that somebody has typed would leave
// in the empty lot. Where the customer brings the seed back, that comes with it.
struct late_cost {
  amount quantity = 0, cents = 0;
  bool is_any() const { return quantity != 0; }
};

struct lot_move {
  mlDMA variety = 0, lot = 0;  // without a lot it is loose stock of the variety
  amount quantity = 0;
  cost_split cents = {};
  std::string place = "";    // package:location
  bool tells_origin = true;  // for the lot's history: what takes seed out of it isn't in there
  bool at_own_cost = false;  // for the lines that post nothing: the lot's cost per unit stays. Fills `cents`
  // It came at what the lot cost just then, as seed that is put with other seed does. post_lot_move finds
  // that out, unless an un-voided line knows it from before.
  bool like_lot = false;
  // It filled its lot at a cost that nobody has told, as a load does at its contract's price. Where other
  // seed turns out to have lain there, it costs what that did.
  bool at_usual_cost = false;
  late_cost late = {};
  bool at_typed_cost = false;  // of a sale, as its invoice tells: nobody corrects that but a clerk

  std::string as_text() const;
};
amount posted_by(const lot_move&);         // what its line has cost: all cents, late ones too
cost_split posted_cents(const lot_move&);  // the same by category
lot_move stored_move(mlDMA variety, mlDMA lot, const std::string& text);

// A line that was filed in its lot's own packages is still in them when their size has been put right on the
// lot since, though it says the former one.
struct filed_quantity {
  amount quantity;
  seed_unit unit;
  amount moved;
};
bool is_in_lots_packages(const filed_quantity&, const seed_unit& now, const seed_goods& lot);

struct moving_document {
  mlDMA address = 0;
  std::string number;  // in the lot's history
  std::uint16_t day = 0;
  bool in_history = false;  // purchases and sheets are, sales aren't
};
// False, after a message: a lot or variety couldn't be had. Nothing has been moved then, and the whole filing
// must fail. Varieties that keep no stock, and mixes, are passed over. A document of last season that is
// changed or voided changes its lots like one of today: the accounts change by the same cents.
bool post_lot_move(int db, const moving_document&, const std::vector<lot_move>& stored,
                   std::vector<lot_move>& now);

// When a line turns out to have cost so much more: what of that isn't the lot's.
amount late_part(const lot_move&, amount more);

// What a line posts -----------------------------------------------------------------------------------------

// By how many cents a line may miss what it should come to, since costs per unit have four decimals.
constexpr amount rounding_of_cost(amount quantity) {
  constexpr amount half_a_cent = 2 * units_in_cent;
  return (quantity < 0 ? -quantity : quantity) / half_a_cent + 1;
}
// Goods at the lot's cost, signed like the quantity. Those that the line has taken before keep the cost that
// they had. The last of a lot takes all that it is worth.
cost_split worth_of(const seed_goods&, amount quantity, const lot_move* stored = nullptr);
// A sum of the line's own: by its classes ("PKG"), else like what lies in the lot beside the document's own
// lines as they were filed last.
cost_split split_cents(amount cents, const seed_goods&, const char* classes = "",
                       const std::vector<lot_move>& own = {});
cost_split split_like(amount cents, const cost_split& pattern);  // nothing in it: all is seed
std::optional<int> category_of(const char* classes);             // the first that there is

// Of a lot or variety --------------------------------------------------------------------------------------

amount stock_of(const seed_goods&);  // of a variety: that lies in no lot
amount stock_at(const record_buffer* lot, const std::string& place);
struct stocked_place {
  std::string name;  // "": nowhere in particular
  amount stock;
};
std::vector<stocked_place> stocked_places(const record_buffer* lot);  // at least one, which may have nothing
// What documents have moved without telling where. It can be put where it turns out to be.
amount stock_without_place(const record_buffer* lot);
void place_rest(record_buffer* lot, const std::string& place);
// So much was taken from another place than its documents had told: inside the change that puts them right.
struct two_places {
  const std::string &wrong, &right;
};
bool take_elsewhere(int db, mlDMA lot, amount quantity, const two_places&);
// Of a record that is only looked at: what lay where before so much of it came.
void take_back(record_buffer* lot, amount quantity, const std::string& place);
cost_split worth_of_stock(const seed_goods&);
double unit_cost_of(const seed_goods&);  // money per unit of its stock: 2.5
// What that would be if these lines hadn't moved. A lot that is sold out keeps its last cost.
double lots_cost_without(const seed_goods& lot, const std::vector<lot_move>& moved);
// What the variety should cost, per cost unit of the lot: purchases post the difference as a variance.
std::optional<double> lot_cost(const seed_goods&);
// One unit of its stock costs so much from now on. What is there stays worth what it is; nothing is posted.
// False, after a message: its cost can't be told.
bool put_lot_cost(record_buffer* lot, double cost);
// After a change of its unit, seed count, status or variety: the variety's stock and its list of lots follow,
// and so does what the lot costs for one.
bool settle_lot(int db, mlDMA lot, mlDMA former_variety = 0);
