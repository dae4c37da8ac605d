// Seed purchase invoices, and the receipts that they book: the screen "VB" of a seed company.
//
// The rule: a lot gets exactly the cents that its line posts to the inventory account. That is the line's amount
// less the variance, by which the price differs from what the variety should cost. What all lines post is owed to the
// vendor, or paid at once.
#pragma once
#include "grkit/lot_moves.h"
#include "modules/buying/bills.h"
#include "modules/buying/seed_lines.h"
#include "modules/buying/seed_receipts.h"
#include "modules/document/open_orders.h"
#include "modules/selling/currency.h"
#include "tables/seed_purchase.h"

// The prompts that only these purchases have. An account has its centres and job behind it.
struct bill_line_fields {
  field received_on, buyer, tax_total;
  field order, order_line, classes, seed_class, invoice;
  field variance, variance_sum, variance_account;  // per unit, and in cents
  field tax_rate, tax;
  field shared;  // hidden: of which cost that was shared out the line is a part (freight.cpp)
};

struct bill_block : seed_purchase_block {
  bill_line_fields own;

  // The company's settings
  composite_account freight_account, tax_account;
  composite_account variance_account;  // else that of what is sold: no difference stays in an empty lot
  bool has_standard_costs;             // and an account of its own for what is paid more or less
  bool has_tax;
  amount seed_tax, other_tax, service_tax;  // 6 decimals

  char last_vendor[40];  // typed or shown
  int copied_line;       // by Ctrl+G, just now
  bool in_stored_currency;  // the screen's currency came with the purchase, and goes with it

  noted_orders orders_noted;  // that lines were taken from
  mlDMA brought_by;           // the last of them that was taken whole
  bool reopens_orders;        // the user's answer, for the filing under way
};
inline bill_block& bill_of(document_block& b) { return static_cast<bill_block&>(b); }
inline const bill_block& bill_of(const document_block& b) { return static_cast<const bill_block&>(b); }
bill_block& current_bill();  // the calling task's

// head.cpp
int name_field();
int date_field();
int terms_field();
int account_field();
int flag_field();
int invoice_field();
void take_terms_of_order(bill_block&, const std::string& code);
void remember_vendor(bill_block&);

// lines.cpp
int quantity_field();
int currency_field();
int item_field();
int unit_field();
int place_field();
int pls_field();
int weigh();
int show_stock();
// The bill for seed that has come already, as growers' are. It brings none, and only belongs to its order.
bool is_for_seed_at_hand(const bill_block&, int line);
amount line_quantity(const bill_block&, int line);
std::optional<amount> quantity_in_lot(const bill_block&, int line);  // the same in the unit of its lot
amount tax_of_line(const bill_block&, int line);  // by its rate
void balance_line(const bill_block&, int line);
void renew_variance(const bill_block&, int line);
void renew_variances(const bill_block&);  // of all lines
// Those that cost what the contract says: they follow when the vendor is another one, who has his own.
std::vector<int> loads_at_contract_price(const bill_block&);
void price_loads(const bill_block&, const std::vector<int>& lines);
void fill_seed_class(const bill_block&, const seed_goods&, int line);
void add_up_bill(document_block&);
void calculate_totals(bill_block&);

// freight.cpp
void spread_cost_line(bill_block&, int line);
void renew_shares(const bill_block&);  // when a line of seed came, or has another quantity or lot
void move_typed_shares(const bill_block&, int seed, mlDMA former_lot);
void drop_shares(const bill_block&, int line);          // of a line that is being deleted
void keep_share_as_typed(const bill_block&, int line);  // if it is one
bool is_share(const bill_block&, int line);
// Older purchases don't tell which costs were shared: those that follow the weights. Who has typed such costs
// himself is told apart when his purchase is filed.
void recognise_shares(const bill_block&);
void keep_costs_as_typed(const bill_block&);
int line_behind(const bill_block&, int seed);  // its commission tax and shares

