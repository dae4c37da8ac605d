// What the documents of a sale share: invoices, orders and quotations. A module's block begins with a
// sale_block, which knows the prompts by what they mean; what else differs is a row of data, its `sale_kind`.
//
//   struct ko_block : sale_block { ko_fields own; };
//
//   price_line(m, line);                 price, cost, tax and accounts from the item, customer and quantity
//   last = price_item(m, item, line);    the same, and a kit is opened into its components
//
// Prices have 4 decimals in records; the screen may show 2.
#pragma once
#include <algorithm>
#include <functional>
#include <optional>

#include "bookkit/bookkit.h"
#include "modules/document/kit_roles.h"
#include "modules/document/lines.h"
#include "modules/document/terms.h"
#include "modules/document/typed.h"
#include "prices.h"

struct column;        // modules/document/records.h
struct line_figures;  // modules/document/line_figures.h

// The prompts. One that a screen lacks is 0: it reads as empty and takes nothing.
struct sale_fields {
  field number, date, customer, one_time_name, address, ship_to, salesman, terms, ship_via, ordered_by,
      customers_order, flags;

  // Lines. Accounts have their centres and job behind them, the item its serial number, lot and location.
  field line_codes, ordered;
  field shipped;     // on an order, what is still to be shipped
  field order_line;  // of the order or quotation that the document is made from, see line_on_order
  field item, description, price_code, price, line_amount, taxable, kit, component_price, cost, sales_account,
      cost_account, stock_account;
  field line_discount, line_percent;  // that a clerk enters at the till alone: is_at_till
  field margin;                       // of a quotation
  field columns[10];  // free; the first takes pallet tags

  field subtotal, tax_rate, tax, total, receivable_account;

  field serial() const { return item.behind(1); }
  field lot() const { return item.behind(2); }
  field location() const { return item.behind(3); }
};

struct sale_block;
struct pick_run;

struct former_charge {
  amount price;  // as the screen shows prices
  bool taxed;
  amount quantity, total;  // all that is left of the line: it may miss the price times the quantity by a cent
  mlDMA account;           // that it was sold on; 0: the item's own
  bool for_more = true;    // also where more than that is on the line
};

// A component of a kit on an order. Some may have been shipped ahead of their kits, or are still to follow.
struct ordered_component {
  amount kits, quantity;            // as ordered; 0: it is on none
  amount open_kits, open_quantity;  // still to be shipped

  amount with(amount so_many_kits) const;
};

// What differs between an invoice, an order and a quotation.
struct sale_kind {
  price_figures prices;
  bool column_accounts_of_item;               // also where its category has the prices
  field sale_fields::*charged;                // the quantity that amounts go by
  bool none_shows_one = false;                // a quantity of 0 has the amount of one, but adds nothing
  bool blank_is_taxed = false;                // a line without a word on it
  bool all_price_decimals = false;            // whatever the company's setting is
  bool asks_for_each_group = false;           // when lines are summed up: also for texts without a quantity
  bool kits_stay_closed = false;              // their components never get prices of their own later
  void (*settle)(sale_block&, int line);      // it has another price: its amount, and the totals
  void (*test_stock)(sale_block&, int line);  // null: there is a warning when less is on hand than is ordered
  void (*totals)(sale_block&);                // a typed tax stays
  // Asks for the serial numbers, lots and locations that the new lines need. Null: they can wait.
  bool (*settle_marks)(sale_block&, int first, int& last);
  // What was charged for goods that come back. None: they have today's price. Null: no goods come back.
  std::optional<former_charge> (*charged_before)(const sale_block&, int line);
  // So much of the line's goods is on the order that they come from. 0: they come from none. Null: all do.
  amount (*quantity_on_order)(const sale_block&, int line) = nullptr;
  ordered_component (*component_on_order)(const sale_block&, int kit, int line) = nullptr;
  // What a line comes to where a clerk at the till may have taken something off. None: it was sold elsewhere.
  std::optional<amount> (*amount_at_till)(const sale_block&, int line) = nullptr;
  // The field of the order or quotation that has agreed on the prices. Null: the document is made from none.
  field (*made_from)(const sale_block&) = nullptr;
};

