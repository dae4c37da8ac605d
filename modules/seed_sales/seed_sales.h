// What seed orders and seed invoices share: the lines with their varieties, lots, units and prices. A
// module's block begins with a seed_sale_block, which knows the prompts by what they mean.
//
//   struct order_block : seed_sale_block { order_fields own; };
//
// Records keep quantities and prices in bulk. A line that is sold by pure live seed shows the other figures.
#pragma once
#include <functional>
#include <map>
#include "bookkit/bookkit.h"
#include "grkit/lot_moves.h"
#include "modules/document/line_figures.h"
#include "modules/document/lines.h"
#include "modules/document/open_orders.h"
#include "modules/document/typed.h"
#include "seedstock/bulk_lines.h"
#include "seedstock/picking.h"

// The prompts. One that a screen lacks is 0: it reads as empty and takes nothing.
struct seed_sale_fields {
  field number, date, customer, address, ship_to, salesman, customers_order, ordered_by, terms, ship_via,
      comments, price_code, receivable_account, ship_date, warehouse, acres;
  field tax_rate, tax, total, pounds;
  field credited;  // the invoice that this one takes something back of

  // Lines
  field item, ordered;
  field shipped;  // that amounts go by; on an order, what is still to be shipped
  field extra;    // ordered on top
  field unit, package, location, description, price, amount, taxable, discount;
  field exact_price, told_discount;  // hidden: see grkit/line_worth.h
  field credited_lines;              // hidden: of the credited invoice, from which it comes back
  field before_emptied;              // hidden: what a component had until its mix had 0
  field typed_lot;                   // hidden: its link is the lot that a clerk has typed
  field is_pls, pls_share, seed_count, germination, purity, inert, other_crop, weed_seed, tested, treatment,
      coating, origin, seed_size, label_note, seed_class, trait, agreement, end_user;
  field account, line_codes, unit_cost, weight, price_of_pound;
  field source, source_line;  // the order that it is from, and the line's number there
  field group;     // a number that an item has with its discounts
  field combined;  // "+": it goes with the line above. On orders that is one of the line's codes
  field is_vat, vat_rate, vat, pdf;

  field lot() const { return item.behind(1); }
};

// See typed_head.h. A block is copied byte for byte, so it has no strings.
struct typed_field {
  std::uint16_t prompt;
  bool stays;  // when the customer is named, or corrected: it wasn't only copied
  int turn;    // what came after that puts its own in its place
  mlDMA link;
  char text[100];
};
struct typed_head {
  typed_field fields[40];
  int count;
  struct document {
    mlDMA address;
    int turn;
  } documents[100];  // that lines were taken from
  int turn;          // goes up with each of them
};

// A line as it stood before another variety was typed over it. When its own is typed again, the other one was
// a mistake, and the line has again what stood there: see put_back_typed_over.
struct sold_line_typed_over {
  int line;               // its mark, see own_mark; 0: none
  int from;               // where it stood then
  record_buffer* screen;  // a copy, from then
  mlDMA customer, variety, lot;
  bool is_agreed;  // its price stays, whatever the list says by now
  bool is_listed;  // but that was the customer's in the list: another one has his own

  // The variety that was typed over it last
  mlDMA by;  // 0: it was refused
  bool is_replaced;
  std::size_t measured;   // by which unit and package, in short
  bool is_measured_anew;  // the clerk has changed these since
  bool is_in_agreed_mix;  // of which it is a part
  amount mix_ordered;     // that was typed for its mix meanwhile; 0: nothing

  std::string text(field f) const { return f.in(screen).text(from); }  // that stood there
  amount number(field f) const { return f.in(screen).number(from); }
};

// See agreed_mixes.cpp
struct agreed_mix {
  std::string sold_by;                                           // its measure and currency
  std::map<std::pair<mlDMA, std::string>, amount> made_of = {};  // varieties, by their units
  amount quantity, price, discount, vat;                         // the price has 10 decimals
  std::size_t terms = 0;                                         // on which its components are sold, in short
  bool is_repriced = false;                                      // some were typed since: they must be these
};

