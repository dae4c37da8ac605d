// A movement of stock, and what it costs.
//
// The rule that keeps the books right: with each movement an item's stock gains or loses exactly the cents
// that are posted for it. They are its quantity times the unit cost that is told here, cut to cents, or what
// the caller names (stock_rule::posted_value). What is sold beyond the stock leaves a shortage that carries
// the cost at which it was booked. What makes up for it goes at its own cost: the difference stays with the
// item as its left-over, until a document posts it to the cost of sales (`unsettled`). So does what goods
// that are sold at standard cost have cost beside that, and what quantity times unit cost can't express; its
// whole cents go out with the last unit of an entry.
//
// At standard cost each piece goes at its standard, wherever goods lie, and also where there are none.
//
// At average cost the goods that are left bear what bills that are corrected, and sales that come back, have
// cost beside today's average. That part of the left-over is kept apart, and so is, at any costing, what is
// cut from cents: none of it is what a sale that was short has cost beside what was booked for it.
//
// Whatever is taken back undoes just what it did: sold goods return to the entries that they came from, or
// end the shortage that they were; received goods leave theirs, and sales that they had made up for are short
// again.
//
// By intent the books have something else for marked-up and percentage costs: there the stock loses what its
// entries have cost.
//
// And whatever is moved, the entries of an item add up to the sum of its movements: a removal that finds too
// little never fails and never takes less.
#pragma once
#include <map>
#include <optional>

#include "common.h"
#include "tables/inventory.h"
#include "taken_goods.h"

namespace get {

inline value whole_cents(value v) { return v - v % cent; }
inline value booked(amount quantity, amount cost) { return scaled_product(quantity, cost, cent) * cent; }

value worth_of(const stock& parts);
void forget_averages(record_buffer* item, amount since);

// A kit that is being posted, and the one that it's a component of.
struct kit_chain {
  mlDMA kit;
  const kit_chain* outer;
  mlDMA* stocked;  // the last component that has a stock of its own
  bool holds(mlDMA item) const { return kit == item || (outer && outer->holds(item)); }
};

// What a document's line took from the stock, also of a kit's components.
struct removal_record {
  removal before;  // in the stored version
  removal now;
  amount entry = 0;       // the number of the one in which goods that come in shall stand, and then do
  amount entry_cost = 0;  // at which they did
  amount sold_at = 0;     // by a sale that is corrected; 0: now
};

// One movement of one item, whose record is read and written by the caller.
struct movement {
  int db;
  record_buffer* item;
  std::uint32_t rules;  // stock_rule
  amount quantity;
  amount cost;  // in: what it starts from; out: of the movement
  marks of;
  mlDMA document = 0;
  bool cost_is_given = false;   // a percentage of the price, whatever the entries have cost
  amount kept_cost = 0;         // what the caller books, whatever this movement finds
  std::optional<value> posted;  // by which the books change; signed as the quantity
  const kit_chain* within = nullptr;
  removal_record* taken = nullptr;
  bool inquiry = current_pws()->has(flag::cost_inquiry);
  amount last_number = number_in(item, inventory::text::stock_numbers);
  std::vector<amount> taken_back;  // numbers of what is short since goods were taken back, in their order
  stock entries = numbered_entries();
  value left_over = number_in(item, inventory::text::stock_left_over),
        for_goods = number_in(item, inventory::text::stock_left_over, 2);  // what goods bear of that
  std::optional<removal> made_up;  // read when what_made_up is asked for first
  bool averaged = false;           // the entries cost their average now
  std::map<mlDMA, amount> found;   // what lots and places that nobody has named have lost, or got back

  std::optional<amount> cost_of_first() const;
  amount standard_cost() const { return fixed_int(item, inventory::fixed::standard_cost); }
  void put_standard_cost(amount v) const { put_fixed_int(item, inventory::fixed::standard_cost, v); }
  bool is_kit() const { return rules & stock_rule::kit; }
  bool has_listed_components() const;
  bool has_taken_before() const;  // the stored version of its line
  bool averages() const { return rules & stock_rule::average_cost; }

  void sell_at_former_average();  // what a corrected sale takes anew, if that has changed since
  void add(amount added_cost);
  void take_in_again(const taken_goods&);
  void take_out_again(const taken_goods&);             // that came in with a kit
  value remove();                                      // gives the value that has moved
  std::optional<value> post_components(int only = 0);  // gives their value; none: there are none
  amount usual_cost(const record_buffer* goods, int depth = 0) const;
  void compact();
  void store() const;

 private:
  struct taking {
    amount remaining;
    value told = 0, moved = 0;  // by the cost that is told, and by that of the entries
    stock parts = {};
    bool empties_an_entry = false;
  };

  stock numbered_entries();
  bool was_taken_back(amount number) const;
  void note_as_taken_back(amount number);
  bool has_place() const { return taken && taken->entry; }
  amount add_missing(amount count);
  void stands_in(amount entry) const;    // what has come in
  amount add_goods(const marks& place);  // gives the number of their entry
  const stock_entry* used_up_above(amount number);
  value worth() const;
  void leave_to_sales(value agreed) { left_over += agreed - worth(); }
  void agree_with_books(value agreed);
  bool goes_at_former_average() const { return averages() && kept_cost && quantity < 0; }
  amount time_of_goods() const;
  void average();
  void keep_former_average(const stock& now) const;
  bool at_standard_cost() const;
  bool goes_at_typed_cost() const;
  bool differs_by_intent() const;
  bool is_receipt() const;
  bool goes_at_own_cost() const;
  amount cost_of_returned(const marks& place) const;
  void put_back();
  void put_in_place(stock_entry part);
  void find_at(const marks& named, const stock_entry& goods, amount change);
  removal& what_made_up();
  bool may_have_made_up(amount number) const;
  void keep_what_made_up(const stock_entry& shortage, const stock& used);
  amount return_what_made_up(amount shortage, std::optional<amount> cost_then, amount wanted);
  amount return_what_bills_lacked(const stock_entry& part);
  void end_shortage(stock_entry part);
  void take_from(stock_entry&, amount most, amount told_cost, taking&);
  amount told_cost_of(const stock_entry&);
  void return_again(taking&);
  void take_at_cost(taking&, amount wanted);
  enum class reach { just_these, these_and_others };  // marks that an entry may have
  void take(taking&, const marks& from, reach);
  void take(taking&, const marks& from, reach, amount newest);
  void take_wherever_it_lies(taking&);
  void add_shortage(taking&, amount entry = 0);  // of what remains
  void lose(value before, value lost, const taking&);
  stock_entry& open_shortage(const stock_entry&);
  void open_former_shortages(taking&, amount entry);
  taking take_out_of(amount entry, value lost);
  amount cost_of_posted() const;
  value take_back();
  bool has_shortages() const;
  bool counts_sold_goods() const;
  void net_own_shortages();
  void make_up_for_former_sales();
  value sell();
  void add_markup();
  void net_shortages(stock* parts = nullptr);
  const stock_entry* former_part(mlDMA component) const;
  std::vector<value> shares_of_components() const;
  void leave_with(mlDMA component, value rest) const;
  value post_component(int n, mlDMA component, std::optional<value> share, mlDMA* stocked) const;
};

}