// commission.cpp
void offer_commission(bill_block&, int line);
void renew_commission(const bill_block&, int line);  // of the line behind it
bool has_commission(const bill_block&, int line);
void forget_former_commission(const bill_block&, int line);  // of the variety that the line had before
void copy_commission(const bill_block&, int line);  // of a line that has its copy below it now
// Of a line that is being deleted. Was that a copy of the line above, the tax is that one's again.
void drop_commission(const bill_block&, int line);
// True: the line was put in between another one and its tax, and stands behind both now.
bool return_commission(const bill_block&, int line);
// Somebody types another variety over a line for commission tax: that is empty for it, and the tax is given.
struct commission_line {
  std::string description;
  composite_account account;
  std::string order_number;
  mlDMA order = 0;
};
std::optional<commission_line> make_room_on_commission(const bill_block&, int line);
void put_commission_back(const bill_block&, const commission_line&, int line);

// orders.cpp
int order_field();
void return_to_order(const bill_block&, int line);  // its variety was mistyped, and is the ordered one again
amount agreed_price(const bill_block&, int line);   // of the order, as the line counts; 0: it has none
amount agreed_total(const bill_block&, int line);   // for all that was ordered with it; 0: it has no order
// The vendor is another one. His own orders come back that their lines had left for a wrong one; about those
// that aren't his, the clerk is asked.
void return_to_orders_of_vendor(const bill_block&);
void keep_orders_of_vendor(bill_block&);
void take_head_of_orders(bill_block&);  // another vendor was typed, who may be the right one
bool orders_are_as_taken(bill_block&);  // else the user decides: another station may have received one since

// checks.cpp
bool check_bill(document_block&);
bool ask_about_bill(document_block&, deed);
bool is_paid_bill(const document_block&);
bool may_undo_bill(document_block&);
std::vector<mlDMA> linked_documents(const document_block&);

// loads.cpp
void recognise_bills_for_loads(bill_block&);
void tell_nothing_open(const bill_block&, mlDMA order);  // and how the loads on a contract are billed
// What that account owes for as much seed. Nothing: the line bills no such load, or all goes to the
// variances.
std::optional<amount> owed_for_load(const bill_block&, int line);
bool may_bring_again(const bill_block&);  // a voided bill, while its seed may have come with a receiver

// storing.cpp, showing.cpp
lot_move filed_move(const record_buffer* bill, int line);
std::vector<lot_move> moves_of(const record_buffer* bill);
// What lies in a lot, or loose.
struct lot_stock {
  amount quantity;
  cost_split cents;
  bool has_come;  // some of it, ever: else what has left costs what was told

  explicit lot_stock(const seed_goods&);
  void move(const lot_move&, int sign);
};
// Seed that goes back to its vendor leaves its lot as sold seed does, at what it has cost there. What he pays
// more or less is a variance. `filed`: the line as it was, which keeps its cost. Nothing: it isn't there, or
// nobody knows yet what it has cost; then the lot loses what the vendor pays, or what the seed should cost,
// until the line follows. So it does by older lines, which don't follow, unless they take the last of the
// lot.
std::optional<cost_split> worth_given_back(const lot_stock& without_line, amount quantity,
                                           const lot_move* filed);
bool store_bill(filing&);
bool unpost_bill(filing&, undo);
bool leaves_closed_orders(const filing&);  // a dry run
bool may_receive_again(const bill_block&);  // others may have received its orders since it was voided
// What the stored version has received of it, and the lines leave to others by now, is open again.
record_ptr order_at_hand(const bill_block&, mlDMA order);
void show_seed_columns(const bill_block&);
std::string show_bill(document_block&);
currency_figures figures_of(const bill_block&);
void show_in_its_currency(document_block&);  // as the vendor has billed it
const char* refuses_bill(const document_block&, const record_buffer*, bool browsing);
std::vector<std::string> bill_row(const document_block&, record_buffer*);
int compare_packing(document_block&, int prompt, record_buffer*);  // with a search key

// recosting.cpp: also the screen LOTCOST, which has nothing else of this module
int FixSeedCost();
int open_lot_costs();
int cost_lot_field();
int correct_line_cost();
int correct_lot_cost();
int correct_what_followed();