struct seed_sale_block : document_block {
  seed_sale_fields at;
  typed_head typed;

  // The company's settings
  bool taxes_all, prices_by_table, asks_supervisor_for_holds, asks_supervisor_for_credit;
  amount seed_tax, other_tax, service_tax;  // 6 decimals
  composite_account sales_account, receivable_account, discount_account;
  char scan_lead, scan_end;  // what a scanner sends round the code of a lot, 0: nothing
  char places[200];          // from which the user may sell; "": from all

  // What the customer brings
  composite_account customers_account;
  mlDMA first_centre;  // of new lines' accounts
  char account_mask[20], price_class[10];
  amount name_rate, credit_limit, balance;  // the rate has 6 decimals
  amount open_orders;                       // his others; below 0: not asked yet
  bool needs_order_number, is_exempt, credit_warned;
  amount tax_rate;     // 6 decimals
  amount places_rate;  // where the seed goes to, on the day of the document

  // What the customer had on other documents of an allocated variety when its quantity was typed
  struct allocated_elsewhere {
    mlDMA variety;
    double quantity;
  };
  std::array<allocated_elsewhere, 16> allocated;

  refusal name_refused, account_refused, item_refused;
  struct {
    int line;
    mlDMA before;
  } unknown_end_user;   // nobody has the name that was typed there, in place of that one
  int line_below_cost;  // that the user was told of last
  notes_of_lines<sold_line_typed_over> typed_over;
  int lines_marked;  // for these notes

  // A price that was converted into another unit, and what it was before: the next unit, or the first again,
  // goes by that.
  struct measured_price {
    char unit[10], package[100];
    amount price;
  };
  struct {
    int line;
    mlDMA variety;
    measured_price before, now;
  } converted_price;

  amount summed;             // the lines' amounts, when they were last added up
  bool lines_moved;          // some were copied, inserted or removed since
  int copied_line;           // just now; 0: none
  std::size_t mixes_summed;  // which lines were parts of which mix then: a number that tells another grouping
  std::size_t parts_summed;  // likewise of what these parts were
  std::map<mlDMA, agreed_mix>* agreed_mixes;  // by the marks of their lines

  // What the filed document says, or the clerk, of the tax on a sale to these. A name that was mistyped and
  // is put right brings it back.
  struct {
    mlDMA customer, ship_to;
    amount rate;
  } agreed_tax;
  struct {
    bool is_noted;
    record_buffer* screen;  // the lines as they stood before an exempt name, or a taxed one after that
  } taxed_otherwise;

  mlDMA order_of_currency;  // that has brought it; 0: somebody has typed it, or lines that were there first

  noted_orders orders_noted;  // that lines were taken from: see orders.h

  // What the filed document has taken at costs that somebody had typed: they tell nothing of what the lots
  // cost its other lines. Null: it takes nothing.
  std::vector<lot_move> (*taken_at_typed_cost)(const seed_sale_block&);
  // What the line's sales contract or work sheet says, with 10 decimals; 0: it has none.
  amount (*agreed_price)(const seed_sale_block&, int line);
  bool prices_follow;  // the whole quantity, unless they were typed. On orders a price that stands stays
};

void start_seed_sale(seed_sale_block&);  // its prompts are found: reads the company's settings
void end_seed_sale(seed_sale_block&);    // the screen closes

// What a line names, for its units, tests and classes.
inline seed_goods goods_of(const seed_sale_block& m, int line) {
  const mlDMA lot = m.at.lot().link(line);
  return {lot ? lot : m.at.item.link(line), m.database};
}
inline seed_unit unit_of(const seed_sale_block& m, int line) {
  const std::string unit = m.at.unit.text(line);
  return {unit.empty() ? "L" : unit, m.at.package.text(line)};
}
// Of what is shipped, or of another column: also of pure live seed, in its unit.
double bulk_quantity(const seed_sale_block&, const seed_goods&, int line);
double bulk_quantity(const seed_sale_block&, const seed_goods&, int line, field measured);
bool follows_above(const seed_sale_block&, int line);
void add_line_code(const seed_sale_block&, const char* code, int line);
void drop_line_code(const seed_sale_block&, const char* code, int line);
bool is_called_off(const seed_sale_block&, int line);  // of an order: its rest isn't wanted any more