struct typed_account {
  field column;
  int line;
  composite_account account;
  bool parts_alone;  // its centres or its job: the account itself is the usual one
};

constexpr std::size_t longest_description = 599;

// What was agreed on for a line whose item or quantity has been typed over (slips.cpp).
struct agreed_line {
  int line;                         // its mark; 0: this note is free
  mlDMA item, since;                // and the one that stands there since; 0: nothing was agreed on
  mlDMA first;                      // that stood there: what is typed for a wrong one is meant for it, too
  mlDMA how, code_how;              // enum agreed: the price and its code
  char code[10];                    // of the price
  amount price, ordered, charged;   // for these quantities
  amount total;                     // 0: it is the price times the quantity, or a till's, which `told` makes
  amount total_since;               // with another quantity
  kept_figure told[7];              // by the clerk, and in which order
  char taxable;                     // 0: as usual
  mlDMA taxable_how;
  std::optional<amount> cost;  // that was typed
  bool is_sum;                 // the price: a kit's, of what its components cost

  mlDMA named_for;                      // the item beside which the rest was typed
  typed_account accounts[3];            // column 0: none
  char words[longest_description + 1];  // in the place of the item's own; "": these stand there
};

inline void forget_told(agreed_line& note, field emptied) {
  std::ranges::replace_if(
      note.told, [emptied](const kept_figure& k) { return k.at == emptied; }, kept_figure{});
}

struct sale_block : document_block {
  const sale_kind* sale;
  sale_fields at;
  int price_decimals;  // of the price column, 2 or 4

  // The company's settings, read when the screen opens
  composite_account default_cogs_account, default_inventory_account;
  bool allow_order_summary, category_pricing;

  // What the customer brings
  composite_account customers_ar_account;
  composite_account default_line_account;  // the company's, or the last one typed
  composite_account usual_line_account;    // what that was when the document was begun
  composite_account last_line_account;     // his sales account, or the last one typed
  char account_mask[20];                   // laid over the numbers of the lines' accounts
  char default_price_code[10];
  char default_taxable;  // 'Y' or 'N', for new lines
  amount name_rate;      // his discount on everything, with 6 decimals as all rates
  amount credit_limit;   // 0: none
  amount customer_balance;
  mlDMA name_link;  // the location from which he is served
  bool needs_order_number, credit_warned;

  // Tax
  amount default_tax_rate, tax_rate;
  amount places_rate;        // where the goods go to, on the day of the document
  amount tax_rate_override;  // of the stored document; when not 0 it holds whatever the place's rate is now
  std::uint16_t tax_exempt_code;
  char tax_name_text[10];

  // The line that was priced last
  amount rule_discount;  // of the customer's rule for its item,
  bool special_price;    // which gave it a price or a price code
  bool line_busy;        // it is being settled: pricing doesn't begin that again
  int copied_line;       // by the last key; the copy stands below it
  notes_of_lines<agreed_line> typed_over;
  int lines_marked;  // for these notes

  // Of the order or quotation that was taken over, in short: what was open then, and what stood above it. 0:
  // it doesn't matter.
  std::size_t order_state, order_head;

  refusal name_refused, account_refused, item_refused;
};

inline void settle_line(sale_block& m, int line) { m.sale->settle(m, line); }
void test_stock(sale_block& m, int line);  // the user is told when there isn't enough

// The customer (customer.cpp) -------------------------------------------------------------------------------

