// Seed orders, contracts with customers and quotations: the screen "KO" of a seed company. All three are
// records of one table, and their status codes tell them apart.
//
// An order posts nothing to the books. Filing it commits its lots and varieties, and takes what its lines
// want from the contracts and orders that they name (seedstock/order_links.h); voiding and deleting give that
// back. Records keep quantities and prices in bulk. A line that is sold by pure live seed shows the other
// figures.
#pragma once
#include <map>
#include "modules/document/records.h"
#include "modules/seed_sales/customer.h"
#include "modules/selling/currency.h"
#include "seedstock/order_links.h"
#include "tables/seed_order.h"

namespace status {  // bits of the codes
constexpr std::uint32_t voided = 0x1, closed = 0x2, refiled = 0x4, contract = 0x8, quotation = 0x20,
                        kept_open = 0x80;
constexpr std::uint32_t like_quotation = 0x400;  // A: draws and commits nothing either
constexpr std::uint32_t own_delivery = 0x8000, with_invoices = 0x10000;  // F, and G, which brings 6
constexpr std::uint32_t six = 0x40;
}

// What invoices don't have.
struct order_fields {
  field status, crop_year, last_day, phone, heading, pound_price;
  field line_number, contract, ship_days;  // lines
};

struct order_block : seed_sale_block {
  order_fields own;
  bool only_quotations;     // the screen was opened for them
  source_answers* answers;  // of the filing under way
  std::map<int, mlDMA>* left_contracts;  // by the number of the stored line that has another seed or customer
  amount emptied_acres;     // those that stood in their field: what mixes have is still for these
  amount price_of_pound;    // on average, 4 decimals: as the order was added up last
  bool remakes_pallets;     // likewise
  bool in_stored_currency;  // the screen's currency came with the order, and goes with it
  bool counts_at_home;      // a program works on the orders: in the company's currency
  bool may_have_others_orders;  // on its lines: the customer was corrected below them
  bool is_being_paid;           // it is filed for the receipt that follows
  char freight_payer;           // S, C: the customer or the ship-to, whose name stands there
};
inline order_block& order_of(document_block& b) { return static_cast<order_block&>(b); }
inline const order_block& order_of(const document_block& b) { return static_cast<const order_block&>(b); }
order_block& current_order();  // the calling task's

// head.cpp
int name_field();
int date_field();
int account_field();
int terms_field();
int currency_field();
int status_field();
int freight_field();
void note_freight(order_block&);  // whose name stands there on a stored order
int PriceCode();
void forget_customer(order_block&);
bool enter_customer(order_block&, mlDMA name);                          // likewise; with all that he brings
column comments_for_orders(const record_buffer* customer);
void show_customer(order_block&, const record_buffer* customers_name,
                   bool is_another = false);    // of a stored order
void renew_tax(order_block&, bool was_exempt);  // of the place; the lines follow when somebody else is exempt
void follow_names(const order_block&, const column& agreed_before);  // see agreements_by_names
void take_account_above(order_block&, int line);  // what is typed on a line goes on below it
void account_deleted(order_block&, int line);     // that line is about to go
void follow_day(order_block&);                  // a new year may bring a new rate; one that was typed stays
void show_kind(const order_block&);                                     // quotation, or order and contract

// items.cpp
int item_field();
int fees_field();
void put_fees(const order_block&, int line);        // of the line's trait, treatment and coating
void take_agreement(const order_block&, int line);  // under which its trait is sold

// copying.cpp
int contract();
bool takes_orders_of_others(order_block&);  // asked when it is filed
void document_deleted(order_block&, int line);  // the line that was from it is about to go
// Another variety was typed over a line that is from a document. It costs what that says of this one.
void follow_document(order_block&, int line);
void follow_own_documents(order_block&);  // of the customer who was corrected: what their heads say

// sales_contracts.cpp
int CustContract();
amount agreed_in_contract(const seed_sale_block&, int line);
// The line or its customer is another one now. Until the order is filed, the line costs again what the list
// says, where it had the contract's price.
void leave_sales_contract(order_block&, int line);
void leave_contracts_of_others(order_block&);  // than the customer
// What was left so on a stored order was right after all.
void return_to_sales_contracts(const order_block&);
void return_to_sales_contract(const order_block&, int line);  // and to its price
void return_to_contract_typed_over(order_block&, int line);   // put_back_typed_over has the price

// tools.cpp
int ResortVariety();
int SortLines();
int EnterEndUser();
int show_inv();
int GetWeight();
int bq();
int PDF();
int treatment();

// payments.cpp
int TotalPayments();
int FindCashReceipts();
int EditCrList();
int receipt_deleted(int line);  // from the list of what was paid
int MakeCashReceipt();
void tell_other_payers(const order_block&);  // of the receipts that stand on the order
bool may_leave_unpaid(const order_block&);   // what was typed as paid in advance, and has no receipt yet

int SedPurgeKO();  // purging.cpp, on the screen PURGE

// volumes.cpp
void tell_order_allocation(order_block&, int line);
bool order_fits_allocations(order_block&);  // before it is filed
void tell_season_volume(const order_block&, int line);

// quantities.cpp: what follows when a column is typed
int quantity_field();
int unit_field();
int pls_field();
void ordered_typed(order_block&, int line);
void follow_order_lines(document_block&);  // that were copied or inserted
amount delivered(const order_block&, int line);  // of the line as it was filed last, measured as it is now
// Where more was delivered than is ordered by now: how much more, by the version on file. The record has that
// as an open quantity below 0, and it counts first when more is ordered or something comes back. On the
// screen and in reports nothing is open.
amount delivered_beyond(const order_block&, const record_buffer* stored, int line);
void put_open(const order_block&, int line);     // what is ordered, less what was shipped
bool is_all_open(const order_block&, int line);  // but for what was delivered
// The line has got another one.
void follow_item(order_block&, int line, bool was_all_open, amount delivered_before);
// The invoice got its right variety before the order's line did, and took it from other lines of the order,
// told by their numbers. Those have it open again once this one is right, too.
std::set<int> lines_taken_from(const order_block&, int line);
void put_open_again(const order_block&, const std::set<int>& numbers);

// totals.cpp
void add_up_order(document_block&);

// checks.cpp, storing.cpp, showing.cpp
bool check_order(document_block&);
bool ask_about_order(document_block&, deed);
bool store_order(filing&);
bool unpost_order(filing&, undo);
std::vector<mlDMA> linked_documents(const document_block&);
std::string show_order(document_block&);
void show_in_its_currency(document_block&);
currency_figures figures_of(const order_block&);