// What was typed for a date and is none. Filed, it would be lost.
inline field wrong_date(const seed_sale_block& m) {
  for (const field f : {m.at.date, m.at.ship_date})
    if (f && !f.empty() && !f.day()) return f;
  return {};
}

// The variety and lot (items.cpp, typed_over.cpp) -----------------------------------------------------------

// Those that were typed into the current field stand on the line afterwards, with all that they bring. False:
// there is nothing new, or it was refused.
bool take_sold_seed(seed_sale_block&, int line, const seed_pick&);
// Likewise one that a document brings. What was typed for a wrong one stays. False: he may not buy it.
bool sell_variety(seed_sale_block&, mlDMA variety, int line);
// After that: a variety that was mistyped and is put right has again what the clerk or the stored document
// had there, also its price. False: it wasn't.
bool put_back_typed_over(seed_sale_block&, int line);
// Then: the mix whose ordered quantity was typed while a wrong component stood there. It has that again, and
// its components are still to follow. 0: there is none.
int mix_typed_meanwhile(seed_sale_block&, int line);
sold_line_typed_over* typed_over_on(seed_sale_block&, int line);  // null: nothing was mistyped there
// A price or discount that is typed while a wrong variety stands there is meant for the right one, too.
void note_typed_terms(seed_sale_block&, int line);
// Notes go by the marks of their lines, wherever others are inserted, copied or deleted. A mark is the value
// of the line's description, which no record keeps. A copied line has its own from now on, with the same
// note.
int own_mark(seed_sale_block&, int line);
void forget_former_document(seed_sale_block&);  // what was noted while that was typed
// One package of the lot whose code was scanned, whichever field it came into.
void take_scanned_lot(seed_sale_block&, int line, int (*item_field)());
void fill_line(seed_sale_block&, const std::string& place, int line);
void put_emptied_test(const seed_sale_block&, int line);  // the current field: it is the lot's again
// One of the line's variety, as if it was typed there.
void put_lot(seed_sale_block&, mlDMA lot, const std::string& place, int line);
bool is_taxed(const seed_sale_block&, const seed_goods&);              // where the customer isn't exempt
// Discounts of a variety aren't taxed, nor are deposits that a line takes off.
std::string usual_tax_mark(const seed_sale_block&, int line);
amount usual_vat_rate(const seed_sale_block&, const seed_goods&);      // 6 decimals
amount cost_of(const seed_sale_block&, int line, const seed_unit&);    // what its goods cost, 4 decimals
void put_cost(const seed_sale_block&, int line);
composite_account usual_account(const seed_sale_block&, int line, const composite_account& customers);
void put_usual_account(const seed_sale_block&, int line);  // where the line has none
// That its lot or variety has itself. None where the customer's centre, or his account, holds for all seed.
composite_account account_of_seed(const seed_sale_block&, int line);
// Before filing: what has a quantity, but no variety, is left out if the user agrees. `document`: what is
// filed.
bool quantities_are_for_seed(const seed_sale_block&, const std::string& document);
mlDMA buyer_of(const seed_sale_block&);                    // where the seed goes

// limits.cpp: who may buy a variety, how much of it, and from where
bool may_buy(seed_sale_block&, int line);  // one that was just typed; refused, it goes
// When it is filed, another customer may have come, or the line is from somebody else's order. Refused, it
// stays: he may want to correct the name instead.
bool may_still_buy(const seed_sale_block&, int line);
// While it lives, the customer or the ship-to may be corrected. Where the lots on the lines go to another
// state by that, their weeds may be prohibited there: the user is told, as when he types such a lot.
class weeds_by_state {
 public:
  explicit weeds_by_state(const seed_sale_block&);
  ~weeds_by_state();