record_ptr customer_record(const record_buffer* customers_name);
record_ptr customer_record(mlDMA name);
// An order has lines with a mark Y that nobody typed: whoever is exempt today wasn't then.
bool was_taxed_when_ordered(const column& tax_marks, const column& typed);
bool pays_cash_only(const record_buffer* customer);
bool is_own_salesmans(const record_buffer* document, int salesman);  // the user's; `salesman` is a value
void put_customer(const sale_block&, mlDMA name);                    // in place of a one-time name
void forget_own_place(const sale_block&);  // of the customer: it goes with him, though a clerk has chosen it
void tell_new_terms(const sale_block&, const std::string& former);   // "": there were none to tell of
void begin_with_last_account(sale_block&);                           // typed on the last document
void forget_conditions(sale_block&);                                 // all that the last one has brought
void take_conditions(sale_block&, const record_buffer* customer);
// A stored document keeps its head when its customer is checked again. Another one brings his own, and the
// first, put back, gets back what stood there with him: `stored` is that customer.
enum class head { stays, is_new, is_back };
head head_for(const sale_block&, mlDMA stored, mlDMA customer);
std::string terms_code_of(const document_block&, const record_buffer* customer);
bool passes_hold(const document_block&, const record_buffer* customer);  // false, after a message
// Of ship-tos, salesmen and the like. False, after a message: nobody has one that stands there, and the
// document would lose it.
bool names_known(std::initializer_list<field>);
composite_account take_tax_rate(sale_block&);  // of the place that the goods go to; gives its tax account
bool tax_rate_fits(field);                     // into an invoice's record. False, after a message
// His mask, laid over the account's number. One that leads to no other account changes nothing.
composite_account masked_account(composite_account, const char* mask);
// After a message: the account is of another type than the invoice's field for receivables, or for cash,
// takes. False: it is refused.
bool fits_foot(mlDMA account, bool is_receivable, bool is_cash);
void put_line_account(const sale_block&, field, composite_account, int line);  // through his mask

// Lines (lines.cpp) -----------------------------------------------------------------------------------------

// Finds the prompts that all sales have (labels.h), and reads the company's settings.
void start_sale(sale_block&, const sale_kind&);
inline amount units_in_shown_price(const sale_block& m) {
  return m.price_decimals == money_decimals ? quantity_one / money_one : 1;
}
amount price_in_record(const sale_block&, amount shown_price);
amount price_on_screen(const sale_block&, amount stored_price);
void put_price(const sale_block&, amount stored_price, int line);
// The record's prices were copied as the screen has them, or the other way round: now their decimals follow.
void store_prices(const sale_block&, record_buffer*, int field);
void show_prices(const sale_block&);
void calculate_line(sale_block&, int line);  // its amount; or the price, from an amount that stands
amount amount_by_price(const sale_block&, int line);  // less what the till has taken off
// `choose` selects it. True: the document is shown in another one now, and has to be added up again. `foot`:
// what was typed there.
bool change_currency(sale_block&, const std::function<void()>& choose, const std::vector<field>& foot = {});
// The date was typed: what an order in another currency says is worth the same at the rate of the right day.
// True: it has to be added up again.
bool follow_rate_of_day(sale_block&);

amount ordered_quantity(const sale_block&, int line);  // that prices and stock go by; 1 when there is none
amount charged_quantity(const sale_block&, int line);  // that the line's amount is for
void put_quantities(const sale_block&, amount, int line);  // ordered and shipped
void put_default_account(const sale_block&, int line);     // into a line that has no sales account
bool has_code_by_rule(const sale_block&, int line);  // the customer's rules name it for the item, on any day
// What the line says of its item, and of its serial number, lot and location. "": the item has no words.
std::string usual_description(const sale_block&, const record_ptr& item, int line);
void describe_line(const sale_block&, const record_ptr& item, int line);
std::string times_sharpened(const record_ptr& serial);
void put_issue_cost(const sale_block&, int line);  // what a unit would cost if the line were shipped now
bool needs_stock(const record_ptr& item);          // is sold only as far as there is some
bool stock_suffices(const sale_block&, int line, amount taken = 0);  // already, by the stored version
void warn_of_stock();                                                // where the company wants that
bool is_left_open(const sale_block&, int line);  // a kit leaves the choice of this component to the sale
bool is_entered(field);                          // by the user: not only shown
bool is_at_till(const sale_block&);              // where a line has a discount of its own
// To what is still to be typed of an item and its components. Without any, it goes on from the last.
void place_cursor(const sale_block&, const record_ptr& item, int line, int last);
// As screen.go_on, to a column of the next line. That is behind a kit's components.
void go_on_below(sale_block&);

// The item's field (items.cpp)
struct found_item {
  record_ptr item;  // null: there is none to take, and the line has been seen to
  mlDMA address = 0;
  marks of;
};
bool may_use_items(const sale_block&);   // else what was typed is gone
bool item_typed(sale_block&, int line);  // another one, which the line can take
found_item look_up_item(sale_block&, std::uint32_t how, amount& quantity, int line);
int take_item(sale_block&, const found_item&, int line);  // gives the last line that it has filled

// Slips of the pen (slips.cpp): an item, a quantity or a price code is mistyped, and put right. What was
// agreed on for the line is noted before it follows what was typed, and charged again afterwards.
void note_agreed(sale_block&, int line);  // look_up_item does, for an item
mlDMA first_item_on(sale_block&, int line);  // before wrong ones were typed over it. 0: none was
void note_agreed_quantity(sale_block&, int line);
void charge_agreed_quantity(sale_block&, int line);
void note_agreed_code(sale_block&, int line);
bool charge_agreed_code(sale_block&, int line);  // false: there was none
// While a wrong code stands there, the clerk empties the price or tax mark that he had typed before it.
void forget_agreed(sale_block&, field emptied, int line);
// `former` is what the item has replaced, as former_item tells. What nobody has noted costs what the order or
// quotation says. True: it has to be added up again.
bool charge_agreed_item(sale_block&, mlDMA former, mlDMA order, int line);
void forget_agreed_with_customer(sale_block&);  // he is another one. What the clerk has typed stays
void forget_agreed_with_currency(sale_block&);  // likewise
// With a copy, which goes its own way from now on
bool shares_mark(const document_block&, field marks, int line);

// The other columns (typing.cpp). They don't add up the document.
// Another quantity is ordered than `before`: a kit's components follow, and a price that is still the list's
// follows the quantity breaks; one that was typed stays.
void follow_quantity(sale_block&, int line, amount before);
// What the clerk types is agreed on, however usual it is: it outlasts another customer, and a typed price
// another quantity. So are the prices of lines that come from another document, but for as many as that says.
// A stored price code that came from another customer stays with its item. At the till, an amount that is
// typed above what the goods cost makes their price. What was ordered as "30 ROSES" costs what these do,
// whichever it is, also for another customer.
// The mark is the value of the line's field, which no record keeps; of what was typed a filed document still
// knows it (modules/document/typed.h).
enum class agreed : char { no, by_clerk, by_document, with_former_customer, by_amount, as_category };
void mark_agreed(field column, int line, agreed = agreed::by_clerk);
agreed how_agreed(field column, int line);
void mark_all_agreed(sale_block&);  // the lines come from another document
void mark_agreed_lines(sale_block&, int lines);  // the first ones do
bool has_typed_price(const sale_block&, int line);  // at the till also by an amount
void price_typed(sale_block&, int line);
void settle_price(sale_block&, int line);  // likewise, but it follows from something else
// Where the price was emptied. `before`: how that was agreed on.
void put_usual_price(sale_block&, agreed before, int line);
// A price that includes the components of a kit, or a line's own. Others are added up.
bool has_one_price(const sale_block&, int line);
void amount_typed(sale_block&, int line);
line_figures line_figures_of(const sale_block&);
void take_charged(line_figures&, field shipped);             // which is the only quantity at a till
// True: a price or an amount, and the line has to be added up.
bool charge_as_told(sale_block&, int line);
amount price_of_amount(const sale_block&, amount total, amount quantity);
void description_typed(sale_block&, int line);
void price_code_typed(sale_block&, int line);
void taxable_typed(sale_block&, int line);
void cost_typed(sale_block&, int line);
void line_deleted(sale_block&, int line);  // it is about to go
int note_line_command(sale_block&);
// Lines that are inserted, copied or pasted get there without any field's function. True: it has to be added
// up again.
bool follow_line_command(sale_block&);
void follow_lines(sale_block&);  // the same, and the totals of the document's description

// Prices (pricing.cpp) --------------------------------------------------------------------------------------