 private:
  std::string state_of_buyer() const;
  const seed_sale_block& m;
  const std::string before;
};
// How the documents of a module count for what a customer may buy of a variety.
struct allocation_rule {
  const char* told;  // when it's too much
  int crop_year = 0;
  field from_order = {};  // the column of an invoice whose lines count as those of their orders
  // What of an order the customer's other orders have, too, in that unit and for that crop year
  std::function<double(const seed_unit&, int)> counted_twice = {};
};
void tell_allocation(seed_sale_block&, int line, const allocation_rule&);
// Before it is filed: another clerk may have sold him some since. False: this one thinks better of it.
bool fits_allocation_still(seed_sale_block&, int line, const allocation_rule&);
std::vector<int> lines_to_allocate(const seed_sale_block&);  // to another customer: one for each variety
bool refuses_place(const seed_sale_block&, int line);  // after a message: the user may not sell from there

// Prices, and what is typed (pricing.cpp, typing.cpp, discounts.cpp) ----------------------------------------

// With 10 decimals, in the document's currency. The price that is shown has 4 of them.
amount exact_price(const seed_sale_block&, int line);
// 0 is for none. Of seed that is given away the price 0 stays, in whatever unit or currency.
void put_exact_price(const seed_sale_block&, amount, int line);
bool is_given_away(const seed_sale_block&, int line);
void give_away(const seed_sale_block&, int line);
void put_exact_home_price(const seed_sale_block&, amount, int line);  // that is in the company's currency
amount worth_at_price(const seed_sale_block&, amount quantity, int line);

// currency.cpp
std::string shown_currency();  // "" for the company's own
// `choose` may select another one: the lines follow. False: it is the same. The sums are still to follow.
bool change_currency(seed_sale_block&, const std::function<void()>& choose);

// The line, with those that are priced together with it, and the components of a mix. On orders only what has
// no price yet.
void price_lines(const seed_sale_block&, int line);
// Likewise those that cost what the list says, so that they can cost what it says after a change. On orders
// only the line itself, as long as it has no quantity.
std::vector<int> lines_at_list(const seed_sale_block&, int line);
// Its quantity, unit or package is just typed.
std::vector<int> lines_at_list_before(const seed_sale_block&, int line);
std::vector<int> lines_at_list(const seed_sale_block&);                   // all, but for an order's
// On an invoice from the files, or a copy of one: what the list doesn't say of the quantities there is a
// line's own price, also where the list has that for others. It may have been changed meanwhile.
void note_own_prices(const seed_sale_block&);
// While this lives the price of a line is converted. It still is a clerk's, or the line's own, afterwards.
struct price_conversion {
  price_conversion(const seed_sale_block&, int line);
  ~price_conversion();
  price_conversion(const price_conversion&) = delete;
  price_conversion& operator=(const price_conversion&) = delete;

 private:
  const seed_sale_block& m;
  const conversion typed;
  const told_conversion told;
  const bool was_own;
};
// Gives those that it has no price for: theirs stays.
std::vector<int> follow_list(const seed_sale_block&, std::vector<int> at_list);
void follow_list(const seed_sale_block&);  // all lines of an invoice: some have come with their prices
// The document has another day, on which its currency may have another rate. What the list says is worth as
// much as before, until it is filed; what was typed stays.
void follow_rate(const seed_sale_block&);
// What an order, or a credited invoice, says in another currency is worth the same on the right day. True:
// the document has to be added up again.
bool follow_rate_of_orders(const seed_sale_block&);
amount listed_price(const seed_sale_block&, int line);  // the exact one, in the company's currency
void complete_line(const seed_sale_block&, int line);  // its account and tax, once it has a price
void account_typed(seed_sale_block&, const composite_account&, int line);  // the usual tax mark follows
void price_typed(seed_sale_block&, int line);
// A typed price in the unit for which it was typed. It is for the right seed, too, whatever a bag of that
// weighs. 0: for the line's unit, or nobody has typed one.
double price_as_typed(const seed_sale_block&, int line);
void put_price_as_typed(const seed_sale_block&, int line, double price);
bool amount_typed(seed_sale_block&, int line);  // true: the line comes to just that
// After another quantity: an amount without an item is for all, and one of seed may have waited for some.
void charge_told_amount(seed_sale_block&, int line);
void keep_told_price(const seed_sale_block&);  // after all other functions of the price or the item
line_figures line_figures_of(const seed_sale_block&);
void vat_rate_typed(const seed_sale_block&, int line);  // whoever types one wants that tax, or none
void vat_typed(const seed_sale_block&, int line);       // the sums tell its rate
seed_unit unit_before(const seed_sale_block&, int line);  // its unit or package is just being typed
// Or its package. False: it was refused, or stays.
bool unit_typed(seed_sale_block&, int line);
void change_measure(const seed_sale_block&,
                    int line);                    // it is marked as sold by pure live seed, or no longer