bool may_be_unpriced(field item, field price, int line, bool comes_back);  // asks whether it is for nothing
void price_line(sale_block&, int line);
amount list_price(const sale_block&, int line, amount quantity);  // for this customer, as the screen shows it
// Likewise, if that were his discount.
amount list_price_less(const sale_block&, int line, amount quantity, amount discount);
// To the cent in the company's currency, too: the document's may still be put right.
void put_list_price(const sale_block&, int line, amount quantity);
void keep_untaxed(const sale_block&, int line);  // an item that never is, whatever its quotation says
bool is_taxed(const sale_block&, int line);      // if the customer isn't exempt
void mark_taxed(const sale_block&, int line);    // or not, as the line and the customer are
bool is_taxed_as_usual(const sale_block&, int line);  // as mark_taxed would: nobody has typed another mark
// What was paid ahead, or is owed, stands there. A line that takes a deposit off, or leaves a part to be
// billed when the work is done, isn't taxed: the goods are, on their own.
bool has_customers_money(mlDMA account);
// Another customer or place: the lines that stand keep their prices, but are taxed as he is.
void follow_exemption(const sale_block&, char taxable_before);  // what default_taxable was
composite_account column_account(const sale_block&, const record_ptr& item, int line);

// Kits (kits.cpp). Their components stand right below them. -------------------------------------------------

kit_role role_of(const sale_block&, int line);
bool has_typed_cost(const sale_block&, int line);
bool has_typed_cost(const column& kits, const column& prices, int line);  // of a stored document
amount shipped_quantity(const column& shipped, const column& ordered, int line);
void mark_cost_typed(const sale_block&, bool typed, int line);
bool is_component(const sale_block&, int line);
bool is_paid_with_kit(const sale_block&, int line);  // it has no amount of its own, and no sales account
int kit_above(const sale_block&, int line);      // 0: none
int last_component(const sale_block&, int kit);  // the kit's own line when it has none

int price_item(sale_block&, const record_ptr& item, int line);  // gives the last line that it has filled
int open_kit(sale_block&, const record_ptr& kit, int line);     // the same
void remove_components(sale_block&, int kit);
void dissolve_kit(sale_block&, int kit);       // the components become lines like all others
void join_kit(const sale_block&, int line);    // one that was inserted among components becomes one of them
void roll_up_kit(const sale_block&, int kit);  // its price from those of the components
bool is_rolled_up(const sale_block&, int kit);  // false: another was typed
void roll_up_from(sale_block&, int component);
void scale_components(sale_block&, int kit, amount ordered_before);
void follow_with_cost(const sale_block&, int line);  // more of an item may come from stock of another cost
void follow_price_with_cost(const sale_block&, int line);  // of some items it is a part of that
void price_again(sale_block&, int line);             // the description stays

// The customer's own order number (order_numbers.cpp) -------------------------------------------------------

// Documents that are found by it: an index of whether they are done, and the number.
struct customers_numbers {
  table_slot table;
  int index, number_index;
  const char* title;  // of their numbers in the list
  int description;
  bool (*listed)(const record_buffer*, mlDMA customer);  // as one of his that is still to be paid
  std::uint16_t (*day)(const record_buffer*);
  amount (*balance)(const record_buffer*);
  pick_run (*all_of)(const sale_block&, mlDMA customer);  // also those without his number
  void (*open)(sale_block&, mlDMA) = nullptr;             // null: this screen shows it
};
void customers_order_field(sale_block&, const customers_numbers&);  // a '*' lists them, a used one is told

// Codes of the lines, and freight ---------------------------------------------------------------------------

int line_code_field(sale_block&);  // a click into the column of codes, or on its heading (line_codes.cpp)
void sum_up_hidden_lines(sale_block&);  // one has changed since they were summed up
// A group's summary or its reversal is about to go: alone, the other one would be charged.
void unfold_around_deleted(const sale_block&, int line);

// The screen "INVOICEWEIGHT" (shipping.cpp), which the documents open and which finds them by their kind.
bool is_freight(const sale_fields&, record_buffer* screen, int line);
enum class weighed { invoice = 1, order = 3, quotation = 4 };  // global_handover
int open_weight_screen(sale_block&, weighed);
int weight_ini();
int weight_file();