double live_share_of(const seed_sale_block&, int line);
void put_live_share(const seed_sale_block&, int line);  // of its lot, if nobody has told another one
void live_share_typed(const seed_sale_block&, int line);  // what is sold weighs more or less, and costs so
void measure_quantity(const seed_sale_block&, field, int line, bool by_pls);  // which it wasn't until now
void measure_price(const seed_sale_block&, int line, bool by_pls);       // likewise
void measure_cost(const seed_sale_block&, int line, bool by_pls);
int offer_discounts(seed_sale_block&, int line);  // gives the last line that belongs to the item then
// With Enter: to a price that the item lacks, or behind its discounts, the last of them on line `last`.
void go_on_behind_item(const seed_sale_block&, int line, int last);
// One below it, for as many units, with that exact price below 0.
void insert_discount(const seed_sale_block&, int item, int line, const std::string& name, amount price,
                     const composite_account&);
bool is_discount(const seed_sale_block&, int line);
int last_discount(const seed_sale_block&, int line);  // that belongs to the item; itself: it has none
void drop_discounts(const seed_sale_block&, int line);         // that belong to it
void copy_discounts(seed_sale_block&);                         // those of a line that has just been copied
void follow_with_discounts(const seed_sale_block&, int line);  // its quantity has changed
// It was called off, or is wanted after all: so are the discounts that belong to it, and the parts of a mix.
void follow_called_off(const seed_sale_block&, int line);
void follow_price(const seed_sale_block&, int line, amount before,
                  bool in_other_unit = false);  // so has its exact price
void list_treatments(const seed_sale_block&);   // in the field where one is typed
// Seed for acres: mixes are sown on each of them. Both have 2 decimals; 0: what stands is for one. A mix
// names its acres; `on_all_lines`: so does every variety from the first mix on.
void sow_acres(const seed_sale_block&, amount before, amount now, bool on_all_lines = false);

amount acres_named(const std::string& description);  // "PASTURE MIX (20 acres)"; 0: none
void name_acres(const seed_sale_block&, amount acres, int line);

// His own, on a line that has none, nor an order or an agreed price: whoever gives none types 0.
void take_customers_discount(const seed_sale_block&, int line);

// credited*.cpp: what comes back, for what the credited invoice has charged
struct charged_discount {  // a line below the seed that lowered its price
  std::string name;
  amount price;  // below 0, for a unit of the seed
  int line;      // of the invoice
};
struct sold_for {
  amount price = 0, discount = 0;  // the price has 10 decimals
  bool was_given_away = false;
  amount off = 0;  // of several lines with discounts of their own: what those come to on a unit, exactly
  std::vector<charged_discount> discounts = {};
  std::string lines = {};  // for `credited_lines`

  explicit operator bool() const { return price || was_given_away; }  // false: it was not sold there
};
sold_for charged_before(const seed_sale_block&, int line);
// The discount lines that lowered it there come back with it. Gives the last line that belongs to the item.
int take_discounts_back(const seed_sale_block&, int line);
// The text of a quantity or unit was another one: what was charged for that much, if the line had that price.
// Then it gets what was charged for this much. A discount that was typed stays.
sold_for was_charged(const seed_sale_block&, int line, field changed, const std::string& before);
void charge_back_anew(seed_sale_block&, int line, const sold_for& before);
// Parts are rounded each for itself. The last one that is shipped of an order's line, or comes back of what
// was sold, brings the very cents that are left; and the last of what was taxed those of the tax.
amount worth_of_part(const seed_sale_block&, int line, amount by_price);
amount taxes_coming_back(const seed_sale_block&, const struct coming_back&, amount by_rate, amount with_vat,
                         amount vat);
amount vat_coming_back(const seed_sale_block&, amount with_vat, amount by_rates);
// It is taxed as it was sold, and what is credited on an invoice without tax brings none back. None: there is
// no such invoice, or it has no such line.
std::optional<std::string> tax_mark_before(const seed_sale_block&, int line);
// It is taken off the account on which that invoice has sold it. None: likewise.
composite_account account_before(const seed_sale_block&, int line);
// A line has one mark for each tax. So much of what comes back on it was taxed in another way, in its unit.
amount taxed_otherwise(const seed_sale_block&, int line);
void take_vat_back(const seed_sale_block&, int line);  // but for one that was typed
std::optional<amount> tax_rate_before(const seed_sale_block&);
composite_account tax_account_before(const seed_sale_block&, const composite_account& otherwise);
std::string tax_name_before(const seed_sale_block&);
bool memos_still_fit(const seed_sale_block&);
bool may_credit(const seed_sale_block&);  // false: it's more than was charged, and the clerk has seen that
// Of a memo in a foreign currency, to the cent. `with_vat`: as the customer is told.
void give_back_at_home(const filing&, bool takes_discounts, amount with_vat);

// The line of an order, or of the contract that this draws from, by whose quantity the list has told the
// price that stands on a line. No order: the line costs something else.
struct price_source {
  mlDMA order = 0;
  int line = 0;
};
price_source price_source_of(const seed_sale_block&, int line);
// What the list says by that for the customer who stands there now; 0: nothing.
amount price_by_source(const seed_sale_block&, int line, const price_source&);

// What the customer has brought to the lines: price, discount, account. Another one brings his, but where
// something else was typed. The lines of an order keep what that says, and its account if it is his. What was
// filed keeps its price where the list has another one by now, even for the former customer. `head`: the
// centres with which its lines were posted.
struct lines_of_customer {
  explicit lines_of_customer(const seed_sale_block&, const composite_account& head = {});
  void follow(bool is_paid = false) const;  // the other one is there

 private:
  void follow_prices() const;
  bool costs_as_ordered(int line) const;

  const seed_sale_block& m;
  const amount rate_before;
  std::vector<int> at_list, posted, discounted, mixes;
  std::map<int, price_source> priced_by;  // their orders
};

// Lines that are copied, inserted or pasted get there without any field's function.
void line_deleted(seed_sale_block&, int line);
void note_moved_lines(document_block&);     // on "changed": also what was typed into the head
void follow_copied_lines(document_block&);  // on "entry": the sums follow

// What a record has in bulk stands on the screen as the line is sold, once its texts are there as they are.
void show_as_sold(const seed_sale_block&, const record_buffer*, const bulk_columns&, int from, int to);
void show_lines_as_sold(const seed_sale_block&, const record_buffer*, const bulk_columns&);

// tools.cpp
void sort_by_clicked_column(seed_sale_block&);
struct sort_key {
  double figure = 0;
  std::array<std::string, 5> texts = {};
  auto operator<=>(const sort_key&) const = default;
};
bool wants_sorting(seed_sale_block&, const char* question);
void sort_lines(seed_sale_block&, const std::vector<sort_key>&);  // a key for each line
void show_stock_of_line(const seed_sale_block&);
// What lies on the scale is ordered on the line, in its unit. The rest follows as if a clerk had typed it.
bool take_weight(seed_sale_block&, int line);
void open_paper(seed_sale_block&);
